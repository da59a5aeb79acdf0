#include "prc/model/QvCoordinateSystem.h"

#include "foundation/QvMatrix.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"

QvCoordinateSystem::QvCoordinateSystem() = default;
QvCoordinateSystem::QvCoordinateSystem(const QvPtr<QvTransformation3d>& axisSet)
    : m_axisSet(axisSet) {}
QvCoordinateSystem::QvCoordinateSystem(const QvCoordinateSystem& other) = default;
QvCoordinateSystem::~QvCoordinateSystem() = default;

enum_QvStatus QvCoordinateSystem::GetGlobalMatrix(QvMatrix& matrix) const {
  matrix = QvMatrix();
  // A loop, since a file may put a million frames into each other.
  for (const QvCoordinateSystem* frame = this; frame; frame = frame->CoordinateSystem()) {
    if (!frame->m_axisSet) continue;
    QvMatrix place;
    const enum_QvStatus status = frame->m_axisSet->GetMatrix(place);
    if (QvFailed(status)) return status;
    place *= matrix;
    matrix = place;
  }
  return kStatusOk;
}

int QvCoordinateSystem::MovePlace(const QvCoordinateSystem*& place,
                                  const QvTransformation3d& transformation) {
  const auto* cartesian = QvCast<QvCartesianTransformation3d>(&transformation);
  if (cartesian && cartesian->IsIdentity()) return 0;
  const QvPtr<QvCoordinateSystem> moved = place ? place->Clone() : new QvCoordinateSystem;
  const int status = moved->Transform(transformation);
  if (status != 0) return status;
  thepStepSession->InsertCoordSystem(moved);
  place = moved;
  return 0;
}

int QvCoordinateSystem::Transform(const QvTransformation3d& transformation) {
  m_axisSet = m_axisSet ? m_axisSet->CreateByMultiply(transformation)
                        : QvPtr<QvTransformation3d>(transformation.Clone());
  return m_axisSet ? 0 : kStatusSevere;
}

int QvCoordinateSystem::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader)) return 0;
  if (!reader->DeserializeTransformation3d(m_axisSet)) return 0;
  return reader->EndRecord(kPrcCoordinateSystem, QvDeserialization::kUserDataRequired);
}
