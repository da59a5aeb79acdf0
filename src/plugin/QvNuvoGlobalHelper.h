#pragma once

#include <limits>
#include <new>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/QvBudget.h"
#include "foundation/QvLimits.h"
#include "plugin/MetadataWriter.h"
#include "plugin/NodeNames.h"
#include "plugin/QvNuvoCascadedAttributes.h"

class QvBaseTessData;
class QvRepresentationItem;
class e3_NODE;

/// What notes may ask for.  Where it does not suffice some are missing, and the user is to know.
struct QvBudgetOfNotes : QvBudget {
  bool Take(unsigned long long amount) {
    const bool isTaken = QvBudget::Take(amount);
    hasLeftOut |= !isTaken;
    return isTaken;
  }
  bool hasLeftOut = false;
};

/// What an import finds out on its walk and needs later: which passes over the whole scene are due,
/// and the figures that the scene is given.
class QvNuvoGlobalHelper {
 public:
  QvNuvoGlobalHelper() = default;
  QvNuvoGlobalHelper(const QvNuvoGlobalHelper&) = delete;
  QvNuvoGlobalHelper& operator=(const QvNuvoGlobalHelper&) = delete;

  /// Counts a stored tessellation, and adds what it is to the extended style of its node.
  void CheckAndUpdateCompressTessellation(const QvBaseTessData& tessellation, unsigned int& style);

  /// The same for the exact geometry that the file has beside the tessellation.  `tolerance` is
  /// set for what is stored in a compressed form.
  void CheckAndUpdateCompressGeometry(const QvRepresentationItem& item, unsigned int& style,
                                      double& tolerance);

  /// What cannot be shown costs itself, not its neighbours.
  template <class Step>
  void Try(Step step) {
    try {
      step();
    } catch (const std::bad_alloc&) {
      lacksMemory = true;
    } catch (...) {
    }
  }

  bool lacksMemory = false;  // something is missing for that reason, and the user is to know
  bool unitKnown = false;  // the file states how long a unit is
  bool hasMarkupsOrViews = false;
  bool hasAxes = false;
  std::vector<e3_NODE*> infiniteNodes;  // of planes and directions, to be cut to the scene's size
  std::unordered_set<const e3_NODE*> hiddenGroups;  // occurrences and sets

  // What occurrences say about entities below them, made once however often an occurrence shows.
  std::unordered_map<const void*, QvEntityReferenceIndex> entityReferences;  // by their list
  std::unordered_map<const QvFilter*, QvEntityFilterIndex> entityFilters;
  std::unordered_map<const void*, QvLayers> hiddenLayers;  // by the list of the filters

  NodeNames names;
  MetadataWriter metadata;

  // How many nodes there may be for notes and views beside those of the parts.
  QvBudgetOfNotes markupNodes = {kMaxUnfoldedOccurences};
  QvBudgetOfNotes markupDrawings;  // the words and coordinates of all that they draw
  // Views may share a set of notes: these are built once, and then seen again by each view.
  QvBudgetOfNotes notesSeenAgain = {kMaxEntitiesInViews};
  QvBudgetOfNotes entitiesInViews = {kMaxEntitiesInViews};
  QvBudget dashes = {kMaxDashes};
  QvBudget meshSize;  // see MeshSizeFor

  unsigned int highlyCompressedTessellations = 0;
  unsigned int compressedGeometries = 0;
  unsigned int tessellations = 0;
  unsigned int compressibleGeometries = 0;
  unsigned long long bitmapBytes = 0;
  double smallestTolerance = std::numeric_limits<double>::max();
};
