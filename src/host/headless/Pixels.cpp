/*
 * Turns PNG and JPEG files into rows of 8-bit colour, and copies and unpacks uncompressed bitmaps.
 * Both decoders learn the size from the file's header, have Reserve check it and make room, and
 * then let the library write straight into the pixels. Bitmaps take two steps: CopyBitmap checks
 * the header and keeps the raw bytes, and BitmapPixels later relies on those checks.
 */
#include "host/headless/Pixels.h"

#include <csetjmp>
#include <cstdint>
#include <cstdio>
#include <cstring>

#include <jpeglib.h>
#include <png.h>

#include "host/headless/Complain.h"

namespace headless {

namespace {

// A picture file of some kilobytes can claim any size.
constexpr std::uint64_t kMostBytes = std::uint64_t{1} << 30;

bool Reserve(Pixels& pixels, std::uint64_t width, std::uint64_t height, int channels) {
  // Dividing the limit avoids a product that could overflow, and the tests for zero must come
  // before the division. With 3 channels and a height of 20000, the limit leaves a width of 17895,
  // so 20000 x 20000 is refused.
  if (width == 0 || height == 0 || width > kMostBytes / channels / height) {
    Complain("a picture of %llu x %llu pixels is refused", static_cast<unsigned long long>(width),
             static_cast<unsigned long long>(height));
    return false;
  }
  pixels.width = static_cast<int>(width);
  pixels.height = static_cast<int>(height);
  pixels.channels = channels;
  pixels.bytes.resize(width * height * channels);
  return true;
}

// The JPEG library reports a fault through a callback that must not return.
struct JpegFault {
  jpeg_error_mgr manager;   // first, since the library hands back its address alone
  std::jmp_buf leave;
};

// Jumps back to the setjmp in DecodeJPEG, where the decoder is destroyed.
void LeaveJpeg(j_common_ptr decoder) {
  char text[JMSG_LENGTH_MAX];
  decoder->err->format_message(decoder, text);
  Complain("a JPEG picture is refused: %s", text);
  std::longjmp(reinterpret_cast<JpegFault*>(decoder->err)->leave, 1);
}

struct BitmapHeader {
  std::int32_t size, width, height;
  std::int16_t planes, bits;
  std::int32_t compression, imageSize, resolutionX, resolutionY, colors, importantColors;
};
static_assert(sizeof(BitmapHeader) == 40, "the header as it stands in memory");

template <class Bytes>
BitmapHeader HeaderOf(const Bytes* bitmap) {
  BitmapHeader header;
  // Copied, since the bitmap's address need not be aligned for the header.
  std::memcpy(&header, bitmap, sizeof header);
  return header;
}

// Rows are padded to four bytes.
std::uint64_t RowSize(const BitmapHeader& header) {
  // Five pixels of 24 bits are 120 bits, which round up to 16 bytes: 15 of colour and one of
  // padding.
  return (static_cast<std::uint64_t>(header.width) * header.bits + 31) / 32 * 4;
}

}  // namespace

bool DecodePNG(const std::vector<unsigned char>& file, Pixels& pixels) {
  png_image image = {};
  image.version = PNG_IMAGE_VERSION;
  bool done = png_image_begin_read_from_memory(&image, file.data(), file.size()) != 0;
  if (done) {
    const bool alpha = (image.format & PNG_FORMAT_FLAG_ALPHA) != 0;
    // Set between the two library calls, so that grey or palette pictures, too, arrive as 3 or 4
    // bytes a pixel.
    image.format = alpha ? PNG_FORMAT_RGBA : PNG_FORMAT_RGB;
    done = Reserve(pixels, image.width, image.height, alpha ? 4 : 3) &&
           png_image_finish_read(&image, nullptr, pixels.bytes.data(), 0, nullptr) != 0;
  }
  // Reserve has told of its own refusal, and does not touch `message`.
  if (!done && image.message[0]) Complain("a PNG picture is refused: %s", image.message);
  // Needed when Reserve refuses, as the library then still holds what the first call made.
  png_image_free(&image);
  return done;
}

bool DecodeJPEG(const std::vector<unsigned char>& file, Pixels& pixels) {
  jpeg_decompress_struct decoder = {};
  JpegFault fault;
  decoder.err = jpeg_std_error(&fault.manager);
  fault.manager.error_exit = LeaveJpeg;
  // Answers 0 at first, and 1 when a fault jumps back. It stands before the decoder is created,
  // because creating can fail too; the zeroed struct can be destroyed even then.
  if (setjmp(fault.leave)) {
    jpeg_destroy_decompress(&decoder);
    return false;
  }
  jpeg_create_decompress(&decoder);
  jpeg_mem_src(&decoder, file.data(), file.size());
  jpeg_read_header(&decoder, TRUE);
  // Reading the header sets a default here, so the choice must come after it and before the start.
  decoder.out_color_space = JCS_RGB;
  jpeg_start_decompress(&decoder);
  const bool fits = Reserve(pixels, decoder.output_width, decoder.output_height, 3);
  while (fits && decoder.output_scanline < decoder.output_height) {
    JSAMPROW row = pixels.bytes.data() + std::size_t{decoder.output_scanline} * pixels.width * 3;
    jpeg_read_scanlines(&decoder, &row, 1);
  }
  jpeg_destroy_decompress(&decoder);
  return fits;
}

std::string CopyBitmap(const unsigned char* bitmap) {
  const BitmapHeader header = HeaderOf(bitmap);
  // Width and height must be known to be positive before the row size is worked out and the limit
  // divided by the height.
  if (header.size != sizeof header || header.width <= 0 || header.height <= 0 ||
      (header.bits != 24 && header.bits != 32) || header.compression != 0 ||
      RowSize(header) > kMostBytes / header.height) {
    Complain("a bitmap of %d x %d pixels with %d bits is refused", header.width, header.height,
             header.bits);
    return {};
  }
  return std::string(reinterpret_cast<const char*>(bitmap),
                     sizeof header + RowSize(header) * header.height);
}

Pixels BitmapPixels(const std::string& bitmap) {
  const BitmapHeader header = HeaderOf(bitmap.data());
  Pixels pixels;
  pixels.width = header.width;
  pixels.height = header.height;
  pixels.channels = header.bits / 8;
  pixels.bytes.reserve(std::size_t{1} * header.width * header.height * pixels.channels);
  // The last stored row is the top of the picture. Each row's start is worked out anew, which
  // skips the padding.
  for (int row = header.height - 1; row >= 0; --row) {
    const char* pixel = bitmap.data() + sizeof header + RowSize(header) * row;
    for (int column = 0; column < header.width; ++column, pixel += pixels.channels) {
      // Stored as blue, green, red: bytes 30, 40, 200 become 200, 40, 30.
      for (const int channel : {2, 1, 0}) pixels.bytes.push_back(pixel[channel]);
      if (pixels.channels == 4) pixels.bytes.push_back(pixel[3]);
    }
  }
  return pixels;
}

}  // namespace headless
