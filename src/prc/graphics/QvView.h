#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvUniqueList.h"
#include "prc/model/QvStep.h"

class QvAnnotationEntity;
class QvFilter;
class QvMarkup;
class QvMarkupTessData;
class QvSceneDisplayParameters;
class QvgAxis2Placement;
class QvgPlane;

/// A saved view of an occurrence or a part: the annotations that belong to it, what it shows and
/// hides, its plane, and its camera.
class QvView : public QvKind<QvView, QvStep, kTypeView, kPrcView> {
 public:
  QvView();
  ~QvView() override;
  /// The copy has links, a plane, filters and a scene of its own, and no annotations.
  QvView(const QvView& other);
  QvView& operator=(const QvView&) = delete;

  /// Whether its annotations lie in its plane; else it is a view of the product.
  bool AnnotationView() const { return m_isAnnotationView; }
  void SetAnnotationView(bool annotationView) { m_isAnnotationView = annotationView; }
  bool DefaultView() const { return m_isDefaultView; }
  void SetDefaultView(bool defaultView) { m_isDefaultView = defaultView; }
  const QvPtr<QvgPlane>& Plane() const { return m_plane; }  // null for none
  /// Makes a new plane at the place of `plane`, which may be the present one.  Without a place
  /// that fails, and the view has no plane.
  enum_QvStatus SetPlane(const QvgPlane& plane);
  enum_QvStatus SetPlane(const QvgAxis2Placement& placement);
  const QvSArray<QvPtr<QvAnnotationEntity>>& AnnotationChildren() const { return m_annotations; }
  void AddAnnotationChild(const QvPtr<QvAnnotationEntity>& annotation);  // once
  int RemoveAnnotationChild(const QvPtr<QvAnnotationEntity>& annotation);  // -1: not there
  void RemoveAllAnnotationChildren() { m_annotations = {}; }
  /// Adds those of all its annotations, in order.
  void GetMarkups(QvUniqueList<QvMarkup>& markups) const;
  /// The entities that the view shows or hides.
  const QvSArray<QvPtr<QvMarkupLinkedItem>>& LinkedItemChildren() const { return m_linkedItems; }
  const QvPtr<QvSceneDisplayParameters>& SceneDisplayParameters() const {
    return m_sceneDisplayParameters;
  }
  /// Takes `scene` over, or a copy when somebody holds it; null for none.
  void SetSceneDisplayParameters(QvSceneDisplayParameters* scene);
  const QvSArray<QvPtr<QvFilter>>& DisplayFilters() const { return m_displayFilters; }
  int AddDisplayFilter(const QvPtr<QvFilter>& filter);  // -1 for null, and when it was there

  /// Lists `item` once, and makes the view a father of its targets.
  void AddMarkupLinkedItem(const QvPtr<QvMarkupLinkedItem>& item);

  // See QvPRCAllBase.
  const QvPtr<QvMarkupLinkedItem>* MarkupLinkedItems(unsigned int& count) const override;
  int Deserialize2(QvDeserialization* reader) override;

  // ---- For callers; no import needs it ----------------------------------------------------------

  // Files tell none of these.
  unsigned int Type() const { return m_stored.type; }
  void SetType(unsigned int type) { m_stored.type = type; }
  bool MarkupControl() const { return m_stored.markupControl; }
  void SetMarkupControl(bool control) { m_stored.markupControl = control; }
  bool FrameDisplay() const { return m_stored.frameDisplay; }
  void SetFrameDisplay(bool display) { m_stored.frameDisplay = display; }
  /// A drawing of the view's frame.  A copy of the view has one of its own.
  QvPtr<QvMarkupTessData>& FrameTessellation() { return m_frameTessellation; }
  const QvPtr<QvMarkupTessData>& FrameTessellation() const { return m_frameTessellation; }

 private:
  void AppendLinkedItem(const QvPtr<QvMarkupLinkedItem>& item);
  void ListAnnotation(QvPRCAllBase& entity);
  void ListLinkedItem(QvPRCAllBase& entity);
  int ReadListed(QvDeserialization* reader, void (QvView::*list)(QvPRCAllBase&));
  int ReadSince8016(QvDeserialization* reader);

  bool m_isAnnotationView = false;
  bool m_isDefaultView = false;
  QvPtr<QvgPlane> m_plane;
  QvSArray<QvPtr<QvAnnotationEntity>> m_annotations;
  QvSArray<QvPtr<QvMarkupLinkedItem>> m_linkedItems;
  QvPtr<QvSceneDisplayParameters> m_sceneDisplayParameters;
  QvSArray<QvPtr<QvFilter>> m_displayFilters;
  struct {
    unsigned int type = 0;
    bool markupControl = true;
    bool frameDisplay = false;
  } m_stored;
  QvPtr<QvMarkupTessData> m_frameTessellation;
};
