/*
 * Finds the measures of a font by its name, and estimates from them how wide a text is when the
 * font itself isn't at hand. stRead first looks for the font's section in a data file, which
 * stReadFile passes line by line to Section, and then in the built-in table for the kind. Either
 * source fills a QvFontMetrics with heights, spacing rates and ranges of characters with their
 * widths. EstimateWidth needs nothing but those ranges, the spacing rate and the ascent.
 */
#include "text/QvFontMetrics.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cwchar>
#include <cwctype>
#include <iterator>
#include <string>

#include "foundation/QvUnix.h"

namespace {

// One row of the tables below. Character spacing is per unit of ascent, while the heights and
// fixedWidth are in the font's own units, which differ widely: an ascent may be 14 or 3030.
struct BuiltInFont {
  const wchar_t* name;
  int charSet;
  float lineSpacing, charSpacing;
  // A fixedWidth of 0 means that no width is known, and texts in such a font are then estimated as
  // 0.
  unsigned short ascent, ascentMore, descent, referenceHeight, fixedWidth;
};

const BuiltInFont kCatiaFonts[] = {
    {L"GOTH", 0, 0, 0, 42, 8, 14, 42, 40},
    {L"KANJ", 1, 0, 0, 60, 0, 1, 56, 0},
    {L"KOHG", 3, 0, 0, 56, 0, 4, 56, 0},
    {L"LINE", 0, 0, 0, 60, 11, 21, 46, 60},
    {L"ROM1", 0, 0, 0, 42, 8, 16, 42, 40},
    {L"ROM2", 0, 0, 0, 42, 8, 16, 42, 40},
    {L"ROM3", 0, 0, 0, 42, 8, 14, 42, 40},
    {L"SICH", 25, 0, 0, 100, 0, 2, 90, 0},
    {L"SSS1", 0, 0, 0, 60, 26, 26, 60, 44},
    {L"SSS2", 0, 0, 0, 75, 0, 20, 70, 0},
    {L"SSS3", 0, 0, 0, 14, 0, 4, 14, 8},
    {L"SSS4", 0, 0, 0, 62, 24, 23, 62, 60},
    {L"SYM1", 0, 0, 0, 60, 15, 16, 60, 44},
    {L"SYM2", 0, 0, 0, 60, 6, 16, 60, 0},
    {L"SYM3", 0, 0, 0, 60, 0, 16, 60, 0},
    {L"SYM4", 0, 0, 0, 60, 4, 8, 60, 44},
    {L"TRCH", 2, 0, 0, 17, 1, 1, 16, 0},
    {L"Monospac821 BT", 0, 0, 0, 1972, 0, 483, 1421, 1230},
    {L"CATIA Symbols", 0, 0, 0, 2218, 0, 745, 1511, 0},
};

const BuiltInFont kUGFonts[] = {
    {L"alien", 0, 0.5f, 0, 96, 0, 31, 63, 95},
    {L"aurora", 0, 1.3f, 0.125f, 106, 0, 21, 106, 0},
    {L"aurora_lt", 0, 0.4f, 0.15f, 106, 0, 21, 106, 0},
    {L"ballfont", 0, 0.5f, 0.1f, 96, 0, 31, 95, 95},
    {L"barcode", 0, 0.375f, 0.1f, 108, 0, 19, 108, 34},
    {L"blackfont", 0, 1, 0.25f, 96, 0, 31, 96, 0},
    {L"blockfont", 0, 0.5f, 0.1f, 96, 0, 31, 95, 95},
    {L"blockfont_v1", 0, 0.5f, 0.1f, 98, 0, 29, 98, 98},
    {L"blockfont_v2", 0, 0.5f, 0.1f, 98, 0, 29, 98, 98},
    {L"blockmod1", 0, 0.5f, 0.001f, 96, 0, 31, 95, 0},
    {L"blockslant", 0, 0.5f, 0.1f, 94, 0, 31, 93, 127},
    {L"blockvar", 0, 0.5f, 0.2f, 96, 0, 31, 95, 0},
    {L"cadds4", 0, 0.5f, 0.08f, 96, 0, 31, 95, 76},
    {L"chinesef", 25, 0.5f, 0.1f, 127, 0, 0, 126, 127},
    {L"chineset", 2, 0.5f, 0.1f, 127, 0, 0, 126, 127},
    {L"clarendon", 0, 0.625f, 0.3125f, 80, 0, 22, 80, 127},
    {L"computer", 0, 0.5f, 0.1f, 96, 0, 31, 95, 95},
    {L"cyrillic", 0, 0.2f, 0.1f, 98, 0, 29, 81, 0},
    {L"cyrillicf", 0, 0.5f, 0.2f, 91, 0, 36, 86, 54},
    {L"fastfont", 0, 0.5f, 0.1f, 95, 0, 32, 95, 95},
    {L"full_leroy", 0, 0.6f, 0.3f, 96, 0, 31, 96, 0},
    {L"futura", 0, 0.5f, 0.084f, 97, 0, 30, 84, 0},
    {L"ge_font5", 0, 0.4f, 0.3f, 64, 0, 21, 63, 0},
    {L"ge_font6", 0, 0.4f, 0.05f, 95, 0, 32, 95, 100},
    {L"greekfont", 0, 0.25f, 0.05f, 105, 0, 22, 100, 106},
    {L"helios", 0, 0.5f, 0.25f, 99, 0, 28, 94, 0},
    {L"helios_con_lt", 0, 0.5f, 0.3f, 91, 0, 36, 86, 0},
    {L"helvet", 0, 0.5f, 0.25f, 99, 0, 28, 94, 0},
    {L"hiragana", 0, 0.5f, 0.1f, 102, 0, 25, 67, 0},
    {L"ideas_century", 0, 1, 0.1f, 21, 0, 7, 21, 21},
    {L"ideas_din", 0, 1, 0.1f, 21, 0, 7, 21, 21},
    {L"ideas_greek", 0, 1, 0.1f, 21, 0, 7, 21, 21},
    {L"ideas_helvetica", 0, 1, 0.1f, 21, 0, 7, 21, 21},
    {L"ideas_iges1001", 0, 1, 0.1f, 21, 0, 7, 21, 21},
    {L"ideas_iges1002", 0, 1, 0.1f, 21, 0, 7, 21, 21},
    {L"ideas_iges1003", 0, 1, 0.1f, 21, 0, 8, 20, 21},
    {L"ideas_iso", 0, 1, 0.1f, 21, 0, 7, 21, 21},
    {L"ideas_kanji", 1, 1, 0.1f, 930, 0, 300, 930, 0},
    {L"ideas_korean", 3, 1, 0.1f, 2910, 0, 970, 2910, 0},
    {L"ideas_light", 0, 1, 0.1f, 21, 0, 7, 21, 21},
    {L"ideas_military", 0, 1, 0.1f, 21, 0, 7, 21, 21},
    {L"ideas_new_iges1001", 0, 1, 0.1f, 21, 0, 7, 21, 21},
    {L"ideas_new_iges1003", 0, 1, 0.1f, 21, 0, 8, 20, 21},
    {L"ideas_prc", 0, 1, 0.1f, 3030, 0, 210, 3030, 0},
    {L"ideas_roc", 0, 1, 0.1f, 3030, 0, 210, 3030, 0},
    {L"ideas_simplex", 0, 1, 0.1f, 21, 0, 7, 21, 21},
    {L"iso-1", 0x40000000, 0.6f, 0.27f, 95, 0, 32, 95, 0},
    {L"iso_font", 0, 0.6f, 0.27f, 95, 0, 32, 95, 0},
    {L"kanji", 1, 0.5f, 0.1f, 96, 0, 31, 83, 95},
    {L"korean", 3, 0.5f, 0.001f, 96, 0, 31, 95, 0},
    {L"ko_bok", 3, 1.125f, 0.1f, 81, 0, 46, 81, 0},
    {L"lcd", 0, 0.5f, 0.1f, 96, 0, 31, 80, 95},
    {L"lcd_solid", 0, 0.5f, 0.1f, 96, 0, 31, 80, 95},
    {L"leroy", 0, 0.5f, 0.1f, 96, 0, 31, 94, 95},
    {L"lubalin", 0, 0.5f, 0.125f, 93, 0, 24, 89, 0},
    {L"lubalins", 0, 0.5f, 0.08f, 93, 0, 24, 89, 0},
    {L"mdcfont", 0, 0.5f, 0.15f, 55, 0, 10, 51, 0},
    {L"mdcfont2", 0, 0.5f, 0.3626f, 55, 0, 10, 51, 0},
    {L"mdcsolid", 0, 0.5f, 0.25f, 61, 0, 15, 61, 0},
    {L"oldenglish", 0, 1.125f, 0.1f, 95, 0, 32, 95, 0},
    {L"poster", 0, 0.5f, 0, 95, 0, 32, 95, 95},
    {L"pwfont", 0, 1, 0.1f, 96, 0, 31, 95, 96},
    {L"raster", 0, 0.5f, 0.3f, 111, 0, 16, 111, 79},
    {L"schemfont", 0, 0.5f, 0.5f, 95, 0, 32, 94, 95},
    {L"script", 0, 1.125f, 0.1f, 81, 0, 46, 81, 0},
    {L"section_font", 0, 1, 0.125f, 98, 0, 29, 89, 85},
    {L"slimfont", 0, 0.75f, 0.1875f, 95, 0, 32, 93, 0},
    {L"spocfont", 0, 0.5f, 0.1f, 96, 0, 31, 96, 94},
};

// Kinds without a table leave both pointers null. The search then runs over an empty range and
// ends in the same null result as an unknown name.
std::unique_ptr<QvFontMetrics> stFindBuiltIn(const QvString& name, EFontType kind) {
  const BuiltInFont *font = nullptr, *end = nullptr;
  if (kind == kFontCatia || kind == kFontPostScript) {
    font = std::begin(kCatiaFonts), end = std::end(kCatiaFonts);
  } else if (kind == kFontUG || kind == kFontUGBlock) {
    font = std::begin(kUGFonts), end = std::end(kUGFonts);
  }
  font = std::find_if(font, end, [&](const BuiltInFont& row) { return name == row.name; });
  if (font == end) return nullptr;
  auto metrics = std::make_unique<QvFontMetrics>();
  metrics->charSet = font->charSet;
  metrics->lineSpacing = font->lineSpacing;
  metrics->charSpacing = font->charSpacing;
  metrics->ascent = font->ascent;
  metrics->ascentMore = font->ascentMore;
  metrics->descent = font->descent;
  metrics->referenceHeight = font->referenceHeight;
  // The bounds of 0 don't matter, because a single range applies to all characters in
  // EstimateWidth.
  if (font->fixedWidth) metrics->ranges.push_back({0, 0, font->fixedWidth});
  return metrics;
}

// With a point whatever the locale, and up to where the number ends; 0 for what is none.
float stNumber(const wchar_t* text) {
  while (std::iswspace(*text)) ++text;
  // from_chars takes no plus sign, so it is skipped here. In "+-5" it stays, which makes the whole
  // text no number instead of -5.
  if (text[0] == L'+' && text[1] != L'-') ++text;
  std::string digits;
  // Narrows the text for from_chars and stops at the end or at the first character beyond ASCII,
  // which can't be part of a number.
  for (; *text > 0 && *text < 0x80; ++text) digits += static_cast<char>(*text);
  double value = 0;
  // Leaves value at 0 when there is no number or when it is out of range.
  std::from_chars(digits.data(), digits.data() + digits.size(), value);
  const float number = static_cast<float>(value);
  return std::isfinite(number) ? number : 0;  // "nan" and "inf" are no lengths
}

// The section of a font in the file:
//
//     FontName=Stencil
//     Ascent=700
//     Char=32:250;65-90:600;      several characters are as wide as each other
//     97-1                        an entry may go on in the next line
//     22:550;
class Section {
 public:
  // Keeps a reference, so the metrics have to outlive the section.
  explicit Section(QvFontMetrics& metrics) : m_metrics(metrics) {}

  // Lines with an equals sign are features, except for "Char=", which opens the widths. After
  // that, lines without an equals sign go on with the widths; before it, they are skipped.
  void Read(const wchar_t* line) {
    const bool startsWidths = std::wcsncmp(line, L"Char=", 5) == 0;
    const wchar_t* const equals = std::wcschr(line, L'=');
    if (equals && !startsWidths) {
      ReadFeature(std::wstring(line, equals), equals + 1);
      return;
    }
    m_hasWidths |= startsWidths;
    if (m_hasWidths) ReadWidths(startsWidths ? line + 5 : line);
  }

 private:
  // Sets the field that the key names and ignores unknown keys. AscentMore and LineSpace share a
  // field, so the later line wins.
  void ReadFeature(const std::wstring& key, const wchar_t* value) {
    static const struct {
      const wchar_t* key;
      float QvFontMetrics::*field;
    } kFeatures[] = {{L"Ascent", &QvFontMetrics::ascent},
                     {L"AscentMore", &QvFontMetrics::ascentMore},
                     {L"LineSpace", &QvFontMetrics::ascentMore},
                     {L"Descent", &QvFontMetrics::descent},
                     {L"ReferenceHeight", &QvFontMetrics::referenceHeight},
                     {L"LineSpacing", &QvFontMetrics::lineSpacing},
                     {L"CharSpacing", &QvFontMetrics::charSpacing}};
    // Not in the table, as it is a whole number and the fields there are floats.
    if (key == L"CharSet") m_metrics.charSet = Qvwtoi(value);
    for (const auto& feature : kFeatures) {
      if (key == feature.key) m_metrics.*feature.field = stNumber(value);
    }
  }

  // Collects characters into m_number until a separator tells what the number was. "65-90:600;"
  // sets first to 65, last to 90 and width to 600, and the semicolon stores the range. Both
  // m_number and m_range outlast the call, so "97-1" followed by a line "22:550;" gives 97 to 122.
  void ReadWidths(const wchar_t* line) {
    for (; *line; ++line) {
      if (*line != L'-' && *line != L':' && *line != L';') {
        // Nine digits fit into an int; what goes beyond them is dropped.
        if (m_number.size() < 9) m_number += *line;
        continue;
      }
      const int number = Qvwtoi(m_number.c_str());
      m_number.clear();
      if (*line == L'-') {
        m_range.first = number;
      } else if (*line == L':') {
        m_range.last = number;
        // Without a dash the entry is for one character: "32:250;" becomes 32 to 32.
        if (m_range.first == 0) m_range.first = number;
      } else {
        m_range.width = static_cast<unsigned short>(number);
        // An entry that lacks a bound or a width is dropped. The range is cleared in either case,
        // so nothing of it leaks into the next entry.
        if (m_range.first && m_range.last && m_range.width) m_metrics.ranges.push_back(m_range);
        m_range = {};
      }
    }
  }

  QvFontMetrics& m_metrics;
  // Set by the first "Char=" and never cleared, so features may stand between lines of widths.
  bool m_hasWidths = false;
  std::wstring m_number;  // as far as it was read
  QvFontMetrics::QvCharWidthRange m_range;
};

// Reads the section that begins with the font's name and gives null if the file can't be opened or
// has no such section. Lines before that section are passed over, because there is no Section to
// take them yet.
std::unique_ptr<QvFontMetrics> stReadFile(const wchar_t* path, const QvString& name) {
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(
      path ? qvUnixFOpen(path, L"r") : nullptr, std::fclose);
  std::unique_ptr<QvFontMetrics> metrics;
  std::unique_ptr<Section> section;
  wchar_t line[200];  // the rest of a longer one counts as the next
  while (file && std::fgetws(line, 200, file.get())) {
    if (line[0] == L'#') continue;
    // Without the line break, names compare equal and a number split over two lines joins up
    // again.
    line[std::wcscspn(line, L"\n")] = 0;
    // A "FontName=" with nothing after it counts as no name. It neither ends the section nor
    // starts one, and is ignored there as an unknown feature.
    const wchar_t* const sectionName = std::wcsncmp(line, L"FontName=", 9) == 0 ? line + 9 : L"";
    if (!*sectionName) {
      if (section) section->Read(line);
    } else if (name == sectionName) {
      // A further section of the same name right after this one starts over with fresh metrics, so
      // the later one counts.
      metrics = std::make_unique<QvFontMetrics>();
      section = std::make_unique<Section>(*metrics);
    } else if (section) {
      // The name of another font ends the section, and the rest of the file isn't read.
      break;
    }
  }
  return metrics;
}

}  // namespace

// A section in the file replaces the built-in row as a whole; values that it leaves out are not
// filled in from the table.
std::unique_ptr<QvFontMetrics> QvFontMetrics::stRead(const QvString& dataFontFile,
                                                     const QvString& name, EFontType kind) {
  std::unique_ptr<QvFontMetrics> metrics = stReadFile(dataFontFile, name);
  if (!metrics) metrics = stFindBuiltIn(name, kind);
  if (!metrics) return nullptr;
  // Widths are divided by either, so one stands in for the other.
  if (metrics->ascent == 0) metrics->ascent = metrics->referenceHeight;
  // A file with just "Ascent=700" gets a reference height of 700 as well.
  if (metrics->referenceHeight == 0) metrics->referenceHeight = metrics->ascent;
  // Reached with 0 when neither was given; 1 then keeps the divisions possible.
  if (metrics->ascent == 0) metrics->ascent = metrics->referenceHeight = 1;
  return metrics;
}

int QvFontMetrics::stGetCharSet(const QvString& name, EFontType kind) {
  // stFindBuiltIn would look up a PostScript font in the CATIA table, which serves for its
  // measures but not for its character set here. The data file isn't asked at all.
  const auto metrics = kind == kFontPostScript ? nullptr : stFindBuiltIn(name, kind);
  return metrics ? metrics->charSet : kUnknownCharSet;
}

// With a single range, each character gets its width, whatever the bounds. For blockfont, "AB" is
// 2 * 95 plus one gap of 0.1 * 96, which makes 199.6.
float QvFontMetrics::EstimateWidth(const QvString& text) const {
  const int count = text.GetLength();
  float width = 0;
  // The 1.0 makes this a product of doubles, so a long text can't overflow an int.
  if (ranges.size() == 1) width = static_cast<float>(1.0 * count * ranges[0].width);
  for (int i = 0; i < count && ranges.size() > 1; ++i) {
    const int character = text.val()[i];
    // The first range that holds the character counts where ranges overlap. A character outside of
    // them adds no width, but still gets its gap below.
    const auto range =
        std::find_if(ranges.begin(), ranges.end(), [character](const QvCharWidthRange& r) {
          return r.first <= character && character <= r.last;
        });
    if (range != ranges.end()) width += range->width;
  }
  // A width of 0 means that the text is empty or no width is known. Gaps alone would be no
  // estimate, and for an empty text count - 1 would make them negative.
  return width != 0 ? width + charSpacing * ascent * (count - 1) : 0;
}
