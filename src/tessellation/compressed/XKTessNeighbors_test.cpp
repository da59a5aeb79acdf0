/*
 * Holds a mesh's answers about its neighbours against a slow search that shares nothing with it
 * but the corners. FindTriangles goes round all triangles and collects those of each pair of
 * vertices; ExpectNeighborsAsFound asks the mesh for the same edges and compares. The tests build
 * a plain mesh, hand it to Create, and compare at once or after joining vertices, where
 * ReplaceVertex moves the edges before ReplaceTriIndice changes the corners. Others look at corner
 * data, sharp edges, normals and the sides of a triangle, and at input that Create must refuse.
 */
#include "tessellation/compressed/XKTessNeighbors.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <map>
#include <set>

#include "tessellation/data/Qv3DTessData.h"
#include "tests/support/PlainMesh.h"
#include "tests/support/PrcPackedMesh.h"
#include "tests/support/Random.h"
#include "tests/support/RecordReader.h"

namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

using Ends = std::pair<unsigned, unsigned>;

// The triangles between each two vertices, by going through all of them.
std::map<Ends, std::multiset<int>> FindTriangles(const XKTessNeighbors& mesh) {
  std::map<Ends, std::multiset<int>> found;
  for (int corner = 0; corner < 3 * mesh.TriangleCount(); ++corner) {
    // The last corner of a triangle leads back to its first: after corner 5 comes 3, not 6.
    const int next = corner % 3 == 2 ? corner - 2 : corner + 1;
    // The lower vertex goes first, so both directions of an edge meet in one entry. A multiset
    // still shows a triangle that came twice over the same pair; a set would swallow it.
    found[std::minmax({mesh.VertexAt(corner), mesh.VertexAt(next)})].insert(corner / 3);
  }
  return found;
}

// All that the mesh says about its edges, against that search.
void ExpectNeighborsAsFound(const XKTessNeighbors& mesh) {
  for (const auto& [ends, triangles] : FindTriangles(mesh)) {
    // Here the higher vertex goes first, so the answer must not hang on the order of the two.
    const unsigned edge = mesh.GetXKTessEdge(ends.second, ends.first);
    // A failed ASSERT leaves this function alone; the test that called it goes on with its next
    // line.
    ASSERT_NE(kNoEdge, edge);
    std::multiset<int> sides;
    for (const int triangle : mesh.GetTriangles(edge)) {
      // A side without a triangle comes as a negative number. The search knows nothing of empty
      // sides, so they are left out.
      if (triangle < 0) continue;
      sides.insert(triangle);
      for (const unsigned vertex : {ends.first, ends.second}) {
        int corner = -1;
        ASSERT_EQ(kStatusOk, mesh.GetNormalIndice(edge, vertex, triangle, corner));
        // Corners are counted three to a triangle: 6 to 8 belong to triangle 2.
        ASSERT_EQ(triangle, corner / 3);
        ASSERT_EQ(vertex, mesh.VertexAt(corner));
      }
      unsigned opposite = 0;
      ASSERT_EQ(kStatusOk, mesh.GetOppositeVertex(edge, triangle, opposite));
      ASSERT_TRUE(opposite != ends.first && opposite != ends.second);
    }
    ASSERT_EQ(triangles, sides) << ends.first << " to " << ends.second;
  }
}

// Point 3 belongs to no triangle but lies in line with 0 and 1, so a test can swap it in to get a
// triangle without area. It still counts as a vertex.
XKTessPlainMesh MakeTriangle() {
  XKTessPlainMesh mesh;
  mesh.points = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {2, 0, 0}};
  mesh.triangles = {0, 1, 2};
  mesh.normals.assign(3, {0, 0, 1});
  mesh.faces = {{1, true, true}};
  mesh.textures = {{0, 0}, {1, 0}, {0, 1}};
  // A leading byte for each corner tells how many follow: three after a 0, four after a 1. The
  // three corners take 4 + 5 + 4 = 13 bytes.
  mesh.colors = {0, 10, 20, 30, 1, 40, 50, 60, 70, 0, 80, 90, 100};
  return mesh;
}

// Two rows of triangles side by side, each with points of its own where they meet.
XKTessPlainMesh MakeTwoStrips(int length) {
  XKTessPlainMesh mesh;
  for (int strip = 0; strip < 2; ++strip) {
    const int first = static_cast<int>(mesh.points.size());
    for (int i = 0; i <= length; ++i) {
      mesh.points.emplace_back(i, strip, 0);
      mesh.points.emplace_back(i, strip + 1, 0);
    }
    // Even points lie on the lower row of the first strip, odd ones on its upper row. With length
    // 2 its triangles are 0 2 3, 0 3 1, 2 4 5 and 2 5 3. The second strip then starts at point 6,
    // and its points 6, 8 and 10 lie where 1, 3 and 5 are.
    for (int at = first; at < first + 2 * length; at += 2) {
      mesh.triangles.insert(mesh.triangles.end(), {at, at + 2, at + 3, at, at + 3, at + 1});
    }
  }
  mesh.normals.assign(mesh.triangles.size(), {0, 0, 1});
  mesh.faces = {{static_cast<unsigned>(mesh.triangles.size() / 3)}};
  return mesh;
}

}  // namespace

// In the heap points are so few that many triangles want the same edges, and some points have very
// many of them.
TEST(XKTessNeighbors, FindsWhatLiesBesideATriangle) {
  Random random;
  XKTessPlainMesh heap;
  for (int i = 0; i < 200; ++i) heap.points.emplace_back(random.Vector());
  for (int i = 0; i < 3000; ++i) {
    // The three corners come from ranges that do not overlap, so no triangle gets a corner twice.
    // Every third triangle takes 3 for `b`, which puts at least 1000 of them on just three edges,
    // those from 3 to 0, 1 and 2.
    const int a = random.Whole(0, 2), b = i % 3 == 0 ? 3 : random.Whole(3, 99);
    heap.triangles.insert(heap.triangles.end(), {random.Whole(100, 199), a, b});
  }
  heap.normals.assign(heap.triangles.size(), {1, 2, 3});
  heap.faces = {{static_cast<unsigned>(heap.triangles.size() / 3)}};
  for (const XKTessPlainMesh& plain : {heap, PlainMesh(PrcTorus(10, 3, 20, 8))}) {
    XKTessNeighbors mesh;
    ASSERT_EQ(kStatusOk, mesh.Create(plain));
    ExpectNeighborsAsFound(mesh);
    for (std::size_t corner = 0; corner < plain.triangles.size(); ++corner) {
      // A corner may have been given a copy with another number, so places are compared and not
      // numbers.
      const PrcPt& point = mesh.Vertex(mesh.VertexAt(corner)).point;
      ASSERT_EQ(plain.points[plain.triangles[corner]], point) << "also for a copied one";
    }
  }
}

// An edge has two sides.  The pages behind them get points of their own: more than three for each
// triangle, all in all.
TEST(XKTessNeighbors, TakesABookApart) {
  XKTessPlainMesh book;
  book.points = {{0, 0, 0}, {0, 0, 1}};
  for (int page = 0; page < 5; ++page) {
    book.points.emplace_back(std::cos(page), std::sin(page), 0);
    book.triangles.insert(book.triangles.end(), {0, 1, page + 2});
  }
  book.normals.assign(15, {0, 0, 1});
  book.faces = {{5}};
  XKTessNeighbors mesh;
  ASSERT_EQ(kStatusOk, mesh.Create(book));
  // Pages 0 and 1 take the two sides of the edge and keep the 7 points given. The other three
  // pages get three new ones each: 7 + 3 * 3 = 16, one more than 3 * 5.
  EXPECT_EQ(16u, mesh.VertexCount());
  int other = -1;
  ASSERT_EQ(kStatusOk, mesh.GetOtherTriangle(mesh.GetXKTessEdge(0, 1), 0, other));
  EXPECT_EQ(1, other);
  ExpectNeighborsAsFound(mesh);
}

TEST(XKTessNeighbors, KeepsWhatCornersHave) {
  XKTessNeighbors mesh;
  ASSERT_EQ(kStatusOk, mesh.Create(MakeTriangle()));
  EXPECT_EQ(QvgVector2d(1, 0), *mesh.TextureAt(1));
  // One with alpha gives it to the whole face.
  EXPECT_EQ((XKTessNeighbors::Color{1, 10, 20, 30, 255}), *mesh.ColorAt(0));
  EXPECT_EQ((XKTessNeighbors::Color{1, 40, 50, 60, 70}), *mesh.ColorAt(1));
  EXPECT_EQ((XKTessNeighbors::Color{1, 80, 90, 100, 255}), *mesh.ColorAt(2));
  // The vertices are not in the order of the corners here, and the face is found all the same.
  // Below, 3 is a vertex of the mesh but not of this triangle, hence -1.
  EXPECT_EQ(0, mesh.GetFaceIndice(2, 0, 1));
  EXPECT_EQ(-1, mesh.GetFaceIndice(2, 0, 3));
}

TEST(XKTessNeighbors, TellsSharpEdges) {
  const auto countSharp = [](const XKTessNeighbors& mesh, double angle) {
    int count = 0;
    for (const auto& [ends, triangles] : FindTriangles(mesh)) {
      bool isSharp = false;
      // EXPECT and not ASSERT, which can only be used in a function that returns nothing.
      EXPECT_EQ(kStatusOk,
                mesh.IsABoundary(mesh.GetXKTessEdge(ends.first, ends.second), angle, isSharp));
      count += isSharp;
    }
    return count;
  };
  XKTessNeighbors cube, prism, open;
  ASSERT_EQ(kStatusOk, cube.Create(PlainMesh(PrcBox(1, 1, 1))));
  // The sides of a cube meet at 90 degrees, over 30 and under 100. Both questions go to the same
  // mesh, so an answer kept from the first must not serve for the second.
  EXPECT_EQ(12, countSharp(cube, 30));
  EXPECT_EQ(0, countSharp(cube, 100)) << "each angle has its own answer";

  XKTessPlainMesh sides = PlainMesh(PrcCylinder(1, 1, 100));
  for (std::size_t i = 0; i < sides.triangles.size(); i += 3) {  // a normal for each triangle
    const PrcPt& first = sides.points[sides.triangles[i]];
    // Between points `*` is the cross product, so this normal stands upright on its own flat
    // triangle. Its length is left as it comes.
    const PrcPt normal = (sides.points[sides.triangles[i + 1]] - first) *
                         (sides.points[sides.triangles[i + 2]] - first);
    std::fill_n(sides.normals.begin() + i, 3, normal);
  }
  ASSERT_EQ(kStatusOk, prism.Create(sides));
  // Neighbouring sides turn by 360 / 100 = 3.6 degrees, well under 30. What remains are the 100
  // edges of each rim.
  EXPECT_EQ(200, countSharp(prism, 30)) << "the rims alone";

  ASSERT_EQ(kStatusOk, open.Create(MakeTriangle()));
  // An edge with a single triangle counts as sharp even at 180, an angle that no two normals can
  // exceed.
  EXPECT_EQ(3, countSharp(open, 180));
  bool isSharp = false;
  EXPECT_NE(kStatusOk, open.IsABoundary(0, kNaN, isSharp));
  // The triangle has the edges 0 to 2, so 3 is one past the last.
  EXPECT_NE(kStatusOk, open.IsABoundary(3, 30, isSharp));
}

// A single normal stands for all that are about as close as it can be stored; where it would be too
// far off, the vertex keeps several.
TEST(XKTessNeighbors, TellsWhereNormalsDiffer) {
  Random random;
  PrcNormalData packed;
  ASSERT_EQ(kStatusOk, packed.InitNormalComputationParameter(10));
  const double tolerance = packed.GetNormalAngleTolerance();
  int several = 0;
  for (int i = 0; i < 1000; ++i) {
    XKTessPlainMesh plain = PlainMesh(PrcUmbrella(10, 3, 6));
    // The noise goes up to 5 tolerances on each axis, against a normal of length sqrt(14), about
    // 3.7. With a small spread the normals stay close enough for a single one, with a large spread
    // they often do not.
    const double spread = random(0, 5) * tolerance;
    for (PrcPt& normal : plain.normals) normal = PrcPt(1, 2, 3) + random.Vector(-1, 1) * spread;
    XKTessNeighbors mesh;
    ASSERT_EQ(kStatusOk, mesh.Create(plain));
    const bool hasSeveral = mesh.ComputeIsMultipleNormal(0, packed);
    several += hasSeveral;
    for (int corner = 0; corner < 18; corner += 3) {
      PrcPt points[3], decoded;
      for (int k = 0; k < 3; ++k) points[k] = mesh.Vertex(mesh.VertexAt(corner + k)).point;
      ASSERT_EQ(kStatusOk, packed.AddNormalData(mesh.Vertex(0).normals, points[0], points[1],
                                                points[2], mesh.NormalAt(corner), decoded));
      double angle = 10;
      ASSERT_EQ(kStatusOk, mesh.NormalAt(corner).Angle(decoded, angle));
      // Where the vertex keeps several, each must come back within one tolerance; a single one
      // that stands for all may be off by up to three.
      ASSERT_LE(angle, hasSeveral ? tolerance : 3 * tolerance);
    }
  }
  // Each outcome must turn up in more than 100 of the 1000 rounds, or one of the two limits above
  // would hardly be tried.
  EXPECT_TRUE(several > 100 && several < 900) << several;
}

TEST(XKTessNeighbors, TellsLeftFromRight) {
  XKTessNeighbors mesh;
  ASSERT_EQ(kStatusOk, mesh.Create(MakeTwoStrips(2)));
  // Triangle 2 has the corners 2, 4 and 5.  Behind 2 to 5 lies triangle 3; 4 to 5 is the rim.
  XKTessNeighbor left, right;
  ASSERT_EQ(kStatusOk,
            mesh.GetLeftAndRightTriAndVertexAndFaceIndice(2, 2, 4, {0, 0, 1}, left, right));
  // The rim has no triangle behind it, which is -1, but its edge is told all the same.
  EXPECT_EQ(-1, left.triangle);
  EXPECT_EQ(mesh.GetXKTessEdge(4, 5), left.edge);
  EXPECT_EQ(3, right.triangle);
  // Triangle 3 has the corners 2, 5 and 3. Without the shared edge from 2 to 5 that leaves 3.
  EXPECT_EQ(3u, right.opposite);
  EXPECT_EQ(0, right.face);
  // Seen from behind, with the normal turned round, left and right change places.
  ASSERT_EQ(kStatusOk,
            mesh.GetLeftAndRightTriAndVertexAndFaceIndice(2, 2, 4, {0, 0, -1}, left, right));
  EXPECT_EQ(3, left.triangle);
  // The mesh has an edge from 2 to 3, but 3 is no corner of triangle 2.
  EXPECT_NE(kStatusOk,
            mesh.GetLeftAndRightTriAndVertexAndFaceIndice(2, 2, 3, {0, 0, 1}, left, right));
}

// Each triangle with points of its own.
static XKTessPlainMesh TakeApart(const XKTessPlainMesh& whole) {
  XKTessPlainMesh apart = whole;
  apart.points.clear();
  // Corner i ends up with point i. Places are read from `whole`, since the list in `apart` is
  // being filled anew. Normals go by corner and faces by triangle, so both stay right.
  for (int& point : apart.triangles) {
    apart.points.push_back(whole.points[point]);
    point = static_cast<int>(apart.points.size()) - 1;
  }
  return apart;
}

TEST(XKTessNeighbors, JoinsDoublePoints) {
  const struct {
    const char* what;
    XKTessPlainMesh mesh;
    // A strip of 50 has 50 diagonals and 49 uprights inside, and the joined seam adds 50: 99 + 99
    // + 50 = 248. In the umbrella it is the 200 spokes.
    int inside;  // edges with two triangles
  } cases[] = {
      {"two strips", MakeTwoStrips(50), 50 + 49 + 50 + 49 + 50},
      {"an umbrella of loose triangles", TakeApart(PlainMesh(PrcUmbrella(10, 3, 200))), 200},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    XKTessNeighbors mesh;
    ASSERT_EQ(kStatusOk, mesh.Create(c.mesh));
    std::map<std::array<double, 3>, int> places;
    for (int vertex = 0; vertex < static_cast<int>(mesh.VertexCount()); ++vertex) {
      const PrcPt& point = mesh.Vertex(vertex).point;
      // Two points are the same place only when their numbers are exactly equal. `known` refers
      // into the map, so the swap below also changes which vertex later ones are joined to.
      int& known = places.emplace(std::array{point.x, point.y, point.z}, vertex).first->second;
      if (known == vertex) continue;
      int old = vertex;
      if (vertex % 3 == 0) std::swap(known, old);  // the lower one may go as well
      ASSERT_EQ(kStatusOk, mesh.ReplaceVertex(old, known));
      // By now the edges have moved to `known`; the triangles around it still have `old` as a
      // corner and change it here.
      ASSERT_EQ(kStatusOk, mesh.ReplaceTriIndice(known, old, known));
      ASSERT_EQ(kStatusOk, mesh.CheckIfSameEdge(known));
      ASSERT_NE(kStatusOk, mesh.ReplaceVertex(old, known)) << "it has no edges any more";
    }
    ExpectNeighborsAsFound(mesh);
    int inside = 0;
    for (const auto& [ends, triangles] : FindTriangles(mesh)) inside += triangles.size() == 2;
    EXPECT_EQ(c.inside, inside);

    RecordReader reader(PrcPackedMesh().Pack(mesh).Body());
    Qv3DTessData record;
    ASSERT_EQ(0, record.DeserializeCompact(reader));
    // The two strips lie on three rows of 51 places, so 204 vertices must shrink to 153 points, or
    // 459 numbers.
    EXPECT_EQ(3 * places.size(), record.Coords().GetSize()) << "each point is stored once";
  }
}

TEST(XKTessNeighbors, RefusesToJoinWhatDoesNotFit) {
  // Two triangles on an edge, and a third one beside them that shares a vertex with it.
  XKTessPlainMesh plain;
  plain.points = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {1, 0, 0}, {0, 0, 1}};
  plain.triangles = {0, 1, 2, 0, 1, 3, 0, 4, 5};
  plain.normals.assign(9, {0, 0, 1});
  plain.faces = {{3}};
  XKTessNeighbors mesh;
  ASSERT_EQ(kStatusOk, mesh.Create(plain));
  // Joining 4 to 1 would turn the edge 0 to 4 into 0 to 1, which has triangles 0 and 1 already.
  // Joining 2 to 1 would leave the edge between them with one vertex at both ends.
  EXPECT_NE(kStatusOk, mesh.ReplaceVertex(4, 1)) << "a third triangle";
  EXPECT_NE(kStatusOk, mesh.ReplaceVertex(2, 1)) << "an edge without length";
  EXPECT_NE(kStatusOk, mesh.ReplaceVertex(1, 1));
  // The vertices run from 0 to 5.
  EXPECT_NE(kStatusOk, mesh.ReplaceVertex(1, 6));
  // Triangle 0 would become 0, 1, 1.
  EXPECT_NE(kStatusOk, mesh.ReplaceTriIndice(0, 2, 1)) << "a corner twice";
  EXPECT_NE(kStatusOk, mesh.ReplaceTriIndice(0, 2, -1));
  // After all these refusals edges and triangles must still agree.
  ExpectNeighborsAsFound(mesh);

  // 2 and 5 are free to become one; the edge to 0 that is kept takes both triangles.
  const unsigned kept = mesh.GetXKTessEdge(0, 5), goes = mesh.GetXKTessEdge(0, 2);
  CStack stack;
  for (const unsigned edge : {kept, goes}) stack.push(edge);
  // Each of the two edges has one triangle, so together they have the two that are allowed. That 2
  // and 5 lie in different places does not matter. The last argument names the edge whose number
  // must survive.
  ASSERT_EQ(kStatusOk, mesh.ReplaceVertex(5, 2, stack, {kept}));
  ASSERT_EQ(kStatusOk, mesh.ReplaceTriIndice(2, 5, 2));
  EXPECT_EQ(kept, mesh.GetXKTessEdge(0, 2));
  ExpectNeighborsAsFound(mesh);
  unsigned edge = kNoEdge;
  // The edge that went must be off the stack as well: `kept` was pushed first, yet it is the only
  // one left to pop.
  EXPECT_EQ(kStatusOk, stack.PopLastInFirstOut(edge));
  EXPECT_EQ(kept, edge);
  EXPECT_NE(kStatusOk, stack.PopLastInFirstOut(edge));
}

TEST(XKTessNeighbors, RefusesWhatIsNoMesh) {
  // Each case changes a triangle that Create accepts, so the refusal must come from that change.
  // Index 4 is one past the last point; with point 3 for its last corner the triangle lies flat on
  // the x axis; and the NaN in point 3 is refused although no triangle uses that point.
  const struct {
    const char* what;
    std::function<void(XKTessPlainMesh&)> spoil;
  } cases[] = {
      {"no triangles", [](XKTessPlainMesh& mesh) { mesh = XKTessPlainMesh(); }},
      {"half a triangle", [](XKTessPlainMesh& mesh) { mesh.triangles.push_back(0); }},
      {"a negative point", [](XKTessPlainMesh& mesh) { mesh.triangles[1] = -1; }},
      {"a point too many", [](XKTessPlainMesh& mesh) { mesh.triangles[1] = 4; }},
      {"a corner twice", [](XKTessPlainMesh& mesh) { mesh.triangles[2] = 1; }},
      {"no area", [](XKTessPlainMesh& mesh) { mesh.triangles[2] = 3; }},
      {"a point that is no number", [](XKTessPlainMesh& mesh) { mesh.points[3].y = kNaN; }},
      {"a normal that is no number", [](XKTessPlainMesh& mesh) { mesh.normals[2].z = kNaN; }},
      {"a normal without direction", [](XKTessPlainMesh& mesh) { mesh.normals[2].z = 0; }},
      {"a normal too few", [](XKTessPlainMesh& mesh) { mesh.normals.pop_back(); }},
      {"a face too large", [](XKTessPlainMesh& mesh) { mesh.faces[0].triangles = 2; }},
      {"faces that leave some out", [](XKTessPlainMesh& mesh) { mesh.faces[0].triangles = 0; }},
      {"two faces for one body",
       [](XKTessPlainMesh& mesh) { mesh.hasFaces = false, mesh.faces.emplace_back(); }},
      {"texture that ends early", [](XKTessPlainMesh& mesh) { mesh.textures.pop_back(); }},
      {"texture that is no number", [](XKTessPlainMesh& mesh) { mesh.textures[1].x = kNaN; }},
      {"colours that end early", [](XKTessPlainMesh& mesh) { mesh.colors.pop_back(); }},
      {"styles that end early", [](XKTessPlainMesh& mesh) { mesh.styles = {1, 2}; }},
  };
  XKTessNeighbors mesh;
  ASSERT_EQ(kStatusOk, mesh.Create(MakeTriangle()));
  for (const auto& c : cases) {
    XKTessPlainMesh plain = MakeTriangle();
    c.spoil(plain);
    EXPECT_NE(kStatusOk, mesh.Create(plain)) << c.what;
    // The 4 vertices are those from the Create before the loop, which a refused mesh must not
    // clear away.
    EXPECT_EQ(4u, mesh.VertexCount()) << "what was there stays";
  }
}
