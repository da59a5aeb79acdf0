#include "geometry/intersections/QvgThreeSurfaceSolve.h"

#include <algorithm>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgMatrix.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgGeom.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/solvers/QvgLocalPointSolve.h"
#include "geometry/solvers/QvgTimeControl.h"

// Of any length.
static enum_QvStatus stFindNormal(const QvgSurface& surface, const QvgVector2d& uv,
                                  double tolerance, const QvgVector3d* derivatives,
                                  QvgVector3d& normal) {
  normal = derivatives[2] * derivatives[1];
  if (!(normal.lengthSqr() < QvgMath::ZeroTolSq())) return kStatusOk;
  return surface.EvaluateNormal(uv, tolerance, /*onExtension=*/true, normal);
}

enum_QvStatus QvgUnitNormal(const QvgSurface& surface, const QvgVector2d& uv, double tolerance,
                            QvgVector3d& normal, const QvgVector3d* derivatives) {
  QvgVector3d own[QvgDerivatives::Count(1, 1)];
  if (!derivatives) {
    QV_RETURN_IF_FAILED(surface.Evaluate(uv, /*order=*/1, tolerance, /*onExtension=*/true, own));
    derivatives = own;
  }
  QV_RETURN_IF_FAILED(stFindNormal(surface, uv, tolerance, derivatives, normal));
  return normal.normalize();
}

// Beyond its rails a fillet goes round again and again, and so does what follows it, such as its
// offset.
static bool stIsTube(const QvgSurface& surface) {
  if (surface.IsKindOf(kTypeGeomBlendXt) || surface.IsKindOf(kTypeGeomGenericFilletCatia)) {
    return true;
  }
  QvTArray<const QvgGeometry*> parts;
  surface.GetSubGeometry(parts);
  return std::any_of(parts.begin(), parts.end(), [](const QvgGeometry* part) {
    const auto* const base = QvCast<QvgSurface>(part);
    return base && stIsTube(*base);
  });
}

namespace {

constexpr int kMostSteps = 30;
constexpr int kEffortOfStep = 10;
constexpr double kNearEnough = 1e-6;  // where rounding ends the search

// Three ways, each of which begins where the caller does, when the one before has led nowhere.
class Solve {
 public:
  Solve(const QvgThreeSurfaces& what, double tolerance, const QvgThreeSurfacePoint& start)
      : m_what(what), m_start(start),
        // Rounding alone moves a point by some 1e-16 of its coordinates.
        m_tolerance(std::max(tolerance, 1e-14 * (1.0 + what.planePoint.length()))) {}

  enum_QvStatus Run(QvgThreeSurfacePoint& found) {
    bool isFound = !QvFailed(MeetTangentPlanes());
    if (!isFound || m_found.Touches()) isFound = !QvFailed(StayAtTouch()) || isFound;
    if (!isFound && QvFailed(ProjectInTurn())) QV_RETURN_IF_FAILED(MinimizeDistances());
    found = m_found;
    return kStatusOk;
  }

 private:
  // One of the two surfaces, at the place that the search has reached on it.
  struct Side {
    const QvgSurface* surface = nullptr;
    QvgVector2d uv;
    bool sideU = true, sideV = true;  // from which side of a crease derivatives are taken
    QvgVector3d d[QvgDerivatives::Count(1, 1)];
    QvgVector3d normal;  // of any length
    QvgVector2d lastUV;
    QvgVector3d lastPoint;

    const QvgVector3d& Point() const { return d[0]; }
  };

  enum_QvStatus Evaluate(Side& side) const {
    return side.surface->Evaluate(side.uv, /*order=*/1, m_tolerance / 2, /*onExtension=*/true,
                                  side.d, side.sideU, side.sideV);
  }
  bool IsTooFar(const QvgVector3d& point) const {
    return point.Distance(m_what.planePoint) > m_what.reach + m_tolerance;
  }
  // A long step may end on a later turn of a tube, which comes just as near, but no way along the
  // curve leads there.
  static bool IsOnAnotherTurn(const Side& side, const QvgVector2d& start) {
    const QvgVector2d way = side.uv - start, whole = side.surface->GetDomain().Diagonal();
    return (std::fabs(way.x) > whole.x || std::fabs(way.y) > whole.y) && stIsTube(*side.surface);
  }

  enum_QvStatus MeetTangentPlanes();
  enum_QvStatus ReturnFromAfar(Side& side, const QvgVector3d& target) const;
  enum_QvStatus GoBackOnLastStep(Side& side, const QvgVector3d& target) const;
  enum_QvStatus FindTarget(const Side (&sides)[2], QvgVector3d& target) const;
  enum_QvStatus StepTowards(const QvgVector3d& target, Side& side, bool& isClipped) const;

  enum_QvStatus StayAtTouch();
  enum_QvStatus MoveToTouch(const QvgVector3d (&feet)[2], QvgThreeSurfacePoint& at) const;
  enum_QvStatus ProjectInTurn();
  enum_QvStatus DropOn(int i, QvgThreeSurfacePoint& at, QvgVector3d& foot) const;

  enum_QvStatus MinimizeDistances();

  enum_QvStatus Accept(const QvgThreeSurfacePoint& at) {
    if (IsTooFar(at.point)) return kStatusSevere;
    QvgVector3d normals[2];
    for (int i = 0; i < 2; ++i) {
      QV_RETURN_IF_FAILED(
          QvgUnitNormal(*m_what.surfaces[i], at.uv[i], m_tolerance / 2, normals[i]));
    }
    m_found = {at.point, {at.uv[0], at.uv[1]}, normals[0] * normals[1]};
    return kStatusOk;
  }

  const QvgThreeSurfaces& m_what;
  const QvgThreeSurfacePoint& m_start;
  const double m_tolerance;
  QvgThreeSurfacePoint m_found;
};

// ---- First way: the tangent planes --------------------------------------------------------------

// Newton's steps: both surfaces are taken for their tangent planes, which meet the plane in the
// next target, and each surface goes there as its tangents tell.
enum_QvStatus Solve::MeetTangentPlanes() {
  Side sides[2];
  for (int i = 0; i < 2; ++i) {
    sides[i].surface = m_what.surfaces[i];
    sides[i].uv = m_start.uv[i];
  }
  QvgVector3d target = m_start.point;
  double awaySqr = DBL_MAX;
  bool isClipped = false;
  for (int step = 0; step < kMostSteps; ++step) {
    if (!theSearchEffort.Spend(kEffortOfStep)) return kStatusSevere;
    for (Side& side : sides) {
      QV_RETURN_IF_FAILED(Evaluate(side));
      if (step > 0) {
        QV_RETURN_IF_FAILED(ReturnFromAfar(side, target));
        QV_RETURN_IF_FAILED(GoBackOnLastStep(side, target));
      }
      QV_RETURN_IF_FAILED(
          stFindNormal(*side.surface, side.uv, m_tolerance / 2, side.d, side.normal));
      side.lastUV = side.uv;
      side.lastPoint = side.Point();
    }
    QV_RETURN_IF_FAILED(FindTarget(sides, target));

    // At least the square of both distances' sum.
    const double wasAwaySqr = awaySqr;
    awaySqr = 2.0 * (sides[0].Point().SquareDistance(target) +
                     sides[1].Point().SquareDistance(target));
    if (awaySqr < m_tolerance * m_tolerance) {
      if (IsTooFar(target)) return kStatusSevere;
      for (int i = 0; i < 2; ++i) {
        if (IsOnAnotherTurn(sides[i], m_start.uv[i])) return kStatusSevere;
      }
      const QvgVector3d &n1 = sides[0].normal, &n2 = sides[1].normal;
      m_found = {target, {sides[0].uv, sides[1].uv},
                 n1 * n2 / std::sqrt(n1.lengthSqr() * n2.lengthSqr())};
      return kStatusOk;
    }
    // A step that an edge has cut short may lead away for once.
    if (!isClipped && !(awaySqr < wasAwaySqr)) return kStatusSevere;
    isClipped = false;
    for (Side& side : sides) QV_RETURN_IF_FAILED(StepTowards(target, side, isClipped));
  }
  return kStatusSevere;
}

// The surface may have been left for another of its parts, while the target is still near.
enum_QvStatus Solve::ReturnFromAfar(Side& side, const QvgVector3d& target) const {
  const double reachSqr = m_what.reach * m_what.reach;
  if (!(side.Point().SquareDistance(m_what.planePoint) > reachSqr) ||
      !(target.SquareDistance(m_what.planePoint) < reachSqr)) {
    return kStatusOk;
  }
  QvTStructArray<QvgProjPtOnSurf> feet;
  side.surface->ProjectPoint(target, /*nearestOnly=*/true, nullptr, m_tolerance,
                             /*onExtension=*/true, feet);
  if (feet.GetSize() == 0) return kStatusOk;
  side.uv = feet[0].uv;
  return Evaluate(side);
}

// A step that has not even halved the way was too long or too short.  On the line from the place
// before it to this one, the place nearest to the target may be better.
enum_QvStatus Solve::GoBackOnLastStep(Side& side, const QvgVector3d& target) const {
  const double now = target.SquareDistance(side.Point());
  if (!(now > 0.25 * target.SquareDistance(side.lastPoint))) return kStatusOk;
  const QvgVector3d way = side.Point() - side.lastPoint;
  if (!(way.lengthSqr() > m_tolerance)) return kStatusOk;
  const double part = (target - side.lastPoint).dot(way) / way.lengthSqr();
  if (!(std::fabs(part) < 1.0)) return kStatusOk;

  Side better = side;
  better.uv = side.lastUV + part * (side.uv - side.lastUV);
  QV_RETURN_IF_FAILED(Evaluate(better));
  if (target.SquareDistance(better.Point()) < now) side = better;
  return kStatusOk;
}

// With the plane's point G and normal D, the point X of all three planes is G + x, where
//
//     x . N1 = (P1 - G) . N1,    x . N2 = (P2 - G) . N2,    x . D = 0
//
// Measured from G, large coordinates cost nothing.
enum_QvStatus Solve::FindTarget(const Side (&sides)[2], QvgVector3d& target) const {
  const QvgVector3d &n1 = sides[0].normal, &n2 = sides[1].normal, &d = m_what.planeNormal;
  const QvgVector3d& g = m_what.planePoint;
  const double det = n1.dot(n2 * d);
  if (det * det >= 1e-12 * n1.lengthSqr() * n2.lengthSqr()) {
    target = g + ((sides[0].Point() - g).dot(n1) * (n2 * d) +
                  (sides[1].Point() - g).dot(n2) * (d * n1)) / det;
    return kStatusOk;
  }
  // The surfaces touch: the first one meets the plane in a line.
  QvgVector3d origin, direction;
  double t = 0.0;
  QV_RETURN_IF_FAILED(QvgGeomIntersect_PlanePlane(sides[0].Point(), n1, g, d, origin, direction));
  QV_RETURN_IF_FAILED(QvgGeomClosestPoint_LinePoint(origin, direction, m_what.Expected(), t));
  target = origin + t * direction;
  return kStatusOk;
}

// The way to the target is du Su + dv Sv, and a part that stands upright.  Multiplied by Su and by
// Sv that gives two equations.
enum_QvStatus Solve::StepTowards(const QvgVector3d& target, Side& side, bool& isClipped) const {
  const QvgVector3d &sv = side.d[1], &su = side.d[2], way = target - side.Point();
  const double uu = su.lengthSqr(), uv = su.dot(sv), vv = sv.lengthSqr(), det = uu * vv - uv * uv;
  QvgVector2d step;
  if (det > 1e-14 * uu * vv) {
    step.set((vv * way.dot(su) - uv * way.dot(sv)) / det,
             (uu * way.dot(sv) - uv * way.dot(su)) / det);
  } else if (vv > uu) {
    step.y = way.dot(sv) / vv;
  } else if (uu > 0.0) {
    step.x = way.dot(su) / uu;
  } else {
    return kStatusSevere;
  }
  // A blend goes on smoothly beyond its edges.
  if (!side.surface->IsKindOf(kTypeGeomBlendXt)) {
    bool isCut = false;
    QV_RETURN_IF_FAILED(QvgDontCrossLimits(side.surface->GetDomain(), side.uv, step.x, step.y,
                                           isCut, side.sideU, side.sideV));
    isClipped = isClipped || isCut;
  }
  side.uv += step;
  return kStatusOk;
}

// Where surfaces touch, each step of the first way only halves the distance, and none leads there
// when a gap remains between them.  So the expected point counts, if both pass by side by side.
// Where it has strayed too far from the touch for that, it moves there first.
enum_QvStatus Solve::StayAtTouch() {
  const QvgThreeSurfacePoint found = m_found;
  QvgThreeSurfacePoint at = m_start;
  at.point = m_what.Expected();
  double best = DBL_MAX;
  for (int step = 0; step < kMostSteps; ++step) {
    if (!theSearchEffort.Spend(kEffortOfStep)) return kStatusSevere;
    QvgVector3d feet[2];
    for (int i = 0; i < 2; ++i) QV_RETURN_IF_FAILED(DropOn(i, at, feet[i]));
    const double apart = feet[0].Distance(feet[1]);
    at.point = (feet[0] + feet[1]) / 2;
    if (!(apart < m_what.gap)) {
      // Where surfaces cross, each move only leads as far to the other side.
      if (!(apart < best / 2)) return kStatusSevere;
      best = apart;
      QV_RETURN_IF_FAILED(MoveToTouch(feet, at));
      continue;
    }
    const double aside = (at.point - m_what.planePoint).dot(m_what.planeNormal);
    // A foot is looked for until its distance is precise, which leaves it some room to the side.
    const bool isInPlane = std::fabs(aside) < std::max(m_tolerance, 0.01 * apart);
    if (!isInPlane) at.point -= aside * m_what.planeNormal;
    // A fillet takes its feet from the section at the nearest place of its path.  Where that is a
    // little slanted, none lies in the plane.
    if (isInPlane || step == kMostSteps - 1) {
      QV_RETURN_IF_FAILED(Accept(at));
      if (m_found.Touches()) return kStatusOk;
      m_found = found;
      return kStatusSevere;
    }
  }
  return kStatusSevere;
}

// Across the curve, at the distance x from it, touching surfaces stand h = k x^2 apart.  So
//
//     x = 2 h / h'
//
// where h' is the slope of one surface against the other.
enum_QvStatus Solve::MoveToTouch(const QvgVector3d (&feet)[2], QvgThreeSurfacePoint& at) const {
  QvgVector3d normals[2];
  for (int i = 0; i < 2; ++i) {
    QV_RETURN_IF_FAILED(QvgUnitNormal(*m_what.surfaces[i], at.uv[i], m_tolerance / 2, normals[i]));
  }
  QvgVector3d across = normals[0] * m_what.planeNormal;
  QV_RETURN_IF_FAILED(across.normalize());
  const double height = (feet[1] - feet[0]).dot(normals[0]);
  const double slope = -normals[1].dot(across) / normals[1].dot(normals[0]);
  const double way = 2.0 * height / slope;
  if (!(std::fabs(way) < m_what.reach)) return kStatusSevere;
  at.point -= way * across;
  at.point -= (at.point - m_what.planePoint).dot(m_what.planeNormal) * m_what.planeNormal;
  return kStatusOk;
}

// ---- Second way: nearest points -----------------------------------------------------------------

// The nearest points on both surfaces; where their tangent planes meet the plane, the search goes
// on.
enum_QvStatus Solve::ProjectInTurn() {
  QvgThreeSurfacePoint at = m_start;
  double best = DBL_MAX;
  for (int step = 0; step < kMostSteps; ++step) {
    if (!theSearchEffort.Spend(kEffortOfStep) || QvgIsOutOfTime()) return kStatusSevere;
    QvgVector3d feet[2];
    for (int i = 0; i < 2; ++i) QV_RETURN_IF_FAILED(DropOn(i, at, feet[i]));
    const double away = at.point.Distance(feet[0]) + at.point.Distance(feet[1]);
    if (away > best) return kStatusSevere;
    best = away;
    // The start may lie on both surfaces, and beside the plane.
    const double aside = (at.point - m_what.planePoint).dot(m_what.planeNormal);
    if (away < m_tolerance && std::fabs(aside) < m_tolerance) return Accept(at);

    QvgVector3d points[2], normals[2];
    for (int i = 0; i < 2; ++i) {
      const QvgSurface& surface = *m_what.surfaces[i];
      QV_RETURN_IF_FAILED(surface.Evaluate(at.uv[i], /*order=*/0, m_tolerance / 2,
                                           /*onExtension=*/true, &points[i]));
      QV_RETURN_IF_FAILED(surface.EvaluateNormal(at.uv[i], m_tolerance / 2, /*onExtension=*/true,
                                                 normals[i]));
    }
    QV_RETURN_IF_FAILED(QvgGeomIntersect_3Planes(points[0], normals[0], points[1], normals[1],
                                                 m_what.planePoint, m_what.planeNormal, at.point));
  }
  return kStatusSevere;
}

enum_QvStatus Solve::DropOn(int i, QvgThreeSurfacePoint& at, QvgVector3d& foot) const {
  const QvgSurface& surface = *m_what.surfaces[i];
  bool found = false;
  QvgProjPtOnSurf nearest;
  if (QvFailed(surface.ProjectPointWithGuess(surface.GetDomain(), at.point, at.uv[i],
                                             m_tolerance / 2, /*withinTolOnly=*/false,
                                             /*onExtension=*/true, found, nearest,
                                             /*seamCrossing=*/true)) ||
      !found) {
    QvTStructArray<QvgProjPtOnSurf> feet;
    QV_RETURN_IF_FAILED(surface.ProjectPoint(at.point, /*nearestOnly=*/true, nullptr,
                                             m_tolerance / 2, /*onExtension=*/true, feet));
    if (feet.GetSize() == 0) return kStatusSevere;
    nearest = feet[0];
  }
  at.uv[i] = nearest.uv;
  foot = nearest.Point();
  return kStatusOk;
}

// ---- Third way: the least distances -------------------------------------------------------------

// With P1 and P2 on the surfaces and Q in the plane, all three meet where
//
//     f = 1/2 (|P1 - P2|^2 + |P1 - Q|^2 + |P2 - Q|^2)
//
// is 0.  Newton's steps in the six parameters go to where its derivatives vanish.  The derivative
// of f by a parameter of one of the points, say P1, is its tangent times (P1 - P2) + (P1 - Q); the
// second one by two of its parameters has the second derivative of P1 in place of the tangent, and
// twice the product of both tangents; by parameters of two points it is minus the product of their
// tangents.
enum_QvStatus Solve::MinimizeDistances() {
  QvgThreeSurfacePoint at = m_start;
  QvgVector3d tangents[3][2];
  const bool isAlongX = std::fabs(m_what.planeNormal.x) > 0.6;
  tangents[2][1] = m_what.planeNormal * (isAlongX ? QvgVector3d(0, 1, 0) : QvgVector3d(1, 0, 0));
  QV_RETURN_IF_FAILED(tangents[2][1].normalize());
  tangents[2][0] = tangents[2][1] * m_what.planeNormal;
  QvgVector3d points[3] = {{}, {}, m_what.planePoint};

  QvgThreeSurfacePoint last;
  double best = DBL_MAX;
  for (int step = 0; step < kMostSteps; ++step) {
    if (!theSearchEffort.Spend(2 * kEffortOfStep)) return kStatusSevere;
    QvgVector3d bends[3][3];  // by uu, uv and vv; the plane has none
    for (int i = 0; i < 2; ++i) {
      QvgVector3d d[QvgDerivatives::Count(2, 2)];
      QV_RETURN_IF_FAILED(m_what.surfaces[i]->Evaluate(at.uv[i], /*order=*/2, m_tolerance / 2,
                                                       /*onExtension=*/true, d));
      const auto by = [&](int u, int v) { return d[QvgDerivatives::Index(u, v, 2)]; };
      points[i] = by(0, 0);
      tangents[i][0] = by(1, 0);
      tangents[i][1] = by(0, 1);
      bends[i][0] = by(2, 0);
      bends[i][1] = by(1, 1);
      bends[i][2] = by(0, 2);
    }
    const double away = points[0].Distance(points[2]) + points[1].Distance(points[2]);
    at.point = (points[0] + points[1]) / 2;
    if (away < m_tolerance) return Accept(at);
    if (!(away < best)) return best < kNearEnough ? Accept(last) : kStatusSevere;
    best = away;
    last = at;

    QvgMatrix second(0, 5, 0, 5);
    QvgVector first(0, 5), solution(0, 5);
    for (int row = 0; row < 6; ++row) {
      const int i = row / 2;
      const QvgVector3d apart = 3.0 * points[i] - points[0] - points[1] - points[2];
      first(row) = tangents[i][row % 2].dot(apart);
      for (int column = 0; column < 6; ++column) {
        const int j = column / 2;
        const double product = tangents[i][row % 2].dot(tangents[j][column % 2]);
        second(row, column) =
            i == j ? 2.0 * product + bends[i][row % 2 + column % 2].dot(apart) : -product;
      }
    }
    QV_RETURN_IF_FAILED(second.Gauss_Solve(first, solution));
    for (int i = 0; i < 2; ++i) at.uv[i] -= {solution(2 * i), solution(2 * i + 1)};
    points[2] -= solution(4) * tangents[2][0] + solution(5) * tangents[2][1];
  }
  return kStatusSevere;
}

}  // namespace

enum_QvStatus QvgSolveThreeSurfaces(const QvgThreeSurfaces& what, double tolerance,
                                    QvgThreeSurfacePoint& found) {
  return Solve(what, tolerance, found).Run(found);
}

namespace {

// What lies below a sample on both surfaces, and how far the second one stands above the first.
struct Gap {
  QvgThreeSurfacePoint middle;
  double height = 0.0;

  bool Find(const QvgThreeSurfaces& what, const QvgVector3d& sample, const QvgVector3d& up,
            const QvgVector2d* guess) {
    QvgProjPtOnSurf feet[2];
    for (int i = 0; i < 2; ++i) {
      const QvgSurface& surface = *what.surfaces[i];
      bool isFound = false;
      surface.ProjectPointWithGuess(surface.GetDomain(), sample, guess[i], QvgMath::TolEvalPt(),
                                    /*withinTolOnly=*/false, /*onExtension=*/true, isFound,
                                    feet[i], /*seamCrossing=*/true);
      if (!isFound) return false;
    }
    middle = {(feet[0].Point() + feet[1].Point()) / 2, {feet[0].uv, feet[1].uv}, {}};
    height = up.dot(feet[1].Point() - feet[0].Point());
    return true;
  }
};

}  // namespace

// Upwards, along the middle of both normals, one surface stands above the other.  Where that
// changes from one sample to the next they cross, and a straight line tells how far along.
enum_QvStatus QvgScanAcross(const QvgThreeSurfaces& what, double halfWidth,
                            QvgThreeSurfacePoint& start) {
  constexpr int kSamplesEitherWay = 5;
  QvgVector3d normals[2];
  for (int i = 0; i < 2; ++i) {
    QV_RETURN_IF_FAILED(what.surfaces[i]->EvaluateNormal(start.uv[i], QvgMath::TolEvalPt(),
                                                         /*onExtension=*/true, normals[i]));
  }
  const double side = normals[0].dot(normals[1]) < 0.0 ? -1.0 : 1.0;
  QvgVector3d up = normals[0] + side * normals[1];
  QV_RETURN_IF_FAILED(up.normalize());
  QvgVector3d across = up * what.planeNormal;
  QV_RETURN_IF_FAILED(across.normalize());

  const QvgVector2d guess[] = {start.uv[0], start.uv[1]};
  Gap last, here;
  bool hasLast = false;
  const QvgVector3d expected = what.Expected();
  double nearest = DBL_MAX;
  for (int j = -kSamplesEitherWay; j <= kSamplesEitherWay; ++j) {
    if (!theSearchEffort.Spend(2 * kEffortOfStep)) return kStatusSevere;
    const QvgVector3d sample = what.planePoint + halfWidth * j / kSamplesEitherWay * across;
    if (!here.Find(what, sample, up, guess)) continue;
    const double part = last.height / (last.height - here.height);
    const QvgVector3d& from = last.middle.point;
    const QvgVector3d crossing = from + part * (here.middle.point - from);
    if (hasLast && (here.height < 0.0) != (last.height < 0.0) &&
        crossing.Distance(expected) < nearest) {
      nearest = crossing.Distance(expected);
      start.point = crossing;
      for (int i = 0; i < 2; ++i) {
        start.uv[i] = last.middle.uv[i] + part * (here.middle.uv[i] - last.middle.uv[i]);
      }
    }
    last = here;
    hasLast = true;
  }
  return kStatusOk;
}
