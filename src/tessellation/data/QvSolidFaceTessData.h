#pragma once

#include "prc/model/QvModellerData.h"
#include "tessellation/data/QvStripe.h"
#include "tessellation/data/QvTessBoundingSphere.h"
#include "tessellation/data/QvTessData.h"

/// A corner of a triangle: the indexes of its point and of its normal in the pool.
class QvNormalizedVertex {
 public:
  unsigned int PointIndex() const { return m_point; }
  unsigned int NormalIndex() const { return m_normal; }
  void SetPointIndex(unsigned int index) { m_point = index; }
  void SetNormalIndex(unsigned int index) { m_normal = index; }
  const float* Coords(const QvPoolOfPoints& pool) const { return pool.GetRealAt(m_point); }
  /// Null for a corner without normal.
  const float* Normal(const QvNormalizedPoolOfPoints& pool) const {
    return m_normal < pool.Normals().GetSize() ? pool.GetNormalAt(m_normal) : nullptr;
  }

 private:
  unsigned int m_point = 0xFFFFFFFF;
  unsigned int m_normal = 0xFFFFFFFF;
};

class QvTriangle {
 public:
  QvNormalizedVertex* NormalizedVertices() { return m_corners; }
  const QvNormalizedVertex* NormalizedVertices() const { return m_corners; }
  void SetPointIndices(unsigned int a, unsigned int b, unsigned int c) {
    m_corners[0].SetPointIndex(a);
    m_corners[1].SetPointIndex(b);
    m_corners[2].SetPointIndex(c);
  }
  void SetNormalIndices(unsigned int a, unsigned int b, unsigned int c) {
    m_corners[0].SetNormalIndex(a);
    m_corners[1].SetNormalIndex(b);
    m_corners[2].SetNormalIndex(c);
  }
  /// Turns the triangle round.
  void ReverseIndices() { std::swap(m_corners[0], m_corners[2]); }
  unsigned int PointIndex(unsigned int corner) const { return m_corners[corner].PointIndex(); }
  unsigned int NormalIndex(unsigned int corner) const { return m_corners[corner].NormalIndex(); }
  const float* Coords(int corner, const QvPoolOfPoints& pool) const {
    return m_corners[corner].Coords(pool);
  }
  const float* Normal(int corner, const QvNormalizedPoolOfPoints& pool) const {
    return m_corners[corner].Normal(pool);
  }
  /// That of the triangle itself, from its corners.  Fails, with `normal` untouched, when they lie
  /// on a line or outside the pool.
  enum_QvStatus GetNormal(const QvPoolOfPoints& pool, QvgVector3d& normal) const;

 private:
  QvNormalizedVertex m_corners[3];
};

/// One face of an exact body while it is meshed, and afterwards: its outline, the points inside it
/// that guide the mesher, and the triangles.  All faces of a body share one pool.
///
///     QvPtr<QvSolidFaceTessData> record = new QvSolidFaceTessData(pool);
///     record->AddLoop(loop, /*orientation=*/true);
///     // ... inner points, then the mesher
///     for (const QvTriangle& triangle : record->SingleTriangles()) ...
class QvSolidFaceTessData : public QvKind<QvSolidFaceTessData, QvTessData, kTypeSolidFaceTessData> {
 public:
  using Loop = QvArrayOfStripes;

  explicit QvSolidFaceTessData(const QvPtr<QvPoolOfPoints>& pool = nullptr);
  ~QvSolidFaceTessData() override;
  /// See QvTessData.  The copy has stripes of its own.  Tolerances, seed counts and the loops of
  /// unique points are not copied.
  QvSolidFaceTessData* Clone() const override;

  // ---- Outline -------------------------------------------------------------------------------

  /// The loops, and for each a flag: whether it turns as the surface does.
  QvSArray<Loop>& Loops() { return m_loops; }
  const QvSArray<Loop>& Loops() const { return m_loops; }
  QvTArray<bool>& LoopsOrientations() { return m_loopsOrientations; }
  const QvTArray<bool>& LoopsOrientations() const { return m_loopsOrientations; }
  /// The record shares the stripes, as with everything that is added.
  void AddLoop(const Loop& loop, bool orientation);
  /// The loops again, with each point once: those that cross a seam have two places there.
  QvSArray<Loop>& UniquePointsLoops() { return m_uniquePointsLoops; }
  const QvSArray<Loop>& UniquePointsLoops() const { return m_uniquePointsLoops; }
  void AddUniquePointsLoop(const Loop& loop) { m_uniquePointsLoops.Add(loop); }

  /// The index of the loop around all others; -1 as long as it is not known.
  int IndexOuterLoop() const { return m_indexOuterLoop; }
  void SetIndexOuterLoop(int index) { m_indexOuterLoop = index; }
  /// Whether the face has a loop of which it is known how it turns.
  bool& OrientationKnown() { return m_orientationKnown; }
  bool OrientationKnown() const { return m_orientationKnown; }

  /// The loops that are closed in the parameter plane: those above, unless the face goes round a
  /// closed surface.
  virtual const QvSArray<Loop>& LoopsClosedInUV() const { return m_loops; }
  virtual bool OrientationLoopClosedInUV(int i) const { return m_loopsOrientations[i]; }
  /// Which of them are outer loops.
  virtual void IndicesOuterLoopsClosedInUV(QvTArray<int>& indices) const;

  /// The most loops closed in the parameter plane that a face of this process has had.
  static unsigned int GetTessMaxNbLoops() { return s_maxNbLoops; }
  static void SetTessMaxNbLoops(unsigned int count) { s_maxNbLoops = count; }

  /// Whether the mesher can begin: every point of every loop has its place in the parameter plane.
  bool IsShadeAble() const;
  /// -1 when a stripe of a loop does not begin where the one before it ends.
  virtual enum_QvStatus AssertValid() const { return AssertJoined(m_loops); }

  // ---- Inside --------------------------------------------------------------------------------

  /// Points and lines that the mesher takes in.
  QvSArray<Loop>& Inner() { return m_inner; }
  const QvSArray<Loop>& Inner() const { return m_inner; }
  void AddInner(const Loop& inner) { m_inner.Add(inner); }
  /// How many there are along u and v, from which the mesher sees the surface's proportions; 65535
  /// stands for the turning direction of a cylinder with many holes.
  unsigned short GetInnerPointsAlongU() const { return m_innerPointsAlongU; }
  unsigned short GetInnerPointsAlongV() const { return m_innerPointsAlongV; }
  void SetInnerPointsAlongU(unsigned short count) { m_innerPointsAlongU = count; }
  void SetInnerPointsAlongV(unsigned short count) { m_innerPointsAlongV = count; }

  /// Lines of constant u and of constant v, to be drawn on the face.
  QvSArray<Loop>& IsoU() { return m_isoU; }
  const QvSArray<Loop>& IsoU() const { return m_isoU; }
  void AddIsoU(const Loop& line) { m_isoU.Add(line); }
  QvSArray<Loop>& IsoV() { return m_isoV; }
  const QvSArray<Loop>& IsoV() const { return m_isoV; }
  void AddIsoV(const Loop& line) { m_isoV.Add(line); }

  /// Leaves the outline alone, or with the points inside it: triangles and drawn lines go.
  void DropInside(bool keepsInner);

  // ---- Triangles -----------------------------------------------------------------------------

  QvTStructArray<QvTriangle>& SingleTriangles() { return m_triangles; }
  const QvTStructArray<QvTriangle>& SingleTriangles() const { return m_triangles; }
  void AddSingleTriangle(const QvTriangle& triangle) { m_triangles.Add(triangle); }
  unsigned int NumberOfTriangles() const { return m_triangles.GetSize(); }
  bool HasTriangles() const { return m_triangles.GetSize() > 0; }
  /// Turns all of them round; answers their number.
  unsigned int ReverseTriangles() {
    for (QvTriangle& triangle : m_triangles) triangle.ReverseIndices();
    return NumberOfTriangles();
  }
  unsigned int MaxNumberOfNormalizedVertices() const { return 3 * m_triangles.GetSize(); }

  /// The indexes of their points, each once, in the order in which triangles name them; and of
  /// their normals.  -1, with an empty list, when the pool has none.
  void GetAllVerticesOfTriangles(QvTArray<int>& indexes) const;
  enum_QvStatus GetAllNormalsOfTriangles(QvTArray<int>& indexes) const;

  // See QvTessData.  The box of the triangles; without any, that of the outline and of the points
  // inside.
  enum_QvStatus EvaluateBox(QvgBoundingBox& box, const QvMatrix* matrix) const override;
  /// A ball around them; empty until somebody has set it.
  QvTessBoundingSphere& GetBSphere() { return m_sphere; }
  const QvTessBoundingSphere& GetBSphere() const { return m_sphere; }
  void SetBSphere(const QvTessBoundingSphere& sphere) { m_sphere = sphere; }

  // ---- The face ------------------------------------------------------------------------------

  /// Whether the face looks the way its surface does; if not, its triangles are turned round.
  bool Sense() const { return m_sense; }
  void SetSense(bool sense) { m_sense = sense; }
  /// The look and the identifiers of the face: see QvGraphics and QvModellerData.
  unsigned short InitialLineAttr() const { return m_initialLineAttr; }
  void SetInitialLineAttr(unsigned short style) { m_initialLineAttr = style; }
  unsigned short Behaviour() const { return m_behaviour; }
  void SetBehaviour(unsigned short behaviour) { m_behaviour = behaviour; }
  const QvModellerData& ModellerData() const { return m_modellerData; }
  void SetModellerData(const QvModellerData& data) { m_modellerData = data; }

  /// The tolerance of the body's context, and the largest among the face's vertices and it.
  double& TopologyTol() { return m_topologyTol; }
  double TopologyTol() const { return m_topologyTol; }
  double& MaxVertexTol() { return m_maxVertexTol; }
  double MaxVertexTol() const { return m_maxVertexTol; }

  /// How far edges may be off their curves; 0 when nobody said.
  double ChordHeight() const { return m_chordHeight; }
  void SetChordHeight(double height) { m_chordHeight = height; }

  /// How far the parameter plane was shifted when the face was cut on a copy of its surface.
  const QvgVector2d& UVOffset() const { return m_uvOffset; }
  void ApplyUVOffset(double du, double dv) { m_uvOffset.set(du, dv); }

  /// With this bit the mesher makes triangles without normals.
  static constexpr unsigned char kWithoutNormals = 0x20;
  unsigned char TessellationType() const { return m_tessellationType; }
  void SetTessellationType(unsigned char type) { m_tessellationType = type; }

 protected:
  /// For Clone.
  void DeepCopy(const QvSolidFaceTessData& source);
  static QvSArray<Loop> DeepCopyOf(const QvSArray<Loop>& loops);
  enum_QvStatus AssertJoined(const QvSArray<Loop>& loops) const;

 private:
  static inline unsigned int s_maxNbLoops = 0;

  QvSArray<Loop> m_uniquePointsLoops;
  QvSArray<Loop> m_loops;
  QvTArray<bool> m_loopsOrientations;
  QvSArray<Loop> m_isoU;
  QvSArray<Loop> m_isoV;
  QvSArray<Loop> m_inner;
  QvTStructArray<QvTriangle> m_triangles;
  bool m_sense = true;
  bool m_orientationKnown = false;
  unsigned char m_tessellationType = 2;
  int m_indexOuterLoop = -1;
  unsigned short m_initialLineAttr = 0xFFFF;
  unsigned short m_behaviour = 0;
  unsigned short m_innerPointsAlongU = 0;
  unsigned short m_innerPointsAlongV = 0;
  QvModellerData m_modellerData;
  QvgVector2d m_uvOffset;
  double m_topologyTol = 0.0;
  double m_maxVertexTol = 0.0;
  double m_chordHeight = 0.0;
  QvTessBoundingSphere m_sphere;
};

/// A face that goes round a closed surface: its loops cross seams, so it has others that are closed
/// in the parameter plane.
class QvSolidFaceTessDataLClosed : public QvKind<QvSolidFaceTessDataLClosed, QvSolidFaceTessData,
                                                 kTypeSolidFaceTessDataLClosed> {
 public:
  using QvKind::QvKind;

  void AddLoopClosedInUV(const Loop& loop, bool isOuter);

  // See QvSolidFaceTessData.
  QvSolidFaceTessDataLClosed* Clone() const override;
  const QvSArray<Loop>& LoopsClosedInUV() const override { return m_loopsClosedInUV; }
  bool OrientationLoopClosedInUV(int) const override { return true; }
  void IndicesOuterLoopsClosedInUV(QvTArray<int>& indices) const override { indices = m_outer; }
  enum_QvStatus AssertValid() const override { return AssertJoined(m_loopsClosedInUV); }

 private:
  QvSArray<Loop> m_loopsClosedInUV;
  QvTArray<int> m_outer;
};
