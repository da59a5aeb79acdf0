// The iso kinds.  The curves of the first two sides tell the surface: a circle is a line of the
// surface round its axis, and what stands on it leads along or through the surface.
#include "brep/QvLoop.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/shape/QvgGeom.h"
#include "prc/compact/QvXKFace.h"
#include "prc/compact/QvXKIsoSides.h"
#include "prc/compact/QvXKRecordReader.h"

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
  const double rise = height[other] - height[rim];
  if (rise == 0.0) return QvReported(kStatusNoSolution);
  return QvXKSetCone(face, placement, radius, std::atan(growth / rise) * 180.0 / QvgMath::Pi());
}

namespace {

class QvXKIsoPlane : public QvXKFace {
 public:
  bool IsIsoFace() const override { return true; }
  int DeserializeFront(QvXKRecordReader& reader) override {
    return QvXKReadNormal(reader, m_normal);
  }
  enum_QvStatus CreateQvFace(QvFace& face) override {
    return QvXKSetPlane(face, face.Loops()[0]->CoEdges()[0]->Start()->Point3d(), m_normal);
  }

 private:
  QvgVector3d m_normal;
};

class QvXKIsoCone : public QvXKFace {
 public:
  bool IsIsoFace() const override { return true; }
  enum_QvStatus CreateQvFace(QvFace& face) override {
    QvXKIsoSides sides;
    QV_RETURN_IF_FAILED(sides.Take(face));
    return QvXKSetIsoCone(face, sides);
  }
};

class QvXKIsoCylinder : public QvXKFace {
 public:
  bool IsIsoFace() const override { return true; }
  enum_QvStatus CreateQvFace(QvFace& face) override {
    QvXKIsoSides sides;
    QV_RETURN_IF_FAILED(sides.Take(face));
    if (!sides.isCircle[0] && !sides.isCircle[1]) return QvXKSetIsoPlane(face, sides);
    // Of two circles one stands for a straight line, and its chord lies nearer to it.
    int base = sides.isCircle[0] ? 0 : 1;
    if (sides.isCircle[0] && sides.isCircle[1]) base = Rise(sides, 0) >= Rise(sides, 1) ? 0 : 1;

    const QvCoEdge& ruling = *sides.coedge[1 - base];
    const QvgAxis2Placement& circle = sides.placement[base];
    QvgVector3d axis = ruling.End()->Point3d() - ruling.Start()->Point3d();
    if (QvFailed(axis.normalize())) axis = circle.GetZDirection();
    if (axis.dot(circle.GetZDirection()) < 0.0) axis = -axis;
    QvgAxis2Placement placement;
    QV_RETURN_IF_FAILED(
        placement.Init(circle.GetLocation(), circle.GetXDirection(), axis, /*fromZ=*/true));
    return QvXKSetCylinder(face, placement, sides.radius[base]);
  }

 private:
  // How far the arc rises above its chord.
  static double Rise(const QvXKIsoSides& sides, int i) {
    QvgVector3d start, end, middle;
    sides.curve[i]->GetEnds(start, end);
    sides.curve[i]->EvaluatePoint(sides.curve[i]->GetInterval().Mid(), QvgMath::TolEvalPt(), false,
                                  middle);
    return middle.Distance((start + end) / 2.0);
  }
};

class QvXKIsoSphere : public QvXKFace {
 public:
  bool IsIsoFace() const override { return true; }
  enum_QvStatus CreateQvFace(QvFace& face) override {
    QvXKIsoSides sides;
    QV_RETURN_IF_FAILED(sides.Take(face));
    if (!sides.isCircle[0] || !sides.isCircle[1]) return QvXKSetIsoPlane(face, sides);
    // The lines towards the poles are great circles.
    const int great = sides.radius[0] > sides.radius[1] ? 0 : 1;
    return QvXKSetSphere(face, sides.placement[great], sides.radius[great]);
  }
};

}  // namespace

std::unique_ptr<QvXKFace> QvXKMakeIsoFace(unsigned int id) {
  switch (id) {
    case kTypeXKIsoPlane:
      return std::make_unique<QvXKIsoPlane>();
    case kTypeXKIsoCylinder:
      return std::make_unique<QvXKIsoCylinder>();
    case kTypeXKIsoCone:
      return std::make_unique<QvXKIsoCone>();
    case kTypeXKIsoSphere:
      return std::make_unique<QvXKIsoSphere>();
    default:
      return nullptr;
  }
}
