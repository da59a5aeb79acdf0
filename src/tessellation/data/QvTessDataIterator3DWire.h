#pragma once

#include <cstdint>

#include "foundation/QvStatus.h"

class Qv3DWireTessData;

/// Hands out the segments of wires one by one; none where the wires have no list of indexes.
///
///     QvTessDataIterator3DWire segments(wires);
///     int ends[2];                    // places in the coordinates
///     const unsigned char* colors[2]; // red, green, blue at both ends, or nulls
///     while (!QvFailed(segments.GetNextBiPoints(ends, colors))) ...
///
/// Both operations answer 0 with a segment, and -1 when there is none left.
class QvTessDataIterator3DWire {
 public:
  explicit QvTessDataIterator3DWire(const Qv3DWireTessData& wires);

  enum_QvStatus GetNextBiPoints(int ends[2]);
  enum_QvStatus GetNextBiPoints(int ends[2], const unsigned char* colors[2]);
  /// How many segments there are in all.
  unsigned int GetNumberOfBiPoints() const { return m_total; }
  /// Whether each segment has one colour, and not one at each end.
  bool HasBiPointsColors() const;

 private:
  bool NextWire();
  int Point(unsigned int i) const;  // of the current wire
  const unsigned char* Color(std::int64_t number) const;

  const Qv3DWireTessData& m_wires;
  unsigned int m_total = 0;

  // The current wire.
  unsigned int m_next = 0;      // where the one behind it begins
  unsigned int m_points = 0;
  unsigned int m_segments = 0;
  unsigned int m_segment = 0;   // the next one to hand out
  int m_linkedPoint = -1;       // where the first segment comes from, if another wire leads here
  int m_lastPoint = -1;
  std::int64_t m_firstColor = 0;
  std::int64_t m_nextColor = 0;  // the first one of the wire behind it
};
