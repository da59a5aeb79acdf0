/// Points, vectors and colours as the host takes them: plain values of 32-bit floats, and their
/// double twins for the matrix routines.  Sums are formed in double precision and rounded once.
///
///     POINT3D up = top - eye;
///     up.Normalize();
#pragma once

#include "host/interface/plain.h"

using plain::POINT4D;

class e3_STREAM;
struct QUAT;

struct POINT2D : plain::POINT2D {
  POINT2D() = default;
  POINT2D(const plain::POINT2D& p) : plain::POINT2D(p) {}
  POINT2D(float px, float py) : plain::POINT2D{px, py} {}

  float Length() const;
};

struct POINT3D : plain::POINT3D {
  POINT3D() = default;
  POINT3D(const plain::POINT3D& p) : plain::POINT3D(p) {}
  POINT3D(float px, float py, float pz) : plain::POINT3D{px, py, pz} {}
  explicit POINT3D(const QUAT& rotation);   // its angles, as MATRIX3D::GetRotate tells them

  float Length() const;

  /// Makes the vector a unit vector.  One whose squared length is exactly 1 keeps its bits, and
  /// (0, 0, 0) becomes (0, 0, 1).
  void Normalize();

  // Each of these changes all three components.
  void Limit(float low, float high);   // to the nearest number from low to high
  void ABS();
  void Round(float step);              // see _round

  /// Reorders the components: 1 to xzy, 2 to yxz, 3 to yzx, 4 to zxy, 5 to zyx.
  void Swap(int type);

  /// The direction of a unit vector in 32 bits: two angles, each in `n` steps.  `n` is 65535 at
  /// most, and the same for the way back.
  unsigned int EncodeNormal(unsigned int n) const;
  void DecodeNormal(unsigned int code, unsigned int n);

  /// Three floats, in a chunk of its own when `tag` is not 0 (see ObjectStream.h).  Load opens no
  /// chunk.  Both answer 1, or -8 when the stream fails.
  int Save(e3_STREAM* stream, unsigned short tag) const;
  int Load(e3_STREAM* stream);

  static double dot(const POINT3D& a, const POINT3D& b);
  static POINT3D cross(const POINT3D& a, const POINT3D& b);
  POINT3D operator-() const { return POINT3D(-x, -y, -z); }
};

/// See POINT3D.
struct _point3d {
  double x = 0.0;
  double y = 0.0;
  double z = 0.0;

  _point3d() = default;
  _point3d(double px, double py, double pz) : x(px), y(py), z(pz) {}
  explicit _point3d(const plain::POINT3D& p) : x(p.x), y(p.y), z(p.z) {}

  double Length() const;
  void Normalize();
  void Limit(double low, double high);
  void ABS();
  void Round(double step);
};

struct _point4d {
  double x = 0.0;
  double y = 0.0;
  double z = 0.0;
  double w = 0.0;
};

POINT3D operator+(const POINT3D& a, const POINT3D& b);
POINT3D operator-(const POINT3D& a, const POINT3D& b);
POINT3D operator*(const POINT3D& p, double s);
POINT3D operator/(const POINT3D& p, int n);
double operator&(const POINT3D& a, const POINT3D& b);    // dot product
POINT3D operator%(const POINT3D& a, const POINT3D& b);   // cross product

// A component that is no number differs from everything, itself included.
bool operator==(const POINT3D& a, const POINT3D& b);
bool operator!=(const POINT3D& a, const POINT3D& b);

/// Rounds to a multiple of `step`, halves away from 0.  Any step that is not above 0 does nothing.
void _round(float& value, float step);
void _round(double& value, double step);

/// The angle of (x, y) from the x axis, in radians: above pi in the third quadrant, negative in
/// the fourth, and 0 for the origin.
double GetAngleByXY(double x, double y);

/// The same from 0 to 2 pi.  Only the origin gives 0: the x axis itself gives 2 pi.
double p_GetAngleByXY(double x, double y);

/// A box along the axes.  It is empty while its corners are the wrong way round in x.
struct BOX3D : plain::BOX3D {
  BOX3D() = default;
  BOX3D(const plain::BOX3D& box) : plain::BOX3D(box) {}

  void Init();              // makes the box empty
  POINT3D Width() const;    // (0, 0, 0) of an empty box
  POINT3D Center() const;   // likewise
};
