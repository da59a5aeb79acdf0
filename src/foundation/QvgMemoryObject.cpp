#include "foundation/QvgMemoryObject.h"

#include <cstdlib>

void* QvgMallocAndZero(std::size_t size) {
  // The allocator may answer null for no bytes at all; that is no failure.
  void* memory = std::calloc(size == 0 ? 1 : size, 1);
  if (!memory) throw QvgMallocException();
  return memory;
}

void QvgFree(void* memory) { std::free(memory); }
