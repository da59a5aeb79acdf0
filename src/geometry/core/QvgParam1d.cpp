/*
 * Does the work of a mapping that doesn't repeat: one interval gives one interval, with its ends
 * put back in order when A is negative. Reverse and Reparametrize rewrite A and B so that the trim
 * interval still covers the same stretch of s, while SetTrimInterval leaves them alone and so
 * changes what is covered. ReconstructFromType leads from a plain mapping to the repeating kinds.
 */
#include "geometry/core/QvgParam1d.h"

#include <memory>

#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgGuarded.h"

enum_QvStatus QvgParam1d::Copy(QvgParam1d*& out) const {
  return QvgGuarded([&] { out = new QvgParam1d(*this); });
}

enum_QvStatus QvgParam1d::Restore(const QvgParam1d* other) {
  if (!other) return QvReported(kStatusNullPointer);
  m_interval = other->m_interval;
  m_a = other->m_a;
  m_b = other->m_b;
  return kStatusOk;
}

enum_QvStatus QvgParam1d::MakeStick(QvgParam1d*& out) const {
  return QvgGuarded([&] { out = new QvgParam1d(m_interval, 1.0, 0.0); });
}

double QvgParam1d::ConvAnalyticParamToParam(double s, const double*, const double*) const {
  // A must not be 0 here. One t fits each s, so the reference and the tolerance have nothing to
  // decide.
  return (s - m_b) / m_a;
}

static void stSetOne(double a, double b, QvTStructArray<QvgInterval>& out) {
  out.ReSet();
  // With A = -0.5 and B = 0, the ends 0 and 10 arrive as 0 and -5 and are stored as -5 to 0.
  out.Add({std::min(a, b), std::max(a, b)});
}

enum_QvStatus QvgParam1d::ConvIntervalToAnalyticInterval(const QvgInterval& interval,
                                                         QvTStructArray<QvgInterval>& out,
                                                         bool) const {
  stSetOne(ConvParamToAnalyticParam(interval.Min()), ConvParamToAnalyticParam(interval.Max()), out);
  return kStatusOk;
}

enum_QvStatus QvgParam1d::ConvIntervalToAnalyticHull(const QvgInterval& interval, QvgInterval& out,
                                                     bool& isSplit) const {
  const double a = ConvParamToAnalyticParam(interval.Min());
  const double b = ConvParamToAnalyticParam(interval.Max());
  isSplit = false;
  return out.Init(std::min(a, b), std::max(a, b));
}

enum_QvStatus QvgParam1d::ConvAnalyticIntervalToInterval(const QvgInterval& interval,
                                                         QvTStructArray<QvgInterval>& out) const {
  stSetOne(ConvAnalyticParamToParam(interval.Min()), ConvAnalyticParamToParam(interval.Max()), out);
  return kStatusOk;
}

enum_QvStatus QvgParam1d::Trim(const QvgInterval& interval) {
  if (!interval.IsValid() || !m_interval.IncludesTol(interval, /*strict=*/false)) {
    return kStatusSevere;
  }
  // The call is virtual, so the limits that a subclass sets on its interval hold for a trim too.
  return SetTrimInterval(interval);
}

enum_QvStatus QvgParam1d::SetTrimInterval(const QvgInterval& interval) {
  m_interval = interval;
  return kStatusOk;
}

enum_QvStatus QvgParam1d::ConvAngleTo(double, double* factor) {
  if (factor) *factor = 1.0;
  return kStatusOk;
}

bool QvgParam1d::ContainsValue(double t, bool) const { return m_interval.IsPointIn(t, false); }

double QvgParam1d::ClampValue(double t, bool) const { return m_interval.ClosestPoint(t); }

double QvgParam1d::AnalyticClampValue(double s) const {
  const double a = ConvParamToAnalyticParam(GetMin()), b = ConvParamToAnalyticParam(GetMax());
  return QvgInterval(std::min(a, b), std::max(a, b)).ClosestPoint(s);
}

enum_QvStatus QvgParam1d::Reverse() {
  // Puts min + max - t in place of t. B needs the old A, so it comes first: for 0 to 10 with A =
  // 0.5 and B = 0, B becomes 5 and A -0.5, and t = 0 now gives 5.
  m_b += m_a * (GetMin() + GetMax());
  m_a = -m_a;
  return kStatusOk;
}

enum_QvStatus QvgParam1d::Reparametrize(const QvgInterval& interval) {
  if (QvgMath::IsEqual(interval.Min(), GetMin()) && QvgMath::IsEqual(interval.Max(), GetMax())) {
    return kStatusOk;
  }
  // Without a length on either side, all t would have one s, and none would lead back.
  const double stretch = GetLength() / interval.Length();
  // The negated form also refuses NaN, which 0 / 0 gives.
  if (!(stretch > 0.0 && std::isfinite(stretch))) return kStatusSevere;
  // B needs the old A, so it comes first. From 1 to 4 with A = -0.5 and B = 0.25 to 10 to 20,
  // stretch is 0.3, B becomes 1.25 and A -0.15; t = 10 gives -0.25, as t = 1 did.
  m_b += m_a * (GetMin() - interval.Min() * stretch);
  m_a *= stretch;
  m_interval = interval;
  return kStatusOk;
}

enum_QvStatus QvgParam1d::ReconstructFromType(unsigned int type, double start, double period,
                                              QvgParam1d*& out) const {
  // This refusal leaves `out` as it was; the later ones leave it null.
  if (GetType() != kTypeParam1d) return kStatusSevere;
  out = nullptr;
  std::unique_ptr<QvgParam1d> made;
  switch (type) {
    case kTypeParam1d:
      made = std::make_unique<QvgParam1d>(m_interval, 1.0, 0.0);
      break;
    case kTypePeriodicParam1d:
      // Both come from a file.
      if (!QvgPeriodicParam1d::IsUsablePeriod(period) || !std::isfinite(start)) {
        return QvReported(kStatusInvalidInput);
      }
      // The interval from 0 to `period` is a stand-by that SetTrimInterval replaces below.
      made = std::make_unique<QvgPeriodicParam1d>(QvgInterval(0.0, period), start, period);
      break;
    case kTypeAngleDegParam1d:
      made = std::make_unique<QvgAngleDegParam1d>();
      break;
    case kTypeAngleRadParam1d:
      made = std::make_unique<QvgAngleRadParam1d>();
      break;
    default:
      return QvReported(kStatusNullPointer);
  }
  // A and B go in before the trim interval, because the longest interval a repeating kind accepts
  // is its period divided by |A|.
  made->m_a = m_a;
  made->m_b = m_b;
  made->SetTrimInterval(m_interval);  // one that is too long leaves a whole period
  out = made.release();
  return kStatusOk;
}
