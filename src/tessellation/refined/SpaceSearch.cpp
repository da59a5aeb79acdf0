/*
 * Walks over a triangle mesh in space, either to the triangle below a point or about a corner to
 * the edge that leads to a vertex. Locate asks FindSide where the point lies, then goes over a
 * side with Cross or turns about a corner with FindDirection, until Classify settles the answer. A
 * result is an edge as well as a triangle, so its orientation matters. One object serves one
 * query, since its walks draw on a single count of steps.
 */
#include "tessellation/refined/SpaceSearch.h"

#include <algorithm>

#include "geometry/shape/QvgGeom.h"

namespace {

class SpaceSearch {
 public:
  SpaceSearch(const DlMeshState& mesh, const QvgVector3d& point, double length)
      : m_mesh(mesh), m_point(point), m_length(length) {}

  DlLocation Locate(DlOrientedTriangle& t);
  DlOrientedTriangle FindDirection(DlOrientedTriangle first);
  template <class Visit>
  void ForEachAboutOrigin(DlOrientedTriangle first, Visit visit);
  bool IsBorder(DlOrientedTriangle t) const {
    // An infected neighbour bounds the face just as a missing one does.
    const DlOrientedTriangle beyond = m_mesh.Opposite(t);
    return beyond.IsOuter() || m_mesh.IsInfected(beyond);
  }

 private:
  const QvgVector3d& At(DlCorner corner) const { return m_mesh.Vertex(corner.Vertex()).point3d; }
  const QvgVector3d& Origin(DlOrientedTriangle t) const { return At(m_mesh.Origin(t)); }
  const QvgVector3d& Destination(DlOrientedTriangle t) const { return At(m_mesh.Destination(t)); }
  bool IsShort(DlOrientedTriangle t) const {
    return Origin(t).SquareDistance(Destination(t)) < m_length * m_length;
  }
  // A search begins near its end.  One that goes astray must not cost more than in the plane,
  // however many triangles lie about a corner.
  bool CountStep() { return ++m_steps < 2000; }

  DlOrientedTriangle FindSide(DlOrientedTriangle t, int& beyond) const;
  bool Cross(DlOrientedTriangle& t);
  double DistanceTo(DlOrientedTriangle t) const;
  DlLocation Classify(DlOrientedTriangle& t, bool isInside);
  void FollowBorder(DlOrientedTriangle& t);

  const DlMeshState& m_mesh;
  const QvgVector3d m_point;
  const double m_length;
  // Not set back between walks: after 1999 granted steps every further one is refused.
  int m_steps = 0;
};

// Beyond how many of its sides the point lies, seen along the triangle's normal.  Answers the one,
// or of two the third: its apex is the corner between them.
DlOrientedTriangle SpaceSearch::FindSide(DlOrientedTriangle t, int& beyond) const {
  const QvgVector3d &origin = Origin(t), &apex = At(m_mesh.Apex(t));
  // With the point on the inner side of an edge, the cross product below points along this normal.
  // Right on the edge it gives 0, which counts as within.
  const QvgVector3d normal = (origin - apex) * (Destination(t) - apex);
  DlOrientedTriangle outer = t, inner = t;
  beyond = 0;
  for (const DlOrientedTriangle side : {t, t.Next(), t.Prev()}) {
    if (((Origin(side) - m_point) * (Destination(side) - m_point)).dot(normal) >= 0.0) {
      inner = side;
    } else {
      outer = side;
      ++beyond;
    }
  }
  return beyond == 1 ? outer : beyond == 2 ? inner : t;
}

DlLocation SpaceSearch::Locate(DlOrientedTriangle& t) {
  DlOrientedTriangle last, before;  // the triangles just left
  while (CountStep()) {
    int beyond = 0;
    // On a way A, B, A the second A equals "before". Each side of the ridge sends the walk to the
    // other, and without this check it would go on until the steps ran out.
    if (!last.IsOuter() &&
        (t.Triangle() == last.Triangle() || t.Triangle() == before.Triangle())) {
      t = FindSide(last, beyond);  // to and fro over a ridge
      return Classify(t, /*isInside=*/false);
    }
    before = last;
    last = t;
    const DlOrientedTriangle side = FindSide(t, beyond);
    if (beyond == 0) return Classify(t, /*isInside=*/true);
    if (beyond == 3) return DlLocation::kOutside;
    t = side;
    if (beyond == 1) {
      if (Cross(t)) continue;
      double along = 0.0;
      QvgGeomClosestPoint_LinePoint(Origin(t), Destination(t) - Origin(t), m_point, along);
      if (along >= 0.0 && along <= 1.0) return Classify(t, /*isInside=*/false);
      // The Prev() below undoes this Next(), so -0.2 along the edge turns about its origin. 1.3
      // gives Prev() twice, which is Next(), and turns about the destination.
      t = along < 0.0 ? t.Next() : t.Prev();
    }
    t = FindDirection(t.Prev());
  }
  return DlLocation::kOutside;
}

// False at the border, with the triangle seen along it.
bool SpaceSearch::Cross(DlOrientedTriangle& t) {
  while (!IsBorder(t) && CountStep()) {
    t = m_mesh.Opposite(t);
    // A triangle with a short side is a mere line in space, so the walk goes straight on over its
    // other long side.
    if (IsShort(t.Prev())) {
      t = t.Next();
    } else if (IsShort(t.Next())) {
      t = t.Prev();
    } else {
      return true;
    }
  }
  return false;
}

// Turns about a corner both ways, to the border or once round.
template <class Visit>
void SpaceSearch::ForEachAboutOrigin(DlOrientedTriangle first, Visit visit) {
  visit(first);
  for (DlOrientedTriangle t = first; !IsBorder(t) && CountStep();) {
    t = m_mesh.PrevAroundOrigin(t);
    // A full turn leaves nothing for the loop below, so this ends the method and not just the
    // loop.
    if (t.Triangle() == first.Triangle()) return;
    if (IsShort(t)) {
      t = t.Next();  // from another vertex of the same pole
    } else {
      visit(t);
    }
  }
  for (DlOrientedTriangle t = first; !IsBorder(t.Prev()) && CountStep();) {
    t = m_mesh.NextAroundOrigin(t);
    if (t.Triangle() == first.Triangle()) return;
    if (IsShort(t.Prev())) {
      t = t.Prev();
    } else {
      visit(t);
    }
  }
}

// The triangle about the origin that points most nearly to the point.
DlOrientedTriangle SpaceSearch::FindDirection(DlOrientedTriangle first) {
  const QvgVector3d corner = Origin(first), way = m_point - corner;
  DlOrientedTriangle best = first;
  double least = HUGE_VAL;
  ForEachAboutOrigin(first, [&](DlOrientedTriangle t) {
    const QvgVector3d &destination = Destination(t), &apex = At(m_mesh.Apex(t));
    // The smallest of the three angles counts for the triangle. Neighbours tie on their common
    // edge, and the one visited first stays. If no angle can be had, "first" is the answer.
    for (const QvgVector3d& end : {(apex + destination) * 0.5, destination, apex}) {
      double angle = 0.0;
      if (QvFailed(way.Angle(end - corner, angle)) || !(angle < least)) continue;
      least = angle;
      best = t;
    }
  });
  return best;
}

double SpaceSearch::DistanceTo(DlOrientedTriangle t) const {
  double distance = 0.0, along = 0.0;
  return QvFailed(QvgGeomClosestPoint_SegmentPoint(Origin(t), Destination(t), m_point, distance,
                                                   along))
             ? m_point.Distance(Origin(t))
             : distance;
}

DlLocation SpaceSearch::Classify(DlOrientedTriangle& t, bool isInside) {
  const DlOrientedTriangle sides[3] = {t, t.Next(), t.Prev()};
  bool isNear[3];
  for (int i = 0; i < 3; ++i) isNear[i] = DistanceTo(sides[i]) < m_length;
  for (int i = 0; i < 3; ++i) {
    // Sides i and i + 2 meet at the origin of side i: for i = 1 these are t.Next() and t, which
    // meet at t's destination. Corners go first, since a point there is near an edge too.
    if (!isNear[i] || !isNear[(i + 2) % 3]) continue;
    t = sides[i];
    return DlLocation::kOnVertex;
  }
  for (int i = 0; i < 3; ++i) {
    if (!isNear[i]) continue;
    t = sides[i];
    return DlLocation::kOnEdge;
  }
  if (isInside) return DlLocation::kInside;
  if (IsBorder(t)) FollowBorder(t);
  return DlLocation::kOnEdge;
}

// To the nearest edge of the outline.
void SpaceSearch::FollowBorder(DlOrientedTriangle& t) {
  for (double distance = DistanceTo(t);;) {
    DlOrientedTriangle next = t.Next(), previous = t.Prev();
    while (!IsBorder(next) && CountStep()) next = m_mesh.Opposite(next).Next();
    while (!IsBorder(previous) && CountStep()) previous = m_mesh.Opposite(previous).Prev();
    const double toNext = DistanceTo(next), toPrevious = DistanceTo(previous);
    // Only a strictly smaller distance moves the edge, so the walk cannot swing between two equal
    // ones. It ends at the first edge whose neighbours on the outline are no nearer.
    if (!(std::min(toNext, toPrevious) < distance) || !CountStep()) return;
    t = toNext < toPrevious ? next : previous;
    distance = std::min(toNext, toPrevious);
  }
}

}  // namespace

DlLocation stLocatePoint3d(DlMeshState& mesh, const QvgVector3d& point, double length,
                           DlOrientedTriangle& t) {
  const DlLocation location = SpaceSearch(mesh, point, length).Locate(t);
  // Kept whatever the location is, kOutside included.
  mesh.recentTriangle = t;
  return location;
}

bool stFindEdgeToVertex3d(const DlMeshState& mesh, unsigned int target, double length,
                          DlOrientedTriangle& t) {
  SpaceSearch search(mesh, mesh.Vertex(target).point3d, length);
  DlOrientedTriangle found;
  search.ForEachAboutOrigin(t, [&](DlOrientedTriangle about) {
    // The turn cannot be broken off from here, so the first find is kept by passing over the rest.
    if (!found.IsOuter()) return;
    if (mesh.Destination(about).Vertex() == target) {
      found = about;
    } else if (mesh.Apex(about).Vertex() == target) {
      // This edge runs from the target to the origin. The triangle across it sees it the wanted
      // way round; at the border there is none to use, and the edge stays as it is.
      found = search.IsBorder(about.Prev()) ? about.Prev() : mesh.Opposite(about.Prev());
    }
  });
  t = found.IsOuter() ? search.FindDirection(t) : found;
  return !found.IsOuter();
}
