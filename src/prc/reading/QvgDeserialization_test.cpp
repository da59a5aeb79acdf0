/*
 * Checks the bit reader against data laid out by hand and against what a separate writer produces.
 * The tests by hand read plain bytes, many of them packed by BytesOf from a text of 0 and 1, and
 * compare the answer, the output and often LastError. Outputs mostly start at 77, so that a
 * refused read shows that it left them alone. The last test goes the other way: RandomFields makes
 * up values, Write stores them and Reads compares them, first mix by mix and then through one
 * compressed block.
 */
#include "prc/reading/QvgDeserialization.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "prc/reading/QvDoubleCodes.h"
#include "tests/support/PrcBits.h"
#include "tests/support/PrcDeflate.h"

namespace {

// Bytes from a text of 0 and 1, the last byte filled up with 0 bits; blanks only ease reading.
std::vector<unsigned char> BytesOf(const std::string& bits) {
  // The text "1 0010110" packs into the single byte 0x96. Where the length is no multiple of
  // eight, the reader takes the filling zeros for data, which matters to tests about running out
  // of it.
  std::vector<unsigned char> bytes;
  int count = 0;
  for (const char bit : bits) {
    if (bit == ' ') continue;
    if (count % 8 == 0) bytes.push_back(0);
    if (bit == '1') bytes.back() |= 0x80 >> count % 8;
    ++count;
  }
  return bytes;
}

std::uint64_t BitsOf(double value) {
  std::uint64_t bits = 0;
  std::memcpy(&bits, &value, sizeof bits);
  return bits;
}

}  // namespace

// The answer turns to 1 with the read that takes the last 1 bit. That is bit 13, counted from 0,
// so thirteen zeros come before three ones. The zeros that end the first byte do not count, since
// a 1 still follows.
TEST(QvgDeserialization, TellsWhenOnlyZeroBitsAreLeft) {
  const std::vector<unsigned char> bytes = BytesOf("1010 0000 0100 0100");
  QvgDeserialization reader(bytes.data(), bytes.size());
  std::string ended;
  for (int i = 0; i < 16; ++i) {
    unsigned int bit = 0;
    EXPECT_EQ(1, reader.get_bits(1, &bit));
    ended += reader.GenericDeserialization().may_be_eof() ? '1' : '0';
  }
  EXPECT_EQ("0000000000000111", ended);
}

// A number is a chain of groups, each a 1 bit and eight bits of value, closed by a 0 bit. 0x96
// 0x40 0x40 is 1 00101100 1 00000001 0, so 44 + 1 * 256 = 300. The signed read takes the same bits
// but spreads the top bit of the last group, which is why 128 needs a second group of zeros to
// stay positive.
TEST(QvgDeserialization, ReadsIntegers) {
  const struct {
    const char* what;
    std::vector<unsigned char> bytes;
    unsigned int asUnsigned;
    int asSigned;
  } cases[] = {
      {"zero is one 0 bit", {0x00}, 0, 0},
      {"two groups, low byte first", {0x96, 0x40, 0x40}, 300, 300},
      {"the last group has the sign", {0xFF, 0x80}, 255, -1},
      {"-2", {0xFF, 0x00}, 254, -2},
      {"127 needs one group", {0xBF, 0x80}, 127, 127},
      {"128 needs two", {0xC0, 0x40, 0x00}, 128, 128},
      {"200", {0xE4, 0x40, 0x00}, 200, 200},
      {"-129", {0xBF, 0xFF, 0xC0}, 0xFF7F, -129},
      {"four groups fill all bits", {0xFF, 0xFF, 0xFF, 0xFF, 0xF0}, 0xFFFFFFFF, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgDeserialization unsignedReader(c.bytes.data(), c.bytes.size());
    unsigned int asUnsigned = 77;
    EXPECT_EQ(1, unsignedReader.get_unsigned_integer(&asUnsigned));
    EXPECT_EQ(c.asUnsigned, asUnsigned);

    QvgDeserialization signedReader(c.bytes.data(), c.bytes.size());
    int asSigned = 77;
    EXPECT_EQ(1, signedReader.get_integer(&asSigned));
    EXPECT_EQ(c.asSigned, asSigned);
  }
}

// The two cut texts fill one and two bytes exactly, so no filling zeros can complete the group.
// The fifth group is there in full, but four groups already make 32 bits.
TEST(QvgDeserialization, RefusesWhatIsNoNumber) {
  const struct {
    const char* what;
    std::string bits;
  } cases[] = {
      {"no data", ""},
      {"cut inside the first group", "1 0010110"},
      {"cut inside the second group", "1 00101100 1 000000"},
      {"a fifth group", "1 00000001 1 00000001 1 00000001 1 00000001 1 00000001 0"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::vector<unsigned char> bytes = BytesOf(c.bits);
    QvgDeserialization reader(bytes.data(), bytes.size());
    unsigned int value = 77;
    EXPECT_EQ(0, reader.get_unsigned_integer(&value));
    EXPECT_EQ(77u, value);
    EXPECT_EQ(kReadErrorCorrupt, reader.LastError());
  }
}

// Of the 40 bits only four are left after reads of 4 and 32. Asking for five fails and takes
// nothing, as the 0xA read afterwards shows. The refused counts of 0 and 33 must not move the
// position either.
TEST(QvgDeserialization, ReadsBitsAcrossBytes) {
  const std::vector<unsigned char> bytes = {0x12, 0x34, 0x56, 0x78, 0x9A};
  QvgDeserialization reader(bytes.data(), bytes.size());
  unsigned int value = 77;
  EXPECT_EQ(0, reader.get_bits(0, &value));
  EXPECT_EQ(0, reader.get_bits(33, &value));
  EXPECT_EQ(77u, value);

  ASSERT_EQ(1, reader.get_bits(4, &value));
  EXPECT_EQ(0x1u, value);
  ASSERT_EQ(1, reader.get_bits(32, &value));
  EXPECT_EQ(0x23456789u, value);
  EXPECT_EQ(0, reader.get_bits(5, &value));
  ASSERT_EQ(1, reader.get_bits(4, &value));
  EXPECT_EQ(0xAu, value);
}

TEST(QvgDeserialization, ReadsHeaderWordsLowestByteFirst) {
  const std::vector<unsigned char> bytes = {0x01, 0x02, 0x00, 0xF0, 0x01, 0x02, 0x03};
  QvgDeserialization reader(bytes.data(), bytes.size());
  unsigned int value = 77;
  EXPECT_EQ(1, reader.get_unsigned_integer_32_header(&value));
  EXPECT_EQ(0xF0000201, value);
  EXPECT_EQ(0, reader.get_unsigned_integer_32_header(&value));
}

// The first bit picks the range and an unsigned integer follows: 01000111 is 71, giving 10000 + 71
// and 1000000 + 71.
TEST(QvgDeserialization, ReadsIdentifiersFromTwoRanges) {
  const std::vector<unsigned char> bytes = BytesOf("0 1 01000111 0  1 1 01000111 0");
  QvgDeserialization reader(bytes.data(), bytes.size());
  unsigned int id = 0;
  EXPECT_EQ(1, reader.get_id(&id));
  EXPECT_EQ(10071u, id);
  EXPECT_EQ(1, reader.get_id(&id));
  EXPECT_EQ(1000071u, id);
}

// The second bit is the sign. In 3.14 the whole part and the decimals follow as two unsigned
// integers, the decimals with their digits reversed. This keeps leading zeros: the 05 of 0.05 is
// stored as 50, whereas 05 itself would be just 5.
TEST(QvgDeserialization, ReadsLooseDoubles) {
  const struct {
    const char* what;
    std::string bits;
    double value;
  } cases[] = {
      {"zero", "0", 0.0},
      {"one", "1 0 1 0", 1.0},
      {"minus one", "1 1 1 0", -1.0},
      {"the digits of 41 backwards", "1 0 0  1 00000011 0  1 00101001 0", 3.14},
      {"the digits of 50 backwards", "1 0 0  0  1 00110010 0", 0.05},
      {"infinite", "1 0 1 1 1", 12345.0},
      {"a full double", "1 1 1 1 0  1111 0", -0.001},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::vector<unsigned char> bytes = BytesOf(c.bits);
    QvgDeserialization reader(bytes.data(), bytes.size());
    double value = 77.0;
    EXPECT_EQ(1, reader.get_loose_double(&value));
    EXPECT_DOUBLE_EQ(c.value, value);
  }
}

TEST(QvgDeserialization, ReadsEveryCodeOfTheDouble) {
  for (const QvDoubleCode& code : kDoubleCodes) {
    SCOPED_TRACE(code.bits);
    const bool isZero = code.kind == kFrequentDouble && code.meaning == 0;
    const bool hasMantissa = code.kind == kBiasedExponent;
    // The meaning is either an exponent, which belongs above the 52 bits of the mantissa, or
    // already the whole pattern without its sign. The exponent of 1 gives 1023 << 52, or
    // 0x3FF0000000000000.
    const std::uint64_t magnitude = hasMantissa ? code.meaning << 52 : code.meaning;
    for (const char* sign : {"0", "1"}) {
      // Two numbers in a row: the second is lost when the first takes a bit too many or too few.
      std::string bits = code.bits;
      if (!isZero) bits += sign;
      if (hasMantissa) bits += "0";
      const std::vector<unsigned char> bytes = BytesOf(bits + bits);
      QvgDeserialization reader(bytes.data(), bytes.size());
      const bool isNegative = !isZero && *sign == '1';
      for (int i = 0; i < 2; ++i) {
        double value = 77.0;
        ASSERT_EQ(1, reader.get_double(&value));
        EXPECT_EQ(magnitude | std::uint64_t{isNegative} << 63, BitsOf(value));
      }
    }
  }
}

// The mantissa is four bits and then six bytes. Before a byte, 1 means that it is stored, and 0
// that a code of three bits tells what to repeat. Code 0 copies the byte above to the end, 1 and 2
// copy one byte from one or two places above, and 6 copies the byte above up to the last one,
// which is stored. After 12 34, "0 010 0 010 0 000" gives 12 34 34 34.
TEST(QvgDeserialization, RepeatsBytesOfTheMantissa) {
  const std::string one = "10011 0 1 ";  // the exponent of 1, positive, with a mantissa
  const struct {
    const char* what;
    std::string bits;
    int result;
    std::uint64_t value;
  } cases[] = {
      {"the byte above to the end", "1010 0 000", 1, 0x3FFAFAFAFAFAFAFA},
      {"stored bytes", "0001 1 00100011 1 01000101 1 01100111 1 10001001 1 10101011 1 11001101", 1,
       0x3FF123456789ABCD},
      {"the byte above, then the last one", "0000 1 00010010 0 110 00110100", 1,
       0x3FF0121212121234},
      {"a byte further above", "0000 1 00010010 1 00110100 0 010 0 010 0 000", 1,
       0x3FF0123412343434},
      {"6 at the last byte stores it", "0000 1 10000000 0 001 0 001 0 001 0 001 0 110 00000111", 1,
       0x3FF0808080808007},
      {"the first byte has none to repeat", "0000 0 001", 0, 0},
      {"a byte above the mantissa", "0000 1 00010010 0 010", 0, 0},
      {"7 is no code", "0000 1 00010010 0 111 11111111 11111111", 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::vector<unsigned char> bytes = BytesOf(one + c.bits);
    QvgDeserialization reader(bytes.data(), bytes.size());
    double value = 77.0;
    EXPECT_EQ(c.result, reader.get_double(&value));
    EXPECT_EQ(c.result ? c.value : BitsOf(77.0), BitsOf(value));
    EXPECT_EQ(c.result ? kReadErrorNone : kReadErrorCorrupt, reader.LastError());
  }
}

TEST(QvgDeserialization, FailsOnEveryCutDouble) {
  // Minus 1.0000001, with all of its mantissa stored.
  const std::string bits =
      "10011 1 1 0000 1 00000000 1 00000001 1 10101101 1 01111111 1 00101001 1 10101100";
  // The text has 7 + 4 + 6 * 9 = 65 bits, which makes nine bytes with a single bit of the number
  // in the last. Even the longest cut, of eight bytes, therefore lacks something.
  const std::vector<unsigned char> whole = BytesOf(bits);
  for (std::size_t size = 0; size < whole.size(); ++size) {
    SCOPED_TRACE(size);
    const std::vector<unsigned char> cut(whole.begin(), whole.begin() + size);
    QvgDeserialization reader(cut.data(), cut.size());
    double value = 77.0;
    EXPECT_EQ(0, reader.get_double(&value));
    EXPECT_EQ(77.0, value);
    EXPECT_EQ(kReadErrorCorrupt, reader.LastError());
  }
}

namespace {

struct Field {
  enum Kind { kBits, kUnsigned, kSigned, kDouble } kind;
  unsigned int width;
  unsigned int number;  // the value of the first three kinds
  double real;
};

std::vector<Field> RandomFields(std::mt19937& random) {
  std::vector<Field> fields(1 + random() % 30);
  for (Field& field : fields) {
    field.kind = static_cast<Field::Kind>(random() % 4);
    field.width = 1 + random() % 32;
    field.number = static_cast<unsigned int>(random() >> (32 - field.width));
    // Decimals, and any bits at all: they use different codes of the mantissa.
    field.real = static_cast<int>(field.number) / 1000.0;
    if (random() % 2 == 0) {
      // The number supplies sign and exponent, so infinities and NaNs can turn up. This is why
      // Reads compares patterns: a NaN does not equal itself.
      const std::uint64_t bits = std::uint64_t{field.number} << 32 | fields.size() * 0x9E3779B9;
      std::memcpy(&field.real, &bits, sizeof bits);
    }
  }
  return fields;
}

void Write(const std::vector<Field>& fields, PrcBits& bits) {
  for (const Field& field : fields) {
    if (field.kind == Field::kBits) bits.Bits(field.number, field.width);
    if (field.kind == Field::kUnsigned) bits.UInt(field.number);
    if (field.kind == Field::kSigned) bits.Int(static_cast<int>(field.number));
    if (field.kind == Field::kDouble) bits.Double(field.real);
  }
}

bool Reads(const std::vector<Field>& fields, QvgDeserialization& reader) {
  for (const Field& field : fields) {
    // The complement cannot equal the wanted value, so a failed read, which leaves the output
    // alone, shows up as a mismatch.
    unsigned int number = ~field.number;
    int integer = 0;
    double real = 0.0;
    if (field.kind == Field::kBits) reader.get_bits(field.width, &number);
    if (field.kind == Field::kUnsigned) reader.get_unsigned_integer(&number);
    if (field.kind == Field::kSigned && reader.get_integer(&integer)) number = integer;
    if (field.kind == Field::kDouble && reader.get_double(&real)) number = field.number;
    if (number != field.number) return false;
    if (field.kind == Field::kDouble && BitsOf(real) != BitsOf(field.real)) return false;
  }
  return true;
}

}  // namespace

TEST(QvgDeserialization, ReadsRandomMixesOfFields) {
  std::mt19937 random(7);
  std::vector<std::vector<Field>> mixes;
  PrcBits section;
  for (int i = 0; i < 10000; ++i) {
    mixes.push_back(RandomFields(random));
    Write(mixes.back(), section);
    PrcBits bits;
    Write(mixes.back(), bits);
    const std::vector<unsigned char> bytes = bits.Bytes();
    QvgDeserialization reader(bytes.data(), bytes.size());
    ASSERT_TRUE(Reads(mixes.back(), reader)) << "mix " << i;
  }

  // All of them in one compressed block, which arrives in several pieces: their seams fall into
  // the middle of numbers.
  const std::vector<unsigned char> block = PrcDeflate(section.Bytes());
  // The device reads from stored and the reader from the device, so the three are declared in this
  // order. The size passed to the reader covers the whole block, as no list of blocks is set.
  const QvTArray<unsigned char> stored(static_cast<unsigned int>(block.size()), block.data());
  QvReadStreamDeviceBuffer device(&stored);
  QvgDeserialization reader(device, stored.GetSize());
  for (std::size_t i = 0; i < mixes.size(); ++i) {
    ASSERT_TRUE(Reads(mixes[i], reader)) << "mix " << i;
  }
}
