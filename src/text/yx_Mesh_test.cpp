/*
 * Draws texts with installed fonts and checks the meshes by their extent, by their number of
 * triangles, and as pictures compared pixel by pixel with what FreeType makes of the same glyph.
 * The fixture opens the fonts anew for each test; Request and Draw lead from a font name to a
 * mesh, which Box or Picture then examines. Two tests first install a changed copy of a font under
 * a name of its own, so that it can be requested like the others.
 */
#include "text/yx_Mesh.h"

#include <ft2build.h>
#include <gtest/gtest.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

#include "foundation/QvLimits.h"
#include "tests/support/ChangedFont.h"
#include "tests/support/Random.h"
#include "text/HostFonts.h"
#include "text/yx_Fonts.h"

namespace {

// Read directly, as the model for pictures and as the source of a font to damage; the code being
// tested is only given font names.
const std::string kFontFiles = "/usr/share/fonts/truetype/dejavu/";

class yx_MeshTest : public testing::Test {
 protected:
  // StopsAtTheLimitOfCharacters reckons with a count of drawn characters that starts at 0 here.
  // When the assertion fails, the body of the test is not run.
  void SetUp() override { ASSERT_EQ(1, yx_InitInstance()); }
  void TearDown() override { yx_EndInstance(); }

  // The size goes into both the handle and the request, since curves are cut for the one and the
  // text is scaled by the other. A font that is missing shows only as a handle of -1 and an empty
  // mesh.
  static yx_RenderRequest Request(const wchar_t* font, int size) {
    yx_RenderRequest request;
    request.size = size;
    request.handle = yx_GetVectorFont(font, static_cast<unsigned short>(size));
    return request;
  }
  static yx_Mesh Draw(const yx_RenderRequest& request, const std::wstring& text) {
    yx_Mesh mesh;
    yx_Render(request, text.c_str(), &mesh);
    return mesh;
  }
};

// Goes by indices rather than points, so that it can measure the triangles of one character or of
// a bar alone. With no indices in the range, left stays above right and bottom above top.
struct Box {
  float left = 1e9f, right = -1e9f, bottom = 1e9f, top = -1e9f;
  Box(const yx_Mesh& mesh, std::size_t firstIndex = 0, std::size_t endIndex = std::size_t(-1)) {
    for (std::size_t i = firstIndex; i < std::min(endIndex, mesh.indices.size()); ++i) {
      const yx_Point2D& p = mesh.points[mesh.indices[i]];
      left = std::min(left, p.x), right = std::max(right, p.x);
      bottom = std::min(bottom, p.y), top = std::max(top, p.y);
    }
  }
};

// A picture of black and white pixels.  An em is 250 of them high, and no edge of a letter runs
// just through their middles.
class Picture {
 public:
  static constexpr int kWidth = 512, kHeight = 400;
  static constexpr float kX = 60.3125f, kY = 100.3125f;  // the origin

  explicit Picture(const yx_Mesh& mesh) {
    for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
      yx_Point2D p[3];
      for (int k = 0; k < 3; ++k) {
        const yx_Point2D& corner = mesh.points[mesh.indices[i + k]];
        p[k] = {corner.x + kX, corner.y + kY};
      }
      std::sort(p, p + 3, [](const yx_Point2D& a, const yx_Point2D& b) { return a.y < b.y; });
      // Only rows whose middle lies within the triangle are visited. A flat triangle has none, so
      // `at` does not divide by 0; for the same reason the side from p[0] to p[1] is used only
      // below p[1].
      for (int row = Pixel(p[0].y); row < Pixel(p[2].y); ++row) {
        const float y = row + 0.5f;
        const auto at = [y](const yx_Point2D& a, const yx_Point2D& b) {
          return a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y);
        };
        const float x1 = at(p[0], p[2]), x2 = y < p[1].y ? at(p[0], p[1]) : at(p[1], p[2]);
        for (int x = Pixel(std::min(x1, x2)); x < Pixel(std::max(x1, x2)); ++x) Set(x, row);
      }
    }
  }
  Picture(FT_Library library, FT_Outline& outline) {
    // FreeType counts in 64ths of a pixel. The origin is a whole number of these, 3860 and 6420,
    // so the cast loses nothing and both kinds of picture have their letters in the same place.
    FT_Outline_Translate(&outline, static_cast<FT_Pos>(kX * 64), static_cast<FT_Pos>(kY * 64));
    FT_Bitmap bitmap{};
    bitmap.rows = kHeight;
    bitmap.width = kWidth;
    bitmap.pitch = kWidth / 8;
    bitmap.buffer = m_bits.data();
    bitmap.pixel_mode = FT_PIXEL_MODE_MONO;
    FT_Outline_Get_Bitmap(library, &outline, &bitmap);
  }

  // The braces make a blank picture with the private constructor, so each black pixel counts as a
  // difference.
  int Ink() const { return CountDifferences({}); }
  int CountDifferences(const Picture& other) const {
    int count = 0;
    for (std::size_t i = 0; i < m_bits.size(); ++i) {
      if (m_bits[i] != other.m_bits[i]) count += __builtin_popcount(m_bits[i] ^ other.m_bits[i]);
    }
    return count;
  }

 private:
  Picture() = default;
  // The first pixel whose middle is not left of x: 2 for 2.3 and 3 for 2.6. As the end of a range
  // it is left out, so triangles that share an edge neither overlap nor leave a gap.
  static int Pixel(float x) { return static_cast<int>(std::ceil(x - 0.5f)); }
  void Set(int x, int y) {
    if (x < 0 || y < 0 || x >= kWidth || y >= kHeight) return;
    // The top row comes first and the leftmost pixel is the highest bit of its byte, as in the
    // bitmap that FreeType fills.
    m_bits[(kHeight - 1 - y) * (kWidth / 8) + x / 8] |= 0x80 >> x % 8;
  }

  std::vector<unsigned char> m_bits = std::vector<unsigned char>(kWidth / 8 * kHeight);
};

}  // namespace

TEST_F(yx_MeshTest, LettersHaveTheInkOfTheirFont) {
  FT_Library library;
  ASSERT_EQ(0, FT_Init_FreeType(&library));
  for (const char* name : {"DejaVuSans", "DejaVuSerif", "DejaVuSansMono"}) {
    const yx_RenderRequest request =
        Request(std::wstring(name, name + std::strlen(name)).c_str(), 50);
    FT_Face face;
    ASSERT_EQ(0, FT_New_Face(library, (kFontFiles + name + ".ttf").c_str(), 0, &face));
    // At 72 dots per inch a point is a pixel, so the em is 250 pixels high, the same as 5 * 50 for
    // the request above.
    FT_Set_Char_Size(face, 0, 250 * 64, 72, 72);
    int drawn = 0;
    for (wchar_t c = 0x21; c <= 0x24F; ++c) {
      // A character that the font lacks would be borrowed from a safe font, and there would be no
      // outline of this font to compare it with.
      if (FT_Load_Char(face, c, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0 ||
          !FT_Get_Char_Index(face, c)) {
        continue;
      }
      const Picture expected(library, face->glyph->outline);
      const Picture picture(Draw(request, {c}));
      EXPECT_LE(picture.CountDifferences(expected), 0.05 * expected.Ink()) << name << ' ' << int(c);
      ++drawn;
    }
    // Of the 559 codes tried many may be skipped, but a loop that skipped nearly all would prove
    // nothing.
    EXPECT_GT(drawn, 400);
    FT_Done_Face(face);
  }
  FT_Done_FreeType(library);
}

TEST_F(yx_MeshTest, FitsATextToItsBox) {
  yx_RenderRequest request;
  // A capital fills the box from size 12 on and is lower in proportion below: 9 * 6 / 12 = 4.5.
  // The last request is used again for the bars, whose limits are meant for a capital 9 high, so a
  // size below 12 must not come last.
  for (const auto& [size, height] : {std::pair(6, 4.5), {10, 7.5}, {50, 9.0}, {12, 9.0}}) {
    SCOPED_TRACE(size);
    request = Request(L"DejaVuSans", size);
    request.boxWidth = 30.8f;
    request.boxHeight = 9;
    // Less than 1 for each of these sizes, so yx_Render takes it as 1.
    request.scale = 1.4f / size;  // about that of a capital
    const yx_Mesh mesh = Draw(request, L"HH");
    // An H has 12 corners and thus 10 triangles, which makes 30 indices for each letter. The bars
    // below are found by skipping these 60.
    EXPECT_EQ(60u, mesh.indices.size());
    const Box box(mesh);
    EXPECT_NEAR(2.01, box.left, 0.005);
    // The gap of 2.01 before the first stem returns after the last one: 30.8 - 2.01 = 28.79.
    EXPECT_NEAR(28.79, box.right, 0.005);
    EXPECT_NEAR(0, box.bottom, 0.001);
    EXPECT_NEAR(height, box.top, 0.001);
    // The sign of position comes from another font, whose capitals are lower.
    EXPECT_NEAR(height, Box(Draw(request, L"\u2316H")).top, 0.2);
  }

  // Each bar is as long as the text, in two triangles after the letters.
  const struct {
    int decoration;
    float above, below;
  } cases[] = {{yx_RenderRequest::kUnderline, -3, 0},
               {yx_RenderRequest::kOverline, 9, 12},
               {yx_RenderRequest::kStrikeOut, 3.5, 5}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.decoration);
    request.decorations = c.decoration;
    const Box bar(Draw(request, L"HH"), 60);
    EXPECT_NEAR(0, bar.left, 0.001);
    EXPECT_NEAR(30.8, bar.right, 0.001);
    EXPECT_GT(bar.bottom, c.above);
    EXPECT_LT(bar.top, c.below);
  }
}

TEST_F(yx_MeshTest, LeavesAGapForTabsAndEndsOfLines) {
  const yx_RenderRequest request = Request(L"DejaVuSans", 12);
  // A tab, a carriage return and a line feed each count as one blank, so the end of a line matches
  // two spaces.
  const yx_Mesh gaps = Draw(request, L"H H  H"), drawn = Draw(request, L"H\tH\r\nH");
  EXPECT_EQ(gaps.indices, drawn.indices);
  EXPECT_EQ(gaps.rightEdges, drawn.rightEdges);
}

// The outline of this one crosses itself when its curves are cut as coarsely as small letters need.
TEST_F(yx_MeshTest, DrawsOutlinesThatCrossThemselvesOnceCut) {
  EXPECT_FALSE(Draw(Request(L"DejaVuSans", 12), L"\u023A").indices.empty());
}

// DejaVu Sans Mono lacks three of these.
TEST_F(yx_MeshTest, BorrowsWhatAFontLacks) {
  // Relies on a wchar_t of 32 bits, where U+1D538 is a single element and the text has six.
  const std::wstring text = L"g\U0001D538g\u2316\u24C2g";
  std::vector<float> edges[2];
  for (int size : {12, 24}) {
    SCOPED_TRACE(size);
    const yx_RenderRequest request = Request(L"DejaVuSansMono", size);
    const yx_Mesh mesh = Draw(request, text), g = Draw(request, L"g");
    ASSERT_EQ(text.size(), mesh.triangleStarts.size());
    const Box single(g);
    for (std::size_t i = 0; i < text.size(); ++i) {
      SCOPED_TRACE(i);
      const std::size_t first = 3 * mesh.triangleStarts[i];
      const std::size_t end =
          i + 1 < text.size() ? 3 * mesh.triangleStarts[i + 1] : mesh.indices.size();
      ASSERT_LT(first, end);
      const Box box(mesh, first, end);
      // yx_GetAdvance reckons with an em of the font's size, a mesh without a box with one five
      // times as long.
      const float start = 5 * yx_GetAdvance(request.handle, text.substr(0, i).c_str());
      const float stop = 5 * yx_GetAdvance(request.handle, text.substr(0, i + 1).c_str());
      EXPECT_GE(box.left, start);
      EXPECT_LE(box.right, stop);
      EXPECT_GT(box.top - box.bottom, 2.5 * size);  // no smaller than its neighbours
      if (text[i] == L'g') {
        EXPECT_EQ(g.indices.size(), end - first);
        EXPECT_EQ(single.top, box.top);
      }
    }
    // Sizes 12 and 24 go to places 0 and 1.
    edges[size / 24] = mesh.rightEdges;
  }
  // Curves are cut to within 1 at either size, and doubling the smaller edge doubles its error
  // too, hence the tolerance.
  for (std::size_t i = 0; i < text.size(); ++i) EXPECT_NEAR(2 * edges[0][i], edges[1][i], 2);
}

TEST_F(yx_MeshTest, StopsAtTheLimitOfCharacters) {
  const yx_RenderRequest request = Request(L"DejaVuSans", 1);
  EXPECT_TRUE(Draw(request, L"").points.empty());
  EXPECT_TRUE(Draw(request, L" ").points.empty());
  const std::size_t one = Draw(request, L"-").indices.size();
  EXPECT_FALSE(yx_HasLeftOut());
  const yx_Mesh mesh = Draw(request, std::wstring(1000000, L'-'));
  EXPECT_TRUE(yx_HasLeftOut());
  // The blank and the single dash above have used up two characters of the limit; the empty text
  // used none.
  EXPECT_EQ((kMaxDrawnCharacters - 2) * one, mesh.indices.size());
  EXPECT_TRUE(Draw(request, L"-").points.empty());
}

// Letters of a font whose outlines are noise may look like anything.
TEST_F(yx_MeshTest, SurvivesADamagedFont) {
  ChangedFont font(kFontFiles + "DejaVuSans.ttf", "DejaVuSans", "BrokenSans");
  const int start = font.TableStart("glyf"), length = font.TableLength("glyf");
  Random random;
  // Changes about one byte in 200, and only within the outlines, so that the font can still be
  // found by its name.
  for (int i = 0; i < length / 200; ++i) {
    const int place = random.Whole(0, length - 1);
    font.bytes[start + place] = static_cast<char>(random.Whole(0, 255));
  }
  AddFontDirectory(font.Install(), /*syncAfter=*/false);
  const yx_RenderRequest request = Request(L"BrokenSans", 12);
  EXPECT_GE(request.handle, 0);
  // What comes out is not looked at; the drawing only has to come to an end and leave the other
  // fonts usable.
  for (wchar_t c = 0x21; c < 0x250; ++c) Draw(request, {c, L'a'});
  EXPECT_FALSE(Draw(Request(L"DejaVuSans", 12), L"a").points.empty());
}

// Such fonts have no table of Unicode, but one in which their signs stand where others have
// letters.
TEST_F(yx_MeshTest, DrawsTheSignsOfAFontThatHasNoLetters) {
  const wchar_t position = 0x2316;
  const unsigned int glyph = CYXFontSet().FindFont("Symbola").GetGlyphID(position);
  ASSERT_NE(0u, glyph);
  std::string table;
  // 0xF06A is 0xF000 plus the code of 'j'. The number added to a character counts modulo 65536:
  // for a glyph 1000 it would be written as 4990, and 61546 + 4990 - 65536 = 1000. The end, 0xFFFF
  // plus 1, gives glyph 0, the missing one.
  const unsigned int words[] = {
      0, 1, 3, 0, 0, 12,                   // a single table, of signs
      4, 32, 0, 4, 4, 1, 0,                // two ranges of characters:
      0xF06A, 0xFFFF, 0, 0xF06A, 0xFFFF,   // 'j', and the end
      glyph - 0xF06A, 1, 0, 0};            // from characters to glyphs
  for (unsigned int word : words) {
    // Font tables have the high byte first. Only the low 16 bits of a word are kept, which makes
    // the negative difference above wrap as it has to.
    table += {static_cast<char>(word >> 8), static_cast<char>(word)};
  }
  ChangedFont font("/usr/share/fonts/truetype/ancient-scripts/Symbola_hint.ttf", "Symbola",
                   "Signola");
  font.ReplaceTable("cmap", table);
  AddFontDirectory(font.Install(), /*syncAfter=*/false);

  const yx_Mesh sign = Draw(Request(L"Symbola", 12), {position});
  const yx_Mesh drawn = Draw(Request(L"Signola", 12), L"j");
  ASSERT_FALSE(drawn.indices.empty());
  // Both names lead to the same glyph at the same size, so the triangles have to agree exactly.
  EXPECT_EQ(sign.indices, drawn.indices);
  EXPECT_EQ(Box(sign).right, Box(drawn).right);
  EXPECT_EQ(Box(sign).top, Box(drawn).top);
}
