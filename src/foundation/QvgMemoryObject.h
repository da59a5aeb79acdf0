#pragma once

#include <cstddef>
#include <new>

/// Thrown when the heap is exhausted.
class QvgMallocException : public std::bad_alloc {};

/// The heap of all lists and entities counts as exhausted at a quarter of the machine's memory: a
/// hostile megabyte can unfold into tens of gigabytes, and the system would end the viewer for it.
/// What was refused once leaves an eighth more, so that the caller can clean up.
///
/// Sets another limit in bytes, and returns the one before.
std::size_t QvgLimitHeap(std::size_t limit);

/// `size` bytes, all zero; free them with QvgFree.  Never null: throws QvgMallocException.
void* QvgMallocAndZero(std::size_t size);
/// The same for memory in use: its first `kept` bytes come along.  Large blocks grow in place or
/// by remapping, without a copy.  Null for no bytes; on a failure the old memory stays.
void* QvgReallocAndZero(void* memory, std::size_t kept, std::size_t size);
void QvgFree(void* memory);

/// The base of everything that lives on the kernel's heap.  The memory comes zero-filled, but
/// the compiler may drop that fill before a constructor runs: give every member its initial
/// value.
class QvgMemoryObject {
 public:
  static void* operator new(std::size_t size) { return QvgMallocAndZero(size); }
  static void* operator new[](std::size_t size) { return QvgMallocAndZero(size); }
  static void operator delete(void* memory) { QvgFree(memory); }
  static void operator delete[](void* memory) { QvgFree(memory); }
};
