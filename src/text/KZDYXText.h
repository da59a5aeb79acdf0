#pragma once

#include <vector>

struct yx_Point2D {
  float x, y;
};

/// Turns outlines of letters into triangles.  It knows no fonts: a handler, which whoever draws
/// installs, gives the outline of a text.  y runs downwards, as in all outlines here.

/// Answers the number of points, or 0, and hands out that many pairs x, y and as many kinds, which
/// last until its next call.
using KZDYXGlyphQuery = unsigned int (*)(const wchar_t* text, const wchar_t* directory,
                                         const double*& points, const unsigned short*& kinds,
                                         void* data);

/// The kind of a point, in its low 7 bits.  A curve has three points of its kind: two that it only
/// bends towards, and its end.
enum KZDYXPointKind : unsigned short {
  kContourStart = 0,
  kLineTo = 1,
  kCurveTo = 2,
  kClosingPoint = 3,        // not a point of its own
  kCharacterStart = 0x80,  // beside kContourStart: the first contour of a character
};

/// Set it with a QvScopedValue where `data` lives no longer than a scope.
struct KZDYXTextStatics {
  KZDYXGlyphQuery handler = nullptr;
  void* data = nullptr;
};
extern KZDYXTextStatics sYXTextStatics;

class KZDYXText {
 public:
  static void SetGlyphQueryHandler(KZDYXGlyphQuery handler, void* data) {
    sYXTextStatics = {handler, data};
  }

  /// Appends the contours of a text, their curves cut into lines that stay within 1 of them: x0,
  /// y0, x1, y1 ..., and for each contour the number of its first point, with kFirstOfCharacter
  /// added to that of a character's first one.  Answers false when there is no outline.
  static constexpr unsigned int kFirstOfCharacter = 0x80000000;
  static bool GetTextVectors(const wchar_t* text, const wchar_t* directory,
                             std::vector<double>& coordinates, std::vector<unsigned int>& starts);

  /// Appends the triangles that fill the outline of one character, three indices each.  Answers
  /// false when there is no outline.
  static bool GenerateYXTriListFromString(const wchar_t* text, std::vector<yx_Point2D>& points,
                                          std::vector<int>& indices);

  /// The size of a text's outline, scaled to the height `size`.
  static void GetStringBounds(const wchar_t* text, float size, float& width, float& height);
};
