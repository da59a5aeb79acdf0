/// Fonts for the texts of an import: started before its file is read, and ended with it.
#pragma once

class QvString;

/// From now on the symbols of markups are Unicode characters, as other fonts than that of symbols
/// have them.
void gInitFontMGR();
/// The font that a file wants for texts whose own font is not installed; empty for none.
void gInitFontMGR(const QvString& defaultFont);
void gEndFontMGR();
