#pragma once

#include "geometry/core/QvgCopiedKind.h"
#include "geometry/core/QvgParam1d.h"

/// A mapping whose analytic parameter s repeats with a period P, as on closed curves.
///
/// Analytic values are handed out in the window [S, S + P) that starts at the analytic period
/// start S.  A second window [V, V + P) starts where the trim interval does, so that a trimmed
/// curve lies in it in one piece.
class QvgPeriodicParam1d
    : public QvgCopiedKind<QvgPeriodicParam1d, QvgParam1d, kTypePeriodicParam1d> {
 public:
  /// Covers everything, so that it never comes to repeat.
  QvgPeriodicParam1d() = default;
  /// A period that none can be, 0, negative or not finite, is replaced by one longer than every
  /// curve.
  QvgPeriodicParam1d(const QvgInterval& interval, double start, double period);

  static bool IsUsablePeriod(double period) { return period > 0.0 && std::isfinite(period); }

  double GetAnalPeriodStart() const { return m_start; }
  double GetAnalPeriod() const { return m_period; }
  double GetAnalValMin() const { return m_trimStart; }

  // See QvgParam1d.
  enum_QvStatus Restore(const QvgParam1d* other) override;
  enum_QvStatus MakeStick(QvgParam1d*& out) const override;
  double ConvParamToAnalyticParam(double t) const override;
  double ConvAnalyticParamToParam(double s, const double* reference = nullptr,
                                  const double* tolerance = nullptr) const override;
  /// Always split where s starts again, but a full turn is the one window at S.
  enum_QvStatus ConvIntervalToAnalyticInterval(const QvgInterval& interval,
                                               QvTStructArray<QvgInterval>& out,
                                               bool keepWhole = false) const override;
  enum_QvStatus ConvIntervalToAnalyticPieces(const QvgInterval& interval,
                                             QvTStructArray<QvgInterval>& out,
                                             bool = false) const override {
    return ToAnalyticPieces(interval, out, /*keepWhole=*/false);
  }
  enum_QvStatus ConvIntervalToAnalyticHull(const QvgInterval& interval, QvgInterval& out,
                                           bool& isSplit) const override;
  enum_QvStatus ConvAnalyticIntervalToInterval(const QvgInterval& interval,
                                               QvTStructArray<QvgInterval>& out) const override;
  /// Any interval of a period at most, also outside the trim; what is a thousandth longer is cut.
  enum_QvStatus Trim(const QvgInterval& interval) override;
  enum_QvStatus SetTrimInterval(const QvgInterval& interval) override;
  bool IsPeriodic() const override { return true; }
  enum_QvStatus GetPeriod(double& period) const override;
  bool ContainsValue(double t, bool periodic) const override;
  double ClampValue(double t, bool periodic) const override;

  using QvgParam1d::AnalyticClampValue;
  /// Brings s into the window at S, or else at V.  The end of the window becomes its start.
  /// Values beyond 12345 stand for no bound, and stay.
  double AnalyticClampValue(double s, bool fromPeriodStart) const;
  /// Moves s from the window at V into the window at S, or else back.  Here the end of the window
  /// stays its end.
  double AnalyticOffsetValue(double s, bool toPeriodStart) const;

  /// Makes `other` cover the same t as this mapping, with the same period and sense.
  enum_QvStatus MakeSame(QvgPeriodicParam1d& other) const;

 protected:
  /// The pieces of an interval, each in the window at S; or the one piece that it is, in the
  /// window at V.
  enum_QvStatus ToAnalyticPieces(const QvgInterval& interval, QvTStructArray<QvgInterval>& out,
                                 bool keepWhole) const;

 private:
  /// Where the interval begins and ends in the window at S, or else at V.  It `wraps` when the
  /// window's end lies between the two.
  enum_QvStatus FindEnds(const QvgInterval& interval, bool fromPeriodStart, double& start,
                         double& end, bool& wraps) const;

 protected:
  double m_start = 0.0;      // S
  double m_period = 2.0 * QvgMath::Infinite();
  double m_trimStart = 0.0;  // V
};
