/*
 * Writes records with chosen fields, reads them back and checks the outcome, for texture
 * transformations, definitions and applications. A marker byte behind each record shows whether
 * reading stopped at the right place, which matters because many fields are stored only when
 * others ask for them. The transformations are also held against matrices built with Open
 * CASCADE's gp classes. Tests that need the tables of materials and definitions create a
 * TestSession first.
 */
#include "prc/graphics/QvTextureDefinition.h"

#include <gp_GTrsf.hxx>
#include <gtest/gtest.h>

#include <random>

#include "prc/graphics/QvMaterialGeneric.h"
#include "prc/graphics/QvSolidPattern.h"
#include "prc/graphics/QvTextureApplication.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/model/QvStepSession.h"
#include "tests/support/PrcLooks.h"
#include "tests/support/RecordReader.h"
#include "tests/support/TestSession.h"

namespace {

// Read one bit too early or too late, this pattern gives another number, whatever the bits around
// it are.
constexpr unsigned char kMark = 0xA5;

/// Reads a record, and expects the reader to stand right behind it.
template <class T>
int ReadToItsEnd(const PrcRecord& record, T& read, unsigned version = 8137) {
  // Writer and reader get the same version, since the meaning of some values depends on it.
  PrcWriter out(version);
  record.WriteBody(out);
  out.Char(kMark);
  RecordReader reader(out.Bytes(), version);
  // A failed read is returned, not reported, so that a caller can expect it, as the case of free
  // axes with a mirror does.
  if (!read.Deserialize2(reader)) return 0;
  unsigned next = 0;
  // EXPECT and not ASSERT: a fatal assertion needs a function that returns void.
  EXPECT_EQ(1, reader->get_bits(8, &next));
  EXPECT_EQ(kMark, next);
  return 1;
}

QvPtr<QvTextureDefinition> Read(const PrcTextureDefinition& record, unsigned version = 8137) {
  const QvPtr<QvTextureDefinition> definition = new QvTextureDefinition;
  // A failure is reported here, but the definition is returned all the same, so callers never get
  // null.
  EXPECT_EQ(1, ReadToItsEnd(record, *definition, version));
  return definition;
}

// `values` must stand in the order in which ReadMatrix takes them: translation, axes, scale,
// perspective. The flips keep their defaults and are set by the caller where they matter.
PrcTextureTransformation Moved(bool is2D, unsigned behaviour, std::vector<double> values) {
  PrcTextureTransformation moved;
  moved.twoDimensional = is2D;
  moved.behaviour = behaviour;
  moved.values = std::move(values);
  return moved;
}

}  // namespace

// Flips reach the matrix only in the plane and with a scale for each axis: {2, 3} with flipS gives
// -2 and 3, while a single 2 with both flips stays 2 and 2. In the turned case the stored axis {0,
// 2} is shortened to {0, 1}, and the second axis, {-1, 0}, follows from the right angle.
TEST(QvTextureTransformation, ReadsEachPartThatItsFirstByteAnnounces) {
  const struct {
    const char* what;
    PrcTextureTransformation record;
    bool flipS, flipT;
    // Column by column: elements 12 to 14 hold the translation, and 3, 7, 11 and 15 the
    // perspective.
    std::vector<double> columns;  // 16 elements; none for a failure
  } cases[] = {
      {"nothing", Moved(true, 0, {}), false, false,
       {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}},
      {"shifted and turned", Moved(true, 0x03, {5, 6, 0, 2}), false, false,
       {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 5, 6, 0, 1}},
      {"free axes with a mirror", Moved(true, 0x24, {1, 0, 0, 1}), false, false, {}},
      {"flipped with a scale for each axis", Moved(true, 0x10, {2, 3}), true, false,
       {-2, 0, 0, 0, 0, 3, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}},
      {"flipped with one scale", Moved(true, 0x08, {2}), true, true,
       {2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}},
      {"perspective in the plane", Moved(true, 0x40, {7, 8, 9}), false, false,
       {1, 0, 0, 7, 0, 1, 0, 8, 0, 0, 1, 0, 0, 0, 0, 9}},
      {"perspective in space", Moved(false, 0x40, {6, 7, 8, 9}), false, false,
       {1, 0, 0, 6, 0, 1, 0, 7, 0, 0, 1, 8, 0, 0, 0, 9}},
      {"mirrored in the plane, after scaling", Moved(true, 0x14, {2, 3}), false, false,
       {2, 0, 0, 0, 0, -3, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}},
      {"mirrored in space, where nothing flips", Moved(false, 0x14, {2, 3, 4}), true, true,
       {2, 0, 0, 0, 0, 3, 0, 0, 0, 0, -4, 0, 0, 0, 0, 1}},
      {"free axes in space", Moved(false, 0x20, {0, 0, 2, 3, 0, 0, 0, 4, 0}), false, false,
       {0, 0, 1, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // A copy, because the cases are const and the flips still have to go in.
    PrcTextureTransformation record = c.record;
    record.flipS = c.flipS;
    record.flipT = c.flipT;
    QvTextureTransformation moved;
    // Stops the test when reading ends otherwise than expected, as the matrix would then mean
    // nothing. For an expected failure the loop below has no elements to compare.
    ASSERT_EQ(c.columns.empty() ? 0 : 1, ReadToItsEnd(record, moved));
    for (std::size_t i = 0; i < c.columns.size(); ++i) {
      // The expected numbers are whole and are compared exactly. A -0.0 left by a negative scale
      // still equals 0.
      EXPECT_EQ(c.columns[i], moved.TextureMatrixTransformation()[i]) << "element " << i;
    }
  }
}

TEST(QvTextureTransformation, AgreesWithTheExactKernel) {
  // Seeded by default, so that each run draws the same sequence and a failure can be repeated.
  std::mt19937 random;
  const auto real = [&](double from, double to) {
    return std::uniform_real_distribution<double>(from, to)(random);
  };
  // Ends after the first round that fails, instead of repeating its messages up to a thousand
  // times.
  for (int i = 0; i < 1000 && !HasFailure(); ++i) {
    // The angle stays within half a turn either way, so its absolute value is the angle between
    // the axes. The scales keep clear of 0, where an axis would lose its direction.
    const double angle = real(-3, 3), x = real(-9, 9), y = real(-9, 9), s = real(0.5, 2),
                 t = real(0.5, 2);
    QvTextureTransformation moved;
    // 0x13 announces a shift, a turn and a scale for each axis. The axis is given as cosine and
    // sine, and the second one is left to the reader.
    ASSERT_EQ(1, ReadToItsEnd(Moved(true, 0x13, {x, y, std::cos(angle), std::sin(angle), s, t}),
                              moved));

    gp_Trsf turn;
    turn.SetRotation(gp::OZ(), angle);
    // Has to come after SetRotation, which sets the translation part as well.
    turn.SetTranslationPart(gp_Vec(x, y, 0));
    gp_GTrsf expected(turn), scale;
    scale.SetValue(1, 1, s);
    scale.SetValue(2, 2, t);
    // Multiplies on the right, so the scale acts on a point before the turn and the shift.
    expected.Multiply(scale);
    // gp_GTrsf has three rows, so the perspective row is not compared. Rows and columns count from
    // 1 on both sides.
    for (int row = 1; row <= 3; ++row) {
      for (int column = 1; column <= 4; ++column) {
        EXPECT_NEAR(expected.Value(row, column),
                    moved.TextureMatrixTransformation().Val14(row, column), 1e-12);
      }
    }
    EXPECT_NEAR(s, moved.TextureScaleS(), 1e-12);
    EXPECT_NEAR(t, moved.TextureScaleT(), 1e-12);
    // The angle comes back without its sign: turns of 0.5 and -0.5 both give 0.5.
    EXPECT_NEAR(std::fabs(angle), moved.TextureRotationAngle(), 1e-6);
    // The shift goes into the matrix as it was read, and neither turn nor scale alters it, so it
    // must match exactly.
    EXPECT_EQ(x, moved.TexturePositionS());
  }
}

TEST(QvTextureTransformation, CanBeSetFromItsParts) {
  QvTextureTransformation moved;
  moved.Set({5, 6}, {1, 2}, -0.5, {-2, 3}, /*flipS=*/true, /*flipT=*/false);
  gp_GTrsf expected, scale;
  expected.SetTranslationPart(gp_XYZ(-1, -2, 0));
  // The sign comes from flipS, the size from the given -2. The second scale stays 3, as flipT is
  // false.
  scale.SetValue(1, 1, -2);
  scale.SetValue(2, 2, 3);
  gp_Trsf turn, move;
  turn.SetRotation(gp::OZ(), -0.5);
  // The centre {1, 2} plus the position {5, 6}.
  move.SetTranslation(gp_Vec(6, 8, 0));
  // The factors stand in the same order as in Set: back by the centre, scale, turn, move.
  for (const gp_GTrsf& next : {scale, gp_GTrsf(turn), gp_GTrsf(move)}) expected.Multiply(next);
  for (int row = 1; row <= 3; ++row) {
    for (int column = 1; column <= 4; ++column) {
      EXPECT_NEAR(expected.Value(row, column),
                  moved.TextureMatrixTransformation().Val14(row, column), 1e-12);
    }
  }
  moved.Set({}, {}, 0, {-2, 3}, /*flipS=*/true, /*flipT=*/false);
  // The scale is told as a size, without the sign that the flip has put into the matrix.
  EXPECT_EQ(2, moved.TextureScaleS());
  EXPECT_TRUE(moved.TextureFlipS());
}

TEST(QvTextureDefinition, ReadsOnlyWhatOtherFieldsAskFor) {
  PrcTextureDefinition record;
  // With one dimension a single wrapping mode is read, so the second stays at kRepeat although the
  // record names 2.
  record.dimension = 1;
  record.wrapping = {5, 2, 2};
  EXPECT_EQ(QvTextureDefinition::kMirroredRepeat, Read(record)->TextureWrappingModeS());
  EXPECT_EQ(QvTextureDefinition::kRepeat, Read(record)->TextureWrappingModeT());
  EXPECT_FALSE(Read(record)->TextureTransformation());

  record.dimension = 3;
  // Type 3 is kOperator, which makes the operator and its placement part of the record.
  record.mappingType = 3;
  record.mappingOperator = 2;
  record.mappingPlacement = PrcPlacement::At({1, 2, 3});
  record.attributes = QvTextureDefinition::kBump | QvTextureDefinition::kOpacity;
  record.intensities = {0.5, 0.25};
  record.components = {15, 1};
  record.function = QvTextureDefinition::kBlend;
  // Sources other than 0 bring their destinations with them. The marker would be missed if these
  // were not read.
  record.blendSourceRgb = record.blendSourceAlpha = 3;
  record.applyingMode = QvTextureDefinition::kAlphaTest;
  record.transformation = Moved(true, 0x08, {2});
  const QvPtr<QvTextureDefinition> full = Read(record);
  EXPECT_TRUE(full->HasMappingAttribute(QvTextureDefinition::kOpacity));
  EXPECT_FALSE(full->HasMappingAttribute(QvTextureDefinition::kDiffuse));
  EXPECT_EQ(0.5, full->MappingAttributesIntensities()[0]);
  EXPECT_EQ(2, full->TextureWrappingModeT());
  ASSERT_TRUE(full->TextureTransformation());
  EXPECT_EQ(2, full->TextureTransformation()->TextureScaleS());

  record.function = 5;  // what lies beyond the known values is read as none
  record.wrapping = {9, -1, 0};
  // Now no destinations follow, and the unknown function brings no blend colour either.
  record.blendSourceRgb = record.blendSourceAlpha = 0;
  EXPECT_EQ(QvTextureDefinition::kUnknownFunction, Read(record)->TextureFunction());
  EXPECT_EQ(QvTextureDefinition::kUnknownMode, Read(record)->TextureWrappingModeS());
}

TEST(QvTextureDefinition, IsEqualByWhatIsUsed) {
  PrcTextureDefinition plain;
  plain.dimension = 3;
  plain.intensities = {0.0};
  plain.components = {15};
  plain.mappingType = 3;
  plain.mappingPlacement = PrcPlacement::At({1, 2, 3});
  plain.transformation = Moved(true, 0x08, {2});
  // Copies the plain record and changes one thing, so that each case tests a single field.
  const auto with = [&](auto change) {
    PrcTextureDefinition changed = plain;
    change(changed);
    return changed;
  };
  const struct {
    const char* what;
    PrcTextureDefinition other;
    bool isEqual;
  } cases[] = {
      {"the same", plain, true},
      {"another name", with([](auto& d) { d.name = "bricks"; }), true},
      {"another third wrapping mode", with([](auto& d) { d.wrapping[2] = 2; }), true},
      {"another second one", with([](auto& d) { d.wrapping[1] = 2; }), false},
      {"an intensity next to it", with([](auto& d) { d.intensities = {1e-300}; }), false},
      {"other components", with([](auto& d) { d.components = {1}; }), false},
      {"no placement", with([](auto& d) { d.mappingPlacement.reset(); }), false},
      {"another transformation", with([](auto& d) { d.transformation->values = {3}; }), false},
      {"none", with([](auto& d) { d.transformation.reset(); }), false},
  };
  const QvPtr<QvTextureDefinition> first = Read(plain);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvTextureDefinition> second = Read(c.other);
    EXPECT_EQ(c.isEqual, first->EqualData(*second));
    // Equal definitions must share a hash. Different ones may share it too, so nothing is asked of
    // them.
    EXPECT_TRUE(!c.isEqual || first->DataHash() == second->DataHash());
  }

  // Old writers had another number for all four components.
  const auto old = with([](auto& d) { d.components = {21}; });
  // 21 is 0x15, which version 8029 reads as 15, the value in `plain`. From 8030 on it stays 21 and
  // the definitions differ.
  EXPECT_TRUE(Read(old, 8029)->EqualData(*first));
  EXPECT_FALSE(Read(old, 8030)->EqualData(*first));
}

TEST(QvSolidPattern, CanBeFilledWithAPicture) {
  // Must stand before Create, whose material is looked up in the session's tables below.
  const TestSession session;
  const QvPtr<QvSolidPattern> pattern = QvSolidPattern::Create(
      /*picture=*/5, /*size=*/{2, 2}, /*origin=*/{7, 8}, /*angle=*/0.5, /*scale=*/10);
  ASSERT_TRUE(pattern->IsMaterial());
  const QvPtr<QvMaterial> material = thepStepSession->Materials().Value(pattern->MaterialIndex());
  const auto* texture = QvCast<QvTextureApplication>(material.Value());
  ASSERT_TRUE(texture);
  // No material with colours lies under this texture.
  EXPECT_EQ(-1, texture->ColorIndex());
  const QvTextureDefinition& definition = texture->TextureDefinition();
  EXPECT_EQ(QvTextureDefinition::kReplace, definition.TextureFunction());
  // The size 2 times the scale 10.
  EXPECT_DOUBLE_EQ(20, definition.TextureTransformation()->TextureScaleS());
  EXPECT_DOUBLE_EQ(0.5, definition.TextureTransformation()->TextureRotationAngle());
}

TEST(QvTextureDefinition, TellsHowItFeedsEachChannel) {
  using Definition = QvTextureDefinition;
  QvTextureContent content;
  content.attributes = Definition::kDiffuse | Definition::kOpacity | Definition::kEmission;
  for (const double intensity : {0.25, 0.5, 0.75}) content.intensities.Add(intensity);
  // One value fewer than there are channels, to reach the default for a short array.
  for (const unsigned char components : {1, 2}) content.components.Add(components);
  const Definition definition(content);
  EXPECT_EQ(3u, definition.HowManyMappingAttributes());
  EXPECT_EQ(0.25, definition.MappingAttributeIntensity(Definition::kDiffuse));
  // Opacity is the second channel set, after diffuse, and emission the third, so they take the
  // values at indexes 1 and 2.
  EXPECT_EQ(0.5, definition.MappingAttributeIntensity(Definition::kOpacity));
  EXPECT_EQ(0.75, definition.MappingAttributeIntensity(Definition::kEmission));
  EXPECT_EQ(1.0, definition.MappingAttributeIntensity(Definition::kBump)) << "not fed";
  // The array does have a second value, 2, but being too short it is passed over as a whole.
  EXPECT_EQ(15, definition.MappingAttributeComponents(Definition::kOpacity)) << "one is missing";
}

TEST(QvTextureApplication, HasTheColorsAndAlphasOfItsMaterial) {
  const TestSession session;
  const QvPtr<QvMaterialGeneric> plain = new QvMaterialGeneric;
  plain->Set({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 1, 1}, 0.5f, 0.1f, 0.2f, 0.3f, 0.4f);
  const QvPtr<QvMaterial> textured = QvTextureApplication::Create(
      static_cast<int>(thepStepSession->Materials().Insert(plain, nullptr)), QvTextureContent());
  // The same expectations hold for the bare material and for the texture over it, which passes the
  // questions on to that material.
  for (const QvPtr<QvMaterial>& material : {QvPtr<QvMaterial>(plain), textured}) {
    float rgb[3] = {};
    EXPECT_TRUE(material->Emissive(rgb));
    EXPECT_EQ(1, rgb[2]);
    EXPECT_EQ(3, material->ColorIndex());
    EXPECT_EQ(0.5f, material->Shininess());
    EXPECT_EQ(0.1f, material->AmbientAlpha());
    EXPECT_EQ(0.2f, material->DiffuseAlpha());
    EXPECT_EQ(0.3f, material->EmissiveAlpha());
    EXPECT_EQ(0.4f, material->SpecularAlpha());
  }
  // Without a material there are no colours to ask, and the alpha is 1.
  EXPECT_EQ(1, QvTextureApplication::Create(-1, QvTextureContent())->DiffuseAlpha());
  // Create has put only the definition into a table; the application itself was not inserted among
  // the materials.
  EXPECT_EQ(-1, thepStepSession->Materials().Update(*textured, QvSerializationUUID(1, 0, 0, 0)));
}
