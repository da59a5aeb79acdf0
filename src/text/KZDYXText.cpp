/*
 * Cuts the outlines of a text into straight contours and fills those of a character with
 * triangles. GetTextVectors fetches the points through the handler in sYXTextStatics, so one must
 * be installed beforehand, and copies what it needs before the handler is called again.
 * GenerateYXTriListFromString makes closed loops of them, then takes one of two ways. Loops that
 * cross or touch go to FillByWinding together; otherwise they are sorted by which lies in which,
 * and each outer one is triangulated with its direct holes. GetStringBounds measures the same
 * contours without filling them.
 */
#include "text/KZDYXText.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "text/WindingFill.h"
#include "text/zk3_tesselator.h"

KZDYXTextStatics sYXTextStatics;

namespace {

struct Point {
  double x, y;
  Point Middle(const Point& o) const { return {(x + o.x) / 2, (y + o.y) / 2}; }
};

// A curve is halved until both points that it bends towards lie close to its chord, or 16 times.
void stFlatten(const Point (&p)[4], int depth, std::vector<double>& out) {
  // In units of the outline as the handler gives it, so coarse outlines get coarse curves.
  const double tolerance = 1;
  // The distance below is that from an endless line. A point that lies on this line but far beyond
  // an end of the chord would pass it, so both points must also stay in the chord's box, widened
  // by the tolerance.
  const auto within = [tolerance](double a, double b, double from, double to) {
    return std::min(a, b) > std::min(from, to) - tolerance &&
           std::max(a, b) < std::max(from, to) + tolerance;
  };
  bool isFlat = depth > 15;
  if (!isFlat && within(p[1].x, p[2].x, p[0].x, p[3].x) && within(p[1].y, p[2].y, p[0].y, p[3].y)) {
    const double dx = p[0].x - p[3].x, dy = p[3].y - p[0].y;
    // The longer of the two extents stands in for the true length. It is never greater, so the
    // test errs towards halving. With a chord from (0, 0) to (100, 0) and both points 0.5 off it,
    // off gives 50, which is at most 1 * 100: flat.
    const double length = std::trunc(std::max(std::abs(dx), std::abs(dy)));
    // The distance from the chord, times its length.
    const auto off = [&](const Point& c) {
      return std::abs(std::trunc(dy * (c.x - p[0].x) + dx * (c.y - p[0].y)));
    };
    // Truncation makes the length 0 for a chord shorter than 1 in both directions; the box has
    // then already kept the points close.
    isFlat = length <= tolerance / 4 || std::max(off(p[1]), off(p[2])) <= tolerance * length;
  }
  if (isFlat) {
    // Only the end is written. The start is already there, from the caller or from the half
    // before, so halves must be done in order.
    out.push_back(p[3].x);
    out.push_back(p[3].y);
    return;
  }
  // Midpoints of midpoints give the point in the middle of the curve and the inner points of both
  // halves, which together are exactly the same curve.
  const Point a = p[0].Middle(p[1]), b = p[1].Middle(p[2]), c = p[2].Middle(p[3]);
  const Point ab = a.Middle(b), bc = b.Middle(c), middle = ab.Middle(bc);
  stFlatten({p[0], a, ab, middle}, depth + 1, out);
  stFlatten({middle, bc, c, p[3]}, depth + 1, out);
}

// Loops point at each other inside one vector, so that vector must not grow, shrink or be sorted
// once preprocessLoopSet has run.
struct zk3_t_loop {
  std::vector<yx_Point2D> points;
  yx_Point2D min{1e22f, 1e22f}, max{-1e22f, -1e22f};
  double twiceArea = 0;                 // above 0 when it runs counterclockwise
  std::vector<zk3_t_loop*> containers;  // all that this one lies in
  zk3_t_loop* container = nullptr;      // the innermost of them

  // 0 for an outermost loop, 1 for a hole in it, 2 for an island in that hole. It ends because
  // stMayHold never lets two loops hold each other.
  int Depth() const { return container ? container->Depth() + 1 : 0; }
};

bool operator==(const yx_Point2D& a, const yx_Point2D& b) { return a.x == b.x && a.y == b.y; }

// Twice the signed area of the triangle a, b, c: its sign tells on which side of the line a-b the
// point c lies, and it is near 0 on the line.
float stCross(const yx_Point2D& a, const yx_Point2D& b, const yx_Point2D& c) {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

// Compares along the longer extent of a-b only, ends included. It means something only for a point
// c already known to be on the line.
bool point_between(const yx_Point2D& a, const yx_Point2D& b, const yx_Point2D& c) {
  const bool isFlat = std::abs(b.x - a.x) > std::abs(b.y - a.y);
  const float from = isFlat ? a.x : a.y, to = isFlat ? b.x : b.y, at = isFlat ? c.x : c.y;
  return std::min(from, to) <= at && at <= std::max(from, to);
}

// Segments that only touch count as well.
bool line_line_intersection_2d(const yx_Point2D& p1, const yx_Point2D& p2, const yx_Point2D& q1,
                               const yx_Point2D& q2) {
  // Held against a distance times the length of a segment, not against a distance: for a segment
  // 100 long it allows 0.0001.
  const float kOnLine = 0.01f;
  const float o1 = stCross(p1, p2, q1), o2 = stCross(p1, p2, q2);
  const float o3 = stCross(q1, q2, p1), o4 = stCross(q1, q2, p2);
  const bool on1 = std::abs(o1) < kOnLine, on2 = std::abs(o2) < kOnLine;
  const bool on3 = std::abs(o3) < kOnLine, on4 = std::abs(o4) < kOnLine;
  // A true crossing has the ends of each segment on different sides of the other. Ends on a line
  // have no reliable sign and are left to the test below.
  if (!on1 && !on2 && !on3 && !on4 && (o1 > 0) != (o2 > 0) && (o3 > 0) != (o4 > 0)) return true;
  return (on1 && point_between(p1, p2, q1)) || (on2 && point_between(p1, p2, q2)) ||
         (on3 && point_between(q1, q2, p1)) || (on4 && point_between(q1, q2, p2));
}

bool TestForSelfOverlap(const std::vector<yx_Point2D>& p) {
  const std::size_t count = p.size();
  for (std::size_t i = 0; i + 1 < count; ++i) {
    // The next side shares a point with this one and would always count as touching, hence i + 2.
    for (std::size_t j = i + 2; j + 1 < count; ++j) {
      if (line_line_intersection_2d(p[i], p[i + 1], p[j], p[j + 1])) return true;
    }
  }
  // The side that closes the contour, from the last point to the first, against all but its two
  // neighbours.
  for (std::size_t i = 1; i + 2 < count; ++i) {
    if (line_line_intersection_2d(p[count - 1], p[0], p[i], p[i + 1])) return true;
  }
  return false;
}

// Counts how often the contour passes on the left of the point.
bool pointInPolygon(const zk3_t_loop& loop, const yx_Point2D& p) {
  if (p.x < loop.min.x || p.x > loop.max.x || p.y < loop.min.y || p.y > loop.max.y) return false;
  bool isInside = false;
  // Starting from the last point brings in the closing side. The loop must have points, which
  // stMakeLoops ensures.
  const yx_Point2D* from = &loop.points.back();
  for (const yx_Point2D& to : loop.points) {
    const yx_Point2D& j = *std::exchange(from, &to);
    // A side counts only if exactly one end is at or above the point's y in value, so a corner at
    // that very height isn't counted twice. Sides wholly to the right are skipped.
    if ((j.y <= p.y) == (to.y <= p.y) || p.x < std::min(j.x, to.x)) continue;
    if (p.x <= std::max(j.x, to.x)) {
      const float height = to.y - j.y;
      const float x = std::abs(height) < 1e-5f ? j.x : j.x + (to.x - j.x) * (p.y - j.y) / height;
      // A point on a slanted or upright side counts as inside.
      if (std::abs(p.x - x) < 1e-4f) return true;
      if (p.x < x) continue;
    }
    isInside = !isInside;
  }
  return isInside;
}

// Whether a side of one contour crosses or touches one of the other.
bool TestPolygonPolygonOverlap(const zk3_t_loop& a, const zk3_t_loop& b) {
  // Boxes apart spare the comparison of every side with every other.
  const bool isBeside = a.max.x < b.min.x || b.max.x < a.min.x;
  if (isBeside || a.max.y < b.min.y || b.max.y < a.min.y) return false;
  const yx_Point2D* from = &a.points.back();
  for (const yx_Point2D& to : a.points) {
    const yx_Point2D* otherFrom = &b.points.back();
    for (const yx_Point2D& otherTo : b.points) {
      if (line_line_intersection_2d(*from, to, *otherFrom, otherTo)) return true;
      otherFrom = &otherTo;
    }
    from = &to;
  }
  // A contour that lies wholly within the other without touching it ends here too, so ordinary
  // holes don't count as crossings.
  return false;
}

bool stHaveCrossings(const std::vector<zk3_t_loop>& loops) {
  for (std::size_t i = 0; i < loops.size(); ++i) {
    if (TestForSelfOverlap(loops[i].points)) return true;
    for (std::size_t k = 0; k < i; ++k) {
      if (TestPolygonPolygonOverlap(loops[i], loops[k])) return true;
    }
  }
  return false;
}

// Sums the cross products of neighbouring points; the square (0, 0), (1, 0), (1, 1), (0, 1) gives
// 2, and -2 in reverse. Directions are meant as if y ran upwards. Needs at least one point.
double stTwiceArea(const std::vector<yx_Point2D>& points) {
  double area = 0;
  const yx_Point2D* from = &points.back();
  for (const yx_Point2D& to : points) {
    area += static_cast<double>(from->x) * to.y - static_cast<double>(from->y) * to.x;
    from = &to;
  }
  return area;
}

// Without points that repeat the one before, and without contours that hold nothing.
std::vector<zk3_t_loop> stMakeLoops(const std::vector<double>& coordinates,
                                    const std::vector<unsigned int>& starts) {
  std::vector<zk3_t_loop> loops;
  for (std::size_t i = 0; i < starts.size(); ++i) {
    // The mark for a character's first contour shares the number with the index and must be masked
    // off. With starts 0x80000000 and 4 and 7 points in all, the contours are points 0 to 3 and 4
    // to 6.
    const std::size_t first = starts[i] & ~KZDYXText::kFirstOfCharacter;
    const std::size_t end = i + 1 < starts.size() ? starts[i + 1] & ~KZDYXText::kFirstOfCharacter
                                                  : coordinates.size() / 2;
    zk3_t_loop loop;
    for (std::size_t k = first; k < end; ++k) {
      const yx_Point2D p{static_cast<float>(coordinates[2 * k]),
                         static_cast<float>(coordinates[2 * k + 1])};
      // Compared after rounding to float, which can make different points equal. A repeated point
      // would put a side of no length between two sides that meet there, and TestForSelfOverlap
      // would take them for touching.
      if (!loop.points.empty() && loop.points.back() == p) continue;
      loop.points.push_back(p);
      loop.min = {std::min(loop.min.x, p.x), std::min(loop.min.y, p.y)};
      loop.max = {std::max(loop.max.x, p.x), std::max(loop.max.y, p.y)};
    }
    if (loop.points.size() > 1 && loop.points.back() == loop.points[0]) loop.points.pop_back();
    if (loop.points.size() < 3) continue;
    loop.twiceArea = stTwiceArea(loop.points);
    loops.push_back(std::move(loop));
  }
  return loops;
}

// Of two contours only the larger can hold the other; of two equal ones, the first.
bool stMayHold(const zk3_t_loop& outer, const zk3_t_loop& inner) {
  // Equal areas are settled by place in the vector, so both loops must be elements of the same
  // one. A loop never holds itself.
  const double a = std::abs(outer.twiceArea), b = std::abs(inner.twiceArea);
  return a > b || (a == b && &outer < &inner);
}

void preprocessLoopSet(std::vector<zk3_t_loop>& loops) {
  for (zk3_t_loop& outer : loops) {
    for (zk3_t_loop& inner : loops) {
      // The first points tell: contours of a letter rarely cross.
      const auto end = inner.points.begin() + std::min<std::size_t>(inner.points.size(), 5);
      if (stMayHold(outer, inner) &&
          std::all_of(inner.points.begin(), end,
                      [&](const yx_Point2D& p) { return pointInPolygon(outer, p); })) {
        inner.containers.push_back(&outer);
      }
    }
  }
  // Needs the finished lists of all loops. The innermost container is the one that has the most
  // containers itself: for an island in hole B of contour A, A has none and B has one, so B is
  // chosen.
  for (zk3_t_loop& loop : loops) {
    const auto innermost = std::max_element(loop.containers.begin(), loop.containers.end(),
                                            [](const zk3_t_loop* a, const zk3_t_loop* b) {
                                              return a->containers.size() < b->containers.size();
                                            });
    if (innermost != loop.containers.end()) loop.container = *innermost;
  }
}

// Outer contours run counterclockwise, holes clockwise.
void zk3_set_loop_direction(zk3_t_loop& loop, bool isHole) {
  // The area changes its sign along with the order of points, so a second call with the same
  // direction does nothing.
  if (isHole ? loop.twiceArea <= 0 : loop.twiceArea >= 0) return;
  std::reverse(loop.points.begin(), loop.points.end());
  loop.twiceArea = -loop.twiceArea;
}

void stFill(const std::vector<zk3_t_loop*>& loops, std::vector<yx_Point2D>& points,
            std::vector<int>& indices) {
  std::vector<int> counts;
  // The triangulator numbers vertices from 1, so element 0 is only a filler.
  std::vector<std::array<double, 2>> vertices(1);  // from 1
  for (const zk3_t_loop* loop : loops) {
    counts.push_back(static_cast<int>(loop->points.size()));
    for (const yx_Point2D& p : loop->points) vertices.push_back({p.x, p.y});
  }
  // A polygon with n points and h holes gives n - 2 + 2h triangles. A square with a square hole
  // needs 8, and there is room for 9 + 4 = 13.
  std::vector<std::array<int, 3>> triangles(vertices.size() + 2 * loops.size());
  const int count = zk3_char_tesselator::triangulate_polygon(
      static_cast<int>(counts.size()), counts.data(),
      reinterpret_cast<const double(*)[2]>(vertices.data()),
      reinterpret_cast<int(*)[3]>(triangles.data()));
  // Returns before anything is appended, so points and indices still match.
  if (count == 0) return;

  // One less than the number of points so far, since vertices count from 1: with 10 points there,
  // vertex 1 becomes index 10. The points must be appended in the order in which they were
  // numbered above.
  const int base = static_cast<int>(points.size()) - 1;
  for (const zk3_t_loop* loop : loops) {
    points.insert(points.end(), loop->points.begin(), loop->points.end());
  }
  for (int i = 0; i < count; ++i) {
    for (int vertex : triangles[i]) indices.push_back(base + vertex);
  }
}

}  // namespace

bool KZDYXText::GetTextVectors(const wchar_t* text, const wchar_t* directory,
                               std::vector<double>& coordinates,
                               std::vector<unsigned int>& starts) {
  const double* points = nullptr;
  const unsigned short* kinds = nullptr;
  const KZDYXTextStatics& query = sYXTextStatics;
  const unsigned int count =
      query.handler ? query.handler(text, directory, points, kinds, query.data) : 0;
  if (count == 0) return false;

  Point current{0, 0};
  for (unsigned int i = 0; i < count; ++i) {
    const auto point = [points](unsigned int k) { return Point{points[2 * k], points[2 * k + 1]}; };
    const int kind = kinds[i] & 0x7F;
    if (kind == kContourStart) {
      // Taken before the contour's first point is appended, so the number is that point's index,
      // counting whatever the caller's vector already held.
      const unsigned int mark = kinds[i] & kCharacterStart ? kFirstOfCharacter : 0;
      starts.push_back(static_cast<unsigned int>(coordinates.size() / 2) | mark);
    }
    if (kind == kContourStart || kind == kLineTo) {
      current = point(i);
      coordinates.push_back(current.x);
      coordinates.push_back(current.y);
    } else if (kind == kCurveTo && i + 2 < count) {
      // The curve starts at the last point written. Its three points are used up at once; one cut
      // off by the end of the data is left out, and closing points add nothing.
      stFlatten({current, point(i), point(i + 1), point(i + 2)}, 0, coordinates);
      i += 2;
      current = point(i);
    }
  }
  return true;
}

bool KZDYXText::GenerateYXTriListFromString(const wchar_t* text, std::vector<yx_Point2D>& points,
                                            std::vector<int>& indices) {
  std::vector<double> coordinates;
  std::vector<unsigned int> starts;
  if (!GetTextVectors(text, nullptr, coordinates, starts)) return false;
  if (starts.empty() || !(starts[0] & kFirstOfCharacter)) return false;

  // Every side is held against all others, so that an outline which only a damaged font has could
  // take minutes.
  const std::size_t kMaxContours = 512, kMaxPoints = zk3_char_tesselator::kMaxVertices;
  // An outline beyond these limits counts as present but gets no triangles.
  if (starts.size() > kMaxContours || coordinates.size() / 2 > kMaxPoints) return true;

  std::vector<zk3_t_loop> loops = stMakeLoops(coordinates, starts);
  // Nesting has no clear meaning for contours that cross, so these are filled by winding instead.
  if (stHaveCrossings(loops)) {
    std::vector<std::vector<yx_Point2D>> contours;
    for (const zk3_t_loop& loop : loops) contours.push_back(loop.points);
    FillByWinding(contours, points, indices);
    return true;
  }
  preprocessLoopSet(loops);

  // A contour inside an even number of others is an outer one.
  for (zk3_t_loop& outer : loops) {
    if (outer.Depth() % 2 != 0) continue;
    zk3_set_loop_direction(outer, /*isHole=*/false);
    std::vector<zk3_t_loop*> filled{&outer};
    for (zk3_t_loop& hole : loops) {
      // Only direct holes belong to this fill. An island within a hole has an even depth and gets
      // a fill of its own in a later or earlier round.
      if (hole.container != &outer) continue;
      zk3_set_loop_direction(hole, /*isHole=*/true);
      filled.push_back(&hole);
    }
    stFill(filled, points, indices);
  }
  return true;
}

void KZDYXText::GetStringBounds(const wchar_t* text, float size, float& width, float& height) {
  width = height = 0;
  std::vector<double> coordinates;
  std::vector<unsigned int> starts;
  if (!GetTextVectors(text, nullptr, coordinates, starts)) {
    height = size;
    width = 3 * size;
    return;
  }
  if (starts.empty()) return;
  double min[2] = {10000, 10000}, max[2] = {-10000, -10000};
  for (std::size_t i = 0; i < coordinates.size(); ++i) {
    // Even places hold x, odd ones y.
    min[i % 2] = std::min(min[i % 2], coordinates[i]);
    max[i % 2] = std::max(max[i % 2], coordinates[i]);
  }
  if (max[1] <= min[1]) return;  // a level line cannot be scaled to a height
  // Both directions share one scale: an outline 30 wide and 20 high at size 10 becomes 15 wide.
  width = static_cast<float>(size / (max[1] - min[1]) * (max[0] - min[0]));
  height = size;
}
