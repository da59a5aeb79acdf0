/*
 * Checks the ruled surface against what follows from its definition: a point at u, v is the
 * straight blend of two curves, both taken at v. The helpers in the unnamed namespace make the
 * curves and join them through Create, and the tests then compare evaluation, normals, projection,
 * splines, curves of constant parameter and boxes with values worked out from the curves. Several
 * tests replace the surface's parameter mappings after Create, to run a direction backwards or to
 * reach beyond the curves. The last one skips Create, so that no curves are there at all.
 */
#include "geometry/blends/QvgRuledSurface.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/FormulaShapes.h"
#include "tests/support/Random.h"

namespace {

constexpr double kPi = QvgMath::Pi();

// A radius of 0 is used as well: Disc needs a curve that stays in one point. The helpers check
// with EXPECT, as gtest's ASSERT macros return without a value and so do not compile here.
QvPtr<const QvgCurve> Circle(double radius, double height = 0) {
  QvgAxis2Placement place;
  place.Translate({0, 0, height});
  QvPtr<QvgCircle> circle;
  EXPECT_EQ(kStatusOk, QvgCircle::CreateRad(place, radius, QvOut(circle)));
  return circle;
}
QvPtr<const QvgCurve> Line(const QvgVector3d& from, const QvgVector3d& to) {
  QvPtr<QvgLine> line;
  EXPECT_EQ(kStatusOk, QvgLine::CreateSegment(from, to, 3, QvOut(line)));
  return line;
}
QvPtr<QvgRuledSurface> Between(const QvPtr<const QvgCurve>& a, const QvPtr<const QvgCurve>& b) {
  QvPtr<QvgRuledSurface> surface;
  EXPECT_EQ(kStatusOk, QvgRuledSurface::Create(a, b, QvOut(surface)));
  return surface;
}

// From (-1, 1) to the origin, and on to (1, 1).
class Corner final : public QvgShapeKind<Corner, QvgCurve, kTypeFormulaCurve> {
 public:
  // Maps t in 0 to 1 onto s = 2t - 1, so the kink at s = 0 lies at t = 0.5 and derivatives by t
  // are twice those by s.
  Corner() { SetParam(QvgParam1d({0, 1}, 2, -1)); }
  enum_QvStatus AnalyticEvaluatePoint(double s, double, bool, QvgVector3d& point) const override {
    point = {s, std::fabs(s), 0};
    return kStatusOk;
  }
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool fromBelow, double, bool,
                                 QvgVector3d* out) const override {
    std::fill_n(out, order + 1, QvgVector3d(s, std::fabs(s), 0));
    // At the kink itself only fromBelow can tell which slope is meant: -1 on the way in, 1 on the
    // way out.
    if (order >= 1) out[1] = {1, s < 0 || (s == 0 && fromBelow) ? -1.0 : 1.0, 0};
    for (unsigned int i = 2; i <= order; ++i) out[i] = {};
    return kStatusOk;
  }
};

// A plain disc as some writers store it: v runs backwards, from the rim to the centre.
QvPtr<QvgRuledSurface> Disc(double radius) {
  const QvPtr<QvgRuledSurface> disc = Between(Circle(radius), Circle(0));
  disc->GetParam()->SetParam(QvgParam1d({0, 1}, 1, 0), QvgParam1d({0, 2 * kPi}, -1, 2 * kPi));
  return disc;
}

}  // namespace

TEST(QvgRuledSurface, IsLinearBetweenItsCurves) {
  const QvPtr<QvgCurve> helix = FormulaCurve::Helix();
  const QvPtr<const QvgCurve> line = Line({5, 0, 1}, {6, 2, 9});
  const QvPtr<QvgRuledSurface> surface = Between(helix, line);
  EXPECT_EQ(1, line->GetInterval().Max());  // the caller's own one stays
  Random random;
  for (int i = 0; i < 50; ++i) {
    const QvgVector2d uv = surface->GetDomain().PointAt(random(0, 1), random(0, 1));
    QvgVector3d d[QvgDerivatives::Count(3, 3)], a[4], b[4];
    ASSERT_EQ(kStatusOk, surface->Evaluate(uv, 3, 1e-9, false, d));
    surface->GetFirstCurve()->Evaluate(uv.y, 3, 1e-9, false, a);
    surface->GetSecondCurve()->Evaluate(uv.y, 3, 1e-9, false, b);
    for (int j = 0; j <= 3; ++j) {
      // With S = (1 - u) a(v) + u b(v), derivatives by v alone blend those of the curves, for u =
      // 0.25 as 0.75 a + 0.25 b. One derivative by u leaves b - a, and a second leaves exactly
      // zero, hence the comparison without tolerance.
      EXPECT_LT(d[QvgDerivatives::Index(0, j, 3)].Distance((1 - uv.x) * a[j] + uv.x * b[j]), 1e-12);
      EXPECT_LT(d[QvgDerivatives::Index(1, j, 3)].Distance(b[j] - a[j]), 1e-12);
      EXPECT_EQ(QvgVector3d(), d[QvgDerivatives::Index(2, j, 3)]);
    }
  }
}

TEST(QvgRuledSurface, IsADiscBetweenACircleAndItsCentre) {
  // The small radius shows that a short derivative is not taken for a missing one: at u = 0.9 the
  // derivative by v is 0.1 * 0.0005 = 5e-5 long, still far above the tolerance of 1e-9.
  for (const double radius : {1.0, 0.0005}) {
    SCOPED_TRACE(radius);
    const QvPtr<QvgRuledSurface> disc = Disc(radius);
    for (const double u : {0.0, 0.4, 0.9}) {
      QvgVector3d normal;
      ASSERT_EQ(kStatusOk, disc->EvaluateNormal({u, 2}, 1e-9, false, normal));
      EXPECT_NEAR(1, std::fabs(normal.z), 1e-12);
    }
    QvgVector3d normal;
    // At u = 1 the whole circle has shrunk to the centre, so the derivative by v is zero and no
    // normal can be had from it.
    EXPECT_TRUE(QvFailed(disc->EvaluateNormal({1, 2}, 1e-9, false, normal)));
    Random random;
    for (int i = 0; i < 30; ++i) {
      // The first round projects the centre itself. Any v is right there, which is why points are
      // compared below and not parameters.
      const QvgVector2d uv(i == 0 ? 1 : random(0, 1), random(0, 2 * kPi));
      QvgVector3d point, again;
      disc->EvaluatePoint(uv, point);
      QvTStructArray<QvgProjPtOnSurf> found;
      ASSERT_EQ(kStatusOk, disc->ProjectPoint(point, true, nullptr, 1e-8, false, found)) << i;
      ASSERT_NE(0u, found.GetSize()) << i;
      disc->EvaluatePoint(found[0].uv, again);
      EXPECT_LT(point.Distance(again), 1e-7) << i;
    }
  }
}

TEST(QvgRuledSurface, HasItsNormalWhereItsCurvesMeet) {
  const QvgVector3d corner, a(3, 0, 0), b(0, 2, 0);
  for (const bool isAtEnd : {false, true}) {
    SCOPED_TRACE(isAtEnd);
    // Where the lines meet, b - a is zero and the plain cross product of the derivatives vanishes.
    // The patch is a flat triangle, so the normal there must equal the one inside, sign included.
    const QvPtr<QvgRuledSurface> surface =
        isAtEnd ? Between(Line(a, corner), Line(b, corner))
                : Between(Line(corner, a), Line(corner, b));
    QvgVector3d inside, there;
    ASSERT_EQ(kStatusOk, surface->EvaluateNormal({0.5, 0.5}, 1e-9, false, inside));
    ASSERT_EQ(kStatusOk, surface->EvaluateNormal({0.5, isAtEnd ? 1.0 : 0.0}, 1e-9, false, there));
    EXPECT_LT(inside.Distance(there), 1e-12);
  }
}

TEST(QvgRuledSurface, HasBothDirectionsAtAKinkOfItsCurves) {
  const QvPtr<QvgRuledSurface> wall = Between(new Corner, Line({-1, 0, 1}, {1, 0, 1}));
  for (const bool fromBelow : {true, false}) {
    QvgVector3d d[QvgDerivatives::Count(1, 1)];
    ASSERT_EQ(kStatusOk, wall->Evaluate({0, 0.5}, 1, 1e-9, false, d, /*uSide=*/true, fromBelow));
    // At u = 0 only the corner counts, and v = 0.5 is its kink. The slopes (1, -1) and (1, 1) are
    // doubled by the mapping to (2, -2) and (2, 2).
    EXPECT_EQ(QvgVector3d(2, fromBelow ? -2 : 2, 0), d[QvgDerivatives::Index(0, 1, 1)]);
  }
}

TEST(QvgRuledSurface, HasTheCurvesPolesAsItsRows) {
  const QvPtr<QvgRuledSurface> surface = Between(Circle(2), Circle(1, 3));
  QvgApproxParameters settings;
  settings.Tolerance = 1e-4;
  // The second range extends the rulings past both circles: at u = -0.5 the radius is 1.5 * 2 -
  // 0.5 * 1 = 2.5 and the height -1.5.
  for (const QvgInterval& u : {QvgInterval(0, 1), QvgInterval(-0.5, 1.5)}) {
    QvPtr<QvgBSplineSurface> spline;
    double deviation = 0;
    ASSERT_EQ(kStatusOk, surface->MakeAnalyticNurb({{u.Min(), 0.5}, {u.Max(), 4}}, settings,
                                                   QvOut(spline), deviation));
    // Splines without weights cannot follow a circle exactly, so the comparison below needs a
    // tolerance.
    EXPECT_FALSE(spline->IsRational());
    for (double s = 0; s <= 1; s += 0.125) {
      QvgVector3d p, q;
      // Runs along the diagonal of the patch, so u and v are tested together. The step of 0.125
      // has no rounding, and s reaches 1 exactly.
      const QvgVector2d uv(u.ParameterAt(s), 0.5 + 3.5 * s);
      spline->EvaluatePoint(uv, p);
      surface->AnalyticEvaluatePoint(uv, 1e-9, true, q);
      EXPECT_LT(p.Distance(q), 2e-4);
    }
  }
}

// Also beyond the two curves, and as closely as asked.
TEST(QvgRuledSurface, IsFollowedByCurvesOfConstantParameters) {
  const QvPtr<QvgRuledSurface> surface = Between(Circle(3), Circle(1, 4));
  surface->GetParam()->SetParam(QvgParam1d({-1, 2}, 1, 0), QvgParam1d({0, 2 * kPi}, 1, 0));
  for (const bool isU : {true, false}) {
    for (const double value : {-0.5, 0.0, 0.3, 2.0}) {
      QvPtr<QvgCurve> iso;
      ASSERT_EQ(kStatusOk, surface->CreateIso(value + (isU ? 0 : 1), 1e-7, isU, QvOut(iso)));
      for (int i = 0; i <= 20; ++i) {
        // Values of v are moved up by 1 to stay within 0 to 2 pi. For u = 2 the radius is -1 * 3 +
        // 2 * 1 = -1: a circle of radius 1, half a turn on, at height 8.
        const double t = iso->GetInterval().ParameterAt(i / 20.0), at = value + (isU ? 0 : 1);
        QvgVector3d expected, point;
        surface->EvaluatePoint(isU ? QvgVector2d(at, t) : QvgVector2d(t, at), expected);
        iso->EvaluatePoint(t, 1e-9, /*onExtension=*/false, point);
        EXPECT_LT(point.Distance(expected), 3e-7) << (isU ? "u " : "v ") << at << ", " << t;
      }
    }
  }
}

TEST(QvgRuledSurface, IsBoundedWhereItsCurvesBulge) {
  const QvPtr<QvgRuledSurface> surface = Between(Circle(2), Circle(1, 3));
  surface->GetParam()->SetParam(QvgParam1d({-0.5, 1.5}, 1, 0), QvgAngleRadParam1d());
  QvgBoundingBox box;
  ASSERT_EQ(kStatusOk, surface->GetAABox(surface->GetDomain(), box));
  for (int i = 0; i < 400; ++i) {
    QvgVector3d point;
    // u crosses its range 20 times while v goes round once, both ends included.
    surface->EvaluatePoint(surface->GetDomain().PointAt(i % 20 / 19.0, i / 399.0), point);
    // A point inside the box is its own closest point. This proves that the box is large enough,
    // not that it is tight.
    EXPECT_LT(box.ClosestPoint(point).Distance(point), 1e-12);
  }
}

TEST(QvgRuledSurface, AnswersWithoutItsCurves) {
  QvPtr<QvgRuledSurface> surface = new QvgRuledSurface;
  // The domain comes from these mappings, so GetDomain can be asked below although no curves are
  // set.
  surface->GetParam()->SetParam(QvgParam1d({0, 1}, 1, 0), QvgParam1d({0, 1}, 1, 0));
  QvgVector3d point;
  QvgBoundingBox box;
  QvTStructArray<QvgProjPtOnSurf> found;
  EXPECT_EQ(kStatusNullPointer, surface->EvaluatePoint({0, 0}, point));
  EXPECT_EQ(kStatusNullPointer, surface->GetAABox(surface->GetDomain(), box));
  EXPECT_EQ(kStatusNullPointer, surface->ProjectPoint(point, true, nullptr, 1e-8, false, found));
}
