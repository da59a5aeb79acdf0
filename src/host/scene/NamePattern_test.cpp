/*
 * Runs single patterns from a table, then lists, and then a pattern whose many stars would take
 * far too long without the memory of failed places.
 */
#include "host/scene/NamePattern.h"

#include <gtest/gtest.h>

#include <string>

TEST(NamePattern, MatchesNames) {
  const struct {
    const wchar_t* pattern;
    const wchar_t* name;
    bool matches;
  } cases[] = {
      {L"*.txt", L"A.TXT", true},    {L"*.txt", L"a.txt.bak", false}, {L"*.txt", L"a.b.txt", true},
      {L"*.*", L"abc", true},        {L"*.", L"abc", true},           {L"*.", L"a.b", false},
      {L"a?c", L"ABC", true},        {L"a?c", L"ac", false},          {L"[a-c]x", L"bx", true},
      {L"[a-c]x", L"dx", false},     {L"[a-]x", L"-x", true},         {L"[]x", L"x", false},
      {L"[x", L"[X", true},          {L"abc.", L"abc", true},         {L"*", L"", true},
      {L"a*", L"a", true},           {L"a*b*c", L"a1b2b3c", true},    {L"a*b*c", L"a1c2b", false},
      {L"", L"", true},              {L"", L"a", false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(c.matches, CmpNameExW(c.pattern, c.name))
        << testing::PrintToString(c.pattern) << " " << testing::PrintToString(c.name);
  }
  EXPECT_TRUE(CmpPatternAndName(L"*.prc;*.txt", L"x.TXT"));
  EXPECT_FALSE(CmpPatternAndName(L"*.prc;*.txt", L"x.doc"));
  // An empty pattern would match the empty name, so this shows that none is tried after the last
  // comma.
  EXPECT_FALSE(CmpPatternAndName(L"a,", L""));
}

// Trying every way to share the name between the stars would outlast the sun.
TEST(NamePattern, EndsWithManyStars) {
  std::wstring pattern;
  for (int i = 0; i < 100; ++i) pattern += L"*a";
  // The name has no "b", so the rest after each star fails everywhere; tried once at each place,
  // that is about 100 times 1000 attempts.
  EXPECT_FALSE(CmpNameExW((pattern + L"b").c_str(), std::wstring(1000, L'a').c_str()));
  EXPECT_TRUE(CmpNameExW(pattern.c_str(), std::wstring(1000, L'a').c_str()));
}
