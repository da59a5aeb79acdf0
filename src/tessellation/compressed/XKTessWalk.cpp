#include "tessellation/compressed/XKTessWalk.h"

#include <algorithm>
#include <utility>

enum_QvStatus XKTessWalk::Run() {
  const unsigned int vertexCount = m_lists.offsets.values.GetSize() / 3;
  const unsigned int triangleCount = m_lists.faceOf.values.GetSize();
  m_mesh.Reserve(vertexCount, std::size_t{vertexCount} + triangleCount);
  m_triangles.reserve(triangleCount);
  m_normals.Allocate(UIntMultiplication(9, triangleCount));

  while (m_mesh.VertexCount() < vertexCount || !m_lists.known.IsUsedUp()) {
    if (m_openEdges.empty()) {
      if (QvFailed(StartAnew())) return kStatusSevere;
      continue;
    }
    const OpenEdge open = m_openEdges.back();
    m_openEdges.pop_back();
    if (QvFailed(GoOnOver(open))) return kStatusSevere;
  }
  m_mesh.DropEdges();  // before the record takes as much again
  return kStatusOk;
}

// The next corner: `vertex` when it is known, and otherwise a new one, whose offset comes next.
bool XKTessWalk::TakeKnown(bool& isKnown, unsigned int& vertex) {
  if (!m_lists.isKnown.Take(isKnown)) return false;
  return !isKnown || (m_lists.known.Take(vertex) && vertex < m_mesh.VertexCount());
}

bool XKTessWalk::TakeOffset(PrcPt& offset) {
  int x = 0, y = 0, z = 0;
  if (!m_lists.offsets.Take(x) || !m_lists.offsets.Take(y) || !m_lists.offsets.Take(z)) {
    return false;
  }
  offset = m_lists.quantum * PrcPt(x, y, z);
  return true;
}

enum_QvStatus XKTessWalk::StartAnew() {
  unsigned int corners[3] = {};
  PrcPt expected = m_lists.origin;
  for (unsigned int& corner : corners) {
    bool isKnown = false;
    PrcPt offset;
    if (!TakeKnown(isKnown, corner) || (!isKnown && !TakeOffset(offset))) return kStatusSevere;
    if (!isKnown) corner = m_mesh.AddVertex(expected + offset);
    expected = Point(corner);
    if (&corner != corners) expected = (Point(corners[0]) + expected) / 2.0;
  }
  if (!AddToEdge(m_mesh.GetOrCreateXKTessEdge(corners[0], corners[1]))) return kStatusSevere;
  return AddTriangle(corners);
}

// Axes for a new vertex over the edge from a to b: along the edge, towards the triangle behind it,
// and across that triangle.
static enum_QvStatus stFindAxes(const PrcPt& a, const PrcPt& b, const PrcPt& middle,
                                const PrcPt& opposite, PrcPt (&axes)[3]) {
  auto& [along, towards, across] = axes;
  along = a - b;
  if (QvFailed(along.Unitize())) return kStatusSevere;
  across = (opposite - middle) * along;
  if (QvFailed(across.Unitize())) {  // its corners lie in a line: any plane will do
    // Which way `towards` turns below hangs on last bits, so the edge is measured once more, as
    // writers do.
    PrcPt unit = along;
    if (QvFailed(unit.Unitize())) return kStatusSevere;
    across = unit * PrcPt(0.0, 1.0, 0.0);
    if (QvFailed(across.Unitize())) {
      across = unit * PrcPt(1.0, 0.0, 0.0);
      if (QvFailed(across.Unitize())) return kStatusSevere;
    }
  }
  towards = across * along;
  if (QvFailed(towards.Unitize())) return kStatusSevere;
  if (towards.dot(middle - opposite) > 0.0) {
    towards = -towards;
    across = -across;
  }
  return kStatusOk;
}

enum_QvStatus XKTessWalk::GoOnOver(const OpenEdge& open) {
  const XKTessEdge& edge = m_mesh.Edge(open.edge);
  if (edge.triangles == 2) return kStatusOk;  // the walk came to the other side already
  const unsigned int a = edge.vertices[0], b = edge.vertices[1];
  if (open.opposite == a || open.opposite == b) return kStatusSevere;

  unsigned int corner = 0;
  bool isKnown = false;
  if (!TakeKnown(isKnown, corner)) return kStatusSevere;
  if (!isKnown) {
    const PrcPt middle = (Point(a) + Point(b)) * 0.5;
    PrcPt offset, axes[3];
    if (!TakeOffset(offset) ||
        QvFailed(stFindAxes(Point(a), Point(b), middle, Point(open.opposite), axes))) {
      return kStatusSevere;
    }
    corner =
        m_mesh.AddVertex(middle + offset.x * axes[0] + offset.y * axes[1] + offset.z * axes[2]);
  }
  return AddTriangle({a, b, corner});
}

enum_QvStatus XKTessWalk::AddTriangle(const unsigned int (&corners)[3]) {
  // In the lists the lower one of the first two vertices comes first.
  const bool isSwapped = corners[1] < corners[0];
  const unsigned int ordered[3] = {corners[isSwapped], corners[!isSwapped], corners[2]};
  // The edge that the walk came over is not told: writers count on room for one more there.
  const unsigned int edges[2] = {m_mesh.GetOrCreateXKTessEdge(ordered[0], ordered[2]),
                                 m_mesh.GetOrCreateXKTessEdge(ordered[1], ordered[2])};
  if (!AddToEdge(edges[0]) || !AddToEdge(edges[1])) return kStatusSevere;

  CTriFaceIndice triangle;
  std::copy(corners, corners + 3, triangle.corners);
  bool isReversed = false;
  if (!m_lists.faceOf.Take(triangle.face) || !TakeLook(triangle) ||
      !TakeNormals(triangle, ordered, isReversed) || !TakeTextures(triangle, ordered)) {
    return kStatusSevere;
  }
  m_triangles.push_back(triangle);

  // Which of the two edges comes first depends on the side that the triangle shows.
  unsigned char continuation = 0;
  if (!m_lists.continuations.Take(continuation)) return kStatusSevere;
  const int first = isReversed ? 0 : 1;
  if (continuation & 1) Open(edges[first], ordered[1 - first]);
  if (continuation & 2) Open(edges[1 - first], ordered[first]);
  return kStatusOk;
}

// False for a third triangle: no surface goes on there.
bool XKTessWalk::AddToEdge(unsigned int edge) { return m_mesh.Edge(edge).triangles++ < 2; }

void XKTessWalk::Open(unsigned int edge, unsigned int opposite) {
  if (std::exchange(m_mesh.Edge(edge).isPushed, true)) return;
  m_openEdges.push_back({edge, opposite});
}

bool XKTessWalk::TakeLook(CTriFaceIndice& triangle) {
  const std::size_t slot = m_lists.LookOf(triangle.face);
  const XKTessLists::Face& look = m_lists.faces[slot];
  Face& face = m_faces[slot];
  if (!face.isStyleKnown || look.hasStylePerTriangle) {
    if (!m_lists.styles.Take(face.style)) return false;
    face.isStyleKnown = true;
  }
  triangle.style = face.style;
  if (look.hasColors) {
    if (m_lists.colors.GetSize() - m_nextColor < 3 * kBytesOfColor) return false;
    triangle.color = m_nextColor;
    m_nextColor += 3 * kBytesOfColor;
  }
  return true;
}

// `isReversed` tells that the corners, as the lists have them, go round against the first normal.
bool XKTessWalk::TakeNormals(CTriFaceIndice& triangle, const unsigned int (&ordered)[3],
                             bool& isReversed) {
  const PrcPt &p0 = Point(ordered[0]), &p1 = Point(ordered[1]), &p2 = Point(ordered[2]);
  const PrcPt back = (p2 - (p0 + p1) / 2.0) * (p1 - p0);
  PrcPt normals[3];
  if (m_lists.mustRecalculateNormals) {
    if (!m_lists.areReversed.Take(isReversed)) return false;
    normals[0] = normals[1] = normals[2] = isReversed ? PrcPt(-back) : back;
  } else {
    const bool hasOneNormal = m_lists.faces[triangle.face].hasOneNormal;
    Face& face = m_faces[triangle.face];
    for (int i = 0; i < 3; ++i) {
      if (hasOneNormal && face.isNormalKnown) {
        normals[i] = face.normal;
        continue;
      }
      PrcNormalDataList& known = m_mesh.Vertex(ordered[i]).normals;
      if (QvFailed(m_lists.normals.GetNormalData(known, p0, p1, p2, normals[i]))) return false;
      face.normal = normals[i];
      face.isNormalKnown = true;
    }
    isReversed = normals[0].dot(back) < 0.0;
  }

  if (triangle.corners[0] != ordered[0]) std::swap(normals[0], normals[1]);
  m_normals.SetSize(m_normals.GetSize() + 9);
  float* stored = m_normals.end() - 9;
  PrcPt sum;
  for (int i = 0; i < 3; ++i, stored += 3) {
    stored[0] = static_cast<float>(normals[i].x);
    stored[1] = static_cast<float>(normals[i].y);
    stored[2] = static_cast<float>(normals[i].z);
    sum += PrcPt(stored[0], stored[1], stored[2]);
  }
  const PrcPt& c0 = Point(triangle.corners[0]);
  const PrcPt& c1 = Point(triangle.corners[1]);
  const PrcPt& c2 = Point(triangle.corners[2]);
  triangle.mustTurn = !(((c2 - c1) * (c1 - c0)).dot(sum) < 0.0);
  return true;
}

bool XKTessWalk::TakeTextures(CTriFaceIndice& triangle, const unsigned int (&ordered)[3]) {
  if (!m_lists.faces[m_lists.LookOf(triangle.face)].hasTexture) return true;
  PrcTextureData::List* const known[3] = {&m_mesh.Vertex(ordered[0]).textures,
                                          &m_mesh.Vertex(ordered[1]).textures,
                                          &m_mesh.Vertex(ordered[2]).textures};
  QvgVector2d coordinates[3];
  if (QvFailed(m_lists.textures.ComputeUVTexture(known, coordinates))) return false;
  if (triangle.corners[0] != ordered[0]) std::swap(coordinates[0], coordinates[1]);
  triangle.texture = m_textureUV.GetSize();
  for (const QvgVector2d& corner : coordinates) {
    m_textureUV.Add(static_cast<float>(corner.x));
    m_textureUV.Add(static_cast<float>(corner.y));
  }
  return true;
}
