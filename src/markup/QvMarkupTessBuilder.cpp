/*
 * Writes the drawing of a markup as two arrays that grow side by side, words and float
 * coordinates. An entry is a code word, the number of its coordinates, and then its own words,
 * whose number is added to the code. So the points must come between BeginEntry and EndEntry, the
 * words after both, and one entry must end before the next begins. Blocks are a begin and an end
 * entry with others between them, linked by m_blocks. Concat and Flatten read another drawing
 * entry by entry and write it again through the same methods.
 */
#include "markup/QvMarkupTessBuilder.h"

#include <vector>

#include "markup/QvMarkupEnvironment.h"
#include "prc/graphics/QvVPicturePattern.h"
#include "prc/model/QvStepSession.h"
#include "text/QvFontKey.h"
#include "tessellation/data/QvTessDataIteratorMarkup.h"

// The parts of an entry

void QvMarkupTessBuilder::BeginEntry(unsigned int code) {
  m_entry = m_drawing.SizeWire().Add(code);
  m_entryCoord = m_drawing.Coords().GetSize();
}

void QvMarkupTessBuilder::AddPoints(std::initializer_list<QvgVector3d> points) {
  for (const QvgVector3d& point : points) {
    for (const double value : {point.x, point.y, point.z}) {
      m_drawing.Coords().Add(static_cast<float>(value));
    }
  }
}

// The count is the growth since BeginEntry: a triangle begun at coordinate 16 ends at 25 and
// writes 9.
void QvMarkupTessBuilder::EndEntry() {
  m_drawing.SizeWire().Add(m_drawing.Coords().GetSize() - m_entryCoord);
}

void QvMarkupTessBuilder::AddEntry(unsigned int kind, std::initializer_list<float> coords,
                                   std::initializer_list<unsigned int> words) {
  BeginEntry(kind + static_cast<unsigned int>(words.size()));
  for (const float coord : coords) m_drawing.Coords().Add(coord);
  EndEntry();
  for (const unsigned int word : words) m_drawing.SizeWire().Add(word);
}

// Single entries

void QvMarkupTessBuilder::AddCylinder(float baseRadius, float topRadius, float height) {
  AddEntry(kMarkupCylinder, {baseRadius, topRadius, height}, {});
}

void QvMarkupTessBuilder::AddPicture(unsigned int picture) {
  AddEntry(kMarkupPicture, {}, {picture});
}

void QvMarkupTessBuilder::AddPattern(unsigned int a, unsigned int b, unsigned int c,
                                     const QvSArray<QvTStructArray<QvgVector3d>>& loops) {
  // Three fixed words and one size per loop: loops of 3 and 4 points give 5 words and 21
  // coordinates. The points of all loops lie in one run, so the sizes at the end are what tells
  // the loops apart.
  BeginEntry(kMarkupPattern + 3 + loops.GetSize());
  for (const QvTStructArray<QvgVector3d>& loop : loops) {
    for (const QvgVector3d& point : loop) AddPoints({point});
  }
  EndEntry();
  for (const unsigned int word : {a, b, c}) m_drawing.SizeWire().Add(word);
  for (const QvTStructArray<QvgVector3d>& loop : loops) m_drawing.SizeWire().Add(loop.GetSize());
}

// A pattern that draws a symbol into a square around the origin, in the session's table.
static unsigned int stSymbolPattern(int shape) {
  constexpr double h = 0.5, s = 1.0 / 6;
  // The shape is the index, so place 0 stays empty. The range check below keeps other shapes,
  // negative ones too, out of the table.
  static const std::vector<std::vector<QvgVector3d>> lines[] = {
      {},
      {{{-h, 0, 0}, {h, 0, 0}}, {{0, -h, 0}, {0, h, 0}}},
      {{{-h, 0, 0}, {h, 0, 0}}, {{-h, h, 0}, {h, -h, 0}}, {{h, h, 0}, {-h, -h, 0}}},
      {{{-h, -h, 0}, {h, h, 0}}, {{-h, h, 0}, {h, -h, 0}}},
  };
  const QvPtr<QvMarkupTessData> drawing = new QvMarkupTessData;
  QvMarkupTessBuilder builder(*drawing);
  if (shape >= 1 && shape <= 3) {
    for (const std::vector<QvgVector3d>& line : lines[shape]) {
      builder.BeginPolyLine();
      for (const QvgVector3d& point : line) builder.AddPolyLinePoint(point);
      builder.EndPolyLine();
    }
  } else {
    builder.BeginPolygon();
    for (const QvgVector2d& point : {QvgVector2d(-h, s), {-h, -s}, {-s, -h}, {s, -h}, {h, -s},
                                     {h, s}, {s, h}, {-s, h}, {-h, s}}) {
      builder.AddPolygonPoint({point.x, point.y, 0});
    }
    builder.EndPolygon();
  }
  QvPtr<QvVPicturePattern> pattern;
  QvVPicturePattern::Create(drawing, {1, 1}, pattern);
  return thepStepSession->Patterns().Insert(pattern, nullptr);
}

void QvMarkupTessBuilder::SetSymbol(const QvgVector3d& position, int shape) {
  BeginEntry(kMarkupSymbol + 1);
  AddPoints({position});
  EndEntry();
  m_drawing.SizeWire().Add(stSymbolPattern(shape));
}

void QvMarkupTessBuilder::BeginText(const QvString& text, std::initializer_list<float> coords) {
  // The entry holds just the index of the text in the drawing's own list, which is why CopyEntry
  // has to shift it.
  AddEntry(kMarkupText, coords, {m_drawing.Texts().Add(text)});
}

void QvMarkupTessBuilder::SetColor(unsigned char red, unsigned char green, unsigned char blue) {
  const QvRgbColor color(red / 255.0f, green / 255.0f, blue / 255.0f);
  const unsigned int index = thepStepSession->RgbColors().StoreColor(color);
  // A color entry takes four words and no coordinates, so it is the last entry if it starts four
  // words before the end, and cutting the words at m_entry removes it whole. In an empty drawing 0
  // + 4 differs from 0, and codes[0] is not read.
  QvTArray<unsigned int>& codes = m_drawing.SizeWire();
  // A color that nothing was drawn with is replaced.
  if (m_entry + 4 == codes.GetSize() && codes[m_entry] == kMarkupColor + 2) codes.SetSize(m_entry);
  // Red lies in the lowest byte: 255, 128, 0 packs to 0x0080FF.
  AddEntry(kMarkupColor, {}, {static_cast<unsigned int>(red | green << 8 | blue << 16), index});
}

void QvMarkupTessBuilder::BeginFont(const QvFontKey& font) {
  AddEntry(kMarkupFont, {}, {static_cast<unsigned int>(font.FontFamilyIndex()), font.Packed()});
}

void QvMarkupTessBuilder::BeginLineWidth(float width) { AddEntry(kMarkupLineWidth, {width}, {}); }

// The same kind without a coordinate ends the width; a stipple ends likewise by an entry without a
// word.
void QvMarkupTessBuilder::EndLineWidth() { AddEntry(kMarkupLineWidth, {}, {}); }

void QvMarkupTessBuilder::BeginLineStipple(unsigned short pattern) {
  AddEntry(kMarkupLineStipple, {}, {pattern});
}

void QvMarkupTessBuilder::EndLineStipple() { AddEntry(kMarkupLineStipple, {}, {}); }

// Blocks

void QvMarkupTessBuilder::BeginMatrixMode(const QvMatrix& matrix) {
  BeginEntry(kMarkupMatrix);
  for (int i = 0; i < 16; ++i) m_drawing.Coords().Add(static_cast<float>(matrix[i]));
  EndEntry();
  // So far the begin entry counts its own 16 coordinates. End raises its counts to those of the
  // block: 4 words and 25 coordinates for a matrix around one triangle.
  m_blocks.Begin(kMarkupMatrix, m_entry, m_entryCoord);
}

void QvMarkupTessBuilder::BeginBlock(unsigned int kind, const QvgVector3d& position) {
  BeginEntry(kind);
  AddPoints({position});
  EndEntry();
  m_blocks.Begin(kind, m_entry, m_entryCoord);
}

void QvMarkupTessBuilder::EndBlock(unsigned int kind) {
  // This moves m_entry to the end entry, so it is m_blocks that has to remember where the block
  // began.
  AddEntry(kind, {}, {});
  m_blocks.End(m_drawing, kind, m_entry, m_entryCoord);
}

// Whole drawings

// `firstText`: where the texts of the entry's drawing start in this one's.
void QvMarkupTessBuilder::CopyEntry(const QvTessDataIteratorMarkup& entry, unsigned int firstText) {
  // Blocks go through their begin and end methods instead of being copied word by word, because
  // their counts are made anew and can differ after Flatten.
  const unsigned int kind = entry.Kind();
  if (kind == kMarkupMatrix && entry.IsBegin()) {
    BeginMatrixMode(entry.Matrix());
  } else if (QvIsMarkupBlock(kind)) {
    entry.IsBegin() ? BeginBlock(kind, entry.Point(0)) : EndBlock(kind);
  } else {
    BeginEntry(kind + entry.WordCount());
    for (unsigned int i = 0; i < entry.CoordCount(); ++i) m_drawing.Coords().Add(entry.Coord(i));
    EndEntry();
    for (unsigned int i = 0; i < entry.WordCount(); ++i) {
      // The first word of a text points into the drawing's own list: with three texts already
      // there, index 1 becomes 4.
      m_drawing.SizeWire().Add(entry.Word(i) + (kind == kMarkupText && i == 0 ? firstText : 0));
    }
  }
}

void QvMarkupTessBuilder::Concat(const QvMarkupTessData& other) {
  // Read before the append, or the indexes would be shifted by the new texts as well.
  const unsigned int firstText = m_drawing.Texts().GetSize();
  m_drawing.Texts().Append(other.Texts());
  QvTessDataIteratorMarkup entry(other);
  while (entry.Next()) CopyEntry(entry, firstText);
}

// The mantle of a cone or cylinder in four slices of eight triangles.
static void stAddMantle(QvMarkupTessBuilder& builder, const QvMarkupEnvironment& environment,
                        double baseRadius, double topRadius, double height) {
  constexpr int slices = 4;
  // The first direction is repeated at the end, so that side + 1 also works for the last side.
  const QvgVector2d around[] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}, {0, 1}};
  const auto corner = [&](int slice, int side) {
    const double radius = baseRadius + (topRadius - baseRadius) * slice / slices;
    return environment.TransformPoint(radius * around[side].x, radius * around[side].y,
                                      height * slice / slices);
  };
  builder.BeginTriangles();
  for (int slice = 0; slice < slices; ++slice) {
    for (int side = 0; side < 4; ++side) {
      const QvgVector3d lower = corner(slice, side), nextLower = corner(slice, side + 1);
      const QvgVector3d upper = corner(slice + 1, side), nextUpper = corner(slice + 1, side + 1);
      // Both triangles turn the same way, with normals pointing outward for a positive height and
      // a matrix that does not mirror.
      builder.AddTriangle(lower, upper, nextLower);
      builder.AddTriangle(upper, nextUpper, nextLower);
    }
  }
  builder.EndTriangles();
}

void QvMarkupTessBuilder::Flatten(const QvMarkupTessData& other, const QvMatrix& placement) {
  const unsigned int firstText = m_drawing.Texts().GetSize();
  m_drawing.Texts().Append(other.Texts());
  QvMarkupEnvironment environment;
  // The placement is the outermost matrix. Nested ones are multiplied onto it and act on the
  // points before it.
  environment.MultMatrix(placement);
  QvTessDataIteratorMarkup entry(other);
  while (entry.Next()) {
    switch (entry.Kind()) {
      case kMarkupMatrix:
        if (entry.IsBegin()) {
          // Keeps the outer product for the end entry, where the pop restores it. Neither entry is
          // written.
          environment.PushMatrix();
          environment.MultMatrix(entry.Matrix());
        } else {
          environment.PopMatrix();
        }
        break;
      case kMarkupCylinder:
        stAddMantle(*this, environment, entry.Coord(0), entry.Coord(1), entry.Coord(2));
        break;
      case kMarkupPolyLine:
      case kMarkupTriangles:
      case kMarkupPoints:
      case kMarkupPolygon:
        BeginEntry(entry.Kind());
        for (unsigned int i = 0; i < entry.PointCount(); ++i) {
          AddPoints({environment.TransformPoint(entry.Point(i))});
        }
        EndEntry();
        break;
      case kMarkupFaceView:
      case kMarkupFrameDraw:
      case kMarkupFixedSize:
      case kMarkupSymbol:
      case kMarkupColor:
      case kMarkupLineStipple:
      case kMarkupLineWidth:
      case kMarkupFont:
      case kMarkupText:
        // The blocks among these keep their anchor points as they were; points drawn inside them
        // are still transformed above.
        CopyEntry(entry, firstText);
    }
  }
}
