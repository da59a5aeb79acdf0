#pragma once

#include "foundation/QvPtr.h"
#include "geometry/core/QvgAdditionalData.h"
#include "geometry/core/QvMemoryManageableObject.h"

class QvDeserialization;

// Additional data that hang an object on an entity or on a geometry, without a field for it:
//
//     qvstep_SetAsAdditionalData(*entity, kMyIdentifier, object);
//     QvMemoryManageableObject* found = qvstep_GetAsAdditionalData(*entity, kMyIdentifier);

/// Shares the object with other holders, and with the copies of its owner.
class QvPointerAttribute
    : public QvKind<QvPointerAttribute, QvgAdditionalData, kTypePointerAttribute> {
 public:
  QvPointerAttribute() = default;
  QvPointerAttribute(unsigned int identifier, QvMemoryManageableObject* object, bool copied,
                     bool serialized)
      : QvKind(identifier, copied, serialized), m_object(object) {}

  const QvPtr<QvMemoryManageableObject>& GetGenericAttribute() const { return m_object; }
  void SetValue(QvMemoryManageableObject* object) { m_object = object; }
  QvPointerAttribute* Clone() const override { return new QvPointerAttribute(*this); }

  /// From a file the object is an item.  1, or 0 with the reader's error set.
  int Deserialize(QvDeserialization* reader);

 private:
  QvPtr<QvMemoryManageableObject> m_object;
};

/// Has the object for itself.  Of one that somebody holds, and for a copied owner, it takes a copy:
/// representation items can be copied, anything else becomes null.
class QvPHasAttribute : public QvKind<QvPHasAttribute, QvgAdditionalData, kTypePHasAttribute> {
 public:
  QvPHasAttribute() = default;
  QvPHasAttribute(unsigned int identifier, QvMemoryManageableObject* object, bool copied,
                  bool serialized)
      : QvKind(identifier, copied, serialized) {
    SetValue(object);
  }
  QvPHasAttribute(const QvPHasAttribute& other) : QvKind(other) { SetValue(other.m_object); }
  QvPHasAttribute& operator=(const QvPHasAttribute&) = delete;

  const QvPtr<QvMemoryManageableObject>& GetGenericAttribute() const { return m_object; }
  void SetValue(QvMemoryManageableObject* object);

  // See QvgAdditionalData.
  QvPHasAttribute* Clone() const override { return new QvPHasAttribute(*this); }

  /// Files say whether there is an object, but don't hold it.  1, or 0 with the reader's error set.
  int Deserialize(QvDeserialization* reader);

 private:
  QvPtr<QvMemoryManageableObject> m_object;
};

/// Shares `object` with `owner`, in place of the record with that identifier, if there is one.
void qvstep_SetAsAdditionalData(QvgObjectWithAdditionalData& owner, unsigned int identifier,
                                QvMemoryManageableObject* object);
/// Null when there is none, or another kind of record.
QvMemoryManageableObject* qvstep_GetAsAdditionalData(const QvgObjectWithAdditionalData& owner,
                                                     unsigned int identifier);
void qvstep_RemoveAsAdditionalData(QvgObjectWithAdditionalData& owner, unsigned int identifier);
