/// The host's placement matrix.  Points are row vectors on its left: rows 0 to 2 are the images
/// of the axes, row 3 is the translation, and a * b applies a first, then b.  Angles are radians.
///
///     MATRIX3D place;                      // the identity
///     place.Scale(POINT3D(2, 2, 2));
///     place.Translate(POINT3D(1, 0, 0));   // applies after the scale
///     const POINT3D inWorld = place.PointTransform(corner);
#pragma once

#include "host/scene/POINT3D.h"

struct AFFINEPARTS;
struct ANGLEAXIS;
struct ANGLEAXISex;
struct QUAT;

struct MATRIX3D : plain::MATRIX3D {
  /// The identity, also for `false`: numbers left unset would only be read by mistake.
  explicit MATRIX3D(bool = true) {}
  MATRIX3D(const plain::MATRIX3D& matrix) : plain::MATRIX3D(matrix) {}

  /// From 16 values row by row, or from 12: four rows of three, beside the identity's last
  /// column.  Any other count gives the identity.
  MATRIX3D(const double* values, int count);
  MATRIX3D(const float* values, int count);

  // Each of these replaces the whole matrix.
  void IdentityMatrix();
  void SetScale(const POINT3D& s);
  void SetTranslate(const POINT3D& t) { SetTranslate(_point3d(t)); }
  void SetTranslate(const _point3d& t);

  /// Turns about x, then about y, then about z.
  void SetRotate(const _point3d& angles);
  void SetRotate(const POINT3D& angles) { SetRotate(_point3d(angles)); }
  void SetRotateX(double angle) { SetRotate(_point3d(angle, 0, 0)); }
  void SetRotateY(double angle) { SetRotate(_point3d(0, angle, 0)); }
  void SetRotateZ(double angle) { SetRotate(_point3d(0, 0, angle)); }

  /// Turns by w about z, then by p about x, then by y about y.
  void SetRotateYPW(float y, float p, float w);

  /// Turns about an axis through the origin, counter-clockwise when it points at the viewer.  An
  /// axis of length 0 stands for +z.
  void SetRotate(_point3d axis, double angle);
  void SetRotate(const _point3d& center, const _point3d& axis, double angle);   // through a point

  // See QUAT.h.
  void SetRotate(const QUAT& rotation);
  void SetRotate(const ANGLEAXIS& rotation);
  void SetRotate(const ANGLEAXISex& rotation);

  /// The turn that brings one direction onto another, about their common normal.
  void SetAlignVectors(POINT3D from, POINT3D to);

  /// Places a camera: from view coordinates, looking along +z with +y up, to the world.  `up` is
  /// a point above the eye, no direction.
  void SetView(const POINT3D& eye, const POINT3D& target, const POINT3D& up);

  /// The turn of SetView alone, from the world to view coordinates, written to `out`.  Without an
  /// `up` other than the origin the roll stays 0.
  static void _FromUpDir(MATRIX3D& out, const POINT3D& origin, const POINT3D& dir,
                         const POINT3D& up);

  /// Turns a camera from view coordinates into a direction, upright in a world where +z is up.
  /// Where the direction is straight up or down, +y is up.
  void Set3DSCamera(POINT3D dir, float roll);

  // Products.
  void SetMul(const MATRIX3D& a, const MATRIX3D& b);             // a * b
  void SetM1(const MATRIX3D& m1, const MATRIX3D& m2);            // m1 * inverse(m2)
  void SetM2(const MATRIX3D& m1, const MATRIX3D& m2);            // inverse(m2) * m1
  void SetLocalMatrix(const MATRIX3D& m1, const MATRIX3D& m2);   // followed by m1, it gives m2

  // Each of these applies after what the matrix does already.
  MATRIX3D& operator*=(const MATRIX3D& b);
  void Transform(const MATRIX3D& b) { *this *= b; }
  void Scale(const POINT3D& s);
  void Rotate(const _point3d& angles);   // see SetRotate
  void Rotate(const POINT3D& angles) { Rotate(_point3d(angles)); }
  void RotateX(double angle) { Rotate(_point3d(angle, 0, 0)); }
  void RotateY(double angle) { Rotate(_point3d(0, angle, 0)); }
  void RotateZ(double angle) { Rotate(_point3d(0, 0, angle)); }
  void Rotate(const QUAT& rotation);
  void Rotate(const ANGLEAXIS& rotation);
  void Rotate(const ANGLEAXISex& rotation);
  void Translate(const POINT3D& t);
  void Offset(const POINT3D& t) { Translate(t); }

  // These change a part of the matrix.
  void MoveTo(const POINT3D& t);   // the translation
  void NoTranslate() { MoveTo(POINT3D()); }
  void NoScale();                  // the images of the axes become unit vectors
  void Flip();                     // exchanges y and z, in what goes in and in what comes out
  void Transpose();

  /// Inverts an affine matrix; the last column is ignored.  A matrix that flattens space has no
  /// inverse and becomes the identity.
  void Invert() { Invert(MATRIX3D(*this)); }
  void Invert(const MATRIX3D& m);   // m is another matrix

  double Det() const;   // of all four rows and columns
  // Whether no element differs by more than `eps`.  0 stands for 1e-20 in the first, and for
  // equal numbers in the second.
  bool IsIdentity(double eps) const;
  bool Equal(const MATRIX3D& b, double eps) const;
  bool IsFlipped() const;   // mirrors

  /// Splits the matrix into scale and shear, then rotation, then translation: the way back is
  ///
  ///     | sx      0       0  |
  ///     | sy*xy   sy      0  |  *  SetRotate(rotation)  *  SetTranslate(translation)
  ///     | sz*xz   sz*yz   sz |
  ///
  /// with the shear (xy, xz, yz).  Returns 1, or 0 for a matrix that flattens space, which leaves
  /// the outputs untouched.  An output may be null.
  int Decompose(_point3d* translation, _point3d* rotation, _point3d* scale, _point3d* shear,
                _point4d* perspective) const;
  int Decompose(POINT3D* translation, POINT3D* rotation, POINT3D* scale, POINT3D* shear,
                POINT4D* perspective) const;
  POINT3D GetScale() const;   // (0, 0, 0) where there is none
  int GetRotate(_point3d& angles) const;
  int GetRotate(POINT3D& angles) const;

  /// Splits the matrix into a stretch along any three directions, a mirror, a rotation and a
  /// translation.  AffineCompose takes the stretch along the axes: it gives the matrix back where
  /// parts.u has turned them onto each other, or not at all.
  void AffineDecompose(AFFINEPARTS& parts) const;
  void AffineCompose(const AFFINEPARTS& parts);
  void GetRotate(QUAT& rotation) const;        // the rotation among these parts
  void GetRotate(ANGLEAXIS& rotation) const;   // of a matrix that only turns
  double Sign() const;                         // -1 for a matrix that mirrors, else 1

  /// The angles about x, y and z in any order of axes; `code` is that of convEulTypes
  /// (AFFINEPARTS.h).
  POINT3D GetEulerAngles(int code) const;

  /// The elements that differ from the identity's; the identity itself only with `force`.  In a
  /// chunk, when `tag` is not 0, as floats where all of them are some.  Load opens no chunk.  Both
  /// answer 1.
  int Save(e3_STREAM* stream, unsigned short tag, bool force) const;
  int Load(e3_STREAM* stream);

  // Vectors are not moved by the translation.  `in` and `out` are different objects.
  void p_Transform(const POINT3D& in, POINT3D& out) const { out = PointTransform(in); }
  void v_Transform(const POINT3D& in, POINT3D& out) const { out = VectorTransform(in); }
  void p_Transform(const _point3d& in, _point3d& out) const { out = PointTransform(in); }
  void v_Transform(const _point3d& in, _point3d& out) const { out = VectorTransform(in); }
  POINT3D PointTransform(const POINT3D& p) const;
  POINT3D VectorTransform(const POINT3D& v) const;
  _point3d PointTransform(const _point3d& p) const;
  _point3d VectorTransform(const _point3d& v) const;

  /// Transforms n points; `from` and `to` may be the same array.
  void TransformPoints(const plain::POINT3D* from, plain::POINT3D* to, int n) const;
  void TransformVectors(const plain::POINT3D* from, plain::POINT3D* to, int n) const;
  void TransformPoints(const _point3d* from, _point3d* to, int n) const;
  void TransformVectors(const _point3d* from, _point3d* to, int n) const;

  // In place; for arrays of either kind.
  template <class Point>
  void TransformPoints(Point* points, int n) const { TransformPoints(points, points, n); }
  template <class Point>
  void TransformVectors(Point* vectors, int n) const { TransformVectors(vectors, vectors, n); }
};

MATRIX3D operator*(const MATRIX3D& a, const MATRIX3D& b);

void MT_MF1(const MATRIX3D& a, MATRIX3D& out, const MATRIX3D& b);   // out = a * inverse(b)
void MT_MF2(const MATRIX3D& a, const MATRIX3D& b, MATRIX3D& out);   // out = inverse(b) * a

/// The same matrix in half the space.
struct matrix3d {
  float m[4][4];

  explicit matrix3d(const MATRIX3D& matrix);

  void p_Transform(const POINT3D& in, POINT3D& out) const;
  void v_Transform(const POINT3D& in, POINT3D& out) const;
  void TransformPoints(const POINT3D* from, POINT3D* to, int n) const;   // into another array
};
