#pragma once

#include "foundation/QvPtr.h"
#include "foundation/QvString.h"
#include "prc/model/QvPRCAllBase.h"
#include "prc/reading/QvSerializationUUID.h"

class QvDeserialization;
class QvStepEntityReference;

/// Names an entity from anywhere in a file: the file structure that holds it, its stored type
/// code and its identifier.  The text form ends the unique names that entities get.
class QvUniqueIdForPdf {
 public:
  QvUniqueIdForPdf() = default;
  QvUniqueIdForPdf(const QvSerializationUUID& fileStructure, unsigned int type,
                   unsigned int identifier)
      : m_uuid(fileStructure), m_type(type), m_identifier(identifier) {}

  const QvSerializationUUID& SerializationUUID() const { return m_uuid; }
  unsigned int Type() const { return m_type; }
  unsigned int Identifier() const { return m_identifier; }

  /// The text form: the six numbers as bits, in hexadecimal digits.
  QvString ConvertToString() const;
  /// Reads the text form.  The number of characters used, or -1 with the id unchanged.
  int PopulateFromString(const QvString& text);

  /// Whether entities of this stored type can be referred to: then they have identifiers.
  static bool EligibleForReference(unsigned int type);
  static bool EligibleForTopologicalReference(unsigned int type);

  /// Reads a reference and finds the entity that it names.  Without an `owner` the entity must
  /// have been read before.  With one it may still come: the reference is then noted for the end
  /// of its markup block, and `entity` stays null.  1, or 0 with the reader's error set.
  ///
  /// Who asks for the `id` can wait for the end of the file (QvDeserializationHelper::LinkLater):
  /// then the entity may still come without an owner, too.
  static int DeserializeUniqueId2(QvDeserialization* reader, QvStepEntityReference* owner,
                                  QvPtr<QvPRCAllBase>& entity, QvUniqueIdForPdf* id = nullptr);
  /// The same for an entity that was read before, as a T; null when it is something else.
  template <class T>
  static int DeserializeUniqueId2(QvDeserialization* reader, QvPtr<T>& entity) {
    QvPtr<QvPRCAllBase> found;
    if (!DeserializeUniqueId2(reader, nullptr, found)) return 0;
    entity = QvCast<T>(found.Value());
    return 1;
  }

 private:
  QvSerializationUUID m_uuid;
  unsigned int m_type = 0;
  unsigned int m_identifier = 0xFFFFFFFF;
};
