/*
 * Turns a device position into a block and an offset by walking over the block sizes.
 */
#include "prc/reading/QvUncompressBlockInformation.h"

int QvUncompressBlockInformation::GetBlockIndex(long long position, unsigned int& index,
                                                unsigned int& offset) const {
  long long rest = position - m_startOffset;
  if (rest < 0) return -1;
  for (unsigned int i = 0; i < GetNbBlock(); ++i) {
    const unsigned int size = GetBlockSize(i);
    // From start 100 with sizes 10 and 20, position 115 gives block 1, offset 5.
    if (rest < size) {
      index = i;
      offset = static_cast<unsigned int>(rest);
      return 0;
    }
    rest -= size;
  }
  return 1;
}
