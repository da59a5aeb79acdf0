#pragma once

#include <map>
#include <memory>
#include <vector>

#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/refined/FaceRefinement.h"
#include "tessellation/refined/OutlinePieces.h"

class QvBrepData;
class QvCoEdge;
class QvEdge;
class QvVertex;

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

 private:
  // While it is meshed.
  struct Face {
    std::unique_ptr<FaceMesh> mesh;
    std::unique_ptr<FaceRefinement> refinement;
  };
  struct EdgeCurve {
    const QvEdge* edge;
    QvPtr<QvgCurve> curve;
  };

  void BoundByDomain();
  bool AreSensesKnown() const;
  const QvgVector3d& PlaceOf(const QvVertex& vertex, double extent);
  enum_QvStatus CutEdge(const QvCoEdge& coEdge);
  enum_QvStatus Seed(const QvgSurface& surface, double coarsest, QvSolidFaceTessData& record);
  enum_QvStatus Fill(const QvgSurface& surface, bool isPlain, QvSolidFaceTessData& record,
                     std::unique_ptr<FaceMesh>& face);
  void Start(unsigned int i, bool isPlain, OutlinePieces& pieces);
  void Refine(OutlinePieces& pieces);
  void HandOver(QvArrayOfTessData& array);

  QvPtr<QvBrepData> m_body;
  QvPtr<QvPoolOfPoints> m_pool;
  QvGraphicParameters m_settings;
  double m_smallestAngle = 0.0;
  QvMemoryContext m_context;
  std::multimap<double, QvgVector3d> m_corners;  // the places of all vertices, by their x
  std::vector<EdgeCurve> m_edges;
  QvPtr<QvArrayOfTessData> m_records;  // null until faces are cut
  std::vector<Face> m_faces;
  std::vector<Face> m_failed;  // pieces of outline still know them
};
