#pragma once

#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"
#include "prc/model/QvRepresentationItem.h"

/// A wire that is nothing but lines.
class QvPolyWire : public QvKind<QvPolyWire, QvRepresentationItem, kTypePolyWire, kPrcPolyWire> {
 public:
  /// A wire through `points`.
  static QvPtr<QvPolyWire> CreateFrom(const QvTStructArray<QvgVector3d>& points);

  // See QvRepresentationItem.
  enum_QvStatus PopulateProductTessellation(bool, QvProductTessellation&) override {
    return kStatusOk;
  }
  bool HasNoGeometry() const override { return true; }
  QvPolyWire* Clone() const override { return new QvPolyWire(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 protected:
  unsigned int TessellationKind() const override { return kType3DWireTessData; }
};
