#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "prc/model/QvPRCBase.h"
#include "prc/model/QvProductInformationGeneric.h"

class QvFileStructure;
class QvPartDefinition;
class QvProductOccurence;
class QvStepEntityReference;

/// Everything that one file holds: the root occurrences, from which the product tree hangs, the
/// file structures, and the model's unit.  It lives for one import, and dies before the session.
///
///     QvPtr<QvModelFile> model = new QvModelFile;
///     if (model->Deserialize2(&reader)) Show(model->ProductOccurences());
class QvModelFile : public QvKind<QvModelFile, QvPRCBase, kTypeModelFile, kPrcModelFile> {
 public:
  /// Registers with the current session.
  QvModelFile();
  /// References between entities can close rings: they are cut first, so that nothing stays.
  ~QvModelFile() override;
  QvModelFile(const QvModelFile&) = delete;
  QvModelFile& operator=(const QvModelFile&) = delete;

  const QvSArray<QvPtr<QvProductOccurence>>& ProductOccurences() const { return m_roots; }
  /// The positions, in the list above, of the roots that the file marks as active.
  const QvTArray<unsigned int>& ActiveProductOccurencesIndexes() const { return m_activeRoots; }
  void AddProductOccurence(const QvPtr<QvProductOccurence>& root, bool active);
  int RemoveProductOccurence(const QvPtr<QvProductOccurence>& root);  // -1 when it is no root

  /// All that the roots lead to, each occurrence once (see CollectOccurences).  With
  /// `useResolvedParts` it is the tree that they show, else everything that is stored.
  void CollectAll(QvSArray<QvPtr<QvProductOccurence>>& occurences,
                  QvTArray<int>* partIndexes = nullptr, bool useResolvedParts = false) const;
  void CollectAllParts(QvSArray<QvPtr<QvPartDefinition>>& parts) const;

  /// One model unit in millimetres.
  double Unit() const { return m_productInformation.Unit(); }
  QvProductInformationGeneric& DefaultProductInformation() { return m_productInformation; }
  const QvProductInformationGeneric& DefaultProductInformation() const {
    return m_productInformation;
  }

  QvPtr<QvFileStructure>& RootFileStructure() { return m_rootFileStructure; }
  QvSArray<QvPtr<QvFileStructure>>& FileStructures() { return m_fileStructures; }

  /// Every reference of the file is noted here when it is read, and cut when the model dies.
  void AddReferenceToCut(const QvPtr<QvStepEntityReference>& reference);

  /// Reads the whole file.  1, or 0 with the reader's load-file record filled.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvSArray<QvPtr<QvProductOccurence>> m_roots;
  QvTArray<unsigned int> m_activeRoots;
  QvPtr<QvFileStructure> m_rootFileStructure;
  QvSArray<QvPtr<QvFileStructure>> m_fileStructures;
  QvProductInformationGeneric m_productInformation;
  QvSArray<QvPtr<QvStepEntityReference>> m_referencesToCut;
};
