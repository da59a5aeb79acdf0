#pragma once

#include <vector>

#include "text/KZDYXText.h"

/// Draws a text as triangles, with a font of yx_Fonts.h:
///
///     yx_RenderRequest request;
///     request.handle = yx_GetVectorFont(L"DejaVuSans", request.size = 12);
///     yx_Mesh mesh;
///     yx_Render(request, L"12.5", &mesh);

/// y runs upwards from the base line, x from the start of the text.  Without a box an em is 5 *
/// size long.
struct yx_Mesh {
  std::vector<yx_Point2D> points;
  std::vector<int> indices;         // three for each triangle
  // Of each character, when there are several:
  std::vector<float> rightEdges;    // before the text was fitted to its box; -99999 for a blank
  std::vector<int> triangleStarts;  // its first triangle
};

struct yx_RenderRequest {
  enum Decoration { kUnderline = 1, kOverline = 2, kStrikeOut = 4 };
  int size = 0;
  int decorations = 0;
  /// With both above 0, the text is as wide as the box.  A capital is as high, or lower in
  /// proportion to a size below 12.
  float boxWidth = -1, boxHeight = -1;
  float scale = 1;              // counts in a box and above 1
  bool answersAdvance = false;  // rather than the height
  int handle = -1;
};

/// Without a mesh it only measures, and answers how far the text reaches above the base line.  With
/// one, only the advance is of use as an answer.  What an import draws beyond kMaxDrawnCharacters
/// stays empty.
float yx_Render(const yx_RenderRequest& request, const wchar_t* text, yx_Mesh* mesh);
/// Whether there was any of that.
bool yx_HasLeftOut();

/// The contours of a text's first 512 characters, five times as fine as they are drawn; see
/// KZDYXText::GetTextVectors.
bool yx_GetContours(const yx_RenderRequest& request, const wchar_t* text,
                    std::vector<double>& coordinates, std::vector<unsigned int>& starts);

/// Gives KZDYXText its outlines.  `context` is a yx_OutlineContext, or null for the safe fonts.
unsigned int MyTextOutlineHandler(const wchar_t* text, const wchar_t* directory,
                                  const double*& points, const unsigned short*& kinds,
                                  void* context);
