/// The plug-in's list of pointers.  See e3_COLLECTION for its operations.
///
///     e3_COLLECTION* targets = Collection::Create(/*capacity=*/32, /*step=*/16);
///     targets->Insert(target);
///
/// A position outside the list is a fault of the caller: it is reported, and nothing is done.
#pragma once

#include "host/interface/e3_COLLECTION.h"

class Collection : public e3_COLLECTION {
 public:
  /// Null where there is no memory for `capacity` items.
  static Collection* Create(int capacity, int step);

  /// An empty list with room for `capacity` items.  When it is full it grows by `step`; a long
  /// list by more.
  Collection(int capacity, int step);
  ~Collection() override;   // frees the items, if there is a free function

  void SetFreeFunction(void (*function)(void*)) { freeItem = function; }

  void DeleteThis() override { delete this; }
  void* At(int index) override;
  bool AtDelete(int index) override;
  bool AtFree(int index) override;
  bool AtInsert(int index, void* item) override;
  bool AtPut(int index, void* item) override;
  bool DeleteItem(void* item) override;
  void DeleteAll() override;
  int IndexOf(void* item) override;
  int Insert(void* item) override;
  void Swap(int i, int j) override;
  void FreeAll() override;
  bool FreeItem(void* item) override;
  void* GetByNameA(const char* name, int type) override;
  void* GetByNameW(const wchar_t* name, int type) override;

 private:
  Collection(const Collection&) = delete;
  Collection& operator=(const Collection&) = delete;

  bool Grow();
  void ForgetLast();   // the items have changed
};
