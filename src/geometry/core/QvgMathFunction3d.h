#pragma once

#include "foundation/QvPtr.h"
#include "foundation/QvTypeCodes.h"
#include "foundation/QvgVector.h"
#include "geometry/core/QvgCopiedKind.h"

class QvgAxis2Placement;

/// A map of space onto itself, by which files bend or place a whole curve or surface.  It maps
/// points, and the derivatives of what runs through them:
///
///   of a curve      in[i] is the i-th derivative, in[0] the point
///   of a surface    in[(n + 1) i + j] is the derivative i times along u, j times along v
///
/// Input and output are arrays of n + 1 or (n + 1)^2 vectors, and not the same one.  What fails
/// leaves its result as it was.
class QvgMathFunction3d
    : public QvKindRoot<QvgMathFunction3d, QvgCountedObjectWithType, kTypeMathFunction3d> {
 public:
  // Each of these answers -1 for what is no kind.

  /// `out` is a new map that the caller owns.
  virtual enum_QvStatus Copy(QvgMathFunction3d*& out) const;
  virtual enum_QvStatus EvaluatePoint(const QvgVector3d& point, QvgVector3d& out) const;
  /// The derivatives of a surface, up to the order n in u and in v.
  virtual enum_QvStatus Evaluate(unsigned int n, const QvgVector3d* in, QvgVector3d* out) const;
  /// The derivatives of a curve, up to the order n.
  virtual enum_QvStatus Evaluate1d(unsigned int n, const QvgVector3d* in, QvgVector3d* out) const;

  /// Whether the map itself repeats along u or v; none does.
  virtual bool IsPeriodicU() const { return false; }
  virtual bool IsPeriodicV() const { return false; }

  /// For QvPtrHas; null when there is no copy.
  QvgMathFunction3d* Clone() const;
};

/// Turns, mirrors, stretches and moves: x r0 + y r1 + z r2 + vector.  Row i is where the i-th unit
/// vector goes.  A new one sends everything to the origin.
class QvgLinearTransfo3d
    : public QvgCopiedKind<QvgLinearTransfo3d, QvgMathFunction3d, kTypeLinearTransfo3d> {
 public:
  QvgLinearTransfo3d() = default;
  QvgLinearTransfo3d(const double matrix[3][3], const double vector[3]);

  /// Nine numbers, row after row.
  double* GetMat() { return m_matrix; }
  const double* GetMat() const { return m_matrix; }
  double* GetVect() { return m_vector; }
  const double* GetVect() const { return m_vector; }

  // See QvgMathFunction3d.
  enum_QvStatus EvaluatePoint(const QvgVector3d& point, QvgVector3d& out) const override;
  enum_QvStatus Evaluate(unsigned int n, const QvgVector3d* in, QvgVector3d* out) const override;
  enum_QvStatus Evaluate1d(unsigned int n, const QvgVector3d* in, QvgVector3d* out) const override;

  /// No length grows by more than this factor.
  double Growth() const;
  /// The point that is mapped to `point`.  Answers -1 for a map that flattens space.
  enum_QvStatus InvPt(const QvgVector3d& point, QvgVector3d& out) const;
  /// The map as a frame, with the factors along its axes.  Right for maps that keep right angles
  /// and mirror nothing.
  enum_QvStatus GetPlacement(QvgAxis2Placement& placement, QvgVector3d& scale) const;

 private:
  QvgVector3d Row(int i) const {
    return {m_matrix[3 * i], m_matrix[3 * i + 1], m_matrix[3 * i + 2]};
  }
  QvgVector3d Linear(const QvgVector3d& v) const;

  double m_matrix[9] = {};
  double m_vector[3] = {};
};

/// Winds space about the z axis, between two linear maps: right(polar(left(p))), where polar takes
/// (radius, angle, z) to (x, y, z), and the angle counts `Md2` times.  Derivatives of a total order
/// above 2 are zero.
class QvgNonLinearTransfo3d
    : public QvgCopiedKind<QvgNonLinearTransfo3d, QvgMathFunction3d, kTypeNonLinearTransfo3d> {
 public:
  QvgNonLinearTransfo3d() = default;
  /// Takes both maps over.  Files store the second number and the three integers; no map uses them.
  QvgNonLinearTransfo3d(QvgLinearTransfo3d* left, QvgLinearTransfo3d* right, double second,
                        short integer1, short integer2, short integer3, double md2);

  /// Null when missing.
  QvgLinearTransfo3d* GetLeftTransfo() const { return m_left; }
  QvgLinearTransfo3d* GetRigthTransfo() const { return m_right; }
  const double* GetMd2() const { return &m_md2; }

  // See QvgMathFunction3d.  Answer 200 when a map is missing, and -1 for orders above 3 on surfaces
  // or 19 on curves.
  enum_QvStatus EvaluatePoint(const QvgVector3d& point, QvgVector3d& out) const override;
  enum_QvStatus Evaluate(unsigned int n, const QvgVector3d* in, QvgVector3d* out) const override;
  enum_QvStatus Evaluate1d(unsigned int n, const QvgVector3d* in, QvgVector3d* out) const override;

 private:
  QvPtrHas<QvgLinearTransfo3d> m_left;
  QvPtrHas<QvgLinearTransfo3d> m_right;
  double m_second = 0.0;
  short m_integers[3] = {};
  double m_md2 = 0.0;
};
