#pragma once

#include "geometry/analytic/QvgSurfOfRevolution.h"

/// A torus: a circle of radius r whose centre turns on a circle of radius R.  u turns about the
/// axis, v about the tube, beginning on its outer side: in degrees when made by Create, in radians
/// when made by CreateRad.  With |r| >= |R| it cuts through itself.
///
///     QvPtr<QvgTorus> ring;
///     QV_RETURN_IF_FAILED(QvgTorus::Create(placement, /*majorRadius=*/10.0, 2.0, QvOut(ring)));
///
/// Nobody checks the radii; their signs are carried through everything.
class QvgTorus : public QvgShapeKind<QvgTorus, QvgSurfOfRevolution, kTypeGeomTorus> {
 public:
  /// Both radii 0 and no parameters, for a reader to fill.
  QvgTorus() = default;
  QvgTorus(const QvgAxis2Placement& placement, double majorRadius, double minorRadius);
  static enum_QvStatus Create(const QvgAxis2Placement& placement, double majorRadius,
                              double minorRadius, QvgTorus*& out);
  static enum_QvStatus CreateRad(const QvgAxis2Placement& placement, double majorRadius,
                                 double minorRadius, QvgTorus*& out);

  /// In the simple frame: in the model the scale comes on top.
  double MajorRadius() const { return m_majorRadius; }
  double MinorRadius() const { return m_minorRadius; }
  void SetMajorRadius(double radius) { m_majorRadius = radius, SetGenCurve(nullptr); }
  void SetMinorRadius(double radius) { m_minorRadius = radius, SetGenCurve(nullptr); }
  enum_QvStatus GetData(QvgAxis2Placement& placement, double& majorRadius, double& minorRadius,
                        QvgVector3d& scale) const;
  bool IsSelfIntersecting() const;
  /// Whether the place, in user parameters, lies in the part that such a torus encloses.
  bool IsInTheInnerPart(const QvgVector2d& uv) const;
  /// The circle on which the tube's centre turns, in the model, with the surface's u as parameter.
  enum_QvStatus CreateMajorRadiusCircle(QvgCurve*& out) const;

  // See QvgSurface.  A torus needs no search.
  bool CanBeExtended() const override { return true; }
  enum_QvStatus CreateOffset(const double& distance, QvgSurface*& out) const override;
  bool DoIterativeLocalPointSolve() const override { return false; }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide, double tol,
                                       bool onExtension, QvgVector3d& normal) const override;
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  /// Answers 22 away from the poles, so that the caller looks at the derivatives.
  enum_QvStatus AnalyticIsSingularity(const QvgVector2d& auv, double tol, bool& direction,
                                      bool& singular) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  QvgDomain AnalyticGetMaxUVDomain() const override;
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double tol,
                                                 QvgCurve*& out) const override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;

 private:
  QvgVector3d PointAt(double u, double v) const;

  double m_majorRadius = 0.0;  // R
  double m_minorRadius = 0.0;  // r
};
