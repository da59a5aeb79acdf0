#include <gtest/gtest.h>

#include <set>
#include <tuple>

#include "tests/support/ImportedScene.h"
#include "tests/support/MeshTruth.h"
#include "tests/support/PrcGeometry.h"
#include "tests/support/PrcShape.h"
#include "tests/support/Random.h"

// Each kind of surface, of boundary and of place shows as what it is, closed where it is a solid.
TEST(ExactBodies, AreShownAsTheyAre) {
  for (const std::string& name : BodyTruths::Names()) {
    SCOPED_TRACE(name);
    const BodyTruths truths(name);
    EXPECT_EQ("", SceneFault(truths, ImportedScene(truths.File())));
  }
}

// Other systems approximate the curves of the parameter plane: these run beside their edges, and at
// another speed.  Some state no tolerance.
TEST(ExactBodies, ShowHoweverRoughlyTheirEdgesAreDrawn) {
  for (const char* const name :
       {"rough/ball-untold", "rough/hollow", "rough/ring-untold", "rough/round",
        "rough/rounded-box", "rough/thread-speed", "rough/walls-speed"}) {
    SCOPED_TRACE(name);
    const BodyTruths truths(name);
    EXPECT_EQ("", SceneFault(truths, ImportedScene(truths.File())));
  }
}

// Four faces have one, and the others that of the body.
TEST(ExactBodies, ShowFacesInColorsOfTheirOwn) {
  ImportedScene scene(BodyTruths("face-colours").File());
  const headless::Mesh& mesh = *scene.Meshes().at(0);
  ASSERT_TRUE(mesh.faceMaterials);
  std::set<std::tuple<float, float, float>> colors;
  for (int i = 0; i < mesh.faceCount; ++i) {
    const plain::POINT3D color = mesh.faceMaterials[i]->GetDiffuse();
    colors.insert({color.x, color.y, color.z});
  }
  const std::set<std::tuple<float, float, float>> expected = {{0.9f, 0.1f, 0.1f},
                                                              {0.1f, 0.9f, 0.1f},
                                                              {0.1f, 0.1f, 0.9f},
                                                              {0.9f, 0.9f, 0.1f},
                                                              {0.4f, 0.55f, 0.75f}};
  EXPECT_EQ(expected, colors);
}

// An assembly colours a face of a body that three items show, two of them by triangles in the file.
TEST(ExactBodies, TakeColorsOfTheirFacesFromAssemblies) {
  PrcModel model;
  const unsigned red = model.AddStyle({1, 0, 0});
  PrcPart& part = model.AddPart();
  PrcExact::Context context;
  context.bodies = {PrcExact::Sheet({PrcExact::Face(PrcExact::Plane({}), {})})};
  PrcExact::Store(model.File(), {context});
  for (const bool hasTriangles : {true, false, true}) {
    PrcBrepItem& item = part.items.Add<PrcBrepItem>();
    item.place = {1, 1};
    if (hasTriangles) item.tessellation = std::make_shared<PrcTriangles>(PrcBox(1, 1, 1).Plain());
  }
  auto& reference = model.AddOccurrence("", part).entityReferences.Add<PrcEntityReference>();
  reference.target = PrcReference::OnBody(/*context=*/1, /*body=*/1, /*typeCode=*/149, {0});
  reference.graphics.style = red;
  const ImportedScene scene(model.Write());
  ASSERT_EQ(3u, scene.Meshes().size());
  for (const headless::Mesh* const mesh : scene.Meshes()) {
    e3_MATERIAL* const material = mesh->faceMaterials ? mesh->faceMaterials[0] : mesh->material;
    EXPECT_EQ(1, material->GetDiffuse().x);
  }
}

// A cylinder without seams or parameter curves, on surfaces that end at 12345 in either direction.
// `turn` is that of the wall, and the rims begin at the angle `start`.
static PrcExact::Ptr Cylinder(double radius, const PrcExact::Range& turn = {0, PrcExact::kTurn},
                              double start = 0) {
  using namespace PrcExact;
  const Domain endless{{-12345, -12345}, {12345, 12345}};
  const auto lifted = [](Ptr record, double height) {
    record->placement = PrcPlacement::At({0, 0, height});
    return record;
  };
  const double height = 3 * radius;
  std::vector<Ptr> caps, rings;
  for (const double z : {0.0, height}) {
    const Ptr vertex = Vertex({radius * std::cos(start), radius * std::sin(start), z});
    const Ptr rim = Edge(lifted(Circle(radius, {start, start + kTurn}), z), vertex, vertex);
    const Ptr onCap = CoEdge(rim, {}, z > 0);
    caps.push_back(Face(lifted(Plane(endless), z), {Loop({onCap})}));
    rings.push_back(Loop({{CoEdge(rim, {}, z == 0), onCap}}));
  }
  const Domain domain{{turn.min, -12345}, {turn.max, 12345}, {turn.a, 1}, {turn.b, 0}};
  const Ptr wall = Face(Cylinder(radius, domain), rings);
  return Brep({Connex({Shell({{caps[0], 0}, {caps[1], 1}, {wall, 1}}, /*isClosed=*/true)})});
}

namespace {

struct Measure {
  Measure(const headless::Mesh& mesh, double scale) {
    for (int i = 0; i < mesh.faceCount; ++i) {
      QvgVector3d p[3];
      for (int k = 0; k < 3; ++k) {
        const plain::POINT3D& point = mesh.vertices[mesh.faces[i].points[k]];
        p[k] = QvgVector3d(point.x, point.y, point.z) * scale;
      }
      volume += p[0].dot(p[1] * p[2]) / 6;
      area += ((p[1] - p[0]) * (p[2] - p[0])).length() / 2;
    }
  }
  double volume = 0, area = 0;
};

}  // namespace

// Files in metres state tolerances that are large beside their smallest parts, and others none.
TEST(ExactBodies, AreWholeAtAnySize) {
  for (const double radius : {1e-5, 1e-3, 1.0, 1e5}) {
    for (const double tolerance : {0.0, 1e-8, 1e-5}) {
      if (tolerance >= radius) continue;
      SCOPED_TRACE(testing::Message() << "radius " << radius << ", tolerance " << tolerance);
      PrcModel model;
      PrcPart& part = model.AddPart("cylinder");
      part.items.Add<PrcBrepItem>().place = {1, 1};
      PrcExact::Context context;
      context.granularity = tolerance / 10;
      context.tolerance = tolerance;
      context.bodies = {Cylinder(radius)};
      PrcExact::Store(model.File(), {context});
      model.AddOccurrence("cylinder", part);
      const ImportedScene scene(model.Write());
      ASSERT_EQ(1u, scene.Meshes().size());
      const headless::Mesh& mesh = *scene.Meshes()[0];
      EXPECT_NEAR(1.5 * PrcExact::kTurn, Measure(mesh, 1 / radius).volume, 0.02);
    }
  }
}

// Authors round what is a turn, and let it begin anywhere.
TEST(ExactBodies, AreWholeWithRoundedTurns) {
  using PrcExact::kTurn;
  const struct {
    const char* what;
    PrcExact::Range turn;
    double start;
  } cases[] = {
      {"exact", {0, kTurn}, 0},
      {"four digits", {0, 6.2832}, 0},
      {"about zero", {-3.1416, 3.1416}, 0},
      {"degrees with a rounded factor", {0, 360, 0.01745329252}, 0},
      {"a hair beyond zero", {-kTurn, 2e-9}, 0},
      {"rims that begin elsewhere", {0, 6.2832}, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const ImportedScene scene(PrcExact::FileOf({Cylinder(1, c.turn, c.start)}));
    ASSERT_EQ(1u, scene.Meshes().size());
    const Measure measured(*scene.Meshes()[0], 1);
    EXPECT_NEAR(1.5 * kTurn, measured.volume, 0.02);
    EXPECT_NEAR(4 * kTurn, measured.area, 0.02);
  }
}

// Bounded by a diameter and the piece of a whole circle between two angles.
static PrcExact::Ptr HalfDisc(const std::array<double, 2>& piece,
                              const PrcExact::Ptr& diameterIn2d = {}) {
  using namespace PrcExact;
  const auto at = [](double t) { return PrcPoint{std::cos(t), std::sin(t), 0}; };
  const Ptr start = Vertex(at(piece[0])), end = Vertex(at(piece[1]));
  const Ptr arc = Edge(Circle(1), start, end, piece);
  const Ptr diameter = Edge(Polyline({at(piece[1]), at(piece[0])}), end, start);
  return Face(Plane({{-2, -2}, {2, 2}}), {Loop({{CoEdge(arc)}, {CoEdge(diameter, diameterIn2d)}})});
}

static double AreaOfSheet(const std::vector<PrcExact::Ptr>& faces) {
  const ImportedScene scene(PrcExact::FileOf({PrcExact::Sheet(faces)}));
  return scene.Meshes().size() == 1 ? Measure(*scene.Meshes()[0], 1).area : NAN;
}

// An edge may begin and end anywhere on its circle, and pass the place where that begins.
TEST(ExactBodies, AreBoundedByPiecesOfClosedCurves) {
  const double half = PrcExact::kTurn / 2;
  const std::array<double, 2> pieces[] = {{half, 2 * half},
                                          {half, std::nextafter(2 * half, 7)},
                                          {-1e-17, half},
                                          {1.5 * half, 2.5 * half}};
  for (const auto& piece : pieces) {
    EXPECT_NEAR(half / 2, AreaOfSheet({HalfDisc(piece)}), 0.005) << piece[0] << " to " << piece[1];
  }
}

// So may the rim of a disc, whatever the kind of its curve.
TEST(ExactBodies, AreBoundedByCurvesThatBeginElsewhere) {
  using namespace PrcExact;
  const double r = 5;
  const Ptr circle = Circle(r), plate = Plane({{-20, -20}, {20, 20}});
  const struct {
    const char* what;
    Ptr curve;
    double radius;
  } cases[] = {
      {"a circle", circle, r},
      {"beside a circle", OffsetCurve(circle, {0, 0, 1}, 2, {0, kTurn}), r + 2},
      {"a mapped circle",
       TransformedCurve(circle, LinearMapping({2, 0, 0, 0, 2, 0, 0, 0, 2}), {0, kTurn}), 2 * r},
      {"a drawn circle", CurveOnSurface(In2d(Circle(r)), plate, 1e-6, {0, kTurn}), r},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const Ptr start = Vertex({c.radius * std::cos(1), c.radius * std::sin(1), 0});
    const Ptr rim = Edge(c.curve, start, start, {{1, 1 + kTurn}});
    const double area = kTurn / 2 * c.radius * c.radius;
    EXPECT_NEAR(area, AreaOfSheet({Face(plate, {Loop({CoEdge(rim)})})}), 0.002 * area);
  }
}

// A curve in the parameter plane that is no spline is done without.  A closed edge without any
// curve tells nothing of where a plane ends, and costs that face alone.
TEST(ExactBodies, ShowWhatTheyCan) {
  using namespace PrcExact;
  const Ptr disc = HalfDisc({0, kTurn / 2}, In2d(Line())), vertex = Vertex({0, 0, 0});
  const Ptr lost = Face(Plane({{-12345, -12345}, {12345, 12345}}),
                        {Loop({CoEdge(Edge({}, vertex, vertex))})});
  EXPECT_NEAR(kTurn / 4, AreaOfSheet({disc, lost}), 0.005);
}

// A face without an outline, or with holes alone, ends where its domain does.  What makes no sense
// there is passed over.
TEST(ExactBodies, EndWhereTheirDomainsDo) {
  using namespace PrcExact;
  const double half = kTurn / 2, nan = std::nan("");
  const Ptr start = Vertex({1, 0, 0});
  const auto tube = [] { return Cylinder(1, {{0, 0}, {kTurn, 4}}); };
  const auto plane = [] { return Plane({{-12345, -12345}, {12345, 12345}}); };
  const auto ring = [] { return Torus(3, 1, {{0, 0}, {kTurn, kTurn}}); };
  const auto ball = [] { return Sphere(1, {{0, -kTurn / 4}, {kTurn, kTurn / 4}}); };
  const Domain fromPoleToPole = {{-kTurn / 4, 0}, {kTurn / 4, kTurn}, {1, 1}, {0, 0}, true};
  const struct {
    const char* what;
    Ptr surface;
    std::array<double, 4> domain;
    double area;
    double precision = 3e-3;
  } cases[] = {
      {"half a tube", tube(), {0, 1, half, 3}, 2 * half},
      {"a short tube", tube(), {0, 1, kTurn, 3}, 2 * kTurn},
      {"a rounded turn", tube(), {1e-7, 1, 6.2832, 3}, 2 * kTurn},
      {"a piece of a plane", plane(), {-3, -3, 3, 3}, 36},
      {"a small piece of a plane", plane(), {0, 0, 0.01, 0.01}, 1e-4},
      {"half a ball", ball(), {0, 0, kTurn, kTurn / 4}, kTurn},
      {"a ball whose u and v are exchanged", Sphere(1, fromPoleToPole),
       {-kTurn / 4, 0, kTurn / 4, kTurn}, 2 * kTurn, 0.01},
      {"half a ring", ring(), {0, 0, half, kTurn}, 3 * half * kTurn},
      {"a piece of a ring", ring(), {1, 0, 2, half}, 3 * half},
      {"across the seam", tube(), {half, 0, 3 * half, 4}, 4 * kTurn},
      {"reversed", tube(), {half, 3, 0, 1}, 4 * kTurn},
      {"no numbers", tube(), {nan, nan, nan, nan}, 4 * kTurn},
      {"huge", tube(), {-1e300, -1e300, 1e300, 1e300}, 4 * kTurn},
      {"without width", tube(), {1, 1, 1, 1}, 4 * kTurn},
      {"elsewhere", tube(), {0, 7, half, 9}, 4 * half},
  };
  for (const auto& c : cases) {
    for (const int outerLoop : {-1, 0}) {
      SCOPED_TRACE(testing::Message() << c.what << ", outer loop " << outerLoop);
      EXPECT_NEAR(c.area, AreaOfSheet({Face(c.surface, {}, outerLoop, c.domain)}),
                  c.precision * c.area);
    }
  }
  const Ptr hole = Loop({CoEdge(Edge(Circle(1), start, start), {}, /*senseInLoop=*/0)});
  const Ptr plate = Face(plane(), {hole}, /*outerLoop=*/1, std::array<double, 4>{-3, -2, 3, 2});
  EXPECT_NEAR(24 - half, AreaOfSheet({plate}), 0.02);
}

// Faces whose sides or seams lie within a hundred tolerances of each other.
TEST(ExactBodies, AreWholeAtLargeTolerances) {
  using namespace PrcExact;
  const auto lifted = [](Ptr circle, double z) {
    circle->placement = PrcPlacement::At({0, 0, z});
    return circle;
  };
  // Each side leads from one corner to the next, straight where no curve is given.
  const auto outline = [](const std::array<PrcPoint, 4>& corners, std::array<Ptr, 4> sides) {
    std::array<Ptr, 4> vertices;
    std::vector<Neighbours> loop;
    for (int i = 0; i < 4; ++i) vertices[i] = Vertex(corners[i]);
    for (int i = 0; i < 4; ++i) {
      const int next = (i + 1) % 4;
      if (!sides[i]) sides[i] = Polyline({corners[i], corners[next]});
      loop.push_back(CoEdge(Edge(sides[i], vertices[i], vertices[next])));
    }
    return Loop(loop);
  };
  const double x = 0.3 * std::cos(6), y = 0.3 * std::sin(6);
  const Ptr rounding = outline({{{0.3, 0, 0}, {0.3, 0, 1}, {x, y, 1}, {x, y, 0}}},
                               {nullptr, lifted(Circle(0.3, {0, kTurn - 6, -1, kTurn}), 1),
                                nullptr, Circle(0.3, {6, kTurn})});

  const std::vector<PrcPoint> corners = {{0, 0, 0}, {0, 0.05, 0}, {0.1, 0, 0}, {0.1, 0.05, 0}};
  const auto patch = [&](double end) {
    const Ptr border = outline({corners[0], corners[2], corners[3], corners[1]}, {});
    return Face(SplineSurface(1, 1, 2, corners, {0, 0, end, end}, {0, 0, end, end}), {border});
  };

  // Nine poles on a square round the circle, of which the last misses the first.
  std::vector<PrcPoint> poles;
  std::vector<double> weights;
  const double square[] = {1, 1, 0, -1, -1, -1, 0, 1, 1};
  for (int i = 0; i < 9; ++i) {
    for (const double z : {0, 1}) {
      poles.push_back({square[i] + (i == 8 ? 0.003 : 0), square[(i + 6) % 8], z});
      weights.push_back(i % 2 ? std::sqrt(0.5) : 1);
    }
  }
  const Ptr tube = SplineSurface(2, 1, 2, poles, {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4},
                                 {0, 0, 1, 1}, weights);
  const auto ring = [&](double z) {
    const Ptr start = Vertex({std::cos(3), std::sin(3), z});
    return Loop({CoEdge(Edge(lifted(Circle(1, {3, 3 + kTurn}), z), start, start), {}, z == 0)});
  };

  const struct {
    const char* what;
    Ptr face;
    double area;
  } cases[] = {
      {"a rounding at a seam",
       Face(Cylinder(0.3, {{0, 0}, {kTurn, 1}}), {rounding}, 0,
            std::array<double, 4>{6, 0, kTurn, 1}),
       0.3 * (kTurn - 6)},
      {"a flat spline", patch(1), 0.005},
      {"one whose parameters run fast", patch(1000), 0.005},
      {"a tube that hardly closes", Face(tube, {ring(0), ring(1)}), kTurn},
  };
  for (const auto& c : cases) {
    EXPECT_NEAR(c.area, AreaOfSheet({c.face}), 0.01 * c.area) << c.what;
  }
}

// The tip of a cone needs no loop: where one rim is all, the face reaches it.
TEST(ExactBodies, HaveTheTipsOfTheirCones) {
  using namespace PrcExact;
  const Ptr start = Vertex({1, 0, 0});
  for (const double end : {1.0, 12345.0}) {
    for (const bool isSwapped : {false, true}) {
      Domain domain = {{0, -1}, {kTurn, end}};
      if (isSwapped) domain = {{-1, 0}, {end, kTurn}, {1, 1}, {0, 0}, /*isSwapped=*/true};
      const Ptr rim = Loop({CoEdge(Edge(Circle(1), start, start))});
      EXPECT_NEAR(kTurn * std::sqrt(0.5),
                  AreaOfSheet({Face(Cone(1, -kTurn / 8, domain), {rim})}), 0.01)
          << end << isSwapped;
    }
  }
}

// Half a cone, and a vertex that lies beside the tip, as it says.
TEST(ExactBodies, KeepTheirShapeAtLooseVertices) {
  using namespace PrcExact;
  const PrcPoint top = {0, 0, 5}, right = {5, 0, 0}, left = {-5, 0, 0};
  const Ptr tip = Vertex({0.01, 0, 5}, 0.02), from = Vertex(right), to = Vertex(left);
  const Ptr arc = Edge(Circle(5, {0, kTurn / 2}), from, to);
  const Ptr rising = Edge(Polyline({left, top}), to, tip);
  const Ptr falling = Edge(Polyline({top, right}), tip, from);
  const Ptr outline = Loop({CoEdge(arc), CoEdge(rising), CoEdge(falling)});
  const Ptr cone = Cone(5, -kTurn / 8, {{0, -12345}, {kTurn, 12345}});
  const double area = 25 * kTurn / 4 * std::sqrt(2);
  EXPECT_NEAR(area, AreaOfSheet({Face(cone, {outline})}), 0.01 * area);
}

// Rounded numbers leave a tiny circle of what was a pole.  No edge says that the face ends there.
TEST(ExactBodies, HaveNoHolesAtRoundedPoles) {
  using namespace PrcExact;
  const Ptr start = Vertex({1, 0, 0});
  for (const double rounding : {0.0, 1e-6, 1e-4}) {
    const Ptr dome = Revolution(Polyline({{1, 0, 0}, {0.5, 0, 0.5}, {rounding, 0, 0.5}}), {0, 0, 0},
                                {1, 0, 0}, {0, 1, 0}, {{0, 0}, {kTurn, 2}});
    const Ptr rim = Loop({CoEdge(Edge(Circle(1), start, start))});
    const double area = kTurn / 2 * (0.75 * std::sqrt(2) + 0.25);
    EXPECT_NEAR(area, AreaOfSheet({Face(dome, {rim})}), 0.01 * area) << rounding;
  }
}

// A surface has no single normal at its tip and where it is bent sharply: there each triangle has
// that of its own side.
TEST(ExactBodies, LookSharpWhereTheirSurfacesAre) {
  using namespace PrcExact;
  const Ptr gutter = Extrusion(Polyline({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {3, 2, 0}}), {0, 0, 1},
                               {{0, 0}, {3, 1}});
  const Ptr cone = Cone(1, -kTurn / 8, {{0, 0}, {kTurn / 2, 1}});
  const ImportedScene scene(FileOf({Sheet({Face(gutter, {}), Face(cone, {})})}));
  ASSERT_EQ(1u, scene.Meshes().size());
  const headless::Mesh& mesh = *scene.Meshes()[0];
  const auto vector = [](const plain::POINT3D& p) { return QvgVector3d(p.x, p.y, p.z); };
  for (int i = 0; i < mesh.faceCount; ++i) {
    QvgVector3d p[3];
    for (int k = 0; k < 3; ++k) p[k] = vector(mesh.vertices[mesh.faces[i].points[k]]);
    QvgVector3d facet = (p[1] - p[0]) * (p[2] - p[0]);
    facet.normalize();
    for (const int normal : mesh.faceNormals[i].points) {
      EXPECT_GT(facet.dot(vector(mesh.normals[normal])), 0.99) << p[0].x << ' ' << p[0].y;
    }
  }
}

// How high the scene of a body reaches.
static double TopOf(const PrcExact::Ptr& body) {
  const ImportedScene scene(PrcExact::FileOf({body}));
  double top = -HUGE_VAL;
  for (const headless::Mesh* const mesh : scene.Meshes()) {
    for (int i = 0; i < mesh->vertexCount; ++i) top = std::max<double>(top, mesh->vertices[i].z);
  }
  return top;
}

// On flat ground only the pieces of the spline tell where something may be.  Poles are 1 apart.
TEST(ExactBodies, ShowRaisedPlacesOfFlatFaces) {
  using namespace PrcExact;
  constexpr int kPoles = 41;
  std::vector<double> knots = {0, 0, 0};
  for (int i = 0; i < kPoles - 2; ++i) knots.push_back(i);
  const double end = knots.back();
  knots.insert(knots.end(), 3, end);
  const struct {
    int width;  // in poles
    double top;
  } cases[] = {{1, 4 / 3.0}, {9, 3}};
  Random random;
  for (const auto& c : cases) {
    for (int i = 0; i < 20; ++i) {
      const int u = random.Whole(4, 36 - c.width), v = random.Whole(4, 36 - c.width);
      SCOPED_TRACE(testing::Message() << c.width << " wide at " << u << ", " << v);
      std::vector<PrcPoint> points;
      for (int k = 0; k < kPoles; ++k) {
        for (int l = 0; l < kPoles; ++l) {
          const bool isRaised = k >= u && k < u + c.width && l >= v && l < v + c.width;
          points.push_back({1.0 * k, 1.0 * l, isRaised ? 3.0 : 0.0});
        }
      }
      const Ptr patch = SplineSurface(3, 3, kPoles, points, knots, knots);
      EXPECT_NEAR(c.top, TopOf(Sheet({Face(patch, {})})), 0.06);

      // Lines across, one of them run through unevenly.
      const double at = v - 1 + (c.width - 1) / 2.0;
      const Ptr lines[] = {Spline(1, {{0, at, 0}, {end, at, 0}}, {0, 0, 1, 1}),
                           Spline(2, {{0, at, 0}, {u - 1.0, at, 0}, {end, at, 0}},
                                  {0, 0, 0, 1, 1, 1})};
      for (const Ptr& line : lines) {
        EXPECT_NEAR(c.top, TopOf(SingleWire(WireEdge(CurveOnSurface(In2d(line), patch, 1e-3, {})))),
                    0.06);
      }
    }
  }
}
