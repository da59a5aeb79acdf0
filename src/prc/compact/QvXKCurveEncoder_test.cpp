/*
 * Packs curves into compact records and checks what is read back from them. The broad test draws
 * random curves of many kinds, sends each through CreateXKCurve and then Reread, which writes the
 * record to bytes and parses it again, and has Deviation measure how far the original lies from
 * the result. The narrower tests fix single decisions: which input is refused, which record a tiny
 * arc or a cut chain gets, how an iso face bends its side, which families a kind answers to, and
 * that joining a chain draws on the evaluation budget.
 */
#include "prc/compact/QvXKCurveEncoder.h"

#include <gtest/gtest.h>

#include <functional>

#include "foundation/QvBudget.h"
#include "foundation/QvScopedValue.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCompositeCurve.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgHelix.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "prc/compact/QvXKCurveKinds.h"
#include "prc/compact/QvXKFaceKinds.h"
#include "prc/compact/QvXKIsoBSplineSurface.h"
#include "prc/compact/QvXKRecordReader.h"
#include "tests/support/EvenSpline.h"
#include "tests/support/Intersections.h"
#include "tests/support/PrcCompactFields.h"
#include "tests/support/Random.h"
#include "tests/support/RecordReader.h"
#include "tests/support/TestSession.h"

static constexpr double kTolerance = 0.001;

// Angles are in degrees, counted from the X direction of the placement. `from` comes last so that
// the usual arc, which starts at 0, needs only its far angle.
static QvPtr<QvgCurve> Arc(const QvgAxis2Placement& placement, double radius, double to,
                           double from = 0) {
  QvPtr<QvgCircle> circle;
  EXPECT_EQ(kStatusOk, QvgCircle::CreateDeg(placement, radius, QvOut(circle)));
  EXPECT_EQ(kStatusOk, circle->Trim({from, to}));
  return circle;
}

// All but `backwards` run as the chain does.
static QvPtr<QvgCompositeCurve> Chain(const std::vector<QvPtr<QvgCurve>>& curves,
                                      bool isClosed = false,
                                      const QvgCurve* backwards = nullptr) {
  // The sense of a piece is found by comparing pointers, so `backwards` has to be the very object
  // that stands in `curves`, not an equal curve. Left null, it matches no piece and each one runs
  // forwards.
  QvTArray<QvgCurve*> pieces;
  QvTArray<bool> senses;
  for (const QvPtr<QvgCurve>& curve : curves) {
    pieces.Add(curve);
    senses.Add(curve != backwards);
  }
  QvPtr<QvgCompositeCurve> chain;
  EXPECT_EQ(kStatusOk, QvgCompositeCurve::Create(pieces, isClosed, &senses, 3, QvOut(chain)));
  return chain;
}

// Starts at `radius` along X and climbs by `pitch` per turn. The trim is in radians, unlike that
// of Arc: radius 5, pitch 1 and 1900 turns about the default placement end at {5, 0, 1900}, the
// end point used further down.
static QvPtr<QvgCurve> Helix(const QvgAxis2Placement& placement, double radius, double pitch,
                             double turns) {
  QvPtr<QvgHelix> helix;
  const QvgVector3d origin = placement.GetLocation();
  EXPECT_EQ(kStatusOk, QvgHelix::CreateCstPitch(
                           /*orientation=*/false, origin + radius * placement.GetXDirection(),
                           origin, placement.GetZDirection(), pitch, /*growth=*/0, QvOut(helix)));
  EXPECT_EQ(kStatusOk, helix->Trim({0, turns * QvgMath::Pi2()}));
  return helix;
}

// The farthest of 1,000 points of the curve from what came back.
static double Deviation(const QvgCurve& curve, const QvgCurve& back) {
  // Measures one way only, from the original to the result. A result that runs on beyond the
  // original would not show up here, but one that stops short or leaves out a bump does.
  double worst = 0.0;
  for (int i = 0; i <= 1000; ++i) {
    QvgVector3d point;
    QvTStructArray<QvgProjPtOnCrv> feet;
    curve.EvaluatePoint(curve.GetInterval().ParameterAt(i / 1000.0), 1e-7, false, point);
    back.ProjectPoint(back.GetInterval(), point, true, nullptr, 1e-7, false, feet);
    // A point that finds no foot counts as 1e9 away, so a failed projection fails the test instead
    // of passing as a distance of zero.
    worst = std::max(worst, feet.GetSize() > 0 ? feet[0].distance : 1e9);
  }
  return worst;
}

// The curve that a file with this record has.
static QvPtr<QvgCurve> Reread(const QvXKCurve& stored) {
  // Goes through real bytes rather than asking `stored` for its curve, so that writer and reader
  // are tested against each other. Both are given the same tolerance, because steps and tangents
  // are counted on a grid of T/2 and would come out scaled with another one.
  PrcWriter out;
  PrcCompact::WriteWholeCurve(out, stored, kTolerance);
  RecordReader reader(out.Bytes());
  QvXKRecordReader compact(*reader.operator->());
  compact.SetTolerance(kTolerance);
  QvPtr<QvgCurve> curve;
  EXPECT_EQ(1, QvXKCurve::DeserializeQvXKCurve(compact, curve));
  return curve;
}

using Maker = std::function<QvPtr<QvgCurve>(Random&)>;

// Each kind gives a number of random curves, and the worst deviation among them has to stay within
// T. The kinds are chosen to reach the different records: lines, arcs, whole turns, chains and
// cubic pieces, along with shapes that lie on the border between two of them.
TEST(QvXKCurve, ComesBackWithinTheTolerance) {
  const struct {
    const char* what;
    int count;
    Maker make;
  } cases[] = {
      {"lines", 100, [](Random& random) -> QvPtr<QvgCurve> {
         const QvgVector3d origin = random.Vector(), direction = random.Vector();
         return QvgLine::Create(origin, direction, {0, random(0.1, 1000)}, 3);
       }},
      {"arcs", 300, [](Random& random) {
         // The exponent is what is drawn, so small radii turn up as often as large ones: -1 gives
         // 0.1 and 3 gives 1000.
         const double radius = std::pow(10.0, random(-1, 3)), degrees = random(0.1, 359.9);
         return Arc(random.Placement(), radius, degrees);
       }},
      {"nearly whole circles", 100, [](Random& random) {
         // The gap is 0.1 to 10 degrees. At radius 0.1 a gap of 0.1 degrees is only about 0.00017
         // wide, less than T, so the ends nearly meet although the arc is not a whole turn.
         const double radius = std::pow(10.0, random(-1, 3)), gap = std::pow(10.0, random(-1, 1));
         return Arc(random.Placement(), radius, 360 - gap);
       }},
      {"whole circles", 100, [](Random& random) {
         const QvPtr<QvgCurve> circle = Arc(random.Placement(), std::pow(10.0, random(-1, 3)), 360);
         // Run backwards, the circle has the same vertices and centre, so the direction of the
         // turn has to come from the normal in the record.
         if (random.Whole(0, 1)) circle->Reverse();
         return circle;
       }},
      {"arcs whose parameter runs unevenly", 200, [](Random& random) -> QvPtr<QvgCurve> {
         const QvgAxis2Placement placement = random.Placement();
         const double radius = random(1, 50), degrees = random.Whole(0, 1) ? 360 : random(10, 350);
         // Each piece of a chain takes one unit of its parameter, however long it is. With the
         // joint at 0.05 of 360 degrees, the first unit covers 18 degrees and the second 342, so
         // equal steps of the parameter are far from equal angles.
         const double joint = random(0.05, 0.95) * degrees;
         const QvPtr<QvgCurve> first = Arc(placement, radius, joint);
         const QvPtr<QvgCurve> second = Arc(placement, radius, degrees, joint);
         double error = 0.0;
         QvPtr<QvgBSplineCurve> spline;
         Chain({first, second})->MakeQvNurb(nullptr, QvgApproxParameters(), error, QvOut(spline));
         return spline;
       }},
      {"waves", 100, [](Random& random) {
         std::vector<QvgVector3d> points;
         const double height = random(0.1, 10);
         for (int i = 0; i < 12; ++i) points.push_back({double(i), i % 2 * height, random()});
         return EvenSpline(points);
       }},
      {"closed splines", 100, [](Random& random) {
         std::vector<QvgVector3d> points;
         for (int i = 0; i < 8; ++i) points.push_back(random.Vector(-10, 10));
         // Repeating the first point closes the spline, so start and end vertex coincide on a
         // curve that is no circle.
         points.push_back(points.front());
         return EvenSpline(points);
       }},
      {"helices", 100, [](Random& random) -> QvPtr<QvgCurve> {
         const QvgAxis2Placement placement = random.Placement();
         const double radius = random(0.1, 20), pitch = random(0.1, 10), turns = random(0.5, 5);
         return Helix(placement, radius, pitch, turns);
       }},
      {"intersections", 20, [](Random& random) -> QvPtr<QvgCurve> {
         // Two cylinders at a right angle, the thinner one about z.
         const double radius = random(2, 5);
         // The placement takes Z before X, so this cylinder lies along x. Its points satisfy y² +
         // z² = radius², those of the thin one x² + y² = 1, and the points below satisfy both. As
         // the radius is at least 2 and y at most 1, the root is always real.
         const QvgAxis2Placement upright, lying({0, 0, 0}, {1, 0, 0}, {0, 0, 1});
         const auto thin = NewSurface<QvgCylinder>(upright, 1.0);
         const auto thick = NewSurface<QvgCylinder>(lying, radius);
         std::vector<QvgVector3d> points;
         for (int i = 0; i <= 8; ++i) {
           const double x = std::cos(0.3 * i), y = std::sin(0.3 * i);
           points.push_back({x, y, std::sqrt(radius * radius - y * y)});
         }
         return IntersectionThrough(thin, thick, points);
       }},
      {"chains", 100, [](Random& random) -> QvPtr<QvgCurve> {
         // An arc, run through backwards, between two lines.
         const QvgAxis2Placement placement = random.Placement();
         const QvPtr<QvgCurve> arc = Arc(placement, random(1, 50), random(10, 350));
         QvgVector3d start, end;
         arc->GetEnds(start, end);
         const QvgVector3d away(3, 0, 0);
         // This line arrives at the end of the arc and the other one leaves from its start, so the
         // pieces only join up if the arc is run from end to start. That is why it is passed as
         // `backwards`.
         const QvPtr<QvgCurve> to = QvgLine::Create(end + away, {-1, 0, 0}, {0, 3}, 3);
         const QvPtr<QvgCurve> from = QvgLine::Create(start, {0, 0, 1}, {0, 5}, 3);
         const QvPtr<QvgCompositeCurve> chain = Chain({to, arc, from}, false, arc);
         if (random.Whole(0, 1)) chain->Reverse();
         return chain;
       }},
      {"chains that end in next to nothing", 100, [](Random& random) -> QvPtr<QvgCurve> {
         // Rounding has carried them over a joint, to a line, an arc or a spline; or there is a
         // piece that is only a point.
         const QvgVector3d joint = random.Vector();
         // The line starts at the joint and is run backwards in the chain, which therefore reaches
         // the joint at parameter 1. What follows has to start at the joint.
         const QvPtr<QvgCurve> line = QvgLine::Create(joint, {1, 0, 0}, {0, 3}, 3);
         const QvPtr<QvgCurve> next[] = {
             QvgLine::Create(joint, random.Vector(), {0, 3}, 3),
             Arc({joint - QvgVector3d(5, 0, 0), {0, 0, 1}, {1, 0, 0}}, 5, 90),
             EvenSpline({joint, random.Vector(), random.Vector(), random.Vector()}),
             EvenSpline({joint, joint, joint, joint}),
         };
         const int kind = random.Whole(0, 3);
         const QvPtr<QvgCompositeCurve> chain = Chain({line, next[kind]}, false, line);
         // The trim reaches past the joint by 1e-3 down to about 3e-16 of the next piece. Even the
         // smallest excess still gives a double above 1.0, so a sliver of the second piece
         // remains.
         const double excess = std::pow(10.0, random(-15.5, -3));
         // The last kind is a point by itself, so it stays whole instead of being cut down to a
         // sliver.
         if (kind < 3) {
           EXPECT_EQ(kStatusOk, chain->Trim({0, 1.0 + excess}));
         }
         if (random.Whole(0, 1)) chain->Reverse();
         return chain;
       }},
      {"polylines", 100, [](Random& random) -> QvPtr<QvgCurve> {
         QvTStructArray<QvgVector3d> points;
         for (int i = 0; i < 6; ++i) points.Add(random.Vector(-10, 10));
         if (random.Whole(0, 1)) points.Add(points[0]);
         QvPtr<QvgPolyLine> line;
         EXPECT_EQ(kStatusOk, QvgPolyLine::Create(points, 3, QvOut(line)));
         // After the trim the line starts and ends between its corners, so its ends are none of
         // the points it was made from.
         if (random.Whole(0, 1)) line->Trim({0.3, 4.7});
         if (random.Whole(0, 1)) line->Reverse();
         return line;
       }},
      {"straight splines with one bump", 100, [](Random& random) {
         std::vector<QvgVector3d> points;
         for (int i = 0; i <= 200; ++i) points.push_back({double(i), 0, 0});
         // One point of 201 is lifted by 0.01 to 10, at least ten times T. An encoder that only
         // looked at a few places along the curve would take it for a line.
         points[random.Whole(2, 198)].y = std::pow(10.0, random(-2, 1));
         return EvenSpline(points, random.Whole(1, 3));
       }},
      {"cusps", 100, [](Random& random) {
         const QvgVector3d start = random.Vector(), end = random.Vector();
         return EvenSpline({start, start, random.Vector(), random.Vector(), end, end});
       }},
  };
  const TestSession session;  // keeps what projections find out
  const QvXKPacking packing(kTolerance);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // A new generator for each kind, so that the number of draws in one does not change the curves
    // of the next.
    Random random;
    double worst = 0.0;
    for (int i = 0; i < c.count; ++i) {
      const QvPtr<QvgCurve> curve = c.make(random);
      std::unique_ptr<QvXKCurve> stored;
      QvgVector3d start, end;
      // The ends of the curve itself serve as vertices, so what is measured is the loss in the
      // record and not a gap between curve and vertex.
      curve->GetEnds(start, end);
      ASSERT_EQ(1, CreateXKCurve(packing, *curve, start, end, stored)) << i;
      const QvPtr<QvgCurve> back = Reread(*stored);
      ASSERT_TRUE(back) << i;
      worst = std::max(worst, Deviation(*curve, *back));
    }
    EXPECT_LE(worst, kTolerance);
  }
}

// Input that has to be refused, with nothing handed out. The last row is a sound line from {1, 2,
// 3} to {6, 2, 3}, so its tolerance of zero, which leaves no grid to put points on, is the one
// reason for refusing it.
TEST(QvXKCurve, PacksNothingThatIsNoCurve) {
  const double none = std::nan("");
  const struct {
    const char* what;
    QvPtr<QvgCurve> curve;
    QvgVector3d end;
    double tolerance;
  } cases[] = {
      {"without length", QvgLine::Create({1, 2, 3}, {1, 0, 0}, {0, 0}, 3), {1, 2, 3}, kTolerance},
      {"endless", QvgLine::Create({1, 2, 3}, {1, 0, 0}, {-12345, 12345}, 3), {1, 2, 3}, kTolerance},
      {"an end that is no number", QvgLine::Create({1, 2, 3}, {1, 0, 0}, {0, 5}, 3), {none, 2, 3},
       kTolerance},
      {"in one point", EvenSpline({{1, 2, 3}, {1, 2, 3}, {1, 2, 3}, {1, 2, 3}}), {1, 2, 3},
       kTolerance},
      {"with more points than a record counts", Helix(QvgAxis2Placement(), 5, 1, 1900),
       {5, 0, 1900}, kTolerance},
      {"without a grid", QvgLine::Create({1, 2, 3}, {1, 0, 0}, {0, 5}, 3), {6, 2, 3}, 0.0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::unique_ptr<QvXKCurve> stored;
    EXPECT_EQ(0, CreateXKCurve(QvXKPacking(c.tolerance), *c.curve, {1, 2, 3}, c.end, stored));
    EXPECT_FALSE(stored);
  }
}

TEST(QvXKCurve, AnArcShorterThanTheGridIsNoWholeCircle) {
  // At radius 10, 1e-5 degrees make an arc about 1.7e-6 long, far below T. Start and end fall
  // together, as they do for a whole circle, so the vertices alone cannot tell the two apart.
  // Taking it for a full turn would add a circle of radius 10.
  const QvPtr<QvgCurve> arc = Arc(QvgAxis2Placement(), 10, 1e-5);
  QvgVector3d start, end;
  std::unique_ptr<QvXKCurve> stored;
  arc->GetEnds(start, end);
  ASSERT_EQ(1, CreateXKCurve(QvXKPacking(kTolerance), *arc, start, end, stored));
  EXPECT_EQ(kTypeXKLine, stored->GetType());
}

TEST(QvXKCurve, OnlyAWholeChainIsClosed) {
  const QvgVector3d corners[] = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}};
  std::vector<QvPtr<QvgCurve>> sides;
  for (int i = 0; i < 4; ++i) {
    // Each side is 2 long and gets one unit of the chain's parameter, so the whole square is {0,
    // 4}.
    const QvgVector3d along = corners[(i + 1) % 4] - corners[i];
    sides.push_back(QvgLine::Create(corners[i], along / 2.0, {0, 2}, 3));
  }
  const struct {
    QvgInterval interval;
    // A whole turn may begin in the middle of a side, as {0.5, 4.5} does. {3.5, 4.5} also crosses
    // the point where the square closes, but covers just half of the last side and half of the
    // first, so it is open.
    bool isClosed;
  } cases[] = {{{0, 4}, true}, {{0.5, 4.5}, true}, {{0, 2}, false}, {{3.5, 4.5}, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.interval.Max());
    // Built anew for each case, since the trim changes the chain itself.
    const QvPtr<QvgCompositeCurve> square = Chain(sides, /*isClosed=*/true);
    ASSERT_EQ(kStatusOk, square->Trim(c.interval));
    QvgVector3d start, end;
    std::unique_ptr<QvXKCurve> stored;
    square->GetEnds(start, end);
    ASSERT_EQ(1, CreateXKCurve(QvXKPacking(kTolerance), *square, start, end, stored));
    // The cast relies on a chain being stored as a chain, also when it was cut in the middle of a
    // side.
    EXPECT_EQ(c.isClosed, static_cast<QvXKCompositeCurve&>(*stored).IsClosed());
    EXPECT_LE(Deviation(*square, *Reread(*stored)), kTolerance);
  }
}

// An edge that waves more than it may beside the rim of a cylinder.
TEST(QvXKCurve, ATraceTellsWhichLineOfTheSurfaceASideIs) {
  const auto cylinder = NewSurface<QvgCylinder>(QvgAxis2Placement(), 5.0);
  std::vector<QvgVector3d> points;
  for (int i = 0; i <= 40; ++i) {
    // Every other point stands 0.01 off the rim, ten times T. The first and the last have even
    // numbers, so both vertices are exactly on the rim, and the edge covers 2 radians.
    const double angle = 0.05 * i, radius = 5 + 0.01 * (i % 2);
    points.push_back({radius * std::cos(angle), radius * std::sin(angle), 0});
  }
  const QvPtr<QvFace> face = new QvFace;
  const QvPtr<QvLoop> loop = new QvLoop(QvSense::kSame);
  const QvPtr<QvCoEdge> side = new QvCoEdge;
  side->SetEdge(new QvEdge(new QvUniqueVertex(points.front(), 0),
                           new QvUniqueVertex(points.back(), 0), EvenSpline(points), {}, 0));
  side->SetOrientationWithLoop(QvSense::kSame);
  loop->AddCoEdge(side);
  face->AddLoop(loop);
  face->SetSurface(cylinder);

  QvXKPacking packing(kTolerance);
  // The edge needs its record before a curve can be made for it, and this makes `side` the coedge
  // that describes it.
  packing.AddEdge(*side);
  std::unique_ptr<QvXKCurve> stored;
  ASSERT_EQ(1, CreateXKCurve(packing, *face, *side, stored));
  // Without a record for the face nothing says that the side should be a rim, so the waves are
  // kept as cubic pieces.
  EXPECT_EQ(kTypeXKBSplineHermiteCurve, stored->GetType());

  QvPtr<QvgBSplineCurve> trace;
  // The trace runs along the rim at height 0, from 0 to 114.6 degrees, which is 2 radians.
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment({0, 0, 0}, {114.6, 0, 0}, /*dimension=*/2,
                                                          QvOut(trace)));
  auto record = std::make_unique<QvXKIsoCylinder>();
  record->SetLoopsWithUVDropCurve({{trace}});
  // From here on the face has an iso record with a trace, so the same side is taken for the rim
  // and comes out as an arc about the axis, although the edge itself strays by 0.01.
  packing.XKSetTarget(face, std::move(record));
  ASSERT_EQ(1, CreateXKCurve(packing, *face, *side, stored));
  ASSERT_EQ(kTypeXKClassicalCircle, stored->GetType());
  EXPECT_LT(static_cast<QvXKClassicalCircle&>(*stored).Centre().length(), 1e-9);
}

TEST(QvXKCurveEncoder, KindsAnswerToTheirFamilies) {
  const QvXKSameVerticesCircle whole;
  // A kind answers to its own type and to those of the classes it derives from, here from the
  // whole turn up to the curve. It does not work downwards: a plain arc is no whole turn.
  for (const unsigned int family :
       {kTypeXKSameVerticesCircle, kTypeXKClassicalCircle, kTypeXKCircle, kTypeXKCurve}) {
    EXPECT_TRUE(whole.IsKindOf(family)) << family;
  }
  EXPECT_FALSE(whole.IsLine());
  EXPECT_FALSE(QvXKClassicalCircle().IsKindOf(kTypeXKSameVerticesCircle));
  const QvXKIsoBSplineSurface patch;
  for (const unsigned int family : {kTypeXKIsoBSplineSurface, kTypeXKBSplineSurface, kTypeXKFace}) {
    EXPECT_TRUE(patch.IsKindOf(family)) << family;
  }
  EXPECT_FALSE(patch.IsKindOf(kTypeXKAnaBSplineSurface));
}

// Each part becomes a spline before they are joined.
TEST(QvXKCompositeCurve, PaysForItsParts) {
  constexpr int kCount = 1000;
  std::vector<std::unique_ptr<QvXKCurve>> parts;
  for (int i = 0; i < kCount; ++i) {
    // Unit lines laid end to end along x, so the last one ends at `end` and the joints fit
    // exactly.
    parts.push_back(std::make_unique<QvXKLine>(QvgVector3d(i, 0, 0), QvgVector3d(i + 1, 0, 0)));
  }
  const QvgVector3d end(kCount, 0, 0);
  const QvXKCompositeCurve chain({}, end, 3, /*isClosed=*/false, std::move(parts), 1e-6);
  // Leaves 10,000 evaluations for the length of this test, ten for each part. Turning 1000 parts
  // into splines has to use that up and end in a failure instead of running on regardless.
  const QvScopedValue evaluations(theEvaluations.left, 10 * kCount);
  QvPtr<QvgCurve> curve;
  EXPECT_TRUE(QvFailed(chain.ComputeQvCurve({}, end, curve)));
}
