#include "tessellation/delaunay/DlSegments.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "foundation/QvBudget.h"
#include "foundation/QvLimits.h"
#include "tessellation/data/QvPoolOfPoints.h"
#include "tessellation/delaunay/DlInsertion.h"
#include "tessellation/delaunay/DlPredicates.h"

static unsigned int stAddPoint(DlMeshState& mesh, const QvgVector2d& uv, const QvgVector3d& point,
                               QvPoolOfPoints& pool, const DlVertex* end = nullptr) {
  const bool isTooMany = mesh.VertexCount() / 2 > kMaxCrossingVertices / 2 + mesh.inputVertexCount;
  if (isTooMany || !theTessellatedPoints.Take(1)) throw QvDelaunayException();
  return end ? mesh.AddVertex(uv, QvgVector3d(end->point3d), int(end->pointIndex))
             : mesh.AddVertex(uv, point, pool.Add(point));
}

namespace {

// A vertex as another one sees it: its copy so many periods further on.  Chosen once for a whole
// segment, since two ways are equally long when it takes half a period.
struct Target {
  unsigned int vertex = 0;
  DlShift shift;
};

enum class Direction { kBetween, kThroughApex, kThroughDestination };

// The fan of triangles about a vertex, turned until one holds the direction to a point.
class DirectionSearch {
 public:
  DirectionSearch(DlMeshState& mesh, DlOrientedTriangle& t, const Target& target)
      : m_mesh(mesh),
        m_t(t),
        m_start(mesh.Point(mesh.Origin(t))),
        m_target(mesh.Point(target.vertex, target.shift + mesh.Origin(t).Tag())),
        m_apexShift(mesh.Apex(t).Tag()),
        m_destinationShift(mesh.Destination(t).Tag()) {}

  Direction Find() {
    // A corner that lies nearly on the way counts as on it.  The more searches a segment takes, the
    // more its vertices may be off it by rounding.
    const double count = ++m_mesh.directionSearchCount;
    const double tolerance = count * count * 1e-10;
    const auto isOnWay = [&](double side, DlCorner corner) {
      return std::fabs(side) <= (corner.Vertex() <= m_mesh.lastOfOutline ? tolerance : 0.0);
    };

    double left = LeftOfApex(), right = RightOfDestination();
    bool turnLeft = left > 0.0, turnRight = right > 0.0;
    if (turnLeft && turnRight) {  // the point lies behind
      turnLeft = !m_mesh.NextAroundOrigin(m_t).IsOuter();
      turnRight = !turnLeft;
    }
    if (turnLeft) {
      for (; left > 0.0; left = LeftOfApex()) {
        right = left;
        TurnLeft();
      }
    } else if (turnRight) {
      for (; right > 0.0; right = RightOfDestination()) {
        left = right;
        TurnRight();
      }
    }
    if (isOnWay(left, m_mesh.Apex(m_t))) return Direction::kThroughApex;
    return isOnWay(right, m_mesh.Destination(m_t)) ? Direction::kThroughDestination
                                                   : Direction::kBetween;
  }

 private:
  double LeftOfApex() const {
    return stCounterClockwise(m_target, m_start,
                              m_mesh.Point(m_mesh.Apex(m_t).Vertex(), m_apexShift));
  }
  double RightOfDestination() const {
    return stCounterClockwise(m_start, m_target,
                              m_mesh.Point(m_mesh.Destination(m_t).Vertex(), m_destinationShift));
  }

  void TurnLeft() {
    m_t = m_mesh.NextAroundOrigin(m_t);
    CheckTurn();
    m_destinationShift = m_apexShift;
    m_apexShift = m_mesh.Apex(m_t).Tag() + m_apexShift - m_mesh.Destination(m_t).Tag();
    CheckShift(m_apexShift);
  }
  void TurnRight() {
    m_t = m_mesh.PrevAroundOrigin(m_t);
    CheckTurn();
    m_apexShift = m_destinationShift;
    m_destinationShift =
        m_mesh.Destination(m_t).Tag() + m_destinationShift - m_mesh.Apex(m_t).Tag();
    CheckShift(m_destinationShift);
  }
  void CheckTurn() {
    if (m_t.IsOuter() || m_mesh.IsEndless(++m_turns, 1001)) throw QvDelaunayException();
    m_mesh.PayForStep(m_turns);
  }
  static void CheckShift(DlShift shift) {
    if (std::abs(shift.u) > 100 || std::abs(shift.v) > 100) throw QvDelaunayException();
  }

  DlMeshState& m_mesh;
  DlOrientedTriangle& m_t;
  const QvgVector2d m_start, m_target;
  DlShift m_apexShift, m_destinationShift;
  unsigned int m_turns = 0;
};

}  // namespace

// The copy of a place that a vertex sees, from the place in the domain's own period.
static DlShift stShiftBetween(const QvgVector2d& own, const QvgVector2d& copy) {
  const auto sign = [](double difference) { return (difference > 0.0) - (difference < 0.0); };
  return {sign(copy.x - own.x), sign(copy.y - own.y)};
}

static Target stNearestCopy(const DlMeshState& mesh, unsigned int vertex, const QvgVector2d& to) {
  const QvgVector2d& uv = mesh.Point(vertex);
  return {vertex, stShiftBetween(uv, mesh.NearestCopy(uv, to))};
}

// Moves a vertex that the segment runs through onto the segment's straight line in space.
static void stSnapToSegmentChord(DlMeshState& mesh, unsigned int vertex, QvPoolOfPoints& pool) {
  if (!mesh.snapCollinearVertices) return;
  const QvgVector3d start = mesh.Vertex(mesh.currentSegmentStart).point3d;
  const QvgVector3d d = mesh.Vertex(mesh.currentSegmentEnd).point3d - start;
  if (QvgMath::IsZero(d.x) && QvgMath::IsZero(d.y) && QvgMath::IsZero(d.z)) return;
  DlVertex& moved = mesh.Vertex(vertex);
  const QvgVector3d foot = start + d * ((moved.point3d - start).dot(d) / d.dot(d));
  // Where outlines are tangled, segments run through vertices that are nowhere near them in space.
  // These belong to the neighbours, too.
  constexpr double kMostOfLength = 0.25;
  if (foot.SquareDistance(moved.point3d) > kMostOfLength * kMostOfLength * d.dot(d)) return;
  moved.point3d = foot;
  for (int axis = 0; axis < 3; ++axis) {
    pool.Coord()[moved.pointIndex + axis] = static_cast<float>(moved.point3d[axis]);
  }
}

// Follows the segment from the triangle's origin to the target, and puts subsegments on the edges
// that lie on it.  True when it arrives.  False when another edge bars the way: the triangle's
// origin is then the last vertex reached, and the target is seen from there.
static bool stScoutSegment(DlMeshState& mesh, DlOrientedTriangle& t, Target& target,
                           QvPoolOfPoints& pool) {
  for (;;) {
    const Direction direction = DirectionSearch(mesh, t, target).Find();
    if (mesh.IsEndless(++mesh.scoutStepCount, 501)) throw QvDelaunayException();
    const DlShift origin = mesh.Origin(t).Tag();
    const DlCorner destination = mesh.Destination(t), apex = mesh.Apex(t);
    const auto isTarget = [&](DlCorner corner) {
      return corner.Vertex() == target.vertex && corner.Tag() - origin == target.shift;
    };
    const bool isArrived = isTarget(apex) || isTarget(destination);
    if (!isArrived && direction == Direction::kBetween) return false;

    const bool takesApex = isArrived ? isTarget(apex) : direction == Direction::kThroughApex;
    const DlCorner reached = takesApex ? apex : destination;
    if (takesApex) t = t.Prev();
    stInsertSubseg(mesh, t, /*runsAlong=*/!takesApex);
    if (isArrived) return true;
    if (!takesApex) t = t.Next();
    target.shift = target.shift - (reached.Tag() - origin);
    stSnapToSegmentChord(mesh, reached.Vertex(), pool);
  }
}

// The end of a segment that is as good as the point where it crosses another one.  Two edges may
// miss their common vertex by its tolerance and cross beside it; the neighbours know only the
// vertex.
static const DlVertex* stFindEndAt(const DlMeshState& mesh, const QvgVector3d& point,
                                   std::initializer_list<unsigned int> ends) {
  for (const unsigned int end : ends) {
    const DlVertex& vertex = mesh.Vertex(end);
    if (vertex.point3d.Distance(point) <= mesh.vertexTolerance) return &vertex;
  }
  return nullptr;
}

// The edges between a vertex and the next one on a segment.  Free ones are flipped out of the way,
// and a subsegment is cut where the way crosses it.
//
// An edge can be flipped where its two triangles make a convex quadrangle.  Of all corners beside
// the segment take the farthest one: its angle is convex, and the corners that its barring edges
// lead to lie beyond the segment, so that one of these edges can be flipped; the new edge does not
// lead to that corner any more.  So a flip is allowed where the farther end of the new edge is
// nearer than that of the old one, or where the new one bars no longer.  Then some flip is always
// left, and they come to an end.
namespace {
class WayOpener {
 public:
  /// The triangle's origin is the start, and its opposite edge bars the way.
  WayOpener(DlMeshState& mesh, DlOrientedTriangle t, const Target& target)
      : m_mesh(mesh),
        m_start(mesh.Point(mesh.Origin(t).Vertex())),
        m_end(mesh.Point(target.vertex, target.shift)),
        m_barring{BarringFrom(t)} {}

  /// Where the segment crosses another one before it comes to a vertex, both get one; it is seen
  /// from the start.  No vertex when it crosses none.
  Target SplitAtCrossing(QvPoolOfPoints& pool) {
    do {
      const Edge& edge = m_barring.back();
      if (!m_mesh.EdgeSubseg(edge.t).IsNone()) return Split(edge, pool);
    } while (Advance());
    m_barring.resize(1);
    return {};
  }

  /// Lists the triangles that it changes.  False when rounding or a seam leaves no flip; the mesh
  /// is sound in any case.
  bool Open(std::vector<unsigned int>& changed) {
    const auto isEndless = [&] { return m_mesh.IsEndless(changed.size(), 20000); };
    for (bool isAny = true; isAny && !isEndless();) {
      isAny = false;
      while (!isEndless()) {  // across seams flips may undo each other
        const Edge edge = m_barring.back();
        if (Flip(edge, changed)) {
          isAny = true;
          m_barring.pop_back();
          if (m_barring.empty()) {
            // The new edge leads from the start to the far corner, with a triangle on either side.
            const DlOrientedTriangle right = edge.t.Next(), left = m_mesh.Opposite(edge.t);
            const double side = At(m_mesh.Apex(right), BarringFrom(right).frame).side;
            if (side == 0.0) return true;
            m_barring.push_back(BarringFrom(side > 0.0 ? right : left));
            continue;
          }
        }
        if (!Advance()) break;
      }
      m_barring.resize(1);
    }
    return false;
  }

 private:
  // A barring edge, seen from the start: it runs from the right of the segment to its left.
  struct Edge {
    DlOrientedTriangle t;
    DlShift frame;
  };
  struct Corner {
    QvgVector2d uv;
    double side;  // positive on the left
  };

  Edge BarringFrom(DlOrientedTriangle t) const {
    return {t.Next(), DlShift() - m_mesh.Origin(t).Tag()};
  }
  QvgVector2d Place(DlCorner corner, DlShift frame) const {
    return m_mesh.Point(corner.Vertex(), corner.Tag() + frame);
  }
  Corner At(DlCorner corner, DlShift frame) const {
    // As near as that a search counts a corner as on its way.
    constexpr double kOnWay = 0.5e-10;
    const QvgVector2d uv = Place(corner, frame);
    const double side = stCounterClockwise(m_start, m_end, uv);
    return {uv, corner.Vertex() <= m_mesh.lastOfOutline && std::fabs(side) <= kOnWay ? 0.0 : side};
  }
  // How far a corner is from the segment; of equally far ones, how far along.
  std::pair<double, double> Distance(const Corner& corner) const {
    return {std::fabs(corner.side), (corner.uv - m_start).dot(m_end - m_start)};
  }

  // The triangle beyond a barring edge, in the same frame.
  Edge Beyond(const Edge& edge) const {
    const DlOrientedTriangle t = m_mesh.Opposite(edge.t);
    return {t, edge.frame + m_mesh.Origin(edge.t).Tag() - m_mesh.Destination(t).Tag()};
  }

  // Goes on to the next barring edge.  False at the end of the way.  The outlines of a damaged file
  // may cross thousands of edges with each of thousands of segments; sound ones cross some dozens.
  bool Advance() {
    constexpr std::size_t kUsual = 100;
    if (m_barring.size() > kUsual && !theSearchEffort.Spend(1)) throw QvDelaunayException();
    const Edge beyond = Beyond(m_barring.back());
    if (beyond.t.IsOuter() || m_mesh.IsEndless(m_barring.size(), 1000)) return false;
    const Corner far = At(m_mesh.Apex(beyond.t), beyond.frame);
    if (far.side == 0.0) return false;
    m_barring.push_back({far.side > 0.0 ? beyond.t.Next() : beyond.t.Prev(), beyond.frame});
    return true;
  }

  Target Split(const Edge& edge, QvPoolOfPoints& pool) {
    DlOrientedTriangle t = edge.t;
    const DlOrientedSubseg crossed = m_mesh.EdgeSubseg(t);
    const DlCorner origin = m_mesh.Origin(t), destination = m_mesh.Destination(t);
    const QvgVector2d a = Place(origin, edge.frame), b = Place(destination, edge.frame);
    const double sideA = stCounterClockwise(m_start, m_end, a);
    const double sideB = stCounterClockwise(m_start, m_end, b);
    const double split = sideA / (sideA - sideB);
    if (!(split >= 0.0 && split <= 1.0)) throw QvDelaunayException();
    // Where segments have crossed before, a vertex lies beside both by rounding.  Those that come
    // back go through it: with another one so near, the way would lead round in circles.
    constexpr double kRounding = 1e-9;
    if (std::min(split, 1.0 - split) < kRounding) {
      const DlCorner end = split < 0.5 ? origin : destination;
      return {end.Vertex(), end.Tag() + edge.frame};
    }
    const QvgVector2d crossing = a + split * (b - a), uv = m_mesh.Wrapped(crossing);
    m_mesh.boundaryTangled = true;

    const QvgVector3d from = m_mesh.Vertex(origin.Vertex()).point3d;
    const QvgVector3d to = m_mesh.Vertex(destination.Vertex()).point3d;
    const QvgVector3d point = from + split * (to - from);
    const DlVertex* const end =
        stFindEndAt(m_mesh, point, {origin.Vertex(), destination.Vertex(),
                                    m_mesh.currentSegmentStart, m_mesh.currentSegmentEnd});
    NoteCrossing(crossed, end);
    const unsigned int vertex = stAddPoint(m_mesh, uv, point, pool, end);
    if (stInsertVertex(m_mesh, vertex, t, &crossed) != DlInsertion::kInserted) {
      throw QvDelaunayException();
    }
    return {vertex, stShiftBetween(uv, crossing)};
  }

  // Segments have the inside on their left: so each has one end outside the other.
  void NoteCrossing(DlOrientedSubseg crossed, const DlVertex* point) {
    const unsigned int right = m_mesh.SegmentEnd(crossed.Reverse());
    const unsigned int left = m_mesh.SegmentEnd(crossed);
    if (std::max(right, left) > m_mesh.lastOfOutline) return;  // no edge of the face
    const bool runsRight = (m_mesh.SubsegMark(crossed) == 1) == (crossed.Side() == 0);
    unsigned int outside = m_mesh.currentSegmentEnd, inside = m_mesh.currentSegmentStart;
    const auto isEnd = [&](unsigned int a, unsigned int b) {
      return point && (m_mesh.Vertex(a).pointIndex == point->pointIndex ||
                       m_mesh.Vertex(b).pointIndex == point->pointIndex);
    };
    if (isEnd(right, left) && isEnd(outside, inside)) return;  // the neighbours have it, too
    if (runsRight) std::swap(outside, inside);
    m_mesh.crossings.push_back({{{outside, inside}, {right, left}}, point != nullptr});
  }

  bool Flip(const Edge& edge, std::vector<unsigned int>& changed) {
    const Edge beyond = Beyond(edge);
    if (beyond.t.IsOuter() || beyond.t.Triangle() == edge.t.Triangle() ||
        !m_mesh.EdgeSubseg(edge.t).IsNone()) {
      return false;
    }
    const Corner right = At(m_mesh.Origin(edge.t), edge.frame);
    const Corner left = At(m_mesh.Destination(edge.t), edge.frame);
    const Corner near = At(m_mesh.Apex(edge.t), edge.frame);
    const Corner far = At(m_mesh.Apex(beyond.t), beyond.frame);
    const bool isConvex = stCounterClockwise(near.uv, right.uv, far.uv) > 0.0 &&
                          stCounterClockwise(far.uv, left.uv, near.uv) > 0.0;
    if (!isConvex || !stHasPeriodsToFlip(m_mesh, edge.t)) return false;
    const bool stillBars = near.side * far.side < 0.0;
    if (stillBars && !(std::max(Distance(near), Distance(far)) <
                       std::max(Distance(left), Distance(right)))) {
      return false;
    }
    changed.push_back(edge.t.Triangle());
    changed.push_back(beyond.t.Triangle());
    m_mesh.FlipEdge(edge.t);
    return true;
  }

  DlMeshState& m_mesh;
  const QvgVector2d m_start, m_end;
  std::vector<Edge> m_barring;  // from the start on
};
}  // namespace

// A triangle whose origin the vertex is.
static DlOrientedTriangle stFindTriangleAt(DlMeshState& mesh, unsigned int vertex) {
  const QvgVector2d uv = mesh.Point(vertex);
  DlOrientedTriangle t = stLocateStart(mesh, uv);
  if (stLocatePoint(mesh, uv, t) != DlLocation::kOnVertex) throw QvDelaunayException();
  return t;
}

// The vertex in the middle of a segment, seen from its start: a new one, unless one stands there.
static Target stInsertMidpoint(DlMeshState& mesh, unsigned int start, const Target& end,
                               QvPoolOfPoints& pool) {
  const QvgVector2d middle = (mesh.Point(start) + mesh.Point(end.vertex, end.shift)) * 0.5;
  const QvgVector2d uv = mesh.Wrapped(middle);
  const DlShift shift = stShiftBetween(uv, middle);
  const unsigned int vertex = stAddPoint(
      mesh, uv, (mesh.Vertex(start).point3d + mesh.Vertex(end.vertex).point3d) * 0.5, pool);
  DlOrientedTriangle t = stLocateStart(mesh, uv);
  DlInsertion result = stInsertVertex(mesh, vertex, t);
  if (result == DlInsertion::kOnVertex) {
    mesh.VertexDealloc(vertex);
    return {mesh.Origin(t).Vertex(), shift};
  }
  if (result == DlInsertion::kOnSubseg) {
    const DlOrientedSubseg subseg = mesh.EdgeSubseg(t);
    result = stInsertVertex(mesh, vertex, t, &subseg);
  }
  if (result != DlInsertion::kInserted) throw QvDelaunayException();
  return {vertex, shift};
}

static void stInsertSegment(DlMeshState& mesh, unsigned int start, Target end, QvPoolOfPoints& pool,
                            std::vector<unsigned int>& changed, int depth = 0) {
  constexpr int kDeepest = 100;
  if (depth > kDeepest) throw QvDelaunayException();
  for (;;) {
    DlOrientedTriangle t = stFindTriangleAt(mesh, start);
    mesh.directionSearchCount = 0;
    if (stScoutSegment(mesh, t, end, pool)) return;
    start = mesh.Origin(t).Vertex();
    WayOpener way(mesh, t, end);
    Target next = way.SplitAtCrossing(pool);
    if (next.vertex == 0) {
      if (way.Open(changed)) continue;
      next = stInsertMidpoint(mesh, start, end, pool);
    }
    stInsertSegment(mesh, start, next, pool, changed, depth + 1);
    start = next.vertex;
    end.shift = end.shift - next.shift;
  }
}

enum_QvStatus stInsertSegmentByNumbers(DlMeshState& mesh, unsigned int first, unsigned int second,
                                       QvPoolOfPoints& pool, const QvgVector2d* step) {
  if (first == 0 || second == 0) return kStatusSevere;
  if (first == second) return kStatusOk;
  mesh.currentSegmentStart = first;
  mesh.currentSegmentEnd = second;
  mesh.scoutStepCount = 0;
  std::vector<unsigned int> changed;
  const QvgVector2d start = mesh.Point(first);
  stInsertSegment(mesh, first, stNearestCopy(mesh, second, step ? start + *step : start), pool,
                  changed);
  stRestoreDelaunay(mesh, changed);
  return kStatusOk;
}

// Walks about the vertex, clockwise as far as the mesh goes, then the other way.
static void stCheckVertexAlternation(DlMeshState& mesh, unsigned int vertex) {
  const QvgVector2d uv = mesh.Point(vertex);
  const DlOrientedTriangle start = [&] {
    DlOrientedTriangle t = stLocateStart(mesh, uv);
    return stLocatePoint(mesh, uv, t) == DlLocation::kOnVertex ? t : DlOrientedTriangle();
  }();
  if (start.IsOuter()) return;
  for (const bool reversed : {false, true}) {
    int last = -1;
    DlOrientedTriangle t = start;
    for (unsigned int steps = 0; !t.IsOuter() && !mesh.IsEndless(steps, 1001); ++steps) {
      const DlOrientedSubseg subseg = mesh.EdgeSubseg(t);
      if (!subseg.IsNone() && mesh.SubsegMark(subseg) != 3) {  // those run both ways
        const int leaves = (mesh.SubsegMark(subseg) == 2) == (subseg.Side() == 0);
        if (leaves == last) {
          mesh.boundaryTangled = true;
          return;
        }
        last = leaves;
      }
      t = reversed ? mesh.NextAroundOrigin(t) : mesh.PrevAroundOrigin(t);
      if (t.Triangle() == start.Triangle()) return;
    }
  }
}

void stCheckSegmentAlternation(DlMeshState& mesh) {
  if (mesh.boundaryTangled) return;
  const auto forEachEnd = [&mesh](auto work) {
    for (DlOrientedSubseg s = mesh.FirstSubseg(); !s.IsNone(); s = mesh.NextSubseg(s)) {
      work(mesh.SubsegOrigin(s));
      work(mesh.SubsegDestination(s));
    }
  };
  int most = 0;
  forEachEnd([&](unsigned int vertex) { mesh.Vertex(vertex).mark = 0; });
  forEachEnd([&](unsigned int vertex) { most = std::max(most, ++mesh.Vertex(vertex).mark); });
  if (most <= 3) return;
  forEachEnd([&](unsigned int vertex) {
    int& uses = mesh.Vertex(vertex).mark;
    if (mesh.boundaryTangled || uses <= 3 || uses % 2 != 0) return;
    stCheckVertexAlternation(mesh, vertex);
    uses = 0;  // once is enough
  });
}
