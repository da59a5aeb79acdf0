/*
 * Reads graphics records of both file layouts into the same 16-bit word of flags, and keeps the
 * father flag of show opposite to show when asked to.
 */
#include "prc/graphics/QvGraphics.h"

#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"

QvGraphics::QvGraphics(unsigned short layer, unsigned short lineAttribute, bool show,
                       bool colorHeritage)
    : m_layerIndex(layer), m_initialLineAttr(lineAttribute), m_behaviour(0) {
  SetShow(show, /*father=*/true);
  SetHeritage(kHeritageColor, colorHeritage, /*son=*/true);
}

void QvGraphics::SetShow(bool show, bool father) {
  SetBit(kShow, show);
  if (father) SetHeritage(kHeritageShow, !show, /*son=*/false);
}

// Files up to version 7030 have one byte: show, then the son flags alone.
static unsigned short stBehaviourFromByte(unsigned char byte) {
  // Bit n moves to place 2n - 1, the son flag of its attribute: bit 2 becomes 0x0008 and bit 6
  // becomes 0x0800. Bit 7 is dropped.
  unsigned short behaviour = byte & 0x03;
  for (int bit = 2; bit < 7; ++bit) {
    if (byte & 1 << bit) behaviour |= 1 << (2 * bit - 1);
  }
  return behaviour;
}

int QvGraphics::Deserialize2(QvDeserialization* reader) {
  unsigned int layer = 0;
  unsigned int lineStyle = 0;
  if (!reader->Read(layer)) return 0;
  m_layerIndex = static_cast<unsigned short>(layer - 1);  // 0 in the file is none
  if (!reader->Read(lineStyle)) return 0;
  m_initialLineAttr = reader->Helper() ? reader->Helper()->GetLineStyleFromIndex(lineStyle) : kNone;

  unsigned int behaviour = 0;
  if (reader->FileVersion() <= 7030) {
    if (!reader->get_bits(8, &behaviour)) return reader->Fail();
    m_behaviour = stBehaviourFromByte(static_cast<unsigned char>(behaviour));
    return 1;
  }
  if (!reader->get_bits(16, &behaviour)) return reader->Fail();
  // The bytes 0x01 0x20 arrive as 0x0120; the swap makes 0x12001, which the cast cuts to 0x2001.
  m_behaviour = static_cast<unsigned short>(behaviour << 8 | behaviour >> 8);  // low byte first
  return 1;
}
