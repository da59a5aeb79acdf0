#pragma once

#include <cstddef>
#include <cstdio>
#include <memory>

#include "foundation/QvArrays.h"

struct QvBytesInMemory;

/// Where a seek counts from.
enum ESeekOrigin {
  kSeekFromCurrent = 0,
  kSeekFromEnd = 1,  // back from the end: position = size - offset
  kSeekFromStart = 2
};

/// Where a seek in bytes that are in memory leads; that may be before or behind them.
long long QvSeekPosition(long long position, long long size, long long offset, ESeekOrigin origin);

/// A source of bytes, given as three functions and the handle that they are called with.  The
/// host's stream, a block of memory and a file each fill the four words in their own way.
///
///     QvReadStreamDeviceFile device(std::fopen("part.prc", "rb"));
///     const std::size_t delivered = device.Read(27, header);
class QvReadStreamDevice {
 public:
  typedef int (*SeekFunction)(long long offset, ESeekOrigin origin, void* handle);
  typedef long long (*TellFunction)(void* handle);
  typedef std::size_t (*ReadFunction)(std::size_t count, void* destination, void* handle);

  QvReadStreamDevice() = default;
  QvReadStreamDevice(SeekFunction seek, TellFunction tell, ReadFunction read, void* handle)
      : m_seek(seek), m_tell(tell), m_read(read), m_handle(handle) {}

  /// Moves the read position; answers what the device answers, 0 when all is well.
  ///
  /// Not every source finds its end, such as one that is still arriving.  Sent there from the
  /// start, it is read into memory, and from then on the device reads from there: so the position
  /// tells how much there is.
  int Seek(long long offset, ESeekOrigin origin);

  /// The read position, in bytes from the start; -1 when the device has none.
  long long Tell() { return m_tell ? m_tell(m_handle) : -1; }

  /// Reads up to `count` bytes and answers how many came: fewer only at the end or on a fault.
  std::size_t Read(std::size_t count, void* destination) {
    return m_read ? m_read(count, destination, m_handle) : 0;
  }

 private:
  SeekFunction m_seek = nullptr;
  TellFunction m_tell = nullptr;
  ReadFunction m_read = nullptr;
  void* m_handle = nullptr;
  std::shared_ptr<QvBytesInMemory> m_whole;  // of a source that did not find its end
};

/// A device over bytes that someone else keeps.
class QvReadStreamDeviceBuffer : public QvReadStreamDevice {
 public:
  explicit QvReadStreamDeviceBuffer(const QvTArray<unsigned char>* bytes);

  // The device's handle is the object itself.
  QvReadStreamDeviceBuffer(const QvReadStreamDeviceBuffer&) = delete;
  QvReadStreamDeviceBuffer& operator=(const QvReadStreamDeviceBuffer&) = delete;

  /// 0 when no bytes are attached.
  std::size_t BufferSize() const { return m_bytes ? m_bytes->GetSize() : 0; }

 private:
  const QvTArray<unsigned char>* m_bytes = nullptr;
  long long m_position = 0;
};

/// A device over an open file, which stays the caller's to close.
class QvReadStreamDeviceFile : public QvReadStreamDevice {
 public:
  explicit QvReadStreamDeviceFile(std::FILE* file);
};
