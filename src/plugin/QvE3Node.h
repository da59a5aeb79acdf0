#pragma once

#include <vector>

#include "geometry/core/QvgAdditionalData.h"

class QvPRCAllBase;
class e3_NODE;

/// The nodes that show an entity.  The entity carries them.
class QvE3Node : public QvgAdditionalData {
 public:
  static constexpr unsigned int kIdentifier = 10403;

  QvE3Node() : QvgAdditionalData(kIdentifier, /*copied=*/false, /*serialized=*/false) {}
  QvE3Node* Clone() const override { return new QvE3Node(*this); }

  void AddNode(e3_NODE* node) { m_nodes.push_back(node); }
  const std::vector<e3_NODE*>& Nodes() const { return m_nodes; }

 private:
  std::vector<e3_NODE*> m_nodes;  // the scene's
};

void gWriteNodeRef(e3_NODE* node, QvPRCAllBase& entity);

/// All nodes of an entity, as they were made: those below one node stand side by side.
const std::vector<e3_NODE*>& gReadNodeRefs(const QvPRCAllBase& entity);
/// The node of an entity that shows in one place; null for any other.
e3_NODE* gReadNodeRef(const QvPRCAllBase& entity);
