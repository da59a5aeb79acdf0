#pragma once

#include "foundation/QvPtr.h"

class QvBody;
class QvDeserialization;
class QvTopoContext;
class QvTopoItem;

// The records of topology, as far as a context needs them; what stands inside bodies is read by
// QvDeserialization::DeserializePtrTopology.  Each answers 1, or 0 with the reader's error set.

/// The values of a context, behind its type code.
int QvReadTopoContext(QvDeserialization& reader, QvTopoContext& context);

/// One of a context's bodies, with its type code.  Null where the file has none.
int QvReadBodyOfContext(QvDeserialization& reader, QvPtr<QvBody>& body);

/// What all items begin with: attributes, a name and an identifier, for those that have any.
int QvReadTopoItem(QvDeserialization& reader, QvTopoItem& item);
