/*
 * Hangs a target on an object as additional data. Setting, finding and removing must use the same
 * identifier, and an item of another type found under it counts as no target.
 */
#include "prc/model/QvTarget.h"

#include "prc/model/QvPointerAttribute.h"

constexpr unsigned int kTargetIdentifier = 10001;

void qvstep_SetTargetAsAdditionalData(QvgObjectWithAdditionalData& owner, QvTarget* target) {
  qvstep_SetAsAdditionalData(owner, kTargetIdentifier, target);
}

QvTarget* qvstep_GetTargetAsAdditionalData(const QvgObjectWithAdditionalData& owner) {
  // A file may have stored an item under this identifier.
  return dynamic_cast<QvTarget*>(qvstep_GetAsAdditionalData(owner, kTargetIdentifier));
}

void qvstep_RemoveTargetAsAdditionalData(QvgObjectWithAdditionalData& owner) {
  qvstep_RemoveAsAdditionalData(owner, kTargetIdentifier);
}
