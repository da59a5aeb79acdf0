/*
 * Runs AddToFace on pieces of one torus formula, chosen so that no direction, one or both are
 * closed, or two sides shrink to poles. The numbers of coedges and distinct edges then show which
 * sides were joined or left out.
 */
#include "brep/QvOuterLoop.h"

#include <gtest/gtest.h>

#include <set>

#include "brep/QvFace.h"
#include "tests/support/FormulaShapes.h"

// The parameters count turns, so 1 is a full circle. With radius 0 and half a turn in v it is a
// ball: the sides at v = 0 and 0.5 are its poles, and the two others share one edge.
static QvgSurface* MakeSurface(double uTurns, double vTurns, double radius, double tube) {
  const double turn = QvgMath::Pi2();
  return new FormulaSurface({{0, 0}, {uTurns, vTurns}}, [=](const QvgVector2d& uv, int, int) {
    const double u = uv.x * turn, v = uv.y * turn;
    const double r = radius + tube * std::sin(v);
    return QvgVector3d(r * std::cos(u), r * std::sin(u), tube * std::cos(v));
  });
}

TEST(QvOuterLoop, RunsRoundTheDomainOfTheSurface) {
  const struct {
    const char* what;
    QvgSurface* surface;
    unsigned int coEdges, edges;
  } cases[] = {
      {"open", MakeSurface(0.5, 0.3, 5, 1), 4, 4},
      {"a ring", MakeSurface(1, 0.3, 5, 1), 4, 3},
      {"a whole torus", MakeSurface(1, 1, 5, 1), 4, 2},
      {"a ball", MakeSurface(1, 0.5, 0, 1), 2, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvFace> face = new QvFace;
    EXPECT_EQ(kStatusNullPointer, QvOuterLoop::AddToFace(*face));
    face->SetSurface(c.surface);
    // With a loop already there, the outer index must become 1, not stay at 0.
    face->AddLoop(new QvLoop);
    ASSERT_EQ(kStatusOk, QvOuterLoop::AddToFace(*face));
    ASSERT_EQ(1, face->OuterLoopIndex());
    const QvLoop& loop = *face->Loops()[1];
    EXPECT_TRUE(loop.IsComputed());
    EXPECT_FALSE(loop.IsVisible());
    EXPECT_EQ(QvSense::kSame, loop.OrientationWithSurface());
    EXPECT_EQ(c.surface, loop.Surface());
    ASSERT_EQ(c.coEdges, loop.CoEdges().GetSize());
    std::set<const QvEdge*> edges;
    for (const QvCoEdge* coEdge : loop.CoEdges()) {
      // An edge met for the second time is a seam, which the loop runs back along.
      const bool isNew = edges.insert(coEdge->Edge()).second;
      EXPECT_EQ(isNew ? QvSense::kSame : QvSense::kOpposite, coEdge->OrientationWithLoop());
    }
    EXPECT_EQ(c.edges, edges.size());
  }
}
