#pragma once

// Debian 12 leaves this header out of libocct-foundation-dev, and without it nothing that speaks of
// meshes or solids compiles.  Here is as much of it as tests and benchmarks need to read a mesh.
// The members stand as the library has them.
#include <Standard_DefineAlloc.hxx>
#include <Standard_Macro.hxx>
#include <Standard_OutOfRange.hxx>
#include <Standard_ProgramError.hxx>
#include <Standard_TypeDef.hxx>

template <int alignment = 16>
class NCollection_AliasedArray {
 public:
  DEFINE_STANDARD_ALLOC

  explicit NCollection_AliasedArray(int stride) : myStride(stride) {}

  // Named by the headers that build meshes, and missing here.
  NCollection_AliasedArray(int stride, int length);
  template <class Item>
  NCollection_AliasedArray(const Item& begin, int length);
  NCollection_AliasedArray& Move(NCollection_AliasedArray& other);

  int Size() const { return mySize; }
  int Length() const { return mySize; }
  bool IsEmpty() const { return mySize == 0; }

  template <class Item>
  const Item& Value(int index) const {
    return *reinterpret_cast<const Item*>(myData + static_cast<std::size_t>(myStride) * index);
  }
  template <class Item>
  Item& ChangeValue(int index) {
    return *reinterpret_cast<Item*>(myData + static_cast<std::size_t>(myStride) * index);
  }

 protected:
  unsigned char* myData = nullptr;
  int myStride = 0;
  int mySize = 0;
  bool myDeletable = false;
};
