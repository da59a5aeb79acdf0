#include "host/scene/QUAT.h"

#include <algorithm>
#include <cmath>

#include "host/scene/AFFINEPARTS.h"
#include "host/scene/MATRIX3D.h"

static const double kPi = 3.141592653589793;

template <class Rotation>
static MATRIX3D stMatrixOf(const Rotation& rotation) {
  MATRIX3D matrix;
  matrix.SetRotate(rotation);
  return matrix;
}

static float stFloat(double value) { return static_cast<float>(value); }

QUAT::QUAT(const MATRIX3D& rotation) {
  const HQUAT q = Qt_FromMatrix(rotation.m);
  *this = QUAT(stFloat(q.x), stFloat(q.y), stFloat(q.z), stFloat(q.w));
}

QUAT::QUAT(const POINT3D& angles) : QUAT(stMatrixOf(angles)) {}
QUAT::QUAT(const ANGLEAXIS& rotation) : QUAT(stMatrixOf(ANGLEAXISex{POINT3D(), rotation})) {}

QUAT::QUAT(float t, const QUAT& a, const QUAT& b, int spin) {
  const double cosine =
      double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z + double(a.w) * b.w;
  const double size = std::fabs(cosine);
  double ofA = 1.0 - t;
  float ofB = t;
  // The sine below is too small to divide by when both are nearly the same rotation.
  if (size <= 1.0 && 1.0 - size >= 0.001) {
    const double between = std::acos(size);
    const double swept = between + spin * kPi;
    ofA = std::sin(between - t * swept) / std::sin(between);
    ofB = stFloat(std::sin(t * swept) / std::sin(between));
  }
  if (cosine < 0.0) ofB = -ofB;   // -b is the same rotation, and nearer
  *this = QUAT(stFloat(ofA * a.x + ofB * b.x), stFloat(ofA * a.y + ofB * b.y),
               stFloat(ofA * a.z + ofB * b.z), stFloat(ofA * a.w + ofB * b.w));
}

float QUAT::Length() const { return std::sqrt(x * x + y * y + z * z + w * w); }

void QUAT::Normalize() {
  const float length = Length();
  if (length != 0.0f) *this = QUAT(x / length, y / length, z / length, w / length);
}

void QUAT::Invert() {
  const float square = x * x + y * y + z * z + w * w;
  if (square > 0.0f) *this = QUAT(-x / square, -y / square, -z / square, w / square);
}

void QUAT::Flip() {
  MATRIX3D matrix = stMatrixOf(*this);
  matrix.Flip();
  matrix.GetRotate(*this);
}

POINT3D QUAT::GetEulerAngles(int code) const {
  const EulerAngles angles = Eul_FromQuat(HQUAT{x, y, z, w}, convEulTypes(code));
  return POINT3D(stFloat(angles.x), stFloat(angles.y), stFloat(angles.z));
}

QUAT operator*(const QUAT& a, const QUAT& b) {
  return QUAT(a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
              a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
              a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x,
              a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z);
}

QUAT operator/(const QUAT& a, const QUAT& b) {
  const float square = b.x * b.x + b.y * b.y + b.z * b.z + b.w * b.w;
  const QUAT product = a * QUAT(-b.x, -b.y, -b.z, b.w);
  QUAT quotient(product.x / square, product.y / square, product.z / square, product.w / square);
  quotient.Normalize();
  return quotient;
}

QUAT Qt_Scale(QUAT q, double s) {
  return QUAT(stFloat(q.x * s), stFloat(q.y * s), stFloat(q.z * s), stFloat(q.w * s));
}

ANGLEAXIS::ANGLEAXIS(const QUAT& q) : ANGLEAXIS(1, 0, 0, 0) {
  const double square = double(q.x) * q.x + double(q.y) * q.y + double(q.z) * q.z;
  if (!(square > 0.0)) return;
  const double length = std::sqrt(square);
  const double cosine = std::clamp(double(q.w), -1.0, 1.0);
  *this = ANGLEAXIS(stFloat(q.x / length), stFloat(q.y / length), stFloat(q.z / length),
                    stFloat(2.0 * std::acos(cosine)));
}

ANGLEAXIS::ANGLEAXIS(const POINT3D& angles) : ANGLEAXIS(QUAT(angles)) {}
ANGLEAXIS::ANGLEAXIS(const MATRIX3D& rotation) : ANGLEAXIS(QUAT(rotation)) {}

POINT3D::POINT3D(const QUAT& rotation) { stMatrixOf(rotation).GetRotate(*this); }

void MATRIX3D::SetRotate(const QUAT& q) {
  const double x = q.x, y = q.y, z = q.z, w = q.w;
  const double xx = 2 * x * x, yy = 2 * y * y, zz = 2 * z * z;
  const double values[9] = {1 - (yy + zz),         2 * (x * y - z * w), 2 * (x * z + y * w),
                            2 * (x * y + z * w),   1 - (xx + zz),       2 * (y * z - x * w),
                            2 * (x * z - y * w),   2 * (y * z + x * w), 1 - (xx + yy)};
  IdentityMatrix();
  for (int i = 0; i < 9; ++i) m[i / 3][i % 3] = values[i];
}

void MATRIX3D::SetRotate(const ANGLEAXIS& r) { SetRotate(_point3d(r.x, r.y, r.z), r.angle); }

void MATRIX3D::SetRotate(const ANGLEAXISex& r) {
  const ANGLEAXIS& turn = r.rotation;
  SetRotate(_point3d(r.center), _point3d(turn.x, turn.y, turn.z), turn.angle);
}

void MATRIX3D::Rotate(const QUAT& rotation) { *this *= stMatrixOf(rotation); }
void MATRIX3D::Rotate(const ANGLEAXIS& rotation) { *this *= stMatrixOf(rotation); }

void MATRIX3D::Rotate(const ANGLEAXISex& rotation) {
  if (rotation.rotation.angle != 0.0f) *this *= stMatrixOf(rotation);
}

void MATRIX3D::GetRotate(ANGLEAXIS& rotation) const { rotation = ANGLEAXIS(*this); }
