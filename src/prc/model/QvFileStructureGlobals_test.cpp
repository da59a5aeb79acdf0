/*
 * Checks how the globals of a file structure get into the session's tables, and that the file's
 * own numbers still lead to the right entries there. The tests on the Globals fixture build file
 * structures in memory, read only their globals section and then ask the helper or thepStepSession
 * for the result. All reads of one test share a session and one set of options, so a second read
 * meets what the first has left. The GlobalsOfAFile tests read a whole file through ModelReader
 * instead.
 */
#include "prc/model/QvFileStructureGlobals.h"

#include <gtest/gtest.h>

#include <cmath>
#include <list>

#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvHatchingPattern.h"
#include "prc/graphics/QvLinePattern.h"
#include "prc/graphics/QvMaterialGeneric.h"
#include "prc/graphics/QvPicture.h"
#include "prc/graphics/QvSolidPattern.h"
#include "prc/graphics/QvTextureApplication.h"
#include "prc/graphics/QvTextureDefinition.h"
#include "prc/graphics/QvVPicturePattern.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvFileStructure.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvInfoLoadFile.h"
#include "prc/reading/QvReadParameters.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcEveryRecord.h"
#include "tests/support/RecordReader.h"
#include "tests/support/Samples.h"
#include "tests/support/TestSession.h"

namespace {

/// Reads the globals of file structures into one session.
class Globals : public testing::Test {
 protected:
  /// Answers what the reader answers.  The helper of the last file structure is then in `helper`.
  int Read(const PrcFileStructure& file) { return Read(file, file.Sections(8137)[0].Body()); }

  // Takes the bytes apart from the file structure, so that damaged globals can be read with the
  // identity and the uncompressed files of a sound one.
  int Read(const PrcFileStructure& file, const std::vector<unsigned char>& globals) {
    m_readers.emplace_back(globals);
    // A list never moves its entries, so helpers of earlier reads stay valid while more readers
    // are added.
    RecordReader& reader = m_readers.back();
    helper = &reader.Helper();
    helper->CreateHelperForUserData();
    // Has to be set before the read, because the session keeps the names of shared entries by this
    // identifier.
    helper->Information().SetFileStructureUUID(Uuid(file));
    helper->UncompressedFiles().clear();
    for (const auto& bytes : file.uncompressedFiles) {
      helper->UncompressedFiles().push_back(
          std::make_shared<const std::vector<unsigned char>>(bytes));
    }
    reader->SetInfoLoadFile(&m_info);
    // The structure ends with this call. What it read lives on in the session and the helper; only
    // the ratio has to be copied out.
    QvFileStructure structure;
    const int isRead = structure.FileStructureGlobals().Deserialize2(reader);
    statedRatio = structure.FileStructureGlobals().GraphicParameters().ChordHeightRatio();
    return isRead;
  }

  static QvSerializationUUID Uuid(const PrcFileStructure& file) {
    return {file.uuid[0], file.uuid[1], file.uuid[2], file.uuid[3]};
  }

  /// The style that the last file structure names by `number`.
  const QvCategory1LineStyle& Style(unsigned number) {
    // Two steps: the helper turns the file's number, which counts from 1, into a session index,
    // and the table gives the entry. Use it only for numbers that have a style; for others the
    // helper answers kNone, which is no place in the table.
    return *thepStepSession->LineStyles().Value(helper->GetLineStyleFromIndex(number));
  }

  // Declared first, so that it is there before the readers and goes after them.
  const TestSession session;
  QvReadPrcParameters options;
  QvDeserializationHelper* helper = nullptr;
  double statedRatio = 0;  // of the last file structure
  PrcModel model;
  PrcFileStructure& file = model.File();

 private:
  // Refers to `options` rather than copying them: the tests see there what a read has changed.
  QvInfoLoadFile m_info{L"", options};
  std::list<RecordReader> m_readers;
};

std::vector<float> Channels(const QvRgbColor& color) {
  return {color.Red(), color.Green(), color.Blue()};
}

// `diffuse` is a number from AddColor of the same file structure; it means nothing in another.
PrcMaterial Painted(unsigned diffuse, const char* name) {
  PrcMaterial material;
  material.diffuse = diffuse;
  material.name = name;
  return material;
}

}  // namespace

TEST(GlobalsOfAFile, GiveTwoPaintsInASample) {
  const ModelReader read(Sample("named-groups"));
  ASSERT_TRUE(read.isRead);
  const QvCategory1LineStyles& styles = thepStepSession->LineStyles();
  ASSERT_EQ(2u, styles.Size());
  const struct {
    std::vector<float> diffuse;
    bool isTransparent;
    // Despite the name a higher value is more opaque: 255 belongs to the paint that isn't
    // transparent, and 102 is 0.4 of it.
    int transparency;
  } expected[] = {{{1, 0, 0}, false, 255}, {{0, 0, 1}, true, 102}};
  for (int i = 0; i < 2; ++i) {
    SCOPED_TRACE(i);
    const QvCategory1LineStyle& style = *styles.Value(i);
    ASSERT_TRUE(style.IsMaterial());
    const QvMaterial& material = *style.Material();
    float rgb[3] = {};
    EXPECT_TRUE(material.Diffuse(rgb));
    EXPECT_EQ(expected[i].diffuse, std::vector<float>(rgb, rgb + 3));
    // A style with a material answers the material's diffuse colour as its own.
    EXPECT_EQ(expected[i].diffuse, Channels(style.RgbColor()));
    EXPECT_TRUE(material.Ambient(rgb));
    EXPECT_EQ((std::vector<float>{0, 0, 0}), std::vector<float>(rgb, rgb + 3));
    EXPECT_TRUE(material.Specular(rgb));
    EXPECT_EQ((std::vector<float>{0.75, 0.75, 0.75}), std::vector<float>(rgb, rgb + 3));
    EXPECT_FLOAT_EQ(0.7f, material.Shininess());
    EXPECT_EQ(expected[i].isTransparent, style.TransparencyDefined());
    EXPECT_EQ(expected[i].transparency, style.Transparency());
  }
}

// Red is number 1 in the first file structure and 4 in the second, where green takes 1 to 3. Both
// numbers become the same session index before the materials are compared, so one entry serves
// both. The names don't count in that comparison.
TEST_F(Globals, ShareEqualMaterialsAndKeepTheirNames) {
  PrcFileStructure& other = model.AddFile();
  other.AddColor(0, 1, 0);  // so that its red has another number
  file.AddMaterial(Painted(file.AddColor(1, 0, 0), "signal red"));
  other.AddMaterial(Painted(other.AddColor(1, 0, 0), "lipstick"));
  ASSERT_EQ(1, Read(file));
  ASSERT_EQ(1, Read(other));

  const QvMaterials& materials = thepStepSession->Materials();
  ASSERT_EQ(1u, materials.Size());
  // The shared entry can't carry either name; RebuiltValue puts back the one that belongs to the
  // given file structure.
  EXPECT_FALSE(materials.Value(0)->HasName());
  EXPECT_STREQ(L"signal red", materials.RebuiltValue(0, Uuid(file))->NameVal());
  EXPECT_STREQ(L"lipstick", materials.RebuiltValue(0, Uuid(other))->NameVal());
}

TEST_F(Globals, OfTwoFileStructuresKeepTheirOwnMeaning) {
  // The same looks under other numbers, and between them one that only the second has.
  const auto addLooks = [](PrcFileStructure& structure) {
    const unsigned red = structure.AddColor(1, 0, 0);
    const unsigned paint = structure.AddMaterial(Painted(red, "paint"));
    for (const bool isFirst : {true, false}) {
      PrcTextureApplication& texture = structure.materials.Add<PrcTextureApplication>();
      texture.material = paint;
      // The first texture has the number paint + 1 and names the second, paint + 2; 0 ends the
      // chain. In the first file structure these are 2 and 3, in the other, behind "sky", 3 and 4.
      texture.next = isFirst ? paint + 2 : 0;
      texture.coordinates = isFirst;
    }
    structure.AddStyle({1, 0, 0});
    PrcStyle textured;
    textured.isMaterial = true;
    textured.look = paint + 1;
    structure.AddStyle(textured);
  };
  PrcFileStructure& other = model.AddFile();
  addLooks(file);
  other.AddMaterial(Painted(other.AddColor(0, 0, 1), "sky"));
  other.AddStyle({0, 0, 1});
  addLooks(other);

  ASSERT_EQ(1, Read(file));
  // These are the entries themselves, kept to be compared by address after the second read.
  const QvCategory1LineStyle* const red = &Style(1);
  const QvCategory1LineStyle* const textured = &Style(2);
  ASSERT_EQ(1, Read(other));
  // The blue style comes first in the second file structure, so red moves from number 1 to 2 and
  // the textured one from 2 to 3. Equal addresses show that the entries are shared and not just
  // alike.
  EXPECT_EQ((std::vector<float>{0, 0, 1}), Channels(Style(1).RgbColor()));
  EXPECT_EQ(red, &Style(2));
  EXPECT_EQ(textured, &Style(3));
  EXPECT_EQ((std::vector<float>{1, 0, 0}), Channels(red->RgbColor()));
  const QvMaterials& materials = thepStepSession->Materials();
  // The paint, its two textures and "sky"; the second file structure adds only the last.
  EXPECT_EQ(4u, materials.Size());
  const auto* first = QvCast<QvTextureApplication>(textured->Material().Value());
  ASSERT_TRUE(first);
  const auto* second =
      QvCast<QvTextureApplication>(materials.Value(first->NextTextureIndex()).Value());
  ASSERT_TRUE(second);
  EXPECT_EQ(-1, second->NextTextureIndex());
  EXPECT_EQ(first->MaterialIndex(), second->MaterialIndex());
}

TEST_F(Globals, TranslateWhatStylesName) {
  file.AddColor(0, 1, 0);
  const unsigned red = file.AddColor(1, 0, 0);
  const unsigned paint = file.AddMaterial(Painted(red, "paint"));
  // The session has line patterns of its own from the start. This one is equal to the one at index
  // 6, while {5, 5} is new and goes behind them, to 10.
  file.linePatterns.Add<PrcLinePattern>().lengths = {4, 1.5};  // the standard dashed one
  file.linePatterns.Add<PrcLinePattern>().lengths = {5, 5};
  // A colour takes three numbers, one for each channel: green has 1 to 3 and red 4 to 6. Only the
  // first of the three is translated, so 4 gives session index 3, while 5 falls on a -1 and 7 lies
  // beyond the list. A pattern number without an entry gives 0, the solid line, and not -1.
  const struct {
    const char* what;
    bool isMaterial;
    unsigned look, pattern;
    int color, material;
    unsigned linePattern;
  } cases[] = {
      {"a colour and a standard pattern", false, red, 1, 3, -1, 6},
      {"a material and a new pattern", true, paint, 2, 3, 0, 10},
      {"none", false, 0, 3, -1, -1, 0},
      {"a green channel", false, red + 1, 3, -1, -1, 0},
      {"a colour beyond the list", false, red + 3, 4, -1, -1, 0},
      {"a material beyond the list", true, paint + 1, 0xFFFFFFFF, -1, -1, 0},
      {"the largest number", false, 0xFFFFFFFF, 3, -1, -1, 0},
  };
  for (const auto& c : cases) {
    PrcStyle style;
    style.isMaterial = c.isMaterial;
    style.look = c.look;
    style.pattern = c.pattern;
    file.AddStyle(style);
  }
  ASSERT_EQ(1, Read(file));
  unsigned number = 0;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvCategory1LineStyle& style = Style(++number);
    EXPECT_EQ(c.color, style.LineColorIndex());
    EXPECT_EQ(c.material, style.LineMaterialIndex());
    EXPECT_EQ(c.linePattern, style.LinePatternIndex());
  }
  // The first number behind the last style.
  EXPECT_EQ(QvGraphics::kNone, helper->GetLineStyleFromIndex(number + 1));
}

TEST_F(Globals, FollowChainsOfTexturesAndLeaveOutRings) {
  const auto add = [&](unsigned next) {
    PrcTextureApplication& texture = file.materials.Add<PrcTextureApplication>();
    texture.material = 1;
    texture.next = next;
    texture.coordinates = next + 1;  // so that no two are equal
  };
  file.AddMaterial(Painted(file.AddColor(1, 0, 0), "paint"));
  add(3);  // 2 to 3 to 4, which ends the chain
  add(4);
  add(0);
  add(6);  // 5 and 6 name each other
  add(5);
  add(6);  // 7 leads into the ring
  add(99);
  ASSERT_EQ(1, Read(file));

  const QvMaterials& materials = thepStepSession->Materials();
  // The paint and the chain 2, 3, 4. The last texture of a chain is stored first, so that each
  // finds the session index of its next one: the paint gets 0, number 4 gets 1, number 3 gets 2
  // and number 2 gets 3. The walk below therefore goes 3, 2, 1.
  EXPECT_EQ(4u, materials.Size());
  // This call counts from 0, unlike the one for line styles: 1 is the material with the number 2.
  int index = helper->GetNativeMaterialToSet(1);
  // The numbers written were next + 1, that is 4, 5 and 1; the texture answers indexes, which are
  // one lower.
  for (const int coordinates : {3, 4, 0}) {
    ASSERT_TRUE(materials.ValidIndex(index));
    const auto* texture = QvCast<QvTextureApplication>(materials.Value(index).Value());
    ASSERT_TRUE(texture);
    EXPECT_EQ(coordinates, texture->UVCoordinatesIndex());
    // The textures have no colour of their own here; this is the red of the paint that they name.
    EXPECT_EQ(0, texture->ColorIndex());
    index = texture->NextTextureIndex();
  }
  EXPECT_EQ(-1, index);
  // Numbers 5 to 8: the ring, the texture that leads into it and the one that names 99. Each keeps
  // its place in the map, with -1.
  for (const int leftOut : {4, 5, 6, 7}) EXPECT_EQ(-1, helper->GetNativeMaterialToSet(leftOut));
}

// The walk from the first texture takes in the whole chain and marks it as seen, so the walks from
// the others stop at once. Following the chain anew from each would take about five thousand
// million steps. As each names a different next one, no two are equal and all are stored.
TEST_F(Globals, LongChainsTakeNoLongerThanTheirLength) {
  for (unsigned i = 1; i <= 100000; ++i) {
    file.materials.Add<PrcTextureApplication>().next = i == 100000 ? 0 : i + 1;
  }
  ASSERT_EQ(1, Read(file));
  EXPECT_EQ(100000u, thepStepSession->Materials().Size());
}

TEST_F(Globals, LinesMayBeDressedWithDrawingsThatComeLater) {
  const auto dressed = [](unsigned pattern) {
    PrcStyle style;
    style.isPicturePattern = true;
    style.pattern = pattern;
    return style;
  };
  // Styles stand before the fills in the file, so 2, 3 and 9 can't be resolved while the styles
  // are read. They are settled once all fills are known. Fill 1 is the hatching, 2 and 3 are the
  // two equal drawings, and 9 doesn't exist.
  const unsigned stamps = file.AddStyle(dressed(2));
  const unsigned sameStamps = file.AddStyle(dressed(3));
  const unsigned missing = file.AddStyle(dressed(9));
  file.fills.Add<PrcHatchedFill>().lines = {{{0, 0}, {0, 1}, 0, stamps}};
  for (int i = 0; i < 2; ++i) {
    PrcDrawing stamp;
    stamp.Polyline({{0, 0, 0}, {1, 1, 0}});
    file.fills.Add<PrcPictureFill>().drawing = std::make_shared<PrcDrawing>(stamp);
  }
  ASSERT_EQ(1, Read(file));

  EXPECT_TRUE(Style(stamps).IsLinePatternVPicture());
  EXPECT_EQ(1u, Style(stamps).VPictureLinePatternIndex());
  // Both drawings become session pattern 1, which makes the two styles equal; settling then merges
  // them.
  EXPECT_EQ(&Style(stamps), &Style(sameStamps));
  EXPECT_FALSE(Style(missing).IsLinePatternVPicture());
  // A drawing that doesn't exist leaves a solid line, not a style without a pattern.
  EXPECT_EQ(0u, Style(missing).LinePatternIndex());
  const auto* hatches = QvCast<QvHatchingPattern>(thepStepSession->Patterns().Value(0).Value());
  ASSERT_TRUE(hatches);
  // The hatching was read before the styles were settled, yet its lines must name the index that
  // the helper gives afterwards.
  EXPECT_EQ(helper->GetLineStyleFromIndex(stamps), hatches->LinesDef()[0].Style());
}

TEST_F(Globals, FillsNameColorsMaterialsAndEachOther) {
  file.AddColor(0, 1, 0);
  const unsigned red = file.AddColor(1, 0, 0);
  const unsigned paint = file.AddMaterial(Painted(red, "paint"));
  PrcSolidFill& plain = file.fills.Add<PrcSolidFill>();
  plain.look = red;
  // Names a fill that comes later, so the links are translated only after the whole list is in.
  plain.next = 3;
  PrcSolidFill& painted = file.fills.Add<PrcSolidFill>();
  painted.isMaterial = true;
  painted.look = paint;
  PrcDottedFill& dots = file.fills.Add<PrcDottedFill>();
  dots.color = red;
  dots.next = 9;
  ASSERT_EQ(1, Read(file));

  const QvPatterns& patterns = thepStepSession->Patterns();
  ASSERT_EQ(3u, patterns.Size());
  const auto* first = QvCast<QvSolidPattern>(patterns.Value(0).Value());
  const auto* second = QvCast<QvSolidPattern>(patterns.Value(1).Value());
  ASSERT_TRUE(first && second);
  EXPECT_EQ(3, first->ColorIndex());
  // Number 3 is the third fill, at session index 2, as the table was empty before.
  EXPECT_EQ(2, first->NextPatternIndex());
  EXPECT_EQ(0, second->MaterialIndex());
  // The second fill names only the paint, and answers its diffuse colour.
  EXPECT_EQ(3, second->ColorIndex());
  EXPECT_EQ(-1, patterns.Value(2)->NextPatternIndex());
}

TEST_F(Globals, EntriesOfANewerKindKeepTheirPlace) {
  file.AddColor(1, 0, 0);
  // A record with another type code than a style's. It leaves a -1 in the map; were it dropped
  // instead, the red style would slip from number 2 to 1.
  file.styles.Add(PrcCustomRecord(799));
  PrcStyle red;
  red.look = 1;
  const unsigned number = file.AddStyle(red);
  ASSERT_EQ(1, Read(file));
  EXPECT_EQ(QvGraphics::kNone, helper->GetLineStyleFromIndex(1));
  EXPECT_EQ((std::vector<float>{1, 0, 0}), Channels(Style(number).RgbColor()));
}

TEST_F(Globals, StylesBeyondTheRangeOfEntitiesAreNone) {
  PrcStyle style;
  for (unsigned i = 0; i < 65537; ++i) {
    // Different widths keep the styles from being merged, so that number n has session index n -
    // 1.
    style.width = i;
    file.AddStyle(style);
  }
  ASSERT_EQ(1, Read(file));
  // 65534 is the last index that the helper hands out; the two numbers after it answer kNone.
  EXPECT_EQ(65534, helper->GetLineStyleFromIndex(65535));
  EXPECT_EQ(QvGraphics::kNone, helper->GetLineStyleFromIndex(65536));
  EXPECT_EQ(QvGraphics::kNone, helper->GetLineStyleFromIndex(65537));
}

TEST_F(Globals, GovernTheTessellationWhereTheyMakeSense) {
  // Ratio and angle are judged apart: with 0 and 20 the import keeps its 600 and takes the 20.
  // Values that are negative, infinite or no number count as not given.
  const struct {
    const char* what;
    double ratio, angle;
    bool useFileData;
    double expectedRatio, expectedAngle;
  } cases[] = {
      {"those of the file", 300, 20, true, 300, 20},
      {"those of the import", 300, 20, false, 600, 40},
      {"nothing to divide by", 0, 20, true, 600, 20},
      {"no numbers", NAN, INFINITY, true, 600, 40},
      {"negative ones", -300, -20, true, 600, 40},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Assigned in place, as m_info refers to this object; otherwise a case would start with the
    // settings of the one before.
    options = QvReadPrcParameters();
    options.SetUseFileDataForSettings(c.useFileData);
    file.chordHeightRatio = c.ratio;
    file.angleTolerance = c.angle;
    EXPECT_EQ(1, Read(file));
    EXPECT_EQ(c.expectedRatio, options.GraphicParameters().ChordHeightRatio());
    EXPECT_EQ(c.expectedAngle, options.GraphicParameters().AngleToleranceDeg());
    // The file structure keeps a sound ratio of its own even when the import is told not to use
    // the file's.
    EXPECT_EQ(c.ratio > 0 ? 300 : 600, statedRatio);
  }
}

TEST_F(Globals, SayNothingAboutTheNextFileStructure) {
  file.chordHeightRatio = 300;
  file.angleTolerance = 20;
  ASSERT_EQ(1, Read(file));
  // The options aren't reset between the reads. The zeros must be what brings back 600 and 40, so
  // the reader passes them on instead of skipping them.
  file.chordHeightRatio = file.angleTolerance = 0;
  ASSERT_EQ(1, Read(file));
  EXPECT_EQ(600, options.GraphicParameters().ChordHeightRatio());
  EXPECT_EQ(40, options.GraphicParameters().AngleToleranceDeg());
}

TEST_F(Globals, ThatAreDamagedEndWhereTheirDataEnds) {
  const PrcModel full = PrcEveryRecord();
  const PrcFileStructure& looks = const_cast<PrcModel&>(full).File();
  const PrcSection globals = looks.Sections(8137)[0];
  PrcWriter sound;
  globals.WriteBody(sound);
  ASSERT_EQ(1, Read(looks, sound.Bytes()));

  // Tries each length that lacks more than the last 8 bytes. Every one of these must be refused,
  // wherever the data ends.
  for (std::size_t size = 0; size + 8 < sound.Bytes().size(); ++size) {
    const std::vector<unsigned char> cut(sound.Bytes().begin(), sound.Bytes().begin() + size);
    EXPECT_EQ(0, Read(looks, cut)) << size << " bytes";
  }
  int refused = 0;
  // Replaces one written number at a time and leaves the rest as it was. The values cover none,
  // the first entry, a place beyond short lists and the edges of signed and unsigned numbers.
  for (std::size_t number = 0; number < sound.NumberCount(); ++number) {
    for (const unsigned value : {0u, 1u, 1000u, 0x80000000u, 0xFFFFFFFFu}) {
      PrcWriter out;
      out.Falsify(number, value);
      globals.WriteBody(out);
      // A single read may go either way, as long as it returns; only the total is checked.
      refused += !Read(looks, out.Bytes());
    }
  }
  EXPECT_GT(refused, 100);  // false counts; false indexes are none
}

TEST(GlobalsOfAFile, DontHandTheirLastGraphicsToTheNextSection) {
  PrcModel model;
  PrcFileStructure& file = model.File();
  // Coordinate systems are the last list of the globals, so layer 3 is the latest graphics when
  // the section ends.
  file.coordinateSystems.Add<PrcCoordinateSystem>().graphics.layer = 3;
  model.AddOccurrence("root", model.AddPart("part"));
  const ModelReader read(model.Write());
  ASSERT_TRUE(read.isRead);
  // Shows that the layer was really read; without that the next check would prove nothing.
  EXPECT_EQ(3, thepStepSession->CoordSystems()[0]->Layer());
  EXPECT_EQ(QvGraphics::kNone, read.model->ProductOccurences()[0]->Part()->Layer());
}
