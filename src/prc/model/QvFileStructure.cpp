/*
 * Reads the sections of one file structure and, on request, prepares its parts for display. Each
 * section reads its base data, lets the reader's shared helper take in the body and closes its
 * record; a 0 from any step ends the section with 0. The tree section fills the helper's lists of
 * parts and occurrences first, then reads the file structure's own record, whose root indexes pick
 * from those lists. ReadingPostTreatment works on the finished occurrences, so it has to come
 * after the tree.
 */
#include "prc/model/QvFileStructure.h"

#include <vector>

#include "prc/model/CollectOccurences.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "tessellation/data/QvProductTessellation.h"

// The tree section reaches back into this object through m_fileStructure, so the structure must
// stay where it was built.
QvFileStructure::QvFileStructure()
    : m_globals(*this),
      m_tree(*this),
      m_tessellation(*this),
      m_geometry(*this),
      m_extraGeometry(*this) {}
// Stands here because the header only declares QvProductOccurence, which the list of roots holds
// by QvPtr.
QvFileStructure::~QvFileStructure() = default;

void QvFileStructure::CollectAll(QvSArray<QvPtr<QvProductOccurence>>& occurences,
                                 QvTArray<int>* partIndexes) const {
  CollectOccurences(m_occurences, kCollectInternal, occurences, partIndexes);
}

enum_QvStatus QvFileStructure::ReadingPostTreatment(const QvReadParameters& readParameters) {
  if (!readParameters.GraphicParameters().TessellateAtReading()) return kStatusOk;
  // Overwrites the settings that the globals section took from the file.
  m_globals.GraphicParameters() = readParameters.GraphicParameters();
  QvSArray<QvPtr<QvProductOccurence>> occurences;
  QvTArray<int> partIndexes;
  CollectAll(occurences, &partIndexes);
  std::vector<QvPartDefinition*> parts;
  for (int i = 0; i < static_cast<int>(partIndexes.GetSize()); ++i) {
    QvPartDefinition* const part = occurences[i]->PartData();
    // An occurrence stands for its part only where its entry is its own index. With entries 0, 1,
    // 0 the third adds nothing, so a part that is used twice is prepared once. The part is touched
    // only after that test.
    if (partIndexes[i] == i && !part->ProductTessellation()) parts.push_back(part);
  }
  // Geometry that several parts need must outlive the first of them.
  for (const QvPartDefinition* part : parts) QvProductTessellation::Announce(*part);
  for (QvPartDefinition* part : parts) {
    // The first failure ends the loop; the parts after it stay unprepared.
    QV_RETURN_IF_FAILED(part->ReadingPostTreatment(readParameters));
  }
  return kStatusOk;
}

int QvFileStructure::Deserialize2(QvDeserialization* reader) {
  return reader->ReadTyped(kPrcFileStructure, [&] {
    if (!QvPRCBase::Deserialize2(reader)) return 0;
    unsigned int rootNumber = 0;
    if (!reader->get_unsigned_integer(&m_nextAvailableIndex)) return 0;
    if (!reader->get_unsigned_integer(&rootNumber)) return 0;
    m_rootIndexes.Add(rootNumber - 1);  // 0 becomes an index that no list has
    return reader->EndRecord(kPrcFileStructure, QvDeserialization::kUserDataRequired);
  });
}

int QvFileStructureTree::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  QvDeserializationHelper& helper = *reader->Helper();
  // Each record is read outside the list: while the list grows its entries move.
  const auto readPart = [&] {
    QvProductOccurenceToSerialize part;
    if (!part.DeserializePartDefinition2(reader)) return 0;
    helper.PartDefinitions().Add(std::move(part));
    return 1;
  };
  const auto readOccurence = [&] {
    QvProductOccurenceToSerialize occurence;
    if (!occurence.DeserializeProductOccurence2(reader)) return 0;
    auto& occurences = helper.ProductOccurences();
    // By itself the list grows by tenths, and would move a million of them again and again.
    const unsigned int count = occurences.GetSize();
    // Doubling keeps the number of moves small: a full list of 1000 makes room for 2000.
    if (count == occurences.GetDataSize()) occurences.Allocate(2 * count);
    occurences.Add(std::move(occurence));
    // The occurrence is already in the list when a break is noticed; the 0 then ends the whole
    // tree.
    return reader->MustBreak() ? 0 : 1;
  };
  if (!reader->ReadList(readPart)) return 0;
  if (!reader->ReadList(readOccurence, &helper.ProductOccurenceCount())) return 0;
  // Follows both lists, as the root indexes that it reads are places in the second.
  if (!m_fileStructure.Deserialize2(reader)) return 0;

  const auto& occurences = helper.ProductOccurences();
  // Without occurrences the structure still gets one empty root, and the root index isn't looked
  // at.
  if (occurences.GetSize() == 0) {
    m_fileStructure.ProductOccurences().Add(new QvProductOccurence);
  } else {
    for (unsigned int index : m_fileStructure.RootIndexes()) {
      // Root number 3 has become index 2 and needs three occurrences. Number 0 has wrapped to the
      // largest unsigned value, so it fails here.
      if (index >= occurences.GetSize()) return reader->Fail();
      const QvPtr<QvProductOccurence>& root = occurences[index].ProductOccurence();
      if (root) m_fileStructure.ProductOccurences().Add(root);
    }
  }
  // Up to this version the extra geometry stands inside the tree record and must be read before
  // the record ends. The extra geometry section makes the same call.
  if (reader->FileVersion() <= 7044 && !helper.ContextHelper().DeserializeExtraGeometry(reader)) {
    return 0;
  }
  return reader->EndRecord(kPrcFileStructureTree, QvDeserialization::kUserDataRequired);
}

int QvFileStructureTessellation::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  if (!reader->Helper()->TessellationHelper().Deserialize2(reader)) return 0;
  return reader->EndRecord(kPrcFileStructureTessellation, QvDeserialization::kUserDataRequired);
}

int QvFileStructureGeometry::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  if (!reader->Helper()->ContextHelper().Deserialize2(reader)) return 0;
  return reader->EndRecord(kPrcFileStructureGeometry, QvDeserialization::kUserDataRequired);
}

int QvFileStructureExtraGeometry::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  if (!reader->Helper()->ContextHelper().DeserializeExtraGeometry(reader)) return 0;
  return reader->EndRecord(kPrcFileStructureExtraGeometry, QvDeserialization::kUserDataRequired);
}
