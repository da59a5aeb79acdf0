/*
 * Keeps an OpenCASCADE B-spline surface in non-periodic form, builds it from poles, weights and
 * knots, evaluates it, and finds normals, boxes and projections. Creation checks and scales the
 * net, repairs it if the kernel refuses it, and ends in InitParam, which cuts the surface to its
 * range and sets the parameter mappings. Whether a direction closes is kept in m_periodic and in
 * those mappings, through which Evaluate passes its parameters. Evaluate and reads of the poles
 * draw on the budget theEvaluations and fail once it is spent. A manager keeps the projector under
 * m_projectCacheIndex, so replacing the surface must also drop that entry.
 */
#include "geometry/nurbs/QvgBSplineSurface.h"

#include <BndLib_AddSurface.hxx>
#include <Bnd_Box.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <algorithm>
#include <memory>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/nurbs/QvgSplineBasis.h"
#include "geometry/nurbs/QvgSplineNet.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/solvers/QvgLocalPointSolve.h"
#include "geometry/solvers/QvgProjectPointManager.h"
#include "geometry/solvers/QvgProjectPointOnBSurface.h"
#include "geometry/solvers/QvgSortSolutions.h"

// ---- Creation ----------------------------------------------------------------------------------

static TColStd_Array1OfInteger stOccMults(const QvgKnots& direction) {
  TColStd_Array1OfInteger mults(1, static_cast<int>(direction.mults.GetSize()));
  for (int i = 1; i <= mults.Upper(); ++i) mults(i) = static_cast<int>(direction.mults[i - 1]);
  return mults;
}

// The poles come row by row, with v running fastest: in a net of 3 rows and 4 columns pole 5 goes
// to (2, 2). The kernel's constructors throw on knots or multiplicities that they do not accept;
// QvgGuarded turns that into a status, and `surface` stays as it was.
static enum_QvStatus stBuildOccSurface(const QvgSplineNet& net,
                                       Handle(Geom_BSplineSurface)& surface) {
  return QvgGuarded([&] {
    const int rows = static_cast<int>(net.CountRows());
    const int columns = static_cast<int>(net.CountColumns());
    TColgp_Array2OfPnt poles(1, rows, 1, columns);
    for (int i = 0, k = 0; i < rows; ++i) {
      for (int j = 0; j < columns; ++j, ++k) {
        poles(i + 1, j + 1).SetCoord(net.poles[k].x, net.poles[k].y, net.poles[k].z);
      }
    }
    // These arrays refer to the memory of the net and copy nothing, so the net has to stay
    // unchanged until the kernel has made its own copies. Referring to entry 0 needs lists that
    // are not empty.
    const TColStd_Array1OfReal uKnots(net.u.knots[0], 1, static_cast<int>(net.u.knots.GetSize()));
    const TColStd_Array1OfReal vKnots(net.v.knots[0], 1, static_cast<int>(net.v.knots.GetSize()));
    const TColStd_Array1OfInteger uMults = stOccMults(net.u), vMults = stOccMults(net.v);
    const int uDegree = static_cast<int>(net.u.degree), vDegree = static_cast<int>(net.v.degree);
    if (net.weights.GetSize() > 0) {
      const TColStd_Array2OfReal weights(net.weights[0], 1, rows, 1, columns);
      surface =
          new Geom_BSplineSurface(poles, weights, uKnots, vKnots, uMults, vMults, uDegree, vDegree);
    } else {
      surface = new Geom_BSplineSurface(poles, uKnots, vKnots, uMults, vMults, uDegree, vDegree);
    }
  });
}

// The caller's pointer changes only on success.
template <class Fill>
static enum_QvStatus stCreate(QvgBSplineSurface*& out, Fill fill) {
  // The unique_ptr owns the surface until the last step has gone well, so a failure on the way
  // destroys it. `fill` is not called when even the empty surface could not be made.
  std::unique_ptr<QvgBSplineSurface> made;
  enum_QvStatus status = QvgGuarded([&] { made = std::make_unique<QvgBSplineSurface>(); });
  if (!QvFailed(status)) status = fill(*made);
  if (!QvFailed(status)) out = made.release();
  return status;
}

// Makes a deep copy, so that edits of one surface do not show in the other; an empty surface has
// nothing to copy. m_projectCacheIndex is not taken over here: with a common index, the destructor
// of one surface would drop the projector of the other.
QvgBSplineSurface::QvgBSplineSurface(const QvgBSplineSurface& other)
    : QvgShapeKind(other), m_periodic{other.m_periodic[0], other.m_periodic[1]} {
  if (!other.m_occSurface.IsNull()) {
    m_occSurface = Handle(Geom_BSplineSurface)::DownCast(other.m_occSurface->Copy());
  }
}

QvgBSplineSurface::~QvgBSplineSurface() { DeleteProjectPointCache(); }

// Null weights make a surface without weights. For the periodic flags a null pointer and a pointer
// to false do the same: the surface looks for itself when asked. True is taken at its word and not
// tested.
enum_QvStatus QvgBSplineSurface::Create(const QvTStructArray<QvgVector3d>& poles,
                                        const QvTArray<double>* weights,
                                        const QvTArray<double>& uKnots,
                                        const QvTArray<double>& vKnots,
                                        const QvTArray<unsigned int>& uMults,
                                        const QvTArray<unsigned int>& vMults, unsigned int uDegree,
                                        unsigned int vDegree, const bool* uPeriodic,
                                        const bool* vPeriodic, QvgBSplineSurface*& out) {
  return stCreate(out, [&](QvgBSplineSurface& made) {
    return made.CreateFromData(poles, weights, uKnots, vKnots, uMults, vMults, uDegree, vDegree,
                               uPeriodic, vPeriodic);
  });
}

enum_QvStatus QvgBSplineSurface::Create(const QvTStructArray<QvgVector3d>& poles,
                                        const QvTArray<double>* weights,
                                        const QvTArray<double>& uFlatKnots,
                                        const QvTArray<double>& vFlatKnots, unsigned int uDegree,
                                        unsigned int vDegree, const bool* uPeriodic,
                                        const bool* vPeriodic, QvgBSplineSurface*& out) {
  const QvgKnots u = QvgKnots::FromFlat(uFlatKnots, uDegree);
  const QvgKnots v = QvgKnots::FromFlat(vFlatKnots, vDegree);
  return Create(poles, weights, u.knots, v.knots, u.mults, v.mults, uDegree, vDegree, uPeriodic,
                vPeriodic, out);
}

enum_QvStatus QvgBSplineSurface::CreateFromOCC(const Handle(Geom_BSplineSurface)& surface,
                                               QvgBSplineSurface*& out) {
  if (surface.IsNull()) return QvReported(kStatusNullPointer);
  return stCreate(out, [&](QvgBSplineSurface& made) {
    made.m_occSurface = surface;
    // The evaluation indexes the poles without wrapping round, so the kernel's periodic form has
    // to go. That the surface closes is found again from its shape, when InitParam asks
    // IsPeriodic.
    if (surface->IsUPeriodic() || surface->IsVPeriodic()) {
      QV_RETURN_IF_FAILED(made.Edit([](Geom_BSplineSurface& own) {
        own.SetUNotPeriodic();
        own.SetVNotPeriodic();
      }));
    }
    return made.InitParam();
  });
}

enum_QvStatus QvgBSplineSurface::CreateFromData(
    const QvTStructArray<QvgVector3d>& poles, const QvTArray<double>* weights,
    const QvTArray<double>& uKnots, const QvTArray<double>& vKnots,
    const QvTArray<unsigned int>& uMults, const QvTArray<unsigned int>& vMults,
    unsigned int uDegree, unsigned int vDegree, const bool* uPeriodic, const bool* vPeriodic) {
  QvgSplineNet net;
  QV_RETURN_IF_FAILED(QvgGuarded([&] {
    net.u = {uDegree, uKnots, uMults};
    net.v = {vDegree, vKnots, vMults};
    net.poles = poles;
    if (weights) net.weights = *weights;
  }));
  return CreateFromNet(net, uPeriodic, vPeriodic);
}

enum_QvStatus QvgBSplineSurface::CreateFromNet(QvgSplineNet& net, const bool* uPeriodic,
                                               const bool* vPeriodic) {
  QV_RETURN_IF_FAILED(QvReported(net.Check(/*isSurface=*/true)));
  net.ScaleWeights();
  Handle(Geom_BSplineSurface) surface;
  // The repair is for nets that the kernel has refused; one that it takes keeps its poles and
  // knots as given. If the repaired net is refused too, creation fails and m_occSurface is still
  // what it was.
  if (QvFailed(stBuildOccSurface(net, surface))) {
    QV_RETURN_IF_FAILED(QvgGuarded([&] { net.Repair(); }));
    QV_RETURN_IF_FAILED(stBuildOccSurface(net, surface));
  }
  m_occSurface = surface;
  // What was known of the former surface is dropped: its projector and the answers about its
  // closing. The flags have to be set before InitParam, which chooses the mappings by them.
  QV_RETURN_IF_FAILED(DeleteProjectPointCache());
  m_periodic[0] = m_periodic[1] = PeriodicAnswer();
  if (uPeriodic && *uPeriodic) SetIsPeriodic(/*inU=*/true);
  if (vPeriodic && *vPeriodic) SetIsPeriodic(/*inU=*/false);
  return InitParam();
}

// Bounds gives the range over which the surface is defined, GetDomain the first and last knots.
// They differ where the end knots are not full: degree 2 with the simple knots 0 to 5 runs from 2
// to 3. After the cut both agree, and Evaluate relies on that when it moves parameters into
// GetDomain.
enum_QvStatus QvgBSplineSurface::InitParam() {
  QvgVector2d min, max;
  m_occSurface->Bounds(min.x, max.x, min.y, max.y);
  const QvgDomain domain(min, max);
  if (GetDomain().Min() != min || GetDomain().Max() != max) {
    // The surface begins and ends between its knots.
    QV_RETURN_IF_FAILED(CutCopy(domain, m_occSurface));
  }
  const QvgInterval ranges[2] = {domain.Range(0), domain.Range(1)};
  const QvgParam1d plain[2] = {{ranges[0], 1.0, 0.0}, {ranges[1], 1.0, 0.0}};
  QV_RETURN_IF_FAILED(GetParam()->SetParam(plain[0], plain[1]));
  // They are evaluated through the plain mappings.
  const bool isPeriodic[2] = {IsPeriodic(true), IsPeriodic(false)};
  if (!isPeriodic[0] && !isPeriodic[1]) return kStatusOk;
  // A round mapping takes a parameter back by whole periods, here the length of the range: over 0
  // to 1, 1.2 becomes 0.2. A direction that does not close keeps its plain mapping even if the
  // other one is round.
  const QvgPeriodicParam1d round[2] = {{ranges[0], ranges[0].Min(), ranges[0].Length()},
                                       {ranges[1], ranges[1].Min(), ranges[1].Length()}};
  return GetParam()->SetParam(isPeriodic[0] ? round[0] : plain[0],
                              isPeriodic[1] ? round[1] : plain[1]);
}

enum_QvStatus QvgBSplineSurface::DeleteProjectPointCache() const {
  // A negative index means that no projector is kept, so the manager need not be asked.
  if (m_projectCacheIndex < 0) return kStatusOk;
  return ProjectPointManagerOnBSurface()->DeleteFromIndex(m_projectCacheIndex);
}

// ---- Data --------------------------------------------------------------------------------------

unsigned int QvgBSplineSurface::GetDegree(bool inU) const {
  return inU ? m_occSurface->UDegree() : m_occSurface->VDegree();
}
unsigned int QvgBSplineSurface::NbCtrlPt(bool inU) const {
  return inU ? m_occSurface->NbUPoles() : m_occSurface->NbVPoles();
}
unsigned int QvgBSplineSurface::NbKnots(bool inU) const {
  return inU ? m_occSurface->NbUKnots() : m_occSurface->NbVKnots();
}
bool QvgBSplineSurface::IsRational() const {
  return m_occSurface->IsURational() || m_occSurface->IsVRational();
}

QvgDomain QvgBSplineSurface::GetDomain() const {
  const TColStd_Array1OfReal &u = m_occSurface->UKnots(), &v = m_occSurface->VKnots();
  return {{u.First(), v.First()}, {u.Last(), v.Last()}};
}

enum_QvStatus QvgBSplineSurface::GetKnots(bool inU, QvTArray<double>& knots,
                                          QvTArray<unsigned int>* mults) const {
  return QvgGuarded([&] {
    // Both lists are read in full before either result is touched, so a failure while reading
    // leaves the caller's lists as they were.
    QvTArray<double> read;
    for (const double knot : inU ? m_occSurface->UKnots() : m_occSurface->VKnots()) read.Add(knot);
    if (mults) {
      QvTArray<unsigned int> readMults;
      const auto& all = inU ? m_occSurface->UMultiplicities() : m_occSurface->VMultiplicities();
      for (const int mult : all) readMults.Add(mult);
      *mults = std::move(readMults);
    }
    knots = std::move(read);
  });
}

// For a look at each pole: thousands of faces may share a surface.
static bool stPayForPoles(const Geom_BSplineSurface& spline) {
  // Four poles cost as much as one evaluation: 100 by 80 poles take 2000 from the budget. The
  // factor 1ULL makes the product a 64-bit one, so that it does not overflow int.
  constexpr unsigned long long kPolesForEvaluation = 4;
  return theEvaluations.Spend(1ULL * spline.NbUPoles() * spline.NbVPoles() / kPolesForEvaluation);
}

enum_QvStatus QvgBSplineSurface::GetCtrlPt(QvTStructArray<QvgVector3d>& poles) const {
  if (!stPayForPoles(*m_occSurface)) return kStatusSevere;
  return QvgGuarded([&] {
    const TColgp_Array2OfPnt& all = m_occSurface->Poles();
    QvTStructArray<QvgVector3d> read;
    read.Allocate(all.Length());
    // ColLength() is the number of rows and RowLength() that of columns. The poles leave in the
    // order in which CreateFromNet takes them, so the data can be fed back.
    for (int i = 1; i <= all.ColLength(); ++i) {
      for (int j = 1; j <= all.RowLength(); ++j) read.Add(QvgFromOcc(all(i, j).XYZ()));
    }
    poles = std::move(read);
  });
}

enum_QvStatus QvgBSplineSurface::GetWeight(QvTArray<double>& weights) const {
  // An empty list means a surface without weights. The question has to come before the read, as
  // the kernel's Weights() is null then.
  weights.ReSet();
  if (!IsRational()) return kStatusOk;
  return QvgGuarded([&] {
    const TColStd_Array2OfReal& all = *m_occSurface->Weights();
    weights.Allocate(all.Length());
    for (int i = 1; i <= all.ColLength(); ++i) {
      for (int j = 1; j <= all.RowLength(); ++j) weights.Add(all(i, j));
    }
  });
}

enum_QvStatus QvgBSplineSurface::GetData(QvTStructArray<QvgVector3d>& poles,
                                         QvTArray<double>& weights, QvTArray<double>& uKnots,
                                         QvTArray<double>& vKnots, QvTArray<unsigned int>& uMults,
                                         QvTArray<unsigned int>& vMults, unsigned int& uDegree,
                                         unsigned int& vDegree) const {
  QV_RETURN_IF_FAILED(GetCtrlPt(poles));
  uDegree = GetDegree(true);
  vDegree = GetDegree(false);
  QV_RETURN_IF_FAILED(GetKnots(true, uKnots, &uMults));
  QV_RETURN_IF_FAILED(GetKnots(false, vKnots, &vMults));
  return GetWeight(weights);
}

enum_QvStatus QvgBSplineSurface::GetNoPeriodicData(
    QvTStructArray<QvgVector3d>& poles, QvTArray<double>& weights, QvTArray<double>& uKnots,
    QvTArray<double>& vKnots, QvTArray<unsigned int>& uMults, QvTArray<unsigned int>& vMults,
    unsigned int& uDegree, unsigned int& vDegree, bool& uPeriodic, bool& vPeriodic) const {
  uPeriodic = IsPeriodic(/*inU=*/true);
  vPeriodic = IsPeriodic(/*inU=*/false);
  return GetData(poles, weights, uKnots, vKnots, uMults, vMults, uDegree, vDegree);
}

enum_QvStatus QvgBSplineSurface::GetNet(QvgSplineNet& net) const {
  return GetData(net.poles, net.weights, net.u.knots, net.v.knots, net.u.mults, net.v.mults,
                 net.u.degree, net.v.degree);
}

// ---- Periodicity -------------------------------------------------------------------------------

bool QvgBSplineSurface::IsPeriodic(bool inU, const double* tol) const {
  PeriodicAnswer& answer = m_periodic[inU ? 0 : 1];
  const double wanted = tol ? *tol : 0.0;
  // A kept answer is used again unless a smaller tolerance is asked for, since a yes found with
  // 1e-6 need not hold for 1e-9. No tolerance counts as 0. The search evaluates the surface
  // through the mappings that are set at that time.
  if (!answer.isKnown || wanted < answer.tol) {
    answer = {true, QvgSurface::IsPeriodic(inU, tol), wanted};
  }
  return answer.isPeriodic;
}

enum_QvStatus QvgBSplineSurface::SetIsPeriodic(bool inU) {
  // With the tolerance 0 no later question can be stricter, so the shape is not tested any more.
  // The mappings are not changed here; InitParam has to run afterwards for that.
  m_periodic[inU ? 0 : 1] = {true, true, 0.0};
  return kStatusOk;
}

// ---- Evaluation --------------------------------------------------------------------------------

constexpr int kMaxOrder = QvgSplineBasis::kMaxOrder;

// With weights, `out` holds the derivatives A(i, j) of the points times their weights, and w those
// of the weights.  The surface is S = A / w, so that A = w S.  Its derivative (i, j) is the sum of
// the products
//
//     binomial(i, k) binomial(j, l) w(k, l) S(i - k, j - l),
//
// of which only S(i, j) is unknown.
static void stDivideByWeights(const double w[][kMaxOrder + 1], int order, QvgVector3d* out) {
  // Both loops rise, so the S of lower orders are finished in `out` when a higher one needs them,
  // and A is replaced by S in place. In one direction, A = 6 and w = 2 give S = 3; with A' = 10
  // and w' = 1, S' = (10 - 1 * 3) / 2 = 3.5. w(0, 0) must not be 0, which positive weights ensure.
  static constexpr double kBinomial[kMaxOrder + 1][kMaxOrder + 1] = {
      {1}, {1, 1}, {1, 2, 1}, {1, 3, 3, 1}, {1, 4, 6, 4, 1}};
  for (int i = 0; i <= order; ++i) {
    for (int j = 0; i + j <= order; ++j) {
      QvgVector3d& result = out[QvgDerivatives::Index(i, j, order)];
      for (int k = 0; k <= i; ++k) {
        // k = l = 0 is the unknown term itself, so it is left out of the sum.
        for (int l = k == 0 ? 1 : 0; l <= j; ++l) {
          result -= kBinomial[i][k] * kBinomial[j][l] * w[k][l] *
                    out[QvgDerivatives::Index(i - k, j - l, order)];
        }
      }
      result /= w[0][0];
    }
  }
}

// The derivatives whose orders add up to at most `order`, each at its place.  Reads the surface in
// place: this is the innermost step of meshing and projecting.
template <bool kHasWeights>
static void stEvaluateSpline(const Geom_BSplineSurface& surface, const QvgVector2d& uv, int order,
                             QvgVector3d* out) {
  // `uv` must lie inside the domain, and `order` and the degrees within their maxima, as the
  // arrays below have fixed sizes. The knot sequences are flat, with multiple knots repeated. At
  // one point (uDegree + 1) by (vDegree + 1) poles count, 16 for a bicubic surface, however large
  // the net is.
  const int uDegree = surface.UDegree(), vDegree = surface.VDegree();
  const QvgSplineBasis u(&surface.UKnotSequence().First(), surface.NbUPoles(), uDegree, uv.x,
                         order);
  const QvgSplineBasis v(&surface.VKnotSequence().First(), surface.NbVPoles(), vDegree, uv.y,
                         order);

  // First along v: each row of points that counts becomes one, for each derivative in v.
  struct Sum {
    double x, y, z, w;
  };
  Sum rows[kMaxOrder + 1][QvgSplineBasis::kMaxDegree + 1];
  for (int i = 0; i <= uDegree; ++i) {
    // `first` counts from 0 and the kernel from 1. The kernel stores its poles row after row, so
    // the pointer can run along v from here.
    const gp_Pnt* const poles = &surface.Poles()(u.first + i + 1, v.first + 1);
    const double* const weights =
        kHasWeights ? &(*surface.Weights())(u.first + i + 1, v.first + 1) : nullptr;
    for (int l = 0; l <= order; ++l) {
      Sum sum = {0.0, 0.0, 0.0, 0.0};
      for (int j = 0; j <= vDegree; ++j) {
        const double part = kHasWeights ? v.values[l][j] * weights[j] : v.values[l][j];
        sum.x += part * poles[j].X();
        sum.y += part * poles[j].Y();
        sum.z += part * poles[j].Z();
        if (kHasWeights) sum.w += part;
      }
      rows[l][i] = sum;
    }
  }

  // Then along u: rows[l] holds the sums for derivative l in v, and derivative k of the basis in u
  // makes the mixed one (k, l) of them. Without weights that is the result already.
  double weights[kMaxOrder + 1][kMaxOrder + 1];
  for (int k = 0; k <= order; ++k) {
    for (int l = 0; k + l <= order; ++l) {
      Sum sum = {0.0, 0.0, 0.0, 0.0};
      for (int i = 0; i <= uDegree; ++i) {
        const double part = u.values[k][i];
        sum.x += part * rows[l][i].x;
        sum.y += part * rows[l][i].y;
        sum.z += part * rows[l][i].z;
        if (kHasWeights) sum.w += part * rows[l][i].w;
      }
      out[QvgDerivatives::Index(k, l, order)].set(sum.x, sum.y, sum.z);
      weights[k][l] = sum.w;
    }
  }
  if (kHasWeights) stDivideByWeights(weights, order, out);
}

static void stEvaluateSpline(const Geom_BSplineSurface& surface, const QvgVector2d& uv, int order,
                             QvgVector3d* out) {
  surface.Weights() ? stEvaluateSpline<true>(surface, uv, order, out)
                    : stEvaluateSpline<false>(surface, uv, order, out);
}

enum_QvStatus QvgBSplineSurface::Evaluate(const QvgVector2d& uv, int order, const double&,
                                          bool onExtension, QvgVector3d* out, bool uSide,
                                          bool vSide) const {
  // On a surface that closes, this wraps 1.2 to 0.2 over a range from 0 to 1, so nothing is left
  // beyond the edge there. A parameter that is infinite or no number is refused before it costs
  // anything.
  const QvgVector2d given = ConvParamToAnalyticParam(uv, /*analyticOrder=*/true);
  if (!std::isfinite(given.x) || !std::isfinite(given.y)) return QvReported(kStatusInvalidInput);
  const unsigned int cost = QvgCostOfSplinePoint(m_occSurface->UDegree(), m_occSurface->VDegree());
  if (!theEvaluations.Spend(cost)) return kStatusSevere;
  const QvgDomain domain = GetDomain();
  const QvgVector2d inside = domain.ClosestPoint(given);
  const QvgVector2d beyond = onExtension ? given - inside : QvgVector2d();

  // In these directions the point lies on the straight continuation, to which a bound that is seen
  // from outside belongs too.
  const auto isStraight = [&](int i, bool fromBelow) {
    // The side matters for derivatives alone, since the point on a bound is the same from both
    // sides. With `uSide` true the minimum of u is the bound seen from outside, otherwise the
    // maximum, and there the second derivative in u is 0.
    if (beyond[i] != 0.0) return true;
    return order > 0 && inside[i] == (fromBelow ? domain.Min()[i] : domain.Max()[i]);
  };
  const bool straightU = isStraight(0, uSide), straightV = isStraight(1, vSide);
  if (!straightU && !straightV) {
    if (order > kMaxOrder) return kStatusSevere;
    stEvaluateSpline(*m_occSurface, inside, order, out);
    return kStatusOk;
  }

  // With both, the mixed derivative is needed too.
  const int needed = order == 0 && straightU && straightV ? 2 : order + 1;
  // The continuation borrows one order from the spline, so it serves orders up to 3, against 4
  // inside.
  if (needed > kMaxOrder) return kStatusSevere;
  QvgVector3d edge[QvgDerivatives::Count(4, 4)];
  stEvaluateSpline(*m_occSurface, inside, needed, edge);

  // Where u is straight, S(u + du) = S + du Su; likewise v.  So with both it is
  //
  //     S + du Su + dv Sv + du dv Suv,
  //
  // and each derivative follows from it; those of order 2 and more in a straight direction vanish.
  const int uReach = straightU ? 1 : 4, vReach = straightV ? 1 : 4;
  // Beyond the end of u with du = 2, for example, the point is S + 2 Su, the derivative in v is Sv
  // + 2 Suv, that in u stays Su, and the second one in u is 0. `edge` is laid out for `needed` and
  // `out` for `order`, so the same derivative has different indices in them.
  for (int i = 0; i <= order; ++i) {
    for (int j = 0; i + j <= order; ++j) {
      QvgVector3d& result = out[QvgDerivatives::Index(i, j, order)];
      result = QvgVector3d();
      if (i > uReach || j > vReach) continue;
      const auto add = [&](double factor, int di, int dj) {
        if (factor == 0.0) return;
        result += factor * edge[QvgDerivatives::Index(i + di, j + dj, needed)];
      };
      add(1.0, 0, 0);
      if (straightU && i == 0) add(beyond.x, 1, 0);
      if (straightV && j == 0) add(beyond.y, 0, 1);
      if (straightU && straightV && i == 0 && j == 0) add(beyond.x * beyond.y, 1, 1);
    }
  }
  return kStatusOk;
}

enum_QvStatus QvgBSplineSurface::EvaluatePoint(const QvgVector2d& uv, QvgVector3d& point) const {
  return Evaluate(uv, 0, QvgMath::TolEvalPt(), /*onExtension=*/false, &point);
}

enum_QvStatus QvgBSplineSurface::EvaluateNormal(const QvgVector2d& uv, const double& tol, bool,
                                                QvgVector3d& normal) const {
  QvgVector3d d[QvgDerivatives::Count(1, 1)];
  if (QvFailed(Evaluate(uv, 1, tol, /*onExtension=*/true, d))) return kStatusSevere;
  QvgVector3d su = d[QvgDerivatives::Index(1, 0, 1)], sv = d[QvgDerivatives::Index(0, 1, 1)];
  // Rounding errors grow with the coordinates, so the length below which a side counts as vanished
  // follows the largest coordinate of the point.
  const double size = std::max({std::fabs(d[0].x), std::fabs(d[0].y), std::fabs(d[0].z)});
  const double none = QvgMath::ToleranceZero(size);
  const bool isUGone = su.length() < none, isVGone = sv.length() < none;
  // At length 1 each, the product of both depends on the angle between them and not on the speeds
  // in u and v. It also vanishes if they are parallel, so three cases go on from here: Su gone, Sv
  // gone, or both along one line. With both gone there is no solution.
  su.normalize();
  sv.normalize();
  normal = su * sv;
  if (!QvFailed(normal.normalize()) && !isUGone && !isVGone) return kStatusOk;
  if (isUGone && isVGone) return QvReported(kStatusNoSolution);

  const QvgDomain domain = GetDomain();
  const QvgVector2d at = domain.ClosestPoint(ConvParamToAnalyticParam(uv, /*analyticOrder=*/true));
  QvgVector3d d2[QvgDerivatives::Count(2, 2)];
  stEvaluateSpline(*m_occSurface, at, 2, d2);
  QvgVector3d suv = d2[QvgDerivatives::Index(1, 1, 2)];
  if (isUGone || isVGone) {
    // A side shrinks to a point, say v = vMin.  A step e away from it Su is e Suv, so that the
    // normal there is Suv x Sv; at vMax the step, and with it the sign, is negative.
    QV_RETURN_IF_FAILED(QvReported(suv.normalize()));
    // Su vanishes along a side of constant v, so the place is looked up in v, and for Sv in u. The
    // nearer bound tells the sign.
    const int across = isUGone ? 1 : 0;
    const bool isAtMin = at[across] - domain.Min()[across] < domain.Max()[across] - at[across];
    normal = isUGone ? suv * sv : su * suv;
    if (!isAtMin) normal = -normal;
  } else {
    // Su and Sv run the same way: beside the point they open as the second derivatives tell.
    normal =
        (0.5 * (d2[QvgDerivatives::Index(2, 0, 2)] + d2[QvgDerivatives::Index(0, 2, 2)]) + suv) *
        sv;
  }
  return QvReported(normal.normalize());
}

bool QvgBSplineSurface::IsSingularity(const QvgVector2d& uv, bool& inU, const double& tol) const {
  constexpr double kSmallest = 1e-10, kSmallestRatio = 1e-6;
  QvgVector3d d[QvgDerivatives::Count(1, 1)];
  if (QvFailed(Evaluate(uv, 1, QvgMath::ZeroTol(), /*onExtension=*/false, d))) return false;
  const double su = d[QvgDerivatives::Index(1, 0, 1)].length();
  const double sv = d[QvgDerivatives::Index(0, 1, 1)].length();
  if (su >= tol && sv >= tol) return false;
  // Small against the other direction, too, over the whole surface: not just slow parameters.
  const QvgVector2d size = GetDomain().Diagonal();
  const bool isU = su < tol;
  // Speeds times the size of the domain give lengths. Su = 1e-4 over a range of 1000 crosses 0.1,
  // so beside an Sv that crosses 10 it is merely slow. Su = 1e-9 crosses 1e-6, less than a
  // millionth of 10, and counts as singular.
  const double gone = isU ? su * size.x : sv * size.y, other = isU ? sv * size.y : su * size.x;
  if (gone >= kSmallestRatio * other && gone >= kSmallest) return false;
  inU = isU;
  return true;
}

// ---- Boxes -------------------------------------------------------------------------------------

// The part of `domain` that the surface covers, or the place on its edge that is nearest.
static QvgDomain stCovered(const QvgDomain& whole, const QvgDomain& domain) {
  // Moving both corners inwards cuts a domain to the overlap. One that lies apart shrinks to the
  // edge: u from 2 to 3 over a range from 0 to 1 becomes 1 to 1.
  return {whole.ClosestPoint(domain.Min()), whole.ClosestPoint(domain.Max())};
}

// The same in several parts, for a domain over the seam of a closed surface.
static void stFindParts(const QvgSurface& surface, const QvgDomain& domain,
                        QvTStructArray<QvgDomain>& parts) {
  // Across the seam a domain falls into pieces: 0.8 to 1.2 over 0 to 1 becomes 0.8 to 1 and 0 to
  // 0.2. A domain inside the surface, or one that cannot be converted, is used as a single part.
  const QvgDomain whole = surface.GetDomain();
  if (whole.IncludesTol(domain, /*strict=*/false) ||
      QvFailed(surface.ConvDomainToAnalyticDomain(domain, parts, /*followSwap=*/false))) {
    parts.ReSet();
    parts.Add(domain);
  }
  for (QvgDomain& part : parts) part = stCovered(whole, part);
}

enum_QvStatus QvgBSplineSurface::GetAABox(const QvgDomain& domain, QvgBoundingBox& box) const {
  QvTStructArray<QvgDomain> parts;
  stFindParts(*this, domain, parts);
  if (!stPayForPoles(*m_occSurface)) return kStatusSevere;
  return QvgGuarded([&] {
    // The box grows with each part. Get() throws if it is still void, which becomes a failed
    // status and leaves `box` alone.
    Bnd_Box bounds;
    for (const QvgDomain& part : parts) {
      BndLib_AddSurface::Add(GeomAdaptor_Surface(m_occSurface), part.Min().x, part.Max().x,
                             part.Min().y, part.Max().y, QvgMath::ZeroTol(), bounds);
    }
    QvgVector3d min, max;
    bounds.Get(min.x, min.y, min.z, max.x, max.y, max.z);
    box.Init(min, max);
  });
}

enum_QvStatus QvgBSplineSurface::GetAOBox(const QvgDomain& domain, QvgOrientedBox& box) const {
  box.Destroy();
  // The surface lies between its control points.
  const QvgDomain whole = GetDomain();
  QvgSplineNet net;
  QvTStructArray<QvgDomain> parts;
  stFindParts(*this, domain, parts);
  // Over the seam the whole surface is taken: the box may be larger than need be, but it still
  // holds the part.
  const QvgDomain part = parts.GetSize() == 1 ? parts[0] : whole;
  if (part.Min() == whole.Min() && part.Max() == whole.Max()) {
    QV_RETURN_IF_FAILED(GetNet(net));
  } else {
    QvgBSplineSurface cut;
    QV_RETURN_IF_FAILED(CutCopy(part, cut.m_occSurface));
    QV_RETURN_IF_FAILED(cut.GetNet(net));
  }
  const int last = static_cast<int>(net.poles.GetSize()) - 1;
  const int lastOfRow = static_cast<int>(net.CountColumns()) - 1;
  // The corners of the net: for 3 rows of 4 columns they are poles 0, 3, 8 and 11. Opposite sides
  // are added to get one mean direction along u and one along v.
  const QvgVector3d c00 = net.poles[0], c01 = net.poles[lastOfRow],
                    c10 = net.poles[last - lastOfRow], c11 = net.poles[last];
  const QvgVector3d x = (c00 - c10) + (c01 - c11), y = (c00 - c01) + (c10 - c11);
  QvgAxis2Placement frame;
  // If the sides along u cancel or are too short, or no frame can be made of both directions, the
  // box keeps the axes it has after Destroy().
  if (x.lengthSqr() > QvgMath::ZeroTol() && !QvFailed(frame.Init(c00, x, y, /*fromZ=*/false))) {
    box.SetAxis(frame.GetXDirection(), frame.GetYDirection(), frame.GetZDirection());
  }
  for (const QvgVector3d& p : net.poles) box.Set(p);
  return kStatusOk;
}

// ---- Projection --------------------------------------------------------------------------------

enum_QvStatus QvgBSplineSurface::ProjectPoint(const QvgVector3d& point, bool nearestOnly,
                                              const double* expected, const double& tol,
                                              bool onExtension,
                                              QvTStructArray<QvgProjPtOnSurf>& results,
                                              const double* maxDistance) const {
  results.ReSet();
  QvPtr<QvgProjectPointOnBSurface> projector;
  QV_RETURN_IF_FAILED(QvgGetProjector(ProjectPointManagerOnBSurface(), this, m_projectCacheIndex,
                                      m_occSurface, projector));
  if (!onExtension) {
    const auto search = nearestOnly ? &QvgProjectPointOnBSurface::ComputeMinima
                                    : &QvgProjectPointOnBSurface::ComputeLocalExtrema;
    QV_RETURN_IF_FAILED((*projector.*search)(point, tol, nullptr, expected, maxDistance, results));
    return QvgSortSolutions(results);
  }

  // Places to start from, the most promising one first.
  QvTStructArray<QvgProjPtOnSurf> starts;
  const double expectedTol = maxDistance ? *maxDistance : tol;
  // Without an expected distance the miss is the distance itself, so the nearest start counts as
  // best. On this path `maxDistance` serves as the deviation allowed from what is expected.
  const auto miss = [&](const QvgProjPtOnSurf& found) {
    return std::fabs(found.distance - (expected ? std::fabs(*expected) : 0.0));
  };
  QV_RETURN_IF_FAILED(projector->ComputeMinima(point, tol, nullptr, nullptr, nullptr, starts));
  const auto isExpected = [&](const QvgProjPtOnSurf& s) { return miss(s) < expectedTol; };
  const bool isThere = expected && std::any_of(starts.begin(), starts.end(), isExpected);
  // Further extrema are searched if more than the nearest is wanted and no minimum fits yet. Where
  // the surface touches the point the distance is at its minimum, so an expected distance of 0
  // does not need them.
  if (!nearestOnly && !(expected && *expected == 0.0) && !isThere) {
    QV_RETURN_IF_FAILED(
        projector->ComputeLocalExtrema(point, tol, nullptr, nullptr, nullptr, starts));
  }
  const auto isBetter = [&](const auto& a, const auto& b) { return miss(a) < miss(b); };
  const auto best = std::min_element(starts.begin(), starts.end(), isBetter);
  if (best != starts.end()) std::swap(*starts.begin(), *best);

  for (const QvgProjPtOnSurf& start : starts) {
    // A start that sees the point along the normal is a foot already. Others, such as places on
    // the edge, are followed onto the continuation.
    if (IsFoot(point, start, tol)) {
      results.Add(start);
    } else {
      QV_RETURN_IF_FAILED(
          AddFootNear(start.uv, point, nearestOnly, expected, tol, expectedTol, results));
    }
    if (results.GetSize() == 0) continue;
    // Nothing can be nearer than a touch, and the expected distance has been met in the other
    // case, so the remaining starts are spared.
    const QvgProjPtOnSurf& last = results[static_cast<int>(results.GetSize()) - 1];
    if ((nearestOnly && last.distance < tol) || (expected && miss(last) < tol)) break;
  }
  // With no foot found, the places on the surface itself are the answer.
  if (results.GetSize() == 0) results = starts;
  return QvgSortSolutions(results);
}

bool QvgBSplineSurface::IsFoot(const QvgVector3d& point, const QvgProjPtOnSurf& found,
                               double tol) const {
  QvgVector3d on, normal;
  if (QvFailed(EvaluatePoint(found.uv, on))) return false;
  // What is left of the way after taking off its share along the normal must be shorter than
  // `tol`. With the normal (0, 0, 1), the way (0.3, 0, 2) leaves 0.3, so that is no foot. A point
  // on the surface is settled first, as the normal may not exist there.
  const QvgVector3d way = point - on;
  if (way.length() < tol) return true;
  if (QvFailed(EvaluateNormal(found.uv, tol / 2.0, /*onExtension=*/false, normal))) return false;
  return (way - way.dot(normal) * normal).length() < tol;
}

// Finds nothing where the steps lead nowhere.
enum_QvStatus QvgBSplineSurface::AddFootNear(const QvgVector2d& start, const QvgVector3d& point,
                                             bool nearestOnly, const double* expected, double tol,
                                             double expectedTol,
                                             QvTStructArray<QvgProjPtOnSurf>& results) const {
  constexpr double kFineTolerance = 1e-9;
  QvgProjPtOnSurf foot;
  bool found = false;
  const auto solve = [&](double solveTol, bool firstOrderOnly) {
    found = false;
    return QvgLocalPointSolve(*this, point, start, solveTol, found, foot.uv, foot.derivatives[0],
                              /*extend=*/true, /*overSeam=*/true, firstOrderOnly);
  };
  // If the solver fails, it is asked again with `firstOrderOnly`; if it ends without a foot, a
  // finer tolerance gets a try. Finding nothing is no error, so that the caller can go on with its
  // next start.
  enum_QvStatus status = solve(tol, false);
  if (QvFailed(status)) status = solve(tol, true);
  if (!QvFailed(status) && !found) status = solve(kFineTolerance, false);
  if (QvFailed(status) || !found) return kStatusOk;

  foot.distance = foot.Point().Distance(point);
  // The expected distance may carry a sign, the foot's does not. Where a touch is wanted, the foot
  // must come within `tol` itself: with 1e-6 for that and an allowed deviation of 1e-3, a foot
  // 5e-4 away is dropped.
  if (!expected || std::fabs(std::fabs(*expected) - foot.distance) <= expectedTol) {
    const bool mustTouch = nearestOnly && expected && *expected == 0.0;
    if (!mustTouch || foot.distance < tol) results.Add(foot);
    return kStatusOk;
  }

  // Beyond its edge the surface may also go on in a curve, as files ask for, and then come to the
  // distance that is expected.  It is extended twice as far as the foot lies.
  QvgDomain domain = GetDomain();
  const QvgVector2d centre = domain.PointAt(0.5, 0.5);
  // Over a range from 0 to 1 with the foot at 1.5, the centre is 0.5 and the new bound 2.5. A
  // direction in which the foot lies inside is not extended.
  QvgVector2d farther = centre + 2.0 * (foot.uv - centre);
  for (int i = 0; i < 2; ++i) {
    if (domain.Range(i).IsPointIn(foot.uv[i], /*strict=*/false)) farther[i] = foot.uv[i];
  }
  domain.Set(foot.uv, /*extend=*/true);
  domain.Set(farther, /*extend=*/true);
  // The extension is made on a copy, so the surface itself keeps its domain. The copy is searched
  // with `onExtension` false, hence the call cannot come back here. An extension that fails just
  // adds no result.
  QvgBSplineSurface extended(*this);
  if (QvFailed(extended.ExtendTo(domain))) return kStatusOk;
  QvTStructArray<QvgProjPtOnSurf> more;
  extended.ProjectPoint(point, nearestOnly, expected, tol, /*onExtension=*/false, more,
                        &expectedTol);
  results.Append(more);
  return kStatusOk;
}
