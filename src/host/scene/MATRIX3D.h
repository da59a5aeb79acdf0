/// The host's placement matrix.  Points are row vectors on its left: rows 0 to 2 are the images
/// of the axes, row 3 is the translation, and a * b applies a first, then b.  Angles are radians.
///
///     MATRIX3D place;                      // the identity
///     place.Scale(POINT3D(2, 2, 2));
///     place.Translate(POINT3D(1, 0, 0));   // applies after the scale
///     const POINT3D inWorld = place.PointTransform(corner);
#pragma once

#include "host/scene/POINT3D.h"

struct MATRIX3D : plain::MATRIX3D {
  /// The identity, also for `false`: numbers left unset would only be read by mistake.
  explicit MATRIX3D(bool = true) {}
  MATRIX3D(const plain::MATRIX3D& matrix) : plain::MATRIX3D(matrix) {}

  /// From 16 values row by row, or from 12: four rows of three, beside the identity's last
  /// column.  Any other count gives the identity.
  MATRIX3D(const double* values, int count);

  // Each of these replaces the whole matrix.
  void IdentityMatrix();
  void SetTranslate(const POINT3D& t);

  /// Turns about x, then about y, then about z.
  void SetRotate(const _point3d& angles);

  /// Turns about an axis through the origin, counter-clockwise when it points at the viewer.  An
  /// axis of length 0 stands for +z.
  void SetRotate(_point3d axis, double angle);

  /// The turn that brings one direction onto another, about their common normal.
  void SetAlignVectors(POINT3D from, POINT3D to);

  /// Places a camera: from view coordinates, looking along +z with +y up, to the world.  `up` is
  /// a point above the eye, no direction.
  void SetView(const POINT3D& eye, const POINT3D& target, const POINT3D& up);

  // Each of these applies after what the matrix does already.
  MATRIX3D& operator*=(const MATRIX3D& b);
  void Scale(const POINT3D& s);
  void Translate(const POINT3D& t);

  /// Inverts an affine matrix; the last column is ignored.  A matrix that flattens space has no
  /// inverse and becomes the identity.
  void Invert();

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

  POINT3D PointTransform(const POINT3D& p) const;
  _point3d PointTransform(const _point3d& p) const;

  /// Transforms n points; `from` and `to` may be the same array.
  void TransformPoints(const plain::POINT3D* from, plain::POINT3D* to, int n) const;
};

MATRIX3D operator*(const MATRIX3D& a, const MATRIX3D& b);
