#pragma once

#include "prc/model/QvRepresentationItem.h"

class Qv3DTessData;

/// A body that is nothing but triangles.
class QvPolyBrepModel
    : public QvKind<QvPolyBrepModel, QvRepresentationItem, kTypePolyBrepModel, kPrcPolyBrepModel> {
 public:
  /// Whether the triangles enclose a volume.
  static constexpr unsigned int kClosedBody = 1000029;
  static constexpr unsigned int kOpenBody = 1000030;
  unsigned int GetOldType() const { return m_oldType; }
  void SetOldType(unsigned int type);  // one of the two; others are ignored

  // See QvRepresentationItem.  Copies of the item share its triangles.
  int PopulateProductTessellation(bool force, QvProductTessellation& tessellation) override;
  int SetBaseTessData(QvBaseTessData* tessData) override;
  int RemoveBaseTessData() override;
  QvBaseTessData* BaseTessData() const override;
  bool HasNoGeometry() const override { return true; }
  QvPolyBrepModel* Clone() const override;

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvPtr<Qv3DTessData> m_tessellation;
  unsigned int m_oldType = 0;
};
