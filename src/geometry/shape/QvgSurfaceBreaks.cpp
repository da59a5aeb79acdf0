#include "geometry/shape/QvgSurfaceBreaks.h"

#include <algorithm>
#include <vector>

#include "foundation/QvBudget.h"
#include "geometry/analytic/QvgAnalyticSurface.h"
#include "geometry/analytic/QvgBlendProeNeu.h"
#include "geometry/analytic/QvgCylindricalSurface.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSurfFromCurves.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/analytic/QvgSurfOfRevolution.h"
#include "geometry/analytic/QvgTransfoSurface.h"
#include "geometry/blends/QvgBlendXt.h"
#include "geometry/blends/QvgGenericFilletCatia.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/blends/QvgRuledSurface.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"

namespace {

// What a kind follows that has no formula for its lines: an approximation would have breaks of its
// own, and takes long.
struct Followed {
  explicit Followed(const QvgSurface& surface) {
    if (const auto* const offset = QvCast<QvgOffsetSurface>(&surface)) {
      base = offset->GetBaseSurface();
    } else if (const auto* const mapped = QvCast<QvgTransfoSurface>(&surface)) {
      base = mapped->GetBaseSurface();
    } else if (const auto* const cylindrical = QvCast<QvgCylindricalSurface>(&surface)) {
      base = cylindrical->GetBaseSurface();
    } else if (const auto* const ball = QvCast<QvgBlendXt>(&surface)) {
      path = ball->GetSpineCurve();
    } else if (const auto* const sections = QvCast<QvgGenericFilletCatia>(&surface)) {
      path = sections->GetSpineCurve();
    } else if (const auto* const circles = QvCast<QvgBlendProeNeu>(&surface)) {
      path = circles->GetCtrCurve();
      axisOfPath = 1;
    } else if (const auto* const ruled = QvCast<QvgRuledSurface>(&surface)) {
      if (!ruled->GetFirstCurve() || !ruled->GetSecondCurve()) return;
      path = ruled->GetFirstCurve();
      secondPath = ruled->GetSecondCurve();
      axisOfPath = 1;
    }
  }
  bool Exists() const { return base || path; }
  QvgInterval Range(int analyticAxis) const {
    return base ? base->GetDomain().Range(analyticAxis) : path->GetInterval();
  }
  // Adds those within a range of its own parameters, which are the surface's analytic ones, and
  // maybe some just outside.  No others: thousands of small faces may share a surface with as many
  // kinks.
  void FindBreaks(int analyticAxis, const QvgInterval& range, QvgBreaks& breaks) const {
    if (path && analyticAxis != axisOfPath) return;
    const QvgInterval whole = Range(analyticAxis);
    const double hair =
        10.0 * QvgMath::ToleranceZero(std::fabs(range.Min()) + std::fabs(range.Max()));
    const QvgInterval part(std::max(whole.Min(), range.Min() - hair),
                           std::min(whole.Max(), range.Max() + hair));
    if (!(part.Min() < part.Max())) return;
    if (base) {
      QvgFindBreaks(*base, analyticAxis, part, breaks);
      return;
    }
    for (const bool kinksOnly : {false, true}) {
      QvTArray<double> found;
      path->GetBreaks(part, kinksOnly, found);
      if (secondPath) {
        QvTArray<double> more;
        secondPath->GetBreaks(part, kinksOnly, more);
        found.Append(more);
        std::sort(found.begin(), found.end());
        found.SetSize(static_cast<int>(std::unique(found.begin(), found.end()) - found.begin()));
      }
      for (const double s : found) (kinksOnly ? breaks.kinks : breaks.all).Add(s);
    }
  }
  // The same for a range that may lie some turns away, where parameters repeat after each.
  void FindBreaksOfTurns(int analyticAxis, const QvgInterval& range, double turn,
                         QvgBreaks& breaks) const {
    const QvgInterval whole = Range(analyticAxis);
    if (range.Length() < 0.9 * turn) {
      const double nearest = std::round((whole.Mid() - range.Mid()) / turn);
      for (const double turns : {nearest - 1.0, nearest, nearest + 1.0}) {
        const double way = turns * turn;
        FindBreaks(analyticAxis, {range.Min() + way, range.Max() + way}, breaks);
      }
    } else {
      FindBreaks(analyticAxis, whole, breaks);
    }
    // Where a path comes back to its start it may have a corner, too.
    const auto mayHaveCorner = [](const QvgCurve* curve) {
      return curve && !curve->TestPeriodicity();
    };
    if (analyticAxis == axisOfPath && (mayHaveCorner(path) || mayHaveCorner(secondPath))) {
      breaks.all.Add(whole.Min());
      breaks.kinks.Add(whole.Min());
    }
  }

  const QvgSurface* base = nullptr;
  const QvgCurve* path = nullptr;  // or
  const QvgCurve* secondPath = nullptr;  // over the same range; null for most
  int axisOfPath = 0;
};

}  // namespace

// Planes and all that turns about an axis are smooth, but for the profile.
static bool stIsSmoothAlong(const QvgSurface& surface, int axis) {
  const unsigned int type = surface.GetType();
  const bool isTurned = surface.IsKindOf(kTypeGeomSurfOfRevolution);
  return QvCast<QvgPlane>(&surface) || type == kTypeGeomCylinder || type == kTypeGeomCone ||
         type == kTypeGeomSphere || type == kTypeGeomTorus ||
         (isTurned && axis == (surface.IsSwapUV() ? 1 : 0));
}

// What curves tell, each in a list of its own.
static void stAddBreaks(const QvgCurve& curve, const QvgInterval& range, QvgBreaks& breaks) {
  for (const bool kinksOnly : {false, true}) {
    QvTArray<double> found;
    curve.GetBreaks(range, kinksOnly, found);
    (kinksOnly ? breaks.kinks : breaks.all).Append(found);
  }
}

static void stFindKnots(const QvgBSplineSurface& patch, int axis, const QvgInterval& range,
                        QvgBreaks& breaks) {
  const Geom_BSplineSurface& spline = *patch.GetOccSurface();
  const TColStd_Array1OfReal& knots = axis == 0 ? spline.UKnots() : spline.VKnots();
  const TColStd_Array1OfInteger& mults =
      axis == 0 ? spline.UMultiplicities() : spline.VMultiplicities();
  const int degree = static_cast<int>(patch.GetDegree(axis == 0));
  const double *const first = &knots.First(), *const end = &knots.Last() + 1;
  for (const double* knot = std::upper_bound(first, end, range.Min());
       knot != end && *knot < range.Max(); ++knot) {
    breaks.all.Add(*knot);
    if (mults(mults.Lower() + static_cast<int>(knot - first)) >= degree) breaks.kinks.Add(*knot);
  }
}

// The spline that makes a surface by moving, if it runs by that parameter.  It knows its breaks at
// once, while to cut a line out of the surface takes long where there are many.
static const QvgCurve* stProfile(const QvgSurface& surface, int analyticAxis) {
  const auto* const wall = QvCast<QvgSurfOfExtrusion>(&surface);
  const auto* const turned = QvCast<QvgSurfOfRevolution>(&surface);
  const auto* const sum = QvCast<QvgSurfFromCurves>(&surface);
  const QvgCurve* const profile = wall && analyticAxis == 0     ? wall->GetGenCurve()
                                  : turned && analyticAxis == 1 ? turned->GetGenCurve()
                                  : sum && analyticAxis == 0    ? sum->FirstCurve()
                                  : sum                         ? sum->SecondCurve()
                                                                : nullptr;
  return QvCast<QvgBSplineCurve>(profile) ? profile : nullptr;
}

// Of u or v, in which turn they may be.
static QvgInterval stAnalyticRange(const QvgParam1d& mapping, const QvgInterval& range) {
  const double a = mapping.GetCoeffA(), b = mapping.GetCoeffB();
  const double from = a * range.Min() + b, to = a * range.Max() + b;
  return {std::min(from, to), std::max(from, to)};
}

static void stFindBreaksOfProfile(const QvgCurve& profile, const QvgParam1d& mapping,
                                  const QvgInterval& range, QvgBreaks& breaks) {
  QvgBreaks own;
  stAddBreaks(profile, stAnalyticRange(mapping, range), own);
  const double a = mapping.GetCoeffA(), b = mapping.GetCoeffB();
  for (QvTArray<double>* const found : {&own.all, &own.kinks}) {
    for (double& s : *found) s = (s - b) / a;
    if (a < 0.0) std::reverse(found->begin(), found->end());
  }
  breaks.all.Append(own.all);
  breaks.kinks.Append(own.kinks);
}

static void stFindBreaksOfFollowed(const Followed& followed, int analyticAxis,
                                   const QvgParam1d& mapping, const QvgInterval& range,
                                   QvgBreaks& breaks) {
  QvgBreaks own;
  const double a = mapping.GetCoeffA(), b = mapping.GetCoeffB();
  double period = 0.0;
  const bool repeats = !QvFailed(mapping.GetPeriod(period));
  if (repeats) {
    followed.FindBreaksOfTurns(analyticAxis, stAnalyticRange(mapping, range),
                               std::fabs(a) * period, own);
  } else {
    followed.FindBreaks(analyticAxis, stAnalyticRange(mapping, range), own);
  }
  const auto add = [&](const QvTArray<double>& found, QvTArray<double>& list) {
    std::vector<double> places;
    for (const double s : found) {
      double t = (s - b) / a;
      // What lies a hair before the range isn't moved: a whole turn ends there.
      if (repeats) t += std::ceil((range.Min() - t) / period - 1e-9) * period;
      if (range.IsPointIn(t, /*strict=*/true)) places.push_back(t);
    }
    std::sort(places.begin(), places.end());
    for (const double t : places) list.Add(t);
  };
  add(own.all, breaks.all);
  add(own.kinks, breaks.kinks);
}

void QvgFindBreaks(const QvgSurface& surface, int axis, const QvgInterval& range,
                   QvgBreaks& breaks) {
  if (!(range.Min() < range.Max())) return;
  if (const auto* const patch = QvCast<QvgBSplineSurface>(&surface)) {
    stFindKnots(*patch, axis, range, breaks);
    return;
  }
  if (stIsSmoothAlong(surface, axis)) return;
  const int analyticAxis = surface.IsSwapUV() ? 1 - axis : axis;
  const QvgParam1d* const mapping = axis == 0 ? surface.GetParam()->GetUParam(false)
                                              : surface.GetParam()->GetVParam(false);
  const QvgCurve* const profile = stProfile(surface, analyticAxis);
  if (profile && profile->IsPeriodic() == mapping->IsPeriodic()) {
    stFindBreaksOfProfile(*profile, *mapping, range, breaks);
    return;
  }
  const auto* const simple = dynamic_cast<const QvgAnalyticSurface*>(&surface);
  if (simple && simple->GetSurface() && Followed(*simple->GetSurface()).Exists()) {
    QvgFindAnalyticBreaks(*simple->GetSurface(), axis, range, breaks);
    return;
  }
  const Followed followed(surface);
  if (followed.Exists()) {
    stFindBreaksOfFollowed(followed, analyticAxis, *mapping, range, breaks);
    return;
  }
  // A formula of its own is smooth.  Its lines might be approximations, which have breaks.
  QvTArray<const QvgGeometry*> parts;
  if (QvFailed(surface.GetSubGeometry(parts)) || parts.GetSize() == 0) return;
  QvPtr<QvgCurve> line;
  if (!QvFailed(surface.CreateIso(surface.GetDomain().Range(1 - axis).Mid(), QvgMath::ZeroTolSqrt(),
                                  /*isU=*/axis == 1, QvOut(line)))) {
    stAddBreaks(*line, range, breaks);
  }
}

void QvgFindAnalyticBreaks(const QvgSurface& surface, int analyticAxis, const QvgInterval& range,
                           QvgBreaks& breaks) {
  const Followed followed(surface);
  if (!followed.Exists()) return;
  QvgBreaks all;
  followed.FindBreaks(analyticAxis, range, all);
  const auto add = [&](const QvTArray<double>& found, QvTArray<double>& list) {
    for (const double s : found) {
      if (range.IsPointIn(s, /*strict=*/true)) list.Add(s);
    }
  };
  add(all.all, breaks.all);
  add(all.kinks, breaks.kinks);
}

// Where u (`axis` 0) or v of a curve in the parameter plane passes `place`, between two t on its
// two sides.
static double stFindPassage(const QvgCurve& curve, int axis, double place, double before,
                            double after, bool grows) {
  for (int i = 0; i < 50; ++i) {
    const double middle = (before + after) / 2.0;
    QvgVector3d uv;
    if (QvFailed(curve.EvaluatePoint(middle, 0.0, /*onExtension=*/false, uv))) break;
    ((uv[axis] < place) == grows ? before : after) = middle;
  }
  return (before + after) / 2.0;
}

// Whether all its pieces are straight lines.
static bool stIsStraight(const QvgCurve& curve) {
  const auto* const spline = QvCast<QvgBSplineCurve>(&curve);
  return QvCast<QvgLine>(&curve) || (spline && spline->GetDegree() == 1);
}

void QvgFindBreaksAlong(const QvgSurface& surface, const QvgCurve& curve, const QvgInterval& range,
                        QvgBreaks& breaks, bool kinksOnly) {
  // Between two of these u and v grow or shrink all the way, or nearly so.
  const bool isStraight = stIsStraight(curve);
  const int parts = isStraight ? 1 : 8;
  QvTArray<double> ends;
  curve.GetBreaks(range, /*kinksOnly=*/false, ends);
  ends.Add(range.Max());
  std::vector<double> t{range.Min()};
  for (const double end : ends) {
    const QvgInterval piece(t.back(), end);
    for (int i = 1; i <= parts; ++i) t.push_back(piece.ParameterAt(double(i) / parts));
  }
  std::vector<QvgVector3d> uv(t.size());
  for (std::size_t i = 0; i < t.size(); ++i) {
    if (QvFailed(curve.EvaluatePoint(t[i], 0.0, /*onExtension=*/false, uv[i]))) return;
  }

  for (const int axis : {0, 1}) {
    const auto [least, most] = std::minmax_element(
        uv.begin(), uv.end(),
        [=](const QvgVector3d& a, const QvgVector3d& b) { return a[axis] < b[axis]; });
    const double from = (*least)[axis], to = (*most)[axis];
    // Files state places with single precision: a bound of the surface may seem to lie inside.  And
    // a curve that runs along one at 0 may waver about it.
    const double rounding =
        std::max(0x1p-21 * std::max(std::fabs(from), std::fabs(to)),
                 QvgMath::ToleranceZero(surface.GetDomain().Range(axis).Length()));
    QvgBreaks passed;
    QvgFindBreaks(surface, axis, {from + rounding, to - rounding}, passed);
    const auto add = [&](const QvTArray<double>& places, QvTArray<double>& out) {
      for (std::size_t i = 1; i < t.size(); ++i) {
        const double a = uv[i - 1][axis], b = uv[i][axis];
        const double* place = std::upper_bound(places.begin(), places.end(), std::min(a, b));
        for (; place != places.end() && *place <= std::max(a, b); ++place) {
          if (!isStraight && !theSearchEffort.Take(50)) return;
          out.Add(isStraight ? QvgInterval(t[i - 1], t[i]).ParameterAt((*place - a) / (b - a))
                             : stFindPassage(curve, axis, *place, t[i - 1], t[i], a < b));
        }
      }
    };
    if (!kinksOnly) add(passed.all, breaks.all);
    add(passed.kinks, breaks.kinks);
  }
  std::sort(breaks.all.begin(), breaks.all.end());
  std::sort(breaks.kinks.begin(), breaks.kinks.end());
}
