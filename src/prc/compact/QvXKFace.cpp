/*
 * Turns the record of a face back into a surface. QvXKFace::Make picks an empty kind by its
 * number, the kind's Deserialize or DeserializeFront fills it, and CreateQvFace puts the surface
 * on the face. The analytic records hold only what the boundary cannot tell, such as a normal, an
 * axis or a centre; position, radius and seam are worked out from the vertices and curves of the
 * coedges. The loops therefore have to be on the face before CreateQvFace is called, except for
 * the generic kind, whose record holds the entire surface.
 */
#include "prc/compact/QvXKFace.h"

#include "brep/QvLoop.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/core/QvgAdditionalData.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgGeom.h"
#include "prc/compact/QvXKFaceKinds.h"
#include "prc/compact/QvXKIsoBSplineSurface.h"
#include "prc/compact/QvXKRecordReader.h"

int XKSetIsoFaceInformation(QvFace& face, const unsigned int* value) {
  const QvPtr<QvgAdditionalDataBaseTypes> mark = new QvgAdditionalDataBaseTypes(
      kIsoFaceInformation, /*copied=*/true, /*serialized=*/false);
  // The number is optional: without one the mark carries just its letter, so a reader of the mark
  // has to check that there is a number. The mark goes along with copies of the face but is not
  // written to a file.
  if (value) mark->iValues().Add(static_cast<int>(*value));
  mark->cValues().Add('I');
  face.AddAdditionalData(mark);
  return 0;
}

// ---- What several kinds do ---------------------------------------------------------------------

QvgVector3d QvXKFirstPoint(const QvCoEdge& coedge) {
  // Start and End belong to the edge. A coedge that runs against its loop is entered at the edge's
  // end, so the two are swapped.
  const bool runsAlong = coedge.OrientationWithLoop() == QvSense::kSame;
  return (runsAlong ? coedge.Start() : coedge.End())->Point3d();
}

QvgVector3d QvXKLastPoint(const QvCoEdge& coedge) {
  const bool runsAlong = coedge.OrientationWithLoop() == QvSense::kSame;
  return (runsAlong ? coedge.End() : coedge.Start())->Point3d();
}

// Adds up unit vectors that point from the boundary back to the axis, so the sum points away from
// the face and the seam does not cut through it. A point at {5, 0, 3} about the z axis contributes
// {-1, 0, 0}. `axis` must have unit length. The sum is not normalized and may be zero, for
// instance when the points lie evenly all around.
QvgVector3d QvXKDirectionOfSeam(const QvFace& face, const QvgVector3d& axisPoint,
                                const QvgVector3d& axis) {
  QvgVector3d sum;
  const auto leave = [&](const QvgVector3d& point) {
    QvgVector3d out = point - axisPoint;
    out -= out.dot(axis) * axis;
    // A point on the axis has no direction away from it and is left out.
    if (!QvFailed(out.normalize())) sum -= out;
  };
  QvSArray<QvPtr<QvCoEdge>> coedges;
  face.GetCoEdges(coedges);
  for (const QvPtr<QvCoEdge>& coedge : coedges) {
    const QvPtr<QvgCurve> curve = coedge->Curve3d();
    QvgVector3d middle;
    if (!curve) continue;
    leave(coedge->Start()->Point3d());
    // The vertices alone do not tell to which side an edge bulges, so its middle counts as well.
    // If it cannot be evaluated, the vertex still counts.
    if (!QvFailed(curve->EvaluatePoint(coedge->Edge()->GetInterval().Mid(), QvgMath::TolEvalPt(),
                                       /*onExtension=*/false, middle))) {
      leave(middle);
    }
  }
  return sum;
}

enum_QvStatus QvXKSetPlane(QvFace& face, const QvgVector3d& origin, const QvgVector3d& normal) {
  QvgAxis2Placement placement;
  QvPtr<QvgPlane> plane;
  QV_RETURN_IF_FAILED(placement.Init(origin, {1, 0, 0}, normal, /*fromZ=*/true));
  QV_RETURN_IF_FAILED(QvgPlane::Create(placement, QvOut(plane)));
  face.SetSurface(plane);
  return kStatusOk;
}

enum_QvStatus QvXKSetCylinder(QvFace& face, const QvgAxis2Placement& placement, double radius) {
  QvPtr<QvgCylinder> cylinder;
  QV_RETURN_IF_FAILED(QvgCylinder::Create(placement, radius, QvOut(cylinder)));
  // U is rescaled from an angle to the length along the circle, V stays as it is. At radius 2, U
  // runs from 0 to about 12.566. A radius of zero would leave U without any width, so the
  // parameters are then left alone.
  if (radius != 0.0) {
    const QvgDomain domain = cylinder->GetDomain();
    QV_RETURN_IF_FAILED(cylinder->Reparameterize(
        {{0.0, domain.Min().y}, {QvgMath::Pi2() * radius, domain.Max().y}}));
  }
  face.SetSurface(cylinder);
  return kStatusOk;
}

enum_QvStatus QvXKSetSphere(QvFace& face, const QvgAxis2Placement& placement, double radius) {
  QvPtr<QvgSphere> sphere;
  // A quarter of a great circle. Both parameters become lengths: at radius 2, V runs from about
  // -3.1416 to 3.1416 between the poles and U from 0 to 12.566 around the equator.
  const double quarter = QvgMath::Pi_2() * radius;
  QV_RETURN_IF_FAILED(QvgSphere::Create(placement, radius, QvOut(sphere)));
  QV_RETURN_IF_FAILED(sphere->Reparameterize({{0.0, -quarter}, {4.0 * quarter, quarter}}));
  face.SetSurface(sphere);
  return kStatusOk;
}

enum_QvStatus QvXKSetCone(QvFace& face, const QvgAxis2Placement& placement, double radius,
                          double semiAngleDegrees) {
  // A cone that does not open has no apex, so it becomes a cylinder. Its parameters stay as Create
  // made them, unlike in QvXKSetCylinder.
  if (std::fabs(semiAngleDegrees) < QvgMath::ZeroTol()) {
    QvPtr<QvgCylinder> cylinder;
    QV_RETURN_IF_FAILED(QvgCylinder::Create(placement, radius, QvOut(cylinder)));
    face.SetSurface(cylinder);
    return kStatusOk;
  }
  QvPtr<QvgCone> cone;
  QV_RETURN_IF_FAILED(
      QvgCone::Create(placement, radius, semiAngleDegrees, /*insideOut=*/false, QvOut(cone)));
  const double apex = cone->VNullRadius(), endless = QvgMath::Infinite();
  if (std::fabs(apex) < endless) {
    // The surface is cut at the apex, which leaves one of the two halves of the cone. The half
    // kept is the one with V = 0: an apex at 5 keeps everything below 5, one at -5 everything
    // above -5.
    const double min = apex > 0.0 ? -endless : apex, max = apex > 0.0 ? apex : endless;
    QV_RETURN_IF_FAILED(cone->Trim({{0.0, min}, {360.0, max}}));
  }
  face.SetSurface(cone);
  return kStatusOk;
}

// ---- The analytic kinds ------------------------------------------------------------------------

void QvXKPlane::SetNormal(const QvgVector3d& normal) {
  // The length of 1 gives Z back from X and Y, and of normal.z only the sign is used: {0.6, 0, -1}
  // becomes {0.6, 0, -0.8}. Rounding on the grid may carry x² + y² a little over 1, and without
  // fabs the root would then be no number.
  const double z = std::sqrt(std::fabs(1.0 - normal.x * normal.x - normal.y * normal.y));
  m_normal = {normal.x, normal.y, normal.z < 0.0 ? -z : z};
}

int QvXKPlane::DeserializeFront(QvXKRecordReader& reader) {
  double x = 0.0, y = 0.0;
  bool isUp = false;
  if (!reader.Read(x, y, isUp)) return 0;
  // The 1.0 and -1.0 only carry the sign; SetNormal works out the real Z.
  SetNormal({x, y, isUp ? 1.0 : -1.0});
  return 1;
}

enum_QvStatus QvXKPlane::CreateQvFace(QvFace& face) {
  QvSArray<QvPtr<QvCoEdge>> coedges;
  face.GetCoEdges(coedges);
  if (coedges.GetSize() == 0) return QvReported(kStatusNullPointer);
  // The record has no position, since any vertex of the face lies on its plane.
  return QvXKSetPlane(face, coedges[0]->Start()->Point3d(), m_normal);
}

int QvXKAnaCylinder::Deserialize(QvXKRecordReader& reader) {
  // The order of the two reads is that of the record, and the axis is not read once the point has
  // failed.
  return reader.DeserializeQvXKCompressedPoint(m_point) &&
         reader.DeserializeQvXKCompressedPoint(m_axis);
}

enum_QvStatus QvXKAnaCylinder::CreateQvFace(QvFace& face) {
  QvgVector3d axis = m_axis;
  QV_RETURN_IF_FAILED(axis.normalize());
  QvSArray<QvPtr<QvCoEdge>> coedges;
  face.GetCoEdges(coedges);
  if (coedges.GetSize() == 0) return QvReported(kStatusNullPointer);
  // A single coedge without a curve gives QvXKDirectionOfSeam nothing to go by, so the face gets a
  // plane through its vertex instead.
  if (coedges.GetSize() == 1 && !coedges[0]->Curve3d()) {
    return QvXKSetPlane(face, coedges[0]->Start()->Point3d(), {1, 0, 0});
  }
  double radius = 0.0;
  for (const QvPtr<QvCoEdge>& coedge : coedges) {
    double distance = 0.0;
    QV_RETURN_IF_FAILED(
        QvgGeomDistance_LinePoint(m_point, axis, QvXKFirstPoint(*coedge), distance));
    // The radius is the mean distance of the vertices from the axis, which evens out their
    // rounding: 2.001 and 1.999 give 2.
    radius += distance / coedges.GetSize();
  }
  QvgAxis2Placement placement;
  QV_RETURN_IF_FAILED(
      placement.Init(m_point, QvXKDirectionOfSeam(face, m_point, axis), axis, /*fromZ=*/true));
  return QvXKSetCylinder(face, placement, radius);
}

int QvXKAnaCone::Deserialize(QvXKRecordReader& reader) {
  return reader.DeserializeQvXKCompressedPoint(m_point) &&
         reader.DeserializeQvXKCompressedPoint(m_apex);
}

enum_QvStatus QvXKAnaCone::CreateQvFace(QvFace& face) {
  QvSArray<QvPtr<QvCoEdge>> coedges;
  face.GetCoEdges(coedges);
  if (coedges.GetSize() == 0) return QvReported(kStatusNullPointer);
  QvgVector3d axis = m_apex - m_point;
  // With the point on the apex there is no axis, and a plane through that point takes the place of
  // the cone.
  if (QvFailed(axis.normalize())) return QvXKSetPlane(face, m_point, {1, 0, 0});

  // The cone is measured where the face is widest.
  double height = 0.0;
  QvgVector3d rim;
  for (const QvPtr<QvCoEdge>& coedge : coedges) {
    const QvgVector3d point = QvXKFirstPoint(*coedge);
    // Signed height above the apex. The axis leads from m_point to the apex, so vertices on the
    // side of m_point get a negative one.
    const double t = (point - m_apex).dot(axis);
    if (std::fabs(t) <= std::fabs(height)) continue;
    height = t;
    rim = point;
  }
  // All vertices are level with the apex, so no opening angle can be measured.
  if (height == 0.0) return QvReported(kStatusNoSolution);
  const QvgVector3d base = m_apex + height * axis;
  const double radius = rim.Distance(base);
  // A rim of radius 3 at a height of -3 gives 45 degrees. The sign of the height goes into the
  // direction of Z below, not into the angle.
  const double semiAngle = std::atan(radius / std::fabs(height)) * 180.0 / QvgMath::Pi();
  // Z leads from the apex to the base, also for a face on the other side of the apex.
  QvgAxis2Placement placement;
  QV_RETURN_IF_FAILED(placement.Init(base, QvXKDirectionOfSeam(face, base, axis),
                                     height > 0.0 ? axis : -axis, /*fromZ=*/true));
  return QvXKSetCone(face, placement, radius, semiAngle);
}

int QvXKAnaSphere::Deserialize(QvXKRecordReader& reader) {
  return reader.DeserializeQvXKCompressedPoint(m_centre);
}

enum_QvStatus QvXKAnaSphere::CreateQvFace(QvFace& face) {
  QvSArray<QvPtr<QvCoEdge>> coedges;
  face.GetCoEdges(coedges);
  if (coedges.GetSize() == 0) return QvReported(kStatusNullPointer);
  // The seam lies opposite to the vertices, and the poles beside them.
  QvgVector3d toFace;
  for (const QvPtr<QvCoEdge>& coedge : coedges) toFace += coedge->Start()->Point3d() - m_centre;
  // Vertices opposite to each other cancel out, and any direction will do then.
  if (QvFailed(toFace.normalize())) toFace = {1, 1, 1};
  QvgAxis2Placement across, placement;
  // This first placement only serves to find a direction at a right angle to the seam, which
  // becomes the polar axis. In the second one X is held fixed, so the seam stays exactly opposite
  // to the face and both poles lie a quarter turn from it.
  QV_RETURN_IF_FAILED(across.InitFromZDirection(m_centre, -toFace));
  QV_RETURN_IF_FAILED(placement.Init(m_centre, -toFace, across.GetXDirection(), /*fromZ=*/false));
  return QvXKSetSphere(face, placement, m_centre.Distance(coedges[0]->Start()->Point3d()));
}

int QvXKAnaGenericFace::Deserialize(QvXKRecordReader& reader) {
  QvPtr<QvgSurface> surface;
  if (!reader.Father().DeserializeSurface2(surface, /*record=*/false)) return 0;
  // Set only after the whole surface was read, so a failed read leaves the member as it was.
  m_surface = surface;
  return 1;
}

enum_QvStatus QvXKAnaGenericFace::CreateQvFace(QvFace& face) {
  // The face gets the very surface that this record holds, not a copy.
  face.SetSurface(m_surface);
  return m_surface ? kStatusOk : kStatusNullPointer;
}

// ---- Making a kind -----------------------------------------------------------------------------

static std::unique_ptr<QvXKFace> stMake(unsigned int id) {
  // Only kinds that can stand in a record have a case. The number of a mere family, such as
  // kTypeXKBSplineSurface, gives null just as an unknown one does.
  switch (id) {
    case kTypeXKIsoPlane: return std::make_unique<QvXKIsoPlane>();
    case kTypeXKIsoCylinder: return std::make_unique<QvXKIsoCylinder>();
    case kTypeXKIsoCone: return std::make_unique<QvXKIsoCone>();
    case kTypeXKIsoSphere: return std::make_unique<QvXKIsoSphere>();
    case kTypeXKIsoTorus: return std::make_unique<QvXKIsoTorus>();
    case kTypeXKIsoBSplineSurface: return std::make_unique<QvXKIsoBSplineSurface>();
    case kTypeXKAnaPlane: return std::make_unique<QvXKAnaPlane>();
    case kTypeXKAnaCylinder: return std::make_unique<QvXKAnaCylinder>();
    case kTypeXKAnaCone: return std::make_unique<QvXKAnaCone>();
    case kTypeXKAnaSphere: return std::make_unique<QvXKAnaSphere>();
    case kTypeXKAnaTorus: return std::make_unique<QvXKAnaTorus>();
    case kTypeXKAnaBSplineSurface: return std::make_unique<QvXKAnaBSplineSurface>();
    case kTypeXKAnaGenericFace: return std::make_unique<QvXKAnaGenericFace>();
    default: return nullptr;
  }
}

int QvXKFace::Make(QvXKRecordReader& reader, unsigned int id, std::unique_ptr<QvXKFace>& face) {
  // Whatever `face` held before is given up, also on failure, when it ends up null. The new kind
  // is still empty: its record has to be read before CreateQvFace can use it.
  face = stMake(id);
  return face ? 1 : reader.Father().Fail();
}
