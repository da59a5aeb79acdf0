/*
 * Checks how KZDYXText turns the contours of letters into triangles and into lines. Each test
 * writes an outline as points and kinds, puts GiveOutline into sYXTextStatics so that it answers
 * with that outline, and asks for a text of one letter. No real font is needed that way, and the
 * expected areas can be worked out by hand. The outline has to live as long as it can be asked
 * for, since the answer points into its vectors.
 */
#include "text/KZDYXText.h"

#include <gtest/gtest.h>

#include <cmath>

#include "foundation/QvScopedValue.h"

namespace {

// Contours as an outline gives them: each begins with kContourStart.
struct Outline {
  std::vector<double> points;
  std::vector<unsigned short> kinds;

  void Square(double x, double y, double size) {
    // Counterclockwise, with the first corner repeated at the end, for outer squares and holes
    // alike, so the direction doesn't tell which of them is the hole.
    points.insert(points.end(), {x, y, x + size, y, x + size, y + size, x, y + size, x, y});
    // The first contour opens the character, and later ones are further contours of that same
    // character.
    const unsigned short start = kinds.empty() ? kCharacterStart : kContourStart;
    kinds.insert(kinds.end(), {start, kLineTo, kLineTo, kLineTo, kLineTo});
  }
};

unsigned int GiveOutline(const wchar_t*, const wchar_t*, const double*& points,
                         const unsigned short*& kinds, void* data) {
  const Outline& outline = *static_cast<Outline*>(data);
  points = outline.points.data();
  kinds = outline.kinds.data();
  // Counts points, not doubles: a square gives 5 kinds and 10 doubles.
  return static_cast<unsigned int>(outline.kinds.size());
}

}  // namespace

TEST(KZDYXText, FillsOutlinesAndLeavesTheirHoles) {
  const unsigned short start = kCharacterStart;
  Outline ring, island, twice, crossed, unmarked, flat, overlapping, pierced, star;
  ring.Square(2, 2, 2);  // the hole may come first
  ring.Square(0, 0, 10);
  island.Square(0, 0, 10);
  island.Square(1, 1, 8);
  island.Square(2, 2, 6);
  // Has to give 100: not 0, as if the second were a hole in the first, and not 200, as if both
  // were filled.
  twice.Square(0, 0, 10);
  twice.Square(0, 0, 10);
  crossed = {{0, 0, 10, 10, 10, 0, 0, 10}, {start, kLineTo, kLineTo, kLineTo}};
  overlapping.Square(0, 0, 10);
  overlapping.Square(5, 5, 10);
  pierced.Square(0, 0, 10);
  // Runs clockwise, 1 wide and 10 high, with its upper half outside the square: 100 - 5 + 5 = 100.
  pierced.points.insert(pierced.points.end(), {5, 5, 5, 15, 6, 15, 6, 5});
  pierced.kinds.insert(pierced.kinds.end(), {kContourStart, kLineTo, kLineTo, kLineTo});
  // The contour goes round its middle twice. Leaving out that pentagon of 36.6 would give 82.8
  // instead of 119.4.
  star = {{0, 6, 20, 6, 4, 18, 10, 0, 16, 18}, {start, kLineTo, kLineTo, kLineTo, kLineTo}};
  unmarked = {{0, 0, 10, 0, 0, 10}, {kContourStart, kLineTo, kLineTo}};
  flat = {{0, 0, 10, 0, 5, 0, 3, 3}, {start, kLineTo, kLineTo, start}};
  const struct {
    const char* what;
    Outline outline;
    bool result;
    std::size_t triangles;
    double area;
  } cases[] = {
      {"a ring", ring, true, 8, 96},
      {"an island in its hole", island, true, 10, 72},
      {"the same contour twice", twice, true, 2, 100},
      {"one that crosses itself", crossed, true, 4, 50},
      {"parts that overlap", overlapping, true, 8, 175},
      {"a hole that reaches out of its contour", pierced, true, 10, 100},
      {"a star in one go, whole in its middle", star, true, 10, 119.4},
      {"a contour without its character", unmarked, false, 0, 0},
      {"a line and a point", flat, true, 0, 0},
      {"nothing", {}, false, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Outline outline = c.outline;
    const QvScopedValue query(sYXTextStatics, KZDYXTextStatics{GiveOutline, &outline});
    std::vector<yx_Point2D> points;
    std::vector<int> indices;
    EXPECT_EQ(c.result, KZDYXText::GenerateYXTriListFromString(L"a", points, indices));
    EXPECT_EQ(3 * c.triangles, indices.size());
    double area = 0;
    for (std::size_t i = 0; i < indices.size(); i += 3) {
      const yx_Point2D &a = points[indices[i]], &b = points[indices[i + 1]],
                       &d = points[indices[i + 2]];
      // Half the cross product of two edges is positive for a counterclockwise triangle, so one
      // that is turned over lowers the sum and fails the test.
      area += ((b.x - a.x) * (d.y - a.y) - (b.y - a.y) * (d.x - a.x)) / 2;
    }
    EXPECT_NEAR(c.area, area, 1e-3);
  }
}

TEST(KZDYXText, CutsCurvesWithinOneUnit) {
  // A quarter of a circle, and a line that is written as a curve.
  const double radius = 100, k = 0.5523 * radius;
  Outline outline{{radius, 0, radius, k, k, radius, 0, radius, 0, 60, 0, 30, 0, 0},
                  {kCharacterStart, kCurveTo, kCurveTo, kCurveTo, kCurveTo, kCurveTo, kCurveTo}};
  const QvScopedValue query(sYXTextStatics, KZDYXTextStatics{GiveOutline, &outline});
  std::vector<double> points;
  std::vector<unsigned int> starts;
  ASSERT_TRUE(KZDYXText::GetTextVectors(L"a", nullptr, points, starts));
  EXPECT_EQ(std::vector<unsigned int>{KZDYXText::kFirstOfCharacter}, starts);
  const std::size_t count = points.size() / 2;
  // Chords of a circle of 100 that stay within 1 span at most about 16 degrees, so a quarter takes
  // at least 6 of them. The upper limit keeps the curve from being cut needlessly fine.
  ASSERT_GT(count, 5u);
  EXPECT_LT(count, 20u);
  for (std::size_t i = 0; i + 2 < count; ++i) {  // the middles of all lines but the last
    const double x = (points[2 * i] + points[2 * i + 2]) / 2,
                 y = (points[2 * i + 1] + points[2 * i + 3]) / 2;
    // A chord is farthest from its arc in the middle, so checking there covers the whole chord.
    EXPECT_NEAR(radius, std::hypot(x, y), 1);
  }
  // This is the y of the last point but one. It is still the end of the arc, so the straight curve
  // became a single line.
  EXPECT_EQ(radius, points[2 * count - 3]);

  float width = 0, height = 0;
  KZDYXText::GetStringBounds(L"a", 50, width, height);
  EXPECT_FLOAT_EQ(50, width);
  EXPECT_FLOAT_EQ(50, height);
}
