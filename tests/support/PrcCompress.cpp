/*
 * Turns a triangle mesh into the lists of a compressed triangle record and works out alongside
 * what readers will decode from them. From a start triangle it walks over shared edges with a
 * stack; each triangle adds its corners, normals, look and textures, and two bits that tell over
 * which edges the walk goes on. Predictions rest on decoded values instead of the mesh's own, so
 * that rounding errors do not add up. Neighbours and sharp vertices must be found before the walk,
 * and the order of points and triangles goes back to the caller through the settings.
 */
#include "tests/support/PrcCompress.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace {

constexpr double kRightAngle = 1.5707963267948966;
constexpr unsigned kNone = 0xFFFFFFFF;

PrcPoint operator+(const PrcPoint& a, const PrcPoint& b) {
  return {a[0] + b[0], a[1] + b[1], a[2] + b[2]};
}
PrcPoint operator-(const PrcPoint& a, const PrcPoint& b) {
  return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}
PrcPoint operator*(double f, const PrcPoint& a) { return {f * a[0], f * a[1], f * a[2]}; }
PrcPoint Cross(const PrcPoint& a, const PrcPoint& b) {
  return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}
double Dot(const PrcPoint& a, const PrcPoint& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

// Writers take roots by steps, which end a last bit beside the true root for a quarter of all
// values; readers must find the same.  From 2 on the steps start at the square with half its
// exponent.
double Root(float squared) {
  int exponent = 0;
  const double mantissa = 2 * std::frexp(double{squared}, &exponent);
  // For 16 the mantissa is 1 and the exponent 5, so the steps start at 4, already the root. For
  // 100 they start at 1.5625 * 8 = 12.5 and go on to 10.25.
  double root = squared < 2 ? squared : std::ldexp(mantissa, (exponent - 1) / 2);
  for (int step = 0; step < 100; ++step) {
    const double next = (root + squared / root) * 0.5;
    if (next == root) return root;
    root = next;
  }
  // Zero ends here too: 0 / 0 makes each step NaN, which never equals itself. MakeUnit relies on
  // the negative answer to refuse a vector without length.
  return -1;
}

bool MakeUnit(PrcPoint& a) {
  const double length = Root(Dot(a, a));
  if (length < 1.1920928955078125e-07) return false;
  a = {a[0] / length, a[1] / length, a[2] / length};
  return true;
}

void Require(bool condition, const char* what) {
  if (!condition) throw std::invalid_argument(what);
}

double AngleBetween(PrcPoint a, PrcPoint b) {
  Require(MakeUnit(a) && MakeUnit(b), "a triangle without a side");
  const double cosine = Dot(a, b);
  // Rounding can carry the cosine of parallel sides past 1, where acos gives NaN; both ends are
  // therefore caught before it.
  if (cosine > 1 - 1e-12) return std::acos(1.0);
  if (cosine < -(1 - 1e-12)) return std::acos(-1.0);
  return std::acos(cosine);
}

struct Frame {
  PrcPoint e1, e2, e3;
};

// `towards` decides on which side of the triangle the third axis is; `turned` tells.
Frame FrameOf(const PrcPoint& p0, const PrcPoint& p1, const PrcPoint& p2, const PrcPoint& towards,
              bool& turned) {
  PrcPoint v = p1 - p0, w = p2 - p0, a = p2 - p1;
  Require(MakeUnit(v) && MakeUnit(w) && MakeUnit(a), "a triangle without a side");
  // Each value is the distance of one corner's angle from a right angle. The nearest corner gives
  // the axes, as the cross product of its unit sides is the longest. If two share the smallest
  // value, the later corner wins. All branches give e3 the same sense.
  const double d0 = std::fabs(AngleBetween(v, w) - kRightAngle);
  const double d1 = std::fabs(AngleBetween(a, -1 * v) - kRightAngle);
  const double d2 = std::fabs(AngleBetween(-1 * w, -1 * a) - kRightAngle);
  Frame frame;
  if (d1 > d0 && d2 > d0) {
    frame.e1 = v;
    frame.e3 = Cross(v, w);
  } else if (d2 > d1) {
    frame.e1 = a;
    frame.e3 = Cross(-1 * a, v);
  } else {
    frame.e1 = -1 * w;
    frame.e3 = Cross(w, a);
  }
  Require(MakeUnit(frame.e3), "a triangle without a plane");
  // e2 is computed after this flip and turns along with e3, so that the frame stays right-handed.
  turned = Dot(frame.e3, towards) < 0;
  if (turned) frame.e3 = -1 * frame.e3;
  frame.e2 = Cross(frame.e3, frame.e1);
  MakeUnit(frame.e2);
  return frame;
}

class Compressor {
 public:
  Compressor(const PrcShape& mesh, PrcCompression& settings);
  PrcCompressedTriangles Run();

 private:
  // An edge of a triangle, from corner `side % 3` to the next one; `side / 3` is the triangle.
  using Side = unsigned;

  using TexturePoint = std::array<double, 2>;
  // `given` serves to recognise coordinates that come again, `decoded` to predict others.
  struct Texture {
    TexturePoint given;
    TexturePoint decoded;
  };

  struct Vertex {
    unsigned number = kNone;  // in the file
    bool hasSeveralNormals = false;
    std::vector<PrcPoint> normals;  // as readers find them
    std::vector<Texture> textures;
  };

  void FindNeighbours();
  void FindSharpVertices();
  void Start(unsigned triangle);
  void GoOnOver(Side side);
  void AddCorner(unsigned point, const PrcExpectedPoint& expected);
  void Finish(unsigned triangle, unsigned a, unsigned b, unsigned c);
  void AddLook(unsigned triangle, const std::array<unsigned, 3>& corners);
  void AddTextures(unsigned triangle, const std::array<unsigned, 3>& ordered);
  PrcPoint AddNormal(unsigned triangle, unsigned point, const PrcPoint (&corners)[3]);
  PrcPoint Encode(const PrcPoint& normal, const PrcPoint (&corners)[3]);
  bool Push(Side side);

  unsigned NumberOf(unsigned point) const { return m_vertices[point].number; }
  const PrcPoint& Decoded(unsigned point) const { return m_decoded[NumberOf(point)]; }
  // The corner of the triangle that is neither of the two.
  unsigned ThirdCorner(unsigned triangle, unsigned a, unsigned b) const {
    for (const unsigned corner : m_mesh.triangles[triangle]) {
      if (corner != a && corner != b) return corner;
    }
    throw std::invalid_argument("a triangle with a corner twice");
  }
  // The place of the corner in the lists that have three entries for each triangle.
  std::size_t PlaceOf(unsigned triangle, unsigned point) const {
    const auto& corners = m_mesh.triangles[triangle];
    // The point has to be a corner of the triangle; otherwise the place would be that of the next
    // triangle's first corner.
    return 3 * triangle + (std::find(corners.begin(), corners.end(), point) - corners.begin());
  }
  Side SideBetween(unsigned triangle, unsigned a, unsigned b) const {
    const auto& corners = m_mesh.triangles[triangle];
    const unsigned third = ThirdCorner(triangle, a, b);
    for (int i = 0; i < 3; ++i) {
      // Side i runs from corner i to the next, so the corner left over is i + 2. In triangle 4
      // with corners 7, 9, 2 the side between 9 and 2 leaves 7, which gives i = 1 and side 13.
      if (corners[(i + 2) % 3] == third) return 3 * triangle + i;
    }
    return kNone;
  }

  const PrcShape& m_mesh;
  PrcCompression& m_settings;
  PrcCompressedTriangles m_out;
  double m_largestAngle;     // as stored, for a right angle
  // With 8 bits a step is 1.5708 / 255 = 0.00616, and the chord over the diagonal of two such
  // steps is about 0.0087. The value is computed from m_largestAngle, which therefore has to be
  // declared before it.
  double m_normalTolerance;  // the length of the difference of two normals that count as equal
  // For each side the same edge as its other triangle counts it, or kNone at a border.
  std::vector<Side> m_neighbours;
  std::vector<bool> m_isDone;
  std::vector<Side> m_stack;
  std::vector<Vertex> m_vertices;
  std::vector<PrcPoint> m_decoded;               // the points as readers find them, by number
  std::vector<std::vector<PrcPoint>> m_ofFaces;  // the normal of each flat face, once it is known
  std::vector<bool> m_isFaceKnown;
};

Compressor::Compressor(const PrcShape& mesh, PrcCompression& settings)
    : m_mesh(mesh),
      m_settings(settings),
      m_largestAngle((1 << settings.normalBits) - 1),
      m_normalTolerance(2 * std::sin(std::sqrt(2.0) * kRightAngle / m_largestAngle / 2)),
      m_neighbours(3 * mesh.triangles.size(), kNone),
      m_isDone(mesh.triangles.size()),
      m_vertices(mesh.points.size()) {
  m_out.quantum = settings.quantum;
  m_out.normalBits = settings.normalBits;
  m_out.oneNormal = mesh.flatFaces;
  // Faces are numbered from 0, so the highest number fixes the size. The mesh must have at least
  // one triangle, since the maximum of an empty list cannot be read.
  m_ofFaces.resize(*std::max_element(mesh.faces.begin(), mesh.faces.end()) + 1);
  m_isFaceKnown.resize(m_ofFaces.size());
  if (!mesh.colors.empty()) m_out.colored.assign(m_ofFaces.size(), true);
  if (!mesh.textures.empty()) m_out.textures.emplace().quantum = settings.textureQuantum;
  FindNeighbours();
  FindSharpVertices();
}

void Compressor::FindNeighbours() {
  struct Edge {
    unsigned long long points;  // the smaller number above
    Side side;
    bool operator<(const Edge& other) const { return points < other.points; }
  };
  std::vector<Edge> edges;
  edges.reserve(m_neighbours.size());
  for (Side side = 0; side < m_neighbours.size(); ++side) {
    const auto& corners = m_mesh.triangles[side / 3];
    const auto ends = std::minmax(corners[side % 3], corners[(side + 1) % 3]);
    // Both triangles of an edge get the same key, whichever way they run along it: corners 7 and 3
    // and corners 3 and 7 both put 3 above 7.
    edges.push_back({static_cast<unsigned long long>(ends.first) << 32 | ends.second, side});
  }
  std::sort(edges.begin(), edges.end());
  for (std::size_t i = 0; i + 1 < edges.size(); ++i) {
    if (edges[i].points != edges[i + 1].points) continue;
    // Sorting has brought equal edges side by side. With a third triangle, the second is already
    // paired when its turn comes, and this throws.
    Require(m_neighbours[edges[i].side] == kNone, "an edge with three triangles");
    m_neighbours[edges[i].side] = edges[i + 1].side;
    m_neighbours[edges[i + 1].side] = edges[i].side;
  }
}

void Compressor::FindSharpVertices() {
  std::vector<const PrcPoint*> first(m_mesh.points.size());
  for (std::size_t i = 0; i < m_mesh.normals.size(); ++i) {
    const unsigned point = m_mesh.triangles[i / 3][i % 3];
    if (!first[point]) first[point] = &m_mesh.normals[i];
    // Each normal is compared with the first one of its vertex. The result must stand before the
    // walk, because AddNormal stores it with the first normal.
    const PrcPoint difference = m_mesh.normals[i] - *first[point];
    if (Dot(difference, difference) > m_normalTolerance * m_normalTolerance) {
      m_vertices[point].hasSeveralNormals = true;
    }
  }
}

PrcCompressedTriangles Compressor::Run() {
  for (unsigned triangle = 0; triangle < m_mesh.triangles.size(); ++triangle) {
    if (m_isDone[triangle]) continue;
    // Begins each part of the mesh that the walk has not reached. When goesOn is unset nothing is
    // pushed, and every triangle starts by itself.
    Start(triangle);
    while (!m_stack.empty()) {
      const Side side = m_stack.back();
      m_stack.pop_back();
      // While the side waited on the stack, its neighbour may have been reached over another edge;
      // without this check it would be stored twice.
      if (!m_isDone[m_neighbours[side] / 3]) GoOnOver(side);
    }
  }
  return std::move(m_out);
}

// A point gets its number when it is first met. The number is its place in m_decoded and in
// m_settings.points, so both have to grow together; later corners store only the number.
void Compressor::AddCorner(unsigned point, const PrcExpectedPoint& expected) {
  unsigned& number = m_vertices[point].number;
  m_out.isKnown.push_back(number != kNone);
  if (number != kNone) {
    m_out.known.push_back(number);
    return;
  }
  number = m_decoded.size();
  m_decoded.push_back(
      expected.AddSteps(m_mesh.points[point], m_settings.quantum, m_out.offsets));
  m_settings.points.push_back(point);
}

void Compressor::Start(unsigned triangle) {
  const auto [a, b, c] = m_mesh.triangles[triangle];
  AddCorner(a, {});
  AddCorner(b, {Decoded(a)});
  AddCorner(c, {0.5 * (Decoded(a) + Decoded(b))});
  Finish(triangle, a, b, c);
}

void Compressor::GoOnOver(Side side) {
  const auto& corners = m_mesh.triangles[side / 3];
  unsigned n = corners[side % 3], o = corners[(side + 1) % 3];
  if (NumberOf(o) < NumberOf(n)) std::swap(n, o);
  // The reference leads into m_decoded, which AddCorner may reallocate. `expected` has to be
  // computed before that call, and `opposite` must not be used after it.
  const PrcPoint& opposite = Decoded(ThirdCorner(side / 3, n, o));
  const auto expected = PrcExpectedPoint::Behind(Decoded(n), Decoded(o), opposite);
  const unsigned triangle = m_neighbours[side] / 3;
  const unsigned p = ThirdCorner(triangle, n, o);
  AddCorner(p, expected);
  Finish(triangle, n, o, p);
}

// What is stored for each triangle, whose corners the file has in the order a, b, c.
void Compressor::Finish(unsigned triangle, unsigned a, unsigned b, unsigned c) {
  m_isDone[triangle] = true;
  m_settings.triangles.push_back(triangle);
  m_out.faces.push_back(m_mesh.faces[triangle]);

  const bool startsWithHigher = NumberOf(b) < NumberOf(a);
  const unsigned n = startsWithHigher ? b : a, o = startsWithHigher ? a : b;
  const PrcPoint corners[3] = {Decoded(n), Decoded(o), Decoded(c)};
  const PrcPoint normal = AddNormal(triangle, n, corners);
  AddNormal(triangle, o, corners);
  AddNormal(triangle, c, corners);
  AddLook(triangle, {a, b, c});
  if (m_out.textures) AddTextures(triangle, {n, o, c});

  // f is opposed to the normal when n, o, c run counter-clockwise around it. For n (0, 0, 0), o
  // (1, 0, 0), c (0, 1, 0) and a normal along +z, f is (0, 0, -1) and isReversed becomes true.
  const PrcPoint f = Cross(corners[2] - 0.5 * (corners[0] + corners[1]), corners[1] - corners[0]);
  const bool isReversed = Dot(normal, f) < 0;
  Side first = SideBetween(triangle, a, c), second = SideBetween(triangle, b, c);
  // Afterwards `first` joins n and c if isReversed is set, and o and c if not. The swap also
  // depends on startsWithHigher because a start triangle can have its higher number at a.
  if (isReversed == startsWithHigher) std::swap(first, second);
  // The second side ends on top of the stack and is gone over first. This call stands on its own
  // line because `|` leaves the order of its operands open, and with it that of the stack.
  const bool pushesFirst = Push(first);
  m_out.continuations.push_back(pushesFirst | Push(second) << 1);
}

void Compressor::AddLook(unsigned triangle, const std::array<unsigned, 3>& corners) {
  const unsigned face = m_mesh.faces[triangle];
  // A style is stored only with the first triangle of its face, so the styles follow the order in
  // which the walk meets the faces.
  if (!m_mesh.styles.empty() && !m_isFaceKnown[face]) m_out.styles.push_back(m_mesh.styles[face]);
  m_isFaceKnown[face] = true;
  if (m_mesh.colors.empty()) return;
  for (const unsigned corner : corners) {
    const auto& color = m_mesh.colors[PlaceOf(triangle, corner)];
    m_out.colors.push_back(1);  // with alpha
    m_out.colors.insert(m_out.colors.end(), color.begin(), color.end());
  }
}

// A corner names the coordinates that its vertex had before.  The others are stored as steps from
// the mean of those that readers know already.
void Compressor::AddTextures(unsigned triangle, const std::array<unsigned, 3>& ordered) {
  PrcCompressedTextures& out = *m_out.textures;
  std::array<bool, 3> isKnown = {};
  TexturePoint sum = {};
  double count = 0;
  const auto add = [&](const TexturePoint& decoded) {
    for (int i = 0; i < 2; ++i) sum[i] += decoded[i];
    ++count;
  };
  // Known corners are all gone through before any new one is stored, so that the first prediction
  // already has the mean of everything known.
  for (int i = 0; i < 3; ++i) {
    const TexturePoint& given = m_mesh.textures[PlaceOf(triangle, ordered[i])];
    const std::vector<Texture>& had = m_vertices[ordered[i]].textures;
    const auto found = std::find_if(had.begin(), had.end(),
                                    [&](const Texture& other) { return other.given == given; });
    isKnown[i] = found != had.end();
    out.isKnown.push_back(isKnown[i]);
    if (!isKnown[i]) continue;
    out.numbers.push_back(found - had.begin());
    add(found->decoded);
  }
  for (int i = 0; i < 3; ++i) {
    if (isKnown[i]) continue;
    const TexturePoint& given = m_mesh.textures[PlaceOf(triangle, ordered[i])];
    TexturePoint decoded = given;
    for (int axis = 0; axis < 2; ++axis) {
      if (out.quantum == 0) {
        out.values.push_back(given[axis]);
        continue;
      }
      // With nothing known the mean is 0, and max avoids 0 / 0. One known value of 0.5 and a given
      // 0.62 with a quantum of 0.01 make 12 steps; the decoded 0.62 then moves the mean to 0.56
      // for the next corner.
      const double expected = sum[axis] / std::max(count, 1.0);
      out.offsets.push_back(std::lround((given[axis] - expected) / out.quantum));
      decoded[axis] = expected + out.quantum * out.offsets.back();
    }
    m_vertices[ordered[i]].textures.push_back({given, decoded});
    add(decoded);
  }
}

bool Compressor::Push(Side side) {
  const Side neighbour = m_neighbours[side];
  if (!m_settings.goesOn || neighbour == kNone || m_isDone[neighbour / 3]) return false;
  // The neighbour is not done, so that the edge was not pushed from there.
  m_stack.push_back(side);
  return true;
}

PrcPoint Compressor::AddNormal(unsigned triangle, unsigned point, const PrcPoint (&corners)[3]) {
  const PrcPoint& normal = m_mesh.normals[PlaceOf(triangle, point)];
  const unsigned face = m_mesh.faces[triangle];
  const bool isFlat = face < m_mesh.flatFaces.size() && m_mesh.flatFaces[face];
  // A flat face stores its normal once; its later corners leave here before any flag is written.
  if (isFlat && !m_ofFaces[face].empty()) return m_ofFaces[face][0];

  Vertex& vertex = m_vertices[point];
  PrcPoint decoded;
  const std::size_t known = vertex.normals.size();
  if (known == 0) {
    m_out.normalFlags.push_back(vertex.hasSeveralNormals);
    decoded = Encode(normal, corners);
    vertex.normals.push_back(decoded);
  } else if (!vertex.hasSeveralNormals) {
    // Nothing is written here: the flag stored with the first normal has already said that the
    // vertex has only one.
    decoded = vertex.normals[0];
  } else {
    // Readers take any of them; looking at the last few keeps large fans fast.
    const std::size_t last = std::min<std::size_t>(known, 16);
    std::size_t back = 0;
    const auto isNear = [&](const PrcPoint& other) {
      const PrcPoint difference = other - normal;
      return Dot(difference, difference) <= m_normalTolerance * m_normalTolerance;
    };
    while (back < last && !isNear(vertex.normals[known - 1 - back])) ++back;
    const bool isKnown = back < last;
    m_out.normalFlags.push_back(isKnown);
    if (isKnown) {
      decoded = vertex.normals[known - 1 - back];
      unsigned width = 1;
      // The width follows from all normals of the vertex, not from the sixteen looked at: 5
      // normals give 3 bits. What is stored is the distance back from the newest, lowest bit
      // first, so 4 becomes 0, 0, 1.
      for (std::size_t power = 1; power < known - 1; power *= 2) ++width;
      for (unsigned i = 0; i < width; ++i) m_out.normalFlags.push_back(back >> i & 1);
    } else {
      decoded = Encode(normal, corners);
      vertex.normals.push_back(decoded);
    }
  }
  if (isFlat) m_ofFaces[face].push_back(decoded);
  return decoded;
}

// Stores a normal as two angles in the frame of its triangle; answers what readers make of them.
PrcPoint Compressor::Encode(const PrcPoint& normal, const PrcPoint (&corners)[3]) {
  bool isTurned = false;
  const Frame frame = FrameOf(corners[0], corners[1], corners[2], normal, isTurned);
  const double height = Dot(normal, frame.e3);
  PrcPoint inPlane = normal - height * frame.e3;
  // FrameOf has put e3 on the side of the normal, so `up` lies between 0 and a right angle. The
  // signs in the plane become flags, which leaves `around` the same range.
  double up = std::atan2(height, std::sqrt(Dot(inPlane, inPlane))), around = 0;
  // Less than a step from e3 the direction in the plane hardly matters, and `around` stays 0. The
  // signs below are taken all the same.
  if (kRightAngle - up > kRightAngle / m_largestAngle && MakeUnit(inPlane)) {
    around = std::asin(std::min(std::fabs(Dot(inPlane, frame.e2)), 1.0));
  }
  const bool isXNegative = Dot(inPlane, frame.e1) < 0, isYNegative = Dot(inPlane, frame.e2) < 0;
  m_out.normalFlags.insert(m_out.normalFlags.end(), {isTurned, isXNegative, isYNegative});

  const auto store = [&](double& angle) {
    // A right angle is the highest step: with 8 bits that is 255, and 30 degrees become 85. The
    // angle is then replaced by its rounded value, because the decoded normal must come from what
    // was stored.
    const int steps = std::lround(m_largestAngle * angle / kRightAngle);
    m_out.normalAngles.push_back(steps);
    angle = kRightAngle * steps / m_largestAngle;
  };
  store(around);
  store(up);
  const double x = std::cos(up) * std::cos(around), y = std::cos(up) * std::sin(around);
  PrcPoint decoded = (isXNegative ? -x : x) * frame.e1 + (isYNegative ? -y : y) * frame.e2 +
                     std::sin(up) * frame.e3;
  MakeUnit(decoded);
  return decoded;
}

}  // namespace

PrcExpectedPoint PrcExpectedPoint::Behind(const PrcPoint& n, const PrcPoint& o,
                                          const PrcPoint& opposite) {
  const PrcPoint middle = 0.5 * (n + o);
  PrcPoint w = n - o;
  Require(MakeUnit(w), "an edge without length");
  PrcPoint d = Cross(opposite - middle, w);
  Require(MakeUnit(d), "a triangle without a plane");
  PrcPoint c = Cross(d, w);
  MakeUnit(c);
  // c has to point from the edge towards the opposite corner, and turning d with it keeps the
  // sense of the axes. A neighbour that continues the plane beyond the edge thus gets negative
  // steps along c and none along d.
  if (Dot(c, middle - opposite) > 0) {
    c = -1 * c;
    d = -1 * d;
  }
  return {middle, {w, c, d}};
}

PrcPoint PrcExpectedPoint::AddSteps(const PrcPoint& point, double quantum,
                                    std::vector<int>& steps) const {
  const PrcPoint offset = point - place;
  PrcPoint decoded = place;
  for (const PrcPoint& axis : axes) {
    // Three steps are appended for a point, one for each axis. With a quantum of 0.1 an offset of
    // 0.38 becomes 4 steps and decodes to 0.4, so the error stays within half a quantum along an
    // axis.
    steps.push_back(std::lround(Dot(offset, axis) / quantum));
    decoded = decoded + (quantum * steps.back()) * axis;
  }
  return decoded;
}

// The lists of an earlier call are replaced. Each call takes a new Compressor, because Run moves
// its result out and leaves all triangles marked as done.
PrcCompressedTriangles PrcCompression::Compress(const PrcShape& mesh) {
  points.clear();
  triangles.clear();
  return Compressor(mesh, *this).Run();
}
