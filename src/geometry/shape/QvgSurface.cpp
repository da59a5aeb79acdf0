/*
 * Carries calls between the model and the simple analytic frame in which each kind of surface
 * computes. Parameters go through m_param to the kind's Analytic method, and points, derivatives,
 * normals and boxes come back through m_transform, where null stands for the identity.
 * Singularities, closed directions and infinite ranges are judged on top of this, by evaluating
 * the surface or looking at its domain. The defaults at the end either answer
 * kStatusUndefinedFunction, which IsSingularity and ExtendTo take as a cue to go another way, or
 * succeed with a neutral result.
 */
#include "geometry/shape/QvgSurface.h"

#include <algorithm>

#include "geometry/analytic/QvgPlane.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/shape/QvgDerivatives.h"

QvgSurface::QvgSurface(const QvgVector3d& origin, const QvgVector3d& xDirection,
                       const QvgVector3d& yDirection) {
  // The comparison is exact: axes that differ from the global ones by rounding alone get a
  // transform, and only the exact global frame leaves m_transform null.
  const bool isGlobal = origin == QvgVector3d() && xDirection == QvgVector3d(1, 0, 0) &&
                        yDirection == QvgVector3d(0, 1, 0);
  if (!isGlobal) {
    m_transform = std::make_unique<QvgTransform>(origin, xDirection, yDirection, nullptr);
  }
}

// The transform is duplicated rather than shared, so moving the copy leaves the other surface
// where it is.
QvgSurface::QvgSurface(const QvgSurface& other)
    : QvKind(other),
      m_transform(other.m_transform ? std::make_unique<QvgTransform>(*other.m_transform) : nullptr),
      m_param(other.m_param) {}

enum_QvStatus QvgSurface::Copy(QvgSurface*&) const { return kStatusUndefinedFunction; }

// Replaces the placement, where Transform adds to the present one. An identity is stored as null,
// which spares evaluations the mapping.
enum_QvStatus QvgSurface::SetTransform(const QvgTransform& transform) {
  return QvgGuarded([&] {
    m_transform = transform.IsIdentity() ? nullptr : std::make_unique<QvgTransform>(transform);
  });
}

enum_QvStatus QvgSurface::Transform(const QvgAxis2Placement& placement, const QvgVector3d* scale) {
  // The move is worked out on a local copy, so when it fails the surface keeps its old placement.
  QvgTransform moved = GetTransform();
  QV_RETURN_IF_FAILED(moved.Transform(placement, scale));
  return QvgGuarded([&] { m_transform = std::make_unique<QvgTransform>(moved); });
}

// Describes the plane as it looks from this surface's simple frame, so that a kind can work with
// it there. The result is a copy of the plane whose frame is rebuilt from three of its points;
// without a transform the copy is already the answer.
enum_QvStatus QvgSurface::TransformPlaneToAnalyticSpace(const QvgPlane& plane,
                                                        QvgPlane*& out) const {
  QvPtr<QvgSurface> seen;
  QV_RETURN_IF_FAILED(plane.Copy(QvOut(seen)));
  if (m_transform) {
    // A normal does not follow uneven factors, while points do.
    QvgVector3d at[3] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    // Each point, the plane's origin and the ends of its two unit axes, goes up into the model
    // through the plane's transform and then down through the inverse of the surface's.
    for (QvgVector3d& point : at) {
      plane.GetTransform().TransformAnalyticPoint(point, point);
      m_transform->InvTransformAnalyticPoint(point, point);
    }
    QvgVector3d x = at[1] - at[0], y = at[2] - at[0];
    // The lengths must be read before x and y are normalised, since the factors keep what
    // normalising takes away. With a surface scaled by 2 along the plane's x, that axis arrives
    // with length 0.5, and 0.5 becomes its factor.
    const QvgVector3d factors(x.length(), y.length(), x.length());
    QV_RETURN_IF_FAILED(x.normalize());
    QV_RETURN_IF_FAILED(y.normalize());
    QvgAxis2Placement frame;
    QV_RETURN_IF_FAILED(frame.Init(at[0], x, y, /*fromZ=*/false));
    QV_RETURN_IF_FAILED(seen->SetTransform(QvgTransform(frame, &factors)));
  }
  // Until here `seen` owns the copy, so an early return frees it and leaves `out` alone. Release
  // passes it on to the caller.
  out = QvCast<QvgPlane>(seen.Release());
  return kStatusOk;
}

enum_QvStatus QvgSurface::FindDependantLengthParameters(bool& u, bool& v) const {
  bool analyticU = false, analyticV = false;
  QV_RETURN_IF_FAILED(AnalyticFindDependantLengthParameters(analyticU, analyticV));
  // The kind answers for its own directions. When these are exchanged, a length along the analytic
  // u is reported as one along the model's v.
  u = IsSwapUV() ? analyticV : analyticU;
  v = IsSwapUV() ? analyticU : analyticV;
  return kStatusOk;
}

// Only straight lines, parabolas and hyperbolas have lengths for parameters.
bool QvgSurface::GoesOnForEver() const {
  bool u = false, v = false;
  // A query that fails counts as no.
  return !QvFailed(FindDependantLengthParameters(u, v)) && (u || v);
}

// ---- Evaluation ------------------------------------------------------------------------------

enum_QvStatus QvgSurface::EvaluatePoint(const QvgVector2d& uv, QvgVector3d& point) const {
  // Order 0 writes a single vector, so one point is room enough for Evaluate.
  return Evaluate(uv, /*order=*/0, QvgMath::TolEvalPt(), /*onExtension=*/false, &point);
}

// `out` needs room for (order + 1) squared vectors: the point first, then the derivatives with the
// order in v running fastest. The kind fills them in its own frame and by its own parameters, and
// DerivativesToModel converts them in place.
enum_QvStatus QvgSurface::Evaluate(const QvgVector2d& uv, int order, const double& tol,
                                   bool onExtension, QvgVector3d* out, bool uSide,
                                   bool vSide) const {
  // Cleared first, so that derivatives which a kind leaves out read as zero.
  std::fill_n(out, QvgDerivatives::Count(order, order), QvgVector3d());
  QV_RETURN_IF_FAILED(AnalyticEvaluate(ConvParamToAnalyticParam(uv, /*analyticOrder=*/true), order,
                                       order, uSide, vSide, /*third=*/false, tol, onExtension,
                                       out));
  return DerivativesToModel(m_param, m_transform.get(), order, out);
}

enum_QvStatus QvgSurface::Evaluate(const QvgVector2d& uv, int order, const double& tol,
                                   bool onExtension, QvgVector3d* out, QvgVector3d* out2,
                                   bool uSide, bool vSide) const {
  // Other kinds are turned away before `out` is touched.
  if (!IsKindOf(kTypeGeomBlendXt)) return kStatusSevere;
  std::fill_n(out, QvgDerivatives::Count(order, order), QvgVector3d());
  QV_RETURN_IF_FAILED(AnalyticEvaluate(ConvParamToAnalyticParam(uv, /*analyticOrder=*/true), order,
                                       order, uSide, vSide, /*third=*/false, tol, onExtension, out,
                                       out2));
  return DerivativesToModel(m_param, m_transform.get(), order, out);
}

// With s = A t + B, a derivative by s becomes one by t when it is multiplied by A.
enum_QvStatus QvgSurface::DerivativesToModel(const QvgParam2d& param, const QvgTransform* transform,
                                             int order, QvgVector3d* d) {
  QvgVector2d a;
  QV_RETURN_IF_FAILED(param.GetCoeffA(a, /*analyticOrder=*/true));
  // A point alone doesn't depend on how fast the parameters run, and factors of one change
  // nothing.
  if (order > 0 && (a.x != 1.0 || a.y != 1.0)) {
    QvgVector3d* derivative = d;
    double alongU = 1.0;
    // The derivative of order i in u and j in v is multiplied by a.x to the power i and a.y to the
    // power j. For a = (2, 3) and order 1 the four entries S, Sv, Su and Suv get 1, 3, 2 and 6.
    for (int i = 0; i <= order; ++i, alongU *= a.x) {
      double factor = alongU;
      for (int j = 0; j <= order; ++j, factor *= a.y) *derivative++ *= factor;
    }
  }

  if (transform) {
    const QvgVector3d& s = transform->GetScale();
    const QvgVector3d x = s.x * transform->GetXDirection(), y = s.y * transform->GetYDirection(),
                      z = s.z * transform->GetZDirection();
    for (QvgVector3d* v = d; v != d + QvgDerivatives::Count(order, order); ++v) {
      // Zero maps to zero under the linear part, so skipping it gives the same result. A point at
      // the origin is skipped too, and still gets its location below.
      if (v->x == 0.0 && v->y == 0.0 && v->z == 0.0) continue;  // most of the higher ones
      *v = v->x * x + v->y * y + v->z * z;
    }
    // Only the point moves with the location; derivatives are differences and take just the scale
    // and the rotation.
    d[0] += transform->GetLocation();
  }

  // Comes after the scaling, whose coefficients are in analytic order. Taking j below i visits
  // each mirrored pair once; a second visit would swap it back.
  for (int i = 1; param.IsSwapUV() && i <= order; ++i) {
    for (int j = 0; j < i; ++j) {
      std::swap(d[QvgDerivatives::Index(i, j, order)], d[QvgDerivatives::Index(j, i, order)]);
    }
  }
  return kStatusOk;
}

enum_QvStatus QvgSurface::EvaluateNormal(const QvgVector2d& uv, const double& tol, bool onExtension,
                                         QvgVector3d& normal) const {
  QV_RETURN_IF_FAILED(AnalyticEvaluateNormal(ConvParamToAnalyticParam(uv, /*analyticOrder=*/true),
                                             /*uSide=*/false, /*vSide=*/false, tol, onExtension,
                                             normal));
  return NormalToModel(m_param, m_transform.get(), normal);
}

// Expects the unit normal along the analytic Su x Sv and turns it into that of the model's
// parameters and space, so both the sense of the parameters and the transform have a say.
enum_QvStatus QvgSurface::NormalToModel(const QvgParam2d& param, const QvgTransform* transform,
                                        QvgVector3d& normal) {
  QvgVector2d a;
  QV_RETURN_IF_FAILED(param.GetCoeffA(a, /*analyticOrder=*/false));
  // Exchanging u and v turns the normal round, and so does each direction that runs backwards.
  if (param.IsSwapUV() ? a.x * a.y > 0.0 : a.x * a.y < 0.0) normal = -normal;
  if (!transform) return kStatusOk;

  // With the factors s = (a, b, c) on the axes, Su x Sv becomes (bc x, ca y, ab z): abc times the
  // old normal divided by s.
  const QvgVector3d& s = transform->GetScale();
  // Equal positive factors leave the direction as it is, so the division is needed only for uneven
  // or negative ones.
  if (s.x != s.y || s.y != s.z || !(s.x > 0.0)) {
    // With s = (2, 1, 1) the normal (0.6, 0.8, 0) becomes (0.3, 0.8, 0), and about (0.35, 0.94, 0)
    // once normalised: stretching along x tilts the normal away from x.
    normal.set(normal.x / s.x, normal.y / s.y, normal.z / s.z);
    // Dividing by s leaves out the sign of abc. For the mirror s = (1, 1, -1) the normal (0, 0, 1)
    // is divided into (0, 0, -1), yet ab z is still (0, 0, 1), so it is turned back.
    if (s.x * s.y * s.z < 0.0) normal = -normal;
    QV_RETURN_IF_FAILED(normal.normalize());
  }
  return transform->TransformVector(normal, normal);
}

// The lengths of the lines along u and v through a place, as fast as these run there.  A derivative
// alone is small, too, where a parameter runs fast, as one that counts degrees.
static enum_QvStatus stMeasureLines(const QvgSurface& surface, const QvgVector2d& uv, double tol,
                                    QvgVector2d& lengths) {
  QvgVector3d d[QvgDerivatives::Count(1, 1)];
  QV_RETURN_IF_FAILED(surface.Evaluate(uv, /*order=*/1, std::min(QvgMath::TolEvalPt(), tol),
                                       /*onExtension=*/false, d));
  // Speed times the width of the domain gives the length. A unit circle counted in degrees has a
  // derivative of only about 0.017, but over 360 degrees that makes about 6.28.
  const QvgVector2d size = surface.GetDomain().Diagonal();
  lengths.set(d[QvgDerivatives::Index(1, 0, /*vOrder=*/1)].length() * size.x,
              d[QvgDerivatives::Index(0, 1, /*vOrder=*/1)].length() * size.y);
  return kStatusOk;
}

// Whether a line is far shorter than those beside it.  On a surface that is narrower than the
// tolerance all lines are short, and yet it is no pole.
static bool stHasShrunk(const QvgSurface& surface, const QvgVector2d& uv, int axis, double length,
                        double tol) {
  constexpr double kFarShorter = 0.1;
  // A line without any length is a pole whatever its neighbours measure.
  if (QvgMath::IsZero(length)) return true;
  const QvgInterval beside = surface.GetDomain().Range(1 - axis);
  // The line along `axis` is compared with its neighbours in the middle and at both ends of the
  // other direction; one much longer neighbour is enough. A length of 0.0005 beside one of 6.28
  // has shrunk, while on a strip where all are 0.0005 none passes the test. Places that can't be
  // evaluated are passed over.
  for (const double value : {(beside.Min() + beside.Max()) / 2.0, beside.Min(), beside.Max()}) {
    QvgVector2d there = uv, lengths;
    there[1 - axis] = value;
    if (!QvFailed(stMeasureLines(surface, there, tol, lengths)) &&
        length < kFarShorter * lengths[axis]) {
      return true;
    }
  }
  return false;
}

// Asks the kind first and measures lines only when it has no answer. `direction` is written only
// where a singularity is found, so callers must look at `singular` first.
enum_QvStatus QvgSurface::IsSingularity(const QvgVector2d& uv, const double& tol, bool& direction,
                                        bool& singular) const {
  singular = false;
  const QvgVector2d auv = ConvParamToAnalyticParam(uv, /*analyticOrder=*/true);
  // A kind measures in its simple frame, where a part in metres may have its millimetres.
  const double analyticTol = tol * GetTransform().GetCanonicalLengthFactor();
  if (!QvFailed(AnalyticIsSingularity(auv, analyticTol, direction, singular))) {
    // The kind names one of its own directions, which is the other one in the model when u and v
    // are exchanged.
    if (singular && IsSwapUV()) direction = !direction;
    return kStatusOk;
  }

  QvgVector2d lengths;
  // The lines are measured in the model, so here the tolerance goes in as given, without the
  // factor for the simple frame.
  QV_RETURN_IF_FAILED(stMeasureLines(*this, uv, tol, lengths));
  // v is looked at first, so where both lines have shrunk `direction` comes out false. It is true
  // for a line along u.
  for (const int axis : {1, 0}) {
    if (!(lengths[axis] < tol) || !stHasShrunk(*this, uv, axis, lengths[axis], tol)) continue;
    direction = axis == 0;
    singular = true;
    break;
  }
  return kStatusOk;
}

// ---- Extent ----------------------------------------------------------------------------------

enum_QvStatus QvgSurface::GetAOBox(const QvgDomain& domain, QvgOrientedBox& box) const {
  box.Destroy();
  QvTStructArray<QvgDomain> pieces;
  QvgDomain hull;
  bool isSplit = false;
  // A domain that stays in one piece is boxed by its hull. One that falls apart in the analytic
  // parameters is boxed piece by piece, since a hull over separate pieces would take in what lies
  // between them.
  QV_RETURN_IF_FAILED(m_param.ConvDomainToAnalyticHull(domain, hull, isSplit));
  if (isSplit) {
    QV_RETURN_IF_FAILED(ConvDomainToAnalyticDomain(domain, pieces, /*followSwap=*/true));
  } else {
    pieces.Add(hull);  // also that of a thread, which has no pieces
  }
  QvgOrientedBox whole;
  for (const QvgDomain& piece : pieces) {
    QvgOrientedBox part;
    QV_RETURN_IF_FAILED(AnalyticBoundingBox(piece, part));
    // The first piece sets the axes of the whole box, and the others only widen it by their eight
    // corners. The result therefore depends on the order of the pieces and need not be the
    // tightest box.
    if (&piece == pieces.begin()) {
      whole = part;
      continue;
    }
    QvgVector3d corners[8];
    QV_RETURN_IF_FAILED(part.GetCorners(corners));
    for (const QvgVector3d& corner : corners) whole.Set(corner);
  }
  // The pieces are joined in the simple frame, and the transform is applied once, to the joined
  // box.
  if (m_transform) return m_transform->TransformAnalyticBox(whole, nullptr, &box);
  box = whole;
  return kStatusOk;
}

enum_QvStatus QvgSurface::GetAABox(const QvgDomain& domain, QvgBoundingBox& box) const {
  box.Destroy();
  QvgOrientedBox oriented;
  QV_RETURN_IF_FAILED(GetAOBox(domain, oriented));
  // The box goes around the corners of the oriented box and not around the surface, so it may be
  // larger than the surface needs.
  QvgVector3d corners[8];
  QV_RETURN_IF_FAILED(oriented.GetCorners(corners));
  for (const QvgVector3d& corner : corners) box.Set(corner, /*extend=*/true);
  return kStatusOk;
}

// Whether the two ends of u (with `inU`) or v coincide, looked at in six places from edge to edge.
// `smoothly`: and dS/dv has the same direction there.
static bool stEndsMeet(const QvgSurface& surface, bool inU, const double* tolerance,
                       bool smoothly) {
  constexpr double kOneDegree = QvgMath::Pi() / 180.0;
  const QvgDomain domain = surface.GetDomain();
  const QvgParam2d& param = *surface.GetParam();
  const int axis = inU ? 0 : 1;
  const double turn = param.Turn(axis);
  // A domain exactly one turn long, such as 0 to 360 where a turn is 360, is closed by its
  // parameters, with no evaluation.
  if (turn > 0.0 && QvgMath::IsEqual(turn, domain.Diagonal()[axis])) return true;
  // Threads of whole turns pass their start again, and don't go round.
  if (param.HasSeveralTurns(axis)) return false;

  const double tol = tolerance ? *tolerance : QvgMath::TolEvalPt();
  int tested = 0, collapsed = 0;
  for (int k = 0; k <= 5; ++k) {
    const auto evaluate = [&](double across, int order, QvgVector3d* d) {
      const double along = k / 5.0;
      // Half the tolerance for each evaluation, as two points are compared and their errors add
      // up.
      surface.Evaluate(inU ? domain.PointAt(across, along) : domain.PointAt(along, across), order,
                       tol / 2.0, /*onExtension=*/false, d);
    };
    // Room for the point and the derivatives up to order 1. `smoothly` serves as the order in the
    // calls below: 0 for points alone, 1 with derivatives.
    QvgVector3d start[4], end[4], middle;
    evaluate(0.0, smoothly, start);
    evaluate(1.0, smoothly, end);
    evaluate(0.5, 0, &middle);
    if (start->SquareDistance(*end) > tol * tol) return false;
    if (smoothly) {
      const int v = QvgDerivatives::Index(0, 1, /*vOrder=*/1);
      double angle = 0.0;
      if (QvFailed(start[v].Angle(end[v], angle))) continue;  // a pole tells nothing
      if (angle > kOneDegree) return false;
    }
    // Rows skipped at a pole don't count. If every row is skipped, both counters stay at 0 and the
    // answer is no.
    ++tested;
    // Ends also coincide on a row that has shrunk to a point. The place halfway tells the two
    // apart: on a true loop it lies away from the ends. One row that is a real loop is enough for
    // a yes.
    if (middle.SquareDistance(*start) <= tol * tol && middle.SquareDistance(*end) <= tol * tol) {
      ++collapsed;
    }
  }
  // A surface that has shrunk to a line here does not go round.
  return collapsed < tested;
}

bool QvgSurface::IsClosed(bool inU, const double* tol) const {
  return stEndsMeet(*this, inU, tol, /*smoothly=*/false);
}

bool QvgSurface::IsPeriodic(bool inU, const double* tol) const {
  return stEndsMeet(*this, inU, tol, /*smoothly=*/true);
}

bool QvgSurface::IsInfinite() const {
  constexpr double kInfinite = QvgMath::Infinite();
  const QvgDomain domain = GetDomain();
  const QvgVector2d min = domain.Min(), max = domain.Max();
  const QvgVector2d a = ConvParamToAnalyticParam(min, /*analyticOrder=*/true);
  const QvgVector2d b = ConvParamToAnalyticParam(max, /*analyticOrder=*/true);
  // The analytic bounds come out of a calculation, and a scale may have moved them.  Those of a
  // spline are its knots, which may be as large as they like.
  const bool isSpline = IsKindOf(kTypeGeomBSplineSurface);
  constexpr double kNearlyInfinite = QvgMath::NearlyInfinite();
  // One infinite direction is enough, so it doesn't matter that with exchanged parameters a[i] and
  // b[i] belong to the other direction. The min and max are there because a parameter that runs
  // backwards exchanges the two ends.
  for (int i = 0; i < 2; ++i) {
    if (std::fabs(min[i] + kInfinite) < QvgMath::ZeroTol() ||
        std::fabs(max[i] - kInfinite) < QvgMath::ZeroTol() ||
        (!isSpline && (std::min(a[i], b[i]) < -kNearlyInfinite ||
                       std::max(a[i], b[i]) > kNearlyInfinite))) {
      return true;
    }
  }
  return false;
}

// ---- Changes ---------------------------------------------------------------------------------

static QvgDomain stUnion(const QvTStructArray<QvgDomain>& pieces) {
  QvgDomain whole;
  for (const QvgDomain& piece : pieces) whole.Union(piece);
  return whole;
}

// A direction that repeats has no interval longer than its turn.  When `whole`, the union of the
// present range and the wanted one, is longer, it becomes one turn around the wanted one.
static enum_QvStatus stFitIntoTurn(double turn, const QvgInterval& wanted, QvgInterval& whole) {
  // A turn of 0 marks a direction that doesn't repeat, which may grow to any length.
  if (turn == 0.0 || whole.Length() <= turn) return kStatusOk;
  // The slack lets a wanted interval of just one turn pass in spite of rounding.
  if (wanted.Length() > (1.0 + QvgMath::ZeroTol()) * turn) return kStatusSevere;
  whole = wanted;
  // With a turn of 360, a present range of 0 to 200 and a wanted one of 300 to 400, the union is
  // 400 long. The wanted 100 then grows by 130 at each end, to 170 to 530. The max stops a wanted
  // interval slightly over one turn from shrinking.
  whole.Enlarge(std::max(0.0, (turn - wanted.Length()) / 2.0));
  return kStatusOk;
}

enum_QvStatus QvgSurface::ExtendTo(const QvgDomain& domain, const EQvgExtendType* type) {
  // Set before anything else, so the new type stays even when the domain is covered already or a
  // later step fails.
  if (type) QV_RETURN_IF_FAILED(SetExtendType(*type));
  QvgDomain whole = GetDomain();
  if (whole.IncludesTol(domain, /*strict=*/false)) return kStatusOk;
  whole.Union(domain);

  QvTStructArray<QvgDomain> pieces;
  // The plain union is tried first. A failure is put down to a repeating direction that has grown
  // past its turn, and the second try uses a range cut to one turn. That range still holds the
  // wanted domain, though perhaps not all of the present one.
  if (QvFailed(ConvDomainToAnalyticDomain(whole, pieces, /*followSwap=*/true, nullptr,
                                          /*keepWhole=*/true))) {
    QvgInterval u = whole.Range(0), v = whole.Range(1);
    if (QvFailed(stFitIntoTurn(m_param.Turn(0), domain.Range(0), u)) ||
        QvFailed(stFitIntoTurn(m_param.Turn(1), domain.Range(1), v))) {
      return kStatusSevere;
    }
    whole.Init({u.Min(), v.Min()}, {u.Max(), v.Max()});
    QV_RETURN_IF_FAILED(ConvDomainToAnalyticDomain(whole, pieces, /*followSwap=*/true, nullptr,
                                                   /*keepWhole=*/true));
  }

  bool changed = false;
  // The kind extends what it is made of before the range grows over it. kStatusUndefinedFunction
  // means only that it has no step of its own here, so the range is still changed; other failures
  // stop before that.
  const enum_QvStatus status = AnalyticExtendTo(stUnion(pieces), changed);
  if (status != kStatusUndefinedFunction) QV_RETURN_IF_FAILED(status);
  return QvReported(TrimOrExtend(whole));
}

enum_QvStatus QvgSurface::TrimSubGeometryWithDomain(const QvgDomain& domain) {
  QvTStructArray<QvgDomain> pieces;
  // The surface's own range is trimmed first, so a domain that Trim refuses never reaches the
  // parts. A failure after this leaves the range trimmed.
  QV_RETURN_IF_FAILED(Trim(domain));
  QV_RETURN_IF_FAILED(ConvDomainToAnalyticDomain(domain, pieces, /*followSwap=*/true));
  return QvReported(AnalyticTrimSubGeometryWithDomain(pieces));
}

// ---- What kinds leave out --------------------------------------------------------------------

enum_QvStatus QvgSurface::CreateOffset(const double&, QvgSurface*&) const {
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgSurface::AnalyticEvaluatePoint(const QvgVector2d&, double, bool,
                                                QvgVector3d&) const {
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgSurface::AnalyticEvaluate(const QvgVector2d&, int, int, bool, bool, bool, double,
                                           bool, QvgVector3d*) const {
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgSurface::AnalyticEvaluate(const QvgVector2d&, int, int, bool, bool, bool, double,
                                           bool, QvgVector3d*, QvgVector3d*) const {
  return kStatusUndefinedFunction;
}

// Builds the normal from the first derivatives, for kinds without a shorter way. It depends on
// AnalyticEvaluate, so a kind that supplies neither passes on kStatusUndefinedFunction.
enum_QvStatus QvgSurface::AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide,
                                                 double tol, bool onExtension,
                                                 QvgVector3d& normal) const {
  QvgVector3d d[QvgDerivatives::Count(1, 1)];
  QV_RETURN_IF_FAILED(
      AnalyticEvaluate(auv, 1, 1, uSide, vSide, /*third=*/false, tol, onExtension, d));
  QvgVector3d& u = d[QvgDerivatives::Index(1, 0, /*vOrder=*/1)];
  QvgVector3d& v = d[QvgDerivatives::Index(0, 1, /*vOrder=*/1)];
  // Both directions are normalised before the cross product, so its length depends on the angle
  // between them alone. Two derivatives of length 1e-6 would otherwise give a product of at most
  // 1e-12, which looks like no normal at all.
  QV_RETURN_IF_FAILED(u.normalize());
  QV_RETURN_IF_FAILED(v.normalize());
  normal = u * v;
  return QvReported(normal.normalize());
}

enum_QvStatus QvgSurface::AnalyticIsSingularity(const QvgVector2d&, double, bool&, bool&) const {
  // This status makes IsSingularity measure the lines itself.
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgSurface::AnalyticPointSolve(const QvgDomain&, bool, const QvgVector3d&, double,
                                             double, bool, QvTStructArray<QvgVector2d>&,
                                             const double*, const double*) const {
  return kStatusUndefinedFunction;
}

const QvgVector2d* QvgSurface::GetAnalyticTolUV(double, QvgVector2d&, const QvgVector2d*) const {
  return nullptr;
}

enum_QvStatus QvgSurface::AnalyticBoundingBox(const QvgDomain&, QvgOrientedBox&) const {
  return kStatusUndefinedFunction;
}

QvgDomain QvgSurface::AnalyticGetMaxUVDomain() const {
  QvTStructArray<QvgDomain> pieces;
  // One domain around all pieces, including the gaps between them; when the pieces can't be had it
  // is a default domain.
  return QvFailed(GetAnalyticUVDomain(pieces)) ? QvgDomain() : stUnion(pieces);
}

enum_QvStatus QvgSurface::AnalyticFindDependantLengthParameters(bool& u, bool& v) const {
  // Neither parameter is a length unless a kind says so, and GoesOnForEver then answers no.
  u = v = false;
  return kStatusOk;
}

enum_QvStatus QvgSurface::CreateAnalyticIsoParametricCurve(bool, double, double, QvgCurve*&) const {
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgSurface::MakeAnalyticNurb(const QvgDomain&, const QvgApproxParameters&,
                                           QvgBSplineSurface*&, double&) const {
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgSurface::ConvertToNurbSubGeometry(const QvgApproxParameters&, double& deviation) {
  // Nothing is replaced, so nothing deviates.
  deviation = 0.0;
  return kStatusOk;
}

// Succeeds without a change, so a kind with dimensions of its own has to supply its own version.
enum_QvStatus QvgSurface::AnalyticScaleCanonique(double) { return kStatusOk; }

enum_QvStatus QvgSurface::AnalyticTrimSubGeometryWithDomain(const QvTStructArray<QvgDomain>&) {
  return kStatusOk;
}

enum_QvStatus QvgSurface::AnalyticExtendTo(const QvgDomain&, bool&) {
  // Not a success, yet ExtendTo accepts it and changes the range alone.
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgSurface::HasQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d&, bool& has,
                                                                     const double*) const {
  has = false;
  return kStatusOk;
}

enum_QvStatus QvgSurface::RemoveQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d&,
                                                                        QvgVector2d* factor,
                                                                        QvgVector2d* offset) {
  // Factor 1 and offset 0 map each parameter to itself. Either pointer may be null when the caller
  // has no use for it.
  if (factor) factor->set(1.0, 1.0);
  if (offset) offset->set(0.0, 0.0);
  return kStatusOk;
}
