/*
 * Tells the kind of a font from an ending of its name, such as " (ps)", and takes such endings off
 * or puts them on. The functions change the name in place. One table of endings serves both ways,
 * so a name that was given an ending is read back as the same kind.
 */
#include "text/FontNames.h"

#include <algorithm>
#include <iterator>

#include "text/QvFontMgr.h"

static const struct {
  const wchar_t* text;
  EFontType kind;
} kEndings[] = {{L" (ps)", kFontPostScript}, {L" (fnx)", kFontUG}, {L" (font)", kFontCatia}};

constexpr wchar_t kUnknownFontName[] = L"LUMEX UNKNOWN";

EFontType FontLibGetTypeFontFromName(QvString& name) {
  if (name.IsEmpty()) return kFontUnknown;
  for (const auto& ending : kEndings) {
    // The endings are tried in the order of the table and may stand anywhere in the name: "A
    // (font) (ps)" is PostScript and becomes "A (font)".
    const int place = name.Find(ending.text);
    if (place < 0) continue;
    name = name.Left(place);
    return ending.kind;
  }
  return kFontTrueType;
}

static bool stIsSymbolFont(const QvString& name) {
  const QvFontMgr* const manager = QvFontMgr::stpFontMgr;
  return name == (manager ? manager->GetSymbolFontName().val() : kSymbolFontName);
}

void FontLibGetFontNameWithPrefix(EFontType kind, QvString& name) {
  if (stIsSymbolFont(name)) return;
  if (kind == kFontUGBlock) kind = kFontUG;
  for (const auto& ending : kEndings) {
    // TrueType has no ending in the table, so its name stays as it is.
    if (ending.kind == kind) name += ending.text;
  }
}

static EFontType stKindOfBareName(const QvString& name) {
  static const wchar_t* const kCatiaNames[] = {L"GOTH", L"KANJ", L"KOHG", L"LINE", L"ROM1", L"ROM2",
                                               L"ROM3", L"SICH", L"SSS1", L"SSS2", L"SSS3", L"SSS4",
                                               L"SYM1", L"SYM2", L"SYM3", L"SYM4", L"TRCH"};
  const bool isCatia = std::any_of(std::begin(kCatiaNames), std::end(kCatiaNames),
                                   [&](const wchar_t* catiaName) { return name == catiaName; });
  return isCatia ? kFontCatia : kFontPostScript;
}

EFontType FontLibGetFontNameWithPrefix(QvString& name) {
  if (name.IsEmpty() || stIsSymbolFont(name) || name == kSymbolFontName ||
      name == kUnknownFontName) {
    return kFontUnknown;
  }
  QvString lower = name;
  lower.MakeLower();
  EFontType kind = kFontUG;
  int place = lower.Find(L"(fnx)");
  if (place < 0) {
    kind = kFontTrueType;
    place = lower.Find(L"(truetype)");
  }
  if (place >= 0) {
    // The place comes from the lowered copy, but the cut is made in the name itself, which keeps
    // its capitals.
    name = name.Left(place);
    name.TrimRight();
  } else {
    kind = stKindOfBareName(name);
  }
  FontLibGetFontNameWithPrefix(kind, name);
  return kind;
}

void FontLibGetFontNameForRTF(QvString& name) {
  const EFontType kind = FontLibGetTypeFontFromName(name);
  // PostScript and kFontCatia names get nothing added here, so "Times (ps)" ends as "Times".
  if (kind == kFontUnknown) name = kUnknownFontName;
  if (kind == kFontTrueType) name += L" (TrueType)";
  if (kind == kFontUG) name += L" (fnx)";
}
