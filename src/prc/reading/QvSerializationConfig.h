#pragma once

class QvPRCAllBase;

/// The versions that the header of a file, or of a file structure, states.
class QvSerializationConfig {
 public:
  /// Up to this version files have another header; viewers never get them.
  static constexpr unsigned int kLastOldVersion = 6299;

  /// The version of the writer, which decides what the records hold.
  unsigned int FileVersion() const { return m_fileVersion; }
  void SetFileVersion(unsigned int version) { m_fileVersion = version; }

  /// The oldest reader that can read the file.
  unsigned int MinimalFileVersion() const { return m_minimalFileVersion; }
  void SetMinimalFileVersion(unsigned int version) { m_minimalFileVersion = version; }

  /// That of the file, unless an attribute of the file tells another.
  unsigned int UserDataFileVersion() const { return m_userDataFileVersion; }
  void SetUserDataFileVersion(unsigned int version) { m_userDataFileVersion = version; }

  // ---- For callers; no import needs it ----------------------------------------------------------

  // How a file was written.  No header tells that any more.

  /// The version that old files state beside their own.
  unsigned int OldFileVersionPRC() const { return m_oldFileVersionPRC; }
  void SetOldFileVersionPRC(unsigned int version) { m_oldFileVersionPRC = version; }

  bool IsGzipped() const { return Has(kGzipped); }
  void SetGzipped(bool value) {
    Set(m_behaviourPdf, kGzipped, value);
    Set(m_behaviourOld, kGzipped, value);
  }
  /// Only old files are.
  bool IsEncrypted() const {
    return m_fileVersion != 0 && m_fileVersion <= kLastOldVersion && (m_behaviourOld & kEncrypted);
  }
  void SetEncrypted(bool value) { Set(m_behaviourOld, kEncrypted, value); }
  /// Whether exactness was given up for size.
  bool GeometryLossy() const { return Has(kGeometryLossy); }
  void SetGeometryLossy(bool value) { Set(m_behaviourPdf, kGeometryLossy, value); }
  bool TessellationLossy() const { return Has(kTessellationLossy); }
  void SetTessellationLossy(bool value) { Set(m_behaviourPdf, kTessellationLossy, value); }
  bool AllLossy() const { return GeometryLossy() && TessellationLossy(); }
  bool AllLossless() const { return !GeometryLossy() && !TessellationLossy(); }
  void SetAllLossy(bool value) { Set(m_behaviourPdf, kGeometryLossy | kTessellationLossy, value); }
  /// What was written: tessellations beside exact geometry, attributes, no exact geometry.
  bool AlwaysTessellation() const { return Has(kAlwaysTessellation); }
  void SetAlwaysTessellation(bool value) { Set(m_behaviourPdf, kAlwaysTessellation, value); }
  bool ModellerAttributes() const { return Has(kModellerAttributes); }
  void SetModellerAttributes(bool value) { Set(m_behaviourPdf, kModellerAttributes, value); }
  bool RemoveGeometry() const { return Has(kRemoveGeometry); }
  void SetRemoveGeometry(bool value) { Set(m_behaviourPdf, kRemoveGeometry, value); }

  /// All of these in a byte: as files have them now, and as old files do.  Whichever is set last
  /// tells both whether the file is gzipped.
  unsigned char SerializationBehaviourPdf() const { return m_behaviourPdf; }
  void SetSerializationBehaviourPdf(unsigned char behaviour) {
    m_behaviourPdf = behaviour;
    SetGzipped((behaviour & kGzipped) != 0);
  }
  unsigned char SerializationBehaviourOld() const { return m_behaviourOld; }
  void SetSerializationBehaviourOld(unsigned char behaviour) {
    m_behaviourOld = behaviour;
    SetGzipped((behaviour & kGzipped) != 0);
  }

 private:
  enum : unsigned char {
    kEncrypted = 1,  // in the old byte alone
    kGzipped = 2,    // in both; the others in the new one
    kGeometryLossy = 4,
    kTessellationLossy = 8,
    kAlwaysTessellation = 16,
    kModellerAttributes = 32,
    kRemoveGeometry = 64
  };
  bool Has(unsigned char flag) const { return (m_behaviourPdf & flag) != 0; }
  static void Set(unsigned char& behaviour, int flags, bool value) {
    behaviour = static_cast<unsigned char>(value ? behaviour | flags : behaviour & ~flags);
  }

  unsigned int m_fileVersion = 0;
  unsigned int m_minimalFileVersion = 0;
  unsigned int m_userDataFileVersion = 0;
  unsigned int m_oldFileVersionPRC = 0;
  unsigned char m_behaviourPdf = 0;
  unsigned char m_behaviourOld = 0;
};

/// A file tells the version of its user data by an attribute of the model and of the globals.  It
/// is taken out of the attributes, since users have no use for it.
void FillVersionWithAttributes(QvPRCAllBase& entity, QvSerializationConfig& config);

/// The way back: the entity gets such an attribute in place of any that it had.
void FillAttributesWithVersion(const QvSerializationConfig& config, QvPRCAllBase& entity);
