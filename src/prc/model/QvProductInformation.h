#pragma once

#include "geometry/core/QvMemoryManageableObject.h"

/// The units and tolerances of a product, and which of them its file stated.
class QvProductInformation : public QvMemoryManageableObject {
 public:
  /// What holds where a file says nothing.
  static double DefaultPrecision() { return 0.001; }
  static double DefaultPrecisionUv() { return 0.000001; }
  static double DefaultUnit() { return 1.0; }
  static double DefaultScale() { return 1.0; }
  static double DefaultGranularity() { return 0.001; }
  static double DefaultMaxcoord() { return 10000.0; }
  static unsigned short DefaultNbDecimalsAngle() { return 3; }

  /// The fields, as bits.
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
  virtual bool IsDisplayFieldValid(unsigned short fields) const = 0;

  /// One model unit in millimetres.
  virtual double Unit() const = 0;
};
