/*
 * Evaluates a fillet surface from sampled sections. Initialise turns the samples into four splines
 * over one u range: spine, two rails and the angle between them. A query at some u then goes
 * through FindSection, which combines values and derivatives of these splines into a centre, two
 * radii and a frame x, y, or marks the section as straight. AnalyticEvaluate sweeps v across that
 * section, and normals, point projection and the NURBS form build on its results. The splines and
 * the remembered section depend on m_samples, so a change of the samples has to be followed by
 * Initialise.
 */
#include "geometry/blends/QvgGenericFilletCatia.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "geometry/analytic/QvgEllipse.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/nurbs/QvgInterpolate.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgGeom.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgShapeParts.h"

using VectorSeries = QvgSeries<QvgVector3d>;
using NumberSeries = QvgSeries<double>;

// ---- Creation --------------------------------------------------------------------------------

enum_QvStatus QvgGenericFilletCatia::Create(const QvgFilletSamples& samples,
                                            QvgGenericFilletCatia*& out) {
  // The caller sees a fillet only after the last step succeeded; until then the local pointer owns
  // it and drops it on an early return.
  out = nullptr;
  QvPtr<QvgGenericFilletCatia> fillet;
  QV_RETURN_IF_FAILED(QvgGuarded([&] {
    fillet = new QvgGenericFilletCatia;
    fillet->SetSamples(samples);
  }));
  QV_RETURN_IF_FAILED(fillet->Initialise());
  QvgInterval v(samples.vRange[0], samples.vRange[1]);
  // Samples without a usable v range get 0 to 1. The u range is taken from the spine, so
  // Initialise has to run before this.
  if (!v.IsValid()) v = QvgInterval(0.0, 1.0);
  QV_RETURN_IF_FAILED(fillet->GetParam()->SetParam(
      QvgParam1d(fillet->m_spine->GetInterval(), 1.0, 0.0), QvgParam1d(v, 1.0, 0.0)));
  out = fillet.Release();
  return kStatusOk;
}

// Every third one, from `first` on.
static QvTStructArray<QvgVector3d> stOneOfThree(const QvTStructArray<QvgVector3d>& all,
                                                unsigned int first) {
  // Positions and their derivatives are interleaved per knot as first rail, second rail, spine.
  // With two knots and first = 2, this picks entries 2 and 5, the spine.
  QvTStructArray<QvgVector3d> some;
  for (unsigned int i = first; i < all.GetSize(); i += 3) some.Add(all[i]);
  return some;
}
// Lets plain numbers go through the same spline builder as points: the value sits in x, the spline
// is made with dimension 1, and MakeSection reads x back.
static QvTStructArray<QvgVector3d> stAsPoints(const QvTArray<double>& numbers) {
  QvTStructArray<QvgVector3d> points;
  for (const double number : numbers) points.Add({number, 0.0, 0.0});
  return points;
}

enum_QvStatus QvgGenericFilletCatia::Initialise() {
  const QvgFilletSamples& s = m_samples;
  const double v = s.railParameter;
  // The old curves and the remembered section go first, so that a failure below leaves no spine
  // instead of curves that no longer match the samples.
  m_spine = m_rails[0] = m_rails[1] = m_angle = nullptr;
  m_lastSection.Forget();
  // Two knots with three positions each make six, the least that spans an interval. The rail
  // parameter is a divisor in the evaluation, so zero, infinity and NaN are refused.
  if (s.positions.GetSize() < 6 || s.knots.GetSize() < 2 || v == 0.0 || !std::isfinite(v)) {
    return QvReported(kStatusInvalidInput);
  }
  const QvgInterval range(s.knots[0], s.knots[static_cast<int>(s.knots.GetSize()) - 1]);
  // The splines are collected locally and stored together at the end. A spine that is not null
  // therefore implies both rails and the angle, and the other methods test the spine alone.
  QvPtr<QvgBSplineCurve> curves[3], angle;
  for (unsigned int i = 0; i < 3; ++i) {
    QV_RETURN_IF_FAILED(MakeCv5QuinticSpline(
        3, s.knots, s.multiplicities, stOneOfThree(s.positions, i), stOneOfThree(s.tangents, i),
        stOneOfThree(s.secondDerivatives, i), range, QvOut(curves[i])));
  }
  // The angle is interpolated over the same knots and multiplicities as the curves, so it stays in
  // step with them at each u.
  QV_RETURN_IF_FAILED(MakeCv5QuinticSpline(
      1, s.knots, s.multiplicities, stAsPoints(s.angles), stAsPoints(s.angleDerivatives),
      stAsPoints(s.angleSecondDerivatives), range, QvOut(angle)));
  m_rails[0] = curves[0];
  m_rails[1] = curves[1];
  m_spine = curves[2];
  m_angle = angle;
  return kStatusOk;
}

const QvgBSplineCurve* QvgGenericFilletCatia::GetSpineCurve() const { return m_spine; }
const QvgBSplineCurve* QvgGenericFilletCatia::GetRail(int i) const { return m_rails[i]; }
const QvgBSplineCurve* QvgGenericFilletCatia::GetRail2AngleV() const { return m_angle; }

// Hands out copies which the caller owns. Without a spine it succeeds with three null pointers; if
// one copy fails, none is handed out.
enum_QvStatus QvgGenericFilletCatia::GetData(QvgCurve*& spine, QvgCurve*& rail0,
                                             QvgCurve*& rail1) const {
  spine = rail0 = rail1 = nullptr;
  if (!m_spine) return kStatusOk;
  QvPtr<QvgCurve> copies[3];
  QV_RETURN_IF_FAILED(m_spine->Copy(QvOut(copies[0])));
  QV_RETURN_IF_FAILED(m_rails[0]->Copy(QvOut(copies[1])));
  QV_RETURN_IF_FAILED(m_rails[1]->Copy(QvOut(copies[2])));
  spine = copies[0].Release();
  rail0 = copies[1].Release();
  rail1 = copies[2].Release();
  return kStatusOk;
}

// ---- One section -----------------------------------------------------------------------------

enum_QvStatus QvgGenericFilletCatia::FindSection(double u, int order, double tol, bool onExtension,
                                                 Section& section) const {
  // The key holds all arguments on which a section depends, but not the curves themselves. Code
  // that replaces a curve must therefore call Forget, as Initialise does.
  return m_lastSection.Find({u, order, tol, onExtension}, section, [&] {
    return MakeSection(u, order, tol, onExtension, section);
  });
}

// Works with series in u, that is, values together with their derivatives up to the given order.
// Differences, products, roots and unit vectors of series carry the derivatives along, so the
// frame needs no separate derivation.
enum_QvStatus QvgGenericFilletCatia::MakeSection(double u, int order, double tol, bool onExtension,
                                                 Section& section) const {
  constexpr double kSamePlace = 1e-5;
  constexpr double kAlmostOpposite = 1e-4;  // there the rails hardly tell a plane
  if (!m_spine) return QvReported(kStatusNullPointer);
  const auto evaluate = [&](const QvgBSplineCurve& curve, VectorSeries& out) {
    QvgVector3d d[VectorSeries::kOrder + 1];
    QV_RETURN_IF_FAILED(curve.Evaluate(u, order, tol, onExtension, d));
    out = VectorSeries(d, order);
    return kStatusOk;
  };
  VectorSeries angle;
  QV_RETURN_IF_FAILED(evaluate(*m_spine, section.centre));
  QV_RETURN_IF_FAILED(evaluate(*m_rails[0], section.rails[0]));
  QV_RETURN_IF_FAILED(evaluate(*m_rails[1], section.rails[1]));
  QV_RETURN_IF_FAILED(evaluate(*m_angle, angle));
  section.angle = NumberSeries::Each([&](int k) { return angle.c[k].x; });

  const VectorSeries way0 = section.rails[0] - section.centre;
  const VectorSeries way1 = section.rails[1] - section.centre;
  // Straight is the preset, and each early successful return below keeps it. Users must test
  // isStraight before they rely on x and y.
  section.isStraight = true;
  // With a rail on the spine, or both rails in one place, there is no direction to normalise or no
  // plane to turn in.
  if (way0.c[0].lengthSqr() < QvgMath::ZeroTolSq() ||
      way1.c[0].lengthSqr() < QvgMath::ZeroTolSq() ||
      way0.c[0].Distance(way1.c[0]) < kSamePlace) {
    return kStatusOk;
  }
  section.radii[0] = QvgPower(QvgDot(way0, way0), 0.5);
  section.radii[1] = QvgPower(QvgDot(way1, way1), 0.5);
  section.x = QvgUnit(way0);
  const VectorSeries toSecond = QvgUnit(way1);
  // Taking away the part along x leaves the piece of the second direction square to it. Its length
  // is the sine of the angle between the two directions, without sign.
  const VectorSeries upright = toSecond - QvgDot(toSecond, section.x) * section.x;
  // For an angle of three quarters of a turn the sine is -1, so y is turned against the second
  // rail, and cosine times x plus sine times y still ends on that rail.
  const double sine = upright.c[0].length();
  // Beyond half a turn the second rail lies on the other side of X.
  const double side = std::sin(section.angle.c[0]) < 0.0 ? -1.0 : 1.0;
  // The rails give the plane unless they are nearly opposite. A sine of 5e-5 with a positive dot
  // product still counts here, while with a negative one the spine has to decide. Rails in the
  // same direction within ZeroTol stay straight.
  if (sine > kAlmostOpposite || toSecond.c[0].dot(section.x.c[0]) > 0.0) {
    if (sine < QvgMath::ZeroTol()) return kStatusOk;
    section.y = QvgUnit(upright) * side;
    section.isStraight = false;
    return kStatusOk;
  }
  // The remainder is passed on with its side already applied, so that it can be compared with a y
  // of either sign.
  return FindDirectionOfOppositeRails(u, order, tol, onExtension, side * upright.c[0], section);
}

// The section of a full round stands across the spine.  As long as `towards`, the little by which
// the rails are not opposite, is more than rounding, it tells the side.
enum_QvStatus QvgGenericFilletCatia::FindDirectionOfOppositeRails(double u, int order, double tol,
                                                                  bool onExtension,
                                                                  const QvgVector3d& towards,
                                                                  Section& section) const {
  constexpr double kRounding = 1e-7;
  // One entry more than elsewhere, because the tangent needs the same number of derivatives as the
  // rails and thus one order more of the spine.
  QvgVector3d d[VectorSeries::kOrder + 2];
  QV_RETURN_IF_FAILED(m_spine->Evaluate(u, order + 1, tol, onExtension, d));
  // Starting at the second entry makes the first derivative the value of the series, the second
  // its first derivative, and so on.
  const VectorSeries tangent(d + 1, order);
  const VectorSeries across = tangent - QvgDot(tangent, section.x) * section.x;
  // A spine that stands still or runs along x gives no plane, and the section stays straight. The
  // negated comparison sends NaN the same way.
  if (!(across.c[0].length() > QvgMath::ZeroTol())) return kStatusOk;
  // Both factors have unit length and are square to each other, so the product is a unit vector
  // without another normalisation.
  section.y = QvgCross(QvgUnit(across), section.x);
  // Up to 1e-7 the direction of the remainder is noise, which could flip the section between
  // neighbouring u. There the orientation from the samples decides, and only a negative one
  // reverses y.
  const double side =
      towards.length() > kRounding ? towards.dot(section.y.c[0]) : m_samples.orientation;
  if (side < 0.0) section.y = section.y * -1.0;
  section.isStraight = false;
  return kStatusOk;
}

// ---- Points ----------------------------------------------------------------------------------

enum_QvStatus QvgGenericFilletCatia::AnalyticEvaluatePoint(const QvgVector2d& auv, double tol,
                                                           bool onExtension,
                                                           QvgVector3d& point) const {
  return AnalyticEvaluate(auv, 0, 0, true, true, /*third=*/false, tol, onExtension, &point);
}

// Writes the derivatives up to uOrder and vOrder into out, which must have room for Count(uOrder,
// vOrder) vectors. The direction turns evenly with v while the radius changes linearly from one
// rail to the other.
enum_QvStatus QvgGenericFilletCatia::AnalyticEvaluate(const QvgVector2d& auv, int uOrder,
                                                      int vOrder, bool, bool, bool, double tol,
                                                      bool onExtension, QvgVector3d* out) const {
  if (uOrder > VectorSeries::kOrder || vOrder > 3) return kStatusInvalidInput;
  Section section;
  QV_RETURN_IF_FAILED(FindSection(auv.x, uOrder, tol, onExtension, section));
  // Clearing first matters for straight sections, which write nothing beyond the first derivative
  // by v because the higher ones are zero.
  std::fill_n(out, QvgDerivatives::Count(uOrder, vOrder), QvgVector3d());
  const auto write = [&](int j, const VectorSeries& derivative) {
    for (int i = 0; i <= uOrder; ++i) {
      out[QvgDerivatives::Index(i, j, vOrder)] = derivative.Derivative(i);
    }
  };
  // The part is 0 on the first rail and 1 on the second: with a rail parameter of 2, v = 0.5 gives
  // 0.25. Values outside that range continue the same law.
  const double perV = 1.0 / m_samples.railParameter, part = auv.y * perV;
  if (section.isStraight) {
    const VectorSeries across = section.rails[1] - section.rails[0];
    write(0, section.rails[0] + across * part);
    if (vOrder >= 1) write(1, across * perV);
    return kStatusOk;
  }

  NumberSeries cosine, sine;
  QvgCosSin(section.angle * part, cosine, sine);
  // The direction from the centre; each derivative by the angle turns it by a quarter.
  const VectorSeries away[2] = {cosine * section.x + sine * section.y,
                                cosine * section.y - sine * section.x};
  // Four quarters make a full turn: 0 gives the direction, 1 the tangent, 2 the reversed direction
  // and 3 the reversed tangent.
  const auto turned = [&](int quarters) {
    return away[quarters % 2] * (quarters % 4 < 2 ? 1.0 : -1.0);
  };
  const NumberSeries growth = (section.radii[1] - section.radii[0]) * perV;
  const NumberSeries radius = section.radii[0] + growth * auv.y, speed = section.angle * perV;
  write(0, section.centre + radius * turned(0));
  // r is linear in v, so that a product with it has two terms.
  NumberSeries power;  // speed^(j - 1)
  power.c[0] = 1.0;
  for (int j = 1; j <= vOrder; ++j) {
    // For j = 2 this is speed * (speed * radius * turned(2) + 2 * growth * turned(1)). Keeping
    // speed^(j - 1) as a running product avoids a division by the speed, which may be zero. The
    // centre does not depend on v and adds no term.
    write(j, power * (speed * (radius * turned(j)) + growth * turned(j - 1) * j));
    power = power * speed;
  }
  return kStatusOk;
}

enum_QvStatus QvgGenericFilletCatia::AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide,
                                                            bool vSide, double tol,
                                                            bool onExtension,
                                                            QvgVector3d& normal) const {
  QvgVector3d d[QvgDerivatives::Count(1, 1)];
  QV_RETURN_IF_FAILED(
      AnalyticEvaluate(auv, 1, 1, uSide, vSide, /*third=*/false, tol, onExtension, d));
  QvgVector3d u = d[QvgDerivatives::Index(1, 0, 1)], v = d[QvgDerivatives::Index(0, 1, 1)];
  // A tangent vanishes where the section shrinks to a point or the surface stands still along u,
  // so the normal has to come from the surroundings.
  if (QvFailed(u.normalize()) || QvFailed(v.normalize())) {
    return NormalWhereRailsMeet(auv, tol, onExtension, normal);
  }
  normal = u * v;
  return QvReported(normal.normalize());
}

// Tries three sources in turn: the direction from the spine with its sign taken from a
// neighbouring section, then the movement of the section's two ends, and last the bend of the
// spine.
enum_QvStatus QvgGenericFilletCatia::NormalWhereRailsMeet(const QvgVector2d& auv, double tol,
                                                          bool onExtension,
                                                          QvgVector3d& normal) const {
  QvgVector3d point, centre;
  QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(auv, tol, onExtension, point));
  QV_RETURN_IF_FAILED(m_spine->EvaluatePoint(auv.x, tol, onExtension, centre));
  // This fails to normalise when the point lies on the spine itself; isAway keeps that for the
  // loop.
  normal = point - centre;
  const bool isAway = !QvFailed(normal.normalize());
  // A little farther on the section has a width again, and tells which way the normal points.
  // Where the fillet runs out in its spine, it is the normal there.
  const QvgInterval range = m_spine->GetInterval();
  // Steps of 1e-5, 1e-4 and so on up to a tenth of the length: the nearest section that has a
  // normal is the best witness, and farther ones are asked only if it is degenerate too.
  for (double part = 1e-5; part < 0.5; part *= 10.0) {
    const double step = part * range.Length();
    // Steps back if that stays inside the range and forward otherwise, so that the start of the
    // fillet has a neighbour as well.
    const double u = auv.x - step > range.Min() ? auv.x - step : auv.x + step;
    if (!(u < range.Max())) continue;
    QvgVector3d d[QvgDerivatives::Count(1, 1)];
    QV_RETURN_IF_FAILED(AnalyticEvaluate({u, auv.y}, 1, 1, true, true, /*third=*/false, tol,
                                         onExtension, d));
    QvgVector3d v = d[QvgDerivatives::Index(0, 1, 1)];
    if (QvFailed(v.normalize())) continue;
    QvgVector3d beside = d[QvgDerivatives::Index(1, 0, 1)] * v;
    if (QvFailed(beside.normalize())) continue;
    if (!isAway) {
      normal = beside;
    } else if (beside.dot(normal) < 0.0) {
      // The direction from the spine is kept and only its sign adapted, so the normal does not
      // jump against its neighbours.
      normal = -normal;
    }
    return kStatusOk;
  }
  // A section without size: its two ends still move, or the spine bends.
  const QvgInterval v = AnalyticGetMaxUVDomain().Range(1);
  QvgVector3d ways[2], unused[2];
  for (const bool isMax : {false, true}) {
    QvgVector3d d[QvgDerivatives::Count(1, 0)];
    QV_RETURN_IF_FAILED(AnalyticEvaluate({auv.x, isMax ? v.Max() : v.Min()}, 1, 0, true, true,
                                         /*third=*/false, tol, onExtension, d));
    ways[isMax] = d[QvgDerivatives::Index(1, 0, 0)];
    QV_RETURN_IF_FAILED(ways[isMax].normalize());
  }
  normal = ways[0] * ways[1];
  if (!QvFailed(normal.normalize())) return kStatusOk;
  // Ends that move in parallel span no plane, so the normal of the spine's bend is taken. Point
  // and centre merely receive results here that are not used afterwards.
  double curvature = 0.0;
  QV_RETURN_IF_FAILED(QvgGeomEvalCurve_FrenetAndCurvature(*m_spine, auv.x, tol, onExtension, point,
                                                          centre, normal, unused[0], curvature));
  return QvReported(normal.normalize());
}

// ---- The nearest points ----------------------------------------------------------------------

// The section at a foot on the spine passes the point at the angle at which that lies there.
enum_QvStatus QvgGenericFilletCatia::StartNear(double u, const QvgVector3d& apoint, double tol,
                                               QvTStructArray<QvgVector2d>& starts) const {
  Section section;
  QV_RETURN_IF_FAILED(FindSection(u, /*order=*/0, tol, /*onExtension=*/true, section));
  const double angle = section.angle.c[0], rail = m_samples.railParameter;
  // Without an angle there is nothing to turn back into v, so both rails become starts.
  if (section.isStraight || QvgMath::IsZero(angle)) {
    starts.Add({u, 0.0});
    starts.Add({u, rail});
    return kStatusOk;
  }
  const QvgVector3d way = apoint - section.centre.c[0];
  // At most half a turn from the middle of the section.
  const double fromMiddle =
      std::remainder(std::atan2(way.dot(section.y.c[0]), way.dot(section.x.c[0])) - angle / 2.0,
                     QvgMath::Pi2());
  // Example: an angle of three quarters of a turn and a point in the direction of the second rail.
  // The arc tangent gives -90 degrees, less 135 is -225, which the remainder makes +135; 135 / 270
  // + 0.5 = 1, hence v = rail. Without the remainder it would be far outside.
  starts.Add({u, (0.5 + fromMiddle / angle) * rail});
  return kStatusOk;
}

// Seen from near the spine all of a section is almost equally far, and may have several feet.
static QvTStructArray<QvgProjPtOnSurf> stAllAcross(const QvTStructArray<QvgProjPtOnCrv>& feet,
                                                   double rail) {
  QvTStructArray<QvgProjPtOnSurf> starts;
  for (const QvgProjPtOnCrv& foot : feet) {
    for (const double part : {0.0, 0.5, 1.0}) {
      QvgProjPtOnSurf start;
      start.uv.set(foot.parameter, part * rail);
      starts.Add(start);
    }
  }
  return starts;
}

// Finds feet in two stages: spine parameters near the point give starts, and a local iteration
// refines each of them. With nearestOnly a second round starts from more places if the first gave
// no true foot.
enum_QvStatus QvgGenericFilletCatia::AnalyticPointSolve(
    const QvgDomain& adomain, bool nearestOnly, const QvgVector3d& apoint, double halfTol,
    double tol, bool onExtension, QvTStructArray<QvgVector2d>& solutions, const double* expected,
    const double* maxDistance) const {
  solutions.ReSet();
  if (!m_spine) return QvReported(kStatusNullPointer);
  QvTStructArray<QvgProjPtOnCrv> feet;
  const QvgInterval whole = m_spine->GetInterval();
  QV_RETURN_IF_FAILED(m_spine->ProjectPoint(whole, apoint, /*closestOnly=*/false, nullptr,
                                            halfTol / 100.0, /*onExtension=*/false, feet));
  QvTArray<double> near;
  double nearest = DBL_MAX;
  for (const QvgProjPtOnCrv& foot : feet) {
    near.Add(foot.parameter);
    nearest = std::min(nearest, foot.distance);
  }
  // Beside an end of the fillet the spine has no foot, or a far one alone: then its end is a start.
  for (const double end : {whole.Min(), whole.Max()}) {
    QvgVector3d point;
    QV_RETURN_IF_FAILED(m_spine->EvaluatePoint(end, halfTol, /*onExtension=*/false, point));
    // An end joins only if it is nearer than the feet found so far; without feet the distance is
    // DBL_MAX and both ends join.
    if (apoint.Distance(point) < nearest) near.Add(end);
  }
  QvTStructArray<QvgVector2d> starts;
  for (const double u : near) QV_RETURN_IF_FAILED(StartNear(u, apoint, halfTol, starts));

  // The expected and the greatest distance are converted to canonical length, in which the points
  // are measured; tol is used as it is.
  const double toCanonical = GetTransform().GetCanonicalLengthFactor();
  const double limit = maxDistance ? *maxDistance * toCanonical : tol;
  for (const QvgVector2d& start : starts) {
    bool found = false;
    QvgVector2d foot;
    // One that fails costs its start alone.
    if (QvFailed(AnalyticLocalPointSolve(apoint, start, adomain, halfTol, tol,
                                         nearestOnly || onExtension, found, foot,
                                         /*seamCrossing=*/true))) {
      found = false;
    }
    if (!found && !nearestOnly) continue;
    // For the nearest point a start is better than no answer, so it stands in for a failed
    // iteration. A search for all feet drops it instead.
    if (!found) foot = start;
    if (nearestOnly && !onExtension) foot = adomain.ClosestPoint(foot);
    solutions.Add(foot);
    if (!expected) continue;
    QvgVector3d point;
    QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(foot, halfTol, onExtension, point));
    // The sign of the expected distance is ignored. The first foot that matches within the limit
    // replaces those collected before and ends the search.
    const double miss = point.Distance(apoint) - std::fabs(*expected) * toCanonical;
    if (!(std::fabs(miss) <= limit)) continue;
    solutions.ReSet();
    solutions.Add(foot);
    return kStatusOk;
  }
  if (!nearestOnly || QvgIsFootAt(*this, apoint, tol, solutions)) return kStatusOk;
  return QvgSolveFromStarts(*this, stAllAcross(feet, m_samples.railParameter), adomain, nearestOnly,
                            apoint, halfTol, tol, onExtension, solutions);
}

// ---- Extent ----------------------------------------------------------------------------------

// Both rails' control points stand beside those of the spine, and no rail lies farther away than
// they.
enum_QvStatus QvgGenericFilletCatia::AnalyticBoundingBox(const QvgDomain& adomain,
                                                         QvgOrientedBox& box) const {
  if (!m_spine) return QvReported(kStatusNullPointer);
  QvgBoundingBox ofSpine;
  // Rails and spine share knots and multiplicities, so their difference is a spline whose control
  // points are the differences of theirs. It stays within the largest of these, which makes the
  // spine's box plus a margin enough.
  QV_RETURN_IF_FAILED(m_spine->GetAABox(adomain.Range(0), ofSpine));
  QvTStructArray<QvgVector3d> centres;
  QV_RETURN_IF_FAILED(m_spine->GetCtrlPt(centres));
  double distances[2] = {0.0, 0.0};
  for (int rail = 0; rail < 2; ++rail) {
    QvTStructArray<QvgVector3d> poles;
    QV_RETURN_IF_FAILED(m_rails[rail]->GetCtrlPt(poles));
    if (poles.GetSize() != centres.GetSize()) return QvReported(kStatusSevere);
    for (unsigned int i = 0; i < poles.GetSize(); ++i) {
      distances[rail] = std::max(distances[rail], poles[i].Distance(centres[i]));
    }
  }
  double farthest = 0.0;
  // The bound is convex in v, so its maximum over the domain lies at an end. With distances 2 and
  // 3 and v at 1.5 times the rail parameter it is 0.5 * 2 + 1.5 * 3 = 5.5, more than on either
  // rail.
  for (const double v : {adomain.Min().y, adomain.Max().y, 0.0, m_samples.railParameter}) {
    const double part = v / m_samples.railParameter;
    farthest = std::max(farthest, std::fabs(1.0 - part) * distances[0] +
                                      std::fabs(part) * distances[1]);
  }
  ofSpine.Enlarge(farthest);
  box.Destroy();
  return box.SetIntervals(ofSpine.Range(0), ofSpine.Range(1), ofSpine.Range(2));
}

// ---- New geometry ----------------------------------------------------------------------------

enum_QvStatus QvgGenericFilletCatia::CreateAnalyticIsoParametricCurve(bool isAnalyticU,
                                                                      double value, double tol,
                                                                      QvgCurve*& out) const {
  if (!m_spine) return QvReported(kStatusNullPointer);
  const double rail = m_samples.railParameter;
  if (!isAnalyticU) {
    // At fixed v the rails are the curves at hand, and the comparison is exact: a v slightly
    // beside a rail is refused.
    if (value == 0.0 || value == rail) return m_rails[value == 0.0 ? 0 : 1]->Copy(out);
    return kStatusUndefinedFunction;
  }
  Section section;
  QV_RETURN_IF_FAILED(FindSection(value, /*order=*/0, tol, /*onExtension=*/true, section));
  const double radius = section.radii[0].c[0], angle = section.angle.c[0];
  // v runs with a line from one rail to the other, and with the angle on a circle.
  if (section.isStraight || angle == 0.0 || std::fabs(section.radii[1].c[0] - radius) > tol) {
    return kStatusUndefinedFunction;
  }
  const QvgVector3d& x = section.x.c[0];
  // The parameter of the arc grows with v. Where the angle falls as v rises, a reversed y makes
  // the arc run the other way.
  const QvgVector3d y = section.y.c[0] * (angle * rail < 0.0 ? -1.0 : 1.0);
  const QvPtr<QvgEllipse> arc = new QvgEllipse(section.centre.c[0], x, y, {0.0, QvgMath::Pi2()},
                                               radius, radius, /*dim=*/3);
  // Scales the full circle so that its parameter equals v. With a quarter turn and rail = 1 it
  // runs from 0 to 4, and v = 1 lies a quarter of the way round. It is not cut at the rails.
  QV_RETURN_IF_FAILED(arc->Reparametrize({0.0, QvgMath::Pi2() * std::fabs(rail / angle)}));
  return arc->Copy(out);
}

// How far the spline lies away between the places where it was made from.
static enum_QvStatus stMeasureBetween(const QvgSurface& surface, const QvgBSplineSurface& spline,
                                      const QvTArray<double>& uKnots, const QvgDomain& domain,
                                      double& deviation) {
  constexpr int kAcross = 30;  // six places leave most a third of the way behind the first
  deviation = 0.0;
  // Visits knots and the middles between them in turn: even i gives a knot, odd i a middle, so
  // three knots make five places. Places outside the domain are skipped by the loop condition
  // below.
  for (unsigned int i = 0; i < 2 * uKnots.GetSize() - 1; ++i) {
    const double u = 0.5 * (uKnots[i / 2] + uKnots[(i + 1) / 2]);
    for (int j = 0; j <= kAcross && domain.Range(0).IsPointIn(u, /*strict=*/false); ++j) {
      const QvgVector2d uv(u, domain.Range(1).ParameterAt(static_cast<double>(j) / kAcross));
      QvgVector3d expected, point;
      QV_RETURN_IF_FAILED(surface.AnalyticEvaluatePoint(uv, QvgMath::TolEvalPt(),
                                                        /*onExtension=*/true, expected));
      QV_RETURN_IF_FAILED(spline.EvaluatePoint(uv, point));
      deviation = std::max(deviation, expected.Distance(point));
    }
  }
  return kStatusOk;
}

enum_QvStatus QvgGenericFilletCatia::MakeAnalyticNurb(const QvgDomain& adomain,
                                                      const QvgApproxParameters& params,
                                                      QvgBSplineSurface*& out,
                                                      double& deviation) const {
  deviation = 0.0;
  if (!m_spine) return QvReported(kStatusNullPointer);
  const QvgInterval u = adomain.Range(0), v = adomain.Range(1);
  if (!m_spine->GetInterval().IncludesTol(u, /*strict=*/false)) return kStatusUndefinedFunction;
  QvTArray<double> knots;
  const QvTArray<double>& all = m_samples.knots;
  // Keeps the knots inside the range and the nearest one beyond each end. From 0, 1, 2, 3 and a
  // range of 1.5 to 2.5 remain 1, 2 and 3, so the kept knots enclose the range.
  for (unsigned int i = 0; i < all.GetSize(); ++i) {
    const bool isBelow = i + 1 < all.GetSize() && all[i + 1] < u.Min();
    const bool isAbove = i > 0 && all[i - 1] > u.Max();
    if (!isBelow && !isAbove) knots.Add(all[i]);
  }

  QvTStructArray<QvgVector3d> data;
  for (unsigned int i = 0; i < knots.GetSize(); ++i) {
    QvgVector3d across[3][6];  // by the order of the derivative
    // Six places at equal distances in v, as many as a quintic needs, each with position and first
    // and second derivative by u.
    for (int j = 0; j < 6; ++j) {
      QvgVector3d d[QvgDerivatives::Count(2, 0)];
      QV_RETURN_IF_FAILED(AnalyticEvaluate({knots[i], v.ParameterAt(j / 5.0)}, 2, 0, false, false,
                                           /*third=*/false, 1e-8, /*onExtension=*/false, d));
      for (int order = 0; order < 3; ++order) {
        across[order][j] = d[QvgDerivatives::Index(order, 0, 0)];
      }
    }
    const bool isLast = i + 1 == knots.GetSize();
    for (int row = 0; row < 3; ++row) {
      // Each knot gives three rows of six: position, first and second derivative. The last knot
      // has them in reverse, so the positions form the outermost row at both ends of the data.
      for (const QvgVector3d& vector : across[isLast ? 2 - row : row]) data.Add(vector);
    }
  }
  QvPtr<QvgBSplineSurface> spline;
  QV_RETURN_IF_FAILED(
      MakeQuinticSplineSurfaceFromFilletCatia(data, knots, adomain, QvOut(spline)));
  QV_RETURN_IF_FAILED(stMeasureBetween(*this, *spline, knots, adomain, deviation));
  // The deviation is set even when the spline is refused, so the caller can see by how much it
  // missed. A tolerance of zero or less accepts any deviation.
  if (params.Tolerance > 0.0 && deviation > params.Tolerance) return kStatusUndefinedFunction;
  out = spline.Release();
  return kStatusOk;
}

// ---- Changes ---------------------------------------------------------------------------------

enum_QvStatus QvgGenericFilletCatia::AnalyticScaleCanonique(double factor) {
  QvgFilletSamples samples = m_samples;
  // Derivatives by u grow by the same factor as the positions because the knots stay as they are.
  // Angles and the rail parameter are no lengths and remain unchanged.
  for (auto* vectors : {&samples.positions, &samples.tangents, &samples.secondDerivatives}) {
    for (QvgVector3d& vector : *vectors) vector *= factor;
  }
  SetSamples(samples);
  // The curves still have the old size until they are made anew, and a section remembered from
  // before is forgotten in the same step.
  return Initialise();
}
