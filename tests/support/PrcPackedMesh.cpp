/*
 * Packs a mesh by walking from triangle to triangle over their common edges. Walk begins at a
 * triangle not yet done, puts the edges it can go on over on a stack and takes the last one first,
 * until the piece is finished; then it looks for the next piece. A vertex is stored as its offset
 * from a point that readers can work out, and is moved in the mesh to where they will find it.
 * Normals and textures gather in coders of their own during the walk and are taken over at its
 * end.
 */
#include "tests/support/PrcPackedMesh.h"

#include <algorithm>
#include <stdexcept>

#include "tests/support/PrcCompress.h"

namespace {

// The largest number, so that Start sorts vertices without a number behind all others.
constexpr unsigned kNone = 0xFFFFFFFF;

void Require(enum_QvStatus status, const char* what) {
  if (QvFailed(status)) throw std::invalid_argument(what);
}

PrcPoint Plain(const PrcPt& p) { return {p.x, p.y, p.z}; }

class Walk {
 public:
  Walk(XKTessNeighbors& mesh, PrcPackedMesh& settings);
  PrcCompressedTriangles Run();

 private:
  // The corners of a triangle in the order of the file: the first two by their numbers there.
  using Corners = std::array<unsigned, 3>;

  void FindLooks();
  void Start(int triangle);
  void GoOnOver(unsigned edge, int from, int to);
  void AddVertex(unsigned vertex, const PrcExpectedPoint& expected);
  void Finish(int triangle, const Corners& corners);
  PrcPt AddNormals(int triangle, const Corners& corners);
  void AddLook(int triangle, const Corners& corners);
  bool Push(const XKTessNeighbor& neighbor);
  void TakeNormals();
  void TakeTextures();

  // A mesh without faces has a negative number here, and all its triangles share slot 0.
  int SlotOf(int triangle) const { return std::max(m_mesh.FaceOf(triangle), 0); }
  PrcPoint Point(unsigned vertex) const { return Plain(m_mesh.Vertex(vertex).point); }
  // The corner's number in the mesh.
  int CornerAt(int triangle, unsigned vertex) const {
    // Triangle 2 has the corners 6, 7 and 8. The search has no end of its own, so the vertex must
    // belong to the triangle.
    int corner = 3 * triangle;
    while (m_mesh.VertexAt(corner) != vertex) ++corner;
    return corner;
  }

  XKTessNeighbors& m_mesh;
  PrcPackedMesh& m_settings;
  PrcCompressedTriangles m_out;
  PrcNormalData m_normals;
  PrcTextureData m_textures;
  std::vector<unsigned> m_numbers;  // of the vertices in the file
  unsigned m_nextNumber = 0;
  std::vector<bool> m_isDone;
  std::vector<bool> m_isStyleKnown;  // of each slot
  CStack m_stack;
};

Walk::Walk(XKTessNeighbors& mesh, PrcPackedMesh& settings)
    : m_mesh(mesh),
      m_settings(settings),
      m_numbers(mesh.VertexCount(), kNone),
      m_isDone(mesh.TriangleCount()) {
  m_out.quantum = settings.quantum;
  m_out.normalBits = settings.normalBits;
  m_out.hasFaces = mesh.FaceOf(0) >= 0;
  // The coders get their precision before the walk, since Finish feeds them with every triangle.
  Require(m_normals.InitNormalComputationParameter(settings.normalBits), "bits of normals");
  Require(m_textures.SetTolerance(settings.textureQuantum), "a tolerance for textures");
  FindLooks();
}

// A slot has colours and texture for all of its triangles, or for none; and one style, unless its
// triangles differ.
void Walk::FindLooks() {
  int slots = 0;
  for (int i = 0; i < m_mesh.TriangleCount(); ++i) slots = std::max(slots, SlotOf(i) + 1);
  std::vector<int> styles(slots, -1);
  std::vector<bool> textured(slots);
  m_out.colored.resize(slots);
  m_out.styleForEachTriangle.resize(slots);
  m_isStyleKnown.resize(slots);
  for (int i = 0; i < m_mesh.TriangleCount(); ++i) {
    const int slot = SlotOf(i);
    if (m_mesh.ColorAt(3 * i)) m_out.colored[slot] = true;
    if (m_mesh.TextureAt(3 * i)) textured[slot] = true;
    if (styles[slot] < 0) styles[slot] = m_mesh.StyleOf(i);
    // With styles 2, 2 and 5 in one slot, the third triangle sets the flag, and AddLook then
    // writes a style for each of the three. This has to be settled before the walk starts.
    if (styles[slot] != m_mesh.StyleOf(i)) m_out.styleForEachTriangle[slot] = true;
  }
  // Without any texture m_out.textures stays empty, and Run skips TakeTextures.
  if (std::find(textured.begin(), textured.end(), true) == textured.end()) return;
  m_out.textures.emplace().slots = textured;
}

PrcCompressedTriangles Walk::Run() {
  for (int triangle = 0; triangle < m_mesh.TriangleCount(); ++triangle) {
    if (m_isDone[triangle]) continue;
    Start(triangle);
    unsigned edge = kNoEdge;
    while (!QvFailed(m_stack.PopLastInFirstOut(edge))) {
      // The edge was pushed from a finished triangle, so at least one of the two is done. The
      // other may have been reached over another edge since then; in that case neither line below
      // goes on.
      const auto [a, b] = m_mesh.GetTriangles(edge);
      if (!m_isDone[b]) GoOnOver(edge, a, b);
      if (!m_isDone[a]) GoOnOver(edge, b, a);
    }
  }
  TakeNormals();
  if (m_out.textures) TakeTextures();
  // A member is not moved by a plain return. The walk is used up afterwards.
  return std::move(m_out);
}

void Walk::Start(int triangle) {
  Corners corners;
  for (int i = 0; i < 3; ++i) corners[i] = m_mesh.VertexAt(3 * triangle + i);
  // Vertices that the file already has come first, by rising number, then new ones in the order of
  // the mesh. Numbers of none, 7 and 2 become 2, 7 and the new one, so the three end up in rising
  // order.
  std::stable_sort(corners.begin(), corners.end(),
                   [this](unsigned a, unsigned b) { return m_numbers[a] < m_numbers[b]; });
  const auto [a, b, c] = corners;
  AddVertex(a, {});
  AddVertex(b, {Point(a)});
  // Computed only now because AddVertex may have moved both ends, and readers know just the moved
  // points.
  const PrcPt middle = 0.5 * (m_mesh.Vertex(a).point + m_mesh.Vertex(b).point);
  AddVertex(c, {Plain(middle)});
  Finish(triangle, corners);
}

void Walk::GoOnOver(unsigned edge, int from, int to) {
  auto [n, o] = m_mesh.Edge(edge).vertices;
  // The edge's ends go by their numbers in the file, not by their order in the mesh, which a
  // reader does not know.
  if (m_numbers[o] < m_numbers[n]) std::swap(n, o);
  unsigned opposite = 0, p = 0;
  Require(m_mesh.GetOppositeVertex(edge, from, opposite), "an edge without its triangle");
  Require(m_mesh.GetOppositeVertex(edge, to, p), "an edge without its triangle");
  AddVertex(p, PrcExpectedPoint::Behind(Point(n), Point(o), Point(opposite)));
  Finish(to, {n, o, p});
}

void Walk::AddVertex(unsigned vertex, const PrcExpectedPoint& expected) {
  unsigned& number = m_numbers[vertex];
  // One flag for each vertex that the walk names: three at a start, one for each step over an
  // edge. A known vertex adds its number, a new one its offset.
  m_out.isKnown.push_back(number != kNone);
  if (number != kNone) {
    m_out.known.push_back(number);
    return;
  }
  number = m_nextNumber++;
  m_mesh.ComputeIsMultipleNormal(vertex, m_normals);
  const PrcPoint moved = expected.AddSteps(Point(vertex), m_settings.quantum, m_out.offsets);
  // The vertex takes the place that readers compute. Later expectations and normals start from
  // there, so that rounding does not add up along the walk.
  m_mesh.Vertex(vertex).point = {moved[0], moved[1], moved[2]};
}

void Walk::Finish(int triangle, const Corners& corners) {
  m_isDone[triangle] = true;
  m_settings.triangles.push_back(triangle);
  m_out.faces.push_back(SlotOf(triangle));
  AddLook(triangle, corners);
  // Needs the moved points, so the vertices must have been added. The decoded normal then tells
  // left from right just as a reader will see it.
  const PrcPt normal = AddNormals(triangle, corners);
  XKTessNeighbor left, right;
  Require(m_mesh.GetLeftAndRightTriAndVertexAndFaceIndice(triangle, corners[0], corners[1], normal,
                                                          left, right),
          "a triangle without neighbours");
  // A statement of its own because the order of the pushes matters and the operands of | have
  // none. Right goes on the stack first, so left is taken first. Bit 1 stands for right and 2 for
  // left: 3 means both, 0 an end.
  const bool goesRight = Push(right);
  m_out.continuations.push_back(goesRight | Push(left) << 1);  // the last one comes first
}

bool Walk::Push(const XKTessNeighbor& neighbor) {
  // Without a neighbour the number is negative. A neighbour already done needs no visit, and its
  // bit stays 0.
  if (neighbor.triangle < 0 || m_isDone[neighbor.triangle]) return false;
  m_stack.push(neighbor.edge);
  return true;
}

// Answers the first one as readers find it.
PrcPt Walk::AddNormals(int triangle, const Corners& corners) {
  PrcPt points[3], decoded[3];
  for (int i = 0; i < 3; ++i) points[i] = m_mesh.Vertex(corners[i]).point;
  for (int i = 0; i < 3; ++i) {
    const PrcPt& normal = m_mesh.NormalAt(CornerAt(triangle, corners[i]));
    // The corners go in the order of the file, not of the mesh, with the points where readers have
    // them.
    Require(m_normals.AddNormalData(m_mesh.Vertex(corners[i]).normals, points[0], points[1],
                                    points[2], normal, decoded[i]),
            "a triangle that lost its area");
  }
  return decoded[0];
}

void Walk::AddLook(int triangle, const Corners& corners) {
  const int slot = SlotOf(triangle);
  // One style for the slot, at its first triangle in the walk, unless its triangles differ.
  if (!m_isStyleKnown[slot] || m_out.styleForEachTriangle[slot]) {
    m_out.styles.push_back(m_mesh.StyleOf(triangle));
  }
  m_isStyleKnown[slot] = true;
  PrcTextureData::List* lists[3] = {};
  QvgVector2d textures[3];
  for (int i = 0; i < 3; ++i) {
    const int corner = CornerAt(triangle, corners[i]);
    if (const auto* color = m_mesh.ColorAt(corner)) {
      m_out.colors.insert(m_out.colors.end(), color->begin(), color->end());
    }
    lists[i] = &m_mesh.Vertex(corners[i]).textures;
    if (const QvgVector2d* texture = m_mesh.TextureAt(corner)) textures[i] = *texture;
  }
  // The first corner answers for all three, as it did in FindLooks.
  if (m_mesh.TextureAt(3 * triangle)) {
    Require(m_textures.Init(lists, textures), "texture coordinates");
  }
}

void Walk::TakeNormals() {
  m_out.normalFlags.assign(m_normals.Flags().values.begin(), m_normals.Flags().values.end());
  m_out.normalAngles.assign(m_normals.Angles().begin(), m_normals.Angles().end());
}

void Walk::TakeTextures() {
  QvBitSet widths;
  Require(m_textures.Compact(widths), "texture coordinates");
  PrcCompressedTextures& out = *m_out.textures;
  out.quantum = m_settings.textureQuantum;
  // A copy to read from: the loop takes bit after bit until GetBit has no more.
  QvBitSet bits = m_textures.IsKnown();
  for (bool bit = false; bits.GetBit(bit);) out.isKnown.push_back(bit);
  out.numbers.assign(m_textures.Numbers().begin(), m_textures.Numbers().end());
  out.offsets.assign(m_textures.Distances().begin(), m_textures.Distances().end());
  out.values.assign(m_textures.Values().begin(), m_textures.Values().end());
}

}  // namespace

PrcCompressedTriangles PrcPackedMesh::Pack(XKTessNeighbors& mesh) {
  // The list tells of the last mesh packed only, so an object can be used again. Walk fills it
  // through the reference to this object.
  triangles.clear();
  return Walk(mesh, *this).Run();
}
