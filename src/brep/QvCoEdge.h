#pragma once

#include "brep/QvEdge.h"

class QvFace;
class QvLoop;
class QvMapPtrToPtr;
class QvShell;
class QvgBSplineCurve;
class QvgSurface;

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

  /// The neighbours that lie in `shell`, with their faces if `faces` is given.  `faceOfCoEdge` is
  /// the shell's map (BuildCoEdgeFaceMap); without it the shell is searched.
  enum_QvStatus FindNeighInShell(const QvShell& shell, const QvMapPtrToPtr* faceOfCoEdge,
                                 bool firstOnly, QvSArray<QvPtr<QvCoEdge>>& neighbours,
                                 QvSArray<QvFace*>* faces = nullptr) const;

  // See QvTopoItem.
  enum_QvStatus FindOwningElement(unsigned int kind, const QvTopoItem& item,
                                  QvTopoItem*& owner) const;

 private:
  friend class QvLoop;  // tells the coedge where it stands

  // What the coedges of a ring have in common, so that no walk is needed to tell two rings apart.
  struct Ring;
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
