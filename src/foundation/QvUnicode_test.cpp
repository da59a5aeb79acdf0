/*
 * Checks the conversions against iconv over every Unicode scalar value, then at the edges: values
 * beyond Unicode, malformed UTF-8, halves of UTF-16 pairs, and null against empty. The error code
 * outlives a conversion, so the tests that look at it set it to 0 first.
 */
#include "foundation/QvUnicode.h"

#include <gtest/gtest.h>
#include <iconv.h>

#include <memory>
#include <string>

#include "foundation/QvString.h"

namespace {

// What the C library makes of a text, as an independent check.
std::string Iconv(const char* to, const std::wstring& text) {
  const iconv_t converter = iconv_open(to, "UTF-32LE");
  char* in = reinterpret_cast<char*>(const_cast<wchar_t*>(text.data()));
  std::size_t inLeft = text.size() * sizeof(wchar_t);
  // Each input character takes 4 bytes, and neither UTF-8 nor UTF-16 needs more for a scalar
  // value, so the output fits.
  std::string result(inLeft + 16, '\0');
  char* out = &result[0];
  std::size_t outLeft = result.size();
  // A result of 0 also means that no character was replaced by a substitute.
  EXPECT_EQ(0u, iconv(converter, &in, &inLeft, &out, &outLeft));
  iconv_close(converter);
  result.resize(result.size() - outLeft);
  return result;
}

std::string Encoded(unsigned int value) {
  char buffer[6];
  char* end = nullptr;
  EXPECT_EQ(0, g_ConvertCharacterUTF32ToUTF8(value, buffer, 6, &end));
  return std::string(buffer, end);
}

}  // namespace

TEST(QvUnicode, AgreesWithIconvOnEveryScalarValue) {
  std::wstring all;
  // Starts at 1 because zero would end the text, and leaves out the surrogates, which are no
  // scalar values.
  for (int c = 1; c <= 0x10FFFF; ++c) {
    if (c < 0xD800 || c > 0xDFFF) all += static_cast<wchar_t>(c);
  }
  const std::string utf8 = Iconv("UTF-8", all);
  const std::unique_ptr<char[]> ours(g_GetUTF8String(all.c_str()));
  EXPECT_TRUE(utf8 == ours.get());

  QvString back;
  g_CopyUTF8ToQVString(utf8.c_str(), back);
  EXPECT_TRUE(back == all.c_str());

  // The two extra bytes form the zero unit at which the UTF-16 reader stops.
  const std::string utf16 = Iconv("UTF-16LE", all) + std::string(2, '\0');
  // Without this, the text left from the UTF-8 half could let the last check pass by itself.
  back.Empty();
  g_CopyUTF16ToQVString(reinterpret_cast<const unsigned short*>(utf16.data()), back);
  EXPECT_TRUE(back == all.c_str());
}

TEST(QvUnicode, EncodesBeyondUnicode) {
  EXPECT_EQ("\xFC\x84\x80\x80\x80\x80", Encoded(0x4000000));
  EXPECT_EQ("\xFD\xBF\xBF\xBF\xBF\xBF", Encoded(0x7FFFFFFF));
  EXPECT_EQ("\xEF\xBF\xBD", Encoded(0xFFFFFFFF));

  // The character needs three bytes and gets room for two: the letters must survive, while `end`
  // still shows the length needed.
  char buffer[3] = {'a', 'b', 'c'};
  char* end = nullptr;
  EXPECT_EQ(2, g_ConvertCharacterUTF32ToUTF8(0x20AC, buffer, 2, &end));
  EXPECT_EQ(buffer + 3, end);
  EXPECT_EQ("abc", std::string(buffer, 3));
}

TEST(QvUnicode, SaysWhyUTF8DoesNotDecode) {
  const struct {
    const char* what;
    std::string bytes;
    int value;
    int error;  // of the text as a whole; 0 when it decodes
  } cases[] = {
      {"overlong zero", "\xC0\x80", 0, 0},
      {"six bytes", "\xFD\xBF\xBF\xBF\xBF\xBF", 0x7FFFFFFF, 0},
      {"stray continuation", "\x80", -2, 6},
      {"cut short", "\xE2\x82", -1, 5},
      {"missing continuation", "\xE2\x41", -3, 7},
      {"missing before the cut", "\xF0\x41", -3, 7},
      {"lead of ones", "\xFF", -1, 5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Exactly as long as the bytes, so that a sanitizer sees a read beyond them.
    const std::unique_ptr<unsigned char[]> bytes(new unsigned char[c.bytes.size()]);
    std::copy(c.bytes.begin(), c.bytes.end(), bytes.get());
    const unsigned char* next = nullptr;
    EXPECT_EQ(c.value, g_ConvertCharacterUTF8ToUTF32(
                           bytes.get(), static_cast<unsigned int>(c.bytes.size()), &next));

    g_SetUTULastErrorCode(0);
    QvString text(L"before");
    // The leading "A" puts the fault after a good character, so a text that decodes in part must
    // still come out null, not as "A".
    g_CopyUTF8ToQVString(("A" + c.bytes).c_str(), text);
    EXPECT_EQ(c.error, g_GetUTULastErrorCode());
    EXPECT_EQ(c.error != 0, text.IsNull());
  }
}

TEST(QvUnicode, RefusesHalfAPair) {
  // A low half alone, a high half at the end of the text, and a high half followed by an ordinary
  // letter.
  const unsigned short cases[][3] = {{0xDE00, 0, 0}, {0xD83D, 0, 0}, {0xD83D, 0x41, 0}};
  for (const auto& units : cases) {
    g_SetUTULastErrorCode(0);
    char* result = nullptr;
    EXPECT_EQ(nullptr, g_ConvertStringUTF16ToUTF8(units, &result));
    EXPECT_EQ(9, g_GetUTULastErrorCode());
  }
}

TEST(QvUnicode, KeepsNullApartFromEmpty) {
  QvString text(L"before");
  g_CopyUTF8ToQVString("", text);
  EXPECT_TRUE(text.IsEmpty() && !text.IsNull());
  g_CopyUTF8ToQVString(nullptr, text);
  EXPECT_TRUE(text.IsNull());
  EXPECT_EQ(nullptr, g_GetUTF8String(text));
  EXPECT_EQ(nullptr, g_GetQVStringWithUTF8(nullptr));

  // Six bytes for one character and one for the zero, the least that the function asks for.
  char buffer[7] = "xxxxxx";
  EXPECT_EQ(0, g_CopyQVStringToUTF8(text, buffer));
  EXPECT_STREQ("", buffer);
  // 0xE9 splits into 3 and 0x29, which become 0xC3 and 0xA9.
  EXPECT_EQ(2, g_CopyQVStringToUTF8(L"\xE9", buffer));
  EXPECT_STREQ("\xC3\xA9", buffer);
}
