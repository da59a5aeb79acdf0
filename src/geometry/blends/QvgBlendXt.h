#pragma once

#include "foundation/QvPtr.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

class QvgCurve;
struct QvgProjPtOnCrv;

/// A fillet as a rolling ball leaves it.  The ball's centre runs along a path, the "spine", and the
/// ball touches two surfaces, its "supports".  Between the two places that it touches, the
/// contacts, the fillet follows an arc of the ball:
///
///     QvPtr<QvgBlendXt> fillet;
///     QV_RETURN_IF_FAILED(QvgBlendXt::Create(floor, wall, path, 2.0, 2.0, QvOut(fillet)));
///
/// u is the parameter of the path.  v runs from 0 at the contact of side 0 to 1 at that of side 1,
/// and goes on round the ball beyond them.  Radii have a sign: the centre lies at contact + radius
/// times the support's normal.  With two radii the radius changes evenly along the arc.
///
/// A side may have a sharp edge in place of a support, a "cliff edge", along which the ball slides.
///
/// What the fillet is made from may be shared with others, and is copied before a change.  Without
/// a path, or with a side that has neither support nor edge, every operation answers 200.
class QvgBlendXt : public QvgShapeKind<QvgBlendXt, QvgSurface, kTypeGeomBlendXt> {
 public:
  /// Where the ball touches both sides.
  struct Contacts {
    QvgVector3d points[2];
    QvgVector3d centre, tangent;  // the path's point, and its derivative by u
  };

  /// Without anything, for a reader that goes on with Initialize.
  QvgBlendXt() = default;
  /// A side without support has the edge given for it, or else that of the other side.
  static enum_QvStatus Create(const QvCstPtr<QvgSurface>& support0,
                              const QvCstPtr<QvgSurface>& support1, const QvCstPtr<QvgCurve>& spine,
                              double radius0, double radius1, QvgBlendXt*& out,
                              const QvCstPtr<QvgCurve>& edge0 = nullptr,
                              const QvCstPtr<QvgCurve>& edge1 = nullptr);
  /// Takes over what the fillet is made from.  u then covers the path, v is plain over [0, 1].
  /// With `replaceBlends` a support that is a fillet itself becomes the whole tube that its ball
  /// sweeps: a cylinder where that is one, or else a QvgBlendXtLineairV.
  enum_QvStatus Initialize(const QvCstPtr<QvgSurface>& support0,
                           const QvCstPtr<QvgSurface>& support1, const QvCstPtr<QvgCurve>& spine,
                           double radius0, double radius1, bool replaceBlends);
  /// For a side without support.  -1 when it has an edge already, which then stays.
  enum_QvStatus SetCliffEdgeCurve(int side, const QvCstPtr<QvgCurve>& edge);

  // ---- What the fillet is made from ----------------------------------------------------------

  /// Null at a cliff edge.
  const QvgSurface* GetSurface(int side) const { return m_support[side]; }
  /// Null at a support.
  const QvgCurve* GetCliffEdgeCurve(int side) const { return m_cliffEdgeCurve[side]; }
  bool IsCliffEdge() const { return !m_support[0] || !m_support[1]; }
  const QvgCurve* GetSpineCurve() const { return m_spine; }
  /// With its sign, as given.
  double GetRadius(int side) const { return m_radius[side]; }
  /// False where the path's parameter was made up when two surfaces were intersected.
  bool RealParametrisation() const;

  // A path that is an intersection curve lies on two surfaces: the supports, each moved away by the
  // radius.  It knows its place (u, v) on both, which is also that of the contact.

  /// Which of the path's surfaces, 0 or 1, belongs to a side; -1 when none is known to.
  int GetSpineSurfaceIndex(int side) const { return m_spineSurfaceIndex[side]; }
  /// How a place on it becomes one on the support, in this order: v half a turn farther, v negated.
  bool IsOppositeV(int side) const { return m_oppositeV[side]; }
  bool IsNegatedV(int side) const { return m_negateV[side]; }

  // ---- Edges ---------------------------------------------------------------------------------

  /// The curve along which the ball touches a side: a QvgBBoundary, whose parameter is that of the
  /// path, or the cliff edge itself.
  QvCstPtr<QvgCurve> GetBoundaryCurve(int side) const;
  /// The number that the fillet's own boundaries carry (QvgBBoundary), by which a face knows them.
  /// A copy keeps it.
  int GetBoundaryCurveIndice() const { return m_boundaryCurveIndice; }

  // ---- Where the ball touches ----------------------------------------------------------------
  //
  // u is the parameter of the path, points lie in the frame of path and supports.  Without
  // `onExtension` u is first moved to the nearer end of the path.

  /// An error of the path grows on its way to the fillet, by the radius over the path's own radius.
  /// `adapted` is the tolerance that the path then has to keep.  Without `evaluate` that is all.
  enum_QvStatus EvaluatePointOnSpineWithAdaptedTolerance(double u, double tol, bool onExtension,
                                                         QvgVector3d& point, QvgVector3d& tangent,
                                                         double& adapted,
                                                         bool evaluate = true) const;
  /// The contact of one side; -1 where there is none.  `centre`, if given, is the path's point at u
  /// within `adapted`, and no other point of the path has been evaluated since.  `uv`, if given,
  /// receives the contact's place on the support; it stays untouched where none is known.
  enum_QvStatus EvaluatePointOnBound(int side, double u, double tol, bool onExtension,
                                     QvgVector3d& contact, const QvgVector3d* centre = nullptr,
                                     double adapted = 0.0, QvgVector2d* uv = nullptr) const;
  /// Both contacts.  The last ones are remembered.
  enum_QvStatus EvaluatePointOnBounds(double u, double tol, bool onExtension,
                                      Contacts& contacts) const;
  /// The contact of one side, contact[0], and its derivatives by u up to `order`, at most 2.
  /// `spine` holds the path's point and as many derivatives, at least one, within `adapted`.
  enum_QvStatus EvaluateOnBound(int side, double u, unsigned int order, double tol,
                                bool onExtension, const QvgVector3d* spine, double adapted,
                                QvgVector3d* contact) const;
  /// The place of the point that lies opposite on the ball, which is mostly none of the fillet.
  virtual enum_QvStatus GetOppositePoint(const QvgVector2d& auv, double tol,
                                         QvgVector2d& opposite) const;

  // ---- The nearest points --------------------------------------------------------------------

  /// The v at which the half-plane through `point` meets the ball that stands at u, and how far v
  /// runs in half a turn.  Without `onExtension`, v is moved to the nearer end of the arc.
  virtual enum_QvStatus myFindVFromU(double tol, const QvgVector3d& point, double u,
                                     bool onExtension, double& v, double& halfTurn) const;
  /// Appends the (u, v) that belong to feet on the path; without `nearestOnly`, also the points
  /// opposite to them.  A foot without contacts is left out.  With `bothEnds`, a point on the seam
  /// of a path that closes is there with either u.
  enum_QvStatus CalculateFromSpineParameters(const QvTStructArray<QvgProjPtOnCrv>& feet,
                                             bool nearestOnly, const QvgVector3d& point,
                                             double halfTol, double tol, bool onExtension,
                                             QvTStructArray<QvgVector2d>& solutions,
                                             bool bothEnds) const;

  // See QvgGeometry and QvgSurface.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  /// Along the path alone, while the fillet covers all of it.
  bool IsClosed(bool inU, const double* tol = nullptr) const override;
  bool IsPeriodic(bool inU, const double* tol = nullptr) const override {
    return IsClosed(inU, tol);
  }
  /// At v = 0 and v = 1 exactly the contacts.
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the second derivatives in all; -1 beyond.  `spine` receives the path's point and its
  /// derivatives up to the higher order.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out, QvgVector3d* spine) const override;
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override {
    return AnalyticEvaluate(auv, uOrder, vOrder, uSide, vSide, third, tol, onExtension, out,
                            /*spine=*/nullptr);
  }
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide, double tol,
                                       bool onExtension, QvgVector3d& normal) const override;
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  enum_QvStatus AnalyticLocalPointSolve(const QvgVector3d& apoint, const QvgVector2d& astart,
                                        const QvgDomain& adomain, double halfTol, double tol,
                                        bool onExtension, bool& found, QvgVector2d& result,
                                        bool seamCrossing) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  /// Across the path an arc; along it 22.
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double tol,
                                                 QvgCurve*& out) const override;
  enum_QvStatus ConvertToNurbSubGeometry(const QvgApproxParameters& params,
                                         double& deviation) override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;

 private:
  QvCstPtr<QvgSurface> m_support[2];
  QvCstPtr<QvgCurve> m_spine;
  QvCstPtr<QvgCurve> m_cliffEdgeCurve[2];
  double m_radius[2] = {0.0, 0.0};
  int m_spineSurfaceIndex[2] = {-1, -1};
  bool m_oppositeV[2] = {false, false};
  bool m_negateV[2] = {false, false};
  int m_boundaryCurveIndice = 0;  // 0 until the fillet has one
};
