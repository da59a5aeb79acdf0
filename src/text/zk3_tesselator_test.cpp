#include "text/zk3_tesselator.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <map>
#include <utility>
#include <vector>

#include "tests/support/Random.h"

namespace {

struct Polygon {
  std::vector<int> counts;
  std::vector<std::array<double, 2>> points{{}};  // from 1

  std::vector<std::array<int, 3>> Triangles() const {
    std::vector<std::array<int, 3>> triangles(points.size() + 2 * counts.size());
    triangles.resize(zk3_char_tesselator::triangulate_polygon(
        static_cast<int>(counts.size()), counts.data(),
        reinterpret_cast<const double(*)[2]>(points.data()),
        reinterpret_cast<int(*)[3]>(triangles.data())));
    return triangles;
  }
  double Turn(int a, int b, int c) const {
    const auto &p = points[a], &q = points[b], &r = points[c];
    return (q[0] - p[0]) * (r[1] - p[1]) - (q[1] - p[1]) * (r[0] - p[0]);
  }
};

// A band from x to x + length between two jagged edges, `low` to `high` from the middle.  On steps
// of an eighth many vertices lie level and in line.
void AddBand(Polygon& polygon, Random& random, double x, double length, int steps, double low,
             double high, bool onSteps) {
  for (int i = 0; i <= 2 * steps + 1; ++i) {
    double y = random(low, high);
    if (onSteps) y = random.Whole(static_cast<int>(8 * low), static_cast<int>(8 * high)) / 8.0;
    if (i <= steps) {
      polygon.points.push_back({x + length * i / steps, -y});
    } else {
      polygon.points.push_back({x + length * (2 * steps + 1 - i) / steps, y});
    }
  }
  polygon.counts.push_back(2 * steps + 2);
}

Polygon MakePolygon(Random& random, int holes, bool onSteps, bool upright) {
  Polygon polygon;
  AddBand(polygon, random, 0, 32, 1 << random.Whole(0, 6), 1, 4, onSteps);
  for (int i = 0; i < holes; ++i) {
    const std::size_t first = polygon.points.size();
    AddBand(polygon, random, 1 + 1.5 * i, 1, 1 << random.Whole(0, 2), 0.125, 0.875, onSteps);
    std::reverse(polygon.points.begin() + first, polygon.points.end());
  }
  for (auto& p : polygon.points) {
    if (upright) p = {-p[1], p[0]};
  }
  return polygon;
}

}  // namespace

// The right number of triangles, each turned like the outline, whose sides cancel but for the
// polygon's own: then nothing overlaps and nothing is left out.
TEST(zk3_tesselator, FillsPolygonsWithHoles) {
  Random random;
  for (int round = 0; round < 400; ++round) {
    SCOPED_TRACE(round);
    const int holes = random.Whole(0, 20);
    const Polygon polygon = MakePolygon(random, holes, round & 1, round & 2);
    const auto triangles = polygon.Triangles();
    ASSERT_EQ(polygon.points.size() - 1 - 2 + 2 * holes, triangles.size());

    std::map<std::pair<int, int>, int> sides;
    int first = 1;
    for (int count : polygon.counts) {
      for (int i = 0; i < count; ++i) --sides[{first + i, first + (i + 1) % count}];
      first += count;
    }
    for (const auto& t : triangles) {
      ASSERT_GT(polygon.Turn(t[0], t[1], t[2]), 0);
      for (int i = 0; i < 3; ++i) ++sides[{t[i], t[(i + 1) % 3]}];
    }
    for (const auto& side : sides) {
      const auto back = sides.find({side.first.second, side.first.first});
      ASSERT_EQ(back == sides.end() ? 0 : back->second, side.second);
    }
  }
}

// Crossed, repeated and touching points: any triangles between the vertices will do, or none.
TEST(zk3_tesselator, SurvivesWhatIsNoPolygon) {
  Random random;
  for (int round = 0; round < 2000; ++round) {
    Polygon polygon;
    const int raster = random.Whole(0, 12);
    for (int contour = random.Whole(1, 4); contour > 0; --contour) {
      polygon.counts.push_back(random.Whole(0, 30));
      for (int i = 0; i < polygon.counts.back(); ++i) {
        polygon.points.push_back({0.1 * random.Whole(0, raster), 0.1 * random.Whole(0, raster)});
      }
    }
    for (const auto& triangle : polygon.Triangles()) {
      for (int vertex : triangle) {
        ASSERT_GE(vertex, 1);
        ASSERT_LT(vertex, static_cast<int>(polygon.points.size()));
      }
    }
  }

  // All sides cross each other, and there is one vertex too many.
  Polygon star;
  star.counts = {zk3_char_tesselator::kMaxVertices};
  for (int i = 0; i < star.counts[0]; ++i) star.points.push_back({random(), random()});
  star.Triangles();
  star.points.push_back({0, 0});
  ++star.counts[0];
  EXPECT_EQ(0u, star.Triangles().size());
}

// A hole may stand on its border, and a contour repeat a point.
TEST(zk3_tesselator, FillsWhatTouches) {
  const struct {
    const char* what;
    Polygon polygon;
    double area;
  } cases[] = {
      {"a hole on a vertex",
       {{4, 3}, {{}, {0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}, {1, 3}, {3, 1}}},
       12},
      {"a hole on a side",
       {{4, 3}, {{}, {0, 0}, {4, 0}, {4, 4}, {0, 4}, {2, 0}, {1, 2}, {3, 2}}},
       14},
      {"a repeated point", {{6}, {{}, {0, 0}, {4, 0}, {4, 0}, {4, 0}, {4, 4}, {0, 4}}}, 16},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    double area = 0;
    for (const auto& t : c.polygon.Triangles()) area += c.polygon.Turn(t[0], t[1], t[2]) / 2;
    EXPECT_EQ(c.area, area);
  }
}
