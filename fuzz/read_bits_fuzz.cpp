// Any bytes, read as numbers of every kind: from memory, and as compressed blocks of a device.
#include <cstddef>
#include <cstdint>

#include "prc/reading/QvgDeserialization.h"
#include "prc/reading/QvgSchemaMap.h"

// The first bytes choose what is read, in turn.
static void ReadAll(QvgDeserialization& reader, const std::uint8_t* choice, std::size_t count) {
  unsigned int number = 0;
  int integer = 0;
  char character = 0;
  double real = 0.0;
  bool isRead = true;
  // Ends only when a read fails, so the input is read until it runs out or is refused.
  for (std::size_t i = 0; isRead; ++i) {
    // Without choices each step reads a single bit, and the remainder by zero is avoided.
    const std::uint8_t chosen = count == 0 ? 0 : choice[i % count];
    switch (chosen % 8) {
      // The upper five bits give the width, from 1 to 32: a choice of 16 reads 3 bits.
      case 0: isRead = reader.get_bits(1 + chosen / 8, &number); break;
      case 1: isRead = reader.get_unsigned_integer(&number); break;
      case 2: isRead = reader.get_integer(&integer); break;
      case 3: isRead = reader.get_character(&character); break;
      case 4: isRead = reader.get_double(&real); break;
      case 5: isRead = reader.get_loose_double(&real); break;
      case 6: isRead = reader.get_id(&number); break;
      case 7: isRead = QvgSchemaMap().Deserialize2(&reader); break;
    }
    // 0xFF is also case 7, so the flush follows a schema map that was just tried.
    if (chosen == 0xFF) reader.Flush();
  }
  if (reader.LastError() == kReadErrorNone) __builtin_trap();  // every failure has a cause
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  // Up to eight bytes are choices and are not read as data; a shorter input leaves nothing to
  // read.
  const std::size_t choices = size < 8 ? size : 8;
  const std::uint8_t* rest = data + choices;
  const unsigned int restSize = static_cast<unsigned int>(size - choices);

  QvgDeserialization memory(rest, restSize);
  ReadAll(memory, data, choices);

  const QvTArray<unsigned char> bytes(restSize, rest);
  QvReadStreamDeviceBuffer device(&bytes);
  QvgDeserialization blocks(device);
  // An odd size puts the extra byte in the second block: 7 becomes 3 and 4.
  const unsigned int sizes[] = {restSize / 2, restSize - restSize / 2};
  blocks.SetBlockSizesAndOffset(0, QvTArray<unsigned int>(2, sizes));
  ReadAll(blocks, data, choices);
  return 0;
}
