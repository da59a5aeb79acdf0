/*
 * Answers questions about loops already cut into stripes, in the parameter plane: which way one
 * runs, whether a place lies in it, where a place just beside it is, and which loop is the outer
 * one. Area, rays and boxes take their points through stForEachRun, so the closing runs of a
 * stripe count like its own points. Places are tested by counting the segments above and below
 * them, and the searches for outer loops ask this of the loops' first points. Only FindOuterLoop
 * writes to the record, where it leaves the index.
 */
#include "tessellation/brep/LoopsInUV.h"

#include <algorithm>
#include <cmath>

#include "geometry/core/QvgDomain.h"
#include "geometry/shape/QvgListOfIntersect.h"
#include "tessellation/data/QvSolidFaceTessData.h"

static double stCross(const QvgVector2d& a, const QvgVector2d& b) { return a.x * b.y - a.y * b.x; }

// The three runs of points of a stripe, in the order of the loop.
template <class Visit>
static void stForEachRun(const QvStripe& stripe, Visit visit) {
  visit(stripe.GetPointsForClosure2d(/*before=*/true));
  visit(stripe.Points2d());
  visit(stripe.GetPointsForClosure2d(/*before=*/false));
}

enum_QvStatus GetSenseOfStripes(const QvArrayOfStripes& loop, QvSense& sense, double* twiceArea,
                                QvgListOfIntersect* edges) {
  // Each run ends where the next one begins.
  QvTStructArray<QvPoint2dTess> polygon;
  for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
    stForEachRun(*stripe, [&](const QvTStructArray<QvPoint2dTess>& run) {
      for (unsigned int i = 0; i + 1 < run.GetSize(); ++i) polygon.Add(run[i]);
    });
  }
  // Twice the area, positive for an anticlockwise loop.
  double area = 0.0;
  for (unsigned int i = 0; i < polygon.GetSize(); ++i) {
    const QvgVector2d origin = polygon[0], from = polygon[i];
    // The last point of the last run was left out too, so the polygon is closed here by going back
    // to its first point.
    const QvgVector2d to = polygon[i + 1 < polygon.GetSize() ? i + 1 : 0];
    const QvgVector2d middle = (from + to) * 0.5 - origin;
    // Both halves add up to twice the area of the triangle from the first point to this segment.
    // The unit square from (0, 0) gives 0 + 1 + 1 + 0 = 2. Measuring from a point of the loop
    // keeps rounding small where the loop lies far from zero.
    area += stCross(from - origin, middle) + stCross(middle, to - origin);
    if (edges) edges->AddSegment(from, to);
  }
  if (twiceArea) *twiceArea = area;
  // Without an area, as for a loop without points, `sense` stays as it was, though `twiceArea` is
  // already set.
  if (area == 0.0) return kStatusSevere;
  sense = area > 0.0 ? QvSense::kSame : QvSense::kOpposite;
  return kStatusOk;
}

namespace {

// Counts how often the rays up and down from a place meet an outline.
class Rays {
 public:
  explicit Rays(const QvgVector2d& from) : m_from(from) {}

  void Meet(const QvgVector2d& a, const QvgVector2d& b) {
    // The lower end belongs to the range and the upper one doesn't, so a corner where the outline
    // goes on in the same direction is met once, and upright segments are never met. Of the unit
    // square, the side at x = 0 thus counts as inside and the one at x = 1 as outside.
    if (m_from.x < std::min(a.x, b.x) || m_from.x >= std::max(a.x, b.x)) return;
    const double cross = stCross(b - a, m_from - a);
    if (cross == 0.0) return;  // on the segment's line
    // Heights decide where they can, otherwise the side does: left of a segment that runs towards
    // larger x is above it. For (0, 0) to (2, 2) the place (1, 1.5) has cross = 1, so the segment
    // is below.
    const bool isBelow = std::min(a.y, b.y) > m_from.y   ? false
                         : m_from.y > std::max(a.y, b.y) ? true
                                                         : (cross > 0.0) == (b.x > a.x);
    ++(isBelow ? m_below : m_above);
  }

  // The counts can differ for a place on the outline, since its own segment counts for neither. At
  // (0.5, 0) on the unit square one segment is above and none below: this tells true,
  // AreBothInside false.
  bool AreInside() const { return m_above % 2 != 0 || m_below % 2 != 0; }
  bool AreBothInside() const { return m_above % 2 != 0 && m_below % 2 != 0; }

 private:
  QvgVector2d m_from;
  unsigned int m_above = 0;
  unsigned int m_below = 0;
};

}  // namespace

static Rays stRaysThrough(const QvArrayOfStripes& loop, const QvgVector2d& uv) {
  Rays rays(uv);
  const QvSArray<QvPtr<QvStripe>>& stripes = loop.Stripes();
  if (stripes.GetSize() == 0 || stripes[stripes.GetSize() - 1]->GetNumberOfPoints() == 0) {
    return rays;
  }
  for (const QvPtr<QvStripe>& stripe : stripes) {
    stForEachRun(*stripe, [&](const QvTStructArray<QvPoint2dTess>& run) {
      // No segment leads from the last point back to the first, unlike for the area: the runs have
      // to close the loop themselves.
      for (unsigned int i = 1; i < run.GetSize(); ++i) rays.Meet(run[i - 1], run[i]);
    });
  }
  return rays;
}

static bool stIsInLoop(const QvArrayOfStripes& loop, const QvgVector2d& uv) {
  return stRaysThrough(loop, uv).AreInside();
}

bool stIsPoint2dInLoop(const QvArrayOfStripes& loop, const QvgVector2d& uv) {
  return stRaysThrough(loop, uv).AreBothInside();
}

// Brings a step to about a millionth, unless it vanishes beside the place that it starts from.
static double stSmallStep(double step, double from) {
  if (step == 0.0 || (std::fabs(from) <= 0.0001 && std::fabs(step) <= std::fabs(from))) return step;
  // Five rounds at most, and the sign stays: 0.5 ends at 5e-6, but 100 only at 0.001.
  for (int i = 0; i < 5 && std::fabs(step) > 1.1e-5; ++i) step /= 10.0;
  for (int i = 0; i < 5 && std::fabs(step) < 9e-7; ++i) step *= 10.0;
  return step;
}

QvgVector2d stGetMaterialPoint2dWithLoop(const QvArrayOfStripes& loop, bool left) {
  double longest = 0.0;
  QvgVector2d middle, normal;
  for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
    const QvTStructArray<QvPoint2dTess>& points = stripe->Points2d();
    for (unsigned int i = 1; i < points.GetSize(); ++i) {
      const QvgVector2d a = points[i - 1], b = points[i];
      const double length = std::fabs(a.y - b.y) + std::fabs(b.x - a.x);
      if (!(length > longest)) continue;
      longest = length;
      middle = (a + b) * 0.5;
      // This is the way from a to b, turned left by a quarter.
      normal.set(a.y - b.y, b.x - a.x);
    }
  }
  // Each direction is scaled alone, so the step need not stay at right angles to the segment, but
  // the kept signs lead it to the same side. Beside (0, 0) to (1, 0) the left place is about (0.5,
  // 0.00001).
  const QvgVector2d step(stSmallStep(normal.x, middle.x), stSmallStep(normal.y, middle.y));
  return left ? middle + step : middle - step;
}

bool IsPoint2dInLoop(const QvSolidFaceTessData& record, int loop, const QvgVector2d& uv) {
  const QvSArray<QvArrayOfStripes>& loops = record.LoopsClosedInUV();
  // The cast makes an index of -1 larger than any size, so it gives false.
  return static_cast<unsigned int>(loop) < loops.GetSize() && stIsInLoop(loops[loop], uv);
}

bool stIsPointInExactlyOneLoop(const QvSolidFaceTessData& record, const QvgVector2d& uv) {
  const QvSArray<QvArrayOfStripes>& loops = record.LoopsClosedInUV();
  // A place in a hole lies in the outline as well, which makes two, and is refused. Without loops
  // every place passes.
  return loops.GetSize() == 0 ||
         std::count_if(loops.begin(), loops.end(), [&](const QvArrayOfStripes& loop) {
           return stIsInLoop(loop, uv);
         }) == 1;
}

static QvgDomain stBoxInUV(const QvArrayOfStripes& loop) {
  QvgDomain box;
  for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
    stForEachRun(*stripe, [&](const QvTStructArray<QvPoint2dTess>& run) {
      for (const QvPoint2dTess& uv : run) box.Set(uv, /*extend=*/true);
    });
  }
  return box;
}

static double stDiagonalInUV(const QvArrayOfStripes& loop) {
  const QvgDomain box = stBoxInUV(loop);
  // Less than any real diagonal, so that FindOuterLoop passes over such a loop.
  return box.IsValid() ? box.Diagonal().length() : -1.0;
}

enum_QvStatus FindOuterLoopsClosedInUV(const QvSArray<QvArrayOfStripes>& loops,
                                       QvTArray<bool>& isOuter) {
  // With many holes the boxes spare most of the comparisons.
  QvTStructArray<QvgDomain> boxes;
  for (const QvArrayOfStripes& loop : loops) boxes.Add(stBoxInUV(loop));
  isOuter.ReSet();
  // One point stands for the whole loop, which is enough while loops don't cross. Two loops side
  // by side are both outer; one without points never is.
  for (unsigned int i = 0; i < loops.GetSize(); ++i) {
    bool isInside = loops[i].GetNumberOfPoints() == 0;
    for (unsigned int k = 0; k < loops.GetSize() && !isInside; ++k) {
      const QvgVector2d first = loops[i].Stripes()[0]->Points2d()[0];
      isInside = k != i && boxes[k].IsPointIn(first, /*strict=*/false) &&
                 stIsInLoop(loops[k], first);
    }
    isOuter.Add(!isInside);
  }
  return isOuter.FindElement(true) >= 0 ? kStatusOk : QvReported(kStatusSevere);
}

enum_QvStatus FindOuterLoop(QvSolidFaceTessData& record) {
  const QvSArray<QvArrayOfStripes>& loops = record.Loops();
  const int count = static_cast<int>(loops.GetSize());
  // Set before the search, so that a failure leaves -1.
  record.SetIndexOuterLoop(count == 1 ? 0 : -1);
  if (count < 2) return count == 1 ? kStatusOk : QvReported(kStatusSevere);

  const auto holds = [&](int outer, int inner) {
    if (outer == inner || loops[inner].Size() == 0) return true;
    const QvTStructArray<QvPoint2dTess>& points = loops[inner].Stripes()[0]->Points2d();
    return points.GetSize() == 0 || IsPoint2dInLoop(record, outer, points[0]);
  };
  // The first loop that holds the first points of all the others wins; loops without points are
  // held by any.
  for (int outer = 0; outer < count; ++outer) {
    int inner = 0;
    while (inner < count && holds(outer, inner)) ++inner;
    if (inner == count) {
      record.SetIndexOuterLoop(outer);
      return kStatusOk;
    }
  }

  // No loop holds all others, as when they lie side by side. Then the longest diagonal of a box
  // decides, and the first of equal ones stays.
  double longest = -1.0;
  const QvSArray<QvArrayOfStripes>& closed = record.LoopsClosedInUV();
  for (unsigned int i = 0; i < closed.GetSize(); ++i) {
    const double diagonal = stDiagonalInUV(closed[i]);
    if (diagonal <= longest) continue;
    longest = diagonal;
    record.SetIndexOuterLoop(static_cast<int>(i));
  }
  return record.IndexOuterLoop() >= 0 ? kStatusOk : QvReported(kStatusSevere);
}
