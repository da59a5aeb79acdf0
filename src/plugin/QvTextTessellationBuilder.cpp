#include "plugin/QvTextTessellationBuilder.h"

#include <algorithm>

#include "markup/QvMarkupEnvironment.h"
#include "plugin/HostPoints.h"
#include "plugin/MeshAssembly.h"
#include "plugin/SceneMaterials.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvLinePattern.h"
#include "prc/graphics/QvMaterialGeneric.h"
#include "prc/model/QvStepSession.h"
#include "text/FontLib.h"
#include "text/yx_Mesh.h"

static QvRgbColor stColor(const QvMarkupEnvironment& environment) {
  const QvMkEnvColor& color = environment.GetColor();
  return {color.red / 255.0f, color.green / 255.0f, color.blue / 255.0f};
}

// The colors of the faces are what shows.  Where a viewer multiplies them with the material, white
// keeps them; where it adds the material's own light, that has their color.
static void CreateAndSetUnlightedMaterial(e3_MESH& mesh, const QvMarkupEnvironment& environment) {
  // The session keeps equal colours, materials and styles once, so all notes of a colour share
  // them.
  QvRgbColors& colors = thepStepSession->RgbColors();
  const int white = static_cast<int>(colors.StoreColor({1, 1, 1}));
  const int own = static_cast<int>(colors.StoreColor(stColor(environment)));
  const int black = static_cast<int>(colors.StoreColor({0, 0, 0}));
  const unsigned int material = thepStepSession->Materials().Insert(
      new QvMaterialGeneric(white, white, own, black, /*shininess=*/0, 1, 1, 1, 1), nullptr);
  mesh.SetMaterial(getMaterial(QvCategory1LineStyle(
      static_cast<int>(material), /*isMaterial=*/true, Solid(), /*width=*/0.1f,
      /*transparency=*/255, /*transparencyDefined=*/false)));
}

HostPtr<e3_MESH> QvTextTessellationBuilder::stDrawText(const QvMarkupEnvironment& environment,
                                                       const QvFontKey& key, const QvFontBox& box,
                                                       const QvString& text) {
  yx_Mesh letters;
  FontLibDrawTextByVector(key, text, &letters, &box);
  if (letters.points.empty()) return nullptr;

  HostPtr<e3_MESH> mesh = CreateMeshObject();
  if (!mesh || !mesh->AllocateVertices(static_cast<int>(letters.points.size())) ||
      !mesh->AllocateFaces(static_cast<int>(letters.indices.size() / 3)) ||
      !mesh->AllocateColors(1) || !mesh->EnableFaceColors()) {
    return nullptr;
  }
  std::transform(
      letters.points.begin(), letters.points.end(), mesh->vertices,
      [&](const yx_Point2D& p) { return ToHost(environment.TransformPoint(p.x, p.y, 0)); });
  KeepPointsInReach(mesh->vertices, mesh->vertexCount);
  for (int i = 0; i < mesh->faceCount; ++i) {
    const int* corners = &letters.indices[3 * i];
    mesh->faces[i].SetPoints(corners[0], corners[1], corners[2]);
  }
  const QvRgbColor color = stColor(environment);
  mesh->colors[0] = {color.Red(), color.Green(), color.Blue()};
  CreateAndSetUnlightedMaterial(*mesh, environment);
  return mesh;
}
