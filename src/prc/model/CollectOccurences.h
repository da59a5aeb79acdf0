#pragma once

#include <functional>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"

class QvPartDefinition;
class QvProductOccurence;

/// Which occurrences one leads to.
enum ECollect {
  kCollectStored,    // its prototype, its external data and its sons
  kCollectInternal,  // its sons, and its prototype if that one is internal
  kCollectShown,     // the sons that it shows; the parts are then those shown, too
  kCollectProducts   // the same without external data
};

/// Adds `roots` and all that they lead to, each occurrence once and before what it leads to.
/// `partIndexes`, when it is given, gets an entry for each: the place in the list of the first
/// occurrence with the same part, or -1 for no part.  Both lists must be empty.
void CollectOccurences(const QvSArray<QvPtr<QvProductOccurence>>& roots, ECollect which,
                       QvSArray<QvPtr<QvProductOccurence>>& occurences,
                       QvTArray<int>* partIndexes = nullptr);

/// The first occurrence for which `is` is true, of `root` and the products below it; or null.
const QvProductOccurence* FindOccurence(const QvProductOccurence& root,
                                        const std::function<bool(const QvProductOccurence&)>& is);

/// Adds the parts of all that `roots` lead to, each once.
void CollectParts(const QvSArray<QvPtr<QvProductOccurence>>& roots,
                  QvSArray<QvPtr<QvPartDefinition>>& parts);
