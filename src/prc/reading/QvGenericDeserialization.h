#pragma once

#include <endian.h>

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "prc/reading/QvReadStreamDevice.h"

/// Why reading stopped.  The first cause is kept: whatever fails after it is its consequence.
enum EReadError {
  kReadErrorNone = 0,
  kReadErrorCorrupt = 1,        // the data makes no sense, or ends too early
  kReadErrorNoObject = 2,       // no object could be made for what was read
  kReadErrorDevice = 3,         // the device delivered fewer bytes than asked
  kReadErrorUnexpectedEnd = 4,  // known to the messages, never recorded by the bit reader
  kReadErrorInflate = 5,        // a compressed block could not be read or inflated
  kReadErrorPassword = 6        // known to the messages, never recorded by the bit reader
};

/// A source of bits, most significant first within each byte.
///
/// Every number of a file passes here, so taking bits costs no call: up to 64 bits wait in a
/// window that is filled from a plain buffer of bytes, eight at a time.  Only when the buffer is
/// used up is the kind of source asked for the next one.
class QvGenericDeserialization {
 public:
  virtual ~QvGenericDeserialization() = default;
  QvGenericDeserialization(const QvGenericDeserialization&) = delete;
  QvGenericDeserialization& operator=(const QvGenericDeserialization&) = delete;

  /// Makes `count` bits (1 to 56) ready, fetching bytes where needed; false when the data ends
  /// before.  Nothing beyond the `count` bits is fetched from the device: what follows may
  /// belong to another section.
  bool Need(unsigned int count) { return count <= m_bitCount || NeedMore(count); }

  /// The next `count` bits (1 to 56), which `Need` has made ready; they stay unread.
  std::uint64_t Peek(unsigned int count) const { return m_window >> (64 - count); }

  /// Takes `count` bits (at most 56) that `Need` has made ready.
  void Drop(unsigned int count) {
    m_window <<= count;
    m_bitCount -= count;
  }

  /// How many bits the window holds now.
  unsigned int BitCount() const { return m_bitCount; }

  /// Tops the window up to at least 56 bits, as far as the current buffer has them.
  void Refill();

  /// Reads `count` bits (1 to 32).  1, or 0 with the value and the position unchanged.
  int get_bits(unsigned int count, unsigned int* value) {
    if (count == 0 || count > 32 || !Need(count)) return 0;
    *value = static_cast<unsigned int>(Peek(count));
    Drop(count);
    return 1;
  }

  /// Whether nothing is left but the zero bits that fill the last byte.  What comes in blocks may
  /// still have others.
  bool may_be_eof() const {
    return m_next == m_end && m_bitCount < 8 && (m_bitCount == 0 || Peek(m_bitCount) == 0);
  }

  int LastError() const { return m_lastError; }
  void SetLastError(int error) { m_lastError = error; }

  /// Records `error` unless an earlier one is recorded, and reports the place that noticed it.
  /// Always 0, to be returned at once.
  int Fail(int error, const char* file = __builtin_FILE(), unsigned int line = __builtin_LINE()) {
    if (m_lastError == kReadErrorNone) m_lastError = error;
    QvErrorMessageA(kStatusSevere, file, line);
    return 0;
  }

  /// Reads `count` whole bytes outside the compressed blocks.  1, or 0 when fewer came.
  virtual int get_block_header(std::size_t count, unsigned char* destination);

  /// Drops what is buffered, at the end of a section.
  virtual void Flush() { ClearBits(); }

  /// A new source over the same device, with no blocks yet; null where there is no device.
  virtual std::unique_ptr<QvGenericDeserialization> Clone() const { return nullptr; }

  /// Tells where the compressed blocks begin and how many stored bytes each one has.
  virtual void SetBlockSizesAndOffset(unsigned int, const QvTArray<unsigned int>&) {}

  /// Moves the device; answers what the device answers, -1 without one.
  virtual int Seek(long long, ESeekOrigin) { return -1; }
  /// Where the device stands, which may be ahead of the bits; -1 without one.
  virtual long long Tell() { return -1; }

 protected:
  QvGenericDeserialization() = default;

  /// Hands over the next bytes through `SetBuffer`, at least one.  0 when there are none, with
  /// the cause recorded.
  virtual int GetNextInflatedBuffer() { return Fail(kReadErrorCorrupt); }

  /// The bits go on with these bytes, which stay where they are until the next fetch.
  void SetBuffer(const unsigned char* bytes, std::size_t count) {
    m_next = bytes;
    m_end = bytes + count;
  }

  void ClearBits();

 private:
  bool NeedMore(unsigned int count);

  std::uint64_t m_window = 0;   // the next bits, from the top
  unsigned int m_bitCount = 0;  // how many of them count; those below repeat the bytes at m_next
  int m_lastError = kReadErrorNone;
  const unsigned char* m_next = nullptr;
  const unsigned char* m_end = nullptr;
};

inline void QvGenericDeserialization::Refill() {
  if (m_end - m_next >= 8) {
    std::uint64_t bytes = 0;
    std::memcpy(&bytes, m_next, sizeof bytes);
    m_window |= be64toh(bytes) >> m_bitCount;
    m_next += (63 - m_bitCount) >> 3;
    m_bitCount |= 56;
    return;
  }
  for (; m_bitCount < 56 && m_next != m_end; m_bitCount += 8) {
    m_window |= static_cast<std::uint64_t>(*m_next++) << (56 - m_bitCount);
  }
}

/// The bits of memory that the caller keeps; its end is the end of the data.
class QvDeserializationBuffer : public QvGenericDeserialization {
 public:
  QvDeserializationBuffer(const unsigned char* bytes, std::size_t count) {
    SetBuffer(bytes, count);
  }
};
