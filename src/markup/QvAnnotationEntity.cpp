/*
 * Works on trees of annotations by virtual calls that go down from sets to what they hold:
 * collecting markups, finding, removing, copying and reading. A copy starts out sharing its
 * source's parts, which Clone then replaces; the maps in QvAnnotationCopies make a markup or view
 * reached twice come out as one copy. Reading runs from the base class down, and the first step
 * that answers 0 ends it. A view set and its view point at each other, and SetView keeps both
 * sides in step.
 */
#include "markup/QvAnnotationEntity.h"

#include "markup/QvMarkup.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/graphics/QvView.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvUniqueIdForPdf.h"

// Markups

void QvAnnotationEntity::GetMarkups(QvUniqueList<QvMarkup>&, QvUniqueList<QvAnnotationEntity>*) {}

bool QvAnnotationItem::operator==(const QvMarkup* markup) const { return m_markup == markup; }
bool QvAnnotationItem::operator==(const QvAnnotationItem& other) const {
  return m_markup == other.m_markup;
}

void QvAnnotationItem::GetMarkups(QvUniqueList<QvMarkup>& markups,
                                  QvUniqueList<QvAnnotationEntity>* entities) {
  // An item without a markup still adds itself to `entities`.
  if (m_markup) markups.Add(m_markup);
  if (entities) entities->Add(this);
}

void QvAnnotationSet::GetMarkups(QvUniqueList<QvMarkup>& markups,
                                 QvUniqueList<QvAnnotationEntity>* entities) {
  if (entities) entities->Add(this);
  // Relies on a list without nulls. AddEntity and Deserialize2 keep them out; code that fills
  // Entities() directly has to do the same.
  for (const QvPtr<QvAnnotationEntity>& entity : m_entities) entity->GetMarkups(markups, entities);
}

// Sets

int QvAnnotationSet::AddEntity(const QvPtr<QvAnnotationEntity>& entity) {
  return entity ? m_entities.AddUnique(entity) : -1;
}

bool QvAnnotationSet::RemoveEntity(const QvAnnotationEntity* entity, bool removeEmptySets) {
  return RemoveAnnotation(m_entities, entity, removeEmptySets, removeEmptySets);
}

int QvAnnotationSet::RemoveAllEntities() {
  const int count = static_cast<int>(m_entities.GetSize());
  m_entities = {};
  return count;
}

bool QvAnnotationSet::FindEntity(const QvAnnotationEntity* entity, QvTArray<int>& path) const {
  return FindAnnotation(m_entities, entity, path);
}

// Goes depth first and stops at the first match, so the index need not be corrected after
// RemoveAt. `removeEmptySets` applies to sets in this list, `removeEmptySetsBelow` to those
// further down. With both set, removing B from [A, S[B]] leaves [A].
bool RemoveAnnotation(QvSArray<QvPtr<QvAnnotationEntity>>& list, const QvAnnotationEntity* entity,
                      bool removeEmptySets, bool removeEmptySetsBelow) {
  for (unsigned int i = 0; i < list.GetSize(); ++i) {
    if (list[i] == entity) {
      // The list may hold the last reference, so a caller that still needs the entity must keep
      // its own.
      list.RemoveAt(i);
      return true;
    }
    auto* set = QvCast<QvAnnotationSet>(list[i].Value());
    if (!set || !set->RemoveEntity(entity, removeEmptySetsBelow)) continue;
    // Only a set that has just lost something gets here; one that was empty before stays.
    if (removeEmptySets && set->Entities().GetSize() == 0) list.RemoveAt(i);
    return true;
  }
  return false;
}

// Looks through the list itself before entering any set, so a direct entry wins: in [S[B], B] the
// path to B is 1, not 0, 0. In [A, S[C, B]] it is 1, 1.
bool FindAnnotation(const QvSArray<QvPtr<QvAnnotationEntity>>& list,
                    const QvAnnotationEntity* entity, QvTArray<int>& path) {
  for (unsigned int i = 0; i < list.GetSize(); ++i) {
    if (list[i] != entity) continue;
    path.Add(i);
    return true;
  }
  for (unsigned int i = 0; i < list.GetSize(); ++i) {
    const auto* set = QvCast<QvAnnotationSet>(list[i].Value());
    if (!set) continue;
    path.Add(i);
    if (set->FindEntity(entity, path)) return true;
    // The failed search below left `path` as it got it, so dropping one position restores it for
    // the next set.
    path.SetSize(path.GetSize() - 1);
  }
  return false;
}

// Views

QvAnnotationViewSet::~QvAnnotationViewSet() { LeaveSons(); }

// The constructor calls this before anyone owns the set. `self` stays null then, since a temporary
// reference could be the last one released and end the object.
void QvAnnotationViewSet::SetView(QvView* view) {
  if (view == m_view) return;
  // The old view may be all that holds this set.
  const QvPtr<QvAnnotationViewSet> self = IsOwned() ? this : nullptr;
  if (m_view) {
    m_view->RemoveCyclicReferenceFather(this);
    m_view->RemoveAnnotationChild(this);
  }
  m_view = view;
  if (m_view) {
    m_view->AddCyclicReferenceFather(this);
    m_view->AddAnnotationChild(this);
  }
}

// `m_view` is a plain pointer that keeps nothing alive; without this, View() and the next SetView
// would use a view that is gone.
void QvAnnotationViewSet::ForgetSon(const QvPRCAllBase* son) {
  if (son == m_view) m_view = nullptr;
}

// Copies

template <class T>
static QvPtr<T> stCopyOf(const T& source, std::unordered_map<const T*, QvPtr<T>>& copies) {
  // The first visit inserts a null entry, which the next line fills; later visits find the copy.
  // Callers may enter copies of their own beforehand. Keys are addresses, so the sources must
  // outlive the map's use.
  QvPtr<T>& copy = copies[&source];
  if (!copy) copy = new T(source);
  return copy;
}

QvPtr<QvAnnotationEntity> QvAnnotationEntity::Clone(QvAnnotationCopies&) const {
  return ShallowClone();
}

QvPtr<QvAnnotationEntity> QvAnnotationItem::Clone(QvAnnotationCopies& copies) const {
  const QvPtr<QvAnnotationItem> copy = new QvAnnotationItem(*this);
  if (m_markup) copy->m_markup = stCopyOf(*m_markup, copies.markups);
  return copy;
}

// Meant for a fresh copy, whose list still points to the source's entities; each pointer is
// replaced in place.
void QvAnnotationSet::CloneEntities(QvAnnotationCopies& copies) {
  for (QvPtr<QvAnnotationEntity>& entity : m_entities) entity = entity->Clone(copies);
}

QvPtr<QvAnnotationEntity> QvAnnotationSet::Clone(QvAnnotationCopies& copies) const {
  const QvPtr<QvAnnotationSet> copy = new QvAnnotationSet(*this);
  copy->CloneEntities(copies);
  return copy;
}

// Repeats the steps of QvAnnotationSet::Clone, which would create a plain set. The copy
// constructor leaves the view null, so SetView enters the copy with the copied view, and
// `copies.views` keeps that view alive.
QvPtr<QvAnnotationEntity> QvAnnotationViewSet::Clone(QvAnnotationCopies& copies) const {
  const QvPtr<QvAnnotationViewSet> copy = new QvAnnotationViewSet(*this);
  copy->CloneEntities(copies);
  if (m_view) copy->SetView(stCopyOf(*m_view, copies.views));
  return copy;
}

// ShallowClone is virtual, so a reference frame gets a frame back here, and its own Clone can
// build on that. The copy arrives without links and gets new ones.
QvPtr<QvAnnotationEntity> QvAnnotationTreeElement::Clone(QvAnnotationCopies&) const {
  const QvPtr<QvAnnotationEntity> copy = ShallowClone();
  auto& links = QvCast<QvAnnotationTreeElement>(copy.Value())->m_linkedItems;
  for (const QvPtr<QvMarkupLinkedItem>& item : m_linkedItems) {
    links.Add(new QvMarkupLinkedItem(*item));
  }
  return copy;
}

QvPtr<QvAnnotationEntity> QvReferenceFrame::Clone(QvAnnotationCopies& copies) const {
  const QvPtr<QvAnnotationEntity> copy = QvAnnotationTreeElement::Clone(copies);
  // The shallow copy shares its rows with the source until each is replaced here; null rows stay
  // null.
  for (QvPtr<QvRow>& row : QvCast<QvReferenceFrame>(copy.Value())->m_rows) {
    if (row) row = row->Clone();
  }
  return copy;
}

// Each class returns its own type, so a new derived class needs its own override, or its copies
// lose the derived part.
QvPtr<QvAnnotationEntity> QvAnnotationEntity::ShallowClone() const {
  return new QvAnnotationEntity(*this);
}
QvPtr<QvAnnotationEntity> QvAnnotationItem::ShallowClone() const {
  return new QvAnnotationItem(*this);
}
QvPtr<QvAnnotationEntity> QvAnnotationSet::ShallowClone() const {
  return new QvAnnotationSet(*this);
}
QvPtr<QvAnnotationEntity> QvAnnotationViewSet::ShallowClone() const {
  return new QvAnnotationViewSet(*this);
}
QvPtr<QvAnnotationEntity> QvAnnotationTreeElement::ShallowClone() const {
  return new QvAnnotationTreeElement(*this);
}
QvPtr<QvAnnotationEntity> QvReferenceFrame::ShallowClone() const {
  return new QvReferenceFrame(*this);
}

// Reading

int QvAnnotationEntity::Deserialize2(QvDeserialization* reader) {
  if (!QvStep::Deserialize2(reader)) return 0;
  // Happens before derived classes read their part, so an entity looked up during reading may
  // still be incomplete.
  reader->Helper()->AddEntityByIdentifier(this);
  return 1;
}

int QvAnnotationItem::Deserialize2(QvDeserialization* reader) {
  if (!QvAnnotationEntity::Deserialize2(reader)) return 0;
  if (!QvUniqueIdForPdf::DeserializeUniqueId2(reader, m_markup)) return 0;
  return reader->EndRecord(kPrcAnnotationItem, QvDeserialization::kUserDataTolerated);
}

int QvAnnotationSet::Deserialize2(QvDeserialization* reader) {
  if (!QvAnnotationEntity::Deserialize2(reader)) return 0;
  const auto readEntity = [&] {
    QvPtr<QvAnnotationEntity> entity;
    if (!reader->DeserializeQvAnnotationEntity2(entity)) return 0;
    // A null entity after a successful read is skipped and does not end the list.
    if (entity) m_entities.Add(entity);
    return 1;
  };
  if (!reader->ReadList(readEntity)) return 0;
  return reader->EndRecord(kPrcAnnotationSet, QvDeserialization::kUserDataTolerated);
}

// Leaves the record open after the links; QvReferenceFrame::Deserialize2 ends it.
int QvAnnotationTreeElement::Deserialize2(QvDeserialization* reader) {
  if (!QvAnnotationEntity::Deserialize2(reader)) return 0;
  return reader->ReadList([&] {
    QvPtr<QvMarkupLinkedItem> item;
    if (!QvUniqueIdForPdf::DeserializeUniqueId2(reader, item)) return 0;
    if (item) m_linkedItems.Add(item);
    return 1;
  });
}

int QvReferenceFrame::Deserialize2(QvDeserialization* reader) {
  if (!QvAnnotationTreeElement::Deserialize2(reader)) return 0;
  return reader->EndRecord(kPrcReferenceFrame, QvDeserialization::kUserDataTolerated);
}
