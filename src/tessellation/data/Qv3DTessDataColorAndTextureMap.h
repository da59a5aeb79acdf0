#pragma once

#include "foundation/QvArrays.h"

class Qv3DTessData;

/// The different vertex colours of a tessellation, so that whoever shows it keeps each one once and
/// names it by number.
class Qv3DTessDataColorAndTextureMap {
 public:
  /// 0, or -1 when there are no vertex colours.
  int Initialize(const Qv3DTessData& tessellation);

  /// In ascending order, each packed into a word: red in the highest byte, then green, blue, alpha.
  const QvTArray<unsigned int>& ColorList() const { return m_colors; }
  void GetRGBAColor(unsigned int index, unsigned char rgba[4]) const {
    const unsigned int color = m_colors[index];
    for (int i = 0; i < 4; ++i) rgba[i] = static_cast<unsigned char>(color >> (24 - 8 * i));
  }
  /// Whether some of the colours have an alpha of their own.
  bool HasRGBA() const { return m_hasRGBA; }

  /// The number of the colour whose `stride` bytes (3 or 4, as its face has them) begin here; -1
  /// when it is none of the tessellation's.
  int FindColorIndex(const unsigned char* color, unsigned int stride) const;

 private:
  QvTArray<unsigned int> m_colors;
  QvTArray<unsigned int> m_guesses;  // by hash, the number of a colour that has it
  int m_guessShift = 0;              // leaves as many bits of a hash as there are guesses
  bool m_hasRGBA = false;
};
