/*
 * Turns the triangles or the curve computed for an item into the form of a stored tessellation and
 * keeps it in the item's record. Faces go before a curve when both are there. For faces, one array
 * with an entry for each point of the pool is first filled as unused, then marked, then given the
 * new numbers, and only then are the faces filled from it.
 */
#include "plugin/ComputedTessellation.h"

#include <algorithm>

#include "brep/QvBrepData.h"
#include "geometry/shape/QvgSurface.h"
#include "plugin/QvE3Mesh.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvRepresentationItem.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/Qv3DWireTessData.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/data/QvSolidFaceTessData.h"

namespace {

// Cannot be mistaken for a number given to a point, since those count up from 0.
constexpr unsigned int kUnused = 0xFFFFFFFF;

// Marks what triangles and outlines use.  The points that only guided the mesher reach beyond a
// trimmed face, and would widen the scene's box.
void MarkUsedPoints(const QvSolidFaceTessData& face, QvTArray<unsigned int>& numbers) {
  for (const QvTriangle& triangle : face.SingleTriangles()) {
    // Indices count single coordinates, three to a point: index 6 belongs to point 2.
    for (int corner = 0; corner < 3; ++corner) numbers[triangle.PointIndex(corner) / 3] = 0;
  }
  for (const auto* loops : {&face.UniquePointsLoops(), &face.Loops()}) {
    for (const QvArrayOfStripes& loop : *loops) {
      for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
        for (const int index : stripe->GetPoint3dIndex()) numbers[index / 3] = 0;
      }
    }
  }
}

// Null when no face has triangles.
QvPtr<QvBaseTessData> TrianglesOf(const QvArrayOfTessData& faces) {
  const auto* pool = QvCast<QvNormalizedPoolOfPoints>(faces.PoolOfPoints().Value());
  if (!pool) return nullptr;
  QvTArray<unsigned int> numbers;
  numbers.SetSize(pool->GetNumberOfPoints());
  std::fill(numbers.begin(), numbers.end(), kUnused);
  unsigned int triangles = 0;
  for (const QvPtr<QvSolidFaceTessData>& face : faces.TessData()) {
    if (!face || !face->HasTriangles()) continue;
    MarkUsedPoints(*face, numbers);
    triangles += face->NumberOfTriangles();
  }
  if (triangles == 0) return nullptr;

  // A point and a normal for each corner.  Lists that grow face by face would be copied over and
  // over.
  const QvPtr<Qv3DTessData> tessellation = new Qv3DTessData;
  tessellation->TriangleIndices().Allocate(6 * triangles);
  tessellation->Coords().Allocate(
      3 * (numbers.GetSize() - std::count(numbers.begin(), numbers.end(), kUnused)));
  unsigned int count = 0;
  for (unsigned int i = 0; i < numbers.GetSize(); ++i) {
    if (numbers[i] == kUnused) continue;
    // From here on an entry is the point's place in the new list and no longer a mark: unused, 0,
    // 0 becomes unused, 0, 1.
    numbers[i] = count++;
    for (int k = 0; k < 3; ++k) tessellation->Coords().Add(pool->GetRealAt(3 * i)[k]);
  }
  // Normals are taken over whole, so only points need new numbers.
  tessellation->Normals() = pool->Normals();
  // A face that failed keeps its place: references name faces by their numbers.
  tessellation->FaceTessData().SetSize(faces.GetNumberOfTessData());
  for (unsigned int i = 0; i < faces.GetNumberOfTessData(); ++i) {
    const QvPtr<QvSolidFaceTessData>& face = faces[i];
    if (face && face->HasTriangles()) {
      tessellation->FaceTessData()[i].Populate(*tessellation, *face, numbers);
    }
  }
  return tessellation;
}

QvPtr<QvBaseTessData> LineOf(const QvWireframeTessData& curve) {
  const QvPtr<QvPoolOfPoints>& pool = curve.PoolOfPoints();
  if (!pool || pool->GetNumberOfPoints() < 2) return nullptr;
  const QvPtr<Qv3DWireTessData> line = new Qv3DWireTessData;
  line->Coords() = pool->Coord();
  const QvTArray<unsigned int>& starts = curve.StartStripesIndexes();
  for (unsigned int i = 0; i < starts.GetSize(); ++i) {
    // A stripe ends where the next one starts, and the last at the end of the pool.
    const unsigned int end = i + 1 < starts.GetSize() ? starts[i + 1] : pool->GetNumberOfPoints();
    // Each stripe is written as its number of points and then their coordinate indices. With
    // starts 0 and 3 and five points this gives 3, 0, 3, 6, 2, 9, 12.
    line->StripesIndexes().Add(end - starts[i]);
    for (unsigned int k = starts[i]; k < end; ++k) line->StripesIndexes().Add(3 * k);
  }
  return line;
}

// The points don't tell: they may be scaled.
bool IsEndless(const QvRepresentationItem& item) {
  if (const auto* plane = QvCast<QvPlane>(&item)) {
    const QvFace* const face = plane->BrepData() ? plane->BrepData()->GetFace(0) : nullptr;
    return face && face->Surface() && face->Surface()->IsInfinite();
  }
  const auto* direction = QvCast<QvDirection>(&item);
  if (!direction || !direction->GetCurveValue()) return false;
  const QvgInterval interval = direction->GetTrimInterval();
  constexpr double kNearlyInfinite = QvgMath::NearlyInfinite();
  // Both ends have to be open; a line that starts at 0 and runs on for ever does not count as
  // endless.
  return interval.Min() <= -kNearlyInfinite && interval.Max() >= kNearlyInfinite;
}

}  // namespace

enum_QvStatus gE3MeshTessellationFn(QvRepresentationItem* item,
                                    const QvGraphicParameters& parameters) {
  if (!item) return kStatusSevere;
  QvPtr<QvBaseTessData> made;
  if (parameters.ArrayOfTessData() && parameters.GetNumberOfTessData() > 0) {
    made = TrianglesOf(*parameters.ArrayOfTessData());
  } else if (parameters.TessData()) {
    made = LineOf(*parameters.TessData());
  }
  // Having nothing to show is no error, and the item then gets no record from here.
  if (!made) return kStatusOk;
  made->SetTessIsCalculated(true);
  QvE3Mesh& record = QvE3Mesh::Of(*item);
  // Set on each call that made something, unlike the tessellation below.
  record.isEndless = IsEndless(*item);
  // What was made first stays.
  if (!record.computed) record.computed = made;
  return kStatusOk;
}
