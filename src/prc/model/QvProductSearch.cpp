// Finds the occurrences that were made from a product, in a model or below an occurrence.

#include <unordered_set>

#include "prc/model/CollectOccurences.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvProductOccurence.h"

// A record that holds no more than a path.
static QvPtr<QvProductInformation> stFromPath(const QvString& path) {
  const QvPtr<QvProductInformationGeneric> information = new QvProductInformationGeneric;
  information->SetFilePath(path);
  return information;
}

// Below an occurrence

const QvProductInformationGeneric* CastGenericProductInformation(
    const QvProductOccurence* occurence) {
  const QvProductInformation* information =
      occurence ? occurence->ShallowestProductInformation().Value() : nullptr;
  // The static_cast relies on the IsGeneric test before it. A missing occurrence, missing
  // information or information of another kind all give null.
  return information && information->IsGeneric()
             ? static_cast<const QvProductInformationGeneric*>(information)
             : nullptr;
}

// Gives the shallowest information only if its modeller type is exactly the one asked for,
// otherwise null.
const QvProductInformation* CastProductInformation(const QvProductOccurence* occurence,
                                                   EModellerType type) {
  const QvProductInformation* information =
      occurence ? occurence->ShallowestProductInformation().Value() : nullptr;
  return information && information->ModellerType() == type ? information : nullptr;
}

// The deep flag picks information and status as a pair, so both are taken at the same depth. The
// product flags are compared last, which means changed may already have been written when
// differing flags make the result false.
bool QvProductOccurence::IsSameProductFromInformation(const QvProductInformation& information,
                                                      const QvProductOccurenceStatus& status,
                                                      bool deep, bool& changed) const {
  const auto& own = deep ? DeepestProductInformation() : ShallowestProductInformation();
  const QvProductOccurenceStatus& ownStatus = deep ? DeepestProductOccurenceStatus() : m_status;
  return own && own->IsSameProductInformation(information, &changed) &&
         ownStatus.ProductFlags() == status.ProductFlags();
}

// Persistent identifiers decide unless both are 0. Identifiers 5 and 5 match whatever the others
// say, 5 and 0 differ, and 0 and 0 leave the decision to the non-persistent ones. Two missing
// sources count as equal, one missing source does not.
static bool stHaveSameIdentifiers(const QvSource* a, const QvSource* b) {
  if (!a || !b) return a == b;
  const QvModellerData &first = a->ModellerData(), &second = b->ModellerData();
  if (first.PersistentId() != second.PersistentId()) return false;
  return first.PersistentId() != 0 || first.NonPersistentId() == second.NonPersistentId();
}

// The depth is chosen separately for each side: comparison.deep for this occurrence,
// comparison.otherDeep for the other. An other occurrence without information at its depth never
// matches, and sources are compared only when identifiers are asked for.
bool QvProductOccurence::IsSameProductOccurence(const QvProductOccurence& other,
                                                const Comparison& comparison,
                                                bool& changed) const {
  const auto& information = comparison.otherDeep ? other.DeepestProductInformation()
                                                 : other.ShallowestProductInformation();
  const QvProductOccurenceStatus& status =
      comparison.otherDeep ? other.DeepestProductOccurenceStatus() : other.m_status;
  return information &&
         IsSameProductFromInformation(*information, status, comparison.deep, changed) &&
         (!comparison.identifiers || stHaveSameIdentifiers(Source(), other.Source()));
}

// An occurrence with neither sons nor part is matched by the path of its shallowest information,
// any other by that of its deepest. The remaining data is compared with the deepest in both cases.
// The null argument means that no change is reported from the path comparison.
bool QvProductOccurence::IsSameForSynchronize(const QvProductInformation& information) const {
  const bool isLeaf = ProductOccurences().GetSize() == 0 && !Part();
  const auto& deepest = DeepestProductInformation();
  const auto& own = isLeaf ? ShallowestProductInformation() : deepest;
  return own && deepest && information.IsSameFilePath(*own, nullptr) &&
         information.IsSameProductInformationData(*deepest);
}

// Counts as updated when there is nothing to compare with: no prototype, or no information on one
// of the two sides.
bool QvProductOccurence::IsUpdatedData() const {
  if (!m_prototype) return true;
  const auto& own = ShallowestProductInformation();
  const auto& prototypes = m_prototype->ShallowestProductInformation();
  return !own || !prototypes || own->IsUpdated(*prototypes);
}

// Each occurrence in the chain is compared with its direct prototype. For A showing B showing C, A
// is checked against B and B against C, while C passes for want of a prototype. One outdated step
// makes the result false.
bool QvProductOccurence::IsUpdated() const {
  for (const QvProductOccurence* shown = this; shown; shown = shown->m_prototype) {
    if (!shown->IsUpdatedData()) return false;
  }
  return true;
}

// FindOccurence is called from const methods and yields a const pointer, while the callers hand
// out a counted, changeable one.
static QvPtr<QvProductOccurence> stCounted(const QvProductOccurence* occurence) {
  return const_cast<QvProductOccurence*>(occurence);
}

QvPtr<QvProductOccurence> QvProductOccurence::FindProduct(const QvProductInformation& information,
                                                          const QvProductOccurenceStatus& status,
                                                          bool& changed) const {
  return stCounted(FindOccurence(*this, [&](const QvProductOccurence& occurence) {
    return occurence.IsSameProductFromInformation(information, status, /*deep=*/true, changed);
  }));
}

QvPtr<QvProductOccurence> QvProductOccurence::FindProductFromPath(const QvString& path,
                                                                  bool& changed) const {
  const QvPtr<QvProductInformation> information = stFromPath(path);
  // Only the information is compared here, unlike in FindProduct, since a bare path brings no
  // status whose product flags could be matched.
  return stCounted(FindOccurence(*this, [&](const QvProductOccurence& occurence) {
    const auto& own = occurence.DeepestProductInformation();
    return own && own->IsSameProductInformation(*information, &changed);
  }));
}

// In a model

namespace {

/// Asks each occurrence once, however many show it.
class ModelSearch {
 public:
  ModelSearch(const QvProductInformation& information, bool& changed)
      : m_information(information), m_changed(changed) {}

  // Searches depth first: the occurrence itself, then its sons with all below them, then its
  // external occurrence. The first match ends the search at every level.
  QvPtr<QvProductOccurence> Find(const QvSArray<QvPtr<QvProductOccurence>>& occurences) {
    for (const QvPtr<QvProductOccurence>& occurence : occurences) {
      // The occurrence is entered in m_asked before its sons are visited, so a shared subtree is
      // walked once and a cycle comes to an end.
      if (!occurence || !m_asked.insert(occurence).second) continue;
      const auto& own = occurence->DeepestProductInformation();
      if (own && own->IsSameProductInformation(m_information, &m_changed)) return occurence;
      QvSArray<QvPtr<QvProductOccurence>> sons;
      occurence->Sons(sons);
      if (const QvPtr<QvProductOccurence> found = Find(sons)) return found;
      // The external occurrence is tested by its path alone, without touching m_changed. Its own
      // sons are not searched from here.
      const QvPtr<QvProductOccurence>& external = occurence->External();
      if (external && IsFromThePath(*external)) return external;
    }
    return nullptr;
  }

 private:
  bool IsFromThePath(const QvProductOccurence& occurence) const {
    const auto& information = occurence.DeepestProductInformation();
    return information && information->FilePath() == m_information.FilePath();
  }

  // Held by reference, so both the information and the flag must outlive the search.
  const QvProductInformation& m_information;
  bool& m_changed;
  std::unordered_set<const QvProductOccurence*> m_asked;
};

}  // namespace

QvPtr<QvProductOccurence> QvModelFile::FindProductOccurence(const QvProductInformation& information,
                                                            bool& changed) const {
  // A new search for each call starts with an empty m_asked, so earlier calls do not hide any
  // occurrence.
  return ModelSearch(information, changed).Find(m_roots);
}

QvPtr<QvProductOccurence> QvModelFile::FindProductOccurenceFromPath(const QvString& path,
                                                                    bool& changed) const {
  // The temporary record lives until the end of this full expression, which covers the whole
  // search that refers to it.
  return FindProductOccurence(*stFromPath(path), changed);
}
