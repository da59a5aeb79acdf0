#include "plugin/QvE3Node.h"

#include "host/interface/e3_NODE.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "prc/model/QvStep.h"

static std::wstring stNameOf(e3_NODE& node) {
  wchar_t nothing;
  std::wstring name(node.GetName(&nothing, 1), L'\0');
  node.GetName(name.data(), static_cast<int>(name.size()) + 1);
  return name;
}

e3_NODE* QvE3Node::Find(const QvString& name) {
  for (; m_named < m_nodes.size(); ++m_named) {
    m_nodesByName.emplace(stNameOf(*m_nodes[m_named]), m_nodes[m_named]);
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
