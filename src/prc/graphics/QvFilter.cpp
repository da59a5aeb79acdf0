/*
 * Gathers the layers that a filter hides, compares filters whatever the order of their lists, and
 * reads them from records. A record supplies the active flag, the layers and the entities, in that
 * order; colours and types take part in comparisons but are not read.
 */
#include "prc/graphics/QvFilter.h"

#include <set>

#include "prc/model/QvStepEntityReference.h"
#include "prc/reading/QvDeserialization.h"

void QvFilter::HideLayers(std::bitset<0x10000>& hidden) const {
  std::bitset<0x10000> listed;
  for (const unsigned short layer : m_layers.Layers()) listed.set(layer);
  // An inclusive list of layer 3 hides the other 65535 layers, and an exclusive one hides layer 3
  // alone. An empty inclusive list hides them all. What was hidden before stays hidden.
  hidden |= m_layers.IsInclusive() ? ~listed : listed;
}

template <class Value>
static std::set<Value> stValues(const QvTArray<Value>& list) {
  return {list.begin(), list.end()};
}

static std::set<const QvStep*> stValues(const QvSArray<QvPtr<QvStepEntityReference>>& list) {
  std::set<const QvStep*> entities;
  for (const QvPtr<QvStepEntityReference>& reference : list) {
    // The entity counts, not the reference object, because a copied filter has reference objects
    // of its own. An empty reference counts as null.
    entities.insert(reference ? reference->Reference().Value() : nullptr);
  }
  return entities;
}

// Each value must stand in both lists: 3, 3 and 3, 7 are as long as each other, and differ.
template <class List>
static bool stSameLists(const QvFilterItem& a, const List& listOfA, const QvFilterItem& b,
                        const List& listOfB) {
  return a.IsInclusive() == b.IsInclusive() && listOfA.GetSize() == listOfB.GetSize() &&
         stValues(listOfA) == stValues(listOfB);
}

bool QvFilter::operator==(const QvFilter& other) const {
  if (&other == this) return true;
  return QvPRCBase::operator==(other) &&
         stSameLists(m_colors, m_colors.Colors(), other.m_colors, other.m_colors.Colors()) &&
         stSameLists(m_layers, m_layers.Layers(), other.m_layers, other.m_layers.Layers()) &&
         stSameLists(m_types, m_types.Types(), other.m_types, other.m_types.Types()) &&
         stSameLists(m_entities, m_entities.EntityReferences(), other.m_entities,
                     other.m_entities.EntityReferences());
}

int QvFilter::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader) || !reader->Read(m_isActive)) return 0;
  if (!m_layers.Deserialize2(reader) || !m_entities.Deserialize2(reader)) return 0;
  return reader->EndRecord(kPrcFilter, QvDeserialization::kUserDataTolerated);
}
