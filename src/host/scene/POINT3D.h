/// Points, vectors and colours as the host takes them: plain values of 32-bit floats, and their
/// double twins for the matrix routines.  Sums are formed in double precision and rounded once.
///
///     POINT3D up = top - eye;
///     up.Normalize();
#pragma once

#include "host/interface/plain.h"

using plain::POINT2D;
using plain::POINT4D;

struct POINT3D : plain::POINT3D {
  POINT3D() = default;
  POINT3D(const plain::POINT3D& p) : plain::POINT3D(p) {}
  POINT3D(float px, float py, float pz) : plain::POINT3D{px, py, pz} {}

  float Length() const;

  /// Makes the vector a unit vector.  One whose squared length is exactly 1 keeps its bits, and
  /// (0, 0, 0) becomes (0, 0, 1).
  void Normalize();
};

struct _point3d {
  double x = 0.0;
  double y = 0.0;
  double z = 0.0;

  _point3d() = default;
  _point3d(double px, double py, double pz) : x(px), y(py), z(pz) {}
  explicit _point3d(const plain::POINT3D& p) : x(p.x), y(p.y), z(p.z) {}

  double Length() const;
  void Normalize();   // see POINT3D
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
double operator&(const POINT3D& a, const POINT3D& b);    // dot product
POINT3D operator%(const POINT3D& a, const POINT3D& b);   // cross product

// A component that is no number differs from everything, itself included.
bool operator==(const POINT3D& a, const POINT3D& b);
bool operator!=(const POINT3D& a, const POINT3D& b);

/// The angle of (x, y) from the x axis, in radians: above pi in the third quadrant, negative in
/// the fourth, and 0 for the origin.
double GetAngleByXY(double x, double y);

/// A box along the axes.  It is empty while its corners are the wrong way round in x.
struct BOX3D : plain::BOX3D {
  BOX3D() = default;
  BOX3D(const plain::BOX3D& box) : plain::BOX3D(box) {}

  void Init();              // makes the box empty
  POINT3D Width() const;    // (0, 0, 0) of an empty box
  POINT3D Center() const;   // likewise
};
