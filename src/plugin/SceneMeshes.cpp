#include "plugin/SceneMeshes.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "brep/QvBrepData.h"
#include "foundation/QvgVector.h"
#include "plugin/QvE3Mesh.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/SceneMaterials.h"
#include "plugin/SceneNodes.h"
#include "plugin/TriangleMesh.h"
#include "plugin/WireMesh.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvPointSet.h"
#include "prc/reading/QvContextSerializationHelper.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/Qv3DWireTessData.h"
#include "tessellation/data/QvPolyBrepModel.h"

namespace {

// Planes and lines without end are stored with this size, as far as floats can tell.
bool IsInfiniteItem(const QvRepresentationItem& item, const QvBaseTessData* tessellation) {
  constexpr double kSize = 2 * QvgMath::Infinite();
  if (!tessellation) return false;
  const double tolerance = tessellation->TessIsPrc() ? 1 : 0.01;  // compressed points are rounded
  const QvTArray<float>& coords = tessellation->Coords();
  const auto distance = [&](int a, int b) {
    const float *from = coords.begin() + 3 * a, *to = coords.begin() + 3 * b;
    return QvgVector3d(from[0], from[1], from[2]).Distance({to[0], to[1], to[2]});
  };
  if (item.IsKindOf(kTypeDirection)) {
    return coords.GetSize() == 6 && distance(0, 1) >= kSize - tolerance;
  }
  if (!item.IsKindOf(kTypePlane) || coords.GetSize() < 12) return false;
  // The corners come in any order.  Between them are four sides, and two diagonals.
  double lines[] = {distance(0, 1), distance(1, 2), distance(2, 3),
                    distance(3, 0), distance(0, 2), distance(1, 3)};
  std::sort(std::begin(lines), std::end(lines));
  return std::all_of(lines, lines + 4,
                     [&](double side) { return std::abs(side - kSize) <= tolerance; });
}

// The item's tessellation, be it stored or computed.
QvBaseTessData* TessellationOf(const QvRepresentationItem& item, const QvE3Mesh& record) {
  return item.BaseTessData() ? item.BaseTessData() : record.computed.Value();
}

// What references to single faces of the item name.
const QvgCountedObject* BodyOf(const QvRepresentationItem& item) {
  const auto* model = QvCast<QvBrepModel>(&item);
  if (model && model->BrepData()) return model->BrepData();  // several items may show it
  return item.BaseTessData();
}

// The first time, the item counts in the figures of the import.
const MeshFindings& FindingsOf(const QvRepresentationItem& item, QvE3Mesh& record) {
  if (std::exchange(record.hasFindings, true)) return record.findings;
  MeshFindings& findings = record.findings;
  const QvBaseTessData* tessellation = TessellationOf(item, record);
  findings.infinite = item.BaseTessData() ? IsInfiniteItem(item, tessellation) : record.isEndless;
  if (findings.infinite) return findings;
  QvNuvoGlobalHelper& helper = *QvNuvoCascadedAttributes::stm_psGlobalHelper;
  helper.CheckAndUpdateCompressGeometry(item, findings.extendedStyle, findings.tolerance);
  // With triangles in the file, what it tells about the geometry beside them is taken as it is.
  record.toleranceHasUnit =
      !item.BaseTessData() ||
      !item.FindAdditionalData(QvContextSerializationHelper::kGeometrySummary);
  if (item.BaseTessData()) {
    helper.CheckAndUpdateCompressTessellation(*tessellation, findings.extendedStyle);
  } else if (tessellation) {
    findings.extendedStyle |= kNodeTessellationComputed;
  }
  return findings;
}

// Surfaces around a volume are seen from outside only, unless their style says otherwise.
bool ShowsBothSides(const QvRepresentationItem& item, const QvCategory1LineStyle& style) {
  if (style.SpecialCulling()) return style.FrontCulling() && style.BackCulling();
  if (item.IsKindOf(kTypePlane)) return true;
  if (const auto* body = QvCast<QvBrepModel>(&item)) {
    return body->GetOldType() == QvBrepModel::kOpenBody;
  }
  const auto* triangles = QvCast<QvPolyBrepModel>(&item);
  return triangles && triangles->GetOldType() == QvPolyBrepModel::kOpenBody;
}

// False when the import has no room left for a mesh of this tessellation, and the user will hear of
// it; see MeshSizeFor.
bool TakeMeshSize(const Qv3DTessData* triangles, const Qv3DWireTessData* wires) {
  unsigned long long size = 0;
  if (triangles) {
    size += triangles->Coords().GetSize() / 3;
    size += triangles->GetNumberOfFacets();
    size += triangles->WireIndices().GetSize();
  } else if (wires) {
    size += wires->Coords().GetSize() / 3;
    size += wires->StripesIndexes().GetSize();
  }
  QvNuvoGlobalHelper& helper = *QvNuvoCascadedAttributes::stm_psGlobalHelper;
  if (helper.meshSize.Take(size)) return true;
  helper.lacksMemory = true;
  return false;
}

}  // namespace

QvE3Mesh& QvE3Mesh::Of(QvRepresentationItem& item) {
  const QvPtr<QvgAdditionalData> known = item.FindAdditionalData(kIdentifier);
  if (known) return static_cast<QvE3Mesh&>(*known);
  auto* record = new QvE3Mesh;
  item.AddAdditionalData(record);
  return *record;
}

bool ShowsNoSide(const QvCategory1LineStyle& style) {
  return style.SpecialCulling() && !style.FrontCulling() && !style.BackCulling();
}

HostPtr<e3_MESH> createMesh(QvRepresentationItem& item, const QvNuvoCascadedAttributes& attributes,
                            MeshFindings& findings) {
  QvE3Mesh& record = QvE3Mesh::Of(item);
  const QvCategory1LineStyle& style = attributes.Style();
  findings = FindingsOf(item, record);
  if (record.toleranceHasUnit && attributes.UnitScale() != 0) {
    findings.tolerance *= attributes.UnitScale();
  }
  findings.hidden = ShowsNoSide(style);

  auto* triangles = QvCast<Qv3DTessData>(TessellationOf(item, record));
  const auto* wires = QvCast<Qv3DWireTessData>(TessellationOf(item, record));
  const auto* points = QvCast<QvPointSet>(&item);
  if (!triangles && !wires && !points) return nullptr;

  std::optional<FaceLooks> looks;
  FaceLooks::Materials materials;
  if (triangles) {
    if (record.faceStyles.empty()) record.faceStyles = FaceLooks::StylesOf(*triangles);
    looks.emplace(record.faceStyles, BodyOf(item), attributes);
    materials = looks->GetMaterials();
  } else {
    materials.first = {getMaterial(style)};
  }
  const bool bothSides = ShowsBothSides(item, style);
  HostPtr<e3_MESH>& mesh = record.meshes[{bothSides, materials}];
  if (!mesh) {
    if (!TakeMeshSize(triangles, wires)) return nullptr;
    mesh = triangles ? CreateTriangleMesh(*triangles, *looks, /*withOutline=*/!findings.infinite)
           : wires   ? CreateWireMesh(*wires, style, /*isExactCurve=*/!item.BaseTessData())
                     : CreatePointMesh(*points, style);
    if (!mesh) return nullptr;
    mesh->SetDoubleSide(bothSides);
  }
  mesh->AddRef();
  return HostPtr<e3_MESH>(mesh.get());
}
