#include "prc/reading/QvDeserializationCallback.h"

#include <algorithm>

static constexpr unsigned int kStoredPiece = 500000;
// Small enough to stay in the processor's cache between inflating and reading.
static constexpr std::size_t kInflatedPiece = 256 * 1024;

QvDeserializationCallback::QvDeserializationCallback(QvReadStreamDevice& device,
                                                     unsigned int firstBlockSize,
                                                     ETypeSerializationCompression kind)
    : m_device(device), m_kind(kind) {
  if (firstBlockSize != 0) m_blocks.SetBlockSizes(QvTArray<unsigned int>(1, &firstBlockSize));
}

std::unique_ptr<QvGenericDeserialization> QvDeserializationCallback::Clone() const {
  return std::make_unique<QvDeserializationCallback>(m_device);
}

void QvDeserializationCallback::SetBlockSizesAndOffset(unsigned int start,
                                                       const QvTArray<unsigned int>& sizes) {
  m_blocks.SetStartOffset(start);
  m_blocks.SetBlockSizes(sizes);
}

int QvDeserializationCallback::get_block_header(std::size_t count, unsigned char* destination) {
  return m_device.Read(count, destination) == count ? 1 : 0;
}

int QvDeserializationCallback::GetNextInflatedBuffer() {
  if (m_kind == kCompressionNone) return GetNextStoredBuffer();
  // Not zeroed: a small file never touches most of it.
  if (!m_inflated) m_inflated.reset(new unsigned char[kInflatedPiece]);
  for (;;) {
    if (!m_isInsideBlock && !StartBlock()) return 0;

    std::size_t produced = 0;
    bool endOfStream = false;
    if (m_inflater.InflateManyShots(m_inflated.get(), kInflatedPiece, produced, endOfStream)) {
      ClearBits();
      return Fail(kReadErrorInflate);
    }
    if (endOfStream) FinishBlock();
    if (produced != 0) {
      SetBuffer(m_inflated.get(), produced);
      return 1;
    }
    // The last stored bytes of a block may hold nothing but its end: the next block goes on.
    if (!endOfStream && !ReadStoredBytes()) return 0;
  }
}

int QvDeserializationCallback::GetNextStoredBuffer() {
  while (m_bytesToRead == 0) {  // blocks may be empty
    if (!StartBlock()) return 0;
    if (m_bytesToRead == 0) FinishBlock();
  }
  if (!ReadStoredBytes()) return 0;
  if (m_bytesToRead == 0) FinishBlock();
  SetBuffer(m_stored.data(), m_stored.size());
  return 1;
}

int QvDeserializationCallback::StartBlock() {
  if (m_block >= m_blocks.GetNbBlock()) return Fail(kReadErrorInflate);
  m_isInsideBlock = true;
  m_bytesToRead = m_blocks.GetBlockSize(m_block);
  m_inflater.Restart();
  return 1;
}

int QvDeserializationCallback::ReadStoredBytes() {
  if (m_bytesToRead == 0) return Fail(kReadErrorInflate);  // the block ends within its stream
  const unsigned int count = std::min(m_bytesToRead, kStoredPiece);
  m_stored.resize(count);
  if (m_device.Read(count, m_stored.data()) != count) return Fail(kReadErrorDevice);
  m_bytesToRead -= count;
  m_inflater.SetInput(m_stored.data(), count);
  return 1;
}

// The next block lies behind the stored bytes, also behind those that its reader had no use for.
void QvDeserializationCallback::FinishBlock() {
  if (m_bytesToRead != 0) m_device.Seek(m_bytesToRead, kSeekFromCurrent);
  m_bytesToRead = 0;
  m_isInsideBlock = false;
  ++m_block;
}

void QvDeserializationCallback::Flush() {
  ClearBits();
  if (m_isInsideBlock) FinishBlock();
}

int QvDeserializationCallback::Seek(long long offset, ESeekOrigin origin) {
  if (origin != kSeekFromEnd) {
    const long long target = origin == kSeekFromCurrent ? m_device.Tell() + offset : offset;
    unsigned int inside = 0;
    if (m_blocks.GetBlockIndex(target, m_block, inside) != 0) m_block = m_blocks.GetNbBlock();
    m_isInsideBlock = false;
  }
  return m_device.Seek(offset, origin);
}
