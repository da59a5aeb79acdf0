#pragma once

#include <unordered_map>

#include "foundation/QvStatus.h"
#include "geometry/core/QvMemoryManageableObject.h"
#include "prc/reading/QvReadParameters.h"

class QvEdgeTessellationMap;
class QvModelFile;
class QvPartDefinition;
class QvRepresentationItem;
class QvTopoContext;

/// Cuts the exact geometry of a part into triangles and lines, right after its file structure was
/// read.  Two functions that the import sets do the work: one cuts an item, the other takes what
/// was made of it to the scene.
class QvProductTessellation : public QvMemoryManageableObject {
 public:
  explicit QvProductTessellation(const QvReadGraphicParameters& parameters)
      : m_parameters(parameters) {}

  /// An item that holds others changes the settings for their time.
  QvReadGraphicParameters& ReadGraphicParameters() { return m_parameters; }
  const QvReadGraphicParameters& ReadGraphicParameters() const { return m_parameters; }

  /// Says that the items of a part are going to be cut: contexts of which they are keep their
  /// geometry until then.  To be called for all parts that share contexts, before the first one is
  /// populated; a part alone needs no announcement.
  static void Announce(const QvPartDefinition& part);
  /// Asks each item of the part in turn, and then lets go of the geometry that no other item needs,
  /// if the settings want it.  Always 0: an item that can't be cut shows nothing.
  enum_QvStatus Populate(const QvPartDefinition& part);
  /// The same for items of any parts, each with a model file and a chord height of its own; also
  /// those that have a tessellation are cut.
  enum_QvStatus Populate(const QvSArray<QvPtr<QvRepresentationItem>>& items,
                         const QvTArray<const QvModelFile*>& modelFiles,
                         const QvTArray<double>& chordHeights);
  /// One item; whatever it throws costs no other.
  void PopulateItem(QvRepresentationItem& item, bool force);

  /// Cuts an item by itself, whether or not it has a tessellation, and hands the result on.
  enum_QvStatus TessellateItem(QvRepresentationItem& item) const {
    return stm_PFTessellateItemFn(item, m_parameters);
  }
  using TessellateItemFn = enum_QvStatus (*)(QvRepresentationItem&,
                                             const QvReadGraphicParameters&);
  static void stSetTessellateItemFn(TessellateItemFn function);  // null for none

  /// Receives an item as soon as it is cut, with the settings that were used.
  using ProcessTessellationFn = enum_QvStatus (*)(QvRepresentationItem*,
                                                  const QvGraphicParameters&);
  static void stSetProcessTessellationFn(ProcessTessellationFn function);  // null for none
  /// -1 when no function is set.
  static enum_QvStatus stCallProcessTessellationFn(QvRepresentationItem* item,
                                                   const QvGraphicParameters& parameters);

 private:
  // How often the items of a run still need each context.
  using ContextUses = std::unordered_map<const QvTopoContext*, unsigned int>;
  static ContextUses CountUses(const QvSArray<QvPtr<QvRepresentationItem>>& items);
  // Lets go of the contexts that only this item still needed.
  void ReleaseAfter(const QvRepresentationItem& item, ContextUses& uses) const;
  static TessellateItemFn stm_PFTessellateItemFn;
  static ProcessTessellationFn stm_PFProcessTessellationFn;
  QvReadGraphicParameters m_parameters;
};
