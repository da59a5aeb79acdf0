// Any loops as the outline of a face, on a plane and on surfaces that close on themselves: three
// bytes for each point.  The triangulation below is also tried by itself, since it promises more.
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

#include "foundation/QvImportBudgets.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "tessellation/brep/DelaunayMesh.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tessellation/delaunay/DlDelaunay.h"
#include "tessellation/delaunay/DlSegments.h"
#include "tests/support/MeshFaults.h"

using Loop = std::vector<QvgVector2d>;

// From (0, 0) to (1, 1), in steps so coarse that points meet and line up, and some a tiny step
// beside them.
static std::vector<Loop> ReadLoops(const std::uint8_t* data, std::size_t size) {
  std::vector<Loop> loops(1);
  for (; size >= 3; data += 3, size -= 3) {
    const double aside = (data[0] >> 3) * 0x1p-24;
    loops.back().emplace_back(data[1] / 255.0 + aside, data[2] / 255.0 - aside);
    if (data[0] % 8 == 0) loops.emplace_back();
  }
  return loops;
}

static QvPtr<QvgSurface> MakeSurface(unsigned kind) {
  const QvgAxis2Placement place({1, 2, 3}, {1, 0, 0}, {0, 1, 1});
  QvPtr<QvgSurface> surface;
  switch (kind % 5) {
    case 0:
      surface = new QvgPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
      break;
    case 1:
      surface = new QvgCylinder(place, 3);
      break;
    case 2: {
      QvPtr<QvgCone> cone;
      QvgCone::Create(place, 4, 45, /*insideOut=*/false, QvOut(cone));
      surface = cone;
      break;
    }
    case 3: {
      QvPtr<QvgSphere> sphere;
      QvgSphere::Create(place, 5, QvOut(sphere));
      return QvPtr<QvgSurface>(sphere);
    }
    default: {
      QvPtr<QvgTorus> torus;
      QvgTorus::Create(place, 9, 3, QvOut(torus));
      return QvPtr<QvgSurface>(torus);
    }
  }
  // These have no end.  A cone's tip is at -4.
  const QvgInterval u = kind % 5 == 0 ? QvgInterval(-4, 4) : surface->GetDomain().Range(0);
  surface->Trim({{u.Min(), -4}, {u.Max(), 4}});
  return surface;
}

static void MeshFace(const std::vector<Loop>& loops, unsigned options) {
  const QvPtr<QvgSurface> surface = MakeSurface(options & 7);
  const QvPtr<QvNormalizedPoolOfPoints> pool = new QvNormalizedPoolOfPoints;
  QvSolidFaceTessData record{QvPtr<QvPoolOfPoints>(pool)};
  record.OrientationKnown() = options & 0x08;
  record.SetSense(options & 0x10);
  for (std::size_t i = 0; i < loops.size(); ++i) {
    const QvPtr<QvStripe> stripe = new QvStripe;
    for (const QvgVector2d& at : loops[i]) {
      const QvgVector2d uv = surface->GetDomain().PointAt(at.x, at.y);
      QvgVector3d point;
      surface->EvaluatePoint(uv, point);
      stripe->AddPoint(point, QvPoint2dTess(uv), *pool);
    }
    QvArrayOfStripes stripes;
    stripes.AddStripe(stripe);
    // The last one holds the points inside.
    if (i + 1 == loops.size()) {
      record.AddInner(stripes);
    } else {
      record.AddLoop(stripes, /*orientation=*/true);
    }
  }
  if (QvFailed(DelaunayMesh(*surface, record))) return;
  for (const QvTriangle& triangle : record.SingleTriangles()) {
    for (int corner = 0; corner < 3; ++corner) {
      const float* const point = triangle.Coords(corner, *pool);
      const float* const normal = pool->GetNormalAt(triangle.NormalIndex(corner));
      if (!std::isfinite(point[0] + point[1] + point[2] + normal[0] + normal[1] + normal[2]))
        __builtin_trap();
    }
  }
}

static void ExpectSound(const DlMeshState& mesh) {
  const std::string fault = MeshFault(mesh);
  if (fault.empty()) return;
  std::fprintf(stderr, "%s\n", fault.c_str());
  __builtin_trap();
}

static void Triangulate(const std::vector<Loop>& loops, bool closedU, bool closedV) {
  DlMeshState mesh;
  QvPoolOfPoints pool;
  mesh.SetDomain(QvgDomain({0, 0}, {1, 1}), closedU, closedV);
  std::vector<std::vector<unsigned>> numbers;
  for (const Loop& loop : loops) {
    numbers.emplace_back();
    for (const QvgVector2d& at : loop) {
      const QvgVector2d uv = mesh.Wrapped(at);
      numbers.back().push_back(mesh.AddVertex(uv, QvgVector3d(uv), pool.Add(QvgVector3d(uv))));
    }
  }
  if (QvFailed(stDelaunay(mesh))) return;
  ExpectSound(mesh);
  std::vector<bool> isLeft;  // of several on one place
  for (unsigned v = mesh.FirstVertex(); v != 0; v = mesh.NextVertex(v)) {
    if (isLeft.size() <= v) isLeft.resize(v + 1);
    isLeft[v] = true;
  }
  try {
    for (const std::vector<unsigned>& loop : numbers) {
      for (std::size_t i = 0; i < loop.size(); ++i) {
        const unsigned from = loop[i], to = loop[(i + 1) % loop.size()];
        if (from >= isLeft.size() || to >= isLeft.size() || !isLeft[from] || !isLeft[to]) continue;
        stInsertSegmentByNumbers(mesh, from, to, pool);
      }
    }
  } catch (const QvDelaunayException&) {
    return;
  }
  // A few points on a domain that is closed make triangles longer than half of it, which segments
  // may turn.
  if (!closedU && !closedV) ExpectSound(mesh);
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  const QvImportBudgets budgets(size);
  const std::vector<Loop> loops = ReadLoops(data + 1, size - 1);
  if (data[0] & 0x80) {
    Triangulate(loops, data[0] & 1, data[0] & 2);
  } else {
    MeshFace(loops, data[0]);
  }
  return 0;
}
