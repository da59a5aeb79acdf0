#pragma once

#include "foundation/QvPtr.h"
#include "geometry/core/QvgAdditionalData.h"
#include "geometry/core/QvMemoryManageableObject.h"

class QvDeserialization;

/// Another object, hung on an entity or on a geometry.  Copies of the owner share it.
class QvPointerAttribute
    : public QvKind<QvPointerAttribute, QvgAdditionalData, kTypePointerAttribute> {
 public:
  QvPointerAttribute() = default;
  QvPointerAttribute(unsigned int identifier, QvMemoryManageableObject* object, bool copied,
                     bool serialized)
      : QvKind(identifier, copied, serialized), m_object(object) {}

  const QvPtr<QvMemoryManageableObject>& GetGenericAttribute() const { return m_object; }
  QvPointerAttribute* Clone() const override { return new QvPointerAttribute(*this); }

  /// From a file the object is an item.  1, or 0 with the reader's error set.
  int Deserialize(QvDeserialization* reader);

 private:
  QvPtr<QvMemoryManageableObject> m_object;
};
