#pragma once

#include "foundation/QvStatus.h"
#include "prc/model/QvRepresentationItem.h"

class QvCartesianTransformation3d;
class QvMatrix;
class QvgAxis2Placement;

/// A body that is nothing but triangles.
class QvPolyBrepModel
    : public QvKind<QvPolyBrepModel, QvRepresentationItem, kTypePolyBrepModel, kPrcPolyBrepModel> {
 public:
  /// Whether the triangles enclose a volume.
  static constexpr unsigned int kClosedBody = 1000029;
  static constexpr unsigned int kOpenBody = 1000030;
  unsigned int GetOldType() const { return m_oldType; }
  void SetOldType(unsigned int type) {  // one of these two; others change nothing
    if (type == kClosedBody || type == kOpenBody) m_oldType = type;
  }

  /// Moves the points and normals themselves, also for the copies that share them.  Answers
  /// kStatusNullPointer without triangles.
  enum_QvStatus MakeTransform(const QvgAxis2Placement& placement, double scale);
  enum_QvStatus MakeGeneralTransform(const QvCartesianTransformation3d& transformation);

  // See QvRepresentationItem.  Copies of the item share its triangles.
  enum_QvStatus PopulateProductTessellation(bool, QvProductTessellation&) override {
    return kStatusOk;
  }
  bool HasNoGeometry() const override { return true; }
  QvPolyBrepModel* Clone() const override { return new QvPolyBrepModel(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 protected:
  unsigned int TessellationKind() const override { return kType3DTessData; }

 private:
  enum_QvStatus MovePoints(const QvMatrix& matrix);

  unsigned int m_oldType = 0;
};
