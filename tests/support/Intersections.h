/// An intersection curve through points that lie on both surfaces, as files state it: parameters
/// are lengths of chords, from 0 to 1.
///
///     const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(cylinder, plane, points);
#pragma once

#include <cmath>
#include <vector>

#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/solvers/QvgFindGuessPoint.h"

// Makes geometry for intersection tests: a curve from points dropped onto two surfaces, and
// surfaces to intersect. IntersectionThrough stores with each point its parameters on both
// surfaces and whether each drop succeeded, so a failed one marks the point and doesn't stop the
// build. It first sums chord lengths, then divides by the total: chords of 3 and 4 give 0, 3/7 and
// 1. The points must therefore span a length above zero.
inline QvgIntersectionCurve* IntersectionThrough(const QvCstPtr<QvgSurface>& surface1,
                                                 const QvCstPtr<QvgSurface>& surface2,
                                                 const std::vector<QvgVector3d>& points) {
  QvgIntersectionCurve* const curve = new QvgIntersectionCurve(surface1, surface2);
  double length = 0;
  for (std::size_t i = 0; i < points.size(); ++i) {
    QvgChartPoint point;
    point.point = points[i];
    if (i > 0) length += points[i].Distance(points[i - 1]);
    point.parameter = length;
    point.SetOnSurface1(!QvFailed(QvgDropPointOnSurface(*surface1, points[i], point.uv[0])));
    point.SetOnSurface2(!QvFailed(QvgDropPointOnSurface(*surface2, points[i], point.uv[1])));
    curve->ChartPoint().Add(point);
  }
  for (QvgChartPoint& point : curve->ChartPoint()) point.parameter /= length;
  curve->SetChartParam(QvgParam1d({0, 1}, 1, 0));
  return curve;
}

/// Any surface, from what its Create asks for.
template <class Surface, class... Argument>
QvCstPtr<QvgSurface> NewSurface(Argument... arguments) {
  // The result comes back through the last argument of Create; its status isn't looked at, so the
  // pointer starts as null.
  Surface* surface = nullptr;
  Surface::Create(arguments..., surface);
  return surface;
}

/// A wavy sheet: z over [0, 10] x [0, 10], with x and y as parameters.
inline QvCstPtr<QvgSurface> NewPatch(double slope, double wave) {
  constexpr int kSpans = 5, kDegree = 3, kPoles = kSpans + kDegree;
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  // The knots written out with their repeats: 0 four times, 2, 4, 6, 8, then 10 four times. That
  // makes 12, the 8 poles plus degree plus 1.
  std::vector<double> all(kDegree, 0.0);
  for (int i = 0; i <= kSpans; ++i) {
    knots.Add(2.0 * i);
    mults.Add(i == 0 || i == kSpans ? kDegree + 1 : 1);
    all.push_back(2.0 * i);
  }
  all.insert(all.end(), kDegree, 10.0);
  // The mean of the three inner knots of pole i: 0, 2/3, 2 and so on up to 10. Poles placed there
  // make x equal u and y equal v exactly; evenly spaced ones would not. The slope is exact too,
  // while the sine only shapes the poles.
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
