#pragma once

#include <vector>

#include "brep/QvBrepData.h"
#include "prc/compact/QvXKPacking.h"

/// A body in compact records, ready to be written in the order in which QvXKBrepDataReader takes
/// them.  The body stays as it is, and has to outlive its records.
///
///     QvXKPackedBody packed(/*tolerance=*/0.001);
///     if (!packed.Pack(body)) return 0;
///     for (const QvXKPackedBody::Connex& connex : packed.Connexes()) ...
///
/// Each face has a record that tells its kind (GetType), and is written as that kind asks.  Each
/// edge has a record too, which stands where its creator is; other coedges name its number:
///
///     const QvXKEdge& edge = *packed.XKGetTarget(coedge->Edge());
///     if (edge.Creator() != coedge) WriteNumber(edge.Index());
class QvXKPackedBody : public QvXKPacking {
 public:
  struct Face {
    const QvFace* face = nullptr;
    const QvXKFace* record = nullptr;
    /// The normal of the surface, as the reader will make it, points out of the shell.
    bool isSame = false;
    /// For each loop, whether it has the face on its left on that surface.
    std::vector<bool> areLoopsSame;
  };
  /// The faces are in the model's order.  Those with IsIsoFace are written before the others.
  using Shell = std::vector<Face>;
  using Connex = std::vector<Shell>;

  using QvXKPacking::QvXKPacking;

  /// Makes the records.  1, or 0 when an edge lacks a curve or a vertex, a sense is unknown, a
  /// number is none, or a face is listed twice; nothing is packed then.  Only once.
  int Pack(const QvBrepData& body);

  const std::vector<Connex>& Connexes() const { return m_connexes; }
  /// Edges of iso faces have the numbers from 0, the others those from here.
  unsigned int NbIsoEdges() const { return m_nbIsoEdges; }

 private:
  struct Work;

  bool PackFaces(const std::vector<Work>& works);
  bool PackIso(const Work& work);
  bool PackOther(const Work& work);
  std::vector<const QvCoEdge*> AddEdges(const QvFace& face);

  std::vector<Connex> m_connexes;
  unsigned int m_nbIsoEdges = 0;
  int m_nextEdge = 0;
};
