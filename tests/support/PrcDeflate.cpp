#include "tests/support/PrcDeflate.h"

#include <zlib.h>

#include <random>
#include <stdexcept>

#include "tests/support/PrcBits.h"

namespace {

using Bytes = std::vector<unsigned char>;

// A flush after the first `flushAfter` bytes costs a few bytes more.
Bytes Deflate(const Bytes& bytes, int level, std::size_t flushAfter) {
  z_stream stream = {};
  if (deflateInit(&stream, level) != Z_OK) throw std::runtime_error("deflateInit failed");
  Bytes out(deflateBound(&stream, bytes.size()) + 100);
  stream.next_out = out.data();
  stream.avail_out = out.size();
  stream.next_in = const_cast<unsigned char*>(bytes.data());
  if (flushAfter != 0) {
    stream.avail_in = flushAfter;
    deflate(&stream, Z_FULL_FLUSH);
  }
  stream.avail_in = bytes.size() - flushAfter;
  const int result = deflate(&stream, Z_FINISH);
  out.resize(stream.total_out);
  deflateEnd(&stream);
  if (result != Z_STREAM_END) throw std::runtime_error("deflate failed");
  return out;
}

// The section with user data that ends it after `size` bytes, taken from `noise`.
Bytes Fill(const PrcBits& section, std::size_t size, const Bytes& noise) {
  const std::size_t groups = 4;  // of the count of bits: enough for 2 GB
  PrcBits head;
  head.Append(section);
  const std::size_t dataBits = 8 * size - section.Count() - 9 * groups - 1;
  for (std::size_t i = 0; i < groups; ++i) {
    head.Bit(true);
    head.Char(dataBits >> (8 * i));
  }
  head.Bit(false);
  Bytes bytes = head.Bytes();
  bytes.insert(bytes.end(), noise.begin(), noise.begin() + (size - bytes.size()));
  return bytes;
}

}  // namespace

Bytes PrcDeflate(const Bytes& bytes, int level) { return Deflate(bytes, level, 0); }

Bytes PrcDeflateToSize(const PrcBits& section, std::size_t storedSize, int level) {
  Bytes noise(storedSize);
  std::mt19937 random(1);
  for (unsigned char& byte : noise) byte = random();

  // The stored size grows with the section's, but not by one each time: where it leaps over the
  // wanted size, a flush elsewhere shifts the leap.
  const std::size_t smallest = section.Count() / 8 + 8;
  for (const std::size_t flushAfter : {0, 1, 2, 3}) {
    std::size_t size = storedSize;
    for (int tries = 0; tries < 10 && size >= smallest && size <= storedSize; ++tries) {
      Bytes stored = Deflate(Fill(section, size, noise), level, flushAfter);
      if (stored.size() == storedSize) return stored;
      size += storedSize - stored.size();
    }
  }
  throw std::runtime_error("the section cannot be stored in so few bytes");
}
