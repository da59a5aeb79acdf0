#include "markup/QvMarkupEnvironment.h"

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

QvgVector3d QvMarkupEnvironment::RotatePoint(const QvgVector3d& direction) const {
  QvgVector3d turned;
  GetMatrix().TransformScaled(direction, turned, /*withTranslation=*/false);
  return turned;
}
