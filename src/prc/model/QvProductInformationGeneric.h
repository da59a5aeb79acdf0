#pragma once

#include "prc/model/QvProductInformation.h"

class QvDeserialization;

/// The information that an import makes.
class QvProductInformationGeneric : public QvProductInformation {
 public:
  // See QvProductInformation.
  bool IsDisplayFieldValid(unsigned short fields) const override {
    return (m_validFields & fields) != 0;
  }
  void SetValidDisplayField(unsigned short fields, bool valid) {
    m_validFields = valid ? m_validFields | fields : m_validFields & ~fields;
  }

  // See QvProductInformation.  Setting a value does not make it one that the file stated.
  double Unit() const override { return m_unit; }
  void SetUnit(double unit) { m_unit = unit; }

  /// Reads the unit, and whether the authoring file stated it.  1, or 0 on failure.
  int DeserializeUnit2(QvDeserialization* reader);

 private:
  double m_unit = DefaultUnit();
  unsigned short m_validFields = 0;
};
