#pragma once

#include "foundation/QvPtr.h"
#include "geometry/core/QvgTransform.h"

class QvDeserialization;

/// A plane without bounds: that of the X and Y axes of its placement.
class QvStoredPlane : public QvgCountedObject {
 public:
  QvStoredPlane() = default;
  explicit QvStoredPlane(const QvgAxis2Placement& placement) : m_transform(placement) {}

  const QvgAxis2Placement& Placement() const { return m_transform; }

  /// Reads a surface with its type code.  `plane` stays null where the file has none, and for a
  /// surface of a newer kind that the file's schema stepped over.  1, or 0 with the reader's error
  /// set: also for the other kinds of surface, which come with exact geometry.
  static int DeserializeSurface2(QvDeserialization* reader, QvPtr<QvStoredPlane>& plane);

 private:
  int Deserialize2(QvDeserialization* reader);

  QvgTransform m_transform;
};
