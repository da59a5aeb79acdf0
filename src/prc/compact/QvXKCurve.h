#pragma once

#include <memory>

#include "foundation/QvPtr.h"
#include "foundation/QvTypeCodes.h"
#include "foundation/QvgVector.h"
#include "geometry/shape/QvgCurve.h"

class QvXKRecordReader;

/// States the kind of a class of compact curves or faces: it answers to its own code, and to those
/// of its bases.
template <class Base, unsigned int type>
class QvXKKind : public Base {
 public:
  using Base::Base;
  unsigned int GetType() const override { return type; }
  bool IsKindOf(unsigned int other) const override {
    return other == type || Base::IsKindOf(other);
  }
};

/// A curve as a compact body stores it: only what does not follow from its two ends, such as the
/// centre of an arc.  The ends are known when the whole body has been read.
///
///     std::unique_ptr<QvXKCurve> stored;
///     if (!QvXKCurve::Make(reader, id, stored) || !stored->Deserialize(reader)) return 0;
///     ...
///     edge->SetCurve(stored->CurveBetween(start, end));
///
/// The kinds are in QvXKCurveKinds.h, and what makes them from curves in QvXKCurveEncoder.h.  This
/// class by itself stands for the curve of another edge.
class QvXKCurve {
 public:
  QvXKCurve() = default;
  QvXKCurve(const QvgVector3d& start, const QvgVector3d& end) : m_start(start), m_end(end) {}
  /// The curve of the edge with that number (see QvXKEdge).
  explicit QvXKCurve(int index) : m_index(index) {}
  virtual ~QvXKCurve() = default;

  /// Makes the kind that `id` stands for, as QvXKRecordReader::get_XK_id gave it.  Its record comes
  /// later, behind the ends.  1, or 0 with the reader's error set, also for what is no curve.
  static int Make(QvXKRecordReader& reader, unsigned int id, std::unique_ptr<QvXKCurve>& curve);
  /// An arc alone, whose kind stands in one or two bits.
  static int MakeCircle(QvXKRecordReader& reader, std::unique_ptr<QvXKCurve>& curve);
  /// Reads a whole curve: kind, ends and record.
  static int DeserializeQvXKCurve(QvXKRecordReader& reader, QvPtr<QvgCurve>& curve);

  /// The code of the kind: kTypeXKLine and so on.
  virtual unsigned int GetType() const { return kTypeXKCurve; }
  /// Also true for the codes of families, such as kTypeXKCircle.
  virtual bool IsKindOf(unsigned int type) const { return type == kTypeXKCurve; }
  bool IsLine() const { return IsKindOf(kTypeXKLine); }
  bool IsCircle() const { return IsKindOf(kTypeXKCircle); }
  bool IsBSplineHermiteCurve() const { return IsKindOf(kTypeXKBSplineHermiteCurve); }

  /// Reads the record.  1, or 0 with the reader's error set.
  virtual int Deserialize(QvXKRecordReader& reader);
  virtual enum_QvStatus ComputeQvCurve(const QvgVector3d& start, const QvgVector3d& end,
                                       QvPtr<QvgCurve>& curve) const;

  /// The same, or a straight line where the record gives no curve.  Null only when the ends are no
  /// numbers.
  QvPtr<QvgCurve> CurveBetween(const QvgVector3d& start, const QvgVector3d& end) const;

  /// The ends that are stored with a curve that belongs to no edge, such as a part of a chain.
  const QvgVector3d& GetStartPt() const { return m_start; }
  const QvgVector3d& GetEndPt() const { return m_end; }

  bool IsRef() const { return m_index != -1; }
  int Index() const { return m_index; }

 protected:
  /// Reads kind, ends and record of a curve that belongs to no edge.
  static int ReadWhole(QvXKRecordReader& reader, std::unique_ptr<QvXKCurve>& curve);

 private:
  QvgVector3d m_start, m_end;
  int m_index = -1;
};

/// The segment from `start` to `end`, whose parameter is the length.  Between two equal points it
/// has none.
enum_QvStatus QvXKMakeSegment(const QvgVector3d& start, const QvgVector3d& end,
                              QvPtr<QvgCurve>& curve);
