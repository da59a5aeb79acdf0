#pragma once

#include "foundation/QvPtr.h"
#include "geometry/core/QvgAdditionalData.h"
#include "prc/model/QvModellerAttribute.h"

/// The attributes of an entity, as the additional data that holds them.
class QvArrayOfModellerAttributes : public QvKind<QvArrayOfModellerAttributes, QvgAdditionalData,
                                                  kTypeArrayOfModellerAttributes> {
 public:
  static constexpr unsigned int kIdentifier = 11000;

  QvArrayOfModellerAttributes() : QvKind(kIdentifier, /*copied=*/true, /*serialized=*/true) {}
  QvArrayOfModellerAttributes* Clone() const override {
    return new QvArrayOfModellerAttributes(*this);
  }

  QvSArray<QvModellerAttribute>& ModellerAttributes() { return m_attributes; }
  const QvSArray<QvModellerAttribute>& ModellerAttributes() const { return m_attributes; }

  /// Adds copies to `target`.  With `replaceSameTitle` an attribute that shows the same title is
  /// overwritten in its place.
  void CopyAttributes(QvSArray<QvModellerAttribute>& target, bool replaceSameTitle) const;

  /// Reads the block that starts every entity's record; null where it is empty.
  static int DeserializeBlock(QvDeserialization* reader,
                              QvPtr<QvArrayOfModellerAttributes>& attributes);

 private:
  QvSArray<QvModellerAttribute> m_attributes;
};
