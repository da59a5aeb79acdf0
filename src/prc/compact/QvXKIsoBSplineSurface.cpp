/*
 * Reads the record of a whole spline surface and turns it into a face with a loop of four sides.
 * Deserialize takes the bits for the loop's start and direction and then the surface; ReadSide
 * sets the kind of a side, which otherwise stays kShared. CreateQvFace needs those kinds and the
 * stored corners by then: it makes the surface, completes the corners from the shared edges, and
 * then gives the new sides their curves in space and in the parameter plane.
 */
#include "prc/compact/QvXKIsoBSplineSurface.h"

#include "brep/QvLoop.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/compact/QvXKRecordReader.h"

int QvXKIsoBSplineSurface::Deserialize(QvXKRecordReader& reader) {
  bool low = false, high = false;
  if (!reader.Read(low, high, m_isRising)) return 0;
  // Undoes GetEdgeSense: border 3 comes as two set bits, and 1 + 2 * 1 = 3.
  m_firstBorder = low + 2 * high;
  return m_surface.Deserialize(reader);
}

int QvXKIsoBSplineSurface::ReadSide(QvXKRecordReader& reader, int index) {
  Side& side = m_sides[index];
  bool isBorder = false, isCircle = false;
  // A border takes one bit and the other kinds two, as the second is read only after a first that
  // is false.
  if (!reader.Read(isBorder) || (!isBorder && !reader.Read(isCircle))) return 0;
  side.kind = isBorder ? Side::kBorder : isCircle ? Side::kCircle : Side::kLine;
  return !isCircle ||
         (QvXKCurve::MakeCircle(reader, side.circle) && side.circle->Deserialize(reader));
}

// The corners of the domain where a border begins and ends, in the direction of u or v.
static void stEndsOfBorder(const QvgDomain& domain, int border, QvgVector3d& start,
                           QvgVector3d& end) {
  // Leads from the lower parameter to the higher: on a domain from 0 to 1 both ways, border 2 goes
  // from (1, 0) to (1, 1) and border 3 from (0, 1) to (1, 1).
  const QvgVector2d min = domain.Min(), max = domain.Max();
  start = {border == 2 ? max.x : min.x, border == 3 ? max.y : min.y, 0.0};
  end = {border == 0 ? min.x : max.x, border == 1 ? min.y : max.y, 0.0};
}

// A side that another face has made may lead back where a body touches itself: see
// QvXKBrepDataReader::FollowLoops.  The border begins where the loop does.
void QvXKIsoBSplineSurface::LeadOn(QvCoEdge& side, int index) const {
  const QvPtr<QvVertex> start = side.Start(), end = side.End();
  const QvgSurface& surface = *side.GetOwningLoop()->Surface();
  const int border = BorderOf(index);
  QvgVector3d low, high, corner;
  stEndsOfBorder(surface.GetDomain(), border, low, high);
  const QvgVector3d& first = RunsBack(border) ? high : low;
  // The end nearer to the surface's corner decides the direction. Ends within the tolerance of
  // each other cannot tell, so the side then keeps the orientation it has.
  if (!start || !end || start->Point3d().Distance(end->Point3d()) <= side.GetTolerance() ||
      QvFailed(surface.EvaluatePoint({first.x, first.y}, corner))) {
    return;
  }
  const bool isAlong = corner.Distance(start->Point3d()) <= corner.Distance(end->Point3d());
  side.SetOrientationWithLoop(isAlong ? QvSense::kSame : QvSense::kOpposite);
}

enum_QvStatus QvXKIsoBSplineSurface::CreateQvFace(QvFace& face) {
  QV_RETURN_IF_FAILED(m_surface.CreateQvFace(face));
  const QvSArray<QvPtr<QvCoEdge>>& coedges = face.Loops()[0]->CoEdges();
  QvPtr<QvVertex> corners[4];
  for (int i = 0; i < 4; ++i) corners[i] = m_sides[i].corner;
  for (int i = 0; i < 4; ++i) {
    if (m_sides[i].kind != Side::kShared) continue;
    // Has to come before the orientation is read, since it may change it and the corners follow
    // from it.
    LeadOn(*coedges[i], i);
    const bool runsAlong = coedges[i]->OrientationWithLoop() == QvSense::kSame;
    corners[i] = runsAlong ? coedges[i]->Start() : coedges[i]->End();
    corners[(i + 1) % 4] = runsAlong ? coedges[i]->End() : coedges[i]->Start();
  }

  const QvgSurface& surface = *face.Surface();
  for (int i = 0; i < 4; ++i) {
    const Side& side = m_sides[i];
    if (side.kind == Side::kShared) continue;
    const QvPtr<QvVertex>&start = corners[i], &end = corners[(i + 1) % 4];
    if (!start || !end) return QvReported(kStatusNullPointer);
    const QvgVector3d from = start->Point3d(), to = end->Point3d();

    const int border = BorderOf(i);
    const bool isAlongV = border % 2 == 0;
    QvgVector3d uvStart, uvEnd, first, last;
    stEndsOfBorder(surface.GetDomain(), border, uvStart, uvEnd);
    QvPtr<QvgCurve> curve;
    QV_RETURN_IF_FAILED(surface.CreateIso(isAlongV ? uvStart.x : uvStart.y, QvgMath::TolEvalPt(),
                                          /*isU=*/isAlongV, QvOut(curve)));
    QV_RETURN_IF_FAILED(curve->GetEnds(first, last));
    // A border that is closed ends where it begins; then the order of the sides tells.
    const bool isReversed =
        start == end ? RunsBack(border) : first.Distance(from) > first.Distance(to);
    // The line in the parameter plane has to turn with the curve, or the two would run in opposite
    // directions.
    if (isReversed) {
      QV_RETURN_IF_FAILED(curve->Reverse());
      std::swap(uvStart, uvEnd);
    }
    if (side.kind == Side::kLine) {
      if (from.Distance(to) < QvgMath::ZeroTol()) {
        QvPtr<QvgBSplineCurve> point;
        QV_RETURN_IF_FAILED(QvgBSplineCurve::CreateDegenerate(from, 3, QvOut(point)));
        curve = point;
      } else {
        QV_RETURN_IF_FAILED(QvXKMakeSegment(from, to, curve));
      }
    }
    QvPtr<QvgCurve> arc;
    // An arc that cannot be computed leaves the border's own curve in place.
    if (side.circle && !QvFailed(side.circle->ComputeQvCurve(from, to, arc))) curve = arc;

    QvCoEdge& coedge = *coedges[i];
    QvPtr<QvgBSplineCurve> curveUV;
    if (!QvFailed(QvgBSplineCurve::CreateLineSegment(uvStart, uvEnd, 2, QvOut(curveUV)))) {
      coedge.SetCurveUV(curveUV);
      coedge.SetOrientationUVWithLoop(QvSense::kSame);
    }
    coedge.Edge()->SetCurve(curve);
    coedge.SetStart(start);
    coedge.SetEnd(end);
  }
  return kStatusOk;
}
