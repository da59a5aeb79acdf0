/*
 * Creates meshes through the host, repairs damaged points and appends meshes to another one.
 * MergeE3Mesh first notes how much the target holds, then lets MakeRoom grow its arrays to their
 * final size, and only then copies source after source behind what is there. Indices are moved by
 * the number of items that lie before them, so the order of these steps matters. Optional arrays
 * are made only if a source has them, and items without a value of their own get a default.
 */
#include "plugin/MeshAssembly.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdint>

#include "plugin/SceneNodes.h"

// The name passed to the host decides the type of the object, and the cast relies on that.
HostPtr<e3_MESH> CreateMeshObject() {
  return HostPtr<e3_MESH>(static_cast<e3_MESH*>(getScene()->CreateObject("e3_mesh")));
}

void KeepPointsInReach(plain::POINT3D* points, int count) {
  plain::POINT3D last;
  // The count stays the same, so indices into the points remain valid. One bad coordinate replaces
  // the whole point: after (6, 0, 0) a point (5, infinity, 0) becomes (6, 0, 0), and so do further
  // bad ones that follow it.
  for (plain::POINT3D* point = points; point != points + count; ++point) {
    if (std::isfinite(point->x) && std::isfinite(point->y) && std::isfinite(point->z)) {
      last = *point;
    }
    else *point = last;
  }
}

namespace {

using Sources = std::vector<const e3_MESH*>;

// Makes room for what the sources have of one kind.
bool Grow(e3_MESH& target, const Sources& sources, int e3_MESH::*count,
          bool (e3_MESH::*allocate)(int)) {
  // Summed in 64 bits, since the counts of many meshes may go beyond an int. The check against
  // INT_MAX has to come before the cast.
  std::int64_t sum = target.*count;
  for (const e3_MESH* source : sources) sum += source->*count;
  // Nothing to add, so the host is not asked for memory and an array that is null may stay so.
  if (sum == target.*count) return true;
  return sum <= INT_MAX && (target.*allocate)(static_cast<int>(sum));
}

// Gives the target an array that it lacks, if a source has it.  For its first `count` items, which
// the target had before, `value` stands there.
template <class T>
bool Enable(e3_MESH& target, const Sources& sources, T* e3_MESH::*array,
            bool (e3_MESH::*enable)(), int count, T value) {
  const auto hasArray = [&](const e3_MESH* source) { return source->*array != nullptr; };
  // If no source has the array either, it stays null, and Copy and CopyShifted pass over it.
  if (target.*array || std::none_of(sources.begin(), sources.end(), hasArray)) return true;
  if (!(target.*enable)()) return false;
  // Where the caller passes a count of 0, nothing is written, and the earlier items keep what
  // `enable` left in them.
  std::fill_n(target.*array, count, value);
  return true;
}

// As long as all meshes have the same material, the whole has it.  One without a material takes
// that of the others.
bool EnableMaterials(e3_MESH& target, const Sources& sources, int faces) {
  if (target.faceMaterials) return true;
  bool differ = false;
  for (const e3_MESH* source : sources) {
    // The first material found becomes that of the target, even if the target already has faces
    // without one.
    if (!target.material) target.SetMaterial(source->material);
    differ = differ || source->faceMaterials ||
             (source->material && source->material != target.material);
  }
  if (!differ) return true;
  if (!target.AllocateFaceMaterials()) return false;
  // The faces from before get the common material by name, as the list now speaks for each face.
  // With two red faces and a blue one to come, the list starts with red, red.
  std::fill_n(target.faceMaterials, faces, target.material);
  return true;
}

/// How much of each kind a mesh has.
struct Counts {
  explicit Counts(const e3_MESH& mesh)
      : vertices(mesh.vertexCount),
        normals(mesh.normalCount),
        colors(mesh.colorCount),
        faces(mesh.faceCount),
        lines(mesh.lineCount) {}
  // Cannot overflow while merging, as Grow has checked the same sums up to their end.
  void Add(const Counts& other) {
    vertices += other.vertices;
    normals += other.normals;
    colors += other.colors;
    faces += other.faces;
    lines += other.lines;
  }

  int vertices;
  int normals;
  int colors;
  int faces;
  int lines;
};

bool MakeRoom(e3_MESH& target, const Sources& sources) {
  // Taken before Grow raises the counts, because Enable and EnableMaterials have to fill just the
  // items from before. The chain stops at the first allocation that fails, with the earlier ones
  // already made.
  const Counts had(target);
  return Grow(target, sources, &e3_MESH::vertexCount, &e3_MESH::AllocateVertices) &&
         Grow(target, sources, &e3_MESH::normalCount, &e3_MESH::AllocateNormals) &&
         Grow(target, sources, &e3_MESH::colorCount, &e3_MESH::AllocateColors) &&
         Grow(target, sources, &e3_MESH::faceCount, &e3_MESH::AllocateFaces) &&
         Grow(target, sources, &e3_MESH::lineCount, &e3_MESH::AllocateLines) &&
         Enable(target, sources, &e3_MESH::alphas, &e3_MESH::AllocateAlphas, had.colors, 1.0f) &&
         Enable(target, sources, &e3_MESH::faceNormals, &e3_MESH::EnableFaceNormals, 0, {}) &&
         Enable(target, sources, &e3_MESH::faceColors, &e3_MESH::EnableFaceColors, 0, {}) &&
         Enable(target, sources, &e3_MESH::lineColors, &e3_MESH::AllocateLineColors, 0, {}) &&
         EnableMaterials(target, sources, had.faces);
}

// Where the source has nothing, `otherwise` stands.
template <class T>
void Copy(T* to, const T* from, int first, int count, T otherwise = {}) {
  if (!to) return;
  // Colors without alphas become opaque in this way, and faces without a list of materials get the
  // one of their mesh.
  if (from) std::copy_n(from, count, to + first);
  else std::fill_n(to + first, count, otherwise);
}

// Triples or pairs of indices, each moved by `shift`.
template <class T>
void CopyShifted(T* to, const T* from, int first, int count, int shift) {
  if (!to || !from) return;
  for (int i = 0; i < count; ++i) {
    // Goes by the size of the array in the type, so it serves triangles and lines alike. Behind a
    // mesh of 3 vertices the face 0, 1, 2 becomes 3, 4, 5.
    for (std::size_t k = 0; k < std::size(from[i].points); ++k) {
      to[first + i].points[k] = from[i].points[k] + shift;
    }
  }
}

}  // namespace

bool MergeE3Mesh(e3_MESH& target, const std::vector<const e3_MESH*>& sources) {
  // Has to be read before MakeRoom, after which the counts of the target include the sources.
  Counts at(target);
  if (!MakeRoom(target, sources)) return false;
  for (const e3_MESH* source : sources) {
    const Counts added(*source);
    Copy(target.vertices, source->vertices, at.vertices, added.vertices);
    Copy(target.normals, source->normals, at.normals, added.normals);
    Copy(target.colors, source->colors, at.colors, added.colors);
    Copy(target.alphas, source->alphas, at.colors, added.colors, 1.0f);
    Copy(target.faceMaterials, source->faceMaterials, at.faces, added.faces, source->material);
    Copy(target.lineColors, source->lineColors, at.lines, added.lines);
    // Each kind of index moves by the items it points into, not by those it is stored with:
    // corners and line ends by vertices, the others by normals or colors.
    CopyShifted(target.faces, source->faces, at.faces, added.faces, at.vertices);
    CopyShifted(target.faceNormals, source->faceNormals, at.faces, added.faces, at.normals);
    CopyShifted(target.faceColors, source->faceColors, at.faces, added.faces, at.colors);
    CopyShifted(target.lines, source->lines, at.lines, added.lines, at.vertices);
    // Comes last, since the copies above need the places where this source begins.
    at.Add(added);
  }
  return true;
}
