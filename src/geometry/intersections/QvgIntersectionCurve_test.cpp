#include "geometry/intersections/QvgIntersectionCurve.h"

#include <gtest/gtest.h>

#include <functional>

#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "tests/support/Intersections.h"

namespace {

// Two surfaces that lie above the xy plane where they meet, and how high.
struct Meeting {
  std::string name;
  QvCstPtr<QvgSurface> surfaces[2];
  std::function<QvgVector3d(double part)> at;             // a point of the curve, from 0 to 1
  std::function<double(const QvgVector3d& point)> offBy;  // from either surface, roughly
  double size;
};

template <class Surface, class... Argument>
QvCstPtr<QvgSurface> New(Argument... arguments) {
  Surface* surface = nullptr;
  Surface::Create(arguments..., surface);
  return surface;
}

// The way around a cylinder about z whose height depends on x and y.
Meeting AroundCylinder(const char* name, double radius, double shift,
                       const QvCstPtr<QvgSurface>& other,
                       const std::function<double(double x, double y)>& height) {
  const QvgAxis2Placement aside({shift, 0, 0}, {0, 0, 1}, {1, 0, 0});
  const auto at = [=](double part) {
    const double angle = part * QvgMath::Pi2();
    const double x = shift + radius * std::cos(angle), y = radius * std::sin(angle);
    return QvgVector3d(x, y, height(x, y));
  };
  const auto offBy = [=](const QvgVector3d& p) {
    return std::max(std::fabs(std::hypot(p.x - shift, p.y) - radius),
                    std::fabs(p.z - height(p.x, p.y)));
  };
  return {name, {New<QvgCylinder>(aside, radius), other}, at, offBy, radius};
}

// z over [0, 10] x [0, 10], with x and y as parameters.
QvCstPtr<QvgSurface> Patch(double slope, double wave) {
  constexpr int kSpans = 5, kDegree = 3, kPoles = kSpans + kDegree;
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  std::vector<double> all(kDegree, 0.0);
  for (int i = 0; i <= kSpans; ++i) {
    knots.Add(2.0 * i);
    mults.Add(i == 0 || i == kSpans ? kDegree + 1 : 1);
    all.push_back(2.0 * i);
  }
  all.insert(all.end(), kDegree, 10.0);
  const auto place = [&](int i) { return (all[i + 1] + all[i + 2] + all[i + 3]) / 3; };
  QvTStructArray<QvgVector3d> poles;
  for (int i = 0; i < kPoles; ++i) {
    for (int j = 0; j < kPoles; ++j) {
      const double x = place(i), y = place(j);
      poles.Add({x, y, slope * (y - 5) + wave * std::sin(x + 0.5 * y)});
    }
  }
  QvgBSplineSurface* surface = nullptr;
  QvgBSplineSurface::Create(poles, nullptr, knots, knots, mults, mults, kDegree, kDegree, nullptr,
                            nullptr, surface);
  return surface;
}

Meeting OfPatches() {
  const QvCstPtr<QvgSurface> a = Patch(0.5, 0.7), b = Patch(-0.4, -0.5);
  const auto height = [](const QvCstPtr<QvgSurface>& surface, double x, double y) {
    QvgVector3d point;
    surface->EvaluatePoint({x, y}, point);
    return point.z;
  };
  const auto at = [=](double part) {
    const double x = 1 + 8 * part;
    double low = 0, high = 10;
    for (int i = 0; i < 60; ++i) {
      const double y = (low + high) / 2;
      (height(a, x, y) < height(b, x, y) ? low : high) = y;
    }
    return QvgVector3d(x, low, height(a, x, low));
  };
  const auto offBy = [=](const QvgVector3d& p) {
    return std::max(std::fabs(p.z - height(a, p.x, p.y)), std::fabs(p.z - height(b, p.x, p.y)));
  };
  return {"patches", {a, b}, at, offBy, 10};
}

std::vector<Meeting> Meetings() {
  std::vector<Meeting> all = {OfPatches()};
  for (const double r : {2.0, 2000.0}) {
    const double wide = 1.5 * r;
    all.push_back(AroundCylinder("cylinders", r, 0,
                                 New<QvgCylinder>(QvgAxis2Placement({}, {1, 0, 0}, {0, 1, 0}), wide),
                                 [=](double, double y) { return std::sqrt(wide * wide - y * y); }));
    all.push_back(AroundCylinder("plane and cylinder", r, 0,
                                 New<QvgPlane>(QvgAxis2Placement({}, {-1, 0, 1}, {0, 1, 0})),
                                 [](double x, double) { return x; }));
    all.push_back(AroundCylinder(
        "sphere and cylinder", r, 0.3 * r,
        New<QvgSphere>(QvgAxis2Placement({}, {0, 0, 1}, {1, 0, 0}), wide),
        [=](double x, double y) { return std::sqrt(wide * wide - x * x - y * y); }));
  }
  return all;
}

QvgIntersectionCurve* MakeCurve(const Meeting& meeting, int points, double part = 1) {
  std::vector<QvgVector3d> chart;
  for (int i = 0; i < points; ++i) chart.push_back(meeting.at(part * i / (points - 1)));
  return IntersectionThrough(meeting.surfaces[0], meeting.surfaces[1], chart);
}

// Calls `check` for each meeting, with coarse charts and fine ones.
void ForEachCurve(const std::function<void(const Meeting&, const QvgIntersectionCurve&)>& check) {
  for (const Meeting& meeting : Meetings()) {
    for (const int points : {5, 9, 17, 33}) {
      SCOPED_TRACE(testing::Message() << meeting.name << " of size " << meeting.size << " with "
                                      << points << " chart points");
      const QvPtr<QvgIntersectionCurve> curve = MakeCurve(meeting, points);
      check(meeting, *curve);
    }
  }
}

}  // namespace

TEST(QvgIntersectionCurve, HasItsPointsOnBothSurfacesWhereTheChordSays) {
  ForEachCurve([](const Meeting& meeting, const QvgIntersectionCurve& curve) {
    double off = 0, offOnSurface = 0, besideChord = 0;
    for (int i = 0; i < 1000; ++i) {
      const double t = (i + 0.5) / 1000;
      QvgVector3d point;
      ASSERT_EQ(kStatusOk, curve.EvaluatePoint(t, 1e-9, /*onExtension=*/false, point)) << t;
      off = std::max(off, meeting.offBy(point));
      for (int k = 0; k < 2; ++k) {
        QvgVector3d there;
        meeting.surfaces[k]->EvaluatePoint(curve.LastPoint().uv[k], there);
        offOnSurface = std::max(offOnSurface, there.Distance(point));
      }
      const int segment = curve.GetChartInterval(t);
      const QvgChartPoint &from = curve.ChartPoint()[segment], &to = curve.ChartPoint()[segment + 1];
      const QvgVector3d chord = to.point - from.point;
      const double part = (t - from.parameter) / (to.parameter - from.parameter);
      besideChord = std::max(besideChord, std::fabs((point - from.point).dot(chord) -
                                                    part * chord.lengthSqr()) / chord.lengthSqr());
    }
    EXPECT_LT(off, 1e-8);
    EXPECT_LT(offOnSurface, 1e-8);
    EXPECT_LT(besideChord, 1e-12);
  });
}

TEST(QvgIntersectionCurve, HasTheDerivativesOfItsPoints) {
  ForEachCurve([](const Meeting&, const QvgIntersectionCurve& curve) {
    double off[2] = {0, 0};
    for (int i = 0; i < 100; ++i) {
      const double t = (i + 0.5) / 100, h = 1e-5;
      if (curve.GetChartInterval(t - h) != curve.GetChartInterval(t + h)) continue;
      QvgVector3d at[3], before[3], after[3];
      ASSERT_EQ(kStatusOk, curve.Evaluate(t, 2, 1e-12, /*onExtension=*/false, at));
      ASSERT_EQ(kStatusOk, curve.Evaluate(t - h, 2, 1e-12, /*onExtension=*/false, before));
      ASSERT_EQ(kStatusOk, curve.Evaluate(t + h, 2, 1e-12, /*onExtension=*/false, after));
      for (int k = 0; k < 2; ++k) {
        const QvgVector3d slope = (after[k] - before[k]) / (2 * h);
        off[k] = std::max(off[k], slope.Distance(at[k + 1]) / at[k + 1].length());
      }
    }
    EXPECT_LT(off[0], 1e-6);
    EXPECT_LT(off[1], 1e-6);
  });
}
