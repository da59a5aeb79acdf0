/*
 * Compares colours with a tolerance, finds the IGES number of the eight pure ones and reads the
 * channels.
 */
#include "prc/graphics/QvRgbColor.h"

#include <algorithm>
#include <iterator>

#include "prc/reading/QvDeserialization.h"

bool QvRgbColor::operator==(const QvRgbColor& other) const {
  for (int i = 0; i < 3; ++i) {
    const double steps = 255.0 * m_rgb[i] - 255.0 * other.m_rgb[i];
    // Put this way round, a difference that is no number fails, so such a colour doesn't even
    // equal itself; StoreColor() relies on that.
    if (!(steps >= -1.5 && steps < 1.5)) return false;
  }
  return true;
}

int QvRgbColor::IgesValue() const {
  static const struct {
    float rgb[3];
    int number;
  } colors[] = {{{0, 0, 0}, 1}, {{1, 0, 0}, 2}, {{0, 1, 0}, 3}, {{0, 0, 1}, 4},
                {{1, 1, 0}, 5}, {{1, 0, 1}, 6}, {{0, 1, 1}, 7}, {{1, 1, 1}, 8}};
  for (const auto& color : colors) {
    // Exact, unlike operator==: a red of 0.999 gives 1000.
    if (std::equal(std::begin(m_rgb), std::end(m_rgb), color.rgb)) return color.number;
  }
  return 1000;
}

int QvRgbColor::Deserialize(QvDeserialization* reader) {
  for (float& channel : m_rgb) {
    double value = 0.0;
    if (!reader->Read(value)) return 0;
    channel = static_cast<float>(value);
  }
  // Up to this version another integer follows, which must be consumed to reach the next data.
  if (reader->FileVersion() > 5285) return 1;
  int unused = 0;
  return reader->Read(unused);
}
