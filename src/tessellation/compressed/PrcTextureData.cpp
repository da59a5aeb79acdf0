/*
 * Packs the texture coordinates of triangles into lists of bits, numbers, and distances or plain
 * values, and restores them from there. A stored number is a position in the list of a vertex, so
 * triangles have to be read in the order in which they were packed, beginning with empty vertex
 * lists. InitRounded and ComputeUVTexture share stPlaceNew, so that both expect a new corner in
 * the same place.
 */
#include "tessellation/compressed/PrcTextureData.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <cstdlib>

#include "tessellation/compressed/PrcBitSet.h"
#include "tessellation/compressed/XKDeserializeList.h"

int PrcTextureData::Deserialize(QvDeserialization* reader) {
  if (!m_isKnown.Deserialize(reader)) return 0;
  QvXKDeserialization compact(reader);
  const auto readNumber = [&](unsigned int& number) { return compact.Get_xk_unsigned(number); };
  if (!reader->ReadValues(m_numbers.values, readNumber)) return 0;
  if (!reader->Read(m_tolerance)) return 0;
  // The tolerance tells which form follows. TakeNew decides by the same test, so it takes from the
  // list that is filled here.
  if (m_tolerance != 0.0) {
    QvTArray<signed char> widths;
    return XKDeserializeBlock(reader, 6, widths) &&
           XKDeserializeIntegers(reader, widths, m_distances.values);
  }
  return reader->ReadValues(m_values.values,
                            [reader](float& value) { return XKDeserializeFloat(reader, value); });
}

// Gives each corner that is not known its place.  It is expected in the mean of those before it,
// where the known ones come first.
template <class Place>
static bool stPlaceNew(const bool (&isKnown)[3], QvgVector2d (&corners)[3], Place place) {
  QvgVector2d sum;
  double count = 0.0;
  for (int i = 0; i < 3; ++i) {
    if (!isKnown[i]) continue;
    sum += corners[i];
    ++count;
  }
  QvgVector2d mean = count > 1.0 ? sum / count : sum;
  for (int i = 0; i < 3; ++i) {
    if (isKnown[i]) continue;
    if (!place(mean, corners[i])) return false;
    // The mean goes on from what `place` made of the corner, so packing and reading stay in step.
    // With a known corner at u = 2 and the next one placed at 4, the last is expected at (2 * 1 +
    // 4) / 2 = 3.
    mean = (mean * count + corners[i]) / (count + 1.0);
    ++count;
  }
  return true;
}

enum_QvStatus PrcTextureData::ComputeUVTexture(List* const (&vertices)[3],
                                               QvgVector2d (&corners)[3]) {
  bool isKnown[3] = {};
  for (int i = 0; i < 3; ++i) {
    if (!m_isKnown.GetBit(isKnown[i])) return kStatusSevere;
    if (!isKnown[i]) continue;
    unsigned int number = 0;
    if (!m_numbers.Take(number) || number >= vertices[i]->size) return kStatusSevere;
    corners[i] = m_coordinates.At(*vertices[i], number);
  }
  const auto take = [this](const QvgVector2d& expected, QvgVector2d& corner) {
    return TakeNew(expected, corner);
  };
  if (!stPlaceNew(isKnown, corners, take)) return kStatusSevere;
  // Added only when all three are placed, as in InitRounded; a triangle that fails leaves the
  // vertex lists as they were.
  for (int i = 0; i < 3; ++i) {
    if (!isKnown[i]) m_coordinates.Add(*vertices[i], corners[i]);
  }
  return kStatusOk;
}

bool PrcTextureData::TakeNew(const QvgVector2d& expected, QvgVector2d& corner) {
  if (m_tolerance == 0.0) {
    float u = 0.0f, v = 0.0f;
    if (!m_values.Take(u) || !m_values.Take(v)) return false;
    corner.set(u, v);
    return true;
  }
  int u = 0, v = 0;
  if (!m_distances.Take(u) || !m_distances.Take(v)) return false;
  // Has to stay the same expression as in InitRounded, or later means would drift away from those
  // used in packing.
  corner = expected + m_tolerance * QvgVector2d(u, v);
  return true;
}

enum_QvStatus PrcTextureData::SetTolerance(double tolerance) {
  // Negated because NaN fails every comparison, and so is refused together with negative and
  // infinite values.
  if (!(tolerance >= 0.0 && tolerance <= DBL_MAX)) return kStatusSevere;
  m_tolerance = tolerance;
  return kStatusOk;
}

enum_QvStatus PrcTextureData::Init(List* const (&vertices)[3], QvgVector2d (&corners)[3]) {
  for (const QvgVector2d& corner : corners) {
    if (!(std::fabs(corner.x) <= FLT_MAX && std::fabs(corner.y) <= FLT_MAX)) return kStatusSevere;
  }
  return m_tolerance == 0.0 ? InitPlain(vertices, corners) : InitRounded(vertices, corners);
}

enum_QvStatus PrcTextureData::InitPlain(List* const (&vertices)[3], QvgVector2d (&corners)[3]) {
  for (int i = 0; i < 3; ++i) {
    // Single precision comes first, so that the vertex list holds the same value that the reader
    // takes from the stored floats.
    const float u = static_cast<float>(corners[i].x), v = static_cast<float>(corners[i].y);
    corners[i].set(u, v);
    const int number = GetRefOrAddTextureList(*vertices[i], corners[i]);
    AddKnown(number);
    if (number >= 0) {
      corners[i] = m_coordinates.At(*vertices[i], number);
    } else {
      m_values.values.Add(u);
      m_values.values.Add(v);
    }
  }
  return kStatusOk;
}

enum_QvStatus PrcTextureData::InitRounded(List* const (&vertices)[3], QvgVector2d (&corners)[3]) {
  int numbers[3] = {};
  bool isKnown[3] = {};
  QvgVector2d decoded[3] = {corners[0], corners[1], corners[2]};
  for (int i = 0; i < 3; ++i) {
    numbers[i] = FindNear(*vertices[i], corners[i]);
    isKnown[i] = numbers[i] >= 0;
    if (isKnown[i]) decoded[i] = m_coordinates.At(*vertices[i], numbers[i]);
  }

  // Wider ones would not fit the 6 bits that a width has, with its sign.
  constexpr double kMostSteps = 1 << 29;
  std::array<int, 6> distances = {};
  std::size_t count = 0;
  const auto round = [&](const QvgVector2d& expected, QvgVector2d& corner) {
    const double u = std::round((corner.x - expected.x) / m_tolerance);
    const double v = std::round((corner.y - expected.y) / m_tolerance);
    // Checked before the conversion to int, which is undefined for numbers out of its range. An
    // infinite quotient, from a tiny tolerance, ends here too.
    if (!(std::fabs(u) <= kMostSteps && std::fabs(v) <= kMostSteps)) return false;
    distances[count++] = static_cast<int>(u);
    distances[count++] = static_cast<int>(v);
    corner = expected + m_tolerance * QvgVector2d(u, v);
    return true;
  };
  if (!stPlaceNew(isKnown, decoded, round)) return kStatusSevere;

  // Nothing can fail from here on, so the members change only for a triangle that is packed as a
  // whole.
  for (std::size_t i = 0; i < count; ++i) m_distances.values.Add(distances[i]);
  for (int i = 0; i < 3; ++i) {
    AddKnown(numbers[i]);
    if (!isKnown[i]) m_coordinates.Add(*vertices[i], decoded[i]);
    corners[i] = decoded[i];
  }
  return kStatusOk;
}

void PrcTextureData::AddKnown(int number) {
  m_isKnown.AddBit(number >= 0);
  if (number >= 0) m_numbers.values.Add(number);
}

enum_QvStatus PrcTextureData::Compact(QvBitSet& widths) {
  m_isKnown.AddRemaindedBit();
  widths.Clear();
  // Compresser refuses an empty list, but having no distances is normal: with plain values, or
  // when every corner was known.
  if (m_distances.values.GetSize() == 0) return kStatusOk;
  QvTArray<signed char> numbers;
  numbers.Allocate(m_distances.values.GetSize());
  for (const int distance : m_distances.values) {
    // One bit more for the sign. THuffman takes signed numbers of 6 bits here, -32 to 31, so a
    // single width of 32 would make the whole block fail.
    numbers.Add(static_cast<signed char>(PrcBitSet::WidthOf(std::abs(distance)) + 1));
  }
  return THuffman(widths, 6).Compresser(numbers) ? kStatusOk : kStatusSevere;
}

// How far two numbers may be apart that single precision hardly tells apart.
static double stRoughness(double a, double b) {
  // The 1 keeps the allowance from vanishing near 0: it is about 1.2e-7 there, and about 1.2e-5 at
  // 99.
  return (std::max(std::fabs(a), std::fabs(b)) + 1.0) * FLT_EPSILON;
}

bool PrcTextureData::IsEqual(const QvgVector2d& a, const QvgVector2d& b) {
  return std::fabs(a.x - b.x) <= stRoughness(a.x, b.x) &&
         std::fabs(a.y - b.y) <= stRoughness(a.y, b.y);
}

int PrcTextureData::GetRefOrAddTextureList(List& vertex, const QvgVector2d& corner) {
  for (unsigned int i = 0; i < vertex.size; ++i) {
    if (IsEqual(m_coordinates.At(vertex, i), corner)) return static_cast<int>(i);
  }
  m_coordinates.Add(vertex, corner);
  return -1;
}

// What the vertex has within the tolerance.  Some readers lose the whole part when a new corner
// comes out equal to one that its vertex has.  It is rounded by half a tolerance at most, so
// whatever is that close and hardly to be told apart is taken, too.
int PrcTextureData::FindNear(const List& vertex, const QvgVector2d& corner) const {
  const auto isNear = [this](double a, double b) {
    // With a tolerance of 0.001 near 0 the first term is larger. With 1e-6 near 99 the second one
    // is, at about 2.4e-5.
    const double largest = std::max(m_tolerance, m_tolerance / 2.0 + 2.0 * stRoughness(a, b));
    return std::fabs(a - b) <= largest;
  };
  for (unsigned int i = 0; i < vertex.size; ++i) {
    const QvgVector2d& known = m_coordinates.At(vertex, i);
    if (isNear(known.x, corner.x) && isNear(known.y, corner.y)) return static_cast<int>(i);
  }
  return -1;
}
