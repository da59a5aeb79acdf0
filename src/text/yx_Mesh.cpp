/*
 * Turns texts into triangles or contours by way of KZDYXText, which gets its outlines from
 * MyTextOutlineHandler through sYXTextStatics. DrawCharacter has a character cut into triangles
 * once for a font record and keeps them there at an em of 1. yx_Render scales these pieces, lines
 * them up, adds the bars and fits the whole to a box, while yx_GetContours passes that store by
 * and has the text outlined anew. The fonts, the outline buffer and the count of drawn characters
 * are shared through theFonts.
 */
#include "text/yx_Mesh.h"

#include <algorithm>

#include "foundation/QvLimits.h"
#include "foundation/QvScopedValue.h"
#include "text/yx_FontState.h"

namespace {

// Outlines are made this much larger than the size asks for, since curves are cut to within 1.
const float kOversampling = 5;

struct yx_OutlineContext {
  TransFontDict* font;
  float size;  // of an em in the outline
};

void AddDecorationQuad(yx_Mesh& mesh, float y, float height, float width) {
  const int p = static_cast<int>(mesh.points.size());
  mesh.points.insert(mesh.points.end(), {{0, y}, {width, y}, {width, y + height}, {0, y + height}});
  mesh.indices.insert(mesh.indices.end(), {p, p + 1, p + 2, p, p + 2, p + 3});
}

// y runs downwards here, as in the outlines.
void stDecorate(TransFontDict& font, int decorations, float em, float width, yx_Mesh& mesh) {
  const CYXFontMetrics metrics = font.font.GetMetrics();
  const float thickness = metrics.underlineThickness * em;
  if (decorations & yx_RenderRequest::kUnderline) {
    AddDecorationQuad(mesh, metrics.underlinePosition * em, thickness, width);
  }
  if (decorations & yx_RenderRequest::kOverline) {
    // Above the base line y is negative, so the bar hangs down from the ascent by its thickness.
    AddDecorationQuad(mesh, -metrics.ascent * em, thickness, width);
  }
  if (decorations & yx_RenderRequest::kStrikeOut) {
    AddDecorationQuad(mesh, -ReferenceHeight(font) * em / 2, thickness, width);
  }
}

}  // namespace

// The arrays belong to theFonts->outline, which the next call overwrites, so the caller has to be
// done with them by then.
unsigned int MyTextOutlineHandler(const wchar_t* text, const wchar_t*, const double*& points,
                                  const unsigned short*& kinds, void* context) {
  if (!theFonts || !text) return 0;
  yx_OutlineContext drawing{&theFonts->anyFont, kOversampling * theFonts->anyFont.size};
  if (context) drawing = *static_cast<yx_OutlineContext*>(context);

  CYXPath& outline = theFonts->outline;
  outline = {};
  float x = 0;
  for (int i = 0; i < 512 && text[i]; ++i) {
    const PMICacheNode& character = FindCharacter(*drawing.font, text[i]);
    const std::size_t first = outline.kinds.size();
    character.font.GetOutline(character.glyph, drawing.size, x, outline);
    // A blank adds nothing to the outline, and then there is no entry to mark.
    if (first < outline.kinds.size()) outline.kinds[first] |= kCharacterStart;
    x += character.advance * drawing.size;
  }
  if (outline.kinds.empty()) return 0;
  points = outline.points.data();
  kinds = outline.kinds.data();
  return static_cast<unsigned int>(outline.kinds.size());
}

// Points are kept divided by the em they were cut at, so that they serve a request of whatever
// scale: at font size 12 the em is 60, and 30 is stored as 0.5. A character without an outline is
// marked as drawn too, and is not tried again.
const PMICacheNode& DrawCharacter(TransFontDict& font, wchar_t character) {
  PMICacheNode& node = FindCharacter(font, character);
  if (node.isDrawn) return node;

  // Nobody sees finer curves than those of size 100.
  yx_OutlineContext context{&font, kOversampling * std::clamp(font.size, 1, 100)};
  // The handler looks the same character up again while `node` is in use, so FindCharacter must
  // not move its nodes. `context` has to outlive `query`, hence the order of the two.
  const QvScopedValue query(sYXTextStatics, KZDYXTextStatics{MyTextOutlineHandler, &context});
  const wchar_t text[] = {character, 0};
  KZDYXText::GenerateYXTriListFromString(text, node.points, node.indices);
  for (yx_Point2D& p : node.points) p = {p.x / context.size, p.y / context.size};
  node.isDrawn = true;
  return node;
}

float yx_Render(const yx_RenderRequest& request, const wchar_t* text, yx_Mesh* mesh) {
  TransFontDict* font = GetVectorFontRecord(request.handle);
  // The mesh stays as it was here, whereas a text of blanks replaces it with an empty one.
  if (!font || !text) return 0;
  const bool isFitted = request.boxWidth > 0 && request.boxHeight > 0;
  const float em = kOversampling * request.size * (isFitted ? std::max(request.scale, 1.0f) : 1.0f);

  yx_Mesh drawn;
  float x = 0;
  int capHeight = 0;  // the highest, where a safe font helps out
  const wchar_t* c = text;
  // The count runs on from call to call, and includes measuring and characters whose triangles are
  // already stored.
  for (; *c && theFonts->drawnCharacters < kMaxDrawnCharacters; ++c) {
    ++theFonts->drawnCharacters;
    const PMICacheNode& character = DrawCharacter(*font, *c);
    const int first = static_cast<int>(drawn.points.size());
    float right = -99999;
    drawn.triangleStarts.push_back(static_cast<int>(drawn.indices.size() / 3));
    for (const yx_Point2D& p : character.points) {
      drawn.points.push_back({x + p.x * em, p.y * em});
      right = std::max(right, drawn.points.back().x);
    }
    for (int index : character.indices) drawn.indices.push_back(first + index);
    drawn.rightEdges.push_back(right);
    x += character.advance * em;
    capHeight = std::max(capHeight, character.font.GetMetrics().capHeight);
  }
  theFonts->hasLeftOut |= *c != 0;
  if (drawn.triangleStarts.size() < 2) {
    drawn.triangleStarts.clear();
    drawn.rightEdges.clear();
  }
  if (drawn.points.empty()) {
    drawn = {};
  } else {
    // The bars come after the letters, so that the triangle starts still hold, and before the
    // fitting, so that they stretch with the text.
    stDecorate(*font, request.decorations, em, x, drawn);
  }

  if (!mesh) {
    float advance = 0, height = 0;
    for (const yx_Point2D& p : drawn.points) {
      advance = std::max(advance, p.x);
      height = std::min(height, p.y);
    }
    return request.answersAdvance ? advance : -height / kOversampling;
  }

  const float advance = x / kOversampling;
  // Files make boxes as high as the ascent of the font, a quarter higher than a capital, and reckon
  // with letters that fill them at size 12 and are smaller in proportion below: those of size 10
  // come out as they should.  Larger ones would run into the lines above, so they fill their box.
  const float height = capHeight * 0.001f * std::max(em / kOversampling, 12.0f);
  // Takes the oversampling back. With capitals of 0.729 em at size 10, height is 0.729 * 12 =
  // 8.748, and in a box 9 high a capital of 36.45 ends up 36.45 / 5 * 9 / 8.748 = 7.5 high. An
  // advance or height of 0 cannot be divided by, so that direction is only scaled back.
  const float unit = 1 / kOversampling;
  const float scaleX = !isFitted ? 1 : advance == 0 ? unit : unit * request.boxWidth / advance;
  const float scaleY = !isFitted ? 1 : height == 0 ? unit : unit * request.boxHeight / height;
  for (yx_Point2D& p : drawn.points) p = {p.x * scaleX, -p.y * scaleY};
  *mesh = std::move(drawn);
  return request.answersAdvance ? advance : -height / kOversampling;
}

bool yx_HasLeftOut() { return theFonts && theFonts->hasLeftOut; }

bool yx_GetContours(const yx_RenderRequest& request, const wchar_t* text,
                    std::vector<double>& coordinates, std::vector<unsigned int>& starts) {
  TransFontDict* font = GetVectorFontRecord(request.handle);
  if (!font || !text) return false;
  // Unlike in yx_Render, the scale counts without a box too. Size 12 at scale 1 gives an em of 5 *
  // 5 * 12 = 300.
  yx_OutlineContext context{font, 5 * kOversampling * request.size * std::max(request.scale, 1.0f)};
  const QvScopedValue query(sYXTextStatics, KZDYXTextStatics{MyTextOutlineHandler, &context});
  return KZDYXText::GetTextVectors(text, nullptr, coordinates, starts);
}
