#include "geometry/solvers/QvgBezierPatchSolve.h"

#include <algorithm>
#include <cmath>

#include "geometry/core/QvgDomain.h"
#include "geometry/core/QvgOcc.h"

namespace {

constexpr int kMaxIterations = 30;

struct Derivatives {
  QvgVector3d point, su, sv, suu, svv, suv;
};

Derivatives stEvaluate(const Geom_BezierSurface& patch, const QvgVector2d& uv) {
  gp_Pnt p;
  gp_Vec su, sv, suu, svv, suv;
  patch.D2(uv.x, uv.y, p, su, sv, suu, svv, suv);
  return {QvgFromOcc(p),   QvgFromOcc(su),  QvgFromOcc(sv),
          QvgFromOcc(suu), QvgFromOcc(svv), QvgFromOcc(suv)};
}

// The normal, up to its sign.  `d` counts in the patch's own parameters.  Where a side of the patch
// shrinks to a point its tangent vanishes; how it grows along the other direction then tells where
// it points.  These tangents are as long as the patch is wide, however fast the surface's own
// parameters run, so they can be held against the rounding of its coordinates.
bool stPatchNormal(const Derivatives& d, QvgVector3d& normal) {
  QvgVector3d su = d.su;
  QvgVector3d sv = d.sv;
  const double largest =
      std::max({std::fabs(d.point.x), std::fabs(d.point.y), std::fabs(d.point.z)});
  const double tiny = QvgMath::ZeroTol() * (1.0 + largest);
  const bool uVanishes = tiny > su.length();
  const bool vVanishes = tiny > sv.length();
  su.normalize();
  sv.normalize();
  if (!uVanishes && !vVanishes) {
    normal = su * sv;
    if (!QvFailed(normal.normalize())) return true;
    // The tangents are parallel.
    normal = (0.5 * (d.suu + d.svv) + d.suv) * sv;
    return !QvFailed(normal.normalize());
  }
  if (uVanishes && vVanishes) return false;
  QvgVector3d twist = d.suv;
  if (QvFailed(twist.normalize())) return false;
  normal = (uVanishes ? sv : su) * twist;
  return !QvFailed(normal.normalize());
}

/// The step of Newton's method for the two equations way . Su = 0 and way . Sv = 0.
bool stFindStep(const Derivatives& d, const QvgVector3d& way, QvgVector2d& step) {
  const double a = way.dot(d.su);
  const double b = way.dot(d.sv);
  const double uu = d.su.lengthSqr() - way.dot(d.suu);
  const double uv = d.su.dot(d.sv) - way.dot(d.suv);
  const double vv = d.sv.lengthSqr() - way.dot(d.svv);
  const double det = uu * vv - uv * uv;
  if (det != 0.0) {
    step.set((vv * a - uv * b) / det, (uu * b - uv * a) / det);
    return true;
  }
  const double su = d.su.lengthSqr();
  const double sv = d.sv.lengthSqr();
  if ((su == 0.0) == (sv == 0.0)) return false;
  step = sv == 0.0 ? QvgVector2d(a / su, 0.0) : QvgVector2d(0.0, b / sv);
  return true;
}

bool stLeaves(double x, double step) { return x + step > 1.0 || x + step < 0.0; }
// An edge holds x back, and the step leads mainly against it.
bool stIsStopped(double x, double step, double otherStep) {
  return ((x + step > 1.0 && x == 1.0) || (x + step < 0.0 && x == 0.0)) &&
         std::fabs(step) > std::fabs(otherStep);
}

void stMove(QvgVector2d& uv, const QvgVector2d& step, bool uBlocked, bool vBlocked) {
  if (uBlocked && vBlocked) {
    const QvgDomain square(QvgVector2d(0.0, 0.0), QvgVector2d(1.0, 1.0));
    double to = 0.0;
    if (square.Intersection(uv, step, nullptr, &to)) uv += to * step;
  } else {
    uv += step;
  }
  uv.set(std::clamp(uv.x, 0.0, 1.0), std::clamp(uv.y, 0.0, 1.0));
}

}  // namespace

bool stSolveOnPatch(const Geom_BezierSurface& patch, const QvgVector3d& point, double tol,
                    const QvgVector2d& perUnit, QvgProjPtOnSurf& result) {
  QvgVector2d uv(0.5, 0.5);
  // The step after one that an edge has blocked does without second derivatives.  A single one:
  // far from a bent patch such steps lead to and fro for ever.
  bool isPlain = false;
  for (int i = 0; i < kMaxIterations; ++i) {
    const Derivatives own = stEvaluate(patch, uv);
    Derivatives d = own;
    d.su *= perUnit.x;
    d.sv *= perUnit.y;
    d.suu *= isPlain ? 0.0 : perUnit.x * perUnit.x;
    d.svv *= isPlain ? 0.0 : perUnit.y * perUnit.y;
    d.suv *= isPlain ? 0.0 : perUnit.x * perUnit.y;

    const QvgVector3d way = point - d.point;
    QvgVector3d normal;
    if (!stPatchNormal(own, normal)) return false;
    if ((way - way.dot(normal) * normal).length() < tol) {
      result.status = 2;
      result.uv = uv;
      result.distance = way.length();
      const QvgVector3d derivatives[] = {d.point, d.sv, d.svv, d.su, d.suv, {}, d.suu};
      std::copy(std::begin(derivatives), std::end(derivatives), result.derivatives);
      return true;
    }

    QvgVector2d step;
    if (!stFindStep(d, way, step)) return false;
    step.set(perUnit.x * step.x, perUnit.y * step.y);
    if (stIsStopped(uv.x, step.x, step.y) || stIsStopped(uv.y, step.y, step.x)) {
      if (!isPlain) return false;
      isPlain = false;
      continue;
    }
    const bool uBlocked = stLeaves(uv.x, step.x);
    const bool vBlocked = stLeaves(uv.y, step.y);
    isPlain = !isPlain && (uBlocked || vBlocked);
    stMove(uv, step, uBlocked, vBlocked);
    if (!(uv.x == uv.x && uv.y == uv.y)) return false;
  }
  return false;
}
