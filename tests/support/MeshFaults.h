/*
 * Checks the links and the shape of a planar triangulation whose corners may carry shifts by whole
 * periods. Each function walks the triangles from FirstTriangle until the outer one and looks at
 * every triangle by its three edges. MeshFault stops at the first fault, while the other two count
 * edges. NonDelaunayEdges and OpenEdges rely on the links that MeshFault proves, so it is best
 * asked first.
 */
#pragma once

#include <string>

#include "tessellation/delaunay/DlMeshState.h"
#include "tessellation/delaunay/DlPredicates.h"

/// What is wrong with a triangulation, or an empty text: links and subsegments that one side does
/// not know of, corners that are missing, triangles that do not turn counterclockwise.
inline std::string MeshFault(const DlMeshState& mesh) {
  const auto fault = [](DlOrientedTriangle t, const char* what) {
    return "triangle " + std::to_string(t.Triangle()) + ": " + what;
  };
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    DlShift tags;
    for (DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
      const DlCorner origin = mesh.Origin(edge), destination = mesh.Destination(edge);
      if (origin.Vertex() == 0) return fault(t, "a corner is missing");
      tags = tags + origin.Tag();
      const DlOrientedSubseg subseg = mesh.EdgeSubseg(edge);
      // Seen from its triangle, a subsegment runs against the edge: it starts at the edge's
      // destination. It must also point back at this very edge, not merely at the triangle.
      if (!subseg.IsNone() && (mesh.SubsegOrigin(subseg) != destination.Vertex() ||
                               mesh.SubsegDestination(subseg) != origin.Vertex() ||
                               mesh.SubsegTriangle(subseg) != edge)) {
        return fault(t, "its subsegment lies elsewhere");
      }
      const DlOrientedTriangle beyond = mesh.Opposite(edge);
      // Nothing lies beyond a border edge, so there is no other side to compare.
      if (beyond.IsOuter()) continue;
      if (mesh.Opposite(beyond) != edge) return fault(t, "a neighbour does not know it");
      if (mesh.EdgeSubseg(beyond).Subseg() != subseg.Subseg()) {
        return fault(t, "a subsegment has one side alone");
      }
      // The neighbour has the same edge the other way round. Its tags may differ from those here,
      // but by the same shift at both ends: tags 0 and 1 here fit 1 and 2 there.
      if (mesh.Origin(beyond).Vertex() != destination.Vertex() ||
          mesh.Destination(beyond).Vertex() != origin.Vertex() ||
          !(mesh.Origin(beyond).Tag() - destination.Tag() ==
            mesh.Destination(beyond).Tag() - origin.Tag())) {
        return fault(t, "a neighbour has another edge");
      }
    }
    // The sum is 3 when, for one, all three corners are shifted by 1; the triangle could then be
    // told without that shift.
    if (tags.u == 3 || tags.v == 3) return fault(t, "it lies in another period");
    // Written with a negation, so that flat triangles and results that are no number are faults,
    // too.
    if (!(stCounterClockwise(mesh.Point(mesh.Origin(t)), mesh.Point(mesh.Destination(t)),
                             mesh.Point(mesh.Apex(t))) > 0.0)) {
      return fault(t, "it does not turn counterclockwise");
    }
  }
  return "";
}

/// The edges without subsegment whose far corner lies inside the circle of the triangle.
inline int NonDelaunayEdges(const DlMeshState& mesh) {
  int count = 0;
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    for (DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
      const DlOrientedTriangle beyond = mesh.Opposite(edge);
      if (beyond.IsOuter() || !mesh.EdgeSubseg(edge).IsNone()) continue;
      // The same vertex may have one tag here and another beyond. Their difference brings the far
      // corner into the period of this triangle before the circle is tested.
      const DlShift frame = mesh.Destination(edge).Tag() - mesh.Origin(beyond).Tag();
      const DlCorner far = mesh.Apex(beyond);
      // Both triangles at an edge ask, so one bad edge can count twice.
      count += stInCircle(mesh.Point(mesh.Origin(edge)), mesh.Point(mesh.Destination(edge)),
                          mesh.Point(mesh.Apex(edge)),
                          mesh.Point(far.Vertex(), far.Tag() + frame)) > 0.0;
    }
  }
  return count;
}

/// The edges with nothing beyond them.
inline int OpenEdges(const DlMeshState& mesh) {
  // An open edge belongs to one triangle alone, so it counts once.
  int count = 0;
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    for (DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) count += mesh.Opposite(edge).IsOuter();
  }
  return count;
}
