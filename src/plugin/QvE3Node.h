#pragma once

#include "geometry/core/QvgAdditionalData.h"

class QvPRCAllBase;
class e3_NODE;

/// The node that shows an entity.  The entity carries it.
class QvE3Node : public QvgAdditionalData {
 public:
  static constexpr unsigned int kIdentifier = 10403;

  QvE3Node() : QvgAdditionalData(kIdentifier, /*copied=*/false, /*serialized=*/false) {}
  QvE3Node* Clone() const override { return new QvE3Node(*this); }

  void AddNode(e3_NODE* node) { m_node = m_count++ == 0 ? node : nullptr; }
  /// Null unless there is exactly one.
  e3_NODE* Node() const { return m_node; }

 private:
  e3_NODE* m_node = nullptr;  // the scene's
  unsigned int m_count = 0;
};

void gWriteNodeRef(e3_NODE* node, QvPRCAllBase& entity);

/// The node of an entity that shows in one place; null for any other.
e3_NODE* gReadNodeRef(const QvPRCAllBase& entity);
/// Also true for the node itself.
bool gIsBelow(e3_NODE& node, const e3_NODE& top);
