/*
 * Reads the plain header in file order: magic, minimal version, version, file structure
 * identifier, application identifier. The fixed part is checked first and fills the configuration;
 * the two identifiers are handed over only once both have been read.
 */
#include "prc/reading/QvSerializationHeader.h"

#include <cstring>

#include "prc/reading/QvInfoLoadFile.h"
#include "prc/reading/QvSerializationConfig.h"
#include "prc/reading/QvSerializationHelperInformation.h"
#include "prc/reading/QvgDeserialization.h"

// The versions and the identifier of the file structure, with their checks.
static EReaderError stReadFixedHeader(QvgDeserialization* reader, QvSerializationConfig& config,
                                      QvSerializationUUID& fileStructure) {
  unsigned char magic[3] = {};
  if (!reader->get_block_header(sizeof magic, magic) || std::memcmp(magic, "PRC", 3) != 0) {
    return kReaderCorruptFile;
  }
  unsigned int minimalVersion = 0, version = 0;
  if (!reader->get_unsigned_integer_32_header(&minimalVersion) ||
      minimalVersion <= QvSerializationConfig::kLastOldVersion) {
    return kReaderCorruptFile;
  }
  // Tested before the rest is read, so a file for a newer reader is reported as such whatever
  // follows the minimal version.
  if (minimalVersion > QvgDeserialization::CurrentClassesVersion()) return kReaderFileTooNew;
  if (!reader->get_unsigned_integer_32_header(&version) || version < minimalVersion ||
      !fileStructure.DeserializeUncompressed(reader)) {
    return kReaderCorruptFile;
  }
  // Set after all checks, so a header refused here leaves the configuration as it was.
  config.SetMinimalFileVersion(minimalVersion);
  config.SetFileVersion(version);
  // Holds until `FillVersionWithAttributes` finds a version among the attributes.
  config.SetUserDataFileVersion(version);
  return kReaderOk;
}

int QvSerializationHeader::Deserialize(QvgDeserialization* reader, QvSerializationConfig& config,
                                       QvSerializationHelperInformation& information,
                                       QvInfoLoadFile* info) {
  QvSerializationUUID fileStructure, application;
  const EReaderError error = stReadFixedHeader(reader, config, fileStructure);
  if (error != kReaderOk) {
    // The reader's own error is the same for both refusals; only `info` tells them apart.
    if (info) info->SetReaderError(error);
    return reader->Fail();
  }
  if (!application.DeserializeUncompressed(reader)) return 0;
  information.SetFileStructureUUID(fileStructure);
  information.SetApplicationUUID(application);
  return 1;
}
