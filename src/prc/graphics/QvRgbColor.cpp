#include "prc/graphics/QvRgbColor.h"

#include "prc/reading/QvDeserialization.h"

bool QvRgbColor::operator==(const QvRgbColor& other) const {
  for (int i = 0; i < 3; ++i) {
    const double steps = 255.0 * m_rgb[i] - 255.0 * other.m_rgb[i];
    if (!(steps >= -1.5 && steps < 1.5)) return false;
  }
  return true;
}

int QvRgbColor::Deserialize(QvDeserialization* reader) {
  for (float& channel : m_rgb) {
    double value = 0.0;
    if (!reader->get_double(&value)) return reader->Fail();
    channel = static_cast<float>(value);
  }
  if (reader->FileVersion() > 5285) return 1;
  int unused = 0;
  return reader->get_integer(&unused) ? 1 : reader->Fail();
}
