/*
 * Moves the triangles of a body in place and reads the body's record from a file. Both transforms
 * only make a matrix and leave the work to one method, which changes the shared points and
 * normals, so a second call adds to the first.
 */
#include "tessellation/data/QvPolyBrepModel.h"

#include "prc/graphics/QvTransformation3d.h"
#include "prc/reading/QvDeserialization.h"
#include "tessellation/data/Qv3DTessData.h"

enum_QvStatus QvPolyBrepModel::MakeTransform(const QvgAxis2Placement& placement, double scale) {
  QvMatrix matrix;
  placement.GetMatrix(matrix);
  matrix.SetTransfoScale(scale, scale, scale);
  return MovePoints(matrix);
}

enum_QvStatus QvPolyBrepModel::MakeGeneralTransform(
    const QvCartesianTransformation3d& transformation) {
  QvMatrix matrix;
  // A failure returns here, before any point has moved.
  QV_RETURN_IF_FAILED(transformation.GetMatrix(matrix));
  return MovePoints(matrix);
}

enum_QvStatus QvPolyBrepModel::MovePoints(const QvMatrix& matrix) {
  auto* const triangles = QvCast<Qv3DTessData>(BaseTessData());
  if (!triangles) return kStatusNullPointer;
  float* point = triangles->Coords().begin();
  // Three floats make a point; a remainder of one or two is left alone.
  for (unsigned int left = triangles->Coords().GetSize() / 3; left > 0; --left, point += 3) {
    matrix.TransformScaled(point[0], point[1], point[2]);
  }
  float* normal = triangles->Normals().begin();
  for (unsigned int left = triangles->Normals().GetSize() / 3; left > 0; --left, normal += 3) {
    // Normals are directions, which a shift of the body must not change, so they have a call of
    // their own.
    matrix.TransformScaledNT(normal[0], normal[1], normal[2]);
  }
  return kStatusOk;
}

int QvPolyBrepModel::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader)) return 0;
  bool isClosed = false;
  if (!reader->Read(isClosed)) return 0;
  m_oldType = isClosed ? kClosedBody : kOpenBody;
  return reader->EndRecord(kPrcPolyBrepModel, QvDeserialization::kUserDataTolerated);
}
