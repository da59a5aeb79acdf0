#include "host/scene/VarArray.h"

#include <algorithm>

bool VarArray::IsTypeOf(const char* name) {
  return strcasecmp(name, "VARARRAY") == 0 || e3_REFSOURCE::IsTypeOf(name);
}

e3_var* VarArray::At(int index) {
  if (index < 0) index += size();
  if (index < 0 || index > size()) throw "VarArray: invalid array index";
  if (index == size()) elements_.emplace_back();
  return &elements_[index];
}

e3_varArray* VarArray::Clone(int deep) {
  VarArray* clone = new VarArray;
  for (const e3_var& element : elements_) {
    clone->elements_.push_back(element);
    clone->elements_.back().MakeUnique(deep);
  }
  return clone;
}

bool VarArray::compare_contents(e3_varArray* other) {
  if (other->size() != size()) return false;
  for (int i = 0; i < size(); ++i)
    if (elements_[i] != *other->At(i)) return false;
  return true;
}

int VarArray::erase(int first, int count) {
  if (first < 0 || first >= size() || count < 0) return 0;
  count = std::min(count, size() - first);
  const auto start = elements_.begin() + first;
  elements_.erase(start, start + count);
  return count;
}
