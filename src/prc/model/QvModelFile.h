#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "prc/model/QvPRCBase.h"
#include "prc/model/QvProductInformationGeneric.h"

class QvFileStructure;
class QvFilter;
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
  // Each registers with the current session, and makes empty information where none is given.
  QvModelFile();
  QvModelFile(QvModellerInformation* modeller, const QvString& name,
              const QvProductSettings& settings);
  /// References between entities can close rings: they are cut first, so that nothing stays.
  ~QvModelFile() override;
  QvModelFile(const QvModelFile&) = delete;
  QvModelFile& operator=(const QvModelFile&) = delete;

  const QvSArray<QvPtr<QvProductOccurence>>& ProductOccurences() const { return m_roots; }
  /// The positions, in the list above, of the roots that the file marks as active.
  const QvTArray<unsigned int>& ActiveProductOccurencesIndexes() const { return m_activeRoots; }
  void AddProductOccurence(const QvPtr<QvProductOccurence>& root, bool active);
  int RemoveProductOccurence(const QvPtr<QvProductOccurence>& root);  // -1 when it is no root
  void RemoveOccurences();  // leaves the positions above as they are
  /// The roots that nobody has for a son or for external data.
  void IndependantProducts(QvSArray<QvPtr<QvProductOccurence>>& products) const;

  /// All that the roots lead to, each occurrence once (see CollectOccurences).  With
  /// `useResolvedParts` it is the tree that they show, else everything that is stored.
  void CollectAll(QvSArray<QvPtr<QvProductOccurence>>& occurences,
                  QvTArray<int>* partIndexes = nullptr, bool useResolvedParts = false) const;
  void CollectAllParts(QvSArray<QvPtr<QvPartDefinition>>& parts) const;

  /// The first occurrence that was made from the given product, or whose external data was made
  /// from the same file; null for none.  `changed` tells whether the file is another by now.
  QvPtr<QvProductOccurence> FindProductOccurence(const QvProductInformation& information,
                                                 bool& changed) const;
  QvPtr<QvProductOccurence> FindProductOccurenceFromPath(const QvString& path, bool& changed) const;

  // Whether all was read and there is nothing to see.
  bool IsLoadedAndEmpty() const { return IsLoadedAndEmpty3d() && IsLoadedAndEmpty2d(); }
  bool IsLoadedAndEmpty2d() const;
  bool IsLoadedAndEmpty3d() const;

  /// An empty name for null.
  void SetModelName(const QvString& name);
  const wchar_t* ModelName() const { return NameVal(); }
  /// Where the model was made; null when nothing is known.
  const QvModellerInformation* ModellerInformation() const { return m_modellerInformation; }
  /// Takes `modeller` over, or a copy when somebody holds it.
  void SetModellerInformation(QvModellerInformation* modeller) { m_modellerInformation = modeller; }
  void SetParams(QvModellerInformation* modeller, const QvString& name,
                 const QvProductSettings& settings);

  /// The units and tolerances of the whole model.
  const QvProductSettings& Settings() const { return m_productInformation.Settings(); }
  double Unit() const { return Settings().unit; }  // one model unit in millimetres
  QvProductInformationGeneric& DefaultProductInformation() { return m_productInformation; }
  const QvProductInformationGeneric& DefaultProductInformation() const {
    return m_productInformation;
  }

  const QvSArray<QvPtr<QvFilter>>& Filters() const { return m_filters; }
  int AddFilter(const QvPtr<QvFilter>& filter);  // -1 for null, and when it was there

  QvPtr<QvFileStructure>& RootFileStructure() { return m_rootFileStructure; }
  QvSArray<QvPtr<QvFileStructure>>& FileStructures() { return m_fileStructures; }
  /// The one of which `root` is a root; null for none.
  QvPtr<QvFileStructure> FindFileStructure(const QvPtr<QvProductOccurence>& root) const;

  /// Every reference of the file is noted here when it is read, and cut when the model dies.
  void AddReferenceToCut(const QvPtr<QvStepEntityReference>& reference);

  /// Reads the whole file.  1, or 0 with the reader's load-file record filled.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvSArray<QvPtr<QvProductOccurence>> m_roots;
  QvTArray<unsigned int> m_activeRoots;
  QvPtr<QvFileStructure> m_rootFileStructure;
  QvSArray<QvPtr<QvFileStructure>> m_fileStructures;
  QvPtrHas<QvModellerInformation> m_modellerInformation;
  QvProductInformationGeneric m_productInformation;
  QvSArray<QvPtr<QvFilter>> m_filters;
  QvSArray<QvPtr<QvStepEntityReference>> m_referencesToCut;
};
