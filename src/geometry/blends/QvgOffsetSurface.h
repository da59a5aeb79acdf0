#pragma once

#include <optional>

#include "foundation/QvPtr.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

/// The surface at a distance from another one, its base, along the base's unit normals; a negative
/// distance lies on the other side.  Inner walls of housings are stored so, and the supports of
/// rolling balls are made so.
///
///     QvPtr<QvgOffsetSurface> wall;
///     QV_RETURN_IF_FAILED(QvgOffsetSurface::Create(-2.5, outerWall, QvOut(wall)));
///
/// Its own parameters are the user parameters of the base.  The normal is that of the base, also
/// where the distance exceeds a radius and the surface has turned over.
///
/// Offsets of offsets are calculated in one step, from the innermost surface: the basis.  The base
/// may be shared with others, and is copied before a change.  Without one every operation answers
/// 200.
class QvgOffsetSurface
    : public QvgShapeKind<QvgOffsetSurface, QvgSurface, kTypeGeomOffsetSurface> {
 public:
  /// Without base and parameters, for a reader to fill.
  QvgOffsetSurface() = default;
  /// Over the domain of the base, and closed where that is.  Answers 200 without a base, and 20 for
  /// a distance that is no number.
  static enum_QvStatus Create(double distance, const QvPtr<const QvgSurface>& base,
                              QvgOffsetSurface*& out);
  /// What a reader has found.  Its plain parameters come to repeat as those of the base do.
  /// Answers as Create, and a refusal changes nothing.
  enum_QvStatus SetData(const QvPtr<const QvgSurface>& base, double distance);

  /// The surface from which the distance counts; it may be an offset itself.
  const QvgSurface* GetBaseSurface() const { return m_baseSurface; }
  double GetOffsetDistance() const { return m_offsetDistance; }
  /// Below all offsets: the base itself when that is none.  Only an offset that was stretched
  /// unevenly is a basis too, since its points have no common distance any more.
  const QvgSurface* GetFastBasisSurface() const { return m_fastBasisSurface; }

  /// The parameters become those of a new base, and stay with the same one.
  enum_QvStatus SetBaseSurface(const QvPtr<const QvgSurface>& base);
  virtual enum_QvStatus SetOffsetDistance(double distance);
  /// The base for writing, a copy of it where others hold it too; 200 without one.  SetBaseSurface
  /// with it must follow once it has changed.
  enum_QvStatus DuplicateIfNeedBaseSurface(QvgSurface*& out);

  /// Whether a side of a B-spline basis is a single point.  Beyond it the surface goes on smoothly
  /// on the other side of the basis.
  bool IsBasisDegenerated(bool isU, bool isMax) const {
    return m_degenerationFlags & SideFlag(isU, isMax);
  }
  /// Opens the collapsed sides of a B-spline base to a ring a quarter of `tolerance` wide, so that
  /// it has normals there.  A side counts as collapsed within `tolerance`.
  enum_QvStatus ValidatePointedNurbsSurface(double tolerance);

  // See QvgGeometry and QvgSurface.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the second derivatives; -1 beyond.  They need one order more of the basis, which blends
  /// don't have.  Only those whose orders in u and v add up to at most the highest one are written.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  /// The same, and the unit normal with its derivatives in `normals`, an array like `out`.
  virtual enum_QvStatus AnalyticEvaluateDerAndNormal(const QvgVector2d& auv, int uOrder, int vOrder,
                                                     bool uSide, bool vSide, bool third, double tol,
                                                     bool onExtension, QvgVector3d* out,
                                                     QvgVector3d* normals) const;
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide, double tol,
                                       bool onExtension, QvgVector3d& normal) const override;
  /// The feet on the basis, which are those on the offset, on both of its sides.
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
  enum_QvStatus AnalyticFindDependantLengthParameters(bool& u, bool& v) const override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;

 private:
  // From the basis to this surface, where offsets lie in between: how its points are placed, and
  // what its parameters are.
  struct Way {
    const QvgTransform* Transform() const { return isPlaced ? &transform : nullptr; }

    bool isPlaced = false;  // otherwise the transform is the identity
    QvgTransform transform;
    QvgParam2d param;
  };
  static constexpr unsigned char SideFlag(bool isU, bool isMax) {
    return static_cast<unsigned char>((isU ? 1 : 4) << isMax);
  }

  enum_QvStatus Take(const QvPtr<const QvgSurface>& base, double distance);
  void InitializeFastData();
  void SetDegenerationFlags();

  bool IsTurnedAt(const QvgVector2d& auv) const;
  enum_QvStatus EvaluateBasis(const QvgVector2d& auv, int order, double tol, bool uSide, bool vSide,
                              QvgVector3d* out) const;
  enum_QvStatus EvaluateBasisNormal(const QvgVector2d& auv, double tol, QvgVector3d& normal) const;
  QvgVector2d ToBasis(const QvgVector2d& auv) const;
  QvgVector2d FromBasis(const QvgVector2d& uv) const;
  QvgVector3d PointToBasis(QvgVector3d point) const;
  QvgDomain DomainToBasis(const QvgDomain& adomain) const;
  double LengthFactorToBasis() const;

  QvPtr<const QvgSurface> m_baseSurface;
  double m_offsetDistance = 0.0;

  // Made from these two.
  QvPtr<const QvgSurface> m_fastBasisSurface;
  double m_fastOffsetDistance = 0.0;
  std::optional<Way> m_way;
  unsigned char m_degenerationFlags = 0;
  QvgDomain m_regularDomain;  // between the collapsed sides; of the basis
};

/// While true, feet on offset surfaces are improved by steps on the offset itself.  For points that
/// find none otherwise:
///
///     const QvScopedValue adjust(theOffsetSurfaceLocalAdjust, true);
inline bool theOffsetSurfaceLocalAdjust = false;
