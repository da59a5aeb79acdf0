#pragma once

#include "brep/QvBody.h"
#include "brep/QvConnex.h"
#include "geometry/core/QvgBoundingBox.h"

/// The exact body of a solid or a sheet.
///
///     for (const QvPtr<QvConnex>& connex : body->Connexes())
///       for (const QvPtr<QvShell>& shell : connex->Shells())
///         for (const QvPtr<QvFace>& face : shell->Faces()) ...
///
/// Faces have numbers from 0 on, in this very order; a face that two shells list has two.
class QvBrepData : public QvKind<QvBrepData, QvBody, kTypeBrepData, kPrcBrepData> {
 public:
  /// `out` is a new body without connexes, which the caller owns.  See InitialiseTopoContext.
  static enum_QvStatus Create(QvTopoContext* context, unsigned char behaviour, QvBrepData*& out);
  /// The same with one open shell that holds the face.  A new context takes the face's tolerance.
  static enum_QvStatus CreateFromFace(const QvPtr<QvFace>& face, QvSense orientation,
                                      QvTopoContext* context, unsigned char behaviour,
                                      QvBrepData*& out);

  const QvSArray<QvPtr<QvConnex>>& Connexes() const { return m_connexes; }
  unsigned int NbConnexes() const { return m_connexes.GetSize(); }
  bool IsConnex() const { return m_connexes.GetSize() == 1; }
  void AddConnex(const QvPtr<QvConnex>& connex) { m_connexes.Add(connex); }
  /// -1 for an index outside the list.
  enum_QvStatus SetConnexAt(unsigned int index, const QvPtr<QvConnex>& connex);

  /// Drops all connexes: the body stays, without geometry.
  void ReleaseGeometry() { m_connexes = {}; }

  unsigned int FaceCount() const;
  /// The face of that number, with its sense in its shell and the shell, if asked for.  Null beyond
  /// the last one; the sense is unknown then.
  QvFace* GetFace(unsigned int index, QvSense* sense = nullptr, QvShell** shell = nullptr) const;
  void GetFaces(QvSArray<QvPtr<QvFace>>& faces, QvTArray<QvSense>* senses = nullptr) const;
  // See QvTopoContext.
  void GetVertices(QvSArray<QvPtr<QvVertex>>& out, QvTopoContext::Paths* paths = nullptr) const;
  void GetEdges(QvSArray<QvPtr<QvEdge>>& out, QvTopoContext::Paths* paths = nullptr) const;
  void GetCoEdges(QvSArray<QvPtr<QvCoEdge>>& out, QvTopoContext::Paths* paths = nullptr) const;

  /// Whether the first shell of the first connex is closed.
  bool IsSolid() const;
  /// Whether no edge joins more than two coedges, and no vertex two connexes.  `items`, if given,
  /// receives the coedges and vertices that do.
  bool IsManifold(QvSArray<QvCstPtr<QvTopoItem>>* items = nullptr) const;
  /// See QvFace and QvTopoContext::CanHaveAnalyticElement.
  bool HasAnalyticElements() const;

  // See QvShell.  The first two answer for all shells, and before that make all uses of an edge
  // neighbours that name none; the third is 7 when a vertex had to grow.  The first one also gives
  // edges that meet a common vertex, where each has its own beside the others.
  enum_QvStatus CalculateAllVertices();
  enum_QvStatus CalculateFacesOrientations();
  enum_QvStatus UpdateTolerance();

  /// `out` is a new body, which the caller owns, in a context of its own.  It shares the surfaces
  /// with this one, and nothing else.
  enum_QvStatus Copy(QvBrepData*& out) const;

  /// The stored box, in single precision; empty without one.
  QvgBoundingBox StoredBoundingBox() const;
  /// The box of the edges, and of what the surfaces bulge out between them; with `edgesSuffice`
  /// that is left out.  Parts without an end don't count; the box may stay empty.
  void CalculateBoundingBox(QvgBoundingBox& box, bool edgesSuffice) const;
  /// The stored box, or else the calculated one, which is then stored.
  void GetOrCalculateBoundingBox(QvgBoundingBox& box, bool edgesSuffice);
  /// The box of that kind.  One from outside or from the file serves for a calculated one as well;
  /// without it, -1 is answered for the first, and 100 for the second.
  enum_QvStatus GetBoundingBox(BoxKind wanted, QvgBoundingBox& box);
  /// -1, with nothing changed, for an empty box or where a box is stored: only a given one replaces
  /// a calculated one.
  enum_QvStatus SetBoundingBox(BoxKind kind, const QvgBoundingBox& box);

  /// Exchanges all but the items that show the bodies.
  void SwapBrepData(QvBrepData& other);

  // See QvBody.
  unsigned int GetSerializationCompressType2() const override { return kPrcBrepDataCompressed; }

 private:
  QvSArray<QvPtr<QvConnex>> m_connexes;
  float m_box[6] = {};  // min, then max
};
