#pragma once

#include "foundation/QvStatus.h"
#include "prc/model/QvStep.h"

class QvCoordinateSystem;
class QvProductOccurence;
class QvTransformation3d;

/// Names another entity, so that something can be said about it without touching it: the name,
/// the look or the place that it has below one occurrence, or that a filter selects it.
class QvStepEntityReference : public QvKind<QvStepEntityReference, QvStep, kTypeStepEntityReference,
                                            kPrcEntityReference> {
 public:
  QvStepEntityReference() = default;
  explicit QvStepEntityReference(QvStep* entity) : m_reference(entity) {}
  /// The copy has no placement of its own.
  QvStepEntityReference(const QvStepEntityReference& other)
      : QvKind(other), m_reference(other.m_reference) {}
  QvStepEntityReference& operator=(const QvStepEntityReference& other);

  /// The entity; null when the file's reference led nowhere.
  const QvPtr<QvStep>& Reference() const { return m_reference; }
  void SetReference(const QvPtr<QvStep>& entity) { m_reference = entity; }

  /// Where the entity stands instead of its own place; an entry of the session's table, or null.
  const QvCoordinateSystem* CoordinateSystem() const { return m_coordinateSystem; }
  void SetCoordinateSystemPointer(const QvCoordinateSystem* system) { m_coordinateSystem = system; }
  /// The same for one that the session does not have yet.
  void AddCoordinateSystem(const QvPtr<QvCoordinateSystem>& system);
  /// See QvRepresentationItem.
  enum_QvStatus Transform(const QvTransformation3d& transformation);

  /// Lets go of everything that the reference names.  The model does this when it dies, since
  /// references can close rings.
  virtual void Cut() { m_reference = nullptr; }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 protected:
  /// The record without the user data at its end.
  int DeserializeContent2(QvDeserialization* reader);

 private:
  QvPtr<QvStep> m_reference;
  const QvCoordinateSystem* m_coordinateSystem = nullptr;
};

/// A reference that also tells in which occurrence the entity is meant: a face of one wheel, not
/// of all four.
class QvStepExtendedEntityReference
    : public QvKind<QvStepExtendedEntityReference, QvStepEntityReference,
                    kTypeStepExtendedEntityReference, 0> {
 public:
  QvStepExtendedEntityReference();
  QvStepExtendedEntityReference(QvStep* entity, QvProductOccurence* target);
  ~QvStepExtendedEntityReference() override;

  const QvPtr<QvProductOccurence>& TargetProductOccurence() const { return m_target; }
  void SetTargetProductOccurence(const QvPtr<QvProductOccurence>& target) { m_target = target; }

  // See QvStepEntityReference.
  void Cut() override;
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvPtr<QvProductOccurence> m_target;
};
