/*
 * Checks the spline makers against data whose answer is known, such as random points and
 * derivatives at uneven knots, polynomials of the spline's own degree, a torus and curves built by
 * OpenCASCADE. A test builds lists in the layout that a maker expects, makes the curve or surface,
 * then evaluates it at the knots or between them. Allowed errors are mostly scaled by the largest
 * pole, and derivative errors by the span as well, so that short spans and large poles don't upset
 * the comparison. The random helpers start a new generator on each call, and some tests need it to
 * repeat its numbers.
 */
#include "geometry/nurbs/QvgInterpolate.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include <GeomAPI_Interpolate.hxx>
#include <Geom_BSplineCurve.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt.hxx>

#include "geometry/analytic/QvgTorus.h"
#include "geometry/core/QvgDomain.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "tests/support/Random.h"

namespace {

// Goes only to the evaluations as their tolerance. The comparisons have bounds of their own.
constexpr double kTol = 1e-9;

// Gives the distance of the farthest pole from the origin, which serves as the scale for rounding
// errors. Steep random derivatives or very uneven spans can push poles far beyond the points, and
// the bounds must grow with them. It uses EXPECT because a function that returns a value can't
// hold an ASSERT.
template <class Spline>
double LargestPole(const Spline& spline) {
  QvTStructArray<QvgVector3d> poles;
  EXPECT_EQ(kStatusOk, spline.GetCtrlPt(poles));
  double largest = 0;
  for (const QvgVector3d& pole : poles) largest = std::max(largest, pole.length());
  return largest;
}

// Points and two derivatives at each knot.
struct QuinticData {
  QvTArray<double> knots;
  // Entry k lists the k-th derivatives, one for each knot, so entry 0 holds the points.
  QvTStructArray<QvgVector3d> derivatives[3];

  // The infinite defaults ask for the whole curve, since no knot lies outside such a range.
  enum_QvStatus Make(QvPtr<QvgBSplineCurve>& out, double from = -HUGE_VAL,
                     double to = HUGE_VAL) const {
    return MakeCv5QuinticSpline(3, knots, {}, derivatives[0], derivatives[1], derivatives[2],
                                {from, to}, QvOut(out));
  }
};

// Neighbouring spans differ up to a thousand times.
QuinticData RandomData(int knots) {
  Random random;
  QuinticData data;
  double t = -1;
  for (int i = 0; i < knots; ++i) {
    // The exponent lies between -3 and 0, so a step is between 0.001 and 1. It is positive, so the
    // knots rise strictly, as the makers demand.
    data.knots.Add(t += std::pow(10, random(-3, 0)));
    for (auto& list : data.derivatives) list.Add(random.Vector());
  }
  return data;
}

// The derivative of a polynomial of degree 5 in u and v.
QvgVector3d Polynomial(const QvgVector2d& uv, int i, int j) {
  // The order is i in u and j in v. The coefficients are drawn anew on each call, so separate
  // calls describe the same polynomial only because a new Random begins with the same numbers.
  const auto power = [](double x, int n, int order) {
    // The order-th derivative of x^n. For n = 5 and order 2 it is x^3 * 5 * 4. For n = 1 and order
    // 2 the factors are 1 and 0, which gives 0; without the max, a negative power at x = 0 would
    // be infinite and the product not a number.
    double value = std::pow(x, std::max(0, n - order));
    for (int k = 0; k < order; ++k) value *= n - k;
    return value;
  };
  Random random;
  QvgVector3d sum;
  for (int n = 0; n <= 5; ++n) {
    for (int m = 0; m <= 5; ++m) {
      // A vector is drawn even where a power is 0. Skipping such terms would shift the sequence,
      // and derivatives would get other coefficients than the points.
      sum += power(uv.x, n, i) * power(uv.y, m, j) * random.Vector();
    }
  }
  return sum;
}

// What MakeQuinticSplineSurfaceFromFilletCatia takes: `derivative` gives that of some surface.
template <class Derivative>
QvTStructArray<QvgVector3d> SectionData(const QvTArray<double>& knots, const QvgInterval& v,
                                        Derivative derivative) {
  // Adds 18 vectors for each knot: three rows of six.
  QvTStructArray<QvgVector3d> data;
  for (unsigned int i = 0; i < knots.GetSize(); ++i) {
    for (int row = 0; row < 3; ++row) {
      // At the last knot the rows run 2, 1, 0 instead of 0, 1, 2, so its points end the list.
      const int order = i + 1 == knots.GetSize() ? 2 - row : row;
      for (int j = 0; j < 6; ++j) {
        // j / 5.0 gives 0, 0.2, 0.4, 0.6, 0.8 and 1, so both borders in v are among the six
        // places. Six points are just enough to fix a polynomial of degree 5.
        data.Add(derivative(QvgVector2d(knots[i], v.ParameterAt(j / 5.0)), order));
      }
    }
  }
  return data;
}

// Gives one knot more than there are spans, starting at 0. EvenKnots(3, 1.5) is 0, 0.5, 1, 1.5.
// The product comes first and is a double, so nothing is lost to integer division.
QvTArray<double> EvenKnots(int spans, double length) {
  QvTArray<double> knots;
  for (int i = 0; i <= spans; ++i) knots.Add(i * length / spans);
  return knots;
}

}  // namespace

TEST(QvgInterpolate, QuinticCurvesHaveTheirData) {
  // Two knots make a single span, three the smallest curve with an inner knot, and 10000 show
  // whether errors build up along the curve.
  for (const int knots : {2, 3, 50, 10000}) {
    SCOPED_TRACE(knots);
    const QuinticData data = RandomData(knots);
    QvPtr<QvgBSplineCurve> curve;
    ASSERT_EQ(kStatusOk, data.Make(curve));
    const double near = 1e-9 * LargestPole(*curve);
    for (int i = 0; i < knots; ++i) {
      // The span that ends at this knot. The first knot has none before it, so the max makes it
      // use the span from knot 0 to knot 1.
      const double span = data.knots[std::max(1, i)] - data.knots[std::max(1, i) - 1];
      QvgVector3d d[3];
      ASSERT_EQ(kStatusOk, curve->Evaluate(data.knots[i], 2, kTol, false, d));
      for (int k = 0; k < 3; ++k) {
        // A k-th derivative grows like 1 / span^k, so multiplying by span^k turns its error back
        // into a length. On a span of 0.001 an error in the second derivative counts a millionth.
        ASSERT_LT(d[k].Distance(data.derivatives[k][i]) * std::pow(span, k), near)
            << k << " at " << i;
      }
    }
  }
}

TEST(QvgInterpolate, QuinticsGiveTheirPolynomialBack) {
  QuinticData data;
  // The point and two derivatives at both ends of a span are six conditions, as many as a
  // polynomial of degree 5 has coefficients. Each span must therefore be the polynomial itself,
  // between the knots too.
  const QvTArray<double> knots = EvenKnots(3, 1.5);
  data.knots = knots;
  for (const double t : knots) {
    // The curve is the line v = 0.3 of the same polynomial that the surface is tested with.
    for (int k = 0; k < 3; ++k) data.derivatives[k].Add(Polynomial({t, 0.3}, k, 0));
  }
  QvPtr<QvgBSplineCurve> curve;
  ASSERT_EQ(kStatusOk, data.Make(curve));
  // In u the domain begins and ends inside the first and last span, at 0.2 and 1.4 with knots from
  // 0 to 1.5. The surface must be cut there exactly, whereas a curve keeps whole spans.
  const QvgDomain domain({0.2, -0.5}, {1.4, 1});
  QvPtr<QvgBSplineSurface> surface;
  ASSERT_EQ(kStatusOk,
            MakeQuinticSplineSurfaceFromFilletCatia(
                SectionData(knots, domain.Range(1),
                            [](const QvgVector2d& uv, int k) { return Polynomial(uv, k, 0); }),
                knots, domain, QvOut(surface)));
  EXPECT_EQ(domain.Min(), surface->GetDomain().Min());
  EXPECT_EQ(domain.Max(), surface->GetDomain().Max());
  Random random;
  for (int i = 0; i < 50; ++i) {
    // Drawn from the surface's domain, whose u lies within the curve's interval, so one sample
    // serves both.
    const QvgVector2d uv = domain.PointAt(random(0, 1), random(0, 1));
    QvgVector3d point;
    ASSERT_EQ(kStatusOk, curve->EvaluatePoint(uv.x, kTol, false, point));
    EXPECT_LT(point.Distance(Polynomial({uv.x, 0.3}, 0, 0)), 1e-10);
    ASSERT_EQ(kStatusOk, surface->EvaluatePoint(uv, point));
    EXPECT_LT(point.Distance(Polynomial(uv, 0, 0)), 1e-10);
  }
}

// A part of a tube so narrow that six places across leave nothing.
TEST(QvgInterpolate, MoreSectionsComeNearerByTheSixthPower) {
  QvPtr<QvgTorus> torus;
  ASSERT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), 10, 2, QvOut(torus)));
  const QvgDomain domain({0, 0}, {1.5, 0.2});
  // 0 means that no coarser surface has been measured yet, so the first round has nothing to
  // compare with.
  double before = 0;
  // The spans in u are 1.5, 0.75 and 0.375 long. The error of a quintic with two derivatives at
  // each end goes with the sixth power of the span, so halving it should divide the error by 2^6 =
  // 64.
  for (const int spans : {1, 2, 4}) {
    const QvTArray<double> knots = EvenKnots(spans, 1.5);
    const auto derivative = [&](const QvgVector2d& uv, int order) {
      // Orders 0 to 2 in both directions make nine entries, from which Index picks the one of the
      // wanted order in u and order 0 in v.
      QvgVector3d d[9];
      EXPECT_EQ(kStatusOk, torus->Evaluate(uv, 2, kTol, false, d));
      return d[QvgDerivatives::Index(order, 0, 2)];
    };
    QvPtr<QvgBSplineSurface> surface;
    ASSERT_EQ(kStatusOk,
              MakeQuinticSplineSurfaceFromFilletCatia(
                  SectionData(knots, domain.Range(1), derivative), knots, domain, QvOut(surface)));
    double farthest = 0;
    for (int i = 0; i < 400; ++i) {
      // u runs once through the domain in 400 steps, while v crosses it again in every 20 of them.
      const QvgVector2d uv = domain.PointAt(i / 399.0, i % 20 / 19.0);
      QvgVector3d point;
      ASSERT_EQ(kStatusOk, surface->EvaluatePoint(uv, point));
      farthest = std::max(farthest, point.Distance(derivative(uv, 0)));
    }
    if (before > 0) {
      // Allows ratios from 56 to 72, since higher terms of the error still count on spans this
      // long.
      EXPECT_NEAR(64, before / farthest, 8) << spans;
    }
    before = farthest;
  }
}

TEST(QvgInterpolate, QuinticCurvesKeepTheKnotsThatTheRangeNeeds) {
  QuinticData data = RandomData(8);
  // Whole numbers as knots let the ends below be compared exactly. The derivatives stay random, as
  // only the interval matters here.
  for (int i = 0; i < 8; ++i) data.knots[i] = i;
  // An end inside a span moves out to the next knot: 2.2 to 2.8 gives 2 to 3. An end on a knot
  // adds no span, so 2 to 4 stays as it is. Beyond the knots the curve just stops: -5 to 50 gives
  // 0 to 7.
  const struct {
    double from, to, first, last;
  } cases[] = {{-5, 50, 0, 7}, {2.2, 2.8, 2, 3}, {2, 4, 2, 4}, {0, 0.5, 0, 1}, {6.5, 9, 6, 7}};
  for (const auto& c : cases) {
    QvPtr<QvgBSplineCurve> curve;
    ASSERT_EQ(kStatusOk, data.Make(curve, c.from, c.to)) << c.from;
    EXPECT_EQ(c.first, curve->GetInterval().Min()) << c.from;
    EXPECT_EQ(c.last, curve->GetInterval().Max()) << c.from;
  }
}

TEST(QvgInterpolate, RefusesDataThatMakeNoSpline) {
  const struct {
    const char* what;
    std::function<void(QuinticData&)> spoil;
  } cases[] = {
      {"nothing", [](QuinticData& d) { d = QuinticData(); }},
      {"one knot", [](QuinticData& d) { d = RandomData(1); }},
      {"a point too few", [](QuinticData& d) { d.derivatives[0].RemoveAt(0); }},
      {"a derivative too many", [](QuinticData& d) { d.derivatives[2].Add({}); }},
      {"equal knots", [](QuinticData& d) { d.knots[2] = d.knots[1]; }},
      {"falling knots", [](QuinticData& d) { d.knots[2] = d.knots[0]; }},
      {"no number", [](QuinticData& d) { d.knots[1] = NAN; }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Four good knots, made afresh so that one case doesn't carry over to the next.
    QuinticData data = RandomData(4);
    c.spoil(data);
    QvPtr<QvgBSplineCurve> curve;
    EXPECT_EQ(kStatusSevere, data.Make(curve));
    EXPECT_FALSE(curve);
    QvTStructArray<QvgVector3d> sections;
    // Carries the wrong list lengths over to the surface's single list. Four good knots give 18 *
    // 4 + 4 - 4 = 72 entries, a missing point 18 * 3 + 4 - 4 = 54, and an extra derivative 73.
    sections.SetSize(18 * data.derivatives[0].GetSize() + data.derivatives[2].GetSize() -
                     data.knots.GetSize());
    QvPtr<QvgBSplineSurface> surface;
    EXPECT_EQ(kStatusSevere, MakeQuinticSplineSurfaceFromFilletCatia(
                                 sections, data.knots, QvgDomain({-1, 0}, {9, 1}), QvOut(surface)));
    EXPECT_FALSE(surface);
  }
}

namespace {

// Knots whose neighbouring spans differ up to a thousand times, and a point at each.
struct CubicData {
  explicit CubicData(int count, bool isClosed = false) {
    const QuinticData data = RandomData(count);
    knots = data.knots;
    points = data.derivatives[0];
    // A periodic curve ends where it begins, so the last point has to equal the first.
    if (isClosed) points[count - 1] = points[0];
  }
  QvTArray<double> knots;
  QvTStructArray<QvgVector3d> points;
};

QvTStructArray<QvgVector3d> List(std::initializer_list<QvgVector3d> vectors) {
  QvTStructArray<QvgVector3d> list;
  for (const QvgVector3d& vector : vectors) list.Add(vector);
  return list;
}

// Needs a point for each knot. A failed ASSERT leaves only this function, and the calling test
// goes on.
void ExpectPoints(const QvgBSplineCurve& curve, const QvTArray<double>& knots,
                  const QvTStructArray<QvgVector3d>& points) {
  const double near = 1e-9 * LargestPole(curve);
  for (unsigned i = 0; i < knots.GetSize(); ++i) {
    QvgVector3d point;
    ASSERT_EQ(kStatusOk, curve.EvaluatePoint(knots[i], kTol, false, point));
    ASSERT_LT(point.Distance(points[i]), near) << i;
  }
}

// Both derivatives at both ends.
struct Ends {
  // A constructor can't hold an ASSERT, which returns on failure, hence EXPECT.
  explicit Ends(const QvgCurve& curve) {
    EXPECT_EQ(kStatusOk, curve.Evaluate(curve.GetInterval().Min(), 2, kTol, false, start));
    EXPECT_EQ(kStatusOk, curve.Evaluate(curve.GetInterval().Max(), 2, kTol, false, end));
  }
  QvgVector3d start[3], end[3];
};

// OpenCASCADE's curve through the same points.
Handle(Geom_BSplineCurve) Reference(const CubicData& data, const gp_Vec& first,
                                    const gp_Vec& last) {
  const int count = static_cast<int>(data.knots.GetSize());
  // OpenCASCADE's arrays are made to count from 1 here, so entry i of ours goes to i + 1.
  const Handle(TColgp_HArray1OfPnt) points = new TColgp_HArray1OfPnt(1, count);
  const Handle(TColStd_HArray1OfReal) knots = new TColStd_HArray1OfReal(1, count);
  for (int i = 0; i < count; ++i) {
    const QvgVector3d& p = data.points[i];
    points->SetValue(i + 1, gp_Pnt(p.x, p.y, p.z));
    knots->SetValue(i + 1, data.knots[i]);
  }
  GeomAPI_Interpolate interpolate(points, knots, /*PeriodicFlag=*/false, 1e-12);
  // Without scaling, the tangents are taken as derivatives with the length given, which is how our
  // function reads them. Load has to come before Perform, and Curve after it.
  interpolate.Load(first, last, /*Scale=*/false);
  interpolate.Perform();
  return interpolate.Curve();
}

}  // namespace

TEST(QvgInterpolate, CubicsWithTangentsAreThoseOfOpenCascade) {
  const auto tangents = List({{1, 2, 3}, {-2, 0, 1}});
  // Points at the knots and a tangent at each end fix a cubic spline completely, so two
  // independent makers must agree between the knots as well. With two points it is a single cubic.
  for (const int count : {2, 4, 60}) {
    SCOPED_TRACE(count);
    const CubicData data(count);
    QvPtr<QvgBSplineCurve> curve;
    ASSERT_EQ(kStatusOk, QvgProeBiCubicSplineCurveInterpolation(3, data.knots, data.points,
                                                                &tangents, false, QvOut(curve)));
    const auto reference = Reference(data, gp_Vec(1, 2, 3), gp_Vec(-2, 0, 1));
    const double near = 1e-9 * LargestPole(*curve);
    for (int i = 0; i <= 1000; ++i) {
      const double t = curve->GetInterval().ParameterAt(i / 1000.0);
      QvgVector3d point;
      ASSERT_EQ(kStatusOk, curve->EvaluatePoint(t, kTol, false, point));
      const gp_Pnt expected = reference->Value(t);
      ASSERT_LT(point.Distance(QvgFromOcc(expected)), near) << i;
    }
  }
}

TEST(QvgInterpolate, CubicsHaveTheirPointsAndEnds) {
  for (const int count : {2, 3, 4, 100, 10000}) {
    SCOPED_TRACE(count);
    const CubicData data(count, /*isClosed=*/true);
    QvPtr<QvgBSplineCurve> natural, periodic, smooth;
    ASSERT_EQ(kStatusOk,
              QvgSatCubicSplineCurveInterpolation(3, data.knots, data.points, QvOut(natural)));
    ExpectPoints(*natural, data.knots, data.points);
    const Ends ends(*natural);
    const double size = LargestPole(*natural);
    // The second derivative should be 0 at the ends. It is scaled by the square of the end span,
    // so that what is left compares with a length.
    EXPECT_LT(ends.start[2].length() * std::pow(data.knots[1] - data.knots[0], 2), 1e-9 * size);
    EXPECT_LT(ends.end[2].length() *
                  std::pow(data.knots[count - 1] - data.knots[count - 2], 2), 1e-9 * size);

    // With two knots there is one span, and a single cubic that closes with equal first and second
    // derivatives is constant, so there is nothing worth testing.
    if (count > 2) {
      ASSERT_EQ(kStatusOk, QvgProeBiCubicSplineCurveInterpolation(3, data.knots, data.points,
                                                                  nullptr, true, QvOut(periodic)));
      ExpectPoints(*periodic, data.knots, data.points);
      const Ends seam(*periodic);
      // Order 0 is left out because the points, the first and last being equal, were checked just
      // before. The 1 in the bound keeps it from vanishing when a derivative is near 0.
      for (int k = 1; k <= 2; ++k)
        EXPECT_LT(seam.start[k].Distance(seam.end[k]), 1e-6 * (1 + seam.start[k].length()));
    }

    // A copy, because the function may change the parameters it is given, and the original knots
    // are needed for the check below.
    QvTArray<double> knots = data.knots;
    // The points double as tangents. Only the points are checked afterwards, so a list of the
    // right length is enough.
    ASSERT_EQ(kStatusOk,
              QvgSplineCurveInterpolation(3, data.points, data.points, QvOut(smooth), &knots));
    ExpectPoints(*smooth, data.knots, data.points);
  }
}

TEST(QvgInterpolate, CubicsChooseTheirParameters) {
  // The first two distances are 3 and 1. The lengths tested below follow from them.
  const auto corner = List({{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {9, 9, 9}, {1, 2, 3}, {0, 5, 1}});
  for (const unsigned count : {2u, 3u, 4u, 6u}) {
    SCOPED_TRACE(count);
    QvTStructArray<QvgVector3d> points = corner;
    points.SetSize(count);
    QvPtr<QvgBSplineCurve> curve;
    ASSERT_EQ(kStatusOk, QvgSplineCurveInterpolation(3, points, {}, QvOut(curve), nullptr));
    // Two points give the length 3 and three give 3 + 1 = 4, while from four points on the
    // parameters run from 0 to 1.
    EXPECT_EQ(count == 2 ? 3 : count == 3 ? 4 : 1, curve->GetInterval().Max());

    QvTArray<double> t;
    // The squares 0, 1, 4, 9 and so on make uneven parameters, so a maker that ignored them would
    // miss the points.
    for (unsigned i = 0; i < count; ++i) t.Add(i * i);
    // Kept because the call below may replace t by the knots of the curve.
    const QvTArray<double> given = t;
    ASSERT_EQ(kStatusOk, QvgSplineCurveInterpolation(3, points, {}, QvOut(curve), &t));
    ExpectPoints(*curve, given, points);
    // Up to three points t keeps its size. Beyond that it holds two knots fewer than points, 2 for
    // four and 4 for six. A cubic with n - 2 knots, the inner ones simple, has n poles, so n
    // points determine it.
    EXPECT_EQ(count < 4 ? count : count - 2, t.GetSize());
  }
  // The first two points coincide, so their distance is 0 and the parameters made from it would
  // not rise.
  const auto twice = List({{0, 0, 0}, {0, 0, 0}, {1, 0, 0}, {2, 0, 0}});
  QvPtr<QvgBSplineCurve> none;
  EXPECT_EQ(kStatusSevere, QvgSplineCurveInterpolation(3, twice, {}, QvOut(none), nullptr));
  EXPECT_EQ(kStatusSevere, QvgSplineCurveInterpolation(3, {}, {}, QvOut(none), nullptr));
  EXPECT_FALSE(none);
}

// Grids of values of a polynomial of degree 3 in u and v, which any bicubic spline gives back.
TEST(QvgInterpolate, BicubicsGiveTheirPolynomialBack) {
  const auto cubic = [](const QvgVector2d& uv, int i, int j) {
    const auto power = [](double x, int order) {
      return order == 0 ? x * x * x - 2 * x : order == 1 ? 3 * x * x - 2 : 6 * x;
    };
    const double u = power(uv.x, i), v = power(uv.y, j);
    // With f(x) = x^3 - 2x the surface is (f(u) f(v), f(v), f(u)). The second component doesn't
    // depend on u, nor the third on v, so a derivative in that direction makes it 0.
    return QvgVector3d(u * v, i ? 0 : v, j ? 0 : u);
  };
  const QvTArray<double> uKnots = EvenKnots(4, 2), vKnots = EvenKnots(2, 1);
  QvTStructArray<QvgVector3d> grid, data[4], uTangents, vTangents, twists;
  // Here u changes fastest. The low bit of k is the order in u and the high bit that in v, so the
  // lists are points, u-derivatives, v-derivatives and mixed ones.
  for (const double v : vKnots)
    for (const double u : uKnots)
      for (int k = 0; k < 4; ++k) data[k].Add(cubic({u, v}, k & 1, k >> 1));
  // The other function wants v to change fastest. The knot counts, 5 and 3, differ, so the two
  // layouts can't be swapped unnoticed.
  for (const double u : uKnots)
    for (const double v : vKnots) grid.Add(cubic({u, v}, 0, 0));
  for (const double u : {0.0, 2.0})
    for (const double v : vKnots) uTangents.Add(cubic({u, v}, 1, 0));
  for (const double v : {0.0, 1.0})
    for (const double u : uKnots) vTangents.Add(cubic({u, v}, 0, 1));
  // The corners come as (0, 0), (0, 1), (2, 0), (2, 1), with v changing first.
  for (const double u : {0.0, 2.0})
    for (const double v : {0.0, 1.0}) twists.Add(cubic({u, v}, 1, 1));

  QvPtr<QvgBSplineSurface> hermite, smooth;
  ASSERT_EQ(kStatusOk, QvgMakeCubicSplineSurfInterpolation(3, uKnots, vKnots, data[0], data[1],
                                                           data[2], data[3], QvOut(hermite)));
  ASSERT_EQ(kStatusOk,
            QvgProeBiCubicSplineSurfInterpolation(uKnots, vKnots, grid, &uTangents, &vTangents,
                                                  &twists, false, false, QvOut(smooth)));
  for (int i = 0; i < 100; ++i) {
    const QvgVector2d uv(i / 50.0, i % 10 / 9.0);
    for (const QvgBSplineSurface* surface : {hermite.Value(), smooth.Value()}) {
      QvgVector3d point;
      ASSERT_EQ(kStatusOk, surface->EvaluatePoint(uv, point));
      EXPECT_LT(point.Distance(cubic(uv, 0, 0)), 1e-11);
    }
  }
}

// Random values at knots whose spans differ up to a thousand times.
TEST(QvgInterpolate, BicubicsHaveTheirData) {
  // The length of the span before knot i, or of the first span when i is 0.
  const auto before = [](const QvTArray<double>& knots, unsigned i) {
    return i ? knots[i] - knots[i - 1] : knots[1] - knots[0];
  };
  const unsigned sizes[][2] = {{2, 2}, {3, 40}, {40, 5}};
  for (const auto& size : sizes) {
    SCOPED_TRACE(size[0]);
    const QvTArray<double> u = RandomData(size[0]).knots, v = RandomData(size[1]).knots;
    // One generator serves all the lists, so they differ. A new one for each would repeat the same
    // vectors, and a mix-up between lists would not show.
    Random random;
    const auto list = [&](unsigned count) {
      QvTStructArray<QvgVector3d> vectors;
      for (unsigned i = 0; i < count; ++i) vectors.Add(random.Vector());
      return vectors;
    };
    const unsigned count = size[0] * size[1];
    const auto points = list(count), alongU = list(count), alongV = list(count);
    const auto mixed = list(count), uEnds = list(2 * size[1]), vEnds = list(2 * size[0]);
    const auto corners = list(4);
    QvPtr<QvgBSplineSurface> hermite, smooth;
    ASSERT_EQ(kStatusOk, QvgMakeCubicSplineSurfInterpolation(3, u, v, points, alongU, alongV, mixed,
                                                             QvOut(hermite)));
    ASSERT_EQ(kStatusOk, QvgProeBiCubicSplineSurfInterpolation(u, v, points, &uEnds, &vEnds,
                                                               &corners, false, false,
                                                               QvOut(smooth)));
    // `order` holds the one in u and the one in v.
    const auto expect = [&](const QvgBSplineSurface& surface, unsigned i, unsigned j,
                            const std::array<int, 2>& order, const QvgVector3d& expected) {
      QvgVector3d d[9];
      ASSERT_EQ(kStatusOk, surface.Evaluate({u[i], v[j]}, 2, kTol, false, d));
      // Turns a derivative into a length by the spans of both directions. With spans of 0.001 in u
      // and 0.1 in v, the error of a mixed derivative is multiplied by 0.0001.
      const double step = std::pow(before(u, i), order[0]) * std::pow(before(v, j), order[1]);
      EXPECT_LT(step * d[QvgDerivatives::Index(order[0], order[1], 2)].Distance(expected),
                1e-9 * LargestPole(surface)) << i << " " << j << " " << order[0] << order[1];
    };
    for (unsigned i = 0; i < size[0]; ++i) {
      for (unsigned j = 0; j < size[1]; ++j) {
        // The same random points are read in two layouts, so the surfaces differ. With 3 by 40
        // knots, i = 2 and j = 1 is entry 1 * 3 + 2 = 5 for the one and 2 * 40 + 1 = 81 for the
        // other.
        const unsigned at = j * size[0] + i;
        const bool isUEnd = i == 0 || i + 1 == size[0], isVEnd = j == 0 || j + 1 == size[1];
        expect(*hermite, i, j, {0, 0}, points[at]);
        expect(*hermite, i, j, {1, 0}, alongU[at]);
        expect(*hermite, i, j, {0, 1}, alongV[at]);
        expect(*hermite, i, j, {1, 1}, mixed[at]);
        expect(*smooth, i, j, {0, 0}, points[i * size[1] + j]);
        // Tangents and twists are known only on the border, so inner knots are checked for their
        // points alone. At an end, a nonzero index means the last knot, whose values fill the
        // second half of the list.
        if (isUEnd) expect(*smooth, i, j, {1, 0}, uEnds[(i ? size[1] : 0) + j]);
        if (isVEnd) expect(*smooth, i, j, {0, 1}, vEnds[(j ? size[0] : 0) + i]);
        if (isUEnd && isVEnd) expect(*smooth, i, j, {1, 1}, corners[(i ? 2 : 0) + (j ? 1 : 0)]);
      }
    }
  }
}

// A ring, whose tangents stand in where a direction is not periodic.
TEST(QvgInterpolate, BicubicsCloseWherePeriodic) {
  const auto ring = [](double u, double v) {
    const double r = 5 + std::cos(v);
    return QvgVector3d(r * std::cos(u), r * std::sin(u), std::sin(v));
  };
  const double turn = QvgMath::Pi2();
  const QvTArray<double> uKnots = EvenKnots(12, turn), vKnots = EvenKnots(7, turn);
  QvTStructArray<QvgVector3d> grid, uTangents, vTangents;
  // The remainders make the last row and column repeat the first exactly. Computed at a full turn,
  // sine and cosine would differ from those at 0 by rounding.
  for (unsigned i = 0; i < uKnots.GetSize(); ++i)
    for (unsigned j = 0; j < vKnots.GetSize(); ++j)
      grid.Add(ring(uKnots[i % 12], vKnots[j % 7]));
  // Both ends get the same tangents, as a full turn leads back to the start. At u = 0 the
  // u-derivative of the ring is (0, 5 + cos v, 0), and at v = 0 the v-derivative is (0, 0, 1).
  for (int end = 0; end < 2; ++end) {
    for (const double v : vKnots) uTangents.Add({0, 5 + std::cos(v), 0});
    for (unsigned i = 0; i < uKnots.GetSize(); ++i) vTangents.Add({0, 0, 1});
  }
  QvPtr<QvgBSplineSurface> surface;
  // A periodic direction gets no tangents. Twists are not given at all, which is why the loop
  // below leaves out the case where neither direction is periodic.
  const auto make = [&](bool periodicU, bool periodicV, bool hasTangents) {
    return QvgProeBiCubicSplineSurfInterpolation(
        uKnots, vKnots, grid, periodicU || !hasTangents ? nullptr : &uTangents,
        periodicV || !hasTangents ? nullptr : &vTangents, nullptr, periodicU, periodicV,
        QvOut(surface));
  };
  for (const auto& [periodicU, periodicV] :
       {std::pair(true, true), std::pair(true, false), std::pair(false, true)}) {
    SCOPED_TRACE(testing::Message() << periodicU << periodicV);
    ASSERT_EQ(kStatusOk, make(periodicU, periodicV, /*hasTangents=*/true));
    for (int i = 0; i <= 40; ++i) {
      const double at = i * turn / 40;
      QvgVector3d a[9], b[9];
      for (const bool isU : {false, true}) {
        // Both places lie on the same seam, at its beginning and its end, with `at` running along
        // it.
        const QvgVector2d start = isU ? QvgVector2d(0, at) : QvgVector2d(at, 0);
        const QvgVector2d end = isU ? QvgVector2d(turn, at) : QvgVector2d(at, turn);
        ASSERT_EQ(kStatusOk, surface->Evaluate(start, 2, kTol, false, a, !isU, isU));
        ASSERT_EQ(kStatusOk, surface->Evaluate(end, 2, kTol, false, b));
        // Only a rough bound, because a cubic spline merely comes near a circle between its
        // points.
        EXPECT_LT(a[0].Distance(isU ? ring(0, at) : ring(at, 0)), 0.01);
        // Where tangents stand in for periodicity, nothing makes the second derivatives of both
        // ends agree.
        if (!(isU ? periodicU : periodicV)) continue;
        for (const int k : {QvgDerivatives::Index(0, 0, 2), QvgDerivatives::Index(1, 0, 2),
                            QvgDerivatives::Index(0, 1, 2), QvgDerivatives::Index(2, 0, 2),
                            QvgDerivatives::Index(0, 2, 2)})
          EXPECT_LT(a[k].Distance(b[k]), 1e-9) << at << " " << k;
      }
    }
  }
  // The v direction is neither periodic nor has tangents, so its ends are undetermined and the
  // call must be refused.
  EXPECT_EQ(kStatusSevere, make(true, false, /*hasTangents=*/false));
}
