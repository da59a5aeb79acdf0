#pragma once

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "foundation/QvStatus.h"
#include "foundation/QvgMath.h"

class QvgDeserialization;

/// Two doubles: a point or a direction in a plane, often a surface's parameters (u, v).
class QvgVector2d {
 public:
  QvgVector2d() = default;
  QvgVector2d(double u, double v) : x(u), y(v) {}

  void set(double u, double v) { x = u; y = v; }

  QvgVector2d operator+(const QvgVector2d& o) const { return {x + o.x, y + o.y}; }
  QvgVector2d operator-(const QvgVector2d& o) const { return {x - o.x, y - o.y}; }
  QvgVector2d operator-() const { return {-x, -y}; }
  QvgVector2d operator*(double f) const { return {x * f, y * f}; }
  QvgVector2d operator/(double d) const { return {x / d, y / d}; }
  QvgVector2d& operator+=(const QvgVector2d& o) { return *this = *this + o; }
  QvgVector2d& operator-=(const QvgVector2d& o) { return *this = *this - o; }
  QvgVector2d& operator*=(double f) { return *this = *this * f; }
  QvgVector2d& operator/=(double d) { return *this = *this / d; }
  bool operator==(const QvgVector2d& o) const { return x == o.x && y == o.y; }
  bool operator!=(const QvgVector2d& o) const { return !(*this == o); }

  double dot(const QvgVector2d& o) const { return x * o.x + y * o.y; }
  double lengthSqr() const { return dot(*this); }
  double length() const { return std::sqrt(lengthSqr()); }
  double SquareDistance(const QvgVector2d& o) const { return (*this - o).lengthSqr(); }
  double Distance(const QvgVector2d& o) const { return (*this - o).length(); }

  /// See QvgVector3d.
  enum_QvStatus normalize();
  enum_QvStatus Angle(const QvgVector2d& other, double& angle) const;

  /// Exchanges the two coordinates.
  void Swap() { std::swap(x, y); }

  /// The coordinates as an array, also for v[0] and v[1].
  operator double*() { return &x; }
  operator const double*() const { return &x; }

  /// Reads x and y; answers 1, or 0 when the data ends or is damaged.
  int Deserialize(QvgDeserialization* reader);  // in prc/reading/QvgGeometryRecords.cpp

  double x = 0.0;
  double y = 0.0;
};

/// Three doubles: a point or a direction in space.  Careful with products: `a * b` is the
/// cross product, `a.dot(b)` the dot product, `a.Scale(b)` multiplies coordinate by coordinate.
class QvgVector3d {
 public:
  QvgVector3d() = default;
  QvgVector3d(double px, double py, double pz) : x(px), y(py), z(pz) {}
  explicit QvgVector3d(const QvgVector2d& p) : x(p.x), y(p.y) {}

  void set(double px, double py, double pz) { x = px; y = py; z = pz; }

  QvgVector3d operator+(const QvgVector3d& o) const { return {x + o.x, y + o.y, z + o.z}; }
  QvgVector3d operator-(const QvgVector3d& o) const { return {x - o.x, y - o.y, z - o.z}; }
  QvgVector3d operator-() const { return {-x, -y, -z}; }
  QvgVector3d operator*(double f) const { return {x * f, y * f, z * f}; }
  QvgVector3d operator/(double d) const { return {x / d, y / d, z / d}; }
  /// The cross product.
  QvgVector3d operator*(const QvgVector3d& o) const {
    return {y * o.z - z * o.y, z * o.x - x * o.z, x * o.y - y * o.x};
  }
  QvgVector3d& operator+=(const QvgVector3d& o) { return *this = *this + o; }
  QvgVector3d& operator-=(const QvgVector3d& o) { return *this = *this - o; }
  QvgVector3d& operator*=(double f) { return *this = *this * f; }
  QvgVector3d& operator/=(double d) { return *this = *this / d; }
  bool operator==(const QvgVector3d& o) const { return x == o.x && y == o.y && z == o.z; }
  bool operator!=(const QvgVector3d& o) const { return !(*this == o); }

  double dot(const QvgVector3d& o) const { return x * o.x + y * o.y + z * o.z; }
  QvgVector3d Scale(const QvgVector3d& s) const { return {x * s.x, y * s.y, z * s.z}; }
  double lengthSqr() const { return dot(*this); }
  double length() const { return std::sqrt(lengthSqr()); }
  double SquareDistance(const QvgVector3d& o) const { return (*this - o).lengthSqr(); }
  double Distance(const QvgVector3d& o) const { return (*this - o).length(); }

  /// Makes the length 1 and answers 0.  A vector too short to have a direction (1e-12 or less)
  /// or too long to be measured becomes the zero vector, and the answer is -1.
  enum_QvStatus normalize();

  /// The angle between the two vectors, in [0, pi].  Answers 0, or -1 with `angle` untouched
  /// when one of them is shorter than 1e-12.
  enum_QvStatus Angle(const QvgVector3d& other, double& angle) const;

  /// The angle about this vector that turns `from` onto `to`, in (-pi, pi]; 0 when one of them lies
  /// along it.  Answers -1, with `angle` untouched, for what is no number.
  enum_QvStatus CCWAngle(const QvgVector3d& from, const QvgVector3d& to, double& angle) const;

  /// 1 when the directions differ by at most `angle`, -1 when they are opposite within it,
  /// else 0; always 0 for a vector without length.
  int IsParallelTo(const QvgVector3d& other, double angle) const;

  /// The derivatives of this vector made 1 long, from its own: d1, and d2 for the second one.  A
  /// vector without length gives no numbers, and zero for the second one.
  QvgVector3d NormalizedDerivative(const QvgVector3d& d1) const;
  QvgVector3d NormalizedDerivative2(const QvgVector3d& d1, const QvgVector3d& d2) const;
  /// The same for a vector that depends on u and v: the mixed derivative, from its own.
  QvgVector3d NormalizedCrossDerivative(const QvgVector3d& du, const QvgVector3d& dv,
                                        const QvgVector3d& duv) const;
  /// The derivatives of the length.  -1 with `out` untouched for a vector without one: below 1e-12,
  /// and below 1e-6 for the second derivative.
  enum_QvStatus LengthDeriv(const QvgVector3d& d1, double& out) const;
  enum_QvStatus LengthDeriv2(const QvgVector3d& d1, const QvgVector3d& d2, double& out) const;

  /// The coordinates as an array, also for v[0] to v[2].
  operator double*() { return &x; }
  operator const double*() const { return &x; }

  /// Reads x, y and z; answers 1, or 0 when the data ends or is damaged.
  int Deserialize(QvgDeserialization* reader);  // in prc/reading/QvgGeometryRecords.cpp

  double x = 0.0;
  double y = 0.0;
  double z = 0.0;
};

inline QvgVector2d operator*(double f, const QvgVector2d& v) { return v * f; }
inline QvgVector3d operator*(double f, const QvgVector3d& v) { return v * f; }

namespace QvgVectorDetail {

template <class Vector>
enum_QvStatus Normalize(Vector& v) {
  const double squared = v.lengthSqr();
  // Written so that a coordinate that is no number fails too.
  if (!(squared > QvgMath::ZeroTolSq() && squared <= DBL_MAX)) {
    v = Vector();
    return kStatusSevere;
  }
  v /= std::sqrt(squared);
  return kStatusOk;
}

template <class Vector>
enum_QvStatus Angle(const Vector& a, const Vector& b, double& angle) {
  const double lengths = a.length() * b.length();
  if (!(a.length() >= QvgMath::ZeroTol() && b.length() >= QvgMath::ZeroTol())) return kStatusSevere;
  // Rounding puts the cosine of parallel vectors slightly off 1, where the arc cosine is so
  // steep that they would seem 1e-8 apart.
  const double cosine = a.dot(b) / lengths;
  angle = cosine > 1.0 - 1e-12 ? 0.0 : std::acos(cosine < -1.0 + 1e-12 ? -1.0 : cosine);
  return kStatusOk;
}

}  // namespace QvgVectorDetail

inline enum_QvStatus QvgVector2d::normalize() { return QvgVectorDetail::Normalize(*this); }
inline enum_QvStatus QvgVector3d::normalize() { return QvgVectorDetail::Normalize(*this); }

inline enum_QvStatus QvgVector2d::Angle(const QvgVector2d& other, double& angle) const {
  return QvgVectorDetail::Angle(*this, other, angle);
}
inline enum_QvStatus QvgVector3d::Angle(const QvgVector3d& other, double& angle) const {
  return QvgVectorDetail::Angle(*this, other, angle);
}

inline enum_QvStatus QvgVector3d::CCWAngle(const QvgVector3d& from, const QvgVector3d& to,
                                            double& angle) const {
  const QvgVector3d a = *this * from, b = *this * to;  // both turned by 90 degrees
  const bool isAlong = a.length() < QvgMath::ZeroTol() || b.length() < QvgMath::ZeroTol();
  // A negative zero would make -pi of pi.
  const double found = isAlong ? 0.0 : std::atan2((a * b).dot(*this) / length() + 0.0, a.dot(b));
  if (!std::isfinite(found)) return kStatusSevere;
  angle = found;
  return kStatusOk;
}

inline int QvgVector3d::IsParallelTo(const QvgVector3d& other, double angle) const {
  const double lengths = length() * other.length();
  if (!(lengths > 0.0)) return 0;
  const double cosine = dot(other) / lengths;
  if (cosine >= std::cos(angle)) return 1;
  return cosine <= -std::cos(angle) ? -1 : 0;
}

inline QvgVector3d QvgVector3d::NormalizedDerivative(const QvgVector3d& d1) const {
  return (d1 - dot(d1) / lengthSqr() * *this) / length();
}

inline QvgVector3d QvgVector3d::NormalizedDerivative2(const QvgVector3d& d1,
                                                      const QvgVector3d& d2) const {
  const double squared = lengthSqr();
  if (!(squared > 0.0)) return {};
  const double along = dot(d1) / squared;
  const double bent = (dot(d2) + d1.lengthSqr()) / squared;
  return (d2 - 2.0 * along * d1 + (3.0 * along * along - bent) * *this) / length();
}

inline QvgVector3d QvgVector3d::NormalizedCrossDerivative(const QvgVector3d& du,
                                                          const QvgVector3d& dv,
                                                          const QvgVector3d& duv) const {
  const double squared = lengthSqr();
  const double alongU = dot(du) / squared, alongV = dot(dv) / squared;
  const double bent = (dot(duv) + du.dot(dv)) / squared;
  return (duv - alongV * du - alongU * dv + (3.0 * alongU * alongV - bent) * *this) / length();
}

inline enum_QvStatus QvgVector3d::LengthDeriv(const QvgVector3d& d1, double& out) const {
  if (!(length() >= QvgMath::ZeroTol())) return kStatusSevere;
  out = dot(d1) / length();
  return kStatusOk;
}

inline enum_QvStatus QvgVector3d::LengthDeriv2(const QvgVector3d& d1, const QvgVector3d& d2,
                                               double& out) const {
  const double squared = lengthSqr();
  if (!(squared >= QvgMath::ZeroTol())) return kStatusSevere;
  const double along = dot(d1);
  out = (d1.lengthSqr() + dot(d2) - along * along / squared) / length();
  return kStatusOk;
}
