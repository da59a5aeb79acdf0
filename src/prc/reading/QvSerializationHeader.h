#pragma once

class QvInfoLoadFile;
class QvSerializationConfig;
class QvSerializationHelperInformation;
class QvgDeserialization;

/// The header that a file and each of its file structures start with: plain words outside the
/// compressed sections.
class QvSerializationHeader {
 public:
  /// Reads the versions and the two identifiers.  1, or 0 with `info`, which may be null, telling
  /// a file that is too new from a damaged one.
  static int Deserialize(QvgDeserialization* reader, QvSerializationConfig& config,
                         QvSerializationHelperInformation& information, QvInfoLoadFile* info);
};
