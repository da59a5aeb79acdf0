#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "foundation/QvTypeCodes.h"
#include "foundation/QvgCountedObject.h"
#include "geometry/core/QvgInterval.h"

/// Relates two parameters of a curve, or of one direction of a surface: the "user parameter" t,
/// which files store and which trims, topology and tessellation speak of, and the "analytic
/// parameter" s of the geometry beneath, such as the angle of a circle.  s = A t + B over the trim
/// interval of t; with A below 0 the curve runs backwards.
///
///     const QvgParam1d halved({0, 10}, 0.5, 0);     // t from 0 to 10 is s from 0 to 5
///     halved.ConvParamToAnalyticParam(10);          // 5
///
/// The subclasses are for an s that repeats.  An operation that refuses its input changes nothing.
class QvgParam1d : public QvKindRoot<QvgParam1d, QvgCountedObjectWithType, kTypeParam1d> {
 public:
  QvgParam1d() = default;
  QvgParam1d(const QvgInterval& interval, double a, double b)
      : m_interval(interval), m_a(a), m_b(b) {}

  const QvgInterval& GetInterval() const { return m_interval; }
  double GetMin() const { return m_interval.Min(); }
  double GetMax() const { return m_interval.Max(); }
  double GetLength() const { return m_interval.Length(); }
  double& GetCoeffA() { return m_a; }
  double& GetCoeffB() { return m_b; }
  const double& GetCoeffA() const { return m_a; }
  const double& GetCoeffB() const { return m_b; }
  bool IsReversed() const { return m_a < 0.0; }

  /// `out` is a new mapping of the same kind that the caller owns.
  virtual enum_QvStatus Copy(QvgParam1d*& out) const;
  /// Takes over what `other`, a copy made earlier, holds.
  virtual enum_QvStatus Restore(const QvgParam1d* other);
  /// `out` is a new mapping that repeats likewise over the same trim interval, but whose two
  /// parameters are the same.
  virtual enum_QvStatus MakeStick(QvgParam1d*& out) const;

  virtual double ConvParamToAnalyticParam(double t) const { return m_a * t + m_b; }
  /// Where s repeats, several t fit: `reference` is a t near the expected one, `tolerance` a
  /// distance in s within which the two ends of a closed curve count as the same place.
  virtual double ConvAnalyticParamToParam(double s, const double* reference = nullptr,
                                          const double* tolerance = nullptr) const;

  /// The analytic intervals that a user interval covers: two when it crosses the place where s
  /// starts again, unless `keepWhole` asks for one that runs past it.  Answers 20 for an interval
  /// longer than a period.
  virtual enum_QvStatus ConvIntervalToAnalyticInterval(const QvgInterval& interval,
                                                       QvTStructArray<QvgInterval>& out,
                                                       bool keepWhole = false) const;
  /// The same for what is made piece by piece and joined again.  Where s repeats, a whole turn may
  /// come as the one interval from the place where s starts; here it begins where `interval` does.
  virtual enum_QvStatus ConvIntervalToAnalyticPieces(const QvgInterval& interval,
                                                     QvTStructArray<QvgInterval>& out,
                                                     bool keepWhole = false) const {
    return ConvIntervalToAnalyticInterval(interval, out, keepWhole);
  }
  /// The smallest interval that holds all of those; `isSplit` tells that there are two.
  virtual enum_QvStatus ConvIntervalToAnalyticHull(const QvgInterval& interval, QvgInterval& out,
                                                   bool& isSplit) const;
  virtual enum_QvStatus ConvAnalyticIntervalToInterval(const QvgInterval& interval,
                                                       QvTStructArray<QvgInterval>& out) const;

  /// Cuts the trim interval down to `interval`, which lies inside it.
  virtual enum_QvStatus Trim(const QvgInterval& interval);
  /// The same without that test: the curve may also grow.
  virtual enum_QvStatus SetTrimInterval(const QvgInterval& interval);

  virtual bool IsPeriodic() const { return false; }
  virtual bool IsAngular() const { return false; }
  /// The length in t after which the curve repeats; -1 with `period` untouched when it doesn't.
  virtual enum_QvStatus GetPeriod(double&) const { return kStatusSevere; }
  /// The analytic value of half a turn.
  virtual double GetCorresPi() const { return QvgMath::Pi(); }
  /// Makes half a turn measure `newPi` in t; every point keeps its s.  `factor`, if given,
  /// receives what t was multiplied by.  What is no angle stays as it is.
  virtual enum_QvStatus ConvAngleTo(double newPi, double* factor = nullptr);
  enum_QvStatus ConvToRad(double* factor = nullptr) { return ConvAngleTo(QvgMath::Pi(), factor); }
  enum_QvStatus ConvToDeg(double* factor = nullptr) { return ConvAngleTo(180.0, factor); }

  /// Whether t lies in the trim interval.  With `periodic`, a repeating parameter has every t.
  virtual bool ContainsValue(double t, bool periodic) const;
  /// The t of the trim interval that is closest; with `periodic`, closest on the curve.
  virtual double ClampValue(double t, bool periodic) const;
  /// The s within the trimmed stretch that is closest.
  virtual double AnalyticClampValue(double s) const;

  /// Lets t run backwards over the same interval.
  enum_QvStatus Reverse();
  /// Stretches t so that `interval` covers what the trim interval covered.
  enum_QvStatus Reparametrize(const QvgInterval& interval);

  /// Files store only interval, A and B.  From such a plain mapping `out` becomes a new one of the
  /// kind `type` (a type code), with the period given: `start` and `period` in s.
  enum_QvStatus ReconstructFromType(unsigned int type, double start, double period,
                                    QvgParam1d*& out) const;

 protected:
  QvgInterval m_interval{-QvgMath::Infinite(), QvgMath::Infinite()};
  double m_a = 1.0;
  double m_b = 0.0;
};
