/*
 * Tests the map with small numbers in place of pointers, which it never follows. One test fixes
 * the order of listing and walking, the other compares a long random run with std::unordered_map
 * after each step.
 */
#include "foundation/QvMapPtrToPtr.h"

#include <gtest/gtest.h>

#include <random>
#include <unordered_map>

static void* Number(std::uintptr_t n) { return reinterpret_cast<void*>(n); }

TEST(QvMapPtrToPtr, ListsKeysInTheOrderInWhichTheyCame) {
  QvMapPtrToPtr map;
  QvTArray<void*> keys, values;
  // The last key is 0, a null pointer, which must work like any other.
  for (int i = 100; i >= 0; --i) map.SetAt(Number(i), Number(2 * i));
  // A new value leaves the key in its place: with 100 gone and 99 first, 50 stands at index 99 -
  // 50 = 49.
  map.SetAt(Number(50), Number(7));
  map.RemoveKey(Number(100));
  map.GetKeysArray(keys);
  map.GetValuesArray(values);
  ASSERT_EQ(100u, keys.Size());
  EXPECT_EQ(Number(99), keys[0]);
  EXPECT_EQ(Number(0), keys[99]);
  EXPECT_EQ(Number(7), values[49]);

  QvMapPtrToPtr::Position position = map.GetStartPosition();
  unsigned int walked = 0;
  for (void *key = nullptr, *value = nullptr; position != 0; ++walked) {
    map.GetNextAssoc(position, key, value);
    EXPECT_EQ(keys[walked], key);
    EXPECT_EQ(values[walked], value);
  }
  EXPECT_EQ(100u, walked);
}

// Keys that come, change and go at random, in numbers and in addresses, beside the standard map.
TEST(QvMapPtrToPtr, AgreesWithTheStandardMap) {
  // The shifts put the varying bits low, as in plain numbers, or higher up, as in addresses. They
  // also seed the generator, so each run repeats.
  for (int shift : {0, 4, 20, 40}) {
    std::mt19937 random(shift);
    QvMapPtrToPtr map;
    std::unordered_map<void*, void*> expected;
    for (int step = 0; step < 50000; ++step) {
      // Mostly growing at first, mostly shrinking later, down to nothing.
      void* key = Number(std::uintptr_t(random() % 2000) << shift);
      // Adding becomes rarer step by step: nearly certain at first, even at step 25000, impossible
      // at the last.
      if (int(random() % 50000) > step) {
        map.SetAt(key, Number(step));
        expected[key] = Number(step);
      } else {
        ASSERT_EQ(expected.erase(key) == 1, map.RemoveKey(key));
      }
      void* const other = Number(std::uintptr_t(random() % 2000) << shift);
      void* value = nullptr;
      const auto found = expected.find(other);
      ASSERT_EQ(found != expected.end(), map.Lookup(other, value));
      // An absent key must leave `value` null.
      ASSERT_EQ(found != expected.end() ? found->second : nullptr, value);
      ASSERT_EQ(int(expected.size()), map.GetCount());
    }
  }
}
