#include "plugin/MissingWires.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/QvgVector.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/QvArrayOfEdgeTri.h"
#include "tessellation/data/QvTessDataIteratorTriangleNormal.h"

namespace {

/// Files may have the points of a face anew for each triangle or strip, and twice where a round
/// face closes.  Such copies are joined along the edges at which the face is smooth, so that these
/// are none of its outline.  Writers calculate each copy by itself: places and normals may differ in
/// their last digits.
class CopiedPoints {
 public:
  explicit CopiedPoints(const Qv3DTessData& tessellation)
      : m_tessellation(tessellation), m_places(CountPoints()) {
    m_joined.SetSize(static_cast<int>(CountPoints()));
    std::iota(m_places.begin(), m_places.end(), 0);
    std::iota(m_joined.begin(), m_joined.end(), 0);
    FindFarthest();
  }

  /// `border` are the edges that only one triangle of the face has.  For the number of each point
  /// this answers the number of the point that stands for it, and null when the face has no copies.
  /// It holds until the next call.
  const QvTArray<int>* Join(const QvFaceTessData& face, const QvTStructArray<EdgeTri>& border) {
    for (const int point : m_points) m_joined.begin()[point] = point;
    ListPoints(border);
    SortPoints();
    // Equal points come first: where a part lies far from the origin, rounding is as large as what
    // stands beside each other there.
    std::size_t places = m_heights.size();
    for (const double tolerance : {0.0, kRounding * m_farthest}) {
      const std::size_t before = std::exchange(places, FindPlaces(tolerance));
      if (places == before) continue;
      if (!m_tessellation.MustRecalculateNormals()) FindNormals(face);
      JoinSmoothEdges(border);
    }
    if (places == m_heights.size()) return nullptr;
    for (const int point : m_points) m_joined.begin()[point] = Joined(point);
    return &m_joined;
  }

 private:
  std::size_t CountPoints() const { return m_tessellation.Coords().GetSize() / 3; }
  static QvgVector3d Vector(const float* p) { return {p[0], p[1], p[2]}; }
  QvgVector3d Point(int number) const {
    return Vector(m_tessellation.GetCoords() + std::size_t{3} * number);
  }

  // Points that no triangle uses may be anywhere.
  void FindFarthest() {
    const float* const coords = m_tessellation.GetCoords();
    for (const QvFaceTessData& face : m_tessellation.FaceTessData()) {
      QvTessDataIteratorTriangleNormal triangles(face, m_tessellation);
      for (int corners[6]; !QvFailed(triangles.GetNext(corners));) {
        for (int i = 0; i < 6; i += 2) {
          const float* const p = coords + corners[i];
          const float far = std::max({std::fabs(p[0]), std::fabs(p[1]), std::fabs(p[2])});
          if (far > m_farthest && std::isfinite(far)) m_farthest = far;
        }
      }
    }
  }

  void ListPoints(const QvTStructArray<EdgeTri>& border) {
    m_points.clear();
    for (const EdgeTri& edge : border) {
      for (const int index : {edge.low, edge.high}) {
        int& place = m_places[index / 3];
        if (place != kListed) m_points.push_back(index / 3);
        place = kListed;
      }
    }
    for (const int point : m_points) m_places[point] = point;
  }

  // By their heights over a plane that lies askew.  Hardly any others have the same height, so that
  // copies have few neighbours in this order; and no cell of a grid ends between two of them.
  void SortPoints() {
    const QvgVector3d up(0.4358, 0.6137, 0.6583);  // of length 1: no height is above 2 coordinates
    m_heights.clear();
    for (const int point : m_points) {
      const double height = Point(point).dot(up) / m_farthest;
      if (!std::isfinite(height)) continue;
      const auto above = static_cast<std::uint64_t>((height + 2) * kHeights);
      m_heights.push_back(above << 32 | static_cast<unsigned int>(point));
    }
    QvSortByPoint(m_heights);
  }

  // Gives the points in one place the same number there, and tells how many places there are.
  std::size_t FindPlaces(double tolerance) {
    constexpr auto kReach = static_cast<std::uint64_t>(kRounding * kHeights + 1) << 32;
    m_firsts.clear();
    for (const std::uint64_t height : m_heights) {
      const int point = static_cast<int>(height);
      const QvgVector3d p = Point(point);
      m_places[point] = point;
      const std::size_t count = m_firsts.size();
      const std::size_t last = count > kMostNeighbours ? count - kMostNeighbours : 0;
      for (std::size_t i = count; i > last && height - m_firsts[i - 1] <= kReach; --i) {
        const int first = static_cast<int>(m_firsts[i - 1]);
        if (p.Distance(Point(first)) > tolerance) continue;
        m_places[point] = first;
        break;
      }
      if (m_places[point] == point) m_firsts.push_back(height);
    }
    return m_firsts.size();
  }

  // A point may have another normal in each face.
  void FindNormals(const QvFaceTessData& face) {
    m_normals.resize(CountPoints());
    QvTessDataIteratorTriangleNormal triangles(face, m_tessellation);
    for (int corners[6]; !QvFailed(triangles.GetNext(corners));) {
      for (int i = 0; i < 6; i += 2) m_normals[corners[i] / 3] = corners[i + 1];
    }
  }

  bool HaveOneNormal(int a, int b) const {
    if (m_normals.empty()) return true;
    constexpr double kTolerance = 0.01;  // half a degree: some writers keep a byte of each number
    const float* const normals = m_tessellation.GetNormals();
    return Vector(normals + m_normals[a]).Distance(Vector(normals + m_normals[b])) <= kTolerance;
  }

  // The ends of an edge, by the order of their places.
  std::pair<int, int> Ends(const EdgeTri& edge) const {
    const int a = edge.low / 3, b = edge.high / 3;
    return m_places[a] < m_places[b] ? std::pair(a, b) : std::pair(b, a);
  }

  void JoinSmoothEdges(const QvTStructArray<EdgeTri>& border) {
    m_edges.clear();
    for (unsigned int i = 0; i < border.GetSize(); ++i) {
      const auto [a, b] = Ends(border.begin()[i]);
      if (Point(a) == Point(b)) Join(a, b);
      if (m_places[a] != m_places[b]) m_edges.push_back(std::uint64_t(m_places[a]) << 32 | i);
    }
    QvSortByPoint(m_edges);
    const auto edgeOf = [&](std::uint64_t key) -> const EdgeTri& {
      return border.begin()[static_cast<unsigned int>(key)];
    };
    const auto isBefore = [&](std::uint64_t key, std::uint64_t other) {
      return m_places[Ends(edgeOf(key)).second] < m_places[Ends(edgeOf(other)).second];
    };
    for (auto start = m_edges.begin(), end = start; start != m_edges.end(); start = end) {
      while (end != m_edges.end() && *end >> 32 == *start >> 32) ++end;
      std::sort(start, end, isBefore);
      for (auto key = start; key != end; ++key) {
        const auto last = key - start > kMostNeighbours ? key - kMostNeighbours : start;
        for (auto other = key; other != last && !isBefore(other[-1], *key); --other) {
          JoinIfSmooth(edgeOf(other[-1]), edgeOf(*key));
        }
      }
    }
  }

  void JoinIfSmooth(const EdgeTri& edge, const EdgeTri& inSamePlace) {
    const auto [a, b] = Ends(edge);
    const auto [c, d] = Ends(inSamePlace);
    // Long edges of a narrow face are no copies, however few digits its width has.
    const double near = Point(a).Distance(Point(b)) / 1000;
    if (Point(a).Distance(Point(c)) > near || Point(b).Distance(Point(d)) > near) return;
    // One end will do: at the tip of a cone each triangle has a normal of its own.
    if (!HaveOneNormal(a, c) && !HaveOneNormal(b, d)) return;
    Join(a, c);
    Join(b, d);
  }

  int Joined(int point) {
    int* const joined = m_joined.begin();
    while (joined[point] != point) point = joined[point] = joined[joined[point]];
    return point;
  }
  void Join(int a, int b) { m_joined.begin()[Joined(a)] = Joined(b); }

  static constexpr int kListed = -1;
  static constexpr int kMostNeighbours = 50;  // only points that are made up have more
  // Both of the farthest coordinate.  Products of matrices in floats are off by a few of their last
  // digits, and copies by twice that.
  static constexpr double kRounding = 1.0 / (1 << 19), kHeights = 1 << 30;

  const Qv3DTessData& m_tessellation;
  float m_farthest = 0;        // coordinate of all triangles
  std::vector<int> m_points;   // of the border
  std::vector<int> m_places;   // for each point the first one in its place
  std::vector<int> m_normals;  // for each point that of the face, by its index
  QvTArray<int> m_joined;      // for each point another one that it is joined with, or itself
  // With a point or an edge below.
  std::vector<std::uint64_t> m_heights, m_firsts, m_edges;
};

}  // namespace

void AddMissingWires(Qv3DTessData& tessellation) {
  const int faces = static_cast<int>(tessellation.FaceTessData().GetSize());
  if (faces < 2) return;
  std::optional<CopiedPoints> copies;
  for (int i = 0; i < faces; ++i) {
    QvFaceTessData& face = tessellation.FaceTessData()[i];
    if (face.GetSizeWire().GetSize() > 0) continue;
    if (!copies) copies.emplace(tessellation);
    QvArrayOfEdgeTri edges;
    face.PreComputeStripes(tessellation, i, edges);
    if (const QvTArray<int>* joined = copies->Join(face, edges.Edges())) {
      edges = QvArrayOfEdgeTri();
      face.PreComputeStripes(tessellation, i, edges, joined);
    }
    face.ComputeStripes(tessellation, i, edges);
  }
}
