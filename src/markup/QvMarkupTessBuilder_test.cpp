/*
 * Compares the raw words and the number of coordinates that the builder writes, and then checks
 * the two ways of taking over a whole drawing. The table test builds each case into a fresh
 * drawing and copies that with Concat, so one row covers both writing and reading. Flatten is
 * checked against matrix products made by another library and against the known size of a
 * cylinder's mantle.
 */
#include "markup/QvMarkupTessBuilder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <gp_GTrsf.hxx>
#include <vector>

#include "foundation/QvMatrix.h"
#include "prc/model/QvStepSession.h"
#include "text/QvFontKey.h"
#include "tessellation/data/QvTessDataIteratorMarkup.h"
#include "tests/support/TestSession.h"

namespace {

using Words = std::vector<unsigned int>;

Words WordsOf(const QvMarkupTessData& drawing) {
  return Words(drawing.SizeWire().begin(), drawing.SizeWire().end());
}

const QvgVector3d a(0, 0, 0), b(1, 0, 0), c(1, 1, 0), d(0, 1, 0);

}  // namespace

class QvMarkupTessBuilderTest : public testing::Test {
 protected:
  // The builder reaches its color and pattern tables through thepStepSession, so a session has to
  // live as long as the test. googletest makes a new fixture, and so a new TestSession, for each
  // test.
  const TestSession m_session;
};

TEST_F(QvMarkupTessBuilderTest, WritesTheWordsOfEachEntry) {
  // Stored beforehand to learn its index; SetColor stores the same color later and must get the
  // same one.
  const unsigned int blue = thepStepSession->RgbColors().StoreColor(QvRgbColor(0, 0, 1));
  QvTStructArray<QvgVector3d> loop;
  for (const QvgVector3d& point : {a, b, c}) loop.Add(point);
  QvSArray<QvTStructArray<QvgVector3d>> loops;
  loops.Add(loop);
  // `loops` holds a copy by now, so the fourth point reaches just the second loop and the sizes
  // are 3 and 4.
  loop.Add(d);
  loops.Add(loop);
  QvFontKey font(3, 1, 0x1002);
  // As a signed char 0x81 is negative. The packed word 0x01002F81 shows that its sign must not
  // spill into the higher bits.
  font.SetAttributes(static_cast<signed char>(0x81));

  using Builder = QvMarkupTessBuilder;
  const struct {
    const char* what;
    std::function<void(Builder&)> build;
    Words words;
    unsigned int coords;
  } cases[] = {
      {"a line",
       [](Builder& to) {
         to.BeginPolyLine();
         to.AddPolyLinePoint(a);
         to.AddPolyLinePoint(b);
         to.EndPolyLine();
       },
       {0, 6}, 6},
      {"a placed triangle",
       [](Builder& to) {
         to.BeginMatrixMode(QvMatrix());
         to.BeginTriangles();
         to.AddTriangle(a, b, c);
         to.EndTriangles();
         // The begin entry counts up to and including this end: 4 words, and 16 + 9 = 25
         // coordinates.
         to.EndMatrixMode();
       },
       {0x08000004, 25, 0x04400000, 9, 0x08000000, 0}, 25},
      {"blocks in blocks, also of the same kind",
       [](Builder& to) {
         // A begin entry counts the words after its own two. Of the 16 words the outermost covers
         // 14, and its 12 coordinates are the four anchor points.
         to.BeginFaceView(a);
         to.BeginFrameDraw(b);
         to.BeginFixedSize(c);
         to.BeginFixedSize(d);
         to.EndFixedSize();
         to.EndFixedSize();
         to.EndFrameDraw();
         to.EndFaceView();
       },
       {0x04C0000E, 12, 0x04E0000A, 9, 0x05000006, 6, 0x05000002, 3, 0x05000000, 0, 0x05000000, 0,
        0x04E00000, 0, 0x04C00000, 0},
       12},
      {"quads, points, a polygon",
       [](Builder& to) {
         to.BeginQuads();
         to.AddQuad(a, b, c, d);
         to.EndQuads();
         to.BeginPoints();
         to.AddPoint(a);
         to.EndPoints();
         to.BeginPolygon();
         for (const QvgVector3d& point : {a, b, c}) to.AddPolygonPoint(point);
         to.EndPolygon();
       },
       {0x04600000, 12, 0x05E00000, 3, 0x06000000, 9}, 24},
      {"a pattern", [&](Builder& to) { to.AddPattern(7, 8, 9, loops); },
       {0x04000005, 21, 7, 8, 9, 3, 4}, 21},
      {"a picture, a symbol, a cylinder",
       [](Builder& to) {
         to.AddPicture(5);
         to.SetSymbol(c, 1);
         to.SetSymbol(c, 3);
         // Repeats the first symbol and gets pattern 0 again, so equal patterns share one index.
         to.SetSymbol(c, 1);
         to.AddCylinder(1, 2, 3);
       },
       {0x04200001, 0, 5, 0x05200001, 3, 0, 0x05200001, 3, 1, 0x05200001, 3, 0, 0x05400000, 3}, 12},
      {"the last of two colors in a row",
       [](Builder& to) {
         to.SetColor(255, 0, 0);
         // Nothing was drawn in red, so its four words give way to these.
         to.SetColor(0, 0, 255);
       },
       {0x05600002, 0, 0xFF0000, blue}, 0},
      {"lines of all sorts",
       [](Builder& to) {
         to.BeginLineWidth(0.5f);
         to.EndLineWidth();
         to.BeginLineStipple(4);
         to.EndLineStipple();
       },
       {0x06200000, 1, 0x06200000, 0, 0x05800001, 0, 4, 0x05800000, 0}, 1},
      {"texts",
       [&](Builder& to) {
         to.BeginFont(font);
         to.BeginText(L"M8");
         to.BeginText(L"M10", {4, 12});
       },
       {0x05A00002, 0, 3, 0x01002F81, 0x05C00001, 0, 0, 0x05C00001, 2, 1}, 2},
  };
  for (const auto& entry : cases) {
    SCOPED_TRACE(entry.what);
    QvMarkupTessData drawing;
    QvMarkupTessBuilder builder(drawing);
    entry.build(builder);
    EXPECT_EQ(entry.words, WordsOf(drawing));
    EXPECT_EQ(entry.coords, drawing.Coords().GetSize());

    QvMarkupTessData copy;
    // Into an empty drawing the texts shift by 0, so the copy must match word for word.
    QvMarkupTessBuilder(copy).Concat(drawing);
    EXPECT_EQ(entry.words, WordsOf(copy));
    EXPECT_EQ(drawing.Coords(), copy.Coords());
    copy.CheckConsistencyAtReading();
    EXPECT_EQ(entry.words, WordsOf(copy)) << "it is consistent";
  }
}

TEST_F(QvMarkupTessBuilderTest, JoinsDrawingsWithTheirTexts) {
  QvMarkupTessData drawing, other;
  QvMarkupTessBuilder builder(drawing), otherBuilder(other);
  for (const wchar_t* text : {L"a", L"b", L"c"}) builder.BeginText(text);
  for (const wchar_t* text : {L"d", L"e"}) otherBuilder.BeginText(text);
  builder.Concat(other);
  ASSERT_EQ(5u, drawing.Texts().GetSize());
  EXPECT_STREQ(L"e", drawing.Texts()[4]);
  // A text entry takes three words, so the indexes of the fourth and fifth are at 11 and 14. The 0
  // and 1 of the other drawing became 3 and 4.
  EXPECT_EQ(3u, drawing.SizeWire()[11]);
  EXPECT_EQ(4u, drawing.SizeWire()[14]);
}

TEST_F(QvMarkupTessBuilderTest, PutsThePointsOfNestedBlocksInTheirPlaces) {
  QvMatrix turned, sheared;
  turned.Rotation(20, 30, 40, /*degrees=*/true);
  turned.SetTranslation(1, 2, 3);
  // A shear and unequal scales do not commute with a rotation, so a product in the wrong order
  // gives another point.
  sheared[4] = 0.5;
  sheared.SetTransfoScale(2, 3, 4);
  QvMatrix placement;
  placement.SetTranslation(10, 0, 0);

  QvMarkupTessData drawing;
  QvMarkupTessBuilder builder(drawing);
  builder.BeginMatrixMode(turned);
  builder.BeginMatrixMode(sheared);
  builder.BeginPoints();
  builder.AddPoint({5, 6, 7});
  builder.EndPoints();
  builder.EndMatrixMode();
  builder.BeginFrameDraw({5, 6, 7});
  builder.EndFrameDraw();
  builder.EndMatrixMode();
  builder.BeginPoints();
  builder.AddPoint({5, 6, 7});
  builder.EndPoints();
  QvMarkupTessData flat;
  QvMarkupTessBuilder(flat).Flatten(drawing, placement);
  // Both matrix blocks are gone, and the frame's begin entry counts just its end: 2 words and 3
  // coordinates.
  EXPECT_EQ((Words{0x05E00000, 3, 0x04E00002, 3, 0x04E00000, 0, 0x05E00000, 3}), WordsOf(flat));

  // The same products by another library.
  gp_GTrsf product;
  // Outermost first, as Flatten meets them, so that the last matrix acts first on the point.
  for (const QvMatrix* matrix : {&placement, &turned, &sheared}) {
    gp_GTrsf factor;
    for (int row = 1; row <= 3; ++row) {
      for (int column = 1; column <= 4; ++column) {
        factor.SetValue(row, column, matrix->Val14(row, column));
      }
    }
    product.Multiply(factor);
  }
  gp_XYZ expected(5, 6, 7);
  product.Transforms(expected);
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(expected.Coord(i + 1), flat.Coords()[i], 1e-5);
  EXPECT_EQ(5, flat.Coords()[3]) << "positions on the screen stay";
  // The last point lies outside both matrix blocks, so the placement alone moves it: 5 + 10.
  EXPECT_EQ(15, flat.Coords()[6]) << "the blocks are over";
}

TEST_F(QvMarkupTessBuilderTest, MakesTrianglesOfCylinders) {
  QvMarkupTessData drawing, flat;
  QvMarkupTessBuilder(drawing).AddCylinder(1, 1, 4);
  QvMarkupTessBuilder(flat).Flatten(drawing, QvMatrix());
  // 4 slices, 4 sides, 2 triangles and 9 coordinates multiply to 288.
  EXPECT_EQ((Words{0x04400000, 288}), WordsOf(flat));
  QvTessDataIteratorMarkup triangles(flat);
  ASSERT_TRUE(triangles.Next());
  // Each extreme starts at the opposite end, so the points themselves have to reach 0 and 4.
  double lowest = 4, highest = 0, area = 0;
  for (unsigned int i = 0; i < triangles.PointCount(); ++i) {
    const QvgVector3d point = triangles.Point(i);
    EXPECT_NEAR(1, std::hypot(point.x, point.y), 1e-6);
    lowest = std::min(lowest, point.z);
    highest = std::max(highest, point.z);
    if (i % 3 != 2) continue;
    const QvgVector3d first = triangles.Point(i - 2), second = triangles.Point(i - 1);
    // The product of two edges is their cross product, and half its length is the triangle's area.
    area += ((second - first) * (point - first)).length() / 2;
  }
  EXPECT_EQ(0, lowest);
  EXPECT_EQ(4, highest);
  // A side is 4 high and as wide as the chord from (0, 1) to (1, 0), which is the root of 2.
  EXPECT_NEAR(4 * 4 * std::sqrt(2), area, 1e-5) << "four sides without holes";
}
