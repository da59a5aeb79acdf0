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

e3_NODE* gReadNodeRef(const QvPRCAllBase& entity) {
  const QvE3Node* record = stFind(entity);
  return record ? record->Node() : nullptr;
}

bool gIsBelow(e3_NODE& node, const e3_NODE& top) {
  e3_NODE* above = &node;
  while (above && above != &top) above = above->GetParent();
  return above != nullptr;
}
