#pragma once

#include <functional>
#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvString.h"
#include "prc/model/QvProductOccurenceToSerialize.h"
#include "prc/reading/QvContextSerializationHelper.h"
#include "prc/reading/QvGraphicsDeserializationHelper.h"
#include "prc/reading/QvMarkupSerializationHelper.h"
#include "prc/reading/QvReferencesSerializationHelper.h"
#include "prc/reading/QvSerializationConfig.h"
#include "prc/reading/QvSerializationHelperInformation.h"
#include "prc/reading/QvUniqueIdForPdf.h"
#include "prc/reading/QvgSchemaMap.h"
#include "tessellation/data/QvTessellationSerializationHelper.h"

class QvDeserialization;
class QvInfoLoadFile;
class QvModelFile;
class QvPRCAllBase;
class QvProductMarkupSerializationHelper;

/// What must outlive the reading of a single record: the maps from a file structure's own indexes
/// to the session's tables, the entities by identifier, references that wait for their target,
/// the versions, and where the data lies.
///
/// One import has a tree of them: the top one knows the file, and owns one for each file
/// structure.
class QvDeserializationHelper {
 public:
  QvDeserializationHelper();
  ~QvDeserializationHelper();
  QvDeserializationHelper(const QvDeserializationHelper&) = delete;
  QvDeserializationHelper& operator=(const QvDeserializationHelper&) = delete;

  /// Reads a whole file into `modelFile`.  1, or 0 with the reader's load-file record filled.
  int DeserializePRC(QvDeserialization* reader, QvModelFile* modelFile);

  QvSerializationConfig& Config() { return m_config; }
  const QvSerializationConfig& Config() const { return m_config; }
  QvSerializationHelperInformation& Information() { return m_information; }
  const QvSerializationHelperInformation& Information() const { return m_information; }
  QvgSchemaMap& SchemaMap() { return m_schemaMap; }

  /// From here on entities are registered, and resources are kept apart by file structure.
  void CreateHelperForUserData();
  bool IsUserData() const { return !m_registersEntities; }

  /// With it every registered entity gets the name that GetNameFromIdentifier makes.
  void SetCreateZentrixNames(bool value) { m_createZentrixNames = value; }
  bool CreateZentrixNames() const { return m_createZentrixNames; }

  // From a file structure's own index to the session's; -1 (for styles 0xFFFF) when there is none.
  unsigned short GetLineStyleFromIndex(unsigned int index) const;  // counts from 1, 0 is none
  int GetNativeMaterialToSet(int index) const {
    return m_graphicsMaps.GetNativeMaterialToSet(index);
  }
  QvGraphicsDeserializationHelper& GraphicsMaps() { return m_graphicsMaps; }
  QvTArray<int>& CoordinateSystemMap() { return m_coordinateSystemMap; }
  QvTArray<int>& NewColorIndex() { return m_colorMap; }  // three entries a colour

  /// Makes an entity known to later references, right after its base record was read.  The
  /// table holds it, unless nobody counts it: then it is a value of its owner, and stays unknown.
  int AddEntityByIdentifier(QvPRCAllBase* entity);
  /// The entity that an identifier names, in any file structure of the file; null for none.
  QvPRCAllBase* GetEntityByIdentifier(const QvUniqueIdForPdf& id);
  /// The name, ".", and the text form of the identifier; empty without an identifier.
  QvString GetNameFromIdentifier(const QvPRCAllBase& entity) const;
  /// The entity that such a name belongs to, or null.
  QvPRCAllBase* CheckFromUniqueName(const QvString& name);
  /// References find `entity` from now on where they found `old`, an entity of this file structure
  /// with the same type and identifier.  0, or -1 with nothing changed.
  int ReplaceDeserializedEntityForReference(QvPRCAllBase* entity, const QvPRCAllBase* old) {
    return m_entities.ReplaceDeserializedEntity(entity, old, InvalidIdentifier());
  }

  /// `owner` names an entity that is yet to be read: `link` gets it behind the last file structure.
  /// What is listed must exist by then, or the file fails.  Lists come after all other links, since
  /// they may copy these.
  void LinkLater(QvPRCAllBase* owner, const QvUniqueIdForPdf& id,
                 const std::function<void(QvPRCAllBase&)>& link, bool isList = false);
  bool IsAnyWaiting() const;

  // References by index to what a later section holds.
  void AddNeedTessPtr(unsigned int index, QvPRCAllBase* entity);  // counts from 1, 0 is none
  void AddNeedBodyPtrOnContext(unsigned int context, unsigned int body, QvPRCAllBase* entity);
  QvTessellationSerializationHelper& TessellationHelper() { return m_tessellations; }
  QvContextSerializationHelper& ContextHelper() { return m_contexts; }
  QvMarkupSerializationHelper& MarkupHelper() { return m_markups; }

  /// The file structures of the file.  Any helper of the tree answers.
  int FindInAllHelpers(const QvSerializationUUID& uuid) const;      // its position, or -1
  QvDeserializationHelper* GetHelperAtIndex(int index) const;        // null for none

  /// The places of the file structures that this one names.
  QvTArray<unsigned int>& IndexesSonHelpers() { return m_indexesSonHelpers; }

  /// One record for each part and occurrence of the file structure, in file order.
  QvSArray<QvProductOccurenceToSerialize>& PartDefinitions() { return m_partDefinitions; }
  QvSArray<QvProductOccurenceToSerialize>& ProductOccurences() { return m_productOccurences; }
  /// How many occurrences the file structure announces: those not read yet count.
  unsigned int& ProductOccurenceCount() { return m_productOccurenceCount; }
  QvSArray<QvProductOccurenceToSerialize>& RootReferences() { return m_rootReferences; }

  /// The files that stand uncompressed behind the header: pictures name them, from 1 up.
  std::vector<std::shared_ptr<const std::vector<unsigned char>>>& UncompressedFiles() {
    return m_uncompressedFiles;
  }
  /// The pixels of those that are deflated pictures, by the same number, as far as they were
  /// needed.
  std::unordered_map<unsigned int, std::shared_ptr<const std::vector<unsigned char>>>&
  InflatedFiles() {
    return m_inflatedFiles;
  }

  /// What is being read right now.  A scope sets it and puts the old value back:
  ///
  ///     const QvScopedValue scope(helper.CurrentMarkups(), this);
  QvProductMarkupSerializationHelper*& CurrentMarkups() { return m_currentMarkups; }
  QvProductOccurenceToSerialize*& CurrentOccurence() { return m_currentOccurence; }
  /// An entity that only stands for the start of a newer kind: no reference can mean it.
  const QvPRCAllBase*& CurrentParentData() { return m_currentParentData; }

 private:
  friend class QvDeserialization;
  int DeserializeFile(QvDeserialization& file, QvModelFile* modelFile);
  int DeserializeFileStructure(QvDeserialization* parent);
  bool LinkWaitingOccurences();
  bool LinkWaitingReferences(bool& isComplete);
  int DeserializeSections(QvDeserialization& reader);
  int ReadGeometry(QvDeserialization& reader);
  bool NeedsGeometry(const QvInfoLoadFile* info) const;
  unsigned int InvalidIdentifier() const;

  struct WaitingLink {
    QvDeserializationHelper* helper;  // of the file structure that names the entity
    QvPtr<QvPRCAllBase> owner;
    QvUniqueIdForPdf id;
    std::function<void(QvPRCAllBase&)> link;
  };

  QvGraphicsDeserializationHelper m_graphicsMaps;
  QvTArray<int> m_coordinateSystemMap;
  QvTArray<int> m_colorMap;
  QvReferencesSerializationHelper m_entities;
  QvMarkupSerializationHelper m_markups;
  QvContextSerializationHelper m_contexts;
  QvTessellationSerializationHelper m_tessellations;
  QvSerializationConfig m_config;
  QvSerializationHelperInformation m_information;
  QvgSchemaMap m_schemaMap;
  bool m_createZentrixNames = false;
  bool m_registersEntities = false;
  std::vector<std::shared_ptr<const std::vector<unsigned char>>> m_uncompressedFiles;
  std::unordered_map<unsigned int, std::shared_ptr<const std::vector<unsigned char>>>
      m_inflatedFiles;
  QvSArray<QvProductOccurenceToSerialize> m_productOccurences;
  unsigned int m_productOccurenceCount = 0;
  QvSArray<QvProductOccurenceToSerialize> m_partDefinitions;
  QvSArray<QvProductOccurenceToSerialize> m_rootReferences;
  std::vector<std::unique_ptr<QvDeserializationHelper>> m_fileStructures;  // the top one's
  std::map<QvSerializationUUID, int> m_fileStructuresByUUID;  // positions in the list above
  std::vector<WaitingLink> m_waitingLinks, m_waitingLists;    // the top one's, too
  QvTArray<unsigned int> m_indexesSonHelpers;
  QvDeserializationHelper* m_parent = nullptr;
  QvProductMarkupSerializationHelper* m_currentMarkups = nullptr;
  QvProductOccurenceToSerialize* m_currentOccurence = nullptr;
  const QvPRCAllBase* m_currentParentData = nullptr;
};
