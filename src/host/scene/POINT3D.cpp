/*
 * Computes with points, boxes and angles, taking products in double before rounding them to float.
 * EncodeNormal packs a direction into two angles and DecodeNormal turns them back, given the same
 * n. Their angles rest on GetAngleByXY, which p_GetAngleByXY shifts to run up to a full turn. Save
 * and Load pass the three floats through an ObjectStream and answer -8 on failure.
 */
#include "host/scene/POINT3D.h"

#include <cmath>

#include "host/scene/ObjectStream.h"

static const double kPi = 3.141592653589793;

static double stSquaredLength(double x, double y, double z) { return x * x + y * y + z * z; }

static POINT3D stRounded(double x, double y, double z) {
  return POINT3D(static_cast<float>(x), static_cast<float>(y), static_cast<float>(z));
}

float POINT2D::Length() const { return std::sqrt(static_cast<float>(stSquaredLength(x, y, 0))); }

float POINT3D::Length() const {
  return std::sqrt(static_cast<float>(stSquaredLength(x, y, z)));
}

void POINT3D::Normalize() {
  // A point that already has length 1 is left untouched, so normalizing it again adds no rounding.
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
  // For length 0 this is infinite but goes unused, as +z is chosen below.
  const double factor = 1.0 / length;
  *this = length == 0.0 ? _point3d(0.0, 0.0, 1.0) : _point3d(x * factor, y * factor, z * factor);
}

// NaN fails both comparisons and stays as it is.
template <class Number>
static void stLimit(Number& value, Number low, Number high) {
  if (value < low) value = low;
  else if (value > high) value = high;
}

template <class Number>
static void stRound(Number& value, Number step) {
  // Written this way, the test also turns away a NaN step; the value then stays unchanged.
  if (!(step > 0)) return;
  // The magnitude is rounded and the sign put back, so halves move away from zero: -2.5 with step
  // 1 becomes -3.
  const double steps = std::floor(std::fabs(static_cast<double>(value)) / step + 0.5);
  value = static_cast<Number>(std::copysign(step * steps, value));
}

void _round(float& value, float step) { stRound(value, step); }
void _round(double& value, double step) { stRound(value, step); }

void POINT3D::Limit(float low, float high) {
  for (float* value : {&x, &y, &z}) stLimit(*value, low, high);
}

void _point3d::Limit(double low, double high) {
  for (double* value : {&x, &y, &z}) stLimit(*value, low, high);
}

void POINT3D::ABS() { *this = POINT3D(std::fabs(x), std::fabs(y), std::fabs(z)); }
void _point3d::ABS() { *this = _point3d(std::fabs(x), std::fabs(y), std::fabs(z)); }

void POINT3D::Round(float step) {
  for (float* value : {&x, &y, &z}) _round(*value, step);
}

void _point3d::Round(double step) {
  for (double* value : {&x, &y, &z}) _round(*value, step);
}

// Types 1, 2 and 5 exchange two coordinates and undo themselves. Type 3 turns (1, 2, 3) into (2,
// 3, 1), and type 4 turns that back. Other types change nothing.
void POINT3D::Swap(int type) {
  switch (type) {
    case 1: *this = POINT3D(x, z, y); break;
    case 2: *this = POINT3D(y, x, z); break;
    case 3: *this = POINT3D(y, z, x); break;
    case 4: *this = POINT3D(z, x, y); break;
    case 5: *this = POINT3D(z, y, x); break;
    default: break;
  }
}

static double stWithinOneTurn(double angle) { return angle >= 2 * kPi ? angle - 2 * kPi : angle; }

// An angle from 0 to 2 pi, rounded so that directions which differ by less share a code.
static double stCodedAngle(double x, double y) {
  // p_GetAngleByXY gives a full turn, not 0, on the positive x axis; this brings it to 0.
  double angle = stWithinOneTurn(p_GetAngleByXY(x, y));
  _round(angle, 0.0001);
  // Rounding can pass a full turn again: 6.28316 becomes 6.2832, which is more than 2 pi.
  return stWithinOneTurn(angle);
}

// Theta fills the high 16 bits in n steps per half turn, phi the low ones in n steps per turn, so
// n must not exceed 0xFFFF. With n = 100, +x has theta 1.5708 and phi 0, which gives 50 and 0, or
// 0x320000.
unsigned int POINT3D::EncodeNormal(unsigned int n) const {
  const double theta = stCodedAngle(z, std::hypot(x, y));   // from +z
  // Straight along +z, phi means nothing, so it is fixed at 0.
  const double phi = std::sin(theta) == 0.0 ? 0.0 : stCodedAngle(x, y);
  const auto high = static_cast<unsigned int>(n * (theta / kPi) + 0.5);
  const auto low = static_cast<unsigned int>(n * (phi / (2 * kPi)) + 0.5);
  return (low & 0xFFFF) | high << 16;
}

// n must be the one used for encoding, and not 0, as it divides both halves.
void POINT3D::DecodeNormal(unsigned int code, unsigned int n) {
  const double phi = static_cast<double>(code & 0xFFFF) / n * 2 * kPi;
  const double theta = static_cast<double>(code >> 16) / n * kPi;
  *this = stRounded(std::cos(phi) * std::sin(theta), std::sin(phi) * std::sin(theta),
                    std::cos(theta));
}

double POINT3D::dot(const POINT3D& a, const POINT3D& b) { return a & b; }
POINT3D POINT3D::cross(const POINT3D& a, const POINT3D& b) { return a % b; }

POINT3D operator+(const POINT3D& a, const POINT3D& b) {
  return POINT3D(a.x + b.x, a.y + b.y, a.z + b.z);
}

POINT3D operator-(const POINT3D& a, const POINT3D& b) {
  return POINT3D(a.x - b.x, a.y - b.y, a.z - b.z);
}

POINT3D operator*(const POINT3D& p, double s) { return stRounded(p.x * s, p.y * s, p.z * s); }

POINT3D operator/(const POINT3D& p, int n) {
  return stRounded(p.x / double(n), p.y / double(n), p.z / double(n));
}

double operator&(const POINT3D& a, const POINT3D& b) {
  return static_cast<double>(a.x) * b.x + static_cast<double>(a.y) * b.y +
         static_cast<double>(a.z) * b.z;
}

// The differences are taken in double, so nearly parallel points lose fewer digits. The order is
// right-handed: x % y is +z.
POINT3D operator%(const POINT3D& a, const POINT3D& b) {
  const _point3d p(a);
  const _point3d q(b);
  return stRounded(p.y * q.z - q.y * p.z, q.x * p.z - p.x * q.z, p.x * q.y - p.y * q.x);
}

bool operator==(const POINT3D& a, const POINT3D& b) {
  return a.x == b.x && a.y == b.y && a.z == b.z;
}

bool operator!=(const POINT3D& a, const POINT3D& b) { return !(a == b); }

// The result runs from -pi/2 to 3 pi/2, unlike atan2: (-1, -1) gives 5 pi/4. A zero x is handled
// first, as it would divide the slope.
double GetAngleByXY(double x, double y) {
  if (x == 0.0) return y == 0.0 ? 0.0 : y > 0.0 ? kPi / 2 : -kPi / 2;
  const double slope = std::atan(std::fabs(y) / std::fabs(x));
  if (x < 0.0) return y > 0.0 ? kPi - slope : kPi + slope;
  return y > 0.0 ? slope : -slope;
}

// Adding a turn where the angle is negative or on the positive x axis gives a range above 0 up to
// 2 pi; the origin alone gives 0.
double p_GetAngleByXY(double x, double y) {
  const bool isBelowAxis = x > 0.0 ? y <= 0.0 : x == 0.0 && y < 0.0;
  return GetAngleByXY(x, y) + (isBelowAxis ? 2 * kPi : 0.0);
}

void BOX3D::Init() { *this = BOX3D(); }

// A box with max.x below min.x counts as empty; x alone decides, here and in Center.
POINT3D BOX3D::Width() const { return max.x >= min.x ? POINT3D(max) - min : POINT3D(); }

POINT3D BOX3D::Center() const { return max.x >= min.x ? (POINT3D(max) + min) * 0.5 : POINT3D(); }

// x, y and z are written as one array, so they must stay adjacent floats in this order. Tag 0
// gives the bare 12 bytes; any other tag wraps them in a chunk.
int POINT3D::Save(e3_STREAM* stream, unsigned short tag) const {
  ObjectStreamOf out(stream);
  if (tag != 0) out->BeginChunk(tag);
  out->WriteArray(&x, 3, 4);
  if (tag != 0) out->EndChunk();
  return out->HasFailed() ? -8 : 1;
}

// Reads the bare 12 bytes, so a chunk made by a tag has to be opened by the caller first.
int POINT3D::Load(e3_STREAM* stream) {
  return ObjectStreamOf(stream)->ReadArray(&x, 3, 4) ? 1 : -8;
}
