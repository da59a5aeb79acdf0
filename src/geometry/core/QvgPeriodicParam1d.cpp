/*
 * Maps a parameter t to an analytic value s = a * t + b that repeats after a period. Two windows
 * of one period matter: the analytic one from m_start, in which results are delivered, and the one
 * from m_trimStart, the value of s where the trimmed part begins. Values are moved between them by
 * whole periods, and intervals that cross a window's edge are split or extended. m_period is
 * measured in s and must be divided by the size of a to get a length in t. m_trimStart depends on
 * interval and coefficients, so it has to follow them.
 */
#include "geometry/core/QvgPeriodicParam1d.h"

#include "geometry/core/QvgGuarded.h"

// Pieces shorter than this come from rounding at the place where the parameter starts again.
constexpr double kShortestPiece = 1e-14;

// The end of the interval that is nearer to t; of equal distances, `min`.
static double stNearerEnd(const QvgInterval& interval, double t) {
  return std::fabs(t - interval.Min()) > std::fabs(t - interval.Max()) ? interval.Max()
                                                                       : interval.Min();
}

// With the coefficients 1 and 0, s equals t, hence m_trimStart is simply the interval's start. An
// unusable period is ignored and the member keeps its default.
QvgPeriodicParam1d::QvgPeriodicParam1d(const QvgInterval& interval, double start, double period)
    : QvgCopiedKind(interval, 1.0, 0.0), m_start(start), m_trimStart(interval.Min()) {
  if (IsUsablePeriod(period)) m_period = period;
}

// The kind is tested before the first assignment, so a mapping of another kind changes nothing.
enum_QvStatus QvgPeriodicParam1d::Restore(const QvgParam1d* other) {
  const QvgPeriodicParam1d* periodic = QvCast<QvgPeriodicParam1d>(other);
  if (!periodic) return QvReported(kStatusNullPointer);
  m_start = periodic->m_start;
  m_period = periodic->m_period;
  m_trimStart = periodic->m_trimStart;
  return QvgParam1d::Restore(other);
}

// The new mapping takes this one's t as its analytic value: its coefficients are 1 and 0, its
// period is the one in t, and its window starts at the trim interval.
enum_QvStatus QvgPeriodicParam1d::MakeStick(QvgParam1d*& out) const {
  double period = 0.0;
  GetPeriod(period);
  if (!IsUsablePeriod(period)) return QvReported(kStatusInvalidInput);
  return QvgGuarded([&] { out = new QvgPeriodicParam1d(m_interval, GetMin(), period); });
}

// With a = 2 and an analytic period of 360, t repeats after 180.
enum_QvStatus QvgPeriodicParam1d::GetPeriod(double& period) const {
  period = m_period / std::fabs(m_a);
  return kStatusOk;
}

// Moves s from one window to the other. With m_start = 0, m_trimStart = 4 and a period of 6, s = 8
// becomes 2 towards the period start, and 2 becomes 8 in the other direction. It corrects by the
// distance of the windows and at most one period more, so callers fold values from farther away
// themselves.
double QvgPeriodicParam1d::AnalyticOffsetValue(double s, bool toPeriodStart) const {
  const double from = toPeriodStart ? m_start : m_trimStart;
  const double to = from + m_period;
  if (from <= s && s < to) return s;

  // One period too many for a negative distance; the steps below bring it back.
  const double distance = m_trimStart - m_start;
  const double periods = std::trunc(distance / m_period) - (distance < 0.0 ? 1.0 : 0.0);
  s += (toPeriodStart ? -periods : periods) * m_period;
  if (QvgMath::IsZero(s - from)) {
    s = from;
  } else if (s < from) {
    s += m_period;
  }
  // A value at the far end stays there instead of jumping to the start.
  if (QvgMath::IsZero(s - to)) return to;
  return s > to ? s - m_period : s;
}

// Folds s into the window from any number of turns away: for a window 0 to 360, 725 gives 5 and
// -10 gives 350. Unlike AnalyticOffsetValue, it turns the far end into the start, so 360 gives 0.
double QvgPeriodicParam1d::AnalyticClampValue(double s, bool fromPeriodStart) const {
  if (std::fabs(s) > QvgMath::Infinite() || std::fabs(m_trimStart) > QvgMath::Infinite()) return s;
  const double from = fromPeriodStart ? m_start : m_trimStart;
  const double distance = s - from;
  if (QvgMath::IsZero(distance) || QvgMath::IsZero(distance - m_period)) return from;
  const double clamped = s - std::floor(distance / m_period) * m_period;
  // Rounding below the start of any turn.
  return QvgMath::IsZero(clamped - from - m_period) ? from : clamped;
}

double QvgPeriodicParam1d::ConvParamToAnalyticParam(double t) const {
  double s = m_a * t + m_b;
  const double end = m_start + m_period;
  if (m_start <= s && s < end) return s;  // nearly always, and every point asks
  s = AnalyticOffsetValue(s, /*toPeriodStart=*/true);
  if (QvgMath::IsMore(s, m_start) && QvgMath::IsLess(s, end)) return s;
  return s - std::floor((s - m_start) / m_period) * m_period;  // from turns away
}

double QvgPeriodicParam1d::ConvAnalyticParamToParam(double s, const double* reference,
                                                    const double* tolerance) const {
  const double period = std::fabs(m_period / m_a);
  const bool isClosed = QvgMath::IsEqual(GetLength(), period);
  double t = (AnalyticOffsetValue(s, /*toPeriodStart=*/false) - m_b) / m_a;
  for (const double end : {GetMin(), GetMax()}) {
    // Both ends of a closed interval are the same place, so the reference decides: for 0 to 360, s
    // = 0 with a reference of 350 gives 360. Without a reference the first matching end is
    // returned exactly, free of rounding.
    if (!QvgMath::IsEqual(t, end)) continue;
    if (!reference) return end;
    if (isClosed) return stNearerEnd(m_interval, *reference);
  }

  // When reversed, m_trimStart belongs to the largest t, so the window of t reaches one period
  // down from it. With a = -1, b = 0, a period of 6 and the interval 0 to 3, it is -3 to 3.
  const double from = (m_trimStart - m_b) / m_a - (IsReversed() ? period : 0.0);
  t -= std::floor((t - from) / period) * period;
  // Almost a period away from the reference: the same place, seen from the other end.
  if (reference && tolerance &&
      std::fabs(t - *reference) > period - std::fabs(*tolerance / m_a)) {
    return stNearerEnd(m_interval, *reference);
  }
  return t;
}

enum_QvStatus QvgPeriodicParam1d::FindEnds(const QvgInterval& interval, bool fromPeriodStart,
                                           double& start, double& end, bool& wraps) const {
  const double length = std::fabs(m_a) * interval.Length();
  if (!interval.IsValid() || !QvgMath::IsLess(length, m_period)) return kStatusInvalidInput;
  const auto toWindow = [&](double t) {
    return AnalyticClampValue(ConvParamToAnalyticParam(t), fromPeriodStart);
  };
  // Reversed, s falls while t grows, so the largest t gives the start. This keeps the pieces
  // ascending in s.
  start = toWindow(IsReversed() ? interval.Max() : interval.Min());
  end = toWindow(IsReversed() ? interval.Min() : interval.Max());
  // The end lies `length` behind the start, or a period less when the interval crosses the place
  // where s starts again.
  wraps = !(end - start > length - m_period / 2.0);
  return kStatusOk;
}

enum_QvStatus QvgPeriodicParam1d::ConvIntervalToAnalyticHull(const QvgInterval& interval,
                                                             QvgInterval& out,
                                                             bool& isSplit) const {
  // What winds more than once, as threads do, has every value.  Nothing winds a million times.
  const double length = std::fabs(m_a) * interval.Length();
  // An interval beyond the million turns goes on to FindEnds, which refuses it as longer than a
  // period.
  if (interval.IsValid() && QvgMath::IsMore(length, m_period) && length < 1e6 * m_period) {
    isSplit = false;
    return out.Init(m_start, m_start + m_period);
  }
  double start = 0.0, end = 0.0;
  const enum_QvStatus status = FindEnds(interval, /*fromPeriodStart=*/true, start, end, isSplit);
  if (QvFailed(status)) return status;
  const double windowEnd = m_start + m_period;
  if (!isSplit) return out.Init(start, std::max(start, end));
  // A part that only comes from rounding is none.
  if (end - m_start <= kShortestPiece || windowEnd - start <= kShortestPiece) isSplit = false;
  // A wrapped interval touches both edges of the window, so its hull is the whole window, unless
  // the part at one edge is mere rounding; then the other part alone is the hull.
  return out.Init(end - m_start <= kShortestPiece ? start : m_start,
                  windowEnd - start <= kShortestPiece ? end : windowEnd);
}

enum_QvStatus QvgPeriodicParam1d::ToAnalyticPieces(const QvgInterval& interval,
                                                   QvTStructArray<QvgInterval>& out,
                                                   bool keepWhole) const {
  out.ReSet();
  double start = 0.0, end = 0.0;
  bool wraps = false;
  // Kept whole, the values are placed in the window that starts at the trim interval, where an
  // interval such as 4 to 8 does not wrap. One that still does is extended by a period below.
  const enum_QvStatus status = FindEnds(interval, !keepWhole, start, end, wraps);
  if (QvFailed(status)) return status;
  if (!wraps) {
    out.Add({start, std::max(start, end)});
  } else if (keepWhole) {
    out.Add({start, end + m_period});
  } else {
    const double windowEnd = m_start + m_period;
    // The piece up to the window's end comes first, which the caller's test for a full turn relies
    // on.
    if (windowEnd - start > kShortestPiece) out.Add({start, windowEnd});
    if (end - m_start > kShortestPiece) out.Add({m_start, end});
  }
  return kStatusOk;
}

enum_QvStatus QvgPeriodicParam1d::ConvIntervalToAnalyticInterval(const QvgInterval& interval,
                                                                 QvTStructArray<QvgInterval>& out,
                                                                 bool) const {
  const enum_QvStatus status = ToAnalyticPieces(interval, out, /*keepWhole=*/false);
  // A full turn that begins inside the window, such as 2 to 8 with a period of 6 from 0, yields 2
  // to 6 and 0 to 2. They meet at 2 and become one window. After a failure `out` is empty, so the
  // test is harmless.
  if (out.GetSize() == 2 && QvgMath::IsEqual(out[0].Min(), out[1].Max())) {
    out.ReSet();
    out.Add({m_start, m_start + m_period});
  }
  return status;
}

enum_QvStatus QvgPeriodicParam1d::ConvAnalyticIntervalToInterval(
    const QvgInterval& interval, QvTStructArray<QvgInterval>& out) const {
  const double period = m_period / std::fabs(m_a), length = interval.Length() / std::fabs(m_a);
  const double start = ConvAnalyticParamToParam(IsReversed() ? interval.Max() : interval.Min());
  const double end = ConvAnalyticParamToParam(IsReversed() ? interval.Min() : interval.Max());
  // The window of t that holds the trim interval.
  const double windowEnd = (m_trimStart - m_b) / m_a + (IsReversed() ? 0.0 : period);
  const double windowStart = windowEnd - period;

  out.ReSet();
  // The same midway test as in FindEnds, now in t. Equal ends pass here when the interval has no
  // length; after a full turn they do not, and the next branch returns the whole window. The
  // results are not cut to the trim interval.
  if (end - start > length - period / 2.0) {
    out.Add({start, std::max(start, end)});
  } else if (QvgMath::IsEqual(start, end)) {
    out.Add({windowStart, windowEnd});
  } else {
    if (windowEnd - start > kShortestPiece) out.Add({start, windowEnd});
    if (end - windowStart > kShortestPiece) out.Add({windowStart, end});
  }
  return kStatusOk;
}

// The interval need not lie inside the present one, as any place can be reached by going round;
// the length is tested in SetTrimInterval.
enum_QvStatus QvgPeriodicParam1d::Trim(const QvgInterval& interval) {
  return interval.IsValid() ? SetTrimInterval(interval) : kStatusSevere;
}

enum_QvStatus QvgPeriodicParam1d::SetTrimInterval(const QvgInterval& interval) {
  constexpr double kRounded = 1e-3;  // some authors write 6.2832 for a turn
  const double turns = std::fabs(m_a * interval.Length()) / m_period;
  // Nothing is stored before this test, and its negated form refuses NaN as well. For a period of
  // 360, a length of 360.1 passes and 361 does not.
  if (!(turns <= 1.0 + kRounded)) return kStatusSevere;
  m_interval = interval;
  if (turns > 1.0 + QvgMath::ZeroTol()) {
    m_interval.Init(interval.Min(), interval.Min() + m_period / std::fabs(m_a));
  }
  // Computed after the cut, because a reversed mapping starts at the interval's maximum, which the
  // cut may have moved.
  m_trimStart = m_a * (IsReversed() ? m_interval.Max() : m_interval.Min()) + m_b;
  return kStatusOk;
}

bool QvgPeriodicParam1d::ContainsValue(double t, bool periodic) const {
  return periodic || m_interval.IsPointIn(t, false);
}

double QvgPeriodicParam1d::ClampValue(double t, bool periodic) const {
  if (!periodic || m_interval.IsPointIn(t, false)) return m_interval.ClosestPoint(t);
  const double period = m_period / std::fabs(m_a);
  const double moved = t - std::floor((t - GetMin()) / period) * period;
  const double near = 0.001 * period;
  // It may still lie outside the interval, when that is shorter than a period.
  if (std::fabs(moved - GetMin()) > near && std::fabs(moved - GetMax()) > near) return moved;
  // Close to the seam of a closed interval, the side t came from decides. For 0 to 360, 360.2
  // moves to 0.2 and gives 360, while -0.1 moves to 359.9 and gives 0; 370 is far enough away and
  // simply becomes 10.
  if (QvgMath::IsEqual(GetLength(), period)) return t < GetMin() ? GetMin() : GetMax();
  return std::fabs(moved - GetMax()) > std::fabs(moved - GetMin()) ? GetMin() : GetMax();
}

// Works on a copy, so `other` stays as it was when a step fails. Scaling comes first, since this
// interval fits one turn of `other` just when the periods in t agree: for 360 against 180 the
// ratio is 2, and 0 to 180 becomes 0 to 360. The direction is settled before the trim, which
// derives m_trimStart from it.
enum_QvStatus QvgPeriodicParam1d::MakeSame(QvgPeriodicParam1d& other) const {
  QvgPeriodicParam1d same = other;
  double period = 0.0, otherPeriod = 0.0;
  GetPeriod(period);
  same.GetPeriod(otherPeriod);
  const double ratio = period / otherPeriod;
  if (ratio != 1.0) {
    QV_RETURN_IF_FAILED(same.Reparametrize({same.GetMin() * ratio, same.GetMax() * ratio}));
  }
  if (same.IsReversed() != IsReversed()) QV_RETURN_IF_FAILED(same.Reverse());
  QV_RETURN_IF_FAILED(same.Trim(m_interval));
  other = same;
  return kStatusOk;
}
