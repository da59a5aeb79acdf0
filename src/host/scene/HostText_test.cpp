/*
 * Tries the text conversions at their edges: UTF-8 of each length, damaged bytes, buffers a little
 * too small, and characters that the locale cannot convert. The tests on the fixture switch
 * LC_CTYPE to C.UTF-8 and back, since AtoW, WtoA and their kin follow it; the others leave the
 * locale alone. Trimming and comparing are checked at the end.
 */
#include "host/scene/HostText.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

TEST(HostText, WritesAndReadsEveryLengthOfUTF8) {
  // 0x7F and 0x80 lie on the two sides of the step from one byte to two. The last two values are
  // beyond Unicode and need a wchar_t of 32 bits.
  const struct {
    wchar_t value;
    std::string bytes;
  } cases[] = {
      {0x7F, "\x7F"},
      {0x80, "\xC2\x80"},
      {0xE9, "\xC3\xA9"},
      {0x800, "\xE0\xA0\x80"},
      {0x10FFFF, "\xF4\x8F\xBF\xBF"},
      {0x200000, "\xF8\x88\x80\x80\x80"},
      {0x7FFFFFFF, "\xFD\xBF\xBF\xBF\xBF\xBF"},
  };
  for (const auto& c : cases) {
    char bytes[6];
    // Fatal, because the next check reads that many bytes from the buffer.
    ASSERT_EQ(static_cast<int>(c.bytes.size()), WideCharToUTF8(c.value, bytes));
    EXPECT_EQ(c.bytes, std::string(bytes, c.bytes.size()));
    wchar_t value = 0;
    EXPECT_EQ(static_cast<int>(c.bytes.size()), UTF8ToWideChar(c.bytes.c_str(), value));
    EXPECT_EQ(c.value, value);
  }
}

TEST(HostText, ReadsDamagedUTF8WithinItsBytes) {
  const std::string whole =
      "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80\xF8\x88\x80\x80\x80\xFC\x84\x80\x80\x80\x80";
  for (std::size_t size = 0; size <= whole.size(); ++size) {
    // A buffer of exactly the size, so that the address sanitizer sees any byte read beyond.
    const std::unique_ptr<char[]> cut(new char[size + 1]);
    std::memcpy(cut.get(), whole.data(), size);
    cut[size] = 0;
    std::vector<wchar_t> text(size + 1);
    const int length = UTF8ToWideString(cut.get(), text.data());
    // The whole text has six characters of 1 to 6 bytes, 21 bytes in all. A cut one still counts
    // as one, so no shorter piece gives more.
    EXPECT_LE(length, 6);
    EXPECT_EQ(0, text[length]);
  }

  wchar_t text[4];
  // 0xFE and 0xFF take one byte each, and 0xC3 is cut by the terminator: three times -1.
  EXPECT_EQ(3, UTF8ToWideString("\xFE\xFF\xC3", text));
  EXPECT_EQ(std::wstring(3, static_cast<wchar_t>(-1)), text);
  EXPECT_EQ(2, UTF8ToWideString("abcd", text, 2));
  EXPECT_STREQ(L"ab", text);
}

TEST(HostText, CutsBetweenCharacters) {
  char bytes[8];
  // Returns the 4 bytes that the whole text needs, although two letters and a terminator are
  // written.
  EXPECT_EQ(4, Wide16toUTF8String(L"abc", bytes, 3));
  EXPECT_STREQ("ab", bytes);
  EXPECT_EQ(5, Wide16toUTF8String(L"a\xE9" L"b", bytes, 3));   // nothing after what does not fit
  EXPECT_STREQ("a", bytes);
  EXPECT_EQ(5, Wide16toUTF8String(L"a\xE9" L"b", nullptr, 0));

  wchar_t wide[4];
  EXPECT_EQ(wide, strcpynW(wide, L"abc", 3));
  EXPECT_STREQ(L"ab", wide);
  EXPECT_EQ(wide, strcatW(wide, L"x"));
  EXPECT_STREQ(L"abx", wide);
  EXPECT_STREQ(L"", strcpynW(wide, L"abc", 1));
  EXPECT_EQ(nullptr, strcpynW(wide, L"abc", 0));
}

class HostTextInLocale : public testing::Test {
 protected:
  // Where the system lacks this locale, the failure ends the test before its body runs.
  void SetUp() override { ASSERT_NE(nullptr, std::setlocale(LC_CTYPE, "C.UTF-8")); }
  void TearDown() override { std::setlocale(LC_CTYPE, before_.c_str()); }

 private:
  // Read before SetUp changes the locale, and kept as a string because a later setlocale may
  // overwrite the text it returned.
  const std::string before_ = std::setlocale(LC_CTYPE, nullptr);
};

TEST_F(HostTextInLocale, CutsLongTextsAndTerminatesThem) {
  // The lengths lie around 1023, the most that fits beside the terminator.
  for (const std::size_t size : {1022, 1023, 1024, 1025}) {
    const std::size_t expected = std::min<std::size_t>(size, 1023);
    wchar_t wide[kLocaleTextSize];
    EXPECT_EQ(expected, AtoW(std::string(size, 'x').c_str(), wide));
    EXPECT_EQ(std::wstring(expected, L'x'), wide);
    char narrow[kLocaleTextSize];
    EXPECT_EQ(expected, WtoA(std::wstring(size, L'x').c_str(), narrow));
    EXPECT_EQ(std::string(expected, 'x'), narrow);
  }
  // 512 characters of two bytes: the last one does not fit whole.
  char narrow[kLocaleTextSize];
  // They need 1024 bytes and 1023 are free, so 511 characters are written.
  EXPECT_EQ(1022u, WtoA(std::wstring(512, L'\xE9').c_str(), narrow));

  // The result is the size passed in, not the 3 bytes written.
  EXPECT_EQ(4, WtoAex(L"a\xE9\xE9", narrow, 4));
  EXPECT_STREQ("a\xC3\xA9", narrow);
  const std::unique_ptr<char[]> copy(NewStrA(L"a\xE9\xE9"));
  EXPECT_STREQ("a\xC3\xA9\xC3\xA9", copy.get());
  EXPECT_EQ(5, WidetoUTF8String(L"a\xE9\xE9", nullptr, 0));
  // A size of 4 is passed on as 3, which leaves two bytes for text: the 'a' fits, but the pair
  // after it does not.
  EXPECT_EQ(3, WidetoUTF8String(L"a\xE9\xE9", narrow, 4));
  EXPECT_STREQ("a", narrow);
}

TEST_F(HostTextInLocale, KeepsWhatStandsBeforeAnUnconvertibleCharacter) {
  wchar_t wide[kLocaleTextSize];
  // The last byte starts a pair that never ends, which counts as unconvertible.
  EXPECT_EQ(static_cast<std::size_t>(-1), AtoW("ab\xC3", wide));
  EXPECT_STREQ(L"ab", wide);
  char narrow[kLocaleTextSize];
  const std::wstring text = std::wstring(L"ab") + static_cast<wchar_t>(-1);
  EXPECT_EQ(static_cast<std::size_t>(-1), WtoA(text.c_str(), narrow));
  EXPECT_STREQ("ab", narrow);
}

TEST(HostText, ComparesWideTextsWithoutCase) {
  EXPECT_EQ(0, my_wcscasecmp(L"Abc", L"aBC"));
  EXPECT_EQ(-1, my_wcscasecmp(L"ab", L"abc"));
  EXPECT_EQ(1, my_wcscasecmp(L"abd", L"ABC"));
  EXPECT_EQ(1, my_wcscasecmp(L"a", L""));
  EXPECT_EQ(0, my_wcsncasecmp(L"abcX", L"ABCy", 3));
  // A limit beyond both texts does not matter, as the shorter one ends the comparison.
  EXPECT_EQ(-1, my_wcsncasecmp(L"ab", L"abc", 5));
}

TEST(HostText, TrimsBothEnds) {
  for (const wchar_t* text : {L"a b", L" \ta b", L"a b\t ", L"  a b  "}) {
    wchar_t buffer[16];
    EXPECT_STREQ(L"a b", AllTrim(strcpyW(buffer, text)));
  }
  wchar_t blank[] = L" \t ";
  EXPECT_STREQ(L"", AllTrim(blank));
}
