/*
 * Builds, combines, inverts and takes apart 4x4 matrices of doubles. Points are row vectors
 * multiplied from the left, so row 3 holds the translation, and in a * b the effect of `a` comes
 * first. The Set functions replace the matrix, while Scale, Rotate and Translate append a step to
 * it. Decompose splits a matrix into translation, angles, scale and shear, and GetScale and
 * GetRotate draw on it. Points and vectors of either precision go through two shared templates,
 * and Save and Load store just the elements that differ from the identity.
 */
#include "host/scene/MATRIX3D.h"

#include <bitset>
#include <cmath>
#include <utility>

#include "foundation/QvElementaryGeometry.h"
#include "host/scene/ObjectStream.h"

static const double kQuarterTurn = 1.5707963267948966;
static const float kHalfTurn = 3.1415927f;

// The directions that the decomposition works on.
static double stDot(const _point3d& a, const _point3d& b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}

static _point3d stCross(const _point3d& a, const _point3d& b) {
  return _point3d(a.y * b.z - b.y * a.z, b.x * a.z - a.x * b.z, a.x * b.y - a.y * b.x);
}

// a - s * b
static _point3d stWithout(const _point3d& a, double s, const _point3d& b) {
  return _point3d(a.x - s * b.x, a.y - s * b.y, a.z - s * b.z);
}

static _point3d stNegated(const _point3d& a) { return _point3d(-a.x, -a.y, -a.z); }

template <class Number>
static void stFill(MATRIX3D& matrix, const Number* values, int count) {
  // Twelve values are four rows of three, and column 3 stays as constructed. With another count
  // the whole matrix does.
  if (count != 16 && count != 12) return;
  const int columns = count / 4;
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < columns; ++c) matrix.m[r][c] = values[r * columns + c];
}

MATRIX3D::MATRIX3D(const double* values, int count) { stFill(*this, values, count); }
MATRIX3D::MATRIX3D(const float* values, int count) { stFill(*this, values, count); }

void MATRIX3D::IdentityMatrix() { *this = MATRIX3D(); }

void MATRIX3D::SetScale(const POINT3D& s) {
  IdentityMatrix();
  Scale(s);
}

void MATRIX3D::SetTranslate(const _point3d& t) {
  IdentityMatrix();
  m[3][0] = t.x;
  m[3][1] = t.y;
  m[3][2] = t.z;
}

void MATRIX3D::SetRotate(const _point3d& angles) {
  const double cx = std::cos(angles.x), sx = std::sin(angles.x);
  const double cy = std::cos(angles.y), sy = std::sin(angles.y);
  const double cz = std::cos(angles.z), sz = std::sin(angles.z);
  // The product of the turns about x, then y, then z. stAngles reads the angles back from these
  // very terms, so a change of order or sign here has to be made there too. A quarter turn about z
  // makes row 0 (0, 1, 0): the x axis goes to y.
  const double values[12] = {cy * cz,                cy * sz,                -sy,
                             sx * sy * cz - cx * sz, sx * sy * sz + cx * cz, sx * cy,
                             cx * sy * cz + sx * sz, cx * sy * sz - sx * cz, cx * cy,
                             0.0,                    0.0,                    0.0};
  *this = MATRIX3D(values, 12);
}

void MATRIX3D::SetRotateYPW(float y, float p, float w) {
  SetRotateZ(w);
  RotateX(p);
  RotateY(y);
}

void MATRIX3D::SetRotate(_point3d axis, double angle) {
  // The formula below holds for an axis of length 1 only. With the z axis and a quarter turn c =
  // 0, s = 1 and k = 1, so row 0 becomes (0, 1, 0), the same sense of turning as with angles.
  axis.Normalize();
  const double x = axis.x;
  const double y = axis.y;
  const double z = axis.z;
  const double c = std::cos(angle);
  const double s = std::sin(angle);
  const double k = 1.0 - c;
  const double values[12] = {c + x * x * k,     x * y * k + z * s, x * z * k - y * s,
                             x * y * k - z * s, c + y * y * k,     y * z * k + x * s,
                             x * z * k + y * s, y * z * k - x * s, c + z * z * k,
                             0.0,               0.0,               0.0};
  *this = MATRIX3D(values, 12);
}

void MATRIX3D::SetRotate(const _point3d& center, const _point3d& axis, double angle) {
  SetRotate(axis, angle);
  // Taken while row 3 is still zero; the difference then brings the center back to its place. For
  // a quarter turn about z, center (1, 0, 0) moves to (0, 1, 0), row 3 becomes (1, -1, 0), and the
  // center maps to itself.
  const _point3d moved = PointTransform(center);
  m[3][0] = center.x - moved.x;
  m[3][1] = center.y - moved.y;
  m[3][2] = center.z - moved.z;
}

// Any axis across `direction` serves a half turn.  Starting from the coordinate axis after the
// next one keeps the turns of the coordinate axes themselves about a coordinate axis.
static _point3d stPerpendicular(const _point3d& direction) {
  const double x = std::fabs(direction.x);
  const double y = std::fabs(direction.y);
  const double z = std::fabs(direction.z);
  // The start lies along an axis where `direction` is not largest, so the two are never parallel
  // and something is left after the subtraction. For (1, 0, 0) the start is (0, 0, 1), which is
  // already perpendicular.
  const _point3d start = x >= y && x >= z ? _point3d(0, 0, std::copysign(1, direction.x))
                         : y >= z         ? _point3d(std::copysign(1, direction.y), 0, 0)
                                          : _point3d(0, std::copysign(1, direction.z), 0);
  // Dividing by the squared length makes this right for a direction of any length but zero.
  return stWithout(start, stDot(start, direction) / stDot(direction, direction), direction);
}

void MATRIX3D::SetAlignVectors(POINT3D from, POINT3D to) {
  from.Normalize();
  to.Normalize();
  const _point3d normal(from % to);
  const float cosine = static_cast<float>(from & to);
  // Parallel vectors give no axis to turn about. Equal directions need no turn, and opposite ones
  // take a half turn about an axis across them: from (1, 0, 0) to (-1, 0, 0) that is the z axis.
  if (normal.x == 0.0 && normal.y == 0.0 && normal.z == 0.0) {
    if (cosine > 0.0f) return IdentityMatrix();
    return SetRotate(stPerpendicular(_point3d(from)), kHalfTurn);
  }
  // Rounding can carry the cosine a little past 1 or -1, where acos has no result, so both ends
  // are set by hand.
  SetRotate(normal, cosine >= 1.0f ? 0.0f : cosine <= -1.0f ? kHalfTurn : std::acos(cosine));
}

// Turns about y, then x, then z.
static MATRIX3D stYawPitchRoll(double yaw, double pitch, double roll) {
  const double cy = std::cos(yaw), sy = std::sin(yaw);
  const double cp = std::cos(pitch), sp = std::sin(pitch);
  const double cr = std::cos(roll), sr = std::sin(roll);
  const double values[12] = {cy * cr - sy * sp * sr, cy * sr + sy * sp * cr, -sy * cp,
                             -cp * sr,               cp * cr,                sp,
                             cy * sp * sr + sy * cr, sy * sr - cy * cr * sp, cy * cp,
                             0.0,                    0.0,                    0.0};
  return MATRIX3D(values, 12);
}

void MATRIX3D::_FromUpDir(MATRIX3D& out, const POINT3D& origin, const POINT3D& dir,
                          const POINT3D& up) {
  const double tiny = 1e-20;
  POINT3D ahead = dir - origin;
  // Where the two points coincide there is no direction to look in, and the negative z axis is
  // taken.
  if (std::fabs(ahead.x) < tiny && std::fabs(ahead.y) < tiny && std::fabs(ahead.z) < tiny)
    ahead = POINT3D(0, 0, -1);

  ahead.Normalize();
  // asin needs the length 1 that Normalize has just given.
  const double pitch = std::asin(ahead.y);
  const double yaw = -GetAngleByXY(ahead.z, ahead.x);
  out = stYawPitchRoll(yaw, pitch, 0.0);
  // An `up` on the origin names no direction, so the roll stays zero.
  if (up == origin) return;

  // The first pass, without roll, shows where `up` lies once yaw and pitch are done. The second
  // adds what its angle lacks to a quarter turn: an angle of 0 gives a roll of a quarter. Roll is
  // the last turn in stYawPitchRoll, so it leaves the other two as they were.
  const POINT3D tilted = out.PointTransform(up);
  out = stYawPitchRoll(yaw, pitch, kQuarterTurn - GetAngleByXY(tilted.x, tilted.y));
}

void MATRIX3D::SetView(const POINT3D& eye, const POINT3D& target, const POINT3D& up) {
  _FromUpDir(*this, POINT3D(), target - eye, up - eye);
  // The turn is inverted before the eye is added. The other way round, Invert would negate and
  // turn the position too; so row 3 is the eye itself, and the origin maps to it.
  Invert();
  Translate(eye);
}

void MATRIX3D::Set3DSCamera(POINT3D dir, float roll) {
  dir.Normalize();
  // The z axis has no cross product with a direction along itself, so the y axis takes its place.
  // For (0, 0, 1) this gives right (1, 0, 0) and up (0, 1, 0), that is, no turn at all.
  const bool isUpright = dir.x == 0.0f && dir.y == 0.0f;
  POINT3D right = (isUpright ? POINT3D(0, 1, 0) : POINT3D(0, 0, 1)) % dir;
  right.Normalize();
  POINT3D up = dir % right;
  up.Normalize();
  // The three elements that are not listed are zero: the translation row.
  const float axes[12] = {right.x, right.y, right.z, up.x, up.y, up.z, dir.x, dir.y, dir.z};
  // The roll comes first, about the z axis, which the axes then carry to `dir`.
  SetRotateZ(roll);
  *this *= MATRIX3D(axes, 12);
}

void MT_MF1(const MATRIX3D& a, MATRIX3D& out, const MATRIX3D& b) {
  MATRIX3D inverse;
  // Where `b` cannot be inverted, Invert leaves the identity and the result is `a`. `out` is
  // written last, so it may be `a` or `b` itself.
  inverse.Invert(b);
  out = a * inverse;
}

void MT_MF2(const MATRIX3D& a, const MATRIX3D& b, MATRIX3D& out) {
  MATRIX3D inverse;
  inverse.Invert(b);
  out = inverse * a;
}

void MATRIX3D::SetMul(const MATRIX3D& a, const MATRIX3D& b) { *this = a * b; }
void MATRIX3D::SetM1(const MATRIX3D& m1, const MATRIX3D& m2) { MT_MF1(m1, *this, m2); }
void MATRIX3D::SetM2(const MATRIX3D& m1, const MATRIX3D& m2) { MT_MF2(m1, m2, *this); }
// The arguments change places: the result L is m2 times the inverse of m1, so that L * m1 gives m2
// again.
void MATRIX3D::SetLocalMatrix(const MATRIX3D& m1, const MATRIX3D& m2) { SetM1(m2, m1); }

MATRIX3D operator*(const MATRIX3D& a, const MATRIX3D& b) {
  // Built apart from both factors, since operator*= assigns the result to one of them.
  MATRIX3D product;
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 4; ++c)
      product.m[r][c] = a.m[r][0] * b.m[0][c] + a.m[r][1] * b.m[1][c] + a.m[r][2] * b.m[2][c] +
                        a.m[r][3] * b.m[3][c];
  return product;
}

MATRIX3D& MATRIX3D::operator*=(const MATRIX3D& b) { return *this = *this * b; }

void MATRIX3D::Scale(const POINT3D& s) {
  // Row 3 is scaled as well, as a scale that comes after the translation has to do: a shift of 5
  // scaled by 2 becomes 10.
  for (auto& row : m) {
    row[0] *= s.x;
    row[1] *= s.y;
    row[2] *= s.z;
  }
}

void MATRIX3D::Rotate(const _point3d& angles) {
  MATRIX3D turn;
  turn.SetRotate(angles);
  *this *= turn;
}

void MATRIX3D::Translate(const POINT3D& t) {
  // Adding to row 3 equals a product with a translation matrix as long as column 3 is 0, 0, 0, 1.
  m[3][0] += t.x;
  m[3][1] += t.y;
  m[3][2] += t.z;
}

void MATRIX3D::MoveTo(const POINT3D& t) {
  m[3][0] = t.x;
  m[3][1] = t.y;
  m[3][2] = t.z;
}

static POINT3D stAxis(const MATRIX3D& matrix, int row) {
  const double(&axis)[4] = matrix.m[row];
  return POINT3D(static_cast<float>(axis[0]), static_cast<float>(axis[1]),
                 static_cast<float>(axis[2]));
}

void MATRIX3D::NoScale() {
  for (int r = 0; r < 3; ++r) {
    // The rows are shortened one by one, so a shear between them remains. The values pass through
    // float and keep no more than its precision.
    POINT3D axis = stAxis(*this, r);
    axis.Normalize();
    m[r][0] = axis.x;
    m[r][1] = axis.y;
    m[r][2] = axis.z;
  }
}

void MATRIX3D::Flip() {
  // Exchanges y and z on both sides, in the points that go in and in those that come out. A
  // translation (1, 2, 3) becomes (1, 3, 2). Rows and columns are both exchanged, so the sign of
  // the determinant stays.
  std::swap(m[0][1], m[0][2]);
  std::swap(m[1][0], m[2][0]);
  std::swap(m[1][1], m[2][2]);
  std::swap(m[1][2], m[2][1]);
  std::swap(m[3][1], m[3][2]);
}

void MATRIX3D::Transpose() {
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < r; ++c) std::swap(m[r][c], m[c][r]);
}

void MATRIX3D::Invert(const MATRIX3D& a) {
  // `a` must be another object, as its elements are read after this reset. The identity is also
  // what remains when `a` cannot be inverted.
  IdentityMatrix();

  // Measured against the sizes of the products, so that a small but sound scale is inverted.
  const double products[6] = {
      a.m[0][0] * a.m[1][1] * a.m[2][2],  a.m[0][2] * a.m[1][0] * a.m[2][1],
      a.m[0][1] * a.m[2][0] * a.m[1][2],  -a.m[0][2] * a.m[1][1] * a.m[2][0],
      -a.m[0][1] * a.m[1][0] * a.m[2][2], -a.m[0][0] * a.m[1][2] * a.m[2][1]};
  double determinant = 0.0;
  double size = 0.0;
  for (const double product : products) {
    determinant += product;
    size += std::fabs(product);
  }
  // The limit is relative: a scale of 1e-6 on all axes has a determinant and a size of 1e-18 each
  // and passes, while products that cancel to less than a 1e-12 part of their size do not.
  if (determinant == 0.0 || size * 1e-12 > std::fabs(determinant)) return;

  for (int r = 0; r < 3; ++r) {
    for (int c = 0; c < 3; ++c) {
      // Counting round in threes gives the cofactors their signs without a separate factor, and
      // the exchanged indices transpose them. For r = 0 and c = 1 this is a21 * a02 - a22 * a01.
      const int r1 = (r + 1) % 3, r2 = (r + 2) % 3, c1 = (c + 1) % 3, c2 = (c + 2) % 3;
      m[r][c] = (a.m[c1][r1] * a.m[c2][r2] - a.m[c1][r2] * a.m[c2][r1]) / determinant;
    }
  }
  // Needs the finished 3x3 part: the translation is turned by the inverse and negated. Column 3 of
  // `a` is not read.
  for (int c = 0; c < 3; ++c)
    m[3][c] = -(a.m[3][0] * m[0][c] + a.m[3][1] * m[1][c] + a.m[3][2] * m[2][c]);
}

double MATRIX3D::Det() const { return det4x4(m[0]); }

bool MATRIX3D::IsIdentity(double eps) const {
  // An eps of 0 would ask Equal for an exact match, so a tiny one is put in its place.
  return Equal(MATRIX3D(), eps == 0.0 ? 1e-20 : eps);
}

bool MATRIX3D::Equal(const MATRIX3D& b, double eps) const {
  for (int r = 0; r < 4; ++r) {
    for (int c = 0; c < 4; ++c) {
      // With an eps of 0 the match is exact, and a NaN differs even from another NaN.
      const bool differs =
          eps == 0.0 ? !(m[r][c] == b.m[r][c]) : std::fabs(m[r][c] - b.m[r][c]) > eps;
      if (differs) return false;
    }
  }
  return true;
}

bool MATRIX3D::IsFlipped() const {
  // The triple product of the axes is negative for a left-handed frame: with a scale of (-1, 1, 1)
  // it is -1.
  return ((stAxis(*this, 0) % stAxis(*this, 1)) & stAxis(*this, 2)) < 0.0;
}

// The angles that SetRotate takes, of a right-handed frame of unit rows.  Where the turn about y
// is a quarter, x and z turn about one line and only their sum is known: z makes up for whatever
// rounding left to x.
static _point3d stAngles(const _point3d& r0, const _point3d& r1, const _point3d& r2) {
  // In the matrix of SetRotate, r1.z and r2.z are sin x and cos x, both times cos y. The hypot is
  // never negative, so y stays within a quarter turn either way. The last atan2 takes the turn
  // about x back out of r1 and r2, which leaves sin z and cos z whatever y is.
  const double x = std::atan2(r1.z, r2.z);
  const double c = std::cos(x);
  const double s = std::sin(x);
  return _point3d(x, std::atan2(-r0.z, std::hypot(r0.x, r0.y)),
                  std::atan2(s * r2.x - c * r1.x, c * r1.y - s * r2.y));
}

// What the last column of `full` adds to the affine matrix `affine`.
static _point4d stPerspective(const MATRIX3D& full, MATRIX3D affine) {
  if (full.m[0][3] == 0.0 && full.m[1][3] == 0.0 && full.m[2][3] == 0.0) return _point4d();
  // `affine` is a copy, so it can be inverted in place. Its inverse times the last column of
  // `full` gives the column that `affine` must be multiplied by to yield `full` again.
  affine.Invert();
  double parts[4] = {};
  for (int r = 0; r < 4; ++r)
    for (int k = 0; k < 4; ++k) parts[r] += affine.m[r][k] * full.m[k][3];
  _point4d perspective;
  perspective.x = parts[0];
  perspective.y = parts[1];
  perspective.z = parts[2];
  perspective.w = parts[3];
  return perspective;
}

int MATRIX3D::Decompose(_point3d* translation, _point3d* rotation, _point3d* scale,
                        _point3d* shear, _point4d* perspective) const {
  // The matrix is divided by this element below. All results are written after the last return of
  // 0, so a failure leaves the caller's variables untouched.
  if (m[3][3] == 0.0) return 0;
  MATRIX3D full = *this;
  for (auto& row : full.m)
    for (double& element : row) element /= m[3][3];

  _point3d r0(full.m[0][0], full.m[0][1], full.m[0][2]);
  _point3d r1(full.m[1][0], full.m[1][1], full.m[1][2]);
  _point3d r2(full.m[2][0], full.m[2][1], full.m[2][2]);
  if (stDot(r0, stCross(r1, r2)) == 0.0) return 0;

  // Each row in turn loses what it shares with the rows before it; that part is the shear.
  _point3d sizes;
  _point3d slants;
  // Length and direction are taken row by row in this order, as each subtraction needs the earlier
  // rows at length 1. Rows (2, 0, 0), (3, 4, 0), (0, 0, 1) give sizes 2, 4, 1 and a first slant of
  // 3.
  sizes.x = r0.Length();
  r0.Normalize();
  slants.x = stDot(r0, r1);
  r1 = stWithout(r1, slants.x, r0);
  sizes.y = r1.Length();
  r1.Normalize();
  slants.y = stDot(r0, r2);
  r2 = stWithout(r2, slants.y, r0);
  slants.z = stDot(r1, r2);
  r2 = stWithout(r2, slants.z, r1);
  sizes.z = r2.Length();
  r2.Normalize();
  if (sizes.y == 0.0 || sizes.z == 0.0) return 0;   // flat but for rounding
  // The slants become relative to the size of the row they were taken from: 3 / 4 = 0.75 in the
  // example, so row 1 is 4 * (0.75 * r0 + r1).
  slants = _point3d(slants.x / sizes.y, slants.y / sizes.z, slants.z / sizes.z);

  if (stDot(r0, stCross(r1, r2)) < 0.0) {   // a mirror: all three axes point backwards
    // Turning three axes round changes the sign of the determinant, and the negated sizes keep the
    // product as it was. A scale of (-1, 1, 1) therefore comes back as (-1, -1, -1) with a half
    // turn about x.
    sizes = stNegated(sizes);
    r0 = stNegated(r0);
    r1 = stNegated(r1);
    r2 = stNegated(r2);
  }

  if (translation != nullptr) *translation = _point3d(full.m[3][0], full.m[3][1], full.m[3][2]);
  if (rotation != nullptr) *rotation = stAngles(r0, r1, r2);
  if (scale != nullptr) *scale = sizes;
  if (shear != nullptr) *shear = slants;
  if (perspective != nullptr) {
    MATRIX3D affine = full;
    // Column 3 becomes 0, 0, 0, 1, which leaves the part without perspective.
    for (int r = 0; r < 4; ++r) affine.m[r][3] = r == 3;
    *perspective = stPerspective(full, affine);
  }
  return 1;
}

static POINT3D stRounded(const _point3d& p) {
  return POINT3D(static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z));
}

int MATRIX3D::Decompose(POINT3D* translation, POINT3D* rotation, POINT3D* scale, POINT3D* shear,
                        POINT4D* perspective) const {
  _point3d exact[4];
  _point4d exactPerspective;
  // Worked out in doubles and rounded once at the end. As in the other overload, a failure writes
  // nothing.
  if (!Decompose(&exact[0], &exact[1], &exact[2], &exact[3], &exactPerspective)) return 0;
  if (translation != nullptr) *translation = stRounded(exact[0]);
  if (rotation != nullptr) *rotation = stRounded(exact[1]);
  if (scale != nullptr) *scale = stRounded(exact[2]);
  if (shear != nullptr) *shear = stRounded(exact[3]);
  if (perspective != nullptr) {
    const _point4d& p = exactPerspective;
    *perspective = {static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z),
                    static_cast<float>(p.w)};
  }
  return 1;
}

POINT3D MATRIX3D::GetScale() const {
  _point3d scale;
  // The result is not checked: where the matrix has no decomposition, `scale` is returned as it
  // was constructed.
  Decompose(nullptr, nullptr, &scale, nullptr, nullptr);
  return stRounded(scale);
}

int MATRIX3D::GetRotate(_point3d& angles) const {
  return Decompose(nullptr, &angles, nullptr, nullptr, nullptr);
}

int MATRIX3D::GetRotate(POINT3D& angles) const {
  return Decompose(nullptr, &angles, nullptr, nullptr, nullptr);
}

// Both take the rows of either matrix, and any kind of point.
template <class Number, class Point>
static _point3d stTurned(const Number (&m)[4][4], const Point& p) {
  // Widened first, so that a matrix of floats is also multiplied in doubles. Column 3 plays no
  // part, and there is no division by a fourth coordinate.
  const double x = p.x, y = p.y, z = p.z;
  return _point3d(x * m[0][0] + y * m[1][0] + z * m[2][0], x * m[0][1] + y * m[1][1] + z * m[2][1],
                  x * m[0][2] + y * m[1][2] + z * m[2][2]);
}

template <class Number, class Point>
static _point3d stMoved(const Number (&m)[4][4], const Point& p) {
  const _point3d turned = stTurned(m, p);
  return _point3d(turned.x + m[3][0], turned.y + m[3][1], turned.z + m[3][2]);
}

POINT3D MATRIX3D::PointTransform(const POINT3D& p) const { return stRounded(stMoved(m, p)); }
POINT3D MATRIX3D::VectorTransform(const POINT3D& v) const { return stRounded(stTurned(m, v)); }
_point3d MATRIX3D::PointTransform(const _point3d& p) const { return stMoved(m, p); }
_point3d MATRIX3D::VectorTransform(const _point3d& v) const { return stTurned(m, v); }

void MATRIX3D::TransformPoints(const plain::POINT3D* from, plain::POINT3D* to, int n) const {
  // Each result is complete before it is stored, so `to` may be the same array as `from`.
  for (int i = 0; i < n; ++i) to[i] = stRounded(stMoved(m, from[i]));
}

void MATRIX3D::TransformVectors(const plain::POINT3D* from, plain::POINT3D* to, int n) const {
  for (int i = 0; i < n; ++i) to[i] = stRounded(stTurned(m, from[i]));
}

void MATRIX3D::TransformPoints(const _point3d* from, _point3d* to, int n) const {
  for (int i = 0; i < n; ++i) to[i] = stMoved(m, from[i]);
}

void MATRIX3D::TransformVectors(const _point3d* from, _point3d* to, int n) const {
  for (int i = 0; i < n; ++i) to[i] = stTurned(m, from[i]);
}

matrix3d::matrix3d(const MATRIX3D& matrix) {
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 4; ++c) m[r][c] = static_cast<float>(matrix.m[r][c]);
}

void matrix3d::p_Transform(const POINT3D& in, POINT3D& out) const {
  // `in` and `out` may be one object, since the point is worked out before the assignment.
  out = stRounded(stMoved(m, in));
}

void matrix3d::v_Transform(const POINT3D& in, POINT3D& out) const {
  out = stRounded(stTurned(m, in));
}

void matrix3d::TransformPoints(const POINT3D* from, POINT3D* to, int n) const {
  for (int i = 0; i < n; ++i) p_Transform(from[i], to[i]);
}

// Bit 4 * row + column for each element that is not the identity's.
static std::uint16_t stChangedElements(const MATRIX3D& matrix) {
  const MATRIX3D identity;
  std::uint16_t changed = 0;
  // A shift along x stands in row 3, column 0, and sets bit 12.
  for (int i = 0; i < 16; ++i)
    if (matrix.m[i / 4][i % 4] != identity.m[i / 4][i % 4]) changed |= 1 << i;
  return changed;
}

int MATRIX3D::Save(e3_STREAM* stream, unsigned short tag, bool force) const {
  const std::uint16_t changed = stChangedElements(*this);
  // An identity leaves no trace in the stream and still counts as saved, so a reader must not
  // count on finding the matrix unless `force` was set.
  if (changed == 0 && !force) return 1;

  // The length of its chunk tells a reader which of the two it finds.
  bool areFloats = tag != 0;
  // Without a tag there is no chunk to measure, so doubles are written. With one, a single changed
  // value that a float cannot hold exactly, such as 0.1, makes all of them doubles.
  for (int i = 0; i < 16; ++i) {
    const double value = m[i / 4][i % 4];
    if (changed >> i & 1 && static_cast<float>(value) != value) areFloats = false;
  }
  ObjectStreamOf out(stream);
  if (tag != 0) out->BeginChunk(tag);
  // The mask takes 2 bytes and each changed element 4 or 8: a translation along three axes makes a
  // chunk of 14 or 26 bytes.
  out->WriteWord16(changed);
  for (int i = 0; i < 16; ++i) {
    if (!(changed >> i & 1)) continue;
    const double value = m[i / 4][i % 4];
    areFloats ? out->WriteFloat(static_cast<float>(value)) : out->WriteArray(&value, 1, 8);
  }
  if (tag != 0) out->EndChunk();
  return 1;
}

int MATRIX3D::Load(e3_STREAM* stream) {
  ObjectStreamOf in(stream);
  // The stream holds only what differs from the identity, so the rest has to be set first. Where
  // not even the mask can be read, the identity is the result.
  IdentityMatrix();
  std::uint16_t changed = 0;
  if (!in->ReadWord16(changed)) return 1;
  const bool areFloats = in->ChunkSize() == 2 + 4 * std::bitset<16>(changed).count();
  for (int i = 0; i < 16; ++i) {
    if (!(changed >> i & 1)) continue;
    double& element = m[i / 4][i % 4];
    // Read aside, so that an element whose float cannot be read keeps its value from the identity.
    float narrow = 0.0f;
    if (!areFloats) {
      in->ReadArray(&element, 1, 8);
    } else if (in->ReadFloat(narrow)) {
      element = narrow;
    }
  }
  return 1;
}
