/*
 * Composes, inverts, builds and takes apart 4 x 4 matrices kept as 16 doubles, column after
 * column. Builders that can fail normalise and test their input in locals and write through
 * SetAxes and SetColumn only afterwards, so a refused call leaves the matrix as it was. Those two
 * leave the bottom row alone; a builder that promises the whole matrix calls SetBottomRow as well.
 * Between two QvgVector3d, * is the cross product and dot the scalar one.
 */
#include "foundation/QvMatrix.h"

#include <algorithm>

#include "foundation/QvElementaryGeometry.h"
#include "foundation/QvgMath.h"

QvMatrix::QvMatrix(const double* values) { std::copy(values, values + 16, m_); }

void QvMatrix::Unit() {
  for (int i = 0; i < 16; ++i) m_[i] = i % 5 == 0;
}

bool QvMatrix::IsUnit() const {
  const QvMatrix unit;
  return std::equal(m_, m_ + 16, unit.m_);
}

bool QvMatrix::IsEqualTo(const QvMatrix& o, double tol) const {
  for (int i = 0; i < 16; ++i) {
    // Indices 3, 7, 11 and 15 are the bottom row. The negated < also refuses NaN and a difference
    // of exactly tol, so with tol 0 not even equal matrices pass.
    if (i % 4 != 3 && !(std::fabs(m_[i] - o.m_[i]) < tol)) return false;
  }
  return true;
}

QvMatrix QvMatrix::operator*(const QvMatrix& o) const {
  QvMatrix product;
  for (int column = 0; column < 4; ++column) {
    const double* by = o.m_ + 4 * column;
    for (int row = 0; row < 4; ++row) {
      // Row of this times column of o, so the product applies o first. Collecting it in a local
      // lets o be this matrix.
      product.m_[4 * column + row] =
          m_[row] * by[0] + m_[4 + row] * by[1] + m_[8 + row] * by[2] + m_[12 + row] * by[3];
    }
  }
  return product;
}

QvMatrix& QvMatrix::operator+=(const QvMatrix& o) {
  for (int i = 0; i < 16; ++i) m_[i] += o.m_[i];
  return *this;
}

QvMatrix& QvMatrix::operator*=(double d) {
  for (int i = 0; i < 15; ++i) m_[i] *= d;
  return *this;
}

QvMatrix& QvMatrix::operator/=(double d) {
  for (int i = 0; i < 15; ++i) m_[i] /= d;
  return *this;
}

void QvMatrix::Transpose(QvMatrix& out) const {
  const QvMatrix from = *this;  // out may be this matrix
  for (int i = 0; i < 16; ++i) out.m_[i] = from.m_[4 * (i % 4) + i / 4];
}

double QvMatrix::Determinant() const {
  double e[4][4];  // row after row
  for (int i = 0; i < 16; ++i) e[i % 4][i / 4] = m_[i];
  double product = 1.0;
  for (int k = 0; k < 3; ++k) {
    // The first entry that is not zero within tolerance will do; it need not be the largest. With
    // none left the matrix counts as singular.
    int pivot = k;
    while (pivot < 4 && QvgMath::IsZero(e[pivot][k])) ++pivot;
    if (pivot == 4) return 0.0;
    if (pivot != k) {
      std::swap(e[pivot], e[k]);
      // Swapping two rows reverses the sign of a determinant; the subtractions below leave it
      // alone, so the pivots multiply to the result.
      product = -product;
    }
    for (int j = k + 1; j < 4; ++j) {
      const double factor = e[j][k] / e[k][k];
      for (int i = k; i < 4; ++i) e[j][i] -= factor * e[k][i];
    }
    product *= e[k][k];
  }
  return product * e[3][3];
}

int QvMatrix::Invert(const QvMatrix& o) {
  // invert4x4 gets the values row after row, and its result is turned back. Both sides are locals,
  // so o may be this matrix and a failure changes nothing.
  QvMatrix rows, inverse;
  o.Transpose(rows);
  if (invert4x4(rows.m_, inverse.m_) != 0) return 0;
  inverse.Transpose(*this);
  return 1;
}

void QvMatrix::SetColumn(int c, const QvgVector3d& v) {
  m_[4 * c] = v.x;
  m_[4 * c + 1] = v.y;
  m_[4 * c + 2] = v.z;
}

void QvMatrix::SetAxes(const QvgVector3d& x, const QvgVector3d& y, const QvgVector3d& z) {
  SetColumn(0, x);
  SetColumn(1, y);
  SetColumn(2, z);
}

void QvMatrix::SetBottomRow() {
  m_[3] = m_[7] = m_[11] = 0.0;
  m_[15] = 1.0;
}

void QvMatrix::SetTranslation(double x, double y, double z) { SetColumn(3, {x, y, z}); }

void QvMatrix::SetTransfoScale(double sx, double sy, double sz) {
  SetAxes(Column(0) * sx, Column(1) * sy, Column(2) * sz);
}

int QvMatrix::Rotation(const QvgVector3d& direction) {
  QvgVector3d z = direction;
  if (QvFailed(z.normalize())) return 0;
  // The coordinate axis that is farthest from z gives the best cross product.
  const double size[3] = {std::fabs(z.x), std::fabs(z.y), std::fabs(z.z)};
  QvgVector3d away;
  // Picks the axis with the smallest share in z. For z = (0, -1, 0) x and z tie and the first
  // wins: away is (1, 0, 0), X becomes (0, 0, 1) and Y (-1, 0, 0).
  away[std::min_element(size, size + 3) - size] = 1.0;
  QvgVector3d x = z * away;
  x.normalize();
  SetAxes(x, z * x, z);
  return 1;
}

static double stRadians(double angle, bool degrees) {
  return degrees ? angle * (QvgMath::Pi() / 180.0) : angle;
}

QvMatrix& QvMatrix::Rotation(double a, double b, double c, bool degrees) {
  const double ca = std::cos(stRadians(a, degrees)), sa = std::sin(stRadians(a, degrees));
  const double cb = std::cos(stRadians(b, degrees)), sb = std::sin(stRadians(b, degrees));
  const double cc = std::cos(stRadians(c, degrees)), sc = std::sin(stRadians(c, degrees));
  // The columns of Rz(c) Ry(b) Rx(a), multiplied out.
  SetAxes({cc * cb, sc * cb, -sb}, {cc * sb * sa - sc * ca, sc * sb * sa + cc * ca, cb * sa},
          {cc * sb * ca + sc * sa, sc * sb * ca - cc * sa, cb * ca});
  return *this;
}

int QvMatrix::Rotation(const QvgVector3d& point, const QvgVector3d& axis, double angle,
                       bool degrees) {
  // An axis no longer than 1e-6 is refused, and so is an angle of zero: the caller then gets 0 and
  // an unchanged matrix, not the identity.
  if (!(axis.lengthSqr() > 1e-12) || QvgMath::IsZero(angle)) return 0;
  QvgVector3d n = axis;
  if (QvFailed(n.normalize())) return 0;
  const double c = std::cos(stRadians(angle, degrees)), s = std::sin(stRadians(angle, degrees));
  const auto turned = [&](const QvgVector3d& v) {
    return c * v + s * (n * v) + (1.0 - c) * n.dot(v) * n;
  };
  SetAxes(turned({1, 0, 0}), turned({0, 1, 0}), turned({0, 0, 1}));
  // Chosen so that the point maps to itself: turned(point) + T = point.
  SetColumn(3, point - turned(point));
  SetBottomRow();
  return 1;
}

int QvMatrix::Symmetry(const QvgVector3d& point, const QvgVector3d& normal) {
  QvgVector3d n = normal;
  if (QvFailed(n.normalize())) return 0;
  const auto mirrored = [&](const QvgVector3d& v) { return v - 2.0 * n.dot(v) * n; };
  SetAxes(mirrored({1, 0, 0}), mirrored({0, 1, 0}), mirrored({0, 0, 1}));
  SetColumn(3, 2.0 * n.dot(point) * n);
  return 1;
}

int QvMatrix::CalculateFromVector(const QvgVector3d& x, const QvgVector3d& y,
                                  const QvgVector3d& z) {
  QvgVector3d axes[3] = {x, y, z};
  for (QvgVector3d& axis : axes) {
    if (QvFailed(axis.normalize())) return 0;
  }
  SetAxes(axes[0], axes[1], axes[2]);
  return 1;
}

// Tells whether the unit vector x is a multiple of v, within 1e-12.
static bool stAreCollinear(const QvgVector3d& x, const QvgVector3d& v) {
  for (int i = 0; i < 3; ++i) {
    if (std::fabs(v[i]) <= QvgMath::ZeroTol()) continue;
    // Takes off the multiple of v that clears component i, so only the other two can show whether
    // anything is left.
    const QvgVector3d rest = x - (x[i] / v[i]) * v;
    return std::fabs(rest[(i + 1) % 3]) <= QvgMath::ZeroTol() &&
           std::fabs(rest[(i + 2) % 3]) <= QvgMath::ZeroTol();
  }
  return false;
}

int QvMatrix::CalculateFromPoint(const QvgVector3d& origin, const QvgVector3d& px,
                                 const QvgVector3d& py) {
  QvgVector3d x = px - origin;
  const QvgVector3d inPlane = py - origin;
  if (QvgMath::IsZero(inPlane.length()) || QvFailed(x.normalize()) || stAreCollinear(x, inPlane)) {
    return 0;
  }
  // For x = (0, 1, 0) and inPlane = (0, 1, 4) the cross product is (4, 0, 0), so Z is (1, 0, 0)
  // and Y = Z x X is (0, 0, 1), on the side of py.
  QvgVector3d z = x * inPlane;
  if (QvFailed(z.normalize())) return 0;
  SetAxes(x, z * x, z);
  SetColumn(3, origin);
  SetBottomRow();
  return 1;
}

int QvMatrix::UnscaleMatrix() {
  // Judged by volume alone, so right-angled axes of lengths 2, 0.5 and 1 stay as they are. A
  // volume of 0 counts as 1 too and leaves here, before any division by a zero length.
  if (std::fabs(ScaleUniform() - 1.0) <= 1e-6) return 1;
  const QvgVector3d s = VectScale(), t = Column(3);
  SetAxes(Column(0) / s.x, Column(1) / s.y, Column(2) / s.z);
  SetTranslation(t.x / s.x, t.y / s.y, t.z / s.z);
  return 1;
}

QvgVector3d QvMatrix::VectScale() const {
  return {Column(0).length(), Column(1).length(), Column(2).length()};
}

double QvMatrix::ScaleUniform() const {
  const double volume = (Column(0) * Column(1)).dot(Column(2));
  return volume == 0.0 ? 1.0 : std::cbrt(std::fabs(volume));
}

bool QvMatrix::HasNoUniformScale() const {
  const QvgVector3d s = VectScale();
  // All three pairs are tested, since two differences within tolerance can add up to one beyond
  // it.
  return !(QvgMath::IsZero(s.z - s.x) && QvgMath::IsZero(s.z - s.y) && QvgMath::IsZero(s.y - s.x));
}

bool QvMatrix::IsOrtho(double tol) const {
  const QvgVector3d x = Column(0), y = Column(1), z = Column(2);
  return x.dot(y) < tol && x.dot(z) < tol && z.dot(y) < tol;
}

double QvMatrix::Distance(const QvMatrix& o) const {
  double sum = (o.Column(3) - Column(3)).length();
  for (int axis = 0; axis < 3; ++axis) sum += (Column(axis) * o.Column(axis)).length();
  return sum;
}

enum_QvStatus QvMatrix::ComputeTransformBehaviour(bool planar, unsigned char& bits) const {
  using M = QvgMath;
  const QvgVector3d t = Column(3), lengths = VectScale();
  // Written before any test can fail, so after kStatusSevere bits holds at most this flag.
  bits = t.lengthSqr() > M::ZeroTolSq() ? kBehaviourTranslate : 0;
  QvgVector3d axes[3] = {Column(0), Column(1), Column(2)};
  for (QvgVector3d& axis : axes) {
    if (QvFailed(axis.normalize())) return kStatusSevere;
  }
  const QvgVector3d &x = axes[0], &y = axes[1], &z = axes[2];
  // Of Z only the direction counts for a planar matrix; its length is not looked at, here or
  // below.
  if (planar && !(M::IsZero(t.z) && M::IsZero(x.z) && M::IsZero(y.z) && M::IsZero(z.x) &&
                  M::IsZero(z.y) && M::IsEqual(z.z, 1.0))) {
    return kStatusSevere;
  }

  // An axis that is only turned round counts as aligned: two of them are no rotation.
  bool aligned = true;
  for (int i = 0; i < (planar ? 2 : 3); ++i) {
    for (int j = 0; j < 3; ++j) {
      aligned = aligned && M::IsEqual(std::fabs(axes[i][j]), i == j ? 1.0 : 0.0);
    }
  }
  if (!aligned) {
    const bool ortho =
        M::IsZero(x.dot(y)) && (planar || (M::IsZero(x.dot(z)) && M::IsZero(y.dot(z))));
    // X = (0.6, 0.8, 0) beside Y = (0, 1, 0) has a scalar product of 0.8 and counts as
    // non-orthogonal; a quarter turn has 0 and counts as a rotation.
    bits |= ortho ? kBehaviourRotate : kBehaviourNonOrtho;
  }

  if (!M::IsEqual(lengths.x, lengths.y) ||
      (!planar && (!M::IsEqual(lengths.x, lengths.z) || !M::IsEqual(lengths.y, lengths.z)))) {
    bits |= kBehaviourNonUniformScale;
  } else if (!M::IsEqual(lengths.x, 1.0)) {
    bits |= kBehaviourScale;
  }

  const double handedness = planar ? (x * y).z : (x * y).dot(z);
  // A negative triple product means a left-handed frame; for skewed axes it is not reported.
  if (!(bits & kBehaviourNonOrtho) && handedness < 0.0) bits |= kBehaviourMirror;
  if (!M::IsZero(m_[3]) || !M::IsZero(m_[7]) || (!planar && !M::IsZero(m_[11])) ||
      !M::IsEqual(m_[15], 1.0)) {
    bits |= kBehaviourHomogeneous;
  }
  return kStatusOk;
}
