/*
 * Finds how far two sets of triangles lie apart by measuring from the centres of one set's
 * triangles to the surface of the other. Both sets are first copied into triangles that carry a
 * box and a centre. The set to be searched then goes into a tree of boxes, where a query passes
 * over whole groups that can't beat the distance found so far. The tree holds pointers into the
 * copied triangles, so these must stay in place while it is searched. If the first pass finds
 * nothing too far, a second one swaps the roles.
 */
#include "tessellation/data/CompareTessellations.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <memory>
#include <unordered_set>
#include <vector>

#include "geometry/core/QvgBoundingBox.h"

// Projects the point onto the line and clamps the result to the segment. From (0,0,0) to (2,0,0) a
// point at x = 5 gives t = 10 / 4 = 2.5, which is cut to 1 and so answers `b`. If both ends
// coincide, t is 0 instead of a division by zero.
static QvgVector3d stClosestOnSegment(const QvgVector3d& a, const QvgVector3d& b,
                                      const QvgVector3d& point) {
  const QvgVector3d along = b - a;
  const double length = along.lengthSqr();
  const double t = length > 0.0 ? along.dot(point - a) / length : 0.0;
  return a + along * std::clamp(t, 0.0, 1.0);
}

double QvUGeomTrianglePointSqrDistance(const QvgVector3d triangle[3], const QvgVector3d& point,
                                       QvgVector3d* closest) {
  const QvgVector3d &v0 = triangle[0], &v1 = triangle[1], &v2 = triangle[2];
  // The cross product isn't brought to unit length, so `area` is its squared length: four times
  // the square of the triangle's area.
  const QvgVector3d normal = (v1 - v0) * (v2 - v0);
  const double area = normal.lengthSqr();
  QvgVector3d best;
  // Above the triangle all three corners turn the same way round the point.
  const bool isAbove = area > QvgMath::ZeroTolSq() &&
                       normal.dot((v1 - v0) * (point - v0)) >= 0.0 &&
                       normal.dot((v2 - v1) * (point - v1)) >= 0.0 &&
                       normal.dot((v0 - v2) * (point - v2)) >= 0.0;
  if (isAbove) {
    // Dividing by the squared length makes up for the normal's own length. With corners (0,0,0),
    // (2,0,0), (0,2,0) the normal is (0,0,4) and `area` 16; for the point (0.5,0.5,3) the factor
    // is 12 / 16, which takes off (0,0,3) and leaves (0.5,0.5,0).
    best = point - normal * (normal.dot(point - v0) / area);
  } else {
    // Beside the triangle, or where it is as thin as a line, the nearest point lies on one of the
    // sides.
    double distance = DBL_MAX;
    for (int i = 0; i < 3; ++i) {
      const QvgVector3d q = stClosestOnSegment(triangle[i], triangle[(i + 1) % 3], point);
      if (q.SquareDistance(point) > distance) continue;
      distance = q.SquareDistance(point);
      best = q;
    }
  }
  if (closest) *closest = best;
  return best.SquareDistance(point);
}

namespace {

// A triangle with what the tree asks for again and again.
struct Triangle {
  QvgVector3d corners[3];
  QvgVector3d centre;
  QvgBoundingBox box;
};

std::vector<Triangle> stTriangles(const QvComparedTriangles& set) {
  // Numbers left over after the last full three are ignored: 8 of them make two triangles.
  std::vector<Triangle> triangles(set.triangles.GetSize() / 3);
  const unsigned int* corner = set.triangles.begin();
  for (Triangle& triangle : triangles) {
    for (QvgVector3d& point : triangle.corners) {
      point = set.points[*corner++];
      triangle.box.Set(point, /*extend=*/true);
      triangle.centre += point / 3;
    }
  }
  return triangles;
}

// A triangle with two corners almost in one place stays out of the tree, though its own centre is
// still measured. Three separate corners on one line pass, since the distance is then taken from
// the sides.
bool stHasLength(const Triangle& triangle) {
  const QvgVector3d* const p = triangle.corners;
  return p[0].SquareDistance(p[1]) >= QvgMath::ZeroTol() &&
         p[1].SquareDistance(p[2]) >= QvgMath::ZeroTol() &&
         p[2].SquareDistance(p[0]) >= QvgMath::ZeroTol();
}

}  // namespace

/// A node of a tree of boxes: it has triangles, or two nodes that share them.
class QvCompareTriangleGroupData {
 public:
  explicit QvCompareTriangleGroupData(std::vector<const Triangle*> triangles)
      : m_triangles(std::move(triangles)) {
    // The box must be complete before the split, which takes its centre as one of the cuts.
    for (const Triangle* triangle : m_triangles) m_box.Union(triangle->box);
    Split();
  }

  /// Lowers `squared`, the distance of the nearest point so far, where a triangle is nearer.
  void FindNearest(const QvgVector3d& point, double& squared) const {
    // `squared` is a square while the boxes answer plain distances, hence the root.
    if (m_box.MinimumDistanceTo(point) > std::sqrt(squared)) return;
    for (const Triangle* triangle : m_triangles) {
      if (triangle->box.MinimumDistanceTo(point) > std::sqrt(squared)) continue;
      squared = std::min(squared, QvUGeomTrianglePointSqrDistance(triangle->corners, point));
    }
    // A node has both sons or none, so that testing one is enough.
    if (!m_sons[0]) return;
    const double distances[2] = {m_sons[0]->m_box.MinimumDistanceTo(point),
                                 m_sons[1]->m_box.MinimumDistanceTo(point)};
    // The nearer son goes first because it is likely to lower `squared`. With boxes at 1 and 5, a
    // triangle found at distance 2 lets the other son return at once.
    const int nearer = distances[1] < distances[0] ? 1 : 0;
    m_sons[nearer]->FindNearest(point, squared);
    m_sons[1 - nearer]->FindNearest(point, squared);
  }

 private:
  void Split();

  QvgBoundingBox m_box;
  std::vector<const Triangle*> m_triangles;
  std::unique_ptr<QvCompareTriangleGroupData> m_sons[2];
};

// Cuts across one of the axes, where the halves come out most alike.
void QvCompareTriangleGroupData::Split() {
  const std::size_t count = m_triangles.size();
  if (count < 20) return;
  QvgVector3d mean;
  for (const Triangle* triangle : m_triangles) mean += triangle->centre;
  mean /= static_cast<double>(count);
  const QvgVector3d cuts[2] = {m_box.Center(), mean};

  // A triangle that straddles the cut counts as above it. So it goes to exactly one son, and the
  // sons' boxes may overlap.
  const auto isBelow = [](int axis, double cut) {
    return [axis, cut](const Triangle* triangle) { return triangle->box.Max()[axis] < cut; };
  };
  // The score is how far the lower part is from half. Of 100 triangles, 30 below the cut score 20
  // and 45 score 5, so the second cut wins; on a tie the earlier one stays.
  std::size_t best = count;
  int bestAxis = 0;
  double bestCut = 0.0;
  for (const QvgVector3d& cut : cuts) {
    for (int axis = 0; axis < 3; ++axis) {
      const std::size_t first =
          std::count_if(m_triangles.begin(), m_triangles.end(), isBelow(axis, cut[axis]));
      const std::size_t half = count / 2;
      const std::size_t off = first > half ? first - half : half - first;
      if (off >= best) continue;
      best = off;
      bestAxis = axis;
      bestCut = cut[axis];
    }
  }
  const auto middle =
      std::partition(m_triangles.begin(), m_triangles.end(), isBelow(bestAxis, bestCut));
  std::vector<const Triangle*> halves[2] = {{m_triangles.begin(), middle},
                                            {middle, m_triangles.end()}};
  // A lopsided cut would only make the tree deep.
  if (std::min(halves[0].size(), halves[1].size()) < 0.05 * count) return;
  // Up to here the node can still remain a leaf, as the partition only reordered its triangles.
  // Both halves have some by now, so the sons are smaller and the recursion ends.
  m_triangles.clear();
  for (int i = 0; i < 2; ++i) {
    m_sons[i] = std::make_unique<QvCompareTriangleGroupData>(std::move(halves[i]));
  }
}

// Whether all triangles of a set are near the other one.
static bool stAreNear(const QvComparedTriangles& set, const std::vector<Triangle>& triangles,
                      const QvCompareTriangleGroupData& other, double tolerance,
                      double& maxDistance) {
  bool areNear = true;
  std::unordered_set<unsigned int> failing;
  for (unsigned int i = 0; i < triangles.size(); ++i) {
    // If the tree is empty this value stays, and its root lies beyond any ordinary tolerance.
    double squared = DBL_MAX;
    other.FindNearest(triangles[i].centre, squared);
    const double distance = std::sqrt(squared);
    // Taken before the test, so that the largest distance also counts triangles that are near
    // enough.
    maxDistance = std::max(maxDistance, distance);
    if (distance <= (set.tolerances ? (*set.tolerances)[i] : tolerance)) continue;
    areNear = false;
    if (!set.ids || !set.failing) continue;
    const unsigned int id = (*set.ids)[i];
    // Triangles may share an id, and the set lets it through only the first time.
    if (failing.insert(id).second) set.failing->Add(id);
  }
  return areNear;
}

// The tree points into `triangles`, which must outlive it and must not grow meanwhile.
static QvCompareTriangleGroupData stTree(const std::vector<Triangle>& triangles) {
  std::vector<const Triangle*> kept;
  for (const Triangle& triangle : triangles) {
    if (stHasLength(triangle)) kept.push_back(&triangle);
  }
  return QvCompareTriangleGroupData(std::move(kept));
}

enum_QvStatus CompareTessellations(const QvComparedTriangles& a, const QvComparedTriangles& b,
                                   double tolerance, bool& same, double* maxDistance) {
  const std::vector<Triangle> trianglesA = stTriangles(a), trianglesB = stTriangles(b);
  double farthest = 0.0;
  // When the first pass fails, the second tree isn't even built, `b.failing` gets nothing, and
  // `farthest` covers the first set alone.
  same = stAreNear(a, trianglesA, stTree(trianglesB), tolerance, farthest) &&
         stAreNear(b, trianglesB, stTree(trianglesA), tolerance, farthest);
  if (maxDistance) *maxDistance = farthest;
  return kStatusOk;
}
