/*
 * Feeds hand-made lists of wires through reading and iteration, and compares the segments that
 * come out with the expected ones. Wires builds the stored record, RecordReader hands its body to
 * Deserialize2, and Walk collects what the iterator gives. The first test settles how a list is
 * cut into segments and how colours are dealt out, the second what is dropped when indices or
 * colours do not fit, and the last one flips each bit of a record in turn.
 */
#include "tessellation/data/Qv3DWireTessData.h"

#include <gtest/gtest.h>

#include "tessellation/data/QvTessDataIterator3DWire.h"
#include "tests/support/PrcTessellation.h"
#include "tests/support/RecordReader.h"

namespace {

// Flags in the word that opens a wire. The rest of that word is the number of references that
// follow: {kClosing | 3, 0, 3, 6} is the closed triangle of the points 0, 1 and 2.
constexpr unsigned kClosing = 0x10000000;
constexpr unsigned kContinuing = 0x20000000;

// Five points, and colours whose red is their number.
PrcWires Wires(const std::vector<unsigned>& indices, int colors, bool perSegment) {
  PrcWires wires;
  // Three coordinates for each point, so whole points are at 0, 3, 6, 9 and 12, and 15 is the
  // first reference that leads nowhere.
  wires.coordinates.resize(15);
  wires.indices = indices;
  wires.colorPerSegment = perSegment;
  for (int i = 0; i < colors; ++i) wires.colors.push_back({static_cast<unsigned char>(i), 0, 0});
  return wires;
}

// Each segment as the numbers of its points, and that of its colour, or -1.
using Segments = std::vector<std::array<int, 3>>;
Segments Walk(const Qv3DWireTessData& wires) {
  Segments segments;
  QvTessDataIterator3DWire walk(wires);
  int ends[2];
  const unsigned char* colors[2];
  while (!QvFailed(walk.GetNextBiPoints(ends, colors))) {
    segments.push_back({ends[0] / 3, ends[1] / 3, colors[0] ? *colors[0] : -1});
  }
  // The end is final: a further call, here without asking for colours, has to fail as well.
  EXPECT_EQ(kStatusSevere, walk.GetNextBiPoints(ends));
  EXPECT_EQ(segments.size(), walk.GetNumberOfBiPoints());
  return segments;
}

}  // namespace

// The segment that joins a continuing wire to the last point is there even without length, as {1,
// 1}. A wire with both flags gets no segment back to its start. When the first wire claims to
// continue, the joining segment is missing but its colour is used up all the same, so the second
// wire starts with colour 2.
TEST(Qv3DWireTessData, WiresAreCutIntoSegments) {
  const struct {
    const char* what;
    std::vector<unsigned> indices;
    int colors;
    bool perSegment;
    Segments segments;
  } cases[] = {
      {"a wire that goes on from the last", {2, 0, 3, kContinuing | 2, 3, 6}, 0, false,
       {{0, 1, -1}, {1, 1, -1}, {1, 2, -1}}},
      {"a closed one", {kClosing | 3, 0, 3, 6}, 3, true, {{0, 1, 0}, {1, 2, 1}, {2, 0, 2}}},
      {"colours of points", {3, 0, 3, 6, kClosing | 3, 6, 9, 12}, 7, false,
       {{0, 1, 0}, {1, 2, 1}, {2, 3, 3}, {3, 4, 4}, {4, 2, 6}}},
      {"one that closes and goes on", {1, 0, kClosing | kContinuing | 3, 3, 6, 9, 2, 0, 3}, 4, true,
       {{0, 1, 0}, {1, 2, 1}, {2, 3, 2}, {0, 1, 3}}},
      {"the first one has nothing to go on from", {kContinuing | 2, 0, 3, 2, 6, 9}, 3, true,
       {{0, 1, 0}, {2, 3, 2}}},
      {"single points draw nothing, but lead on", {2, 0, 3, 1, 6, kContinuing | 1, 9}, 0, false,
       {{0, 1, -1}, {2, 3, -1}}},
      {"behind an empty wire there are no colours", {2, 0, 3, 0, kContinuing | 2, 6, 9}, 2, false,
       {{0, 1, 0}, {1, 2, -1}, {2, 3, -1}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    RecordReader reader(Wires(c.indices, c.colors, c.perSegment).Body());
    Qv3DWireTessData wires;
    ASSERT_EQ(1, wires.Deserialize2(reader));
    EXPECT_EQ(c.segments, Walk(wires));
  }
}

TEST(Qv3DWireTessData, DamageCostsWiresOrTheirColors) {
  const struct {
    const char* what;
    std::vector<unsigned> indices;
  } cases[] = {
      {"no point there", {2, 0, 3, 2, 6, 15}},
      {"between two points", {2, 0, 3, 2, 6, 7}},
      {"more points than the list has", {2, 0, 3, 3, 6, 9}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    RecordReader reader(Wires(c.indices, 0, false).Body());
    Qv3DWireTessData wires;
    ASSERT_EQ(1, wires.Deserialize2(reader));
    // One bad reference or count costs all wires, also the good one before it, although reading
    // itself succeeds.
    EXPECT_TRUE(Walk(wires).empty());
  }

  Qv3DWireTessData wires;
  for (const unsigned word : {2, 0, 0}) wires.StripesIndexes().Add(word);
  for (int i = 0; i < 3; ++i) wires.Coords().Add(0);
  for (int i = 0; i < 8; ++i) wires.ArrayColors().Add(0);  // one byte more than two colours
  // Colours that do not fit are dropped alone: the segment stays and reports none.
  wires.CheckConsistencyAtReading();
  EXPECT_EQ((Segments{{0, 0, -1}}), Walk(wires));
  wires.ReSetData();
  EXPECT_TRUE(Walk(wires).empty());
}

TEST(Qv3DWireTessData, DamagedBytesLeadNowhereElse) {
  for (const bool perSegment : {false, true}) {
    // For each segment: two in the open wire, and three in the next, which are the joining one and
    // its own two.
    const int colors = perSegment ? 5 : 8;
    const std::vector<unsigned char> bytes =
        Wires({3, 0, 3, 6, kClosing | kContinuing | 3, 6, 9, 12}, colors, perSegment).Body();
    for (std::size_t bit = 0; bit < 8 * bytes.size(); ++bit) {
      std::vector<unsigned char> damaged = bytes;
      damaged[bit / 8] ^= 0x80 >> bit % 8;
      RecordReader reader(damaged);
      Qv3DWireTessData wires;
      // A damaged record may be refused. One that is accepted must lead to existing points only.
      if (!wires.Deserialize2(reader)) continue;
      for (const auto& segment : Walk(wires)) {
        EXPECT_TRUE(wires.HasPoint(3 * segment[0]) && wires.HasPoint(3 * segment[1]));
      }
    }
  }
}
