/*
 * Reads polylines with their optional colours and keeps the two lists consistent. The number of
 * colours is not stored but computed from the wires, so these have to be read first. The final
 * check runs after all data is read and drops what does not fit.
 */
#include "tessellation/data/Qv3DWireTessData.h"

#include "prc/reading/QvDeserialization.h"
#include "tessellation/data/QvVertexColors.h"

int Qv3DWireTessData::Deserialize2(QvDeserialization* reader) {
  if (!QvBaseTessData::Deserialize2(reader)) return 0;
  if (!reader->ReadValues(m_wires)) return 0;
  bool hasColors = false;
  if (!reader->Read(hasColors)) return 0;
  if (hasColors) {
    bool withAlpha = false, perSegment = false, packed = false;
    if (!reader->get_boolean(&withAlpha) || !reader->get_boolean(&perSegment) ||
        !reader->get_boolean(&packed)) {
      return reader->Fail();
    }
    const std::int64_t count = ComputeNeededNumberOfColor(perSegment);
    // A wire has at most two colours more than points.  Where its size promises more, nobody can
    // tell where the colours end.
    const std::int64_t most = 2 * std::int64_t{m_wires.GetSize()} + Coords().GetSize();
    // The count can be negative: per segment, an empty wire without flags adds -1.
    if (packed || count < 0 || count > most) return reader->Fail();
    const int flags = (withAlpha ? kWithAlpha : 0) | (perSegment ? kPerSegment : 0);
    if (!gDeserializationRGBA(*reader, static_cast<unsigned char>(flags), withAlpha ? 4 : 3, count,
                              m_colors)) {
      return 0;
    }
  }
  if (!reader->CheckSchemaForNewData(kPrcTess3DWire)) return reader->Fail();
  CheckConsistencyAtReading();
  return 1;
}

void Qv3DWireTessData::ReSetData() {
  QvBaseTessData::ReSetData();
  m_wires.ReSet();
  m_colors.ReSet();
}

std::int64_t Qv3DWireTessData::ComputeNeededNumberOfColor(bool perSegment) const {
  // Without a list of wires each point has one colour, whatever perSegment says.
  if (m_wires.GetSize() == 0) return Coords().GetSize() / 3;
  std::int64_t colors = 0;
  // The sizes are not yet checked when this runs during reading; 64 bits keep the sum from
  // wrapping.
  for (std::uint64_t header = 0; header < m_wires.GetSize();) {
    const unsigned int word = m_wires.begin()[header];
    const unsigned int points = word & kSizeMask;
    colors += ColorsOfWire(word, perSegment);
    if (points == 0) break;  // writers stop counting at an empty wire
    header += 1 + std::uint64_t{points};
  }
  return colors;
}

// The wires are whole, and each of their points is there.
bool Qv3DWireTessData::WiresAreRight() const {
  for (unsigned int header = 0; header < m_wires.GetSize();) {
    const unsigned int points = m_wires.begin()[header++] & kSizeMask;
    // Compares with what is left instead of adding, so a huge size cannot wrap.
    if (points > m_wires.GetSize() - header) return false;
    for (const unsigned int end = header + points; header < end; ++header) {
      if (!HasPoint(m_wires.begin()[header])) return false;
    }
  }
  return true;
}

void Qv3DWireTessData::CheckConsistencyAtReading() {
  if (!WiresAreRight() || m_colors.GetSize() == 1) {
    m_wires.ReSet();
    m_colors.ReSet();
  }
  if (m_colors.GetSize() == 0) return;
  const std::int64_t count = ComputeNeededNumberOfColor((m_colors[0] & kPerSegment) != 0);
  // The 1 is the byte of flags. A closed wire of 4 points has 4 segments, so with three-byte
  // colours per segment it needs 1 + 4 * 3 = 13 bytes.
  if (m_colors.GetSize() != 1 + count * ColorStride()) m_colors.ReSet();
}
