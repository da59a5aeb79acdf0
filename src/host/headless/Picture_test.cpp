/*
 * Tests picture decoding through the same reference-counted objects that a plug-in would use, and
 * the memory stream beneath it. One helper wraps a file's bytes in a stream, decodes them and
 * copies the pixels out. The tests check colours, a wrong format, files cut short, and the
 * stream's seeking, reading and writing.
 */
#include "host/headless/Picture.h"

#include <gtest/gtest.h>

#include "host/headless/Streams.h"
#include "tests/support/Samples.h"

using namespace headless;

namespace {

std::vector<unsigned char> ReadSample(const std::string& name) {
  return FileBytes("tests/import/data/" + name);
}

bool Decode(const std::vector<unsigned char>& file, const plain::e3_GUID& format, Pixels& pixels) {
  auto* stream = new MemoryStream(file.data(), file.size());
  auto* picture = new Picture;
  const bool decoded = picture->Decode(stream, format, nullptr);
  // Copied before the picture is released, since its pixels end with it.
  pixels = picture->pixels;
  picture->Release();
  stream->Release();
  return decoded;
}

}  // namespace

// The PNG's pixels are checked with the demonstration plug-in.
TEST(HeadlessPicture, DecodesJpeg) {
  Pixels pixels;
  ASSERT_TRUE(Decode(ReadSample("picture.jpg"), kPictureJPEG, pixels));
  ASSERT_EQ(16, pixels.width);
  ASSERT_EQ(8, pixels.height);
  ASSERT_EQ(16u * 8 * 3, pixels.bytes.size());
  // JPEG loses a little, so colours may be off by 2. Pixel 0 and pixel 15 are the two ends of the
  // first row.
  const int left[] = {200, 40, 30}, right[] = {20, 60, 180};
  for (int i = 0; i < 3; ++i) {
    EXPECT_NEAR(left[i], pixels.bytes[i], 2);
    EXPECT_NEAR(right[i], pixels.bytes[15 * 3 + i], 2);
  }
  EXPECT_FALSE(Decode(ReadSample("picture.jpg"), kPicturePNG, pixels));
}

TEST(HeadlessPicture, SurvivesFilesThatEndEarly) {
  for (const char* name : {"picture.png", "picture.jpg"}) {
    const std::vector<unsigned char> file = ReadSample(name);
    ASSERT_FALSE(file.empty());
    // Tries every length short of the whole file. The answer is ignored, as a decoder may accept a
    // cut file; the point is to come back at all.
    for (std::size_t size = 0; size < file.size(); ++size) {
      Pixels pixels;
      Decode({file.begin(), file.begin() + size}, kPictureOther, pixels);
    }
  }
}

TEST(HeadlessStream, ReadsWhatThereIs) {
  auto* stream = new MemoryStream("abcdef", 6);
  char buffer[10] = {};
  // An offset from the end counts backwards: 2 stands before "ef".
  EXPECT_EQ(0, stream->Seek(2, kSeekEnd));
  EXPECT_EQ(2u, stream->Read(10, buffer, 1));
  EXPECT_STREQ("ef", buffer);
  EXPECT_EQ(0u, stream->Read(10, buffer, 1));
  // Seven back from 6 would lie before the start; the seek fails and the position stays.
  EXPECT_EQ(-1, stream->Seek(-7, kSeekCurrent));
  EXPECT_EQ(6, stream->Tell());

  EXPECT_EQ(0, stream->Seek(8, kSeekStart));   // writing behind the end fills up with zeros
  EXPECT_EQ(1u, stream->Write("i", 1));
  // The stream now has 9 bytes, so four back is 5: the "f", two zeros and the "i".
  EXPECT_EQ(0, stream->Seek(-4, kSeekCurrent));
  EXPECT_EQ(4u, stream->Read(10, buffer, 1));
  EXPECT_EQ(std::string("f\0\0i", 4), std::string(buffer, 4));
  stream->Release();
}
