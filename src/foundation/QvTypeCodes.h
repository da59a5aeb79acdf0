#pragma once

// The run-time type code of every class that has one, for GetType, IsKindOf and the checked
// casts: IsKindOf(kTypeStep), not IsKindOf(1000041).  A class states its code with QvKind
// (foundation/QvgCountedObject.h).

constexpr unsigned int kTypeObjectWithAdditionalData = 0;
constexpr unsigned int kTypeAdditionalData = 12070;
constexpr unsigned int kTypeAdditionalDataBaseTypes = 12073;

constexpr unsigned int kTypeMemoryManageableObject = 1000040;
