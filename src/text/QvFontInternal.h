#pragma once

#include <vector>

#include "foundation/QvPtr.h"
#include "foundation/QvString.h"
#include "text/FontNames.h"

class QvFontKey;

/// What draws the letters of stroke fonts.  Their strokes mean what the font and its pen agree on.
class QvFontPen {
 public:
  virtual ~QvFontPen() = default;
  virtual void DrawLine(float y, float xEnd, float xStart, bool mode) = 0;
  virtual void SetLineWidth(bool wide) = 0;
  virtual void DrawWiredFont(float x, const std::vector<short>& strokes, bool mode,
                             char attributes) = 0;
};

/// A letter as strokes of a pen.
struct QvGlyph {
  wchar_t character = 0;  // 0 stands in for what the font lacks; without it, '?' does
  unsigned short advance = 0;
  std::vector<short> strokes;
};

/// Values that fonts tell of themselves.
enum EFontInfo {
  kFontLineSpacing = 0,
  kFontCharSpacing = 1,
  kFontFixedWidth = 2,
  kFontAscent = 3,
  kFontAscentMore = 4,
  kFontDescent = 5,
  kFontReferenceHeight = 6,
};

/// A font whose letters are strokes of a pen, as other CAD systems have them.  The importer brings
/// none, and reads no file of them: whoever has one derives from this class, and gives it to the
/// font manager.
///
///     struct Stencil : QvFontInternal {
///       Stencil() { m_height = 20; m_glyphs = {{L'I', 6, {0, 0, 0, 20}}}; m_isLoaded = true; }
///     };
///     const int family = QvFontMgr::stpFontMgr->AddInternalFont(L"stencil", kFontUG);
///     QvFontMgr::stpFontMgr->SetFontInternal(family, new Stencil);
///
/// From then on FontLib.h finds keys for it, and measures with them.  Lengths are in units of its
/// own.
class QvFontInternal : public QvgCountedObject {
 public:
  static QvFontPen* stpPen;  // null draws nothing; texts are measured all the same

  virtual float GetAscentMore() const { return 0; }       // from the height up to the line's end
  virtual float GetLineSpacingRate() const { return 0; }  // these two per unit of the height
  virtual float GetCharSpacingRate() const { return 0; }
  virtual float GetCharWidthFixed() const { return 0; }
  virtual int GetFontSize(const QvFontKey*) const { return 50; }
  /// Fills the members below.  False when there is nothing to load.
  virtual bool LoadFile(bool) { return false; }
  /// Answers how far the letter moves the next one.
  virtual float DrawGlyph(float x, wchar_t character, bool mode, bool draw, char attributes);

  /// Loads the font if it can be loaded.
  bool Load() { return m_isLoaded || LoadFile(false); }
  float GetHeight() const { return m_height != 0 ? m_height : 1; }  // of a capital
  float GetFontScale() const { return 1 / GetHeight(); }
  float GetFontInfo(EFontInfo item) const;

  /// The width of a text, which it draws with `draw`: its letters, then the lines that the key asks
  /// for.  `mode` is handed to the pen; without it, bold letters have thin lines.
  float Render(const QvFontKey* key, const QvString& text, bool mode, bool draw, char attributes);

  /// The kind of the font in a file, as the path tells, and its name.  Unknown for other files.
  static EFontType stGetInternalFontType(const QvString& path, QvString& name, int& charSet);

 protected:
  float m_descent = 0;
  float m_height = 0;
  float m_referenceHeight = 0;
  bool m_isLoaded = false;
  bool m_isLoadable = false;  // by LoadFile, when a text is first measured
  std::vector<QvGlyph> m_glyphs;
};
