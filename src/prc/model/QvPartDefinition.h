#pragma once

#include "foundation/QvStatus.h"
#include "geometry/core/QvgBoundingBox.h"
#include "prc/model/QvAnnotatedStep.h"
#include "prc/reading/QvReadingLevels.h"

class QvProductTessellation;
class QvReadParameters;
class QvRepresentationItem;
class QvStepEntityReference;

/// What a part consists of: its items, its annotations and its views.  Occurrences place it, and
/// many may share one.
class QvPartDefinition
    : public QvKind<QvPartDefinition, QvAnnotatedStep, kTypePartDefinition, kPrcPartDefinition> {
 public:
  QvPartDefinition();
  ~QvPartDefinition() override;

  QvSArray<QvPtr<QvRepresentationItem>>& RepresentationItems() { return m_items; }
  const QvSArray<QvPtr<QvRepresentationItem>>& RepresentationItems() const { return m_items; }
  /// Adds an item, and gives it a source if it has none.  With `markShared` one that a part has
  /// already is copied, so that each can be placed by itself.
  void AddRepresentationItem(const QvPtr<QvRepresentationItem>& item, bool markShared);
  unsigned int EstimatedSize() const;                 // 0 when there is nothing to see
  unsigned int TotalRepresentationItemsCount() const;

  QvSArray<QvPtr<QvAnnotationEntity>>& AnnotationEntities() { return m_annotationEntities; }
  const QvSArray<QvPtr<QvAnnotationEntity>>& AnnotationEntities() const override {
    return m_annotationEntities;
  }
  QvSArray<QvPtr<QvView>>& Views() { return m_views; }
  const QvSArray<QvPtr<QvView>>& Views() const { return m_views; }

  /// How many nodes the items make, those in sets included.
  unsigned int ItemCount() const { return m_itemCount; }

  /// The box as the file states it; many files leave it empty.
  const QvgBoundingBox& Box() const { return m_box; }
  bool IsBoxValid() const { return m_box.IsValid(); }
  void UpdateBox(double x, double y, double z) { m_box.Set(QvgVector3d(x, y, z), /*extend=*/true); }
  void ResetBox() { m_box = QvgBoundingBox(); }

  /// Prepares the part for display, once its file structure is read.  0, or a status.
  enum_QvStatus ReadingPostTreatment(const QvReadParameters& readParameters);
  /// Prepares it once more, after a change; -1 when it was never prepared.
  enum_QvStatus CalculateTessellation();
  QvProductTessellation* ProductTessellation() const;

  /// Empties the part when its product is unknown again or failed to load; see
  /// QvProductOccurence::ResetToMode.
  void ResetToMode(EReadingMode mode);
  /// Clears a reference to an item, or to a piece of one.
  static void RemoveStepEntityReference(QvStepEntityReference& reference);

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

  // ---- For callers; no import needs it ----------------------------------------------------------

  /// The box, but an empty one where it is not valid and there are items.
  QvgBoundingBox BoxWithSubBoxes() const {
    return m_items.GetSize() > 0 && !IsBoxValid() ? QvgBoundingBox() : m_box;
  }

 private:
  void AddItem(const QvPtr<QvRepresentationItem>& item);

  QvSArray<QvPtr<QvRepresentationItem>> m_items;
  unsigned int m_itemCount = 0;
  QvgBoundingBox m_box;
  QvPtr<QvProductTessellation> m_productTessellation;
};
