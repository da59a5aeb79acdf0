#pragma once

#include <cstddef>
#include <vector>

#include "prc/reading/QvReadStreamDevice.h"

/// A receiver of bytes, given as three functions and the handle that they are called with.
class QvWriteStreamDevice {
public:
  typedef std::size_t (*WriteFunction)(std::size_t count, const void* source, void* handle);
  typedef QvReadStreamDevice::SeekFunction SeekFunction;
  typedef QvReadStreamDevice::TellFunction TellFunction;

  QvWriteStreamDevice() = default;
  QvWriteStreamDevice(WriteFunction write, SeekFunction seek, TellFunction tell, void* handle)
      : m_write(write), m_seek(seek), m_tell(tell), m_handle(handle) {}

  /// Writes `count` bytes and answers how many were taken.
  std::size_t Write(std::size_t count, const void* source) {
    return m_write ? m_write(count, source, m_handle) : 0;
  }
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

/// A device that writes into bytes which someone else keeps, and which grow as needed.
class QvWriteStreamDeviceBuffer : public QvWriteStreamDevice {
public:
  explicit QvWriteStreamDeviceBuffer(std::vector<unsigned char>* bytes);

  // The device's handle is the object itself.
  QvWriteStreamDeviceBuffer(const QvWriteStreamDeviceBuffer&) = delete;
  QvWriteStreamDeviceBuffer& operator=(const QvWriteStreamDeviceBuffer&) = delete;

private:
  std::vector<unsigned char>* m_bytes = nullptr;
  long long m_position = 0;
};
