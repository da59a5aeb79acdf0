#pragma once

#include <vector>

#include "foundation/QvString.h"
#include "text/FontNames.h"
#include "text/QvFontKey.h"

struct yx_Mesh;

/// Texts in the fonts that a file names:
///
///     QvFontKey key;
///     if (FontLibFindFontKey(FontLibFindFontFamily(L"DejaVu Sans"), 12, kFontBold, key)) {
///       const float length = FontLibCreateTextByVector(key, L"12.5");   // a capital is 1 high
///       yx_Mesh mesh;
///       FontLibDrawTextByVector(key, L"12.5", &mesh);
///     }
///
/// Each session has a manager of fonts.  Without one nothing is found, and nothing drawn.
void FontLibCreateFontMgr();
void FontLibDeleteFontMgr();
bool FontLibFontMgrExist(int* count = nullptr);  // `count` takes the number of families

/// Stands in for fonts that are not installed; where it is missing too, another one does.
inline constexpr wchar_t kDefaultFontName[] = L"DejaVu Sans";
/// Another one, if it is installed.
void FontLibSetDefaultFontName(const QvString& name);
/// Ends the use of the system's fonts, until one is asked for again.  All keys lose their meaning.
void FontLibRemoveAllFonts();

/// Appends the names of all families, each at its place.
void FontLibRetrieveFontFamilies(std::vector<QvString>& names);
QvString FontLibGetFontName(int family);  // null when there is none
bool FontLibExistFontName(const QvString& name);

/// The font that has symbols in the place of letters.  Where it is not installed, its key, of size
/// 10, is that of the default font; without any font the key stays as it is.
QvString FontLibGetSymbolFontName();
void FontLibSetSymbolFontName(const QvString& name);
void FontLibGetSymbolFontKey(QvFontKey& key);

/// The place of a family, or of the default one; -1 when nothing is installed.
int FontLibFindFontFamily(const QvString& name);
/// A size of 0 is 10, and `attributes` are EFontAttributes.  False leaves the key as it is.
bool FontLibFindFontKey(int family, unsigned short size, char attributes, QvFontKey& key);

/// The length of a text.  This opens the font: before, the key draws nothing.
float FontLibCreateTextByVector(const QvFontKey& key, const QvString& text);
/// Fills `mesh`, and the box if there is one; see yx_Render.
float FontLibDrawTextByVector(const QvFontKey& key, const QvString& text, yx_Mesh* mesh,
                              const QvFontBox* box = nullptr);

/// The length and the lines of a text in any font, installed or not.
struct QvTextEstimate {
  float length = 0;  // lengths are in capitals' heights
  float height = 0;
  float descent = 0;
  float lineSpacing = 0.1f;
  float charSpacing = 0;
  float widthScale = 1;
  bool fixedWidth = false;
  int charSet = kUnknownCharSet;
};
/// With `noWidthScale` the width scale of a font of strokes stays 1.
QvTextEstimate FontLibEstimateLength(const QvString& text, const QvString& fontName, EFontType kind,
                                     bool noWidthScale = false);
/// Where the measures of fonts that are not installed stand; by default beside the host's program.
void FontLibSetDataFontFilePath(const QvString& path);
