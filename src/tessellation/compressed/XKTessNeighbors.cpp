/*
 * Turns a plain triangle list into a mesh that knows which triangles lie on the two sides of an
 * edge and which of their corners sit at its ends. Create checks and copies the lists, then
 * connects the triangles one by one. The queries look up the side of an edge that holds a given
 * triangle, and go from the corner numbers there to normals, faces and the opposite vertex.
 * Merging two vertices moves edges and their sides first, while the corner list still has the old
 * number until ReplaceTriIndice is called. Throughout, m_sides is indexed by the edge numbers of
 * the base class and has to stay in step with them.
 */
#include "tessellation/compressed/XKTessNeighbors.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>

#include "foundation/QvgMath.h"

// Builds everything in a separate object and moves it over at the end, so that a failure halfway
// leaves this one as it was. The limit of INT_MAX is there because corners are numbered with int.
enum_QvStatus XKTessNeighbors::Create(XKTessPlainMesh mesh) {
  const std::size_t count = mesh.triangles.size() / 3;
  if (count == 0 || mesh.triangles.size() != 3 * count || 3 * count > INT_MAX) {
    return kStatusSevere;
  }
  XKTessNeighbors created;
  // Most edges have two triangles, and most triangles three edges.
  created.Reserve(mesh.points.size(), count + count / 2);
  created.m_sides.reserve(count + count / 2);
  created.m_triangles.resize(count);
  // The order matters: TakeNormals compares its count with the corners that TakePoints has filled
  // in, and TakeFaces writes to triangles that were sized above.
  if (!created.TakePoints(mesh) || !created.TakeNormals(mesh) || !created.TakeFaces(mesh)) {
    return kStatusSevere;
  }
  for (int triangle = 0; triangle < created.TriangleCount(); ++triangle) created.Connect(triangle);
  *this = std::move(created);
  return kStatusOk;
}

// Points become vertices in their own order, so a point's number is also its vertex number, and
// the numbers in the triangle list can be taken over as they are.
bool XKTessNeighbors::TakePoints(const XKTessPlainMesh& mesh) {
  for (const PrcPt& point : mesh.points) {
    if (!std::isfinite(point.x) || !std::isfinite(point.y) || !std::isfinite(point.z)) return false;
    AddVertex(point);
  }
  m_corners.reserve(mesh.triangles.size());
  for (const int point : mesh.triangles) {
    // The sign is checked before the cast, which would turn a negative number into a large
    // positive one.
    if (point < 0 || static_cast<unsigned int>(point) >= VertexCount()) return false;
    m_corners.push_back(point);
  }
  for (std::size_t i = 0; i < m_corners.size(); i += 3) {
    if (!PrcNormalData::HasArea(Vertex(m_corners[i]).point, Vertex(m_corners[i + 1]).point,
                                Vertex(m_corners[i + 2]).point)) {
      return false;
    }
  }
  return true;
}

// Takes the normals out of the mesh and brings them to unit length in place. There has to be one
// for each corner, since NormalAt uses the corner number as index.
bool XKTessNeighbors::TakeNormals(XKTessPlainMesh& mesh) {
  if (mesh.normals.size() != m_corners.size()) return false;
  m_normals = std::move(mesh.normals);
  const auto hasDirection = [](PrcPt& normal) { return !QvFailed(normal.normalize()); };
  return std::all_of(m_normals.begin(), m_normals.end(), hasDirection);
}

// Deals out the triangles to the faces in order: with counts 2 and 3, triangles 0 and 1 get face
// 0, and 2 to 4 get face 1. Without faces the single entry still says what the triangles have, but
// their face stays -1.
bool XKTessNeighbors::TakeFaces(const XKTessPlainMesh& mesh) {
  if (!mesh.styles.empty() && mesh.styles.size() != m_triangles.size()) return false;
  if (!mesh.hasFaces && mesh.faces.size() != 1) return false;
  std::size_t next = 0, nextColor = 0;
  for (std::size_t face = 0; face < mesh.faces.size(); ++face) {
    const XKTessPlainMesh::Face& look = mesh.faces[face];
    // next never exceeds the number of triangles, so the subtraction cannot wrap around, whereas a
    // sum with a huge count could.
    if (look.triangles > m_triangles.size() - next) return false;
    const std::size_t firstColor = m_colors.size();
    for (const std::size_t end = next + look.triangles; next < end; ++next) {
      Triangle& triangle = m_triangles[next];
      if (mesh.hasFaces) triangle.face = static_cast<int>(face);
      if (!mesh.styles.empty()) triangle.style = mesh.styles[next];
      if (look.hasTexture && !TakeTextures(mesh, triangle)) return false;
      if (look.hasColors && !TakeColors(mesh, triangle, nextColor)) return false;
    }
    // The first colour of a face tells readers whether all of them have an alpha.
    const auto hasAlpha = [](const Color& color) { return color[0] != 0; };
    // One corner with alpha marks all colours of the face as having it. Those that came without
    // keep the 255 that TakeColors gave them.
    if (std::any_of(m_colors.begin() + firstColor, m_colors.end(), hasAlpha)) {
      std::for_each(m_colors.begin() + firstColor, m_colors.end(), [](Color& c) { c[0] = 1; });
    }
  }
  // Triangles that no face has claimed make the mesh invalid.
  return next == m_triangles.size();
}

// Textures are copied one to one, so the size of m_textures is also the place to read from next.
// The third textured triangle starts at 6, whatever its own number is.
bool XKTessNeighbors::TakeTextures(const XKTessPlainMesh& mesh, Triangle& triangle) {
  triangle.texture = static_cast<int>(m_textures.size());
  if (mesh.textures.size() - m_textures.size() < 3) return false;
  for (int i = 0; i < 3; ++i) {
    const QvgVector2d& corner = mesh.textures[m_textures.size()];
    if (!std::isfinite(corner.x) || !std::isfinite(corner.y)) return false;
    m_textures.push_back(corner);
  }
  return true;
}

// Unlike the texture coordinates, colours have varying length, so next counts bytes of the input
// apart from m_colors. The bytes 0, 10, 20, 30 become {0, 10, 20, 30, 255} and move it on by 4;
// with a leading 1 a colour takes 5.
bool XKTessNeighbors::TakeColors(const XKTessPlainMesh& mesh, Triangle& triangle,
                                 std::size_t& next) {
  triangle.color = static_cast<int>(m_colors.size());
  for (int i = 0; i < 3; ++i) {
    if (next == mesh.colors.size()) return false;
    const bool hasAlpha = mesh.colors[next] & 1;
    Color color = {hasAlpha, 0, 0, 0, 255};
    const std::size_t components = hasAlpha ? 4 : 3;
    // next is stepped over the flag first, and is at most the size then, so the difference is what
    // is really left for the components.
    if (mesh.colors.size() - ++next < components) return false;
    std::copy_n(mesh.colors.begin() + next, components, color.begin() + 1);
    next += components;
    m_colors.push_back(color);
  }
  return true;
}

// Looks up all three edges before it adds any, so that MustDetach judges only what earlier
// triangles have left. Triangles are entered in ascending order, and so it is the later one that
// gets new vertices.
void XKTessNeighbors::Connect(int triangle) {
  constexpr int kEnds[3][2] = {{0, 1}, {0, 2}, {1, 2}};
  unsigned int* corners = &m_corners[3 * triangle];
  unsigned int edges[3] = {};
  for (int i = 0; i < 3; ++i) edges[i] = GetXKTessEdge(corners[kEnds[i][0]], corners[kEnds[i][1]]);
  if (MustDetach(edges)) {
    for (int i = 0; i < 3; ++i) {
      // All three corners are replaced, even if just one edge was full, so the triangle shares no
      // edge with its neighbours any more. The point is copied before the vertex list gets its new
      // entry.
      corners[i] = AddVertex(PrcPt(Vertex(corners[i]).point));
      edges[i] = kNoEdge;
    }
  }
  for (int i = 0; i < 3; ++i) {
    const auto [a, b] = kEnds[i];
    if (edges[i] == kNoEdge) {
      // A new edge and its entry in m_sides are added together; otherwise the edge numbers would
      // no longer fit as indexes.
      edges[i] = AddEdge(corners[a], corners[b]);
      m_sides.emplace_back();
    }
    UpdateEdgeList(edges[i], 3 * triangle + a, 3 * triangle + b);
  }
}

// Whether one of its edges has no side left; or the triangle lies on the back of another one, whose
// edges would not tell the two apart.
bool XKTessNeighbors::MustDetach(const unsigned int (&edges)[3]) const {
  int single[3] = {-1, -1, -1};  // the only triangle that an edge has
  for (int i = 0; i < 3; ++i) {
    if (edges[i] == kNoEdge) continue;
    if (Edge(edges[i]).triangles == 2) return true;
    single[i] = m_sides[edges[i]][0].triangle;
  }
  return (single[0] >= 0 && (single[0] == single[1] || single[0] == single[2])) ||
         (single[1] >= 0 && single[1] == single[2]);
}

// Enters a triangle on the free side of its edge between two corners.
void XKTessNeighbors::UpdateEdgeList(unsigned int index, int cornerA, int cornerB) {
  XKTessEdge& edge = Edge(index);
  Side& side = m_sides[index][edge.triangles++];
  side.triangle = cornerA / 3;
  side.corners[edge.EndAt(m_corners[cornerA])] = cornerA;
  side.corners[edge.EndAt(m_corners[cornerB])] = cornerB;
}

const QvgVector2d* XKTessNeighbors::TextureAt(int corner) const {
  const int first = m_triangles[corner / 3].texture;
  return first < 0 ? nullptr : &m_textures[first + corner % 3];
}

const XKTessNeighbors::Color* XKTessNeighbors::ColorAt(int corner) const {
  const int first = m_triangles[corner / 3].color;
  return first < 0 ? nullptr : &m_colors[first + corner % 3];
}

std::array<int, 2> XKTessNeighbors::GetTriangles(unsigned int edge) const {
  if (edge >= m_sides.size()) return {-1, -1};
  return {m_sides[edge][0].triangle, m_sides[edge][1].triangle};
}

// A negative triangle is refused at once, since an empty side holds -1 and would otherwise match
// it.
const XKTessNeighbors::Side* XKTessNeighbors::FindSide(unsigned int edge, int triangle) const {
  if (edge >= m_sides.size() || triangle < 0) return nullptr;
  for (const Side& side : m_sides[edge]) {
    if (side.triangle == triangle) return &side;
  }
  return nullptr;
}

enum_QvStatus XKTessNeighbors::GetOtherTriangle(unsigned int edge, int triangle, int& other) const {
  const Side* side = FindSide(edge, triangle);
  if (!side) return kStatusSevere;
  // The pointer from FindSide points into m_sides itself, so comparing it with the first side
  // tells which of the two was found.
  const int found = m_sides[edge][side == &m_sides[edge][0] ? 1 : 0].triangle;
  if (found < 0) return kStatusSevere;
  other = found;
  return kStatusOk;
}

enum_QvStatus XKTessNeighbors::GetNormalIndice(unsigned int edge, unsigned int vertex, int triangle,
                                               int& corner) const {
  const Side* side = FindSide(edge, triangle);
  // The end that EndAt names is compared with the vertex again, so that a vertex that is not on
  // this edge is refused.
  if (!side || Edge(edge).vertices[Edge(edge).EndAt(vertex)] != vertex) return kStatusSevere;
  corner = side->corners[Edge(edge).EndAt(vertex)];
  return kStatusOk;
}

enum_QvStatus XKTessNeighbors::GetOppositeVertex(unsigned int edge, int triangle,
                                                 unsigned int& opposite) const {
  const Side* side = FindSide(edge, triangle);
  if (!side) return kStatusSevere;
  // The numbers of all three corners add up to 3 * (3 * triangle + 1).
  opposite = m_corners[9 * triangle + 3 - side->corners[0] - side->corners[1]];
  return kStatusOk;
}

enum_QvStatus XKTessNeighbors::GetFaceIndiceAndOppositeVertex(unsigned int edge, int triangle,
                                                              int& face,
                                                              unsigned int& opposite) const {
  if (QvFailed(GetOppositeVertex(edge, triangle, opposite))) return kStatusSevere;
  face = FaceOf(triangle);
  return kStatusOk;
}

// Tries the triangles on both sides of the edge from a to b and takes the one whose third vertex
// is c. The result is -1 if there is none, but also for a triangle of a mesh without faces.
int XKTessNeighbors::GetFaceIndice(unsigned int a, unsigned int b, unsigned int c) const {
  const unsigned int edge = GetXKTessEdge(a, b);
  for (const int triangle : GetTriangles(edge)) {
    unsigned int opposite = 0;
    if (!QvFailed(GetOppositeVertex(edge, triangle, opposite)) && opposite == c) {
      return FaceOf(triangle);
    }
  }
  return -1;
}

// At the border of the mesh the edge is still filled in, while triangle and face stay -1.
XKTessNeighbor XKTessNeighbors::NeighborBehind(unsigned int edge, int triangle) const {
  XKTessNeighbor neighbor;
  neighbor.edge = edge;
  if (!QvFailed(GetOtherTriangle(edge, triangle, neighbor.triangle))) {
    GetFaceIndiceAndOppositeVertex(edge, neighbor.triangle, neighbor.face, neighbor.opposite);
  }
  return neighbor;
}

enum_QvStatus XKTessNeighbors::GetLeftAndRightTriAndVertexAndFaceIndice(
    int triangle, unsigned int a, unsigned int b, const PrcPt& normal, XKTessNeighbor& left,
    XKTessNeighbor& right) const {
  unsigned int c = 0;
  if (QvFailed(GetOppositeVertex(GetXKTessEdge(a, b), triangle, c))) return kStatusSevere;
  left = NeighborBehind(GetXKTessEdge(a, c), triangle);
  right = NeighborBehind(GetXKTessEdge(b, c), triangle);
  const PrcPt &pointA = Vertex(a).point, &pointB = Vertex(b).point;
  // For a = (0,0,0), b = (1,0,0) and c = (0,1,0) this cross product is (0,0,-1). A normal of
  // (0,0,1) gives a negative dot product, so the neighbour behind b and c becomes the left one;
  // with the opposite normal the one behind a and c stays left.
  const PrcPt back = (Vertex(c).point - (pointA + pointB) / 2.0) * (pointB - pointA);
  if (normal.dot(back) < 0.0) std::swap(left, right);
  return kStatusOk;
}

enum_QvStatus XKTessNeighbors::IsABoundary(unsigned int edge, double creaseAngle,
                                           bool& isBoundary) const {
  if (edge >= m_sides.size() || !std::isfinite(creaseAngle)) return kStatusSevere;
  const auto& [first, second] = m_sides[edge];
  // A missing triangle settles the matter, and the loop below, which needs corners on both sides,
  // is then skipped.
  bool isFound = first.triangle < 0 || second.triangle < 0;
  for (int end = 0; end < 2 && !isFound; ++end) {
    double angle = 0.0;
    // Compares the two normals at the same end of the edge, one from each triangle. One end beyond
    // the limit is enough; an angle equal to it is no boundary.
    QV_RETURN_IF_FAILED(NormalAt(first.corners[end]).Angle(NormalAt(second.corners[end]), angle));
    isFound = angle > creaseAngle * QvgMath::Pi() / 180.0;
  }
  isBoundary = isFound;
  return kStatusOk;
}

// Walks the edges of the vertex and compares each normal there with the first one found, not with
// one another. A triangle turns up once for each of its two edges at the vertex, which does not
// change the result. Without triangles the answer is false.
bool XKTessNeighbors::ComputeIsMultipleNormal(unsigned int vertex, const PrcNormalData& packed) {
  const PrcPt* first = nullptr;
  bool& hasSeveral = Vertex(vertex).normals.hasSeveral;
  hasSeveral = false;
  for (unsigned int edge = Vertex(vertex).firstEdge; edge != kNoEdge;
       edge = NextEdge(edge, vertex)) {
    for (const Side& side : m_sides[edge]) {
      if (side.triangle < 0) continue;
      const PrcPt& normal = NormalAt(side.corners[Edge(edge).EndAt(vertex)]);
      if (!first) first = &normal;
      if (!packed.AreClose(*first, normal)) hasSeveral = true;
    }
  }
  return hasSeveral;
}

enum_QvStatus XKTessNeighbors::ReplaceVertex(unsigned int old, unsigned int stays) {
  CStack stack;
  return ReplaceVertex(old, stays, stack, {});
}

// The moves are collected before anything changes, because removing and moving edges alters the
// very list that FindMoves walks, and because a refusal must leave the mesh untouched.
enum_QvStatus XKTessNeighbors::ReplaceVertex(unsigned int old, unsigned int stays, CStack& stack,
                                             const std::vector<unsigned int>& kept) {
  std::vector<Move> moves;
  if (!FindMoves(old, stays, kept, moves)) return kStatusSevere;
  for (const Move& move : moves) {
    unsigned int removed = kNoEdge;
    if (move.twin != kNoEdge && !move.isKept) {
      QV_RETURN_IF_FAILED(RemoveDuplicateEdge(move.neighbor, stays, old, removed, stack));
      continue;
    }
    if (move.twin != kNoEdge) {
      // Here the edge of the old vertex is the one to keep, so its twin goes first and hands over
      // its triangles. Otherwise two edges would join the neighbour and the vertex that stays.
      QV_RETURN_IF_FAILED(RemoveDuplicateEdge(move.neighbor, old, stays, removed, stack));
    }
    // The corners of a side are stored by lower and higher vertex. When edge 3-5 becomes 2-3,
    // vertex 3 changes from the lower end to the higher one, and the corners have to follow.
    if (MoveEnd(move.edge, old, stays)) Swap(move.edge);
  }
  return kStatusOk;
}

// What is to become of each edge of the old vertex.  False when one of them cannot go over.
bool XKTessNeighbors::FindMoves(unsigned int old, unsigned int stays,
                                const std::vector<unsigned int>& kept,
                                std::vector<Move>& moves) const {
  // An edge between the two vertices would end up with the same vertex at both ends.
  if (old >= VertexCount() || stays >= VertexCount() || old == stays ||
      GetXKTessEdge(old, stays) != kNoEdge) {
    return false;
  }
  const auto isKept = [&kept](unsigned int edge) {
    return std::find(kept.begin(), kept.end(), edge) != kept.end();
  };
  for (unsigned int edge = Vertex(old).firstEdge; edge != kNoEdge; edge = NextEdge(edge, old)) {
    const unsigned int neighbor = Edge(edge).vertices[1 - Edge(edge).EndAt(old)];
    const unsigned int twin = GetXKTessEdge(neighbor, stays);
    // The two edges become one, which has room for two triangles. If both are to be kept, neither
    // may go, and the merge is refused as well.
    if (twin != kNoEdge && (Edge(edge).triangles + Edge(twin).triangles > 2 ||
                            (isKept(edge) && isKept(twin)))) {
      return false;
    }
    moves.push_back({edge, neighbor, twin, isKept(edge)});
  }
  return !moves.empty();
}

void XKTessNeighbors::Swap(unsigned int edge) {
  for (Side& side : m_sides[edge]) std::swap(side.corners[0], side.corners[1]);
}

// The edge to b is emptied and taken off the lists of both its vertices, but its entry in m_sides
// remains, so the numbers of other edges stay valid.
enum_QvStatus XKTessNeighbors::RemoveDuplicateEdge(unsigned int vertex, unsigned int a,
                                                   unsigned int b, unsigned int& removed,
                                                   CStack& stack) {
  const unsigned int count = VertexCount();
  if (vertex >= count || a >= count || b >= count || a == b) return kStatusSevere;
  const unsigned int toA = GetXKTessEdge(vertex, a), toB = GetXKTessEdge(vertex, b);
  if (toA == kNoEdge || toB == kNoEdge || Edge(toA).triangles + Edge(toB).triangles > 2) {
    return kStatusSevere;
  }
  // The ends can differ: with vertex 5, a = 3 and b = 8, a is the lower end of its edge and b the
  // higher end of the other. So corners are carried over by role, that at b to the place of a.
  const int endA = Edge(toA).EndAt(a), endB = Edge(toB).EndAt(b);
  for (Side& side : m_sides[toB]) {
    if (side.triangle < 0) continue;
    Side& moved = m_sides[toA][Edge(toA).triangles++];
    moved.triangle = side.triangle;
    moved.corners[endA] = side.corners[endB];
    moved.corners[1 - endA] = side.corners[1 - endB];
    side = Side();
  }
  Edge(toB).triangles = 0;
  QV_RETURN_IF_FAILED(RemoveOnEdgeList(vertex, toB));
  QV_RETURN_IF_FAILED(RemoveOnEdgeList(b, toB));
  stack.Remove(toB);
  removed = toB;
  return kStatusOk;
}

// Changes the corner list only. The edges at the vertex are what leads to the triangles, so
// ReplaceVertex has to come first.
enum_QvStatus XKTessNeighbors::ReplaceTriIndice(unsigned int vertex, int old, int stays) {
  if (vertex >= VertexCount() || old < 0 || stays < 0) return kStatusSevere;
  const unsigned int from = old, to = stays;
  if (to >= VertexCount()) return kStatusSevere;
  std::vector<unsigned int*> found;
  for (unsigned int edge = Vertex(vertex).firstEdge; edge != kNoEdge;
       edge = NextEdge(edge, vertex)) {
    for (const Side& side : m_sides[edge]) {
      if (side.triangle < 0) continue;
      unsigned int* const corners = &m_corners[3 * side.triangle];
      const auto holds = std::count(corners, corners + 3, from);
      // A triangle that already has the new number would get it twice. This also refuses a call
      // with old equal to stays as soon as a triangle has that corner.
      if (holds > 1 || (holds == 1 && std::count(corners, corners + 3, to) > 0)) {
        return kStatusSevere;
      }
      if (holds == 1) found.push_back(std::find(corners, corners + 3, from));
    }
  }
  // Written only after all triangles have passed. A corner may be in the list twice, as its
  // triangle can be met over two edges; it then gets the same number again.
  for (unsigned int* const corner : found) *corner = to;
  return kStatusOk;
}

enum_QvStatus XKTessNeighbors::CheckIfSameEdge(unsigned int vertex) const {
  if (vertex >= VertexCount()) return kStatusSevere;
  std::vector<unsigned int> neighbors;
  for (unsigned int edge = Vertex(vertex).firstEdge; edge != kNoEdge;
       edge = NextEdge(edge, vertex)) {
    neighbors.push_back(Edge(edge).vertices[1 - Edge(edge).EndAt(vertex)]);
  }
  // Sorting brings equal neighbours together: 7, 3, 7 becomes 3, 7, 7, and the pair is found.
  std::sort(neighbors.begin(), neighbors.end());
  const bool isTwice =
      std::adjacent_find(neighbors.begin(), neighbors.end()) != neighbors.end();
  return isTwice ? kStatusSevere : kStatusOk;
}
