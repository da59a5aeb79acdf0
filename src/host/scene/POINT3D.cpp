#include "host/scene/POINT3D.h"

#include <cmath>

static const double kPi = 3.141592653589793;

static double stSquaredLength(double x, double y, double z) { return x * x + y * y + z * z; }

static POINT3D stRounded(double x, double y, double z) {
  return POINT3D(static_cast<float>(x), static_cast<float>(y), static_cast<float>(z));
}

float POINT3D::Length() const {
  return std::sqrt(static_cast<float>(stSquaredLength(x, y, z)));
}

void POINT3D::Normalize() {
  if (stSquaredLength(x, y, z) == 1.0) return;
  const float length = Length();
  if (length == 0.0f) {
    *this = POINT3D(0.0f, 0.0f, 1.0f);
    return;
  }
  x /= length;
  y /= length;
  z /= length;
}

double _point3d::Length() const { return std::sqrt(stSquaredLength(x, y, z)); }

void _point3d::Normalize() {
  const double length = Length();
  if (length == 1.0) return;
  *this = length == 0.0 ? _point3d(0.0, 0.0, 1.0) : _point3d(x / length, y / length, z / length);
}

POINT3D operator+(const POINT3D& a, const POINT3D& b) {
  return POINT3D(a.x + b.x, a.y + b.y, a.z + b.z);
}

POINT3D operator-(const POINT3D& a, const POINT3D& b) {
  return POINT3D(a.x - b.x, a.y - b.y, a.z - b.z);
}

POINT3D operator*(const POINT3D& p, double s) { return stRounded(p.x * s, p.y * s, p.z * s); }

double operator&(const POINT3D& a, const POINT3D& b) {
  return static_cast<double>(a.x) * b.x + static_cast<double>(a.y) * b.y +
         static_cast<double>(a.z) * b.z;
}

POINT3D operator%(const POINT3D& a, const POINT3D& b) {
  const _point3d p(a);
  const _point3d q(b);
  return stRounded(p.y * q.z - q.y * p.z, q.x * p.z - p.x * q.z, p.x * q.y - p.y * q.x);
}

bool operator==(const POINT3D& a, const POINT3D& b) {
  return a.x == b.x && a.y == b.y && a.z == b.z;
}

bool operator!=(const POINT3D& a, const POINT3D& b) { return !(a == b); }

double GetAngleByXY(double x, double y) {
  if (x == 0.0) return y == 0.0 ? 0.0 : y > 0.0 ? kPi / 2 : -kPi / 2;
  const double slope = std::atan(std::fabs(y) / std::fabs(x));
  if (x < 0.0) return y > 0.0 ? kPi - slope : kPi + slope;
  return y > 0.0 ? slope : -slope;
}

void BOX3D::Init() { *this = BOX3D(); }

POINT3D BOX3D::Width() const { return max.x >= min.x ? POINT3D(max) - min : POINT3D(); }

POINT3D BOX3D::Center() const { return max.x >= min.x ? (POINT3D(max) + min) * 0.5 : POINT3D(); }
