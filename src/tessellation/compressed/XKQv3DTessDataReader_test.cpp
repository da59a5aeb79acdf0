/*
 * Checks the reader of compressed tessellations from single bits up to whole meshes. Small bodies
 * are set up by hand as lists, encoded by the support classes and read back into a record, whose
 * numbers are compared with ones worked out beforehand. Larger meshes are compressed, read and
 * matched triangle by triangle, within the error that rounding allows. The last tests damage the
 * lists or the bytes, and tell apart data that makes no mesh, which leaves the reader without an
 * error, from data that cannot be read on.
 */
#include "tessellation/compressed/XKQv3DTessDataReader.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/QvTessDataIteratorTriangleNormal.h"
#include "tests/support/PrcCompress.h"
#include "tests/support/RecordReader.h"

namespace {

// The version goes both to the writer and to the reader, since the layout of the body depends on
// it.
int Read(const PrcCompressedTriangles& stored, Qv3DTessData& record, unsigned version = 8137) {
  RecordReader reader(stored.Body(version), version);
  return record.DeserializeCompact(reader);
}

template <class T>
std::vector<T> All(const QvTArray<T>& values) {
  return {values.begin(), values.end()};
}

using Floats = std::vector<float>;
using Indexes = std::vector<unsigned int>;

// (0 0 0), (4 0 0), (0 4 0), lying flat with its normal up.  A right angle is stored as 1.
PrcCompressedTriangles OneTriangle() {
  PrcCompressedTriangles stored;
  stored.quantum = 0.5;
  // Offsets count in steps of the quantum, so 8 stands for 4. The third vertex is measured from
  // the middle of the first two: (2 0 0) and (-2 4 0) give (0 4 0).
  stored.offsets = {0, 0, 0, 8, 0, 0, -4, 8, 0};
  stored.continuations = {0};
  stored.faces = {0};
  stored.isKnown = {false, false, false};
  stored.normalBits = 1;
  // A corner takes four flags and two angles, which makes 12 flags and 6 angles for the triangle.
  for (int i = 0; i < 3; ++i) {
    stored.normalFlags.insert(stored.normalFlags.end(), {false, false, false, false});
    stored.normalAngles.insert(stored.normalAngles.end(), {0, 1});
  }
  return stored;
}

// Corners at the origin and at 4 on each axis; normals are left out.
PrcCompressedTriangles Tetrahedron() {
  PrcCompressedTriangles stored;
  stored.offsets = {0, 0, 0, 4, 0, 0, -2, 4, 0, 2, 0, 4};
  stored.continuations = {3, 1, 2, 0};
  stored.faces = {1, 0, 0, 1};
  // The first triangle asks for three vertices, and each one reached over an edge asks for one,
  // hence six flags. The second triangle brings in vertex 3; the last two close the body with the
  // old vertices 1 and 0, which are the two entries of known.
  stored.isKnown = {false, false, false, false, true, true};
  stored.known = {1, 0};
  stored.recalculateNormals = true;
  stored.reversed = {false, false, true, true};
  stored.creaseAngle = 30;
  return stored;
}

double Distance(const float* a, const PrcPoint& b) {
  return std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}

// A triangle of a mesh: its face, then its corners in their sense of rotation from the lowest one.
using Triangle = std::array<unsigned, 4>;
Triangle MakeTriangle(unsigned face, std::array<unsigned, 3> corners) {
  // Turning the corners keeps their sense of rotation, so a triangle that was flipped over still
  // differs: 7 2 5 becomes 2 5 7, but 7 5 2 becomes 2 7 5.
  std::rotate(corners.begin(), std::min_element(corners.begin(), corners.end()), corners.end());
  return {face, corners[0], corners[1], corners[2]};
}

// Leaves out triangles here and there: walks end at the holes, and start anew from known vertices.
PrcShape Pierced(const PrcShape& mesh) {
  PrcShape pierced;
  pierced.points = mesh.points;
  for (unsigned i = 0; i < mesh.triangles.size(); ++i) {
    const PrcPoint* normals = &mesh.normals[3 * i];
    // Squares leave 0, 1, 2 or 4 when divided by 7. The 4 comes from numbers that leave 2 or 5
    // themselves, so two triangles in seven are dropped.
    if (i * i % 7 < 4) {
      pierced.AddTriangle(mesh.faces[i], mesh.triangles[i], {normals[0], normals[1], normals[2]});
    }
  }
  return pierced;
}

// Compresses the mesh, reads it, and expects the same mesh.
void ExpectSame(const PrcShape& mesh, PrcCompression compression, bool asBlocks) {
  // Compressing also fills the maps of the compression, which is why it comes first: points leads
  // from a stored vertex to the one of the mesh, and triangles from a place in the walk to the
  // triangle of the mesh.
  PrcCompressedTriangles stored = compression.Compress(mesh);
  stored.asBlocks = asBlocks;
  Qv3DTessData record;
  ASSERT_EQ(0, Read(stored, record));

  ASSERT_EQ(3 * compression.points.size(), record.Coords().GetSize());
  // Rounding may miss by half a step on each axis, which is sqrt(3) / 2 steps along the diagonal.
  // The bound is the same for the last point as for the first, so errors must not add up along the
  // walk. The small rest is for single precision.
  const double pointTolerance = std::sqrt(3.0) / 2 * compression.quantum + 1e-5;
  for (std::size_t i = 0; i < compression.points.size(); ++i) {
    const PrcPoint& point = mesh.points[compression.points[i]];
    ASSERT_LE(Distance(record.Coords().begin() + 3 * i, point), pointTolerance) << i;
  }

  std::vector<Triangle> expected, found;
  for (std::size_t i = 0; i < mesh.triangles.size(); ++i) {
    expected.push_back(MakeTriangle(mesh.faces[i], mesh.triangles[i]));
  }
  // The largest stored angle is a right one, so 8 bits cut it into 255 steps of about 0.00616. The
  // bound lets both angles of a normal be off by one step, about 0.0087 together.
  const double normalTolerance =
      std::sqrt(2.0) * M_PI / 2 / ((1 << compression.normalBits) - 1) + 1e-5;
  for (unsigned face = 0; face < record.FaceTessData().GetSize(); ++face) {
    QvTessDataIteratorTriangleNormal triangles(record.FaceTessData()[face], record);
    int corners[6];
    while (!QvFailed(triangles.GetNext(corners))) {
      std::array<unsigned, 3> points;
      // The iterator gives a pair for each corner, the point before the normal, both as places in
      // arrays of floats. Dividing by 3 gives the vertex, and dividing the normal's place by 9
      // gives the triangle in the walk.
      for (int i = 0; i < 3; ++i) points[i] = compression.points[corners[2 * i] / 3];
      found.push_back(MakeTriangle(face, points));
      // The normals lie in the order of the walk, corner by corner.
      for (int i = 0; i < 3; ++i) {
        const unsigned triangle = compression.triangles[corners[2 * i + 1] / 9];
        const auto& own = mesh.triangles[triangle];
        // The walk may enter a triangle at another corner than the mesh does, so the corner is
        // looked up by its vertex. One that is not found gives 3, which the next check catches.
        const std::size_t corner = std::find(own.begin(), own.end(), points[i]) - own.begin();
        ASSERT_LT(corner, 3u);
        const float* normal = record.Normals().begin() + corners[2 * i + 1];
        ASSERT_LE(Distance(normal, mesh.normals[3 * triangle + corner]), normalTolerance);
      }
    }
  }
  // The walk has its own order of triangles, so both lists are sorted before they are compared.
  std::sort(expected.begin(), expected.end());
  std::sort(found.begin(), found.end());
  EXPECT_EQ(expected, found);
}

}  // namespace

// Bit by bit, as the file has it.
TEST(XKQv3DTessDataReader, ReadsOneTriangle) {
  for (const unsigned version : {7030, 7031}) {
    SCOPED_TRACE(version);
    PrcWriter out(version);
    out.Bits(0b10, 2);  // calculated, without faces
    out.Double(0.5);
    if (version == 7031) {
      // From 7031 on, three floats follow here, the lowest byte first. They are 10, 0 and -1, and
      // move the whole mesh, as the expected points below show.
      for (const unsigned byte : {0, 0, 0x20, 0x41, 0, 0, 0, 0, 0, 0, 0x80, 0xBF}) out.Char(byte);
    }
    const unsigned x = 5, y = 5, none = 1;  // widths with the sign
    // A list starts with a bit that is false for plain numbers, then comes the count, and then the
    // numbers.
    out.Bit(false);
    out.UInt(9);
    for (const unsigned width : {none, none, none, x, none, none, 4u, y, none}) out.Char(width);
    out.Bits(0b000, 3);
    // The numbers take as many bits as their widths say: 8 0 0 fills 5 + 1 + 1 = 7 bits, and -4 8
    // 0 below fills 4 + 5 + 1 = 10. A zero still takes its one bit.
    out.Bits(0b01000'0'0, 7);
    out.Bits(0b1100'01000'0, 10);
    out.Bit(false);  // no way on
    out.UInt(1);
    out.Char(0);
    out.Bit(false);  // the face is 0, in a bit
    out.UInt(1);
    out.Char(1);
    out.Bit(false);
    out.UInt(3);  // three new vertices
    out.Bits(0b000, 3);
    out.UInt(0);
    out.Bit(false);  // normals: in steps of a right angle
    out.Char(1);
    out.UInt(12);
    out.Bits(0b0000'0000'0000, 12);
    out.Bit(false);
    out.UInt(6);
    // Plain numbers of 16 bits have their lowest byte first, so a 1 is written as 0x0100. The
    // style below is written in the same way.
    for (const unsigned angle : {0, 1, 0, 1, 0, 1}) out.Bits(angle << 8, 16);
    out.Bit(false);
    out.Bits(0b000, 3);  // no colours, one style: the first
    out.UInt(1);
    out.Bits(0x0100, 16);
    out.Bits(0b10, 2);  // no texture, no behaviours

    RecordReader reader(out.Bytes(), version);
    Qv3DTessData record;
    ASSERT_EQ(0, record.DeserializeCompact(reader));
    if (version == 7030) {
      EXPECT_EQ((Floats{0, 0, 0, 4, 0, 0, 0, 4, 0}), All(record.Coords()));
    } else {
      EXPECT_EQ((Floats{10, 0, -1, 14, 0, -1, 10, 4, -1}), All(record.Coords()));
    }
    EXPECT_EQ((Floats{0, 0, 1, 0, 0, 1, 0, 0, 1}), All(record.Normals()));
    EXPECT_EQ((Indexes{0, 0, 3, 3, 6, 6}), All(record.TriangleIndices()));
    EXPECT_TRUE(record.TessIsCalculated());
    EXPECT_FALSE(record.IsFaceTopology());
    EXPECT_FALSE(record.MustRecalculateNormals());
    EXPECT_EQ(1u, record.GetNumberOfFacets());
  }
}

// Its corners lie in a line, so that neither its plane nor its frame can be found.
TEST(XKQv3DTessDataReader, GoesOnFromATriangleWithoutArea) {
  const struct {
    double quantum;
    std::vector<int> offsets;
    Floats normal;
    Floats next;  // the point over the edge from the first corner to the third
  } cases[] = {
      {1, {0, 0, 0, 4, 0, 0, 0, 0, 0, 0, 2, 3}, {0, 0, -1}, {1, 2, -3}},
      {1, {0, 0, 0, 0, 4, 0, 0, 0, 0, 0, 2, 3}, {-1, 0, 0}, {2, 1, 3}},
      // Here last bits decide on which side of the edge the point lies.
      {0.001,
       {0, 0, 0, 7, -151, 121, 0, 0, 0, 0, 2000, 3000},
       {0.99833089f, 0, -0.05775468f},
       {3.0868229f, 1.21417231f, 1.41409098f}},
  };
  for (const auto& c : cases) {
    PrcCompressedTriangles stored = OneTriangle();
    stored.quantum = c.quantum;
    stored.offsets = c.offsets;
    stored.continuations = {2, 0};
    stored.faces = {0, 0};
    // Three vertices for the first triangle and one for its neighbour, all of them new.
    stored.isKnown.assign(4, false);
    stored.normalFlags.assign(16, false);
    stored.normalAngles = {0, 1, 0, 1, 0, 1, 0, 1};
    Qv3DTessData record;
    ASSERT_EQ(0, Read(stored, record));
    for (int i = 0; i < 3; ++i) {
      EXPECT_NEAR(c.normal[i], record.Normals()[i], 1e-6) << i;
      // The fourth vertex starts at place 9, after three vertices of three numbers.
      EXPECT_FLOAT_EQ(c.next[i], record.Coords()[9 + i]) << i;
    }
  }
}

// Writers store none, but a plain list has room for them.
TEST(XKQv3DTessDataReader, TakesAnglesBeyondARightOne) {
  PrcCompressedTriangles stored = OneTriangle();
  // A block is decoded with the one bit that normalBits gives, which cannot hold a 2 or a 3; plain
  // numbers have 16 bits.
  stored.asBlocks = false;
  // A step is a right angle here. The pair 2 0 turns half around to (-1 0 0), 0 1 points straight
  // up, and 0 3 goes three quarters around and points straight down.
  stored.normalAngles = {2, 0, 0, 1, 0, 3};
  Qv3DTessData record;
  ASSERT_EQ(0, Read(stored, record));
  const Floats expected = {-1, 0, 0, 0, 0, 1, 0, 0, -1};
  for (int i = 0; i < 9; ++i) EXPECT_NEAR(expected[i], record.Normals()[i], 1e-6) << i;
}

TEST(XKQv3DTessDataReader, WalksAroundATetrahedron) {
  Qv3DTessData record;
  ASSERT_EQ(0, Read(Tetrahedron(), record));
  EXPECT_EQ((Floats{0, 0, 0, 4, 0, 0, 0, 4, 0, 0, 0, 4}), All(record.Coords()));
  // Recalculated normals are cross products of the edges and keep their length: two edges of
  // length 4 at a right angle give 16. They point out of the body, and the three corners of a
  // triangle share one.
  EXPECT_EQ((Floats{0,  0,  -16, 0,  0,  -16, 0,  0,  -16, -16, 0,   0, -16, 0,   0, -16, 0,   0,
                    16, 16, 16,  16, 16, 16,  16, 16, 16,  0,   -16, 0, 0,   -16, 0, 0,   -16, 0}),
            All(record.Normals()));
  // The first and the last triangle are of face 1.
  EXPECT_EQ((Indexes{9, 0, 15, 9, 12, 6, 18, 6, 21, 9, 24, 3,  //
                     0, 0, 6,  6, 3,  3, 27, 3, 30, 9, 33, 0}),
            All(record.TriangleIndices()));
  ASSERT_EQ(2u, record.GetNumberFaceTessData());
  // Face 0 has two triangles without texture, six indexes each, so face 1 starts at 12.
  EXPECT_EQ(12u, record.FaceTessData()[1].StartTriangles());
  EXPECT_EQ(2u, record.FaceTessData()[1].GetNumberOfFacets());
  EXPECT_TRUE(record.IsFaceTopology());
  EXPECT_TRUE(record.MustRecalculateNormals());
  EXPECT_EQ(30.0f, record.CreaseAngle());
}

TEST(XKQv3DTessDataReader, TakesABodyWithoutFacesForOne) {
  PrcCompressedTriangles stored = Tetrahedron();
  stored.hasFaces = false;
  // Without faces the numbers in the list must not matter, not even a negative one, which is
  // refused where there are faces.
  for (const int face : {0, -1}) {
    stored.faces.assign(4, face);
    Qv3DTessData record;
    ASSERT_EQ(0, Read(stored, record));
    ASSERT_EQ(1u, record.GetNumberFaceTessData());
    EXPECT_EQ(4u, record.GetNumberOfFacets());
  }
}

// The second triangle starts anew from vertex 3, and its second vertex is the old 0.  In the lists
// the lower one comes first: that must not exchange normals, nor the edge below the third triangle.
TEST(XKQv3DTessDataReader, StartsAnewFromAnyVertex) {
  PrcCompressedTriangles stored = OneTriangle();
  stored.quantum = 1;
  // Vertex 4 is measured from (2 2 0), the middle of vertices 3 and 0, and lands on (0 4 0). That
  // is where vertex 2 lies too, yet both stay vertices of their own.
  stored.offsets = {0, 0, 0, 4, 0, 0, -2, 4, 0, 4, 4, 0, -2, 2, 0, 2, -4, 0};
  stored.continuations = {0, 1, 0};
  stored.faces = {0, 0, 0};
  // Three flags for each of the two triangles that start anew, and one for the third, which is
  // reached over an edge.
  stored.isKnown = {false, false, false, false, true, false, false};
  stored.known = {0};
  for (const std::vector<bool>& flags :
       {std::vector<bool>{false, false, true, false}, std::vector<bool>(4), std::vector<bool>(4)}) {
    stored.normalFlags.insert(stored.normalFlags.end(), flags.begin(), flags.end());
  }
  stored.normalAngles.insert(stored.normalAngles.end(), {0, 0, 1, 0, 0, 1});

  Qv3DTessData record;
  ASSERT_EQ(0, Read(stored, record));
  EXPECT_EQ((Floats{0, 0, 0, 4, 0, 0, 0, 4, 0, 4, 4, 0, 0, 4, 0, -4, 0, 0}), All(record.Coords()));
  EXPECT_EQ((Floats{0, 0, 1, 0, 0, 1, 0, 0, 1,  //
                    0, 1, 0, 0, 0, 1, 1, 0, 0,  //
                    0, 0, 1, 1, 0, 0, 0, 0, 1}),
            All(record.Normals()));
  EXPECT_EQ((Indexes{0, 0, 3, 3, 6, 6, 9, 9, 15, 12, 12, 0, 18, 0, 21, 12, 24, 15}),
            All(record.TriangleIndices()));
}

// Up to three old vertices are stored plainly, more as a block, and nothing tells which it is.
TEST(XKQv3DTessDataReader, ReadsFewAndManyOldVertices) {
  PrcCompressedTriangles stored = Tetrahedron();
  // With no way on, each triangle starts anew and asks for three vertices. Three of the nine are
  // old, and the six new ones take 18 offsets.
  stored.continuations = {0, 0, 0};
  stored.faces = {0, 0, 0};
  stored.offsets = {0, 0, 0, 4, 0, 0, -2, 4, 0, 0, 0, 4, 0, 0, 4, 0, 0, 4};
  stored.isKnown = {false, false, false, true, true, true, false, false, false};
  stored.known = {2, 1, 0};
  Qv3DTessData record;
  EXPECT_EQ(0, Read(stored, record));
  EXPECT_EQ(3u, record.GetNumberOfFacets());

  // A fourth old vertex takes the place of a new one, so the offsets shrink by three, to 15.
  stored.isKnown[6] = true;
  stored.known.push_back(2);
  stored.offsets.resize(15);
  Qv3DTessData another;
  EXPECT_EQ(0, Read(stored, another));
  EXPECT_EQ(3u, another.GetNumberOfFacets());
}

// The walk goes over an edge to the second triangle, which does not count there: a third one fits.
TEST(XKQv3DTessDataReader, LeavesRoomWhereItWentOn) {
  PrcCompressedTriangles stored = Tetrahedron();
  stored.continuations = {1, 0, 0};
  stored.faces = {0, 0, 0};
  stored.offsets = {0, 0, 0, 4, 0, 0, -2, 4, 0, 0, 0, 4, 0, 0, 9};
  // The third triangle starts anew on the old vertices 1 and 2, the very edge that the walk has
  // crossed before, and adds a new vertex.
  stored.isKnown = {false, false, false, false, true, true, false};
  stored.known = {1, 2};
  Qv3DTessData record;
  EXPECT_EQ(0, Read(stored, record));
  EXPECT_EQ(3u, record.GetNumberOfFacets());
}

// A corner that its vertex had before takes nothing from the file, and a new one is stored as the
// distance from the mean of those before it.
TEST(XKQv3DTessDataReader, ReadsTextureCoordinates) {
  PrcCompressedTriangles stored = Tetrahedron();
  PrcCompressedTextures& textures = stored.textures.emplace();
  // Two textured triangles have six corners. One of them is known and takes a number; the five
  // others take two offsets each.
  textures.slots = {false, true};  // the first triangle and the last
  textures.quantum = 0.25;
  textures.isKnown = {false, false, false, true, false, false};
  textures.numbers = {0};
  textures.offsets = {2, 4, 4, 0, -2, 0, 0, -4, 0, 0};
  Qv3DTessData record;
  ASSERT_EQ(0, Read(stored, record));
  // The first pair is 2 4 times 0.25, or (0.5 1). The second adds (1 0) to it. The third adds
  // (-0.5 0) to the mean (1 1) of both and is (0.5 1) again. The fourth is known and repeats (1.5
  // 1) of its vertex, and the mean starts over with it in the new triangle.
  EXPECT_EQ((Floats{0.5f, 1, 1.5f, 1, 0.5f, 1, 1.5f, 1, 1.5f, 0, 1.5f, 0.5f}),
            All(record.TextureUV()));
  // Corners of face 1 have three indexes, with the texture between normal and point; those of face
  // 0 still have two.
  EXPECT_EQ((Indexes{9, 0, 15, 9, 12, 6, 18, 6, 21, 9,  24, 3,  //
                     0, 0, 0,  6, 4,  6, 3,  2, 3,  27, 6,  3, 30, 8, 9, 33, 10, 0}),
            All(record.TriangleIndices()));
  EXPECT_EQ(0x0002, record.FaceTessData()[0].UsedEntities());
  EXPECT_EQ(0x0200, record.FaceTessData()[1].UsedEntities());
  EXPECT_EQ(1, record.FaceTessData()[1].NumberOfUVCoordinates());

  // Plain values.  Vertex 0 gets its coordinates twice, and the last triangle names the second.
  textures.slots.clear();
  textures.quantum = 0;
  textures.isKnown = {false, false, false, false, true, false, true, true, true, true, true, true};
  // A number counts within the pairs of its own vertex, not of the mesh. So the last 1 means the
  // second pair of vertex 0, and the zeros before it mean the first pairs of several vertices.
  textures.numbers = {0, 0, 0, 0, 0, 0, 1};
  textures.values = {1, 1.5f, 2, 2, 3, 3, 1, 1.5f, 4, 4};
  Qv3DTessData plain;
  ASSERT_EQ(0, Read(stored, plain));
  EXPECT_EQ(
      (Floats{1, 1.5f, 2, 2, 3, 3, 1, 1.5f, 3, 3, 4, 4, 3, 3, 4, 4, 2, 2, 2, 2, 4, 4, 1, 1.5f}),
      All(plain.TextureUV()));
}

TEST(XKQv3DTessDataReader, GivesFacesTheirLook) {
  PrcCompressedTriangles stored = Tetrahedron();
  stored.colored = {false, true};
  for (int corner = 0; corner < 6; ++corner) {
    // Five bytes for each corner, the flag first. The flags run from 1 to 6 here, to show that the
    // record takes just the first one and stores it as 1.
    for (const int byte : {1, 10, 20, 30, 40}) stored.colors.push_back(byte + corner);
  }
  // Face 0 takes one style for its two triangles, face 1 one for each. In the order of the walk,
  // style 2 goes to face 1, 1 to face 0, and 3 to face 1 again.
  stored.styleForEachTriangle = {false, true};
  stored.styles = {2, 1, 3};  // the third triangle looks like the second
  stored.behaviours = {0, 200};
  RecordReader reader(stored.Body());
  // Styles count from 1, so that 2 finds the second entry, 80.
  for (const int style : {70, 80, 90}) reader.Helper().GraphicsMaps().LineStyles().Add(style);
  Qv3DTessData record;
  ASSERT_EQ(0, record.DeserializeCompact(reader));

  const QvFaceTessData &plain = record.FaceTessData()[0], &colored = record.FaceTessData()[1];
  EXPECT_FALSE(plain.HasPointsColors());
  EXPECT_EQ((std::vector<unsigned char>{1,  10, 20, 30, 40, 12, 22, 32, 42, 11, 21, 31, 41,  //
                                        13, 23, 33, 43, 14, 24, 34, 44, 15, 25, 35, 45}),
            All(colored.ArrayPointsColor()));
  EXPECT_EQ((std::vector<unsigned short>{70}), All(plain.EntitiesInitialLineAttr()));
  EXPECT_EQ((std::vector<unsigned short>{80, 90}), All(colored.EntitiesInitialLineAttr()));
  EXPECT_EQ(0, plain.Behaviour());
  EXPECT_EQ(200, colored.Behaviour());
}

TEST(XKQv3DTessDataReader, GivesBackMeshes) {
  const struct {
    const char* what;
    PrcShape mesh;
  } cases[] = {
      {"box", PrcBox(1, 2, 3)},
      {"cylinder", PrcCylinder(5, 20, 36)},
      {"torus", PrcTorus(10, 3, 40, 24)},
      {"torus with bumps", PrcTorus(10, 3, 40, 24, 0.3)},
      {"torus with holes", Pierced(PrcTorus(10, 3, 40, 24))},
      {"umbrella", PrcUmbrella(10, 2, 200)},
      {"ball", PrcBall(10, 100, 50)},  // large enough for errors to grow from point to point
  };
  for (const auto& c : cases) {
    for (const unsigned normalBits : {8, 15}) {
      for (const bool goesOn : {true, false}) {
        for (const bool asBlocks : {true, false}) {
          // A failed ASSERT ends just the call of ExpectSame, and the loops go on; the trace tells
          // which combination it was.
          SCOPED_TRACE(testing::Message()
                       << c.what << ' ' << normalBits << ' ' << goesOn << ' ' << asBlocks);
          PrcCompression compression;
          compression.normalBits = normalBits;
          compression.goesOn = goesOn;
          ExpectSame(c.mesh, compression, asBlocks);
        }
      }
    }
  }
}

TEST(XKQv3DTessDataReader, RefusesWhatMakesNoMesh) {
  using Stored = PrcCompressedTriangles;
  const struct {
    const char* what;
    void (*damage)(Stored&);
  } cases[] = {
      {"a third triangle on an edge",
       [](Stored& s) {
         // Three vertices are left, and three triangles are laid on the same ones, so that each
         // edge is asked to take a third.
         s.offsets.resize(9);
         s.isKnown = {false, false, false, true, true, true, true, true, true};
         s.known = {0, 1, 2, 0, 1, 2};
         s.continuations = {0, 0, 0, 0};
       }},
      {"a vertex that comes later",
       [](Stored& s) {
         // The body has vertices 0 to 3, so there is no vertex 4 when the third triangle asks for
         // it.
         s.known = {4, 0};
       }},
      {"a vertex before the first",
       [](Stored& s) {
         s.known = {1, -1};
       }},
      {"fewer faces than triangles", [](Stored& s) { s.faces.pop_back(); }},
      {"fewer continuations than triangles", [](Stored& s) { s.continuations.pop_back(); }},
      {"fewer corners than vertices",
       [](Stored& s) {
         // The walk needs six flags here and finds three.
         s.isKnown = {false, false, false}, s.known = {};
       }},
      {"fewer styles than faces", [](Stored& s) { s.styles = {1}; }},
      {"half a colour",
       [](Stored& s) {
         // Four triangles with three corners of five bytes need 60 bytes, one more than there are.
         s.colored = {true, true};
         s.colors.assign(59, 1);
       }},
      {"no texture coordinates", [](Stored& s) { s.textures.emplace(); }},
      {"vertices in one place",
       [](Stored& s) { s.offsets = {0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1}; }},
      {"coordinates beyond all measure", [](Stored& s) { s.quantum = 1e300; }},
      {"no normals", [](Stored& s) { s.recalculateNormals = false; }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Stored stored = Tetrahedron();
    c.damage(stored);
    RecordReader reader(stored.Body());
    Qv3DTessData record;
    EXPECT_EQ(-1, record.DeserializeCompact(reader));
    // The lists were passed to their end though they make no mesh. A caller can tell this from
    // damage, where the reader keeps an error, as the next test expects.
    EXPECT_EQ(0, reader->LastError()) << "what follows it can be read";
    EXPECT_EQ(0u, record.GetNumberOfFacets());
  }
}

TEST(XKQv3DTessDataReader, RefusesWrongNumbers) {
  using Stored = PrcCompressedTriangles;
  const struct {
    const char* what;
    void (*damage)(Stored&);
  } cases[] = {
      {"a face without end",
       [](Stored& s) {
         s.faces[2] = 0x7FFFFFFF, s.styles = {1, 1};
       }},
      {"a negative face",
       [](Stored& s) {
         s.faces = {0, -1, 0, 0};
       }},
      {"no bits for normals", [](Stored& s) { s.recalculateNormals = false, s.normalBits = 0; }},
      {"16 bits for normals", [](Stored& s) { s.recalculateNormals = false, s.normalBits = 16; }},
      {"fewer old vertices than corners say", [](Stored& s) { s.known.pop_back(); }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Stored stored = Tetrahedron();
    stored.asBlocks = false;
    c.damage(stored);
    RecordReader reader(stored.Body());
    Qv3DTessData record;
    EXPECT_EQ(-1, record.DeserializeCompact(reader));
    EXPECT_NE(0, reader->LastError());
  }
}

// Ends the data anywhere, and makes each count a false one.
TEST(XKQv3DTessDataReader, RefusesDamagedData) {
  for (const bool asBlocks : {true, false}) {
    PrcCompressedTriangles stored = PrcCompression().Compress(PrcBox(1, 2, 3));
    stored.asBlocks = asBlocks;
    // Texture is added by hand, to have its lists damaged too: 36 corners, none of them known,
    // with two offsets each.
    stored.textures.emplace().isKnown.assign(36, false);
    stored.textures->quantum = 1;
    stored.textures->offsets.assign(72, 3);
    const std::vector<unsigned char> bytes = stored.Body();
    // Ends at two bytes short of the whole. Nothing is expected of a body that lacks just its last
    // byte.
    for (std::size_t size = 0; size + 1 < bytes.size(); ++size) {
      RecordReader reader({bytes.begin(), bytes.begin() + size});
      EXPECT_EQ(-1, Qv3DTessData().DeserializeCompact(reader)) << size;
    }
    // Written once unharmed to learn how many numbers there are, so that each can be falsified in
    // a run of its own.
    PrcWriter sound;
    stored.WriteBody(sound);
    for (std::size_t i = 0; i < sound.NumberCount(); ++i) {
      PrcWriter out;
      out.Falsify(i, 0xFFFFFFFF);
      stored.WriteBody(out);
      RecordReader reader(out.Bytes());
      const int status = Qv3DTessData().DeserializeCompact(reader);
      // A false number need not make the data unreadable, so either answer will do; what matters
      // is that the call comes back with one of them.
      EXPECT_TRUE(status == -1 || status == 0) << i;
    }
  }
}

TEST(XKQv3DTessDataReader, LetsAMeshFailAlone) {
  PrcCompressedTriangles stored = Tetrahedron();
  stored.known = {4, 0};
  PrcWriter out;
  stored.Write(out);
  Tetrahedron().Write(out);
  RecordReader reader(out.Bytes());
  QvPtr<QvBaseTessData> damaged, sound;
  // The damaged mesh counts as read, but is empty. The reader must stand right behind its data, or
  // the second mesh could not be read.
  ASSERT_EQ(1, reader->DeserializeQvTessData2(damaged));
  EXPECT_EQ(0u, damaged->GetNumberOfFacets());
  EXPECT_NE(0, reader->LastError()) << "the user hears of it";
  ASSERT_EQ(1, reader->DeserializeQvTessData2(sound));
  EXPECT_EQ(4u, sound->GetNumberOfFacets());
  EXPECT_TRUE(sound->TessIsPrc());
}
