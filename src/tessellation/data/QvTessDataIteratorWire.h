#pragma once

#include "foundation/QvStatus.h"
#include "tessellation/data/Qv3DTessData.h"

/// Hands out the wires of a face.
class QvTessDataIteratorWire {
 public:
  explicit QvTessDataIteratorWire(const QvFaceTessData& face)
      : m_face(face), m_start(face.StartWire()) {}

  /// Fills `wire` with its number, where it starts in the tessellation's wire indexes, how many
  /// points it has, and whether it closes a loop and is not drawn.  0, or -1 when none is left.
  enum_QvStatus GetNext(int wire[5]) {
    if (m_number == m_face.NumberOfWire()) return kStatusSevere;
    wire[0] = static_cast<int>(m_number);
    wire[1] = static_cast<int>(m_start);
    wire[2] = static_cast<int>(m_face.SizeWire(m_number));
    wire[3] = m_face.IsWireClosing(m_number) ? 1 : 0;
    wire[4] = m_face.IsWireNotDrawn(m_number) ? 1 : 0;
    m_start += wire[2];
    ++m_number;
    return kStatusOk;
  }

 private:
  const QvFaceTessData& m_face;
  unsigned int m_number = 0;
  unsigned int m_start;
};
