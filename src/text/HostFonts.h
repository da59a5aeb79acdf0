#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

/// The fonts that are installed on this machine.  Names are in UTF-8.
///
///     CYXFontSet fonts;
///     const CYXFontDict font = fonts.FindFont("DejaVuSans-Bold");
///     if (font) font.GetAdvance(font.GetGlyphID(L'a'));
///
/// The system's own list is read, which takes some milliseconds; a font is opened when it is first
/// measured or drawn.  One that is damaged has no letters.

/// An outline, y downwards: pairs x, y, and the kind of each point (see KZDYXText.h).
struct CYXPath {
  std::vector<double> points;
  std::vector<unsigned short> kinds;
};

/// What a font measures, per unit of its size.
struct CYXFontMetrics {
  float ascent = 0;
  float descent = 0;            // below 0, where letters reach below the line
  float underlinePosition = 0;  // of the bar's upper edge, below the line
  float underlineThickness = 0;
  int capHeight = 0;            // in thousandths
};

/// One face of a font, or none.  Copies are the same face, which stays open as long as one of them
/// lives.
class CYXFontDict {
 public:
  struct Face;
  CYXFontDict() = default;
  explicit CYXFontDict(std::shared_ptr<Face> face) : m_face(std::move(face)) {}
  explicit operator bool() const { return m_face != nullptr; }

  /// These need a face.
  const std::string& GetFontName() const;     // the PostScript name, which is its alone
  /// Shared by the regular, italic, bold and bold italic face.
  const std::string& GetWinMenuName() const;
  int GetFontTechnology() const;              // 3 for pictures of letters, which have no outlines
  int GetFontType() const;                    // 0 for TrueType, 5 for PostScript outlines
  int GetStyle() const;                       // 1 for italic, and 2 for bold
  int GetPermissions() const;                 // 4 unless its maker restricts its use

  /// These answer 0 or nothing without a face.
  CYXFontMetrics GetMetrics() const;
  unsigned int GetGlyphID(wchar_t character) const;  // 0 when the font lacks it
  float GetAdvance(unsigned int glyph) const;        // per unit of size
  /// Appends the outline of a glyph at that size, its origin at (x, 0).
  void GetOutline(unsigned int glyph, float size, float x, CYXPath& path) const;

 private:
  std::shared_ptr<Face> m_face;
};

class CYXFontSet {
 public:
  CYXFontSet();
  ~CYXFontSet();
  CYXFontSet(const CYXFontSet&) = delete;
  CYXFontSet& operator=(const CYXFontSet&) = delete;

  bool IsStarted() const;
  void Add(const std::string& directory);  // counts from the next Sync on
  void Sync();

  /// Empty unless a font has exactly this name.
  CYXFontDict FindFont(const std::string& name) const;
  /// The faces of each family together, in an order that does not change.
  std::vector<std::vector<CYXFontDict>> GetFamilies() const;

 private:
  struct Library;
  std::unique_ptr<Library> m_library;
  std::vector<CYXFontDict> m_fonts;
};
