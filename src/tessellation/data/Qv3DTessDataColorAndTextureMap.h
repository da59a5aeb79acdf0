#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"

class Qv3DTessData;

/// The different vertex colours of a tessellation, so that whoever shows it keeps each one once and
/// names it by number; and the line styles that lay textures over its faces.
class Qv3DTessDataColorAndTextureMap {
 public:
  /// 0, or -1 when there are neither colours nor textures.
  enum_QvStatus Initialize(const Qv3DTessData& tessellation);

  /// In ascending order, each packed into a word: red in the highest byte, then green, blue, alpha.
  const QvTArray<unsigned int>& ColorList() const { return m_colors; }
  unsigned int ColorListSize() const { return m_colors.GetSize(); }
  /// Nothing changes when there is no such colour.
  void GetRGBAColor(unsigned int index, unsigned char& red, unsigned char& green,
                    unsigned char& blue, unsigned char& alpha) const;
  void GetRGBColor(unsigned int index, unsigned char& red, unsigned char& green,
                   unsigned char& blue) const;
  /// Whether some of the colours have an alpha of their own.
  bool HasRGBA() const { return m_hasRGBA; }

  /// The number of the colour whose `stride` bytes (3 or 4, as its face has them) begin here; -1
  /// when it is none of the tessellation's.
  int FindColorIndex(const unsigned char* color, unsigned int stride) const;

  /// Whether a face has texture coordinates; and the styles with a texture that this face and those
  /// behind it have, in ascending order.
  bool HasTexturedEntities() const { return m_hasTexturedEntities; }
  const QvTArray<unsigned short>& TexturedLineStyles() const { return m_texturedLineStyles; }

 private:
  void ListColors(const Qv3DTessData& tessellation);
  void ListTexturedLineStyles(const Qv3DTessData& tessellation);

  QvTArray<unsigned int> m_colors;
  QvTArray<unsigned int> m_guesses;  // by hash, the number of a colour that has it
  int m_guessShift = 0;              // leaves as many bits of a hash as there are guesses
  bool m_hasRGBA = false;
  bool m_hasTexturedEntities = false;
  QvTArray<unsigned short> m_texturedLineStyles;
};
