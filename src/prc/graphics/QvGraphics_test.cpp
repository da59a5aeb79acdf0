/*
 * Feeds hand-made bit records to the graphics reader, for the old and the new width of the flags
 * and for the one-bit repeat, and checks the flag words that the setters leave behind.
 */
#include "prc/graphics/QvGraphics.h"

#include <gtest/gtest.h>

#include "tests/support/PrcRecord.h"
#include "tests/support/RecordReader.h"

TEST(QvGraphics, FlagsHaveOneByteInOldFilesAndTwoSince) {
  const struct {
    const char* what;
    unsigned version;
    std::vector<unsigned char> bytes;
    unsigned behaviour;
  } cases[] = {
      {"all flags of the old byte", 7030, {0xFF}, 0x0AAB},
      {"its unused bit", 7030, {0x80}, 0},
      {"the low byte comes first", 7031, {0x01, 0x20}, 0x2001},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PrcBits bits;
    bits.UInt(5);  // the fifth layer
    bits.UInt(0);  // no style
    for (const unsigned char byte : c.bytes) bits.Char(byte);
    // A mark after the record: reading it back below proves that neither too few nor too many bits
    // were taken.
    bits.Char(0xA5);
    RecordReader reader(bits.Bytes(), c.version);
    QvGraphics graphics;
    ASSERT_EQ(1, graphics.Deserialize2(reader));
    EXPECT_EQ(4, graphics.LayerIndex());
    EXPECT_EQ(QvGraphics::kNone, graphics.InitialLineAttr());
    EXPECT_EQ(c.behaviour, graphics.Behaviour());
    unsigned next = 0;
    EXPECT_EQ(1, reader->get_bits(8, &next));
    EXPECT_EQ(0xA5u, next);
  }
}

TEST(QvGraphics, RepeatWithOneBit) {
  PrcBits bits;
  bits.Bit(true);  // nothing to repeat yet: the usual graphics
  // A false bit announces a full record: layer 3 is stored one higher than its index 2, and the
  // bytes 0x00 0x20 give 0x2000, the removed flag.
  bits.Bit(false);
  bits.UInt(3);
  bits.UInt(0);
  bits.Char(0x00);
  bits.Char(0x20);
  bits.Bit(true);
  RecordReader reader(bits.Bytes());
  QvGraphics usual, read, repeated;
  ASSERT_TRUE(reader->get_graphics(usual) && reader->get_graphics(read) &&
              reader->get_graphics(repeated));
  EXPECT_EQ(QvGraphics(), usual);
  EXPECT_EQ(2, read.LayerIndex());
  EXPECT_TRUE(read.Removed());
  EXPECT_EQ(read, repeated);
}

TEST(QvGraphics, HidingHandsItselfDown) {
  QvGraphics graphics;
  // Clears show (0x0001) and sets its father flag (0x0004); showing again undoes both.
  graphics.SetShow(false, /*father=*/true);
  EXPECT_EQ(0x0004, graphics.Behaviour());
  graphics.SetShow(true, /*father=*/true);
  EXPECT_EQ(0x0001, graphics.Behaviour());
  QvGraphics marked = graphics;
  marked.SetFiltered(true);
  EXPECT_TRUE(graphics.SerializationGraphicsIsEqual(marked));
  EXPECT_NE(graphics, marked);
  marked.SetRemoved(true);
  EXPECT_FALSE(graphics.SerializationGraphicsIsEqual(marked));
  // Hidden gives 0x0004 and colour's son flag 0x0008, together 0x000C.
  EXPECT_EQ(0x000C, QvGraphics(0, 0, /*show=*/false, /*colorHeritage=*/true).Behaviour());
}
