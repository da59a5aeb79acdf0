/*
 * Treats a list of points as a curve whose analytic parameter s counts them: the whole part picks
 * a segment and the rest is the share of the way along it. Evaluation goes through SegmentAt, and
 * whatever needs the corners inside an interval goes through Inner; both keep wild parameters from
 * becoming bad indices. Long lists are paid for from a shared budget, so copying and boxing can be
 * refused with kStatusSevere. Any change to the number of points has to renew the parameter
 * interval as well.
 */
#include "geometry/analytic/QvgPolyLine.h"

#include <cfloat>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgBSplineCurve.h"

// For a look at so many points: thousands of curves and surfaces may be made of one polyline.
static bool stPayForLooks(unsigned int count) {
  constexpr unsigned int kLooksForEvaluation = 50;
  // The division rounds down: 120 points cost 2 evaluations, and fewer than 50 cost 0.
  return theEvaluations.Spend(count / kLooksForEvaluation);
}

static QvgParam1d stCountingPoints(unsigned int count) {
  // Four points give [0, 3]. The cast comes before the subtraction, so an empty list gives -1
  // instead of wrapping round.
  return QvgParam1d({0.0, static_cast<double>(count) - 1.0}, 1.0, 0.0);
}

QvgPolyLine::QvgPolyLine(unsigned int dim, const QvTStructArray<QvgVector3d>& points)
    : QvgShapeKind(dim), m_points(points) {
  SetParam(stCountingPoints(points.GetSize()));
}

enum_QvStatus QvgPolyLine::Create(const QvTStructArray<QvgVector3d>& points, unsigned int dim,
                                  QvgPolyLine*& out) {
  if (points.GetSize() < 2) return QvReported(kStatusInvalidInput);
  return QvgGuarded([&] { out = new QvgPolyLine(dim, points); });
}

enum_QvStatus QvgPolyLine::Copy(QvgCurve*& out) const {
  return stPayForLooks(m_points.GetSize()) ? QvgShapeKind::Copy(out) : kStatusSevere;
}

bool QvgPolyLine::IsDistinct(double lengthSqr) const {
  // Looks at nothing but a polyline of two points; longer ones count as distinct unseen. The
  // negation lets a distance that is not a number pass as distinct.
  return m_points.GetSize() != 2 || !(m_points[0].SquareDistance(m_points[1]) < lengthSqr);
}

enum_QvStatus QvgPolyLine::GetData(unsigned int& dim, QvTStructArray<QvgVector3d>& points) const {
  dim = GetDim();
  points = m_points;
  return kStatusOk;
}

enum_QvStatus QvgPolyLine::AnalyticScaleCanonique(double scale) {
  // The parameters count points, not lengths, so they need no change here.
  for (QvgVector3d& point : m_points) point *= scale;
  return kStatusOk;
}

// --- Points -------------------------------------------------------------------------------------

// The parameter may come from a file, and need not fit into an integer, or be a number at all.
int QvgPolyLine::SegmentAt(double s) const {
  const int last = Last() - 1;
  // With four points the segments are 0 to 2: s = 1.5 gives 1, s = 3 and s = 7.2 give 2, and a
  // negative s or no number gives 0. The cast is reached just for 0 < s < last, where it cannot
  // overflow.
  return !(s > 0.0) ? 0 : s < last ? static_cast<int>(s) : last;
}

enum_QvStatus QvgPolyLine::AnalyticEvaluatePoint(double s, double, bool onExtension,
                                                 QvgVector3d& point) const {
  if (!IsValid()) return QvReported(kStatusSevere);
  if (!onExtension) s = QvgInterval(0, Last()).ClosestPoint(s);
  const int i = SegmentAt(s);
  // Beyond the ends the share leaves 0 to 1, and the same formula prolongs the end segment: s =
  // -0.5 gives 1.5 times the first point minus 0.5 times the second.
  const double share = s - i;
  point = (1 - share) * m_points[i] + share * m_points[i + 1];
  return kStatusOk;
}

enum_QvStatus QvgPolyLine::AnalyticEvaluate(double s, unsigned int order, bool, double tol,
                                            bool onExtension, QvgVector3d* out) const {
  if (!IsValid()) return QvReported(kStatusSevere);
  std::fill(out, out + order + 1, QvgVector3d());
  if (order > 0) {
    // On a corner this is the segment that begins there, whichever side is asked for; at the last
    // point it is the final segment. Higher derivatives stay 0.
    const int i = SegmentAt(s);
    out[1] = m_points[i + 1] - m_points[i];
  }
  return AnalyticEvaluatePoint(s, tol, onExtension, out[0]);
}

namespace {

// The polyline's own points between two s, without these: the interval comes from a file, and may
// be longer than any list.
struct Inner {
  // Both bounds are compared with the list before any cast. For five points, so last = 4, the
  // interval [0.5, 3] gives first = 1 and end = 3, thus the points 1 and 2; [-1, 6] gives all
  // five. Points exactly on a bound are left out, since callers add the ends themselves.
  Inner(const QvgInterval& interval, int last)
      : first(interval.Min() < 0 ? 0 : interval.Min() < last ? int(interval.Min()) + 1 : last + 1),
        end(interval.Max() > last ? last + 1 : interval.Max() > 0 ? int(std::ceil(interval.Max()))
                                                                  : 0) {}
  int first, end;
};

}  // namespace

enum_QvStatus QvgPolyLine::ComputePoints(const QvgInterval* interval,
                                         QvTStructArray<QvgVector3d>& points) const {
  points.ReSet();
  QvTStructArray<QvgInterval> pieces;
  // A missing or invalid interval means the whole curve as it is trimmed now.
  const bool isGiven = interval && interval->IsValid();
  QV_RETURN_IF_FAILED(ConvParamIntervalToAnalyticParamInterval(
      isGiven ? *interval : GetInterval(), pieces, /*keepWhole=*/false));
  if (pieces.GetSize() != 1 || !std::isfinite(pieces[0].Length()) || !pieces[0].IsValid()) {
    return QvReported(kStatusSevere);
  }

  QvgVector3d start, end;
  QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(pieces[0].Min(), QvgMath::ZeroTol(), true, start));
  QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(pieces[0].Max(), QvgMath::ZeroTol(), true, end));
  const Inner inner(pieces[0], Last());
  // The difference can be negative: [0, 0] gives first = 1 and end = 0.
  points.Allocate(static_cast<unsigned int>(std::max(0, inner.end - inner.first)) + 2);
  points.Add(start);
  for (int i = inner.first; i < inner.end; ++i) points.Add(m_points[i]);
  points.Add(end);
  // Comes last, so that callers get points of the model, and Length measures there even under
  // uneven factors.
  if (HaveTransform()) {
    for (QvgVector3d& point : points) GetTransform().TransformAnalyticPoint(point, point);
  }
  return kStatusOk;
}

enum_QvStatus QvgPolyLine::Length(const QvgInterval& interval, double, double& length) const {
  length = 0.0;
  QvTStructArray<QvgVector3d> points;
  QV_RETURN_IF_FAILED(ComputePoints(&interval, points));
  // The pieces are straight, so the sum needs no tolerance.
  for (unsigned int i = 1; i < points.GetSize(); ++i) length += points[i].Distance(points[i - 1]);
  return kStatusOk;
}

enum_QvStatus QvgPolyLine::AnalyticBoundingBox(const QvgInterval& interval,
                                               QvgOrientedBox& box) const {
  box.Destroy();
  // A straight piece is widest at its ends, so the two interval ends and the corners between them
  // are enough.
  for (const double s : {interval.Min(), interval.Max()}) {
    QvgVector3d point;
    QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(s, QvgMath::ZeroTol(), /*onExtension=*/true, point));
    box.Set(point);
  }
  const Inner inner(interval, Last());
  if (!stPayForLooks(std::max(0, inner.end - inner.first))) return kStatusSevere;
  for (int i = inner.first; i < inner.end; ++i) box.Set(m_points[i]);
  return kStatusOk;
}

enum_QvStatus QvgPolyLine::AnalyticGetBreaks(const QvgInterval& interval, bool,
                                             QvTArray<double>& breaks) const {
  const Inner inner(interval, Last());
  // The first and last points are no breaks: five points and [-1, 6] give 1, 2 and 3.
  for (int i = std::max(1, inner.first); i < std::min(inner.end, Last()); ++i) breaks.Add(i);
  return kStatusOk;
}

// --- Changes and conversion ---------------------------------------------------------------------

enum_QvStatus QvgPolyLine::Simplify(double tolerance) {
  const unsigned int count = m_points.GetSize();
  if (count < 3) return kStatusOk;
  unsigned int last = 0;  // of the points that stay, which move up as others go
  for (unsigned int i = 1; i + 1 < count; ++i) {
    const QvgVector3d toPoint = m_points[last] - m_points[i],
                      toNext = m_points[last] - m_points[i + 1];
    // Compares the area spanned from the last kept point, not a distance, with the tolerance. From
    // (0, 0, 0) over (1, 0.001, 0) to (2, 0, 0) it is 0.002, so a tolerance of 0.01 drops the
    // middle point.
    if ((toPoint * toNext).lengthSqr() < tolerance * tolerance) continue;
    // The target index never passes i, so the points still to be read are intact.
    m_points[++last] = m_points[i];
  }
  m_points[++last] = m_points[count - 1];
  if (last + 1 == count) return kStatusOk;
  m_points.SetSize(last + 1);
  // The remaining points are numbered anew, so an earlier parameter may now name another place,
  // and an earlier trim is gone.
  return SetParam(stCountingPoints(last + 1));
}

enum_QvStatus QvgPolyLine::MakeAnalyticNurb(const QvgInterval& interval, const QvgApproxParameters&,
                                            double& error, QvgBSplineCurve*& out) const {
  if (!IsValid()) return QvReported(kStatusSevere);
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  for (int i = 0; i <= Last(); ++i) {
    knots.Add(i);
    // Degree 1 with doubled end knots passes through each point at its own s. Three points give
    // the multiplicities 2, 1, 2, in sum 5 = 3 + 1 + 1.
    mults.Add(i == 0 || i == Last() ? 2 : 1);
  }
  QvPtr<QvgBSplineCurve> curve;
  QV_RETURN_IF_FAILED(QvgBSplineCurve::Create(m_points, nullptr, knots, mults, 1, GetDim(), nullptr,
                                              QvOut(curve)));
  // Built whole and trimmed afterwards, so the knots keep the polyline's own numbering.
  QV_RETURN_IF_FAILED(curve->Trim(interval));
  error = 0.0;
  out = curve.Release();
  return kStatusOk;
}

// --- Projection ---------------------------------------------------------------------------------

namespace {

// What a point may be projected to, and how near the nearest of these is.
struct Feet {
  QvTArray<double> s, distances;
  // Starts at the largest value, so that any corner beats an empty list.
  double nearest = DBL_MAX;

  void Add(double at, double distance) {
    s.Add(at);
    distances.Add(distance);
    nearest = std::min(nearest, distance);
  }
};

}  // namespace

// Measured in the model, where uneven factors of the transform have moved the feet.
enum_QvStatus QvgPolyLine::AnalyticPointSolve(bool closestOnly, const QvgVector3d& point,
                                              double tol, bool onExtension,
                                              QvTArray<double>& solutions,
                                              const double* distance, const double*) const {
  solutions.ReSet();
  if (!IsValid()) return QvReported(kStatusSevere);
  // Rotation and shift keep distances, so the scale alone is enough to measure as in the model.
  const QvgVector3d scale = GetTransform().GetScale(), q = point.Scale(scale);
  const auto at = [&](int i) { return m_points[i].Scale(scale); };
  const int last = Last();

  // The nearest point of a trimmed polyline lies on what is left of it.
  QvgInterval part(0, last);
  if (closestOnly && !onExtension) {
    const QvgInterval t = GetInterval();
    // The mapping may run backwards, so the converted ends are sorted before they are cut to the
    // polyline.
    const double a = ConvParamToAnalyticParam(t.Min()), b = ConvParamToAnalyticParam(t.Max());
    part = {std::max(0.0, std::min(a, b)), std::min<double>(last, std::max(a, b))};
  }

  Feet feet;
  const auto addFoot = [&](int i, auto isWanted) {
    const QvgVector3d way = at(i + 1) - at(i);
    // Two equal points give 0 / 0, and as each comparison with that is false, the segment adds no
    // foot.
    const double share = (q - at(i)).dot(way) / way.lengthSqr();  // no number without a length
    if (isWanted(share)) feet.Add(i + share, q.Distance(at(i) + share * way));
  };
  for (int i = SegmentAt(part.Min()); i <= SegmentAt(part.Max()); ++i) {
    // A point that two segments share counts with the first one.
    addFoot(i, [&](double share) {
      return share <= 1 && (i == 0 ? share >= 0 : share > 0) && part.IsPointIn(i + share, false);
    });
  }
  if (onExtension) {
    // The end segments go on beyond the ends.
    addFoot(0, [](double share) { return share < 0 || (share > 0 && share <= 1); });
    addFoot(last - 1, [](double share) { return share > 1 || (share >= 0 && share < 1); });
  }

  // No way stands upright on a corner, yet it may be the nearest point.
  if (closestOnly) {
    double corner = part.Min(), nearest = DBL_MAX;
    const auto take = [&](double s, const QvgVector3d& p) {
      const double here = q.Distance(p);
      // Strictly nearer, so at equal distance the first candidate stays.
      if (here < nearest) {
        nearest = here;
        corner = s;
      }
    };
    for (const double end : {part.Min(), part.Max()}) {
      QvgVector3d p;
      AnalyticEvaluatePoint(end, QvgMath::ZeroTol(), onExtension, p);
      take(end, p.Scale(scale));
    }
    const Inner inner(part, last);
    for (int i = inner.first; i < inner.end; ++i) take(i, at(i));
    // For the points (0, 0), (2, 0), (2, 2) and the target (3, -1) both shares, 1.5 and -0.5, miss
    // their segments, and the corner s = 1 is added. Farther feet remain in the list.
    if (nearest < feet.nearest) feet.Add(corner, nearest);
  }

  if (!distance) {
    solutions = feet.s;
    return kStatusOk;
  }
  // Brings the tolerance to the size of the model: a scale of (2, 2, 2) has the length 2 sqrt(3),
  // which makes it 2 tol. Uneven factors enter by their quadratic mean.
  const double farthest = *distance + tol * scale.length() / std::sqrt(3.0);
  for (unsigned int i = 0; i < feet.s.GetSize(); ++i) {
    if (feet.distances[i] < farthest) solutions.Add(feet.s[i]);
  }
  return kStatusOk;
}
