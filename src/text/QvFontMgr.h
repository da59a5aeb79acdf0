#pragma once

#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/QvPtr.h"
#include "foundation/QvString.h"
#include "text/FontNames.h"
#include "text/QvFontKey.h"

class QvFontInternal;

struct QvFontMetrics;

/// A size of a face.  The font is opened when a text is first measured with it.
struct QvFontSizes {
  unsigned short size = 0;
  bool isOpened = false;
  int font = -1;  // its handle in yx_Fonts.h
  float scale = 0;  // makes a capital 1 high; 0 until it is known
  float ascent = 0;
  float descent = 0;
};

/// The styles of a family: bits that come together in the last one.
enum EFontStyle { kStyleNormal = 0, kStyleItalic = 1, kStyleBold = 2, kStyleBoldItalic = 3 };

/// One of the styles of a family, with the sizes that keys have asked for.
struct QvFontStyles {
  QvString face;  // null where the family has none for this style
  std::vector<QvFontSizes> sizes;
  std::unordered_map<unsigned short, int> places;  // of each size in the list
};

struct QvFontFamily {
  QvString name;
  EFontType kind = kFontUnknown;
  int charSet = kUnknownCharSet;
  QvPtr<QvFontInternal> strokes;  // null for a font of the system; with it, there are no styles
  QvFontStyles styles[4];         // by EFontStyle

  /// The face of a style, or the first one that the family has.
  const QvString& Face(int style) const;
};

/// What stands behind FontLib.h and the keys: the families that are installed, and what keys have
/// asked for so far.
///
/// The system's fonts are listed when the first one is asked for, since many files have no texts.
/// They stay in use, and keys stay valid, until RemoveAllFonts.
class QvFontMgr {
 public:
  static QvFontMgr* stpFontMgr;  // the only one, or null

  QvFontMgr();
  ~QvFontMgr();
  QvFontMgr(const QvFontMgr&) = delete;
  QvFontMgr& operator=(const QvFontMgr&) = delete;

  /// The place of the family with that name, or -1.  One of the kind that the name's ending tells
  /// wins.
  int FindFontName(const QvString& name);
  /// The same, with the default font for a name that nobody has; -1 only when nothing is installed.
  int FindFontFamily(const QvString& name);
  /// False, with the key unchanged, when there is no such family, or no room for another size.
  bool FindFontKey(int family, unsigned short size, char attributes, QvFontKey& key);
  void SetDefaultFontName(const QvString& name);
  void SetSymbolFontName(const QvString& name);
  const QvString& GetSymbolFontName() const { return m_symbolFontName; }
  void RemoveAllFonts();

  /// Adds the fonts of a directory to those of the system.  Their families are listed when the
  /// first font is asked for, and again after RemoveAllFonts.
  void AddFontDirectory(const QvString& path);
  /// Adds a family of strokes, and gives it its font.  The first answers its place, or -1 when
  /// there is a family with that name; see QvFontInternal.h.
  int AddInternalFont(const QvString& name, EFontType kind);
  void SetFontInternal(int family, const QvPtr<QvFontInternal>& font);

  /// Of a font of the system, by its PostScript name.  Answers 0, -1 without a name, or 2 when
  /// there is none.
  static int stLoadReadFontFile(const QvString& font, EFontType& kind, int& style);

  int NumberOfFontFamily();
  const QvFontFamily& Family(int place) const { return m_families[place]; }
  QvFontFamily* FindFamily(const QvFontKey& key);  // null for a key without one
  int SymbolFamily() const { return m_symbolFamily; }
  const QvFontSizes* FindSize(const QvFontKey& key) const;  // null for a key that is not valid
  const QvFontSizes* OpenFont(const QvFontKey& key);

  /// Of a font that is not installed, by its name without the ending; null when nothing is known of
  /// it.
  const QvFontMetrics* FindMetrics(const QvString& name, EFontType kind);
  void SetDataFontFilePath(const QvString& path);  // forgets what was found before

 private:
  struct NamedFamily {
    EFontType kind;
    int place;
  };
  void Start();
  void AddFamily(const QvString& name, EFontType kind);
  int FindOwnDefaultFamily();
  void ChooseDefaultFamily();

  bool m_isStarted = false;
  std::vector<QvFontFamily> m_families;  // by name
  // By the name without its ending.
  std::unordered_map<std::wstring, std::vector<NamedFamily>> m_familiesByName;
  QvString m_symbolFontName = kSymbolFontName;
  std::vector<QvString> m_fontDirectories;
  int m_symbolFamily = -1;
  int m_ownDefaultFamily = -1;
  int m_defaultFamily = -1;
  QvString m_defaultFontName;
  QvString m_dataFontFilePath;
  // By the name and kind that were asked for; null where nothing is known.
  std::map<std::pair<std::wstring, EFontType>, std::unique_ptr<QvFontMetrics>> m_metrics;
};
