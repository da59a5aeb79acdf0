/*
 * Checks that blocks on a device come back as the bytes that went in: read in order, left early,
 * reached by seeking, and with the right error when a block is damaged or too short. Deflated and
 * Noise make the data, Blocks lays it out with its sizes, and ReadsBytes compares. Many sizes are
 * chosen around the 500,000 stored and 262,144 inflated bytes that the source handles at a time,
 * so a change of those pieces needs new sizes here. The last test inflates from memory, without a
 * device.
 */
#include "prc/reading/QvDeserializationCallback.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <memory>
#include <random>
#include <utility>
#include <vector>

#include "prc/reading/QvgDeserialization.h"

namespace {

std::vector<unsigned char> Deflated(const std::vector<unsigned char>& data, int level) {
  uLongf size = compressBound(data.size());
  std::vector<unsigned char> stored(size);
  EXPECT_EQ(Z_OK, compress2(stored.data(), &size, data.data(), data.size(), level));
  stored.resize(size);
  return stored;
}

// The count seeds the generator, so the same count gives the same bytes again and a test can
// rebuild a block from its size alone. Noise hardly compresses, which keeps the stored size near
// the count even at level 9.
std::vector<unsigned char> Noise(std::size_t count) {
  std::mt19937 random(static_cast<unsigned int>(count));
  std::vector<unsigned char> data(count);
  for (unsigned char& byte : data) byte = static_cast<unsigned char>(random());
  return data;
}

// The bytes of a device, with blocks from `start` on.
struct Blocks {
  QvTArray<unsigned char> bytes;
  QvTArray<unsigned int> sizes;
  unsigned int start = 0;

  void Add(const std::vector<unsigned char>& block) {
    sizes.Add(static_cast<unsigned int>(block.size()));
    bytes.Append(QvTArray<unsigned char>(block.size(), block.data()));
  }
};

// Reads `count` bytes and compares them with the data.
bool ReadsBytes(QvgDeserialization& reader, const std::vector<unsigned char>& data,
                std::size_t count) {
  // The comparison starts at data[0], so after a Flush the caller passes the data of the block
  // that comes next. A byte that cannot be read leaves its reason in LastError; one that merely
  // differs does not.
  for (std::size_t i = 0; i < count; ++i) {
    char byte = 0;
    if (!reader.get_character(&byte) || static_cast<unsigned char>(byte) != data[i]) return false;
  }
  return true;
}

}  // namespace

TEST(QvDeserializationCallback, ReadsSectionsInOnePass) {
  // The sections are left after their first byte, in the middle, and at their very end; one is
  // longer than a piece of the device, one inflates to several pieces.
  const std::vector<unsigned char> noise = Noise(1200000);
  const std::vector<unsigned char> flat(3000000, 0x5A);
  // Level 0 stores the bytes as they are, so the flat block also spans several device pieces. At
  // level 9 it shrinks far below one, yet still inflates to twelve output pieces (3,000,000 /
  // 262,144 is about 11.4).
  for (const int level : {0, 1, 9}) {
    SCOPED_TRACE(level);
    Blocks blocks;
    blocks.bytes = QvTArray<unsigned char>(4, reinterpret_cast<const unsigned char*>("\1\2\0\0"));
    for (const auto* data : {&noise, &flat, &noise, &flat}) blocks.Add(Deflated(*data, level));

    QvReadStreamDeviceBuffer device(&blocks.bytes);
    QvgDeserialization reader(device);
    unsigned int header = 0;
    ASSERT_EQ(1, reader.get_unsigned_integer_32_header(&header));
    // The header has its low byte first: 1 + 2 * 256 = 513.
    EXPECT_EQ(513u, header);
    reader.SetBlockSizesAndOffset(4, blocks.sizes);

    EXPECT_TRUE(ReadsBytes(reader, noise, 1));
    reader.Flush();
    EXPECT_TRUE(ReadsBytes(reader, flat, flat.size() / 2));
    reader.Flush();
    reader.Flush();  // nothing was read in between, so nothing is skipped
    EXPECT_TRUE(ReadsBytes(reader, noise, noise.size()));
    reader.Flush();
    EXPECT_TRUE(ReadsBytes(reader, flat, flat.size()));
    EXPECT_EQ(kReadErrorNone, reader.LastError());

    char byte = 0;
    // The blocks are used up. Starting one beyond their number is recorded as an inflate error,
    // not as a device error.
    EXPECT_EQ(0, reader.get_character(&byte));
    EXPECT_EQ(kReadErrorInflate, reader.LastError());
  }
}

TEST(QvDeserializationCallback, GoesOnAfterABlockWhoseLastPieceIsEmpty) {
  // Behind 500,000 stored bytes the device is asked again, and may give nothing but a checksum.
  for (const std::size_t piece : {500000, 1000000}) {
    // A zlib stream ends with a checksum of four bytes. With 1 to 4 bytes beyond the piece, the
    // last device read brings only checksum bytes; with 5 or 6 it also brings the end of the
    // compressed data.
    for (std::size_t beyond = 1; beyond <= 6; ++beyond) {
      SCOPED_TRACE(piece + beyond);
      std::vector<unsigned char> data = Noise(piece + beyond - 6);
      while (Deflated(data, 0).size() > piece + beyond) data.pop_back();
      const std::vector<unsigned char> stored = Deflated(data, 0);
      // Dropping a byte of data can drop a block header inside the stream too, and the stored size
      // may then jump past the wanted one.
      ASSERT_EQ(piece + beyond, stored.size());

      Blocks blocks;
      blocks.Add(stored);
      blocks.Add(Deflated({1, 2, 3}, 9));
      // Without the Flush, the reader has to find the end of the first stream by itself; with it,
      // the stored bytes still on the device are stepped over.
      for (const bool flushes : {false, true}) {
        QvReadStreamDeviceBuffer device(&blocks.bytes);
        QvgDeserialization reader(device);
        reader.SetBlockSizesAndOffset(0, blocks.sizes);
        EXPECT_TRUE(ReadsBytes(reader, data, data.size()));
        if (flushes) reader.Flush();
        EXPECT_TRUE(ReadsBytes(reader, {1, 2, 3}, 3));
      }
    }
  }
}

TEST(QvDeserializationCallback, ReadsBlocksThatAreNotCompressed) {
  Blocks blocks;
  std::vector<unsigned char> all;
  // One block shorter than a piece, one that fills it exactly, an empty one, and one read as
  // 500,000, 500,000 and 200,000 bytes.
  for (const std::size_t size : {1, 500000, 0, 1200000}) {
    const std::vector<unsigned char> block = Noise(size);
    blocks.Add(block);
    all.insert(all.end(), block.begin(), block.end());
  }
  QvReadStreamDeviceBuffer device(&blocks.bytes);
  const auto makeSource = [&] {
    // Both readers share the device, so each source starts by rewinding it.
    device.Seek(0, kSeekFromStart);
    auto source = std::make_unique<QvDeserializationCallback>(device, 0, kCompressionNone);
    source->SetBlockSizesAndOffset(0, blocks.sizes);
    return source;
  };
  QvgDeserialization reader(makeSource());
  EXPECT_TRUE(ReadsBytes(reader, all, all.size()));
  EXPECT_TRUE(reader.GenericDeserialization().may_be_eof());
  EXPECT_EQ(static_cast<long long>(all.size()), reader.GenericDeserialization().Tell());
  unsigned int bit = 0;
  EXPECT_EQ(0, reader.get_bits(1, &bit));

  QvgDeserialization skipping(makeSource());
  // The second byte belongs to the second block, which fits one piece and has left the device
  // already. What Flush drops is in memory, and the next read passes over the empty block.
  EXPECT_TRUE(ReadsBytes(skipping, all, 2));
  skipping.Flush();  // drops the rest of the second block
  EXPECT_TRUE(ReadsBytes(skipping, Noise(1200000), 1200000));

  Blocks small;
  for (const std::size_t size : {1, 3}) small.Add(Noise(size));
  // The blocks need 4 bytes. With 2, the second block asks for 3 and gets 1: a short read fails as
  // a whole, and its one byte is not handed out.
  for (unsigned int size = 0; size < 4; ++size) {
    const QvTArray<unsigned char> cut(size, small.bytes.begin());
    QvReadStreamDeviceBuffer cutDevice(&cut);
    auto source = std::make_unique<QvDeserializationCallback>(cutDevice, 0, kCompressionNone);
    source->SetBlockSizesAndOffset(0, small.sizes);
    QvgDeserialization ending(std::move(source));
    EXPECT_FALSE(ReadsBytes(ending, {small.bytes.begin(), small.bytes.end()}, 4));
    EXPECT_EQ(kReadErrorDevice, ending.LastError());
  }
}

TEST(QvDeserializationCallback, SkipsABlockBySeeking) {
  Blocks blocks;
  for (const unsigned char first : {1, 2, 3}) blocks.Add(Deflated({first, 9, 9}, 9));
  QvReadStreamDeviceBuffer device(&blocks.bytes);
  QvgDeserialization reader(device);
  reader.SetBlockSizesAndOffset(0, blocks.sizes);

  EXPECT_TRUE(ReadsBytes(reader, {1}, 1));
  reader.Flush();
  // Flush left the device at the second block, so its size leads to the start of the third. Seek
  // selects the block from the new position.
  EXPECT_EQ(0, reader.Seek(blocks.sizes[1], kSeekFromCurrent));
  EXPECT_TRUE(ReadsBytes(reader, {3}, 1));
  reader.Flush();
  EXPECT_EQ(0, reader.Seek(blocks.sizes[0], kSeekFromStart));
  EXPECT_TRUE(ReadsBytes(reader, {2}, 1));
}

TEST(QvDeserializationCallback, TellsWhyABlockCannotBeRead) {
  const std::vector<unsigned char> data = Noise(1000);
  const std::vector<unsigned char> good = Deflated(data, 9);
  std::vector<unsigned char> broken = good;
  // The first two bytes of a zlib stream, taken as one number, must be a multiple of 31. Inverting
  // the second breaks that, so inflating fails at once.
  broken[1] ^= 0xFF;
  const std::vector<unsigned char> cut(good.begin(), good.end() - 100);

  const struct {
    const char* what;
    const std::vector<unsigned char>& stored;
    std::vector<unsigned int> sizes;
    int error;
  } cases[] = {
      {"no blocks", good, {}, kReadErrorInflate},
      {"no zlib stream", broken, {1000}, kReadErrorInflate},
      {"the size ends within the stream", good, {900}, kReadErrorInflate},
      {"the device ends within the block", cut, {static_cast<unsigned int>(good.size())},
       kReadErrorDevice},
      {"the block ends before it starts", good, {0xFFFFFFF0}, kReadErrorDevice},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvTArray<unsigned char> bytes(c.stored.size(), c.stored.data());
    QvReadStreamDeviceBuffer device(&bytes);
    QvgDeserialization reader(device);
    reader.SetBlockSizesAndOffset(0, QvTArray<unsigned int>(c.sizes.size(), c.sizes.data()));
    EXPECT_FALSE(ReadsBytes(reader, data, data.size()));
    EXPECT_EQ(c.error, reader.LastError());
  }
}

TEST(QvDeserializationCallback, ReadsAnOpenFile) {
  const std::vector<unsigned char> block = Deflated({1, 2, 3}, 9);
  std::FILE* file = std::tmpfile();
  ASSERT_TRUE(file);
  std::fwrite(block.data(), 1, block.size(), file);
  QvReadStreamDeviceFile device(file);
  // An offset from the end counts backwards: 4 means four bytes before it.
  EXPECT_EQ(0, device.Seek(4, kSeekFromEnd));
  EXPECT_EQ(static_cast<long long>(block.size()) - 4, device.Tell());
  EXPECT_EQ(0, device.Seek(0, kSeekFromStart));
  QvgDeserialization reader(device, static_cast<unsigned int>(block.size()));
  EXPECT_TRUE(ReadsBytes(reader, {1, 2, 3}, 3));
  std::fclose(file);
}

TEST(QvDeserializationGzip, InflatesAPictureAtOnce) {
  const std::vector<unsigned char> flat(1000000, 7);
  const std::vector<unsigned char> stored = Deflated(flat, 9);
  std::vector<unsigned char> picture;
  // The limit cuts the second round short: 65,536 bytes, then 70,000 - 65,536 = 4,464.
  EXPECT_EQ(0, QvDeserializationGzip::InflateOneShot(stored.data(), stored.size(), picture, 70000));
  EXPECT_EQ(70000u, picture.size());
  EXPECT_EQ(0, QvDeserializationGzip::InflateOneShot(stored.data(), stored.size(), picture));
  EXPECT_EQ(flat, picture);

  // A picture that lost its end shows what is left of it; one that is not compressed is kept.
  EXPECT_EQ(0, QvDeserializationGzip::InflateOneShot(stored.data(), stored.size() / 2, picture));
  EXPECT_GT(picture.size(), 100000u);
  const std::size_t size = picture.size();
  // The bytes 7 and 7 make 1,799, which is no multiple of 31, so the header is refused and the
  // earlier picture stays.
  EXPECT_EQ(3, QvDeserializationGzip::InflateOneShot(flat.data(), flat.size(), picture));
  EXPECT_EQ(size, picture.size());
}
