#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgInterpolate.h"
#include "geometry/shape/QvgSurface.h"

// What can stand for an intersection curve where finding its points would take too long.

namespace {

struct Sample {
  double t = 0.0;
  QvgVector3d derivatives[2];

  // A closed curve goes on beyond its interval: what keeps to that stands still near the seam.
  enum_QvStatus Evaluate(const QvgCurve& curve, double at, double tol) {
    t = at;
    return curve.Evaluate(t, /*order=*/1, tol, /*onExtension=*/curve.GetParam()->IsPeriodic(),
                          derivatives, /*side=*/false);
  }
};

// Adds samples until the cubics between them, which have their points and derivatives, are near
// enough.
class HermiteSampling {
 public:
  HermiteSampling(const QvgCurve& curve, double tol, bool quick, QvTArray<double>& params,
                  QvTStructArray<QvgVector3d>& points, QvTStructArray<QvgVector3d>& derivatives)
      : m_curve(curve),
        m_tol(tol),
        m_quick(quick),
        m_params(params),
        m_points(points),
        m_derivatives(derivatives) {}

  enum_QvStatus Start(double t) {
    QV_RETURN_IF_FAILED(m_last.Evaluate(m_curve, t, m_tol / 2));
    Add(m_last);
    return kStatusOk;
  }
  // With as many samples before t as it takes, or none.
  enum_QvStatus GoTo(double t, bool isFine) {
    Sample next;
    QV_RETURN_IF_FAILED(next.Evaluate(m_curve, t, m_tol / 2));
    if (isFine) {
      QV_RETURN_IF_FAILED(Subdivide(m_last, next, /*depth=*/0));
    } else {
      Add(next);
    }
    m_last = next;
    return kStatusOk;
  }

 private:
  void Add(const Sample& sample) {
    m_params.Add(sample.t);
    m_points.Add(sample.derivatives[0]);
    m_derivatives.Add(sample.derivatives[1]);
  }

  // A tolerance below what rounding allows is never met.
  enum_QvStatus Subdivide(const Sample& from, const Sample& to, int depth) {
    constexpr int kDeepest = 30;
    const double t = (from.t + to.t) / 2;
    if (depth > kDeepest || t == from.t || t == to.t) return QvReported(kStatusSevere);
    Sample middle;
    QV_RETURN_IF_FAILED(middle.Evaluate(m_curve, t, m_tol / 100));
    if (PassesNear(from, to, middle.derivatives[0])) {
      Add(to);
      return kStatusOk;
    }
    QV_RETURN_IF_FAILED(Subdivide(from, middle, depth + 1));
    return Subdivide(middle, to, depth + 1);
  }

  // Whether the cubic passes the curve's middle: at its own middle, or unless that has to do,
  // anywhere.
  bool PassesNear(const Sample& from, const Sample& to, const QvgVector3d& middle) const {
    const double h = to.t - from.t;
    const QvgVector3d &start = from.derivatives[0], &end = to.derivatives[0];
    const QvgVector3d v0 = from.derivatives[1] * h, v1 = to.derivatives[1] * h;
    if (middle.Distance((start + end) / 2 + (v0 - v1) / 8) <= m_tol) return true;
    if (m_quick) return false;

    QvTStructArray<QvgVector3d> poles;
    for (const QvgVector3d& pole : {start, start + v0 / 3, end - v1 / 3, end}) poles.Add(pole);
    QvTArray<double> knots;
    QvTArray<unsigned int> mults;
    for (const double knot : {0.0, 1.0}) {
      knots.Add(knot);
      mults.Add(4);
    }
    const bool isPeriodic = false;
    QvPtr<QvgBSplineCurve> cubic;
    if (QvFailed(QvgBSplineCurve::Create(poles, nullptr, knots, mults, /*degree=*/3,
                                         /*dimension=*/3, &isPeriodic, QvOut(cubic)))) {
      return false;
    }
    bool found = false;
    QvgProjPtOnCrv foot;
    return !QvFailed(cubic->ProjectPointWithGuess({0, 1}, middle, /*guess=*/0.5,
                                                  /*closestOnly=*/true, m_tol / 2,
                                                  /*onExtension=*/false, found, foot)) &&
           found && foot.distance <= m_tol;
  }

  const QvgCurve& m_curve;
  const double m_tol;
  const bool m_quick;
  QvTArray<double>& m_params;
  QvTStructArray<QvgVector3d>& m_points;
  QvTStructArray<QvgVector3d>& m_derivatives;
  Sample m_last;
};

// The t of a chart point, counted by rising t.
double ChartParam(const QvgIntersectionCurve& curve, int index) {
  const QvgParam1d& param = *curve.GetParam();
  const int last = static_cast<int>(curve.ChartPoint().GetSize()) - 1;
  const QvgChartPoint& point = curve.ChartPoint()[param.IsReversed() ? last - index : index];
  return (point.parameter - param.GetCoeffB()) / param.GetCoeffA();
}

}  // namespace

// ---- Samples ------------------------------------------------------------------------------------

// The ends of the interval, and the chart points between them.  One that an end follows within a
// tenth of a segment would only add a short span.
enum_QvStatus QvgIntersectionCurve::ChooseSamples(QvgInterval interval, bool isFine,
                                                  QvTArray<double>& samples) const {
  const QvgParam1d& param = *GetParam();
  const int last = LastIndex();
  const auto at = [&](int i) { return ChartParam(*this, i); };
  double period = 0.0, turn = 0.0;
  if (param.IsPeriodic()) {
    QV_RETURN_IF_FAILED(param.GetPeriod(period));
    turn = std::floor((interval.Min() - at(0)) / period) * period;
    if (interval.Length() > 1.001 * period) return QvReported(kStatusInvalidInput);
  } else {
    interval.Intersection({at(0), at(last)});
  }
  const double min = interval.Min(), max = interval.Max();
  if (!(interval.Length() > 0.0) || !std::isfinite(max - min)) {
    return QvReported(kStatusInvalidInput);
  }

  samples.Add(min);
  bool isBehindFirst = false;
  for (int turns = 0; turns < 3; ++turns, turn += period) {
    for (int i = 1; i <= last; ++i) {
      const double t = turn + at(i), segment = at(i) - at(i - 1);
      if (t <= min) continue;
      if (t >= max || segment > 10 * (max - t)) {
        samples.Add(max);
        return kStatusOk;
      }
      const bool isNearStart = !isBehindFirst && segment > 10 * (t - min);
      isBehindFirst = true;
      // The last segment before a singular end may be a chord, which begins with a kink.
      const int index = param.IsReversed() ? last - i : i;
      const bool isKink = (index == 1 && m_startLimit.IsSingular()) ||
                          (index == last - 1 && m_endLimit.IsSingular());
      if (!isNearStart && !(isFine && isKink)) samples.Add(t);
    }
  }
  samples.Add(max);
  return kStatusOk;
}

enum_QvStatus QvgIntersectionCurve::FastApprox(const QvgInterval& interval, double tol, bool quick,
                                               QvTArray<double>& params,
                                               QvTStructArray<QvgVector3d>& points,
                                               QvTStructArray<QvgVector3d>& derivatives) const {
  if (!IsComplete() || !GetParam()) return QvReported(kStatusNullPointer);
  const bool isFine = !(tol * GetTransform().GetCanonicalLengthFactor() > m_chordTolerance);
  QvTArray<double> samples;
  QV_RETURN_IF_FAILED(ChooseSamples(interval, isFine, samples));
  HermiteSampling sampling(*this, tol, quick, params, points, derivatives);
  QV_RETURN_IF_FAILED(sampling.Start(samples[0]));
  for (unsigned int i = 1; i < samples.GetSize(); ++i) {
    QV_RETURN_IF_FAILED(sampling.GoTo(samples[i], isFine));
  }
  return kStatusOk;
}

// ---- A curve through the chart ------------------------------------------------------------------

enum_QvStatus MakeInterpolatingCurve(const QvgIntersectionCurve& curve, QvgBSplineCurve*& out) {
  const int count = static_cast<int>(curve.ChartPoint().GetSize());
  if (count < 2 || !curve.GetParam()) return QvReported(kStatusInvalidInput);
  QvTArray<double> params;
  QvTStructArray<QvgVector3d> points, derivatives;
  for (int i = 0; i < count; ++i) {
    Sample sample;
    QV_RETURN_IF_FAILED(sample.Evaluate(curve, ChartParam(curve, i), QvgMath::TolEvalPt()));
    params.Add(sample.t);
    points.Add(sample.derivatives[0]);
    derivatives.Add(sample.derivatives[1]);
  }
  return QvReported(QvgSplineCurveInterpolation(/*dimension=*/3, points, derivatives, out,
                                                &params));
}
