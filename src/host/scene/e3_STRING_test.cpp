/*
 * Checks how e3_STRING sets, joins, compares, copies out and reads numbers, with the empty string
 * tried beside filled ones throughout.
 */
#include "host/scene/e3_STRING.h"

#include <gtest/gtest.h>

TEST(e3_STRING, IsEqualToNoTextWhileEmpty) {
  e3_STRING name(L"wheel");
  EXPECT_EQ(5, name.Length());
  EXPECT_TRUE(name == L"wheel");
  EXPECT_FALSE(name == L"Wheel");
  // The new text lies within the block that Set replaces: three characters into "wheel" leaves
  // "el".
  name.Set(name.GetBuffer() + 3);
  EXPECT_TRUE(name == L"el");
  name.Set(L"");
  EXPECT_EQ(nullptr, name.GetBuffer());
  EXPECT_FALSE(name == L"");
  EXPECT_FALSE(name == nullptr);
}

TEST(e3_STRING, GrowsAndCompares) {
  e3_STRING name;
  EXPECT_FALSE(name.Add(L'\0'));
  EXPECT_TRUE(name.Add(L'a'));
  EXPECT_TRUE(name.Add(name) && name.Add("b") && name.Add(L""));
  EXPECT_TRUE(name == L"aab");
  EXPECT_EQ(0, name.CompareNoCase(e3_STRING(L"AAB")));
  EXPECT_NE(0, name.Compare(e3_STRING()));
  EXPECT_EQ(0, e3_STRING().Compare(e3_STRING()));

  wchar_t wide[3];
  // Room for three takes two characters and a terminator, so "aab" is cut to "aa".
  EXPECT_EQ(2, name.Get(wide, 3));
  EXPECT_STREQ(L"aa", wide);
  char narrow[4];
  EXPECT_EQ(4, name.Get(narrow, 4));
  EXPECT_STREQ("aab", narrow);
  EXPECT_EQ(0, e3_STRING().Get(narrow, 4));
  EXPECT_STREQ("", narrow);
}

TEST(e3_STRING, ReadsNumbers) {
  const struct {
    const wchar_t* text;
    bool numeric, failed;
    int whole;
    double real;
  } cases[] = {
      {L"0123", true, false, 123, 123}, {L" 42abc", false, false, 42, 42},
      {L"1.5", false, false, 1, 1.5},   {L"", false, true, 0, 0},
  };
  for (const auto& c : cases) {
    const e3_STRING text(c.text);
    // Starts as the opposite of the expected flag, so a ToInt that never writes it fails the check
    // below.
    bool failed = !c.failed;
    EXPECT_EQ(c.numeric, text.IsNumeric());
    EXPECT_EQ(c.whole, text.ToInt(&failed));
    EXPECT_EQ(c.failed, failed);
    EXPECT_EQ(c.real, text.ToFloat());
  }
}
