/*
 * Tests the importer end to end: a model is written to bytes, handed over as a stream, and judged
 * by the meshes or nodes that reach the scene. ArrivingStream plays a difficult file, with short
 * reads, foreign bytes in front, an end that may not be found, and a hook that runs in the middle
 * of an import. The last test instead uses a scene that makes no objects, and collects the error
 * text in s_errors.
 */
#include "plugin/PRCImportProc.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <future>
#include <new>

#include "foundation/QvScopedValue.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/PrcModel.h"

namespace {

using Bytes = std::vector<unsigned char>;

// A file that is still arriving, and lies behind others: no read answers more than 100 bytes.
class ArrivingStream : public headless::Stream {
 public:
  // The stream starts at position 5000, so an importer that took offsets from 0 would land among
  // the 'x' bytes instead of in the PRC file.
  explicit ArrivingStream(const Bytes& file) : m_bytes(kBefore, 'x'), m_position(kBefore) {
    m_bytes.insert(m_bytes.end(), file.begin(), file.end());
  }
  std::function<void()> firstRead;
  bool findsItsEnd = true;

  int Seek(std::int64_t offset, int origin) override {
    if (origin == kSeekEnd && !findsItsEnd) return -1;
    const auto size = static_cast<std::int64_t>(m_bytes.size());
    m_position = origin == kSeekStart ? offset : origin == kSeekEnd ? size - offset
                                                                    : m_position + offset;
    return 0;
  }
  std::int64_t Tell() override { return m_position; }
  e3_WORD Write(const void*, e3_WORD) override { return 0; }
  e3_WORD Read(e3_WORD size, void* buffer, int) override {
    // The hook is emptied before it is called, so it runs once, on the first read.
    if (const auto call = std::exchange(firstRead, nullptr)) call();
    const auto left = static_cast<e3_WORD>(static_cast<std::int64_t>(m_bytes.size()) - m_position);
    const e3_WORD count = std::min({size, left, e3_WORD{100}});
    std::copy_n(m_bytes.begin() + m_position, count, static_cast<unsigned char*>(buffer));
    m_position += static_cast<std::int64_t>(count);
    return count;
  }

 private:
  static constexpr int kBefore = 5000;
  Bytes m_bytes;
  std::int64_t m_position;
};

Bytes Triangle() {
  PrcModel model;
  PrcPart& part = model.AddPart();
  part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}});
  model.AddOccurrence("root", part);
  return model.Write();
}

std::wstring s_errors;
int NoteError(const _S_internal_code*, const wchar_t* text, ...) {
  // Texts are appended rather than replaced, so a message told twice would also appear twice in
  // the comparison.
  s_errors += text;
  return 0;
}

}  // namespace

TEST(PRCImportProc, ReadsAFileThatArrivesInPiecesWithinALargerOne) {
  EXPECT_EQ(1u, ImportedScene(new ArrivingStream(Triangle())).Meshes().size());
}

// A small file might not have so many triangles.
TEST(PRCImportProc, FilesOfUnknownSizeAreShownWhole) {
  constexpr int kItems = 20, kTriangles = 49'000;
  PrcModel model;
  PrcPart& part = model.AddPart();
  const std::vector<std::array<unsigned, 3>> triangles(kTriangles, {0, 1, 2});
  const auto mesh = part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, triangles).tessellation;
  // Starts at 1 because AddMesh made the first item. All 20 share one list of 49,000 triangles,
  // which makes 980,000 to show.
  for (int i = 1; i < kItems; ++i) part.items.Add<PrcMesh>().tessellation = mesh;
  model.AddOccurrence("root", part);
  auto* stream = new ArrivingStream(model.Write());
  stream->findsItsEnd = false;
  EXPECT_EQ(kItems, static_cast<int>(ImportedScene(stream).Meshes().size()));
}

TEST(PRCImportProc, ASecondImportLeavesTheFirstAlone) {
  const Bytes file = Triangle();
  headless::Scene inner, other;
  headless::MemoryStream innerStream(file.data(), file.size());
  headless::MemoryStream otherStream(file.data(), file.size());
  std::future<void> thread;
  auto* stream = new ArrivingStream(file);
  stream->firstRead = [&] {
    PRCImportProc(kImportFile, &innerStream, &inner, nullptr);
    thread = std::async(std::launch::async, [&] {
      PRCImportProc(kImportFile, &otherStream, &other, nullptr);
    });
    // The wait is limited because the outer import cannot go on until this hook returns: an import
    // that queues behind it could not finish in here.
    thread.wait_for(std::chrono::milliseconds(50));  // unless it waits for its turn, it is through
  };
  EXPECT_EQ(1u, ImportedScene(stream).Meshes().size());
  thread.wait();
  // An import started inside another on the same thread leaves its scene empty; the one on the
  // second thread gets a node for the occurrence and one for the item.
  EXPECT_EQ(0, inner.nodes.count);
  EXPECT_EQ(2, other.nodes.count);
}

// Half of an assembly must not pass for all of it.
TEST(PRCImportProc, TellsOnceThatMemoryDidNotSuffice) {
  struct FullScene : headless::Scene {
    e3_GENERIC* CreateObject(const char*) override { return nullptr; }
  } scene;
  const QvScopedValue told(qv_io_and_progress.error, NoteError);
  PrcModel model;
  PrcPart& part = model.AddPart();
  for (int i = 0; i < 2; ++i) part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}});
  model.AddOccurrence("root", part);
  const Bytes file = model.Write();
  headless::MemoryStream stream(file.data(), file.size());
  PRCImportProc(kImportFile, &stream, &scene, nullptr);
  // One node for the occurrence and two for the items, which are made before their meshes and so
  // remain when CreateObject yields null.
  EXPECT_EQ(3, scene.nodes.count);
  EXPECT_EQ(L"Not enough memory to read PRC file\n", s_errors);
}
