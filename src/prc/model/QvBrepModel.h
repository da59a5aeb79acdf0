#pragma once

#include "foundation/QvStatus.h"
#include "prc/model/QvRepresentationItem.h"

class QvBrepData;
class QvgAxis2Placement;

/// An item with exact geometry.  It shows the triangles that the file stores with it.
class QvBrepModel
    : public QvKind<QvBrepModel, QvRepresentationItem, kTypeBrepModel, kPrcBrepModel> {
 public:
  /// Whether the body encloses a volume.
  static constexpr unsigned int kClosedBody = 1000026;
  static constexpr unsigned int kOpenBody = 1000028;
  unsigned int GetOldType() const { return m_oldType; }

  QvBrepModel();
  /// The copy shares the body, and has no triangles stored with it.
  QvBrepModel(const QvBrepModel& other);
  ~QvBrepModel() override;
  /// `item` is a new item for the body, which the caller owns.  200 without a body.
  static enum_QvStatus Create(QvBrepData* body, unsigned int oldType, QvBrepModel*& item);

  /// The exact body, or null.
  QvBrepData* BrepData() const;
  /// Makes this item the body's owner, for as long as it has it.
  enum_QvStatus SetBrepData(const QvPtr<QvBrepData>& body);

  /// From the body's coordinates to the model's units; 1 without a body.
  double CurrentScale() const;
  /// 200 without a body; else see QvBody.
  enum_QvStatus SetCurrentScale(double scale);

  // See QvRepresentationItem and QvStep.  200 without a body.
  enum_QvStatus GetOrCalculateBoundingBox(QvgBoundingBox& box, bool edgesSuffice) override;
  enum_QvStatus PopulateProductTessellation(bool force,
                                            QvProductTessellation& tessellation) override;
  enum_QvStatus RootBrepModel(QvTArray<const QvBrepModel*>& models) const override;
  bool HasNoGeometry() const override;
  QvBrepModel* Clone() const override { return new QvBrepModel(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 protected:
  unsigned int TessellationKind() const override { return kType3DTessData; }

  unsigned int m_oldType = 0;

 private:
  QvPtr<QvBrepData> m_body;
};

/// A plane without bounds, as an item of its own.
class QvPlane : public QvKind<QvPlane, QvBrepModel, kTypePlane, kPrcPlane> {
 public:
  QvPlane() { m_oldType = kTypePlane; }
  /// Becomes the body's owner; its first face tells the plane.
  explicit QvPlane(const QvPtr<QvBrepData>& body);

  /// Where the plane lies: its normal is Z.  The global frame when there is no such face.
  QvgAxis2Placement GetAxis2Placement() const;

  // See QvRepresentationItem.
  QvPlane* Clone() const override { return new QvPlane(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;
};
