#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "geometry/core/QvgAdditionalData.h"

class QvNuvoCascadedAttributes;
class QvPRCAllBase;
class QvStep;
class QvString;
class e3_NODE;

/// The nodes that show an entity: one for each place where it stands.  The entity carries them.
class QvE3Node : public QvgAdditionalData {
 public:
  static constexpr unsigned int kIdentifier = 10403;

  QvE3Node() : QvgAdditionalData(kIdentifier, /*copied=*/false, /*serialized=*/false) {}
  QvE3Node* Clone() const override { return new QvE3Node(*this); }

  void AddNode(e3_NODE* node) {
    m_nodes.push_back(node);
    m_isTreated = true;
  }
  /// Null unless there is exactly one.
  e3_NODE* Node() const { return m_nodes.size() == 1 ? m_nodes.front() : nullptr; }
  /// The first one of that name; null for none.
  e3_NODE* Find(const QvString& name);

  bool IsTreated() const { return m_isTreated; }
  void ResetTreated() { m_isTreated = false; }

 private:
  std::vector<e3_NODE*> m_nodes;  // the scene's
  std::unordered_map<std::wstring, e3_NODE*> m_nodesByName;
  std::size_t m_named = 0;  // how many nodes stand there by now
  bool m_isTreated = true;
};

void gWriteNodeRef(e3_NODE* node, QvPRCAllBase& entity);

/// The node of an entity that shows in one place; null for any other.
e3_NODE* gReadNodeRef(const QvPRCAllBase& entity);

/// The node that has the name which the attributes give the entity; null for none.
e3_NODE* gReadNodeRefWithID(const QvStep& entity, QvNuvoCascadedAttributes& attributes);

/// Whether the entity got a node since its mark was last taken away.
bool gPMINodeTreated(const QvPRCAllBase& entity);
void gResetPMINodeTreated(const QvPRCAllBase& entity);
