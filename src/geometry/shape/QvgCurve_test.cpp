/*
 * Checks curves through several of their kinds against something worked out independently: an Open
 * CASCADE circle, dense samples, the curve's own points after a change, or values found by hand.
 * The random tests build a curve and its reference side by side and carry every change over to
 * both. Tolerances there grow with the size of the shape, since rounding does too. Output
 * variables often start with an odd value such as 77 or 7, which shows whether a call wrote to
 * them.
 */
#include "geometry/shape/QvgCurve.h"

#include <Geom_Circle.hxx>
#include <gtest/gtest.h>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCompositeCurve.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/intersections/QvgSatOffIntCur.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "tests/support/FormulaShapes.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"

static gp_Pnt Pnt(const QvgVector3d& v) { return {v.x, v.y, v.z}; }
static gp_Dir Dir(const QvgVector3d& v) { return {v.x, v.y, v.z}; }
template <class Triple>
static QvgVector3d Vector(const Triple& t) {
  return QvgFromOcc(t);
}

namespace {

// A circle in any place, size, unit and sense, mirrored or not, whole or as an arc that may pass
// the seam; and the same circle by another hand.
struct AnyCircle {
  // Each change to the curve that moves its points is repeated on `axes` and `size`, and the
  // reference circle is built from these once the moves are done.
  explicit AnyCircle(Random& random) {
    const QvgAxis2Placement place = random.Placement(), move = random.Placement();
    const double radius = random(0.1, 5);
    curve = new QvgCircle(place.GetLocation(), place.GetXDirection(), place.GetYDirection(),
                          {0, QvgMath::Pi2()}, radius, 3);
    QvgVector3d axes[4] = {place.GetLocation(), place.GetXDirection(), place.GetYDirection()};
    // The circle lies in the plane z = 0 of its canonical space, so the negative z factor moves
    // none of its points. Only the size has to follow, and the axes stay.
    if (random.Whole(0, 1)) {  // as files store a mirror
      QvgTransform transform = curve->GetTransform();
      const double s = random(0.2, 3);
      transform.SetScale({s, s, -s});
      curve->SetTransform(transform);
      size = s;
    }
    if (random.Whole(0, 1)) {  // and as a move leaves it
      const double s = random(0.2, 3);
      // The factors may differ in sign but not in size, as the result would otherwise be an
      // ellipse.
      const QvgVector3d scale(s, random.Whole(0, 1) ? s : -s, s);
      EXPECT_EQ(kStatusOk, curve->Transform(move, &scale));
      move.TransformPoint(axes[0].Scale(scale), axes[0]);
      // Directions take the scale but no translation, so they go through TransformVector and not
      // TransformPoint. They also grow by s, which does not matter, since gp_Dir normalises them.
      for (int i : {1, 2}) move.TransformVector(axes[i].Scale(scale), axes[i]);
      size *= s;
    }
    size *= radius;
    // The normal is formed from the axes after the moves. A mirror turns the sense of rotation,
    // and a product of the moved axes follows that, where a moved normal would not.
    circle = new Geom_Circle(gp_Ax2(Pnt(axes[0]), Dir(axes[1] * axes[2]), Dir(axes[1])), size);

    // Unit and sense change the mapping from t to the angle and not the points, so the reference
    // needs no change.
    if (random.Whole(0, 1)) curve->ConvToDeg();
    if (random.Whole(0, 1)) curve->Reverse();
    const double turn = curve->GetInterval().Length();
    if (random.Whole(0, 2)) {
      // Starts up to one turn before or after zero and covers between a hundredth of a turn and a
      // whole one. In degrees, 300 to 400 is possible, an arc that passes the seam.
      const double from = random(-turn, turn);
      EXPECT_EQ(kStatusOk, curve->Trim({from, from + random(0.01, 1) * turn}));
      isArc = true;
    }
  }

  QvPtr<QvgCurve> curve;
  Handle(Geom_Circle) circle;
  // The radius in the model, after all scaling; the tests multiply their tolerances by it.
  double size = 1;
  bool isArc = false;
};

}  // namespace

TEST(QvgCurve, CirclesAgreeWithOpenCascade) {
  Random random;
  for (int i = 0; i < 2000; ++i) {
    const AnyCircle any(random);
    const double t = any.curve->GetInterval().ParameterAt(random(0, 1));
    const double a = any.curve->GetParam()->GetCoeffA();
    gp_Pnt point;
    gp_Vec d1, d2;
    // The reference always counts in radians from its x axis, so t goes through the curve's own
    // mapping a * t + b first.
    any.circle->D2(a * t + any.curve->GetParam()->GetCoeffB(), point, d1, d2);

    QvgVector3d at[3];
    ASSERT_EQ(kStatusOk, any.curve->Evaluate(t, 2, 1e-9, /*onExtension=*/false, at));
    const double near = 1e-12 * (1 + any.size + Vector(point).length());
    EXPECT_LT(at[0].Distance(Vector(point)), near) << i;
    // By the chain rule the first derivative by t carries the factor a and the second one a * a.
    // In degrees a is pi / 180, about 0.01745, and the allowed errors shrink by the same factors.
    EXPECT_LT(at[1].Distance(Vector(d1) * a), near * std::fabs(a)) << i;
    EXPECT_LT(at[2].Distance(Vector(d2) * a * a), near * a * a) << i;
    EXPECT_LT(PointOf(*any.curve, t).Distance(at[0]), near) << i;
  }
}

TEST(QvgCurve, NoPointOfACircleIsNearerThanTheFirstAnswer) {
  Random random(2);
  for (int i = 0; i < 3000; ++i) {
    const AnyCircle any(random);
    const QvgCurve& curve = *any.curve;
    const QvgInterval all = curve.GetInterval();
    QvgVector3d point = Vector(any.circle->Location()) + random.Vector(-2, 2) * any.size;
    // Every tenth point lies on an end of the curve, by turns the last and the first, where the
    // distance is 0 and a whole circle has its seam.
    if (i % 10 == 0) point = PointOf(curve, i % 20 ? all.Min() : all.Max());
    // The smallest of 101 sampled distances is an upper bound: the true nearest point can be
    // closer than every sample, but never farther. That is why the check on it is one-sided.
    double nearest = HUGE_VAL;
    for (int j = 0; j <= 100; ++j) {
      nearest = std::min(nearest, PointOf(curve, all.ParameterAt(j / 100.0)).Distance(point));
    }
    QvTStructArray<QvgProjPtOnCrv> closest, feet;
    ASSERT_EQ(kStatusOk, curve.ProjectPoint(all, point, /*closestOnly=*/true, nullptr, 1e-9,
                                            /*onExtension=*/false, closest));
    ASSERT_EQ(kStatusOk, curve.ProjectPoint(all, point, /*closestOnly=*/false, nullptr, 1e-9,
                                            /*onExtension=*/false, feet));
    ASSERT_GT(closest.GetSize(), 0u) << i;
    ASSERT_LE(closest[0].distance, nearest + 1e-12 * any.size) << i;
    // A whole circle has at least the near foot and the one opposite, while an arc may contain
    // neither.
    ASSERT_TRUE(any.isArc || feet.GetSize() >= 2) << i;
    for (const auto* list : {&closest, &feet}) {
      for (const QvgProjPtOnCrv& found : *list) {
        ASSERT_TRUE(all.IsPointIn(found.parameter, false)) << i;
        ASSERT_LT(PointOf(curve, found.parameter).Distance(found.Point()), 1e-11 * any.size) << i;
        ASSERT_NEAR(found.Point().Distance(point), found.distance, 1e-15 * any.size) << i;
      }
    }
    // Only this list is tested for right angles, because the closest point of an arc may be an end
    // where the tangent is not at a right angle.
    for (const QvgProjPtOnCrv& foot : feet) {
      QvgVector3d at[2];
      ASSERT_EQ(kStatusOk, curve.Evaluate(foot.parameter, 1, 1e-9, false, at));
      // Dividing by the length of the tangent leaves the offset along the curve as a plain length,
      // whatever the unit of t.
      ASSERT_NEAR(0, (point - at[0]).dot(at[1]) / at[1].length(), 1e-8 * any.size) << i;
    }
  }
}

// The quarter of a circle from 0 to 90 degrees, and where points beside it are projected.
TEST(QvgCurve, FeetBeyondTheIntervalMoveToItsEndsOrAreDropped) {
  QvgCircle arc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, QvgMath::Pi_2()}, 1, 3);
  const struct {
    const char* what;
    QvgVector3d point;
    bool closestOnly, onExtension;
    std::vector<double> degrees;
  } cases[] = {
      {"a foot on the arc, and one opposite", {2, 2, 0}, false, false, {45}},
      {"the opposite one comes first along the circle", {-2, -2, 0}, false, false, {45}},
      {"both on the whole circle", {2, 2, 0}, false, true, {45, 225}},
      {"nearer to the start", {2, -1, 0}, true, false, {0}},
      {"nearer to the end", {-1, 2, 0}, true, false, {90}},
      {"none between", {1, -1, 0}, false, false, {}},
  };
  // The point (2, 2, 0) has feet at 45 and 225 degrees, and the interval keeps the first. For (1,
  // -1, 0) they are at 315 and 135, both outside, and since all feet are asked for and not the
  // closest, no end takes their place.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvTStructArray<QvgProjPtOnCrv> found;
    ASSERT_EQ(kStatusOk, arc.ProjectPoint(arc.GetInterval(), c.point, c.closestOnly, nullptr, 1e-9,
                                          c.onExtension, found));
    ASSERT_EQ(c.degrees.size(), found.GetSize());
    for (unsigned int i = 0; i < found.GetSize(); ++i) {
      EXPECT_NEAR(c.degrees[i], found[i].parameter * 180 / QvgMath::Pi(), 1e-12);
    }
  }
}

TEST(QvgCurve, TheSeamOfAWholeCircleIsFoundAtBothEnds) {
  // The x axis of this circle points along y, so the point (1, 3, 0) lies straight above the angle
  // 0, which is the seam.
  const QvgCircle circle({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, QvgMath::Pi2()}, 1, 3);
  QvTStructArray<QvgProjPtOnCrv> found;
  ASSERT_EQ(kStatusOk, circle.ProjectPoint(circle.GetInterval(), {1, 3, 0}, true, nullptr, 1e-9,
                                           false, found));
  ASSERT_EQ(2u, found.GetSize());
  // Compared exactly: the ends have to come out as the interval's own limits, without rounding.
  EXPECT_EQ(0, found[0].parameter);
  EXPECT_EQ(QvgMath::Pi2(), found[1].parameter);
}

// A curve in space, so that a mirror or an uneven factor cannot hide.
static QvPtr<QvgCurve> SpaceCurve(const QvgVector3d& scale, double length) {
  // Starts at 1 and not at 0, so that an interval whose start was not scaled would show. With the
  // length 2 and the factor 2, [1, 3] has to become [2, 6].
  QvPtr<QvgCurve> curve = QvgLine::Create({1, 2, 3}, {1, 2, 2}, {1, 1 + length}, 3);
  QvgTransform transform = curve->GetTransform();
  transform.SetScale(scale);
  curve->SetTransform(transform);
  return curve;
}

TEST(QvgCurve, AnUnscaledCopyHasTheSamePoints) {
  // 77 stands for a factor that the call must not touch, which is the case wherever `scaled` is
  // false here. A mirror alone has the common size 1, so there is nothing to take up.
  const struct {
    const char* what;
    QvgVector3d scale;
    bool scaled;
    double factor;
  } cases[] = {
      {"none", {1, 1, 1}, false, 77},       {"a mirror", {1, 1, -1}, false, 77},
      {"twice", {2, 2, 2}, true, 2},        {"twice, mirrored", {-2, 2, 2}, true, 2},
      {"uneven", {2, 3, 2}, false, 77},     {"flat", {0, 0, 0}, false, 77},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvgCurve> line = SpaceCurve(c.scale, 2);
    // The second curve stands for kinds that cannot scale their canonical shape.
    for (const QvPtr<QvgCurve>& curve : {line, QvPtr<QvgCurve>(FormulaCurve::Helix())}) {
      const bool isLine = curve == line;
      if (!isLine) {
        QvgTransform transform;
        transform.SetScale(c.scale);
        curve->SetTransform(transform);
      }
      QvgCurve* made = nullptr;
      // Starts as true, so the call has to clear it by itself.
      bool scaled = true;
      double factor = 77;
      ASSERT_EQ(kStatusOk, curve->CreateUnscaledCanonique(made, scaled, factor));
      const QvPtr<QvgCurve> copy = made;
      // A formula cannot grow: its copy keeps the factors.
      EXPECT_EQ(isLine && c.scaled, scaled);
      EXPECT_EQ(isLine ? c.factor : 77, factor);
      EXPECT_TRUE(!scaled || std::fabs(copy->GetTransform().GetScale().x) == 1);
      const double k = scaled ? factor : 1;
      // Where the parameter is a length it grows with the shape, so the point at t has to be found
      // at t * k on the copy.
      EXPECT_NEAR(curve->GetInterval().Max() * k, copy->GetInterval().Max(), 1e-14);
      for (const double share : {0.0, 0.3, 1.0}) {
        const double t = curve->GetInterval().ParameterAt(share);
        EXPECT_LT(PointOf(*curve, t).Distance(PointOf(*copy, t * k)), 1e-13);
      }
    }
  }
}

// Lines and polylines run alike at the same parameters, whatever was done to them.
TEST(QvgCurve, ExactBSplinesHaveTheSameParameter) {
  Random random;
  // 60 is the least common multiple of 3, 4 and 5, so each combination of the remainders tested
  // below occurs once, from an untouched curve to one that was moved, reversed and given a new
  // range.
  for (int i = 0; i < 60; ++i) {
    QvTStructArray<QvgVector3d> corners;
    for (int j = 0; j < 5; ++j) corners.Add(random.Vector());
    const QvPtr<QvgCurve> curve =
        i % 2 ? static_cast<QvgCurve*>(new QvgPolyLine(3, corners))
              : QvgLine::Create(random.Vector(), random.Vector(), {random(-5, 0), random(1, 5)}, 3);
    // The factors are uneven on purpose: straight pieces stay straight under any scale, so the
    // spline can still be exact.
    const QvgVector3d scale = random.Vector(-2, 2);
    if (i % 3) curve->Transform(random.Placement(), &scale);
    if (i % 4) curve->Reverse();
    if (i % 5) curve->Reparametrize({10, 17});
    // On the range [10, 17] the part is [11.4, 14.9], which lies strictly inside and need not
    // begin or end at a corner.
    const QvgInterval all = curve->GetInterval(), part(all.ParameterAt(0.2), all.ParameterAt(0.7));
    for (const QvgInterval* interval : {static_cast<const QvgInterval*>(nullptr), &part}) {
      QvPtr<QvgBSplineCurve> spline;
      double error = 77;
      ASSERT_EQ(kStatusOk,
                curve->MakeQvNurb(interval, QvgApproxParameters(), error, QvOut(spline)));
      // Exactly 0, since a deviation of 0 stays 0 whatever the scale multiplies it by. An
      // approximation would report its tolerance here instead.
      EXPECT_EQ(0, error);
      const QvgInterval range = interval ? part : all;
      // The spline has to count by the t that was asked for, not by the s it was built with.
      EXPECT_DOUBLE_EQ(range.Min(), spline->GetInterval().Min());
      EXPECT_DOUBLE_EQ(range.Max(), spline->GetInterval().Max());
      for (int j = 0; j <= 20; ++j) {
        const double t = range.ParameterAt(j / 20.0);
        EXPECT_LT(PointOf(*curve, t).Distance(PointOf(*spline, t)), 1e-12) << i;
      }
    }
    // The conversion changes the dimension of the curve, and the spline made afterwards has to
    // follow it.
    ASSERT_EQ(kStatusOk, curve->ConvertTo2D());
    QvPtr<QvgBSplineCurve> flat;
    double error = 0;
    ASSERT_EQ(kStatusOk, curve->MakeQvNurb(nullptr, QvgApproxParameters(), error, QvOut(flat)));
    EXPECT_EQ(2u, flat->GetDim());
  }
}

// A small curve has to be followed more closely than its canonical shape.
TEST(QvgCurve, ApproximationsKeepTheToleranceInTheModel) {
  // The same 1e-4 in the model corresponds to 1e-2 on the canonical helix at the size 0.01 and to
  // 1e-6 at the size 100, so a tolerance applied in the wrong space would fail at one of the ends.
  for (const double size : {0.01, 1.0, 100.0}) {
    const QvPtr<QvgCurve> helix = FormulaCurve::Helix();
    const QvgVector3d scale(size, size, size);
    ASSERT_EQ(kStatusOk, helix->Transform(QvgAxis2Placement(), &scale));
    QvgApproxParameters settings;
    settings.Tolerance = 1e-4;
    QvPtr<QvgBSplineCurve> spline;
    double error = 0;
    ASSERT_EQ(kStatusOk, helix->MakeQvNurb(nullptr, settings, error, QvOut(spline)));
    // The approximation reports the tolerance it was given and not a measured deviation, which is
    // why the value is exact.
    EXPECT_EQ(1e-4, error);
    for (int i = 0; i <= 1000; ++i) {
      const double t = helix->GetInterval().ParameterAt(i / 1000.0);
      ASSERT_LT(PointOf(*helix, t).Distance(PointOf(*spline, t)), 1e-4) << size;
    }
  }
}

TEST(QvgCurve, IsMeasuredByItsPoints) {
  const double pi = QvgMath::Pi();
  const QvgCircle circle({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 2 * pi}, 1, 3);
  const QvgCircle quarter({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, pi / 2}, 1, 3);
  // With the radius 0 all points coincide. Such a curve is degenerate and does not count as
  // closed, although its ends meet.
  const QvgCircle point({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, pi}, 0, 3);
  double length = 0;
  EXPECT_EQ(kStatusOk, quarter.Length(quarter.GetInterval(), 1e-9, length));
  // The expected value is the length of 20 equal chords: each spans pi / 40 and measures 2 *
  // sin(pi / 80). The sum is about 1.5704, slightly less than the true pi / 2 = 1.5708.
  EXPECT_NEAR(40 * std::sin(pi / 80), length, 1e-14);
  EXPECT_TRUE(circle.IsClosed());
  EXPECT_TRUE(circle.IsPeriodic());
  EXPECT_FALSE(quarter.IsClosed());
  EXPECT_FALSE(quarter.IsPeriodic());
  EXPECT_FALSE(point.IsClosed());
  EXPECT_TRUE(point.IsDegenerate());
  EXPECT_FALSE(circle.IsDegenerate());
  bool isOnPlane = false;
  // The normal has the length 3, so it need not be a unit vector. The second call tilts it, and
  // has to overwrite the true left by the first.
  EXPECT_EQ(kStatusOk, circle.IsOnPlane({5, 5, 0}, {0, 0, 3}, 1e-9, isOnPlane));
  EXPECT_TRUE(isOnPlane);
  EXPECT_EQ(kStatusOk, circle.IsOnPlane({5, 5, 0}, {0, 1, 3}, 1e-9, isOnPlane));
  EXPECT_FALSE(isOnPlane);
}

TEST(QvgCurve, ExtendsClosedCurvesByOneTurnAtMost) {
  const double turn = QvgMath::Pi2();
  const struct {
    const char* what;
    QvgInterval asked, expected;
  } cases[] = {
      {"inside", {0.5, 0.6}, {0, 1}},
      {"beyond one end", {0.5, 3}, {0, 3}},
      {"more than a turn together", {3, 7}, {3, 3 + turn}},
  };
  // A fresh arc on [0, 1] for each case, because extending changes the curve and the results would
  // otherwise build on each other.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgCircle arc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 1}, 1, 3);
    ASSERT_EQ(kStatusOk, arc.ExtendTo(c.asked));
    EXPECT_DOUBLE_EQ(c.expected.Min(), arc.GetInterval().Min());
    EXPECT_DOUBLE_EQ(c.expected.Max(), arc.GetInterval().Max());
  }
  const EQvgExtendType first = kExtendCurved, second = kExtendStraight;
  QvgCircle arc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 1}, 1, 3);
  EXPECT_EQ(kStatusOk, arc.ExtendTo({0, 2}, &first));
  // The second call asks for another extend type than the first one fixed. It is refused before
  // the interval is touched, so the end stays at 2.
  EXPECT_EQ(kStatusInvalidInput, arc.ExtendTo({0, 3}, &second));
  EXPECT_EQ(2, arc.GetInterval().Max());
}

TEST(QvgCurve, WithoutParameterisationItAnswersAStatus) {
  // Made without arguments, the line has no parameter mapping, and the calls below have to notice
  // that before they use it.
  QvgLine line;  // as readers make it
  QvgVector3d untouched(7, 7, 7), end = untouched;
  double length = 7;
  QvgBoundingBox box;
  QvTStructArray<QvgProjPtOnCrv> found;
  EXPECT_EQ(kStatusNullPointer, line.EvaluatePoint(0, 1e-9, false, end));
  EXPECT_EQ(kStatusNullPointer, line.Evaluate(0, 0, 1e-9, false, &end));
  EXPECT_EQ(kStatusNullPointer, line.GetEnds(end, end));
  EXPECT_EQ(untouched, end);
  EXPECT_EQ(kStatusNullPointer, line.Length({0, 1}, 1e-9, length));
  EXPECT_EQ(kStatusNullPointer, line.GetAABox({0, 1}, box));
  EXPECT_EQ(kStatusNullPointer, line.ProjectPoint({0, 1}, {}, true, nullptr, 1e-9, false, found));
  for (const enum_QvStatus status :
       {line.Reverse(), line.ConvToDeg(), line.Trim({0, 1}), line.ExtendTo({0, 1}),
        line.Reparametrize({0, 1}), line.SetInterval({0, 1})}) {
    EXPECT_EQ(kStatusNullPointer, status);
  }
  // These give no status, so a missing mapping shows as false and as an invalid interval.
  EXPECT_FALSE(line.IsClosed() || line.IsPeriodic());
  EXPECT_FALSE(line.GetInterval().IsValid());
}

TEST(QvgCurve, IsCopiedBeforeAChangeWhenItIsShared) {
  QvCstPtr<QvgCurve> mine = QvgLine::Create({0, 0, 0}, {1, 0, 0}, {0, 1}, 3);
  // A plain pointer does not count as an owner, so `mine` is still the only one and the next call
  // returns the same object.
  const QvgCurve* first = mine;
  EXPECT_EQ(first, MakeQvCstPtrMutable(mine));
  const QvCstPtr<QvgCurve> yours = mine;
  // Now there are two owners, so `mine` is pointed at a copy of its own while `yours` keeps the
  // old object.
  QvgCurve* changed = MakeQvCstPtrMutable(mine);
  ASSERT_EQ(mine.Value(), changed);
  EXPECT_NE(yours.Value(), changed);
  changed->Reverse();
  // At t = 0 the untouched line is still at its start, x = 0, and the reversed copy at the former
  // end, x = 1.
  EXPECT_EQ(0, PointOf(*yours, 0).x);
  EXPECT_EQ(1, PointOf(*mine, 0).x);
}

TEST(QvgGeometry, KeepsItsFirstExtendType) {
  QvgLine line({0, 0, 0}, {1, 0, 0}, 3);
  EXPECT_FALSE(line.CanBeExtended());
  // Evaluation on the extension can only be allowed once an extend type is set.
  EXPECT_EQ(kStatusSevere, line.SetCanBeEvaluatedOnExtended(true));
  EXPECT_EQ(kStatusOk, line.SetExtendType(kExtendStraight));
  EXPECT_EQ(kStatusOk, line.SetCanBeEvaluatedOnExtended(true));
  // Another type is refused, and both the first type and the permission survive the attempt.
  EXPECT_EQ(kStatusInvalidInput, line.SetExtendType(kExtendCurved));
  EXPECT_TRUE(line.CanBeEvaluatedOnExtended());
  EXPECT_EQ(kExtendStraight, line.GetExtendType());
  // Setting the same type again succeeds, but takes the permission back, so it has to be given
  // anew afterwards.
  EXPECT_EQ(kStatusOk, line.SetExtendType(kExtendStraight));
  EXPECT_FALSE(line.CanBeEvaluatedOnExtended());
}

TEST(QvgCurve, TellsWhereItMayBendSharply) {
  const auto polyLine = [](std::initializer_list<double> xs) {
    QvTStructArray<QvgVector3d> points;
    // Points on a parabola: no three of them are in line, so each inner corner is a real kink.
    for (const double x : xs) points.Add({x, x * x, 0});
    return QvPtr<QvgCurve>(new QvgPolyLine(3, points));
  };
  // A kink where the knot 2 counts thrice, and a smooth knot at 1.
  QvTStructArray<QvgVector3d> poles;
  for (int i = 0; i < 8; ++i) poles.Add({double(i), std::cos(i), 0});
  QvTArray<double> flat;
  // Eight poles of degree 3 need 8 + 3 + 1 = 12 knots. A knot as often as the degree leaves only
  // the position continuous, so the tangent may jump at 2, while the single knot 1 keeps it
  // smooth.
  for (const double knot : {0, 0, 0, 0, 1, 2, 2, 2, 4, 4, 4, 4}) flat.Add(knot);
  QvPtr<QvgBSplineCurve> spline;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::Create(poles, nullptr, flat, 3, 3, nullptr, QvOut(spline)));
  // The same, but it goes straight on where its pieces meet.
  poles[5] = poles[4] + 2.0 * (poles[4] - poles[3]);
  // The factor 2 matches the knot spans: the one after the knot 2 is 2 long and the one before it
  // is 1, so twice the step between the poles gives the same derivative on both sides.
  QvPtr<QvgBSplineCurve> smooth;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::Create(poles, nullptr, flat, 3, 3, nullptr, QvOut(smooth)));
  QvPtr<QvgSatOffIntCur> beside;
  ASSERT_EQ(kStatusOk,
            QvgSatOffIntCur::CreateOffsetCurve(QvCstPtr<QvgCurve>(spline), 1, {0, 0, 1},
                                               QvOut(beside)));
  // A polyline counts by its corners and not by distance, so three pieces on [10, 16] meet at 12
  // and 14, although the x values 0, 1, 3, 4 are uneven.
  const QvPtr<QvgCurve> backwards = polyLine({0, 1, 3, 4});
  ASSERT_EQ(kStatusOk, backwards->Reverse());
  ASSERT_EQ(kStatusOk, backwards->Reparametrize({10, 16}));
  // Four pieces that count from 0 to 4, and from the second one on.
  QvTArray<QvgCurve*> pieces;
  QvTArray<bool> senses;
  const QvPtr<QvgCurve> straight = polyLine({0, 1}), bent = polyLine({0, 1, 2, 3, 4});
  for (const QvPtr<QvgCurve>& piece : {straight, QvPtr<QvgCurve>(spline), bent, straight}) {
    pieces.Add(piece);
    // Only the spline runs against the chain.
    senses.Add(piece.Value() != spline.Value());
  }
  QvPtr<QvgCompositeCurve> chain;
  ASSERT_EQ(kStatusOk,
            QvgCompositeCurve::Create(pieces, /*closed=*/true, &senses, 3, QvOut(chain)));

  // Each piece of the chain fills a range of 1. The spline runs backwards from 1 to 2, so its knot
  // 2 of 4 lands at 1.5 and its knot 1 at 1.75. The chain repeats after 4, which brings the kink
  // at 1.5 back at 5.5, while 5.75 is already beyond 5.6.
  const struct {
    const char* what;
    const QvgCurve& curve;
    QvgInterval interval;
    std::vector<double> kinks, all;
  } cases[] = {
      {"a spline", *spline, {0, 4}, {2}, {1, 2}},
      {"smooth pieces", *smooth, {0, 4}, {}, {1, 2}},
      {"up to a knot", *spline, {0.5, 2}, {}, {1}},
      {"beside a spline", *beside, {0, 4}, {2}, {1, 2}},
      {"a polyline run backwards", *backwards, {10, 16}, {12, 14}, {12, 14}},
      {"a chain", *chain, {0, 2}, {1, 1.5}, {1, 1.5, 1.75}},
      {"over its seam", *chain, {2.6, 5.6}, {2.75, 3, 4, 5, 5.5}, {2.75, 3, 4, 5, 5.5}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    for (const bool kinksOnly : {true, false}) {
      QvTArray<double> breaks;
      EXPECT_EQ(kStatusOk, c.curve.GetBreaks(c.interval, kinksOnly, breaks));
      // Compared as whole lists, so the breaks have to come in rising order, without duplicates
      // and without the ends of the interval.
      EXPECT_EQ(kinksOnly ? c.kinks : c.all, std::vector<double>(breaks.begin(), breaks.end()));
    }
  }
}
