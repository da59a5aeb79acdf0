#include "host/scene/VarArray.h"

bool VarArray::IsTypeOf(const char* name) {
  return strcasecmp(name, "VARARRAY") == 0 || e3_REFSOURCE::IsTypeOf(name);
}

e3_var* VarArray::At(int index) {
  if (index < 0) index += size();
  if (index < 0 || index > size()) throw "VarArray: invalid array index";
  if (index == size()) elements_.emplace_back();
  return &elements_[index];
}

VarArray* VarArray::Clone(int deep) const {
  VarArray* clone = new VarArray;
  for (const e3_var& element : elements_) {
    clone->elements_.push_back(element);
    clone->elements_.back().MakeUnique(deep);
  }
  return clone;
}
