// Whole files, as far as they become meshes.
#include "plugin/SceneMeshes.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <map>
#include <set>

#include "foundation/QvgVector.h"
#include "host/headless/Material.h"
#include "host/scene/MATRIX3D.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/ManyBodies.h"
#include "tests/support/PrcCompact.h"
#include "tests/support/PrcCompress.h"
#include "tests/support/PrcGeometry.h"
#include "tests/support/PrcModel.h"
#include "tests/support/Samples.h"

namespace {

using headless::Mesh;

// A face holds numbers into the vertex array, so a corner takes two lookups. Neither is checked,
// so `face` must be below `faceCount` and `i` below 3.
POINT3D Corner(const Mesh& mesh, int face, int i) {
  return mesh.vertices[mesh.faces[face].points[i]];
}

// What the triangles enclose where the node stands.
double Volume(const Mesh& mesh, const MATRIX3D& place = MATRIX3D()) {
  // The sum of signed tetrahedra, each from the origin to one triangle. For a closed surface the
  // parts outside of it cancel, wherever the origin lies. Triangles that are counter-clockwise
  // from outside give a positive result, so a body turned inside out shows as a negative volume.
  double volume = 0;
  for (int f = 0; f < mesh.faceCount; ++f) {
    QvgVector3d p[3];
    for (int i = 0; i < 3; ++i) {
      // The corner is moved before it is measured. A mirroring place therefore changes the sign of
      // the result, and a scaling one its size.
      const POINT3D corner = place.PointTransform(Corner(mesh, f, i));
      p[i] = {corner.x, corner.y, corner.z};
    }
    // `*` is the cross product of these vectors and `dot` the scalar one. The triangle (1,0,0),
    // (0,1,0), (0,0,1) gives 1 / 6.
    volume += (p[0] * p[1]).dot(p[2]) / 6;
  }
  return volume;
}

double Area(const Mesh& mesh) {
  double area = 0;
  for (int f = 0; f < mesh.faceCount; ++f) {
    const POINT3D a = Corner(mesh, f, 0);
    // Here the cross product is written `%`, as these are the host's points. Half its length is
    // the area, which has no sign, so unlike Volume this does not notice a triangle that is turned
    // around.
    area += ((POINT3D(Corner(mesh, f, 1)) - a) % (POINT3D(Corner(mesh, f, 2)) - a)).Length() / 2.0;
  }
  return area;
}

std::array<float, 3> Diffuse(e3_MATERIAL* material) {
  const plain::POINT3D color = material->GetDiffuse();
  return {color.x, color.y, color.z};
}

// A cube of side 1.  Its sides lie in three faces: as single triangles, as fans, and as strips.
PrcTriangles Cube() {
  PrcTriangles mesh;
  // The bits of the number are the coordinates: 1 for x, 2 for y, 4 for z. Corner 6 is thus (0, 1,
  // 1). The lists of sides below rely on this.
  for (int i = 0; i < 8; ++i) {
    mesh.coordinates.insert(mesh.coordinates.end(), {i & 1 ? 1.0 : 0.0, i & 2 ? 1.0 : 0.0,
                                                     i & 4 ? 1.0 : 0.0});
  }
  // Each side by its corners, counter-clockwise from outside.
  const unsigned sides[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  // One normal for each side, in the order of `sides`, pointing outward. The test that uses this
  // cube compares them with the direction in which the triangles turn.
  mesh.normals = {0, 0, -1, 0, 0, 1, 0, -1, 0, 0, 1, 0, -1, 0, 0, 1, 0, 0};
  // How the four corners of a side are listed for each kind. A strip turns every second triangle
  // around: 1, 2, 0, 3 means (1, 2, 0) and then (0, 2, 3), so both look outward as they do in the
  // other kinds.
  const std::vector<unsigned> order[3] = {{0, 1, 2, 0, 2, 3}, {0, 1, 2, 3}, {1, 2, 0, 3}};
  for (unsigned kind = 0; kind < 3; ++kind) {
    PrcFace& face = mesh.faces.Add<PrcFace>();
    face.usedEntities = 2u << kind;
    // A position in the common list of indices, taken before the face adds its own. The first face
    // adds 2 sides x 6 corners x 2 indices, so the second starts at 24, and the third at 24 + 2 x
    // 4 x 2 = 40.
    face.startOfTriangles = static_cast<unsigned>(mesh.triangleIndices.size());
    // Single triangles need only their number, two for each of the two sides. Fans and strips need
    // the number of them and then the corners of each: two, with four corners apiece.
    face.triangleSizes = kind == 0 ? std::vector<unsigned>{4} : std::vector<unsigned>{2, 4, 4};
    for (const unsigned side : {2 * kind, 2 * kind + 1}) {
      for (const unsigned corner : order[kind]) {
        // Each corner is a pair, the normal before the point. Both count single numbers and not
        // triples, hence the factor 3.
        mesh.triangleIndices.push_back(3 * side);
        mesh.triangleIndices.push_back(3 * sides[side][corner]);
      }
    }
  }
  return mesh;
}

}  // namespace

TEST(SceneMeshes, TrianglesFansAndStripsMakeAClosedSurface) {
  PrcModel model;
  PrcPart& part = model.AddPart("cube");
  part.AddMesh(Cube());
  const PrcOccurrence& upright = model.AddOccurrence("upright", part);
  PrcOccurrence& mirrored = model.AddOccurrence("mirrored", part);
  // The columns stand one after the other and the translation comes last. The factor -2 along x
  // mirrors the cube and also doubles its volume, which the last check of the test uses.
  mirrored.placement = PrcPlacement::Matrix({-2, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 6, 7, 1});
  model.AddOccurrence("both", {}, {upright, mirrored});
  ImportedScene scene(model.Write());

  const std::vector<Mesh*> meshes = scene.Meshes();
  ASSERT_EQ(2u, meshes.size());
  // Both nodes show the same item in the same style, yet they can't share a mesh, as the triangles
  // of the mirrored one have to turn the other way.
  EXPECT_NE(meshes[0], meshes[1]);
  for (const Mesh* mesh : meshes) {
    ASSERT_EQ(12, mesh->faceCount);
    std::map<std::pair<int, int>, int> edges;
    for (int f = 0; f < 12; ++f) {
      const int* corners = mesh->faces[f].points;
      // Ordering the two ends makes an edge the same key from either side. This counts vertex
      // numbers and not positions, so it also shows that neighbouring triangles share their
      // vertices.
      for (int i = 0; i < 3; ++i) ++edges[std::minmax(corners[i], corners[(i + 1) % 3])];
      const POINT3D a = Corner(*mesh, f, 0);
      POINT3D turned = (POINT3D(Corner(*mesh, f, 1)) - a) % (POINT3D(Corner(*mesh, f, 2)) - a);
      if (mesh == meshes[1]) turned = turned * -1;  // the place turns it back
      // The two short sides of each triangle have length 1 and meet at a right angle, so the cross
      // product already is the unit normal. In the mirrored mesh only the order of the corners is
      // changed; its normals stay as the file has them.
      for (const int normal : mesh->faceNormals[f].points) EXPECT_EQ(turned, mesh->normals[normal]);
    }
    for (const auto& [edge, uses] : edges) EXPECT_EQ(2, uses);
    // The 12 edges of the cube and one diagonal on each of its 6 sides.
    EXPECT_EQ(18u, edges.size());
  }
  double volume = 0;
  for (e3_NODE* node : scene.Scene().nodes) {
    auto* mesh = static_cast<Mesh*>(node->GetObject(kClassMesh));
    if (!mesh) continue;
    // The increment is the expected value: 1 for the upright cube, then 2 for the one stretched by
    // -2. Both have to be positive, so the mirrored mesh must look outward once it is in its
    // place. The nodes have to come in the order of the occurrences.
    EXPECT_NEAR(++volume, Volume(*mesh, node->GetWorldMatrix()), 1e-9);
  }
}

TEST(SceneMeshes, EachTriangleHasItsMaterialColorsAndTexture) {
  using Color = std::array<float, 3>;
  const Color red = {1, 0, 0}, green = {0, 1, 0}, blue = {0, 0, 1}, yellow = {1, 1, 0};
  const Color white = {1, 1, 1}, black = {0, 0, 0};
  PrcModel model;
  PrcFileStructure& file = model.File();
  const auto addStyle = [&](const Color& c) { return file.AddStyle({c[0], c[1], c[2]}); };
  // A texture that uses the second coordinates of a corner, with or without vertex colours.
  const auto addTexture = [&](const Color& c, bool showsVertexColors) {
    PrcTextureDefinition definition;
    definition.applyingMode = showsVertexColors ? 4 : 0;
    file.textureDefinitions.Add(definition);
    PrcMaterial material;
    material.diffuse = file.AddColor(c[0], c[1], c[2]);
    PrcTextureApplication texture;
    texture.material = file.AddMaterial(material);
    // References within the file count from 1, so the size after adding is the number of the
    // record just added. The order of adding matters: the definition first, then the material that
    // uses it, then the style.
    texture.definition = static_cast<unsigned>(file.textureDefinitions.Size());
    texture.coordinates = 2;
    file.materials.Add(texture);
    PrcStyle style;
    style.isMaterial = true;
    style.look = static_cast<unsigned>(file.materials.Size());
    return file.AddStyle(style);
  };

  PrcTriangles mesh = PrcTriangleList({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {});
  mesh.normals = {0, 0, 1};
  mesh.textureCoordinates = {0, 0, 0.5, 0, 0, 0.5, 1, 1};
  // The list made above has a face of its own. It is thrown away, so that only those from
  // `addFace` are left.
  mesh.faces = PrcRecords();
  const auto addFace = [&](const std::vector<unsigned>& styles, unsigned triangles,
                           const std::vector<unsigned>& indices) -> PrcFace& {
    PrcFace& face = mesh.faces.Add<PrcFace>();
    face.styles = styles;
    face.startOfTriangles = static_cast<unsigned>(mesh.triangleIndices.size());
    face.triangleSizes = {triangles};
    mesh.triangleIndices.insert(mesh.triangleIndices.end(), indices.begin(), indices.end());
    return face;
  };
  const std::vector<unsigned> plain = {0, 0, 0, 3, 0, 6};
  // Four indices for each corner: the normal, two texture coordinates and the point. The first
  // coordinate is 0 everywhere and the second one 2, 4 and 6, which are the pairs 1, 2 and 3. A
  // reader that took the first set would give 0 for all three corners instead of the expected {1,
  // 2, 3}.
  const std::vector<unsigned> textured = {0, 0, 2, 0, 0, 0, 4, 3, 0, 0, 6, 6};
  // An opacity of 51 out of 255 is the 0.2 that is expected for each corner of this triangle.
  addFace({file.AddStyle({1, 0, 0}, 51)}, 1, plain);
  // Two styles for two triangles, one each. The second triangle runs through its points the other
  // way around, which must not matter for its colour.
  addFace({addStyle(green), addStyle(blue)}, 2, {0, 0, 0, 3, 0, 6, 0, 0, 0, 6, 0, 3});
  addFace({}, 1, plain);
  for (const bool showsVertexColors : {true, false}) {
    PrcFace& face = addFace({addTexture(showsVertexColors ? white : black, showsVertexColors)}, 1,
                            textured);
    face.usedEntities = 0x0200;
    face.textureCoordinates = 2;
    // The first and the last corner have the same colour and can share one entry in the mesh. The
    // face whose texture covers them has these colours as well, and there they must not show.
    face.colors = {{255, 0, 0, 255}, {0, 0, 255, 51}, {255, 0, 0, 255}};
  }
  PrcPart& part = model.AddPart();
  part.AddMesh(mesh).graphics.style = addStyle(yellow);
  const PrcOccurrence& upright = model.AddOccurrence("", part);
  PrcOccurrence& mirrored = model.AddOccurrence("", part);
  mirrored.placement = PrcPlacement::Matrix({-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1});
  model.AddOccurrence("", {}, {upright, mirrored});

  ImportedScene scene(model.Write());
  ASSERT_EQ(2u, scene.Meshes().size());
  const struct {
    const char* what;
    Color material;
    std::array<int, 3> textures;
    std::array<Color, 3> colors;
    std::array<float, 3> alphas;
  } expected[] = {
      {"a style of its own", red, {0, 0, 0}, {red, red, red}, {0.2f, 0.2f, 0.2f}},
      {"the first of two styles", green, {0, 0, 0}, {green, green, green}, {1, 1, 1}},
      {"the second", blue, {0, 0, 0}, {blue, blue, blue}, {1, 1, 1}},
      {"no style: that of the item", yellow, {0, 0, 0}, {yellow, yellow, yellow}, {1, 1, 1}},
      {"a texture beneath vertex colours", white, {1, 2, 3}, {red, blue, red}, {1, 0.2f, 1}},
      {"a texture over them", black, {1, 2, 3}, {white, white, white}, {1, 1, 1}},
  };
  for (const bool isMirrored : {false, true}) {
    const Mesh& shown = *scene.Meshes()[isMirrored ? 1 : 0];
    ASSERT_EQ(6, shown.faceCount);
    for (int i = 0; i < 6; ++i) {
      SCOPED_TRACE(std::string(expected[i].what) + (isMirrored ? ", mirrored" : ""));
      EXPECT_EQ(expected[i].material, Diffuse(shown.faceMaterials[i]));
      for (int k = 0; k < 3; ++k) {
        // The first corner stays and the other two change places: 0, 1, 2 becomes 0, 2, 1.
        // Textures and colours have to move together with their corners.
        const int corner = isMirrored ? (3 - k) % 3 : k;  // what is mirrored turns the other way
        EXPECT_EQ(expected[i].textures[k], shown.faceTextures[i].points[corner]);
        // Colours are reached through a number for each corner. The same number leads to the
        // alpha, so a colour with two opacities needs two entries.
        const int number = shown.faceColors[i].points[corner];
        const plain::POINT3D& color = shown.colors[number];
        EXPECT_EQ(expected[i].colors[k], (Color{color.x, color.y, color.z}));
        EXPECT_FLOAT_EQ(expected[i].alphas[k], shown.alphas[number]);
      }
    }
    // The vertices give opaque red and blue at 0.2. The materials give red at 0.2, green, blue and
    // yellow, and white for the texture that covers the vertex colours. Red and blue are there
    // twice because their opacities differ.
    EXPECT_EQ(2 + 5, shown.colorCount);  // of the vertices, and of materials without any
  }
}

// An assembly may paint one face of a part that lies in another file structure.
TEST(SceneMeshes, SingleFacesMayLookOtherwiseBelowAnOccurrence) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  PrcBrepItem& item = part.items.Add<PrcBrepItem>();
  // The references below find the body by these two numbers, so they have to be the same in
  // `OnBody`.
  item.place = PrcBodyPlace{1, 2};
  item.tessellation = std::make_shared<PrcTriangles>(Cube());
  const PrcOccurrence& body = model.AddOccurrence("", part);

  PrcFileStructure& assembly = model.AddFile();
  const auto paint = [&](PrcOccurrence& occurrence, std::initializer_list<unsigned> faces) {
    for (const unsigned face : faces) {
      auto& reference = occurrence.entityReferences.Add<PrcEntityReference>();
      reference.graphics.style = assembly.AddStyle({1, 0, 0});
      reference.target = PrcReference::OnBody(1, 2, /*face*/ 149, {face});
      // Without the identifier of the part's file structure, the numbers would be looked for in
      // the assembly's own one, which has no such body.
      reference.target->file = model.File().uuid;
    }
  };
  const auto addBody = [&](std::initializer_list<unsigned> paintedFaces) -> PrcOccurrence& {
    PrcOccurrence& occurrence = assembly.AddOccurrence();
    occurrence.prototype = body;
    paint(occurrence, paintedFaces);
    return occurrence;
  };
  // Two levels paint the same body: the inner occurrence face 2 and the outer one face 1. Both
  // must show, which is the last set in `painted`.
  PrcOccurrence& around = assembly.AddOccurrence("", {}, {addBody({2})});
  paint(around, {1});
  // The second and the fourth are painted alike, for the check that they share a mesh. Face 7 does
  // not exist, as the cube has only three. It must be passed over without harm to face 0, which is
  // painted along with it.
  const std::vector<PrcLink> bodies = {addBody({}), addBody({1}), addBody({2}), addBody({1}),
                                       addBody({0, 7}), around};
  model.roots = std::vector<PrcModel::Root>{{assembly.AddOccurrence("", {}, bodies)}};
  ImportedScene scene(model.Write());

  const std::vector<Mesh*> meshes = scene.Meshes();
  ASSERT_EQ(6u, meshes.size());
  // createMesh keeps the meshes of an item by the materials of its faces and not by the node or
  // reference that asked for them, so equal paint leads to one mesh.
  EXPECT_EQ(meshes[1], meshes[3]);
  const std::set<int> painted[] = {{}, {1}, {2}, {1}, {0}, {1, 2}};
  for (int i = 0; i < 6; ++i) {
    for (int triangle = 0; triangle < 12; ++triangle) {
      const bool isRed = Diffuse(meshes[i]->faceMaterials[triangle])[0] == 1;
      // Each of the cube's three faces has four triangles, so triangle 5 belongs to face 1. This
      // holds only while the mesh keeps the triangles in the order of the file.
      EXPECT_EQ(painted[i].count(triangle / 4) > 0, isRed) << i << ", " << triangle;
    }
  }
}

TEST(SceneMeshes, AnItemIsOneMeshWhereverItLooksTheSame) {
  PrcModel model;
  const unsigned red = model.AddStyle({1, 0, 0});
  PrcPart& part = model.AddPart();
  part.AddMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
  std::vector<PrcLink> sons;
  for (int i = 0; i < 1000; ++i) {
    PrcOccurrence& occurrence = model.AddOccurrence("", part);
    // Ten of the thousand are red: 50, 150 and so on up to 950. They lie between the others, so
    // the mesh has to be found again after another look was used.
    if (i % 100 == 50) occurrence.graphics.style = red;
    sons.push_back(occurrence);
  }
  model.AddOccurrence("", {}, sons);
  ImportedScene scene(model.Write());

  const std::vector<Mesh*> meshes = scene.Meshes();
  ASSERT_EQ(1000u, meshes.size());
  // One mesh for the part's own look and one for the red one.
  EXPECT_EQ(2u, std::set<Mesh*>(meshes.begin(), meshes.end()).size());
  for (int i = 0; i < 1000; ++i) {
    const std::array<float, 3> color = Diffuse(meshes[i]->faceMaterials[0]);
    EXPECT_EQ(i % 100 == 50, (color == std::array<float, 3>{1, 0, 0}));
  }
  // The figure counts neither nodes nor meshes: an item that is shown a thousand times in two
  // looks is still one. FindingsOf does its checks only the first time it meets an item.
  EXPECT_EQ(1u, scene.Scene().parameters.Word(kParamTessellations));
}

namespace {

unsigned AddDashedStyle(PrcModel& model, const std::vector<double>& lengths) {
  PrcLinePattern pattern;
  pattern.lengths = lengths;
  model.File().linePatterns.Add(pattern);
  PrcStyle dashed;
  dashed.width = 0.5;
  // The number of the pattern within the file, counted from 1. It is right only if the file had no
  // pattern before, so call this once for a model.
  dashed.pattern = 1;
  dashed.look = model.File().AddColor(0, 1, 0);
  return model.File().AddStyle(dashed);
}

// A file with one wire, through points along the x axis, and the part's occurrences in styles.
std::vector<unsigned char> WireFile(const std::vector<double>& points,
                                    const std::vector<double>& lengths) {
  PrcModel model;
  const unsigned style = AddDashedStyle(model, lengths);
  const unsigned solid = model.AddStyle({0, 0, 1});
  const auto wires = std::make_shared<PrcWires>();
  for (const double x : points) wires->coordinates.insert(wires->coordinates.end(), {x, 0, 0});
  PrcPart& part = model.AddPart();
  part.items.Add<PrcPolyWire>().tessellation = wires;
  std::vector<PrcLink> sons;
  // Each look comes twice and they alternate, so the meshes 0 and 2 have to be the same one, and 1
  // and 3 another.
  for (const unsigned look : {solid, style, solid, style}) {
    PrcOccurrence& occurrence = model.AddOccurrence("", part);
    occurrence.graphics.style = look;
    sons.push_back(occurrence);
  }
  model.AddOccurrence("", {}, sons);
  return model.Write();
}

}  // namespace

TEST(SceneMeshes, WiresAreDashedWhereTheirStyleSaysSo) {
  std::vector<double> manyPoints;
  for (int i = 0; i <= 101; ++i) manyPoints.push_back(100 * i);
  // The lengths are a dash and a gap in turn, and together a period. For 100 with {2, 1}, 33
  // periods take 99 and the rest of 1 begins another dash: 34 lines, which draw 33 x 2 + 1 = 67. A
  // line of 10 with {3, 2} would have 2 periods but gets 30 smaller ones, still drawing 3/5 of it.
  // One of 1010 would have 202 and gets 200 larger ones, which draw 606.
  const struct {
    const char* what;
    std::vector<double> points;
    std::vector<double> lengths;
    int lines;
    double drawn;  // together
  } cases[] = {
      {"33 periods and a rest", {0, 100}, {2, 1}, 34, 67},
      {"a short line has 30 periods", {0, 10}, {3, 2}, 30, 6},
      {"200 periods are as many as a line has", {0, 1000}, {3, 2}, 200, 600},
      {"a long line has no more", {0, 1010}, {3, 2}, 200, 606},
      {"each line has its own periods", {0, 10, 110}, {2, 1}, 30 + 34, 20 / 3.0 + 67},
      {"lengths of an odd number change places", {0, 120}, {2, 1, 1}, 45, 60},
      {"no first length", {0, 100}, {0, 1}, 1, 100},
      {"a line too short for the pattern", {0, 1000, 1100}, {6, 2, 0, 2}, 201, 700},
      {"a line without length", {0, 5, 5, 9}, {2, 1}, 3, 9},
      {"too many lines", manyPoints, {2, 1}, 101, 10100},
      {"a single length", {0, 100}, {2}, 1, 100},
      {"a negative length", {0, 100}, {2, -1}, 1, 100},
      {"an endless length", {0, 100}, {2, 1e300}, 1, 100},
      {"too many lengths", {0, 100}, std::vector<double>(100000, 1), 1, 100},
      {"a single point", {7}, {2, 1}, 0, 0},
      {"no point", {}, {2, 1}, 0, 0},
  };
  // With {2, 1, 1}, dashes and gaps trade places in every second period. A line of 120 has 30
  // periods of 4, with two dashes and one in turn: 45 dashes, which draw 60. With {6, 2, 0, 2} the
  // line of 1000 has 100 periods of two dashes each, one of them without length, and the line of
  // 100 is drawn whole: 200 + 1 lines. Where the expected length is that of the whole wire, it
  // stays solid.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ImportedScene scene(WireFile(c.points, c.lengths));
    const std::vector<Mesh*> meshes = scene.Meshes();
    ASSERT_EQ(4u, meshes.size());
    EXPECT_EQ(meshes[0], meshes[2]);
    EXPECT_EQ(meshes[1], meshes[3]);
    // The solid wire has one line fewer than points. The maximum is taken as an int, so that no
    // points give 0 lines and not a huge unsigned number.
    EXPECT_EQ(std::max<int>(c.points.size(), 1) - 1, meshes[0]->lineCount);
    const Mesh& dashed = *meshes[1];
    ASSERT_EQ(c.lines, dashed.lineCount);
    double drawn = 0;
    for (int i = 0; i < dashed.lineCount; ++i) {
      const int* ends = dashed.lines[i].points;
      // The difference keeps its sign, so a dash that runs against its wire would reduce the sum
      // and fail the check.
      drawn += dashed.vertices[ends[1]].x - dashed.vertices[ends[0]].x;
      EXPECT_EQ(POINT3D(0, 1, 0), dashed.lineColors[i]);
      // Checked within the loop because only then is it known that the wire has a line whose
      // colour can be read.
      EXPECT_EQ(POINT3D(0, 0, 1), meshes[0]->lineColors[0]);
    }
    EXPECT_NEAR(c.drawn, drawn, 1e-3);
    EXPECT_EQ(0.5f, *dashed.parameters.Find<float>(kParamLineWidth));
  }
}

TEST(SceneMeshes, ExactChainsAreDashedAndStoredListsOfWiresAreNot) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  // Three pieces of 100, 120 and 10, each of which takes up 1 of the chain's own parameter. The
  // edge below uses it from 0 to 2, so the last piece must not be drawn.
  const PrcExact::Ptr chain = PrcExact::Composite({{PrcExact::Line({0, 100}), true},
                                                   {PrcExact::Line({100, 220}), true},
                                                   {PrcExact::Line({220, 230}), true}},
                                                  /*isClosed=*/false, {0, 3});
  PrcExact::Context context;  // whose wire ends where the chain's last piece begins
  context.bodies = {PrcExact::SingleWire(PrcExact::WireEdge(chain, std::array<double, 2>{0, 2}))};
  PrcExact::Store(model.File(), {context});
  part.items.Add<PrcCurveItem>().place = PrcBodyPlace();
  const auto wires = std::make_shared<PrcWires>();
  wires->coordinates = {0, 0, 0, 100, 0, 0};
  // The number of points of the wire, then where each begins among the coordinates: at 0 and at 3.
  // Having such a list is what tells this item from the stored wires of WireFile, which have none
  // and are dashed.
  wires->indices = {2, 0, 3};
  part.items.Add<PrcCurveItem>().tessellation = wires;
  model.AddOccurrence("", part).graphics.style = AddDashedStyle(model, {2, 1});
  ImportedScene scene(model.Write());

  ASSERT_EQ(2u, scene.Meshes().size());
  // The pieces are dashed each on their own: 100 has 34 dashes and 120 has 40. Had the piece of 10
  // been drawn too, there would be at least 30 more.
  EXPECT_EQ(34 + 40, scene.Meshes()[0]->lineCount);
  EXPECT_EQ(1, scene.Meshes()[1]->lineCount);
}

TEST(SceneMeshes, SegmentsOfWiresHaveTheirOwnColorsOrThatOfTheStyle) {
  PrcModel model;
  const auto wires = std::make_shared<PrcWires>();
  wires->coordinates = {0, 0, 0, 1, 0, 0, 2, 0, 0, 3, 0, 0};
  // Three wires: points 1 and 0, then none, then points 1, 2 and 3. This makes 1 + 0 + 2 = 3
  // lines, and the first of them runs backwards. The two colours are used up by the two points of
  // the first wire, so the lines of the last one take the green of the style.
  wires->indices = {2, 3, 0, 0, 3, 3, 6, 9};  // colours end at the empty wire
  wires->colors = {{255, 0, 51}, {255, 0, 51}};
  PrcPart& part = model.AddPart();
  PrcPolyWire& item = part.items.Add<PrcPolyWire>();
  item.tessellation = wires;
  item.graphics.style = model.AddStyle({0, 1, 0});
  const auto joined = std::make_shared<PrcWires>(*wires);
  // Without a list, all four points make one wire of three lines, and there is a colour for each
  // point. A line has the colour of the point where it begins: blue, red, green. The black of the
  // last point is not seen.
  joined->indices = {};
  joined->colors = {{0, 0, 255, 9}, {255, 0, 0, 9}, {0, 255, 0, 9}, {0, 0, 0, 9}};
  part.items.Add<PrcPolyWire>().tessellation = joined;
  model.AddOccurrence("", part);
  ImportedScene scene(model.Write());

  const plain::POINT3D* const colors = scene.Meshes().at(1)->lineColors;
  ASSERT_TRUE(colors);
  EXPECT_TRUE(POINT3D(0, 0, 1) == colors[0] && POINT3D(1, 0, 0) == colors[1] &&
              POINT3D(0, 1, 0) == colors[2]);
  const Mesh& mesh = *scene.Meshes().at(0);
  const struct {
    int start, end;
    POINT3D color;
  } expected[] = {{1, 0, {1, 0, 0.2f}}, {1, 2, {0, 1, 0}}, {2, 3, {0, 1, 0}}};
  ASSERT_EQ(3, mesh.lineCount);
  for (int i = 0; i < 3; ++i) {
    SCOPED_TRACE(i);
    EXPECT_EQ(expected[i].start, mesh.lines[i].points[0]);
    EXPECT_EQ(expected[i].end, mesh.lines[i].points[1]);
    EXPECT_EQ(expected[i].color, mesh.lineColors[i]);
  }
}

namespace {

// Each corner gets a point and a normal of its own.  These may differ from others by rounding.
void SeparateCorners(PrcTriangles& mesh, double rounding) {
  for (std::size_t i = 0; i < mesh.triangleIndices.size(); ++i) {
    // Works only for corners that are pairs of normal and point: even places hold normals, odd
    // ones points. Indices for textures between them would be taken for the wrong kind.
    std::vector<double>& values = i % 2 == 0 ? mesh.normals : mesh.coordinates;
    unsigned& index = mesh.triangleIndices[i];
    const unsigned added = values.size();
    // The factor differs from corner to corner, by at most 6 times `rounding`, so equal points end
    // up slightly apart. With 0 they are exact copies that only have other numbers. The old values
    // stay in the list, unused by the triangles.
    for (int k = 0; k < 3; ++k) values.push_back(values[index + k] * (1 + i % 7 * rounding));
    index = added;
  }
}

// The host is to make them.  Faces begin where they would with normals.
void DropNormals(PrcTriangles& mesh) {
  std::vector<unsigned> points;
  // Starts at 1 and goes in steps of two, which keeps the point of each pair and leaves out the
  // normal. Call it after SeparateCorners, which needs both.
  for (std::size_t i = 1; i < mesh.triangleIndices.size(); i += 2) {
    points.push_back(mesh.triangleIndices[i]);
  }
  mesh.triangleIndices = points;
  mesh.normals = {};
  mesh.recalculateNormals = true;
}

// But for those without length.
int CountLines(const Mesh& mesh) {
  // An edge that is not to be seen may be present as a line whose ends are at the same position.
  // The positions are compared, as the two ends may have different numbers there.
  return std::count_if(mesh.lines, mesh.lines + mesh.lineCount, [&](const e3_LINE& line) {
    return POINT3D(mesh.vertices[line.points[0]]) != mesh.vertices[line.points[1]];
  });
}

// A cylinder or a cone with 16 sides, in single precision.  Its round face ends beside the points
// with which it begins, and which the flat ones use, too.
PrcTriangles RoundBody(bool isCone) {
  PrcShape shape;
  std::vector<PrcPoint> out;
  // One step more than there are sides. The last pair of points lies at the full angle, where
  // rounding keeps it from being exactly the first pair.
  for (int i = 0; i <= 16; ++i) {
    const float angle = i * 0.3926991f, x = std::cos(angle), y = std::sin(angle);
    shape.AddPoint(5 * x, 5 * y, 0);
    shape.AddPoint(isCone ? 0 : 5 * x, isCone ? 0 : 5 * y, 5);
    // Radius and height of the cone are both 5, so its side rises at 45 degrees and the normal
    // leans up as much as outward. It is not brought to length 1.
    out.push_back({x, y, isCone ? 1.0 : 0.0});
  }
  const PrcPoint down = {0, 0, -1}, up = {0, 0, 1};
  for (unsigned i = 0; i < 16; ++i) {
    // Each step adds two points, the lower one even and the upper one odd. So `b` is the lower
    // point of the next step and `a + 1` the one above `a`. For the cone all the odd ones are its
    // tip.
    const unsigned a = 2 * i, b = a + 2;
    shape.AddTriangle(0, {a, b, a + 1}, {out[i], out[i + 1], out[i]});
    if (!isCone) shape.AddTriangle(0, {b, b + 1, a + 1}, {out[i + 1], out[i + 1], out[i]});
    // The flat faces are fans around the first point. For 0 and 15 a second corner would be that
    // point or the one beside it, and the triangle would have no area. The other 14 fill the 16
    // corners.
    if (i == 0 || i == 15) continue;
    shape.AddTriangle(1, {0, b, a}, {down, down, down});
    if (!isCone) shape.AddTriangle(2, {1, a + 1, b + 1}, {up, up, up});
  }
  return shape.Plain();
}

}  // namespace

TEST(SceneMeshes, RoundFacesHaveNoLinesWithinTheirOutline) {
  for (const bool isCone : {false, true}) {
    PrcModel model;
    PrcPart& part = model.AddPart();
    part.AddMesh(RoundBody(isCone));
    for (const bool hasNormals : {true, false}) {
      PrcTriangles mesh = RoundBody(isCone);
      SeparateCorners(mesh, /*rounding=*/5e-8);
      if (!hasNormals) DropNormals(mesh);
      part.AddMesh(mesh);
    }
    model.AddOccurrence("", part);
    ImportedScene scene(model.Write());
    ASSERT_EQ(3u, scene.Meshes().size());
    for (const Mesh* shown : scene.Meshes()) {
      // Each circle has 16 edges and is drawn twice, by the round face and by the flat one. The
      // cylinder has two circles and the cone one. A line along the seam, where the round face
      // ends beside its beginning, or one between two of its sides would make the number larger.
      EXPECT_EQ(isCone ? 2 * 16 : 4 * 16, CountLines(*shown));
    }
  }
}

// Where floats have steps of 0.03, its width is not much more.
TEST(SceneMeshes, ANarrowBodyFarFromTheOriginKeepsItsOutline) {
  PrcShape box = PrcBox(0.25, 1, 5);
  // Floats of this size are 1/32 apart, so the width of 0.25 is only 8 steps. If points were
  // joined within a distance that grows with the coordinates, the two sides could become one.
  for (PrcPoint& point : box.points) point[0] += 500000;
  PrcModel model;
  PrcPart& part = model.AddPart();
  PrcTriangles apart = box.Plain();
  part.AddMesh(box.Plain());
  SeparateCorners(apart, /*rounding=*/0);
  part.AddMesh(apart);
  model.AddOccurrence("", part);
  ImportedScene scene(model.Write());
  ASSERT_EQ(2u, scene.Meshes().size());
  // The 12 edges of the box, each drawn by both of the sides that meet there.
  for (const Mesh* mesh : scene.Meshes()) EXPECT_EQ(24, CountLines(*mesh));
}

TEST(SceneMeshes, FacesAreOutlinedWhereTheyMeetOrHaveWires) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  part.AddMesh(Cube());
  part.AddMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
  PrcTriangles triangle = PrcTriangleList({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
  triangle.wireIndices = {0, 3, 6, 6, 0};
  static_cast<PrcFace&>(*triangle.faces.All()[0]).wireSizes = {3, 0x4002};  // one is not drawn
  part.AddMesh(triangle);
  PrcShape box = PrcBox(1, 1, 1);
  // The triangles 0 to 9 are one face and the last two another. Most edges of this box therefore
  // lie within a face, and only their sharpness tells that they belong to the outline.
  for (unsigned i = 0; i < 12; ++i) box.faces[i] = i / 10;  // five sides with sharp edges, and one
  PrcTriangles apart = box.Plain();
  SeparateCorners(apart, /*rounding=*/0);
  part.AddMesh(apart);
  model.AddOccurrence("", part);
  ImportedScene scene(model.Write());
  ASSERT_EQ(4u, scene.Meshes().size());

  // Each side of the cube has its four edges, and no diagonal.
  for (const int number : {0, 3}) {
    const Mesh& cube = *scene.Meshes()[number];
    std::multiset<float> lengths;
    for (int i = 0; i < cube.lineCount; ++i) {
      const POINT3D start = cube.vertices[cube.lines[i].points[0]];
      lengths.insert((POINT3D(cube.vertices[cube.lines[i].points[1]]) - start).Length());
    }
    EXPECT_EQ(24u, lengths.count(1));
    // The six diagonals are not left out. Each is there as a line without length, so 24 and 6 make
    // 30.
    EXPECT_EQ(6u, lengths.count(0));
    EXPECT_EQ(30u, lengths.size());
    EXPECT_EQ(1, cube.outline);
  }
  // A single face that meets no other and has no wires gets no lines at all, not even along its
  // border.
  EXPECT_EQ(0, scene.Meshes()[1]->lineCount);
  EXPECT_EQ(3, scene.Meshes()[2]->lineCount);
}

TEST(SceneMeshes, PointsThatNothingUsesDontCountInTheBox) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  // The first point is used by no triangle. Counted in, it would pull the minimum of the box down
  // to the origin.
  part.AddMesh({{0, 0, 0}, {5, 5, 5}, {6, 5, 5}, {5, 6, 5}}, {{1, 2, 3}});
  model.AddOccurrence("", part);
  ImportedScene scene(model.Write());
  EXPECT_EQ(POINT3D(5, 5, 5), scene.Meshes().at(0)->box.min);
}

TEST(SceneMeshes, PointsAndSmoothEdgesAndHiddenItems) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  PrcStyle look;
  look.width = 4;
  look.look = model.File().AddColor(1, 0, 0);
  PrcPointSet& points = part.items.Add<PrcPointSet>();
  points.points = {{1, 2, 3}, {4, 5, 6}};
  points.graphics.style = model.File().AddStyle(look);
  PrcTriangles smooth = PrcTriangleList({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
  smooth.recalculateNormals = true;
  smooth.creaseAngle = 30;
  smooth.normals = {};
  smooth.triangleIndices = {0, 3, 6};
  // The style of the points was stored before this, so the flag is only in the one of the
  // triangle. Setting it any earlier would hide both items.
  look.flags[0] = 0x01;  // neither side shows
  part.AddMesh(smooth).graphics.style = model.File().AddStyle(look);
  model.AddOccurrence("", part);
  ImportedScene scene(model.Write());
  ASSERT_EQ(2u, scene.Meshes().size());

  const Mesh& set = *scene.Meshes()[0];
  ASSERT_EQ(2, set.vertexCount);
  ASSERT_EQ(2, set.colorCount);
  EXPECT_EQ(POINT3D(4, 5, 6), set.vertices[1]);
  EXPECT_EQ(POINT3D(1, 0, 0), set.colors[1]);
  EXPECT_EQ(4.0f, *set.parameters.Find<float>(kParamLineWidth));

  Mesh& mesh = *scene.Meshes()[1];
  // 30 degrees in radians. The host makes the normals with this angle, so the mesh must come
  // without any, which the next check is about.
  EXPECT_EQ(0.5235988f, mesh.GetSmoothAngle());
  EXPECT_EQ(nullptr, mesh.normals);
  // The node is hidden but has its mesh all the same: createMesh only reports in its findings that
  // neither side shows.
  EXPECT_TRUE(scene.Scene().nodes.items[2]->style & kStyleHidden);
}

// Planes and lines without end are stored as very large ones.
TEST(SceneMeshes, InfiniteItemsFitTheScene) {
  const auto addPlane = [](PrcPart& part, double side) {
    const double h = side / 2;
    part.items.Add<PrcPlaneItem>().tessellation = std::make_shared<PrcTriangles>(
        PrcTriangleList({{-h, -h, 9}, {h, -h, 9}, {h, h, 9}, {-h, h, 9}}, {{0, 1, 2}, {0, 2, 3}}));
  };
  PrcModel model;
  PrcPart& solid = model.AddPart();
  solid.AddMesh({{0, 0, 0}, {80, 80, 40}, {80, 0, 0}}, {{0, 1, 2}});  // 120 from corner to corner
  PrcPart& part = model.AddPart();
  addPlane(part, 24690);
  const auto line = std::make_shared<PrcWires>();
  // The direction is (1, 3) / sqrt(10), so the half length is x * sqrt(10) = 12345. As it is not
  // along an axis, the rounding of both coordinates goes into the length, and IsInfiniteItem has
  // to allow for it.
  const double x = 12345 / std::sqrt(10), y = 3 * x;  // as floats they are a little too short
  line->coordinates = {-x, -y, 0, x, y, 0};
  part.items.Add<PrcDirection>().tessellation = line;
  // The solid comes first and is mesh 0. Each occurrence after it adds a plane and a line, hence
  // the numbers 2 * i + 1 and 2 * i + 2 below and nine meshes in all.
  std::vector<PrcLink> places = {model.AddOccurrence("", solid)};
  const double scales[] = {1, 25.4, 0.1, 25.4};
  for (const double s : scales) {
    PrcOccurrence& occurrence = model.AddOccurrence("", part);
    occurrence.placement = PrcPlacement::Matrix({s, 0, 0, 0, 0, s, 0, 0, 0, 0, s, 0, 0, 0, 0, 1});
    places.push_back(occurrence);
  }
  model.AddOccurrence("", {}, places);
  ImportedScene scene(model.Write());
  const std::vector<Mesh*> meshes = scene.Meshes();
  ASSERT_EQ(9u, meshes.size());
  for (int i = 0; i < 4; ++i) {
    SCOPED_TRACE(scales[i]);
    const Mesh &plane = *meshes[2 * i + 1], &direction = *meshes[2 * i + 2];
    // The mesh is in the units of its part and the scale is applied by the node, so it has to be
    // cut smaller where the scale is larger. In the scene the side is 20 each time; with 25.4 it
    // is 20 / 25.4 in the mesh.
    EXPECT_NEAR(20 * 20, Area(plane) * scales[i] * scales[i], 0.01);
    // In the scene the line reaches 2.1 x 120 = 252 to either side. Dividing by the scale gives
    // its length within the mesh. The factors with sqrt(10) below recover the length from a single
    // coordinate of each end.
    const double length = 2.1 * 120 / scales[i];
    EXPECT_NEAR(-length, direction.vertices[0].y * std::sqrt(10) / 3, 0.001);
    EXPECT_NEAR(length, direction.vertices[1].x * std::sqrt(10), 0.001);
  }
  // Cutting depends on the scale, so nodes of different scales need meshes of their own, while the
  // two with 25.4 can share one.
  EXPECT_EQ(meshes[3], meshes[7]);  // of the same size

  PrcModel other;
  PrcPart& large = other.AddPart();
  // The side is 0.02 longer than one without end, and IsInfiniteItem allows for 0.01 in points
  // that are not compressed. So this is an ordinary large plane that has to keep its size.
  addPlane(large, 24690.02);
  other.AddOccurrence("", large);
  // The scene is a temporary, but it lives until the whole check is done, so the mesh can still be
  // read.
  EXPECT_FLOAT_EQ(12345.01f, ImportedScene(other.Write()).Meshes()[0]->vertices[2].x);
}

TEST(SceneMeshes, ExactAxesWithoutEndFitTheScene) {
  const struct {
    double start, end, length;
  } cases[] = {{-12345, 12345, 4.2 * 120},
               {-12345, 12345.00000001, 4.2 * 120},
               {-12344.99999999, 12345, 4.2 * 120},
               {-12000, 12000, 24000}};  // long, but with ends
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.start << " to " << c.end);
    PrcModel model;
    PrcPart& part = model.AddPart();
    part.AddMesh({{0, 0, 0}, {80, 80, 40}, {80, 0, 0}}, {{0, 1, 2}});  // 120 from corner to corner
    PrcExact::Context context;
    // The item has no stored points, so whether it is endless comes from its record and not from
    // the lengths that IsInfiniteItem measures. Ends that differ by 1e-8 from the limit still
    // count, while 12000 is a true end and the axis keeps its 24000.
    context.bodies = {PrcExact::SingleWire(PrcExact::WireEdge(PrcExact::Line({c.start, c.end})))};
    PrcExact::Store(model.File(), {context});
    part.items.Add<PrcDirection>().place = PrcBodyPlace();
    model.AddOccurrence("", part);
    ImportedScene scene(model.Write());
    ASSERT_EQ(2u, scene.Meshes().size());
    const Mesh& axis = *scene.Meshes()[1];
    EXPECT_NEAR(c.length, (POINT3D(axis.vertices[1]) - axis.vertices[0]).Length(), 0.01);
  }
}

TEST(SceneMeshes, CornersOfInfinitePlanesComeInAnyOrder) {
  const double h = 12345;
  const std::vector<PrcPoint> corners = {{-h, -h, 9}, {h, -h, 9}, {h, h, 9}, {-h, h, 9}};
  const PrcPoint up = {0, 0, 1};
  PrcModel model;
  PrcPart& part = model.AddPart();
  part.AddMesh({{0, 0, 0}, {80, 80, 40}, {80, 0, 0}}, {{0, 1, 2}});  // 120 from corner to corner
  for (const bool otherDiagonal : {false, true}) {
    PrcShape shape;
    shape.points = corners;
    // The square is divided along either diagonal. The compressed form lists the corners as it
    // meets them in the triangles, so the two shapes can give them in different orders.
    shape.AddTriangle(0, {0, 1, otherDiagonal ? 3u : 2u}, {up, up, up});
    shape.AddTriangle(0, {otherDiagonal ? 1u : 0u, 2, 3}, {up, up, up});
    PrcCompression compression;
    compression.quantum = 0.1;
    part.items.Add<PrcPlaneItem>().tessellation =
        std::make_shared<PrcCompressedTriangles>(compression.Compress(shape));
  }
  // The last two corners have changed places. The second and third points now lie across a
  // diagonal, so taking neighbours in the list for sides would fail. IsInfiniteItem sorts all six
  // distances and looks at the four shortest.
  part.items.Add<PrcPlaneItem>().tessellation = std::make_shared<PrcTriangles>(PrcTriangleList(
      {corners[0], corners[1], corners[3], corners[2]}, {{0, 1, 2}, {2, 1, 3}}));
  model.AddOccurrence("", part);
  ImportedScene scene(model.Write());
  ASSERT_EQ(4u, scene.Meshes().size());
  for (int i = 1; i < 4; ++i) {
    SCOPED_TRACE(i);
    EXPECT_NEAR(20 * 20, Area(*scene.Meshes()[i]), 0.01);
    // The planes enclose nothing, so this is the pyramid from the origin up to them: 400 x 9 / 3 =
    // 1200. Each triangle adds half of it, and one that looked down would take its half away and
    // leave about 0.
    EXPECT_NEAR(20 * 20 * 9 / 3, Volume(*scene.Meshes()[i]), 10);  // both triangles point up
  }
}

// The figures are those of samples/README.md, in centimetres.
TEST(SceneMeshes, SamplesHaveTheirTrianglesAndColors) {
  const struct {
    const char* name;
    unsigned meshes;
    int triangles;
    double area;
    double volume;
    int vertexColors;
    std::array<float, 3> lastColor;  // of the last mesh
    unsigned lastOpacity;
  } files[] = {{"pyramid", 1, 6, 44.8444, 16, 0, {1, 0, 0}, 255},
               {"pyramid-coloured", 1, 6, 44.8444, 16, 5, {1, 1, 1}, 255},
               {"named-groups", 2, 12, 89.6888, 32, 0, {0, 0, 1}, 102},
               {"groups-nested", 13, 156, 282, 87, 0, {1, 0, 0}, 255},
               {"ball-smooth", 1, 192, 48.1812, 30.7821, 0, {0, 1, 0}, 255},
               {"roof-transparent", 3, 18, 125.8234, 72, 6, {1, 0, 1}, 255}};
  // So many units of the scene are one centimetre. Areas are divided by its square and volumes by
  // its cube.
  const double cm = 28.3465;
  for (const auto& file : files) {
    SCOPED_TRACE(file.name);
    const ImportedScene scene(Sample(file.name));
    ASSERT_EQ(file.meshes, scene.Meshes().size());
    // The figures are sums over all meshes of the sample. Two equal pyramids in "named-groups"
    // have twice the 6 triangles, the area and the volume of one.
    int triangles = 0, colors = 0;
    double area = 0, volume = 0;
    for (const Mesh* mesh : scene.Meshes()) {
      triangles += mesh->faceCount;
      colors += mesh->colorCount;
      area += Area(*mesh) / (cm * cm);
      volume += Volume(*mesh) / (cm * cm * cm);
      EXPECT_TRUE(mesh->parameters.Word(kParamDoubleSided));
    }
    EXPECT_EQ(file.triangles, triangles);
    EXPECT_EQ(file.vertexColors, colors);
    EXPECT_NEAR(file.area, area, 0.001);
    EXPECT_NEAR(file.volume, volume, 0.001);
    auto* material = static_cast<headless::Material*>(scene.Meshes().back()->faceMaterials[0]);
    EXPECT_EQ(file.lastColor, Diffuse(material));
    // A material gets an alpha only if its style defines a transparency; without one it counts as
    // opaque. 102 of 255 is 0.4.
    const float* alpha = material->parameters.Find<float>(kParamAlpha);
    EXPECT_FLOAT_EQ(file.lastOpacity / 255.0f, alpha ? *alpha : 1);
  }
}

// Surfaces in compact bodies; the letters of the label are such too.
TEST(SceneMeshes, SamplesShowTheirCompactSurfaces) {
  const struct {
    const char* name;
    unsigned meshes;
    double area;
  } files[] = {
      {"torus-compressed", 96, 78.96}, {"tube-compressed", 17, 27.37}, {"label", 30, 6.03}};
  const double cm = 28.3465;
  for (const auto& file : files) {
    SCOPED_TRACE(file.name);
    const ImportedScene scene(Sample(file.name));
    EXPECT_EQ(file.meshes, scene.Meshes().size());
    double area = 0;
    for (const Mesh* mesh : scene.Meshes()) area += Area(*mesh) / (cm * cm);
    // Within one percent. How closely triangles follow a curved surface depends on how finely it
    // is divided, so the area can't be exact.
    EXPECT_NEAR(file.area, area, 0.01 * file.area);
  }
}

TEST(SceneMeshes, TolerancesOfCompactBodiesFollowTheUnit) {
  using namespace PrcCompact;
  const PrcPoint corners[] = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}};
  const std::vector<Edge> border = {{corners[0], corners[1]}, {corners[1], corners[2]},
                                    {corners[2], corners[3]}, {corners[3], corners[0]}};
  const struct {
    const char* what;
    double unit;
    unsigned version;
    bool isFirstDrawn;  // by triangles in the file, as the second body is
    std::vector<float> tolerances;
  } cases[] = {{"the bodies tell", 0.5, 8137, false, {0.0005f, 0.0005f}},
               {"nothing is told beside them", 0.5, 7044, false, {0.0005f, 0.0005f}},
               {"no unit", 0.0, 8137, false, {0.001f, 0.001f}},
               {"nobody needs the bodies", 0.5, 8137, true, {0.003f, 0.003f}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PrcModel model;
    PrcPart& part = model.AddPart("part");
    // Three bodies in one context: the first two are compact ones and the third is plain. The
    // numbers have to follow the order in which `context.bodies` is filled.
    for (unsigned body = 1; body <= 3; ++body) {
      part.items.Add<PrcBrepItem>().place = {1, body};
    }
    // The last two bodies always have triangles in the file. The first one has them only in the
    // last case; otherwise its mesh has to be computed from the geometry.
    for (int i = c.isFirstDrawn ? 0 : 1; i < 3; ++i) {
      static_cast<PrcBrepItem&>(*part.items.All()[i]).tessellation = std::make_shared<PrcTriangles>(
          PrcTriangleList({corners[0], corners[1], corners[2]}, {{0, 1, 2}}));
    }
    PrcExact::Context context;
    context.tolerance = 0.003;  // what the file tells beside the geometry, in millimetres
    // The bodies say 0.001 and the file beside them 0.003, so the result shows which was used.
    // 0.001 with the unit 0.5 gives 0.0005, and a unit of 0 leaves it at 0.001. The 0.003 is not
    // multiplied, although the unit is 0.5: createMesh leaves out the unit for an item with
    // triangles and a summary beside its geometry.
    for (int i = 0; i < 2; ++i) {
      context.bodies.push_back(Body({{kPlanePatch, {border}, PrcPoint{0, 0, 1}}}, 0.001));
    }
    context.bodies.push_back(ManyBodies::Box({}));  // a plain one beside them, which tells none
    PrcExact::Store(model.File(), {context});
    model.AddOccurrence("root", part).unit = c.unit;

    ImportedScene scene(model.Write(c.version));
    std::vector<float> tolerances;
    for (e3_NODE* node : scene.Scene().nodes) {
      const auto& parameters = static_cast<headless::Node*>(node)->parameters;
      // Nodes without a tolerance are passed over, so the expected lists of two also say that the
      // plain body has none.
      if (const float* tolerance = parameters.Find<float>(kParamTolerance)) {
        tolerances.push_back(*tolerance);
      }
    }
    EXPECT_EQ(c.tolerances, tolerances);
    EXPECT_EQ(c.tolerances[0], *scene.Scene().parameters.Find<float>(kParamTolerance));
    EXPECT_EQ(2u, scene.Scene().parameters.Word(kParamGeometriesCompressed));
  }
}

namespace {

void ExpectCornersWithin(const e3_FACE* faces, int faceCount, int corners) {
  // A mesh need not have normals, colours or textures. The array is null then and there is nothing
  // to check. A failed assertion only leaves this function, and the test goes on with the next
  // array.
  for (int i = 0; faces && i < faceCount; ++i) {
    for (const int corner : faces[i].points) ASSERT_TRUE(corner >= 0 && corner < corners);
  }
}

}  // namespace

TEST(SceneMeshes, DamagedFilesGiveSoundMeshes) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  PrcTriangles cube = Cube();
  // Texture coordinates, wires and vertex colours are added so that the file has as many kinds of
  // counts and indices as possible, and each of them is falsified in turn below.
  cube.textureCoordinates = {0, 0, 1, 1};
  cube.wireIndices = {0, 3, 9, 6, 0};
  static_cast<PrcFace&>(*cube.faces.All()[0]).wireSizes = {0x8005};
  static_cast<PrcFace&>(*cube.faces.All()[1]).colors = PrcVertexColors(8, {1, 2, 3});
  PrcBrepItem& body = part.items.Add<PrcBrepItem>();
  body.place = PrcBodyPlace();
  body.tessellation = std::make_shared<PrcTriangles>(cube);
  const auto wires = std::make_shared<PrcWires>();
  wires->coordinates = {0, 0, 0, 1, 0, 0, 1, 1, 0};
  wires->indices = {0x10000003, 0, 3, 6};
  wires->colors = PrcVertexColors(4, {1, 2, 3});
  part.items.Add<PrcPolyWire>().tessellation = wires;
  part.items.Add<PrcPointSet>().points = {{1, 2, 3}};
  auto& face = model.AddOccurrence("", part).entityReferences.Add<PrcEntityReference>();
  face.graphics.style = model.AddStyle({1, 0, 0});
  face.target = PrcReference::OnBody(1, 1, /*face*/ 149, {2});

  std::size_t found = 0;
  for (std::size_t i = 0; i < model.NumberCount(); ++i) {
    // 0 empties a list. The cube has 24 coordinates, so as an index 24 is the first that is out of
    // range. The last two are far outside, and 0xFFFFFFFF would be -1 if it were taken as an int.
    for (const unsigned value : {0u, 3u, 24u, 100000u, 0xFFFFFFFFu}) {
      model.Falsify(i, value);
      ImportedScene scene(model.Write());
      for (const Mesh* mesh : scene.Meshes()) {
        SCOPED_TRACE(i);
        ++found;
        ExpectCornersWithin(mesh->faces, mesh->faceCount, mesh->vertexCount);
        ExpectCornersWithin(mesh->faceNormals, mesh->faceCount, mesh->normalCount);
        ExpectCornersWithin(mesh->faceColors, mesh->faceCount, mesh->colorCount);
        ExpectCornersWithin(mesh->faceTextures, mesh->faceCount, mesh->textureCoordinateCount);
        for (int line = 0; line < mesh->lineCount; ++line) {
          for (const int end : mesh->lines[line].points) {
            // The arrays of the mesh are read by these numbers without further checks, so one out
            // of range would reach foreign memory. Losing a damaged item is allowed, a wrong index
            // is not.
            ASSERT_TRUE(end >= 0 && end < mesh->vertexCount);
          }
        }
      }
    }
  }
  // Keeps the test from passing with nothing to look at. An import that gave up on each damaged
  // file would find no mesh; on average more than one is wanted for each number, out of five
  // values and three items.
  EXPECT_GT(found, model.NumberCount());
}
