#include "text/yx_Fonts.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "text/yx_FontState.h"

TEST(yx_Fonts, ListsTheFacesOfAFamilyTogether) {
  ASSERT_EQ(1, yx_InitInstance());
  std::vector<yx_FontFamily> families;
  yx_GetFontFamilyStructs(families);
  const auto sans = std::find_if(families.begin(), families.end(), [](const yx_FontFamily& family) {
    return family.name == L"DejaVu Sans";
  });
  ASSERT_NE(families.end(), sans);
  EXPECT_EQ(0, sans->kind);
  EXPECT_STREQ(L"DejaVuSans", sans->faces[0]);  // and not a light or condensed one
  EXPECT_STREQ(L"DejaVuSans-Bold", sans->faces[2]);

  int style = 0;
  EXPECT_TRUE(yx_LoadFont(L"DejaVuSans-Bold", nullptr, &style, nullptr));
  EXPECT_EQ(2, style);
  yx_EndInstance();
}

TEST(yx_Fonts, MeasuresInUnitsOfTheSize) {
  ASSERT_EQ(1, yx_InitInstance());
  EXPECT_EQ(-1, yx_GetVectorFont(L"DejaVu", 12));  // part of a name is not enough
  const int font = yx_GetVectorFont(L"DejaVuSans", 12);
  EXPECT_NEAR(11.14, yx_GetAscent(font), 0.01);
  EXPECT_NEAR(2.83, yx_GetDescent(font), 0.01);
  EXPECT_NEAR(8.748, yx_GetReferenceHeight(font), 0.001);
  EXPECT_NEAR(2 * 9.0234, yx_GetAdvance(font, L"HH"), 0.001);

  // What the font lacks is as wide as the font that draws it makes it.
  const wchar_t* position = L"\u2316";
  EXPECT_FALSE(yx_HasAllChar(font, position));
  EXPECT_EQ(yx_GetAdvance(yx_GetVectorFont(L"Symbola", 12), position),
            yx_GetAdvance(font, position));

  yx_EndInstance();
  EXPECT_EQ(-1, yx_GetVectorFont(L"DejaVuSans", 12));
  EXPECT_EQ(0, yx_GetAscent(font));
  EXPECT_EQ(0, yx_GetAdvance(font, L"HH"));
}

// Of the safe fonts a single one may have the signs of tolerances.
TEST(yx_Fonts, ADefaultFontTakesThePlaceOfTheLastOneAlone) {
  ASSERT_EQ(1, yx_InitInstance());
  const auto names = [] {
    std::vector<std::string> fonts;
    for (const CYXFontDict& font : theFonts->safeFonts) fonts.push_back(font.GetFontName());
    return fonts;
  };
  std::vector<std::string> expected = names();
  expected.insert(expected.begin(), "DejaVuSansMono");
  SetDefaultFont(L"DejaVuSans-Bold", /*fallbackOnly=*/false);
  SetDefaultFont(L"DejaVuSansMono", /*fallbackOnly=*/false);
  SetDefaultFont(L"Quill of Nowhere", /*fallbackOnly=*/false);
  EXPECT_EQ(expected, names());
  yx_EndInstance();
}
