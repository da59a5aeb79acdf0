// A mesh looks the same whether a file has it in the plain or in the highly compressed form.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "tests/support/ImportedScene.h"
#include "tests/support/PrcCompress.h"
#include "tests/support/PrcModel.h"

namespace {

// Writes one shape into a model three times, once plain and twice compressed, imports it and
// compares the meshes that arrive. As these may number vertices and order triangles differently,
// TrianglesOf first brings each into a common form: vertices become point numbers of the shape,
// and triangles start at their lowest point and are sorted. ExpectSame then goes through two such
// lists in step. Materials and styles must be in the model before ExpectSameLooks is called, since
// that writes it. The last two tests import directly, for smoothing angles and for a damaged mesh.
constexpr double kQuantum = 0.0002;

// A triangle from its lowest point on; its material, then normal, colour and texture coordinates of
// each corner.
struct Triangle {
  std::array<unsigned, 3> points;
  // Holds 3 + 3 * 3 = 12 numbers with normals alone; colours with alpha add 4 a corner and texture
  // coordinates 2, which makes 30 at most.
  std::vector<float> look;
  bool operator<(const Triangle& other) const { return points < other.points; }
};

// The point of the shape that the mesh has there, moved by half a quantum at most on each axis.
unsigned FindPoint(const PrcShape& shape, const plain::POINT3D& place) {
  for (unsigned i = 0; i < shape.points.size(); ++i) {
    const auto& [x, y, z] = shape.points[i];
    const double distance = std::hypot(x - place.x, y - place.y, z - place.z);
    // Half a quantum on all three axes is 0.000173 along the diagonal; the 1e-6 leaves room for
    // rounding to float.
    if (distance <= std::sqrt(3.0) / 2 * kQuantum + 1e-6) return i;
  }
  ADD_FAILURE() << "a point that the shape does not have";
  return 0;
}

std::vector<Triangle> TrianglesOf(const headless::Mesh& mesh, const PrcShape& shape) {
  std::vector<unsigned> points;
  for (int i = 0; i < mesh.vertexCount; ++i) points.push_back(FindPoint(shape, mesh.vertices[i]));
  std::vector<Triangle> triangles(mesh.faceCount);
  for (int i = 0; i < mesh.faceCount; ++i) {
    Triangle& triangle = triangles[i];
    const auto add = [&triangle](const plain::POINT3D& values) {
      triangle.look.insert(triangle.look.end(), {values.x, values.y, values.z});
    };
    const int* corners = mesh.faces[i].points;
    const auto isLower = [&points](int a, int b) { return points[a] < points[b]; };
    // Corners at points 7, 2, 5 give first = 1 and are read as 2, 5, 7. This only rotates them, so
    // the same triangle turned over, 7, 5, 2, becomes 2, 7, 5 and still differs.
    const auto first = std::min_element(corners, corners + 3, isLower) - corners;
    add(mesh.faceMaterials[i]->GetDiffuse());
    for (int k = 0; k < 3; ++k) {
      const auto corner = (first + k) % 3;
      triangle.points[k] = points[corners[corner]];
      add(mesh.normals[mesh.faceNormals[i].points[corner]]);
      if (mesh.colors) {
        const int color = mesh.faceColors[i].points[corner];
        add(mesh.colors[color]);
        triangle.look.push_back(mesh.alphas[color]);
      }
      if (mesh.textureCoordinates) {
        const auto& [u, v] = mesh.textureCoordinates[mesh.faceTextures[i].points[corner]];
        triangle.look.insert(triangle.look.end(), {u, v});
      }
    }
  }
  // Only the points decide the order, so a shape must not have two triangles with the same points
  // in the same turn: which came first would be left open.
  std::sort(triangles.begin(), triangles.end());
  return triangles;
}

void ExpectSame(const headless::Mesh& expected, const headless::Mesh& found,
                const PrcShape& shape) {
  EXPECT_EQ(expected.vertexCount, found.vertexCount);
  EXPECT_EQ(expected.lineCount, found.lineCount);
  const std::vector<Triangle> plain = TrianglesOf(expected, shape);
  const std::vector<Triangle> compressed = TrianglesOf(found, shape);
  // The loop below indexes both lists by one counter, so it must not start unless their sizes
  // agree.
  ASSERT_EQ(shape.triangles.size(), plain.size());
  ASSERT_EQ(shape.triangles.size(), compressed.size());
  for (std::size_t i = 0; i < plain.size(); ++i) {
    ASSERT_EQ(plain[i].points, compressed[i].points);
    // Fails where just one mesh has colours, for example: 24 numbers against 12.
    ASSERT_EQ(plain[i].look.size(), compressed[i].look.size());
    for (std::size_t k = 0; k < plain[i].look.size(); ++k) {
      ASSERT_NEAR(plain[i].look[k], compressed[i].look[k], 0.0006) << i << ' ' << k;
    }
  }
}

// Imports the mesh in the plain form and, as a walk and triangle by triangle, in the other one.
void ExpectSameLooks(PrcModel& model, const PrcShape& shape) {
  PrcPart& part = model.AddPart("part");
  part.AddMesh(shape.Plain());
  for (const bool goesOn : {true, false}) {
    PrcCompression compression;
    compression.quantum = kQuantum;
    compression.normalBits = 12;
    compression.goesOn = goesOn;
    // This changes in the same pass as goesOn, so a failure of the third mesh alone may come from
    // either.
    if (!goesOn) compression.textureQuantum = 0;
    part.AddMesh(compression.Compress(shape));
  }
  model.AddOccurrence("part", part);
  const ImportedScene scene(model.Write());
  const std::vector<headless::Mesh*> meshes = scene.Meshes();
  ASSERT_EQ(3u, meshes.size());
  ExpectSame(*meshes[0], *meshes[1], shape);
  ExpectSame(*meshes[0], *meshes[2], shape);
}

}  // namespace

TEST(CompressedMeshes, LookLikePlainOnes) {
  for (const PrcShape& shape : {PrcBox(1, 2, 3), PrcCylinder(5, 20, 36), PrcTorus(10, 3, 24, 12)}) {
    // A new model for each shape, because ExpectSameLooks expects exactly three meshes in the
    // whole scene.
    PrcModel model;
    ExpectSameLooks(model, shape);
  }
}

TEST(CompressedMeshes, HaveTheirMaterialsColorsAndTextures) {
  PrcShape shape = PrcBox(1, 2, 3);
  PrcModel model;
  PrcFileStructure& file = model.File();
  file.textureDefinitions.Add<PrcTextureDefinition>().applyingMode = 4;  // beneath vertex colours
  for (unsigned face = 0; face < 6; ++face) {
    PrcMaterial material;
    material.diffuse = file.AddColor(0.1 * face, 0.5, 1);
    PrcTextureApplication texture;
    texture.material = file.AddMaterial(material);
    texture.definition = 1;
    texture.coordinates = 1;
    file.materials.Add(texture);
    PrcStyle style;
    style.isMaterial = true;
    // Numbers count from 1, so the size after adding is the number of the texture application just
    // added.
    style.look = file.materials.Size();
    shape.styles.push_back(file.AddStyle(style));
  }
  for (unsigned corner = 0; corner < 3 * shape.triangles.size(); ++corner) {
    const unsigned point = shape.triangles[corner / 3][corner % 3];
    const auto red = static_cast<unsigned char>(20 * point);
    // Red follows the point and blue the corner, so corners that share a point still differ in
    // colour. The 36 corners of a box reach 5 * 35 = 175, which fits a byte.
    const auto blue = static_cast<unsigned char>(5 * corner);
    shape.colors.push_back({red, 7, blue, 128});
    shape.textures.push_back({0.1 * point, 0.2 * shape.faces[corner / 3]});
  }
  ExpectSameLooks(model, shape);
}

// Old files, and compressed meshes in all of them, have an angle for smoothing beside the normals:
// 0 where there is none.
TEST(CompressedMeshes, KeepTheirNormalsAsPlainOnesDo) {
  PrcModel model;
  PrcPart& part = model.AddPart("part");
  part.AddMesh(PrcCylinder(5, 20, 36).Plain());
  part.AddMesh(PrcCompression().Compress(PrcCylinder(5, 20, 36)));
  model.AddOccurrence("part", part);
  for (const unsigned version : {7046u, 8137u}) {
    const ImportedScene scene(model.Write(version));
    ASSERT_EQ(2u, scene.Meshes().size());
    // The 0 in the file must arrive as -1, for the plain mesh and the compressed one alike.
    for (headless::Mesh* mesh : scene.Meshes()) EXPECT_EQ(-1, mesh->GetSmoothAngle()) << version;
  }
}

TEST(CompressedMeshes, FailAlone) {
  PrcCompressedTriangles damaged = PrcCompression().Compress(PrcBox(1, 2, 3));
  damaged.known.back() = 100;
  PrcModel model;
  PrcPart& part = model.AddPart("part");
  // The damaged mesh goes first, so the import has to get past it to reach the intact one.
  part.AddMesh(damaged);
  part.AddMesh(PrcCompression().Compress(PrcBox(1, 2, 3)));
  model.AddOccurrence("part", part);
  const ImportedScene scene(model.Write());
  ASSERT_EQ(1u, scene.Meshes().size());
  // Two triangles on each of the six sides.
  EXPECT_EQ(12, scene.Meshes()[0]->faceCount);
}
