/*
 * Links surface nodes into a grid through one pointer per direction, and walks it. Insert joins
 * two nodes along a single direction, so whoever builds a grid inserts a node both beside its left
 * neighbour and above its lower one. The walks to the corners, across a cell and through deletion
 * rely on both links.
 */
#include "geometry/nurbs/CSurfNode.h"

#include <algorithm>

#include "geometry/nurbs/CCurveNode.h"

CSurfNode::CSurfNode(const QvgVector2d& uv, const QvgVector3d (&der)[9], unsigned int uIndex,
                     unsigned int vIndex)
    : m_uv(uv), m_uIndex(uIndex), m_vIndex(vIndex) {
  std::copy(der, der + 9, m_der);
}

void CSurfNode::DeleteNodeList() {
  for (CSurfNode* row = GetStart(); row;) {
    // The inner loop deletes the row's first node, so its upward link is read before.
    CSurfNode* const next = row->GetHight();
    for (CSurfNode* node = row; node;) {
      CSurfNode* const right = node->GetRight();
      delete node;
      node = right;
    }
    row = next;
  }
}

CSurfNode* CSurfNode::GetStart() {
  CSurfNode* node = this;
  while (node->GetLow()) node = node->GetLow();
  while (node->GetLeft()) node = node->GetLeft();
  return node;
}

CSurfNode* CSurfNode::GetLast() {
  CSurfNode* node = this;
  while (node->GetHight()) node = node->GetHight();
  while (node->GetRight()) node = node->GetRight();
  return node;
}

unsigned int CSurfNode::GetNextSize(EPosition position) const {
  unsigned int count = 0;
  for (const CSurfNode* node = this; node; node = node->m_links[position]) ++count;
  return count;
}

enum_QvStatus CSurfNode::GetDomain(QvgDomain& domain) const {
  // In the last column or the top row there is no opposite corner, and `domain` stays as it was.
  const CSurfNode* const corner = GetRight() ? GetRight()->GetHight() : nullptr;
  if (!corner) return kStatusSevere;
  domain = {m_uv, corner->m_uv};
  return kStatusOk;
}

CSurfNode* CSurfNode::GetMidNode(const CSurfNode& node, EPosition position) const {
  if (position != kSurfNodeRight && position != kSurfNodeHight) return nullptr;
  const auto index = [&](const CSurfNode& of) {
    return position == kSurfNodeRight ? of.m_uIndex : of.m_vIndex;
  };
  // Between indices 0 and 1 this gives 2, between 1 and 0 it gives 3.
  const unsigned int middle = QvIndexBetween(index(*this), index(node));
  CSurfNode* next = m_links[position];
  while (next && next != &node && index(*next) != middle) next = next->m_links[position];
  return next == &node ? nullptr : next;
}

enum_QvStatus CSurfNode::Insert(CSurfNode* node, EPosition position) {
  // Opposite directions in the order of EPosition; a change to that enum must be matched here.
  constexpr EPosition kBack[] = {kSurfNodeLow, kSurfNodeHight, kSurfNodeRight, kSurfNodeLeft};
  if (position < kSurfNodeHight || position > kSurfNodeRight) return kStatusSevere;
  const EPosition back = kBack[position];
  CSurfNode* const next = m_links[position];
  node->m_links[position] = next;
  node->m_links[back] = this;
  if (next) next->m_links[back] = node;
  m_links[position] = node;
  return kStatusOk;
}
