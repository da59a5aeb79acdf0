#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "prc/reading/QvFileUUIDStatus.h"
#include "prc/reading/QvSerializationUUID.h"

class QvFileStructure;
class QvgDeserialization;

/// Where the data of one file structure lies in the file, and which object receives it.
///
/// Offset 0 is the start of the file structure's header; each further one starts a section, a
/// compressed block.  The sections follow each other, so their sizes are the distances.
class QvSerializationHelperInformation {
 public:
  const QvPtr<QvFileStructure>& FileStructure() const { return m_fileStructure; }
  void SetFileStructure(const QvPtr<QvFileStructure>& structure) { m_fileStructure = structure; }

  const QvSerializationUUID& FileStructureUUID() const { return m_fileStructureUUID; }
  void SetFileStructureUUID(const QvSerializationUUID& uuid) { m_fileStructureUUID = uuid; }
  const QvSerializationUUID& ApplicationUUID() const { return m_applicationUUID; }
  void SetApplicationUUID(const QvSerializationUUID& uuid) { m_applicationUUID = uuid; }

  /// What the table of the file's header says about where the file structure belongs.
  const QvFileUUIDStatus& FileUUIDStatus() const { return m_fileUUIDStatus; }

  QvTArray<unsigned int>& StartOffsets() { return m_startOffsets; }
  const QvTArray<unsigned int>& StartOffsets() const { return m_startOffsets; }
  QvTArray<unsigned int>& SizesForUncompress() { return m_sizes; }
  const QvTArray<unsigned int>& SizesForUncompress() const { return m_sizes; }

  /// Reads the file structure's entry in the table of the file's header: identifier and offsets.
  /// An entry without a section is refused.
  int DeserializeUncompressed(QvgDeserialization* reader);

  /// Derives the sizes from the offsets; the last section runs to `end`.  A section that ends
  /// before it starts gets a size near 4 GiB, and fails when it is reached: many files have odd
  /// offsets where nobody reads.
  void CalculateSizesForUncompress(unsigned int end);

 private:
  QvPtr<QvFileStructure> m_fileStructure;
  QvSerializationUUID m_fileStructureUUID;
  QvSerializationUUID m_applicationUUID;
  QvFileUUIDStatus m_fileUUIDStatus;
  QvTArray<unsigned int> m_startOffsets;
  QvTArray<unsigned int> m_sizes;
};
