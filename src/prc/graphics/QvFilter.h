#pragma once

#include <bitset>

#include "foundation/QvArrays.h"
#include "prc/model/QvPRCBase.h"

class QvStepEntityReference;

/// Decides by layer, and entity by entity, what is shown of a product.
class QvFilter : public QvKind<QvFilter, QvPRCBase, kTypeFilter, kPrcFilter> {
 public:
  QvFilter();
  ~QvFilter() override;

  bool IsActiveFilter() const { return m_isActive; }

  /// Whether entities on `layer` pass.  An inclusive list lets only its own layers pass, an
  /// exclusive one all others.
  bool IsLayerInFilter(unsigned short layer) const;
  /// Adds all layers that don't pass.
  void HideLayers(std::bitset<0x10000>& hidden) const;

  /// The entities that the filter names, and whether only these are shown or all but these.
  const QvSArray<QvPtr<QvStepEntityReference>>& EntityReferences() const { return m_entities; }
  bool IsEntityFilterInclusive() const { return m_entitiesInclusive; }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  bool m_isActive = false;
  bool m_layersInclusive = false;
  QvTArray<unsigned short> m_layers;
  bool m_entitiesInclusive = false;
  QvSArray<QvPtr<QvStepEntityReference>> m_entities;
};
