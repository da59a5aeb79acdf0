#include "plugin/QvE3Node.h"

#include <string>

#include "host/interface/e3_NODE.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "prc/model/QvStep.h"

// Lent: the entity keeps the record.  Null for none.
static QvE3Node* stFind(const QvPRCAllBase& entity) {
  return static_cast<QvE3Node*>(entity.FindAdditionalData(QvE3Node::kIdentifier).Value());
}

void gWriteNodeRef(e3_NODE* node, QvPRCAllBase& entity) {
  if (!stFind(entity)) entity.AddAdditionalData(new QvE3Node);
  stFind(entity)->nodes.push_back(node);
}

e3_NODE* gReadNodeRef(const QvPRCAllBase& entity) {
  const QvE3Node* record = stFind(entity);
  return record && record->nodes.size() == 1 ? record->nodes.front() : nullptr;
}

static bool stIsCalled(e3_NODE& node, const QvString& name) {
  std::wstring buffer(name.GetLength() + 1, L'\0');
  return node.GetName(buffer.data(), static_cast<int>(buffer.size())) == name.GetLength() &&
         name == buffer.c_str();
}

e3_NODE* gReadNodeRefWithID(const QvStep& entity, QvNuvoCascadedAttributes& attributes) {
  const QvE3Node* record = stFind(entity);
  if (!record || !attributes.ComputeUniqueNameID(entity)) return nullptr;
  for (e3_NODE* node : record->nodes) {
    if (stIsCalled(*node, attributes.UniqueName())) return node;
  }
  return nullptr;
}
