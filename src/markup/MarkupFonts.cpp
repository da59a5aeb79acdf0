/*
 * Sets the symbol font, then a default font if one is named, and finally removes all fonts.
 */
#include "markup/MarkupFonts.h"

#include "markup/QvMarkup.h"
#include "text/FontLib.h"

void gInitFontMGR() { QvMarkup::stSetSymbolFontName(kDefaultFontName); }

void gInitFontMGR(const QvString& defaultFont) {
  gInitFontMGR();
  if (!defaultFont.IsEmpty()) FontLibSetDefaultFontName(defaultFont);
}

void gEndFontMGR() { FontLibRemoveAllFonts(); }
