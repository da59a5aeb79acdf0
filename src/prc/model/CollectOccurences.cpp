/*
 * Walks the product structure depth first and lists each occurrence once, ahead of what it leads
 * to. The public functions each set up a Collector, which appends to lists that the caller owns,
 * while an ECollect value chooses the links to follow and which part counts. The list of
 * occurrences is also the record of what was visited, so shared occurrences and cycles end the
 * descent.
 */
#include "prc/model/CollectOccurences.h"

#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"

namespace {

using Occurences = QvSArray<QvPtr<QvProductOccurence>>;
using Parts = QvSArray<QvPtr<QvPartDefinition>>;

class Collector {
 public:
  Collector(ECollect which, Occurences& occurences, Parts& parts, QvTArray<int>* partIndexes)
      : m_which(which), m_occurences(occurences), m_parts(parts), m_partIndexes(partIndexes) {}

  // As deep as the links, which nest no deeper than kMaxNesting.
  void Add(const QvPtr<QvProductOccurence>& occurence) {
    const unsigned int count = m_occurences.GetSize();
    // Left to itself the list would grow by tenths, and move a million entries again and again.
    if (count == m_occurences.GetDataSize()) m_occurences.Allocate(2 * count);
    // AddOnce gives the place in the list: with 5 entries a new occurrence gets 5, and a known one
    // gets 0 to 4 and is not followed again.
    if (!occurence || AddOnce(m_occurences, occurence) < count) return;
    // This must come before the descent, because AddPart takes the last entry of the list for this
    // occurrence.
    AddPart(*occurence);
    if (m_which == kCollectShown) {
      Occurences sons;
      occurence->Sons(sons);
      AddAll(sons);
      return;
    }
    if (m_which == kCollectProducts) return AddAll(occurence->ProductOccurences());
    const QvPtr<QvProductOccurence>& prototype = occurence->ProductPrototype();
    if (m_which == kCollectStored) {
      Add(prototype);
      Add(occurence->ExternalData());
    } else if (prototype && prototype->ProductOccurenceStatusData().IsInternal()) {
      Add(prototype);
    }
    AddAll(occurence->ProductOccurencesData());
  }

  void AddAll(const Occurences& occurences) {
    for (const QvPtr<QvProductOccurence>& occurence : occurences) Add(occurence);
  }

 private:
  void AddPart(const QvProductOccurence& occurence) {
    const bool isStored = m_which == kCollectStored || m_which == kCollectInternal;
    const auto& part = isStored ? occurence.PartData() : occurence.Part();
    int first = -1;
    if (part) {
      const unsigned int place = AddOnce(m_parts, part);
      // A place equal to the size means a new part, which holds because both lists start empty.
      // Occurrences with the parts p, q, p get the indexes 0, 1, 0.
      if (place == m_firstWithPart.GetSize()) m_firstWithPart.Add(m_occurences.GetSize() - 1);
      first = m_firstWithPart[place];
    }
    // Added for an occurrence without a part too, so that the indexes stay parallel to the
    // occurrences.
    if (m_partIndexes) m_partIndexes->Add(first);
  }

  ECollect m_which;
  Occurences& m_occurences;
  Parts& m_parts;
  QvTArray<int> m_firstWithPart;  // for each part the place of an occurrence
  QvTArray<int>* m_partIndexes;
};

}  // namespace

void CollectOccurences(const Occurences& roots, ECollect which, Occurences& occurences,
                       QvTArray<int>* partIndexes) {
  Parts parts;
  Collector(which, occurences, parts, partIndexes).AddAll(roots);
}

const QvProductOccurence* FindOccurence(const QvProductOccurence& root,
                                        const std::function<bool(const QvProductOccurence&)>& is) {
  const QvPtrProtect protect(&root);  // perhaps nobody else counts it
  Occurences roots;
  roots.Add(const_cast<QvProductOccurence*>(&root));
  Occurences occurences;
  CollectOccurences(roots, kCollectProducts, occurences);
  for (const QvPtr<QvProductOccurence>& occurence : occurences) {
    // The result is a bare pointer and the local list goes away, so the caller must keep the
    // product alive.
    if (is(*occurence)) return occurence;
  }
  return nullptr;
}

void CollectParts(const Occurences& roots, Parts& parts) {
  Occurences occurences;
  Collector(kCollectStored, occurences, parts, nullptr).AddAll(roots);
}
