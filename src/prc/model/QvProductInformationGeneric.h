#pragma once

#include "prc/model/QvProductInformation.h"

class QvDeserialization;

/// The information that an import makes.  Setting a value does not make it one that the file
/// stated.
class QvProductInformationGeneric : public QvProductInformation {
 public:
  // See QvProductInformation.
  const QvProductSettings& Settings() const override { return m_settings; }
  void SetParams(const QvProductSettings& settings) { m_settings = settings; }
  void SetUnit(double unit) { m_settings.unit = unit; }
  unsigned short GetValidDisplayFields() const override { return m_validFields; }
  void SetValidDisplayField(unsigned short fields, bool valid) {
    m_validFields = valid ? m_validFields | fields : m_validFields & ~fields;
  }
  /// Marks as stated what `other` has so; takes over no value.
  void FillWithValidFields(const QvProductInformation& other) {
    SetValidDisplayField(other.GetValidDisplayFields(), true);
  }

  // See QvProductInformation.
  EModellerType ModellerType() const override { return m_modellerType; }
  void SetModellerType(EModellerType type) { m_modellerType = type; }
  bool IsGeneric() const override { return true; }
  QvProductInformationGeneric* Clone() const override {
    return new QvProductInformationGeneric(*this);
  }
  bool IsSameProductInformationData(const QvProductInformation& other) const override {
    return other.IsGeneric();
  }
  void PopulateFromOld(const QvOldProductInformation& old) override;

  /// Reads the unit, and whether the authoring file stated it.  1, or 0 on failure.
  int DeserializeUnit2(QvDeserialization* reader);

 private:
  QvProductSettings m_settings;
  unsigned short m_validFields = 0;
  EModellerType m_modellerType = kModellerNone;
};
