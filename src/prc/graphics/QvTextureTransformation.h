#pragma once

#include "foundation/QvMatrix.h"

class QvDeserialization;

/// Moves texture coordinates: scaled, turned and shifted, in the plane or in space.
class QvTextureTransformation {
 public:
  /// In the plane: coordinates are moved by `position`, then turned by `angle` radians and scaled,
  /// both about the point -centre.  The flips alone give the scales their signs.
  void Set(const QvgVector2d& position, const QvgVector2d& centre, double angle,
           const QvgVector2d& scale, bool flipS, bool flipT);

  const QvMatrix& TextureMatrixTransformation() const { return m_matrix; }
  bool TextureFlipS() const { return m_flipS; }
  bool TextureFlipT() const { return m_flipT; }
  bool Is2D() const { return m_is2D; }

  double TexturePositionS() const { return m_matrix[12]; }
  double TexturePositionT() const { return m_matrix[13]; }
  // Lengths: a flip doesn't show in them.
  double TextureScaleS() const { return AxisS().length(); }
  double TextureScaleT() const { return QvgVector2d(m_matrix[4], m_matrix[5]).length(); }
  /// In radians, from 0 to pi: it doesn't tell which way round.
  double TextureRotationAngle() const;

  bool IsEqual(const QvTextureTransformation& other, double tolerance) const;

  /// Reads the record behind its type code.  1, or 0 with the reader's error set.
  int Deserialize2(QvDeserialization* reader);

 private:
  QvgVector2d AxisS() const { return {m_matrix[0], m_matrix[1]}; }
  int ReadMatrix(QvDeserialization* reader);
  int ReadVector(QvDeserialization* reader, QvgVector3d& v) const;  // x and y alone in the plane
  int ReadAxes(QvDeserialization* reader, bool areFree);
  int ReadScale(QvDeserialization* reader, bool isUniform);

  QvMatrix m_matrix;
  bool m_flipS = false;
  bool m_flipT = false;
  bool m_is2D = false;
};
