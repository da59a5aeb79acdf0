/*
 * Checks parameters against a table before it stores or answers them. The table says which value
 * type an id must be set with, which classes own it, and in which form it is kept. Setting reads
 * through the caller's address where the form asks for it and keeps a copy under the caller's id;
 * getting turns the copy back into a word, an address, or bytes written to the caller's address.
 * Ids of all material map channels share the table rows of the first channel.
 */
#include "host/headless/ParameterStore.h"

#include <cstring>

#include "host/headless/Pixels.h"
#include "host/headless/Complain.h"
#include "host/headless/Object.h"

namespace headless {

namespace {

// Tells how the incoming word is read: as the value itself, as the address of one, or as an object
// to be counted. WordAt is given by address but kept, and answered, as a plain word.
enum class Form { Word, WordAt, Float, Color, Text, Block, Bitmap, Object };

// One bit for a class, so class numbers must stay below 32.
constexpr unsigned int Bit(e3_TYPE type) { return 1u << type; }
constexpr unsigned int kEverywhere = ~0u;

struct Parameter {
  int id;
  e3_VALUETYPE valueType;
  Form form;
  // A mask of Bit values. A class outside the mask is refused just like an unknown id.
  unsigned int owners;
};

// The search takes the first row that fits both id and owner. A new row also needs a form that Set
// and Get agree on.
const Parameter kParameters[] = {
    {kParamMetadata, kValueInterface, Form::Object, kEverywhere},
    {kParamDoubleSided, kValueHost, Form::Word,
     Bit(kClassNode) | Bit(kClassMesh) | Bit(kClassSprite)},
    {kParamExtendedStyle, kValueHost, Form::WordAt, Bit(kClassNode) | Bit(kClassScene)},
    {kParamCamera, kValueNone, Form::Word, Bit(kClassNode) | Bit(kClassCamera)},
    {kParamGeoMasterProjection, kValueBlob, Form::Block, Bit(kClassNode)},
    {kParamGeoReferenceProjection, kValueBlob, Form::Block, Bit(kClassNode)},
    {kParamEntity, kValueInt, Form::Word, Bit(kClassNode)},
    {kParamTolerance, kValueFloat, Form::Float, Bit(kClassNode) | Bit(kClassScene)},
    {kParamLineWidth, kValueFloat, Form::Float, Bit(kClassMesh)},
    {kParamSmoothAngle, kValueFloat, Form::Float, Bit(kClassMesh)},
    {kParamZoom, kValueFloat, Form::Float, Bit(kClassCamera)},
    {kParamCameraActive, kValueInt, Form::Word, Bit(kClassCamera)},
    {kParamCameraTarget, kValueInt, Form::Word, Bit(kClassCamera)},
    {kParamUnits, kValueHost, Form::Float, Bit(kClassScene)},
    {kParamFog, kValueHost, Form::Word, Bit(kClassScene)},
    {kParamGeometriesCompressible, kValueInt, Form::Word, Bit(kClassScene)},
    {kParamGeometriesCompressed, kValueInt, Form::Word, Bit(kClassScene)},
    {kParamTessellations, kValueInt, Form::Word, Bit(kClassScene)},
    {kParamTessellationsCompressed, kValueInt, Form::Word, Bit(kClassScene)},
    {kParamMetadataEntries, kValueInt, Form::Word, Bit(kClassScene)},
    {kParamAmbient, kValueHost, Form::Color, Bit(kClassMaterial)},
    {kParamDiffuse, kValueHost, Form::Color, Bit(kClassMaterial)},
    {kParamSpecular, kValueHost, Form::Color, Bit(kClassMaterial)},
    {kParamEmission, kValueHost, Form::Color, Bit(kClassMaterial)},
    {kParamTextureFile, kValueNarrowText, Form::Text, Bit(kClassMaterial)},
    {kParamAlpha, kValueFloat, Form::Float, Bit(kClassMaterial)},
    {kParamAlphaInTexture, kValueHost, Form::Word, Bit(kClassMaterial)},
    {kParamGlossiness, kValueFloat, Form::Float, Bit(kClassMaterial)},
    {kParamUnlit, kValueHost, Form::Word, Bit(kClassMaterial)},
    // The items of a material's maps, in its first channel.
    {MapParameter(0, kMapFlags), kValueHost, Form::Word, Bit(kClassMaterial)},
    {MapParameter(0, kMapTilesX), kValueFloat, Form::Float, Bit(kClassMaterial)},
    {MapParameter(0, kMapTilesY), kValueFloat, Form::Float, Bit(kClassMaterial)},
    {MapParameter(0, kMapOffsetX), kValueFloat, Form::Float, Bit(kClassMaterial)},
    {MapParameter(0, kMapOffsetY), kValueFloat, Form::Float, Bit(kClassMaterial)},
    {MapParameter(0, kMapAngle), kValueFloat, Form::Float, Bit(kClassMaterial)},
    {MapParameter(0, kMapPercentage), kValueFloat, Form::Float, Bit(kClassMaterial)},
    {MapParameter(0, kMapBitmap), kValueHost, Form::Bitmap, Bit(kClassMaterial)},
    {MapParameter(0, kMapPicture), kValueHost, Form::Object, Bit(kClassMaterial)},
    {MapParameter(0, kMapUVChannel), kValueHost, Form::Word, Bit(kClassMaterial)},
};

const Parameter* FindParameter(e3_TYPE owner, int id) {
  // Folds a later map channel onto the first by keeping the low byte: within the range, 0x4103 is
  // looked up as 0x4003. The caller's id is unchanged, so Set still stores each channel under its
  // own key.
  if (id >= MapParameter(0, e3_MAPITEM{}) && id < MapParameter(kMapChannels, e3_MAPITEM{})) {
    id = 0x4000 + (id & 0xFF);
  }
  for (const Parameter& parameter : kParameters) {
    if (parameter.id == id && (parameter.owners & Bit(owner))) return &parameter;
  }
  return nullptr;
}

// Copies the bytes out, so the address need not be aligned for T. It must not be null; Set deals
// with zero before it comes here.
template <class T>
T At(e3_WORD address) {
  T value;
  std::memcpy(&value, reinterpret_cast<const void*>(address), sizeof value);
  return value;
}

// Answers 1 once the value is written, or 0 for a null address, where nothing is written.
template <class T>
e3_WORD CopyTo(e3_WORD address, const T& value) {
  if (!address) return 0;
  std::memcpy(reinterpret_cast<void*>(address), &value, sizeof value);
  return 1;
}

}  // namespace

// The value type must match the table exactly; nothing is converted. A refused value leaves the
// earlier one in place.
int ParameterStore::Set(int id, e3_WORD value, e3_VALUETYPE valueType) {
  const Parameter* parameter = FindParameter(type, id);
  if (!parameter || parameter->valueType != valueType) {
    Complain("%s has no parameter %d of type %d", ClassName(type), id, valueType);
    return 0;
  }
  const Form form = parameter->form;
  // Words and objects come before the test for zero, because zero is a value for them: a word of 0
  // is stored, and a null object replaces the one held. For the forms given by address, zero
  // erases the parameter.
  if (form == Form::Word) {
    values.insert_or_assign(id, value);
  } else if (form == Form::Object) {
    // The temporary gives its count back at the end of the line, while the copy in the map holds
    // one of its own. An object that was held before is released.
    values.insert_or_assign(id, Reference(reinterpret_cast<e3_EXTENSION*>(value)));
  } else if (!value) {
    values.erase(id);
  } else if (form == Form::WordAt) {
    values.insert_or_assign(id, e3_WORD{At<std::uint32_t>(value)});
  } else if (form == Form::Float) {
    values.insert_or_assign(id, At<float>(value));
  } else if (form == Form::Color) {
    values.insert_or_assign(id, At<plain::POINT3D>(value));
  } else if (form == Form::Text) {
    values.insert_or_assign(id, std::string(reinterpret_cast<const char*>(value)));
  } else if (form == Form::Block) {
    const auto block = At<plain::TextBlock>(value);
    // The block's size counts a terminator, which is not kept: size 5 stores 4 bytes, and size 0
    // stores none. Get adds the one again.
    values.insert_or_assign(id, std::string(block.text, block.size ? block.size - 1 : 0));
  } else {
    std::string bitmap = CopyBitmap(reinterpret_cast<const unsigned char*>(value));
    // Returns before the map is touched, so a refused bitmap does not displace the one already
    // held.
    if (bitmap.empty()) return 0;
    values.insert_or_assign(id, std::move(bitmap));
  }
  return 1;
}

e3_WORD ParameterStore::Get(int id, e3_WORD value) const {
  // These sixteen ids are answered with 0 before the table is searched, and so without a
  // complaint.
  if (id >= kParamOldMetadata && id < kParamOldMetadata + 16) return 0;
  const Parameter* parameter = FindParameter(type, id);
  if (!parameter) {
    Complain("%s has no parameter %d", ClassName(type), id);
    return 0;
  }
  const auto found = values.find(id);
  // An unset parameter answers 0 and leaves the caller's memory alone. The smoothing angle
  // differs: it writes -1 and answers 1.
  if (found == values.end()) return id == kParamSmoothAngle ? CopyTo(value, -1.0f) : 0;

  const Value& held = found->second;
  if (const auto* word = std::get_if<e3_WORD>(&held)) return *word;
  // No reference is added for the caller here.
  if (const auto* reference = std::get_if<Reference>(&held)) return e3_Address(reference->object);
  if (const auto* number = std::get_if<float>(&held)) return CopyTo(value, *number);
  if (const auto* color = std::get_if<plain::POINT3D>(&held)) return CopyTo(value, *color);
  const auto& bytes = std::get<std::string>(held);
  // Texts and bitmaps are answered by the address of the stored bytes, which holds until the
  // parameter is set again or erased, or the store ends. The pointer in a block below has the same
  // life.
  if (parameter->form != Form::Block) return e3_Address(bytes.data());
  return CopyTo(value, plain::TextBlock{bytes.size() + 1, bytes.data()});
}

}  // namespace headless
