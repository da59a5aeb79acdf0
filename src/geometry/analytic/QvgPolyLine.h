#pragma once

#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"

/// Straight segments through a list of points.  s counts the points: 1.5 is half way from the
/// second to the third.  At a point the derivative is that of the segment that starts there.
///
///     QvTStructArray<QvgVector3d> points;
///     line.ComputePoints(nullptr, points);   // its own points, to be drawn as they are
///
/// With fewer than two points every evaluation answers -1.
class QvgPolyLine : public QvgShapeKind<QvgPolyLine, QvgCurve, kTypeGeomPolyLine> {
 public:
  /// Without points and parameterisation; readers fill them in.
  QvgPolyLine() = default;
  /// `dim` is 3, or 2 for points with z = 0 in the parameter plane of a surface.
  QvgPolyLine(unsigned int dim, const QvTStructArray<QvgVector3d>& points);
  /// Answers 20 for fewer than two points.
  static enum_QvStatus Create(const QvTStructArray<QvgVector3d>& points, unsigned int dim,
                              QvgPolyLine*& out);

  // See QvgCurve.
  enum_QvStatus Copy(QvgCurve*& out) const override;

  bool IsValid() const { return m_points.GetSize() > 1; }
  /// False for a single segment whose squared length is below `lengthSqr`.
  bool IsDistinct(double lengthSqr) const;
  enum_QvStatus GetData(unsigned int& dim, QvTStructArray<QvgVector3d>& points) const;
  /// In the canonical frame.
  const QvTStructArray<QvgVector3d>& GetPoints() const { return m_points; }
  QvTStructArray<QvgVector3d>& GetPoints() { return m_points; }

  /// The points of the polyline in model space over `interval`, or all of it: its own ones, and
  /// those at the ends of the interval.
  enum_QvStatus ComputePoints(const QvgInterval* interval,
                              QvTStructArray<QvgVector3d>& points) const;
  /// Leaves out points that make with their neighbours a triangle of less than half `tolerance` in
  /// area; then t counts the points again.
  enum_QvStatus Simplify(double tolerance);

  // See QvgCurve.  Exact.
  enum_QvStatus Length(const QvgInterval& interval, double tol, double& length) const override;

  // See QvgCurve.  Beyond the ends the first and the last segment go on.
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                    QvgOrientedBox& box) const override;
  // See QvgCurve.  With `closestOnly` also the nearest corner or end, when nothing is nearer.
  enum_QvStatus AnalyticPointSolve(bool closestOnly, const QvgVector3d& point, double tol,
                                   bool onExtension, QvTArray<double>& solutions,
                                   const double* distance, const double* limit) const override;
  enum_QvStatus AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                  QvTArray<double>& breaks) const override;
  enum_QvStatus MakeAnalyticNurb(const QvgInterval& interval, const QvgApproxParameters& settings,
                                 double& error, QvgBSplineCurve*& out) const override;
  enum_QvStatus AnalyticScaleCanonique(double scale) override;

 private:
  int Last() const { return static_cast<int>(m_points.GetSize()) - 1; }
  /// The segment that holds s, by its first point.
  int SegmentAt(double s) const;

  QvTStructArray<QvgVector3d> m_points;
};
