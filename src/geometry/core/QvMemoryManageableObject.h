#pragma once

#include "geometry/core/QvgObjectWithAdditionalData.h"

/// The base of every entity of a file, and of whatever else entities attach to each other.
/// Classes without a type code of their own answer to this one's.
class QvMemoryManageableObject
    : public QvKindRoot<QvMemoryManageableObject, QvgObjectWithAdditionalData,
                        kTypeMemoryManageableObject> {};
