#pragma once

#include "foundation/QvPtr.h"
#include "geometry/core/QvgSeries.h"
#include "geometry/shape/QvgLastSection.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

class QvgBSplineCurve;
class QvgCurve;

/// What a file tells of a fillet at some places along it.
struct QvgFilletSamples {
  QvTArray<double> knots;  ///< the u of each place; they rise
  QvTArray<int> multiplicities;
  /// Three for each place: on the first rail, on the second one, and on the spine, about which the
  /// section bends; and their derivatives.
  QvTStructArray<QvgVector3d> positions, tangents, secondDerivatives;
  /// From the first rail to the second one, seen from the spine; in radians.
  QvTArray<double> angles, angleDerivatives, angleSecondDerivatives;
  double railParameter = 0.0;  ///< the v of the second rail; that of the first is 0
  /// Negative when the section of a full round bends against the spine's direction.
  int orientation = 0;
  double vRange[2] = {0.0, 0.0};
  // Kept without a meaning.
  int furtherNumbers[5] = {};
  char flags[3] = {};
  QvTArray<double> extraValues;
};

/// A fillet that is known by sections along its way.  Smooth curves run through their ends, the
/// rails, and through their centres, the spine; between the rails each section is an arc about the
/// spine. Where the rails have different distances from it, the radius goes evenly from one to the
/// other.
///
///     QvPtr<QvgGenericFilletCatia> fillet;
///     QV_RETURN_IF_FAILED(QvgGenericFilletCatia::Create(samples, QvOut(fillet)));
///
/// u is the parameter of the spine.  v is no angle: it tells which part of the section lies behind,
/// and is 0 and `railParameter` on the rails.  Rails that meet, or that touch the spine, are joined
/// by a straight line.
///
/// Until Initialise has succeeded every operation answers 200.
class QvgGenericFilletCatia
    : public QvgShapeKind<QvgGenericFilletCatia, QvgSurface, kTypeGeomGenericFilletCatia> {
 public:
  /// For a reader to fill.
  QvgGenericFilletCatia() = default;
  /// Over all knots, and the samples' v range where that is one; otherwise over [0, 1].
  static enum_QvStatus Create(const QvgFilletSamples& samples, QvgGenericFilletCatia*& out);

  const QvgFilletSamples& GetSamples() const { return m_samples; }
  void SetSamples(const QvgFilletSamples& samples) { m_samples = samples; }
  /// Draws the curves through the samples.  Answers 20 for fewer than two places, and for a rail
  /// parameter that tells nothing; -1 where lists don't fit together or knots don't rise.
  enum_QvStatus Initialise();

  const QvgBSplineCurve* GetSpineCurve() const;
  const QvgBSplineCurve* GetRail(int i) const;
  /// Its x is the angle.
  const QvgBSplineCurve* GetRail2AngleV() const;
  /// Copies of the three, which the caller owns; null for a missing one.
  enum_QvStatus GetData(QvgCurve*& spine, QvgCurve*& rail0, QvgCurve*& rail1) const;

  // See QvgSurface.
  bool DoIterativeLocalPointSolve() const override { return true; }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the third derivatives; 20 beyond.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  /// Also where the rails meet: then it points from the spine, or to it, as beside that place.
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide, double tol,
                                       bool onExtension, QvgVector3d& normal) const override;
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  /// Sections that are circles or straight, and the rails; 22 for others.
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double tol,
                                                 QvgCurve*& out) const override;
  /// 22 where the surface of degree 5 through the samples lies farther away than the tolerance.
  enum_QvStatus MakeAnalyticNurb(const QvgDomain& adomain, const QvgApproxParameters& params,
                                 QvgBSplineSurface*& out, double& deviation) const override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;

 private:
  // With the centre C, the rails' distances r0 and r1 from it, the angle a between them and the
  // unit vectors X, towards the first rail, and Y, upright on it and towards the second one:
  //
  //     O = C + r (cos p X + sin p Y),   p = a v / V,   r = r0 + (r1 - r0) v / V
  struct Section {
    QvgSeries<QvgVector3d> rails[2], centre, x, y;
    QvgSeries<double> radii[2], angle;
    bool isStraight = false;
  };

  enum_QvStatus FindSection(double u, int order, double tol, bool onExtension,
                            Section& section) const;
  enum_QvStatus MakeSection(double u, int order, double tol, bool onExtension,
                            Section& section) const;
  enum_QvStatus FindDirectionOfOppositeRails(double u, int order, double tol, bool onExtension,
                                             const QvgVector3d& towards, Section& section) const;
  enum_QvStatus NormalWhereRailsMeet(const QvgVector2d& auv, double tol, bool onExtension,
                                     QvgVector3d& normal) const;
  enum_QvStatus StartNear(double u, const QvgVector3d& apoint, double tol,
                          QvTStructArray<QvgVector2d>& starts) const;

  QvgFilletSamples m_samples;
  QvPtr<const QvgBSplineCurve> m_spine, m_rails[2], m_angle;  // all of them or none
  mutable QvgLastSection<Section> m_lastSection;
};
