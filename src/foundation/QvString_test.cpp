/*
 * Checks the string's rules at their limits: null against empty, copies that share a record,
 * cutting, trimming, wrong indexes, case and formatting. Where val() pointers are compared instead
 * of texts, the test is about sharing a record.
 */
#include "foundation/QvString.h"

#include <gtest/gtest.h>

#include "foundation/QvStrongAssertFailed.h"

namespace {

// Typed, because a bare nullptr would fit the wide and the narrow constructor equally well and not
// compile.
const wchar_t* const kNone = nullptr;

}  // namespace

TEST(QvString, TellsANullStringFromAnEmptyOne) {
  const QvString null(kNone);
  QvString empty;
  empty.Empty();

  EXPECT_TRUE(null.IsNull() && null.IsEmpty());
  EXPECT_TRUE(!empty.IsNull() && empty.IsEmpty());
  EXPECT_EQ(0, null.GetLength());
  EXPECT_EQ(0, empty.GetLength());
  EXPECT_FALSE(null == empty);
  EXPECT_TRUE(null == QvString(null));
  EXPECT_TRUE(empty == QvString(L""));
  EXPECT_EQ(1, null.Compare(L"x"));
  EXPECT_EQ(-1, QvString(L"x").Compare(kNone));
  EXPECT_EQ(-1, null.Find(L""));

  // Through cutting and joining.
  EXPECT_TRUE(null.Left(5).IsNull());
  // A count of 0 makes a null string empty from the left but leaves it null from the right,
  // because Left returns early only for counts above the length.
  EXPECT_TRUE(null.Left(0) == empty);
  EXPECT_TRUE(null.Right(-1) == empty);
  EXPECT_TRUE(null.Right(0).IsNull());
  // Both parts are skipped as empty, so the null string that joining starts from remains.
  EXPECT_TRUE((empty + L"").IsNull());
  EXPECT_TRUE((null + L"a") == L"a");
}

TEST(QvString, ChangingACopyLeavesTheOtherAlone) {
  // Each change is applied to a copy that still shares its record with the original. Some cases
  // read from the very text they replace, which fails if the old text is freed too early.
  const struct {
    const char* what;
    void (*change)(QvString&);
    const wchar_t* result;
  } cases[] = {
      {"upper case", [](QvString& s) { s.MakeUpper(); }, L"ABC"},
      {"lower case", [](QvString& s) { s.MakeLower(); }, L"abc"},
      {"one character", [](QvString& s) { s.SetAt(0, L'x'); }, L"xbc"},
      {"insert", [](QvString& s) { s.Insert(0, L"x"); }, L"xAbc"},
      {"delete", [](QvString& s) { s.Delete(0, 1); }, L"bc"},
      {"trim", [](QvString& s) { s.TrimRight(L"c"); }, L"Ab"},
      {"append", [](QvString& s) { s += L'd'; }, L"Abcd"},
      {"double", [](QvString& s) { s += s; }, L"AbcAbc"},
      {"set from its own text", [](QvString& s) { s.Set(s.val() + 1); }, L"bc"},
      {"assign to itself", [](QvString& s) { s = *&s; }, L"Abc"},
      {"release", [](QvString& s) { delete[] s.Release(); }, nullptr},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvString original(L"Abc");
    QvString copy;
    copy = original;
    // Equal pointers prove that the record is shared. Without that, the changes below would not
    // test the separation.
    EXPECT_EQ(original.val(), copy.val());
    c.change(copy);
    // After the release both sides are null pointers, which Compare takes as equal.
    EXPECT_TRUE(copy == c.result);
    EXPECT_TRUE(original == L"Abc");
  }
}

TEST(QvString, CutsAndTrims) {
  const QvString abc(L"abc");
  // Left shares the record only for a count above the length, Right already for an equal one.
  EXPECT_EQ(abc.val(), abc.Left(5).val());
  EXPECT_EQ(abc.val(), abc.Right(3).val());
  EXPECT_TRUE(abc.Left(2) == L"ab");
  EXPECT_TRUE(abc.Left(-1) == L"");
  EXPECT_TRUE(abc.Right(2) == L"bc");
  EXPECT_TRUE(abc.Right(0) == L"");
  EXPECT_EQ(0, abc.Find(L""));
  EXPECT_EQ(1, abc.Find(L"bc"));

  QvString text(L"abcd");
  // The count is cut from 100 to the 3 characters that remain after index 1, and the result is the
  // old length.
  EXPECT_EQ(4, text.Delete(1, 100));
  EXPECT_TRUE(text == L"a");
  text = L"ab";
  // Goes in at index 2 and gives "abxy". The next call puts its x at index 0.
  EXPECT_EQ(4, text.Insert(10, L"xy"));
  EXPECT_EQ(5, text.Insert(-3, L"x"));
  EXPECT_TRUE(text == L"xabxy");

  // Each row holds a text, the set, and what is left after trimming on the left and on the right.
  // U+2003 is a space above 255 and so stays, and the a in the last row stops trimming from the
  // right at once.
  const struct {
    const wchar_t* text;
    const wchar_t* set;
    const wchar_t* left;
    const wchar_t* right;
  } cases[] = {
      {L"  ab  ", nullptr, L"ab  ", L"  ab"},
      {L"   ", nullptr, L"", L""},
      {L"\x2003x\x2003", nullptr, L"\x2003x\x2003", L"\x2003x\x2003"},
      {L"x", L"x", L"", L""},
      {L"yxa", L"xy", L"a", L"yxa"},
  };
  for (const auto& c : cases) {
    QvString left(c.text);
    QvString right(c.text);
    left.TrimLeft(c.set);
    right.TrimRight(c.set);
    EXPECT_TRUE(left == c.left);
    EXPECT_TRUE(right == c.right);
  }
}

TEST(QvString, ThrowsOnAWrongIndex) {
  QvString text(L"abc");
  EXPECT_EQ(0, text.GetAt(3));
  EXPECT_THROW(text.GetAt(4), QvStrongAssertFailed);
  EXPECT_THROW(text.GetAt(-1), QvStrongAssertFailed);
  EXPECT_THROW(text.SetAt(3, L'd'), QvStrongAssertFailed);
  EXPECT_THROW(QvString().GetAt(0), QvStrongAssertFailed);
}

TEST(QvString, ComparesWithoutCaseOnlyBelow256) {
  EXPECT_EQ(0, QvString(L"Gear").CompareNoCase(L"gEAR"));
  // The capital and small forms of one Cyrillic letter, which MakeUpper does not bring together.
  EXPECT_NE(0, QvString(L"\x0416").CompareNoCase(L"\x0436"));
}

TEST(QvString, FormatsWideTexts) {
  QvString text;
  text.Format(L"%s|%5s|%-4S|%.2ls|%hs|%c|%%s", L"a\x20AC\x1F600", L"bc", L"d", L"efg", L"h",
              L'\x20AC');
  EXPECT_TRUE(text == L"a\x20AC\x1F600|   bc|d   |ef|h|\x20AC|%s");
  // The stars take their numbers from the arguments: 4 is the width for 7, and 2 the decimals for
  // 1.0.
  text.Format(L"%d %*d %.*f %I64d %g %x", 42, 4, 7, 2, 1.0, 1LL << 40, 0.5, 255);
  EXPECT_TRUE(text == L"42    7 1.00 1099511627776 0.5 ff");
  text.Format(L"%s%s", text.val(), text.val());
  // The text above has 33 characters, and both arguments point into the string that is being
  // replaced.
  EXPECT_EQ(66, text.GetLength());

  const std::wstring longText(100000, L'x');
  // Far longer than a fixed buffer would be likely to hold.
  text.Format(L"%s!", longText.c_str());
  EXPECT_EQ(100001, text.GetLength());
}
