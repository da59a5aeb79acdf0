/*
 * Reads the entries of a file structure and links occurrences by the numbers stored in them.
 * References are linked at once if all that they name is there and linked already; otherwise they
 * are kept in m_waiting. Once all file structures are read, LinkWaiting works through what is
 * left, targets first. Root references use the same Position and Find, but are looked up only when
 * somebody asks for the root.
 */
#include "prc/model/QvProductOccurenceToSerialize.h"

#include <utility>
#include <vector>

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
    // m_occurence must be set by now, since DeserializeAllReferences2 runs as part of this reading
    // and links it.
    const QvScopedValue current(reader->Helper()->CurrentOccurence(), this);
    return m_occurence->Deserialize2(reader);
  });
}

// Reads the number of an occurrence, counted from 1, and where it has one its file structure.
int QvProductOccurenceToSerialize::ReadPosition(QvDeserialization* reader, Position& position) {
  unsigned int number = 0;
  if (!reader->Read(number)) return 0;
  // Number 5 becomes index 4. Number 0 wraps to -1 and leaves the helper null, which stands for no
  // reference.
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

// Null when the list, or the entry, is yet to be read.
QvProductOccurenceToSerialize* QvProductOccurenceToSerialize::Find(const Position& position) {
  if (!position.helper) return nullptr;
  auto& occurences = position.helper->ProductOccurences();
  // As an unsigned number, an index of -1 is beyond the end of the list.
  const bool isRead = static_cast<unsigned int>(position.index) < occurences.GetSize();
  return isRead ? &occurences[position.index] : nullptr;
}

int QvProductOccurenceToSerialize::DeserializeAllReferences2(QvDeserialization* reader) {
  QvDeserializationHelper& helper = *reader->Helper();
  unsigned int partNumber = 0;
  References references;
  references.helper = &helper;
  if (!reader->Read(partNumber)) return 0;
  if (!ReadPosition(reader, references.prototype)) return 0;
  if (!ReadPosition(reader, references.external)) return 0;
  if (!reader->ReadValues(references.sons)) return 0;

  // Part numbers count from 1: with three parts, 3 is the last valid number, and 0 means no part.
  if (partNumber > helper.PartDefinitions().GetSize()) return reader->Fail();
  if (partNumber > 0) {
    const auto& part = helper.PartDefinitions()[partNumber - 1].m_occurence;
    if (part) m_occurence->SetPart(part->Part());
  }
  bool mustWait = false;
  for (int i = 0; i < references.GetSize(); ++i) {
    const Position position = references[i];
    if (!position.helper) continue;
    const unsigned int index = position.index, announced = position.helper->ProductOccurenceCount();
    // A count of 0 tells nothing about the length of the list, so the index passes here and it is
    // left to Find whether there is such an entry.
    if (announced > 0 && index >= announced) return reader->Fail();
    const QvProductOccurenceToSerialize* const named = Find(position);
    // A target that waits has no links yet, so a ring through it would go unnoticed if this one
    // were linked now.
    mustWait |= !named || named->m_waiting;
  }
  if (mustWait) m_waiting = std::make_unique<References>(std::move(references));
  else Link(references);
  return 1;
}

// Those that wait still, when it is the turn of this one, lead back to it.
bool QvProductOccurenceToSerialize::Link(const References& references) {
  bool isComplete = true;
  const auto find = [&](const Position& position) -> QvPtr<QvProductOccurence> {
    const QvProductOccurenceToSerialize* const named = Find(position);
    if (named && !named->m_waiting) return named->m_occurence;
    // A position without a helper names nothing, so nothing is missing there.
    isComplete &= !position.helper;
    return nullptr;
  };
  isComplete &= !QvFailed(m_occurence->SetProductPrototypeData(find(references.prototype)));
  isComplete &= !QvFailed(m_occurence->SetExternal(find(references.external)));
  // A son that is missing leaves its place empty.
  for (int i = 2; i < references.GetSize(); ++i) {
    isComplete &= m_occurence->AddProductOccurence(find(references[i])) >= 0;
  }
  return isComplete;
}

// An occurrence is linked to others that are complete, so that it can tell whether a link would
// lead back.  Those that wait may be a million in a row: they are followed in a loop, each link
// once.
bool QvProductOccurenceToSerialize::LinkWaiting() {
  // If A waits for B and B for C, the path grows to A, B, C and is linked from its end: C, B, A.
  // For an entry that does not wait the path stays empty and the result is true.
  bool isComplete = true;
  std::vector<QvProductOccurenceToSerialize*> path;
  if (m_waiting) path.push_back(this);
  while (!path.empty()) {
    QvProductOccurenceToSerialize& last = *path.back();
    References& references = *last.m_waiting;
    // There are at least two references, prototype and external, so visited is above 0 from the
    // first step of an entry on. That marks it as being on the path: neither a ring nor an entry
    // that names itself can push it twice.
    if (references.visited < references.GetSize()) {
      QvProductOccurenceToSerialize* const next = Find(references[references.visited++]);
      const bool isNew = next && next->m_waiting && next->m_waiting->visited == 0;
      if (isNew) path.push_back(next);
      continue;
    }
    // m_waiting is still set during this call, so that Link leaves out references to the entry
    // itself and to those below it on the path. Resetting it destroys references, which must not
    // be used afterwards.
    isComplete &= last.Link(references);
    last.m_waiting = nullptr;
    path.pop_back();
  }
  return isComplete;
}

int QvProductOccurenceToSerialize::DeserializeRootReference2(QvDeserialization* reader) {
  if (!ReadFileStructure(reader, m_root)) return 0;
  unsigned int number = 0;
  // A root has to name an occurrence, so 0 is an error here, unlike in ReadPosition.
  if (!reader->get_unsigned_integer(&number) || number == 0) return reader->Fail();
  m_root.index = static_cast<int>(number - 1);
  return reader->Read(m_rootIsActive);
}

QvPtr<QvProductOccurence> QvProductOccurenceToSerialize::GetRootFromInfo() const {
  const QvProductOccurenceToSerialize* const root = Find(m_root);
  return root ? root->m_occurence : nullptr;
}

void QvProductOccurenceToSerialize::AnnounceTessellation() const {
  if (m_occurence && m_occurence->PartData()) {
    QvProductTessellation::Announce(*m_occurence->PartData());
  }
}

int QvProductOccurenceToSerialize::ReadingPostTreatment2(QvDeserialization* reader) {
  if (!m_occurence || !m_occurence->PartData()) return 0;
  // Without load information there are no read parameters to follow, and the tessellation is
  // calculated directly.
  if (const QvInfoLoadFile* info = reader->InfoLoadFile()) {
    m_occurence->PartData()->ReadingPostTreatment(info->ReadParameters());
  } else {
    m_occurence->PartData()->CalculateTessellation();
  }
  return 1;
}
