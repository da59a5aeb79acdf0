/*
 * Covers how a style packs its members, how it is read from records of several versions, which
 * numbers it has in IGES files and how its transparency is found by index. Tests that use the
 * session's tables create a TestSession first; the others work on a style alone.
 */
#include "prc/graphics/QvCategory1LineStyle.h"

#include <gtest/gtest.h>

#include "prc/graphics/QvLinePattern.h"
#include "prc/model/QvStepSession.h"
#include "tests/support/PrcLooks.h"
#include "tests/support/RecordReader.h"
#include "tests/support/TestSession.h"

TEST(QvCategory1LineStyle, ADefinedTransparencySurvivesEveryChangeOfPattern) {
  QvCategory1LineStyle style;
  style.SetTransparency(255);
  EXPECT_FALSE(style.TransparencyDefined());
  style.SetTransparency(254);
  EXPECT_TRUE(style.TransparencyDefined());
  // The pattern shares a word with the transparency bit, so each change of pattern has to carry
  // that bit over.
  style.SetVPictureLinePatternIndex(7);
  EXPECT_TRUE(style.TransparencyDefined());
  EXPECT_EQ(7u, style.VPictureLinePatternIndex());
  EXPECT_EQ(0u, style.PredefinedLinePattern());
  // 12 lies beyond the standard patterns: it is kept in full as an index, but is cut to their
  // count as a predefined number.
  style.SetLinePatternIndex(12);
  EXPECT_TRUE(style.TransparencyDefined());
  EXPECT_EQ(12u, style.LinePatternIndex());
  EXPECT_EQ(kStandardPatternCount, style.PredefinedLinePattern());
}

TEST(QvCategory1LineStyle, NoMaterialIsNoColorEither) {
  QvCategory1LineStyle style;
  style.SetLineMaterialIndex(5);
  EXPECT_TRUE(style.IsMaterial());
  EXPECT_EQ(5, style.LineMaterialIndex());
  // In -1 every bit is set, the material bit too, so IsMaterial must rule it out before testing
  // that bit.
  style.SetLineMaterialIndex(-1);
  EXPECT_FALSE(style.IsMaterial());
  EXPECT_EQ(-1, style.LineColorIndex());
}

TEST(QvCategory1LineStyle, ReadsTheFlagsThatItsVersionHas) {
  // 7030 is the last version without flag bytes and 7031 the first that has them.
  for (const unsigned version : {7030u, 7031u, 8137u}) {
    SCOPED_TRACE(version);
    PrcStyle record;
    record.width = 0.5;
    record.transparency = 102;
    // 0x0A is 0x02 | 0x08: front culling and no light, without the 0x04 of back culling.
    record.flags = {0x0A, {}, 0x01};
    PrcWriter out(version);
    record.WriteBody(out);
    // A marker behind the record: finding 0xA5 intact after the read shows that neither too few
    // nor too many bits were taken.
    out.Char(0xA5);
    RecordReader reader(out.Bytes(), version);
    const QvPtr<QvCategory1LineStyle> style = new QvCategory1LineStyle;
    ASSERT_EQ(1, style->Deserialize2(reader));
    EXPECT_EQ(0.5f, style->LineWidth());
    EXPECT_EQ(102, style->Transparency());
    EXPECT_EQ(version > 7030, style->FrontCulling());
    EXPECT_EQ(version > 7030, style->NoLight());
    EXPECT_FALSE(style->BackCulling());
    unsigned next = 0;
    EXPECT_EQ(1, reader->get_bits(8, &next));
    EXPECT_EQ(0xA5u, next);
  }
}

TEST(QvCategory1LineStyle, HasNumbersInIgesFiles) {
  const TestSession session;
  // Widths are cut to whole numbers before they are multiplied: 2.7 gives 2 * 100 = 200, while 0.1
  // and 0.5 give 0.
  const struct {
    const char* what;
    QvRgbColor color;
    int colorNumber;
    QvTArray<float> dashes;
    int patternNumber;
    float width;
    int widthNumber;
  } cases[] = {
      {"black and solid", {0, 0, 0}, 1, Solid(), 1, 0.1f, 0},
      {"yellow and dashed", {1, 1, 0}, 5, Dashed(), 2, 1, 100},
      {"nearly white, phantom", {1, 1, 0.999f}, 1000, Phantom(), 3, 2.7f, 200},
      {"white, dashes and dots", {1, 1, 1}, 8, DotDash(), 4, 3, 300},
      {"blue and dotted", {0, 0, 1}, 4, Dotted(), 5, 0.5f, 0},
      {"of another pattern", {0, 0, 1}, 4, QvTArray<float>(), 0, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    thepStepSession->RgbColors().ReSet();
    const int color = thepStepSession->RgbColors().StoreColor(c.color);
    const QvPtr<QvCategory1LineStyle> style =
        new QvCategory1LineStyle(color, /*isMaterial=*/false, c.dashes, c.width, 255, false);
    EXPECT_EQ(c.colorNumber, style->IgesColor());
    EXPECT_EQ(c.patternNumber, style->IgesPattern());
    EXPECT_EQ(c.widthNumber, style->IgesWidth());
  }
  // A default style has colour -1, so the answer is 0 without a look into the colour table.
  EXPECT_EQ(0, QvCategory1LineStyle().IgesColor());
}

TEST(QvCategory1LineStyle, GivesItsTransparencyByIndex) {
  const TestSession session;
  const QvPtr<QvCategory1LineStyle> style = new QvCategory1LineStyle;
  style->SetTransparency(102);
  // It is the first style put into this session, which is why index 0 finds it below.
  thepStepSession->LineStyles().Insert(style, nullptr);
  unsigned char transparency = 0;
  EXPECT_TRUE(GetOldTransparencyFromLineAttr(0, transparency));
  EXPECT_EQ(102, transparency);
  // 0xFFFF is what DeserializeLineAttr gives for no style. The 102 left from the call before must
  // be overwritten with 255.
  EXPECT_FALSE(GetOldTransparencyFromLineAttr(0xFFFF, transparency));
  EXPECT_EQ(255, transparency);
}

TEST(QvCategory1LineStyle, SwitchesCullingAndLightOneByOne) {
  using Style = QvCategory1LineStyle;
  // Pairs of member pointers let one loop switch a flag while another checks all four.
  const struct {
    void (Style::*set)(bool);
    bool (Style::*get)() const;
  } flags[] = {{&Style::SetSpecialCulling, &Style::SpecialCulling},
               {&Style::SetFrontCulling, &Style::FrontCulling},
               {&Style::SetBackCulling, &Style::BackCulling},
               {&Style::SetNoLight, &Style::NoLight}};
  const QvPtr<Style> style = new Style;
  for (const auto& changed : flags) {
    (style->*changed.set)(true);
    // Only the getter that belongs to the flag just set may answer true. The flag is cleared
    // afterwards, so the next round starts with none set.
    for (const auto& flag : flags) EXPECT_EQ(flag.get == changed.get, (style->*flag.get)());
    (style->*changed.set)(false);
  }
}

TEST(QvCategory1LineStyle, KnowsThePatternsOfOldFiles) {
  const TestSession session;
  // Indexed by the old type: 5 and 9 share pattern 4. Type 0 and type 10, which is past the table,
  // both give the undefined pattern at 9.
  const unsigned int standard[] = {9, 0, 1, 2, 3, 4, 5, 6, 7, 4, 9};
  for (int type = 0; type <= 10; ++type) {
    const QvLinePattern pattern(QvCategory1LineStyle::LinePatternFromOldType(type));
    EXPECT_EQ(standard[type], thepStepSession->LinePatterns().Index(pattern));
  }
  EXPECT_EQ(Undefined(), QvCategory1LineStyle::LinePatternFromOldType(-1));
}
