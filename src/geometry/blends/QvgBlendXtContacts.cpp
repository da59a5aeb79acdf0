// Where the ball of a fillet touches both sides, and how these places move while the ball rolls.

#include <algorithm>
#include <cmath>

#include "foundation/QvBudget.h"
#include "geometry/blends/QvgAlongPath.h"
#include "geometry/blends/QvgBlendXt.h"
#include "geometry/intersections/QvgDropOnExtendedSurface.h"
#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgDerivatives.h"

// ---- The path --------------------------------------------------------------------------------

enum_QvStatus QvgBlendXt::EvaluateSpine(double u, unsigned int order, double tol, bool onExtension,
                                        QvgVector3d* spine, double& adapted) const {
  QV_RETURN_IF_FAILED(Prepare());
  double bend = 0.0;
  QV_RETURN_IF_FAILED(m_spine->QvCurvatureRadiusApprox(u, onExtension, bend));
  // A path that starts from rest has no radius there.
  adapted = std::max(tol * bend / (bend + std::fabs(m_radius[0])) / 2.0, QvgMath::ZeroTol());
  return QvReported(m_spine->Evaluate(u, order, adapted, onExtension, spine));
}

// At a singular end of a path the surfaces on which it lies touch each other, and near it they all
// but do.  The piece of its chart before such an end; -1 elsewhere.
static int stFindSingularPiece(const QvgCurve& spine, double u) {
  const auto* const path = QvCast<QvgIntersectionCurve>(&spine);
  if (!path || !(path->StartLimit().IsSingular() || path->EndLimit().IsSingular())) return -1;
  const int last = static_cast<int>(path->ChartPoint().GetSize()) - 2;
  const int piece = std::min(path->GetChartInterval(path->ConvParamToAnalyticParam(u)), last);
  const bool isSingular = (piece == 0 && path->StartLimit().IsSingular()) ||
                          (piece == last && path->EndLimit().IsSingular());
  return isSingular ? piece : -1;
}

// ---- One contact -----------------------------------------------------------------------------

// How far a contact may lie off the radius: a stored path runs a little beside the true one.
static double stSlack(double radius) { return std::max(7e-7, radius / 1000.0); }

// Towards another ball's path lies the contact with a ball outside this one, or inside it; away
// from that path the contact with one that is larger and holds this one.
bool QvgBlendXt::TouchPath(int side, const QvgVector3d& centre, const QvgProjPtOnCrv& foot,
                           Touch& touch) const {
  const Side& at = m_sides[side];
  const double way = foot.distance, reach = at.distance;
  const double towards = std::fabs(std::fabs(way - reach) - at.size);
  const double away = std::fabs(way + reach - at.size);
  touch.error = way > 0.0 ? std::min(towards, away) : HUGE_VAL;  // it has no side otherwise
  touch.reach = towards <= away ? reach : -reach;
  touch.at.set(foot.parameter, 0.0);
  touch.point = at.IsEdge() ? foot.Point()
                            : centre + touch.reach / way * (foot.Point() - centre);
  return touch.error <= stSlack(reach);
}

bool QvgBlendXt::TouchSupport(int side, const QvgProjPtOnSurf& foot, Touch& touch) const {
  touch.error = std::fabs(foot.distance - m_sides[side].distance);
  touch.at = foot.uv;
  touch.point = foot.Point();
  return touch.error <= stSlack(m_sides[side].distance);
}

// An edge that lies beside the ball does so at the places around too.
bool QvgBlendXt::TouchFrom(int side, const QvgVector3d& centre, const Touch& start, double tol,
                           Touch& touch) const {
  bool found = false;
  if (const QvgCurve* path = m_sides[side].path) {
    QvgProjPtOnCrv foot;
    return !QvFailed(path->ProjectPointWithGuess(path->GetInterval(), centre, start.at.x,
                                                 /*closestOnly=*/true, tol, /*onExtension=*/true,
                                                 found, foot)) &&
           found &&
           (TouchPath(side, centre, foot, touch) || touch.error <= 2.0 * start.error);
  }
  const QvgSurface& support = *m_support[side];
  QvgProjPtOnSurf foot;
  return !QvFailed(support.ProjectPointWithGuess(support.GetDomain(), centre, start.at, tol,
                                                 /*withinTolOnly=*/false, /*onExtension=*/true,
                                                 found, foot, /*seamCrossing=*/true)) &&
         found && TouchSupport(side, foot, touch);
}

// The centre has the same (u, v) on the support moved away as the contact has on the support.
bool QvgBlendXt::TouchFromOffset(int side, const QvgVector3d& centre, double tol,
                                 Touch& touch) const {
  bool found = false;
  QvgVector2d other;
  QvgProjPtOnSurf foot;
  if (QvFailed(QvgDropOnExtendedSurface(*m_sides[side].offset, centre, &tol, foot.uv, other, found,
                                        /*requireOnSurface=*/true, /*tryExtensions=*/true)) ||
      !found ||
      QvFailed(m_support[side]->Evaluate(foot.uv, /*order=*/0, tol, /*onExtension=*/true,
                                         foot.derivatives))) {
    return false;
  }
  foot.distance = foot.Point().Distance(centre);
  return TouchSupport(side, foot, touch);
}

// Of all places that the centre sees at a right angle, the one whose distance fits best.  At a
// corner there is none, and the nearest place counts.  Where even the best one does not fit,
// `touch` tells it all the same.
bool QvgBlendXt::TouchAnywhere(int side, const QvgVector3d& centre, double tol,
                               Touch& touch) const {
  const Side& at = m_sides[side];
  touch = Touch();
  if (at.offset) return TouchFromOffset(side, centre, tol, touch);
  bool isTouched = false;
  const auto consider = [&](bool touches, const Touch& found) {
    isTouched = isTouched || touches;
    if (found.error < touch.error) touch = found;
  };
  // Surfaces count with their extension first: but there a spline may curl up and come nearer than
  // the edge that is touched.  Paths and edges go on only where nothing else fits.
  const struct {
    bool nearestOnly, onExtension;
  } ways[2][3] = {{{false, true}, {true, true}, {true, false}},
                  {{false, false}, {false, true}, {true, false}}};
  for (const auto& [nearestOnly, onExtension] : ways[at.path ? 1 : 0]) {
    Touch found;
    if (at.path) {
      QvTStructArray<QvgProjPtOnCrv> feet;
      at.path->ProjectPoint(at.path->GetInterval(), centre, nearestOnly, nullptr, tol, onExtension,
                            feet);
      for (const QvgProjPtOnCrv& foot : feet) {
        consider(TouchPath(side, centre, foot, found), found);
      }
    } else {
      QvTStructArray<QvgProjPtOnSurf> feet;
      m_support[side]->ProjectPoint(centre, nearestOnly, nearestOnly ? nullptr : &at.distance, tol,
                                    onExtension, feet);
      for (QvgProjPtOnSurf& foot : feet) {
        if (QvFailed(m_support[side]->Evaluate(foot.uv, /*order=*/0, tol, /*onExtension=*/true,
                                               foot.derivatives))) {
          continue;
        }
        consider(TouchSupport(side, foot, found), found);
      }
    }
    if (isTouched) return true;
  }
  return false;
}

// ---- Where searches start --------------------------------------------------------------------

// The number between a and b at the fraction t, on the shorter way where the range closes; `way`
// receives that.  A range may be part of a turn, with places beyond it at both ends of the turn.
template <class IsClosed>
static double stBetween(const QvgInterval& range, const QvgParam1d* turning, double a, double b,
                        double t, IsClosed isClosed, double& way) {
  double period = range.Length();
  const bool repeats = turning && !QvFailed(turning->GetPeriod(period));
  way = b - a;
  if (!(std::fabs(way) > period / 2.0 && (repeats || isClosed()))) return a + t * way;
  way -= std::copysign(period, way);
  const double x = a + t * way;
  return x < range.Min() ? x + period : x > range.Max() ? x - period : x;
}

// The same for two places on a surface.
static QvgVector2d stPlaceBetween(const QvgSurface& surface, const QvgVector2d& a,
                                  const QvgVector2d& b, double t, QvgVector2d& way) {
  const QvgDomain domain = surface.GetDomain();
  QvgVector2d place;
  for (const int axis : {0, 1}) {
    const auto isClosed = [&] { return surface.IsClosed(/*inU=*/axis == 0); };
    const QvgParam2d& param = *surface.GetParam();
    const QvgParam1d* const turning = axis == 0 ? param.GetUParam(false) : param.GetVParam(false);
    place[axis] = stBetween(domain.Range(axis), turning, a[axis], b[axis], t, isClosed, way[axis]);
  }
  return place;
}

// Samples are touched when first needed, and from nowhere, so that the start depends on u alone.
bool QvgBlendXt::TouchSample(int side, double tol, Sample& sample) const {
  if (sample.isKnown[side]) return sample.isTouched[side];
  sample.isKnown[side] = true;
  QvgVector3d centre;
  Touch& touch = sample.touch[side];
  sample.isTouched[side] =
      !QvFailed(m_spine->EvaluatePoint(sample.u, tol, /*onExtension=*/false, centre)) &&
      (TouchAnywhere(side, centre, tol, touch) ||
       (m_sides[side].IsEdge() && touch.error < HUGE_VAL));
  return sample.isTouched[side];
}

bool QvgBlendXt::FindStart(int side, double u, double tol, Touch& start) const {
  Sample* const after = std::upper_bound(
      m_samples.begin() + 1, m_samples.end() - 1, u,
      [](double value, const Sample& sample) { return value < sample.u; });
  Sample* const before = after - 1;
  if (!TouchSample(side, tol, *before) || !TouchSample(side, tol, *after)) return false;

  const QvgInterval range(before->u, after->u);
  const double t = range.Length() > 0.0 ? (range.ClosestPoint(u) - range.Min()) / range.Length()
                                        : 0.0;
  const QvgVector2d &a = before->touch[side].at, &b = after->touch[side].at;
  start.error = std::max(before->touch[side].error, after->touch[side].error);
  QvgVector2d way;
  if (const QvgCurve* path = m_sides[side].path) {
    const auto isClosed = [&] { return path->IsClosed(); };
    start.at.set(stBetween(path->GetInterval(), path->GetParam(), a.x, b.x, t, isClosed, way.x),
                 0.0);
  } else {
    start.at = stPlaceBetween(*m_support[side], a, b, t, way);
  }
  return true;
}

// An intersection curve has just found its point, and with it the place on the support.
bool QvgBlendXt::TouchFromSpine(int side, double u, const QvgVector3d& centre, double tol,
                                Touch& touch) const {
  const auto* const path = QvCast<QvgIntersectionCurve>(m_spine.Value());
  const int index = m_spineSurfaceIndex[side];
  if (!path || index < 0 || m_sides[side].path) return false;
  const QvgIntersectionPoint& last = path->LastPoint();
  if (last.parameter != path->ConvParamToAnalyticParam(u)) return false;
  QvgProjPtOnSurf foot;
  foot.uv = last.uv[index];
  if (QvFailed(m_support[side]->Evaluate(foot.uv, /*order=*/0, tol, /*onExtension=*/true,
                                         foot.derivatives))) {
    return false;
  }
  foot.distance = foot.Point().Distance(centre);
  return TouchSupport(side, foot, touch);
}

bool QvgBlendXt::MayBeOffBall(int side, double u) const {
  return m_sides[side].IsEdge() || stFindSingularPiece(*m_spine, u) >= 0;
}

enum_QvStatus QvgBlendXt::FindTouch(int side, double u, const QvgVector3d& centre, double tol,
                                    Touch& touch) const {
  if (TouchFromSpine(side, u, centre, tol, touch)) return kStatusOk;
  constexpr unsigned int kLeastEffort = 5;
  if (!theSearchEffort.Spend(kLeastEffort)) return kStatusSevere;
  Touch start;
  if (FindStart(side, u, tol, start) && TouchFrom(side, centre, start, tol, touch)) {
    return kStatusOk;
  }
  if (TouchAnywhere(side, centre, tol, touch)) return kStatusOk;
  return touch.error < HUGE_VAL && MayBeOffBall(side, u) ? kStatusOk : QvReported(kStatusSevere);
}

// ---- How a contact moves ---------------------------------------------------------------------

// The foot of a moving point P on a curve Q(s) moves along, so that the way D = Q - P stays at a
// right angle to the curve.  Deriving D . Qs = 0 by u, once and twice, with D' = Qs s' - P':
//
//     (Qs . Qs + D . Qss) s'  = P' . Qs
//     (Qs . Qs + D . Qss) s'' = P'' . Qs - Qs . Qss s'^2 - 2 D' . Qss s' - D . Qsss s'^2
static enum_QvStatus stFollowFoot(const QvgCurve& curve, double s, double tol,
                                  const QvgVectorAlongPath& p, unsigned int order,
                                  QvgVectorAlongPath& foot) {
  QvgVector3d q[4];
  QV_RETURN_IF_FAILED(QvgEvaluateUpToThird(curve, s, order + 1, tol, q));
  const QvgVector3d way = q[0] - p.d[0];
  const double speed = q[1].lengthSqr() + way.dot(q[2]);
  if (!(std::fabs(speed) > QvgMath::ZeroTolSq())) return kStatusSevere;
  const double ds = p.d[1].dot(q[1]) / speed;
  const QvgVector3d dWay = ds * q[1] - p.d[1];
  const double dds = (p.d[2].dot(q[1]) - ds * ds * (q[1].dot(q[2]) + way.dot(q[3])) -
                      2.0 * ds * dWay.dot(q[2])) /
                     speed;
  foot = {q[0], ds * q[1], ds * ds * q[2] + dds * q[1]};
  return kStatusOk;
}

// The same on a surface S(s, t).  The way D = P - S stays at a right angle to Ss and St, and so
// both of these change to 0 as well.  With i and j for s and t, that gives two equations for the
// two:
//
//     sum over j of (Si . Sj - D . Sij) j'  = P' . Si
//     sum over j of (Si . Sj - D . Sij) j'' = (P'' - B) . Si + 2 D' . Si' + D . Ci
//
// where B and Ci are what S'' and Si'' would be if (s, t) moved evenly.
namespace {

struct SurfaceFoot {
  SurfaceFoot(const QvgSurface& onSurface, const QvgVector2d& uv, double tolerance)
      : surface(onSurface), at(uv), tol(tolerance) {}

  enum_QvStatus Follow(const QvgVectorAlongPath& p, unsigned int order, double step,
                       QvgVectorAlongPath& foot);

 private:
  // Ss and St, or how they change while the place moves evenly.
  struct Pair {
    QvgVector3d s, t;
  };
  const QvgVector3d& Derivative(int i, int j) const {
    return d[QvgDerivatives::Index(i, j, known)];
  }
  Pair Change() const {
    return {move.x * Derivative(2, 0) + move.y * Derivative(1, 1),
            move.x * Derivative(1, 1) + move.y * Derivative(0, 2)};
  }
  enum_QvStatus ChangeTwice(double step, Pair& twice) const;
  enum_QvStatus Evaluate(unsigned int order);
  enum_QvStatus Solve(const QvgVector3d& way, double ofS, double ofT, QvgVector2d& out) const;

  const QvgSurface& surface;
  QvgVector2d at;
  double tol;
  int known = 0;  // the order of these
  QvgVector3d d[QvgDerivatives::Count(3, 3)];
  QvgVector2d move;  // (s', t')
};

enum_QvStatus SurfaceFoot::Evaluate(unsigned int order) {
  known = static_cast<int>(order);
  return surface.Evaluate(at, known, tol, /*onExtension=*/true, d);
}

enum_QvStatus SurfaceFoot::Solve(const QvgVector3d& way, double ofS, double ofT,
                                 QvgVector2d& out) const {
  const QvgVector3d &s = Derivative(1, 0), &t = Derivative(0, 1);
  const double ss = s.lengthSqr() - way.dot(Derivative(2, 0));
  const double st = s.dot(t) - way.dot(Derivative(1, 1));
  const double tt = t.lengthSqr() - way.dot(Derivative(0, 2));
  const double determinant = ss * tt - st * st;
  // A ball that fits exactly into the bend of its support touches a whole arc of it.
  if (!(std::fabs(determinant) > 1e-12 * s.lengthSqr() * t.lengthSqr())) return kStatusSevere;
  out.set((tt * ofS - st * ofT) / determinant, (ss * ofT - st * ofS) / determinant);
  return kStatusOk;
}

// Kinds that know two orders tell it by their second derivatives a little before and after.
enum_QvStatus SurfaceFoot::ChangeTwice(double step, Pair& twice) const {
  if (known == 3) {
    const double ss = move.x * move.x, st = 2.0 * move.x * move.y, tt = move.y * move.y;
    const QvgVector3d &sst = Derivative(2, 1), &stt = Derivative(1, 2);
    twice = {ss * Derivative(3, 0) + st * sst + tt * stt,
             ss * sst + st * stt + tt * Derivative(0, 3)};
    return kStatusOk;
  }
  SurfaceFoot before(*this), after(*this);
  before.at = at - step * move;
  after.at = at + step * move;
  QV_RETURN_IF_FAILED(before.Evaluate(2));
  QV_RETURN_IF_FAILED(after.Evaluate(2));
  const Pair a = before.Change(), b = after.Change();
  twice = {(b.s - a.s) / (2.0 * step), (b.t - a.t) / (2.0 * step)};
  return kStatusOk;
}

enum_QvStatus SurfaceFoot::Follow(const QvgVectorAlongPath& p, unsigned int order, double step,
                                  QvgVectorAlongPath& foot) {
  if (order == 1 || QvFailed(Evaluate(3))) QV_RETURN_IF_FAILED(Evaluate(2));
  const QvgVector3d &s = Derivative(1, 0), &t = Derivative(0, 1), way = p.d[0] - d[0];
  QV_RETURN_IF_FAILED(Solve(way, p.d[1].dot(s), p.d[1].dot(t), move));
  foot = {d[0], move.x * s + move.y * t, {}};
  if (order == 1) return kStatusOk;

  const Pair once = Change();
  Pair twice;
  QV_RETURN_IF_FAILED(ChangeTwice(step, twice));
  const QvgVector3d bent = move.x * once.s + move.y * once.t;
  const QvgVector3d rest = p.d[2] - bent, dWay = p.d[1] - foot.d[1];
  QvgVector2d speedUp;
  QV_RETURN_IF_FAILED(Solve(way, rest.dot(s) + 2.0 * dWay.dot(once.s) + way.dot(twice.s),
                            rest.dot(t) + 2.0 * dWay.dot(once.t) + way.dot(twice.t), speedUp));
  foot.d[2] = bent + speedUp.x * s + speedUp.y * t;
  return kStatusOk;
}

}  // namespace

enum_QvStatus QvgBlendXt::FollowTouch(int side, const Touch& touch,
                                      const QvgVectorAlongPath& centre, unsigned int order,
                                      double tol, QvgVectorAlongPath& contact) const {
  contact = touch.point;
  const Side& at = m_sides[side];
  if (order == 0) return kStatusOk;
  if (!at.path) {
    const double step = 1e-4 * m_spine->GetInterval().Length();
    return SurfaceFoot(*m_support[side], touch.at, tol).Follow(centre, order, step, contact);
  }
  QvgVectorAlongPath foot;
  QV_RETURN_IF_FAILED(stFollowFoot(*at.path, touch.at.x, tol, centre, order, foot));
  contact = at.IsEdge() ? foot : centre + QvgNumberAlongPath(touch.reach) * Unit(foot - centre);
  return kStatusOk;
}

// Before a singular end the path may be no more than the chord between two known places, and leaves
// the way that the centre takes.  The support is known at both places too: between them the contact
// moves evenly in (u, v).
enum_QvStatus QvgBlendXt::FollowChord(int side, double u, unsigned int order, double tol,
                                      Touch& touch, QvgVectorAlongPath& contact) const {
  const auto& path = *QvCast<QvgIntersectionCurve>(m_spine.Value());
  const QvgSurface& support = *m_support[side];
  const int index = m_spineSurfaceIndex[side];
  const QvgChartPoint* const ends = &path.ChartPoint()[stFindSingularPiece(path, u)];
  const double step = ends[1].parameter - ends[0].parameter;
  const double t = (path.ConvParamToAnalyticParam(u) - ends[0].parameter) / step;
  QvgVector2d move;
  touch.at = stPlaceBetween(support, ends[0].uv[index], ends[1].uv[index],
                            std::clamp(t, 0.0, 1.0), move);
  move *= path.GetParam()->GetCoeffA() / step;

  QvgVector3d d[QvgDerivatives::Count(2, 2)];
  QV_RETURN_IF_FAILED(support.Evaluate(touch.at, order, tol / 2.0, /*onExtension=*/true, d));
  const auto by = [&](int i, int j) { return d[QvgDerivatives::Index(i, j, order)]; };
  contact = touch.point = d[0];
  if (order > 0) contact.d[1] = move.x * by(1, 0) + move.y * by(0, 1);
  if (order > 1) {
    contact.d[2] = move.x * move.x * by(2, 0) + 2.0 * move.x * move.y * by(1, 1) +
                   move.y * move.y * by(0, 2);
  }
  return kStatusOk;
}

enum_QvStatus QvgBlendXt::FollowSide(int side, double u, const QvgVectorAlongPath& centre,
                                     unsigned int order, double tol, Touch& touch,
                                     QvgVectorAlongPath& contact) const {
  const int piece = m_spineSurfaceIndex[side] < 0 ? -1 : stFindSingularPiece(*m_spine, u);
  if (piece >= 0 && QvCast<QvgIntersectionCurve>(m_spine.Value())->IsSegmentDegenerated(piece)) {
    return QvReported(FollowChord(side, u, order, tol, touch, contact));
  }
  QV_RETURN_IF_FAILED(FindTouch(side, u, centre.d[0], tol, touch));
  return FollowTouch(side, touch, centre, order, tol, contact);
}

// ---- What callers ask for --------------------------------------------------------------------

enum_QvStatus QvgBlendXt::EvaluatePointOnSpineWithAdaptedTolerance(double u, double tol,
                                                                   bool onExtension,
                                                                   QvgVector3d& point,
                                                                   QvgVector3d& tangent,
                                                                   double& adapted) const {
  QvgVector3d spine[2];
  QV_RETURN_IF_FAILED(EvaluateSpine(u, /*order=*/1, tol, onExtension, spine, adapted));
  point = spine[0];
  tangent = spine[1];
  return kStatusOk;
}

enum_QvStatus QvgBlendXt::EvaluateOnBound(int side, double u, unsigned int order, double tol,
                                          bool onExtension, QvgVector3d* contact,
                                          QvgVector2d* uv) const {
  if (order > 2) return kStatusSevere;
  QvgVectorAlongPath centre, moving;
  double adapted = 0.0;
  Touch touch;
  QV_RETURN_IF_FAILED(EvaluateSpine(u, order, tol, onExtension, centre.d, adapted));
  QV_RETURN_IF_FAILED(FollowSide(side, u, centre, order, adapted, touch, moving));
  std::copy_n(moving.d, order + 1, contact);
  if (uv && !m_sides[side].path) *uv = touch.at;
  return kStatusOk;
}

bool QvgBlendXt::Contacts::LieOnOneLine() const {
  constexpr double kFlat = 1e-6;
  const QvgVector3d a = points[0].d[0] - centre.d[0], b = points[1].d[0] - centre.d[0];
  return (a * b).lengthSqr() < kFlat * kFlat * a.lengthSqr() * b.lengthSqr();
}

enum_QvStatus QvgBlendXt::EvaluatePointOnBounds(double u, unsigned int order, double tol,
                                                bool onExtension, Contacts& contacts) const {
  QV_RETURN_IF_FAILED(Prepare());
  // A hair before the start of an arc, u may come as one a whole turn later.
  if (!onExtension) {
    const QvgParam1d* const mapping = m_spine->GetParam();
    u = mapping ? mapping->ClampValue(u, /*periodic=*/true)
                : m_spine->GetInterval().ClosestPoint(u);
  }
  if (m_last.u == u && m_last.order >= order && m_last.tol <= tol) {
    contacts = m_last;
    return kStatusOk;
  }

  Contacts found;
  QvgVector3d spine[4];
  double adapted = 0.0;
  QV_RETURN_IF_FAILED(EvaluateSpine(u, std::max(order, 1u), tol, onExtension, spine, adapted));
  std::copy_n(spine, order + 1, found.centre.d);
  for (int side = 0; side < 2; ++side) {
    Touch touch;
    QV_RETURN_IF_FAILED(
        FollowSide(side, u, found.centre, order, adapted, touch, found.points[side]));
    found.areOffBall = found.areOffBall || touch.error > stSlack(m_sides[side].distance);
  }
  if (order > 0 && found.LieOnOneLine()) {
    QV_RETURN_IF_FAILED(QvgEvaluateUpToThird(*m_spine, u, order + 1, adapted, spine));
  }
  std::copy_n(spine + 1, 3, found.tangent.d);
  found.u = u;
  found.order = order;
  found.tol = tol;
  contacts = m_last = found;
  return kStatusOk;
}
