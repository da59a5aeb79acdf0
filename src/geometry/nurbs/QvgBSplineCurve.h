#pragma once

#include <Geom_BSplineCurve.hxx>

#include "foundation/QvgVector.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"

class QvgAxis2Placement;
class QvgProjectPointOnBCurve;
struct QvgKnots;
struct QvgSplineNet;
template <class P, class G>
class QvgProjectPointManager;

/// A B-spline curve, with or without weights, in space or (with z = 0) in a parameter plane.  Files
/// hold most exact curves as such, and any other kind turns into one with MakeQvNurb.
///
///     QvgBSplineCurve* curve = nullptr;   // the caller owns it
///     if (QvFailed(QvgBSplineCurve::Create(poles, &weights, knots, mults, 3, 3, nullptr, curve)))
///
/// The numbers live in one piece of memory, or in an object of OpenCASCADE once anyone needs
/// that: it is a dozen pieces, while most curves of a file are drawn on a surface, asked for a few
/// points and let go.  They are always without periods and with full knots at both ends.  Whether
/// the parameter runs round is only known to the curve's parameter mapping.
///
/// Edits answer 301 where OpenCASCADE throws.  A failed one may have done its first steps,
/// but leaves a sound curve.
class QvgBSplineCurve : public QvgShapeKind<QvgBSplineCurve, QvgCurve, kTypeGeomBSplineCurve> {
 public:
  /// Empty: of use only after CreateFromData.
  QvgBSplineCurve() = default;
  QvgBSplineCurve(const QvgBSplineCurve& other);
  ~QvgBSplineCurve() override;

  // ---- New curves, which the caller owns -------------------------------------------------------

  /// `weights` may be null or empty.  `knots` are distinct and rise; `mults` tells how often each
  /// counts.  `dimension` is 3, or 2 in a parameter plane.  `periodic` says whether the parameter
  /// runs round; without it the curve looks for itself.
  ///
  /// Numbers that are infinite or none and weights that differ by more than a million times answer
  /// 20, counts that don't fit together -1.  Knots that count too often are repaired.
  static enum_QvStatus Create(const QvTStructArray<QvgVector3d>& poles,
                              const QvTArray<double>* weights, const QvTArray<double>& knots,
                              const QvTArray<unsigned int>& mults, unsigned int degree,
                              unsigned int dimension, const bool* periodic, QvgBSplineCurve*& out);
  /// The same from a sequence that repeats each knot as often as it counts.
  static enum_QvStatus Create(const QvTStructArray<QvgVector3d>& poles,
                              const QvTArray<double>* weights, const QvTArray<double>& flatKnots,
                              unsigned int degree, unsigned int dimension, const bool* periodic,
                              QvgBSplineCurve*& out);
  /// Careful: shares `curve`, so that an edit of one is seen by the other, which does not know.
  static enum_QvStatus CreateFromOCC(const Handle(Geom_BSplineCurve)& curve,
                                     unsigned int dimension, QvgBSplineCurve*& out);
  /// Over [0, 1].
  static enum_QvStatus CreateLineSegment(const QvgVector3d& start, const QvgVector3d& end,
                                         unsigned int dimension, QvgBSplineCurve*& out);
  /// A curve that stays in one point, over [0, 1].
  static enum_QvStatus CreateDegenerate(const QvgVector3d& point, unsigned int dimension,
                                        QvgBSplineCurve*& out);
  /// The arc of a conic from `start` to `end` that has the two directions there and passes through
  /// `through`, over [0, 1].  Answers -1 for half an ellipse or more, which needs two arcs.
  static enum_QvStatus CreateArc(const QvgVector3d& start, const QvgVector3d& startTangent,
                                 const QvgVector3d& end, const QvgVector3d& endTangent,
                                 const QvgVector3d& through, QvgBSplineCurve*& out);
  /// An exact arc about the placement's Z axis, of up to one turn, over [0, 1].  The angles are in
  /// radians, measured from X.
  static enum_QvStatus CreateQuadraticCircleSegment(const QvgAxis2Placement& placement,
                                                    double radius, double startAngle,
                                                    double endAngle, unsigned int dimension,
                                                    QvgBSplineCurve*& out);

  /// Fills an empty curve; see Create.
  enum_QvStatus CreateFromData(const QvTStructArray<QvgVector3d>& poles,
                               const QvTArray<double>* weights, const QvTArray<double>& knots,
                               const QvTArray<unsigned int>& mults, unsigned int degree,
                               unsigned int dimension, const bool* periodic);
  /// The same with numbers that nobody needs any more.
  enum_QvStatus CreateFromNet(QvgSplineNet& net, unsigned int dimension, const bool* periodic);

  // ---- Data; only for a curve that is not empty ------------------------------------------------

  unsigned int NbKnots() const;
  unsigned int NbCtrlPt() const;
  unsigned int GetDegree() const;
  bool IsRational() const;
  double StartParam() const;
  double EndParam() const;
  /// The distinct knots, and how often each counts.
  enum_QvStatus GetKnots(QvTArray<double>& knots) const;
  enum_QvStatus GetMult(QvTArray<unsigned int>& mults) const;
  enum_QvStatus GetCtrlPt(QvTStructArray<QvgVector3d>& poles) const;
  /// Empty for a curve without weights.  Very large and very small weights come back scaled.
  enum_QvStatus GetWeight(QvTArray<double>& weights) const;
  enum_QvStatus GetData(QvTStructArray<QvgVector3d>& poles, QvTArray<double>& weights,
                        QvTArray<double>& knots, QvTArray<unsigned int>& mults,
                        unsigned int& degree, unsigned int& dimension, bool& periodic) const;
  /// Shared, as in CreateFromOCC.  Throws when there is no memory for it.
  const Handle(Geom_BSplineCurve)& GetOccCurve() const;

  // ---- See QvgCurve ----------------------------------------------------------------------------

  bool IsAnalytic() const override { return false; }
  QvgInterval GetInterval() const override;
  bool IsPeriodic(const double* tol = nullptr) const override;
  bool IsDegenerate() const override;

  /// Up to the fourth derivative.  On a knot, those of the span before it.  Beyond the ends the
  /// curve goes on along its tangents.
  enum_QvStatus Evaluate(double t, unsigned int order, double tol, bool onExtension,
                         QvgVector3d* out, bool = true, bool = true) const override;
  enum_QvStatus EvaluatePoint(double t, double tol, bool onExtension, QvgVector3d& point,
                              bool = true) const override;
  enum_QvStatus AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                  QvTArray<double>& breaks) const override;
  enum_QvStatus GetAABox(const QvgInterval& range, QvgBoundingBox& box) const override;
  enum_QvStatus GetAOBox(const QvgInterval& range, QvgOrientedBox& box) const override;

  /// The first one makes the curve ready for others; see QvgProjectPointManager.
  enum_QvStatus ProjectPoint(const QvgInterval& interval, const QvgVector3d& point,
                             bool closestOnly, const double* distance, double tol, bool onExtension,
                             QvTStructArray<QvgProjPtOnCrv>& results,
                             const double* limit = nullptr) const override;

  /// The curve itself, with its weights, unless the settings ask for Bezier pieces.
  enum_QvStatus MakeQvNurb(const QvgInterval* interval, const QvgApproxParameters& settings,
                           double& error, QvgBSplineCurve*& out) const override;

  enum_QvStatus Transform(const QvgAxis2Placement& placement, const QvgVector3d* scale) override;
  enum_QvStatus Reverse() override;
  /// Also over the seam of a closed curve, and whole turns away.  Bounds near a knot move to it,
  /// and a range that is too short for a curve leaves its point.
  enum_QvStatus Trim(const QvgInterval& range) override;
  /// The same without moving any bound.
  enum_QvStatus TrimExact(const QvgInterval& range);
  /// Only grows the curve, and no closed one.
  enum_QvStatus ExtendTo(const QvgInterval& range, const EQvgExtendType* type = nullptr) override;
  enum_QvStatus Reparametrize(const QvgInterval& range) override;

  // ---- Only for B-splines ----------------------------------------------------------------------

  /// The smoothness as OpenCASCADE counts it: GeomAbs_C0 and so on.
  enum_QvStatus Continuity(int& continuity) const;
  enum_QvStatus IncreaseDegree(unsigned int degree);
  /// Adds `mult` to how often the knot counts; a new one is inserted.
  enum_QvStatus InsertKnot(const double& t, unsigned int mult);
  /// Gives both curves the same range, degree and knots.
  enum_QvStatus MakeCompatible(QvgBSplineCurve& other);
  /// Puts `other` behind the end; its parameters move up.  Answers -1 when it starts farther away
  /// than `tol`, or a rounding without it.
  enum_QvStatus ConcatenateWith(const QvgBSplineCurve* other, const double* tol);
  /// `out` is a new line or arc that runs as this curve does over `range`, within `tol`; null when
  /// the whole curve is neither.  With `uniformOnly` it also has to run evenly, though a quadratic
  /// with weights always counts.  An arc is counted in degrees, from 0.
  ///
  /// Careful: without `tol` only rounding is allowed, which shapes from files seldom keep.
  enum_QvStatus CreateAnalytic(const QvgInterval& range, bool uniformOnly, const double* tol,
                               QvgCurve*& out) const;
  /// `out` is a new curve, the projection of this one at a right angle.
  enum_QvStatus ProjectOnPlane(const QvgVector3d& origin, const QvgVector3d& normal,
                               QvgCurve*& out) const;

  /// The numbers of the curve as a net, raised to `degree` if that is higher.
  enum_QvStatus GetNet(QvgSplineNet& net, unsigned int degree = 0) const;
  /// Forgets what was prepared for projections.
  enum_QvStatus DeleteProjectPointCache() const;

 private:
  friend class QvgProjectPointManager<QvgProjectPointOnBCurve, QvgBSplineCurve>;

  // Where the numbers stand.  Knots repeat as often as they count; a pole has three coordinates.
  struct Numbers {
    int degree = 0;
    int size = 0;  // the number of poles
    const double* knots = nullptr;
    const double* poles = nullptr;
    const double* weights = nullptr;  // null for none

    int KnotCount() const { return size + degree + 1; }
  };
  static void EvaluateNumbers(const Numbers& curve, double u, unsigned int order, QvgVector3d* out);

  Numbers GetNumbers() const;
  bool TakeNumbers(const QvgSplineNet& net, unsigned int dimension);
  void SetDimension(unsigned int dimension) { dimension == 2 ? ConvertTo2D() : ConvertTo3D(); }
  // Brings the parameter mapping up to date; every change of the range ends with it.
  enum_QvStatus InitParam(const bool* periodic);
  enum_QvStatus CollectBoxPoints(const QvgInterval& range,
                                 QvTStructArray<QvgVector3d>& points) const;
  enum_QvStatus AddFeetBeyondEnds(const QvgVector3d& point, double maxDistance,
                                  QvTStructArray<QvgProjPtOnCrv>& results) const;
  // Changes a copy and takes it over, so that a failure changes nothing, nor does a shared curve.
  template <class Change>
  enum_QvStatus Edit(Change change) {
    return QvgGuarded([&] {
      const auto edited = Handle(Geom_BSplineCurve)::DownCast(GetOccCurve()->Copy());
      change(*edited);
      m_occCurve = edited;
    });
  }
  enum_QvStatus CutCopy(const QvgInterval& range, Handle(Geom_BSplineCurve)& part) const;
  enum_QvStatus TrimTo(const QvgInterval& range, bool snap);
  enum_QvStatus TrimRound(const QvgInterval& range);
  enum_QvStatus InsertKnots(const QvgKnots& missing);
  enum_QvStatus ExtendEnd(bool atEnd, double to, bool isCurved);

  // Knots, poles and weights; of no meaning once there is an object of OpenCASCADE.
  mutable QvTArray<double> m_numbers;
  int m_degree = 0;
  int m_size = 0;
  mutable Handle(Geom_BSplineCurve) m_occCurve;
  mutable int m_projectCacheIndex = -1;  // see QvgProjectPointManager
};
