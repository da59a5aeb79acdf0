/*
 * Checks the answers that depend on more than one setting, and what copying does to the leaders
 * and to the bodies. In the first test each row changes fresh settings and then compares all five
 * answers, so a side effect on an unrelated one shows up too. The second adds real drawings as
 * leaders and then copies in both directions.
 */
#include "markup/QvMarkupTessParam.h"

#include <gtest/gtest.h>

#include <functional>

#include "markup/QvTessDataParam.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvMarkupTessData.h"

TEST(QvMarkupTessParam, AnswersWhatFollowsFromSeveralSettings) {
  using Settings = QvMarkupTessParam;
  const struct {
    const char* what;
    std::function<void(Settings&)> change;
    float arrow, wrapping;
    bool baseLine, bold, italic;
  } cases[] = {
      {"new", [](Settings&) {}, 1, 0, false, false, false},
      {"scaled",
       [](Settings& s) {
         // Multiplies the arrow's default of 1 and the width of 3 alike, which gives 2 and 6.
         s.SetDrawingViewScale(2);
         s.SetWrappingWidth(3);
       },
       2, 6, false, false, false},
      {"a scale that is not applied",
       [](Settings& s) {
         s.SetDrawingViewScale(2);
         s.SetWrappingWidth(3);
         // Comes after the scale and still undoes it, because the getters look at the switch when
         // they are called.
         s.SetApplyViewScale(false);
       },
       1, 3, false, false, false},
      {"with base line", [](Settings& s) { s.SetModeUG(true); }, 1, 0, true, false, false},
      {"with base line ignored",
       [](Settings& s) {
         s.SetModeUG(true);
         s.SetIgnoreDrawBaseLineModeUG(true);
       },
       1, 0, false, false, false},
      {"attributes add up",
       [](Settings& s) {
         s.SetAttribTextProperties(false, true);
         s.SetAttribTextProperties(true, false);
       },
       1, 0, false, true, true},
      {"attributes replaced",
       [](Settings& s) {
         s.SetAttribTextProperties(true, true);
         // The overload with one argument replaces the mask, so the bold set before is gone.
         s.SetAttribTextProperties(kFontItalic);
       },
       1, 0, false, false, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Settings settings;
    c.change(settings);
    EXPECT_EQ(c.arrow, settings.SizeArrow());
    EXPECT_EQ(c.wrapping, settings.WrappingWidth());
    EXPECT_EQ(c.baseLine, settings.DrawBaseLine());
    EXPECT_EQ(c.bold, settings.IsBoldTextProperties());
    EXPECT_EQ(c.italic, settings.IsItalicTextProperties());
  }
}

TEST(QvTessDataParam, CopiesShareBodiesButNotLeaders) {
  QvTessDataParam settings;
  QvMarkupTessParam& markups = settings.MarkupTessParam();
  EXPECT_STREQ(L"mm", markups.AppUnitShortName());
  markups.SetAppUnitShortName(L"in");
  for (int i = 0; i < 2; ++i) markups.ATessLeaders().Add(new QvMarkupTessData);
  settings.SetSharedData(true);

  QvTessDataParam copy = settings;
  EXPECT_TRUE(copy.GetSharedData() && copy.GetCreateOnlyTriangles());
  EXPECT_STREQ(L"in", copy.MarkupTessParam().AppUnitShortName());
  EXPECT_EQ(0u, copy.MarkupTessParam().ATessLeaders().GetSize());
  EXPECT_EQ(settings.GraphicParameters().ArrayOfTessData(),
            copy.GraphicParameters().ArrayOfTessData());
  // Assigns back from a copy without leaders. `markups` refers into `settings`, so it shows the
  // state after the assignment.
  settings = copy;
  EXPECT_EQ(2u, markups.ATessLeaders().GetSize()) << "they stay with the settings they came from";
}
