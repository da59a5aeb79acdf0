// The points of a fillet, and the nearest ones.

#include <algorithm>
#include <cmath>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/blends/QvgBlendXt.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgDerivatives.h"

constexpr double kTurn = 2.0 * QvgMath::Pi();

// ---- The arc ---------------------------------------------------------------------------------

// It goes evenly from one contact to the other, on to the mean of both opposite the arc, and back.
void QvgBlendXt::Arc::FindRadius(const QvgNumberAlongPath& a, QvgNumberAlongPath& r,
                                 QvgNumberAlongPath& slope) const {
  r = radius[0];
  slope = 0.0;
  if (HasOneRadius()) return;
  const QvgNumberAlongPath mean = 0.5 * (radius[0] + radius[1]);
  const QvgNumberAlongPath within = a - std::floor(a.d[0] / kTurn) * kTurn;
  const QvgNumberAlongPath opposite = 0.5 * angle + QvgMath::Pi();
  const auto between = [&](const QvgNumberAlongPath& from, const QvgNumberAlongPath& to,
                           const QvgNumberAlongPath& start, const QvgNumberAlongPath& end) {
    slope = (end - start) * Reciprocal(to - from);
    r = slope * (within - from) + start;
  };
  if (within.d[0] < angle.d[0]) {
    between(0.0, angle, radius[0], radius[1]);
  } else if (within.d[0] < opposite.d[0]) {
    between(angle, opposite, radius[1], mean);
  } else {
    between(opposite, kTurn, mean, radius[0]);
  }
}

QvgVector3d QvgBlendXt::Arc::PointAt(double v) const {
  const double a = isTube ? v : v * angle.d[0];
  QvgNumberAlongPath r, slope;
  FindRadius(a, r, slope);
  return centre.d[0] + r.d[0] * (std::cos(a) * x.d[0] + std::sin(a) * y.d[0]);
}

void QvgBlendXt::Arc::Evaluate(double v, QvgVectorAlongPath p[3]) const {
  const QvgNumberAlongPath perV = isTube ? QvgNumberAlongPath(1.0) : angle;
  const QvgNumberAlongPath a = v * perV;
  QvgNumberAlongPath s, c;
  SinCos(a, s, c);
  const QvgVectorAlongPath outward = c * x + s * y, onward = c * y - s * x;
  QvgNumberAlongPath r, slope;
  FindRadius(a, r, slope);
  p[0] = centre + r * outward;
  p[1] = perV * (slope * outward + r * onward);
  p[2] = perV * perV * (2.0 * slope * onward - r * outward);
}

// Contacts on one line with the centre don't tell where the arc runs.  There it stands across the
// path, and turns to the right about it unless a rest of their angle tells better.
enum_QvStatus QvgBlendXt::MakeArc(const Contacts& contacts, Arc& arc) const {
  const QvgVectorAlongPath way = contacts.points[0] - contacts.centre;
  const QvgVectorAlongPath otherWay = contacts.points[1] - contacts.centre;
  if (!(way.d[0].lengthSqr() > 0.0 && otherWay.d[0].lengthSqr() > 0.0)) return kStatusSevere;
  arc.centre = contacts.centre;
  arc.x = Unit(way);
  const QvgVectorAlongPath other = Unit(otherWay);
  const QvgNumberAlongPath cosine = Dot(other, arc.x);
  const QvgVectorAlongPath across = other - cosine * arc.x;
  if (contacts.LieOnOneLine()) {
    constexpr double kNoise = 1e-8;
    const QvgVectorAlongPath right = Cross(contacts.tangent, arc.x);
    if (!(right.d[0].lengthSqr() > 0.0)) return kStatusSevere;
    arc.y = Unit(right);
    if (arc.y.d[0].dot(across.d[0]) < -kNoise) arc.y = QvgVectorAlongPath() - arc.y;
  } else {
    arc.y = Unit(across);
  }
  // Sine and cosine of the angle make up a unit vector.
  const QvgNumberAlongPath sine = Dot(other, arc.y);
  const double c = cosine.d[0], s = std::fabs(sine.d[0]);
  arc.angle = {std::atan2(s, c), c * sine.d[1] - s * cosine.d[1], c * sine.d[2] - s * cosine.d[2]};
  const QvgNumberAlongPath reach[] = {Dot(way, arc.x), Dot(otherWay, other)};
  for (int side = 0; side < 2; ++side) {
    const double radius = m_sides[side].distance;
    arc.radius[side] = radius;
    // An edge that is far away is a fault of the file, and no reason for a large face.
    if (contacts.areOffBall && reach[side].d[0] < 2.0 * radius) arc.radius[side] = reach[side];
  }
  arc.isTube = IsTube();
  return kStatusOk;
}

enum_QvStatus QvgBlendXt::FindArc(const Contacts& contacts, Arc& arc) const {
  if (contacts.order > 0) return MakeArc(contacts, arc);  // a search, which goes on elsewhere
  return m_lastArc.Find({contacts.u, /*order=*/0, contacts.tol}, arc,
                        [&] { return MakeArc(contacts, arc); });
}

enum_QvStatus QvgBlendXt::GetVOfBound(int side, double u, double& v) const {
  v = side;
  if (!IsTube() || side == 0) return kStatusOk;
  Contacts contacts;
  Arc arc;
  QV_RETURN_IF_FAILED(EvaluatePointOnBounds(u, /*order=*/0, QvgMath::TolEvalPt(),
                                            /*onExtension=*/false, contacts));
  QV_RETURN_IF_FAILED(FindArc(contacts, arc));
  v = arc.angle.d[0];
  return kStatusOk;
}

// ---- Points ----------------------------------------------------------------------------------

// Where the fillet has run out to nothing.
static bool stArePinched(const QvgBlendXt::Contacts& contacts) {
  return contacts.points[0].d[0].SquareDistance(contacts.points[1].d[0]) <
         QvgMath::TolEvalPt() * QvgMath::TolEvalPt();
}

enum_QvStatus QvgBlendXt::AnalyticEvaluatePoint(const QvgVector2d& auv, double tol,
                                                bool onExtension, QvgVector3d& point) const {
  return AnalyticEvaluate(auv, 0, 0, /*uSide=*/true, /*vSide=*/true, /*third=*/false, tol,
                          onExtension, &point);
}

enum_QvStatus QvgBlendXt::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool,
                                           bool, bool, double tol, bool onExtension,
                                           QvgVector3d* out, QvgVector3d* spine) const {
  const int order = std::max(uOrder, vOrder);
  if (order > 2) return kStatusSevere;
  Contacts contacts;
  QV_RETURN_IF_FAILED(EvaluatePointOnBounds(auv.x, order, tol, onExtension, contacts));
  if (spine) std::copy_n(contacts.centre.d, order + 1, spine);

  QvgVectorAlongPath p[3];
  if (!IsTube() && stArePinched(contacts)) {
    p[1] = contacts.points[1] - contacts.points[0];
    p[0] = contacts.points[0] + auv.y * p[1];
  } else {
    Arc arc;
    QV_RETURN_IF_FAILED(FindArc(contacts, arc));
    if (order == 0) {  // almost always
      out[0] = arc.PointAt(auv.y);
      return kStatusOk;
    }
    arc.Evaluate(auv.y, p);
  }
  for (int i = 0; i <= uOrder; ++i) {
    for (int j = 0; j <= vOrder; ++j) out[QvgDerivatives::Index(i, j, vOrder)] = p[j].d[i];
  }
  return kStatusOk;
}

// A ball that keeps its size leaves a surface whose normals lie on its radii.  Sv points onward
// along the arc, and with the path C(u)
//
//     Su . C' = |C'|^2 - (P - C) . C''
//
// is negative only where the ball is larger than the bend of its path.  Both tell the side of Su x
// Sv.
enum_QvStatus QvgBlendXt::AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide,
                                                 double tol, bool onExtension,
                                                 QvgVector3d& normal) const {
  QV_RETURN_IF_FAILED(Prepare());
  // Else the derivatives tell, unless the fillet has run out to nothing.
  const auto doDerivativesTell = [&] {
    return !QvFailed(QvgSurface::AnalyticEvaluateNormal(auv, uSide, vSide, tol, onExtension,
                                                        normal));
  };
  if (!KeepsRadius() && doDerivativesTell()) return kStatusOk;
  Contacts contacts;
  Arc arc;
  QV_RETURN_IF_FAILED(EvaluatePointOnBounds(auv.x, /*order=*/0, tol, onExtension, contacts));
  QV_RETURN_IF_FAILED(FindArc(contacts, arc));
  if (KeepsRadius() && !arc.HasOneRadius() && doDerivativesTell()) return kStatusOk;
  QvgVector3d spine[3];
  QV_RETURN_IF_FAILED(m_spine->Evaluate(auv.x, 2, tol, onExtension, spine));
  const QvgVector3d outward = arc.PointAt(auv.y) - spine[0];
  const bool turnsRight = (arc.x.d[0] * arc.y.d[0]).dot(spine[1]) > 0.0;
  const bool isFolded = spine[1].lengthSqr() < outward.dot(spine[2]);
  normal = turnsRight != isFolded ? -outward : outward;
  return QvReported(normal.normalize());
}

enum_QvStatus QvgBlendXt::CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value,
                                                           double tol, QvgCurve*& out) const {
  if (!isAnalyticU) return kStatusUndefinedFunction;
  Contacts contacts;
  Arc arc;
  QV_RETURN_IF_FAILED(
      EvaluatePointOnBounds(value, /*order=*/0, tol, /*onExtension=*/false, contacts));
  QV_RETURN_IF_FAILED(FindArc(contacts, arc));
  if (!arc.HasOneRadius() || (!arc.isTube && stArePinched(contacts))) {
    return kStatusUndefinedFunction;
  }
  QvgAxis2Placement place;
  QV_RETURN_IF_FAILED(place.Init(arc.centre.d[0], arc.x.d[0], arc.y.d[0], /*fromZ=*/false));
  QvPtr<QvgCircle> circle;
  QV_RETURN_IF_FAILED(QvgCircle::CreateRad(place, arc.radius[0].d[0], QvOut(circle)));
  if (!arc.isTube) QV_RETURN_IF_FAILED(circle->ConvAngleTo(QvgMath::Pi() / arc.angle.d[0]));
  out = circle.Release();
  return kStatusOk;
}

// ---- The nearest points ----------------------------------------------------------------------

enum_QvStatus QvgBlendXt::myFindVFromU(double tol, const QvgVector3d& point, double u,
                                       bool onExtension, double& v, double& halfTurn) const {
  Contacts contacts;
  Arc arc;
  QV_RETURN_IF_FAILED(EvaluatePointOnBounds(u, /*order=*/0, tol, onExtension, contacts));
  QV_RETURN_IF_FAILED(FindArc(contacts, arc));
  const QvgVector3d way = point - arc.centre.d[0];
  const double angle = QvgMath::Atan2(way.dot(arc.y.d[0]), way.dot(arc.x.d[0]));
  if (arc.isTube) {
    halfTurn = QvgMath::Pi();
    v = angle < 0.0 ? angle + kTurn : angle;
    return kStatusOk;
  }
  const double width = arc.angle.d[0];
  if (!(width > 0.0)) {  // neither an arc nor a point opposite
    v = halfTurn = 0.0;
    return kStatusOk;
  }
  // Opposite the middle of the arc both contacts are equally near.
  halfTurn = QvgMath::Pi() / width;
  v = (angle < width / 2.0 - QvgMath::Pi() ? angle + kTurn : angle) / width;
  return kStatusOk;
}

enum_QvStatus QvgBlendXt::GetOppositePoint(const QvgVector2d& auv, double tol,
                                           QvgVector2d& opposite) const {
  double v = 0.0, halfTurn = QvgMath::Pi();
  if (!IsTube()) {
    QvgVector3d point;
    QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(auv, tol, /*onExtension=*/false, point));
    QV_RETURN_IF_FAILED(myFindVFromU(tol, point, auv.x, /*onExtension=*/true, v, halfTurn));
  }
  if (!(halfTurn > 0.0)) {
    opposite.set(auv.x, 0.0);
    return kStatusOk;
  }
  const double last = IsTube() ? QvgMath::Pi() : 0.0;
  opposite.set(auv.x, auv.y > last ? auv.y - halfTurn : auv.y + halfTurn);
  return kStatusOk;
}

void QvgBlendXt::CalculateFromSpineParameters(const QvTStructArray<QvgProjPtOnCrv>& feet,
                                              bool nearestOnly, const QvgVector3d& point,
                                              double tol, bool onExtension,
                                              QvTStructArray<QvgVector2d>& solutions) const {
  for (const QvgProjPtOnCrv& foot : feet) {
    double v = 0.0, halfTurn = 0.0;
    if (QvFailed(myFindVFromU(tol, point, foot.parameter, onExtension, v, halfTurn))) continue;
    solutions.Add({foot.parameter, v});
    if (!nearestOnly && halfTurn > 0.0) solutions.Add({foot.parameter, v + halfTurn});
  }
}

// Where the radius changes, the normals don't lie on it.  Beyond the ends of the path, and where
// the ball misses its contacts, the arcs don't stand upright on the path.  There the places found
// are only near.
void QvgBlendXt::ImproveFeet(const QvgDomain& adomain, const QvgVector3d& apoint, double halfTol,
                             double tol, bool onExtension,
                             QvTStructArray<QvgVector2d>& solutions) const {
  const QvgInterval path = m_spine->GetInterval();
  const auto isExact = [&](double u) {
    Contacts at;
    return KeepsRadius() && path.IsPointIn(u, /*strict=*/false) &&
           !((MayBeOffBall(0, u) || MayBeOffBall(1, u)) &&
             !QvFailed(EvaluatePointOnBounds(u, /*order=*/0, halfTol, onExtension, at)) &&
             at.areOffBall);
  };
  for (QvgVector2d& solution : solutions) {
    if (isExact(solution.x)) continue;
    bool found = false;
    QvgVector2d better;
    if (!QvFailed(AnalyticLocalPointSolveIteratif(apoint, solution, adomain, halfTol, tol,
                                                  onExtension, found, better,
                                                  /*seamCrossing=*/true)) &&
        found) {
      solution = better;
    }
  }
}

enum_QvStatus QvgBlendXt::AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                             const QvgVector3d& apoint, double halfTol, double tol,
                                             bool onExtension,
                                             QvTStructArray<QvgVector2d>& solutions,
                                             const double* expected,
                                             const double* maxDistance) const {
  solutions.ReSet();
  QV_RETURN_IF_FAILED(Prepare());
  const QvgInterval range = m_spine->GetInterval();
  const bool isExpectedHere = expected && *expected == 0.0 && KeepsRadius();
  QvTStructArray<QvgProjPtOnCrv> feet, nearest;
  QV_RETURN_IF_FAILED(m_spine->ProjectPoint(range, apoint, /*closestOnly=*/false,
                                            isExpectedHere ? &m_sides[0].distance : nullptr,
                                            halfTol, onExtension, feet, maxDistance));
  // Beyond an end of the path its last section may be the nearest.
  if (nearestOnly || feet.GetSize() == 0) {
    QV_RETURN_IF_FAILED(m_spine->ProjectPoint(range, apoint, /*closestOnly=*/true, nullptr, halfTol,
                                              onExtension, nearest));
    feet.Append(nearest);
  }
  CalculateFromSpineParameters(feet, nearestOnly, apoint, halfTol, onExtension, solutions);
  ImproveFeet(adomain, apoint, halfTol, tol, onExtension, solutions);
  return kStatusOk;
}

enum_QvStatus QvgBlendXt::AnalyticLocalPointSolve(const QvgVector3d& apoint,
                                                  const QvgVector2d& astart,
                                                  const QvgDomain& adomain, double halfTol,
                                                  double tol, bool onExtension,
                                                  bool& found, QvgVector2d& result,
                                                  bool seamCrossing) const {
  found = false;
  QV_RETURN_IF_FAILED(Prepare());
  QvTStructArray<QvgProjPtOnCrv> feet;
  QvgProjPtOnCrv foot;
  bool isFoot = false;
  QV_RETURN_IF_FAILED(m_spine->ProjectPointWithGuess(m_spine->GetInterval(), apoint, astart.x,
                                                     /*closestOnly=*/false, halfTol, onExtension,
                                                     isFoot, foot, seamCrossing));
  if (!isFoot) return kStatusOk;
  feet.Add(foot);
  QvTStructArray<QvgVector2d> solutions;
  CalculateFromSpineParameters(feet, /*nearestOnly=*/true, apoint, halfTol, onExtension, solutions);
  ImproveFeet(adomain, apoint, halfTol, tol, onExtension, solutions);
  found = solutions.GetSize() > 0;
  if (found) result = solutions[0];
  return kStatusOk;
}
