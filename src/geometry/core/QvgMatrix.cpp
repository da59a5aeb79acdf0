/*
 * Wraps OpenCASCADE's matrices so that inverting, solving and multiplying by a vector run inside
 * QvgGuarded, while copying out a row or column lets a bad index throw. Results are worked out in
 * a local and assigned at the end, so a failure keeps the old ones.
 */
#include "geometry/core/QvgMatrix.h"

#include <Standard_RangeError.hxx>
#include <math_Gauss.hxx>

#include "geometry/core/QvgGuarded.h"

// OpenCASCADE doesn't test the index of a row or column that is copied out.

void QvgMatrix::Row(int row, QvgVector& out) const {
  // The value is dropped: reading it is what tests the row index before the copy.
  m_matrix.Value(row, m_matrix.LowerCol());
  out.m_vector = m_matrix.Row(row);
}

void QvgMatrix::Col(int col, QvgVector& out) const {
  m_matrix.Value(m_matrix.LowerRow(), col);
  out.m_vector = m_matrix.Col(col);
}

enum_QvStatus QvgMatrix::Invert() {
  return QvgGuarded([&] {
    math_Matrix inverse = m_matrix;  // a failure may come halfway
    inverse.Invert();
    m_matrix = inverse;
  });
}

enum_QvStatus QvgMatrix::Gauss_Solve(const QvgVector& b, QvgVector& x) const {
  return QvgGuarded([&] {
    math_Vector solution = x.m_vector;
    // A pivot below 1e-20 counts as singular, and Solve then throws.
    math_Gauss(m_matrix, 1e-20).Solve(b.m_vector, solution);
    x.m_vector = solution;
  });
}

QvgVector QvgMatrix::operator*(const QvgVector& v) const {
  QvgVector product = v;
  QvgGuarded([&] { product.m_vector = m_matrix * v.m_vector; });
  return product;
}
