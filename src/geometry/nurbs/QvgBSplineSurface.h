#pragma once

#include <Geom_BSplineSurface.hxx>
#include <cfloat>

#include "foundation/QvgVector.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

class QvgBSplineCurve;
class QvgInterval;
class QvgProjectPointOnBSurface;
struct QvgKnots;
struct QvgSplineNet;
template <class P, class G>
class QvgProjectPointManager;

/// A B-spline surface, with or without weights.  Files hold most free-form faces as such, and any
/// other kind turns into one with MakeQvNurb.
///
/// Control points and weights are listed with u outside: the one at (i, j) has the index i * nV +
/// j. A flag `inU` picks the direction u, or else v.
///
/// The numbers live in an object of OpenCASCADE, always without periods and with full knots
/// at all bounds.  Whether a parameter runs round is only known to the surface's parameter mapping.
///
/// Edits answer 301 where OpenCASCADE throws.  One that takes several steps may fail halfway,
/// and then leaves a sound surface.
class QvgBSplineSurface
    : public QvgShapeKind<QvgBSplineSurface, QvgSurface, kTypeGeomBSplineSurface> {
 public:
  /// Empty: of use only after CreateFromData.
  QvgBSplineSurface() = default;
  QvgBSplineSurface(const QvgBSplineSurface& other);
  ~QvgBSplineSurface() override;

  // ---- New surfaces, which the caller owns -----------------------------------------------------

  /// `weights` may be null or empty.  Knots are distinct and rise; the multiplicities tell how
  /// often each counts.  A periodic flag that points to true lets the parameter run round in any
  /// case; otherwise the surface looks for itself.
  ///
  /// Numbers that are infinite or none and weights that differ by more than a million times answer
  /// 20, counts that don't fit together -1.  Knots that count too often are repaired.
  static enum_QvStatus Create(const QvTStructArray<QvgVector3d>& poles,
                              const QvTArray<double>* weights, const QvTArray<double>& uKnots,
                              const QvTArray<double>& vKnots, const QvTArray<unsigned int>& uMults,
                              const QvTArray<unsigned int>& vMults, unsigned int uDegree,
                              unsigned int vDegree, const bool* uPeriodic, const bool* vPeriodic,
                              QvgBSplineSurface*& out);
  /// The same from sequences that repeat each knot as often as it counts.
  static enum_QvStatus Create(const QvTStructArray<QvgVector3d>& poles,
                              const QvTArray<double>* weights, const QvTArray<double>& uFlatKnots,
                              const QvTArray<double>& vFlatKnots, unsigned int uDegree,
                              unsigned int vDegree, const bool* uPeriodic, const bool* vPeriodic,
                              QvgBSplineSurface*& out);
  /// Careful: shares `surface`, so that an edit of it is seen here, but not known.
  static enum_QvStatus CreateFromOCC(const Handle(Geom_BSplineSurface)& surface,
                                     QvgBSplineSurface*& out);
  /// The surface that `curve` sweeps along `direction`.  u is the parameter of the curve, v the
  /// distance, which runs over `range`.
  static enum_QvStatus CreateExtrudeSurface(const QvgBSplineCurve* curve,
                                            const QvgVector3d& direction, const QvgInterval& range,
                                            QvgBSplineSurface*& result);
  /// The surface that `curve` sweeps when it turns about an axis, exactly.  u is the angle in
  /// degrees, which runs from 0 to `angle` and is exact every quarter turn or less; v is the
  /// parameter of the curve.  `result` is null on a failure.
  static enum_QvStatus CreateSurfOfRevolution(const QvgBSplineCurve* curve,
                                              const QvgVector3d& axisPoint,
                                              const QvgVector3d& axisDirection, const double& angle,
                                              QvgBSplineSurface*& result);

  /// Fills an empty surface; see Create.
  enum_QvStatus CreateFromData(const QvTStructArray<QvgVector3d>& poles,
                               const QvTArray<double>* weights, const QvTArray<double>& uKnots,
                               const QvTArray<double>& vKnots, const QvTArray<unsigned int>& uMults,
                               const QvTArray<unsigned int>& vMults, unsigned int uDegree,
                               unsigned int vDegree, const bool* uPeriodic, const bool* vPeriodic);

  // ---- Data; only for a surface that is not empty ----------------------------------------------

  unsigned int GetDegree(bool inU) const;
  unsigned int NbCtrlPt(bool inU) const;
  unsigned int NbKnots(bool inU) const;
  bool IsRational() const;
  /// The distinct knots, and how often each counts.
  enum_QvStatus GetKnots(bool inU, QvTArray<double>& knots, QvTArray<unsigned int>* mults) const;
  enum_QvStatus GetCtrlPt(QvTStructArray<QvgVector3d>& poles) const;
  /// Empty for a surface without weights.  Very large and very small weights come back scaled.
  enum_QvStatus GetWeight(QvTArray<double>& weights) const;
  enum_QvStatus GetData(QvTStructArray<QvgVector3d>& poles, QvTArray<double>& weights,
                        QvTArray<double>& uKnots, QvTArray<double>& vKnots,
                        QvTArray<unsigned int>& uMults, QvTArray<unsigned int>& vMults,
                        unsigned int& uDegree, unsigned int& vDegree) const;
  /// The same, and which parameters run round: the numbers never do.
  enum_QvStatus GetNoPeriodicData(QvTStructArray<QvgVector3d>& poles, QvTArray<double>& weights,
                                  QvTArray<double>& uKnots, QvTArray<double>& vKnots,
                                  QvTArray<unsigned int>& uMults, QvTArray<unsigned int>& vMults,
                                  unsigned int& uDegree, unsigned int& vDegree, bool& uPeriodic,
                                  bool& vPeriodic) const;
  /// Shared, as in CreateFromOCC.
  const Handle(Geom_BSplineSurface)& GetOccSurface() const { return m_occSurface; }

  // ---- See QvgSurface --------------------------------------------------------------------------

  bool IsPeriodic(bool inU, const double* tol = nullptr) const override;
  /// Lets a direction run round in any case.
  enum_QvStatus SetIsPeriodic(bool inU);
  QvgDomain GetDomain() const override;
  bool DoIterativeLocalPointSolve() const override { return true; }

  enum_QvStatus EvaluatePoint(const QvgVector2d& uv, QvgVector3d& point) const override;
  /// Up to the order 4, and 3 beyond the domain, where the surface goes on straight from its edge.
  /// Only derivatives whose orders in u and v add up to at most `order` are written.
  ///
  /// `uSide` and `vSide` matter on the bounds alone.  True takes the derivatives from below: on a
  /// lower bound those are the ones of the straight part, which costs one order more.
  enum_QvStatus Evaluate(const QvgVector2d& uv, int order, const double& tol, bool onExtension,
                         QvgVector3d* out, bool uSide = true, bool vSide = true) const override;
  using QvgSurface::Evaluate;
  /// Also where a side of the surface shrinks to a point.
  enum_QvStatus EvaluateNormal(const QvgVector2d& uv, const double& tol, bool onExtension,
                               QvgVector3d& normal) const override;
  /// Whether the surface shrinks to a point here; `inU` then tells whether moving along u does not
  /// move it.
  bool IsSingularity(const QvgVector2d& uv, bool& inU, const double& tol) const;
  using QvgSurface::IsSingularity;
  enum_QvStatus GetAABox(const QvgDomain& domain, QvgBoundingBox& box) const override;
  enum_QvStatus GetAOBox(const QvgDomain& domain, QvgOrientedBox& box) const override;
  /// With `onExtension` each point is improved by steps of its own, which may leave the domain.
  /// The first projection makes the surface ready for others; see QvgProjectPointManager.
  enum_QvStatus ProjectPoint(const QvgVector3d& point, bool nearestOnly, const double* expected,
                             const double& tol, bool onExtension,
                             QvTStructArray<QvgProjPtOnSurf>& results,
                             const double* maxDistance = nullptr) const override;
  enum_QvStatus CreateIso(const double& value, const double& tol, bool isU,
                          QvgCurve*& out) const override;
  /// The surface itself, with its knots and weights, unless the settings refuse these or the domain
  /// reaches beyond it.
  enum_QvStatus MakeQvNurb(const QvgDomain* domain, const QvgApproxParameters& params,
                           QvgBSplineSurface*& out, double* deviation = nullptr) const override;

  enum_QvStatus Transform(const QvgAxis2Placement& placement, const QvgVector3d* scale) override;
  /// Bounds near a knot move to it.  Never over a seam: a part beyond the domain answers 301.
  enum_QvStatus Trim(const QvgDomain& domain) override;
  /// The same without moving any bound.
  enum_QvStatus TrimExact(const QvgDomain& domain);
  /// Answers -1 for types that extend nothing.  Only grows the surface.
  enum_QvStatus ExtendTo(const QvgDomain& domain, const EQvgExtendType* type = nullptr) override;
  enum_QvStatus Reparameterize(const QvgDomain& domain) override;
  enum_QvStatus Reverse(bool inU) override;
  enum_QvStatus SwapUV() override;

  // The points of a B-spline know no transform and no other parameters.  These change nothing.
  enum_QvStatus SetTransform(const QvgTransform&) { return QvReported(kStatusSevere); }
  enum_QvStatus ConvToRad(QvgVector2d* = nullptr) { return QvReported(kStatusSevere); }
  enum_QvStatus ConvToDeg(QvgVector2d* = nullptr) { return QvReported(kStatusSevere); }
  enum_QvStatus ConvAngleTo(double, QvgVector2d* = nullptr) { return kStatusUndefinedFunction; }
  enum_QvStatus TrimOrExtend(const QvgDomain&) { return kStatusUndefinedFunction; }

  // ---- Only for B-splines ----------------------------------------------------------------------

  enum_QvStatus IncreaseDegree(bool inU, unsigned int degree);
  /// Adds `mult` to how often the knot counts; a new one is inserted.
  enum_QvStatus InsertKnot(bool inU, const double& t, unsigned int mult);
  /// Gives both surfaces the same range, degree and knots in one direction.  The range is the union
  /// of the two.
  enum_QvStatus MakeCompatible(bool inU, QvgBSplineSurface& other);
  /// A new surface, which the caller owns: this one, and behind its end `other`, whose parameters
  /// move up.  The common edge may stay a crease.  -1 without one, 301 when its weights differ.
  enum_QvStatus ConcatenateWith(const QvgBSplineSurface* other, bool inU,
                                QvgBSplineSurface*& result) const;

  /// The numbers of the surface as a net.
  enum_QvStatus GetNet(QvgSplineNet& net) const;
  /// Forgets what was prepared for projections.
  enum_QvStatus DeleteProjectPointCache() const;

 private:
  friend class QvgProjectPointManager<QvgProjectPointOnBSurface, QvgBSplineSurface>;

  // What was found out about a direction: it costs 18 evaluations.
  struct PeriodicAnswer {
    bool isKnown = false;
    bool isPeriodic = false;
    double tol = DBL_MAX;
  };

  enum_QvStatus CreateFromNet(QvgSplineNet& net, const bool* uPeriodic, const bool* vPeriodic);
  enum_QvStatus InitParam();
  bool IsFoot(const QvgVector3d& point, const QvgProjPtOnSurf& found, double tol) const;
  enum_QvStatus AddFootNear(const QvgVector2d& start, const QvgVector3d& point, bool nearestOnly,
                            const double* expected, double tol, double expectedTol,
                            QvTStructArray<QvgProjPtOnSurf>& results) const;
  // Changes a copy and takes it over, so that a failure changes nothing, nor does a shared surface.
  template <class Change>
  enum_QvStatus Edit(Change change) {
    return QvgGuarded([&] {
      const auto edited = Handle(Geom_BSplineSurface)::DownCast(m_occSurface->Copy());
      change(*edited);
      m_occSurface = edited;
    });
  }
  enum_QvStatus CutCopy(const QvgDomain& domain, Handle(Geom_BSplineSurface)& part) const;
  enum_QvStatus InsertKnots(bool inU, const QvgKnots& missing);
  enum_QvStatus ExtendSide(bool inU, bool atEnd, double to, bool isCurved);

  Handle(Geom_BSplineSurface) m_occSurface;
  mutable PeriodicAnswer m_periodic[2];  // of u and v
  mutable int m_projectCacheIndex = -1;  // see QvgProjectPointManager
};
