/*
 * Keeps an ordered, growing array of untyped pointers, which go to the freeItem callback, if set,
 * when freeing is asked for or the collection ends. Additions pass through AtInsert, single
 * removals through AtDelete. At remembers the entry it last gave out, and changes to the entries
 * call ForgetLast, because that index or pointer may no longer hold.
 */
#include "host/scene/Collection.h"

#include <algorithm>
#include <new>
#include <utility>

#include "host/interface/e3_GENERIC.h"
#include "host/scene/e3Error.h"
#include "host/scene/e3_STRING.h"

static const int kLargestCapacity = 0xFFFFFFF;

static bool stReportIndex(int index) {
  e3Error("Invalid index[%d] in access to collection", index);
  return false;
}

// A failed allocation leaves items null, which is how Create notices it.
Collection::Collection(int wanted, int growth) {
  step = growth;
  if (wanted > 0) items = new (std::nothrow) void*[wanted]();
  if (items != nullptr) capacity = wanted;
}

Collection* Collection::Create(int capacity, int step) {
  Collection* created = new Collection(capacity, step);
  if (capacity <= 0 || created->items != nullptr) return created;
  created->Release();
  return nullptr;
}

Collection::~Collection() {
  FreeAll();
  delete[] items;
}

void Collection::ForgetLast() {
  cacheIndex = -1;
  cacheItem = nullptr;
}

void* Collection::At(int index) {
  if (!IsIndexValid(index)) {
    stReportIndex(index);
    return nullptr;
  }
  cacheIndex = index;
  cacheItem = items[index];
  return cacheItem;
}

bool Collection::AtPut(int index, void* item) {
  if (!IsIndexValid(index)) return stReportIndex(index);
  ForgetLast();
  items[index] = item;
  return true;
}

bool Collection::AtDelete(int index) {
  if (!IsIndexValid(index)) return stReportIndex(index);
  ForgetLast();
  std::copy(items + index + 1, items + count, items + index);
  --count;
  return true;
}

// The old array goes only after the new one is filled, so a failure keeps the entries. With 600
// entries, a step of 4 becomes 256 and the new capacity 856.
bool Collection::Grow() {
  // A long list grows by long steps, from now on.
  if (count > 512) step = std::max(step, count <= 2048 ? 256 : count < 16385 ? 1024 : 8192);
  // Adding in long long avoids overflow before the cap applies. In a full list of up to 512
  // entries a step of 0 yields no larger size, so growth fails.
  const int larger = static_cast<int>(std::min<long long>(count + 0LL + step, kLargestCapacity));
  if (larger <= capacity) {
    e3Error("To many items[%d] in collection", larger);
    return false;
  }
  void** moved = new (std::nothrow) void*[larger]();
  if (moved == nullptr) return false;
  std::copy(items, items + count, moved);
  delete[] items;
  items = moved;
  capacity = larger;
  return true;
}

bool Collection::AtInsert(int index, void* item) {
  if (index < 0 || index > count) return stReportIndex(index);
  if (count == capacity && !Grow()) return false;
  ForgetLast();
  // Copying from the end protects the overlapping tail: inserting at 1 in a, b, c moves c first,
  // then b.
  std::copy_backward(items + index, items + count, items + count + 1);
  items[index] = item;
  ++count;
  return true;
}

int Collection::Insert(void* item) { return AtInsert(count, item) ? count - 1 : -1; }

int Collection::IndexOf(void* item) {
  // Without the index test, a search for null would match the empty cache and return -1. Of
  // duplicates, the one last read with At wins.
  if (cacheIndex >= 0 && cacheItem == item) return cacheIndex;
  void** found = std::find(items, items + count, item);
  return found == items + count ? -1 : static_cast<int>(found - items);
}

bool Collection::DeleteItem(void* item) {
  const int index = IndexOf(item);
  return index >= 0 && AtDelete(index);
}

void Collection::DeleteAll() {
  ForgetLast();
  count = 0;
}

void Collection::Swap(int i, int j) {
  if (!IsIndexValid(i) || !IsIndexValid(j)) {
    stReportIndex(IsIndexValid(i) ? j : i);
    return;
  }
  ForgetLast();
  std::swap(items[i], items[j]);
}

// Null entries are passed to freeItem too.
void Collection::FreeAll() {
  if (freeItem != nullptr) std::for_each(items, items + count, freeItem);
  DeleteAll();
}

bool Collection::AtFree(int index) {
  if (!IsIndexValid(index)) return stReportIndex(index);
  // The pointer must be read before AtDelete closes the gap over it.
  if (freeItem != nullptr) freeItem(items[index]);
  return AtDelete(index);
}

bool Collection::FreeItem(void* item) {
  if (!DeleteItem(item)) return false;
  if (freeItem != nullptr) freeItem(item);
  return true;
}

// The temporary string lives until GetByNameW returns, so its buffer stays valid throughout.
void* Collection::GetByNameA(const char* name, int type) {
  return name == nullptr ? nullptr : GetByNameW(e3_STRING(name).GetBuffer(), type);
}

// Entries must be e3_GENERIC objects, as the cast checks nothing. Type 0 or -1 accepts any type,
// and an empty name matches nothing.
static bool stIsNamed(void* item, const wchar_t* name, int type) {
  e3_GENERIC* object = static_cast<e3_GENERIC*>(item);
  if (object == nullptr || (type != 0 && type != -1 && object->GetType() != type)) return false;
  e3_STRING own;
  wchar_t nothing;
  const int length = object->GetName(&nothing, 1);
  if (length <= 0 || !own.ReAlloc(length)) return false;
  object->GetName(own.GetBuffer(), length + 1);
  return own == name;
}

void* Collection::GetByNameW(const wchar_t* name, int type) {
  if (name == nullptr) return nullptr;
  if (stIsNamed(cacheItem, name, type)) return cacheItem;
  void** found =
      std::find_if(items, items + count, [&](void* item) { return stIsNamed(item, name, type); });
  return found == items + count ? nullptr : *found;
}
