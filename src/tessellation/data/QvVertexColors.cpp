#include "tessellation/data/QvVertexColors.h"

#include <climits>
#include <cstring>

#include "prc/reading/QvDeserialization.h"

// Unpacks colours in which a bit before each one but the first can say that it repeats its
// predecessor.
int gDeserializationRGBA(QvDeserialization& reader, unsigned char flags, unsigned int components,
                         std::uint64_t count, QvTArray<unsigned char>& colors) {
  // Keeps 1 + count * components within an int, dividing so that the test can't overflow;
  // components must not be 0.
  if (count > (INT_MAX - 1) / components) return reader.Fail();
  colors.SetSize(static_cast<int>(1 + count * components));
  unsigned char* color = colors.begin();
  *color++ = flags;
  for (std::uint64_t i = 0; i < count; ++i, color += components) {
    bool repeated = false;
    if (i > 0 && !reader.Read(repeated)) return 0;
    if (repeated) {
      std::memcpy(color, color - components, components);
      continue;
    }
    unsigned int bits = 0;
    if (!reader.get_bits(8 * components, &bits)) return reader.Fail();
    // The last component is in the lowest byte: 0x112233 becomes 0x11, 0x22, 0x33.
    for (unsigned int c = components; c-- > 0; bits >>= 8) {
      color[c] = static_cast<unsigned char>(bits);
    }
  }
  return 1;
}
