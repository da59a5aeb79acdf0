#pragma once

#include "foundation/QvPtr.h"
#include "geometry/shape/QvgLastSection.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

class QvgBSplineSurface;
class QvgCurve;

/// Circles along curves: for each v the point P(v) turns about the axis through the centre C(v)
/// along the tangent T(v).  u is the angle in radians, 0 at P.
///
///     QvPtr<QvgBlendProeNeu> pipe;
///     QV_RETURN_IF_FAILED(QvgBlendProeNeu::Create(point, centre, tangent, QvOut(pipe)));
///
/// T is taken as it is: where it has not the length 1, the circles are ellipses.  Without a tangent
/// curve the axis is the unit tangent of the centre curve.  v is the parameter of the centre curve,
/// and the others are asked for the same one.  Without point or centre curve every operation
/// answers 200.
class QvgBlendProeNeu
    : public QvgShapeKind<QvgBlendProeNeu, QvgSurface, kTypeGeomBlendProeNeu> {
 public:
  /// For a reader, who goes on with SetData and the parameters.
  QvgBlendProeNeu() = default;
  QvgBlendProeNeu(const QvCstPtr<QvgCurve>& point, const QvCstPtr<QvgCurve>& centre,
                  const QvCstPtr<QvgCurve>& tangent);
  static enum_QvStatus Create(const QvCstPtr<QvgCurve>& point, const QvCstPtr<QvgCurve>& centre,
                              const QvCstPtr<QvgCurve>& tangent, QvgBlendProeNeu*& out);

  const QvgCurve* GetPntCurve() const { return m_point; }
  const QvgCurve* GetCtrCurve() const { return m_centre; }
  const QvgCurve* GetTanCurve() const { return m_tangent; }
  /// Copies of the three, which the caller owns; null for a missing one.
  enum_QvStatus GetData(QvgCurve*& point, QvgCurve*& centre, QvgCurve*& tangent) const;
  void SetData(const QvCstPtr<QvgCurve>& point, const QvCstPtr<QvgCurve>& centre,
               const QvCstPtr<QvgCurve>& tangent);

  // See QvgGeometry and QvgSurface.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  bool DoIterativeLocalPointSolve() const override { return true; }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the second derivatives, and as many in u as in v; otherwise 20.  The mixed one only
  /// comes with the second.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  /// Where the surface has none, as where circles touch, it points away from the centre curve.
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide, double tol,
                                       bool onExtension, QvgVector3d& normal) const override;
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  /// Answers 20 for more than 360 in u.
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;

 private:
  static constexpr int kMostOrders = 2;
  // The ellipse at one v.  With D = P - C, the way from the centre to the point, and X = T x D, the
  // surface is
  //
  //     S(u, v) = C + cos u D + sin u X
  //
  // D and X stand square to each other: the section is an ellipse with these half axes, and a
  // circle where T has the length 1.
  struct Section {
    QvgVector3d Away(int derivative, double cosU, double sinU) const {
      return cosU * out[derivative] + sinU * across[derivative];
    }

    // Each with its derivatives by v.
    QvgVector3d centre[kMostOrders + 1];
    QvgVector3d tangent[kMostOrders + 1];
    QvgVector3d out[kMostOrders + 1];     // D
    QvgVector3d across[kMostOrders + 1];  // X
  };

  bool IsComplete() const { return m_point && m_centre; }
  enum_QvStatus EvaluateSection(double v, int order, bool side, double tol, bool onExtension,
                                Section& section) const;
  enum_QvStatus MakeSection(double v, int order, bool side, double tol, bool onExtension,
                            Section& section) const;
  bool IsPipe() const;
  double FindSectionThrough(const QvgVector3d& apoint, double v, double tol) const;
  enum_QvStatus SolveInSection(const Section& section, bool nearestOnly, const QvgVector3d& apoint,
                               double tol, QvTArray<double>& angles) const;
  void AddWithSeamTwin(const QvgVector2d& foot, double radius, double tol,
                       QvTStructArray<QvgVector2d>& solutions) const;

  QvCstPtr<QvgCurve> m_point;
  QvCstPtr<QvgCurve> m_centre;
  QvCstPtr<QvgCurve> m_tangent;
  mutable QvgLastSection<Section> m_lastSection;
  mutable QvCstPtr<QvgBSplineSurface> m_approximation;  // for projections; see QvgPrepareSpline
  mutable enum { kNotKnown, kPipe, kNoPipe } m_isPipe = kNotKnown;
};
