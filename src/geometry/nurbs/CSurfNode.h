#pragma once

#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"
#include "geometry/core/QvgDomain.h"

enum EPosition { kSurfNodeHight, kSurfNodeLow, kSurfNodeLeft, kSurfNodeRight };

/// A place at which QvApproximateSurface joins four patches.  The nodes are a grid: u grows to the
/// right, v upwards.  It belongs to who was given its first node, at the lower left:
///
///     for (CSurfNode* row = nodes; row; row = row->GetHight()) {
///       for (CSurfNode* node = row; node; node = node->GetRight()) Draw(node->GetDer(0));
///     }
///     nodes->DeleteNodeList();
class CSurfNode {
 public:
  CSurfNode() = default;
  /// `der` is what GetDer tells.
  CSurfNode(const QvgVector2d& uv, const QvgVector3d (&der)[9], unsigned int uIndex,
            unsigned int vIndex);

  /// The whole grid, this node too.
  void DeleteNodeList();

  const QvgVector2d& GetUV() const { return m_uv; }
  /// The point for 0, and derivatives up to the second in both directions, in the order of
  /// QvgDerivatives.h.
  const QvgVector3d& GetDer(int i) const { return m_der[i]; }

  CSurfNode* GetHight() const { return m_links[kSurfNodeHight]; }
  CSurfNode* GetLow() const { return m_links[kSurfNodeLow]; }
  CSurfNode* GetLeft() const { return m_links[kSurfNodeLeft]; }
  CSurfNode* GetRight() const { return m_links[kSurfNodeRight]; }
  CSurfNode* GetStart();
  CSurfNode* GetLast();
  /// How many there are from this one to the end of its line.
  unsigned int GetNextSize(EPosition position) const;
  /// What the patch above this node and to its right covers; -1 where there is none.
  enum_QvStatus GetDomain(QvgDomain& domain) const;

  /// The lines of the grid are numbered as CCurveNode numbers its nodes.
  unsigned int GetUIndice() const { return m_uIndex; }
  unsigned int GetVIndice() const { return m_vIndex; }
  /// The node at which the way from here to `node` was halved, to the right or upwards; null for
  /// none.
  CSurfNode* GetMidNode(const CSurfNode& node, EPosition position) const;

  /// Makes `node` the next one on that side.
  enum_QvStatus Insert(CSurfNode* node, EPosition position);

 private:
  CSurfNode(const CSurfNode&) = delete;
  CSurfNode& operator=(const CSurfNode&) = delete;

  QvgVector2d m_uv;
  QvgVector3d m_der[9];
  unsigned int m_uIndex = 0;
  unsigned int m_vIndex = 0;
  CSurfNode* m_links[4] = {};  // by EPosition
};
