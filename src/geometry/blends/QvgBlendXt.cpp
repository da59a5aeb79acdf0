/*
 * Makes a fillet surface from a path of the ball's centre, two supports and two radii, and keeps
 * what later searches for the contacts need. A side without a support uses a cliff edge curve
 * instead. The given data comes in through creation, takeover, conversion or scaling, and each of
 * these ends by dropping the derived data. Prepare then builds that again on demand: for each side
 * a description of what the ball touches, and a row of samples along the path. Filled samples are
 * the mark that this is done, so any change of a support, path, edge or radius has to empty them.
 */
#include "geometry/blends/QvgBlendXt.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "foundation/QvBudget.h"
#include "geometry/blends/QvgBBoundary.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgShapeParts.h"

// ---- Creation --------------------------------------------------------------------------------

enum_QvStatus QvgBlendXt::Create(const QvCstPtr<QvgSurface>& support0,
                                 const QvCstPtr<QvgSurface>& support1,
                                 const QvCstPtr<QvgCurve>& spine, double radius0, double radius1,
                                 QvgBlendXt*& out, const QvCstPtr<QvgCurve>& edge0,
                                 const QvCstPtr<QvgCurve>& edge1) {
  // Prepare refuses a side that has neither support nor edge, so the cliff edges must be set
  // before it. `out` is written only once everything has succeeded.
  QvPtr<QvgBlendXt> blend;
  QV_RETURN_IF_FAILED(QvgGuarded([&] { blend = new QvgBlendXt; }));
  QV_RETURN_IF_FAILED(blend->Initialize(support0, support1, spine, radius0, radius1));
  // One edge may serve either side: if only edge1 is given and support0 is missing, side 0 takes
  // edge1.
  if (!support0) QV_RETURN_IF_FAILED(blend->SetCliffEdgeCurve(0, edge0 ? edge0 : edge1));
  if (!support1) QV_RETURN_IF_FAILED(blend->SetCliffEdgeCurve(1, edge1 ? edge1 : edge0));
  QV_RETURN_IF_FAILED(blend->Prepare());

  // Along the path the fillet counts as the path itself does, with factor 1 and offset 0; across,
  // v runs from 0 to 1.
  const QvgInterval range = spine->GetInterval();
  const QvgParam1d v({0.0, 1.0}, 1.0, 0.0);
  QV_RETURN_IF_FAILED(
      spine->IsPeriodic()  // not its mapping, which says so of an arc too
          ? blend->GetParam()->SetParam(QvgPeriodicParam1d(range, range.Min(), range.Length()), v)
          : blend->GetParam()->SetParam(QvgParam1d(range, 1.0, 0.0), v));
  out = blend.Release();
  return kStatusOk;
}

// Counts the fillets of the process, so that each has a number of its own.
static int theBlendBoundaryCounter = 0;

// Checks only the path; supports, edges and radii are judged in Prepare. A fillet that already has
// a number keeps it when it is initialized again. MatchSpineSurfaces compares supports, path and
// radii, so all of these have to be stored before it.
enum_QvStatus QvgBlendXt::Initialize(const QvCstPtr<QvgSurface>& support0,
                                     const QvCstPtr<QvgSurface>& support1,
                                     const QvCstPtr<QvgCurve>& spine, double radius0,
                                     double radius1) {
  if (!spine) return QvReported(kStatusNullPointer);
  m_support[0] = support0;
  m_support[1] = support1;
  m_spine = spine;
  m_radius[0] = radius0;
  m_radius[1] = radius1;
  if (m_boundaryCurveIndice == 0) m_boundaryCurveIndice = ++theBlendBoundaryCounter;
  MatchSpineSurfaces();
  ForgetSides();
  return kStatusOk;
}

// The number is taken over too, so both fillets then answer to the same one. Samples and contacts
// are not copied but dropped, and Prepare makes them anew from the parts taken over.
void QvgBlendXt::TakeOver(const QvgBlendXt& other) {
  for (int side = 0; side < 2; ++side) {
    m_support[side] = other.m_support[side];
    m_cliffEdgeCurve[side] = other.m_cliffEdgeCurve[side];
    m_radius[side] = other.m_radius[side];
    m_spineSurfaceIndex[side] = other.m_spineSurfaceIndex[side];
  }
  m_spine = other.m_spine;
  m_boundaryCurveIndice = other.m_boundaryCurveIndice;
  m_projectOnSupport = other.m_projectOnSupport;
  m_stored = other.m_stored;
  ForgetSides();
  SetTransform(other.GetTransform());
}

// A side accepts an edge once; a second call fails and leaves the first edge in place. A null edge
// leaves the side open for a later call.
enum_QvStatus QvgBlendXt::SetCliffEdgeCurve(int side, const QvCstPtr<QvgCurve>& edge) {
  if (m_cliffEdgeCurve[side]) return kStatusSevere;
  m_cliffEdgeCurve[side] = edge;
  ForgetSides();
  return kStatusOk;
}

// The (u, v) that the path has on one of its surfaces is that of the contact if the support lies a
// radius away there.  Two points of the chart tell, since one may lie so by chance.
static bool stBelongTogether(const QvgIntersectionCurve& path, int index,
                             const QvgSurface& support, double radius) {
  // The chart must have at least two points, or middle - 1 would wrap around. With 2 points this
  // looks at 0 and 1, with 5 at 1 and 2.
  const unsigned int middle = path.ChartPoint().GetSize() / 2;
  for (const unsigned int i : {middle - 1, middle}) {
    const QvgChartPoint& known = path.ChartPoint()[i];
    QvgVector3d centre, contact;
    path.GetTransform().TransformAnalyticPoint(known.point, centre);
    // The tolerance is relative: for a radius of 5 the distance may be off by less than 5e-6.
    // Writing the test as a negated "less than" also turns down a distance that is not a number.
    if (QvFailed(support.Evaluate(known.uv[index], /*order=*/0, QvgMath::TolEvalPt(),
                                  /*onExtension=*/true, &contact)) ||
        !(std::fabs(centre.Distance(contact) - radius) < 1e-6 * radius)) {
      return false;
    }
  }
  return true;
}

// An index of -1 says that the path's (u, v) cannot be used for that side. It stays so for paths
// without a chart, for sides without a support and where no surface fits.
void QvgBlendXt::MatchSpineSurfaces() {
  m_spineSurfaceIndex[0] = m_spineSurfaceIndex[1] = -1;
  const auto* const path = QvCast<QvgIntersectionCurve>(m_spine.Value());
  if (!path || path->ChartPoint().GetSize() < 2) return;
  for (int side = 0; side < 2; ++side) {
    for (int index = 0; index < 2 && m_support[side]; ++index) {
      // A surface that side 0 has taken is not offered to side 1. If side 0 found none, its -1
      // excludes nothing.
      if ((side == 1 && index == m_spineSurfaceIndex[0]) ||
          !stBelongTogether(*path, index, *m_support[side], std::fabs(m_radius[side]))) {
        continue;
      }
      m_spineSurfaceIndex[side] = index;
      break;
    }
  }
}

// ---- What the ball touches -------------------------------------------------------------------

void QvgBlendXt::ForgetSides() {
  // Emptying the samples is what makes Prepare run again. The sides themselves stay until
  // PrepareSide overwrites them, so they must not be read before Prepare.
  m_samples.ReSet();
  m_last = Contacts();
  m_lastArc.Forget();
  m_bSplineSurfFastApprox = nullptr;
}

// What a fillet keeps for each place of a chart takes room.  A small file may have thousands of
// fillets along one chart that is long.
static bool stHasRoomFor(const QvgIntersectionCurve& path) {
  // A chart of 200 points asks for 10000. The product is formed in 64 bits so that a long chart
  // cannot overflow it.
  constexpr unsigned int kEffortForPlace = 50;
  return theSearchEffort.Take(kEffortForPlace * std::uint64_t{path.ChartPoint().GetSize()});
}

// Const, since it fills only derived data. The samples are stored last: if a side fails they stay
// empty, and the next call tries again instead of taking half the work as done. A radius that is
// zero, infinite or not a number is refused, while a negative one is allowed.
enum_QvStatus QvgBlendXt::Prepare() const {
  if (m_samples.GetSize() > 0) return kStatusOk;
  if (!m_spine) return QvReported(kStatusNullPointer);
  for (int side = 0; side < 2; ++side) {
    if (!m_support[side] && !m_cliffEdgeCurve[side]) return QvReported(kStatusNullPointer);
    if (!std::isnormal(m_radius[side])) return QvReported(kStatusInvalidInput);
    QV_RETURN_IF_FAILED(PrepareSide(side));
  }

  QvTStructArray<Sample> samples;
  const auto add = [&](double u) {
    Sample sample;
    sample.u = u;
    samples.Add(sample);
  };
  const auto* const chart = QvCast<QvgIntersectionCurve>(m_spine.Value());
  if (chart && chart->ChartPoint().GetSize() > 1 && stHasRoomFor(*chart)) {
    // The chart counts by the curve's analytic parameter, the samples by its outer one. On a
    // reversed curve the converted values descend, so the row is turned round to make u grow.
    for (const QvgChartPoint& known : chart->ChartPoint()) {
      add(chart->ConvAnalyticParamToParam(known.parameter));
    }
    if (chart->IsReversed()) std::reverse(samples.begin(), samples.end());
  } else {
    // Nine even places, also for a chart that the effort budget turned down. On a path from 0 to 4
    // they lie 0.5 apart.
    for (int i = 0; i <= 8; ++i) add(m_spine->GetInterval().ParameterAt(i / 8.0));
  }
  m_samples = samples;
  return kStatusOk;
}

// The path of the ball that left a fillet, in the frame where `surface` lies: the fillet, or an
// offset of one.  None for other surfaces, and for fillets whose ball changes its size.
static enum_QvStatus stFindPathBeneath(const QvgSurface& surface, QvCstPtr<QvgCurve>& path) {
  // Goes down through nested offsets to the fillet. On the way back each level applies its own
  // placement to the path, innermost first. Finding no path is no error, so callers have to test
  // `path`.
  if (const auto* const offset = QvCast<QvgOffsetSurface>(&surface)) {
    if (!offset->GetBaseSurface()) return QvReported(kStatusNullPointer);
    QV_RETURN_IF_FAILED(stFindPathBeneath(*offset->GetBaseSurface(), path));
  } else if (const auto* const blend = QvCast<QvgBlendXt>(&surface)) {
    if (std::fabs(blend->GetRadius(0)) == std::fabs(blend->GetRadius(1))) {
      path = blend->GetSpineCurve();
    }
  }
  if (!path || !surface.HaveTransform()) return kStatusOk;
  const QvgTransform& place = surface.GetTransform();
  return QvgChangePart(path, [&](QvgCurve& own) {
    return own.Transform(place.GetAxis2Placement(), &place.GetScale());
  });
}

// How far the tube around `path` lies away from it.
static enum_QvStatus stMeasureTube(const QvgSurface& tube, const QvgCurve& path, double& radius) {
  // One point in the middle is enough, because only balls of constant size get here. The size is
  // measured since offsets change it: a fillet of radius 3 that is offset by 1 gives 4 or 2.
  QvgVector3d point;
  QV_RETURN_IF_FAILED(tube.EvaluatePoint(tube.GetDomain().PointAt(0.5, 0.5), point));
  QvTStructArray<QvgProjPtOnCrv> feet;
  QV_RETURN_IF_FAILED(path.ProjectPoint(path.GetInterval(), point, /*closestOnly=*/true, nullptr,
                                        QvgMath::TolEvalPt(), /*onExtension=*/false, feet));
  if (feet.GetSize() == 0) return QvReported(kStatusNoSolution);
  radius = feet[0].distance;
  return kStatusOk;
}

// Some files round the radius, or give it for the other side.  How far a cylinder lies from the
// path tells the true one.
static enum_QvStatus stAdjustBlendRadiusToCylinder(const QvgSurface& support, const QvgCurve& spine,
                                                   double& radius) {
  constexpr double kOff = 0.05;  // of the radius
  QvgVector3d centre;
  QV_RETURN_IF_FAILED(spine.EvaluatePoint(spine.GetInterval().ParameterAt(0.5),
                                          QvgMath::TolEvalPt(), /*onExtension=*/false, centre));
  QvTStructArray<QvgProjPtOnSurf> feet;
  QV_RETURN_IF_FAILED(support.ProjectPoint(centre, /*nearestOnly=*/false, nullptr,
                                           QvgMath::TolEvalPt(), /*onExtension=*/true, feet));
  // Of all feet, the distance closest to the given radius wins, not the shortest. With radius 5, a
  // foot at 5.1 is within 5 percent and changes nothing; feet at 8 and 14 make the radius 8.
  // Without feet `best` stays infinite and the radius is kept.
  double best = HUGE_VAL;
  for (const QvgProjPtOnSurf& foot : feet) {
    if (std::fabs(foot.distance - radius) < std::fabs(best - radius)) best = foot.distance;
  }
  if (best < HUGE_VAL && std::fabs(best - radius) > kOff * radius) radius = best;
  return kStatusOk;
}

// Searches beyond the ends of an intersection curve make it longer, and this one belongs to others.
static enum_QvStatus stMakeOwn(QvCstPtr<QvgCurve>& path) {
  // Other kinds of curve, and charts too long for the budget, are left as they are, which counts
  // as success.
  const auto* const chart = QvCast<QvgIntersectionCurve>(path.Value());
  if (!chart || !stHasRoomFor(*chart)) return kStatusOk;
  return QvgChangePart(path, [](QvgCurve&) { return kStatusOk; });
}

// Describes a side by a path at a known distance (a cliff edge, or the path beneath a support that
// is itself a tube) or by an offset of the support. With m_projectOnSupport set, a support that is
// no tube gets neither. The result is stored only when complete.
enum_QvStatus QvgBlendXt::PrepareSide(int side) const {
  Side made;
  made.distance = std::fabs(m_radius[side]);
  if (!m_support[side]) {
    made.path = m_cliffEdgeCurve[side];
    QV_RETURN_IF_FAILED(stMakeOwn(made.path));
    m_sides[side] = made;
    return kStatusOk;
  }
  const QvgSurface& support = *m_support[side];
  QV_RETURN_IF_FAILED(stFindPathBeneath(support, made.path));
  QV_RETURN_IF_FAILED(stMakeOwn(made.path));
  if (made.path) {
    QV_RETURN_IF_FAILED(stMeasureTube(support, *made.path, made.size));
  } else if (support.IsKindOf(kTypeGeomCylinder)) {
    // Where that fails, the radius stays as it was given.
    stAdjustBlendRadiusToCylinder(support, *m_spine, made.distance);
  }
  // The offset gets the radius with its sign, which selects the side of the support; `distance`
  // has lost it.
  if (!made.path && !m_projectOnSupport) {
    QvPtr<QvgOffsetSurface> offset;
    QV_RETURN_IF_FAILED(
        QvgOffsetSurface::Create(m_radius[side], m_support[side], QvOut(offset)));
    made.offset = offset;
  }
  m_sides[side] = made;
  return kStatusOk;
}

// ---- What the fillet is made from ------------------------------------------------------------

bool QvgBlendXt::RealParametrisation() const {
  // Only an intersection curve can answer no here.
  const auto* const path = QvCast<QvgIntersectionCurve>(m_spine.Value());
  return !path || path->HasGivenParametrisation();
}

// Missing parts leave no gap, so the position in the list does not tell the side: a lone support
// comes first whether it is 0 or 1.
enum_QvStatus QvgBlendXt::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  for (const auto& support : m_support) {
    if (support) parts.Add(support);
  }
  if (m_spine) parts.Add(m_spine);
  for (const auto& edge : m_cliffEdgeCurve) {
    if (edge) parts.Add(edge);
  }
  return kStatusOk;
}

// A cliff edge is handed out itself, while a support gets a new edge at each call, which in turn
// holds this fillet. Null if that edge cannot be made.
QvCstPtr<QvgCurve> QvgBlendXt::GetBoundaryCurve(int side) const {
  if (!m_support[side]) return m_cliffEdgeCurve[side];
  const QvPtrProtect alive(this);  // nobody may hold the fillet yet
  QvPtr<QvgBBoundary> edge;
  if (QvFailed(QvgBBoundary::Create(QvCstPtr<QvgBlendXt>(this), side, QvOut(edge)))) return nullptr;
  return QvPtr<QvgCurve>(edge);
}

bool QvgBlendXt::IsClosed(bool inU, const double* tol) const {
  // The direction across the fillet is never closed; with swapped parameters that is u. Along the
  // path, a fillet that covers only part of a closed path is open.
  if (inU == IsSwapUV() || !m_spine) return false;
  const QvgInterval covered = AnalyticGetMaxUVDomain().Range(0), path = m_spine->GetInterval();
  return std::fabs(covered.Min() - path.Min()) <= QvgMath::ZeroTol() &&
         std::fabs(covered.Max() - path.Max()) <= QvgMath::ZeroTol() && m_spine->IsClosed(tol);
}

// The ball's centre stays in the box of the path and its surface within the larger distance from
// there. Prepare comes first because it sets those distances. The range across is ignored, so the
// box holds the whole arc.
enum_QvStatus QvgBlendXt::AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const {
  QV_RETURN_IF_FAILED(Prepare());
  QV_RETURN_IF_FAILED(m_spine->GetAOBox(adomain.Range(0), box));
  box.Enlarge(std::max(m_sides[0].distance, m_sides[1].distance));
  return kStatusOk;
}

// ---- Changes ---------------------------------------------------------------------------------

enum_QvStatus QvgBlendXt::ConvertToNurbSubGeometry(const QvgApproxParameters& params,
                                                   double& deviation) {
  deviation = 0.0;
  QV_RETURN_IF_FAILED(Prepare());
  // The ball has to find its supports from the new path too.
  constexpr double kPartOfRadius = 1e-4;
  // With a radius of 2 the tolerance is at most 2e-4, however coarse the caller's is.
  QvgApproxParameters close = params;
  close.Tolerance = std::min(params.Tolerance, kPartOfRadius * m_sides[0].distance);

  // Works on local pointers, so that a failure halfway leaves the fillet with its old parts.
  QvCstPtr<QvgCurve> spine = m_spine;
  QvCstPtr<QvgSurface> support[2] = {m_support[0], m_support[1]};
  // Unsigned, so a type below the first one wraps to a huge number and fails the size test below.
  const unsigned int kind = spine->GetType() - kTypeGeomFirst;
  const auto convert = [&](auto& part) {
    double ofPart = 0.0;
    QV_RETURN_IF_FAILED(part.ConvertToNurbSubGeometry(close, ofPart));
    deviation = std::max(deviation, ofPart);
    return kStatusOk;
  };
  // The path comes before the supports, because the spline's deviation goes straight into
  // `deviation`; those of the supports are then joined to it by the maximum.
  if (close.KeepTypes && kind < close.KeepTypes->GetSize() && (*close.KeepTypes)[kind]) {
    QV_RETURN_IF_FAILED(QvgChangePart(spine, convert));
  } else {
    QvPtr<QvgBSplineCurve> made;
    QV_RETURN_IF_FAILED(
        QvgMakeSplineOfPart(*spine, spine->GetInterval(), close, deviation, QvOut(made)));
    spine = QvPtr<QvgCurve>(made);
  }
  for (auto& part : support) {
    if (part) QV_RETURN_IF_FAILED(QvgChangePart(part, convert));
  }
  // Cliff edges are not converted. A path that became a spline has no chart, so matching leaves
  // both indexes at -1.
  m_spine = spine;
  m_support[0] = support[0];
  m_support[1] = support[1];
  MatchSpineSurfaces();
  ForgetSides();
  return kStatusOk;
}

// Scales all parts first and stores them in a second loop, since a failure in between would
// otherwise leave parts of different sizes. The radii keep their signs: -2 by 1000 gives -2000.
// The matched surface indexes stay valid, as centre distances and radii grow alike.
enum_QvStatus QvgBlendXt::AnalyticScaleCanonique(double factor) {
  QvCstPtr<QvgSurface> support[2] = {m_support[0], m_support[1]};
  QvCstPtr<QvgCurve> edge[2] = {m_cliffEdgeCurve[0], m_cliffEdgeCurve[1]}, spine = m_spine;
  QV_RETURN_IF_FAILED(QvgScalePart(spine, factor));
  for (int side = 0; side < 2; ++side) {
    if (support[side]) QV_RETURN_IF_FAILED(QvgScalePart(support[side], factor));
    if (edge[side]) QV_RETURN_IF_FAILED(QvgScalePart(edge[side], factor));
  }
  for (int side = 0; side < 2; ++side) {
    m_support[side] = support[side];
    m_cliffEdgeCurve[side] = edge[side];
    m_radius[side] *= factor;
  }
  m_spine = spine;
  ForgetSides();
  return kStatusOk;
}
