#pragma once

#include <cstdint>

#include "foundation/QvArrays.h"

class QvDeserialization;

/// Reads `count` colours of three or four bytes each, as faces and wires have them: `colors`
/// becomes the byte `flags`, then the colours.  1, or 0 with the reader's error set.
int gDeserializationRGBA(QvDeserialization& reader, unsigned char flags, unsigned int components,
                         std::uint64_t count, QvTArray<unsigned char>& colors);
