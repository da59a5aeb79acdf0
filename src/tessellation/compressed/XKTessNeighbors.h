#pragma once

#include <array>
#include <vector>

#include "foundation/QvgVector.h"
#include "tessellation/compressed/CStack.h"
#include "tessellation/compressed/XKTessTopo.h"

/// A plain mesh, as XKTessNeighbors takes it.
struct XKTessPlainMesh {
  struct Face {
    unsigned int triangles = 0;  // so many of the list
    bool hasTexture = false;
    bool hasColors = false;
  };

  std::vector<PrcPt> points;
  std::vector<int> triangles;  // three numbers of points for each
  std::vector<PrcPt> normals;  // three for each triangle, of any length
  std::vector<Face> faces;     // in the order of the triangles, all of which they share out
  bool hasFaces = true;        // otherwise a single one tells what the whole body has

  // Of the triangles whose face has them, corner by corner.
  std::vector<QvgVector2d> textures;
  std::vector<unsigned char> colors;  // 1 with alpha, else 0; red, green, blue; and alpha after a 1

  std::vector<unsigned short> styles;  // one for each triangle, or none at all
};

/// A triangle behind an edge of another one.
struct XKTessNeighbor {
  unsigned int edge = kNoEdge;
  int triangle = -1;          // none
  int face = -1;              // likewise, and for a mesh without faces
  unsigned int opposite = 0;  // its vertex that is not on the edge
};

/// A mesh that is to be packed: which triangles lie side by side, and what their corners have.
///
///     XKTessNeighbors mesh;
///     if (QvFailed(mesh.Create(plain))) return ...;
///     const unsigned int edge = mesh.GetXKTessEdge(mesh.VertexAt(0), mesh.VertexAt(1));
///     int other = -1;   // behind the first side of triangle 0
///     mesh.GetOtherTriangle(edge, 0, other);
///
/// A corner is named by one number, 3 * triangle + 0, 1 or 2: so are its normal, its texture
/// coordinates and its colour.  An edge has two sides, and each at most one triangle.  Where more
/// triangles meet, the later ones get vertices of their own, behind those of the plain mesh.
///
/// A packed vertex is rounded, and what follows is measured from there: whoever packs sets its
/// `point` to what the reader will have.  Its `normals` and `textures` are for PrcNormalData and
/// PrcTextureData.
class XKTessNeighbors : public XKTessTopo {
 public:
  using Color = std::array<unsigned char, 5>;  // 1 with alpha, red, green, blue, alpha

  /// Fails for lists that don't fit together, for a triangle without area, and for what is no
  /// number or no direction.  The object is unchanged then.
  enum_QvStatus Create(XKTessPlainMesh mesh);

  int TriangleCount() const { return static_cast<int>(m_triangles.size()); }
  unsigned int VertexAt(int corner) const { return m_corners[corner]; }
  /// -1 for a mesh without faces.
  int FaceOf(int triangle) const { return m_triangles[triangle].face; }
  unsigned short StyleOf(int triangle) const { return m_triangles[triangle].style; }
  const PrcPt& NormalAt(int corner) const { return m_normals[corner]; }
  /// Null when the face has none.
  const QvgVector2d* TextureAt(int corner) const;
  const Color* ColorAt(int corner) const;

  // Questions about an edge, and about one of the triangles beside it.  -1 when it is not there.

  /// The triangles on both sides; -1 for none.
  std::array<int, 2> GetTriangles(unsigned int edge) const;
  /// Also -1 when the edge has no other triangle.
  enum_QvStatus GetOtherTriangle(unsigned int edge, int triangle, int& other) const;
  /// The triangle's corner at one end of the edge.
  enum_QvStatus GetNormalIndice(unsigned int edge, unsigned int vertex, int triangle,
                                int& corner) const;
  enum_QvStatus GetOppositeVertex(unsigned int edge, int triangle, unsigned int& opposite) const;
  enum_QvStatus GetFaceIndiceAndOppositeVertex(unsigned int edge, int triangle, int& face,
                                               unsigned int& opposite) const;
  /// The face of the triangle between three vertices.
  int GetFaceIndice(unsigned int a, unsigned int b, unsigned int c) const;

  /// What lies behind the two other sides of a triangle to which the packing came over the side
  /// from a to b, of which a has the lower number in the file.  It goes on to the left one first.
  /// Which one that is follows from the normal at a.  Points and normal are those that the reader
  /// will have.
  enum_QvStatus GetLeftAndRightTriAndVertexAndFaceIndice(int triangle, unsigned int a,
                                                         unsigned int b, const PrcPt& normal,
                                                         XKTessNeighbor& left,
                                                         XKTessNeighbor& right) const;

  /// Whether the mesh ends at an edge, or the normals of its two sides are more than an angle
  /// apart, in degrees.
  enum_QvStatus IsABoundary(unsigned int edge, double creaseAngle, bool& isBoundary) const;
  /// Finds out whether a vertex has several normals when they are packed like this, and keeps it.
  bool ComputeIsMultipleNormal(unsigned int vertex, const PrcNormalData& packed);

  // Two vertices in one place become one: the edges go over to the one that stays, and then the
  // triangles.
  //
  //     if (QvFailed(mesh.ReplaceVertex(old, stays))) return ...;
  //     mesh.ReplaceTriIndice(stays, old, stays);

  /// Where the vertex that stays has an edge to the same neighbour, one of the two goes, also from
  /// the stack, and its triangles move to the other one; the edges in `kept` are not those that go.
  /// Fails, and changes nothing, when the old one has no edges, when an edge joins the two, and
  /// when an edge would get a third triangle.
  enum_QvStatus ReplaceVertex(unsigned int old, unsigned int stays);
  enum_QvStatus ReplaceVertex(unsigned int old, unsigned int stays, CStack& stack,
                              const std::vector<unsigned int>& kept);
  /// The step for one neighbour: its edge to b goes, and the one to a gets the triangles.
  enum_QvStatus RemoveDuplicateEdge(unsigned int vertex, unsigned int a, unsigned int b,
                                    unsigned int& removed, CStack& stack);
  /// Renumbers a corner in all triangles at the edges of a vertex.  Fails, and changes nothing,
  /// when one of them would have a corner twice.
  enum_QvStatus ReplaceTriIndice(unsigned int vertex, int old, int stays);
  /// -1 when two edges of a vertex lead to the same neighbour.
  enum_QvStatus CheckIfSameEdge(unsigned int vertex) const;

 private:
  struct Triangle {
    int face = -1;
    int texture = -1;  // where those of its corners begin
    int color = -1;    // likewise
    unsigned short style = 0;
  };
  // One side of an edge.
  struct Side {
    int triangle = -1;
    int corners[2] = {-1, -1};  // at the edge's lower vertex, and at its higher one
  };
  // An edge that goes over to another vertex.
  struct Move {
    unsigned int edge;
    unsigned int neighbor;  // its other end
    unsigned int twin;      // the edge from there to the vertex that stays, if there is one
    bool isKept;
  };

  bool TakePoints(const XKTessPlainMesh& mesh);
  bool TakeNormals(XKTessPlainMesh& mesh);
  bool TakeFaces(const XKTessPlainMesh& mesh);
  bool TakeTextures(const XKTessPlainMesh& mesh, Triangle& triangle);
  bool TakeColors(const XKTessPlainMesh& mesh, Triangle& triangle, std::size_t& next);
  void Connect(int triangle);
  bool MustDetach(const unsigned int (&edges)[3]) const;
  void UpdateEdgeList(unsigned int edge, int cornerA, int cornerB);
  bool FindMoves(unsigned int old, unsigned int stays, const std::vector<unsigned int>& kept,
                 std::vector<Move>& moves) const;
  // Exchanges what an edge has at its two ends.
  void Swap(unsigned int edge);
  const Side* FindSide(unsigned int edge, int triangle) const;
  XKTessNeighbor NeighborBehind(unsigned int edge, int triangle) const;

  std::vector<unsigned int> m_corners;
  std::vector<Triangle> m_triangles;
  std::vector<PrcPt> m_normals;
  std::vector<QvgVector2d> m_textures;
  std::vector<Color> m_colors;
  std::vector<std::array<Side, 2>> m_sides;  // of each edge
};
