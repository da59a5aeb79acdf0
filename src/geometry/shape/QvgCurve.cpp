/*
 * Turns questions asked in user parameter t and model space into calls of the virtual Analytic...
 * operations, and turns their answers back. An evaluation checks for a parameterisation, pays from
 * the shared budget theEvaluations, maps t to s, asks the kind, and only then applies the chain
 * rule and the transform. Length, closedness, flatness and degeneracy are judged from a few such
 * evaluations. Breaks and boxes instead cut the interval into pieces of s and put the pieces to
 * the kind one by one. A null m_transform means that canonical and model space agree, so that step
 * is skipped. A null m_param makes evaluations fail, so it has to be set before the curve is used.
 */
#include "geometry/shape/QvgCurve.h"

#include <algorithm>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/shape/QvgGeom.h"

// Projections are in QvgCurveProjection.cpp, conversions and changes in QvgCurveConversion.cpp.

QvgCurve::QvgCurve(const QvgVector3d& origin, const QvgVector3d& xDirection,
                   const QvgVector3d& yDirection, unsigned int dim)
    : m_dim(dim) {
  // The comparison is exact, so axes that are off by a rounding error still get a transform.
  // Returning here leaves m_transform null, which later spares evaluations the step to model
  // space.
  if (origin == QvgVector3d() && xDirection == QvgVector3d(1, 0, 0) &&
      yDirection == QvgVector3d(0, 1, 0)) {
    return;
  }
  m_transform = std::make_unique<QvgTransform>(origin, xDirection, yDirection, nullptr);
}

// Transform and parameterisation are duplicated rather than shared, so trimming or moving the new
// curve leaves the other one alone.
QvgCurve::QvgCurve(const QvgCurve& other) : QvKind(other), m_dim(other.m_dim) {
  if (other.m_transform) m_transform = std::make_unique<QvgTransform>(*other.m_transform);
  if (other.m_param) SetParam(*other.m_param);
}

enum_QvStatus QvgCurve::Copy(QvgCurve*&) const { return QvReported(kStatusSevere); }

// --- What the curve consists of -----------------------------------------------------------------

const QvgTransform& QvgCurve::Identity() {
  // Built at the first call and kept until the program ends, so GetTransform can hand out a
  // reference to it from any curve.
  static const QvgTransform identity;
  return identity;
}

enum_QvStatus QvgCurve::SetTransform(const QvgTransform& transform) {
  // The copy is made before the old transform is let go. A failure therefore leaves the curve as
  // it was, and passing the curve's own transform works too.
  QvgTransform* copy = nullptr;
  QV_RETURN_IF_FAILED(transform.Copy(copy));
  m_transform.reset(copy);
  return kStatusOk;
}

enum_QvStatus QvgCurve::SetParam(const QvgParam1d& param) {
  QvgParam1d* copy = nullptr;
  QV_RETURN_IF_FAILED(param.Copy(copy));
  // Destroys the old parameterisation, so a pointer obtained from GetParam earlier must not be
  // used after this.
  m_param.reset(copy);
  return kStatusOk;
}

std::unique_ptr<QvgParam1d> QvgCurve::ExchangeParam(std::unique_ptr<QvgParam1d> param) const {
  // Allowed in a const method because m_param is mutable. After the swap `param` owns the old
  // mapping, and the caller decides how long it lives.
  m_param.swap(param);
  return param;
}

enum_QvStatus QvgCurve::SetInterval(const QvgInterval& interval) {
  if (!m_param) return QvReported(kStatusNullPointer);
  // Changes the existing object in place, so unlike SetParam it leaves pointers from GetParam
  // valid.
  return m_param->SetTrimInterval(interval);
}

QvgInterval QvgCurve::GetInterval() const {
  return m_param ? m_param->GetInterval() : QvgInterval();
}

bool QvgCurve::IsReversed() const { return m_param && m_param->IsReversed(); }

double QvgCurve::ConvParamToAnalyticParam(double t) const {
  return m_param ? m_param->ConvParamToAnalyticParam(t) : t;
}

double QvgCurve::ConvAnalyticParamToParam(double s) const {
  return m_param ? m_param->ConvAnalyticParamToParam(s) : s;
}

enum_QvStatus QvgCurve::ConvParamIntervalToAnalyticParamInterval(const QvgInterval& interval,
                                                                 QvTStructArray<QvgInterval>& out,
                                                                 bool keepWhole) const {
  if (!m_param) return QvReported(kStatusNullPointer);
  return m_param->ConvIntervalToAnalyticInterval(interval, out, keepWhole);
}

// --- What a kind fills in -----------------------------------------------------------------------
// Callers have another way where a kind has none of these, so that nothing is reported.

enum_QvStatus QvgCurve::AnalyticEvaluatePoint(double, double, bool, QvgVector3d&) const {
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgCurve::AnalyticEvaluate(double, unsigned int, bool, double, bool,
                                         QvgVector3d*) const {
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgCurve::AnalyticBoundingBox(const QvgInterval&, QvgOrientedBox&) const {
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgCurve::AnalyticPointSolve(bool, const QvgVector3d&, double, bool,
                                           QvTArray<double>&, const double*, const double*) const {
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgCurve::MakeAnalyticNurb(const QvgInterval&, const QvgApproxParameters&, double&,
                                         QvgBSplineCurve*&) const {
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgCurve::AnalyticGetBreaks(const QvgInterval&, bool, QvTArray<double>&) const {
  // Success with nothing added means a smooth shape. An error here would make GetBreaks fail for
  // every kind that does not override this.
  return kStatusOk;
}

enum_QvStatus QvgCurve::AnalyticScaleCanonique(double) { return kStatusUndefinedFunction; }

enum_QvStatus QvgCurve::AnalyticExtendTo(const QvgInterval&) { return kStatusUndefinedFunction; }

enum_QvStatus QvgCurve::AnalyticTrim(const QvgInterval&) { return kStatusUndefinedFunction; }

// --- Points -------------------------------------------------------------------------------------

double QvgCurve::ToAnalytic(double t, bool onExtension) const {
  // Needs m_param, which both callers check first. The ends count as inside, so a t exactly at an
  // end goes to the mapping as it is and is not clamped.
  if (!onExtension && !m_param->GetInterval().IsPointIn(t, /*strict=*/false)) {
    t = m_param->ClampValue(t, /*periodic=*/true);
  }
  return m_param->ConvParamToAnalyticParam(t);
}

enum_QvStatus QvgCurve::EvaluatePoint(double t, double tol, bool onExtension, QvgVector3d& point,
                                      bool) const {
  if (!m_param) return QvReported(kStatusNullPointer);
  // Paid before the kind is asked, so that no work is done once the budget is used up.
  if (!theEvaluations.Spend(1)) return kStatusSevere;
  QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(ToAnalytic(t, onExtension), tol, onExtension, point));
  // The kind has written a canonical point into `point`, which is now moved to model space in
  // place. After a failure this step is not reached.
  if (m_transform) m_transform->TransformAnalyticPoint(point, point);
  return kStatusOk;
}

enum_QvStatus QvgCurve::Evaluate(double t, unsigned int order, double tol, bool onExtension,
                                 QvgVector3d* out, bool side, bool) const {
  if (!m_param) return QvReported(kStatusNullPointer);
  if (!theEvaluations.Spend(1)) return kStatusSevere;
  // AnalyticEvaluate takes `side` before `tol`. Since bool and double convert into each other
  // silently, the compiler would accept the two in the wrong order.
  const enum_QvStatus status =
      AnalyticEvaluate(ToAnalytic(t, onExtension), order, side, tol, onExtension, out);
  if (QvFailed(status)) return status;

  // With s = A t + B each derivative by t brings one more factor A.
  const double a = m_param->GetCoeffA();
  // Grows to A, A^2 and so on. With s = 2t + 1 the first derivative is multiplied by 2 and the
  // second by 4. With a negative A the first changes its direction and the second does not.
  double factor = 1.0;
  for (unsigned int i = 1; i <= order; ++i) {
    factor *= a;
    out[i] *= factor;
    // Derivatives are directions and must not pick up the shift of the transform, so they go
    // through the vector form. The point out[0] is left for the call after the loop.
    if (m_transform) m_transform->TransformAnalyticVector(out[i], out[i]);
  }
  if (m_transform) m_transform->TransformAnalyticPoint(out[0], out[0]);
  return kStatusOk;
}

enum_QvStatus QvgCurve::GetEnds(QvgVector3d& start, QvgVector3d& end, double* tStart,
                                double* tEnd) const {
  if (!m_param) return QvReported(kStatusNullPointer);
  const QvgInterval interval = m_param->GetInterval();
  // Both ends are collected here first, so that a failure at the second one does not leave the
  // caller with a new start and an old end.
  QvgVector3d first, last;
  QV_RETURN_IF_FAILED(
      EvaluatePoint(interval.Min(), QvgMath::ZeroTol(), /*onExtension=*/false, first));
  QV_RETURN_IF_FAILED(
      EvaluatePoint(interval.Max(), QvgMath::ZeroTol(), /*onExtension=*/false, last));
  start = first;
  end = last;
  if (tStart) *tStart = interval.Min();
  if (tEnd) *tEnd = interval.Max();
  return kStatusOk;
}

static enum_QvStatus stEvaluateEnd(const QvgCurve& curve, bool atMinimum, QvgVector3d& point,
                                   const QvgInterval* interval) {
  const QvgInterval piece = interval ? *interval : curve.GetInterval();
  // Without extension, an `interval` that reaches past the curve's own is brought back onto the
  // curve before evaluation.
  return curve.EvaluatePoint(atMinimum ? piece.Min() : piece.Max(), QvgMath::TolEvalPt(),
                             /*onExtension=*/false, point);
}

enum_QvStatus EvaluateStart(const QvgCurve& curve, QvSense sense, QvgVector3d& point,
                            const QvgInterval* interval) {
  // Following [0, 5] in the same sense begins at t = 0, in the other sense at t = 5. EvaluateEnd
  // makes the opposite comparison, so for equal arguments the two pick different ends.
  return stEvaluateEnd(curve, sense == QvSense::kSame, point, interval);
}

enum_QvStatus EvaluateEnd(const QvgCurve& curve, QvSense sense, QvgVector3d& point,
                          const QvgInterval* interval) {
  return stEvaluateEnd(curve, sense != QvSense::kSame, point, interval);
}

// --- Measures -----------------------------------------------------------------------------------

enum_QvStatus QvgCurve::Length(const QvgInterval& interval, double tol, double& length) const {
  // For a full circle of radius 1 the chords add up to 40 sin(pi / 20), about 6.257 instead of
  // 6.283.
  constexpr int kChords = 20;
  length = 0.0;
  QvgVector3d from, to;
  // Both ends of a chord may be off, so each gets half the tolerance. Extension is allowed because
  // clamping would shrink the chords beyond the trimmed ends to nothing.
  QV_RETURN_IF_FAILED(EvaluatePoint(interval.Min(), tol / 2, /*onExtension=*/true, from));
  double sum = 0.0;
  for (int i = 1; i <= kChords; ++i) {
    const double t = interval.ParameterAt(i / double(kChords));
    QV_RETURN_IF_FAILED(EvaluatePoint(t, tol / 2, /*onExtension=*/true, to));
    sum += from.Distance(to);
    from = to;
  }
  length = sum;
  return kStatusOk;
}

enum_QvStatus QvgCurve::QvCurvatureRadiusApprox(double t, bool onExtension, double& radius) const {
  constexpr double kLargest = 10000.0;
  QvgVector3d out[3];
  QV_RETURN_IF_FAILED(Evaluate(t, 2, QvgMath::TolEvalPt(), onExtension, out));
  const double speedSqr = out[1].lengthSqr(), bend = out[2].length();
  // Comparing before dividing keeps a zero second derivative, as on a straight line, out of the
  // denominator. A circle of radius 5 run through by its angle in radians has speedSqr 25 and bend
  // 5, which gives 5.
  radius = speedSqr / kLargest >= bend ? kLargest : speedSqr / bend;
  return kStatusOk;
}

bool QvgCurve::IsClosed(const double* tol) const {
  const QvgInterval interval = GetInterval();
  QvgVector3d points[3];
  for (int i = 0; i < 3; ++i) {
    if (QvFailed(EvaluatePoint(interval.ParameterAt(i / 2.0), QvgMath::ZeroTol(),
                               /*onExtension=*/false, points[i]))) {
      return false;
    }
  }
  // The distances below are compared as squares, so the tolerance is squared as well.
  const double tolSqr = tol ? *tol * *tol : QvgMath::ZeroTolSq();
  // The first test asks whether start and end meet, the second whether the middle lies away from
  // them. The second is what rules out a curve shrunk to a point.
  return points[0].SquareDistance(points[2]) < tolSqr &&
         points[0].SquareDistance(points[1]) > tolSqr;
}

bool QvgCurve::TestPeriodicity(const double* tol) const {
  if (!IsClosed(tol)) return false;
  const QvgInterval interval = GetInterval();
  QvgVector3d start[2], end[2];
  double angle = 0.0;
  // The order matters: both evaluations must have filled `start` and `end` before they are
  // compared. Directions between which no angle can be found count as not periodic.
  return !QvFailed(Evaluate(interval.Min(), 1, QvgMath::ZeroTol(), /*onExtension=*/false, start)) &&
         !QvFailed(Evaluate(interval.Max(), 1, QvgMath::ZeroTol(), /*onExtension=*/false, end)) &&
         start[0].Distance(end[0]) < QvgMath::ZeroTol() &&
         !QvFailed(start[1].Angle(end[1], angle)) && angle < QvgMath::Pi() / 180;
}

bool QvgCurve::IsPeriodic(const double* tol) const {
  if (!m_param) return false;
  double period = 0.0;
  // A trimmed interval exactly one period long settles the matter without evaluating: with period
  // 360, [90, 450] is periodic. The tolerance grows with the period, so it suits degrees and
  // radians alike. Shorter pieces go on to the test of the ends.
  if (!QvFailed(m_param->GetPeriod(period)) &&
      std::fabs(GetInterval().Length() - period) < QvgMath::ZeroTolSqrt() * period) {
    return true;
  }
  // An intersection of two surfaces knows for itself whether it runs round.
  return !IsKindOf(kTypeGeomIntersectionCurve) && TestPeriodicity(tol);
}

bool QvgCurve::IsDegenerate() const {
  const QvgInterval interval = GetInterval();
  QvgVector3d at[3][2];  // what cannot be evaluated counts as one point
  for (int i = 0; i < 3; ++i) {
    Evaluate(interval.ParameterAt(i / 2.0), 1, QvgMath::TolEvalPt(), /*onExtension=*/false, at[i]);
  }
  for (const auto& here : at) {
    if (here[0].Distance(at[1][0]) >= QvgMath::ZeroTol()) return false;
    // Three equal points are not enough: a circle run through twice has its start, middle and end
    // at the same place. Its speed there shows that it moves.
    if (here[1].length() >= QvgMath::ZeroTolSqrt()) return false;
  }
  return true;
}

enum_QvStatus QvgCurve::GetBreaks(const QvgInterval& interval, bool kinksOnly,
                                  QvTArray<double>& breaks) const {
  // Entries are added only after the last step that can fail, so a failure leaves the list empty.
  breaks.ReSet();
  if (!m_param) return kStatusNullPointer;  // nobody knows of any
  QvTStructArray<QvgInterval> pieces;
  const enum_QvStatus status =
      ConvParamIntervalToAnalyticParamInterval(interval, pieces, /*keepWhole=*/false);
  if (QvFailed(status)) return status;
  QvTArray<double> analytic;
  for (const QvgInterval& piece : pieces) {
    // The pieces share one list, so a kind must append to it and not clear it.
    QV_RETURN_IF_FAILED(AnalyticGetBreaks(piece, kinksOnly, analytic));
  }
  // Chains may name one curve thousands of times, and tell the breaks of each.
  constexpr unsigned int kBreaksForEvaluation = 4;
  // The division is a whole-number one: 4000 breaks cost as much as 1000 evaluations, and fewer
  // than 4 cost nothing.
  if (!theEvaluations.Spend(analytic.GetSize() / kBreaksForEvaluation)) return kStatusSevere;

  double period = 0.0;
  const bool repeats = !QvFailed(m_param->GetPeriod(period));
  // Two values of t closer than this count as one. It is derived from the size of the numbers in
  // the interval, as rounding errors grow with them.
  const double same = QvgMath::ToleranceZero(std::fabs(interval.Min()) + interval.Length());
  // Drawn in at both sides, because kinds also report the ends of a piece and only breaks between
  // the ends are wanted.
  const QvgInterval inner(interval.Min() + same, interval.Max() - same);
  for (const double s : analytic) {
    // Solves s = A t + B for t: with A = 2 and B = 1, s = 7 gives t = 3.
    double t = (s - m_param->GetCoeffB()) / m_param->GetCoeffA();
    // Shifts t by whole periods to its first place at or after the start. For [350, 370] with
    // period 360, t = 5 becomes 365 and is kept; unshifted it would be lost.
    if (repeats) t += std::ceil((interval.Min() - t) / period) * period;
    if (inner.IsPointIn(t, /*strict=*/true)) breaks.Add(t);
  }
  // The place where s starts again is found from both sides.
  std::sort(breaks.begin(), breaks.end());
  // Relies on the sorting above, which brings near-equal values together and keeps b - a from
  // being negative. The first of each group stays, and SetSize then cuts off the leftover tail.
  double* const end = std::unique(breaks.begin(), breaks.end(),
                                  [&](double a, double b) { return b - a <= same; });
  breaks.SetSize(static_cast<int>(end - breaks.begin()));
  return kStatusOk;
}

enum_QvStatus QvgCurve::AddBreaksOf(const QvgCurve* base, const QvgInterval& interval,
                                    bool kinksOnly, QvTArray<double>& breaks) {
  if (!base) return QvReported(kStatusNullPointer);
  // GetBreaks empties the list it is given, so the base gets one of its own. Otherwise breaks
  // collected earlier would be lost.
  QvTArray<double> ofBase;
  const enum_QvStatus status = base->GetBreaks(interval, kinksOnly, ofBase);
  breaks.Append(ofBase);
  return status;
}

enum_QvStatus QvgCurve::IsOnPlane(const QvgVector3d& planePoint, const QvgVector3d& planeNormal,
                                  double tol, bool& isOnPlane) const {
  const QvgInterval interval = GetInterval();
  for (int i = 0; i <= 10; ++i) {
    QvgVector3d point, foot;
    // Takes steps of a tenth: 0.5 for [0, 5]. With extension allowed, a last t that rounding puts
    // just past the end is not clamped.
    QV_RETURN_IF_FAILED(EvaluatePoint(interval.Min() + i * (interval.Length() / 10),
                                      QvgMath::ZeroTol(), /*onExtension=*/true, point));
    QV_RETURN_IF_FAILED(QvgGeomClosestPoint_PlanePoint(planePoint, planeNormal, point, foot));
    // One point too far away settles the answer, so the remaining ones are not evaluated.
    if (point.SquareDistance(foot) > tol * tol) {
      isOnPlane = false;
      return kStatusOk;
    }
  }
  isOnPlane = true;
  return kStatusOk;
}

enum_QvStatus QvgCurve::GetAOBox(const QvgInterval& interval, QvgOrientedBox& box) const {
  QvTStructArray<QvgInterval> pieces;
  QV_RETURN_IF_FAILED(
      ConvParamIntervalToAnalyticParamInterval(interval, pieces, /*keepWhole=*/false));
  QvgOrientedBox canonical;
  for (unsigned int i = 0; i < pieces.GetSize(); ++i) {
    QvgOrientedBox piece;
    QV_RETURN_IF_FAILED(AnalyticBoundingBox(pieces[i], piece));
    QvgVector3d corners[8];
    // The first piece supplies the box itself, and later ones widen it by their corners. That is
    // enough, because a box that holds all eight corners of another holds everything inside it.
    if (i == 0) {
      canonical = piece;
    } else if (!QvFailed(piece.GetCorners(corners))) {
      for (const QvgVector3d& corner : corners) canonical.Set(corner);
    }
  }
  // The pieces are joined in canonical space and transformed once. Until here `box` is untouched,
  // so earlier failures leave it as it was.
  if (m_transform) return QvReported(m_transform->TransformAnalyticBox(canonical, nullptr, &box));
  box = canonical;
  return kStatusOk;
}

enum_QvStatus QvgCurve::GetAABox(const QvgInterval& interval, QvgBoundingBox& box) const {
  // Emptied before anything can fail, so unlike in GetAOBox the old box is gone after a failure.
  // It also keeps old contents from widening the new box.
  box.Destroy();
  QvgOrientedBox oriented;
  QvgVector3d corners[8];
  QV_RETURN_IF_FAILED(GetAOBox(interval, oriented));
  QV_RETURN_IF_FAILED(oriented.GetCorners(corners));
  // The result can be roomier than the oriented box: a square of side 2 turned by 45 degrees needs
  // about 2.83 along each axis.
  for (const QvgVector3d& corner : corners) box.Set(corner, /*extend=*/true);
  return kStatusOk;
}
