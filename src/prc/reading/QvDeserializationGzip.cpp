/*
 * Inflates zlib streams, either piece by piece or from memory in one call. For pieces, the caller
 * gives input with SetInput, calls InflateManyShots until it produces nothing more, and uses
 * Restart before the next stream. The two static functions run the same steps on an inflater of
 * their own.
 */
#include "prc/reading/QvDeserializationGzip.h"

#include <algorithm>

QvDeserializationGzip::QvDeserializationGzip() : m_state(inflateInit(&m_stream)) {}

QvDeserializationGzip::~QvDeserializationGzip() {
  if (m_state == Z_OK) inflateEnd(&m_stream);
}

void QvDeserializationGzip::Restart() {
  m_stream.next_in = nullptr;
  m_stream.avail_in = 0;
  if (m_state == Z_OK) inflateReset(&m_stream);
}

// The bytes are not copied, so they must stay in place until they are used up or replaced.
void QvDeserializationGzip::SetInput(const unsigned char* bytes, unsigned int count) {
  m_stream.next_in = const_cast<unsigned char*>(bytes);  // zlib only reads it
  m_stream.avail_in = count;
}

int QvDeserializationGzip::InflateManyShots(unsigned char* output, std::size_t room,
                                            std::size_t& produced, bool& endOfStream) {
  if (m_state != Z_OK) return 5;
  m_stream.next_out = output;
  m_stream.avail_out = static_cast<unsigned int>(room);
  const int answer = inflate(&m_stream, Z_SYNC_FLUSH);
  produced = room - m_stream.avail_out;
  endOfStream = answer == Z_STREAM_END;
  // zlib could make no progress, normally for want of input. That is no failure: the caller sees
  // nothing produced and supplies more.
  const bool lacksInput = answer == Z_BUF_ERROR;
  return answer == Z_OK || endOfStream || lacksInput ? 0 : 5;
}

int QvDeserializationGzip::InflateOneShot(const unsigned char* bytes, unsigned int count,
                                          std::vector<unsigned char>& output, std::size_t limit) {
  QvDeserializationGzip inflater;
  if (inflater.m_state != Z_OK) return 2;
  inflater.SetInput(bytes, count);

  std::vector<unsigned char> inflated;
  bool endOfStream = false;
  // The buffer doubles from 65,536 bytes up to the limit. A round without output ends the loop, so
  // a truncated stream still gives what it held.
  for (std::size_t produced = 1; produced != 0 && !endOfStream && inflated.size() < limit;) {
    const std::size_t size = inflated.size();
    inflated.resize(size + std::min(std::max<std::size_t>(size, 65536), limit - size));
    if (inflater.InflateManyShots(inflated.data() + size, inflated.size() - size, produced,
                                  endOfStream)) {
      return 3;
    }
    inflated.resize(size + produced);
  }
  output.swap(inflated);
  return 0;
}

bool QvDeserializationGzip::IsStream(const unsigned char* bytes, unsigned int count) {
  QvDeserializationGzip inflater;
  inflater.SetInput(bytes, count);
  std::vector<unsigned char> passedOver(65536);
  bool endOfStream = false;
  std::size_t total = 0;
  for (std::size_t produced = 1; produced != 0 && total / 16 <= count; total += produced) {
    if (inflater.InflateManyShots(passedOver.data(), passedOver.size(), produced, endOfStream)) {
      return false;
    }
    if (endOfStream) return true;
  }
  // Output beyond about 16 times the input also counts as a stream, which bounds the work: for
  // 1,000 bytes the loop stops once 16,016 are out.
  return total / 16 > count;
}
