#pragma once

#include <memory>
#include <vector>

#include "foundation/QvMapPtrToPtr.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/refined/QvEdgeTessBuffer.h"
#include "tessellation/refined/QvMemoryContext.h"

class QvEdge;
class QvFaceTess;

/// A body as triangles for code that computes with them: none is farther from its surface than a
/// given height, and none is narrower than a given angle, but where FaceRefinement says so.
///
///     QvRefinementMeshI mesh(/*contextSize=*/65536);
///     mesh.ReSet(body, pool, /*chordHeight=*/0.01, /*angle=*/0.3, /*minimalTriangleAngle=*/20.0,
///                settings);
///     mesh.ComputeWire();
///     mesh.ComputeUV();
///     mesh.ComputeDelaunayMesh(array);   // a record for each face, and its points in the pool
///
/// Each place of a body has one index, whichever faces and edges meet there: triangles that share
/// two indexes are neighbours.
///
/// The four steps run in this order, and again from ReSet on for the next body.  Each answers -1
/// when something could not be had as it was asked for; what there is can be used all the same.
///
/// Half of all real parts leave it open how their loops run, or on which side their faces are seen.
/// They are refused until a coarse mesh has told:
///
///     TessellateFaces(body, coarse, records);   // finds out how the loops run
///     FaceSenses senses(body, records);         // and which way the faces look
///     ... DelaunayMesh(surface, record) ...     // for each
///     senses.TurnOutwards();                    // by the volume, where nothing else tells
class QvRefinementMeshI {
 public:
  /// The bytes that its lists begin with.
  explicit QvRefinementMeshI(std::size_t contextSize);
  ~QvRefinementMeshI();

  /// `chordHeight` counts in the units of the pool, in which the body has its scale.  `angle`, in
  /// radians, is the largest turn from one piece of an edge to the next, `minimalTriangleAngle` is
  /// in degrees.  The pool gets the points, and keeps those that it has.
  void ReSet(const QvPtr<QvBrepData>& body, const QvPtr<QvPoolOfPoints>& pool, double chordHeight,
             double angle, double minimalTriangleAngle, const QvGraphicParameters& settings);
  /// Cuts every edge once.  -1 for a body with faces or loops whose sense is not known, with
  /// nothing cut; and when an edge would have more than 5,000 points, or has no curve that can be
  /// followed: the others are cut.
  enum_QvStatus ComputeWire();
  /// Finds the places of these points on all faces.  A face that has none is left out, without
  /// failure.
  enum_QvStatus ComputeUV();
  /// Adds a record for each face that has triangles, with its outline.  -1 when one has none, is
  /// somewhere narrower than its outline is precise, or keeps a plain mesh, as an import would make
  /// it, since it wanted more than 10,000 further vertices or came to lie in folds.  Only where a
  /// face is that narrow, it may not meet its neighbours.
  enum_QvStatus ComputeDelaunayMesh(const QvPtr<QvArrayOfTessData>& array);

  /// The points of an edge in the finished mesh, and their places on both faces.  Null for one that
  /// is a single point, and for the seam of a ball or ring, whole or with holes, where the mesh has
  /// it elsewhere.  It lives as long as this object, up to the next ReSet.
  const QvEdgeTess* GetEdgeTess(const QvEdge* edge) const;

 private:
  void BoundByDomain();
  bool AreSensesKnown() const;
  enum_QvStatus CutEdge(const QvCoEdge& coEdge);
  void ShareVertices();
  template <class Visit>
  void ForEachCutEdge(Visit visit);
  void HandOver(QvArrayOfTessData& array);

  QvPtr<QvBrepData> m_body;
  QvPtr<QvPoolOfPoints> m_pool;
  QvGraphicParameters m_settings;
  double m_smallestAngle = 0.0;
  QvMemoryContext m_context;
  QvEdgeTessBuffer m_buffer;
  std::vector<std::unique_ptr<QvEdgeTess>> m_edges;
  QvMapPtrToPtr m_edgeMap;                           // from each QvEdge to its record
  QvPtr<QvArrayOfTessData> m_records;                // null until faces are cut
  std::vector<std::unique_ptr<QvFaceTess>> m_faces;  // while they are meshed
};
