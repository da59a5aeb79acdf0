#include "plugin/TriangleMesh.h"

#include <cstring>
#include <new>
#include <unordered_map>
#include <vector>

#include "plugin/FaceLooks.h"
#include "plugin/MeshAssembly.h"
#include "plugin/MissingWires.h"
#include "prc/graphics/QvGraphics.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/Qv3DTessDataColorAndTextureMap.h"
#include "tessellation/data/QvTessDataIteratorTriangleNormal.h"
#include "tessellation/data/QvTessDataIteratorWire.h"

namespace {

// Calls `visit` with the points of each wire that is drawn.
template <class Visit>
void VisitWires(const Qv3DTessData& tessellation, Visit visit) {
  const unsigned int* const indexes = tessellation.WireIndices().begin();
  for (const QvFaceTessData& face : tessellation.FaceTessData()) {
    QvTessDataIteratorWire wires(face);
    for (int wire[5]; !QvFailed(wires.GetNext(wire));) {
      const bool isDrawn = wire[4] == 0;
      if (isDrawn && wire[2] > 0) visit(indexes + wire[1], wire[2]);
    }
  }
}

int CountWirePoints(const Qv3DTessData& tessellation) {
  std::int64_t points = 0;
  VisitWires(tessellation, [&](const unsigned int*, int count) { points += count; });
  // Two faces at most have a wire between them.  Thousands that share a long one are made up.
  constexpr int kMaxUses = 3;
  const std::int64_t most = std::int64_t{kMaxUses} * tessellation.WireIndices().GetSize();
  return points <= most ? static_cast<int>(points) : 0;
}

/// Once a mesh has vertex colours, its host paints all triangles with some.  Those without any of
/// their own get that of their material, of which each has one behind the mesh's other colours.
class MaterialColors {
 public:
  explicit MaterialColors(e3_MESH& mesh) : m_mesh(mesh), m_first(mesh.colorCount) {}

  /// The number that the colour is going to have.
  int Of(const FaceLook& look) {
    if (&look == m_latest) return m_latestNumber;  // as for most triangles
    m_latest = &look;
    const int next = m_first + static_cast<int>(m_looks.size());
    const auto [known, isNew] = m_numbers.emplace(look.material, next);
    if (isNew) m_looks.push_back(&look);
    return m_latestNumber = known->second;
  }

  /// False when the host has no memory left.
  bool AddToMesh() const {
    if (m_looks.empty()) return true;
    if (!m_mesh.AllocateColors(m_first + static_cast<int>(m_looks.size()))) return false;
    int next = m_first;
    for (const FaceLook* look : m_looks) {
      plain::POINT3D color = {1, 1, 1};  // leaves a texture as it is
      float alpha = 1;
      if (e3_MATERIAL* material = look->material) {
        if (!look->isTextured) color = material->GetDiffuse();
        material->GetParam(kParamAlpha, e3_Address(&alpha), kValueFloat);
      }
      m_mesh.colors[next] = color;
      if (m_mesh.alphas) m_mesh.alphas[next] = alpha;
      ++next;
    }
    return true;
  }

 private:
  e3_MESH& m_mesh;
  const int m_first;
  std::vector<const FaceLook*> m_looks;  // one for each material
  std::unordered_map<const e3_MATERIAL*, int> m_numbers;
  const FaceLook* m_latest = nullptr;
  int m_latestNumber = 0;
};

/// Fills a mesh from a tessellation.
class Builder {
 public:
  Builder(e3_MESH& mesh, const Qv3DTessData& tessellation)
      : m_mesh(mesh),
        m_tessellation(tessellation),
        m_points(static_cast<int>(tessellation.Coords().GetSize() / 3)) {}

  // Each answers false when the host has no memory left.

  /// The points of the outline follow those of the triangles.
  bool AddVertices(int outlinePoints) {
    if (!m_mesh.AllocateVertices(m_points + outlinePoints)) return false;
    Copy(m_mesh.vertices, m_tessellation.Coords().begin(), m_points);
    KeepPointsInReach(m_mesh.vertices, m_points);
    if (outlinePoints == 0) return true;
    plain::POINT3D* next = m_mesh.vertices + m_points;
    VisitWires(m_tessellation, [&](const unsigned int* wire, int count) {
      for (int i = 0; i < count; ++i) *next++ = m_mesh.vertices[wire[i] / 3];
    });
    return true;
  }

  bool AddNormalsAndTextures() {
    const QvTArray<float>& normals = m_tessellation.Normals();
    const QvTArray<float>& textures = m_tessellation.TextureUV();
    if (!m_tessellation.MustRecalculateNormals() && normals.GetSize() >= 3) {
      if (!m_mesh.AllocateNormals(normals.GetSize() / 3)) return false;
      Copy(m_mesh.normals, normals.begin(), m_mesh.normalCount);
    }
    if (textures.GetSize() >= 2) {
      if (!m_mesh.AllocateTextureCoordinates(textures.GetSize() / 2)) return false;
      Copy(m_mesh.textureCoordinates, textures.begin(), m_mesh.textureCoordinateCount);
    }
    return true;
  }

  bool AddFaces(const FaceLooks& looks) {
    Colors colors;
    colors.Initialize(m_tessellation);
    if (!AddColors(colors) || !m_mesh.AllocateFaces(m_tessellation.GetNumberOfFacets()) ||
        !m_mesh.AllocateFaceMaterials() || (m_mesh.normals && !m_mesh.EnableFaceNormals()) ||
        (m_mesh.textureCoordinates && !m_mesh.EnableFaceTextures()) ||
        (m_mesh.colors && !m_mesh.EnableFaceColors())) {
      return false;
    }
    MaterialColors materialColors(m_mesh);
    int next = 0;
    for (unsigned int i = 0; i < m_tessellation.FaceTessData().GetSize(); ++i) {
      next = AddFace(i, next, looks, colors, materialColors);
    }
    return materialColors.AddToMesh();
  }

  /// Files may have points that no triangle uses.  The host measures all vertices, so that these
  /// would widen the scene's box.
  void GatherUnusedVertices() {
    if (m_mesh.faceCount == 0) return;
    std::vector<bool> isUsed(m_points);
    for (const e3_FACE* face = m_mesh.faces; face != m_mesh.faces + m_mesh.faceCount; ++face) {
      for (const int corner : face->points) isUsed[corner] = true;
    }
    const plain::POINT3D used = m_mesh.vertices[m_mesh.faces[0].points[0]];
    for (int i = 0; i < m_points; ++i) {
      if (!isUsed[i]) m_mesh.vertices[i] = used;
    }
  }

  /// Each line ends in a segment without length.
  bool AddOutline(int outlinePoints) {
    if (!m_mesh.AllocateLines(outlinePoints) || !m_mesh.AllocateLineColors()) return false;
    m_mesh.outline = 1;
    int point = m_points;
    e3_LINE* line = m_mesh.lines;
    VisitWires(m_tessellation, [&](const unsigned int*, int count) {
      for (int i = 1; i <= count; ++i, ++point) *line++ = {{point, i < count ? point + 1 : point}};
    });
    return true;
  }

 private:
  using Colors = Qv3DTessDataColorAndTextureMap;

  template <class Point>
  static void Copy(Point* to, const float* from, int count) {
    std::memcpy(static_cast<void*>(to), from, sizeof(Point) * count);
  }

  bool AddColors(const Colors& colors) {
    if (colors.ColorList().GetSize() == 0) return true;
    if (!m_mesh.AllocateColors(colors.ColorList().GetSize())) return false;
    if (colors.HasRGBA() && !m_mesh.AllocateAlphas()) return false;
    for (int i = 0; i < m_mesh.colorCount; ++i) {
      unsigned char rgba[4];
      colors.GetRGBAColor(i, rgba[0], rgba[1], rgba[2], rgba[3]);
      m_mesh.colors[i] = {rgba[0] / 255.0f, rgba[1] / 255.0f, rgba[2] / 255.0f};
      if (m_mesh.alphas) m_mesh.alphas[i] = rgba[3] / 255.0f;
    }
    return true;
  }

  // Answers the number of the next triangle.
  int AddFace(unsigned int number, int next, const FaceLooks& looks, const Colors& map,
              MaterialColors& materialColors) {
    const QvFaceTessData& face = m_tessellation.FaceTessData()[number];
    const QvTArray<unsigned short>& styles = face.EntitiesInitialLineAttr();
    const FaceLook* const given = looks.Given(number);
    const auto lookOf = [&](unsigned int entity) {
      if (given) return given;
      const unsigned short style =
          entity < styles.GetSize() ? styles.begin()[entity] : QvGraphics::kNone;
      return &looks.Of({style, face.Behaviour()});
    };
    const FaceLook* look = lookOf(0);
    const bool showsColors = face.IsMulticolor() || !look->hidesVertexColors;
    const bool isPlain = !face.HasPointsColors() && !face.HasTexturedEntities();

    QvTessDataIteratorTriangleNormal triangles(face, m_tessellation);
    int corners[6];
    const unsigned int* textures[3] = {};
    const unsigned char* colors[3] = {};
    const int points = m_points, normals = m_mesh.normalCount, end = m_mesh.faceCount;
    const auto getNext = [&] {
      return isPlain ? triangles.GetNext(corners) : triangles.GetNext(corners, textures, colors);
    };
    for (; next < end && !QvFailed(getNext()); ++next) {
      if (face.IsMulticolor()) look = lookOf(triangles.GetCurrentEntity());
      m_mesh.faceMaterials[next] = look->material;
      SetCorners(m_mesh.faces[next], points, corners[0] / 3u, corners[2] / 3u, corners[4] / 3u);
      if (m_mesh.faceNormals) {
        SetCorners(m_mesh.faceNormals[next], normals, corners[1] / 3u, corners[3] / 3u,
                   corners[5] / 3u);
      }
      const int uv = look->uvCoordinates;
      if (textures[0] && m_mesh.faceTextures && uv >= 0 && uv < face.NumberOfUVCoordinates()) {
        SetCorners(m_mesh.faceTextures[next], m_mesh.textureCoordinateCount, textures[0][uv] / 2,
                   textures[1][uv] / 2, textures[2][uv] / 2);
      }
      if (colors[0] && showsColors) {
        const auto find = [&](int i) { return map.FindColorIndex(colors[i], face.ColorStride()); };
        m_mesh.faceColors[next].SetPoints(find(0), find(1), find(2));
      } else if (m_mesh.faceColors) {
        const int color = materialColors.Of(*look);
        m_mesh.faceColors[next].SetPoints(color, color, color);
      }
    }
    return next;
  }

  // A face with a corner that isn't there keeps its place, and stays without size.
  static void SetCorners(e3_FACE& face, unsigned int count, unsigned int a, unsigned int b,
                         unsigned int c) {
    if (a < count && b < count && c < count) face.SetPoints(a, b, c);
  }

  e3_MESH& m_mesh;
  const Qv3DTessData& m_tessellation;
  int m_points;
};

}  // namespace

HostPtr<e3_MESH> CreateTriangleMesh(Qv3DTessData& tessellation, const FaceLooks& looks,
                                    bool withOutline) {
  // Looking for wires takes more memory than they keep, so it comes before the mesh.
  if (withOutline) AddMissingWires(tessellation);
  const int outlinePoints = withOutline ? CountWirePoints(tessellation) : 0;
  if (outlinePoints == 0 && tessellation.GetNumberOfFacets() == 0) return nullptr;

  HostPtr<e3_MESH> mesh = CreateMeshObject();
  if (!mesh) throw std::bad_alloc();
  Builder builder(*mesh, tessellation);
  if (!builder.AddVertices(outlinePoints) || !builder.AddNormalsAndTextures() ||
      !builder.AddFaces(looks)) {
    throw std::bad_alloc();
  }
  builder.GatherUnusedVertices();
  mesh->Update(1200);
  mesh->Update(2);
  mesh->Refresh(0);
  // With an angle, the host makes normals of its own.  Beside those of the file, 0 says nothing:
  // what is round would become flat.
  const float creaseAngle = tessellation.CreaseAngle();  // in degrees
  const bool isAngle = mesh->normals ? creaseAngle > 0 : creaseAngle != -1;
  if (isAngle) mesh->SetSmoothAngle(creaseAngle * 3.1415927f / 180);
  if (outlinePoints > 0 && !builder.AddOutline(outlinePoints)) throw std::bad_alloc();
  return mesh;
}
