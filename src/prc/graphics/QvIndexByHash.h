#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

/// Finds the entries of a table by a hash of what they hold.  It keeps a few bytes for each, in one
/// piece of memory: a table of a hundred thousand is then about as quick as one of ten.
///
/// Different entries hardly ever have the same hash.  Should a file bring more than kMostAlike that
/// do, the rest are not found again, so that they cannot keep the reader busy for hours.
class QvIndexByHash {
 public:
  static constexpr int kMostAlike = 1000;

  void Add(std::size_t hash, unsigned int index) {
    if (2 * (m_count + 1) > m_slots.size()) Grow();
    const Slot added{Folded(hash), index + 1};
    int alike = 0;
    std::size_t i = Home(added.hash);
    for (; m_slots[i].number != 0; i = Next(i)) alike += m_slots[i].hash == added.hash;
    if (alike == kMostAlike) return;
    m_slots[i] = added;
    ++m_count;
  }

  /// The smallest index below `found` with this hash for which `isWanted` answers true, or `found`.
  template <class IsWanted>
  unsigned int FindFirst(std::size_t hash, unsigned int found, IsWanted isWanted) const {
    if (m_slots.empty()) return found;
    const std::uint32_t folded = Folded(hash);
    for (std::size_t i = Home(folded); m_slots[i].number != 0; i = Next(i)) {
      const unsigned int index = m_slots[i].number - 1;
      if (m_slots[i].hash == folded && index < found && isWanted(index)) found = index;
    }
    return found;
  }

  void ReSet() {
    m_slots.clear();
    m_count = 0;
  }

 private:
  struct Slot {
    std::uint32_t hash = 0;
    std::uint32_t number = 0;  // index + 1; 0 for a free slot
  };
  // An entry stands in the first free slot from its home on.
  static std::uint32_t Folded(std::size_t hash) {
    return static_cast<std::uint32_t>((hash * 0x9e3779b97f4a7c15) >> 32);
  }
  std::size_t Home(std::uint32_t hash) const { return hash & (m_slots.size() - 1); }
  std::size_t Next(std::size_t i) const { return (i + 1) & (m_slots.size() - 1); }
  void Place(const Slot& slot) {
    std::size_t i = Home(slot.hash);
    while (m_slots[i].number != 0) i = Next(i);
    m_slots[i] = slot;
  }
  void Grow() {
    std::vector<Slot> old(m_slots.empty() ? 16 : 2 * m_slots.size());
    old.swap(m_slots);
    for (const Slot& slot : old) {
      if (slot.number != 0) Place(slot);
    }
  }

  std::vector<Slot> m_slots;  // a power of two, at least half of them free
  std::size_t m_count = 0;
};
