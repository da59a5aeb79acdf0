/*
 * Keeps how far a product has been read as the lowest mode that a next reading would need, and
 * turns this to and from the one status number that a file stores. ShouldReread compares that mode
 * and the geometry kept with the options of a planned reading; ApplyChange then stores both, for
 * the next time it is asked.
 */
#include "prc/model/QvProductOccurenceStatus.h"

#include "prc/reading/QvReadParameters.h"

int QvProductOccurenceStatus::ProductLoadStatus() const {
  if (IsUnloadable()) return 3;
  if (m_nextReadingMode == kReadingFailed) return 1;
  if (m_nextReadingMode == kReadingNotLoaded) return 2;
  return m_nextReadingMode >= 0 && m_nextReadingMode <= kReadingFullyLoaded ? 4 : 0;
}

void QvProductOccurenceStatus::SetFromFlagsAndStatus(unsigned char flags, int status) {
  // The flags go first, because status 3 adds its own bit to them.
  m_flags = flags;
  m_nextReadingMode = kReadingUnknown;
  if (status == 1) m_nextReadingMode = kReadingFailed;
  if (status == 2) m_nextReadingMode = kReadingNotLoaded;
  if (status == 3) SetIsUnloadable(true);
  if (status == 4) m_nextReadingMode = kReadingFullyLoaded;
}

bool QvProductOccurenceStatus::ShouldReread(const QvReadParameters& options) const {
  if (m_nextReadingMode >= kReadingFullyLoaded) return false;
  const EKeepGeometryOption keep = options.GraphicParameters().KeepGeometryOption();
  // After a reading at mode 2 the next mode is 3, so asking for 2 again brings nothing. A smaller
  // keep option keeps more.
  return options.ReadingMode() >= m_nextReadingMode ||
         (keep < m_keepGeometryOption && m_keepGeometryOption >= kReleaseTessellatedGeometry);
}

void QvProductOccurenceStatus::ApplyChange(const QvReadParameters& options) {
  if (options.ReadingMode() >= m_nextReadingMode) m_nextReadingMode = options.ReadingMode() + 1;
  // A container has nothing that could come later.
  if (IsContainer() && m_nextReadingMode != kReadingFailed) SetFullyLoaded();
  m_keepGeometryOption = options.GraphicParameters().KeepGeometryOption();
}

void QvProductOccurenceStatus::ResetToMode(EReadingMode mode) {
  m_nextReadingMode = mode;
  if (mode == kReadingUnknown || mode == kReadingFailed) m_keepGeometryOption = kNoGeometryYet;
}
