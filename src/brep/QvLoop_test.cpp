/*
 * Checks loops for closure in the parameter plane, ownership and order of their coedges, the
 * curveless tip, and senses found again after they were wiped. Most loops are put together by hand
 * with just the parts the check needs: UV curves without edges, bare coedges, or one edge without
 * a curve. The senses need real geometry on both sides and so are tested on a box.
 */
#include "brep/QvLoop.h"

#include <gtest/gtest.h>

#include "geometry/nurbs/QvgBSplineCurve.h"
#include "tests/support/Bodies.h"
#include "tests/support/FormulaShapes.h"

// A loop of straight pieces, each from a point of the parameter plane to another.
static QvPtr<QvLoop> MakeLoop(const std::vector<std::pair<QvgVector2d, QvgVector2d>>& pieces) {
  // Nothing here checks that the pieces join, so a case can leave a gap or jump over the seam on
  // purpose.
  const QvPtr<QvLoop> loop = new QvLoop(QvSense::kSame);
  for (const auto& [from, to] : pieces) {
    QvgBSplineCurve* line = nullptr;
    EXPECT_EQ(kStatusOk,
              QvgBSplineCurve::CreateLineSegment(QvgVector3d(from), QvgVector3d(to), 2, line));
    const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
    coEdge->SetCurveUV(line);
    // With this sense the loop runs each line from its first point to its second, in the order of
    // the list.
    coEdge->SetOrientationUVWithLoop(QvSense::kSame);
    loop->AddCoEdge(coEdge);
  }
  return loop;
}

// The chain over the seam leaves u = 2 pi at v = 1 and goes on from u = 0, then crosses back at v
// = 2. The two jumps cancel, so it closes with the period; without one, each is a gap in u. Once
// round also ends a whole period from its start, but nothing takes it back, so it stays open both
// ways.
TEST(QvLoop, IsClosedInTheParameterPlaneAlsoAcrossSeams) {
  const double turn = 2 * QvgMath::Pi();
  const struct {
    const char* what;
    std::vector<std::pair<QvgVector2d, QvgVector2d>> pieces;
    bool closedWithPeriod, closedWithout;
    bool openInU;
  } cases[] = {
      {"a triangle", {{{1, 1}, {2, 1}}, {{2, 1}, {2, 2}}, {{2, 2}, {1, 1}}}, true, true, false},
      {"once round", {{{0, 1}, {turn, 1}}}, false, false, true},
      {"twice over the seam",
       {{{6, 1}, {turn, 1}}, {{0, 1}, {1, 1}}, {{1, 1}, {0, 2}}, {{turn, 2}, {6, 1}}},
       true,
       false,
       true},
      {"a gap in v", {{{1, 0}, {2, 0}}, {{2, 0}, {1, 5}}}, false, false, false},
      {"a gap too small to count", {{{1, 1}, {2, 1}}, {{2, 1}, {1, 1.5}}}, true, true, false},
  };
  // The domain is 10 high in v: the last case ends 0.5 from its start and still counts as closed,
  // while a gap of 5 does not. There is no formula, as the check should need no point in space.
  const QvPtr<QvgSurface> surface = new FormulaSurface({{0, 0}, {turn, 10}}, nullptr);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvLoop> loop = MakeLoop(c.pieces);
    loop->SetSurface(surface);
    bool closed = false, openInU = false;
    QvgVector2d start, end;
    ASSERT_EQ(kStatusOk, loop->IsClosedInUV(closed, &turn, nullptr, &openInU, &start, &end));
    EXPECT_EQ(c.closedWithPeriod, closed);
    // A closed chain has no gap, so the flag must then be false even for a case that is open in u
    // without the period.
    EXPECT_EQ(!closed && c.openInU, openInU);
    ASSERT_EQ(kStatusOk, loop->IsClosedInUV(closed, nullptr, nullptr, &openInU));
    EXPECT_EQ(c.closedWithout, closed);
    EXPECT_EQ(!closed && c.openInU, openInU);
  }
  bool closed = false;
  EXPECT_EQ(kStatusSevere, MakeLoop({})->IsClosedInUV(closed, nullptr, nullptr));
}

// The test's own pointers keep the coedges alive longer than their loops, so a link left behind
// would point to a deleted loop.
TEST(QvLoop, LeavesNoCoEdgeWithALoopThatIsGone) {
  QvPtr<QvLoop> first = new QvLoop, second = new QvLoop;
  const QvPtr<QvCoEdge> both = new QvCoEdge, replaced = new QvCoEdge;
  first->AddCoEdge(both);
  first->AddCoEdge(replaced);
  // The later loop becomes the owner, though the first one still lists the coedge.
  second->AddCoEdge(both);  // a damaged file does so
  EXPECT_EQ(second, both->GetOwningLoop());
  EXPECT_EQ(replaced, first->CoEdges()[1]);
  EXPECT_EQ(kStatusOk, first->SetCoEdgeAt(1, new QvCoEdge));
  EXPECT_EQ(nullptr, replaced->GetOwningLoop());
  // This drops the last reference to the loop. The coedge then has no owner, and does not fall
  // back to the first loop that still holds it.
  second = nullptr;
  EXPECT_EQ(nullptr, both->GetOwningLoop());
  first = nullptr;
  EXPECT_EQ(nullptr, both->GetNextInLoop());
}

TEST(QvLoop, KeepsItsOrderWhenCoEdgesComeAndGo) {
  const QvPtr<QvLoop> loop = new QvLoop;
  const QvPtr<QvCoEdge> a = new QvCoEdge, b = new QvCoEdge, c = new QvCoEdge;
  // The largest index allowed is the count, which appends: 1 fails in the empty loop, but works
  // for c below once a is in.
  EXPECT_EQ(kStatusSevere, loop->InsertCoEdgeAt(1, a));
  EXPECT_EQ(kStatusNullPointer, loop->AddCoEdge(nullptr));
  loop->AddCoEdge(a);
  EXPECT_EQ(a, a->GetNextInLoop());
  loop->InsertCoEdgeAt(1, c);
  // Inserting moves c back, so the order is a, b, c, and the neighbours wrap round at both ends.
  loop->InsertCoEdgeAt(1, b);
  EXPECT_EQ(c, b->GetNextInLoop());
  EXPECT_EQ(a, c->GetNextInLoop());
  EXPECT_EQ(c, a->GetPreviousInLoop());
  loop->RemoveCoEdgeAt(0);
  EXPECT_EQ(b, c->GetNextInLoop());
  // The one reference left is the test's own, so the loop has let go of the coedge.
  EXPECT_EQ(1, a->CountRef());
  EXPECT_EQ(nullptr, a->GetOwningLoop());
}

TEST(QvLoop, CanBeTheTipOfACone) {
  const QvPtr<QvVertex> tip = new QvUniqueVertex({0, 0, 1}, 0);
  // Both ends are the same vertex and the curve is null, which together make the edge a mere
  // point.
  const QvPtr<QvEdge> edge = new QvEdge(tip, tip, nullptr, QvgInterval(), 0);
  const QvPtr<QvLoop> loop = new QvLoop;
  loop->AddCoEdge(new QvCoEdge);
  loop->CoEdges()[0]->SetEdge(edge);
  EXPECT_TRUE(loop->IsSingleVertexLoop());
  edge->SetCurve(FormulaCurve::Helix());  // a closed edge with a curve is a hole
  EXPECT_FALSE(loop->IsSingleVertexLoop());
}

TEST(QvLoop, FindsHowItRunsAlongItsCurves) {
  const QvSense open = QvSense::kUnknown;
  const struct {
    const char* what;
    bool isEdgeOpen, isUVCurveOpen;
  } cases[] = {{"the edge", true, false}, {"the UV curve", false, true}, {"both", true, true}};
  // With one sense wiped, the other curve of the coedge tells it. With both wiped, the neighbours
  // must give the edge's sense first: on a square of side 1 the gaps add up to 0 the right way and
  // 2 the wrong way. The UV curve then follows from the edge.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvBrepData> box = MakeBox();
    QvSArray<QvPtr<QvCoEdge>> coEdges;
    box->GetCoEdges(coEdges);
    std::vector<std::array<QvSense, 2>> before;
    for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
      before.push_back({coEdge->OrientationWithLoop(), coEdge->OrientationUVWithLoop()});
      if (c.isEdgeOpen) coEdge->SetOrientationWithLoop(open);
      if (c.isUVCurveOpen) coEdge->SetOrientationUVWithLoop(open);
    }
    // Only the first loop of each face is worked out, yet all coedges are compared below, so this
    // relies on the faces of the box having no holes.
    for (int i = 0; const QvFace* face = box->GetFace(i); ++i) {
      face->Loops()[0]->CalculateCoEdgesOrientations();
    }
    for (unsigned int i = 0; i < coEdges.GetSize(); ++i) {
      EXPECT_EQ(before[i][0], coEdges[i]->OrientationWithLoop());
      EXPECT_EQ(before[i][1], coEdges[i]->OrientationUVWithLoop());
    }
  }
}
