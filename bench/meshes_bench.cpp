// Triangles become the host's meshes: one colour, many colours, and many faces whose outline has to
// be found.  Small meshes are joined.
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <time.h>

#include <cmath>
#include <vector>

#include "bench/ProcessMemory.h"
#include "foundation/QvScopedValue.h"
#include "host/headless/Mesh.h"
#include "host/headless/Scene.h"
#include "plugin/FaceLooks.h"
#include "plugin/MeshAssembly.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/SceneMeshes.h"
#include "plugin/SceneNodes.h"
#include "plugin/TriangleMesh.h"
#include "prc/model/QvStepSession.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/QvPolyBrepModel.h"

namespace {

enum ESquare { kPlain = 0, kColored = 1, kManyFaces = 2 };

// So many triangles on a square, with a normal at each point.  With many faces each has 128.
void MakeSquare(Qv3DTessData& mesh, int triangles, int kind) {
  const int size = static_cast<int>(std::sqrt(triangles / 2.0));
  for (int i = 0; i < (size + 1) * (size + 1); ++i) {
    for (const int value : {i % (size + 1), i / (size + 1), 0}) {
      mesh.Coords().Add(static_cast<float>(value));
    }
    for (const float value : {0.0f, 0.0f, 1.0f}) mesh.Normals().Add(value);
  }
  const int perFace = kind == kManyFaces ? 64 : size * size;
  QvFaceTessData face;
  face.SetUsedEntities(QvFaceTessData::kTriangles);
  if (kind == kColored) face.ArrayPointsColor().Add(0);
  for (int i = 0; i < size * size; ++i) {
    const unsigned a = 3 * (i / size * (size + 1) + i % size), b = a + 3;
    const unsigned c = a + 3 * (size + 1), d = c + 3;
    for (const unsigned point : {a, b, d, a, d, c}) {
      mesh.TriangleIndices().Add(point);
      mesh.TriangleIndices().Add(point);
      if (kind != kColored) continue;
      for (const unsigned shift : {3, 6, 9}) {
        face.ArrayPointsColor().Add(static_cast<unsigned char>(point >> shift & 0x70));
      }
    }
    if ((i + 1) % perFace != 0 && i + 1 != size * size) continue;
    face.SizeTriangleEntities().Add(2 * (i % perFace + 1));
    mesh.FaceTessData().Add(face);
    face.SizeTriangleEntities().ReSet();
    face.SetStartTriangle(mesh.TriangleIndices().GetSize());
  }
}

/// The surroundings of an import.
struct Import {
  Import() {
    mallopt(M_MMAP_THRESHOLD, 65536);  // meshes stay in the scene, so each one gets fresh memory
    InitStep30();
    initScene(&scene);
  }
  ~Import() {
    initScene(nullptr);
    EndStep30();
  }
  headless::Scene scene;
};

// The arrays of a mesh one by one, as a plain loop does it.
HostPtr<e3_MESH> CopyMesh(const e3_MESH& mesh) {
  HostPtr<e3_MESH> copy = CreateMeshObject();
  copy->AllocateVertices(mesh.vertexCount);
  for (int i = 0; i < mesh.vertexCount; ++i) copy->vertices[i] = mesh.vertices[i];
  copy->AllocateNormals(mesh.normalCount);
  for (int i = 0; i < mesh.normalCount; ++i) copy->normals[i] = mesh.normals[i];
  copy->AllocateFaces(mesh.faceCount);
  copy->EnableFaceNormals();
  copy->AllocateFaceMaterials();
  for (int i = 0; i < mesh.faceCount; ++i) {
    copy->faces[i] = mesh.faces[i];
    copy->faceNormals[i] = mesh.faceNormals[i];
    copy->faceMaterials[i] = mesh.faceMaterials[i];
  }
  return copy;
}

// In the process; others may keep the processor busy meanwhile.
double Seconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return time.tv_sec + time.tv_nsec * 1e-9;
}

double ArraySize(const e3_MESH& mesh) {
  const double perFace = sizeof(e3_FACE) * (1 + !!mesh.faceNormals + !!mesh.faceColors) +
                         sizeof(e3_MATERIAL*);
  return sizeof(plain::POINT3D) * (1.0 * mesh.vertexCount + mesh.normalCount + mesh.colorCount) +
         perFace * mesh.faceCount +
         (sizeof(e3_LINE) + sizeof(plain::POINT3D)) * mesh.lineCount;
}

// Beside the time of a triangle it tells how many times that of a plain copy this is, and how many
// times the size of the mesh's own arrays the memory grows meanwhile.
void CreateMesh(benchmark::State& state, int kind) {
  const Import import;
  Qv3DTessData square;
  MakeSquare(square, static_cast<int>(state.range(0)), kind);
  const FaceLooks looks(FaceLooks::StylesOf(square), /*body=*/nullptr, QvCascadedAttributes());
  double creating = 0, copying = 0, memory = 0;
  int lines = 0;
  for (auto _ : state) {
    state.PauseTiming();
    for (QvFaceTessData& face : square.FaceTessData()) face.GetSizeWire().ReSet();
    square.WireIndices().ReSet();
    ForgetPeak();
    const std::size_t before = ProcessMemory("VmRSS");
    state.ResumeTiming();

    const double start = Seconds();
    const HostPtr<e3_MESH> mesh = CreateTriangleMesh(square, looks, /*withOutline=*/true);
    creating += Seconds() - start;

    state.PauseTiming();
    memory = (ProcessMemory("VmHWM") - before) / ArraySize(*mesh);
    lines = mesh->lineCount;
    const double copyStart = Seconds();
    const HostPtr<e3_MESH> copy = CopyMesh(*mesh);
    copying += Seconds() - copyStart;
    state.ResumeTiming();
  }
  state.counters["lines"] = lines;
  state.counters["times_copy"] = creating / copying;
  state.counters["times_arrays"] = memory;
  state.SetItemsProcessed(state.iterations() * square.GetNumberOfFacets());
}

}  // namespace

static void BM_CreateMesh(benchmark::State& state) { CreateMesh(state, kPlain); }
BENCHMARK(BM_CreateMesh)->RangeMultiplier(10)->Range(100000, 10000000)
    ->Unit(benchmark::kMillisecond);

static void BM_CreateColoredMesh(benchmark::State& state) { CreateMesh(state, kColored); }
BENCHMARK(BM_CreateColoredMesh)->Arg(1000000)->Unit(benchmark::kMillisecond);

static void BM_CreateMeshOfManyFaces(benchmark::State& state) { CreateMesh(state, kManyFaces); }
BENCHMARK(BM_CreateMeshOfManyFaces)->Arg(1000000)->Unit(benchmark::kMillisecond);

// An item that shows once more, and looks the same there.
static void BM_FurtherInstance(benchmark::State& state) {
  const Import import;
  QvNuvoGlobalHelper helper;
  const QvScopedValue current(QvNuvoCascadedAttributes::stm_psGlobalHelper, &helper);
  const QvNuvoCascadedAttributes attributes;
  const QvPtr<Qv3DTessData> square = new Qv3DTessData;
  MakeSquare(*square, static_cast<int>(state.range(0)), kManyFaces);
  const QvPtr<QvPolyBrepModel> item = new QvPolyBrepModel;
  item->SetBaseTessData(square.Value());
  MeshFindings findings;
  const HostPtr<e3_MESH> first = createMesh(*item, attributes, findings);
  for (auto _ : state) {
    if (createMesh(*item, attributes, findings) != first) state.SkipWithError("another mesh");
  }
}
BENCHMARK(BM_FurtherInstance)->Arg(10000)->Arg(1000000);

static void BM_MergeSmallMeshes(benchmark::State& state) {
  const Import import;
  Qv3DTessData square;
  MakeSquare(square, 8, kPlain);
  const FaceLooks looks(FaceLooks::StylesOf(square), /*body=*/nullptr, QvCascadedAttributes());
  const HostPtr<e3_MESH> mesh = CreateTriangleMesh(square, looks, /*withOutline=*/false);
  const std::vector<const e3_MESH*> sources(state.range(0), mesh.get());
  for (auto _ : state) MergeE3Mesh(*CreateMeshObject(), sources);
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_MergeSmallMeshes)->Arg(1000)->Arg(100000);
