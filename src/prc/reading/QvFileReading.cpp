// Reads a whole file, once and from front to back: the headers as plain words, the sections of each
// file structure as compressed blocks behind its header, and last the model, which ties the file
// structures together.  Start at QvDeserializationHelper::DeserializePRC.

#include <algorithm>
#include <new>
#include <unordered_set>

#include "foundation/QvCoarsening.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/model/QvFileStructure.h"
#include "prc/model/QvModelFile.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvInfoLoadFile.h"
#include "prc/reading/QvReadParameters.h"
#include "prc/reading/QvSerializationHeader.h"
#include "prc/reading/QvVersatileIoAndProgress.h"

// A part of an uncompressed file.  Its size is a claim, so it is read piece by piece.
static constexpr unsigned int kBytesAtOnce = 1000000;

int QvDeserialization::ReadUncompressedFiles() {
  unsigned int count = 0;
  if (!get_unsigned_integer_32_header(&count)) return Fail();
  for (unsigned int i = 0; i < count; ++i) {
    unsigned int size = 0;
    if (!get_unsigned_integer_32_header(&size)) return Fail();
    const auto bytes = std::make_shared<std::vector<unsigned char>>();
    while (bytes->size() < size) {
      const std::size_t begin = bytes->size();
      bytes->resize(std::min<std::size_t>(size, begin + kBytesAtOnce));
      if (!get_block_header(bytes->size() - begin, bytes->data() + begin)) return Fail();
    }
    m_helper->UncompressedFiles().push_back(bytes);
  }
  return 1;
}

// The part in which all headers are alike.  The file structure keeps the identifiers for whoever
// looks at the model.
static int stReadHeader(QvDeserialization& reader) {
  QvDeserializationHelper& helper = *reader.Helper();
  QvSerializationHelperInformation& information = helper.Information();
  if (!QvSerializationHeader::Deserialize(&reader, helper.Config(), information,
                                          reader.InfoLoadFile())) {
    return 0;
  }
  information.FileStructure()->SetFileStructureUUID(information.FileStructureUUID());
  information.FileStructure()->SetApplicationUUID(information.ApplicationUUID());
  return 1;
}

int QvDeserialization::ReadFileStructureHeader() {
  return stReadHeader(*this) && ReadUncompressedFiles();
}

int QvDeserialization::ReadPRCHeader() {
  QvSerializationHelperInformation& model = m_helper->Information();
  model.SetFileStructure(new QvFileStructure);
  if (!stReadHeader(*this)) return 0;

  auto& structures = m_helper->m_fileStructures;
  unsigned int count = 0;
  if (!get_unsigned_integer_32_header(&count)) return Fail();
  for (unsigned int i = 0; i < count; ++i) {
    auto structure = std::make_unique<QvDeserializationHelper>();
    structure->m_parent = m_helper;
    structure->SetCreateZentrixNames(m_helper->CreateZentrixNames());
    structure->Information().SetFileStructure(new QvFileStructure);
    if (!structure->Information().DeserializeUncompressed(this)) return 0;
    m_helper->m_fileStructuresByUUID.emplace(structure->Information().FileStructureUUID(), i);
    structures.push_back(std::move(structure));
  }

  unsigned int start = 0;
  unsigned int end = 0;
  if (!get_unsigned_integer_32_header(&start)) return Fail();
  if (!get_unsigned_integer_32_header(&end)) return Fail();
  const unsigned int size = end - start;
  model.StartOffsets() = QvTArray<unsigned int>(1, &start);
  model.SizesForUncompress() = QvTArray<unsigned int>(1, &size);
  for (unsigned int i = 0; i < count; ++i) {
    const bool isLast = i + 1 == count;
    structures[i]->Information().CalculateSizesForUncompress(
        isLast ? start : structures[i + 1]->Information().StartOffsets()[0]);
  }
  return ReadUncompressedFiles();
}

int QvDeserializationHelper::DeserializePRC(QvDeserialization* reader, QvModelFile* modelFile) {
  QvDeserialization file(reader->GenericDeserialization().Clone());
  file.CreateLocal(*reader, this);
  int isRead = 0;
  try {
    isRead = DeserializeFile(file, modelFile);
  } catch (const std::bad_alloc&) {
    file.Fail(kReadErrorNoObject);
  } catch (...) {
    // A broken invariant, here or in a library that records are checked with.
    file.Fail();
  }
  if (!isRead) file.PrintLastError();
  return isRead;
}

// Only the sizes of the blocks count, and the first one begins where the device stands.  A host may
// hand out a piece of a larger file, and the offsets in the header count from that one's start.
static void stExpectBlocks(QvDeserialization& reader, const QvTArray<unsigned int>& sizes) {
  const long long start = reader.GenericDeserialization().Tell();
  reader.SetBlockSizesAndOffset(static_cast<unsigned int>(start), sizes);
}

int QvDeserializationHelper::DeserializeFile(QvDeserialization& file, QvModelFile* modelFile) {
  if (!file.ReadPRCHeader()) return 0;
  CreateHelperForUserData();

  QvVersatileIoAndProgress progress;
  if (m_fileStructures.size() != 1) progress.SetSize(m_fileStructures.size());
  for (const auto& structure : m_fileStructures) {
    theCoarsening.Announce(structure->Information().FileStructure().Value());
  }
  for (const auto& structure : m_fileStructures) {
    const QvCutting cutting(QvCoarsening::kFileStructure,
                            structure->Information().FileStructure().Value());
    if (!structure->DeserializeFileStructure(&file) || file.MustBreak()) return 0;
    progress.Progress();
  }
  for (const auto& structure : m_fileStructures) structure->m_contexts.ResolveReferencesToBodies();
  bool isComplete = LinkWaitingOccurences();
  if (!LinkWaitingReferences(isComplete)) return file.Fail();
  if (!isComplete) {
    file.Fail();
    file.PrintLastError();
  }

  stExpectBlocks(file, m_information.SizesForUncompress());
  if (file.FileVersion() > 7093 && !m_schemaMap.Deserialize2(&file)) return 0;
  if (!file.DeserializeModelFileData(modelFile)) return 0;
  file.Flush();
  return 1;
}

// From the last one on, which is the root in most files.  Where links lead back, this one is shown
// with all that stands below.
bool QvDeserializationHelper::LinkWaitingOccurences() {
  bool isComplete = true;
  for (auto structure = m_fileStructures.rbegin(); structure != m_fileStructures.rend();
       ++structure) {
    auto& occurences = (*structure)->m_productOccurences;
    for (unsigned int i = occurences.GetSize(); i > 0; --i) {
      isComplete &= occurences[i - 1].LinkWaiting();
    }
  }
  return isComplete;
}

// False when a list has an entry that leads nowhere even now.  Other names stay without their
// target: then a color, a filter or a link of a view lacks something, and the file is not complete.
// But a note shows all the same when what it is about is gone, and a link that still has its entity
// needs no occurrence.
bool QvDeserializationHelper::LinkWaitingReferences(bool& isComplete) {
  std::unordered_set<const QvPRCAllBase*> lostLinks;
  for (const WaitingLink& waiting : m_waitingLinks) {
    if (QvPRCAllBase* const entity = waiting.helper->GetEntityByIdentifier(waiting.id)) {
      waiting.link(*entity);
    } else if (waiting.owner->IsKindOf(kTypeMarkupLinkedItem)) {
      lostLinks.insert(waiting.owner);
    } else {
      isComplete = false;
    }
  }
  return std::all_of(m_waitingLists.begin(), m_waitingLists.end(), [&](const WaitingLink& waiting) {
    QvPRCAllBase* const entity = waiting.helper->GetEntityByIdentifier(waiting.id);
    if (!entity) return false;
    waiting.link(*entity);
    const auto* const link = QvCast<QvMarkupLinkedItem>(entity);
    isComplete &= lostLinks.count(entity) == 0 || (link && link->Reference());
    return true;
  });
}

// One compressed block: a type code, and the section when the code is the expected one.
static int stReadSection(QvDeserialization& reader, QvPRCBase& section) {
  const int isRead = reader.ReadTyped(section.GetSerializationType2(),
                                      [&] { return section.Deserialize2(&reader); });
  reader.Flush();
  return isRead;
}

int QvDeserializationHelper::DeserializeFileStructure(QvDeserialization* parent) {
  QvDeserialization reader(parent->GenericDeserialization().Clone());
  reader.CreateLocal(*parent, this);
  const int isRead = DeserializeSections(reader);
  // Some records stand although a part of them is damaged: the user hears of it all the same.
  reader.PrintLastError();
  return isRead;
}

// The place of the geometry among the blocks.
static constexpr int kGeometryBlock = 3;

int QvDeserializationHelper::DeserializeSections(QvDeserialization& reader) {
  if (!reader.ReadFileStructureHeader()) return 0;
  CreateHelperForUserData();
  const QvTArray<unsigned int>& sizes = m_information.SizesForUncompress();
  stExpectBlocks(reader, sizes);

  QvFileStructure& structure = *m_information.FileStructure();
  if (!m_schemaMap.Deserialize2(&reader)) return 0;
  if (!stReadSection(reader, structure.FileStructureGlobals())) return 0;
  if (!stReadSection(reader, structure.FileStructureTree())) return 0;
  if (!stReadSection(reader, structure.FileStructureTessellation())) return 0;

  if (sizes.GetSize() <= kGeometryBlock) return reader.Fail();
  const bool isNeeded = NeedsGeometry(reader.InfoLoadFile());
  if (isNeeded && !ReadGeometry(reader)) return 0;
  // Some hosts answer with the new position.  Where the seek failed, the next block does too.
  reader.Seek(isNeeded ? 0 : sizes[kGeometryBlock], kSeekFromCurrent);
  if (reader.FileVersion() > 7044) {
    if (!stReadSection(reader, structure.FileStructureExtraGeometry())) return 0;
  }
  for (const QvProductOccurenceToSerialize& part : m_partDefinitions) part.AnnounceTessellation();
  for (QvProductOccurenceToSerialize& part : m_partDefinitions) part.ReadingPostTreatment2(&reader);
  return 1;
}

// Damage here costs the bodies that are not read yet, and not the file.  So the section has a
// reader of its own, which knows no other block: it cannot run on into the next section.
int QvDeserializationHelper::ReadGeometry(QvDeserialization& reader) {
  QvDeserialization geometry(reader.GenericDeserialization().Clone());
  geometry.CreateLocal(reader, this);
  const unsigned int size = m_information.SizesForUncompress()[kGeometryBlock];
  stExpectBlocks(geometry, QvTArray<unsigned int>(1, &size));
  try {
    stReadSection(geometry, m_information.FileStructure()->FileStructureGeometry());
  } catch (const std::bad_alloc&) {
    throw;
  } catch (...) {
    geometry.Fail();
    geometry.Flush();
  }
  if (geometry.LastError() != kReadErrorNone) reader.Fail(geometry.LastError());
  return reader.MustBreak() ? 0 : 1;
}

bool QvDeserializationHelper::NeedsGeometry(const QvInfoLoadFile* info) const {
  const bool keepsGeometry = !info || info->ReadParameters().GraphicParameters()
                                              .KeepGeometryOption() < kReleaseTessellatedGeometry;
  return keepsGeometry || !m_contexts.HaveAllTessellation();
}

// The file structures in the order that the model gives them.
static int stReadFileStructurePositions(QvDeserialization& reader, QvModelFile& model) {
  const QvDeserializationHelper& helper = *reader.Helper();
  int count = 0;
  while (helper.GetHelperAtIndex(count)) ++count;
  model.FileStructures().SetSize(count);
  for (int i = 0; i < count; ++i) {
    unsigned int position = 0;
    if (!reader.Read(position)) return 0;
    if (position >= static_cast<unsigned int>(count)) return reader.Fail();
    model.FileStructures()[position] = helper.GetHelperAtIndex(i)->Information().FileStructure();
  }
  return 1;
}

static int stReadModelFile(QvDeserialization& reader, QvModelFile& model) {
  QvDeserializationHelper& helper = *reader.Helper();
  model.SetNameVal(nullptr);
  if (!model.QvPRCBase::Deserialize2(&reader)) return 0;
  FillVersionWithAttributes(model, helper.Config());
  if (!model.DefaultProductInformation().DeserializeUnit2(&reader)) return 0;

  auto& roots = helper.RootReferences();
  const auto readRoot = [&] {
    roots.Add(QvProductOccurenceToSerialize());
    return roots[roots.GetSize() - 1].DeserializeRootReference2(&reader);
  };
  if (!reader.ReadList(readRoot)) return 0;
  model.RootFileStructure() = helper.Information().FileStructure();
  if (!stReadFileStructurePositions(reader, model)) return 0;
  for (const QvProductOccurenceToSerialize& root : roots) {
    const QvPtr<QvProductOccurence> occurence = root.GetRootFromInfo();
    if (!occurence) return reader.Fail();
    model.AddProductOccurence(occurence, root.RootIsActive());
  }
  return reader.EndRecord(kPrcModelFile, QvDeserialization::kUserDataTolerated);
}

int QvDeserialization::DeserializeModelFileData(QvModelFile* modelFile) {
  return ReadTyped(kPrcModelFile, [&] { return stReadModelFile(*this, *modelFile); });
}
