// Whole files, as far as their looks become materials.
#include <gtest/gtest.h>

#include <stdexcept>

#include "host/headless/Material.h"
#include "host/headless/Picture.h"
#include "host/headless/Pixels.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/PrcModel.h"
#include "tests/support/Samples.h"

namespace {

using Bytes = std::vector<unsigned char>;
using headless::Material;

Bytes ReadFile(const std::string& name) { return FileBytes("tests/import/data/" + name); }

// The material of a style, by the style's number from 1; 0 is the scene's own.
const Material& MaterialOf(ImportedScene& scene, unsigned style) {
  const e3_LIST<e3_MATERIAL>& materials = scene.Scene().materials;
  // The scene's own material at 0 moves the others up by one, so the number of a style, counted
  // from 1, is its index as it stands. A style that did not arrive throws here instead of reading
  // past the list.
  if (static_cast<int>(style) >= materials.count) throw std::out_of_range("no such material");
  return static_cast<const Material&>(*materials.items[style]);
}

std::vector<float> Color(const Material& material, int parameter) {
  const auto* color = material.parameters.Find<plain::POINT3D>(parameter);
  // A parameter that is not set gives an empty list, which differs from every colour and shows as
  // such in the message.
  return color ? std::vector<float>{color->x, color->y, color->z} : std::vector<float>();
}

float Number(const Material& material, int parameter) {
  const float* number = material.parameters.Find<float>(parameter);
  // The tests take -1 as the sign of a parameter that is not set, so it must not be a value that
  // they expect.
  return number ? *number : -1;
}

// A style that lays a picture over a red material.
unsigned AddTexture(PrcFileStructure& file, const PrcTextureDefinition& definition,
                    const PrcPicture& picture, unsigned next = 0) {
  file.pictures.Add(picture);
  PrcTextureDefinition& added = file.textureDefinitions.Add(definition);
  // Items are numbered from 1, so the size of a list right after an addition is the number of the
  // new item. The same holds for the definition and the application below. The picture that the
  // caller's definition names is overwritten here.
  added.picture = file.pictures.Size();
  PrcMaterial red;
  red.diffuse = file.AddColor(1, 0, 0);
  PrcTextureApplication application;
  application.material = file.AddMaterial(red);
  application.definition = file.textureDefinitions.Size();
  // The number of the application that follows in the chain; 0 ends it.
  application.next = next;
  application.coordinates = 1;
  file.materials.Add(application);
  PrcStyle style;
  // Says that the look is the number of a material. Without it the look is the number of a colour,
  // as in the test of the blue style.
  style.isMaterial = true;
  style.look = file.materials.Size();
  return file.AddStyle(style);
}

}  // namespace

TEST(Materials, EachStyleBecomesOne) {
  PrcModel model;
  PrcFileStructure& file = model.File();
  // An opacity of 51 out of 255, which is the alpha of 0.2 expected below.
  const unsigned green = model.AddStyle({0, 1, 0}, 51);
  PrcMaterial shiny;
  shiny.ambient = file.AddColor(0.25, 0, 0);
  shiny.diffuse = file.AddColor(0.5, 0, 0);
  shiny.emissive = file.AddColor(0, 0, 0.25);
  shiny.specular = file.AddColor(1, 1, 1);
  shiny.shininess = 0.75;
  PrcStyle style;
  style.name = "polished";
  style.isMaterial = true;
  style.look = file.AddMaterial(shiny);
  style.flags[0] = 0x08;  // without light
  const unsigned polished = file.AddStyle(style);
  PrcStyle numbered;
  numbered.name = "Blue.00";  // ends like the identifiers that the reader adds, but has none
  numbered.ids.prc = 0;
  numbered.look = file.AddColor(0, 0, 1);
  const unsigned blue = file.AddStyle(numbered);
  model.AddOccurrence("root");

  ImportedScene scene(model.Write());
  // Three styles and the scene's own material.
  ASSERT_EQ(4, scene.Scene().materials.count);
  EXPECT_EQ(L"Blue.00", MaterialOf(scene, blue).name);
  const Material& plain = MaterialOf(scene, green);
  // This style was given no name, so the reader has to make one up.
  EXPECT_EQ(L"PRCColor#0", plain.name);
  EXPECT_EQ((std::vector<float>{0, 1, 0}), Color(plain, kParamDiffuse));
  EXPECT_FLOAT_EQ(0.2f, Number(plain, kParamAlpha));
  EXPECT_EQ(0u, plain.parameters.Word(kParamUnlit));

  const Material& generic = MaterialOf(scene, polished);
  EXPECT_EQ(L"polished", generic.name);
  EXPECT_EQ((std::vector<float>{0.25, 0, 0}), Color(generic, kParamAmbient));
  EXPECT_EQ((std::vector<float>{0.5, 0, 0}), Color(generic, kParamDiffuse));
  EXPECT_EQ((std::vector<float>{0, 0, 0.25}), Color(generic, kParamEmission));
  EXPECT_EQ((std::vector<float>{1, 1, 1}), Color(generic, kParamSpecular));
  EXPECT_EQ(0.75f, Number(generic, kParamGlossiness));
  // The shiny material says nothing about transparency, so the parameter must be missing and not
  // merely 1.
  EXPECT_EQ(-1, Number(generic, kParamAlpha));
  // Comes from the flag 0x08 of the style; the green one, without it, has 0.
  EXPECT_EQ(1u, generic.parameters.Word(kParamUnlit));
}

TEST(Materials, PixelsBecomeBitmaps) {
  // Two rows of three pixels, of which the first is the lower one.  Rows of 9 bytes are padded.
  const struct {
    int format;
    Bytes stored;
    int channels;
    Bytes shown;
  } cases[] = {
      {2, {1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 12, 13, 14, 15, 16, 17, 18, 19}, 3,
       {11, 12, 13, 14, 15, 16, 17, 18, 19, 1, 2, 3, 4, 5, 6, 7, 8, 9}},
      {3, {1,  2,  3,  100, 4,  5,  6,  101, 7,  8,  9,  102,
           11, 12, 13, 103, 14, 15, 16, 104, 17, 18, 19, 105}, 4,
       {11, 12, 13, 103, 14, 15, 16, 104, 17, 18, 19, 105,
        1,  2,  3,  100, 4,  5,  6,  101, 7,  8,  9,  102}},
      {4, {1, 2, 3, 4, 5, 6}, 3, {4, 4, 4, 5, 5, 5, 6, 6, 6, 1, 1, 1, 2, 2, 2, 3, 3, 3}},
      {5, {1, 100, 2, 101, 3, 102, 4, 103, 5, 104, 6, 105}, 4,
       {4, 4, 4, 103, 5, 5, 5, 104, 6, 6, 6, 105, 1, 1, 1, 100, 2, 2, 2, 101, 3, 3, 3, 102}}};
  // The second stored row comes first in what is shown, as bitmaps are compared from the top.
  // Formats 2 and 3 keep their bytes within a pixel. Formats 4 and 5 have one grey value, which is
  // repeated for red, green and blue: 4 becomes 4, 4, 4, and 4 with alpha 103 becomes 4, 4, 4,
  // 103.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.format);
    PrcModel model;
    model.File().uncompressedFiles = {c.stored};
    PrcPicture picture;
    picture.format = c.format;
    // Files are numbered from 1, so this is the only one stored above.
    picture.uncompressedFile = 1;
    picture.width = 3;
    picture.height = 2;
    const unsigned style = AddTexture(model.File(), {}, picture);
    model.AddOccurrence("root");

    ImportedScene scene(model.Write());
    const Material& material = MaterialOf(scene, style);
    const auto* bitmap = material.parameters.Find<std::string>(MapParameter(0, kMapBitmap));
    ASSERT_TRUE(bitmap);
    const headless::Pixels pixels = headless::BitmapPixels(*bitmap);
    EXPECT_EQ(3, pixels.width);
    EXPECT_EQ(2, pixels.height);
    EXPECT_EQ(c.channels, pixels.channels);
    // The pixels come without the padding of the rows: 2 rows of 3 pixels make 18 bytes with three
    // channels and 24 with four.
    EXPECT_EQ(c.shown, Bytes(pixels.bytes.begin(), pixels.bytes.end()));
    // The formats with alpha must announce it in two places, on the map and on the material as a
    // whole. The others must do so in neither.
    EXPECT_EQ(c.channels == 4, material.maps[0].hasAlpha);
    EXPECT_EQ(c.channels == 4, material.parameters.Word(kParamAlphaInTexture) != 0);
  }
}

TEST(Materials, PictureFilesAreDecodedByTheHost) {
  const struct {
    int format;
    const char* file;
    Bytes firstPixel;
  } cases[] = {{0, "picture.png", {255, 0, 0, 255}}, {1, "picture.jpg", {200, 40, 30}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.file);
    PrcModel model;
    // The whole picture file is stored as it is. No width or height is given for it, since PNG and
    // JPEG files carry their own.
    model.File().uncompressedFiles = {ReadFile(c.file)};
    PrcPicture picture;
    picture.format = c.format;
    picture.uncompressedFile = 1;
    const unsigned style = AddTexture(model.File(), {}, picture);
    model.AddOccurrence("root");

    ImportedScene scene(model.Write());
    // For encoded files the material holds a reference to a picture object, under another
    // parameter than the bitmap made from bare pixels.
    const auto* held = MaterialOf(scene, style).parameters.Find<headless::Reference>(
        MapParameter(0, kMapPicture));
    ASSERT_TRUE(held);
    const headless::Pixels& pixels = static_cast<const headless::Picture*>(held->object)->pixels;
    ASSERT_GT(pixels.bytes.size(), c.firstPixel.size());
    for (std::size_t i = 0; i < c.firstPixel.size(); ++i) {
      // JPEG is lossy, so decoders may differ slightly in a colour; 2 steps of 255 are allowed.
      EXPECT_NEAR(c.firstPixel[i], pixels.bytes[i], 2);
    }
  }
}

TEST(Materials, TexturesFeedTheChannelsOfAMaterial) {
  PrcModel model;
  PrcFileStructure& file = model.File();
  // One pixel each: the first has red, green and blue, the second a grey value and its alpha.
  file.uncompressedFiles = {{1, 2, 3}, {100, 100}};
  PrcPicture dot;
  dot.format = 2;
  dot.uncompressedFile = 1;
  dot.width = dot.height = 1;

  PrcTextureDefinition bumps;
  bumps.attributes = 0x03;  // bump comes before diffuse
  bumps.function = 2;
  bumps.intensities = {0.5};
  bumps.wrapping = {4, 5, 1};
  AddTexture(file, bumps, dot);
  // Kept before the next texture is added, because the size of the list moves on with it.
  const unsigned first = file.materials.Size();

  PrcTextureDefinition moved;
  moved.wrapping = {1, 2, 1};
  moved.transformation = PrcTextureTransformation();
  moved.transformation->behaviour = 0x11;  // a shift and two scales
  moved.transformation->values = {8, 6, 2, 4};
  PrcPicture faint = dot;
  faint.format = 5;
  faint.uncompressedFile = 2;
  // The new application names the one with the bumps as its next, so this texture feeds channel 0
  // and the bumps feed channel 1, although they were added first.
  const unsigned style = AddTexture(file, moved, faint, first);
  model.AddOccurrence("root");

  ImportedScene scene(model.Write());
  const Material& material = MaterialOf(scene, style);
  const auto word = [&](int channel, e3_MAPITEM item) {
    return material.parameters.Word(MapParameter(channel, item));
  };
  const auto number = [&](int channel, e3_MAPITEM item) {
    return Number(material, MapParameter(channel, item));
  };
  EXPECT_EQ(2u | 8u, word(0, kMapFlags));  // clamps T, modulates
  // The scales 2 and 4 become the tiles. The shift is divided by them to give the offsets: 8 / 2 =
  // 4 and 6 / 4 = 1.5.
  EXPECT_EQ(2, number(0, kMapTilesX));
  EXPECT_EQ(4, number(0, kMapTilesY));
  EXPECT_EQ(4, number(0, kMapOffsetX));
  EXPECT_EQ(1.5f, number(0, kMapOffsetY));
  EXPECT_EQ(1u, word(1, kMapFlags));  // clamps S
  EXPECT_EQ(0.5f, number(1, kMapPercentage));
  EXPECT_EQ((std::vector<float>{1, 0, 0}), Color(material, kParamDiffuse));
  EXPECT_EQ(1u, material.parameters.Word(kParamAlphaInTexture));  // whatever lies over it
}
