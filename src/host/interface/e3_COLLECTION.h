/// A list of pointers, as host and plug-in hand them to each other.  The items belong to others.
///
///     e3_COLLECTION* nodes = scene->GetTemplateNodes(id);
///     for (int i = 0; i < nodes->GetCount(); ++i) Use(static_cast<e3_NODE*>(nodes->At(i)));
///     nodes->Release();
///
/// Whoever makes a list brings its operations.  Those that change it do nothing here: a list may
/// be there to be read only.
#pragma once

#include "host/interface/e3_EXTENSION.h"

class e3_COLLECTION : public e3_interface {
 public:
  int GetCount() const { return count; }

  virtual ~e3_COLLECTION() = default;   // [3] and [4]

  /// Null, with a report, for a position outside the list.
  virtual void* At(int index) = 0;   // [5]

  // Each answers false where there is no such position or item.
  virtual bool AtDelete(int) { return false; }             // [6]
  virtual bool AtFree(int) { return false; }               // [7]  with the free function
  virtual bool AtInsert(int, void*) { return false; }      // [8]  before the item at a position
  virtual bool AtPut(int, void*) { return false; }         // [9]  in its place
  virtual bool DeleteItem(void*) { return false; }         // [10]
  virtual void DeleteAll() {}                              // [11]

  /// The position of an item, or -1.
  virtual int IndexOf(void*) { return -1; }                // [12]
  /// Adds an item and returns its position, or -1.
  virtual int Insert(void*) { return -1; }                 // [13]
  virtual void Swap(int, int) {}                           // [14]
  virtual bool IsIndexValid(int index) { return index >= 0 && index < count; }   // [15]
  virtual void FreeAll() {}                                // [16]
  virtual bool FreeItem(void*) { return false; }           // [17]

  /// Of a list of e3_GENERIC: the first one of that name and e3_TYPE; any type for 0 and -1.
  virtual void* GetByNameA(const char*, int) { return nullptr; }      // [18]
  virtual void* GetByNameW(const wchar_t*, int) { return nullptr; }   // [19]

 protected:
  int cacheIndex = -1;           // what was asked for last
  void* cacheItem = nullptr;
  void (*freeItem)(void*) = nullptr;
  int step = 0;                  // by which the list grows
  int capacity = 0;
  void** items = nullptr;
  int count = 0;
};
