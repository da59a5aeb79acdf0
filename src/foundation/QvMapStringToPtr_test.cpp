/*
 * Pins down how QvMapStringToPtr treats a key that is set twice, a null or empty text as key, and
 * the values it still holds when it is emptied or destroyed.
 */
#include "foundation/QvMapStringToPtr.h"

#include <gtest/gtest.h>

#include "foundation/QvScopedValue.h"

TEST(QvMapStringToPtr, KeepsOrOverwritesAValue) {
  int first = 0, second = 0;
  QvMapStringToPtr map;
  EXPECT_EQ(1, map.SetAt(L"abc", &first, /*overwrite=*/false));
  EXPECT_EQ(1, map.SetAt(L"ab", &second, /*overwrite=*/false));
  EXPECT_EQ(0, map.SetAt(L"abc", &second, /*overwrite=*/false));
  EXPECT_EQ(&first, map.GetValueAt(L"abc"));
  EXPECT_EQ(1, map.SetAt(L"abc", &second, /*overwrite=*/true));
  EXPECT_EQ(&second, map.GetValueAt(L"abc"));
  EXPECT_EQ(nullptr, map.Search(L"abd"));
}

TEST(QvMapStringToPtr, TellsTheNullTextFromTheEmptyOne) {
  bool isNew = false;
  QvMapStringToPtr map;
  QvMapStringToPtrData* entry = map.Insert(QvString(), isNew);
  EXPECT_TRUE(isNew);
  EXPECT_EQ(entry, map.Insert(L"", isNew));
  EXPECT_FALSE(isNew);
  EXPECT_EQ(entry, map.Search(QvString()));
  EXPECT_EQ(nullptr, map.Search(L""));
}

TEST(QvMapStringToPtr, HandsValuesOnWhenTheirEntriesGo) {
  // Static because only a lambda without captures converts to the plain function pointer of the
  // hook.
  static int freed;
  freed = 0;
  void (*const free)(void*) = [](void* value) { freed += *static_cast<int*>(value); };
  const QvScopedValue hook(QvMapStringToPtrData::m_pFCallBackFreeData, free);
  int one = 1, ten = 10;
  {
    QvMapStringToPtr map;
    map.SetAt(L"a", &one, /*overwrite=*/false);
    map.SetAt(L"b", &ten, /*overwrite=*/false);
    EXPECT_EQ(0, freed);
    map.Terminate();
    EXPECT_EQ(11, freed);
    // The map still takes entries after Terminate; this one goes with the map itself, whose
    // destructor adds 1 to the 11.
    map.SetAt(L"a", &one, /*overwrite=*/false);
  }
  EXPECT_EQ(12, freed);
}
