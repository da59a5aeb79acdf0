/*
 * Measures and draws texts in fonts made of strokes, and tells the kind of such a font from its
 * path. Render walks through the text, lets DrawGlyph handle each letter, and adds up the advances
 * and the gaps between them. Drawing goes through the shared stpPen, while the width comes out the
 * same without a pen.
 */
#include "text/QvFontInternal.h"

#include "text/QvFontKey.h"

QvFontPen* QvFontInternal::stpPen = nullptr;

float QvFontInternal::GetFontInfo(EFontInfo item) const {
  switch (item) {
    case kFontLineSpacing: return GetLineSpacingRate();
    case kFontCharSpacing: return GetCharSpacingRate();
    case kFontFixedWidth: return GetCharWidthFixed();
    case kFontAscent: return GetHeight();
    case kFontAscentMore: return GetAscentMore();
    case kFontDescent: return m_descent;
    case kFontReferenceHeight: return m_referenceHeight;
  }
  return 0;
}

// Looks for the letter itself first. Failing that, the glyph for character 0 wins over '?',
// whichever of them comes first in m_glyphs.
float QvFontInternal::DrawGlyph(float x, wchar_t character, bool mode, bool draw, char attributes) {
  const QvGlyph *found = nullptr, *replacement = nullptr;
  for (const QvGlyph& glyph : m_glyphs) {
    if (glyph.character == character) {
      found = &glyph;
      break;
    }
    if (glyph.character == 0 || (glyph.character == L'?' && !replacement)) replacement = &glyph;
  }
  if (!found) found = replacement;
  if (!found) return GetCharSpacingRate() * GetHeight();
  if (draw && stpPen) stpPen->DrawWiredFont(x, found->strokes, mode, attributes);
  return found->advance;
}

float QvFontInternal::Render(const QvFontKey* key, const QvString& text, bool mode, bool draw,
                             char attributes) {
  // Loading waits until a text is first measured. A font that still isn't loaded has no width.
  if (!m_isLoaded && m_isLoadable) LoadFile(false);
  if (!m_isLoaded) return 0;
  QvFontPen* const pen = draw ? stpPen : nullptr;
  const bool isWide = pen && mode && (attributes & kFontBold);
  if (isWide) pen->SetLineWidth(true);

  const float spacing = GetCharSpacingRate() * GetHeight();
  float x = 0;
  for (const wchar_t* c = text; c && *c; ++c) {
    x += DrawGlyph(x, *c, mode, draw, attributes) + spacing;
  }
  if (!text.IsEmpty()) x -= spacing;  // none after the last one

  // By now x is the width without the last gap, so the lines end where the last letter does. They
  // come before the pen is set back, and so are as thick as bold letters.
  if (pen && key) {
    if (key->Has(kFontUnderlined)) pen->DrawLine(m_descent / 2, x, 0, mode);
    if (key->Has(kFontStrikeOut)) pen->DrawLine(GetHeight() / 2, x, 0, mode);
    if (key->Has(kFontOverlined)) pen->DrawLine(GetHeight(), x, 0, mode);
  }
  if (isWide) pen->SetLineWidth(false);
  return x;
}

EFontType QvFontInternal::stGetInternalFontType(const QvString& path, QvString& name,
                                                int& charSet) {
  static const struct {
    const wchar_t* text;
    int length;
    EFontType kind;
  } kEndings[] = {{L".fnx", 4, kFontUG}, {L".font", 5, kFontCatia}};

  charSet = kUnknownCharSet;
  name = path;
  for (const auto& ending : kEndings) {
    const int length = path.GetLength() - ending.length;
    // The ending has to be found at the very end: in "iso-1.fnx.bak" it is at 5 rather than 9, so
    // the kind stays unknown and the name stays the whole path.
    if (length < 0 || path.Find(ending.text) != length) continue;
    int start = length;
    while (start > 0 && path[start - 1] != L'/' && path[start - 1] != L'\\') --start;
    // For "/fonts/iso-1.fnx", length is 12 and start is 7, which leaves the 5 characters "iso-1".
    name = path.Left(length).Right(length - start);
    return name == L"blockfont" ? kFontUGBlock : ending.kind;
  }
  return kFontUnknown;
}
