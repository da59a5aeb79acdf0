#include "plugin/OccurenceLook.h"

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

OccurenceLook::OccurenceLook(const QvProductOccurence& occurence,
                             const QvNuvoCascadedAttributes& above) {
  attributes.Push(occurence, above);
  if (attributes.Removed()) return;
  attributes.ComputeUniqueNameID(occurence);
  attributes.SetUnitScale(occurence.Unit());

  attributes.SetArrayOfFilter(occurence.DisplayFilters());
  QvNuvoGlobalHelper& helper = *QvNuvoCascadedAttributes::stm_psGlobalHelper;
  const QvSArray<QvPtr<QvStepEntityReference>>& references = occurence.StepEntityReferences();
  if (references.GetSize() > 0) {
    const auto known = helper.entityReferences.try_emplace(&references, references).first;
    m_references = {&known->second, attributes.StepEntityReferences()};
    attributes.SetStepEntityReferences(&m_references);
  }
  const QvPtr<QvFilter>& filter = occurence.EntityFilter();
  if (filter && filter->EntityFilterItem().EntityReferences().GetSize() > 0) {
    const auto known = helper.entityFilters.try_emplace(filter, occurence, *filter).first;
    m_filters = {&known->second, attributes.EntityFilters()};
    attributes.SetEntityFilters(&m_filters);
  }
}
