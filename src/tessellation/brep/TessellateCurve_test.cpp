/*
 * Checks how curves in space, curves in a surface's parameter plane and lines of constant u or v
 * are turned into points, and how places are brought back into a domain. Shapes with known answers
 * are compared with exact counts or parameters. For the others the curve is evaluated again
 * between neighbouring points, at the parameters that these carry, and its distance from the chord
 * is held against the height asked for. Later tests turn to seams, to curves that no cutting can
 * satisfy and to input that must fail. Tests often reuse one array of points, so a check speaks of
 * the call made last before it.
 */
#include "tessellation/brep/TessellateCurve.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCompositeCurve.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgEllipse.h"
#include "geometry/analytic/QvgHelix.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tests/support/EvenSpline.h"
#include "tests/support/FormulaShapes.h"
#include "tests/support/Random.h"

namespace {

using Points = QvTStructArray<QvTessellatedPoint>;

// The angle is in degrees and is that of a whole piece. Its halves may turn by half of it, so the
// default of 40 allows 20 degrees between them.
QvGraphicParameters Settings(double chordHeight, double angle = 40) {
  QvGraphicParameters settings;
  settings.SetChordHeight(chordHeight);
  settings.SetAngleToleranceDeg(angle);
  return settings;
}

// A spline without inner repeated knots needs degree + spans poles: 4 spans of degree 1 take 5
// poles, and their knots lie at 0, 1, 2, 3 and 4.
QvPtr<QvgBSplineCurve> RandomSpline(Random& random, int degree, int spans) {
  std::vector<QvgVector3d> poles(degree + spans);
  for (QvgVector3d& pole : poles) pole = random.Vector();
  return EvenSpline(poles, degree);
}

std::vector<double> Parameters(const Points& points) {
  std::vector<double> parameters;
  for (const QvTessellatedPoint& point : points) parameters.push_back(point.Param());
  return parameters;
}

}  // namespace

// The count follows from halving. 16 chords miss a circle of radius 5 by 5 * (1 - cos(pi / 16)) =
// 0.096, more than 0.0408, while 32 miss it by 0.024. Hence 32 equal pieces and 33 points, the
// closing one included.
TEST(TessellateCurve, TakesAsManyPointsAsTheShapeNeeds) {
  const QvGraphicParameters settings = Settings(0.0408);
  Points points;
  const QvgCircle circle({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, QvgMath::Pi2()}, 5, 3);
  ASSERT_EQ(kStatusOk, TessellateCurve(&circle, nullptr, settings, points));
  ASSERT_EQ(33u, points.GetSize());
  for (int i = 0; i < 33; ++i) EXPECT_NEAR(QvgMath::Pi2() * i / 32, points[i].Param(), 1e-12);
  EXPECT_EQ(-1, points[0].IndexInPool());
  // An infinite coordinate marks a point that has no place on a face yet.
  EXPECT_EQ(QvgMath::Infinite(), points[0].Point2d().x);

  // The points must come in the direction of the interval, from 4 down to 1, and a straight line
  // needs none between its ends.
  const QvgInterval backwards(4, 1);
  const QvgLine line({0, 0, 0}, {1, 2, 3}, {0, 10}, 3);
  ASSERT_EQ(kStatusOk, TessellateCurve(&line, &backwards, settings, points));
  EXPECT_EQ((std::vector<double>{4, 1}), Parameters(points));

  // At degree 1 each inner knot is a corner and the spans between are straight, so the knots alone
  // come back, with exactly their own values.
  Random random;
  const QvPtr<QvgBSplineCurve> polyline = RandomSpline(random, 1, 4);
  ASSERT_EQ(kStatusOk, TessellateCurve(polyline, nullptr, settings, points));
  EXPECT_EQ((std::vector<double>{0, 1, 2, 3, 4}), Parameters(points));
}

TEST(TessellateCurve, PutsAPointOnEveryKink) {
  // Two parabolas that meet at t = 2 with a kink; at t = 1 the curve is smooth.
  QvTStructArray<QvgVector3d> poles;
  for (const QvgVector3d& pole :
       {QvgVector3d(0, 0, 0), QvgVector3d(1, 3, 0), QvgVector3d(2, 1, 0), QvgVector3d(3, 0, 0),
        QvgVector3d(3, 2, 0), QvgVector3d(5, 2, 1)}) {
    poles.Add(pole);
  }
  // The multiplicities add up to 9, which is 6 poles + degree 2 + 1. The double knot at 2 equals
  // the degree, so the curve runs through the fourth pole (3, 0, 0), arriving along (1, -1, 0) and
  // leaving along (0, 1, 0).
  const double knots[] = {0, 1, 2, 3.7};
  const unsigned int mults[] = {3, 1, 2, 3};
  QvPtr<QvgBSplineCurve> curve;
  ASSERT_EQ(kStatusOk,
            QvgBSplineCurve::Create(poles, nullptr, QvTArray<double>(4, knots),
                                    QvTArray<unsigned int>(4, mults), 2, 3, nullptr, QvOut(curve)));
  Points points;
  // All three intervals hold t = 2 in their inside, one of them running backwards.
  for (const QvgInterval& interval :
       {QvgInterval(0, 3.7), QvgInterval(3.5, 0.1), QvgInterval(1.3, 3)}) {
    SCOPED_TRACE(interval.Min());
    ASSERT_EQ(kStatusOk, TessellateCurve(curve, &interval, Settings(0.01), points));
    const std::vector<double> parameters = Parameters(points);
    // The kink ends one piece and begins the next, yet may appear just once. The comparison is
    // exact: a point merely close to 2 would not count.
    EXPECT_EQ(1, std::count(parameters.begin(), parameters.end(), 2.0));
    EXPECT_GT(parameters.size(), 6u);
  }
}

TEST(TessellateCurve, StaysWithinHeightAndAngle) {
  constexpr int kRounds = 25;
  constexpr double kHeight = 0.01;
  Random random;
  std::vector<QvPtr<QvgCurve>> curves;
  // A round adds four splines, one arc and one helix, so 25 rounds give 150 curves.
  for (int i = 0; i < kRounds; ++i) {
    for (int k = 0; k < 4; ++k) {
      const int spans = random.Whole(1, 6), degree = random.Whole(2, 5);
      curves.push_back(RandomSpline(random, degree, spans));
    }
    // The arc is between 1 and 6.2 long, less than a whole turn of 6.28, and passes over the angle
    // 0 from the negative side.
    const double end = random(0, 0.2), start = random(-6, -1);
    const QvgVector3d x = random.Vector(), y = random.Vector();
    const double radius2 = random(0.1, 9), radius1 = random(1, 9);
    curves.push_back(
        new QvgEllipse(random.Vector(), x, y, {start, end}, radius1, radius2, 3));
    const double pitch = random(1, 4), radius = random(1, 4);
    QvPtr<QvgHelix> helix;
    ASSERT_EQ(kStatusOk, QvgHelix::CreateCstPitch(true, {radius, 0, 0}, {}, {0, 0, 1}, pitch, 0,
                                                  QvOut(helix)));
    ASSERT_EQ(kStatusOk, helix->Trim({0, 9}));
    curves.push_back(helix);
  }
  Points points;
  for (const QvPtr<QvgCurve>& curve : curves) {
    SCOPED_TRACE(&curve - curves.data());
    ASSERT_EQ(kStatusOk, TessellateCurve(curve, nullptr, Settings(kHeight), points));
    for (unsigned int k = 1; k < points.GetSize(); ++k) {
      const QvgVector3d a = points[k - 1].Point3d(), b = points[k].Point3d();
      const QvgInterval piece(points[k - 1].Param(), points[k].Param());
      double off = 0, turn = 0;
      QvgVector3d point;
      // The half comes last on purpose: `point` keeps the middle of the piece after the loop, and
      // the angle between the two halves is taken there. Another order would measure the turn at
      // the wrong place.
      for (const double part : {0.1, 0.25, 0.4, 0.6, 0.75, 0.9, 0.5}) {
        curve->EvaluatePoint(piece.ParameterAt(part), 0, false, point);
        // The length of the cross product is the area of a parallelogram over the chord; divided
        // by the chord's length it leaves the distance from the chord's line.
        off = std::max(off, ((point - a) * (b - a)).length() / (b - a).length());
      }
      EXPECT_LE(off, 1.05 * kHeight);
      (point - a).Angle(b - point, turn);  // half way
      // Pi / 9 is 20 degrees, half of the 40 that Settings takes by default.
      EXPECT_LE(turn, QvgMath::Pi() / 9 + 1e-9);
    }
  }
}

// Curves that are back on their chord wherever one would look first.
TEST(TessellateCurve, MissesNoTurnAndNoCorner) {
  constexpr double kHeight = 0.01;
  struct Case {
    std::string what;
    QvPtr<const QvgCurve> curve;
  };
  std::vector<Case> cases;
  // After whole turns a helix stands straight above its start. With 8 turns every eighth of the
  // interval is such a place, so looking at halves, quarters and eighths alone would take it for a
  // line.
  for (const int turns : {8, 16, 24, 32, 64, 500}) {
    QvPtr<QvgHelix> helix;
    ASSERT_EQ(kStatusOk, QvgHelix::CreateCstPitch(true, {1, 0, 0}, {}, {0, 0, 1}, 0.1, 0,
                                                  QvOut(helix)));
    ASSERT_EQ(kStatusOk, helix->Trim({0, turns * QvgMath::Pi2()}));
    cases.push_back({std::to_string(turns) + " turns", helix});
  }
  // The sine is zero at all multiples of 1 / (2 * waves): 16 waves are back on the axis at each
  // 32nd of the interval, 3 waves still in its middle.
  for (const int waves : {3, 4, 8, 16}) {
    cases.push_back({std::to_string(waves) + " waves",
                     new FormulaCurve({0, 1}, [waves](double s, int) {
                       return QvgVector3d(10 * s, std::sin(waves * QvgMath::Pi2() * s), 0);
                     })});
  }
  const auto polyline = [](const std::vector<QvgVector2d>& corners) {
    QvTStructArray<QvgVector3d> points;
    for (const QvgVector2d& corner : corners) points.Add(QvgVector3d(corner));
    QvPtr<QvgPolyLine> line;
    // EXPECT, since ASSERT returns without a value and cannot stand in a lambda that returns one.
    EXPECT_EQ(kStatusOk, QvgPolyLine::Create(points, 3, QvOut(line)));
    return line;
  };
  // The tab is 1 wide on a base of 10, and its place varies so that it does not always fall on the
  // same fractions of the curve.
  for (const double x : {0.3, 2.1, 4.5, 7.7}) {
    const std::vector<QvgVector2d> tab = {{0, 0}, {x, 0}, {x, 1}, {x + 1, 1}, {x + 1, 0}, {10, 0}};
    cases.push_back({"a tab at " + std::to_string(x), polyline(tab)});
    // The same as a smooth spline.
    std::vector<QvgVector3d> poles;
    for (int i = 0; i <= 100; ++i) {
      poles.push_back({0.1 * i, 0.1 * i > x && 0.1 * i < x + 1 ? 1.0 : 0.0, 0});
    }
    cases.push_back({"a round tab at " + std::to_string(x), EvenSpline(poles)});
  }
  // Even corners lie on the base line, and all sides are equally long. The half, quarter and
  // eighth of the way are corners 40, 20 and 10, all even; only sixteenths, at corner 5, reach a
  // peak.
  std::vector<QvgVector2d> zigzag;
  for (int i = 0; i <= 80; ++i) zigzag.push_back({0.1 * i, double(i % 2)});
  cases.push_back({"a zigzag", polyline(zigzag)});
  // `links` holds bare pointers, and the local `line` ends with each pass. `lines` keeps the
  // segments referenced until the chain has been made from them.
  std::vector<QvPtr<QvgCurve>> lines;
  QvTArray<QvgCurve*> links;
  for (int i = 0; i < 80; ++i) {
    QvPtr<QvgLine> line;
    const QvgVector3d from(zigzag[i]), to(zigzag[i + 1]);
    ASSERT_EQ(kStatusOk, QvgLine::CreateSegment(from, to, 3, QvOut(line)));
    lines.push_back(QvPtr<QvgCurve>(line));
    links.Add(line.Value());
  }
  QvPtr<QvgCompositeCurve> chain;
  ASSERT_EQ(kStatusOk, QvgCompositeCurve::Create(links, false, nullptr, 3, QvOut(chain)));
  cases.push_back({"a zigzag of lines", chain});

  const auto check = [&](const QvgCurve& curve, const Points& points) {
    double off = 0;
    for (unsigned int i = 1; i < points.GetSize(); ++i) {
      const QvgVector3d a = points[i - 1].Point3d(), b = points[i].Point3d();
      const QvgInterval piece(points[i - 1].Param(), points[i].Param());
      // The fewer the points, the more a single piece may hide. Had the zigzag come back as one
      // chord, 1000 steps would still put about 12 samples on each of its 80 sides.
      const int samples = points.GetSize() > 100 ? 20 : 1000;
      for (int k = 1; k < samples; ++k) {
        QvgVector3d point;
        curve.EvaluatePoint(piece.ParameterAt(double(k) / samples), 0, false, point);
        off = std::max(off, ((point - a) * (b - a)).length() / (b - a).length());
      }
    }
    EXPECT_LE(off, 1.05 * kHeight);
  };
  Points points;
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    ASSERT_EQ(kStatusOk, TessellateCurve(c.curve, nullptr, Settings(kHeight), points));
    check(*c.curve, points);
  }
  // As the rim of a wall.
  QvPtr<QvgSurfOfExtrusion> wall;
  // The second last case is the zigzag as a polyline. A case added at the end of the list would
  // change which profile the wall gets.
  const QvPtr<const QvgCurve> profile = cases[cases.size() - 2].curve;
  ASSERT_EQ(kStatusOk, QvgSurfOfExtrusion::Create(profile, {0, 0, 5}, QvOut(wall)));
  const QvgDomain domain = wall->GetDomain();
  const QvgVector2d from(domain.Min().x, 0), to(domain.Max().x, 0);
  ASSERT_EQ(kStatusOk, CurveTesselateIsoUVArrays(*wall, nullptr, QvPoint2dTess(from),
                                                 QvPoint2dTess(to), Settings(kHeight), points));
  // One point for each of the 81 corners, and none on the straight sides between them.
  EXPECT_EQ(81u, points.GetSize());
  const QvgVector3d start(from), end(to);
  // Both rims are the same straight line in the parameter plane, run through at even speed. Their
  // own shape shows no corner, so the 81 points can come only from regarding the surface.
  for (const QvPtr<QvgBSplineCurve>& rim :
       {EvenSpline({start, end}, /*degree=*/1),
        EvenSpline({start, (start + end) / 2.0, end}, /*degree=*/2)}) {
    ASSERT_EQ(kStatusOk, OutputTessellatedArraysFromUV(wall, domain, false, false, *rim,
                                                       Settings(kHeight), false, points));
    EXPECT_EQ(81u, points.GetSize());
  }
}

// A square that begins in the middle of a side.
TEST(TessellateCurve, FindsTheCornersOfAWallOverItsSeam) {
  const QvPtr<QvgBSplineCurve> square = EvenSpline(
      {{1, 0, 0}, {1, 1, 0}, {-1, 1, 0}, {-1, -1, 0}, {1, -1, 0}, {1, 0, 0}}, /*degree=*/1);
  // The trim below runs past the end of the profile, which makes sense only if the profile
  // repeats.
  ASSERT_TRUE(square->IsPeriodic());
  const QvgInterval whole = square->GetInterval();
  QvPtr<QvgSurfOfExtrusion> wall;
  ASSERT_EQ(kStatusOk, QvgSurfOfExtrusion::Create(QvCstPtr<QvgCurve>(square), {0, 0, 5},
                                                  QvOut(wall)));
  // The profile's parameter runs from 0 to 5, so the wall reaches from 3.5 to 6.5. It starts at
  // (0, -1), meets the corner (1, -1) at 4, the seam at 5 and the corner (1, 1) at 6, which is 1
  // on the profile.
  ASSERT_EQ(kStatusOk, wall->Trim({{whole.ParameterAt(0.7), 0}, {whole.ParameterAt(1.3), 1}}));
  for (const bool isReversed : {false, true}) {
    SCOPED_TRACE(isReversed);
    if (isReversed) {
      // From here the wall's parameter is no longer that of its profile: it runs the other way,
      // and 3 units of the profile become 360. Corners have to be carried over from one to the
      // other.
      ASSERT_EQ(kStatusOk, wall->Reverse(/*analyticU=*/true));
      ASSERT_EQ(kStatusOk, wall->Reparameterize({{0, 0}, {360, 1}}));
    }
    const QvgDomain domain = wall->GetDomain();
    const QvPoint2dTess from(domain.Min()), to(QvgVector2d(domain.Max().x, domain.Min().y));
    Points points;
    // A height of 10 is more than the whole wall measures, so the tolerances ask for no point in
    // between. The corners must come because they are kinks.
    ASSERT_EQ(kStatusOk, CurveTesselateIsoUVArrays(*wall, nullptr, from, to, Settings(10, 180),
                                                   points));
    for (const QvgVector3d& corner : {QvgVector3d(1, -1, 0), QvgVector3d(1, 1, 0)}) {
      double nearest = 1;
      for (const QvTessellatedPoint& point : points) {
        nearest = std::min(nearest, corner.Distance(point.Point3d()));
      }
      EXPECT_LT(nearest, 1e-6);
    }
  }
}

TEST(TessellateCurve, FollowsCurvesOfTheParameterPlane) {
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad({}, 2, QvOut(cylinder)));
  const QvgDomain domain({0, 0}, {QvgMath::Pi2(), 10});
  ASSERT_EQ(kStatusOk, cylinder->TrimOrExtend(domain));
  // A helix of one turn that begins before the seam.
  const QvgLine slanted({-1, 1, 0}, {QvgMath::Pi2(), 4, 0}, {0, 1}, 2);
  Points points;
  for (const bool intoDomain : {false, true}) {
    ASSERT_EQ(kStatusOk, OutputTessellatedArraysFromUV(cylinder, domain, true, false, slanted,
                                                       Settings(0.01), intoDomain, points));
    EXPECT_GE(points.GetSize(), 17u);
    for (const QvTessellatedPoint& point : points) {
      // The expected place is worked out again from the parameter that the point carries, so this
      // also checks that Param() still belongs to the curve after a shift by a period.
      const double u = point.Param() * QvgMath::Pi2() - 1, v = 1 + 4 * point.Param();
      if (intoDomain) {
        EXPECT_TRUE(domain.IsPointInWithTol(point.Point2d(), 1e-6));
        EXPECT_LT(point.Point3d().Distance({2 * std::cos(u), 2 * std::sin(u), v}), 1e-12);
      }
      EXPECT_NEAR(v, point.Point2d().y, 1e-6);
    }
  }
  // The loop ended with `intoDomain` set, so the start at u = -1 now stands one period further on,
  // at 5.28.
  EXPECT_NEAR(QvgMath::Pi2() - 1, points[0].Point2d().x, 1e-6);

  // Lines of the domain itself: v along the cylinder is straight, u is a circle.
  ASSERT_EQ(kStatusOk, CurveTesselateIsoUVArrays(*cylinder, nullptr, {0.5f, 1}, {0.5f, 9},
                                                 Settings(0.01), points));
  EXPECT_EQ((std::vector<double>{1, 9}), Parameters(points));
  EXPECT_EQ(0.5, points[1].Point2d().x);
  // As a float, 2 pi is rounded up to 6.28318548, a little beyond the domain. The line must still
  // count as one whole turn: on radius 2, 32 chords miss by 0.0096 and 16 by 0.038, hence 33
  // points for a height of 0.01.
  const float turn = static_cast<float>(domain.Max().x);
  ASSERT_EQ(kStatusOk, CurveTesselateIsoUVArrays(*cylinder, nullptr, {0, 3}, {turn, 3},
                                                 Settings(0.01), points));
  EXPECT_EQ(33u, points.GetSize());
}

// What wavers about a seam lies on it as a whole.  What leaves it does not, however short that is.
TEST(TessellateCurve, LeavesASeamWhereTheCurveDoes) {
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad({}, 2, QvOut(cylinder)));
  const QvgDomain domain({0, 0}, {QvgMath::Pi2(), 10});
  ASSERT_EQ(kStatusOk, cylinder->TrimOrExtend(domain));
  const struct {
    const char* what;
    double away;  // the angle between the poles 11 and 14 of 41
    int degree;
  } cases[] = {{"a spline that wavers", 0.0, 3}, {"a bulge", 0.5, 3}, {"a tab", -0.5, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::vector<QvgVector3d> poles;
    for (int i = 0; i <= 40; ++i) {
      // On radius 2 a wave of 0.003 is 0.006 in space, less than the 0.01 given with the error
      // below. The ends lie on the seam itself.
      const double wave = i % 40 == 0 ? 0.0 : i % 2 == 0 ? 0.003 : -0.003;
      // Four equal poles in a row hold a cubic spline at their value for a whole span, so the
      // bulge truly reaches 0.5 instead of only coming near it.
      poles.push_back({11 <= i && i <= 14 && c.away != 0.0 ? c.away : wave, i / 4.0, 0});
    }
    Points points;
    ASSERT_EQ(kStatusOk, OutputTessellatedArraysFromUV(
                             cylinder, domain, true, false, *EvenSpline(poles, c.degree),
                             Settings(0.01), /*intoDomain=*/true, points, {}, {1e-6, 1e-6, 0.01}));
    double most = 0;
    for (const QvTessellatedPoint& point : points) {
      // The seam lies at y = 0, so |y| tells how far a point has left it.
      most = std::max(most, std::fabs(point.Point3d().y));
    }
    // Without a bulge the tolerance is 0 as well, and the points must lie on the seam exactly. For
    // 0.5 either way the farthest point is 2 * sin(0.5) = 0.96 away; the tab at -0.5 lies before
    // the seam.
    EXPECT_NEAR(std::fabs(2 * std::sin(c.away)), most, 0.05 * std::fabs(c.away));
  }
}

TEST(TessellateCurve, EndsWhateverTheCurve) {
  const double nan = std::nan(""), turn = QvgMath::Pi2();
  // The inner lambda outlives this call, so it must hold the radius by value.
  const auto circle = [](double radius) {
    return
        [=](double s, int) { return QvgVector3d(radius * std::cos(s), radius * std::sin(s), 0); };
  };
  // No piece of a circle can meet a height and an angle of 0, and noise looks no smoother when
  // cut, so these end by a limit and still succeed. The missing number at 1.25 is met only if just
  // this parameter is evaluated; it is a quarter of the interval, which halving reaches exactly.
  const struct {
    const char* what;
    FormulaCurve::Formula formula;
    QvgInterval interval;
    double height, angle;
    enum_QvStatus status;
  } cases[] = {
      {"no tolerance at all", circle(5), {0, turn}, 0, 0, kStatusOk},
      {"a point", circle(0), {0, turn}, 0.01, 40, kStatusOk},
      {"an interval without length", circle(5), {1, 1}, 0.01, 40, kStatusOk},
      {"huge", circle(1e30), {0, turn}, 0.01, 40, kStatusOk},
      {"too large for single precision", circle(1e300), {0, turn}, 0.01, 40, kStatusSevere},
      {"no numbers", circle(nan), {0, turn}, 0.01, 40, kStatusSevere},
      {"no number in the middle",
       [=](double s, int) { return QvgVector3d(s == 1.25 ? nan : s, s * s, 0); },
       {0, 5},
       0.01,
       40,
       kStatusSevere},
      {"noise",
       [](double s, int) { return QvgVector3d(std::sin(1e9 * s), std::sin(3e9 * s), s); },
       {0, 5},
       0.01,
       40,
       kStatusOk},
  };
  Points points;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const FormulaCurve curve({0, 10}, c.formula);
    EXPECT_EQ(c.status, TessellateCurve(&curve, &c.interval, Settings(c.height, c.angle), points));
    // The limit holds for the failing cases, too.
    EXPECT_LE(points.GetSize(), 100000u);
  }
  EXPECT_EQ(kStatusSevere, TessellateCurve(nullptr, nullptr, Settings(0.01), points));

  // However short its piece is, it goes round the tip.
  const FormulaCurve jump({0, 10}, [](double s, int) {
    // At 3.3 the curve jumps a quarter turn about the z axis. Halving never makes that turn
    // smaller, so cutting by the turn alone would go on to the limit of 100,000 points.
    return s < 3.3 ? QvgVector3d(5, 0, s) : QvgVector3d(0, 5, s);
  });
  EXPECT_EQ(kStatusOk,
            TessellateCurve(&jump, nullptr, Settings(0.01), points, {{{0, 0, 0}, {0, 0, 1}}}));
  EXPECT_LT(points.GetSize(), 10000u);
}

TEST(TessellateCurve, BringsPlacesIntoADomain) {
  const QvgDomain domain({0, -1}, {6.28, 1});
  // The period is 6.28. For 20 it is taken off three times, one after another as in the expected
  // value, which leaves 1.16; a place already inside stays as it is.
  const struct {
    double u;
    bool wrap;
    double expected;
  } cases[] = {{-1, true, -1 + 6.28},
               {-1, false, 0},
               {20, true, 20 - 6.28 - 6.28 - 6.28},
               {-1e6 * 6.28 + 3, true, 3},
               {3, true, 3}};
  for (const auto& c : cases) {
    QvgVector2d uv(c.u, 0.5);
    EXPECT_EQ(kStatusOk, MyClampPoint2d(uv, domain, c.wrap, false));
    // The tolerance is 0 but for the place a million periods away: doubles near 6.28e6 are about
    // 1e-9 apart, so that much is lost before the call.
    EXPECT_NEAR(c.expected, uv.x, c.u < -1e6 ? 1e-8 : 0) << c.u;
    EXPECT_EQ(0.5, uv.y);
  }
  // The same for a surface, which knows its own domain and in which directions it is closed.
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 1.0, QvOut(cylinder)));
  EXPECT_NEAR(QvgMath::Pi2() - 0.5, stPlaceOnSurface(*cylinder, {-0.5, 3}).x, 1e-12);
  // Only 1e-7 beyond the end, the place goes to the border itself. A whole period back would put
  // it at the opposite end of the domain.
  EXPECT_EQ(QvgMath::Pi2(), stPlaceOnSurface(*cylinder, {QvgMath::Pi2() + 1e-7, 3}).x);
  // Also where a file has rounded the angles of a whole turn.
  cylinder = nullptr;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 100.0, QvOut(cylinder)));
  // Rounded to floats, the ends are a whole turn apart only to within 1e-6, and the radius of 100
  // makes that gap a hundred times larger in space. The direction must still count as closed: 0.5
  // lies before 0.9 and moves on by one period.
  const QvgInterval turn(0.9f, static_cast<float>(0.9 + QvgMath::Pi2()));
  cylinder->GetParam()->SetParam(QvgAngleRadParam1d(turn), QvgParam1d());
  EXPECT_NEAR(QvgMath::Pi2() + 0.5, stPlaceOnSurface(*cylinder, {0.5, 3}).x, 1e-6);
  // Doubles near 1e17 are 16 apart, so adding 6.28 changes nothing, and going period by period
  // would never arrive. No digit of the true remainder is left, so only lying in the domain is
  // asked for.
  QvgVector2d far(-1e17, 1e300);
  EXPECT_EQ(kStatusOk, MyClampPoint2d(far, domain, true, true));
  EXPECT_TRUE(domain.IsPointIn(far, false));
  for (const double bad : {HUGE_VAL, std::nan("")}) {
    QvgVector2d uv(0, bad);
    EXPECT_EQ(kStatusSevere, MyClampPoint2d(uv, domain, true, true));
  }
  QvgVector2d uv(3, 3);
  // v runs from 0 to 0, then from 0 to -1. Neither leaves a period to wrap by, and the sound range
  // of u does not help.
  for (const double max : {0.0, -1.0}) {
    EXPECT_EQ(kStatusSevere, MyClampPoint2d(uv, {{0, 0}, {1, max}}, true, true));
  }
}
