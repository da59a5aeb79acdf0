#pragma once

#include <bitset>
#include <memory>
#include <string>

#include "prc/graphics/QvFilter.h"
#include "prc/model/QvCascadedAttributes.h"

class QvNuvoGlobalHelper;
class QvPMITessellationBuilder;

using QvLayers = std::shared_ptr<const std::bitset<0x10000>>;

/// The cascaded attributes of an import.  Beside the look of an entity they hold what its node in
/// the scene is called, the filters that hide layers, and the unit.
///
/// Names end with "." and an identifier.  What stands below an occurrence gets the occurrence's
/// identifier appended: a part that shows in two places has two nodes, with different names.
class QvNuvoCascadedAttributes : public QvCascadedAttributes {
 public:
  /// Becomes what `entity` looks like below `father`.  The node's name is not handed down.
  void Push(const QvStep& entity, const QvNuvoCascadedAttributes& father);

  /// Finds the name of the entity's node.  1, or 0 for an entity without a name.
  int ComputeUniqueNameID(const QvStep& entity);
  const QvString& UniqueName() const { return m_uniqueName; }

  /// The filters that hold from here on, instead of those above.  Without an active one among them
  /// those above stay.
  void SetArrayOfFilter(const QvSArray<QvPtr<QvFilter>>& filters);
  /// Whether an active filter hides the layer.
  bool IsLayerFiltered(unsigned short layer) const {
    return m_hiddenLayers && m_hiddenLayers->test(layer);
  }
  bool IsVisible() const { return Show() && !IsLayerFiltered(Layer()); }

  double UnitScale() const { return m_unitScale; }
  void SetUnitScale(double scale) { m_unitScale = scale; }

  /// The current import's; null between two imports.  The import sets them with QvScopedValue.
  static QvNuvoGlobalHelper* stm_psGlobalHelper;
  static QvPMITessellationBuilder* stm_psPMITessellationBuilder;

 private:
  // "." and the identifier of the nearest occurrence; null for none.
  std::shared_ptr<const std::wstring> m_suffix;
  QvString m_uniqueName;
  QvLayers m_hiddenLayers;  // null for none
  double m_unitScale = 1.0;
};
