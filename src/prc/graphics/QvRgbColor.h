#pragma once

class QvDeserialization;

/// A colour: red, green and blue from 0 to 1.
class QvRgbColor {
 public:
  QvRgbColor() = default;  // black
  QvRgbColor(float red, float green, float blue) : m_rgb{red, green, blue} {}

  float Red() const { return m_rgb[0]; }
  float Green() const { return m_rgb[1]; }
  float Blue() const { return m_rgb[2]; }

  QvRgbColor operator*(float factor) const {
    return {m_rgb[0] * factor, m_rgb[1] * factor, m_rgb[2] * factor};
  }

  /// Whether the two look alike: in each channel this colour lies less than one and a half steps
  /// of 1/255 above the other, or at most that much below it.
  bool operator==(const QvRgbColor& other) const;
  bool operator!=(const QvRgbColor& other) const { return !(*this == other); }

  /// The number of this colour in IGES files; 1000 for one that has none there.
  int IgesValue() const;

  /// Reads the three channels.  1, or 0 with the reader's error set.
  int Deserialize(QvDeserialization* reader);

 private:
  float m_rgb[3] = {};
};
