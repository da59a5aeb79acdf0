#pragma once

#include <cstdio>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "tessellation/data/QvBaseTessData.h"
#include "tessellation/data/QvFaceTessData.h"
#include "tessellation/data/QvTessBoundingSphere.h"

/// The triangles and wires of a body.  Its faces say how to read the lists of indexes.
///
///     for (const QvFaceTessData& face : tessellation.FaceTessData()) {
///       QvTessDataIteratorTriangleNormal triangles(face, tessellation);
///       int corners[6];  // point and normal of each
///       while (!QvFailed(triangles.GetNext(corners))) ...
///     }
///
/// Every index is the place of a first number: 3 x the number of a point or normal, 2 x that of a
/// texture coordinate.  Once read, all of them lead to something.
class Qv3DTessData : public QvKind<Qv3DTessData, QvBaseTessData, kType3DTessData, kPrcTess3D> {
 public:
  QvTArray<float>& Normals() { return m_normals; }
  const QvTArray<float>& Normals() const { return m_normals; }
  QvTArray<float>& TextureUV() { return m_textureUV; }
  const QvTArray<float>& TextureUV() const { return m_textureUV; }

  /// The points of all wires of all faces.
  QvTArray<unsigned int>& WireIndices() { return m_wireIndices; }
  const QvTArray<unsigned int>& WireIndices() const { return m_wireIndices; }
  /// The vertices of all triangles of all faces: normal, textures, point, as the kind of entity has
  /// them.
  QvTArray<unsigned int>& TriangleIndices() { return m_triangleIndices; }
  const QvTArray<unsigned int>& TriangleIndices() const { return m_triangleIndices; }

  QvSArray<QvFaceTessData>& FaceTessData() { return m_faces; }
  const QvSArray<QvFaceTessData>& FaceTessData() const { return m_faces; }

  /// The file has no normals: whoever shows the triangles makes them, smooth where faces meet at
  /// less than the crease angle.
  bool MustRecalculateNormals() const { return m_mustRecalculateNormals; }
  void SetMustRecalculateNormals(bool value) { m_mustRecalculateNormals = value; }
  /// How the writer would make them; nobody here follows it.
  unsigned char NormalsRecalculationFlags() const { return m_normalsRecalculationFlags; }
  void SetNormalsRecalculationFlags(unsigned char flags) { m_normalsRecalculationFlags = flags; }
  /// In degrees; -1 when the file has none.
  float CreaseAngle() const { return m_creaseAngle; }
  void SetCreaseAngle(float degrees) { m_creaseAngle = degrees; }

  const QvTessBoundingSphere& GetBSphere() const { return m_sphere; }
  void SetBSphere(const QvTessBoundingSphere& sphere) { m_sphere = sphere; }

  /// Adds the normal of a triangle, and gives its place.  False for a triangle without area: its
  /// normal is then the first one, which has no length if it must be made for it.
  bool EvaluateAndAddNormalFrom3Points(int a, int b, int c, int& normal);
  /// The same for a strip and a fan.  There are as many normals as points: those of the triangles,
  /// then the first one again.  False, with no normal, when no triangle has an area.
  bool EvaluateAndAddNormalFromStripe(const QvTArray<int>& points, QvTArray<int>& normals);
  bool EvaluateAndAddNormalFromFan(const QvTArray<int>& points, QvTArray<int>& normals);

  /// Reads the numbers of a tessellation as plain text.  0, or -1 when one of the lists can't be
  /// read: `tessellation` then holds what came before.
  static enum_QvStatus CreateFromFile(std::FILE* file, QvPtr<Qv3DTessData>& tessellation);

  // See QvBaseTessData.
  int Deserialize2(QvDeserialization* reader) override;
  unsigned int GetNumberOfFacets() const override;
  unsigned int GetNumberEntities() const override;
  const QvFaceTessData* GetFaceTessData(unsigned int& count) const override {
    count = m_faces.GetSize();
    return m_faces.begin();
  }
  QvFaceTessData* GetFaceTessDataNotConst(unsigned int& count) override {
    count = m_faces.GetSize();
    return m_faces.begin();
  }
  const QvFaceTessData* GetAtFaceTessData(int i) const override { return &m_faces[i]; }
  unsigned int GetNumberFaceTessData() const override { return m_faces.GetSize(); }
  const float* GetNormals() const override { return FirstOf(m_normals); }
  unsigned int GetNormalSize() const override { return m_normals.GetSize(); }
  const float* GetTextureUV() const override { return FirstOf(m_textureUV); }
  unsigned int GetTextureUVSize() const override { return m_textureUV.GetSize(); }
  const unsigned int* GetTriangleIndices() const override { return FirstOf(m_triangleIndices); }
  const unsigned int* GetWireIndices() const override { return FirstOf(m_wireIndices); }
  void ReSetData() override;

  /// Reads the highly compressed form.  Answers 0 for success.
  int DeserializeCompact(QvDeserialization* reader);

  /// Makes every reference lead to something.  Wires with a wrong one are dropped from all faces,
  /// and a face with wrong triangles is emptied.  Readers do this last.
  void CheckConsistencyAtReading();

 private:
  void AddMissingNormals();
  bool AddNormalsOfRun(const QvTArray<int>& points, bool isFan, QvTArray<int>& normals);

  QvTArray<float> m_normals;
  QvTArray<float> m_textureUV;
  QvTArray<unsigned int> m_wireIndices;
  QvTArray<unsigned int> m_triangleIndices;
  QvSArray<QvFaceTessData> m_faces;
  bool m_mustRecalculateNormals = false;
  unsigned char m_normalsRecalculationFlags = 0;
  float m_creaseAngle = -1.0f;
  QvTessBoundingSphere m_sphere;
};
