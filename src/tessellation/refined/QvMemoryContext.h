#pragma once

#include <cstddef>

/// A chain of memory blocks for many small records that all end together: a run of the refinement
/// mesh keeps its lists of plain records here, and starts the next one with Reset.
///
///     struct Piece : QvMemoryContextManaged { ... };
///     QvMemoryContext context(65536);
///     Piece* const piece = new (context) Piece;   // never deleted
///
/// Records have no destructor to run: none of them is called.
class QvMemoryContext {
 public:
  /// The bytes of the first block.  Each further one is twice as large as the one before.
  explicit QvMemoryContext(std::size_t size);
  ~QvMemoryContext();
  QvMemoryContext(const QvMemoryContext&) = delete;
  QvMemoryContext& operator=(const QvMemoryContext&) = delete;

  /// So many bytes, for records of any kind, from the first block that has room for them.
  void* New(std::size_t size);
  /// Takes back all that was handed out, and keeps the blocks.
  void Reset();

 private:
  std::size_t FirstFree() const;

  unsigned char* m_block = nullptr;
  std::size_t m_size = 0;
  std::size_t m_used = 0;
  QvMemoryContext* m_next = nullptr;
};

/// The base of records that live in a context.
class QvMemoryContextManaged {
 public:
  static void* operator new(std::size_t size, QvMemoryContext& context) {
    return context.New(size);
  }
  static void operator delete(void*) {}
  static void operator delete(void*, QvMemoryContext&) {}
};
