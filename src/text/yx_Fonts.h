#pragma once

#include <vector>

#include "foundation/QvString.h"

class CYXFontDict;

/// Finds and measures fonts; yx_Mesh.h draws with them.  The system's fonts are in use from
/// yx_InitInstance to yx_EndInstance, and all is done on one thread.  Outside of that, and for a
/// font that is not there, every operation answers 0, -1, false or nothing.
///
///     yx_InitInstance();
///     const int font = yx_GetVectorFont(L"DejaVuSans-Bold", 12);
///     const float length = yx_GetAdvance(font, L"12.5");   // an em is 12 long
///     yx_EndInstance();
///
/// Fonts go by their PostScript names.  What a font lacks is drawn and measured by a safe font: the
/// first one that has the character.

/// Answers 1 when there are fonts to ask.  The default font becomes the first safe one; with
/// `fallbackOnly` the safe fonts draw everything.
int yx_InitInstance(const wchar_t* defaultFont = nullptr, bool fallbackOnly = false);
void yx_EndInstance();
/// A font that is not there changes nothing.
void SetDefaultFont(const wchar_t* name, bool fallbackOnly);

/// Adds the fonts of a directory.  The one that was added last is read again only with `syncAfter`.
void AddFontDirectory(const wchar_t* directory, bool syncAfter);

struct yx_FontFamily {
  QvString name;
  QvString faces[4];  // the regular, italic, bold and bold italic font; null where there is none
  int kind = -1;      // as yx_GetFontType tells
};
/// Each gives the number of what it found.
int yx_GetFontFamilyStructs(std::vector<yx_FontFamily>& families);
int yx_GetFontFamilies(std::vector<QvString>& names);
int GetFontsList(std::vector<QvString>& names);  // of all faces of these families

int yx_GetFontType(const CYXFontDict& font);  // 0 for TrueType, 3 for PostScript, -1 for others
int yx_GetFontType(int type);                 // the same from what yx_LoadFont tells
bool yx_LoadFont(const wchar_t* name, unsigned int* fontType, int* style, int* reserved);

/// A handle for a font at a size, or -1.
int yx_GetVectorFont(const wchar_t* name, unsigned short size);
inline int yx_GetBitmapFont(const wchar_t*, unsigned int) { return -1; }  // there are none
inline void yx_Destroy(int) {}  // handles last until yx_EndInstance
inline float yx_GetScalePixel(int) { return 1; }

/// An em is as long as the font's size.  All are above 0 in an ordinary font.
float yx_GetAscent(int handle);
float yx_GetDescent(int handle);
float yx_GetReferenceHeight(int handle);  // of a capital
float yx_GetAdvance(int handle, const wchar_t* text);
bool yx_HasAllChar(int handle, const wchar_t* text);  // without the help of safe fonts
