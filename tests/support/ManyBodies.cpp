/*
 * Builds the records of closed bodies, each ending in Closed, which wraps the faces into one
 * closed shell. Where two faces meet, or one face meets itself at a seam, they share one edge
 * record but have a coedge each, with opposite senses. The coedge written second names the first
 * as its neighbour, so the order in which loops are made matters: the helpers keep the first
 * coedge until the second side comes along. The torus of Ring closes on itself and has no edges.
 */
#include "tests/support/ManyBodies.h"

#include <algorithm>
#include <cmath>
#include <map>

using namespace PrcExact;

namespace ManyBodies {

namespace {

// Places the record it is given and hands the same one back, so that calls can be nested.
Ptr At(Ptr record, const PrcPoint& place) {
  record->placement = PrcPlacement::At(place);
  return record;
}

Ptr Closed(const std::vector<std::pair<Ptr, int>>& faces) {
  return Brep({Connex({Shell(faces, /*isClosed=*/true)})});
}

PrcPoint Plus(const PrcPoint& a, double x, double y, double z) {
  return {a[0] + x, a[1] + y, a[2] + z};
}

}  // namespace

// Numbers run along x first, then on to the next row in y: with 8 in a row and distance 1, number
// 10 lies at (2, 1, 0). `inRow` must not be 0.
PrcPoint InGrid(int i, int inRow, double distance) {
  return {distance * (i % inRow), distance * (i / inRow), 0};
}

Ptr Ball(const PrcPoint& centre, double radius) {
  const Domain whole{{0, -kTurn / 4}, {kTurn, kTurn / 4}};
  // Half a circle, from a quarter turn below to a quarter turn above. With the y axis turned to z
  // it starts at the lowest point of the ball and ends at the highest, where the two vertices
  // stand.
  const Ptr meridian = At(Circle(radius, {-kTurn / 4, kTurn / 4}), centre);
  meridian->placement->behaviour = 3;
  meridian->placement->yAxis = {0, 0, 1};
  const Ptr seam = Edge(meridian, Vertex(Plus(centre, 0, 0, -radius)),
                        Vertex(Plus(centre, 0, 0, radius)));
  // The one loop goes up the seam and down again. Only the way down names a neighbour, as it is
  // written second.
  const Ptr up = CoEdge(seam, {}, 1), down = CoEdge(seam, {}, 0);
  return Closed({{Face(At(Sphere(radius, whole), centre), {Loop({{up}, {down, up}})}), 1}});
}

Ptr Ring(const PrcPoint& centre, double majorRadius, double minorRadius) {
  const Domain whole{{0, 0}, {kTurn, kTurn}};
  return Closed({{Face(At(Torus(majorRadius, minorRadius, whole), centre), {}), 1}});
}

// Three fillets, each a third of the tube.
Ptr FilletRing(const PrcPoint& centre, double majorRadius, double minorRadius) {
  constexpr int kFaces = 3, kSections = 9;
  // Rims lie at thirds of a turn round the tube. With radii 0.35 and 0.1, rim 0 has radius 0.45 at
  // height 0, and rim 1 has radius 0.3 at height 0.087. Rim 3 is rim 0 again, which lets the last
  // face ask for `i + 1`.
  const auto rimRadius = [&](int rim) {
    return majorRadius + minorRadius * std::cos(kTurn * rim / kFaces);
  };
  const auto rimHeight = [&](int rim) { return minorRadius * std::sin(kTurn * rim / kFaces); };

  Ptr rims[kFaces], first[kFaces];  // with the coedge that was written first
  for (int i = 0; i < kFaces; ++i) {
    const Ptr vertex = Vertex(Plus(centre, rimRadius(i), 0, rimHeight(i)));
    rims[i] = Edge(At(Circle(rimRadius(i)), Plus(centre, 0, 0, rimHeight(i))), vertex, vertex);
  }
  // The neighbour is read before the new coedge takes its place. Face 0 is the first on rims 0 and
  // 1, face 1 then finds its neighbour on rim 1, and face 2 finds one on rims 2 and 0.
  const auto loopOn = [&](int rim, int sense) {
    const Ptr coedge = CoEdge(rims[rim], {}, sense), neighbour = first[rim];
    first[rim] = coedge;
    return Loop({{coedge, neighbour}});
  };
  std::vector<std::pair<Ptr, int>> faces;
  for (int i = 0; i < kFaces; ++i) {
    SampledFillet fillet;
    for (int k = 0; k < kSections; ++k) {
      SampledFillet::Section section;
      const double u = section.parameter = kTurn * k / (kSections - 1);
      section.number = k == 0 || k + 1 == kSections ? 6 : 3;
      const double c = std::cos(u), s = std::sin(u);
      // Position, first and second derivative along the ring. The last number scales the height,
      // which is constant on a rim, so it is 1 for the position and 0 for the derivatives.
      const PrcPoint turns[] = {{c, s, 1}, {-s, c, 0}, {-c, -s, 0}};  // with their derivatives
      for (int derivative = 0; derivative < 3; ++derivative) {
        const auto& [x, y, z] = turns[derivative];
        for (int rail = 0; rail < 2; ++rail) {
          const double radius = rimRadius(i + rail);
          section.points[derivative][rail] = {radius * x, radius * y, rimHeight(i + rail) * z};
        }
        // The third point is the middle of the tube, about which the section's arc turns.
        section.points[derivative][2] = {majorRadius * x, majorRadius * y, 0};
      }
      section.angle = {kTurn / kFaces, 0, 0};
      fillet.sections.push_back(section);
    }
    fillet.reference = 1;
    fillet.values = {0, 1};
    fillet.domain = {{0, 0}, {kTurn, 1}};
    const Ptr surface = At(fillet.Make(), centre);
    faces.push_back({Face(surface, {loopOn(i, 1), loopOn((i + 1) % kFaces, 0)}), 1});
  }
  return Closed(faces);
}

Ptr Box(const PrcPoint& centre, double side) {
  const double h = side / 2;
  Ptr vertices[8];
  PrcPoint corners[8];
  for (int i = 0; i < 8; ++i) {
    // The bits of the number choose the sides: 1 for x, 2 for y, 4 for z. Corner 5 lies at (+h,
    // -h, +h).
    corners[i] = Plus(centre, i & 1 ? h : -h, i & 2 ? h : -h, i & 4 ? h : -h);
    vertices[i] = Vertex(corners[i]);
  }
  std::map<std::pair<int, int>, std::pair<Ptr, Ptr>> edges;  // each with its first coedge
  // Anticlockwise from outside.
  constexpr int kSides[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  std::vector<std::pair<Ptr, int>> faces;
  for (const auto& side4 : kSides) {
    std::vector<Neighbours> loop;
    for (int k = 0; k < 4; ++k) {
      const int a = side4[k], b = side4[(k + 1) % 4];
      // The sorted pair is the key, so both faces find the same edge whichever way they run.
      // Corners 0 and 1 are met first as 1 to 0, with sense 0, and then in the third face as 0 to
      // 1, with sense 1 and the first coedge as neighbour.
      auto& [edge, first] = edges[std::minmax(a, b)];
      const Ptr neighbour = first;
      if (!edge) {
        const int low = std::min(a, b), high = std::max(a, b);
        edge = Edge(Polyline({corners[low], corners[high]}), vertices[low], vertices[high]);
      }
      const Ptr coedge = CoEdge(edge, {}, a < b);
      if (!first) first = coedge;
      loop.push_back({coedge, neighbour});
    }
    // The second and the fourth corner span the plane from the first one. As the corners go
    // anticlockwise from outside, x cross y points outwards. Dividing by `side` makes unit axes,
    // so it must not be 0.
    const PrcPoint &o = corners[side4[0]], &x = corners[side4[1]], &y = corners[side4[3]];
    const Ptr plane = At(Plane({{-1, -1}, {2, 2}}), o);
    plane->placement->behaviour = 3;
    for (int axis = 0; axis < 3; ++axis) {
      plane->placement->xAxis[axis] = (x[axis] - o[axis]) / side;
      plane->placement->yAxis[axis] = (y[axis] - o[axis]) / side;
    }
    faces.push_back({Face(plane, {Loop(loop)}), 1});
  }
  return Closed(faces);
}

Ptr TurnedPart(const PrcPoint& start, int grooves, double radius) {
  // With radius 1 and 3 grooves, a groove has radius 0.1, they follow each other every 0.4, and
  // the bar is 1.4 long. The first one reaches from 0.2 to 0.4. Without grooves a bar of length
  // 0.2 remains.
  const double groove = radius / 10, step = 4 * groove;
  const double length = step * grooves + 2 * groove;
  std::vector<std::pair<Ptr, int>> faces;
  // A face that ends on a rim, and the next one that begins there.
  Ptr rim, lastCoEdge;
  // Leaves the new rim and its coedge behind for endRim, so each rim must be ended before the next
  // one begins.
  const auto beginRim = [&](double z) {
    const Ptr vertex = Vertex(Plus(start, radius, 0, z));
    rim = Edge(At(Circle(radius), Plus(start, 0, 0, z)), vertex, vertex);
    return lastCoEdge = CoEdge(rim, {}, 0);
  };
  const auto endRim = [&](int sense) { return Loop({{CoEdge(rim, {}, 1), lastCoEdge}}, sense); };
  const Domain endless{{-12345, -12345}, {12345, 12345}};
  const Domain bar{{0, -12345}, {kTurn, 12345}};

  faces.push_back({Face(At(Plane(endless), start), {Loop({beginRim(0)}, 0)}), 0});
  for (int i = 0; i < grooves; ++i) {
    const double z = step * i + 2 * groove;
    // Has to come before beginRim below, which replaces the rim that this loop closes.
    const Ptr below = endRim(1);
    const Ptr wall = At(Cylinder(radius, bar), start);
    faces.push_back({Face(wall, {below, Loop({beginRim(z)})}), 1});
    // The torus about the groove's middle, whose inner half is seen from inside of the tube.
    const Ptr from = endRim(0);
    // The tube's middle runs on the surface of the bar, so its inner half cuts a half circle that
    // meets the bar at `z` and at `z + 2 * groove`.
    const Ptr tube = At(Torus(radius, groove, {{0, 0}, {kTurn, kTurn}}),
                        Plus(start, 0, 0, z + groove));
    faces.push_back({Face(tube, {from, Loop({beginRim(z + 2 * groove)}, 0)}), 0});
  }
  const Ptr below = endRim(1), wall = At(Cylinder(radius, bar), start);
  faces.push_back({Face(wall, {below, Loop({beginRim(length)})}), 1});
  faces.push_back({Face(At(Plane(endless), Plus(start, 0, 0, length)), {endRim(1)}), 1});
  return Closed(faces);
}

}  // namespace ManyBodies
