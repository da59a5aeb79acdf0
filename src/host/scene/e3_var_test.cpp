/*
 * Checks the variant through its public interface, largely with tables whose rows pair an input
 * with what reading, casting or printing it has to give. Expected results are themselves variants
 * or texts, so many checks rest on operator==, to_string and dump. Other tests follow ownership: a
 * bitwise move, assignment out of a value's own parts, and collections that stay shared until
 * MakeUnique.
 */
#include "host/scene/e3_var.h"

#include <gtest/gtest.h>

#include <climits>
#include <cmath>
#include <cstring>
#include <new>
#include <string>
#include <vector>

#include "host/scene/VarArray.h"
#include "host/scene/VarObject.h"
#include "host/scene/e3_GUID.h"
#include "tests/support/CommaLocale.h"

// `T` picks the copy_to overload. The parameter also takes a plain number or text, which becomes a
// variant for the length of the call.
template <class T>
static T Read(const e3_var& value) {
  T result = T();
  value.copy_to(result);
  return result;
}

// The std::string takes its copy before the temporary variant from to_string ends, and with it the
// characters that c_str lends.
static std::string Text(const e3_var& value) { return value.to_string().c_str(); }

// The int64 row is 2 to the 32nd: its low word is 0, so it reads as 0 and as false, while the
// double keeps it whole. A double such as 1e10 gives INT_MIN instead of its low word. 0.5 is false
// because it is cut to 0 first, but the text "0" is true because it has a character.
TEST(e3_var, ConvertsNumbersTextsAndBools) {
  const struct {
    const char* what;
    e3_var value;
    int asInt;
    double asDouble;
    bool asBool;
    const char* asText;
  } cases[] = {
      {"void", e3_var(), 0, 0.0, false, ""},
      {"int", -7, -7, -7.0, true, "-7"},
      {"int64: the low word", 4294967296LL, 0, 4294967296.0, false, "4294967296"},
      {"float: widened, printed short", 0.1f, 0, 0.100000001490116119384765625, false, "0.1"},
      {"double", 0.5, 0, 0.5, false, "0.5"},
      {"widened double", double(0.1f), 0, double(0.1f), false, "0.1000000014901161"},
      {"truncated toward zero", -2.9, -2, -2.9, true, "-2.9"},
      {"too large for an int", 1e10, INT_MIN, 1e10, true, "10000000000"},
      {"too small for an int", -1e300, INT_MIN, -1e300, true, "-1e+300"},
      {"the largest int", 2147483647.5, INT_MAX, 2147483647.5, true, "2147483647.5"},
      {"bool", true, 1, 1.0, true, "TRUE"},
      {"text: true for any character", "0", 0, 0.0, true, "0"},
      {"text: the number it begins with", "12.5 mm", 12, 12.5, true, "12.5 mm"},
      {"text: too large for an int", "99999999999", INT_MIN, 99999999999.0, true, "99999999999"},
      {"empty text", "", 0, 0.0, false, ""},
      {"part of a wide text", e3_var(L"\xE9" L"bcd", 2), 0, 0.0, true, "\xC3\xA9" "b"},
      {"point", plain::POINT3D{1, 2.5f, -3}, 0, 0.0, false, "(1,2.5,-3)"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(c.asInt, Read<int>(c.value));
    EXPECT_EQ(c.asDouble, Read<double>(c.value));
    EXPECT_EQ(c.asBool, Read<bool>(c.value));
    // One side is a std::string, so this compares characters and not addresses.
    EXPECT_EQ(c.asText, Text(c.value));
  }
  // NaN has no integer value and 1e19 lies beyond about 9.22e18, so both read as the smallest
  // value. -4294967297 fits 64 bits; cut to its low word it would be -1.
  EXPECT_EQ(INT_MIN, Read<int>(std::nan("")));
  EXPECT_EQ(LLONG_MIN, Read<long long>(1e19));
  EXPECT_EQ(-4294967297LL, Read<long long>(-4294967297LL));
}

// "1.0" spells the int 1, since nothing follows the point but 0, while 99999999999 exceeds an int
// and becomes a double. An empty text spells void and counts as a success; "abc" stays as it was
// and gives 0.
TEST(e3_var, FindsTheValueThatATextSpells) {
  const struct {
    const char* text;
    e3_var value;
    int result;
  } cases[] = {
      {"1.0", 1, 1},     {"12", 12, 1},        {"1.5", 1.5, 1}, {"0", 0, 1},
      {"TRUE", true, 1}, {"False", false, 1},  {"", e3_var(), 1},
      {"abc", "abc", 0}, {"99999999999", 99999999999.0, 1},
  };
  for (const auto& c : cases) {
    e3_var value = c.text;
    EXPECT_EQ(c.result, value.convert_from_string()) << c.text;
    EXPECT_TRUE(value == c.value) << c.text;
  }
}

// `comma` lives to the end of the test, so all texts here are written and read while it is in
// force. In these texts commas part the numbers and a point marks the decimals.
TEST(e3_var, ReadsPointsAndMatricesFromTexts) {
  const CommaLocale comma;
  plain::MATRIX3D matrix;
  matrix.m[3][0] = 0.125;
  matrix.m[1][2] = -2e-300;
  const auto again = Read<plain::MATRIX3D>(Text(matrix).c_str());
  EXPECT_TRUE(e3_var(again) == e3_var(matrix));

  // The cast takes its target from type_name, so the names that the variant reports must be ones
  // that cast_to_type accepts.
  for (const e3_var& value : {e3_var(plain::POINT2D{1, 2.5f}), e3_var(plain::POINT3D{1, 2.5f, 3}),
                              e3_var(plain::POINT4D{1, 2.5f, 3, 4})}) {
    e3_var back = value.to_string();
    back.cast_to_type(value.type_name());
    EXPECT_TRUE(back == value) << Text(value) << " became " << Text(back);
  }
  EXPECT_EQ("(1,2,0)", Text(Read<plain::POINT3D>("(1,2")));   // what is missing is 0
  EXPECT_EQ("(0,0,0,0)", Text(Read<plain::POINT4D>("none")));
  // 5 and 6 replace the first entries only; the last corner keeps the 1 of the identity.
  EXPECT_EQ(1.0, Read<plain::MATRIX3D>("((5,6").m[3][3]);
}

// A cast may succeed without finding a usable value: "yes" becomes false and 5 becomes the
// identity matrix, both with result 1. Result 0 means that the type itself was refused, and then
// the 5 must still be there.
TEST(e3_var, TurnsIntoOtherTypes) {
  const struct {
    e3_var value;
    const char* type;
    e3_var expected;
    int result;
  } cases[] = {
      {"yes", "bool", false, 1},
      {"True", "BOOL", true, 1},
      {"2", "bool", true, 1},
      {"2.5", "int", 2, 1},
      {0.1f, "double", double(0.1f), 1},
      {5, "string", "5", 1},
      {5, "matrix3d", plain::MATRIX3D(), 1},
      {"(1,2)", "point2d", plain::POINT2D{1, 2}, 1},
      {5, "int64", 5, 0},
      {5, "array", 5, 0},
      {5, "", 5, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.type);
    e3_var value = c.value;
    EXPECT_EQ(c.result, value.cast_to_type(c.type));
    EXPECT_TRUE(value == c.expected) << Text(value);
    // Holds in both directions: a refused row must not end up with the type it asked for.
    EXPECT_EQ(c.result == 1, strcasecmp(c.type, value.type_name()) == 0);
  }
  e3_var value = "TRUE";
  EXPECT_EQ(1, value.cast_to_type(L"Bool"));
  EXPECT_TRUE(value == e3_var(true));
  value = "(1,2,3,4)";
  EXPECT_EQ(1, value.cast_to_type(kValueReserved));
  EXPECT_EQ(kValuePoint4d, value.e3Type());
  EXPECT_EQ(0, value.cast_to_type(kValueInterface));
}

// The last 'x' is a guard behind the size passed in, and shows that nothing is written beyond it.
// Expected strings are built with an explicit length because they contain zeros.
TEST(e3_var, FillsBuffers) {
  char bytes[4] = {'x', 'x', 'x', 'x'};
  EXPECT_EQ(3, e3_var("abcdef").copy_to(bytes, 3));
  EXPECT_EQ("abcx", std::string(bytes, 4));
  EXPECT_EQ(1, e3_var("a").copy_to(bytes, 3));
  EXPECT_EQ(std::string("a\0\0x", 4), std::string(bytes, 4));
  EXPECT_EQ(0, e3_var(5).copy_to(bytes, 4));
  EXPECT_EQ(std::string(4, '\0'), std::string(bytes, 4));
  wchar_t wide[4] = {L'x', L'x', L'x', L'x'};
  // The two UTF-8 bytes of the first letter make one wide character, so two characters fit and "c"
  // is dropped. The terminator goes to wide[2], behind the count of 2, so a buffer needs room for
  // count + 1. The literal is split because "b" and "c" would otherwise be read as more hex
  // digits.
  EXPECT_EQ(2, e3_var("\xC3\xA9" "bc").copy_to(wide, 2));
  EXPECT_EQ(std::wstring(L"\xE9" L"b\0x", 4), std::wstring(wide, 4));
}

// One value of each kind.
static std::vector<e3_var> EveryKind() {
  e3_var array, object;
  *array.At(0) = "element";
  *object.At("key") = "entry";
  class Other final : public e3_REFSOURCE {
    void DeleteThis() override { delete this; }
    const char* GetInterfaceName() override { return "OTHER"; }
  };
  // The zero in the middle shows that a blob goes by its size and not by a terminator.
  const unsigned char bytes[] = {1, 0, 2};
  plain::e3_GUID guid;
  guid.a = 0x1234;
  // With `addReference` false the variant takes over the reference that comes with `new`; true
  // would leave one that no one releases.
  return {e3_var(), true, -5, 1LL << 40, 0.1f, 0.1, "text", "", e3_var(bytes, 3),
          e3_var(bytes, 0), plain::POINT2D{1, 2}, plain::POINT3D{1, 2, 3},
          plain::POINT4D{1, 2, 3, 4}, plain::MATRIX3D(), guid, array, object,
          e3_var(new Other, /*addReference=*/false)};
}

// A variant must survive being moved as bare bytes, so it can't hold a pointer into itself.
TEST(e3_var, HoldsEachKindInFourWordsThatCanMove) {
  static_assert(sizeof(e3_var) == 16, "the host reads four words");
  for (const e3_var& value : EveryKind()) {
    SCOPED_TRACE(value.Type());
    // Byte buffers keep the language from ending either value by itself. One constructor runs in
    // `first` and one destructor in `second`; two e3_var variables would release the same text or
    // reference twice.
    alignas(e3_var) unsigned char first[sizeof(e3_var)];
    alignas(e3_var) unsigned char second[sizeof(e3_var)];
    new (first) e3_var(value);
    std::memcpy(second, first, sizeof first);
    e3_var* moved = std::launder(reinterpret_cast<e3_var*>(second));
    EXPECT_TRUE(*moved == value);
    EXPECT_EQ(Text(value), Text(*moved));
    moved->~e3_var();   // the value was moved: it ends once
  }
}

TEST(e3_var, IsAssignedFromItsOwnParts) {
  e3_var value = "itself, long enough for a block of its own";
  // The argument points into the block that the assignment gives up. It works because operator=
  // takes its parameter by value, so the copy is complete first.
  value = value.c_str();
  EXPECT_STREQ("itself, long enough for a block of its own", value.c_str());
  const e3_var& same = value;
  value = same;
  EXPECT_STREQ("itself, long enough for a block of its own", value.c_str());

  e3_var array;
  *array.At(0) = "first";
  // The element lives in the array that this assignment releases, so it too must be copied before
  // the old value ends.
  array = *array.At(0);
  EXPECT_STREQ("first", array.c_str());
}

// Keys ignore case: "LIST" reaches the entry "list". The change is made three levels down, so the
// last check fails if MakeUnique copies the outer object alone.
TEST(e3_var, SharesCollectionsUntilMadeUnique) {
  e3_var original;
  *original.At("list")->At(0)->At("name") = "old";
  e3_var copy = original;
  *copy.At("LIST")->At(0)->At("name") = "shared";
  EXPECT_STREQ("shared", original.At("list")->At(0)->At("name")->c_str());

  EXPECT_EQ(1, copy.MakeUnique(1));
  *copy.At("list")->At(0)->At("name") = "new";
  EXPECT_STREQ("shared", original.At("list")->At(0)->At("name")->c_str());
}

// The path holds "a" and then 0. Lookup finds nothing in a void value and adds nothing, whereas
// operator[] makes an object for the text key and an array below it for the number.
TEST(e3_var, IsReachedByPaths) {
  e3_var path;
  *path.At(0) = "a";
  *path.At(1) = 0;
  e3_var value;
  EXPECT_EQ(nullptr, value.Lookup(path));
  value[path] = 7;
  EXPECT_EQ("{ a: { 7 } }", Text(value.dump()));
  EXPECT_EQ(7, int(*value.Lookup(path)));
  EXPECT_EQ(&value, value.At(e3_var()));
  EXPECT_EQ(nullptr, value.Lookup(L"b"));
  // In an object the number 3 stands for the key "#3", so both forms reach one entry.
  value[L"#3"] = "x";
  EXPECT_STREQ("x", value.Lookup(3)->c_str());
  EXPECT_EQ("{ #3: \"x\", a: { 7 } }", Text(value.dump()));

  EXPECT_TRUE(value.Remove(3));
  EXPECT_FALSE(value.Remove(3));
  EXPECT_TRUE(value.At("a")->Remove(0));
  EXPECT_EQ(0, value.At("a")->size());
  // The cast selects the array constructor; a bare nullptr would fit several.
  value = e3_var(static_cast<e3_varArray*>(nullptr), true);
  EXPECT_EQ("<NULL ARRAY>", Text(value.dump()));
  EXPECT_EQ(nullptr, value.Lookup(0));
  value[0] = true;   // a null array stands for an empty one
  EXPECT_EQ("{ TRUE }", Text(value.dump()));
}

// An erase that starts at the end or has a negative count removes nothing. A count that is too
// large is cut: from index 1 of 3 elements, 10 removes 2.
TEST(VarArray, ErasesWhatThereIs) {
  e3_var value;
  value.InitArray(3);
  auto* array = static_cast<e3_varArray*>(value);
  EXPECT_EQ(0, array->erase(3, 1));
  EXPECT_EQ(0, array->erase(0, -1));
  e3_var copy(array->Clone(1), /*addReference=*/false);
  EXPECT_TRUE(array->compare_contents(static_cast<e3_varArray*>(copy)));
  EXPECT_EQ(2, array->erase(1, 10));
  EXPECT_EQ(1, array->size());
  array->append(5);
  EXPECT_EQ(5, int((*array)[-1]));
  EXPECT_FALSE(array->compare_contents(static_cast<e3_varArray*>(copy)));
}

TEST(e3_var, ThrowsForElementsThatCannotBe) {
  e3_var array;
  e3_var* const first = array.At(0);
  // Each index is one past the current end, which At answers by adding an element.
  for (int i = 1; i < 1000; ++i) *array.At(i) = i;
  EXPECT_EQ(first, array.At(0));   // not moved by later elements
  EXPECT_EQ(999, Read<int>(*array.At(-1)));

  // The array has 1000 elements, so 1000 would still append and -1000 is the first; 1001 and -1001
  // are the nearest indices that must throw.
  const struct {
    const char* message;
    void (*access)(e3_var&);
    e3_var value;
  } cases[] = {
      {"VarArray: invalid array index", [](e3_var& v) { v.At(1001); }, array},
      {"VarArray: invalid array index", [](e3_var& v) { v.At(-1001); }, array},
      {"e3_var: this type is not a collection", [](e3_var& v) { v.At(0); }, 5},
      {"e3_var: this type is not an associative array", [](e3_var& v) { v.At("a"); }, 5},
  };
  for (const auto& c : cases) {
    e3_var value = c.value;
    try {
      c.access(value);
      // Reached only when the access did not throw.
      ADD_FAILURE() << c.message;
    } catch (const char* message) {
      EXPECT_STREQ(c.message, message);
    }
  }
}
