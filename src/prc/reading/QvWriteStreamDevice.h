#pragma once

#include <cstddef>

#include "foundation/QvArrays.h"
#include "prc/reading/QvReadStreamDevice.h"

/// A receiver of bytes, given as functions and the handle that they are called with.
class QvWriteStreamDevice {
 public:
  typedef std::size_t (*WriteFunction)(std::size_t count, const void* source, void* handle);
  using SeekFunction = QvReadStreamDevice::SeekFunction;
  using TellFunction = QvReadStreamDevice::TellFunction;

  QvWriteStreamDevice(WriteFunction write, void* handle, SeekFunction seek = nullptr,
                      TellFunction tell = nullptr)
      : m_write(write), m_seek(seek), m_tell(tell), m_handle(handle) {}

  /// Writes `count` bytes and answers how many were taken.
  std::size_t Write(std::size_t count, const void* source) {
    return m_write(count, source, m_handle);
  }

  // See QvReadStreamDevice.
  int Seek(long long offset, ESeekOrigin origin) {
    return m_seek ? m_seek(offset, origin, m_handle) : -1;
  }
  long long Tell() { return m_tell ? m_tell(m_handle) : -1; }

 private:
  WriteFunction m_write = nullptr;
  SeekFunction m_seek = nullptr;
  TellFunction m_tell = nullptr;
  void* m_handle = nullptr;
};

/// A device over bytes that someone else keeps.  It begins at the first one, overwrites what is
/// there and appends the rest; a gap that a seek leaves is filled with zeros.
class QvWriteStreamDeviceBuffer : public QvWriteStreamDevice {
 public:
  explicit QvWriteStreamDeviceBuffer(QvTArray<unsigned char>* bytes);

  // The device's handle is the object itself.
  QvWriteStreamDeviceBuffer(const QvWriteStreamDeviceBuffer&) = delete;
  QvWriteStreamDeviceBuffer& operator=(const QvWriteStreamDeviceBuffer&) = delete;

 private:
  std::size_t WriteBytes(std::size_t count, const void* source);

  QvTArray<unsigned char>& m_bytes;
  long long m_position = 0;
};
