#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "brep/QvBrepData.h"
#include "brep/QvWireBody.h"
#include "prc/compact/QvXKCurve.h"
#include "prc/compact/QvXKFace.h"
#include "prc/compact/QvXKRecordReader.h"

class QvCurve;

// How compact bodies are read, behind what all bodies begin with (prc/geometry).  1, or 0 with the
// reader's error set.  `body` becomes null when everything was read, but makes no body.
int XKBrepDataDeserialFunction(QvDeserialization& reader, QvPtr<QvBrepData>& body);
int XKSingleWireBodyDeserialFunction(QvDeserialization& reader, QvPtr<QvSingleWireBody>& body);
/// Reads such a curve into an item.  What cannot be read, or makes no curve, leaves the item as it
/// was, and the answer is 0.
int XKCurveDeserialFunction(QvDeserialization& reader, QvCurve& item);

/// Reads one compact body, and owns all that is known of it meanwhile.
///
/// First all records are read.  None of them is read differently for what an earlier one looks
/// like: what makes no sense as a shape costs that shape, and the next record is found all the
/// same.  Then, with every vertex in its place, the curves of the edges are made; then the iso
/// faces in their order, each of which may give curves to the next; and then the other surfaces.
///
/// Edges and vertices have numbers, by which later records name them, and sometimes earlier ones:
/// those of iso faces count from 0, the others from where these end.
class QvXKBrepDataReader {
 public:
  QvXKBrepDataReader(QvDeserialization& reader, QvBrepData& body)
      : m_reader(reader), m_body(body) {}

  /// 1, or 0 with the reader's error set.
  int ReadXK();
  /// Makes the shapes.  False when the records leave an edge, a vertex or an iso face without one.
  bool PopulateQvBrep();

 private:
  struct Vertex {
    QvPtr<QvUniqueVertex> vertex;
    bool hasPoint = false;
  };
  struct Edge {
    QvCoEdge* first = nullptr;         // that used it
    QvCoEdge* owner = nullptr;         // whose record describes it: it runs along the edge
    bool isLeftOfOwner = false;        // see Use
    unsigned int uses = 0;
    std::unique_ptr<QvXKCurve> curve;  // null for a side that an iso face makes, and for a point
  };
  // Two faces that lie side by side run along their common edge in opposite directions, as long as
  // both surfaces have their loops on the same side.
  struct Use {
    QvCoEdge* coedge;
    const Edge* edge;
    bool isLeft;  // the loop has the face on its left, as seen from outside the body
  };
  struct Face {
    QvPtr<QvFace> face;
    std::unique_ptr<QvXKFace> kind;
    bool isSame = false;  // its surface's normal points out of the shell
    // Of iso faces: see QvXKCreateUnstoredEdges.
    bool hasUnstoredEdges = false;
    bool isNew[2] = {false, false};
    QvPtr<QvVertex> corner;
  };
  enum Mark { kEdge, kEndOfLoop, kEndOfFace };

  int GetRef(unsigned int& number);
  int DeserializeQvXKBrep();
  int DeserializeQvXKConnex();
  int DeserializeQvXKShell(QvConnex& connex);
  int DeserializeQvXKFace();
  int DeserializeQvXKFirstLoop(Face& face, QvPtr<QvLoop>& loop);
  int DeserializeQvXKLoop(Face& face);
  int ReadIsoSides(Face& face);
  int ReadSplineSides(Face& face);
  int DeserializeQvXKEdge(const Face& face, QvLoop& loop, Mark& mark, Edge*& edge);
  int DeserializeQvXKEdgeRef(const Face& face, QvLoop& loop);
  int DeserializeQvXKVertex(const Face& face, QvPtr<QvVertex>& vertex);

  Edge& AddEdge(const Face& face, QvLoop& loop);
  QvPtr<QvCoEdge> AddUse(Edge& edge, const Face& face, QvLoop& loop);

  bool OrientCoEdges();
  void FollowLoops();
  bool CreateCurves();
  bool CreateFaces();

  QvXKRecordReader m_reader;
  QvBrepData& m_body;
  bool m_isSound = true;
  unsigned int m_widthOfNumbers = 0;
  unsigned int m_nextVertex[2] = {0, 0};  // of iso faces, and of the others
  unsigned int m_nextEdge[2] = {0, 0};
  // Numbers are claims: only what was read has a place here.
  std::unordered_map<unsigned int, Vertex> m_vertices;
  std::unordered_map<unsigned int, Edge> m_edges;
  std::vector<Use> m_uses;
  std::vector<Face> m_faces;  // as they were read
};
