#include "prc/compact/QvXKIsoSides.h"

#include "brep/QvLoop.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/shape/QvgGeom.h"
#include "prc/compact/QvXKFace.h"

enum_QvStatus QvXKIsoSides::Take(const QvFace& face) {
  const QvSArray<QvPtr<QvCoEdge>>& coedges = face.Loops()[0]->CoEdges();
  for (int i = 0; i < 2; ++i) {
    coedge[i] = coedges[i];
    curve[i] = coedges[i]->Curve3d();
    if (!curve[i]) return QvReported(kStatusNullPointer);
    const auto* const found = QvCast<QvgCircle>(curve[i].Value());
    isCircle[i] = found != nullptr;
    if (!found) continue;
    QvgVector3d scale;
    QV_RETURN_IF_FAILED(found->GetData(placement[i], radius[i], scale));
  }
  return kStatusOk;
}

enum_QvStatus QvXKSetIsoPlane(QvFace& face, const QvXKIsoSides& sides) {
  const QvgVector3d corner = QvXKFirstPoint(*sides.coedge[0]);
  QvgVector3d first = QvXKLastPoint(*sides.coedge[0]) - corner;
  QvgVector3d second = QvXKLastPoint(*sides.coedge[1]) - corner;
  first.normalize();
  second.normalize();
  const bool isReversed = face.Loops()[0]->OrientationWithSurface() != QvSense::kSame;
  return QvXKSetPlane(face, corner, isReversed ? second * first : first * second);
}

// How far the beginning of an arc bends away from its chord.
static double stBend(const QvgCurve& arc) {
  const QvgInterval range = arc.GetInterval();
  QvgVector3d points[3];
  double distance = 0.0;
  for (int i = 0; i < 3; ++i) {
    arc.EvaluatePoint(range.ParameterAt(i / 4.0), QvgMath::TolEvalPt(), false, points[i]);
  }
  QvgGeomDistance_LinePoint(points[0], points[2] - points[0], points[1], distance);
  return distance;
}

// Whether the surface looks along the circle's axis.  Seen from there its loop runs anticlockwise,
// or tells that it does not.
static bool stLooksAlongAxis(const QvFace& face, const QvXKIsoSides& sides, int base) {
  const QvgInterval range = sides.curve[base]->GetInterval();
  const QvgVector3d centre = sides.placement[base].GetLocation();
  QvgVector3d from, to;
  sides.curve[base]->EvaluatePoint(range.Min(), QvgMath::TolEvalPt(), false, from);
  sides.curve[base]->EvaluatePoint(range.ParameterAt(0.25), QvgMath::TolEvalPt(), false, to);
  const double turn = ((from - centre) * (to - centre)).dot(sides.placement[base].GetZDirection());

  // The loop turns left at the corner where the circle and the ruling meet.
  const QvCoEdge& ruling = *sides.coedge[1 - base];
  const QvgVector3d corner = QvXKLastPoint(*sides.coedge[0]);
  const double outward = (corner - centre).dot(QvXKLastPoint(ruling) - QvXKFirstPoint(ruling));
  const bool isReversed = face.Loops()[0]->OrientationWithSurface() != QvSense::kSame;
  const bool isAgainst = sides.coedge[base]->OrientationWithLoop() != QvSense::kSame;
  return ((turn > 0.0) == (outward > 0.0)) == ((base == 1) == (isReversed == isAgainst));
}

enum_QvStatus QvXKSetIsoCone(QvFace& face, const QvXKIsoSides& sides) {
  if (!sides.isCircle[0] && !sides.isCircle[1]) return QvXKSetIsoPlane(face, sides);
  int base = sides.isCircle[0] ? 0 : 1;
  if (sides.isCircle[0] && sides.isCircle[1]) {
    base = stBend(*sides.curve[0]) > stBend(*sides.curve[1]) ? 0 : 1;
  }
  const QvgAxis2Placement& placement = sides.placement[base];
  const double radius = sides.radius[base];
  QvgVector3d ends[2];
  QV_RETURN_IF_FAILED(sides.curve[1 - base]->GetEnds(ends[0], ends[1]));

  // The ruling leads from the base to another height and another distance from the axis.
  double height[2], distance[2];
  const QvgVector3d centre = placement.GetLocation(), axis = placement.GetZDirection();
  for (int i = 0; i < 2; ++i) {
    const QvgVector3d way = ends[i] - centre;
    height[i] = way.dot(axis);
    distance[i] = (way - height[i] * axis).length();
  }
  const int rim = std::fabs(distance[1] - radius) < std::fabs(distance[0] - radius) ? 1 : 0;
  const int other = 1 - rim;
  const QvgVector3d toRim = ends[rim] - centre, toOther = ends[other] - centre;
  // Beyond the apex the ruling runs on the other side of the axis.
  const bool passesApex = (toRim - height[rim] * axis).dot(toOther - height[other] * axis) < 0.0;
  const double growth = (passesApex ? -distance[other] : distance[other]) - distance[rim];
  double rise = height[other] - height[rim];
  if (growth == 0.0 && rise == 0.0) return QvReported(kStatusNoSolution);
  // A side as long as the tolerance is a hundred steps of the grid: one that rises by less may have
  // come to fall.  The loop then tells to which side the cone opens, and the points how far; it has
  // to rise, and nobody sees a millionth of its width.
  constexpr double kSteepestRounding = 0.01, kLeast = 1e-6;
  const double width = std::fabs(growth);
  if (std::fabs(rise) < kSteepestRounding * width) {
    const bool falls = (growth > 0.0) == stLooksAlongAxis(face, sides, base);
    rise = std::copysign(std::fmax(std::fabs(rise), kLeast * width), falls ? -1.0 : 1.0);
  }
  return QvXKSetCone(face, placement, radius, std::atan(growth / rise) * 180.0 / QvgMath::Pi());
}
