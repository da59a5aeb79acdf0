#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvString.h"
#include "prc/reading/QvUniqueIdForPdf.h"

/// The unique names of entities: the name, ".", and the text form of the identifier, as
/// QvDeserializationHelper::GetNameFromIdentifier makes them.
namespace QvUniqueNameForPdf {

/// `name` followed by the identifier that ends `other`; empty when either has none to give.
QvString BuildCompoundName(const QvString& name, const QvString& other);

/// Appends the identifier that ends a unique name to `ids`; of a compound name it is the first.
/// With `prefix` the name before it is given too.  1, or 0 when the name ends with none.
int RetrieveIdsFromUniqueName(const QvString& name, QvSArray<QvUniqueIdForPdf>& ids,
                              QvString* prefix = nullptr);

}  // namespace QvUniqueNameForPdf
