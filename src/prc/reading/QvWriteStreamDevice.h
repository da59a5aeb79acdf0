#pragma once

#include <cstddef>

#include "foundation/QvArrays.h"

/// A receiver of bytes, given as a function and the handle that it is called with.
class QvWriteStreamDevice {
 public:
  typedef std::size_t (*WriteFunction)(std::size_t count, const void* source, void* handle);

  QvWriteStreamDevice(WriteFunction write, void* handle) : m_write(write), m_handle(handle) {}

  /// Writes `count` bytes and answers how many were taken.
  std::size_t Write(std::size_t count, const void* source) {
    return m_write(count, source, m_handle);
  }

 private:
  WriteFunction m_write = nullptr;
  void* m_handle = nullptr;
};

/// A device that appends to bytes which someone else keeps.
class QvWriteStreamDeviceBuffer : public QvWriteStreamDevice {
 public:
  explicit QvWriteStreamDeviceBuffer(QvTArray<unsigned char>* bytes);
};
