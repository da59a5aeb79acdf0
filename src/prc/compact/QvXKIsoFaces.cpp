// The iso kinds.  The curves of the first two sides tell the surface: a circle is a line of the
// surface round its axis, and what stands on it leads along or through the surface.
#include "prc/compact/QvXKFaceKinds.h"
#include "prc/compact/QvXKIsoSides.h"

enum_QvStatus QvXKIsoCone::CreateQvFace(QvFace& face) {
  QvXKIsoSides sides;
  QV_RETURN_IF_FAILED(sides.Take(face));
  return QvXKSetIsoCone(face, sides);
}

// How far the arc rises above its chord.
static double stRise(const QvXKIsoSides& sides, int i) {
  QvgVector3d start, end, middle;
  sides.curve[i]->GetEnds(start, end);
  sides.curve[i]->EvaluatePoint(sides.curve[i]->GetInterval().Mid(), QvgMath::TolEvalPt(), false,
                                middle);
  return middle.Distance((start + end) / 2.0);
}

enum_QvStatus QvXKIsoCylinder::CreateQvFace(QvFace& face) {
  QvXKIsoSides sides;
  QV_RETURN_IF_FAILED(sides.Take(face));
  if (!sides.isCircle[0] && !sides.isCircle[1]) return QvXKSetIsoPlane(face, sides);
  // Of two circles one stands for a straight line, and its chord lies nearer to it.
  int base = sides.isCircle[0] ? 0 : 1;
  if (sides.isCircle[0] && sides.isCircle[1]) base = stRise(sides, 0) >= stRise(sides, 1) ? 0 : 1;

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

enum_QvStatus QvXKIsoSphere::CreateQvFace(QvFace& face) {
  QvXKIsoSides sides;
  QV_RETURN_IF_FAILED(sides.Take(face));
  if (!sides.isCircle[0] || !sides.isCircle[1]) return QvXKSetIsoPlane(face, sides);
  // The lines towards the poles are great circles.
  const int great = sides.radius[0] > sides.radius[1] ? 0 : 1;
  return QvXKSetSphere(face, sides.placement[great], sides.radius[great]);
}
