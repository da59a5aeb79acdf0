/*
 * Takes one GUID through its narrow and wide text forms and back, then reads a text with missing
 * groups.
 */
#include "host/scene/e3_GUID.h"

#include <gtest/gtest.h>

#include <cstring>

TEST(e3_GUID, GoesThroughItsTextForm) {
  // No two bytes are equal, so a swapped pair would show.
  const unsigned char bytes[16] = {0x00, 0x11, 0x22, 0x33, 0x44, 0x55, 0x66, 0x77,
                                   0x88, 0x99, 0xAA, 0xBB, 0xCC, 0xDD, 0xEE, 0xFF};
  e3_GUID guid;
  std::memcpy(&guid, bytes, sizeof bytes);
  char text[e3_GUID::kTextSize];
  EXPECT_STREQ("{33221100-5544-7766-9988-AABBCCDDEEFF}", guid.ToStr(text));

  e3_GUID again;
  EXPECT_TRUE(again.FromStr(text));
  EXPECT_TRUE(guid == again);
  again.SetNull();
  EXPECT_TRUE(again.IsNull());
  EXPECT_TRUE(again.FromStr(L"{33221100-5544-7766-9988-AABBCCDDEEFF}"));
  EXPECT_TRUE(guid == again);

  // The object still holds the full GUID, so this also shows that missing groups are reset to 0.
  EXPECT_FALSE(again.FromStr("{123}"));
  e3_GUID expected;
  expected.a = 0x123;
  EXPECT_TRUE(again == expected);
}
