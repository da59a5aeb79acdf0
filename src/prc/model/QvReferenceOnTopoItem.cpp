/*
 * Reads a reference to a topological item from a PRC stream and translates the stored item type
 * into the runtime one. The body is not looked up while reading: Deserialize2 registers its
 * context and body indices with the helper of the file that holds it, and does not set m_body
 * itself.
 */
#include "prc/model/QvReferenceOnTopoItem.h"

#include "brep/QvBrepData.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvSerializationUUID.h"

QvBrepData* QvReferenceOnTopoItem::ReferenceBrepData() const { return m_body; }

unsigned int QvReferenceOnTopoItem::TopoItemTypeFromFile(unsigned int prcType) {
  static const struct {
    unsigned int stored;
    unsigned int runtime;
  } kinds[] = {
      {kPrcTopoContext, kTypeTopoContext},
      {kPrcMultipleVertex, kTypeMultipleVertex},
      {kPrcUniqueVertex, kTypeVertex},
      {kPrcWireEdge, kTypeWireEdge},
      {kPrcEdge, kTypeEdge},
      {kPrcCoEdge, kTypeCoEdge},
      {kPrcLoop, kTypeLoop},
      {kPrcFace, kTypeFace},
      {kPrcShell, kTypeShell},
      {kPrcConnex, kTypeConnex},
      {kPrcSingleWireBody, kTypeSingleWireBody},
      {kPrcBrepData, kTypeBrepData},
      {kPrcWireBody, kTypeWireBody},
  };
  for (const auto& kind : kinds) {
    if (kind.stored == prcType) return kind.runtime;
  }
  // Marks a stored type that is not in the table; reading goes on with this value.
  return 0xFFFFFFFF;
}

int QvReferenceOnTopoItem::Deserialize2(QvDeserialization* reader) {
  // Files up to version 7045 carry no type here, so m_itemType keeps its earlier value.
  if (reader->FileVersion() > 7045) {
    unsigned int type = 0;
    if (!reader->Read(type)) return 0;
    m_itemType = TopoItemTypeFromFile(type);
  }
  bool isPresent = false;
  if (!reader->Read(isPresent)) return 0;
  if (isPresent) {
    bool isInThisFile = false;
    if (!reader->Read(isInThisFile)) return 0;
    QvSerializationUUID file;
    QvDeserializationHelper* owner = reader->Helper();
    if (!isInThisFile) {
      if (!file.DeserializeCompressed(reader)) return 0;
      // The indices below count within the other file, so its helper must be found first; without
      // one the reading fails.
      owner = owner->GetHelperAtIndex(owner->FindInAllHelpers(file));
      if (!owner) return reader->Fail();
    }
    unsigned int context = 0;
    unsigned int body = 0;
    if (!reader->Read(context, body)) return 0;
    owner->AddNeedBodyPtrOnContext(context, body, this);

    if (!reader->ReadValues(m_itemData)) return 0;
  }
  return reader->CheckSchemaForNewData(kPrcReferenceOnTopoItem);
}
