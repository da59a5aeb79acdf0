#pragma once

#include <gp_Pnt.hxx>

#include "foundation/QvgVector.h"
#include "geometry/nurbs/QvgKnots.h"

class QvgAxis2Placement;

/// Scales a control point, unless `scale` is null, and places it.  Throws when that gives no point,
/// for use between other calls into OpenCASCADE.
gp_Pnt QvgMovePole(const gp_Pnt& pole, const QvgAxis2Placement& placement,
                   const QvgVector3d* scale);

/// The numbers that make up a B-spline surface, open to changes that a finished one does not allow.
/// The control points are stored row by row: one row for each pole in u, one column for each in v.
/// A B-spline curve is a net with a single column, and without knots in v.
///
/// What changes a net works along u, on whole rows, so that curves and both directions of surfaces
/// share it:
///
///     net.SwapUV();
///     net.ExtendCurved(/*atEnd=*/true, vMax);
///     net.SwapUV();
struct QvgSplineNet {
  QvgKnots u;
  QvgKnots v;
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights;  // one for each pole, or none when they all weigh the same

  unsigned int CountRows() const { return static_cast<unsigned int>(u.CountPoles()); }
  unsigned int CountColumns() const { return poles.GetSize() / CountRows(); }
  double GetWeight(unsigned int i) const { return weights.GetSize() > 0 ? weights[i] : 1.0; }

  /// Whether the net can be a spline at all: 20 for numbers that are infinite or none, weights that
  /// differ by more than a million times and degrees that OpenCASCADE does not know, -1 for
  /// counts that don't fit together.
  enum_QvStatus Check(bool isSurface) const;
  /// Multiplies very large or small weights by one factor, which leaves the shape as it is.
  void ScaleWeights();
  /// Removes knots that count more often than OpenCASCADE allows.  Where an inner knot breaks
  /// the spline in two, the points on both sides of the break become their middle.
  void Repair();

  void SwapUV();

  /// Adds a span from the end (with `atEnd`) or the start of u up to `to`: curved goes on as the
  /// polynomial of the last span, whose inner knot has to count as often as the degree says.
  void ExtendCurved(bool atEnd, double to);
  /// The same in straight lines to the points of `row`, one for each column.
  void ExtendStraight(bool atEnd, double to, const QvTStructArray<QvgVector3d>& row);
  /// Puts `next`, of the same degree and with the same knots in v, behind the end of u.  Its knots
  /// move up, and its weights are scaled to those at the joint.  Answers 301, with nothing changed,
  /// when one factor does not do that for all columns.
  enum_QvStatus Append(const QvgSplineNet& next);

 private:
  void RepairRows();
  void AddSpan(bool atEnd, double to, const QvTStructArray<QvgVector3d>& newPoles,
               const QvTArray<double>& newWeights);
};
