/// An intersection curve through points that lie on both surfaces, as files state it: parameters
/// are lengths of chords, from 0 to 1.
///
///     const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(cylinder, plane, points);
#pragma once

#include <vector>

#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/solvers/QvgFindGuessPoint.h"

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
