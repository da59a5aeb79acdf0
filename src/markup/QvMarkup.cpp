/*
 * Keeps the links, leaders, attachment and view of a markup in step with each other, and reads a
 * markup from a file. Apart from copying and reading, links enter the list through AddLinkedItem,
 * also when an attachment or a leader refers to another markup; this makes the markup a father of
 * the link's target, and RemoveLinkedItem undoes it. The copy constructor does the same by hand
 * for its new links, while reading fills the lists directly. The view is a plain pointer, which
 * ForgetSon clears.
 */
#include "markup/QvMarkup.h"

#include <iterator>
#include <unordered_map>

#include "markup/QvMarkupLeader.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/graphics/QvView.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvUniqueIdForPdf.h"
#include "tessellation/data/QvMarkupTessData.h"

QvMarkup::QvMarkup() = default;
QvMarkup::QvMarkup(unsigned int owningScheme, QvMarkupPosition* attach)
    : m_owningScheme(owningScheme), m_attach(attach) {}

// The reference to another markup that is all of a leader's path; null for any other path.
static QvMarkupPositionReference* stOnlyReference(const QvMarkupLeader& leader) {
  const auto& path = leader.PathLeaderPositions();
  return path.GetSize() == 1 ? QvCast<QvMarkupPositionReference>(path[0].Value()) : nullptr;
}

QvMarkup::QvMarkup(const QvMarkup& other)
    : QvKind(other),
      m_owningScheme(other.m_owningScheme),
      m_attach(other.m_attach),
      m_attachType(other.m_attachType),
      m_isLinkToGeom(other.m_isLinkToGeom),
      m_height(other.m_height),
      m_length(other.m_length),
      m_tessellation(other.m_tessellation),
      m_serialType(other.m_serialType),
      m_serialSubType(other.m_serialSubType) {
  // Maps each link of the other markup to its one copy, so that the list, the attachment and the
  // leaders of the new markup name the same objects. The map only points to the copies;
  // m_linkedItems holds them.
  std::unordered_map<const QvMarkupLinkedItem*, QvMarkupLinkedItem*> copies;
  const auto copyOf = [&](const QvMarkupLinkedItem* item) {
    QvMarkupLinkedItem*& copy = copies[item];
    if (item && !copy) {
      copy = new QvMarkupLinkedItem(*item);
      m_linkedItems.Add(copy);
      copy->AddReferenceOnFather(this, /*withOccurence=*/true);
    }
    return copy;
  };
  for (const QvPtr<QvMarkupLinkedItem>& item : other.m_linkedItems) copyOf(item);
  // Looks the link up without copying it: an attachment can name a link that the markup doesn't
  // have, and then keeps that one.
  if (auto* attach = QvCast<QvMarkupPositionReference>(m_attach.Value())) {
    const auto copy = copies.find(attach->Reference());
    if (copy != copies.end()) attach->Reference() = copy->second;
  }
  for (const QvPtr<QvMarkupLeader>& leader : other.m_leaders) {
    // Clone copies the whole chain, but its leaders name the old links until the loop below
    // redirects them.
    const QvPtr<QvMarkupLeader> chain = leader->Clone();
    m_leaders.Add(chain);
    // What only a leader named is from now on a link of the markup too: nobody else would hold it.
    for (QvMarkupLeader* copy = chain; copy; copy = copy->Next()) {
      if (!copy->LinkedItem()) continue;
      copy->SetLinkedItem(copyOf(copy->LinkedItem()));
      if (auto* reference = stOnlyReference(*copy)) reference->Reference() = copy->LinkedItem();
    }
  }
}

// LeaveSons has to run here, while the links still exist and virtual calls still reach this class.
QvMarkup::~QvMarkup() { LeaveSons(); }

// Links

enum_QvStatus QvMarkup::AddLinkedItem(const QvPtr<QvMarkupLinkedItem>& item) {
  if (!item) return kStatusSevere;
  // AddUnique answers a negative number for a link that is there already, so the target is told
  // once and one removal undoes it.
  if (m_linkedItems.AddUnique(item) >= 0) item->AddReferenceOnFather(this, /*withOccurence=*/true);
  if (item->Reference() && !QvCast<QvMarkup>(item->Reference().Value())) m_isLinkToGeom = true;
  return kStatusOk;
}

enum_QvStatus QvMarkup::RemoveLinkedItem(const QvPtr<QvMarkupLinkedItem>& item) {
  const QvPtr<QvMarkupLinkedItem> removed = item;  // `item` may be the list's own
  // m_isLinkToGeom stays set, even when the last link to geometry goes.
  if (!removed || m_linkedItems.Remove(removed) < 0) return kStatusSevere;
  return removed->RemoveReferenceOnFather(this, /*withOccurence=*/true);
}

bool QvMarkup::IsLinkToMarkup() const {
  for (const QvPtr<QvMarkupLinkedItem>& item : m_linkedItems) {
    // The items need no check for null, because AddLinkedItem and the reading both refuse it.
    if (QvCast<QvMarkup>(item->Reference().Value())) return true;
  }
  return false;
}

const QvPtr<QvMarkupLinkedItem>* QvMarkup::MarkupLinkedItems(unsigned int& count) const {
  count = m_linkedItems.GetSize();
  return m_linkedItems.GetDataArray();
}

enum_QvStatus QvMarkup::AddLeader(const QvPtr<QvMarkupLeader>& leader) {
  if (!leader || m_leaders.AddUnique(leader) < 0) return kStatusSevere;
  // The answer is dropped: a reference without a link adds none, but the leader stays added.
  if (const auto* reference = stOnlyReference(*leader)) AddLinkedItem(reference->Reference());
  return kStatusOk;
}

int QvMarkup::ApplyMoveToStubPoints(const QvgVector3d& move) {
  for (const QvPtr<QvMarkupLeader>& leader : m_leaders) leader->ApplyMoveToStubPoints(move);
  return m_leaders.GetSize();
}

enum_QvStatus QvMarkup::SetAttach(QvMarkupPosition* position) {
  m_attach = position;
  // Asks m_attach and not `position`, of which it may hold a copy. The link of an earlier
  // attachment stays in the list.
  const auto* reference = QvCast<QvMarkupPositionReference>(m_attach.Value());
  return reference ? AddLinkedItem(reference->Reference()) : kStatusOk;
}

void QvMarkup::SetOwnerView(QvView* view) {
  // The old view is told while the pointer still names it. Setting the same view again takes the
  // entry off and puts it back.
  if (m_ownerView) m_ownerView->RemoveCyclicReferenceFather(this);
  m_ownerView = view;
  if (m_ownerView) m_ownerView->AddCyclicReferenceFather(this);
}

void QvMarkup::ForgetSon(const QvPRCAllBase* son) {
  if (son == m_ownerView) m_ownerView = nullptr;
  QvStep::ForgetSon(son);
}

// Reading

bool CheckAndCorrectMarkupSerialType(unsigned int& type, unsigned int& subType, bool correct) {
  // The number of subtypes for each type, counted from 0: type 2 with subtype 19 is known, and 20
  // is corrected to 0. An unknown type is replaced first, and the subtype is then checked against
  // type 0, so type 16 with subtype 4 ends as 0 and 0.
  static const unsigned int subTypes[] = {1, 1, 20, 1, 1, 1, 1, 3, 1, 2, 1, 1, 1, 3, 1, 5};
  const bool isKnown = type < std::size(subTypes);
  if (isKnown && subType < subTypes[type]) return true;
  if (!correct) return false;
  if (!isKnown) type = 0;
  if (subType >= subTypes[type]) subType = 0;
  return true;
}

// Reads a list of references, all of which must name a T.
template <class T>
static int stReadReferences(QvDeserialization* reader, QvSArray<QvPtr<T>>& list) {
  return reader->ReadList([&] {
    QvPtr<T> entity;
    // A reference that names nothing is refused like one that can't be read, which keeps null out
    // of the lists.
    if (!QvUniqueIdForPdf::DeserializeUniqueId2(reader, entity) || !entity) return 0;
    list.Add(entity);
    return 1;
  });
}

int QvMarkup::Deserialize2(QvDeserialization* reader) {
  if (!QvStep::Deserialize2(reader)) return 0;
  reader->Helper()->AddEntityByIdentifier(this);
  if (!reader->Read(m_serialType, m_serialSubType)) return 0;
  // An unknown kind doesn't stop the reading.
  CheckAndCorrectMarkupSerialType(m_serialType, m_serialSubType, /*correct=*/true);
  if (!stReadReferences(reader, m_linkedItems)) return 0;
  if (!stReadReferences(reader, m_leaders)) return 0;
  unsigned int tessellation = 0;
  if (!reader->Read(tessellation)) return 0;
  // The drawing comes as a number, which goes to the helper together with this markup;
  // m_tessellation isn't set here.
  reader->Helper()->AddNeedTessPtr(tessellation, this);
  return reader->CheckSchemaForNewData(kPrcMarkup) ? 1 : reader->Fail();
}
