#include "prc/model/QvProductOccurenceStatus.h"

int QvProductOccurenceStatus::ProductLoadStatus() const {
  if (IsUnloadable()) return 3;
  if (m_nextReadingMode == kReadingFailed) return 1;
  if (m_nextReadingMode == kReadingNotLoaded) return 2;
  return m_nextReadingMode >= 0 && m_nextReadingMode <= kReadingFullyLoaded ? 4 : 0;
}

void QvProductOccurenceStatus::SetFromFlagsAndStatus(unsigned char flags, int status) {
  m_flags = flags;
  m_nextReadingMode = kReadingUnknown;
  if (status == 1) m_nextReadingMode = kReadingFailed;
  if (status == 2) m_nextReadingMode = kReadingNotLoaded;
  if (status == 3) SetIsUnloadable(true);
  if (status == 4) m_nextReadingMode = kReadingFullyLoaded;
}
