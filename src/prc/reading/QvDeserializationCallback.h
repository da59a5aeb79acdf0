#pragma once

#include <memory>
#include <vector>

#include "prc/reading/QvDeserializationGzip.h"
#include "prc/reading/QvGenericDeserialization.h"
#include "prc/reading/QvUncompressBlockInformation.h"

/// How the blocks on a device are stored.
enum ETypeSerializationCompression {
  kCompressionNone = 0,
  kCompressionZlib = 1,  // each is a stream of its own
};

/// The bits of the zlib streams, called blocks, that lie one after another on a device.
///
/// The device is read once, from front to back.  A block is read and inflated in bounded pieces,
/// so memory does not grow with it.  Each section of a file is one block: `Flush` ends a section by
/// standing at the start of the next block, however little of the old one was read.  The plain
/// headers between the blocks are read through `get_block_header`.
class QvDeserializationCallback : public QvGenericDeserialization {
 public:
  /// `device` must outlive the source.  One block of `firstBlockSize` bytes, or none yet with 0.
  explicit QvDeserializationCallback(QvReadStreamDevice& device, unsigned int firstBlockSize = 0,
                                     ETypeSerializationCompression kind = kCompressionZlib);

  /// Moves the device, between two blocks or to a header.  Within the blocks, the one that holds
  /// the new position is read next.
  int Seek(long long offset, ESeekOrigin origin) override;
  long long Tell() override { return m_device.Tell(); }

  // See QvGenericDeserialization.
  int get_block_header(std::size_t count, unsigned char* destination) override;
  void Flush() override;
  std::unique_ptr<QvGenericDeserialization> Clone() const override;
  void SetBlockSizesAndOffset(unsigned int start, const QvTArray<unsigned int>& sizes) override;

 protected:
  int GetNextInflatedBuffer() override;

 private:
  int GetNextStoredBuffer();
  int StartBlock();
  int ReadStoredBytes();
  void FinishBlock();

  QvReadStreamDevice& m_device;
  const ETypeSerializationCompression m_kind;
  QvUncompressBlockInformation m_blocks;
  unsigned int m_block = 0;  // the block being read, or the next one
  bool m_isInsideBlock = false;
  unsigned int m_bytesToRead = 0;  // stored bytes of the block that are still on the device
  QvDeserializationGzip m_inflater;
  std::vector<unsigned char> m_stored;
  std::unique_ptr<unsigned char[]> m_inflated;
};
