#pragma once

#include <unordered_map>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvUniqueList.h"
#include "prc/model/QvStep.h"

class QvMarkup;
class QvMarkupLinkedItem;
class QvView;

/// From markups and views to their copies, to which the copy of a tree of annotations leads.  What
/// the tree needs and does not find here is copied, and noted here: a new view must be listed by
/// an occurrence or a part, since annotations don't keep it.
struct QvAnnotationCopies {
  std::unordered_map<const QvMarkup*, QvPtr<QvMarkup>> markups;
  std::unordered_map<const QvView*, QvPtr<QvView>> views;
};

/// What an occurrence, a part or a view lists as its annotations: a markup (QvAnnotationItem), or
/// a set of further entities, so that annotations form trees.
class QvAnnotationEntity
    : public QvKind<QvAnnotationEntity, QvStep, kTypeAnnotationEntity, 0> {
 public:
  bool IsSet() const { return IsKindOf(kTypeAnnotationSet); }
  bool IsViewSet() const { return IsKindOf(kTypeAnnotationViewSet); }
  bool IsTreeElement() const { return IsKindOf(kTypeAnnotationTreeElement); }
  bool IsReferenceFrame() const { return IsKindOf(kTypeReferenceFrame); }
  virtual bool IsTolSet() const { return false; }  // for kinds that callers add

  /// Adds the markups of this entity and of those below it; to `entities`, when it is given, these
  /// entities themselves, sets before what they hold.
  virtual void GetMarkups(QvUniqueList<QvMarkup>& markups,
                          QvUniqueList<QvAnnotationEntity>* entities = nullptr);

  /// A copy of the whole tree, with its markups and views.
  virtual QvPtr<QvAnnotationEntity> Clone(QvAnnotationCopies& copies) const;
  /// A copy of this entity alone, which shares the markup or the entities below it.
  virtual QvPtr<QvAnnotationEntity> ShallowClone() const;

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;
};

// The lists that sets, parts and occurrences have; see QvAnnotationSet and QvAnnotatedStep.
bool FindAnnotation(const QvSArray<QvPtr<QvAnnotationEntity>>& list,
                    const QvAnnotationEntity* entity, QvTArray<int>& path);
bool RemoveAnnotation(QvSArray<QvPtr<QvAnnotationEntity>>& list, const QvAnnotationEntity* entity,
                      bool removeEmptySets, bool removeEmptySetsBelow);

/// One markup.
class QvAnnotationItem : public QvKind<QvAnnotationItem, QvAnnotationEntity, kTypeAnnotationItem,
                                       kPrcAnnotationItem> {
 public:
  QvAnnotationItem() = default;
  explicit QvAnnotationItem(const QvPtr<QvMarkup>& markup) : m_markup(markup) {}

  /// Null when the file named something else.
  QvPtr<QvMarkup>& Markup() { return m_markup; }
  const QvPtr<QvMarkup>& Markup() const { return m_markup; }
  /// Whether it is this markup.
  bool operator==(const QvMarkup* markup) const;
  bool operator==(const QvAnnotationItem& other) const;

  // See QvAnnotationEntity.
  void GetMarkups(QvUniqueList<QvMarkup>& markups,
                  QvUniqueList<QvAnnotationEntity>* entities = nullptr) override;
  QvPtr<QvAnnotationEntity> Clone(QvAnnotationCopies& copies) const override;
  QvPtr<QvAnnotationEntity> ShallowClone() const override;
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvPtr<QvMarkup> m_markup;
};

/// Annotations that belong together.
class QvAnnotationSet : public QvKind<QvAnnotationSet, QvAnnotationEntity, kTypeAnnotationSet,
                                      kPrcAnnotationSet> {
 public:
  QvSArray<QvPtr<QvAnnotationEntity>>& Entities() { return m_entities; }
  const QvSArray<QvPtr<QvAnnotationEntity>>& Entities() const { return m_entities; }

  /// The new entity's index, or -1 when it was there.
  int AddEntity(const QvPtr<QvAnnotationEntity>& entity);
  /// Removes an entity from the set or from a set below it; with `removeEmptySets` also the sets
  /// below that this leaves empty.  False when it is nowhere.
  bool RemoveEntity(const QvAnnotationEntity* entity, bool removeEmptySets);
  /// Answers how many the set itself had.
  int RemoveAllEntities();
  /// Where an entity stands: appends to `path` the positions that lead to it, from this set down.
  /// False, with `path` unchanged, when it is nowhere.
  bool FindEntity(const QvAnnotationEntity* entity, QvTArray<int>& path) const;

  // See QvAnnotationEntity.
  void GetMarkups(QvUniqueList<QvMarkup>& markups,
                  QvUniqueList<QvAnnotationEntity>* entities = nullptr) override;
  QvPtr<QvAnnotationEntity> Clone(QvAnnotationCopies& copies) const override;
  QvPtr<QvAnnotationEntity> ShallowClone() const override;
  int Deserialize2(QvDeserialization* reader) override;

 protected:
  void CloneEntities(QvAnnotationCopies& copies);

 private:
  QvSArray<QvPtr<QvAnnotationEntity>> m_entities;
};

/// The annotations that one view shows.  The view lists the set among its annotation children.
class QvAnnotationViewSet
    : public QvKind<QvAnnotationViewSet, QvAnnotationSet, kTypeAnnotationViewSet> {
 public:
  QvAnnotationViewSet() = default;
  explicit QvAnnotationViewSet(QvView* view) { SetView(view); }
  /// Shares the entities, and belongs to no view.
  QvAnnotationViewSet(const QvAnnotationViewSet& other) : QvKind(other) {}
  QvAnnotationViewSet& operator=(const QvAnnotationViewSet&) = delete;
  ~QvAnnotationViewSet() override;

  /// Null when there is none, or no longer.
  QvView* View() const { return m_view; }
  /// Moves the set from the annotation children of its old view to those of `view`.
  void SetView(QvView* view);

  // See QvAnnotationEntity.
  QvPtr<QvAnnotationEntity> Clone(QvAnnotationCopies& copies) const override;
  QvPtr<QvAnnotationEntity> ShallowClone() const override;

 protected:
  void ForgetSon(const QvPRCAllBase* son) override;

 private:
  QvView* m_view = nullptr;
};

/// Links that several markups share.
class QvAnnotationTreeElement : public QvKind<QvAnnotationTreeElement, QvAnnotationEntity,
                                              kTypeAnnotationTreeElement, kPrcReferenceFrame> {
 public:
  QvAnnotationTreeElement() = default;
  /// Has no links: each belongs to one element.
  QvAnnotationTreeElement(const QvAnnotationTreeElement& other) : QvKind(other) {}
  QvAnnotationTreeElement& operator=(const QvAnnotationTreeElement&) = delete;

  QvSArray<QvPtr<QvMarkupLinkedItem>>& LinkedItems() { return m_linkedItems; }
  const QvSArray<QvPtr<QvMarkupLinkedItem>>& LinkedItems() const { return m_linkedItems; }

  // See QvAnnotationEntity.
  QvPtr<QvAnnotationEntity> Clone(QvAnnotationCopies& copies) const override;
  QvPtr<QvAnnotationEntity> ShallowClone() const override;
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvSArray<QvPtr<QvMarkupLinkedItem>> m_linkedItems;
};

/// A row of a reference frame.  Files have none, and callers say what stands in it.
class QvRow : public QvStep {
 public:
  virtual QvPtr<QvRow> Clone() const = 0;
};

/// The datums that together fix a part in space.
class QvReferenceFrame
    : public QvKind<QvReferenceFrame, QvAnnotationTreeElement, kTypeReferenceFrame> {
 public:
  // See QvAnnotationEntity.
  QvPtr<QvAnnotationEntity> Clone(QvAnnotationCopies& copies) const override;
  QvPtr<QvAnnotationEntity> ShallowClone() const override;
  int Deserialize2(QvDeserialization* reader) override;

  // ---- For callers; no import needs it ----------------------------------------------------------

  QvSArray<QvPtr<QvRow>>& Rows() { return m_rows; }
  const QvSArray<QvPtr<QvRow>>& Rows() const { return m_rows; }

 private:
  QvSArray<QvPtr<QvRow>> m_rows;
};
