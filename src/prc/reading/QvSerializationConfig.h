#pragma once

class QvPRCAllBase;

/// The versions that the header of a file, or of a file structure, states.
class QvSerializationConfig {
 public:
  /// The version of the writer, which decides what the records hold.
  unsigned int FileVersion() const { return m_fileVersion; }
  void SetFileVersion(unsigned int version) { m_fileVersion = version; }

  /// The oldest reader that can read the file.
  unsigned int MinimalFileVersion() const { return m_minimalFileVersion; }
  void SetMinimalFileVersion(unsigned int version) { m_minimalFileVersion = version; }

  /// That of the file, unless an attribute of the file tells another.
  unsigned int UserDataFileVersion() const { return m_userDataFileVersion; }
  void SetUserDataFileVersion(unsigned int version) { m_userDataFileVersion = version; }

 private:
  unsigned int m_fileVersion = 0;
  unsigned int m_minimalFileVersion = 0;
  unsigned int m_userDataFileVersion = 0;
};

/// A file tells the version of its user data by an attribute of the model and of the globals.  It
/// is taken out of the attributes, since users have no use for it.
void FillVersionWithAttributes(QvPRCAllBase& entity, QvSerializationConfig& config);

/// The way back: the entity gets such an attribute in place of any that it had.
void FillAttributesWithVersion(const QvSerializationConfig& config, QvPRCAllBase& entity);
