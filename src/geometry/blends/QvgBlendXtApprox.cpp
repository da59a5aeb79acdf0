// A plain surface in place of a fillet.

#include <algorithm>
#include <cmath>

#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgEllipse.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/blends/QvgBlendXt.h"
#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/nurbs/QvgInterpolate.h"
#include "geometry/shape/QvgDerivatives.h"

// A ball that keeps its size leaves a tube about its path: part of a cylinder where that is a line,
// and of a torus where it is a circle.  Null for other paths.
static QvPtr<QvgSurface> stMakeTube(const QvgCurve& path, const QvgInterval& range, double radius,
                                    double tol) {
  QvgAxis2Placement place;
  if (path.IsKindOf(kTypeGeomLine)) {
    QvgVector3d start, end;
    QvPtr<QvgCylinder> cylinder;
    if (QvFailed(path.EvaluatePoint(range.Min(), tol, /*onExtension=*/false, start)) ||
        QvFailed(path.EvaluatePoint(range.Max(), tol, /*onExtension=*/false, end)) ||
        QvFailed(place.InitFromZDirection(start, end - start)) ||
        QvFailed(QvgCylinder::Create(place, radius, QvOut(cylinder)))) {
      return nullptr;
    }
    return cylinder;
  }
  const auto* const ellipse = QvCast<QvgEllipse>(&path);
  double a = 0.0, b = 0.0;
  QvgVector3d scale;
  if (!ellipse || QvFailed(ellipse->GetData(place, a, b, scale)) ||
      !(scale.Distance({1, 1, 1}) < QvgMath::ZeroTol())) {
    return nullptr;
  }
  // What the path is off grows on its way to the tube.
  const double smaller = std::min(a, b);
  if (a != b && !(std::fabs(a - b) < tol * smaller / (radius + smaller))) return nullptr;
  QvPtr<QvgTorus> torus;
  if (QvFailed(QvgTorus::Create(place, (a + b) / 2, radius, QvOut(torus)))) return nullptr;
  return torus;
}

// The places along the path between which a cubic is near enough.
static enum_QvStatus stChooseSamples(const QvgCurve& path, const QvgInterval& range, double radius,
                                     double tol, QvTArray<double>& samples) {
  if (const auto* const chart = QvCast<QvgIntersectionCurve>(&path)) {
    const int last = static_cast<int>(chart->ChartPoint().GetSize()) - 1;
    if (last < 0) return kStatusSevere;
    const double bend = chart->ChartPoint()[last].curvatureRadius;
    QvTStructArray<QvgVector3d> points, derivatives;
    return chart->FastApprox(range, tol * bend / (bend + radius), /*quick=*/false, samples, points,
                             derivatives);
  }
  QvPtr<QvgBSplineCurve> spline;
  QV_RETURN_IF_FAILED(path.Approximate(&range, tol, QvOut(spline)));
  return spline->GetKnots(samples);
}

enum_QvStatus QvgBlendXt::FastBlendApprox(double tol, const QvgInterval* interval) {
  if (m_bSplineSurfFastApprox) return kStatusOk;
  if (!(tol > 0.0)) return QvReported(kStatusInvalidInput);
  QV_RETURN_IF_FAILED(Prepare());
  if (m_spine->IsKindOf(kTypeGeomBSplineCurve)) return kStatusOk;
  const QvgInterval range = interval ? *interval : m_spine->GetInterval();
  const double radius = m_sides[0].distance;
  if (IsTube() || std::fabs(radius - m_sides[1].distance) < tol) {
    m_bSplineSurfFastApprox = stMakeTube(*m_spine, range, radius, tol);
    if (m_bSplineSurfFastApprox) return kStatusOk;
  }
  QvTArray<double> us, vs;
  if (QvFailed(stChooseSamples(*m_spine, range, radius, tol, us))) return kStatusSevere;
  QV_RETURN_IF_FAILED(ChooseAcross(us, tol, vs));
  return Interpolate(us, vs);
}

// A cubic that has the ends and derivatives of an arc with the angle a and radius r lies at most
// r a^4 / 384 off.
enum_QvStatus QvgBlendXt::ChooseAcross(const QvTArray<double>& us, double tol,
                                       QvTArray<double>& vs) const {
  constexpr double kMostSpans = 64.0;
  const double radius = std::max(m_sides[0].distance, m_sides[1].distance);
  double angle = IsTube() ? QvgMath::Pi2() : 0.0;
  for (const double u : us) {
    if (IsTube()) break;
    Contacts contacts;
    QV_RETURN_IF_FAILED(
        EvaluatePointOnBounds(u, /*order=*/0, tol, /*onExtension=*/false, contacts));
    const QvgVector3d& centre = contacts.centre.d[0];
    double between = 0.0;
    QV_RETURN_IF_FAILED(
        (contacts.points[0].d[0] - centre).Angle(contacts.points[1].d[0] - centre, between));
    angle = std::max(angle, between);
  }
  const double wanted = std::ceil(angle * std::pow(radius / (384 * tol), 0.25));
  const int spans = static_cast<int>(std::clamp(wanted, 1.0, kMostSpans));
  const double end = IsTube() ? angle : 1.0;
  for (int i = 0; i <= spans; ++i) vs.Add(end * i / spans);
  return kStatusOk;
}

// The lists run along the first direction, here v, first.  Where the radius changes, it does so in
// another way behind the contact: derivatives are taken a little before it.
enum_QvStatus QvgBlendXt::Interpolate(const QvTArray<double>& us, const QvTArray<double>& vs) {
  QvTStructArray<QvgVector3d> points, alongV, alongU, twists;
  for (const double u : us) {
    for (const double v : vs) {
      QvgVector3d d[QvgDerivatives::Count(1, 1)];
      const double within = IsTube() ? v : std::min(v, 1.0 - 1e-12);
      QV_RETURN_IF_FAILED(AnalyticEvaluate({u, within}, 1, 1, /*uSide=*/true, /*vSide=*/true,
                                           /*third=*/false, 1e-8, /*onExtension=*/false, d));
      points.Add(d[0]);
      alongV.Add(d[1]);
      alongU.Add(d[2]);
      twists.Add(d[3]);
    }
  }
  QvPtr<QvgBSplineSurface> made;
  QV_RETURN_IF_FAILED(QvgMakeCubicSplineSurfInterpolation(/*dimension=*/3, vs, us, points, alongV,
                                                          alongU, twists, QvOut(made)));
  QV_RETURN_IF_FAILED(made->SwapUV());
  m_bSplineSurfFastApprox = made;
  return kStatusOk;
}
