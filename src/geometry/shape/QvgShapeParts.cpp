/*
 * Helps curves and surfaces that are made from other shapes: it scales their parts, turns them
 * into splines, and finds the feet of a point on a surface. For the feet, QvgPrepareSpline keeps a
 * rough spline of the surface, whose tolerance comes from the size of the parts.
 * QvgSolveFromSpline takes start values from that spline, QvgSolveFromBase takes them from a base
 * surface, and both hand them to QvgSolveFromStarts. There each start is refined on the true
 * surface, by Descent or by the surface's own solver.
 */
#include "geometry/shape/QvgShapeParts.h"

#include <algorithm>
#include <cmath>

#include "geometry/analytic/QvgAnalyticSurface.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"

// Works on a second pointer and sets `part` only at the end, so a failure leaves the caller's part
// as it was. A B-spline keeps its parameter; of the other kinds, only those whose parameter
// depends on length get a new range.
enum_QvStatus QvgScalePartAndParameter(QvPtr<const QvgCurve>& part, double factor) {
  QvPtr<const QvgCurve> scaled = part;
  QV_RETURN_IF_FAILED(QvgScalePart(scaled, factor));
  if (!scaled->IsKindOf(kTypeGeomBSplineCurve)) {
    QvPtr<QvgCurve> unscaled;
    bool isParameterScaled = false;
    double taken = 1.0;
    QV_RETURN_IF_FAILED(
        scaled->CreateUnscaledCanonique(QvOut(unscaled), isParameterScaled, taken));
    if (unscaled && unscaled->IsParameterLengthDependant()) {
      // It grows by this factor alone, though the part may have taken up an earlier one as well.
      const QvgInterval range = part->GetInterval();
      // With factor -2 the range [1, 3] gives -2 and -6: the curve is reversed, and its range
      // becomes [-6, -2].
      const double from = factor * range.Min(), to = factor * range.Max();
      if (factor < 0.0) QV_RETURN_IF_FAILED(unscaled->Reverse());
      QV_RETURN_IF_FAILED(unscaled->Reparametrize({std::min(from, to), std::max(from, to)}));
    }
    if (unscaled) scaled = unscaled;
  }
  part = scaled;
  return kStatusOk;
}

// A part without a mapping of its own gets one over its interval with factor 1 and offset 0, or,
// if periodic, one whose period is the length of the interval.
enum_QvStatus QvgMappingLike(const QvgCurve& part, QvPtr<QvgParam1d>& mapping) {
  if (part.GetParam()) return part.GetParam()->MakeStick(QvOut(mapping));
  const QvgInterval range = part.GetInterval();
  if (part.IsPeriodic()) {
    mapping = new QvgPeriodicParam1d(range, range.Min(), range.Length());
  } else {
    mapping = new QvgParam1d(range, 1.0, 0.0);
  }
  return kStatusOk;
}

// Prefers the spline that the part makes of itself, and approximates when that one is rational
// against the settings or runs at another speed. The caller takes over the object in `out`.
enum_QvStatus QvgMakeSplineOfPart(const QvgCurve& part, const QvgInterval& range,
                                  const QvgApproxParameters& settings, double& deviation,
                                  QvgBSplineCurve*& out) {
  QvPtr<QvgBSplineCurve> spline;
  QV_RETURN_IF_FAILED(part.MakeQvNurb(&range, settings, deviation, QvOut(spline)));
  const double tolerance = std::fmax(settings.Tolerance, QvgMath::TolEvalPt());
  const auto approximate = [&] {
    deviation = tolerance;
    return part.Approximate(&range, tolerance, out);
  };
  if (settings.NonRational && spline->IsRational()) return approximate();
  // The speeds of two curves differ at one of these places, or nowhere.
  for (const double place : {0.13, 0.41, 0.77}) {
    QvgVector3d expected, point;
    const double t = range.ParameterAt(place);
    QV_RETURN_IF_FAILED(part.EvaluatePoint(t, tolerance / 2, /*onExtension=*/false, expected));
    QV_RETURN_IF_FAILED(spline->EvaluatePoint(t, tolerance / 2, /*onExtension=*/false, point));
    // Each point may be off by half the tolerance, and the spline by its deviation. More than
    // their sum means that equal parameters give different points, even if the shapes agree.
    if (point.Distance(expected) > tolerance + deviation) return approximate();
  }
  out = spline.Release();
  return kStatusOk;
}

// The sign changes when the surface is turned or mirrored, but not when it is both. A swap of u
// and v turns it, and so does the reversal of one direction; two of these cancel out. A distance
// of 2 with length factor 0.5 on a surface that is only mirrored gives -1.
double QvgOffsetOfShape(const QvgSurface& surface, double distance) {
  const QvgVector3d scale = surface.GetTransform().GetScale();
  const bool isMirrored = scale.x * scale.y * scale.z < 0.0;
  const bool isTurned =
      surface.IsSwapUV() != (surface.IsReversed(true) != surface.IsReversed(false));
  const double length = distance * surface.GetTransform().GetCanonicalLengthFactor();
  return isTurned != isMirrored ? -length : length;
}

enum_QvStatus QvgSettingsForStarts(const QvgSurface& surface, QvgApproxParameters& settings) {
  QvTArray<const QvgGeometry*> parts;
  QV_RETURN_IF_FAILED(surface.GetSubGeometry(parts));
  QvgBoundingBox all;
  for (const QvgGeometry* part : parts) {
    QvgBoundingBox box;
    if (const auto* curve = QvCast<QvgCurve>(part)) {
      QV_RETURN_IF_FAILED(curve->GetAABox(curve->GetInterval(), box));
    } else if (const auto* base = QvCast<QvgSurface>(part)) {
      QV_RETURN_IF_FAILED(base->GetAABox(base->GetDomain(), box));
    }
    all.Union(box);
  }
  settings.Tolerance = QvgToleranceForStarts(surface, all.Diagonal().length());
  return kStatusOk;
}

// A thousandth of the smaller of length factor and size, but never below the evaluation tolerance.
// For factor 1, a size of 200 gives 0.001 and a size of 0.5 gives 0.0005.
double QvgToleranceForStarts(const QvgSurface& surface, double size) {
  const double ofModel = surface.GetTransform().GetCanonicalLengthFactor();
  return std::fmax(0.001 * std::fmin(ofModel, size), QvgMath::TolEvalPt());
}

bool QvgIsSplineOver(const QvgBSplineSurface* spline, const QvgDomain& adomain) {
  if (!spline) return false;
  const QvgDomain domain = spline->GetDomain();
  const double near = 1e-9 * adomain.Diagonal().length();
  return domain.Min().Distance(adomain.Min()) <= near &&
         domain.Max().Distance(adomain.Max()) <= near;
}

// A spline over the same domain is kept without a look at the surface, so whoever changes the
// surface has to drop the spline first. On failure the old one stays in place.
enum_QvStatus QvgPrepareSpline(const QvgSurface& surface, const QvgDomain& adomain,
                               QvCstPtr<QvgBSplineSurface>& spline) {
  if (QvgIsSplineOver(spline, adomain)) return kStatusOk;
  QvgApproxParameters settings;
  QV_RETURN_IF_FAILED(QvgSettingsForStarts(surface, settings));
  QvPtr<QvgBSplineSurface> made;
  double deviation = 0.0;
  enum_QvStatus status = surface.MakeAnalyticNurb(adomain, settings, QvOut(made), deviation);
  if (status == kStatusUndefinedFunction) {
    status = QvgAnalyticSurface::Approximate(surface, adomain, settings, nullptr, nullptr,
                                             QvOut(made), deviation);
  }
  QV_RETURN_IF_FAILED(status);
  spline = made;
  return kStatusOk;
}

// True when one of the solutions gives a surface point within `tol` of the given one. A solution
// that cannot be evaluated doesn't count.
bool QvgIsFootAt(const QvgSurface& surface, const QvgVector3d& apoint, double tol,
                 const QvTStructArray<QvgVector2d>& solutions) {
  return std::any_of(solutions.begin(), solutions.end(), [&](const QvgVector2d& auv) {
    QvgVector3d point;
    return !QvFailed(surface.AnalyticEvaluatePoint(auv, tol, /*onExtension=*/true, point)) &&
           point.Distance(apoint) <= tol;
  });
}

namespace {

// From a place near by downhill to the nearest one of the domain, which may lie on its edge.
// Newton's steps take the square of the distance for its bowl; where they would lead up, a damping
// makes them short, and turns them to the steepest way.
class Descent {
 public:
  Descent(const QvgSurface& surface, const QvgDomain& adomain, const QvgVector3d& apoint,
          double tol)
      : m_surface(surface), m_domain(adomain), m_point(apoint), m_tol(tol) {}

  // Leaves `auv` alone and answers false only when the surface cannot be evaluated at the start.
  // Otherwise it goes down at most three times, changing sides at a seam in between.
  bool Run(QvgVector2d& auv) const {
    Place place;
    if (!Look(m_domain.ClosestPoint(auv), place)) return false;
    for (int sides = 0; sides < 3; ++sides) {
      GoDown(place);
      if (!CrossSeam(place)) break;
    }
    auv = place.uv;
    return true;
  }

 private:
  struct Place {
    QvgVector2d uv;
    QvgVector3d d[QvgDerivatives::Count(2, 2)];
    double squared = HUGE_VAL;      // of the distance
    double slope[2] = {}, bend[3];  // half of its derivatives: by u and v; by uu, uv and vv
    double speed[2] = {};           // |Su|^2 and |Sv|^2
  };

  bool Look(const QvgVector2d& uv, Place& place) const {
    place = Place();
    place.uv = uv;
    if (QvFailed(m_surface.AnalyticEvaluate(uv, 2, 2, true, true, false, m_tol,
                                            /*onExtension=*/false, place.d))) {
      return false;
    }
    const auto at = [&](int i, int j) { return place.d[QvgDerivatives::Index(i, j, 2)]; };
    const QvgVector3d way = m_point - at(0, 0), su = at(1, 0), sv = at(0, 1);
    place.squared = way.lengthSqr();
    // On the plane (u, v, 0), seen from (0, 0) with the point at (3, 0, 0), the slope by u is -3
    // and the bend is 1, so an undamped step leads to u = 3 at once.
    place.slope[0] = -way.dot(su);
    place.slope[1] = -way.dot(sv);
    place.bend[0] = su.dot(su) - way.dot(at(2, 0));
    place.bend[1] = su.dot(sv) - way.dot(at(1, 1));
    place.bend[2] = sv.dot(sv) - way.dot(at(0, 2));
    place.speed[0] = su.lengthSqr();
    place.speed[1] = sv.lengthSqr();
    return std::isfinite(place.squared);
  }

  // Whether the edge of the domain is in the way.
  bool IsHeld(const Place& place, int axis) const {
    // Downhill is against the slope: a positive one leads to smaller values, where only the lower
    // end can stop it.
    return place.slope[axis] > 0.0 ? place.uv[axis] <= m_domain.Min()[axis]
                                   : place.uv[axis] >= m_domain.Max()[axis];
  }

  // False where the bowl is none, so that more damping is needed.
  bool FindStep(const Place& place, double damping, QvgVector2d& step) const {
    // Damping is scaled by the squared speeds, so that it acts alike however u and v are measured.
    const double a = place.bend[0] + damping * place.speed[0];
    const double b = place.bend[1];
    const double c = place.bend[2] + damping * place.speed[1];
    // Where a derivative vanishes, as at a pole, moving along that axis does not move the point,
    // so the axis is held too.
    const bool isHeld[2] = {IsHeld(place, 0) || !(place.speed[0] > 0.0),
                            IsHeld(place, 1) || !(place.speed[1] > 0.0)};
    step = QvgVector2d();
    if (isHeld[0] && isHeld[1]) return true;
    if (isHeld[0] || isHeld[1]) {
      const int axis = isHeld[0] ? 1 : 0;
      const double bend = isHeld[0] ? c : a;
      step[axis] = -place.slope[axis] / bend;
      return bend > 0.0;
    }
    const double area = a * c - b * b;
    step.set((b * place.slope[1] - c * place.slope[0]) / area,
             (b * place.slope[0] - a * place.slope[1]) / area);
    // The division above may have gone wrong; its result counts only if the damped matrix is
    // clearly positive definite.
    return a > 0.0 && area > 1e-12 * a * c;
  }

  void GoDown(Place& place) const {
    double damping = 0.0;
    for (int i = 0; i < 60 && damping < 1e10; ++i) {
      QvgVector2d step;
      Place next;
      if (FindStep(place, damping, step)) {
        const QvgVector2d to = m_domain.ClosestPoint(place.uv + step), way = to - place.uv;
        const double length = std::sqrt(way.x * way.x * place.speed[0] +
                                        way.y * way.y * place.speed[1]);
        if (!(length > 0.0) || !Look(to, next)) return;
        // The slack accepts steps at the bottom, where rounding alone may raise the square a
        // little.
        if (next.squared <= place.squared * (1.0 + 1e-14)) {
          place = next;
          damping = damping < 1e-3 ? 0.0 : damping / 10.0;
          if (length < m_tol) return;
          continue;
        }
        // More damping would only make this step shorter still, so the place is as good as found.
        if (length < m_tol) return;
      }
      // Grows from 0 to 0.001, then tenfold with each refusal. An accepted step divides it by ten,
      // and below 0.001 it returns to 0, which is Newton's plain step.
      damping = std::max(10.0 * damping, 1e-3);
    }
  }

  // Where the surface closes, the way down goes on behind its other end.
  bool CrossSeam(Place& place) const {
    for (const int axis : {0, 1}) {
      if (place.slope[axis] == 0.0 || !IsHeld(place, axis)) continue;
      QvgVector2d opposite = place.uv;
      // Mirrors the value in the middle of the range: in [0, 6], 6 becomes 0.
      opposite[axis] = m_domain.Min()[axis] + m_domain.Max()[axis] - place.uv[axis];
      Place other;
      // Downhill must lead inward from the other side, or the place would be stuck there just the
      // same.
      if (!Look(opposite, other) || IsHeld(other, axis)) continue;
      if (other.d[0].Distance(place.d[0]) > m_tol) continue;
      place = other;
      return true;
    }
    return false;
  }

  const QvgSurface& m_surface;
  const QvgDomain m_domain;
  const QvgVector3d m_point;
  const double m_tol;
};

}  // namespace

// Adds to `solutions` without clearing it, and leaves out a foot that is already there to within
// 1e-9 of the domain's diagonal. A start that fails is skipped and the status stays good, so the
// list may come back empty. With `nearestOnly`, several feet may remain, and the caller has to
// choose among them.
enum_QvStatus QvgSolveFromStarts(const QvgSurface& surface,
                                 const QvTStructArray<QvgProjPtOnSurf>& starts,
                                 const QvgDomain& adomain, bool nearestOnly,
                                 const QvgVector3d& apoint, double halfTol, double tol,
                                 bool onExtension, QvTStructArray<QvgVector2d>& solutions) {
  const double same = 1e-9 * adomain.Diagonal().length();
  for (const QvgProjPtOnSurf& start : starts) {
    QvgVector2d foot = start.uv;
    bool found = false;
    if (nearestOnly && !onExtension) {
      found = Descent(surface, adomain, apoint, halfTol).Run(foot);
    } else if (QvFailed(surface.AnalyticLocalPointSolve(apoint, start.uv, adomain, halfTol, tol,
                                                        onExtension, found, foot,
                                                        /*seamCrossing=*/true))) {
      continue;
    }
    if (!found) continue;
    if (!onExtension) foot = adomain.ClosestPoint(foot);
    const bool isKnown =
        std::any_of(solutions.begin(), solutions.end(),
                    [&](const QvgVector2d& other) { return foot.Distance(other) < same; });
    if (!isKnown) solutions.Add(foot);
  }
  return kStatusOk;
}

enum_QvStatus QvgSolveFromSpline(const QvgSurface& surface, const QvgBSplineSurface& spline,
                                 const QvgDomain& adomain, bool nearestOnly,
                                 const QvgVector3d& apoint, double halfTol, double tol,
                                 bool onExtension, QvTStructArray<QvgVector2d>& solutions) {
  // Never beyond the ends of the spline, where it goes a way of its own.
  QvTStructArray<QvgProjPtOnSurf> starts;
  QV_RETURN_IF_FAILED(spline.ProjectPoint(apoint, nearestOnly, nullptr, halfTol,
                                          /*onExtension=*/false, starts));
  return QvgSolveFromStarts(surface, starts, adomain, nearestOnly, apoint, halfTol, tol,
                            onExtension, solutions);
}

// The feet on the base serve as start values unchanged, so both surfaces must share their u and v.
// One failed projection ends the search.
enum_QvStatus QvgSolveFromBase(const QvgSurface& surface, const QvgSurface& base,
                               const QvTStructArray<QvgVector3d>& sources,
                               const QvgDomain& adomain, bool nearestOnly,
                               const QvgVector3d& apoint, double halfTol, double tol,
                               bool onExtension, QvTStructArray<QvgVector2d>& solutions) {
  QvTStructArray<QvgProjPtOnSurf> starts;
  for (const QvgVector3d& source : sources) {
    QvTStructArray<QvgProjPtOnSurf> feet;
    QV_RETURN_IF_FAILED(base.ProjectPoint(source, /*nearestOnly=*/true, nullptr, halfTol,
                                          /*onExtension=*/false, feet));
    for (const QvgProjPtOnSurf& foot : feet) starts.Add(foot);
  }
  return QvgSolveFromStarts(surface, starts, adomain, nearestOnly, apoint, halfTol, tol,
                            onExtension, solutions);
}
