#include "prc/reading/QvgSerialization.h"

#include <gtest/gtest.h>

#include <vector>

#include "prc/reading/QvgDeserialization.h"

static std::vector<unsigned char> stVector(const QvTArray<unsigned char>& bytes) {
  return {bytes.begin(), bytes.end()};
}

TEST(QvgSerialization, WritesWhatTheReaderReads) {
  const unsigned int values[] = {300, 0, 1, 255, 256, 0xFFFFFFFF};
  for (const std::size_t bufferSize : {1, 3, 50}) {
    SCOPED_TRACE(bufferSize);
    QvTArray<unsigned char> bytes;
    QvWriteStreamDeviceBuffer device(&bytes);
    QvSerializationCallback stream(device, bufferSize);
    QvgSerialization writer;
    writer.SetSerializationCallback(&stream);
    EXPECT_TRUE(writer.IsEmpty());
    for (const unsigned int value : values) writer.add_unsigned_integer(value);
    EXPECT_FALSE(writer.IsEmpty());
    EXPECT_EQ(12u, writer.Flush());
    EXPECT_EQ(12u, bytes.GetSize());
    EXPECT_EQ(0u, writer.Flush());

    QvgDeserialization reader(bytes.GetDataArray(), bytes.GetSize());
    for (const unsigned int value : values) {
      unsigned int read = 77;
      EXPECT_EQ(1, reader.get_unsigned_integer(&read));
      EXPECT_EQ(value, read);
    }
  }
}

TEST(QvgSerialization, FillsTheLastByteWithZeroBits) {
  QvTArray<unsigned char> bytes;
  QvWriteStreamDeviceBuffer device(&bytes);
  QvSerializationCallback stream(device);
  stream.add_bits(0xA5, 8);
  stream.add_bits(1, 1);
  EXPECT_EQ(2u, stream.Flush());
  EXPECT_EQ((std::vector<unsigned char>{0xA5, 0x80}), stVector(bytes));
}

TEST(QvgSerialization, TellsWhenBytesAreLost) {
  QvTArray<unsigned char> bytes;
  QvWriteStreamDeviceBuffer device(&bytes);
  QvSerializationCallback stream(device);
  QvgSerialization late;
  late.add_unsigned_integer(300);
  late.SetSerializationCallback(&stream);
  late.add_unsigned_integer(300);
  EXPECT_EQ(0u, late.Flush());
  EXPECT_EQ(0u, bytes.GetSize());

  QvWriteStreamDevice full([](std::size_t, const void*, void*) { return std::size_t{1}; }, nullptr);
  QvSerializationCallback cut(full);
  cut.add_bits(0xFFFF, 16);
  EXPECT_EQ(0u, cut.Flush());
}
