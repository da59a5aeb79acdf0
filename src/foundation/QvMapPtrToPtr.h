#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "foundation/QvArrays.h"

/// Finds a pointer by another one: the counterpart of an object, or whether it was met before.
/// Small numbers may stand for pointers on both sides.  The map owns neither keys nor values.
///
///     QvMapPtrToPtr copies;
///     copies.SetAt(edge, copiedEdge);
///     void* copy = nullptr;
///     if (copies.Lookup(edge, copy)) ...
///
/// The keys are listed in the order in which they came, so that what is made from them is the
/// same in every run.  (A key that comes after a removal may take the removed one's place.)
class QvMapPtrToPtr {
 public:
  /// The value of a key, null when the key is new.  The reference holds until a key is added.
  void*& operator[](const void* key);
  void SetAt(const void* key, void* value) { (*this)[key] = value; }

  /// False, with `value` untouched, when the key is absent.
  bool Lookup(const void* key, void*& value) const {
    const Association* found = Find(key);
    if (found) value = found->value;
    return found;
  }
  /// Null when the key is absent.
  void* GetValueAt(const void* key) const {
    const Association* found = Find(key);
    return found ? found->value : nullptr;
  }

  /// False when the key is absent.
  bool RemoveKey(const void* key);
  void RemoveAll();

  int GetCount() const { return m_count; }
  int GetSize() const { return m_count; }
  bool IsEmpty() const { return m_count == 0; }

  /// Walks all associations; the map must not change meanwhile.
  ///
  ///     QvMapPtrToPtr::Position position = map.GetStartPosition();
  ///     while (position) { map.GetNextAssoc(position, key, value); ... }
  using Position = std::uint32_t;  // 0 after the last association
  Position GetStartPosition() const { return NextInUse(0); }
  void GetNextAssoc(Position& position, void*& key, void*& value) const;

  // Replace the content of the list.
  void GetKeysArray(QvTArray<void*>& keys) const;
  void GetValuesArray(QvTArray<void*>& values) const;

 private:
  struct Association {
    const void* key = nullptr;
    void* value = nullptr;
    Position next = 0;  // in the same bucket, or among the free ones
    bool inUse = false;
  };

  // Addresses differ in their middle bits, small numbers in their lowest ones.  The product with
  // 2^64 / golden ratio carries both into its highest bits, which choose the bucket.
  std::size_t Bucket(const void* key) const {
    const std::uint64_t product = reinterpret_cast<std::uintptr_t>(key) * 0x9E3779B97F4A7C15u;
    return (product >> 32) * m_buckets.size() >> 32;
  }
  const Association* Find(const void* key) const {
    Position position = m_count == 0 ? 0 : m_buckets[Bucket(key)];
    while (position != 0 && m_associations[position - 1].key != key) {
      position = m_associations[position - 1].next;
    }
    return position == 0 ? nullptr : &m_associations[position - 1];
  }
  void GrowBuckets();
  Position NextInUse(Position position) const;

  // The associations stand in a row; a position is an index into them plus 1, and 0 is none.
  // Each bucket leads to the first association of a chain.  There are at least as many buckets
  // as keys, so the chains stay short.
  std::vector<Association> m_associations;
  std::vector<Position> m_buckets;  // a power of two of them, or none
  Position m_firstFree = 0;
  int m_count = 0;
};

/// How often an object is used, where the map holds counts: once when the object is absent.
inline int GET_NB_USES_IN_QVMAP(const void* key, const QvMapPtrToPtr& map) {
  void* uses = nullptr;
  return map.Lookup(key, uses) ? static_cast<int>(reinterpret_cast<std::intptr_t>(uses)) : 1;
}
