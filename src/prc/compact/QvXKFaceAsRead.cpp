/*
 * Rebuilds a packed face from its edges as the reader will get them, then measures how far the
 * copy strays from the model. The copy starts without a surface, and QvXKIsSameSurface answers no
 * until it has one. The two comparisons allow one tolerance, that of the packing. QvXKAreSameEdges
 * pairs coedges by index alone, so the copy must keep the order of loops and coedges.
 */
#include "prc/compact/QvXKFaceAsRead.h"

#include "geometry/shape/QvgSurface.h"
#include "prc/compact/QvXKCurveEncoder.h"
#include "prc/compact/XKGeomUtils.h"

QvPtr<QvFace> QvXKMakeFaceAsRead(const QvXKPacking& packing, const QvFace& face) {
  const QvPtr<QvFace> read = new QvFace;
  for (const QvPtr<QvLoop>& loop : face.Loops()) {
    const QvPtr<QvLoop> readLoop = new QvLoop(loop->OrientationWithSurface());
    read->AddLoop(readLoop);
    for (const QvPtr<QvCoEdge>& coedge : loop->CoEdges()) {
      const QvXKEdge& edge = *packing.XKGetTarget(coedge->Edge());
      // The edge as read runs along the loop of the coedge that created it. If creator and coedge
      // are both kOpposite, the new coedge is still kSame; only a difference makes it kOpposite.
      const bool runsAlong =
          coedge->OrientationWithLoop() == edge.Creator()->OrientationWithLoop();
      const QvPtr<QvCoEdge> readCoedge = new QvCoEdge;
      readCoedge->SetEdge(edge.AsRead());
      readCoedge->SetOrientationWithLoop(runsAlong ? QvSense::kSame : QvSense::kOpposite);
      readLoop->AddCoEdge(readCoedge);
    }
  }
  return read;
}

// The foot of a point on a surface, and the normal there.
static bool stFindFoot(const QvgSurface& surface, const QvgVector3d& point, double tol,
                       QvgVector3d& foot, QvgVector3d& normal) {
  QvTStructArray<QvgProjPtOnSurf> feet;
  if (QvFailed(surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, tol,
                                    /*onExtension=*/true, feet)) ||
      feet.GetSize() == 0) {
    return false;
  }
  foot = feet[0].Point();
  return !QvFailed(surface.EvaluateNormal(feet[0].uv, tol, /*onExtension=*/true, normal));
}

bool QvXKIsSameSurface(const QvXKPacking& packing, const QvFace& face, const QvFace& read,
                       bool& isInverse) {
  const double tol = packing.XKTolForCompactData();
  if (!face.Surface() || !read.Surface()) return false;
  QvSArray<QvPtr<QvCoEdge>> coedges;
  face.GetCoEdges(coedges);
  double sameness = 0.0;
  for (const QvPtr<QvCoEdge>& coedge : coedges) {
    const QvPtr<QvgCurve> curve = QvXKCurveAlongLoop(face, *coedge);
    if (!curve) continue;
    for (const double place : {0.3, 0.8}) {
      QvgVector3d point, foot, normal, readFoot, readNormal;
      if (QvFailed(curve->EvaluatePoint(curve->GetInterval().ParameterAt(place), tol / 100,
                                        /*onExtension=*/false, point)) ||
          !stFindFoot(*face.Surface(), point, tol / 100, foot, normal)) {
        // Where the model itself gives no answer, the place doesn't count; a miss on the read
        // surface below settles the matter.
        continue;
      }
      // Starts from the foot, not from the curve's point, so that the edge's own gap from its face
      // isn't held against the read surface.
      if (!stFindFoot(*read.Surface(), foot, tol / 100, readFoot, readNormal) ||
          foot.Distance(readFoot) > tol) {
        return false;
      }
      sameness += normal.dot(readNormal);
    }
  }
  // The sign of the sum decides, so single places can be outvoted. A sum of zero, as when no place
  // could be measured, counts as not the same.
  isInverse = sameness < 0.0;
  return sameness != 0.0;
}

// Whether the curve leads from one vertex to the other: it may also hold the edge and go on.
static bool stEndsAtVertices(const QvgCurve& curve, const QvCoEdge& coedge, double tol) {
  QvgVector3d start, end;
  return !QvFailed(curve.GetEnds(start, end)) &&
         start.Distance(coedge.Start()->Point3d()) <= tol &&
         end.Distance(coedge.End()->Point3d()) <= tol;
}

bool QvXKAreSameEdges(const QvXKPacking& packing, const QvFace& face, const QvFace& read) {
  static constexpr unsigned int kSamples = 8;
  const double tol = packing.XKTolForCompactData();
  QvSArray<QvPtr<QvCoEdge>> coedges, readCoedges;
  face.GetCoEdges(coedges);
  read.GetCoEdges(readCoedges);
  for (unsigned int i = 0; i < coedges.GetSize(); ++i) {
    if (coedges[i]->IsPoint()) continue;
    const QvPtr<QvgCurve> curve = QvXKCurveAlongLoop(face, *coedges[i]);
    const QvPtr<QvgCurve> back = readCoedges[i]->Curve3d();
    // A side whose curve has not been made yet counts as different, so an iso face needs its last
    // two curves before this.
    if (!curve || !back || !stEndsAtVertices(*back, *readCoedges[i], tol) ||
        !XKGeomUtils::CompareTwoCurves(kSamples, false, false, tol, *curve, *back)) {
      return false;
    }
  }
  return true;
}
