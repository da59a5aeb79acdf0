/*
 * Builds by hand a hole on a cylinder whose first points jump between both sides of the u seam,
 * lets CalculateFromLoops close it, and checks that the domain's outline and one hole near the
 * maximum of u come out.
 */
#include "tessellation/brep/SeamJoining.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgCylinder.h"
#include "tests/support/MeshedBody.h"

// A hole that jumps over the seam and back at once.
TEST(SeamJoining, ALoopThatOnlyTouchesASeamStaysOnItsSide) {
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 5.0, QvOut(cylinder)));
  const float end = QvPoint2dTess(cylinder->GetDomain().Max()).u;
  const QvPtr<QvPoolOfPoints> pool = new QvNormalizedPoolOfPoints;
  const QvPtr<QvStripe> hole = new QvStripe;
  const int touch = pool->Add({5, 0, 3});
  // The same pool point stands at both values of u, which are one place in space, so the way over
  // the seam is undone at once.
  for (const float u : {end, 0.0f, end}) hole->AddPoint(touch, QvPoint2dTess(u, 3));
  for (const QvgVector2d& uv : {QvgVector2d(end - 1, 2), {end - 2, 3}, {end - 1, 4}}) {
    QvgVector3d point;
    cylinder->EvaluatePoint(uv, point);
    hole->AddPoint(point, QvPoint2dTess(uv), *pool);
  }
  hole->AddPoint(touch, QvPoint2dTess(end, 3));
  QvArrayOfStripes loop;
  loop.AddStripe(hole);

  const QvPtr<QvSolidFaceTessDataLClosed> record = new QvSolidFaceTessDataLClosed(pool);
  record->AddLoop(loop, /*orientation=*/true);
  const QvPtr<QvFace> face = new QvFace(cylinder, -1, QvgDomain(), 0.0);
  const bool closed[] = {true, false}, crossed[] = {true};
  ASSERT_EQ(kStatusOk, CalculateFromLoops(*face, closed, MeshSettings(0.1),
                                          QvTArray<bool>(1, crossed), *record));
  ASSERT_EQ(2u, record->LoopsClosedInUV().GetSize()) << "the domain and the hole";
  QvTArray<int> outer;
  record->IndicesOuterLoopsClosedInUV(outer);
  ASSERT_EQ(1u, outer.GetSize());
  for (const QvPtr<QvStripe>& stripe : record->LoopsClosedInUV()[1 - outer[0]].Stripes()) {
    // The hole reaches down to end - 2, which leaves 0.1 for rounding; a point kept at u = 0 would
    // fail.
    for (const QvPoint2dTess& uv : stripe->Points2d()) EXPECT_GT(uv.u, end - 2.1);
  }
}
