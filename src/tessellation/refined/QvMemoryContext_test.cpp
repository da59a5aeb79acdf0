/*
 * Checks that places come at multiples of 8, that blocks passed over still serve, and that Reset
 * begins again at the first block.
 */
#include "tessellation/refined/QvMemoryContext.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <cstring>

TEST(QvMemoryContext, HandsOutPlacesUntilItIsReset) {
  QvMemoryContext context(32);
  auto* const first = static_cast<unsigned char*>(context.New(9));
  EXPECT_EQ(first + 16, context.New(0)) << "places are multiples of 8 apart";
  EXPECT_EQ(first + 16, context.New(16)) << "the rest of the block fits exactly";

  // Blocks of 64 and 128 are too small.
  auto* const large = static_cast<unsigned char*>(context.New(200));
  std::memset(large, 1, 200);
  auto* const second = static_cast<unsigned char*>(context.New(40));
  EXPECT_TRUE(second < large || second >= large + 200);
  EXPECT_EQ(second + 40, context.New(24)) << "a block that was passed over still serves";

  context.Reset();
  // The first block holds exactly 32 bytes, so the 64 that follow find it full and fill the
  // second.
  EXPECT_EQ(first, context.New(32));
  EXPECT_EQ(second, context.New(64));
}

TEST(QvMemoryContext, GrowsFromNothing) {
  // The size 0 is raised to 1. The 3 bytes then pass the blocks of 1 and 2 and land in that of 4.
  QvMemoryContext context(0);
  for (const std::size_t size : {1, 3, 8, 1000}) {
    void* const place = context.New(size);
    EXPECT_EQ(0u, reinterpret_cast<std::uintptr_t>(place) % 8);
    std::memset(place, 1, size);
  }
}
