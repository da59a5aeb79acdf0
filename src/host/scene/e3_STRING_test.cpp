#include "host/scene/e3_STRING.h"

#include <gtest/gtest.h>

TEST(e3_STRING, IsEqualToNoTextWhileEmpty) {
  e3_STRING name(L"wheel");
  EXPECT_EQ(5, name.Length());
  EXPECT_TRUE(name == L"wheel");
  EXPECT_FALSE(name == L"Wheel");
  name.Set(name.GetBuffer() + 3);
  EXPECT_TRUE(name == L"el");
  name.Set(L"");
  EXPECT_EQ(nullptr, name.GetBuffer());
  EXPECT_FALSE(name == L"");
  EXPECT_FALSE(name == nullptr);
}
