#include "tessellation/delaunay/DlInsertion.h"

#include <algorithm>

#include "tessellation/delaunay/DlPredicates.h"

namespace {

// A vertex in the frame of a walk.  The frame is that of the first triangle; from there the shifts
// add up, so a vertex may be used any number of periods further on.
struct FramedVertex {
  unsigned int vertex;
  DlShift shift;
  QvgVector2d uv;
};

FramedVertex Framed(const DlMeshState& mesh, DlCorner corner, DlShift frame = {}) {
  const DlShift shift = corner.Tag() + frame;
  return {corner.Vertex(), shift, mesh.Point(corner.Vertex(), shift)};
}

}  // namespace

DlOrientedTriangle stLocateStart(DlMeshState& mesh, const QvgVector2d& uv,
                                 const DlOrientedTriangle* hint) {
  DlOrientedTriangle t;
  if (hint) {
    t = *hint;
  } else {
    // The recent triangle may have been freed since.
    t = DlOrientedTriangle(mesh.recentTriangle.Triangle());
    if (mesh.Origin(t).Vertex() == 0 || mesh.Destination(t).Vertex() == 0 ||
        mesh.Apex(t).Vertex() == 0) {
      mesh.recentTriangle = DlOrientedTriangle();
      t = mesh.FirstTriangle();
      if (t.IsOuter()) throw QvDelaunayException();
    }
  }
  for (int turns = 0; turns < 3; ++turns) {
    if (stCounterClockwise(mesh.Point(mesh.Origin(t)), mesh.Point(mesh.Destination(t)), uv) >=
        0.0) {
      break;
    }
    t = t.Next();
  }
  return t;
}

static bool stIsShorter(const QvgVector3d& a, const QvgVector3d& b, double length) {
  return std::fabs(a.x - b.x) < length && std::fabs(a.y - b.y) < length &&
         std::fabs(a.z - b.z) < length;
}

static DlLocation stWalk(DlMeshState& mesh, const QvgVector2d& uv, DlOrientedTriangle& t,
                         double tolerance, int* crossings) {
  if (mesh.Origin(t).Vertex() == 0 || mesh.Destination(t).Vertex() == 0 ||
      mesh.Apex(t).Vertex() == 0) {
    throw QvDelaunayException();
  }
  FramedVertex origin = Framed(mesh, mesh.Origin(t));
  FramedVertex destination = Framed(mesh, mesh.Destination(t));
  FramedVertex apex = Framed(mesh, mesh.Apex(t));
  if (mesh.Point(origin.vertex) == uv) return DlLocation::kOnVertex;
  if (mesh.Point(destination.vertex) == uv) {
    t = t.Next();
    return DlLocation::kOnVertex;
  }

  const auto found = [&](DlLocation location) {
    mesh.recentTriangle = t;
    return location;
  };
  const QvgVector2d middle = (origin.uv + destination.uv + apex.uv) * 0.3333333333333333;
  for (unsigned int steps = 1; !mesh.IsEndless(steps, 20000); ++steps) {
    mesh.PayForStep(steps);
    if (crossings && mesh.IsInfected(t)) return found(DlLocation::kOutside);
    if (mesh.Point(apex.vertex) == uv) {
      t = t.Prev();
      return found(DlLocation::kOnVertex);
    }

    // Which of the two edges at the apex the point lies beyond; of both, the one that the straight
    // way crosses.
    const double left = stCounterClockwise(origin.uv, apex.uv, uv);
    const double right = stCounterClockwise(apex.uv, destination.uv, uv);
    const bool isBeyondRight = right > 0.0;
    if (!(left > 0.0) && !isBeyondRight) {
      if (left == 0.0) {
        t = t.Prev();
        return found(DlLocation::kOnEdge);
      }
      if (right == 0.0) {
        t = t.Next();
        return found(DlLocation::kOnEdge);
      }
      // Only in the first triangle can the point lie on the edge that the way did not cross.
      const bool isOnEdge = stCounterClockwise(origin.uv, destination.uv, uv) == 0.0;
      return found(isOnEdge ? DlLocation::kOnEdge : DlLocation::kInside);
    }
    DlOrientedTriangle crossed;
    if (left > 0.0 && !(isBeyondRight && stCounterClockwise(middle, uv, apex.uv) > 0.0)) {
      crossed = t.Prev();
      destination = apex;
    } else {
      crossed = t.Next();
      origin = apex;
    }
    t = mesh.Opposite(crossed);

    if (crossings) {
      if (tolerance >= 0.0 && origin.vertex != destination.vertex &&
          stIsShorter(mesh.Vertex(origin.vertex).point3d, mesh.Vertex(destination.vertex).point3d,
                      tolerance)) {
        *crossings = -1;
        return DlLocation::kOutside;
      }
      const DlOrientedSubseg subseg = mesh.EdgeSubseg(crossed);
      if (!subseg.IsNone() && mesh.SubsegMark(subseg) != 3) ++*crossings;
    }

    if (!t.IsOuter()) {
      apex = Framed(mesh, mesh.Apex(t), origin.shift - mesh.Origin(t).Tag());
      continue;
    }
    t = crossed;
    if (crossings) return found(DlLocation::kOutside);
    // Rounding may have led out past a point of this triangle: it is looked at once more.
    std::swap(origin, destination);
    apex = Framed(mesh, mesh.Apex(t), origin.shift - mesh.Origin(t).Tag());
    if (stCounterClockwise(origin.uv, apex.uv, uv) < 0.0 &&
        stCounterClockwise(apex.uv, destination.uv, uv) < 0.0) {
      return found(DlLocation::kOutside);
    }
  }
  return DlLocation::kOutside;
}

DlLocation stLocatePoint(DlMeshState& mesh, const QvgVector2d& uv, DlOrientedTriangle& t) {
  return stWalk(mesh, uv, t, 0.0, nullptr);
}

DlLocation stCountCrossings(DlMeshState& mesh, const QvgVector2d& uv, DlOrientedTriangle& t,
                            double tolerance, int& count) {
  count = 0;
  return stWalk(mesh, uv, t, tolerance, &count);
}

void stInsertSubseg(DlMeshState& mesh, DlOrientedTriangle t, bool runsAlong) {
  const DlOrientedSubseg present = mesh.EdgeSubseg(t);
  if (!present.IsNone()) {
    mesh.SubsegMark(present) = 3;
    return;
  }
  const DlOrientedSubseg s = mesh.MakeSubseg();
  mesh.SetSubsegOrigin(s, mesh.Destination(t).Vertex());
  mesh.SetSubsegOrigin(s.Reverse(), mesh.Origin(t).Vertex());
  mesh.SetSegmentEnd(runsAlong ? s : s.Reverse(), mesh.currentSegmentEnd);
  mesh.SetSegmentEnd(runsAlong ? s.Reverse() : s, mesh.currentSegmentStart);
  mesh.GlueSubseg(t, s);
  mesh.GlueSubseg(mesh.Opposite(t), s.Reverse());
  mesh.SubsegMark(s) = runsAlong ? 2 : 1;
}

// 0 when a vertex lies between the others as it is stored, 1 when it is needed a period further on.
static int stTagBetween(double value, std::initializer_list<double> others) {
  return value >= std::min(others) && value <= std::max(others) ? 0 : 1;
}

// A triangle that is cut from another one, with that one's marks.
static DlOrientedTriangle stMakePart(DlMeshState& mesh, DlOrientedTriangle whole) {
  const DlOrientedTriangle part = mesh.MakeTriangle();
  if (mesh.IsInfected(whole)) {
    mesh.Infect(part);
    mesh.SetRegionMark(part, mesh.HasRegionMark(whole));
  }
  return part;
}

// Hands an outer edge, with what lies beyond it and on it, from one triangle to another.
static void stMoveEdge(DlMeshState& mesh, DlOrientedTriangle from, DlOrientedTriangle to) {
  const DlOrientedTriangle beyond = mesh.Opposite(from);
  if (!beyond.IsOuter()) mesh.Glue(to, beyond);
  const DlOrientedSubseg subseg = mesh.EdgeSubseg(from);
  if (!subseg.IsNone()) {
    mesh.UnglueSubseg(from);
    mesh.GlueSubseg(to, subseg);
  }
}

// Cuts a subsegment at the vertex.  The piece beyond it gets an edge of its own, seen from the old
// subsegment's destination to the vertex.
static void stSplitSubseg(DlMeshState& mesh, DlOrientedSubseg s, unsigned int vertex,
                          DlOrientedTriangle newEdge) {
  const int mark = mesh.SubsegMark(s);
  const DlOrientedSubseg end = s.Reverse(), beyond = mesh.AdjoiningSubseg(end);
  mesh.SetSubsegOrigin(end, vertex);
  stInsertSubseg(mesh, newEdge, (s.Side() == 0) == (mark == 2));
  const DlOrientedSubseg piece = mesh.EdgeSubseg(newEdge);
  mesh.SetSegmentEnd(piece, mesh.SegmentEnd(s));
  mesh.SetSegmentEnd(piece.Reverse(), mesh.SegmentEnd(end));
  mesh.GlueSubsegs(end, piece);
  if (!beyond.IsNone()) mesh.GlueSubsegs(piece.Reverse(), beyond);
}

//         b                  b
//       /   \              / | \       t, from r to l, becomes (v, l, b); the triangle beyond it
//      l --- r     ->     l -v- r      becomes (l, v, far), and both leave a part at r.  In the
//       \   /              \ | /       end t is seen from l to b.
//        far                 far
void stSplitEdge(DlMeshState& mesh, unsigned int vertex, DlOrientedTriangle& t,
                 const DlOrientedSubseg* split) {
  const DlOrientedTriangle top = mesh.Opposite(t);
  const DlCorner r = mesh.Origin(t), l = mesh.Destination(t), b = mesh.Apex(t);
  const QvgVector2d uv = mesh.Point(vertex), rUv = mesh.Point(r), lUv = mesh.Point(l);
  const auto corner = [&](DlShift atR, DlShift atL) {
    return DlCorner(vertex, {atR.u == atL.u ? atR.u : stTagBetween(uv.x, {rUv.x, lUv.x}),
                             atR.v == atL.v ? atR.v : stTagBetween(uv.y, {rUv.y, lUv.y})});
  };

  const DlOrientedTriangle part = stMakePart(mesh, t);
  stMoveEdge(mesh, t.Prev(), part);
  const DlCorner v = corner(r.Tag(), l.Tag());
  mesh.SetCornersInOwnPeriod(part, b, r, v);
  mesh.SetCornersInOwnPeriod(t, v, l, b);
  mesh.Glue(t.Prev(), part.Prev());

  if (top.IsOuter()) {
    ++mesh.hullSize;
  } else {
    const DlCorner lTop = mesh.Origin(top), rTop = mesh.Destination(top), far = mesh.Apex(top);
    const DlOrientedTriangle topPart = stMakePart(mesh, top);
    stMoveEdge(mesh, top.Next(), topPart);
    const DlCorner vTop = corner(rTop.Tag(), lTop.Tag());
    mesh.SetCornersInOwnPeriod(topPart, rTop, far, vTop);
    mesh.SetCornersInOwnPeriod(top, lTop, vTop, far);
    mesh.Glue(top.Next(), topPart.Next());
    mesh.Glue(part.Next(), topPart.Prev());
  }
  if (split && !split->IsNone()) stSplitSubseg(mesh, *split, vertex, part.Next());
  t = t.Next();
}

// Joins the vertex to the corners of the triangle that holds it.
void stSplitTriangle(DlMeshState& mesh, unsigned int vertex, DlOrientedTriangle t) {
  const DlCorner r = mesh.Origin(t), l = mesh.Destination(t), b = mesh.Apex(t);
  const QvgVector2d uv = mesh.Point(vertex), rUv = mesh.Point(r), lUv = mesh.Point(l),
                    bUv = mesh.Point(b);
  const DlCorner v(vertex, {stTagBetween(uv.x, {rUv.x, lUv.x, bUv.x}),
                            stTagBetween(uv.y, {rUv.y, lUv.y, bUv.y})});
  const DlOrientedTriangle left = stMakePart(mesh, t), right = stMakePart(mesh, t);
  stMoveEdge(mesh, t.Next(), left);
  stMoveEdge(mesh, t.Prev(), right);
  mesh.SetCornersInOwnPeriod(t, r, l, v);
  mesh.SetCornersInOwnPeriod(left, l, b, v);
  mesh.SetCornersInOwnPeriod(right, b, r, v);
  mesh.Glue(t.Next(), left.Prev());
  mesh.Glue(left.Next(), right.Prev());
  mesh.Glue(right.Next(), t.Prev());
}

bool stHasPeriodsToFlip(const DlMeshState& mesh, DlOrientedTriangle t) {
  const DlOrientedTriangle top = mesh.Opposite(t);
  const DlShift right = mesh.Origin(t).Tag(), left = mesh.Destination(t).Tag();
  const DlShift apex = mesh.Apex(t).Tag(), far = mesh.Apex(top).Tag();
  const DlShift inLeft = apex - left - (far - mesh.Origin(top).Tag());
  const DlShift inRight = far - mesh.Destination(top).Tag() - (apex - right);
  return std::abs(inLeft.u) <= 1 && std::abs(inLeft.v) <= 1 && std::abs(inRight.u) <= 1 &&
         std::abs(inRight.v) <= 1;
}

// Whether the edge keeps the mesh from being Delaunay, and can be flipped.
static bool stMustFlip(const DlMeshState& mesh, DlOrientedTriangle t) {
  const DlOrientedTriangle top = mesh.Opposite(t);
  if (!mesh.EdgeSubseg(t).IsNone() || top.IsOuter()) return false;
  const DlCorner right = mesh.Origin(t), left = mesh.Destination(t), v = mesh.Apex(t);
  const DlCorner far = mesh.Apex(top);
  // It may lie a period further back than any tag can say.
  const QvgVector2d farHere =
      mesh.Point(far.Vertex(), left.Tag() + far.Tag() - mesh.Origin(top).Tag());
  return stInCircle(mesh.Point(left), mesh.Point(v), mesh.Point(right), farHere) > 0.0 &&
         stHasPeriodsToFlip(mesh, t);
}

void stRestoreDelaunay(DlMeshState& mesh, std::vector<unsigned int>& changed) {
  for (std::size_t i = 0; i < changed.size() && !mesh.IsEndless(i, 10000); ++i) {
    const DlOrientedTriangle t(changed[i]);
    for (const DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
      if (!stMustFlip(mesh, edge)) continue;
      changed.push_back(t.Triangle());
      changed.push_back(mesh.Opposite(edge).Triangle());
      mesh.FlipEdge(edge);
      break;
    }
  }
  changed.clear();
}

// Goes once round the new vertex, counterclockwise, and flips the edges opposite to it that need
// it.
static void stFlipAround(DlMeshState& mesh, DlOrientedTriangle& t) {
  const unsigned int first = mesh.Origin(t).Vertex();
  for (unsigned int tests = 1;; ++tests) {
    if (mesh.IsEndless(tests, 10000)) throw QvDelaunayException();
    if (stMustFlip(mesh, t)) {
      mesh.FlipEdge(t);
      t = t.Prev();
      continue;
    }
    const unsigned int left = mesh.Destination(t).Vertex();
    t = t.Next();
    const DlOrientedTriangle beyond = mesh.Opposite(t);
    if (left == first || beyond.IsOuter()) {
      t = t.Next();
      return;
    }
    t = beyond.Next();
  }
}

DlInsertion stInsertVertex(DlMeshState& mesh, unsigned int vertex, DlOrientedTriangle& t,
                           const DlOrientedSubseg* split) {
  const DlLocation location =
      split ? DlLocation::kOnEdge : stLocatePoint(mesh, mesh.Point(vertex), t);
  if (location == DlLocation::kOnVertex) return DlInsertion::kOnVertex;
  if (location == DlLocation::kInside) {
    stSplitTriangle(mesh, vertex, t);
  } else {
    if (!split && !mesh.EdgeSubseg(t).IsNone()) return DlInsertion::kOnSubseg;
    stSplitEdge(mesh, vertex, t, split);
  }
  stFlipAround(mesh, t);
  return DlInsertion::kInserted;
}
