/*
 * Keeps the data of a surface intersection and a spline approximation of it, which serves for
 * boxes, as the start of point searches and for conversion to a spline. GetCurve() makes the
 * approximation on first use through the virtual Init, either from a list of parameters or from
 * the whole exact shape, and SetTolerance drops it again. The approximation runs by s and is not
 * placed, whereas the exact curve is searched by t in the model. Point searches therefore convert
 * parameters, points and distances between the two.
 */
#include "geometry/intersections/QvgSatIntCur.h"

#include "geometry/core/QvgOrientedBox.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"

QvgSatIntCur::QvgSatIntCur(const QvCstPtr<QvgSurface>& surface0,
                           const QvCstPtr<QvgSurface>& surface1,
                           const QvCstPtr<QvgBSplineCurve>& approximation,
                           const QvCstPtr<QvgBSplineCurve>& pCurve0,
                           const QvCstPtr<QvgBSplineCurve>& pCurve1, double tolerance,
                           unsigned int parameterKind, const QvTArray<double>& parameters)
    : m_surfaces{surface0, surface1},
      m_pCurves{pCurve0, pCurve1},
      m_approximation(approximation),
      m_tolerance(tolerance),
      m_parameters(parameters) {
  InitSurfaceAnalytic();
  const unsigned int count = parameters.GetSize();
  // Without either there is no range to take, and the parameter is left for a derived class to
  // set.
  if (!approximation && count == 0) return;
  // The interval of the approximation goes before the list, of which just the first and last
  // entries count here.
  const QvgInterval range = approximation ? approximation->GetInterval()
                                          : QvgInterval(parameters[0], parameters[count - 1]);
  // One period is the whole range, and it starts at the lower end.
  if (parameterKind == kPeriodicParameters) {
    SetParam(QvgPeriodicParam1d(range, range.Min(), range.Length()));
  } else {
    SetParam(QvgParam1d(range, 1.0, 0.0));
  }
}

void QvgSatIntCur::InitSurfaceAnalytic() {
  for (int i = 0; i < 2; ++i) {
    if (!m_surfaces[i]) continue;
    const unsigned int type = m_surfaces[i]->GetType();
    // A cone does not count, and neither does a spline surface.
    m_isSurfaceAnalytic[i] = type == kTypeGeomPlane || type == kTypeGeomCylinder ||
                             type == kTypeGeomTorus || type == kTypeGeomSphere;
  }
}

// ---- The approximation -------------------------------------------------------------------------

const QvgBSplineCurve* QvgSatIntCur::GetCurve() const {
  if (!m_approximation && !m_isTried) {
    // Set before Init, so that a call back to here finds null instead of starting again. A failed
    // attempt is not repeated until SetTolerance clears the mark.
    m_isTried = true;
    Init();
  }
  return m_approximation;
}

void QvgSatIntCur::SetTolerance(double tolerance) {
  m_tolerance = tolerance;
  // It was made for the old tolerance. One that was handed to the constructor goes as well.
  m_approximation = nullptr;
  m_useApprox = false;  // there is none
  m_isTried = false;
}

bool QvgSatIntCur::SetUseApprox(bool use) {
  // Switching off asks for the approximation too. The answer is the state now in force, so false
  // means either switched off or not to be had.
  if (!GetCurve()) return false;
  return m_useApprox = use;
}

QvgInterval QvgSatIntCur::AnalyticInterval() const {
  // A periodic parameter answers with its full period, however the curve is trimmed.
  if (const auto* round = QvCast<QvgPeriodicParam1d>(GetParam())) {
    return {round->GetAnalPeriodStart(), round->GetAnalPeriodStart() + round->GetAnalPeriod()};
  }
  QvgInterval interval;
  bool isSplit = false;
  if (GetParam()) GetParam()->ConvIntervalToAnalyticHull(GetInterval(), interval, isSplit);
  return interval;
}

enum_QvStatus QvgSatIntCur::Init() const {
  const unsigned int count = m_parameters.GetSize();
  // An empty list is no failure. InitFromShape looks at m_approximation afterwards to see whether
  // there is still work to do.
  if (m_approximation || count == 0) return kStatusOk;
  if (count == 1) return QvReported(kStatusSevere);

  // From a tolerance of 1e-7 upwards this is 1e-9, and below that a tenth of the tolerance: 5e-8
  // gives 5e-9.
  const double tol = (m_tolerance / 10.0 < 1e-8 ? m_tolerance : 1e-8) / 10.0;
  QvTStructArray<QvgVector3d> points, directions, poles;
  for (const double s : m_parameters) {
    QvgVector3d at[2];
    QV_RETURN_IF_FAILED(AnalyticEvaluate(s, 1, /*side=*/false, tol, /*onExtension=*/false, at));
    // Just the direction is kept. The length of a handle comes from the chord, not from the speed
    // of the curve.
    at[1].normalize();
    points.Add(at[0]);
    directions.Add(at[1]);
  }
  // Cubic pieces, whose handles are a third of the chord to the next point.
  QvTArray<unsigned int> mults;
  for (unsigned int i = 0; i < count; ++i) {
    const bool isLast = i + 1 == count;
    // The last point has no next one and takes the chord to the one before.
    const double chord = points[i].Distance(points[isLast ? i - 1 : i + 1]);
    const QvgVector3d handle = directions[i] * chord / 3.0;
    if (i > 0) poles.Add(points[i] - handle);
    poles.Add(points[i]);
    if (!isLast) poles.Add(points[i] + handle);
    // Three points give 2 + 3 + 2 = 7 poles and multiplicities 4, 3, 4, whose sum 11 is 7 + 3 + 1
    // as a cubic needs. At a triple knot the spline passes through its point, so it meets the
    // curve at each given parameter.
    mults.Add(i == 0 || isLast ? 4 : 3);
  }
  QvPtr<QvgBSplineCurve> made;
  QV_RETURN_IF_FAILED(QvgBSplineCurve::Create(poles, nullptr, m_parameters, mults, 3, GetDim(),
                                              nullptr, QvOut(made)));
  m_approximation = made;
  return kStatusOk;
}

enum_QvStatus QvgSatIntCur::InitFromShape() const {
  // Qualified, because a derived Init may call this method, and a virtual call would then never
  // end.
  QV_RETURN_IF_FAILED(QvgSatIntCur::Init());
  if (m_approximation) return kStatusOk;
  // It follows the canonical shape by s: that of a curve which is neither placed nor stretched.
  QvPtr<QvgCurve> canonical;
  QV_RETURN_IF_FAILED(Copy(QvOut(canonical)));
  QV_RETURN_IF_FAILED(canonical->SetTransform(QvgTransform()));
  // The range is that of this curve, in s. On the copy t equals s, so the spline comes out with s
  // as its parameter even where this curve has, say, s = 3 - 2 t.
  QV_RETURN_IF_FAILED(canonical->SetParam(QvgParam1d(AnalyticInterval(), 1.0, 0.0)));
  QvPtr<QvgBSplineCurve> made;
  QV_RETURN_IF_FAILED(canonical->Approximate(nullptr, m_tolerance, QvOut(made)));
  m_approximation = made;
  return kStatusOk;
}

// ---- What begins with it -----------------------------------------------------------------------

enum_QvStatus QvgSatIntCur::AnalyticBoundingBox(const QvgInterval& interval,
                                                QvgOrientedBox& box) const {
  const QvgBSplineCurve* const curve = GetCurve();
  if (!curve) return QvReported(kStatusSevere);
  QV_RETURN_IF_FAILED(curve->GetAOBox(interval, box));
  box.Enlarge(m_tolerance);  // so far the curve itself may lie outside
  return kStatusOk;
}

// The corner at which the approximation is nearest, as s.  It is no foot, so that a search of the
// exact curve goes to and fro there, or away to a farther place.
static bool stFindCorner(const QvgCurve& curve, const QvgVector3d& onApproximation, double tol,
                         double& corner) {
  QvTArray<double> kinks;
  if (QvFailed(curve.GetBreaks(curve.GetInterval(), /*kinksOnly=*/true, kinks))) return false;
  // Shrinks with each corner accepted, so the nearest one within the limit wins. `corner` is left
  // alone if there is none.
  double nearest = 2.0 * tol;  // as far as both may be off
  bool isFound = false;
  for (const double t : kinks) {
    const double s = curve.ConvParamToAnalyticParam(t);
    QvgVector3d point;
    if (QvFailed(curve.AnalyticEvaluatePoint(s, tol / 2.0, /*onExtension=*/false, point)) ||
        !(point.Distance(onApproximation) <= nearest)) {
      continue;
    }
    nearest = point.Distance(onApproximation);
    corner = s;
    isFound = true;
  }
  return isFound;
}

enum_QvStatus QvgSatIntCur::AnalyticPointSolve(bool closestOnly, const QvgVector3d& point,
                                               double tol, bool onExtension,
                                               QvTArray<double>& solutions, const double*,
                                               const double*) const {
  solutions.ReSet();
  const QvgBSplineCurve* const curve = GetCurve();
  if (!curve) return QvReported(kStatusSevere);

  // Two parts where the trimmed curve runs over its seam.  Without the distance, if it is known:
  // the approximation lies a little nearer or farther.
  QvTStructArray<QvgInterval> parts;
  QV_RETURN_IF_FAILED(
      ConvParamIntervalToAnalyticParamInterval(GetInterval(), parts, /*keepWhole=*/false));
  const double nearTol = std::max(tol, m_tolerance);
  QvTStructArray<QvgProjPtOnCrv> near;
  // The second pass runs when the first found no foot, as can happen beside a corner or beyond an
  // end. It then settles for the nearest point, even if all feet were asked for.
  for (const bool nearestOnly : {closestOnly, true}) {
    if (near.GetSize() != 0) break;
    for (const QvgInterval& part : parts) {
      QvTStructArray<QvgProjPtOnCrv> onPart;
      QV_RETURN_IF_FAILED(
          curve->ProjectPoint(part, point, nearestOnly, nullptr, nearTol, onExtension, onPart));
      near.Append(onPart);
    }
  }

  // From there to the exact feet, which are searched in the model and by t.
  QvgVector3d inModel;
  // The point comes in the canonical position, while the exact search below works on the placed
  // curve.
  GetTransform().TransformAnalyticPoint(point, inModel);
  for (const QvgProjPtOnCrv& start : near) {
    if (m_useApprox) {
      // With the approximation in use its own foot is already the answer.
      solutions.Add(start.parameter);
      continue;
    }
    bool found = false;
    QvgProjPtOnCrv foot;
    if (QvFailed(ProjectPointWithGuess(GetInterval(), inModel,
                                       ConvAnalyticParamToParam(start.parameter), closestOnly, tol,
                                       onExtension, found, foot))) {
      found = false;
    }
    // Brought back to canonical lengths, as start.distance was measured there. On a curve placed
    // at double size the two would otherwise differ by a factor of 2.
    const double distance = foot.distance * GetTransform().GetCanonicalLengthFactor();
    double corner = 0.0;
    // A foot much farther off than the start means that the search slid away. With nearTol = 0.001
    // and a start at 0.5, a foot at 0.503 is doubted. It is still taken if no corner is near, and
    // a start with neither is dropped.
    if ((!found || distance > start.distance + 2.0 * nearTol) &&
        stFindCorner(*this, start.Point(), nearTol, corner)) {
      solutions.Add(corner);
    } else if (found) {
      solutions.Add(ConvParamToAnalyticParam(foot.parameter));
    }
  }
  return kStatusOk;
}

enum_QvStatus QvgSatIntCur::MakeAnalyticNurb(const QvgInterval& interval,
                                             const QvgApproxParameters& settings, double& error,
                                             QvgBSplineCurve*& out) const {
  // Tested before GetCurve(), so that no approximation is made that would be too coarse to use.
  if (m_tolerance > settings.Tolerance) return kStatusUndefinedFunction;
  const QvgBSplineCurve* const curve = GetCurve();
  if (!curve) return QvReported(kStatusSevere);
  const QvgInterval whole = curve->GetInterval();
  if (!whole.IncludesTol(interval, /*strict=*/false)) return kStatusUndefinedFunction;
  // A copy, since trimming must not touch the approximation that the other methods share.
  QvPtr<QvgBSplineCurve> part = new QvgBSplineCurve(*curve);
  if (!interval.IncludesTol(whole, /*strict=*/false)) QV_RETURN_IF_FAILED(part->Trim(interval));
  // The tolerance it was made with serves as the error. Nothing is measured here.
  error = m_tolerance;
  out = part.Release();
  return kStatusOk;
}
