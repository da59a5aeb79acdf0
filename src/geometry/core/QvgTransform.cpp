/*
 * Carries geometry from its canonical frame into model space, first by a factor along each axis
 * and then by the inherited placement, and back again. Points, boxes and the matrix keep to that
 * order. Transform puts a further scale and placement behind the present ones and splits the
 * result into a right-handed frame and factors again.
 */
#include "geometry/core/QvgTransform.h"

#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgMatrix.h"
#include "geometry/core/QvgOrientedBox.h"

QvgTransform::QvgTransform(const QvgAxis2Placement& placement, const QvgVector3d* scale)
    : QvgAxis2Placement(placement), m_scale(scale ? *scale : QvgVector3d(1, 1, 1)) {}

QvgTransform::QvgTransform(const QvgVector3d& origin, const QvgVector3d& xDirection,
                           const QvgVector3d& yDirection, const QvgVector3d* scale)
    : QvgTransform(QvgAxis2Placement(), scale) {
  Init(origin, xDirection, yDirection, /*fromZ=*/false);
}

const QvgTransform& QvgTransform::Identity() {
  static const QvgTransform identity;
  return identity;
}

enum_QvStatus QvgTransform::InvTransformAnalyticPoint(const QvgVector3d& p,
                                                      QvgVector3d& out) const {
  // Taken before `out` is written, since both may be one object. The dot products undo the
  // placement, and only then are the factors divided out.
  const QvgVector3d way = p - GetLocation();
  out.set(way.dot(GetXDirection()) / m_scale.x, way.dot(GetYDirection()) / m_scale.y,
          way.dot(GetZDirection()) / m_scale.z);
  return kStatusOk;
}

enum_QvStatus QvgTransform::TransformAnalyticBox(const QvgOrientedBox& box, QvgBoundingBox* aabb,
                                                 QvgOrientedBox* obox) const {
  // Read in full before either result is emptied, because `obox` may be `box` itself.
  QvgVector3d corners[8], axes[3];
  const bool empty = QvFailed(box.GetCorners(corners));
  box.Axis(axes[0], axes[1], axes[2]);
  for (QvgVector3d& corner : corners) TransformAnalyticPoint(corner, corner);

  if (aabb) {
    aabb->Destroy();
    for (int i = 0; i < 8 && !empty; ++i) aabb->Set(corners[i], i != 0);
  }
  if (!obox) return kStatusOk;

  // The axes are only turned, without the factors, which show in the ranges alone.
  for (QvgVector3d& axis : axes) TransformVector(axis, axis);
  obox->Destroy();
  QV_RETURN_IF_FAILED(obox->SetAxis(axes[0], axes[1], axes[2]));
  // A negative factor turns an axis round, and uneven ones turn a box that lies askew: only the
  // corners tell the new ranges.
  for (int i = 0; i < 8 && !empty; ++i) obox->Set(corners[i]);
  return kStatusOk;
}

enum_QvStatus QvgTransform::GetMatrix(QvgMatrix& m) const {
  QV_RETURN_IF_FAILED(QvgAxis2Placement::GetMatrix(m));
  // The factors act before the placement, so each multiplies a whole column; the location in the
  // fourth stays.
  for (int column = 0; column < 3; ++column) {
    for (int row = 0; row < 3; ++row) {
      m(m.StartRowIndex() + row, m.StartColIndex() + column) *= m_scale[column];
    }
  }
  return kStatusOk;
}

enum_QvStatus QvgTransform::Transform(const QvgAxis2Placement& placement,
                                      const QvgVector3d* scale) {
  const QvgTransform next(placement, scale);
  if (next.IsIdentity()) return kStatusOk;  // not even rounding may move anything

  // The images of the canonical axes. No member changes until their lengths have been checked.
  QvgVector3d origin, columns[3] = {GetXDirection() * m_scale.x, GetYDirection() * m_scale.y,
                                    GetZDirection() * m_scale.z};
  next.TransformAnalyticPoint(GetLocation(), origin);
  for (QvgVector3d& column : columns) next.TransformAnalyticVector(column, column);

  QvgVector3d x = columns[0], z = columns[2];
  QV_RETURN_IF_FAILED(x.normalize());
  QV_RETURN_IF_FAILED(z.normalize());
  QvgVector3d y = z * x;
  QV_RETURN_IF_FAILED(y.normalize());
  QV_RETURN_IF_FAILED(Init(origin, x, y, /*fromZ=*/false));

  // A frame is always right-handed, so that a mirror has to live on in a factor.
  const double yLength = columns[1].length();
  // Factors (1, 1, -1) on the axes of space, doubled, give z = (0, 0, -1) and y = z * x = (0, -1,
  // 0). The second column (0, 2, 0) points against y, so the factors become (2, -2, 2).
  m_scale.set(columns[0].length(), columns[1].dot(y) < 0.0 ? -yLength : yLength,
              columns[2].length());
  return kStatusOk;
}

enum_QvStatus QvgTransform::Copy(QvgTransform*& out) const {
  return QvgGuarded([&] { out = new QvgTransform(*this); });
}
