/// What each walk over the product occurrences of a model needs.
#pragma once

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

/// How an occurrence looks, with its name, and what it settles for all below it.
struct OccurenceLook {
  OccurenceLook(const QvProductOccurence& occurence, const QvNuvoCascadedAttributes& above);
  OccurenceLook(const OccurenceLook&) = delete;
  OccurenceLook& operator=(const OccurenceLook&) = delete;

  QvNuvoCascadedAttributes attributes;  // of a removed occurrence, nothing else counts

 private:
  QvEntityReferences m_references;  // the attributes refer to these two
  QvEntityFilters m_filters;
};
