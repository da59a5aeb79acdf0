/*
 * Turns the product tree into scene nodes, depth first: an occurrence that is neither suppressed
 * nor removed gets a node, its part's items hang directly below it, then come its sons and last
 * its markups. Attributes cascade down as each level pushes its entity onto those of the level
 * above. On the way the functions leave flags and node lists in the global helper, and
 * ProcessModelFile acts on them once the walk is over. The current scene, the helper and the
 * markup builder must be set before it is called.
 */
#include "plugin/ProcessModelFile.h"

#include <algorithm>

#include "foundation/QvMatrix.h"
#include "plugin/AxisSprites.h"
#include "plugin/OccurenceLook.h"
#include "plugin/QvE3Node.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/QvPMITessellationBuilder.h"
#include "plugin/SceneMaterials.h"
#include "plugin/SceneMeshes.h"
#include "plugin/SceneNodes.h"
#include "plugin/ScenePasses.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductInformation.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvSet.h"

namespace {

using Items = QvSArray<QvPtr<QvRepresentationItem>>;

QvNuvoGlobalHelper& Helper() { return *QvNuvoCascadedAttributes::stm_psGlobalHelper; }

void ProcessItems(e3_NODE& parent, const Items& items, const QvNuvoCascadedAttributes& above);

// Answers whether the item is hidden by its own look.
bool AttachMesh(e3_NODE& node, QvRepresentationItem& item,
                const QvNuvoCascadedAttributes& attributes) {
  MeshFindings findings;
  node.SetObject(createMesh(item, attributes, findings).get());
  gSetExtendedStyle(node, findings.extendedStyle);
  // Only a nonzero tolerance of compressed geometry is noted, so a zero does not become
  // smallestTolerance.
  if ((findings.extendedStyle & kNodeGeometryCompressed) && findings.tolerance != 0) {
    const float tolerance = static_cast<float>(findings.tolerance);
    node.SetParam(kParamTolerance, e3_Address(&tolerance), kValueFloat);
    Helper().smallestTolerance = std::min(Helper().smallestTolerance, findings.tolerance);
  }
  if (findings.infinite) {
    node.style |= kStyleNoFit;
    Helper().infiniteNodes.push_back(&node);
  }
  return findings.hidden;
}

void ProcessRepresentationItem(e3_NODE& parent, QvRepresentationItem& item,
                               const QvNuvoCascadedAttributes& above) {
  QvNuvoCascadedAttributes attributes;
  attributes.Push(item, above);
  if (attributes.Removed()) return;
  // The name has to be computed before the node is made, which is given these attributes.
  attributes.ComputeUniqueNameID(item);
  e3_NODE& node = *gCreateChildWithUniqueID(&parent, item, attributes);
  gWriteNodeRef(&node, item);

  // A frame that a reference from above supplies goes before the item's own; an item that is
  // itself a coordinate system replaces both further down.
  const QvCoordinateSystem* frame = attributes.CoordinateSystemEntityReference();
  if (!frame) frame = item.CoordinateSystem();
  bool isHidden = false;
  if (const auto* set = QvCast<QvSet>(&item)) {
    if (!attributes.IsVisible()) Helper().hiddenGroups.insert(&node);
    ProcessItems(node, set->RepresentationItems(), attributes);
  } else if (const auto* axes = QvCast<QvCoordinateSystem>(&item)) {
    frame = axes;
    node.SetObject(createAxisSprite().get());
    gSetExtendedStyle(node, 2);
    Helper().hasAxes = true;
  } else {
    isHidden = AttachMesh(node, item, attributes);
  }
  QvMatrix matrix;
  if (frame && !QvFailed(frame->GetGlobalMatrix(matrix))) node.SetMatrix(MatrixToE3Matrix(matrix));

  node.Refresh(0);
  node.Show(attributes.Show() && !isHidden && !attributes.IsLayerFiltered(attributes.Layer()));
  // Follows Show, so that it sees the state just decided: an item whose attributes show it but
  // whose layer is filtered ends up hidden and with kStyleNoFit.
  if (node.style & kStyleHidden) node.style |= kStyleNoFit;
}

void ProcessItems(e3_NODE& parent, const Items& items, const QvNuvoCascadedAttributes& above) {
  for (const QvPtr<QvRepresentationItem>& item : items) {
    // With a Try for each item the loop goes on after a throw. Inside a set only the failing
    // member is lost, though a node already made for it stays.
    if (item) Helper().Try([&] { ProcessRepresentationItem(parent, *item, above); });
  }
}

// The flags are only raised here, so one occurrence with a unit, a note or a view is enough for
// the whole import.
void NoteForTheEnd(const QvProductOccurence& occurence) {
  const QvPtr<QvProductInformation>& information = occurence.DeepestProductInformation();
  if (information && information->IsDisplayFieldValid(QvProductInformation::kFieldUnit)) {
    Helper().unitKnown = true;
  }
  const QvPtr<QvPartDefinition>& part = occurence.Part();
  if (occurence.AnnotationEntities().GetSize() > 0 || occurence.ViewsRecurse().GetSize() > 0 ||
      (part && (part->AnnotationEntities().GetSize() > 0 || part->Views().GetSize() > 0))) {
    Helper().hasMarkupsOrViews = true;
  }
}

// The part has no node of its own. When it is removed only its items are missing: the caller still
// walks the occurrence's sons and markups.
void ProcessPartDefinition(e3_NODE& node, const QvPartDefinition& part,
                           const QvNuvoCascadedAttributes& above) {
  QvNuvoCascadedAttributes attributes;
  attributes.Push(part, above);
  if (attributes.Removed()) return;
  ProcessItems(node, part.RepresentationItems(), attributes);
}

void ProcessMarkups(e3_NODE& node, const QvProductOccurence& occurence,
                    const QvNuvoCascadedAttributes& attributes, QvMarkupRoots& roots) {
  QvPMITessellationBuilder& builder = *QvNuvoCascadedAttributes::stm_psPMITessellationBuilder;
  builder.BuildMarkupAndViews(node, occurence.ViewsRecurse(), occurence.AnnotationEntities(),
                              attributes, roots);
  const QvPtr<QvPartDefinition>& part = occurence.Part();
  if (part) builder.BuildMarkupAndViewsPartDefinition(node, *part, attributes, roots);
}

// Leaving early drops the whole subtree, since the sons are reached only from here. A throw
// outside the Try of an item is not caught in this walk and ends it.
void ProcessProductOccurence(e3_NODE* parent, QvProductOccurence& occurence,
                             const QvNuvoCascadedAttributes& above) {
  if (occurence.IsSuppressed()) return;
  const OccurenceLook look(occurence, above);
  // Refers into `look`, which therefore has to live until the sons and markups are done.
  const QvNuvoCascadedAttributes& attributes = look.attributes;
  if (attributes.Removed()) return;
  NoteForTheEnd(occurence);

  e3_NODE& node = *gCreateChildWithUniqueID(parent, occurence, attributes);
  gWriteNodeRef(&node, occurence);
  if (!attributes.IsVisible()) Helper().hiddenGroups.insert(&node);
  QvMatrix matrix;
  if (occurence.Location() && !QvFailed(occurence.Location()->GetMatrix(matrix))) {
    node.SetMatrix(MatrixToE3Matrix(matrix));
  }

  // Made before the part and the sons are walked, so it gets the note count from before the sons'
  // markups are built.
  QvMarkupRoots roots(occurence,
                      QvNuvoCascadedAttributes::stm_psPMITessellationBuilder->NoteCount());
  if (occurence.Part()) ProcessPartDefinition(node, *occurence.Part(), attributes);
  QvSArray<QvPtr<QvProductOccurence>> sons;
  occurence.Sons(sons);
  for (const QvPtr<QvProductOccurence>& son : sons) {
    if (son) ProcessProductOccurence(&node, *son, attributes);
  }
  ProcessMarkups(node, occurence, attributes, roots);
}

}  // namespace

void ProcessModelFile(const QvModelFile& modelFile, const QvNuvoCascadedAttributes& attributes,
                      double scale) {
  e3_SCENE& scene = *getScene();
  CreateMaterials();
  scene.BeforeWalk(0);
  const ShownRoots roots(modelFile);
  for (const QvPtr<QvProductOccurence>& root : roots.occurences) {
    if (root) ProcessProductOccurence(nullptr, *root, attributes);
  }
  // Scaling comes before mirrored meshes are turned and the scene is fitted, so both work on the
  // final matrices of the roots.
  if (scale != 0) ScaleRoots(scene, static_cast<float>(scale));
  TurnMirroredMeshes(scene);
  scene.Refresh(0);
  FitToSomething(scene);
  scene.AfterWalk(0);
  scene.SetParam(kParamFog, false, kValueHost);
  if (roots.view || Helper().hasMarkupsOrViews) gSetExtendedStyle(scene, kSceneHasViews);
  if (Helper().hasMarkupsOrViews) {
    QvPMITessellationBuilder& builder = *QvNuvoCascadedAttributes::stm_psPMITessellationBuilder;
    if (scale != 0) builder.ScaleViews(static_cast<float>(scale));
    // Without memory some views are missing.  The notes must not stay hidden, too.
    Helper().Try([&] {
      builder.StoreNodesWithNominalVisibilities();
      builder.ProcessVisibilitiesPerView();
    });
    // Stands outside the Try, so it also runs when one of the two steps above has thrown.
    builder.RestoreNominalVisibilities();
  }

  if (Helper().hasAxes) DrawAxes(scene);
  if (!Helper().infiniteNodes.empty()) CutInfiniteItems(Helper().infiniteNodes);
}
