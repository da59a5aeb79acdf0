// The part of its surface that a face uses: QvFace::ComputeShrinkGeometryUVDomain.
//
// Each loop gives a region of the parameter plane.  A loop that closes there is a box round its
// curves.  One that winds once round a closed surface, like the rim of a cylinder, only tells on
// which side of it the face lies, and so does the tip of a cone: these are cut with each other.
// A hole tells nothing: a ball that is only pierced keeps its whole domain.
#include <cmath>
#include <vector>

#include "brep/QvFace.h"
#include "brep/QvTopoContext.h"
#include "brep/QvTrimmingTools.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/nurbs/QvgBSplineCurve.h"

namespace {

// What a loop tells about the domain.
struct LoopDomain {
  QvgDomain extent;  // the loop itself
  QvgDomain region;  // where the face can be, as far as this loop knows
  // The region only says on which side of the loop the face lies.
  bool isOneSided = false;
  // The face lies outside.
  bool isHole = false;
  bool crossesSeam[2] = {false, false};  // in u, in v
};

// What all loops tell.
struct LoopDomains {
  QvgDomain closed;  // round those that close in the parameter plane
  std::vector<LoopDomain> oneSided;
  bool isBounded = false;                // one of those that close is no hole
  bool isFromUV = true;                  // all have UV curves, or are tips
  bool crossesSeam[2] = {false, false};  // in u, in v
};

struct Shrinking {
  const QvFace& face;
  const QvgSurface& surface;
  const double tolerance;
  const QvgDomain whole;    // that of the surface
  const bool isClosed[2];   // in u, in v; then the width of the domain is the period
  const bool followsSeams;  // curves may leave the domain of a closed surface

  enum_QvStatus DomainOfTip(const QvLoop& loop, LoopDomain& out) const;
  enum_QvStatus DomainFromUVCurves(const QvLoop& loop, LoopDomain& out) const;
  enum_QvStatus DomainFrom3DCurves(const QvLoop& loop, LoopDomain& out) const;
  enum_QvStatus DomainOfAllLoops(QvgDomain& out) const;

  enum_QvStatus Project(const QvgVector3d& point, double tol,
                        QvTStructArray<QvgProjPtOnSurf>& feet) const {
    return surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, tol, /*onExtension=*/false,
                                feet);
  }
  enum_QvStatus FindReferencePoint(const QvLoop& tip, QvgVector2d& uv) const;
  void AddBox(const QvgBoundingBox& box, LoopDomain& out) const;
  enum_QvStatus AddUVCurve(const QvgBSplineCurve& curve, LoopDomain& out) const;
  bool MeetAtOnePoint(const QvgVector2d& start, const QvgVector2d& end) const;
  enum_QvStatus IsHole(const QvLoop& loop, bool& isHole) const;
  enum_QvStatus AddLoop(const QvLoop& loop, LoopDomains& out) const;
  QvgDomain Between(const LoopDomains& loops) const;
};

// ---- Tips and poles ----------------------------------------------------------------------------

// A point of another loop: it tells on which side of the tip the face lies.
enum_QvStatus Shrinking::FindReferencePoint(const QvLoop& tip, QvgVector2d& uv) const {
  for (const QvPtr<QvLoop>& loop : face.Loops()) {
    if (loop == &tip) continue;
    for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
      if (coEdge->CurveUV()) return coEdge->EvaluateStartUV(uv);
      QvgVector3d point, end;
      const QvPtr<QvVertex> vertex = coEdge->Start();
      if (vertex) {
        point = vertex->Point3d();
      } else {
        QV_RETURN_IF_FAILED(coEdge->EvaluateEndsC3d(point, end));
      }
      const double own = vertex ? vertex->GetTolerance() : coEdge->GetTolerance();
      QvTStructArray<QvgProjPtOnSurf> feet;
      QV_RETURN_IF_FAILED(Project(point, std::max(own, tolerance), feet));
      if (feet.GetSize() == 0) continue;
      uv = feet[0].uv;
      return kStatusOk;
    }
  }
  return kStatusSevere;
}

enum_QvStatus Shrinking::DomainOfTip(const QvLoop& loop, LoopDomain& out) const {
  const QvPtr<QvVertex> tip = loop.CoEdges()[0]->Start();
  if (!tip) return kStatusSevere;
  QvTStructArray<QvgProjPtOnSurf> feet;
  if (QvFailed(Project(tip->Point3d(), std::max(tip->GetTolerance(), tolerance), feet)) ||
      feet.GetSize() == 0) {
    return kStatusSevere;
  }
  // Along which axis the surface shrinks to the tip.
  bool shrinksAlongU = false;
  for (unsigned int i = 0; i < feet.GetSize(); ++i) {
    bool alongU = false, isSingular = false;
    QV_RETURN_IF_FAILED(
        surface.IsSingularity(feet[i].uv, QvgMath::TolEvalPt(), alongU, isSingular));
    if (i > 0 && alongU != shrinksAlongU) return kStatusSevere;
    shrinksAlongU = alongU;
    out.extent.Set(feet[i].uv, /*extend=*/true);
  }

  QvgVector2d reference;
  QV_RETURN_IF_FAILED(FindReferencePoint(loop, reference));
  const int axis = shrinksAlongU ? 1 : 0;  // the one that leads away from the tip
  QvgVector2d min = face.GetUVDomain().Min(), max = face.GetUVDomain().Max();
  if (reference[axis] < out.extent.Min()[axis]) {
    max[axis] = out.extent.Max()[axis];
  } else {
    min[axis] = out.extent.Min()[axis];
  }
  out.region = QvgDomain(min, max);
  out.isOneSided = true;
  return kStatusOk;
}

// ---- Loops with UV curves ----------------------------------------------------------------------

// Adds a box.  In a closed direction, one that lies beyond the seam or across it counts as the
// whole turn.
void Shrinking::AddBox(const QvgBoundingBox& box, LoopDomain& out) const {
  QvgVector2d min(box.Min().x, box.Min().y), max(box.Max().x, box.Max().y);
  if (out.extent.IsPointIn(min, /*strict=*/false) && out.extent.IsPointIn(max, false)) return;
  for (int axis = 0; axis < 2; ++axis) {
    if (!isClosed[axis] || !followsSeams) continue;
    const QvgInterval turn = whole.Range(axis);
    if (QvgMath::IsEqual(min[axis], turn.Min())) min[axis] = turn.Min();
    if (QvgMath::IsEqual(max[axis], turn.Max())) max[axis] = turn.Max();
    const bool isWithin = std::floor((min[axis] - turn.Min()) / turn.Length()) == 0.0;
    if (isWithin && !(max[axis] > turn.Max())) continue;
    out.crossesSeam[axis] = true;
    min[axis] = turn.Min();
    max[axis] = turn.Max();
  }
  out.extent.Set(min, /*extend=*/true);
  out.extent.Set(max, /*extend=*/true);
}

enum_QvStatus Shrinking::AddUVCurve(const QvgBSplineCurve& curve, LoopDomain& out) const {
  QvgBoundingBox box;
  QV_RETURN_IF_FAILED(curve.GetAABox(curve.GetInterval(), box));
  AddBox(box, out);
  return kStatusOk;
}

// Whether an open chain closes nevertheless, since both its ends lie at one pole or tip.
bool Shrinking::MeetAtOnePoint(const QvgVector2d& start, const QvgVector2d& end) const {
  bool startAlongU = false, endAlongU = false, isStartSingular = false, isEndSingular = false;
  QvgVector3d startPoint, endPoint;
  return !QvFailed(surface.IsSingularity(start, tolerance, startAlongU, isStartSingular)) &&
         !QvFailed(surface.IsSingularity(end, tolerance, endAlongU, isEndSingular)) &&
         isStartSingular && isEndSingular && startAlongU == endAlongU &&
         !QvFailed(surface.EvaluatePoint(start, startPoint)) &&
         !QvFailed(surface.EvaluatePoint(end, endPoint)) &&
         startPoint.Distance(endPoint) <= tolerance;
}

// Whether a loop that closes has the face outside: it runs clockwise, seen with the face to its
// left.  A crack, which runs back the way it came, has the face all round it.
enum_QvStatus Shrinking::IsHole(const QvLoop& loop, bool& isHole) const {
  constexpr int kSteps = 8;  // for each coedge: enough to tell the sense of any sound loop
  const QvgVector2d period = whole.Diagonal();
  double twiceArea = 0.0, length = 0.0;
  QvgVector2d first, last;
  for (const QvPtr<QvCoEdge>& coEdge : loop.CoEdges()) {
    const QvgBSplineCurve& curve = *coEdge->CurveUV();
    const bool runsAlong = coEdge->OrientationUVWithLoop() == QvSense::kSame;
    for (int i = 0; i <= kSteps; ++i) {
      const double at = static_cast<double>(runsAlong ? i : kSteps - i) / kSteps;
      QvgVector3d point;
      QV_RETURN_IF_FAILED(curve.EvaluatePoint(curve.GetInterval().ParameterAt(at),
                                              QvgMath::TolEvalPt(), /*onExtension=*/false, point));
      QvgVector2d uv(point.x, point.y);
      if (coEdge == loop.CoEdges()[0] && i == 0) first = last = uv;
      for (int axis = 0; axis < 2; ++axis) {
        if (!isClosed[axis]) continue;
        uv[axis] += std::round((last[axis] - uv[axis]) / period[axis]) * period[axis];
      }
      twiceArea += (last.x - first.x) * (uv.y - first.y) - (uv.x - first.x) * (last.y - first.y);
      length += last.Distance(uv);
      last = uv;
    }
  }
  if (loop.OrientationWithSurface() != QvSense::kSame) twiceArea = -twiceArea;
  isHole = !(twiceArea > QvgMath::ZeroTol() * length * length);
  return kStatusOk;
}

enum_QvStatus Shrinking::DomainFromUVCurves(const QvLoop& loop, LoopDomain& out) const {
  for (const QvPtr<QvCoEdge>& coEdge : loop.CoEdges()) {
    QV_RETURN_IF_FAILED(AddUVCurve(*coEdge->CurveUV(), out));
  }
  out.region = out.extent;
  if (!isClosed[0] && !isClosed[1]) return kStatusOk;

  const QvgVector2d period = whole.Diagonal();
  const bool isKnown = loop.OrientationWithSurface() != QvSense::kUnknown;
  bool closesInUV = true, isOpenInU = false;
  QvgVector2d gapStart, gapEnd;
  QV_RETURN_IF_FAILED(loop.IsClosedInUV(closesInUV, isClosed[0] ? &period.x : nullptr,
                                        isClosed[1] ? &period.y : nullptr, &isOpenInU, &gapStart,
                                        &gapEnd));
  if (closesInUV) {
    // What runs round all of the surface, like the seam of a whole ball, has no outside.
    const bool isRoundAll = out.extent.IncludesTol(whole, /*strict=*/false);
    return isKnown && !isRoundAll ? IsHole(loop, out.isHole) : kStatusOk;
  }
  out.isOneSided = true;
  if (MeetAtOnePoint(gapStart, gapEnd)) return kStatusOk;
  if (!isKnown) return kStatusLoopOrientation;

  // The loop winds once round.  The face lies to its left, or to its right for an opposite sense:
  // for a loop towards greater u that is where v grows, for one towards greater v where u falls.
  QvgVector2d way;
  for (const QvPtr<QvCoEdge>& coEdge : loop.CoEdges()) {
    QvgVector2d start, end;
    QV_RETURN_IF_FAILED(coEdge->EvaluateStartUV(start));
    QV_RETURN_IF_FAILED(coEdge->EvaluateEndUV(end));
    way += end - start;
  }
  const bool isToTheLeft = loop.OrientationWithSurface() == QvSense::kSame;
  const bool isTowardsMax = (isOpenInU ? way.x > 0.0 : !(way.y > 0.0)) == isToTheLeft;
  const int axis = isOpenInU ? 1 : 0;
  QvgVector2d min = out.extent.Min(), max = out.extent.Max();
  if (isTowardsMax) {
    max[axis] = whole.Max()[axis];
  } else {
    min[axis] = whole.Min()[axis];
  }
  out.region = QvgDomain(whole.ClosestPoint(min), whole.ClosestPoint(max));
  return kStatusOk;
}

// ---- Loops without them ------------------------------------------------------------------------

enum_QvStatus Shrinking::DomainFrom3DCurves(const QvLoop& loop, LoopDomain& out) const {
  QvgBoundingBox edges;
  for (const QvPtr<QvCoEdge>& coEdge : loop.CoEdges()) {
    if (coEdge->CurveUV()) {
      QV_RETURN_IF_FAILED(AddUVCurve(*coEdge->CurveUV(), out));
      continue;
    }
    const QvPtr<QvgCurve> curve = coEdge->Curve3d();
    QvgBoundingBox box;
    if (!curve) return kStatusSevere;
    QV_RETURN_IF_FAILED(curve->GetAABox(coEdge->Edge()->GetInterval(), box));
    edges.Union(box);
  }

  // The corners of a box hold the heights of all that is in it, but on a cone the nearest points
  // of the corners lie higher than the face: there the heights count as they are.
  const auto* cone = QvCast<QvgCone>(&surface);
  QvgVector3d corners[8];
  if (!QvFailed(edges.GetCorners(corners))) {
    for (const QvgVector3d& corner : corners) {
      QvgVector2d uv;
      if (cone) {
        QV_RETURN_IF_FAILED(cone->DropPointPerpendicularToAxis(corner, uv));
      } else {
        QvTStructArray<QvgProjPtOnSurf> feet;
        if (QvFailed(Project(corner, std::max(face.GetTolerance(), tolerance), feet))) {
          return kStatusSevere;
        }
        if (feet.GetSize() == 0) continue;
        uv = feet[0].uv;
      }
      out.extent.Set(uv, /*extend=*/true);
    }
  }
  out.region = out.extent;
  return kStatusOk;
}

// ---- All loops together ------------------------------------------------------------------------

enum_QvStatus Shrinking::AddLoop(const QvLoop& loop, LoopDomains& out) const {
  LoopDomain domain;
  if (loop.IsSingleVertexLoop()) {
    QV_RETURN_IF_FAILED(DomainOfTip(loop, domain));
  } else if (loop.HasAllUVCurve()) {
    QV_RETURN_IF_FAILED(DomainFromUVCurves(loop, domain));
    for (int axis = 0; axis < 2; ++axis) out.crossesSeam[axis] |= domain.crossesSeam[axis];
  } else {
    QV_RETURN_IF_FAILED(DomainFrom3DCurves(loop, domain));
    out.isFromUV = false;
  }
  if (domain.isOneSided) {
    out.oneSided.push_back(domain);
  } else {
    out.closed.Union(domain.region);
    out.isBounded |= !domain.isHole;
  }
  return kStatusOk;
}

// Where the face can be for all loops that only tell on which side of them it lies.
QvgDomain Shrinking::Between(const LoopDomains& loops) const {
  QvgDomain common = loops.isFromUV ? whole : QvgDomain();
  for (const LoopDomain& side : loops.oneSided) {
    if (!loops.isFromUV) {
      common.Union(side.extent);
      continue;
    }
    common.Intersection(side.region);
    const bool* const crosses = loops.crossesSeam;
    if (!crosses[0] && !crosses[1]) continue;
    const QvgVector2d min(crosses[0] ? side.region.Min().x : common.Min().x,
                          crosses[1] ? side.region.Min().y : common.Min().y);
    const QvgVector2d max(crosses[0] ? side.region.Max().x : common.Max().x,
                          crosses[1] ? side.region.Max().y : common.Max().y);
    common.Union(QvgDomain(min, max));
  }
  return common;
}

enum_QvStatus Shrinking::DomainOfAllLoops(QvgDomain& out) const {
  LoopDomains loops;
  for (const QvPtr<QvLoop>& loop : face.Loops()) QV_RETURN_IF_FAILED(AddLoop(*loop, loops));
  if (!loops.isBounded && loops.oneSided.empty()) return kStatusSevere;
  out = loops.closed;
  if (!loops.oneSided.empty()) out.Union(Between(loops));
  return out.IsValid() ? kStatusOk : kStatusSevere;
}

}  // namespace

// ---- The face ----------------------------------------------------------------------------------

// Moves both bounds out, but not over the tip of a cone: beyond it is another cone.
static QvgInterval stWiden(const QvgInterval& range, double margin, const double* tip) {
  QvgInterval wide(range.Min() - margin, range.Max() + margin);
  if (tip && range.Min() >= *tip && wide.Min() < *tip) wide = QvgInterval(*tip, wide.Max());
  if (tip && range.Max() <= *tip && wide.Max() > *tip) wide = QvgInterval(wide.Min(), *tip);
  return wide;
}

// Without UV curves only directions that measure lengths can be told from points in space.  A
// revolved line that slants is a cone too, but has no heights to ask for.
static enum_QvStatus stFindDirectionsToShrink(const QvgSurface& surface, bool shrinks[2]) {
  if (surface.IsKindOf(kTypeGeomBlendXt) || surface.IsKindOf(kTypeGeomOffsetSurface) ||
      surface.GetType() == kTypeGeomSurfOfRevolution) {
    return kStatusSevere;
  }
  return surface.FindDependantLengthParameters(shrinks[0], shrinks[1]);
}

// The part of `used` round `enclosed`, in the directions that may shrink, with a margin that is
// this share of it.
static QvgDomain stShrink(const QvgSurface& surface, const QvgDomain& used,
                          const QvgDomain& enclosed, const bool shrinks[2], double marginShare) {
  double tip = 0.0;
  bool isTipInU = false;
  const auto* cone = QvCast<QvgCone>(&surface);
  const bool hasTip = cone && !QvFailed(cone->GetNullRadiusParameter(isTipInU, tip));
  QvgVector2d min = used.Min(), max = used.Max();
  for (int axis = 0; axis < 2; ++axis) {
    if (!shrinks[axis]) continue;
    const QvgInterval range = enclosed.Range(axis);
    const double margin = marginShare > 0.0 ? (range.Max() - range.Min()) * marginShare : 0.0;
    const bool hasTipHere = hasTip && isTipInU == (axis == 0);
    const QvgInterval wide = stWiden(range, margin, hasTipHere ? &tip : nullptr);
    min[axis] = std::max(min[axis], wide.Min());
    max[axis] = std::min(max[axis], wide.Max());
  }
  return {min, max};
}

enum_QvStatus QvFace::ComputeShrinkGeometryUVDomain(const QvTopoContext& context, bool exact,
                                                    QvgDomain& out) const {
  if (!m_surface) return QvReported(kStatusNullPointer);
  const bool hasAllUV = HasAllUVTrimBoundary();
  if (!hasAllUV && m_surface->IsKindOf(kTypeGeomTorus) &&
      QvTrimmingTools::ComputeApproxShrinkMajorCircleIntervalForTorus(context, *this, out) ==
          kStatusUpdate) {
    return kStatusOk;
  }
  bool shrinks[2] = {true, true};  // in u, in v
  if (!hasAllUV) QV_RETURN_IF_FAILED(stFindDirectionsToShrink(*m_surface, shrinks));
  if (!shrinks[0] && !shrinks[1]) return kStatusSevere;

  const Shrinking shrinking{*this,
                            *m_surface,
                            context.GetTolerance(),
                            m_surface->GetDomain(),
                            {m_surface->IsClosed(/*inU=*/true), m_surface->IsClosed(/*inU=*/false)},
                            context.IsUVNotClamped()};
  QvgDomain enclosed;
  QV_RETURN_IF_FAILED(shrinking.DomainOfAllLoops(enclosed));
  const double marginShare = exact ? 0.0 : hasAllUV ? QvgMath::ZeroTol() : 0.1;
  const QvgDomain used = GetUVDomain();
  QvgDomain shrunk = stShrink(*m_surface, used, enclosed, shrinks, marginShare);
  if (QvFailed(shrunk.Intersection(used)) || shrunk.Diagonal().x < QvgMath::ZeroTol() ||
      shrunk.Diagonal().y < QvgMath::ZeroTol()) {
    return kStatusSevere;
  }
  out = shrunk;
  return kStatusOk;
}

enum_QvStatus QvFace::ShrinkGeometry(const QvTopoContext& context, bool exact) {
  QvgDomain domain;
  QV_RETURN_IF_FAILED(ComputeShrinkGeometryUVDomain(context, exact, domain));
  SetUVDomain(domain);
  return kStatusOk;
}
