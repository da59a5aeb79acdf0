#pragma once

#include <Geom_BSplineCurve.hxx>
#include <memory>

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgCountedObject.h"
#include "foundation/QvgVector.h"
#include "geometry/core/QvgInterval.h"
#include "geometry/shape/QvgProjectedPoint.h"

/// Finds the points of one B-spline curve that are nearest to a given point.  It is made once for a
/// curve and then asked often: each question refines it where it matters, so that later ones are
/// faster.  See QvgProjectPointManager for how long it is kept.
///
///     QvPtr<QvgProjectPointOnBCurve> projector;
///     QV_RETURN_IF_FAILED(QvgProjectPointOnBCurve::Create(curve, QvOut(projector)));
///     QV_RETURN_IF_FAILED(projector->ComputeMinima(point, tol, nullptr, nullptr, nullptr, found));
///
/// `interval` limits the search, if given.  `target` asks only for points about that far away,
/// within `targetTol` or else `tol`.  What is found is appended, in no particular order.  The curve
/// itself must not change.
class QvgProjectPointOnBCurve : public QvgCountedObject {
 public:
  static enum_QvStatus Create(const Handle(Geom_BSplineCurve) & curve,
                              QvgProjectPointOnBCurve*& projector);
  ~QvgProjectPointOnBCurve() override;

  /// The nearest points, ends and corners included: all within `tol` of the least distance.  `best`
  /// is the least distance that the caller knows already, and learns of a lesser one.
  enum_QvStatus ComputeMinima(const QvgVector3d& point, double tol, const QvgInterval* interval,
                              const double* target, const double* targetTol,
                              QvTStructArray<QvgProjPtOnCrv>& results, double* best = nullptr);
  /// All places where the way from the point meets the curve at a right angle.
  enum_QvStatus ComputeLocalExtrema(const QvgVector3d& point, double tol,
                                    const QvgInterval* interval, const double* target,
                                    const double* targetTol,
                                    QvTStructArray<QvgProjPtOnCrv>& results);

  /// In bytes, and roughly.
  unsigned long GetMemorySize() const { return m_memorySize; }

 private:
  struct Tree;
  // An end of the interval that is searched, and the tangent that leads into it.
  struct End {
    QvgVector3d point;
    QvgVector3d inwards;
  };

  explicit QvgProjectPointOnBCurve(const Handle(Geom_BSplineCurve) & curve);
  void FindEnds(const QvgInterval& interval);

  std::unique_ptr<Tree> m_tree;
  Handle(Geom_BSplineCurve) m_curve;
  QvgInterval m_endInterval;  // that of the two ends
  End m_ends[2];
  unsigned long m_memorySize = 84;
};
