/*
 * Checks the shared, owning and guarding pointers by counting live objects. Animal raises a static
 * count in its constructors and lowers it in its destructor, so a leak or a double deletion shows
 * as a wrong number. The small class family also serves the questions about kinds and the copies
 * that must keep their subclass. Because the count is shared, each test has to leave it at zero
 * for the next.
 */
#include "foundation/QvPtr.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"

namespace {

// A pointer to a merely declared class works as a plain member.
class Declared;
struct Holder {
  QvPtr<Declared> member;
  QvSArray<QvPtr<Declared>> list;
};
bool CopyAndTest(const Holder& holder) {
  Holder copy(holder);
  // Picks the constructor for nullptr_t; the one for T* would need the whole class to convert the
  // pointer to its base.
  copy.member = nullptr;
  copy.list = holder.list;
  return !copy.member && !holder.member;
}

constexpr unsigned int kTypeAnimal = 901, kTypeBird = 902, kTypeDuck = 903, kTypeRock = 904;

class Animal : public QvKindRoot<Animal, QvgCountedObjectWithType, kTypeAnimal> {
 public:
  explicit Animal(int legs) : m_legs(legs) { ++alive; }
  // Written out so that copies count as alive too. It leaves m_friend empty in the copy.
  Animal(const Animal& other) : QvKindRoot(other), m_legs(other.m_legs) { ++alive; }
  Animal& operator=(const Animal&) = default;
  ~Animal() override { --alive; }
  virtual Animal* Clone() const { return new Animal(*this); }

  static int alive;
  int m_legs;
  QvPtr<Animal> m_friend;
};
int Animal::alive = 0;

class Bird : public QvKind<Bird, Animal, kTypeBird, 77> {
 public:
  Bird() : QvKind(2) {}
  // Without this override, cloning a Bird through an Animal pointer would give a plain Animal.
  Bird* Clone() const override { return new Bird(*this); }
};
class Duck : public QvKind<Duck, Bird, kTypeDuck> {};
class Rock : public QvKindRoot<Rock, QvgCountedObjectWithType, kTypeRock> {};

}  // namespace

TEST(QvPtr, NeedsOnlyTheDeclarationOfAMember) { EXPECT_TRUE(CopyAndTest(Holder())); }

TEST(QvKind, AnswersForTheClassAndItsBases) {
  Duck duck;
  const QvgCountedObjectWithType* object = &duck;
  EXPECT_EQ(kTypeDuck, object->GetType());
  // Duck names no such number itself and answers with the one given for Bird.
  EXPECT_EQ(77u, object->GetSerializationType2());
  EXPECT_TRUE(object->IsKindOf(kTypeDuck) && object->IsKindOf(kTypeBird));
  EXPECT_TRUE(object->IsKindOf(kTypeAnimal));
  EXPECT_FALSE(object->IsKindOf(kTypeRock));
  EXPECT_EQ(&duck, QvCast<Bird>(object));
  EXPECT_EQ(nullptr, QvCast<Rock>(object));
  EXPECT_EQ(nullptr, QvCast<Bird>(static_cast<Animal*>(nullptr)));
  EXPECT_EQ(object, Qv_Cast_Ptr_Function(object, kTypeAnimal));
}

TEST(QvPtr, CountsItsHolders) {
  QvPtr<Bird> bird = new Bird;
  EXPECT_FALSE(bird->IsShared());
  {
    QvPtr<Animal> animal = bird;
    QvCstPtr<Animal> reader(animal);
    EXPECT_EQ(3, bird->CountRef());
    EXPECT_TRUE(animal == bird && reader == animal);
    // A copied object starts without holders, whatever the count of its source; assignment leaves
    // both counts alone.
    Bird copy(*bird);
    EXPECT_FALSE(copy.IsOwned());
    copy = *bird;
    EXPECT_FALSE(copy.IsOwned());
    EXPECT_EQ(3, bird->CountRef());
  }
  // The temporary pointer raises the count to 2 before the old hold is dropped, so the object
  // survives and ends at 1.
  bird = bird.Value();
  EXPECT_EQ(1, bird->CountRef());
  Bird* released = bird.Release();
  EXPECT_EQ(0, released->CountRef());
  EXPECT_FALSE(bird);
  EXPECT_THROW(bird->IsOwned(), QvStrongAssertFailed);
  // A released object has count 0 and can be taken up again like a new one.
  bird = released;
  bird = nullptr;
  EXPECT_EQ(0, Animal::alive);
}

TEST(QvPtr, SurvivesBeingAssignedWhatItsObjectHolds) {
  QvPtr<Animal> animal = new Animal(4);
  animal->m_friend = new Animal(8);
  // The friend's count rises to 2 before the first animal is deleted; that deletion drops it to 1.
  animal = animal->m_friend;
  EXPECT_EQ(8, animal->m_legs);
  EXPECT_EQ(1, Animal::alive);
}

TEST(QvPtrProtect, KeepsAFreeObjectFree) {
  Animal onTheStack(4);
  {
    // Declared first, so it goes last: the count runs 1, 2, 1, 0. Without it, the holder would
    // delete an object on the stack.
    QvPtrProtect protect(&onTheStack);
    QvPtr<Animal> holder(&onTheStack);
  }
  EXPECT_EQ(0, onTheStack.CountRef());
}

TEST(QvPtrHas, OwnsAlone) {
  Animal* fresh = new Bird;
  QvPtrHas<Animal> owner(fresh);
  EXPECT_EQ(fresh, owner.Value());
  // A count of -1 marks an object with a sole owner.
  EXPECT_EQ(-1, fresh->CountRef());

  QvPtr<Animal> shared = new Bird;
  // The object is already held, so the owner clones it and leaves its count at 1.
  QvPtrHas<Animal> copied(shared);
  EXPECT_NE(shared.Value(), copied.Value());
  EXPECT_EQ(1, shared->CountRef());
  EXPECT_TRUE(copied->IsKindOf(kTypeBird)) << "a copy is of the same subclass";

  copied = owner;
  EXPECT_NE(fresh, copied.Value());
  // Assigning the pointer it already holds changes nothing.
  copied = copied.Value();
  {
    // Counted pointers that come and go leave the object to its owner.
    QvPtr<Animal> one(fresh), two(fresh);
  }
  EXPECT_EQ(-1, fresh->CountRef());
  owner = nullptr;
  copied = nullptr;
  EXPECT_THROW(*copied, QvStrongAssertFailed);
  // The one left is the bird that shared holds.
  EXPECT_EQ(1, Animal::alive);
}

// Copies, assignments, releases and guards in any order: every object is deleted exactly once.
TEST(QvPtr, RandomUseDeletesEachObjectOnce) {
  // A fixed seed repeats the same steps on each run.
  std::mt19937 random(7);
  {
    std::vector<QvPtr<Animal>> counted(8);
    std::vector<QvPtrHas<Animal>> owned(8);
    for (int step = 0; step < 100000; ++step) {
      QvPtr<Animal>& to = counted[random() % 8];
      QvPtr<Animal>& from = counted[random() % 8];
      QvPtrHas<Animal>& owner = owned[random() % 8];
      switch (random() % 8) {
        case 0: to = new Bird; break;
        case 1: to = from; break;
        case 2: to = nullptr; break;
        case 3: owner = to; break;
        // May pick the same slot twice, which must leave the object in place.
        case 4: owner = owned[random() % 8]; break;
        case 5: owner = new Animal(3); break;
        case 6:
          // Release sets the count to 0, so nobody else may hold the object. The owner then takes
          // it without a copy.
          if (to && !to->IsShared()) owner = to.Release();
          break;
        case 7:
          // The guard uses the object without a test for null.
          if (to) {
            QvPtrProtect protect(to);
            QvPtr<Animal> holder(to);
          }
          break;
      }
    }
  }
  // Both vectors are gone by now, and with them the last holders.
  EXPECT_EQ(0, Animal::alive);
}

// An operation that hands out a new object, as many do.
static enum_QvStatus stMakeBird(bool make, bool succeed, Animal*& out) {
  EXPECT_EQ(nullptr, out);
  if (make) out = new Bird;
  return succeed ? kStatusOk : kStatusSevere;
}

TEST(QvOut, TakesOverWhatAnOperationHandsOut) {
  {
    QvPtr<Animal> animal;
    const auto make = [&](bool make, bool succeed) {
      // The temporary from QvOut fills animal when it is destroyed, also on the way out after a
      // failure.
      QV_RETURN_IF_FAILED(stMakeBird(make, succeed, QvOut(animal)));
      EXPECT_TRUE(animal) << "held before the next statement";
      return kStatusOk;
    };
    EXPECT_EQ(kStatusOk, make(true, true));
    EXPECT_EQ(1, animal->CountRef());
    EXPECT_EQ(kStatusSevere, make(true, false));
    EXPECT_EQ(1, animal->CountRef()) << "held although the function was left at once";
    EXPECT_EQ(1, Animal::alive) << "the one before has gone";
    // Nothing is handed out, so the bird held until now is let go and the pointer ends up empty.
    EXPECT_EQ(kStatusSevere, make(false, false));
    EXPECT_FALSE(animal);
  }
  EXPECT_EQ(0, Animal::alive);
}
