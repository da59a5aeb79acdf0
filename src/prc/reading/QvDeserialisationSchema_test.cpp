/*
 * Checks that running a schema program leaves the reader exactly behind the data that the program
 * describes. ReadPast writes a small file of one schema, its data and a closing number, then reads
 * the schema and runs it; the tests feed it programs with fitting data, or programs that must
 * fail. Programs are raw token numbers, each followed by its operands: 26, 3 is the constant 3,
 * and 15, 26, 3, 0 reads three booleans.
 */
#include "prc/reading/QvDeserialisationSchema.h"

#include <gtest/gtest.h>

#include <functional>

#include "foundation/QvLimits.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "tests/support/PrcBits.h"

namespace {

using Tokens = std::vector<unsigned int>;

void WriteBits(const char* bits, PrcBits& out) {
  for (; *bits; ++bits) out.Bit(*bits == '1');
}

// Lets a file whose schema for type 85 is `tokens` read past `data`.  With `next` the number
// behind the data is told.
int ReadPast(const Tokens& tokens, const std::function<void(PrcBits&)>& data,
             unsigned int* next = nullptr) {
  PrcBits bits;
  // One schema: its type, the number of its tokens, the tokens. Deserialize2 takes this part and
  // leaves the reader at the data.
  bits.UInt(1);
  bits.UInt(85);
  bits.UInt(tokens.size());
  for (const unsigned int token : tokens) bits.UInt(token);
  if (data) data(bits);
  // Shows where the reader stopped: a program that took a bit too few or too many would hardly
  // find this number here.
  bits.UInt(4711);

  const std::vector<unsigned char> bytes = bits.Bytes();
  QvDeserialization reader(bytes.data(), bytes.size());
  QvDeserializationHelper helper;
  reader.Initialize(&helper, nullptr);
  EXPECT_EQ(1, helper.SchemaMap().Deserialize2(&reader));
  const int isRead = reader.CheckSchemaForNewData(85);
  EXPECT_EQ(isRead == 0, reader.LastError() != 0);
  if (isRead && next) {
    EXPECT_EQ(1, reader.get_unsigned_integer(next));
  }
  return isRead;
}

}  // namespace

TEST(QvDeserialisationSchema, ReadsPastWhatTheProgramDescribes) {
  // Tokens are unsigned, so negative constants stand as their 32 bits. In the case for signs, -7 /
  // 2 must give -3 for the first boolean to be read, and the comparison of 2 with -1 must be
  // false, or the program would take a second one.
  const unsigned int minus1 = 0xFFFFFFFF, minus3 = 0xFFFFFFFD, minus7 = 0xFFFFFFF9;
  const struct {
    const char* what;
    Tokens tokens;  // within a block for version 9000
    std::function<void(PrcBits&)> data;
  } cases[] = {
      {"one value of each kind", {0, 2, 3, 4, 5, 1},
       [](PrcBits& b) {
         b.Bit(true);
         b.Char('x');
         b.UInt(300);
         b.Int(-300);
         b.Text("new");
         b.Double(0.1);
       }},
      {"points, intervals and boxes", {7, 8, 9, 10, 11},
       [](PrcBits& b) { b.Doubles(std::vector<double>(2 + 3 + 2 + 4 + 6, 0.1)); }},
      {"a count and its values", {16, 0},
       [](PrcBits& b) {
         b.UInt(3);
         b.Bits(0, 3);
       }},
      {"blocks for versions that the reader knows are left out", {20, 8137, 1, 21, 20, 8138, 3, 21},
       [](PrcBits& b) { b.UInt(5); }},
      {"a loop without a pass", {15, 26, 0, 19, 1, 3, 21, 2}, [](PrcBits& b) { b.Char('x'); }},
      {"the pass number is that of the inner loop, then of the outer one again",
       {15, 26, 3, 19, 15, 27, 0, 15, 27, 2, 21},
       [](PrcBits& b) {
         // The passes read 0, 1 and 2 booleans, then as many characters. The second inner loop
         // takes its count after the first has ended, when For must have removed the inner pass
         // number.
         for (int pass = 0; pass < 3; ++pass) {
           for (int i = 0; i < pass; ++i) b.Bit(true);
           for (int i = 0; i < pass; ++i) b.Char('x');
         }
       }},
      {"a choice", {17, 0, 3, 18, 2, 17, 0, 3, 18, 2, 17, 0, 1},
       [](PrcBits& b) {
         // True leads to the number, false to the character behind the else; the last choice has
         // no else, so its false is followed by nothing.
         b.Bit(true);
         b.UInt(7);
         b.Bit(false);
         b.Char('x');
         b.Bit(false);
       }},
      {"an inner variable hides the outer one until its block ends",
       {24, 1, 26, 2, 19, 24, 1, 26, 5, 15, 25, 1, 0, 21, 15, 25, 1, 2},
       [](PrcBits& b) {
         // The inner variable is 5 and gives five booleans; behind the block it is 2 again and
         // gives two characters of 8 bits.
         b.Bits(0, 5);
         b.Bits(0, 2 * 8);
       }},
      {"a variable of an outer block can be assigned", {22, 1, 19, 23, 1, 26, 3, 21, 15, 25, 1, 0},
       [](PrcBits& b) { b.Bits(0, 3); }},
      {"a variable that nobody declared stays 0", {23, 0xFFFFFFFF, 26, 3, 15, 25, 0xFFFFFFFF, 0},
       nullptr},
      {"numbers are signed and rounded towards 0",
       {17, 37, 30, 26, minus7, 26, 2, 26, minus3, 0, 17, 33, 26, 2, 26, minus1, 0},
       [](PrcBits& b) { b.Bit(true); }},
      {"quotients that no number has do not stop it",
       {30, 26, 1, 26, 0, 30, 26, 0x80000000, 26, minus1, 0}, [](PrcBits& b) { b.Bit(true); }},
      {"comments", {39, 1, 40, 1, 0}, [](PrcBits& b) { b.Bit(true); }},
      {"the data common to all entities", {6, 1},
       [](PrcBits& b) {
         b.UInt(0);  // attributes
         b.Bit(false);
         b.Text("name");
       }},
      {"the data of a face's triangles", {6, 174},
       [](PrcBits& b) {
         for (int i = 0; i < 7; ++i) b.UInt(0);
         b.Bit(false);  // no colours
       }},
      {"a type that nobody describes", {6, 86000}, nullptr},
      {"a cylinder, by itself and among surfaces", {13, 12, kPrcSurfaceFamily},
       [](PrcBits& b) {
         for (int i = 0; i < 2; ++i) {
           b.Bit(false);
           WriteBits("1010100100000001011010110100000000000000000010100000", b);
         }
       }},
      {"what depends on whether a curve or a surface is there",
       {17, 14, 0, 18, 2, 17, 14, 0, 18, 2, 17, 13, 0, 18, 2},
       [](PrcBits& b) {
         // A circle is there, so a boolean follows it; the missing second curve leads to the
         // character, and the cylinder to a boolean again.
         b.Bit(false);
         b.UInt(kPrcGeomCircle);
         b.Bit(false);
         b.UInt(0);
         b.Bits(0b10, 2);  // in space, and not moved
         b.Doubles({0, 1, 1, 0, 5});
         b.Bit(true);
         b.Bits(0, 2);  // none
         b.Char('x');
         b.Bit(false);
         WriteBits("1010100100000001011010110100000000000000000010100000", b);
         b.Bit(true);
       }},
      {"what all curves begin with tells whether they are flat", {17, 6, kPrcCurveFamily, 3, 18, 2},
       [](PrcBits& b) {
         b.Bit(false);
         b.UInt(0);
         b.Bits(0b10, 2);  // in space, and not moved
         b.Doubles({0, 1, 1, 0});
         // The parent's data says that the curve lies in space, so the choice reads this number
         // and not a character.
         b.UInt(5);
       }},
      {"a loop without coedges, and no item", {6, kPrcLoop, 12, kPrcTopologyFamily},
       [](PrcBits& b) {
         b.Bit(false);
         b.Char(1);
         b.UInt(0);
         b.Bit(false);
         b.UInt(0);
       }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // 9000 is above the version of the reader's classes, so the block runs.
    Tokens tokens = {20, 9000};
    tokens.insert(tokens.end(), c.tokens.begin(), c.tokens.end());
    tokens.push_back(21);
    unsigned int next = 0;
    EXPECT_EQ(1, ReadPast(tokens, c.data, &next));
    EXPECT_EQ(4711u, next);
  }
}

TEST(QvDeserialisationSchema, RefusesProgramsThatCannotRun) {
  // The version block inside adds one level: a depth of kMaxNesting - 1 uses exactly the levels
  // allowed.
  const auto nested = [](unsigned int depth) {
    Tokens tokens(depth, 19);
    tokens.insert(tokens.end(), {20, 9000, 21});
    tokens.insert(tokens.end(), depth, 21);
    return tokens;
  };
  const struct {
    const char* what;
    // Where a program has no block for a newer version the result is 1 without running it, so even
    // the unknown step 41 does no harm there.
    int result;
    Tokens tokens;
  } cases[] = {
      {"an end without a start", 0, {21, 20, 9000, 21}},
      {"a variable outside of all blocks", 0, {22, 1, 20, 9000, 21}},
      {"an unknown step", 0, {20, 9000, 41, 21}},
      {"a block without an end", 0, {20, 9000, 0}},
      {"an operand beyond the end", 0, {20, 9000, 26}},
      {"a loop without a body", 0, {20, 9000, 15, 26, 1, 21}},
      {"more data than the file has", 0, {20, 9000, 15, 26, 1000000, 1, 21}},
      {"an endless loop", 0, {20, 9000, 15, 26, 0xFFFFFFFF, 15, 26, 0xFFFFFFFF, 26, 1, 21}},
      {"a type that is described by itself", 0, {20, 9000, 6, 85, 21}},
      {"blocks nested as deep as allowed", 1, nested(kMaxNesting - 1)},
      {"blocks nested too deep", 0, nested(kMaxNesting + 1)},
      {"versions that the reader knows: nothing runs", 1, {19, 20, 8137, 41, 21}},
      {"no version: nothing runs", 1, {21}},
      {"an operand that looks like a version: nothing runs", 1, {26, 20, 9000}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(c.result, ReadPast(c.tokens, nullptr));
  }
}

// What a long array of new data costs must not count as idling.
TEST(QvDeserialisationSchema, ReadsAnyAmountOfData) {
  // Block, read, choice and pass number cost at least four steps in each pass, so without the
  // steps that reads add the allowance would be gone long before the end.
  const unsigned int count = 2 * kIdleSchemaSteps;
  unsigned int next = 0;
  EXPECT_EQ(1, ReadPast({20, 9000, 16, 19, 0, 17, 27, 0, 21, 21},
                        [&](PrcBits& bits) {
                          bits.UInt(count);
                          // The pass number is the condition of the choice: pass 0 reads one
                          // boolean, each later one two.
                          for (unsigned int i = 0; i < count; ++i) bits.Bits(0, i == 0 ? 1 : 2);
                        },
                        &next));
  EXPECT_EQ(4711u, next);
}
