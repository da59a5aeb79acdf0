#pragma once

#include "brep/QvLoop.h"
#include "geometry/core/QvgDomain.h"

/// A piece of a surface, cut out by loops.  Without loops it is the whole domain of the face.
class QvFace : public QvKind<QvFace, QvTopoItem, kTypeFace, kPrcFace> {
 public:
  QvFace();
  QvFace(const QvgSurface* surface, int outerLoopIndex, const QvgDomain& domain, double tolerance);
  ~QvFace() override;

  /// The surface, or null.  The loops learn of a new one.
  const QvgSurface* Surface() const;
  void SetSurface(const QvgSurface* surface);

  const QvSArray<QvPtr<QvLoop>>& Loops() const { return m_loops; }
  void AddLoop(const QvPtr<QvLoop>& loop);
  /// A strong assertion for an index outside the list.
  void SetLoopAt(unsigned int index, const QvPtr<QvLoop>& loop);
  /// The place of the outer loop in the list; -1 when it is not known.
  int OuterLoopIndex() const { return m_outerLoopIndex; }
  void SetOuterLoopIndex(int index) { m_outerLoopIndex = index; }

  /// 0 when the file gives none.
  double GetTolerance() const { return m_tolerance; }
  void SetTolerance(double tolerance) { m_tolerance = tolerance; }

  /// The parameters that the face may use: those of its surface, unless a domain was stored.
  QvgDomain GetUVDomain() const;
  /// The stored domain; empty while it stands for that of the surface.
  const QvgDomain& GetInternalUVDomain() const { return m_domain; }
  bool SameUVDomainAsSurface() const;
  void SetUVDomain(const QvgDomain& domain) { m_domain = domain; }
  /// What a face shows that has a surface and no outline of its own: the stored domain, as far as
  /// the surface reaches.  In a direction where that makes no sense, all of the surface.
  QvgDomain DomainWithoutOutline() const;

  /// The part of the domain that the loops enclose, widened by a margin unless it must be `exact`.
  /// Where the edges have no UV curves, only parameters that measure lengths can be cut down.  -1
  /// when none can be, 4 when a loop round the surface does not tell on which side the face lies.
  enum_QvStatus ComputeShrinkGeometryUVDomain(const QvTopoContext& context, bool exact,
                                              QvgDomain& out) const;
  /// Stores that part as the face's own domain.  After a failure the face keeps the old one.
  enum_QvStatus ShrinkGeometry(const QvTopoContext& context, bool exact);

  /// Replaces `out` by the coedges of all loops, loop by loop.
  void GetCoEdges(QvSArray<QvPtr<QvCoEdge>>& out) const;
  /// Whether any coedge, or every one, has a UV curve or a curve in space.
  bool HaveUVCurves() const;
  bool HasAllUVTrimBoundary() const;
  bool Have3DCurves() const;
  bool HasAll3DTrimBoundary() const;

  // Copies of the boundary's curves, in the order of GetCoEdges: `counts` has the number of coedges
  // of each loop, and each flag tells whether the loop runs along the curve.  -1, with everything
  // empty, when a curve is missing or its sense is unknown.
  enum_QvStatus GetUVTrimBoundary(QvTArray<unsigned int>& counts, QvSArray<QvPtr<QvgCurve>>& curves,
                                  QvTArray<bool>& senses) const;
  enum_QvStatus Get3DTrimBoundary(QvTArray<unsigned int>& counts, QvSArray<QvPtr<QvgCurve>>& curves,
                                  QvTArray<bool>& senses) const;
  /// Both, those in space cut to their edges.  A missing curve leaves a null in its place.
  enum_QvStatus GetAllTrimBoundary(QvTArray<unsigned int>& counts,
                                   QvSArray<QvPtr<QvgCurve>>& curves3d,
                                   QvSArray<QvPtr<QvgCurve>>& curvesUV, QvTArray<bool>& senses3d,
                                   QvTArray<bool>& sensesUV) const;

  /// Whether the surface or an edge is of a kind with a formula of its own: not all are planes and
  /// B-splines.
  bool HasAnalyticElements() const;

  /// `out` is a new face, which the caller owns and which shares nothing with this one.  It stores
  /// the domain that this one uses, and its edges have no neighbours in other faces.
  virtual enum_QvStatus Copy(QvFace*& out) const;

  // See QvTopoItem.
  enum_QvStatus FindOwningElement(unsigned int kind, const QvTopoItem& item, QvTopoItem*& owner,
                                  QvTArray<unsigned int>* path = nullptr) const;

 private:
  QvSArray<QvPtr<QvLoop>> m_loops;
  QvCstPtr<QvgSurface> m_surface;
  int m_outerLoopIndex = -1;
  QvgDomain m_domain;
  double m_tolerance = 0.0;
};
