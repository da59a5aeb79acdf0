#pragma once

#include <cstdint>

#include "foundation/QvArrays.h"
#include "tessellation/data/QvBaseTessData.h"

/// Polylines in space.  QvTessDataIterator3DWire hands out their segments.
class Qv3DWireTessData
    : public QvKind<Qv3DWireTessData, QvBaseTessData, kType3DWireTessData, kPrcTess3DWire> {
 public:
  /// Wire after wire: its number of points, with the flags below, then these points.  When the
  /// list is empty, the points are joined in their order.
  QvTArray<unsigned int>& StripesIndexes() { return m_wires; }
  const QvTArray<unsigned int>& StripesIndexes() const { return m_wires; }
  static constexpr unsigned int kSizeMask = 0x0FFFFFFF;
  static constexpr unsigned int kClosing = 0x10000000;     // the last point is joined to the first
  static constexpr unsigned int kContinuing = 0x20000000;  // the last wire is joined to this one
  /// Of the wire whose first word stands at `header`.
  unsigned int SizeWire(unsigned int header) const { return m_wires[header] & kSizeMask; }
  bool IsWireClosing(unsigned int header) const { return (m_wires[header] & kClosing) != 0; }
  bool IsWireContinue(unsigned int header) const { return (m_wires[header] & kContinuing) != 0; }

  /// A byte of flags, then red, green, blue (and alpha) for each point or segment.  Empty for none.
  QvTArray<unsigned char>& ArrayColors() { return m_colors; }
  const QvTArray<unsigned char>& ArrayColors() const { return m_colors; }
  static constexpr unsigned char kWithAlpha = 0x01;
  static constexpr unsigned char kPerSegment = 0x02;
  bool HasColors() const { return m_colors.GetSize() > 1; }
  const unsigned char* GetColors() const { return m_colors.begin(); }
  unsigned int ColorStride() const { return HasColors() && m_colors[0] & kWithAlpha ? 4 : 3; }
  /// How many colours the wires need.
  std::int64_t ComputeNeededNumberOfColor(bool perSegment) const;
  /// How many colours a wire has, by its first word.  They follow those of the wire before; behind
  /// an empty wire no other has any.
  static std::int64_t ColorsOfWire(unsigned int header, bool perSegment) {
    const std::int64_t points = header & kSizeMask;
    const int closing = header & kClosing ? 1 : 0;
    const int continuing = header & kContinuing ? 1 : 0;
    return perSegment ? points - 1 + (closing | continuing) : points + closing + continuing;
  }

  /// Makes every index lead to a point.  Wires with a wrong one are dropped with their colours,
  /// and colours that are too many or too few are dropped alone.
  void CheckConsistencyAtReading();

  // See QvBaseTessData.
  int Deserialize2(QvDeserialization* reader) override;
  const unsigned int* GetStartStripesIndexes() const override { return FirstOf(m_wires); }
  void ReSetData() override;

 private:
  bool WiresAreRight() const;

  QvTArray<unsigned int> m_wires;
  QvTArray<unsigned char> m_colors;
};
