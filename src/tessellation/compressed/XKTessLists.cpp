#include "tessellation/compressed/XKTessLists.h"

#include <algorithm>
#include <cstdint>

#include "foundation/QvTypeCodes.h"
#include "tessellation/compressed/XKDeserializeList.h"

// Faces without triangles take nothing in the file, so that a single number can claim any amount of
// them, in each of very many small meshes.  Bodies have few: these many are believed, and more
// where there are many triangles.
static constexpr unsigned int kFacesToBelieve = 256;
static constexpr unsigned int kFacesForTriangle = 4;

int XKTessLists::Deserialize(QvDeserialization* reader) {
  if (!reader->get_boolean(&isCalculated) || !reader->get_boolean(&hasFaces)) return reader->Fail();
  if (!ReadVertices(reader) || !ReadTriangles(reader) || !ReadKnown(reader)) return 0;
  if (!ReadNormals(reader) || !ReadColorsAndStyles(reader) || !ReadTextures(reader)) return 0;
  bool hasBehaviours = false;
  if (!reader->Read(hasBehaviours)) return 0;
  if (hasBehaviours && !XKDeserializeList(reader, 8, behaviours)) return 0;
  // The mesh stands, even where something newer behind it is damaged.
  reader->CheckSchemaForNewData(kPrcTess3DCompressed);
  return 1;
}

int XKTessLists::ReadVertices(QvDeserialization* reader) {
  if (!reader->Read(quantum)) return 0;
  if (reader->FileVersion() >= 7031) {
    float x = 0.0f, y = 0.0f, z = 0.0f;
    if (!XKDeserializeFloat(reader, x) || !XKDeserializeFloat(reader, y) ||
        !XKDeserializeFloat(reader, z)) {
      return 0;
    }
    origin = PrcPt(x, y, z);
  }
  QvTArray<signed char> widths;
  return XKDeserializeList(reader, 6, widths) &&
         XKDeserializeIntegers(reader, widths, offsets.values);
}

// Each index is stored as its distance from the one before, and so is the width of that distance.
static int stReadIndexes(QvDeserialization* reader, const QvTArray<signed char>& widthSteps,
                         QvTArray<unsigned int>& indexes) {
  QvXKDeserialization compact(reader);
  indexes = QvTArray<unsigned int>(widthSteps.GetSize());
  long long width = 0;
  unsigned int last = 0;
  unsigned int* index = indexes.begin();
  for (const signed char step : widthSteps) {
    width += step;
    int distance = 0;
    const unsigned int bits = static_cast<unsigned int>(std::clamp(width, 1LL, 33LL));
    if (!compact.GetIntFromBinary(bits, distance)) return reader->Fail();  // so is one of 33
    *index++ = last += distance;
  }
  return 1;
}

int XKTessLists::ReadTriangles(QvDeserialization* reader) {
  QvTArray<signed char> widthSteps;
  if (!XKDeserializeList(reader, 2, continuations.values)) return 0;
  if (!XKDeserializeList(reader, 6, widthSteps)) return 0;
  if (!stReadIndexes(reader, widthSteps, faceOf.values)) return 0;

  QvTArray<unsigned int>& indexes = faceOf.values;
  unsigned int last = 0;
  for (unsigned int& face : indexes) {
    if (!hasFaces && face == 0xFFFFFFFF) face = 0;  // so says a writer that has no number for it
    last = std::max(last, face);
  }
  const std::uint64_t believed =
      kFacesToBelieve + std::uint64_t{kFacesForTriangle} * indexes.GetSize();
  if (last >= believed) return reader->Fail();  // also what is negative in the file
  faces.resize(last + 1);
  return 1;
}

int XKTessLists::ReadKnown(QvDeserialization* reader) {
  const auto readFlag = [reader](bool& flag) { return reader->get_boolean(&flag); };
  if (!reader->ReadValues(isKnown.values, readFlag)) return 0;
  const auto count = std::count(isKnown.values.begin(), isKnown.values.end(), true);
  // A block pays from four numbers on, and no bit says so.
  QvTArray<signed char> widthSteps;
  if (!(count < 4 ? XKDeserializePlain(reader, widthSteps)
                  : XKDeserializeBlock(reader, 6, widthSteps))) {
    return 0;
  }
  if (widthSteps.GetSize() != count) return reader->Fail();
  return stReadIndexes(reader, widthSteps, known.values);
}

int XKTessLists::ReadNormals(QvDeserialization* reader) {
  if (!reader->Read(mustRecalculateNormals)) return 0;
  if (!mustRecalculateNormals) {
    return normals.Deserialize(reader) && ReadFlags(reader, faces.size(), &Face::hasOneNormal);
  }
  areReversed.values = QvTArray<bool>(faceOf.values.GetSize());
  for (bool& isReversed : areReversed.values) {
    if (!reader->Read(isReversed)) return 0;
  }
  double angle = 0.0;
  char unused = 0;
  if (!reader->get_double(&angle) || !reader->get_character(&unused)) return reader->Fail();
  creaseAngle = static_cast<float>(angle);
  return 1;
}

int XKTessLists::ReadFlags(QvDeserialization* reader, std::size_t count, bool Face::*flag) {
  for (std::size_t i = 0; i < count; ++i) {
    if (!reader->get_boolean(&(faces[i].*flag))) return reader->Fail();
  }
  return 1;
}

int XKTessLists::ReadColorsAndStyles(QvDeserialization* reader) {
  const std::size_t count = hasFaces ? faces.size() : 1;
  bool isThere = false;
  if (!reader->Read(isThere)) return 0;
  if (isThere &&
      !(ReadFlags(reader, count, &Face::hasColors) && XKDeserializeList(reader, 8, colors))) {
    return 0;
  }
  if (!reader->Read(isThere)) return 0;
  if (isThere && !ReadFlags(reader, count, &Face::hasStylePerTriangle)) return 0;
  return XKDeserializeList(reader, 16, styles.values);
}

int XKTessLists::ReadTextures(QvDeserialization* reader) {
  bool hasNone = false, isAllTextured = false;
  if (!reader->Read(hasNone)) return 0;
  if (hasNone) return 1;
  if (!textures.Deserialize(reader)) return 0;
  if (!reader->Read(isAllTextured)) return 0;
  if (!isAllTextured) return ReadFlags(reader, hasFaces ? faces.size() : 1, &Face::hasTexture);
  for (Face& face : faces) face.hasTexture = true;
  return 1;
}
