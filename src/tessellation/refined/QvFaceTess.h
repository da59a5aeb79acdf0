#pragma once

#include <memory>
#include <vector>

#include "brep/QvFace.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/refined/FaceRefinement.h"
#include "tessellation/refined/OutlinePieces.h"

class QvBrepData;
class QvEdgeTessellationMap;
class QvMapPtrToPtr;
struct QvEdgeTess;

/// One face of a refined mesh, from its outline to its triangles.
///
///     QvFaceTess face(body, i, record, settings, smallestAngle);   // the record has the outline
///     face.ComputeDelaunayMesh(edges, pieces);   // all faces, then
///     while (...) face.Refine(edges, pieces);    // all in turns, until none has anything to do
///     face.Output(pieces);
class QvFaceTess {
 public:
  /// `settings` are those with which the outline was cut; the angle is in radians.  All outlive the
  /// face.
  QvFaceTess(QvBrepData& body, unsigned int face, const QvPtr<QvSolidFaceTessData>& record,
             const QvGraphicParameters& settings, double smallestAngle);

  /// Begins the mesh.  The faces beyond get the points that the mesher has put on the outline.  -1
  /// when this fails: then the face has a plain mesh, as an import would make it, or none.
  enum_QvStatus ComputeDelaunayMesh(const QvMapPtrToPtr& edges, OutlinePieces& pieces);
  /// Adds vertices as far as it goes; false when there was nothing to do.
  bool Refine(const QvMapPtrToPtr& edges, OutlinePieces& pieces);
  /// For a mesh that covers its surface twice somewhere: the next Refine begins a plain one.
  void GiveUpFolds();
  /// Puts the triangles into the record.  -1 when there are none, or a place is narrower than its
  /// outline is precise.
  enum_QvStatus Output(const OutlinePieces& pieces);
  bool HasFailed() const { return !m_failed.empty(); }

  /// Notes a point that the mesher has put on the outline between two of its own, all as indexes in
  /// the pool.
  void AddPointOnOutline(int from, int to, int point) { m_added.push_back({from, to, point}); }

  /// Gives the edges the places that their points have on this face, once it stands in the caller's
  /// pool.  `numbers` tells which edge a stripe belongs to.
  void UpdateCoedgeTessellations(const QvEdgeTessellationMap& numbers,
                                 const QvMapPtrToPtr& edges) const;

 private:
  struct Mesh {
    std::unique_ptr<FaceMesh> face;
    std::unique_ptr<FaceRefinement> refinement;
  };
  struct Added {
    int from, to, point;
  };

  void TellProportions();
  enum_QvStatus Seed(double coarsest);
  enum_QvStatus Fill(bool isPlain, std::unique_ptr<FaceMesh>& face);
  void Start(bool isPlain, const QvMapPtrToPtr& edges, OutlinePieces& pieces);
  void TakeStripe(const QvStripe& stripe, bool isAlong, bool isFirst, QvEdgeTess& edge) const;
  QvgVector3d PointOf(int index) const;
  void TakeSeam(const std::vector<const QvStripe*>& sides, QvEdgeTess& edge) const;
  bool FindOnCurve(const QvgCurve& curve, int index, double& parameter) const;

  QvBrepData& m_body;
  QvSense m_sense = QvSense::kSame;
  const QvPtr<QvFace> m_face;
  const QvPtr<QvSolidFaceTessData> m_record;
  const QvGraphicParameters& m_settings;
  const double m_smallestAngle;
  Mesh m_mesh;
  std::vector<Mesh> m_failed;  // pieces of outline still know them
  std::vector<Added> m_added;
};
