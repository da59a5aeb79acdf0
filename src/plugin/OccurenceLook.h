/// What each walk over the product occurrences of a model needs.
#pragma once

#include <vector>

#include "plugin/QvNuvoCascadedAttributes.h"

class QvModelFile;
class QvProductOccurence;

/// The occurrences at the top of the scene.  A file may have several views of its product, with the
/// product's occurrences below each: then one view is shown, the default one if there is any.  A
/// view that has a part, notes or saved views itself is an occurrence of the product, too.
struct ShownRoots {
  explicit ShownRoots(const QvModelFile& modelFile);

  QvSArray<QvPtr<QvProductOccurence>> occurences;
  QvPtr<QvProductOccurence> view;  // the one that was chosen; null for none
};

/// Adds what an occurrence says of single entities below it, and behind it what those say that it
/// stands for, up to kMaxReferenceLists in all.  They are yet to be linked.
void AddEntityReferences(const QvProductOccurence& occurence,
                         std::vector<QvEntityReferences>& references);
/// Links them, each to the one behind it and the last to `above`.  Answers the first.
const QvEntityReferences* LinkEntityReferences(std::vector<QvEntityReferences>& references,
                                               const QvEntityReferences* above);

/// How an occurrence looks, with its name, and what it settles for all below it.
struct OccurenceLook {
  OccurenceLook(const QvProductOccurence& occurence, const QvNuvoCascadedAttributes& above);
  OccurenceLook(const OccurenceLook&) = delete;
  OccurenceLook& operator=(const OccurenceLook&) = delete;

  QvNuvoCascadedAttributes attributes;  // of a removed occurrence, nothing else counts

 private:
  std::vector<QvEntityReferences> m_references;  // the attributes refer to these
};
