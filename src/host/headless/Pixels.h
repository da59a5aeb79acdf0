/// A decoded picture: rows from the top, each pixel red, green, blue and, with four channels,
/// alpha.
#pragma once

#include <string>
#include <vector>

namespace headless {

struct Pixels {
  int width = 0;
  int height = 0;
  int channels = 3;
  std::vector<unsigned char> bytes;
};

// Both answer false, and say why, for pictures that cannot be decoded.
bool DecodePNG(const std::vector<unsigned char>& file, Pixels& pixels);
bool DecodeJPEG(const std::vector<unsigned char>& file, Pixels& pixels);

/// Copies a bottom-up bitmap with its header of 40 bytes.  Empty for one that the host does not
/// know: it takes 24 or 32 bits a pixel, without compression.
std::string CopyBitmap(const unsigned char* bitmap);

/// The pixels of a bitmap that CopyBitmap made.
Pixels BitmapPixels(const std::string& bitmap);

}  // namespace headless
