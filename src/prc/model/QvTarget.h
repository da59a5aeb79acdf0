#pragma once

#include "geometry/core/QvMemoryManageableObject.h"

/// What an entity or a shape can have as its target, and share with its copies.  No two are equal.
class QvTarget : public QvMemoryManageableObject {
 public:
  bool operator==(const QvTarget& other) const { return this == &other; }
  bool operator!=(const QvTarget& other) const { return this != &other; }
};

/// Replaces the target that `owner` carries, if there is one.
void qvstep_SetTargetAsAdditionalData(QvgObjectWithAdditionalData& owner, QvTarget* target);
/// Null when there is none.
QvTarget* qvstep_GetTargetAsAdditionalData(const QvgObjectWithAdditionalData& owner);
void qvstep_RemoveTargetAsAdditionalData(QvgObjectWithAdditionalData& owner);
