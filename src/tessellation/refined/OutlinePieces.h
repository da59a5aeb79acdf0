#pragma once

#include <set>
#include <unordered_map>

#include "tessellation/data/QvTessellatedPoint.h"
#include "tessellation/delaunay/DlMeshState.h"
#include "tessellation/refined/QvMemoryContext.h"

class FaceRefinement;
class QvSolidFaceTessData;
class QvgCurve;
class QvgSurface;

/// The stripes of a face's outline, each once: loops share them.
std::set<QvStripe*> stStripesOf(const QvSolidFaceTessData& record);

/// The outlines of a body's faces while their meshes are refined, piece by piece: from one point of
/// an edge to the next.  Where one face needs a further point, all that have the piece get the same
/// one.
///
///     OutlinePieces pieces(pool, context);
///     pieces.AddEdge(curve, points);              // all edges, then
///     pieces.AddFace(refinement);                 // all faces; again for one that starts anew
///     pieces.Split(refinement, piece, /*distance=*/0.0);
///     pieces.CompleteStripes(surface, tolerance, record);   // they get the new points too
///
/// Points are one where their indexes in the pool are the same.
class OutlinePieces {
 public:
  OutlinePieces(QvPoolOfPoints& pool, QvMemoryContext& context)
      : m_pool(pool), m_context(context) {}

  /// The points know their parameters on the curve, which outlives this object.
  void AddEdge(const QvgCurve& curve, const QvTStructArray<QvTessellatedPoint>& points);
  /// The face at once gets what others have added to its pieces.
  void AddFace(FaceRefinement& face);

  /// Gives a piece of a face's outline a further point.  It lies on the edge's curve, `distance`
  /// away from the piece's origin, or in the middle for 0.  False when it would not lie well
  /// between the ends.
  bool Split(const FaceRefinement& face, DlOrientedSubseg subseg, double distance);
  /// The same with a point that some face has already, all as indexes in the pool.
  void Insert(int from, int to, int point);

  /// Puts the new points into the stripes of a face.
  void CompleteStripes(const QvgSurface& surface, double tolerance,
                       QvSolidFaceTessData& record) const;

 private:
  struct Use : QvMemoryContextManaged {
    FaceRefinement* face = nullptr;
    DlOrientedSubseg subseg;
    Use* next = nullptr;
  };
  struct Piece : QvMemoryContextManaged {
    const QvgCurve* curve = nullptr;  // null where the faces alone tell how the outline runs
    double from = 0.0, to = 0.0;      // parameters at the ends, that with the lower index first
    int middle = -1;                  // the point that has split it, in the pool
    Use* uses = nullptr;
  };

  static unsigned long long KeyOf(int a, int b);
  Piece& PieceBetween(int a, int b);
  const Piece* FindPiece(int a, int b) const;
  void AddUse(FaceRefinement& face, DlOrientedSubseg subseg);
  void Halve(Piece& piece, int a, int b, int middle, double parameter);
  void Tell(FaceRefinement& face, DlOrientedSubseg subseg, int middle);
  void CompleteStripe(const QvgSurface& surface, double tolerance, QvStripe& stripe) const;

  QvPoolOfPoints& m_pool;
  QvMemoryContext& m_context;
  std::unordered_map<unsigned long long, Piece*> m_pieces;  // by both ends
};
