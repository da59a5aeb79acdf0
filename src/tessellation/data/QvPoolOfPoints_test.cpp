/*
 * Checks the point pools: moving, merging by cells, lending of storage, and the way to whole
 * numbers and back. The pools are mostly filled with points that differ in x alone, so a point's
 * cell follows from one number. New indexes are places of an x, which is why they go up in steps
 * of 3.
 */
#include "tessellation/data/QvPoolOfPoints.h"

#include <gtest/gtest.h>

#include <cmath>

#include "foundation/QvMatrix.h"
#include "geometry/core/QvgBoundingBox.h"

// Points on the x axis.
static QvPtr<QvPoolOfPoints> Pool(const std::vector<float>& xs) {
  const QvPtr<QvPoolOfPoints> pool = new QvPoolOfPoints;
  for (const float x : xs) pool->Add(x, 0, 0);
  return pool;
}
static std::vector<int> Numbers(const QvTArray<int>& list) { return {list.begin(), list.end()}; }

TEST(QvPoolOfPoints, MovesNormalsAsDirections) {
  QvNormalizedPoolOfPoints pool;
  pool.Add({1, 2, 3}, {1, 0, 0});
  QvMatrix place;
  place.Rotation(0, 0, 90, /*degrees=*/true);
  place.SetTranslation(10, 0, 0);
  pool.Transform(place);
  // A quarter turn about z takes (1, 2, 3) to (-2, 1, 3), and the shift by 10 then gives (8, 1,
  // 3). The normal turns from x to y without the shift.
  EXPECT_LT(pool.Point3d(0).Distance({8, 1, 3}), 1e-6);
  EXPECT_NEAR(1, pool.GetNormalAt(0)[1], 1e-6);
  EXPECT_NEAR(0, pool.GetNormalAt(0)[0], 1e-6);

  pool.AddNormal(0, 0, 1);
  // One point has 3 floats, so the second normal is cut off.
  EXPECT_EQ(3u, pool.SynchronizeNormalsArray());
  EXPECT_EQ(1u, pool.GetNumberOfNormals());
}

TEST(QvPoolOfPoints, MergesPointsOfOneCell) {
  // With a tolerance of 1 the cell is the whole number below x: 0.05 and 0.95 fall into cell 0 and
  // 1.05 into cell 1, while -0.1 falls into cell -1, apart from 0.4 in cell 0.
  const struct {
    const char* what;
    std::vector<float> xs;
    float tolerance;
    std::vector<int> newIndex;
  } cases[] = {
      {"within a cell", {0.05f, 1.05f, 0.95f}, 1, {0, 3, 0}},
      {"on either side of its border", {-0.1f, 0.4f}, 1, {0, 3}},
      {"no tolerance: equal ones alone", {1, 2, 1, 1.0000001f, 2}, 0, {0, 3, 0, 6, 3}},
      {"negative tolerance", {1, 2, 1}, -1, {0, 3, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvPoolOfPoints> pool = Pool(c.xs);
    QvPtr<QvPoolOfPoints> merged;
    QvTArray<int> newIndex;
    pool->MakeNewPoolOfPointsWithHashTable(c.tolerance, newIndex, merged);
    EXPECT_EQ(c.newIndex, Numbers(newIndex));
    const int last = *std::max_element(c.newIndex.begin(), c.newIndex.end());
    EXPECT_EQ(last / 3 + 1u, merged->GetNumberOfPoints());
    // The very same pool comes back just when nothing was merged, as in the case with the border.
    EXPECT_EQ(merged->GetNumberOfPoints() == c.xs.size(), merged == pool);
    // In each case the second x differs from the first, so it stands at index 3 of the result.
    EXPECT_EQ(c.xs[1], merged->Point3d(3).x);
  }

  // Damaged files have very many that are no numbers: looking through all of them took hours.
  const QvPtr<QvPoolOfPoints> damaged = Pool(std::vector<float>(1000000, NAN));
  QvTArray<int> firsts;
  EXPECT_FALSE(damaged->GetCoincidentPoints(0, firsts));
  EXPECT_EQ(0, firsts[999999]);

  QvNormalizedPoolOfPoints pool;
  for (const double x : {1.0, 2.0, 3.0}) pool.Add({x, 0, 0}, {0, 0, 1});
  QvTArray<int> points, normals;
  QvPtr<QvNormalizedPoolOfPoints> merged;
  // The normals are all equal, so a new pool is made although each point is alone.
  pool.MakeNewNormalizedPoolOfPointsWithHashTable(0.1f, 0.1f, points, normals, merged);
  EXPECT_EQ((std::vector<int>{0, 3, 6}), Numbers(points));
  EXPECT_EQ((std::vector<int>{0, 0, 0}), Numbers(normals));
  EXPECT_EQ(1u, merged->GetNumberOfNormals());
}

TEST(QvPoolOfPoints, LeavesLentNumbersAsTheyAre) {
  std::vector<float> points = {1, 0, 0, 2, 0, 0, 1, 0, 0}, normals(points);
  const std::vector<float> before = points;
  QvNormalizedPoolOfPoints pool;
  const auto lend = [&] {
    pool.Coord().SetDataArray(9, points.data());
    pool.Normals().SetDataArray(9, normals.data());
    pool.SetMapped(true);
  };
  lend();
  QvMatrix place;
  place.SetTranslation(10, 0, 0);
  pool.Transform(place);
  // The copy has storage of its own and is not lent, so unlike the pool it does move: 1 + 10 is
  // 11.
  QvNormalizedPoolOfPoints copy(pool);
  copy.Transform(place);
  EXPECT_EQ(11, copy.Point3d(0).x);
  QvTArray<int> newPoints, newNormals;
  QvPtr<QvNormalizedPoolOfPoints> merged;
  // Merging packs the kept points together in place, so for a lent pool this has to happen in a
  // copy.
  pool.MakeNewNormalizedPoolOfPointsWithHashTable(0, 0, newPoints, newNormals, merged);
  EXPECT_EQ(2u, merged->GetNumberOfPoints());
  pool = copy;
  EXPECT_FALSE(pool.IsMapped());
  pool.Add(1, 2, 3);
  // Lent again, the pool must let go of the vectors' storage at its end, since they free it
  // themselves.
  lend();
  EXPECT_EQ(before, points);
  EXPECT_EQ(before, normals);
}

TEST(QvPoolOfPoints, BecomesAGridAndBack) {
  const QvgBoundingBox box({-1, 0, 5}, {3, 10, 5});
  const float values[] = {-1, 10, 5, 3, 2.5, 5, 1, 99, 5};
  unsigned int grid[9];
  // With 16 bits the largest number is 65535. For y, 2.5 of 10 gives 16383.75, rounded to 16384;
  // 99 lies outside the box and is held at 65535. The box has no extent in z, which gives 0.
  QvGridFromPool(values, 9, box, 16, grid);
  EXPECT_EQ((std::vector<unsigned int>{0, 65535, 0, 65535, 16384, 0, 32768, 65535, 0}),
            std::vector<unsigned int>(grid, grid + 9));
  float back[9];
  QvPoolFromGrid(grid, 9, box, 16, back);
  // Stops before the 99, which comes back as 10. Rounding costs at most half a step, in y 10 /
  // 65535 / 2 or about 0.00008.
  for (int i = 0; i < 7; ++i) EXPECT_NEAR(values[i], back[i], 1e-4);
}
