/*
 * Implements moving, reading and writing for the host's streams, and a helper that drains any
 * stream. Both kinds of stream take an offset from the end as a distance backwards. In memory,
 * Seek only sets the position; Write and Read then deal with one that lies behind the last byte.
 */
#include "host/headless/Streams.h"

#include <algorithm>
#include <cstring>

#include "host/headless/Complain.h"

namespace headless {

int FileStream::Seek(std::int64_t offset, int origin) {
  // The C library counts forwards from the end, hence the minus: 10 from the end of 100 bytes is
  // place 90.
  if (origin == kSeekEnd) return fseeko(file, -offset, SEEK_END);
  return fseeko(file, offset, origin == kSeekStart ? SEEK_SET : SEEK_CUR);
}

MemoryStream::MemoryStream(const void* data, std::size_t size) {
  if (data) bytes.assign(static_cast<const char*>(data), static_cast<const char*>(data) + size);
}

int MemoryStream::Seek(std::int64_t offset, int origin) {
  std::int64_t place = offset;
  if (origin == kSeekCurrent) place = Tell() + offset;
  if (origin == kSeekEnd) place = static_cast<std::int64_t>(bytes.size()) - offset;
  // Refused before `position` is touched, so a failed move changes nothing.
  if (place < 0) return -1;
  position = static_cast<std::size_t>(place);
  return 0;
}

e3_WORD MemoryStream::Write(const void* data, e3_WORD size) {
  // Compared by subtraction, because position + size could wrap around.
  if (size > bytes.max_size() - position) {
    Complain("writing %zu bytes to a stream is refused", std::size_t{size});
    return 0;
  }
  // Fills a gap with zeros: 3 bytes written at place 10 of a 4-byte stream make 13, with 4 to 9
  // zero.
  if (bytes.size() < position + size) bytes.resize(position + size);
  if (size) std::memcpy(bytes.data() + position, data, size);
  position += size;
  return size;
}

e3_WORD MemoryStream::Read(e3_WORD size, void* buffer, int) {
  // Also keeps the subtraction below from wrapping when the position is behind the end.
  if (position >= bytes.size()) return 0;
  size = std::min<e3_WORD>(size, bytes.size() - position);
  std::memcpy(buffer, bytes.data() + position, size);
  position += size;
  return size;
}

std::vector<unsigned char> ReadRest(e3_STREAM& stream) {
  std::vector<unsigned char> rest;
  unsigned char piece[65536];
  while (const e3_WORD size = stream.Read(sizeof piece, piece, 1)) {
    rest.insert(rest.end(), piece, piece + size);
  }
  return rest;
}

}  // namespace headless
