#pragma once

#include <cmath>

#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"

class QvCartesianTransformation3d;
class QvgAxis2Placement;

/// What a matrix does, as PRC files say it in the behaviour byte of a transformation.
enum QvTransformBehaviour : unsigned char {
  kBehaviourTranslate = 0x01,
  kBehaviourRotate = 0x02,
  kBehaviourMirror = 0x04,
  kBehaviourScale = 0x08,
  kBehaviourNonUniformScale = 0x10,
  kBehaviourNonOrtho = 0x20,
  kBehaviourHomogeneous = 0x40,
};

/// The placement matrix of parts, texts, markups and the scene: 4 x 4 doubles, column after
/// column.  The first three columns are the images of the x, y and z axes (called X, Y and Z
/// here), elements 12 to 14 the translation T.  A point p goes to p.x X + p.y Y + p.z Z + T.
///
///     QvMatrix place;                            // the identity
///     place.Rotation(0, 0, 90, /*degrees=*/true);
///     place.SetTranslation(10, 0, 0);
///     const QvgVector3d moved = place * point;
///
/// Operations that can fail answer 1 for success and 0 for failure, and then change nothing.
class QvMatrix {
 public:
  QvMatrix() { Unit(); }
  /// From 16 values in the order described above.
  explicit QvMatrix(const double* values);
  QvMatrix(const QvMatrix&) = default;
  QvMatrix& operator=(const QvMatrix&) = default;
  virtual ~QvMatrix() = default;

  void Unit();
  bool IsUnit() const;
  /// Compares rows 0 to 2; the bottom row does not count.
  bool IsEqualTo(const QvMatrix& o, double tol) const;

  /// The 16 values in order, also for m[0] to m[15].
  operator double*() { return m_; }
  operator const double*() const { return m_; }
  /// Row and column count from 1.
  double Val14(int row, int column) const { return m_[4 * (column - 1) + row - 1]; }

  QvMatrix operator*(const QvMatrix& o) const;
  /// this = this x o, which may be this matrix itself.
  QvMatrix& operator*=(const QvMatrix& o) { return *this = *this * o; }
  QvMatrix& operator+=(const QvMatrix& o);
  /// Multiplying or dividing by a number leaves element 15 alone.
  QvMatrix& operator*=(double d);
  QvMatrix& operator/=(double d);
  QvMatrix& Scale(double d) { return *this *= d; }
  void Transpose(QvMatrix& out) const;
  double Determinant() const;
  /// Exact when the bottom row is (0, 0, 0, w), as it is for everything that keeps parallels.
  int Invert() { return Invert(*this); }
  /// Makes this the inverse of o.
  int Invert(const QvMatrix& o);

  // Builders.  Each sets only what it names; the other elements keep their values.
  void SetTranslation(const QvgVector3d& t) { SetTranslation(t.x, t.y, t.z); }
  void SetTranslation(double x, double y, double z);
  /// Multiplies X, Y and Z by the factors.
  void SetTransfoScale(const QvgVector3d& s) { SetTransfoScale(s.x, s.y, s.z); }
  void SetTransfoScale(double sx, double sy, double sz);
  /// An orthonormal frame whose Z is `direction`.
  int Rotation(const QvgVector3d& direction);
  /// Turns by a about x, then by b about y, then by c about z.
  QvMatrix& Rotation(double a, double b, double c, bool degrees);
  /// The whole matrix: turns about the line through `point` along `axis`, by the right-hand rule.
  int Rotation(const QvgVector3d& point, const QvgVector3d& axis, double angle, bool degrees);
  /// Reflects in the plane through `point` across `normal`.
  int Symmetry(const QvgVector3d& point, const QvgVector3d& normal);
  /// X, Y and Z along the three vectors, which nobody tests for right angles.
  int CalculateFromVector(const QvgVector3d& x, const QvgVector3d& y, const QvgVector3d& z);
  /// The whole matrix: the frame at `origin` whose X points to px and whose XY plane holds py.
  int CalculateFromPoint(const QvgVector3d& origin, const QvgVector3d& px, const QvgVector3d& py);
  /// The whole matrix: that of a transformation (prc/graphics), which must be there.
  int CreateFromCartesianTransformation(const QvPtr<QvCartesianTransformation3d>& t);
  /// Takes out the scale, from the translation too, when the volume shows one.
  int UnscaleMatrix();

  QvgVector3d GetTranslation() const { return Column(3); }
  /// The lengths of X, Y and Z.
  QvgVector3d VectScale() const;
  /// The cube root of the factor by which volumes grow; 1 for a flat matrix.
  double ScaleUniform() const;
  bool HasNoUniformScale() const;
  /// Products of the axes below -tol pass: only those above tol count.
  bool IsOrtho(double tol) const;
  double Distance(const QvMatrix& o) const;
  /// Finds the QvTransformBehaviour bits.  `planar` is for matrices that act on the XY plane.
  /// Answers 0, or -1 when an axis has no length or a planar matrix leaves its plane.
  enum_QvStatus ComputeTransformBehaviour(bool planar, unsigned char& bits) const;
  /// The frame at T along X and Y.  `scales`, if given, receives the lengths of X, Y and Z.  Stands
  /// in QvgAxis2Placement.cpp, since this room knows no frames.
  int CreatePlacement(QvgAxis2Placement& placement, QvgVector3d* scales) const;

  QvgVector3d operator*(const QvgVector3d& p) const { return Linear(p) + Column(3); }
  void TransformScaled(const QvgVector3d& p, QvgVector3d& out, bool withTranslation) const {
    out = withTranslation ? *this * p : Linear(p);
  }
  /// A point in place, in doubles or floats.
  template <class Real>
  void TransformScaled(Real& x, Real& y, Real& z) const {
    Store(*this * QvgVector3d(x, y, z), x, y, z);
  }
  /// A direction in place: without the translation.
  template <class Real>
  void TransformScaledNT(Real& x, Real& y, Real& z) const {
    Store(Linear({x, y, z}), x, y, z);
  }
  void Rotate(double& x, double& y, double& z) const { TransformScaledNT(x, y, z); }
  /// A point in place, then x, y and z divided by the lengths of X, Y and Z, translation included.
  template <class Real>
  void Transform(Real& x, Real& y, Real& z) const {
    const QvgVector3d p = *this * QvgVector3d(x, y, z), lengths = VectScale();
    Store({p.x / lengths.x, p.y / lengths.y, p.z / lengths.z}, x, y, z);
  }

 private:
  QvgVector3d Column(int c) const { return {m_[4 * c], m_[4 * c + 1], m_[4 * c + 2]}; }
  void SetColumn(int c, const QvgVector3d& v);
  void SetAxes(const QvgVector3d& x, const QvgVector3d& y, const QvgVector3d& z);
  void SetBottomRow();
  QvgVector3d Linear(const QvgVector3d& p) const {
    return {m_[0] * p.x + m_[4] * p.y + m_[8] * p.z, m_[1] * p.x + m_[5] * p.y + m_[9] * p.z,
            m_[2] * p.x + m_[6] * p.y + m_[10] * p.z};
  }
  template <class Real>
  static void Store(const QvgVector3d& v, Real& x, Real& y, Real& z) {
    x = static_cast<Real>(v.x);
    y = static_cast<Real>(v.y);
    z = static_cast<Real>(v.z);
  }

  double m_[16];
};
