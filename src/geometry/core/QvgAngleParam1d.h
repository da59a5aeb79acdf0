#pragma once

#include "geometry/core/QvgPeriodicParam1d.h"

/// A mapping whose analytic parameter is an angle.  It knows which value stands for half a turn:
/// pi where angles are in radians, 180 where they are in degrees.
class QvgAngleParam1d
    : public QvgCopiedKind<QvgAngleParam1d, QvgPeriodicParam1d, kTypeAngleParam1d> {
 public:
  /// One turn in radians.
  QvgAngleParam1d() : QvgAngleParam1d({0.0, QvgMath::Pi2()}, QvgMath::Pi(), 0.0) {}
  QvgAngleParam1d(const QvgInterval& interval, double corresPi, double start)
      : QvgCopiedKind(interval, start, 2.0 * corresPi), m_corresPi(corresPi) {}

  // See QvgParam1d.
  enum_QvStatus MakeStick(QvgParam1d*& out) const override;
  enum_QvStatus ConvIntervalToAnalyticInterval(const QvgInterval& interval,
                                               QvTStructArray<QvgInterval>& out,
                                               bool keepWhole = false) const override {
    return ToAnalyticPieces(interval, out, keepWhole);
  }
  enum_QvStatus ConvIntervalToAnalyticPieces(const QvgInterval& interval,
                                             QvTStructArray<QvgInterval>& out,
                                             bool keepWhole = false) const override {
    return ToAnalyticPieces(interval, out, keepWhole);
  }
  bool IsAngular() const override { return true; }
  double GetCorresPi() const override { return m_corresPi; }
  enum_QvStatus ConvAngleTo(double newPi, double* factor = nullptr) override;

 private:
  double m_corresPi;
};

/// An angle in degrees.
class QvgAngleDegParam1d
    : public QvgCopiedKind<QvgAngleDegParam1d, QvgAngleParam1d, kTypeAngleDegParam1d> {
 public:
  QvgAngleDegParam1d() : QvgAngleDegParam1d({0.0, 360.0}) {}
  explicit QvgAngleDegParam1d(const QvgInterval& interval)
      : QvgCopiedKind(interval, 180.0, interval.Min()) {}
};

/// An angle in radians.
class QvgAngleRadParam1d
    : public QvgCopiedKind<QvgAngleRadParam1d, QvgAngleParam1d, kTypeAngleRadParam1d> {
 public:
  QvgAngleRadParam1d() : QvgAngleRadParam1d({0.0, QvgMath::Pi2()}) {}
  explicit QvgAngleRadParam1d(const QvgInterval& interval)
      : QvgCopiedKind(interval, QvgMath::Pi(), interval.Min()) {}
};
