#pragma once

#include "brep/QvEdge.h"

class QvFace;
class QvLoop;
class QvMapPtrToPtr;
class QvShell;
class QvTopoContext;
class QvgBSplineCurve;
class QvgSurface;
struct QvCheckConsistencyOutputData;

/// The use of an edge by one loop of one face.  It knows which way the loop runs along the edge,
/// and may have the edge's trace in the parameter plane of the face's surface: its UV curve, whose
/// points are (u, v).
///
/// The two senses with the loop are independent.  The loop begins the coedge
///   at the edge's start, when OrientationWithLoop is kSame, and at its end when it is kOpposite;
///   at the minimum of the UV curve, when OrientationUVWithLoop is kSame, else at its maximum.
/// So the edge's start lies at the UV curve's minimum when the two are equal.
///
/// The coedges of one edge, two as a rule, are each other's neighbours: they stand in a ring.
///
///     for (QvCoEdge* n = coedge->GetNeigh(); n && n != coedge; n = n->GetNeigh()) ...
class QvCoEdge : public QvKind<QvCoEdge, QvTopoItem, kTypeCoEdge, kPrcCoEdge> {
 public:
  QvCoEdge();
  ~QvCoEdge() override;  // leaves the ring

  QvSense OrientationWithLoop() const { return m_sense; }
  void SetOrientationWithLoop(QvSense sense) { m_sense = sense; }
  QvSense OrientationUVWithLoop() const { return m_senseUV; }
  void SetOrientationUVWithLoop(QvSense sense) { m_senseUV = sense; }

  /// The UV curve, or null.
  QvgBSplineCurve* CurveUV() const;
  void SetCurveUV(QvgBSplineCurve* curve);

  // ---- The edge ------------------------------------------------------------------------------

  const QvPtr<QvEdge>& Edge() const { return m_edge; }
  /// Neighbours that have no edge yet get it too.  -1 when the next one has another edge.
  enum_QvStatus SetEdge(const QvPtr<QvEdge>& edge);
  /// Takes the edge away from the neighbours too.
  void RemoveEdge();

  /// The edge's own, whichever way the loop runs; null or 0 without an edge.
  QvPtr<QvgCurve> Curve3d() const;
  QvPtr<QvVertex> Start() const;
  QvPtr<QvVertex> End() const;
  double GetTolerance() const { return m_edge ? m_edge->GetTolerance() : 0.0; }
  /// Without an edge nothing happens.
  void SetStart(const QvPtr<QvVertex>& vertex);
  void SetEnd(const QvPtr<QvVertex>& vertex);

  // ---- The neighbours ------------------------------------------------------------------------

  /// The next one in the ring; null for a coedge that has none.
  QvCoEdge* GetNeigh() { return m_next; }
  const QvCoEdge* GetNeigh() const { return m_next; }
  /// Makes `other` and its neighbours neighbours of this one; they then share this one's edge, or
  /// the other's when this one has none.
  void AddNeigh(QvCoEdge* other);
  /// All the others of the ring, beginning with the next.
  void GetAllNeighs(QvSArray<QvPtr<QvCoEdge>>& out) const;
  /// The same pointer for all coedges of a ring, and null for a coedge that has no neighbour.
  const void* RingId() const { return m_ring; }

  // ---- The loop ------------------------------------------------------------------------------

  /// The loop that holds the coedge, or null.
  QvLoop* GetOwningLoop() { return m_loop; }
  const QvLoop* GetOwningLoop() const { return m_loop; }
  /// The next and the previous coedge of the loop, which is closed; null without a loop.
  QvCoEdge* GetNextInLoop() const;
  QvCoEdge* GetPreviousInLoop() const;

  // ---- The ends ------------------------------------------------------------------------------

  /// Where the loop begins and ends the coedge, in the parameter plane.  200 without a UV curve,
  /// -1 when its sense is unknown.
  enum_QvStatus EvaluateStartUV(QvgVector2d& uv) const;
  enum_QvStatus EvaluateEndUV(QvgVector2d& uv) const;
  /// The same on the surface.
  enum_QvStatus EvaluateStart3d(const QvgSurface& surface, QvgVector3d& point) const;
  enum_QvStatus EvaluateEnd3d(const QvgSurface& surface, QvgVector3d& point) const;
  /// The ends of the edge's curve, in the edge's own direction.  200 without one.
  enum_QvStatus EvaluateEndsC3d(QvgVector3d& start, QvgVector3d& end) const;

  /// Finds out which way the loop runs along the edge, by comparing points of both curves.  -1 when
  /// one of them is missing; the sense is unknown then.
  enum_QvStatus SetOrientationFromUV(const QvgSurface& surface);
  /// At the parameter t of the edge's curve: its point, the direction in which the face lies there,
  /// the direction in which one runs with the face to the left, the face's normal and the surface's
  /// parameters.  `sense` is that of the face: an opposite one turns the normal.  All directions
  /// but the tangent are unit vectors.  With `ignoreUVCurve` the parameters are searched.  -1 for
  /// unknown senses and where nothing is found; 200 without a surface or a curve.
  enum_QvStatus EvaluateBinormal(const QvTopoContext& context, QvSense sense, double t,
                                 bool ignoreUVCurve, QvgVector3d& point, QvgVector3d& binormal,
                                 QvgVector3d* tangent = nullptr, QvgVector3d* normal = nullptr,
                                 QvgVector2d* uv = nullptr) const;

  /// Where the UV curve has the edge's start or end, whichever way the loop runs.
  enum_QvStatus EvaluateUVAtEdgeEnd(bool atEnd, QvgVector2d& uv) const;
  /// Whether the edge is a single point, as at the pole of a sphere: to `within` at least, or else
  /// to what its vertices allow.
  bool IsPoint(double within = 0.0) const;

  /// Gives the edge's start or end a vertex, when it has none: that of the other edges that meet
  /// there, if one of them has any, or else a new one without positions.
  QvPtr<QvVertex> CompleteVertex(bool atEnd);
  /// The same, and adds the position to it.
  void AddStart(const QvgVector3d& point) { CompleteVertex(false)->Positions().Add(point); }
  void AddEnd(const QvgVector3d& point) { CompleteVertex(true)->Positions().Add(point); }
  /// Lets the vertices cover the ends of the curves that should meet there, and answers 7 when one
  /// had to grow, else 0.  A tolerance never shrinks; below `minimum` nothing counts as a gap.
  enum_QvStatus UpdateTolerance(double minimum);

  // ---- The shell -----------------------------------------------------------------------------

  /// The neighbours that lie in `shell`, with their faces if `faces` is given.  `faceOfCoEdge` is
  /// the shell's map (BuildCoEdgeFaceMap); without it the shell is searched.
  enum_QvStatus FindNeighInShell(const QvShell& shell, const QvMapPtrToPtr* faceOfCoEdge,
                                 bool firstOnly, QvSArray<QvPtr<QvCoEdge>>& neighbours,
                                 QvTArray<QvFace*>* faces = nullptr) const;

  /// The neighbour in `shell` if there is just one.  `hasSeveral` tells of more, as where a solid
  /// touches itself: then nothing tells which of them belong together.
  const QvCoEdge* FindOnlyNeighInShell(const QvShell& shell, const QvMapPtrToPtr* faceOfCoEdge,
                                       bool& hasSeveral) const;
  /// What a neighbour in the same shell tells about their two faces, given the senses of coedges
  /// and loops: whether their surfaces have the same sense in the shell, or opposite ones.  Both
  /// need their loops.
  bool MustFacesHaveSameSense(const QvCoEdge& neighbour) const;
  /// Compares the coedge with its neighbour, its vertices and its curves.  `flags` are those of
  /// QvCheckConsistency.h; with kRepair among them
  ///   a coedge that runs the wrong way along an edge that is closed within its tolerance is turned
  ///   round, and the edge's two vertices become one;
  ///   a curve that misses the vertices is dropped, where the other one reaches them.
  /// Answers 0, also after a repair.  1: a vertex is missing.  2: it runs the wrong way, or a sense
  /// is unknown.  3: it has no curves, but others stand in its loop.  6: a curve misses the
  /// vertices. 200: no edge.  -1: no loop, no neighbour, or no curves between two vertices.
  enum_QvStatus CheckConsistency(const QvTopoContext& context, const QvShell* shell,
                                 const QvMapPtrToPtr* faceOfCoEdge, unsigned char flags,
                                 QvSArray<QvCheckConsistencyOutputData>* reports = nullptr);

  /// `out` is a new coedge, which the caller owns, with an edge of its own and without neighbours
  /// or a loop.  See QvEdge.
  enum_QvStatus Copy(SCopyBrepDataMap& map, QvCoEdge*& out) const;

  // See QvTopoItem.
  enum_QvStatus FindOwningElement(unsigned int kind, const QvTopoItem& item,
                                  QvTopoItem*& owner) const;

 private:
  friend class QvLoop;  // tells the coedge where it stands

  // What the coedges of a ring have in common, so that no walk is needed to tell two rings apart.
  struct Ring;
  void JoinRing(QvCoEdge& other);
  void LeaveRing();

  QvLoop* m_loop = nullptr;
  unsigned int m_placeInLoop = 0;  // it may have moved since
  QvSense m_sense = QvSense::kUnknown;
  QvSense m_senseUV = QvSense::kUnknown;
  QvCoEdge* m_next = nullptr;
  QvCoEdge* m_previous = nullptr;
  Ring* m_ring = nullptr;
  QvPtr<QvgBSplineCurve> m_curveUV;
  QvPtr<QvEdge> m_edge;
};
