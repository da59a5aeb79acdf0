#pragma once

#include <zlib.h>

#include <cstddef>
#include <cstdint>
#include <vector>

/// Inflates zlib streams, piece by piece or at once.
class QvDeserializationGzip {
 public:
  QvDeserializationGzip();
  ~QvDeserializationGzip();
  QvDeserializationGzip(const QvDeserializationGzip&) = delete;
  QvDeserializationGzip& operator=(const QvDeserializationGzip&) = delete;

  /// Starts a new stream; what is left of the old one is forgotten.
  void Restart();

  /// The next stored bytes, which stay where they are until they are used up.
  void SetInput(const unsigned char* bytes, unsigned int count);

  /// Inflates up to `room` bytes; none come when the input is used up.  0, or 5 when the data is no
  /// zlib stream.
  int InflateManyShots(unsigned char* output, std::size_t room, std::size_t& produced,
                       bool& endOfStream);

  /// Inflates a stream held in memory, to its end or to `limit` bytes.  A stream that is cut gives
  /// what it holds.  0, or 2 when zlib cannot start and 3 when the data is no zlib stream; `output`
  /// is then unchanged.
  static int InflateOneShot(const unsigned char* bytes, unsigned int count,
                            std::vector<unsigned char>& output, std::size_t limit = SIZE_MAX);

  /// Whether the bytes are a zlib stream, to its very end.  Chance gets nobody far, so the answer
  /// is true, too, once 16 times as many bytes have come out.
  static bool IsStream(const unsigned char* bytes, unsigned int count);

 private:
  z_stream m_stream = {};
  int m_state = Z_STREAM_ERROR;  // what zlib answered when it was set up
};
