#pragma once

#include <math_Matrix.hxx>
#include <math_Vector.hxx>

#include "foundation/QvStatus.h"

/// A column of numbers with the indexes `lower` to `upper`.  As with QvgMatrix, an index out of
/// range and sizes that don't fit make OpenCASCADE throw, unless a status is answered.
class QvgVector {
 public:
  QvgVector() : QvgVector(0, 0) {}
  QvgVector(int lower, int upper, double value = 0.0) : m_vector(lower, upper, value) {}
  explicit QvgVector(const math_Vector& vector) : m_vector(vector) {}

  int Length() const { return m_vector.Length(); }
  double Value(int i) const { return m_vector.Value(i); }
  double operator()(int i) const { return m_vector.Value(i); }
  double& operator()(int i) { return m_vector.Value(i); }

 private:
  friend class QvgMatrix;
  math_Vector m_vector;
};

/// A dense matrix whose rows and columns are counted from any number on: for least squares and
/// linear systems.  Placements in the model and the scene are QvMatrix (foundation/QvMatrix.h).
///
///     QvgMatrix a(0, 2, 0, 2);
///     ...
///     if (QvFailed(a.Gauss_Solve(b, x))) return ...;   // a is singular
class QvgMatrix {
 public:
  QvgMatrix() : QvgMatrix(0, 0, 0, 0) {}
  QvgMatrix(int lowerRow, int upperRow, int lowerCol, int upperCol, double value = 0.0)
      : m_matrix(lowerRow, upperRow, lowerCol, upperCol, value) {}
  explicit QvgMatrix(const math_Matrix& matrix) : m_matrix(matrix) {}

  unsigned int RowNumber() const { return m_matrix.RowNumber(); }
  unsigned int ColNumber() const { return m_matrix.ColNumber(); }
  int StartRowIndex() const { return m_matrix.LowerRow(); }
  int StartColIndex() const { return m_matrix.LowerCol(); }

  /// Gives every element this value.
  void Init(const double& value) { m_matrix.Init(value); }
  double Value(int row, int col) const { return m_matrix.Value(row, col); }
  double operator()(int row, int col) const { return m_matrix.Value(row, col); }
  double& operator()(int row, int col) { return m_matrix.Value(row, col); }
  /// `out` already has the length of the row or column.
  void Row(int row, QvgVector& out) const;
  void Col(int col, QvgVector& out) const;
  void SetRow(int row, const QvgVector& v) { m_matrix.SetRow(row, v.m_vector); }
  void SetCol(int col, const QvgVector& v) { m_matrix.SetCol(col, v.m_vector); }

  double Determinant() const { return m_matrix.Determinant(); }
  /// Answers 301, with the matrix unchanged, when it is singular or not square.
  enum_QvStatus Invert();
  /// Solves this x = b.  Answers 301, with x unchanged, when the matrix is singular.
  enum_QvStatus Gauss_Solve(const QvgVector& b, QvgVector& x) const;

  /// For a square matrix and a vector of its size; anything else is reported and gives v.
  QvgVector operator*(const QvgVector& v) const;
  QvgMatrix operator*(const QvgMatrix& m) const { return QvgMatrix(m_matrix * m.m_matrix); }

 private:
  math_Matrix m_matrix;
};
