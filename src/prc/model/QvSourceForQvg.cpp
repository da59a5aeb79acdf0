/*
 * Attaches a source to a shape as additional data under one fixed identifier, and finds or removes
 * it there.
 */
#include "prc/model/QvSourceForQvg.h"

#include "prc/model/QvPointerAttribute.h"

// Setting, finding and removing must agree on this number, or a source would be lost to the
// others.
constexpr unsigned int kSourceIdentifier = 10000;

void qvstep_SetSourceAsAdditionalData(QvgObjectWithAdditionalData& owner, QvSourceForQvg* source) {
  qvstep_SetAsAdditionalData(owner, kSourceIdentifier, source);
}

QvSourceForQvg* qvstep_GetSourceAsAdditionalData(const QvgObjectWithAdditionalData& owner) {
  // A file may have stored an item under this identifier.
  return dynamic_cast<QvSourceForQvg*>(qvstep_GetAsAdditionalData(owner, kSourceIdentifier));
}

void qvstep_RemoveSourceAsAdditionalData(QvgObjectWithAdditionalData& owner) {
  qvstep_RemoveAsAdditionalData(owner, kSourceIdentifier);
}
