#pragma once

#include <initializer_list>

#include "foundation/QvArrays.h"
#include "foundation/QvgVector.h"
#include "tessellation/data/QvMarkupTessData.h"

class QvFontKey;
class QvMatrix;
class QvTessDataIteratorMarkup;

/// Adds entries to the drawing of a markup.
///
///     const QvPtr<QvMarkupTessData> drawing = new QvMarkupTessData;
///     QvMarkupTessBuilder builder(*drawing);
///     builder.SetColor(255, 0, 0);
///     builder.BeginPolyLine();
///     builder.AddPolyLinePoint({0, 0, 0});
///     builder.AddPolyLinePoint({10, 0, 0});
///     builder.EndPolyLine();
class QvMarkupTessBuilder {
 public:
  explicit QvMarkupTessBuilder(QvMarkupTessData& drawing) : m_drawing(drawing) {}

  // Lines, points and faces: a begin, what belongs to it, and the end.
  void BeginPolyLine() { BeginEntry(kMarkupPolyLine); }
  /// Answers where its coordinates begin.
  unsigned int AddPolyLinePoint(const QvgVector3d& point) {
    AddPoints({point});
    return m_drawing.Coords().GetSize() - 3;
  }
  void EndPolyLine() { EndEntry(); }
  void BeginPoints() { BeginEntry(kMarkupPoints); }
  void AddPoint(const QvgVector3d& point) { AddPoints({point}); }
  void EndPoints() { EndEntry(); }
  void BeginPolygon() { BeginEntry(kMarkupPolygon); }
  void AddPolygonPoint(const QvgVector3d& point) { AddPoints({point}); }
  void EndPolygon() { EndEntry(); }
  void BeginTriangles() { BeginEntry(kMarkupTriangles); }
  void AddTriangle(const QvgVector3d& a, const QvgVector3d& b, const QvgVector3d& c) {
    AddPoints({a, b, c});
  }
  void EndTriangles() { EndEntry(); }
  void BeginQuads() { BeginEntry(kMarkupQuads); }
  void AddQuad(const QvgVector3d& a, const QvgVector3d& b, const QvgVector3d& c,
               const QvgVector3d& d) {
    AddPoints({a, b, c, d});
  }
  void EndQuads() { EndEntry(); }

  // Single entries.  Pictures are those of the session.
  void AddCylinder(float baseRadius, float topRadius, float height);
  void AddPicture(unsigned int picture);
  void AddPattern(unsigned int a, unsigned int b, unsigned int c,
                  const QvSArray<QvTStructArray<QvgVector3d>>& loops);
  /// Shape 1 is a plus, 2 an asterisk, 3 a cross; any other one is a dot.
  void SetSymbol(const QvgVector3d& position, int shape);
  /// `coords`: the width and the height of the text's box, or nothing.
  void BeginText(const QvString& text, std::initializer_list<float> coords = {});

  // What holds for the entries that follow.
  void SetColor(unsigned char red, unsigned char green, unsigned char blue);
  void BeginFont(const QvFontKey& font);
  void BeginLineWidth(float width);
  void EndLineWidth();
  void BeginLineStipple(unsigned short pattern);
  void EndLineStipple();

  // Blocks, which may nest.
  void BeginMatrixMode(const QvMatrix& matrix);
  void EndMatrixMode() { EndBlock(kMarkupMatrix); }
  void BeginFaceView(const QvgVector3d& position) { BeginBlock(kMarkupFaceView, position); }
  void EndFaceView() { EndBlock(kMarkupFaceView); }
  void BeginFrameDraw(const QvgVector3d& position) { BeginBlock(kMarkupFrameDraw, position); }
  void EndFrameDraw() { EndBlock(kMarkupFrameDraw); }
  void BeginFixedSize(const QvgVector3d& position) { BeginBlock(kMarkupFixedSize, position); }
  void EndFixedSize() { EndBlock(kMarkupFixedSize); }

  /// Adds a whole drawing.
  void Concat(const QvMarkupTessData& other);
  /// Adds a whole drawing with its points in their places, so that no matrix is left.  Cylinders
  /// become triangles; quads, patterns and pictures are left out.
  void Flatten(const QvMarkupTessData& other, const QvMatrix& placement);

 private:
  void BeginEntry(unsigned int code);
  void AddPoints(std::initializer_list<QvgVector3d> points);
  void EndEntry();
  void AddEntry(unsigned int kind, std::initializer_list<float> coords,
                std::initializer_list<unsigned int> words);
  void BeginBlock(unsigned int kind, const QvgVector3d& position);
  void EndBlock(unsigned int kind);
  void CopyEntry(const QvTessDataIteratorMarkup& entry, unsigned int firstText);

  QvMarkupTessData& m_drawing;
  unsigned int m_entry = 0;       // the place of the last entry's code word
  unsigned int m_entryCoord = 0;  // and of its first coordinate
  QvMarkupTessBlocks m_blocks;
};
