/*
 * Turns a chain of texture applications into the map slots of one host material. SetMaps walks the
 * chain, and Channel picks a slot for each texture. The first texture to reach a slot fills it
 * through SetMap, which writes flags, placement, strength and UV channel before SetPicture hands
 * over the image. PNG and JPEG data is decoded by the host, while raw pixels are rearranged into a
 * bitmap in memory. The answers about transparency travel back up to SetMaps, which stores a
 * single flag for the whole material.
 */
#include "plugin/TextureMaps.h"

#include <bitset>
#include <cstdint>
#include <cstring>
#include <limits>
#include <vector>

#include "foundation/QvLimits.h"
#include "plugin/E3DLLFunc.h"
#include "plugin/HostPtr.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "prc/graphics/QvPicture.h"
#include "prc/graphics/QvTextureApplication.h"
#include "prc/graphics/QvTextureDefinition.h"
#include "prc/model/QvStepSession.h"

namespace {

/// One map of a material.
class Map {
 public:
  // Keeps a reference, so the material has to outlive this object.
  Map(e3_MATERIAL& material, int channel) : m_material(material), m_channel(channel) {}

  e3_WORD Get(e3_MAPITEM item) {
    return m_material.GetParam(MapParameter(m_channel, item), 0, kValueHost);
  }
  void Set(e3_MAPITEM item, e3_WORD value) {
    m_material.SetParam(MapParameter(m_channel, item), value, kValueHost);
  }
  // Narrows to float and passes the address of a local, which is valid only until SetParam
  // returns.
  void Set(e3_MAPITEM item, double value) {
    const float number = static_cast<float>(value);
    m_material.SetParam(MapParameter(m_channel, item), e3_Address(&number), kValueFloat);
  }
  // Writes to the material's own record of the map, not through SetParam as the setters do.
  void MarkAlpha() { m_material.maps[m_channel].hasAlpha = true; }

 private:
  e3_MATERIAL& m_material;
  int m_channel;
};

// A material has one map for each channel.  A texture that feeds several goes to the first of them.
int Channel(const QvTextureDefinition& definition) {
  using Definition = QvTextureDefinition;
  constexpr struct {
    unsigned int attributes;
    int channel;
  } kChannels[] = {{Definition::kEmission, 7},
                   {Definition::kAmbient, 6},
                   {Definition::kSpecular, 5},
                   {Definition::kRefraction, 4},
                   {Definition::kOpacity, 2},
                   {Definition::kBump, 1},
                   {Definition::kDiffuse, 0},
                   {Definition::kSphericalReflection | Definition::kCubicalReflection, 3}};
  // The order of the rows is the priority: a texture for both emission and diffuse gets 7, as
  // emission comes first.
  for (const auto& entry : kChannels) {
    if (definition.HasMappingAttribute(entry.attributes)) return entry.channel;
  }
  // A texture without a known attribute is treated as a diffuse one.
  return 0;
}

bool Clamps(int wrappingMode) {
  // Relies on the clamping modes being neighbours in the enumeration, from border to edge.
  return wrappingMode >= QvTextureDefinition::kClampToBorder &&
         wrappingMode <= QvTextureDefinition::kClampToEdge;
}

void SetPlacement(Map& map, const QvTextureTransformation& transformation) {
  // Zero, negative and NaN scales become 1, so the divisions below are always by a positive
  // number.
  const auto scaleOrOne = [](double scale) { return scale > 0 ? scale : 1.0; };
  const double scaleS = scaleOrOne(transformation.TextureScaleS());
  const double scaleT = scaleOrOne(transformation.TextureScaleT());
  // Offsets are divided by the scale: a position of 0.5 at scale 2 gives 0.25.
  double x = transformation.TexturePositionS() / scaleS;
  double y = transformation.TexturePositionT() / scaleT;
  const double angle = transformation.TextureRotationAngle();
  if (angle > 0) {
    // Both old values are kept, because x is overwritten before y is computed from it.
    const double s = x;
    const double t = y;
    x = (s + t) / (2 * angle);
    y = (t - s) / (2 * angle);
    map.Set(kMapAngle, angle);
  }
  map.Set(kMapOffsetX, x);
  map.Set(kMapOffsetY, y);
  map.Set(kMapTilesX, scaleS);
  map.Set(kMapTilesY, scaleT);
}

void SetEncodedPicture(Map& map, const QvPicture& picture, const plain::e3_GUID& format) {
  const HostPtr<e3_STREAM> stream(api->CreateStream(nullptr, 0, kStreamInMemory));
  const HostPtr<e3_PICTURE> decoded(api->CreatePicture());
  if (!stream || !decoded) return;
  stream->Write(picture.GetBinaryData().data(), picture.GetBinaryData().size());
  // Writing leaves the stream at its end; decoding has to start at the first byte.
  stream->Seek(0, kSeekStart);
  // If decoding fails, the map keeps its other settings and gets no picture.
  if (!decoded->Decode(stream.get(), format, api->GetLoadingContext(0, 0))) return;
  map.Set(kMapPicture, e3_Address(decoded.get()));
}

struct BitmapHeader {
  std::int32_t size = 40;
  std::int32_t width = 0;
  std::int32_t height = 0;
  std::int16_t planes = 1;
  std::int16_t bitsPerPixel = 0;
  std::int32_t compression = 0;
  std::int32_t imageSize = 0;
  std::int32_t resolutions[2] = {};
  std::int32_t colorCounts[2] = {};
};
static_assert(sizeof(BitmapHeader) == 40, "the header as the host reads it");

// Rows are padded to four bytes.
std::uint64_t ScanBytes(std::uint64_t width, unsigned int bitsPerPixel) {
  // Rounds the bits up to whole 32-bit words: 3 pixels of 24 bits are 72 bits, thus 3 words or 12
  // bytes.
  return (width * bitsPerPixel + 31) / 32 * 4;
}

// A bitmap stores blue, green, red and alpha.  The first row of the picture is its lowest.
void SetBitmap(Map& map, const QvPicture& picture, unsigned int channels) {
  // Channels are 1 for grey, 2 for grey with alpha, 3 for RGB and 4 for RGBA, so an even count
  // means alpha.
  const bool isGrey = channels < 3;
  const bool hasAlpha = channels % 2 == 0;
  const unsigned int bytesPerPixel = hasAlpha ? 4 : 3;
  const std::uint64_t width = picture.GetPixelWidth();
  const std::uint64_t height = picture.GetPixelHeight();
  const std::uint64_t rowSize = ScanBytes(width, 8 * bytesPerPixel);
  const std::vector<unsigned char>& pixels = picture.GetBinaryData();
  // Dividing avoids a product that could overflow. A 2 by 2 RGB picture needs 12 bytes: 12 / 3 / 2
  // = 2 lets it pass, while 11 bytes give 1 and it is refused.
  if (width == 0 || height == 0 || width > pixels.size() / channels / height) return;
  // Keeps the image size, and with it width and height, within the header's signed 32-bit fields.
  if (rowSize > std::numeric_limits<std::int32_t>::max() / height) return;
  if (auto* import = QvNuvoCascadedAttributes::stm_psGlobalHelper) {
    // Bitmaps draw on a total kept in the global helper. A refused one adds nothing to it; without
    // a helper this limit does not apply.
    if (rowSize * height > kMaxBitmapBytes - import->bitmapBytes) return;
    import->bitmapBytes += rowSize * height;
  }

  BitmapHeader header;
  header.width = static_cast<std::int32_t>(width);
  header.height = static_cast<std::int32_t>(height);
  header.bitsPerPixel = static_cast<std::int16_t>(8 * bytesPerPixel);
  header.imageSize = static_cast<std::int32_t>(rowSize * height);
  // The vector starts zeroed, so the padding at the end of each row stays zero.
  std::vector<unsigned char> bitmap(sizeof header + rowSize * height);
  std::memcpy(bitmap.data(), &header, sizeof header);
  const unsigned char* from = pixels.data();
  for (std::uint64_t row = 0; row < height; ++row) {
    unsigned char* to = bitmap.data() + sizeof header + row * rowSize;
    for (std::uint64_t i = 0; i < width; ++i, from += channels, to += bytesPerPixel) {
      // Grey repeats its one value in blue, green and red; RGB swaps its first and third bytes.
      to[0] = from[isGrey ? 0 : 2];
      to[1] = from[isGrey ? 0 : 1];
      to[2] = from[0];
      if (hasAlpha) to[3] = from[channels - 1];
    }
  }
  map.Set(kMapBitmap, e3_Address(bitmap.data()));
  if (hasAlpha) map.MarkAlpha();
}

// Tells whether the picture may be transparent in places.
bool SetPicture(Map& map, const QvPicture& picture) {
  // The answer depends on the format alone; no pixel is examined.
  switch (picture.Format()) {
    case kPicturePng: SetEncodedPicture(map, picture, kPicturePNG); return true;
    case kPictureJpeg: SetEncodedPicture(map, picture, kPictureJPEG); return false;
    case kPictureRgb: SetBitmap(map, picture, 3); return false;
    case kPictureRgba: SetBitmap(map, picture, 4); return true;
    case kPictureGrey: SetBitmap(map, picture, 1); return false;
    case kPictureGreyAlpha: SetBitmap(map, picture, 2); return true;
    case kPictureUnknown:
    case kPictureUrl: break;  // no file has one
  }
  return false;
}

bool SetMap(Map& map, const QvTextureApplication& texture) {
  const QvTextureDefinition& definition = texture.TextureDefinition();
  // Starts from the flags already there and only adds bits: clamping both ways with modulation
  // adds 1 + 2 + 8 = 11.
  e3_WORD flags = map.Get(kMapFlags);
  if (Clamps(definition.TextureWrappingModeS())) flags |= 1;
  if (Clamps(definition.TextureWrappingModeT())) flags |= 2;
  if (definition.TextureFunction() == QvTextureDefinition::kModulate) flags |= 8;
  map.Set(kMapFlags, flags);
  if (const auto* placement = definition.TextureTransformation()) SetPlacement(map, *placement);
  const QvTArray<double>& intensities = definition.MappingAttributesIntensities();
  // Only the first intensity is used; without one the map keeps its percentage.
  if (intensities.GetSize() > 0) map.Set(kMapPercentage, intensities[0]);
  // A negative index leaves the UV channel as it was.
  if (texture.UVCoordinatesIndex() >= 0) {
    map.Set(kMapUVChannel, static_cast<e3_WORD>(texture.UVCoordinatesIndex()));
  }
  return SetPicture(map, definition.GetPictureConst());
}

}  // namespace

void SetMaps(e3_MATERIAL& material, const QvTextureApplication& texture) {
  const QvMaterials& materials = thepStepSession->Materials();
  std::bitset<kMapChannels> taken;
  bool hasAlpha = false;
  const QvTextureApplication* next = &texture;
  // A damaged file may lay a million textures over each other, for each of its styles.
  for (unsigned int i = 0; next && i < kMaxNesting; ++i) {
    const int channel = Channel(next->TextureDefinition());
    Map map(material, channel);
    // Later textures for a taken channel are skipped whole, so their pictures cost no decoding and
    // don't affect the alpha flag.
    if (!taken[channel]) hasAlpha |= SetMap(map, *next);
    taken.set(channel);
    const int index = next->NextTextureIndex();
    // An invalid index ends the chain. One that leads back to an earlier texture is stopped by the
    // loop's limit.
    next = materials.ValidIndex(index) ? QvCast<QvTextureApplication>(materials.Value(index))
                                       : nullptr;
  }
  // Set even when false, so an earlier value does not linger.
  material.SetParam(kParamAlphaInTexture, hasAlpha, kValueHost);
}
