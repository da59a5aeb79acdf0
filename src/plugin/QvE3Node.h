#pragma once

#include <vector>

#include "geometry/core/QvgAdditionalData.h"

class QvNuvoCascadedAttributes;
class QvPRCAllBase;
class QvStep;
class e3_NODE;

/// The nodes that show an entity: one for each place where it stands.  The entity carries them.
class QvE3Node : public QvgAdditionalData {
 public:
  static constexpr unsigned int kIdentifier = 10403;

  QvE3Node() : QvgAdditionalData(kIdentifier, /*copied=*/false, /*serialized=*/false) {}
  QvE3Node* Clone() const override { return new QvE3Node(*this); }

  std::vector<e3_NODE*> nodes;  // the scene's
};

void gWriteNodeRef(e3_NODE* node, QvPRCAllBase& entity);

/// The node of an entity that shows in one place; null for any other.
e3_NODE* gReadNodeRef(const QvPRCAllBase& entity);

/// The node that has the name which the attributes give the entity; null for none.
e3_NODE* gReadNodeRefWithID(const QvStep& entity, QvNuvoCascadedAttributes& attributes);
