#pragma once

#include <limits>
#include <vector>

class QvBaseTessData;
class QvRepresentationItem;
class e3_NODE;

/// What an import finds out on its walk and needs at the end: which passes over the whole scene
/// are due, and the figures that the scene is given.
class QvNuvoGlobalHelper {
 public:
  QvNuvoGlobalHelper() = default;
  /// The cascaded attributes stop naming it.
  ~QvNuvoGlobalHelper();
  QvNuvoGlobalHelper(const QvNuvoGlobalHelper&) = delete;
  QvNuvoGlobalHelper& operator=(const QvNuvoGlobalHelper&) = delete;

  /// Counts a stored tessellation, and adds what it is to the extended style of its node.
  void CheckAndUpdateCompressTessellation(const QvBaseTessData& tessellation, unsigned int& style);

  /// The same for the exact geometry that the file has beside the tessellation.  `tolerance` is
  /// set for what is stored in a compressed form.
  void CheckAndUpdateCompressGeometry(const QvRepresentationItem& item, unsigned int& style,
                                      double& tolerance);

  bool unitKnown = false;  // the file states how long a unit is
  bool hasMarkupsOrViews = false;
  bool hasAxes = false;
  std::vector<e3_NODE*> infiniteNodes;  // of planes and directions, to be cut to the scene's size

  unsigned int highlyCompressedTessellations = 0;
  unsigned int compressedGeometries = 0;
  unsigned int tessellations = 0;
  unsigned int compressibleGeometries = 0;
  unsigned int metadataEntries = 0;
  double smallestTolerance = std::numeric_limits<double>::max();
};
