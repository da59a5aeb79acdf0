/*
 * Checks the pointer list and its sorted kin with the addresses of letters as items, so that a
 * whole list can be compared as a short string. The first test also records what the free function
 * receives, in a string that the whole file shares and nothing clears. The others cover the byte
 * positions of fields, the reports for bad positions, lookup of scene nodes by name, and the order
 * and duplicates of a sorted list. Each list ends with Release.
 */
#include "host/scene/e3_SORTEDCOLLECTION.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <string>

#include "host/headless/Scene.h"

namespace {

std::string freed;

// Items are letters, and a list reads as its text.
void* Item(char letter) {
  // Static cells give a letter the same address on each call, so an item can be asked for again
  // with a second Item('e'). They also outlive the lists.
  static char letters[256];
  letters[static_cast<unsigned char>(letter)] = letter;
  return &letters[static_cast<unsigned char>(letter)];
}

char Letter(void* item) { return *static_cast<char*>(item); }

std::string Text(e3_COLLECTION& list) {
  std::string text;
  for (int i = 0; i < list.GetCount(); ++i) text += Letter(list.At(i));
  return text;
}

}  // namespace

TEST(Collection, ChangesItsItems) {
  auto* list = Collection::Create(0, 1);
  list->SetFreeFunction([](void* item) { freed += Letter(item); });
  for (const char letter : {'a', 'b', 'c', 'd'}) list->Insert(Item(letter));
  EXPECT_TRUE(list->AtInsert(0, Item('e')));
  EXPECT_TRUE(list->AtPut(1, Item('f')));
  // "abcd" became "eabcd" by the insertion and "efbcd" by AtPut; swapping the ends gives "dfbce".
  list->Swap(0, 4);
  EXPECT_EQ("dfbce", Text(*list));
  EXPECT_EQ(4, list->IndexOf(Item('e')));
  EXPECT_TRUE(list->AtDelete(0));
  EXPECT_EQ(3, list->IndexOf(Item('e')));   // although it was asked for before
  EXPECT_TRUE(list->DeleteItem(Item('e')));
  EXPECT_FALSE(list->DeleteItem(Item('e')));
  EXPECT_TRUE(list->AtFree(1));
  EXPECT_TRUE(list->FreeItem(Item('f')));
  // The overwritten 'a' and the deleted 'd' and 'e' never reach the free function. Release then
  // hands it the 'c' that is left.
  EXPECT_EQ("bf", freed);
  list->Release();
  EXPECT_EQ("bfc", freed);
}

// A host that was built without this code reads the fields where they stand.
TEST(Collection, HasItsFieldsInTheirPlaces) {
  // The six expected values all differ, so two fields that changed places would be noticed.
  auto* list = Collection::Create(5, 3);
  list->Insert(Item('a'));
  list->Insert(Item('b'));
  const auto field = [&](int offset) {
    int value = 0;
    std::memcpy(&value, reinterpret_cast<const char*>(list) + offset, sizeof value);
    return value;
  };
  const int reserved = 8, references = 12, cacheIndex = 16, step = 40, capacity = 44, count = 56;
  EXPECT_EQ(0, field(reserved));
  EXPECT_EQ(1, field(references));
  EXPECT_EQ(-1, field(cacheIndex));
  EXPECT_EQ(3, field(step));
  EXPECT_EQ(5, field(capacity));
  EXPECT_EQ(2, field(count));
  list->Release();
}

TEST(Collection, ReportsPositionsThatItDoesNotHave) {
  unsetenv("DISPLAY");
  testing::internal::CaptureStderr();
  // No room and no step to grow by, so even the first Insert has to fail.
  auto* list = Collection::Create(0, 0);
  EXPECT_EQ(-1, list->Insert(Item('a')));
  EXPECT_EQ(nullptr, list->At(3));
  EXPECT_FALSE(list->AtInsert(-1, Item('a')));
  list->Release();
  EXPECT_EQ(
      "To many items[0] in collection\n"
      "Invalid index[3] in access to collection\n"
      "Invalid index[-1] in access to collection\n",
      testing::internal::GetCapturedStderr());
}

TEST(Collection, FindsObjectsByName) {
  headless::Scene scene;
  auto* list = Collection::Create(2, 2);
  for (const wchar_t* name : {L"wheel", L"axle"}) {
    e3_NODE* node = scene.CreateNode(0, 0, nullptr);
    node->SetName(name);
    list->Insert(node);
  }
  EXPECT_EQ(scene.nodes.items[1], list->GetByNameA("axle", 0));
  EXPECT_EQ(scene.nodes.items[1], list->GetByNameW(L"axle", kClassNode));
  EXPECT_EQ(nullptr, list->GetByNameW(L"axle", kClassMesh));
  EXPECT_EQ(nullptr, list->GetByNameW(L"Axle", -1));
  list->Release();
}

TEST(e3_SORTEDCOLLECTION, KeepsItsOrder) {
  const auto compare = [](void* item, void* key, e3_WORD) { return Letter(item) - Letter(key); };
  auto* list = e3_SORTEDCOLLECTION::Create(compare, 0, 4);
  for (const char letter : {'c', 'a', 'd', 'b'}) list->Insert(Item(letter));
  EXPECT_EQ(-1, list->Insert(Item('c')));
  EXPECT_FALSE(list->EnableDuplicates(true));
  // EnableDuplicates returned false although it took effect: the second 'c' is now accepted, and
  // IndexOf gives the first of the two.
  EXPECT_EQ(2, list->Insert(Item('c')));
  EXPECT_EQ("abccd", Text(*list));
  EXPECT_EQ(2, list->IndexOf(Item('c')));
  EXPECT_EQ(-1, list->IndexOf(Item('x')));
  list->Release();
}
