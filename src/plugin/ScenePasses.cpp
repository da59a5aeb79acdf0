#include "plugin/ScenePasses.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_map>

#include "foundation/QvBudget.h"
#include "foundation/QvMatrix.h"
#include "plugin/AxisSprites.h"
#include "plugin/HostPoints.h"
#include "plugin/HostPtr.h"
#include "plugin/SceneNodes.h"

void ScaleRoots(e3_SCENE& scene, float factor) {
  for (e3_NODE* node = scene.firstNode; node; node = node->nextSibling) {
    MATRIX3D matrix = node->GetMatrix();
    matrix.Scale(POINT3D(factor, factor, factor));
    node->SetMatrix(matrix);
  }
}

static bool stIsMirror(const plain::MATRIX3D& matrix) {
  return QvMatrix(matrix.m[0]).Determinant() < 0;
}

// A copy whose triangles show their other side.
static HostPtr<e3_MESH> stTurnedCopy(e3_MESH& mesh) {
  HostPtr<e3_MESH> copy(mesh.Clone(4));
  if (!copy) return copy;
  for (e3_FACE* faces : {copy->faces, copy->faceNormals, copy->faceColors, copy->faceTextures}) {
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
  copy->box = mesh.box;  // one that was given stays
  copy->Refresh(0);
  return copy;
}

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
    const bool mirrored = place.mirrored != stIsMirror(place.node->GetMatrix());
    places.push_back({place.node->firstChild, mirrored});

    auto* mesh = static_cast<e3_MESH*>(place.node->GetObject(kClassMesh));
    if (!mirrored || !mesh || mesh->faceCount == 0) continue;
    HostPtr<e3_MESH>& copy = turned[mesh];
    if (!copy) copy = stTurnedCopy(*mesh);
    if (copy) place.node->SetObject(copy.get());
  }
}

void FitToSomething(e3_SCENE& scene) {
  const auto hasMesh = [](e3_NODE* node) { return node->GetObject(kClassMesh) != nullptr; };
  for (e3_NODE* node : scene.nodes) {
    if (hasMesh(node) && !(node->style & kStyleNoFit)) return;
  }
  for (e3_NODE* node : scene.nodes) {
    if (hasMesh(node)) node->style &= ~kStyleNoFit;
  }
}

void DrawAxes(e3_SCENE& scene) {
  const float size = getSceneBoundingBox().Width().Length();
  const float length = size > 0 ? size / 20 : 1;
  for (e3_NODE* node : scene.nodes) {
    const unsigned int style = GetExtendedStyle(*node);
    if ((style & kNodeOfEntity) && (style & kNodeKindMask) == kNodeCoordinateSystem) {
      updateAxisSprite(*node, length);
    }
  }
}

// The first four vertices are the corners, in any order.  Each moves towards their middle.
static void stCutPlane(e3_MESH& mesh, double halfSide) {
  if (mesh.vertexCount < 4) return;
  QvgVector3d corners[4];
  std::transform(mesh.vertices, mesh.vertices + 4, corners, FromHost);
  const QvgVector3d middle = (corners[0] + corners[1] + corners[2] + corners[3]) * 0.25;
  for (int i = 0; i < 4; ++i) {
    QvgVector3d outwards = corners[i] - middle;
    if (QvFailed(outwards.normalize())) return;
    mesh.vertices[i] = ToHost(middle + outwards * (std::sqrt(2) * halfSide));
  }
  mesh.UpdateBox();
}

static void stCutLine(e3_MESH& mesh, double halfLength) {
  if (mesh.vertexCount < 2) return;
  const QvgVector3d ends[] = {FromHost(mesh.vertices[0]), FromHost(mesh.vertices[1])};
  const QvgVector3d middle = (ends[0] + ends[1]) * 0.5;
  QvgVector3d direction = ends[1] - ends[0];
  if (QvFailed(direction.normalize())) return;
  mesh.vertices[0] = ToHost(middle - direction * halfLength);
  mesh.vertices[1] = ToHost(middle + direction * halfLength);
  mesh.UpdateBox();
}

// How many times as large the node's mesh is in the scene.  As a float it is the same for places
// that are turned otherwise.
static float stScale(e3_NODE& node) {
  const float scale = static_cast<float>(QvMatrix(node.GetWorldMatrix().m[0]).ScaleUniform());
  return std::isnormal(scale) ? scale : 1;
}

// Nodes share a mesh with those of the same scale alone, so that each can have its size.
static void stPartByScale(const std::vector<e3_NODE*>& nodes) {
  // Scenes have a few scales, and these meshes four corners.  A damaged file may have any number
  // of both: nodes that come later keep the mesh of another size.
  QvBudget budget = {100000};
  std::unordered_map<e3_MESH*, float> scales;  // of the first node of each mesh, which keeps it
  std::map<std::pair<e3_MESH*, float>, HostPtr<e3_MESH>> copies;
  for (e3_NODE* node : nodes) {
    auto* mesh = static_cast<e3_MESH*>(node->GetObject(kClassMesh));
    if (!mesh) continue;
    const float scale = stScale(*node);
    if (scales.emplace(mesh, scale).first->second == scale) continue;
    HostPtr<e3_MESH>& copy = copies[{mesh, scale}];
    const auto size = 0ULL + mesh->vertexCount + mesh->normalCount + mesh->colorCount +
                      mesh->textureCoordinateCount + mesh->faceCount + mesh->lineCount;
    if (!copy && budget.Take(size)) copy.reset(mesh->Clone(4));
    if (!copy) continue;
    copy->Refresh(0);
    node->SetObject(copy.get());
  }
}

void CutInfiniteItems(const std::vector<e3_NODE*>& nodes) {
  const BOX3D box = getSceneBoundingBox();
  if (box.min.x > box.max.x) return;
  stPartByScale(nodes);
  for (e3_NODE* node : nodes) {
    node->style &= ~kStyleNoFit;
    auto* mesh = static_cast<e3_MESH*>(node->GetObject(kClassMesh));
    if (!mesh) continue;
    const double size = box.Width().Length() / stScale(*node);
    const unsigned int kind = GetExtendedStyle(*node) & kNodeKindMask;
    if (kind == kNodePlane) stCutPlane(*mesh, size / 12);
    if (kind == kNodeDirection) stCutLine(*mesh, 2.1 * size);
  }
}
