#include "prc/reading/QvReadStreamDevice.h"

#include <algorithm>

long long QvSeekPosition(long long position, long long size, long long offset,
                         ESeekOrigin origin) {
  if (origin == kSeekFromCurrent) return position + offset;
  return origin == kSeekFromEnd ? size - offset : offset;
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
            return std::fseek(static_cast<std::FILE*>(handle),
                              static_cast<long>(fromEnd ? -offset : offset), whence);
          },
          [](void* handle) -> long long { return std::ftell(static_cast<std::FILE*>(handle)); },
          [](std::size_t count, void* destination, void* handle) {
            return std::fread(destination, 1, count, static_cast<std::FILE*>(handle));
          },
          file) {}
