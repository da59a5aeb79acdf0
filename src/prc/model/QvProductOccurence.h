#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "prc/model/QvProductOccurenceStatus.h"
#include "prc/model/QvStep.h"

class QvAnnotationEntity;
class QvFilter;
class QvPartDefinition;
class QvProductInformation;
class QvSceneDisplayParameters;
class QvStepEntityReference;
class QvTransformation3d;
class QvView;

/// A node of the assembly tree: it places a part, groups further occurrences, or both.  It may
/// instantiate another occurrence (its prototype), and point to the root of another file
/// structure that holds its content (its external data).
///
/// Accessors that end in "Data" give what the occurrence itself stores.  The others tell what it
/// shows: they follow the prototype and the external data.
class QvProductOccurence
    : public QvKind<QvProductOccurence, QvStep, kTypeProductOccurence, kPrcProductOccurence> {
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
  const QvSArray<QvPtr<QvView>>& ViewsRecurse() const;
  const QvSArray<QvPtr<QvAnnotationEntity>>& AnnotationEntities() const;
  const QvSArray<QvPtr<QvStepEntityReference>>& StepEntityReferences() const;
  const wchar_t* OccurenceName() const;
  double Unit() const;
  const QvPtr<QvProductInformation>& ShallowestProductInformation() const;
  const QvPtr<QvProductInformation>& DeepestProductInformation() const;
  const QvProductOccurence& DeepestPrototypeOrExternal() const;
  const QvProductOccurenceStatus& DeepestProductOccurenceStatus() const;
  /// The attributes of its part, its prototypes and itself.  With `merge` a later one replaces an
  /// earlier one of the same title.
  void CopyModellerAttributes(QvSArray<QvModellerAttribute>& attributes, bool merge) const;
  // See QvPRCAllBase; the prototype's when it has none itself.
  QvArrayOfModellerAttributes* GetModellerAttributes() override;
  const QvArrayOfModellerAttributes* GetModellerAttributes() const override;

  /// The parts of all that the occurrence leads to, each once.
  void CollectAllParts(QvSArray<QvPtr<QvPartDefinition>>& parts);

  // What it stores.
  /// The occurrence above it while the model lives; null for a root.
  QvProductOccurence* Father() const { return m_father; }
  void RemoveFather() { m_father = nullptr; }
  QvSArray<QvPtr<QvProductOccurence>>& ProductOccurencesData() { return m_sons; }
  const QvSArray<QvPtr<QvProductOccurence>>& ProductOccurencesData() const { return m_sons; }
  /// Appends a son and becomes its father; gives its index.  This link and the two below are left
  /// out, with -1, where they would lead an occurrence to itself or nest beyond kMaxNesting.
  int AddProductOccurence(const QvPtr<QvProductOccurence>& son);
  const QvPtr<QvPartDefinition>& PartData() const { return m_part; }
  void SetPart(const QvPtr<QvPartDefinition>& part) { m_part = part; }
  const QvPtr<QvTransformation3d>& LocationData() const { return m_location; }
  void SetLocationData(const QvPtr<QvTransformation3d>& location) { m_location = location; }
  const QvPtr<QvProductOccurence>& ProductPrototype() const { return m_prototype; }
  int SetProductPrototypeData(const QvPtr<QvProductOccurence>& prototype);
  const QvPtr<QvProductOccurence>& ExternalData() const { return m_external; }
  int SetExternal(const QvPtr<QvProductOccurence>& external);
  const QvPtr<QvProductInformation>& LocalProductInformationData() const { return m_information; }
  void SetProductInformation(const QvPtr<QvProductInformation>& information) {
    m_information = information;
  }
  const QvPtr<QvFilter>& EntityFilter() const { return m_entityFilter; }
  const QvSArray<QvPtr<QvFilter>>& DisplayFilters() const { return m_displayFilters; }
  const QvSArray<QvPtr<QvSceneDisplayParameters>>& SceneDisplayParameters() const {
    return m_sceneDisplayParameters;
  }
  const QvSArray<QvPtr<QvStepEntityReference>>& StepEntityReferencesData() const {
    return m_entityReferences;
  }
  QvSArray<QvPtr<QvAnnotationEntity>>& AnnotationEntitiesData() { return m_annotationEntities; }
  QvSArray<QvPtr<QvView>>& ViewsData() { return m_views; }
  QvProductOccurenceStatus& ProductOccurenceStatusData() { return m_status; }
  const QvProductOccurenceStatus& ProductOccurenceStatusData() const { return m_status; }
  bool IsSuppressed() const { return m_status.IsSuppressed(); }

  /// How many nodes the occurrence shows, items included and shared ones counted each time; no
  /// more than 0xFFFFFFFF.  Settled by the links: set those of the occurrences below first.
  unsigned int UnfoldedSize() const;

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  // Whether a link to `other` keeps the tree finite and shallow; if so, it counts from now on.
  bool AcceptLink(const QvProductOccurence* other);
  void LeaveSons();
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
  QvSArray<QvPtr<QvAnnotationEntity>> m_annotationEntities;
  QvSArray<QvPtr<QvView>> m_views;
  QvPtr<QvProductOccurence> m_prototype;
  QvPtr<QvProductOccurence> m_external;
  QvProductOccurenceStatus m_status;
  unsigned int m_height = 0;                // the longest chain of links below
  mutable unsigned int m_unfoldedSize = 0;  // 0 until asked for
};
