/*
 * Tests both searches on a cone whose tip is eight vertices at one point. The searches start from
 * each triangle in turn, so that the ways also lead round the tip and out past the rim. Answers
 * are compared by place where several vertices or triangles could be right.
 */
#include "tessellation/refined/SpaceSearch.h"

#include <gtest/gtest.h>

#include "tessellation/delaunay/DlDelaunay.h"

namespace {

constexpr double kTolerance = 1e-6;

// A cone round its tip, which is a whole side of the parameter plane: eight vertices for one point.
struct Cone {
  Cone() {
    mesh.SetDomain({{0, 0}, {8, 3}}, /*closedU=*/true, /*closedV=*/false);
    for (int v = 0; v <= 3; ++v) {
      for (int u = 0; u < 8; ++u) {
        // The 0.1 turns each ring a little against the one before, so that the four corners of a
        // cell between two rings do not lie in one plane.
        const double angle = u * QvgMath::Pi() / 4 + 0.1 * v;
        mesh.AddVertex(QvgVector2d(u, v), {v * std::cos(angle), v * std::sin(angle), -0.3 * v}, 0);
      }
    }
    EXPECT_EQ(kStatusOk, stDelaunay(mesh));
    for (auto t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
      // This is twice the area: 0 for a triangle with two corners at the tip, about 0.74 for one
      // with a single corner there. Of 3 * 8 * 2 = 48 triangles 8 drop out, which leaves 40.
      if (((At(t.Next()) - At(t)) * (At(t.Prev()) - At(t))).length() > 0.1) triangles.push_back(t);
    }
  }
  const QvgVector3d& At(DlOrientedTriangle t) const {
    return mesh.Vertex(mesh.Origin(t).Vertex()).point3d;
  }
  QvgVector3d Middle(DlOrientedTriangle edge) const { return (At(edge) + At(edge.Next())) * 0.5; }

  DlMeshState mesh;
  std::vector<DlOrientedTriangle> triangles;  // without those between the tip's vertices
};

}  // namespace

TEST(SpaceSearch, FindsPlacesFromAnywhereRoundATip) {
  Cone cone;
  ASSERT_EQ(40u, cone.triangles.size());
  for (const DlOrientedTriangle from : cone.triangles) {
    for (const DlOrientedTriangle to : cone.triangles) {
      const auto locate = [&](const QvgVector3d& point, DlOrientedTriangle& t) {
        t = from;
        return stLocatePoint3d(cone.mesh, point, kTolerance, t);
      };
      DlOrientedTriangle t;
      const QvgVector3d middle =
          (cone.At(to) + cone.At(to.Next()) + cone.At(to.Prev())) * (1 / 3.0);
      EXPECT_EQ(DlLocation::kInside, locate(middle, t));
      EXPECT_EQ(to.Triangle(), t.Triangle());
      EXPECT_EQ(DlLocation::kOnVertex, locate(cone.At(to), t));
      EXPECT_EQ(cone.At(to), cone.At(t));
      EXPECT_EQ(DlLocation::kOnEdge, locate(cone.Middle(to), t));
      // The edge may be seen from the triangle on its other side, so only its middle is compared.
      EXPECT_LT(cone.Middle(t).Distance(cone.Middle(to)), kTolerance);
      // The tip is at the origin of space, so the factor of 1.2 below moves the middle of a rim
      // edge outwards, away from the tip.
      if (!cone.mesh.Opposite(to).IsOuter()) continue;
      // Outside, the nearest edge of the rim.
      EXPECT_EQ(DlLocation::kOnEdge, locate(cone.Middle(to) * 1.2, t));
      EXPECT_EQ(to.Triangle(), t.Triangle());
    }
  }
}

TEST(SpaceSearch, FindsTheEdgeToANeighbour) {
  Cone cone;
  const auto leadsTo = [&](DlOrientedTriangle t, unsigned int vertex) {
    return cone.mesh.Destination(t).Vertex() == vertex;
  };
  for (const DlOrientedTriangle first : cone.triangles) {
    const unsigned int origin = cone.mesh.Origin(first).Vertex();
    for (const DlOrientedTriangle other : cone.triangles) {
      for (const DlOrientedTriangle edge : {other, other.Next(), other.Prev()}) {
        if (cone.mesh.Origin(edge).Vertex() != origin) continue;
        const unsigned int target = cone.mesh.Destination(edge).Vertex();
        DlOrientedTriangle t = first;
        EXPECT_TRUE(stFindEdgeToVertex3d(cone.mesh, target, kTolerance, t));
        // On the rim there is but one triangle, which may see the edge from its other end.
        EXPECT_TRUE(leadsTo(t, target) || (leadsTo(t, origin) && cone.mesh.Opposite(t).IsOuter()));
      }
    }
  }

  // From the rim to a vertex beyond the tip: the way leads up.
  for (const DlOrientedTriangle t : cone.triangles) {
    if (!cone.mesh.Opposite(t).IsOuter()) continue;
    const unsigned int rim = cone.mesh.Origin(t).Vertex();
    DlOrientedTriangle way = t;
    // The rim's vertices are numbered 25 to 32, and the target is four places on: 27 gives 25 + 6
    // = 31, and 31 gives 25 + 10 % 8 = 27.
    EXPECT_FALSE(stFindEdgeToVertex3d(cone.mesh, 25 + (rim - 25 + 4) % 8, kTolerance, way));
    EXPECT_EQ(cone.At(t), cone.At(way));
    // The middle of a rim edge is about 2.9 from the tip, so less than 2.6 shows an edge that
    // leads inwards.
    EXPECT_LT(std::min(cone.Middle(way).length(), cone.Middle(way.Prev()).length()), 2.6);
  }
}
