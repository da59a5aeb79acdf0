#include "prc/model/QvModelFile.h"

#include "prc/model/CollectOccurences.h"
#include "prc/model/QvFileStructure.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvStepEntityReference.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"

QvModelFile::QvModelFile() {
  SetNameVal(L"");
  if (thepStepSession) thepStepSession->AddModelFile(this);
}

QvModelFile::~QvModelFile() {
  if (thepStepSession) thepStepSession->RemoveModelFile(this);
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
  for (unsigned int& active : m_activeRoots) {
    if (active > static_cast<unsigned int>(position)) --active;
  }
  return position;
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
