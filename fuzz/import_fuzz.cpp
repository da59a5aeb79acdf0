// Whole files, opened as a viewer opens them.  What changes are the records: a section is inflated,
// changed, and compressed again, so that each reader is reached.  The inputs are PRC files, so
// ./run opens them too.
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <random>
#include <vector>

#include "fuzz/KnownLeaks.h"
#include "host/headless/SceneJson.h"
#include "host/headless/SceneTree.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/PrcEveryRecord.h"
#include "tests/support/PrcSections.h"

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

// Freed memory that waits for late uses would count against the limit of an input.
extern "C" const char* __asan_default_options() { return "quarantine_size_mb=16"; }

namespace {

using Bytes = std::vector<unsigned char>;
using Random = std::minstd_rand;

// Of an inflated section: a stream of 1 kB can hold a megabyte.
constexpr std::size_t kMostBytes = 1 << 20;

std::size_t Below(std::size_t limit, Random& random) { return random() % limit; }

using Bits = std::vector<bool>;

Bits BitsOf(const Bytes& bytes) {
  Bits bits;
  for (const unsigned char byte : bytes) {
    for (int bit = 7; bit >= 0; --bit) bits.push_back(byte >> bit & 1);
  }
  return bits;
}

Bytes BytesOf(const Bits& bits) {
  Bytes bytes((bits.size() + 7) / 8);
  for (std::size_t i = 0; i < bits.size(); ++i) bytes[i / 8] |= bits[i] << (7 - i % 8);
  return bytes;
}

// Some small, some at the limits.
unsigned AnyNumber(Random& random) {
  const unsigned number = Below(3, random) == 0 ? 1u << Below(32, random) : Below(300, random);
  return number - Below(2, random);
}

// A number is groups of a 1 bit and a byte, up to a 0 bit.
Bits Written(unsigned number) {
  Bits bits;
  for (; number != 0; number >>= 8) {
    bits.push_back(true);
    for (int bit = 7; bit >= 0; --bit) bits.push_back(number >> bit & 1);
  }
  bits.push_back(false);
  return bits;
}

// Fields start at any bit, so here a section changes by bits, and what follows stays as it is.
// Where a number starts by chance, it becomes another one; or any bits take the place of others.
void ChangeBits(Bytes& bytes, Random& random) {
  Bits bits = BitsOf(bytes);
  const std::size_t begin = Below(bits.size() + 1, random);
  std::size_t end = begin;
  Bits added;
  if (Below(3, random) != 0) {
    while (end < bits.size() && bits[end]) end += 9;
    ++end;
    added = Written(AnyNumber(random));
  } else {
    end += Below(37, random);
    added.resize(Below(37, random));
    for (std::size_t i = 0; i < added.size(); ++i) added[i] = Below(2, random) == 0;
  }
  bits.erase(bits.begin() + begin, bits.begin() + std::min(end, bits.size()));
  bits.insert(bits.begin() + begin, added.begin(), added.end());
  bytes = BytesOf(bits);
}

void Change(Bytes& bytes, Random& random) {
  if (Below(3, random) != 0) return ChangeBits(bytes, random);
  const std::size_t size = bytes.size();
  bytes.resize(size + 4096);
  bytes.resize(LLVMFuzzerMutate(bytes.data(), size, bytes.size()));
}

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
  CheckIndexes(mesh.faceColours, mesh.faceCount, mesh.colourCount);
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
    for (const headless::Mesh* mesh : scene.Meshes()) CheckMesh(*mesh);
    static std::FILE* const nowhere = std::fopen("/dev/null", "w");
    headless::PrintTree(nowhere, scene.Scene());
    headless::WriteJson(nowhere, headless::Importer(), L"", scene.Scene());
  }
  for (const auto& [type, count] : headless::Living::Counts()) {
    if (count != 0) __builtin_trap();  // the plug-in did not release something
  }
  return 0;
}
