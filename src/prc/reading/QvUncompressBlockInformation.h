#pragma once

#include "foundation/QvArrays.h"

/// Where the compressed blocks of a file structure lie: one after another from a start offset, each
/// with its stored size.
class QvUncompressBlockInformation {
 public:
  void SetStartOffset(unsigned int offset) { m_startOffset = offset; }
  void SetBlockSizes(const QvTArray<unsigned int>& sizes) { m_sizes = sizes; }

  unsigned int GetNbBlock() const { return m_sizes.GetSize(); }
  unsigned int GetBlockSize(unsigned int index) const { return m_sizes[static_cast<int>(index)]; }

  /// Finds the block that holds a position of the device, and the offset inside it.  0, or -1 when
  /// the position lies before the first block and 1 when it lies behind the last.
  int GetBlockIndex(long long position, unsigned int& index, unsigned int& offset) const;

 private:
  unsigned int m_startOffset = 0;
  QvTArray<unsigned int> m_sizes;
};
