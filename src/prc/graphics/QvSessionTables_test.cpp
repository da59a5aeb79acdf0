/*
 * Checks the session tables against a plain scan and then rule by rule. Random entries go both
 * into a table and into a list searched from the front, and each index must agree. The other tests
 * cover equality with and without names, the names kept for each file structure, replacing an
 * entry, the limit on entries with the same hash, and the standard line patterns.
 */
#include "prc/graphics/QvSessionTables.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvLinePattern.h"
#include "prc/graphics/QvMaterialGeneric.h"
#include "prc/graphics/QvTextureApplication.h"
#include "prc/graphics/QvTextureDefinition.h"

namespace {

// What the table must answer: the first equal entry, found one by one.
template <class T>
unsigned ScanOrAdd(std::vector<QvPtr<T>>& stored, const QvPtr<T>& entry) {
  // Uses EqualData and no hash, so a hash that differs for equal entries shows up as a different
  // index in the table.
  for (std::size_t i = 0; i < stored.size(); ++i) {
    if (entry->EqualData(*stored[i])) return i;
  }
  stored.push_back(entry);
  return stored.size() - 1;
}

template <class T, class MakeOne>
void ExpectAnswersOfAScan(MakeOne makeOne) {
  QvSessionTable<T> table;
  std::vector<QvPtr<T>> scanned;
  for (int i = 0; i < 5000; ++i) {
    const QvPtr<T> entry = makeOne();
    ASSERT_EQ(ScanOrAdd(scanned, entry), table.Insert(entry, nullptr));
  }
  EXPECT_EQ(scanned.size(), table.Size());
  // Fewer than 4000 different entries among 5000 mean that over 1000 inserts had to find an
  // earlier one; otherwise the test would say little about finding.
  EXPECT_LT(scanned.size(), 4000u);
}

}  // namespace

TEST(QvSessionTable, AnswersAsAScanOfAllEntriesDoes) {
  std::mt19937 random;
  // 0.0f and -0.0f compare equal though their bits differ, which a hash of the bare bits would get
  // wrong. NAN, mixed in below, does not even equal itself under ==.
  const float values[] = {0.0f, -0.0f, 0.5f, 1.0f};
  const auto value = [&] { return random() % 100 == 0 ? NAN : values[random() % 4]; };
  const auto index = [&] { return static_cast<int>(random() % 3) - 1; };
  ExpectAnswersOfAScan<QvMaterial>([&] {
    return new QvMaterialGeneric(index(), index(), index(), index(), value(), value(), value(),
                                 value(), 1);
  });
  // Apart from NAN, at most 4 * 3 * 5 * 5 = 300 styles can arise, so repeats are frequent.
  ExpectAnswersOfAScan<QvCategory1LineStyle>([&] {
    auto* style = new QvCategory1LineStyle;
    style->SetLineWidth(value());
    style->SetLineColorIndex(index());
    style->SetLinePatternIndex(random() % 5);
    style->SetTransparency(random() % 5);
    return style;
  });
}

// Whether one that holds the same is equal until it has a name, and one that holds something else
// never is.
template <class T>
void ExpectComparesAll(const T& one, const T& other) {
  const QvPtr<T> same = Clone(one);
  EXPECT_TRUE(one == *same);
  same->SetNameVal(L"named");
  // The operators look at the name as well, EqualData at the content alone.
  EXPECT_TRUE(one != *same && one.EqualData(*same));
  EXPECT_TRUE(one != other);
}

TEST(QvSessionTable, EntriesAreEqualInNameAndContent) {
  QvCategory1LineStyle wide;
  wide.SetLineWidth(2);
  ExpectComparesAll(QvCategory1LineStyle(), wide);
  ExpectComparesAll(QvLinePattern(Dotted()), QvLinePattern(Dotted(), /*phase=*/0.5f));
  // The two arguments are of different classes, so the common base has to be named as the template
  // argument.
  ExpectComparesAll<QvMaterial>(QvMaterialGeneric(), QvTextureApplication());
  QvTextureApplication next;
  next.SetNextTextureIndex(1);
  ExpectComparesAll<QvMaterial>(QvTextureApplication(), next);
  QvTextureContent bent;
  bent.dimension = 3;
  ExpectComparesAll(QvTextureDefinition(), QvTextureDefinition(bent));
  const QvSerializationUUID first(1, 0, 0, 0), second(2, 0, 0, 0);
  EXPECT_TRUE(QvPRCBaseWithFileStructure(first, {}) == QvPRCBaseWithFileStructure(first, {}));
  EXPECT_TRUE(QvPRCBaseWithFileStructure(first, {}) != QvPRCBaseWithFileStructure(second, {}));
}

TEST(QvSessionTable, KeepsTheFirstNameOfEachFileStructure) {
  const QvSerializationUUID first(1, 0, 0, 0), second(2, 0, 0, 0), none;
  QvCategory1LineStyles table;
  // The content is the same at each call and only name and file structure vary, so every insert
  // must answer 0.
  const auto insert = [&](const wchar_t* name, const QvSerializationUUID& file) {
    const QvPtr<QvCategory1LineStyle> style = new QvCategory1LineStyle;
    style->SetNameVal(name);
    return table.Insert(style, &file);
  };
  EXPECT_EQ(0u, insert(L"second", second));
  EXPECT_EQ(0u, insert(L"first", first));
  EXPECT_EQ(0u, insert(L"too late", first));
  EXPECT_EQ(0u, insert(L"nobody's", none));
  ASSERT_EQ(2u, table.BaseValue(0).SortedValues().size());
  // "first" was inserted after "second" but stands at 0, because names are sorted by file
  // structure. "too late" did not replace it, and the empty identifier added no name.
  EXPECT_STREQ(L"first", table.BaseValue(0).Get(0).NameVal());
  for (const int outside : {table.BaseValue(0).GetIndex(none), 2}) {
    EXPECT_TRUE(QvPRCBaseWithFileStructure() == table.BaseValue(0).Get(outside));
  }
  // The kept entry has no name of its own; RebuiltValue puts the one of that file structure on a
  // clone.
  EXPECT_STREQ(L"second", table.RebuiltValue(0, second)->NameVal());
  EXPECT_FALSE(table.RebuiltValue(0, none)->HasName());
  EXPECT_FALSE(table.ValidIndex(-1));
  EXPECT_FALSE(table.ValidIndex(1));
}

TEST(QvSessionTable, WithoutAFileStructureTheEntryItselfIsKept) {
  QvCategory1LineStyles table;
  const QvPtr<QvCategory1LineStyle> style = new QvCategory1LineStyle;
  style->SetNameVal(L"own");
  table.Insert(style, nullptr);
  EXPECT_EQ(style, table.Value(0));
}

TEST(QvIndexByHash, RemembersAThousandOfTheSameHash) {
  QvIndexByHash entries;
  for (int i = 0; i < 2000; ++i) entries.Add(/*hash=*/7, i);
  entries.Add(/*hash=*/8, 2000);
  int asked = 0;
  // Counts the questions and answers false each time, so the search runs until it gives up at
  // kMostAlike. The answer is then 2001, the number passed in for "not found".
  const auto ask = [&](unsigned) { return ++asked < 0; };
  EXPECT_EQ(2001u, entries.FindFirst(7, 2001, ask));
  EXPECT_EQ(QvIndexByHash::kMostAlike, asked);
  EXPECT_EQ(2000u, entries.FindFirst(8, 2001, [](unsigned) { return true; }));
}

TEST(QvLinePattern, TenStandardOnesComeFirst) {
  QvLinePatterns patterns;
  AddStandardPatterns(patterns);
  EXPECT_EQ(kStandardPatternCount, patterns.Size());
  EXPECT_EQ(0u, patterns.Insert(new QvLinePattern(Solid()), nullptr));
  EXPECT_EQ(5u, patterns.Insert(new QvLinePattern(Dotted()), nullptr));
  // Another phase makes another pattern. It gets index 10, right behind the standard ones, as the
  // two inserts before added nothing.
  EXPECT_EQ(10u, patterns.Insert(new QvLinePattern(Dotted(), /*phase=*/0.5f), nullptr));
}

TEST(QvSessionTable, NamesOnlyWhatItHas) {
  const QvSerializationUUID file(1, 0, 0, 0);
  const auto dashed = [](float length) {
    const QvPtr<QvLinePattern> pattern = new QvLinePattern(QvTArray<float>(1, &length));
    pattern->SetNameVal(L"dashes");
    return pattern;
  };
  QvLinePatterns table;
  // Inserted without a file structure, so no names stand beside the entries until Update adds one.
  for (const float length : {1.0f, 2.0f}) table.Insert(dashed(length), nullptr);
  EXPECT_EQ(-1, table.Update(*dashed(3), file));
  EXPECT_EQ(1, table.Update(*dashed(2), file));
  EXPECT_STREQ(L"dashes", table.BaseValue(1).Get(0).NameVal());

  // Index 2 equals the size and the next call passes null, so neither changes anything; the third
  // call replaces the entry of length 2.
  table.SetAt(2, dashed(3));
  table.SetAt(1, nullptr);
  table.SetAt(1, dashed(3));
  EXPECT_EQ(2u, table.Size());
  EXPECT_EQ(1u, table.Index(*dashed(3)));
  // The old hash still leads to index 1, but the data there now has length 3 and compares unequal,
  // so the answer is Size().
  EXPECT_EQ(2u, table.Index(*dashed(2))) << "it was replaced";
  EXPECT_EQ(1u, table.BaseValue(1).SortedValues().size());
}
