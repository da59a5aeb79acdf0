#include "prc/graphics/QvCategory1LineStyle.h"

#include <gtest/gtest.h>

#include "prc/graphics/QvLinePattern.h"
#include "tests/support/PrcLooks.h"
#include "tests/support/RecordReader.h"

TEST(QvCategory1LineStyle, ADefinedTransparencySurvivesEveryChangeOfPattern) {
  QvCategory1LineStyle style;
  style.SetTransparency(255);
  EXPECT_FALSE(style.TransparencyDefined());
  style.SetTransparency(254);
  EXPECT_TRUE(style.TransparencyDefined());
  style.SetVPictureLinePatternIndex(7);
  EXPECT_TRUE(style.TransparencyDefined());
  EXPECT_EQ(7u, style.VPictureLinePatternIndex());
  EXPECT_EQ(0u, style.PredefinedLinePattern());
  style.SetLinePatternIndex(12);
  EXPECT_TRUE(style.TransparencyDefined());
  EXPECT_EQ(12u, style.LinePatternIndex());
  EXPECT_EQ(kStandardPatternCount, style.PredefinedLinePattern());
}

TEST(QvCategory1LineStyle, NoMaterialIsNoColourEither) {
  QvCategory1LineStyle style;
  style.SetLineMaterialIndex(5);
  EXPECT_TRUE(style.IsMaterial());
  EXPECT_EQ(5, style.LineMaterialIndex());
  style.SetLineMaterialIndex(-1);
  EXPECT_FALSE(style.IsMaterial());
  EXPECT_EQ(-1, style.LineColorIndex());
}

TEST(QvCategory1LineStyle, ReadsTheFlagsThatItsVersionHas) {
  for (const unsigned version : {7030u, 7031u, 8137u}) {
    SCOPED_TRACE(version);
    PrcStyle record;
    record.width = 0.5;
    record.transparency = 102;
    record.flags = {0x0A, {}, 0x01};
    PrcWriter out(version);
    record.WriteBody(out);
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
