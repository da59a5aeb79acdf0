/*
 * Walks the list of wires, where a header word with flags and a count stands before the points of
 * each wire. NextWire() loads a wire and GetNextBiPoints() hands out its segments, calling
 * NextWire() again when they are used up. The place in the colors moves along with the wires, even
 * those without a segment.
 */
#include "tessellation/data/QvTessDataIterator3DWire.h"

#include "tessellation/data/Qv3DWireTessData.h"

QvTessDataIterator3DWire::QvTessDataIterator3DWire(const Qv3DWireTessData& wires)
    : m_wires(wires) {
  // The copy does the counting, so this iterator stays before the first wire.
  QvTessDataIterator3DWire counter(*this);
  while (counter.NextWire()) m_total += counter.m_segments;
}

bool QvTessDataIterator3DWire::HasBiPointsColors() const {
  return m_wires.HasColors() && m_wires.ArrayColors()[0] & Qv3DWireTessData::kPerSegment;
}

// Moves to the next wire that has segments.
bool QvTessDataIterator3DWire::NextWire() {
  using Wires = Qv3DWireTessData;
  const QvTArray<unsigned int>& words = m_wires.StripesIndexes();
  const bool perSegment = HasBiPointsColors();
  while (m_next < words.GetSize()) {
    const unsigned int header = words.begin()[m_next];
    m_points = header & Wires::kSizeMask;
    m_firstColor = m_nextColor;
    m_nextColor += Wires::ColorsOfWire(header, perSegment);
    ++m_next;
    if (m_points == 0) {
      // From here on Color() finds nothing and answers null, so later wires have no colors. The 64
      // bits leave room to go on adding.
      m_nextColor = INT32_MAX;  // beyond all of them
      continue;
    }
    m_next += m_points;
    // The order matters: m_lastPoint is still that of the wire before, and Point() counts back
    // from m_next, which must already be behind this wire. For a first wire it is -1, so there is
    // nothing to continue.
    m_linkedPoint = header & Wires::kContinuing ? m_lastPoint : -1;
    m_lastPoint = Point(m_points - 1);
    // A wire that others lead to isn't closed.
    const bool hasOneMore = m_linkedPoint >= 0 || header & Wires::kClosing;
    // Four points make 3 segments, or 4 when the wire is closed or continues another. A single
    // point that continues a wire makes 1.
    m_segments = m_points - 1 + (hasOneMore ? 1 : 0);
    m_segment = 0;
    if (m_segments > 0) return true;
  }
  return false;
}

int QvTessDataIterator3DWire::Point(unsigned int i) const {
  return static_cast<int>(m_wires.StripesIndexes().begin()[m_next - m_points + i]);
}

enum_QvStatus QvTessDataIterator3DWire::GetNextBiPoints(int ends[2]) {
  if (m_segment == m_segments && !NextWire()) return kStatusSevere;
  const unsigned int i = m_segment++;
  if (m_linkedPoint >= 0) {
    ends[0] = i == 0 ? m_linkedPoint : Point(i - 1);
    ends[1] = Point(i);
  } else {
    ends[0] = Point(i);
    ends[1] = Point(i + 1 < m_points ? i + 1 : 0);
  }
  return kStatusOk;
}

const unsigned char* QvTessDataIterator3DWire::Color(std::int64_t number) const {
  const QvTArray<unsigned char>& colors = m_wires.ArrayColors();
  const int stride = static_cast<int>(m_wires.ColorStride());
  // The first byte holds flags, so the colors start at 1.
  const std::int64_t place = 1 + number * stride;
  return place + stride <= colors.GetSize() ? colors.begin() + place : nullptr;
}

enum_QvStatus QvTessDataIterator3DWire::GetNextBiPoints(int ends[2],
                                                        const unsigned char* colors[2]) {
  colors[0] = colors[1] = nullptr;
  if (QvFailed(GetNextBiPoints(ends))) return kStatusSevere;
  if (!m_wires.HasColors()) return kStatusOk;
  // m_segment already counts the segment just handed out, hence the - 1.
  const std::int64_t color = m_firstColor + m_segment - 1;
  if (HasBiPointsColors()) {
    colors[0] = colors[1] = Color(color);
    return kStatusOk;
  }
  // The segment that closes a wire has a colour of its own, behind that of the last point.
  const bool closes = m_linkedPoint < 0 && m_segment == m_points;
  colors[0] = Color(color + (closes ? 1 : 0));
  colors[1] = closes ? colors[0] : Color(color + 1);
  return kStatusOk;
}
