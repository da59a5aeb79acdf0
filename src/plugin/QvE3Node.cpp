#include "plugin/QvE3Node.h"

#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/SceneNodes.h"
#include "prc/model/QvStep.h"

e3_NODE* QvE3Node::Find(const QvString& name) {
  for (; m_named < m_nodes.size(); ++m_named) {
    m_nodesByName.emplace(NameOf(*m_nodes[m_named]), m_nodes[m_named]);
  }
  const auto found = m_nodesByName.find(name.IsEmpty() ? L"" : name.val());
  return found == m_nodesByName.end() ? nullptr : found->second;
}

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

e3_NODE* gReadNodeRefWithID(const QvStep& entity, QvNuvoCascadedAttributes& attributes) {
  QvE3Node* record = stFind(entity);
  if (!record || !attributes.ComputeUniqueNameID(entity)) return nullptr;
  return record->Find(attributes.UniqueName());
}

bool gPMINodeTreated(const QvPRCAllBase& entity) {
  const QvE3Node* record = stFind(entity);
  return record && record->IsTreated();
}

void gResetPMINodeTreated(const QvPRCAllBase& entity) {
  if (QvE3Node* record = stFind(entity)) record->ResetTreated();
}
