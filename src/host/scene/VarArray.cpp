/*
 * Keeps a list of variants in a deque and carries it to and from a chunked stream. At both reads
 * and extends the list: the position just past the end is valid and appends an element. Save
 * writes one chunk with a count and then the elements, while Load takes that form as well as
 * chunks that hold a single element.
 */
#include "host/scene/VarArray.h"

#include <algorithm>

#include "host/scene/ObjectStream.h"

bool VarArray::IsTypeOf(const char* name) {
  return strcasecmp(name, "VARARRAY") == 0 || e3_REFSOURCE::IsTypeOf(name);
}

e3_var* VarArray::At(int index) {
  // A negative index counts from the end: with 3 elements, -1 is 2, while -4 becomes -1 and
  // throws.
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
  // With 5 elements, erasing 10 from position 3 removes 2 and returns 2.
  count = std::min(count, size() - first);
  const auto start = elements_.begin() + first;
  elements_.erase(start, start + count);
  return count;
}

e3_varArray* CreateVarArray() { return new VarArray; }

int VarArray::Save(e3_STREAM* stream, e3_CONTEXT* context) {
  if (stream == nullptr) return -4;
  ObjectStreamOf out(stream, this);
  out->BeginChunk(kChunkArray);
  out->WriteLittleInt(size());
  try {
    for (const e3_var& element : elements_) element.Save(&*out, context);
  } catch (const char*) {   // an element of no known type
    out->Fail();
  }
  out->EndChunk();
  return out->HasFailed() ? -4 : 1;
}

int VarArray::Load(e3_STREAM* stream, e3_CONTEXT* context) {
  if (stream == nullptr) return -4;
  clear();
  ObjectStreamOf in(stream, this);
  while (in->HasChunk()) {
    const int id = in->NextChunkId();
    // A chunk of another kind leaves the count at 0 and is passed over by EndChunk.
    int count = id == kChunkElement ? 1 : 0;
    if (id == kChunkArray && (!in->ReadLittleInt(count) || count < 0)) return -4;
    for (int i = 0; i < count; ++i) {
      e3_var element;
      // A failure here leaves the elements read so far in the list.
      if (element.Load(&*in, context) != 1) return -4;
      append(element);
    }
    in->EndChunk();
  }
  return in->HasFailed() ? -4 : 1;
}
