/*
 * Writes with QvgSerialization and reads back with QvgDeserialization, or compares with bytes
 * worked out by hand. Further tests cover the device in memory and the checks over bytes.
 */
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
    // The values take 19, 1, 10, 10, 19 and 37 bits, together 96, which is 12 bytes without a
    // filled one.
    EXPECT_EQ(12u, writer.Flush());
    EXPECT_EQ(12u, bytes.GetSize());
    EXPECT_EQ(0u, writer.Flush());

    QvgDeserialization reader(bytes.GetDataArray(), bytes.GetSize());
    for (const unsigned int value : values) {
      // 77 is none of the values, so a read that leaves it alone is noticed.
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
  // These bits have nowhere to go, so the stream set next is refused and gets nothing.
  late.add_unsigned_integer(300);
  late.SetSerializationCallback(&stream);
  late.add_unsigned_integer(300);
  EXPECT_EQ(0u, late.Flush());
  EXPECT_EQ(0u, bytes.GetSize());

  // This device takes one byte however many it is offered. Two are due, so the flush has to answer
  // 0.
  QvWriteStreamDevice full([](std::size_t, const void*, void*) { return std::size_t{1}; }, nullptr);
  QvSerializationCallback cut(full);
  cut.add_bits(0xFFFF, 16);
  EXPECT_EQ(0u, cut.Flush());
}

TEST(QvWriteStreamDeviceBuffer, WritesWhereItWasSent) {
  QvTArray<unsigned char> bytes;
  QvWriteStreamDeviceBuffer device(&bytes);
  const unsigned char data[] = {1, 2, 3};
  EXPECT_EQ(3u, device.Write(3, data));
  // From the end the offset counts backwards: 3 - 1 is 2. The next write replaces the last byte
  // and adds one.
  EXPECT_EQ(0, device.Seek(1, kSeekFromEnd));
  EXPECT_EQ(2, device.Tell());
  EXPECT_EQ(2u, device.Write(2, data));
  bytes.SetSize(6);
  bytes[5] = 9;  // what a list held before is no part of a gap
  bytes.SetSize(4);
  EXPECT_EQ(0, device.Seek(2, kSeekFromCurrent));
  EXPECT_EQ(1u, device.Write(1, data));
  EXPECT_EQ((std::vector<unsigned char>{1, 2, 1, 2, 0, 0, 1}), stVector(bytes));
  // The seek itself succeeds; it is the write before the start that does nothing.
  EXPECT_EQ(0, device.Seek(-1, kSeekFromStart));
  EXPECT_EQ(0u, device.Write(1, data));
  EXPECT_EQ(7u, bytes.GetSize());
}

TEST(QvCalculateCRC, CountsBothPiecesAsOne) {
  const unsigned char bytes[] = {0, 1, 2, 200, 255};
  unsigned int crc = 0, sum = 0, whole = 0;
  QvCalculateCRC(bytes, 1, nullptr, 0, crc, sum);
  // Eight steps shift the start value down by eight, and bit 15 is set again each time.
  EXPECT_EQ(0x00FFFFFFu, crc);
  QvCalculateCRC(bytes, 5, nullptr, 0, whole, sum);
  EXPECT_EQ(458u, sum);
  QvCalculateCRC(bytes, 2, bytes + 2, 3, crc, sum);
  EXPECT_EQ(whole, crc);
  // The sum stays 458 in this order too; only the crc tells the order.
  QvCalculateCRC(bytes + 2, 3, bytes, 2, crc, sum);
  EXPECT_NE(whole, crc);
  EXPECT_EQ(-1, QvCalculateCRC(bytes, 5, nullptr, 1, crc, sum));
  EXPECT_EQ(458u, sum);
}
