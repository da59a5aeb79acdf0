#include "tessellation/compressed/THuffman.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>

#include "tessellation/compressed/XKDeserializeList.h"
#include "tests/support/PrcCompressedTriangles.h"
#include "tests/support/RecordReader.h"

namespace {

// A block, field by field, as bits; the lowest bit of each number comes first.
struct Field {
  unsigned value;
  unsigned bits;
};
PrcBlock MakeBlock(const std::vector<Field>& fields) {
  PrcBlock block;
  for (const Field& field : fields) block.Add(field.value, field.bits);
  return block;
}

template <class T>
int Decode(const PrcBlock& block, unsigned bits, QvTArray<T>& values) {
  PrcWriter out;
  block.Write(out);
  RecordReader reader(out.Bytes());
  return XKDeserializeBlock(reader, bits, values);
}

template <class T>
std::vector<int> Decode(const PrcBlock& block, unsigned bits) {
  QvTArray<T> values;
  if (!Decode(block, bits, values)) return {-1000};
  return {values.begin(), values.end()};
}

using Numbers = std::vector<int>;

}  // namespace

TEST(THuffman, DecodesBlocks) {
  // Three codes: 5 is 1 0, 63 is 1 10, 7 is 1 11; each with the mark before it.
  const std::vector<Field> codes = {{3, 7}, {2, 8}, {5, 6}, {2, 2}, {2, 2}, {63, 6},
                                    {3, 2}, {6, 3}, {7, 6}, {3, 2}, {7, 3}};
  const auto with = [&codes](std::vector<Field> values) {
    values.insert(values.begin(), codes.begin(), codes.end());
    return MakeBlock(values);
  };
  // In a code the highest bit comes first: 1 10 is written as the number 011.
  const PrcBlock list = with({{3, 32}, {1, 2}, {3, 3}, {7, 3}});
  EXPECT_EQ((Numbers{5, -1, 7}), Decode<signed char>(list, 6));
  EXPECT_EQ((Numbers{5, 63, 7}), Decode<unsigned char>(list, 6));
  EXPECT_EQ((Numbers{5, 63, 7}), Decode<unsigned short>(list, 6));
  EXPECT_EQ((Numbers{-1000}), Decode<signed char>(with({{1, 32}, {0, 2}}), 6)) << "without a mark";

  PrcBlock shorter = list;  // whoever needs more gets the last bit again
  shorter.words.back() &= (1u << --shorter.bitsInLast) - 1;
  EXPECT_EQ((Numbers{5, -1, 7}), Decode<signed char>(shorter, 6));

  const PrcBlock single = MakeBlock({{1, 7}, {1, 8}, {32, 6}, {1, 1}, {1, 1}, {9, 32}, {0x1FF, 9}});
  EXPECT_EQ(64u, 32 * (single.words.size() - 1) + single.bitsInLast) << "a bit for each";
  EXPECT_EQ(Numbers(9, -32), Decode<signed char>(single, 6));

  // The longest codes have 32 bits; these two differ in one.
  const PrcBlock longest =
      MakeBlock({{2, 7}, {8, 8}, {5, 6}, {32, 8}, {0xC0000001, 32}, {6, 6}, {32, 8},
                 {0xC0000003, 32}, {2, 32}, {0xC0000003, 32}, {0x80000003, 32}});
  EXPECT_EQ((Numbers{6, 5}), Decode<signed char>(longest, 6));

  EXPECT_EQ(Numbers(), Decode<signed char>(PrcBlock(), 6));
  const PrcBlock withoutCodes = MakeBlock({{0, 7}, {1, 8}, {3, 32}, {7, 3}});
  EXPECT_EQ(Numbers(3, 0), Decode<signed char>(withoutCodes, 6));
}

TEST(THuffman, GivesBackLists) {
  Numbers skewed, wide;
  for (int i = 0; i < 30000; ++i) {
    skewed.push_back(__builtin_ctz(i + 1) - 8);             // codes of very different lengths
    wide.push_back(i % 7 == 0 ? 40000 : i * 7919 % 65536);  // more codes than the first look finds
  }
  EXPECT_EQ(skewed, Decode<signed char>(PrcBlock(6, skewed), 6));
  EXPECT_EQ(wide, Decode<unsigned short>(PrcBlock(16, wide), 16));
}

TEST(THuffman, RefusesWrongBlocks) {
  const struct {
    const char* what;
    std::vector<Field> fields;
  } cases[] = {
      {"more values than bits", {{1, 7}, {1, 8}, {5, 6}, {1, 1}, {1, 1}, {0xFFFFFFFF, 32}, {1, 1}}},
      {"more zeros than bits", {{0, 7}, {1, 8}, {0x7FFFFFFF, 32}, {1, 1}}},
      {"a code of 33 bits",
       {{2, 7}, {8, 8}, {5, 6}, {33, 8}, {0, 32}, {1, 1}, {6, 6}, {2, 8}, {2, 2}, {1, 32}, {1, 2}}},
      {"lengths of 255 bits", {{2, 7}, {255, 8}, {5, 6}, {2, 32}, {0, 32}, {0, 32}, {0, 32}}},
      {"a code that starts another",
       {{2, 7}, {2, 8}, {5, 6}, {2, 2}, {2, 2}, {6, 6}, {3, 2}, {5, 3}, {1, 32}, {1, 2}}},
      {"the same code twice",
       {{2, 7}, {2, 8}, {5, 6}, {2, 2}, {2, 2}, {6, 6}, {2, 2}, {2, 2}, {1, 32}, {1, 2}}},
      {"a value without a code",
       {{2, 7}, {2, 8}, {5, 6}, {3, 2}, {4, 3}, {6, 6}, {3, 2}, {5, 3}, {1, 32}, {3, 2}, {0, 1}}},
      {"codes that end with the block", {{64, 7}, {6, 8}, {1, 6}, {2, 6}}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ((Numbers{-1000}), Decode<signed char>(MakeBlock(c.fields), 6)) << c.what;
  }
}

namespace {

// The bits that a list takes at least, a mark for each value included.  Both queues are in order
// all by themselves: sums only grow.
std::uint64_t FindFewestBits(const QvTArray<signed char>& values) {
  std::map<int, std::uint64_t> counts;
  for (const int value : values) ++counts[value];
  std::vector<std::uint64_t> queues[2];
  for (const auto& [value, count] : counts) queues[0].push_back(count);
  std::sort(queues[0].begin(), queues[0].end());
  std::size_t next[2] = {};
  const auto take = [&] {
    const int queue = next[0] == queues[0].size() ||
                      (next[1] < queues[1].size() && queues[1][next[1]] < queues[0][next[0]]);
    return queues[queue][next[queue]++];
  };
  std::uint64_t bits = values.GetSize();
  for (std::size_t i = 1; i < counts.size(); ++i) {
    const std::uint64_t sum = take() + take();
    queues[1].push_back(sum);
    bits += sum;
  }
  return bits;
}

// A list in which value i occurs as often as `frequency` says.
template <class Frequency>
QvTArray<signed char> MakeList(int first, int last, Frequency frequency) {
  QvTArray<signed char> values;
  for (int value = first; value <= last; ++value) {
    for (unsigned i = frequency(value); i > 0; --i) values.Add(static_cast<signed char>(value));
  }
  return values;
}

// How often a number occurs when each further code is to be longer by a bit.
unsigned Fibonacci(int value) {
  return value < 2 ? 1 : Fibonacci(value - 1) + Fibonacci(value - 2);
}

}  // namespace

TEST(THuffman, CompressesAsTightlyAsCanBe) {
  const struct {
    const char* what;
    QvTArray<signed char> values;
  } cases[] = {
      {"one number", MakeList(-32, -32, [](int) { return 9; })},
      {"all alike", MakeList(-32, 31, [](int) { return 3; })},
      {"widths", MakeList(2, 31, [](int value) { return 1000 / value; })},
      {"codes of up to 32 bits", MakeList(0, 31, Fibonacci)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvBitSet block;
    ASSERT_EQ(1, THuffman(block, 6).Compresser(c.values));
    QvTArray<signed char> decoded;
    QvBitSet again = block;
    ASSERT_EQ(1, THuffman(again, 6).Decompresser(decoded));
    EXPECT_EQ(c.values, decoded);

    unsigned count = 0, lengthBits = 0;
    ASSERT_TRUE(block.GetValue(7, count) && block.GetValue(8, lengthBits));
    double sum = 0;
    for (unsigned i = 0; i < count; ++i) {
      unsigned number = 0, length = 0, code = 0;
      ASSERT_TRUE(block.GetValue(6, number) && block.GetValue(lengthBits, length) &&
                  block.GetValue(length, code));
      sum += std::exp2(1.0 - length);
    }
    EXPECT_EQ(1.0, sum) << "no code is left over";
    unsigned size = 0;
    ASSERT_TRUE(block.GetValue(32, size));
    EXPECT_EQ(FindFewestBits(c.values), block.BitsLeft());
  }
}

// Of 1, 1 and 2 times the first two make a pair, and then it is as heavy as the third.  Those who
// wrote the files had rules for such cases.
TEST(THuffman, ChoosesBetweenEqualCodesLikeOthers) {
  QvTArray<signed char> values;
  for (const int value : {5, 7, 7, -1}) values.Add(static_cast<signed char>(value));
  QvBitSet block;
  ASSERT_EQ(1, THuffman(block, 8).Compresser(values));
  // -1 comes before 5, and their pair, which counts as 0, before 7.
  const PrcBlock expected = MakeBlock({{3, 9}, {3, 8}, {5, 8}, {3, 3}, {5, 3}, {7, 8}, {2, 3},
                                       {3, 2}, {255, 8}, {3, 3}, {4, 3}, {4, 32},
                                       {5, 3}, {3, 2}, {3, 2}, {1, 3}});
  const QvTArray<unsigned> words = block.Words();
  EXPECT_EQ(expected.words, std::vector<unsigned>(words.begin(), words.end()));
  EXPECT_EQ(expected.bitsInLast, block.BitsInLastWord());
}

TEST(THuffman, RefusesWhatReadersWould) {
  QvBitSet block;
  block.AddBit(true);
  EXPECT_EQ(0, THuffman(block, 6).Compresser(QvTArray<signed char>())) << "nothing";
  for (const int value : {-33, 32}) {
    const auto list = MakeList(value, value, [](int) { return 2; });
    EXPECT_EQ(0, THuffman(block, 6).Compresser(list)) << value;
  }
  EXPECT_EQ(0, THuffman(block, 6).Compresser(MakeList(-1, 31, [](int value) {
    return Fibonacci(value + 1);
  }))) << "a code of 33 bits";
  EXPECT_EQ(1u, block.BitsInLastWord()) << "what was there stays";
}

TEST(XKDeserializeList, ReadsPlainLists) {
  PrcWriter out;
  out.Bit(false);
  out.UInt(2);
  for (const int byte : {0x01, 0x02, 0xFF, 0x80}) out.Char(byte);
  RecordReader reader(out.Bytes());
  QvTArray<unsigned short> values;
  ASSERT_EQ(1, XKDeserializeList(reader, 16, values));
  EXPECT_EQ((Numbers{0x0201, 0x80FF}), Numbers(values.begin(), values.end()));
}
