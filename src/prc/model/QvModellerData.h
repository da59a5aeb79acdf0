#pragma once

class QvDeserialization;

/// The three identifiers that a file gives an entity.
class QvModellerData {
 public:
  QvModellerData() = default;
  QvModellerData(unsigned int nonPersistentId, unsigned int persistentId, unsigned int prcId)
      : m_nonPersistentId(nonPersistentId), m_persistentId(persistentId), m_prcId(prcId) {}

  /// The authoring system's identifier, and the one that survives its sessions.
  unsigned int NonPersistentId() const { return m_nonPersistentId; }
  void SetNonPersistentId(unsigned int id) { m_nonPersistentId = id; }
  unsigned int PersistentId() const { return m_persistentId; }
  void SetPersistentId(unsigned int id) { m_persistentId = id; }

  /// The identifier by which other entities of the file refer to this one.
  unsigned int PrcId() const { return m_prcId; }
  void SetPrcId(unsigned int id) { m_prcId = id; }

  /// Files up to version 7042 have the last identifier alone.  1, or 0 on failure.
  int Deserialize(QvDeserialization* reader);

  bool operator==(const QvModellerData& other) const {
    return m_nonPersistentId == other.m_nonPersistentId && m_persistentId == other.m_persistentId &&
           m_prcId == other.m_prcId;
  }
  bool operator!=(const QvModellerData& other) const { return !(*this == other); }

  // ---- For callers; no import needs it ----------------------------------------------------------

  /// Reads the older form: the persistent identifier alone.
  int DeserializeOld(QvDeserialization* reader);

 private:
  unsigned int m_nonPersistentId = 0;
  unsigned int m_persistentId = 0;
  unsigned int m_prcId = 0;
};
