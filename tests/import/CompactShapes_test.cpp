// Compact bodies against the formulas of their shapes.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "brep/QvFace.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "tests/support/MeshedBody.h"
#include "tests/support/PrcCompact.h"
#include "tests/support/ReadBodies.h"

namespace {

using namespace PrcCompact;

// Written into the files as their tolerance and also the limit for each point compared here.
constexpr double kTolerance = 0.001;
// Turns the degrees of the tables below into radians for the sines and cosines.
constexpr double kDegree = PrcExact::kTurn / 360;

QvgVector3d Vector(const PrcPoint& p) { return {p[0], p[1], p[2]}; }

// Each edge of the face's only loop must run from its corner over its middle.
void ExpectLoop(const QvFace& face, const std::vector<PrcPoint>& corners,
                const std::vector<PrcPoint>& middles) {
  // Corner i and middle i belong to coedge i, so the order in the loop is checked along with the
  // positions.
  ASSERT_EQ(1u, face.Loops().GetSize());
  const auto& coedges = face.Loops()[0]->CoEdges();
  // Unequal counts must stop here, since both lists are indexed together.
  ASSERT_EQ(corners.size(), coedges.GetSize());
  for (unsigned int i = 0; i < corners.size(); ++i) {
    SCOPED_TRACE(i);
    const QvPtr<QvEdge>& edge = coedges[i]->Edge();
    // An edge may run against its loop. The corner where the loop enters it is then the end of the
    // edge, not its start.
    const bool isAlong = coedges[i]->OrientationWithLoop() == QvSense::kSame;
    const QvPtr<QvVertex>& start = isAlong ? edge->Start() : edge->End();
    EXPECT_LT((start->Point3d() - Vector(corners[i])).length(), kTolerance);
    const QvgInterval range = edge->GetInterval();
    QvgVector3d point;
    // Half the interval is the same point from either direction, so the middle needs no regard to
    // the sense.
    ASSERT_EQ(kStatusOk, edge->Curve()->EvaluatePoint(range.ParameterAt(0.5), 1e-8, false, point));
    EXPECT_LT((point - Vector(middles[i])).length(), kTolerance);
    // The curve must begin at the edge's own start, whichever way the loop runs.
    ASSERT_EQ(kStatusOk, edge->Curve()->EvaluatePoint(range.Min(), 1e-8, false, point));
    EXPECT_LT((point - edge->Start()->Point3d()).length(), kTolerance);
  }
}

std::vector<Edge> Polygon(const std::vector<PrcPoint>& corners) {
  std::vector<Edge> loop;
  // The remainder closes the loop: with four corners the last edge runs from corner 3 to corner 0.
  for (std::size_t i = 0; i < corners.size(); ++i) {
    loop.push_back({corners[i], corners[(i + 1) % corners.size()]});
  }
  return loop;
}

// Suits straight edges only, because the middle is taken as the mean of both ends.
void ExpectPolygon(const QvFace& face, const std::vector<Edge>& loop) {
  std::vector<PrcPoint> corners, middles;
  for (const auto& [a, b, line] : loop) {
    corners.push_back(a);
    middles.push_back({(a[0] + b[0]) / 2, (a[1] + b[1]) / 2, (a[2] + b[2]) / 2});
  }
  ExpectLoop(face, corners, middles);
}

// MeshFault gives an empty text if the mesh agrees, so a failure prints what is wrong. Both the
// mesher and the comparison get 0.01.
void ExpectSolid(QvBrepData& body, double area, double curvedArea, double volume) {
  BodyTruth truth;
  truth.kind = "solid";
  truth.area = area;
  truth.curvedArea = curvedArea;
  truth.volume = volume;
  EXPECT_TRUE(body.IsSolid());
  EXPECT_EQ("", MeshFault(truth, MeshedBody(body, MeshSettings(0.01)).triangles, 0.01));
}

}  // namespace

TEST(CompactShapes, BoxIsRebuiltFromTwoEdgesAFace) {
  // The first four corners lie at height 0, and corner i + 4 stands above corner i.
  const PrcPoint p[] = {{0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {0, 3, 0},
                        {0, 0, 4}, {2, 0, 4}, {2, 3, 4}, {0, 3, 4}};
  const struct {
    PrcPoint normal;
    std::array<int, 4> corners;
  } sides[] = {{{0, 0, -1}, {0, 3, 2, 1}}, {{0, 0, 1}, {4, 5, 6, 7}}, {{0, -1, 0}, {0, 1, 5, 4}},
               {{1, 0, 0}, {1, 2, 6, 5}},  {{0, 1, 0}, {2, 3, 7, 6}}, {{-1, 0, 0}, {3, 0, 4, 7}}};
  std::vector<Face> faces;
  // Seen from outside, each side lists its corners counterclockwise, in keeping with its normal:
  // 0, 1, 5, 4 goes along x and then up z, which gives -y.
  for (const auto& side : sides) {
    const auto& [a, b, c, d] = side.corners;
    faces.push_back({kPlanePatch, {Polygon({p[a], p[b], p[c], p[d]})}, side.normal});
  }
  const ReadBodies read(PrcExact::FileOf({Body(faces, kTolerance)}));
  ASSERT_TRUE(read.bodies.at(0));
  QvBrepData& body = *read.bodies[0];
  ASSERT_EQ(6u, body.FaceCount());
  for (int i = 0; i < 6; ++i) {
    SCOPED_TRACE(i);
    ExpectPolygon(*body.GetFace(i), faces[i].loops[0]);
  }
  // The sides are 2, 3 and 4, so the area is 2 * (6 + 8 + 12) = 52, none of it curved, and the
  // volume 24.
  ExpectSolid(body, 52, 0, 24);
}

// The band is written first and stands between its caps again.  Its fourth edge is its second.
TEST(CompactShapes, CylinderHasItsSeamOnce) {
  const PrcPoint low = {2, 0, 0}, high = {2, 0, 3};
  // An edge that begins and ends in the same corner is a whole circle, here of radius 2.
  const Edge bottom = {low, low, Circle({0, 0, 0}, {0, 0, 1})};
  const Edge top = {high, high, Circle({0, 0, 3}, {0, 0, 1})};
  const ReadBodies read(
      PrcExact::FileOf({Body({{kPlane, {{bottom}}, PrcPoint{0, 0, -1}},
                              {kCylinderPatch, {{bottom, {low, high}, top, {high, low}}}},
                              {kPlane, {{top}}, PrcPoint{0, 0, 1}}},
                             kTolerance)}));
  ASSERT_TRUE(read.bodies.at(0));
  QvBrepData& body = *read.bodies[0];
  ASSERT_EQ(3u, body.FaceCount());
  // The middle of a circle that starts at x = 2 lies opposite, at x = -2.
  ExpectLoop(*body.GetFace(0), {low}, {{-2, 0, 0}});
  // The seam appears twice in this loop, up and down, with the same middle at half the height of
  // 3.
  ExpectLoop(*body.GetFace(1), {low, low, high, high},
             {{-2, 0, 0}, {2, 0, 1.5}, {-2, 0, 3}, {2, 0, 1.5}});
  ExpectLoop(*body.GetFace(2), {high}, {{-2, 0, 3}});
  const double pi = PrcExact::kTurn / 2;
  // The band has 2 * pi * 2 * 3 = 12 pi and the two caps 4 pi each, together 20 pi. The volume is
  // 4 pi * 3 = 12 pi.
  ExpectSolid(body, 20 * pi, 12 * pi, 12 * pi);
}

// Beside a plane face whose border is a line and an arc in one edge, a line, and another one.
TEST(CompactShapes, PatchesKeepToTheirSurfaces) {
  const struct {
    const char* name;
    unsigned kind;
    double radius, slope;        // of the circle about the axis at v = 0, and how it grows with v
    double tube;                 // the radius of a meridian, 0 for a line
    std::array<double, 2> u, v;  // in degrees; v is the height along a line
  } patches[] = {
      {"cylinder", kCylinderPatch, 2, 0, 0, {0, 100}, {0, 3}},
      {"cylinder, half", kCylinderPatch, 2, 0, 0, {0, 180}, {0, 3}},
      {"cylinder, more than half", kCylinderPatch, 2, 0, 0, {0, 270}, {0, 3}},
      {"cone to its apex", kConePatch, 3, -1, 0, {30, 120}, {0, 2}},
      {"cone from its apex", kConePatch, 1, 0.5, 0, {30, 120}, {0, 2}},
      {"sphere", kSpherePatch, 0, 0, 5, {20, 100}, {10, 50}},
      {"sphere, even about its middle", kSpherePatch, 0, 0, 5, {20, 100}, {-40, 40}},
      {"sphere, more than half", kSpherePatch, 0, 0, 5, {20, 290}, {-40, 40}},
      {"sphere, all round", kSpherePatch, 0, 0, 5, {0, 360}, {-30, 50}},
      {"torus, outside", kTorusPatch, 10, 0, 2, {20, 100}, {-30, 50}},
      {"torus, inside", kTorusPatch, 10, 0, 2, {20, 100}, {120, 200}},
      {"spindle torus, outside", kTorusPatch, 1, 0, 2, {20, 100}, {10, 70}},
      {"spindle torus, inside", kTorusPatch, 1, 0, 2, {20, 100}, {150, 200}},
  };
  // The arc about (2, 1) bulges beyond the chord from (2, 0) to (3, 1). The point (2.6, 0.3)
  // checked later is about 0.92 from that centre but beyond the chord, so a plate with a straight
  // edge there would miss it.
  const PrcPoint start = {0, 0, 0}, corner = {2, 0, 0}, end = {3, 1, 0}, last = {0, 1, 0};
  const Face plate = {kPlane,
                      {{{start, end, Chain({{start, corner}, {corner, end, Arc({2, 1, 0})}})},
                        {end, last},
                        {last, start}}},
                      PrcPoint{0, 0, 1}};
  for (const auto& patch : patches) {
    SCOPED_TRACE(patch.name);
    // All patches turn about the upright axis through (11, 12), with v = 0 at height 13. The
    // distance from the axis may be negative: the inner spindle torus has 1 + 2 * cos(150°) =
    // -0.73, which puts the point on the opposite side.
    const auto at = [&](double u, double v) -> PrcPoint {
      const double r =
          patch.radius + (patch.tube ? patch.tube * std::cos(v * kDegree) : patch.slope * v);
      return {11 + r * std::cos(u * kDegree), 12 + r * std::sin(u * kDegree),
              13 + (patch.tube ? patch.tube * std::sin(v * kDegree) : v)};
    };
    const auto [u0, u1] = patch.u;
    const auto [v0, v1] = patch.v;
    const double u = (u0 + u1) / 2, v = (v0 + v1) / 2;
    // The bounds are copied by name because C++17 does not let a lambda capture structured
    // bindings directly.
    const auto parallel = [&, u0 = u0, u1 = u1](double height, double sense) {
      const PrcPoint centre = {11, 12, at(0, height)[2]};
      // The centre of a half circle lies in line with both ends and leaves its side open, so a
      // point on the way is given instead. Other arcs have two ways round, and the flag picks the
      // longer one above 180 degrees.
      return u1 - u0 == 360   ? Circle(centre, {0, 0, sense})
             : u1 - u0 == 180 ? ArcThrough(at(u, height))
                              : Arc(centre, u1 - u0 > 180);
    };
    // The centre of the arc lies in the plane of this angle, at the height of v = 0. With a radius
    // of 0, as for the spheres, it is on the axis itself.
    const auto meridian = [&](double angle) {
      return patch.tube ? Arc({11 + patch.radius * std::cos(angle * kDegree),
                               12 + patch.radius * std::sin(angle * kDegree), 13})
                        : Curve();
    };
    std::vector<PrcPoint> corners = {at(u0, v0), at(u1, v0), at(u1, v1), at(u0, v1)};
    // After a full turn the ends are the same corner, but cosine and sine of 360 degrees are
    // rounded. Using the first value again makes them exactly equal.
    if (u1 - u0 == 360) corners = {corners[0], corners[0], corners[3], corners[3]};
    // Middle i lies between corners i and i + 1: up the u range, up v, back along u and down v.
    std::vector<PrcPoint> middles = {at(u, v0), at(u1, v), at(u, v1), at(u0, v)};
    std::vector<Edge> loop = {{corners[0], corners[1], parallel(v0, 1)},
                              {corners[1], corners[2], meridian(u1)},
                              {corners[2], corners[3], parallel(v1, -1)},
                              {corners[3], corners[0], meridian(u0)}};

    BodyTruth truth;
    // The plate is a rectangle of 2 by 1 and a quarter of a disc of radius 1, which is an eighth
    // of kTurn.
    truth.area = 2 + PrcExact::kTurn / 8;
    // Sums 100 strips, each the chord along the meridian times the arc at its lower end. The first
    // cylinder gets 0.03 * 2 * 1.745 per strip, about 10.47 in all.
    for (int i = 0; i < 100; ++i) {
      const double from = v0 + (v1 - v0) * i / 100, to = from + (v1 - v0) / 100;
      const double length = (Vector(at(u, to)) - Vector(at(u, from))).length();
      const double radius = std::hypot(at(u, from)[0] - 11, at(u, from)[1] - 12);
      truth.area += length * radius * std::fabs(u1 - u0) * kDegree;
    }
    truth.curvedArea = truth.area;
    // Small steps of a thousandth of each range give two tangents, and their cross product in this
    // order is the normal. On a cylinder it points away from the axis.
    const QvgVector3d alongU = Vector(at(u + (u1 - u0) / 1000, v)) - Vector(at(u, v));
    const QvgVector3d alongV = Vector(at(u, v + (v1 - v0) / 1000)) - Vector(at(u, v));
    QvgVector3d normal = alongU * alongV;
    normal = normal * (1 / normal.length());
    // The second point lies where only the arc takes the plate.
    truth.points = {{Vector(at(u, v)), normal}, {{2.6, 0.3, 0}, {0, 0, 1}}};

    for (const char* beginning : {"along a parallel", "along a meridian"}) {
      // After the first pass the loop no longer starts at the corner of the lowest u and v, which
      // ends the work on a torus.
      if (patch.kind == kTorusPatch && corners[0] != at(u0, v0)) break;  // see kTorusPatch
      SCOPED_TRACE(beginning);
      const Face face = {patch.kind, {loop}};
      const ReadBodies read(PrcExact::FileOf({Body({plate, face}, kTolerance)}));
      ASSERT_TRUE(read.bodies.at(0));
      QvBrepData& body = *read.bodies[0];
      ASSERT_EQ(2u, body.FaceCount());
      ExpectLoop(*body.GetFace(1), corners, middles);
      EXPECT_EQ("", MeshFault(truth, MeshedBody(body, MeshSettings(0.01)).triangles, 0.01));
      // All three lists move on by one together, so corners and middles still fit their edges
      // while the loop now starts with a meridian.
      std::rotate(loop.begin(), loop.begin() + 1, loop.end());
      std::rotate(corners.begin(), corners.begin() + 1, corners.end());
      std::rotate(middles.begin(), middles.begin() + 1, middles.end());
    }
  }
}

// A spline that takes one side from a plane patch, and the patches are written before the others.
TEST(CompactShapes, AllSortsOfFacesStandInTheirOrder) {
  // The inner points lie where the others let expect, above, beside, and anywhere.
  const Spline spline = {2,
                         2,
                         {{0, 0, 0},
                          {0, 2, 0},
                          {0, 4, 0},  //
                          {2, 0, 0},
                          {2, 2, 0},
                          {2, 4, 0.5},  //
                          {4, 0, 0},
                          {4.3, 2.2, 0},
                          {5, 4, 1}}};
  // A quadratic Bezier patch worked out by hand from Bernstein weights, so it does not depend on
  // the geometry code it is compared with.
  const auto at = [&](double u, double v) {
    const double byU[] = {(1 - u) * (1 - u), 2 * u * (1 - u), u * u};
    const double byV[] = {(1 - v) * (1 - v), 2 * v * (1 - v), v * v};
    PrcPoint sum = {};
    // One index runs over 9 points with 3 coordinates each: 14 is point 4, the middle in both u
    // and v, and its coordinate z.
    for (int i = 0; i < 27; ++i)
      sum[i % 3] += byU[i / 9] * byV[i / 3 % 3] * spline.points[i / 3][i % 3];
    return sum;
  };
  const std::vector<PrcPoint> corners = {at(0, 0), at(1, 0), at(1, 1), at(0, 1)};
  const std::vector<Face> faces = {
      {kPlane, {Polygon({{0, 0, -3}, {0, 0, 0}, {-3, 0, 0}})}, PrcPoint{0, -1, 0}},
      {kPlanePatch, {Polygon({{4, 0, 0}, {0, 0, 0}, {0, 0, -3}, {4, 0, -3}})}, PrcPoint{0, -1, 0}},
      {kPlane, {Polygon({{0, 0, 20}, {1, 0, 20}, {0, 1, 20}})}, PrcPoint{0, 0, 1}},
      {kSplinePatch, {Polygon(corners)}, {}, spline},
      {kPlanePatch,
       {Polygon({{0, 0, 30}, {1, 0, 30}, {1, 1, 30}, {0, 1, 30}})},
       PrcPoint{0, 0, 1}}};
  const ReadBodies read(PrcExact::FileOf({Body(faces, kTolerance)}));
  ASSERT_TRUE(read.bodies.at(0));
  QvBrepData& body = *read.bodies[0];
  ASSERT_EQ(5u, body.FaceCount());
  // Face 3 is left out since its borders are curved: the one at v = 1 has its middle at x = 2.25,
  // where a straight one would have 2.5.
  for (const int i : {0, 1, 2, 4}) {
    SCOPED_TRACE(i);
    ExpectPolygon(*body.GetFace(i), faces[i].loops[0]);
  }
  ExpectLoop(*body.GetFace(3), corners, {at(0.5, 0), at(1, 0.5), at(0.5, 1), at(0, 0.5)});
  for (const double u : {0.2, 0.5, 0.9}) {
    QvgVector3d point;
    // The surface must also keep its parameters, because the same u and v have to give the same
    // point.
    ASSERT_EQ(kStatusOk, body.GetFace(3)->Surface()->EvaluatePoint({u, 0.7}, point));
    EXPECT_LT((point - Vector(at(u, 0.7))).length(), kTolerance);
  }
  QvSArray<QvPtr<QvEdge>> edges;
  body.GetEdges(edges);
  // The plane patch shares one edge with the first triangle and another with the spline, so 18
  // borders make 16 edges. The other two faces stand alone.
  EXPECT_EQ(3u + 4 + 3 + 4 + 4 - 2, edges.GetSize());
}
