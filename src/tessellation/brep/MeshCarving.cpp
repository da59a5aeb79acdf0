#include <algorithm>
#include <vector>

#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/FaceMesh.h"
#include "tessellation/brep/LoopsInUV.h"
#include "tessellation/delaunay/DlInsertion.h"
#include "tessellation/delaunay/DlPredicates.h"
#include "tessellation/delaunay/DlSegments.h"

void stInsertLoopSegments(FaceMesh& face) {
  face.mesh.snapCollinearVertices = true;
  face.mesh.vertexTolerance = 2.0 * face.record.MaxVertexTol();
  QvPoolOfPoints& pool = *face.record.PoolOfPoints();
  const auto insert = [&](int from, int to) {
    const auto half = face.halfTurns.find({from, to});
    const QvgVector2d* const step = half == face.halfTurns.end() ? nullptr : &half->second;
    stInsertSegmentByNumbers(face.mesh, from, to, pool, step);
  };

  const QvTArray<int>& loops = face.loopVertexNumbers;
  bool isBackwards = loops.Size() != 0 && loops[0] != 0;
  for (unsigned int i = 1; i + 1 < loops.Size(); ++i) {
    const int a = loops[i], b = loops[i + 1];
    if (b < 0) {  // the next loop, with its orientation in front
      isBackwards = loops[i + 2] != 0;
      i += 2;
    } else if (isBackwards) {
      insert(b, a);
    } else {
      insert(a, b);
    }
  }

  // Both ways, so that they have no outside.
  const QvTArray<int>& sides = face.collapsedLoopVertexNumbers;
  for (unsigned int i = 0, first = 0; i < sides.Size(); ++i) {
    const bool isLast = i + 1 == sides.Size() || sides[i + 1] < 0;
    const int next = sides[isLast ? first : i + 1];
    insert(sides[i], next);
    insert(next, sides[i]);
    if (isLast) first = ++i + 1;
  }
  stCheckSegmentAlternation(face.mesh);
}

// Whether the whole outline leads there and back.  Seams and poles do so, too, but along u or v.
static bool stLeadsBack(const DlMeshState& mesh) {
  const QvgVector2d size = mesh.faceDomain.Diagonal();
  double least = 0.0, most = 0.0;  // of the ways along u and v, as parts of the whole
  for (DlOrientedSubseg s = mesh.FirstSubseg(); !s.IsNone(); s = mesh.NextSubseg(s)) {
    if (mesh.SubsegMark(s) != 3) return false;  // one side of it lies outside
    const QvgVector2d from = mesh.Point(mesh.SubsegOrigin(s));
    const QvgVector2d way = mesh.NearestCopy(mesh.Point(mesh.SubsegDestination(s)), from) - from;
    const auto parts = std::minmax({std::fabs(way.x) / size.x, std::fabs(way.y) / size.y});
    least += parts.first;
    most += parts.second;
  }
  return least > 0.01 * most;
}

bool stHoldsArea(const FaceMesh& face) {
  if (!stLeadsBack(face.mesh)) return true;
  // A loop that is told twice looks alike.
  double twiceArea = 0.0;
  QvgDomain box;
  const QvSArray<QvArrayOfStripes>& loops = face.record.Loops();
  for (unsigned int i = 0; i < loops.Size(); ++i) {
    QvSense sense;
    double ofLoop = 0.0;
    GetSenseOfStripes(loops[i], sense, &ofLoop);
    twiceArea += face.record.LoopsOrientations()[i] ? ofLoop : -ofLoop;
    for (const QvPtr<QvStripe>& stripe : loops[i].Stripes()) {
      for (const QvgVector2d uv : stripe->Points2d()) box.Set(uv, /*extend=*/true);
    }
  }
  return std::fabs(twiceArea) > 1e-3 * box.Diagonal().x * box.Diagonal().y;
}

// A line may end a little before the outline, since places are rounded: then the outline's ends and
// that of the line make a triangle without height, through which both sides would be one region.
static void stCloseGapAtEnd(DlMeshState& mesh, unsigned int end, QvPoolOfPoints& pool) {
  DlOrientedTriangle t = stLocateStart(mesh, mesh.Point(end));
  if (stLocatePoint(mesh, mesh.Point(end), t) != DlLocation::kOnVertex) return;
  const DlOrientedTriangle first = t;
  do {
    const DlCorner a = mesh.Destination(t), b = mesh.Apex(t);
    const QvgVector2d from = mesh.Point(a), side = mesh.Point(b) - from;
    const double height = stCounterClockwise(mesh.Point(mesh.Origin(t)), from, mesh.Point(b));
    if (!mesh.EdgeSubseg(t.Next()).IsNone() && height < 1e-6 * side.length()) {
      for (int i = 0; i < 2; ++i) stInsertSegmentByNumbers(mesh, end, a.Vertex(), pool);
      return;
    }
    t = mesh.NextAroundOrigin(t);
  } while (!t.IsOuter() && t != first);
}

void stInsertStripeSegments(FaceMesh& face) {
  DlMeshState& mesh = face.mesh;
  QvPoolOfPoints& pool = *face.record.PoolOfPoints();
  const QvTArray<int>& lines = face.stripeVertexNumbers;
  mesh.snapCollinearVertices = false;  // the outline stays where the neighbour has it
  for (unsigned int i = 0; i + 1 < lines.Size(); ++i) {
    if (lines[i] < 0 || lines[i + 1] < 0) continue;
    stInsertSegmentByNumbers(mesh, lines[i], lines[i + 1], pool);
    stInsertSegmentByNumbers(mesh, lines[i + 1], lines[i], pool);
  }
  for (unsigned int i = 0; i < lines.Size(); ++i) {
    if (lines[i] < 0) continue;
    const bool isFirst = i == 0 || lines[i - 1] < 0;
    const bool isLast = i + 1 == lines.Size() || lines[i + 1] < 0;
    if (isFirst || isLast) stCloseGapAtEnd(mesh, lines[i], pool);
  }
}

std::vector<unsigned int> stLabelStripeRegions(const DlMeshState& mesh) {
  std::vector<unsigned int> regionOf;
  std::vector<DlOrientedTriangle> reached;
  unsigned int region = 0;
  const auto reach = [&](DlOrientedTriangle t) {
    if (t.Triangle() >= regionOf.size()) regionOf.resize(t.Triangle() + 1);
    if (t.IsOuter() || mesh.IsInfected(t) || regionOf[t.Triangle()] != 0) return;
    regionOf[t.Triangle()] = region;
    reached.push_back(t);
  };
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    ++region;
    reach(t);
    if (reached.empty()) --region;
    while (!reached.empty()) {
      const DlOrientedTriangle next = reached.back();
      reached.pop_back();
      for (const DlOrientedTriangle edge : {next, next.Next(), next.Prev()}) {
        if (mesh.EdgeSubseg(edge).IsNone()) reach(mesh.Opposite(edge));
      }
    }
  }
  return regionOf;
}

// The largest difference between the ends of a subsegment along one axis of space.
static double stLengthInSpace(const DlMeshState& mesh, DlOrientedSubseg s) {
  const QvgVector3d d =
      mesh.Vertex(mesh.SubsegOrigin(s)).point3d - mesh.Vertex(mesh.SubsegDestination(s)).point3d;
  return std::max({std::fabs(d.x), std::fabs(d.y), std::fabs(d.z)});
}

// Whether a triangle lies outside the face: from there a way out of the mesh crosses the boundary
// an even number of times.  `decided` is false when no way was found that tells.
static bool stOutsideByParity(DlMeshState& mesh, DlOrientedTriangle start, double tolerance,
                              bool& decided) {
  const QvgVector2d middle = (mesh.Point(mesh.Origin(start)) + mesh.Point(mesh.Destination(start)) +
                              mesh.Point(mesh.Apex(start))) *
                             (1.0 / 3.0);
  const QvgVector2d min = mesh.faceDomain.Min(), max = mesh.faceDomain.Max();
  const QvgVector2d extent = max - min;
  const bool isTangledTorus = mesh.closedU && mesh.closedV && mesh.boundaryTangled;
  for (const bool toFarSide : {false, true}) {
    // To the nearer side of the domain first, then to the farther one.
    QvgVector2d toSide = middle - min;
    if (toFarSide ? extent.x / 2 >= toSide.x : toSide.x > extent.x / 2) toSide.x = middle.x - max.x;
    if (toFarSide ? extent.y / 2 >= toSide.y : toSide.y > extent.y / 2) toSide.y = middle.y - max.y;
    const QvgVector2d beyond(toSide.x > 0.0 ? extent.x : -extent.x,
                             toSide.y > 0.0 ? extent.y : -extent.y);
    QvgVector2d target = isTangledTorus ? middle - beyond : middle - toSide - beyond * 0.2;
    if (mesh.closedU) {
      target.x = middle.x;
    } else if (mesh.closedV || std::fabs(toSide.y) >= std::fabs(toSide.x)) {
      target.y = middle.y;
    } else {
      target.x = middle.x;
    }

    int crossings = 0;
    DlOrientedTriangle t = stLocateStart(mesh, target, &start);
    const DlLocation end = stCountCrossings(mesh, target, t, tolerance, crossings);
    if (end == DlLocation::kOutside ? crossings >= 0 : isTangledTorus) {
      decided = true;
      return crossings % 2 == 0;
    }
  }
  decided = false;
  return false;
}

// Infects what lies outside the face from one of its segments.  The mark of the segment tells its
// outside, or a count of the boundaries on the way out does.
//
// With both sides claimed, the inside is infected as well, without a region mark: then the region
// of another segment can't spread over it.
static void stCarveFromSubseg(DlMeshState& mesh, DlOrientedSubseg subseg, bool useMarks,
                              double tolerance, bool claimBothSides) {
  const int mark = mesh.SubsegMark(subseg);
  if (mark != 1 && mark != 2) return;  // it runs both ways
  DlOrientedTriangle outside = mesh.SubsegTriangle(subseg);
  DlOrientedTriangle inside = mesh.SubsegTriangle(subseg.Reverse());
  const int claimed = mesh.IsInfected(outside) + mesh.IsInfected(inside);
  if (claimed > (claimBothSides ? 1 : 0)) return;

  if (useMarks) {
    if (mark == 2) std::swap(outside, inside);
  } else {
    bool decided = false;
    const bool isOutside = stOutsideByParity(mesh, outside, tolerance, decided);
    if (!decided) return;
    if (!isOutside) std::swap(outside, inside);
  }
  if (outside.IsOuter() || mesh.IsInfected(outside)) return;
  if (!claimBothSides) {
    mesh.SpreadRegion(outside);
    return;
  }
  const bool isOutside = true, isInside = false;
  mesh.SpreadRegion(outside, &isOutside);
  if (!inside.IsOuter()) mesh.SpreadRegion(inside, &isInside);
}

// The subsegments that are no shorter in space, the longest first; of equal ones the older first.
static std::vector<DlOrientedSubseg> stCollectEdgesBySize(const DlMeshState& mesh,
                                                          double shortest) {
  struct SizedEdge {
    DlOrientedSubseg subseg;
    double squaredLength;
  };
  std::vector<SizedEdge> edges;
  for (DlOrientedSubseg s = mesh.FirstSubseg(); !s.IsNone(); s = mesh.NextSubseg(s)) {
    if (stLengthInSpace(mesh, s) < shortest) continue;
    const QvgVector3d& a = mesh.Vertex(mesh.SubsegOrigin(s)).point3d;
    edges.push_back({s, a.SquareDistance(mesh.Vertex(mesh.SubsegDestination(s)).point3d)});
  }
  std::stable_sort(edges.begin(), edges.end(), [](const SizedEdge& a, const SizedEdge& b) {
    return a.squaredLength > b.squaredLength;
  });
  std::vector<DlOrientedSubseg> subsegs;
  for (const SizedEdge& edge : edges) subsegs.push_back(edge.subseg);
  return subsegs;
}

// Whether a piece of the boundary has lost both of its sides, or the face reaches the rim of the
// mesh without one.
static bool stCarvingFailed(const DlMeshState& mesh, double tolerance) {
  const auto isGone = [&](DlOrientedTriangle t) { return t.IsOuter() || mesh.IsInfected(t); };
  for (DlOrientedSubseg s = mesh.FirstSubseg(); !s.IsNone(); s = mesh.NextSubseg(s)) {
    if (isGone(mesh.SubsegTriangle(s)) && isGone(mesh.SubsegTriangle(s.Reverse())) &&
        stLengthInSpace(mesh, s) > 10.0 * tolerance) {
      return true;
    }
  }
  if (mesh.closedU || mesh.closedV) return false;
  bool isEmpty = true;
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    if (mesh.IsInfected(t)) continue;
    isEmpty = false;
    for (DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
      if (mesh.EdgeSubseg(edge).IsNone() && mesh.Opposite(edge).IsOuter()) return true;
    }
  }
  return isEmpty;
}

static void stUninfectAll(DlMeshState& mesh) {
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    mesh.Uninfect(t);
  }
}

void stCarveByParity(DlMeshState& mesh, double tolerance) {
  if (mesh.closedU && mesh.closedV) return;  // there is no way out
  for (DlOrientedSubseg s = mesh.FirstSubseg(); !s.IsNone(); s = mesh.NextSubseg(s)) {
    stCarveFromSubseg(mesh, s, /*useMarks=*/false, tolerance, /*claimBothSides=*/false);
  }
}

// Where the boundary contradicts itself, its longest pieces decide.
static void stCarveBySize(DlMeshState& mesh, double tolerance) {
  for (DlOrientedSubseg s : stCollectEdgesBySize(mesh, tolerance)) {
    stCarveFromSubseg(mesh, s, /*useMarks=*/true, tolerance, /*claimBothSides=*/true);
  }
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    if (!mesh.HasRegionMark(t)) mesh.Uninfect(t);
  }
}

// The length under which the pieces of a tangled boundary say nothing about it: the tolerance of
// the vertices, or for a tiny face a hundredth of its longest piece.
static double stShortestTelling(const DlMeshState& mesh, double maxVertexTolerance) {
  double longest = 0.0;
  for (DlOrientedSubseg s = mesh.FirstSubseg(); !s.IsNone(); s = mesh.NextSubseg(s)) {
    longest = std::max(longest, stLengthInSpace(mesh, s));
    if (longest > maxVertexTolerance) return maxVertexTolerance;
  }
  return longest / 100.0;
}

void stCarveOutside(FaceMesh& face) {
  DlMeshState& mesh = face.mesh;
  double tolerance = face.record.TopologyTol();
  // On a rolling blend the direction of the loops is not to be trusted.  But on a whole tube that
  // closes, as about a peg, nothing else tells the fillet from the rest of the ring.
  const bool isRing = mesh.closedU && mesh.closedV;
  if (!face.record.OrientationKnown() ||
      (face.surface.IsKindOf(kTypeGeomBlendXt) && !isRing)) {
    return stCarveByParity(mesh, tolerance);
  }

  if (mesh.boundaryTangled) {
    tolerance = stShortestTelling(mesh, face.record.MaxVertexTol());
    for (DlOrientedSubseg s : stCollectEdgesBySize(mesh, tolerance)) {
      stCarveFromSubseg(mesh, s, /*useMarks=*/true, tolerance, /*claimBothSides=*/false);
    }
  } else {
    for (DlOrientedSubseg s = mesh.FirstSubseg(); !s.IsNone(); s = mesh.NextSubseg(s)) {
      stCarveFromSubseg(mesh, s, /*useMarks=*/true, tolerance, /*claimBothSides=*/false);
    }
  }
  if (!stCarvingFailed(mesh, tolerance)) return;

  stUninfectAll(mesh);
  if (!mesh.closedU || !mesh.closedV) {
    stCarveByParity(mesh, tolerance);
    if (!stCarvingFailed(mesh, tolerance)) return;
    stUninfectAll(mesh);
  }
  stCarveBySize(mesh, tolerance);
}
