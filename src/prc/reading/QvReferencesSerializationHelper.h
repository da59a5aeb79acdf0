#pragma once

#include <cstdint>
#include <unordered_map>

#include "foundation/QvPtr.h"

class QvPRCAllBase;

/// The entities of a file structure that others may refer to, by their stored type code and
/// identifier.  The table holds them: what was read can be named as long as the table lives.
class QvReferencesSerializationHelper {
 public:
  /// An entity replaces an earlier one of the same type and identifier.
  void AddEntityByIdentifier(QvPRCAllBase* entity, unsigned int identifier);

  /// Puts an entity into the place of another one with the same type and identifier.  0, or -1 with
  /// nothing changed.
  int ReplaceDeserializedEntity(QvPRCAllBase* replacement, const QvPRCAllBase* replaced,
                                unsigned int none);

  /// Null for none.
  QvPRCAllBase* GetEntityByTypeIdentifier(unsigned int type, unsigned int identifier) const;

  /// The identifier that the file gave to an entity; `none` when it has none.
  static unsigned int GetUniqueIdentifier(const QvPRCAllBase& entity, unsigned int none);

 private:
  static std::uint64_t Key(unsigned int type, unsigned int identifier) {
    return static_cast<std::uint64_t>(type) << 32 | identifier;
  }

  std::unordered_map<std::uint64_t, QvPtr<QvPRCAllBase>> m_entities;
};
