/*
 * Growth, bounds, editing, assignment and object lifetime of the arrays are checked here, mostly
 * on lists of ints. Numbers builds a list whose values equal their indexes, a change is made, and
 * Text turns the result into a string to compare. The last two tests store owning pointers
 * instead, because there it shows when slots are overwritten, moved or destroyed.
 */
#include "foundation/QvArrays.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "foundation/QvPtr.h"

namespace {

// Each value is followed by a space, the last one too, so expected strings end with one and an
// empty list gives an empty string.
template <class List>
std::string Text(const List& list) {
  std::string text;
  for (int value : list) text += std::to_string(value) + " ";
  return text;
}

QvTArray<int> Numbers(int count) {
  QvTArray<int> numbers;
  for (int i = 0; i < count; ++i) numbers.Add(i);
  return numbers;
}

// Holds a reference to the caller's counter, so the counter must outlive the objects: tests
// declare it before the list.
struct Counted : QvgCountedObject {
  explicit Counted(int& alive) : m_alive(alive) { ++m_alive; }
  ~Counted() override { --m_alive; }
  int& m_alive;
};

}  // namespace

TEST(QvArrays, GrowByFivesThenByTenths) {
  QvTArray<int> list;
  std::vector<unsigned int> capacities;
  for (int i = 0; i < 120; ++i) {
    EXPECT_EQ(static_cast<unsigned int>(i), list.Add(i));
    if (capacities.empty() || capacities.back() != list.GetDataSize()) {
      capacities.push_back(list.GetDataSize());
    }
  }
  // Each step is the larger of 5 and a tenth of the capacity, rounded down: 60 + 6 = 66, 72 + 7 =
  // 79, 113 + 11 = 124.
  EXPECT_EQ((std::vector<unsigned int>{5, 10, 15, 20, 25, 30, 35, 40, 45, 50, 55, 60, 66, 72, 79,
                                       86, 94, 103, 113, 124}),
            capacities);
  EXPECT_EQ(119, list[119]);
}

TEST(QvArrays, RefuseIndexesAndSizesOutside) {
  QvTArray<int> list = Numbers(3);
  EXPECT_THROW(list[-1], QvStrongAssertFailed);
  EXPECT_THROW(list[3], QvStrongAssertFailed);
  EXPECT_THROW(QvTArray<int>()[0], QvStrongAssertFailed);
  EXPECT_THROW(list.SetSize(-1), QvStrongAssertFailed);
  // With ints of four bytes this makes 2^32 bytes, one more than 32 bits can count. The index
  // below has no successor in 32 bits either.
  EXPECT_THROW(list.Allocate(0x40000000), QvStrongAssertFailed);
  EXPECT_THROW(list.InsertAt(0xFFFFFFFF, 7), QvStrongAssertFailed);
  EXPECT_EQ("0 1 2 ", Text(list));
}

// Each case starts with 0 to 4 in a full storage of five, so adding or inserting an own element
// makes the list grow while that value is still needed. Inserting at 7 fills slots 5 and 6 with
// zeros. ReverseArray excludes its end: 1 and 4 turn round the elements 1 to 3.
TEST(QvArrays, InsertRemoveAndReverse) {
  const struct {
    const char* what;
    void (*change)(QvTArray<int>&);
    const char* result;
  } cases[] = {
      {"insert inside a full list", [](QvTArray<int>& l) { l.InsertAt(1, 9); }, "0 9 1 2 3 4 "},
      {"insert beyond the end", [](QvTArray<int>& l) { l.InsertAt(7, 9); }, "0 1 2 3 4 0 0 9 "},
      {"insert an own element", [](QvTArray<int>& l) { l.InsertAt(0, l[4]); }, "4 0 1 2 3 4 "},
      {"add an own element", [](QvTArray<int>& l) { l.Add(l[2]); }, "0 1 2 3 4 2 "},
      {"remove the first", [](QvTArray<int>& l) { l.RemoveAt(0); }, "1 2 3 4 "},
      {"remove the last", [](QvTArray<int>& l) { l.RemoveAt(4); }, "0 1 2 3 "},
      {"remove outside", [](QvTArray<int>& l) { l.RemoveAt(5); }, "0 1 2 3 4 "},
      {"remove a value", [](QvTArray<int>& l) { EXPECT_EQ(3, l.Remove(3)); }, "0 1 2 4 "},
      {"remove no value", [](QvTArray<int>& l) { EXPECT_EQ(-1, l.Remove(8)); }, "0 1 2 3 4 "},
      {"add a known value", [](QvTArray<int>& l) { EXPECT_EQ(-1, l.AddUnique(4)); }, "0 1 2 3 4 "},
      {"reverse a part", [](QvTArray<int>& l) { l.ReverseArray(1, 4); }, "0 3 2 1 4 "},
      {"reverse too much", [](QvTArray<int>& l) { l.ReverseArray(0, 6); }, "0 1 2 3 4 "},
      {"append", [](QvTArray<int>& l) { EXPECT_EQ(2u, l.Append(Numbers(2))); }, "0 1 2 3 4 0 1 "},
      {"append itself", [](QvTArray<int>& l) { l.Append(l); }, "0 1 2 3 4 0 1 2 3 4 "},
      {"cut", [](QvTArray<int>& l) { l.SetDataSize(2); }, "0 1 "},
      {"assign itself", [](QvTArray<int>& l) { l = *&l; }, "0 1 2 3 4 "},
      {"assign a shorter one", [](QvTArray<int>& l) { l = Numbers(2); }, "0 1 "},
      {"shrink and grow again", [](QvTArray<int>& l) { l.ReSet(); l.SetSize(3); }, "0 1 2 "},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvTArray<int> list = Numbers(5);
    c.change(list);
    EXPECT_EQ(c.result, Text(list));
  }
}

TEST(QvArrays, ManySmallListsAreAppendedWithFewMoves) {
  QvTArray<int> list;
  unsigned int moves = 0;
  for (int i = 0; i < 10000; ++i) {
    const unsigned int before = list.GetDataSize();
    list.Append(Numbers(1));
    // Adds 1 when the capacity changed. Steps of five alone would change it 2000 times.
    moves += list.GetDataSize() != before;
  }
  EXPECT_EQ(10000u, list.GetSize());
  EXPECT_LT(moves, 200u);
}

TEST(QvArrays, AssigningAListWithoutStorageFreesTheStorage) {
  QvTArray<int> list = Numbers(5);
  const QvTArray<int> empty;
  list = empty;
  EXPECT_EQ(0u, list.GetDataSize());
  EXPECT_EQ(nullptr, list.GetDataArray());
}

TEST(QvArrays, FreedSlotsKeepTheirObjectsUntilTheStorageGoes) {
  int alive = 0;
  QvSArray<QvPtr<Counted>> list;
  for (int i = 0; i < 7; ++i) list.Add(new Counted(alive));
  // A second pointer to the same object finds it. This temporary is gone after the statement and
  // keeps nothing alive.
  EXPECT_EQ(2, list.FindElement(QvPtr<Counted>(list[2])));
  list.RemoveAt(6);
  // Only the size fell: slot 6 still holds its pointer.
  EXPECT_EQ(7, alive);
  list.RemoveAt(0);
  EXPECT_EQ(6, alive);  // the first object was overwritten, the freed slot holds the last but one
  list.ReSet();
  EXPECT_EQ(6, alive);
  // Unlike ReSet, this gives up the storage, and the objects go with it.
  list.SetDataSize(0);
  EXPECT_EQ(0, alive);
}

// Copying such a pointer yields another object, as the copied list shows at the end. So the
// address of the first one survives growth and insertion only if elements are moved.
TEST(QvArrays, GrowingKeepsExclusivelyOwnedObjects) {
  QvSArray<QvPtrHas<QvgCountedObject>> list;
  QvgCountedObject* first = new QvgCountedObject;
  list.Add(first);
  for (int i = 0; i < 20; ++i) list.Add(new QvgCountedObject);
  list.InsertAt(0, new QvgCountedObject);
  EXPECT_EQ(first, list[1].Value());
  const QvSArray<QvPtrHas<QvgCountedObject>> copy(list);
  EXPECT_NE(first, copy[1].Value());
}
