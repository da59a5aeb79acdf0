#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvUniqueList.h"
#include "prc/model/QvStep.h"

class QvAnnotationEntity;
class QvMarkup;
class QvView;

/// What parts and occurrences have in common: the annotations and the views that they list.
///
/// A path tells where an annotation stands: its place in the list or, for one within a set, the
/// place of the set, then that within the set, and so on.
class QvAnnotatedStep : public QvStep {
 public:
  QvAnnotatedStep();
  /// Leaves its markups and views without links.
  ~QvAnnotatedStep() override;

  virtual const QvSArray<QvPtr<QvAnnotationEntity>>& AnnotationEntities() const = 0;
  /// The markups of all annotations; to `entities`, when it is given, the annotations themselves.
  void GetMarkups(QvUniqueList<QvMarkup>& markups,
                  QvUniqueList<QvAnnotationEntity>* entities = nullptr) const;

  // These are about the annotations that it lists itself.
  /// The new annotation's place, or -1 when it was there.
  int AddAnnotationEntity(const QvPtr<QvAnnotationEntity>& entity);
  /// Appends the annotation's path.  False, with `path` unchanged, when it is nowhere.
  bool FindAnnotationEntity(const QvAnnotationEntity* entity, QvTArray<int>& path) const;
  /// Null where the path leads to nothing.
  QvPtr<QvAnnotationEntity> RetrieveAnnotationEntity(const QvTArray<int>& path) const;
  /// Removes the annotation, and sets within sets that this leaves empty; with `removeEmptySets`
  /// also one in the list itself.  False when the annotation is nowhere.
  bool RemoveAnnotationEntity(const QvAnnotationEntity* entity, bool removeEmptySets);

 protected:
  void RemoveAnnotationsAndViews();

  QvSArray<QvPtr<QvAnnotationEntity>> m_annotationEntities;
  QvSArray<QvPtr<QvView>> m_views;
};
