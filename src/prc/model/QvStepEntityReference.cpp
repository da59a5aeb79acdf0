/*
 * Copies, places, cuts and reads references to other entities. Both kinds of reference read their
 * common part through DeserializeContent2, and the extended kind then reads the occurrence that it
 * is meant in. An entity that is not at hand yet comes later through a callback, so a link can
 * still be null after a successful read.
 */
#include "prc/model/QvStepEntityReference.h"

#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"

// The placement is not assigned: this reference keeps the one it had, while a copy-constructed one
// starts with none.
QvStepEntityReference& QvStepEntityReference::operator=(const QvStepEntityReference& other) {
  if (&other == this) return *this;
  QvStep::operator=(other);
  m_reference = other.m_reference;
  return *this;
}

// The member is a raw pointer, and the session's table holds the system. Null enters nothing there
// and clears the placement.
void QvStepEntityReference::AddCoordinateSystem(const QvPtr<QvCoordinateSystem>& system) {
  thepStepSession->InsertCoordSystem(system);
  m_coordinateSystem = system;
}

enum_QvStatus QvStepEntityReference::Transform(const QvTransformation3d& transformation) {
  return QvCoordinateSystem::MovePlace(m_coordinateSystem, transformation);
}

int QvStepEntityReference::DeserializeContent2(QvDeserialization* reader) {
  if (!QvStep::Deserialize2(reader)) return 0;
  // Registered before the rest is read, so a reference whose record fails further on is still
  // known to the model, which can cut it.
  if (IsOwned()) {
    reader->Helper()->AddEntityByIdentifier(this);
    if (QvModelFile* model = reader->ModelFile()) model->AddReferenceToCut(this);
  }
  if (!reader->get_coordinate_system(m_coordinateSystem)) return 0;

  QvPtr<QvPRCAllBase> entity;
  // A late entity never replaces a reference that was set meanwhile, and one that is no QvStep
  // leaves it null.
  const auto link = [this](QvPRCAllBase& late) {
    if (!m_reference) m_reference = QvCast<QvStep>(&late);
  };
  if (!reader->DeserializeReference2(this, entity, link)) return 0;
  // No entity yet is no error, but one of the wrong kind fails the record.
  if (entity) {
    QvStep* step = QvCast<QvStep>(entity.Value());
    if (!step) return reader->Fail();
    m_reference = step;
  }
  return reader->CheckSchemaForNewData(kPrcEntityReference) ? 1 : reader->Fail();
}

int QvStepEntityReference::Deserialize2(QvDeserialization* reader) {
  return DeserializeContent2(reader) && reader->SkipUserData();
}

QvStepExtendedEntityReference::QvStepExtendedEntityReference() = default;
QvStepExtendedEntityReference::QvStepExtendedEntityReference(QvStep* entity,
                                                             QvProductOccurence* target)
    : QvKind(entity), m_target(target) {}
QvStepExtendedEntityReference::~QvStepExtendedEntityReference() = default;

void QvStepExtendedEntityReference::Cut() {
  QvStepEntityReference::Cut();
  m_target = nullptr;
}

int QvStepExtendedEntityReference::Deserialize2(QvDeserialization* reader) {
  if (!DeserializeContent2(reader)) return 0;
  QvPtr<QvPRCAllBase> target;
  const auto link = [this](QvPRCAllBase& late) { m_target = QvCast<QvProductOccurence>(&late); };
  if (!reader->DeserializeReference2(this, target, link)) return 0;
  m_target = QvCast<QvProductOccurence>(target.Value());
  return 1;
}
