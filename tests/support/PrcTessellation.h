#pragma once

#include "tests/support/PrcRecord.h"

// What is drawn: triangles, wires and the strokes of notes.

/// Colours of three or four bytes, one for each vertex in the order of the triangles.
using PrcVertexColors = std::vector<std::vector<unsigned char>>;

/// The part of a mesh that belongs to one face.
struct PrcFace : PrcRecord {
  PrcFace() : PrcRecord(174) {}
  std::vector<unsigned> styles;  // from 1 in the order of the file's styles
  unsigned startOfWires = 0;
  std::vector<unsigned> wireSizes;
  unsigned usedEntities = 0x0002;  // plain triangles
  unsigned startOfTriangles = 0;
  std::vector<unsigned> triangleSizes;
  unsigned textureCoordinates = 0;  // for each vertex
  PrcVertexColors colors;
  unsigned behaviour = 1;  // stored only with styles
  void WriteBody(PrcWriter& out) const override;
};

/// Triangles and their wires.  The indices count the single values of the lists, not the points.
struct PrcTriangles : PrcRecord {
  PrcTriangles() : PrcRecord(172) {}
  bool calculated = false;
  std::vector<double> coordinates;
  bool hasFaces = false;
  bool hasLoops = false;
  bool recalculateNormals = false;
  unsigned char recalculationFlags = 0;
  double creaseAngle = 0;
  std::vector<double> normals;
  std::vector<unsigned> wireIndices;
  std::vector<unsigned> triangleIndices;
  PrcRecords faces;
  std::vector<double> textureCoordinates;
  void WriteBody(PrcWriter& out) const override;
};

/// Wires without a body.
struct PrcWires : PrcRecord {
  PrcWires() : PrcRecord(175) {}
  bool calculated = false;
  std::vector<double> coordinates;
  std::vector<unsigned> indices;  // each wire: its number of points with flags, then the points
  bool colorPerSegment = false;
  PrcVertexColors colors;
  void WriteBody(PrcWriter& out) const override;
};

/// The strokes and texts of a note, drawn one after the other:
///
///     PrcDrawing drawing;
///     drawing.Color(red);
///     drawing.Polyline({{0, 0, 0}, {10, 0, 0}});
///     drawing.Text("M8", 12, 4);
struct PrcDrawing : PrcRecord {
  PrcDrawing() : PrcRecord(176) {}
  bool calculated = false;
  std::vector<double> coordinates;
  std::vector<unsigned> words;  // what to draw; each entry takes its coordinates in turn
  std::vector<PrcText> texts;
  PrcText label;
  unsigned behaviour = 0;

  void Polyline(const std::vector<PrcPoint>& points) { Add(0, points); }
  void Triangles(const std::vector<PrcPoint>& corners) { Add(0x04400000, corners); }
  void Polygon(const std::vector<PrcPoint>& points) { Add(0x06000000, points); }
  void Points(const std::vector<PrcPoint>& points) { Add(0x05E00000, points); }
  void Text(const char* text, double width, double height);
  void Symbol(const PrcPoint& position, unsigned fill);

  // For what follows.  Colours, styles and fonts are named by number; 0 ends a style or width.
  void Color(unsigned color);
  void Style(unsigned style);
  void Font(unsigned key);
  void LineWidth(double width);

  /// What `inside` draws, placed by a matrix, or facing the viewer at a point.
  void Placed(const std::array<double, 16>& matrix, const std::function<void()>& inside);
  void FacingViewer(const PrcPoint& point, const std::function<void()>& inside);

  void WriteBody(PrcWriter& out) const override;

 private:
  void Add(unsigned word, const std::vector<PrcPoint>& points);
  void AddBlock(unsigned word, const std::vector<double>& values,
                const std::function<void()>& inside);
  unsigned m_longerInMemory = 0;
};

/// The normal of a triangle, towards the side from which its corners turn left, or zero.
PrcPoint PrcNormal(const PrcPoint& a, const PrcPoint& b, const PrcPoint& c);

/// The triangles over `points`, three numbers from 0 for each, as one face in a style.  Each
/// triangle has its own normal.
PrcTriangles PrcTriangleList(const std::vector<PrcPoint>& points,
                             const std::vector<std::array<unsigned, 3>>& triangles,
                             unsigned style = 0);
