/*
 * Turns each point (r, a, z) of a base surface into (r cos a, r sin a, z), and gets points, feet,
 * extent and B-splines by asking the base and bending its answer. A projection first tries the
 * feet that the base can supply, then goes on from a B-spline that Initialise has MakeAnalyticNurb
 * build and that is kept for later calls. That spline fits only the base it was made from, so a
 * change of base has to end in Forget. The spline and its tolerance are mutable: a const call such
 * as a projection may replace them.
 */
#include "geometry/analytic/QvgCylindricalSurface.h"

#include <algorithm>
#include <cmath>

#include "foundation/QvBudget.h"
#include "geometry/analytic/QvgAnalyticSurface.h"
#include "geometry/analytic/QvgExtremeAngles.h"
#include "geometry/analytic/QvgTransfoSurface.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgMathFunction3d.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/core/QvgPolar.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgShapeParts.h"

// ---- Creation --------------------------------------------------------------------------------

QvgCylindricalSurface::QvgCylindricalSurface(const QvgAxis2Placement& placement,
                                             const QvgSurface* base)
    : QvgShapeKind(placement.GetLocation(), placement.GetXDirection(), placement.GetYDirection()) {
  SetBaseSurface(base);
}

// Base and spline are shared with `other`, not copied. Forget and Initialise put another pointer
// in place and leave the spline itself alone, so dropping it in one surface does not take it from
// the other.
QvgCylindricalSurface::QvgCylindricalSurface(const QvgCylindricalSurface& other)
    : QvgShapeKind(other),
      m_base(other.m_base),
      m_wantedTolerance(other.m_wantedTolerance),
      m_approximation(other.m_approximation),
      m_tolerance(other.m_tolerance) {}

enum_QvStatus QvgCylindricalSurface::Create(const QvgAxis2Placement& placement,
                                            const QvCstPtr<QvgSurface>& base, double tolerance,
                                            QvgCylindricalSurface*& out) {
  QvPtr<QvgCylindricalSurface> surface;
  // `surface` owns the object until the end, so a failing step frees it and leaves `out`
  // untouched. Initialise runs already here, so a base that cannot be approximated is refused at
  // creation and not at the first projection.
  QV_RETURN_IF_FAILED(
      QvgGuarded([&] { surface = new QvgCylindricalSurface(placement, base.Value()); }));
  QV_RETURN_IF_FAILED(surface->Initialise(tolerance));
  out = surface.Release();
  return kStatusOk;
}

// The null pointer is what makes the next projection build a new spline. Const because it touches
// mutable members only.
void QvgCylindricalSurface::Forget() const {
  m_approximation = nullptr;
  m_tolerance = -1.0;
}

// Forgets even when the base is the same pointer, since the new tolerance may ask for another
// spline.
void QvgCylindricalSurface::SetData(const QvCstPtr<QvgSurface>& base, double tolerance) {
  m_base = base;
  m_wantedTolerance = tolerance;
  Forget();
}

enum_QvStatus QvgCylindricalSurface::SetBaseSurface(const QvgSurface* base) {
  // Compares with the surface's own copy. Handing in the same original twice therefore copies it
  // again and drops the spline, while handing back GetBaseSurface() changes nothing.
  if (base == m_base) return kStatusOk;
  QvPtr<QvgSurface> own;
  if (base) {
    // The copy comes before any member changes: if it fails, the old base, parameters and spline
    // stay together. A null base skips this, and the parameters remain as they were.
    QV_RETURN_IF_FAILED(base->Copy(QvOut(own)));
    SetParam(QvgParam2d(own->GetDomain()));
  }
  m_base = own;
  Forget();
  return kStatusOk;
}

enum_QvStatus QvgCylindricalSurface::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  if (m_base) parts.Add(m_base);
  return kStatusOk;
}

// ---- Points ----------------------------------------------------------------------------------

enum_QvStatus QvgCylindricalSurface::AnalyticEvaluatePoint(const QvgVector2d& auv, double tol,
                                                           bool onExtension,
                                                           QvgVector3d& point) const {
  // With both orders 0 only out[0] is written, so one vector is room enough.
  return AnalyticEvaluate(auv, 0, 0, true, true, false, tol, onExtension, &point);
}

enum_QvStatus QvgCylindricalSurface::AnalyticEvaluate(const QvgVector2d& auv, int uOrder,
                                                      int vOrder, bool uSide, bool vSide, bool,
                                                      double tol, bool onExtension,
                                                      QvgVector3d* out) const {
  constexpr int kMostOrders = 2;
  if (uOrder != vOrder || uOrder > kMostOrders) return kStatusInvalidInput;
  if (!m_base) return QvReported(kStatusNullPointer);
  // Draws on a budget of evaluations, so that a long search ends with kStatusSevere instead of
  // running on.
  if (!theEvaluations.Spend(1)) return kStatusSevere;
  QvgVector3d q[QvgDerivatives::Count(kMostOrders, kMostOrders)];
  QV_RETURN_IF_FAILED(m_base->Evaluate(auv, uOrder, tol, onExtension, q, uSide, vSide));

  // q[0] holds radius, angle and height; the derivatives follow by the chain rule. With q[0] = (3,
  // 0, 1) and q[u] = (0, 1, 0) the point is (3, 0, 1), the first derivative (0, 3, 0) and the
  // second, for q[2 * u] = 0, (-3, 0, 0).
  const QvgPolar polar(q[0], 1.0);
  out[0] = polar.Point();
  if (uOrder == 0) return kStatusOk;
  // The places of the other derivatives are sums of these two: u + v is the mixed one, 2 * u and 2
  // * v the pure second ones. This holds as long as Index is linear in both orders.
  const int u = QvgDerivatives::Index(1, 0, vOrder), v = QvgDerivatives::Index(0, 1, vOrder);
  out[u] = polar.First(q[u]);
  out[v] = polar.First(q[v]);
  out[u + v] = polar.Second(q[u], q[v], q[u + v]);
  if (uOrder == 1) return kStatusOk;
  out[2 * u] = polar.Second(q[u], q[u], q[2 * u]);
  out[2 * v] = polar.Second(q[v], q[v], q[2 * v]);
  return kStatusOk;
}

// ---- The nearest points ----------------------------------------------------------------------

enum_QvStatus QvgCylindricalSurface::Initialise(const double& tolerance) const {
  const QvgDomain adomain = AnalyticGetMaxUVDomain();
  QvgApproxParameters settings;
  settings.Tolerance = tolerance;
  // Written as a negation so that NaN lands here too; infinity needs the second test.
  if (!(tolerance > QvgMath::TolEvalPt()) || !std::isfinite(tolerance)) {
    QvgOrientedBox box;
    QV_RETURN_IF_FAILED(AnalyticBoundingBox(adomain, box));
    settings.Tolerance =
        QvgToleranceForStarts(*this, box.Corner(0, 0, 0).Distance(box.Corner(1, 1, 1)));
  }
  // A spline made for 0.001 also serves a request for 0.01, but not one for 0.0001. It must cover
  // the whole domain as well, which may have grown since.
  if (QvgIsSplineOver(m_approximation, adomain) && !(settings.Tolerance < m_tolerance)) {
    return kStatusOk;
  }
  QvPtr<QvgBSplineSurface> made;
  double deviation = 0.0;
  // Built in a local pointer: when this fails, the former spline and its tolerance still belong
  // together.
  QV_RETURN_IF_FAILED(MakeAnalyticNurb(adomain, settings, QvOut(made), deviation));
  m_approximation = made;
  m_tolerance = settings.Tolerance;
  return kStatusOk;
}

enum_QvStatus QvgCylindricalSurface::AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                                        const QvgVector3d& apoint, double halfTol,
                                                        double tol, bool onExtension,
                                                        QvTStructArray<QvgVector2d>& solutions,
                                                        const double*, const double*) const {
  solutions.ReSet();
  if (!m_base) return QvReported(kStatusNullPointer);
  // A point has many readings: (3, 0, z) has radius 3 and angle 0 or 2 pi, or radius -3 and angle
  // pi. The box of the base tells which radii, angles and heights can occur at all.
  QvgBoundingBox range;
  QV_RETURN_IF_FAILED(m_base->GetAABox(adomain, range));
  QV_RETURN_IF_FAILED(QvgSolveFromBase(*this, *m_base, QvgPolarSources(apoint, 1.0, range),
                                       adomain, nearestOnly, apoint, halfTol, tol, onExtension,
                                       solutions));
  // Nothing can be nearer than a foot at the point itself, so the search ends before a spline has
  // to be made.
  if (nearestOnly && QvgIsFootAt(*this, apoint, tol, solutions)) return kStatusOk;
  if (!QvgIsSplineOver(m_approximation, adomain)) {
    QV_RETURN_IF_FAILED(Initialise(m_wantedTolerance));
  }
  return QvgSolveFromSpline(*this, *m_approximation, adomain, nearestOnly, apoint, halfTol, tol,
                            onExtension, solutions);
}

// ---- Extent ----------------------------------------------------------------------------------

enum_QvStatus QvgCylindricalSurface::AnalyticBoundingBox(const QvgDomain& adomain,
                                                         QvgOrientedBox& box) const {
  if (!m_base) return QvReported(kStatusNullPointer);
  QvgBoundingBox ofBase;
  QV_RETURN_IF_FAILED(m_base->GetAABox(adomain, ofBase));
  box.Destroy();
  // At a fixed angle x and y are linear in the radius, so the two extreme radii suffice; the inner
  // one counts too, and a negative one needs no special case. The box encloses everything in the
  // base's box and may be larger than the surface.
  for (const double radius : {ofBase.Min().x, ofBase.Max().x}) {
    for (const double angle : QvgExtremeAngles(ofBase.Range(1))) {
      const QvgVector3d point(radius * std::cos(angle), radius * std::sin(angle), ofBase.Min().z);
      box.Set(point);
      box.Set({point.x, point.y, ofBase.Max().z});
    }
  }
  return kStatusOk;
}

// ---- B-splines -------------------------------------------------------------------------------

// Where the angle has gone another half turn, so that no patch sees two turns as one.
static QvTArray<double> stHalfTurns(const QvgSurface& base, const QvgDomain& adomain,
                                    unsigned int budget) {
  // An empty list just means no extra breaks: a failing box is no error here.
  QvTArray<double> breaks;
  QvgBoundingBox box;
  if (QvFailed(base.GetAABox(adomain, box))) return breaks;
  const double turns = std::floor(box.Diagonal().y / QvgMath::Pi());
  const double room = budget / 12.0;  // a patch takes at least 3 rows of 4 poles
  // Sends infinity and NaN away before the conversion to int, which is undefined for NaN.
  if (!(turns < HUGE_VAL)) return breaks;
  const int count = static_cast<int>(std::min(turns, room));
  // Angles spanning 10 radians give floor(10 / pi) = 3 parts, so v from 0 to 6 breaks at 2 and 4.
  // A count of 0 or 1 adds none.
  for (int i = 1; i < count; ++i) breaks.Add(adomain.Range(1).ParameterAt(double(i) / count));
  return breaks;
}

enum_QvStatus QvgCylindricalSurface::MakeAnalyticNurb(const QvgDomain& adomain,
                                                      const QvgApproxParameters& params,
                                                      QvgBSplineSurface*& out,
                                                      double& deviation) const {
  if (!m_base) return QvReported(kStatusNullPointer);
  QvTArray<double> uBreaks;
  const QvTArray<double> vBreaks =
      stHalfTurns(*m_base, adomain, params.CtrlPointsOfSurface());
  // With a base closed in either direction, no patch may run from one end of u to the other.
  if (m_base->IsClosed(/*inU=*/true) || m_base->IsClosed(/*inU=*/false)) {
    uBreaks.Add(adomain.Range(0).Mid());
  }
  return QvgAnalyticSurface::Approximate(*this, adomain, params, &uBreaks, &vBreaks, out,
                                         deviation);
}

// ---- Changes ---------------------------------------------------------------------------------

enum_QvStatus QvgCylindricalSurface::AnalyticExtendTo(const QvgDomain& adomain, bool& changed) {
  changed = false;
  if (!m_base) return QvReported(kStatusNullPointer);
  // Leaving here keeps the spline, as the base already reaches far enough.
  if (m_base->GetDomain().IncludesTol(adomain, /*strict=*/false)) return kStatusOk;
  QV_RETURN_IF_FAILED(QvgExtendPart(m_base, adomain, *this));
  Forget();
  changed = true;
  return kStatusOk;
}

enum_QvStatus QvgCylindricalSurface::AnalyticScaleCanonique(double factor) {
  // Radius and height grow, the angle must not: with factor 2, (3, pi/2, 1) becomes (6, pi/2, 2),
  // which moves the point (0, 3, 1) to (0, 6, 2).
  const double matrix[3][3] = {{factor, 0, 0}, {0, 1, 0}, {0, 0, factor}}, nowhere[3] = {};
  QvPtr<QvgSurface> scaled;
  QV_RETURN_IF_FAILED(QvgTransfoSurface::Create(m_base, new QvgLinearTransfo3d(matrix, nowhere),
                                                QvOut(scaled)));
  m_base = scaled;
  // A tolerance is a length and grows along.
  m_wantedTolerance *= factor;
  Forget();
  return kStatusOk;
}
