#pragma once

#include "foundation/QvString.h"

/// Names of fonts tell their kind at their end, as in "SSS1 (font)"; those of TrueType fonts don't.
/// Fonts of strokes come from other CAD systems.
enum EFontType {
  kFontUnknown = -1,
  kFontTrueType = 0,
  kFontOtherOutlines = 1,
  kFontCatia = 2,       // strokes, " (font)"
  kFontPostScript = 3,  // " (ps)"
  kFontUG = 4,          // strokes, " (fnx)"
  kFontUGBlock = 5,     // symbols, " (fnx)"
};

/// Files number their character sets from 0.
inline constexpr int kUnknownCharSet = 0x40000000;

/// This font has symbols in the place of letters, unless FontLibSetSymbolFontName names another
/// one.
inline constexpr wchar_t kSymbolFontName[] = L"LUMEX SYMBOLS";

/// Cuts the ending off.  Unknown only for an empty name.
EFontType FontLibGetTypeFontFromName(QvString& name);

/// Appends the ending of a kind; the font of symbols has none.
void FontLibGetFontNameWithPrefix(EFontType kind, QvString& name);

/// Gives a name from elsewhere the ending of its kind.  "(TrueType)" or "(fnx)" in it tell the
/// kind; some fonts of strokes are known by their names, and others are taken for PostScript fonts.
/// Unknown for an empty name and that of the symbols, which stay as they are.
EFontType FontLibGetFontNameWithPrefix(QvString& name);

/// Makes it the name that rich texts use.
void FontLibGetFontNameForRTF(QvString& name);
