/*
 * Measures, draws and estimates texts through the current font manager, and answers with nothing
 * or a default while there is none. A caller creates the manager, finds a family and then a key,
 * measures with the key, which opens the font, and only then draws. Estimates go one of three
 * ways: by stored measures for a font that is not installed, by the strokes of an internal font,
 * or by the opened font itself.
 */
#include "text/FontLib.h"

#include <cmath>
#include <utility>

#include "text/QvFontInternal.h"
#include "text/QvFontMetrics.h"
#include "text/QvFontMgr.h"
#include "text/yx_Fonts.h"
#include "text/yx_Mesh.h"

// Gives a reference to the pointer itself, so that creating and deleting can set it.
static QvFontMgr*& stManager() { return QvFontMgr::stpFontMgr; }

void FontLibCreateFontMgr() {
  // The old manager goes before the new one is made, so the two are not there together.
  FontLibDeleteFontMgr();
  stManager() = new QvFontMgr;
}

// The pointer is null before the destructor runs, so code called from there finds no manager.
// Where there was none, deleting null does nothing.
void FontLibDeleteFontMgr() { delete std::exchange(stManager(), nullptr); }

bool FontLibFontMgrExist(int* count) {
  if (stManager() && count) *count = stManager()->NumberOfFontFamily();
  return stManager() != nullptr;
}

void FontLibRetrieveFontFamilies(std::vector<QvString>& names) {
  const int count = stManager() ? stManager()->NumberOfFontFamily() : 0;
  for (int i = 0; i < count; ++i) names.push_back(stManager()->Family(i).name);
}

QvString FontLibGetFontName(int family) {
  const bool isThere = stManager() && family >= 0 && family < stManager()->NumberOfFontFamily();
  return isThere ? stManager()->Family(family).name : QvString();
}

bool FontLibExistFontName(const QvString& name) {
  return stManager() && stManager()->FindFontName(name) >= 0;
}

QvString FontLibGetSymbolFontName() {
  return stManager() ? stManager()->GetSymbolFontName() : QvString();
}

void FontLibSetSymbolFontName(const QvString& name) {
  if (stManager()) stManager()->SetSymbolFontName(name);
}

void FontLibGetSymbolFontKey(QvFontKey& key) {
  FontLibFindFontKey(FontLibFindFontFamily(FontLibGetSymbolFontName()), 10, 0, key);
}

void FontLibSetDefaultFontName(const QvString& name) {
  if (stManager()) stManager()->SetDefaultFontName(name);
}

void FontLibRemoveAllFonts() {
  if (stManager()) stManager()->RemoveAllFonts();
}

int FontLibFindFontFamily(const QvString& name) {
  return stManager() ? stManager()->FindFontFamily(name) : -1;
}

bool FontLibFindFontKey(int family, unsigned short size, char attributes, QvFontKey& key) {
  return stManager() && stManager()->FindFontKey(family, size, attributes, key);
}

float FontLibCreateTextByVector(const QvFontKey& key, const QvString& text) {
  // An internal font is measured by its text box and the key's scale, without asking the manager.
  if (key.IsInternal()) return key.GetTextBox(text).width * key.GetFontScale();
  const QvFontSizes* size = stManager() ? stManager()->OpenFont(key) : nullptr;
  return size ? yx_GetAdvance(size->font, text) * size->scale : 0;
}

float FontLibDrawTextByVector(const QvFontKey& key, const QvString& text, yx_Mesh* mesh,
                              const QvFontBox* box) {
  // Only looks the size up, while measuring opens it; hence a text is measured before it is drawn.
  const QvFontSizes* size = stManager() ? stManager()->FindSize(key) : nullptr;
  if (!size) return 0;
  yx_RenderRequest request;
  request.handle = size->font;
  request.size = size->size;
  request.scale = size->scale;
  if (key.Has(kFontUnderlined)) request.decorations |= yx_RenderRequest::kUnderline;
  if (key.Has(kFontOverlined)) request.decorations |= yx_RenderRequest::kOverline;
  if (key.Has(kFontStrikeOut)) request.decorations |= yx_RenderRequest::kStrikeOut;
  // Without a box the request keeps its own width and height.
  if (box) {
    request.boxWidth = box->width;
    request.boxHeight = box->height;
  }
  return yx_Render(request, text, mesh);
}

void FontLibSetDataFontFilePath(const QvString& path) {
  if (stManager()) stManager()->SetDataFontFilePath(path);
}

static QvTextEstimate stEstimate(const QvFontMetrics& font, const QvString& text, EFontType kind,
                                 bool noWidthScale) {
  const bool isOutline = kind == kFontTrueType || kind == kFontPostScript;
  // Take an ascent of 8 with 2 more above it, a descent of -2 and a reference height of 10. A font
  // of strokes divides by 8: height 1.25, descent 0.25, width scale 1.25. An outline font divides
  // by 10: height 1, descent 0.2, and the width scale stays 1.
  const float unit = isOutline ? font.referenceHeight : font.ascent;
  const float height = font.ascentMore + font.ascent;
  QvTextEstimate estimate;
  estimate.length = font.EstimateWidth(text) / unit;
  estimate.height = height / unit;
  estimate.descent = std::abs(font.descent) / unit;
  // Both spacings are taken as they stand, not divided by the unit.
  estimate.lineSpacing = font.lineSpacing;
  estimate.charSpacing = font.charSpacing;
  if (!noWidthScale && height != 0 && !isOutline) {
    estimate.widthScale = font.referenceHeight / font.ascent;
  }
  estimate.fixedWidth = font.FixedWidth() != 0;
  estimate.charSet = font.charSet;
  return estimate;
}

static QvTextEstimate stEstimateStrokes(QvFontInternal& font, const QvFontKey& key,
                                        const QvString& text, EFontType kind, bool noWidthScale) {
  // Comes before the measures below are read from the font.
  font.Load();
  const bool isOutline = kind == kFontTrueType || kind == kFontPostScript;
  const float ascent = font.GetHeight(), height = font.GetAscentMore() + ascent;
  QvTextEstimate estimate;
  estimate.length = FontLibCreateTextByVector(key, text);
  estimate.height = height / ascent;
  estimate.descent = std::abs(font.GetFontInfo(kFontDescent)) / ascent;
  estimate.lineSpacing = font.GetFontInfo(kFontLineSpacing);
  estimate.charSpacing = font.GetFontInfo(kFontCharSpacing);
  if (!noWidthScale && height != 0 && !isOutline) {
    estimate.widthScale = font.GetFontInfo(kFontReferenceHeight) / ascent;
  }
  estimate.fixedWidth = font.GetFontInfo(kFontFixedWidth) != 0;
  // A copy, as the next call cuts the ending off in place.
  QvString bareName = key.GetFontFamilyName();
  FontLibGetTypeFontFromName(bareName);
  estimate.charSet = QvFontMetrics::stGetCharSet(bareName, kind);
  return estimate;
}

QvTextEstimate FontLibEstimateLength(const QvString& text, const QvString& fontName, EFontType kind,
                                     bool noWidthScale) {
  if (!stManager()) return {};
  // FindFontName gives a negative place for a missing font, where FindFontFamily would let the
  // default one stand in and hide that it is missing.
  const int family = stManager()->FindFontName(fontName);
  if (family < 0) {
    QvString bareName = fontName;
    FontLibGetTypeFontFromName(bareName);
    const QvFontMetrics* metrics = stManager()->FindMetrics(bareName, kind);
    return metrics ? stEstimate(*metrics, text, kind, noWidthScale) : QvTextEstimate();
  }
  QvTextEstimate estimate;
  QvFontKey key;
  // One size will do for the estimate, since its lengths are in capitals' heights.
  if (!stManager()->FindFontKey(family, 10, 0, key)) return estimate;
  if (QvFontInternal* const strokes = stManager()->Family(family).strokes) {
    return stEstimateStrokes(*strokes, key, text, kind, noWidthScale);
  }
  const QvFontSizes& size = *stManager()->OpenFont(key);
  // Spacings, width scale, fixed width and character set keep their defaults on this way, and
  // noWidthScale has no effect.
  estimate.length = yx_GetAdvance(size.font, text) * size.scale;
  estimate.height = size.ascent * size.scale;
  estimate.descent = std::abs(size.descent * size.scale);
  return estimate;
}
