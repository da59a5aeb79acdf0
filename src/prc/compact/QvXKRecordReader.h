#pragma once

#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvXKDeserialization.h"

/// What the records of one compact body or curve are read with.  All their points lie on grids that
/// follow from one tolerance T, which the body stores first: whoever read T sets it here.
///
/// Each read answers 1, or 0 with the reader's error set.
class QvXKRecordReader : public QvXKDeserialization {
 public:
  explicit QvXKRecordReader(QvDeserialization& father)
      : QvXKDeserialization(&father), m_father(father) {}

  QvDeserialization& Father() { return m_father; }

  void SetTolerance(double tolerance) { m_tolerance = tolerance; }
  /// How far edges may lie from their faces.
  double XKTolForCompactData() const { return m_tolerance; }
  /// The grid of vertices, centres and other single points.
  double XKVertexSerialTol() const { return m_tolerance / 100; }

  /// Fields that are stored as in all records.
  template <class... Field>
  int Read(Field&... fields) {
    return m_father.Read(fields...);
  }

  /// What comes next: a kind of face or curve, or the end of a loop (kTypeXK... in QvTypeCodes.h).
  int get_XK_id(unsigned int& id);
  /// A point of the finest grid, or in full where that is shorter.
  int DeserializeQvXKCompressedPoint(QvgVector3d& point);
  /// `count` points behind their common width; beyond 30 bits each of them stands in full.
  int ReadPoints(unsigned int count, double step, QvTStructArray<QvgVector3d>& points);

 private:
  QvDeserialization& m_father;
  double m_tolerance = 0.0;
};
