#pragma once

#include <array>
#include <vector>

#include "tessellation/compressed/XKTessLists.h"
#include "tessellation/compressed/XKTessTopo.h"

/// Makes the triangles of a compressed tessellation out of its lists.
///
/// A mesh is stored as a walk over it.  The first triangle has three new vertices.  Each further
/// one lies over an edge of an earlier one, and so adds a single corner: a new vertex, stored as
/// its small distance from where it is expected, or the number of one that is there.  With each
/// triangle two bits tell over which of its new edges the walk goes on.  Where none is left, it
/// starts anew.
class XKTessWalk {
 public:
  /// A corner's colour is five bytes: whether it has an alpha, then red, green, blue and alpha.
  static constexpr unsigned int kBytesOfColor = 5;

  struct CTriFaceIndice {
    unsigned int corners[3] = {};
    unsigned int face = 0;
    unsigned int color = 0;    // where those of its corners begin
    unsigned int texture = 0;  // likewise
    unsigned short style = 0;
    bool mustTurn = false;  // to go round as its normals ask

    /// The corners in the order that shows the right side.
    std::array<unsigned int, 3> Order() const {
      return mustTurn ? std::array<unsigned int, 3>{0, 2, 1} : std::array<unsigned int, 3>{0, 1, 2};
    }
  };

  /// The walk uses the lists up.
  explicit XKTessWalk(XKTessLists& lists) : m_lists(lists), m_faces(lists.faces.size()) {}

  enum_QvStatus Run();

  // What came out of it.  Normals and texture coordinates are those of the triangles' corners.
  XKTessTopo& Mesh() { return m_mesh; }
  const std::vector<CTriFaceIndice>& Triangles() const { return m_triangles; }
  QvTArray<float>& Normals() { return m_normals; }
  QvTArray<float>& TextureUV() { return m_textureUV; }

 private:
  // An edge over which the walk is to go on, and the corner of its triangle that is not on it.
  struct OpenEdge {
    unsigned int edge;
    unsigned int opposite;
  };

  // What the first triangle of a face decided for all.
  struct Face {
    bool isNormalKnown = false;
    bool isStyleKnown = false;
    unsigned short style = 0;
    PrcPt normal;
  };

  enum_QvStatus StartAnew();
  enum_QvStatus GoOnOver(const OpenEdge& open);
  bool TakeKnown(bool& isKnown, unsigned int& vertex);
  bool TakeOffset(PrcPt& offset);

  enum_QvStatus AddTriangle(const unsigned int (&corners)[3]);
  bool AddToEdge(unsigned int edge);
  void Open(unsigned int edge, unsigned int opposite);
  // `ordered` are the triangle's corners in the order of the lists.
  bool TakeLook(CTriFaceIndice& triangle);
  bool TakeNormals(CTriFaceIndice& triangle, const unsigned int (&ordered)[3], bool& isReversed);
  bool TakeTextures(CTriFaceIndice& triangle, const unsigned int (&ordered)[3]);

  const PrcPt& Point(unsigned int vertex) { return m_mesh.Vertex(vertex).point; }

  XKTessLists& m_lists;
  std::vector<Face> m_faces;
  XKTessTopo m_mesh;
  std::vector<OpenEdge> m_openEdges;  // the last one comes first
  std::vector<CTriFaceIndice> m_triangles;
  QvTArray<float> m_normals;
  QvTArray<float> m_textureUV;
  unsigned int m_nextColor = 0;
};
