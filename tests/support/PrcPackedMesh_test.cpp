// Any list of triangles can be packed into the highly compressed form, and comes back the same.
#include "tests/support/PrcPackedMesh.h"

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRep_Tool.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <gtest/gtest.h>

#include <cmath>
#include <map>

#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/QvTessDataIteratorTriangleNormal.h"
#include "tests/support/PlainMesh.h"
#include "tests/support/Random.h"
#include "tests/support/RecordReader.h"

namespace {

// Both the packing step and FindFirst's tolerance use this quantum, so changing it here moves both
// together. MakeHeap also derives its smallest sides and heights from it, and MakeTexturedStrip's
// small jump of 0.0004 lies below it.
constexpr double kQuantum = 0.001;

// Holds what is read against the mesh that was packed.
class Judge {
 public:
  // Walks the corners in the mesh's order and notes where each one's texture and colour begin,
  // since neither list has a fixed stride: faces without them contribute nothing, and a colour
  // takes 4 or 5 bytes. With flags 1, 0, 0 the colours begin at 0, 5 and 9. Corners of a face
  // without colours get an offset too, but ExpectColor returns before using it.
  Judge(const XKTessPlainMesh& plain, const PrcPackedMesh& packed, const XKTessNeighbors& mesh)
      : m_plain(plain), m_packed(packed), m_mesh(mesh) {
    int texture = 0;
    std::size_t color = 0;
    for (const XKTessPlainMesh::Face& face : plain.faces) {
      for (unsigned i = 0; i < 3 * face.triangles; ++i) {
        m_textures.push_back(face.hasTexture ? texture++ : -1);
        m_colors.push_back(color);
        if (face.hasColors) color += plain.colors[color] & 1 ? 5 : 4;
      }
    }
  }

  // Triangles may come back in another order and begin with another corner. Each one read is
  // therefore traced to its original through packed.triangles, marked as found, and compared
  // corner by corner. A second hit on the same original fails at once, and an original never hit
  // fails at the end.
  void ExpectSame(const Qv3DTessData& record) {
    std::vector<bool> isFound(m_mesh.TriangleCount());
    for (unsigned i = 0; i < record.FaceTessData().GetSize(); ++i) {
      const QvFaceTessData& face = record.FaceTessData()[i];
      QvTessDataIteratorTriangleNormal triangles(face, record, 0xFFFF, /*allUV=*/true);
      // Holds two offsets into float arrays for each corner: places[2 * c] into the coordinates
      // and places[2 * c + 1] into the normals. A triangle has 3 normals of 3 floats, so the first
      // corner's normal offset divided by 9 gives its number in the walk: offset 18 means triangle
      // 2.
      int places[6];
      const unsigned* textures[3];
      const unsigned char* colors[3];
      // The count k starts again with each face, because ExpectStyle uses it as an index into that
      // face's own list of styles.
      for (unsigned k = 0; !QvFailed(triangles.GetNext(places, textures, colors)); ++k) {
        // The normals lie in the order of the walk.
        const int triangle = m_packed.triangles.at(places[1] / 9);
        ASSERT_FALSE(isFound[triangle]);
        isFound[triangle] = true;
        // Without faces in the mesh, everything must lie in the record's face 0. Otherwise the
        // face numbers must agree, so a face without triangles still has to keep its place in the
        // record.
        ASSERT_EQ(m_plain.hasFaces ? m_mesh.FaceOf(triangle) : 0, static_cast<int>(i));
        ExpectStyle(face, triangle, k);
        const int first = FindFirst(record, places, triangle);
        ASSERT_GE(first, 0) << "triangle " << triangle;
        for (int c = 0; c < 3; ++c) {
          // Corner c as read is corner (first + c) % 3 as given. With first = 2, the corners read
          // as 0, 1, 2 are the given 2, 0, 1.
          const int corner = 3 * triangle + (first + c) % 3;
          ExpectNormal(record.Normals().begin() + places[2 * c + 1], corner);
          ExpectTexture(textures[c] ? record.TextureUV().begin() + *textures[c] : nullptr, corner);
          ExpectColor(colors[c], face.ColorStride(), corner);
        }
      }
    }
    // The check in the loop rules out duplicates; this one rules out triangles that were lost.
    EXPECT_EQ(isFound, std::vector<bool>(isFound.size(), true));
  }

 private:
  // The corner of the mesh's triangle with which the one that was read begins; -1 when it is
  // another one, or turned the other way.
  int FindFirst(const Qv3DTessData& record, const int (&places)[6], int triangle) const {
    // Tries just the three cyclic shifts, which keep the sense of rotation. A mirrored order such
    // as 0, 2, 1 matches none of them, unless corners lie closer together than the tolerance can
    // tell apart.
    for (int first = 0; first < 3; ++first) {
      const auto isNear = [&](int c) {
        const float* read = record.Coords().begin() + places[2 * c];
        const int given = m_plain.triangles[3 * triangle + (first + c) % 3];
        // If rounding moves each coordinate by at most half a quantum, a point moves by at most
        // sqrt(3) / 2 = 0.866 quanta. The factor 0.9 leaves a little room for the conversion to
        // float.
        return m_plain.points[given].Distance({read[0], read[1], read[2]}) <= 0.9 * kQuantum;
      };
      if (isNear(0) && isNear(1) && isNear(2)) return first;
    }
    return -1;
  }

  // Style s of the mesh counts from 1 in the table that ExpectThereAndBack fills with 71 to 79,
  // hence 70 + s. A list with a single entry holds for the whole face; a longer one has an entry
  // for each triangle, in the order of the walk.
  void ExpectStyle(const QvFaceTessData& face, int triangle, unsigned number) const {
    const QvTArray<unsigned short>& styles = face.EntitiesInitialLineAttr();
    if (m_plain.styles.empty()) return;
    ASSERT_GT(styles.GetSize(), 0u);
    ASSERT_EQ(70 + m_plain.styles[triangle], styles[styles.GetSize() == 1 ? 0 : number]);
  }

  // Compares directions, not lengths, as MeshOf does not normalize the normals it computes from
  // points. The step is the diagonal of a grid cell when a right angle is divided into 2^bits - 1
  // parts: with 4 bits, 90 / 15 = 6 degrees, times sqrt(2) about 8.5. Points without several
  // normals are allowed three such steps, about 25.5 degrees.
  void ExpectNormal(const float* read, int corner) const {
    const bool hasSeveral = m_mesh.Vertex(m_mesh.VertexAt(corner)).normals.hasSeveral;
    const double step = 1.4142136 * M_PI / 2 / ((1 << m_packed.normalBits) - 1);
    // Starts beyond pi, so that a call which leaves the angle unset cannot pass the limit below.
    double angle = 10;
    ASSERT_EQ(kStatusOk, m_plain.normals[corner].Angle({read[0], read[1], read[2]}, angle));
    ASSERT_LE(angle, (hasSeveral ? 1 : 3) * step + 1e-6);
  }

  // A corner must have coordinates in the record exactly when it has them in the mesh. With a
  // quantum of 0 they must equal the given ones converted to float; otherwise each may be off by
  // one quantum, plus a thousandth of it for rounding.
  void ExpectTexture(const float* read, int corner) const {
    ASSERT_EQ(m_textures[corner] < 0, read == nullptr);
    if (!read) return;
    const QvgVector2d& given = m_plain.textures[m_textures[corner]];
    if (m_packed.textureQuantum == 0) {
      ASSERT_EQ(static_cast<float>(given.x), read[0]);
      ASSERT_EQ(static_cast<float>(given.y), read[1]);
    } else {
      ASSERT_NEAR(given.x, read[0], 1.001 * m_packed.textureQuantum);
      ASSERT_NEAR(given.y, read[1], 1.001 * m_packed.textureQuantum);
    }
  }

  // A given colour is a flag byte, then red, green and blue, then an alpha if the flag's lowest
  // bit is set. FaceOf can be negative for a mesh without faces, whose colours are described by
  // its face 0.
  void ExpectColor(const unsigned char* read, unsigned stride, int corner) const {
    const int face = std::max(m_mesh.FaceOf(corner / 3), 0);
    ASSERT_EQ(m_plain.faces[face].hasColors, read != nullptr);
    if (!read) return;
    const unsigned char* given = m_plain.colors.data() + m_colors[corner];
    ASSERT_TRUE(std::equal(given + 1, given + 4, read));
    // One alpha gives the whole face one.
    const int alpha = given[0] & 1 ? given[4] : 255;
    // A colour without alpha counts as 255 on either side. If a face holds one colour with alpha
    // 128 and one without, the stride is 4 and the second must read 255; with a stride of 3, every
    // given alpha must have been 255.
    ASSERT_EQ(alpha, stride == 4 ? read[3] : 255);
  }

  // The three references are not owned: the mesh, the packing and the neighbors must outlive the
  // judge.
  const XKTessPlainMesh& m_plain;
  const PrcPackedMesh& m_packed;
  const XKTessNeighbors& m_mesh;
  std::vector<int> m_textures;         // of each corner; -1 for none
  std::vector<std::size_t> m_colors;  // likewise, where it begins
};

// Takes the packing by value, so the caller's settings stay as they are while the quantum is set
// here. Pack has to run before the judge is asked, because the judge looks up packed.triangles,
// which no test fills in itself.
void ExpectThereAndBack(const XKTessPlainMesh& plain, PrcPackedMesh packed = {}) {
  packed.quantum = kQuantum;
  XKTessNeighbors mesh;
  ASSERT_EQ(kStatusOk, mesh.Create(plain));
  RecordReader reader(packed.Pack(mesh).Body());
  // MakeHeap draws styles from 1 to 9, and these nine entries give each a value that differs from
  // its number. A style number passed through without a look-up would thus be noticed.
  for (int style = 71; style < 80; ++style) reader.Helper().GraphicsMaps().LineStyles().Add(style);
  Qv3DTessData record;
  ASSERT_EQ(0, record.DeserializeCompact(reader));
  Judge(plain, packed, mesh).ExpectSame(record);
}

// With the normals of the triangles, all in one face.
XKTessPlainMesh MeshOf(const std::vector<PrcPt>& points, const std::vector<int>& triangles) {
  XKTessPlainMesh mesh;
  mesh.points = points;
  mesh.triangles = triangles;
  for (std::size_t i = 0; i < triangles.size(); i += 3) {
    const PrcPt& a = points[triangles[i]];
    // The cross product follows the order of the corners: (0, 0, 0), (1, 0, 0), (0, 1, 0) gives
    // (0, 0, 1). Its length is twice the area, and it is repeated for the three corners.
    const PrcPt normal = (points[triangles[i + 1]] - a) * (points[triangles[i + 2]] - a);
    mesh.normals.insert(mesh.normals.end(), 3, normal);
  }
  mesh.faces = {{static_cast<unsigned>(triangles.size() / 3)}};
  return mesh;
}

// Faces share the points along their edges.
XKTessPlainMesh MeshOf(const TopoDS_Shape& shape) {
  // Stores a triangulation in each face of the shape, which the loop below picks up. The deviation
  // of 0.05 is absolute, and 0.3 is an angle in radians.
  BRepMesh_IncrementalMesh(shape, 0.05, /*isRelative=*/false, 0.3);
  XKTessPlainMesh mesh;
  // Each face has nodes of its own, so nodes on a common edge are merged by place, rounded to a
  // millionth. The key is whole numbers, since computed coordinates of the same place may differ
  // in their last digits.
  std::map<std::array<long, 3>, int> known;
  for (TopExp_Explorer faces(shape, TopAbs_FACE); faces.More(); faces.Next()) {
    TopLoc_Location location;
    const Handle(Poly_Triangulation) found =
        BRep_Tool::Triangulation(TopoDS::Face(faces.Current()), location);
    // Normal() below needs normals in the triangulation, so they are computed before any is read.
    found->ComputeNormals();
    // The triangulation follows the surface, not the face. For a reversed face two nodes are
    // swapped, so that 1, 2, 3 becomes 1, 3, 2, and the normals are negated; doing one without the
    // other would set the normals against the triangles.
    const bool isReversed = faces.Current().Orientation() == TopAbs_REVERSED;
    mesh.faces.emplace_back();
    for (int i = 1; i <= found->NbTriangles(); ++i) {
      std::array<int, 3> nodes = {}, points = {};
      found->Triangle(i).Get(nodes[0], nodes[isReversed ? 2 : 1], nodes[isReversed ? 1 : 2]);
      for (int k = 0; k < 3; ++k) {
        const gp_Pnt p = found->Node(nodes[k]).Transformed(location);
        const std::array<long, 3> place = {std::lround(1e6 * p.X()), std::lround(1e6 * p.Y()),
                                           std::lround(1e6 * p.Z())};
        // A new place gets the current number of points as its index, which is how the next line
        // recognizes it. With 8 points known, a new one gets 8 and is appended; a known one gets
        // an index below 8.
        points[k] = known.emplace(place, mesh.points.size()).first->second;
        if (points[k] == static_cast<int>(mesh.points.size())) {
          mesh.points.emplace_back(p.X(), p.Y(), p.Z());
        }
      }
      // Merging can make two corners the same point. Such a triangle is left out before it is
      // counted, so the face's count still matches the corners that are added.
      if (points[0] == points[1] || points[1] == points[2] || points[2] == points[0]) continue;
      ++mesh.faces.back().triangles;
      for (int k = 0; k < 3; ++k) {
        const gp_Dir n = found->Normal(nodes[k]).Transformed(location);
        mesh.triangles.push_back(points[k]);
        mesh.normals.push_back((isReversed ? -1.0 : 1.0) * PrcPt(n.X(), n.Y(), n.Z()));
      }
    }
  }
  return mesh;
}

// The cross-section makes half a turn along the way, so after the full circle its two sides have
// changed places. For length 51 the last quad has a = 100, b = 101, c = 1, d = 0. Its triangle
// 100, 1, 0 and the first quad's 0, 3, 1 both run along their common edge from 1 to 0, where
// neighbors turned alike would run in opposite directions.
XKTessPlainMesh MakeMoebiusStrip(int length) {
  std::vector<PrcPt> points;
  std::vector<int> triangles;
  for (int i = 0; i < length; ++i) {
    const double turn = 2 * M_PI * i / length;
    for (const double side : {-1, 1}) {
      const double distance = 5 + side * std::cos(turn / 2);
      points.emplace_back(distance * std::cos(turn), distance * std::sin(turn),
                          side * std::sin(turn / 2));
    }
    const int a = 2 * i, b = a + 1;
    const bool isLast = i == length - 1;  // it leads to the other side of the first points
    const int c = isLast ? 1 : a + 2, d = isLast ? 0 : a + 3;
    triangles.insert(triangles.end(), {a, c, d, a, d, b});
  }
  return MeshOf(points, triangles);
}

// Pages on one edge, each a fan around its lower end.
XKTessPlainMesh MakeBook(int pages, int trianglesOfPage) {
  // These two points are the spine. The first triangle of every page contains both, so with 5
  // pages their edge belongs to 5 triangles.
  std::vector<PrcPt> points = {{0, 0, 0}, {0, 0, 1}};
  std::vector<int> triangles;
  for (int page = 0; page < pages; ++page) {
    int last = 1;
    for (int i = 1; i <= trianglesOfPage; ++i) {
      // The fan opens from the spine down to 1.5 radians away from it, stopping short of the
      // horizontal at pi / 2 = 1.57. Pages stand one radian apart.
      const double up = M_PI / 2 - i * 1.5 / trianglesOfPage;
      // The third corner is the point appended below, so its index must be taken before the list
      // grows.
      triangles.insert(triangles.end(), {0, last, static_cast<int>(points.size())});
      last = static_cast<int>(points.size());
      points.emplace_back(std::cos(up) * std::cos(page), std::cos(up) * std::sin(page),
                          std::sin(up));
    }
  }
  return MeshOf(points, triangles);
}

XKTessPlainMesh MakeCubesOnACorner() {
  PrcShape cubes = PrcBox(1, 1, 1);
  // A copy is needed, because the loops read the first cube while points and triangles are added
  // to the other.
  const PrcShape one = cubes;
  for (unsigned i = 0; i < 7; ++i) {  // the last corner is the other one's first
    const PrcPoint& p = one.points[i];
    cubes.AddPoint(p[0] - 1, p[1] - 1, p[2] - 1);
  }
  for (std::size_t i = 0; i < one.triangles.size(); ++i) {
    auto corners = one.triangles[i];
    // The second cube's points 0 to 6 become 8 to 14, and its point 7 is the first cube's point 0.
    // Corner 3 thus becomes 11, and the cubes share a point but no edge.
    for (unsigned& corner : corners) corner = corner == 7 ? 0 : corner + 8;
    const PrcPoint& normal = one.normals[3 * i];
    cubes.AddTriangle(6 + one.faces[i], corners, {normal, normal, normal});
  }
  return PlainMesh(cubes);
}

// Few points with many triangles between them: most edges have more than two.  Each face has its
// own look.
XKTessPlainMesh MakeHeap(Random& random) {
  std::vector<PrcPt> points;
  std::vector<int> triangles;
  // Small heaps span few quanta, so rounding matters much more in them than in large ones.
  const double size = random.Whole(15, 1000) * kQuantum;
  for (int i = random.Whole(5, 15); i >= 0; --i) points.emplace_back(random.Vector(-size, size));
  for (int i = 0; i < 60; ++i) {
    std::array<int, 3> corners = {};
    // Corners are drawn independently and may repeat. A repeated corner gives a side of length 0,
    // which the test for short sides drops.
    for (int& corner : corners) corner = random.Whole(0, static_cast<int>(points.size()) - 1);
    const PrcPt &a = points[corners[0]], &b = points[corners[1]], &c = points[corners[2]];
    const double sides[] = {a.Distance(b), b.Distance(c), c.Distance(a)};
    // The cross product's length is the longest side times the height above it, so the second
    // condition drops triangles less than 3 quanta high. With a longest side of 0.1 and a height
    // of 0.002, 0.0002 is below 0.0003. The shortest side of 10 quanta also keeps corners far
    // enough apart for FindFirst to tell them apart.
    const double longest = *std::max_element(sides, sides + 3);
    // A needle would lose its area where points are rounded.
    if (*std::min_element(sides, sides + 3) < 10 * kQuantum ||
        ((b - a) * (c - a)).length() < 3 * kQuantum * longest) {
      continue;
    }
    triangles.insert(triangles.end(), corners.begin(), corners.end());
  }
  XKTessPlainMesh mesh = MeshOf(points, triangles);
  // Normals are brought to length 1 first, so that the shift tilts those of large and small
  // triangles alike. Corners get shifts of their own, which gives one point several normals.
  for (PrcPt& normal : mesh.normals) {
    normal.normalize();
    normal += random.Vector(-0.2, 0.2);
  }
  mesh.faces.clear();
  mesh.hasFaces = random.Whole(0, 3) > 0;
  const unsigned count = static_cast<unsigned>(triangles.size() / 3);
  for (unsigned next = 0; next < count;) {
    XKTessPlainMesh::Face& face = mesh.faces.emplace_back();
    // The count may be 0, which makes an empty face and lets the loop draw again. The cap at count
    // - next makes the faces add up to exactly the triangles there are; without faces, the first
    // pass takes them all.
    face.triangles = mesh.hasFaces ? std::min<unsigned>(random.Whole(0, 20), count - next) : count;
    next += face.triangles;
    face.hasTexture = random.Whole(0, 1);
    face.hasColors = random.Whole(0, 1);
    for (unsigned i = 0; i < 3 * face.triangles; ++i) {
      if (face.hasTexture) {
        // Drawn in a statement of its own, since C++ does not fix the order in which arguments are
        // evaluated, and the sequence of random numbers would depend on it.
        const double u = random();
        mesh.textures.emplace_back(u, random());
      }
      if (!face.hasColors) continue;
      const bool hasAlpha = random.Whole(0, 1);
      // The flag goes before the components and decides whether 3 or 4 follow, which is the layout
      // that Judge steps through.
      mesh.colors.push_back(hasAlpha);
      for (int k = 0; k < 3 + hasAlpha; ++k) mesh.colors.push_back(random.Whole(0, 255));
    }
    // A face is either of one style throughout or mixed, so that both forms of the list in
    // ExpectStyle can occur.
    const bool isStriped = random.Whole(0, 1);
    for (unsigned i = 0; i < face.triangles; ++i) {
      mesh.styles.push_back(isStriped ? random.Whole(1, 9) : 5);
    }
  }
  return mesh;
}

// Flat, with a seam at every fifth point.  There some corners have coordinates that are hardly
// others.
XKTessPlainMesh MakeTexturedStrip(int length) {
  std::vector<PrcPt> points = {{0, 0, 0}, {0, 1, 0}};
  std::vector<int> triangles;
  for (int i = 0; i < length; ++i) {
    // The integer division is meant: points 2, 3, 4 lie at (1, 0), (1, 1), (2, 0).
    points.emplace_back(1 + i / 2, i % 2, 0);
    // Every second triangle swaps its last two corners, 0, 1, 2 and then 1, 3, 2, so that all turn
    // the same way.
    triangles.insert(triangles.end(), {i, i + 1 + i % 2, i + 2 - i % 2});
  }
  XKTessPlainMesh mesh = MeshOf(points, triangles);
  mesh.faces[0].hasTexture = true;
  for (std::size_t i = 0; i < triangles.size(); ++i) {
    const int point = triangles[i];
    // Triangle i begins with point i, so this picks one corner among the triangles around a point
    // and leaves the others as they are.
    const bool isBehindSeam = point % 5 == 0 && static_cast<int>(i / 3) == point;
    // Point 10 jumps by 0.5, a plain seam. Point 5 jumps by 0.0004, which is less than a quantum
    // of 0.001 but must survive when the quantum is 0.
    const double jump = !isBehindSeam ? 0 : point % 10 == 0 ? 0.5 : 0.0004;
    mesh.textures.emplace_back(0.01 * point + std::sin(0.37 * point) + jump, std::cos(point));
  }
  return mesh;
}

}  // namespace

TEST(PrcPackedMesh, ComesBackTheSame) {
  const TopoDS_Shape box = BRepPrimAPI_MakeBox(10, 8, 6).Shape();
  BRepFilletAPI_MakeFillet rounded(box);
  for (TopExp_Explorer edges(box, TopAbs_EDGE); edges.More(); edges.Next()) {
    rounded.Add(1, TopoDS::Edge(edges.Current()));
  }
  // The cylinder begins at the center of the ball and reaches far beyond it, so the hole opens on
  // one side.
  const TopoDS_Shape hole = BRepPrimAPI_MakeCylinder(2, 20).Shape();
  const struct {
    const char* what;
    XKTessPlainMesh mesh;
  } cases[] = {
      {"a rounded box", MeshOf(rounded.Shape())},
      {"a ball with a hole", MeshOf(BRepAlgoAPI_Cut(BRepPrimAPI_MakeSphere(5), hole).Shape())},
      {"a cone", MeshOf(BRepPrimAPI_MakeCone(5, 0, 7).Shape())},
      {"a ring of 40,000 triangles", PlainMesh(PrcTorus(100, 30, 200, 100, 0.1))},
      {"a Moebius strip", MakeMoebiusStrip(51)},
      {"a book of triangles", MakeBook(5, 1)},
      {"a book of fans", MakeBook(5, 7)},
      {"cubes with one common corner", MakeCubesOnACorner()},
  };
  for (const auto& c : cases) {
    // The allowed angle in ExpectNormal shrinks with the bits, so every shape is held to a coarse,
    // a middle and a fine limit.
    for (const int bits : {4, 10, 15}) {
      SCOPED_TRACE(testing::Message() << c.what << ", normals of " << bits << " bits");
      PrcPackedMesh packed;
      packed.normalBits = bits;
      ExpectThereAndBack(c.mesh, packed);
    }
  }
}

TEST(PrcPackedMesh, HoldsRandomHeaps) {
  Random random;
  // Stops at the first heap that fails, so its number in the trace is not buried under later
  // failures.
  for (int i = 0; i < 1000 && !testing::Test::HasFailure(); ++i) {
    SCOPED_TRACE(i);
    const XKTessPlainMesh heap = MakeHeap(random);
    if (heap.triangles.empty()) continue;
    PrcPackedMesh packed;
    packed.normalBits = random.Whole(5, 15);
    // Odd rounds demand exact texture coordinates; even ones keep the default quantum.
    if (i % 2) packed.textureQuantum = 0;
    ExpectThereAndBack(heap, packed);
  }
}

TEST(PrcPackedMesh, KeepsTexturesAtSeams) {
  // The same strip is packed with rounded and with exact coordinates, as its small jumps vanish
  // within the first tolerance but not within the second.
  for (const double quantum : {0.001, 0.0}) {
    SCOPED_TRACE(quantum);
    PrcPackedMesh packed;
    packed.textureQuantum = quantum;
    ExpectThereAndBack(MakeTexturedStrip(10'000), packed);
  }
}
