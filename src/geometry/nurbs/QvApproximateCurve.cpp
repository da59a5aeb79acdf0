#include <algorithm>
#include <cfloat>
#include <vector>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/nurbs/CCurveNode.h"
#include "geometry/nurbs/QvgApproximate.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgCurve.h"

// Between two places of the curve the cubic is fixed by both points and both tangents.  There is a
// span between each two places where the curve may bend sharply; where its cubic strays, the span
// is halved.  Neighbours share a place, and so join as smoothly as the curve goes on there.

namespace {

constexpr std::size_t kMaxSpans = 100000;

struct Place {
  double t = 0.0;
  QvgVector3d d[3];      // the point and its derivatives
  QvgVector3d arriving;  // the tangent of the span before it, which differs at a kink
  unsigned int index = 0;  // see CCurveNode
};

class Span {
 public:
  Span(const Place& a, const Place& b)
      : m_start(a.t), m_length(b.t - a.t), m_poles{a.d[0], a.d[0] + m_length * a.d[1] / 3.0,
                                                   b.d[0] - m_length * b.arriving / 3.0, b.d[0]} {}

  const QvgVector3d& Pole(int i) const { return m_poles[i]; }

  Place At(double t) const {
    const double s = (t - m_start) / m_length;
    const double r = 1.0 - s;
    const QvgVector3d a = m_poles[1] - m_poles[0];
    const QvgVector3d b = m_poles[2] - m_poles[1];
    const QvgVector3d c = m_poles[3] - m_poles[2];
    Place place;
    place.t = t;
    place.d[0] = r * r * r * m_poles[0] + 3.0 * r * r * s * m_poles[1] +
                 3.0 * r * s * s * m_poles[2] + s * s * s * m_poles[3];
    place.d[1] = 3.0 / m_length * (r * r * a + 2.0 * r * s * b + s * s * c);
    place.d[2] = 6.0 / (m_length * m_length) * (r * (b - a) + s * (c - b));
    return place;
  }

 private:
  double m_start;
  double m_length;
  QvgVector3d m_poles[4];
};

class CurveApproximation {
 public:
  CurveApproximation(const QvgCurve& curve, double tolerance)
      : m_curve(curve),
        m_tolerance(tolerance),
        m_isRound(curve.GetParam() && curve.GetParam()->IsPeriodic()) {}

  enum_QvStatus Run(const QvgInterval& interval) {
    QvTArray<double> joints;
    m_curve.GetBreaks(interval, /*kinksOnly=*/false, joints);  // several turns have none to tell
    if (joints.GetSize() > kMaxSpans) return QvReported(kStatusSevere);
    FindKinks(interval);
    joints.Add(interval.Max());
    std::vector<Place> ahead(joints.GetSize());  // the last one first
    for (unsigned int i = 0; i < joints.GetSize(); ++i) {
      Place& place = ahead[joints.GetSize() - 1 - i];
      QV_RETURN_IF_FAILED(FindJoint(joints[i], interval, place));
      if (i + 1 == joints.GetSize()) break;
      place.index = QvIndexBetween(i ? ahead[joints.GetSize() - i].index : 0, 0);
    }
    m_places.resize(1);
    QV_RETURN_IF_FAILED(FindJoint(interval.Min(), interval, m_places[0]));
    bool isWhole = ahead.size() == 1;
    while (!ahead.empty()) {
      bool passes = false;
      QV_RETURN_IF_FAILED(Test(m_places.back(), ahead.back(), isWhole, passes));
      isWhole = false;
      const double middle = (m_places.back().t + ahead.back().t) / 2.0;
      if (passes || middle == m_places.back().t || middle == ahead.back().t) {
        m_places.push_back(ahead.back());
        ahead.pop_back();
        continue;
      }
      if (m_places.size() + ahead.size() > kMaxSpans) return QvReported(kStatusSevere);
      const unsigned int index = QvIndexBetween(m_places.back().index, ahead.back().index);
      ahead.emplace_back();
      QV_RETURN_IF_FAILED(Evaluate(middle, m_tolerance, ahead.back()));
      ahead.back().index = index;
    }
    return kStatusOk;
  }

  enum_QvStatus MakeSpline(QvgBSplineCurve*& result) const {
    QvTStructArray<QvgVector3d> poles;
    QvTArray<double> knots;
    QvTArray<unsigned int> mults;
    for (std::size_t i = 0; i < m_places.size(); ++i) {
      const bool isEnd = i == 0 || i + 1 == m_places.size();
      knots.Add(m_places[i].t);
      mults.Add(isEnd ? 4u : 3u);
      if (i + 1 == m_places.size()) break;
      const Span span(m_places[i], m_places[i + 1]);
      for (int k = 0; k < 3; ++k) poles.Add(span.Pole(k));
    }
    poles.Add(m_places.back().d[0]);
    return QvgBSplineCurve::Create(poles, nullptr, knots, mults, 3, m_curve.GetDim(), nullptr,
                                   result);
  }

  CCurveNode* MakeNodes() const {
    CCurveNode* last = nullptr;
    for (const Place& place : m_places) {
      CCurveNode* const node = new CCurveNode(place.t, place.d, place.index);
      if (last) last->Insert(node, kCurveNodeRight);
      last = node;
    }
    return last->GetStart();
  }

 private:
  enum_QvStatus Evaluate(double t, double tol, Place& place) const {
    place.t = t;
    // Some surfaces become splines for each search.
    if (!theSearchEffort.Spend(10)) return kStatusSevere;
    QV_RETURN_IF_FAILED(m_curve.Evaluate(t, 2, tol, /*onExtension=*/m_isRound, place.d));
    place.arriving = place.d[1];
    return kStatusOk;
  }

  // Also at both ends, where the curve may go on with another tangent.
  void FindKinks(const QvgInterval& interval) {
    const double hair = 1e-9 * interval.Length();
    const double from = interval.Min(), to = interval.Max();
    for (const QvgInterval& part : {QvgInterval(from - hair, from + hair), interval,
                                    QvgInterval(to - hair, to + hair)}) {
      QvTArray<double> kinks;
      m_curve.GetBreaks(part, /*kinksOnly=*/true, kinks);
      m_kinks.insert(m_kinks.end(), kinks.begin(), kinks.end());
    }
    std::sort(m_kinks.begin(), m_kinks.end());
  }

  // Where one span ends and the next begins.  On a kink each has a tangent of its own, and kinds
  // differ in which they tell: both are taken a hair beside it.
  enum_QvStatus FindJoint(double t, const QvgInterval& interval, Place& place) const {
    QV_RETURN_IF_FAILED(Evaluate(t, m_tolerance, place));
    const double hair = 1e-9 * interval.Length();
    const auto kink = std::lower_bound(m_kinks.begin(), m_kinks.end(), t - hair);
    if (kink == m_kinks.end() || *kink > t + hair) return kStatusOk;
    Place before = place, after = place;
    if (t > interval.Min()) QV_RETURN_IF_FAILED(Evaluate(t - hair, m_tolerance, before));
    if (t < interval.Max()) QV_RETURN_IF_FAILED(Evaluate(t + hair, m_tolerance, after));
    place.arriving = before.d[1];
    place.d[1] = after.d[1];
    return kStatusOk;
  }

  bool IsNear(const QvgVector3d& a, const QvgVector3d& b) const {
    return a.SquareDistance(b) < m_tolerance * m_tolerance;
  }

  enum_QvStatus Test(const Place& a, const Place& b, bool isWhole, bool& passes) const {
    const Span span(a, b);
    const double length = b.t - a.t;
    if (isWhole && IsNear(a.d[0], b.d[0])) {  // closed, or a point
      passes = m_tolerance > a.d[1].length() * length || m_tolerance > b.arriving.length() * length;
    } else {
      QV_RETURN_IF_FAILED(FindWorst(a, b, span, passes));
    }
    return passes ? CompareBetween(a, b, span, passes) : kStatusOk;
  }

  // Climbs from the middle to the place where the two are farthest apart.
  enum_QvStatus FindWorst(const Place& a, const Place& b, const Span& span, bool& passes) const {
    const double tol = std::fmin(QvgMath::TolEvalPt(), m_tolerance) / 2.0;
    double t = (a.t + b.t) / 2.0;
    double formerDistance = 0.0;
    double formerStep = DBL_MAX;
    passes = true;
    for (int i = 0; i < 30; ++i) {
      Place exact;
      QV_RETURN_IF_FAILED(Evaluate(t, tol, exact));
      if (IsNear(exact.d[0], a.d[0]) || IsNear(exact.d[0], b.d[0])) return kStatusOk;
      const Place ours = span.At(t);
      const QvgVector3d gap = exact.d[0] - ours.d[0];
      const double distance = gap.length();
      if (!(distance <= m_tolerance)) {
        passes = false;
        return kStatusOk;
      }
      if (distance < QvgMath::ZeroTol() || distance < formerDistance) return kStatusOk;
      formerDistance = distance;

      const QvgVector3d drift = exact.d[1] - ours.d[1];
      const double slope = drift.lengthSqr() + (exact.d[2] - ours.d[2]).dot(gap);
      if (std::fabs(slope) < QvgMath::ZeroTol()) return kStatusOk;
      const double step = drift.dot(gap) / slope;
      t -= step;
      const bool isOutside = t < a.t || t > b.t;
      const bool isShort = m_tolerance > ours.d[1].length() * step && m_tolerance > distance;
      if (isOutside || IsNear(ours.d[0], a.d[0]) || IsNear(ours.d[0], b.d[0]) || isShort ||
          step > formerStep) {
        return kStatusOk;
      }
      formerStep = step;
    }
    return kStatusOk;
  }

  // A wave can meet the cubic in the middle of a span and at its quarters, all at its crests.
  // These places fit no regular wave.
  enum_QvStatus CompareBetween(const Place& a, const Place& b, const Span& span,
                               bool& passes) const {
    const double tol = std::fmin(QvgMath::TolEvalPt(), m_tolerance) / 2.0;
    for (const double part : {0.23, 0.41, 0.68, 0.87}) {
      const double t = a.t + part * (b.t - a.t);
      QvgVector3d exact;
      QV_RETURN_IF_FAILED(m_curve.EvaluatePoint(t, tol, /*onExtension=*/m_isRound, exact));
      if (exact.Distance(span.At(t).d[0]) <= 0.8 * m_tolerance) continue;
      passes = false;
      break;
    }
    return kStatusOk;
  }

  const QvgCurve& m_curve;
  const double m_tolerance;
  // Such a curve goes on beyond its interval: what keeps to that stands still near the seam.
  const bool m_isRound;
  std::vector<double> m_kinks;
  std::vector<Place> m_places;
};

}  // namespace

static enum_QvStatus stApproximateCurve(const QvgCurve& curve, const QvgInterval& interval,
                                        double tolerance, QvgBSplineCurve*& result,
                                        CCurveNode** nodes) {
  if (!(interval.Length() > 0.0)) return QvReported(kStatusInvalidInput);
  // Nothing is evaluated more exactly than this.
  const bool isUsable = tolerance >= QvgMath::TolEvalPt() && std::isfinite(tolerance);
  CurveApproximation approximation(curve, isUsable ? tolerance : QvgMath::TolEvalPt());
  enum_QvStatus status = kStatusOk;
  QV_RETURN_IF_FAILED(QvgGuarded([&] { status = approximation.Run(interval); }));
  QV_RETURN_IF_FAILED(status);
  QV_RETURN_IF_FAILED(approximation.MakeSpline(result));
  if (nodes) *nodes = approximation.MakeNodes();
  return kStatusOk;
}

enum_QvStatus QvApproximateCurve(const QvgCurve& curve, const QvgInterval& interval,
                                 const double& tolerance, QvgBSplineCurve*& result) {
  return stApproximateCurve(curve, interval, tolerance, result, nullptr);
}

enum_QvStatus QvApproximateCurve(const QvgCurve& curve, const QvgInterval& interval,
                                 const double& tolerance, bool, QvgBSplineCurve*& result,
                                 CCurveNode*& nodes) {
  return stApproximateCurve(curve, interval, tolerance, result, &nodes);
}
