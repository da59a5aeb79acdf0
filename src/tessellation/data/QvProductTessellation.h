#pragma once

#include "foundation/QvStatus.h"
#include "geometry/core/QvMemoryManageableObject.h"
#include "prc/reading/QvReadParameters.h"

class QvPartDefinition;
class QvRepresentationItem;

/// Cuts the exact geometry of a part into triangles and lines, right after its file structure was
/// read.  The items do the work, with the settings kept here; what they make goes to a function
/// that the import has set.
class QvProductTessellation : public QvMemoryManageableObject {
 public:
  explicit QvProductTessellation(const QvReadGraphicParameters& parameters)
      : m_parameters(parameters) {}

  /// An item that holds others may change the settings for them, and put them back afterwards.
  const QvReadGraphicParameters& ReadGraphicParameters() const { return m_parameters; }
  void SetReadGraphicParameters(const QvReadGraphicParameters& parameters) {
    m_parameters = parameters;
  }

  /// Asks each item of the part in turn.  Always 0: an item that can't be cut shows nothing.
  enum_QvStatus Populate(const QvPartDefinition& part);

  /// Receives an item as soon as it is cut, with the settings that were used.
  using ProcessTessellationFn = enum_QvStatus (*)(QvRepresentationItem*,
                                                  const QvGraphicParameters&);
  static void stSetProcessTessellationFn(ProcessTessellationFn function);  // null for none
  /// -1 when no function is set.
  static enum_QvStatus stCallProcessTessellationFn(QvRepresentationItem* item,
                                                   const QvGraphicParameters& parameters);

 private:
  static ProcessTessellationFn stm_PFProcessTessellationFn;
  QvReadGraphicParameters m_parameters;
};
