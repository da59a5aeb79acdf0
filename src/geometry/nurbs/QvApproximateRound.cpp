/*
 * Makes splines of round and swept shapes by building poles and knots directly. An arc is cut from
 * a fixed table of poles for the unit circle, which is scaled, turned to its start angle and
 * trimmed. A surface of revolution puts each pole of the profile through that same path, brings
 * the arcs to common knots where they may differ, and lays them side by side as rows of poles. The
 * surface of a profile moved along a path needs no arcs: its poles are sums of the poles of both
 * curves. Weights enter a surface through its input curves, never through the arc table.
 */
#include <cmath>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgApproximate.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/nurbs/QvgKnots.h"
#include "geometry/shape/QvgGeom.h"

namespace {

// Two arcs of degree 9 that follow the unit circle to a ten-millionth of its radius: poles 0 to 9
// are its upper half, poles 9 to 18 the lower one.
constexpr double kUnitCircle[19][2] = {
    {1.0, 0.0},
    {1.0, 0.3490648159730197},
    {0.8629228745051385, 0.6981381038932388},
    {0.5887629551178142, 0.9856532687536325},
    {0.20975772365424344, 1.1502424279868155},
    {-0.2097577236542431, 1.1502424279868155},
    {-0.5887629551178138, 0.9856532687536326},
    {-0.862922874505138, 0.6981381038932389},
    {-1.0, 0.3490648159730198},
    {-1.0, 0.0},
    {-1.0, -0.3490648159730196},
    {-0.8629228745051385, -0.6981381038932387},
    {-0.5887629551178143, -0.9856532687536324},
    {-0.2097577236542436, -1.1502424279868155},
    {0.20975772365424294, -1.1502424279868158},
    {0.5887629551178137, -0.9856532687536328},
    {0.8629228745051382, -0.6981381038932393},
    {1.0, -0.34906481597302025},
    {1.0, 0.0},
};
// Grows with the radius: an arc of radius 2 is reported as 2e-7 off.
constexpr double kCircleDeviation = 1e-7;

double stToRadians(double degrees) { return degrees * QvgMath::Pi() / 180.0; }

// An arc without sweep still needs an interval that is not empty, so the point is stretched over
// 1e-12 degrees from its angle. No deviation is set here, and the caller's value stays.
enum_QvStatus stMakePoint(double radius, double angle, QvgBSplineCurve*& curve) {
  const QvgVector3d point(radius * std::cos(stToRadians(angle)),
                          radius * std::sin(stToRadians(angle)), 0.0);
  QvPtr<QvgBSplineCurve> arc;
  QV_RETURN_IF_FAILED(QvgBSplineCurve::CreateDegenerate(point, 3, QvOut(arc)));
  QV_RETURN_IF_FAILED(arc->Reparametrize({angle, angle + 1e-12}));
  curve = arc.Release();
  return kStatusOk;
}

// An end within this of 180 degrees is moved there, which saves the second half.
double stSnapAngle(double radius, double tolerance) {
  // The same distance is a smaller angle on a larger circle, so the limit falls with the radius.
  // At radius zero that would divide by zero, and a fixed angle serves.
  return radius > QvgMath::ZeroTol() ? tolerance * 360.0 / (QvgMath::Pi() * radius) : 1e-7;
}

// Lays one or two whole half circles from the start angle on, then trims them to the sweep. Both
// angles are copies, which the snapping below may change before knots and poles are made from
// them.
enum_QvStatus stApproximateArc(double radius, double start, double end, double tolerance,
                               double& deviation, QvgBSplineCurve*& curve) {
  if (start == end) return stMakePoint(radius, start, curve);
  const auto countHalves = [&] { return std::fabs(end - start) <= 180.0 ? 1 : 2; };
  deviation = 0.0;
  if (countHalves() == 2) {
    // Only a sweep beyond 180 degrees gets here, and at most one angle is moved, the end being
    // tried first. From 0 to 180.001 with radius 1 and tolerance 0.001 the limit is about 0.115
    // degrees, so the end becomes 180 and one half is enough.
    for (double* angle : {&end, &start}) {
      const double off = std::fabs(*angle - 180.0);
      if (!(off < stSnapAngle(radius, tolerance))) continue;
      *angle = 180.0;
      deviation = radius * stToRadians(off);
      break;
    }
  }

  // Counted again, because snapping may have brought the sweep down to 180 degrees.
  const int halves = countHalves();
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  // Two halves share pole 9, which makes 19 poles rather than 20.
  for (int i = 0; i <= 9 * halves; ++i) {
    poles.Add({radius * kUnitCircle[i][0], radius * kUnitCircle[i][1], 0.0});
  }
  const double sense = end >= start ? 1.0 : -1.0;
  for (int i = 0; i <= halves; ++i) {
    // From 0 to 270 the knots are 0, 180 and 360 with multiplicities 10, 9 and 10. Their sum of
    // 29, less degree 9 and one, fits the 19 poles.
    knots.Add(start + 180.0 * sense * i);
    mults.Add(i == 0 || i == halves ? 10u : 9u);
  }
  QvPtr<QvgBSplineCurve> arc;
  QV_RETURN_IF_FAILED(
      QvgBSplineCurve::Create(poles, nullptr, knots, mults, 9, 3, nullptr, QvOut(arc)));
  // The table begins on the x axis, at angle 0, whatever the first knot says. The turn brings the
  // point at parameter `start` to that angle.
  if (start != 0.0) {
    QvgAxis2Placement turn;
    QV_RETURN_IF_FAILED(turn.Rotate({0, 0, 0}, {0, 0, 1}, stToRadians(start)));
    QV_RETURN_IF_FAILED(arc->Transform(turn, nullptr));
  }
  // The halves usually reach too far: from 30 to 330 they end at 390, and the last 60 degrees are
  // cut off.
  QV_RETURN_IF_FAILED(arc->Trim({std::fmin(start, end), std::fmax(start, end)}));
  // Added to what snapping has already cost, not put in its place.
  deviation += kCircleDeviation * radius;
  curve = arc.Release();
  return kStatusOk;
}

// The arc that a pole of the profile draws, in its place.
enum_QvStatus stTurnPole(const QvgVector3d& pole, const QvgVector3d& axisPoint,
                         const QvgVector3d& axisDirection, double angle,
                         const QvgApproxParameters& settings, double& deviation,
                         QvPtr<QvgBSplineCurve>& arc) {
  double t = 0.0;
  QV_RETURN_IF_FAILED(QvgGeomClosestPoint_LinePoint(axisPoint, axisDirection, pole, t));
  const QvgVector3d foot = axisPoint + t * axisDirection;
  double radius = pole.Distance(foot);
  // A pole on the axis has no direction in which its arc could begin. Its radius is made exactly
  // zero, so that the test below picks a mere shift and `pole - foot` never serves as an axis.
  if (radius < QvgMath::ZeroTol()) radius = 0.0;
  double ofArc = 0.0;
  QV_RETURN_IF_FAILED(QvApproximateCircle(radius, 0.0, angle, settings, ofArc, QvOut(arc)));
  // The caller's value only ever rises, so over a whole profile the worst arc counts.
  deviation = std::fmax(deviation, ofArc);
  QvgAxis2Placement place;
  if (radius == 0.0) {
    QV_RETURN_IF_FAILED(place.Translate(foot));
  } else {
    QV_RETURN_IF_FAILED(place.Init(foot, pole - foot, axisDirection, /*fromZ=*/true));
  }
  return arc->Transform(place, nullptr);
}

}  // namespace

enum_QvStatus QvApproximateCircle(double radius, double startAngle, double endAngle,
                                  const QvgApproxParameters& settings, double& deviation,
                                  QvgBSplineCurve*& curve) {
  if (!settings.NonRational && !(settings.PiecewiseBezier && settings.Degree == 9)) {
    return kStatusSevere;
  }
  // The arcs have degree 9 whatever was asked for: NonRational with Degree 3 passes and still
  // yields degree 9, while a MaxDegree of 8 rules them out.
  if (settings.Degree > 9 || settings.MaxDegree < 9) return QvReported(kStatusInvalidInput);
  return stApproximateArc(radius, startAngle, endAngle, settings.Tolerance, deviation, curve);
}

enum_QvStatus QvApproximateSurfOfRevolution(const QvgBSplineCurve* profile,
                                            const QvgVector3d& axisPoint,
                                            const QvgVector3d& axisDirection, double angle,
                                            const QvgApproxParameters& settings,
                                            QvgBSplineSurface*& surface, double& deviation) {
  if (!profile) return QvReported(kStatusNullPointer);
  QvTStructArray<QvgVector3d> profilePoles;
  QvTArray<double> profileWeights, profileKnots;
  QvTArray<unsigned int> profileMults;
  unsigned int degree = 0, dimension = 0;
  bool isPeriodic = false;
  QV_RETURN_IF_FAILED(profile->GetData(profilePoles, profileWeights, profileKnots, profileMults,
                                       degree, dimension, isPeriodic));

  // Every pole of the profile draws an arc; together these are the poles of the surface.
  const int count = static_cast<int>(profilePoles.GetSize());
  QvSArray<QvPtr<QvgBSplineCurve>> arcs(count);
  bool areAlike = true;
  for (int i = 0; i < count; ++i) {
    // Each pole costs a share of the search budget; when that is used up the work ends without a
    // surface, though `deviation` may already have been raised.
    if (!theSearchEffort.Spend(200)) return kStatusSevere;
    QV_RETURN_IF_FAILED(stTurnPole(profilePoles[i], axisPoint, axisDirection, angle, settings,
                                   deviation, arcs[i]));
    areAlike = areAlike && arcs[i]->NbCtrlPt() == arcs[0]->NbCtrlPt();
  }
  // Snapping depends on the radius, so near 180 degrees a small arc may have one half and a large
  // one two. Rows of different length make no net, hence the common knots. Without weights and
  // with equal counts the arcs already agree.
  if (!settings.NonRational || !areAlike) {
    // The first pass gathers every knot in the first arc, the second one hands them to all.
    for (int pass = 0; pass < 2; ++pass) {
      for (int i = 1; i < count; ++i) QV_RETURN_IF_FAILED(arcs[0]->MakeCompatible(*arcs[i]));
    }
  }

  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights, knots;
  QvTArray<unsigned int> mults;
  for (int i = 0; i < count; ++i) {
    QvTStructArray<QvgVector3d> ofArc;
    QvTArray<double> weightsOfArc;
    QV_RETURN_IF_FAILED(arcs[i]->GetCtrlPt(ofArc));
    QV_RETURN_IF_FAILED(arcs[i]->GetWeight(weightsOfArc));
    for (unsigned int j = 0; j < ofArc.GetSize(); ++j) {
      // Poles go in arc by arc, so the profile is the first direction here, as the order of the
      // knots passed to Create says. SwapUV then makes the angle u.
      poles.Add(ofArc[j]);
      if (profileWeights.GetSize() == 0) continue;
      // Arcs without weights count as 1, so each pole of the profile passes its own weight to its
      // whole arc.
      weights.Add(profileWeights[i] * (weightsOfArc.GetSize() == 0 ? 1.0 : weightsOfArc[j]));
    }
  }
  QV_RETURN_IF_FAILED(arcs[0]->GetKnots(knots));
  QV_RETURN_IF_FAILED(arcs[0]->GetMult(mults));
  const bool isClosed = profile->IsClosed();
  const bool isWholeTurn = QvgMath::IsEqual(angle, 360.0);
  QvPtr<QvgBSplineSurface> turned;
  QV_RETURN_IF_FAILED(QvgBSplineSurface::Create(
      poles, weights.GetSize() ? &weights : nullptr, profileKnots, knots, profileMults, mults,
      degree, arcs[0]->GetDegree(), &isClosed, &isWholeTurn, QvOut(turned)));
  QV_RETURN_IF_FAILED(turned->SwapUV());
  surface = turned.Release();
  return kStatusOk;
}

enum_QvStatus QvApproximateSurfFormCurves(QvgVector3d origin, const QvgBSplineCurve* path,
                                          const QvgBSplineCurve* profile,
                                          QvgBSplineSurface*& surface) {
  if (!path || !profile) return QvReported(kStatusNullPointer);
  QvTStructArray<QvgVector3d> poles[2];
  QvTArray<double> weights[2], knots[2];
  QvTArray<unsigned int> mults[2];
  for (int i = 0; i < 2; ++i) {
    const QvgBSplineCurve& curve = i == 0 ? *path : *profile;
    QV_RETURN_IF_FAILED(curve.GetCtrlPt(poles[i]));
    QV_RETURN_IF_FAILED(curve.GetWeight(weights[i]));
    QV_RETURN_IF_FAILED(curve.GetKnots(knots[i]));
    QV_RETURN_IF_FAILED(curve.GetMult(mults[i]));
  }
  // With the products as weights, the sum of two rational curves falls apart into both.
  const bool isRational = weights[0].GetSize() || weights[1].GetSize();
  // A curve without weights counts as having 1 everywhere, so a rational path can carry a plain
  // profile and the other way round.
  const auto weight = [&](int i, unsigned int k) {
    return weights[i].GetSize() ? weights[i][k] : 1.0;
  };
  QvTStructArray<QvgVector3d> sum;
  QvTArray<double> products;
  for (unsigned int i = 0; i < poles[0].GetSize(); ++i) {
    for (unsigned int j = 0; j < poles[1].GetSize(); ++j) {
      // With the path at `origin` this gives the profile where it is; elsewhere it is shifted by
      // the way the path has gone.
      sum.Add(poles[0][i] + poles[1][j] - origin);
      if (isRational) products.Add(weight(0, i) * weight(1, j));
    }
  }
  return QvgBSplineSurface::Create(sum, isRational ? &products : nullptr, knots[0], knots[1],
                                   mults[0], mults[1], path->GetDegree(), profile->GetDegree(),
                                   nullptr, nullptr, surface);
}

bool QvBSplineSurfaceIsPiecewiseBezier(const QvgBSplineSurface& surface) {
  for (const bool inU : {true, false}) {
    QvgKnots knots;
    knots.degree = surface.GetDegree(inU);
    // Knots that cannot be read count as a no, and one direction that fails decides for both.
    if (QvFailed(surface.GetKnots(inU, knots.knots, &knots.mults)) || !knots.IsPiecewiseBezier()) {
      return false;
    }
  }
  return true;
}

enum_QvStatus QvIsNurbSurfaceSurfOfRevolution(const QvgBSplineSurface*, double, bool& isRevolution,
                                              QvgSurfOfRevolution*&) {
  isRevolution = false;
  return kStatusSevere;
}
