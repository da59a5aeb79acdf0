#pragma once

#include <memory>

#include "foundation/QvPtr.h"
#include "geometry/core/QvSense.h"
#include "geometry/core/QvgParam1d.h"
#include "geometry/core/QvgTransform.h"
#include "geometry/shape/QvgGeometry.h"
#include "geometry/shape/QvgProjectedPoint.h"

class QvgApproxParameters;
class QvgBSplineCurve;
class QvgBoundingBox;
class QvgOrientedBox;

/// A curve of any kind.  Callers speak of points in model space and of the user parameter t, the
/// one that files store and that trims, topology and tessellation use:
///
///     const QvgInterval range = curve.GetInterval();
///     QvgVector3d middle;
///     QV_RETURN_IF_FAILED(curve.EvaluatePoint(range.Mid(), tol, /*onExtension=*/false, middle));
///
/// A kind describes its shape in a simple frame of its own, where a line is the x axis and a
/// circle lies about the origin, and by a parameter s that suits it, such as the circle's angle.
/// It fills in the operations named Analytic..., which know nothing but this "canonical" shape.
/// Between the two stand the transform (QvgTransform: canonical to model space) and the
/// parameterisation (QvgParam1d: t to s, the trimmed interval of t, and the sense), and this class
/// alone applies them.
///
/// Lengths and tolerances are in the units of the model.  `onExtension` allows a curve to be
/// evaluated beyond its ends; without it t is moved to the nearer end.  Without a parameterisation
/// every operation that needs one answers 200.  What fails leaves its results as they were, unless
/// it says otherwise.  Whoever changes a curve that others may hold takes a copy first:
/// MakeQvCstPtrMutable.
class QvgCurve : public QvKind<QvgCurve, QvgGeometry, kTypeGeomCurve> {
 public:
  /// Without transform and parameterisation; readers fill them in.
  QvgCurve() = default;
  /// `dim` is 3, or 2 for a curve in the parameter plane of a surface.
  explicit QvgCurve(unsigned int dim) : m_dim(dim) {}
  /// Places the curve.  The exact axes of space at the origin need no transform, and get none.
  QvgCurve(const QvgVector3d& origin, const QvgVector3d& xDirection, const QvgVector3d& yDirection,
           unsigned int dim);
  QvgCurve(const QvgCurve& other);
  QvgCurve& operator=(const QvgCurve&) = delete;

  /// `out` is a new curve of the same kind that shares nothing with this one.  Kinds get this
  /// operation from QvgShapeKind.  Answers -1 for what is no kind.
  virtual enum_QvStatus Copy(QvgCurve*& out) const;

  // --- Points -----------------------------------------------------------------------------------

  /// The point at t.  `tol` only matters to curves that are themselves approximated.  The last
  /// flag is not used.
  virtual enum_QvStatus EvaluatePoint(double t, double tol, bool onExtension, QvgVector3d& point,
                                      bool = true) const;
  /// The point, out[0], and the derivatives by t up to `order`, out[1] to out[order].  Kinds
  /// support at least 2.  `side` tells from which side of a kink they are taken, for the kinds
  /// that know kinks.  The last flag is not used.
  virtual enum_QvStatus Evaluate(double t, unsigned int order, double tol, bool onExtension,
                                 QvgVector3d* out, bool side = true, bool = true) const;
  /// The points at both ends of the trimmed interval, and their t where wanted.
  virtual enum_QvStatus GetEnds(QvgVector3d& start, QvgVector3d& end, double* tStart = nullptr,
                                double* tEnd = nullptr) const;

  // --- Measures ---------------------------------------------------------------------------------

  /// The trimmed interval of t; empty without a parameterisation.
  virtual QvgInterval GetInterval() const;
  /// The length of 20 chords, whatever the tolerance: a little less than that of a bent curve.  0
  /// when it fails.
  virtual enum_QvStatus Length(const QvgInterval& interval, double tol, double& length) const;
  /// |C'|^2 / |C''|, at most 10,000: the radius of curvature where the speed is constant.
  virtual enum_QvStatus QvCurvatureRadiusApprox(double t, bool onExtension, double& radius) const;
  /// A box that holds the points of the interval, along the axes of space or along its own.
  virtual enum_QvStatus GetAABox(const QvgInterval& interval, QvgBoundingBox& box) const;
  virtual enum_QvStatus GetAOBox(const QvgInterval& interval, QvgOrientedBox& box) const;

  // The tolerance of the next two is 1e-12 where none is given.
  /// Whether the ends meet.  A curve that is a single point is not closed.
  virtual bool IsClosed(const double* tol = nullptr) const;
  /// Whether the curve goes on smoothly where its ends meet.
  virtual bool IsPeriodic(const double* tol = nullptr) const;
  /// The same, measured at the ends alone: both points, and directions within one degree.
  bool TestPeriodicity(const double* tol = nullptr) const;
  /// Whether the curve is a single point.
  virtual bool IsDegenerate() const;
  /// Whether a formula gives the curve; false for B-splines alone.
  virtual bool IsAnalytic() const { return true; }
  /// Where the curve may bend sharply between the ends of the interval, by growing t: at the knots
  /// of splines, the corners of polylines, the joints of chains, and wherever the curve does that
  /// this one follows.  Between two such places it is smooth.  `kinksOnly` leaves out the knots at
  /// which its direction stays, and only its curvature may jump.  Answers 20 for more than a turn.
  virtual enum_QvStatus GetBreaks(const QvgInterval& interval, bool kinksOnly,
                                  QvTArray<double>& breaks) const;
  /// Whether 11 points along the curve lie on the plane.
  virtual enum_QvStatus IsOnPlane(const QvgVector3d& planePoint, const QvgVector3d& planeNormal,
                                  double tol, bool& isOnPlane) const;

  // --- Projection -------------------------------------------------------------------------------
  // Each of these empties `results` first.  No result and status 0: nothing was found.

  /// The points of the interval that are nearest to `point`, or where the way to it meets the curve
  /// at a right angle; the nearest one comes first.  A closed curve's seam counts as two points.
  ///
  /// A foot beyond the interval is dropped; with `closestOnly` ends and corners count as well.
  /// `onExtension` takes every foot as it is.  `distance`, if given, says how far from `point` the
  /// wanted points are known to lie, 0 for a point on the curve; kinds may search with it, and then
  /// use `limit` as its tolerance (without one, `tol`).
  virtual enum_QvStatus ProjectPoint(const QvgInterval& interval, const QvgVector3d& point,
                                     bool closestOnly, const double* distance, double tol,
                                     bool onExtension, QvTStructArray<QvgProjPtOnCrv>& results,
                                     const double* limit = nullptr) const;
  /// One such point, found by steps from the parameter `guess`.  `result` only changes when one is
  /// found.  `overSeam` lets the steps of a closed curve pass its ends.
  virtual enum_QvStatus ProjectPointWithGuess(const QvgInterval& interval,
                                              const QvgVector3d& point, double guess,
                                              bool closestOnly, double tol, bool onExtension,
                                              bool& found, QvgProjPtOnCrv& result,
                                              bool overSeam = true) const;
  /// The nearest points, at most `tol` away, each found to within `precision` by further steps.
  /// With `tol` not above `precision` it is ProjectPoint alone, whatever the distance.
  virtual enum_QvStatus ProjectPointCurve(const QvgInterval& interval, const QvgVector3d& point,
                                          double precision, double tol, const double* distance,
                                          bool onExtension,
                                          QvTStructArray<QvgProjPtOnCrv>& results) const;
  /// The same, but the steps improve only parameter and distance: each result keeps the point that
  /// was found first.
  virtual enum_QvStatus ProjectPointIntersect(const QvgInterval& interval, const QvgVector3d& point,
                                              double precision, double tol, const double* distance,
                                              bool onExtension,
                                              QvTStructArray<QvgProjPtOnCrv>& results) const;

  // --- Conversion -------------------------------------------------------------------------------

  /// The curve over `interval`, or all of it, as a new B-spline over the same t.  Conics keep their
  /// shape alone, and run through it with another speed.  Kinds without an exact one are followed
  /// within the tolerance of the settings.  `error` is how far the two may lie apart.
  virtual enum_QvStatus MakeQvNurb(const QvgInterval* interval, const QvgApproxParameters& settings,
                                   double& error, QvgBSplineCurve*& out) const;
  /// Always approximates, point for point; see QvApproximateCurve.
  enum_QvStatus Approximate(const QvgInterval* interval, double tol, QvgBSplineCurve*& out) const;
  /// A new curve of the same shape and size whose transform has no size of its own: a factor k
  /// that is the same along all axes goes into the canonical shape, and the signs of a mirror stay.
  /// `scaled` tells that t was multiplied by k, as it is where t is a length; `scale` is that k.
  /// Uneven factors, and kinds that take none up, keep them.  With nothing to take up, `scale`
  /// stays untouched.
  virtual enum_QvStatus CreateUnscaledCanonique(QvgCurve*& out, bool& scaled, double& scale) const;
  /// Replaces the curves and surfaces that this one is made from by B-splines; `error` is how far
  /// that moved it.  Most kinds have none, and answer 0.
  virtual enum_QvStatus ConvertToNurbSubGeometry(const QvgApproxParameters& settings,
                                                 double& error);

  // --- Changes ----------------------------------------------------------------------------------

  // See QvgGeometry.
  enum_QvStatus Transform(const QvgAxis2Placement& placement, const QvgVector3d* scale) override;
  /// Cuts the curve down to an interval inside its own.
  virtual enum_QvStatus Trim(const QvgInterval& interval);
  /// Widens the curve to cover `interval` as well.  `type`, if given, is stored first (see
  /// SetExtendType).  Answers 22 for a kind that cannot be extended.
  virtual enum_QvStatus ExtendTo(const QvgInterval& interval, const EQvgExtendType* type = nullptr);
  /// Lets t run backwards over the same interval.
  virtual enum_QvStatus Reverse();
  /// Stretches t so that `interval` covers the whole curve.
  virtual enum_QvStatus Reparametrize(const QvgInterval& interval);
  /// Makes half a turn measure `halfTurn` in t.  `factor`, if given, receives what t was multiplied
  /// by; 1 for a curve whose t is no angle.
  virtual enum_QvStatus ConvAngleTo(double halfTurn, double* factor = nullptr);
  virtual enum_QvStatus ConvToDeg(double* factor = nullptr);
  virtual enum_QvStatus ConvToRad(double* factor = nullptr);
  /// Moves the start of an unbounded line near `point`, so that [-12345, 12345] holds the point's
  /// foot; t changes with it.  Other curves stay: `scale` becomes 1 and `offset` 0, where given.
  virtual enum_QvStatus RemoveQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point,
                                                                      double* scale = nullptr,
                                                                      double* offset = nullptr);
  virtual enum_QvStatus ConvertTo2D();
  virtual enum_QvStatus ConvertTo3D();

  // --- What the curve consists of ---------------------------------------------------------------

  /// 3, or 2 for a curve in the parameter plane of a surface.
  unsigned int GetDim() const { return m_dim; }
  /// False when canonical and model space are the same.
  bool HaveTransform() const { return m_transform != nullptr; }
  /// The identity where there is none.
  const QvgTransform& GetTransform() const { return m_transform ? *m_transform : Identity(); }
  /// Stores a copy.
  enum_QvStatus SetTransform(const QvgTransform& transform);
  /// Null only while a curve is being built.
  const QvgParam1d* GetParam() const { return m_param.get(); }
  QvgParam1d* GetParam() { return m_param.get(); }
  /// Stores a copy.
  enum_QvStatus SetParam(const QvgParam1d& param);
  /// Replaces the trimmed interval, without asking whether the curve reaches that far.
  enum_QvStatus SetInterval(const QvgInterval& interval);

  /// Whether the curve runs against its canonical shape.
  virtual bool IsReversed() const;
  /// Whether t is a length, so that it grows with the curve.
  virtual bool IsParameterLengthDependant() const { return AnalyticIsParameterLengthDependant(); }

  /// See QvgParam1d.  Without a parameterisation t and s are the same.
  double ConvParamToAnalyticParam(double t) const;
  double ConvAnalyticParamToParam(double s) const;
  enum_QvStatus ConvParamIntervalToAnalyticParamInterval(const QvgInterval& interval,
                                                         QvTStructArray<QvgInterval>& out,
                                                         bool keepWhole) const;

  // --- What a kind fills in ---------------------------------------------------------------------
  // Points, lengths and tolerances are canonical, parameters are s.  Each one answers 22 for a kind
  // without it, unless it says otherwise.  A kind needs the first three.

  virtual enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                              QvgVector3d& point) const;
  /// Careful: another order of arguments than in Evaluate.
  virtual enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                         bool onExtension, QvgVector3d* out) const;
  virtual enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                            QvgOrientedBox& box) const;
  /// The s of all points where the way to `point` leaves the curve at a right angle, or with
  /// `closestOnly` of the nearest alone, in any order and also beyond the trimmed interval.  See
  /// ProjectPoint for the others.  Without it ProjectPoint finds nothing.
  virtual enum_QvStatus AnalyticPointSolve(bool closestOnly, const QvgVector3d& point, double tol,
                                           bool onExtension, QvTArray<double>& solutions,
                                           const double* distance, const double* limit) const;
  /// Adds the s that GetBreaks speaks of, ends included, in any order.  Most kinds have none, and
  /// answer 0.
  virtual enum_QvStatus AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                          QvTArray<double>& breaks) const;
  /// The piece as a new B-spline over the same s.  Without it the curve is approximated.
  virtual enum_QvStatus MakeAnalyticNurb(const QvgInterval& interval,
                                         const QvgApproxParameters& settings, double& error,
                                         QvgBSplineCurve*& out) const;
  /// Makes the shape `scale` times as large.  Where s is a length, it is multiplied too.
  virtual enum_QvStatus AnalyticScaleCanonique(double scale);
  /// Whether s is a length; false.
  virtual bool AnalyticIsParameterLengthDependant() const { return false; }
  /// Widens the shape to cover the interval, or refuses to.
  virtual enum_QvStatus AnalyticExtendTo(const QvgInterval& interval);
  /// What else there is to trim; careful, the interval is one of t.  Most kinds have nothing.
  virtual enum_QvStatus AnalyticTrim(const QvgInterval& interval);

  /// The s that AnalyticPointSolve found, each as (s, t), by growing t.  One on the seam of a
  /// closed curve is there twice, with the t of either end.
  enum_QvStatus AnalyticGetAllSolutions(const QvTArray<double>& solutions,
                                        QvTStructArray<QvgVector2d>& pairs, double tol) const;

 protected:
  /// AnalyticGetBreaks for a kind that follows `base`, by whose t it counts.
  static enum_QvStatus AddBreaksOf(const QvgCurve* base, const QvgInterval& interval,
                                   bool kinksOnly, QvTArray<double>& breaks);
  /// For a curve that finds out how it goes on while it is evaluated.  Answers the old mapping,
  /// which evaluations may still be using.
  std::unique_ptr<QvgParam1d> ExchangeParam(std::unique_ptr<QvgParam1d> param) const;

 private:
  static const QvgTransform& Identity();
  // The s of a t, which without `onExtension` is first moved to the nearer end.
  double ToAnalytic(double t, bool onExtension) const;
  double ToCanonicalLength(double length) const;
  enum_QvStatus TakeUpScale(double size);
  enum_QvStatus JoinAnalyticNurbs(const QvgInterval& interval, const QvgApproxParameters& settings,
                                  double& error, QvPtr<QvgBSplineCurve>& out) const;

  std::unique_ptr<QvgTransform> m_transform;
  mutable std::unique_ptr<QvgParam1d> m_param;  // see ExchangeParam
  unsigned int m_dim = 3;
};

/// Where one who follows a curve in the given sense begins, and where he ends: on the piece in
/// `interval`, or on the whole curve.
enum_QvStatus EvaluateStart(const QvgCurve& curve, QvSense sense, QvgVector3d& point,
                            const QvgInterval* interval = nullptr);
enum_QvStatus EvaluateEnd(const QvgCurve& curve, QvSense sense, QvgVector3d& point,
                          const QvgInterval* interval = nullptr);
