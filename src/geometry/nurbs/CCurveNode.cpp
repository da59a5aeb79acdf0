#include "geometry/nurbs/CCurveNode.h"

#include <cmath>

// The two ends of the whole range are 0.  Of two other neighbours the one that came later is the
// parent: halving goes on to its left or to its right.
unsigned int QvIndexBetween(unsigned int left, unsigned int right) {
  if (left == 0 && right == 0) return 1;
  const auto depth = [](unsigned int index) {
    index &= (1u << 19) - 1;
    return index == 0 ? 1 : 1 + std::ilogb(index);
  };
  if (depth(left) == depth(right)) return left > right ? 3 : 2;
  return depth(right) > depth(left) ? 2 * right : 2 * left + 1;
}

void CCurveNode::DeleteNodeList(CCurveNode* node) {
  while (node) {
    CCurveNode* const next = node->m_right;
    delete node;
    node = next;
  }
}

CCurveNode* CCurveNode::GetStart() {
  CCurveNode* node = this;
  while (node->m_left) node = node->m_left;
  return node;
}

CCurveNode* CCurveNode::GetLast() {
  CCurveNode* node = this;
  while (node->m_right) node = node->m_right;
  return node;
}

unsigned int CCurveNode::GetNextSize(ECurvePosition position) const {
  unsigned int count = 0;
  if (position != kCurveNodeRight) return count;
  for (const CCurveNode* node = this; node; node = node->m_right) ++count;
  return count;
}

enum_QvStatus CCurveNode::Insert(CCurveNode* node, ECurvePosition position) {
  if (position != kCurveNodeLeft && position != kCurveNodeRight) return kStatusSevere;
  CCurveNode* const left = position == kCurveNodeLeft ? m_left : this;
  CCurveNode* const right = position == kCurveNodeLeft ? this : m_right;
  node->m_left = left;
  node->m_right = right;
  if (left) left->m_right = node;
  if (right) right->m_left = node;
  return kStatusOk;
}
