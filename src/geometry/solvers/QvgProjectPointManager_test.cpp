/*
 * Checks which entries the manager drops and how their owners learn of it. A long random run
 * compares it with a plain list kept in order of use; two shorter tests cover the byte limit and
 * indexes that name no entry. Projector and Owner have just the members that the manager touches.
 */
#include "geometry/solvers/QvgProjectPointManager.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>
#include <vector>

namespace {

struct Projector : QvgCountedObject {
  explicit Projector(unsigned long size) : size(size) {}
  unsigned long GetMemorySize() const { return size; }
  unsigned long size;
};
struct Owner {
  // Mutable, since the manager writes it through a pointer to a const owner.
  mutable int m_projectCacheIndex = -1;
};
using Manager = QvgProjectPointManager<Projector, Owner>;

// The owners of a manager as a plain list, the one used longest ago first.
class ListModel {
 public:
  void Use(int owner) {
    Remove(owner);
    m_owners.push_back(owner);
  }
  void Add(int owner) {
    // The count alone decides here: 100 projectors of one byte stay far below the byte limit.
    if (m_owners.size() == Manager::kEntries) m_owners.erase(m_owners.begin());
    m_owners.push_back(owner);
  }
  void Remove(int owner) {
    m_owners.erase(std::remove(m_owners.begin(), m_owners.end(), owner), m_owners.end());
  }
  bool Has(int owner) const {
    return std::find(m_owners.begin(), m_owners.end(), owner) != m_owners.end();
  }

 private:
  std::vector<int> m_owners;
};

}  // namespace

TEST(QvgProjectPointManager, DropsWhatWasUsedLongestAgo) {
  // More owners than the 100 entries, so that Add has to drop some.
  std::vector<Owner> owners(150);
  std::vector<QvPtr<Projector>> projectors(owners.size());
  auto manager = std::make_unique<Manager>();
  ListModel model;
  std::mt19937 random(7);
  for (int step = 0; step < 10000; ++step) {
    const int i = static_cast<int>(random() % owners.size());
    const Owner& owner = owners[i];
    if (!model.Has(i)) {
      projectors[i] = new Projector(1);
      ASSERT_EQ(kStatusOk, manager->Add(&owner, projectors[i], owner.m_projectCacheIndex));
      model.Add(i);
    } else if (random() % 4 == 0) {
      ASSERT_EQ(kStatusOk, manager->DeleteFromIndex(owner.m_projectCacheIndex));
      model.Remove(i);
    } else {
      ASSERT_EQ(projectors[i].Value(), manager->GetProjectPointObject(owner.m_projectCacheIndex));
      model.Use(i);
    }
    // Looks at the other owners too: the one that Add dropped must have lost its index, and nobody
    // else.
    for (int k = 0; k < 150; ++k) ASSERT_EQ(model.Has(k), owners[k].m_projectCacheIndex >= 0);
  }

  manager.reset();
  for (int k = 0; k < 150; ++k) {
    EXPECT_EQ(-1, owners[k].m_projectCacheIndex) << "an owner that lives on";
    // The one reference left is that of the test's own list.
    EXPECT_TRUE(!projectors[k] || projectors[k]->CountRef() == 1) << "released";
  }
}

TEST(QvgProjectPointManager, DropsEntriesUntilTheirMemoryFits) {
  Owner owners[5];
  QvPtr<Projector> projectors[5];
  Manager manager;  // tells its owners when it goes
  const auto add = [&](int i) {
    projectors[i] = new Projector(84);
    manager.Add(&owners[i], projectors[i], owners[i].m_projectCacheIndex);
  };
  for (int i = 0; i < 4; ++i) add(i);
  // They have grown since.  In 32 bits their sum is 2.
  for (int i = 0; i < 3; ++i) projectors[i]->size = 1431655766;
  // The sum starts at 4294967382 bytes, so entries 0, 1 and 2 must go before the 84 bytes of entry
  // 3 fit.
  add(4);
  const int expected[] = {-1, -1, -1, 3, 2};  // the entry that was freed last is taken first
  for (int i = 0; i < 5; ++i) EXPECT_EQ(expected[i], owners[i].m_projectCacheIndex) << i;
}

TEST(QvgProjectPointManager, RefusesIndexesWithoutEntry) {
  Manager manager;
  // 0 and 99 are in range but free; -1 and 100 lie just outside.
  for (const int index : {-1, 0, 99, 100}) {
    EXPECT_EQ(kStatusInvalidInput, manager.DeleteFromIndex(index)) << index;
    EXPECT_EQ(nullptr, manager.GetProjectPointObject(index)) << index;
  }
}
