#pragma once

#include "brep/QvCoEdge.h"

class QvFace;

/// A closed boundary of a face: its coedges in the order in which the loop runs through them.
/// The tip of a cone may be a loop with a single edge that has no curve.
class QvLoop : public QvKind<QvLoop, QvTopoItem, kTypeLoop, kPrcLoop> {
 public:
  explicit QvLoop(QvSense orientation = QvSense::kUnknown);
  ~QvLoop() override;  // coedges that live on have no loop then

  /// kSame: in the parameter plane the face lies to the left of the loop, so that an outer loop
  /// runs anticlockwise and a hole clockwise.
  QvSense OrientationWithSurface() const { return m_sense; }
  void SetOrientationWithSurface(QvSense sense) { m_sense = sense; }

  /// The surface of the face that the loop was given to last; null before.
  const QvgSurface* Surface() const;
  void SetSurface(const QvgSurface* surface);
  void SetOwningFace(const QvFace* face);

  const QvSArray<QvPtr<QvCoEdge>>& CoEdges() const { return m_coEdges; }
  // These make the loop the coedge's owner.  200 without a coedge, -1 for an index too large.
  enum_QvStatus AddCoEdge(const QvPtr<QvCoEdge>& coEdge);
  enum_QvStatus SetCoEdgeAt(unsigned int index, const QvPtr<QvCoEdge>& coEdge);
  enum_QvStatus InsertCoEdgeAt(unsigned int index, const QvPtr<QvCoEdge>& coEdge);
  enum_QvStatus RemoveCoEdgeAt(unsigned int index);
  /// False, with `index` untouched, when the coedge is not in the loop.
  bool GetCoEdgeIndex(const QvCoEdge* coEdge, unsigned int& index) const;

  /// Finds out which way the loop runs along those of its edges and UV curves of which that is not
  /// known: from the other curve of the coedge, or else from where the loop comes and goes on.
  void CalculateCoEdgesOrientations();

  bool HasAllUVCurve() const;
  /// One coedge without any curve, from a vertex to itself or to one at the same place: a tip or a
  /// pole.
  bool IsSingleVertexLoop() const;
  /// Whether the UV curves lead back to where they began.  Give a period where the surface is
  /// closed in that direction: the chain may then cross the seam, but a loop that winds once round
  /// the surface stays open.  The last three, if given, tell in which direction an open chain has
  /// its gap, and the two ends there.  -1 without coedges, 200 without a UV curve.
  enum_QvStatus IsClosedInUV(bool& closed, const double* periodU, const double* periodV,
                             bool* openInU = nullptr, QvgVector2d* gapStart = nullptr,
                             QvgVector2d* gapEnd = nullptr) const;

  /// Whether the importer made the loop, and whether its edges are to be drawn.
  virtual bool IsComputed() const { return false; }
  virtual bool IsVisible() const { return true; }

  /// `out` is a new loop without a face, which the caller owns.  Each coedge has an edge of its
  /// own, also where two share one here; the vertices stay shared.
  enum_QvStatus Copy(SCopyBrepDataMap& map, QvLoop*& out) const;

  // See QvTopoItem.
  enum_QvStatus FindOwningElement(unsigned int kind, const QvTopoItem& item, QvTopoItem*& owner,
                                  QvTArray<unsigned int>* path = nullptr) const;

 private:
  void Place(unsigned int first);

  QvSArray<QvPtr<QvCoEdge>> m_coEdges;
  QvCstPtr<QvgSurface> m_surface;
  QvSense m_sense;
};
