/*
 * Picks the occurrences at which a walk starts, and works out the look of a single one from the
 * attributes above it. For that, entity references are gathered along the StandsFor chain, then
 * linked in front of the inherited ones. The links point into the vector that holds them, so
 * gathering must be over before linking starts.
 */
#include "plugin/OccurenceLook.h"

#include "foundation/QvLimits.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvProductOccurence.h"

ShownRoots::ShownRoots(const QvModelFile& modelFile) : occurences(modelFile.ProductOccurences()) {
  for (const QvPtr<QvProductOccurence>& root : occurences) {
    bool isDefault = false;
    if (!root->DeepestProductOccurenceStatus().IsView(&isDefault)) continue;
    if (!view) view = occurences[0];
    if (!isDefault) continue;
    view = root;
    break;
  }
  if (!view) return;
  occurences = {};
  const bool showsItself = view->Part() || view->ViewsRecurse().GetSize() > 0 ||
                           view->AnnotationEntities().GetSize() > 0;
  if (showsItself) occurences.Add(view);
  else view->Sons(occurences);
}

void AddEntityReferences(const QvProductOccurence& occurence,
                         std::vector<QvEntityReferences>& references) {
  auto& known = QvNuvoCascadedAttributes::stm_psGlobalHelper->entityReferences;
  const QvProductOccurence* from = &occurence;
  // Occurrences without references of their own take no place, so the limit counts lists and not
  // steps along the chain.
  for (; from && references.size() < kMaxReferenceLists; from = from->StandsFor()) {
    const QvSArray<QvPtr<QvStepEntityReference>>& own = from->StepEntityReferencesData();
    if (own.GetSize() == 0) continue;
    references.push_back({&known.try_emplace(&own, own).first->second, nullptr});
  }
}

const QvEntityReferences* LinkEntityReferences(std::vector<QvEntityReferences>& references,
                                               const QvEntityReferences* above) {
  // From the back, as each needs the address of the one behind it. Of two, the second gets `above`
  // and the first gets the second; with none, `above` itself is the answer.
  for (auto each = references.rbegin(); each != references.rend(); ++each) {
    each->above = above;
    above = &*each;
  }
  return above;
}

OccurenceLook::OccurenceLook(const QvProductOccurence& occurence,
                             const QvNuvoCascadedAttributes& above) {
  attributes.Push(occurence, above);
  if (attributes.Removed()) return;
  attributes.ComputeUniqueNameID(occurence);
  attributes.SetUnitScale(occurence.Unit());

  attributes.SetArrayOfFilter(occurence.DisplayFilters());
  QvNuvoGlobalHelper& helper = *QvNuvoCascadedAttributes::stm_psGlobalHelper;
  AddEntityReferences(occurence, m_references);
  // From here on m_references must not grow or move: the attributes keep a pointer to its first
  // element.
  attributes.SetStepEntityReferences(
      LinkEntityReferences(m_references, attributes.StepEntityReferences()));
  const QvPtr<QvFilter>& filter = occurence.EntityFilter();
  if (filter && filter->EntityFilterItem().EntityReferences().GetSize() > 0) {
    const auto known = helper.entityFilters.try_emplace(filter, occurence, *filter).first;
    attributes.AddEntityFilter(known->second);
    attributes.PassEntityFilters(occurence);
  }
}
