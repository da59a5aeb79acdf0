#include "prc/model/QvReferenceOnTopoItem.h"

#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvSerializationUUID.h"

unsigned int QvReferenceOnTopoItem::TopoItemTypeFromFile(unsigned int prcType) {
  static const struct {
    unsigned int stored;
    unsigned int runtime;
  } kinds[] = {
      {141, 1000014},  // context
      {143, 1000003},  // vertex, of several points
      {144, 1000002},  // vertex
      {145, 1000017},  // edge of a wire
      {146, 1000006},  // edge
      {147, 1000007},  // coedge
      {148, 1000008},  // loop
      {149, kTypeFace},
      {150, 1000010},  // shell
      {151, 1000011},  // connected shells
      {153, 1000018},  // body of a single wire
      {154, kTypeBrepData},
      {157, 1000019},  // body of wires
  };
  for (const auto& kind : kinds) {
    if (kind.stored == prcType) return kind.runtime;
  }
  return 0xFFFFFFFF;
}

int QvReferenceOnTopoItem::Deserialize2(QvDeserialization* reader) {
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
