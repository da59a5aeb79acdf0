/*
 * Makes a curve of a surface by holding one of its parameters at m_value and letting the other
 * run. Points, derivatives and breaks come from the surface itself, to within m_tolerance where it
 * is evaluated. Nearest points are instead sought on a B-spline approximation, which is built at
 * the first projection and kept in m_approximation until the tolerance changes. The constructor
 * accepts anything, so the operations that need a surface and a tolerance check for them first.
 */
#include "geometry/analytic/QvgAnalyticIsoCurve.h"

#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgSurfaceBreaks.h"

QvgAnalyticIsoCurve::QvgAnalyticIsoCurve(const QvCstPtr<QvgSurface>& surface, bool isConstantU,
                                         const double& value, const double& tolerance)
    : m_surface(surface), m_value(value), m_isConstantU(isConstantU), m_tolerance(tolerance) {}

// The approximation is not copied; the copy builds its own when a projection needs it.
QvgAnalyticIsoCurve::QvgAnalyticIsoCurve(const QvgAnalyticIsoCurve& other)
    : QvgShapeKind(other),
      m_surface(other.m_surface),
      m_value(other.m_value),
      m_isConstantU(other.m_isConstantU),
      m_tolerance(other.m_tolerance) {}

void QvgAnalyticIsoCurve::SetTolerance(double tolerance) {
  m_tolerance = tolerance;
  // It was built to the old tolerance, and PrepareApproximation would go on using it.
  m_approximation = nullptr;
}

enum_QvStatus QvgAnalyticIsoCurve::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  // A curve without a surface adds nothing, and that is no failure.
  if (m_surface) parts.Add(m_surface);
  return kStatusOk;
}

enum_QvStatus QvgAnalyticIsoCurve::CheckUsable() const {
  if (!m_surface) return QvReported(kStatusNullPointer);
  // Written so that a tolerance that is no number fails too.
  return m_tolerance > 0.0 ? kStatusOk : QvReported(kStatusSevere);
}

enum_QvStatus QvgAnalyticIsoCurve::EvaluatePoint(double t, double, bool onExtension,
                                                 QvgVector3d& point, bool) const {
  QV_RETURN_IF_FAILED(CheckUsable());
  return m_surface->AnalyticEvaluatePoint(PlaceAt(t), m_tolerance, onExtension, point);
}

enum_QvStatus QvgAnalyticIsoCurve::Evaluate(double t, unsigned int order, double, bool,
                                            QvgVector3d* out, bool side, bool) const {
  constexpr unsigned int kMostOrders = 3;
  // The array below has room for orders up to 3 in each direction; a higher one would write past
  // its end.
  if (order > kMostOrders) return QvReported(kStatusSevere);
  QV_RETURN_IF_FAILED(CheckUsable());
  QvgVector3d d[QvgDerivatives::Count(kMostOrders, kMostOrders)];
  const int n = static_cast<int>(order);
  // `side` concerns the running parameter alone; the constant one always gets true. With u
  // constant, uSide is true and vSide is `side`.
  QV_RETURN_IF_FAILED(m_surface->AnalyticEvaluate(
      PlaceAt(t), n, n, /*uSide=*/m_isConstantU || side, /*vSide=*/!m_isConstantU || side,
      /*third=*/false, m_tolerance, /*onExtension=*/false, d));
  // Keeps only the derivatives along the running parameter: for order 2 and constant u those of
  // (0,0), (0,1) and (0,2). `out` needs room for order + 1 vectors and is untouched on failure.
  for (int k = 0; k <= n; ++k) {
    out[k] = d[m_isConstantU ? QvgDerivatives::Index(0, k, n) : QvgDerivatives::Index(k, 0, n)];
  }
  return kStatusOk;
}

QvgInterval QvgAnalyticIsoCurve::GetInterval() const {
  // The curve runs along the other parameter: constant u gives the range of v, index 1. Without a
  // surface the interval is a default one, and no error is reported.
  return m_surface ? m_surface->AnalyticGetMaxUVDomain().Range(m_isConstantU ? 1 : 0)
                   : QvgInterval();
}

enum_QvStatus QvgAnalyticIsoCurve::GetBreaks(const QvgInterval& interval, bool kinksOnly,
                                             QvTArray<double>& breaks) const {
  // Cleared before the check, so that a failure doesn't leave the breaks of an earlier call.
  breaks.ReSet();
  QV_RETURN_IF_FAILED(CheckUsable());
  QvgBreaks found;
  QvgFindAnalyticBreaks(*m_surface, m_isConstantU ? 1 : 0, interval, found);
  breaks = kinksOnly ? found.kinks : found.all;
  return kStatusOk;
}

enum_QvStatus QvgAnalyticIsoCurve::MakeQvNurb(const QvgInterval* interval,
                                              const QvgApproxParameters& settings, double& error,
                                              QvgBSplineCurve*& out) const {
  QV_RETURN_IF_FAILED(CheckUsable());
  // Uses the caller's tolerance, not the curve's own, and hands the result out without keeping it
  // in m_approximation.
  QV_RETURN_IF_FAILED(Approximate(interval, settings.Tolerance, out));
  error = 0.0;
  return kStatusOk;
}

// ---- The nearest points ----------------------------------------------------------------------

enum_QvStatus QvgAnalyticIsoCurve::PrepareApproximation() const {
  // An existing approximation is reused as it is, which is why whatever changes the shape or the
  // tolerance has to drop it. This const method changes the object at its first success.
  if (m_approximation) return kStatusOk;
  QV_RETURN_IF_FAILED(CheckUsable());
  // No interval is given, because this one approximation serves the projections on whatever
  // interval they ask for.
  return Approximate(nullptr, m_tolerance, QvOut(m_approximation));
}

enum_QvStatus QvgAnalyticIsoCurve::ProjectPointWithGuess(const QvgInterval& interval,
                                                         const QvgVector3d& point, double guess,
                                                         bool closestOnly, double tol,
                                                         bool onExtension, bool& found,
                                                         QvgProjPtOnCrv& result,
                                                         bool overSeam) const {
  QV_RETURN_IF_FAILED(PrepareApproximation());
  // The result is passed on unchanged, so its parameter is read as one of this curve: the
  // approximation must run with the same t. The point found is only as exact as m_tolerance
  // allows.
  return m_approximation->ProjectPointWithGuess(interval, point, guess, closestOnly, tol,
                                                onExtension, found, result, overSeam);
}

enum_QvStatus QvgAnalyticIsoCurve::ProjectPoint(const QvgInterval& interval,
                                                const QvgVector3d& point, bool closestOnly,
                                                const double* distance, double tol,
                                                bool onExtension,
                                                QvTStructArray<QvgProjPtOnCrv>& results,
                                                const double*) const {
  // Emptied first, so that a failed approximation leaves no results of an earlier call. The last
  // argument is ignored and not handed on.
  results.ReSet();
  QV_RETURN_IF_FAILED(PrepareApproximation());
  return m_approximation->ProjectPoint(interval, point, closestOnly, distance, tol, onExtension,
                                       results);
}
