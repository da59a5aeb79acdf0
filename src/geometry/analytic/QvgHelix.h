#pragma once

#include "geometry/core/QvgMathFunction1d.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"

/// A curve that winds about an axis.
///
///   constant pitch   radius and height grow evenly with the angle, which is s in radians: on a
///                    cylinder, or on a cone
///   variable pitch   radius, height and angle are functions of s
///
/// Careful with the sense, which files store as a flag: with it, the first kind turns clockwise
/// about its axis, the second one by +angle.
///
///     QvgHelix* spring = nullptr;   // the caller owns it
///     if (QvFailed(QvgHelix::CreateCstPitch(/*orientation=*/false, start, axisPoint,
///                                           axisDirection, /*pitch=*/3, /*growth=*/0, spring)))
///
/// Points are projected onto it from a start value alone (ProjectPointWithGuess).
class QvgHelix : public QvgShapeKind<QvgHelix, QvgCurve, kTypeGeomHelix> {
 public:
  /// Without anything; readers fill it in, and call Initialize last.
  QvgHelix() = default;
  /// Constant pitch: a start point, the axis, and what height and radius grow by for each radian.
  /// Initialize must follow, also below.
  QvgHelix(bool orientation, const QvgVector3d& start, const QvgVector3d& axisPoint,
           const QvgVector3d& axisDirection, double pitch, double growth);
  /// Variable pitch: a frame, and the functions, which it takes over.  Files store four more
  /// numbers, which nothing uses.
  QvgHelix(bool orientation, const QvgVector3d& origin, const QvgVector3d& zDirection,
           const QvgVector3d& xDirection, QvgMathFunction1d* radius, QvgMathFunction1d* height,
           QvgMathFunction1d* angle, const double numbers[4]);

  /// Careful: `pitch` and `growth` are those of a whole turn here.
  static enum_QvStatus CreateCstPitch(bool orientation, const QvgVector3d& start,
                                      const QvgVector3d& axisPoint,
                                      const QvgVector3d& axisDirection, double pitch, double growth,
                                      QvgHelix*& out);
  static enum_QvStatus CreateVarPitch(bool orientation, const QvgVector3d& origin,
                                      const QvgVector3d& zDirection, const QvgVector3d& xDirection,
                                      QvgMathFunction1d* radius, QvgMathFunction1d* height,
                                      QvgMathFunction1d* angle, const double numbers[4],
                                      QvgHelix*& out);
  /// Finds the frame in which the helix is calculated.
  enum_QvStatus Initialize();

  /// What the helix was made of, for each radian.  Answers -1 for a variable pitch.
  enum_QvStatus CstPitchGetData(bool& orientation, QvgVector3d& start, QvgVector3d& axisPoint,
                                QvgVector3d& axisDirection, double& pitch, double& growth) const;
  /// Careful: answers -1 and gives nothing.  The functions of a variable pitch stay with the helix.
  enum_QvStatus VarPitchGetData(bool&, QvgVector3d&, QvgVector3d&, QvgVector3d&,
                                QvgMathFunction1d*&, QvgMathFunction1d*&, QvgMathFunction1d*&,
                                double (&)[4]) const {
    return kStatusSevere;
  }

  // See QvgCurve.  At variable pitch the derivatives are differences, up to the second.  A missing
  // function answers 200.
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override;
  // See QvgCurve.  At variable pitch the box of 20 points, and no more.
  enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                    QvgOrientedBox& box) const override;

 private:
  /// In the frame of the helix.
  enum_QvStatus LocalPoint(double s, QvgVector3d& point) const;

  bool m_isVariable = false;
  bool m_orientation = true;
  // The start, a point on the axis and the axis; or the frame's origin, Z and X.
  QvgVector3d m_first, m_second, m_third;
  double m_pitch = 0.0;
  double m_growth = 0.0;
  QvPtrHas<QvgMathFunction1d> m_radius, m_height, m_angle;
  double m_numbers[4] = {};

  QvgAxis2Placement m_frame;
  double m_startRadius = 0.0;
};
