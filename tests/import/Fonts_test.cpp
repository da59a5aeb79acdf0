// The notes of a file come in the fonts that it asks for.
#include <gtest/gtest.h>

#include "foundation/QvUnicode.h"
#include "foundation/QvUniqueList.h"
#include "host/scene/POINT3D.h"
#include "markup/QvMarkup.h"
#include "prc/graphics/QvRgbColor.h"
#include "prc/model/QvPartDefinition.h"
#include "tessellation/data/QvMarkupTessData.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/Json.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcEveryRecord.h"
#include "tests/support/Samples.h"
#include "text/yx_Fonts.h"

namespace {

using Words = std::vector<unsigned int>;

// Two files share this stem: the .prc is imported, and the .json tells by the name of each note
// which font it must come in.
const std::string kFile = "tests/import/data/notes/fonts";

// Both overloads bring a font into the same form, family, size and style number, as in "DejaVu
// Sans 12 0". One comparison then covers all three and prints them when they differ.
std::string Description(const QvMarkupTessData& drawing) {
  QvString family;
  unsigned short size = 0;
  char style = 0;
  QvRgbColor color;
  if (!drawing.GetInfoFont(family, size, style, color)) return "no font";
  // The style is a char, which std::to_string promotes to int, so the text holds its number and
  // not a character.
  return QvToUTF8(family) + " " + std::to_string(size) + " " + std::to_string(style);
}

std::string Description(const Json& font) {
  const std::map<std::string, int> bits = {{"bold", kFontBold},
                                           {"italic", kFontItalic},
                                           {"underlined", kFontUnderlined},
                                           {"struck out", kFontStrikeOut},
                                           {"overlined", kFontOverlined}};
  int style = 0;
  // The words of a style add up as bits. A word that the table lacks makes at() throw, so a
  // misspelt truth cannot pass for a plain font.
  for (const Json& word : font["style"].Items()) style |= bits.at(word.Text());
  const std::string& family = font["family"].Text();
  // No system is expected to have this family, so its notes must come in DejaVu Sans instead. The
  // test also wants the key of such a note, and of no other, to be marked as stretched.
  return (family == "Quill of Nowhere" ? "DejaVu Sans" : family) + " " +
         std::to_string(static_cast<int>(font["size"].Number())) + " " + std::to_string(style);
}

}  // namespace

TEST(Fonts, AreThoseThatTheFileAsksFor) {
  const std::vector<unsigned char> truth = FileBytes(kFile + ".json");
  const Json notes = Json::Parse(std::string(truth.begin(), truth.end()))["notes"];
  // The widths from the first import, by the name of the note, for the second import to be held
  // against.
  std::map<std::string, Words> drawings;
  for (const char* import : {"first", "second"}) {
    SCOPED_TRACE(import);
    const ModelReader read(FileBytes(kFile + ".prc"));
    ASSERT_TRUE(read.isRead);
    QvUniqueList<QvMarkup> markups;
    for (const QvPtr<QvProductOccurence>& root : read.model->ProductOccurences()) {
      // Markups may hang on a root or on its part, so both add to one list. Its size must equal
      // the number of notes in the truth, which catches lost notes as well as extra ones.
      root->GetMarkups(markups, nullptr);
      if (root->Part()) root->Part()->GetMarkups(markups, nullptr);
    }
    EXPECT_EQ(notes.Items().size(), markups.GetSize());
    for (const QvPtr<QvMarkup>& markup : markups) {
      const std::string name = QvToUTF8(markup->LocalName());
      const QvMarkupTessData& drawing = *markup->Tessellation();
      // One font is compared for each note, that of its first text.
      const Json& font = notes[name]["texts"].Items()[0]["font"];
      EXPECT_EQ(Description(font), Description(drawing)) << name;

      QvFontKey key;
      QvRgbColor color;
      drawing.GetInfoFont(key, color);
      EXPECT_EQ(font["family"].Text() == "Quill of Nowhere", key.Has(kFontStretched)) << name;
      const Words words(drawing.SizeWire().begin(), drawing.SizeWire().end());
      // emplace leaves an existing entry alone and returns it. The first import therefore stores
      // its widths and compares them with themselves, and the second is compared with those of the
      // first.
      EXPECT_EQ(words, drawings.emplace(name, words).first->second) << "another key than before";
    }
  }
}

TEST(Fonts, AreNumberedThroughTheFamilies) {
  PrcModel file = PrcEveryRecord();
  file.File().defaultFont = "Quill of Elsewhere";
  // Keys are counted on from one family to the next: 0 and 1 are the two of DejaVu Serif, 2 to 4
  // those of the second family, and 5 is beyond the table. The stored size is one more than the
  // real one, so 13 gives 12, 11 gives 10, and 0 means no font at all. A stored 1 is size 0, for
  // which 10 is expected.
  file.File().fonts = {{"DejaVu Serif", 0, {{13, 0}, {13, kFontBold}}},
                       {"Quill of Nowhere", 40, {{0, 0}, {11, kFontUnderlined}, {1, 0}}}};
  const ModelReader read(file.Write());
  ASSERT_TRUE(read.isRead);
  const struct {
    const char* what;
    const wchar_t* family;
    int size;
    int style;
    bool isStretched = false;
  } keys[] = {{"plain", L"DejaVu Serif", 12, 0},
              {"bold", L"DejaVu Serif", 12, kFontBold},
              {"no font", nullptr, 0, 0},
              {"ours for one that nobody has", L"DejaVu Sans", 10, kFontUnderlined, true},
              {"size 0", L"DejaVu Sans", 10, 0, true},
              {"beyond the table", nullptr, 0, 0}};
  for (unsigned int i = 0; i < std::size(keys); ++i) {
    SCOPED_TRACE(keys[i].what);
    // The index into the expected rows is also the number of the key, so the rows must keep the
    // order of the table above.
    const QvFontKey key = read.helper.GetHelperAtIndex(0)->MarkupHelper().GetFontKey(i);
    EXPECT_STREQ(keys[i].family, key.GetFontFamilyName());
    EXPECT_EQ(keys[i].size, key.GetFontSize());
    EXPECT_EQ(keys[i].style, key.GetStyle());
    EXPECT_EQ(keys[i].isStretched, key.Has(kFontStretched));
  }
}

TEST(Fonts, AreNotAskedForByAFileWithoutTexts) {
  PrcModel file = PrcEveryRecord();
  // The only key has the stored size 0, which names no font, so nothing in this file gives a
  // reason to look for one.
  file.File().fonts = {{"DejaVu Sans", 0, {{0, 0}}}};
  const ModelReader read(file.Write());
  ASSERT_TRUE(read.isRead);
  EXPECT_EQ(-1, yx_GetVectorFont(L"DejaVuSans", 10)) << "the system's fonts are in use";
}

// It has them in the place of letters, which would say something else in any other font.
TEST(Fonts, SignsOfTheSymbolFontShowWithoutIt) {
  PrcModel model;
  // Each family has one key here, so font 1 of a note is the symbol font and font 2 is DejaVu
  // Sans.
  model.File().fonts = {{"LUMEX SYMBOLS", 0, {{13, 0}}}, {"DejaVu Sans", 0, {{13, 0}}}};
  PrcPart& part = model.AddPart();
  const auto addNote = [&](unsigned font, const char* text) {
    const auto drawing = std::make_shared<PrcDrawing>();
    drawing->Font(font);
    drawing->Text(text, 20, 4);
    PrcMarkup& note = part.markups.markups.Add<PrcMarkup>();
    note.tessellation = drawing;
    part.markups.annotations.Add(PrcAnnotationItem(note));
  };
  // In the symbol font n, #, j and m stand for the signs of diameter, plus-minus, position and the
  // circled M, which the second note spells out in Unicode. The third note has the letters of the
  // first in the ordinary font and must keep them as letters.
  addNote(1, "n#jm 8");
  addNote(2, "\u2300\u00B1\u2316\u24C2 8");
  addNote(2, "n#jm 8");
  model.AddOccurrence("", part);

  const ImportedScene scene(model.Write());
  std::vector<std::vector<POINT3D>> texts;
  for (const headless::Mesh* mesh : scene.Meshes()) {
    texts.emplace_back(mesh->vertices, mesh->vertices + mesh->vertexCount);
  }
  ASSERT_EQ(3u, texts.size());
  // The vertices can be compared exactly because all three notes are drawn with the same two
  // numbers after their text, so only the font and the characters differ.
  EXPECT_TRUE(texts[0] == texts[1]);
  EXPECT_FALSE(texts[0] == texts[2]) << "letters of other fonts are letters";
}
