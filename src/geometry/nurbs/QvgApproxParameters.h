#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvTypeCodes.h"

/// What B-spline a caller accepts in place of another curve or surface, and how closely it has to
/// follow.
///
///     QvgApproxParameters settings;
///     settings.Tolerance = 0.01;
///     curve.MakeQvNurb(nullptr, settings, deviation, spline);
///
/// The default asks for the exact shape, with weights where it needs them.
class QvgApproxParameters {
 public:
  bool NonRational = false;      // no weights
  bool PiecewiseBezier = false;  // every inner knot as often as the degree says
  unsigned int Degree = 3;       // of a piecewise Bezier result
  unsigned int MaxDegree = 9;    // of any result
  double Tolerance = 0.0;        // the largest distance from the exact shape

  /// For each kind of geometry, whether it stays as it is where others are made of it, such as the
  /// profile of a surface of revolution.  Indexed by type code - 14001; what lies beyond the list,
  /// or all when it is null, is converted.  Belongs to the caller.
  const QvTArray<bool>* KeepTypes = nullptr;
  bool Keeps(unsigned int type) const {
    const unsigned int kind = type - kTypeGeomFirst;
    return KeepTypes && kind < KeepTypes->GetSize() && KeepTypes->begin()[kind];
  }

  /// The budget of control points of a surface; 0 for the usual one.
  unsigned int MaxCtrlPoints = 0;
  static constexpr unsigned int kUsualCtrlPoints = 40000;
  unsigned int CtrlPointsOfSurface() const {
    return MaxCtrlPoints ? MaxCtrlPoints : kUsualCtrlPoints;
  }
};
