/*
 * Tests reading, walking and repairing triangle meshes. RandomMesh writes a mesh and notes the
 * triangles it should yield; Walk collects what the iterator really hands out, and the two lists
 * are compared. TwoSquares is a small fixed mesh whose single values the damage tests change, to
 * see which faces survive. Other tests cover texture selection by style, format versions, computed
 * normals and the text form.
 */
#include "tessellation/data/Qv3DTessData.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvMaterialGeneric.h"
#include "prc/graphics/QvTextureApplication.h"
#include "prc/graphics/QvTextureDefinition.h"
#include "prc/model/QvStepSession.h"
#include "tessellation/data/Qv3DTessDataColorAndTextureMap.h"
#include "tessellation/data/QvTessDataIteratorTriangleNormal.h"
#include "tests/support/CommaLocale.h"
#include "tests/support/PrcTessellation.h"
#include "tests/support/RecordReader.h"
#include "tests/support/TestSession.h"

namespace {

// What one corner of a triangle refers to. Point, normal and textures are indexes into the mesh's
// lists of numbers, hence multiples of 3, 3 and 2; textures and color stay empty where the entity
// or face has none.
struct Corner {
  unsigned point = 0;
  unsigned normal = 0;
  std::vector<unsigned> textures;
  std::vector<unsigned char> color;

  bool operator==(const Corner& other) const {
    return point == other.point && normal == other.normal && textures == other.textures &&
           color == other.color;
  }
};

// Equality depends on the order of the corners, so a triangle that starts at another corner counts
// as different even if it faces the same way.
struct Triangle {
  Corner corners[3];
  int entity = 0;

  bool operator==(const Triangle& other) const {
    return std::equal(corners, corners + 3, other.corners) && entity == other.entity;
  }
};

// Meshes of random faces, in any mix of the twelve kinds of entities, with their triangles.
class RandomMesh {
 public:
  // The same seed gives the same mesh. Coordinates hold one repeated value because the tests
  // compare indexes, not positions. There may be no face at all.
  RandomMesh(unsigned seed, bool storesNormals) : m_random(seed), m_storesNormals(storesNormals) {
    mesh.coordinates.resize(3 * 20, 1.5);
    mesh.normals.resize(storesNormals ? 3 * 15 : 0, 0.5);
    mesh.textureCoordinates.resize(2 * 10, 0.25);
    mesh.recalculateNormals = !storesNormals;
    for (unsigned faces = Random(0, 5); faces > 0; --faces) AddFace();
  }

  PrcTriangles mesh;
  std::vector<std::vector<Triangle>> triangles;  // of each face

 private:
  unsigned Random(unsigned least, unsigned most) {
    return std::uniform_int_distribution<unsigned>(least, most)(m_random);
  }

  void AddFace() {
    triangles.emplace_back();
    PrcFace& face = mesh.faces.Add<PrcFace>();
    // Counted in places, not in stored indexes; the two differ once normals are left out.
    face.startOfTriangles = m_place;
    face.textureCoordinates = Random(0, 3);
    // The mask clears the lowest bit of each group of four, which leaves the twelve kinds.
    face.usedEntities = Random(0, 0xFFFF) & 0xEEEE;
    m_colorSize = Random(0, 1) ? 0 : Random(3, 4);
    m_entity = 0;
    // Kinds are written from the lowest bit upwards, each with its number of entities first, which
    // may be 0. The entity number runs on across the kinds of a face.
    for (unsigned kind = 0x0002; kind <= 0x8000; kind *= 2) {
      if ((face.usedEntities & kind) == 0) continue;
      const unsigned entities = Random(0, 3);
      face.triangleSizes.push_back(entities);
      for (unsigned i = 0; i < entities; ++i) AddEntity(face, kind);
    }
  }

  // Writes one entity and notes its triangles. The bits of the kind tell its shape (0x2222
  // triangle, 0x4444 fan, otherwise strip), whether it is textured (0xFF00) and whether it may
  // share one normal (0xF0F0). The indexes go out as normal, textures, point for each vertex; a
  // shared normal comes once, in front. A textured triangle with one normal and one set of
  // coordinates thus takes 1 + 3 * 2 = 7 places.
  void AddEntity(PrcFace& face, unsigned kind) {
    const bool isTriangle = (kind & 0x2222) != 0;
    const bool isFan = (kind & 0x4444) != 0;
    const bool isTextured = (kind & 0xFF00) != 0;
    const bool oneNormal = (kind & 0xF0F0) != 0 && (isTriangle || Random(0, 1));
    // Four strips or fans in five have 3 to 7 points, the rest 0 to 2.
    unsigned size = isTriangle ? 3 : Random(0, 4) ? Random(3, 7) : Random(0, 2);
    // Single triangles need no size. For strips and fans of the 0xF0F0 kinds, the flag 0x40000000
    // tells whether the normal is shared, since either is allowed.
    if (!isTriangle) face.triangleSizes.push_back(size | (oneNormal && size ? 0x40000000 : 0));
    if (size < 3) {  // no triangle, no indexes, but colours
      if (m_colorSize > 0) {
        // Other colours here consist of 0 and 1, so a 77 in a triangle would show that the reader
        // lost its place among the colours.
        face.colors.resize(face.colors.size() + size, std::vector<unsigned char>(m_colorSize, 77));
      }
      size = 0;
    }

    const unsigned sharedNormal = size > 0 && oneNormal ? AddNormal() : 0;
    std::vector<Corner> vertices(size);
    for (Corner& vertex : vertices) {
      vertex.normal = oneNormal ? sharedNormal : AddNormal();
      for (unsigned i = 0; isTextured && i < face.textureCoordinates; ++i) {
        vertex.textures.push_back(AddIndex(2 * Random(0, 9)));
      }
      vertex.point = AddIndex(3 * Random(0, 19));
      for (unsigned i = 0; i < m_colorSize; ++i) vertex.color.push_back(Random(0, 1));
      if (m_colorSize > 0) face.colors.push_back(vertex.color);
    }
    // Written as k + 2 < size because size - 2 would wrap for an empty entity. A strip or fan of n
    // points gives n - 2 triangles.
    for (unsigned k = 0; k + 2 < size; ++k) {
      // Every second triangle of a strip runs the other way round and has to be turned to face
      // like its neighbours. For the vertices 1, 2, 3 at k = 1 an untextured strip yields 3, 2, 1
      // and a textured one 1, 3, 2: the same facing, but another first corner.
      const bool isTurned = !isTriangle && !isFan && k % 2 == 1;
      const Corner &a = vertices[isFan ? 0 : k], &b = vertices[k + 1], &c = vertices[k + 2];
      if (!isTurned) {
        triangles.back().push_back({{a, b, c}, m_entity});
      } else if (isTextured) {
        triangles.back().push_back({{a, c, b}, m_entity});
      } else {
        triangles.back().push_back({{c, b, a}, m_entity});
      }
    }
    // Entities too small for a triangle take a number too.
    ++m_entity;
  }

  unsigned AddIndex(unsigned index) {
    ++m_place;
    mesh.triangleIndices.push_back(index);
    return index;
  }
  // Where the file leaves the normals out, faces count their places all the same.
  unsigned AddNormal() {
    // Without stored normals the expected normal is index 0, while the place still moves on: an
    // untextured triangle with three normals takes six places but stores three indexes.
    if (m_storesNormals) return AddIndex(3 * Random(0, 14));
    ++m_place;
    return 0;
  }

  std::mt19937 m_random;
  bool m_storesNormals;
  unsigned m_place = 0;
  unsigned m_colorSize = 0;
  int m_entity = 0;
};

// Collects all triangles the iterator yields for a face. The corners come as pairs of point and
// normal; a null texture or colour pointer leaves that part of the corner empty.
std::vector<Triangle> Walk(const Qv3DTessData& tessellation, const QvFaceTessData& face) {
  QvTessDataIteratorTriangleNormal walk(face, tessellation);
  std::vector<Triangle> triangles;
  int corners[6];
  const unsigned* textures[3];
  const unsigned char* colors[3];
  while (!QvFailed(walk.GetNext(corners, textures, colors))) {
    Triangle triangle;
    triangle.entity = walk.GetCurrentEntity();
    for (int i = 0; i < 3; ++i) {
      Corner& corner = triangle.corners[i];
      corner.point = corners[2 * i];
      corner.normal = corners[2 * i + 1];
      if (textures[i]) {
        corner.textures.assign(textures[i], textures[i] + face.NumberOfUVCoordinates());
      }
      if (colors[i]) corner.color.assign(colors[i], colors[i] + face.ColorStride());
    }
    triangles.push_back(triangle);
  }
  // Once at its end, the iterator must keep failing.
  EXPECT_EQ(kStatusSevere, walk.GetNext(corners));
  return triangles;
}

// Two faces with a square each, the second with its normals given once for each triangle, and a
// wire around each.
PrcTriangles TwoSquares() {
  PrcTriangles mesh;
  mesh.coordinates = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0};
  mesh.normals = {0, 0, 1, 0, 0, 2};
  mesh.triangleIndices = {3, 0, 3, 3, 3, 6, 3, 9, 3, 0, 3, 6, 3, 0, 6, 9};
  mesh.wireIndices = {0, 3, 6, 9, 0, 0, 3, 6, 9, 0};
  PrcFace& strip = mesh.faces.Add<PrcFace>();
  // One fan of four points. With a normal before each point it uses the indexes 0 to 7 and gives
  // two triangles.
  strip.usedEntities = 0x0004;
  strip.triangleSizes = {1, 4};
  strip.wireSizes = {0x8005};
  PrcFace& triangles = mesh.faces.Add<PrcFace>();
  // Two single triangles with one normal each: 3, then 0, 3, 6, and again 3, then 0, 6, 9. They
  // fill the places 8 to 15.
  triangles.usedEntities = 0x0020;
  triangles.startOfTriangles = 8;
  triangles.triangleSizes = {2};
  triangles.startOfWires = 5;
  triangles.wireSizes = {0x8005};
  return mesh;
}

PrcFace& Face(PrcTriangles& mesh, int i) { return static_cast<PrcFace&>(*mesh.faces.All()[i]); }

}  // namespace

TEST(Qv3DTessData, TrianglesOfAllKindsComeBackAsTheyWere) {
  for (unsigned seed = 0; seed < 600; ++seed) {
    SCOPED_TRACE(seed);
    // Every third mesh leaves its normals out.
    const RandomMesh random(seed, /*storesNormals=*/seed % 3 != 0);
    RecordReader reader(random.mesh.Body());
    Qv3DTessData tessellation;
    ASSERT_EQ(1, tessellation.Deserialize2(reader));
    ASSERT_EQ(random.triangles.size(), tessellation.GetNumberFaceTessData());
    std::size_t facets = 0;
    for (std::size_t i = 0; i < random.triangles.size(); ++i) {
      EXPECT_TRUE(random.triangles[i] == Walk(tessellation, tessellation.FaceTessData()[i])) << i;
      facets += random.triangles[i].size();
    }
    EXPECT_EQ(facets, tessellation.GetNumberOfFacets());
  }
}

// As numbers, as pointers, by their places, and entity by entity.
TEST(Qv3DTessData, TrianglesAreTheSameInEveryForm) {
  for (unsigned seed = 0; seed < 100; ++seed) {
    SCOPED_TRACE(seed);
    RecordReader reader(RandomMesh(seed, seed % 3 != 0).mesh.Body());
    Qv3DTessData mesh;
    ASSERT_EQ(1, mesh.Deserialize2(reader));
    for (const QvFaceTessData& face : mesh.FaceTessData()) {
      QvTessDataIteratorTriangleNormal byNumber(face, mesh, 0xFFFF, /*allUV=*/true);
      QvTessDataIteratorTriangleNormal byPointer(face, mesh, 0xFFFF, true), byPlace(face, mesh);
      const unsigned count = byNumber.NumberOfUVCoordinates();
      EXPECT_EQ(face.NumberOfUVCoordinates(), count);
      std::vector<int> uv(3 * count);
      QvTArray<const float*> uvPointers;
      int corners[6], places[6], entity = -1;
      const float* pointers[6];
      unsigned facets = 0;
      // The three iterators move in step, so each round compares the same triangle in three forms.
      while (!QvFailed(byNumber.GetNext(corners, uv.data()))) {
        ASSERT_EQ(kStatusOk, byPointer.GetNext(pointers, uvPointers));
        ASSERT_EQ(kStatusOk, byPlace.GetTriIndice(places));
        for (int i = 0; i < 6; ++i) {
          EXPECT_EQ(corners[i], int(mesh.TriangleIndices()[places[i]]));
          // Even positions are points and odd ones normals; the distance from the start of the
          // matching list is the index.
          EXPECT_EQ(corners[i], pointers[i] - (i % 2 ? mesh.GetNormals() : mesh.GetCoords()));
        }
        for (unsigned i = 0; i < 3 * count; ++i) {
          // Entities without textures give null pointers in one form and -1 in the other.
          EXPECT_EQ(uv[i], uvPointers[i] ? uvPointers[i] - mesh.GetTextureUV() : -1);
        }
        // The checks below concern the whole entity, so they run at its first triangle. Entities
        // without triangles never turn up here and add nothing to the sum.
        if (byNumber.GetCurrentEntity() == entity) continue;
        entity = byNumber.GetCurrentEntity();
        const unsigned* first = nullptr;
        unsigned vertices = 0;
        bool oneNormal = false;
        unsigned short kind = 0;
        face.GetEntity(mesh.GetTriangleIndices(), entity, first, vertices, oneNormal, kind);
        EXPECT_EQ(places[1], first - mesh.GetTriangleIndices()) << "its first normal";
        // Two corners that take their normal from the same place share it.
        EXPECT_EQ(oneNormal, places[1] == places[3]);
        EXPECT_EQ(uv.empty() || uv[0] == -1, uv.empty() || (kind & 0xEE00) == 0);
        EXPECT_EQ(vertices - 2, face.GetEntityNumberOfFacets(entity));
        facets += vertices - 2;
      }
      EXPECT_EQ(face.GetNumberOfFacets(), facets);
    }
  }
}

// The texture of a face's style says which of several texture coordinates it uses.
TEST(Qv3DTessData, AStyleSelectsItsTextureCoordinates) {
  const TestSession session;
  thepStepSession->Materials().Insert(new QvMaterialGeneric, nullptr);
  thepStepSession->TextureDefinitions().Insert(new QvTextureDefinition, nullptr);
  // These become the styles 0, 1 and 2, whose textures use the coordinates 1, 2 and -1, counted
  // from 0.
  for (const int uv : {1, 2, -1}) {
    QvPtr<QvTextureApplication> texture;
    ASSERT_EQ(kStatusOk, QvTextureApplication::Create(0, 0, uv, texture));
    const QvPtr<QvCategory1LineStyle> style = new QvCategory1LineStyle;
    style->SetLineMaterialIndex(thepStepSession->Materials().Insert(texture, nullptr));
    thepStepSession->LineStyles().Insert(style, nullptr);
  }
  Qv3DTessData mesh;
  QvFaceTessData face;
  face.SetUsedEntities(0x0200);
  face.SetNumberOfUVCoordinates(2);
  face.SizeTriangleEntities().Add(1);
  face.AddEntitiesInitialLineAttr(0);
  // Each row of four is normal, first texture, second texture, point. Style 0 selects the second
  // set, hence 20, 22 and 24 below.
  for (const unsigned index : {0, 10, 20, 0, 0, 12, 22, 3, 0, 14, 24, 6}) {
    mesh.TriangleIndices().Add(index);
  }
  int corners[6], uv[3] = {};
  QvTessDataIteratorTriangleNormal walk(face, mesh);
  EXPECT_EQ(1u, walk.NumberOfUVCoordinates());
  EXPECT_EQ(kStatusOk, walk.GetNext(corners, uv));
  EXPECT_TRUE(uv[0] == 20 && uv[1] == 22 && uv[2] == 24);
  for (const unsigned short style : {1, 2, 3}) {  // beyond the face's, none, no such style
    EXPECT_EQ(0u, QvTessDataIteratorTriangleNormal(face, mesh, style).NumberOfUVCoordinates());
  }

  Qv3DTessDataColorAndTextureMap map;
  // Style 7 does not exist and drops out. Style 2 stays although it selects no coordinates,
  // because it does have a texture. The map succeeds without any colours.
  for (const unsigned short style : {7, 2, 0}) face.AddEntitiesInitialLineAttr(style);
  mesh.FaceTessData().Add(face);
  EXPECT_EQ(kStatusOk, map.Initialize(mesh));
  const unsigned short textured[] = {0, 2};
  EXPECT_EQ(QvTArray<unsigned short>(2, textured), map.TexturedLineStyles());
}

TEST(Qv3DTessData, EachVersionIsReadToItsLastBit) {
  for (const unsigned version : {7038u, 7039u, 7046u, 7047u, 8137u}) {
    for (const bool recalculate : {false, true}) {
      SCOPED_TRACE(std::to_string(version) + (recalculate ? ", normals to come" : ""));
      PrcTriangles mesh = TwoSquares();
      mesh.hasLoops = true;
      mesh.creaseAngle = 30;
      mesh.recalculateNormals = recalculate;
      PrcWriter writer(version);
      mesh.WriteBody(writer);
      // A number behind the body: it comes back right only if the reader stopped at exactly the
      // last bit.
      writer.UInt(1234567);
      RecordReader reader(writer.Bytes(), version);
      Qv3DTessData tessellation;
      ASSERT_EQ(1, tessellation.Deserialize2(reader));
      unsigned int next = 0;
      EXPECT_TRUE(reader->get_unsigned_integer(&next) && next == 1234567);
      // The versions stand on both sides of two changes: loops are reported from 7039 on. From
      // 7047 on the flag for normals is reported, and the crease angle comes back as 30 only along
      // with it, otherwise as -1.
      EXPECT_EQ(version > 7038, tessellation.IsLoopTopology());
      EXPECT_EQ(version > 7046 && recalculate, tessellation.MustRecalculateNormals());
      EXPECT_EQ(version <= 7046 || recalculate ? 30 : -1, tessellation.CreaseAngle());
    }
  }
}

TEST(Qv3DTessData, DamageCostsAsLittleAsItCan) {
  // Each case changes a fresh TwoSquares and gives the triangles and wires left in both faces. A
  // face with bad triangles loses its wires too, while a bad wire index costs both faces their
  // wires but no triangles. Some sizes are chosen to wrap at 32 bits: 0x3FFFFFFF triangles of four
  // indexes, starting at 8, would end at 4.
  const struct {
    const char* what;
    void (*damage)(PrcTriangles&);
    unsigned triangles[2];
    unsigned wires[2];
  } cases[] = {
      {"nothing", [](PrcTriangles&) {}, {2, 2}, {1, 1}},
      {"a wire leads beyond the points", [](PrcTriangles& m) { m.wireIndices[7] = 12; },
       {2, 2}, {0, 0}},
      {"a wire ends beyond the list", [](PrcTriangles& m) { Face(m, 1).wireSizes = {6}; },
       {2, 0}, {1, 0}},
      {"a triangle leads beyond the points", [](PrcTriangles& m) { m.triangleIndices[1] = 12; },
       {0, 2}, {0, 1}},
      {"a triangle leads into a point", [](PrcTriangles& m) { m.triangleIndices[15] = 8; },
       {2, 0}, {1, 0}},
      {"the last point is incomplete", [](PrcTriangles& m) { m.coordinates.pop_back(); },
       {0, 0}, {0, 0}},
      {"a wrong normal", [](PrcTriangles& m) { m.triangleIndices[8] = 5; }, {2, 2}, {1, 1}},
      {"no normal at all", [](PrcTriangles& m) { m.normals = {0, 1}; }, {0, 0}, {0, 0}},
      {"a face starts near 2^32", [](PrcTriangles& m) { Face(m, 0).startOfTriangles = -4u; },
       {0, 2}, {0, 1}},
      {"a face is longer than the list", [](PrcTriangles& m) { Face(m, 1).triangleSizes = {3}; },
       {2, 0}, {1, 0}},
      {"2^30 triangles", [](PrcTriangles& m) { Face(m, 1).triangleSizes = {0x3FFFFFFF}; },
       {2, 0}, {1, 0}},
      {"more fans than sizes", [](PrcTriangles& m) { Face(m, 0).triangleSizes = {2, 4}; },
       {0, 2}, {0, 1}},
      {"a fan of two points has no indexes",
       [](PrcTriangles& m) { Face(m, 0).triangleSizes = {2, 2, 4}; }, {2, 2}, {1, 1}},
      {"but colours", [](PrcTriangles& m) {
         // Two fans, of 2 and 4 points. Both count for the colours, so six are needed, though only
         // the second has indexes.
         Face(m, 0).triangleSizes = {2, 2, 4};
         Face(m, 0).colors.resize(6, {1, 2, 3});
       }, {2, 2}, {1, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PrcTriangles mesh = TwoSquares();
    c.damage(mesh);
    RecordReader reader(mesh.Body());
    Qv3DTessData tessellation;
    // Reading succeeds in spite of the damage; what is lost shows in the faces alone.
    ASSERT_EQ(1, tessellation.Deserialize2(reader));
    for (int i = 0; i < 2; ++i) {
      const QvFaceTessData& face = tessellation.FaceTessData()[i];
      EXPECT_EQ(c.triangles[i], Walk(tessellation, face).size()) << i;
      EXPECT_EQ(c.wires[i], face.GetSizeWire().GetSize()) << i;
    }
  }
}

// Where normals are left out, the faces behind a damaged one still find their own indexes.
TEST(Qv3DTessData, DamageMovesNoOtherFace) {
  PrcTriangles mesh = TwoSquares();
  mesh.recalculateNormals = true;
  // The first four belong to the fan, and 99 lies beyond the twelve coordinates. The second face
  // still starts at place 8, which counts the fan's four missing normals, so its indexes begin at
  // position 4 of this list.
  mesh.triangleIndices = {0, 3, 6, 99, 0, 3, 6, 0, 6, 9};
  mesh.normals.clear();
  RecordReader reader(mesh.Body());
  Qv3DTessData tessellation;
  ASSERT_EQ(1, tessellation.Deserialize2(reader));
  EXPECT_EQ(0u, Walk(tessellation, tessellation.FaceTessData()[0]).size());
  const std::vector<Triangle> left = Walk(tessellation, tessellation.FaceTessData()[1]);
  ASSERT_EQ(2u, left.size());
  EXPECT_EQ(0u, left[1].corners[0].point);
  EXPECT_EQ(9u, left[1].corners[2].point);
}

// Thousands of faces over the same triangles would take hours to show.
TEST(Qv3DTessData, FacesShareTrianglesOnlyWithFewOthers) {
  PrcTriangles mesh = TwoSquares();
  // With the copies there are 102 faces of two triangles, 204 in all. The first copy must keep its
  // triangles, yet the total has to stay below 20.
  for (int i = 0; i < 100; ++i) mesh.faces.Add(Face(mesh, 0));
  RecordReader reader(mesh.Body());
  Qv3DTessData tessellation;
  ASSERT_EQ(1, tessellation.Deserialize2(reader));
  EXPECT_EQ(2u, tessellation.FaceTessData()[2].GetNumberOfFacets());
  EXPECT_GT(20u, tessellation.GetNumberOfFacets());
}

TEST(Qv3DTessData, DamagedBytesLeadNowhereElse) {
  for (unsigned seed = 0; seed < 4; ++seed) {
    const std::vector<unsigned char> bytes = RandomMesh(seed, seed % 2 == 0).mesh.Body();
    // Returns whether the bytes could be read, and checks that each index in the result leads to
    // whole values in its list.
    const auto read = [](const std::vector<unsigned char>& damaged) {
      RecordReader reader(damaged);
      Qv3DTessData tessellation;
      if (!tessellation.Deserialize2(reader)) return 0;
      for (const QvFaceTessData& face : tessellation.FaceTessData()) {
        for (const Triangle& triangle : Walk(tessellation, face)) {  // reads all colours
          for (const Corner& corner : triangle.corners) {
            EXPECT_TRUE(tessellation.HasPoint(corner.point));
            EXPECT_LT(corner.normal + 2, tessellation.Normals().GetSize());
            for (const unsigned uv : corner.textures) {
              // -1 stands for no texture coordinates. Otherwise both numbers of the pair must
              // exist.
              EXPECT_TRUE(uv == -1u || uv + 1 < tessellation.TextureUV().GetSize());
            }
          }
        }
      }
      return 1;
    };
    for (std::size_t i = 0; i < bytes.size(); ++i) {
      // Every shortened record must be refused.
      EXPECT_EQ(0, read({bytes.begin(), bytes.begin() + i}));
      for (int bit = 0; bit < 8; ++bit) {
        std::vector<unsigned char> damaged = bytes;
        damaged[i] ^= 1 << bit;
        // The result does not matter, since a changed bit may still leave a readable record. The
        // checks inside are what counts.
        read(damaged);
      }
    }
  }
}

TEST(Qv3DTessData, NormalsOfStripsAndFansAreComputed) {
  Qv3DTessData tessellation;
  for (const float value : {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0, 0, 2, 0}) {
    tessellation.Coords().Add(value);
  }
  int normal = 7;
  // Neither call has a real triangle: the first repeats a point, the second takes three points on
  // one line. Both report failure, yet the index becomes 0 and one normal is there afterwards.
  EXPECT_FALSE(tessellation.EvaluateAndAddNormalFrom3Points(0, 3, 3, normal));
  EXPECT_FALSE(tessellation.EvaluateAndAddNormalFrom3Points(0, 6, 12, normal));
  EXPECT_EQ(0, normal);
  EXPECT_EQ(3u, tessellation.Normals().GetSize());

  QvTArray<int> points, normals;
  for (const int point : {0, 3, 6, 9, 12}) points.Add(point);
  // The five points form three triangles. The middle one, 3, 6, 9, would face down if it were not
  // turned, so a z of 1 everywhere proves the turning. One normal per triangle adds nine numbers
  // to the three already there.
  EXPECT_TRUE(tessellation.EvaluateAndAddNormalFromStripe(points, normals));
  EXPECT_EQ(5u, normals.GetSize());
  for (const int place : normals) EXPECT_EQ(1, tessellation.Normals()[place + 2]);
  EXPECT_EQ(12u, tessellation.Normals().GetSize());
}

TEST(Qv3DTessData, IsReadFromText) {
  // Under a locale with a decimal comma, the .5 in the texts must still be read with its point.
  const CommaLocale comma;
  const struct {
    const char* text;
    enum_QvStatus result;
  } cases[] = {
      {"3 1 2 3 4 3 0 0 1 2 .5 .5 2 0 0 6 0 0 0 0 0 0 2 1 2 3 1 1 0 30", kStatusOk},
      {"3 1 2 3 4 3 0 0 1 2 .5 .5 2 0 0 6 0 0 0 0 0 0", kStatusOk},  // the rest may be missing
      {"3 1 2 3 4 3 0 0", kStatusSevere},
      {"2000000000 1 2 3", kStatusSevere},
      {"-3", kStatusSevere},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    std::FILE* const file = fmemopen(const_cast<char*>(c.text), std::strlen(c.text), "r");
    QvPtr<Qv3DTessData> tessellation;
    EXPECT_EQ(c.result, Qv3DTessData::CreateFromFile(file, tessellation));
    std::fclose(file);
    // Even a failed read hands back an object.
    ASSERT_TRUE(tessellation);
    if (QvFailed(c.result)) continue;
    EXPECT_EQ(3, tessellation->Coords()[2]);
    EXPECT_TRUE(tessellation->IsLoopTopology() && !tessellation->IsFaceTopology());
    EXPECT_EQ(6u, tessellation->TriangleIndices().GetSize());
    // The shorter text ends before this flag, so the checks of the later values apply to the full
    // one.
    if (!tessellation->MustRecalculateNormals()) continue;
    EXPECT_EQ(2, tessellation->GetBSphere().GetRadius());
    EXPECT_EQ(1u, tessellation->FaceTessData().GetSize());
    EXPECT_EQ(30, tessellation->CreaseAngle());
  }
}
