#pragma once

#include <cmath>

#include "foundation/QvArrays.h"
#include "foundation/QvgVector.h"

class QvgBoundingBox;

/// Reads q = (r, a, z) as radius, angle and height: the point (r cos(m a), r sin(m a), z), where
/// the angle counts m times.  What runs through q, with the derivatives qu, qv and quv there, runs
/// through the point with these:
///
///     const QvgPolar polar(q, /*m=*/1.0);
///     point = polar.Point();
///     su = polar.First(qu);
///     suv = polar.Second(qu, qv, quv);
class QvgPolar {
 public:
  QvgPolar(const QvgVector3d& q, double m)
      : m_r(q.x), m_m(m), m_out(std::cos(m * q.y), std::sin(m * q.y), 0),
        m_round(-m_out.y, m_out.x, 0), m_z(q.z) {}

  QvgVector3d Point() const { return m_r * m_out + QvgVector3d(0, 0, m_z); }
  QvgVector3d First(const QvgVector3d& a) const {
    return a.x * m_out + m_m * m_r * a.y * m_round + QvgVector3d(0, 0, a.z);
  }
  /// `ab` is the derivative of q by both a and b.
  QvgVector3d Second(const QvgVector3d& a, const QvgVector3d& b, const QvgVector3d& ab) const {
    return First(ab) + m_m * (a.x * b.y + b.x * a.y) * m_round -
           m_m * m_m * m_r * a.y * b.y * m_out;
  }

 private:
  double m_r, m_m;
  QvgVector3d m_out, m_round;  // away from the axis, and round it
  double m_z;
};

/// Lists the q in `range` that QvgPolar takes to `point`: one for each turn, and the opposite ones
/// where radii are negative.  Without any, those of the nearest turns.  The range may have any
/// number of turns; those in its middle will do.
QvTStructArray<QvgVector3d> QvgPolarSources(const QvgVector3d& point, double m,
                                            const QvgBoundingBox& range);
