// A viewer stays open for days: what one file did must not be seen in the next.
#include <gtest/gtest.h>
#include <malloc.h>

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

std::size_t MemoryInUse() {
  const struct mallinfo2 memory = mallinfo2();
  return memory.uordblks + memory.hblkhd;
}

}  // namespace

// With --gtest_repeat=14 one process opens each sample about a thousand times.
TEST(ManyFiles, GiveTheSameScenesWithDamagedOnesBetweenThem) {
  std::vector<Bytes> files;
  std::vector<std::string> scenes;
  for (const std::string& name : PrcNames("samples")) {
    files.push_back(Sample(name));
    scenes.push_back(SceneOf(files.back()));
  }
  ASSERT_FALSE(files.empty());

  static std::mt19937 random(1);  // goes on when the test is repeated
  std::size_t memoryAtFirst = 0;
  for (int i = 0; i < 1000; ++i) {
    const std::size_t chosen = random() % files.size();
    SceneOf(Damaged(files[random() % files.size()], random));
    ASSERT_EQ(scenes[chosen], SceneOf(files[chosen])) << "import " << i;
    if (i == 99) memoryAtFirst = MemoryInUse();
  }
  // The allocator keeps some freed pieces at hand, and counts them as used.
  EXPECT_LE(MemoryInUse(), memoryAtFirst + 100'000);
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
