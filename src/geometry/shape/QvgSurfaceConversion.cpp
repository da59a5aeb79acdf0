// New curves and surfaces made from a surface.  A kind makes them in its simple frame and with its
// own parameters; here they are cut, joined and placed, so that they have those of the surface.

#include <cmath>

#include "geometry/analytic/QvgAnalyticIsoCurve.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgRegressionTools.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/intersections/QvgSatCrvOnSurf.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgApproximate.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeParts.h"
#include "geometry/shape/QvgSurface.h"

// Lets the curve run with the user parameter t of `mapping`, where it now runs with the analytic
// one, s = A t + B.  Only for a curve that itself repeats as s does: it needs no cut at the seam.
static bool stFollowPeriodic(const QvgParam1d& mapping, QvgCurve& curve) {
  QvgPeriodicParam1d* own = QvCast<QvgPeriodicParam1d>(curve.GetParam());
  if (!own || !mapping.IsPeriodic()) return false;
  // The curve's own s is A' s + B'.
  const double a = own->GetCoeffA(), b = own->GetCoeffB();
  own->GetCoeffA() = a * mapping.GetCoeffA();
  own->GetCoeffB() = a * mapping.GetCoeffB() + b;
  if (!QvFailed(own->Trim(mapping.GetInterval()))) return true;
  own->GetCoeffA() = a;
  own->GetCoeffB() = b;
  return false;
}

// Replaces the curve by one B-spline that runs through its pieces one after the other.
static enum_QvStatus stJoinPieces(const QvTStructArray<QvgInterval>& pieces, double tol,
                                  QvPtr<QvgCurve>& curve) {
  QvgApproxParameters settings;
  settings.NonRational = true;
  settings.Tolerance = tol;
  QvPtr<QvgBSplineCurve> joined;
  for (const QvgInterval& piece : pieces) {
    double deviation = 0.0;
    QvPtr<QvgBSplineCurve> next;
    QV_RETURN_IF_FAILED(QvgMakeSplineOfPart(*curve, piece, settings, deviation, QvOut(next)));
    if (!joined) {
      joined = std::move(next);
    } else {
      QV_RETURN_IF_FAILED(joined->ConcatenateWith(next, nullptr));
    }
  }
  curve = std::move(joined);
  return kStatusOk;
}

// Cuts the curve down to a part, which is often all of it: then a B-spline need not be made anew.
static enum_QvStatus stCut(const QvgInterval& part, QvgCurve& curve) {
  const QvgInterval whole = curve.GetInterval();
  if (part.Min() == whole.Min() && part.Max() == whole.Max()) return kStatusOk;
  // A line without ends is said to end somewhere, and a surface may reach farther.
  return QvCast<QvgLine>(&curve) ? curve.SetInterval(part) : curve.Trim(part);
}

// Lets the curve run over `range` with the user parameter of `mapping`, where it now runs with the
// analytic one.
static enum_QvStatus stFollow(const QvgParam1d& mapping, const QvgInterval& range, double tol,
                              QvPtr<QvgCurve>& curve) {
  // A B-spline runs by its knots, whatever its mapping says, and is itself cut over its seam.
  const bool isRoundSpline = QvCast<QvgBSplineCurve>(curve.Value()) && curve->IsPeriodic();
  if (!isRoundSpline && stFollowPeriodic(mapping, *curve)) return kStatusOk;
  const QvgParam1d endless(range, mapping.GetCoeffA(), mapping.GetCoeffB());
  QvTStructArray<QvgInterval> pieces;
  QV_RETURN_IF_FAILED(
      (isRoundSpline ? endless : mapping).ConvIntervalToAnalyticPieces(range, pieces));
  if (pieces.GetSize() == 1) {
    QV_RETURN_IF_FAILED(stCut(pieces[0], *curve));
  } else {
    QV_RETURN_IF_FAILED(stJoinPieces(pieces, tol / 2.0, curve));
  }
  if (mapping.IsReversed()) QV_RETURN_IF_FAILED(curve->Reverse());
  return curve->Reparametrize(range);
}

// Follows the points of a kind that has no formula for these curves.
static enum_QvStatus stApproximateIso(const QvgSurface& surface, bool isAnalyticU, double value,
                                      double tol, QvPtr<QvgCurve>& curve) {
  const QvPtrProtect keep(&surface);  // perhaps nobody holds it
  const QvgAnalyticIsoCurve iso(&surface, isAnalyticU, value, tol / 2.0);
  QvgApproxParameters settings;
  settings.NonRational = true;
  settings.Tolerance = tol;
  double deviation = 0.0;
  QvPtr<QvgBSplineCurve> spline;
  QV_RETURN_IF_FAILED(iso.MakeQvNurb(nullptr, settings, deviation, QvOut(spline)));
  curve = spline;
  return kStatusOk;
}

enum_QvStatus QvgSurface::CreateIso(const double& value, const double& tol, bool isU,
                                    QvgCurve*& out) const {
  const bool isAnalyticU = isU != IsSwapUV();
  const QvgDomain domain = GetDomain();
  const QvgVector2d start =
      isU ? QvgVector2d(value, domain.Min().y) : QvgVector2d(domain.Min().x, value);
  const QvgVector2d auv = ConvParamToAnalyticParam(start, /*analyticOrder=*/true);
  QvPtr<QvgCurve> curve;
  const double analyticTol = tol * GetTransform().GetCanonicalLengthFactor();
  const double analyticValue = isAnalyticU ? auv.x : auv.y;
  const enum_QvStatus status =
      CreateAnalyticIsoParametricCurve(isAnalyticU, analyticValue, analyticTol, QvOut(curve));
  if (status == kStatusSevere) return status;
  if (QvFailed(status)) {
    QV_RETURN_IF_FAILED(stApproximateIso(*this, isAnalyticU, analyticValue, analyticTol, curve));
  }

  // The curve runs with the other analytic parameter.
  const QvgParam1d* mapping = isU ? m_param.GetVParam(false) : m_param.GetUParam(false);
  const QvgInterval range = domain.Range(isU ? 1 : 0);
  if (!mapping || !curve) return QvReported(kStatusNullPointer);
  QV_RETURN_IF_FAILED(stFollow(*mapping, range, analyticTol, curve));
  if (m_transform) {
    QV_RETURN_IF_FAILED(
        curve->Transform(m_transform->GetAxis2Placement(), &m_transform->GetScale()));
  }
  out = curve.Release();
  return kStatusOk;
}

// The analytic intervals of one direction, in the order in which they join.  One without width,
// which comes from a bound on the seam, is no piece.
static enum_QvStatus stPieces(const QvgParam1d* mapping, const QvgInterval& range,
                              QvTStructArray<QvgInterval>& pieces) {
  if (!mapping) return QvReported(kStatusNullPointer);
  QV_RETURN_IF_FAILED(mapping->ConvIntervalToAnalyticPieces(range, pieces, /*keepWhole=*/true));
  for (unsigned int i = 0; i < pieces.GetSize() && pieces.GetSize() > 1;) {
    if (QvgMath::IsEqual(pieces[i].Min(), pieces[i].Max())) {
      pieces.RemoveAt(i);
    } else {
      ++i;
    }
  }
  return kStatusOk;
}

// Appends `next` along u or v; the first piece is taken over as it is.
static enum_QvStatus stAppend(QvPtr<QvgBSplineSurface> next, bool inU,
                              QvPtr<QvgBSplineSurface>& joined) {
  if (joined) {
    QvPtr<QvgBSplineSurface> both;
    QV_RETURN_IF_FAILED(joined->ConcatenateWith(next, inU, QvOut(both)));
    next = std::move(both);
  }
  joined = std::move(next);
  return kStatusOk;
}

enum_QvStatus QvgSurface::MakeAnalyticNurbInPieces(const QvgDomain& domain,
                                                   const QvgApproxParameters& params,
                                                   QvgBSplineSurface*& out,
                                                   double& deviation) const {
  QvTStructArray<QvgInterval> uPieces, vPieces;
  QV_RETURN_IF_FAILED(stPieces(m_param.GetUParam(true), domain.Range(IsSwapUV() ? 1 : 0), uPieces));
  QV_RETURN_IF_FAILED(stPieces(m_param.GetVParam(true), domain.Range(IsSwapUV() ? 0 : 1), vPieces));

  QvPtr<QvgBSplineSurface> whole;
  for (const QvgInterval& u : uPieces) {
    QvPtr<QvgBSplineSurface> strip;
    for (const QvgInterval& v : vPieces) {
      QvPtr<QvgBSplineSurface> piece;
      double pieceDeviation = 0.0;
      QV_RETURN_IF_FAILED(MakeAnalyticNurb({{u.Min(), v.Min()}, {u.Max(), v.Max()}}, params,
                                           QvOut(piece), pieceDeviation));
      if (!piece) return kStatusNullPointer;
      deviation = std::max(deviation, pieceDeviation);
      QV_RETURN_IF_FAILED(stAppend(std::move(piece), /*inU=*/false, strip));
    }
    QV_RETURN_IF_FAILED(stAppend(std::move(strip), /*inU=*/true, whole));
  }
  out = whole.Release();
  return kStatusOk;
}

enum_QvStatus QvgSurface::MakeQvNurb(const QvgDomain* domain, const QvgApproxParameters& params,
                                     QvgBSplineSurface*& out, double* deviation) const {
  const QvgDomain range = domain ? *domain : GetDomain();
  const double toAnalytic = GetTransform().GetCanonicalLengthFactor();
  QvgApproxParameters settings = params;
  settings.Tolerance *= toAnalytic;

  QvPtr<QvgBSplineSurface> result;
  double largest = 0.0;
  const enum_QvStatus status = MakeAnalyticNurbInPieces(range, settings, QvOut(result), largest);
  if (status == kStatusUndefinedFunction) {
    const unsigned int* const limit = params.MaxCtrlPoints != 0 ? &params.MaxCtrlPoints : nullptr;
    QV_RETURN_IF_FAILED(QvApproxSurface(*this, range, params.Tolerance, nullptr, nullptr, nullptr,
                                        QvOut(result), limit, &largest));
  } else if (!QvFailed(status)) {
    largest /= toAnalytic;
    for (const bool inU : {true, false}) {
      if (IsReversed(inU)) QV_RETURN_IF_FAILED(result->Reverse(inU));
    }
    if (IsSwapUV()) QV_RETURN_IF_FAILED(result->SwapUV());
    if (GetType() != kTypeGeomBlendXtLineairV) QV_RETURN_IF_FAILED(result->Reparameterize(range));
    if (m_transform) {
      QV_RETURN_IF_FAILED(
          result->Transform(m_transform->GetAxis2Placement(), &m_transform->GetScale()));
    }
  }
  if (!result) return QvReported(kStatusNullPointer);
  out = result.Release();
  if (deviation) *deviation = largest;
  return kStatusOk;
}

enum_QvStatus QvgSurface::CurveOnSurf(const QvgCurve& curve, const QvgInterval& interval,
                                      const double& tol, QvgCurve*& out) const {
  out = nullptr;
  const QvPtrProtect keepSurface(this), keepCurve(&curve);  // perhaps nobody holds them
  QvPtr<QvgSatCrvOnSurf> drawn;
  QvPtr<QvgBSplineCurve> spline;
  QV_RETURN_IF_FAILED(QvgSatCrvOnSurf::CreateSimple(this, &curve, QvOut(drawn), &tol));
  QV_RETURN_IF_FAILED(drawn->Approximate(&interval, tol, QvOut(spline)));
  out = spline.Release();
  return kStatusOk;
}

enum_QvStatus QvgSurface::CreateUnscaledCanonique(QvgSurface*& out, bool& changed, double& uFactor,
                                                  double& vFactor) const {
  out = nullptr;
  changed = false;
  const QvgVector3d scale = GetTransform().GetScale();
  if (!QvgMath::IsEqual(scale.x, scale.y) || !QvgMath::IsEqual(scale.y, scale.z)) {
    return kStatusSevere;
  }
  if (scale.x == 1.0) return kStatusOk;

  QvPtr<QvgSurface> unscaled;
  QV_RETURN_IF_FAILED(Copy(QvOut(unscaled)));
  QV_RETURN_IF_FAILED(unscaled->SetTransform(QvgTransform(GetTransform().GetAxis2Placement())));
  QV_RETURN_IF_FAILED(unscaled->AnalyticScaleCanonique(scale.x));

  bool isLength[2] = {false, false};
  QV_RETURN_IF_FAILED(FindDependantLengthParameters(isLength[0], isLength[1]));
  const QvgDomain domain = unscaled->GetDomain();
  QvgVector2d min = domain.Min(), max = domain.Max(), factors(1.0, 1.0);
  for (int i = 0; i < 2; ++i) {
    if (!isLength[i]) continue;
    changed = true;
    factors[i] = scale.x;
    // What has no end keeps none, though perhaps on the other side.
    const double side = std::copysign(1.0, scale.x);
    min[i] *= min[i] == -QvgMath::Infinite() ? side : scale.x;
    max[i] *= max[i] == QvgMath::Infinite() ? side : scale.x;
  }
  for (int i = 0; i < 2; ++i) {
    if (min[i] > max[i]) std::swap(min[i], max[i]);  // under a negative scale
  }
  uFactor = factors.x;
  vFactor = factors.y;
  unscaled->TrimOrExtend({min, max});
  out = unscaled.Release();
  return kStatusOk;
}

// Places in the middle of equal cells, `shift` being 0.5, or at their corners.
static enum_QvStatus stPointsOfCells(const QvgSurface& surface, double shift,
                                     QvTStructArray<QvgVector3d>& points) {
  constexpr int kCells = 6;
  const int count = shift == 0.0 ? kCells + 1 : kCells;
  const QvgDomain domain = surface.GetDomain();
  for (int i = 0; i < count; ++i) {
    for (int j = 0; j < count; ++j) {
      QvgVector3d point;
      QV_RETURN_IF_FAILED(surface.EvaluatePoint(
          domain.PointAt((i + shift) / kCells, (j + shift) / kCells), point));
      points.Add(point);
    }
  }
  return kStatusOk;
}

enum_QvStatus QvgSurface::CreateAnalyticFromPointRegression(double tol, QvgSurface*& out) const {
  out = nullptr;
  if (QvCast<QvgPlane>(this) || QvCast<QvgCylinder>(this) || QvCast<QvgCone>(this) ||
      QvCast<QvgSphere>(this) || QvCast<QvgTorus>(this)) {
    return Copy(out);
  }
  // The shape is found by the corners of the cells, which see no dent between them.
  QvTStructArray<QvgVector3d> corners, middles;
  QV_RETURN_IF_FAILED(stPointsOfCells(*this, 0.0, corners));
  QV_RETURN_IF_FAILED(stPointsOfCells(*this, 0.5, middles));
  QvPtr<QvgSurface> simple;
  QvgRegressionTools::SurfaceRegression(corners, tol, QvOut(simple));
  if (!simple || !QvgRegressionTools::IsNearAll(middles, tol, *simple)) return Copy(out);
  out = simple.Release();
  return kStatusOk;
}
