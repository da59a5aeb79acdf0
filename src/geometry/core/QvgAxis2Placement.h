#pragma once

#include <gp_Ax2.hxx>

#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"

class QvgDeserialization;
class QvgMatrix;

/// A right-handed frame: an origin and three directions X, Y and Z of unit length at right
/// angles.  It places circles, planes, views and markups; points given in it ("local") are mapped
/// to the space around it ("model").
///
///     QvgAxis2Placement place;                              // the global frame
///     if (QvFailed(place.Init(origin, x, y, /*fromZ=*/false))) return 0;
///     place.TransformPoint(local, model);
///
/// Directions given to it need no unit length.  Those that fix no frame (zero, parallel, no
/// numbers) answer 301; steps already done then stay done.
class QvgAxis2Placement {
 public:
  QvgAxis2Placement() = default;
  /// Careful: Z comes before X here, and directions that fix no frame throw.
  QvgAxis2Placement(const QvgVector3d& origin, const QvgVector3d& z, const QvgVector3d& x);
  QvgAxis2Placement(const QvgAxis2Placement&) = default;
  QvgAxis2Placement& operator=(const QvgAxis2Placement&) = default;
  virtual ~QvgAxis2Placement() = default;

  /// With fromZ false, `third` is the Y direction; it only fixes the plane, X goes unchanged.
  /// With fromZ true, `third` is the Z direction, which goes unchanged, and an X that is missing
  /// or parallel to it is replaced.
  enum_QvStatus Init(const QvgVector3d& origin, const QvgVector3d& xDirection,
                     const QvgVector3d& third, bool fromZ);
  /// X becomes any direction at a right angle to Z.
  enum_QvStatus InitFromZDirection(const QvgVector3d& origin, const QvgVector3d& zDirection);

  void SetAx2(const gp_Ax2& ax2) { m_ax2 = ax2; }
  const gp_Ax2& Ax2() const { return m_ax2; }

  QvgVector3d GetLocation() const { return Vector(m_ax2.Location()); }
  QvgVector3d GetXDirection() const { return Vector(m_ax2.XDirection()); }
  QvgVector3d GetYDirection() const { return Vector(m_ax2.YDirection()); }
  QvgVector3d GetZDirection() const { return Vector(m_ax2.Direction()); }
  QvgVector3d GetDirection() const { return GetZDirection(); }
  void Location(QvgVector3d& out) const { out = GetLocation(); }
  void XDirection(QvgVector3d& out) const { out = GetXDirection(); }
  void YDirection(QvgVector3d& out) const { out = GetYDirection(); }
  void ZDirection(QvgVector3d& out) const { out = GetZDirection(); }
  void Direction(QvgVector3d& out) const { out = GetZDirection(); }

  /// The matrix from local to model space, columns one after the other, as in QvMatrix.
  enum_QvStatus GetMatrix(double* m) const;
  /// The same by rows.
  enum_QvStatus GetMatrix(double* const* rows) const;
  /// The same; answers 20 when m is not 4 x 4.
  enum_QvStatus GetMatrix(QvgMatrix& m) const;
  /// The reflection in the placement's XY plane, into a 4 x 4 matrix.
  enum_QvStatus GetMirrorMatrix(QvgMatrix& out) const;
  /// Exactly the global frame, without tolerance.
  bool IsIdentity() const;

  /// From local to model space; input and output may be the same object.
  enum_QvStatus TransformPoint(const QvgVector3d& p, QvgVector3d& out) const {
    const QvgVector3d o = GetLocation(), x = GetXDirection(), y = GetYDirection(),
                      z = GetZDirection();
    out = o + p.x * x + p.y * y + p.z * z;
    return kStatusOk;
  }
  enum_QvStatus TransformVector(const QvgVector3d& v, QvgVector3d& out) const {
    out = v.x * GetXDirection() + v.y * GetYDirection() + v.z * GetZDirection();
    return kStatusOk;
  }

  // Each of these changes the placement, and its twin writes the result into `out` instead.

  /// The frame that undoes this one.
  enum_QvStatus Invert();
  enum_QvStatus Inverted(QvgAxis2Placement& out) const;
  /// Takes this placement as given in the frame `other` and maps it to the space around that.
  enum_QvStatus Transform(const QvgAxis2Placement& other);
  enum_QvStatus Transformed(const QvgAxis2Placement& other, QvgAxis2Placement& out) const;
  /// Turns by `angle` radians about the axis through `point`, by the right-hand rule.
  enum_QvStatus Rotate(const QvgVector3d& point, const QvgVector3d& direction, double angle);
  enum_QvStatus Rotated(const QvgVector3d& point, const QvgVector3d& direction, double angle,
                        QvgAxis2Placement& out) const;
  enum_QvStatus Translate(const QvgVector3d& v);
  enum_QvStatus Translated(const QvgVector3d& v, QvgAxis2Placement& out) const;

  /// Reads origin, X and Y; answers 1, or 0 when the data ends or is damaged.
  int Deserialize(QvgDeserialization* reader);  // in prc/reading/QvgGeometryRecords.cpp

 private:
  template <class Triple>
  static QvgVector3d Vector(const Triple& t) {
    return {t.X(), t.Y(), t.Z()};
  }

  gp_Ax2 m_ax2;
};
