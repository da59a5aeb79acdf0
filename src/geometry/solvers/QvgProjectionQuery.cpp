/*
 * Supplies the tests by which a search for nearest points discards pieces of a curve or surface.
 * The bounds of two pieces are merged into bounds of both; a sphere view then weighs directions
 * against a cone, and a query weighs distances against the best one and the target. Reaches and
 * Takes share `best`, which belongs to the caller: either may lower it, so that later calls refuse
 * more.
 */
#include "geometry/solvers/QvgProjectionQuery.h"

#include "foundation/QvBudget.h"
#include <algorithm>

QvgBoundingSphere stUnionDisques(const QvgBoundingSphere& a, const QvgBoundingSphere& b) {
  // Along the line through both centres, counted from a's, the spheres cover an interval each.
  QvgVector3d direction = b.centre - a.centre;
  const double distance = direction.length();
  direction.normalize();
  // Radii 1 and 2 with centres 5 apart give -1 to 7, so the new centre lies 3 from a's and the
  // radius is 4. If one sphere holds the other, its own interval comes out.
  const double low = std::min(-a.radius, distance - b.radius);
  const double high = std::max(a.radius, distance + b.radius);
  return {a.centre + (low + high) / 2.0 * direction, (high - low) / 2.0};
}

QvgDirectionCone stUnionCones(const QvgDirectionCone& a, const QvgDirectionCone& b) {
  // In the plane of both axes, counted from a's, the cones cover an angle each.
  const double cosine = a.axis.dot(b.axis);
  const double between = QvgMath::ACos(cosine);
  // Angles of 10 and 20 degrees with axes 60 apart give -10 to 80: the new axis is turned by 35
  // degrees towards b's and the angle is 45.
  const double low = std::min(-a.angle, between - b.angle);
  const double high = std::max(a.angle, between + b.angle);
  QvgVector3d normal = a.axis * b.axis;
  // Parallel axes span no plane to turn in. If they point the same way the wider cone holds both;
  // otherwise a cone of half a turn holds every direction, whatever its axis.
  if (QvFailed(normal.normalize())) {
    if (cosine > 0.0) return {a.axis, std::max(a.angle, b.angle)};
    return {QvgVector3d(1.0, 0.0, 0.0), QvgMath::Pi()};
  }
  const double middle = (low + high) / 2.0;
  // `normal * a.axis` is the unit vector at a right angle to a's axis on b's side, so a positive
  // angle turns towards b.
  return {std::cos(middle) * a.axis + std::sin(middle) * (normal * a.axis), (high - low) / 2.0};
}

QvgSphereView::QvgSphereView(const QvgVector3d& point, const QvgBoundingSphere& sphere)
    : m_direction(sphere.centre - point) {
  const double distance = m_direction.length();
  m_isAllRound = sphere.radius >= distance || QvFailed(m_direction.normalize());
  // A sphere of radius 1 at distance 2 has a half angle of 30 degrees. All-round views leave it at
  // zero, and MayBeUprightOn answers before reading it.
  if (!m_isAllRound) m_halfAngle = QvgMath::ASin(sphere.radius / distance);
}

bool QvgSphereView::MayBeUprightOn(const QvgDirectionCone& cone) const {
  if (m_isAllRound) return true;
  // Where two straight pieces meet, a foot lies on the rim of both spheres.  Rounding must not put
  // it beside both.
  constexpr double kRounding = 1e-7;
  const double between = QvgMath::ACos(m_direction.dot(cone.axis));
  const double play = m_halfAngle + cone.angle + kRounding;
  // With 60 degrees between the axes and half angles of 20 and 15, the directions meet at 25 to 95
  // degrees, so a right angle is possible.
  return between - play <= QvgMath::Pi_2() && QvgMath::Pi_2() <= between + play;
}

bool QvgStretchShortSpans(TColStd_Array1OfReal& knots) {
  constexpr double kLongEnough = 1e-7;
  double shortest = HUGE_VAL;
  for (int i = knots.Lower(); i < knots.Upper(); ++i) {
    shortest = std::min(shortest, knots(i + 1) - knots(i));
  }
  const double first = knots.First(), factor = kLongEnough / shortest;
  // A shortest span of 1e-9 gives a factor of 100. A span of zero makes the factor infinite, and
  // the knots stay as they are.
  if (!(factor > 1.0) || !std::isfinite(factor * (knots.Last() - first))) return false;
  // Shifts and scales all knots alike, so a parameter t becomes (t - first) * factor.
  for (double& knot : knots) knot = (knot - first) * factor;
  return true;
}

bool QvgProjectionQuery::Reaches(const QvgBoundingSphere& sphere) {
  if (!theSearchEffort.Spend(1)) return false;
  const double distance = point.Distance(sphere.centre);
  const double nearest = std::max(distance - sphere.radius, 0.0);
  const double farthest = distance + sphere.radius;
  if (best) {
    // With `best` at 10, a sphere at distance 5 with radius 2 lowers it to 7.
    if (*best > farthest) {
      *best = farthest;
    } else if (nearest > *best + tol) {
      return false;
    }
  }
  // The sphere's range of distances must overlap the target's: for a target of 5 with tolerance 1,
  // a range of 2 to 3 is refused.
  return !target ||
         !(nearest > *target + targetTol || farthest < std::max(*target - targetTol, 0.0));
}

bool QvgProjectionQuery::Takes(double distance) {
  if (best && distance > *best + tol) return false;
  if (target && std::fabs(distance - *target) > targetTol) return false;
  // Both tests come first, so a refused point leaves `best` alone. A point accepted within the
  // tolerance may be farther, and must not raise it.
  if (best) *best = std::min(*best, distance);
  return true;
}
