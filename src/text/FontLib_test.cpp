/*
 * Checks how keys are found, shared and refused, and that measuring agrees with the font engine
 * called directly. Each FontLibTest gets a manager of its own, so names, sizes and scales set in
 * one test do not reach the next. The last test makes no manager and looks only at how names tell
 * their kinds. The fonts that the tests name as present have to be installed on the machine.
 */
#include "text/FontLib.h"

#include <gtest/gtest.h>

#include "tests/support/ChangedFont.h"
#include "text/FontNames.h"
#include "text/QvFontMgr.h"
#include "text/yx_Fonts.h"
#include "text/yx_Mesh.h"

namespace {

class FontLibTest : public testing::Test {
 protected:
  FontLibTest() { FontLibCreateFontMgr(); }
  ~FontLibTest() override { FontLibDeleteFontMgr(); }

  // A missing family passes here too, since another font stands in for it, and some tests rely on
  // that. A failure is noted but does not stop the test, and the key then comes back as it was
  // made.
  static QvFontKey Find(const wchar_t* family, unsigned short size, char attributes) {
    QvFontKey key;
    EXPECT_TRUE(FontLibFindFontKey(FontLibFindFontFamily(family), size, attributes, key));
    return key;
  }
};

}  // namespace

TEST_F(FontLibTest, MeasuresAndDrawsInTheFontThatWasAskedFor) {
  const QvFontKey bold = Find(L"DejaVu Sans", 10, kFontBold | kFontUnderlined);
  EXPECT_STREQ(L"DejaVu Sans", bold.GetFontFamilyName());
  EXPECT_EQ(10, bold.GetFontSize());
  EXPECT_EQ(kFontBold | kFontUnderlined, bold.GetStyle());
  EXPECT_EQ(1 | kFontUnderlined, bold.GetAttributes()) << "bold is in the style";

  yx_Mesh mesh;
  // Finding a key does not open its font, so drawing gives 0 until FontLibCreateTextByVector has
  // run.
  EXPECT_EQ(0, FontLibDrawTextByVector(bold, L"a", &mesh));
  EXPECT_TRUE(mesh.indices.empty()) << "nobody has measured with it";
  const float length = FontLibCreateTextByVector(bold, L"a");
  FontLibDrawTextByVector(bold, L"a", &mesh);
  EXPECT_FALSE(mesh.indices.empty());

  const int font = yx_GetVectorFont(L"DejaVuSans-Bold", 10);
  // The length is the advance over the reference height, while the text box below keeps the font's
  // own units, without the scale.
  EXPECT_FLOAT_EQ(yx_GetAdvance(font, L"a") / yx_GetReferenceHeight(font), length);
  EXPECT_FLOAT_EQ(yx_GetAdvance(font, L"ab"), bold.GetTextBox(L"ab").width);
  EXPECT_FLOAT_EQ(yx_GetAscent(font), bold.GetTextBox(L"ab").height);
}

TEST_F(FontLibTest, AKeyIsFoundAgain) {
  const QvFontKey first = Find(L"DejaVu Serif", 0, 0);
  EXPECT_EQ(10, first.GetFontSize());
  const QvFontKey other = Find(L"DejaVu Serif", 12, 0);
  EXPECT_NE(first.Packed(), other.Packed());
  EXPECT_EQ(first.Packed(), Find(L"DejaVu Serif", 10, 0).Packed());

  // Drawings have no room for more sizes of a face than 4096; the others still find theirs.
  const int family = FontLibFindFontFamily(L"DejaVu Serif");
  QvFontKey key;
  int found = 0;
  // The counter is an int, as an unsigned short would wrap from 0xFFFF to 0 and the loop would not
  // end. Sizes 10 and 12 are there already and count among the 4096.
  for (int size = 1; size <= 0xFFFF; ++size) {
    found += FontLibFindFontKey(family, static_cast<unsigned short>(size), 0, key);
  }
  EXPECT_EQ(4096, found);
  EXPECT_EQ(other.Packed(), Find(L"DejaVu Serif", 12, 0).Packed());
}

TEST_F(FontLibTest, AnotherFontStandsInForAMissingOne) {
  EXPECT_STREQ(L"DejaVu Sans", Find(L"Quill of Nowhere", 10, 0).GetFontFamilyName());
  // Case does not matter in the name of the default font, nor does the ending in the next one.
  FontLibSetDefaultFontName(L"dejavu sans MONO");
  EXPECT_STREQ(L"DejaVu Sans Mono", Find(L"Quill of Nowhere", 10, 0).GetFontFamilyName());
  FontLibSetDefaultFontName(L"DejaVu Serif (ps)");
  EXPECT_STREQ(L"DejaVu Serif", Find(L"Quill of Nowhere", 10, 0).GetFontFamilyName());
  // With a default that is not installed either, the choice falls back to kDefaultFontName.
  FontLibSetDefaultFontName(L"Quill of Elsewhere");
  EXPECT_STREQ(L"DejaVu Sans", Find(L"Quill of Nowhere", 10, 0).GetFontFamilyName());
}

TEST_F(FontLibTest, TellsWhatFamiliesThereAre) {
  int count = 0;
  ASSERT_TRUE(FontLibFontMgrExist(&count));
  std::vector<QvString> names;
  FontLibRetrieveFontFamilies(names);
  ASSERT_EQ(count, static_cast<int>(names.size()));
  const int family = FontLibFindFontFamily(L"DejaVu Serif");
  EXPECT_STREQ(L"DejaVu Serif", names.at(family));
  EXPECT_STREQ(L"DejaVu Serif", FontLibGetFontName(family));
  EXPECT_TRUE(FontLibGetFontName(-1).IsNull() && FontLibGetFontName(count).IsNull());
  EXPECT_TRUE(FontLibExistFontName(L"DejaVu Serif"));
  EXPECT_FALSE(FontLibExistFontName(L"Quill of Nowhere"));

  const QvString directory =
      ChangedFont("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", "DejaVu Sans", "Quill Notes")
          .Install();
  QvFontMgr::stpFontMgr->AddFontDirectory(directory);
  // The families were listed before the directory was added. Dropping them makes the next question
  // list them anew, now with the added font.
  FontLibRemoveAllFonts();
  EXPECT_TRUE(FontLibExistFontName(L"Quill Notes"));
  EXPECT_LT(0, FontLibCreateTextByVector(Find(L"Quill Notes", 10, kFontBold), L"a"))
      << "it has no bold face, and draws with the one that it has";

  EFontType kind = kFontUnknown;
  int style = 0;
  // 0 stands for a font that is found, with its kind and style filled in, and 2 for one that is
  // not.
  EXPECT_EQ(0, QvFontMgr::stLoadReadFontFile(L"DejaVuSans-Bold", kind, style));
  EXPECT_EQ(kFontTrueType, kind);
  EXPECT_EQ(kStyleBold, style);
  EXPECT_EQ(2, QvFontMgr::stLoadReadFontFile(L"Quill of Nowhere", kind, style));
  EXPECT_EQ(-1, QvFontMgr::stLoadReadFontFile(L"", kind, style));
}

TEST_F(FontLibTest, AnotherFontCanHaveTheSymbols) {
  QvFontKey key;
  FontLibGetSymbolFontKey(key);
  EXPECT_STREQ(L"DejaVu Sans", key.GetFontFamilyName()) << "stands in";
  EXPECT_FALSE(key.IsLUMEXSymbols());
  FontLibSetSymbolFontName(L"DejaVu Serif");
  FontLibGetSymbolFontKey(key);
  EXPECT_TRUE(key.IsLUMEXSymbols());
  EXPECT_EQ(10, key.GetFontSize());
  QvString name = FontLibGetSymbolFontName();
  // The manager's symbol font is a name apart: it gets no ending, and its kind is given as
  // unknown.
  EXPECT_EQ(kFontUnknown, FontLibGetFontNameWithPrefix(name));
  EXPECT_STREQ(L"DejaVu Serif", name);
}

TEST_F(FontLibTest, KeysShareWhatIsSet) {
  const QvFontKey key = Find(L"DejaVu Sans", 10, 0), bold = Find(L"DejaVu Sans", 10, kFontBold);
  EXPECT_EQ(kFontTrueType, key.GetType());
  EXPECT_EQ(kUnknownCharSet, key.GetCharSet());
  // What is set through one key shows in the bold one too; the scale below does not.
  key.SetCharSet(3);
  EXPECT_EQ(3, bold.GetCharSet());
  // Set before the font is opened, to see that opening does not put the font's own scale in its
  // place.
  key.SetFontScale(2);
  const float length = FontLibCreateTextByVector(key, L"a");  // which opens the font
  EXPECT_FLOAT_EQ(2 * key.GetTextBox(L"a").width, length);
  EXPECT_EQ(2, key.GetFontScale());
  EXPECT_NE(2, bold.GetFontScale());
  key.SetFontScale(0);
  EXPECT_NE(0, key.GetFontScale()) << "the font's own again";
}

TEST_F(FontLibTest, AKeyThatNobodyFoundDrawsNothing) {
  const QvFontKey real = Find(L"DejaVu Sans", 10, 0);
  // Opens the font first. Otherwise even the real key would draw nothing, and the empty meshes
  // below would prove little.
  FontLibCreateTextByVector(real, L"a");
  const int family = real.FontFamilyIndex();
  // Three of these have the real family, so the right family alone must not make a key valid.
  const QvFontKey keys[] = {{},           {family, 0, 1}, {family, 4, 0}, {family, -1, 0},
                            {1 << 30, 0, 0}, {-2, 0xFFFFFFFFu}};
  for (const QvFontKey& key : keys) {
    EXPECT_FALSE(key.IsValid());
    EXPECT_FALSE(key.IsLUMEXSymbols());
    EXPECT_EQ(0, key.GetStyle() & kFontBold);
    EXPECT_EQ(0, key.GetTextBox(L"a").width);
    EXPECT_EQ(0, FontLibCreateTextByVector(key, L"a"));
    yx_Mesh mesh;
    FontLibDrawTextByVector(key, L"a", &mesh);
    EXPECT_TRUE(mesh.indices.empty());
  }
  FontLibRemoveAllFonts();
  EXPECT_FALSE(real.IsValid());
  EXPECT_TRUE(Find(L"DejaVu Sans", 10, 0).IsValid()) << "as in the next import";
}

TEST(FontNames, TellTheKindAtTheirEnds) {
  // A row holds the name, the kind and bare name from FontLibGetTypeFontFromName, the name from
  // FontLibGetFontNameForRTF, and the kind and name from FontLibGetFontNameWithPrefix.
  // "iso-1(FNX)" shows how they differ: the first wants a space before the ending and so takes the
  // name for TrueType, while the last finds "(fnx)" at place 5 of the lowered name and rebuilds it
  // as "iso-1 (fnx)".
  const struct {
    const wchar_t* name;
    EFontType kind;
    const wchar_t* bare;
    const wchar_t* inRichText;
    EFontType kindElsewhere;
    const wchar_t* fromElsewhere;
  } cases[] = {
      {L"", kFontUnknown, L"", L"LUMEX UNKNOWN", kFontUnknown, L""},
      {L"Arial", kFontTrueType, L"Arial", L"Arial (TrueType)", kFontPostScript, L"Arial (ps)"},
      {L"Arial (TrueType)", kFontTrueType, L"Arial (TrueType)", L"Arial (TrueType) (TrueType)",
       kFontTrueType, L"Arial"},
      {L"iso-1 (fnx)", kFontUG, L"iso-1", L"iso-1 (fnx)", kFontUG, L"iso-1 (fnx)"},
      {L"iso-1(FNX)", kFontTrueType, L"iso-1(FNX)", L"iso-1(FNX) (TrueType)", kFontUG,
       L"iso-1 (fnx)"},
      {L"SSS1 (font)", kFontCatia, L"SSS1", L"SSS1", kFontPostScript, L"SSS1 (font) (ps)"},
      {L"SSS1", kFontTrueType, L"SSS1", L"SSS1 (TrueType)", kFontCatia, L"SSS1 (font)"},
      {L"sss1", kFontTrueType, L"sss1", L"sss1 (TrueType)", kFontPostScript, L"sss1 (ps)"},
      {L"Times (ps)", kFontPostScript, L"Times", L"Times", kFontPostScript, L"Times (ps) (ps)"},
      {L"LUMEX SYMBOLS", kFontTrueType, L"LUMEX SYMBOLS", L"LUMEX SYMBOLS (TrueType)", kFontUnknown,
       L"LUMEX SYMBOLS"},
  };
  for (const auto& c : cases) {
    QvString bare = c.name, inRichText = c.name, fromElsewhere = c.name;
    EXPECT_EQ(c.kind, FontLibGetTypeFontFromName(bare));
    EXPECT_STREQ(c.bare, bare);
    FontLibGetFontNameForRTF(inRichText);
    EXPECT_STREQ(c.inRichText, inRichText);
    // "SSS1 (font)" gets " (ps)" after its ending, since only the bare "SSS1" is in the list that
    // gives kFontCatia.
    EXPECT_EQ(c.kindElsewhere, FontLibGetFontNameWithPrefix(fromElsewhere));
    EXPECT_STREQ(c.fromElsewhere, fromElsewhere);
  }
}
