// Bodies meshed to a given error and a smallest angle, for code that computes with them.  README.md
// explains the columns.
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GeomLib_Tool.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "bench/InTurns.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tessellation/refined/QvRefinementMeshI.h"
#include "tests/random/PrcOfShape.h"
#include "tests/support/ReadBodies.h"

namespace {

/// What a mesh is worth: the error is the largest distance from a triangle's middle, or from that
/// of one of its sides, to the surface.
struct Quality {
  int triangles = 0;
  double error = 0;

  void Add(const std::array<gp_Pnt, 3>& t, const Handle(Geom_Surface)& surface) {
    ++triangles;
    const auto look = [&](const gp_XYZ& at) {
      double u = 0, v = 0;
      GeomLib_Tool::Parameters(surface, at, /*MaxDist=*/1e9, u, v);
      error = std::max(error, surface->Value(u, v).Distance(at));
    };
    look((t[0].XYZ() + t[1].XYZ() + t[2].XYZ()) / 3);
    for (int i = 0; i < 3; ++i) look((t[i].XYZ() + t[(i + 1) % 3].XYZ()) / 2);
  }
};

/// One shape, as a body that was read and as the independent kernel has it.  Both have the same
/// faces in the same order.
class Part {
 public:
  explicit Part(const TopoDS_Shape& shape)
      : m_shape(shape),
        m_read(PrcExact::FileOf({PrcOfShape::Body(shape, PrcOfShape::kSeams, 1e-6)})) {}

  void Refine(double height, double angle) {
    m_pool = new QvNormalizedPoolOfPoints;
    m_faces = new QvArrayOfTessData;
    QvRefinementMeshI mesh(1 << 16);
    mesh.ReSet(m_read.bodies[0], m_pool, height, /*angle=*/0.5, angle, QvGraphicParameters());
    mesh.ComputeWire();
    mesh.ComputeUV();
    mesh.ComputeDelaunayMesh(m_faces);
  }
  void MeshTheirs(double deflection) {
    m_theirs = BRepBuilderAPI_Copy(m_shape, /*copyGeom=*/false, /*copyMesh=*/false).Shape();
    BRepMesh_IncrementalMesh(m_theirs, deflection);
  }

  int Triangles() const {
    int count = 0;
    for (const auto& face : m_faces->TessData()) count += face->NumberOfTriangles();
    return count;
  }
  Quality JudgeOurs() const {
    Quality quality;
    unsigned int i = 0;
    for (TopExp_Explorer at(m_shape, TopAbs_FACE); at.More(); at.Next(), ++i) {
      const Handle(Geom_Surface) surface = BRep_Tool::Surface(TopoDS::Face(at.Current()));
      for (const QvTriangle& t : (*m_faces)[i]->SingleTriangles()) {
        const auto corner = [&](int k) {
          const QvgVector3d p = m_pool->Point3d(t.PointIndex(k));
          return gp_Pnt(p.x, p.y, p.z);
        };
        quality.Add({corner(0), corner(1), corner(2)}, surface);
      }
    }
    return quality;
  }
  Quality JudgeTheirs() const {
    Quality quality;
    for (TopExp_Explorer at(m_theirs, TopAbs_FACE); at.More(); at.Next()) {
      const TopoDS_Face& face = TopoDS::Face(at.Current());
      TopLoc_Location place;
      const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
      const Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(face, place);
      for (int i = 1; i <= mesh->NbTriangles(); ++i) {
        const auto corner = [&](int k) {
          return mesh->Node(mesh->Triangle(i)(k)).Transformed(place.Transformation());
        };
        quality.Add({corner(1), corner(2), corner(3)}, surface);
      }
    }
    return quality;
  }

 private:
  TopoDS_Shape m_shape, m_theirs;
  ReadBodies m_read;
  QvPtr<QvNormalizedPoolOfPoints> m_pool;
  QvPtr<QvArrayOfTessData> m_faces;
};

TopoDS_Shape ShapeOf(int kind) {
  switch (kind) {
    case 0: return BRepPrimAPI_MakeCylinder(10, 20).Shape();
    case 1: return BRepPrimAPI_MakeCone(10, 4, 12).Shape();
    case 2: return BRepPrimAPI_MakeSphere(10).Shape();
    default: return BRepPrimAPI_MakeTorus(10, 3).Shape();
  }
}
const char* const kShapes[] = {"cylinder", "cone", "sphere", "torus"};

/// Pins in rows, three faces each.
TopoDS_Shape Pins(int faces) {
  TopoDS_Compound pins;
  BRep_Builder builder;
  builder.MakeCompound(pins);
  for (int i = 0; i < faces / 3; ++i) {
    const gp_Ax2 axis(gp_Pnt(3 * (i % 64), 3 * (i / 64), 0), gp::DZ());
    builder.Add(pins, BRepPrimAPI_MakeCylinder(axis, 1, 2).Shape());
  }
  return pins;
}

}  // namespace

// Beside BRepMesh_IncrementalMesh with the same measured error.  Arguments: the shape, and the
// smallest angle, which the other has not.
static void BM_BesideIncrementalMesh(benchmark::State& state) {
  Part part(ShapeOf(static_cast<int>(state.range(0))));
  const double angle = static_cast<double>(state.range(1)), height = 0.02;
  part.Refine(height, angle);
  const Quality ours = part.JudgeOurs();

  double fine = ours.error / 10, coarse = ours.error * 10;
  for (int i = 0; i < 10; ++i) {
    const double middle = std::sqrt(fine * coarse);
    part.MeshTheirs(middle);
    (part.JudgeTheirs().error <= ours.error ? fine : coarse) = middle;
  }
  part.MeshTheirs(fine);
  const Quality theirs = part.JudgeTheirs();
  InTurns(state, [&] { part.Refine(height, angle); }, [&] { part.MeshTheirs(fine); });
  state.SetLabel(kShapes[state.range(0)]);
  state.counters["triangles"] = ours.triangles;
  state.counters["x_triangles"] = double(ours.triangles) / theirs.triangles;
  state.counters["error"] = ours.error;
  state.counters["x_error"] = ours.error / theirs.error;
}
BENCHMARK(BM_BesideIncrementalMesh)
    ->ArgsProduct({{0, 1, 2, 3}, {0, 20}})
    ->Iterations(5)
    ->Unit(benchmark::kMillisecond);

// How the time grows, beside a hundredth as many faces.
static void BM_ManyFaces(benchmark::State& state) {
  const int faces = static_cast<int>(state.range(0));
  Part few(Pins(99)), many(Pins(faces));
  InTurns(state, [&] { many.Refine(0.01, 20); }, [&] { few.Refine(0.01, 20); });
  state.counters["triangles"] = many.Triangles();
  state.counters["x_triangles"] = double(many.Triangles()) / few.Triangles();
}
BENCHMARK(BM_ManyFaces)->Arg(999)->Arg(9999)->Iterations(3)->Unit(benchmark::kMillisecond);

// The same for the triangles of one face.  The argument tells how many times finer it is meshed.
static void BM_ManyTriangles(benchmark::State& state) {
  Part coarse(ShapeOf(3)), fine(ShapeOf(3));
  const double height = 0.12;
  InTurns(state, [&] { fine.Refine(height / state.range(0), 20); },
          [&] { coarse.Refine(height, 20); });
  state.counters["triangles"] = fine.Triangles();
  state.counters["x_triangles"] = double(fine.Triangles()) / coarse.Triangles();
}
BENCHMARK(BM_ManyTriangles)->Arg(3)->Arg(10)->Iterations(5)->Unit(benchmark::kMillisecond);
