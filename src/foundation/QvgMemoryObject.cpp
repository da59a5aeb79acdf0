#include "foundation/QvgMemoryObject.h"

#include <cstdlib>
#include <cstring>

void* QvgMallocAndZero(std::size_t size) {
  // The allocator may answer null for no bytes at all; that is no failure.
  void* memory = std::calloc(size == 0 ? 1 : size, 1);
  if (!memory) throw QvgMallocException();
  return memory;
}

void* QvgReallocAndZero(void* memory, std::size_t kept, std::size_t size) {
  if (size == 0) {
    std::free(memory);
    return nullptr;
  }
  if (!memory) return QvgMallocAndZero(size);
  void* resized = std::realloc(memory, size);
  if (!resized) throw QvgMallocException();
  std::memset(static_cast<char*>(resized) + kept, 0, size - kept);
  return resized;
}

void QvgFree(void* memory) { std::free(memory); }
