/*
 * Keeps the list of font families and turns names, sizes and attributes into keys, which are
 * places in nested lists: family, style, size. Whatever needs the list calls Start, which fills it
 * once from yx_Fonts.h. FindFontKey only notes a size, and OpenFont later gets the handle and
 * measures of the font behind it. As keys and handles are plain places, lists only grow until
 * RemoveAllFonts drops them together with the instance of yx_Fonts.h. Metrics of fonts that are
 * not installed are kept apart from this and outlive it.
 */
#include "text/QvFontMgr.h"

#include <algorithm>
#include <iterator>

#include "foundation/QvUnix.h"
#include "text/FontLib.h"
#include "text/QvFontInternal.h"
#include "text/QvFontMetrics.h"
#include "text/yx_Fonts.h"

QvFontMgr* QvFontMgr::stpFontMgr = nullptr;

// Drawings keep the place of a size in 12 bits.
constexpr std::size_t kMaxSizesOfStyle = 0x1000;

QvFontMgr::QvFontMgr() {
  wchar_t directory[260];
  if (GetZentrixPathW(directory, 260)) m_dataFontFilePath = QvString(directory) + L"/DataFont.ini";
}

QvFontMgr::~QvFontMgr() { RemoveAllFonts(); }

const QvString& QvFontFamily::Face(int style) const {
  if (!styles[style].face.IsEmpty()) return styles[style].face;
  const auto found = std::find_if(std::begin(styles), std::end(styles),
                                  [](const QvFontStyles& other) { return !other.face.IsEmpty(); });
  return found == std::end(styles) ? styles[style].face : found->face;
}

void QvFontMgr::Start() {
  if (m_isStarted) return;
  // Set before the work is done, because FindFontName, called below, calls Start again and would
  // otherwise never come to an end.
  m_isStarted = true;
  yx_InitInstance();
  // Only after yx_InitInstance, which begins with an empty state and would lose directories that
  // were added before.
  for (const QvString& path : m_fontDirectories) ::AddFontDirectory(path, /*syncAfter=*/false);
  std::vector<yx_FontFamily> installed;
  yx_GetFontFamilyStructs(installed);
  // Stable, so that families whose names differ only in case keep the order in which they were
  // listed.
  std::stable_sort(installed.begin(), installed.end(),
                   [](const yx_FontFamily& a, const yx_FontFamily& b) {
                     return a.name.CompareNoCase(b.name) < 0;
                   });
  for (const yx_FontFamily& source : installed) {
    if (source.name.IsEmpty()) continue;
    AddFamily(source.name, static_cast<EFontType>(source.kind));
    for (int i = 0; i < 4; ++i) m_families.back().styles[i].face = source.faces[i];
  }
  m_symbolFamily = FindFontName(m_symbolFontName);
  // Must be known before ChooseDefaultFamily, which falls back to it.
  m_ownDefaultFamily = FindOwnDefaultFamily();
  ChooseDefaultFamily();
}

void QvFontMgr::AddFamily(const QvString& name, EFontType kind) {
  QvString bareName = name;
  const EFontType kindOfName = FontLibGetTypeFontFromName(bareName);
  // The place is taken before the family is appended, so the size of the list is its index. The
  // kind noted here is the one that the name tells, which is what FindFontName compares, while the
  // family keeps the kind it was given.
  m_familiesByName[bareName.val()].push_back({kindOfName, static_cast<int>(m_families.size())});
  QvFontFamily& family = m_families.emplace_back();
  family.name = name;
  family.kind = kind;
}

void QvFontMgr::AddFontDirectory(const QvString& path) {
  m_fontDirectories.push_back(path);
  if (m_isStarted) ::AddFontDirectory(path, /*syncAfter=*/false);
}

int QvFontMgr::stLoadReadFontFile(const QvString& font, EFontType& kind, int& style) {
  if (font.IsEmpty()) return -1;
  // Without a started instance yx_LoadFont finds nothing. When it fails, kind and style stay as
  // they were.
  if (stpFontMgr) stpFontMgr->Start();
  unsigned int type = 0;
  if (!yx_LoadFont(font, &type, &style, nullptr)) return 2;
  kind = static_cast<EFontType>(yx_GetFontType(static_cast<int>(type)));
  return 0;
}

int QvFontMgr::AddInternalFont(const QvString& name, EFontType kind) {
  QvString fullName = name;
  FontLibGetFontNameWithPrefix(kind, fullName);
  if (fullName.IsEmpty() || FindFontName(fullName) >= 0) return -1;
  // Appended behind the sorted families, so the places in existing keys do not shift. The list may
  // move in memory, though, and pointers into it that were taken before are no longer valid.
  AddFamily(fullName, kind);
  return static_cast<int>(m_families.size()) - 1;
}

void QvFontMgr::SetFontInternal(int family, const QvPtr<QvFontInternal>& font) {
  if (QvFontFamily* found = FindFamily(QvFontKey(family, -1, -1))) found->strokes = font;
}

int QvFontMgr::NumberOfFontFamily() {
  Start();
  return static_cast<int>(m_families.size());
}

QvFontFamily* QvFontMgr::FindFamily(const QvFontKey& key) {
  // As an unsigned number, an index of -1 becomes huge and fails the comparison, so one test
  // covers both ends.
  const unsigned int family = key.FontFamilyIndex();
  return family < m_families.size() ? &m_families[family] : nullptr;
}

// The handles in the sizes die with the instance, so the families have to go at the same time. The
// name of the default font is forgotten too, while the name of the symbol font, the directories
// and the metrics stay for the next Start.
void QvFontMgr::RemoveAllFonts() {
  if (m_isStarted) yx_EndInstance();
  m_isStarted = false;
  m_families.clear();
  m_familiesByName.clear();
  m_symbolFamily = m_ownDefaultFamily = m_defaultFamily = -1;
  m_defaultFontName = {};
}

int QvFontMgr::FindOwnDefaultFamily() {
  for (const wchar_t* name : {kDefaultFontName, L"Liberation Sans", L"FreeSans"}) {
    const int place = FindFontName(name);
    if (place >= 0) return place;
  }
  // The first one by name may have ornaments in the place of letters.
  for (std::size_t i = 0; i < m_families.size(); ++i) {
    // A family without a normal face gets the handle -1, for which yx_HasAllChar answers false, so
    // it is passed over.
    const int font = yx_GetVectorFont(m_families[i].styles[kStyleNormal].face, 10);
    if (yx_HasAllChar(font, L"ABCDEFGHIJKLMNOPQRSTUVWXYZ")) return static_cast<int>(i);
  }
  return m_families.empty() ? -1 : 0;
}

// Hosts name a font that came with a document so, in 64 characters.
static QvString stEmbeddedName(const QvString& name) {
  QvString embedded = L"#EMB_";
  // The prefix takes 5 of the 64 characters, which leaves 59. Spaces are dropped after the cut:
  // "Times New Roman" becomes "#EMB_TimesNewRoman".
  const QvString start = name.Left(59);
  for (const wchar_t* c = start; c && *c; ++c) {
    if (*c != L' ') embedded += *c;
  }
  return embedded;
}

void QvFontMgr::ChooseDefaultFamily() {
  const QvString embedded = stEmbeddedName(m_defaultFontName);
  const auto found =
      std::find_if(m_families.begin(), m_families.end(), [&](const QvFontFamily& family) {
        return family.name.CompareNoCase(m_defaultFontName) == 0 ||
               family.name.CompareNoCase(embedded) == 0;
      });
  // The full name or its embedded form goes first, then the name without its ending, and last the
  // family that was chosen at the start.
  m_defaultFamily = found == m_families.end() ? FindFontName(m_defaultFontName)
                                              : static_cast<int>(found - m_families.begin());
  if (m_defaultFamily < 0) m_defaultFamily = m_ownDefaultFamily;
  if (m_defaultFamily < 0) return;
  SetDefaultFont(m_families[m_defaultFamily].styles[kStyleNormal].face, /*fallbackOnly=*/false);
}

void QvFontMgr::SetDefaultFontName(const QvString& name) {
  m_defaultFontName = name;
  if (m_isStarted) ChooseDefaultFamily();
}

void QvFontMgr::SetSymbolFontName(const QvString& name) {
  m_symbolFontName = name;
  if (m_isStarted) m_symbolFamily = FindFontName(name);
}

int QvFontMgr::FindFontName(const QvString& name) {
  Start();
  QvString bareName = name;
  const EFontType kind = FontLibGetTypeFontFromName(bareName);
  const auto found =
      kind == kFontUnknown ? m_familiesByName.end() : m_familiesByName.find(bareName.val());
  if (found == m_familiesByName.end()) return -1;
  // The first family of the wanted kind wins. If there is none, the one added last under this bare
  // name is taken.
  for (const NamedFamily& family : found->second) {
    if (family.kind == kind) return family.place;
  }
  return found->second.back().place;
}

int QvFontMgr::FindFontFamily(const QvString& name) {
  const int place = FindFontName(name);
  return place >= 0 ? place : m_defaultFamily;
}

bool QvFontMgr::FindFontKey(int family, unsigned short size, char attributes, QvFontKey& key) {
  if (family < 0 || family >= static_cast<int>(m_families.size())) return false;
  if (m_families[family].strokes) {
    // A font of strokes has no lists of styles and sizes, so bold and italic are kept as
    // attributes of the key. Other bits that the key had before are kept.
    const int settable =
        kFontBold | kFontItalic | kFontUnderlined | kFontStrikeOut | kFontOverlined;
    const int kept = key.GetAttributes() & ~settable;
    key = QvFontKey(family, -1, -1);
    key.SetAttributes(static_cast<signed char>(kept | (attributes & settable)));
    return true;
  }
  if (size == 0) size = 10;
  // Bold and italic choose the style, as in 2 | 1 = 3 for both, and are not repeated as attributes
  // below.
  const int style =
      (attributes & kFontBold ? kStyleBold : 0) | (attributes & kFontItalic ? kStyleItalic : 0);
  QvFontStyles& sizes = m_families[family].styles[style];
  auto place = sizes.places.find(size);
  if (place == sizes.places.end()) {
    // Places run from 0 to 4095. A size that is already in the list is still found when the list
    // is full.
    if (sizes.sizes.size() == kMaxSizesOfStyle) return false;
    place = sizes.places.emplace(size, static_cast<int>(sizes.sizes.size())).first;
    sizes.sizes.emplace_back().size = size;
  }
  QvFontKey found(family, style, place->second);
  for (EFontAttributes line : {kFontUnderlined, kFontStrikeOut, kFontOverlined}) {
    if (attributes & line) found.AddAttributes(line);
  }
  key = found;
  return true;
}

const QvFontSizes* QvFontMgr::FindSize(const QvFontKey& key) const {
  const unsigned int family = key.FontFamilyIndex(), style = key.FontStyleIndex(),
                     size = key.FontSizeIndex();
  if (family >= m_families.size() || style > kStyleBoldItalic) return nullptr;
  if (m_families[family].strokes) return nullptr;
  const std::vector<QvFontSizes>& sizes = m_families[family].styles[style].sizes;
  return size < sizes.size() ? &sizes[size] : nullptr;
}

const QvFontSizes* QvFontMgr::OpenFont(const QvFontKey& key) {
  auto* const size = const_cast<QvFontSizes*>(FindSize(key));
  if (size && !size->isOpened) {
    // Set even if the face is not found. The handle is then -1 and its measures are 0, and the
    // search is not repeated for each text.
    size->isOpened = true;
    const QvString& face = m_families[key.FontFamilyIndex()].Face(key.FontStyleIndex());
    size->font = yx_GetVectorFont(face, size->size);
    size->ascent = yx_GetAscent(size->font);
    size->descent = yx_GetDescent(size->font);
  }
  if (size && size->scale == 0) {  // nobody has set one
    // With capitals of 0.7 per unit of size, size 10 gives a height of 7 and a scale of 1/7. A
    // height of 0 gives 1, which avoids the division and also marks the scale as known.
    const float height = yx_GetReferenceHeight(size->font);
    size->scale = height != 0 ? 1 / height : 1;
  }
  return size;
}

void QvFontMgr::SetDataFontFilePath(const QvString& path) {
  m_dataFontFilePath = path;
  m_metrics.clear();
}

const QvFontMetrics* QvFontMgr::FindMetrics(const QvString& name, EFontType kind) {
  // A null entry is made first and filled only if it is new, so a font of which nothing is known
  // is looked up just once. The pointer that is returned holds until SetDataFontFilePath clears
  // the list. A null name must become an empty one, since a std::wstring cannot be built from a
  // null pointer.
  const auto found = m_metrics.try_emplace({name.IsNull() ? L"" : name.val(), kind});
  if (found.second) found.first->second = QvFontMetrics::stRead(m_dataFontFilePath, name, kind);
  return found.first->second.get();
}
