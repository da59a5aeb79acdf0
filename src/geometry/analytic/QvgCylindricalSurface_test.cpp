/*
 * Checks the surface on bases whose image is known beforehand: a plane at radius 3, which becomes
 * a cylinder, and a flat disc, which becomes a ring. Points and derivatives are held against the
 * cylinder of Open CASCADE, distances and boxes against numbers worked out by hand. The last test
 * feeds extreme and missing input, where the calls have to come back or answer with the right
 * status.
 */
#include "geometry/analytic/QvgCylindricalSurface.h"

#include <gtest/gtest.h>

#include <Geom_CylindricalSurface.hxx>

#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgTransfoSurface.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/Random.h"

namespace {

// The points (3, u, v).
QvPtr<QvgSurface> FlatBase(const QvgDomain& domain = {{-20, -5}, {20, 5}}) {
  // The normal lies along x and u along y, which leaves z for v. Read as cylindrical coordinates,
  // u is the angle and v the height; the default u from -20 to 20 winds more than six times round.
  QvPtr<QvgPlane> plane;
  EXPECT_EQ(kStatusOk, QvgPlane::Create({{3, 0, 0}, {1, 0, 0}, {0, 1, 0}}, QvOut(plane)));
  EXPECT_EQ(kStatusOk, plane->Trim(domain));
  return plane;
}

QvPtr<QvgCylindricalSurface> Cylinder(const QvPtr<QvgSurface>& base, double tolerance = 1e-3) {
  // The constructor takes the parameters over from the base, which SetData does not do; SetData
  // then adds the tolerance. Initialise is not called, so the first projection has to make the
  // spline.
  QvPtr<QvgCylindricalSurface> surface = new QvgCylindricalSurface({}, base);
  surface->SetData(base, tolerance);
  return surface;
}

double DistanceTo(const QvgSurface& surface, const QvgVector3d& point) {
  QvTStructArray<QvgProjPtOnSurf> feet;
  EXPECT_EQ(kStatusOk, surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, 1e-9,
                                            /*onExtension=*/false, feet));
  // NAN fails any EXPECT_NEAR, so a missing foot cannot pass for a distance.
  return feet.GetSize() == 0 ? NAN : feet[0].distance;
}

}  // namespace

// Read as radius, angle and height, and wound about the axis by a map.
TEST(QvgCylindricalSurface, MakesACylinderOfAPlane) {
  const double ones[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, nowhere[3] = {};
  const QvPtr<QvgSurface> base = FlatBase();
  QvPtr<QvgSurface> wound;
  auto* const winding =
      new QvgNonLinearTransfo3d(new QvgLinearTransfo3d(ones, nowhere),
                                new QvgLinearTransfo3d(ones, nowhere), 0, 0, 0, 0, /*md2=*/1);
  ASSERT_EQ(kStatusOk, QvgTransfoSurface::Create(base, winding, QvOut(wound)));
  const Geom_CylindricalSurface expected(gp_Ax3(), 3);
  Random random;
  // Both ways of winding the plane must agree with the same cylinder, up to the second
  // derivatives.
  for (const QvPtr<QvgSurface>& surface : {QvPtr<QvgSurface>(Cylinder(base)), wound}) {
    for (int i = 0; i < 100; ++i) {
      const QvgVector2d uv(random(-20, 20), random(-5, 5));
      gp_Pnt p;
      gp_Vec su, sv, suu, svv, suv;
      expected.D2(uv.x, uv.y, p, su, sv, suu, svv, suv);
      QvgVector3d d[QvgDerivatives::Count(2, 2)];
      ASSERT_EQ(kStatusOk, surface->Evaluate(uv, 2, 1e-9, false, d));
      const auto at = [&](int i, int j) { return d[QvgDerivatives::Index(i, j, 2)]; };
      EXPECT_LT(at(0, 0).Distance(QvgFromOcc(p)), 1e-10);
      EXPECT_LT(at(1, 0).Distance(QvgFromOcc(su)), 1e-10);
      EXPECT_LT(at(0, 1).Distance(QvgFromOcc(sv)), 1e-10);
      EXPECT_LT(at(2, 0).Distance(QvgFromOcc(suu)), 1e-10);
      EXPECT_LT(at(0, 2).Distance(QvgFromOcc(svv)), 1e-10);
      EXPECT_LT(at(1, 1).Distance(QvgFromOcc(suv)), 1e-10);
    }
    // Has room for order 4, though the call must be refused: second derivatives are the limit.
    QvgVector3d d[QvgDerivatives::Count(4, 4)];
    EXPECT_EQ(kStatusInvalidInput, surface->Evaluate({}, 4, 1e-9, false, d));
  }
}

TEST(QvgCylindricalSurface, AnotherBaseBringsItsOwnFeet) {
  const QvPtr<QvgCylindricalSurface> surface = Cylinder(FlatBase({{0, 0}, {6, 5}}));
  // The point is 5 from the axis and the cylinder has radius 3, which leaves 2. This call also
  // makes the spline that the next base must not inherit.
  EXPECT_NEAR(2, DistanceTo(*surface, {0, 5, 1}), 1e-9);
  const QvPtr<QvgSurface> higher = FlatBase({{0, 8}, {6, 9}});
  ASSERT_EQ(kStatusOk, surface->SetBaseSurface(higher));
  // The point is at radius 3 but at height 1, and the new base begins at height 8: the distance is
  // 7. Feet from the former base, with heights 0 to 5, would give 0.
  EXPECT_NEAR(7, DistanceTo(*surface, {0, 3, 1}), 1e-9);
}

// The inner edge of a ring, and the far side of half a turn.
TEST(QvgCylindricalSurface, BoxesHoldAllRadiiAndAngles) {
  QvPtr<QvgPlane> disc;  // (u, v, 0)
  ASSERT_EQ(kStatusOk, QvgPlane::Create({}, QvOut(disc)));
  const QvPtr<QvgCylindricalSurface> ring = Cylinder(disc);
  QvgOrientedBox box;
  // Here u is the radius, from 2 to 5, and v the angle. The least x, about 1.414, comes from the
  // inner edge at pi/4; the outer edge only gets down to 3.54.
  ASSERT_EQ(kStatusOk, ring->AnalyticBoundingBox({{2, 0}, {5, QvgMath::Pi() / 4}}, box));
  EXPECT_NEAR(2 * std::cos(QvgMath::Pi() / 4), box.Corner(0, 0, 0).x, 1e-9);
  // The greatest y, 5, is reached at pi/2, which is inside the range and not at an end; the least
  // x, -5, at pi.
  ASSERT_EQ(kStatusOk, ring->AnalyticBoundingBox({{2, 0.1}, {5, QvgMath::Pi()}}, box));
  EXPECT_NEAR(5, box.Corner(1, 1, 1).y, 1e-9);
  EXPECT_NEAR(-5, box.Corner(0, 0, 0).x, 1e-9);
}

// A file can ask for any number of turns, and for any tolerance.
TEST(QvgCylindricalSurface, EndsInTime) {
  // One radian of u becomes 1e8 or 1e30, the latter with more half turns than an int can count, so
  // the number of breaks has to be capped.
  for (const double stretch : {1e8, 1e30}) {
    const QvgVector3d scale(stretch, stretch, 1);
    const QvPtr<QvgSurface> wide = FlatBase({{19, -5}, {20, 5}});
    ASSERT_EQ(kStatusOk, wide->Transform({}, &scale));
    for (const double tolerance : {0.0, double(NAN), 1e-300}) {
      const QvPtr<QvgCylindricalSurface> surface = Cylinder(wide, tolerance);
      QvTStructArray<QvgProjPtOnSurf> feet;
      // The status is left open on purpose: what counts is that the call returns.
      surface->ProjectPoint({1, 2, 3}, true, nullptr, 1e-9, false, feet);
    }
  }
  // The default constructor sets no base, and each of these calls must notice that before using
  // it.
  const QvPtr<QvgSurface> empty = new QvgCylindricalSurface;
  QvgVector3d point;
  QvgOrientedBox box;
  QvTStructArray<QvgVector2d> solutions;
  EXPECT_EQ(kStatusNullPointer, empty->AnalyticEvaluatePoint({}, 1e-9, false, point));
  EXPECT_EQ(kStatusNullPointer, empty->AnalyticBoundingBox({}, box));
  EXPECT_EQ(kStatusNullPointer, empty->AnalyticPointSolve({}, true, {}, 1e-9, 1e-9, false,
                                                          solutions, nullptr, nullptr));
}
