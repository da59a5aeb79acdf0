/*
 * Carries out seeks, and supplies the functions through which the common device works on a block
 * of memory or a C file. Seek passes a request on to the source; if a move from position 0 to the
 * end leaves the position at 0, it reads the source into memory and replaces its own functions and
 * handle by those of a memory device. From then on Tell and Read work on that copy.
 */
#include "prc/reading/QvReadStreamDevice.h"

#include <algorithm>

long long QvSeekPosition(long long position, long long size, long long offset,
                         ESeekOrigin origin) {
  if (origin == kSeekFromCurrent) return position + offset;
  return origin == kSeekFromEnd ? size - offset : offset;
}

// The device points to the bytes beside it and to itself, so the two must stay together at one
// address.
struct QvBytesInMemory {
  QvTArray<unsigned char> bytes;
  QvReadStreamDeviceBuffer device{&bytes};
};

int QvReadStreamDevice::Seek(long long offset, ESeekOrigin origin) {
  if (!m_seek) return -1;
  // Tell must be asked before the seek below moves the position.
  const bool asksForSize = origin == kSeekFromEnd && offset == 0 && Tell() == 0;
  const int result = m_seek(offset, origin, m_handle);
  if (!asksForSize || Tell() > 0 || !m_read) return result;

  m_seek(0, kSeekFromStart, m_handle);
  const auto whole = std::make_shared<QvBytesInMemory>();
  QvTArray<unsigned char>& bytes = whole->bytes;
  constexpr unsigned int kAtFirst = 65536, kMost = 0x7FFFFFFF;
  for (unsigned int size = 0;;) {
    // The room doubles from 65536 up to the largest int. A source of 200000 bytes is asked for
    // 65536, 65536 and 131072 bytes; the last read brings 68928, and this shortfall ends the loop.
    bytes.SetSize(static_cast<int>(std::min(std::max(2 * size, kAtFirst), kMost)));
    const unsigned int room = bytes.GetSize() - size;
    const std::size_t count = m_read(room, bytes.begin() + size, m_handle);
    size += static_cast<unsigned int>(count);
    if (count == room && size < kMost) continue;
    bytes.SetSize(static_cast<int>(size));
    break;
  }
  *this = whole->device;
  // Must follow the assignment above, which overwrites m_whole too. The handle just taken over is
  // whole->device, so it has to live as long as this object uses it.
  m_whole = whole;
  return m_seek(0, kSeekFromEnd, m_handle);
}

QvReadStreamDeviceBuffer::QvReadStreamDeviceBuffer(const QvTArray<unsigned char>* bytes)
    : QvReadStreamDevice(
          [](long long offset, ESeekOrigin origin, void* handle) {
            auto& device = *static_cast<QvReadStreamDeviceBuffer*>(handle);
            const auto size = static_cast<long long>(device.BufferSize());
            device.m_position = QvSeekPosition(device.m_position, size, offset, origin);
            return 0;
          },
          [](void* handle) { return static_cast<QvReadStreamDeviceBuffer*>(handle)->m_position; },
          [](std::size_t count, void* destination, void* handle) {
            auto& device = *static_cast<QvReadStreamDeviceBuffer*>(handle);
            const std::size_t size = device.BufferSize();
            // A seek may lead outside the bytes. A negative position has to be caught before the
            // cast below, which would make it huge.
            if (device.m_position < 0 || device.m_position >= static_cast<long long>(size)) {
              return std::size_t{0};
            }
            const std::size_t position = static_cast<std::size_t>(device.m_position);
            const std::size_t delivered = std::min(count, size - position);
            std::copy_n(device.m_bytes->GetDataArray() + position, delivered,
                        static_cast<unsigned char*>(destination));
            device.m_position += static_cast<long long>(delivered);
            return delivered;
          },
          this),
      m_bytes(bytes) {}

QvReadStreamDeviceFile::QvReadStreamDeviceFile(std::FILE* file)
    : QvReadStreamDevice(
          [](long long offset, ESeekOrigin origin, void* handle) {
            const bool fromEnd = origin == kSeekFromEnd;
            const int whence = fromEnd                       ? SEEK_END
                               : origin == kSeekFromCurrent ? SEEK_CUR
                                                            : SEEK_SET;
            // Offsets from the end count backwards here but forwards in fseek, hence the minus
            // sign.
            return std::fseek(static_cast<std::FILE*>(handle),
                              static_cast<long>(fromEnd ? -offset : offset), whence);
          },
          [](void* handle) -> long long { return std::ftell(static_cast<std::FILE*>(handle)); },
          [](std::size_t count, void* destination, void* handle) {
            return std::fread(destination, 1, count, static_cast<std::FILE*>(handle));
          },
          file) {}
