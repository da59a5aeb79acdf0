/*
 * Holds the answers for kinds that have no parts and cannot be moved, the rules for the byte that
 * stores the extend type and the extension bit together, and a recursive count of uses.
 */
#include "geometry/shape/QvgGeometry.h"

#include <cstdint>

#include "foundation/QvMapPtrToPtr.h"

enum_QvStatus QvgGeometry::Transform(const QvgAxis2Placement&, const QvgVector3d*) {
  return QvReported(kStatusSevere);
}

enum_QvStatus QvgGeometry::GetSubGeometry(QvTArray<const QvgGeometry*>&) const {
  return kStatusOk;
}

enum_QvStatus QvgGeometry::SetExtendType(EQvgExtendType type) {
  const EQvgExtendType present = GetExtendType();
  if (present != kExtendNone && present != type) return kStatusInvalidInput;
  m_flags = type;
  return kStatusOk;
}

enum_QvStatus QvgGeometry::SetCanBeEvaluatedOnExtended(bool can) {
  if (GetExtendType() == kExtendNone) return kStatusSevere;
  m_flags = can ? m_flags | kOnExtension : m_flags & ~kOnExtension;
  return kStatusOk;
}

enum_QvStatus QvgGeometry::AddGeometryInNbRefMap(QvMapPtrToPtr& uses) const {
  void*& count = uses[this];
  // The pointer is used as a number, and a new key has to start at null, which reads as 0. A part
  // listed twice by one parent ends at 2.
  count = reinterpret_cast<void*>(reinterpret_cast<std::uintptr_t>(count) + 1);

  QvTArray<const QvgGeometry*> parts;
  enum_QvStatus status = GetSubGeometry(parts);
  for (const QvgGeometry* part : parts) {
    if (!QvFailed(status) && part) status = part->AddGeometryInNbRefMap(uses);
  }
  return QvReported(status);
}
