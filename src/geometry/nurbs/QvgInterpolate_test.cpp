#include "geometry/nurbs/QvgInterpolate.h"

#include <gtest/gtest.h>

#include <cmath>

#include "geometry/analytic/QvgTorus.h"
#include "geometry/core/QvgDomain.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "tests/support/Random.h"

namespace {

constexpr double kTol = 1e-9;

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
  QvTStructArray<QvgVector3d> derivatives[3];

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
    data.knots.Add(t += std::pow(10, random(-3, 0)));
    for (auto& list : data.derivatives) list.Add(random.Vector());
  }
  return data;
}

// The derivative of a polynomial of degree 5 in u and v.
QvgVector3d Polynomial(const QvgVector2d& uv, int i, int j) {
  const auto power = [](double x, int n, int order) {
    double value = std::pow(x, std::max(0, n - order));
    for (int k = 0; k < order; ++k) value *= n - k;
    return value;
  };
  Random random;
  QvgVector3d sum;
  for (int n = 0; n <= 5; ++n) {
    for (int m = 0; m <= 5; ++m) {
      sum += power(uv.x, n, i) * power(uv.y, m, j) * random.Vector();
    }
  }
  return sum;
}

// What MakeQuinticSplineSurfaceFromFilletCatia takes: `derivative` gives that of some surface.
template <class Derivative>
QvTStructArray<QvgVector3d> SectionData(const QvTArray<double>& knots, const QvgInterval& v,
                                        Derivative derivative) {
  QvTStructArray<QvgVector3d> data;
  for (unsigned int i = 0; i < knots.GetSize(); ++i) {
    for (int row = 0; row < 3; ++row) {
      const int order = i + 1 == knots.GetSize() ? 2 - row : row;
      for (int j = 0; j < 6; ++j) {
        data.Add(derivative(QvgVector2d(knots[i], v.ParameterAt(j / 5.0)), order));
      }
    }
  }
  return data;
}

QvTArray<double> EvenKnots(int spans, double length) {
  QvTArray<double> knots;
  for (int i = 0; i <= spans; ++i) knots.Add(i * length / spans);
  return knots;
}

}  // namespace

TEST(QvgInterpolate, QuinticCurvesHaveTheirData) {
  for (const int knots : {2, 3, 50, 10000}) {
    SCOPED_TRACE(knots);
    const QuinticData data = RandomData(knots);
    QvPtr<QvgBSplineCurve> curve;
    ASSERT_EQ(kStatusOk, data.Make(curve));
    const double near = 1e-9 * LargestPole(*curve);
    for (int i = 0; i < knots; ++i) {
      const double span = data.knots[std::max(1, i)] - data.knots[std::max(1, i) - 1];
      QvgVector3d d[3];
      ASSERT_EQ(kStatusOk, curve->Evaluate(data.knots[i], 2, kTol, false, d));
      for (int k = 0; k < 3; ++k) {
        ASSERT_LT(d[k].Distance(data.derivatives[k][i]) * std::pow(span, k), near)
            << k << " at " << i;
      }
    }
  }
}

TEST(QvgInterpolate, QuinticsGiveTheirPolynomialBack) {
  QuinticData data;
  const QvTArray<double> knots = EvenKnots(3, 1.5);
  data.knots = knots;
  for (const double t : knots) {
    for (int k = 0; k < 3; ++k) data.derivatives[k].Add(Polynomial({t, 0.3}, k, 0));
  }
  QvPtr<QvgBSplineCurve> curve;
  ASSERT_EQ(kStatusOk, data.Make(curve));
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
  double before = 0;
  for (const int spans : {1, 2, 4}) {
    const QvTArray<double> knots = EvenKnots(spans, 1.5);
    const auto derivative = [&](const QvgVector2d& uv, int order) {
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
      const QvgVector2d uv = domain.PointAt(i / 399.0, i % 20 / 19.0);
      QvgVector3d point;
      ASSERT_EQ(kStatusOk, surface->EvaluatePoint(uv, point));
      farthest = std::max(farthest, point.Distance(derivative(uv, 0)));
    }
    if (before > 0) {
      EXPECT_NEAR(64, before / farthest, 8) << spans;
    }
    before = farthest;
  }
}

TEST(QvgInterpolate, QuinticCurvesKeepTheKnotsThatTheRangeNeeds) {
  QuinticData data = RandomData(8);
  for (int i = 0; i < 8; ++i) data.knots[i] = i;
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
    QuinticData data = RandomData(4);
    c.spoil(data);
    QvPtr<QvgBSplineCurve> curve;
    EXPECT_EQ(kStatusSevere, data.Make(curve));
    EXPECT_FALSE(curve);
    QvTStructArray<QvgVector3d> sections;
    sections.SetSize(18 * data.derivatives[0].GetSize() + data.derivatives[2].GetSize() -
                     data.knots.GetSize());
    QvPtr<QvgBSplineSurface> surface;
    EXPECT_EQ(kStatusSevere, MakeQuinticSplineSurfaceFromFilletCatia(
                                 sections, data.knots, QvgDomain({-1, 0}, {9, 1}), QvOut(surface)));
    EXPECT_FALSE(surface);
  }
}
