/*
 * Writes triangles, wires and drawings field by field, in a fixed order that depends on the file
 * version in places, and closes each body with NewData. A drawing is first collected in two
 * parallel lists: words say what to draw and how many numbers it takes, and coordinates hold those
 * numbers. Both must grow in the same order, because a word does not say where its numbers lie.
 */
#include "tests/support/PrcTessellation.h"

#include <cmath>

namespace {

constexpr unsigned kSymbol = 0x05200001;

void WriteDoubles(PrcWriter& out, const std::vector<double>& values) {
  out.UInt(values.size());
  out.Doubles(values);
}

void WriteCoordinates(PrcWriter& out, bool calculated, const std::vector<double>& coordinates) {
  out.Bit(calculated);
  WriteDoubles(out, coordinates);
  out.NewData(171);
}

// The first colour goes out whole. A later one starts with a bit that tells whether it repeats the
// one before, so red, red, blue become red, 1, 0, blue. The number of components is not stored
// here; callers announce it from the first colour, so all must have the same length.
void WriteColors(PrcWriter& out, const PrcVertexColors& colors) {
  for (std::size_t i = 0; i < colors.size(); ++i) {
    if (i > 0) {
      const bool repeated = colors[i] == colors[i - 1];
      out.Bit(repeated);
      if (repeated) continue;
    }
    for (const unsigned char component : colors[i]) out.Char(component);
  }
}

}  // namespace

PrcPoint PrcNormal(const PrcPoint& a, const PrcPoint& b, const PrcPoint& c) {
  const PrcPoint u = {b[0] - a[0], b[1] - a[1], b[2] - a[2]};
  const PrcPoint v = {c[0] - a[0], c[1] - a[1], c[2] - a[2]};
  const PrcPoint n = {u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2],
                      u[0] * v[1] - u[1] * v[0]};
  const double length = std::sqrt(n[0] * n[0] + n[1] * n[1] + n[2] * n[2]);
  // Corners on one line have no normal, and a division by zero would put NaN into the list.
  if (length == 0) return {0, 0, 0};
  return {n[0] / length, n[1] / length, n[2] / length};
}

void PrcFace::WriteBody(PrcWriter& out) const {
  out.UInts(styles);
  out.UInt(startOfWires);
  out.UInts(wireSizes);
  out.UInt(usedEntities);
  out.UInt(startOfTriangles);
  out.UInts(triangleSizes);
  out.UInt(textureCoordinates);
  out.Bit(!colors.empty());
  if (!colors.empty()) {
    out.Bit(colors.front().size() == 4);
    out.Bit(false);  // the packed form, which no reader takes
    WriteColors(out, colors);
  }
  if (!styles.empty()) out.UInt(behaviour);
  out.NewData(174);
}

void PrcTriangles::WriteBody(PrcWriter& out) const {
  WriteCoordinates(out, calculated, coordinates);
  out.Bit(hasFaces);
  if (out.Version() > 7038) out.Bit(hasLoops);
  // A file of version 7046 has the bit for loops but not the one for recalculation; it stores the
  // crease angle near the end instead.
  if (out.Version() > 7046) {
    out.Bit(recalculateNormals);
    if (recalculateNormals) {
      out.Char(recalculationFlags);
      out.Double(creaseAngle);
    }
  }
  WriteDoubles(out, normals);
  out.UInts(wireIndices);
  out.UInts(triangleIndices);
  faces.Write(out);
  WriteDoubles(out, textureCoordinates);
  if (out.Version() <= 7046) out.Double(creaseAngle);
  out.NewData(172);
}

void PrcWires::WriteBody(PrcWriter& out) const {
  WriteCoordinates(out, calculated, coordinates);
  out.UInts(indices);
  out.Bit(!colors.empty());
  if (!colors.empty()) {
    out.Bit(colors.front().size() == 4);
    out.Bit(colorPerSegment);
    out.Bit(false);
    WriteColors(out, colors);
  }
  out.NewData(175);
}

// The second word counts numbers, not points: a line between two points has 6.
void PrcDrawing::Add(unsigned word, const std::vector<PrcPoint>& points) {
  words.push_back(word);
  words.push_back(3 * points.size());
  for (const PrcPoint& point : points) {
    coordinates.insert(coordinates.end(), point.begin(), point.end());
  }
}

void PrcDrawing::Text(const char* text, double width, double height) {
  // The size is read before the text is added, so it is the new text's index from 0. The 2 stands
  // for width and height.
  words.insert(words.end(), {0x05C00001, 2, static_cast<unsigned>(texts.size())});
  coordinates.insert(coordinates.end(), {width, height});
  texts.push_back(text);
}

// A fill of 0 wraps round to the largest unsigned number, which WriteBody passes on as a signed
// one, -1.
void PrcDrawing::Symbol(const PrcPoint& position, unsigned fill) {
  Add(kSymbol, {position});
  words.push_back(fill - 1);  // counted from 0 here, as colours are
}

void PrcDrawing::Color(unsigned color) {
  words.insert(words.end(), {0x05600001, 0, color - 1});
  ++m_longerInMemory;
}

void PrcDrawing::Style(unsigned style) {
  words.insert(words.end(), {style == 0 ? 0x05800000u : 0x05800001u, 0});
  if (style != 0) words.push_back(style);
}

void PrcDrawing::Font(unsigned key) {
  words.insert(words.end(), {0x05A00001, 0, key});
  ++m_longerInMemory;
}

void PrcDrawing::LineWidth(double width) {
  words.insert(words.end(), {0x06200000, width == 0 ? 0u : 1u});
  if (width != 0) coordinates.push_back(width);
}

void PrcDrawing::Placed(const std::array<double, 16>& matrix, const std::function<void()>& inside) {
  AddBlock(0x08000000, {matrix.begin(), matrix.end()}, inside);
}

void PrcDrawing::FacingViewer(const PrcPoint& point, const std::function<void()>& inside) {
  AddBlock(0x04C00000, {point.begin(), point.end()}, inside);
}

// The start of a block tells its length, so that readers can step over it.  They do so in memory,
// where colours and fonts take a word more than in the file.
void PrcDrawing::AddBlock(unsigned word, const std::vector<double>& values,
                          const std::function<void()>& inside) {
  // Positions are kept as indices, since the lists may move as they grow inside the block.
  const std::size_t start = words.size();
  const std::size_t firstValue = coordinates.size();
  const unsigned longerBefore = m_longerInMemory;
  words.insert(words.end(), {word, 0});
  coordinates.insert(coordinates.end(), values.begin(), values.end());
  inside();
  // The length is added to the opening word and leaves out the closing pair. A block with one
  // colour has 2 + 3 words and one more in memory: 6. Taking the difference of the counter keeps
  // earlier colours out of it.
  words[start] += words.size() - start + m_longerInMemory - longerBefore;
  // The block's own values count too: a matrix round a line of two points gives 16 + 6 = 22.
  words[start + 1] = coordinates.size() - firstValue;
  words.insert(words.end(), {word, 0});
}

void PrcDrawing::WriteBody(PrcWriter& out) const {
  WriteCoordinates(out, calculated, coordinates);
  out.UInt(words.size());
  for (std::size_t i = 0; i < words.size(); ++i) {
    // The fill stands two words after the start of its symbol, past the count of numbers.
    if (i >= 2 && words[i - 2] == kSymbol) {
      out.Int(words[i]);  // the one number with a sign
    } else {
      out.UInt(words[i]);
    }
  }
  out.UInt(texts.size());
  for (const PrcText& text : texts) out.Text(text);
  out.Text(label);
  out.Char(behaviour);
  out.NewData(176);
}

PrcTriangles PrcTriangleList(const std::vector<PrcPoint>& points,
                             const std::vector<std::array<unsigned, 3>>& triangles,
                             unsigned style) {
  PrcTriangles mesh;
  for (const PrcPoint& point : points) {
    mesh.coordinates.insert(mesh.coordinates.end(), point.begin(), point.end());
  }
  for (const auto& t : triangles) {
    const PrcPoint normal = PrcNormal(points.at(t[0]), points.at(t[1]), points.at(t[2]));
    const unsigned normalIndex = mesh.normals.size();
    mesh.normals.insert(mesh.normals.end(), normal.begin(), normal.end());
    for (const unsigned point : t) {
      mesh.triangleIndices.push_back(normalIndex);
      mesh.triangleIndices.push_back(3 * point);
    }
  }
  PrcFace& face = mesh.faces.Add<PrcFace>();
  if (style != 0) face.styles = {style};
  face.triangleSizes = {static_cast<unsigned>(triangles.size())};
  return mesh;
}
