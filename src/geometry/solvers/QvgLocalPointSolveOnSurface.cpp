#include <Geom_BSplineSurface.hxx>
#include <algorithm>
#include <cmath>

#include "foundation/QvTypeCodes.h"
#include "geometry/core/QvgDomain.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgGeom.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/solvers/QvgLocalPointSolve.h"
#include "geometry/solvers/QvgTimeControl.h"

namespace {

constexpr int kMaxNewtonIterations = 30;
constexpr int sMaxSurfaceIterations = 50;  // of the second method

// The distinct knots of a direction, and the span in which t lies: k[i] to k[i + 1].  A knot
// belongs to the span above it, or without `above` to the one below.
int stFindKnotSpan(double t, const TColStd_Array1OfReal& knots, bool above) {
  const double* first = &knots.First();
  const double* end = first + knots.Length();
  const double* next = above ? std::upper_bound(first, end, t) : std::lower_bound(first, end, t);
  return std::max(0, static_cast<int>(next - first) - 1);
}

// Ends the step `d` from x just behind the first knot on its way where the surface has a crease:
// what lies behind it, the derivatives at x don't know.  `continuity` becomes that of the worst
// knot passed, up to 2.
void stCutStepAtKnots(double x, double& d, int degree, const TColStd_Array1OfReal& knots,
                      const TColStd_Array1OfInteger& mults, bool extend, bool& side,
                      int& continuity) {
  const int last = knots.Length() - 1;
  const int from = stFindKnotSpan(x, knots, side);
  const int to = stFindKnotSpan(x + d, knots, side);
  if (from == to || degree == 1 || last < 2) return;
  const bool up = to > from;
  const int lastPassed = up ? to : to + 1;
  for (int i = up ? from + 1 : from;; i += up ? 1 : -1) {
    const bool isEnd = i == 0 || i == last;
    if (!(extend && isEnd)) {
      const int c = degree - (mults(mults.Lower() + i) - (isEnd ? 1 : 0));
      continuity = std::min(continuity, c);
      if (c == 0) {
        side = d > 0.0;
        d = knots(knots.Lower() + i) - x + (up ? QvgMath::ZeroTol() : -QvgMath::ZeroTol());
        return;
      }
    }
    if (i == lastPassed) return;
  }
}

/// One search on a surface.  D leads from the point P at (u, v) to the given point Q; at the foot
/// it stands upright on the surface.  Two methods follow each other: Newton's, and from the start
/// again one that steps to the foot on the tangent plane.
class SurfaceSearch {
 public:
  SurfaceSearch(const QvgSurface& surface, const QvgVector3d& point, double tolerance, bool extend,
                bool overSeam)
      : m_surface(surface),
        m_spline(surface.GetType() == kTypeGeomBSplineSurface
                     ? static_cast<const QvgBSplineSurface*>(&surface)
                     : nullptr),
        m_point(point),
        m_tolerance(tolerance),
        m_extend(extend),
        m_overSeam(overSeam),
        m_domain(surface.GetDomain()) {}

  enum_QvStatus RunNewton(const QvgVector2d& guess, bool firstOrderOnly, bool freeDirectionTest);
  enum_QvStatus RunTangentPlanes(const QvgVector2d& guess);

  bool IsFound() const { return m_found; }
  const QvgVector2d& Place() const { return m_uv; }
  const QvgVector3d& Foot() const { return m_foot; }

 private:
  // After a step the surface's point and derivatives stand in the places of the second order.
  static constexpr int kP = 0, kSv = 1, kSvv = 2, kSu = 3, kSuv = 4, kSuu = 6;

  enum_QvStatus Evaluate(int order, bool sideU, bool sideV) {
    return m_surface.Evaluate(m_uv, order, 0.5 * m_tolerance, m_extend, m_out, sideU, sideV);
  }
  enum_QvStatus EvaluateForNewton(bool secondOrder, bool sideU, bool sideV) {
    if (secondOrder && !QvFailed(Evaluate(2, sideU, sideV))) return kStatusOk;
    QV_RETURN_IF_FAILED(Evaluate(1, sideU, sideV));
    m_out[kSu] = m_out[2];
    m_out[kSvv] = m_out[kSuv] = m_out[kSuu] = QvgVector3d();
    return kStatusOk;
  }
  enum_QvStatus EvaluateNormal(QvgVector3d& normal) {
    return m_surface.EvaluateNormal(m_uv, 0.5 * m_tolerance, m_extend, normal);
  }

  // Asking whether a surface is closed costs evaluations, and few searches reach its ends.
  bool IsClosed(int axis) {
    if (m_closed[axis] < 0) m_closed[axis] = m_surface.IsClosed(axis == 0);
    return m_closed[axis] > 0;
  }
  double Period(int axis) const { return m_domain.Max()[axis] - m_domain.Min()[axis]; }

  bool IsUpright(const QvgVector3d& normal) const {
    const QvgVector3d d = m_point - m_out[kP];
    return (d - d.dot(normal) * normal).length() < m_tolerance;
  }
  enum_QvStatus Succeed() {
    m_found = true;
    m_foot = m_out[kP];
    return kStatusOk;
  }

  bool FindNormal(QvgVector3d& normal);
  void FindNewtonStep(bool isGaussU, bool isGaussV, QvgVector2d& step, bool& solved) const;
  bool FindStepInOneDirection(QvgVector2d& step) const;
  void CutStepAtKnots(QvgVector2d& step, bool& sideU, bool& sideV, bool& secondOrder) const;
  void KeepInDomain(int axis, double& d, bool& onBound);

  const QvgSurface& m_surface;
  const QvgBSplineSurface* m_spline;  // the surface, if it is one
  const QvgVector3d& m_point;
  const double m_tolerance;
  const bool m_extend;
  const bool m_overSeam;
  const QvgDomain m_domain;

  int m_closed[2] = {-1, -1};  // not known yet
  QvgVector2d m_uv;
  QvgVector3d m_out[9];
  QvgVector3d m_foot;
  bool m_found = false;
};

// False when the surface has no normal here for another reason than a failed evaluation.
bool SurfaceSearch::FindNormal(QvgVector3d& normal) {
  const double tiny = QvgMath::ZeroTolSq();
  normal = m_out[kSu] * m_out[kSv];
  if (normal.lengthSqr() >= tiny) return true;
  if (m_out[kSu].lengthSqr() >= tiny && m_out[kSv].lengthSqr() >= tiny) {
    QvgVector3d su = m_out[kSu];
    QvgVector3d sv = m_out[kSv];
    su.normalize();
    sv.normalize();
    normal = su * sv;
    if (normal.lengthSqr() >= tiny && !QvFailed(normal.normalize())) return true;
  }
  const enum_QvStatus status = EvaluateNormal(normal);
  return !QvFailed(status) || status == kStatusSevere;
}

// Solves the two equations D . Su = 0 and D . Sv = 0 for their tangents.  Without second
// derivatives in a direction that is the step on the tangent plane.
void SurfaceSearch::FindNewtonStep(bool isGaussU, bool isGaussV, QvgVector2d& step,
                                   bool& solved) const {
  const QvgVector3d d = m_point - m_out[kP];
  const QvgVector3d& su = m_out[kSu];
  const QvgVector3d& sv = m_out[kSv];
  const double uu = isGaussU ? 0.0 : d.dot(m_out[kSuu]);
  const double vv = isGaussV ? 0.0 : d.dot(m_out[kSvv]);
  const double uv = isGaussU || isGaussV ? 0.0 : d.dot(m_out[kSuv]);
  const double a11 = su.dot(su) - uu;
  const double a12 = su.dot(sv) - uv;
  const double a22 = sv.dot(sv) - vv;
  const double det = a11 * a22 - a12 * a12;
  solved = det != 0.0;
  if (!solved) return;
  step.x = (a22 * d.dot(su) - a12 * d.dot(sv)) / det;
  step.y = (a11 * d.dot(sv) - a12 * d.dot(su)) / det;
}

bool SurfaceSearch::FindStepInOneDirection(QvgVector2d& step) const {
  const QvgVector3d d = m_point - m_out[kP];
  const double su = m_out[kSu].lengthSqr();
  const double sv = m_out[kSv].lengthSqr();
  if ((su == 0.0) == (sv == 0.0)) return false;
  step = sv == 0.0 ? QvgVector2d(d.dot(m_out[kSu]) / su, 0.0)
                   : QvgVector2d(0.0, d.dot(m_out[kSv]) / sv);
  return true;
}

void SurfaceSearch::CutStepAtKnots(QvgVector2d& step, bool& sideU, bool& sideV,
                                   bool& secondOrder) const {
  if (!m_spline || !m_domain.IsPointIn(m_uv, /*strict=*/false) ||
      !m_domain.IsPointIn(m_uv + step, /*strict=*/false)) {
    return;
  }
  const Geom_BSplineSurface& occ = *m_spline->GetOccSurface();
  int continuityU = 2;
  int continuityV = 2;
  stCutStepAtKnots(m_uv.x, step.x, occ.UDegree(), occ.UKnots(), occ.UMultiplicities(), m_extend,
                   sideU, continuityU);
  stCutStepAtKnots(m_uv.y, step.y, occ.VDegree(), occ.VKnots(), occ.VMultiplicities(), m_extend,
                   sideV, continuityV);
  if (continuityU == 1 || continuityV == 1) secondOrder = false;
}

// A step that leaves the domain comes back over the seam, or stops at the edge.
void SurfaceSearch::KeepInDomain(int axis, double& d, bool& onBound) {
  double& x = m_uv[axis];
  const double min = m_domain.Min()[axis];
  const double max = m_domain.Max()[axis];
  const double longest = (axis == 0 ? 1.0 : 2.0) * (max - min);
  const auto wrap = [&](double beyond, double sign) {
    const double turns = std::trunc(beyond / (max - min)) + 1.0;
    if (std::fabs(d) > longest || turns > 1.0) {
      d = 0.0;
    } else {
      x -= sign * turns * (max - min);
    }
  };
  const auto stop = [&](double edge) {
    if (x == edge) onBound = true;
    x = edge;
    d = 0.0;
  };
  if (x + d > max) {
    if (m_overSeam && IsClosed(axis)) {
      wrap(x + d - max, 1.0);
    } else if (!m_extend) {
      stop(max);
    }
  }
  if (x + d < min) {
    if (m_overSeam && IsClosed(axis)) {
      wrap(min - (x + d), -1.0);
    } else if (!m_extend) {
      stop(min);
    }
  }
}

// Answers 0 without a foot when the budget is used up.
enum_QvStatus SurfaceSearch::RunNewton(const QvgVector2d& guess, bool firstOrderOnly,
                                       bool freeDirectionTest) {
  m_uv = guess;
  bool secondOrder = !firstOrderOnly;
  bool sideU = true;
  bool sideV = true;
  QvgVector3d previousNormal;
  int stuckU = 0;  // for how many steps an edge has held u, or v
  int stuckV = 0;
  for (int k = 1; k <= kMaxNewtonIterations; ++k) {
    bool onBoundU = m_extend && (m_uv.x == m_domain.Min().x || m_uv.x == m_domain.Max().x);
    bool onBoundV = m_extend && (m_uv.y == m_domain.Min().y || m_uv.y == m_domain.Max().y);
    QV_RETURN_IF_FAILED(EvaluateForNewton(secondOrder, sideU, sideV));
    const QvgVector3d d = m_point - m_out[kP];
    // Where a side of the surface shrinks to a point there is no normal to ask for.
    if (d.length() < m_tolerance) return Succeed();

    QvgVector3d normal;
    const bool hasNormal = FindNormal(normal);
    if (k > 1 && normal.dot(previousNormal) < 0.0) return kStatusSevere;
    if (freeDirectionTest && !m_extend) {
      QvgVector3d su = m_out[kSu];
      QvgVector3d sv = m_out[kSv];
      su.normalize();
      sv.normalize();
      if ((stuckU > 2 && std::fabs(d.dot(su)) < m_tolerance) ||
          (stuckV > 2 && std::fabs(d.dot(sv)) < m_tolerance)) {
        return Succeed();
      }
    }

    QvgVector2d step;
    bool solved = false;
    if (hasNormal) {
      QV_RETURN_IF_FAILED(normal.normalize());
      if (IsUpright(normal)) return Succeed();
      FindNewtonStep(onBoundU || k == 1, onBoundV || k == 1, step, solved);
    }
    if (!solved && !FindStepInOneDirection(step)) return kStatusSevere;

    if (m_extend) {
      bool clipped = false;
      bool unusedU = false;
      bool unusedV = false;
      QV_RETURN_IF_FAILED(
          QvgDontCrossLimits(m_domain, m_uv, step.x, step.y, clipped, unusedU, unusedV));
    }
    CutStepAtKnots(step, sideU, sideV, secondOrder);
    KeepInDomain(0, step.x, onBoundU);
    KeepInDomain(1, step.y, onBoundV);
    stuckU = onBoundU ? stuckU + 1 : 0;
    stuckV = onBoundV ? stuckV + 1 : 0;
    m_uv += step;
    previousNormal = normal;
  }
  return kStatusOk;
}

// Answers 0 without a foot when the steps lead nowhere.
enum_QvStatus SurfaceSearch::RunTangentPlanes(const QvgVector2d& guess) {
  m_uv = m_extend || m_domain.IsPointIn(guess, /*strict=*/false) ? guess
                                                                 : m_domain.ClosestPoint(guess);
  bool sideU = false;
  bool sideV = true;
  double previousLength = -1.0;
  double previousRatio = -1.0;
  for (int i = 0; i < sMaxSurfaceIterations; ++i) {
    QV_RETURN_IF_FAILED(Evaluate(1, sideU, sideV));
    if (QvgIsOutOfTime()) return kStatusSevere;
    const QvgVector3d sv = m_out[1];
    const QvgVector3d su = m_out[2];
    const QvgVector3d d = m_point - m_out[kP];
    if (d.length() < m_tolerance) return Succeed();
    QvgVector3d normal = su * sv;
    if (normal.lengthSqr() < QvgMath::ZeroTolSq()) QV_RETURN_IF_FAILED(EvaluateNormal(normal));
    QV_RETURN_IF_FAILED(normal.normalize());
    if (IsUpright(normal)) return Succeed();

    // D in the tangent plane is du Su + dv Sv: the lines along Su through its start and along Sv
    // through its end meet there.
    QvgVector2d step;
    QV_RETURN_IF_FAILED(QvgGeomClosestPoint_LineLine(QvgVector3d(), su, d - d.dot(normal) * normal,
                                                     sv, step.x, step.y));
    step.y = -step.y;
    bool clipped = false;
    if (m_extend) {
      QV_RETURN_IF_FAILED(
          QvgDontCrossLimits(m_domain, m_uv, step.x, step.y, clipped, sideU, sideV));
    }
    const double length = step.length();
    const double ratio = previousLength > 0.0 ? length / previousLength : 1.0;
    if (!clipped && ratio > 0.9 && previousRatio > 0.9 && !(m_spline && m_extend)) return kStatusOk;
    previousLength = clipped ? -1.0 : length;
    previousRatio = clipped ? -1.0 : ratio;

    for (int axis = 0; axis < 2; ++axis) {
      if (std::fabs(m_uv[axis] + step[axis] - guess[axis]) > Period(axis) && IsClosed(axis)) {
        return kStatusOk;
      }
    }
    for (int axis = 0; axis < 2; ++axis) {
      double& x = m_uv[axis];
      for (const bool up : {true, false}) {
        const double edge = up ? m_domain.Max()[axis] : m_domain.Min()[axis];
        if (up ? !(x + step[axis] > edge) : !(x + step[axis] < edge)) continue;
        if (m_overSeam && IsClosed(axis)) {
          x += up ? -Period(axis) : Period(axis);
        } else if (!m_extend) {
          step[axis] = 0.0;
          x = edge;
        }
      }
      x += step[axis];
    }
  }
  return kStatusOk;
}

// Of the lines at min and max, the first one that a step from x crosses.
void stShortenAtLimits(double x, double& d, double min, double max, bool& clipped, bool& side) {
  const double to = x + d;
  const bool crosses = d > 0.0   ? (x < max && to > max) || (x < min && to > min)
                       : d < 0.0 ? (to < max && x > max) || (to < min && x > min)
                                 : false;
  if (!crosses) return;
  const double target = d > 0.0 ? (x < min ? min : max) : (x > max ? max : min);
  side = d < 0.0;
  d = target - x;
  clipped = true;
}

}  // namespace

enum_QvStatus QvgLocalPointSolve(const QvgSurface& surface, const QvgVector3d& point,
                                 const QvgVector2d& guess, double tolerance, bool& found,
                                 QvgVector2d& uv, QvgVector3d& foot, bool extend,
                                 bool overSeam, bool firstOrderOnly, bool freeDirectionTest) {
  SurfaceSearch search(surface, point, tolerance, extend, overSeam);
  QV_RETURN_IF_FAILED(search.RunNewton(guess, firstOrderOnly, freeDirectionTest));
  if (!search.IsFound()) {
    found = false;
    QV_RETURN_IF_FAILED(search.RunTangentPlanes(guess));
  }
  found = search.IsFound();
  uv = search.Place();
  if (found) foot = search.Foot();
  return kStatusOk;
}

enum_QvStatus QvgDontCrossLimits(const QvgDomain& domain, const QvgVector2d& uv, double& du,
                                 double& dv, bool& clipped, bool& sideU, bool& sideV) {
  clipped = false;
  stShortenAtLimits(uv.x, du, domain.Min().x, domain.Max().x, clipped, sideU);
  stShortenAtLimits(uv.y, dv, domain.Min().y, domain.Max().y, clipped, sideV);
  return kStatusOk;
}

enum_QvStatus QvgIsOnNaturalBoundary(const QvgSurface& surface, const QvgVector2d& uv,
                                     bool& onBoundary, Qvg2dBoundType& type) {
  const QvgDomain domain = surface.GetDomain();
  const QvgVector2d near = domain.Diagonal() / 1000.0;
  const bool uMin = std::fabs(uv.x - domain.Min().x) < near.x;
  const bool uMax = std::fabs(uv.x - domain.Max().x) < near.x;
  const bool vMin = std::fabs(uv.y - domain.Min().y) < near.y;
  const bool vMax = std::fabs(uv.y - domain.Max().y) < near.y;
  // On a very thin domain several hold, and the last one counts.
  type = Qvg2dBoundType::none;
  if (uMin && vMin) type = Qvg2dBoundType::uMinVMin;
  if (uMin && vMax) type = Qvg2dBoundType::uMinVMax;
  if (uMax && vMin) type = Qvg2dBoundType::uMaxVMin;
  if (uMax && vMax) type = Qvg2dBoundType::uMaxVMax;
  if (type == Qvg2dBoundType::none) {
    if (uMin) type = Qvg2dBoundType::uMin;
    if (uMax) type = Qvg2dBoundType::uMax;
    if (vMin) type = Qvg2dBoundType::vMin;
    if (vMax) type = Qvg2dBoundType::vMax;
  }
  onBoundary = type != Qvg2dBoundType::none;
  return kStatusOk;
}
