#pragma once

#include "tessellation/brep/FaceMesh.h"

/// How well the mesh of a face fits its surface.  All who add vertices between the triangles ask
/// here where they are needed:
///
///     const MeshFit fit(face, limit);
///     MeshFit::Place place;
///     if (fit.IsEdgeOff(edge, mesh.Opposite(edge), place)) {
///       fit.AddVertex(place, edge, /*isOnEdge=*/true);
///     }
class MeshFit {
 public:
  /// A point of the surface.
  struct Place {
    QvgVector2d uv;  // in the mesh; as a triangle there sees it, which may be a period further on
    QvgVector3d point;
  };

  /// What is no farther than `limit` from the surface lies on it.
  MeshFit(FaceMesh& face, double limit) : m_face(face), m_mesh(face.mesh), m_limit(limit) {}

  const QvgVector3d& Corner(DlCorner corner) const {
    return m_mesh.Vertex(corner.Vertex()).point3d;
  }
  bool IsLong(const QvgVector3d& offset) const { return offset.dot(offset) > m_limit * m_limit; }

  /// Whether the surface leaves the middle of an edge between two triangles, at `place`.
  bool IsEdgeOff(DlOrientedTriangle edge, DlOrientedTriangle beyond, Place& place) const;
  /// Where a triangle is farthest from the surface: in its own middle, or on one of the edges that
  /// it shares within the face.
  struct Gap {
    double distance = 0.0;  // 0 when it is nowhere off
    Place place;            // of the surface
    DlOrientedTriangle at;  // the triangle, seen along the edge if it is one
    bool isOnEdge = false;
  };
  Gap WidestGap(DlOrientedTriangle t) const;

  /// How far the surface is from the middle between two vertices, given with their places; 0 where
  /// it lies there.
  double DistanceOfMiddle(DlCorner a, const QvgVector2d& uvA, DlCorner b,
                          const QvgVector2d& uvB) const;

  /// The points that the surface has for a whole side of its domain.
  const std::vector<QvgVector3d>& Poles() const;
  bool IsPole(const QvgVector3d& point) const;
  /// Where a vertex lies in the mesh; a pole or a tip, which is a whole line there, as near to
  /// `other` as it gets.
  QvgVector2d PlaceTowards(DlCorner vertex, DlCorner other) const;

  /// The middle of a triangle in the mesh, with poles and tips beside the opposite side.
  QvgVector2d MiddleOf(DlOrientedTriangle t) const;

  /// The point of the surface nearest to another one, looked for from `guess` on.  False when there
  /// is none.
  bool FindNearest(const QvgVector3d& point, const QvgVector2d& guess, Place& place) const;
  /// The point of the surface in the middle of an edge, as far as the parameters go.
  bool FindMiddle(DlOrientedTriangle edge, Place& place) const;
  /// A place between these corners as a vertex keeps it, so that the mesh finds the period in which
  /// it is needed.  On a seam rounding must not carry it to the other side.
  QvgVector2d StoredPlace(const QvgVector2d& uv, std::initializer_list<DlCorner> corners) const;
  /// Where a point of the outline belongs in the mesh that lies between the ends of an edge.  It
  /// lies beside the straight edge, but never so far that a triangle on either side would turn
  /// over.
  QvgVector2d PlaceOnEdge(DlOrientedTriangle edge, const QvgVector3d& point) const;

  /// A new vertex for the inside of a triangle, or for the edge along which that is seen.  Its point
  /// joins the pool.  It is in no triangle yet.
  unsigned int AddVertex(const Place& place, DlOrientedTriangle t, bool isOnEdge) const;

 private:
  bool IsOff(const QvgVector3d& offset, DlOrientedTriangle t) const;
  bool IsLongSide(DlOrientedTriangle edge) const;
  template <class OnLine>
  void Widen(Gap& gap, const QvgVector3d& straight, const QvgVector2d& middle, OnLine onLine,
             const Gap& here) const;

  FaceMesh& m_face;
  DlMeshState& m_mesh;
  const double m_limit;
  mutable bool m_knowsPoles = false;
  mutable std::vector<QvgVector3d> m_poles;
};
