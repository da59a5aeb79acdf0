#include "foundation/QvgMemoryObject.h"

#include <malloc.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <utility>

static std::size_t s_held = 0;
static bool s_isExhausted = false;

// Set at its first use: global objects allocate while the library is still being loaded.
static std::size_t& stLimit() {
  static std::size_t limit =
      static_cast<std::size_t>(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE) / 4;
  return limit;
}

std::size_t QvgLimitHeap(std::size_t limit) {
  s_isExhausted = false;
  return std::exchange(stLimit(), limit);
}

// Throws when there is no room for `size` bytes in place of the `returned` ones.
static void stCheckRoom(std::size_t size, std::size_t returned = 0) {
  const std::size_t held = s_held - returned;
  std::size_t limit = stLimit();
  if (held < limit / 2) s_isExhausted = false;
  if (s_isExhausted) limit += limit / 8;
  if (held <= limit && size <= limit - held) return;
  s_isExhausted = true;
  throw QvgMallocException();
}

void* QvgMallocAndZero(std::size_t size) {
  stCheckRoom(size);
  // The allocator may answer null for no bytes at all; that is no failure.
  void* memory = std::calloc(size == 0 ? 1 : size, 1);
  if (!memory) throw QvgMallocException();
  s_held += malloc_usable_size(memory);
  return memory;
}

void* QvgReallocAndZero(void* memory, std::size_t kept, std::size_t size) {
  if (size == 0) {
    QvgFree(memory);
    return nullptr;
  }
  if (!memory) return QvgMallocAndZero(size);
  const std::size_t before = malloc_usable_size(memory);
  stCheckRoom(size, before);
  void* resized = std::realloc(memory, size);
  if (!resized) throw QvgMallocException();
  s_held += malloc_usable_size(resized) - before;
  std::memset(static_cast<char*>(resized) + kept, 0, size - kept);
  return resized;
}

void QvgFree(void* memory) {
  s_held -= malloc_usable_size(memory);
  std::free(memory);
}
