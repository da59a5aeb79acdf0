// The writer of exact geometry against bits of another writer.
#include "tests/support/PrcGeometry.h"

#include <gtest/gtest.h>

namespace {

// A record behind its type code, bit by bit.
std::string Bits(const PrcExact::Ptr& record) {
  PrcWriter out;
  record->Write(out);
  const std::size_t count = out.Count();
  std::string bits;
  for (const unsigned char byte : out.Bytes()) {
    for (int i = 7; i >= 0; --i) bits += byte >> i & 1 ? '1' : '0';
  }
  return bits.substr(0, count);
}

}  // namespace

TEST(PrcGeometry, WritesWhatAnotherWriterDoes) {
  const double turn = PrcExact::kTurn;
  EXPECT_EQ("1010100100000001011010110100000000000000000010100000",
            Bits(PrcExact::Cylinder(1, {{0, 0}, {turn, 1}})));
  // A disc, between its border and its centre.
  EXPECT_EQ(
      "10101011100000010100000101011010000000000010110101101000100001110000100110101101000000001000"
      "00010000111000010011010110100000000101",
      Bits(PrcExact::Ruled(PrcExact::Circle(1), PrcExact::Circle(0),
                           {{0, 0}, {1, turn}, {1, -1}, {0, turn}})));
}
