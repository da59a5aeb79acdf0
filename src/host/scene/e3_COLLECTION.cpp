/*
 * Finds, reads and removes pointers by position. At and AtDelete ask IsIndexValid first, which
 * reports a bad position, so the vector is not indexed outside its range.
 */
#include "host/scene/e3_COLLECTION.h"

#include <algorithm>

#include "host/scene/e3Error.h"

bool e3_COLLECTION::IsIndexValid(int index) const {
  if (index >= 0 && index < GetCount()) return true;
  e3Error("Invalid index[%d] in access to collection", index);
  return false;
}

void* e3_COLLECTION::At(int index) const { return IsIndexValid(index) ? items_[index] : nullptr; }

int e3_COLLECTION::IndexOf(const void* item) const {
  const auto found = std::find(items_.begin(), items_.end(), item);
  return found == items_.end() ? -1 : static_cast<int>(found - items_.begin());
}

bool e3_COLLECTION::AtDelete(int index) {
  if (!IsIndexValid(index)) return false;
  // Later items move down by one position.
  items_.erase(items_.begin() + index);
  return true;
}
