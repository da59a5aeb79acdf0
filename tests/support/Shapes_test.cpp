// What every curve and every surface promises, whatever its kind.  Each promise is tried on the
// shape as it is made, moved, mirrored, reversed, and on a trimmed piece with other parameters.
#include "tests/support/Shapes.h"

#include <gtest/gtest.h>

#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/solvers/QvgProjectPointManager.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"

namespace {

// Runs one set of property checks over rows of curve and surface kinds, leaving out what a row's
// flags do not promise. Small overloads give curves and surfaces the same call names, so that
// templated checks serve both. ForEachVariant builds a fresh shape, applies one change and hands
// it to the check, with an allowed error scaled to its size. Points are compared as lists taken at
// seeded shares of a range, so two lists pair up by index only if both were made with the same
// count.
constexpr double kTol = 1e-9;  // handed to what asks for one
constexpr EQvgExtendType kStraightOn = kExtendStraight;

// --- What curves and surfaces say differently ----------------------------------------------------

QvgInterval RangeOf(const QvgCurve& curve) { return curve.GetInterval(); }
QvgDomain RangeOf(const QvgSurface& surface) { return surface.GetDomain(); }

// Takes shares of the range, not parameters. Shares below 0 or above 1 reach past its ends, which
// the extending and seam checks use.
QvgInterval PartOf(const QvgInterval& range, double from, double to) {
  return {range.ParameterAt(from), range.ParameterAt(to)};
}
// Mirrors the shares for v, so that u and v get different parts and a mix-up of the two shows.
// Shares 0.2 to 0.7 give u from 0.2 to 0.7 but v from 0.3 to 0.8; shares 0.2 to 1.1 go past the
// upper end of u and the lower end of v.
QvgDomain PartOf(const QvgDomain& range, double from, double to) {
  return {range.PointAt(from, 1 - to), range.PointAt(to, 1 - from)};
}

// From where the nearest point is asked for, as a share of the shape's size.  A foot beyond the
// edges of a surface only moves to the edge, so there the point stays above the surface.
QvgVector3d Aside(const QvgCurve&, double, Random& random) { return random.Vector(-1, 1); }
// The caller multiplies this by the shape's size, so the point stands off by one hundredth of that
// size along the normal.
QvgVector3d Aside(const QvgSurface& surface, const QvgVector2d& uv, Random&) {
  QvgVector3d normal;
  surface.EvaluateNormal(uv, kTol, /*onExtension=*/false, normal);
  return normal * 0.01;
}

enum_QvStatus Reverse(QvgCurve& curve) { return curve.Reverse(); }
// With true the surface runs backwards in u and keeps v; false would turn v instead.
enum_QvStatus Reverse(QvgSurface& surface) { return surface.Reverse(/*analyticU=*/true); }
enum_QvStatus Stretch(QvgCurve& curve) { return curve.Reparametrize({-1, 4}); }
// Gives u the range -1 to 4 and v the range 2 to 3. The unequal lengths let an exchange of the two
// show.
enum_QvStatus Stretch(QvgSurface& surface) {
  return surface.Reparameterize(QvgDomain({-1, 2}, {4, 3}));
}

// Whether a parameter runs round the shape, so that this may begin anywhere.
bool IsWholeTurn(const QvgParam1d& param) {
  // A parameter without a period makes GetPeriod fail and counts as no whole turn. One that has a
  // period but is trimmed to less than it does not count either, since its ends no longer meet.
  double period = 0;
  return !QvFailed(param.GetPeriod(period)) && QvgMath::IsEqual(period, param.GetLength());
}
// Shifts only a parameter that closes on itself; any other keeps its full interval, as shares
// above 1 would leave it. On a whole turn from 0 to 360, shares 0.3 to 1.3 give 108 to 468.
QvgInterval TurnedRange(const QvgParam1d& param, double from, double to) {
  return IsWholeTurn(param) ? PartOf(param.GetInterval(), from, to) : param.GetInterval();
}
bool RunsRound(const QvgCurve& curve) { return IsWholeTurn(*curve.GetParam()); }
// One closed direction is enough, so a surface that is closed in u and open in v also gets the
// seam variants.
bool RunsRound(const QvgSurface& surface) {
  return IsWholeTurn(*surface.GetParam()->GetUParam(false)) ||
         IsWholeTurn(*surface.GetParam()->GetVParam(false));
}
enum_QvStatus BeginAt(QvgCurve& curve, double from, double to) {
  return curve.Trim(TurnedRange(*curve.GetParam(), from, to));
}
// Each direction is decided by itself: a closed one is shifted, an open one is trimmed to the
// interval it already has.
enum_QvStatus BeginAt(QvgSurface& surface, double from, double to) {
  const QvgInterval u = TurnedRange(*surface.GetParam()->GetUParam(false), from, to);
  const QvgInterval v = TurnedRange(*surface.GetParam()->GetVParam(false), from, to);
  return surface.Trim({{u.Min(), v.Min()}, {u.Max(), v.Max()}});
}

// The two MakeQvNurb calls take the deviation and the result in different order, which these
// overloads hide from the template. The result comes back as a raw pointer that the caller must
// take over.
enum_QvStatus Convert(const QvgCurve& curve, const QvgApproxParameters& settings, double& deviation,
                      QvgBSplineCurve*& out) {
  return curve.MakeQvNurb(nullptr, settings, deviation, out);
}
enum_QvStatus Convert(const QvgSurface& surface, const QvgApproxParameters& settings,
                      double& deviation, QvgBSplineSurface*& out) {
  return surface.MakeQvNurb(nullptr, settings, out, &deviation);
}

// --- The same for both ---------------------------------------------------------------------------

// The ends, and the same uneven shares of every range between them.
std::vector<double> ParametersOf(const QvgInterval& range, int count = 23) {
  // The fixed seed makes the shares repeat on each call. Parameter i of one range and parameter i
  // of another are thus the same share of each, which is what lets stretched, reversed and
  // converted shapes be compared point by point. A longer list begins with the same values as a
  // shorter one.
  Random random(7);
  std::vector<double> parameters = {range.Min(), range.Max()};
  while (static_cast<int>(parameters.size()) < count) {
    parameters.push_back(range.ParameterAt(random(0.001, 0.999)));
  }
  return parameters;
}
std::vector<QvgVector2d> ParametersOf(const QvgDomain& range, int count = 23) {
  Random random(7);
  // Sized before the call because GetCorners writes the four corners straight into it.
  std::vector<QvgVector2d> parameters(4);
  range.GetCorners(parameters.data());
  while (static_cast<int>(parameters.size()) < count) {
    // Drawn in a statement of its own, since C++ leaves open the order in which the arguments of
    // one call are evaluated. With both draws inside PointAt, u and v could change places between
    // compilers.
    const double s = random(0.001, 0.999);
    parameters.push_back(range.PointAt(s, random(0.001, 0.999)));
  }
  return parameters;
}

// Takes 100 points unless told otherwise, while ParametersOf gives 23. Code that pairs these
// points with parameters has to ask ParametersOf for the same count.
template <class Shape, class Range>
std::vector<QvgVector3d> PointsOf(const Shape& shape, const Range& range, int count = 100) {
  std::vector<QvgVector3d> points;
  for (const auto& parameter : ParametersOf(range, count)) {
    points.push_back(PointOf(shape, parameter));
  }
  return points;
}
template <class Shape>
std::vector<QvgVector3d> PointsOf(const Shape& shape) {
  return PointsOf(shape, RangeOf(shape));
}

// How far the shape reaches.
template <class Shape>
double SizeOf(const Shape& shape) {
  // Measures from the first sampled point only, which costs one pass instead of comparing all
  // pairs. The result is at least half the greatest distance between any two samples, enough for
  // scaling tolerances.
  const std::vector<QvgVector3d> points = PointsOf(shape);
  double size = 0;
  for (const QvgVector3d& point : points) size = std::max(size, point.Distance(points[0]));
  return size;
}

// The sizes are asserted first because the loop reads both lists by one index. A failed assertion
// leaves only this helper, so the calling check goes on. The comparison is strict: a tolerance of
// 0 would reject even equal points.
void ExpectSame(const std::vector<QvgVector3d>& expected, const std::vector<QvgVector3d>& points,
                double tolerance, const char* what) {
  ASSERT_EQ(expected.size(), points.size());
  for (std::size_t i = 0; i < points.size(); ++i) {
    EXPECT_LT(expected[i].Distance(points[i]), tolerance) << what << ", point " << i;
  }
}

struct Move {
  const char* what;
  QvgAxis2Placement place;
  QvgVector3d scale;

  // Works out independently what Transform should do to a point: the factors first, then the
  // placement. With factors 1, 1, -1 the point (1, 2, 3) becomes (1, 2, -3) and only then is
  // placed. The other order would mirror about a different plane.
  QvgVector3d operator()(const QvgVector3d& p) const {
    QvgVector3d moved;
    place.TransformPoint(scale.Scale(p), moved);
    return moved;
  }
};

// One move has equal factors, the other a single negative one, which turns a right-handed shape
// into a left-handed one.
std::vector<Move> Moves() {
  Random random;
  return {{"moved", random.Placement(), {2, 2, 2}}, {"mirrored", random.Placement(), {1, 1, -1}}};
}

// Calls `check` with the shape as made and with what becomes of it, each a new one; and with the
// distance that its points may be off.  Passes over kinds without the promise.
template <class Shape, class Check>
void ForEachVariant(const ShapeKind<Shape>& kind, unsigned promise, Check check) {
  // A row without the flag returns here and its test passes with nothing checked.
  if (!(kind.promises & promise)) return;
  const auto run = [&](const char* what, auto change) {
    // Each variant starts from a new shape, so a check may change what it gets without touching
    // the next one. The assertions leave only this lambda; when one variant cannot be made, the
    // others still run.
    SCOPED_TRACE(what);
    const QvPtr<Shape> shape = kind.make();
    ASSERT_TRUE(shape);
    ASSERT_EQ(kStatusOk, change(*shape));
    // The size is taken after the change, so a doubled shape is also allowed twice the error. A
    // kind tolerance of 1e-9 on a shape of size 50 gives 5e-8.
    check(*shape, kind.tolerance * SizeOf(*shape));
  };
  run("as made", [](Shape&) { return kStatusOk; });
  // Variants rest on promises of their own: a kind that has boxes but cannot be moved is checked
  // for boxes only in the variants it supports.
  if (kind.promises & kMoved) {
    for (const Move& move : Moves()) {
      run(move.what, [&](Shape& shape) { return shape.Transform(move.place, &move.scale); });
    }
  }
  if (kind.promises & kTrimmed) {
    run("reversed", [](Shape& shape) { return Reverse(shape); });
    run("a stretched piece", [](Shape& shape) {
      // EXPECT instead of ASSERT, because this lambda returns a status and ASSERT can only be used
      // where nothing is returned.
      EXPECT_EQ(kStatusOk, shape.Trim(PartOf(RangeOf(shape), 0.2, 0.7)));
      return Stretch(shape);
    });
    // Asks a throwaway shape, as made and untrimmed, whether it closes. A trimmed one would no
    // longer span its period and would answer no.
    if (!RunsRound(*QvPtr<Shape>(kind.make()))) return;
    run("begun elsewhere", [](Shape& shape) { return BeginAt(shape, 0.3, 1.3); });
    // Shares 0.7 to 1.2 keep half a turn with the old end, at share 1, inside it. The variant
    // before keeps the whole turn and only moves where it starts.
    run("cut over the seam", [](Shape& shape) { return BeginAt(shape, 0.7, 1.2); });
  }
}

template <class Shape>
void ExpectBoxesHoldEveryPoint(const ShapeKind<Shape>& kind) {
  ForEachVariant(kind, kBoxed, [](const Shape& shape, double near) {
    // The short inner part catches a box that is computed from wrong ends but happens to be right
    // for the whole range.
    for (const auto& part : {RangeOf(shape), PartOf(RangeOf(shape), 0.3, 0.45)}) {
      QvgBoundingBox box;
      QvgOrientedBox along;
      ASSERT_EQ(kStatusOk, shape.GetAABox(part, box));
      ASSERT_EQ(kStatusOk, shape.GetAOBox(part, along));
      QvgVector3d axes[3];
      QvgInterval ranges[3];
      along.Axis(axes[0], axes[1], axes[2]);
      along.Intervals(ranges[0], ranges[1], ranges[2]);
      for (const QvgVector3d& point : PointsOf(shape, part, 200)) {
        EXPECT_TRUE(box.IsPointIn(point, near, false));
        for (int i = 0; i < 3; ++i) {
          // The intervals are compared with the plain dot product of axis and point, so they must
          // be measured from the origin of space and not from the middle of the box.
          EXPECT_TRUE(ranges[i].Enlarge(near).IsPointIn(axes[i].dot(point), false));
        }
      }
      // A box without end holds every point too.
      EXPECT_LT(box.Diagonal().length(), 10 * SizeOf(shape));
    }
  });
}

template <class Shape>
void ExpectCopiesAreEqualAndChangeAlone(const ShapeKind<Shape>& kind) {
  ForEachVariant(kind, kCopied, [](const Shape& shape, double) {
    // These points are compared by == and without a tolerance, so a copy has to evaluate to equal
    // results and not merely to close ones.
    const std::vector<QvgVector3d> before = PointsOf(shape);
    Shape* copied = nullptr;
    ASSERT_EQ(kStatusOk, shape.Copy(copied));
    const QvPtr<Shape> copy = copied;
    EXPECT_EQ(shape.GetType(), copy->GetType());
    EXPECT_EQ(before, PointsOf(*copy));
    // Moves and reverses the copy only to see whether the original follows. Data still shared
    // between the two would show up in the last comparison.
    copy->Transform(QvgAxis2Placement({1, 2, 3}, {0, 1, 0}, {0, 0, 1}), nullptr);
    Reverse(*copy);
    EXPECT_EQ(before, PointsOf(shape));
  });
}

template <class Shape>
void ExpectMovesTakeEveryPoint(const ShapeKind<Shape>& kind) {
  ForEachVariant(kind, kMoved, [](Shape& shape, double near) {
    for (const Move& move : Moves()) {
      // Evaluated anew in each round, since the moves add up: the mirror is applied to the shape
      // that has already been moved and doubled.
      std::vector<QvgVector3d> expected = PointsOf(shape);
      for (QvgVector3d& point : expected) point = move(point);
      ASSERT_EQ(kStatusOk, shape.Transform(move.place, &move.scale));
      // `near` was fixed before the moves, and the first of them doubles the shape, hence the
      // factor of 10.
      ExpectSame(expected, PointsOf(shape), 10 * near, move.what);
    }
  });
}

// Spline comes first because it cannot be deduced from the argument and callers must name it;
// Shape is deduced.
template <class Spline, class Shape>
void ExpectBSplinesWithinTheirTolerance(const ShapeKind<Shape>& kind) {
  ForEachVariant(kind, kConverted, [](const Shape& shape, double near) {
    QvgApproxParameters settings;
    // Scaled to the shape: size 50 allows the spline to be off by 0.005.
    settings.Tolerance = 1e-4 * SizeOf(shape);
    // Starts below zero so that a conversion that never reports its deviation fails the check
    // below.
    double deviation = -1;
    Spline* made = nullptr;
    ASSERT_EQ(kStatusOk, Convert(shape, settings, deviation, made));
    const QvPtr<Spline> spline = made;
    EXPECT_TRUE(deviation >= 0 && deviation <= settings.Tolerance) << deviation;
    // Both sides are evaluated over the shape's own range. A spline that has the right form but
    // other parameters therefore fails.
    const auto range = RangeOf(shape);
    ExpectSame(PointsOf(shape, range, 300), PointsOf(*spline, range, 300),
               settings.Tolerance + near, "as a B-spline");
  });
}

template <class Shape>
void ExpectTrimmedPartsKeepTheirPoints(const ShapeKind<Shape>& kind) {
  ForEachVariant(kind, kTrimmed, [](Shape& shape, double near) {
    const auto part = PartOf(RangeOf(shape), 0.25, 0.6);
    // Must be taken before the trim, from the untrimmed shape, to have something to compare with.
    const std::vector<QvgVector3d> points = PointsOf(shape, part);
    ASSERT_EQ(kStatusOk, shape.Trim(part));
    // Inclusion both ways means the ranges are equal within tolerance. The first half alone would
    // also hold for a trim that did nothing, the second alone for one that cut too much.
    EXPECT_TRUE(RangeOf(shape).IncludesTol(part, false) && part.IncludesTol(RangeOf(shape), false));
    ExpectSame(points, PointsOf(shape, part), near, "trimmed");
  });
}

// A surface is asked for its parts only by trimming it.
std::vector<QvgInterval> PartsToSearch(const QvgCurve& curve) {
  const QvgInterval all = curve.GetInterval();
  // The last part ends where the curve ends, the middle one has both ends inside, so feet can be
  // cut off on either side.
  return {all, PartOf(all, 0.15, 0.4), PartOf(all, 0.5, 1)};
}
std::vector<QvgDomain> PartsToSearch(const QvgSurface& surface) { return {surface.GetDomain()}; }

// `known`, if given, is how far away the nearest point is said to be, give or take `near`.
QvgProjPtOnCrv NearestOn(const QvgCurve& curve, const QvgInterval& part, const QvgVector3d& point,
                         const double* known, double near) {
  // This returns a value, so it uses EXPECT and an early return. An empty result is reported and
  // gives a default one, since found[0] would not exist.
  QvTStructArray<QvgProjPtOnCrv> found;
  EXPECT_EQ(kStatusOk, curve.ProjectPoint(part, point, /*closestOnly=*/true, known, kTol,
                                          /*onExtension=*/false, found, known ? &near : nullptr));
  EXPECT_GT(found.GetSize(), 0u);
  if (found.GetSize() == 0) return {};
  EXPECT_TRUE(part.IncludesTol({found[0].parameter, found[0].parameter}, false));
  // Sets the point from the parameter that was found. The caller then compares the reported
  // distance with where that parameter really leads, and a distance that belongs to another
  // parameter is noticed.
  found[0].derivatives[0] = PointOf(curve, found[0].parameter);
  return found[0];
}
// The domain is unnamed because this search takes none and covers the whole surface; it is there
// so that the template can call both overloads alike.
QvgProjPtOnSurf NearestOn(const QvgSurface& surface, const QvgDomain&, const QvgVector3d& point,
                          const double* known, double near) {
  QvTStructArray<QvgProjPtOnSurf> found;
  EXPECT_EQ(kStatusOk, surface.ProjectPoint(point, /*nearestOnly=*/true, known, kTol,
                                            /*onExtension=*/false, found, known ? &near : nullptr));
  EXPECT_GT(found.GetSize(), 0u);
  if (found.GetSize() == 0) return {};
  found[0].derivatives[0] = PointOf(surface, found[0].uv);
  return found[0];
}

// How far away all feet lie, also beyond the ends; or those that are said to lie `known` away.
std::vector<double> DistancesOfFeet(const QvgCurve& curve, const QvgVector3d& point,
                                    const double* known, double near) {
  QvTStructArray<QvgProjPtOnCrv> feet;
  EXPECT_EQ(kStatusOk,
            curve.ProjectPoint(curve.GetInterval(), point, /*closestOnly=*/false, known, kTol,
                               /*onExtension=*/true, feet, known ? &near : nullptr));
  std::vector<double> distances;
  for (const auto& foot : feet) distances.push_back(foot.distance);
  return distances;
}
std::vector<double> DistancesOfFeet(const QvgSurface& surface, const QvgVector3d& point,
                                    const double* known, double near) {
  QvTStructArray<QvgProjPtOnSurf> feet;
  EXPECT_EQ(kStatusOk, surface.ProjectPoint(point, /*nearestOnly=*/false, known, kTol,
                                            /*onExtension=*/true, feet, known ? &near : nullptr));
  std::vector<double> distances;
  for (const auto& foot : feet) distances.push_back(foot.distance);
  return distances;
}

// Offset surfaces ask so for every point, whose foot need not be the nearest one.
template <class Shape>
void ExpectFeetAtKnownDistances(const Shape& shape, const QvgVector3d& point, double near) {
  for (const double known : DistancesOfFeet(shape, point, nullptr, 0)) {
    // Stays infinite if the second search returns nothing, so a foot that is lost once its
    // distance is known fails the check. A first search without feet leaves nothing to try.
    double miss = HUGE_VAL;
    for (const double distance : DistancesOfFeet(shape, point, &known, near)) {
      miss = std::min(miss, std::fabs(distance - known));
    }
    EXPECT_LT(miss, near) << "a foot " << known << " away";
  }
}

// No known point is nearer than what is found, which is told with its true distance; and it is
// found again when that distance is known, as it is for points of an offset.
template <class Shape>
void ExpectNearestPoints(const ShapeKind<Shape>& kind) {
  Random random;
  ForEachVariant(kind, kProjected, [&](const Shape& shape, double near) {
    const std::vector<QvgVector3d> points = PointsOf(shape);
    // Has the same count as `points`, so that parameters[i] is where points[i] lies; the surface
    // version of Aside needs it for the normal there.
    const auto parameters = ParametersOf(RangeOf(shape), static_cast<int>(points.size()));
    // With size 50 and a kind tolerance of 1e-9 this is 5e-6 + 5e-8, or 5.05e-6.
    const double size = SizeOf(shape), tolerance = 1e-7 * size + near;
    const auto parts = PartsToSearch(shape);
    for (const auto& part : parts) {
      const std::vector<QvgVector3d> onPart = PointsOf(shape, part);
      for (int i = 0; i < 40; ++i) {
        SCOPED_TRACE(testing::Message() << "point " << i << ", part " << &part - parts.data());
        const QvgVector3d point =
            points[i] + (i % 2 ? Aside(shape, parameters[i], random) * size : QvgVector3d());
        double nearest = HUGE_VAL;
        for (const QvgVector3d& p : onPart) nearest = std::min(nearest, p.Distance(point));
        const auto found = NearestOn(shape, part, point, nullptr, 0);
        // The samples give only an upper bound: the true foot may lie between two of them and be
        // nearer. Hence the check is one-sided.
        EXPECT_LT(found.distance, nearest + tolerance);
        EXPECT_NEAR(found.distance, found.Point().Distance(point), tolerance);
        // When the point is itself one of the samples the distance is given as exactly 0, not as
        // the small remainder that the first search may have left.
        const double known = nearest == 0 ? 0 : found.distance;
        const auto again = NearestOn(shape, part, point, &known, tolerance);
        EXPECT_NEAR(found.distance, again.distance, tolerance);
        // Only for the first part, which is the whole shape: the search for all feet does not
        // depend on the part, and repeating it would check nothing new.
        if (&part == parts.data()) ExpectFeetAtKnownDistances(shape, point, tolerance);
      }
    }
  });
}

// A derivative against the differences of the one below it.  `lower(d)` gives that at a distance d.
template <class Function>
void ExpectDerivative(const QvgVector3d& derivative, Function lower, double step, double size,
                      const char* what) {
  const QvgVector3d difference =
      ((lower(step) - lower(-step)) * 8 - (lower(2 * step) - lower(-2 * step))) / (12 * step);
  // `size` has the unit of the derivative and keeps the limit above zero where the derivative
  // vanishes, as on straight pieces.
  EXPECT_LT(derivative.Distance(difference), 1e-5 * (size + derivative.length())) << what;
}

template <class Shape>
std::string NameOf(const testing::TestParamInfo<ShapeKind<Shape>>& info) {
  return info.param.name;
}

// Searches on splines are kept for the next point, as in imports.
struct Searches {
  // As a base of the fixtures this is set up and torn down once per test, because GoogleTest makes
  // a new fixture object for each. Kept searches thus outlive a variant but not a test.
  Searches() { QvgProjectPointManager_Init(); }
  ~Searches() { QvgProjectPointManager_Destroy(); }
};
class CurvePromises : public testing::TestWithParam<CurveKind>, Searches {};
class SurfacePromises : public testing::TestWithParam<SurfaceKind>, Searches {};
INSTANTIATE_TEST_SUITE_P(Every, CurvePromises, testing::ValuesIn(EveryCurve()), NameOf<QvgCurve>);
INSTANTIATE_TEST_SUITE_P(Every, SurfacePromises, testing::ValuesIn(EverySurface()),
                         NameOf<QvgSurface>);

}  // namespace

// --- Curves --------------------------------------------------------------------------------------

TEST_P(CurvePromises, DerivativesAgreeWithDifferences) {
  ForEachVariant(GetParam(), kEvaluated, [](const QvgCurve& curve, double near) {
    // The step is a share of the range, so that short and long parameter ranges are differenced
    // equally finely.
    const double length = curve.GetInterval().Length(), step = 1e-4 * length;
    double size = SizeOf(curve);
    for (double t : ParametersOf(curve.GetInterval())) {
      const auto at = [&](double d, int order) {
        QvgVector3d all[3];
        EXPECT_EQ(kStatusOk, curve.Evaluate(t + d, 2, kTol, /*onExtension=*/false, all));
        return all[order];
      };
      EXPECT_LE(PointOf(curve, t).Distance(at(0, 0)), near) << "at " << t;
      // Shrinks the range by three steps at each end, as the differences reach two. The inner
      // parameters stay at least ten steps away from the ends, so only the two ends are passed
      // over, after their point has been checked.
      if (!curve.GetInterval().Enlarge(-3 * step).IsPointIn(t, true)) continue;
      SCOPED_TRACE(t);
      ExpectDerivative(
          at(0, 1), [&](double d) { return at(d, 0); }, step, size / length, "first");
      // The second derivative is held against differences of the first, which the call above has
      // just checked. Its scale is divided by the length twice, to match its unit.
      ExpectDerivative(
          at(0, 2), [&](double d) { return at(d, 1); }, step, size / (length * length), "second");
    }
  });
}

TEST_P(CurvePromises, BoxesHoldEveryPoint) { ExpectBoxesHoldEveryPoint(GetParam()); }
TEST_P(CurvePromises, CopiesAreEqual) { ExpectCopiesAreEqualAndChangeAlone(GetParam()); }
TEST_P(CurvePromises, MovesTakeEveryPoint) { ExpectMovesTakeEveryPoint(GetParam()); }
TEST_P(CurvePromises, TrimmedPartsKeepTheirPoints) {
  ExpectTrimmedPartsKeepTheirPoints(GetParam());
}
TEST_P(CurvePromises, BSplinesLieWithinTheirTolerance) {
  ExpectBSplinesWithinTheirTolerance<QvgBSplineCurve>(GetParam());
}

TEST_P(CurvePromises, NearestPointsAreFound) { ExpectNearestPoints(GetParam()); }

TEST_P(CurvePromises, PointsAreFoundFromAGuess) {
  ForEachVariant(GetParam(), kGuessed, [](const QvgCurve& curve, double near) {
    const QvgInterval all = curve.GetInterval();
    for (double t : ParametersOf(all)) {
      SCOPED_TRACE(t);
      bool found = false;
      QvgProjPtOnCrv result;
      const QvgVector3d point = PointOf(curve, t);
      // The guess lies one hundredth of the range further on and is held inside it. On 0 to 10 the
      // point at 4 is sought from 4.1, and the one at 10 from 10 itself.
      ASSERT_EQ(kStatusOk, curve.ProjectPointWithGuess(
                               all, point, all.ClosestPoint(t + 0.01 * all.Length()),
                               /*closestOnly=*/true, kTol, /*onExtension=*/false, found, result));
      ASSERT_TRUE(found);
      // Compares points and not parameters, since a closed curve has the same point at both ends.
      EXPECT_LT(PointOf(curve, result.parameter).Distance(point), 1e-7 * SizeOf(curve) + near);
    }
  });
}

TEST_P(CurvePromises, ReversedAndStretchedOnesKeepTheirPoints) {
  ForEachVariant(GetParam(), kTrimmed, [](QvgCurve& curve, double near) {
    const QvgInterval all = curve.GetInterval();
    const std::vector<QvgVector3d> points = PointsOf(curve);
    std::vector<QvgVector3d> backwards;
    ASSERT_EQ(kStatusOk, curve.Reverse());
    for (double t : ParametersOf(all, 100)) {
      // Reversing keeps the range and mirrors the parameter within it: on 2 to 5, the point once
      // at 3 is now at 4. The count of 100 matches that of PointsOf above.
      backwards.push_back(PointOf(curve, all.Min() + all.Max() - t));
    }
    ExpectSame(points, backwards, near, "reversed");
    // Turned back before stretching, as the last comparison expects the first direction.
    ASSERT_EQ(kStatusOk, curve.Reverse());
    ExpectSame(points, PointsOf(curve), near, "reversed twice");
    ASSERT_EQ(kStatusOk, curve.Reparametrize({10, 12}));
    ExpectSame(points, PointsOf(curve, QvgInterval(10, 12)), near, "stretched");
  });
}

// --- Surfaces ------------------------------------------------------------------------------------

TEST_P(SurfacePromises, DerivativesAgreeWithDifferences) {
  ForEachVariant(GetParam(), kEvaluated, [](const QvgSurface& surface, double near) {
    const QvgVector2d extent = surface.GetDomain().Diagonal();
    const QvgVector2d step = extent * 1e-4;
    for (const QvgVector2d& uv : ParametersOf(surface.GetDomain())) {
      SCOPED_TRACE(testing::Message() << "at " << uv.x << ", " << uv.y);
      const auto at = [&](const QvgVector2d& d, int i, int j) {
        QvgVector3d all[QvgDerivatives::Count(2, 2)];
        EXPECT_EQ(kStatusOk, surface.Evaluate(uv + d, 2, kTol, /*onExtension=*/false, all));
        return all[QvgDerivatives::Index(i, j, 2)];
      };
      EXPECT_LE(PointOf(surface, uv).Distance(at({}, 0, 0)), near);
      const QvgVector2d inner = step * 3;
      // As for curves, the differences need room. Only the corners fall out here, because the
      // other parameters keep at least ten steps from each edge.
      if (!QvgDomain(surface.GetDomain().Min() + inner, surface.GetDomain().Max() - inner)
               .IsPointIn(uv, true)) {
        continue;
      }
      // The expected magnitude of the derivative taken i times by u and j times by v, used to
      // scale the allowed error.
      const auto sizeOf = [&](int i, int j) {
        return SizeOf(surface) / std::pow(extent.x, i) / std::pow(extent.y, j);
      };
      // Starts from the point, the u derivative and the v derivative and goes one order up in both
      // directions. This covers all first and second derivatives; the mixed one is reached twice,
      // once from each side.
      for (const auto& [i, j] : {std::pair(0, 0), std::pair(1, 0), std::pair(0, 1)}) {
        // Plain copies, because C++17 does not let a lambda capture structured bindings.
        const int byU = i, byV = j;
        ExpectDerivative(
            at({}, i + 1, j),
            [&](double d) {
              return at({d, 0}, byU, byV);
            },
            step.x, sizeOf(i + 1, j), "along u");
        ExpectDerivative(
            at({}, i, j + 1),
            [&](double d) {
              return at({0, d}, byU, byV);
            },
            step.y, sizeOf(i, j + 1), "along v");
      }
      QvgVector3d normal;
      const QvgVector3d cross = at({}, 1, 0) * at({}, 0, 1);
      // The limit is relative, in the unit of a product of both first derivatives. Where one of
      // them vanishes, the cross product has no usable direction to compare with.
      if (cross.length() < 1e-6 * sizeOf(1, 1) * SizeOf(surface)) continue;  // near a pole
      ASSERT_EQ(kStatusOk, surface.EvaluateNormal(uv, kTol, /*onExtension=*/false, normal));
      // The sign counts too: the normal has to point along u cross v, also after mirroring and
      // reversing.
      EXPECT_LT(normal.Distance(cross / cross.length()), 1e-6);
    }
  });
}

TEST_P(SurfacePromises, BoxesHoldEveryPoint) { ExpectBoxesHoldEveryPoint(GetParam()); }
TEST_P(SurfacePromises, CopiesAreEqual) { ExpectCopiesAreEqualAndChangeAlone(GetParam()); }
TEST_P(SurfacePromises, MovesTakeEveryPoint) { ExpectMovesTakeEveryPoint(GetParam()); }
TEST_P(SurfacePromises, TrimmedPartsKeepTheirPoints) {
  ExpectTrimmedPartsKeepTheirPoints(GetParam());
}
TEST_P(SurfacePromises, BSplinesLieWithinTheirTolerance) {
  ExpectBSplinesWithinTheirTolerance<QvgBSplineSurface>(GetParam());
}

TEST_P(SurfacePromises, NearestPointsAreFound) { ExpectNearestPoints(GetParam()); }

TEST_P(SurfacePromises, PointsAreFoundFromAGuess) {
  ForEachVariant(GetParam(), kGuessed, [](const QvgSurface& surface, double near) {
    const QvgDomain all = surface.GetDomain();
    std::vector<QvgVector2d> parameters = ParametersOf(all);
    // One hundredth more would be 1.005, so the guess is held at the upper end itself while the
    // point lies just below it.
    parameters.push_back(all.PointAt(0.995, 0.995));  // from the upper ends, which may be seams
    for (const QvgVector2d& uv : parameters) {
      SCOPED_TRACE(testing::Message() << "at " << uv.x << ", " << uv.y);
      const QvgVector2d aside = uv + all.Diagonal() * 0.01;
      // Each coordinate is held inside its own range, so at an upper edge only that coordinate of
      // the guess stays put.
      const QvgVector2d guess(all.Range(0).ClosestPoint(aside.x),
                              all.Range(1).ClosestPoint(aside.y));
      bool found = false;
      QvgProjPtOnSurf result;
      const QvgVector3d point = PointOf(surface, uv);
      ASSERT_EQ(kStatusOk, surface.ProjectPointWithGuess(
                               all, point, guess, kTol, /*withinTolOnly=*/false,
                               /*onExtension=*/false, found, result, /*seamCrossing=*/false));
      ASSERT_TRUE(found);
      EXPECT_LT(PointOf(surface, result.uv).Distance(point), 1e-7 * SizeOf(surface) + near);
      // On the guess's side of a seam.
      for (const int axis : {0, 1}) {
        // On a closed surface both ends of a range give the same point, so the distance above
        // cannot tell them apart. With a guess at the upper end, an answer at the lower end is a
        // whole range away and fails here.
        EXPECT_LT(std::fabs(result.uv[axis] - guess[axis]), 0.5 * all.Range(axis).Length());
      }
    }
  });
}

TEST_P(SurfacePromises, ReversedExchangedAndStretchedOnesKeepTheirPoints) {
  ForEachVariant(GetParam(), kTrimmed, [](QvgSurface& surface, double near) {
    const QvgDomain all = surface.GetDomain();
    const std::vector<QvgVector3d> points = PointsOf(surface);
    // Evaluates the changed surface at the place where each old parameter should now be found. The
    // order and count are those of PointsOf, so the results line up with `points`.
    const auto pointsAt = [&](auto where) {
      std::vector<QvgVector3d> found;
      for (const QvgVector2d& uv : ParametersOf(all, 100)) {
        found.push_back(PointOf(surface, where(uv)));
      }
      return found;
    };
    for (const bool analyticU : {true, false}) {
      ASSERT_EQ(kStatusOk, surface.Reverse(analyticU));
      const QvgVector2d sum = all.Min() + all.Max();
      ExpectSame(points, pointsAt([&](const QvgVector2d& uv) {
                   // Only the reversed direction is mirrored. If u runs from 0 to 4, the point
                   // once at u = 1 is now at u = 3, with v unchanged.
                   return analyticU ? QvgVector2d(sum.x - uv.x, uv.y)
                                    : QvgVector2d(uv.x, sum.y - uv.y);
                 }),
                 near, "reversed");
      ASSERT_EQ(kStatusOk, surface.Reverse(analyticU));
      ExpectSame(points, PointsOf(surface), near, "reversed twice");
    }
    ASSERT_EQ(kStatusOk, surface.SwapUV());
    ExpectSame(points, pointsAt([](const QvgVector2d& uv) { return QvgVector2d(uv.y, uv.x); }),
               near, "with u and v exchanged");
    // Exchanged back first, since `other` gives u the range 10 to 12 and v the range 5 to 9, to be
    // compared in the old order.
    ASSERT_EQ(kStatusOk, surface.SwapUV());
    const QvgDomain other({10, 5}, {12, 9});
    ASSERT_EQ(kStatusOk, surface.Reparameterize(other));
    ExpectSame(points, PointsOf(surface, other), near, "stretched");
  });
}

// The points of the surface, and of the curves and surfaces that it is made of.
static std::vector<QvgVector3d> PointsWithParts(const QvgSurface& surface) {
  std::vector<QvgVector3d> all = PointsOf(surface);
  const auto add = [&](const std::vector<QvgVector3d>& points) {
    all.insert(all.end(), points.begin(), points.end());
  };
  QvTArray<const QvgGeometry*> parts;
  // The parts are only looked at here, not taken over. Those that are neither curves nor surfaces
  // add nothing.
  EXPECT_EQ(kStatusOk, surface.GetSubGeometry(parts));
  for (const QvgGeometry* part : parts) {
    if (const auto* curve = QvCast<QvgCurve>(part)) add(PointsOf(*curve));
    if (const auto* base = QvCast<QvgSurface>(part)) add(PointsOf(*base));
  }
  return all;
}

// A profile or base may belong to many surfaces.
TEST_P(SurfacePromises, ChangesOfACopyLeaveWhatOthersUse) {
  ForEachVariant(GetParam(), kCopied, [](const QvgSurface& surface, double) {
    const std::vector<QvgVector3d> points = PointsWithParts(surface);
    const auto change = [&](const char* what, auto how) {
      SCOPED_TRACE(what);
      QvPtr<QvgSurface> copy;
      // A new copy for each change, so that an earlier one cannot hide or cause the effect of a
      // later one.
      ASSERT_EQ(kStatusOk, surface.Copy(QvOut(copy)));
      // Does not stop on failure, so that the original is compared even when the change was
      // refused halfway.
      EXPECT_EQ(kStatusOk, how(*copy));
      EXPECT_EQ(points, PointsWithParts(surface));
    };
    const QvgDomain all = surface.GetDomain();
    change("trimmed", [&](QvgSurface& copy) {
      // Aims at the parts, not only the surface: a profile still shared with the original would be
      // cut there too, and PointsWithParts would see it.
      return copy.TrimSubGeometryWithDomain(PartOf(all, 0.3, 0.6));
    });
    change("scaled", [](QvgSurface& copy) { return copy.AnalyticScaleCanonique(3); });
    change("extended", [&](QvgSurface& copy) {
      return copy.ExtendTo(PartOf(all, 0.2, 1.1), &kStraightOn);
    });
  });
}

TEST_P(SurfacePromises, ThoseThatTakeUpTheirScaleKeepTheirPoints) {
  ForEachVariant(GetParam(), kMoved, [](QvgSurface& surface, double near) {
    const QvgVector3d twice(2, 2, 2);
    surface.SetTransform(QvgTransform(QvgAxis2Placement({1, 2, 3}, {0, 1, 0}, {0, 0, 1}), &twice));
    QvPtr<QvgSurface> taken;
    bool isChanged = false;
    // The factors that carry old parameters to those of the new surface. With u = 2 and v = 1 the
    // point at (3, 4) is looked for at (6, 4). Starting from 0, factors left unset would send each
    // parameter to the same place and fail.
    double u = 0, v = 0;
    ASSERT_EQ(kStatusOk, surface.CreateUnscaledCanonique(QvOut(taken), isChanged, u, v));
    ASSERT_TRUE(taken);
    for (const QvgVector2d& uv : ParametersOf(surface.GetDomain())) {
      // The surface has been doubled since `near` was computed, hence the wider limit.
      EXPECT_LT(PointOf(surface, uv).Distance(PointOf(*taken, {u * uv.x, v * uv.y})), 10 * near);
    }
  });
}

TEST_P(SurfacePromises, ExtendedOnesKeepTheirPoints) {
  ForEachVariant(GetParam(), kTrimmed, [](QvgSurface& surface, double near) {
    // `wider` passes the upper end of u and the lower end of v but stops short at the other two
    // edges. Extending must add the former without cutting the latter, which is why all the old
    // points are compared again.
    const QvgDomain all = surface.GetDomain(), wider = PartOf(all, 0.2, 1.1);
    const std::vector<QvgVector3d> points = PointsOf(surface);
    ASSERT_EQ(kStatusOk, surface.ExtendTo(wider, &kStraightOn));
    EXPECT_TRUE(surface.GetDomain().IncludesTol(wider, /*strict=*/false));
    ExpectSame(points, PointsOf(surface, all), near, "extended");
  });
}

TEST_P(SurfacePromises, CurvesOfConstantParametersLieOnThem) {
  ForEachVariant(GetParam(), kCutOut, [](const QvgSurface& surface, double near) {
    const double size = SizeOf(surface);
    for (const bool isU : {true, false}) {
      // For constant u the values are spread across u and the curve runs along v; for constant v
      // it is the other way round.
      const QvgInterval across = surface.GetDomain().Range(isU ? 0 : 1);
      const QvgInterval along = surface.GetDomain().Range(isU ? 1 : 0);
      // Both ends, which may be seams or poles, and three values between them.
      for (double value : ParametersOf(across, 5)) {
        QvgCurve* made = nullptr;
        ASSERT_EQ(kStatusOk, surface.CreateIso(value, kTol, isU, made));
        const QvPtr<QvgCurve> curve = made;
        const QvgInterval own = curve->GetInterval();
        // The curve must have the surface's own range in the free direction, since the loop below
        // uses one t for both.
        EXPECT_TRUE(own.IncludesTol(along, false) && along.IncludesTol(own, false))
            << own.Min() << " to " << own.Max();
        for (double t : ParametersOf(along)) {
          const QvgVector2d uv = isU ? QvgVector2d(value, t) : QvgVector2d(t, value);
          QvgVector3d onCurve[2], onSurface[QvgDerivatives::Count(1, 1)];
          ASSERT_EQ(kStatusOk, curve->Evaluate(t, 1, kTol, /*onExtension=*/false, onCurve));
          ASSERT_EQ(kStatusOk, surface.Evaluate(uv, 1, kTol, /*onExtension=*/false, onSurface));
          // Without a formula for them, they are approximated.
          EXPECT_LT(onSurface[0].Distance(onCurve[0]), near + QvgMath::TolEvalPt());
          // Picks the derivative along the curve: by v when u is constant, by u otherwise. Its
          // limit is looser than that for the points and is divided by the length, as a derivative
          // is.
          EXPECT_LT(onSurface[QvgDerivatives::Index(!isU, isU, 1)].Distance(onCurve[1]),
                    1e-4 * size / along.Length());
        }
      }
    }
  });
}
