/*
 * Evaluates, bounds, converts to a B-spline and projects onto the image of a base curve under an
 * optional map of space. Evaluation asks the base first and passes the result through the map, so
 * both curves share the parameter s. Conversion maps the poles of the base's spline, which needs a
 * linear map or none. Projection collects starting guesses from samples and from the base, refines
 * each, then drops duplicates and sorts what is left.
 */
#include "geometry/analytic/QvgTransfoCurve.h"

#include <algorithm>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/solvers/QvgSortSolutions.h"

enum_QvStatus QvgTransfoCurve::Create(const QvPtr<const QvgCurve>& base, QvgMathFunction3d* map,
                                      QvgTransfoCurve*& out) {
  // Holds the map from the first line on, so that an early return still releases what the caller
  // has handed over.
  const QvPtr<QvgMathFunction3d> owned = map;
  if (!base) return QvReported(kStatusNullPointer);
  QvPtr<QvgTransfoCurve> curve = new QvgTransfoCurve;
  curve->SetData(base, map);
  QV_RETURN_IF_FAILED(curve->SetParam(QvgParam1d(base->GetInterval(), 1.0, 0.0)));
  out = curve.Release();
  return kStatusOk;
}

enum_QvStatus QvgTransfoCurve::GetData(QvPtr<const QvgCurve>& base, QvgMathFunction3d*& map) const {
  base = m_base;
  map = m_map;
  return kStatusOk;
}

enum_QvStatus QvgTransfoCurve::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  if (m_base) parts.Add(m_base.Value());
  return kStatusOk;
}

enum_QvStatus QvgTransfoCurve::AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                                     QvgVector3d& point) const {
  if (!m_base) return QvReported(kStatusNullPointer);
  QvgVector3d ofBase;
  QV_RETURN_IF_FAILED(m_base->EvaluatePoint(s, tol, onExtension, ofBase));
  if (m_map) return m_map->EvaluatePoint(ofBase, point);
  point = ofBase;
  return kStatusOk;
}

enum_QvStatus QvgTransfoCurve::AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                                bool onExtension, QvgVector3d* out) const {
  constexpr unsigned int kMostOrders = 19;
  if (!m_base) return QvReported(kStatusNullPointer);
  // Without a map the base writes straight into out, so the limit on the order applies only where
  // ofBase is needed.
  if (!m_map) return m_base->Evaluate(s, order, tol, onExtension, out, side);
  if (order > kMostOrders) return QvReported(kStatusSevere);
  // By the chain rule the n-th derivative of the image needs those of the base from 0 to n. Order
  // 19 fills all 20 entries, and the check above keeps a higher order from writing past them.
  QvgVector3d ofBase[kMostOrders + 1];
  QV_RETURN_IF_FAILED(m_base->Evaluate(s, order, tol, onExtension, ofBase, side));
  return m_map->Evaluate1d(order, ofBase, out);
}

enum_QvStatus QvgTransfoCurve::AnalyticBoundingBox(const QvgInterval& interval,
                                                   QvgOrientedBox& box) const {
  box.Destroy();
  for (int i = 0; i <= 10; ++i) {
    QvgVector3d point;
    QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(interval.ParameterAt(i / 10.0), QvgMath::TolEvalPt(),
                                              /*onExtension=*/true, point));
    box.Set(point);
  }
  return kStatusOk;
}

enum_QvStatus QvgTransfoCurve::AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                                 QvTArray<double>& breaks) const {
  // The base's breaks need no conversion, because s means the same on both curves.
  return AddBreaksOf(m_base.Value(), interval, kinksOnly, breaks);
}

enum_QvStatus QvgTransfoCurve::MakeAnalyticNurb(const QvgInterval& interval,
                                                const QvgApproxParameters& settings, double& error,
                                                QvgBSplineCurve*& out) const {
  if (!m_base) return QvReported(kStatusNullPointer);
  const auto* const linear = QvCast<QvgLinearTransfo3d>(m_map.Value());
  // A null map passes here and counts as growth 1; only a map that is there and not linear is
  // turned down.
  if (m_map && !linear) return kStatusUndefinedFunction;
  const double growth = linear ? linear->Growth() : 1.0;
  QvgApproxParameters ofBase = settings;
  // The map can enlarge an error of the base by the growth. With growth 10 a tolerance of 0.01
  // becomes 0.001 for the base, and an error of 0.0004 there is reported as 0.004. The lower bound
  // avoids a division by zero when the map shrinks everything to a point.
  ofBase.Tolerance /= std::max(growth, 1e-12);
  QvPtr<QvgBSplineCurve> curve;
  QV_RETURN_IF_FAILED(m_base->MakeQvNurb(&interval, ofBase, error, QvOut(curve)));
  error *= growth;
  if (m_map) {
    QvTStructArray<QvgVector3d> poles;
    QvTArray<double> weights, knots;
    QvTArray<unsigned int> mults;
    QV_RETURN_IF_FAILED(curve->GetCtrlPt(poles));
    QV_RETURN_IF_FAILED(curve->GetWeight(weights));
    QV_RETURN_IF_FAILED(curve->GetKnots(knots));
    QV_RETURN_IF_FAILED(curve->GetMult(mults));
    for (QvgVector3d& pole : poles) {
      // The copy keeps the input intact while the result is written into the same pole.
      const QvgVector3d before = pole;
      QV_RETURN_IF_FAILED(m_map->EvaluatePoint(before, pole));
    }
    QV_RETURN_IF_FAILED(QvgBSplineCurve::Create(poles, &weights, knots, mults, curve->GetDegree(),
                                                curve->GetDim(), nullptr, QvOut(curve)));
  }
  out = curve.Release();
  return kStatusOk;
}

// Adds where the base comes nearest, if the map can be undone.  No number of samples finds each
// tooth of a gear.
static void stAddPlacesOfBase(const QvgCurve& curve, const QvgCurve& base,
                              const QvgMathFunction3d* map, const QvgInterval& interval,
                              const QvgVector3d& point, bool closestOnly, double tol,
                              QvTArray<double>& places) {
  constexpr unsigned int kEffortForPlace = 20;
  QvgVector3d mapped = point;
  // Undoes the steps in reverse: first the curve's own transform, then the map.
  if (curve.HaveTransform()) curve.GetTransform().InvTransformAnalyticPoint(point, mapped);
  QvgVector3d ofBase = mapped;
  const auto* const linear = QvCast<QvgLinearTransfo3d>(map);
  if (map && (!linear || QvFailed(linear->InvPt(mapped, ofBase)))) return;
  QvgInterval onBase;
  bool isSplit = false;
  if (QvFailed(curve.GetParam()->ConvIntervalToAnalyticHull(interval, onBase, isSplit))) return;
  QvTStructArray<QvgProjPtOnCrv> feet;
  base.ProjectPoint(onBase, ofBase, closestOnly, /*distance=*/nullptr, tol, /*onExtension=*/false,
                    feet);
  for (const QvgProjPtOnCrv& foot : feet) {
    // Once the effort is used up the remaining feet are skipped; the guesses from the samples
    // still stand.
    if (!theSearchEffort.Take(kEffortForPlace)) return;
    const double place = curve.GetParam()->ConvAnalyticParamToParam(foot.parameter);
    // The hull may reach beyond the interval, so a foot from outside is moved to the nearest
    // allowed parameter.
    places.Add(interval.ClosestPoint(place));
  }
}

enum_QvStatus QvgTransfoCurve::ProjectPoint(const QvgInterval& interval, const QvgVector3d& point,
                                            bool closestOnly, const double*, double tol,
                                            bool onExtension,
                                            QvTStructArray<QvgProjPtOnCrv>& results,
                                            const double*) const {
  constexpr int kSamples = 64;
  results.ReSet();
  if (!m_base) return QvReported(kStatusNullPointer);
  double distances[kSamples + 1];
  for (int i = 0; i <= kSamples; ++i) {
    QvgVector3d sample;
    QV_RETURN_IF_FAILED(
        EvaluatePoint(interval.ParameterAt(double(i) / kSamples), tol, onExtension, sample));
    distances[i] = sample.Distance(point);
  }
  QvTArray<double> guesses;
  for (int i = 0; i <= kSamples; ++i) {
    // Equal neighbours count as nearest too, so a flat stretch is not lost: distances 5, 3, 3, 4
    // give guesses at both 3s. The tests for the first and last index come first and keep the
    // reads inside the array.
    const bool isNearest = (i == 0 || distances[i - 1] >= distances[i]) &&
                           (i == kSamples || distances[i + 1] >= distances[i]);
    if (isNearest) guesses.Add(interval.ParameterAt(double(i) / kSamples));
  }
  stAddPlacesOfBase(*this, *m_base, m_map.Value(), interval, point, closestOnly, tol, guesses);
  for (const double guess : guesses) {
    bool found = false;
    QvgProjPtOnCrv foot;
    ProjectPointWithGuess(interval, point, guess, closestOnly, tol, onExtension, found, foot);
    // Several guesses may run to the same foot. On an interval of length 2, parameters less than
    // 2e-9 apart count as one.
    const auto isSame = [&](const QvgProjPtOnCrv& other) {
      return std::fabs(other.parameter - foot.parameter) < 1e-9 * interval.Length();
    };
    if (found && std::none_of(results.begin(), results.end(), isSame)) results.Add(foot);
  }
  QV_RETURN_IF_FAILED(QvgSortSolutions(results));
  // Relies on the sort above having put the nearest foot first.
  if (closestOnly && results.GetSize() > 1) results.SetSize(1);
  return kStatusOk;
}
