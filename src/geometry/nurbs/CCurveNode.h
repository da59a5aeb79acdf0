#pragma once

#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"

enum ECurvePosition { kCurveNodeLeft, kCurveNodeRight };

/// A place at which QvApproximateCurve joins two cubics.  The nodes of an approximation are a list,
/// from the start of the interval to its end.  It belongs to who was given its first node:
///
///     for (CCurveNode* node = nodes; node; node = node->GetRight()) Draw(node->GetDer(0));
///     CCurveNode::DeleteNodeList(nodes);
class CCurveNode {
 public:
  CCurveNode() = default;
  /// `der` is what GetDer tells.
  CCurveNode(double t, const QvgVector3d (&der)[3], unsigned int index)
      : m_t(t), m_der{der[0], der[1], der[2]}, m_index(index) {}
  CCurveNode(const CCurveNode&) = delete;
  CCurveNode& operator=(const CCurveNode&) = delete;

  /// The node and all to its right; null for none.
  static void DeleteNodeList(CCurveNode* node);

  double GetParam() const { return m_t; }
  /// The point for 0, the first and second derivative for 1 and 2.
  const QvgVector3d& GetDer(int i) const { return m_der[i]; }

  CCurveNode* GetLeft() const { return m_left; }
  CCurveNode* GetRight() const { return m_right; }
  CCurveNode* GetStart();
  CCurveNode* GetLast();
  /// How many there are from this one to the last, for kCurveNodeRight; else 0.
  unsigned int GetNextSize(ECurvePosition position) const;

  /// Where halving an interval would come to this node: 1 in its middle, 2 and 3 in the middles of
  /// both halves, then 4 to 7.  0 at both ends.
  unsigned int GetIndice() const { return m_index; }

  /// Makes `node` the next one on that side.
  enum_QvStatus Insert(CCurveNode* node, ECurvePosition position);

 private:
  double m_t = 0.0;
  QvgVector3d m_der[3];
  unsigned int m_index = 0;
  CCurveNode* m_left = nullptr;
  CCurveNode* m_right = nullptr;
};

/// The index of a node that comes between two others.
unsigned int QvIndexBetween(unsigned int left, unsigned int right);
