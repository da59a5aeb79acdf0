#include "tessellation/compressed/THuffman.h"

#include <gtest/gtest.h>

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
