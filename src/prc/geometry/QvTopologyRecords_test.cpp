/*
 * Builds small exact bodies, writes them as files and reads them back through ModelReader, so the
 * topology records are tested as part of a whole file. The first test compares areas of meshed
 * faces with values known from geometry, the second puts one part into two places, and the third
 * measures what reading takes from theRecordBytes. That budget is shared state, so the third test
 * replaces it for the length of each case.
 */
#include "prc/geometry/QvTopologyRecords.h"

#include <gtest/gtest.h>

#include "brep/QvBrepData.h"
#include "brep/QvCoEdge.h"
#include "brep/QvFace.h"
#include "brep/QvLoop.h"
#include "foundation/QvBudget.h"
#include "foundation/QvLimits.h"
#include "foundation/QvScopedValue.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvPartDefinition.h"
#include "tests/support/MeshedBody.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcGeometry.h"

using PrcExact::Ptr;

namespace {

constexpr double kTurn = PrcExact::kTurn;

// The body of the first item of a file that was read.
QvBrepData* FirstBody(const ModelReader& read) {
  // Works for files with at least one occurrence whose part begins with a brep model. The body may
  // still be null, so tests check the result before using it.
  const auto& item = read.model->ProductOccurences()[0]->Part()->RepresentationItems()[0];
  return QvCast<QvBrepModel>(item.Value())->BrepData();
}

// Each call makes a new edge with its own two vertices, so two calls never share one.
Ptr LineEdge() {
  return PrcExact::Edge(PrcExact::Line(), PrcExact::Vertex({0, 0, 0}), PrcExact::Vertex({1, 0, 0}));
}

}  // namespace

// Its outer loop is counted, but not stored.
TEST(TopologyRecords, AFaceCanBeBoundedByItsSurface) {
  // The hole is a circle of radius 0.25, whose area is pi / 16, and that is a full turn divided by
  // 32.
  constexpr double kHole = kTurn / 32;  // in the parameter plane
  const struct {
    const char* what;
    Ptr surface;
    // A plane has four sides, a cylinder or cone two rims and a seam, a torus two seams. On the
    // sphere one seam remains, as the other sides shrink to the poles.
    unsigned edges;
    // For the cone the radius grows from 1 to 2 over a slant of sqrt(2), so the area is the mean
    // radius 1.5 times sqrt(2) times a full turn.
    double area;
    PrcPoint middleOfHole;  // in the parameter plane
    // The hole's area in the parameter plane, scaled by the surface at its middle. On the torus
    // that is the outer radius 3 + 1 = 4.
    double areaOfHole;
  } cases[] = {
      {"plane", PrcExact::Plane({{0, 0}, {2, 1}}), 4, 2, {1, 0.5}, kHole},
      {"cylinder", PrcExact::Cylinder(1, {{0, 0}, {kTurn, 1}}), 3, kTurn, {2, 0.5}, kHole},
      {"cone", PrcExact::Cone(1, kTurn / 8, {{0, 0}, {kTurn, 1}}), 3, 1.5 * M_SQRT2 * kTurn,
       {2, 0.5}, 1.5 * M_SQRT2 * kHole},
      {"torus", PrcExact::Torus(3, 1, {{0, 0}, {kTurn, kTurn}}), 2, 3 * kTurn * kTurn, {2, 0},
       4 * kHole},
      {"sphere", PrcExact::Sphere(1, {{0, -kTurn / 4}, {kTurn, kTurn / 4}}), 1, 2 * kTurn, {2, 0},
       kHole},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // No loops and place 0: the place equals the count, which asks for the boundary of the
    // surface.
    const ModelReader read(PrcExact::FileOf({PrcExact::Sheet({PrcExact::Face(c.surface, {}, 0)})}));
    ASSERT_TRUE(read.isRead && FirstBody(read));
    const QvFace& face = *FirstBody(read)->GetFace(0);
    ASSERT_EQ(1u, face.Loops().GetSize());
    QvSArray<QvPtr<QvEdge>> edges;
    FirstBody(read)->GetEdges(edges);
    EXPECT_EQ(c.edges, edges.GetSize());
    EXPECT_NEAR(c.area, MeshedBody(*FirstBody(read), MeshSettings(0.001)).Area(), 0.001 * c.area);

    // The rim is drawn in the parameter plane and laid on the surface, so one circle serves all
    // five shapes.
    const Ptr circle = PrcExact::In2d(PrcExact::Circle(0.25));
    circle->placement = PrcPlacement::At(c.middleOfHole);
    const Ptr rim = PrcExact::Edge(
        PrcExact::CurveOnSurface(circle, c.surface, 0.001, {0, kTurn}), {}, {});
    const Ptr hole = PrcExact::Loop({PrcExact::CoEdge(rim, {}, /*senseInLoop=*/0)});
    // One stored loop and place 1, so the boundary is added beside the hole and the area must
    // shrink by it.
    const ModelReader pierced(
        PrcExact::FileOf({PrcExact::Sheet({PrcExact::Face(c.surface, {hole}, 1)})}));
    ASSERT_TRUE(FirstBody(pierced));
    EXPECT_NEAR(c.area - c.areaOfHole,
                MeshedBody(*FirstBody(pierced), MeshSettings(0.001)).Area(), 0.001 * c.area);
  }
}

// What a file puts into two places stands in one, and nobody looks for it in the other.
TEST(TopologyRecords, PartsInTwoPlacesHarmNobody) {
  const Ptr plane = PrcExact::Plane({{0, 0}, {2, 1}});
  // A sense of 7 must not keep the file from being read.
  const Ptr coedge = PrcExact::CoEdge(LineEdge(), {}, /*senseInLoop=*/7);
  const Ptr first = PrcExact::Loop({coedge}),
            second = PrcExact::Loop({coedge, PrcExact::CoEdge(LineEdge())});
  // First one coedge in two loops, then one loop in two faces. Place 5 with a single loop is
  // neither a loop nor the boundary.
  for (const std::vector<Ptr>& faces :
       {std::vector<Ptr>{PrcExact::Face(plane, {first}), PrcExact::Face(plane, {second})},
        std::vector<Ptr>{PrcExact::Face(plane, {first}), PrcExact::Face(plane, {first}, 5)}}) {
    const ModelReader read(PrcExact::FileOf({PrcExact::Sheet(faces)}));
    EXPECT_TRUE(read.isRead);
    if (QvBrepData* body = FirstBody(read)) {
      for (unsigned int i = 0; i < body->FaceCount(); ++i) {
        // A loop that lost its coedge to another place must not remain in a face as an empty one.
        for (const auto& loop : body->GetFace(i)->Loops()) EXPECT_GT(loop->CoEdges().GetSize(), 0u);
      }
    }
  }
}

// Lists of a million equal entries take a kilobyte in a file, and naming one again takes some bits.
TEST(TopologyRecords, WhatIsReadPaysAndAgainForEachUse) {
  using namespace PrcExact;
  constexpr unsigned kMany = 1000, kUses = 50, kNumber = sizeof(double);
  const std::vector<PrcPoint> points(kMany);
  const auto sheetOf = [](const Ptr& surface, const std::vector<Ptr>& loops) {
    return Sheet({Face(surface, loops)});
  };
  const Ptr plane = Plane({{0, 0}, {2, 1}}), edge = Edge(Polyline(points), {}, {});
  const std::vector<std::pair<Ptr, int>> faces(kMany, {Face(plane, {}), 1});
  std::vector<Neighbours> coedges;
  // A thousand coedges of their own, all on the same edge.
  for (unsigned i = 0; i < kMany; ++i) coedges.push_back(CoEdge(edge));
  SampledFillet fillet;
  fillet.sections.resize(kMany);
  const struct {
    const char* what;
    Ptr body;
    // The lower bound is what the entries need at least, such as three numbers of 8 bytes for each
    // of 1000 points, 24000 in all. For the shared edge the upper bound matters: charging its
    // points at each coedge would come to 24 million.
    unsigned long long least, most;  // bytes
  } cases[] = {
      {"points", SingleWire(WireEdge(Polyline(points))), 3 * kNumber * kMany, 100 * kMany},
      {"poles and knots",
       sheetOf(SplineSurface(1, 1, 2, points, std::vector<double>(kMany), {0, 0, 1, 1}), {}),
       4 * kNumber * kMany, 100 * kMany},
      {"sections of a fillet", sheetOf(fillet.Make(), {}), 30 * kNumber * kMany, 1000 * kMany},
      {"loops", sheetOf(plane, std::vector<Ptr>(kMany, Loop({}))), kBytesOfRecord * kMany,
       2 * kBytesOfRecord * kMany},
      {"a loop, again and again", sheetOf(plane, std::vector<Ptr>(kUses, Loop(coedges))),
       kUses * kBytesOfRecord * kMany, 2 * kUses * kBytesOfRecord * kMany},
      {"a shell, again and again", Brep({Connex(std::vector<Ptr>(kUses, Shell(faces, false)))}),
       kUses * kBytesOfRecord * kMany, 2 * kUses * kBytesOfRecord * kMany},
      {"an edge that many share", sheetOf(plane, {Loop(coedges)}), kBytesOfRecord * kMany,
       2 * kBytesOfRecord * kMany},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    constexpr unsigned long long kAll = 1ULL << 40;
    // 2^40 bytes are more than any case takes, so nothing fails for lack of them, and the old
    // budget returns after each case.
    const QvScopedValue bytes(theRecordBytes.left, kAll);
    EXPECT_TRUE(ModelReader(FileOf({c.body})).isRead);
    EXPECT_LE(c.least, kAll - theRecordBytes.left);
    EXPECT_GE(c.most, kAll - theRecordBytes.left);
  }
}
