#pragma once

#include <algorithm>
#include <memory>
#include <type_traits>
#include <utility>

#include "foundation/QvStrongAssertFailed.h"
#include "foundation/QvgMemoryObject.h"

/// The three lists that the whole system uses.  They behave alike and differ in what they hold:
///
///   QvSArray<T>        objects: texts, counted pointers, matrices, records of these
///   QvTArray<T>        plain values: numbers, flags, raw pointers
///   QvTStructArray<T>  plain records of numbers: vectors, intervals, index records
///
///     QvTArray<double> knots;
///     knots.Add(0.5);
///     for (double knot : knots) ...
///
/// A list that shrinks keeps what its freed slots held, until they are written again or
/// SetDataSize gives the storage back: pointers in them keep their objects alive, and SetSize
/// may bring old values back.  Slots never used before are zero, or default objects.
///
/// An index outside the list and a size beyond 4 GiB raise a strong assertion and change nothing.
template <class T, class Storage>
class QvArray {
 public:
  QvArray() = default;
  explicit QvArray(unsigned int count, const T* source = nullptr)
      : m_data(Storage::New(count)), m_size(count), m_capacity(count) {
    if (source) std::copy(source, source + count, m_data);
  }
  QvArray(const QvArray& other)
      : m_data(Storage::New(other.m_capacity)), m_size(other.m_size), m_capacity(other.m_capacity) {
    std::copy(other.begin(), other.end(), m_data);
  }
  QvArray(QvArray&& other) noexcept { Swap(other); }
  ~QvArray() { Storage::Delete(m_data); }

  QvArray& operator=(const QvArray& other) {
    if (&other == this) return *this;
    if (m_capacity < other.m_size || other.m_capacity == 0) {
      QvArray fresh(other.m_size);
      Swap(fresh);
    }
    m_size = other.m_size;
    std::copy(other.begin(), other.end(), m_data);
    return *this;
  }
  QvArray& operator=(QvArray&& other) noexcept {
    QvArray taken(std::move(other));
    Swap(taken);
    return *this;
  }

  unsigned int GetSize() const { return m_size; }
  unsigned int Size() const { return m_size; }
  /// The number of slots in the storage.
  unsigned int GetDataSize() const { return m_capacity; }
  T* GetDataArray() { return m_data; }
  const T* GetDataArray() const { return m_data; }
  T* Value() { return m_data; }
  const T* Value() const { return m_data; }

  T& operator[](int i) { return m_data[Checked(i)]; }
  const T& operator[](int i) const { return m_data[Checked(i)]; }

  T* begin() { return m_data; }
  T* end() { return m_data + m_size; }
  const T* begin() const { return m_data; }
  const T* end() const { return m_data + m_size; }

  /// Returns the new element's index.
  unsigned int Add(const T& element) { return AddOne(element); }
  unsigned int Add(T&& element) { return AddOne(std::move(element)); }
  /// Returns -1 and adds nothing when an equal element is there.
  int AddUnique(const T& element) {
    return FindElement(element) >= 0 ? -1 : static_cast<int>(Add(element));
  }
  /// The index of the first equal element, or -1.  Counted pointers are equal when they hold the
  /// same object.
  int FindElement(const T& element) const {
    const T* found = std::find(begin(), end(), element);
    return found == end() ? -1 : static_cast<int>(found - begin());
  }

  /// Removes the first equal element; returns its index, or -1.
  int Remove(const T& element) {
    const int index = FindElement(element);
    if (index >= 0) RemoveAt(index);
    return index;
  }
  /// The later elements move down.  An index outside the list does nothing.
  void RemoveAt(unsigned int index) {
    if (index >= m_size) return;
    T* last = m_data + m_size - 1;
    if (m_data + index != last) {
      std::move(m_data + index + 1, last, m_data + index);
      last[-1] = *last;  // a copy: the freed slot keeps its content
    }
    --m_size;
  }
  /// The later elements move up.  Beyond the end the list first grows to `index`.
  void InsertAt(unsigned int index, const T& element) {
    T inserted(element);  // it may stand in this very list
    const unsigned int newSize = UIntAddition(std::max(index, m_size), 1);
    if (newSize > m_capacity) SetDataSize(std::max(newSize, GrownCapacity()));
    if (index < m_size) {
      std::move_backward(m_data + index, m_data + m_size, m_data + m_size + 1);
    }
    m_data[index] = std::move(inserted);
    m_size = newSize;
  }

  /// Makes room for `capacity` elements; the size stays.
  void Allocate(unsigned int capacity) {
    if (m_capacity < capacity) SetDataSize(capacity);
  }
  /// Clears nothing: see above for what new slots hold.
  void SetSize(int size) {
    if (size < 0) CallStrongAssertFailed();
    Allocate(size);
    m_size = size;
  }
  /// Exactly `capacity` slots; elements beyond them are lost.
  void SetDataSize(unsigned int capacity) {
    if (capacity == m_capacity) return;
    const unsigned int kept = std::min(m_size, capacity);
    m_data = Storage::Resize(m_data, kept, capacity);
    m_size = kept;
    m_capacity = capacity;
  }
  /// Gives back the slots that are not in use.
  void FreeExtra() { SetDataSize(m_size); }
  /// Adopts storage of `count` elements, made with this kind of list's allocator: new[] for
  /// QvSArray, QvgMallocAndZero for the others.
  void SetDataArray(unsigned int count, T* data) {
    Storage::Delete(m_data);
    m_data = data;
    m_size = m_capacity = count;
  }
  /// Hands the storage to the caller, who frees it as it was made (see SetDataArray); the list
  /// becomes empty.
  T* Release() {
    m_size = m_capacity = 0;
    return std::exchange(m_data, nullptr);
  }
  /// Empties the list and keeps its storage for the next use.
  void ReSet() { m_size = 0; }

  /// Adds the elements of another list; returns their number.
  unsigned int Append(const QvArray& other) {
    const unsigned int oldSize = m_size, added = other.m_size;  // it may be this very list
    const unsigned int newSize = UIntAddition(oldSize, added);
    if (newSize > m_capacity) SetDataSize(std::max(newSize, GrownCapacity()));
    m_size = newSize;
    std::copy(other.begin(), other.begin() + added, m_data + oldSize);
    return added;
  }

 private:
  void Swap(QvArray& other) noexcept {
    std::swap(m_data, other.m_data);
    std::swap(m_size, other.m_size);
    std::swap(m_capacity, other.m_capacity);
  }

  template <class Source>
  unsigned int AddOne(Source&& element) {
    if (m_size == m_capacity) {
      T added(std::forward<Source>(element));  // it may stand in this very list
      SetDataSize(GrownCapacity());
      m_data[m_size] = std::move(added);
    } else {
      m_data[m_size] = std::forward<Source>(element);
    }
    return m_size++;
  }

  int Checked(int i) const {
    if (i < 0 || static_cast<unsigned int>(i) >= m_size) CallStrongAssertFailed();
    return i;
  }

  // By tenths, so that adding one by one costs a constant number of moves for each element.
  unsigned int GrownCapacity() const {
    if (m_size <= 4) return 5;
    if (m_size <= 49) return m_size + 5;
    return UIntAddition(m_capacity, m_capacity / 10);
  }

  T* m_data = nullptr;
  unsigned int m_size = 0;
  unsigned int m_capacity = 0;
};

// Every slot is a constructed object.
template <class T>
struct QvObjectStorage {
  static T* New(unsigned int count) {
    UIntMultiplication(count, sizeof(T));
    return count == 0 ? nullptr : new T[count]();
  }
  static void Delete(T* data) { delete[] data; }
  static T* Resize(T* data, unsigned int kept, unsigned int count) {
    std::unique_ptr<T[]> resized(New(count));
    std::move(data, data + kept, resized.get());
    Delete(data);
    return resized.release();
  }
};

// Zero bytes, with nothing to construct or destroy.
template <class T>
struct QvValueStorage {
  static T* New(unsigned int count) { return Resize(nullptr, 0, count); }
  static void Delete(T* data) { QvgFree(data); }
  static T* Resize(T* data, unsigned int kept, unsigned int count) {
    static_assert(std::is_trivially_copyable_v<T>, "such objects belong into a QvSArray");
    const unsigned int size = UIntMultiplication(count, sizeof(T));
    return static_cast<T*>(QvgReallocAndZero(data, kept * sizeof(T), size));
  }
};

template <class T>
class QvSArray : public QvArray<T, QvObjectStorage<T>> {
 public:
  using QvArray<T, QvObjectStorage<T>>::QvArray;
};

template <class T>
class QvTStructArray : public QvArray<T, QvValueStorage<T>> {
 public:
  using QvArray<T, QvValueStorage<T>>::QvArray;

  /// Reverses the elements from `first` to before `end`; nothing when these are not in the list.
  void ReverseArray(unsigned int first, unsigned int end) {
    if (first >= this->GetSize() || end > this->GetSize() || first >= end) return;
    std::reverse(this->begin() + first, this->begin() + end);
  }
};

template <class T>
class QvTArray : public QvTStructArray<T> {
 public:
  using QvTStructArray<T>::QvTStructArray;

  bool operator==(const QvTArray& other) const {
    return std::equal(this->begin(), this->end(), other.begin(), other.end());
  }
  bool operator!=(const QvTArray& other) const { return !(*this == other); }
};
