#pragma once

#include "foundation/QvStatus.h"
#include "prc/model/QvAnnotatedStep.h"
#include "prc/model/QvProductOccurenceStatus.h"
#include "prc/model/QvProductSettings.h"

class QvFilter;
class QvMarkupLinkedItem;
class QvPartDefinition;
class QvProductInformation;
class QvProductInformationGeneric;
class QvSceneDisplayParameters;
class QvStepEntityReference;
class QvTransformation3d;
enum EModellerType : int;

/// A node of the assembly tree: it places a part, groups further occurrences, or both.  It may
/// instantiate another occurrence (its prototype), and point to the root of another file
/// structure that holds its content (its external data).
///
/// Accessors that end in "Data" give what the occurrence itself stores.  The others tell what it
/// shows: they follow the prototype and the external data.
class QvProductOccurence : public QvKind<QvProductOccurence, QvAnnotatedStep,
                                         kTypeProductOccurence, kPrcProductOccurence> {
 public:
  QvProductOccurence();
  ~QvProductOccurence() override;

  // What it shows.
  /// The occurrences below it, external data included.
  void Sons(QvSArray<QvPtr<QvProductOccurence>>& sons) const;
  const QvSArray<QvPtr<QvProductOccurence>>& ProductOccurences() const;  // without external data
  bool HasSons() const;
  const QvPtr<QvPartDefinition>& Part() const;
  /// Its place in the frame of the occurrence above; null for none.
  const QvPtr<QvTransformation3d>& Location() const;
  const QvPtr<QvProductOccurence>& External() const;
  /// Who answers where it says nothing itself: its prototype, and for an empty shell the root of
  /// the other file that shows in its place; null for none.
  const QvPtr<QvProductOccurence>& StandsFor() const;
  const QvSArray<QvPtr<QvView>>& ViewsRecurse() const;
  const QvSArray<QvPtr<QvAnnotationEntity>>& AnnotationEntities() const override;
  const QvSArray<QvPtr<QvStepEntityReference>>& StepEntityReferences() const;
  const wchar_t* OccurenceName() const;
  /// The source of the last prototype that has one, as long as nothing hangs below; else its own.
  const QvSource* RelationshipSource() const;
  QvProductSettings Settings() const;
  double Unit() const { return Settings().unit; }
  const QvPtr<QvProductInformation>& ShallowestProductInformation() const;
  const QvPtr<QvProductInformation>& DeepestProductInformation() const;
  EModellerType ModellerType() const;  // of that information; 0 without any
  const QvProductOccurence& DeepestPrototypeOrExternal() const;
  const QvProductOccurenceStatus& DeepestProductOccurenceStatus() const;
  /// When true, these also tell whether the occurrence is the default one of its kind.
  bool IsContainer(bool* isDefault = nullptr) const;
  bool IsConfig(bool* isDefault = nullptr) const;
  /// The attributes of its part, of those that it stands for, and its own.  With `merge` a later
  /// one replaces an earlier one of the same title.
  void CopyModellerAttributes(QvSArray<QvModellerAttribute>& attributes, bool merge) const;
  // See QvPRCAllBase; the prototype's when it has none itself.
  QvArrayOfModellerAttributes* GetModellerAttributes() override;
  const QvArrayOfModellerAttributes* GetModellerAttributes() const override;

  /// The parts of all that the occurrence leads to, each once.
  void CollectAllParts(QvSArray<QvPtr<QvPartDefinition>>& parts);

  // What it stores.
  /// The occurrence above it while the model lives; null for a root.
  QvProductOccurence* Father() const { return m_father; }
  void RemoveFather();
  const QvSArray<QvPtr<QvProductOccurence>>& ProductOccurencesData() const { return m_sons; }
  /// Appends a son and becomes its father; gives its index.  This link and the two below are left
  /// out, with -1, where they would lead an occurrence to itself or nest beyond kMaxNesting.
  int AddProductOccurence(const QvPtr<QvProductOccurence>& son);
  /// Removes one link to the son; its place, or -1 when it is none.
  int RemoveProductOccurence(const QvPtr<QvProductOccurence>& son);
  void RemoveOccurences();
  const QvPtr<QvPartDefinition>& PartData() const { return m_part; }
  void SetPart(const QvPtr<QvPartDefinition>& part) { m_part = part; }
  const QvPtr<QvTransformation3d>& LocationData() const { return m_location; }
  /// This and the two below keep a copy of what somebody else holds already.
  void SetLocationData(QvTransformation3d* location);
  const QvPtr<QvProductOccurence>& ProductPrototype() const { return m_prototype; }
  enum_QvStatus SetProductPrototypeData(const QvPtr<QvProductOccurence>& prototype);
  /// Also makes an instance of the prototype's external data and, with `withSons`, of each of its
  /// sons, down to the last: they can then be changed one by one.  -1, with nothing made, when
  /// these would be more than kMaxUnfoldedOccurences.
  enum_QvStatus SetProductPrototype(const QvPtr<QvProductOccurence>& prototype, bool withSons);
  const QvPtr<QvProductOccurence>& ExternalData() const { return m_external; }
  enum_QvStatus SetExternal(const QvPtr<QvProductOccurence>& external);
  const QvPtr<QvProductInformation>& LocalProductInformationData() const { return m_information; }
  void SetProductInformation(QvProductInformation* information);
  const QvPtr<QvFilter>& EntityFilter() const { return m_entityFilter; }
  void SetEntityFilter(QvFilter* filter);
  const QvSArray<QvPtr<QvFilter>>& DisplayFilters() const { return m_displayFilters; }
  int AddDisplayFilter(const QvPtr<QvFilter>& filter);  // -1 for null, and when it was there
  const QvSArray<QvPtr<QvSceneDisplayParameters>>& SceneDisplayParameters() const {
    return m_sceneDisplayParameters;
  }
  const QvSArray<QvPtr<QvStepEntityReference>>& StepEntityReferencesData() const {
    return m_entityReferences;
  }
  void AddStepEntityReference(const QvPtr<QvStepEntityReference>& reference);
  int RemoveStepEntityReference(const QvPtr<QvStepEntityReference>& reference);  // -1: not there
  QvSArray<QvPtr<QvAnnotationEntity>>& AnnotationEntitiesData() { return m_annotationEntities; }
  QvSArray<QvPtr<QvView>>& ViewsData() { return m_views; }
  const QvSArray<QvPtr<QvView>>& ViewsData() const { return m_views; }
  QvProductOccurenceStatus& ProductOccurenceStatusData() { return m_status; }
  const QvProductOccurenceStatus& ProductOccurenceStatusData() const { return m_status; }
  bool IsSuppressed() const { return m_status.IsSuppressed(); }
  void SetSuppressed(bool value) { m_status.SetIsSuppressed(value); }
  /// The named data of the occurrence alone.
  const QvArrayOfModellerAttributes* GetModellerAttributesData() const {
    return QvPRCAllBase::GetModellerAttributes();
  }

  /// Becomes a copy of `source` with all sons below it: their parts, their information and their
  /// status.  The number of sons, or -1 when the tree has more than kMaxUnfoldedOccurences or a son
  /// would nest beyond kMaxNesting.
  int DuplicateProductOccurence(const QvProductOccurence& source);
  /// Takes over the source and the additional data of `other`, as far as it has them.
  void FillFromTemporary(const QvProductOccurence& other);

  // Finding products (QvProductSearch.cpp).  `changed` tells whether the file that a product was
  // made from is another by now.
  /// The first occurrence from here on down that was made from the product; null for none.
  QvPtr<QvProductOccurence> FindProduct(const QvProductInformation& information,
                                        const QvProductOccurenceStatus& status,
                                        bool& changed) const;
  QvPtr<QvProductOccurence> FindProductFromPath(const QvString& path, bool& changed) const;
  /// Whether the occurrence was made from the product: as its deepest information has it, or the
  /// shallowest.
  bool IsSameProductFromInformation(const QvProductInformation& information,
                                    const QvProductOccurenceStatus& status, bool deep,
                                    bool& changed) const;
  struct Comparison {
    bool deep = true;
    bool otherDeep = true;
    bool identifiers = false;  // whether these must agree, too
  };
  bool IsSameProductOccurence(const QvProductOccurence& other, const Comparison& comparison,
                              bool& changed) const;
  bool IsSameForSynchronize(const QvProductInformation& information) const;
  /// Whether its own information is as new as that of its prototype; and so on down the chain.
  bool IsUpdatedData() const;
  bool IsUpdated() const;

  // Reading a product in several passes (QvProductReload.cpp).
  EReadingMode NextLowestReadingMode() const {
    return DeepestProductOccurenceStatus().NextLowestReadingMode();
  }
  bool IsLoadable() const;
  // Whether all was read and there is nothing to see.
  bool IsLoadedAndEmpty() const { return IsLoadedAndEmpty3d() && IsLoadedAndEmpty2d(); }
  bool IsLoadedAndEmpty2d() const;
  bool IsLoadedAndEmpty3d() const;
  /// Whether reading it, or one below it, with these options would bring more than there is.
  bool ShouldReread(const QvReadParameters& options) const;
  /// Notes that it was read with them.  When the file had changed it adds itself to `changed`.
  void ApplyChange(const QvReadParameters& options,
                   QvSArray<QvPtr<QvProductOccurence>>* changed = nullptr);
  void SetFullyLoaded();
  /// Drops what was read: for kReadingUnknown and kReadingFailed; other levels change nothing.
  void ResetToMode(EReadingMode mode);
  /// The links that must be made again when the occurrence is: each with the markup or the view
  /// that has it, at the same place in the other list.
  void GetReloadingCyclicAssemblyData(QvSArray<QvPtr<QvPRCAllBase>>& fathers,
                                      QvSArray<QvPtr<QvMarkupLinkedItem>>& items) const;

  /// How many nodes the occurrence shows, items included and shared ones counted each time; no
  /// more than 0xFFFFFFFF.  Settled by the links: set those of the occurrences below first.
  unsigned int UnfoldedSize() const;

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  // Whether a link to `other` keeps the tree finite and shallow; if so, it counts from now on.
  bool AcceptLink(const QvPtr<QvProductOccurence>& other, bool asFather);
  unsigned int Depth() const;  // the longest chain of links that leads here
  void ForgetSizes();
  /// The occurrence's own, or the first on the way through those that it stands for.
  template <class List, class Owner>
  const List& NearestList(List Owner::*list) const;
  void LeaveSons();
  void Leave(QvProductOccurence* other);
  void ResetOne(EReadingMode mode);
  unsigned int ShownBelow() const;
  int ReadProductInformation(QvDeserialization* reader);
  int ReadLists(QvDeserialization* reader);
  int ReadOldLightsAndCameras(QvDeserialization* reader);

  QvSArray<QvPtr<QvProductOccurence>> m_sons;
  QvProductOccurence* m_father = nullptr;  // clears itself when the father dies
  QvPtr<QvPartDefinition> m_part;
  QvPtr<QvTransformation3d> m_location;
  QvPtr<QvProductInformation> m_information;
  QvPtr<QvFilter> m_entityFilter;
  QvSArray<QvPtr<QvFilter>> m_displayFilters;
  QvSArray<QvPtr<QvSceneDisplayParameters>> m_sceneDisplayParameters;
  QvSArray<QvPtr<QvStepEntityReference>> m_entityReferences;
  QvPtr<QvProductOccurence> m_prototype;
  QvPtr<QvProductOccurence> m_external;
  QvProductOccurenceStatus m_status;
  unsigned int m_height = 0;                // the longest chain of links below
  unsigned int m_depth = 0;                 // one that leads here past its father; 0 for none
  mutable unsigned int m_unfoldedSize = 0;  // 0 until asked for
};

/// What an occurrence was made from: when the import made that record, or one of the given
/// modelling system; else null.  The occurrence may be null.
const QvProductInformationGeneric* CastGenericProductInformation(
    const QvProductOccurence* occurence);
const QvProductInformation* CastProductInformation(const QvProductOccurence* occurence,
                                                   EModellerType type);
