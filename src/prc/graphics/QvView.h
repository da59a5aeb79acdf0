#pragma once

#include "foundation/QvArrays.h"
#include "prc/model/QvStep.h"

class QvAnnotationEntity;
class QvFilter;
class QvMarkup;
class QvSceneDisplayParameters;
class QvgAxis2Placement;
class QvgPlane;

/// A saved view of an occurrence or a part: the annotations that belong to it, what it shows and
/// hides, its plane, and its camera.
class QvView : public QvKind<QvView, QvStep, kTypeView, kPrcView> {
 public:
  QvView();
  ~QvView() override;
  /// The copy has links of its own, and no annotations.
  QvView(const QvView& other);
  QvView& operator=(const QvView&) = delete;

  /// Whether its annotations lie in its plane; else it is a view of the product.
  bool AnnotationView() const { return m_isAnnotationView; }
  bool DefaultView() const { return m_isDefaultView; }
  const QvPtr<QvgPlane>& Plane() const { return m_plane; }  // null for none
  void SetPlane(const QvgAxis2Placement& placement);        // perhaps that of the present one
  const QvSArray<QvPtr<QvAnnotationEntity>>& AnnotationChildren() const { return m_annotations; }
  void AddAnnotationChild(const QvPtr<QvAnnotationEntity>& annotation);  // once
  void RemoveAnnotationChild(const QvPtr<QvAnnotationEntity>& annotation);
  /// The entities that the view shows or hides.
  const QvSArray<QvPtr<QvMarkupLinkedItem>>& LinkedItemChildren() const { return m_linkedItems; }
  const QvPtr<QvSceneDisplayParameters>& SceneDisplayParameters() const {
    return m_sceneDisplayParameters;
  }
  const QvSArray<QvPtr<QvFilter>>& DisplayFilters() const { return m_displayFilters; }

  /// Lists `item` once, and makes the view a father of its targets.
  void AddMarkupLinkedItem(const QvPtr<QvMarkupLinkedItem>& item);

  // See QvPRCAllBase.
  const QvPtr<QvMarkupLinkedItem>* MarkupLinkedItems(unsigned int& count) const override;
  int Deserialize2(QvDeserialization* reader) override;

 private:
  void AppendLinkedItem(const QvPtr<QvMarkupLinkedItem>& item);
  int ReadAnnotation(QvDeserialization* reader);
  int ReadSince8016(QvDeserialization* reader);

  bool m_isAnnotationView = false;
  bool m_isDefaultView = false;
  QvPtr<QvgPlane> m_plane;
  QvSArray<QvPtr<QvAnnotationEntity>> m_annotations;
  QvSArray<QvPtr<QvMarkupLinkedItem>> m_linkedItems;
  QvPtr<QvSceneDisplayParameters> m_sceneDisplayParameters;
  QvSArray<QvPtr<QvFilter>> m_displayFilters;
};
