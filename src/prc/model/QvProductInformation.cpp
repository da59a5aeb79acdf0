/*
 * Answers the settings of a product field by field, keeps track of the file it comes from, and
 * compares records. The values come from Settings() and the bits for stated fields from
 * GetValidDisplayFields(), both supplied by derived classes. The origin is never edited in place:
 * a setter copies it, changes the copy and stores that as a new object. Time and size are kept
 * apart from it, and serve to tell whether the file has changed.
 */
#include "prc/model/QvProductInformation.h"

#include "foundation/QvUnix.h"
#include "prc/model/QvOldProductInformation.h"

// Fields

bool QvProductInformation::GetInternalValidCalculationField(unsigned short field,
                                                            double& value) const {
  const QvProductSettings& settings = Settings();
  // Takes one field at a time: a combination such as kFieldUnit | kFieldScale, 12, matches no case
  // and leaves `value` alone.
  switch (field) {
    case kFieldPrecision: value = settings.precision; return true;
    case kFieldPrecisionUv: value = settings.precisionUv; return true;
    case kFieldUnit: value = settings.unit; return true;
    case kFieldScale: value = settings.scale; return true;
    case kFieldGranularity: value = settings.granularity; return true;
    case kFieldMaxcoord: value = settings.maxcoord; return true;
    default: return false;
  }
}

bool QvProductInformation::GetInternalValidCalculationField(unsigned short field,
                                                            unsigned short& value) const {
  if (field != kFieldNbDecimalsAngle) return false;
  value = Settings().nbDecimalsAngle;
  return true;
}

bool QvProductInformation::GetValidDisplayField(unsigned short field, double& value) const {
  return IsDisplayFieldValid(field) && GetInternalValidCalculationField(field, value);
}

bool QvProductInformation::GetValidDisplayField(unsigned short field,
                                                unsigned short& value) const {
  return IsDisplayFieldValid(field) && GetInternalValidCalculationField(field, value);
}

bool QvProductInformation::GetValidDisplayField(unsigned short field, QvString& value) const {
  if (!IsDisplayFieldValid(field)) return false;
  // A field can be stated and still not be text, such as the unit.
  if (field != kFieldFilePath && field != kFieldFileURL) return false;
  value = field == kFieldFilePath ? FilePath() : FileURL();
  return true;
}

// The file

const QvProductOrigin& QvProductInformation::Origin() const {
  // Shared by all records without an origin, so that a reference can be returned for them too.
  static const QvProductOrigin unknown;
  return m_origin ? *m_origin : unknown;
}

void QvProductInformation::SetOrigin(const QvProductOrigin& origin) {
  // Records that share the former origin keep it. A reference from Origin() should not be kept
  // across this call, which may free what it refers to.
  m_origin = std::make_shared<QvProductOrigin>(origin);
}

void QvProductInformation::SetFilePathNoStat(const QvString& path) {
  QvProductOrigin origin = Origin();
  origin.filePath = path;
  SetOrigin(origin);
}

void QvProductInformation::SetFilePath(const QvString& path) {
  SetFilePathNoStat(path);
  struct stat status = {};
  // An empty path stores the zeros of `status`, which mean unknown. A path that cannot be found
  // leaves the earlier time and size.
  if (FilePath().IsEmpty() || qvUnixTstat(FilePath(), &status) == 0) SetStat(status);
}

void QvProductInformation::SetStat(const struct stat& status) {
  // Both are narrowed to unsigned int. With 32 bits a size of 4294967301 is kept as 5, so
  // HasChanged narrows the current values in the same way before it compares.
  m_modificationTime = static_cast<unsigned int>(status.st_mtime);
  m_fileSize = static_cast<unsigned int>(status.st_size);
}

bool QvProductInformation::HasChanged() const {
  if (FilePath().IsEmpty()) return false;
  struct stat status;
  // A file that cannot be found counts as changed only if a time or a size was known before.
  if (qvUnixTstat(FilePath(), &status) != 0) return m_modificationTime != 0 || m_fileSize != 0;
  return m_modificationTime != static_cast<unsigned int>(status.st_mtime) ||
         m_fileSize != static_cast<unsigned int>(status.st_size);
}

// Comparisons

bool QvProductInformation::IsSameFilePath(const QvProductInformation& other, bool* changed) const {
  if (FilePath() != other.FilePath()) return false;
  // Set only when the paths match; otherwise the caller's value stays.
  if (changed) *changed = HasOtherStat(other);
  return true;
}

bool QvProductInformation::IsSameProductInformation(const QvProductInformation& other,
                                                    bool* changed) const {
  // `changed` is already set when the data are compared, so it can be set even though the result
  // is false.
  return IsSameFilePath(other, changed) && IsSameProductInformationData(other);
}

bool QvProductInformation::IsSameExceptPath(const QvProductInformation& other,
                                            bool& changed) const {
  changed = HasOtherStat(other);
  return IsSameProductInformationData(other);
}

int QvProductInformation::Compare(const QvProductInformation& other) const {
  if (ModellerType() != other.ModellerType()) return ModellerType() < other.ModellerType() ? -1 : 1;
  // Time, size and settings play no part: two states of the same file compare as 0.
  return FilePath().Compare(other.FilePath());
}

void QvProductInformation::PopulateOld(QvOldProductInformation& old) const {
  old.SetSettings(Settings());
  old.SetOrigin(Origin());
  // The bits go along, so that the old record can still tell stated values from defaults.
  old.SetFieldValid(GetValidDisplayFields(), true);
}
