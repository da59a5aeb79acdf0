// A viewer stays open for days: what one file did must not be seen in the next.
#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "foundation/QvgMemoryObject.h"
#include "host/headless/SceneJson.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/PrcEveryRecord.h"
#include "tests/support/PrcSections.h"
#include "tests/support/Samples.h"

namespace {

using Bytes = std::vector<unsigned char>;

std::string SceneOf(const Bytes& file) {
  ImportedScene scene(file);
  char* text = nullptr;
  std::size_t size = 0;
  std::FILE* document = open_memstream(&text, &size);
  headless::WriteJson(document, headless::Importer(), L"", scene.Scene());
  std::fclose(document);
  const std::string written(text, size);
  std::free(text);
  return written;
}

// A few bytes of one section are wrong.
Bytes Damaged(const Bytes& file, std::mt19937& random) {
  PrcSections sections(file);
  const std::size_t place = random() % sections.Count();
  Bytes section = sections.Inflate(place);
  for (int i = 0; i < 3; ++i) section[random() % section.size()] = random();
  sections.Replace(place, section);
  return sections.Bytes();
}

struct File {
  std::string path;
  Bytes bytes;
  std::string scene;
};

std::vector<File> AllFiles() {
  std::vector<File> files;
  for (const std::string folder :
       {"samples/", "tests/import/data/bodies/", "tests/import/data/bodies/rare/",
        "tests/import/data/notes/"}) {
    for (const std::string& name : PrcNames(folder)) {
      const std::string path = folder + name + ".prc";
      const Bytes bytes = FileBytes(path);
      files.push_back({path, bytes, SceneOf(bytes)});
    }
  }
  return files;
}

std::size_t MemoryInUse() {
  const struct mallinfo2 memory = mallinfo2();
  return memory.uordblks + memory.hblkhd;
}

}  // namespace

// With --gtest_repeat=500 one process opens each file a thousand times.
TEST(ManyFiles, GiveTheSameScenesWithDamagedOnesBetweenThem) {
  // These go on when the test is repeated.
  static std::vector<File> files = AllFiles();
  static std::mt19937 random(1);
  static std::size_t memoryAtFirst = 0;
  for (int round = 0; round < 2; ++round) {
    std::shuffle(files.begin(), files.end(), random);
    for (const File& file : files) {
      SceneOf(Damaged(files[random() % files.size()].bytes, random));
      ASSERT_TRUE(file.scene == SceneOf(file.bytes)) << file.path;
    }
    if (memoryAtFirst == 0) memoryAtFirst = MemoryInUse();
  }
  // The allocator keeps some freed pieces at hand and counts them as used, and the mesher what its
  // largest faces took, up to some megabytes.
  EXPECT_LE(MemoryInUse(), memoryAtFirst + 4'000'000);
}

namespace {

// What other tests of this process hold for good, within a thousand bytes.
std::size_t HeapInUse() {
  for (std::size_t limit = 0;; limit += 1000) {
    QvgLimitHeap(limit);
    try {
      QvgFree(QvgMallocAndZero(1));
      return limit;
    } catch (const QvgMallocException&) {
    }
  }
}

}  // namespace

// Wherever the memory ends, the import ends with it, and the next file opens.
TEST(ManyFiles, EndCleanlyWithoutMemory) {
  PrcModel model = PrcEveryRecord();
  model.File().fonts.clear();  // the system's fonts take long to list, and none of this memory
  const Bytes file = model.Write();
  const std::string scene = SceneOf(file);
  const std::size_t usual = QvgLimitHeap(0);
  EXPECT_NE(scene, SceneOf(file));
  const std::size_t before = HeapInUse();
  std::size_t limit = before;
  do {
    QvgLimitHeap(limit += 16);
  } while (SceneOf(file) != scene && limit < before + 100'000);
  EXPECT_GT(before + 100'000, limit);
  QvgLimitHeap(usual);
  EXPECT_EQ(scene, SceneOf(file));
}
