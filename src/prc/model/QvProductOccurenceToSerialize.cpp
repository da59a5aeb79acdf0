#include "prc/model/QvProductOccurenceToSerialize.h"

#include "foundation/QvScopedValue.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvInfoLoadFile.h"
#include "tessellation/data/QvProductTessellation.h"

int QvProductOccurenceToSerialize::DeserializePartDefinition2(QvDeserialization* reader) {
  m_occurence = new QvProductOccurence;
  return reader->ReadTyped(kPrcPartDefinition, [&] {
    const QvPtr<QvPartDefinition> part = new QvPartDefinition;
    if (!part->Deserialize2(reader)) return 0;
    m_occurence->SetPart(part);
    return 1;
  });
}

int QvProductOccurenceToSerialize::DeserializeProductOccurence2(QvDeserialization* reader) {
  return reader->ReadTyped(kPrcProductOccurence, [&] {
    m_occurence = new QvProductOccurence;
    const QvScopedValue current(reader->Helper()->CurrentOccurence(), this);
    return m_occurence->Deserialize2(reader);
  });
}

// Reads the number of an occurrence, counted from 1, and where it has one its file structure.
int QvProductOccurenceToSerialize::ReadPosition(QvDeserialization* reader, Position& position) {
  unsigned int number = 0;
  if (!reader->Read(number)) return 0;
  position = Position{nullptr, static_cast<int>(number - 1)};
  if (number == 0) return 1;
  bool sameFileStructure = false;
  if (!reader->Read(sameFileStructure)) return 0;
  if (!sameFileStructure) return ReadFileStructure(reader, position);
  position.helper = reader->Helper();
  return 1;
}

int QvProductOccurenceToSerialize::ReadFileStructure(QvDeserialization* reader,
                                                     Position& position) {
  QvSerializationUUID uuid;
  if (!uuid.DeserializeCompressed(reader)) return 0;
  const QvDeserializationHelper& helper = *reader->Helper();
  position.helper = helper.GetHelperAtIndex(helper.FindInAllHelpers(uuid));
  return position.helper ? 1 : reader->Fail();
}

// The occurrence at a position: none when its list, or its entry, is yet to be read.
int QvProductOccurenceToSerialize::GetFromInfo(QvDeserialization* reader, const Position& position,
                                               QvPtr<QvProductOccurence>& occurence) {
  occurence = nullptr;
  if (position.index == -1) return 1;
  const unsigned int index = position.index;
  const unsigned int announced = position.helper->ProductOccurenceCount();
  if (announced > 0 && index >= announced) return reader->Fail();
  const auto& occurences = position.helper->ProductOccurences();
  if (index < occurences.GetSize()) occurence = occurences[index].m_occurence;
  return 1;
}

int QvProductOccurenceToSerialize::DeserializeAllReferences2(QvDeserialization* reader) {
  QvDeserializationHelper& helper = *reader->Helper();
  unsigned int partNumber = 0;
  Position prototypePosition;
  Position externalPosition;
  QvTArray<unsigned int> sons;
  if (!reader->Read(partNumber)) return 0;
  if (!ReadPosition(reader, prototypePosition)) return 0;
  if (!ReadPosition(reader, externalPosition)) return 0;
  if (!reader->ReadValues(sons)) return 0;

  if (partNumber > helper.PartDefinitions().GetSize()) return reader->Fail();
  if (partNumber > 0) {
    const auto& part = helper.PartDefinitions()[partNumber - 1].m_occurence;
    if (part) m_occurence->SetPart(part->Part());
  }
  QvPtr<QvProductOccurence> prototype;
  QvPtr<QvProductOccurence> external;
  if (!GetFromInfo(reader, prototypePosition, prototype)) return 0;
  if (!GetFromInfo(reader, externalPosition, external)) return 0;
  m_occurence->SetProductPrototypeData(prototype);
  m_occurence->SetExternal(external);

  // A son that is yet to be read leaves its place empty.
  for (unsigned int son : sons) {
    if (son >= helper.ProductOccurenceCount()) return reader->Fail();
    const auto& occurences = helper.ProductOccurences();
    const bool isRead = son < occurences.GetSize();
    m_occurence->AddProductOccurence(isRead ? occurences[son].m_occurence : nullptr);
  }
  return 1;
}

int QvProductOccurenceToSerialize::DeserializeRootReference2(QvDeserialization* reader) {
  if (!ReadFileStructure(reader, m_root)) return 0;
  unsigned int number = 0;
  if (!reader->get_unsigned_integer(&number) || number == 0) return reader->Fail();
  m_root.index = static_cast<int>(number - 1);
  return reader->Read(m_rootIsActive);
}

QvPtr<QvProductOccurence> QvProductOccurenceToSerialize::GetRootFromInfo() const {
  if (!m_root.helper) return nullptr;
  const auto& occurences = m_root.helper->ProductOccurences();
  const bool exists = static_cast<unsigned int>(m_root.index) < occurences.GetSize();
  return exists ? occurences[m_root.index].m_occurence : nullptr;
}

void QvProductOccurenceToSerialize::AnnounceTessellation() const {
  if (m_occurence && m_occurence->PartData()) {
    QvProductTessellation::Announce(*m_occurence->PartData());
  }
}

int QvProductOccurenceToSerialize::ReadingPostTreatment2(QvDeserialization* reader) {
  if (!m_occurence || !m_occurence->PartData()) return 0;
  if (const QvInfoLoadFile* info = reader->InfoLoadFile()) {
    m_occurence->PartData()->ReadingPostTreatment(info->ReadParameters());
  } else {
    m_occurence->PartData()->CalculateTessellation();
  }
  return 1;
}
