#pragma once

#include <cstring>
#include <type_traits>
#include <utility>

#include "foundation/QvgMemoryObject.h"

/// Ends the meshing of a face for lack of memory.
[[noreturn]] void DlThrowNoMemory();

/// Records of one kind in one block of memory, numbered from 1 in the order in which they were
/// taken. Record 0 stands for "none": it can be read and written like any other, so that nobody has
/// to ask. Numbers stay good when the block grows, references to records do not.
template <class Record>
class DlPool {
 public:
  DlPool() = default;
  ~DlPool() { QvgFree(m_records); }
  DlPool(DlPool&& other) noexcept { Swap(other); }
  DlPool& operator=(DlPool&& other) noexcept {
    Swap(other);
    return *this;
  }

  Record& operator[](unsigned int number) { return m_records[number]; }
  const Record& operator[](unsigned int number) const { return m_records[number]; }

  /// The number of a new record with its initial values.  Freed ones come first, the last freed one
  /// first of all.
  unsigned int Alloc() {
    unsigned int number = m_dead;
    if (number != 0) {
      std::memcpy(&m_dead, &m_records[number], sizeof m_dead);
    } else {
      if (m_end == m_capacity) Grow(m_end / 4 + 64);
      number = m_end++;
    }
    m_records[number] = Record();
    ++m_items;
    return number;
  }
  /// The first four bytes of a freed record lead to the one freed before; the rest stays as it is,
  /// so that a walk over all records can tell it from a live one.
  void Dealloc(unsigned int number) {
    std::memcpy(static_cast<void*>(&m_records[number]), &m_dead, sizeof m_dead);
    m_dead = number;
    --m_items;
  }

  /// Live records.
  unsigned int Items() const { return m_items; }
  /// One more than the largest number ever given out.
  unsigned int End() const { return m_end; }

  /// Makes room for so many further records.
  void Reserve(unsigned int count) {
    if (m_capacity - m_end < count) Grow(count - (m_capacity - m_end));
  }
  /// Empties the pool and keeps its memory.
  void Restart() {
    if (m_capacity == 0) Grow(64);
    m_records[0] = Record();
    m_end = 1;
    m_items = m_dead = 0;
  }
  std::size_t Bytes() const { return m_capacity * sizeof(Record); }

 private:
  static_assert(std::is_trivially_copyable_v<Record> && sizeof(Record) >= sizeof(unsigned int));

  // References keep two bits for tags, which leaves 30 for the number.
  static constexpr unsigned int kMaxRecords = 1u << 30;

  void Grow(unsigned int count) {
    if (count > kMaxRecords - m_capacity) DlThrowNoMemory();
    const unsigned int capacity = m_capacity + count;
    try {
      m_records = static_cast<Record*>(
          QvgReallocAndZero(m_records, m_end * sizeof(Record), capacity * sizeof(Record)));
    } catch (const QvgMallocException&) {
      DlThrowNoMemory();
    }
    m_capacity = capacity;
  }
  void Swap(DlPool& other) {
    std::swap(m_records, other.m_records);
    std::swap(m_capacity, other.m_capacity);
    std::swap(m_end, other.m_end);
    std::swap(m_items, other.m_items);
    std::swap(m_dead, other.m_dead);
  }

  Record* m_records = nullptr;
  unsigned int m_capacity = 0;
  unsigned int m_end = 0;
  unsigned int m_items = 0;
  unsigned int m_dead = 0;
};
