/*
 * Copies the record of a face, checks that its loops close, and derives normals, index lists and a
 * box from its triangles. Loops hold stripes, and stripes and triangles hold indexes into one
 * pool, so whatever needs coordinates goes through PoolOfPoints(). An index is the place of a
 * point's first coordinate, so neighbouring points lie three apart. The variant for closed
 * surfaces reuses DeepCopy and AssertJoined, and adds its own list of loops.
 */
#include "tessellation/data/QvSolidFaceTessData.h"

#include <algorithm>
#include <unordered_set>

#include "foundation/QvMatrix.h"
#include "geometry/core/QvgBoundingBox.h"

QvSolidFaceTessData::QvSolidFaceTessData(const QvPtr<QvPoolOfPoints>& pool) : QvKind(pool) {}
QvSolidFaceTessData::~QvSolidFaceTessData() = default;

// Copies

QvSArray<QvArrayOfStripes> QvSolidFaceTessData::DeepCopyOf(const QvSArray<Loop>& loops) {
  QvSArray<Loop> copies;
  copies.Allocate(loops.GetSize());
  // Copying the Loop itself would share its stripes, and turning one in the copy would turn it in
  // the source.
  for (const Loop& loop : loops) copies.Add(loop.DeepCopy());
  return copies;
}

void QvSolidFaceTessData::DeepCopy(const QvSolidFaceTessData& source) {
  m_sense = source.m_sense;
  m_indexOuterLoop = source.m_indexOuterLoop;
  m_initialLineAttr = source.m_initialLineAttr;
  m_behaviour = source.m_behaviour;
  m_modellerData = source.m_modellerData;
  m_sphere = source.m_sphere;
  m_loops = DeepCopyOf(source.m_loops);
  m_loopsOrientations = source.m_loopsOrientations;
  m_inner = DeepCopyOf(source.m_inner);
  m_isoU = DeepCopyOf(source.m_isoU);
  m_isoV = DeepCopyOf(source.m_isoV);
  // The indexes in the triangles stay good because Clone gives the copy the same pool.
  m_triangles = source.m_triangles;
}

QvSolidFaceTessData* QvSolidFaceTessData::Clone() const {
  QvSolidFaceTessData* const copy = new QvSolidFaceTessData(PoolOfPoints());
  copy->DeepCopy(*this);
  return copy;
}

QvSolidFaceTessDataLClosed* QvSolidFaceTessDataLClosed::Clone() const {
  QvSolidFaceTessDataLClosed* const copy = new QvSolidFaceTessDataLClosed(PoolOfPoints());
  copy->DeepCopy(*this);
  // DeepCopy covers the base part alone. m_outer holds positions in this list, so the two must be
  // copied together and in the same order.
  copy->m_loopsClosedInUV = DeepCopyOf(m_loopsClosedInUV);
  copy->m_outer = m_outer;
  return copy;
}

// Loops

void QvSolidFaceTessData::AddLoop(const Loop& loop, bool orientation) {
  // Loop and flag share a position, by which OrientationLoopClosedInUV finds the flag; adding to
  // one array alone would shift the pairs.
  m_loops.Add(loop);
  m_loopsOrientations.Add(orientation);
}

void QvSolidFaceTessDataLClosed::AddLoopClosedInUV(const Loop& loop, bool isOuter) {
  // Add answers the loop's position: an inner loop followed by two outer ones leaves 1 and 2 in
  // m_outer.
  const unsigned int index = m_loopsClosedInUV.Add(loop);
  if (isOuter) m_outer.Add(static_cast<int>(index));
}

void QvSolidFaceTessData::IndicesOuterLoopsClosedInUV(QvTArray<int>& indices) const {
  indices.ReSet();
  if (m_indexOuterLoop != -1) indices.Add(m_indexOuterLoop);
}

bool QvSolidFaceTessData::IsShadeAble() const {
  const auto isShadeAble = [](const Loop& loop) { return loop.IsShadeAble(); };
  // all_of holds for an empty list, so a face without loops has to be ruled out by its size.
  return m_loops.GetSize() > 0 && std::all_of(m_loops.begin(), m_loops.end(), isShadeAble);
}

// Where the outline of a stripe begins or ends: u, v, x, y and z.
static void stGetEnd(const QvStripe& stripe, bool atStart, const QvPoolOfPoints& pool,
                     float end[5]) {
  // Needs at least one point in the stripe, with its place in the parameter plane.
  stripe.GetNthPoint(atStart ? 0 : static_cast<int>(stripe.GetNumberOfPoints()) - 1, end, pool);
  const QvTStructArray<QvPoint2dTess>& closure = stripe.GetPointsForClosure2d(atStart);
  if (closure.GetSize() == 0) return;
  // Closure points replace u and v alone; x, y and z stay those of the stripe's own end. With (0,
  // 1) and (0, 2) after the stripe, the outline ends at u = 0, v = 2.
  const QvPoint2dTess& last = atStart ? *closure.begin() : closure.end()[-1];
  end[0] = last.u;
  end[1] = last.v;
}

enum_QvStatus QvSolidFaceTessData::AssertJoined(const QvSArray<Loop>& loops) const {
  for (const Loop& loop : loops) {
    const QvSArray<QvPtr<QvStripe>>& stripes = loop.Stripes();
    for (unsigned int i = 0; i < stripes.GetSize(); ++i) {
      float end[5], start[5];
      stGetEnd(*stripes[i], /*atStart=*/false, *PoolOfPoints(), end);
      // The remainder leads from the last stripe back to the first: of four, stripe 3 is compared
      // with stripe 0, and a lone stripe with itself.
      stGetEnd(*stripes[(i + 1) % stripes.GetSize()], /*atStart=*/true, *PoolOfPoints(), start);
      // All five numbers must be equal, without tolerance. Stripes that meet in space but on two
      // sides of a seam pass only when closure points bridge the gap in u and v.
      if (!std::equal(end, end + 5, start)) return kStatusSevere;
    }
  }
  return kStatusOk;
}

void QvSolidFaceTessData::DropInside(bool keepsInner) {
  m_triangles.ReSet();
  m_isoU = {};
  m_isoV = {};
  if (keepsInner) return;
  m_inner = {};
  // The counts describe m_inner, so they are cleared with it and kept with it.
  m_innerPointsAlongU = m_innerPointsAlongV = 0;
}

// Triangles

enum_QvStatus QvTriangle::GetNormal(const QvPoolOfPoints& pool, QvgVector3d& normal) const {
  QvgVector3d points[3];
  for (int corner = 0; corner < 3; ++corner) {
    // A corner that was never set holds 0xFFFFFFFF and fails here too.
    if (PointIndex(corner) >= pool.Coord().GetSize()) return kStatusSevere;
    points[corner] = pool.Point3d(static_cast<int>(PointIndex(corner)));
  }
  // The order of the corners decides the side: (2, 0, 0), (3, 0, 0), (2, 1, 0) give (1, 0, 0) x
  // (0, 1, 0) = (0, 0, 1). Corners on a line give a zero vector, which normalize refuses before
  // `normal` is written.
  QvgVector3d facet = (points[1] - points[0]) * (points[2] - points[0]);
  QV_RETURN_IF_FAILED(facet.normalize());
  normal = facet;
  return kStatusOk;
}

// The different indexes in the order in which they come.
template <class GetIndex>
static void stCollect(const QvTStructArray<QvTriangle>& triangles, GetIndex getIndex,
                      QvTArray<int>& indexes) {
  std::unordered_set<unsigned int> known;
  for (const QvTriangle& triangle : triangles) {
    for (unsigned int corner = 0; corner < 3; ++corner) {
      const unsigned int index = getIndex(triangle, corner);
      // The set spots repeats while the array keeps the order: triangles (0, 3, 9) and (0, 6, 9)
      // give 0, 3, 9, 6.
      if (known.insert(index).second) indexes.Add(static_cast<int>(index));
    }
  }
}

void QvSolidFaceTessData::GetAllVerticesOfTriangles(QvTArray<int>& indexes) const {
  indexes.ReSet();
  stCollect(
      m_triangles, [](const QvTriangle& t, unsigned int i) { return t.PointIndex(i); }, indexes);
}

enum_QvStatus QvSolidFaceTessData::GetAllNormalsOfTriangles(QvTArray<int>& indexes) const {
  indexes.ReSet();
  if (!QvCast<QvNormalizedPoolOfPoints>(PoolOfPoints().Value())) return kStatusSevere;
  stCollect(
      m_triangles, [](const QvTriangle& t, unsigned int i) { return t.NormalIndex(i); }, indexes);
  return kStatusOk;
}

enum_QvStatus QvSolidFaceTessData::EvaluateBox(QvgBoundingBox& box, const QvMatrix* matrix) const {
  box.Destroy();
  // Without a pool the box stays empty, which counts as success.
  if (!PoolOfPoints()) return kStatusOk;
  const QvPoolOfPoints& pool = *PoolOfPoints();
  for (const QvTriangle& triangle : m_triangles) {
    for (unsigned int corner = 0; corner < 3; ++corner) {
      const QvgVector3d point = pool.Point3d(static_cast<int>(triangle.PointIndex(corner)));
      box.Set(matrix ? *matrix * point : point, /*extend=*/true);
    }
  }
  if (HasTriangles()) return kStatusOk;
  for (const QvSArray<Loop>* list : {&m_inner, &m_loops}) {
    for (const Loop& loop : *list) {
      QvgBoundingBox part;
      loop.EvaluateBox(part, pool, matrix);
      box.Union(part);
    }
  }
  return kStatusOk;
}
