/*
 * Checks the outlines, counts and entity walks of a face on small tessellations made by hand.
 * AddFace writes indexes only, without coordinates, because what is tested works on point numbers
 * alone. Outline runs both steps of the outline with a table of its own, and Wires reads the
 * result back as point numbers. For grids with random holes, FreeEdges works out the expected
 * border independently.
 */
#include "tessellation/data/QvFaceTessData.h"

#include <gtest/gtest.h>

#include <array>
#include <map>
#include <random>
#include <set>

#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/QvArrayOfEdgeTri.h"
#include "tessellation/data/QvTessDataIteratorEntitiesBounds.h"
#include "tessellation/data/QvTessDataIteratorEntitiesEdges.h"
#include "tessellation/data/QvTessDataIteratorWire.h"

namespace {

using Edge = std::pair<int, int>;
using Triangles = std::vector<std::array<int, 3>>;

// Adds a face of single triangles; points count from 0.
QvFaceTessData& AddFace(Qv3DTessData& tessellation, const Triangles& triangles) {
  QvSArray<QvFaceTessData>& faces = tessellation.FaceTessData();
  // The face is changed inside the tessellation, so tests can go on to relabel its triangles as a
  // fan or strip through the returned reference.
  QvFaceTessData& face = faces[faces.Add(QvFaceTessData())];
  face.SetUsedEntities(QvFaceTessData::kTriangles);
  face.SetStartTriangle(tessellation.TriangleIndices().GetSize());
  face.SizeTriangleEntities().Add(triangles.size());
  for (const auto& triangle : triangles) {
    for (const int point : triangle) {
      // Each corner has a normal index, here 0, before its point index, which is a place in the
      // coordinates and thus three times the number.
      tessellation.TriangleIndices().Add(0);
      tessellation.TriangleIndices().Add(3 * point);
    }
  }
  return face;
}

using Line = std::vector<int>;
struct Wire {
  Line points;
  bool closing = false;
};

std::vector<Wire> Wires(const Qv3DTessData& tessellation, const QvFaceTessData& face) {
  std::vector<Wire> wires;
  QvTessDataIteratorWire walk(face);
  // Of the five values, the second is the first index of the wire, the third its number of points,
  // and the fourth is not 0 for the last wire of a loop.
  for (int wire[5]; !QvFailed(walk.GetNext(wire));) {
    wires.push_back({{}, wire[3] != 0});
    for (int i = 0; i < wire[2]; ++i) {
      wires.back().points.push_back(tessellation.WireIndices()[wire[1] + i] / 3);
    }
  }
  return wires;
}

std::vector<Wire> Outline(Qv3DTessData& tessellation, int face) {
  // The table is new and sees this face only, so edges shared with other faces of the tessellation
  // count as free.
  QvArrayOfEdgeTri edges;
  QvFaceTessData& data = tessellation.FaceTessData()[face];
  EXPECT_EQ(kStatusOk, data.PreComputeStripes(tessellation, face, edges));
  EXPECT_EQ(kStatusOk, data.ComputeStripes(tessellation, face, edges));
  return Wires(tessellation, data);
}

// The squares of a grid, some of them missing, each cut into two triangles.
Triangles GridWithHoles(unsigned seed, int size) {
  // The generator's sequence is fixed by the C++ standard, so a seed gives the same grid
  // everywhere.
  std::mt19937 random(seed);
  Triangles triangles;
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      if (random() % 5 == 0) continue;
      // Rows have size + 1 points. For size 12, the square at x = 1, y = 1 has a = 14, b = 15, c =
      // 27 and d = 28; its triangles share the diagonal from a to d.
      const int a = y * (size + 1) + x, b = a + 1, c = a + size + 1, d = c + 1;
      triangles.push_back({a, b, d});
      triangles.push_back({a, d, c});
    }
  }
  return triangles;
}

// The edges that only one triangle has.
std::multiset<Edge> FreeEdges(const Triangles& triangles) {
  std::map<Edge, int> uses;
  for (const auto& t : triangles) {
    // Ordering the two ends makes both directions of an edge count as one; the remainder pairs the
    // third corner with the first.
    for (int i = 0; i < 3; ++i) ++uses[std::minmax(t[i], t[(i + 1) % 3])];
  }
  std::multiset<Edge> edges;
  for (const auto& [edge, count] : uses) {
    if (count == 1) edges.insert(edge);
  }
  return edges;
}

}  // namespace

TEST(QvFaceTessData, OutlineHasEachFreeEdgeOnceInClosedLines) {
  constexpr int kSize = 12;
  for (unsigned seed = 0; seed < 40; ++seed) {
    SCOPED_TRACE(seed);
    const Triangles triangles = GridWithHoles(seed, kSize);
    Qv3DTessData tessellation;
    AddFace(tessellation, GridWithHoles(seed + 1, kSize));  // another face leaves it alone
    AddFace(tessellation, triangles);
    std::multiset<Edge> edges;
    for (const Wire& wire : Outline(tessellation, 1)) {
      // Each outline must come as one unbroken line, since no neighbour is in the table to divide
      // it.
      EXPECT_TRUE(wire.closing);
      EXPECT_EQ(wire.points.front(), wire.points.back());
      for (std::size_t i = 1; i < wire.points.size(); ++i) {
        edges.insert(std::minmax(wire.points[i - 1], wire.points[i]));
      }
    }
    // Multisets also reveal an edge that was drawn twice, which plain sets would hide.
    EXPECT_EQ(FreeEdges(triangles), edges);
  }
}

// All triangles of a closed fan share its centre, and the last one also an edge with the first.
TEST(QvFaceTessData, ClosedFanHasNoEdgeWithinItsOutline) {
  Qv3DTessData tessellation;
  // The six corners are written as 0, 1, 2, 3, 4, 1 and then declared to be one fan of 6 vertices.
  // Its bounds run from 0 to 1 and at the end from 1 back to 0, so this edge occurs twice and
  // cancels out.
  QvFaceTessData& face = AddFace(tessellation, {{0, 1, 2}, {3, 4, 1}});
  face.SetUsedEntities(QvFaceTessData::kFans);
  face.SizeTriangleEntities()[0] = 1;
  face.SizeTriangleEntities().Add(6);
  const std::vector<Wire> wires = Outline(tessellation, 0);
  ASSERT_EQ(1u, wires.size());
  EXPECT_EQ((Line{1, 2, 3, 4, 1}), wires[0].points);
}

// The points 0, 3 and 6 lie in one place, so that two of the triangles have no area.
TEST(QvFaceTessData, OutlineGoesAroundASideThatIsOnlyAPoint) {
  Qv3DTessData tessellation;
  QvFaceTessData& face = AddFace(tessellation, {{0, 1, 2}, {0, 2, 3}, {3, 2, 4}, {3, 4, 6}});
  QvTArray<int> firsts;
  // With 3 and 6 replaced by 0, the edge between 0 and 2 occurs four times and vanishes. The one
  // between 0 and 4 occurs three times, once from the third triangle and twice from the flat
  // fourth one, and so stays in the outline.
  for (const int first : {0, 1, 2, 0, 4, 5, 0}) firsts.Add(first);
  QvArrayOfEdgeTri edges;
  face.PreComputeStripes(tessellation, 0, edges, &firsts);
  face.ComputeStripes(tessellation, 0, edges);
  const std::vector<Wire> wires = Wires(tessellation, face);
  ASSERT_EQ(1u, wires.size());
  EXPECT_EQ((Line{0, 1, 2, 4, 0}), wires[0].points);
}

TEST(QvFaceTessData, LongOutlineIsCutIntoLinesThatShareAPoint) {
  constexpr int kPoints = 40000;
  Qv3DTessData tessellation;
  QvFaceTessData& face = AddFace(tessellation, {});
  face.SetUsedEntities(QvFaceTessData::kStrips);
  // AddFace left a count of 0 triangles here; it becomes the count of strips, followed by the
  // strip's number of vertices.
  face.SizeTriangleEntities()[0] = 1;
  face.SizeTriangleEntities().Add(kPoints);
  for (int i = 0; i < kPoints; ++i) {
    tessellation.TriangleIndices().Add(0);
    tessellation.TriangleIndices().Add(3 * i);
  }
  const std::vector<Wire> wires = Outline(tessellation, 0);
  ASSERT_EQ(3u, wires.size());
  std::set<int> points;
  for (int i = 0; i < 3; ++i) {
    // The remainder makes the last wire end where the first begins, so the three together form one
    // closed loop.
    EXPECT_EQ(wires[i].points.back(), wires[(i + 1) % 3].points.front());
    EXPECT_EQ(i == 2, wires[i].closing);
    points.insert(wires[i].points.begin(), wires[i].points.end());
  }
  EXPECT_EQ(std::size_t{kPoints}, points.size());
  // The closed line has 40001 points, and each of the two cuts stores its shared point a second
  // time: 40003 indexes.
  EXPECT_EQ(kPoints + 3u, tessellation.WireIndices().GetSize());
}

// Two squares side by side: the edge between them has both faces, and ends the lines around it.
TEST(QvFaceTessData, OutlineIsCutWhereTheNeighbourChanges) {
  Qv3DTessData tessellation;
  AddFace(tessellation, {{0, 1, 2}, {0, 2, 3}});
  AddFace(tessellation, {{1, 4, 5}, {1, 5, 2}});
  QvArrayOfEdgeTri edges;
  for (int i = 0; i < 2; ++i) {
    // Both faces must be in the table before either outline is computed, or the edge between 1 and
    // 2 would still look free.
    tessellation.FaceTessData()[i].PreComputeStripes(tessellation, i, edges);
  }
  QvFaceTessData& face = tessellation.FaceTessData()[0];
  face.ComputeStripes(tessellation, 0, edges);
  const std::vector<Wire> wires = Wires(tessellation, face);
  ASSERT_EQ(3u, wires.size());
  EXPECT_EQ((Line{0, 1}), wires[0].points);
  EXPECT_EQ((Line{1, 2}), wires[1].points);
  // The loop begins at 0, so this line ends there although the edge from 0 to 1 is free as well.
  // Only this last line carries the closing flag.
  EXPECT_EQ((Line{2, 3, 0}), wires[2].points);
  EXPECT_TRUE(!wires[0].closing && !wires[1].closing && wires[2].closing);
}

TEST(QvFaceTessData, CountsWiresLoopsAndEntities) {
  QvFaceTessData face;
  // The sizes are 3 with the closing flag, 4 without flags, and 2 with both flags, which makes two
  // loops.
  for (const unsigned short size : {0x8003, 0x0004, 0xC002}) face.GetSizeWire().Add(size);
  EXPECT_EQ(2u, face.NumberOfLoop());
  EXPECT_TRUE(face.SizeWire(2) == 2 && face.IsWireNotDrawn(2) && !face.IsWireNotDrawn(0));
  face.SetIsWireClosing(1, true);
  face.SetIsWireClosing(2, false);
  EXPECT_TRUE(face.GetSizeWire()[1] == 0x8004 && face.GetSizeWire()[2] == 0x4002);

  face.SetUsedEntities(0x0282);  // triangles; strips with one normal; triangles with textures
  // By order of the bits: 4 triangles, then 2 strips of 5 and 3 vertices, then 3 textured
  // triangles, 9 entities in all. Entity 4 is thus the first strip, with 5 - 2 = 3 facets, and 9
  // is just past the end.
  for (const unsigned size : {4, 2, 5, 3, 3}) face.SizeTriangleEntities().Add(size);
  face.SetIsSingleTriangleNormal(2, true);
  EXPECT_TRUE(face.NumberTriangleEntity(2) == 0x40000005 && face.SizeTriangleEntity(2) == 5);
  EXPECT_EQ(9u, face.NumberOfEntities());
  EXPECT_EQ(5u, face.NumberOfEntities(0x0280));
  EXPECT_EQ(3u, face.GetEntityNumberOfFacets(4));
  EXPECT_EQ(0u, face.GetEntityNumberOfFacets(9));
}

TEST(QvFaceTessData, EntitiesHaveBoundsAndEdges) {
  // Bounds go once around the entity, for a strip up the odd points and back down the even ones.
  // Edges divide the same circuit into sides, each side starting at the point where the one before
  // ended.
  const struct {
    unsigned short kind;
    unsigned int points;
    Line bounds;
    std::vector<Line> edges;
  } cases[] = {
      {QvFaceTessData::kTriangles, 3, {0, 1, 2}, {{0, 1}, {1, 2}, {2, 0}}},
      {QvFaceTessData::kFans, 4, {0, 1, 2, 3}, {{0, 1}, {1, 2, 3}, {3, 0}}},
      {QvFaceTessData::kStrips, 6, {1, 3, 5, 4, 2, 0}, {{0, 1}, {1, 3, 5}, {5, 4}, {4, 2, 0}}},
      {QvFaceTessData::kStrips, 5, {1, 3, 4, 2, 0}, {{0, 1}, {1, 3}, {3, 4}, {4, 2, 0}}},
  };
  const auto numbers = [](const auto& places) {
    Line line;
    for (const int place : places) line.push_back(place / 3);
    return line;
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.points);
    Qv3DTessData tessellation;
    // Writes the points 0 to 5 in order for every case; a kind with fewer points simply leaves the
    // rest unused.
    QvFaceTessData& face = AddFace(tessellation, {{0, 1, 2}, {3, 4, 5}});
    if (c.kind != QvFaceTessData::kTriangles) face.SizeTriangleEntities().Add(c.points);
    // One entity only, whatever the kind: for fans and strips the number of vertices added above
    // follows this count.
    face.SizeTriangleEntities()[0] = 1;
    face.SetUsedEntities(c.kind);

    QvTArray<int> bounds;
    EXPECT_EQ(kStatusOk, QvTessDataIteratorEntitiesBounds(face, tessellation).GetNext(bounds));
    EXPECT_EQ(c.bounds, numbers(bounds));
    QvTessDataIteratorEntitiesEdges walk(face, tessellation);
    std::vector<Line> edges;
    QvTArray<unsigned int> edge;
    while (!QvFailed(walk.GetNext(edge))) edges.push_back(numbers(edge));
    EXPECT_EQ(c.edges, edges);
  }
}
