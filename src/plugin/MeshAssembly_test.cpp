/*
 * Joins tiny meshes with MergeE3Mesh and checks that faces, lines, colors and materials still
 * belong to the mesh they came from. Triangle builds a mesh whose place in x serves as its mark.
 * Both tests merge twice into the same target, so the second call meets a mesh that already has
 * content.
 */
#include "plugin/MeshAssembly.h"

#include <gtest/gtest.h>

#include "host/headless/Material.h"
#include "host/headless/Mesh.h"

namespace {

using headless::Material;
using headless::Mesh;
using MeshPtr = HostPtr<Mesh>;

// A triangle with a line, all at `x`.
MeshPtr Triangle(float x, e3_MATERIAL* material) {
  // The three corners coincide, so whichever vertex an index leads to, its x tells the source.
  MeshPtr mesh(new Mesh);
  mesh->AllocateVertices(3);
  for (int i = 0; i < 3; ++i) mesh->vertices[i] = {x, 0, 0};
  mesh->AllocateFaces(1);
  mesh->faces[0].SetPoints(0, 1, 2);
  mesh->AllocateLines(1);
  mesh->lines[0] = {{1, 2}};
  mesh->SetMaterial(material);
  return mesh;
}

}  // namespace

TEST(MeshAssembly, JoinedMeshesKeepTheirCornersAndMaterials) {
  HostPtr<Material> red(new Material), blue(new Material);
  const MeshPtr first = Triangle(1, red.get()), second = Triangle(2, red.get());
  const MeshPtr third = Triangle(3, blue.get());
  third->AllocateNormals(1);
  third->EnableFaceNormals();
  third->AllocateColors(2);
  third->EnableFaceColors();
  // The last corner uses color 1, which sets this face apart from those without colors, where
  // index 0 is expected.
  third->faceColors[0].SetPoints(0, 1, 1);
  third->AllocateLineColors();
  third->lineColors[0] = {0, 0, 1};

  MeshPtr joined(new Mesh);
  ASSERT_TRUE(MergeE3Mesh(*joined, {first.get(), second.get()}));
  EXPECT_EQ(red.get(), joined->material);
  EXPECT_EQ(nullptr, joined->faceMaterials);

  // The third mesh brings another material, normals and colors, so the list of materials must now
  // be made, with red filled in for the two faces joined before.
  ASSERT_TRUE(MergeE3Mesh(*joined, {third.get(), first.get()}));
  e3_MATERIAL* const materials[] = {red.get(), red.get(), blue.get(), red.get()};
  const float places[] = {1, 2, 3, 1};
  ASSERT_EQ(4, joined->faceCount);
  ASSERT_EQ(4, joined->lineCount);
  for (int i = 0; i < 4; ++i) {
    SCOPED_TRACE(i);
    EXPECT_EQ(materials[i], joined->faceMaterials[i]);
    for (const int corner : joined->faces[i].points) {
      EXPECT_EQ(places[i], joined->vertices[corner].x);
    }
    EXPECT_EQ(places[i], joined->vertices[joined->lines[i].points[1]].x);
    EXPECT_EQ(i == 2 ? 1 : 0, joined->faceColors[i].points[2]);
    EXPECT_EQ(i == 2 ? 1 : 0, joined->lineColors[i].z);
  }
  EXPECT_EQ(1, joined->normalCount);
}

TEST(MeshAssembly, AMeshWithoutMaterialTakesThatOfTheOthers) {
  HostPtr<Material> red(new Material), blue(new Material);
  const MeshPtr plain = Triangle(1, nullptr), colored = Triangle(2, red.get());
  MeshPtr line(new Mesh);
  line->SetMaterial(red.get());
  // The line has a material but no faces, and comes first, so it is the one to give red to the
  // target. The unnamed triangle lives until the whole call has ended.
  ASSERT_TRUE(MergeE3Mesh(*plain, {line.get(), colored.get(), Triangle(3, nullptr).get()}));
  EXPECT_EQ(red.get(), plain->material);
  EXPECT_EQ(nullptr, plain->faceMaterials);

  ASSERT_TRUE(MergeE3Mesh(*plain, {Triangle(4, blue.get()).get()}));
  EXPECT_EQ(red.get(), plain->faceMaterials[0]);
  // The target held 3 faces, its own and two joined ones, so the blue one has index 3.
  EXPECT_EQ(blue.get(), plain->faceMaterials[3]);
}
