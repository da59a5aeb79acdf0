#pragma once

/// The font of a text: its places in the font manager's tables, -1 where none is set, and the
/// attributes of the letters as bits.
class QvFontKey {
 public:
  QvFontKey() = default;
  QvFontKey(int family, int style, int size) : m_family(family), m_style(style), m_size(size) {}
  /// From the two words that drawings have.
  QvFontKey(int family, unsigned int packed)
      : m_family(family),
        m_style(packed >> 24),
        m_size(packed >> 12 & 0xFFF),
        m_attributes(static_cast<signed char>(packed)) {}

  int FontFamilyIndex() const { return m_family; }
  int FontStyleIndex() const { return m_style; }
  int FontSizeIndex() const { return m_size; }
  signed char GetAttributes() const { return m_attributes; }
  void SetAttributes(signed char attributes) { m_attributes = attributes; }

  /// All but the family in one word.
  unsigned int Packed() const {
    return static_cast<unsigned int>(m_style) << 24 |
           (static_cast<unsigned int>(m_size) & 0xFFF) << 12 |
           (static_cast<unsigned int>(m_attributes) & 0xFFF);
  }

 private:
  int m_family = -1;
  int m_style = -1;
  int m_size = -1;
  signed char m_attributes = 1;
};
