/*
 * Tests fonts of strokes alone, through keys and the functions of FontLib.h, and by their file
 * names. Stencil is a font with easily added widths, and Pen turns what is drawn into a string, so
 * that the order of the calls can be compared as well. Tests that need the font manager's tables
 * attach a Stencil under a name and then look it up as a user of FontLib.h would. At a height of
 * 20 and a spacing rate of 0.1, the gap between letters is 2.
 */
#include "text/QvFontInternal.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/QvScopedValue.h"
#include "text/FontLib.h"
#include "text/QvFontMgr.h"
#include "text/yx_Mesh.h"

namespace {

// Writes down what it is told to draw.
struct Pen : QvFontPen {
  std::string drawn;
  void DrawLine(float y, float xEnd, float xStart, bool) override {
    drawn += "line " + std::to_string(int(y)) + ' ' + std::to_string(int(xStart)) + '-' +
             std::to_string(int(xEnd)) + "; ";
  }
  void SetLineWidth(bool wide) override { drawn += wide ? "wide; " : "thin; "; }
  void DrawWiredFont(float x, const std::vector<short>& strokes, bool, char) override {
    drawn += std::to_string(strokes.at(0)) + " at " + std::to_string(int(x)) + "; ";
  }
};

// Each letter has a single stroke, which is its advance.
struct Stencil : QvFontInternal {
  // Starts out unloaded but loadable, so measuring a text has to call LoadFile before it gets any
  // width.
  explicit Stencil(const std::wstring& letters, float height = 20) {
    m_height = height;
    m_descent = -8;
    m_referenceHeight = 15;
    m_isLoadable = true;
    for (wchar_t letter : letters) {
      // Widths that tell the glyphs apart: A is 10, B is 11, '?' is 5 and the glyph for character
      // 0 is 7.
      const int width = letter == 0 ? 7 : letter == L'?' ? 5 : letter - L'A' + 10;
      const short advance = static_cast<short>(width);
      m_glyphs.push_back({letter, static_cast<unsigned short>(advance), {advance}});
    }
  }
  float GetAscentMore() const override { return 4; }
  float GetLineSpacingRate() const override { return 0.5f; }
  float GetCharSpacingRate() const override { return 0.1f; }
  bool LoadFile(bool) override { return m_isLoaded = true; }
};

// A new fixture is made for each test, so families attached in one test are gone in the next, and
// the same name can be added again.
class QvFontInternalTest : public testing::Test {
 protected:
  QvFontInternalTest() { FontLibCreateFontMgr(); }
  ~QvFontInternalTest() override { FontLibDeleteFontMgr(); }

  static int Attach(const wchar_t* name, EFontType kind, QvFontInternal* font) {
    const int family = QvFontMgr::stpFontMgr->AddInternalFont(name, kind);
    QvFontMgr::stpFontMgr->SetFontInternal(family, font);
    return family;
  }
};

}  // namespace

TEST_F(QvFontInternalTest, MeasuresLettersAndTheGapsBetweenThem) {
  // A string of one null character. It can't be written as a plain literal, which would end there
  // when converted.
  const std::wstring missing(1, 0);
  const struct {
    std::wstring letters;
    const wchar_t* text;
    float width;
  } cases[] = {{L"AB", L"", 0},
               {L"AB", L"A", 10},
               {L"AB", L"ABA", 10 + 11 + 10 + 2 * 2},
               {L"AB", L"AxB", 10 + 2 + 11 + 2 * 2},
               {L"A?", L"x", 5},
               {L"?" + missing, L"x", 7},
               {missing + L"?", L"x", 7}};
  for (const auto& c : cases) {
    Stencil font(c.letters);
    EXPECT_EQ(c.width, font.Render(nullptr, c.text, /*mode=*/true, /*draw=*/false, 0)) << c.text;
  }
  // This one is neither loaded nor loadable, so it gives up before it looks for a glyph.
  QvFontInternal empty;
  EXPECT_EQ(0, empty.Render(nullptr, L"A", /*mode=*/true, /*draw=*/false, 0));
}

TEST_F(QvFontInternalTest, DrawsTheLettersFirstAndThenTheirLines) {
  Pen pen;
  const QvScopedValue<QvFontPen*> scope(QvFontInternal::stpPen, &pen);
  Stencil font(L"AB");
  QvFontKey key;
  key.SetAttributes(kFontBold | kFontUnderlined | kFontStrikeOut | kFontOverlined);
  EXPECT_EQ(23, font.Render(&key, L"AB", /*mode=*/true, /*draw=*/true, key.GetAttributes()));
  // B starts at 12, after A and a gap. The lines lie at half the descent, half the height and the
  // full height, and the width is set back last.
  EXPECT_EQ("wide; 10 at 0; 11 at 12; line -4 0-23; line 10 0-23; line 20 0-23; thin; ", pen.drawn);
  pen.drawn.clear();
  // Bold letters stay thin without mode. The attributes still ask for lines, but those are taken
  // from the key, and there is none.
  font.Render(nullptr, L"AB", /*mode=*/false, /*draw=*/true, key.GetAttributes());
  EXPECT_EQ("10 at 0; 11 at 12; ", pen.drawn);
}

TEST_F(QvFontInternalTest, KeysAndEstimatesUseAnAttachedFont) {
  const int family = Attach(L"blockfont", kFontUGBlock, new Stencil(L"AB"));
  ASSERT_GE(family, 0);
  // A name can be added once, even if the second attempt gives another kind.
  EXPECT_EQ(-1, QvFontMgr::stpFontMgr->AddInternalFont(L"blockfont", kFontUG));
  EXPECT_EQ(family, FontLibFindFontFamily(L"blockfont (fnx)"));

  QvFontKey key;
  key.AddAttributes(kFontStretched);
  ASSERT_TRUE(FontLibFindFontKey(family, 12, kFontBold | kFontUnderlined, key));
  // The search adds the style to what the key had: the 1 it starts with and kFontStretched are
  // still there.
  EXPECT_EQ(1 | kFontStretched | kFontBold | kFontUnderlined, key.GetAttributes());
  key.SetInternalBold(false);
  key.SetInternalItalic(true);
  // Goes through the packed word of a drawing, where an unset style and size of -1 come back as
  // 255 and 4095. The key has to behave the same in spite of that.
  const QvFontKey inDrawing(family, key.Packed());
  for (const QvFontKey& k : {key, inDrawing}) {
    EXPECT_TRUE(k.IsValid() && k.IsInternal() && k.HasSymbol());
    EXPECT_EQ(50, k.GetFontSize());
    // The style leaves out the 1 and kFontStretched, which are no part of how the letters look.
    EXPECT_EQ(kFontItalic | kFontUnderlined, k.GetStyle());
    EXPECT_STREQ(L"blockfont (fnx)", k.GetFontFamilyName());
    EXPECT_EQ(20, k.GetTextBox(L"AB").height);
    // Lengths are per height of a capital: 10 + 2 + 11 = 23, divided by 20.
    EXPECT_FLOAT_EQ(23 / 20.0f, FontLibCreateTextByVector(k, L"AB"));
    yx_Mesh mesh;
    EXPECT_EQ(0, FontLibDrawTextByVector(k, L"AB", &mesh));
  }

  const QvTextEstimate estimate = FontLibEstimateLength(L"AB", L"blockfont (fnx)", kFontUGBlock);
  EXPECT_FLOAT_EQ(23 / 20.0f, estimate.length);
  // The height includes the 4 that GetAscentMore adds to the 20. The descent below comes out
  // positive, although the font has -8.
  EXPECT_FLOAT_EQ(24 / 20.0f, estimate.height);
  EXPECT_FLOAT_EQ(8 / 20.0f, estimate.descent);
  EXPECT_FLOAT_EQ(15 / 20.0f, estimate.widthScale);
  EXPECT_FLOAT_EQ(0.5f, estimate.lineSpacing);
  EXPECT_EQ(0, estimate.charSet);

  // A height of 0 counts as 1, so the scale divides by 1 and the letter keeps its own width of 10.
  QvFontKey flat;
  const int flatFamily = Attach(L"flat", kFontCatia, new Stencil(L"A", /*height=*/0));
  ASSERT_TRUE(FontLibFindFontKey(flatFamily, 0, 0, flat));
  EXPECT_EQ(10, FontLibCreateTextByVector(flat, L"A"));
}

// Covers both kinds of slashes, a path without a folder and an empty one. Endings in capitals
// don't count, and blockfont is a kind of its own with either ending.
TEST(QvFontInternal, KnowsItsFilesByTheirNames) {
  const struct {
    const wchar_t *path, *name;
    EFontType kind;
  } cases[] = {{L"/fonts/iso-1.fnx", L"iso-1", kFontUG},
               {L"SSS1.font", L"SSS1", kFontCatia},
               {L"C:\\fonts\\blockfont.fnx", L"blockfont", kFontUGBlock},
               {L"/fonts/blockfont.font", L"blockfont", kFontUGBlock},
               {L"iso-1.fnx.bak", L"iso-1.fnx.bak", kFontUnknown},
               {L"ISO-1.FNX", L"ISO-1.FNX", kFontUnknown},
               {L"", L"", kFontUnknown}};
  for (const auto& c : cases) {
    QvString name;
    int charSet = 0;
    EXPECT_EQ(c.kind, QvFontInternal::stGetInternalFontType(c.path, name, charSet)) << c.path;
    EXPECT_STREQ(c.name, name);
    EXPECT_EQ(kUnknownCharSet, charSet);
  }
}
