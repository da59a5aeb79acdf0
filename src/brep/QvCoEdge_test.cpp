/*
 * Checks how coedges link up round an edge, share it, find their ends and work out their senses.
 * The first three tests link bare coedges and read the result back through Ring, so the order of
 * the neighbours counts as well as their number. The others take the coedges of a box and a cone,
 * or build one along a coil, and hold their answers against points, normals and senses that were
 * got another way.
 */
#include "brep/QvCoEdge.h"

#include <gtest/gtest.h>

#include "brep/QvLoop.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "tests/support/Bodies.h"
#include "tests/support/BodyTruths.h"
#include "tests/support/EvenSpline.h"
#include "tests/support/FormulaShapes.h"
#include "tests/support/ReadBodies.h"

// Walks on from `first` until it comes round again, so `first` stands last: after a->AddNeigh(b),
// Ring(a) is {b, a}. A coedge without neighbours gives an empty list.
static std::vector<const QvCoEdge*> Ring(const QvCoEdge* first) {
  std::vector<const QvCoEdge*> ring;
  for (const QvCoEdge* coEdge = first->GetNeigh(); coEdge; coEdge = coEdge->GetNeigh()) {
    ring.push_back(coEdge);
    if (coEdge == first) break;
  }
  return ring;
}

TEST(QvCoEdge, NeighboursStandInARing) {
  using All = std::vector<const QvCoEdge*>;
  QvPtr<QvCoEdge> a = new QvCoEdge, b = new QvCoEdge, c = new QvCoEdge, d = new QvCoEdge;
  // Linking a coedge to itself does nothing; GetNeigh stays null and doesn't return `a`.
  a->AddNeigh(a);
  EXPECT_EQ(nullptr, a->GetNeigh());
  a->AddNeigh(b);
  a->AddNeigh(b);
  EXPECT_EQ((All{b, a}), Ring(a));
  c->AddNeigh(d);
  // The ring of c goes in right after a, ahead of b.
  a->AddNeigh(c);  // two rings become one
  EXPECT_EQ((All{c, d, b, a}), Ring(a));
  EXPECT_EQ(a->RingId(), d->RingId());
  // Both stand in one ring already, so this must neither split it nor change its order.
  b->AddNeigh(c);
  EXPECT_EQ((All{c, d, b, a}), Ring(a));

  QvSArray<QvPtr<QvCoEdge>> others;
  a->GetAllNeighs(others);
  EXPECT_EQ(3u, others.GetSize());
  // The array holds pointers that keep b, c and d alive. If it were not emptied, d would outlive
  // the next step and stay in the ring.
  others.SetDataSize(0);

  // The links don't own anything: dropping the last pointer destroys the coedge, and the ring must
  // close over the gap. The one left at the end has neither a neighbour nor a ring id.
  d = nullptr;
  EXPECT_EQ((All{c, b, a}), Ring(a));
  a = nullptr;
  EXPECT_EQ((All{b, c}), Ring(c));
  b = nullptr;
  EXPECT_EQ(nullptr, c->GetNeigh());
  EXPECT_EQ(nullptr, c->RingId());
}

TEST(QvCoEdge, NeighboursShareOneEdge) {
  const QvPtr<QvEdge> first = new QvEdge, second = new QvEdge;
  const QvPtr<QvCoEdge> a = new QvCoEdge, b = new QvCoEdge, c = new QvCoEdge;
  a->SetEdge(first);
  b->SetEdge(second);
  a->AddNeigh(b);  // whatever the newer one had
  EXPECT_EQ(first, b->Edge());
  // Here the coedge that is called has no edge, so it takes that of its new neighbour.
  c->AddNeigh(a);
  EXPECT_EQ(first, c->Edge());
  // No member can switch to another edge while the ring has one. RemoveEdge on one member clears
  // it for all, and then SetEdge on any member reaches the whole ring again.
  EXPECT_EQ(kStatusSevere, a->SetEdge(second));
  a->SetEdge(first);
  b->RemoveEdge();
  EXPECT_FALSE(a->Edge() || b->Edge() || c->Edge());
  EXPECT_EQ(kStatusOk, c->SetEdge(second));
  EXPECT_TRUE(a->Edge() == second && b->Edge() == second);
}

TEST(QvCoEdge, AnEdgeCanHaveVeryManyOfThem) {
  constexpr int kCount = 100000;  // quadratic work would take minutes
  std::vector<QvPtr<QvCoEdge>> all;
  for (int i = 0; i < kCount; ++i) {
    all.push_back(new QvCoEdge);
    all[0]->AddNeigh(all[i]);
    // For i = 5 this asks all[2] to add all[5], which is in the ring by now. Finding that out by
    // walking the ring would cost up to i steps each time.
    all[i / 2]->AddNeigh(all[i]);  // a damaged file may name it again
  }
  all[0]->SetEdge(new QvEdge);
  EXPECT_EQ(std::size_t(kCount), Ring(all[0]).size());
  EXPECT_TRUE(all.back()->Edge());
}

TEST(QvCoEdge, KnowsItsEndsAndTheNextOnes) {
  const QvPtr<QvBrepData> box = MakeBox();
  for (int i = 0; const QvFace* face = box->GetFace(i); ++i) {
    for (QvCoEdge* coEdge : face->Loops()[0]->CoEdges()) {
      const QvCoEdge* next = coEdge->GetNextInLoop();
      EXPECT_EQ(coEdge, next->GetPreviousInLoop());
      QvgVector3d end, start, ends[2];
      ASSERT_EQ(kStatusOk, coEdge->EvaluateEnd3d(*face->Surface(), end));
      ASSERT_EQ(kStatusOk, next->EvaluateStart3d(*face->Surface(), start));
      EXPECT_LT(end.Distance(start), 1e-12);
      ASSERT_EQ(kStatusOk, coEdge->EvaluateEndsC3d(ends[0], ends[1]));
      // The two ends come in the direction of the curve: a coedge that runs along it stops at
      // ends[1], one that runs against it at ends[0].
      const bool runsAlong = coEdge->OrientationWithLoop() == QvSense::kSame;
      EXPECT_LT(end.Distance(ends[runsAlong]), 1e-12);
    }
  }
  QvgVector2d uv(7, 7);
  const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
  EXPECT_EQ(kStatusNullPointer, coEdge->EvaluateStartUV(uv));
  coEdge->SetCurveUV(box->GetFace(0)->Loops()[0]->CoEdges()[0]->CurveUV());
  // The UV curve is there now, but without senses nobody can tell which of its ends is the start.
  // The failed call must leave `uv` as it was.
  EXPECT_EQ(kStatusSevere, coEdge->EvaluateStartUV(uv));
  EXPECT_EQ(QvgVector2d(7, 7), uv);
  EXPECT_EQ(nullptr, coEdge->GetNextInLoop());
}

TEST(QvCoEdge, KnowsWhereItsFaceLies) {
  const QvPtr<QvBrepData> box = MakeBox();
  const QvPtr<QvTopoContext> context = box->TopoContext();
  for (int i = 0; const QvFace* face = box->GetFace(i); ++i) {
    QvgVector3d middle;
    ASSERT_EQ(kStatusOk, face->Surface()->EvaluatePoint({0.5, 0.5}, middle));
    for (const QvPtr<QvCoEdge>& coEdge : face->Loops()[0]->CoEdges()) {
      // Held here so that the curve outlives its removal from the edge below and can be put back.
      const QvPtr<QvgCurve> curve = coEdge->Curve3d();
      for (const bool hasCurve : {true, false}) {
        SCOPED_TRACE(hasCurve);
        coEdge->Edge()->SetCurve(hasCurve ? curve.Value() : nullptr);
        QvgVector3d point, binormal, tangent, normal;
        QvgVector2d uv;
        // The UV curve can be ignored only while there is a curve in space to use instead. So
        // faces with an even index try the curve in space, and the others, like all edges stripped
        // of their curve, go by the UV curve.
        const bool ignoresUVCurve = i % 2 == 0 && hasCurve;
        ASSERT_EQ(kStatusOk,
                  coEdge->EvaluateBinormal(*context, QvSense::kOpposite, /*t=*/0.25, ignoresUVCurve,
                                           point, binormal, &tangent, &normal, &uv));
        // The binormal points from the edge into the face, so this product is the distance from
        // the edge to the middle of the face. The smallest one in this box is 0.5.
        EXPECT_GT(binormal.dot(middle - point), 0.49);
        // With kOpposite the normal points into the body, from the middle of the face towards the
        // box's centre at (1.5, 1, 0.5).
        EXPECT_LT(normal.dot(middle - QvgVector3d(1.5, 1, 0.5)), 0);
        // Between vectors `*` is the cross product. The tangent need not have unit length, so its
        // length is divided out.
        EXPECT_LT(binormal.Distance(-normal * tangent / tangent.length()), 1e-12);
        QvgVector3d onSurface;
        ASSERT_EQ(kStatusOk, face->Surface()->EvaluatePoint(uv, onSurface));
        EXPECT_LT(onSurface.Distance(point), 1e-9);
      }
      // The neighbouring face shares this edge and needs the curve when its own coedge has its
      // turn.
      coEdge->Edge()->SetCurve(curve);
      // This call must fail without touching `middle`, because the next coedge of the face is
      // still measured against it.
      EXPECT_EQ(kStatusSevere,
                coEdge->EvaluateBinormal(*context, QvSense::kUnknown, 0.5, false, middle, middle));
    }
  }
}

TEST(QvCoEdge, FindsItsSenseFromItsCurves) {
  const QvPtr<QvBrepData> box = MakeBox();
  const ReadBodies cone(BodyTruths("cone").File());  // with rims that end where they begin
  QvSArray<QvPtr<QvCoEdge>> coEdges, ofCone;
  box->GetCoEdges(coEdges);
  cone.bodies[0]->GetCoEdges(ofCone);
  coEdges.Append(ofCone);
  for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
    const QvSense sense = coEdge->OrientationWithLoop(), senseUV = coEdge->OrientationUVWithLoop();
    // The first round starts from the right answer, so it would pass even if nothing were worked
    // out. The second turns only the UV sense, and the sense along the edge has to follow.
    for (const bool isTurned : {false, true}) {
      coEdge->SetOrientationUVWithLoop(isTurned ? Opposite(senseUV) : senseUV);
      EXPECT_EQ(kStatusOk, coEdge->SetOrientationFromUV(*coEdge->GetOwningLoop()->Surface()));
      EXPECT_EQ(isTurned ? Opposite(sense) : sense, coEdge->OrientationWithLoop());
    }
  }
}

// Between its ends the UV curve is half a turn ahead of the edge.
TEST(QvCoEdge, FindsItsSenseAlongACoil) {
  const double end = 6.0 * QvgMath::Pi(), height = 0.2;
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 2.0, QvOut(cylinder)));
  // Gives the derivative of the given order, with 0 for the point itself: (2 cos s, 2 sin s) with
  // a height that grows evenly to 0.2 over three turns. The 2 has to match the cylinder's radius.
  // Neighbouring turns are only about 0.067 apart, so a nearby point may well belong to the wrong
  // turn.
  const auto coil = [&](double s, int order) {
    const double z = order == 0 ? s / end * height : order == 1 ? height / end : 0.0;
    return QvgVector3d(2.0 * SineDerivative(s, order + 1), 2.0 * SineDerivative(s, order), z);
  };
  const QvgInterval interval(0.0, end);
  const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
  coEdge->SetEdge(new QvEdge(nullptr, nullptr, new FormulaCurve(interval, coil), interval, 0));
  const QvgVector3d last(end, height, 0.0);
  // At t this parabola has covered 17/9 t - 8/9 t² of the way. At t = 0.25 that is 5/12 where the
  // edge has covered 1/4; the lead of 1/6 of three turns is half a turn.
  coEdge->SetCurveUV(EvenSpline({{0, 0, 0}, 17.0 / 18.0 * last, last}, /*degree=*/2,
                                /*dimension=*/2));
  coEdge->SetOrientationUVWithLoop(QvSense::kSame);
  EXPECT_EQ(kStatusOk, coEdge->SetOrientationFromUV(*cylinder));
  EXPECT_EQ(QvSense::kSame, coEdge->OrientationWithLoop());
}
