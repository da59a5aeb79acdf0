#pragma once

#include <deque>
#include <map>
#include <memory>
#include <vector>

#include "text/HostFonts.h"
#include "text/KZDYXText.h"

/// What yx_Fonts.cpp and yx_Mesh.cpp know while fonts are in use.

/// A character as it was first met, so that its font is asked once.  Lengths are per unit of size.
struct PMICacheNode {
  CYXFontDict font;  // the one that draws it
  unsigned int glyph = 0;
  float advance = 0;
  bool isDrawn = false;  // only then it has triangles
  std::vector<yx_Point2D> points;
  std::vector<int> indices;
};

/// A font at a size.
struct TransFontDict {
  CYXFontDict font;
  int size = 0;
  std::map<wchar_t, PMICacheNode> characters;
};

struct yx_FontState {
  CYXFontSet fonts;
  std::vector<CYXFontDict> safeFonts;
  bool hasDefaultFont = false;  // it is the first one then
  bool fallbackOnly = false;
  std::wstring lastDirectory;
  std::deque<TransFontDict> vectorFonts;  // by handle
  TransFontDict anyFont{{}, 12, {}};      // draws with safe fonts alone
  CYXPath outline;                        // the last one that was handed out
  unsigned int drawnCharacters = 0;
  bool hasLeftOut = false;  // any beyond their limit
};
extern std::unique_ptr<yx_FontState> theFonts;  // null while none are in use

TransFontDict* GetVectorFontRecord(int handle);  // null when there is none

/// The character with its font and advance.  All that no font has share one.
PMICacheNode& FindCharacter(TransFontDict& font, wchar_t character);

/// The same with its triangles.
const PMICacheNode& DrawCharacter(TransFontDict& font, wchar_t character);

/// The height of a capital per unit of size: as the font tells, else that of an X.
float ReferenceHeight(TransFontDict& font);
