/*
 * Checks how drawings are read, measured and asked for their font. Two tests put words together as
 * a file has them and read them through the fixture, whose tables hold one colour, style and
 * pattern. The third builds its drawing in memory. Expected words are those after reading, when
 * the file's numbers have become values of the session and blocks have new lengths.
 */
#include "tessellation/data/QvMarkupTessData.h"

#include <gtest/gtest.h>

#include "foundation/QvMatrix.h"
#include "geometry/core/QvgBoundingBox.h"
#include "markup/QvMarkupTessBuilder.h"
#include "prc/model/QvStepSession.h"
#include "tests/support/PrcTessellation.h"
#include "tests/support/RecordReader.h"
#include "tests/support/TestSession.h"
#include "text/FontLib.h"

namespace {

class QvMarkupTessDataTest : public testing::Test {
 protected:
  // Black is stored first, so that the colour under test is not the first one of the session.
  QvMarkupTessDataTest() {
    thepStepSession->RgbColors().StoreColor(QvRgbColor(0, 0, 0));
    m_color = thepStepSession->RgbColors().StoreColor(QvRgbColor(0.5f, 0.2f, 1));
  }

  // The file has one colour, style and pattern, and the session has them elsewhere.
  int Read(const PrcDrawing& drawing, QvMarkupTessData& record) {
    RecordReader reader(drawing.Body());
    reader.Helper().NewColorIndex().Add(m_color);
    reader.Helper().GraphicsMaps().LineStyles().Add(7);
    reader.Helper().GraphicsMaps().Patterns().Add(8);
    return record.Deserialize2(reader);
  }

  const TestSession m_session;
  unsigned int m_color = 0;
};

}  // namespace

TEST_F(QvMarkupTessDataTest, LooksBecomeThoseOfTheSession) {
  PrcDrawing drawing;
  drawing.FacingViewer({1, 2, 3}, [&] {
    drawing.Color(1);
    drawing.Placed({1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}, [&] {
      drawing.Style(1);
      drawing.Polyline({{0, 0, 0}, {1, 0, 0}});
      drawing.Style(0);
      drawing.Color(1);
    });
    drawing.Symbol({4, 5, 6}, 1);
  });
  drawing.Font(1);
  drawing.Text("M8", 12, 4);
  drawing.label = "note";
  drawing.behaviour = 0x21;
  // Two colours in this block gain a word each. The 24 expected below comes from the walk after
  // reading, which measures the block anew.
  drawing.words[0] -= 2;  // the block's length as it is in the file, without the words that come

  QvMarkupTessData record;
  ASSERT_EQ(1, Read(drawing, record));
  // The channels 0.5, 0.2 and 1 give the bytes 0x80, 0x33 and 0xFF, with red lowest.
  const unsigned int packed = 0xFF3380;
  // The inner block has 2 + 3 + 2 + 2 + 4 = 13 words: its start, a style, the line, the end of the
  // style and a colour. The outer one has 2 + 4 + 13 + 2 + 3 = 24, with the inner end and the
  // symbol.
  const std::vector<unsigned int> expected = {
      0x04C00000 | 24, 3 + 16 + 6 + 3,
      0x05600002, 0, packed, m_color,
      0x08000000 | 13, 16 + 6,
      0x05800001, 0, 7,
      0x00000000, 6,
      0x05800000, 0,
      0x05600002, 0, packed, m_color,
      0x08000000, 0,
      0x05200001, 3, 8,
      0x04C00000, 0,
      0x05A00002, 0, 0xFFFFFFFF, 0xFFFFF001,  // the default font
      0x05C00001, 2, 0};
  const QvTArray<unsigned int>& codes = record.SizeWire();
  EXPECT_EQ(expected, std::vector<unsigned int>(codes.begin(), codes.end()));
  EXPECT_STREQ(L"M8", record.Texts()[0]);
  EXPECT_STREQ(L"note", record.Label());
  EXPECT_EQ(0x21, record.Behaviour());
}

// The table has one colour, so number 0 is found and 1 is not; fonts start at 1. The colour that
// is cut needs four words in memory, but its end is at 2 + 1 = 3.
TEST_F(QvMarkupTessDataTest, EntriesThatMakeNoSenseFail) {
  const struct {
    const char* what;
    std::vector<unsigned> words;
    int result;
  } cases[] = {
      {"a colour", {0x05600001, 0, 0}, 1},
      {"one beyond the colours", {0x05600001, 0, 1}, 0},
      {"a font", {0x05A00001, 0, 1}, 1},
      {"no font", {0x05A00001, 0, 0}, 0},
      {"a colour that the count cuts", {0x05600001, 0}, 0},
      {"more words than a colour needs",
       {0x05600014, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}, 1},
      {"words without end", {0x056FFFFF, 0, 0}, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PrcDrawing drawing;
    drawing.words = c.words;
    QvMarkupTessData record;
    EXPECT_EQ(c.result, Read(drawing, record));
  }
}

TEST_F(QvMarkupTessDataTest, TellsTheFontAndTheBoxOfItsTexts) {
  QvFontKey font;
  ASSERT_TRUE(FontLibFindFontKey(FontLibFindFontFamily(L"DejaVu Sans"), 12, kFontBold, font));
  FontLibCreateTextByVector(font, L"a");
  QvMarkupTessData drawing;
  QvMarkupTessBuilder builder(drawing);
  builder.SetColor(255, 0, 51);
  builder.BeginFont(font);
  builder.BeginText(L"outside of a place", {1, 1});
  QvgBoundingBox box;
  // The text lies in no matrix block, so nothing is measured and the box stays invalid for its
  // second use below.
  EXPECT_TRUE(QvFailed(drawing.EvaluateTextBox(box)));

  QvMatrix place;
  place.SetTranslation(10, 0, 5);
  builder.BeginMatrixMode(place);
  builder.BeginText(L"M8", {1, 1});
  builder.EndMatrixMode();
  ASSERT_FALSE(QvFailed(drawing.EvaluateTextBox(box)));
  // The text's own box starts at the origin, so the shift alone gives the lower corner, and the
  // text's width and height the upper one.
  const QvFontBox text = font.GetTextBox(L"M8");
  EXPECT_LT(0, text.width);
  EXPECT_EQ(10, box.Min().x);
  EXPECT_EQ(5, box.Max().z);
  EXPECT_EQ(10.0 + text.width, box.Max().x);
  EXPECT_EQ(text.height, box.Max().y);

  QvFontKey found;
  QvRgbColor color;
  ASSERT_TRUE(drawing.GetInfoFont(found, color));
  EXPECT_EQ(font.Packed(), found.Packed());
  // Blue was set as 51, and 51 / 255 is 0.2.
  EXPECT_EQ(0.2f, color.Blue());
}
