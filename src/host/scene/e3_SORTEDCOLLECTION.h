/// A list that keeps its items in the order of a compare function.
#pragma once

#include "host/scene/Collection.h"

class e3_SORTEDCOLLECTION final : public Collection {
 public:
  /// Negative when the item stands before the key, 0 when they are equal.
  using Compare = int (*)(void* item, void* key, e3_WORD user);

  static e3_SORTEDCOLLECTION* Create(Compare compare, int capacity, int step);
  e3_SORTEDCOLLECTION(Compare function, int capacity, int step)
      : Collection(capacity, step), compare(function) {}

  int IndexOf(void* item) override;   // of one that is equal
  /// At its place in the order, before its equals.  -1 where an equal item is there already,
  /// unless duplicates are allowed.
  int Insert(void* item) override;

  /// Tells whether there is an item equal to the key, and stores the place of the first one, or
  /// the place where it would stand.
  virtual bool Search(void* key, int& index);            // [20]
  virtual bool EnableDuplicates(bool allowed);           // [21]  answers what was allowed before

 private:
  Compare compare;
  bool duplicates = false;
  e3_WORD user = 0;   // handed to the compare function
};
