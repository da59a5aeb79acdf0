#pragma once

#include <memory>

#include "foundation/QvPtr.h"
#include "foundation/QvgVector.h"
#include "geometry/shape/QvgCurve.h"

class QvXKRecordReader;

/// A curve as a compact body stores it: only what does not follow from its two ends, such as the
/// centre of an arc.  The ends are known when the whole body has been read.
///
///     std::unique_ptr<QvXKCurve> stored;
///     if (!QvXKCurve::Make(reader, id, stored) || !stored->Deserialize(reader)) return 0;
///     ...
///     edge->SetCurve(stored->CurveBetween(start, end));
class QvXKCurve {
 public:
  virtual ~QvXKCurve() = default;

  /// Makes the kind that `id` stands for, as QvXKRecordReader::get_XK_id gave it.  Its record comes
  /// later, behind the ends.  1, or 0 with the reader's error set, also for what is no curve.
  static int Make(QvXKRecordReader& reader, unsigned int id, std::unique_ptr<QvXKCurve>& curve);
  /// An arc alone, whose kind stands in one or two bits.
  static int MakeCircle(QvXKRecordReader& reader, std::unique_ptr<QvXKCurve>& curve);
  /// Reads a whole curve: kind, ends and record.
  static int DeserializeQvXKCurve(QvXKRecordReader& reader, QvPtr<QvgCurve>& curve);

  /// Reads the record.  1, or 0 with the reader's error set.
  virtual int Deserialize(QvXKRecordReader& reader) = 0;
  virtual enum_QvStatus ComputeQvCurve(const QvgVector3d& start, const QvgVector3d& end,
                                       QvPtr<QvgCurve>& curve) const = 0;
  virtual bool IsLine() const { return false; }

  /// The same, or a straight line where the record gives no curve.  Null only when the ends are no
  /// numbers.
  QvPtr<QvgCurve> CurveBetween(const QvgVector3d& start, const QvgVector3d& end) const;
};

/// The segment from `start` to `end`, whose parameter is the length.  Between two equal points it
/// has none.
enum_QvStatus QvXKMakeSegment(const QvgVector3d& start, const QvgVector3d& end,
                              QvPtr<QvgCurve>& curve);
