/*
 * Reads the description of how a picture is laid on a surface, compares and hashes it, and answers
 * what the picture does to one channel of the material. The record has no fixed layout: fields
 * read early, such as the dimension, the mapping type or the blend function, decide which later
 * ones are there at all. The reading steps must therefore keep their order, and what is not stored
 * keeps its default. Comparison follows the same conditions for the blend colour and the alpha
 * test, so that values without effect don't make two definitions differ.
 */
#include "prc/graphics/QvTextureDefinition.h"

#include <algorithm>
#include <bitset>
#include <string_view>

#include "prc/graphics/QvDataHash.h"
#include "prc/graphics/QvPicture.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"

// Reads one of the values 0 to `last`; others are 0, which stands for unknown.
static int stReadChoice(QvDeserialization* reader, int last, int& choice) {
  if (!reader->Read(choice)) return 0;
  // An unknown value doesn't fail the record: a wrapping mode of 9, where 5 is the last, becomes 0
  // and reading goes on.
  if (choice < 0 || choice > last) choice = 0;
  return 1;
}

// get_bits fills an unsigned int, so the value makes a detour through one. On failure `byte` is
// left as it was.
static int stReadByte(QvDeserialization* reader, unsigned char& byte) {
  unsigned int value = 0;
  if (!reader->get_bits(8, &value)) return reader->Fail();
  byte = static_cast<unsigned char>(value);
  return 1;
}

bool QvMappingType::operator==(const QvMappingType& other) const {
  if (type != other.type || mappingOperator != other.mappingOperator) return false;
  // Two missing placements are equal, one missing is not. Past this line both can be dereferenced,
  // and they are compared by value, not by pointer.
  if (!transfo || !other.transfo) return !transfo && !other.transfo;
  return transfo->IsEqual(*other.transfo, QvgMath::ZeroTol());
}

int QvMappingType::Deserialize(QvDeserialization* reader) {
  if (!stReadChoice(reader, kOperator, type)) return 0;
  // Operator and placement are stored for kOperator alone. Trying to read them for another type
  // would eat into the fields that follow the mapping.
  if (type != kOperator) return 1;
  if (!stReadChoice(reader, kCubical, mappingOperator)) return 0;
  return reader->ReadOptionalRecord(kPrcCartesianTransformation, transfo);
}

const QvPicture& QvTextureDefinition::GetPictureConst() const {
  static const QvPicture none;
  const QvPictures& pictures = thepStepSession->Pictures();
  return pictures.ValidIndex(m.picture) ? *pictures.Value(m.picture) : none;
}

// The bytes count, so that 0.0 and -0.0 differ.
static std::string_view stBytes(const QvTArray<double>& values) {
  // A view into the array's own storage, not a copy: it holds only as long as `values` lives and
  // is not changed.
  return {reinterpret_cast<const char*>(values.begin()), values.GetSize() * sizeof(double)};
}

bool QvTextureDefinition::EqualData(const QvTextureDefinition& other) const {
  if (&other == this) return true;
  const QvTextureContent& o = other.m;
  const auto isEqual = [](double a, double b) { return QvgMath::IsEqual(a, b); };
  if (m.picture != o.picture || m.dimension != o.dimension ||
      m.attributes != o.attributes || m.function != o.function ||
      !std::equal(std::begin(m.blendFactors), std::end(m.blendFactors), o.blendFactors) ||
      m.applyingMode != o.applyingMode || m.wrapping[0] != o.wrapping[0] ||
      m.wrapping[1] != o.wrapping[1] || !(m.mapping == o.mapping)) {
    return false;
  }
  // The functions are known to be equal by now, so testing one side is enough. The same goes for
  // the applying modes below.
  if (m.function == kBlend && !std::equal(std::begin(m.blendColor), std::end(m.blendColor),
                                          o.blendColor, isEqual)) {
    return false;
  }
  if (TextureApplyingMode(kAlphaTest) &&
      (m.alphaTest != o.alphaTest || !isEqual(m.alphaReference, o.alphaReference))) {
    return false;
  }
  // Once both are known to have a transformation or both to lack one, testing this side makes it
  // safe to dereference the other.
  if (m.transformation.has_value() != o.transformation.has_value() ||
      (m.transformation &&
       !m.transformation->IsEqual(*o.transformation, QvgMath::ZeroTol()))) {
    return false;
  }
  return stBytes(m.intensities) == stBytes(o.intensities) &&
         m.components == o.components;
}

// Fields left out, such as the mapping and the blend values, cost no more than a shared hash,
// which EqualData then sorts out. The intensities go in as bytes because EqualData compares them
// as bytes.
std::size_t QvTextureDefinition::DataHash() const {
  std::size_t hash = QvDataHash(this, m.picture, m.attributes, m.function, m.wrapping[0],
                                m.wrapping[1], stBytes(m.intensities));
  for (int i = 0; m.transformation && i < 16; ++i) {
    const double element = m.transformation->TextureMatrixTransformation()[i];
    hash = QvDataHash(this, hash, QvHashCell(element, QvgMath::ZeroTol()));
  }
  return hash;
}

// Nine bits cover the channels from 0x0001 to 0x0100; higher ones are dropped. For 0x0105 the
// result is 3.
static unsigned int stCountChannels(unsigned int attributes) {
  return static_cast<unsigned int>(std::bitset<9>(attributes).count());
}

unsigned int QvTextureDefinition::HowManyMappingAttributes() const {
  return stCountChannels(m.attributes);
}

// The values stand in the order of the channels that are set.
template <class Value>
Value QvTextureDefinition::OfChannel(EMappingAttribute attribute, const QvTArray<Value>& values,
                                     Value unsaid) const {
  // An array shorter than the number of channels is not used at all, not even for the channels it
  // could reach.
  if (!HasMappingAttribute(attribute) || values.GetSize() < HowManyMappingAttributes()) {
    return unsaid;
  }
  // `attribute` must be a single bit, as taking 1 from it gives a mask of the channels before it.
  // With channels 0x0105 and kOpacity, 0x0105 & 0x0003 leaves one bit, so the value is at index 1.
  return values[static_cast<int>(stCountChannels(m.attributes & (attribute - 1)))];
}

double QvTextureDefinition::MappingAttributeIntensity(EMappingAttribute attribute) const {
  return OfChannel(attribute, m.intensities, 1.0);
}

unsigned char QvTextureDefinition::MappingAttributeComponents(EMappingAttribute attribute) const {
  // The type is spelled out because 0x0F is an int and would clash with the array's unsigned char
  // in deduction.
  return OfChannel<unsigned char>(attribute, m.components, 0x0F);
}

int QvTextureDefinition::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  unsigned int picture = 0;
  if (!reader->Read(picture)) return 0;
  m.picture =
      reader->Helper()->GraphicsMaps().GetPictureToSet(static_cast<int>(picture - 1));  // 0: none
  if (!stReadByte(reader, m.dimension)) return 0;
  if (!m.mapping.Deserialize(reader) || !ReadAttributes(reader)) return 0;
  if (!ReadBlending(reader) || !ReadAlphaTest(reader)) return 0;
  // One mode is read even for a dimension of 0 or 1, then one for each further dimension up to
  // three. Modes that are not read stay at kRepeat.
  for (int i = 0; i < 3 && (i == 0 || i < m.dimension); ++i) {
    if (!stReadChoice(reader, kMirroredRepeat, m.wrapping[i])) return 0;
  }
  if (!ReadTransformation(reader)) return 0;
  return reader->CheckSchemaForNewData(kPrcTextureDefinition) ? 1 : reader->Fail();
}

int QvTextureDefinition::ReadAttributes(QvDeserialization* reader) {
  if (!reader->Read(m.attributes)) return 0;
  const auto readIntensity = [reader](double& intensity) { return reader->get_double(&intensity); };
  const auto readComponents = [reader](unsigned char& components) {
    if (!stReadByte(reader, components)) return 0;
    // Up to this version writers meant all four, and wrote 0x15 for 0x0F.
    if (reader->FileVersion() <= 8029 && components == 0x15) components = 0x0F;
    return 1;
  };
  // The lengths are not held against the number of channels here; OfChannel does that when a value
  // is asked for.
  return reader->ReadValues(m.intensities, readIntensity) &&
         reader->ReadValues(m.components, readComponents);
}

int QvTextureDefinition::ReadBlending(QvDeserialization* reader) {
  if (!stReadChoice(reader, kDecal, m.function)) return 0;
  for (int i = 0; m.function == kBlend && i < 4; ++i) {
    if (!reader->Read(m.blendColor[i])) return 0;
  }
  // Each source factor has a destination, unless it is unknown.
  constexpr int lastFactor = 11;
  // Elements 0 and 1 belong to the colour, 2 and 3 to the alpha. A source of 0 leaves its
  // destination at 0 and takes nothing more from the record.
  for (int source = 0; source < 4; source += 2) {
    if (!stReadChoice(reader, lastFactor, m.blendFactors[source])) return 0;
    if (m.blendFactors[source] != 0 &&
        !stReadChoice(reader, lastFactor, m.blendFactors[source + 1])) {
      return 0;
    }
  }
  return 1;
}

int QvTextureDefinition::ReadAlphaTest(QvDeserialization* reader) {
  if (!stReadByte(reader, m.applyingMode)) return 0;
  // Without the alpha test neither the test nor its reference is stored, and both stay 0.
  if (!TextureApplyingMode(kAlphaTest)) return 1;
  constexpr int lastTest = 8;
  if (!stReadChoice(reader, lastTest, m.alphaTest)) return 0;
  return reader->Read(m.alphaReference);
}

int QvTextureDefinition::ReadTransformation(QvDeserialization* reader) {
  bool isMoved = false;
  if (!reader->Read(isMoved)) return 0;
  // Without the flag nothing more is read and the optional stays empty. Otherwise emplace makes a
  // fresh transformation in place, and the record is read straight into it.
  return !isMoved || reader->ReadTyped(kPrcTextureTransformation, [&] {
    return m.transformation.emplace().Deserialize2(reader);
  });
}
