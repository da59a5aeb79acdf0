#include "tessellation/refined/FaceRefinement.h"

#include <algorithm>
#include <new>

#include "geometry/shape/QvgGeom.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/delaunay/DlPredicates.h"
#include "tessellation/refined/OutlinePieces.h"
#include "tessellation/refined/SpaceSearch.h"

// A face that wants more has no such mesh: as with an angle that no triangle can have.
static constexpr unsigned int kMostNewVertices = 10000;
// The cosine of the angle up to which two triangles count as one piece of the surface.
static constexpr double kMostBend = 0.7;
// What a triangle's height is at least in the parameter plane, as a part of its diagonal.
static constexpr double kLeastArea = 1e-6;

// The cosine of a triangle's smallest angle, which lies opposite its shortest side; 1 without
// height.
static double stTriangleAngleCosine3d(const QvgVector3d& a, const QvgVector3d& b,
                                      const QvgVector3d& c) {
  double sides[3] = {b.SquareDistance(c), c.SquareDistance(a), a.SquareDistance(b)};
  std::sort(sides, sides + 3);
  const double cosine = (sides[1] + sides[2] - sides[0]) / (2.0 * std::sqrt(sides[1] * sides[2]));
  return cosine < 1.0 ? cosine : 1.0;
}

void FaceRefinement::Start() {
  m_isStarted = true;
  for (DlOrientedTriangle t = m_mesh.FirstTriangle(); !t.IsOuter(); t = m_mesh.NextTriangle(t)) {
    List(t);
  }
  FlipListed3d();
}

void FaceRefinement::Run() {
  DlOrientedTriangle t;
  for (;;) {
    if (TakeWorst(m_far, t)) {
      CutGap(t);
    } else if (TakeWorst(m_encroached, t)) {
      ShortenOutline(t);
    } else if (TakeWorst(m_narrow, t)) {
      WidenAngle(t);
    } else {
      return;
    }
    if (m_added > kMostNewVertices) throw QvDelaunayException();
  }
}

bool FaceRefinement::IsFolded() const {
  double whole = 0.0, turned = 0.0;
  for (DlOrientedTriangle t = m_mesh.FirstTriangle(); !t.IsOuter(); t = m_mesh.NextTriangle(t)) {
    if (m_mesh.IsInfected(t)) continue;
    const QvgVector3d& origin = m_fit.Corner(m_mesh.Origin(t));
    const QvgVector3d facet =
        (m_fit.Corner(m_mesh.Destination(t)) - origin) * (m_fit.Corner(m_mesh.Apex(t)) - origin);
    const double area = facet.length();
    whole += area;
    // In its middle, since a tip has no normal.
    QvgVector3d normal;
    if (!QvFailed(m_face.surface.EvaluateNormal(
            m_face.ParametersAt(m_mesh.Wrapped(m_fit.MiddleOf(t))), QvgMath::TolEvalPt(),
            /*onExtension=*/false, normal)) &&
        normal.dot(facet) < 0.0) {
      turned += area;
    }
  }
  return turned > 0.01 * whole;
}

// What was changed since it was looked at has another entry, or none.
bool FaceRefinement::TakeWorst(Heap& heap, DlOrientedTriangle& t) {
  while (!heap.empty()) {
    const Candidate worst = heap.top();
    heap.pop();
    t = DlOrientedTriangle(worst.triangle);
    if (StateOf(t).version == worst.version) return true;
  }
  return false;
}

// ---- New vertices -------------------------------------------------------------------------------

void FaceRefinement::CutGap(DlOrientedTriangle t) {
  const MeshFit::Gap gap = m_fit.WidestGap(t);
  if (gap.distance == 0.0 || IsAtCorner(gap.place.point, t)) return;
  // Who asks for no angle gets fewer triangles.
  const Obstacle obstacle = m_limits.smallestAngle > 0.0 ? FindObstacle(t, gap.place) : Obstacle();
  if (!obstacle.encroached.IsNone() && SplitFor(t, obstacle.encroached)) return;
  // Where a pipe bends twice, the middle of an edge from end to end may lie on it.  Beside that
  // edge triangles would get narrower and narrower, until it is cut.
  const DlOrientedTriangle longest = LongestSide(t);
  MeshFit::Place middle;
  if (IsNarrowInPlane(longest) && m_mesh.EdgeSubseg(longest).IsNone() &&
      m_fit.FindMiddle(longest, middle)) {
    InsertSteinerVertex(middle, longest, /*isOnEdge=*/true);
  } else {
    InsertSteinerVertex(gap.place, gap.at, gap.isOnEdge);
  }
}

// In the parameter plane.
DlOrientedTriangle FaceRefinement::LongestSide(DlOrientedTriangle t) const {
  const auto length = [this](DlOrientedTriangle edge) {
    return m_mesh.Point(m_mesh.Origin(edge)).Distance(m_mesh.Point(m_mesh.Destination(edge)));
  };
  DlOrientedTriangle longest = t;
  for (const DlOrientedTriangle edge : {t.Next(), t.Prev()}) {
    if (length(edge) > length(longest)) longest = edge;
  }
  return longest;
}

bool FaceRefinement::IsNarrowInPlane(DlOrientedTriangle longest) const {
  const QvgVector2d a = m_mesh.Point(m_mesh.Origin(longest));
  const QvgVector2d b = m_mesh.Point(m_mesh.Destination(longest));
  return stCounterClockwise(a, b, m_mesh.Point(m_mesh.Apex(longest))) < 0.05 * (b - a).lengthSqr();
}

// As long as a corner lies in the ball over the opposite side, new vertices would be looked for
// beyond it.
void FaceRefinement::ShortenOutline(DlOrientedTriangle t) {
  for (const DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
    const DlOrientedSubseg piece = m_mesh.EdgeSubseg(edge);
    if (!piece.IsNone() && IsInBall(m_fit.Corner(m_mesh.Apex(edge)), edge)) {
      SplitBoundaryEdge(piece);
      return;
    }
  }
}

void FaceRefinement::WidenAngle(DlOrientedTriangle t) {
  const auto side = [this](DlOrientedTriangle edge) {
    return m_fit.Corner(m_mesh.Origin(edge)).SquareDistance(m_fit.Corner(m_mesh.Destination(edge)));
  };
  for (const DlOrientedTriangle edge : {t.Next(), t.Prev()}) {
    if (side(edge) < side(t)) t = edge;
  }
  // The narrow angle lies at the apex, opposite the shortest side.  What the outline itself makes
  // so narrow stays.
  const bool isHeld =
      !m_mesh.EdgeSubseg(t.Next()).IsNone() && !m_mesh.EdgeSubseg(t.Prev()).IsNone();
  MeshFit::Place place;
  if (isHeld || m_fit.IsPole(m_fit.Corner(m_mesh.Apex(t)))) return;
  if (!FindCircumcentre(t, place)) {
    // Inside a bend the surface may have no point below the centre.  To cut the longest side helps
    // as well, but beside a corner it would leave smaller and smaller ones.
    const DlOrientedTriangle longest = side(t.Next()) > side(t.Prev()) ? t.Next() : t.Prev();
    const double least = std::max(0.5 * std::sqrt(side(t)), m_limits.chordHeight);
    const auto isFar = [&](DlCorner corner) {
      return place.point.Distance(m_fit.Corner(corner)) > least;
    };
    if (m_mesh.EdgeSubseg(longest).IsNone() && m_fit.FindMiddle(longest, place) &&
        isFar(m_mesh.Origin(t)) && isFar(m_mesh.Destination(t)) && isFar(m_mesh.Apex(t))) {
      InsertSteinerVertex(place, longest, /*isOnEdge=*/true);
    }
    return;
  }

  // Where a pole is nearer to it, flips have not reached over that: new vertices would crowd there.
  const double radius = place.point.Distance(m_fit.Corner(m_mesh.Apex(t)));
  for (const QvgVector3d& pole : m_fit.Poles()) {
    if (place.point.Distance(pole) < 0.99 * radius) return;
  }
  const Obstacle obstacle = FindObstacle(t, place);
  if (!obstacle.encroached.IsNone()) {
    SplitFor(t, obstacle.encroached);
    return;
  }
  DlOrientedTriangle holder = t;
  const DlLocation location = Locate(place, holder);
  if (location == DlLocation::kOutside || m_mesh.IsInfected(holder)) {
    if (!obstacle.blocking.IsNone()) SplitFor(t, obstacle.blocking);
    return;
  }
  if (location == DlLocation::kOnVertex || IsAtCorner(place.point, holder)) return;
  const bool isOnEdge = location == DlLocation::kOnEdge;
  if (isOnEdge && !m_mesh.EdgeSubseg(holder).IsNone()) {
    SplitFor(t, m_mesh.EdgeSubseg(holder));
  } else {
    InsertSteinerVertex(
        {m_mesh.NearestCopy(place.uv, m_mesh.Point(m_mesh.Origin(holder))), place.point}, holder,
        isOnEdge);
  }
}

// Beside a pole the parameter plane tells little of what lies where.
DlLocation FaceRefinement::Locate(const MeshFit::Place& place, DlOrientedTriangle& t) const {
  if (m_fit.Poles().empty()) {
    const QvgVector2d target = m_mesh.NearestCopy(place.uv, m_mesh.Point(m_mesh.Origin(t)));
    t = stLocateStart(m_mesh, target, &t);
    return stLocatePoint(m_mesh, target, t);
  }
  const DlLocation location = stLocatePoint3d(m_mesh, place.point, m_limits.tolerance, t);
  if (location != DlLocation::kOnEdge || !m_mesh.EdgeSubseg(t).IsNone()) return location;
  // Over a ridge no triangle lies below the place, and new vertices would crowd on its edge.
  double distance = HUGE_VAL, along = 0.0;
  QvgGeomClosestPoint_SegmentPoint(m_fit.Corner(m_mesh.Origin(t)),
                                   m_fit.Corner(m_mesh.Destination(t)), place.point, distance,
                                   along);
  return distance < m_limits.tolerance ? location : DlLocation::kOutside;
}

// The point of the surface that is as far from all corners.
bool FaceRefinement::FindCircumcentre(DlOrientedTriangle t, MeshFit::Place& place) const {
  const DlCorner corners[3] = {m_mesh.Origin(t), m_mesh.Destination(t), m_mesh.Apex(t)};
  const QvgVector3d& a = m_fit.Corner(corners[0]);
  const QvgVector3d ab = m_fit.Corner(corners[1]) - a, ac = m_fit.Corner(corners[2]) - a;
  const QvgVector3d normal = ab * ac;
  const QvgVector3d toCentre = ((normal * ab) * ac.lengthSqr() + (ac * normal) * ab.lengthSqr()) *
                               (0.5 / normal.lengthSqr());
  if (!std::isfinite(toCentre.lengthSqr())) return false;
  const QvgVector2d middle =
      (m_mesh.Point(corners[0]) + m_mesh.Point(corners[1]) + m_mesh.Point(corners[2])) *
      (1.0 / 3.0);
  return m_fit.FindNearest(a + toCentre, middle, place);
}

// Looks through the triangles whose ball the place lies in, beginning with t: in them it would
// change the mesh, and no farther.
FaceRefinement::Obstacle FaceRefinement::FindObstacle(DlOrientedTriangle t,
                                                      const MeshFit::Place& place) const {
  constexpr std::size_t kMostTriangles = 1000;
  Obstacle obstacle;
  std::vector<unsigned int> reached = {t.Triangle()};
  for (std::size_t i = 0; i < reached.size() && i < kMostTriangles; ++i) {
    const DlOrientedTriangle first(reached[i]);
    for (const DlOrientedTriangle edge : {first, first.Next(), first.Prev()}) {
      const DlCorner a = m_mesh.Origin(edge), b = m_mesh.Destination(edge);
      const QvgVector3d toA = m_fit.Corner(a) - place.point, toB = m_fit.Corner(b) - place.point;
      const DlOrientedSubseg piece = m_mesh.EdgeSubseg(edge);
      if (!piece.IsNone()) {
        if (IsInBall(place.point, edge)) {
          obstacle.encroached = piece;
          return obstacle;
        }
        const QvgVector2d from = m_mesh.Point(a);
        if (obstacle.blocking.IsNone() &&
            stCounterClockwise(from, m_mesh.Point(b), m_mesh.NearestCopy(place.uv, from)) < 0.0) {
          obstacle.blocking = piece;
        }
        continue;
      }
      const DlOrientedTriangle beyond = m_mesh.Opposite(edge);
      if (beyond.IsOuter() ||
          std::find(reached.begin(), reached.end(), beyond.Triangle()) != reached.end()) {
        continue;
      }
      // In the ball of that triangle: its far corner sees the edge under a smaller angle than the
      // place does, both together under more than half a turn.
      const QvgVector3d& far = m_fit.Corner(m_mesh.Apex(beyond));
      const QvgVector3d farA = m_fit.Corner(a) - far, farB = m_fit.Corner(b) - far;
      const double atPlace = std::atan2((toA * toB).length(), toA.dot(toB));
      const double atFar = std::atan2((farA * farB).length(), farA.dot(farB));
      const bool isBeyond = (toA * toB).dot(farA * farB) > 0.0;
      if (isBeyond ? atPlace > atFar : atPlace + atFar > QvgMath::Pi()) {
        reached.push_back(beyond.Triangle());
      }
    }
  }
  return obstacle;
}

// On the ball is not inside, and points have single precision.
bool FaceRefinement::IsInBall(const QvgVector3d& point, DlOrientedTriangle edge) const {
  const QvgVector3d toA = m_fit.Corner(m_mesh.Origin(edge)) - point;
  const QvgVector3d toB = m_fit.Corner(m_mesh.Destination(edge)) - point;
  return toA.dot(toB) < -1e-6 * toA.SquareDistance(toB);
}

bool FaceRefinement::IsAtCorner(const QvgVector3d& point, DlOrientedTriangle t) const {
  for (const DlCorner corner : {m_mesh.Origin(t), m_mesh.Destination(t), m_mesh.Apex(t)}) {
    if (point.Distance(m_fit.Corner(corner)) < m_limits.tolerance) return true;
  }
  return false;
}

void FaceRefinement::InsertSteinerVertex(const MeshFit::Place& place, DlOrientedTriangle t,
                                         bool isOnEdge) {
  const unsigned int vertex = m_fit.AddVertex(place, t, isOnEdge);
  ++m_added;
  if (isOnEdge) {
    const DlOrientedSubseg none;
    stSplitEdge(m_mesh, vertex, t, &none);
  } else {
    stSplitTriangle(m_mesh, vertex, t);
  }
  ListAbout(t);
  FlipListed3d();
}

// ---- The outline --------------------------------------------------------------------------------

// How far the outline's next point is from the piece's origin, where both make a narrow corner of
// the face; 0 where they don't.
double FaceRefinement::NarrowCornerAt(DlOrientedSubseg piece) const {
  const unsigned int corner = m_mesh.SubsegOrigin(piece);
  const QvgVector3d& point = m_mesh.Vertex(corner).point3d;
  const QvgVector3d along = m_mesh.Vertex(m_mesh.SubsegDestination(piece)).point3d - point;
  for (const DlOrientedSubseg side : {piece, piece.Reverse()}) {
    DlOrientedTriangle t = m_mesh.SubsegTriangle(side);
    if (t.IsOuter() || m_mesh.IsInfected(t)) continue;
    // Through the fan about the corner, away from the piece.
    const bool isOrigin = m_mesh.Origin(t).Vertex() == corner;
    for (int steps = 0; steps < 1000; ++steps) {
      const DlOrientedTriangle next = isOrigin ? t.Prev() : t.Next();
      if (!m_mesh.EdgeSubseg(next).IsNone()) {
        const DlCorner end = isOrigin ? m_mesh.Origin(next) : m_mesh.Destination(next);
        const QvgVector3d other = m_fit.Corner(end) - point;
        if (along.dot(other) > 0.5 * along.length() * other.length()) return other.length();
        break;
      }
      t = m_mesh.Opposite(next);
      if (t.IsOuter()) break;
    }
  }
  return 0.0;
}

// Splits a piece that keeps a new vertex away from a triangle.
bool FaceRefinement::SplitFor(DlOrientedTriangle t, DlOrientedSubseg piece) {
  const unsigned int version = StateOf(t).version;
  if (!SplitBoundaryEdge(piece)) return false;
  if (StateOf(t).version == version) Judge(t);  // it still waits
  return true;
}

// In the middle; but beside a narrow corner as far from it as the outline's point on the other
// side, or both sides would split each other for ever.
bool FaceRefinement::SplitBoundaryEdge(DlOrientedSubseg piece) {
  const QvgVector3d& start = m_mesh.Vertex(m_mesh.SubsegOrigin(piece)).point3d;
  const double length = start.Distance(m_mesh.Vertex(m_mesh.SubsegDestination(piece)).point3d);
  // Points have single precision: of still shorter pieces both faces would see other ones.
  const double farthest = std::max({std::fabs(start.x), std::fabs(start.y), std::fabs(start.z)});
  if (length < std::max(2.0 * m_limits.tolerance, 0x1p-13 * farthest)) return false;
  double distance = NarrowCornerAt(piece);
  if (distance == 0.0) {
    distance = NarrowCornerAt(piece.Reverse());
    if (distance > 0.0) piece = piece.Reverse();
  }
  // Halves and doubles of it do as well, since both sides go on from there.
  while (distance > 0.75 * length) distance /= 2.0;
  while (distance > 0.0 && distance < 0.375 * length) distance *= 2.0;
  if (!m_pieces.Split(*this, piece, distance)) return false;
  ++m_added;
  return true;
}

DlOrientedSubseg FaceRefinement::InsertOnPiece(DlOrientedSubseg piece, int pointIndex,
                                               const QvgVector3d& point) {
  DlOrientedSubseg split = piece;
  if (m_mesh.SubsegTriangle(split).IsOuter()) split = split.Reverse();
  DlOrientedTriangle t = m_mesh.SubsegTriangle(split);
  const unsigned int vertex = m_mesh.AddVertex(m_fit.PlaceOnEdge(t, point), point, pointIndex);
  if (m_isStarted) {
    stSplitEdge(m_mesh, vertex, t, &split);
    ListAbout(t);
  } else {
    stInsertVertex(m_mesh, vertex, t, &split);  // as an import does it
  }
  const DlOrientedSubseg rest = m_mesh.AdjoiningSubseg(split.Reverse());
  FlipListed3d();
  return rest;
}

bool FaceRefinement::TryInsertOnPiece(DlOrientedSubseg piece, int pointIndex,
                                      const QvgVector3d& point, DlOrientedSubseg& rest) {
  if (m_hasFailed) return false;
  try {
    rest = InsertOnPiece(piece, pointIndex, point);
  } catch (const std::bad_alloc&) {
    throw;
  } catch (...) {
    GiveUp();
  }
  return !m_hasFailed;
}

void FaceRefinement::MoveOntoSurface(DlOrientedSubseg piece, QvgVector3d& point) const {
  DlOrientedTriangle t = m_mesh.SubsegTriangle(piece);
  if (t.IsOuter()) t = m_mesh.SubsegTriangle(piece.Reverse());
  const QvgVector2d middle =
      (m_mesh.Point(m_mesh.Origin(t)) + m_mesh.Point(m_mesh.Destination(t))) * 0.5;
  MeshFit::Place place;
  if (m_fit.FindNearest(point, middle, place)) point = place.point;
}

// ---- Flips, and what triangles are worth --------------------------------------------------------

FaceRefinement::TriangleState& FaceRefinement::StateOf(DlOrientedTriangle t) {
  if (t.Triangle() >= m_states.size()) m_states.resize(t.Triangle() * 5 / 4 + 64);
  return m_states[t.Triangle()];
}

void FaceRefinement::List(DlOrientedTriangle t) {
  if (t.IsOuter() || m_mesh.IsInfected(t)) return;
  TriangleState& state = StateOf(t);
  if (!state.isListed) m_listed.push_back(t.Triangle());
  if (!state.isChanged) m_changed.push_back(t.Triangle());
  state.isListed = state.isChanged = true;
  ++state.version;
}

// All triangles about the apex.
void FaceRefinement::ListAbout(DlOrientedTriangle t) {
  const DlOrientedTriangle first = t.Prev();  // from the apex on
  DlOrientedTriangle next = first;
  do {
    List(next);
    next = m_mesh.NextAroundOrigin(next);
  } while (!next.IsOuter() && next != first);
  if (!next.IsOuter()) return;
  for (next = first; !m_mesh.Opposite(next).IsOuter();) {
    next = m_mesh.PrevAroundOrigin(next);
    List(next);
  }
}

void FaceRefinement::FlipListed3d() {
  const std::size_t usual = 100 + 10 * m_listed.size();
  for (unsigned int flips = 0; !m_listed.empty();) {
    m_isGoingRound = flips > usual;
    const DlOrientedTriangle t(m_listed.back());
    m_listed.pop_back();
    StateOf(t).isListed = false;
    for (const DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
      if (!FlipIfBetter(edge) && !FlipBesidePole(edge)) continue;
      if (m_mesh.IsEndless(++flips, 10000)) throw QvDelaunayException();
      break;
    }
  }
  for (const unsigned int triangle : m_changed) {
    const DlOrientedTriangle t(triangle);
    StateOf(t).isChanged = false;
    Judge(t);
  }
  m_changed.clear();
}

bool FaceRefinement::FlipIfBetter(DlOrientedTriangle edge) {
  if (!CanFlip(edge) || !ShouldFlip3d(edge)) return false;
  const DlOrientedTriangle beyond = m_mesh.Opposite(edge);
  m_mesh.FlipEdge(edge);
  List(beyond);
  List(edge);
  return true;
}

// Round a pole lie triangles without area, each between two vertices that are one point.  They part
// triangles that are neighbours in space:
//
//       y               y              Of the two edges from y to the pole, the right one can't be
//     / | \           / \ \            flipped while the other is there.  So that one is flipped
//    x  |  \    ->   x   \  z          first, which changes nothing in space; and back again if it
//     \ |   \ z       \_  \ |          was in vain.
//      p === p'       p === p'
bool FaceRefinement::FlipBesidePole(DlOrientedTriangle edge) {
  const DlOrientedTriangle beyond = m_mesh.Opposite(edge);
  if (beyond.IsOuter() || !m_mesh.EdgeSubseg(edge).IsNone()) return false;
  const auto isPole = [this](DlOrientedTriangle side) {
    return AreSame(m_fit.Corner(m_mesh.Origin(side)), m_fit.Corner(m_mesh.Destination(side)));
  };
  // The free edge of the triangle without area, and this edge as the other triangle has it.
  DlOrientedTriangle free, kept = edge;
  if (isPole(beyond.Next())) {
    free = beyond.Prev();
  } else if (isPole(beyond.Prev())) {
    free = beyond.Next();
  } else {
    kept = beyond;
    if (isPole(edge.Next())) {
      free = edge.Prev();
    } else if (isPole(edge.Prev())) {
      free = edge.Next();
    } else {
      return false;
    }
  }
  if (!CanFlip(free)) return false;
  const DlOrientedTriangle third = m_mesh.Opposite(free);
  m_mesh.FlipEdge(free);
  if (FlipIfBetter(kept)) {
    List(free);
    List(third);
    return true;
  }
  for (int i = 0; i < 3; ++i) m_mesh.FlipEdge(free);  // four make a full turn
  return false;
}

bool FaceRefinement::AreSame(const QvgVector3d& a, const QvgVector3d& b) const {
  return a.SquareDistance(b) < m_limits.tolerance * m_limits.tolerance;
}

// The far corner beyond an edge, in the frame of its triangle.
QvgVector2d FaceRefinement::PlaceBeyond(DlOrientedTriangle edge) const {
  const DlOrientedTriangle beyond = m_mesh.Opposite(edge);
  const DlCorner far = m_mesh.Apex(beyond);
  return m_mesh.Point(far.Vertex(),
                      m_mesh.Destination(edge).Tag() + far.Tag() - m_mesh.Origin(beyond).Tag());
}

// Whether the other diagonal lies between both triangles in the parameter plane.
bool FaceRefinement::CanFlip(DlOrientedTriangle edge) const {
  if (m_mesh.Opposite(edge).IsOuter() || !m_mesh.EdgeSubseg(edge).IsNone()) return false;
  const QvgVector2d far = PlaceBeyond(edge), apex = m_mesh.Point(m_mesh.Apex(edge));
  const QvgVector2d origin = m_mesh.Point(m_mesh.Origin(edge));
  const QvgVector2d destination = m_mesh.Point(m_mesh.Destination(edge));
  // A triangle without area there would get its vertices again and again.
  const double least = kLeastArea * (apex - far).lengthSqr();
  return stCounterClockwise(origin, far, apex) > least &&
         stCounterClockwise(far, destination, apex) > least && stHasPeriodsToFlip(m_mesh, edge);
}

// Whether the other diagonal makes the smallest angle larger, as seen on the common plane of both
// triangles.
bool FaceRefinement::ShouldFlip3d(DlOrientedTriangle edge) const {
  const DlCorner o = m_mesh.Origin(edge), d = m_mesh.Destination(edge), a = m_mesh.Apex(edge),
                 f = m_mesh.Apex(m_mesh.Opposite(edge));
  const QvgVector3d &pointO = m_fit.Corner(o), &pointD = m_fit.Corner(d);
  QvgVector3d pointA = m_fit.Corner(a), pointF = m_fit.Corner(f);
  for (const QvgVector3d& end : {pointO, pointD}) {
    if (AreSame(pointA, end) || AreSame(pointF, end)) return false;
  }
  // As long as the areas: a triangle without height has a normal of rounding alone.
  const QvgVector3d normalA = (pointD - pointO) * (pointA - pointO);
  const QvgVector3d normalF = (pointF - pointO) * (pointD - pointO);
  QvgVector3d normal = normalA + normalF;
  if (QvFailed(normal.normalize())) return false;
  pointA = pointA - normal * (pointA - pointO).dot(normal);
  pointF = pointF - normal * (pointF - pointO).dot(normal);
  if (!(((pointF - pointO) * (pointA - pointO)).dot(normal) > 0.0 &&
        ((pointD - pointF) * (pointA - pointF)).dot(normal) > 0.0)) {
    return false;
  }
  // Each pair of triangles has a plane of its own, so flips may go round in circles.  The angles in
  // space put an end to it: they only grow.
  if (m_isGoingRound) {
    pointA = m_fit.Corner(a);
    pointF = m_fit.Corner(f);
  }
  const double now = std::max(stTriangleAngleCosine3d(pointO, pointD, pointA),
                              stTriangleAngleCosine3d(pointO, pointF, pointD));
  const double then = std::max(stTriangleAngleCosine3d(pointO, pointF, pointA),
                               stTriangleAngleCosine3d(pointF, pointD, pointA));
  if (!(now - then > 1e-9)) return false;
  // Round a sharp bend the other diagonal may lead through the body.
  const double areaA = normalA.length(), areaF = normalF.length();
  if (normalA.dot(normalF) > kMostBend * areaA * areaF ||
      std::min(areaA, areaF) < 1e-6 * std::max(areaA, areaF)) {
    return true;
  }
  const double off = m_fit.DistanceOfMiddle(a, m_mesh.Point(a), f, PlaceBeyond(edge));
  return off == 0.0 || off < m_fit.DistanceOfMiddle(o, m_mesh.Point(o), d, m_mesh.Point(d));
}

void FaceRefinement::Judge(DlOrientedTriangle t) {
  const QvgVector3d &a = m_fit.Corner(m_mesh.Origin(t)), &b = m_fit.Corner(m_mesh.Destination(t)),
                    &c = m_fit.Corner(m_mesh.Apex(t));
  const unsigned int version = StateOf(t).version;
  const double distance = m_fit.WidestGap(t).distance;
  if (distance > 0.0) m_far.push({distance, t.Triangle(), version});
  if (m_limits.smallestAngle == 0.0 || AreSame(a, b) || AreSame(b, c) || AreSame(c, a)) return;
  for (const DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
    if (m_mesh.EdgeSubseg(edge).IsNone()) continue;
    if (!IsInBall(m_fit.Corner(m_mesh.Apex(edge)), edge)) continue;
    const QvgVector3d& origin = m_fit.Corner(m_mesh.Origin(edge));
    const double length = origin.Distance(m_fit.Corner(m_mesh.Destination(edge)));
    m_encroached.push({length, t.Triangle(), version});
  }
  const double cosine = stTriangleAngleCosine3d(a, b, c);
  if (cosine > std::cos(m_limits.smallestAngle)) m_narrow.push({cosine, t.Triangle(), version});
}
