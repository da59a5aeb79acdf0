/*
 * Checks the walk over a markup's entries and what the drawing does with them: checking itself
 * after reading, and measuring its box and attach point. Each entry is a code word, a number of
 * coordinates and then its further words, while the coordinates stand in a list of their own. The
 * drawings are written out as raw words, so that a test can also give counts that are wrong.
 */
#include "tessellation/data/QvTessDataIteratorMarkup.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "foundation/QvMatrix.h"
#include "geometry/core/QvgBoundingBox.h"

namespace {

using Words = std::vector<unsigned int>;

// A drawing of these words, with so many coordinates (0, 1, 2 ...) and texts.
struct Drawing : QvMarkupTessData {
  Drawing(const Words& words, unsigned int coords, unsigned int texts = 0) {
    for (const unsigned int word : words) SizeWire().Add(word);
    // Each coordinate equals its own place, so a value that is read tells where in the list its
    // entry stands.
    for (unsigned int i = 0; i < coords; ++i) Coords().Add(static_cast<float>(i));
    for (unsigned int i = 0; i < texts; ++i) Texts().Add(L"text");
  }
};

// The entries as "kind:coordinates:words", blocks with "<" and ">".
std::string Entries(const QvMarkupTessData& drawing) {
  std::string text;
  QvTessDataIteratorMarkup entry(drawing);
  while (entry.Next()) {
    char line[40];
    // The shift drops the count of words in the low 20 bits: 0x04200001 shows as 42.
    std::snprintf(line, sizeof line, "%s%X:%u:%u", text.empty() ? "" : " ", entry.Kind() >> 20,
                  entry.CoordCount(), entry.WordCount());
    text += line;
  }
  return text;
}

}  // namespace

TEST(QvTessDataIteratorMarkup, StepsFromEntryToEntry) {
  // In the fourth case, 0x04200001 announces one further word, the 7, and the 0 between them says
  // that it has no coordinates. In the case with a matrix, 25 is the matrix and the 9 coordinates
  // enclosed, of which the start itself takes just 16. Where counts are too high, the walk ends
  // before that entry, and those already found remain.
  const struct {
    const char* what;
    Words words;
    unsigned int coords;
    const char* entries;
  } cases[] = {
      {"nothing", {}, 0, ""},
      {"a single word starts no entry", {0}, 0, ""},
      {"the last word starts no entry", {0, 6, 0}, 6, "0:6:0"},
      {"coordinates and words", {0x04200001, 0, 7, 0x04400000, 9, 0}, 9, "42:0:1 44:9:0"},
      {"a matrix takes 16 coordinates, whatever its block counts",
       {0x08000004, 25, 0x04400000, 9, 0x08000000, 0}, 25, "80:16:0 44:9:0 80:0:0"},
      {"a reserved word by itself", {0x10000000, 0, 3}, 3, "0:3:0"},
      {"an unknown kind", {0x07C00002, 1, 5, 5, 0, 3}, 4, "7C:1:2 0:3:0"},
      {"too few coordinates", {0, 3, 0, 3, 0, 3}, 8, "0:3:0 0:3:0"},
      {"too few words", {0, 3, 0x05600002, 0, 1}, 3, "0:3:0"},
      {"counts as high as they get", {0x040FFFFF, 0xFFFFFFFF, 0, 0}, 3, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(c.entries, Entries(Drawing(c.words, c.coords)));
  }
}

TEST(QvTessDataIteratorMarkup, LeavesABlockAtItsEnd) {
  // A fixed size with a matrix, another fixed size and a line in it, then another line.  The
  // counts in the starts are wrong, as they get when colors grow on reading.
  Drawing drawing({0x05000001, 3,     // at coordinate 0
                   0x08000001, 3,     // 3 to 18
                   0x05000000, 3,     // 19
                   0x05600002, 0, 0x05000000, 0, 0, 6,  // the color looks like an end; 22 to 27
                   0x05000000, 0, 0x08000000, 0, 0x05000000, 0,  //
                   0, 3},             // 28
                  31);
  // The wrong counts in the starts of blocks must not make this empty the drawing, or the walk
  // below would find nothing.
  drawing.CheckConsistencyAtReading();
  QvTessDataIteratorMarkup entry(drawing);
  ASSERT_TRUE(entry.Next());
  // The depth goes from 1 to 2 at the inner block of the same kind, back to 1 at its end and to 0
  // at the last end. The matrix block is of another kind and isn't counted, and the words that
  // look like an end are stepped over as part of their entry.
  entry.LeaveBlock();
  ASSERT_TRUE(entry.Next());
  EXPECT_EQ(kMarkupPolyLine, entry.Kind());
  // 3 + 16 + 3 + 6 coordinates come before this line.
  EXPECT_EQ(28, entry.Coord(0));
  EXPECT_FALSE(entry.Next());
  EXPECT_TRUE(entry.IsAtEnd());

  // One that never ends, with a count that leads into the middle of an entry.
  const Drawing endless({0x05000001, 3, 0, 6, 0, 3}, 12);
  QvTessDataIteratorMarkup inside(endless);
  ASSERT_TRUE(inside.Next());
  // The walk takes all 3 + 6 + 3 coordinates in search of an end, so it stops at the end of the
  // drawing and not at a broken entry.
  inside.LeaveBlock();
  EXPECT_FALSE(inside.Next());
  EXPECT_TRUE(inside.IsAtEnd());
}

TEST(QvMarkupTessData, IsEmptiedWhenInconsistent) {
  // Texts are numbered from 0, so with five of them 4 is the last and 5 is not there.
  const struct {
    const char* what;
    Drawing drawing;
    bool isKept;
  } cases[] = {
      {"the last text", Drawing({0x05C00001, 2, 4}, 2, 5), true},
      {"a text that is not there", Drawing({0x05C00001, 2, 5}, 2, 5), false},
      {"a text without number", Drawing({0x05C00000, 2}, 2, 5), false},
      {"a text without a box", Drawing({0x05C00001, 0, 4}, 1, 5), false},
      {"two triangles", Drawing({0x04400000, 18}, 18), true},
      {"a coordinate is missing", Drawing({0x04400000, 18}, 17), false},
      {"a matrix that is cut", Drawing({0x08000000, 1}, 15), false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The check empties the drawing in place, so it works on a copy and the original remains to
    // compare with.
    QvMarkupTessData drawing = c.drawing;
    drawing.CheckConsistencyAtReading();
    EXPECT_EQ(c.isKept ? c.drawing.SizeWire() : QvTArray<unsigned int>(), drawing.SizeWire());
    EXPECT_EQ(c.isKept ? c.drawing.Coords() : QvTArray<float>(), drawing.Coords());
  }
}

// Words that mostly are of known kinds with small counts, so that walks get far.
TEST(QvMarkupTessData, StaysWithinItselfWhateverItsWordsSay) {
  // The fixed seed lets a failure be repeated.
  std::mt19937 random(1);
  for (int run = 0; run < 20000; ++run) {
    Words words(random() % 40);
    for (unsigned int& word : words) {
      // One word in eight is arbitrary. The others have a kind in bits 21 to 26 and a count of 0
      // to 4. Half of all words then become numbers below 20, which serve well as counts of
      // coordinates.
      word = random() % 8 == 0 ? random() : random() % 64 << 21 | random() % 5;
      if (random() % 2) word = random() % 20;
    }
    Drawing drawing(words, random() % 60, random() % 3);
    drawing.CheckConsistencyAtReading();
    // Summing makes the test read whatever the walk hands out, so that a memory checker can notice
    // a place outside the lists. No coordinate or word is negative, so the sum isn't either.
    float sum = 0;
    QvTessDataIteratorMarkup entry(drawing);
    while (entry.Next()) {
      for (unsigned int i = 0; i < entry.CoordCount(); ++i) sum += entry.Coords()[i];
      for (unsigned int i = 0; i < entry.WordCount(); ++i) sum += entry.Word(i);
      // Leaving only about half of the blocks tries both ways through them.
      if (QvIsMarkupBlock(entry.Kind()) && entry.IsBegin() && random() % 2) entry.LeaveBlock();
    }
    EXPECT_GE(sum, 0);
  }
}

TEST(QvMarkupTessData, MeasuresWhatItDraws) {
  const Drawing line({0x04600000, 12, 0x04E00000, 3, 0, 6}, 21);
  QvgBoundingBox box;
  EXPECT_EQ(kStatusOk, line.EvaluateBox(box, nullptr));
  EXPECT_EQ(15, box.Min().x) << "quads and positions don't count";
  EXPECT_EQ(20, box.Max().z);
  QvgVector3d point;
  EXPECT_TRUE(line.GetAttachPoint(point));
  EXPECT_EQ(12, point.x);

  // With quads alone there is nothing to measure and no point to attach to, and both calls must
  // say so.
  const Drawing quads({0x04600000, 12}, 12);
  QvgBoundingBox none;
  EXPECT_EQ(kStatusSevere, quads.EvaluateBox(none, nullptr));
  EXPECT_FALSE(quads.GetAttachPoint(point));
}
