/*
 * Keeps the movement of texture coordinates as one matrix, next to the flips and whether it works
 * in the plane or in space. The matrix is either composed from given parts or built up from a
 * record, whose leading byte tells which parts follow. Each part works on what the former ones
 * left in the matrix, so the order of reading is also the order of composition.
 */
#include "prc/graphics/QvTextureTransformation.h"

#include <cmath>

#include "prc/reading/QvDeserialization.h"

void QvTextureTransformation::Set(const QvgVector2d& position, const QvgVector2d& centre,
                                  double angle, const QvgVector2d& scale, bool flipS, bool flipT) {
  m_is2D = true;
  m_flipS = flipS;
  m_flipT = flipT;
  QvMatrix back, scaled, turned, moved;
  back.SetTranslation(-centre.x, -centre.y, 0);
  // The flip alone decides the sign: a scale of -2 gives 2 without flipS, and 2 gives -2 with it.
  scaled.SetTransfoScale(std::copysign(scale.x, flipS ? -1 : 1),
                         std::copysign(scale.y, flipT ? -1 : 1), 1);
  turned.Rotation(0, 0, angle, /*degrees=*/false);
  moved.SetTranslation(QvgVector3d(centre + position));
  // The order of the factors counts. The last one moves by centre plus position, since the first
  // takes the centre away.
  m_matrix = back * scaled * turned * moved;
}

double QvTextureTransformation::TextureRotationAngle() const {
  double angle = 0;
  QvgVector2d(1, 0).Angle(AxisS(), angle);
  return angle;
}

bool QvTextureTransformation::IsEqual(const QvTextureTransformation& other,
                                      double tolerance) const {
  // The flips are compared on their own because they don't always show in the matrix: with a
  // uniform scale they leave it alone.
  return m_flipS == other.m_flipS && m_flipT == other.m_flipT && m_is2D == other.m_is2D &&
         m_matrix.IsEqualTo(other.m_matrix, tolerance);
}

int QvTextureTransformation::Deserialize2(QvDeserialization* reader) {
  // m_is2D must be known before the matrix, as it sets the length of each vector.
  if (!reader->Read(m_flipS, m_flipT, m_is2D)) return 0;
  if (!ReadMatrix(reader)) return 0;
  return reader->CheckSchemaForNewData(kPrcTextureTransformation) ? 1 : reader->Fail();
}

int QvTextureTransformation::ReadVector(QvDeserialization* reader, QvgVector3d& v) const {
  // In the plane v[2] keeps what the caller put there, such as the 1 of a scale.
  const int count = m_is2D ? 2 : 3;
  for (int i = 0; i < count; ++i) {
    if (!reader->Read(v[i])) return 0;
  }
  return 1;
}

int QvTextureTransformation::ReadAxes(QvDeserialization* reader, bool areFree) {
  // What is not stored follows from the right angles.
  const int count = (m_is2D ? 1 : 2) + (areFree ? 1 : 0);
  QvgVector3d axes[3];
  for (int i = 0; i < count; ++i) {
    if (!ReadVector(reader, axes[i])) return 0;
    // The stored length doesn't count: {0, 2} gives the axis {0, 1}.
    axes[i].normalize();
  }
  if (m_is2D) axes[2].set(0, 0, 1);
  // Cross products: y is z by x in the plane, z is x by y in space. For x = {0, 1, 0} in the
  // plane, y becomes {-1, 0, 0}.
  if (!areFree) m_is2D ? axes[1] = axes[2] * axes[0] : axes[2] = axes[0] * axes[1];
  for (int i = 0; i < 3; ++i) {
    // Each axis fills a column and overwrites it, so the scale has to come later. Translation and
    // perspective are left alone.
    for (int row = 0; row < 3; ++row) m_matrix[4 * i + row] = axes[i][row];
  }
  return 1;
}

int QvTextureTransformation::ReadScale(QvDeserialization* reader, bool isUniform) {
  QvgVector3d scale(1, 1, 1);
  if (isUniform) {
    if (!reader->Read(scale.x)) return 0;
    scale.y = scale.x;
    if (!m_is2D) scale.z = scale.x;
  } else {
    if (!ReadVector(reader, scale)) return 0;
    // Here alone do the flips act on the coordinates.
    if (m_is2D && m_flipS) scale.x = -scale.x;
    if (m_is2D && m_flipT) scale.y = -scale.y;
  }
  // Multiplies the axes already in the matrix instead of replacing them.
  m_matrix.SetTransfoScale(scale);
  return 1;
}

// A byte says which parts follow (QvTransformBehaviour).
int QvTextureTransformation::ReadMatrix(QvDeserialization* reader) {
  unsigned int behaviour = 0;
  if (!reader->get_bits(8, &behaviour)) return reader->Fail();
  const bool hasFreeAxes = behaviour & kBehaviourNonOrtho;
  const bool isUniform = !(behaviour & kBehaviourNonUniformScale);
  const bool isMirrored = behaviour & kBehaviourMirror;
  if (isMirrored && hasFreeAxes) return reader->Fail();  // free axes are mirrored by themselves

  QvgVector3d translation;
  if (behaviour & kBehaviourTranslate && !ReadVector(reader, translation)) return 0;
  // Without a stored translation this sets zero.
  m_matrix.SetTranslation(translation);
  if ((hasFreeAxes || behaviour & kBehaviourRotate) && !ReadAxes(reader, hasFreeAxes)) return 0;
  if ((!isUniform || behaviour & kBehaviourScale) && !ReadScale(reader, isUniform)) return 0;
  if (behaviour & kBehaviourHomogeneous) {
    for (const int element : {3, 7, 11, 15}) {
      // In the plane the perspective has three numbers, for elements 3, 7 and 15.
      if (m_is2D && element == 11) continue;
      if (!reader->Read(m_matrix[element])) return 0;
    }
  }
  // Acts on top of the scale: in the plane a second scale of 3 becomes -3, in space the third axis
  // turns round instead.
  if (isMirrored) m_matrix.SetTransfoScale(1, m_is2D ? -1 : 1, m_is2D ? 1 : -1);
  return 1;
}
