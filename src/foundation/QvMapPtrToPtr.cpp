/*
 * A hash table whose chains are linked by positions in one row of slots. Adding a key takes a free
 * slot or appends one and puts it at the head of its bucket's chain; removing it unlinks the slot
 * and hands it to the free list. Slots never move within the row, so walking it gives the order of
 * arrival.
 */
#include "foundation/QvMapPtrToPtr.h"

#include <algorithm>

constexpr std::size_t kFewestBuckets = 16;

void QvMapPtrToPtr::GrowBuckets() {
  m_buckets.assign(std::max(kFewestBuckets, 2 * m_buckets.size()), 0);
  // The bucket of a key depends on the number of buckets, so every chain is built anew.
  for (Position p = GetStartPosition(); p != 0; p = NextInUse(p)) {
    Association& association = m_associations[p - 1];
    association.next = m_buckets[Bucket(association.key)];
    m_buckets[Bucket(association.key)] = p;
  }
}

void*& QvMapPtrToPtr::operator[](const void* key) {
  if (const Association* found = Find(key)) return const_cast<Association*>(found)->value;
  // With 16 keys in 16 buckets, the next one makes 32. This and the appending below must come
  // before the references are taken, which they would invalidate.
  if (m_buckets.size() <= std::size_t(m_count)) GrowBuckets();
  if (m_firstFree == 0) {
    m_associations.emplace_back();
    m_firstFree = static_cast<Position>(m_associations.size());
  }
  Position& bucket = m_buckets[Bucket(key)];
  Association& added = m_associations[m_firstFree - 1];
  // `next` links the free slots until the slot is filled, so it is read first. A slot just
  // appended has 0 there, which leaves the free list empty.
  const Position nextFree = added.next;
  added = {key, nullptr, bucket, true};
  bucket = m_firstFree;
  m_firstFree = nextFree;
  ++m_count;
  return added.value;
}

bool QvMapPtrToPtr::RemoveKey(const void* key) {
  const Association* found = Find(key);
  if (!found) return false;
  // Starting afresh with the last key gone lets later keys be listed in order again.
  if (m_count == 1) {
    RemoveAll();
    return true;
  }
  const Position removed = static_cast<Position>(found - m_associations.data() + 1);
  // Leads to whatever names the slot, the bucket or the `next` of the one before, so both are
  // unlinked alike.
  Position* link = &m_buckets[Bucket(key)];
  while (*link != removed) link = &m_associations[*link - 1].next;
  *link = found->next;
  m_associations[removed - 1] = {nullptr, nullptr, m_firstFree, false};
  m_firstFree = removed;
  --m_count;
  return true;
}

void QvMapPtrToPtr::RemoveAll() { *this = QvMapPtrToPtr(); }

QvMapPtrToPtr::Position QvMapPtrToPtr::NextInUse(Position position) const {
  // A position is also the index of the slot after it: from 0, slot 0 is tested and answered as 1.
  while (position < m_associations.size()) {
    if (m_associations[position++].inUse) return position;
  }
  return 0;
}

void QvMapPtrToPtr::GetNextAssoc(Position& position, void*& key, void*& value) const {
  if (position == 0) return;
  key = const_cast<void*>(m_associations[position - 1].key);
  value = m_associations[position - 1].value;
  position = NextInUse(position);
}

void QvMapPtrToPtr::GetKeysArray(QvTArray<void*>& keys) const {
  keys.ReSet();
  for (const Association& a : m_associations) {
    if (a.inUse) keys.Add(const_cast<void*>(a.key));
  }
}

void QvMapPtrToPtr::GetValuesArray(QvTArray<void*>& values) const {
  values.ReSet();
  for (const Association& a : m_associations) {
    if (a.inUse) values.Add(a.value);
  }
}
