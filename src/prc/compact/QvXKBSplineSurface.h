#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvgVector.h"

class QvFace;
class QvXKRecordReader;

/// A B-spline surface as a compact body stores it.  The first row and the first column of control
/// points stand as steps from one to the next.  Every other point is expected to make a
/// parallelogram with three neighbours, and only its distance from there is stored:
///
///     a --- c          expected: b + c - a
///     |     |
///     b --- ?
class QvXKBSplineSurface {
 public:
  /// 1, or 0 with the reader's error set.  Numbers that make no surface are read all the same.
  int Deserialize(QvXKRecordReader& reader);

  /// Gives the face the surface.
  enum_QvStatus CreateQvFace(QvFace& face) const;

 private:
  struct Direction {
    unsigned int degree = 0;
    QvTArray<unsigned int> multiplicities;  // of the distinct knots
    QvTArray<double> knots;
    bool isClosed = false;

    long long NbPoints() const;  // 0 or less where the numbers don't fit together
    int ReadMultiplicities(QvXKRecordReader& reader);
    int ReadKnots(QvXKRecordReader& reader);
  };

  int ReadPoints(QvXKRecordReader& reader);
  static int ReadCorrection(QvXKRecordReader& reader, unsigned int width, const QvgVector3d& toB,
                            const QvgVector3d& toC, QvgVector3d& correction);
  int ReadWeights(QvXKRecordReader& reader);

  Direction m_u, m_v;
  QvTStructArray<QvgVector3d> m_points;  // row by row: v runs fastest
  QvTArray<double> m_weights;            // empty for a surface without
};
