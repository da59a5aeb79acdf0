/*
 * Checks that equal keys are entered once, that the order goes by style, then size, then
 * attributes, and that absent keys are not found.
 */
#include "prc/reading/QvArrayOfFontKeysSameFont.h"

#include <gtest/gtest.h>

TEST(QvArrayOfFontKeysSameFont, KeepsEachKeyOnceAndSorted) {
  const auto key = [](int style, int size, signed char attributes) {
    QvFontKey made(/*family=*/0, style, size);
    made.SetAttributes(attributes);
    return made;
  };
  QvArrayOfFontKeysSameFont keys;
  EXPECT_EQ(1, keys.AddFontKeyUsed(key(1, 2, 3)));
  EXPECT_EQ(1, keys.AddFontKeyUsed(key(1, 2, -3)));
  EXPECT_EQ(1, keys.AddFontKeyUsed(key(0, 9, 9)));
  EXPECT_EQ(1, keys.AddFontKeyUsed(key(1, 3, 0)));
  EXPECT_EQ(0, keys.AddFontKeyUsed(key(1, 2, 3)));
  EXPECT_EQ(4u, keys.FontKeys().size());
  // The sorted order is (0, 9, 9), (1, 2, -3), (1, 2, 3), (1, 3, 0): attributes compare as signed
  // numbers.
  EXPECT_EQ(0, keys.FindFontKeyIndex(key(0, 9, 9)));
  EXPECT_EQ(1, keys.FindFontKeyIndex(key(1, 2, -3)));
  EXPECT_EQ(2, keys.FindFontKeyIndex(key(1, 2, 3)));
  EXPECT_EQ(3, keys.FindFontKeyIndex(key(1, 3, 0)));
  // These would stand before the first key, between two keys and past the last.
  for (const QvFontKey& missing : {key(0, 0, 0), key(1, 2, 0), key(2, 0, 0)}) {
    EXPECT_EQ(-1, keys.FindFontKeyIndex(missing));
  }
}
