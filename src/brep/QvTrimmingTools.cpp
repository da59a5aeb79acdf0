#include "brep/QvTrimmingTools.h"

#include <cmath>

#include "brep/QvFace.h"
#include "brep/QvTopoContext.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgDerivatives.h"

// What the edges of the face span.
struct stEdgeBoxes {
  QvgBoundingBox inSpace;
  QvgBoundingBox inUV;  // of the edges that have no curve in space
};

static enum_QvStatus stAddEdges(const QvFace& face, stEdgeBoxes& boxes) {
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  face.GetCoEdges(coEdges);
  for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
    const QvPtr<QvgCurve> curve = coEdge->Curve3d();
    const QvgCurve* trace = coEdge->CurveUV();
    if (!curve && !trace) return QvReported(kStatusNullPointer);
    QvgBoundingBox box;
    if (curve) {
      QV_RETURN_IF_FAILED(curve->GetAABox(coEdge->Edge()->GetInterval(), box));
      boxes.inSpace.Union(box);
    } else {
      QV_RETURN_IF_FAILED(trace->GetAABox(trace->GetInterval(), box));
      boxes.inUV.Union(box);
    }
  }
  return kStatusOk;
}

// x plus the number of periods that brings it nearest to `to`.
static double stNearestTurn(double x, double to, double period) {
  return x + std::round((to - x) / period) * period;
}

// A pipe bent through 350 degrees ends in the same two circles as one bent through 10.  Which one
// it is, the face itself tells: at an end circle it lies towards the middle of the short arc, or
// away from it.
static bool stLiesTowards(double middle, double period, const QvTopoContext& context,
                          const QvFace& face, const QvgTorus& torus) {
  double clearest = 0.0;
  bool liesTowards = false;
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  face.GetCoEdges(coEdges);
  for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
    const QvPtr<QvgCurve> curve = coEdge->Curve3d();
    if (!curve) continue;
    for (const double at : {0.2, 0.5, 0.8}) {
      QvgVector3d point, inward, derivatives[4];
      QvgVector2d uv;
      if (QvFailed(coEdge->EvaluateBinormal(
              context, QvSense::kSame, coEdge->Edge()->GetInterval().ParameterAt(at),
              /*ignoreUVCurve=*/true, point, inward, nullptr, nullptr, &uv)) ||
          QvFailed(
              torus.Evaluate(uv, 1, QvgMath::TolEvalPt(), /*onExtension=*/true, derivatives))) {
        continue;
      }
      const int axis = torus.IsSwapUV() ? 1 : 0;
      QvgVector3d along = derivatives[QvgDerivatives::Index(1 - axis, axis, 1)];
      along.normalize();
      const double share = inward.dot(along);
      if (std::fabs(share) <= clearest) continue;
      clearest = std::fabs(share);
      liesTowards = (stNearestTurn(middle, uv[axis], period) > uv[axis]) == (share > 0.0);
    }
  }
  return clearest > 0.5 && liesTowards;
}

enum_QvStatus QvTrimmingTools::ComputeApproxShrinkMajorCircleIntervalForTorus(
    const QvTopoContext& context, const QvFace& face, QvgDomain& domain) {
  constexpr double kLargestAngle = 15 * QvgMath::Pi() / 180;
  const auto* torus = QvCast<QvgTorus>(face.Surface());
  if (!torus) return QvReported(kStatusNullPointer);
  QvgAxis2Placement placement;
  double majorRadius = 0.0, minorRadius = 0.0;
  QvgVector3d scale;
  QV_RETURN_IF_FAILED(torus->GetData(placement, majorRadius, minorRadius, scale));
  const double factor = scale.length() / std::sqrt(3.0);
  majorRadius = std::fabs(majorRadius) * factor;
  minorRadius = std::fabs(minorRadius) * factor;
  if (QvgMath::IsZero(majorRadius) || minorRadius * 10 > majorRadius) return kStatusOk;

  // The angle under which the edges are seen from the middle of the ring.
  stEdgeBoxes edges;
  QV_RETURN_IF_FAILED(stAddEdges(face, edges));
  if (!edges.inSpace.IsValid()) return kStatusOk;
  const QvgVector3d centre = edges.inSpace.Center();
  const double halfDiagonal = edges.inSpace.Diagonal().length() / 2;
  const double distance = centre.Distance(placement.GetLocation());
  if (QvgMath::IsZero(distance)) return kStatusOk;
  const double angle = QvgMath::ACos(1 - halfDiagonal * halfDiagonal / (2 * distance * distance));
  if (angle > kLargestAngle) return kStatusOk;

  QvPtr<QvgCurve> circle;
  QV_RETURN_IF_FAILED(torus->CreateMajorRadiusCircle(QvOut(circle)));
  const QvgInterval whole = circle->GetInterval();
  const double tolerance = context.GetElemTolerance(face.GetTolerance());
  const auto project = [&](const QvgVector3d& point, QvTStructArray<QvgProjPtOnCrv>& feet) {
    return circle->ProjectPoint(whole, point, /*closestOnly=*/true, nullptr, tolerance,
                                /*onExtension=*/false, feet);
  };
  QvTStructArray<QvgProjPtOnCrv> feet;
  if (QvFailed(project(centre, feet)) || feet.GetSize() == 0) return QvReported(kStatusSevere);
  const double middle = feet[0].parameter;
  const QvgParam1d* param = torus->GetParam()->GetUParam(/*analyticOrder=*/true);
  const double radians = std::fabs(param->GetCoeffA());  // of one unit of the parameter
  double period = 0.0;
  QV_RETURN_IF_FAILED(param->GetPeriod(period));

  QvgInterval arc(middle, middle);
  arc.Enlarge(angle / radians * 1.1);
  if (!whole.IncludesStrict(arc, /*strict=*/false)) {
    // The edges lie at the seam of the ring, or at an end of the surface.
    QvgVector3d corners[8];
    edges.inSpace.GetCorners(corners);
    arc.Destroy();
    for (const QvgVector3d& corner : corners) {
      QV_RETURN_IF_FAILED(project(corner, feet));
      if (feet.GetSize() > 0) arc.Set(stNearestTurn(feet[0].parameter, middle, period), true);
    }
    if (!arc.IsValid()) return kStatusOk;
    arc.Enlarge(arc.Length() / 100);
  }
  const int axis = torus->IsSwapUV() ? 1 : 0;
  if (edges.inUV.IsValid()) {
    arc.Set(edges.inUV.Min()[axis], /*extend=*/true);
    arc.Set(edges.inUV.Max()[axis], /*extend=*/true);
  }
  if (arc.Length() * radians > 2 * kLargestAngle) return kStatusOk;
  if (!stLiesTowards(middle, period, context, face, *torus)) return kStatusOk;

  const QvgDomain all = torus->GetDomain();
  QvgVector2d min = all.Min(), max = all.Max();
  min[axis] = arc.Min();
  max[axis] = arc.Max();
  const QvgDomain estimate(min, max);
  if (!all.IncludesTol(estimate, /*strict=*/false)) return kStatusOk;
  domain = estimate;
  return kStatusUpdate;
}
