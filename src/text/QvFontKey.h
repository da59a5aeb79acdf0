#pragma once

#include "foundation/QvString.h"
#include "text/FontNames.h"

/// What a font does to its letters: bits of a key, and of the keys in files.
enum EFontAttributes : unsigned char {
  kFontBold = 0x02,  // these two are in the key's style, or here for a font of strokes
  kFontItalic = 0x04,
  kFontUnderlined = 0x08,
  kFontStrikeOut = 0x10,
  kFontOverlined = 0x20,
  kFontStretched = 0x40,  // another family stands in for the one that was asked for
  kFontLacksSymbols = 0x80,  // that was the font with symbols in the place of letters
};

/// The extent of a text, from its origin to the right and up.
struct QvFontBox {
  float width = 0;
  float height = 0;
};

/// The font of a text: its places in the font manager's tables, -1 where none is set, and the
/// attributes of the letters as bits.  FontLib.h finds keys, and measures and draws with them.
///
/// A key that the tables don't have, as a damaged drawing may name, has no name and no size.  That
/// of a font of strokes (QvFontInternal.h) has neither style nor size set, which drawings turn into
/// 255 and 4095.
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
  void AddAttributes(EFontAttributes attributes) { m_attributes |= attributes; }
  bool Has(EFontAttributes attribute) const { return (m_attributes & attribute) != 0; }

  /// All but the family in one word.
  unsigned int Packed() const {
    return static_cast<unsigned int>(m_style) << 24 |
           (static_cast<unsigned int>(m_size) & 0xFFF) << 12 |
           (static_cast<unsigned int>(m_attributes) & 0xFFF);
  }

  void SetInternalBold(bool isBold) { Set(kFontBold, isBold); }  // these two for a font of strokes
  void SetInternalItalic(bool isItalic) { Set(kFontItalic, isItalic); }

  bool IsValid() const;
  bool IsInternal() const;  // whether the font has strokes
  QvString GetFontFamilyName() const;
  EFontType GetType() const;
  bool HasSymbol() const { return GetType() == kFontUGBlock; }
  /// That of the whole family.
  int GetCharSet() const;
  void SetCharSet(int charSet) const;
  unsigned short GetFontSize() const;
  /// Bold, italic, and the lines under, through and over the letters.
  char GetStyle() const;
  /// Whether the letters are symbols, in the font that has them in the place of letters.
  bool IsLUMEXSymbols() const;
  /// In units of the font's own size.  Nothing for a key with which no text was ever measured.
  QvFontBox GetTextBox(const QvString& text) const;
  /// What makes a capital 1 high; 0 for a key that is not valid.  Setting it changes all keys of
  /// this size, but none of a font of strokes; setting 0 brings the font's own back.
  float GetFontScale() const;
  void SetFontScale(float scale) const;

 private:
  void Set(EFontAttributes attribute, bool isSet) {
    m_attributes =
        static_cast<signed char>(isSet ? m_attributes | attribute : m_attributes & ~attribute);
  }

  int m_family = -1;
  int m_style = -1;
  int m_size = -1;
  signed char m_attributes = 1;
};
