/*
 * Checks which places surfaces report as breaks, with a closed square that has corners at known
 * parameters as the curve they are built on. A table of surfaces, axes and ranges runs through
 * QvgFindBreaks into lists that keep growing, compared after each case with an expectation that
 * grows alike. A curve along the bound of a flat sheet then has to give QvgFindBreaksAlong nothing
 * to report.
 */
#include "geometry/shape/QvgSurfaceBreaks.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgSurfFromCurves.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/blends/QvgRuledSurface.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"

// Corners at 1, 2, 3 on the way from 0 to 4, where it ends at its start.
static QvPtr<QvgBSplineCurve> stSquare(double height) {
  QvTStructArray<QvgVector3d> corners;
  QvTArray<double> knots;
  knots.Add(0);
  for (const int i : {0, 1, 2, 3, 4}) {
    // The integer divisions come first: i from 0 to 4 gives (0, 0), (0, 5), (5, 5), (5, 0) and (0,
    // 0) again.
    corners.Add({i % 4 / 2 * 5.0, (i + 1) % 4 / 2 * 5.0, height});
    knots.Add(i);
  }
  // Both end knots are double: 5 corners of degree 1 take 5 + 1 + 1 = 7 knots, 0 0 1 2 3 4 4.
  knots.Add(4);
  QvPtr<QvgBSplineCurve> square;
  EXPECT_EQ(kStatusOk,
            QvgBSplineCurve::Create(corners, nullptr, knots, 1, 3, nullptr, QvOut(square)));
  return square;
}

TEST(QvgSurfaceBreaks, AreAddedByGrowingParameters) {
  const QvPtr<QvgBSplineCurve> square = stSquare(0), above = stSquare(3);
  QvPtr<QvgSurfOfExtrusion> wall, backwards;
  QvPtr<QvgSurfFromCurves> sum;
  QvPtr<QvgOffsetSurface> beside;
  QvPtr<QvgRuledSurface> ruled, round;
  for (QvPtr<QvgSurfOfExtrusion>* const made : {&wall, &backwards}) {
    ASSERT_EQ(kStatusOk, QvgSurfOfExtrusion::Create(square, {0, 0, 1}, QvOut(*made)));
  }
  // In the order of the analytic u the corners would now come as 3, 2, 1; they are still expected
  // by growing user parameter.
  backwards->GetParam()->Reverse(/*analyticU=*/true);
  ASSERT_EQ(kStatusOk, QvgSurfFromCurves::Create(square, above, {}, QvOut(sum)));
  ASSERT_EQ(kStatusOk, QvgOffsetSurface::Create(1, wall, QvOut(beside)));
  for (QvPtr<QvgRuledSurface>* const made : {&ruled, &round}) {
    ASSERT_EQ(kStatusOk, QvgRuledSurface::Create(square, above, QvOut(*made)));
  }
  // Its parameters go on beyond the seam.
  round->GetParam()->SetParam(QvgParam1d({0, 1}, 1, 0), QvgPeriodicParam1d({0, 4}, 0, 4));

  // Only the second curve has corners.
  QvPtr<QvgCircle> circle;
  QvPtr<QvgRuledSurface> funnel;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad({}, 1, QvOut(circle)));
  ASSERT_EQ(kStatusOk, circle->Reparametrize({0, 4}));
  ASSERT_EQ(kStatusOk, QvgRuledSurface::Create(circle, above, QvOut(funnel)));
  funnel->GetParam()->SetParam(QvgParam1d({0, 1}, 1, 0), QvgPeriodicParam1d({0, 4}, 0, 4));

  const struct {
    const char* what;
    const QvgSurface& surface;
    int axis;
    QvgInterval range;
    std::vector<double> expected;
  } cases[] = {
      {"a wall", *wall, 0, {0, 4}, {1, 2, 3}},
      {"its height", *wall, 1, {0, 4}, {}},
      {"run backwards", *backwards, 0, {0.5, 4}, {1, 2, 3}},
      {"one curve along another", *sum, 1, {0, 2.5}, {1, 2}},
      {"an offset", *beside, 0, {0, 4}, {1, 2, 3}},
      {"between two curves", *ruled, 1, {0.5, 4}, {1, 2, 3}},
      {"over the seam", *round, 1, {2.5, 5.5}, {3, 4, 5}},
      {"from a circle to a square", *funnel, 1, {2.5, 5.5}, {3, 4, 5}},
      {"a turn before", *round, 1, {-3.5, -0.5}, {-3, -2, -1}},
  };
  // Neither list is emptied between cases, which shows that places are added behind those already
  // there. One wrong case therefore makes the later ones fail too: look at the first that is
  // named.
  QvgBreaks all;
  std::vector<double> expected;
  for (const auto& c : cases) {
    QvgFindBreaks(c.surface, c.axis, c.range, all);
    expected.insert(expected.end(), c.expected.begin(), c.expected.end());
    for (const QvTArray<double>& list : {all.all, all.kinks}) {
      EXPECT_EQ(expected, std::vector<double>(list.begin(), list.end())) << c.what;
    }
  }
}

TEST(QvgSurfaceBreaks, ACurveAlongABoundPassesNone) {
  QvTStructArray<QvgVector3d> corners;
  QvTArray<double> ends;
  QvTArray<unsigned int> twice;
  for (const int i : {0, 1, 2, 3}) corners.Add({i / 2 * 1.0, i % 2 * 1.0, 0});
  for (const int i : {0, 1}) ends.Add(i), twice.Add(2);
  QvPtr<QvgBSplineSurface> sheet;
  ASSERT_EQ(kStatusOk, QvgBSplineSurface::Create(corners, nullptr, ends, ends, twice, twice, 1, 1,
                                                 nullptr, nullptr, QvOut(sheet)));
  QvPtr<QvgBSplineCurve> border;
  // In x the line goes from -1e-33 to 1e-33, so it changes sides of the bound u = 0 halfway, by
  // far less than any real crossing.
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment({-1e-33, 0, 0}, {1e-33, 1, 0}, 2,
                                                          QvOut(border)));
  QvgBreaks passed;
  QvgFindBreaksAlong(*sheet, *border, {0, 1}, passed);
  EXPECT_EQ(0u, passed.all.GetSize());
}
