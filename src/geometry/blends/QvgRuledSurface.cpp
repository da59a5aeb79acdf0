/*
 * Builds a surface by mixing the points that two curves have at the same parameter v, in the
 * proportion 1 - u to u. The code hands one v to both curves, so it relies on their sharing an
 * interval, which Create arranges. Points, derivatives and normals come straight from the curves,
 * while nearest points and curves of constant u other than 0 and 1 go through a B-spline without
 * weights. The spline for nearest points is kept in m_nurbSurface, so new curves must come in
 * through SetCurves, which drops it.
 */
#include "geometry/blends/QvgRuledSurface.h"

#include <cmath>

#include "geometry/analytic/QvgLine.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgApproximate.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgShapeParts.h"

// The new surface stays in a QvPtr until the last step, so a failure on the way frees it and
// leaves out untouched.
enum_QvStatus QvgRuledSurface::Create(const QvPtr<const QvgCurve>& first,
                                      const QvPtr<const QvgCurve>& second, QvgRuledSurface*& out) {
  if (!first || !second) return QvReported(kStatusNullPointer);
  QvPtr<QvgRuledSurface> surface;
  QV_RETURN_IF_FAILED(QvgGuarded([&] { surface = new QvgRuledSurface; }));
  QvPtr<const QvgCurve> fitted = second;
  const QvgInterval range = first->GetInterval();
  const QvgInterval other = second->GetInterval();
  // The comparison is exact, so even a tiny difference leads to a stretch. With first over [0, 10]
  // and second over [0, 1], the end of second moves from 1 to 10 and so faces the end of first.
  // The change goes to fitted, and the caller's pointer still holds the curve it passed.
  if (range.Min() != other.Min() || range.Max() != other.Max()) {
    QV_RETURN_IF_FAILED(
        QvgChangePart(fitted, [&](QvgCurve& own) { return own.Reparametrize(range); }));
  }
  surface->SetCurves(first, fitted);
  QV_RETURN_IF_FAILED(
      surface->GetParam()->SetParam(QvgParam1d({0.0, 1.0}, 1.0, 0.0), QvgParam1d(range, 1.0, 0.0)));
  out = surface.Release();
  return kStatusOk;
}

// Takes the curves as they are: bringing them to one interval is up to the caller. The kept spline
// was made from the old curves and would give nearest points on the old surface.
void QvgRuledSurface::SetCurves(const QvPtr<const QvgCurve>& first,
                                const QvPtr<const QvgCurve>& second) {
  m_curves[0] = first;
  m_curves[1] = second;
  m_nurbSurface = nullptr;
}

// Both copies are held locally until both have succeeded, so a failure at the second frees the
// first and the caller gets two nulls. A missing curve is not a failure here.
enum_QvStatus QvgRuledSurface::GetData(QvgCurve*& first, QvgCurve*& second) const {
  first = second = nullptr;
  QvPtr<QvgCurve> copies[2];
  for (int i = 0; i < 2; ++i) {
    if (m_curves[i]) QV_RETURN_IF_FAILED(m_curves[i]->Copy(QvOut(copies[i])));
  }
  first = copies[0].Release();
  second = copies[1].Release();
  return kStatusOk;
}

// Hands out plain pointers; the surface goes on owning the curves. Missing ones are left out, so
// the list may be shorter than two.
enum_QvStatus QvgRuledSurface::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  for (const auto& curve : m_curves) {
    if (curve) parts.Add(curve);
  }
  return kStatusOk;
}

// Turns the surface's own u, 0 or 1 for the two curves, into the user's parameter. Without a
// mapping the two are the same.
double QvgRuledSurface::RulingParameter(double u) const {
  const QvgParam1d* mapping = GetParam()->GetUParam(/*analyticOrder=*/true);
  return mapping ? mapping->ConvAnalyticParamToParam(u) : u;
}

// ---- Points ----------------------------------------------------------------------------------

enum_QvStatus QvgRuledSurface::EvaluateCurves(double v, int order, bool side, double tol,
                                              bool onExtension, Pair& pair) const {
  // order must not exceed 3, as Pair has room for the point and three derivatives of each curve.
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  QV_RETURN_IF_FAILED(m_curves[0]->Evaluate(v, order, tol, onExtension, pair.first, side));
  return QvReported(m_curves[1]->Evaluate(v, order, tol, onExtension, pair.second, side));
}

enum_QvStatus QvgRuledSurface::AnalyticEvaluatePoint(const QvgVector2d& auv, double tol,
                                                     bool onExtension, QvgVector3d& point) const {
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  QvgVector3d a, b;
  QV_RETURN_IF_FAILED(m_curves[0]->EvaluatePoint(auv.y, tol, onExtension, a));
  QV_RETURN_IF_FAILED(m_curves[1]->EvaluatePoint(auv.y, tol, onExtension, b));
  // At u = 0.25 this is three quarters of a and one quarter of b. A u outside [0, 1] is not
  // refused: at 1.5 the weights are -0.5 and 1.5, a point on the ruling beyond b.
  point = (1.0 - auv.x) * a + auv.x * b;
  return kStatusOk;
}

enum_QvStatus QvgRuledSurface::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder,
                                                bool, bool vSide, bool, double tol,
                                                bool onExtension, QvgVector3d* out) const {
  // Keeps vOrder within the four entries of Pair, which the curves fill below.
  if (uOrder > 3 || vOrder > 3) return kStatusSevere;
  Pair pair;
  QV_RETURN_IF_FAILED(EvaluateCurves(auv.y, vOrder, vSide, tol, onExtension, pair));
  for (int j = 0; j <= vOrder; ++j) {
    // The weights do not depend on v, so the j-th derivative in v is the same mixture of the
    // curves' j-th derivatives.
    out[QvgDerivatives::Index(0, j, vOrder)] = pair.Between(j, auv.x);
    // Along a ruling everything is linear.
    if (uOrder >= 1) {
      out[QvgDerivatives::Index(1, j, vOrder)] = pair.second[j] - pair.first[j];
    }
  }
  return kStatusOk;
}

// Crosses the ruling's direction with the tangent along v. Fails where either has no length, which
// AnalyticEvaluateNormal uses to tell that a trial point is no good.
enum_QvStatus QvgRuledSurface::RegularNormal(const QvgVector2d& auv, bool vSide, double tol,
                                             bool onExtension, QvgVector3d& normal) const {
  Pair pair;
  QV_RETURN_IF_FAILED(EvaluateCurves(auv.y, 1, vSide, tol, onExtension, pair));
  QvgVector3d su = pair.second[0] - pair.first[0];
  QvgVector3d sv = pair.Between(1, auv.x);
  // Both are brought to unit length before the cross product, so that a very short ruling does not
  // make the product vanishingly small.
  QV_RETURN_IF_FAILED(su.normalize());
  QV_RETURN_IF_FAILED(sv.normalize());
  normal = su * sv;
  return normal.normalize();
}

enum_QvStatus QvgRuledSurface::AnalyticEvaluateNormal(const QvgVector2d& auv, bool, bool vSide,
                                                      double tol, bool onExtension,
                                                      QvgVector3d& normal) const {
  Pair pair;
  QV_RETURN_IF_FAILED(EvaluateCurves(auv.y, 1, vSide, tol, onExtension, pair));
  // Compares squares, which saves a root. Below the tolerance the ruling is too short to give a
  // direction.
  if (pair.first[0].SquareDistance(pair.second[0]) >= QvgMath::ZeroTolSq()) {
    return RegularNormal(auv, vSide, tol, onExtension, normal);
  }

  // Where the curves meet, their tangents span the surface.  A little farther on the ruling has a
  // length again, and tells which way the normal points.
  QvgVector3d first = pair.first[1], second = pair.second[1];
  QV_RETURN_IF_FAILED(first.normalize());
  QV_RETURN_IF_FAILED(second.normalize());
  QvgVector3d upright = first * second;
  // Fails when the tangents are parallel, since they then span no plane.
  QV_RETURN_IF_FAILED(upright.normalize());
  const QvgInterval range = m_curves[0]->GetInterval();
  // Steps towards the middle, so the trial points stay inside the interval. Over [0, 10], v = 0
  // tries 0.01 and then 0.1, while v = 10 tries 9.99 and then 9.9.
  const double way = auv.y < range.Mid() ? range.Length() : -range.Length();
  for (const double part : {0.001, 0.01}) {
    QvgVector3d there;
    if (QvFailed(RegularNormal({auv.x, auv.y + part * way}, vSide, tol, onExtension, there))) {
      continue;
    }
    // The neighbour only settles the sign; the direction itself is that of the tangents at the
    // point asked for.
    normal = upright.dot(there) < 0.0 ? -upright : upright;
    return kStatusOk;
  }
  return kStatusSevere;
}

// ---- The nearest points ----------------------------------------------------------------------

enum_QvStatus QvgRuledSurface::AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                                  const QvgVector3d& apoint, double halfTol,
                                                  double tol, bool onExtension,
                                                  QvTStructArray<QvgVector2d>& solutions,
                                                  const double*, const double*) const {
  solutions.ReSet();
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  // Makes the spline if need be and keeps it in the mutable member, so this const method does
  // write to the object.
  QV_RETURN_IF_FAILED(QvgPrepareSpline(*this, adomain, m_nurbSurface));
  return QvgSolveFromSpline(*this, *m_nurbSurface, adomain, nearestOnly, apoint, halfTol, tol,
                            onExtension, solutions);
}

// ---- Extent ----------------------------------------------------------------------------------

// Along each axis the surface lies within (1 - u) [C1] + u [C2], where [C] is what the curve
// covers.  That range is widest at an end of u.
enum_QvStatus QvgRuledSurface::AnalyticBoundingBox(const QvgDomain& adomain,
                                                   QvgOrientedBox& box) const {
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  QvgBoundingBox ofCurve[2];
  for (int i = 0; i < 2; ++i) {
    QV_RETURN_IF_FAILED(m_curves[i]->GetAABox(adomain.Range(1), ofCurve[i]));
  }
  box.Destroy();
  for (const double u : {adomain.Min().x, adomain.Max().x}) {
    for (const bool top : {false, true}) {
      // A negative weight exchanges the ends of a range.
      const QvgVector3d a = (1.0 - u < 0.0) != top ? ofCurve[0].Max() : ofCurve[0].Min();
      const QvgVector3d b = (u < 0.0) != top ? ofCurve[1].Max() : ofCurve[1].Min();
      box.Set((1.0 - u) * a + u * b);
    }
  }
  return kStatusOk;
}

enum_QvStatus QvgRuledSurface::CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value,
                                                                double tol, QvgCurve*& out) const {
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  if (isAnalyticU) {
    // On the two curves themselves an exact copy is at hand, and no approximation is needed.
    if (value == 0.0 || value == 1.0) return m_curves[value == 0.0 ? 0 : 1]->Copy(out);
    QvgApproxParameters settings;
    settings.Tolerance = tol;
    const QvgInterval v = m_curves[0]->GetInterval();
    double deviation = 0.0;
    QvPtr<QvgBSplineSurface> spline;
    QV_RETURN_IF_FAILED(MakeAnalyticNurb(
        {{std::fmin(value, 0.0), v.Min()}, {std::fmax(value, 1.0), v.Max()}}, settings,
        QvOut(spline), deviation));
    return spline->CreateIso(value, tol, /*isU=*/true, out);
  }
  QvgVector3d start, end;
  QV_RETURN_IF_FAILED(m_curves[0]->EvaluatePoint(value, tol, /*onExtension=*/false, start));
  QV_RETURN_IF_FAILED(m_curves[1]->EvaluatePoint(value, tol, /*onExtension=*/false, end));
  // Where the curves meet, the ruling has no direction to make a line from, so a curve shrunk to
  // one point takes its place.
  if (start.Distance(end) > QvgMath::ZeroTol()) {
    QvPtr<QvgLine> ruling;
    QV_RETURN_IF_FAILED(QvgLine::CreateSegment(start, end, 3, QvOut(ruling)));
    // The surface may go on beyond its curves.
    QvgInterval whole = AnalyticGetMaxUVDomain().Range(0);
    whole.Union({0.0, 1.0});
    QV_RETURN_IF_FAILED(ruling->SetInterval(whole));
    out = ruling.Release();
  } else {
    QvPtr<QvgBSplineCurve> point;
    QV_RETURN_IF_FAILED(QvgBSplineCurve::CreateDegenerate(start, 3, QvOut(point)));
    out = point.Release();
  }
  return kStatusOk;
}

// ---- B-splines -------------------------------------------------------------------------------

enum_QvStatus QvgRuledSurface::MakeSplineOfCurve(int i, const QvgInterval& range,
                                                 const QvgApproxParameters& params,
                                                 double& deviation,
                                                 QvPtr<QvgBSplineCurve>& out) const {
  double ofCurve = 0.0;
  // Rulings join the points of equal parameters.
  QV_RETURN_IF_FAILED(QvgMakeSplineOfPart(*m_curves[i], range, params, ofCurve, QvOut(out)));
  if (!out) return QvReported(kStatusNullPointer);
  // The surface is built without weights, so a rational spline is replaced by an approximation
  // within the tolerance, which then counts as its deviation.
  if (out->IsRational()) {
    QV_RETURN_IF_FAILED(QvApproximateCurve(*m_curves[i], range, params.Tolerance, QvOut(out)));
    ofCurve = params.Tolerance;
  }
  // Keeps the larger value of the two calls. Between the curves a surface point is a weighted mean
  // of theirs, so it strays no farther than the worse of them.
  deviation = std::fmax(deviation, ofCurve);
  return kStatusOk;
}

// Once both curves have the same degree and knots, their poles are the two rows of the surface.
enum_QvStatus QvgRuledSurface::MakeAnalyticNurb(const QvgDomain& adomain,
                                                const QvgApproxParameters& params,
                                                QvgBSplineSurface*& out, double& deviation) const {
  out = nullptr;
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  deviation = 0.0;
  QvPtr<QvgBSplineCurve> splines[2];
  for (int i = 0; i < 2; ++i) {
    QV_RETURN_IF_FAILED(
        MakeSplineOfCurve(i, adomain.Range(1), params, deviation, splines[i]));
  }
  QV_RETURN_IF_FAILED(splines[0]->MakeCompatible(*splines[1]));
  const unsigned int count = splines[0]->NbCtrlPt();
  // The rows are paired pole by pole and take their knots from the first spline alone, so any
  // mismatch left here must stop the work.
  if (count != splines[1]->NbCtrlPt() || splines[0]->GetDegree() != splines[1]->GetDegree() ||
      splines[0]->NbKnots() != splines[1]->NbKnots()) {
    return kStatusSevere;
  }

  QvTStructArray<QvgVector3d> rows[2], poles;
  QvTArray<double> uKnots, vKnots;
  QvTArray<unsigned int> uMults, vMults;
  for (int i = 0; i < 2; ++i) QV_RETURN_IF_FAILED(splines[i]->GetCtrlPt(rows[i]));
  QV_RETURN_IF_FAILED(splines[0]->GetKnots(vKnots));
  QV_RETURN_IF_FAILED(splines[0]->GetMult(vMults));
  const QvgInterval u = adomain.Range(0);
  for (const double end : {u.Min(), u.Max()}) {
    // Exactly the curve's own poles at 0 and 1; beyond, the rulings go on.
    for (unsigned int i = 0; i < count; ++i) {
      // Poles go in row by row, with v running fastest. Poles at 2 and 6 give 2 + 1.5 * 4 = 8 for
      // an end at 1.5.
      poles.Add(end == 0.0   ? rows[0][i]
                : end == 1.0 ? rows[1][i]
                             : rows[0][i] + end * (rows[1][i] - rows[0][i]));
    }
    uKnots.Add(end);
    // Degree 1 in u needs each end knot twice for the surface to start and finish on its rows of
    // poles.
    uMults.Add(2u);
  }
  QvPtr<QvgBSplineSurface> surface;
  QV_RETURN_IF_FAILED(QvgBSplineSurface::Create(poles, nullptr, uKnots, vKnots, uMults, vMults, 1,
                                                splines[0]->GetDegree(), nullptr, nullptr,
                                                QvOut(surface)));
  QV_RETURN_IF_FAILED(surface->Reparameterize(adomain));
  out = surface.Release();
  return kStatusOk;
}

// ---- Changes ---------------------------------------------------------------------------------

enum_QvStatus QvgRuledSurface::AnalyticExtendTo(const QvgDomain& adomain, bool& changed) {
  changed = false;
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  const QvgInterval range = adomain.Range(1);
  // Asking the first curve is enough while both share one interval. Both are lengthened in local
  // pointers and put in together, so a failure at the second leaves the surface with its old pair.
  if (!m_curves[0]->GetInterval().IncludesStrict(range, /*strict=*/false)) {
    QvPtr<const QvgCurve> longer[] = {m_curves[0], m_curves[1]};
    for (auto& curve : longer) QV_RETURN_IF_FAILED(QvgExtendPart(curve, range, *this));
    SetCurves(longer[0], longer[1]);
  }
  // Needed for the path that skips SetCurves, where the curves already reach far enough.
  m_nurbSurface = nullptr;
  changed = true;
  return kStatusOk;
}

// Works on local pointers like AnalyticExtendTo, so a failure never leaves one curve scaled and
// the other not. SetCurves then drops the spline of the old size.
enum_QvStatus QvgRuledSurface::AnalyticScaleCanonique(double factor) {
  QvPtr<const QvgCurve> scaled[] = {m_curves[0], m_curves[1]};
  for (auto& curve : scaled) QV_RETURN_IF_FAILED(QvgScalePart(curve, factor));
  SetCurves(scaled[0], scaled[1]);
  return kStatusOk;
}
