#pragma once

#include "prc/model/QvStep.h"

class QvBaseTessData;
class QvCoordinateSystem;
class QvProductTessellation;
class QvTransformation3d;
class QvgBoundingBox;

/// One piece of a part's contents: a body, a curve, points, a direction, a plane, a set of
/// further items, or a coordinate system.
class QvRepresentationItem : public QvKind<QvRepresentationItem, QvStep, kTypeRepresentationItem> {
 public:
  QvRepresentationItem() = default;
  /// The copy may be placed in a part of its own: its source's reserved flag is clear.
  QvRepresentationItem(const QvRepresentationItem& other);

  /// The item's placement, or null.  It is an entry of the session's table, which keeps it alive.
  const QvCoordinateSystem* CoordinateSystem() const { return m_coordinateSystem; }
  void SetCoordinateSystemPointer(const QvCoordinateSystem* system) { m_coordinateSystem = system; }

  /// Moves the item by `transformation`; items that share its placement stay where they are.
  /// 0, or a status, with the item unchanged.
  virtual int Transform(const QvTransformation3d& transformation);

  /// 0 with the item's box, or a status when it has none; `force` computes it anew.
  virtual int GetOrCalculateBoundingBox(QvgBoundingBox& box, bool force) const;

  /// Adds the item to the tessellation of its part.  -1 when there is nothing to add.
  virtual int PopulateProductTessellation(bool force, QvProductTessellation& tessellation);

  /// The tessellation stored with the item.  Setting one of a kind that the item can't use
  /// answers a status and changes nothing; null removes it.
  virtual int SetBaseTessData(QvBaseTessData* tessData);
  virtual int RemoveBaseTessData();
  virtual QvBaseTessData* BaseTessData() const;
  virtual bool HasNoGeometry() const { return false; }

  virtual unsigned int EstimatedSize() const { return 1; }
  virtual unsigned int TotalRepresentationItemsCount() const { return 1; }

  /// A new, free copy.
  virtual QvRepresentationItem* Clone() const = 0;

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  const QvCoordinateSystem* m_coordinateSystem = nullptr;
};
