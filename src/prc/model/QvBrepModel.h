#pragma once

#include "foundation/QvStatus.h"
#include "prc/model/QvRepresentationItem.h"

/// An item with exact geometry.  It shows the triangles that the file stores with it.
class QvBrepModel : public QvKind<QvBrepModel, QvRepresentationItem, kTypeBrepModel, kPrcBrepModel> {
 public:
  QvBrepModel() = default;
  /// The copy has no triangles stored with it.
  QvBrepModel(const QvBrepModel& other) : QvKind(other), m_oldType(other.m_oldType) {
    RemoveBaseTessData();
  }

  /// Whether the body encloses a volume.
  static constexpr unsigned int kClosedBody = 1000026;
  static constexpr unsigned int kOpenBody = 1000028;
  unsigned int GetOldType() const { return m_oldType; }

  // See QvRepresentationItem and QvStep.
  enum_QvStatus RootBrepModel(QvTArray<const QvBrepModel*>& models) const override;
  bool HasNoGeometry() const override { return true; }
  QvBrepModel* Clone() const override { return new QvBrepModel(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 protected:
  unsigned int TessellationKind() const override { return kType3DTessData; }

  unsigned int m_oldType = 0;
};

/// A plane without bounds, as an item of its own.
class QvPlane : public QvKind<QvPlane, QvBrepModel, kTypePlane, kPrcPlane> {
 public:
  QvPlane() { m_oldType = kTypePlane; }

  // See QvRepresentationItem.
  QvPlane* Clone() const override { return new QvPlane(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;
};
