#pragma once

#include <memory>

#include "geometry/core/QvgParam2d.h"
#include "geometry/core/QvgTransform.h"
#include "geometry/shape/QvgGeometry.h"

class QvgApproxParameters;
class QvgBSplineSurface;
class QvgBoundingBox;
class QvgCurve;
class QvgOrientedBox;
class QvgPlane;
struct QvgProjPtOnSurf;

/// A surface of any kind.  Callers speak of it in "user parameters" (u, v), those of the file, and
/// in points of the model; lengths and tolerances are the model's.
///
///     QvgVector3d point;
///     if (QvFailed(surface.EvaluatePoint(uv, point))) return ...;
///
/// A kind describes its shape once, in a simple frame of its own ("analytic") and with its own
/// parameters: its operations are the second half of this class, and their names begin with
/// Analytic.  What stands between the two is the same for all kinds and kept here: the transform
/// from the simple frame into the model, and the mapping of the parameters, which may trim,
/// reverse, stretch or exchange them.
///
/// Surfaces are shared.  Before a change, take one's own copy with MakeQvCstPtrMutable.
///
/// Unless an operation says otherwise, it answers the status of whatever failed beneath it, and
/// its outputs may then be partly written.
class QvgSurface : public QvKind<QvgSurface, QvgGeometry, kTypeGeomSurface> {
 public:
  /// Neither transform nor parameter mappings: a reader fills them in.
  QvgSurface() = default;
  /// Lies in the frame given; without a transform when that is exactly the global one.  The
  /// parameter mappings are still missing.
  QvgSurface(const QvgVector3d& origin, const QvgVector3d& xDirection,
             const QvgVector3d& yDirection);
  QvgSurface(const QvgSurface& other);
  QvgSurface& operator=(const QvgSurface&) = delete;

  /// `out` is a new surface of the same kind that the caller owns; what it is built from, such as
  /// a profile, stays shared.  Each kind has its own; here 22.
  virtual enum_QvStatus Copy(QvgSurface*& out) const;

  // ---- Points and directions -----------------------------------------------------------------
  //
  // `onExtension` also allows parameters outside the domain.  `tol` is for kinds that have to
  // search for their points.  At a crease, `uSide` and `vSide` choose the side from which the
  // derivatives are taken.

  /// Within 5e-9, and not beyond the domain.
  virtual enum_QvStatus EvaluatePoint(const QvgVector2d& uv, QvgVector3d& point) const;
  /// The point, and the derivatives up to `order` in both directions; `out` holds (order + 1)^2
  /// vectors, in the order that QvgDerivatives.h tells.
  virtual enum_QvStatus Evaluate(const QvgVector2d& uv, int order, const double& tol,
                                 bool onExtension, QvgVector3d* out, bool uSide = true,
                                 bool vSide = true) const;
  /// The same for blends between two surfaces, which have a second array to fill: `out2` comes as
  /// the kind gives it, in its own frame.  All other kinds answer -1.
  virtual enum_QvStatus Evaluate(const QvgVector2d& uv, int order, const double& tol,
                                 bool onExtension, QvgVector3d* out, QvgVector3d* out2, bool uSide,
                                 bool vSide) const;
  /// A unit vector along Su x Sv.  Fails where the surface has none, as at an apex.
  virtual enum_QvStatus EvaluateNormal(const QvgVector2d& uv, const double& tol, bool onExtension,
                                       QvgVector3d& normal) const;
  /// Whether a line of the parameter plane shrinks to a point here, as at a pole; `direction` is
  /// true when it is a line along u, so that Su vanishes, and false when it runs along v.
  virtual enum_QvStatus IsSingularity(const QvgVector2d& uv, const double& tol, bool& direction,
                                      bool& singular) const;

  // ---- The nearest points --------------------------------------------------------------------

  /// Finds the feet of the perpendiculars from `point`.  With `nearestOnly`, `results` holds the
  /// nearest ones (all within `tol` of the best) and their points; otherwise all, by u and then v,
  /// without their points.  Without `onExtension`, a foot outside the domain moves to its edge.
  /// `expected`, if given, is the distance at which the foot should lie; nearest points expected at
  /// 0 count only up to `maxDistance`, or `tol` without it.
  virtual enum_QvStatus ProjectPoint(const QvgVector3d& point, bool nearestOnly,
                                     const double* expected, const double& tol, bool onExtension,
                                     QvTStructArray<QvgProjPtOnSurf>& results,
                                     const double* maxDistance = nullptr) const;
  /// Finds the foot that fits best to `guess`, inside `domain`.  `found` tells whether there is
  /// one; with `withinTolOnly`, only when it is no farther than `tol`.  `seamCrossing` lets it lie
  /// beyond the seam of a closed surface, as seen from the guess.
  virtual enum_QvStatus ProjectPointWithGuess(const QvgDomain& domain, const QvgVector3d& point,
                                              const QvgVector2d& guess, const double& tol,
                                              bool withinTolOnly, bool onExtension, bool& found,
                                              QvgProjPtOnSurf& result, bool seamCrossing) const;

  // ---- Extent --------------------------------------------------------------------------------

  /// The user parameters that the surface covers.
  virtual QvgDomain GetDomain() const { return m_param.GetNaturalUVDomain(); }
  /// A box around what `domain` covers: along the axes of the model, or of the surface's frame.
  virtual enum_QvStatus GetAABox(const QvgDomain& domain, QvgBoundingBox& box) const;
  virtual enum_QvStatus GetAOBox(const QvgDomain& domain, QvgOrientedBox& box) const;
  /// Whether the edges at the two ends of u (with `inU`) or of v coincide point by point.  Without
  /// `tol` within 5e-9.
  virtual bool IsClosed(bool inU, const double* tol = nullptr) const;
  /// And whether dS/dv goes on without a bend there.  Only that one is compared, so that a surface
  /// with a crease along its u seam counts too: its parameters may run round, and each side of the
  /// seam keeps its own normals.
  virtual bool IsPeriodic(bool inU, const double* tol = nullptr) const;
  /// Whether a bound stands for none (QvgMath::Infinite).
  virtual bool IsInfinite() const;
  /// Which user parameters are lengths, so that they change when the surface is scaled.
  virtual enum_QvStatus FindDependantLengthParameters(bool& u, bool& v) const;
  /// Whether the shape itself goes on for ever, as planes, cylinders and cones do: then it is the
  /// file alone that ends it, and often far beyond the part.
  virtual bool GoesOnForEver() const;

  // ---- Changes -------------------------------------------------------------------------------

  /// Moves the surface: first the factors `scale`, if given, and then `placement`.
  enum_QvStatus Transform(const QvgAxis2Placement& placement, const QvgVector3d* scale) override;
  /// Cuts the surface down to `domain`.
  virtual enum_QvStatus Trim(const QvgDomain& domain) { return m_param.TrimWithDomain(domain); }
  /// The same, also for what the surface is built from, such as a profile.
  virtual enum_QvStatus TrimSubGeometryWithDomain(const QvgDomain& domain);
  /// Lets the surface cover `domain` too.  A closed one grows to a whole turn at most; -1 beyond.
  virtual enum_QvStatus ExtendTo(const QvgDomain& domain, const EQvgExtendType* type = nullptr);
  /// Lets one direction run backwards.  Careful: `analyticU` names the direction of the shape
  /// beneath, which is the user's v when the two are exchanged.
  virtual enum_QvStatus Reverse(bool analyticU) { return m_param.Reverse(analyticU); }
  /// Stretches the parameters so that `domain` covers what the present one covers.
  virtual enum_QvStatus Reparameterize(const QvgDomain& domain) {
    return m_param.Reparameterize(domain);
  }
  /// Exchanges the user's u and v.
  virtual enum_QvStatus SwapUV() { return m_param.SwapUV(); }

  // ---- New geometry, which the caller owns ---------------------------------------------------

  /// The curve along which u (with `isU`) or v keeps `value`, over the whole domain.  Its
  /// parameter is the other one of the surface.
  virtual enum_QvStatus CreateIso(const double& value, const double& tol, bool isU,
                                  QvgCurve*& out) const;
  /// The curve in space that follows `curve`, a curve in the plane of the user parameters.
  virtual enum_QvStatus CurveOnSurf(const QvgCurve& curve, const QvgInterval& interval,
                                    const double& tol, QvgCurve*& out) const;
  /// The B-spline surface of the same shape, within the tolerance of `params`, over `domain` or all
  /// of it.  Points keep their parameters, but for those along conics: see QvgCurve.  `deviation`
  /// is the largest distance.  Answers 200 when the kind could not make it.
  virtual enum_QvStatus MakeQvNurb(const QvgDomain* domain, const QvgApproxParameters& params,
                                   QvgBSplineSurface*& out, double* deviation = nullptr) const;
  /// A surface at a constant distance from this one.  Here 22.
  virtual enum_QvStatus CreateOffset(const double& distance, QvgSurface*& out) const;
  /// The plane, cylinder, cone, sphere or torus on which this surface lies within `tol`, with
  /// parameters of its own and over all that it can cover; otherwise a copy.
  enum_QvStatus CreateAnalyticFromPointRegression(double tol, QvgSurface*& out) const;
  /// The same surface without scale: its own dimensions take up the factor.  `out` is null when
  /// there is nothing to change; -1 when the three factors differ.  Parameters that are lengths
  /// change by uFactor and vFactor, and `changed` tells whether any did.
  virtual enum_QvStatus CreateUnscaledCanonique(QvgSurface*& out, bool& changed, double& uFactor,
                                                double& vFactor) const;

  // ---- The transform -------------------------------------------------------------------------

  bool HaveTransform() const { return m_transform != nullptr; }
  /// From the simple frame into the model; the identity for a surface without.
  const QvgTransform& GetTransform() const {
    return m_transform ? *m_transform : QvgTransform::Identity();
  }
  /// Stores a copy, or nothing for exactly the identity.
  enum_QvStatus SetTransform(const QvgTransform& transform);
  /// `out` is a copy of `plane`, seen from the simple frame.
  enum_QvStatus TransformPlaneToAnalyticSpace(const QvgPlane& plane, QvgPlane*& out) const;

  // ---- The parameters; see QvgParam2d --------------------------------------------------------

  const QvgParam2d* GetParam() const { return &m_param; }
  QvgParam2d* GetParam() { return &m_param; }
  void SetParam(const QvgParam2d& param) { m_param = param; }
  bool IsSwapUV() const { return m_param.IsSwapUV(); }
  /// See Reverse.
  bool IsReversed(bool analyticU) const { return m_param.IsReversed(analyticU); }
  enum_QvStatus GetCoeffA(QvgVector2d& out) const { return m_param.GetCoeffA(out, false); }
  enum_QvStatus GetCoeffB(QvgVector2d& out) const { return m_param.GetCoeffB(out, false); }
  enum_QvStatus TrimOrExtend(const QvgDomain& domain) { return m_param.TrimOrExtend(domain); }
  enum_QvStatus ConvAngleTo(double newPi, QvgVector2d* factors = nullptr) {
    return m_param.ConvAngleTo(newPi, factors);
  }
  enum_QvStatus ConvToRad(QvgVector2d* factors = nullptr) { return m_param.ConvToRad(factors); }
  enum_QvStatus ConvToDeg(QvgVector2d* factors = nullptr) { return m_param.ConvToDeg(factors); }
  QvgVector2d ConvParamToAnalyticParam(const QvgVector2d& uv, bool analyticOrder) const {
    return m_param.ConvParamToAnalyticParam(uv, analyticOrder);
  }
  QvgVector2d ConvAnalyticParamToParam(const QvgVector2d& auv, bool analyticOrder,
                                       const QvgVector2d* reference = nullptr,
                                       const QvgVector2d* tolerance = nullptr) const {
    return m_param.ConvAnalyticParamToParam(auv, analyticOrder, reference, tolerance);
  }
  enum_QvStatus ConvDomainToAnalyticDomain(const QvgDomain& domain, QvTStructArray<QvgDomain>& out,
                                           bool followSwap, QvTArray<bool>* splitFlags = nullptr,
                                           bool keepWhole = false) const {
    return m_param.ConvDomainToAnalyticDomain(domain, out, followSwap, splitFlags, keepWhole);
  }
  enum_QvStatus ConvAnalyticDomainToDomain(const QvgDomain& adomain, QvTStructArray<QvgDomain>& out,
                                           bool followSwap) const {
    return m_param.ConvAnalyticDomainToDomain(adomain, out, followSwap);
  }
  /// The analytic domains that the whole surface covers: several where it runs over a seam.
  enum_QvStatus GetAnalyticUVDomain(QvTStructArray<QvgDomain>& out) const {
    return ConvDomainToAnalyticDomain(GetDomain(), out, /*followSwap=*/true);
  }

  // ============================================================================================
  // What a kind fills in.  Points lie in its simple frame, `auv` and `adomain` are its own
  // parameters, u always being its own u.  Tolerances have been converted too.  A kind that leaves
  // an operation out answers 22 with the outputs untouched, unless something else is said.
  // ============================================================================================

  virtual enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                              QvgVector3d& point) const;
  /// Writes the derivatives into an array of zeros.  `third` is always false.
  virtual enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                         bool vSide, bool third, double tol, bool onExtension,
                                         QvgVector3d* out) const;
  /// For blends only; see Evaluate.
  virtual enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                         bool vSide, bool third, double tol, bool onExtension,
                                         QvgVector3d* out, QvgVector3d* out2) const;
  /// Here Su x Sv, made a unit vector; -1 where a derivative vanishes.
  virtual enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide,
                                               double tol, bool onExtension,
                                               QvgVector3d& normal) const;
  /// As IsSingularity.  After a 22 the caller looks at the derivatives.
  virtual enum_QvStatus AnalyticIsSingularity(const QvgVector2d& auv, double tol, bool& direction,
                                              bool& singular) const;

  /// All feet of the perpendiculars from `apoint`, or at least the nearest with `nearestOnly`.
  /// `halfTol` is for evaluating, `tol` for comparing; `expected` and `maxDistance` are those of
  /// ProjectPoint, as lengths of the model.
  virtual enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                           const QvgVector3d& apoint, double halfTol, double tol,
                                           bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                           const double* expected, const double* maxDistance) const;
  /// The foot that fits best to `astart`.  Sets `found` to true, but need not set it to false:
  /// clear it first.  Here the best one of AnalyticPointSolve, or else a search from `astart`.
  virtual enum_QvStatus AnalyticLocalPointSolve(const QvgVector3d& apoint,
                                                const QvgVector2d& astart, const QvgDomain& adomain,
                                                double halfTol, double tol, bool onExtension,
                                                bool& found, QvgVector2d& result,
                                                bool seamCrossing) const;
  /// True when only a search from a start value finds a foot: then no other way is tried.
  virtual bool DoIterativeLocalPointSolve() const { return false; }
  /// True when solving for all feet is cheaper than a search from a start value.
  virtual bool DoGlobalPointSolveInsteadOfLocal() const { return false; }
  /// How far the parameters may move while the point moves by `tol`, at the user parameters `at`,
  /// if given.  Fills tolUV and answers its address.  Here null, with tolUV untouched: not known.
  virtual const QvgVector2d* GetAnalyticTolUV(double tol, QvgVector2d& tolUV,
                                              const QvgVector2d* at) const;

  virtual enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const;
  /// The union of all analytic domains of the surface; empty when they can't be told.
  virtual QvgDomain AnalyticGetMaxUVDomain() const;
  /// As FindDependantLengthParameters.  Here neither.
  virtual enum_QvStatus AnalyticFindDependantLengthParameters(bool& u, bool& v) const;

  /// The curve of constant u or v, with the other parameter.  After a 22 it is made by its points.
  virtual enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double tol,
                                                         QvgCurve*& out) const;
  /// The B-spline surface over `adomain`, with the parameters of the kind.  After a 22 the caller
  /// approximates the surface by its points.
  virtual enum_QvStatus MakeAnalyticNurb(const QvgDomain& adomain,
                                         const QvgApproxParameters& params, QvgBSplineSurface*& out,
                                         double& deviation) const;
  /// Replaces what the surface is built from by B-splines.  Here there is nothing to replace.
  virtual enum_QvStatus ConvertToNurbSubGeometry(const QvgApproxParameters& params,
                                                 double& deviation);

  /// Multiplies the kind's own dimensions.  Here it has none.
  virtual enum_QvStatus AnalyticScaleCanonique(double factor);
  /// Cuts down what the surface is built from.  Here there is nothing to cut.
  virtual enum_QvStatus AnalyticTrimSubGeometryWithDomain(
      const QvTStructArray<QvgDomain>& adomains);
  /// Makes what the surface is built from reach over `adomain`.
  virtual enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed);

  // For planes, whose endless range has ends in numbers.

  /// Whether the surroundings of `point`, up to `distance`, reach beyond that range.  Here false.
  virtual enum_QvStatus HasQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point,
                                                                   bool& has,
                                                                   const double* distance) const;
  /// Moves the origin of the parameters next to `point`.  An old parameter is factor * new +
  /// offset; both may be null.  Here (1, 1) and (0, 0).
  virtual enum_QvStatus RemoveQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point,
                                                                      QvgVector2d* factor,
                                                                      QvgVector2d* offset);

 protected:
  /// The search from a start value that needs nothing but Evaluate; see AnalyticLocalPointSolve.
  enum_QvStatus AnalyticLocalPointSolveIteratif(const QvgVector3d& apoint,
                                                const QvgVector2d& astart, const QvgDomain& adomain,
                                                double halfTol, double tol, bool onExtension,
                                                bool& found, QvgVector2d& result,
                                                bool seamCrossing) const;

  /// What a kind answers in its simple frame becomes what the caller asked for: by user parameters,
  /// and in the model.  `transform` may be null.  `d` is that of Evaluate.
  static enum_QvStatus DerivativesToModel(const QvgParam2d& param, const QvgTransform* transform,
                                          int order, QvgVector3d* d);
  static enum_QvStatus NormalToModel(const QvgParam2d& param, const QvgTransform* transform,
                                     QvgVector3d& normal);

 private:
  enum_QvStatus SolveFrom(const QvgVector2d& astart, const QvgVector3d& apoint, double tol,
                          bool onExtension, bool& found, QvgVector2d& result,
                          bool seamCrossing) const;
  enum_QvStatus MakeAnalyticNurbInPieces(const QvgDomain& domain, const QvgApproxParameters& params,
                                         QvgBSplineSurface*& out, double& deviation) const;

  std::unique_ptr<QvgTransform> m_transform;  // null for the identity
  QvgParam2d m_param;
};
