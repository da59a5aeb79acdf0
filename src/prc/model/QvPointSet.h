#pragma once

#include <optional>

#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"
#include "prc/model/QvRepresentationItem.h"

/// A single point, or none.  Only files up to version 6299 have such records, and those are empty.
class QvPoint : public QvKind<QvPoint, QvRepresentationItem, kTypePoint, kPrcPointSet> {
 public:
  QvPoint() = default;
  explicit QvPoint(const QvgVector3d& point) : m_point(point) {}
  const std::optional<QvgVector3d>& Value() const { return m_point; }

  // See QvRepresentationItem.
  QvPoint* Clone() const override { return new QvPoint(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  std::optional<QvgVector3d> m_point;
};

/// A list of points.
class QvPointSet : public QvKind<QvPointSet, QvRepresentationItem, kTypePointSet, kPrcPointSet> {
 public:
  QvTStructArray<QvgVector3d>& Points() { return m_points; }
  const QvTStructArray<QvgVector3d>& Points() const { return m_points; }

  /// The only point of `set`, with the set's source, place and additional data.  0, or a status
  /// for a set of another size, with `point` null.
  static enum_QvStatus ConvertToQvPoint(const QvPointSet& set, QvPtr<QvPoint>& point);

  // See QvRepresentationItem.
  enum_QvStatus PopulateProductTessellation(bool, QvProductTessellation&) override {
    return kStatusOk;
  }
  QvPointSet* Clone() const override { return new QvPointSet(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvTStructArray<QvgVector3d> m_points;
};
