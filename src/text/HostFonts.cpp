// FreeType and fontconfig.  The viewer may use both for itself, so nothing here touches what a
// process shares: FreeType's library and fontconfig's configuration are our own.
#include "text/HostFonts.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include <algorithm>
#include <cmath>
#include <cstring>
#include <fstream>
#include <map>
#include <tuple>
#include <utility>

#include "text/KZDYXText.h"

struct CYXFontDict::Face {
  std::string file, name, family;
  int index = 0;  // within the file; its upper half numbers the styles of a variable font
  bool isTrueType = false, hasOutlines = false, isBold = false;

  std::shared_ptr<FT_LibraryRec_> library;
  bool isOpened = false;
  FT_Face face = nullptr;  // null as well for a damaged font
  CYXFontMetrics metrics;

  ~Face() {
    if (face) FT_Done_Face(face);
  }

  FT_Face Open() {
    if (isOpened) return face;
    isOpened = true;
    if (FT_New_Face(library.get(), file.c_str(), index, &face) != 0) return face = nullptr;
    if (FT_IS_SCALABLE(face) && face->units_per_EM > 0) {
      // FreeType picks the table of Unicode.  Fonts of signs may have none.
      if (!face->charmap) FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL);
      Measure();
    } else {
      FT_Done_Face(std::exchange(face, nullptr));
    }
    return face;
  }

  void Measure() {
    const float unit = 1.0f / face->units_per_EM;
    metrics.ascent = face->ascender * unit;
    metrics.descent = face->descender * unit;
    // FreeType tells where the middle of the bar is.
    metrics.underlinePosition = -(face->underline_position + face->underline_thickness / 2) * unit;
    metrics.underlineThickness = face->underline_thickness * unit;

    const auto* table = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    long height = table ? table->sCapHeight : 0;
    const unsigned int h = Find('H');
    if (height <= 0 && h && Load(h)) height = face->glyph->metrics.horiBearingY;
    metrics.capHeight =
        std::max(0, static_cast<int>(std::lround(1000.0 * height / face->units_per_EM)));
  }

  // 0 when the font lacks it.  Fonts of signs have those of letters at 0xF000 and above.
  unsigned int Find(FT_ULong character) {
    if (!Open()) return 0;
    const unsigned int glyph = FT_Get_Char_Index(face, character);
    const bool isOfSigns = face->charmap && face->charmap->encoding == FT_ENCODING_MS_SYMBOL;
    return glyph || !isOfSigns || character >= 0x100 ? glyph
                                                     : FT_Get_Char_Index(face, 0xF000 + character);
  }

  // In units of the font, whatever size it is drawn at.
  bool Load(unsigned int glyph) {
    return Open() && FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE) == 0;
  }
};

struct CYXFontSet::Library {
  std::shared_ptr<FT_LibraryRec_> freetype;
  std::unique_ptr<FcConfig, void (*)(FcConfig*)> config{nullptr, FcConfigDestroy};
};

namespace {

using Face = CYXFontDict::Face;

// Reads what the system's list lacks from the font's table "OS/2".  Opening the font for it would
// take half a millisecond, and some people have a thousand.  Answers false when there is no such
// table.
bool stReadRights(const Face& face, unsigned int& rights, unsigned int& style) {
  std::ifstream file(face.file, std::ios::binary);
  unsigned char bytes[16];
  unsigned long position = 0;
  const auto read = [&](unsigned long at, int size) {
    if (at != position) {
      file.seekg(static_cast<std::streamoff>(at));  // which drops what was read ahead
    }
    position = at + size;
    return file.read(reinterpret_cast<char*>(bytes), size).good();
  };
  const auto number = [&bytes](int at, int size) {
    unsigned long value = 0;
    for (int i = 0; i < size; ++i) value = value << 8 | bytes[at + i];
    return value;
  };

  unsigned long start = 0;
  if (!read(0, 4)) return false;
  if (std::memcmp(bytes, "ttcf", 4) == 0) {  // several fonts in one file
    if (!read(12 + 4 * (face.index & 0xFFFF), 4)) return false;
    start = number(0, 4);
  }
  if (!read(start + 4, 2)) return false;
  const unsigned long tables = number(0, 2);
  for (unsigned long i = 0; i < tables && read(start + 12 + 16 * i, 16); ++i) {
    if (std::memcmp(bytes, "OS/2", 4) != 0) continue;
    const unsigned long table = number(8, 4);
    if (!read(table + 8, 2)) return false;
    rights = static_cast<unsigned int>(number(0, 2));
    if (!read(table + 62, 2)) return false;
    style = static_cast<unsigned int>(number(0, 2));
    return true;
  }
  return false;
}

std::string stText(FcPattern* font, const char* object) {
  FcChar8* text = nullptr;
  if (FcPatternGetString(font, object, 0, &text) != FcResultMatch) return {};
  return reinterpret_cast<const char*>(text);
}

// The last English name is the one under which at most four faces stand together; the first may
// hold condensed and light ones too.
std::string stFamily(FcPattern* font) {
  std::string family = stText(font, FC_FAMILY);
  FcChar8 *name, *language;
  for (int i = 0; FcPatternGetString(font, FC_FAMILY, i, &name) == FcResultMatch &&
                  FcPatternGetString(font, FC_FAMILYLANG, i, &language) == FcResultMatch;
       ++i) {
    if (std::strcmp(reinterpret_cast<const char*>(language), "en") == 0) {
      family = reinterpret_cast<const char*>(name);
    }
  }
  return family;
}

struct Drawing {
  CYXPath& path;
  double scale, x;
  FT_Vector last;

  void Add(double px, double py, unsigned short kind) {
    path.points.push_back(static_cast<float>(x + px * scale));
    path.points.push_back(static_cast<float>(-py * scale));
    path.kinds.push_back(kind);
  }
  int Line(const FT_Vector* to, unsigned short kind) {
    Add(to->x, to->y, kind);
    last = *to;
    return 0;
  }
  int Curve(double ax, double ay, double bx, double by, const FT_Vector* to) {
    Add(ax, ay, kCurveTo);
    Add(bx, by, kCurveTo);
    return Line(to, kCurveTo);
  }
};

int stMoveTo(const FT_Vector* to, void* drawing) {
  return static_cast<Drawing*>(drawing)->Line(to, kContourStart);
}
int stLineTo(const FT_Vector* to, void* drawing) {
  return static_cast<Drawing*>(drawing)->Line(to, kLineTo);
}
int stCurveTo(const FT_Vector* a, const FT_Vector* b, const FT_Vector* to, void* drawing) {
  return static_cast<Drawing*>(drawing)->Curve(a->x, a->y, b->x, b->y, to);
}
// The same curve, with two points that it bends towards: each 2/3 of the way from an end to the
// single one.
int stQuadraticTo(const FT_Vector* c, const FT_Vector* to, void* drawing) {
  Drawing& d = *static_cast<Drawing*>(drawing);
  return d.Curve((d.last.x + 2.0 * c->x) / 3, (d.last.y + 2.0 * c->y) / 3, (to->x + 2.0 * c->x) / 3,
                 (to->y + 2.0 * c->y) / 3, to);
}

}  // namespace

const std::string& CYXFontDict::GetFontName() const { return m_face->name; }
const std::string& CYXFontDict::GetWinMenuName() const { return m_face->family; }
int CYXFontDict::GetFontTechnology() const { return m_face->hasOutlines ? 0 : 3; }
int CYXFontDict::GetFontType() const { return m_face->isTrueType ? 0 : 5; }

int CYXFontDict::GetStyle() const {
  unsigned int rights = 0, style = 0;
  if (stReadRights(*m_face, rights, style)) {
    const bool isItalic = style & 0x201, isBold = style & 0x20;  // 0x200 is for slanted letters
    return isItalic + 2 * (isBold || m_face->isBold);
  }
  const FT_Face face = m_face->Open();
  return face ? static_cast<int>(face->style_flags & (FT_STYLE_FLAG_ITALIC | FT_STYLE_FLAG_BOLD))
              : 0;
}

int CYXFontDict::GetPermissions() const {
  unsigned int rights = 0, style = 0;
  const bool isRestricted = stReadRights(*m_face, rights, style) && rights == 2;
  return isRestricted ? 0 : 4;
}

CYXFontMetrics CYXFontDict::GetMetrics() const {
  return m_face && m_face->Open() ? m_face->metrics : CYXFontMetrics();
}

unsigned int CYXFontDict::GetGlyphID(wchar_t character) const {
  return m_face ? m_face->Find(static_cast<FT_ULong>(character)) : 0;
}

float CYXFontDict::GetAdvance(unsigned int glyph) const {
  const FT_Face face = m_face ? m_face->Open() : nullptr;
  FT_Fixed advance = 0;
  if (!face || FT_Get_Advance(face, glyph, FT_LOAD_NO_SCALE, &advance) != 0) return 0;
  return static_cast<float>(advance) / face->units_per_EM;
}

void CYXFontDict::GetOutline(unsigned int glyph, float size, float x, CYXPath& path) const {
  if (!m_face || !m_face->Load(glyph)) return;
  FT_Outline& outline = m_face->face->glyph->outline;
  // No exception may pass through FreeType.  A point gives at most one curve, and a contour begins
  // and ends.
  const std::size_t room = path.kinds.size() + 3u * outline.n_points + 4u * outline.n_contours;
  path.points.reserve(2 * room);
  path.kinds.reserve(room);

  const int kShift = 6;  // FreeType halves ways between points, in whole numbers
  const FT_Outline_Funcs functions{stMoveTo, stLineTo, stQuadraticTo, stCurveTo, kShift, 0};
  Drawing drawing{
      path, static_cast<double>(size) / m_face->face->units_per_EM / (1 << kShift), x, {}};
  FT_Outline_Decompose(&outline, &functions, &drawing);
}

CYXFontSet::CYXFontSet() : m_library(std::make_unique<Library>()) {
  FT_Library freetype = nullptr;
  if (FT_Init_FreeType(&freetype) != 0) return;
  m_library->freetype.reset(freetype, FT_Done_FreeType);
  m_library->config.reset(FcInitLoadConfigAndFonts());
  Sync();
}

CYXFontSet::~CYXFontSet() = default;

bool CYXFontSet::IsStarted() const { return m_library->config != nullptr; }

void CYXFontSet::Add(const std::string& directory) {
  if (!IsStarted()) return;
  FcConfigAppFontAddDir(m_library->config.get(),
                        reinterpret_cast<const FcChar8*>(directory.c_str()));
}

void CYXFontSet::Sync() {
  if (!IsStarted()) return;
  std::vector<std::shared_ptr<Face>> faces;
  for (FcSetName set : {FcSetSystem, FcSetApplication}) {
    const FcFontSet* fonts = FcConfigGetFonts(m_library->config.get(), set);
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
      FcPattern* font = fonts->fonts[i];
      FcBool isVariable = FcFalse, hasOutlines = FcFalse;
      FcPatternGetBool(font, FC_VARIABLE, 0, &isVariable);
      if (isVariable) continue;  // its styles are listed beside it, one by one
      FcPatternGetBool(font, FC_OUTLINE, 0, &hasOutlines);

      auto face = std::make_shared<Face>();
      face->file = stText(font, FC_FILE);
      face->name = stText(font, FC_POSTSCRIPT_NAME);
      face->family = stFamily(font);
      face->isTrueType = stText(font, FC_FONTFORMAT) == "TrueType";
      face->hasOutlines = hasOutlines;
      face->library = m_library->freetype;
      FcPatternGetInteger(font, FC_INDEX, 0, &face->index);
      if (face->index >> 16) {  // a style of a variable font, which may have dozens
        int weight = FC_WEIGHT_REGULAR, width = FC_WIDTH_NORMAL;
        FcPatternGetInteger(font, FC_WEIGHT, 0, &weight);
        FcPatternGetInteger(font, FC_WIDTH, 0, &width);
        face->isBold = weight == FC_WEIGHT_BOLD;
        const bool isInFamily =
            width == FC_WIDTH_NORMAL && (face->isBold || weight == FC_WEIGHT_REGULAR);
        if (!isInFamily) face->family.clear();
      }
      faces.push_back(std::move(face));
    }
  }
  std::sort(faces.begin(), faces.end(), [](const auto& a, const auto& b) {
    return std::tie(a->file, a->index) < std::tie(b->file, b->index);
  });
  m_fonts.clear();
  for (auto& face : faces) m_fonts.emplace_back(std::move(face));
}

CYXFontDict CYXFontSet::FindFont(const std::string& name) const {
  for (const CYXFontDict& font : m_fonts) {
    if (!name.empty() && font.GetFontName() == name) return font;
  }
  return {};
}

std::vector<std::vector<CYXFontDict>> CYXFontSet::GetFamilies() const {
  std::vector<std::vector<CYXFontDict>> families;
  std::map<std::string, std::size_t> places;
  for (const CYXFontDict& font : m_fonts) {
    if (font.GetWinMenuName().empty()) continue;
    const auto place = places.emplace(font.GetWinMenuName(), families.size());
    if (place.second) families.emplace_back();
    families[place.first->second].push_back(font);
  }
  return families;
}
