#pragma once

#include "foundation/QvPtr.h"
#include "geometry/core/QvgParam1d.h"
#include "geometry/core/QvgTransform.h"
#include "geometry/shape/QvgGeometry.h"
#include "prc/geometry/QvContextSerialData.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvSourceForQvg.h"
#include "prc/reading/QvDeserialization.h"

class QvgMathFunction1d;
class QvgMathFunction3d;

/// A curve or a surface while its record is read: the fields that all kinds begin with, and what
/// stands inside the shape.  Each kind reads its own fields in a row and then makes the shape:
///
///     double radius = 0.0;
///     if (!record.Read(record.param, radius)) return 0;
///
/// A shape that cannot be made from what was read stays null, and reading goes on.
class QvShapeRecord {
 public:
  explicit QvShapeRecord(QvDeserialization& reader) : m_reader(reader) {}

  QvDeserialization& Reader() { return m_reader; }

  /// Reads fields as QvgDeserialization::Read does; also parameter mappings, and the curves,
  /// surfaces and functions that the shape is made of.
  template <class... Field>
  int Read(Field&... fields) {
    return (ReadField(fields) && ...);
  }

  /// Adds what a part costs.  Read does it once for each; a part that the shape evaluates twice for
  /// one point is counted again.
  void Count(const QvgGeometry* part);
  /// How much the shape costs.  One point of a chain lies on one of its parts; any other shape
  /// evaluates all that it holds.
  QvContextSerialData::ShapeSize Size(bool isChain) const;
  /// Whether the shape costs more than a file can honestly ask for.
  static bool IsTooLarge(const QvContextSerialData::ShapeSize& size);

 protected:
  /// Attributes, a name and an identifier, for shapes that have any, and how the shape is extended.
  int ReadBaseData();
  void SetBaseData(QvgGeometry& shape) const;

 private:
  template <class Field>
  int ReadField(Field& field) {
    return m_reader.Read(field);
  }
  int ReadField(QvgParam1d& param);
  int ReadField(QvPtr<QvgCurve>& curve);
  int ReadField(QvPtr<QvgSurface>& surface);
  int ReadField(QvPtr<QvgMathFunction1d>& function);
  int ReadField(QvPtr<QvgMathFunction3d>& function);

  QvDeserialization& m_reader;
  QvPtr<QvArrayOfModellerAttributes> m_attributes;
  QvPtr<QvSourceForQvg> m_source;
  unsigned int m_extendType = 0;
  QvContextSerialData::ShapeSize m_sum{0, 0};
  unsigned long long m_dearestPart = 0;
};

// The points, weights and knots of a B-spline.

/// Reads `count` knots.  Equal neighbours become one knot with a multiplicity.
int QvReadKnots(QvDeserialization& reader, unsigned long long count, QvTArray<double>& knots,
                QvTArray<unsigned int>& multiplicities);
/// Reads `count` control points, each with its weight when `weights` is given; flat ones have no z.
int QvReadPointsAndWeights(QvDeserialization& reader, unsigned long long count, bool is3d,
                           QvTStructArray<QvgVector3d>& points, QvTArray<double>* weights);

// Whole records whose type code is known already, read and dropped: a newer kind that only its
// schema describes begins with the record of an older one.  `isKnown` is false, and nothing is
// read, for a code that is none of these.  1, or 0 with the reader's error set.
int QvSkipCurve(QvDeserialization& reader, unsigned int code, bool& isKnown, bool& is3d);
int QvSkipSurface(QvDeserialization& reader, unsigned int code, bool& isKnown);
int QvSkipFunction(QvDeserialization& reader, unsigned int code, bool& isKnown);
int QvSkipTopology(QvDeserialization& reader, unsigned int code, bool& isKnown);
/// A law with its type code.
int QvSkipLaw(QvDeserialization& reader);
