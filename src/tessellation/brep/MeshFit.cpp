/*
 * Measures how far the flat triangles of a face's mesh stray from its surface, and finds and
 * stores the places of further vertices. A chord or triangle is compared with the surface at the
 * matching parameters; what exceeds the limit there is checked again, since near poles and on
 * uneven parameters that place may be a poor match. Places are worked out in the frame of an edge
 * or triangle, which may reach across a seam, and StoredPlace brings them back before AddVertex
 * puts them into the mesh. The list of poles is gathered once, on first use, and shared by the
 * measuring methods.
 */
#include "tessellation/brep/MeshFit.h"

#include <algorithm>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/delaunay/DlPredicates.h"

// Compares the middle of the chord with the surface at the middle of the parameters. `place` is
// already filled when a later test says no, so it means something only if the result is true.
bool MeshFit::IsEdgeOff(DlOrientedTriangle edge, DlOrientedTriangle beyond, Place& place) const {
  const DlCorner a = m_mesh.Origin(edge), b = m_mesh.Destination(edge);
  const QvgVector3d straight = (Corner(a) + Corner(b)) * 0.5;
  const QvgVector2d middle = (m_mesh.Point(a) + m_mesh.Point(b)) * 0.5;
  QvgVector3d offset;
  if (!m_face.FindOffset(m_mesh.Wrapped(middle), straight, offset) || !IsLong(offset)) return false;
  place = {middle, straight + offset};
  // The edge that leads to a pole or a tip is one along the surface's line there.
  const QvgVector2d onLine = m_mesh.Wrapped((PlaceTowards(a, b) + PlaceTowards(b, a)) * 0.5);
  // One place on the surface close to the chord is enough to acquit the edge.
  QvgVector3d offsetOnLine;
  if (m_face.FindOffset(onLine, straight, offsetOnLine) && !IsLong(offsetOnLine)) return false;
  // Vertices of the outline may be off themselves, which no further one would change.
  QvgVector3d offsetA, offsetB;
  if (!m_face.FindOffset(m_mesh.Point(a.Vertex()), Corner(a), offsetA) ||
      !m_face.FindOffset(m_mesh.Point(b.Vertex()), Corner(b), offsetB)) {
    return false;
  }
  // Only what exceeds the average error of the ends counts: with ends off by 0.2 and 0.4 and the
  // middle by 0.5, all in one direction, 0.2 is left.
  offset = offset - (offsetA + offsetB) * 0.5;
  // Where the parameters run unevenly, the point may only lie further along.
  return IsOff(offset, edge) || IsOff(offset, beyond);
}

// At a pole one parameter may change without moving the point. If the vertex stays where it is
// with the other's u, or else the other's v, that place is returned: a pole at (0, 1) seen from
// (0.6, 0.3) becomes (0.6, 1). An ordinary vertex keeps its own place.
QvgVector2d MeshFit::PlaceTowards(DlCorner vertex, DlCorner other) const {
  for (int axis = 0; axis < 2; ++axis) {
    QvgVector2d place = m_mesh.Point(vertex);
    place[axis] = m_mesh.Point(other)[axis];
    QvgVector3d offset;
    if (m_face.FindOffset(m_mesh.Wrapped(place), Corner(vertex), offset) && !IsLong(offset)) {
      return place;
    }
  }
  return m_mesh.Point(vertex);
}

const std::vector<QvgVector3d>& MeshFit::Poles() const {
  if (m_knowsPoles) return m_poles;
  // Has to be set before the search: `add` asks IsPole, which comes back here and would otherwise
  // recurse without end. It then sees the poles found so far, which keeps out duplicates.
  m_knowsPoles = true;
  const auto add = [this](const QvgVector2d& uv, const QvgVector3d& point, double tolerance) {
    bool alongU = false, isPole = false;
    m_face.surface.IsSingularity(uv, tolerance, alongU, isPole);
    if (isPole && !IsPole(point)) m_poles.push_back(point);
  };
  const QvgDomain& domain = m_face.domain.domain;
  // Two corners are enough for poles that fill a side of the domain, as each of the four sides
  // passes through one of them.
  for (const QvgVector2d& uv : {domain.Min(), domain.Max()}) {
    QvgVector3d point;
    if (!QvFailed(m_face.surface.EvaluatePoint(uv, point))) add(uv, point, QvgMath::TolEvalPt());
  }
  // The tip of a cone may lie inside its domain.  There the outline has it, with parameters in
  // single precision.
  QvgBoundingBox box;
  m_face.record.EvaluateBox(box, /*matrix=*/nullptr);
  // About a millionth of the box: 0.00095 for a diagonal of 1000.
  const double rounding = box.IsValid() ? 0x1p-20 * box.Diagonal().length() : 0.0;
  const double tolerance = std::max(m_face.record.MaxVertexTol(), rounding);
  // The vertex's own point is stored, not one evaluated anew, so that IsPole can find it again by
  // comparison.
  for (unsigned int v = m_mesh.FirstVertex(); v != 0; v = m_mesh.NextVertex(v)) {
    add(m_face.ParametersAt(m_mesh.Point(v)), m_mesh.Vertex(v).point3d, tolerance);
  }
  return m_poles;
}

bool MeshFit::IsPole(const QvgVector3d& point) const {
  return std::find(Poles().begin(), Poles().end(), point) != Poles().end();
}

// Looks at one place.  `onLine` tells where it would be with poles and tips beside it.
template <class OnLine>
void MeshFit::Widen(Gap& gap, const QvgVector3d& straight, const QvgVector2d& middle, OnLine onLine,
                    const Gap& here) const {
  // The gap is replaced only by a wider one that also exceeds the limit. The cheap tests come
  // first, and the projection runs only for places that fail both.
  QvgVector3d offset;
  const QvgVector2d uv = m_mesh.Wrapped(middle);
  if (!m_face.FindOffset(uv, straight, offset) || !IsLong(offset)) return;
  const Place place = {middle, straight + offset};
  // `onLine` is a callback because its evaluations are needed only on faces with poles.
  const QvgVector2d guess = Poles().empty() ? uv : m_mesh.Wrapped(onLine());
  if (!(guess == uv) && (!m_face.FindOffset(guess, straight, offset) || !IsLong(offset))) return;

  // Where the parameters run unevenly, the point only lies further along.
  QvgProjPtOnSurf foot;
  bool found = false;
  double distance = offset.length();
  if (!QvFailed(m_face.surface.ProjectPointWithGuess(
          m_face.domain.domain, straight, m_face.ParametersAt(guess), QvgMath::TolEvalPt(),
          /*withinTolOnly=*/false, /*onExtension=*/false, found, foot, /*seamCrossing=*/true)) &&
      found) {
    // The projection can only lessen the distance; if it fails, the offset at the guess stands.
    distance = std::min(distance, foot.distance);
  }
  if (!(distance > m_limit && distance > gap.distance)) return;
  // `here` brings the triangle or edge; its distance and place are blanks to be filled in.
  gap = here;
  gap.distance = distance;
  gap.place = place;
}

// Whether a side goes through so much of the face that a wave may lie on it, and leave its middle.
bool MeshFit::IsLongSide(DlOrientedTriangle edge) const {
  // With a face domain 8 wide, a side is long if it spans more than 1 along u.
  constexpr double kPart = 0.125;
  const QvgVector2d from = m_mesh.Point(m_mesh.Origin(edge));
  const QvgVector2d way = m_mesh.Point(m_mesh.Destination(edge)) - from;
  const QvgVector2d size = m_mesh.faceDomain.Diagonal();
  return std::fabs(way.x) > kPart * size.x || std::fabs(way.y) > kPart * size.y;
}

QvgVector2d MeshFit::MiddleOf(DlOrientedTriangle t) const {
  constexpr double kThird = 1.0 / 3.0;
  if (Poles().empty()) {
    return (m_mesh.Point(m_mesh.Origin(t)) + m_mesh.Point(m_mesh.Destination(t)) +
            m_mesh.Point(m_mesh.Apex(t))) * kThird;
  }
  // A pole at (0, 1) over (0.2, 0) and (0.6, 0) counts as (0.4, 1), so the middle gets u = 0.4
  // instead of 0.27.
  const auto among = [&](DlOrientedTriangle edge) {  // its apex, as near to the edge as it gets
    const DlCorner apex = m_mesh.Apex(edge);
    return (PlaceTowards(apex, m_mesh.Origin(edge)) +
            PlaceTowards(apex, m_mesh.Destination(edge))) * 0.5;
  };
  return (among(t) + among(t.Next()) + among(t.Prev())) * kThird;
}

// Tries the middle of the triangle, then its inner edges. A distance of zero means that nothing
// needs a vertex; the other members may be filled even then.
MeshFit::Gap MeshFit::WidestGap(DlOrientedTriangle t) const {
  Gap gap;
  const DlCorner a = m_mesh.Origin(t), b = m_mesh.Destination(t), c = m_mesh.Apex(t);
  constexpr double kThird = 1.0 / 3.0;
  Widen(gap, (Corner(a) + Corner(b) + Corner(c)) * kThird,
        (m_mesh.Point(a) + m_mesh.Point(b) + m_mesh.Point(c)) * kThird,
        [&] { return MiddleOf(t); },
        {0.0, {}, t, /*isOnEdge=*/false});
  for (const DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
    // Pieces of the boundary and the rim of the mesh are not to be split here.
    if (!m_mesh.EdgeSubseg(edge).IsNone() || m_mesh.Opposite(edge).IsOuter()) continue;
    const DlCorner from = m_mesh.Origin(edge), to = m_mesh.Destination(edge);
    const auto between = [](const auto& a, const auto& b, double t) { return a + (b - a) * t; };
    // A wave may cross the chord right in its middle, so long sides are also tried at two uneven
    // places. Short ones stop after the first.
    for (const double t : {0.5, 0.2137, 0.6419}) {
      Widen(gap, between(Corner(from), Corner(to), t),
            between(m_mesh.Point(from), m_mesh.Point(to), t),
            [&] { return between(PlaceTowards(from, to), PlaceTowards(to, from), t); },
            {0.0, {}, edge, /*isOnEdge=*/true});
      if (!IsLongSide(edge)) break;
    }
  }
  if (gap.distance == 0.0) return gap;

  // Vertices of the outline may be off themselves, which no further one would change.
  double own = 0.0;
  for (const DlCorner corner : {a, b, c}) {
    QvgVector3d offset;
    if (m_face.FindOffset(m_mesh.Point(corner.Vertex()), Corner(corner), offset)) {
      own = std::max(own, offset.length());
    }
  }
  // The corners' own error decides whether the gap counts but isn't taken off the result. With a
  // limit of 0.1 and corners off by 0.2, a gap of 0.25 becomes 0, while 0.35 stays 0.35.
  gap.distance = gap.distance - own > m_limit ? gap.distance : 0.0;
  return gap;
}

// The caller gives the parameters of both ends, so the chord need not be an edge of the mesh. Zero
// stands for close enough and also for a place that can't be evaluated.
double MeshFit::DistanceOfMiddle(DlCorner a, const QvgVector2d& uvA, DlCorner b,
                                 const QvgVector2d& uvB) const {
  const QvgVector3d straight = (Corner(a) + Corner(b)) * 0.5;
  const QvgVector2d middle = (uvA + uvB) * 0.5;
  QvgVector3d offset;
  if (!m_face.FindOffset(m_mesh.Wrapped(middle), straight, offset)) return 0.0;
  // Beside a pole the parameters run unevenly, and their middle may be far from the nearest point.
  Place nearest;
  if (IsLong(offset) && !Poles().empty() && FindNearest(straight, middle, nearest)) {
    offset = nearest.point - straight;
  }
  return IsLong(offset) ? offset.length() : 0.0;
}

// Whether the offset leads out of the triangle's plane.
bool MeshFit::IsOff(const QvgVector3d& offset, DlOrientedTriangle t) const {
  const QvgVector3d& origin = Corner(m_mesh.Origin(t));
  const QvgVector3d normal =
      (Corner(m_mesh.Destination(t)) - origin) * (Corner(m_mesh.Apex(t)) - origin);
  // Multiplying by the normal's length saves a division; a triangle without area gives 0 > 0,
  // hence false.
  return std::fabs(offset.dot(normal)) > m_limit * normal.length();
}

bool MeshFit::FindNearest(const QvgVector3d& point, const QvgVector2d& guess, Place& place) const {
  QvgProjPtOnSurf foot;
  bool found = false;
  if (QvFailed(m_face.surface.ProjectPointWithGuess(
          m_face.domain.domain, point, m_face.ParametersAt(m_mesh.Wrapped(guess)),
          QvgMath::TolEvalPt(), /*withinTolOnly=*/false, /*onExtension=*/false, found, foot,
          /*seamCrossing=*/true)) ||
      !found) {
    return false;
  }
  // From the surface's parameters to those of the mesh: with an offset of 0.5 and a scale of 2, u
  // = 3.5 becomes 6.
  const QvgVector2d own = foot.uv - m_face.record.UVOffset();
  place.uv = m_mesh.Wrapped({own.x * m_face.scales.u, own.y * m_face.scales.v});
  QvgVector3d offset;
  // The point is evaluated at the converted place, so that both parts of `place` belong together.
  if (!m_face.FindOffset(place.uv, point, offset)) return false;
  place.point = point + offset;
  return true;
}

bool MeshFit::FindMiddle(DlOrientedTriangle edge, Place& place) const {
  const DlCorner a = m_mesh.Origin(edge), b = m_mesh.Destination(edge);
  const QvgVector3d straight = (Corner(a) + Corner(b)) * 0.5;
  // Left unwrapped, in the frame of the edge's corners, as StoredPlace expects it.
  place.uv = (m_mesh.Point(a) + m_mesh.Point(b)) * 0.5;
  QvgVector3d offset;
  if (!m_face.FindOffset(m_mesh.Wrapped(place.uv), straight, offset)) return false;
  place.point = straight + offset;
  return true;
}

QvgVector2d MeshFit::StoredPlace(const QvgVector2d& uv,
                                 std::initializer_list<DlCorner> corners) const {
  QvgVector2d stored = m_mesh.Wrapped(uv);
  // A tag counts the periods by which a corner is shifted. If all corners agree on an axis,
  // exactly that shift is undone: with a period of 6 and tags of 1, 7.5 becomes 1.5. Otherwise the
  // wrapped value stays. At least one corner is required.
  const DlShift tag = corners.begin()->Tag();
  const auto all = [&](auto holds) { return std::all_of(corners.begin(), corners.end(), holds); };
  if (all([&](DlCorner c) { return c.Tag().u == tag.u; })) stored.x = uv.x - tag.u * m_mesh.periodU;
  if (all([&](DlCorner c) { return c.Tag().v == tag.v; })) stored.y = uv.y - tag.v * m_mesh.periodV;
  return stored;
}

QvgVector2d MeshFit::PlaceOnEdge(DlOrientedTriangle edge, const QvgVector3d& point) const {
  const DlOrientedTriangle top = m_mesh.Opposite(edge);
  const DlCorner a = m_mesh.Origin(edge), b = m_mesh.Destination(edge);
  const QvgVector2d from = m_mesh.Point(a), to = m_mesh.Point(b);
  const double whole = Corner(a).Distance(Corner(b));
  // The share of the chord's length in space, kept off the ends so that the new vertex never falls
  // on an old one: 3 along a chord of 10 gives 0.3.
  const double t = std::min(std::max(point.Distance(Corner(a)) / whole, 0.01), 0.99);
  const QvgVector2d straight = from + (to - from) * t;
  Place nearest;
  if (!FindNearest(point, straight, nearest)) return StoredPlace(straight, {a, b});

  const QvgVector2d bend = m_mesh.NearestCopy(nearest.uv, straight) - straight;
  const auto isSound = [&](const QvgVector2d& place) {
    // Both triangles that the split makes on this side must stay anticlockwise, or the mesh would
    // fold over.
    const auto isAbove = [&](const QvgVector2d& p, const QvgVector2d& q, const QvgVector2d& apex) {
      return stCounterClockwise(p, place, apex) > 0.0 && stCounterClockwise(place, q, apex) > 0.0;
    };
    if (!isAbove(from, to, m_mesh.Point(m_mesh.Apex(edge)))) return false;
    if (top.IsOuter()) return true;
    // The neighbour may count its periods differently. Its origin is the same vertex as b, so the
    // difference of their tags moves its apex into this edge's frame.
    const DlShift frame = b.Tag() - m_mesh.Origin(top).Tag();
    const DlCorner far = m_mesh.Apex(top);
    return isAbove(to, from, m_mesh.Point(far.Vertex(), far.Tag() + frame));
  };
  // The bend is halved until it fits: from 0.4 with a bend of 0.08 the tries are 0.48, 0.44, 0.42
  // and 0.41. After that the vertex stays on the straight edge.
  for (const double part : {1.0, 0.5, 0.25, 0.125}) {
    const QvgVector2d place = straight + bend * part;
    if (isSound(place)) return StoredPlace(place, {a, b});
  }
  return StoredPlace(straight, {a, b});
}

unsigned int MeshFit::AddVertex(const Place& place, DlOrientedTriangle t, bool isOnEdge) const {
  theTessellatedPoints.Spend(1);
  const DlCorner a = m_mesh.Origin(t), b = m_mesh.Destination(t);
  // On an edge the apex has no say, as its tag may differ from that of the two ends.
  const QvgVector2d uv =
      isOnEdge ? StoredPlace(place.uv, {a, b}) : StoredPlace(place.uv, {a, b, m_mesh.Apex(t)});
  return m_mesh.AddVertex(uv, place.point, m_face.record.PoolOfPoints()->Add(place.point));
}
