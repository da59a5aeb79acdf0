#pragma once

#include <bitset>

#include "prc/graphics/QvFilterItem.h"
#include "prc/model/QvPRCBase.h"

/// Decides what is shown of a product: by colour, layer and kind, and entity by entity.  Files have
/// layers and entities alone.
///
///     const QvPtr<QvFilter> filter = new QvFilter(L"No screws", /*active=*/true);
///     filter->EntityFilterItem().AddEntity(screw);
///     occurence->SetEntityFilter(filter);
class QvFilter : public QvKind<QvFilter, QvPRCBase, kTypeFilter, kPrcFilter> {
 public:
  QvFilter() = default;
  QvFilter(const QvString& name, bool active) : m_isActive(active) { SetName(name); }

  bool IsActiveFilter() const { return m_isActive; }
  void SetAsActiveFilter(const bool& active) { m_isActive = active; }

  QvColorFilterItem& ColorFilterItem() { return m_colors; }
  const QvColorFilterItem& ColorFilterItem() const { return m_colors; }
  QvLayerFilterItem& LayerFilterItem() { return m_layers; }
  const QvLayerFilterItem& LayerFilterItem() const { return m_layers; }
  QvTypeFilterItem& TypeFilterItem() { return m_types; }
  const QvTypeFilterItem& TypeFilterItem() const { return m_types; }
  QvEntityFilterItem& EntityFilterItem() { return m_entities; }
  const QvEntityFilterItem& EntityFilterItem() const { return m_entities; }

  /// Whether what is asked for passes.  With `flag` false, whether it does not: see QvFilterItem.
  bool IsColorInFilter(unsigned int color, bool flag) const {
    return m_colors.IsColorInFilter(color, flag);
  }
  bool IsLayerInFilter(unsigned short layer, bool flag) const {
    return m_layers.IsLayerInFilter(layer, flag);
  }
  bool IsTypeInFilter(unsigned int type, bool flag) const {
    return m_types.IsTypeInFilter(type, flag);
  }
  bool IsEntityInFilter(const QvPtr<QvStep>& entity, bool flag) const {
    return m_entities.IsEntityInFilter(entity, flag);
  }
  /// The same for all that there may be; false for a list that tells some from others.
  bool IsAllColorsInFilter(bool flag) const { return m_colors.IsAllInFilter(flag); }
  bool IsAllLayersInFilter(bool flag) const { return m_layers.IsAllInFilter(flag); }
  bool IsAllTypesInFilter(bool flag) const { return m_types.IsAllInFilter(flag); }
  bool IsAllEntitiesInFilter(bool flag) const { return m_entities.IsAllInFilter(flag); }

  /// Adds all layers that don't pass.
  void HideLayers(std::bitset<0x10000>& hidden) const;

  /// Whether both have the same name and lists, in any order.  Which one is active is not compared.
  bool operator==(const QvFilter& other) const;
  bool operator!=(const QvFilter& other) const { return !(*this == other); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvColorFilterItem m_colors;
  QvLayerFilterItem m_layers;
  QvTypeFilterItem m_types;
  QvEntityFilterItem m_entities;
  bool m_isActive = false;
};
