/*
 * Builds intersection curves from lists of points and checks what comes out against the two
 * surfaces themselves. The points come from an OpenCASCADE intersection or from formulas that are
 * exact for the shapes at hand, and reach QvgIntersectionCurve::Create mostly through one short
 * helper. The value k0 splits the cases: zero gives a curve with its own parameters from 0 to 1,
 * any other keeps the given ones, starting at t0. Distances are measured by dropping points back
 * onto the surfaces, so that a curve is not judged by its own chart alone.
 */
#include <GeomAPI_IntSS.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <gtest/gtest.h>

#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/blends/QvgBlendXtLineairV.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "tests/support/Intersections.h"

namespace {

using Points = std::vector<QvgVector3d>;
using Surface = QvCstPtr<QvgSurface>;

QvgVector3d At(const Surface& surface, double u, double v) {
  QvgVector3d point;
  surface->EvaluatePoint({u, v}, point);
  return point;
}

// The status of the drop goes unread. The distance starts at DBL_MAX, so a drop that leaves it
// alone fails the bounds the tests compare with.
double OffBy(const Surface& surface, const QvgVector3d& point) {
  QvgVector2d uv;
  double distance = DBL_MAX;
  QvgDropPointOnSurface(*surface, point, uv, &distance);
  return distance;
}

// Both senses are true and the end limit stays the default one. Only the start limit can be
// chosen, which the test of singular starts needs.
enum_QvStatus Create(const Surface& a, const Surface& b, const Points& points, double t0, double k0,
                     QvPtr<QvgIntersectionCurve>& curve,
                     const QvgIntersectionCurveLimit& start = {}) {
  QvTStructArray<QvgVector3d> list;
  for (const QvgVector3d& point : points) list.Add(point);
  return QvgIntersectionCurve::Create(a, b, true, true, list, t0, k0, start, {}, QvOut(curve));
}

// The first line that OpenCASCADE finds between the two, as points.
Points FirstLine(const Handle(Geom_Surface)& a, const Handle(Geom_Surface)& b, int count) {
  const GeomAPI_IntSS lines(a, b, 1e-9);
  // OpenCASCADE counts its lines from 1.
  const Handle(Geom_Curve) line = lines.Line(1);
  const double first = line->FirstParameter(), last = line->LastParameter();
  Points points;
  for (int i = 0; i < count; ++i) {
    // Dividing by count - 1 puts the last point at the very end of the line: twelve points lie
    // 1/11 of the range apart. On a closed line the first and last points therefore coincide. A
    // count of 1 would divide by zero.
    const gp_Pnt p = line->Value(first + (last - first) * i / (count - 1));
    points.push_back({p.X(), p.Y(), p.Z()});
  }
  return points;
}

const QvgAxis2Placement kAlongX({}, {1, 0, 0}, {0, 1, 0}), kAlongZ({}, {0, 0, 1}, {1, 0, 0});

struct Pair {
  const char* name;
  Surface a, b;
  Points line;
};

// The thin cylinder, x^2 + y^2 = 4, runs right through the thick one, y^2 + z^2 = 9. As |y| is at
// most 2, |z| stays between the root of 5 and 3, so they meet in two separate rings. One of these
// is the line, and it closes.
Pair Cylinders() {
  const gp_Ax3 alongZ(gp_Pnt(), gp_Dir(0, 0, 1)), alongX(gp_Pnt(), gp_Dir(1, 0, 0));
  return {"cylinders", NewSurface<QvgCylinder>(kAlongZ, 2.0), NewSurface<QvgCylinder>(kAlongX, 3.0),
          FirstLine(new Geom_CylindricalSurface(alongZ, 2), new Geom_CylindricalSurface(alongX, 3),
                    12)};
}

Pair Patches() {
  const Surface a = NewPatch(0.5, 0.7), b = NewPatch(-0.4, -0.5);
  // OpenCASCADE works on the surface that the patch hands out, so no second definition has to
  // agree with the first.
  const auto occ = [](const Surface& surface) {
    return QvCast<QvgBSplineSurface>(surface.Value())->GetOccSurface();
  };
  return {"patches", a, b, FirstLine(occ(a), occ(b), 12)};
}

}  // namespace

TEST(QvgIntersectionCurveCreate, RunsThroughItsPointsOnBothSurfaces) {
  for (const Pair& pair : {Cylinders(), Patches()}) {
    for (const double k0 : {0.0, 1.0}) {
      SCOPED_TRACE(testing::Message() << pair.name << ", k0 " << k0);
      QvPtr<QvgIntersectionCurve> curve;
      ASSERT_EQ(kStatusOk, Create(pair.a, pair.b, pair.line, 5, k0, curve));
      // No point may get lost here, neither as one beside a surface nor as an equal neighbour.
      ASSERT_EQ(pair.line.size(), curve->ChartPoint().GetSize());
      EXPECT_EQ(k0 != 0, curve->HasGivenParametrisation());
      const QvgInterval range = curve->GetInterval();
      EXPECT_EQ(k0 == 0 ? 0 : 5, range.Min());
      double off = 0;
      // Twelve points leave eleven segments, so a thousand steps put some ninety samples on each
      // on average. Most of them test what is solved between the chart points.
      for (int i = 0; i <= 1000; ++i) {
        QvgVector3d point;
        ASSERT_EQ(kStatusOk, curve->EvaluatePoint(range.ParameterAt(i / 1000.0), 1e-9,
                                                  /*onExtension=*/false, point));
        off = std::max({off, OffBy(pair.a, point), OffBy(pair.b, point)});
      }
      // The chart points need their own check, as Create may have moved them onto the surfaces.
      for (const QvgChartPoint& known : curve->ChartPoint()) {
        off = std::max({off, OffBy(pair.a, known.point), OffBy(pair.b, known.point)});
      }
      EXPECT_LT(off, 1e-8);
    }
  }
}

// A sheet over [0, 10] x [0, 10] is cut by an upright plane, and the list goes on beyond one of its
// edges, above it.
TEST(QvgIntersectionCurveCreate, RunsUpToTheEdgeOfASurface) {
  const Surface sheet = NewPatch(0.5, 0.7);
  for (const int axis : {0, 1}) {  // along which the curve runs
    const QvgVector3d across = axis == 0 ? QvgVector3d(0, 1, 0) : QvgVector3d(1, 0, 0);
    // The normal is level and the plane contains the z direction, so raising a point does not take
    // it off the plane.
    const Surface plane =
        NewSurface<QvgPlane>(QvgAxis2Placement(5 * across, across, {0, 0, 1}));
    for (const bool upwards : {false, true}) {
      // With 0 the point beyond misses the sheet alone. With 0.01 it misses both surfaces, since
      // that is far more than a drop allows.
      for (const double aside : {0.0, 0.01}) {  // off the plane too
        for (const bool atStart : {false, true}) {
          SCOPED_TRACE(testing::Message() << "axis " << axis << (upwards ? " up" : " down")
                                          << ", aside " << aside << ", at start " << atStart);
          Points points;
          // Gives 3, 5, 7 and 9, or 7, 5, 3 and 1 downwards: the last good point lies one unit
          // before the edge.
          for (double way = 3; way < 10; way += 2) {
            const double x = upwards ? way : 10 - way;
            points.push_back(axis == 0 ? At(sheet, x, 5) : At(sheet, 5, x));
          }
          QvgVector3d beyond = points.back();
          beyond[axis] = upwards ? 11 : -1;
          points.push_back(beyond + QvgVector3d(0, 0, 0.5) + aside * across);
          // Turned round, the list has its point beyond in front, and the end is sought from the
          // first good point instead of the last.
          if (atStart) std::reverse(points.begin(), points.end());
          for (const bool exchanged : {false, true}) {
            QvPtr<QvgIntersectionCurve> curve;
            // The zero k0 matters. With given parameters a list that ends in points beside the
            // surfaces stops at its last good one, and no edge is looked for.
            ASSERT_EQ(kStatusOk, Create(exchanged ? plane : sheet, exchanged ? sheet : plane,
                                        points, 0, 0, curve));
            QvgVector3d ends[2];
            ASSERT_EQ(kStatusOk, curve->GetEnds(ends[0], ends[1]));
            // The bool serves as index: 0 for the start of the curve, 1 for its end.
            const QvgVector3d& end = ends[!atStart];
            EXPECT_NEAR(upwards ? 10 : 0, end[axis], 1e-12);
            EXPECT_LT(OffBy(sheet, end), 5e-9);
            EXPECT_LT(OffBy(plane, end), 5e-9);
            // Four good points stay, the one beyond goes, and the point on the edge takes its
            // place, which makes five again.
            EXPECT_EQ(points.size(), curve->ChartPoint().GetSize());
          }
        }
      }
    }
  }
}

// A pipe with ends, cut aslant.  Its seam, at u = 0, is no edge, wherever it lies.
TEST(QvgIntersectionCurveCreate, RunsOverASeamToTheEdge) {
  // The point beyond is at -30 degrees before turning, so a turn of 30 puts it at angle 0, right
  // at the seam. The other turns keep it away from there.
  for (const double turn : {-30, 30, 150}) {
    SCOPED_TRACE(turn);
    // A point of the cutting plane, by its distance from the axis and its angle from the uphill
    // direction. The height grows by radius times cosine, a slope of 45 degrees, so the point
    // stays in the plane for any radius.
    const auto at = [&](double radius, double degrees) {
      const double around = (degrees + turn) * QvgMath::Pi() / 180;
      return QvgVector3d(radius * std::cos(around), radius * std::sin(around),
                         1.5 + radius * std::cos(degrees * QvgMath::Pi() / 180));
    };
    QvgSurface* pipe = nullptr;
    ASSERT_EQ(kStatusOk, NewSurface<QvgCylinder>(kAlongZ, 2.0)->Copy(pipe));
    // The full turn stays and the height runs from 0 to 3. The cut would reach from -0.5 to 3.5,
    // so it leaves the pipe over both round edges.
    pipe->Trim(QvgDomain({0, 0}, {360, 3}));
    const QvgVector3d uphill = at(1, 0) - at(0, 0), level = at(1, 90) - at(0, 0);
    const Surface plane =
        NewSurface<QvgPlane>(QvgAxis2Placement({0, 0, 1.5}, uphill * level, level));
    Points points;
    for (double degrees = -120; degrees < -45; degrees += 12) points.push_back(at(2, degrees));
    // In the plane, but 0.3 outside the pipe and at a height of about 3.49, above the upper edge.
    points.push_back(at(2.3, -30));
    QvPtr<QvgIntersectionCurve> curve;
    ASSERT_EQ(kStatusOk, Create(Surface(pipe), plane, points, 0, 0, curve));
    QvgVector3d start, end;
    ASSERT_EQ(kStatusOk, curve->GetEnds(start, end));
    // The edge is reached where 1.5 + 2 cos(a) = 3, so cos(a) = 0.75 and a is about -41.4 degrees,
    // beyond the last good point at -48.
    EXPECT_LT(end.Distance(at(2, -std::acos(0.75) * 180 / QvgMath::Pi())), 1e-8);
  }
}

TEST(QvgIntersectionCurveCreate, ClosesWhereItsPointsDo) {
  const Pair pair = Cylinders();
  for (const double k0 : {0.0, 1.0}) {
    QvPtr<QvgIntersectionCurve> ring, open;
    ASSERT_EQ(kStatusOk, Create(pair.a, pair.b, pair.line, 0, k0, ring));
    EXPECT_TRUE(ring->IsPeriodic());
    EXPECT_TRUE(ring->IsClosed());
    const QvgChartPoint &first = ring->ChartPoint()[0], &last = ring->ChartPoint()[11];
    // Compared exactly: the ends count as one when they are nearer than 1e-8, and then point,
    // tangent and uv are copied from the first to the last. Without the copies rounding could
    // leave them apart.
    EXPECT_EQ(first.point, last.point);
    EXPECT_EQ(first.tangent, last.tangent);
    EXPECT_EQ(first.uv[0], last.uv[0]);

    // Six points span five of the eleven chords, so the ends lie well apart.
    const Points half(pair.line.begin(), pair.line.begin() + 6);
    ASSERT_EQ(kStatusOk, Create(pair.a, pair.b, half, 0, k0, open));
    EXPECT_FALSE(open->IsPeriodic());
  }
}

// Points that a surface misses change the parameters, unless they are the last ones.
TEST(QvgIntersectionCurveCreate, KeepsParametersThatStayValid) {
  // A bad point makes given parameters invalid only if a good one follows it. With 3 and 7 bad,
  // point 4 settles that the parameters are lost, and the bad end no longer matters. The kept
  // number is eight less the bad ones, so no end point is added either.
  const struct {
    const char* what;
    std::vector<int> bad;
    bool isGiven;
    unsigned int kept;
  } cases[] = {
      {"none", {}, true, 8},
      {"in the middle", {3}, false, 7},
      {"the last one", {7}, true, 7},
      {"a run at the end", {5, 6, 7}, true, 5},
      {"the first one", {0}, false, 7},
      {"in the middle and at the end", {3, 7}, false, 6},
      {"all but one", {1, 2, 3, 4, 5, 6, 7}, true, 1},
  };
  const Pair pair = Cylinders();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Points points(pair.line.begin(), pair.line.begin() + 8);
    // Towards the axis of one of them, off that one alone.
    for (const int i : c.bad) points[i] = {points[i].x * 0.9, points[i].y, points[i].z};
    QvPtr<QvgIntersectionCurve> curve;
    ASSERT_EQ(kStatusOk, Create(pair.a, pair.b, points, 2, 1, curve));
    EXPECT_EQ(c.isGiven, curve->HasGivenParametrisation());
    EXPECT_EQ(c.kept, curve->ChartPoint().GetSize());
    const QvgInterval range = curve->GetInterval();
    EXPECT_EQ(c.isGiven ? 2 : 0, range.Min());
    if (!c.isGiven) {
      EXPECT_EQ(1, range.Max());
    }
    // Also beyond the end, from a single point.
    QvgVector3d point;
    // A chart of one point has an empty range, here from 2 to 2, and still has to lead on along
    // its tangent. Only the point is asked for, as a derivative needs a segment.
    ASSERT_EQ(kStatusOk, curve->EvaluatePoint(range.Max() + 0.1, 1e-9, /*onExtension=*/true,
                                              point));
    EXPECT_LT(std::max(OffBy(pair.a, point), OffBy(pair.b, point)), 1e-8);
  }
}

// The curve keeps its speed where chords of different lengths meet.
TEST(QvgIntersectionCurveCreate, ParametersGrowAtAnEvenSpeed) {
  const Pair pair = Cylinders();
  Points points(pair.line.begin(), pair.line.begin() + 8);
  // Joins two chords into one long one, between chart points 2 and 3, so that the step per length
  // has to change there.
  points.erase(points.begin() + 3);
  for (const bool isSingular : {false, true}) {
    QvPtr<QvgIntersectionCurve> curve;
    const QvgIntersectionCurveLimit start(points[0], isSingular ? kLimitSingular : kLimitPlain);
    ASSERT_EQ(kStatusOk, Create(pair.a, pair.b, points, 5, 0.5, curve, start));
    const auto& chart = curve->ChartPoint();
    // A singular start lies before t0, so 5 belongs to the second chart point then. Either way the
    // first step is k0 times the first chord.
    EXPECT_EQ(5, chart[isSingular].parameter);
    EXPECT_NEAR(0.5 * points[0].Distance(points[1]), chart[1].parameter - chart[0].parameter,
                1e-7);
    // Point 1 is left out: after a singular start the step per length is not adapted there, so the
    // speed may jump.
    for (int i = 2; i < 6; ++i) {
      QvgVector3d before[2], behind[2];
      const double t = chart[i].parameter;
      // The two parameters lie just before and behind the chart point, in different segments.
      // Equal speed needs the step per length to change by the ratio of the cosines between
      // tangent and chords: with 0.99 before and 0.90 behind it grows by 1.1.
      curve->Evaluate(t - 1e-7, 1, 1e-10, /*onExtension=*/false, before);
      curve->Evaluate(t + 1e-7, 1, 1e-10, /*onExtension=*/false, behind);
      EXPECT_NEAR(before[1].length(), behind[1].length(), 1e-5);
    }
  }
}

TEST(QvgIntersectionCurveCreate, AnswersAStatusForWhatIsNoCurve) {
  const Pair pair = Cylinders();
  const Points &good = pair.line, beside(12, {9, 9, 9});
  // The same status has several causes. Equal points give parameters that do not grow, or zero
  // divided by zero when they are scaled to 1. A list that runs back has a tangent that points
  // against one of its chords. Points that are not finite are refused before any surface is asked.
  // Going off both surfaces without given parameters starts a search for an edge, and its failure
  // is passed on.
  const struct {
    const char* what;
    Surface a, b;
    Points points;
    double t0, k0;
    enum_QvStatus status;
  } cases[] = {
      {"a curve", pair.a, pair.b, good, 0, 1, kStatusOk},
      {"no surface", nullptr, pair.b, good, 0, 1, kStatusNullPointer},
      {"no other surface", pair.a, nullptr, good, 0, 1, kStatusNullPointer},
      {"no points", pair.a, pair.b, {}, 0, 1, kStatusInvalidInput},
      {"equal points", pair.a, pair.b, {good[1], good[1]}, 0, 1, kStatusInvalidInput},
      {"equal points without parameters", pair.a, pair.b, {good[1], good[1]}, 0, 0,
       kStatusInvalidInput},
      {"back on itself", pair.a, pair.b, {good[1], good[3], good[2], good[4]}, 0, 1,
       kStatusInvalidInput},
      {"back without parameters", pair.a, pair.b, {good[1], good[3], good[2], good[4]}, 0, 0,
       kStatusInvalidInput},
      {"beside both surfaces", pair.a, pair.b, beside, 0, 1, kStatusInvalidInput},
      {"going off both, with no edge there", pair.a, pair.b, {good[0], good[1], {9, 9, 9}}, 0, 0,
       kStatusSevere},
      {"an endless point", pair.a, pair.b, {good[0], good[1], {0, HUGE_VAL, 0}}, 0, 1,
       kStatusInvalidInput},
      {"no number", pair.a, pair.b, {good[0], {NAN, 0, 0}, good[1]}, 0, 0, kStatusInvalidInput},
      {"a parameter that is none", pair.a, pair.b, good, NAN, 1, kStatusInvalidInput},
      {"parameters that fall", pair.a, pair.b, good, 0, -1, kStatusInvalidInput},
      {"endless ones", pair.a, pair.b, good, 0, HUGE_VAL, kStatusInvalidInput},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvTStructArray<QvgVector3d> list;
    for (const QvgVector3d& point : c.points) list.Add(point);
    // The pointer starts at a local object, which shows whether a failing call leaves it alone.
    // That object must not be deleted, hence the comparison before the delete.
    QvgIntersectionCurve untouched, *out = &untouched;
    EXPECT_EQ(c.status, QvgIntersectionCurve::Create(c.a, c.b, true, true, list, c.t0, c.k0, {}, {},
                                                     out));
    EXPECT_EQ(c.status != kStatusOk, out == &untouched);
    if (out != &untouched) delete out;
  }
}

// The curve holds the whole tube that a fillet with one radius is a part of.
TEST(QvgIntersectionCurveCreate, TakesAFilletAsATube) {
  // The other radius of the fillet is 1, so the first round has two equal radii and the second has
  // not.
  for (const double radius : {1.0, 1.5}) {
    SCOPED_TRACE(radius);
    QvgLine* path = nullptr;
    // The centre of the ball runs 1 above the level plane and one radius beside the upright one,
    // so that it touches both.
    QvgLine::CreateSegment({0, radius, 1}, {8, radius, 1}, 3, path);
    QvPtr<QvgBlendXt> fillet;
    ASSERT_EQ(kStatusOk, QvgBlendXt::Create(NewSurface<QvgPlane>(kAlongZ),
                                            NewSurface<QvgPlane>(QvgAxis2Placement(
                                                {}, {0, 1, 0}, {1, 0, 0})),
                                            QvCstPtr<QvgCurve>(path), 1, radius, QvOut(fillet)));
    const Surface plane =
        NewSurface<QvgPlane>(QvgAxis2Placement({4, 0, 0}, {1, 0.2, 0}, {0, 0, 1}));
    Points points;
    // Adding up 0.1 stays just below 1 at the tenth value, so this gives ten points, the last with
    // v all but 1.
    for (double v = 0.1; v < 1; v += 0.1) {
      const QvgVector3d across = At(Surface(fillet), 0, v);
      // The path is straight, so the section is the same all along it. Its y and z are taken at u
      // = 0, and x follows from the plane, x + 0.2 y = 4.
      points.push_back({4 - 0.2 * across.y, across.y, across.z});
    }
    QvPtr<QvgIntersectionCurve> curve;
    ASSERT_EQ(kStatusOk, Create(Surface(fillet), plane, points, 0, 1, curve));
    // Only a fillet with equal radii is replaced by the tube. The other is kept as it is and must
    // give as good a curve.
    EXPECT_EQ(radius == 1, curve->Surface1()->IsKindOf(kTypeGeomBlendXtLineairV));
    for (int i = 0; i <= 100; ++i) {
      QvgVector3d p;
      ASSERT_EQ(kStatusOk, curve->EvaluatePoint(curve->GetInterval().ParameterAt(i / 100.0), 1e-9,
                                                /*onExtension=*/false, p));
      EXPECT_LT(OffBy(Surface(fillet), p), 1e-8);
      EXPECT_NEAR(4, p.x + 0.2 * p.y, 1e-8);
    }
  }
}

TEST(QvgIntersectionCurveCreate, ASplineTakesItsPointsAndDerivatives) {
  const Pair pair = Cylinders();
  for (const double k0 : {0.0, 2.0}) {
    QvPtr<QvgIntersectionCurve> curve;
    ASSERT_EQ(kStatusOk, Create(pair.a, pair.b, pair.line, 3, k0, curve));
    QvPtr<QvgBSplineCurve> spline;
    ASSERT_EQ(kStatusOk, MakeInterpolatingCurve(*curve, QvOut(spline)));
    EXPECT_EQ(curve->GetInterval().Min(), spline->StartParam());
    EXPECT_EQ(curve->GetInterval().Max(), spline->EndParam());
    for (int i = 0; i <= 100; ++i) {
      const double t = curve->GetInterval().ParameterAt(i / 100.0);
      QvgVector3d exact, near;
      curve->EvaluatePoint(t, 1e-9, /*onExtension=*/false, exact);
      spline->EvaluatePoint(t, 1e-9, /*onExtension=*/false, near);
      // Between its points the spline only comes near the curve: eleven segments go round a ring
      // more than 12 long, so the bound is far wider than elsewhere.
      EXPECT_LT(near.Distance(exact), 0.02);
    }
  }
}
