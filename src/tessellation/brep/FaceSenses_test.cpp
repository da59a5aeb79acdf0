/*
 * Builds bodies of unit cubes, some with a box as a hollow, wipes the senses of their faces,
 * meshes them and compares the signed volume with the expected one. A part left inside out
 * subtracts where it should add: two touching cubes would give 0 in place of 2. Normals are
 * checked against the winding of the triangles as well.
 */
#include "tessellation/brep/FaceSenses.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "tests/support/Bodies.h"
#include "tests/support/MeshedBody.h"

namespace {

using Cube = std::array<int, 3>;

/// The skin of some cubes, each 1 large.  When it is mirrored, all surfaces see them from inside.
QvPtr<QvBrepData> MakeSkin(const std::set<Cube>& cubes, bool isMirrored) {
  // Keyed by the corner before mirroring, so that faces which meet share a point: the two touching
  // cubes have 14 points, not 16.
  std::map<Cube, int> known;
  std::vector<QvgVector3d> points;
  std::vector<std::array<int, 4>> faces;
  for (int side = 0; side < 6; ++side) {
    for (const Cube& cube : cubes) {
      const int axis = side / 2, isFar = side % 2;
      Cube next = cube;
      next[axis] += isFar ? 1 : -1;
      // A side between two cubes lies inside the solid and is no skin.
      if (cubes.count(next)) continue;
      std::array<int, 4> face;
      for (int i = 0; i < 4; ++i) {
        Cube corner = cube;
        corner[axis] += isFar;
        // In the other two axes the corners run (0,0), (1,0), (1,1), (0,1), counterclockwise when
        // seen from the far side.
        corner[(axis + 1) % 3] += i == 1 || i == 2;
        corner[(axis + 2) % 3] += i >= 2;
        const auto [at, isNew] = known.emplace(corner, points.size());
        // 1 - x maps 0..1 onto itself, so the cube at the origin stays in place and still holds
        // the box, while the winding is reversed.
        const double x = isMirrored ? 1 - corner[0] : corner[0], y = corner[1], z = corner[2];
        if (isNew) points.push_back({x, y, z});
        // Near sides take the corners backwards, as they look the other way.
        face[isFar ? i : 3 - i] = at->second;
      }
      faces.push_back(face);
    }
  }
  return MakeBody(points, faces);
}

/// As an import shows it, with normals that look to the side from which triangles are seen.
double VolumeOf(QvBrepData& body) {
  QvArrayOfTessData records;
  EXPECT_EQ(0, TessellateFaces(body, MeshSettings(0.01), records));
  FaceSenses senses(body, records);
  for (unsigned int i = 0; i < records.GetNumberOfTessData(); ++i) {
    EXPECT_EQ(kStatusOk, DelaunayMesh(*body.GetFace(i)->Surface(), *records[i]));
  }
  senses.TurnOutwards();
  double volume = 0;
  const auto& pool = *QvCast<QvNormalizedPoolOfPoints>(records.PoolOfPoints().Value());
  for (unsigned int i = 0; i < records.GetNumberOfTessData(); ++i) {
    for (const QvTriangle& t : records[i]->SingleTriangles()) {
      const QvgVector3d a = pool.Point3d(t.PointIndex(0)), b = pool.Point3d(t.PointIndex(1)),
                        c = pool.Point3d(t.PointIndex(2));
      volume += a.dot(b * c) / 6;
      const float* const normal = pool.GetNormalAt(t.NormalIndex(0));
      // Fails when triangles are reversed without their normals, or a shared normal is reversed
      // twice.
      EXPECT_GT(((b - a) * (c - a)).dot({normal[0], normal[1], normal[2]}), 0);
    }
  }
  return volume;
}

}  // namespace

// Where files leave senses open: all of them, or all but the first.
TEST(FaceSenses, AllFacesLookOutwards) {
  const std::set<Cube> block = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  // Four faces meet in the edge at x = 1, y = 1, two of each cube, so it does not show which
  // belong together.
  const std::set<Cube> touching = {{0, 0, 1}, {1, 1, 1}};  // along an upright edge
  std::set<Cube> onPlate = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}};
  // The cubes hide two top squares of the plate, which MakeSkin leaves out; the volume is 6.
  onPlate.insert(touching.begin(), touching.end());
  const struct {
    const char* what;
    const std::set<Cube>& cubes;
    int hollow;  // its place among the shells
  } cases[] = {{"a block", block, -1},
               {"a block with a hollow", block, 1},
               {"a hollow in a block", block, 0},
               {"two cubes that touch", touching, -1},
               {"two cubes that touch, on one plate", onPlate, -1}};
  for (const auto& c : cases) {
    for (const bool isMirrored : {false, true}) {
      for (const bool isFirstTold : {false, true}) {
        SCOPED_TRACE(std::string(c.what) + (isMirrored ? ", mirrored" : "") +
                     (isFirstTold ? ", one face is told" : ""));
        const QvPtr<QvBrepData> skin = MakeSkin(c.cubes, isMirrored);
        const QvPtr<QvBrepData> box = MakeBox({0.1, 0.1, 0.1}, {0.6, 0.6, 0.6});
        // The body's own shell comes first. With the hollow in place 0, the outside can be found
        // by its size but not by its place.
        const QvPtr<QvBrepData> body = c.hollow == 0 ? box : skin;
        const QvPtr<QvConnex> connex = body->Connexes()[0];
        if (c.hollow >= 0) {
          connex->AddShell((c.hollow == 0 ? skin : box)->Connexes()[0]->Shells()[0]);
        }
        for (const QvPtr<QvShell>& shell : connex->Shells()) {
          for (unsigned int i = 0; i < shell->Faces().GetSize(); ++i) {
            shell->SetFaceAt(i, shell->Faces()[i], QvSense::kUnknown);
          }
        }
        // Only the first shell gets a told face. Where that shell is the hollow, the face must
        // look into it, against its surface.
        if (isFirstTold) {
          connex->Shells()[0]->SetFaceAt(
              0, body->GetFace(0),
              isMirrored || c.hollow == 0 ? QvSense::kOpposite : QvSense::kSame);
        }
        // The box has sides of 0.5 and takes away 0.125: the block of three gives 2.875, but 3.125
        // if its hollow were turned the wrong way.
        EXPECT_NEAR(c.cubes.size() - (c.hollow >= 0 ? 0.125 : 0.0), VolumeOf(*body), 1e-5);
      }
    }
  }
}
