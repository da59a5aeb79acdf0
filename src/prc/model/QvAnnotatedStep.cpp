/*
 * Keeps the annotations and views of a part or occurrence, finds annotations by path, and cuts the
 * links of markups and views when the owner goes. Lookups and changes work on the step's own list,
 * while GetMarkups asks the virtual AnnotationEntities(), which a derived class may answer
 * otherwise.
 */
#include "prc/model/QvAnnotatedStep.h"

#include <new>

#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/graphics/QvView.h"

QvAnnotatedStep::QvAnnotatedStep() = default;

static void stCutLinks(QvPRCAllBase& father) {
  unsigned int count = 0;
  const QvPtr<QvMarkupLinkedItem>* items = father.MarkupLinkedItems(count);
  for (unsigned int i = 0; i < count; ++i) {
    if (items[i]) items[i]->SetTargetOccurenceEntityAndFather(nullptr, nullptr, &father);
  }
}

QvAnnotatedStep::~QvAnnotatedStep() {
  try {
    QvUniqueList<QvMarkup> markups;
    // Goes by the member, since the derived object is already destroyed here and
    // AnnotationEntities() is pure in this class.
    for (const QvPtr<QvAnnotationEntity>& entity : m_annotationEntities) {
      if (entity) entity->GetMarkups(markups);
    }
    for (const QvPtr<QvMarkup>& markup : markups) stCutLinks(*markup);
  } catch (const std::bad_alloc&) {
    // What keeps its links may stay in memory, but the viewer lives.
  }
  // Stands outside the try block, so that views lose their links even when memory ran out while
  // the markups were gathered.
  for (const QvPtr<QvView>& view : m_views) stCutLinks(*view);
}

void QvAnnotatedStep::GetMarkups(QvUniqueList<QvMarkup>& markups,
                                 QvUniqueList<QvAnnotationEntity>* entities) const {
  for (const QvPtr<QvAnnotationEntity>& entity : AnnotationEntities()) {
    entity->GetMarkups(markups, entities);
  }
}

int QvAnnotatedStep::AddAnnotationEntity(const QvPtr<QvAnnotationEntity>& entity) {
  return m_annotationEntities.AddUnique(entity);
}

bool QvAnnotatedStep::FindAnnotationEntity(const QvAnnotationEntity* entity,
                                           QvTArray<int>& path) const {
  return FindAnnotation(m_annotationEntities, entity, path);
}

QvPtr<QvAnnotationEntity> QvAnnotatedStep::RetrieveAnnotationEntity(
    const QvTArray<int>& path) const {
  QvPtr<QvAnnotationEntity> found;
  const QvSArray<QvPtr<QvAnnotationEntity>>* list = &m_annotationEntities;
  // The path {2, 0} leads to the third entry of the list and then to the first one in that set. An
  // empty path gives null.
  for (const int place : path) {
    if (!list || place < 0 || static_cast<unsigned int>(place) >= list->GetSize()) return nullptr;
    found = (*list)[place];
    const auto* set = QvCast<QvAnnotationSet>(found.Value());
    // What is not a set has no list, so a further number in the path gives null.
    list = set ? &set->Entities() : nullptr;
  }
  return found;
}

bool QvAnnotatedStep::RemoveAnnotationEntity(const QvAnnotationEntity* entity,
                                             bool removeEmptySets) {
  return RemoveAnnotation(m_annotationEntities, entity, removeEmptySets,
                          /*removeEmptySetsBelow=*/true);
}

void QvAnnotatedStep::RemoveAnnotationsAndViews() {
  m_annotationEntities = {};
  m_views = {};
}
