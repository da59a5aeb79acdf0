#pragma once

#include "foundation/QvPtr.h"
#include "geometry/blends/QvgAlongPath.h"
#include "geometry/shape/QvgLastSection.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

class QvgCurve;
struct QvgProjPtOnCrv;
struct QvgProjPtOnSurf;

/// A fillet as a rolling ball leaves it.  The ball's centre runs along a path, the "spine", and the
/// ball touches two surfaces, its "supports".  Between the two places that it touches, the
/// contacts, the fillet follows an arc of the ball:
///
///     QvPtr<QvgBlendXt> fillet;
///     QV_RETURN_IF_FAILED(QvgBlendXt::Create(floor, wall, path, 2.0, 2.0, QvOut(fillet)));
///
/// u is the parameter of the path.  v runs from 0 at the contact of side 0 to 1 at that of side 1,
/// and goes on round the ball beyond them.  With two radii the radius changes evenly along the arc.
/// Files give them a sign, which tells the side of the support; the path tells that too, and
/// counts.
///
/// A side may have a sharp edge in place of a support, a "cliff edge", along which the ball slides.
///
/// What the fillet is made from may be shared with others, and is copied before a change.  Without
/// a path, or with a side that has neither support nor edge, every operation answers 200.
class QvgBlendXt : public QvgShapeKind<QvgBlendXt, QvgSurface, kTypeGeomBlendXt> {
 public:
  /// The ball at one place of its path, and where it touches both sides.
  struct Contacts {
    QvgVectorAlongPath centre, points[2];
    QvgVectorAlongPath tangent;  // centre.d[1], as a vector with derivatives of its own

    /// Contacts that coincide or lie opposite each other don't tell where the arc runs.
    bool LieOnOneLine() const;

    double u = QvgMath::Infinite() + 10.0;  // none
    unsigned int order = 0;                 // up to which there are derivatives by u
    double tol = 0.0;
    bool areOffBall = false;  // see EvaluateOnBound
  };

  /// Without anything, for a reader that goes on with Initialize.
  QvgBlendXt() = default;
  /// u covers the path, v is plain over [0, 1].  A side without support has the edge given for it,
  /// or else that of the other side.
  static enum_QvStatus Create(const QvCstPtr<QvgSurface>& support0,
                              const QvCstPtr<QvgSurface>& support1, const QvCstPtr<QvgCurve>& spine,
                              double radius0, double radius1, QvgBlendXt*& out,
                              const QvCstPtr<QvgCurve>& edge0 = nullptr,
                              const QvCstPtr<QvgCurve>& edge1 = nullptr);
  /// Takes over what the fillet is made from; the parameters stay as they are.  200 without a path.
  enum_QvStatus Initialize(const QvCstPtr<QvgSurface>& support0,
                           const QvCstPtr<QvgSurface>& support1, const QvCstPtr<QvgCurve>& spine,
                           double radius0, double radius1);
  /// For a side without support.  -1 when it has an edge already, which then stays.
  enum_QvStatus SetCliffEdgeCurve(int side, const QvCstPtr<QvgCurve>& edge);

  // ---- What the fillet is made from ----------------------------------------------------------

  /// Null at a cliff edge.
  const QvgSurface* GetSurface(int side) const { return m_support[side]; }
  bool IsCliffEdge() const { return !m_support[0] || !m_support[1]; }
  const QvgCurve* GetSpineCurve() const { return m_spine; }
  /// With its sign, as given.
  double GetRadius(int side) const { return m_radius[side]; }
  /// False where the path's parameter was made up when two surfaces were intersected.
  bool RealParametrisation() const;

  /// A path that is an intersection curve lies on two surfaces: the supports, each moved away by
  /// the radius.  Which of them, 0 or 1, belongs to a side; -1 when none does.
  int GetSpineSurfaceIndex(int side) const { return m_spineSurfaceIndex[side]; }

  // ---- Edges ---------------------------------------------------------------------------------

  /// The curve along which the ball touches a side: a new QvgBBoundary, or the cliff edge itself.
  /// Null when there is none.
  QvCstPtr<QvgCurve> GetBoundaryCurve(int side) const;
  /// The number that the fillet's own boundaries carry (QvgBBoundary), by which a face knows them.
  /// A copy keeps it.
  int GetBoundaryCurveIndice() const { return m_boundaryCurveIndice; }

  // ---- Where the ball touches ----------------------------------------------------------------
  //
  // u is the parameter of the path, points lie in the frame of path and supports.  Without
  // `onExtension` u is first moved to the nearer end of the path.

  /// An error of the path grows on its way to the fillet, by the radius over the path's own radius.
  /// `adapted` is the tolerance that the path then has to keep, as this point and tangent do.
  enum_QvStatus EvaluatePointOnSpineWithAdaptedTolerance(double u, double tol, bool onExtension,
                                                         QvgVector3d& point, QvgVector3d& tangent,
                                                         double& adapted) const;
  /// The contact of one side, contact[0], and its derivatives by u up to `order`, at most 2.  `uv`,
  /// if given, receives the contact's place on the support; it stays untouched where none is known.
  /// Answers -1 where the ball touches nothing.  But an edge counts however far it lies from the
  /// ball, and so does a support next to a singular end of the path, where that is only known
  /// roughly: there the radius of the fillet changes, so that it reaches both sides.
  enum_QvStatus EvaluateOnBound(int side, double u, unsigned int order, double tol,
                                bool onExtension, QvgVector3d* contact,
                                QvgVector2d* uv = nullptr) const;
  /// The v at which a side is touched: its number, and on a tube the angle.
  enum_QvStatus GetVOfBound(int side, double u, double& v) const;
  /// Both contacts.  The last ones are remembered.
  enum_QvStatus EvaluatePointOnBounds(double u, unsigned int order, double tol, bool onExtension,
                                      Contacts& contacts) const;
  /// The place of the point that lies opposite on the ball, which is mostly none of the fillet.
  enum_QvStatus GetOppositePoint(const QvgVector2d& auv, double tol, QvgVector2d& opposite) const;

  /// False finds contacts where the centre lies on the support, moved away by the radius with its
  /// sign, in place of projecting the centre onto the support itself.  Files never ask for it.
  void SetProjectOnSupport(bool is) {
    m_projectOnSupport = is;
    ForgetSides();
  }

  // ---- A plain surface in place of the fillet ------------------------------------------------

  /// Makes one within `tol`, unless there is one: the cylinder or torus of which the fillet is a
  /// part, or else a B-spline with the same u and v, up to the contacts.  `interval` is the part of
  /// the path that it has to follow.  A fillet along a B-spline gets none, and the answer is 0.
  enum_QvStatus FastBlendApprox(double tol, const QvgInterval* interval = nullptr);
  /// Null when none was made.  It lies in the frame of path and supports.
  const QvgSurface* GetBSplineSurfFastApprox() const { return m_bSplineSurfFastApprox; }

  // ---- The nearest points --------------------------------------------------------------------

  /// The v at which the half-plane of the path's tangent through `point` meets the ball that stands
  /// at u, and how far v runs in half a turn.
  enum_QvStatus myFindVFromU(double tol, const QvgVector3d& point, double u, bool onExtension,
                             double& v, double& halfTurn) const;
  /// Appends the (u, v) that belong to feet on the path; without `nearestOnly`, also the points
  /// opposite to them.  A foot without contacts is left out.
  void CalculateFromSpineParameters(const QvTStructArray<QvgProjPtOnCrv>& feet, bool nearestOnly,
                                    const QvgVector3d& point, double tol, bool onExtension,
                                    QvTStructArray<QvgVector2d>& solutions) const;

  // See QvgGeometry and QvgSurface.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  /// Along the path alone, while the fillet covers all of it.
  bool IsClosed(bool inU, const double* tol = nullptr) const override;
  bool IsPeriodic(bool inU, const double* tol = nullptr) const override {
    return IsClosed(inU, tol);
  }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the second derivatives; -1 beyond.  `spine` receives the path's point and its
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

  // ---- For callers; no import needs it -------------------------------------------------------

  /// What files store with a fillet, and only their writers know the meaning of.
  struct Stored {
    QvCstPtr<QvgSurface> boundSurfaces[2];
    bool flags[3] = {false, false, false};
  };
  const Stored& GetStored() const { return m_stored; }
  void SetStored(const Stored& stored) { m_stored = stored; }

 protected:
  /// Whether v is the angle about the path; see QvgBlendXtLineairV.
  virtual bool IsTube() const { return false; }
  /// Shares with `other` all that it is made from, its number and its place.
  void TakeOver(const QvgBlendXt& other);

 private:
  // What the ball touches on one side, made when first needed.  An edge counts as the path of a
  // ball without size, and a support that is a fillet itself as that of the ball that left it: such
  // balls touch each other on the way between their centres, however many fillets lie on one
  // another.
  struct Side {
    bool IsEdge() const { return path && size == 0.0; }

    QvCstPtr<QvgCurve> path;  // null for other supports
    double size = 0.0;        // the radius of that ball
    double distance = 0.0;    // from the centre to the contact
    QvCstPtr<QvgSurface> offset;  // where the centre lies; see SetProjectOnSupport
  };
  struct Touch {
    QvgVector3d point;
    QvgVector2d at;           // on the support; on a path its parameter and 0
    double error = HUGE_VAL;  // of the distance; that much while nothing is found
    double reach = 0.0;       // how far the contact lies from the centre towards that path
  };
  // Where the sides are touched at some places of the path.  Searches start between them.
  struct Sample {
    double u = 0.0;
    bool isKnown[2] = {false, false};
    bool isTouched[2] = {false, false};
    Touch touch[2];
  };

  // The circle on which the ball touches both sides, while it rolls.  From the centre, x points to
  // the contact of side 0, and y a right angle farther, to the side of the other contact:
  //
  //     P = centre + r (cos(a) x + sin(a) y),    a = v * angle of the arc,
  //
  // and on a tube a = v.
  struct Arc {
    QvgVectorAlongPath centre, x, y;
    QvgNumberAlongPath angle;  // between the contacts, in [0, pi]
    QvgNumberAlongPath radius[2];
    bool isTube = false;

    bool HasOneRadius() const { return isTube || radius[0].d[0] == radius[1].d[0]; }
    // At the angle a, and how fast it changes there.
    void FindRadius(const QvgNumberAlongPath& a, QvgNumberAlongPath& r,
                    QvgNumberAlongPath& slope) const;
    QvgVector3d PointAt(double v) const;
    // The point and its derivatives by v, each with its derivatives by u.
    void Evaluate(double v, QvgVectorAlongPath p[3]) const;
  };

  enum_QvStatus Prepare() const;
  enum_QvStatus PrepareSide(int side) const;
  void MatchSpineSurfaces();
  void ForgetSides();
  enum_QvStatus EvaluateSpine(double u, unsigned int order, double tol, bool onExtension,
                              QvgVector3d* spine, double& adapted) const;
  bool TouchPath(int side, const QvgVector3d& centre, const QvgProjPtOnCrv& foot,
                 Touch& touch) const;
  bool TouchSupport(int side, const QvgProjPtOnSurf& foot, Touch& touch) const;
  bool TouchFrom(int side, const QvgVector3d& centre, const Touch& start, double tol,
                 Touch& touch) const;
  bool TouchAnywhere(int side, const QvgVector3d& centre, double tol, Touch& touch) const;
  bool TouchFromSpine(int side, double u, const QvgVector3d& centre, double tol,
                      Touch& touch) const;
  bool TouchSample(int side, double tol, Sample& sample) const;
  bool FindStart(int side, double u, double tol, Touch& start) const;
  bool MayBeOffBall(int side, double u) const;
  bool KeepsRadius() const { return IsTube() || m_sides[0].distance == m_sides[1].distance; }
  enum_QvStatus FindTouch(int side, double u, const QvgVector3d& centre, double tol,
                          Touch& touch) const;
  enum_QvStatus FollowTouch(int side, const Touch& touch, const QvgVectorAlongPath& centre,
                            unsigned int order, double tol, QvgVectorAlongPath& contact) const;
  enum_QvStatus FollowChord(int side, double u, unsigned int order, double tol, Touch& touch,
                            QvgVectorAlongPath& contact) const;
  enum_QvStatus FollowSide(int side, double u, const QvgVectorAlongPath& centre,
                           unsigned int order, double tol, Touch& touch,
                           QvgVectorAlongPath& contact) const;
  enum_QvStatus FindArc(const Contacts& contacts, Arc& arc) const;
  enum_QvStatus MakeArc(const Contacts& contacts, Arc& arc) const;
  bool TouchFromOffset(int side, const QvgVector3d& centre, double tol, Touch& touch) const;
  enum_QvStatus ChooseAcross(const QvTArray<double>& us, double tol, QvTArray<double>& vs) const;
  enum_QvStatus Interpolate(const QvTArray<double>& us, const QvTArray<double>& vs);
  void ImproveFeet(const QvgDomain& adomain, const QvgVector3d& apoint, double halfTol, double tol,
                   bool onExtension, QvTStructArray<QvgVector2d>& solutions) const;

  QvCstPtr<QvgSurface> m_support[2];
  QvCstPtr<QvgCurve> m_spine;
  QvCstPtr<QvgCurve> m_cliffEdgeCurve[2];
  double m_radius[2] = {0.0, 0.0};
  int m_spineSurfaceIndex[2] = {-1, -1};
  int m_boundaryCurveIndice = 0;  // 0 until the fillet has one
  bool m_projectOnSupport = true;
  Stored m_stored;
  QvCstPtr<QvgSurface> m_bSplineSurfFastApprox;

  mutable Side m_sides[2];
  mutable QvTStructArray<Sample> m_samples;  // by u; empty until the sides are made
  mutable Contacts m_last;
  mutable QvgLastSection<Arc> m_lastArc;
};
