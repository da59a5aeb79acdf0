#pragma once

#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"
#include "prc/model/QvRepresentationItem.h"

class QvgInterval;
class QvgPolyLine;

/// A wire that is nothing but lines.
class QvPolyWire : public QvKind<QvPolyWire, QvRepresentationItem, kTypePolyWire, kPrcPolyWire> {
 public:
  /// A wire through `points`.
  static QvPtr<QvPolyWire> CreateFrom(const QvTStructArray<QvgVector3d>& points);
  /// The same through the points of a polyline over `interval`, or all of it.  `wire` stays empty
  /// when the polyline gives none.
  static enum_QvStatus CreateFrom(const QvgPolyLine& line, const QvgInterval* interval,
                                  QvPtr<QvPolyWire>& wire);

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
