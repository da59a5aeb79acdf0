/*
 * Finds fonts by name, hands out handles for a font at a size, and measures texts with them. What
 * it knows hangs on theFonts, which yx_InitInstance creates and yx_EndInstance drops along with
 * the handles. Each character is looked up once by FindCharacter, in a substitute, the font itself
 * and then the safe fonts, and is kept with its advance per unit of size. The measuring functions
 * multiply by the size of the handle, and answer 0 for a handle that does not exist.
 */
#include "text/yx_Fonts.h"

#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cwchar>
#include <utility>

#include "foundation/QvUnicode.h"
#include "foundation/QvUnix.h"
#include "text/yx_FontState.h"
#include "text/yx_Mesh.h"

std::unique_ptr<yx_FontState> theFonts;

namespace {

// Tried in this order: six for Latin script and signs (Symbola alone has those of all tolerances
// and welds), then for Chinese, Japanese and Korean, for Arabic, Hebrew and Thai.  One that is not
// installed costs nothing.
const char* const kSafeFonts[] = {
    "DejaVuSans", "LiberationSans", "Symbola", "FreeSans", "NotoSans-Regular", "DejaVuSerif",
    "NotoSansCJKjp-Regular", "NotoSansCJKsc-Regular", "NotoSansCJKtc-Regular",
    "NotoSansCJKkr-Regular", "NotoSansCJKhk-Regular", "NotoSerifCJKjp-Regular",
    "NotoSerifCJKsc-Regular", "IPAexGothic", "IPAexMincho", "IPAGothic", "IPAMincho", "TakaoGothic",
    "TakaoMincho", "VL-Gothic-Regular", "WenQuanYiZenHei", "DroidSansFallback",
    "WenQuanYiMicroHei", "UnDotum", "UnBatang", "NanumGothic", "NanumMyeongjo",
    "NotoSansArabic-Regular", "NotoSansHebrew-Regular", "NotoSansThai-Regular",
};

// Characters that some fonts for Chinese, Japanese and Korean leave to another one.
const struct {
  const char* font;  // and all whose names contain this one
  const wchar_t* characters;
  const char* substitute;
} kSubstitutes[] = {
    {"NotoSansMonoCJKjp-Regular", L"\u91B5", "NotoSansCJKjp-Regular"},
    {"NotoSansCJKjp-Regular",
     L"\u9E93\u9EDE\u9EE8\u9E95\u9709\u9407\u8588\u78E1\u737C\u7006\u6E43\u6E34*\u6E17",
     "NotoSansCJKsc-Regular"},
    {"NotoSansCJKkr-Regular", L"\uFA20\u9F10\u9EE7", "NotoSansCJKjp-Regular"},
    {"WenQuanYiZenHei",
     L"\uFA0E\u9F4F\u9918\u9F52\u991D\u97DC\u87B5\u7C27\u79B0\u74A3\u72A2\u6E17\u6B60\u6703\u6A5F"
     L"\u64E5\u615D\u5B2D\u5A66\u5699\u5676\u5206\u51A9",
     "WenQuanYiZenHeiMono"},
    {"WenQuanYiMicroHei", L"\u945E\u9178\u8FFA\u77DA\u56CE\u5642\u541D\u513A", "WenQuanYiZenHei"},
    {"WenQuanYiMicroHei", L"\u7C27\u5206", "WenQuanYiMicroHeiMono"},
    {"NotoSansMonoCJKsc-Regular", L"\u90F7\u7C54\u530D\u51E9\u32A8", "WenQuanYiMicroHei"},
    {"WenQuanYiMicroHeiMono", L"\u9E7C\u9E78\u56FD\u328E", "WenQuanYiMicroHei"},
    {"NanumGothic", L"\u9DAB\u8979\u857F\u705F\u56D1\u3CA3", "UnDotum"},
    {"WenQuanYiZenHeiMono", L"\u32A0", "WenQuanYiZenHei"},
    {"WenQuanYiZenHeiSharp", L"\u32A0", "WenQuanYiZenHei"},
    {"NanumMyeongjo", L"\u9F95\u9F78\u9F67\u9F64\u9EF7\u9EF6\u9EF5", "UnDotum"},
};

// Names are compared by containment and the first fitting row wins, so a longer name also meets
// the rows of a shorter one. WenQuanYiZenHeiMono with U+32A0 passes the row of WenQuanYiZenHei,
// which lacks that character, and gets WenQuanYiZenHei from its own. The character must not be 0,
// because wcschr would find the end of the string in each row.
const char* FindFontSubstitute(const std::string& fontName, wchar_t character) {
  for (const auto& row : kSubstitutes) {
    if (std::wcschr(row.characters, character) && fontName.find(row.font) != std::string::npos) {
      return row.substitute;
    }
  }
  return nullptr;
}

CYXFontDict stFindOutlineFont(const std::string& name) {
  const CYXFontDict font = theFonts ? theFonts->fonts.FindFont(name) : CYXFontDict();
  // Fonts of technology 3 count as not found, in line with yx_GetFontFamilyStructs, which does not
  // list them.
  return font && font.GetFontTechnology() != 3 ? font : CYXFontDict();
}

CYXFontDict FindFontByName(const wchar_t* name) {
  return stFindOutlineFont(QvToUTF8(QvString(name)));
}

QvString stWide(const std::string& text) {
  QvString wide;
  g_CopyUTF8ToQVString(text.c_str(), wide);
  return wide;
}

}  // namespace

int yx_InitInstance(const wchar_t* defaultFont, bool fallbackOnly) {
  // Handles from an earlier instance are void from here on, even if the new one does not start.
  yx_EndInstance();
  auto fonts = std::make_unique<yx_FontState>();
  if (!fonts->fonts.IsStarted()) return 0;
  // Has to come before the directories and fonts below, as the functions that add and find them
  // work on theFonts and do nothing while it is null.
  theFonts = std::move(fonts);
  KZDYXText::SetGlyphQueryHandler(MyTextOutlineHandler, nullptr);

  wchar_t directory[260];
  if (GetZentrixPathW(directory, 260)) {
    for (const wchar_t* fontsOfHost :
         {L"/../../../Resource/Font", L"/../../../Resource/CIDFont", L"/../plug_var3i/prc"}) {
      AddFontDirectory((std::wstring(directory) + fontsOfHost).c_str(), /*syncAfter=*/false);
    }
  }
  // After the directories, so that safe fonts which lie in one of them are found as well.
  for (const char* name : kSafeFonts) {
    if (const CYXFontDict font = stFindOutlineFont(name)) theFonts->safeFonts.push_back(font);
  }
  SetDefaultFont(defaultFont, fallbackOnly);
  return 1;
}

void yx_EndInstance() { theFonts = nullptr; }

void SetDefaultFont(const wchar_t* name, bool fallbackOnly) {
  if (!theFonts) return;
  // Takes effect even when no font has the given name and the list stays as it is.
  theFonts->fallbackOnly = fallbackOnly;
  const CYXFontDict font = FindFontByName(name);
  if (!font) return;
  // The others stay: a single one of them may have the signs of tolerances.
  std::vector<CYXFontDict>& safeFonts = theFonts->safeFonts;
  // Only an earlier default font is removed, never a safe font: with A set and then B, the list
  // goes from A, DejaVuSans to B, DejaVuSans. Characters that were met before keep the font they
  // were found in.
  if (std::exchange(theFonts->hasDefaultFont, true)) safeFonts.erase(safeFonts.begin());
  safeFonts.insert(safeFonts.begin(), font);
}

void AddFontDirectory(const wchar_t* directory, bool syncAfter) {
  if (!theFonts) return;
  bool isAdded = false;
  // Compared only with the directory given last, which spares a repeated call the look at the
  // disk.
  if (directory && theFonts->lastDirectory != directory) {
    theFonts->lastDirectory = directory;
    struct stat status;
    isAdded = qvUnixTstat(directory, &status) == 0 && S_ISDIR(status.st_mode);
    UnixCharHandlerA narrow;
    if (isAdded) theFonts->fonts.Add(qvConvWToAscii(directory, narrow));
  }
  // A directory that was really added is synced whatever the flag says. The flag asks for it when
  // nothing was added.
  if (isAdded || syncAfter) theFonts->fonts.Sync();
}

int yx_GetFontFamilyStructs(std::vector<yx_FontFamily>& families) {
  families.clear();
  if (!theFonts) return 0;
  for (const std::vector<CYXFontDict>& faces : theFonts->fonts.GetFamilies()) {
    // The first face decides for the whole family, so this relies on families having at least one.
    if (faces[0].GetFontTechnology() == 3 || !(faces[0].GetPermissions() & 4)) continue;
    yx_FontFamily family;
    family.name = stWide(faces[0].GetWinMenuName());
    family.kind = yx_GetFontType(faces[0]);
    for (const CYXFontDict& face : faces) {
      QvString& name = family.faces[face.GetStyle()];
      // When several faces have the same style, the first one with a name stays.
      if (name.IsNull() && !face.GetFontName().empty()) name = stWide(face.GetFontName());
    }
    families.push_back(family);
  }
  return static_cast<int>(families.size());
}

int yx_GetFontFamilies(std::vector<QvString>& names) {
  std::vector<yx_FontFamily> families;
  yx_GetFontFamilyStructs(families);
  names.clear();
  for (const yx_FontFamily& family : families) names.push_back(family.name);
  return static_cast<int>(names.size());
}

int GetFontsList(std::vector<QvString>& names) {
  std::vector<yx_FontFamily> families;
  yx_GetFontFamilyStructs(families);
  names.clear();
  for (const yx_FontFamily& family : families) {
    // Lists faces, not families: one with a normal and a bold face gives two names. Styles that a
    // family lacks are null and are left out.
    std::copy_if(std::begin(family.faces), std::end(family.faces), std::back_inserter(names),
                 [](const QvString& name) { return !name.IsNull(); });
  }
  return static_cast<int>(names.size());
}

int yx_GetFontType(const CYXFontDict& font) {
  return yx_GetFontType(font ? font.GetFontType() : -1);
}

int yx_GetFontType(int type) {
  if (type < 0 || type > 8) return -1;
  // Types 0 and 1 give 0, 2 to 4 give 1, and 5 to 8 give 3. The answer is never 2.
  return type <= 1 ? 0 : type <= 4 ? 1 : 3;
}

bool yx_LoadFont(const wchar_t* name, unsigned int* fontType, int* style, int* reserved) {
  // Each of the pointers may be null, and none is written to when the font is not found.
  const CYXFontDict font = FindFontByName(name);
  if (!font) return false;
  if (fontType) *fontType = static_cast<unsigned int>(font.GetFontType());
  if (style) *style = font.GetStyle();
  if (reserved) *reserved = -1;
  return true;
}

int yx_GetVectorFont(const wchar_t* name, unsigned short size) {
  const CYXFontDict font = FindFontByName(name);
  if (!font) return -1;
  // Each call makes a new record, even for a name and size that were opened before, so callers
  // should keep the handle. A deque does not move its elements when it grows at the end, so
  // pointers from GetVectorFontRecord stay valid.
  theFonts->vectorFonts.push_back({font, size, {}});
  return static_cast<int>(theFonts->vectorFonts.size()) - 1;
}

TransFontDict* GetVectorFontRecord(int handle) {
  if (!theFonts || handle < 0 || handle >= static_cast<int>(theFonts->vectorFonts.size())) {
    return nullptr;
  }
  return &theFonts->vectorFonts[handle];
}

PMICacheNode& FindCharacter(TransFontDict& font, wchar_t character) {
  // Tabs, ends of lines and their like are a gap.  Fonts have no glyph for them.
  if (character > 0 && character < L' ') character = L' ';
  const auto found = font.characters.find(character);
  if (found != font.characters.end()) return found->second;

  PMICacheNode node;
  const auto has = [&](const CYXFontDict& candidate) {
    // Overwritten by each candidate, so after a search without success it is 0 again, the glyph
    // that stands for a missing character.
    node.glyph = candidate.GetGlyphID(character);
    if (node.glyph) node.font = candidate;
    return node.glyph != 0;
  };
  const std::vector<CYXFontDict>& safeFonts = theFonts->safeFonts;
  bool isFound = false;
  // Character 0 skips both searches, which is what ends the call of FindCharacter with 0 further
  // down. With fallbackOnly, the font itself is not asked and the safe fonts draw everything.
  if (character && font.font && !theFonts->fallbackOnly) {
    const char* substitute = FindFontSubstitute(font.font.GetFontName(), character);
    isFound = (substitute && has(stFindOutlineFont(substitute))) || has(font.font);
  }
  if (character && !isFound) isFound = std::any_of(safeFonts.begin(), safeFonts.end(), has);
  if (character && !isFound) return FindCharacter(font, 0);
  // Its box stands for what is missing.
  if (!isFound) node.font = safeFonts.empty() ? font.font : safeFonts[0];
  node.advance = node.font.GetAdvance(node.glyph);
  // References into a std::map stay valid when others are added, so callers may hold on to a node
  // while they ask for more characters.
  return font.characters.emplace(character, std::move(node)).first->second;
}

float ReferenceHeight(TransFontDict& font) {
  const int capHeight = font.font.GetMetrics().capHeight;
  // The font tells it in thousandths: 700 gives 0.7.
  if (capHeight) return capHeight / 1000.0f;
  float height = 0;
  // Points have y growing downwards, so the top of the X is the largest -y. Without any points the
  // height is 0, which callers that divide by it have to expect.
  for (const yx_Point2D& p : DrawCharacter(font, L'X').points) height = std::max(height, -p.y);
  return height;
}

float yx_GetAscent(int handle) {
  const TransFontDict* font = GetVectorFontRecord(handle);
  return font ? std::abs(font->size * font->font.GetMetrics().ascent) : 0;
}

float yx_GetDescent(int handle) {
  const TransFontDict* font = GetVectorFontRecord(handle);
  // The sign is turned, so a descent of -0.2 at size 10 comes out as 2.
  return font ? -(font->size * font->font.GetMetrics().descent) : 0;
}

float yx_GetReferenceHeight(int handle) {
  TransFontDict* font = GetVectorFontRecord(handle);
  return font ? font->size * ReferenceHeight(*font) : 0;
}

float yx_GetAdvance(int handle, const wchar_t* text) {
  TransFontDict* font = GetVectorFontRecord(handle);
  float advance = 0;
  // The plain sum of the advances: three characters of 0.6 at size 10 make 18. A character that
  // the font lacks counts with the advance of the font that stands in for it.
  for (; font && text && *text; ++text) advance += FindCharacter(*font, *text).advance * font->size;
  return advance;
}

bool yx_HasAllChar(int handle, const wchar_t* text) {
  const TransFontDict* font = GetVectorFontRecord(handle);
  if (!font || !text) return false;
  // Asks the font alone, without substitutes or safe fonts, since FindCharacter would nearly
  // always find something. An empty text gives true.
  return std::all_of(text, text + std::wcslen(text),
                     [font](wchar_t character) { return font->font.GetGlyphID(character) != 0; });
}
