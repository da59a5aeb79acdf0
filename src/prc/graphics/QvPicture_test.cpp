/*
 * Checks how pictures get their bytes, from records that name a file by number or from Create().
 * The records are written and read back through a helper that outlives the single read, so the
 * tests can see whether pictures share what was inflated earlier. Format numbers in records are
 * two below those of EDrwPDataFormat: 0 is PNG, 2 RGB and 4 grey.
 */
#include "prc/graphics/QvPicture.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include "tests/support/PrcLooks.h"
#include "tests/support/RecordReader.h"

namespace {

using Bytes = std::vector<unsigned char>;

Bytes Deflated(const Bytes& bytes) {
  // The bound leaves room for the worst case; compress2() then sets `size` to what it wrote, and
  // the rest is cut off.
  uLongf size = compressBound(bytes.size());
  Bytes stored(size);
  compress2(stored.data(), &size, bytes.data(), bytes.size(), 9);
  stored.resize(size);
  return stored;
}

/// Reads pictures that name the first of a file structure's uncompressed files.
class Pictures {
 public:
  explicit Pictures(const Bytes& file) : m_reader({}) {
    m_reader.Helper().UncompressedFiles().push_back(std::make_shared<const Bytes>(file));
  }

  /// Null when the picture is refused.
  QvPtr<QvPicture> Read(int format, unsigned width, unsigned height, unsigned file = 1) {
    PrcPicture record;
    record.format = format;
    record.uncompressedFile = file;
    record.width = width;
    record.height = height;
    const Bytes bytes = record.Body();
    QvDeserialization reader(bytes.data(), bytes.size());
    // The reader is new for each picture but the helper is not: it carries the inflated pixels
    // from one call to the next.
    reader.SetHelper(&m_reader.Helper());
    const QvPtr<QvPicture> picture = new QvPicture;
    return picture->Deserialize2(&reader) ? picture : nullptr;
  }

 private:
  RecordReader m_reader;
};

}  // namespace

TEST(QvPicture, PixelsAreInflatedWhenTheyAreEnough) {
  const Bytes pixels = {255, 0, 0, 0, 255, 0, 0, 0, 255, 9, 9, 9};
  // Two by two pixels of three bytes need 12; this has 11.
  const Bytes cut(pixels.begin(), pixels.end() - 1);
  // The first two bytes of a stream, and blocks that are stored as they are until the pixels end.
  const Bytes likeAStream = {0x78, 0x01, 0, 20, 0, 0xEB, 0xFF, 1, 2, 3, 4, 5};
  // In `likeAStream`, the block announces 20 bytes (20, 0, then the complement 0xEB, 0xFF), but
  // five follow. Of the bitmaps, 65536 x 65536 x 2 bytes is past what 32 bits can hold, and so is
  // the last one, whose product with 4 would not even fit into 64.
  const struct {
    const char* what;
    Bytes file;
    int format;
    unsigned width, height;
    bool isRead;
    Bytes expected = {255, 0, 0, 0, 255, 0, 0, 0, 255, 9, 9, 9};
  } cases[] = {
      {"deflated", Deflated(pixels), 2, 2, 2, true},
      {"as they are, but like a stream", likeAStream, 2, 2, 2, true, likeAStream},
      {"one byte too few", Deflated(cut), 2, 2, 2, false},
      {"as they are", pixels, 2, 2, 2, true},
      {"as they are, one byte too few", cut, 2, 2, 2, false},
      {"a bitmap of 8 GB", Deflated(pixels), 5, 65536, 65536, false},
      {"a bitmap whose size leaves all numbers", pixels, 3, 0xFFFFFFFF, 0xFFFFFFFF, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvPicture> picture = Pictures(c.file).Read(c.format, c.width, c.height);
    ASSERT_EQ(c.isRead, bool(picture));
    EXPECT_TRUE(!picture || picture->GetBinaryData() == c.expected);
  }
  // There is no second file, so the picture has no bytes: too few for 12, but enough when the
  // width is 0.
  EXPECT_FALSE(Pictures(pixels).Read(2, 2, 2, /*file=*/2));
  EXPECT_TRUE(Pictures(pixels).Read(2, 0, 2, /*file=*/2));
}

TEST(QvPicture, EncodedFilesAreHandedOnAsTheyAre) {
  const Bytes png = {0x89, 'P', 'N', 'G', 1, 2, 3};
  Pictures pictures(png);
  const QvPtr<QvPicture> first = pictures.Read(0, 1, 1), second = pictures.Read(0, 1, 1);
  ASSERT_TRUE(first && second);
  EXPECT_EQ(kPicturePng, first->Format());
  EXPECT_EQ(png, first->GetBinaryData());
  // The same address, not just equal contents: the file's bytes are not copied.
  EXPECT_EQ(&first->GetBinaryData(), &second->GetBinaryData());
  EXPECT_TRUE(first->EqualData(*second));
  // 6 lies past the last known number, 5. The picture is still read, but its format is unknown.
  EXPECT_EQ(kPictureUnknown, pictures.Read(6, 1, 1)->Format());
}

TEST(QvPicture, PicturesOfOneFileShareItsPixels) {
  // A million grey pixels, just enough for the widest picture below, 1000 x 1000.
  Pictures pictures(Deflated(Bytes(1000000)));
  std::vector<QvPtr<QvPicture>> read;
  std::size_t held = 0;
  for (unsigned width = 1; width <= 1000; ++width) {
    read.push_back(pictures.Read(4, width, 1000));
    ASSERT_TRUE(read.back());
    const Bytes& bytes = read.back()->GetBinaryData();
    // Counts a buffer when it differs from the one before. `read` keeps the pictures alive, so a
    // new buffer cannot turn up at an old address.
    if (read.size() == 1 || &bytes != &read[read.size() - 2]->GetBinaryData()) held += bytes.size();
  }
  // Doubling from 1000 to 512000 and then the full million comes to about 2 million bytes; a
  // buffer for each picture would take some 500 million.
  EXPECT_LT(held, 3000000u);
  EXPECT_FALSE(pictures.Read(4, 1001, 1000));
}

TEST(QvPicture, AnEmptyPictureLeavesThePixelsToTheNext) {
  const Bytes pixels(12, 7);
  Pictures pictures(Deflated(pixels));
  // It needs no bytes, so nothing may be remembered as the file's pixels on its behalf.
  EXPECT_TRUE(pictures.Read(2, 0, 2));
  const QvPtr<QvPicture> picture = pictures.Read(2, 2, 2);
  ASSERT_TRUE(picture);
  EXPECT_EQ(pixels, picture->GetBinaryData());
}

TEST(QvPicture, CanBeMadeFromEnoughPixelsOrAnAddress) {
  QvPtr<QvPicture> picture;
  EXPECT_EQ(kStatusSevere, QvPicture::Create(kPictureRgb, Bytes(11), 2, 2, picture));
  EXPECT_EQ(kStatusInvalidInput, QvPicture::Create(kPictureUrl, {'a', '.', 'b'}, 0, 0, picture));
  // Neither refusal has touched the output.
  EXPECT_FALSE(picture);
  EXPECT_EQ(kStatusOk, QvPicture::Create(kPictureRgb, Bytes(12), 2, 2, picture));
  EXPECT_EQ(12u, picture->GetBinaryData().size());

  QvString url;
  EXPECT_EQ(kStatusInvalidInput, picture->GetURL(url));
  EXPECT_EQ(kStatusOk, QvPicture::Create(L"https://example.org/\u00FC.png")->GetURL(url));
  EXPECT_STREQ(L"https://example.org/\u00FC.png", url);
}
