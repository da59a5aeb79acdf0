/*
 * Checks the mesh's record keeping: reuse of freed numbers, regions that stop at subsegments, and
 * memory handed from one mesh to the next. A last test covers the text that the exception reports.
 * Two of the tests change global state, the heap limit and the message callback, and must put it
 * back before they end.
 */
#include "tessellation/delaunay/DlMeshState.h"

#include <gtest/gtest.h>

#include "foundation/QvMessages.h"
#include "tessellation/delaunay/DlDelaunay.h"
#include "tessellation/delaunay/DlInsertion.h"

TEST(DlMeshState, FreedRecordsComeBackWithTheirInitialValues) {
  DlMeshState mesh;
  for (int i = 1; i <= 5; ++i) EXPECT_EQ(unsigned(i), mesh.AddVertex({1.0 * i, 0}, {}, 3 * i));
  mesh.VertexDealloc(2);
  mesh.VertexDealloc(4);
  EXPECT_EQ(3u, mesh.NextVertex(1));
  EXPECT_EQ(3, mesh.NumberVertices());
  EXPECT_EQ(3, mesh.Vertex(5).mark);
  EXPECT_EQ(4u, mesh.AddVertex({}, {}, 0));  // the last one freed comes first
  EXPECT_EQ(2u, mesh.AddVertex({}, {}, 0));
  EXPECT_EQ(6u, mesh.AddVertex({}, {}, 0));
  EXPECT_EQ(-1, mesh.Vertex(4).normalIndex);

  const DlOrientedTriangle t = mesh.MakeTriangle();
  mesh.SetCorners(t, DlCorner(1), DlCorner(3), DlCorner(5));
  mesh.Infect(t);
  mesh.TriangleDealloc(t);
  // The record is still in the pool, but without corners the walk passes over it.
  EXPECT_TRUE(mesh.FirstTriangle().IsOuter());
  // The freed record is taken again, and Alloc has to wipe the infection set above.
  EXPECT_FALSE(mesh.IsInfected(mesh.MakeTriangle()));
}

TEST(DlMeshState, RegionsEndAtSubsegments) {
  DlMeshState mesh;
  for (int i = 0; i < 16; ++i) mesh.AddVertex({1.0 * (i % 4), 1.0 * (i / 4)}, {}, 0);
  ASSERT_EQ(kStatusOk, stDelaunay(mesh));
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    for (DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
      const bool isFence =
          mesh.Point(mesh.Origin(edge)).x == 1 && mesh.Point(mesh.Destination(edge)).x == 1;
      if (isFence && mesh.EdgeSubseg(edge).IsNone()) stInsertSubseg(mesh, edge, true);
    }
  }
  const bool mark = true;
  // The grid has 18 triangles, 6 left of the fence and 12 right of it, so the expected 6 also
  // relies on the first triangle lying on the left.
  mesh.SpreadRegion(mesh.FirstTriangle(), &mark);
  int infected = 0, marked = 0;
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    infected += mesh.IsInfected(t);
    marked += mesh.HasRegionMark(t);
  }
  EXPECT_EQ(6, infected);  // left of the fence
  EXPECT_EQ(6, marked);
}

TEST(DlMeshState, MemoryIsKeptForTheNextMesh) {
  const auto mesh20Points = [] {
    DlMeshState mesh;
    for (int i = 0; i < 20; ++i) mesh.AddVertex({1.0 * (i % 5), 1.0 * (i / 5)}, {}, 0);
    return stDelaunay(mesh);
  };
  // Fills the spare pools when its mesh is destroyed; the second run has to manage with those.
  ASSERT_EQ(kStatusOk, mesh20Points());
  const std::size_t limit = QvgLimitHeap(0);  // from now on there is no new memory
  const enum_QvStatus status = mesh20Points();
  // A spare pool holds 1 MiB at most, too little for a million vertices, so the pool must try to
  // grow and turn the failure into this exception. EXPECT, unlike ASSERT, goes on to restore the
  // limit.
  EXPECT_THROW(
      {
        DlMeshState mesh;
        for (int i = 0; i < 1000000; ++i) mesh.AddVertex({}, {}, 0);
      },
      QvDelaunayException);
  QvgLimitHeap(limit);
  EXPECT_EQ(kStatusOk, status);
}

static std::wstring s_message;
static int stKeepMessage(const wchar_t* format, ...) {
  // Keeps the format alone, so the test expects Report() to pass its text there.
  s_message = format;
  return 0;
}

TEST(QvDelaunayException, ReportsItsTextToTheMessageCallback) {
  const S_io_and_progress before = qv_io_and_progress;
  qv_io_and_progress.message = stKeepMessage;
  QvDelaunayException().Report();
  EXPECT_EQ(L"Problem in face triangulation\n", s_message);
  QvDelaunayException(L"Memory allocation problem\n").Report();
  EXPECT_EQ(L"Memory allocation problem\n", s_message);
  qv_io_and_progress = before;
}
