/*
 * Keeps a collection in order by binary search. IndexOf and Insert both rely on the place that
 * Search stores, so an item must not change its rank while it is in the list.
 */
#include "host/scene/e3_SORTEDCOLLECTION.h"

#include <utility>

e3_SORTEDCOLLECTION* e3_SORTEDCOLLECTION::Create(Compare compare, int capacity, int step) {
  e3_SORTEDCOLLECTION* created = new e3_SORTEDCOLLECTION(compare, capacity, step);
  if (created->capacity >= capacity) return created;
  created->Release();
  return nullptr;
}

bool e3_SORTEDCOLLECTION::Search(void* key, int& index) {
  bool found = false;
  int low = 0;
  int high = count - 1;
  while (low <= high) {
    const int middle = low + (high - low) / 2;
    const int order = compare(items[middle], key, user);
    if (order < 0) {
      low = middle + 1;
    } else {
      // Goes on to the left after a match, so low ends at the first equal item: in 1 3 3 5, the
      // key 3 gives position 1.
      high = middle - 1;
      if (order == 0) found = true;
    }
  }
  index = low;
  return found;
}

int e3_SORTEDCOLLECTION::IndexOf(void* item) {
  int index = 0;
  return Search(item, index) ? index : -1;
}

int e3_SORTEDCOLLECTION::Insert(void* item) {
  int index = 0;
  if (Search(item, index) && !duplicates) return -1;
  return AtInsert(index, item) ? index : -1;
}

bool e3_SORTEDCOLLECTION::EnableDuplicates(bool allowed) {
  return std::exchange(duplicates, allowed);
}
