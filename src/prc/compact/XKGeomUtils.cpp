/*
 * Recognises straight lines and arcs among arbitrary curves by sampling them, and compares curves
 * point by point. Both recognisers first estimate a shape and then test the curve against it: a
 * line from the two end points, a circle from averaged centres of curvature. Even steps are joined
 * by extra places inside each piece between breaks, so that the tests also reach short details.
 * The circle test ends in the general comparison, which projects points of one curve onto the
 * other. No state is kept between calls.
 */
#include "prc/compact/XKGeomUtils.h"

#include <algorithm>
#include <vector>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgRegressionTools.h"
#include "geometry/shape/QvgGeom.h"

static constexpr double kLargestTurnOfLine = 10.0 * M_PI / 180.0;
// A value whose neighbours are farther away than this part of the whole range is an outlier.
static constexpr double kGapOfOutlier = 0.342;
static constexpr std::size_t kFewestSamples = 4;

// `direction` must have length 1, or the part along the line is not taken off fully.
static double stDistanceFromLine(const QvgVector3d& origin, const QvgVector3d& direction,
                                 const QvgVector3d& point) {
  const QvgVector3d way = point - origin;
  return (way - way.dot(direction) * direction).length();
}

std::vector<double> XKGeomUtils::FindPlacesOfPieces(const QvgCurve& curve,
                                                    const QvgInterval& range) {
  QvTArray<double> ends;
  curve.GetBreaks(range, /*kinksOnly=*/false, ends);
  if (ends.GetSize() == 0) return {};
  // The end of the range closes the last piece. With the range 0 to 10 and a break at 4 the places
  // are 1, 2, 3, 4, 5.5, 7 and 8.5; the final 10 is dropped again below, and the start is not
  // among them.
  ends.Add(range.Max());
  std::vector<double> places;
  double start = range.Min();
  for (const double end : ends) {
    for (const double part : {0.25, 0.5, 0.75, 1.0}) places.push_back(start + part * (end - start));
    start = end;
  }
  places.pop_back();
  return places;
}

// The last one is the end.
static std::vector<double> stFindPlaces(const QvgCurve& curve, unsigned int steps) {
  // The even places come after those of the pieces, steps + 1 of them, and IsLine finds the start
  // of the curve by counting back from the end. `steps` must be at least 1, as the division by it
  // shows.
  const QvgInterval range = curve.GetInterval();
  std::vector<double> places = XKGeomUtils::FindPlacesOfPieces(curve, range);
  for (unsigned int i = 0; i <= steps; ++i) places.push_back(range.ParameterAt(i / double(steps)));
  return places;
}

// ---- Lines -------------------------------------------------------------------------------------

bool XKGeomUtils::IsLine(const QvgCurve& curve, double tol, unsigned int count, bool fromPrc,
                         QvgVector3d& origin, QvgVector3d& direction) {
  if (fromPrc && !QvCast<QvgLine>(&curve)) return false;
  std::vector<QvgVector3d> points;
  for (const double t : stFindPlaces(curve, count - 1)) {
    points.emplace_back();
    if (QvFailed(curve.EvaluatePoint(t, tol / 100, /*onExtension=*/false, points.back()))) {
      return false;
    }
  }
  // The first of the last `count` points is the start of the curve. Both results are written
  // before the tests, so they hold the chord even when the answer is false. A closed curve has no
  // chord direction and is no line.
  origin = points[points.size() - count];
  direction = points.back() - origin;
  const double length = direction.length();
  if (QvFailed(direction.normalize())) return false;
  const auto isOnLine = [&](const QvgVector3d& point) {
    // The limits along the chord catch a curve that runs straight but overshoots: one from 0 to 4
    // and back to 2 has length 2, and its point at 4 fails.
    const double along = (point - origin).dot(direction);
    return stDistanceFromLine(origin, direction, point) <= tol && along >= -tol &&
           along <= length + tol;
  };
  // Places of pieces may lie so near to the origin that their angle says nothing.
  return std::all_of(points.begin(), points.end(), isOnLine) &&
         std::all_of(points.end() - count + 1, points.end(), [&](const QvgVector3d& point) {
           double angle = 0.0;  // stays so for a point that is the origin
           (point - origin).Angle(direction, angle);
           return angle <= kLargestTurnOfLine;
         });
}

// ---- Circles -----------------------------------------------------------------------------------

namespace {

// What one point of a curve says about its circle.
struct Sample {
  QvgVector3d point;
  QvgVector3d tangent;
  QvgVector3d axis;
  QvgVector3d centre;
  double radius = 0.0;
};

}  // namespace

static bool stSample(const QvgCurve& curve, double t, double tol, Sample& sample) {
  // A failed evaluation or a missing axis gets a second try with the other precision; a curvature
  // near zero ends the search at once, since the radius would grow without bound.
  for (const double precision : {tol / 100, QvgMath::TolEvalPt()}) {
    QvgVector3d normal, binormal;
    double curvature = 0.0;
    if (QvFailed(QvgGeomEvalCurve_FrenetAndCurvature(curve, t, precision, /*onExtension=*/false,
                                                     sample.point, sample.tangent, normal,
                                                     binormal, curvature))) {
      continue;
    }
    sample.axis = sample.tangent * normal;
    if (QvFailed(sample.axis.normalize())) continue;
    if (!(curvature >= QvgMath::ZeroTol())) return false;
    sample.radius = 1.0 / curvature;
    // The normal points to the centre, one radius away: curvature 0.2 puts it 5 from the point.
    sample.centre = sample.point + sample.radius * normal;
    return true;
  }
  return false;
}

// Removes what stands apart, until nothing does or too little is left.
template <class Measure>
static void stRemoveOutliers(std::vector<Sample>& samples, Measure measure) {
  // Another round follows only after a removal, because the range shrinks with each outlier and
  // may expose the next.
  for (bool isRemoved = true; isRemoved && samples.size() > kFewestSamples;) {
    isRemoved = false;
    std::vector<double> values;
    for (const Sample& sample : samples) values.push_back(measure(sample));
    const std::size_t count = values.size();
    const auto [min, max] = std::minmax_element(values.begin(), values.end());
    const double range = *max - *min;
    if (!(range >= QvgMath::ZeroTol())) return;
    std::vector<Sample> kept;
    for (std::size_t i = 0; i < count; ++i) {
      // Neighbours are taken in a ring, so the samples must stay in curve order. Among radii 5, 5,
      // 9, 5, 5 the range is 4: the 9 is 4 away from both neighbours and goes, while each 5 has an
      // equal one beside it and stays.
      const double forward = std::fabs(values[(i + 1) % count] - values[i]);
      const double backward = std::fabs(values[i] - values[(i + count - 1) % count]);
      const bool isOutlier = std::min(forward, backward) / range > kGapOfOutlier;
      // What would remain if all later samples stayed, this one included. Removing only above the
      // minimum leaves at least four.
      const std::size_t left = kept.size() + count - i;
      if (isOutlier && left > kFewestSamples) isRemoved = true;
      else kept.push_back(samples[i]);
    }
    samples.swap(kept);
  }
}

bool XKGeomUtils::IsCircle(const QvgCurve& curve, double tol, unsigned int count, bool fromPrc,
                           QvgAxis2Placement& placement, double& radius, bool filterOutliers,
                           QvTStructArray<QvgVector3d>* points) {
  // A count of 4 or less passes this check but yields five samples at most, too few for a true
  // answer below; `points` still gets filled.
  if (fromPrc && !QvCast<QvgCircle>(&curve) && count > kFewestSamples) return false;
  const QvgInterval range = curve.GetInterval();
  std::vector<Sample> samples;
  for (unsigned int i = 0; i <= count; ++i) {
    Sample sample;
    const double t = range.ParameterAt(i / static_cast<double>(count));
    if (stSample(curve, t, tol, sample)) samples.push_back(sample);
  }
  if (points) {
    points->ReSet();
    for (const Sample& sample : samples) points->Add(sample.point);
  }
  if (samples.size() <= kFewestSamples + 1) return false;
  // Kept before filtering, which may drop the first sample, because X has to point to the start.
  const QvgVector3d firstTangent = samples.front().tangent;
  if (filterOutliers) {
    stRemoveOutliers(samples, [](const Sample& sample) { return sample.radius; });
    stRemoveOutliers(samples, [](const Sample& sample) { return sample.centre.length(); });
  }

  QvgVector3d centre, axis;
  double sumOfRadii = 0.0;
  for (const Sample& sample : samples) {
    centre += sample.centre / static_cast<double>(samples.size());
    axis += sample.axis;
    sumOfRadii += sample.radius;
  }
  if (QvFailed(axis.normalize())) return false;
  // Tangent times axis leads outwards: at the start of a circle about Z, Y * Z gives X.
  QvgVector3d x = firstTangent * axis;
  QvgAxis2Placement found;
  QvPtr<QvgCircle> circle;
  if (QvFailed(x.normalize()) || QvFailed(found.Init(centre, x, axis, /*fromZ=*/true))) {
    return false;
  }
  placement = found;
  const double mean = sumOfRadii / static_cast<double>(samples.size());
  if (QvFailed(QvgCircle::CreateDeg(placement, mean, QvOut(circle)))) return false;
  radius = mean;
  // The whole curve is compared, including places whose samples were dropped as outliers. They may
  // not spoil the estimate, but they still have to lie on the circle.
  return CompareTwoCurves(count, false, false, tol, curve, *circle);
}

// ---- Comparisons -------------------------------------------------------------------------------

// Zero where the vector has no direction.
static QvgVector3d stDirection(QvgVector3d v) {
  v.normalize();
  return v;
}

bool XKGeomUtils::CompareTwoCurves(unsigned int count, bool firstDerivatives,
                                   bool secondDerivatives, double tol, const QvgCurve& a,
                                   const QvgCurve& b) {
  const unsigned int order = secondDerivatives ? 2 : firstDerivatives ? 1 : 0;
  for (const double t : stFindPlaces(a, count)) {
    QvgVector3d onA[3], onB[3];
    QvTStructArray<QvgProjPtOnCrv> feet;
    // The test goes one way only: `a` may cover just a part of `b`. The negated comparison also
    // rejects a distance that is not a number.
    if (QvFailed(a.Evaluate(t, order, tol / 100, /*onExtension=*/false, onA)) ||
        QvFailed(b.ProjectPoint(b.GetInterval(), onA[0], /*closestOnly=*/true, nullptr, tol / 100,
                                /*onExtension=*/false, feet)) ||
        feet.GetSize() == 0 || !(feet[0].distance <= tol)) {
      return false;
    }
    if (order == 0) continue;
    if (QvFailed(b.Evaluate(feet[0].parameter, order, tol / 100, /*onExtension=*/false, onB))) {
      return false;
    }
    for (unsigned int k = 1; k <= order; ++k) {
      // Lengths of derivatives are ignored, but not their sense: opposite tangents are 2 apart.
      // Here tol bounds the distance between unit vectors, so 0.001 is about 0.06 degrees.
      if (stDirection(onA[k]).Distance(stDirection(onB[k])) > tol) return false;
    }
  }
  return true;
}

void XKGeomUtils::LinearRegression(const QvTStructArray<QvgVector3d>& points, QvgVector3d& origin,
                                   QvgVector3d& direction, double* maxDeviation) {
  if (!QvFailed(QvgRegressionTools::LinearRegression(points, origin, direction, maxDeviation))) {
    return;
  }
  // The fallback has a zero direction, by which a caller can tell it from a line; without points
  // the origin is zero too.
  origin = direction = {};
  if (maxDeviation) *maxDeviation = 0.0;
  if (points.GetSize() == 0) return;
  for (const QvgVector3d& point : points) origin += point / points.GetSize();
}
