/*
 * Checks how texts are estimated in fonts that are not installed, from the built-in table and from
 * a DataFont.ini that the tests write themselves. The fixture gives each test a new font manager
 * that points to a file which does not exist until Write is called. Most checks go through
 * FontLibEstimateLength, the others read the metrics directly with stRead.
 */
#include "text/QvFontMetrics.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <fstream>
#include <random>

#include "text/FontLib.h"

namespace {

class QvFontMetricsTest : public testing::Test {
 protected:
  QvFontMetricsTest() {
    FontLibCreateFontMgr();
    FontLibSetDataFontFilePath(m_path.c_str());
  }
  ~QvFontMetricsTest() override {
    FontLibDeleteFontMgr();
    std::remove(m_path.c_str());
  }
  void Write(const std::string& text) { std::ofstream(m_path, std::ios::binary) << text; }

  // The process id keeps test programs that run at the same time from writing to one file.
  const std::string m_path = testing::TempDir() + "DataFont" + std::to_string(::getpid()) + ".ini";
};

}  // namespace

TEST_F(QvFontMetricsTest, EstimatesFontsThatAreNotInstalled) {
  const QvTextEstimate wide = FontLibEstimateLength(L"abc", L"Monospac821 BT", kFontCatia);
  EXPECT_FLOAT_EQ(3 * 1230 / 1972.0f, wide.length);
  EXPECT_FLOAT_EQ(1421 / 1972.0f, wide.widthScale);
  EXPECT_FLOAT_EQ(3 * 1230 / 1421.0f,
                  FontLibEstimateLength(L"abc", L"Monospac821 BT", kFontPostScript).length);

  const QvTextEstimate unknownWidths = FontLibEstimateLength(L"abc", L"iso-1 (fnx)", kFontUG);
  EXPECT_EQ(0, unknownWidths.length);
  EXPECT_FLOAT_EQ(0.6f, unknownWidths.lineSpacing);

  // What one kind lacks, another one may have.
  EXPECT_EQ(0, FontLibEstimateLength(L"abc", L"SSS1", kFontTrueType).height);
  EXPECT_FLOAT_EQ(86 / 60.0f, FontLibEstimateLength(L"abc", L"SSS1", kFontCatia).height);

  QvFontKey key;
  FontLibFindFontKey(FontLibFindFontFamily(L"DejaVu Sans"), 10, 0, key);
  // A font that is installed is measured, not estimated, so both ways must agree exactly. This
  // needs DejaVu Sans on the machine.
  EXPECT_EQ(FontLibCreateTextByVector(key, L"abc"),
            FontLibEstimateLength(L"abc", L"DejaVu Sans", kFontTrueType).length);
}

TEST_F(QvFontMetricsTest, ReadsTheHostsFile) {
  Write("Ascent=5\n"
        "FontName=Other\nAscent=7\n"
        "FontName=Stencil\nAscent=9\nChar=65:1;\n"
        "FontName=Stencil\n# Ascent=8\nAscent =8\n"
        "ReferenceHeight=100\nDescent=-20.5\nCharSpacing=0.5\n"
        "65:9;\nChar=32:50;65-9\n0:60;97-1\n# a comment\n22:40;66:0;48-57;\n"
        "FontName=Other\n49:30;\n"
        "FontName=Stencil\nAscent=1\n");
  const QvTextEstimate estimate = FontLibEstimateLength(L"A a1", L"Stencil", kFontTrueType);
  // The A is 60 wide, the space 50, the small a 40, and the 1 counts 0 as its range 48-57 has no
  // width. Four characters have three gaps of 0.5 * 100, so the length is (150 + 150) / 100 = 3.
  EXPECT_FLOAT_EQ((60 + 50 + 40 + 0.5f * 100 * 3) / 100, estimate.length);
  EXPECT_FLOAT_EQ(0.205f, estimate.descent);
  EXPECT_FLOAT_EQ(1, estimate.height);
}

TEST_F(QvFontMetricsTest, ReadsANumberUpToItsEnd) {
  const struct {
    const char* text;
    float value;
  } cases[] = {{"700em", 700}, {"7e", 7},    {" +7.5e1x", 75}, {"-.5", -0.5f}, {"1,5", 1},
               {"em", 0},      {"1e999", 0}, {"nan", 0},       {"inf", 0}};
  for (const auto& c : cases) {
    Write(std::string("FontName=X\nDescent=") + c.text + "\n");
    EXPECT_EQ(c.value, QvFontMetrics::stRead(m_path.c_str(), L"X", kFontTrueType)->descent)
        << c.text;
  }
}

TEST_F(QvFontMetricsTest, AnotherFileMayKnowMore) {
  EXPECT_EQ(0, FontLibEstimateLength(L"a", L"Stencil", kFontTrueType).height);
  Write("FontName=Stencil\nAscent=9\n");
  // The first estimate left a null entry in the manager's list of metrics. Setting the path, even
  // the same one, clears that list, without which the new file would not be read.
  FontLibSetDataFontFilePath(m_path.c_str());
  EXPECT_EQ(1, FontLibEstimateLength(L"a", L"Stencil", kFontTrueType).height);
}

TEST_F(QvFontMetricsTest, ADamagedFileDoesNoHarm) {
  // The fixed seed gives the same texts in every run. Odd rounds use characters of the format, to
  // get deeper into the reader, and even rounds use whole bytes.
  std::mt19937 random(7);
  const std::string alphabet = "0123456789-:;=\n#A\r\x80";
  for (int i = 0; i < 100; ++i) {
    std::string text = "FontName=X\nChar=";
    for (int k = 0; k < 500; ++k) {
      text += i % 2 ? alphabet[random() % alphabet.size()] : static_cast<char>(random());
    }
    Write(text);
    const auto metrics = QvFontMetrics::stRead(m_path.c_str(), L"X", kFontTrueType);
    ASSERT_TRUE(metrics);
    EXPECT_EQ(0, metrics->EstimateWidth(L""));
    EXPECT_GE(metrics->EstimateWidth(L"A1"), 0);
  }
}
