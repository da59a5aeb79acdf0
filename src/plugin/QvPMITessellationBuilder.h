#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "geometry/core/QvgBoundingBox.h"
#include "host/interface/e3_SCENE.h"
#include "host/scene/POINT3D.h"
#include "markup/QvMarkupEnvironment.h"
#include "plugin/HostPtr.h"
#include "plugin/MarkupMeshes.h"
#include "plugin/QvNuvoCascadedAttributes.h"

class QvAnnotationEntity;
class QvMarkup;
class QvMarkupLinkedItem;
class QvModelFile;
class QvPartDefinition;
class QvProductOccurence;
class QvView;

/// The nodes below an occurrence that hold its notes and views, and those of its part.  Each is made
/// when something is to stand in it.
struct QvMarkupRoots {
  e3_NODE* markups = nullptr;          // "3D PMI"
  e3_NODE* views = nullptr;            // "PRODUCT VIEWS"
  e3_NODE* annotationViews = nullptr;  // "ANNOTATIONS VIEWS", below the views
};

/// Shows the notes, dimensions and saved views of a model.  It works in two passes.  During the walk
/// over the model each occurrence gets the nodes of its notes and views:
///
///     QvMarkupRoots roots;
///     builder.StartBuildMarkup(occurence);
///     builder.BuildMarkupAndViews(node, views, annotations, attributes, roots);
///     builder.EndBuildMarkup();
///     if (part) builder.BuildMarkupAndViewsPartDefinition(node, *part, attributes, roots);
///
/// Once the whole scene stands, each view becomes a camera, linked to a template of the scene that
/// records what the view shows and where:
///
///     builder.StoreNodesWithNominalVisibilities();
///     builder.ProcessVisibilitiesPerView();
///     builder.RestoreNominalVisibilities();
///
/// What stands where: the nodes in QvPMITessellationBuilder.cpp, drawings in MarkupMeshes.cpp, cameras
/// in ViewCameras.cpp, and what each view shows in ViewVisibilities.cpp.
class QvPMITessellationBuilder {
 public:
  explicit QvPMITessellationBuilder(const QvModelFile& model) : m_model(model) {}
  ~QvPMITessellationBuilder();
  QvPMITessellationBuilder(const QvPMITessellationBuilder&) = delete;
  QvPMITessellationBuilder& operator=(const QvPMITessellationBuilder&) = delete;

  void StartBuildMarkup(const QvProductOccurence& occurence);
  void BuildMarkupAndViews(e3_NODE& node, const QvSArray<QvPtr<QvView>>& views,
                           const QvSArray<QvPtr<QvAnnotationEntity>>& entities,
                           const QvNuvoCascadedAttributes& attributes, QvMarkupRoots& roots);
  void EndBuildMarkup();
  void BuildMarkupAndViewsPartDefinition(e3_NODE& node, const QvPartDefinition& part,
                                         const QvNuvoCascadedAttributes& attributes,
                                         QvMarkupRoots& roots);

  /// The import has scaled the whole scene by this factor: cameras and moved parts follow.
  void ScaleViews(double factor) { m_environment.Scale(factor, factor, factor); }
  void StoreNodesWithNominalVisibilities();
  void ProcessVisibilitiesPerView();
  void RestoreNominalVisibilities();

 private:
  using Boxes = std::vector<QvgBoundingBox>;

  // --- Nodes of notes and views
  void StartBuildMarkup(const QvPartDefinition& part);
  void BuildAnnotationEntity(e3_NODE& node, QvAnnotationEntity& entity,
                             const QvNuvoCascadedAttributes& above, Boxes& boxes, bool hide);
  void BuildAnnotationEntityNoView(e3_NODE& node, QvAnnotationEntity& entity,
                                   const QvNuvoCascadedAttributes& above, bool hideUnlessDefault);
  void BuildMarkup(e3_NODE& node, QvMarkup& markup, const QvNuvoCascadedAttributes& above,
                   Boxes* boxes);

  // --- Drawings
  /// With the leaders.  Drawn when a markup is first asked for, and shared by all its nodes: each gets
  /// it by Attach, and Boxes tells where it stands, also when another view has the markup already.
  const MarkupMeshes& DrawingOf(const QvMarkup& markup);

  // --- Cameras
  /// A frame around the notes of an annotation view; null without a plane or notes.
  HostPtr<e3_MESH> CreateMeshForViewWithBox(const QvView& view, const Boxes& boxes);
  /// The camera of a view, linked to the current template.  Null when the host gives none.
  e3_NODE* BuildPMIView(const QvView& view, e3_NODE& viewNode);

  // --- What each view shows
  void RecurseProcessVisibilitiesPerView(const QvProductOccurence& occurence,
                                         const QvNuvoCascadedAttributes& above);
  void SetVisibilitiesPerView(e3_NODE* node, const QvSArray<QvPtr<QvView>>& views,
                              const QvNuvoCascadedAttributes& attributes);
  /// Records a node in the current template; null starts the next one.
  bool PushNodeForNextPMIView(e3_NODE* node);
  bool LinkVisibledNodesToCamera(e3_NODE& camera, bool startNext);
  void ClearPDVTemplate();

  const QvModelFile& m_model;
  std::unordered_map<const QvMarkup*, MarkupMeshes> m_drawings;
  QvMarkupEnvironment m_environment;  // where the occurrence stands whose views are processed

  // The view that is being processed.
  BOX3D m_viewBox;  // of all that it shows
  POINT3D m_viewCentre;
  double m_viewDistance = 1;
  // Templates of the scene; 255 for none.
  unsigned char m_currentTemplate = 255;
  unsigned char m_nominalTemplate = 255;
};
