#pragma once

#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"

class QvgBoundingBox;

/// A straight line, whole or as a segment.  Its point at t is origin + t direction, so that a
/// direction of length 2 runs at speed 2.  A line without ends lies over [-12345, 12345].
///
///     QvgLine* line = nullptr;   // the caller owns it
///     if (QvFailed(QvgLine::CreateSegment(a, b, 3, line))) ...   // a at t = 0, b at t = 1
///
/// Its canonical shape is the x axis, and s the way along it.
class QvgLine : public QvgShapeKind<QvgLine, QvgCurve, kTypeGeomLine> {
 public:
  /// Without transform and parameterisation; readers fill them in.
  QvgLine() = default;
  /// The direction is not zero.  `dim` is 3, or 2 for a line in the parameter plane of a surface.
  QvgLine(const QvgVector3d& origin, const QvgVector3d& direction, const QvgInterval& interval,
          unsigned int dim);
  QvgLine(const QvgVector3d& origin, const QvgVector3d& direction, unsigned int dim);

  static QvgLine* Create(const QvgVector3d& origin, const QvgVector3d& direction,
                         const QvgInterval& interval, unsigned int dim);
  /// Without ends.  Answers 20, with `line` null, for a direction without length.
  static enum_QvStatus Create(const QvgVector3d& origin, const QvgVector3d& direction,
                              QvgLine*& line);
  /// Over [0, 1].  Answers -1 for points that are less than 1e-12 apart.
  static enum_QvStatus CreateSegment(const QvgVector3d& start, const QvgVector3d& end,
                                     unsigned int dim, QvgLine*& line);

  /// The point at s = 0 and the way from there to s = 1.
  enum_QvStatus GetData(QvgVector3d& origin, QvgVector3d& direction) const;
  enum_QvStatus GetData(QvgAxis2Placement& placement, QvgVector3d& scale) const;

  /// Whether the foot of `point` lies beyond the reach of a line without ends.
  enum_QvStatus HasQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point,
                                                           bool& overflow) const;
  /// See QvgCurve.  Answers 22 when asked how t changes.
  enum_QvStatus RemoveQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point,
                                                              double* scale = nullptr,
                                                              double* offset = nullptr) override;

  /// Where the line, taken as endless, enters and leaves the box, in s; see QvgBoundingBox.
  /// Answers -1 when it misses the box.
  enum_QvStatus Intersection(const QvgBoundingBox& box, double* sMin = nullptr,
                             double* sMax = nullptr) const;

  // See QvgCurve.  Exact without a start value, so that the guess is not used.
  enum_QvStatus ProjectPointWithGuess(const QvgInterval& interval, const QvgVector3d& point,
                                      double guess, bool closestOnly, double tol, bool onExtension,
                                      bool& found, QvgProjPtOnCrv& result,
                                      bool = true) const override;

  // See QvgCurve.
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                    QvgOrientedBox& box) const override;
  enum_QvStatus AnalyticPointSolve(bool closestOnly, const QvgVector3d& point, double tol,
                                   bool onExtension, QvTArray<double>& solutions,
                                   const double* distance, const double* limit) const override;
  enum_QvStatus MakeAnalyticNurb(const QvgInterval& interval, const QvgApproxParameters& settings,
                                 double& error, QvgBSplineCurve*& out) const override;
  // A line has no size to scale, and no end.
  enum_QvStatus AnalyticScaleCanonique(double) override { return kStatusOk; }
  enum_QvStatus AnalyticExtendTo(const QvgInterval&) override { return kStatusOk; }
  bool AnalyticIsParameterLengthDependant() const override { return true; }

 private:
  /// The user parameter of the foot of `point`, and the foot in the model.
  double FootOf(const QvgVector3d& point, QvgVector3d& foot) const;
};
