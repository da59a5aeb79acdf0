/*
 * Keeps the list of an entity's nodes as additional data on the entity itself: the first write
 * makes the record, later ones add to it, and without a record readers get an empty list or null.
 */
#include "plugin/QvE3Node.h"

#include "host/interface/e3_NODE.h"
#include "prc/model/QvPRCAllBase.h"

// Lent: the entity keeps the record.  Null for none.
static QvE3Node* stFind(const QvPRCAllBase& entity) {
  return static_cast<QvE3Node*>(entity.FindAdditionalData(QvE3Node::kIdentifier).Value());
}

void gWriteNodeRef(e3_NODE* node, QvPRCAllBase& entity) {
  QvE3Node* record = stFind(entity);
  if (!record) entity.AddAdditionalData(record = new QvE3Node);
  record->AddNode(node);
}

const std::vector<e3_NODE*>& gReadNodeRefs(const QvPRCAllBase& entity) {
  // Static, so that a reference to it stays valid after the return.
  static const std::vector<e3_NODE*> kNone;
  const QvE3Node* record = stFind(entity);
  return record ? record->Nodes() : kNone;
}

e3_NODE* gReadNodeRef(const QvPRCAllBase& entity) {
  const std::vector<e3_NODE*>& nodes = gReadNodeRefs(entity);
  return nodes.size() == 1 ? nodes[0] : nullptr;
}
