/*
 * Keeps an entity's attributes as additional data, and its links with fathers at both ends. The
 * son's m_links has the count and the number of each father, and the father's m_links lists the
 * son. Whichever dies first uses its own map to erase itself from the other's, so code that adds
 * or drops a link must change both maps together. Clearing goes further: it also asks each father,
 * through ForgetSon, to empty the links that name the son.
 */
#include "prc/model/QvPRCAllBase.h"

#include <map>
#include <new>

#include "markup/QvMarkupLinkedItem.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvTarget.h"
#include "prc/reading/QvDeserialization.h"

QvPRCAllBase::QvPRCAllBase(const QvPRCAllBase& other) : QvMemoryManageableObject(other) {}

QvPRCAllBase& QvPRCAllBase::operator=(const QvPRCAllBase& other) {
  if (&other == this) return *this;
  // The links that are cleared may be all that holds this entity.
  const QvPtrProtect protect(this);
  // Only links to this entity go. Those that it has to its own sons stay.
  RemoveCyclicReferences();
  QvMemoryManageableObject::operator=(other);
  return *this;
}

QvPRCAllBase::~QvPRCAllBase() {
  RemoveCyclicReferences();
  LeaveSons();
}

void QvPRCAllBase::LeaveSons() {
  if (!m_links) return;
  // A son in the list has m_links, since AddCyclicReferenceFather makes them on both sides and a
  // dying son takes itself off the list. A second call finds the list empty and does nothing.
  for (const auto& son : m_links->sons) son.first->m_links->fathers.erase(this);
  m_links->sons.clear();
}

const QvPtr<QvMarkupLinkedItem>* QvPRCAllBase::MarkupLinkedItems(unsigned int& count) const {
  // The zero count keeps loops over the items, as in ForgetSon, from touching the null pointer.
  count = 0;
  return nullptr;
}

const QvArrayOfModellerAttributes* QvPRCAllBase::GetModellerAttributes() const {
  const QvPtr<QvgAdditionalData> record =
      FindAdditionalData(QvArrayOfModellerAttributes::kIdentifier);
  return QvCast<QvArrayOfModellerAttributes>(record.Value());
}

QvArrayOfModellerAttributes* QvPRCAllBase::GetModellerAttributes() {
  return const_cast<QvArrayOfModellerAttributes*>(
      static_cast<const QvPRCAllBase*>(this)->QvPRCAllBase::GetModellerAttributes());
}

enum_QvStatus QvPRCAllBase::AddModellerAttribute(const QvModellerAttribute& attribute) {
  // The qualified call bypasses overrides, so the attribute goes into this entity's own record,
  // whatever a derived class answers.
  QvArrayOfModellerAttributes* attributes = QvPRCAllBase::GetModellerAttributes();
  if (!attributes) {
    attributes = new QvArrayOfModellerAttributes;
    AddAdditionalData(attributes);
  }
  attributes->ModellerAttributes().AddUnique(attribute);
  return kStatusOk;
}

enum_QvStatus QvPRCAllBase::RemoveModellerAttribute(const QvModellerAttribute& attribute) {
  QvArrayOfModellerAttributes* attributes = QvPRCAllBase::GetModellerAttributes();
  if (!attributes) return kStatusSevere;
  attributes->ModellerAttributes().Remove(attribute);
  // An empty record is dropped, so that HasModellerAttribute turns false with the last attribute.
  // Removing one that isn't there still returns kStatusOk.
  if (attributes->ModellerAttributes().GetSize() == 0) {
    RemoveAdditionalData(QvArrayOfModellerAttributes::kIdentifier);
  }
  return kStatusOk;
}

int QvPRCAllBase::Deserialize2(QvDeserialization* reader) {
  QvPtr<QvArrayOfModellerAttributes> attributes;
  // Read into a local first: on failure the entity keeps its additional data, and on success all
  // of the old data is replaced.
  if (!QvArrayOfModellerAttributes::DeserializeBlock(reader, attributes)) return 0;
  SetArrayOfAdditionalData(nullptr, /*keepOld=*/false);
  AddAdditionalData(attributes);
  return 1;
}

bool QvPRCAllBase::IsEligibleForCyclicReference() const {
  for (unsigned int type :
       {kTypeRepresentationItem, kTypeTopoItem, kTypeMarkup, kTypeMarkupLeader,
        kTypeReferenceOnTopoItem, kTypeProductOccurence, kTypePartDefinition}) {
    if (IsKindOf(type)) return true;
  }
  return false;
}

QvPRCAllBase::Links& QvPRCAllBase::MakeLinks() {
  if (!m_links) m_links = std::make_unique<Links>();
  return *m_links;
}

enum_QvStatus QvPRCAllBase::AddCyclicReferenceFather(QvPRCAllBase* father) {
  Links& links = MakeLinks();
  Links& linksOfFather = father->MakeLinks();
  // A new entry has 0 links until the father's side is recorded too, which is how the handler
  // below tells it from an older one.
  Father& entry = links.fathers[father];
  try {
    ++linksOfFather.sons[this];
  } catch (const std::bad_alloc&) {
    // Each must know of the other, or the one that lives longer would call what is gone.
    if (entry.links == 0) links.fathers.erase(father);
    throw;
  }
  // Only the first link gives a number. Links from a view, a markup and the view again leave the
  // view with number 0 and 2 links, and the markup with number 1.
  if (entry.links++ == 0) entry.number = links.nextNumber++;
  return kStatusOk;
}

enum_QvStatus QvPRCAllBase::RemoveCyclicReferenceFather(QvPRCAllBase* father) {
  if (!HasCyclicReferencesFathers()) return kStatusSevere;
  const auto found = m_links->fathers.find(father);
  if (found == m_links->fathers.end()) return kStatusOk;
  // The son's count decides: after three links and two removals one is left, and both entries
  // stay.
  if (--found->second.links == 0) {
    m_links->fathers.erase(found);
    father->m_links->sons.erase(this);
  }
  return kStatusOk;
}

enum_QvStatus QvPRCAllBase::RemoveCyclicReferences() {
  if (!HasCyclicReferencesFathers()) return kStatusOk;
  // Taken off first: clearing a link may change the fathers' own lists.
  std::unordered_map<QvPRCAllBase*, Father> fathers;
  fathers.swap(m_links->fathers);
  for (const auto& entry : fathers) {
    entry.first->m_links->sons.erase(this);
    // By now this entity has no fathers, so a RemoveCyclicReferenceFather that comes back from
    // here changes nothing.
    entry.first->ForgetSon(this);
  }
  return kStatusOk;
}

void QvPRCAllBase::ForgetSon(const QvPRCAllBase* son) {
  // Links hold what they name, so none names an entity that dies.  A view may have 100,000 links,
  // and each of these entities would search them all.
  if (!son->IsOwned()) return;
  unsigned int count = 0;
  const QvPtr<QvMarkupLinkedItem>* items = MarkupLinkedItems(count);
  for (unsigned int i = 0; i < count; ++i) {
    // The search goes on after a match, as several links of one father may name the same son.
    if (items[i] && items[i]->Reference() == son) items[i]->SetReference(nullptr);
  }
}

std::unordered_map<QvPRCAllBase*, unsigned int> QvPRCAllBase::CyclicReferenceFathers() const {
  std::unordered_map<QvPRCAllBase*, unsigned int> fathers;
  if (m_links) {
    for (const auto& [father, entry] : m_links->fathers) fathers[father] = entry.links;
  }
  return fathers;
}

std::vector<QvPRCAllBase*> QvPRCAllBase::CyclicReferenceFathersInOrder() const {
  // The hash map has no order of its own; sorting by number restores that of the first links.
  std::map<unsigned int, QvPRCAllBase*> byNumber;
  if (m_links) {
    for (const auto& [father, entry] : m_links->fathers) byNumber[entry.number] = father;
  }
  std::vector<QvPRCAllBase*> fathers;
  for (const auto& entry : byNumber) fathers.push_back(entry.second);
  return fathers;
}

bool QvPRCAllBase::HasForCyclicReferencesFather(const QvPRCAllBase* father) const {
  if (!father) return false;
  unsigned int count = 0;
  // Asks the father's items themselves, not the maps, so the cost grows with their number.
  const QvPtr<QvMarkupLinkedItem>* items = father->MarkupLinkedItems(count);
  for (unsigned int i = 0; i < count; ++i) {
    if (items[i] && items[i]->Reference() == this) return true;
  }
  return false;
}

QvTarget* QvPRCAllBase::Target() const { return qvstep_GetTargetAsAdditionalData(*this); }

void QvPRCAllBase::SetTarget(QvTarget* target) { qvstep_SetTargetAsAdditionalData(*this, target); }
