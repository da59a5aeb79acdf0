#pragma once

#include "foundation/QvPtr.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

/// What a curve, the profile, sweeps when it moves along a direction.
///
///     S(u, v) = C(u) + v d
///
/// u is the profile's own parameter, so a circle made in degrees stays in degrees.  The direction d
/// is a unit vector, and the length of the one given stands in the mapping of v: for the user, v =
/// 1 moves by the whole vector.
///
/// The profile may be shared with other surfaces; it is copied before a change.
class QvgSurfOfExtrusion
    : public QvgShapeKind<QvgSurfOfExtrusion, QvgSurface, kTypeGeomSurfOfExtrusion> {
 public:
  /// For a reader, who sets parameters, direction and profile.
  QvgSurfOfExtrusion() = default;
  QvgSurfOfExtrusion(const QvCstPtr<QvgCurve>& profile, const QvgVector3d& direction);
  /// Endless along the direction.  Answers 20 for one without length, 200 without a profile.
  static enum_QvStatus Create(const QvCstPtr<QvgCurve>& profile, const QvgVector3d& direction,
                              QvgSurfOfExtrusion*& out);

  /// The profile, or null.
  const QvgCurve* GetGenCurve() const { return m_profile; }
  void SetGenCurve(const QvCstPtr<QvgCurve>& profile);
  /// The unit direction; zero when the one given had no length.
  QvgVector3d VectSweep() const { return m_direction; }
  void SetVectSweep(const QvgVector3d& direction);
  /// `profile` is a new copy that the caller owns, or null.
  enum_QvStatus GetData(QvgCurve*& profile, QvgVector3d& direction) const;

  /// The user parameters that points of the surface inside `box`, a box of the model, can have, as
  /// the x and y of `uvBox`.
  enum_QvStatus ComputeUVBoxFrom3DBox(const QvgBoundingBox& box, QvgBoundingBox& uvBox) const;

  // See QvgSurface.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  bool DoIterativeLocalPointSolve() const override { return true; }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the third derivative in u; 20 beyond.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  enum_QvStatus AnalyticLocalPointSolve(const QvgVector3d& apoint, const QvgVector2d& astart,
                                        const QvgDomain& adomain, double halfTol, double tol,
                                        bool onExtension, bool& found, QvgVector2d& result,
                                        bool seamCrossing) const override;
  enum_QvStatus AnalyticIsSingularity(const QvgVector2d& auv, double tol, bool& direction,
                                      bool& singular) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  enum_QvStatus AnalyticFindDependantLengthParameters(bool& u, bool& v) const override;
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double tol,
                                                 QvgCurve*& out) const override;
  enum_QvStatus MakeAnalyticNurb(const QvgDomain& adomain, const QvgApproxParameters& params,
                                 QvgBSplineSurface*& out, double& deviation) const override;
  enum_QvStatus ConvertToNurbSubGeometry(const QvgApproxParameters& params,
                                         double& deviation) override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;
  enum_QvStatus AnalyticTrimSubGeometryWithDomain(
      const QvTStructArray<QvgDomain>& adomains) override;
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;

 private:
  // What projections find out about the profile.
  struct Prepared {
    bool isKnown = false;
    bool isAcross = false;   // the profile lies in a plane across the direction
    QvgVector3d middle;      // its point in the middle of its interval
    QvPtr<QvgCurve> shadow;  // of one that doesn't, in that plane
    bool isExact = true;     // unless the shadow is that of the profile's B-spline form
  };

  enum_QvStatus PrepareProfile() const;
  enum_QvStatus MakeShadow(Prepared& prepared) const;
  double FindFootNear(double u, const QvgVector3d& apoint, double tol) const;
  enum_QvStatus AddAt(double u, const QvgVector3d& apoint, double tol,
                      QvTStructArray<QvgVector2d>& solutions) const;
  enum_QvStatus SolveOnProfile(const QvgDomain& adomain, bool nearestOnly,
                               const QvgVector3d& apoint, double tol, bool onExtension,
                               QvTStructArray<QvgVector2d>& solutions) const;

  QvgVector3d m_direction;
  QvCstPtr<QvgCurve> m_profile;
  mutable Prepared m_prepared;  // dropped when the profile changes
};
