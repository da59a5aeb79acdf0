// The section of exact geometry, read as an import reads it: time for each face must not grow with
// their number.  `zlib` is that time in relation to what zlib needs to inflate the same section,
// both measured in turns.
#include <benchmark/benchmark.h>
#include <zlib.h>

#include <chrono>

#include "brep/QvBrepData.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvFileStructure.h"
#include "tests/support/BodyTruths.h"
#include "tests/support/PrcBits.h"
#include "tests/support/PrcModel.h"
#include "tests/support/RecordReader.h"
#include "tests/support/TestSession.h"

using Bytes = std::vector<unsigned char>;

// Seconds on a clock that does not jump when the system's time is set. Only the difference between
// two calls has a meaning.
static double Now() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// The number of faces of the first body.
static unsigned int ReadFaces(const Bytes& section) {
  const TestSession session;
  RecordReader reader(section);
  const QvPtr<QvBrepModel> item = new QvBrepModel;
  // The item is entered for body 1 of context 1 before the record is read, so that reading can
  // hand the body to it. If none arrives, the result is 0 faces.
  reader.Helper().AddNeedBodyPtrOnContext(1, 1, item);
  const QvPtr<QvFileStructure> structure = new QvFileStructure;
  QvPRCBase& record = structure->FileStructureGeometry();
  reader->ReadTyped(kPrcFileStructureGeometry, [&] { return record.Deserialize2(reader); });
  return item->BrepData() ? item->BrepData()->FaceCount() : 0;
}

// `size` is the length of the inflated section. The buffer is made once, so that allocating it
// counts in neither of the two times.
static void ReadSection(benchmark::State& state, const Bytes& stored, std::size_t size) {
  Bytes section(size);
  double reading = 0.0, inflating = 0.0;
  unsigned int faces = 0;
  for (auto _ : state) {
    const double start = Now();
    // uncompress takes the room from `count` and writes the length back into it, so it is set anew
    // in each turn.
    uLongf count = section.size();
    uncompress(section.data(), &count, stored.data(), stored.size());
    const double middle = Now();
    faces = ReadFaces(section);
    const double end = Now();
    inflating += middle - start;
    reading += end - middle;
    // Inflating is left out of the reported time, which counts because the benchmarks here are
    // registered with UseManualTime.
    state.SetIterationTime(end - middle);
  }
  // Gives faces per second, which stays level over growing sections if the time for each face
  // does.
  state.SetItemsProcessed(state.iterations() * faces);
  state.counters["zlib"] = reading / inflating;
}

// 2,006 faces: planes, cylinders and spheres with their loops.
static void BM_ReadManyFaces(benchmark::State& state) {
  const Bytes file = BodyTruths("many-faces").File();
  const unsigned int begin = PrcGetWord(file, kPrcFirstOffset + 4 * 4);
  // The range runs to the end of the file. That does no harm if more follows the section, as zlib
  // stops where its stream ends.
  ReadSection(state, {file.begin() + begin, file.end()}, 691183);
}
BENCHMARK(BM_ReadManyFaces)->UseManualTime()->Unit(benchmark::kMillisecond);

// A net of 4 x 4 points, as most patches have.
static constexpr int kPoints = 4;

static double Coordinate(int i) { return 0.1 + 0.7071067811865476 * i; }

static void WriteSpline(PrcBits& out) {
  out.Bit(false);
  out.UInt(kPrcGeomBSplineSurface);
  out.Bit(false);
  out.UInt(0);
  out.Bit(false);
  // The degrees, then the highest indices instead of counts: 4 points with degree 3 need 4 + 3 + 1
  // = 8 knots, so the last index is 7.
  for (const unsigned int field : {3, 3, kPoints - 1, kPoints - 1, 7, 7}) out.UInt(field);
  for (int i = 0; i < kPoints; ++i) {
    for (int j = 0; j < kPoints; ++j) {
      out.Doubles({Coordinate(i), Coordinate(j), Coordinate(i * j)});
    }
  }
  // Four equal knots at either end make the net a single patch that begins and ends in its corner
  // points.
  for (int direction = 0; direction < 2; ++direction) out.Doubles({0, 0, 0, 0, 1, 1, 1, 1});
  out.UInt(0);
  out.UInt(0);
}

static Bytes WriteSplines(unsigned int count) {
  PrcBits out;
  const auto beginItem = [&](unsigned int code) {
    out.Bit(false);
    out.UInt(code);
    out.Bit(false);
  };
  for (const unsigned int field : {306, 0}) out.UInt(field);
  out.Bit(true);
  for (const unsigned int field : {1, 141, 0}) out.UInt(field);
  out.Bit(true);
  out.Char(0);
  out.Doubles({0.001, 0.001});
  out.Bits(0, 2);
  for (const unsigned int field : {1u, kPrcBrepData}) out.UInt(field);
  out.Bit(false);
  out.Char(0);
  out.UInt(1);
  beginItem(kPrcConnex);
  out.UInt(1);
  beginItem(kPrcShell);
  out.Bit(false);
  out.UInt(count);
  for (unsigned int i = 0; i < count; ++i) {
    beginItem(kPrcFace);
    WriteSpline(out);
    out.Bits(0, 2);
    // No loops, and -1 because there is no outer one: the surface alone bounds the face.
    out.UInt(0);
    out.Int(-1);
    out.Char(1);
  }
  out.UInt(0);
  return out.Bytes();
}

static void BM_ReadSplineSurfaces(benchmark::State& state) {
  const Bytes section = WriteSplines(state.range(0));
  // compress needs room for the worst case and then writes the real length into `count`.
  uLongf count = compressBound(section.size());
  Bytes stored(count);
  compress(stored.data(), &count, section.data(), section.size());
  stored.resize(count);
  ReadSection(state, stored, section.size());
}
BENCHMARK(BM_ReadSplineSurfaces)
    ->RangeMultiplier(10)->Range(100, 10000)->UseManualTime()->Unit(benchmark::kMillisecond);

// What it takes to make the surface alone, without and with the test whether it runs round.
static void BM_MakeSplineSurface(benchmark::State& state) {
  QvTStructArray<QvgVector3d> points;
  for (int i = 0; i < kPoints; ++i) {
    for (int j = 0; j < kPoints; ++j) {
      points.Add({Coordinate(i), Coordinate(j), Coordinate(i * j)});
    }
  }
  QvTArray<double> knots;
  QvTArray<unsigned int> multiplicities;
  // The knots 0 and 1, four times each, are the short form of the row 0, 0, 0, 0, 1, 1, 1, 1 in
  // WriteSpline.
  for (const double knot : {0, 1}) {
    knots.Add(knot);
    multiplicities.Add(4);
  }
  const bool periodic = false;
  // Arg(1) passes null, so the surface has to find out for itself; Arg(0) tells it that it is not
  // periodic.
  const bool* const known = state.range(0) ? nullptr : &periodic;
  for (auto _ : state) {
    const QvPtr<QvgBSplineSurface> surface = new QvgBSplineSurface;
    benchmark::DoNotOptimize(surface->CreateFromData(points, nullptr, knots, knots, multiplicities,
                                                     multiplicities, 3, 3, known, known));
  }
}
BENCHMARK(BM_MakeSplineSurface)->Arg(0)->Arg(1);
