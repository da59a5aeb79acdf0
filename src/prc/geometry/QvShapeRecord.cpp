/*
 * Reads what records of shapes share: the base data, the fields that are themselves shapes or
 * functions, and lists of knots and poles. While curves and surfaces are read as fields, their
 * sizes are summed, and Size turns the sum into the weight of the shape being read. Callers
 * compare that with the limits through IsTooLarge, so that deeply nested shapes can be refused.
 */
#include "prc/geometry/QvShapeRecord.h"

#include <algorithm>

#include "geometry/core/QvgMathFunction1d.h"
#include "geometry/core/QvgMathFunction3d.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"

int QvShapeRecord::ReadBaseData() {
  bool hasBaseData = false;
  if (!m_reader.Read(hasBaseData)) return 0;
  if (hasBaseData) {
    QvSource source;
    unsigned int identifier = 0;
    if (!QvArrayOfModellerAttributes::DeserializeBlock(&m_reader, m_attributes)) return 0;
    if (!source.DeserializeConstant2(&m_reader) || !m_reader.Read(identifier)) return 0;
    source.ModellerData().SetPersistentId(identifier);
    m_source = new QvSourceForQvg(source);
  }
  return m_reader.Read(m_extendType);
}

void QvShapeRecord::SetBaseData(QvgGeometry& shape) const {
  shape.AddAdditionalData(m_attributes);
  if (m_source) qvstep_SetSourceAsAdditionalData(shape, m_source);
  // The lowest bit tells whether the shape may be evaluated beyond its ends.
  constexpr unsigned int last = 13;
  // Values above 13 are ignored, and the shape keeps its own settings.
  if (m_extendType > last) return;
  // The value 5 gives the type 4 with evaluation beyond the ends, and 4 gives the same type
  // without it.
  shape.SetExtendType(static_cast<EQvgExtendType>(m_extendType & ~1u));
  shape.SetCanBeEvaluatedOnExtended(m_extendType & 1u);
}

int QvShapeRecord::ReadField(QvgParam1d& param) {
  QvgInterval interval;
  double a = 0.0, b = 0.0;
  if (!m_reader.Read(interval, a, b)) return 0;
  param = QvgParam1d(interval, a, b);
  return 1;
}

int QvShapeRecord::ReadField(QvPtr<QvgCurve>& curve) {
  if (!m_reader.DeserializePtrCurve(curve)) return 0;
  Count(curve);
  return 1;
}

int QvShapeRecord::ReadField(QvPtr<QvgSurface>& surface) {
  if (!m_reader.DeserializePtrSurface(surface)) return 0;
  Count(surface);
  return 1;
}

template <class Function>
static int stReadFunction(QvDeserialization& reader, QvPtr<Function>& function) {
  QvPtr<QvgCountedObjectWithType> read;
  if (!reader.DeserializePtrCountedObject(Function::kKind, read)) return 0;
  function = static_cast<Function*>(read.Value());
  return 1;
}

int QvShapeRecord::ReadField(QvPtr<QvgMathFunction1d>& function) {
  return stReadFunction(m_reader, function);
}

int QvShapeRecord::ReadField(QvPtr<QvgMathFunction3d>& function) {
  return stReadFunction(m_reader, function);
}

void QvShapeRecord::Count(const QvgGeometry* part) {
  const QvContextSerialData* const context = m_reader.CurrentContext();
  if (!part) return;
  // Sizes are known only to the context. Without one a part adds just the default size.
  const QvContextSerialData::ShapeSize size =
      context ? context->SizeOf(part) : QvContextSerialData::ShapeSize();
  m_sum.pieces += size.pieces;
  m_sum.evaluated += size.evaluated;
  m_dearestPart = std::max(m_dearestPart, size.evaluated);
}

QvContextSerialData::ShapeSize QvShapeRecord::Size(bool isChain) const {
  // A point on a chain lies on one part, so only the dearest counts: parts of 3 and 5 make 1 + 5 =
  // 6, but 1 + 8 = 9 for other shapes. A shape has at least one piece, even without parts.
  return {std::max(m_sum.pieces, 1ULL), 1 + (isChain ? m_dearestPart : m_sum.evaluated)};
}

bool QvShapeRecord::IsTooLarge(const QvContextSerialData::ShapeSize& size) {
  return size.pieces > kMaxPiecesOfShape || size.evaluated > kMaxShapesForOnePoint;
}

int QvReadKnots(QvDeserialization& reader, unsigned long long count, QvTArray<double>& knots,
                QvTArray<unsigned int>& multiplicities) {
  return reader.ReadEach(count, kBytesOfNumber, [&] {
    double knot = 0.0;
    if (!reader.Read(knot)) return 0;
    const unsigned int last = knots.GetSize();
    // Only neighbours that are exactly equal are joined. The knots 0 0 0 1 1 1 become 0 and 1,
    // each with multiplicity 3.
    if (last > 0 && knots[last - 1] == knot) {
      ++multiplicities[last - 1];
    } else {
      knots.Add(knot);
      multiplicities.Add(1);
    }
    return 1;
  });
}

int QvReadPointsAndWeights(QvDeserialization& reader, unsigned long long count, bool is3d,
                           QvTStructArray<QvgVector3d>& points, QvTArray<double>* weights) {
  return reader.ReadEach(count, 3 * kBytesOfNumber, [&] {
    QvgVector3d point;
    // In 2d the record has no z, and the weight follows y directly.
    if (!reader.Read(point.x, point.y) || (is3d && !reader.Read(point.z))) return 0;
    if (weights) {
      double weight = 0.0;
      if (!reader.Read(weight)) return 0;
      weights->Add(weight);
      // With the weight 2, a stored (4, 6) becomes the pole (2, 3).
      point /= weight;  // stored as they are multiplied by it
    }
    points.Add(point);
    return 1;
  });
}
