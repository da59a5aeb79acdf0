#pragma once

#include "prc/model/QvRepresentationItem.h"

/// A body that is nothing but triangles.
class QvPolyBrepModel
    : public QvKind<QvPolyBrepModel, QvRepresentationItem, kTypePolyBrepModel, kPrcPolyBrepModel> {
 public:
  /// Whether the triangles enclose a volume.
  static constexpr unsigned int kClosedBody = 1000029;
  static constexpr unsigned int kOpenBody = 1000030;
  unsigned int GetOldType() const { return m_oldType; }

  // See QvRepresentationItem.  Copies of the item share its triangles.
  int PopulateProductTessellation(bool, QvProductTessellation&) override { return 0; }
  bool HasNoGeometry() const override { return true; }
  QvPolyBrepModel* Clone() const override { return new QvPolyBrepModel(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 protected:
  unsigned int TessellationKind() const override { return kType3DTessData; }

 private:
  unsigned int m_oldType = 0;
};
