#include "plugin/ProcessModelFile.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "foundation/QvMatrix.h"
#include "plugin/AxisSprites.h"
#include "plugin/QvE3Node.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/SceneMaterials.h"
#include "plugin/SceneMeshes.h"
#include "plugin/SceneNodes.h"
#include "prc/graphics/QvFilter.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductInformation.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvSet.h"

namespace {

using Items = QvSArray<QvPtr<QvRepresentationItem>>;
using Occurences = QvSArray<QvPtr<QvProductOccurence>>;

QvNuvoGlobalHelper& Helper() { return *QvNuvoCascadedAttributes::stm_psGlobalHelper; }

void ProcessItems(e3_NODE& parent, const Items& items, const QvNuvoCascadedAttributes& above);

// Answers whether the item is hidden by its own look.
bool AttachMesh(e3_NODE& node, QvRepresentationItem& item,
                const QvNuvoCascadedAttributes& attributes) {
  MeshFindings findings;
  node.SetObject(createMesh(item, attributes, findings).get());
  gSetExtendedStyle(node, findings.extendedStyle);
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
  attributes.ComputeUniqueNameID(item);
  e3_NODE& node = *gCreateChildWithUniqueID(&parent, item, attributes);
  gWriteNodeRef(&node, item);

  const QvCoordinateSystem* frame = attributes.CoordinateSystemEntityReference();
  if (!frame) frame = item.CoordinateSystem();
  bool isHidden = false;
  if (const auto* set = QvCast<QvSet>(&item)) {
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
  if (node.style & kStyleHidden) node.style |= kStyleNoFit;
}

void ProcessItems(e3_NODE& parent, const Items& items, const QvNuvoCascadedAttributes& above) {
  for (const QvPtr<QvRepresentationItem>& item : items) {
    if (!item) continue;
    try {
      ProcessRepresentationItem(parent, *item, above);
    } catch (...) {
      // An item that cannot be shown costs itself, not its neighbours.
    }
  }
}

/// Marks the entities that an occurrence's filter names, for as long as the walk is below it.
class EntityFilter {
 public:
  EntityFilter(QvProductOccurence& occurence, QvNuvoCascadedAttributes& attributes)
      : m_occurence(occurence), m_filter(occurence.EntityFilter()) {
    if (m_filter && m_filter->EntityReferences().GetSize() == 0) m_filter = nullptr;
    if (!m_filter) return;
    attributes.SetFiltered(true, m_filter->IsEntityFilterInclusive());
    ApplyFilter(m_occurence, *m_filter, /*mark=*/true);
  }
  ~EntityFilter() {
    if (m_filter) ApplyFilter(m_occurence, *m_filter, /*mark=*/false);
  }
  EntityFilter(const EntityFilter&) = delete;
  EntityFilter& operator=(const EntityFilter&) = delete;

 private:
  QvProductOccurence& m_occurence;
  QvPtr<QvFilter> m_filter;
};

bool HasMarkupsOrViews(const QvProductOccurence& occurence) {
  const QvPtr<QvPartDefinition>& part = occurence.Part();
  return occurence.AnnotationEntities().GetSize() > 0 || occurence.ViewsRecurse().GetSize() > 0 ||
         (part && (part->AnnotationEntities().GetSize() > 0 || part->Views().GetSize() > 0));
}

void ProcessPartDefinition(e3_NODE& node, const QvPartDefinition& part,
                           const QvNuvoCascadedAttributes& above) {
  QvNuvoCascadedAttributes attributes;
  attributes.Push(part, above);
  if (attributes.Removed()) return;
  setAttribOnNode(node, part);
  ProcessItems(node, part.RepresentationItems(), attributes);
}

void ProcessProductOccurence(e3_NODE* parent, QvProductOccurence& occurence,
                             const QvNuvoCascadedAttributes& above, double scale,
                             bool& unitKnown) {
  if (occurence.IsSuppressed()) return;
  QvNuvoCascadedAttributes attributes;
  attributes.Push(occurence, above);
  if (attributes.Removed()) return;
  attributes.ComputeUniqueNameID(occurence);
  attributes.SetUnitScale(occurence.Unit());
  const QvPtr<QvProductInformation>& information = occurence.DeepestProductInformation();
  if (information && information->IsDisplayFieldValid(QvProductInformation::kFieldUnit)) {
    unitKnown = true;
  }
  const EntityFilter filter(occurence, attributes);
  if (occurence.DisplayFilters().GetSize() > 0) {
    attributes.SetArrayOfFilter(occurence.DisplayFilters());
  }
  if (HasMarkupsOrViews(occurence)) Helper().hasMarkupsOrViews = true;

  e3_NODE& node = *gCreateChildWithUniqueID(parent, occurence, attributes);
  gWriteNodeRef(&node, occurence);
  const QvEntityReferenceIndex references(occurence.StepEntityReferences());
  if (occurence.StepEntityReferences().GetSize() > 0) {
    attributes.SetStepEntityReferences(&references);
  }

  if (occurence.Part()) ProcessPartDefinition(node, *occurence.Part(), attributes);
  Occurences sons;
  occurence.Sons(sons);
  for (const QvPtr<QvProductOccurence>& son : sons) {
    if (son) ProcessProductOccurence(&node, *son, attributes, scale, unitKnown);
  }

  MATRIX3D place;
  QvMatrix matrix;
  if (occurence.Location() && !QvFailed(occurence.Location()->GetMatrix(matrix))) {
    place = MatrixToE3Matrix(matrix);
  }
  if (!parent && scale != 0) {
    const float factor = static_cast<float>(scale);
    place.Scale(POINT3D(factor, factor, factor));
  }
  node.SetMatrix(place);
}

// The occurrences at the top of the scene.  A file may have several views of its product, with the
// product's occurrences below each: then one view is shown, the default one if there is any.
void FindRoots(const QvModelFile& modelFile, Occurences& roots, bool& hasView) {
  roots = modelFile.ProductOccurences();
  QvPtr<QvProductOccurence> shown;
  for (const QvPtr<QvProductOccurence>& root : roots) {
    bool isDefault = false;
    if (!root->DeepestProductOccurenceStatus().IsView(&isDefault)) continue;
    hasView = true;
    if (isDefault && !shown) shown = root;
  }
  if (!hasView) return;
  if (!shown) shown = roots[0];
  roots = Occurences();
  shown->Sons(roots);
}

// What is infinite or hidden does not count when the view is fitted to the scene; unless there is
// nothing else.
void FitToSomething(e3_SCENE& scene) {
  const auto hasMesh = [](e3_NODE* node) { return node->GetObject(kClassMesh) != nullptr; };
  for (e3_NODE* node : scene.nodes) {
    if (hasMesh(node) && !(node->style & kStyleNoFit)) return;
  }
  for (e3_NODE* node : scene.nodes) {
    if (hasMesh(node)) node->style &= ~kStyleNoFit;
  }
}

bool IsMirror(const plain::MATRIX3D& matrix) { return QvMatrix(matrix.m[0]).Determinant() < 0; }

// A copy whose triangles show their other side.
HostPtr<e3_MESH> TurnedCopy(e3_MESH& mesh) {
  HostPtr<e3_MESH> copy(mesh.Clone(4));
  if (!copy) return copy;
  for (e3_FACE* faces : {copy->faces, copy->faceNormals, copy->faceColours, copy->faceTextures}) {
    if (!faces) continue;
    std::for_each_n(faces, copy->faceCount,
                    [](e3_FACE& face) { std::swap(face.points[1], face.points[2]); });
  }
  // The host smooths the edges again when the angle changes.
  const float angle = copy->GetSmoothAngle();
  if (angle != -1) {
    copy->SetSmoothAngle(-1);
    copy->SetSmoothAngle(angle);
  }
  copy->Refresh(0);
  return copy;
}

// A mirrored place turns triangles inside out.  Nodes there get copies of their meshes with the
// corners the other way round; others may show the same mesh as it is.
void TurnMirroredMeshes(e3_SCENE& scene) {
  struct Place {
    e3_NODE* node;
    bool mirrored;  // the space in which the node is placed
  };
  std::unordered_map<e3_GENERIC*, HostPtr<e3_MESH>> turned;
  std::vector<Place> places = {{scene.firstNode, false}};
  while (!places.empty()) {
    const Place place = places.back();
    places.pop_back();
    if (!place.node) continue;
    places.push_back({place.node->nextSibling, place.mirrored});
    const bool mirrored = place.mirrored != IsMirror(place.node->GetMatrix());
    places.push_back({place.node->firstChild, mirrored});

    auto* mesh = static_cast<e3_MESH*>(place.node->GetObject(kClassMesh));
    if (!mirrored || !mesh || mesh->faceCount == 0) continue;
    HostPtr<e3_MESH>& copy = turned[mesh];
    if (!copy) copy = TurnedCopy(*mesh);
    if (copy) place.node->SetObject(copy.get());
  }
}

void DrawAxes(e3_SCENE& scene) {
  const float length = getSceneBoundingBox().Width().Length() / 20;
  for (e3_NODE* node : scene.nodes) {
    const unsigned int style = GetExtendedStyle(*node);
    if ((style & kNodeOfEntity) && (style & kNodeKindMask) == kNodeCoordinateSystem) {
      updateAxisSprite(*node, length);
    }
  }
}

QvgVector3d Vector(const plain::POINT3D& p) { return {p.x, p.y, p.z}; }
plain::POINT3D Point(const QvgVector3d& v) {
  return {static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z)};
}

// The first four vertices become a square about the middle.
void CutPlane(e3_MESH& mesh, double halfSide) {
  if (mesh.vertexCount < 4) return;
  QvgVector3d corners[4];
  std::transform(mesh.vertices, mesh.vertices + 4, corners, Vector);
  const QvgVector3d middle = (corners[0] + corners[1] + corners[2] + corners[3]) * 0.25;
  QvMatrix place;
  if (!place.Rotation((corners[2] - corners[0]) * (corners[3] - corners[1]))) return;
  place.SetTranslation(middle);
  const double h = halfSide;
  const QvgVector3d square[] = {{-h, -h, 0}, {h, -h, 0}, {h, h, 0}, {-h, h, 0}};
  for (int i = 0; i < 4; ++i) mesh.vertices[i] = Point(place * square[i]);
  mesh.UpdateBox();
}

void CutLine(e3_MESH& mesh, double halfLength) {
  if (mesh.vertexCount < 2) return;
  const QvgVector3d ends[] = {Vector(mesh.vertices[0]), Vector(mesh.vertices[1])};
  const QvgVector3d middle = (ends[0] + ends[1]) * 0.5;
  QvgVector3d direction = ends[1] - ends[0];
  if (QvFailed(direction.normalize())) return;
  mesh.vertices[0] = Point(middle - direction * halfLength);
  mesh.vertices[1] = Point(middle + direction * halfLength);
  mesh.UpdateBox();
}

// Planes and lines without end get a size that fits the rest of the scene.
void CutInfiniteItems() {
  const BOX3D box = getSceneBoundingBox();
  if (box.min.x > box.max.x) return;
  const double size = box.Width().Length();
  for (e3_NODE* node : Helper().infiniteNodes) {
    node->style &= ~kStyleNoFit;
    auto* mesh = static_cast<e3_MESH*>(node->GetObject(kClassMesh));
    if (!mesh) continue;
    const unsigned int kind = GetExtendedStyle(*node) & kNodeKindMask;
    if (kind == kNodePlane) CutPlane(*mesh, size / 12);
    if (kind == kNodeDirection) CutLine(*mesh, 2.1 * size);
  }
}

}  // namespace

void ProcessModelFile(const QvModelFile& modelFile, const QvNuvoCascadedAttributes& attributes,
                      double scale, bool& unitKnown) {
  e3_SCENE& scene = *getScene();
  CreateMaterials();
  scene.BeforeWalk(0);
  Occurences roots;
  bool hasView = false;
  FindRoots(modelFile, roots, hasView);
  for (const QvPtr<QvProductOccurence>& root : roots) {
    if (root) ProcessProductOccurence(nullptr, *root, attributes, scale, unitKnown);
  }
  TurnMirroredMeshes(scene);
  scene.Refresh(0);
  FitToSomething(scene);
  scene.AfterWalk(0);
  scene.SetParam(kParamFog, false, kValueHost);
  if (hasView || Helper().hasMarkupsOrViews) gSetExtendedStyle(scene, kSceneHasViews);

  if (Helper().hasAxes) DrawAxes(scene);
  if (!Helper().infiniteNodes.empty()) CutInfiniteItems();
}
