/*
 * Checks the comparison on a wavy grid, first against itself and then with one point moved, and
 * checks the distance from a point to a triangle against a dense sampling of random triangles. The
 * grid's regular numbering lets the expected failures be counted by hand.
 */
#include "tessellation/data/CompareTessellations.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

struct Mesh {
  QvTStructArray<QvgVector3d> points;
  QvTArray<unsigned int> triangles;
};

// A wavy square of 2 x size x size triangles, lifted by `height`.
Mesh Waves(int size, double height) {
  Mesh mesh;
  for (int y = 0; y <= size; ++y) {
    for (int x = 0; x <= size; ++x) {
      mesh.points.Add(QvgVector3d(x, y, height + std::sin(x) * std::cos(y)));
      // The last row and column add points but begin no square.
      if (x == size || y == size) continue;
      // With size 30 a row has 31 points, so the square at x = 4, y = 16 has the corners 500, 501,
      // 531 and 532.
      const unsigned int a = y * (size + 1) + x, b = a + 1, c = a + size + 1, d = c + 1;
      for (const unsigned int point : {a, b, d, a, d, c}) mesh.triangles.Add(point);
    }
  }
  return mesh;
}

}  // namespace

TEST(CompareTessellations, FindsTheLargestDistanceAndWhereItIs) {
  const Mesh mesh = Waves(30, 0);
  Mesh bent = mesh;
  // Point 500 is an inner one, x = 4 and y = 16. Raising it by 3 raises the centres of its six
  // triangles by 1, which is why the distance can't exceed 1.
  bent.points[500].z += 3;
  QvTArray<unsigned int> ids, failing;
  for (unsigned int i = 0; i < mesh.triangles.GetSize() / 3; ++i) ids.Add(i / 2);  // its square
  bool same = false;
  double distance = -1;
  CompareTessellations({mesh.points, mesh.triangles}, {mesh.points, mesh.triangles}, 1e-9, same,
                       &distance);
  EXPECT_TRUE(same);
  EXPECT_NEAR(0, distance, 1e-12);

  // The bent mesh comes first because the ids belong to it, and its failure ends the comparison
  // before the other set is measured.
  CompareTessellations({bent.points, bent.triangles, nullptr, &ids, &failing},
                       {mesh.points, mesh.triangles}, 0.1, same, &distance);
  EXPECT_FALSE(same);
  EXPECT_GT(distance, 0.4);
  EXPECT_LE(distance, 1);
  EXPECT_EQ(4u, failing.GetSize());  // the squares around the point
}

TEST(CompareTessellations, ATriangleIsAsFarAsItsNearestPoint) {
  std::mt19937 random(3);
  std::uniform_real_distribution<double> coordinate(-2, 2);
  const auto point = [&] {
    return QvgVector3d(coordinate(random), coordinate(random), coordinate(random));
  };
  for (int i = 0; i < 300; ++i) {
    QvgVector3d triangle[3] = {point(), point(), point()};
    // Every fifth triangle has its corners on one line, the third often beyond the other two, to
    // test triangles without area.
    if (i % 5 == 0) triangle[2] = triangle[0] + (triangle[1] - triangle[0]) * coordinate(random);
    const QvgVector3d p = point();
    double sampled = 1e9;
    constexpr int kSteps = 60;
    // Keeping s + t within the steps keeps the samples inside the triangle.
    for (int s = 0; s <= kSteps; ++s) {
      for (int t = 0; s + t <= kSteps; ++t) {
        const QvgVector3d q = triangle[0] + (triangle[1] - triangle[0]) * (double(s) / kSteps) +
                              (triangle[2] - triangle[0]) * (double(t) / kSteps);
        sampled = std::min(sampled, q.Distance(p));
      }
    }
    QvgVector3d closest;
    const double distance = std::sqrt(QvUGeomTrianglePointSqrDistance(triangle, p, &closest));
    // No sample can be nearer than the true nearest point, so only rounding is allowed for here.
    // The other way needs more room, as the samples leave gaps.
    EXPECT_LE(distance, sampled + 1e-12);
    EXPECT_NEAR(sampled, distance, 0.1);
    EXPECT_NEAR(distance, closest.Distance(p), 1e-12);
  }
}
