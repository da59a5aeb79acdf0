/*
 * Cuts a polygon in space along lines: its points are projected onto a plane, meshed there by
 * Delaunay, and come back as triangles of indexes into the pool. Both entry points build the
 * plane, add the corners and then the segment ends, and call Run. One list of points holds both
 * kinds, told apart by position alone, so the order of adding counts. Run scales the list, merges
 * near points into vertices, forces the outline and then the segments in as edges, and writes out
 * what lies inside. The pool may grow on the way, even if the run then fails.
 */
#include "tessellation/brep/PlaneTriangulation.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/shape/QvgGeom.h"
#include "tessellation/brep/FaceMesh.h"
#include "tessellation/delaunay/DlDelaunay.h"
#include "tessellation/delaunay/DlSegments.h"
#include "tessellation/delaunay/DlVertexIndex.h"

static constexpr enum_QvStatus kNotTriangulated{1};

namespace {

class PlaneTriangulation {
 public:
  PlaneTriangulation(QvPoolOfPoints& pool, const QvgAxis2Placement& plane, double tolerance)
      : m_pool(pool), m_plane(plane), m_tolerance(tolerance) {}

  /// The polygon first, then the ends of the segments.
  void Add(const QvgVector3d& point, int index) {
    QvgVector2d uv;
    QvgGeomProj_PointOnPlane(m_plane, point, uv);
    m_points.push_back({point, uv, index, 0});
  }
  void Add(const QvTStructArray<QvgVector3d>& points) {
    for (const QvgVector3d& point : points) Add(point, FindInPool(point));
  }

  // Takes the indexes as they were added, before near corners were merged, so it works even after
  // a run that left no triangle. Needs three points.
  QvTriangle FirstTriangle() const {
    QvTriangle triangle;
    triangle.SetPointIndices(m_points[0].index, m_points[1].index, m_points[2].index);
    return triangle;
  }

  /// `out` stays empty when nothing is left of the polygon.
  enum_QvStatus Run(unsigned int corners, const unsigned int* chains,
                    QvTStructArray<QvTriangle>& out) {
    // Comes first, since AddVertices needs the scaled places and m_near.
    if (!Scale(corners)) return kNotTriangulated;
    try {
      AddVertices();
      if (QvFailed(stDelaunay(m_mesh))) return kNotTriangulated;
      if (m_mesh.FirstTriangle().IsOuter()) return kStatusOk;  // all points lie on a line
      for (unsigned int i = 0; i < corners; ++i) Insert(i, (i + 1) % corners);
      // Before the other segments come: one that runs along the outline would hide its sides.
      stCarveByParity(m_mesh, /*tolerance=*/-1.0);
      // Ends stand in pairs behind the corners: with 3 corners and 7 points, the segments are 3-4
      // and 5-6. A last end without a partner is left out.
      for (unsigned int i = corners; i + 1 < m_points.size(); i += 2) Insert(i, i + 1);
    } catch (const QvDelaunayException&) {
      // Output has not run yet, so `out` gets nothing from a mesh that failed half-way.
      return kNotTriangulated;
    }
    Output(corners, chains, out);
    return kStatusOk;
  }

 private:
  struct Point {
    QvgVector3d point;
    QvgVector2d uv;
    // Where the point's three coordinates begin in the pool, so the third point has 6.
    int index;
    // Number in the mesh, 0 until AddVertices sets it. Points that were merged share one.
    unsigned int vertex;
  };

  // Compared as it would stand there: a point that an earlier call has added is found again.
  int FindInPool(const QvgVector3d& point) {
    // Without the rounding, 1000.1 would miss its own copy, which single precision keeps about
    // 0.00002 away.
    const QvgVector3d stored(static_cast<float>(point.x), static_cast<float>(point.y),
                             static_cast<float>(point.z));
    for (unsigned int i = 0; i < m_pool.Coord().GetSize(); i += 3) {
      const QvgVector3d d = m_pool.Point3d(i) - stored;
      if (std::fabs(d.x) <= m_tolerance && std::fabs(d.y) <= m_tolerance &&
          d.dot(d) <= m_tolerance * m_tolerance) {
        return static_cast<int>(i);
      }
    }
    return m_pool.Add(point);
  }

  // The mesher's own tolerances suit a polygon about as large as 1.
  bool Scale(unsigned int corners) {
    // The polygon alone sets the scale, but the domain of the mesh must also hold segment ends far
    // outside it.
    QvgDomain box, all;
    double farthest = 0.0;
    for (unsigned int i = 0; i < corners; ++i) {
      const QvgVector3d& p = m_points[i].point;
      box.Set(m_points[i].uv, /*extend=*/true);
      farthest = std::max({farthest, std::fabs(p.x), std::fabs(p.y), std::fabs(p.z)});
    }
    const double size = box.Diagonal().length();
    // Written so that NaN fails, too.
    if (!(size > 0.0) || !std::isfinite(size)) return false;
    for (Point& point : m_points) {
      point.uv = point.uv * (1.0 / size);
      all.Set(point.uv, /*extend=*/true);
    }
    m_mesh.SetDomain(all, /*closedU=*/false, /*closedV=*/false);
    // The pool has single precision: a segment may end so little beyond the outline.
    const double rounding = farthest * 0x1p-22;
    // Rounding grows with the distance from the origin, not with the polygon: at 1000 it is taken
    // as 0.00024. The mesh gets this tolerance in units of space; m_near is divided by the size
    // because it is compared with scaled places. With a size of 200 it is 0.0000012.
    m_mesh.vertexTolerance = std::max(m_tolerance, rounding);
    m_near = std::max(m_tolerance, rounding) / size;
    return true;
  }

  void AddVertices() {
    DlVertexIndex index(m_mesh, m_points.size(), {m_near, m_near});
    // The first of several near points wins. As corners come first, a segment that ends beside a
    // corner gets the corner's vertex and index, which leaves no sliver between them.
    for (Point& point : m_points) {
      point.vertex = index.Find(point.uv);
      if (point.vertex != 0) continue;
      point.vertex = m_mesh.AddVertex(point.uv, point.point, point.index);
      index.Add(point.vertex);
    }
  }

  // Takes positions in m_points, not vertices. The exception ends whichever loop of Run is under
  // way.
  void Insert(unsigned int from, unsigned int to) {
    if (QvFailed(stInsertSegmentByNumbers(m_mesh, m_points[from].vertex, m_points[to].vertex,
                                          m_pool))) {
      throw QvDelaunayException();
    }
  }

  void Output(unsigned int corners, const unsigned int* chains, QvTStructArray<QvTriangle>& out) {
    std::unordered_map<int, unsigned int> places;  // in the polygon, by the index of the point
    for (unsigned int i = 0; i < corners; ++i) {
      // If two corners share a point, emplace keeps the earlier place.
      places.emplace(m_mesh.Vertex(m_points[i].vertex).pointIndex, i);
    }
    for (DlOrientedTriangle t = m_mesh.FirstTriangle(); !t.IsOuter(); t = m_mesh.NextTriangle(t)) {
      if (m_mesh.IsInfected(t)) continue;
      int indexes[3];
      unsigned int onPolygon[3], count = 0;
      for (const DlCorner corner : {m_mesh.Origin(t), m_mesh.Destination(t), m_mesh.Apex(t)}) {
        indexes[count] = m_mesh.Vertex(corner.Vertex()).pointIndex;
        const auto place = places.find(indexes[count]);
        // `corners` itself, one past the last place, marks a point that is no corner, such as a
        // segment's end inside.
        onPolygon[count++] = place == places.end() ? corners : place->second;
      }
      if (IsFlat(indexes) || (chains && IsOnOneChain(onPolygon, corners, chains))) continue;
      QvTriangle triangle;
      triangle.SetPointIndices(indexes[0], indexes[1], indexes[2]);
      out.Add(triangle);
    }
  }

  // Measured between the points of the pool, since a triangle with some area in the plane may lose
  // it in single precision. The limit on the cosine means an angle at the first corner within
  // about 0.0000014 radians of 0 or of a straight line.
  bool IsFlat(const int* indexes) const {
    QvgVector3d a = m_pool.Point3d(indexes[1]) - m_pool.Point3d(indexes[0]);
    QvgVector3d b = m_pool.Point3d(indexes[2]) - m_pool.Point3d(indexes[0]);
    return QvFailed(a.normalize()) || QvFailed(b.normalize()) || indexes[1] == indexes[2] ||
           1.0 - std::fabs(a.dot(b)) < 1e-12;
  }

  // The chains are places in growing order, and the third chain runs through the polygon's start.
  // With 9 corners and chains 0, 3, 6, a triangle on 1, 2, 3 is dropped, as is one on 6, 8, 0, but
  // 2, 3, 4 spans two chains and stays.
  static bool IsOnOneChain(const unsigned int* places, unsigned int corners,
                           const unsigned int* chains) {
    const auto all = [&](auto holds) { return std::all_of(places, places + 3, holds); };
    const auto isBetween = [&](unsigned int first, unsigned int last) {
      return [=](unsigned int place) { return place >= first && place <= last; };
    };
    // Needed because the mark for other points, `corners`, is beyond chains[2] and would pass for
    // a place on the third chain.
    return all([&](unsigned int place) { return place < corners; }) &&
           (all(isBetween(chains[0], chains[1])) || all(isBetween(chains[1], chains[2])) ||
            all([&](unsigned int place) { return place <= chains[0] || place >= chains[2]; }));
  }

  QvPoolOfPoints& m_pool;
  // Only referred to, so the caller's plane must outlive this object.
  const QvgAxis2Placement& m_plane;
  const double m_tolerance;
  double m_near = 0.0;
  std::vector<Point> m_points;
  DlMeshState m_mesh;
};

}  // namespace

enum_QvStatus SubdivideToSeg(const QvTriangle& triangle, QvPoolOfPoints& pool,
                             const QvTStructArray<QvgVector3d>& segments,
                             QvTStructArray<QvTriangle>& out) {
  if (segments.GetSize() == 0) return kStatusOk;
  out.ReSet();
  QvgVector3d corners[3];
  for (int i = 0; i < 3; ++i) corners[i] = pool.Point3d(triangle.PointIndex(i));
  const QvgVector3d x = corners[1] - corners[0];
  QvgAxis2Placement plane;
  // The third axis is the triangle's own normal, so counterclockwise in the plane is the way the
  // triangle turns.
  if (QvFailed(plane.Init(corners[0], x, x * (corners[2] - corners[0]), /*fromZ=*/true))) {
    return kNotTriangulated;
  }
  PlaneTriangulation triangulation(pool, plane, QvgMath::ZeroTol());
  for (int i = 0; i < 3; ++i) triangulation.Add(corners[i], triangle.PointIndex(i));
  triangulation.Add(segments);
  QV_RETURN_IF_FAILED(triangulation.Run(3, /*chains=*/nullptr, out));
  // A run can succeed with nothing left, as when all points lie on a line; here that counts as not
  // cut.
  return out.GetSize() > 0 ? kStatusOk : kNotTriangulated;
}

enum_QvStatus TriangulatePlaneOuterLoopWithInsertedSeg(
    QvPoolOfPoints& pool, const QvgVector3d& normal, const unsigned int* chains, double tolerance,
    const QvTStructArray<QvgVector3d>& polygon, const QvTStructArray<QvgVector3d>& segments,
    QvTStructArray<QvTriangle>& out) {
  if (segments.GetSize() == 0) return kStatusOk;
  out.ReSet();
  if (polygon.GetSize() < 3) return kNotTriangulated;
  QvgVector3d x = polygon[1] - polygon[0];
  if (QvFailed(x.normalize())) return kStatusSevere;
  QvgAxis2Placement plane;
  // Here the second axis is given instead: with normal (0, 0, 1) and x (1, 0, 0) it is (0, 1, 0),
  // so counterclockwise in the plane is counterclockwise about the normal.
  if (QvFailed(plane.Init(polygon[0], x, normal * x, /*fromZ=*/false))) return kNotTriangulated;

  PlaneTriangulation triangulation(pool, plane, tolerance);
  triangulation.Add(polygon);
  triangulation.Add(segments);
  QV_RETURN_IF_FAILED(triangulation.Run(polygon.GetSize(), chains, out));
  // Only a triangle can stand in for its own filling; a larger polygon with nothing left is
  // reported as not triangulated.
  if (out.GetSize() == 0 && polygon.GetSize() == 3) {
    out.Add(triangulation.FirstTriangle());  // too narrow to be cut
  }
  return out.GetSize() > 0 ? kStatusOk : kNotTriangulated;
}
