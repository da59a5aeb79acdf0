/*
 * Builds small meshes over a parameter square that may close on itself, forces segments and loops
 * into them, and checks what came out. A test adds its vertices, calls stDelaunay, and only then
 * inserts segments, since these are made by flipping edges of a mesh that already spans the
 * vertices. HasSegment then follows the chain of subsegments, MeshFault looks at the structure,
 * and the vertex count shows whether a segment had to be cut. Vertices are numbered from 1 in the
 * order they were added, which is what the literal numbers in the calls rely on.
 */
#include "tessellation/delaunay/DlSegments.h"

#include <gtest/gtest.h>

#include <vector>

#include "tessellation/data/QvPoolOfPoints.h"
#include "tessellation/delaunay/DlDelaunay.h"
#include "tests/support/MeshFaults.h"
#include "tests/support/Random.h"

namespace {

using Loop = std::vector<unsigned int>;

// Vertices on a plane, or on one that closes on itself, with their points in a pool.
class Face {
 public:
  explicit Face(bool closedU = false, bool closedV = false) {
    // The domain has length 1 both ways, so in a closed direction the period is 1 and a step of
    // 0.5 goes half round.
    mesh.SetDomain(QvgDomain({0, 0}, {1, 1}), closedU, closedV);
  }
  unsigned int Add(const QvgVector2d& at) {
    // Wrapping lets callers pass places beyond a seam, such as `start + half` below.
    const QvgVector2d uv = mesh.Wrapped(at);
    // Mesh and pool get the same point, and the vertex keeps the index that the pool gave out.
    return mesh.AddVertex(uv, QvgVector3d(uv), pool.Add(QvgVector3d(uv)));
  }
  void Add(std::initializer_list<QvgVector2d> points) {
    for (const QvgVector2d& uv : points) Add(uv);
  }
  void Add(Random& random, int count) {
    for (; count > 0; --count) Add({random(0, 1), random(0, 1)});
  }
  void Insert(const Loop& loop) {
    for (std::size_t i = 0; i < loop.size(); ++i) {
      // The modulo closes the loop. One of two vertices, as {1, 2}, therefore runs from 1 to 2 and
      // back again.
      stInsertSegmentByNumbers(mesh, loop[i], loop[(i + 1) % loop.size()], pool);
    }
  }

  // Whether subsegments lead from one vertex straight to another.
  bool HasSegment(unsigned int from, unsigned int to) const {
    // Takes one piece per round and goes on from its end, so that a segment cut by vertices on it
    // counts as well as an undivided one.
    for (int pieces = 0; from != to; ++pieces) {
      const QvgVector2d start = mesh.Point(from);
      // The nearest copy makes the way lead across a seam: with period 1, from u = 0.9 to u = 0.1
      // it is +0.2 and not -0.8.
      const QvgVector2d way = mesh.NearestCopy(mesh.Point(to), start) - start;
      unsigned int next = 0;
      for (DlOrientedSubseg s = mesh.FirstSubseg(); !s.IsNone(); s = mesh.NextSubseg(s)) {
        // A piece is met once in the walk but may lead on from either of its ends.
        for (DlOrientedSubseg side : {s, s.Reverse()}) {
          if (mesh.SubsegOrigin(side) != from) continue;
          const unsigned int end = mesh.SubsegDestination(side);
          const QvgVector2d piece = mesh.NearestCopy(mesh.Point(end), start) - start;
          // The piece must be parallel to the way, point forwards and not overshoot the target. On
          // the way from (0, 0) to (1, 0), a piece ending at (0.4, 0) passes with a cross product
          // of 0, while one ending at (-0.2, 0) fails by its negative dot product.
          const bool isOnWay = std::fabs(way.x * piece.y - way.y * piece.x) < 1e-9 &&
                               way.dot(piece) > 0.0 && piece.length() < way.length() + 1e-9;
          if (isOnWay) next = end;
        }
      }
      // The limit on pieces ends the walk should it ever go round in circles.
      if (next == 0 || pieces > 1000) return false;
      from = next;
    }
    return true;
  }

  DlMeshState mesh;
  QvPoolOfPoints pool;
};

// The direction in which the piece's segment ran.
QvgVector2d WayOf(const DlMeshState& mesh, DlOrientedSubseg s) {
  const QvgVector2d start = mesh.Point(mesh.SubsegOrigin(s));
  const QvgVector2d way = mesh.NearestCopy(mesh.Point(mesh.SubsegDestination(s)), start) - start;
  // Any mark but 1 counts as running backwards, even the 3 of a piece inserted twice. So this
  // suits only loops that use each piece once.
  return mesh.SubsegMark(s) == 1 ? way : -way;
}

}  // namespace

TEST(DlSegments, LoopsBecomeChainsOfSubsegments) {
  const struct {
    const char* what;
    bool closedU, closedV, turnsRoundAxis;
  } cases[] = {
      {"a star in the plane", false, false, false},
      {"a star cut by the seam of a cylinder", true, false, false},
      {"a way round a cylinder", true, false, true},
      {"a star cut by both seams of a torus", true, true, false},
      {"a way round a torus", true, true, true},
  };
  Random random;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    for (int set = 0; set < 30; ++set) {
      Face face(c.closedU, c.closedV);
      // In a closed direction the centre may lie anywhere, so that seams cut the star. In an open
      // one, 0.5 with a radius of at most 0.25 keeps it inside the domain.
      const QvgVector2d centre(c.closedU ? random(0, 1) : 0.5, c.closedV ? random(0, 1) : 0.5);
      const int count = random.Whole(5, 40);
      Loop loop;
      for (int i = 0; i < count; ++i) {
        // The turns rise with i, so the loop never crosses itself. Neighbours are at most 1.8 /
        // count apart, which is 0.36 for five vertices: less than half a turn, so the centre stays
        // on the left, and the short way round a closed face is the way forward.
        const double turn = (i + random(0, 0.8)) / count, radius = random(0.05, 0.25);
        const double angle = turn * QvgMath::Pi2();
        loop.push_back(face.Add(
            c.turnsRoundAxis ? QvgVector2d(turn, centre.y + radius * 0.2)
                             : centre + QvgVector2d(std::cos(angle), std::sin(angle)) * radius));
      }
      face.Add(random, random.Whole(0, 100));
      ASSERT_EQ(kStatusOk, stDelaunay(face.mesh));
      const unsigned int vertices = face.mesh.VertexCount();
      face.Insert(loop);
      stCheckSegmentAlternation(face.mesh);

      ASSERT_EQ("", MeshFault(face.mesh));
      ASSERT_FALSE(face.mesh.boundaryTangled);
      // Flips alone must clear the way, so no segment may have been halved.
      ASSERT_EQ(vertices, face.mesh.VertexCount());
      if (!c.closedU) {
        ASSERT_EQ(0, NonDelaunayEdges(face.mesh));
      }
      for (int i = 0; i < count; ++i) {
        ASSERT_TRUE(face.HasSegment(loop[i], loop[(i + 1) % count]));
      }
      // Each mark tells the way of the loop: counterclockwise, or towards rising u.
      for (DlOrientedSubseg s = face.mesh.FirstSubseg(); !s.IsNone(); s = face.mesh.NextSubseg(s)) {
        const QvgVector2d run = WayOf(face.mesh, s);
        const QvgVector2d start = face.mesh.Point(face.mesh.SubsegOrigin(s));
        const QvgVector2d arm = start - face.mesh.NearestCopy(centre, start);
        // The cross product of the arm from the centre and the run is positive when
        // counterclockwise: an arm of (0.2, 0) and a run of (0, 0.1) give 0.02.
        ASSERT_GT(c.turnsRoundAxis ? run.x : arm.x * run.y - arm.y * run.x, 0.0);
      }
    }
  }
}

// Vertices stand on the segment and in its way.  The surface is bent: z = x^2.
TEST(DlSegments, PointsOnASegmentMoveToItsStraightLineInSpace) {
  Face face;
  face.mesh.snapCollinearVertices = true;
  face.Add(
      {{0, 0}, {1, 0}, {0.4, 0}, {0.2, 0.02}, {0.7, 0.01}, {0.2, -0.02}, {0.6, -0.01}, {0, 1}});
  for (unsigned int v = face.mesh.FirstVertex(); v != 0; v = face.mesh.NextVertex(v)) {
    face.mesh.Vertex(v).point3d.z = face.mesh.Point(v).x * face.mesh.Point(v).x;
  }
  ASSERT_EQ(kStatusOk, stDelaunay(face.mesh));
  ASSERT_EQ(kStatusOk, stInsertSegmentByNumbers(face.mesh, 1, 2, face.pool));
  EXPECT_TRUE(face.HasSegment(1, 2));
  const DlVertex& vertex = face.mesh.Vertex(3);
  // Vertex 3 starts with z = 0.4 * 0.4 = 0.16; on the straight line its z must equal its x, 0.4.
  EXPECT_NEAR(vertex.point3d.x, vertex.point3d.z, 1e-12);  // from (0, 0, 0) to (1, 0, 1)
  // The pool must have moved along with the mesh. The index counts coordinates, not points, so + 2
  // gives z.
  EXPECT_FLOAT_EQ(vertex.point3d.z, face.pool.Coord()[vertex.pointIndex + 2]);
  EXPECT_EQ(8u, face.mesh.VertexCount());
}

// Their places in the parameter plane are wrong, and the neighbouring faces have them as well.
TEST(DlSegments, PointsFarFromTheSegmentInSpaceStay) {
  Face face;
  face.mesh.snapCollinearVertices = true;
  face.Add({{0, 0}, {1, 0}, {0.4, 0}, {0, 1}});
  // Five away from a segment of length 1. Snapping is switched on, so nothing but this distance
  // can keep the vertex where it is.
  face.mesh.Vertex(3).point3d.y = 5;
  ASSERT_EQ(kStatusOk, stDelaunay(face.mesh));
  ASSERT_EQ(kStatusOk, stInsertSegmentByNumbers(face.mesh, 1, 2, face.pool));
  EXPECT_EQ(5, face.mesh.Vertex(3).point3d.y);
}

// Both ways round are equally long, and whichever is taken must be taken to its end.
TEST(DlSegments, SegmentsOfHalfAPeriodArrive) {
  Random random;
  for (int set = 0; set < 200; ++set) {
    Face face(/*closedU=*/true, /*closedV=*/set % 2);
    const QvgVector2d start(random(0, 1), random(0, 1));
    // Every fourth set goes half round both ways at once, which needs the torus that odd sets
    // have.
    const QvgVector2d half(0.5, set % 4 == 3 ? 0.5 : 0.0);
    Loop loop = {face.Add(start), face.Add(start + half)};
    face.Add(random, random.Whole(3, 60));
    ASSERT_EQ(kStatusOk, stDelaunay(face.mesh));
    const unsigned int vertices = face.mesh.VertexCount();
    face.Insert(loop);  // there and back
    ASSERT_EQ("", MeshFault(face.mesh));
    ASSERT_TRUE(face.HasSegment(loop[0], loop[1])) << set;
    ASSERT_EQ(vertices, face.mesh.VertexCount()) << set;
  }
}

TEST(DlSegments, WhereTwoCrossBothGetAVertex) {
  Face face;
  face.Add({{0, 0}, {3, 0}, {1, 1}, {0, 1}});
  ASSERT_EQ(kStatusOk, stDelaunay(face.mesh));
  stInsertSegmentByNumbers(face.mesh, 1, 3, face.pool);
  EXPECT_FALSE(face.mesh.boundaryTangled);
  stInsertSegmentByNumbers(face.mesh, 2, 4, face.pool);
  EXPECT_TRUE(face.mesh.boundaryTangled);
  EXPECT_EQ(5u, face.mesh.VertexCount());
  // The line from (3, 0) to (0, 1) meets the diagonal x = y where 3 - 3t = t, so at t = 0.75. The
  // first segment can't be flipped away, so both are cut there.
  EXPECT_EQ(QvgVector2d(0.75, 0.75), face.mesh.Point(5));
  EXPECT_TRUE(face.HasSegment(1, 3));
  EXPECT_TRUE(face.HasSegment(2, 4));
  EXPECT_EQ("", MeshFault(face.mesh));

  EXPECT_EQ(kStatusSevere, stInsertSegmentByNumbers(face.mesh, 0, 4, face.pool));
  EXPECT_EQ(kStatusOk, stInsertSegmentByNumbers(face.mesh, 4, 4, face.pool));
  // This repeats the upper piece of the first segment, which vertex 5 has cut off. That piece
  // alone must get mark 3.
  stInsertSegmentByNumbers(face.mesh, 5, 3, face.pool);  // once more
  int twice = 0;
  for (DlOrientedSubseg s = face.mesh.FirstSubseg(); !s.IsNone(); s = face.mesh.NextSubseg(s)) {
    twice += face.mesh.SubsegMark(s) == 3;
  }
  EXPECT_EQ(1, twice);
}

// The vertex where they cross lies beside both, by rounding.
TEST(DlSegments, TwoThatComeBackCrossWhereTheyDid) {
  Random random;
  for (int set = 0; set < 100; ++set) {
    Face face;
    // One segment runs from left to right with v between 0 and 1, the other from below to above
    // with u between 0 and 1, so they cross whatever the random numbers are.
    face.Add({{0, random(0, 1)}, {1, random(0, 1)}, {random(0, 1), -1}, {random(0, 1), 2}});
    face.mesh.lastOfOutline = 4;
    ASSERT_EQ(kStatusOk, stDelaunay(face.mesh));
    face.Insert({1, 2});  // there and back
    face.Insert({3, 4});
    ASSERT_EQ("", MeshFault(face.mesh)) << set;
    // Four corners and one crossing: the ways back must find that vertex again instead of adding
    // another beside it.
    ASSERT_EQ(5u, face.mesh.VertexCount()) << set;
  }
}

// Two triangles that touch at a corner.
TEST(DlSegments, LoopsThatMeetMustRunToTheVertexAndFromItInTurn) {
  for (const bool isReversed : {false, true}) {
    Face face;
    face.Add({{0.5, 0.5}, {1, 0.4}, {1, 1}, {0, 0.6}, {0, 0}});
    ASSERT_EQ(kStatusOk, stDelaunay(face.mesh));
    face.Insert({1, 2, 3});
    // Counterclockwise about vertex 1 lie 2, 3, 4 and 5. With 1, 4, 5 the segments there run out,
    // in, out, in; with 1, 5, 4 they run out, in, in, out, which is tangled.
    face.Insert(isReversed ? Loop{1, 5, 4} : Loop{1, 4, 5});
    stCheckSegmentAlternation(face.mesh);
    EXPECT_EQ(isReversed, face.mesh.boundaryTangled);
  }
}

TEST(DlSegments, LongAndTangledBoundariesEnd) {
  const auto ring = [](Face& face, int count, double turn) {
    Loop loop;
    for (int i = 0; i < count; ++i) {
      // The angle stops one step short of `turn`, so a full circle does not repeat its first
      // vertex.
      loop.push_back(face.Add({std::cos(turn * i / count), std::sin(turn * i / count)}));
    }
    return loop;
  };
  {
    SCOPED_TRACE("a slice of cake");
    Face face;
    Loop loop = ring(face, 2000, 1.0);
    loop.push_back(face.Add({0, 0}));
    ASSERT_EQ(kStatusOk, stDelaunay(face.mesh));
    face.Insert(loop);
    EXPECT_EQ("", MeshFault(face.mesh));
    // All 2001 vertices are corners of a convex outline, and such a polygon has two triangles
    // fewer than corners.
    EXPECT_EQ(1999u, face.mesh.TriangleCount());
  }
  {
    SCOPED_TRACE("a segment with ten thousand vertices in its way");
    Random random;
    Face face;
    face.Add({{0, 0}, {1, 0}});
    // All lie within a thousandth of the segment, so a great many edges cross it and have to be
    // flipped.
    for (int i = 0; i < 10000; ++i) face.Add({random(0, 1), random(-1e-3, 1e-3)});
    ASSERT_EQ(kStatusOk, stDelaunay(face.mesh));
    const unsigned int vertices = face.mesh.VertexCount();
    stInsertSegmentByNumbers(face.mesh, 1, 2, face.pool);
    EXPECT_TRUE(face.HasSegment(1, 2));
    EXPECT_EQ("", MeshFault(face.mesh));
    EXPECT_EQ(vertices, face.mesh.VertexCount());
  }
  {
    SCOPED_TRACE("a thousand segments through one point");
    Face face;
    const Loop loop = ring(face, 2000, QvgMath::Pi2());
    ASSERT_EQ(kStatusOk, stDelaunay(face.mesh));
    for (int i = 0; i < 1000; ++i) {
      // Vertices 1000 apart are half a turn apart, so these are diameters that all meet in the
      // centre, up to rounding.
      stInsertSegmentByNumbers(face.mesh, loop[i], loop[i + 1000], face.pool);
    }
    stCheckSegmentAlternation(face.mesh);
    EXPECT_EQ("", MeshFault(face.mesh));
    EXPECT_TRUE(face.mesh.boundaryTangled);
  }
  // Either a valid mesh or the exception.
  Random random;
  for (int set = 0; set < 100; ++set) {
    // The sets go in turn through the plane, both cylinders and the torus.
    Face face(set % 2, set / 2 % 2);
    Loop loop;
    for (int i = 0; i < 30; ++i) loop.push_back(face.Add({random(0, 1), random(0, 1)}));
    ASSERT_EQ(kStatusOk, stDelaunay(face.mesh));
    try {
      face.Insert(loop);
    } catch (const QvDelaunayException&) {
      // After the exception the mesh is broken, so there is nothing left to check.
      continue;
    }
    ASSERT_EQ("", MeshFault(face.mesh)) << set;
  }
}
