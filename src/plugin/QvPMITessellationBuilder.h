#pragma once

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/QvUniqueList.h"
#include "geometry/core/QvgBoundingBox.h"
#include "host/interface/e3_SCENE.h"
#include "host/scene/POINT3D.h"
#include "plugin/HostPtr.h"
#include "plugin/MarkupMeshes.h"
#include "plugin/QvNuvoCascadedAttributes.h"

struct MATRIX3D;
class ChangesOfView;
class QvAnnotationEntity;
class QvMarkup;
class QvMatrix;
class QvModelFile;
class QvPartDefinition;
class QvProductOccurence;
class QvStep;
class QvView;
class ViewedOccurence;

/// What stands below the node of an occurrence for its notes and views, and for those of its part.
/// Each group is made when something is to stand in it.
struct QvMarkupRoots {
  QvMarkupRoots(const QvProductOccurence& shown, unsigned int noteCount)
      : occurence(shown), notesBefore(noteCount) {}

  const QvProductOccurence& occurence;
  const unsigned int notesBefore;  // what was built since stands here or below
  e3_NODE* markups = nullptr;          // "3D PMI"
  e3_NODE* views = nullptr;            // "PRODUCT VIEWS"
  e3_NODE* annotationViews = nullptr;  // "ANNOTATIONS VIEWS", below the views

  /// All notes that the occurrence itself and its part have, in several lists; empty until somebody
  /// asks.
  std::vector<const QvUniqueList<QvMarkup>*> own;
  /// The node of each note that was built here: a note in two views has one.
  std::unordered_map<const QvMarkup*, e3_NODE*> notes;
  /// The annotations of the views, and their notes: the views alone tell whether these show,
  /// whatever else lists them.
  std::unordered_set<const QvStep*> inViews;
  std::unordered_set<const QvStep*> setsInViews;  // whose notes have their nodes
};

/// Shows the notes, dimensions and saved views of a model.  It works in two passes.  During the
/// walk over the model each occurrence gets the nodes of its notes and views:
///
///     QvMarkupRoots roots(occurence, builder.NoteCount());
///     ...  // all that stands below the occurrence
///     builder.BuildMarkupAndViews(node, views, annotations, attributes, roots);
///     if (part) builder.BuildMarkupAndViewsPartDefinition(node, *part, attributes, roots);
///
/// Once the whole scene stands, each view becomes a camera, linked to a template of the scene that
/// records what the view shows and where:
///
///     builder.StoreNodesWithNominalVisibilities();
///     builder.ProcessVisibilitiesPerView();
///     builder.RestoreNominalVisibilities();
///
/// What stands where: the nodes in QvPMITessellationBuilder.cpp, drawings in MarkupMeshes.cpp,
/// cameras in ViewCameras.cpp, and what each view shows in ViewVisibilities.cpp.
class QvPMITessellationBuilder {
 public:
  explicit QvPMITessellationBuilder(const QvModelFile& model) : m_model(model) {}
  ~QvPMITessellationBuilder();
  QvPMITessellationBuilder(const QvPMITessellationBuilder&) = delete;
  QvPMITessellationBuilder& operator=(const QvPMITessellationBuilder&) = delete;

  unsigned int NoteCount() const { return m_noteCount; }
  void BuildMarkupAndViews(e3_NODE& node, const QvSArray<QvPtr<QvView>>& views,
                           const QvSArray<QvPtr<QvAnnotationEntity>>& entities,
                           const QvNuvoCascadedAttributes& attributes, QvMarkupRoots& roots,
                           bool areOfPart = false);
  void BuildMarkupAndViewsPartDefinition(e3_NODE& node, const QvPartDefinition& part,
                                         const QvNuvoCascadedAttributes& attributes,
                                         QvMarkupRoots& roots);

  /// Cuts what a camera shows by the view's own plane, once for each clipping plane of the view.
  /// False when the node has no camera, or the view no plane or no scene of its own.  No import
  /// needs it.
  static bool BuildCrossSection(e3_NODE* node, const QvView* view, const QvMatrix& place);

  /// The import has scaled the whole scene by this factor: cameras follow.
  void ScaleViews(float factor) { m_scale = factor; }
  void StoreNodesWithNominalVisibilities();
  void ProcessVisibilitiesPerView();
  void RestoreNominalVisibilities();

 private:
  using Boxes = std::vector<QvgBoundingBox>;
  struct ViewNode {
    const QvView* view;
    e3_NODE* node;
  };
  using ViewNodes = std::vector<ViewNode>;
  struct Frame {
    QvgBoundingBox notes;  // in the plane of the view
    HostPtr<e3_MESH> mesh;
  };

  // --- Nodes of notes and views
  void BuildView(QvView& view, const QvNuvoCascadedAttributes& attributes, QvMarkupRoots& roots,
                 bool hide, ViewNodes& built);
  /// The notes that belong to a view.  Their boxes are added to `boxes`, if there are any.
  void BuildAnnotationEntity(QvAnnotationEntity& entity, const QvNuvoCascadedAttributes& above,
                             QvMarkupRoots& roots, Boxes* boxes, bool hide);
  /// The notes listed beside the views.  Those of the annotations in `hidden` start hidden.
  void BuildAnnotationEntityNoView(QvAnnotationEntity& entity,
                                   const QvNuvoCascadedAttributes& above, QvMarkupRoots& roots,
                                   const std::unordered_set<const QvAnnotationEntity*>& hidden);
  void BuildMarkup(QvMarkup& markup, const QvNuvoCascadedAttributes& above, QvMarkupRoots& roots,
                   Boxes* boxes);
  /// Those of a list of annotations, found once for all places that show it.
  const QvUniqueList<QvMarkup>& MarkupsOf(const QvSArray<QvPtr<QvAnnotationEntity>>& entities);
  /// Whether the note is one of the occurrence or its part, and not of an assembly below.
  bool IsOwn(const QvMarkup& markup, QvMarkupRoots& roots);

  // --- Drawings
  /// With the leaders.  It is made when a markup is first asked for, and all nodes of the markup
  /// share it.
  const MarkupMeshes& DrawingOf(const QvMarkup& markup);
  /// Its boxes in the space to which `place` leads.
  Boxes BoxesOf(const QvMarkup& markup, const MATRIX3D& place);

  // --- Cameras
  /// A frame around the notes of an annotation view; null without a plane or notes.  The builder
  /// keeps it, since all places of a part share it.
  e3_MESH* CreateMeshForViewWithBox(const QvView& view, const Boxes& boxes);
  /// The camera of a view, whose owner stands at `place`.  Null when the host gives none.
  e3_NODE* BuildPMIView(const QvView& view, e3_NODE& viewNode, const QvMatrix& place,
                        const ChangesOfView& changes);

  // --- What each view shows
  void SetVisibilitiesPerView(ViewedOccurence& viewed, const ViewNodes& views,
                              const QvNuvoCascadedAttributes& attributes);
  /// Records what a view has changed in a template of its own.  The host has some 250 of them: the
  /// cameras that come later have none, and change nothing when they are chosen.
  void LinkVisibledNodesToCamera(e3_NODE& camera, const ChangesOfView& changes);
  void ClearPDVTemplate();
  /// Of all that the scene shows now, in a view that has changed it.
  BOX3D BoxOfView(const ChangesOfView& changes);
  /// Of notes and frames.  The host would go through the whole scene for them.
  QvgBoundingBox BoxOfMarkups(const std::vector<e3_NODE*>& nodes);

  const QvModelFile& m_model;
  // By the node of their occurrence: first those of its own views, then those of its part's.  Views
  // that are not here have no node: a part with thousands may show in a hundred thousand places.
  std::unordered_map<const e3_NODE*, ViewNodes> m_views[2];
  std::unordered_map<const QvMarkup*, MarkupMeshes> m_drawings;
  std::unordered_map<const QvView*, Frame> m_frames;  // the last one of each view
  unsigned int m_noteCount = 0;  // of their nodes
  std::unordered_map<const QvMarkup*, unsigned int> m_lastNotes;  // of each markup, counted from 1
  std::unordered_map<const void*, QvUniqueList<QvMarkup>> m_listed;  // by the list of annotations
  double m_scale = 1;  // of the whole scene
  // The template from which those of the views start: all notes are hidden.
  static constexpr unsigned char kNoTemplate = 255;
  unsigned char m_nominalTemplate = kNoTemplate;
  bool m_hasTemplates = true;  // the host has more to give
  std::optional<BOX3D> m_boxOfParts;  // as they came
};
