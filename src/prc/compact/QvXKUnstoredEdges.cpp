#include "prc/compact/QvXKUnstoredEdges.h"

#include <cmath>
#include <optional>

#include "brep/QvCoEdge.h"
#include "brep/QvEdge.h"
#include "brep/QvLoop.h"
#include "brep/QvVertex.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "prc/compact/QvXKCurve.h"

namespace {

QvPtr<QvVertex> First(const QvCoEdge& side) {
  return side.OrientationWithLoop() == QvSense::kSame ? side.Start() : side.End();
}
QvPtr<QvVertex> Last(const QvCoEdge& side) {
  return side.OrientationWithLoop() == QvSense::kSame ? side.End() : side.Start();
}
void Turn(QvCoEdge& side) { side.SetOrientationWithLoop(Opposite(side.OrientationWithLoop())); }

// The senses of sides that other faces use too follow from these faces.  Where one of them says
// something wrong, the first two sides don't meet.
void LetSidesMeet(QvCoEdge& first, QvCoEdge& second) {
  const auto meet = [&] { return Last(first) == First(second); };
  if (meet()) return;
  Turn(first);
  if (meet()) return;
  Turn(second);
  if (meet()) return;
  Turn(first);
  if (meet()) return;
  Turn(second);  // as it was
}

// A side that another face has made may lead back, too: see QvXKBrepDataReader::FollowLoops.
void LeadOn(QvCoEdge& side, const QvPtr<QvVertex>& vertex, bool isEnd) {
  if (side.Start() != side.End() && (isEnd ? First(side) : Last(side)) == vertex) Turn(side);
}

// A stored side from `start` to `end`, and where the opposite one begins and ends beside it.
struct Pair {
  const QvCoEdge& stored;
  QvgVector3d start, end;
  QvgVector3d newStart, newEnd;
  QvgVector3d shift;  // of the side as a whole, where it keeps its shape
};

// What a surface turns about.
struct Axis {
  QvgVector3d point;
  QvgVector3d direction;

  QvgVector3d FootOf(const QvgVector3d& p) const {
    return point + (p - point).dot(direction) * direction;
  }
};

enum_QvStatus Move(QvgCurve& curve, const QvgVector3d& way) {
  QvgAxis2Placement placement;
  QV_RETURN_IF_FAILED(placement.Init(way, {1, 0, 0}, {0, 1, 0}, /*fromZ=*/false));
  return curve.Transform(placement, nullptr);
}

// The circle round the axis that passes both points.
enum_QvStatus MakeParallel(const Axis& axis, const Pair& pair, QvgCircle& circle) {
  const QvgVector3d centre = (axis.FootOf(pair.newStart) + axis.FootOf(pair.newEnd)) / 2.0;
  const double radius = (pair.newStart.Distance(centre) + pair.newEnd.Distance(centre)) / 2.0;
  QvgAxis2Placement placement;
  QvgVector3d scale;
  double old = 0.0;
  QV_RETURN_IF_FAILED(circle.GetData(placement, old, scale));
  circle.SetRadii(radius, radius);
  return Move(circle, centre - placement.GetLocation());
}

// Turns the stored side about the axis into the opposite one.  An end may lie on the axis; the
// other one tells then.
enum_QvStatus FindRotation(const Axis& axis, const Pair& pair, QvgAxis2Placement& rotation) {
  QvgVector3d from = pair.start - axis.FootOf(pair.start);
  QvgVector3d to = pair.newStart - axis.FootOf(pair.newStart);
  const QvgVector3d fromEnd = pair.end - axis.FootOf(pair.end);
  if (fromEnd.lengthSqr() > from.lengthSqr()) {
    from = fromEnd;
    to = pair.newEnd - axis.FootOf(pair.newEnd);
  }
  const double angle = std::atan2((from * to).dot(axis.direction), from.dot(to));
  return rotation.Rotate(axis.point, axis.direction, angle);
}

enum_QvStatus MakeMeridian(const Axis& axis, const Pair& pair, QvgCurve& curve) {
  QvgAxis2Placement rotation;
  QV_RETURN_IF_FAILED(FindRotation(axis, pair, rotation));
  return curve.Transform(rotation, nullptr);
}

// The curve opposite to the stored one, still in the same direction.  `isParallel` tells whether it
// runs round the axis, for surfaces that have one.
enum_QvStatus MakeOpposite(const QvgSurface& surface, const std::optional<Axis>& axis,
                           bool isParallel, const Pair& pair, QvPtr<QvgCurve>& curve) {
  const QvPtr<QvgCurve> stored = pair.stored.Curve3d();
  if (!stored) return QvReported(kStatusNullPointer);
  const bool isCircle = QvCast<QvgCircle>(stored.Value()) != nullptr;
  if (QvCast<QvgCone>(&surface) && !isCircle) {
    return QvXKMakeSegment(pair.newStart, pair.newEnd, curve);
  }
  QV_RETURN_IF_FAILED(stored->Copy(QvOut(curve)));
  if (!axis) return Move(*curve, pair.shift);
  if (!isCircle) return QvReported(kStatusInvalidInput);
  return isParallel ? MakeParallel(*axis, pair, static_cast<QvgCircle&>(*curve))
                    : MakeMeridian(*axis, pair, *curve);
}

enum_QvStatus GetCircle(const QvCoEdge& side, Axis& axis) {
  const QvPtr<QvgCurve> curve = side.Curve3d();
  const auto* const circle = QvCast<QvgCircle>(curve.Value());
  QvgAxis2Placement placement;
  QvgVector3d scale;
  double radius = 0.0;
  if (!circle) return QvReported(kStatusInvalidInput);
  QV_RETURN_IF_FAILED(circle->GetData(placement, radius, scale));
  axis = {placement.GetLocation(), placement.GetZDirection()};
  return kStatusOk;
}

// Meridians lead from pole to pole at most.
enum_QvStatus IsMoreThanHalf(const Pair& side, const Axis& circle, bool& isMore) {
  const QvPtr<QvgCurve> curve = side.stored.Curve3d();
  QvgVector3d middle;
  QV_RETURN_IF_FAILED(curve->EvaluatePoint(curve->GetInterval().Mid(), QvgMath::TolEvalPt(),
                                           /*onExtension=*/false, middle));
  const QvgVector3d toStart = side.start - circle.point;
  isMore = toStart.dot(middle - circle.point) < -0.1 * toStart.lengthSqr();
  return kStatusOk;
}

// How far the stored side, turned about the axis, ends from the opposite one.
enum_QvStatus FindMiss(const Axis& axis, const Pair& pair, double& miss) {
  QvgAxis2Placement rotation;
  QvgVector3d start, end;
  QV_RETURN_IF_FAILED(FindRotation(axis, pair, rotation));
  QV_RETURN_IF_FAILED(rotation.TransformPoint(pair.start, start));
  QV_RETURN_IF_FAILED(rotation.TransformPoint(pair.end, end));
  miss = start.Distance(pair.newStart) + end.Distance(pair.newEnd);
  return kStatusOk;
}

// The axis of a surface that has one, and which of the two stored sides run round it.
struct Turning {
  std::optional<Axis> axis;
  bool isParallel[2] = {true, true};
};

// A cone turns about its circle's own axis.  On a torus and a ball one of the two circles runs
// round the axis and the other one leads through it.
enum_QvStatus FindTurning(const QvgSurface& surface, const Pair (&pairs)[2], Turning& turning) {
  if (const auto* const torus = QvCast<QvgTorus>(&surface)) {
    QvgAxis2Placement placement;
    QvgVector3d scale;
    double majorRadius = 0.0, minorRadius = 0.0;
    QV_RETURN_IF_FAILED(torus->GetData(placement, majorRadius, minorRadius, scale));
    turning.axis = {placement.GetLocation(), placement.GetZDirection()};
    Axis first;
    QV_RETURN_IF_FAILED(GetCircle(pairs[0].stored, first));
    const bool isFirst = std::fabs(first.direction.dot(turning.axis->direction)) > 0.707;
    turning.isParallel[isFirst ? 1 : 0] = false;
  } else if (QvCast<QvgSphere>(&surface)) {
    // A ball has no axis of its own: the patch tells.  About the axis of a parallel, one meridian
    // turns into the other.
    Axis circles[2];
    double miss[2];
    for (int i = 0; i < 2; ++i) {
      bool isParallel = false;
      QV_RETURN_IF_FAILED(GetCircle(pairs[i].stored, circles[i]));
      QV_RETURN_IF_FAILED(IsMoreThanHalf(pairs[i], circles[i], isParallel));
      QV_RETURN_IF_FAILED(FindMiss(circles[i], pairs[1 - i], miss[i]));
      if (isParallel) miss[i] = -1.0;
    }
    const bool isFirst = miss[0] <= miss[1];
    turning.axis = circles[isFirst ? 0 : 1];
    turning.isParallel[isFirst ? 1 : 0] = false;
  } else if (QvCast<QvgCone>(&surface)) {
    for (const Pair& pair : pairs) {
      Axis axis;
      if (!QvFailed(GetCircle(pair.stored, axis))) turning.axis = axis;
    }
  }
  return kStatusOk;
}

}  // namespace

enum_QvStatus QvXKCreateUnstoredEdges(QvFace& face, const bool (&isNew)[2],
                                      const QvPtr<QvVertex>& corner) {
  const QvSArray<QvPtr<QvCoEdge>>& sides = face.Loops()[0]->CoEdges();
  LetSidesMeet(*sides[0], *sides[1]);
  if (!isNew[0]) LeadOn(*sides[2], Last(*sides[1]), /*isEnd=*/false);
  if (!isNew[1]) LeadOn(*sides[3], First(*sides[0]), /*isEnd=*/true);
  const QvPtr<QvVertex> t = !isNew[1] ? First(*sides[3]) : !isNew[0] ? Last(*sides[2]) : corner;
  const QvPtr<QvVertex> corners[4] = {First(*sides[0]), Last(*sides[0]), Last(*sides[1]), t};
  QvgVector3d points[4];
  for (int i = 0; i < 4; ++i) {
    if (!corners[i]) return QvReported(kStatusNullPointer);
    points[i] = corners[i]->Point3d();
  }
  const auto& [w, k, m, last] = points;
  const Pair pairs[2] = {{*sides[0], w, k, last, m, m - k}, {*sides[1], k, m, w, last, w - k}};

  const QvgSurface& surface = *face.Surface();
  Turning turning;
  QV_RETURN_IF_FAILED(FindTurning(surface, pairs, turning));
  for (int i = 0; i < 2; ++i) {
    if (!isNew[i]) continue;
    QvPtr<QvgCurve> curve;
    QV_RETURN_IF_FAILED(
        MakeOpposite(surface, turning.axis, turning.isParallel[i], pairs[i], curve));
    // The loop runs through opposite sides in opposite directions, and along a new edge.
    const QvPtr<QvVertex>&start = corners[2 + i], &end = corners[(3 + i) % 4];
    if (sides[i]->OrientationWithLoop() == QvSense::kSame) QV_RETURN_IF_FAILED(curve->Reverse());
    QvgVector3d begin;
    QV_RETURN_IF_FAILED(curve->EvaluatePoint(curve->GetInterval().Min(), 1e-6,
                                             /*onExtension=*/false, begin));
    if (begin.Distance(start->Point3d()) > begin.Distance(end->Point3d())) {
      QV_RETURN_IF_FAILED(curve->Reverse());
    }
    const QvPtr<QvEdge>& edge = sides[2 + i]->Edge();
    edge->SetCurve(curve);
    edge->SetStart(start);
    edge->SetEnd(end);
  }
  return kStatusOk;
}
