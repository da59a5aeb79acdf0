/*
 * Collects the distinct vertex colours of a tessellation in a sorted array, and the line styles
 * that carry a texture in another. Initialize fills both and has to run before the lookups.
 * Listing and FindColorIndex pack a colour's bytes with the same function, so equal colours become
 * equal words. A search tries one guess from a hash table first and falls back to a binary search,
 * which is why the order of the array matters.
 */
#include "tessellation/data/Qv3DTessDataColorAndTextureMap.h"

#include <algorithm>
#include <set>
#include <vector>

#include "prc/graphics/QvTextureApplication.h"
#include "tessellation/data/Qv3DTessData.h"

// A three-byte colour gets alpha 0xFF, so {1, 2, 3} and {1, 2, 3, 255} both become 0x010203FF and
// share one number.
static unsigned int stPack(const unsigned char* color, unsigned int stride) {
  const unsigned int alpha = stride == 4 ? color[3] : 0xFF;
  return static_cast<unsigned int>(color[0]) << 24 | color[1] << 16 | color[2] << 8 | alpha;
}

// The product wraps at 32 bits. Callers shift it right and keep the top bits, which depend on the
// whole colour.
static unsigned int stHash(unsigned int color) { return color * 2654435761u; }

enum_QvStatus Qv3DTessDataColorAndTextureMap::Initialize(const Qv3DTessData& tessellation) {
  *this = Qv3DTessDataColorAndTextureMap();
  ListColors(tessellation);
  ListTexturedLineStyles(tessellation);
  // Textured entities alone are not enough for success: without colours, at least one style must
  // have a texture.
  return m_colors.GetSize() > 0 || m_texturedLineStyles.GetSize() > 0 ? kStatusOk : kStatusSevere;
}

void Qv3DTessDataColorAndTextureMap::ListColors(const Qv3DTessData& tessellation) {
  std::vector<unsigned int> colors;
  // The triangles around a point repeat its colour.  Those seen lately are left out at once.
  std::vector<unsigned int> recent;
  const auto add = [&](unsigned int color) {
    unsigned int& seen = recent[stHash(color) >> 20];
    // Fresh slots hold 0, so colour 0 would pass for seen at its first use. It is added each time,
    // and std::unique removes the repeats.
    if (seen == color && color != 0) return;
    seen = color;
    colors.push_back(color);
  };
  for (const QvFaceTessData& face : tessellation.FaceTessData()) {
    if (!face.HasPointsColors()) continue;
    // The 4096 slots match the 12 bits that a shift by 20 leaves. Later faces find the size
    // unchanged and keep what was seen.
    recent.resize(4096);
    const unsigned int stride = face.ColorStride();
    const unsigned char* const end = face.ArrayPointsColor().end();
    for (const unsigned char* color = face.GetPointsColor() + 1; color != end; color += stride) {
      add(stPack(color, stride));
    }
    m_hasRGBA = m_hasRGBA || stride == 4;
  }
  std::sort(colors.begin(), colors.end());
  colors.erase(std::unique(colors.begin(), colors.end()), colors.end());
  if (colors.empty()) return;
  m_colors = QvTArray<unsigned int>(static_cast<unsigned int>(colors.size()), colors.data());
  // Finds the smallest table with at least two slots per colour: 108 colours need 216, so the
  // shift ends at 24 with 256 slots.
  m_guessShift = 31;
  while ((1u << (32 - m_guessShift)) < 2 * colors.size()) --m_guessShift;
  m_guesses = QvTArray<unsigned int>(1u << (32 - m_guessShift));
  for (unsigned int i = 0; i < colors.size(); ++i) {
    // Where two colours share a slot the later one stays; the binary search still finds the other.
    m_guesses.begin()[stHash(colors[i]) >> m_guessShift] = i;
  }
}

void Qv3DTessDataColorAndTextureMap::ListTexturedLineStyles(const Qv3DTessData& tessellation) {
  std::set<unsigned short> styles;
  for (const QvFaceTessData& face : tessellation.FaceTessData()) {
    m_hasTexturedEntities = m_hasTexturedEntities || face.HasTexturedEntities();
    if (!m_hasTexturedEntities) continue;
    const QvTArray<unsigned short>& ofFace = face.EntitiesInitialLineAttr();
    styles.insert(ofFace.begin(), ofFace.end());
  }
  for (const unsigned short style : styles) {
    if (QvTextureApplication::OfLineStyle(style)) m_texturedLineStyles.Add(style);
  }
}

void Qv3DTessDataColorAndTextureMap::GetRGBAColor(unsigned int index, unsigned char& red,
                                                  unsigned char& green, unsigned char& blue,
                                                  unsigned char& alpha) const {
  if (index >= m_colors.GetSize()) return;
  const unsigned int color = m_colors[index];
  red = static_cast<unsigned char>(color >> 24);
  green = static_cast<unsigned char>(color >> 16);
  blue = static_cast<unsigned char>(color >> 8);
  alpha = static_cast<unsigned char>(color);
}

void Qv3DTessDataColorAndTextureMap::GetRGBColor(unsigned int index, unsigned char& red,
                                                 unsigned char& green, unsigned char& blue) const {
  unsigned char alpha = 0;
  GetRGBAColor(index, red, green, blue, alpha);
}

int Qv3DTessDataColorAndTextureMap::FindColorIndex(const unsigned char* color,
                                                   unsigned int stride) const {
  // Without colours there is no table of guesses to look into.
  if (m_colors.GetSize() == 0) return -1;
  const unsigned int packed = stPack(color, stride);
  const unsigned int guess = m_guesses.begin()[stHash(packed) >> m_guessShift];
  if (m_colors.begin()[guess] == packed) return static_cast<int>(guess);
  const unsigned int* const found = std::lower_bound(m_colors.begin(), m_colors.end(), packed);
  return found != m_colors.end() && *found == packed ? static_cast<int>(found - m_colors.begin())
                                                     : -1;
}
