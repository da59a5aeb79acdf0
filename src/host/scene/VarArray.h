/// A list of variants, shared by reference.  An element's address stays valid while others are
/// added.
#pragma once

#include <deque>

#include "host/scene/e3_var.h"

class VarArray final : public e3_REFSOURCE {
 public:
  VarArray() = default;

  void DeleteThis() override { delete this; }
  const char* GetInterfaceName() override { return "VARARRAY"; }
  bool IsTypeOf(const char* name) override;

  /// A negative index counts from the end, and the size itself adds a void element.  Throws a
  /// const char* for any other index outside the array.
  e3_var* At(int index);

  int size() const { return static_cast<int>(elements_.size()); }

  /// A copy that shares no array and no keyed object with this one.  The caller's reference.
  VarArray* Clone(int deep) const;

 private:
  ~VarArray() = default;

  std::deque<e3_var> elements_;
};
