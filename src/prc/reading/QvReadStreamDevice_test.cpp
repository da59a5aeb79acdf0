/*
 * Checks that a source which refuses each seek can still tell its length and be read from any
 * place, once a seek to the end has drawn it into memory.
 */
#include "prc/reading/QvReadStreamDevice.h"

#include <gtest/gtest.h>

#include <algorithm>

// A source that only goes forward.
TEST(QvReadStreamDevice, TellsHowMuchThereIsWithoutAnEnd) {
  constexpr long long kSize = 200000;
  long long next = 0;  // each byte is its own place
  const auto seek = [](long long, ESeekOrigin, void*) { return -1; };
  const auto tell = [](void* handle) { return *static_cast<long long*>(handle); };
  const auto read = [](std::size_t count, void* destination, void* handle) {
    long long& place = *static_cast<long long*>(handle);
    const std::size_t delivered = std::min<std::size_t>(count, kSize - place);
    for (std::size_t i = 0; i < delivered; ++i) {
      static_cast<unsigned char*>(destination)[i] = static_cast<unsigned char>(place++);
    }
    return delivered;
  };
  QvReadStreamDevice device(seek, tell, read, &next);
  device.Seek(0, kSeekFromEnd);
  EXPECT_EQ(kSize, device.Tell());
  EXPECT_EQ(0, device.Seek(100001, kSeekFromStart));
  unsigned char byte = 0;
  EXPECT_EQ(1u, device.Read(1, &byte));
  // A byte holds its place modulo 256, so place 100001 gives 161. The source itself is at its end
  // by now; the byte comes from the copy.
  EXPECT_EQ(100001 % 256, byte);
}
