/*
 * Checks that places found on a surface are right where a search can easily go astray: at a
 * border, beyond a surface's bounds and near a pole. Surfaces are built in code with simple
 * numbers, so that the expected parameters follow by hand. The last two tests run tables of cases,
 * whose text names the one that fails.
 */
#include "tessellation/brep/TessProjectPoint.h"

#include <gtest/gtest.h>

#include <array>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/analytic/QvgSurfOfRevolution.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/nurbs/QvgBSplineSurface.h"

namespace {

// Straight between four corners: at (0, 0), (0, 1), (1, 0) and (1, 1).
QvPtr<QvgBSplineSurface> SurfaceBetween(const std::array<QvgVector3d, 4>& corners) {
  QvTStructArray<QvgVector3d> poles;
  for (const QvgVector3d& pole : corners) poles.Add(pole);
  // Degree 1 with two poles each way needs 2 + 1 + 1 = 4 knots; doubled ends make the surface pass
  // through its corners.
  QvTArray<double> knots;
  for (const double knot : {0.0, 0.0, 1.0, 1.0}) knots.Add(knot);
  QvPtr<QvgBSplineSurface> surface;
  EXPECT_EQ(kStatusOk, QvgBSplineSurface::Create(poles, nullptr, knots, knots, 1, 1, nullptr,
                                                 nullptr, QvOut(surface)));
  return surface;
}

}  // namespace

// v runs nearly the same way as u: straight back to the border, the place would be half a unit off.
TEST(TessProjectPoint, FindsTheNearestPlaceOnTheBorder) {
  // The point is 10u + 10v in x and v in y, so the target below would need v = 0.5 and u = -0.05,
  // outside the domain.
  const QvPtr<QvgBSplineSurface> base =
      SurfaceBetween({QvgVector3d(0, 0, 0), {10, 1, 0}, {10, 0, 0}, {20, 1, 0}});
  QvPtr<QvgOffsetSurface> offset;
  ASSERT_EQ(kStatusOk, QvgOffsetSurface::Create(1.0, QvPtr<const QvgSurface>(base), QvOut(offset)));

  QvTStructArray<QvgVector2d> places;
  ASSERT_EQ(kStatusOk, TessProjectPoint(*offset, {4.5, 0.5, 1}, 1e-3, nullptr,
                                        /*seamCrossing=*/true, places));
  EXPECT_EQ(0.0, places[0].x);
  // On the border u = 0 the points are (10v, v). The one nearest to (4.5, 0.5) has v = (10 * 4.5 +
  // 0.5) / 101, about 0.4505, not 0.5.
  EXPECT_NEAR(45.5 / 101, places[0].y, 1e-6);
}

// At radius 10 an angle of 1e-3 is 0.01 in space, a hundred times the tolerance, so a place held
// back at the arc's end would not do.
TEST(TessProjectPoint, GoesOnBesideTheEndsOfEndlessSurfaces) {
  constexpr double kRight = QvgMath::Pi() / 2.0;
  QvPtr<QvgCircle> arc;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(QvgAxis2Placement(), 10.0, QvOut(arc)));
  ASSERT_EQ(kStatusOk, arc->SetInterval({0.0, kRight}));
  QvPtr<QvgSurfOfExtrusion> wall;
  ASSERT_EQ(kStatusOk, QvgSurfOfExtrusion::Create(QvCstPtr<QvgCurve>(arc), {0, 0, 1}, QvOut(wall)));
  const struct {
    const char* what;
    double angle, height;
    QvgVector2d place;
  } cases[] = {{"beyond the bounds that stand for endless", 1.0, 20000.0, {1.0, 20000.0}},
               {"beside the start of the arc", -1e-3, 5.0, {-1e-3, 5.0}},
               {"beside its end", kRight + 1e-3, 5.0, {kRight + 1e-3, 5.0}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvgVector3d point(10.0 * std::cos(c.angle), 10.0 * std::sin(c.angle), c.height);
    QvTStructArray<QvgVector2d> places;
    ASSERT_EQ(kStatusOk,
              TessProjectPoint(*wall, point, 1e-4, nullptr, /*seamCrossing=*/false, places));
    EXPECT_NEAR(c.place.x, places[0].x, 1e-6);
    EXPECT_NEAR(c.place.y, places[0].y, 1e-6);
  }
}

// Being small is not enough for a pole: only the ball's end may take its neighbour's u of 0.4, the
// others keep 0.
TEST(LeavePole, ASmallRoundingHasNone) {
  // Larger than the rounding's radius of 0.01 and the chamfer's narrow end of 0.005, so both look
  // like a point at this tolerance.
  constexpr double kTolerance = 0.011, kPi = QvgMath::Pi();
  QvPtr<QvgSurfOfRevolution> rounding;
  ASSERT_EQ(kStatusOk,
            QvgSurfOfRevolution::CreateRad(QvgLine::Create({0.01, 0, 0}, {0, 0, 1}, {0, 5}, 3),
                                           {0, 0, 0}, {0, 0, 1}, 1e-9, QvOut(rounding)));
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(ball)));
  QvPtr<QvgCone> coneInMetres;
  ASSERT_EQ(kStatusOk, QvgCone::CreateRad(QvgAxis2Placement(), 0.005, -kPi / 4,
                                          /*insideOut=*/false, QvOut(coneInMetres)));
  const QvgVector3d toMillimetres(1000, 1000, 1000);
  // The cone's own 0.005 is below the tolerance, but becomes 5 in space.
  coneInMetres->SetTransform(QvgTransform(QvgAxis2Placement(), &toMillimetres));
  const QvPtr<QvgBSplineSurface> chamfer =
      SurfaceBetween({QvgVector3d(0, 0, 0), {0, 10, 0}, {0.005, 0, 0}, {10, 10, 0}});
  const struct {
    const char* what;
    const QvgSurface* surface;
    QvgVector2d end, neighbour;
    double u;  // that the end gets
  } cases[] = {{"round a tiny edge", rounding, {0, 1}, {0.4, 1}, 0.0},
               {"round a small rim, in metres", coneInMetres, {0, 0.0049}, {0.4, 0.0049}, 0.0},
               {"along the narrow end of a chamfer", chamfer, {0, 0}, {1, 1e-5}, 0.0},
               {"down from a pole", ball, {0, kPi / 2}, {0.4, 1.5}, 0.4},
               {"from beside the pole", ball, {0, kPi / 2 - 1e-5}, {0.4, 1.5}, 0.4}};
  // The end goes in as point 0 and its neighbour as point 1, the indices that stLeavePole gets.
  for (const auto& c : cases) {
    QvTStructArray<QvTessellatedPoint> points;
    for (const QvgVector2d& uv : {c.end, c.neighbour}) {
      QvgVector3d point;
      ASSERT_EQ(kStatusOk, c.surface->EvaluatePoint(uv, point));
      points.Add(QvTessellatedPoint(0.0, uv, point));
    }
    stLeavePole(*c.surface, kTolerance, 0, 1, points);
    EXPECT_EQ(c.u, points[0].Point2d().x) << c.what;
  }
}
