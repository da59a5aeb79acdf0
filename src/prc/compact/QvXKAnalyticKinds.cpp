/*
 * Chooses the record in which a face with fully stored loops is packed. For a face with loops,
 * stMakeKind proposes a small record by the class of the surface, with points rounded to the
 * packing's grid. QvXKMakeAnalyticKind then rebuilds the surface from that record on a copy of the
 * face as the reader will see it, and keeps the record if the result matches. A proposal that is
 * null or fails this comparison is replaced by the whole surface, so the makers may give up
 * whenever a shape doesn't suit them.
 */
#include "prc/compact/QvXKAnalyticKinds.h"

#include <algorithm>

#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "prc/compact/QvXKCurveEncoder.h"
#include "prc/compact/QvXKFaceAsRead.h"
#include "prc/compact/QvXKFaceKinds.h"

// The stretch of an axis along which the face lies, and its largest distance from there.
struct Extent {
  double min = 0.0, max = 0.0;
  double radius = 0.0;

  // The length to give an axis: heights from 2 to 10 and a radius of 3 make 8. A flat, wide face
  // gets its radius instead, so that its axis isn't too short for the grid.
  double Size() const { return std::max(max - min, radius); }
};

// Samples the start and the middle of each coedge, so the result is an estimate and not a bound.
// The axis must have unit length, or the heights would not be distances. Without coedges
// everything stays 0.
static Extent stMeasure(const QvFace& face, const QvgVector3d& origin, const QvgVector3d& axis) {
  Extent extent;
  bool isFirst = true;
  QvSArray<QvPtr<QvCoEdge>> coedges;
  face.GetCoEdges(coedges);
  for (const QvPtr<QvCoEdge>& coedge : coedges) {
    const QvPtr<QvgCurve> curve = QvXKCurveAlongLoop(face, *coedge);
    // Stands in for the middle when the coedge has no curve.
    QvgVector3d middle = coedge->Start()->Point3d();
    if (curve) {
      curve->EvaluatePoint(curve->GetInterval().Mid(), QvgMath::TolEvalPt(), false, middle);
    }
    for (const QvgVector3d& point : {coedge->Start()->Point3d(), middle}) {
      const double height = (point - origin).dot(axis);
      // The first point sets both limits. Starting from 0 would draw in the origin, which may lie
      // far from the face.
      extent.min = isFirst ? height : std::min(extent.min, height);
      extent.max = isFirst ? height : std::max(extent.max, height);
      extent.radius = std::max(extent.radius, (point - origin - height * axis).length());
      isFirst = false;
    }
  }
  return extent;
}

// Signs don't matter: (-2, 2, 2) is a mirror image and still even. Unequal factors would turn
// circles into ellipses, which these records can't express.
static bool stIsEven(const QvgVector3d& scale) {
  return QvgMath::IsEqual(std::fabs(scale.x), std::fabs(scale.y)) &&
         QvgMath::IsEqual(std::fabs(scale.x), std::fabs(scale.z));
}

// An axis on a grid tilts: the less, the longer it is.

static std::unique_ptr<QvXKFace> stMakeCylinder(const QvXKPacking& packing, const QvFace& face,
                                                const QvgCylinder& cylinder) {
  QvgAxis2Placement placement;
  QvgVector3d scale;
  double radius = 0.0;
  if (QvFailed(cylinder.GetData(placement, radius, scale)) || !stIsEven(scale)) return nullptr;
  const QvgVector3d origin = placement.GetLocation(), axis = placement.GetZDirection();
  const Extent extent = stMeasure(face, origin, axis);
  const double grid = packing.XKVertexSerialTol();
  // The record gets the middle of the stretch and an axis vector, but no radius. For heights from
  // 2 to 10 and a radius of 3, the point lies at height 6 and the vector is 8 long before
  // rounding.
  return std::make_unique<QvXKAnaCylinder>(
      GetCompactPt(origin + (extent.min + extent.max) / 2.0 * axis, grid),
      GetCompactPt(extent.Size() * axis, grid));
}

static std::unique_ptr<QvXKFace> stMakeCone(const QvXKPacking& packing, const QvFace& face,
                                            const QvgCone& cone) {
  QvgVector3d apex;
  // The apex lies on the local z axis, on the side that InsideOut selects. One at infinity has no
  // point to store, so the face then goes whole.
  const double height = (cone.InsideOut() ? -1.0 : 1.0) * cone.VNullRadius();
  const QvgTransform& transform = cone.GetTransform();
  if (!stIsEven(transform.GetScale()) || std::fabs(height) >= QvgMath::Infinite() ||
      QvFailed(transform.TransformAnalyticPoint({0, 0, height}, apex))) {
    return nullptr;
  }
  const QvgVector3d axis = transform.GetZDirection();
  const Extent extent = stMeasure(face, apex, axis);
  // Heights count from the apex here, and the face may lie on its negative side: -6 to -2 gives 6.
  const double farthest = std::max(std::fabs(extent.min), std::fabs(extent.max));
  const double length = std::max(farthest, extent.radius);
  const double grid = packing.XKVertexSerialTol();
  return std::make_unique<QvXKAnaCone>(GetCompactPt(apex + length * axis, grid),
                                       GetCompactPt(apex, grid));
}

static std::unique_ptr<QvXKFace> stMakeSphere(const QvXKPacking& packing, const QvgSphere& sphere) {
  QvgAxis2Placement placement;
  QvgVector3d scale;
  double radius = 0.0;
  if (QvFailed(sphere.GetData(placement, radius, scale)) || !stIsEven(scale)) return nullptr;
  return std::make_unique<QvXKAnaSphere>(
      GetCompactPt(placement.GetLocation(), packing.XKVertexSerialTol()));
}

// Whether the reader will take each loop for a tip: its only edge is stored as a line that stays in
// its vertex, whatever curve it has here.
static bool stHasOnlyTips(const QvXKPacking& packing, const QvFace& face) {
  // Looks at the stored records of the edges and not at their geometry, so those must exist by
  // now. Each loop needs at least one coedge, as the first is fetched before they are counted.
  const auto& loops = face.Loops();
  return std::all_of(loops.begin(), loops.end(), [&](const QvPtr<QvLoop>& loop) {
    const QvCoEdge& first = *loop->CoEdges()[0];
    const QvXKCurve* const curve = packing.XKGetTarget(first.Edge())->GetXKCurve();
    return loop->CoEdges().GetSize() == 1 && curve && curve->IsLine() &&
           first.Start() == first.End();
  });
}

static std::unique_ptr<QvXKFace> stMakeTorus(const QvXKPacking& packing, const QvFace& face,
                                             const QvgTorus& torus) {
  QvgAxis2Placement placement;
  QvgVector3d scale;
  double major = 0.0, minor = 0.0;
  if (QvFailed(torus.GetData(placement, major, minor, scale)) || !stIsEven(scale)) return nullptr;
  // Its record would hold another point.  It travels whole: tips don't show whether the reader's
  // surface is the same.
  if (stHasOnlyTips(packing, face)) return nullptr;
  // What leads away from the face stands on the grid; the other direction is stored in full.
  const double size = std::fabs(scale.x), grid = packing.XKVertexSerialTol();
  const QvgVector3d centre = placement.GetLocation(), axis = placement.GetZDirection();
  // Faces from PRC skip the search for a seam. Whenever no usable direction results, the
  // placement's own x serves.
  QvgVector3d x = packing.FromPrc() ? QvgVector3d() : QvXKDirectionOfSeam(face, centre, axis);
  if (QvFailed(x.normalize())) x = placement.GetXDirection();
  const QvgVector3d toTube = GetCompactPt(size * major * x, grid);
  // The cross product is taken with the rounded vector, so that y is exactly perpendicular to what
  // is stored. With the axis along z, a major radius of 10 and a minor one of 2, toTube is (10, 0,
  // 0) and the last vector (0, 2, 0). If toTube rounds to zero, y has no direction and the face
  // goes whole.
  QvgVector3d y = axis * toTube;
  if (QvFailed(y.normalize())) return nullptr;
  return std::make_unique<QvXKAnaTorus>(GetCompactPt(centre, grid), toTube, size * minor * y);
}

static std::unique_ptr<QvXKFace> stMakeKind(const QvXKPacking& packing, const QvFace& face) {
  const QvgSurface* const surface = face.Surface();
  if (QvCast<QvgPlane>(surface)) {
    QvgVector3d normal;
    // A plane has the same normal everywhere, so a corner of the domain will do. The record gets
    // no position.
    if (QvFailed(surface->EvaluateNormal(surface->GetDomain().Min(),
                                         packing.XKEvaluateTolForCompactData(),
                                         /*onExtension=*/false, normal))) {
      return nullptr;
    }
    return std::make_unique<QvXKAnaPlane>(normal);
  }
  if (const auto* cylinder = QvCast<QvgCylinder>(surface)) {
    return stMakeCylinder(packing, face, *cylinder);
  }
  if (const auto* cone = QvCast<QvgCone>(surface)) return stMakeCone(packing, face, *cone);
  if (const auto* sphere = QvCast<QvgSphere>(surface)) return stMakeSphere(packing, *sphere);
  if (const auto* torus = QvCast<QvgTorus>(surface)) return stMakeTorus(packing, face, *torus);
  if (const auto* spline = QvCast<QvgBSplineSurface>(surface)) {
    auto record = std::make_unique<QvXKAnaBSplineSurface>();
    // A spline that AddInfos can't take falls through to null.
    if (record->Spline().AddInfos(*spline, packing)) return record;
  }
  return nullptr;
}

// As in plain bodies.  A face without loops is what its domain leaves of the surface.
static std::unique_ptr<QvXKFace> stMakeWhole(const QvFace& face) {
  if (!face.Surface()) return nullptr;
  if (face.Loops().GetSize() > 0 || face.SameUVDomainAsSurface()) {
    return std::make_unique<QvXKAnaGenericFace>(face.Surface());
  }
  QvPtr<QvgSurface> part;
  // Trimming changes the surface, and the face's own must stay as it is.
  if (QvFailed(face.Surface()->Copy(QvOut(part)))) return nullptr;
  if (QvFailed(part->Trim(face.GetUVDomain()))) return nullptr;
  return std::make_unique<QvXKAnaGenericFace>(part);
}

std::unique_ptr<QvXKFace> QvXKMakeAnalyticKind(const QvXKPacking& packing, const QvFace& face) {
  if (face.Loops().GetSize() > 0) {
    std::unique_ptr<QvXKFace> record = stMakeKind(packing, face);
    const QvPtr<QvFace> read = QvXKMakeFaceAsRead(packing, face);
    bool isInverse = false;
    if (record && record->GetType() == kTypeXKAnaBSplineSurface) return record;  // as exact as T
    // The order matters: CreateQvFace gives the face its surface, and only then can it be
    // compared. The comparison also finds whether the surface came back with its normal reversed,
    // which the record must note for the reader.
    if (record && !QvFailed(record->CreateQvFace(*read)) &&
        QvXKIsSameSurface(packing, face, *read, isInverse)) {
      record->SetSurfaceOrientaionIsInverse(isInverse);
      return record;
    }
  }
  return stMakeWhole(face);
}
