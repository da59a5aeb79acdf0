#pragma once

#include "geometry/core/QvMemoryManageableObject.h"
#include "prc/model/QvProductSettings.h"

class QvDeserialization;

/// The information on a product as older files have it; see QvProductInformation for the fields.
class QvOldProductInformation : public QvMemoryManageableObject {
 public:
  const QvProductSettings& Settings() const { return m_settings; }
  void SetSettings(const QvProductSettings& settings) { m_settings = settings; }
  /// The same, and from then on the record has them as stated by the file.
  void SetParams(const QvProductSettings& settings) {
    m_settings = settings;
    SetFieldValid(kSettings, true);
  }

  const QvProductOrigin& Origin() const { return m_origin; }
  void SetOrigin(const QvProductOrigin& origin) { m_origin = origin; }

  bool IsFieldValid(unsigned short fields) const { return (m_validFields & fields) != 0; }
  unsigned short GetValidFields() const { return m_validFields; }
  void SetFieldValid(unsigned short fields, bool valid) {
    m_validFields = valid ? m_validFields | fields : m_validFields & ~fields;
  }

  bool NotLoaded() const { return m_notLoaded; }
  void SetNotLoaded(bool value) { m_notLoaded = value; }

  /// 1, or 0 with the reader's error set.
  int Deserialize(QvDeserialization* reader);

 private:
  static constexpr unsigned short kSettings = 127;  // the bits of all seven

  QvProductSettings m_settings;
  QvProductOrigin m_origin;
  unsigned short m_validFields = 0;
  bool m_notLoaded = false;
};
