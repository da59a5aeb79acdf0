/*
 * Random star-shaped polygons on random planes are triangulated together with line segments, and
 * the result is judged in the plane's own two coordinates. Star makes the outline flat, Plane::At
 * lifts it into space for the call, and PlaceOf brings the pool's points back for Fault to check.
 * Fault compares with the polygon and the segment ends that were put in, so no expected mesh is
 * stored. Two fixed cases add exact triangle counts for chains and the statuses for input without
 * area.
 */
#include "tessellation/brep/PlaneTriangulation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "tessellation/data/QvSolidFaceTessData.h"
#include "tests/support/Random.h"

namespace {

using Points = QvTStructArray<QvgVector3d>;

double Cross(const QvgVector2d& a, const QvgVector2d& b) { return a.x * b.y - a.y * b.x; }

// A plane somewhere in space, on which polygons are drawn.
class Plane {
 public:
  explicit Plane(Random& random) : m_place(random.Placement()) {}

  QvgVector3d At(const QvgVector2d& uv) const {
    QvgVector3d point;
    m_place.TransformPoint(QvgVector3d(uv), point);
    return point;
  }
  // Undoes At by projecting on the two axes. The distance from the plane is dropped, so what is
  // judged is the triangle's image in the plane.
  QvgVector2d PlaceOf(const QvgVector3d& point) const {
    const QvgVector3d d = point - m_place.GetLocation();
    return {d.dot(m_place.GetXDirection()), d.dot(m_place.GetYDirection())};
  }
  QvgVector3d Normal() const { return m_place.GetDirection(); }

 private:
  QvgAxis2Placement m_place;
};

// The corners of a star with as many dents as dice allow.
std::vector<QvgVector2d> Star(Random& random, int corners) {
  std::vector<QvgVector2d> star;
  for (int i = 0; i < corners; ++i) {
    // A corner keeps to the first 0.7 of its own sector, so the angles grow and the outline cannot
    // cross itself. From four corners on, neighbours are at most 1.7 / 4 of a turn apart, 153
    // degrees, and the origin lies inside. With three it can be 204 degrees, and then the area
    // comes out negative.
    const double angle = (i + random(0, 0.7)) / corners * QvgMath::Pi2(), radius = random(0.3, 3.0);
    star.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
  }
  return star;
}

// Sums signed triangles between the origin and the sides, so a counterclockwise outline is
// positive wherever the origin lies.
double AreaOf(const std::vector<QvgVector2d>& polygon) {
  double area = 0.0;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    area += Cross(polygon[i], polygon[(i + 1) % polygon.size()]) / 2;
  }
  return area;
}

bool IsInside(const std::vector<QvgVector2d>& polygon, const QvgVector2d& at) {
  bool inside = false;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const QvgVector2d a = polygon[i] - at, b = polygon[(i + 1) % polygon.size()] - at;
    // Counts the sides that a ray towards positive x meets. A corner at exactly the ray's height
    // counts as below it, so two sides that meet there are not both counted by mistake.
    if ((a.y > 0) != (b.y > 0) && (Cross(a, b) > 0) == (b.y > a.y)) inside = !inside;
  }
  return inside;
}

// How much of the line from a to b lies well inside the triangle.
double LengthWithin(const std::vector<QvgVector2d>& triangle, const QvgVector2d& a,
                    const QvgVector2d& b) {
  // Clips the way from a to b, as a range from 0 to 1, by the three sides of a counterclockwise
  // triangle. Distances of -1 and 3 give zero = 0.25, so the line counts from there on. The 1e-5
  // taken off keeps a line that runs along a side from counting as a crossing.
  double from = 0.0, to = 1.0;
  for (int i = 0; i < 3; ++i) {
    const QvgVector2d side = triangle[(i + 1) % 3] - triangle[i];
    const double distanceA = Cross(side, a - triangle[i]) / side.length() - 1e-5;
    const double distanceB = Cross(side, b - triangle[i]) / side.length() - 1e-5;
    if (distanceA <= 0.0 && distanceB <= 0.0) return 0.0;
    // With equal distances this divides by zero, but both are then positive and neither test below
    // uses the result.
    const double zero = distanceA / (distanceA - distanceB);
    if (distanceA < 0.0) from = std::max(from, zero);
    if (distanceB < 0.0) to = std::min(to, zero);
  }
  return std::max(0.0, to - from) * (b - a).length();
}

// What is wrong with a polygon's triangles, or an empty text.
std::string Fault(const Plane& plane, const QvPoolOfPoints& pool,
                  const std::vector<QvgVector2d>& polygon, const std::vector<QvgVector2d>& ends,
                  const QvTStructArray<QvTriangle>& triangles) {
  double area = 0.0;
  for (const QvTriangle& triangle : triangles) {
    std::vector<QvgVector2d> corners;
    for (int i = 0; i < 3; ++i) {
      corners.push_back(plane.PlaceOf(pool.Point3d(triangle.PointIndex(i))));
    }
    const double part = AreaOf(corners);
    area += part;
    if (part < -1e-6) return "a triangle turns the other way";
    // Slivers are left out, because rounding can put their middle on the wrong side of the
    // outline.
    if (part > 1e-4 && !IsInside(polygon, (corners[0] + corners[1] + corners[2]) * (1.0 / 3.0))) {
      return "a triangle lies outside";
    }
    for (std::size_t i = 0; i < ends.size(); i += 2) {
      if (LengthWithin(corners, ends[i], ends[i + 1]) > 1e-4) return "a line crosses a triangle";
    }
  }
  // The triangles turn the right way and have their middles inside, so overlaps or holes show up
  // as a different sum.
  return std::fabs(area - AreaOf(polygon)) < 1e-4 ? "" : "the area is another one";
}

}  // namespace

TEST(PlaneTriangulation, LinesBecomeEdges) {
  Random random;
  for (int run = 0; run < 1000; ++run) {
    SCOPED_TRACE(run);
    const bool isTriangle = run % 2 == 0;
    const Plane plane(random);
    const std::vector<QvgVector2d> polygon = Star(random, isTriangle ? 3 : random.Whole(4, 19));
    if (AreaOf(polygon) < 0.01) continue;  // three corners may turn the other way
    Points corners, segments;
    for (const QvgVector2d& corner : polygon) corners.Add(plane.At(corner));

    // From inside, from a corner, from a side or from anywhere.
    std::vector<QvgVector2d> ends;
    // The count is even because two ends in a row make one segment, and Fault reads them in the
    // same pairs.
    for (int i = 2 * random.Whole(1, 5); i > 0; --i) {
      const int side = random.Whole(0, static_cast<int>(polygon.size()) - 1);
      const QvgVector2d a = polygon[side], b = polygon[(side + 1) % polygon.size()];
      const double x = random(), y = random();
      const QvgVector2d places[] = {{x / 10, y / 10}, a, a + (b - a) * std::fabs(x / 3), {x, y}};
      ends.push_back(places[random.Whole(0, 3)]);
      segments.Add(plane.At(ends.back()));
    }

    QvPoolOfPoints pool;
    QvTStructArray<QvTriangle> triangles;
    if (isTriangle) {
      QvTriangle whole;
      const int a = pool.Add(corners[0]), b = pool.Add(corners[1]);
      whole.SetPointIndices(a, b, pool.Add(corners[2]));
      ASSERT_EQ(kStatusOk, SubdivideToSeg(whole, pool, segments, triangles));
    } else {
      ASSERT_EQ(kStatusOk, TriangulatePlaneOuterLoopWithInsertedSeg(
                               pool, plane.Normal(), nullptr, 1e-6, corners, segments, triangles));
    }
    ASSERT_EQ("", Fault(plane, pool, polygon, ends, triangles));
  }
}

// A square whose lower side has a point in its middle, 0.1 below the line.
TEST(PlaneTriangulation, NoTriangleLiesOnOneChain) {
  Points polygon, segments;
  for (const QvgVector2d& p : {QvgVector2d(0, 0), {1, -0.1}, {2, 0}, {2, 2}, {0, 2}}) {
    polygon.Add(QvgVector3d(p));
  }
  // Five corners give 5 - 2 = 3 triangles. The segment from corner 0 to corner 2 is a diagonal, so
  // it cuts off the triangle 0, 1, 2 and adds no point.
  segments.Add(polygon[0]);
  segments.Add(polygon[2]);
  QvPoolOfPoints pool;
  QvTStructArray<QvTriangle> triangles;
  const unsigned int chains[] = {0, 2, 3};
  const auto fill = [&](const unsigned int* between) {
    return TriangulatePlaneOuterLoopWithInsertedSeg(pool, {0, 0, 1}, between, 1e-6, polygon,
                                                    segments, triangles);
  };
  ASSERT_EQ(kStatusOk, fill(nullptr));
  EXPECT_EQ(3u, triangles.GetSize());
  ASSERT_EQ(kStatusOk, fill(chains));
  EXPECT_EQ(1u, triangles.GetSize())
      << "without that on the first chain, and that beside the others";
  EXPECT_EQ(5u, pool.GetNumberOfPoints()) << "points are found again";
}

TEST(PlaneTriangulation, RefusesWhatHasNoArea) {
  QvPoolOfPoints pool;
  QvTStructArray<QvTriangle> triangles;
  // One triangle is put in beforehand, so that a call that leaves the array alone can be told from
  // one that empties it.
  triangles.SetSize(1);
  QvTriangle flat;
  const int a = pool.Add(0, 0, 0), b = pool.Add(1, 0, 0);
  flat.SetPointIndices(a, b, pool.Add(2, 0, 0));
  Points segments, polygon;
  EXPECT_EQ(kStatusOk, SubdivideToSeg(flat, pool, segments, triangles));
  EXPECT_EQ(1u, triangles.GetSize()) << "without segments nothing happens";

  // The flat triangle passed above while there was nothing to insert; with a segment its missing
  // area is reported.
  segments.Add({0, 0, 0});
  segments.Add({1, 1, 0});
  EXPECT_EQ(enum_QvStatus{1}, SubdivideToSeg(flat, pool, segments, triangles));
  // Three points in a line come back as they are.
  segments[1] = {1, 0, 0};
  for (int i = 0; i < 3; ++i) polygon.Add({1.0 * i, 0, 0});
  EXPECT_EQ(kStatusOk, TriangulatePlaneOuterLoopWithInsertedSeg(pool, {0, 0, 1}, nullptr, 1e-6,
                                                                polygon, segments, triangles));
  EXPECT_EQ(1u, triangles.GetSize());

  // Now just two different places are left, which is refused, unlike three different points in a
  // line.
  polygon[1] = polygon[0];
  EXPECT_EQ(kStatusSevere, TriangulatePlaneOuterLoopWithInsertedSeg(pool, {0, 0, 1}, nullptr, 1e-6,
                                                                    polygon, segments, triangles));
}
