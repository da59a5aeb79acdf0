/*
 * Rebuilds parts from fixed seeds and expects that each can be made, and that importing its file
 * loses nothing. The tests differ in the flags they pass, which say how a part's file departs from
 * a plain one. A seed and its flags go together through one helper into the constructor of
 * RandomPart, which makes the part with its file, and Loss() then imports that file. A seed
 * therefore stands for its case only along with the flags of its list.
 */
#include "tests/random/RandomPart.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// An entry of the lists below, filled by position: the text first, then the seed. The text has no
// influence on the part and only names it when a check fails.
struct ChosenPart {
  const char* what;
  unsigned seed;
};

// Makes the parts one after another, all with the same flags. Without flags the files are plain
// ones.
void ExpectWhole(const std::vector<ChosenPart>& parts, unsigned telling = 0) {
  for (const ChosenPart& part : parts) {
    // Holds until the end of this round, so that a failure of either check below names the part.
    SCOPED_TRACE(part.what);
    const RandomPart made(part.seed, telling);
    // Expectations, not assertions: after a part that fails, the rest of the list still runs. A
    // text here means that the kernel made no proper shape, which is no loss of the import.
    EXPECT_EQ("", made.fault);
    // Compared with an empty text rather than tested for emptiness, so that a failure prints what
    // was lost, the worst first.
    EXPECT_EQ("", made.Loss());
  }
}

}  // namespace

// Parts that were not whole once, each for a reason of its own.  random_parts finds more.
TEST(RandomPart, OpensWhole) {
  ExpectWhole({
      {"a whole torus, whose border is that of its surface", 1031},
      {"a loft of twisted faces that are straight along all their lines", 1034},
      {"a chamfer whose surface bends between its edges", 1039},
      {"a countersink that a hole has cut near its tip", 1677},
      {"lines that lead to a tip, without UV curves", 1400},
      {"planes beyond the bounds that stand for none", 1772},
      {"UV curves that miss their common vertex", 1531},
      {"a profile that is small for its parameters, turned all round", 12381},
      {"a bent strip that is straight across", 10422},
      {"an edge far shorter than the tolerance of places", 11099},
      {"a cone's face round its tip, for more than half a turn", 11051},
      {"a vertex with two places on a face", 11717},
      {"a torus in the compact form", 210},
      {"two points of an edge that are a millionth apart", 344},
      {"a fillet whose edge runs past its vertex and turns back", 3159},
      {"a fillet that ends in two places of one vertex", 3089},
      {"a corner beyond the chord of a neighbouring curve", 3984},
      {"a fillet all round, with a seam whose ends lie beside the surface", 43113},
      {"a strip of a cylinder beside its seam, thinner than the chord height", 2000903},
      {"a short edge that ends on a seam, with UV curves", 4000779},
      {"a fillet all round that closes no better than its seam is precise", 6921},
      {"an edge hardly longer than what counts as one point, on a closed surface", 2001282},
      {"a face with a place narrower than its chords are precise", 6697},
      {"rings round a tube that closes less precisely than the file says", 3001705},
  });
}

// Their files leave out what files may.
TEST(RandomPart, OpensWholeInOtherWords) {
  ExpectWhole({
      {"no face tells where its outside is, and the outer loops come first", 9},
      {"round faces whose loops don't tell how they run", 4},
      {"faces that are not split, though the outer loops come first", 43},
      {"a pole without a curve, where the outer loops come first", 245},
      {"no tolerance, and surfaces that need a search for each place", 20},
      {"coedges that tell the sense of one curve, and edges without vertices", 15},
      {"parts of longer curves", 39},
      {"a closed loft cut open along a seam, without tolerance and senses of loops", 4338},
      {"a short wall that ends just before the border of its surface", 432},
      {"an edge that is straight in space, and bent on its torus", 2000749},
      {"a short edge that leads half round a ring", 2001059},
      {"a narrow place of a ball beside its pole", 4724},
  }, RandomPart::kOtherWords);
}

// The points are the same, and the records another kind's.
TEST(RandomPart, OpensWholeAsRareKinds) {
  // RareKinds shuffles its five kinds of surface by a seeded generator and takes the first that
  // suits a face. One more or one fewer draw before that can turn these seeds into other cases.
  ExpectWhole({
      {"the offset of a ball with a hole, whose poles lie inside", 136},
      {"a pipe with an uneven way, as a rolling ball leaves it", 190},
      {"a ball that touches the end of a spline", 920},
      {"a ball on an arc, and places a hair before its start", 5062},
      {"places beside the end of sections whose way bends back", 3407},
      {"a ball that touches the end of part of a turn, on both sides of it", 1623},
      {"a crossing along the border of an offset, a rounding beside it", 1000871},
  }, RandomPart::kRareKinds);
}

// Both flags at once, 1 | 2 = 3: rarer records, in files that also leave things out.
TEST(RandomPart, OpensWholeAsRareKindsInOtherWords) {
  ExpectWhole({
      {"a cone stored as an offset, cut off a hair beside its tip", 3001069},
      {"a wall round a fillet, where a search everywhere misses a near place", 6000314},
      {"a seam that ends on the edge of a plane, beyond the bounds that stand for none", 7000751},
      {"a UV curve that goes all round in one step, on a loop without a sense", 402021},
  }, RandomPart::kOtherWords | RandomPart::kRareKinds);
}

// Only some systems state their parts so.
TEST(RandomPart, OpensWholeInForeignWords) {
  // 1 | 4 = 5, the base to which the two later lists add flags.
  constexpr unsigned kWords = RandomPart::kOtherWords | RandomPart::kForeign;
  ExpectWhole({
      {"poles with a vertex at each end", 84000506},
      {"faces that tell where their turn begins", 84000851},
      {"cones thousands of times longer than their body", 84001118},
      {"a part of a few hundredths of a millimetre, in metres", 84000373},
      {"a part of some millimetres, in kilometres", 84000219},
  }, kWords);
  // 5 | 2 = 7, so faces and edges become rare kinds as well.
  ExpectWhole({
      {"fillets and their neighbours, which touch but for a gap", 90000698},
  }, kWords | RandomPart::kRareKinds);
  // 7 | 8 = 15, which is every flag there is.
  ExpectWhole({
      {"a washer whose top is an offset of a nearly flat cone", 920002273},
  }, kWords | RandomPart::kRareKinds | RandomPart::kFine);
}
