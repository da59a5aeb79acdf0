// Writes the kept inputs that the tests' own writers make:
//
//     write_seeds fuzz/corpus
//
// For each kind of exact record import_fuzz gets a small file, and exact_bodies_fuzz the section of
// exact geometry in it.  How the others read their bytes is told where they do.
#include <cmath>
#include <fstream>
#include <string>
#include <vector>

#include "host/headless/Streams.h"
#include "host/scene/e3_var.h"
#include "tests/support/PrcCompact.h"
#include "tests/support/PrcSections.h"

namespace {

using Bytes = std::vector<unsigned char>;
using PrcExact::kTurn;
using PrcExact::Ptr;

// Set once by main before the first writer runs; WriteFile puts it in front of each path.
std::string theFolder;

// The stream is a temporary, so the file is complete and closed when the statement ends. A stream
// makes no directories: import_fuzz, mesh_fuzz and the others must already stand in the folder.
void WriteFile(const std::string& path, const Bytes& bytes) {
  std::ofstream(theFolder + "/" + path, std::ios::binary)
      .write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
}

// One part with an item for each body of the context, cut so coarsely that a fuzzer tries many.
// The first byte for exact_bodies_fuzz chooses the version.
void WriteSeed(const std::string& name, const PrcExact::Context& context, unsigned version = 8137,
               unsigned char choice = 3) {
  PrcModel model;
  model.File().chordHeightRatio = 50;
  model.AddStyle({1, 0, 0}, 100);
  PrcPart& part = model.AddPart();
  for (unsigned i = 0; i < context.bodies.size(); ++i) {
    // The code of the body decides the kind of its item: 154 and 156 get a brep item, the others a
    // curve item.
    const bool isBrep = context.bodies[i]->code == 154 || context.bodies[i]->code == 156;
    PrcCurveItem& item = isBrep ? part.items.Add<PrcBrepItem>() : part.items.Add<PrcCurveItem>();
    // The second number counts bodies from 1 while i counts from 0, so the third body has {1, 3}.
    item.place = {1, i + 1};
  }
  PrcExact::Store(model.File(), {context});
  model.AddOccurrence({}, part);
  const Bytes file = model.Write(version);

  const PrcSections sections(file);
  // The place of the geometry depends on how many sections the file has: index 3 when there are
  // six, otherwise 4.
  Bytes geometry = sections.Inflate(sections.Count() == 6 ? 3 : 4);
  // Only the seed for exact_bodies_fuzz gets this byte; import_fuzz reads the file as it is.
  // Version and choice must be passed as a matching pair, as WriteTopology lists them.
  geometry.insert(geometry.begin(), choice);
  WriteFile("import_fuzz/" + name, file);
  WriteFile("exact_bodies_fuzz/" + name, geometry);
}

// For a single body: the context keeps its defaults, and so do version and choice, 8137 and 3.
void WriteSeed(const std::string& name, const Ptr& body) {
  PrcExact::Context context;
  context.bodies = {body};
  WriteSeed(name, context);
}

// The curve becomes the one edge of a wire body. Unlike the edges in Pipe, it gets no range of its
// own, so the range given to the curve is the one that counts.
void WriteCurve(const std::string& name, const Ptr& curve) {
  WriteSeed("curve-" + name, PrcExact::SingleWire(PrcExact::WireEdge(curve)));
}

// A face within the limits of its surface.
void WriteSurface(const std::string& name, const Ptr& surface) {
  WriteSeed("surface-" + name, PrcExact::Sheet({PrcExact::Face(surface, {})}));
}

// Sets the placement on the record passed in, so callers give it one that they have just made and
// that nothing else uses yet.
Ptr Moved(Ptr shape, const PrcPoint& origin) {
  shape->placement = PrcPlacement::At(origin);
  return shape;
}

const PrcPoint kX = {1, 0, 0}, kY = {0, 1, 0}, kZ = {0, 0, 1};
const std::vector<PrcPoint> kPoints = {{0, 0, 0}, {3, 0, 1}, {5, 2, 0}, {6, 5, 2}};
// Seven knots, as a spline of degree 2 with the four points above needs: 4 + 2 + 1. The ends are
// threefold, so the parameter runs from 0 to 2, which the domains of the swept surfaces below
// repeat.
const std::vector<double> kKnots = {0, 0, 0, 1, 2, 2, 2};
const std::vector<double> kWeights = {1, 0.5, 2, 1};

// Neither a rotation nor an even scaling, but it can be undone, as its determinant is 6. A circle
// in the xy plane becomes an ellipse under it.
Ptr Mapping() { return PrcExact::LinearMapping({0, 2, 0, -1, 0, 0.5, 0, 0, 3}, {4, 5, 6}); }

// A ball that rolls along a floor and a wall, and the edge that it leaves on the floor.
Ptr Ball() {
  PrcExact::RollingBall ball;
  ball.surface1 = PrcExact::Plane({{-9, -9}, {9, 9}});
  ball.surface2 = PrcExact::Plane({{-9, -9}, {9, 9}});
  ball.surface2->placement = PrcPlacement::At({0, 0, 0});
  ball.surface2->placement->behaviour |= 0x02;
  // With x and z as its axes the second plane stands upright at y = 0, while the first, which has
  // no placement, lies at z = 0.
  ball.surface2->placement->xAxis = kX;
  ball.surface2->placement->yAxis = kZ;
  // The centre of the ball moves along x at y = 1 and z = 1, so it is 1 away from both planes all
  // the way.
  ball.spine = Moved(PrcExact::Line({0, 5}), {0, 1, 1});
  // The second parameter follows the spine and has its range, 0 to 5; the first goes across the
  // blend.
  ball.domain = {{0, 0}, {1, 5}};
  return ball.Make();
}

void WriteCurves() {
  using namespace PrcExact;
  WriteCurve("line", Line({0, 5}));
  WriteCurve("circle", Moved(Circle(5), {1, 2, 3}));
  WriteCurve("ellipse", Ellipse(5, 3, {1, 4}));
  WriteCurve("hyperbola", Hyperbola(2, 3, 0, {-1, 1}));
  WriteCurve("parabola", Parabola(2, 0, {-3, 4}));
  WriteCurve("polyline", Polyline(kPoints));
  WriteCurve("spline", Spline(2, kPoints, kKnots));
  WriteCurve("spline-weights", Spline(2, kPoints, kKnots, kWeights));
  // The second piece is moved by 1 along x to begin where the first ends. Each has length 1 in the
  // parameter, hence the range 0 to 2.
  WriteCurve("composite",
             Composite({{Line({0, 1}), true}, {Moved(Line({0, 1}), kX), true}}, false, {0, 2}));
  WriteCurve("transformed", TransformedCurve(Circle(5), Mapping(), {0, kTurn}));
  // The denominator is 1 + t, which goes from 1 to 4 over the range 0 to 3 and so is not zero
  // anywhere on the curve.
  WriteCurve("equation",
             EquationCurve({0, 3}, Fraction(Polynomial({1, 2, 3}), Polynomial({1, 1})),
                           Combination({{2, Trigonometric(1, 2, 3, 4)}, {1, Polynomial({0, 1})}}),
                           ArcTangentOfCosine(1, 2, 3, 4), {0, 3}));
  WriteCurve("helix", Helix({3, 0, 1}, {0, 0, 7}, kZ, 0.5, 0.1, true, {0, 9}));
  WriteCurve("helix-laws", HelixWithLaws({0, 0, 0}, kZ, kX, {}, Polynomial({2, 0.1}),
                                         Polynomial({0, 0.5}), Polynomial({0, 1}), {0, 9}));
  // The tightest bend of the ellipse has the radius 3 * 3 / 5 = 1.8, more than the offset of 1, so
  // the offset curve gets no cusp.
  WriteCurve("offset", OffsetCurve(Ellipse(5, 3), kZ, 1, {0, kTurn}));
  // The line lies in the parameters of the cylinder: u goes from 0 to 5, within its 0 to 6, and v
  // stays 0. In space that is an arc of 5 radians with radius 2.
  WriteCurve("on-surface",
             CurveOnSurface(In2d(Line({0, 5})), Cylinder(2, {{0, 0}, {6, 3}}), 0.01, {0, 5}));

  IntersectionCurve section;
  // The plane cuts the cylinder in a circle of radius 2 at z = 0, well inside the limits of both
  // surfaces.
  section.surface1 = Plane({{-9, -9}, {9, 9}});
  section.surface2 = Cylinder(2, {{0, -9}, {kTurn, 9}});
  // Each entry tells the same place several ways: in space, in the plane's parameters and in the
  // cylinder's, then the tangent and the parameter. Angle and parameter are both i, so entry 0 is
  // at {2, 0, 0} and the last has the parameter 3.
  for (int i = 0; i < 4; ++i) {
    const double c = std::cos(i), s = std::sin(i);
    section.chart.push_back(
        {{2 * c, 2 * s, 0}, {2 * c, 2 * s}, {1.0 * i, 0}, {-s, c, 0}, 1.0 * i, 1});
  }
  // Both ends are taken from the chart, so that they match its first and last point exactly; the
  // range below matches their parameters.
  section.start.point = section.chart.front().point;
  section.end.point = section.chart.back().point;
  section.range = {0, 3};
  WriteCurve("intersection", section.Make());

  BlendBoundary boundary;
  boundary.blend = Ball();
  // The path of the ball's centre, let down to the floor: {0, 1, 1} becomes {0, 1, 0}, and the
  // same at x = 5.
  boundary.points = {{0, 1, 0}, {5, 1, 0}};
  boundary.surface = Plane({{-9, -9}, {9, 9}});
  boundary.range = {0, 5};
  WriteCurve("blend-boundary", boundary.Make());
}

void WriteSurfaces() {
  using namespace PrcExact;
  const Domain round = {{0, 0}, {kTurn, 3}};
  WriteSurface("plane", Plane({{0, 0}, {4, 3}}));
  WriteSurface("cylinder", Moved(Cylinder(2, round), {1, 2, 3}));
  // Over the height of 3 the radius changes by less than 1 from its 2, so the apex stays outside
  // the face.
  WriteSurface("cone", Cone(2, 0.3, round));
  // From pole to pole: at both ends of v a whole side of the domain shrinks to one point. The
  // offset sphere below stops at -1 and 1 and has no such side.
  WriteSurface("sphere", Sphere(2, {{0, -kTurn / 4}, {kTurn, kTurn / 4}}));
  WriteSurface("torus", Torus(4, 1, {{0, 0}, {kTurn, kTurn}}));
  std::vector<PrcPoint> net;
  // A grid of four by four: i / 4 is a whole-number division and gives the row, i % 4 the column.
  // Heights go 0, 0.5, 1 in turn, so point 5 is {1, 1, 1}.
  for (int i = 0; i < 16; ++i) net.push_back({1.0 * (i / 4), 1.0 * (i % 4), i % 3 / 2.0});
  // Degree 2 needs 4 + 2 + 1 = 7 knots for four points, degree 3 needs 8, so the two directions
  // have different knots.
  WriteSurface("spline", SplineSurface(2, 3, 4, net, kKnots, {0, 0, 0, 0, 1, 1, 1, 1}));
  std::vector<double> weights(16, 1);
  // One inner point, {1, 1, 1}, weighs more than the rest; with equal weights the surface would be
  // the same as without any.
  weights[5] = 2;
  WriteSurface("spline-weights", SplineSurface(2, 2, 4, net, kKnots, kKnots, weights));
  // Here the angle is the first parameter and that of the spline, 0 to 2, the second. In the
  // extrusion below the spline comes first.
  WriteSurface("revolution", Revolution(Moved(Spline(2, kPoints, kKnots), {}), {0, -3, 0}, kY, kZ,
                                        {{0, 0}, {kTurn, 2}}));
  WriteSurface("extrusion", Extrusion(Spline(2, kPoints, kKnots), kZ, {{0, 0}, {2, 3}}));
  WriteSurface("from-curves",
               FromCurves({0, 0, 0}, Spline(2, kPoints, kKnots), Line({0, 3}), {{0, 0}, {2, 3}}));
  WriteSurface("ruled", Ruled(Circle(2, {0, 3}), Moved(Circle(3, {0, 3}), kZ), {{0, 0}, {3, 1}}));
  WriteSurface("blend-of-curves", BlendOfCurves(Moved(Line({0, 5}), kZ), Line({0, 5}),
                                                Moved(Line({0, 5}), kY), {{0, 0}, {5, 1}}));
  WriteSurface("transformed", TransformedSurface(Sphere(2, round), Mapping(), {{0, 0}, {3, 1}}));
  WriteSurface("twisted",
               TransformedSurface(Plane({{1, 0}, {3, 3}}),
                                  NonLinearMapping(Mapping(), Mapping(), 0.1), {{1, 0}, {3, 3}}));
  WriteSurface("cylindrical",
               CylindricalCoordinates(Plane({{1, 0}, {3, 3}}), 0.001, {{1, 0}, {3, 3}}));
  WriteSurface("offset", OffsetSurface(Sphere(3, {{0, -1}, {3, 1}}), 0.5, {{0, -1}, {3, 1}}));
  WriteSurface("rolling-ball", Ball());

  SampledFillet fillet;
  for (int i = 0; i < 3; ++i) {
    SampledFillet::Section section;
    section.parameter = i;
    section.number = i;
    const double x = i;
    // Two points of contact and the centre of a ball of radius 1, as in Ball: {x, 1, 0} and {x, 0,
    // 1} are both 1 away from {x, 1, 1}, a quarter turn apart. From one section to the next all
    // three move by kX, as points[1] says, and the angle stays.
    section.points[0] = {{{x, 1, 0}, {x, 0, 1}, {x, 1, 1}}};
    section.points[1] = {{kX, kX, kX}};
    section.angle = {kTurn / 4, 0, 0};
    fillet.sections.push_back(section);
  }
  fillet.domain = {{0, 0}, {2, 1}};
  WriteSurface("fillet", fillet.Make());
}

// Two walls of a pipe, open above, with a round floor: every item of topology, and each field that
// may be missing.
PrcExact::Context Pipe() {
  using namespace PrcExact;
  // The lower vertex is one point with a tolerance, the upper one has two points that lie 0.0001
  // apart.
  const Ptr low = Vertex({2, 0, 0}, 0.001), high = MultipleVertex({{2, 0, 3}, {2, 0, 3.0001}});
  // A closed edge has the same vertex at both ends. This one gives its range and tolerance, the
  // rim leaves both out.
  const Ptr ring = Edge(Circle(2), low, low, {{0, kTurn}}, 0.002);
  const Ptr rim = Edge(Moved(Circle(2), {0, 0, 3}), high, high);
  const Ptr seam = Edge(Polyline({{2, 0, 0}, {2, 0, 3}}), low, high);
  // A straight line of degree 1 along v = 0, with knots from 0 to a full turn, so its parameter
  // equals the angle on the ring.
  const Ptr along = In2d(Spline(1, {{0, 0, 0}, {kTurn, 0, 0}}, {0, 0, kTurn, kTurn}));
  const Ptr onWall = CoEdge(ring, along, 1, 1), onFloor = CoEdge(ring, {}, 0, 2);
  // The loop goes round the unrolled wall: along the ring, up the seam, back along the rim and
  // down the seam. A closed cylinder needs the seam twice, once in each direction.
  const Ptr wall =
      Face(Cylinder(2, {{0, 0}, {kTurn, 3}}),
           {Loop({onWall, CoEdge(seam, {}, 1, 2), CoEdge(rim, {}, 0, 2), CoEdge(seam, {}, 0, 2)})},
           0, {{0, 0, kTurn, 3}}, 0.001);
  // onWall is the very record in the loop of the wall. Naming it as the neighbour of onFloor joins
  // the two faces along the ring.
  const Ptr floor = Face(Plane({{-3, -3}, {3, 3}}), {Loop({{onFloor, onWall}}, 0)});
  wall->base = Record::Base{{}, "wall", 7};
  Context context;
  context.smallestThickness = 0.1;
  context.scale = 2;
  // The box follows from the radius 2 and the height 3. The shell is marked as not closed, since
  // the pipe has no lid.
  context.bodies = {Brep({Connex({Shell({{wall, 1}, {floor, 0}}, false)})}, {{-2, -2, 0, 2, 2, 3}}),
                    WireBody({WireEdge(Line(), {{0.25, 0.75}}), WireEdge(Circle(1))})};
  PrcGraphics graphics;
  graphics.style = 1;
  // One entry for each of the two faces, the second left empty.
  context.faceGraphics = {graphics, {}};
  return context;
}

void WriteTopology() {
  const std::pair<unsigned, unsigned char> versions[] = {
      {7044, 0}, {7053, 1}, {7054, 2}, {8137, 3}};
  for (const auto& [version, choice] : versions) {
    WriteSeed("topology-" + std::to_string(version), Pipe(), version, choice);
  }
}

// A patch of a surface about the z axis: from 20 to 100 degrees, between two circles.
PrcCompact::Face Patch(unsigned kind, const PrcPoint& low, const PrcPoint& high,
                       const PrcCompact::Curve& meridian = {}) {
  // Takes p[0] as the distance from the z axis and ignores p[1]: {2, 0, 3} at 60 degrees is {1,
  // 1.732, 3}.
  const auto at = [](const PrcPoint& p, double degrees) -> PrcPoint {
    const double angle = degrees * kTurn / 360;
    return {p[0] * std::cos(angle), p[0] * std::sin(angle), p[2]};
  };
  // The point of the meridian must turn with its side of the patch: the torus has it at {10, 0,
  // 0}, off the axis, while the sphere's centre stays where it is.
  const auto turned = [&](double degrees) {
    PrcCompact::Curve curve = meridian;
    curve.point = at(curve.point, degrees);
    return curve;
  };
  // Each edge begins where the one before ends: out along the low circle, over to the high one at
  // 100 degrees, back, and home at 20.
  return {kind,
          {{{at(low, 20), at(low, 100), PrcCompact::Arc({0, 0, low[2]})},
            {at(low, 100), at(high, 100), turned(100)},
            {at(high, 100), at(high, 20), PrcCompact::Arc({0, 0, high[2]})},
            {at(high, 20), at(low, 20), turned(20)}}}};
}

// The namespace is opened inside the function because PrcCompact and PrcExact both have a Face, an
// Edge and a Spline.
void WriteCompact() {
  using namespace PrcCompact;
  const auto write = [](const std::string& name, const Face& face) {
    WriteSeed("compact-" + name, Body({face}));
  };
  const std::vector<Edge> square = {
      {{0, 0, 0}, {4, 0, 0}}, {{4, 0, 0}, {4, 3, 0}},
      {{4, 3, 0}, {0, 3, 0}}, {{0, 3, 0}, {0, 0, 0}}};
  write("plane-patch", {kPlanePatch, {square}, kZ});
  write("cylinder-patch", Patch(kCylinderPatch, {2, 0, 0}, {2, 0, 3}));
  write("cone-patch", Patch(kConePatch, {3, 0, 0}, {1, 0, 2}));
  // Both points are 5 away from the centre, as 3 * 3 + 4 * 4 = 25. For the torus below both are 2
  // away from {10, 0, 0}.
  write("sphere-patch", Patch(kSpherePatch, {5, 0, 0}, {3, 0, 4}, Arc({0, 0, 0})));
  write("torus-patch", Patch(kTorusPatch, {12, 0, 0}, {10, 0, 2}, Arc({10, 0, 0})));
  // Degrees 1 and 2 need 2 * 3 = 6 points, three at x = 0 and three at x = 4. The four corners are
  // those of the square.
  const Spline spline = {1, 2, {{0, 0, 0}, {0, 2, 1}, {0, 3, 0}, {4, 0, 0}, {4, 2, 1}, {4, 3, 0}}};
  write("spline-patch", {kSplinePatch, {square}, {}, spline});
  // A full circle, so start and end are the same point. Its axis points down, so it runs against
  // the direction of the outer loop.
  const Edge hole = {{2, 1, 0}, {2, 1, 0}, Circle({1.5, 1, 0}, {0, 0, -1})};
  // Three edges close the outer loop. The second is a chain of two pieces, a straight side and an
  // arc about {2, 3, 0}, whose outer ends must be those of the edge.
  write("plane",
        {kPlane,
         {{{{0, 0, 0}, {4, 0, 0}, ArcThrough({2, -2, 0})},
           {{4, 0, 0}, {0, 3, 0},
            Chain({{{4, 0, 0}, {4, 3, 0}}, {{4, 3, 0}, {0, 3, 0}, Arc({2, 3, 0})}})},
           {{0, 3, 0}, {0, 0, 0}}},
          {hole}},
         kZ});
}

// A large record that some bits name again and again: each would keep a viewer busy for minutes if
// every use were free.
void WriteRepetitions() {
  using namespace PrcExact;
  const auto write = [](const std::string& name, const Ptr& body) {
    WriteFile("import_fuzz/again-" + name, FileOf({body}));
  };
  constexpr unsigned kMany = 20000;
  std::vector<PrcPoint> zigzag(kMany);
  for (unsigned i = 0; i < kMany; ++i) zigzag[i] = {1.0 * (i % 2), 0, 0};
  const Ptr plane = Plane({{0, 0}, {4, 3}});
  // The polyline is made once and its pointer repeated, so 20000 pieces of 20000 points make 400
  // million points from one short list of each.
  const std::vector<std::pair<Ptr, bool>> pieces(kMany, {Polyline(zigzag), true});
  const Ptr chain = Composite(pieces, false, {0, kMany});
  write("chain", Sheet({Face(Extrusion(chain, kZ, {{0, 0}, {kMany, 3}}), {})}));

  std::vector<Neighbours> coedges;
  std::vector<std::pair<Ptr, int>> faces;
  const Ptr edge = Edge(Line(), {}, {});
  for (unsigned i = 0; i < kMany; ++i) {
    coedges.push_back(CoEdge(edge));
    faces.emplace_back(Face({}, {}), 1);
  }
  // One loop of 20000 coedges, all on the same edge, is used 20000 times by a single face; below,
  // one shell of 20000 faces is used as often.
  write("loop", Sheet({Face(plane, std::vector<Ptr>(kMany, Loop(coedges)))}));
  write("shell", Brep({Connex(std::vector<Ptr>(kMany, Shell(faces, false)))}));
}

// Three bytes for each point.  A loop ends where the first is 0.
void AddLoop(Bytes& bytes, const std::vector<std::array<unsigned char, 2>>& points) {
  for (const auto& [u, v] : points) bytes.insert(bytes.end(), {1, u, v});
  // Turns the first byte of the last point into the end mark: {1, 20, 230} becomes {0, 20, 230}.
  // The list of points must not be empty.
  bytes[bytes.size() - 3] = 0;
}

// A square with a hole, and points inside it.
void WriteMeshes() {
  const std::string surfaces[] = {"plane", "cylinder", "cone", "sphere", "torus"};
  for (unsigned char kind = 0; kind < 5; ++kind) {
    Bytes bytes = {static_cast<unsigned char>(0x18 | kind)};
    AddLoop(bytes, {{20, 20}, {230, 20}, {230, 230}, {20, 230}});
    // The hole runs in the opposite direction to the square.
    AddLoop(bytes, {{100, 100}, {100, 160}, {160, 160}, {160, 100}});
    // Columns at 60 and 200 lie on either side of the hole, which reaches from 100 to 160, so no
    // point falls into it.
    for (const unsigned char u : {60, 200}) {
      for (const unsigned char v : {40, 80, 120, 160, 200}) bytes.insert(bytes.end(), {1, u, v});
    }
    WriteFile("mesh_fuzz/" + surfaces[kind], bytes);
    // The same points again under another first byte. The fifth kind would only repeat the first,
    // as 4 % 4 is 0, and is left out.
    bytes[0] = 0x80 | kind % 4;  // closed along u, v or both
    if (kind < 4) WriteFile("mesh_fuzz/triangulated-" + std::to_string(kind), bytes);
  }
}

void WriteTexts() {
  for (unsigned char font = 0; font < 4; ++font) {
    // The even first byte leads text_fuzz to DrawText, where font picks the family. The 30 and 20
    // are there for the box and the damaged key, which a font below 4 does not ask for.
    Bytes bytes = {0, font, 12, 0x0A, 30, 20};
    // The space ends the hex escape; without it the digits of 12 would belong to it. The loop also
    // writes the zero that ends the literal.
    for (const wchar_t letter : L"M8 \x2300 12,5")
      bytes.insert(bytes.end(),
                   {static_cast<unsigned char>(letter), static_cast<unsigned char>(letter >> 8)});
    WriteFile("text_fuzz/font-" + std::to_string(font), bytes);
  }
  // The low two bits are the kind and the next four an exponent with 8 taken off, so 8 gives the
  // scale 1 and the coordinates count as they stand.
  const unsigned char line = 8 << 2 | 1, curve = 8 << 2 | 2, start = 8 << 2;
  // The odd first byte leads to FillOutline. The second contour is a hole and runs the other way
  // round.
  WriteFile("text_fuzz/outline",
            {1,     start, 0,  0,  line, 90, 0,  curve, 99, 40, curve, 99, 60,
             curve, 90,    90, line, 0,  90,
             start, 20,    20, line, 20, 60, line, 60, 60, line, 60, 20});
}

// Metadata as a host saves it: a value of each kind, in a list and by name.
void WriteValues() {
  e3_var list;
  const e3_var values[] = {-7,
                           1LL << 40,
                           0.1f,
                           0.1,
                           "text",
                           true,
                           plain::POINT2D(),
                           plain::POINT3D(),
                           plain::POINT4D(),
                           plain::MATRIX3D(),
                           plain::e3_GUID()};
  // Writing at the index that equals the size appends.
  for (const e3_var& value : values) list[list.size()] = value;
  e3_var named;
  named[L"list"] = list;
  named[L"again"] = list;
  // The cast picks the constructor for arrays, so this is an array value without an array.
  named[L"none"] = e3_var(static_cast<e3_varArray*>(nullptr), false);
  for (const e3_var& root : {list, named}) {
    headless::MemoryStream stream(nullptr, 0);
    // One byte ahead of the saved value tells which of the two kinds follows: 1 for the list, 0
    // for the named values.
    const char kind = root.Type() == kVarArray;
    stream.Write(&kind, 1);
    static_cast<e3_REFSOURCE*>(root)->Save(&stream, nullptr);
    // Writing has left the position at the end, and reading starts from the position.
    stream.Seek(0, kSeekStart);
    WriteFile(kind ? "host_values_fuzz/list" : "host_values_fuzz/named",
              headless::ReadRest(stream));
  }
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) return 2;
  theFolder = arguments[1];
  WriteCurves();
  WriteSurfaces();
  WriteTopology();
  WriteCompact();
  WriteRepetitions();
  WriteMeshes();
  WriteTexts();
  WriteValues();
}
