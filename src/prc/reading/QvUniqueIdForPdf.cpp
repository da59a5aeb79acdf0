/*
 * Turns entity identifiers into hexadecimal text and back, and reads the references to entities
 * that a file holds. Both directions of the text keep one order: the four words of the file
 * structure, the type, the identifier. DeserializeUniqueId2 first settles the kind of a reference,
 * from the data or, in older files, from the stored type by the two eligibility checks. It then
 * looks the entity up through the reader's helper or reads a new QvReferenceOnTopoItem.
 */
#include "prc/reading/QvUniqueIdForPdf.h"

#include <string>

#include "foundation/QvTypeCodes.h"
#include "markup/QvProductMarkupSerializationHelper.h"
#include "prc/model/QvReferenceOnTopoItem.h"
#include "prc/model/QvStepEntityReference.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvSerializationCallback.h"
#include "prc/reading/QvgSerialization.h"

QvString QvUniqueIdForPdf::ConvertToString() const {
  QvTArray<unsigned char> bytes;
  QvWriteStreamDeviceBuffer device(&bytes);
  QvSerializationCallback stream(device, 50);
  QvgSerialization writer;
  writer.SetSerializationCallback(&stream);
  // The numbers have no fixed width, and so the text has none: four zero words, type 0 and
  // identifier 1 take 15 bits, filled up to 16, which gives 0404.
  for (int i = 0; i < 4; ++i) writer.add_unsigned_integer(m_uuid[i]);
  writer.add_unsigned_integer(m_type);
  writer.add_unsigned_integer(m_identifier);
  writer.Flush();

  static const wchar_t digits[] = L"0123456789abcdef";
  std::wstring text;
  for (const unsigned char byte : bytes) {
    text += digits[byte >> 4];
    text += digits[byte & 15];
  }
  return text.c_str();
}

static int stDigit(wchar_t character) {
  if (character >= L'0' && character <= L'9') return character - L'0';
  if (character >= L'a' && character <= L'f') return character - L'a' + 10;
  if (character >= L'A' && character <= L'F') return character - L'A' + 10;
  return -1;
}

int QvUniqueIdForPdf::PopulateFromString(const QvString& text) {
  const int length = text.GetLength();
  // A byte takes two digits. An empty text passes here, but fails at the first number below.
  if (length % 2 != 0) return -1;
  QvTArray<unsigned char> bytes;
  for (int i = 0; i < length; i += 2) {
    const int high = stDigit(text.val()[i]);
    const int low = stDigit(text.val()[i + 1]);
    if (high < 0 || low < 0) return -1;
    bytes.Add(static_cast<unsigned char>(high << 4 | low));
  }

  // Only six numbers are read and what follows them is ignored, so the joined identifiers of a
  // compound name give the first one.
  QvgDeserialization reader(bytes.begin(), bytes.GetSize());
  unsigned int numbers[6] = {};
  for (unsigned int& number : numbers) {
    if (!reader.get_unsigned_integer(&number)) return -1;
  }
  // The members change only when all six numbers have come; a failure above leaves the id as it
  // was.
  for (int i = 0; i < 4; ++i) m_uuid[i] = numbers[i];
  m_type = numbers[4];
  m_identifier = numbers[5];
  return length;
}

// The ranges depend on the numeric order of the type codes.
bool QvUniqueIdForPdf::EligibleForReference(unsigned int type) {
  return type == kPrcEntityReference || type == kPrcMarkupLinkedItem ||
         (type >= kPrcBrepModel && type <= kPrcCoordinateSystem) || type == kPrcProductOccurence ||
         type == kPrcPartDefinition || type == kPrcFilter ||
         (type >= kPrcView && type <= kPrcReferenceFrame) || type == kPrcStyle ||
         type == kPrcMaterial || type == kPrcTextureApplication || type == kPrcTextureDefinition ||
         type == kPrcLinePattern || (type >= kPrcDottingPattern && type <= kPrcVPicturePattern) ||
         (type >= kPrcAmbientLight && type <= kPrcSpotLight) ||
         type == kPrcSceneDisplayParameters || type == kPrcCamera;
}

bool QvUniqueIdForPdf::EligibleForTopologicalReference(unsigned int type) {
  constexpr unsigned int vertex = 143;
  constexpr unsigned int coedge = 147;  // edges and faces are named, not how one borders the other
  constexpr unsigned int shells = 151;
  return type >= vertex && type <= shells && type != coedge;
}

// The reference of an entity by its identifier, behind its kind and type.
static int stReadReferenceOnBase(QvDeserialization& reader, unsigned int type,
                                 QvStepEntityReference* owner, QvPtr<QvPRCAllBase>& entity,
                                 QvUniqueIdForPdf* asked) {
  QvDeserializationHelper& helper = *reader.Helper();
  bool isInThisFile = false;
  if (!reader.Read(isInThisFile)) return 0;
  QvSerializationUUID file = helper.Information().FileStructureUUID();
  if (!isInThisFile && !file.DeserializeCompressed(&reader)) return 0;
  unsigned int identifier = 0;
  if (!reader.Read(identifier)) return 0;

  const QvUniqueIdForPdf id(file, type, identifier);
  // Set before the lookup, so the caller has the id even when the entity is not there yet.
  if (asked) *asked = id;
  entity = helper.GetEntityByIdentifier(id);
  // Without an owner a missing entity is an error, unless the caller took the id and can look
  // again later.
  if (!owner) return entity || asked ? 1 : reader.Fail();
  if (!entity && helper.CurrentMarkups()) helper.CurrentMarkups()->AddReferencedEntity(owner, id);
  return reader.CheckSchemaForNewData(kPrcReferenceOnBase);
}

int QvUniqueIdForPdf::DeserializeUniqueId2(QvDeserialization* reader, QvStepEntityReference* owner,
                                           QvPtr<QvPRCAllBase>& entity, QvUniqueIdForPdf* id) {
  entity = nullptr;
  const bool hasKind = reader->FileVersion() > 7045;  // older files state the type alone
  unsigned int kind = 0;
  unsigned int type = 0;
  if (hasKind && !reader->Read(kind)) return 0;
  if (!hasKind || kind == kPrcReferenceOnBase) {
    if (!reader->Read(type)) return 0;
  }
  if (!hasKind) {
    // In a file of version 7045, type 149 becomes a topological reference, while 147 passes
    // neither check and fails.
    if (EligibleForReference(type)) kind = kPrcReferenceOnBase;
    else if (EligibleForTopologicalReference(type)) kind = kPrcReferenceOnTopoItem;
    else return reader->Fail();
  }

  if (kind == kPrcReferenceOnBase) return stReadReferenceOnBase(*reader, type, owner, entity, id);
  // For another kind `entity` stays null, whatever the schema check answers.
  if (kind != kPrcReferenceOnTopoItem) return reader->CheckSchemaForNewData(kind);
  // This kind has no identifier of its own to give: `id` stays untouched.
  const QvPtr<QvReferenceOnTopoItem> reference = new QvReferenceOnTopoItem;
  // The type of an old file was already consumed above, so it has to be handed over before the
  // rest is read.
  if (!hasKind) reference->SetTopoItemType(QvReferenceOnTopoItem::TopoItemTypeFromFile(type));
  if (!reference->Deserialize2(reader)) return 0;
  entity = reference;
  return 1;
}
