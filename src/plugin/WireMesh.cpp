/*
 * Turns wire tessellations and point sets into host meshes that carry a material, a line width
 * and, where available, colours. For a wire, vertices are copied first, then lines are built,
 * either as one chain or from stripes, and colours come last because their arrays are sized by the
 * line count. A predefined line pattern can replace the plain lines with a dashed mesh before
 * colouring. The helpers return false only when an allocation fails, and the two public functions
 * turn that into std::bad_alloc.
 */
#include "plugin/WireMesh.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "plugin/HostPoints.h"
#include "plugin/LinePatterns.h"
#include "plugin/MeshAssembly.h"
#include "plugin/SceneMaterials.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvLinePattern.h"
#include "prc/model/QvPointSet.h"
#include "prc/model/QvStepSession.h"
#include "tessellation/data/Qv3DWireTessData.h"
#include "tessellation/data/QvTessDataIterator3DWire.h"

namespace {

// Looks the index up in the colour table of the current session, so thepStepSession must be set
// before a mesh is built.
bool HasColor(const QvCategory1LineStyle& style) {
  return thepStepSession->RgbColors().ValidColorIndex(style.LineColorIndex());
}

plain::POINT3D Color(const QvCategory1LineStyle& style) {
  const QvRgbColor color = style.RgbColor();
  return {color.Red(), color.Green(), color.Blue()};
}

// Scales bytes to the range 0 to 1, so 51 becomes 0.2.
plain::POINT3D Color(const unsigned char* rgb) {
  return {rgb[0] / 255.0f, rgb[1] / 255.0f, rgb[2] / 255.0f};
}

void SetStyle(e3_MESH& mesh, const QvCategory1LineStyle& style) {
  mesh.SetMaterial(getMaterial(style));
  const float width = style.LineWidth();
  mesh.SetParam(kParamLineWidth, e3_Address(&width), kValueFloat);
  mesh.Refresh(0);
}

// Gives all lines the colour of the style, if it has one.
bool ColorLines(e3_MESH& mesh, const QvCategory1LineStyle& style) {
  // Having nothing to colour counts as success, since callers throw on false.
  if (!HasColor(style) || mesh.lineCount == 0) return true;
  if (!mesh.AllocateLineColors()) return false;
  std::fill_n(mesh.lineColors, mesh.lineCount, Color(style));
  return true;
}

bool AddSegments(e3_MESH& mesh, const Qv3DWireTessData& wires) {
  QvTessDataIterator3DWire segments(wires);
  if (!mesh.AllocateLines(segments.GetNumberOfBiPoints())) return false;
  // Indices address single coordinates, so 6 means vertex 2. The sign is tested before dividing
  // because -1 / 3 is 0 and would pass as the first vertex.
  const auto isPoint = [&](int index) { return index >= 0 && index / 3 < mesh.vertexCount; };
  int ends[2];
  const unsigned char* colors[2];
  for (int i = 0; i < mesh.lineCount && !QvFailed(segments.GetNextBiPoints(ends, colors)); ++i) {
    // A segment with a bad end keeps its slot, so line i still matches segment i when
    // ColorSegments walks the same sequence.
    if (isPoint(ends[0]) && isPoint(ends[1])) mesh.lines[i] = {{ends[0] / 3, ends[1] / 3}};
  }
  return true;
}

bool ColorSegments(e3_MESH& mesh, const Qv3DWireTessData& wires) {
  if (!wires.HasColors()) return true;
  if (!mesh.AllocateLineColors()) return false;
  if (wires.StripesIndexes().GetSize() == 0) {  // the joined points have their colours in a row
    const unsigned char* rgb = wires.GetColors() + 1;
    for (int i = 0; i < mesh.lineCount; ++i, rgb += wires.ColorStride()) {
      mesh.lineColors[i] = Color(rgb);
    }
    return true;
  }
  QvTessDataIterator3DWire segments(wires);
  int ends[2];
  const unsigned char* colors[2];
  for (int i = 0; i < mesh.lineCount && !QvFailed(segments.GetNextBiPoints(ends, colors)); ++i) {
    // A line takes the colour of its start point only; the end colour is ignored.
    if (colors[0]) mesh.lineColors[i] = Color(colors[0]);
  }
  return true;
}

// One line through all vertices.
bool JoinVertices(e3_MESH& mesh) {
  if (mesh.vertexCount < 2) return true;
  if (!mesh.AllocateLines(mesh.vertexCount - 1)) return false;
  // Four vertices give three lines: 0-1, 1-2 and 2-3.
  for (int i = 0; i < mesh.lineCount; ++i) mesh.lines[i] = {{i, i + 1}};
  return true;
}

}  // namespace

HostPtr<e3_MESH> CreateWireMesh(const Qv3DWireTessData& wires, const QvCategory1LineStyle& style,
                                bool isExactCurve) {
  HostPtr<e3_MESH> mesh = CreateMeshObject();
  // Integer division drops an incomplete trailing point: 8 values give 2 points.
  const int points = static_cast<int>(wires.Coords().GetSize() / 3);
  if (!mesh || !mesh->AllocateVertices(points)) throw std::bad_alloc();
  if (points > 0) {
    std::memcpy(static_cast<void*>(mesh->vertices), wires.Coords().begin(),
                sizeof(plain::POINT3D) * points);
    KeepPointsInReach(mesh->vertices, points);
  }

  const bool isSingleLine = wires.StripesIndexes().GetSize() == 0;
  if (!(isSingleLine ? JoinVertices(*mesh) : AddSegments(*mesh, wires))) throw std::bad_alloc();
  HostPtr<e3_MESH> dashed;
  // Wires with stripes stay solid unless the caller marks them as an exact curve.
  if ((isSingleLine || isExactCurve) && style.PredefinedLinePattern() != 0) {
    dashed = CreateLinePattern(*mesh, style.LinePattern().LengthsStartingStroke());
  }
  // Recorded before the move, after which dashed no longer tells whether a pattern was made.
  const bool isDashed = dashed != nullptr;
  if (isDashed) mesh = std::move(dashed);
  if (!ColorLines(*mesh, style)) throw std::bad_alloc();
  // Runs after ColorLines so that the wire's own colours win over the style. A dashed mesh is
  // skipped because its lines no longer correspond to the wire's segments.
  if (!isDashed && !ColorSegments(*mesh, wires)) throw std::bad_alloc();
  SetStyle(*mesh, style);
  return mesh;
}

HostPtr<e3_MESH> CreatePointMesh(const QvPointSet& points, const QvCategory1LineStyle& style) {
  HostPtr<e3_MESH> mesh = CreateMeshObject();
  if (!mesh || !mesh->AllocateVertices(points.Points().GetSize())) throw std::bad_alloc();
  std::transform(points.Points().begin(), points.Points().end(), mesh->vertices, ToHost);
  KeepPointsInReach(mesh->vertices, mesh->vertexCount);
  // Colours here are per vertex, as this mesh is given no lines.
  if (HasColor(style) && mesh->vertexCount > 0) {
    if (!mesh->AllocateColors(mesh->vertexCount)) throw std::bad_alloc();
    std::fill_n(mesh->colors, mesh->colorCount, Color(style));
  }
  SetStyle(*mesh, style);
  return mesh;
}
