/*
 * Decodes a face's sizes into runs and charges the indexes they take to a budget that faces share.
 * NextKind goes through the used kinds from the lowest bit up; each takes a count from the sizes,
 * and fans and strips one more size per entity.
 */
#include "tessellation/data/QvTessEntityRuns.h"

#include <algorithm>

bool QvTessEntityRuns::NextKind() {
  while (m_kinds != 0) {
    const int bit = __builtin_ctz(m_kinds);
    m_kinds &= m_kinds - 1;
    kind = static_cast<unsigned short>(1 << bit);
    // The remainder by 4 is the shape, the rest of the bit number the shifts: bit 6 gives 1 << 2 =
    // 4.
    shape = static_cast<unsigned short>(1 << bit % 4);
    if (shape == 1) continue;  // general polygons, which no file has: they take no size either
    m_kindHasOneNormal = (bit & QvFaceTessData::kOneNormalShift) != 0;
    textured = (bit & QvFaceTessData::kTexturedShift) != 0;
    uvCoordinates = textured ? m_uvCoordinates : 0;

    const unsigned int sizesLeft = m_sizes.GetSize() - m_next;
    if (sizesLeft == 0) continue;
    const unsigned int count = m_sizes.Value()[m_next] & QvFaceTessData::kSizeMask;
    if (shape == QvFaceTessData::kTriangles) {
      sizePosition = m_next++;
      entities = count;
      vertices = 3;
      oneNormal = m_kindHasOneNormal;
      return true;
    }
    ++m_next;
    // The count itself takes one of sizesLeft. With 4 left and a count of 5, three entities follow
    // and the flag is set; the limit keeps TakeSize within the array.
    m_sizesAreMissing = m_sizesAreMissing || count > sizesLeft - 1;
    m_left = std::min(count, sizesLeft - 1);
    entities = 1;
    if (m_left == 0) continue;
    TakeSize();
    return true;
  }
  return false;
}

bool QvTessIndexClaims::Admit(const QvFaceTessData& face) {
  if (face.StartTriangles() > m_count) return false;
  const std::uint64_t room = std::min<std::uint64_t>(m_count - face.StartTriangles(), m_left);
  std::uint64_t claimed = 0;
  QvTessEntityRuns run(face);
  while (run.Next()) {
    claimed += run.Indexes();
    if (claimed > room) return false;  // at once: the sum of all could wrap
  }
  m_left -= claimed;
  return !run.SizesAreMissing();
}
