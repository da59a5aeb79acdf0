/*
 * Represents the image of a base surface under a map of space. Evaluation runs the base's point
 * and derivatives through the map, while projection goes the other way: it takes the point back
 * through the map, lets the base solve there and checks the result on the image. Where that is not
 * enough, it searches a spline approximation kept in m_approximation. That spline belongs to the
 * present base and map, so the methods here that replace or alter either one must drop it.
 */
#include "geometry/analytic/QvgTransfoSurface.h"

#include <algorithm>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/core/QvgPolar.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgShapeParts.h"

// ---- Creation --------------------------------------------------------------------------------

static std::unique_ptr<QvgParam1d> stMapping(const QvgInterval& range, bool isPeriodic) {
  if (!isPeriodic) return std::make_unique<QvgParam1d>(range, 1.0, 0.0);
  // The whole range is one period: a range from 2 to 5 gives a period that starts at 2 and has
  // length 3.
  return std::make_unique<QvgPeriodicParam1d>(range, range.Min(), range.Length());
}

enum_QvStatus QvgTransfoSurface::Create(const QvCstPtr<QvgSurface>& base, QvgMathFunction3d* map,
                                        QvgSurface*& out) {
  // Releases the map also when a check below fails, since the caller has already given it up.
  const QvPtr<QvgMathFunction3d> owned = map;
  if (!base || !map) return QvReported(kStatusNullPointer);
  return QvgGuarded([&] {
    QvPtr<QvgTransfoSurface> surface = new QvgTransfoSurface;
    surface->SetData(base, map);
    const QvgDomain domain = base->GetDomain();
    // A direction is periodic as soon as either the map or the base says so; the other need not
    // agree.
    const auto u = stMapping(domain.Range(0), map->IsPeriodicU() || base->IsPeriodic(true));
    const auto v = stMapping(domain.Range(1), map->IsPeriodicV() || base->IsPeriodic(false));
    surface->GetParam()->SetParam(*u, *v);
    out = surface.Release();
  });
}

// Leaves the parameterisation alone. Whoever calls this without Create has to set the parameters
// as well.
void QvgTransfoSurface::SetData(const QvCstPtr<QvgSurface>& base, QvgMathFunction3d* map) {
  m_base = base;
  m_map = map;
  m_approximation = nullptr;
}

void QvgTransfoSurface::SetBaseSurface(const QvgSurface* base) {
  m_base = base;
  m_approximation = nullptr;
}

enum_QvStatus QvgTransfoSurface::GetData(QvCstPtr<QvgSurface>& base,
                                         QvgMathFunction3d*& map) const {
  base = m_base;
  map = m_map;
  return kStatusOk;
}

enum_QvStatus QvgTransfoSurface::DuplicateIfNeedBaseSurface(QvgSurface*& out) {
  // The caller writes through the returned pointer, unseen by this class. Finish those changes
  // before the next projection, which may build the approximation again from the base as it is
  // then.
  m_approximation = nullptr;  // of what will be changed
  out = MakeQvCstPtrMutable(m_base);
  return out ? kStatusOk : QvReported(kStatusNullPointer);
}

enum_QvStatus QvgTransfoSurface::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  if (m_base) parts.Add(m_base);
  return kStatusOk;
}

// ---- Points ----------------------------------------------------------------------------------

enum_QvStatus QvgTransfoSurface::AnalyticEvaluatePoint(const QvgVector2d& auv, double tol,
                                                       bool onExtension, QvgVector3d& point) const {
  // Orders 0 and 0 ask for the point alone, so a single vector is enough room for the result.
  return AnalyticEvaluate(auv, 0, 0, true, true, false, tol, onExtension, &point);
}

enum_QvStatus QvgTransfoSurface::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder,
                                                  bool uSide, bool vSide, bool, double tol,
                                                  bool onExtension, QvgVector3d* out) const {
  constexpr int kMostOrders = 3;
  // Orders are checked before the parts, so a wrong order is answered as such even on an empty
  // surface. The upper limit also keeps the base's derivatives within ofBase.
  if (uOrder != vOrder || uOrder > kMostOrders) return kStatusInvalidInput;
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  // Each call draws on a shared allowance, also when it comes through AnalyticEvaluatePoint. Once
  // that is spent, evaluation fails.
  if (!theEvaluations.Spend(1)) return kStatusSevere;
  QvgVector3d ofBase[QvgDerivatives::Count(kMostOrders, kMostOrders)];
  QV_RETURN_IF_FAILED(m_base->Evaluate(auv, uOrder, tol, onExtension, ofBase, uSide, vSide));
  return m_map->Evaluate(uOrder, ofBase, out);
}

// ---- The nearest points ----------------------------------------------------------------------

// The points that the map takes to `point`.  A wound one has one for each turn of the base.
static enum_QvStatus stFindSources(const QvgMathFunction3d& map, const QvgSurface& base,
                                   const QvgDomain& adomain, const QvgVector3d& point,
                                   QvTStructArray<QvgVector3d>& sources) {
  if (const auto* linear = QvCast<QvgLinearTransfo3d>(&map)) {
    // A linear map that can be undone has exactly one source. The slot is added first because
    // InvPt writes into it.
    sources.Add(QvgVector3d());
    return linear->InvPt(point, sources[0]);
  }
  const auto* wound = QvCast<QvgNonLinearTransfo3d>(&map);
  // With an angle factor of 0 the angle no longer tells points apart, so there is nothing definite
  // to go back to. A map of any other kind ends here too.
  if (!wound || *wound->GetMd2() == 0.0) return QvReported(kStatusSevere);
  const QvgLinearTransfo3d *left = wound->GetLeftTransfo(), *right = wound->GetRigthTransfo();
  if (!left || !right) return QvReported(kStatusNullPointer);

  QvgBoundingBox ofBase, range;
  QvgVector3d corners[8], unwound;
  QV_RETURN_IF_FAILED(base.GetAABox(adomain, ofBase));
  QV_RETURN_IF_FAILED(ofBase.GetCorners(corners));
  // Going round once more leads to the same place, so the angle alone has endless candidates. The
  // base's box bounds them: the left map is linear, so the image of the box lies within the hull
  // of its eight mapped corners, and range covers the whole base.
  for (const QvgVector3d& corner : corners) {
    QvgVector3d polar;
    QV_RETURN_IF_FAILED(left->EvaluatePoint(corner, polar));
    range.Set(polar, /*extend=*/true);
  }
  // The map applies left, then the winding, then right; going back therefore starts with right and
  // ends with left.
  QV_RETURN_IF_FAILED(right->InvPt(point, unwound));
  for (const QvgVector3d& polar : QvgPolarSources(unwound, *wound->GetMd2(), range)) {
    sources.Add(QvgVector3d());
    QV_RETURN_IF_FAILED(left->InvPt(polar, sources[sources.GetSize() - 1]));
  }
  return kStatusOk;
}

// A point of the surface is the image of one of the base, which the base finds.  Beside the surface
// the base's feet are not those of the image, and may not even lead there.
enum_QvStatus QvgTransfoSurface::AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                                    const QvgVector3d& apoint, double halfTol,
                                                    double tol, bool onExtension,
                                                    QvTStructArray<QvgVector2d>& solutions,
                                                    const double*, const double*) const {
  solutions.ReSet();
  if (!m_base) return QvReported(kStatusNullPointer);
  // Has to come before the map is dereferenced below. The answer differs from the one for a null
  // base.
  if (!m_map) return QvReported(kStatusSevere);
  QvTStructArray<QvgVector3d> sources;
  QV_RETURN_IF_FAILED(stFindSources(*m_map, *m_base, adomain, apoint, sources));
  QV_RETURN_IF_FAILED(QvgSolveFromBase(*this, *m_base, sources, adomain, nearestOnly, apoint,
                                       halfTol, tol, onExtension, solutions));
  // A confirmed foot is enough when only the nearest is wanted. A request for all feet goes on to
  // the spline regardless.
  if (nearestOnly && QvgIsFootAt(*this, apoint, tol, solutions)) return kStatusOk;
  // Failure to build the spline is no failure of the projection: what the base has found stays in
  // solutions. Although this method is const, it may fill m_approximation for later calls.
  if (QvFailed(QvgPrepareSpline(*this, adomain, m_approximation))) return kStatusOk;
  return QvgSolveFromSpline(*this, *m_approximation, adomain, nearestOnly, apoint, halfTol, tol,
                            onExtension, solutions);
}

// ---- Extent ----------------------------------------------------------------------------------

enum_QvStatus QvgTransfoSurface::AnalyticBoundingBox(const QvgDomain& adomain,
                                                     QvgOrientedBox& box) const {
  constexpr int kSteps = 10;
  box.Destroy();
  for (int i = 0; i <= kSteps; ++i) {
    for (int j = 0; j <= kSteps; ++j) {
      QvgVector3d point;
      const QvgVector2d auv = adomain.PointAt(double(i) / kSteps, double(j) / kSteps);
      // The grid costs 121 evaluations from the shared allowance. If one fails, the box is left
      // with the points set so far.
      QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(auv, 0.0, /*onExtension=*/false, point));
      box.Set(point);
    }
  }
  return kStatusOk;
}

// ---- B-splines -------------------------------------------------------------------------------

// A base that is a B-spline serves as it is, also beyond its domain.
static enum_QvStatus stMakeSplineOfBase(const QvgSurface& base, const QvgGeometry& mapped,
                                        const QvgDomain& adomain,
                                        const QvgApproxParameters& settings,
                                        QvPtr<QvgBSplineSurface>& out, double& deviation) {
  const auto* const spline = QvCast<QvgBSplineSurface>(&base);
  if (!spline || spline->GetDomain().IncludesTol(adomain, /*strict=*/false)) {
    return base.MakeQvNurb(&adomain, settings, QvOut(out), &deviation);
  }
  // Extends a copy, because the base is const here and must keep its domain. If it ends at 1 and
  // 1.5 is asked for, only the copy grows.
  const QvPtr<QvgBSplineSurface> larger = new QvgBSplineSurface(*spline);
  const EQvgExtendType type = mapped.GetExtendType();
  QV_RETURN_IF_FAILED(larger->ExtendTo(adomain, &type));
  return larger->MakeQvNurb(&adomain, settings, QvOut(out), &deviation);
}

// A linear map of the poles is one of the surface.
enum_QvStatus QvgTransfoSurface::MakeAnalyticNurb(const QvgDomain& adomain,
                                                  const QvgApproxParameters& params,
                                                  QvgBSplineSurface*& out,
                                                  double& deviation) const {
  if (!m_base) return QvReported(kStatusNullPointer);
  const auto* const linear = QvCast<QvgLinearTransfo3d>(m_map.Value());
  // Unlike the curve's conversion, this one turns down a null map too, as the cast then yields
  // null.
  if (!linear) return kStatusUndefinedFunction;
  const double growth = linear->Growth();
  QvgApproxParameters settings = params;
  // Tolerance and deviation go opposite ways: with growth 4, a tolerance of 0.02 becomes 0.005 for
  // the base, and a deviation of 0.003 there becomes 0.012 here.
  settings.Tolerance /= std::max(growth, 1e-12);
  QvPtr<QvgBSplineSurface> ofBase;
  QV_RETURN_IF_FAILED(stMakeSplineOfBase(*m_base, *this, adomain, settings, ofBase, deviation));
  deviation *= growth;
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights, uKnots, vKnots;
  QvTArray<unsigned int> uMults, vMults;
  unsigned int uDegree = 0, vDegree = 0;
  QV_RETURN_IF_FAILED(
      ofBase->GetData(poles, weights, uKnots, vKnots, uMults, vMults, uDegree, vDegree));
  for (QvgVector3d& pole : poles) {
    const QvgVector3d before = pole;
    QV_RETURN_IF_FAILED(m_map->EvaluatePoint(before, pole));
  }
  // Only the poles change; knots, multiplicities and degrees carry over. An empty weight array
  // means a spline without weights and is passed as null.
  return QvReported(QvgBSplineSurface::Create(poles, weights.GetSize() ? &weights : nullptr, uKnots,
                                              vKnots, uMults, vMults, uDegree, vDegree, nullptr,
                                              nullptr, out));
}

// ---- Changes ---------------------------------------------------------------------------------

enum_QvStatus QvgTransfoSurface::AnalyticExtendTo(const QvgDomain& adomain, bool& changed) {
  changed = false;
  if (!m_base) return QvReported(kStatusNullPointer);
  if (m_base->GetDomain().IncludesTol(adomain, /*strict=*/false)) return kStatusOk;
  // The base's own way of extending goes first; this surface's type is used only when the base has
  // none.
  const bool isOwnWay = m_base->GetExtendType() != kExtendNone;
  QV_RETURN_IF_FAILED(
      QvgExtendPart(m_base, adomain, isOwnWay ? static_cast<const QvgGeometry&>(*m_base) : *this));
  // Reports success only if the base now covers all of adomain, so growth that falls short leaves
  // changed false. The approximation is dropped in either case.
  changed = m_base->GetDomain().IncludesTol(adomain, /*strict=*/false);
  m_approximation = nullptr;
  return kStatusOk;
}

// Whatever the map does, the last thing is linear.
enum_QvStatus QvgTransfoSurface::AnalyticScaleCanonique(double factor) {
  auto* last = QvCast<QvgLinearTransfo3d>(m_map.Value());
  if (const auto* wound = QvCast<QvgNonLinearTransfo3d>(m_map.Value())) {
    // For a wound map the right transform is applied last, so scaling it scales the finished
    // surface and leaves the winding as it was.
    last = wound->GetRigthTransfo();
  }
  if (!last) return QvReported(kStatusNullPointer);
  m_approximation = nullptr;
  // Matrix and vector must both be scaled, as f(Mp + t) = (fM)p + ft. Along one axis with M = 2, t
  // = 3 and factor 10, p = 1 went to 5 and now goes to 20 + 30 = 50.
  for (int i = 0; i < 9; ++i) last->GetMat()[i] *= factor;
  for (int i = 0; i < 3; ++i) last->GetVect()[i] *= factor;
  return kStatusOk;
}
