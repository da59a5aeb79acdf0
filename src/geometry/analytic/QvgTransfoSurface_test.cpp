/*
 * Checks projection onto mapped planes and balls, conversion of mapped splines, and the answers
 * for maps that have no inverse. The helpers build a diagonal linear map, a plain plane and a
 * nearest-point query. Expected values come from geometry worked out by hand or from comparing the
 * mapped surface with the spline made from it.
 */
#include "geometry/analytic/QvgTransfoSurface.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/PointOf.h"
#include "tests/support/SplineReference.h"

namespace {

// Returns a bare pointer that the caller must hand to a surface, which takes it over. The diagonal
// stretches each axis and way is added afterwards.
QvgLinearTransfo3d* Linear(const QvgVector3d& diagonal, const QvgVector3d& way = {}) {
  const double matrix[3][3] = {{diagonal.x, 0, 0}, {0, diagonal.y, 0}, {0, 0, diagonal.z}};
  const double vector[3] = {way.x, way.y, way.z};
  return new QvgLinearTransfo3d(matrix, vector);
}

QvPtr<QvgSurface> MakePlane() {
  QvPtr<QvgPlane> plane;
  EXPECT_EQ(kStatusOk, QvgPlane::Create({}, QvOut(plane)));
  return plane;
}

enum_QvStatus Project(const QvgSurface& surface, const QvgVector3d& point, QvgProjPtOnSurf& foot) {
  QvTStructArray<QvgProjPtOnSurf> feet;
  const enum_QvStatus status = surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, 1e-9,
                                                    /*onExtension=*/false, feet);
  // Without any foot the argument keeps its old value, so look at the status first.
  if (feet.GetSize() > 0) foot = feet[0];
  return status;
}

}  // namespace

// On the surface itself, and measured there.
TEST(QvgTransfoSurface, FeetLieOnTheMappedSurface) {
  QvgProjPtOnSurf foot;
  QvPtr<QvgSurface> raised, lens;
  ASSERT_EQ(kStatusOk, QvgTransfoSurface::Create(MakePlane(), Linear({1, 1, 1}, {0, 0, 5}),
                                                 QvOut(raised)));
  // The plane is lifted to z = 5, so the foot lies straight below the point and the distance is 7
  // - 5 = 2.
  ASSERT_EQ(kStatusOk, Project(*raised, {1, 2, 7}, foot));
  EXPECT_LT(foot.Point().Distance({1, 2, 5}), 1e-9);
  EXPECT_NEAR(2, foot.distance, 1e-9);

  // The ball's own nearest point would lie at a slant of 45 degrees.
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::Create({}, 1, QvOut(ball)));
  ASSERT_EQ(kStatusOk, QvgTransfoSurface::Create(ball, Linear({10, 10, 1}), QvOut(lens)));
  ASSERT_EQ(kStatusOk, Project(*lens, {1, 0, 0.1}, foot));
  // The point comes from (0.1, 0, 0.1) on the ball's side, whose nearest point maps to about
  // (7.07, 0, 0.71), some 6.1 away. Straight up the lens is only 0.995 - 0.1 = 0.895 away, just
  // under the limit of 0.8955.
  EXPECT_LT(foot.distance, 0.9 * std::sqrt(1 - 0.01));
}

// Also without a tolerance, and over a part of it.
TEST(QvgTransfoSurface, SplinesKeepTheirKnotsAndWeights) {
  Random random;
  const QvgKnots u = RandomKnots(random, 3, 4), v = RandomKnots(random, 2, 3);
  const QvgSplineNet net = RandomNet(random, u, &v, /*hasWeights=*/true);
  QvPtr<QvgBSplineSurface> base, made;
  QvPtr<QvgSurface> mapped;
  ASSERT_EQ(kStatusOk, QvgBSplineSurface::Create(net.poles, &net.weights, u.knots, v.knots, u.mults,
                                                 v.mults, 3, 2, nullptr, nullptr, QvOut(base)));
  ASSERT_EQ(kStatusOk, QvgTransfoSurface::Create(QvPtr<QvgSurface>(base),
                                                 Linear({1, 2, -3}, {4, 5, 6}), QvOut(mapped)));
  const QvgDomain part({0.2, 0.3}, {0.7, 1});
  for (const QvgDomain* domain : {static_cast<const QvgDomain*>(nullptr), &part}) {
    // Starts at a value that no conversion reports, so that the 0 expected below must have been
    // written.
    double deviation = -1;
    ASSERT_EQ(kStatusOk, mapped->MakeQvNurb(domain, {}, QvOut(made), &deviation));
    EXPECT_EQ(0, deviation);
    EXPECT_EQ(3u, made->GetDegree(true));
    EXPECT_EQ(2u, made->GetDegree(false));
    EXPECT_LE(made->NbCtrlPt(true) * made->NbCtrlPt(false), net.poles.GetSize());
    for (int i = 0; i < 50; ++i) {
      // Drawn in a statement of its own: two draws within one argument list could happen in either
      // order and change the sequence.
      const double s = random(0, 1);
      const QvgVector2d uv = made->GetDomain().PointAt(s, random(0, 1));
      // Compares at the same uv, so a spline with the right shape but shifted parameters would
      // fail too.
      EXPECT_LT(PointOf(*mapped, uv).Distance(PointOf(*made, uv)), 1e-12);
    }
  }
}

TEST(QvgTransfoSurface, AnswersForMapsThatCannotBeTurnedBack) {
  const double flat[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 0}}, nowhere[3] = {};
  const struct {
    const char* what;
    QvgMathFunction3d* map;
  } cases[] = {
      {"none", nullptr},
      {"a flat one", new QvgLinearTransfo3d(flat, nowhere)},
      {"an angle factor of 0",
       new QvgNonLinearTransfo3d(Linear({1, 1, 1}), Linear({1, 1, 1}), 0, 0, 0, 0, 0)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvgTransfoSurface> surface = new QvgTransfoSurface;
    // Create refuses a null map, so the parts are set by hand, and the parameters with them.
    surface->SetData(MakePlane(), c.map);
    surface->SetParam(QvgParam2d(QvgDomain({0, 0}, {1, 1})));
    QvgProjPtOnSurf foot;
    EXPECT_EQ(kStatusSevere, Project(*surface, {1, 2, 3}, foot));
  }
  const QvPtr<QvgTransfoSurface> empty = new QvgTransfoSurface;
  QvgVector3d point;
  QvgSurface* base = nullptr;
  // Without base and map the point query answers with an error instead of reading through a null
  // pointer.
  EXPECT_EQ(kStatusNullPointer, empty->AnalyticEvaluatePoint({}, 1e-9, false, point));
  EXPECT_EQ(kStatusNullPointer, empty->DuplicateIfNeedBaseSurface(base));
}
