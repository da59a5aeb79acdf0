#include "tessellation/brep/SeamJoining.h"

#include <map>
#include <vector>

#include "brep/QvFace.h"
#include "foundation/QvBudget.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/LoopsInUV.h"
#include "tessellation/brep/StripeJoiner.h"
#include "tessellation/brep/TessClosedSurface.h"
#include "tessellation/brep/TessellateCurve.h"
#include "tessellation/data/QvSolidFaceTessData.h"

enum_QvStatus stCloseLoopStripesIn2d(const QvgSurface& surface, const QvGraphicParameters& settings,
                                     const QvArrayOfStripes& loop) {
  const auto isSamePlace = [](const QvPoint2dTess& a, const QvPoint2dTess& b) {
    return std::fabs(a.u - b.u) < QvgMath::ZeroTolSqrt() &&
           std::fabs(a.v - b.v) < QvgMath::ZeroTolSqrt();
  };
  const QvSArray<QvPtr<QvStripe>>& stripes = loop.Stripes();
  for (unsigned int i = 0; i < stripes.GetSize(); ++i) {
    // The later stripe takes over the point at which the earlier one ends; the last one ends with
    // the first one's.
    const bool isLast = i + 1 == stripes.GetSize();
    QvStripe &stripe = *stripes[i], &next = *stripes[isLast ? 0 : i + 1];
    const int end = static_cast<int>(stripe.GetNumberOfPoints()) - 1;
    QvStripe& kept = isLast ? next : stripe;
    QvStripe& moved = isLast ? stripe : next;
    const int keptAt = isLast ? 0 : end, movedAt = isLast ? end : 0;
    const QvPoint2dTess from = stripe.Points2d()[end], to = next.Points2d()[0];
    const bool isClosed = isSamePlace(from, to);
    if (!isClosed) {
      QV_RETURN_IF_FAILED(stCloseGap(surface, settings, from, to, /*before=*/!isLast, moved));
    }
    moved.ReplacePoint(movedAt, kept.GetRealIndexInPool(keptAt),
                       isClosed ? kept.Points2d()[keptAt] : moved.Points2d()[movedAt]);
  }
  return kStatusOk;
}

namespace {

struct LoopPoint {
  QvPoint2dTess uv;
  int index;  // in the pool
};

// Where a loop leaves the domain or comes back: a place on its border.  The border runs
// anticlockwise: the sides are 0 for the minimum of v, 1 for the maximum of u, 2 for the maximum of
// v and 3 for the minimum of u.
struct BorderPoint {
  unsigned int loop = 0;
  unsigned int point = 0;
  QvPoint2dTess uv;
  int index = -1;
  int side = 0;
  float way = 0.0f;  // grows along the side

  bool IsBefore(const BorderPoint& other) const {
    return side != other.side ? side < other.side : way < other.way;
  }
};

struct Jump {
  BorderPoint exit;
  BorderPoint entry;
};

class SeamJoiner {
 public:
  SeamJoiner(const QvFace& face, const bool closed[2], const QvGraphicParameters& settings,
             const QvTArray<bool>& crossed, QvSolidFaceTessDataLClosed& record)
      : m_surface(*face.Surface()),
        m_settings(settings),
        m_record(record),
        m_pool(*record.PoolOfPoints()),
        m_crossed(crossed),
        m_closed{closed[0], closed[1]} {
    const QvgDomain domain = TessDomainOf(face, closed);
    m_min = QvPoint2dTess(domain.Min());
    m_max = QvPoint2dTess(domain.Max());
  }

  enum_QvStatus Run() {
    OrientLoops();
    FindJumps();
    RemoveTouches();
    const bool isJoined = !m_jumps.empty();
    if (isJoined && !QvFailed(JoinAll())) {
      for (const QvArrayOfStripes& outline : m_outlines) {
        m_record.AddLoopClosedInUV(outline, /*isOuter=*/true);
      }
    } else if (isJoined) {
      QV_RETURN_IF_FAILED(AddDomain());
    }
    return AddOtherLoops(isJoined);
  }

 private:
  void OrientLoops();
  void FindJumps();
  void RemoveTouches();
  bool IsSeamJump(const QvPoint2dTess& a, const QvPoint2dTess& b) const;
  BorderPoint PlaceOnBorder(unsigned int loop, unsigned int point) const;

  void PairJumps();
  enum_QvStatus JoinAll();
  enum_QvStatus Join(unsigned int first, QvStripe& stripe, bool& isAbandoned);
  enum_QvStatus AddBoundaryPath(const BorderPoint& from, const BorderPoint& to, QvStripe& stripe);
  enum_QvStatus AddBoundarySegment(const QvPoint2dTess& from, const QvPoint2dTess& to,
                                   QvStripe& stripe, int& index);
  int IndexInPool(const QvgVector3d& point);
  int FindInPool(const QvgVector3d& point) const;
  // Across all axes: the points of a seam may share any of their coordinates.
  static double Key(const QvgVector3d& point) {
    return point.x + 0.618 * point.y + 0.347 * point.z;
  }
  // Of points on one place the first is enough: thousands would make each search long.
  void KnowPoint(int index) {
    const QvgVector3d point = m_pool.Point3d(index);
    const int known = FindInPool(point);
    if (known < 0 || known > index) m_known.emplace(Key(point), index);
  }

  enum_QvStatus AddOtherLoops(bool isJoined);
  enum_QvStatus AddDomain();

  const QvgSurface& m_surface;
  const QvGraphicParameters& m_settings;
  QvSolidFaceTessDataLClosed& m_record;
  QvPoolOfPoints& m_pool;
  const QvTArray<bool>& m_crossed;
  bool m_closed[2];
  QvPoint2dTess m_min, m_max;  // of the domain; points on a seam lie exactly there

  QvSArray<QvArrayOfStripes> m_loops;          // copies that have the face to their left
  std::vector<std::vector<LoopPoint>> m_points;  // of those that pass a seam
  std::vector<Jump> m_jumps;                   // once they are paired: where to go on after an exit
  std::vector<std::vector<int>> m_jumpAt;      // the jump that begins at a point of a loop, or -1
  std::vector<bool> m_isUsed;
  QvSArray<QvArrayOfStripes> m_outlines;
  std::multimap<double, int> m_known;  // points on the border by their keys
  unsigned int m_segments = 0;         // of the border, that outlines run along
};

void SeamJoiner::OrientLoops() {
  const QvSArray<QvArrayOfStripes>& loops = m_record.Loops();
  QvgDomain box;
  m_points.resize(loops.GetSize());
  for (unsigned int i = 0; i < loops.GetSize(); ++i) {
    QvArrayOfStripes copy = loops[i].DeepCopy();
    QvSArray<QvPtr<QvStripe>>& stripes = copy.StripesNoConst();
    if (!m_record.LoopsOrientations()[i]) {
      std::reverse(stripes.begin(), stripes.end());
      for (const QvPtr<QvStripe>& stripe : stripes) stripe->Reverse();
    }
    m_loops.Add(copy);
    for (const QvPtr<QvStripe>& stripe : stripes) {
      for (unsigned int k = 0; k < stripe->GetNumberOfPoints(); ++k) {
        const QvPoint2dTess uv = stripe->Points2d()[k];
        box.Set(uv, /*extend=*/true);
        if (m_crossed[i]) m_points[i].push_back({uv, stripe->GetRealIndexInPool(k)});
      }
    }
  }
  // An endless domain ends with the loops.
  const auto isEndless = [](float bound) { return std::fabs(bound) == QvgMath::Infinite(); };
  const QvPoint2dTess min(box.Min()), max(box.Max());
  if (isEndless(m_min.u)) m_min.u = min.u;
  if (isEndless(m_min.v)) m_min.v = min.v;
  if (isEndless(m_max.u)) m_max.u = max.u;
  if (isEndless(m_max.v)) m_max.v = max.v;
}

bool SeamJoiner::IsSeamJump(const QvPoint2dTess& a, const QvPoint2dTess& b) const {
  const auto isOver = [](float x, float y, float min, float max) {
    return (x == min && y == max) || (x == max && y == min);
  };
  return (m_closed[0] && isOver(a.u, b.u, m_min.u, m_max.u)) ||
         (m_closed[1] && isOver(a.v, b.v, m_min.v, m_max.v));
}

BorderPoint SeamJoiner::PlaceOnBorder(unsigned int loop, unsigned int point) const {
  const LoopPoint& p = m_points[loop][point];
  BorderPoint place = {loop, point, p.uv, p.index};
  if (p.uv.v == m_min.v) {
    place.way = p.uv.u;
  } else if (p.uv.u == m_max.u) {
    place.side = 1;
    place.way = p.uv.v;
  } else if (p.uv.v == m_max.v) {
    place.side = 2;
    place.way = -p.uv.u;
  } else {
    place.side = 3;
    place.way = -p.uv.v;
  }
  return place;
}

void SeamJoiner::FindJumps() {
  for (unsigned int loop = 0; loop < m_points.size(); ++loop) {
    const std::vector<LoopPoint>& points = m_points[loop];
    const unsigned int count = static_cast<unsigned int>(points.size());
    for (unsigned int i = 0; i < count; ++i) {
      const unsigned int next = (i + 1) % count;
      if (!IsSeamJump(points[i].uv, points[next].uv)) continue;
      m_jumps.push_back({PlaceOnBorder(loop, i), PlaceOnBorder(loop, next)});
    }
  }
}

// A loop that jumps over a seam and back at once only touches it: its points stay on one side.
void SeamJoiner::RemoveTouches() {
  std::vector<Jump> kept;
  for (const Jump& jump : m_jumps) {
    const bool isTouch = !kept.empty() && kept.back().entry.loop == jump.exit.loop &&
                         jump.exit.point - kept.back().entry.point <= 1 &&
                         !IsSeamJump(kept.back().exit.uv, jump.entry.uv);
    if (!isTouch) {
      kept.push_back(jump);
      continue;
    }
    const BorderPoint& over = kept.back().entry;
    for (unsigned int k = over.point; k <= jump.exit.point; ++k) {
      m_points[over.loop][k].uv = kept.back().exit.uv;
    }
    kept.pop_back();
  }
  m_jumps = std::move(kept);
}

// ---- Joining ------------------------------------------------------------------------------------

// After an exit the outline follows the border, anticlockwise, to the next place at which a loop
// comes back.
void SeamJoiner::PairJumps() {
  std::vector<BorderPoint> entries;
  for (const Jump& jump : m_jumps) entries.push_back(jump.entry);
  std::stable_sort(m_jumps.begin(), m_jumps.end(),
                   [](const Jump& a, const Jump& b) { return a.exit.IsBefore(b.exit); });
  std::stable_sort(entries.begin(), entries.end(),
                   [](const BorderPoint& a, const BorderPoint& b) { return a.IsBefore(b); });
  const BorderPoint& first = m_jumps[0].exit;
  std::size_t next = 0;
  while (next < entries.size() && (entries[next].IsBefore(first) ||
                                   (first.side == 0 && !first.IsBefore(entries[next])))) {
    ++next;
  }
  for (std::size_t i = 0; i < m_jumps.size(); ++i) {
    m_jumps[i].entry = entries[(next + i) % entries.size()];
  }
}

enum_QvStatus SeamJoiner::JoinAll() {
  PairJumps();
  m_jumpAt.resize(m_points.size());
  for (std::size_t i = 0; i < m_points.size(); ++i) m_jumpAt[i].assign(m_points[i].size(), -1);
  for (std::size_t i = 0; i < m_jumps.size(); ++i) {
    const BorderPoint& exit = m_jumps[i].exit;
    int& jump = m_jumpAt[exit.loop][exit.point];
    if (jump < 0) jump = static_cast<int>(i);
    KnowPoint(exit.index);
    KnowPoint(m_jumps[i].entry.index);
  }
  m_isUsed.assign(m_jumps.size(), false);
  for (unsigned int i = 0; i < m_jumps.size(); ++i) {
    if (m_isUsed[i]) continue;
    const QvPtr<QvStripe> stripe = new QvStripe;
    bool isAbandoned = false;
    QV_RETURN_IF_FAILED(Join(i, *stripe, isAbandoned));
    QvArrayOfStripes loop;
    loop.AddStripe(stripe);
    QvSense sense = QvSense::kUnknown;
    if (isAbandoned || QvFailed(GetSenseOfStripes(loop, sense))) continue;
    if (sense != QvSense::kSame) return kStatusSevere;
    m_outlines.Add(loop);
  }
  return m_outlines.GetSize() != 0 ? kStatusOk : kStatusSevere;
}

// Follows the loops and the border from one exit until it is reached again.
enum_QvStatus SeamJoiner::Join(unsigned int first, QvStripe& stripe, bool& isAbandoned) {
  for (unsigned int jump = first;;) {
    m_isUsed[jump] = true;
    const BorderPoint& entry = m_jumps[jump].entry;
    QV_RETURN_IF_FAILED(AddBoundaryPath(m_jumps[jump].exit, entry, stripe));
    const std::vector<LoopPoint>& points = m_points[entry.loop];
    unsigned int i = entry.point;
    int next = -1;
    for (std::size_t steps = 0; next < 0; ++steps) {
      if (steps == points.size()) return kStatusSevere;
      i = (i + 1) % points.size();
      next = m_jumpAt[entry.loop][i];
      if (next < 0) stripe.AddPoint(points[i].index, points[i].uv);
    }
    jump = next;
    if (jump == first) {
      stripe.AddPoint(stripe.GetRealIndexInPool(0), m_jumps[first].exit.uv);
      return kStatusOk;
    }
    if (m_isUsed[jump]) {
      isAbandoned = true;
      return kStatusOk;
    }
  }
}

enum_QvStatus SeamJoiner::AddBoundaryPath(const BorderPoint& from, const BorderPoint& to,
                                          QvStripe& stripe) {
  // The corner at the end of each side.
  const QvPoint2dTess corners[] = {
      {m_max.u, m_min.v}, {m_max.u, m_max.v}, {m_min.u, m_max.v}, {m_min.u, m_min.v}};
  int index = from.index;
  QvPoint2dTess at = from.uv;
  // All round when it lies behind on the same side.
  bool isThere = from.side == to.side && !to.IsBefore(from);
  for (int side = from.side; !isThere; isThere = side == to.side) {
    QV_RETURN_IF_FAILED(AddBoundarySegment(at, corners[side], stripe, index));
    at = corners[side];
    side = (side + 1) % 4;
  }
  return AddBoundarySegment(at, to.uv, stripe, index);
}

// `index` is that of the first point, or -1, and becomes that of the last.
enum_QvStatus SeamJoiner::AddBoundarySegment(const QvPoint2dTess& from, const QvPoint2dTess& to,
                                             QvStripe& stripe, int& index) {
  QvTStructArray<QvTessellatedPoint> points;
  QV_RETURN_IF_FAILED(
      CurveTesselateIsoUVArrays(m_surface, nullptr, from, to, m_settings, points));
  // Thousands of outlines of a damaged file may each go round the whole border.  Their points would
  // be more than the import may make, and the next faces would have none.
  constexpr unsigned int kUsual = 100;
  const unsigned int stepsForPoint = ++m_segments > kUsual ? 10 : 1;
  if (!theSearchEffort.Spend(stepsForPoint * std::uint64_t{points.GetSize()})) {
    return QvReported(kStatusSevere);
  }
  for (unsigned int i = 0; i < points.GetSize(); ++i) {
    if (i > 0 || index < 0) index = IndexInPool(points[i].Point3d());
    points[i].AddToStripe(stripe, index);
  }
  return kStatusOk;
}

// Points on the border that are one in space, as at a pole, stand in the pool once.
int SeamJoiner::FindInPool(const QvgVector3d& point) const {
  constexpr double kSame = 1e-6;
  constexpr unsigned int kFreeLooks = 100;
  const double key = Key(point);
  int found = -1;
  unsigned int looks = 0;
  for (auto it = m_known.lower_bound(key - 2.0 * kSame);
       it != m_known.end() && it->first <= key + 2.0 * kSame; ++it) {
    // A nonsense edge may pass the seam thousands of times at nearly one place.
    if (++looks > kFreeLooks && looks % 4 == 0 && !theSearchEffort.Spend(1)) break;
    const QvgVector3d way = m_pool.Point3d(it->second) - point;
    if ((found < 0 || it->second < found) &&
        std::max({std::fabs(way.x), std::fabs(way.y), std::fabs(way.z)}) <= kSame) {
      found = it->second;
    }
  }
  return found;
}

int SeamJoiner::IndexInPool(const QvgVector3d& point) {
  const int found = FindInPool(point);
  if (found >= 0) return found;
  const int index = m_pool.Add(point);
  KnowPoint(index);
  return index;
}

// ---- Loops that pass no seam --------------------------------------------------------------------

enum_QvStatus SeamJoiner::AddOtherLoops(bool isJoined) {
  QvSArray<QvArrayOfStripes> loops;
  bool onlyHoles = !isJoined;
  for (unsigned int i = 0; i < m_loops.GetSize(); ++i) {
    if (m_crossed[i]) {
      if (isJoined) continue;
      // Touches have moved some of its points.
      const LoopPoint* point = m_points[i].data();
      for (const QvPtr<QvStripe>& stripe : m_loops[i].Stripes()) {
        for (QvPoint2dTess& uv : stripe->Points2d()) uv = (point++)->uv;
      }
    }
    QV_RETURN_IF_FAILED(stCloseLoopStripesIn2d(m_surface, m_settings, m_loops[i]));
    QvSense sense = QvSense::kUnknown;
    if (!QvFailed(GetSenseOfStripes(m_loops[i], sense)) && sense == QvSense::kSame) {
      onlyHoles = false;
    }
    loops.Add(m_loops[i]);
  }
  if (onlyHoles) QV_RETURN_IF_FAILED(AddDomain());
  QvTArray<bool> isOuter;
  if (isJoined || onlyHoles) {
    for (unsigned int i = 0; i < loops.GetSize(); ++i) isOuter.Add(false);
  } else {
    QV_RETURN_IF_FAILED(FindOuterLoopsClosedInUV(loops, isOuter));
  }
  for (unsigned int i = 0; i < loops.GetSize(); ++i) {
    m_record.AddLoopClosedInUV(loops[i], isOuter[i]);
  }
  return kStatusOk;
}

enum_QvStatus SeamJoiner::AddDomain() {
  const QvPoint2dTess corners[] = {
      m_min, {m_max.u, m_min.v}, m_max, {m_min.u, m_max.v}, m_min};
  const QvPtr<QvStripe> stripe = new QvStripe;
  int index = -1;
  for (int side = 0; side < 4; ++side) {
    QV_RETURN_IF_FAILED(AddBoundarySegment(corners[side], corners[side + 1], *stripe, index));
  }
  QvArrayOfStripes loop;
  loop.AddStripe(stripe);
  m_record.AddLoopClosedInUV(loop, /*isOuter=*/true);
  return kStatusOk;
}

}  // namespace

enum_QvStatus CalculateFromLoops(const QvFace& face, const bool closed[2],
                                 const QvGraphicParameters& settings,
                                 const QvTArray<bool>& crossed,
                                 QvSolidFaceTessDataLClosed& record) {
  return SeamJoiner(face, closed, settings, crossed, record).Run();
}
