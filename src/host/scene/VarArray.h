/// A list of variants, shared by reference.  See e3_varArray for its operations.
#pragma once

#include <deque>

#include "host/scene/e3_var.h"

class VarArray final : public e3_varArray {
 public:
  VarArray() = default;

  void DeleteThis() override { delete this; }
  const char* GetInterfaceName() override { return "VARARRAY"; }
  bool IsTypeOf(const char* name) override;

  e3_var* At(int index) override;
  void clear() override { elements_.clear(); }
  int size() override { return static_cast<int>(elements_.size()); }
  void resize(int count) override { elements_.resize(count); }
  void append(const e3_var& value) override { elements_.push_back(value); }
  e3_varArray* Clone(int deep) override;
  bool compare_contents(e3_varArray* other) override;
  int erase(int first, int count) override;

  // See ObjectStream.h.  Answer 1, or -4 when not all was saved or loaded.
  int Save(e3_STREAM* stream, e3_CONTEXT* context) override;
  int Load(e3_STREAM* stream, e3_CONTEXT* context) override;

 private:
  ~VarArray() = default;

  std::deque<e3_var> elements_;   // their addresses last
};

/// An empty one: the caller's reference.
e3_varArray* CreateVarArray();
