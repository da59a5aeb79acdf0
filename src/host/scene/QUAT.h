/// Rotations in the host's other forms: as a quaternion, and as an axis with an angle in radians.
/// MATRIX3D turns them into matrices and back:
///
///     MATRIX3D place;
///     place.Rotate(ANGLEAXIS(0, 0, 1, quarterTurn));
///     const QUAT half(0.5f, QUAT(start), QUAT(place), 0);   // between two placements
///
/// Careful: the axis and angle that are taken from a quaternion or a matrix describe the inverse
/// of the turn that MATRIX3D::SetRotate makes of them.  Hosts know it so.
#pragma once

#include "host/scene/POINT3D.h"

struct ANGLEAXIS;
struct MATRIX3D;

struct QUAT {
  float x = 0.0f;
  float y = 0.0f;
  float z = 1.0f;   // half a turn about z, not the identity
  float w = 0.0f;   // the scalar part

  QUAT() = default;
  QUAT(float px, float py, float pz, float pw) : x(px), y(py), z(pz), w(pw) {}
  explicit QUAT(const MATRIX3D& rotation);
  explicit QUAT(const POINT3D& angles);   // as MATRIX3D::SetRotate turns by them
  explicit QUAT(const ANGLEAXIS& rotation);

  /// What lies between two rotations, a at t = 0 and b at 1, by the shorter way and `spin` half
  /// turns more.  Its length is not exactly 1.
  QUAT(float t, const QUAT& a, const QUAT& b, int spin);

  float Length() const;
  void Normalize();   // (0, 0, 0, 0) stays as it is, here and below
  void Invert();
  void Flip();        // exchanges y and z, as MATRIX3D::Flip does

  /// See MATRIX3D::GetEulerAngles.
  POINT3D GetEulerAngles(int code) const;
};

QUAT operator*(const QUAT& a, const QUAT& b);
QUAT operator/(const QUAT& a, const QUAT& b);   // of length 1
QUAT Qt_Scale(QUAT q, double s);

struct ANGLEAXIS {
  float x = 0.0f;
  float y = 0.0f;
  float z = 0.0f;
  float angle = 0.0f;

  ANGLEAXIS() = default;
  ANGLEAXIS(float px, float py, float pz, float a) : x(px), y(py), z(pz), angle(a) {}
  explicit ANGLEAXIS(const QUAT& rotation);
  explicit ANGLEAXIS(const POINT3D& angles);
  explicit ANGLEAXIS(const MATRIX3D& rotation);
};

/// A rotation about an axis that need not pass through the origin.
struct ANGLEAXISex {
  POINT3D center;
  ANGLEAXIS rotation;
};
