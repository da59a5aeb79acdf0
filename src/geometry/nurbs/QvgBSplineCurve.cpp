/*
 * Keeps a B-spline curve in one of two forms, a packed array of doubles or an OpenCASCADE curve,
 * and hands out a common view of flat knots, poles and weights whichever is in force. Creation
 * checks a net, packs it if its knots are plain, lets OpenCASCADE build or refuse it otherwise,
 * and then sets up the parametrization. Evaluation, data access and the search for breaks read
 * through the view and leave the form alone. Continuity and projection need the OpenCASCADE curve;
 * asking for it converts the packed form for good, even on a const object, so a view taken before
 * that must not be used after it. Evaluation and the heavier scans draw on a shared budget and
 * fail once it is spent.
 */
#include "geometry/nurbs/QvgBSplineCurve.h"

#include <algorithm>
#include <cfloat>
#include <memory>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgMakeOrthonormal.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/nurbs/QvgSplineBasis.h"
#include "geometry/nurbs/QvgSplineNet.h"
#include "geometry/solvers/QvgProjectPointManager.h"
#include "geometry/solvers/QvgProjectPointOnBCurve.h"
#include "geometry/solvers/QvgSortSolutions.h"

static QvgVector3d QvgFromOcc(const double* p) { return {p[0], p[1], p[2]}; }

// ---- Creation ----------------------------------------------------------------------------------

static enum_QvStatus stBuildOccCurve(const QvgSplineNet& net, unsigned int dimension,
                                     Handle(Geom_BSplineCurve)& curve) {
  // OpenCASCADE reports bad input by throwing; the guard turns that into a status, which
  // CreateFromNet uses to decide on a repair.
  return QvgGuarded([&] {
    const int size = static_cast<int>(net.poles.GetSize());
    const int knotCount = static_cast<int>(net.u.knots.GetSize());
    TColgp_Array1OfPnt poles(1, size);
    for (int i = 0; i < size; ++i) {
      const QvgVector3d& p = net.poles[i];
      // OpenCASCADE arrays made here count from 1, the net from 0. For a planar curve a stray z is
      // dropped.
      poles(i + 1).SetCoord(p.x, p.y, dimension == 3 ? p.z : 0.0);
    }
    // This array wraps the memory of the net instead of copying it, as the one for the weights
    // does. That is enough, because the curve copies both while it is constructed.
    const TColStd_Array1OfReal knots(net.u.knots[0], 1, knotCount);
    TColStd_Array1OfInteger mults(1, knotCount);
    for (int i = 0; i < knotCount; ++i) mults(i + 1) = static_cast<int>(net.u.mults[i]);
    const int degree = static_cast<int>(net.u.degree);
    if (net.weights.GetSize() > 0) {
      const TColStd_Array1OfReal weights(net.weights[0], 1, size);
      curve = new Geom_BSplineCurve(poles, weights, knots, mults, degree);
    } else {
      curve = new Geom_BSplineCurve(poles, knots, mults, degree);
    }
  });
}

// The caller's pointer changes only on success.
template <class Fill>
static enum_QvStatus stCreate(QvgBSplineCurve*& out, Fill fill) {
  // Owns the curve until release(), so one whose filling fails is deleted here.
  std::unique_ptr<QvgBSplineCurve> made;
  enum_QvStatus status = QvgGuarded([&] { made = std::make_unique<QvgBSplineCurve>(); });
  if (!QvFailed(status)) status = fill(*made);
  if (!QvFailed(status)) out = made.release();
  return status;
}

QvgBSplineCurve::QvgBSplineCurve(const QvgBSplineCurve& other)
    : QvgShapeKind(other),
      m_numbers(other.m_numbers),
      m_degree(other.m_degree),
      m_size(other.m_size) {
  // Copying the handle would share one OpenCASCADE curve, and an edit of either object would then
  // show in the other. A packed curve has a null handle and is copied through its numbers.
  if (!other.m_occCurve.IsNull()) {
    m_occCurve = Handle(Geom_BSplineCurve)::DownCast(other.m_occCurve->Copy());
  }
}

// The projector for this curve lives in a manager outside the object, so its entry has to be given
// back here.
QvgBSplineCurve::~QvgBSplineCurve() { DeleteProjectPointCache(); }

enum_QvStatus QvgBSplineCurve::Create(const QvTStructArray<QvgVector3d>& poles,
                                      const QvTArray<double>* weights,
                                      const QvTArray<double>& knots,
                                      const QvTArray<unsigned int>& mults, unsigned int degree,
                                      unsigned int dimension, const bool* periodic,
                                      QvgBSplineCurve*& out) {
  return stCreate(out, [&](QvgBSplineCurve& made) {
    return made.CreateFromData(poles, weights, knots, mults, degree, dimension, periodic);
  });
}

enum_QvStatus QvgBSplineCurve::Create(const QvTStructArray<QvgVector3d>& poles,
                                      const QvTArray<double>* weights,
                                      const QvTArray<double>& flatKnots, unsigned int degree,
                                      unsigned int dimension, const bool* periodic,
                                      QvgBSplineCurve*& out) {
  // Folding turns a flat list such as 0 0 1 1 into the distinct knots 0 1 with the multiplicities
  // 2 2, which the other overload expects.
  const QvgKnots folded = QvgKnots::FromFlat(flatKnots, degree);
  return Create(poles, weights, folded.knots, folded.mults, degree, dimension, periodic, out);
}

enum_QvStatus QvgBSplineCurve::CreateFromOCC(const Handle(Geom_BSplineCurve)& curve,
                                             unsigned int dimension, QvgBSplineCurve*& out) {
  if (curve.IsNull()) return QvReported(kStatusNullPointer);
  return stCreate(out, [&](QvgBSplineCurve& made) {
    made.m_occCurve = curve;
    if (curve->IsPeriodic()) {
      // The end of the parameter range is read at the flat knot with the index `size`. That holds
      // for a non-periodic curve only, so periodicity in the OpenCASCADE sense is removed first;
      // InitParam may bring it back as a property of the parametrization.
      QV_RETURN_IF_FAILED(made.Edit([](Geom_BSplineCurve& own) { own.SetNotPeriodic(); }));
    }
    made.SetDimension(dimension);
    return made.InitParam(nullptr);
  });
}

enum_QvStatus QvgBSplineCurve::CreateLineSegment(const QvgVector3d& start, const QvgVector3d& end,
                                                 unsigned int dimension, QvgBSplineCurve*& out) {
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> flatKnots;
  // Gives the flat knots 0 0 1 1, so the segment runs from `start` at parameter 0 to `end` at 1.
  for (int i = 0; i < 2; ++i) {
    poles.Add(i == 0 ? start : end);
    flatKnots.Add(i);
    flatKnots.Add(i);
  }
  return Create(poles, nullptr, flatKnots, /*degree=*/1, dimension, nullptr, out);
}

enum_QvStatus QvgBSplineCurve::CreateDegenerate(const QvgVector3d& point, unsigned int dimension,
                                                QvgBSplineCurve*& out) {
  // Both poles coincide, but the knots are still 0 and 1, so the parameter interval has length 1
  // and not 0.
  return CreateLineSegment(point, point, dimension, out);
}

enum_QvStatus QvgBSplineCurve::CreateFromData(const QvTStructArray<QvgVector3d>& poles,
                                              const QvTArray<double>* weights,
                                              const QvTArray<double>& knots,
                                              const QvTArray<unsigned int>& mults,
                                              unsigned int degree, unsigned int dimension,
                                              const bool* periodic) {
  // The input is copied because CreateFromNet scales the weights and may repair the net in place;
  // the caller's arrays stay as they are.
  QvgSplineNet net;
  const enum_QvStatus status = QvgGuarded([&] {
    net.u = {degree, knots, mults};
    net.poles = poles;
    if (weights) net.weights = *weights;
  });
  return QvFailed(status) ? status : CreateFromNet(net, dimension, periodic);
}

enum_QvStatus QvgBSplineCurve::CreateFromNet(QvgSplineNet& net, unsigned int dimension,
                                             const bool* periodic) {
  // The check has to come first: the steps after it index the knots and poles without looking at
  // their sizes again.
  enum_QvStatus status = net.Check(/*isSurface=*/false);
  if (QvFailed(status)) return QvReported(status);
  net.ScaleWeights();
  bool isTaken = false;
  // A plain net is packed and needs no OpenCASCADE object until someone asks for one. Any other
  // net goes on to OpenCASCADE below.
  QV_RETURN_IF_FAILED(QvgGuarded([&] { isTaken = TakeNumbers(net, dimension); }));
  if (isTaken) {
    SetDimension(dimension);
    return InitParam(periodic);
  }
  Handle(Geom_BSplineCurve) curve;
  status = stBuildOccCurve(net, dimension, curve);
  if (QvFailed(status)) {
    // A refused net is repaired and tried once more. The first attempt uses the net unrepaired, so
    // input that OpenCASCADE accepts is not altered by Repair.
    status = QvgGuarded([&] { net.Repair(); });
    if (!QvFailed(status)) status = stBuildOccCurve(net, dimension, curve);
    if (QvFailed(status)) return QvReported(status);
  }
  m_occCurve = curve;
  SetDimension(dimension);
  return InitParam(periodic);
}

// Whether OpenCASCADE takes these knots as they are, and the curve begins and ends on one.
static bool stIsPlain(const QvgKnots& u) {
  // Unsigned, so an empty knot array would wrap round; the net must have been checked before.
  const unsigned int last = u.knots.GetSize() - 1;
  for (unsigned int i = 0; i <= last; ++i) {
    if (i > 0 && TestKnotsEqual(u.knots[i - 1], u.knots[i])) return false;
    const bool isEnd = i == 0 || i == last;
    // With degree 3, the first and last knot must count 4 times and each inner one 1 to 3 times.
    if (isEnd ? u.mults[i] != u.degree + 1 : u.mults[i] < 1 || u.mults[i] > u.degree) return false;
  }
  return last > 0;
}

// False for a net that OpenCASCADE has to judge.
bool QvgBSplineCurve::TakeNumbers(const QvgSplineNet& net, unsigned int dimension) {
  if (!stIsPlain(net.u)) return false;
  // It keeps no weights that are all the same.
  const auto differ = [](double a, double b) { return std::fabs(a - b) > DBL_MIN; };
  // A common weight cancels out when the point is divided by it, so such a curve is stored as
  // non-rational. An empty weight array ends up the same way, as no neighbours differ.
  const bool isRational =
      std::adjacent_find(net.weights.begin(), net.weights.end(), differ) != net.weights.end();

  QvTArray<double> numbers;
  // There are size + degree + 1 flat knots, 3 coordinates per pole and perhaps a weight per pole.
  // A non-rational cubic with 4 poles takes 4 * 4 + 3 + 1 = 20 numbers: 8 knots and 12
  // coordinates.
  numbers.Allocate(net.poles.GetSize() * (isRational ? 5 : 4) + net.u.degree + 1);
  for (unsigned int i = 0; i < net.u.knots.GetSize(); ++i) {
    for (unsigned int k = 0; k < net.u.mults[i]; ++k) numbers.Add(net.u.knots[i]);
  }
  for (const QvgVector3d& p : net.poles) {
    numbers.Add(p.x);
    numbers.Add(p.y);
    numbers.Add(dimension == 3 ? p.z : 0.0);
  }
  if (isRational) numbers.Append(net.weights);
  // The members change only after the last step that allocates, so an exception leaves the curve
  // as it was. The handle is cleared because GetNumbers prefers it over the packed numbers.
  m_numbers = std::move(numbers);
  m_degree = static_cast<int>(net.u.degree);
  m_size = static_cast<int>(net.poles.GetSize());
  m_occCurve.Nullify();
  return true;
}

// The pointers lead into storage owned by this curve and last only until that storage is replaced,
// for instance by GetOccCurve or InitParam.
QvgBSplineCurve::Numbers QvgBSplineCurve::GetNumbers() const {
  if (!m_occCurve.IsNull()) {
    const Geom_BSplineCurve& curve = *m_occCurve;
    // A gp_Pnt is three doubles in a row, so the pole array can be read as a flat list of
    // coordinates, just like the packed form.
    return {curve.Degree(), curve.NbPoles(), &curve.KnotSequence().First(),
            curve.Poles().First().XYZ().GetData(),
            curve.IsRational() ? &curve.Weights()->First() : nullptr};
  }
  const double* const knots = m_numbers.begin();
  // The order is knots, poles, weights, as TakeNumbers wrote them. No flag says whether the curve
  // is rational: if the array stops where the poles end, there are no weights.
  const double* const poles = knots + m_size + m_degree + 1;
  const double* const end = poles + 3 * m_size;
  return {m_degree, m_size, knots, poles, end == m_numbers.end() ? nullptr : end};
}

// Converts on first use and returns the same curve afterwards. Failure is thrown, not returned, so
// callers that report a status wrap the call in QvgGuarded.
const Handle(Geom_BSplineCurve)& QvgBSplineCurve::GetOccCurve() const {
  if (m_occCurve.IsNull()) {
    QvgSplineNet net;
    Handle(Geom_BSplineCurve) curve;
    // Dimension 3 passes z through unchanged; for a planar curve TakeNumbers has already stored it
    // as 0.
    if (QvFailed(GetNet(net)) || QvFailed(stBuildOccCurve(net, /*dimension=*/3, curve))) {
      throw QvgMallocException();
    }
    m_occCurve = curve;
    // Dropped only once the new curve exists. From here on GetNumbers reads the OpenCASCADE curve.
    m_numbers = {};
  }
  return m_occCurve;
}

enum_QvStatus QvgBSplineCurve::InitParam(const bool* periodic) {
  const QvgInterval interval = GetInterval();
  const Numbers curve = GetNumbers();
  // With degree 2 and the flat knots 0 1 2 3 4 5 there are 3 poles and the curve runs from 2 to 3,
  // while the knots run from 0 to 5. Cutting to the interval makes both agree. The view in `curve`
  // is stale after the cut; the interval is a copy and stays good.
  if (curve.knots[0] != interval.Min() || curve.knots[curve.KnotCount() - 1] != interval.Max()) {
    // The curve begins and ends between its knots.
    QV_RETURN_IF_FAILED(CutCopy(interval, m_occCurve));
  }
  // A projector made for the former shape must not answer for the new one.
  QV_RETURN_IF_FAILED(DeleteProjectPointCache());
  QV_RETURN_IF_FAILED(SetParam(QvgParam1d(interval, 1.0, 0.0)));
  // A flag from the caller decides, even if it is false; the geometry is tested only without one.
  // A periodic curve then replaces the plain parametrization by one whose period is the length of
  // the interval.
  if (!(periodic ? *periodic : TestPeriodicity(nullptr))) return kStatusOk;
  return SetParam(QvgPeriodicParam1d(interval, interval.Min(), interval.Length()));
}

enum_QvStatus QvgBSplineCurve::DeleteProjectPointCache() const {
  // A negative index means that no projector is registered for this curve.
  if (m_projectCacheIndex < 0) return kStatusOk;
  return QvReported(ProjectPointManagerOnBCurve()->DeleteFromIndex(m_projectCacheIndex));
}

// ---- Data --------------------------------------------------------------------------------------

unsigned int QvgBSplineCurve::NbCtrlPt() const { return GetNumbers().size; }
unsigned int QvgBSplineCurve::GetDegree() const { return GetNumbers().degree; }
bool QvgBSplineCurve::IsRational() const { return GetNumbers().weights != nullptr; }
double QvgBSplineCurve::StartParam() const {
  const Numbers curve = GetNumbers();
  // A point needs degree + 1 poles, which are complete from this knot up to the one with the index
  // `size`. A cubic with 5 poles and the knots 0 0 0 0 0.5 1 1 1 1 runs from knots[3] = 0 to
  // knots[5] = 1.
  return curve.knots[curve.degree];
}
double QvgBSplineCurve::EndParam() const {
  const Numbers curve = GetNumbers();
  return curve.knots[curve.size];
}
QvgInterval QvgBSplineCurve::GetInterval() const { return {StartParam(), EndParam()}; }

// The parametrization has the first say. The geometry is looked at only for a tolerance above
// ZeroTol, so a null `tol` asks just for what InitParam or a later SetParam has stored.
bool QvgBSplineCurve::IsPeriodic(const double* tol) const {
  const QvgParam1d* param = GetParam();
  if (param && param->IsPeriodic()) return true;
  return tol && *tol > QvgMath::ZeroTol() && TestPeriodicity(tol);
}

unsigned int QvgBSplineCurve::NbKnots() const {
  const Numbers curve = GetNumbers();
  unsigned int count = 1;
  // Repeated knots are exact copies of one value, so an exact comparison is enough. The first knot
  // is counted in advance.
  for (int i = 1; i < curve.KnotCount(); ++i) count += curve.knots[i] != curve.knots[i - 1];
  return count;
}

enum_QvStatus QvgBSplineCurve::GetKnots(QvTArray<double>& knots) const {
  return QvgGuarded([&] {
    const Numbers curve = GetNumbers();
    // Collected apart and moved at the end, so the caller's array keeps its content if this fails.
    QvTArray<double> read;
    for (int i = 0; i < curve.KnotCount(); ++i) {
      if (i == 0 || curve.knots[i] != curve.knots[i - 1]) read.Add(curve.knots[i]);
    }
    knots = std::move(read);
  });
}

enum_QvStatus QvgBSplineCurve::GetMult(QvTArray<unsigned int>& mults) const {
  return QvgGuarded([&] {
    const Numbers curve = GetNumbers();
    QvTArray<unsigned int> read;
    // `first` marks the start of a run of equal knots and `i` goes to its end. The flat knots 0 0
    // 0 1 2 2 2 give 3, 1 and 3, in the order in which GetKnots lists 0, 1 and 2.
    for (int i = 0, first = 0; i < curve.KnotCount(); first = i) {
      while (i < curve.KnotCount() && curve.knots[i] == curve.knots[first]) ++i;
      read.Add(i - first);
    }
    mults = std::move(read);
  });
}

enum_QvStatus QvgBSplineCurve::GetCtrlPt(QvTStructArray<QvgVector3d>& poles) const {
  return QvgGuarded([&] {
    const Numbers curve = GetNumbers();
    QvTStructArray<QvgVector3d> read;
    read.Allocate(curve.size);
    for (int i = 0; i < curve.size; ++i) read.Add(QvgFromOcc(curve.poles + 3 * i));
    poles = std::move(read);
  });
}

enum_QvStatus QvgBSplineCurve::GetWeight(QvTArray<double>& weights) const {
  return QvgGuarded([&] {
    const Numbers curve = GetNumbers();
    // An empty array tells the caller that the curve is not rational.
    weights = curve.weights ? QvTArray<double>(curve.size, curve.weights) : QvTArray<double>();
  });
}

enum_QvStatus QvgBSplineCurve::GetData(QvTStructArray<QvgVector3d>& poles,
                                       QvTArray<double>& weights, QvTArray<double>& knots,
                                       QvTArray<unsigned int>& mults, unsigned int& degree,
                                       unsigned int& dimension, bool& periodic) const {
  // The outputs are filled one after another, so after a failure the earlier ones may already hold
  // new data.
  QV_RETURN_IF_FAILED(GetCtrlPt(poles));
  QV_RETURN_IF_FAILED(GetWeight(weights));
  QV_RETURN_IF_FAILED(GetKnots(knots));
  QV_RETURN_IF_FAILED(GetMult(mults));
  degree = GetDegree();
  dimension = GetDim();
  periodic = IsPeriodic(nullptr);
  return kStatusOk;
}

enum_QvStatus QvgBSplineCurve::GetNet(QvgSplineNet& net, unsigned int degree) const {
  // Asking for a higher degree raises a copy and leaves this curve alone. A lower one is ignored
  // and gives the net as it is.
  if (degree > GetDegree()) {
    QvgBSplineCurve raised(*this);
    QV_RETURN_IF_FAILED(raised.IncreaseDegree(degree));
    return raised.GetNet(net);
  }
  unsigned int dimension = 0;
  bool periodic = false;
  return GetData(net.poles, net.weights, net.u.knots, net.u.mults, net.u.degree, dimension,
                 periodic);
}

// ---- Evaluation --------------------------------------------------------------------------------

constexpr unsigned int kMaxOrder = 4;
// The stack arrays of the evaluation have room for kMaxDegree + 1 points, so no curve may have a
// higher degree. OpenCASCADE sets the same limit.
constexpr int kMaxDegree = 25;

// Points with their weight as the last coordinate, already multiplied by it; or plain points.
template <int kSize>
struct stCoordinates {
  double c[kSize];
};

// The value at u of a spline that has the points `local` on the span of u.  `knots` points to the
// lower end of that span.
//
// De Boor's algorithm: each round replaces neighbours by the point between them that divides their
// common support as u does, until one is left.
template <int kSize>
static stCoordinates<kSize> stDeBoor(const stCoordinates<kSize>* local, const double* knots,
                                     int degree, double u) {
  // A working copy, because stDerive still needs the points in `local` for its differences.
  stCoordinates<kSize> x[kMaxDegree + 1];
  std::copy(local, local + degree + 1, x);
  for (int r = 1; r <= degree; ++r) {
    // Runs downwards so that x[i - 1] still holds the value of the previous round.
    for (int i = degree; i >= r; --i) {
      // The indices of the lower knots go from 1 - degree to 0 and those of the upper ones from 1
      // to degree. Both sides enclose the span, so the divisor is not zero as long as the span has
      // a length. For degree 2 on the knots 0 0 0 1 1 1 at u = 0.5 each factor is 0.5, which gives
      // p0/4 + p1/2 + p2/4.
      const double from = knots[i - degree];
      const double a = (u - from) / (knots[i - r + 1] - from);
      for (int k = 0; k < kSize; ++k) x[i].c[k] = a * x[i].c[k] + (1.0 - a) * x[i - 1].c[k];
    }
  }
  return x[degree];
}

// The derivatives 0 to `order` of the span.  That of a spline is again one, a degree lower, whose
// points are the differences of the old ones over the width of their common support.
template <int kSize>
static void stDerive(stCoordinates<kSize>* local, const double* knots, int degree, double u,
                     unsigned int order, stCoordinates<kSize>* out) {
  // Must come before the loop, which overwrites `local` with the points of one derivative after
  // another.
  out[0] = stDeBoor(local, knots, degree, u);
  for (unsigned int k = 1; k <= order; ++k, --degree) {
    // The spline is constant by now, so this and the higher derivatives are zero. A straight
    // segment gets here at k = 2.
    if (degree == 0) {
      std::fill(out + k, out + order + 1, stCoordinates<kSize>());
      return;
    }
    for (int i = 0; i < degree; ++i) {
      const double factor = degree / (knots[i + 1] - knots[i - degree + 1]);
      for (int c = 0; c < kSize; ++c) {
        // Works in place: `i` rises, so local[i + 1] is still a point of the higher degree. For a
        // segment on the knots 0 0 1 1 the factor is 1 and the derivative p1 - p0.
        local[i].c[c] = (local[i + 1].c[c] - local[i].c[c]) * factor;
      }
    }
    out[k] = stDeBoor(local, knots, degree - 1, u);
  }
}

// Reads the curve in place: this is the innermost step of meshing and projecting.
void QvgBSplineCurve::EvaluateNumbers(const Numbers& curve, double u, unsigned int order,
                                      QvgVector3d* out) {
  const int degree = curve.degree, size = curve.size;
  const double* const flat = curve.knots;

  // On an inner knot the span before it counts.
  u = std::min(std::max(u, flat[degree]), flat[size]);
  // Searches the inner knots only, so the span stays within the curve at both ends. With degree 2,
  // 4 poles and the knots 0 0 0 1 2 2 2, u = 1 yields the span from 0 to 1 and the poles 0 to 2; u
  // = 1.5 yields the span from 1 to 2 and the poles 1 to 3.
  const double* const knots = std::lower_bound(flat + degree + 1, flat + size, u) - 1;
  const std::ptrdiff_t first = knots - flat - degree;
  const double* const pole = curve.poles + 3 * first;

  if (!curve.weights) {
    stCoordinates<3> local[kMaxDegree + 1], derivatives[kMaxOrder + 1];
    int i = 0;
    do {
      const double* const p = pole + 3 * i;
      local[i] = {p[0], p[1], p[2]};
    } while (++i <= degree);
    stDerive(local, knots, degree, u, order, derivatives);
    for (unsigned int k = 0; k <= order; ++k) {
      out[k].set(derivatives[k].c[0], derivatives[k].c[1], derivatives[k].c[2]);
    }
    return;
  }

  stCoordinates<4> local[kMaxDegree + 1], derivatives[kMaxOrder + 1];
  int i = 0;
  do {
    const double* const p = pole + 3 * i;
    const double w = curve.weights[first + i];
    local[i] = {w * p[0], w * p[1], w * p[2], w};
  } while (++i <= degree);
  stDerive(local, knots, degree, u, order, derivatives);
  // The point is C = A / w, so that A = w C.  Its k-th derivative is the sum of the products
  // binomial(k, i) w(i) C(k - i), of which only C(k) is unknown.
  const double w = derivatives[0].c[3];
  for (unsigned int k = 0; k <= order; ++k) {
    QvgVector3d sum(derivatives[k].c[0], derivatives[k].c[1], derivatives[k].c[2]);
    double binomial = 1.0;
    // The binomial is carried on from the previous term; for k = 3 it runs through 3, 3 and 1. The
    // values out[k - i] are ready because k rises.
    for (unsigned int i = 1; i <= k; ++i) {
      binomial = binomial * (k - i + 1) / i;
      sum -= binomial * derivatives[i].c[3] * out[k - i];
    }
    out[k] = sum / w;
  }
}

enum_QvStatus QvgBSplineCurve::Evaluate(double t, unsigned int order, double, bool onExtension,
                                        QvgVector3d* out, bool, bool) const {
  // The arrays in EvaluateNumbers hold the derivatives 0 to kMaxOrder.
  if (order > kMaxOrder) return QvReported(kStatusSevere);
  const double u = ConvParamToAnalyticParam(t);
  // Has to precede the clamping and the search for the span, which cannot order a NaN.
  if (!std::isfinite(u)) return QvReported(kStatusInvalidInput);
  const Numbers numbers = GetNumbers();
  const unsigned int cost = QvgCostOfSplinePoint(numbers.degree, numbers.degree);
  if (!theEvaluations.Spend(cost)) return kStatusSevere;
  // Signed: negative before the start, positive after the end, zero inside. Without extension it
  // stays zero, and EvaluateNumbers clamps an outside parameter to the nearer end.
  const double beyond = onExtension ? u - GetInterval().ClosestPoint(u) : 0.0;
  if (beyond == 0.0) {
    EvaluateNumbers(numbers, u, order, out);
    return kStatusOk;
  }
  // The curve goes on along the tangent, at the speed that it has at the end.
  QvgVector3d end[2];
  // `u` lies outside, so the clamping delivers the point and the first derivative at the nearer
  // end.
  EvaluateNumbers(numbers, u, 1, end);
  out[0] = end[0] + beyond * end[1];
  if (order > 0) out[1] = end[1];
  // The extension is linear in the parameter, so its higher derivatives vanish.
  for (unsigned int k = 2; k <= order; ++k) out[k] = QvgVector3d();
  return kStatusOk;
}

enum_QvStatus QvgBSplineCurve::EvaluatePoint(double t, double tol, bool onExtension,
                                             QvgVector3d& point, bool) const {
  return Evaluate(t, 0, tol, onExtension, &point);
}

// Whether the direction jumps at a pole that the curve runs through.  Many smooth curves are stored
// as pieces that only touch.
static bool stIsKink(const double* pole) {
  // Reads the poles on either side as well, so `pole` must be neither the first nor the last one.
  const QvgVector3d at(pole[0], pole[1], pole[2]);
  const QvgVector3d in = at - QvgVector3d(pole[-3], pole[-2], pole[-1]);
  const QvgVector3d out = QvgVector3d(pole[3], pole[4], pole[5]) - at;
  constexpr double kStraight = 1e-5;
  // `*` is the cross product, so the test compares the sine of the angle with 1e-5. The dot
  // product rules out a reversal, whose sine is zero too. If two neighbouring poles coincide, it
  // is zero and the pole counts as a kink.
  return !(in.dot(out) > 0.0 && (in * out).length() <= kStraight * in.length() * out.length());
}

// For a look at each pole or knot: thousands of curves may be made of one spline.
static bool stPayForLooks(std::ptrdiff_t count) {
  constexpr int kLooksForEvaluation = 20;
  // Whole division: 45 looks cost 2 evaluations, fewer than 20 cost nothing.
  return theEvaluations.Spend(count / kLooksForEvaluation);
}

enum_QvStatus QvgBSplineCurve::AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                                 QvTArray<double>& breaks) const {
  const Numbers curve = GetNumbers();
  // The lower bound here and the upper bound below include knots that lie exactly on the ends of
  // the interval.
  const double* knot =
      std::lower_bound(curve.knots, curve.knots + curve.KnotCount(), interval.Min());
  const double* const last =
      std::upper_bound(knot, curve.knots + curve.KnotCount(), interval.Max());
  if (!stPayForLooks(last - knot)) return kStatusSevere;
  while (knot != last) {
    const double* next = knot + 1;
    while (next != last && *next == *knot) ++next;
    // With degree 2 and the knots 0 0 0 1 1 2 2 2, the knot 1 starts at index 3 and belongs to
    // pole 2 of 0 to 4. The first knot gives -1 and the last one 4, which count as ends, so
    // stIsKink is not called without neighbours.
    const std::ptrdiff_t pole = knot - curve.knots - 1;
    // Where the knot counts often enough, the curve runs through that pole.
    const bool isEnd = pole <= 0 || pole + 1 >= curve.size;
    // With degree 1 each knot counts as a corner, even where the polyline runs straight on.
    const bool isCorner = next - knot >= curve.degree &&
                          (curve.degree <= 1 || isEnd || stIsKink(curve.poles + 3 * pole));
    // Breaks are appended; what the caller already has in the array stays.
    if (!kinksOnly || isCorner) breaks.Add(*knot);
    knot = next;
  }
  return kStatusOk;
}

enum_QvStatus QvgBSplineCurve::Continuity(int& continuity) const {
  // The number is the GeomAbs_Shape value, not a count of derivatives: C0 is 0, G1 is 1, C1 is 2.
  // Asking for it converts a packed curve.
  return QvgGuarded([&] { continuity = GetOccCurve()->Continuity(); });
}

// Compares the poles with their mean instead of sampling the curve, so it says whether they all
// shrink to one point within the tolerance. If they cannot be read, the answer is false.
bool QvgBSplineCurve::IsDegenerate() const {
  QvTStructArray<QvgVector3d> poles;
  if (QvFailed(GetCtrlPt(poles))) return false;
  QvgVector3d centre;
  for (const QvgVector3d& p : poles) centre += p;
  centre /= poles.GetSize();
  return std::all_of(poles.begin(), poles.end(), [&](const QvgVector3d& p) {
    return p.SquareDistance(centre) <= QvgMath::ZeroTolSq();
  });
}

// ---- Boxes -------------------------------------------------------------------------------------

// The parts of a closed curve that make up a range over its seam; false for any other range.
static bool stFindPiecesOverSeam(const QvgBSplineCurve& curve, const QvgInterval& range,
                                 QvTStructArray<QvgInterval>& pieces) {
  // If the conversion fails the answer is false too, and the caller treats the range like an
  // ordinary one.
  return curve.IsPeriodic() && !curve.GetInterval().IncludesTol(range, /*strict=*/false) &&
         !QvFailed(curve.GetParam()->ConvIntervalToAnalyticPieces(range, pieces));
}

// Finds points whose hull holds the curve over the range: the poles of the whole curve or of a cut
// part, or a single point where the range has no length.
enum_QvStatus QvgBSplineCurve::CollectBoxPoints(const QvgInterval& range,
                                                QvTStructArray<QvgVector3d>& points) const {
  const QvgInterval whole = GetInterval();
  const auto addPoint = [&](double t) {
    QvgVector3d point;
    QV_RETURN_IF_FAILED(EvaluatePoint(t, QvgMath::ZeroTol(), /*onExtension=*/true, point));
    points.Add(point);
    return kStatusOk;
  };
  QvTStructArray<QvgInterval> pieces;
  if (stFindPiecesOverSeam(*this, range, pieces)) {
    for (const QvgInterval& piece : pieces) {
      // A separate array is needed because the call may end in GetCtrlPt, which replaces the
      // content of its output; the points of earlier pieces would be lost.
      QvTStructArray<QvgVector3d> ofPiece;
      QV_RETURN_IF_FAILED(CollectBoxPoints(piece, ofPiece));
      points.Append(ofPiece);
    }
    return kStatusOk;
  }
  if (std::fabs(range.Min() - range.Max()) < QvgMath::ZeroTol()) return addPoint(range.Min());

  const double from = whole.ClosestPoint(range.Min()), to = whole.ClosestPoint(range.Max());
  // A range wholly outside the curve shrinks to the nearer end here, and that end point stands for
  // it.
  if (std::fabs(from - to) < QvgMath::ZeroTol()) return addPoint(from);
  if (!stPayForLooks(GetNumbers().size)) return kStatusSevere;
  // Saves the copy and the cutting when the range is the whole curve.
  if (std::fabs(whole.Min() - range.Min()) <= QvgMath::ZeroTol() &&
      std::fabs(whole.Max() - range.Max()) <= QvgMath::ZeroTol()) {
    return GetCtrlPt(points);
  }
  constexpr int kLooksForCut = 10;  // the copy is as long as the whole at first
  // Paid on top of the looks above. For 100 poles this is 1000 looks, or 50 evaluations.
  if (!stPayForLooks(kLooksForCut * std::ptrdiff_t{GetNumbers().size})) return kStatusSevere;
  Handle(Geom_BSplineCurve) part;
  QV_RETURN_IF_FAILED(CutCopy({from, to}, part));
  return QvgGuarded([&] {
    for (const gp_Pnt& pole : part->Poles()) points.Add(QvgFromOcc(pole));
  });
}

enum_QvStatus QvgBSplineCurve::GetAABox(const QvgInterval& range, QvgBoundingBox& box) const {
  // The curve runs between its control points.
  QvTStructArray<QvgVector3d> points;
  QV_RETURN_IF_FAILED(CollectBoxPoints(range, points));
  // Reset only after the points are there, so a failure leaves the caller's box as it was.
  box.Destroy();
  for (const QvgVector3d& p : points) box.Set(p, /*extend=*/true);
  return kStatusOk;
}

enum_QvStatus QvgBSplineCurve::GetAOBox(const QvgInterval& range, QvgOrientedBox& box) const {
  QvTStructArray<QvgVector3d> points;
  // Unlike in GetAABox, the box is reset first, even if collecting the points then fails.
  box.Destroy();
  QV_RETURN_IF_FAILED(CollectBoxPoints(range, points));
  // Along the chord, and towards a point in the middle.
  const unsigned int size = points.GetSize();
  const QvgVector3d last = points[size - 1];
  // With 5 points the middle one is points[2], with 4 it is points[1].
  QvgVector3d x = last - points[0], y = last - points[(size + 1) / 2 - 1];
  // A closed curve has no chord and a straight one no second direction. In both cases no axes are
  // set here.
  if (x.lengthSqr() > QvgMath::ZeroTol() && !QvFailed(QvgMakeOrthonormal(x, y))) {
    QV_RETURN_IF_FAILED(box.SetAxis(x, y, x * y));
  }
  for (const QvgVector3d& p : points) box.Set(p);
  return kStatusOk;
}

// ---- Projection --------------------------------------------------------------------------------

static enum_QvStatus stProjectOverSeam(const QvgBSplineCurve& curve, const QvgInterval& interval,
                                       const QvTStructArray<QvgInterval>& pieces,
                                       const QvgVector3d& point, bool closestOnly,
                                       const double* distance, double tol,
                                       QvTStructArray<QvgProjPtOnCrv>& results,
                                       const double* limit) {
  // Scaled with the length of the interval, as parameters have no fixed unit.
  const double same = QvgMath::ZeroTolSqrt() * interval.Length();
  double start = interval.Min();  // of the piece, in the interval
  for (const QvgInterval& piece : pieces) {
    QvTStructArray<QvgProjPtOnCrv> found;
    QV_RETURN_IF_FAILED(curve.ProjectPoint(piece, point, closestOnly, distance, tol,
                                           /*onExtension=*/false, found, limit));
    for (QvgProjPtOnCrv& foot : found) {
      // Moves the foot from the range of the piece into that of the caller. On a closed curve from
      // 0 to 360, the interval 350 to 370 has the pieces 350 to 360 and 0 to 10; a foot at 4 in
      // the second becomes 4 + 360 - 0 = 364.
      foot.parameter += start - piece.Min();
      // One on the seam is found from both sides.
      const bool isKnown = std::any_of(results.begin(), results.end(), [&](const auto& other) {
        return std::fabs(other.parameter - foot.parameter) < same;
      });
      if (!isKnown) results.Add(foot);
    }
    start += piece.Length();
  }
  QV_RETURN_IF_FAILED(QvgSortSolutions(results));
  unsigned int count = results.GetSize();
  // Each piece has delivered its own closest feet, so those of the farther piece have to go. The
  // sorting before puts them at the end.
  while (closestOnly && count > 1 && results[count - 1].distance > results[0].distance + tol) {
    --count;
  }
  results.SetSize(static_cast<int>(count));
  return kStatusOk;
}

enum_QvStatus QvgBSplineCurve::ProjectPoint(const QvgInterval& interval, const QvgVector3d& point,
                                            bool closestOnly, const double* distance, double tol,
                                            bool onExtension,
                                            QvTStructArray<QvgProjPtOnCrv>& results,
                                            const double* limit) const {
  results.ReSet();
  QvTStructArray<QvgInterval> pieces;
  if (!onExtension && stFindPiecesOverSeam(*this, interval, pieces)) {
    return stProjectOverSeam(*this, interval, pieces, point, closestOnly, distance, tol, results,
                             limit);
  }
  QvPtr<QvgProjectPointOnBCurve> projector;
  // Fills m_occCurve, which the next call reads directly. The guard is needed because the
  // conversion may throw.
  QV_RETURN_IF_FAILED(QvgGuarded([&] { GetOccCurve(); }));
  QV_RETURN_IF_FAILED(QvgGetProjector(ProjectPointManagerOnBCurve(), this, m_projectCacheIndex,
                                      m_occCurve, projector));
  const QvgInterval* range = onExtension ? nullptr : &interval;
  const bool isFar = distance && *distance != 0.0;
  if (closestOnly && !(onExtension && isFar)) {
    QV_RETURN_IF_FAILED(projector->ComputeMinima(point, tol, range, distance, limit, results));
  } else {
    QV_RETURN_IF_FAILED(
        projector->ComputeLocalExtrema(point, tol, range, distance, limit, results));
  }
  // Without extension the feet on the curve itself are the whole answer.
  if (!onExtension) return QvgSortSolutions(results);

  // A distance of exactly zero asks for feet that touch the point, so those on the extensions must
  // lie within `tol`. Otherwise they are taken at any distance.
  const bool mustTouch = closestOnly && distance && !isFar;
  QV_RETURN_IF_FAILED(AddFeetBeyondEnds(point, mustTouch ? tol : DBL_MAX, results));
  QV_RETURN_IF_FAILED(QvgSortSolutions(results));
  if (!closestOnly || mustTouch) return kStatusOk;
  unsigned int nearest = 0;
  // Keeps all feet that are as near as the first within `tol`: of the distances 2, 2 and 3.5 two
  // remain. An empty result ends the loop before results[0] is read.
  while (nearest < results.GetSize() && results[nearest].distance <= results[0].distance + tol) {
    ++nearest;
  }
  results.SetSize(static_cast<int>(nearest));
  return kStatusOk;
}

// The straight lines on which the curve goes on have a foot each, unless that lies before the end.
enum_QvStatus QvgBSplineCurve::AddFeetBeyondEnds(const QvgVector3d& point, double maxDistance,
                                                 QvTStructArray<QvgProjPtOnCrv>& results) const {
  // A periodic curve has no ends to go on from.
  if (IsPeriodic(nullptr)) return kStatusOk;
  for (const bool atEnd : {false, true}) {
    const double end = atEnd ? EndParam() : StartParam();
    QvgVector3d d[2];
    QV_RETURN_IF_FAILED(Evaluate(end, 1, QvgMath::TolEvalPt(), /*onExtension=*/true, d));
    // Without a tangent there is no line to project on. Written as a negation so that a NaN is
    // skipped too.
    if (!(d[1].lengthSqr() > QvgMath::ZeroTol())) continue;
    // Measured in the parameter, not in length, so that it can be added to `end`. With d[0] at the
    // origin, d[1] = (2, 0, 0) and the point (6, 1, 0), it is 12 / 4 = 3: the foot is (6, 0, 0) at
    // a distance of 1.
    const double beyond = (point - d[0]).dot(d[1]) / d[1].lengthSqr();
    // Zero is left out as well, since that foot is the end point of the curve itself.
    if (atEnd ? !(beyond > 0.0) : !(beyond < 0.0)) continue;
    QvgProjPtOnCrv foot;
    foot.parameter = end + beyond;
    foot.derivatives[0] = d[0] + beyond * d[1];
    foot.distance = foot.Point().Distance(point);
    if (foot.distance < maxDistance) results.Add(foot);
  }
  return kStatusOk;
}
