/*
 * Exercises path splitting, text conversion, environment lookups, file access, formatting and
 * parsing in wide characters, and at the end the rounding from QvClock. The tests share no
 * objects, but environment variables belong to the whole process, so the tests that read them
 * first set or clear their own. Several cases use buffers that are deliberately too small, to fix
 * what is left after a cut.
 */
#include "foundation/QvUnix.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <string>

#include "foundation/QvClock.h"

TEST(QvUnix, SplitsPaths) {
  // Both parts are longer than a result may be: of 3000 characters the first 1023 come back, and
  // the extension behind the overlong name comes back empty.
  const std::string longPart(3000, 'x');
  const std::string cut(1023, 'x');
  // The last dot starts the extension, so "libx.so.1" gives "libx.so" and "1", while ".." gives
  // the name "." and no extension. A trailing slash doesn't make an empty name: "a/b/" splits into
  // "a" and "b".
  const struct {
    std::string path, directory, name, extension;
  } cases[] = {
      {"/usr/lib/libx.so.1", "/usr/lib", "libx.so", "1"},
      {"file", ".", "file", ""},
      {"dir/", ".", "dir", ""},
      {"a/b/", "a", "b", ""},
      {"/a", "/", "a", ""},
      {"/", "/", "", ""},
      {"..", ".", ".", ""},
      {"name.", ".", "name", ""},
      {".profile", ".", "", "profile"},
      {"", ".", "", ""},
      {longPart + "/" + longPart + ".prc", cut, cut, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.path);
    wchar_t parts[3][kPathPart];
    // Widening character by character is enough because the cases are plain ASCII.
    UnixGenSplitPath(std::wstring(c.path.begin(), c.path.end()).c_str(), parts[0], parts[1],
                     parts[2]);
    EXPECT_EQ(std::wstring(c.directory.begin(), c.directory.end()), parts[0]);
    EXPECT_EQ(std::wstring(c.name.begin(), c.name.end()), parts[1]);
    EXPECT_EQ(std::wstring(c.extension.begin(), c.extension.end()), parts[2]);
  }
}

TEST(QvUnix, ConvertsUnitsOf16Bits) {
  UnixCharHandlerU units;
  // High byte first: U+212B becomes 21 2B. U+1F600 needs more than 16 bits and keeps just its low
  // ones, F6 00, without a surrogate pair. The last two bytes are the terminator.
  const unsigned char bytes[] = {0x00, 0x61, 0x21, 0x2B, 0xF6, 0x00, 0, 0};
  EXPECT_EQ(0, std::memcmp(bytes, yxConvWideToUTF16(L"a\u212B\U0001F600", units), sizeof bytes));
  // The byte E9 must widen to 00 E9; sign extension of a negative char would give FF E9.
  const unsigned char latin[] = {0x00, 0x61, 0x00, 0xE9, 0, 0};
  EXPECT_EQ(0, std::memcmp(latin, yxConvAsciiToUTF16("a\xE9", units), sizeof latin));

  UnixCharHandlerWtoU wide;
  // Here the units are shorts in the machine's own byte order. 0xF600 is negative as a short and
  // must still come out as U+F600.
  const short read[] = {0x61, static_cast<short>(0xF600), 0};
  EXPECT_STREQ(L"a\uF600", yxConvUTF16ToWide(read, wide));
}

TEST(QvUnix, FindsTheDirectoryOfTheHost) {
  // Room for seven characters and the terminator, so "/opt/bin" is cut to "/opt/bi" and still
  // counts as success. A command without a slash has no directory and fails.
  wchar_t path[8];
  unsetenv("ZENX_EXEC_CMD");
  EXPECT_FALSE(GetZentrixPathW(path, 8));
  setenv("ZENX_EXEC_CMD", "viewer", 1);
  EXPECT_FALSE(GetZentrixPathW(path, 8));
  setenv("ZENX_EXEC_CMD", "/opt/bin/viewer", 1);
  EXPECT_TRUE(GetZentrixPathW(path, 8));
  EXPECT_STREQ(L"/opt/bi", path);
  unsetenv("ZENX_EXEC_CMD");

  // Arrays, because the function shortens its argument in place. In `mixed` the cut falls at the
  // backslash although a slash follows it.
  wchar_t mixed[] = L"a\\b/c", plain[] = L"a/b/c", none[] = L"a";
  EXPECT_TRUE(PathRemoveSepW(mixed));
  EXPECT_STREQ(L"a", mixed);
  EXPECT_TRUE(PathRemoveSepW(plain));
  EXPECT_STREQ(L"a/b", plain);
  EXPECT_FALSE(PathRemoveSepW(none));
}

TEST(QvUnix, KeepsTheValuesOfSeveralVariables) {
  setenv("QV_TEST_A", "a", 1);
  setenv("QV_TEST_B", "b", 1);
  // Both pointers are read only after the second call; one buffer shared by all lookups would make
  // `a` read "b".
  const wchar_t* a = qvGetenv(L"QV_TEST_A");
  const wchar_t* b = qvGetenv(L"QV_TEST_B");
  EXPECT_STREQ(L"a", a);
  EXPECT_STREQ(L"b", b);
  unsetenv("QV_TEST_A");
  EXPECT_EQ(nullptr, qvGetenv(L"QV_TEST_A"));
  EXPECT_EQ(nullptr, qvGetenv(nullptr));
}

TEST(QvUnix, OpensNoOtherFileThanTheOneNamed) {
  // The locale of the tests spells no such character; cut there, the name would be "/tmp/".
  struct stat status;
  // This must succeed, or the two failures below would prove nothing about a shortened name.
  EXPECT_EQ(0, qvUnixTstat(L"/tmp/", &status));
  EXPECT_EQ(-1, qvUnixTstat(L"/tmp/\x20AC", &status));
  EXPECT_EQ(nullptr, qvUnixFOpen(L"/tmp/\x20AC", L"r"));
}

TEST(QvUnix, FormatsIntoAnArray) {
  wchar_t buffer[8];
  // %s takes a wide string here, just as %ls does.
  EXPECT_EQ(5, qvUnixswprintf(buffer, L"%s.%ls", L"ab", L"cd"));
  EXPECT_STREQ(L"ab.cd", buffer);
  // "PRCColor#1" has ten characters: the answer is -1, yet the first seven stay in the array,
  // terminated.
  EXPECT_EQ(-1, qvUnixswprintf(buffer, L"PRCColor#%d", 1));
  EXPECT_STREQ(L"PRCColo", buffer);
}

TEST(QvUnix, ReadsNumbersAndTokens) {
  EXPECT_EQ(-12, Qvwtoi(L" -12px"));
  EXPECT_EQ(0, Qvwtoi(L"px"));
  EXPECT_EQ(0, Qvwtoi(nullptr));
  wchar_t text[] = L"FILE:12";
  EXPECT_STREQ(L"FILE", qvUnixWcstok(text, L":"));
  // Null continues in the text of the call before, so the order of these two calls matters.
  EXPECT_STREQ(L"12", qvUnixWcstok(nullptr, L":"));
}

TEST(QvUnix, ReadsUTF8CharacterByCharacter) {
  // A four-byte character reads as '?' with its four bytes counted. An empty file also gives '?',
  // but with the count 7.
  const struct {
    std::string bytes;
    int value, count;
  } cases[] = {
      {"A", 'A', 1},
      {"\xC3\xA9", 0xE9, 2},
      {"\xE2\x82\xAC", 0x20AC, 3},
      {"\xF0\x9F\x98\x80", '?', 4},
      {"", '?', 7},
  };
  for (const auto& c : cases) {
    std::FILE* file = vrel_tmpfile();
    std::fwrite(c.bytes.data(), 1, c.bytes.size(), file);
    // A stream that was written must be repositioned before it is read.
    std::rewind(file);
    int count = 0;
    EXPECT_EQ(c.value, read_utf8(file, &count));
    EXPECT_EQ(c.count, count);
    std::fclose(file);
  }
}

TEST(QvClock, RoundsHalvesAwayFromZero) {
  // 0.125 is exact in binary and so a true half; rounding to even would give 0.12.
  EXPECT_EQ(0.13f, roundit(0.125));
  EXPECT_EQ(-0.13f, roundit(-0.125));
  EXPECT_EQ(1.25f, roundit(1.25));
}
