#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvgVector.h"

class QvFace;
class QvXKGrid;
class QvXKRecordReader;
class QvgBSplineSurface;

/// A B-spline surface as a compact body stores it.  The first row and the first column of control
/// points stand as steps from one to the next.  Every other point is expected to make a
/// parallelogram with three neighbours, and only its distance from there is stored:
///
///     a --- c          expected: b + c - a
///     |     |
///     b --- ?
class QvXKBSplineSurface {
 public:
  /// What stands in the record, in its order.  Widths don't count the sign, which stands before
  /// each number; from 31 on the numbers stand in full.
  struct Record {
    enum KindOfKnots { kEven, kInner, kEnds };
    struct Direction {
      unsigned int degree = 0;
      QvTArray<bool> areRepeated;               // for each knot: it counts as often as the last one
      QvTArray<unsigned int> multiplicities;  // of the others
      bool isClosed = false;
      KindOfKnots kind = kEven;
      unsigned int width = 0;
      double step = 0.0;         // follows from the width
      QvTArray<double> knots;  // kInner: the gap before each inner knot; kEnds: the outer gaps
    };
    enum KindOfPoint { kAsExpected, kAlongNormal, kInPlane, kFree };

    Direction u, v;
    double step = 0.0;                    // of all points but the first
    unsigned int widthOfSteps = 0;        // in the first row and the first column
    unsigned int widthOfCorrections = 0;  // everywhere else
    // Row by row, as the surface's points: v runs fastest.  The first point stands as it is, the
    // others of the first row and column as steps.  The kind tells which coordinates of a
    // correction are stored: none, z, x and y, or all.
    QvTStructArray<QvgVector3d> points;
    QvTArray<KindOfPoint> kinds;
    QvTArray<double> weights;  // empty for a surface without
    unsigned int widthOfWeights = 0;
    double stepOfWeights = 0.0;  // stored before them, but for full ones
  };

  /// 1, or 0 with the reader's error set.  Numbers that make no surface are read all the same.
  int Deserialize(QvXKRecordReader& reader);

  /// Gives the face the surface.
  enum_QvStatus CreateQvFace(QvFace& face) const;

  // ---- Packing ---------------------------------------------------------------------------------

  /// Fills the record.  The surface that comes back has the same control points, within a fifth of
  /// T, and other parameters.  1, or 0 for a surface that no record can hold.
  int AddInfos(const QvgBSplineSurface& surface, const QvXKGrid& grid);
  /// Empty but for a surface that was packed.
  const Record& GetRecord() const { return m_record; }
  /// `out` is a new surface made from the record, which the caller owns.
  bool PseudoDesserialize(QvgBSplineSurface*& out) const;

 private:
  struct Direction {
    unsigned int degree = 0;
    QvTArray<unsigned int> multiplicities;  // of the distinct knots
    QvTArray<double> knots;

    long long NbPoints() const;  // 0 or less where the numbers don't fit together
  };

  static Direction Expand(const Record::Direction& stored);
  void Expand(const Record& record);
  static int ReadPoints(QvXKRecordReader& reader, long long rows, long long columns,
                        Record& record);
  enum_QvStatus Create(QvgBSplineSurface*& out) const;

  Direction m_u, m_v;
  QvTStructArray<QvgVector3d> m_points;  // row by row: v runs fastest
  QvTArray<double> m_weights;            // empty for a surface without
  Record m_record;
};

/// The point that a compact surface expects beside three neighbours, and where its correction leads
/// from there.  The reader and what packs share this, so that both have the same points.
struct QvXKForetoldPoint {
  QvXKForetoldPoint(const QvgVector3d& a, const QvgVector3d& b, const QvgVector3d& c);

  QvgVector3d expected;
  QvgVector3d x, y, normal;  // x leads towards b
  bool hasFrame = false;     // the three are no points of one line

  QvgVector3d Corrected(QvXKBSplineSurface::Record::KindOfPoint kind,
                        const QvgVector3d& correction) const;
};
