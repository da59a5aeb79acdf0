/*
 * Turns the lists of a compressed tessellation into a plain record. The entry function reads the
 * lists, then Create runs the walk that rebuilds the triangles, hands over points, normals and
 * texture coordinates, and writes the indexes face by face. The walk comes before any change to
 * the record, so that lists without a mesh leave it as it was.
 */
#include "tessellation/compressed/XKQv3DTessDataReader.h"

#include <numeric>
#include <utility>

#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "tessellation/data/Qv3DTessData.h"

int XKQv3DTessDataDeserialFunction(QvDeserialization* reader, Qv3DTessData* record) {
  try {
    XKQv3DTessDataReader compact(reader, record);
    if (!compact.Read() || QvFailed(compact.Create())) return -1;
    record->CheckConsistencyAtReading();
    return 0;
  } catch (const QvStrongAssertFailed&) {
    return -1;  // so much of one thing that 32 bits cannot count it
  }
}

enum_QvStatus XKQv3DTessDataReader::Create() {
  XKTessWalk walk(m_lists);
  if (QvFailed(walk.Run())) return kStatusSevere;
  // A corner has an index for its normal and one for its point, which makes 6 for a triangle; a
  // textured corner adds one and has two numbers in TextureUV. Four triangles with 12 such numbers
  // need 24 + 6 = 30. TextureUV is moved away below, so its size has to be taken here.
  const unsigned int indexCount =
      UIntAddition(UIntMultiplication(6, static_cast<unsigned int>(walk.Triangles().size())),
                   walk.TextureUV().GetSize() / 2);
  m_record.TriangleIndices().Allocate(indexCount);

  XKTessTopo& mesh = walk.Mesh();
  m_record.Coords().Allocate(3 * mesh.VertexCount());
  for (unsigned int i = 0; i < mesh.VertexCount(); ++i) {
    const PrcPt& point = mesh.Vertex(i).point;
    for (const double coordinate : {point.x, point.y, point.z}) {
      m_record.Coords().Add(static_cast<float>(coordinate));
    }
  }
  m_record.Normals() = std::move(walk.Normals());
  m_record.TextureUV() = std::move(walk.TextureUV());
  FillFaces(walk.Triangles());

  m_record.SetTessIsCalculated(m_lists.isCalculated);
  m_record.SetIsFaceTopology(m_lists.hasFaces);
  m_record.SetMustRecalculateNormals(m_lists.mustRecalculateNormals);
  m_record.SetCreaseAngle(m_lists.creaseAngle);
  return kStatusOk;
}

// The walk goes from face to face and back; the record has the triangles of each face in a row.
void XKQv3DTessDataReader::FillFaces(const Triangles& triangles) {
  // A counting sort that keeps the walk's order within a face. After the sums, ends[f] is where
  // face f starts; placing its triangles moves it on to where the face ends. Faces 1, 0, 0, 1 give
  // starts 0 and 2, the order 1, 2, 0, 3 and ends 2 and 4.
  std::vector<unsigned int> ends(m_lists.faces.size() + 1);
  for (const XKTessWalk::CTriFaceIndice& triangle : triangles) ++ends[triangle.face + 1];
  std::partial_sum(ends.begin(), ends.end(), ends.begin());
  std::vector<unsigned int> order(triangles.size());
  for (unsigned int i = 0; i < triangles.size(); ++i) order[ends[triangles[i].face]++] = i;

  const std::size_t count = m_lists.hasFaces ? m_lists.faces.size() : 1;
  m_record.FaceTessData().SetSize(static_cast<int>(count));
  const unsigned int* first = order.data();
  for (std::size_t face = 0; face < count; ++face) {
    // Without faces the one entry takes the whole order, whatever face numbers the triangles have.
    const unsigned int* end = order.data() + (m_lists.hasFaces ? ends[face] : order.size());
    if (first != end) FillFace(face, triangles, first, end);
    first = end;
  }
}

void XKQv3DTessDataReader::FillFace(std::size_t index, const Triangles& triangles,
                                    const unsigned int* first, const unsigned int* end) {
  const XKTessLists::Face& look = m_lists.faces[index];
  QvFaceTessData& face = m_record.FaceTessData().begin()[index];
  if (index < m_lists.behaviours.GetSize()) face.SetBehaviour(m_lists.behaviours.begin()[index]);
  constexpr unsigned short kTriangles = QvFaceTessData::kTriangles;
  face.SetUsedEntities(look.hasTexture ? kTriangles << QvFaceTessData::kTexturedShift : kTriangles);
  face.SetNumberOfUVCoordinates(look.hasTexture ? 1 : 0);
  // Counted in indexes, not in triangles, and so taken before this face adds its own.
  face.SetStartTriangle(m_record.TriangleIndices().GetSize());
  face.SizeTriangleEntities().Add(static_cast<unsigned int>(end - first));

  for (const unsigned int* place = first; place != end; ++place) {
    const XKTessWalk::CTriFaceIndice& triangle = triangles[*place];
    if (place == first || look.hasStylePerTriangle) {
      face.EntitiesInitialLineAttr().Add(m_reader.Helper()->GetLineStyleFromIndex(triangle.style));
    }
    if (look.hasColors) AddColors(triangle, face);
    for (const unsigned int corner : triangle.Order()) {
      QvTArray<unsigned int>& indexes = m_record.TriangleIndices();
      // Normals lie in the order of the walk, nine numbers to a triangle, so the place in the walk
      // finds them. Corner 2 of triangle 1 has its normal at 9 + 6 = 15.
      indexes.Add(9 * *place + 3 * corner);
      if (look.hasTexture) indexes.Add(triangle.texture + 2 * corner);
      indexes.Add(3 * triangle.corners[corner]);
    }
  }
}

void XKQv3DTessDataReader::AddColors(const XKTessWalk::CTriFaceIndice& triangle,
                                     QvFaceTessData& face) {
  const unsigned char* colors = m_lists.colors.begin() + triangle.color;
  QvTArray<unsigned char>& added = face.ArrayPointsColor();
  if (added.GetSize() == 0) added.Add(colors[0] != 0);  // the first one speaks for the face
  // The face's flag decides for its later triangles too, whose own flag bytes are skipped. Without
  // it the fourth byte of a colour is left out.
  const unsigned int components = added.begin()[0] != 0 ? 4 : 3;
  for (const unsigned int corner : triangle.Order()) {
    const unsigned char* color = colors + XKTessWalk::kBytesOfColor * corner + 1;
    for (unsigned int i = 0; i < components; ++i) added.Add(color[i]);
  }
}
