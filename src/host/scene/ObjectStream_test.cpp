/*
 * Saves values into memory and compares the bytes with fixed ones, loads them back, and then loads
 * bytes that are cut short, false or nested too deep. The Saved and Loaded helpers carry values to
 * bytes and back through a memory stream. A load reports 1 on success and -4 on failure.
 */
#include "host/scene/ObjectStream.h"

#include <gtest/gtest.h>

#include <functional>

#include "foundation/QvLimits.h"
#include "host/headless/Streams.h"
#include "host/scene/MATRIX3D.h"
#include "host/scene/VarArray.h"
#include "host/scene/VarObject.h"
#include "host/scene/e3_GUID.h"
#include "host/scene/e3_STRING.h"

using Bytes = std::vector<unsigned char>;

static Bytes Saved(const std::function<void(e3_STREAM*)>& save) {
  headless::MemoryStream stream(nullptr, 0);
  save(&stream);
  stream.Seek(0, kSeekStart);
  return headless::ReadRest(stream);
}

static Bytes Saved(const e3_var& value) {
  return Saved([&](e3_STREAM* stream) { value.Save(stream, nullptr); });
}

static Bytes SavedNumber(int number) {
  // No chunk is open, so the bytes reach the memory stream at once.
  return Saved([&](e3_STREAM* stream) { ObjectStreamOf(stream)->WriteLittleInt(number); });
}

static e3_var Loaded(const Bytes& bytes, int& status) {
  headless::MemoryStream stream(bytes.data(), bytes.size());
  e3_var value;
  status = value.Load(&stream, nullptr);
  return value;
}

static e3_var Loaded(const Bytes& bytes) {
  int status = 0;
  return Loaded(bytes, status);
}

// A text is its kind 5, the length 3 and its bytes; a null array is kind 15 and an empty chunk
// 0x1015, lowest byte first. A name starts with a 16 bit count: 3 for three single bytes, but
// 0xFFFD, or -3, for three 16 bit units, where U+1F600 takes the two units D83D DE00.
TEST(ObjectStream, ValuesHaveFixedForms) {
  MATRIX3D doubled;
  // In the expected chunk of 6 bytes, the last four, 00 00 00 40, are this 2 as a float.
  doubled.m[0][0] = 2;
  const struct {
    const char* what;
    Bytes expected;
    Bytes found;
  } cases[] = {
      {"a text", {5, 3, 'a', 'b', 'c'}, Saved(e3_var("abc"))},
      {"a truth", {7, 1}, Saved(e3_var(true))},
      {"no array", {15, 0x15, 0x10, 0, 0, 0, 0},
       Saved(e3_var(static_cast<e3_varArray*>(nullptr), false))},
      {"a small number", {0xC2, 0x80}, SavedNumber(128)},
      {"a large one", {0xFD, 0xBF, 0xBF, 0xBF, 0xBF, 0xBF}, SavedNumber(2147483647)},
      {"a negative one", {0xFF}, SavedNumber(-5)},
      {"a name", {3, 0, 'a', 'b', 'c'}, Saved([](e3_STREAM* s) { e3_STRING(L"abc").Save(s, 0); })},
      {"a wide name, with a pair", {0xFD, 0xFF, 0x16, 0x23, 0x3D, 0xD8, 0, 0xDE},
       Saved([](e3_STREAM* s) { e3_STRING(L"\u2316\U0001F600").Save(s, 0); })},
      {"the identity, unasked", {}, Saved([](e3_STREAM* s) { MATRIX3D().Save(s, 7, false); })},
      {"an exact matrix in a chunk", {7, 0, 6, 0, 0, 0, 1, 0, 0, 0, 0, 0x40},
       Saved([&](e3_STREAM* s) { doubled.Save(s, 7, false); })},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(c.expected, c.found);
  }
}

// Each kind of value, nested, with a shared object and one that names itself.
static e3_var EveryKind() {
  e3_var all;
  all.InitObject();
  all[L"int"] = -7;
  all[L"int64"] = 1LL << 40;
  all[L"float"] = 0.1f;
  all[L"double"] = 0.1;
  all[L"text"] = "caf\xC3\xA9";
  // The length is passed because the first byte is zero and would end a text.
  all[L"blob"] = e3_var(reinterpret_cast<const unsigned char*>("\0\xFF"), 2);
  all[L"point2d"] = plain::POINT2D{1, 2};
  all[L"point3d"] = plain::POINT3D{1, 2, 3};
  all[L"point4d"] = plain::POINT4D{1, 2, 3, 4};
  MATRIX3D matrix;
  matrix.SetRotate(POINT3D(1, 2, 3));
  all[L"matrix"] = matrix;
  all[L"guid"] = plain::e3_GUID{1, 2, 3, {4}};
  all[L"list"].InitArray(2);
  all[L"list"][0] = true;
  // Both keys now hold the same array, not two equal ones.
  all[L"again"] = all[L"list"];
  all[12] = "by number";
  return all;
}

TEST(ObjectStream, WhatWasSavedComesBack) {
  const e3_var all = EveryKind();
  const Bytes bytes = Saved(all);
  int status = 0;
  e3_var loaded = Loaded(bytes, status);
  EXPECT_EQ(1, status);
  EXPECT_STREQ(all.dump().c_str(), loaded.dump().c_str());
  // Saving again must give the same bytes, which also catches differences that dump does not show.
  EXPECT_EQ(bytes, Saved(loaded));
  // A change made under one key has to appear under the other, or loading has split the shared
  // array in two.
  loaded[L"list"][1] = "shared";
  EXPECT_STREQ("shared", loaded[L"again"][1].c_str());

  for (const wchar_t* text : {L"plain", L"\u00E9", L"\u2316 \U0001F600"}) {
    const Bytes name = Saved([&](e3_STREAM* stream) { e3_STRING(text).Save(stream, 0); });
    headless::MemoryStream stream(name.data(), name.size());
    e3_STRING back;
    back.Load(&stream);
    EXPECT_TRUE(back == text);
  }
}

TEST(ObjectStream, LongNamesAreCutBetweenCharacters) {
  // 32766 letters and a pair make 32768 units, one more than a positive 16 bit count can hold.
  // Dropping half of the pair would leave a broken character, so both halves go, and the letters
  // take one byte each.
  const std::wstring text = std::wstring(32766, L'a') + L"\U0001F600";
  const Bytes bytes = Saved([&](e3_STREAM* s) { e3_STRING(text.c_str()).Save(s, 0); });
  EXPECT_EQ(2u + 32766, bytes.size());
}

TEST(ObjectStream, SharedObjectsAreWrittenOnceAndRingsEnd) {
  e3_var top;
  top.InitArray(2);
  e3_var below = top;
  // Each array holds the next one twice, so there are 2 to the power of 40 paths but just 41
  // arrays. Fewer than 1000 bytes are possible only if each is written once.
  for (int level = 0; level < 40; ++level) {
    e3_var next;
    next.InitArray(2);
    below[0] = next;
    below[1] = next;
    below = next;
  }
  EXPECT_GT(1000u, Saved(top).size());

  below[0] = top;   // a ring
  const e3_var loaded = Loaded(Saved(top));
  EXPECT_EQ(2, loaded.size());
  // Opens the ring again, since counted objects that hold each other are never freed.
  below[0].clear();

  e3_var deep;
  // The array that is saved directly is not counted as nested, so kMaxNesting + 1 lie inside it,
  // one too many. Its element has kMaxNesting inside and still passes.
  for (unsigned int level = 0; level < kMaxNesting + 2; ++level) {
    e3_var outer;
    outer.InitArray(1);
    outer[0] = deep;
    deep = outer;
  }
  headless::MemoryStream stream(nullptr, 0);
  EXPECT_EQ(-4, static_cast<e3_varArray*>(deep)->Save(&stream, nullptr));
  EXPECT_EQ(1, static_cast<e3_varArray*>(deep[0])->Save(&stream, nullptr));
}

TEST(ObjectStream, DamagedBytesGiveWhatWasReadUntilThen) {
  const Bytes bytes = Saved(EveryKind());
  // The bytes form a single value, so even one missing at the end must be noticed.
  for (std::size_t size = 0; size < bytes.size(); ++size) {
    int status = 0;
    Loaded(Bytes(bytes.begin(), bytes.begin() + size), status);
    ASSERT_EQ(-4, status) << size;
  }
  const Bytes cases[] = {
      {8},                                                               // no such kind
      {0xFF},
      {5, 0xFD, 0xBF, 0xBF, 0xBF, 0xBF, 0xBF, 'a'},                      // a text of 2 GB
      {15, 0x10, 0x10, 20, 0, 0, 0, 0, 15, 0x11, 0x10, 12, 0, 0, 0, 0xFD, 0xBF, 0xBF, 0xBF, 0xBF,
       0xBF, 0, 0, 0, 0, 0, 0},                                          // two billion elements
  };
  for (const Bytes& damaged : cases) {
    int status = 0;
    Loaded(damaged, status);
    EXPECT_EQ(-4, status);
  }
  // An object that nobody wrote.
  EXPECT_FALSE(static_cast<e3_varArray*>(Loaded({15, 0x10, 0x10, 1, 0, 0, 0, 9})));
}

// Arrays that hold one another, as nobody could have saved them.
TEST(ObjectStream, WhatNestsWithoutEndIsRefused) {
  // Builds a chunk by hand: the id with 0x10 as its high byte, the length of both parts together,
  // then the parts.
  const auto chunk = [](unsigned char id, const Bytes& start, const Bytes& rest) {
    Bytes bytes = {id, 0x10};
    const std::size_t size = start.size() + rest.size();
    for (int shift = 0; shift < 32; shift += 8) bytes.push_back(size >> shift & 0xFF);
    bytes.insert(bytes.end(), start.begin(), start.end());
    bytes.insert(bytes.end(), rest.begin(), rest.end());
    return bytes;
  };
  for (const int levels : {10, static_cast<int>(kMaxNesting) + 2}) {
    Bytes value = {7, 1};
    // Built from the inside out, so the outermost array gets number 0 and each inner one the next,
    // the order ReadObject demands. Each holds one element.
    for (int level = levels; level-- > 0;) {
      Bytes reference = SavedNumber(level);
      reference.push_back(15);
      value = chunk(0x10, reference, chunk(0x11, {1}, value));
      value.insert(value.begin(), 15);
    }
    int status = 0;
    Loaded(value, status);
    // Ten levels load, which shows that the bytes are well formed and that depth alone makes the
    // other case fail.
    EXPECT_EQ(levels == 10 ? 1 : -4, status);
  }
}
