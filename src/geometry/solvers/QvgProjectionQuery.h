#pragma once

#include <TColStd_Array1OfReal.hxx>
#include <cmath>

#include "foundation/QvgVector.h"
#include "geometry/core/QvgInterval.h"

// What the searches for the nearest points of B-spline curves and surfaces have in common.  Both
// walk a tree whose nodes know, for their piece, a sphere that holds it and a cone that holds its
// tangents.  The sphere tells how far the piece is at least and at most, the cone whether the way
// to the given point can meet it at a right angle.

struct QvgBoundingSphere {
  QvgVector3d centre;
  double radius = 0.0;
};

struct QvgDirectionCone {
  QvgVector3d axis;    // of unit length, or zero when the directions cancel out
  double angle = 0.0;  // between the axis and the outermost direction, in radians

  /// Widens the cone to hold `direction`, whose length does not matter.
  void Add(QvgVector3d direction) {
    direction.normalize();
    angle = QvgMath::Max(angle, QvgMath::ACos(direction.dot(axis)));
  }
};

/// The smallest that holds both.
QvgBoundingSphere stUnionDisques(const QvgBoundingSphere& a, const QvgBoundingSphere& b);
QvgDirectionCone stUnionCones(const QvgDirectionCone& a, const QvgDirectionCone& b);

/// A sphere as it is seen from a point.
class QvgSphereView {
 public:
  QvgSphereView(const QvgVector3d& point, const QvgBoundingSphere& sphere);
  /// Whether a direction into the sphere can stand at a right angle on one of the cone.
  bool MayBeUprightOn(const QvgDirectionCone& cone) const;

 private:
  bool m_isAllRound;  // the point lies in the sphere
  QvgVector3d m_direction;
  double m_halfAngle = 0.0;
};

/// OpenCASCADE leaves out the first Bezier piece when its span is shorter than 1e-9, and yet the
/// piece may be as long as others.  Stretches such knots, which changes no piece; false when there
/// are none.
bool QvgStretchShortSpans(TColStd_Array1OfReal& knots);

/// One question to a tree: which distances count, and what the answer may cost.
struct QvgProjectionQuery {
  /// Points at a collapsed piece's or a sphere's centre are equally far from everywhere, and would
  /// split the tree down to its last level.  Ordinary queries stay below a hundred.
  static constexpr int kMaxNewNodes = 20000;
  /// Pieces whose tangents turn less than this are solved as they are.
  static constexpr double kFlatAngle = QvgMath::Pi() / 180.0;
  static constexpr int kMaxDepth = 29;

  /// False when nothing in the sphere can count.  A sphere that is near enough promises a point,
  /// and so lowers `best`.
  bool Reaches(const QvgBoundingSphere& sphere);
  /// Whether a point at this distance counts; one that does lowers `best`.
  bool Takes(double distance);

  const QvgVector3d& point;
  double tol;
  const double* target = nullptr;  // only points about that far away, if given
  double targetTol = 0.0;
  double* best = nullptr;          // the least distance so far; null when all feet are wanted
  int newNodes = 0;
};
