#pragma once

#include "foundation/QvgVector.h"
#include "prc/model/QvRepresentationItem.h"

/// A list of points.
class QvPointSet : public QvKind<QvPointSet, QvRepresentationItem, kTypePointSet, kPrcPointSet> {
 public:
  QvTStructArray<QvgVector3d>& Points() { return m_points; }
  const QvTStructArray<QvgVector3d>& Points() const { return m_points; }

  // See QvRepresentationItem.
  int PopulateProductTessellation(bool, QvProductTessellation&) override { return 0; }
  QvPointSet* Clone() const override { return new QvPointSet(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvTStructArray<QvgVector3d> m_points;
};
