/*
 * Checks the order of an outline's points and who shares them. The first test builds one stripe
 * step by step, and each block goes on from the state that the last one left, so its steps can't
 * change places. Outline() shows closure points and own points in one row by their u, while
 * Indexes() shows just the own points, by their places in the pool.
 */
#include "tessellation/data/QvStripe.h"

#include <gtest/gtest.h>

#include "foundation/QvMatrix.h"
#include "geometry/core/QvgBoundingBox.h"

using Line = std::vector<double>;

// u of the whole outline, closure points included, and the indexes of the stripe's own points.
static Line Outline(const QvStripe& stripe) {
  Line line;
  for (const QvPoint2dTess& uv : stripe.GetPointsForClosure2d(/*before=*/true))
    line.push_back(uv.u);
  for (const QvPoint2dTess& uv : stripe.Points2d()) line.push_back(uv.u);
  for (const QvPoint2dTess& uv : stripe.GetPointsForClosure2d(/*before=*/false))
    line.push_back(uv.u);
  return line;
}
static Line Indexes(const QvStripe& stripe) {
  return Line(stripe.GetPoint3dIndex().begin(), stripe.GetPoint3dIndex().end());
}

TEST(QvStripe, IsAnOutlineThatCanBeTurnedRound) {
  const QvPtr<QvPoolOfPoints> pool = new QvPoolOfPoints;
  const QvPtr<QvStripe> stripe = new QvStripe;
  EXPECT_TRUE(stripe->IsShadeAble());
  for (int i = 1; i <= 3; ++i) {
    // The answer is the place of the point's x among the coordinates, so it grows by 3: 0, 3, 6.
    EXPECT_EQ(3 * (i - 1), stripe->AddPoint({1.0 * i, 0, -1}, {1.0f * i, 0}, *pool));
  }
  stripe->InsertPointForClosure2d({-2, 0}, /*before=*/true);
  stripe->InsertPointForClosure2d({-1, 0}, /*before=*/true);
  stripe->InsertPointForClosure2d({9, 0}, /*before=*/false);
  EXPECT_EQ((Line{-2, -1, 1, 2, 3, 9}), Outline(*stripe));

  const QvPtr<QvStripe> copy = stripe->Clone();
  // This also swaps the closure points in front with those behind. The copy was made before, so
  // its indexes must keep their order.
  stripe->Reverse();
  EXPECT_EQ((Line{9, 3, 2, 1, -1, -2}), Outline(*stripe));
  EXPECT_EQ((Line{6, 3, 0}), Indexes(*stripe));
  EXPECT_EQ((Line{0, 3, 6}), Indexes(*copy));

  copy->InsertPointAt(1, 33, {1.5f, 0});
  // There are four points by now, so place 4 is the end and is allowed. With five points, place 5
  // has none to change.
  copy->InsertPointAt(4, 44, {4, 0});
  EXPECT_EQ((Line{0, 33, 3, 6, 44}), Indexes(*copy));
  EXPECT_FALSE(copy->SetPoint2d(5, 0, 0));

  QvMatrix shift;
  shift.SetTranslation(10, 0, 0);
  QvArrayOfStripes loop;
  EXPECT_FALSE(loop.IsShadeAble());
  loop.AddStripe(stripe);
  EXPECT_TRUE(loop.IsShadeAble());
  QvgBoundingBox box;
  loop.EvaluateBox(box, *pool, &shift);
  EXPECT_EQ(QvgVector3d(11, 0, -1), box.Min());
  EXPECT_EQ(QvgVector3d(13, 0, -1), box.Max());

  const QvArrayOfStripes shared = loop, own = loop.DeepCopy();
  // This point comes without u and v, so the stripe can't be shaded any more. The plain copy of
  // the loop holds the same stripe and sees the change; the deep copy has its own.
  stripe->AddPoint({0, 0, 0}, *pool);
  EXPECT_FALSE(shared.IsShadeAble());
  EXPECT_TRUE(own.IsShadeAble());
}

TEST(QvStripe, IsDrawnByTheFaceThatDecidesFirst) {
  QvStripe stripe;
  EXPECT_EQ(QvStripe::kUndecided, stripe.MustBeDrawn());
  stripe.SetMustBeDrawn(QvStripe::kNotDrawn);
  EXPECT_EQ(QvStripe::kNotDrawn, stripe.MustBeDrawn());
  // A second, opposite answer doesn't replace the first: the two together lead back to undecided.
  stripe.SetMustBeDrawn(QvStripe::kDrawn);
  EXPECT_EQ(QvStripe::kUndecided, stripe.MustBeDrawn());
}
