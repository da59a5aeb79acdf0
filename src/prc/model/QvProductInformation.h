#pragma once

#include <memory>

#include "geometry/core/QvMemoryManageableObject.h"
#include "prc/model/QvModellerInformation.h"
#include "prc/model/QvProductSettings.h"

class QvOldProductInformation;
struct stat;

/// The units and tolerances of a product, and the file that it comes from.
///
/// A record always answers a value.  Whether the file stated it is told by bits, one for each
/// field:
///
///     double unit = 0;
///     if (information.GetValidDisplayField(QvProductInformation::kFieldUnit, unit)) ...
class QvProductInformation : public QvMemoryManageableObject {
 public:
  /// What holds where a file says nothing.
  static double DefaultPrecision() { return QvProductSettings().precision; }
  static double DefaultPrecisionUv() { return QvProductSettings().precisionUv; }
  static double DefaultUnit() { return QvProductSettings().unit; }
  static double DefaultScale() { return QvProductSettings().scale; }
  static double DefaultGranularity() { return QvProductSettings().granularity; }
  static double DefaultMaxcoord() { return QvProductSettings().maxcoord; }
  static unsigned short DefaultNbDecimalsAngle() { return QvProductSettings().nbDecimalsAngle; }

  virtual const QvProductSettings& Settings() const = 0;
  double Precision() const { return Settings().precision; }
  double PrecisionUv() const { return Settings().precisionUv; }
  double Unit() const { return Settings().unit; }
  double Scale() const { return Settings().scale; }
  double Granularity() const { return Settings().granularity; }
  double Maxcoord() const { return Settings().maxcoord; }
  unsigned short NbDecimalsAngle() const { return Settings().nbDecimalsAngle; }

  enum EField : unsigned short {
    kFieldPrecision = 1,
    kFieldPrecisionUv = 2,
    kFieldUnit = 4,
    kFieldScale = 8,
    kFieldGranularity = 16,
    kFieldMaxcoord = 32,
    kFieldNbDecimalsAngle = 64,
    kFieldFilePath = 128,
    kFieldFileURL = 256
  };
  /// Whether the file stated any of the given fields.
  bool IsDisplayFieldValid(unsigned short fields) const {
    return (GetValidDisplayFields() & fields) != 0;
  }
  virtual unsigned short GetValidDisplayFields() const = 0;
  /// The value of one field; false, with `value` unchanged, when the file did not state it, and
  /// for a field of another type.
  bool GetValidDisplayField(unsigned short field, double& value) const;
  bool GetValidDisplayField(unsigned short field, unsigned short& value) const;
  bool GetValidDisplayField(unsigned short field, QvString& value) const;
  /// The same whether or not the file stated the field.
  bool GetInternalValidCalculationField(unsigned short field, double& value) const;
  bool GetInternalValidCalculationField(unsigned short field, unsigned short& value) const;

  virtual EModellerType ModellerType() const = 0;
  virtual bool IsGeneric() const { return false; }
  virtual QvProductInformation* Clone() const = 0;

  // Where the product comes from.
  const QvProductOrigin& Origin() const;
  void SetOrigin(const QvProductOrigin& origin);
  const QvString& FilePath() const { return Origin().filePath; }
  const QvString& FileURL() const { return Origin().fileURL; }
  void SetFilePathNoStat(const QvString& path);
  /// Also asks the file system for the time and the size of the file.  They stay as they are when
  /// there is no such file.
  void SetFilePath(const QvString& path);
  void SetStat(const struct stat& status);
  unsigned int ModificationTime() const { return m_modificationTime; }  // in seconds; 0 unknown
  void SetModificationTime(unsigned int time) { m_modificationTime = time; }
  unsigned int FileSize() const { return m_fileSize; }
  void SetFileSize(unsigned int size) { m_fileSize = size; }
  bool IsStatValid() const { return m_modificationTime != 0; }

  /// Whether the file has another time or size by now, or is gone.
  bool HasChanged() const;
  /// Whether this record is as new as `other`, or newer.
  bool IsUpdated(const QvProductInformation& other) const {
    return m_modificationTime >= other.m_modificationTime;
  }
  /// Whether the path is the same; `changed`, when it is given, then tells whether the times or
  /// the sizes differ.
  bool IsSameFilePath(const QvProductInformation& other, bool* changed) const;
  bool IsSameProductInformation(const QvProductInformation& other, bool* changed) const;
  bool IsSameExceptPath(const QvProductInformation& other, bool& changed) const;
  virtual bool IsSameProductInformationData(const QvProductInformation& other) const = 0;
  /// Orders by modelling system, then by path: below 0, 0 or above 0.
  int Compare(const QvProductInformation& other) const;

  // From and to the record that older files have.
  void PopulateOld(QvOldProductInformation& old) const;
  virtual void PopulateFromOld(const QvOldProductInformation& old) = 0;

  // ---- For callers; no import needs it ----------------------------------------------------------

  /// A number that goes with the record and its copies.
  int NativeFlag() const { return m_nativeFlag; }
  void SetNativeFlag(int flag) { m_nativeFlag = flag; }

 private:
  bool HasOtherStat(const QvProductInformation& other) const {
    return m_fileSize != other.m_fileSize || m_modificationTime != other.m_modificationTime;
  }

  std::shared_ptr<const QvProductOrigin> m_origin;  // null for most products
  unsigned int m_modificationTime = 0;
  unsigned int m_fileSize = 0;
  int m_nativeFlag = 0;
};
