// The operations of QvgBSplineCurve that change it, or make others of it.

#include <algorithm>
#include <vector>

#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgSplineNet.h"
#include "geometry/shape/QvgGeom.h"

// ---- Cutting -----------------------------------------------------------------------------------

// A curve to cut the range out of.  Of a long one it has only the spans that the range touches:
// thousands of small faces may each need a piece of one curve with as many poles.
static Handle(Geom_BSplineCurve) stCopyToCut(const Geom_BSplineCurve& curve, double from,
                                             double to) {
  constexpr int kLong = 200;
  const int degree = curve.Degree(), size = curve.NbPoles();
  // These are the knots with their repeats, counted from 0, while OpenCASCADE counts poles from 1.
  const double* const flat = &curve.KnotSequence().First();
  const double* const end = flat + size;  // the curve runs from knot `degree` to this one
  // The span that holds `from` starts at the last knot not above it. Searching from degree + 1 up
  // to `end` keeps the index between degree and size - 1 even when `from` lies outside the curve,
  // and among equal knots it picks the last, so the span is not empty.
  const int first = static_cast<int>(std::upper_bound(flat + degree + 1, end, from) - flat) - 1;
  const int last = static_cast<int>(std::lower_bound(flat + first + 1, end, to) - flat);
  // Each span needs degree + 1 poles and shares all but one with the next. Take degree 2 and flat
  // knots 0, 0, 0, 1, 2, 3 and so on, cut from 1.5 to 2.5: first is 3, last is 5, and the 4 poles
  // 2 to 5 are copied.
  const int count = last - first + degree;
  if (size < kLong || count > size / 2) return Handle(Geom_BSplineCurve)::DownCast(curve.Copy());

  const int firstPole = first - degree + 1;  // from 1
  TColgp_Array1OfPnt poles(1, count);
  TColStd_Array1OfReal weights(1, count);
  for (int i = 1; i <= count; ++i) {
    poles(i) = curve.Pole(firstPole + i - 1);
    weights(i) = curve.Weight(firstPole + i - 1);
  }
  std::vector<double> knots;
  std::vector<int> mults;
  // The degree knots on either side come along with their own values, because they shape the basis
  // functions of the copied spans. That makes count + degree + 1 knots in all. The copy still
  // reaches past the range, and Segment does the exact cut.
  for (const double* knot = flat + first - degree; knot <= flat + last + degree; ++knot) {
    if (knots.empty() || knots.back() != *knot) {
      knots.push_back(*knot);
      mults.push_back(0);
    }
    ++mults.back();
  }
  const int knotCount = static_cast<int>(knots.size());
  // These arrays only wrap the memory of the vectors, which must live until the constructor has
  // copied it.
  return new Geom_BSplineCurve(poles, weights, TColStd_Array1OfReal(knots[0], 1, knotCount),
                               TColStd_Array1OfInteger(mults[0], 1, knotCount), degree);
}

// The work is done on a separate curve and `part` is set last, so a failure leaves it as it was.
// TrimTo relies on this when it passes m_occCurve itself.
enum_QvStatus QvgBSplineCurve::CutCopy(const QvgInterval& range,
                                       Handle(Geom_BSplineCurve)& part) const {
  // Farther apart, OpenCASCADE would take a bound for a knot near it, and cut there.
  constexpr double kTolerance = 1e-12;
  const double from = range.Min(), to = range.Max();
  if (!std::isfinite(from) || !std::isfinite(to)) return QvReported(kStatusInvalidInput);
  Handle(Geom_BSplineCurve) cut;
  QV_RETURN_IF_FAILED(QvgGuarded([&] {
    cut = stCopyToCut(*GetOccCurve(), from, to);
    cut->Segment(from, to, kTolerance);
  }));
  // Of a range next to nothing, OpenCASCADE makes a curve that lacks some of its poles.
  if (cut->NbPoles() <= cut->Degree() ||
      !QvgMath::IsEqual(cut->FirstParameter(), from) ||
      !QvgMath::IsEqual(cut->LastParameter(), to)) {
    // A cubic with 3 poles is no curve, and one whose ends are not where they were asked for would
    // give its points at wrong parameters.
    return QvReported(kStatusSevere);
  }
  part = cut;
  return kStatusOk;
}

// A bound that is this near to a knot is meant to be the knot.
static double stSnapTolerance(double t) { return 100.0 * QvgMath::ToleranceZero(t); }

enum_QvStatus QvgBSplineCurve::Trim(const QvgInterval& range) {
  return TrimTo(range, /*snap=*/true);
}

// The bounds are kept as they are, even right beside a knot, and a very short range stays a curve
// where Trim may leave a point.
enum_QvStatus QvgBSplineCurve::TrimExact(const QvgInterval& range) {
  return TrimTo(range, /*snap=*/false);
}

enum_QvStatus QvgBSplineCurve::TrimTo(const QvgInterval& range, bool snap) {
  double from = range.Min(), to = range.Max();
  // Written so that what is no number fails too.
  if (!(from < to)) return kStatusSevere;
  const QvgInterval whole = GetInterval();
  // TrimRound calls Trim again, but with pieces that lie inside the curve's own interval, so the
  // two do not call each other without end.
  if (IsPeriodic(nullptr) && !whole.IncludesTol(range, /*strict=*/false)) return TrimRound(range);

  // What sticks out of the curve is dropped: {-1, 0.5} on [0, 1] becomes {0, 0.5}.
  from = std::max(from, whole.Min());
  to = std::min(to, whole.Max());
  if (snap) {
    const double fromTol = stSnapTolerance(from), toTol = stSnapTolerance(to);
    QvTArray<double> knots;
    QV_RETURN_IF_FAILED(GetKnots(knots));
    // `to` only moves to a knot beyond `from`, so the two bounds cannot land on the same knot
    // here.
    for (const double knot : knots) {
      if (std::fabs(knot - from) < fromTol) from = knot;
      if (std::fabs(knot - to) < toTol && knot > from) to = knot;
    }
    // If moving to knots has brought the bounds almost together, the ones asked for count again,
    // and the next check decides whether they are far enough apart for a curve.
    if (fromTol + toTol > std::fabs(from - to)) {
      from = range.Min();
      to = range.Max();
    }
    if (fromTol + toTol > to - from) {
      // Too short for a curve: only its point is left.
      QvgVector3d point;
      QV_RETURN_IF_FAILED(EvaluatePoint(from, QvgMath::TolEvalPt(), /*onExtension=*/false, point));
      QvgBSplineCurve* degenerate = nullptr;
      QV_RETURN_IF_FAILED(CreateDegenerate(point, GetDim(), degenerate));
      const QvPtr<QvgBSplineCurve> taken = degenerate;
      QV_RETURN_IF_FAILED(QvgGuarded([&] { m_occCurve = taken->GetOccCurve(); }));
      return InitParam(nullptr);
    }
  }
  // The handle is both the source of the copy and the target, which works because CutCopy sets it
  // last. As on the path for a single point, InitParam has to follow the new curve.
  QV_RETURN_IF_FAILED(CutCopy({from, to}, m_occCurve));
  return InitParam(nullptr);
}

// A closed curve can also be cut over its seam, and at parameters that are whole turns away.
enum_QvStatus QvgBSplineCurve::TrimRound(const QvgInterval& range) {
  const QvgInterval whole = GetInterval();
  const double start = whole.Min(), end = whole.Max(), period = whole.Length();
  const double tol = QvgMath::ToleranceZero(period), length = range.Length();
  // More than one turn would cover a part twice, and such a range is refused. So is a length that
  // is no number.
  if (!(length <= period + tol)) return kStatusSevere;

  // Whole turns are taken off until `from` lies within the curve. On [0, 1] the range {-7.5, -6.6}
  // has floor -8, which gives from = 0.5 and to = 1.4. It is then cut as {0.5, 1} and {0, 0.4},
  // joined, and given its own parameters back.
  double from = range.Min() - std::floor((range.Min() - start) / period) * period;
  if (from - start < tol || end - from < tol) from = start;
  const double to = from + length;
  // A piece that stays clear of the seam keeps the parameters of the curve: {1.2, 1.5} on [0, 1]
  // comes out as {0.2, 0.5}. Only the ways below return to the range that was asked for.
  if (to < end - tol) return Trim({from, to});

  // From the cut to the seam, and on from there.  A piece that only a rounding leaves would become
  // a point, whose parameter is no length.
  const auto isPiece = [](double a, double b) {
    return b - a > stSnapTolerance(a) + stSnapTolerance(b);
  };
  const QvgInterval tail(start, std::min(to - period, end));
  if (!isPiece(tail.Min(), tail.Max())) {
    QV_RETURN_IF_FAILED(Trim({from, end}));
  } else if (!isPiece(from, end)) {
    QV_RETURN_IF_FAILED(Trim(tail));
  } else {
    // The tail lies at the start of the curve, which the first Trim cuts away, so the copy must be
    // made before it.
    QvgBSplineCurve rest(*this);
    QV_RETURN_IF_FAILED(Trim({from, end}));
    QV_RETURN_IF_FAILED(rest.Trim(tail));
    QV_RETURN_IF_FAILED(ConcatenateWith(&rest, nullptr));
  }
  return Reparametrize(range);
}

// ---- Knots and degree --------------------------------------------------------------------------

enum_QvStatus QvgBSplineCurve::InsertKnot(const double& t, unsigned int mult) {
  // A count of zero would insert nothing, and a knot that is not finite has no place in the order.
  // Otherwise `mult` is added to the copies the knot already has, since the last argument below is
  // true.
  if (mult == 0 || !std::isfinite(t)) return QvReported(kStatusInvalidInput);
  return Edit([&](Geom_BSplineCurve& curve) { curve.InsertKnot(t, mult, 0.0, Standard_True); });
}

// OpenCASCADE leaves the curve alone when the degree is the same, and throws when it is lower or
// above 25, which comes back as kStatusException.
enum_QvStatus QvgBSplineCurve::IncreaseDegree(unsigned int degree) {
  return Edit([&](Geom_BSplineCurve& curve) { curve.IncreaseDegree(degree); });
}

enum_QvStatus QvgBSplineCurve::Reverse() {
  QV_RETURN_IF_FAILED(Edit([](Geom_BSplineCurve& curve) { curve.Reverse(); }));
  // The interval stays, but the point at t is now the one that was at min + max - t, so remembered
  // projections no longer fit.
  return DeleteProjectPointCache();
}

enum_QvStatus QvgBSplineCurve::Reparametrize(const QvgInterval& range) {
  const QvgInterval whole = GetInterval();
  if (whole.IncludesTol(range, false) && range.IncludesTol(whole, false)) return kStatusOk;
  QvgInterval wanted = range;
  // As a sum: the difference of two numbers that were made 1e-12 apart may be less.
  if (!(range.Max() >= range.Min() + QvgMath::ZeroTol())) {
    // A curve that is one point looks the same over any interval, so it gets one of length 1. Any
    // other curve cannot be squeezed to nothing.
    if (!IsDegenerate()) return QvReported(kStatusInvalidInput);
    wanted.Init(range.Min(), range.Min() + 1.0);
  }
  if (!std::isfinite(wanted.Min()) || !std::isfinite(wanted.Max())) {
    return QvReported(kStatusInvalidInput);
  }
  QV_RETURN_IF_FAILED(Edit([&](Geom_BSplineCurve& curve) {
    // Only the distinct knots are moved. Their multiplicities and the poles stay, so the shape is
    // kept and just the parameters change.
    TColStd_Array1OfReal knots(curve.Knots());
    Knot_Array_Reparametrize(knots, wanted.Min(), wanted.Max());
    curve.SetKnots(knots);
  }));
  const bool periodic = IsPeriodic(nullptr);
  return InitParam(&periodic);
}

enum_QvStatus QvgBSplineCurve::InsertKnots(const QvgKnots& missing) {
  const int size = static_cast<int>(missing.knots.GetSize());
  // Without this, knots[0] below would reach into an empty array.
  if (size == 0) return kStatusOk;
  return Edit([&](Geom_BSplineCurve& curve) {
    const TColStd_Array1OfReal knots(missing.knots[0], 1, size);
    TColStd_Array1OfInteger mults(1, size);
    for (int i = 0; i < size; ++i) mults(i + 1) = static_cast<int>(missing.mults[i]);
    curve.InsertKnots(knots, mults, 0.0, Standard_True);
  });
}

// The order matters: knots can only be compared over the same interval, and raising the degree
// also raises the multiplicity of each knot. So the intervals come first, then the degrees, and
// the knots last.
enum_QvStatus QvgBSplineCurve::MakeCompatible(QvgBSplineCurve& other) {
  const QvgInterval own = GetInterval(), others = other.GetInterval();
  if (own.Min() != others.Min() || own.Max() != others.Max()) {
    // For [2, 5] and [0, 1] this gives [0, 1]. It has a length whenever both curves have one,
    // since both upper ends lie above the smaller start.
    const QvgInterval common(std::min(own.Min(), others.Min()), std::min(own.Max(), others.Max()));
    QV_RETURN_IF_FAILED(Reparametrize(common));
    QV_RETURN_IF_FAILED(other.Reparametrize(common));
  }
  const unsigned int degree = std::max(GetDegree(), other.GetDegree());
  if (GetDegree() < degree) QV_RETURN_IF_FAILED(IncreaseDegree(degree));
  if (other.GetDegree() < degree) QV_RETURN_IF_FAILED(other.IncreaseDegree(degree));

  QvgSplineNet net, otherNet;
  QvgKnots missing, otherMissing;
  QV_RETURN_IF_FAILED(GetNet(net));
  QV_RETURN_IF_FAILED(other.GetNet(otherNet));
  // Both lists are found before either curve changes. A cubic with a knot once and another with it
  // three times gives a list of two copies for the first and none for the second.
  net.u.FindMissing(otherNet.u, missing);
  otherNet.u.FindMissing(net.u, otherMissing);
  QV_RETURN_IF_FAILED(InsertKnots(missing));
  return other.InsertKnots(otherMissing);
}

// ---- Joining and extending ---------------------------------------------------------------------

enum_QvStatus QvgBSplineCurve::ConcatenateWith(const QvgBSplineCurve* other, const double* tol) {
  if (!other) return QvReported(kStatusNullPointer);
  QvgSplineNet net, next;
  const unsigned int degree = std::max(GetDegree(), other->GetDegree());
  QV_RETURN_IF_FAILED(GetNet(net, degree));
  QV_RETURN_IF_FAILED(other->GetNet(next, degree));

  const QvgVector3d end = net.poles[net.poles.GetSize() - 1], start = next.poles[0];
  const double largest = std::max({std::fabs(end.x), std::fabs(end.y), std::fabs(end.z),
                                   std::fabs(start.x), std::fabs(start.y), std::fabs(start.z)});
  // The tolerance grows with the coordinates, because doubles near 30000 are already about 3.6e-12
  // apart. The caller's value can widen it but not narrow it.
  const double gap = std::max(QvgMath::ToleranceZero(largest), tol ? *tol : 0.0);
  // The two nets are copies, so a gap that is too wide leaves this curve unchanged. Only the start
  // of `other` is tried, and it is never turned round.
  if (!(end.Distance(start) <= gap)) return kStatusSevere;
  QV_RETURN_IF_FAILED(net.Append(next));
  return CreateFromNet(net, GetDim(), nullptr);
}

enum_QvStatus QvgBSplineCurve::ExtendTo(const QvgInterval& range, const EQvgExtendType* type) {
  const EQvgExtendType kind = type ? *type : GetExtendType();
  const bool isCurved = kind == kExtendCurved || kind == kExtendCurvedToo;
  const bool isStraight = kind == kExtendStraight || kind == kExtendStraightToo;
  // A closed curve has no ends.
  if ((!isCurved && !isStraight) || IsPeriodic(nullptr)) return kStatusOk;

  const QvgInterval whole = GetInterval();
  // The margin keeps a rounding from adding a sliver of a span. A range inside the curve changes
  // nothing, as this function does not shorten.
  if (range.Min() < whole.Min() - QvgMath::ZeroTol()) {
    QV_RETURN_IF_FAILED(ExtendEnd(/*atEnd=*/false, range.Min(), isCurved));
  }
  if (range.Max() > whole.Max() + QvgMath::ZeroTol()) {
    QV_RETURN_IF_FAILED(ExtendEnd(/*atEnd=*/true, range.Max(), isCurved));
  }
  return kStatusOk;
}

enum_QvStatus QvgBSplineCurve::ExtendEnd(bool atEnd, double to, bool isCurved) {
  QvgSplineNet net;
  QV_RETURN_IF_FAILED(GetNet(net));
  if (isCurved) {
    // The end span can only run on by itself when its inner knot is repeated often enough to part
    // it from its neighbour. Inserting the missing copies keeps the shape but changes the poles,
    // so the net is read again.
    const unsigned int missing = net.u.CountMissingInEndSpan(atEnd);
    if (missing > 0) {
      QV_RETURN_IF_FAILED(InsertKnot(net.u.GetInnerKnot(atEnd), missing));
      QV_RETURN_IF_FAILED(GetNet(net));
    }
    net.ExtendCurved(atEnd, to);
  } else {
    const double from = atEnd ? EndParam() : StartParam();
    QvgVector3d end[2];
    QV_RETURN_IF_FAILED(Evaluate(from, 1, QvgMath::TolEvalPt(), /*onExtension=*/false, end));
    QvTStructArray<QvgVector3d> row;
    // The line goes on with the speed at the end. From parameter 1 at (1, 0, 0) with derivative
    // (2, 0, 0), extending to 1.5 puts the new pole at (2, 0, 0). At the start, to - from is
    // negative and the line runs backwards.
    row.Add(end[0] + (to - from) * end[1]);
    net.ExtendStraight(atEnd, to, row);
  }
  return CreateFromNet(net, GetDim(), nullptr);
}

// ---- Moving ------------------------------------------------------------------------------------

enum_QvStatus QvgBSplineCurve::Transform(const QvgAxis2Placement& placement,
                                         const QvgVector3d* scale) {
  // Scaling, turning and shifting the poles moves each point of the curve in the same way, so
  // weights and knots can stay. Curves that are not in 3D are kept at z = 0.
  QV_RETURN_IF_FAILED(Edit([&](Geom_BSplineCurve& curve) {
    for (int i = 1; i <= curve.NbPoles(); ++i) {
      gp_Pnt pole = QvgMovePole(curve.Pole(i), placement, scale);
      if (GetDim() != 3) pole.SetZ(0.0);
      curve.SetPole(i, pole);
    }
  }));
  return DeleteProjectPointCache();
}

enum_QvStatus QvgBSplineCurve::ProjectOnPlane(const QvgVector3d& origin, const QvgVector3d& normal,
                                              QvgCurve*& out) const {
  QvgSplineNet net;
  QV_RETURN_IF_FAILED(GetNet(net));
  // A projection onto a plane is affine, so projecting the poles projects the curve, with the same
  // weights, knots and parameters.
  for (QvgVector3d& p : net.poles) {
    QV_RETURN_IF_FAILED(QvgGeomClosestPoint_PlanePoint(origin, normal, p, p));
  }
  const bool periodic = IsPeriodic(nullptr);
  QvgBSplineCurve* projected = nullptr;
  QV_RETURN_IF_FAILED(Create(net.poles, &net.weights, net.u.knots, net.u.mults, net.u.degree,
                             GetDim(), &periodic, projected));
  out = projected;
  return kStatusOk;
}

enum_QvStatus QvgBSplineCurve::MakeQvNurb(const QvgInterval* interval,
                                          const QvgApproxParameters& settings, double& error,
                                          QvgBSplineCurve*& out) const {
  // `out` is cleared first, so that each failure below leaves the caller with no curve.
  out = nullptr;
  error = 0.0;
  QvPtr<QvgBSplineCurve> made = new QvgBSplineCurve(*this);
  if (interval) QV_RETURN_IF_FAILED(made->Trim(*interval));
  QvgSplineNet net;
  QV_RETURN_IF_FAILED(made->GetNet(net));
  if (settings.PiecewiseBezier && !net.u.IsPiecewiseBezier()) {
    if (settings.NonRational) return kStatusSevere;
    QvPtr<QvgBSplineCurve> pieces;
    // Half the tolerance is spent here, and that bound is what `error` reports, not a measured
    // distance: 5e-5 for a tolerance of 1e-4.
    QV_RETURN_IF_FAILED(made->Approximate(nullptr, settings.Tolerance / 2.0, QvOut(pieces)));
    made = pieces;
    error = settings.Tolerance / 2.0;
  }
  out = made.Release();
  return kStatusOk;
}

// ---- Arcs --------------------------------------------------------------------------------------

enum_QvStatus QvgBSplineCurve::CreateArc(const QvgVector3d& start, const QvgVector3d& startTangent,
                                         const QvgVector3d& end, const QvgVector3d& endTangent,
                                         const QvgVector3d& through, QvgBSplineCurve*& out) {
  // With the middle pole M where the tangents meet, the arc is
  //
  //     C(u) = ((1-u)^2 start + 2u(1-u) w M + u^2 end) / ((1-u)^2 + 2u(1-u) w + u^2).
  //
  // Seen from M, `through` lies before the point of the chord that divides it as (1-u)^2 : u^2.
  // That gives u, and C(u) = through then gives the weight w.
  QvgVector3d m;
  if (QvFailed(QvgGeomClosestPoint_LineLine(start, startTangent, end, endTangent, m))) {
    return QvReported(kStatusSevere);
  }
  double s = 0.0, t = 0.0;
  QV_RETURN_IF_FAILED(QvgGeomClosestPoint_LineLine(m, through - m, start, end - start, s, t));
  // On the chord t = u^2 / ((1-u)^2 + u^2), so the root of t / (1 - t) is u / (1 - u). A `through`
  // in the middle has t = 0.5, ratio 1 and u = 0.5.
  const double ratio = std::sqrt(t / (1.0 - t)), u = ratio / (ratio + 1.0);
  const QvgVector3d way = m - through;
  const double weight =
      ((1.0 - u) * (1.0 - u) * (through - start).dot(way) + u * u * (through - end).dot(way)) /
      (2.0 * u * (1.0 - u) * way.lengthSqr());
  // For a quarter circle the weight is cos(45 degrees), about 0.707. It turns negative for arcs of
  // more than half a turn, which a single piece with positive weights cannot draw. The test is
  // written so that a weight that is no number fails too.
  if (!(weight > 0.0)) return QvReported(kStatusSevere);

  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights, flatKnots;
  for (const QvgVector3d& p : {start, m, end}) poles.Add(p);
  for (const double w : {1.0, weight, 1.0}) weights.Add(w);
  for (const double knot : {0, 0, 0, 1, 1, 1}) flatKnots.Add(knot);
  return Create(poles, &weights, flatKnots, /*degree=*/2, /*dimension=*/3, nullptr, out);
}

enum_QvStatus QvgBSplineCurve::CreateQuadraticCircleSegment(const QvgAxis2Placement& placement,
                                                            double radius, double startAngle,
                                                            double endAngle, unsigned int dimension,
                                                            QvgBSplineCurve*& out) {
  // Pieces of up to a quarter turn.  The middle pole of each lies where its end tangents meet: in
  // the direction of its middle, 1 / cos(half the piece) times as far away.
  const double sweep = endAngle - startAngle, size = std::fabs(sweep);
  // One piece over half a turn would have parallel end tangents and a middle weight of cos(90
  // degrees) = 0. With at most a quarter turn each, the weights stay at 0.707 or more.
  const int pieces = size <= QvgMath::Pi_2()    ? 1
                     : size <= QvgMath::Pi()    ? 2
                     : size <= QvgMath::Pi3_2() ? 3
                                                : 4;
  // `half` keeps the sign of the sweep, so clockwise arcs work too. For 250 degrees there are 3
  // pieces, and `half` is about 41.7 degrees.
  const double half = sweep / pieces / 2.0, weight = std::cos(half);

  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights, flatKnots;
  for (int i = 0; i <= 2 * pieces; ++i) {
    const bool isMiddle = i % 2 == 1;
    // The last pole takes endAngle itself, so that the rounding of the steps does not move the
    // end.
    const double angle = i == 2 * pieces ? endAngle : startAngle + i * half;
    const double distance = isMiddle ? radius / weight : radius;
    QvgVector3d pole;
    placement.TransformPoint({distance * std::cos(angle), distance * std::sin(angle), 0.0}, pole);
    poles.Add(pole);
    weights.Add(isMiddle ? weight : 1.0);
  }
  // Inner knots are double and the outer ones triple, so each piece is a conic of its own. Two
  // pieces have 5 poles and the 8 knots 0, 0, 0, 1/2, 1/2, 1, 1, 1.
  flatKnots.Add(0.0);
  for (int i = 0; i <= pieces; ++i) {
    for (int k = 0; k < 2; ++k) flatKnots.Add(static_cast<double>(i) / pieces);
  }
  flatKnots.Add(1.0);
  const bool periodic = QvgMath::IsEqual(size, QvgMath::Pi2());
  return Create(poles, &weights, flatKnots, /*degree=*/2, dimension, &periodic, out);
}
