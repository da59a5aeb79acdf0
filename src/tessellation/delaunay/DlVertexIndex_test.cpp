/*
 * Compares Find with a plain search through all vertices in the order of their numbers, in the
 * plane and with one or both directions closed.
 */
#include "tessellation/delaunay/DlVertexIndex.h"

#include <gtest/gtest.h>

#include "tests/support/Random.h"

// Against a look at every vertex, with clusters near the seams and elsewhere.
TEST(DlVertexIndex, FindsTheFirstVertexAtAPlace) {
  for (int closed = 0; closed < 4; ++closed) {
    DlMeshState mesh;
    mesh.SetDomain(QvgDomain({-1, 2}, {3, 3}), closed & 1, closed & 2);
    // Far more than 10 vertices follow, so the chains in the few buckets must grow long and still
    // be right.
    DlVertexIndex index(mesh, 10);
    Random random;
    int matches = 0;
    for (int i = 0; i < 2000; ++i) {
      const QvgVector2d corner(random.Whole(-1, 2) + random.Whole(0, 1) * 0.99999999, 2);
      const QvgVector2d uv =
          corner + QvgVector2d(random(0, 3e-6), random.Whole(0, 1) * 0.999998 + random(0, 2e-6));
      unsigned int expected = 0;
      for (unsigned int v = mesh.FirstVertex(); v != 0 && expected == 0; v = mesh.NextVertex(v)) {
        if (mesh.NearestCopy(mesh.Point(v), uv).Distance(uv) < 1e-6) expected = v;
      }
      const unsigned int found = index.Find(uv);
      ASSERT_EQ(expected, found);
      matches += found != 0;
      // Every third place is added even if taken, so that several vertices match and the first
      // must win.
      if (found == 0 || i % 3 == 0) index.Add(mesh.AddVertex(uv, {}, 0));
    }
    EXPECT_GT(matches, 500);
  }
}
