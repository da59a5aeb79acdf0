/*
 * Checks how entries are found, ordered, erased, merged and compared. Each test makes its objects
 * with NewObject and declares the owning variant first, since the plain pointer is good only while
 * that variant holds the object.
 */
#include "host/scene/VarObject.h"

#include <gtest/gtest.h>

#include <string>

// A new object; the variant keeps it alive.
static VarObject* NewObject(e3_var& owner) {
  VarObject* object = new VarObject;
  // The variant takes over the reference that the new object starts with, so none is left to
  // release by hand.
  owner = e3_var(object, /*addReference=*/false);
  return object;
}

TEST(VarObject, FindsEntriesByAnyFormOfTheirKey) {
  e3_var owner;
  VarObject* object = NewObject(owner);
  e3_var* const name = object->At("Name");
  e3_var* const twelve = object->At(12);
  // Without a "#" these are text keys: "12" gets an entry of its own beside the integer 12.
  for (int i = 0; i < 1000; ++i) object->At(std::to_string(i).c_str());

  EXPECT_EQ(name, object->At("NAME"));   // the address survived
  EXPECT_EQ(name, object->Lookup(L"name"));
  EXPECT_EQ(twelve, object->Lookup("#12"));
  EXPECT_EQ(twelve, object->Lookup(L"#12"));
  EXPECT_NE(twelve, object->Lookup("12"));
  // No digit follows the "#", so this is a text key, and none like it was added.
  EXPECT_EQ(nullptr, object->Lookup("#x"));
  EXPECT_EQ(nullptr, object->Lookup(13));
}

TEST(VarObject, IsReadByPosition) {
  e3_var owner;
  VarObject* object = NewObject(owner);
  *object->At("b") = 2;
  *object->At("A") = 1;
  *object->At(12) = 3;

  // The order is now 12, "A", "b", whatever the order of insertion.
  int number = -1;
  EXPECT_EQ(nullptr, object->KeyAt(0, &number));
  EXPECT_EQ(12, number);
  EXPECT_STREQ("#12", object->KeyAt(0, nullptr));
  EXPECT_STREQ("A", object->KeyAt(1, &number));
  EXPECT_EQ(0, number);
  e3_var key;
  EXPECT_TRUE(*object->ValueAt(2, key) == e3_var(2));
  EXPECT_STREQ("b", key.c_str());

  const char* const text = object->KeyAt(1, nullptr);
  EXPECT_TRUE(object->erase_at(1));
  EXPECT_STREQ("A", text);   // a host may still hold it
  // Two entries remain, so position 2 is just outside.
  EXPECT_FALSE(object->erase_at(2));
  EXPECT_STREQ("b", object->KeyAt(1, &number));
  EXPECT_TRUE(object->erase("#12"));
  // The same key as "#12", which is already gone.
  EXPECT_FALSE(object->erase(12));
  EXPECT_EQ(1, object->size());
}

TEST(VarObject, MergesAndCompares) {
  e3_var ownerOfSource, ownerOfTarget;
  VarObject* source = NewObject(ownerOfSource);
  VarObject* target = NewObject(ownerOfTarget);
  *source->At("a") = "new";
  *source->At(7) = 7.0;
  *target->At("A") = "old";

  // Adds 7 but keeps "old", so the sizes agree and the values differ.
  source->merge_to(target, /*overwrite=*/0);
  EXPECT_STREQ("old", target->At("a")->c_str());
  EXPECT_FALSE(source->compare_contents(target));
  source->merge_to(target, /*overwrite=*/1);
  EXPECT_TRUE(source->compare_contents(target));
  *target->At("b") = 1;
  // Three entries against two: the sizes alone decide.
  EXPECT_FALSE(source->compare_contents(target));
  target->clear();
  EXPECT_EQ(0, target->size());
}
