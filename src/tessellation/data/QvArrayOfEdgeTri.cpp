/*
 * Finds the border edges of one face in a sorted table and chains them into stripes.
 * StartFindStripes collects the edges of the face as sides and groups their ends by point into
 * corners, for which QvSortByPoint provides the order. FindNextStripe then walks from corner to
 * corner, marks sides as used and remembers where an open stripe ended, so its answers depend on
 * the calls before. The sides point into the table, which must therefore stay unchanged from
 * StartFindStripes until the last stripe is fetched.
 */
#include "tessellation/data/QvArrayOfEdgeTri.h"

#include <algorithm>

// A bucket sort over the points, then a plain sort within each bucket. Buckets follow the order of
// the points, so putting them in a row gives the whole order, and keys of the same point end up
// ordered by their lower half.
void QvSortByPoint(std::vector<std::uint64_t>& keys) {
  if (keys.empty()) return;
  const auto [least, most] = std::minmax_element(keys.begin(), keys.end());
  const std::uint64_t first = *least >> 32;
  const std::uint64_t range = (*most >> 32) - first;
  // Halves the range until there is at most one bucket more than there are keys. Three keys with
  // the points 10, 12 and 500 have the range 490, which takes a shift of 7: the first two share
  // bucket 0, and the last is in bucket 3.
  int shift = 0;  // neighbouring points share a bucket where there are more points than keys
  while (range >> shift > keys.size()) ++shift;
  const auto bucketOf = [&](std::uint64_t key) { return ((key >> 32) - first) >> shift; };

  std::vector<unsigned int> ends((range >> shift) + 1);
  for (const std::uint64_t key : keys) ++ends[bucketOf(key)];
  // From here on ends[i] is the place behind the last key of bucket i. The copy in `starts` is
  // counted down while keys are placed, until it is where the bucket begins.
  for (std::size_t i = 1; i < ends.size(); ++i) ends[i] += ends[i - 1];
  std::vector<std::uint64_t> sorted(keys.size());
  std::vector<unsigned int> starts = ends;
  for (const std::uint64_t key : keys) sorted[--starts[bucketOf(key)]] = key;
  for (std::size_t i = 0; i < ends.size(); ++i) {
    std::sort(sorted.begin() + starts[i], sorted.begin() + ends[i]);
  }
  keys.swap(sorted);
}

int QvArrayOfEdgeTri::FindEdgeTri(const EdgeTri& edge) const {
  // Relies on the order of the table. The comparison looks at the points only, so the faces in
  // `edge` do not matter.
  const EdgeTri* const found = std::lower_bound(m_edges.begin(), m_edges.end(), edge);
  return found == m_edges.end() || edge < *found ? -1 : static_cast<int>(found - m_edges.begin());
}

unsigned int QvArrayOfEdgeTri::StartFindStripes(int face) {
  const auto isOfFace = [face](const EdgeTri& edge) {
    return edge.first == face || edge.second == face;
  };
  const std::size_t count = std::count_if(m_edges.begin(), m_edges.end(), isOfFace);
  m_sides.clear();
  m_sides.reserve(count);
  std::vector<std::uint64_t> ends;  // the point above, the side and which end of it below
  ends.reserve(2 * count);
  for (const EdgeTri& edge : m_edges) {
    if (!isOfFace(edge)) continue;
    const std::uint64_t side = m_sides.size();
    // The lower half is 2 x side for the low end and one more for the high end, so one number
    // leads back to both. Sides get their numbers in the order of the table, which the sort keeps
    // at each point.
    ends.push_back(std::uint64_t(edge.low) << 32 | 2 * side);
    ends.push_back(std::uint64_t(edge.high) << 32 | (2 * side + 1));
    m_sides.push_back({&edge});
  }
  QvSortByPoint(ends);

  m_corners.clear();
  m_sidesByCorner.clear();
  m_sidesByCorner.reserve(ends.size());
  std::uint64_t point = 0;
  for (const std::uint64_t end : ends) {
    const unsigned int place = static_cast<unsigned int>(m_sidesByCorner.size());
    // A new point opens a new corner. The edges 4-7, 4-9 and 7-9 give three corners, with the
    // sides {0, 1}, {0, 2} and {1, 2}.
    if (m_corners.empty() || end >> 32 != point) m_corners.push_back({place, place});
    point = end >> 32;
    const unsigned int side = static_cast<unsigned int>(end) / 2;
    m_sides[side].corners[end % 2] = static_cast<unsigned int>(m_corners.size() - 1);
    m_sidesByCorner.push_back(side);
    ++m_corners.back().end;
  }
  m_firstUnused = 0;
  m_corner = -1;
  return static_cast<unsigned int>(m_sides.size());
}

// Moves corner.next past used sides for good, since a side stays used until the next
// StartFindStripes. This spares later visits to a crowded corner the same steps. Two sides match
// when their faces are the same pair, in whichever order they were registered.
QvArrayOfEdgeTri::Side* QvArrayOfEdgeTri::FindSide(Corner& corner, const Side* like) {
  const auto at = [this](unsigned int place) { return &m_sides[m_sidesByCorner[place]]; };
  while (corner.next < corner.end && at(corner.next)->used) ++corner.next;
  for (unsigned int place = corner.next; place < corner.end; ++place) {
    Side* const side = at(place);
    if (side->used) continue;
    if (!like) return side;
    const EdgeTri &a = *side->edge, &b = *like->edge;
    if (a.first == b.first && a.second == b.second) return side;
    if (a.first == b.second && a.second == b.first) return side;
  }
  return nullptr;
}

int QvArrayOfEdgeTri::FindNextStripe(QvTArray<unsigned int>& points, bool& closed) {
  closed = false;
  while (m_firstUnused < m_sides.size() && m_sides[m_firstUnused].used) ++m_firstUnused;
  if (m_firstUnused == m_sides.size()) return -1;

  Side* side = &m_sides[m_firstUnused];
  unsigned int corner = side->corners[0];
  // Goes on where the last open stripe ended, with any unused side there. If there is none, the
  // place is forgotten before answering 0, so that the next call starts from m_firstUnused
  // instead.
  if (m_corner >= 0) {
    corner = static_cast<unsigned int>(m_corner);
    side = FindSide(m_corners[corner], nullptr);
    m_corner = -1;
    if (!side) return 0;
  }
  const unsigned int start = corner;
  const Side* const first = side;
  const auto pointAt = [&side](unsigned int which) {
    return static_cast<unsigned int>(which == 0 ? side->edge->low : side->edge->high);
  };
  points.Add(pointAt(side->corners[0] == corner ? 0 : 1));
  int count = 1;
  do {
    const unsigned int other = side->corners[0] == corner ? 1 : 0;
    side->used = true;
    corner = side->corners[other];
    points.Add(pointAt(other));
    ++count;
    // Back at the start. With the same neighbour everywhere, the edges 4-7, 4-9 and 7-9 give the
    // points 4, 7, 9, 4 and the count 4. The second condition keeps a first edge whose two ends
    // are one point from passing as a closed stripe.
    if (corner == start && side != first) {
      closed = true;
      return count;
    }
    side = FindSide(m_corners[corner], first);
  } while (side);
  m_corner = static_cast<int>(corner);
  return count;
}
