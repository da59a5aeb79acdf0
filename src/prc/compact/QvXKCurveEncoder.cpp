/*
 * Chooses the shortest compact form for a curve: line, arc, chain of parts or, if nothing simpler
 * fits, a Hermite spline. Both CreateXKCurve functions first round the ends to the grid, since the
 * reader will start from the rounded ends, and then pass them with the curve as a Task. Known
 * types are taken at their word, others are sampled to see if they are a line or circle within the
 * tolerance. For the sides of an iso face, the surface, the trace in its parameter plane and the
 * kind of the face also help to decide. The functions that fill `stored` return 1 or true on
 * success and 0 or false otherwise.
 */
#include "prc/compact/QvXKCurveEncoder.h"

#include <algorithm>
#include <cfloat>

#include "brep/QvFace.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCompositeCurve.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "geometry/analytic/QvgSurfOfRevolution.h"
#include "geometry/intersections/QvgSatCrvOnSurf.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgGeom.h"
#include "prc/compact/QvXKCurveKinds.h"
#include "prc/compact/QvXKHermite.h"
#include "prc/compact/XKGeomUtils.h"

static constexpr unsigned int kSamplesOfLine = 50;
static constexpr unsigned int kSamplesOfCircle = 30;

namespace {

// What is to be packed.  The curve runs from start to end.
struct Task {
  // Both references are borrowed: packing and curve must outlive the task.
  const QvXKPacking& packing;
  const QvgCurve& curve;
  QvgVector3d start, end;  // on the grid

  // Needs nothing but the ends. The result of 1 lets callers return it directly.
  int Line(std::unique_ptr<QvXKCurve>& stored) const {
    stored = std::make_unique<QvXKLine>(start, end);
    return 1;
  }
};

struct Axis {
  QvgVector3d centre;
  QvgVector3d direction;
};

// The circle that a curve is, or nearly is.
struct Circle {
  QvgAxis2Placement placement;
  double radius = 0.0;  // of a circle that nobody knows

  Axis GetAxis() const { return {placement.GetLocation(), placement.GetZDirection()}; }
};

}  // namespace

// ---- Arcs --------------------------------------------------------------------------------------

// Whether the ends say too little of the plane, seen from the centre: they lie opposite to each
// other, or the grid has moved them out of it.
static bool stAreEndsLinedUp(const QvgVector3d& a, const QvgVector3d& b, const QvgVector3d& axis) {
  static constexpr double kParallel = 0.5, kTilt = 10.0 * M_PI / 180.0;
  // Parallel vectors have no usable normal. Opposite ends are lined up; ends in the same direction
  // are not, and are left to the tests on the chord.
  if (a.IsParallelTo(b, kParallel) != 0) return a.dot(b) < 0.0;
  QvgVector3d normal = a * b;
  double angle = 0.0;
  // For an arc of 270 degrees the product of the ends points against the axis. Only the tilt of
  // the plane counts here, not the sense, so it is turned round first.
  if (normal.dot(axis) < 0.0) normal = -normal;
  return !QvFailed(normal.Angle(axis, angle)) && angle > kTilt;
}

// A point of the arc that is not too near to its ends.
static bool stFindArcPoint(const Task& task, QvgVector3d& point) {
  // With ends 10 apart a point must be more than 1 away from both. A point close to an end would
  // fix the circle poorly once it is rounded.
  const double near = task.start.Distance(task.end) / 10.0;
  // The middle is tried first, as it is mostly the farthest from both ends; the others serve
  // curves whose parameter runs unevenly.
  for (const double place : {0.5, 0.1, 0.2, 0.3, 0.4, 0.6, 0.7, 0.8, 0.9}) {
    const double t = task.curve.GetInterval().ParameterAt(place);
    if (QvFailed(task.curve.EvaluatePoint(t, QvgMath::TolEvalPt(), /*onExtension=*/false, point))) {
      return false;
    }
    if (std::min(point.Distance(task.start), point.Distance(task.end)) > near) return true;
  }
  // No place was far enough from both ends, so the middle of the chord is given.
  point = (task.start + task.end) / 2.0;
  return true;
}

// Whether the arc comes past the far side of the circle, as seen from its ends.  The parameter may
// run unevenly: the middle one can lie near an end.
static bool stFindIfMajorArc(const Task& task, const QvgVector3d& centre, bool& isMajorArc) {
  // Points from the centre to midway between the ends. An arc under 180 degrees stays within 90
  // degrees of it, so a negative dot product means the far side. A whole circle counts as major
  // too.
  const QvgVector3d toEnds = task.start - centre + (task.end - centre);
  isMajorArc = false;
  for (unsigned int i = 1; i < kSamplesOfCircle && !isMajorArc; ++i) {
    const double t = task.curve.GetInterval().ParameterAt(i / double(kSamplesOfCircle));
    QvgVector3d point;
    if (QvFailed(task.curve.EvaluatePoint(t, QvgMath::TolEvalPt(), /*onExtension=*/false, point))) {
      return false;
    }
    isMajorArc = (point - centre).dot(toEnds) < 0.0;
  }
  return true;
}

// Picks one of the three arc records by how well the rounded ends fix the circle. Ends that
// coincide need the normal, ends opposite to each other need a third point, and for others the
// centre and one bit are enough. The sense of `axis.direction` is free, as the curve itself tells
// which way it runs.
static int stCreateCircle(const Task& task, const Axis& axis, std::unique_ptr<QvXKCurve>& stored) {
  const double grid = task.packing.XKVertexSerialTol();
  const QvgVector3d a = task.start - axis.centre, b = task.end - axis.centre;
  const QvgVector3d centre = GetCompactPt(axis.centre, grid);
  QvgVector3d first[2];
  bool isMajorArc = false;
  // Gives the point and the first derivative at the beginning, which the whole circle needs for
  // its sense.
  if (QvFailed(task.curve.Evaluate(task.curve.GetInterval().Min(), 1, QvgMath::TolEvalPt(),
                                   /*onExtension=*/false, first)) ||
      !stFindIfMajorArc(task, axis.centre, isMajorArc)) {
    return 0;
  }

  const double chord = task.start.Distance(task.end);
  if (chord < task.packing.XKGranularity()) {
    if (!isMajorArc) return task.Line(stored);  // shorter than the grid, and no whole circle
    // Radius vector times derivative points along the axis if the curve runs anticlockwise about
    // it. If not, the normal is stored reversed, because the reader turns anticlockwise about what
    // it finds.
    const bool runsAbout = ((first[0] - axis.centre) * first[1]).dot(axis.direction) >= 0.0;
    // As long as the radius the normal is as exact as the points.
    const QvgVector3d normal = (runsAbout ? a.length() : -a.length()) * axis.direction;
    stored = std::make_unique<QvXKSameVerticesCircle>(task.start, task.end, centre,
                                                      GetCompactPt(normal, grid));
    return 1;
  }
  // Must come before the record with the centre: from opposite ends the reader could not derive a
  // plane.
  if (stAreEndsLinedUp(a, b, axis.direction)) {
    QvgVector3d point;
    if (!stFindArcPoint(task, point)) return 0;
    stored = std::make_unique<QvXKLineUpPointsCircle>(task.start, task.end,
                                                      GetCompactPt(point, grid));
    return 1;
  }
  // The plane follows from the ends.  Where these nearly meet, it would tilt with the grid.
  if (isMajorArc && a.length() > 50.0 * chord) {
    return QvXKCreateHermiteCurve(task.packing, task.curve, task.start, task.end, stored);
  }
  // The sense is not stored: the reader goes from start to end, the short way or the long way as
  // the flag says.
  stored = std::make_unique<QvXKClassicalCircle>(task.start, task.end, centre, isMajorArc);
  return 1;
}

// False for what is an ellipse in the model.  Radii may differ by `tol`.
static bool stGetCircle(const QvgEllipse& ellipse, Circle& circle, double tol = 0.0) {
  QvgAxis2Placement placement;
  QvgVector3d scale;
  double radii[2];
  // An unequal scale would make an ellipse of the circle, so all three factors must agree. Radii
  // of 2 under a scale of 3 give the radius 6.
  if (QvFailed(ellipse.GetData(placement, radii[0], radii[1], scale)) ||
      std::fabs(radii[0] - radii[1]) > tol || !QvgMath::IsEqual(scale.x, scale.y) ||
      !QvgMath::IsEqual(scale.x, scale.z)) {
    return false;
  }
  circle = {placement, radii[0] * std::fabs(scale.x)};
  return true;
}

// ---- Chains ------------------------------------------------------------------------------------

// Rounding can carry a chain a little over a joint.
static bool stIsPoint(const QvgCurve& curve) {
  double length = 0.0;
  return !QvFailed(curve.Length(curve.GetInterval(), QvgMath::TolEvalPt(), length)) &&
         length <= QvgMath::ZeroTol();
}

// The pieces one behind the other, as the chain runs: copies.  One that is only a point stays out.
static bool stGetPieces(const QvgCompositeCurve& chain, std::vector<QvPtr<QvgCurve>>& pieces) {
  QvTArray<const QvgCurve*> curves;
  QvTStructArray<QvgInterval> parts;
  QvTArray<bool> senses;
  if (QvFailed(chain.GetSubCurves(chain.GetInterval(), curves, &parts, &senses))) return false;
  const QvgTransform& transform = chain.GetTransform();
  for (unsigned int i = 0; i < curves.GetSize(); ++i) {
    // Written this way round, the test also drops a length that is not a number.
    if (!(parts[i].Length() > 0.0)) continue;
    QvPtr<QvgCurve> piece;
    // The pieces are trimmed, moved and turned below, which must not touch the curves of the
    // model.
    if (QvFailed(curves[i]->Copy(QvOut(piece)))) return false;
    // Trimming comes first, because the interval is in the parameter of the piece as it was before
    // the other changes.
    if (QvFailed(piece->Trim(parts[i])) ||
        (chain.HaveTransform() && QvFailed(piece->Transform(transform, &transform.GetScale()))) ||
        (senses[i] == chain.IsReversed() && QvFailed(piece->Reverse()))) {
      return false;
    }
    // CreateXKCurve refuses a curve this short, so one such piece would make the whole chain fail.
    if (!stIsPoint(*piece)) pieces.push_back(piece);
  }
  // The pieces have been turned one by one; a reversed chain also needs them in the opposite
  // order.
  if (chain.IsReversed()) std::reverse(pieces.begin(), pieces.end());
  return !pieces.empty();
}

// Sends each piece through CreateXKCurve, which rounds its ends and may find another chain in it.
// One piece that cannot be stored fails the chain, as leaving it out would open a gap.
static int stCreateChain(const Task& task, const QvgCompositeCurve& chain,
                         std::unique_ptr<QvXKCurve>& stored) {
  std::vector<QvPtr<QvgCurve>> pieces;
  std::vector<std::unique_ptr<QvXKCurve>> parts;
  if (!stGetPieces(chain, pieces)) return 0;
  for (const QvPtr<QvgCurve>& piece : pieces) {
    QvgVector3d start, end;
    std::unique_ptr<QvXKCurve> part;
    if (QvFailed(piece->GetEnds(start, end)) ||
        !CreateXKCurve(task.packing, *piece, start, end, part)) {
      return 0;
    }
    parts.push_back(std::move(part));
  }
  // A part of a closed chain still calls itself one.
  const bool isClosed = chain.IsClosedChain() && task.start == task.end;
  stored = std::make_unique<QvXKCompositeCurve>(task.start, task.end, chain.GetDim(), isClosed,
                                                std::move(parts),
                                                task.packing.XKTolForCompactData());
  return 1;
}

// Straight from point to point, but where the grid has made two of them one.
static int stCreatePolyLine(const Task& task, const QvgPolyLine& line,
                            std::unique_ptr<QvXKCurve>& stored) {
  QvTStructArray<QvgVector3d> points;
  if (QvFailed(line.ComputePoints(nullptr, points))) return 0;
  if (line.IsReversed()) std::reverse(points.begin(), points.end());
  std::vector<std::unique_ptr<QvXKCurve>> parts;
  // The first and last points are replaced by the rounded ends of the task, so that the parts meet
  // the ends of the chain exactly.
  QvgVector3d last = task.start;
  for (unsigned int i = 1; i < points.GetSize(); ++i) {
    const bool isEnd = i + 1 == points.GetSize();
    const QvgVector3d next =
        isEnd ? task.end : GetCompactPt(points[i], task.packing.XKVertexSerialTol());
    // If the points round to A, B, B, C, the lines are A to B and B to C. `last` stays as it was,
    // so no gap arises.
    if (next == last) continue;
    parts.push_back(std::make_unique<QvXKLine>(last, next));
    last = next;
  }
  // The grid has drawn all points together, and no line is left to store.
  if (parts.empty()) return 0;
  stored = std::make_unique<QvXKCompositeCurve>(task.start, task.end, line.GetDim(),
                                                task.start == task.end, std::move(parts),
                                                task.packing.XKTolForCompactData());
  return 1;
}

// ---- Any curve ---------------------------------------------------------------------------------

// Whether there is something to go along.
static bool stHasLength(const QvgCurve& curve) {
  const QvgInterval range = curve.GetInterval();
  const double endless = QvgMath::Infinite();
  // A line without bounds is recognised first, so that no length is asked for.
  const bool isEndless =
      QvCast<QvgLine>(&curve) && range.Min() == -endless && range.Max() == endless;
  double length = 0.0;
  return !isEndless && !QvFailed(curve.Length(range, QvgMath::TolEvalPt(), length)) &&
         length > QvgMath::ZeroTol() && std::isfinite(length);
}

// A line or an arc in disguise: `looked` tells.  `circle` also learns of one that fits badly.
static bool stCreateCanonic(const Task& task, const QvgCurve& looked, Circle& circle,
                            std::unique_ptr<QvXKCurve>& stored) {
  const double tol = task.packing.XKTolForCompactData();
  const bool fromPrc = task.packing.FromPrc();
  QvgVector3d origin, direction;
  // The line is tried first, as it needs no record beyond its ends.
  if (XKGeomUtils::IsLine(looked, tol, kSamplesOfLine, fromPrc, origin, direction)) {
    return task.Line(stored);
  }
  // `circle` is filled even when the fit is refused; stCreateSide relies on that for faces whose
  // sides must be circles.
  return XKGeomUtils::IsCircle(looked, tol, kSamplesOfCircle, fromPrc, circle.placement,
                               circle.radius, /*filterOutliers=*/true) &&
         stCreateCircle(task, circle.GetAxis(), stored);
}

// The first three types are final: if a chain fails, no spline is tried for it. A circle with an
// uneven scale is no circle any more and goes on to the sampling, with the spline as the last
// resort.
static int stCreate(const Task& task, std::unique_ptr<QvXKCurve>& stored) {
  const QvgCurve& curve = task.curve;
  if (QvCast<QvgLine>(&curve)) return task.Line(stored);
  if (const auto* line = QvCast<QvgPolyLine>(&curve)) return stCreatePolyLine(task, *line, stored);
  if (const auto* chain = QvCast<QvgCompositeCurve>(&curve)) {
    return stCreateChain(task, *chain, stored);
  }
  Circle circle;
  const auto* const known = QvCast<QvgCircle>(&curve);
  if (known && stGetCircle(*known, circle)) return stCreateCircle(task, circle.GetAxis(), stored);
  return stCreateCanonic(task, curve, circle, stored) ||
         QvXKCreateHermiteCurve(task.packing, curve, task.start, task.end, stored);
}

static bool stRoundEnds(const QvXKPacking& packing, QvgVector3d& start, QvgVector3d& end) {
  // The negated comparison also refuses a tolerance that is not a number. Nothing is changed
  // unless both ends are finite.
  if (!(packing.XKTolForCompactData() > 0.0) || !std::isfinite(start.lengthSqr()) ||
      !std::isfinite(end.lengthSqr())) {
    return false;
  }
  start = GetCompactPt(start, packing.XKVertexSerialTol());
  end = GetCompactPt(end, packing.XKVertexSerialTol());
  return true;
}

// The curve has to run from `start` to `end`, since no sense is worked out here. stCreateChain
// calls this for each piece.
int CreateXKCurve(const QvXKPacking& packing, const QvgCurve& curve, const QvgVector3d& start,
                  const QvgVector3d& end, std::unique_ptr<QvXKCurve>& stored) {
  QvgVector3d first = start, last = end;
  if (!stRoundEnds(packing, first, last) || !stHasLength(curve)) return 0;
  return stCreate({packing, curve, first, last}, stored);
}

// ---- Traces in the parameter plane -------------------------------------------------------------

// The one that came with the face's record.
static const QvgBSplineCurve* stFindDropCurve(const QvFace& face, const QvXKFace& record,
                                              const QvCoEdge& coedge) {
  // The traces lie in the order of the loops and of the coedges in them, so the two indices of the
  // coedge lead to its trace. The face may have more loops than there are traces, hence both
  // bounds. The pointer stays the record's own.
  const QvXKLoopsWithUVDropCurve& traces = record.GetUVLoopCurveArray();
  for (unsigned int i = 0; i < face.Loops().GetSize() && i < traces.size(); ++i) {
    unsigned int place = 0;
    if (face.Loops()[i]->GetCoEdgeIndex(&coedge, place) && place < traces[i].size()) {
      return traces[i][place];
    }
  }
  return nullptr;
}

// A copy that runs as the loop does; null without a trace.
static QvPtr<QvgCurve> stGetTrace(const QvFace& face, const QvXKFace* record,
                                  const QvCoEdge& coedge) {
  QvPtr<QvgCurve> trace;
  const QvgBSplineCurve* const better = record ? stFindDropCurve(face, *record, coedge) : nullptr;
  const QvgBSplineCurve* const used = better ? better : coedge.CurveUV();
  if (!used || QvFailed(used->Copy(QvOut(trace)))) return nullptr;
  // A trace from the record is used as it stands; only the coedge's own curve has a sense of its
  // own to compare with the loop.
  const bool runsBack = !better && coedge.OrientationUVWithLoop() == QvSense::kOpposite;
  return runsBack && QvFailed(trace->Reverse()) ? nullptr : trace;
}

static QvPtr<QvgCurve> stDraw(const QvFace& face, const QvPtr<QvgCurve>& trace) {
  QvPtr<QvgSatCrvOnSurf> drawn;
  if (trace && face.Surface()) {
    QvgSatCrvOnSurf::CreateSimple(face.Surface(), trace.Value(), QvOut(drawn));
  }
  return drawn;
}

// ---- The sides of an iso face ------------------------------------------------------------------

// The line of the surface on which the side should lie, where it has a formula.
static bool stCreateFromIso(const Task& task, const QvgSurface& surface,
                            const QvPtr<QvgCurve>& trace, Circle& circle,
                            std::unique_ptr<QvXKCurve>& stored) {
  const double tol = task.packing.XKTolForCompactData();
  QvgVector3d first, last;
  QvPtr<QvgCurve> iso;
  if (!(QvCast<QvgPlane>(&surface) || QvCast<QvgSurfOfRevolution>(&surface)) || !trace ||
      QvFailed(trace->GetEnds(first, last))) {
    return false;
  }
  // The side runs along the parameter that changes more, and the other one is held. A trace from
  // (2, 0) to (2.01, 5) gives isU and the value 2.005, the mean of the two ends.
  const bool isU = std::fabs(last.y - first.y) > std::fabs(last.x - first.x);
  const double value = isU ? (first.x + last.x) / 2.0 : (first.y + last.y) / 2.0;
  if (QvFailed(surface.CreateIso(value, tol, isU, QvOut(iso)))) return false;

  QvgVector3d origin, direction;
  if (QvCast<QvgLine>(iso.Value())) {
    // A straight iso line does not prove that the edge follows it, so the edge curve itself is
    // sampled as well.
    return XKGeomUtils::IsLine(task.curve, tol, kSamplesOfLine, /*fromPrc=*/false, origin,
                               direction) &&
           task.Line(stored);
  }
  const auto* const ellipse = QvCast<QvgEllipse>(iso.Value());
  // The axis then comes from the surface and not from a fit to samples. The radii may differ by
  // the tolerance here, unlike in stCreate.
  return ellipse && stGetCircle(*ellipse, circle, tol) &&
         stCreateCircle(task, circle.GetAxis(), stored);
}

// The farthest of ten points along the curve from a line or a circle.
template <class Distance>
static double stDeviation(const QvgCurve& curve, Distance distance) {
  double largest = 0.0;
  for (int i = 0; i < 10; ++i) {
    QvgVector3d point;
    // i / 9.0 runs from 0 to 1, so both ends are among the ten.
    curve.EvaluatePoint(curve.GetInterval().ParameterAt(i / 9.0), 1e-8, /*onExtension=*/false,
                        point);
    largest = std::max(largest, distance(point));
  }
  return largest;
}

static bool stIsNearerToCircle(const Task& task, const QvgCurve& looked, const Circle& circle) {
  QvPtr<QvgCircle> whole;
  // A radius of 0 means that no circle was found, and the line wins.
  if (circle.radius == 0.0 ||
      QvFailed(QvgCircle::CreateDeg(circle.placement, circle.radius, QvOut(whole)))) {
    return false;
  }
  const double fromLine = stDeviation(looked, [&](const QvgVector3d& point) {
    double distance = 0.0;
    QvgGeomDistance_LinePoint(task.start, task.end - task.start, point, distance);
    return distance;
  });
  const double fromCircle = stDeviation(looked, [&](const QvgVector3d& point) {
    QvTStructArray<QvgProjPtOnCrv> feet;
    whole->ProjectPoint(whole->GetInterval(), point, /*closestOnly=*/true, nullptr, 1e-8,
                        /*onExtension=*/false, feet);
    // Without a foot on the circle the distance is made as large as possible, which also speaks
    // for the line.
    return feet.GetSize() > 0 ? feet[0].distance : DBL_MAX;
  });
  // Equal deviations go to the line.
  return fromLine > fromCircle;
}

// What the kind of the face can only have as sides.
static int stCreateSide(const Task& task, const QvFace& face, const QvCoEdge& coedge,
                        const QvXKFace& record, std::unique_ptr<QvXKCurve>& stored) {
  Circle circle;
  const QvPtr<QvgCurve> trace = stGetTrace(face, &record, coedge);
  if (stCreateFromIso(task, *face.Surface(), trace, circle, stored)) return 1;
  const unsigned int kind = record.GetType();
  QvPtr<QvgCurve> drawn;
  if (kind != kTypeXKIsoBSplineSurface) drawn = stDraw(face, trace);
  // Refers into `drawn`, which must therefore live to the end of the function.
  const QvgCurve& looked = drawn ? *drawn : task.curve;
  if (stCreateCanonic(task, looked, circle, stored)) return 1;
  switch (kind) {
    case kTypeXKIsoPlane:
      return task.Line(stored);
    case kTypeXKIsoTorus:
    case kTypeXKIsoSphere:
      return stCreateCircle(task, circle.GetAxis(), stored);
    // These faces have straight sides and round ones, so the smaller deviation decides.
    case kTypeXKIsoCylinder:
    case kTypeXKIsoCone:
      return stIsNearerToCircle(task, looked, circle)
                 ? stCreateCircle(task, circle.GetAxis(), stored)
                 : task.Line(stored);
    default:
      // The spline follows the edge curve, not the one drawn from the trace.
      return QvXKCreateHermiteCurve(task.packing, task.curve, task.start, task.end, stored);
  }
}

// ---- Coedges -----------------------------------------------------------------------------------

QvPtr<QvgCurve> QvXKCurveAlongLoop(const QvFace& face, const QvCoEdge& coedge) {
  const QvPtr<QvgCurve> inSpace = coedge.Curve3d();
  if (!inSpace) return stDraw(face, stGetTrace(face, nullptr, coedge));
  const QvEdge& edge = *coedge.Edge();
  QvPtr<QvgCurve> curve;
  if (QvFailed(inSpace->Copy(QvOut(curve)))) return nullptr;
  // Trim before Reverse: the interval of the edge is in the parameter of the unreversed curve.
  if ((!edge.SameIntervalAsCurve() && QvFailed(curve->Trim(edge.GetInterval()))) ||
      (coedge.OrientationWithLoop() == QvSense::kOpposite && QvFailed(curve->Reverse()))) {
    return nullptr;
  }
  return curve;
}

// Each edge is stored once, by the coedge that is its creator; any other coedge gets a reference
// with the number of the edge. 0 also means that the edge already has its curve or lacks an end.
int CreateXKCurve(const QvXKPacking& packing, const QvFace& face, const QvCoEdge& coedge,
                  std::unique_ptr<QvXKCurve>& stored) {
  const QvXKEdge* const edge = packing.XKGetTarget(coedge.Edge());
  if (!edge) return 0;
  if (edge->Creator() != &coedge) {
    stored = std::make_unique<QvXKCurve>(edge->Index());
    return 1;
  }
  if (edge->GetXKCurve() || !edge->Start() || !edge->End()) return 0;
  QvgVector3d start = edge->Start()->Point3d(), end = edge->End()->Point3d();
  if (!stRoundEnds(packing, start, end)) return 0;
  // Comes before the test for length, which a point would fail.
  if (coedge.IsPoint()) {  // a pole or a tip
    stored = std::make_unique<QvXKLine>(start, end);
    return 1;
  }
  const QvPtr<QvgCurve> curve = QvXKCurveAlongLoop(face, coedge);
  if (!curve || !stHasLength(*curve)) return 0;
  const Task task{packing, *curve, start, end};
  const QvXKFace* const record = packing.XKGetTarget(&face);
  // A true line or circle needs no help from the face, so it takes the general way even on an iso
  // face.
  const bool isKnown = QvCast<QvgLine>(curve.Value()) || QvCast<QvgCircle>(curve.Value());
  return record && record->IsIsoFace() && !isKnown
             ? stCreateSide(task, face, coedge, *record, stored)
             : stCreate(task, stored);
}
