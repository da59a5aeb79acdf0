/*
 * Builds meshes in memory and flattens them into the index lists of a record. The free functions
 * place points with AddPoint, whose results are the corner numbers for AddTriangle, called
 * directly or through AddFacet for flat faces. Triangles, faces and normals grow together, so
 * triangle t owns the normals 3t to 3t + 2. Plain then groups the triangles by face and turns
 * point numbers into offsets.
 */
#include "tests/support/PrcShape.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kFullTurn = 6.283185307179586;

PrcPoint Unit(double x, double y, double z) {
  const double length = std::sqrt(x * x + y * y + z * z);
  return {x / length, y / length, z / length};
}

// The normal follows from the order of the corners, so they must run anticlockwise as seen from
// outside. Giving it to all three corners makes the facet flat.
void AddFacet(PrcShape& mesh, unsigned face, unsigned a, unsigned b, unsigned c) {
  const PrcPoint normal = PrcNormal(mesh.points[a], mesh.points[b], mesh.points[c]);
  mesh.AddTriangle(face, {a, b, c}, {normal, normal, normal});
}

constexpr unsigned kNone = 0xFFFFFFFF;

// Where the value stands in the list.  It is added, unless it equals the last one at its point.
template <std::size_t size>
unsigned PlaceOf(const std::array<double, size>& value, unsigned& last,
                 std::vector<double>& values) {
  // The test for kNone has to come first, since the comparison would otherwise start far outside
  // the list. Only the latest value of a point is compared: normals A, B, A at one point are
  // stored three times.
  if (last == kNone || !std::equal(value.begin(), value.end(), values.begin() + last)) {
    last = values.size();
    values.insert(values.end(), value.begin(), value.end());
  }
  return last;
}

}  // namespace

unsigned PrcShape::AddPoint(double x, double y, double z) {
  points.push_back({x, y, z});
  return points.size() - 1;
}

void PrcShape::AddTriangle(unsigned face, const std::array<unsigned, 3>& corners,
                          const std::array<PrcPoint, 3>& cornerNormals) {
  triangles.push_back(corners);
  faces.push_back(face);
  normals.insert(normals.end(), cornerNormals.begin(), cornerNormals.end());
}

// At least one triangle is needed, for the largest face number is read from the list. Styles, if
// given, must reach up to that number, and colours and textures need three entries for each
// triangle.
PrcTriangles PrcShape::Plain() const {
  PrcTriangles plain;
  plain.hasFaces = true;
  for (const PrcPoint& point : points) {
    plain.coordinates.insert(plain.coordinates.end(), point.begin(), point.end());
  }
  // A face number without triangles still gets a face, of size 0, so that face i keeps styles[i].
  std::vector<std::vector<unsigned>> ofFaces(1 + *std::max_element(faces.begin(), faces.end()));
  for (unsigned i = 0; i < triangles.size(); ++i) ofFaces[faces[i]].push_back(i);
  // These last across faces, so two faces that meet smoothly at a point can share its normal.
  std::vector<unsigned> normalOf(points.size(), kNone), textureOf(points.size(), kNone);
  std::vector<unsigned>& indices = plain.triangleIndices;
  for (std::size_t i = 0; i < ofFaces.size(); ++i) {
    PrcFace& face = plain.faces.Add<PrcFace>();
    if (!styles.empty()) face.styles = {styles[i]};
    if (!textures.empty()) {
      face.usedEntities = 0x0200;
      face.textureCoordinates = 1;
    }
    // The start counts indices, not triangles. After two triangles it is 12, or 18 with textures.
    face.startOfTriangles = indices.size();
    face.triangleSizes = {static_cast<unsigned>(ofFaces[i].size())};
    for (const unsigned triangle : ofFaces[i]) {
      for (unsigned corner = 3 * triangle; corner < 3 * triangle + 3; ++corner) {
        const unsigned point = triangles[triangle][corner % 3];
        indices.push_back(PlaceOf(normals[corner], normalOf[point], plain.normals));
        if (!textures.empty()) {
          indices.push_back(
              PlaceOf(textures[corner], textureOf[point], plain.textureCoordinates));
        }
        indices.push_back(3 * point);
        if (colors.empty()) continue;
        face.colors.emplace_back(colors[corner].begin(), colors[corner].end());
      }
    }
  }
  return plain;
}

PrcShape PrcBox(double x, double y, double z) {
  PrcShape mesh;
  // The bits of i choose the coordinates: point 5 is (x, 0, z).
  for (unsigned i = 0; i < 8; ++i) mesh.AddPoint(i & 1 ? x : 0, i & 2 ? y : 0, i & 4 ? z : 0);
  const unsigned sides[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  for (unsigned face = 0; face < 6; ++face) {
    const unsigned* side = sides[face];
    AddFacet(mesh, face, side[0], side[1], side[2]);
    AddFacet(mesh, face, side[0], side[2], side[3]);
  }
  mesh.flatFaces.assign(6, true);
  return mesh;
}

PrcShape PrcCylinder(double radius, double height, unsigned segments) {
  PrcShape mesh;
  std::vector<PrcPoint> outwards;
  for (unsigned i = 0; i < segments; ++i) {
    const double angle = kFullTurn * i / segments;
    outwards.push_back({std::cos(angle), std::sin(angle), 0});
    // Segment i has its bottom point at 2i and its top point at 2i + 1, which the triangles below
    // rely on.
    mesh.AddPoint(radius * std::cos(angle), radius * std::sin(angle), 0);
    mesh.AddPoint(radius * std::cos(angle), radius * std::sin(angle), height);
  }
  const unsigned bottom = mesh.AddPoint(0, 0, 0), top = mesh.AddPoint(0, 0, height);
  for (unsigned i = 0; i < segments; ++i) {
    const unsigned j = (i + 1) % segments;
    const PrcPoint &here = outwards[i], &next = outwards[j];
    mesh.AddTriangle(0, {2 * i, 2 * j, 2 * j + 1}, {here, next, next});
    mesh.AddTriangle(0, {2 * i, 2 * j + 1, 2 * i + 1}, {here, next, here});
    // j comes before i here, so that the bottom looks down while the top looks up.
    AddFacet(mesh, 1, bottom, 2 * j, 2 * i);
    AddFacet(mesh, 2, top, 2 * i + 1, 2 * j + 1);
  }
  mesh.flatFaces = {false, true, true};
  return mesh;
}

PrcShape PrcTorus(double major, double minor, unsigned around, unsigned across, double bumps) {
  PrcShape mesh;
  std::vector<PrcPoint> normals;
  for (unsigned i = 0; i < around; ++i) {
    for (unsigned j = 0; j < across; ++j) {
      const double u = kFullTurn * i / around, v = kFullTurn * j / across;
      const double bump = bumps * std::sin(12.3 * i) * std::cos(4.56 * j);
      const double distance = major + (minor + bump) * std::cos(v);
      mesh.AddPoint(distance * std::cos(u), distance * std::sin(u), (minor + bump) * std::sin(v));
      // Without bumps this is the exact normal; with them it is an approximation, tilted by the
      // bump.
      normals.push_back(
          Unit(std::cos(v) * std::cos(u), std::cos(v) * std::sin(u), std::sin(v) + bump));
    }
  }
  const auto add = [&](unsigned a, unsigned b, unsigned c) {
    mesh.AddTriangle(0, {a, b, c}, {normals[a], normals[b], normals[c]});
  };
  for (unsigned i = 0; i < around; ++i) {
    for (unsigned j = 0; j < across; ++j) {
      // Both directions wrap, so no point is doubled at a seam. With 4 by 3 points the last cell
      // gives the triangles 11, 2, 0 and 11, 0, 9.
      const unsigned next = (i + 1) % around, above = (j + 1) % across;
      add(i * across + j, next * across + j, next * across + above);
      add(i * across + j, next * across + above, i * across + above);
    }
  }
  return mesh;
}

PrcShape PrcBall(double radius, unsigned around, unsigned across) {
  PrcShape mesh;
  std::vector<PrcPoint> normals;
  const auto addPoint = [&](const PrcPoint& normal) {
    normals.push_back(normal);
    return mesh.AddPoint(radius * normal[0], radius * normal[1], radius * normal[2]);
  };
  const unsigned south = addPoint({0, 0, -1}), north = addPoint({0, 0, 1}), first = north + 1;
  for (unsigned j = 1; j < across; ++j) {
    const double height = kFullTurn / 2 * j / across;
    for (unsigned i = 0; i < around; ++i) {
      const double turn = kFullTurn * i / around;
      addPoint({std::sin(height) * std::cos(turn), std::sin(height) * std::sin(turn),
                -std::cos(height)});
    }
  }
  const auto add = [&](unsigned a, unsigned b, unsigned c) {
    mesh.AddTriangle(0, {a, b, c}, {normals[a], normals[b], normals[c]});
  };
  // `across` must be at least 2, or the unsigned difference wraps. With exactly 2 there is one
  // row, the loop over rows is skipped and both fans share it.
  const unsigned last = first + (across - 2) * around;
  for (unsigned i = 0; i < around; ++i) {
    const unsigned next = (i + 1) % around;
    add(south, first + next, first + i);
    for (unsigned row = first; row < last; row += around) {
      add(row + i, row + next, row + around + next);
      add(row + i, row + around + next, row + around + i);
    }
    add(north, last + i, last + next);
  }
  return mesh;
}

PrcShape PrcUmbrella(double radius, double height, unsigned facets) {
  PrcShape mesh;
  const unsigned tip = mesh.AddPoint(0, 0, height);
  for (unsigned i = 0; i < facets; ++i) {
    const double angle = kFullTurn * i / facets;
    mesh.AddPoint(radius * std::cos(angle), radius * std::sin(angle), i % 2 * height / 10);
  }
  // The rim has the numbers 1 to `facets`; the last facet wraps back to 1.
  for (unsigned i = 0; i < facets; ++i) AddFacet(mesh, 0, tip, i + 1, (i + 1) % facets + 1);
  return mesh;
}
