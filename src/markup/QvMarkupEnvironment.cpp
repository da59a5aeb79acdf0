/*
 * Builds a matrix for each kind of move and multiplies it onto the current one, and turns colors
 * into bytes.
 */
#include "markup/QvMarkupEnvironment.h"

// The values must lie between 0 and 1, as a double too large for a byte has no defined conversion.
// 0.5 gives 127.
void QvMkEnvColor::Set(const double rgb[3]) {
  red = static_cast<unsigned char>(rgb[0] * 255);
  green = static_cast<unsigned char>(rgb[1] * 255);
  blue = static_cast<unsigned char>(rgb[2] * 255);
}

void QvMkEnvColor::Set(const unsigned char rgb[3]) {
  red = rgb[0];
  green = rgb[1];
  blue = rgb[2];
}

void QvMarkupEnvironment::SetColor(const unsigned char rgb[3]) {
  // Kept outside the stack, so that PopAttrib doesn't take it back.
  m_lastColor.Set(rgb);
  m_hasLastColor = true;
  m_colors.back() = m_lastColor;
}

void QvMarkupEnvironment::Translate(double x, double y, double z) {
  QvMatrix matrix;
  matrix.SetTranslation(x, y, z);
  MultMatrix(matrix);
}

void QvMarkupEnvironment::Scale(double x, double y, double z) {
  QvMatrix matrix;
  matrix.SetTransfoScale(x, y, z);
  MultMatrix(matrix);
}

void QvMarkupEnvironment::BiaisX(double k) {
  QvMatrix matrix;
  matrix[4] = k;
  MultMatrix(matrix);
}

void QvMarkupEnvironment::Rotate(double x, double y, double z) {
  QvMatrix matrix;
  MultMatrix(matrix.Rotation(x, y, z, /*degrees=*/true));
}

// Leaves out the translation but keeps the scale, so the length can change.
QvgVector3d QvMarkupEnvironment::RotatePoint(const QvgVector3d& direction) const {
  QvgVector3d turned;
  GetMatrix().TransformScaled(direction, turned, /*withTranslation=*/false);
  return turned;
}
