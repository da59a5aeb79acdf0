#include "tessellation/compressed/PrcTextureData.h"

#include "tessellation/compressed/XKDeserializeList.h"

int PrcTextureData::Deserialize(QvDeserialization* reader) {
  if (!m_isKnown.Deserialize(reader)) return 0;
  QvXKDeserialization compact(reader);
  const auto readNumber = [&](unsigned int& number) { return compact.Get_xk_unsigned(number); };
  if (!reader->ReadValues(m_numbers.values, readNumber)) return 0;
  if (!reader->Read(m_tolerance)) return 0;
  if (m_tolerance != 0.0) {
    QvTArray<signed char> widths;
    return XKDeserializeBlock(reader, 6, widths) &&
           XKDeserializeIntegers(reader, widths, m_distances.values);
  }
  return reader->ReadValues(m_values.values,
                            [reader](float& value) { return XKDeserializeFloat(reader, value); });
}

enum_QvStatus PrcTextureData::ComputeUVTexture(List* const (&vertices)[3],
                                               QvgVector2d (&corners)[3]) {
  bool isKnown[3] = {};
  QvgVector2d sum;
  double count = 0.0;
  for (int i = 0; i < 3; ++i) {
    if (!m_isKnown.GetBit(isKnown[i])) return kStatusSevere;
    if (!isKnown[i]) continue;
    unsigned int number = 0;
    if (!m_numbers.Take(number) || number >= vertices[i]->size) return kStatusSevere;
    corners[i] = m_coordinates.At(*vertices[i], number);
    sum += corners[i];
    ++count;
  }

  QvgVector2d mean = count > 1.0 ? sum / count : sum;
  for (int i = 0; i < 3; ++i) {
    if (isKnown[i]) continue;
    if (!TakeNew(mean, corners[i])) return kStatusSevere;
    mean = (mean * count + corners[i]) / (count + 1.0);
    ++count;
    m_coordinates.Add(*vertices[i], corners[i]);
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
  corner = expected + m_tolerance * QvgVector2d(u, v);
  return true;
}
