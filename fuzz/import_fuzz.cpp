// Whole files, opened as a viewer opens them.  What changes are the records: a section is inflated,
// changed, and compressed again, so that each reader is reached.  The inputs are PRC files, so
// ./run opens them too.
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <vector>

#include "fuzz/KnownLeaks.h"
#include "fuzz/RandomBodies.h"
#include "fuzz/SectionMutation.h"
#include "host/headless/SceneJson.h"
#include "host/headless/SceneTree.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/PrcEveryRecord.h"
#include "tests/support/PrcSections.h"

// Freed memory that waits for late uses would count against the limit of an input, and so would the
// stacks of allocations: OpenCASCADE keeps no frame pointers, so each stack through it looks new.
extern "C" const char* __asan_default_options() {
  return "quarantine_size_mb=16:malloc_context_size=8";
}

namespace {

// Of an inflated section: a stream of 1 kB can hold a megabyte.
constexpr std::size_t kMostBytes = 1 << 20;

// The larger one of two: the small ones are nearly empty.
std::size_t ChooseSection(const PrcSections& file, Random& random) {
  const std::size_t a = Below(file.Count(), random), b = Below(file.Count(), random);
  return file.StoredSize(a) > file.StoredSize(b) ? a : b;
}

std::size_t Answer(const Bytes& file, std::uint8_t* data, std::size_t maxSize) {
  if (file.size() > maxSize) return 0;
  std::copy(file.begin(), file.end(), data);
  return file.size();
}

bool Has(int index, int count) { return index >= 0 && index < count; }

template <class T>
void CheckIndexes(const T* items, int itemCount, int count) {
  for (int i = 0; items && i < itemCount; ++i) {
    for (const int point : items[i].points) {
      if (!Has(point, count)) __builtin_trap();
    }
  }
}

// A viewer draws what it gets.  An index that leads out of its array would be its end, and a point
// out of all reach that of the view.
void CheckMesh(const e3_MESH& mesh) {
  for (int i = 0; i < mesh.vertexCount; ++i) {
    const plain::POINT3D& point = mesh.vertices[i];
    if (!std::isfinite(point.x) || !std::isfinite(point.y) || !std::isfinite(point.z)) {
      __builtin_trap();
    }
  }
  CheckIndexes(mesh.faces, mesh.faceCount, mesh.vertexCount);
  CheckIndexes(mesh.lines, mesh.lineCount, mesh.vertexCount);
  CheckIndexes(mesh.faceNormals, mesh.faceCount, mesh.normalCount);
  CheckIndexes(mesh.faceColors, mesh.faceCount, mesh.colorCount);
  CheckIndexes(mesh.faceTextures, mesh.faceCount, mesh.textureCoordinateCount);
}

}  // namespace

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size,
                                               std::size_t maxSize, unsigned seed) {
  Random random(seed);
  PrcSections file({data, data + size});
  if (file.Count() == 0 || Below(1000, random) == 0) {
    const unsigned versions[] = {7030, 7044, 7308, 8137};
    return Answer(PrcEveryRecord().Write(versions[Below(4, random)]), data, maxSize);
  }
  if (Below(20, random) == 0) return Answer(RandomBodies(random).File(), data, maxSize);
  if (Below(50, random) == 0) return LLVMFuzzerMutate(data, size, maxSize);  // mostly the headers
  const std::size_t place = ChooseSection(file, random);
  Bytes section = file.Inflate(place, kMostBytes);
  for (std::size_t changes = 1 + Below(3, random); changes > 0; --changes) Change(section, random);
  file.Replace(place, section);
  return Answer(file.Bytes(), data, maxSize);
}

// Gives a file the section of another one.
extern "C" std::size_t LLVMFuzzerCustomCrossOver(const std::uint8_t* data, std::size_t size,
                                                 const std::uint8_t* otherData,
                                                 std::size_t otherSize, std::uint8_t* out,
                                                 std::size_t maxSize, unsigned seed) {
  Random random(seed);
  PrcSections file({data, data + size});
  const PrcSections other({otherData, otherData + otherSize});
  if (file.Count() == 0) return 0;
  const std::size_t place = ChooseSection(file, random);
  if (place >= other.Count()) return 0;
  file.Replace(place, other.Inflate(place, kMostBytes));
  return Answer(file.Bytes(), out, maxSize);
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  {
    ImportedScene scene({data, data + size});
    long long faces = 0;
    for (const headless::Mesh* mesh : scene.Meshes()) {
      CheckMesh(*mesh);
      faces += mesh->faceCount;
    }
    static std::FILE* const nowhere = std::fopen("/dev/null", "w");
    headless::PrintTree(nowhere, scene.Scene());
    // A million faces say no more than a thousand do.
    if (faces < 100000) headless::WriteJson(nowhere, headless::Importer(), L"", scene.Scene());
  }
  for (const auto& [type, count] : headless::Living::Counts()) {
    if (count != 0) __builtin_trap();  // the plug-in did not release something
  }
  return 0;
}
