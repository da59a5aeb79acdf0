#pragma once

#include "foundation/QvStatus.h"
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
  QvRepresentationItem();
  /// The copy may be placed in a part of its own: its source's reserved flag is clear.
  QvRepresentationItem(const QvRepresentationItem& other);
  ~QvRepresentationItem() override;

  /// The item's placement, or null.  It is an entry of the session's table, which keeps it alive.
  const QvCoordinateSystem* CoordinateSystem() const { return m_coordinateSystem; }
  void SetCoordinateSystemPointer(const QvCoordinateSystem* system);
  /// Enters `system` into the session's table, and places the item there; null takes the placement
  /// away.  Nothing changes for one that stands in this very item.  The placement from now on.
  const QvCoordinateSystem* AddCoordinateSystem(const QvPtr<QvCoordinateSystem>& system);
  /// Takes over copies of the source and the additional data of `other`, as far as it has them, and
  /// its placement, unless that stands in this very item.
  void ShallowDataCopy(const QvRepresentationItem& other);

  /// Moves the item by `transformation`; items that share its placement stay where they are.
  /// 0, or a status, with the item unchanged.
  virtual enum_QvStatus Transform(const QvTransformation3d& transformation);

  /// The box of the exact geometry, in the model's units.  With `edgesSuffice` what surfaces bulge
  /// out between their edges may be left out.  Here -1: there is none.
  virtual enum_QvStatus GetOrCalculateBoundingBox(QvgBoundingBox& box, bool edgesSuffice);
  /// Cuts exact geometry into triangles and lines, with the settings of the part's tessellation;
  /// what came with a tessellation only with `force`.  -1 when there is nothing to cut.
  virtual enum_QvStatus PopulateProductTessellation(bool force,
                                                    QvProductTessellation& tessellation);

  /// The tessellation stored with the item, or null.
  QvBaseTessData* BaseTessData() const;
  /// Null removes it.  One of a kind that the item can't use answers a status and changes nothing.
  enum_QvStatus SetBaseTessData(QvBaseTessData* tessData);
  enum_QvStatus RemoveBaseTessData();

  /// Whether the item has no exact geometry.
  virtual bool HasNoGeometry() const { return false; }

  virtual unsigned int EstimatedSize() const { return 1; }
  virtual unsigned int TotalRepresentationItemsCount() const { return 1; }
  /// How many nodes the item makes in a scene: itself, and all that a set holds.
  virtual unsigned int NodeCount() const { return 1; }

  /// A new, free copy.
  virtual QvRepresentationItem* Clone() const = 0;

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 protected:
  /// The kind of tessellation that the item can show; 0 for none.
  virtual unsigned int TessellationKind() const { return 0; }

  /// Reads whether the item has an exact body; if so, it waits for it.
  int ReadBodyReference(QvDeserialization* reader);

 private:
  const QvCoordinateSystem* m_coordinateSystem = nullptr;
  QvPtr<QvBaseTessData> m_tessellation;
};
