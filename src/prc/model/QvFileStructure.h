#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "prc/model/QvFileStructureGlobals.h"
#include "prc/model/QvFileStructureSection.h"
#include "prc/model/QvPRCBase.h"
#include "prc/reading/QvSerializationUUID.h"

class QvProductOccurence;
class QvReadParameters;

/// One of the structures that a file consists of.  Its five sections are read in the order in
/// which they stand here, each from a compressed block of its own.
class QvFileStructure
    : public QvKind<QvFileStructure, QvPRCBase, kTypeModelFile, kPrcFileStructure> {
 public:
  QvFileStructure();
  ~QvFileStructure() override;
  QvFileStructure(const QvFileStructure&) = delete;
  QvFileStructure& operator=(const QvFileStructure&) = delete;

  const QvSerializationUUID& FileStructureUUID() const { return m_uuid; }
  void SetFileStructureUUID(const QvSerializationUUID& uuid) { m_uuid = uuid; }
  const QvSerializationUUID& ApplicationUUID() const { return m_applicationUUID; }
  void SetApplicationUUID(const QvSerializationUUID& uuid) { m_applicationUUID = uuid; }

  QvFileStructureGlobals& FileStructureGlobals() { return m_globals; }
  QvFileStructureTree& FileStructureTree() { return m_tree; }
  QvFileStructureTessellation& FileStructureTessellation() { return m_tessellation; }
  QvFileStructureGeometry& FileStructureGeometry() { return m_geometry; }
  QvFileStructureExtraGeometry& FileStructureExtraGeometry() { return m_extraGeometry; }

  /// Its root occurrences.
  QvSArray<QvPtr<QvProductOccurence>>& ProductOccurences() { return m_occurences; }
  /// All that they lead to within the file structure, each occurrence once (see CollectOccurences).
  void CollectAll(QvSArray<QvPtr<QvProductOccurence>>& occurences,
                  QvTArray<int>* partIndexes = nullptr) const;

  /// The first identifier that is free for a new entity; 1 before the file was read.
  unsigned int NextAvailableIndex() const { return m_nextAvailableIndex; }
  void SetNextAvailableIndex(unsigned int index) { m_nextAvailableIndex = index; }

  /// Prepares all parts for display that were not yet, with these settings, which become those of
  /// the globals.  An import prepares its parts by itself.  0, or a status.
  enum_QvStatus ReadingPostTreatment(const QvReadParameters& readParameters);

  // See QvPRCAllBase.  Stands within the tree section.
  int Deserialize2(QvDeserialization* reader) override;
  /// The places of the root occurrences in the file structure's list.
  const QvTArray<unsigned int>& RootIndexes() const { return m_rootIndexes; }

 private:
  QvSerializationUUID m_uuid;
  QvSerializationUUID m_applicationUUID;
  QvSArray<QvPtr<QvProductOccurence>> m_occurences;
  QvTArray<unsigned int> m_rootIndexes;
  unsigned int m_nextAvailableIndex = 1;
  QvFileStructureGlobals m_globals;
  QvFileStructureTree m_tree;
  QvFileStructureTessellation m_tessellation;
  QvFileStructureGeometry m_geometry;
  QvFileStructureExtraGeometry m_extraGeometry;
};
