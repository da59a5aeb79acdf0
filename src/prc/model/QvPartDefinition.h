#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "geometry/core/QvgBoundingBox.h"
#include "prc/model/QvStep.h"

class QvAnnotationEntity;
class QvProductTessellation;
class QvReadParameters;
class QvRepresentationItem;
class QvView;

/// What a part consists of: its items, its annotations and its views.  Occurrences place it, and
/// many may share one.
class QvPartDefinition
    : public QvKind<QvPartDefinition, QvStep, kTypePartDefinition, kPrcPartDefinition> {
 public:
  QvPartDefinition();
  ~QvPartDefinition() override;

  QvSArray<QvPtr<QvRepresentationItem>>& RepresentationItems() { return m_items; }
  const QvSArray<QvPtr<QvRepresentationItem>>& RepresentationItems() const { return m_items; }
  QvSArray<QvPtr<QvAnnotationEntity>>& AnnotationEntities() { return m_annotationEntities; }
  const QvSArray<QvPtr<QvAnnotationEntity>>& AnnotationEntities() const {
    return m_annotationEntities;
  }
  QvSArray<QvPtr<QvView>>& Views() { return m_views; }
  const QvSArray<QvPtr<QvView>>& Views() const { return m_views; }

  /// How many nodes the items make, those in sets included.
  unsigned int ItemCount() const { return m_itemCount; }

  /// The box as the file states it; many files leave it empty.
  const QvgBoundingBox& Box() const { return m_box; }

  /// Prepares the part for display, once its file structure is read.  0, or a status.
  int ReadingPostTreatment(const QvReadParameters& readParameters);
  QvProductTessellation* ProductTessellation() const;

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvSArray<QvPtr<QvRepresentationItem>> m_items;
  QvSArray<QvPtr<QvAnnotationEntity>> m_annotationEntities;
  QvSArray<QvPtr<QvView>> m_views;
  unsigned int m_itemCount = 0;
  QvgBoundingBox m_box;
  QvPtr<QvProductTessellation> m_productTessellation;
};
