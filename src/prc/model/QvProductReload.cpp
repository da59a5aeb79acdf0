// Occurrences and parts between two readings of their product.

#include "markup/QvMarkup.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/graphics/QvFilter.h"
#include "prc/graphics/QvView.h"
#include "prc/model/CollectOccurences.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductInformation.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvReferenceOnTopoItem.h"
#include "prc/model/QvRepresentationItem.h"
#include "prc/reading/QvReadParameters.h"
#include "tessellation/data/QvProductTessellation.h"

using Occurences = QvSArray<QvPtr<QvProductOccurence>>;

// What there is

bool QvProductOccurence::IsLoadable() const {
  // Both conditions are needed: without any product information the occurrence has no source to
  // read, and a next mode of kReadingFailed rules out another try.
  return DeepestProductInformation() && NextLowestReadingMode() != kReadingFailed;
}

bool QvProductOccurence::IsLoadedAndEmpty2d() const {
  return DeepestProductInformation() && NextLowestReadingMode() >= 0;
}

// Looks for a counterexample and negates the result: one occurrence that is not loaded and empty
// in 2D, or one part with an estimated size above 0, makes the answer false. An occurrence without
// a part passes on the first test alone.
bool QvProductOccurence::IsLoadedAndEmpty3d() const {
  return !FindOccurence(*this, [](const QvProductOccurence& occurence) {
    const QvPtr<QvPartDefinition>& part = occurence.Part();
    return !occurence.IsLoadedAndEmpty2d() || (part && part->EstimatedSize() > 0);
  });
}

// One visited occurrence whose deepest status asks for rereading is enough to make the whole
// answer true.
bool QvProductOccurence::ShouldReread(const QvReadParameters& options) const {
  return FindOccurence(*this, [&](const QvProductOccurence& occurence) {
    return occurence.DeepestProductOccurenceStatus().ShouldReread(options);
  });
}

// Changes

void QvProductOccurence::SetFullyLoaded() {
  // The accessor returns a const reference, and the cast lets the deepest status be written in
  // place. That status need not be this occurrence's own m_status.
  const_cast<QvProductOccurenceStatus&>(DeepestProductOccurenceStatus()).SetFullyLoaded();
}

void QvProductOccurence::ApplyChange(const QvReadParameters& options, Occurences* changed) {
  const QvPtr<QvProductInformation>& information = DeepestProductInformation();
  // HasChanged has to be asked before the last line of this method renews the stored time and
  // size. With a null list the statuses are still updated, but nothing is reported.
  if (changed && information && information->HasChanged()) changed->AddUnique(this);
  for (QvProductOccurence* shown = this; shown; shown = shown->m_prototype) {
    shown->m_status.ApplyChange(options);
  }
  if (information) information->SetFilePath(information->FilePath());  // with its new time and size
}

// Both ResetToMode methods use this as their gate, so any other mode leaves occurrences and parts
// as they are.
static bool stIsDroppedIn(EReadingMode mode) {
  return mode == kReadingUnknown || mode == kReadingFailed;
}

void QvProductOccurence::ResetToMode(EReadingMode mode) {
  if (!stIsDroppedIn(mode)) return;
  const QvPtrProtect protect(this);
  QvUniqueList<QvProductOccurence> occurences;
  occurences.Add(this);
  // The list grows while it is walked, so its size is read again on each pass. For
  // kReadingUnknown, an occurrence A with prototype P and external E turns [A] into [A, P, E], and
  // whatever P and E refer to is appended behind them. For kReadingFailed the list stays at [A].
  for (unsigned int i = 0; i < occurences.GetSize(); ++i) {
    const QvPtr<QvProductOccurence> occurence = occurences[i];
    if (mode == kReadingUnknown) {
      if (occurence->m_prototype) occurences.Add(occurence->m_prototype);
      if (occurence->m_external) occurences.Add(occurence->m_external);
    }
    occurence->ResetOne(mode);
  }
}

// All but its prototype and its external data.
void QvProductOccurence::ResetOne(EReadingMode mode) {
  m_status.ResetToMode(mode);
  for (const QvPtr<QvStepEntityReference>& reference : m_entityReferences) {
    // References are emptied before the part drops its items below. Markups are handled here and
    // geometry in the helper; references to other kinds of entity keep their target.
    if (QvCast<QvMarkup>(reference->Reference().Value())) reference->SetReference(nullptr);
    QvPartDefinition::RemoveStepEntityReference(*reference);
  }
  if (m_part) m_part->ResetToMode(mode);
  // A son keeps its filters and its reference list, whose entries may now be empty. An occurrence
  // without a father loses them together with its annotations and views.
  if (!m_father) {
    RemoveAnnotationsAndViews();
    m_entityFilter = nullptr;
    m_displayFilters = {};
    m_entityReferences = {};
  }
  if (mode == kReadingFailed) return RemoveOccurences();
  // Terminal sons are collected first, so that removing them does not disturb the loop over
  // m_sons. Sons that are not terminal stay, and are not reset here.
  Occurences terminals;
  for (const QvPtr<QvProductOccurence>& son : m_sons) {
    if (son && son->DeepestProductOccurenceStatus().IsTerminal()) terminals.Add(son);
  }
  for (const QvPtr<QvProductOccurence>& son : terminals) RemoveProductOccurence(son);
}

// Empties the part but leaves the object itself in place, still attached to its occurrence. The
// items and m_itemCount have to be cleared together.
void QvPartDefinition::ResetToMode(EReadingMode mode) {
  if (!stIsDroppedIn(mode)) return;
  RemoveAnnotationsAndViews();
  m_items = {};
  m_itemCount = 0;
  ResetBox();
  m_productTessellation = nullptr;
}

void QvPartDefinition::RemoveStepEntityReference(QvStepEntityReference& reference) {
  const QvStep* entity = reference.Reference();
  if (QvCast<QvRepresentationItem>(entity) || QvCast<QvReferenceOnTopoItem>(entity)) {
    reference.SetReference(nullptr);
  }
}

// Links

void QvProductOccurence::GetReloadingCyclicAssemblyData(
    QvSArray<QvPtr<QvPRCAllBase>>& fathers, QvSArray<QvPtr<QvMarkupLinkedItem>>& items) const {
  if (!m_father) return;
  // Both arrays are appended to in step, so fathers[i] is where items[i] was found. A father with
  // three links, two of which target this occurrence and have a source, is added twice.
  for (QvPRCAllBase* father : CyclicReferenceFathersInOrder()) {
    unsigned int count = 0;
    const QvPtr<QvMarkupLinkedItem>* links = father->MarkupLinkedItems(count);
    for (unsigned int i = 0; i < count; ++i) {
      if (!links[i] || links[i]->TargetProductOccurence() != this || !links[i]->Source()) continue;
      fathers.Add(father);
      items.Add(links[i]);
    }
  }
}
