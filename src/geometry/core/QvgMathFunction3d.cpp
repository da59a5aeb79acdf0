/*
 * Maps points and the derivatives that go with them, either by a linear map or by winding space
 * about an axis between two linear maps. The winding map sends its input through the left map,
 * follows the derivatives through QvgPolar by the chain rule, and hands the outcome to the right
 * map. The steps before the last write into local buffers, so a refused call leaves the output
 * alone. The base class refuses to map or copy, and Clone turns a refused copy into null.
 */
#include "geometry/core/QvgMathFunction3d.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "foundation/QvElementaryGeometry.h"
#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/core/QvgPolar.h"

enum_QvStatus QvgMathFunction3d::Copy(QvgMathFunction3d*&) const { return kStatusSevere; }

enum_QvStatus QvgMathFunction3d::EvaluatePoint(const QvgVector3d&, QvgVector3d&) const {
  return kStatusSevere;
}

enum_QvStatus QvgMathFunction3d::Evaluate(unsigned int, const QvgVector3d*, QvgVector3d*) const {
  return kStatusSevere;
}

enum_QvStatus QvgMathFunction3d::Evaluate1d(unsigned int, const QvgVector3d*, QvgVector3d*) const {
  return kStatusSevere;
}

QvgMathFunction3d* QvgMathFunction3d::Clone() const {
  QvgMathFunction3d* copy = nullptr;
  Copy(copy);
  return copy;
}

// --- Linear maps --------------------------------------------------------------------------------

QvgLinearTransfo3d::QvgLinearTransfo3d(const double matrix[3][3], const double vector[3]) {
  for (int i = 0; i < 3; ++i) std::copy(matrix[i], matrix[i] + 3, m_matrix + 3 * i);
  std::copy(vector, vector + 3, m_vector);
}

// Leaves out m_vector: a constant shift has no derivative, so derivatives go through the matrix
// alone.
QvgVector3d QvgLinearTransfo3d::Linear(const QvgVector3d& v) const {
  return v.x * Row(0) + v.y * Row(1) + v.z * Row(2);
}

enum_QvStatus QvgLinearTransfo3d::EvaluatePoint(const QvgVector3d& point, QvgVector3d& out) const {
  out = Linear(point) + QvgVector3d(m_vector[0], m_vector[1], m_vector[2]);
  return kStatusOk;
}

// Apart from the point, derivatives along u, v or both are mapped alike, so the (n + 1)^2 vectors
// can pass as one curve: for n = 2 there are 9, with the indexes 0 to 8.
enum_QvStatus QvgLinearTransfo3d::Evaluate(unsigned int n, const QvgVector3d* in,
                                           QvgVector3d* out) const {
  return Evaluate1d((n + 1) * (n + 1) - 1, in, out);
}

enum_QvStatus QvgLinearTransfo3d::Evaluate1d(unsigned int n, const QvgVector3d* in,
                                             QvgVector3d* out) const {
  EvaluatePoint(in[0], out[0]);
  for (unsigned int i = 1; i <= n; ++i) out[i] = Linear(in[i]);
  return kStatusOk;
}

// The root of the sum of squares is a bound, not the exact factor: the identity gives about 1.73,
// though it keeps lengths.
double QvgLinearTransfo3d::Growth() const {
  return std::sqrt(std::inner_product(m_matrix, m_matrix + 9, m_matrix, 0.0));
}

enum_QvStatus QvgLinearTransfo3d::InvPt(const QvgVector3d& point, QvgVector3d& out) const {
  // Column i of the map is the image of the i-th unit vector.
  double map[16] = {}, inverse[16];
  for (int k = 0; k < 3; ++k) {
    for (int i = 0; i < 3; ++i) map[4 * k + i] = m_matrix[3 * i + k];
  }
  // Completes the fourth row and column to those of the identity, so that the 4x4 matrix is
  // singular just when the 3x3 part is. The shift isn't in it and is subtracted from the point
  // instead.
  map[15] = 1.0;
  if (invert4x4(map, inverse) != 0) return QvReported(kStatusSevere);
  const QvgVector3d way(point.x - m_vector[0], point.y - m_vector[1], point.z - m_vector[2]);
  for (int k = 0; k < 3; ++k) {
    out[k] = inverse[4 * k] * way.x + inverse[4 * k + 1] * way.y + inverse[4 * k + 2] * way.z;
  }
  return kStatusOk;
}

enum_QvStatus QvgLinearTransfo3d::GetPlacement(QvgAxis2Placement& placement,
                                               QvgVector3d& scale) const {
  QvgVector3d x = Row(0), y = Row(1);
  // Measured before x and y are normalized, which loses their lengths. The third row gives its
  // length but not its direction, hence the rule that the map mirrors nothing.
  const QvgVector3d lengths(x.length(), y.length(), Row(2).length());
  x.normalize();
  y.normalize();
  QV_RETURN_IF_FAILED(
      placement.Init({m_vector[0], m_vector[1], m_vector[2]}, x, y, /*fromZ=*/false));
  scale = lengths;
  return kStatusOk;
}

// --- Maps that wind space about an axis ---------------------------------------------------------

QvgNonLinearTransfo3d::QvgNonLinearTransfo3d(QvgLinearTransfo3d* left, QvgLinearTransfo3d* right,
                                             double second, short integer1, short integer2,
                                             short integer3, double md2)
    : m_left(left), m_right(right), m_second(second), m_integers{integer1, integer2, integer3},
      m_md2(md2) {}

// Size of the local buffers. A surface of order 3 fills (3 + 1)^2 = 16 vectors and order 4 would
// need 25; a curve of order 19 fills all 20. The limits on n below depend on it.
constexpr unsigned int kMostVectors = 20;

enum_QvStatus QvgNonLinearTransfo3d::EvaluatePoint(const QvgVector3d& point,
                                                   QvgVector3d& out) const {
  return Evaluate1d(0, &point, &out);
}

enum_QvStatus QvgNonLinearTransfo3d::Evaluate(unsigned int n, const QvgVector3d* in,
                                              QvgVector3d* out) const {
  if (!m_left || !m_right) return QvReported(kStatusNullPointer);
  if (n > 3) return QvReported(kStatusSevere);
  QvgVector3d q[kMostVectors], r[kMostVectors];
  QV_RETURN_IF_FAILED(m_left->Evaluate(n, in, q));
  const QvgPolar polar(q[0], m_md2);
  const unsigned int u = n + 1, v = 1;  // where the first derivatives stand
  r[0] = polar.Point();
  if (n >= 1) {
    r[u] = polar.First(q[u]);
    r[v] = polar.First(q[v]);
  }
  // For n = 2, u is 3 and v is 1, so these are the entries 6, 2 and 4. The entries 5, 7 and 8,
  // whose total order is 3 or 4, stay zero.
  if (n >= 2) {
    r[2 * u] = polar.Second(q[u], q[u], q[2 * u]);
    r[2 * v] = polar.Second(q[v], q[v], q[2 * v]);
    r[u + v] = polar.Second(q[u], q[v], q[u + v]);
  }
  return QvReported(m_right->Evaluate(n, r, out));
}

enum_QvStatus QvgNonLinearTransfo3d::Evaluate1d(unsigned int n, const QvgVector3d* in,
                                                QvgVector3d* out) const {
  if (!m_left || !m_right) return QvReported(kStatusNullPointer);
  if (n >= kMostVectors) return QvReported(kStatusSevere);
  QvgVector3d q[kMostVectors], r[kMostVectors];
  QV_RETURN_IF_FAILED(m_left->Evaluate1d(n, in, q));
  const QvgPolar polar(q[0], m_md2);
  r[0] = polar.Point();
  if (n >= 1) r[1] = polar.First(q[1]);
  if (n >= 2) r[2] = polar.Second(q[1], q[1], q[2]);
  return QvReported(m_right->Evaluate1d(n, r, out));
}
