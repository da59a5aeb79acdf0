// How a B-spline surface gets its compact record.
#include <algorithm>
#include <cfloat>

#include "geometry/core/QvgBoundingBox.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/nurbs/QvgSplineNet.h"
#include "prc/compact/QvXKBSplineSurface.h"
#include "prc/compact/QvXKGrid.h"

using Record = QvXKBSplineSurface::Record;

// From this width on numbers stand in full.  Widths here don't count the sign.
static constexpr unsigned int kWidthOfFullNumbers = 31;
// A record has 16 bits for their number.
static constexpr unsigned int kMostKnots = 65535;
// With fewer knots it is as short to store all gaps.
static constexpr unsigned int kFewestKnotsWithFreeEnds = 6;

// The bits of the largest number, in steps.  More than 31 of them fit no record.
static unsigned int stWidthOf(double largest, double step) {
  const double steps = std::round(largest / step);
  unsigned int width = 0;
  while (width <= kWidthOfFullNumbers && std::ldexp(1.0, width) <= steps) ++width;
  return width;
}

static double stLargest(const QvgVector3d& v) {
  return std::max({std::fabs(v.x), std::fabs(v.y), std::fabs(v.z)});
}

// ---- Points ------------------------------------------------------------------------------------

// How `point` is reached from the expected one.  What is nearly in the plane of the neighbours, or
// upright on it, needs fewer numbers.
static Record::KindOfPoint stCorrect(const QvXKForetoldPoint& foretold, const QvgVector3d& point,
                                     double step, QvgVector3d& correction) {
  const QvgVector3d offset = point - foretold.expected;
  correction = {};
  if (offset.length() < step) return Record::kAsExpected;
  const QvgVector3d local = GetCompactPt(
      {offset.dot(foretold.x), offset.dot(foretold.y), offset.dot(foretold.normal)}, step);
  if (foretold.hasFrame && std::fabs(local.z) < step) {
    correction = {local.x, local.y, 0.0};
    return Record::kInPlane;
  }
  if (foretold.hasFrame && QvgVector2d(local.x, local.y).length() < step) {
    correction = {0.0, 0.0, local.z};
    return Record::kAlongNormal;
  }
  correction = GetCompactPt(offset, step);
  return Record::kFree;
}

// Each point follows from others as the reader will have them, so that errors don't add up.
static bool stPackPoints(const QvgSplineNet& net, Record& record) {
  const unsigned int columns = net.CountColumns();
  QvTStructArray<QvgVector3d> read;
  double largestStep = 0.0, largestCorrection = 0.0;
  for (unsigned int i = 0; i < net.poles.GetSize(); ++i) {
    const QvgVector3d& point = net.poles[i];
    Record::KindOfPoint kind = Record::kFree;
    QvgVector3d stored = point;
    if (i == 0) {
      read.Add(point);
    } else if (i < columns || i % columns == 0) {
      const QvgVector3d last = read[i < columns ? i - 1 : i - columns];
      stored = GetCompactPt(point - last, record.step);
      largestStep = std::max(largestStep, stLargest(stored));
      read.Add(last + stored);
    } else {
      const QvXKForetoldPoint foretold(read[i - columns - 1], read[i - 1], read[i - columns]);
      kind = stCorrect(foretold, point, record.step, stored);
      largestCorrection = std::max(largestCorrection, stLargest(stored));
      read.Add(foretold.Corrected(kind, stored));
    }
    record.kinds.Add(kind);
    record.points.Add(stored);
  }
  record.widthOfSteps = stWidthOf(largestStep, record.step);
  record.widthOfCorrections = stWidthOf(largestCorrection, record.step);
  return std::max(record.widthOfSteps, record.widthOfCorrections) <= kWidthOfFullNumbers;
}

// ---- Knots -------------------------------------------------------------------------------------

// Knots nearer to each other than `tol` become one, unless that would break the surface: then `tol`
// shrinks.  False when nothing is left of it.
static bool stMergeKnots(QvgKnots& direction, double& tol) {
  QvTArray<double>& knots = direction.knots;
  QvTArray<unsigned int>& mults = direction.mults;
  for (bool isShrunk = true; isShrunk;) {
    isShrunk = false;
    for (unsigned int i = 1; i < knots.GetSize(); ++i) {
      const bool isBreak = mults[i] + mults[i - 1] > direction.degree + 1;
      if (!isBreak || knots[i] - knots[i - 1] > tol) continue;
      tol /= 5.0;
      isShrunk = true;
    }
    if (isShrunk && tol < QvgMath::ZeroTol()) return false;
  }
  for (unsigned int i = 1; i < knots.GetSize(); ++i) {
    if (knots[i] - knots[i - 1] > tol) continue;
    knots[i - 1] = (knots[i - 1] + knots[i]) / 2.0;
    mults[i - 1] += mults[i];
    knots.RemoveAt(i);
    mults.RemoveAt(i);
  }
  return true;
}

// Only the outer gaps differ from the others.
static bool stHasFreeEnds(const QvTArray<double>& knots) {
  const unsigned int count = knots.GetSize();
  if (count < kFewestKnotsWithFreeEnds) return false;
  const double gap = knots[2] - knots[1];
  for (unsigned int i = 3; i + 1 < count; ++i) {
    if (!QvgMath::IsEqual(knots[i] - knots[i - 1], gap)) return false;
  }
  return true;
}

// An outer gap as a part of the inner one.  Between a half and one it is stored less 1.
static double stEndGap(double gap, double tol, const Record::Direction& direction) {
  if (gap > 0.5 && gap < 1.0 && 1.0 - gap > 2.0 * tol) gap -= 1.0;
  if (direction.width >= kWidthOfFullNumbers) return gap;
  const double rounded = XKFindNearestDouble(gap, direction.step);
  // 0 would stand for 1.
  return gap > 0.0 && rounded == 0.0 ? direction.step : rounded;
}

// The knots run from 0 to 1 here.
static void stPackKnots(const QvTArray<double>& knots, double tol, Record::Direction& direction) {
  const unsigned int count = knots.GetSize();
  bool isEven = true;
  for (unsigned int i = 1; i < count; ++i) {
    isEven &= std::fabs(knots[i] - knots[i - 1] - knots[1] + knots[0]) <= tol;
  }
  if (isEven) return;

  // A grid at least as fine as the tolerance: no gap vanishes on it.
  direction.width = 1;
  direction.step = 1.0;
  while (direction.step > tol && direction.width < kWidthOfFullNumbers) {
    direction.step /= 2.0;
    ++direction.width;
  }
  const bool isFull = direction.width >= kWidthOfFullNumbers;

  if (stHasFreeEnds(knots)) {
    const double gap = knots[2] - knots[1];
    const double first = stEndGap((knots[1] - knots[0]) / gap, tol, direction);
    const double last = stEndGap((knots[count - 1] - knots[count - 2]) / gap, tol, direction);
    // Two whole gaps have one bit too many.
    if (isFull || std::max(first, last) < 2.0) {
      direction.kind = Record::kEnds;
      direction.knots.Add(first);
      direction.knots.Add(last);
      return;
    }
  }
  direction.kind = Record::kInner;
  double last = 0.0;
  for (unsigned int i = 1; i + 1 < count; ++i) {
    const double gap = knots[i] - last;
    direction.knots.Add(isFull ? gap : XKFindNearestDouble(gap, direction.step));
    last += direction.knots[i - 1];
  }
}

static void stPackMultiplicities(const QvTArray<unsigned int>& mults,
                                 Record::Direction& direction) {
  for (unsigned int i = 0; i < mults.GetSize(); ++i) {
    const bool isRepeated = i > 0 && mults[i] == mults[i - 1];
    direction.areRepeated.Add(isRepeated);
    if (!isRepeated) direction.multiplicities.Add(mults[i]);
  }
}

// How far a knot may move, in parts of the range: a surface of the given size then moves by less
// than its points do.
static double stToleranceOfKnots(const QvgKnots& direction, double step, double size,
                                 unsigned int degrees) {
  double smallest = DBL_MAX;
  for (unsigned int i = 1; i < direction.knots.GetSize(); ++i) {
    const double gap = direction.knots[i] - direction.knots[i - 1];
    if (gap > QvgMath::ZeroTol()) smallest = std::min(smallest, gap);
  }
  return step / (size * degrees * (direction.degree / smallest));
}

static void stStretchToOne(QvTArray<double>& knots) {
  const double first = knots[0], length = knots[knots.GetSize() - 1] - first;
  for (double& knot : knots) knot = (knot - first) / length;
}

// ---- Weights -----------------------------------------------------------------------------------

// A weight pulls the surface towards its point, the more the farther that is.
static void stPackWeights(const QvgBSplineSurface& surface, const QvgSplineNet& net,
                          Record& record) {
  const QvTArray<double> u = net.u.ToFlat(), v = net.v.ToFlat();
  const unsigned int columns = net.CountColumns();
  double step = DBL_MAX, smallest = DBL_MAX, largest = 0.0;
  for (unsigned int i = 0; i < net.poles.GetSize(); ++i) {
    const double weight = net.weights[i];
    smallest = std::min(smallest, weight);
    largest = std::max(largest, weight);
    QvgVector3d point;
    if (QvFailed(surface.EvaluatePoint({u[i / columns], v[i % columns]}, point))) continue;
    const double distance = point.Distance(net.poles[i]);
    const double tol = distance <= QvgMath::ZeroTol() ? weight / 100.0
                       : distance <= record.step      ? weight * record.step / distance
                                                 : weight * record.step / (distance - record.step);
    if (tol > QvgMath::ZeroTol()) step = std::min(step, tol);
  }
  // None may become 0.
  record.stepOfWeights = std::min(step, smallest);
  record.widthOfWeights =
      std::min(stWidthOf(largest, record.stepOfWeights), kWidthOfFullNumbers);
  for (const double weight : net.weights) {
    record.weights.Add(record.widthOfWeights < kWidthOfFullNumbers
                           ? XKFindNearestDouble(weight, record.stepOfWeights)
                           : weight);
  }
}

// ---- The whole surface -------------------------------------------------------------------------

// The largest distance of a control point from the surface's middle.
static double stSizeOf(const QvgBSplineSurface& surface, const QvgSplineNet& net) {
  QvgBoundingBox box;
  QvgVector3d centre;
  if (!QvFailed(surface.GetAABox(surface.GetDomain(), box))) centre = box.PointAt(0.5, 0.5, 0.5);
  double size = 0.0;
  for (const QvgVector3d& point : net.poles) size = std::max(size, point.Distance(centre));
  return size;
}

static bool stIsOnePoint(const QvgSplineNet& net) {
  return std::all_of(net.poles.begin(), net.poles.end(), [&](const QvgVector3d& point) {
    return point.Distance(net.poles[0]) <= QvgMath::ZeroTol();
  });
}

int QvXKBSplineSurface::AddInfos(const QvgBSplineSurface& surface, const QvXKGrid& grid) {
  Record record;
  record.step = grid.XKTolForCompactData() / 5.0;
  QvgSplineNet net;
  bool runsRound[2];  // no matter: a compact surface says whether it is closed
  if (!(record.step > 0.0) ||
      QvFailed(surface.GetNoPeriodicData(net.poles, net.weights, net.u.knots, net.v.knots,
                                         net.u.mults, net.v.mults, net.u.degree, net.v.degree,
                                         runsRound[0], runsRound[1])) ||
      QvFailed(net.Check(/*isSurface=*/true)) || stIsOnePoint(net)) {
    return 0;
  }
  record.u.isClosed = surface.IsClosed(/*inU=*/true, &record.step);
  record.v.isClosed = surface.IsClosed(/*inU=*/false, &record.step);
  if (!stPackPoints(net, record)) return 0;
  if (surface.IsRational()) stPackWeights(surface, net, record);

  const double size = stSizeOf(surface, net);
  const unsigned int degrees = (net.u.degree + 1) * (net.v.degree + 1);
  for (const bool isU : {true, false}) {
    QvgKnots& knots = isU ? net.u : net.v;
    Record::Direction& direction = isU ? record.u : record.v;
    direction.degree = knots.degree;
    stStretchToOne(knots.knots);
    double tol = stToleranceOfKnots(knots, record.step, size, degrees);
    if (!stMergeKnots(knots, tol) || knots.knots.GetSize() > kMostKnots) return 0;
    stPackMultiplicities(knots.mults, direction);
    stPackKnots(knots.knots, tol, direction);
  }
  m_record = record;
  Expand(m_record);
  return 1;
}
