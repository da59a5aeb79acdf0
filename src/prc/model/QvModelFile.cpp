/*
 * Keeps what one import yields: a list of root occurrences, the file structures, the filters and
 * the references that need cutting. Each model is entered in the current session, if there is one,
 * from construction to destruction. Active roots are stored as positions in the root list, so
 * removing a single root renumbers them. Walks through the tree go to the functions of
 * CollectOccurences, and reading goes to the reader's helper, which gets this model as its target.
 */
#include "prc/model/QvModelFile.h"

#include <algorithm>

#include "prc/graphics/QvFilter.h"
#include "prc/model/CollectOccurences.h"
#include "prc/model/QvFileStructure.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvStepEntityReference.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"

QvModelFile::QvModelFile() : QvModelFile(nullptr, L"", QvProductSettings()) {}

QvModelFile::QvModelFile(QvModellerInformation* modeller, const QvString& name,
                         const QvProductSettings& settings) {
  SetParams(modeller ? modeller : new QvModellerInformation, name, settings);
  // Comes last, so that the session gets a model that already has its name and settings.
  if (thepStepSession) thepStepSession->AddModelFile(this);
}

QvModelFile::~QvModelFile() {
  if (thepStepSession) thepStepSession->RemoveModelFile(this);
  // The body of a destructor runs before the members are destroyed, so the references are cut
  // while this model still holds its roots and structures.
  for (const QvPtr<QvStepEntityReference>& reference : m_referencesToCut) reference->Cut();
}

void QvModelFile::AddReferenceToCut(const QvPtr<QvStepEntityReference>& reference) {
  m_referencesToCut.Add(reference);
}

void QvModelFile::AddProductOccurence(const QvPtr<QvProductOccurence>& root, bool active) {
  const unsigned int position = m_roots.Add(root);
  if (active) m_activeRoots.Add(position);
}

int QvModelFile::RemoveProductOccurence(const QvPtr<QvProductOccurence>& root) {
  const int position = m_roots.Remove(root);
  if (position < 0) return -1;
  m_activeRoots.Remove(position);
  // Later roots have moved down by one. With roots 0, 1 and 2 all active, removing root 1 leaves 0
  // and 2 here, and the 2 becomes 1.
  for (unsigned int& active : m_activeRoots) {
    if (active > static_cast<unsigned int>(position)) --active;
  }
  return position;
}

void QvModelFile::RemoveOccurences() { m_roots = {}; }

void QvModelFile::IndependantProducts(QvSArray<QvPtr<QvProductOccurence>>& products) const {
  for (const QvPtr<QvProductOccurence>& root : m_roots) {
    if (!root->Father()) products.Add(root);
  }
}

void QvModelFile::SetModelName(const QvString& name) { SetNameVal(name.IsNull() ? L"" : name); }

void QvModelFile::SetParams(QvModellerInformation* modeller, const QvString& name,
                            const QvProductSettings& settings) {
  SetModellerInformation(modeller);
  SetModelName(name);
  m_productInformation.SetParams(settings);
  // With null the modeller type is not set here.
  if (modeller) m_productInformation.SetModellerType(modeller->ModellerSourceType());
}

int QvModelFile::AddFilter(const QvPtr<QvFilter>& filter) {
  return filter ? m_filters.AddUnique(filter) : -1;
}

QvPtr<QvFileStructure> QvModelFile::FindFileStructure(
    const QvPtr<QvProductOccurence>& root) const {
  for (const QvPtr<QvFileStructure>& structure : m_fileStructures) {
    if (structure && structure->ProductOccurences().FindElement(root) >= 0) return structure;
  }
  return nullptr;
}

// A model without roots counts as empty, since all_of is true for an empty range.
bool QvModelFile::IsLoadedAndEmpty2d() const {
  return std::all_of(m_roots.begin(), m_roots.end(),
                     [](const auto& root) { return root->IsLoadedAndEmpty2d(); });
}

bool QvModelFile::IsLoadedAndEmpty3d() const {
  return std::all_of(m_roots.begin(), m_roots.end(),
                     [](const auto& root) { return root->IsLoadedAndEmpty3d(); });
}

void QvModelFile::CollectAll(QvSArray<QvPtr<QvProductOccurence>>& occurences,
                             QvTArray<int>* partIndexes, bool useResolvedParts) const {
  CollectOccurences(m_roots, useResolvedParts ? kCollectShown : kCollectStored, occurences,
                    partIndexes);
}

void QvModelFile::CollectAllParts(QvSArray<QvPtr<QvPartDefinition>>& parts) const {
  CollectParts(m_roots, parts);
}

int QvModelFile::Deserialize2(QvDeserialization* reader) {
  return reader->Helper()->DeserializePRC(reader, this);
}
