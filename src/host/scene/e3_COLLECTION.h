/// A list of pointers that belong to others.
#pragma once

#include <vector>

class e3_COLLECTION {
 public:
  int GetCount() const { return static_cast<int>(items_.size()); }

  /// A position outside the list is a fault of the caller: it is reported, and null returned.
  void* At(int index) const;

  /// The first position of an item, or -1.
  int IndexOf(const void* item) const;

  void Insert(void* item) { items_.push_back(item); }

  /// False, with a report, for a position outside the list.
  bool AtDelete(int index);

 private:
  bool IsIndexValid(int index) const;

  std::vector<void*> items_;
};
