/*
 * Reads a picture from a stream, chooses the PNG or JPEG decoder, and leaves the result in
 * `pixels`.
 */
#include "host/headless/Picture.h"

#include <cstring>

#include "host/headless/Complain.h"
#include "host/headless/Streams.h"

namespace headless {

static bool Same(const plain::e3_GUID& a, const plain::e3_GUID& b) {
  return std::memcmp(&a, &b, sizeof a) == 0;
}

bool Picture::Decode(e3_STREAM* stream, const plain::e3_GUID& format, e3_CONTEXT*) {
  if (!stream) return false;
  const std::vector<unsigned char> file = ReadRest(*stream);
  const auto startsWith = [&](const char* signature) {
    const std::size_t length = std::strlen(signature);
    return file.size() >= length && std::memcmp(file.data(), signature, length) == 0;
  };
  // A format named outright goes to its decoder without a look at the content. The first bytes
  // decide just for the other format, and what they do not settle is refused.
  const bool other = Same(format, kPictureOther);
  if (Same(format, kPicturePNG) || (other && startsWith("\x89PNG"))) return DecodePNG(file, pixels);
  if (Same(format, kPictureJPEG) || (other && startsWith("\xFF\xD8"))) {
    return DecodeJPEG(file, pixels);
  }
  Complain("a picture is refused: it is neither PNG nor JPEG");
  return false;
}

}  // namespace headless
