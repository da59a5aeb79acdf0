#include "tessellation/delaunay/DlSegments.h"

#include <algorithm>

#include "foundation/QvLimits.h"
#include "tessellation/data/QvPoolOfPoints.h"
#include "tessellation/delaunay/DlInsertion.h"
#include "tessellation/delaunay/DlPredicates.h"

static unsigned int stAddPoint(DlMeshState& mesh, const QvgVector2d& uv, const QvgVector3d& point,
                               QvPoolOfPoints& pool, const DlVertex* end = nullptr) {
  if (mesh.VertexCount() / 16 > kMaxCrossingVertices / 16 + mesh.inputVertexCount) {
    throw QvDelaunayException();
  }
  return end ? mesh.AddVertex(uv, QvgVector3d(end->point3d), int(end->pointIndex))
             : mesh.AddVertex(uv, point, pool.Add(point));
}

namespace {

enum class Direction { kBetween, kThroughApex, kThroughDestination };

// The fan of triangles about a vertex, turned until one holds the direction to a point.
class DirectionSearch {
 public:
  DirectionSearch(DlMeshState& mesh, DlOrientedTriangle& t, const QvgVector2d& target)
      : m_mesh(mesh),
        m_t(t),
        m_start(mesh.Point(mesh.Origin(t))),
        m_target(mesh.NearestCopy(target, m_start)),
        m_apexShift(mesh.Apex(t).Tag()),
        m_destinationShift(mesh.Destination(t).Tag()) {}

  Direction Find() {
    // A corner that lies nearly on the way counts as on it.  The more searches a segment takes, the
    // more its vertices may be off it by rounding.
    const double count = ++m_mesh.directionSearchCount;
    const double tolerance = count * count * 1e-10;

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
    if (std::fabs(left) <= tolerance) return Direction::kThroughApex;
    return std::fabs(right) <= tolerance ? Direction::kThroughDestination : Direction::kBetween;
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

static Direction stFindDirection(DlMeshState& mesh, DlOrientedTriangle& t, unsigned int target) {
  return DirectionSearch(mesh, t, mesh.Point(target)).Find();
}

// Moves a vertex that the segment runs through onto the segment's straight line in space.
static void stSnapToSegmentChord(DlMeshState& mesh, unsigned int vertex, QvPoolOfPoints& pool) {
  if (!mesh.snapCollinearVertices) return;
  const QvgVector3d start = mesh.Vertex(mesh.currentSegmentStart).point3d;
  const QvgVector3d d = mesh.Vertex(mesh.currentSegmentEnd).point3d - start;
  if (QvgMath::IsZero(d.x) && QvgMath::IsZero(d.y) && QvgMath::IsZero(d.z)) return;
  DlVertex& moved = mesh.Vertex(vertex);
  moved.point3d = start + d * ((moved.point3d - start).dot(d) / d.dot(d));
  for (int axis = 0; axis < 3; ++axis) {
    pool.Coord()[moved.pointIndex + axis] = static_cast<float>(moved.point3d[axis]);
  }
}

// The end of a segment that is as good as the point where it crosses another one.  Two edges may miss
// their common vertex by its tolerance and cross beside it; the neighbours know only the vertex.
static const DlVertex* stFindEndAt(const DlMeshState& mesh, const QvgVector3d& point,
                                   std::initializer_list<unsigned int> ends) {
  for (const unsigned int end : ends) {
    const DlVertex& vertex = mesh.Vertex(end);
    if (vertex.point3d.Distance(point) <= mesh.vertexTolerance) return &vertex;
  }
  return nullptr;
}

// Where the segment from the triangle's apex to the target crosses the subsegment on the triangle's
// edge, both get a vertex.  The triangle is then seen from there to the old apex.
static void stSplitAtCrossing(DlMeshState& mesh, DlOrientedTriangle& t, DlOrientedSubseg crossed,
                              unsigned int target, QvPoolOfPoints& pool) {
  const DlCorner origin = mesh.Origin(t), destination = mesh.Destination(t), apex = mesh.Apex(t);
  const QvgVector2d a = mesh.Point(origin), b = mesh.Point(destination), s = mesh.Point(apex);
  const QvgVector2d end = mesh.NearestCopy(mesh.Point(target), s);
  const QvgVector2d edge = b - a, way = end - s, back = a - end;
  const double denominator = edge.y * way.x - edge.x * way.y;
  if (denominator == 0.0) throw QvDelaunayException();
  const double split = (way.y * back.x - way.x * back.y) / denominator;

  const QvgVector3d from = mesh.Vertex(origin.Vertex()).point3d;
  const QvgVector3d to = mesh.Vertex(destination.Vertex()).point3d;
  const QvgVector3d point = from + split * (to - from);
  const unsigned int vertex = stAddPoint(
      mesh, mesh.Wrapped(a + split * edge), point, pool,
      stFindEndAt(mesh, point, {origin.Vertex(), destination.Vertex(), mesh.currentSegmentStart,
                                mesh.currentSegmentEnd}));
  mesh.boundaryTangled = true;
  if (stInsertVertex(mesh, vertex, t, &crossed) != DlInsertion::kInserted) {
    throw QvDelaunayException();
  }

  stFindDirection(mesh, t, apex.Vertex());
  if (mesh.Apex(t).Vertex() == apex.Vertex()) {
    t = mesh.NextAroundOrigin(t);
  } else if (mesh.Destination(t).Vertex() != apex.Vertex()) {
    throw QvDelaunayException();
  }
}

// Follows the segment from the triangle's origin to the target, and puts subsegments on the edges
// that lie on it.  True when it arrives.  False when an edge that is free bars the way: the
// triangle's origin is then the last vertex reached.
static bool stScoutSegment(DlMeshState& mesh, DlOrientedTriangle& t, unsigned int target,
                           QvPoolOfPoints& pool, bool fromFirstEnd) {
  for (;;) {
    const Direction direction = stFindDirection(mesh, t, target);
    if (++mesh.scoutStepCount > 501) {
      mesh.scoutStepCount = 0;
      throw QvDelaunayException();
    }
    const unsigned int destination = mesh.Destination(t).Vertex(), apex = mesh.Apex(t).Vertex();
    if (apex == target || destination == target) {
      // At a seam a triangle can hold the target twice.
      const bool isApex =
          apex == target && (destination != target || direction == Direction::kThroughApex);
      stInsertSubseg(mesh, isApex ? t.Prev() : t, isApex != fromFirstEnd);
      if (isApex) t = t.Prev();
      return true;
    }
    switch (direction) {
      case Direction::kThroughApex:
        t = t.Prev();
        stInsertSubseg(mesh, t, !fromFirstEnd);
        stSnapToSegmentChord(mesh, apex, pool);
        break;
      case Direction::kThroughDestination:
        stInsertSubseg(mesh, t, fromFirstEnd);
        t = t.Next();
        stSnapToSegmentChord(mesh, destination, pool);
        break;
      case Direction::kBetween: {
        DlOrientedTriangle barring = t.Next();
        const DlOrientedSubseg subseg = mesh.EdgeSubseg(barring);
        if (subseg.IsNone()) return false;
        stSplitAtCrossing(mesh, barring, subseg, target, pool);
        t = barring;
        stInsertSubseg(mesh, t, !fromFirstEnd);
        break;
      }
    }
  }
}

// Finds the triangle whose origin the vertex is.
static DlOrientedTriangle stFindTriangleAt(DlMeshState& mesh, unsigned int vertex,
                                           const DlOrientedTriangle* hint = nullptr) {
  const QvgVector2d uv = mesh.Point(vertex);
  DlOrientedTriangle t = stLocateStart(mesh, uv, hint);
  if (stLocatePoint(mesh, uv, t) != DlLocation::kOnVertex) throw QvDelaunayException();
  return t;
}

// The vertex in the middle between two others: a new one, unless one stands there.
static unsigned int stInsertMidpoint(DlMeshState& mesh, unsigned int first, unsigned int second,
                                     QvPoolOfPoints& pool, DlOrientedTriangle& t) {
  const QvgVector2d uv = mesh.Point(first);
  const QvgVector2d middle = mesh.Wrapped((uv + mesh.NearestCopy(mesh.Point(second), uv)) * 0.5);
  const unsigned int vertex = stAddPoint(
      mesh, middle, (mesh.Vertex(first).point3d + mesh.Vertex(second).point3d) * 0.5, pool);
  t = stLocateStart(mesh, middle);
  DlInsertion result = stInsertVertex(mesh, vertex, t);
  if (result == DlInsertion::kOnVertex) {
    mesh.VertexDealloc(vertex);
    return mesh.Origin(t).Vertex();
  }
  if (result == DlInsertion::kOnSubseg) {
    const DlOrientedSubseg subseg = mesh.EdgeSubseg(t);
    result = stInsertVertex(mesh, vertex, t, &subseg);
  }
  if (result != DlInsertion::kInserted) throw QvDelaunayException();
  return vertex;
}

// Forces a segment in through the middle, then both halves.
static void stConformSegment(DlMeshState& mesh, unsigned int first, unsigned int second, int depth,
                             QvPoolOfPoints& pool) {
  if (depth > 500) throw QvDelaunayException();
  mesh.scoutStepCount = 0;
  DlOrientedTriangle toFirst;
  const unsigned int middle = stInsertMidpoint(mesh, first, second, pool, toFirst);
  mesh.directionSearchCount = 0;
  const bool firstDone = stScoutSegment(mesh, toFirst, first, pool, false);
  DlOrientedTriangle toSecond = stFindTriangleAt(mesh, middle, &toFirst);
  mesh.directionSearchCount = 0;
  const bool secondDone = stScoutSegment(mesh, toSecond, second, pool, true);

  // The same ends once more would never end.
  if (!firstDone) {
    const unsigned int reached = mesh.Origin(toFirst).Vertex();
    if (reached == second) return;
    stConformSegment(mesh, first, reached, depth + 1, pool);
  }
  if (!secondDone) {
    const unsigned int reached = mesh.Origin(toSecond).Vertex();
    if (reached != first) stConformSegment(mesh, reached, second, depth + 1, pool);
  }
}

static void stInsertSegment(DlMeshState& mesh, unsigned int first, unsigned int second,
                            QvPoolOfPoints& pool) {
  mesh.currentSegmentStart = first;
  mesh.currentSegmentEnd = second;
  DlOrientedTriangle t = stFindTriangleAt(mesh, first);
  mesh.directionSearchCount = mesh.scoutStepCount = 0;
  if (stScoutSegment(mesh, t, second, pool, true)) return;
  const unsigned int reached = mesh.Origin(t).Vertex();

  t = stFindTriangleAt(mesh, second, &t);
  mesh.directionSearchCount = mesh.scoutStepCount = 0;
  if (stScoutSegment(mesh, t, reached, pool, false)) return;
  stConformSegment(mesh, reached, mesh.Origin(t).Vertex(), 0, pool);
}

enum_QvStatus stInsertSegmentByNumbers(DlMeshState& mesh, unsigned int first, unsigned int second,
                                       QvPoolOfPoints& pool) {
  if (first == 0 || second == 0) return kStatusSevere;
  if (first != second) stInsertSegment(mesh, first, second, pool);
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
