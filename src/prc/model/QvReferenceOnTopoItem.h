#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "prc/model/QvStep.h"

class QvBaseTessData;
class QvBrepData;
class QvTopoItem;

/// Names a face, an edge or another topological item inside one body, so that looks and links can
/// be attached to it alone.
class QvReferenceOnTopoItem : public QvKind<QvReferenceOnTopoItem, QvStep, kTypeReferenceOnTopoItem,
                                            kPrcReferenceOnTopoItem> {
 public:
  QvReferenceOnTopoItem() = default;
  /// The copy names the same item, and has no identifiers.
  QvReferenceOnTopoItem(const QvReferenceOnTopoItem& other)
      : QvKind(other),
        m_itemType(other.m_itemType),
        m_itemData(other.m_itemData),
        m_body(other.m_body),
        m_tessellation(other.m_tessellation),
        m_item(other.m_item) {}

  /// The run-time code of the item's class, such as kTypeFace.
  unsigned int TopoItemType() const { return m_itemType; }
  void SetTopoItemType(unsigned int type) { m_itemType = type; }
  /// The run-time code for the code under which files store an item; 0xFFFFFFFF for others.
  static unsigned int TopoItemTypeFromFile(unsigned int prcType);

  /// Where the item stands in its body; for a face, its number alone.
  QvTArray<unsigned int>& TopoItemData() { return m_itemData; }
  const QvTArray<unsigned int>& TopoItemData() const { return m_itemData; }

  /// The exact body; null when it was not read.
  QvBrepData* ReferenceBrepData() const;
  void SetReferenceBrepData(const QvPtr<QvBrepData>& body) { m_body = body; }

  /// The tessellation that shows the body.
  const QvPtr<QvBaseTessData>& ReferenceBaseTessData() const { return m_tessellation; }
  void SetReferenceBaseTessData(const QvPtr<QvBaseTessData>& body) { m_tessellation = body; }

  /// The item's identifiers in the authoring system; 0 from a file, which has none.
  const QvModellerData& ModellerData() const { return m_modellerData; }
  void SetModellerData(const QvModellerData& data) { m_modellerData = data; }
  unsigned int NonPersistentId() const { return m_modellerData.NonPersistentId(); }
  void SetNonPersistentId(unsigned int id) { m_modellerData.SetNonPersistentId(id); }
  unsigned int PersistentId() const { return m_modellerData.PersistentId(); }
  void SetPersistentId(unsigned int id) { m_modellerData.SetPersistentId(id); }

  // See QvPRCAllBase.  Up to version 7045 the reference states the item's type before it.
  int Deserialize2(QvDeserialization* reader) override;

  // ---- For callers; no import needs it ----------------------------------------------------------

  /// The item itself, for who has looked it up; null before.  The reference doesn't keep it alive.
  const QvTopoItem* TopoItem() const { return m_item; }
  void SetTopoItem(const QvTopoItem* item) { m_item = item; }

 private:
  unsigned int m_itemType = kTypeTopoItem;
  QvTArray<unsigned int> m_itemData;
  QvPtr<QvBrepData> m_body;
  QvPtr<QvBaseTessData> m_tessellation;
  const QvTopoItem* m_item = nullptr;
  QvModellerData m_modellerData;
};
