#pragma once

#include <vector>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "prc/reading/QvUniqueIdForPdf.h"

class QvAnnotationEntity;
class QvDeserialization;
class QvDeserializationHelper;
class QvMarkup;
class QvStepEntityReference;

/// Reads the markup block of an occurrence or a part: its links, leaders, markups and annotation
/// entities, each list complete before the next begins.
///
/// A link may aim at a markup that comes later in the block: it is noted here, and gets its target
/// at the end of the block.
class QvProductMarkupSerializationHelper {
 public:
  /// `annotationEntities`: the owner's list, to which those of the block are added.
  explicit QvProductMarkupSerializationHelper(
      QvSArray<QvPtr<QvAnnotationEntity>>& annotationEntities)
      : m_annotationEntities(annotationEntities) {}

  /// 1, or 0 with the reader's error set.
  int Deserialize2(QvDeserialization* reader);

  /// One of the block's markups, in their order; null beyond the last one.
  QvMarkup* GetMarkup(int index) const;

  /// `reference` names an entity that is not known yet.
  void AddReferencedEntity(const QvPtr<QvStepEntityReference>& reference,
                           const QvUniqueIdForPdf& id);

 private:
  struct ReferencedEntity {
    QvPtr<QvStepEntityReference> reference;
    QvUniqueIdForPdf id;
  };

  void ResolveDereferencedEntities(QvDeserializationHelper& helper);

  QvSArray<QvPtr<QvAnnotationEntity>>& m_annotationEntities;
  std::vector<QvPtr<QvMarkup>> m_markups;
  std::vector<ReferencedEntity> m_referencedEntities;
};
