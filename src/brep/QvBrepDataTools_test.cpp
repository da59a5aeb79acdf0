/*
 * Checks the makers on a trimmed plane and on a ball, and the corner walk on a box. The ball is
 * the telling case: its whole domain has a seam and sides that shrink to a point, so it has fewer
 * sides than a rectangle and fewer edges than sides.
 */
#include "brep/QvBrepDataTools.h"

#include <gtest/gtest.h>

#include <set>

#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "tests/support/Bodies.h"

TEST(QvBrepDataTools, MakeABodyOfABareSurface) {
  QvPtr<QvgPlane> plane;
  ASSERT_EQ(kStatusOk, QvgPlane::Create({}, QvOut(plane)));
  ASSERT_EQ(kStatusOk, plane->Trim({{0, 0}, {2, 1}}));
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::Create({}, 3, QvOut(ball)));
  const struct {
    const char* what;
    const QvgSurface* surface;
    // The plane has four of each. The ball's two sides run along one shared seam edge, whose two
    // ends are the vertices.
    unsigned int coEdges, edges, vertices;
  } cases[] = {{"a plane", plane, 4, 4, 4}, {"a ball", ball, 2, 1, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvPtr<QvBrepData> body;
    ASSERT_EQ(kStatusOk,
              QvBrepDataTools::MakeBrepDataWithSurface(*c.surface, 0.001,
                                                       /*withVertices=*/true, QvOut(body)));
    EXPECT_EQ(0.001, body->GetTolerance());
    EXPECT_TRUE(body->IsNotSplit());
    EXPECT_FALSE(body->IsSolid());
    // The face must stand on a copy, not on the caller's surface.
    EXPECT_NE(c.surface, body->GetFace(0)->Surface());
    QvSArray<QvPtr<QvCoEdge>> coEdges;
    QvSArray<QvPtr<QvEdge>> edges;
    QvSArray<QvPtr<QvVertex>> vertices;
    body->GetCoEdges(coEdges);
    body->GetEdges(edges);
    body->GetVertices(vertices);
    EXPECT_EQ(c.coEdges, coEdges.GetSize());
    EXPECT_EQ(c.edges, edges.GetSize());
    EXPECT_EQ(c.vertices, vertices.GetSize());
  }
}

TEST(QvBrepDataTools, GiveAFaceABorderRoundItsOwnDomain) {
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::Create({}, 3, QvOut(ball)));
  const QvgDomain whole = ball->GetDomain();
  const QvgVector2d size = whole.Max() - whole.Min();
  // Halving the domain both ways leaves one pole in it, so one of four sides vanishes and three
  // remain. None is a seam, hence three edges. The domain that is too large must be refused.
  const struct {
    const char* what;
    QvgDomain domain;
    enum_QvStatus status;
    unsigned int sides, edges;
  } cases[] = {{"all of it", whole, kStatusOk, 2, 1},
               {"half of it", {whole.Min(), whole.Max() - size / 2.0}, kStatusOk, 3, 3},
               {"more than it", {whole.Min(), whole.Max() + size}, kStatusInvalidInput, 0, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The index -1 and the face's own domain are what must still be there after a refusal.
    const QvPtr<QvFace> face = new QvFace(ball, -1, c.domain, 0);
    EXPECT_EQ(c.status, QvBrepDataTools::MakeFaceWithSurface(*ball, 0.001, true, *face));
    QvSArray<QvPtr<QvCoEdge>> sides;
    face->GetCoEdges(sides);
    // Counts an edge once even if two sides share it, as on the whole ball.
    std::set<const QvEdge*> edges;
    for (const QvPtr<QvCoEdge>& side : sides) edges.insert(side->Edge());
    EXPECT_EQ(c.sides, sides.GetSize());
    EXPECT_EQ(c.edges, edges.size());
    EXPECT_EQ(c.sides > 0 ? 0 : -1, face->OuterLoopIndex());
    EXPECT_EQ(QvFailed(c.status) ? c.domain.Max() : whole.Max(), face->GetUVDomain().Max());
  }
}

TEST(QvBrepDataTools, CollectTheCoEdgesRoundACorner) {
  const QvPtr<QvBrepData> box = MakeBox();
  const QvPtr<QvCoEdge> coEdge = box->GetFace(3)->Loops()[0]->CoEdges()[2];
  for (const bool atEnd : {false, true}) {
    const QvPtr<QvVertex> corner = atEnd ? coEdge->End() : coEdge->Start();
    QvSArray<QvPtr<QvCoEdge>> coEdges;
    QvTArray<bool> isAtEnd;
    QvBrepDataTools::GetCoEdgesTouchingAnEdgeExtrema(coEdge, atEnd, coEdges, isAtEnd);
    // Three faces meet at a corner of the box, and each has one coedge that ends there and one
    // that begins there.
    ASSERT_EQ(6u, coEdges.GetSize());
    ASSERT_EQ(6u, isAtEnd.GetSize());
    for (int i = 0; i < 6; ++i) {
      const bool runsAlong = coEdges[i]->OrientationWithLoop() == QvSense::kSame;
      // Start() and End() follow the edge, not the loop. A coedge that its loop ends here but that
      // runs against its edge therefore has the corner at Start().
      EXPECT_EQ(corner, isAtEnd[i] == runsAlong ? coEdges[i]->End() : coEdges[i]->Start());
    }
    EXPECT_EQ(6u, std::set<QvCoEdge*>(coEdges.begin(), coEdges.end()).size());
  }
}
