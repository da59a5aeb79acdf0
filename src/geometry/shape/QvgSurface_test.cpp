/*
 * Exercises the kind-independent part of QvgSurface through a small cylinder that supplies
 * evaluation, point solving, boxes, scaling and iso curves in its own simple frame. The tests
 * place, scale, mirror and trim it, reverse or exchange its parameters, and compare the outcome
 * with Open CASCADE's cylinder, a search over a grid or values worked out by hand. In several
 * tests the bits or remainders of the round number choose the combination, so a changed round
 * count or modulus can leave some untried. A plane and a spline join in where the answer depends
 * on the kind, and the last test covers the copying of shared surfaces before a change.
 */
#include "geometry/shape/QvgSurface.h"

#include <gtest/gtest.h>

#include <Geom_CylindricalSurface.hxx>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSharedSurfaces.h"
#include "tests/support/EvenSpline.h"
#include "tests/support/Random.h"

namespace {

const double kPi = QvgMath::Pi();
const double kRadius = 2;

// A cylinder about z: u is the angle in radians, v the height.  It says as little about itself as a
// kind can.
class Cylinder : public QvgSurface {
 public:
  // The height is its own parameter (factor 1, offset 0) and the angle keeps its default range, a
  // whole turn, which the tests of seams and closedness count on.
  explicit Cylinder(const QvgInterval& height = {-3, 5}) {
    GetParam()->SetParam(QvgAngleRadParam1d(), QvgParam1d(height, 1, 0));
  }
  enum_QvStatus Copy(QvgSurface*& out) const override {
    out = new Cylinder(*this);
    return kStatusOk;
  }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double, bool,
                                      QvgVector3d& point) const override {
    point.set(radius * std::cos(auv.x), radius * std::sin(auv.x), auv.y);
    return kStatusOk;
  }
  // Writes the derivatives in u alone and the first one in v. The mixed ones and the higher ones
  // in v are zero on a cylinder and stay as `out` holds them, so they must be zero beforehand.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool, bool, bool,
                                 double, bool, QvgVector3d* out) const override {
    for (int i = 0; i <= uOrder; ++i) {
      const double angle = auv.x + i * kPi / 2;  // each derivative is a quarter turn ahead
      // The height doesn't depend on u, so it enters at order 0 alone. For i = 1 the shifted angle
      // turns cos(a) into -sin(a) and sin(a) into cos(a), which is the first derivative.
      out[QvgDerivatives::Index(i, 0, vOrder)].set(radius * std::cos(angle),
                                                   radius * std::sin(angle), i == 0 ? auv.y : 0);
    }
    if (vOrder > 0) out[QvgDerivatives::Index(0, 1, vOrder)].set(0, 0, 1);
    return kStatusOk;
  }
  // The near foot has the angle of the point itself, the far one lies half a turn on. Domain and
  // distance limit are ignored here: ProjectPoint clamps and ranks. A point on the axis, where all
  // angles are equally near, gets angle 0 from atan2.
  enum_QvStatus AnalyticPointSolve(const QvgDomain&, bool nearestOnly, const QvgVector3d& p, double,
                                   double, bool, QvTStructArray<QvgVector2d>& solutions,
                                   const double*, const double*) const override {
    const double angle = std::atan2(p.y, p.x);
    solutions.ReSet();
    solutions.Add({angle < 0 ? angle + 2 * kPi : angle, p.z});
    // This may exceed a turn: an angle of 3 pi / 2 gives 5 pi / 2. The conversion to surface
    // parameters has to bring it back into the range.
    if (!nearestOnly) solutions.Add({angle + kPi, p.z});
    return kStatusOk;
  }
  // Takes the whole circle even when u covers just a part of it, so the box holds a trimmed
  // cylinder but need not fit it tightly.
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& domain, QvgOrientedBox& box) const override {
    return box.SetIntervals({-radius, radius}, {-radius, radius}, domain.Range(1));
  }
  // The height is a length and grows with a scale, the angle does not. TakesUpACommonScale sees
  // this as the factors 2 for v and 1 for u.
  enum_QvStatus AnalyticFindDependantLengthParameters(bool& u, bool& v) const override {
    u = false;
    v = true;
    return kStatusOk;
  }
  // Changes the radius alone; the range of heights has to be scaled along with it by the caller.
  enum_QvStatus AnalyticScaleCanonique(double factor) override {
    radius *= factor;
    return kStatusOk;
  }

  // A fixed angle gives a line along z, a fixed height a circle. The line has a unit direction and
  // the circle counts in radians, so the curve's parameter equals the surface's other one.
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double,
                                                 QvgCurve*& out) const override {
    QvgAxis2Placement place;
    place.Translate({0, 0, value});
    QvPtr<QvgLine> line;
    QvPtr<QvgCircle> circle;
    const enum_QvStatus status =
        isAnalyticU ? QvgLine::Create({radius * std::cos(value), radius * std::sin(value), 0},
                                      {0, 0, 1}, QvOut(line))
                    : QvgCircle::CreateRad(place, radius, QvOut(circle));
    // Just one of the two pointers was filled. Release hands the curve over to the caller, and the
    // cast gives both branches a common type.
    out = isAnalyticU ? static_cast<QvgCurve*>(line.Release()) : circle.Release();
    return status;
  }

  double radius = kRadius;
};

// Bit 0 exchanges u and v, bits 1 and 2 reverse them.
void Mix(QvgSurface& surface, int mix) {
  // The flags name the simple frame's directions, not the surface's current u and v. With mix = 5
  // the height is reversed and then u and v are exchanged; 0 to 7 covers all eight combinations.
  if (mix & 2) surface.Reverse(/*analyticU=*/true);
  if (mix & 4) surface.Reverse(/*analyticU=*/false);
  if (mix & 1) surface.SwapUV();
}

QvgVector2d AnyIn(const QvgDomain& domain, Random& random) {
  return domain.PointAt(random(0, 1), random(0, 1));
}

double Apart(const QvgVector3d& a, const QvgVector3d& b) { return a.Distance(b); }

}  // namespace

TEST(QvgSurface, DerivativesAndNormalsAreThoseOfTheSurfaceInTheModel) {
  Random random;
  // Bits 0 to 2 of the round choose the mix, bits 3 and 4 the scale and bit 5 the unit of the
  // angle, so 64 rounds go through all combinations once.
  for (int round = 0; round < 400; ++round) {
    SCOPED_TRACE(round);
    const double s = random(0.1, 9);
    // The factors for x and y have the same size, or the surface would be no circular cylinder and
    // the reference could not represent it. The last two mirror z or y.
    const QvgVector3d scales[] = {{1, 1, 1}, {s, s, s}, {s, s, -s}, {s, -s, s}};
    const QvgVector3d scale = scales[round / 8 % 4];
    const QvgAxis2Placement place = random.Placement();
    Cylinder surface;
    surface.SetTransform(QvgTransform(place, &scale));
    if (round & 32) surface.ConvToDeg();
    Mix(surface, round % 8);

    // The mirrored ones run through the angle or the height backwards.
    const double alongU = scale.y < 0 ? -1 : 1;
    // The reference gets the placement without the scale, so the radius takes it up here and the
    // signs go into the parameters below.
    const Handle(Geom_Surface) exact = new Geom_CylindricalSurface(place.Ax2(), kRadius * scale.x);
    const QvgVector2d uv = AnyIn(surface.GetDomain(), random);
    const QvgVector2d auv = surface.ConvParamToAnalyticParam(uv, /*analyticOrder=*/true);
    QvgVector2d a;
    // The factors by which the simple frame's parameters change with the surface's own. The chain
    // rule needs them once per order: with scale.z = -3 and a.y = -1 the first derivative in v is
    // multiplied by 3, the second by 9.
    surface.GetParam()->GetCoeffA(a, /*analyticOrder=*/true);

    QvgVector3d d[QvgDerivatives::Count(2, 2)];
    ASSERT_EQ(kStatusOk, surface.Evaluate(uv, 2, 1e-9, false, d));
    for (int i = 0; i <= 2; ++i) {
      for (int j = 0; j <= 2; ++j) {
        const double u = alongU * auv.x, v = scale.z * auv.y;
        QvgVector3d expected;
        // DN needs an order of at least one, so the point itself comes from Value.
        if (i + j == 0) {
          const gp_Pnt p = exact->Value(u, v);
          expected = QvgFromOcc(p);
        } else {
          const gp_Vec p =
              exact->DN(u, v, i, j) * std::pow(alongU * a.x, i) * std::pow(scale.z * a.y, j);
          expected = QvgFromOcc(p);
        }
        // i and j count along the angle and the height, while `d` is laid out by the surface's own
        // u and v. After an exchange the indices change places.
        const int index =
            surface.IsSwapUV() ? QvgDerivatives::Index(j, i, 2) : QvgDerivatives::Index(i, j, 2);
        EXPECT_LE(Apart(expected, d[index]), 1e-12 * (1 + expected.length())) << i << j;
      }
    }
  }
}

TEST(QvgSurface, NormalsStandOnTheSurfaceUnderEveryScale) {
  Random random;
  for (int round = 0; round < 200; ++round) {
    SCOPED_TRACE(round);
    // Three independent factors make the cylinder elliptic, and the normal can't simply be carried
    // along like a direction on the surface.
    const QvgVector3d scale = random.Vector();
    const QvgAxis2Placement place = random.Placement();
    Cylinder surface;
    surface.SetTransform(QvgTransform(place, &scale));
    Mix(surface, round % 8);
    const QvgVector2d uv = AnyIn(surface.GetDomain(), random);
    QvgVector3d d[QvgDerivatives::Count(1, 1)], normal;
    ASSERT_EQ(kStatusOk, surface.Evaluate(uv, 1, 1e-9, false, d));
    ASSERT_EQ(kStatusOk, surface.EvaluateNormal(uv, 1e-9, false, normal));
    // The order of the factors matters: exchanged, they would give the opposite normal. So the
    // side is checked as well as the direction, also for mirrored and reversed surfaces.
    QvgVector3d expected = d[2] * d[1];
    ASSERT_EQ(kStatusOk, expected.normalize());
    EXPECT_LT(Apart(expected, normal), 1e-10);
  }
}

TEST(QvgSurface, SeesPlanesFromItsSimpleFrame) {
  Random random;
  for (int round = 0; round < 100; ++round) {
    SCOPED_TRACE(round);
    const QvgVector3d scale = random.Vector();
    Cylinder surface;
    surface.SetTransform(QvgTransform(random.Placement(), &scale));
    QvPtr<QvgPlane> plane, seen;
    ASSERT_EQ(kStatusOk, QvgPlane::Create(random.Placement(), QvOut(plane)));
    ASSERT_EQ(kStatusOk, surface.TransformPlaneToAnalyticSpace(*plane, QvOut(seen)));
    const QvgAxis2Placement& frame = seen->GetTransform();
    // Compares points rather than normals: whatever the scale does to angles, a point of the plane
    // must still lie in the plane as seen from the simple frame.
    for (int i = 0; i < 5; ++i) {
      QvgVector3d point;
      ASSERT_EQ(kStatusOk, plane->EvaluatePoint({random(), random()}, point));
      surface.GetTransform().InvTransformAnalyticPoint(point, point);
      const QvgVector3d way = point - frame.GetLocation();
      // The distance from the seen plane, measured along its normal. The allowance grows with the
      // distance from its origin, as rounding does.
      EXPECT_NEAR(0, way.dot(frame.GetZDirection()), 1e-10 * (1 + way.length()));
    }
  }
}

TEST(QvgSurface, BoxesHoldEveryPointAlsoAcrossTheSeam) {
  Random random;
  for (int round = 0; round < 100; ++round) {
    SCOPED_TRACE(round);
    const QvgVector3d scale(1.5, 1.5, round % 2 ? 1.5 : -1.5);
    Cylinder surface;
    surface.SetTransform(QvgTransform(random.Placement(), &scale));
    // The upper end lies between 6 and 8.28, so a range can run on past 2 pi: one from 5 to 7
    // leads over the place where the angle starts anew.
    surface.Trim({{random(0, 6), -2}, {random(6, 6.28) + random(0, 2), 1}});
    Mix(surface, round % 8);
    QvgBoundingBox box;
    QvgOrientedBox oriented;
    ASSERT_EQ(kStatusOk, surface.GetAABox(surface.GetDomain(), box));
    ASSERT_EQ(kStatusOk, surface.GetAOBox(surface.GetDomain(), oriented));
    const QvgVector2d uv = AnyIn(surface.GetDomain(), random);
    QvgVector3d point;
    ASSERT_EQ(kStatusOk, surface.EvaluatePoint(uv, point));
    EXPECT_LT(box.MinimumDistanceTo(point), 1e-9);
    // Adding a point that the box already holds must not move its corners, so a grown copy shows
    // whether the point was inside.
    QvgOrientedBox grown = oriented;
    grown.Set(point);
    EXPECT_LT(Apart(grown.Corner(0, 0, 0), oriented.Corner(0, 0, 0)), 1e-9);
    EXPECT_LT(Apart(grown.Corner(1, 1, 1), oriented.Corner(1, 1, 1)), 1e-9);
  }
}

// 100,000 rounds were tried by hand.
TEST(QvgSurface, NoPointIsNearerThanTheOneFound) {
  Random random;
  for (int round = 0; round < 2000; ++round) {
    SCOPED_TRACE(round);
    const double s = random(0.2, 4);
    // The three factors have one size, so right angles and the ranking of distances are the same
    // in the simple frame and in the model. Uneven factors would move the nearest point.
    const QvgVector3d scale(s, s, round % 3 ? s : -s);
    Cylinder surface;
    surface.SetTransform(QvgTransform(random.Placement(), &scale));
    // One round in five keeps the whole cylinder. The others leave a gap, as 6.2 is less than a
    // turn, so feet can fall outside and must be moved to an edge or corner. A start of up to 7
    // either way also requires shifting the angle by whole turns.
    if (round % 5) {
      const double start = random(-7, 7);
      ASSERT_EQ(kStatusOk, surface.Trim({{start, -1}, {start + random(0.1, 6.2), 2}}));
    }
    Mix(surface, round % 8);
    const QvgDomain domain = surface.GetDomain();
    const QvgVector3d point = random.Vector(-20, 20);

    QvTStructArray<QvgProjPtOnSurf> results;
    ASSERT_EQ(kStatusOk, surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, 1e-6,
                                              /*onExtension=*/false, results));
    ASSERT_GE(results.GetSize(), 1u);
    EXPECT_NEAR(results[0].distance, results[0].Point().Distance(point), 1e-9);
    QvgVector3d there;
    surface.EvaluatePoint(results[0].uv, there);
    EXPECT_LT(Apart(there, results[0].Point()), 1e-9);

    // Of a cylinder's grid it is enough to look at the lines through the foot.
    for (int i = 0; i <= 400; ++i) {
      // On a cylinder the squared distance is a part that depends on the angle plus a part that
      // depends on the height. Each can be minimized by itself, so two lines do the work of a grid
      // of 401 by 401.
      const QvgVector2d along = domain.PointAt(i / 400.0, i / 400.0);
      for (const QvgVector2d& uv :
           {QvgVector2d(along.x, results[0].uv.y), QvgVector2d(results[0].uv.x, along.y)}) {
        QvgVector3d p;
        surface.EvaluatePoint(uv, p);
        ASSERT_GT(p.Distance(point), results[0].distance - 1e-9) << uv.x << ' ' << uv.y;
      }
    }
  }
}

TEST(QvgSurface, OrdersAllFeetByTheirParameters) {
  Cylinder surface;
  QvTStructArray<QvgProjPtOnSurf> results;
  ASSERT_EQ(kStatusOk,
            surface.ProjectPoint({0, -1, 1}, /*nearestOnly=*/false, nullptr, 1e-6, false, results));
  ASSERT_EQ(2u, results.GetSize());
  // The near foot is at 3 pi / 2 and the far one at pi / 2. The far one comes first although it is
  // 3 away, because a request for all feet sorts by place and not by distance.
  EXPECT_NEAR(kPi / 2, results[0].uv.x, 1e-12);
  EXPECT_NEAR(3, results[0].distance, 1e-12);
  EXPECT_NEAR(1, results[1].distance, 1e-12);

  // An expected distance of exactly 0 makes ProjectPoint drop feet beyond the limit. That is the
  // tolerance of 1e-6 unless a greatest distance is passed: the foot 1 away fails the first and
  // passes with 2.
  const double onSurface = 0, farthest = 2;
  surface.ProjectPoint({0, -1, 1}, true, &onSurface, 1e-6, false, results);
  EXPECT_EQ(0u, results.GetSize()) << "1 away, though expected on the surface";
  surface.ProjectPoint({0, -1, 1}, true, &onSurface, 1e-6, false, results, &farthest);
  EXPECT_EQ(1u, results.GetSize());
}

TEST(QvgSurface, GuessesChooseBetweenFeet) {
  // In the model the radius is 4 and the height is -2 v. The point {0, 1, 2} therefore has its
  // near foot at {0, 4, 2}, 3 away, with v = -1.
  const QvgVector3d scale(2, 2, -2);
  Cylinder surface;
  surface.SetTransform(QvgTransform(QvgAxis2Placement(), &scale));
  const auto project = [&](const QvgVector3d& point, double guess, bool withinTolOnly,
                           QvgProjPtOnSurf& result) {
    bool found = false;
    EXPECT_EQ(kStatusOk, surface.ProjectPointWithGuess(surface.GetDomain(), point, {guess, 0}, 1e-6,
                                                       withinTolOnly, false, found, result, true));
    return found;
  };
  QvgProjPtOnSurf result;
  ASSERT_TRUE(project({0, 1, 2}, 1.0, false, result));
  EXPECT_NEAR(kPi / 2, result.uv.x, 1e-12);
  EXPECT_NEAR(-1, result.uv.y, 1e-12);
  EXPECT_NEAR(3, result.distance, 1e-12);
  // From a guess of 5.0 the near foot at 1.57 is 0.45 of a turn on, within the 0.4 to 0.6 that
  // counts as the far side, and is discarded. The foot at 4.71 remains, though it is farther from
  // the point.
  ASSERT_TRUE(project({0, 1, 2}, 5.0, false, result)) << "the far side";
  EXPECT_NEAR(3 * kPi / 2, result.uv.x, 1e-12);
  EXPECT_FALSE(project({0, 1, 2}, 1.0, true, result)) << "3 away";
  EXPECT_TRUE(project({0, 4, 2}, 1.0, true, result));
}

// 100,000 rounds were tried by hand.
TEST(QvgSurface, AGuessKeepsItsSideOfTheSeam) {
  Random random;
  for (int round = 0; round < 1000; ++round) {
    SCOPED_TRACE(round);
    const double s = random(0.2, 4), seam = random(-7, 7), height = random(-2, 4);
    const QvgVector3d scale(s, s, round & 8 ? s : -s);
    Cylinder surface;
    surface.SetTransform(QvgTransform(random.Placement(), &scale));
    ASSERT_EQ(kStatusOk, surface.Trim({{seam, -3}, {seam + 2 * kPi, 5}}));
    // Both lie close to the seam, on any side.
    const double angle = random(-0.5, 0.5), start = random(-0.5, 0.5);
    // A negative offset counts back from the upper end, so the guess stays inside the domain: with
    // the seam at 1 and an offset of -0.2 it is 1 + 2 pi - 0.2, about 7.08.
    const double guess = start < 0 ? seam + 2 * kPi + start : seam + start;
    QvgVector3d foot, normal;
    surface.EvaluatePoint({angle < 0 ? seam + 2 * kPi + angle : seam + angle, height}, foot);
    // The same place as above. A whole turn is added first because fmod keeps the sign of a
    // negative value: -0.2 becomes 6.08.
    surface.EvaluateNormal({seam + std::fmod(angle + 2 * kPi, 2 * kPi), height}, 1e-9, false,
                           normal);
    const bool mayCross = round & 1;

    bool found = false;
    QvgProjPtOnSurf result;
    const enum_QvStatus status =
        surface.ProjectPointWithGuess(surface.GetDomain(), foot + normal, {guess, 0}, 1e-7,
                                      /*withinTolOnly=*/false, false, found, result, mayCross);
    const double there = seam + angle + (angle < 0 ? 2 * kPi : 0);
    // With the foot on the guess's side, or with leave to cross, it has to be found.
    if (mayCross || (angle < 0) == (start < 0)) {
      ASSERT_TRUE(status == kStatusOk && found);
      EXPECT_NEAR(there, result.uv.x, 1e-6);
      EXPECT_NEAR(height, result.uv.y, 1e-6);
    } else {
      // Across a closed seam any outcome will do, also none at all or a failure, except the foot
      // on the other side.
      EXPECT_FALSE(found && std::fabs(result.uv.x - there) < 1e-3) << result.uv.x;
    }
  }
}

// The surface of a thread has several turns, each with a place for the same point.
TEST(QvgSurface, AGuessKeepsItsTurn) {
  Cylinder surface;
  QvgParam2d turns(QvgParam1d({1, 1 + 8 * kPi}, 1, 0), QvgParam1d({-1, 1}, 1, 0));
  // The four turns are set up as a plain range first; this makes u a repeating angle over that
  // range.
  ASSERT_EQ(kStatusOk, turns.ReconstructFromType(kTypeAngleRadParam1d, 0, kTypeParam1d, 0));
  surface.SetParam(turns);
  for (const bool seamCrossing : {false, true}) {
    // The solver gives angles within one turn, so the guess must bring back the right one: for u =
    // 8.5 it finds 2.22, and from 8.1 or 8.9 the answer has to be 8.5 again. Leave to cross the
    // seam makes no difference, since the turns run into each other.
    for (double u = 1.5; u < 25; u += 0.7) {
      for (const double beside : {-0.4, 0.4}) {
        SCOPED_TRACE(testing::Message() << u << " from " << u + beside << ", " << seamCrossing);
        QvgVector3d point;
        surface.EvaluatePoint({u, 0.5}, point);
        bool found = false;
        QvgProjPtOnSurf result;
        EXPECT_EQ(kStatusOk,
                  surface.ProjectPointWithGuess(surface.GetDomain(), point, {u + beside, 0}, 1e-6,
                                                /*withinTolOnly=*/true, /*onExtension=*/false,
                                                found, result, seamCrossing));
        ASSERT_TRUE(found);
        EXPECT_NEAR(u, result.uv.x, 1e-9);
      }
    }
  }
}

TEST(QvgSurface, KnowsWhatClosesAndWhatHasNoEnds) {
  Cylinder whole, half;
  half.Trim({{0, 0}, {kPi, 1}});
  QvPtr<QvgPlane> plane;
  ASSERT_EQ(kStatusOk, QvgPlane::Create(QvgAxis2Placement(), QvOut(plane)));
  for (bool swapped : {false, true}) {
    if (swapped) whole.SwapUV();
    // The argument asks about u when true. After the exchange the closed direction is v, so the
    // answers change places.
    EXPECT_TRUE(whole.IsClosed(!swapped));
    EXPECT_TRUE(whole.IsPeriodic(!swapped));
    EXPECT_FALSE(whole.IsClosed(swapped));
    EXPECT_FALSE(whole.IsPeriodic(swapped));
  }
  EXPECT_FALSE(half.IsClosed(true));
  EXPECT_FALSE(half.IsPeriodic(true));
  EXPECT_FALSE(whole.IsInfinite());
  EXPECT_TRUE(plane->IsInfinite());
  // One very long side is enough for a plane to count as infinite, even though its bounds are
  // finite. The spline below is longer still and does not count as infinite.
  plane->Trim({{-5, -5}, {12345, 5}});
  EXPECT_TRUE(plane->IsInfinite());
  plane->Trim({{-5, -5}, {5, 5}});
  EXPECT_FALSE(plane->IsInfinite());
  QvPtr<QvgBSplineSurface> spline;
  ASSERT_EQ(kStatusOk, QvgBSplineSurface::CreateExtrudeSurface(
                           EvenSpline({{0, 0, 0}, {1, 0, 0}}, 1), {0, 0, 1}, {-20000, 12344},
                           QvOut(spline)));
  EXPECT_FALSE(spline->IsInfinite());
}

TEST(QvgSurface, GrowsToAWholeTurnAtMost) {
  const struct {
    const char* what;
    QvgDomain wanted;
    enum_QvStatus status;
    double min, max;
  } cases[] = {
      {"inside", {{1, 0}, {2, 1}}, kStatusOk, 1, 3},
      {"beside", {{2, 0}, {5, 1}}, kStatusOk, 1, 5},
      {"more than a turn with the old range", {{6, 0}, {8, 1}}, kStatusOk, 7 - kPi, 7 + kPi},
      {"more than a turn", {{0, 0}, {7, 1}}, kStatusSevere, 1, 3},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Cylinder surface;
    surface.Trim({{1, 0}, {3, 1}});
    EXPECT_EQ(c.status, surface.ExtendTo(c.wanted));
    EXPECT_NEAR(c.min, surface.GetDomain().Min().x, 1e-12);
    EXPECT_NEAR(c.max, surface.GetDomain().Max().x, 1e-12);
  }
}

TEST(QvgSurface, TakesUpACommonScale) {
  const QvgVector3d twice(2, 2, 2), uneven(1, 2, 2);
  Cylinder surface;
  surface.Trim({{0, -1}, {1, 3}});
  surface.SetTransform(QvgTransform(QvgAxis2Placement(), &uneven));
  QvPtr<QvgSurface> unscaled;
  bool changed = false;
  double u = 0, v = 0;
  // Factors of 1 and 2 across the axis would make the cylinder elliptic, which a radius can't take
  // up. Nothing may be handed out then.
  EXPECT_EQ(kStatusSevere, surface.CreateUnscaledCanonique(QvOut(unscaled), changed, u, v));
  EXPECT_EQ(nullptr, unscaled);

  surface.SetTransform(QvgTransform(QvgAxis2Placement(), &twice));
  ASSERT_EQ(kStatusOk, surface.CreateUnscaledCanonique(QvOut(unscaled), changed, u, v));
  ASSERT_TRUE(unscaled);
  EXPECT_TRUE(changed);
  EXPECT_EQ(1, u);
  EXPECT_EQ(2, v);
  // The transform was nothing but the scale, so none is left once the radius and the heights have
  // taken it up.
  EXPECT_FALSE(unscaled->HaveTransform());
  EXPECT_EQ(QvgVector2d(1, 6), unscaled->GetDomain().Max());
  QvgVector3d old, same;
  surface.EvaluatePoint({0.5, 2}, old);
  // Height 2 at a scale of 2 is height 4 without it; the angle stays the same.
  unscaled->EvaluatePoint({0.5, 4}, same);
  EXPECT_LT(Apart(old, same), 1e-12);

  // Endless downwards, and mirrored: then endless upwards.
  const QvgVector3d mirrored(-2, -2, -2);
  Cylinder shaft({-QvgMath::Infinite(), 3});
  shaft.SetTransform(QvgTransform(QvgAxis2Placement(), &mirrored));
  ASSERT_EQ(kStatusOk, shaft.CreateUnscaledCanonique(QvOut(unscaled), changed, u, v));
  ASSERT_TRUE(unscaled);
  EXPECT_EQ(-6, unscaled->GetDomain().Min().y);
  // The upper end 3 becomes -6 and is now the lower one. The endless end must remain exactly the
  // value for infinity, not a multiple of it.
  EXPECT_EQ(QvgMath::Infinite(), unscaled->GetDomain().Max().y);
}

TEST(QvgSurface, BadInputGetsAStatus) {
  const QvgVector3d flat(0, 0, 0), nowhere(std::nan(""), 0, 0);
  Cylinder surface;
  QvTStructArray<QvgProjPtOnSurf> results;
  QvgProjPtOnSurf result;
  QvgVector3d normal;
  QvgBoundingBox box;
  // Starts as true so that the check below proves a failed call resets it.
  bool found = true;
  EXPECT_EQ(kStatusSevere, surface.ProjectPoint(nowhere, true, nullptr, 1e-6, false, results));
  EXPECT_EQ(kStatusSevere, surface.ProjectPointWithGuess(surface.GetDomain(), nowhere, {0, 0}, 1e-6,
                                                         false, false, found, result, false));
  EXPECT_FALSE(found);
  for (const QvgDomain& domain :
       {QvgDomain(), QvgDomain({0, 0}, {-1, 1}), QvgDomain({0, 0}, {1e300, 1})}) {
    EXPECT_EQ(kStatusInvalidInput, surface.GetAABox(domain, box));
    EXPECT_EQ(kStatusInvalidInput,
              surface.ProjectPointWithGuess(domain, {1, 1, 1}, {0, 0}, 1e-6, false, false, found,
                                            result, false));
  }
  // A scale of zero presses the surface into a point: there is no way back into the simple frame,
  // and no normal.
  surface.SetTransform(QvgTransform(QvgAxis2Placement(), &flat));
  EXPECT_EQ(kStatusSevere, surface.ProjectPoint({1, 1, 1}, true, nullptr, 1e-6, false, results));
  EXPECT_EQ(kStatusSevere, surface.EvaluateNormal({0, 0}, 1e-6, false, normal));

  // Overrides nothing, so it shows that the base class answers with a status where a kind has not
  // supplied its evaluation.
  class Bare : public QvgSurface {
  } bare;
  EXPECT_EQ(kStatusUndefinedFunction, bare.EvaluatePoint({0, 0}, normal));
}

TEST(QvgSurface, IsoCurvesRunWithTheOtherParameter) {
  Random random;
  // Bits 0 to 2 choose the mix, bit 3 the mirroring and bit 4 a whole turn or a part, so the 64
  // rounds try each combination twice, with new random values.
  for (int round = 0; round < 64; ++round) {
    SCOPED_TRACE(round);
    const double s = random(0.1, 5), start = random(-7, 7);
    const QvgVector3d scale(s, s, round & 8 ? s : -s);
    Cylinder surface;
    surface.SetTransform(QvgTransform(random.Placement(), &scale));
    surface.Trim({{start, -2}, {start + (round & 16 ? 2 * kPi : 4), 3}});
    Mix(surface, round % 8);
    const QvgDomain domain = surface.GetDomain();
    for (bool isU : {false, true}) {
      const QvgVector2d fixed = AnyIn(domain, random);
      QvPtr<QvgCurve> iso;
      ASSERT_EQ(kStatusOk, surface.CreateIso(isU ? fixed.x : fixed.y, 1e-9, isU, QvOut(iso)));
      // A curve of fixed u runs along v, and the other way round, so its interval must be the
      // range of the direction that is not fixed.
      const QvgInterval range = domain.Range(isU ? 1 : 0);
      EXPECT_NEAR(range.Min(), iso->GetInterval().Min(), 1e-12);
      EXPECT_NEAR(range.Max(), iso->GetInterval().Max(), 1e-12);
      for (int i = 0; i <= 10; ++i) {
        const double t = range.ParameterAt(i / 10.0);
        QvgVector3d onCurve, onSurface;
        ASSERT_EQ(kStatusOk, iso->EvaluatePoint(t, 1e-9, false, onCurve));
        // The same t goes into both. Thus the curve must match in direction and speed, not just in
        // shape, also after reversing, exchanging and mirroring.
        surface.EvaluatePoint(isU ? QvgVector2d(fixed.x, t) : QvgVector2d(t, fixed.y), onSurface);
        EXPECT_LT(Apart(onCurve, onSurface), 1e-9) << isU << ' ' << t;
      }
    }
  }
}

TEST(QvgSharedSurfaces, ASurfaceIsCopiedOnlyWhenSomebodyElseHoldsIt) {
  // `a` and `b` share one surface and both go into the list. `c` shares its surface with `other`,
  // which stays outside, so a change through `c` would show there.
  QvCstPtr<QvgSurface> a = new Cylinder, b = a, c = new Cylinder, other = c;
  const QvgSurface *first = a, *second = c;
  QvSArray<QvCstPtr<QvgSurface>*> pointers;
  for (QvCstPtr<QvgSurface>* pointer : {&c, &a, &b}) pointers.Add(pointer);

  QvSArray<QvgSurface*> mutables;
  QvSArray<const QvgSurface*> sources;
  ASSERT_EQ(kStatusOk,
            MakeArrayOfQvCstPtrMutableForACommunTransformation(pointers, mutables, &sources));
  // One entry per distinct surface, in the order of first appearance: that of `c`, then the one of
  // `a` and `b`.
  ASSERT_EQ(2u, mutables.GetSize());
  EXPECT_EQ(second, sources[0]);
  EXPECT_EQ(first, sources[1]);
  EXPECT_EQ(first, a.Value()) << "held by these pointers alone";
  EXPECT_EQ(a.Value(), b.Value());
  EXPECT_EQ(mutables[0], c.Value());
  // `c` now points to a copy, while `other` keeps the original unchanged.
  EXPECT_NE(second, c.Value());
  EXPECT_EQ(second, other.Value());

  // Sources and replacements belong together by index, so lists of different lengths must be
  // refused.
  sources.RemoveAt(0);
  EXPECT_EQ(kStatusInvalidInput, SubstitutePointersInQvCstPtrArray(pointers, sources, mutables));
}
