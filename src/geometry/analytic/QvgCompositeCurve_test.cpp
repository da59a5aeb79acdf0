/*
 * Checks chains of curves, and curves seen through a mapping, against values worked out from the
 * parts they were made of. Most tests build a random curve whose pieces or base are known, ask it
 * for points, lengths, feet or a spline, and compare the answer with the same quantity taken from
 * those parts. Nearest points are compared with a dense row of samples, so that no second search
 * is needed. Other tests use small hand-made figures whose corners can be read off, or lower a
 * global allowance for a while to see that large input uses it up.
 */
#include "geometry/analytic/QvgCompositeCurve.h"

#include <gtest/gtest.h>

#include "foundation/QvBudget.h"
#include "foundation/QvScopedValue.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgHelix.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "geometry/analytic/QvgTransfoCurve.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/EvenSpline.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"

namespace {

// The checks in here are EXPECT, since the ASSERT macros of GoogleTest return without a value and
// so fit only functions that return void.
QvPtr<QvgCurve> Segment(const QvgVector3d& start, const QvgVector3d& end) {
  QvgLine* line = nullptr;
  EXPECT_EQ(kStatusOk, QvgLine::CreateSegment(start, end, 3, line));
  return line;
}

// A segment, an arc or a spline, each as likely as the others. An arc covers 0.5 to 3 radians,
// less than a full turn, so its two ends stay apart.
QvPtr<QvgCurve> AnyPiece(Random& random) {
  const int kind = random.Whole(0, 2);
  if (kind == 0) return Segment(random.Vector(), random.Vector());
  if (kind == 1) {
    const QvgAxis2Placement place = random.Placement();
    const double start = random(0, 3);
    return new QvgCircle(place.GetLocation(), place.GetXDirection(), place.GetYDirection(),
                         {start, start + random(0.5, 3)}, random(0.5, 3), 3);
  }
  // A cubic needs as many knots as poles plus four: 5 + 4 = 9. The fourfold knots 0 and 2 make the
  // curve start and end at its outer poles, and the single knot 1 joins two spans smoothly.
  QvTStructArray<QvgVector3d> poles;
  for (int i = 0; i < 5; ++i) poles.Add(random.Vector());
  QvTArray<double> knots;
  for (const double knot : {0, 0, 0, 0, 1, 2, 2, 2, 2}) knots.Add(knot);
  QvgBSplineCurve* spline = nullptr;
  EXPECT_EQ(kStatusOk, QvgBSplineCurve::Create(poles, nullptr, knots, 3, 3, nullptr, spline));
  return spline;
}

// Pieces of every kind, end to end, in either sense and over intervals of very different length.
struct AnyChain {
  // Builds the chain from its start to its end; `at` is the point where the next piece has to
  // begin.
  explicit AnyChain(Random& random) {
    QvTArray<QvgCurve*> curves;
    QvgVector3d at = random.Vector();
    for (int i = random.Whole(2, 6); i > 0; --i) {
      const QvPtr<QvgCurve> piece = AnyPiece(random);
      const double start = random(-10, 10);
      // The width runs from 0.01 to 100. A chain that mixed up a piece's own interval with its one
      // unit of s would show it at once.
      EXPECT_EQ(kStatusOk, piece->Reparametrize({start, start + std::pow(10, random(-2, 2))}));
      const bool sense = random.Whole(0, 1);
      QvgVector3d from, to;
      EXPECT_EQ(kStatusOk, piece->GetEnds(from, to));
      // A piece that runs backwards is entered at its own end, so from here on `from` and `to`
      // follow the direction of the chain.
      if (!sense) std::swap(from, to);
      // The axes stay as they are, so this only moves the piece. With `at` (1, 0, 0) and a piece
      // from (3, 0, 0) to (4, 0, 0) it moves by (-2, 0, 0) and then starts at `at`.
      EXPECT_EQ(kStatusOk, piece->Transform({at - from, {0, 0, 1}, {1, 0, 0}}, nullptr));
      // `from` and `to` are still the ends before the move, but a move leaves their difference
      // alone. In the example the next piece begins at (2, 0, 0).
      at = at + to - from;
      pieces.push_back(piece);
      senses.Add(sense);
      curves.Add(piece);
    }
    EXPECT_EQ(kStatusOk, QvgCompositeCurve::Create(curves, false, &senses, 3, QvOut(chain)));
  }

  // The same objects that the chain was given, in its order, so a test can ask piece k directly
  // and compare.
  std::vector<QvPtr<QvgCurve>> pieces;
  QvTArray<bool> senses;
  QvPtr<QvgCompositeCurve> chain;
};

// `many` points of the curve are never nearer than what it finds itself.
void ExpectNearest(const QvgCurve& curve, Random& random, int points, int many) {
  // The samples can only be as near as the true nearest point or farther away. The search may
  // therefore beat them, but must not lose to them by more than a small margin.
  const QvgInterval all = curve.GetInterval();
  std::vector<QvgVector3d> samples;
  for (int i = 0; i <= many; ++i) {
    samples.push_back(PointOf(curve, all.ParameterAt(i / double(many))));
  }
  for (int i = 0; i < points; ++i) {
    QvgVector3d point = samples[random.Whole(0, many)];
    // One point in four stays on the curve itself, where the distance is zero; the others are
    // pushed off it.
    if (i % 4) point = point + random.Vector(-2, 2);
    // In a chain with its first parameterisation the pieces meet at whole numbers: over 0 to 5 the
    // middle is 2.5, and the point taken is the corner at 3.
    if (i % 8 == 0) point = PointOf(curve, std::ceil(all.Mid()));  // often a corner
    double nearest = HUGE_VAL;
    for (const QvgVector3d& sample : samples) nearest = std::min(nearest, sample.Distance(point));
    QvTStructArray<QvgProjPtOnCrv> found;
    ASSERT_EQ(kStatusOk, curve.ProjectPoint(all, point, /*closestOnly=*/true, nullptr, 1e-9,
                                            /*onExtension=*/false, found));
    // Has to stop here on failure, as the lines below read the first foot.
    ASSERT_GT(found.GetSize(), 0u) << "point " << i;
    EXPECT_LT(found[0].distance, nearest + 1e-7) << "point " << i;
    // Parameter, point and distance of a foot are given separately, so they are checked against
    // each other too.
    EXPECT_LT(PointOf(curve, found[0].parameter).Distance(found[0].Point()), 1e-9);
    EXPECT_NEAR(found[0].distance, found[0].Point().Distance(point), 1e-12);
  }
}

}  // namespace

TEST(QvgCompositeCurve, GivesEachPieceOneUnitOfItsParameter) {
  Random random;
  for (int i = 0; i < 100; ++i) {
    SCOPED_TRACE(i);
    const AnyChain any(random);
    const int count = static_cast<int>(any.pieces.size());
    double sum = 0;
    for (int k = 0; k < count; ++k) {
      const QvgInterval own = any.pieces[k]->GetInterval();
      // The fraction 0 asks for the corner itself, which must give the start of piece k and not
      // depend on rounding into the piece before.
      for (const double f : {0.0, random(0, 1)}) {
        // Piece 2 at f = 0.25 is the chain at 2.25. If it runs backwards, that is the point three
        // quarters along its own interval.
        const QvgVector3d expected =
            PointOf(*any.pieces[k], own.ParameterAt(any.senses[k] ? f : 1 - f));
        EXPECT_LT(PointOf(*any.chain, k + f).Distance(expected), 1e-11);
      }
      double length = 0;
      EXPECT_EQ(kStatusOk, any.pieces[k]->Length(own, 1e-9, length));
      sum += length;
    }

    const double cut = random(0, count);
    const QvgVector3d mirror(2, 2, -2);
    // The first pass measures the chain as it was built. The transformation at the end of that
    // pass doubles it, and the second pass expects twice the sum of the pieces.
    for (const double size : {1, 2}) {
      double length = 0, first = 0, second = 0;
      EXPECT_EQ(kStatusOk, any.chain->Length(any.chain->GetInterval(), 1e-9, length));
      EXPECT_EQ(kStatusOk, any.chain->Length({0, cut}, 1e-9, first));
      EXPECT_EQ(kStatusOk, any.chain->Length({cut, double(count)}, 1e-9, second));
      EXPECT_NEAR(size * sum, length, 1e-6 * length);
      EXPECT_NEAR(length, first + second, 1e-2 * length);  // measured by chords
      // The factors (2, 2, -2) also mirror the chain, which must not change the sign or the size
      // of its length.
      any.chain->Transform(random.Placement(), &mirror);
    }
  }
}

TEST(QvgCompositeCurve, KeepsItsParameterAsABSpline) {
  Random random;
  QvgApproxParameters settings;
  settings.Tolerance = 1e-5;
  for (int i = 0; i < 60; ++i) {
    SCOPED_TRACE(i);
    const AnyChain any(random);
    // The second stretch starts inside the first piece and ends inside the second, with the corner
    // at 1 between them. It fits every chain here, as none has fewer than two pieces.
    for (const QvgInterval& part : {any.chain->GetInterval(), QvgInterval(0.4, 1.7)}) {
      QvPtr<QvgBSplineCurve> spline;
      double error = 0;
      ASSERT_EQ(kStatusOk, any.chain->MakeQvNurb(&part, settings, error, QvOut(spline)));
      EXPECT_TRUE(spline->GetInterval().IncludesTol(part, false));
      for (int k = 0; k <= 50; ++k) {
        const double t = part.ParameterAt(k / 50.0);
        // Both curves are asked at the same t, so a spline of the right shape that runs at another
        // speed fails as well.
        EXPECT_LT(PointOf(*spline, t).Distance(PointOf(*any.chain, t)), 2e-5) << t;
      }
    }
  }
}

TEST(QvgCompositeCurve, FindsTheNearestPointAlsoAtACorner) {
  Random random;
  for (int i = 0; i < 30; ++i) {
    SCOPED_TRACE(i);
    const AnyChain any(random);
    const QvgVector3d twice(2, 2, 2);
    if (i % 3 == 1) any.chain->Transform(random.Placement(), &twice);
    if (i % 3 == 2) {
      // The parameterisation maps t to s = 2t + 1. With four pieces `end` is 1.5, so t from -0.5
      // to 1.5 covers s from 0 to 4. The whole t that ExpectNearest picks, here 1, is then s = 3,
      // a corner again.
      const double end = (any.pieces.size() - 1) / 2.0;
      ASSERT_EQ(kStatusOk, any.chain->SetParam(QvgParam1d({-0.5, end}, 2, 1)));
    }
    ExpectNearest(*any.chain, random, 34, 1000);
  }

  // What is left of a square when its window runs over the seam.
  const QvgVector3d corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
  QvTArray<QvgCurve*> sides;
  for (int i = 0; i < 4; ++i) sides.Add(Segment(corners[i], corners[(i + 1) % 4]).Release());
  QvPtr<QvgCompositeCurve> square;
  ASSERT_EQ(kStatusOk, QvgCompositeCurve::Create(sides, true, nullptr, 3, QvOut(square)));
  ExpectNearest(*square, random, 50, 1000);
  // What remains is the second half of the last side, from (0, 0.5) to the seam at the origin, and
  // three quarters of the first side, up to (0.75, 0).
  ASSERT_EQ(kStatusOk, square->SetInterval({3.5, 4.75}));
  ExpectNearest(*square, random, 50, 1000);
}

TEST(QvgCompositeCurve, FindsTheFeetOnAllOfItsPieces) {
  Random random;
  for (int i = 0; i < 200; ++i) {
    SCOPED_TRACE(i);
    const AnyChain any(random);
    const QvgVector3d point = 3 * random.Vector();
    const auto feetOn = [&](const QvgCurve& curve) {
      QvTStructArray<QvgProjPtOnCrv> feet;
      EXPECT_EQ(kStatusOk, curve.ProjectPoint(curve.GetInterval(), point, /*closestOnly=*/false,
                                              nullptr, 1e-9, /*onExtension=*/false, feet));
      return feet;
    };
    const QvTStructArray<QvgProjPtOnCrv> all = feetOn(*any.chain);
    // Checked in one direction only: the chain may have more feet than its pieces, since it also
    // reports corners.
    for (const QvPtr<QvgCurve>& piece : any.pieces) {
      for (const QvgProjPtOnCrv& foot : feetOn(*piece)) {
        EXPECT_TRUE(std::any_of(all.begin(), all.end(), [&](const QvgProjPtOnCrv& found) {
          // Points are compared and not parameters, because a piece counts in its own interval and
          // the chain in units of s.
          return found.Point().Distance(foot.Point()) < 1e-6;
        }));
      }
    }
  }
}

// Lines without a foot are passed over, and for the nearest point all that lies farther away.  For
// all feet each arc has to be searched.
TEST(QvgCompositeCurve, SearchesInThousandsOfPiecesPayForThem) {
  // The last number is how many feet are expected. Straight pieces give the one foot at x = 500.4,
  // and round ones one nearest point; asking for all feet of the round ones exhausts the allowance
  // and gives none.
  const struct {
    bool isRound, closestOnly;
    unsigned int feet;
  } cases[] = {{false, false, 1}, {true, true, 1}, {true, false, 0}};
  for (const auto& [isRound, closestOnly, count] : cases) {
    SCOPED_TRACE(testing::Message() << isRound << closestOnly);
    std::vector<QvPtr<QvgCurve>> pieces;
    QvTArray<QvgCurve*> curves;
    for (int i = 0; i < 1000; ++i) {
      // Piece i spans x from i to i + 1, either as a unit segment or as a half circle of radius
      // 0.5 over it.
      const QvgVector3d start(i, 0, 0), middle(i + 0.5, 0, 0), end(i + 1, 0, 0);
      pieces.push_back(isRound ? QvPtr<QvgCurve>(new QvgCircle(middle, {1, 0, 0}, {0, 1, 0},
                                                               {0, QvgMath::Pi()}, 0.5, 3))
                               : Segment(start, end));
      curves.Add(pieces.back());
    }
    QvPtr<QvgCompositeCurve> chain;
    ASSERT_EQ(kStatusOk, QvgCompositeCurve::Create(curves, false, nullptr, 3, QvOut(chain)));
    // An allowance of 100 for 1000 pieces: enough only if most pieces are ruled out without a
    // search.
    const QvScopedValue effort(theSearchEffort.left, 100);
    QvTStructArray<QvgProjPtOnCrv> feet;
    // The status is left unread because one of the cases is meant to run out; the number of feet
    // tells them apart.
    chain->ProjectPoint(chain->GetInterval(), {500.4, 2, 0}, closestOnly, nullptr, 1e-9,
                        /*onExtension=*/false, feet);
    EXPECT_EQ(count, feet.GetSize());
  }
}

// A few bytes name a curve of thousands of points as often.
TEST(QvgCompositeCurve, BoxesAndBreaksPayForThePointsOfEachPiece) {
  constexpr unsigned int kCount = 1000;
  QvTStructArray<QvgVector3d> points;
  for (unsigned int i = 0; i < kCount; ++i) points.Add(QvgVector3d(i, i % 2, 0));
  QvPtr<QvgPolyLine> polyline;
  QvPtr<QvgBSplineCurve> spline;
  double error = 0.0;
  ASSERT_EQ(kStatusOk, QvgPolyLine::Create(points, 3, QvOut(polyline)));
  ASSERT_EQ(kStatusOk, polyline->MakeQvNurb(nullptr, QvgApproxParameters(), error, QvOut(spline)));
  for (QvgCurve* const piece : {static_cast<QvgCurve*>(polyline), static_cast<QvgCurve*>(spline)}) {
    SCOPED_TRACE(piece->GetType());
    QvTArray<QvgCurve*> curves;
    // One object, entered a thousand times: a million points to visit, though only a thousand are
    // stored.
    for (unsigned int i = 0; i < kCount; ++i) curves.Add(piece);
    QvPtr<QvgCompositeCurve> chain;
    ASSERT_EQ(kStatusOk, QvgCompositeCurve::Create(curves, false, nullptr, 3, QvOut(chain)));
    // Covers the points of about ten pieces, so the box and the breaks must fail long before the
    // last piece.
    const QvScopedValue evaluations(theEvaluations.left, 10 * kCount);
    QvgBoundingBox box;
    EXPECT_TRUE(QvFailed(chain->GetAABox(chain->GetInterval(), box)));
    for (const bool kinksOnly : {false, true}) {
      // Filled up again for each call; otherwise a call could fail merely because the one before
      // left nothing.
      theEvaluations.left = 10 * kCount;
      QvTArray<double> breaks;
      EXPECT_TRUE(QvFailed(chain->GetBreaks(chain->GetInterval(), kinksOnly, breaks)));
    }
  }
}

TEST(QvgCompositeCurve, TellsWhatItIsMadeOf) {
  Random random;
  const AnyChain any(random);
  QvTArray<const QvgCurve*> curves;
  QvTArray<bool> senses;
  // `closed` and `dim` start with values that the chain does not have, so the test notices if they
  // are not written.
  bool closed = true;
  unsigned int dim = 0;
  ASSERT_EQ(kStatusOk, any.chain->GetData(curves, closed, &senses, dim));
  ASSERT_EQ(any.pieces.size(), curves.GetSize());
  for (unsigned int i = 0; i < curves.GetSize(); ++i) EXPECT_EQ(any.pieces[i].Value(), curves[i]);
  EXPECT_TRUE(senses == any.senses);
  EXPECT_FALSE(closed);
  EXPECT_EQ(3u, dim);
}

TEST(QvgCompositeCurve, AnswersForWhatIsMissing) {
  const QvPtr<QvgCurve> line = Segment({0, 0, 0}, {1, 0, 0});
  QvTArray<QvgCurve*> none, gap;
  // The missing piece comes first, so the parameter 0.5 used below falls on it and not on the
  // line.
  gap.Add(nullptr);
  gap.Add(line);
  QvPtr<QvgCompositeCurve> empty, chain;
  ASSERT_EQ(kStatusOk, QvgCompositeCurve::Create(none, false, nullptr, 3, QvOut(empty)));
  ASSERT_EQ(kStatusOk, QvgCompositeCurve::Create(gap, false, nullptr, 3, QvOut(chain)));
  const QvPtr<QvgTransfoCurve> mapped = new QvgTransfoCurve;
  ASSERT_EQ(kStatusOk, mapped->SetParam(QvgParam1d({0, 1}, 1, 0)));
  const struct {
    const char* what;
    const QvgCurve& curve;
    enum_QvStatus status;
  } cases[] = {{"no pieces", *empty, kStatusInvalidInput},
               {"a piece is missing", *chain, kStatusNullPointer},
               {"nothing to map", *mapped, kStatusNullPointer}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgVector3d at[3];
    double number = 0;
    QvgBoundingBox box;
    QvPtr<QvgBSplineCurve> spline;
    QvTStructArray<QvgProjPtOnCrv> found;
    const QvgInterval part(0, 1);
    EXPECT_EQ(c.status, c.curve.EvaluatePoint(0.5, 1e-9, false, at[0]));
    EXPECT_EQ(c.status, c.curve.Evaluate(0.5, 2, 1e-9, false, at));
    EXPECT_EQ(c.status, c.curve.Length(part, 1e-9, number));
    EXPECT_EQ(c.status, c.curve.GetAABox(part, box));
    EXPECT_EQ(c.status, c.curve.MakeQvNurb(&part, {}, number, QvOut(spline)));
    // Here only the result counts: nothing may be found, whatever the status is.
    c.curve.ProjectPoint(part, {}, true, nullptr, 1e-9, false, found);
    EXPECT_EQ(0u, found.GetSize());
  }
  QvgVector3d point;
  // Only has to come back. The piece index is an int, and converting a double outside the range of
  // int is undefined in C++, so such values have to be dealt with before the conversion.
  for (const double t : {-1e300, 1e300, -7.0}) {
    for (const bool onExtension : {false, true}) {
      chain->EvaluatePoint(t, 1e-9, onExtension, point);
    }
  }
  EXPECT_NE(kStatusOk, chain->EvaluatePoint(NAN, 1e-9, true, point));
}

TEST(QvgCompositeCurve, ChainsLooseCurvesByTheirEnds) {
  const QvgVector3d o(0, 0, 0), x(1, 0, 0), xy(1, 1, 0), y(0, 1, 0), far(9, 9, 9);
  // These lie 0.005 and 0.02 from `x`, on either side of the tolerance of 0.01. Where a gap is
  // bridged, the chain at 1 gives the start of its second piece, so the expected point is `near`
  // and not `x`.
  const QvgVector3d near(1, 0.005, 0), off(1, 0.02, 0);
  using Ends = std::pair<QvgVector3d, QvgVector3d>;
  const struct {
    const char* what;
    std::vector<Ends> segments;
    std::vector<std::vector<QvgVector3d>> chains;  // the points that each one passes
    bool closed;
  } cases[] = {
      {"the last one backwards", {{y, xy}, {o, x}, {x, xy}}, {{o, x, xy, y}}, false},
      {"a square", {{o, x}, {x, xy}, {xy, y}, {y, o}}, {{o, x, xy, y, o}}, true},
      {"one too far away", {{o, x}, {far, far + x}, {x, xy}}, {{o, x, xy}, {far, far + x}}, false},
      {"a gap within the tolerance", {{o, x}, {near, xy}}, {{o, near, xy}}, false},
      {"a gap beyond it", {{o, x}, {off, xy}}, {{o, x}, {off, xy}}, false},
      {"none", {}, {}, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::vector<QvPtr<QvgCurve>> held;
    QvTArray<QvgCurve*> curves;
    for (const Ends& ends : c.segments) {
      held.push_back(Segment(ends.first, ends.second));
      curves.Add(held.back());
    }
    QvTArray<QvgCompositeCurve*> made;
    ASSERT_EQ(kStatusOk, QvgCompositeCurve::CreateCompositesFromCurves(curves, 0.01, made));
    // The caller owns the chains, so they go into handles before the first ASSERT can leave the
    // test.
    const std::vector<QvPtr<QvgCompositeCurve>> chains(made.begin(), made.end());
    ASSERT_EQ(c.chains.size(), chains.size());
    for (size_t i = 0; i < chains.size(); ++i) {
      const QvgCompositeCurve& chain = *chains[i];
      const std::vector<QvgVector3d>& points = c.chains[i];
      EXPECT_EQ(c.closed, chain.GetParam()->IsPeriodic());
      // A chain of n pieces passes n + 1 points. The square lists its first corner twice, as the
      // points at 0 and at 4.
      ASSERT_EQ(points.size(), chain.CurveCount() + 1);
      for (int k = 0; k < static_cast<int>(points.size()); ++k) {
        EXPECT_LT(PointOf(chain, k).Distance(points[k]), 1e-12) << k;
      }
    }
  }

  // Chains among them grow, and stay where they were placed.
  for (const bool isPlaced : {false, true}) {
    // Left where it was, the chain runs o, x, xy and takes `third` in at its end. Placed, it runs
    // y, o, x, so `third` goes before it and the result runs xy, y, o, x.
    QvTArray<QvgCurve*> curves;
    const QvPtr<QvgCurve> first = Segment(o, x), second = Segment(x, xy), third = Segment(xy, y);
    curves.Add(first);
    curves.Add(second);
    QvPtr<QvgCompositeCurve> chain;
    ASSERT_EQ(kStatusOk, QvgCompositeCurve::Create(curves, false, nullptr, 3, QvOut(chain)));
    if (isPlaced) {
      ASSERT_EQ(kStatusOk, chain->Transform({y, {0, 0, 1}, {0, -1, 0}}, nullptr));  // y, o, x
    }
    curves.ReSet();
    curves.Add(chain);
    curves.Add(third);
    QvTArray<QvgCompositeCurve*> made;
    ASSERT_EQ(kStatusOk, QvgCompositeCurve::CreateCompositesFromCurves(curves, 0.01, made));
    ASSERT_EQ(1u, made.GetSize());
    const QvPtr<QvgCompositeCurve> grown = made[0];
    // A placed chain becomes a piece of a new one, as its own pieces are not where it shows them;
    // otherwise the same object comes back.
    EXPECT_EQ(isPlaced, grown != chain);
    double length = 0;
    EXPECT_EQ(kStatusOk, grown->Length(grown->GetInterval(), 1e-9, length));
    EXPECT_NEAR(3, length, 1e-12);
    EXPECT_LT(PointOf(*grown, 0).Distance(isPlaced ? xy : o), 1e-12);
    // The count is 3 where the chain grew and 2 where it became a single piece. Either way it is
    // the parameter of the last point.
    EXPECT_LT(PointOf(*grown, grown->CurveCount()).Distance(isPlaced ? x : y), 1e-12);
  }

  // With a line attached, what ran round has two ends.
  const QvPtr<QvgCurve> circle = new QvgCircle(o, x, y, {0, QvgMath::Pi2()}, 1, 3);
  const QvPtr<QvgCurve> tail = Segment(x, {5, 0, 0});
  // Begins at `x`, so that the ends of the closed chain lie where the tail starts, just like those
  // of the circle.
  const QvgVector3d corners[] = {x, xy, y, o, x};
  QvTArray<QvgCurve*> square;
  for (int i = 0; i < 4; ++i) square.Add(Segment(corners[i], corners[i + 1]).Release());
  QvPtr<QvgCompositeCurve> closed;
  ASSERT_EQ(kStatusOk, QvgCompositeCurve::Create(square, true, nullptr, 3, QvOut(closed)));
  for (const QvPtr<QvgCurve>& round : {circle, QvPtr<QvgCurve>(closed)}) {
    SCOPED_TRACE(round->GetType());
    QvTArray<QvgCurve*> curves;
    curves.Add(round);
    curves.Add(tail);
    QvTArray<QvgCompositeCurve*> made;
    ASSERT_EQ(kStatusOk, QvgCompositeCurve::CreateCompositesFromCurves(curves, 0.01, made));
    ASSERT_EQ(1u, made.GetSize());
    const QvPtr<QvgCompositeCurve> chain = made[0];
    EXPECT_FALSE(chain->IsClosedChain());
    EXPECT_FALSE(chain->IsPeriodic());
  }
  QvTArray<QvgCurve*> missing;
  missing.Add(nullptr);
  QvTArray<QvgCompositeCurve*> made;
  EXPECT_EQ(kStatusNullPointer,
            QvgCompositeCurve::CreateCompositesFromCurves(missing, 0.01, made));
}

TEST(QvgCompositeCurve, TakesInAnotherChainEitherWay) {
  const QvgVector3d o(0, 0, 0), x(1, 0, 0), xy(1, 1, 0), far(9, 9, 9);
  // `first` runs from x to o and is entered backwards, so the chain taken in already has mixed
  // senses, which must be turned correctly.
  const QvPtr<QvgCurve> first = Segment(x, o), second = Segment(x, xy);
  QvTArray<QvgCurve*> curves;
  curves.Add(first);
  curves.Add(second);
  QvTArray<bool> senses;
  senses.Add(false);
  senses.Add(true);
  QvPtr<QvgCompositeCurve> corner;  // from o over x to xy
  ASSERT_EQ(kStatusOk, QvgCompositeCurve::Create(curves, false, &senses, 3, QvOut(corner)));
  for (const bool sense : {true, false}) {
    for (const bool atFront : {true, false}) {
      const QvgVector3d start = sense ? o : xy, end = sense ? xy : o;
      // The chain's own piece must touch the side where the other chain is added: in front of it,
      // the own piece leads on from `end` to `far`; behind it, from `far` to `start`.
      const QvPtr<QvgCurve> own = atFront ? Segment(end, far) : Segment(far, start);
      curves.ReSet();
      curves.Add(own);
      QvPtr<QvgCompositeCurve> chain;
      ASSERT_EQ(kStatusOk, QvgCompositeCurve::Create(curves, false, nullptr, 3, QvOut(chain)));
      ASSERT_EQ(kStatusOk, chain->AddCurve(QvPtr<const QvgCurve>(corner.Value()), sense, atFront,
                                           /*closed=*/false));
      // Three pieces pass four of these points. Added in front they are start, x, end, far; added
      // at the end they are far, start, x, end.
      const QvgVector3d points[] = {far, start, x, end, far};
      for (int i = 0; i < 4; ++i) {
        EXPECT_LT(PointOf(*chain, i).Distance(points[atFront ? i + 1 : i]), 1e-12)
            << i << sense << atFront;
      }
    }
  }
}

TEST(QvgTransfoCurve, IsTheImageOfAnotherCurve) {
  Random random;
  for (int i = 0; i < 30; ++i) {
    SCOPED_TRACE(i);
    const QvgAxis2Placement place = random.Placement();
    const QvgVector3d axes[] = {place.GetXDirection(), place.GetYDirection(),
                                place.GetZDirection()};
    const QvgVector3d move = random.Vector();
    // The rounds take turns: a move alone, a rotation with a move, and a rotation with unequal
    // factors, the last of which mirrors.
    const QvgVector3d size = i % 3 == 2 ? QvgVector3d(2, 0.5, -1) : QvgVector3d(1, 1, 1);
    const double factors[] = {size.x, size.y, size.z}, vector[] = {move.x, move.y, move.z};
    double matrix[3][3];
    // Row k is the image of the k-th unit vector before the move. With a factor of 2, the point
    // (1, 0, 0) goes to `move` + 2 * axes[0], which is how `expected` is put together below.
    for (int k = 0; k < 3; ++k) {
      const QvgVector3d row = i % 3 ? factors[k] * axes[k]
                                    : QvgVector3d(k == 0, k == 1, k == 2);  // moves alone
      matrix[k][0] = row.x, matrix[k][1] = row.y, matrix[k][2] = row.z;
    }
    const QvPtr<QvgCurve> base = AnyPiece(random);
    QvPtr<QvgTransfoCurve> mapped;
    ASSERT_EQ(kStatusOk, QvgTransfoCurve::Create(base, new QvgLinearTransfo3d(matrix, vector),
                                                 QvOut(mapped)));
    for (const double f : {0.0, 0.3, 1.0}) {
      // The image keeps the parameter of its base, so one t serves both curves.
      const double t = base->GetInterval().ParameterAt(f);
      const QvgVector3d p = PointOf(*base, t);
      QvgVector3d expected = p + move;
      if (i % 3) {
        expected = move;
        expected += p.x * size.x * axes[0] + p.y * size.y * axes[1] + p.z * size.z * axes[2];
      }
      EXPECT_LT(PointOf(*mapped, t).Distance(expected), 1e-12);
    }
    ExpectNearest(*mapped, random, 30, 1000);
  }
}

TEST(QvgTransfoCurve, FindsEachToothOfAGear) {
  constexpr int kTeeth = 60;
  std::vector<QvgVector3d> poles;
  // Eight poles for each tooth: the cosine advances by 45 degrees from one to the next, so the
  // radius is 11 at i = 0, 9 at i = 4 and 11 again at i = 8.
  for (int i = 0; i <= 8 * kTeeth; ++i) {
    const double angle = QvgMath::Pi2() * i / (8 * kTeeth), r = 10 + std::cos(kTeeth * angle);
    poles.emplace_back(r * std::cos(angle), r * std::sin(angle), 0);
  }
  const double matrix[3][3] = {{0, 2, 0}, {-2, 0, 0}, {0, 0, 2}}, vector[] = {3, 4, 5};
  QvPtr<QvgTransfoCurve> gear;
  ASSERT_EQ(kStatusOk,
            QvgTransfoCurve::Create(QvPtr<QvgCurve>(EvenSpline(poles)),
                                    new QvgLinearTransfo3d(matrix, vector), QvOut(gear)));
  const QvgVector3d half(0.5, 0.5, 0.5);
  // Halves what the matrix has doubled, and turns and moves the image once more, so the search has
  // to go through both mappings.
  ASSERT_EQ(kStatusOk, gear->Transform({{7, 0, 0}, {0, 1, 0}, {0, 0, 1}}, &half));
  Random random;
  // Fifty samples for each tooth, so that the row of samples does not miss one of the many local
  // minima.
  ExpectNearest(*gear, random, 100, 50 * kTeeth);
}

TEST(QvgTransfoCurve, KeepsTheToleranceOfItsSplineInTheImage) {
  // An error in the base curve is a hundred times as large in the image. To keep 0.01 there, the
  // helix itself has to be met within 0.0001.
  const double large[3][3] = {{100, 0, 0}, {0, 100, 0}, {0, 0, 100}}, none[] = {0, 0, 0};
  QvPtr<QvgHelix> helix;
  ASSERT_EQ(kStatusOk, QvgHelix::CreateCstPitch(/*orientation=*/false, {2, 0, 0}, {0, 0, 0},
                                                {0, 0, 1}, 3, 0, QvOut(helix)));
  const QvgInterval turn(0, QvgMath::Pi2());
  ASSERT_EQ(kStatusOk, helix->SetParam(QvgParam1d(turn, 1, 0)));
  QvPtr<QvgTransfoCurve> mapped;
  ASSERT_EQ(kStatusOk, QvgTransfoCurve::Create(QvPtr<QvgCurve>(helix),
                                               new QvgLinearTransfo3d(large, none), QvOut(mapped)));
  QvgApproxParameters settings;
  settings.Tolerance = 0.01;
  QvPtr<QvgBSplineCurve> spline;
  double error = 0, off = 0;
  ASSERT_EQ(kStatusOk, mapped->MakeQvNurb(nullptr, settings, error, QvOut(spline)));
  for (int i = 0; i <= 1000; ++i) {
    const double t = turn.ParameterAt(i / 1000.0);
    off = std::max(off, PointOf(*spline, t).Distance(PointOf(*mapped, t)));
  }
  // The reported error must cover what was measured and itself stay within the tolerance; the tiny
  // factor below leaves room for rounding.
  EXPECT_LE(off, error);
  EXPECT_LE(error, settings.Tolerance * (1 + 1e-12));
}

TEST(QvgTransfoCurve, WindsALineIntoAHelix) {
  Random random;
  const double same[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, none[] = {0, 0, 0};
  // 3 winds faster, -0.5 the other way, and 0 not at all, which leaves the straight line (2, 0, t
  // / 2).
  for (const double factor : {1.0, 3.0, -0.5, 0.0}) {
    SCOPED_TRACE(factor);
    // Radius 2, an angle that grows with t, and a height of a half for each radian.
    const QvPtr<QvgCurve> line = QvgLine::Create({2, 0, 0}, {0, 1, 0.5}, {-7, 9}, 3);
    QvPtr<QvgTransfoCurve> helix;
    ASSERT_EQ(kStatusOk,
              QvgTransfoCurve::Create(
                  line,
                  new QvgNonLinearTransfo3d(new QvgLinearTransfo3d(same, none),
                                            new QvgLinearTransfo3d(same, none), 0, 0, 0, 0, factor),
                  QvOut(helix)));
    // Steps of a half are exact in binary, so the loop does reach the end at 9.
    for (double t = -7; t <= 9; t += 0.5) {
      const double c = std::cos(factor * t), s = std::sin(factor * t);
      QvgVector3d at[3];
      // Order 2 fills three entries: the point, the first and the second derivative. Each
      // derivative of the wound part brings in `factor` once more, as the checks below show.
      ASSERT_EQ(kStatusOk, helix->Evaluate(t, 2, 1e-9, false, at));
      EXPECT_LT(at[0].Distance({2 * c, 2 * s, 0.5 * t}), 1e-13);
      EXPECT_LT(at[1].Distance({-2 * factor * s, 2 * factor * c, 0.5}), 1e-13);
      EXPECT_LT(at[2].Distance({-2 * factor * factor * c, -2 * factor * factor * s, 0}), 1e-12);
    }
    ExpectNearest(*helix, random, 200, 2000);
    // Room for the point and twenty derivatives, so the refusal is about the order and not about
    // the space.
    QvgVector3d many[21];
    EXPECT_EQ(kStatusSevere, helix->Evaluate(0, 20, 1e-9, false, many));
  }
}
