// Faces that go round their surface, without edges along its seams.
#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "geometry/analytic/QvgBlendProeNeu.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgCylindricalSurface.h"
#include "geometry/analytic/QvgEllipse.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/analytic/QvgTransfoSurface.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgMathFunction3d.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvPartDefinition.h"
#include "tessellation/brep/LoopsInUV.h"
#include "tests/support/MeshedBody.h"
#include "tests/support/ModelReader.h"
#include "tests/support/Random.h"
#include "tests/support/RingedBody.h"

namespace {

constexpr double kPi = QvgMath::Pi();

// The whole area goes into both area and curvedArea, lids included. A tube of radius 5 and height
// 8 has 80 pi for its wall and 25 pi for each lid, together 130 pi, and a volume of 25 pi times 8,
// or 200 pi.
BodyTruth Solid(double area, double volume, const QvgVector3d& centre) {
  BodyTruth truth;
  truth.kind = "solid";
  truth.area = truth.curvedArea = area;
  truth.volume = volume;
  truth.centre = centre;
  return truth;
}

/// A cylinder and its two lids; the rims begin at these angles.
RingedBody MakeTube(double bottom, double top, double radius = 5.0, double height = 8.0) {
  // The wall is added first, then the lower and the upper lid, and tests rely on this order.
  // Make(first) begins the body with the face of that number and wraps round, so after Make(1) the
  // lids stand at 0 and 1 and the wall at 2.
  RingedBody body;
  const int low = body.AddCircle({0, 0, 0}, radius, bottom);
  const int high = body.AddCircle({0, 0, height}, radius, top);
  QvPtr<QvgCylinder> cylinder;
  EXPECT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), radius, QvOut(cylinder)));
  // The flag tells whether the face runs along the circle or against it. The wall lies above the
  // low rim and below the high one, so it takes them in opposite directions to have itself on the
  // same side of both.
  body.AddFace(cylinder, {{low, true}, {high, false}});
  body.AddLid({0, 0, 0}, low, /*up=*/false);
  body.AddLid({0, 0, height}, high, /*up=*/true);
  return body;
}

/// From pole to pole.
QvPtr<QvgCurve> HalfCircle(double radius) {
  QvgAxis2Placement place;
  // The first direction is where the angle is 0 and the second where it is a quarter turn, so the
  // circle stands upright in the plane y = 0. Trimmed, it runs from (0, 0, -radius) through
  // (radius, 0, 0) to (0, 0, radius).
  EXPECT_EQ(kStatusOk, place.Init({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, /*fromZ=*/false));
  QvPtr<QvgCircle> circle;
  EXPECT_EQ(kStatusOk, QvgCircle::CreateRad(place, radius, QvOut(circle)));
  circle->Trim({-kPi / 2.0, kPi / 2.0});
  return QvPtr<QvgCurve>(circle);
}

/// A face between lines of constant u and of constant v.  A side that is a pole has no curve in
/// space, and a vertex at each end.  Two that are one seam share an edge, or are left out: then
/// each of the others is a loop.
QvPtr<QvBrepData> MakePatch(const QvgSurface& surface, const QvgDomain& part, bool hasSeams,
                            bool hasUVCurves = false) {
  // The face is told its part as a UV domain. Tests that want it untold clear it afterwards with
  // an empty QvgDomain.
  const QvPtr<QvFace> face = new QvFace(&surface, -1, part, 0.0);
  face->AddLoop(new QvLoop(QvSense::kSame));
  // A part goes round an axis when the surface closes there and the part spans its whole range,
  // less 1e-9 for the rounding of sums such as start + 2 pi. The sides that run along the other
  // axis are then a seam, hence the calls with 1 - axis below.
  const auto isRound = [&](int axis) {
    return surface.IsClosed(/*inU=*/axis == 0) &&
           part.Range(axis).Length() > surface.GetDomain().Range(axis).Length() - 1e-9;
  };
  for (int side = 0; side < 4; ++side) {  // below, right, above and left
    const int axis = side % 2;            // along which it runs
    const QvPtr<QvLoop> loop = face->Loops()[face->Loops().GetSize() - 1];
    const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
    // Below and right run with growing parameters, above and left against them. Taken in this
    // order the sides turn counterclockwise in UV and have the face on their left.
    coEdge->SetOrientationWithLoop(side < 2 ? QvSense::kSame : QvSense::kOpposite);
    // For a whole turn of a pipe this drops the right and the left side, and the two rims remain.
    if (isRound(1 - axis) && !hasSeams) continue;
    QvgVector2d start = part.Min(), end = part.Max();
    // Both ends begin as corners of the part, and the parameter across the side then gets one
    // value. For the part from (0, 0) to (2 pi, 8) the right side becomes (2 pi, 0) to (2 pi, 8)
    // and the one above (0, 8) to (2 pi, 8).
    start[1 - axis] = end[1 - axis] = side == 1 || side == 2 ? end[1 - axis] : start[1 - axis];
    if (hasUVCurves) {
      QvPtr<QvgBSplineCurve> line;
      EXPECT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment({start.x, start.y, 0},
                                                              {end.x, end.y, 0}, 2, QvOut(line)));
      // The line runs from start to end as the edge does, so both orientations are equal.
      coEdge->SetCurveUV(line);
      coEdge->SetOrientationUVWithLoop(coEdge->OrientationWithLoop());
    }
    // The second side of a seam gets its edge from the first as a neighbour; only its UV curve is
    // its own. The index side - 2 holds because with seams no side is skipped and no second loop
    // begins, so sides and coedges have the same numbers.
    if (isRound(1 - axis) && side >= 2) {
      loop->CoEdges()[side - 2]->AddNeigh(coEdge);
      loop->AddCoEdge(coEdge);
      continue;
    }
    bool isAlongU = false, isPole = false;
    surface.IsSingularity((start + end) / 2.0, 1e-9, isAlongU, isPole);
    QvPtr<QvgCurve> curve;
    // A side goes without a curve only where the surface shrinks to a point along the very
    // direction in which the side runs. On a whole ball these are the sides below and above, at v
    // = -pi/2 and pi/2, but not the seam between them.
    if (!isPole || isAlongU != (axis == 0)) {
      // The parameter across the side is the constant one, so a side along v is a line of constant
      // u.
      EXPECT_EQ(kStatusOk, surface.CreateIso(start[1 - axis], 1e-9, axis == 1, QvOut(curve)));
    }
    const auto vertexAt = [&](const QvgVector2d& uv) -> QvPtr<QvVertex> {
      QvgVector3d point;
      surface.Evaluate(uv, 0, 1e-9, /*onExtension=*/true, &point);
      return new QvUniqueVertex(point, 1e-7);
    };
    const QvPtr<QvVertex> first = vertexAt(start);
    // A rim that goes right round closes in one vertex, used for both ends. A pole has no curve
    // and keeps two vertices at one place.
    coEdge->SetEdge(new QvEdge(first, curve && isRound(axis) ? first : vertexAt(end), curve,
                               part.Range(axis), 0.0));
    // Without seams nothing joins the two rims, so the second one starts a loop of its own. That
    // is why the coedge goes into the last loop of the face below, and not into the one fetched at
    // the top.
    if (!hasSeams && isRound(axis) && loop->CoEdges().GetSize() > 0) {
      face->AddLoop(new QvLoop(QvSense::kSame));
    }
    face->Loops()[face->Loops().GetSize() - 1]->AddCoEdge(coEdge);
  }
  QvPtr<QvBrepData> body;
  EXPECT_EQ(kStatusOk, QvBrepData::CreateFromFace(face, QvSense::kSame, nullptr, 0, QvOut(body)));
  return body;
}

// Adds half the length of the cross product, which is what * makes of two vectors here, over the
// triangles of one record. The number is that of the record, so it follows the order that Make
// gave the faces.
double AreaOf(const MeshedBody& mesh, int face) {
  double area = 0.0;
  const QvSolidFaceTessData& record = *(*mesh.records)[face];
  for (const QvTriangle& t : record.SingleTriangles()) {
    QvgVector3d p[3];
    for (int i = 0; i < 3; ++i) p[i] = record.PoolOfPoints()->Point3d(t.PointIndex(i));
    area += ((p[1] - p[0]) * (p[2] - p[0])).length() / 2.0;
  }
  return area;
}

}  // namespace

// Wherever the rims begin, and whichever face comes first.
TEST(ClosedFaces, ACylinderClosesAtItsSeam) {
  // A fixed seed gives the same hundred pairs of angles in each run, and the trace names the pair
  // that fails.
  std::mt19937 random(7);
  std::uniform_real_distribution<double> angle(0.0, 2.0 * kPi);
  const BodyTruth truth = Solid(130.0 * kPi, 200.0 * kPi, {0, 0, 4});
  for (int i = 0; i < 100; ++i) {
    const double bottom = angle(random), top = angle(random);
    SCOPED_TRACE(std::to_string(bottom) + ", " + std::to_string(top));
    // The wall moves with the first face: for i % 3 = 1 the body is lid, lid, wall, and its record
    // is found below at (3 - 1) % 3 = 2.
    const MeshedBody mesh(*MakeTube(bottom, top).Make(i % 3), MeshSettings(0.01));
    ASSERT_EQ(0, mesh.failures);
    ASSERT_EQ("", MeshFault(truth, mesh.triangles, 0.01));

    // Both rims and both sides of the seam make one outline.
    const QvSolidFaceTessData& record = *(*mesh.records)[(3 - i % 3) % 3];
    QvTArray<int> outer;
    record.IndicesOuterLoopsClosedInUV(outer);
    // The record keeps the two rims as two loops. Closed in UV they are one, which goes along one
    // rim, up a side of the seam, back along the other rim and down again.
    ASSERT_EQ(2u, record.Loops().GetSize());
    ASSERT_EQ(1u, record.LoopsClosedInUV().GetSize());
    EXPECT_EQ(1u, outer.GetSize());
    EXPECT_EQ(kStatusOk, record.AssertValid());
    QvSense sense = QvSense::kUnknown;
    EXPECT_EQ(kStatusOk, GetSenseOfStripes(record.LoopsClosedInUV()[0], sense));
    EXPECT_EQ(QvSense::kSame, sense);
  }
}

// Rims that rise and fall on a wall whose u begins anywhere.
TEST(ClosedFaces, ParametersBeginAnywhere) {
  constexpr double kRadius = 5.0, kHeight = 8.0, kTilt = 0.3;
  // A plane tilted by 0.3 cuts the cylinder in an ellipse with half axes of 5 / cos 0.3, about
  // 5.23, and 5. Both cuts are tilted alike, so the wall is 8 high all round: its area and the
  // volume are those of an upright tube, and only the lids are larger.
  const double longest = kRadius / std::cos(kTilt);
  const BodyTruth truth = Solid(2.0 * kPi * kRadius * kHeight + 2.0 * kPi * kRadius * longest,
                                kPi * kRadius * kRadius * kHeight, {0, 0, kHeight / 2.0});
  // The cross product of along and across points up. The lower plane takes -across instead, which
  // turns its normal down and out of the body.
  const QvgVector3d along(std::cos(kTilt), 0, std::sin(kTilt)), across(0, 1, 0);
  Random random;
  for (int i = 0; i < 60; ++i) {
    const double start = random(-7, 7);
    SCOPED_TRACE(start);
    RingedBody body;
    int rims[2];
    for (int end = 0; end < 2; ++end) {
      QvgAxis2Placement place;
      QvPtr<QvgEllipse> ellipse;
      ASSERT_EQ(kStatusOk, place.Init({0, 0, end * kHeight}, along, across, /*fromZ=*/false));
      ASSERT_EQ(kStatusOk, QvgEllipse::CreateRad(place, longest, kRadius, QvOut(ellipse)));
      rims[end] = body.AddEdge(ellipse);
    }
    QvPtr<QvgCylinder> wall;
    ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), kRadius, QvOut(wall)));
    // Only the start of u moves. The wall may begin at -3 and end at about 3.28, while the rims
    // still begin where their ellipses do.
    wall->GetParam()->SetParam(QvgAngleRadParam1d({start, start + 2.0 * kPi}), QvgParam1d());
    body.AddFace(wall, {{rims[0], true}, {rims[1], false}});
    body.AddFace(new QvgPlane({0, 0, 0}, along, -across), {{rims[0], false}});
    body.AddFace(new QvgPlane({0, 0, kHeight}, along, across), {{rims[1], true}});
    const MeshedBody mesh(*body.Make(i % 3), MeshSettings(0.01));
    EXPECT_EQ(0, mesh.failures);
    EXPECT_EQ("", MeshFault(truth, mesh.triangles, 0.01));
  }
}

// A few tolerances thick: then all of their points lie near the seam.
TEST(ClosedFaces, PinsCloseToo) {
  // The lengths shrink together while the tolerance stays. The small pin has a radius of 0.0025,
  // only 2.5 times the largest tolerance, and a height of 0.05.
  for (const double size : {1.0, 1.0 / 80.0}) {
    const double radius = 0.2 * size, height = 4.0 * size, chordHeight = 0.002 * size;
    const BodyTruth truth = Solid(2.0 * kPi * radius * (height + radius),
                                  kPi * radius * radius * height, {0, 0, height / 2.0});
    for (const double tolerance : {1e-3, 1e-4, 1e-6}) {
      // Starts on either side of the seam at 0, and one close to it: on the small pin 0.01 is a
      // way of 0.000025, far below the largest tolerance.
      for (const double start : {1.0, -1.0, 0.01}) {
        for (int first = 0; first < 3; ++first) {
          SCOPED_TRACE(std::to_string(size) + " large, tolerance " + std::to_string(tolerance) +
                       ", from " + std::to_string(start) + ", first " + std::to_string(first));
          const QvPtr<QvBrepData> body = MakeTube(start, start, radius, height).Make(first);
          body->TopoContext()->SetTolerance(tolerance);
          const MeshedBody mesh(*body, MeshSettings(chordHeight));
          EXPECT_EQ(0, mesh.failures);
          EXPECT_EQ("", MeshFault(truth, mesh.triangles, chordHeight));
        }
      }
    }
  }
}

// In metres the points of a thin rim lie less than a millionth apart, and are not one.
TEST(ClosedFaces, NeedlesStandInAnyUnit) {
  for (const double mm : {1.0, 1e-3}) {
    SCOPED_TRACE(mm);
    const double radius = 0.0025 * mm, height = 3.0 * mm;
    const QvPtr<QvBrepData> body = MakeTube(0.0, 0.0, radius, height).Make(0);
    // The first three values shrink with the unit, the fourth does not.
    body->TopoContext()->SetCharacteristicValues({1e-5 * mm, 1e-3 * mm, 1e-3 * mm, 1.0});
    // The chord height allowed is eight times the radius, so it can't be what keeps the rim round.
    // The wall must come out within a hundredth all the same.
    const MeshedBody mesh(*body, MeshSettings(0.02 * mm));
    EXPECT_EQ(0, mesh.failures);
    // A ratio is equally strict in both units. In metres the area is about 5e-8, and a plain
    // difference would pass whatever came.
    EXPECT_NEAR(1.0, AreaOf(mesh, 0) / (2.0 * kPi * radius * height), 0.01);
  }
}

// Files round angles, and the ends of such a turn are far apart a long way from the part.
TEST(ClosedFaces, ConesWithoutBoundsGoRound) {
  // A cone cut off between radius 5 and, at height 3, radius 2. Its slant is sqrt(9 + 9), so the
  // wall has pi * (5 + 2) * sqrt(18) and the lids 25 pi + 4 pi. The volume is pi * (25 + 10 + 4),
  // and the centre lies at 3/4 * 57/39 = 57/52.
  const BodyTruth truth =
      Solid(kPi * (29.0 + 7.0 * std::sqrt(18.0)), 39.0 * kPi, {0, 0, 57.0 / 52.0});
  for (const float start : {0.0f, 0.9f, 2.0f}) {
    SCOPED_TRACE(start);
    // Rounded to single precision, the end is not exactly one turn from the start: from 0 it
    // becomes about 6.2831855, some 2e-7 too far.
    const float end = start + 2.0 * kPi;
    QvPtr<QvgCone> cone;
    ASSERT_EQ(kStatusOk, QvgCone::CreateRad(QvgAxis2Placement(), 5.0, -kPi / 4.0,
                                            /*insideOut=*/false, QvOut(cone)));
    // Only the angle gets a range. The cone stays without bounds along its axis, and the rims
    // alone tell where the face ends.
    cone->GetParam()->SetParam(QvgAngleRadParam1d({start, end}), QvgParam1d());
    RingedBody body;
    const int low = body.AddCircle({0, 0, 0}, 5.0, start);
    const int high = body.AddCircle({0, 0, 3}, 2.0, start);
    body.AddFace(cone, {{low, true}, {high, false}});
    body.AddLid({0, 0, 0}, low, /*up=*/false);
    body.AddLid({0, 0, 3}, high, /*up=*/true);
    const MeshedBody mesh(*body.Make(0), MeshSettings(0.01));
    EXPECT_EQ(0, mesh.failures);
    EXPECT_EQ("", MeshFault(truth, mesh.triangles, 0.01));
  }
}

// Zones between level circles, some of which lie on a seam.
TEST(ClosedFaces, ZonesFillTheirSide) {
  QvPtr<QvgTorus> torus;
  ASSERT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), 10.0, 3.0, QvOut(torus)));
  QvPtr<QvgSphere> sphere;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(sphere)));

  // One angle in degrees, the other in radians.
  QvPtr<QvgSphere> mixed;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(mixed)));
  QvgAngleRadParam1d degrees;
  // Makes half a turn count 180, so that u runs in degrees while v stays in radians. Code that
  // takes one unit for both goes wrong here.
  degrees.ConvAngleTo(180.0);
  mixed->GetParam()->SetParam(degrees, QvgAngleRadParam1d({-kPi / 2.0, kPi / 2.0}));

  // The circles of radius 13 and 7 are where the tube crosses the plane z = 0. Both faces use both
  // circles, with the directions exchanged, so one face is the upper half of the ring and the
  // other the lower, each with 60 pi squared.
  RingedBody halves;
  const int outer = halves.AddCircle({0, 0, 0}, 13.0, 1.0);
  const int inner = halves.AddCircle({0, 0, 0}, 7.0, 0.0);
  halves.AddFace(torus, {{outer, true}, {inner, false}});
  halves.AddFace(torus, {{inner, true}, {outer, false}});
  RingedBody balls[2];
  for (RingedBody& ball : balls) {
    const QvgSurface* const surface = &ball == balls ? sphere : mixed;
    // On a ball of radius 5 a zone has 10 pi times its height. The levels -3 and 4 leave 70 pi
    // between them, 10 pi above and 20 pi below. The radii 4 and 3 put the circles on the ball, as
    // 9 + 16 = 25.
    const int low = ball.AddCircle({0, 0, -3}, 4.0, 2.0);
    const int high = ball.AddCircle({0, 0, 4}, 3.0, 0.0);
    ball.AddFace(surface, {{low, true}, {high, false}});
    // A cap has a single rim, and only the direction of that rim tells which side of it is meant:
    // this one is the cap above, the next one the cap below.
    ball.AddFace(surface, {{high, true}});
    ball.AddFace(surface, {{low, false}});
  }
  const BodyTruth round = Solid(100.0 * kPi, 500.0 / 3.0 * kPi, {0, 0, 0});

  const struct {
    const RingedBody& body;
    BodyTruth truth;
    std::vector<double> areas;
  } cases[] = {
      {halves, Solid(120.0 * kPi * kPi, 180.0 * kPi * kPi, {0, 0, 0}),
       {60.0 * kPi * kPi, 60.0 * kPi * kPi}},
      {balls[0], round, {70.0 * kPi, 10.0 * kPi, 20.0 * kPi}},
      {balls[1], round, {70.0 * kPi, 10.0 * kPi, 20.0 * kPi}},
  };
  for (const auto& c : cases) {
    const int count = static_cast<int>(c.areas.size());
    for (int first = 0; first < count; ++first) {
      SCOPED_TRACE(std::to_string(count) + " zones, first " + std::to_string(first));
      const MeshedBody mesh(*c.body.Make(first), MeshSettings(0.02));
      ASSERT_EQ(0, mesh.failures);
      EXPECT_EQ("", MeshFault(c.truth, mesh.triangles, 0.02));
      for (int i = 0; i < count; ++i) {
        // Zones that had taken each other's side would still add up to the whole body, so each is
        // checked by itself. The index undoes the turn that Make gave the faces.
        EXPECT_NEAR(c.areas[(first + i) % count], AreaOf(mesh, i), 0.02 * c.truth.area);
      }
    }
  }
}

// Their rim passes both poles, and jumps there by half a turn.
TEST(ClosedFaces, HalfBallsStandOnTheirAxis) {
  // Half a ball of radius 5 has 50 pi and its lid 25 pi. The volume is 2/3 pi * 125, and the
  // centre lies 3/8 of the radius below the lid.
  const BodyTruth truth = Solid(75.0 * kPi, 250.0 / 3.0 * kPi, {0, 0, -1.875});
  struct HalfBall {
    double start, turn;  // where the rim begins, and how far the ball is turned about its axis
    double chordHeight = 0.02;
  };
  std::vector<HalfBall> halfBalls = {
      {kPi - 0.1, kPi, 0.1},   // just before a pole, behind which the rim lies on the seam
      {0.0007, 1.5 * kPi},     // a hair beside a pole
      {1.2061, 2.91736, 0.5},  // the seam runs close to the rim, which has few points
  };
  Random random;
  for (int i = 0; i < 60; ++i) {
    // For even i the remainder i % 4 is 0 or 2, which turns the ball by 0 or by pi. These are the
    // two turns that bring the seam into the plane of the rim.
    const double start = random(0, 2.0 * kPi);
    // In every other one half the rim lies on the seam.
    halfBalls.push_back({start, i % 2 ? random(0, 2.0 * kPi) : i % 4 * kPi / 2.0});
  }
  int first = 0;
  for (const HalfBall& half : halfBalls) {
    SCOPED_TRACE(testing::Message() << "rim from " << half.start << ", ball turned by "
                                    << half.turn);
    QvPtr<QvgSphere> ball;
    // The axis of the ball lies along x, in the plane of the rim, so the rim meets the poles at
    // its angles 0 and pi. The last vector turns the seam about that axis.
    ASSERT_EQ(kStatusOk,
              QvgSphere::CreateRad({{}, {1, 0, 0}, {0, std::cos(half.turn), std::sin(half.turn)}},
                                   5.0, QvOut(ball)));
    RingedBody body;
    const int rim = body.AddCircle({0, 0, 0}, 5.0, half.start);
    // Taken against its circle the rim bounds the half below z = 0, which the lid then closes from
    // above.
    body.AddFace(ball, {{rim, false}});
    body.AddLid({0, 0, 0}, rim, /*up=*/true);
    // Lid and ball take turns at being the first face.
    first = 1 - first;
    const MeshedBody mesh(*body.Make(first), MeshSettings(half.chordHeight));
    EXPECT_EQ(0, mesh.failures);
    EXPECT_EQ("", MeshFault(truth, mesh.triangles, half.chordHeight));
  }
}

// A surface in two faces: one with holes, and the pieces that fit into them.
TEST(ClosedFaces, HolesLieAnywhere) {
  QvPtr<QvgTorus> torus;
  ASSERT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), 10.0, 3.0, QvOut(torus)));
  QvPtr<QvgBSplineSurface> spline;
  // The spline is made from the ring itself, so the truth of the ring serves for it as well.
  ASSERT_EQ(kStatusOk, torus->MakeQvNurb(nullptr, QvgApproxParameters(), QvOut(spline)));
  QvPtr<QvgSphere> sphere;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(sphere)));
  QvPtr<QvgSurfOfRevolution> turned;
  ASSERT_EQ(kStatusOk, QvgSurfOfRevolution::CreateRad(HalfCircle(5.0), {0, 0, 0}, {0, 0, 1}, 1e-9,
                                                      QvOut(turned)));
  // The same ball as a map of one twice as large, and as radius, angle and height.
  const double half[3][3] = {{0.5, 0, 0}, {0, 0.5, 0}, {0, 0, 0.5}}, nowhere[3] = {};
  QvPtr<QvgSphere> large;
  QvPtr<QvgSurface> mapped;
  // Halved by the map, its radius of 10 becomes the 5 of the ball that it is compared with.
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 10.0, QvOut(large)));
  ASSERT_EQ(kStatusOk,
            QvgTransfoSurface::Create(QvCstPtr<QvgSurface>(large),
                                      new QvgLinearTransfo3d(half, nowhere), QvOut(mapped)));
  QvPtr<QvgSurfOfExtrusion> bowed;
  QvPtr<QvgCylindricalSurface> wound;
  // In the points of this surface x is read as a radius, y as an angle and z as a height. The half
  // circle gives radius and height from pole to pole, and the extrusion along y gives the angle,
  // trimmed to one turn. Latitude is therefore the first parameter and the angle the second, the
  // other way round than on the sphere, and the middles of its holes are written so.
  ASSERT_EQ(kStatusOk, QvgSurfOfExtrusion::Create(HalfCircle(5.0), {0, -1, 0}, QvOut(bowed)));
  ASSERT_EQ(kStatusOk, bowed->Trim({{-kPi / 2.0, 0}, {kPi / 2.0, 2.0 * kPi}}));
  ASSERT_EQ(kStatusOk,
            QvgCylindricalSurface::Create(QvgAxis2Placement(), QvCstPtr<QvgSurface>(bowed), 1e-6,
                                          QvOut(wound)));
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 5.0, QvOut(cylinder)));
  const BodyTruth tube = Solid(130.0 * kPi, 200.0 * kPi, {0, 0, 4});
  const BodyTruth ring = Solid(120.0 * kPi * kPi, 180.0 * kPi * kPi, {0, 0, 0});
  const BodyTruth ball = Solid(100.0 * kPi, 500.0 / 3.0 * kPi, {0, 0, 0});
  // How a hole lies to the seam at 0 follows from its half width of 0.3: with its middle at 0.31
  // it stays 0.01 away, at 0.3 it touches, and at 0.299 it reaches 0.001 over.
  const struct {
    const char* what;
    const BodyTruth& truth;
    const QvgSurface* surface;
    std::vector<QvgVector2d> middles;  // of holes 0.3 wide and 0.5 high, from the middle
  } cases[] = {
      {"inside", ring, torus, {{3, 3}}},
      {"beside the seam", ring, torus, {{0.31, 3}}},
      {"touching the seam", ring, torus, {{0.3, 3}}},
      {"touching the other seam", ring, torus, {{3, 0.5}}},
      {"over the seam", ring, torus, {{0, 3}}},
      {"a little over the seam", ring, torus, {{0.299, 3}}},
      {"over the other seam", ring, torus, {{3, 0.1}}},
      {"over the corner", ring, torus, {{0, 0}}},
      {"over the corner, askew", ring, torus, {{0.1, 0.22}}},
      {"two over one seam", ring, torus, {{0, 2}, {0.1, 4}}},
      {"one over each seam", ring, torus, {{0, 2}, {2, 0}}},
      {"a spline: inside", ring, spline, {{3, 3}}},
      {"a spline: over the seam", ring, spline, {{0, 3}}},
      {"a spline: over the corner", ring, spline, {{0, 0}}},
      {"a ball: inside", ball, sphere, {{3, 0.2}}},
      {"a ball: over the seam", ball, sphere, {{0, 0.2}}},
      {"a turned half circle: inside", ball, turned, {{3, 0.2}}},
      {"a mapped ball: inside", ball, mapped, {{3, 0.2}}},
      {"a mapped ball, pierced", ball, mapped, {{1, 0.2}, {1 + kPi, -0.2}}},
      {"a ball in cylindrical coordinates, pierced", ball, wound, {{0.2, 1}, {-0.2, 1 + kPi}}},
      {"a tube: over the seam", tube, cylinder, {{0, 3}}},
      {"a tube: two over the seam", tube, cylinder, {{0.1, 2}, {-0.2, 5}}},
      {"a tube: hardly over the seam", tube, cylinder, {{0.29, 3}}},
  };
  for (const auto& c : cases) {
    // On a ring or a ball this lets each piece and the large face come first. On a tube the lids
    // were added before them, so the round begins with the lids.
    for (unsigned int first = 0; first <= c.middles.size(); ++first) {
      SCOPED_TRACE(std::string(c.what) + ", first face " + std::to_string(first));
      RingedBody body;
      std::vector<RingedBody::Side> holes;
      for (const QvgVector2d& middle : c.middles) {
        // One outline serves twice: against its direction as a hole in the large face, and along
        // it as the rim of the piece that fills the hole.
        holes.push_back({body.AddOutline(*c.surface, middle, {0.3, 0.5}), false});
      }
      std::vector<RingedBody::Side> sides = holes;
      if (c.surface == cylinder) {
        const int low = body.AddCircle({0, 0, 0}, 5.0, 1.0);
        const int high = body.AddCircle({0, 0, 8}, 5.0, 0.0);
        sides.insert(sides.end(), {{low, true}, {high, false}});
        body.AddLid({0, 0, 0}, low, /*up=*/false);
        body.AddLid({0, 0, 8}, high, /*up=*/true);
      }
      // The pieces come before the large face, which has to be added last: the index worked out
      // below counts on that.
      for (const RingedBody::Side& hole : holes) body.AddFace(c.surface, {{hole.edge, true}});
      body.AddFace(c.surface, sides);
      const MeshedBody mesh(*body.Make(first), MeshSettings(0.1));
      ASSERT_EQ(0, mesh.failures);
      EXPECT_EQ("", MeshFault(c.truth, mesh.triangles, 0.1));
      const int faces = static_cast<int>(mesh.records->GetNumberOfTessData());
      // The large face was added at faces - 1, and Make moved it down by first. With two faces and
      // first = 1 that is (1 + 2 - 1) % 2 = 0.
      const int main = (faces - 1 + faces - static_cast<int>(first)) % faces;
      const double lids = c.surface == cylinder ? 50.0 * kPi : 0.0;
      // The total would also be right if a piece and the large face had changed sides. Holes are
      // small: two of them take about 24 of the 314 that a ball has, so the right side keeps more
      // than nine tenths.
      EXPECT_GT(AreaOf(mesh, main), 0.9 * (c.truth.area - lids));
    }
  }
}

// Far from its only hole, too, where no outline tells how finely.
TEST(ClosedFaces, RingsWithAHoleAreRoundAllOver) {
  QvPtr<QvgCircle> centre, outermost;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(QvgAxis2Placement(), 10.0, QvOut(centre)));
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(QvgAxis2Placement(), 13.0, QvOut(outermost)));
  // The outermost circle lies 3 outside the centre line, so this is a pipe of radius 3 bent into a
  // ring and closed both ways.
  const QvPtr<QvgSurface> pipe = new QvgBlendProeNeu(QvCstPtr<QvgCurve>(outermost),
                                                     QvCstPtr<QvgCurve>(centre), nullptr);
  RingedBody body;
  body.AddFace(pipe, {{body.AddOutline(*pipe, {3, 3}, {0.3, 0.5}), false}});
  const MeshedBody mesh(*body.Make(), MeshSettings(0.03));
  ASSERT_EQ(0, mesh.failures);
  double steepest = 0.0;  // between a triangle and the pipe below it, in radians
  for (const auto& t : mesh.triangles) {
    const QvgVector3d middle = (t[0] + t[1] + t[2]) / 3.0;
    // The level direction from the axis of the ring to the triangle. Ten times this is the nearest
    // point of the centre line, and the way from there to the middle of the triangle leads
    // straight out of the pipe.
    QvgVector3d way(middle.x, middle.y, 0.0);
    way.normalize();
    QvgVector3d outwards = middle - 10.0 * way, normal = (t[1] - t[0]) * (t[2] - t[0]);
    outwards.normalize();
    normal.normalize();
    // The sign is dropped, as this test asks for the tilt and not for which side of a triangle is
    // its front.
    steepest = std::max(steepest, QvgMath::ACos(std::fabs(normal.dot(outwards))));
  }
  // On a circle of radius 3 a chord height of 0.03 belongs to an arc of acos(0.99), about 0.14, to
  // each side of its middle, so a fine enough mesh stays below 0.2.
  EXPECT_LT(steepest, 0.2);
}

// Triangles that join holes far apart would bar the way of the outlines between them, which are
// then cut again and again, until the face is given up.
TEST(ClosedFaces, PipesFullOfHolesHaveFewTriangles) {
  constexpr int kHoles = 500;
  constexpr double kHeight = 3.0 * kHoles;
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 1.0, QvOut(cylinder)));
  QvPtr<QvgCone> cone;
  // Over the height of 1500 this cone widens from 1 to only about 1.015. It is nearly the
  // cylinder, but a surface of another type.
  ASSERT_EQ(kStatusOk, QvgCone::CreateRad(QvgAxis2Placement(), 1.0, 1e-5, /*insideOut=*/false,
                                          QvOut(cone)));
  for (const QvPtr<QvgSurface>& surface : {QvPtr<QvgSurface>(cylinder), QvPtr<QvgSurface>(cone)}) {
    QvgVector3d top;
    // The upper rim needs the radius that the surface has at that height. At u = 0 this is the x
    // of the point.
    ASSERT_EQ(kStatusOk, surface->EvaluatePoint({0, kHeight}, top));
    RingedBody body;
    std::vector<RingedBody::Side> sides = {{body.AddCircle({0, 0, 0}, 1.0, 0.0), true},
                                           {body.AddCircle({0, 0, kHeight}, top.x, 0.0), false}};
    for (int i = 0; i < kHoles; ++i) {
      // Each hole reaches 2 to either side of u = pi and 1 up and down. That leaves 1 between
      // neighbours and about 1.14 to the seam, and takes an area of 2 pi.
      sides.push_back({body.AddOutline(*surface, {kPi, 3.0 * i + 1.5}, {2.0, 1.0}), false});
    }
    body.AddFace(surface, sides);
    const MeshedBody mesh(*body.Make(), MeshSettings(0.02));
    EXPECT_EQ(0, mesh.failures);
    // A wall of 3000 pi less 500 holes of 2 pi each leaves 2000 pi. The allowance of 15 pi has to
    // cover the greater width of the cone, too.
    EXPECT_NEAR(2.0 * kPi * kHeight - 2.0 * kPi * kHoles, mesh.Area(), 0.01 * kPi * kHeight);
    // A hundred triangles for each hole, or 50000: the bound grows with the number of holes and
    // not with its square.
    EXPECT_LT(mesh.triangles.size(), 100u * kHoles);
  }
}

// The chord height follows from the box of the edges, which may be those of a dimple alone, or a
// single point.  A lens is as small as they are, though.
TEST(ClosedFaces, TheBoxHoldsWholeBalls) {
  QvPtr<QvgSphere> sphere;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(sphere)));
  // A whole ball fills a box of 10 by 10 by 10, whose diagonal is 10 sqrt(3). The lens reaches
  // 0.02 in u and v, which is about 0.1 on the ball, so its diagonal is about sqrt(0.2 * 0.2 + 0.2
  // * 0.2), or 0.28.
  const struct {
    const char* what;
    bool hasLens, hasBall, hasCurve;
    double size;
  } cases[] = {{"a ball with a dimple", true, true, true, 10.0 * std::sqrt(3.0)},
               {"a lens", true, false, true, 0.28},
               {"a ball with a vertex", false, true, false, 10.0 * std::sqrt(3.0)}};
  for (const auto& c : cases) {
    RingedBody ringed;
    const int dimple = ringed.AddOutline(*sphere, {3, 0.2}, {0.02, 0.02});
    // Along the outline the face is the small piece inside it, against it the rest of the ball.
    if (c.hasLens) ringed.AddFace(sphere, {{dimple, true}});
    if (c.hasBall) ringed.AddFace(sphere, {{dimple, false}});
    const QvPtr<QvBrepData> body = ringed.Make();
    // Without its curve the edge tells no more than its vertex. The box of the edges is then a
    // single point, and the size has to come from the face.
    if (!c.hasCurve) body->GetFace(0)->Loops()[0]->CoEdges()[0]->Edge()->SetCurve(nullptr);
    QvgBoundingBox box;
    body->CalculateBoundingBox(box, /*edgesSuffice=*/true);
    EXPECT_NEAR(c.size, box.Diagonal().length(), 0.1) << c.what;
  }
}

// How long a cylinder is said to be tells nothing about the part.
TEST(ClosedFaces, TheBoxHoldsNoEndlessSurface) {
  QvPtr<QvgCylinder> pipe;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 1.0, QvOut(pipe)));
  ASSERT_EQ(kStatusOk, pipe->Trim({{0, -2500}, {2.0 * kPi, 2500}}));
  // An arc of 5 radians is less than a turn, so the patch has four sides and no seam. It does pass
  // the angles 0, pi/2, pi and 3 pi/2, so its box is 2 by 2 by 4, with a diagonal of sqrt(24).
  const QvPtr<QvBrepData> body = MakePatch(*pipe, {{0, 0}, {5, 4}}, /*hasSeams=*/false);
  // With its part untold, only the edges say how high the face is. The surface claims a height of
  // 5000.
  body->GetFace(0)->SetUVDomain(QvgDomain());
  QvgBoundingBox box;
  body->CalculateBoundingBox(box, /*edgesSuffice=*/true);
  EXPECT_NEAR(std::sqrt(24.0), box.Diagonal().length(), 0.1);
}

// Between two lines of a cone that meet at its tip, and an arc of more than half a turn.
TEST(ClosedFaces, ALoopTurnsAboutATipTheLongWay) {
  QvPtr<QvgCone> cone;
  ASSERT_EQ(kStatusOk, QvgCone::CreateRad(QvgAxis2Placement(), 5.0, kPi / 4.0, /*insideOut=*/false,
                                          QvOut(cone)));
  const QvPtr<QvVertex> tip = new QvUniqueVertex({0, 0, -5}, 1e-6);
  for (const double width : {3.5, 5.0, 6.0}) {
    // Nine runs are three places times three first sides: first / 3 puts the start at 0.1, 2.1 or
    // 4.1, and the remainder picks the side with which the loop begins.
    for (int first = 0; first < 9; ++first) {
      const double from = 0.1 + first / 3 * 2.0;
      SCOPED_TRACE(testing::Message() << width << " from " << from << ", first side " << first % 3);
      const auto at = [](double u) { return QvgVector3d(5 * std::cos(u), 5 * std::sin(u), 0); };
      const QvPtr<QvVertex> start = new QvUniqueVertex(at(from), 1e-6);
      const QvPtr<QvVertex> end = new QvUniqueVertex(at(from + width), 1e-6);
      const auto line = [&](const QvPtr<QvVertex>& rim) -> QvPtr<QvEdge> {
        const QvgVector3d way = rim->Point3d() - tip->Point3d();
        const QvgInterval whole(0, way.length());
        return new QvEdge(tip, rim, QvgLine::Create(tip->Point3d(), way, whole, 3), whole, 0.0);
      };
      QvgAxis2Placement place;
      QvPtr<QvgCircle> arc;
      // The angle of this circle counts from the start of the arc, so the edge has the interval
      // from 0 to width wherever it lies.
      place.Init({0, 0, 0}, at(from), {0, 0, 1}, /*fromZ=*/true);
      ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(place, 5.0, QvOut(arc)));
      // From the tip to the end of the arc, back along the arc to its start, and from there to the
      // tip. Both lines are stored from the tip outwards, so the last one is run against its edge.
      const std::pair<QvPtr<QvEdge>, QvSense> sides[] = {
          {line(end), QvSense::kSame},
          {new QvEdge(start, end, arc, {0, width}, 0.0), QvSense::kOpposite},
          {line(start), QvSense::kOpposite}};
      const QvPtr<QvLoop> loop = new QvLoop(QvSense::kSame);
      for (int i = 0; i < 3; ++i) {
        const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
        coEdge->SetEdge(sides[(first + i) % 3].first);
        coEdge->SetOrientationWithLoop(sides[(first + i) % 3].second);
        loop->AddCoEdge(coEdge);
      }
      const QvPtr<QvFace> face = new QvFace(cone, 0, QvgDomain(), 0.0);
      face->AddLoop(loop);
      QvPtr<QvBrepData> body;
      ASSERT_EQ(kStatusOk,
                QvBrepData::CreateFromFace(face, QvSense::kSame, nullptr, 0, QvOut(body)));
      const MeshedBody mesh(*body, MeshSettings(0.05));
      ASSERT_EQ(0, mesh.failures);
      // The lines are 5 sqrt(2) long, which gives 12.5 sqrt(2), about 17.7, for each radian. The
      // short way round, a width of 3.5 would become 2.78 and the area about 12.7 too small,
      // against the 1.75 allowed.
      EXPECT_NEAR(12.5 * std::sqrt(2) * width, mesh.Area(), 0.5 * width);
    }
  }
}

// Three edges without UV curves, two of which meet at a pole: that lies on the line of either.
TEST(ClosedFaces, EdgesLeaveAPoleAlongTheirOwnLines) {
  QvPtr<QvgSphere> sphere;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(sphere)));
  const QvPtr<QvVertex> pole = new QvUniqueVertex({0, 0, -5}, 1e-6);
  const QvPtr<QvVertex> left = new QvUniqueVertex({5 * std::cos(1), 5 * std::sin(1), 0}, 1e-6);
  const QvPtr<QvVertex> right = new QvUniqueVertex({5 * std::cos(2), 5 * std::sin(2), 0}, 1e-6);
  // The loop leaves the pole on the line u = 2, goes back along the equator from 2 to 1 and
  // returns on the line u = 1. Both lines are stored from the pole upwards.
  const struct {
    double line;
    bool isU;
    QvgInterval interval;
    QvPtr<QvVertex> start, end;
    QvSense sense;
  } sides[] = {{2, true, {-kPi / 2, 0}, pole, right, QvSense::kSame},
               {0, false, {1, 2}, left, right, QvSense::kOpposite},
               {1, true, {-kPi / 2, 0}, pole, left, QvSense::kOpposite}};
  for (const bool isOuterLoopFirst : {false, true}) {
    for (int first = 0; first < 3; ++first) {
      SCOPED_TRACE(testing::Message() << isOuterLoopFirst << ", first side " << first);
      const QvPtr<QvLoop> loop = new QvLoop(QvSense::kSame);
      for (int i = 0; i < 3; ++i) {
        const auto& side = sides[(first + i) % 3];
        QvPtr<QvgCurve> curve;
        ASSERT_EQ(kStatusOk, sphere->CreateIso(side.line, 1e-9, side.isU, QvOut(curve)));
        const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
        coEdge->SetEdge(new QvEdge(side.start, side.end, curve, side.interval, 0.0));
        coEdge->SetOrientationWithLoop(side.sense);
        loop->AddCoEdge(coEdge);
      }
      const QvPtr<QvFace> face = new QvFace(sphere, 0, QvgDomain(), 0.0);
      face->AddLoop(loop);
      QvPtr<QvBrepData> body;
      ASSERT_EQ(kStatusOk,
                QvBrepData::CreateFromFace(face, QvSense::kSame, nullptr, 0, QvOut(body)));
      body->TopoContext()->SetOuterLoopFirstLoop(isOuterLoopFirst);
      const MeshedBody mesh(*body, MeshSettings(0.05));
      ASSERT_EQ(0, mesh.failures);
      // One radian between pole and equator has 25 * 1 * (0 + 1).
      EXPECT_NEAR(25.0, mesh.Area(), 0.5);
      // At a pole each u is the same point, so the stripes have to take it from the line they
      // belong to: 2 where the loop leaves and 1 where it returns. A u outside 1 to 2 would pull
      // the face out to a place where it has no edge.
      for (const QvPtr<QvStripe>& stripe : (*mesh.records)[0]->Loops()[0].Stripes()) {
        for (const QvPoint2dTess& uv : stripe->Points2d()) {
          EXPECT_NEAR(1.5, uv.u, 0.5 + 1e-6) << "at v = " << uv.v;
        }
      }
    }
  }
}

// Faces tell which part of their surface they are.  It may begin anywhere, and files that put outer
// loops first need not tell how these run.
TEST(ClosedFaces, PartsOfSurfacesMayBeginAnywhere) {
  constexpr double kQuarter = kPi / 2.0;
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(ball)));
  QvPtr<QvgTorus> ring;
  ASSERT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), 5.0, 1.0, QvOut(ring)));
  // It needs vertices between its rows of points, one of which lies on the seam: in single precision
  // that is a hair before its surface.
  QvPtr<QvgTorus> fat;
  ASSERT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), 1.0, 3.0, QvOut(fat)));
  // The range of v begins at -0.1, so the patch from -0.7 to 0.5 below crosses its seam.
  fat->GetParam()->SetParam(QvgAngleRadParam1d(), QvgAngleRadParam1d({-0.1, 2.0 * kPi - 0.1}));
  // It meets its axis half way round the tube.
  QvPtr<QvgTorus> bud;
  // Its distance from the axis is 1 + 2 cos v, which is 0 at v = 4 pi / 3. There the half tip
  // below ends, in a point.
  ASSERT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), 1.0, 2.0, QvOut(bud)));
  QvPtr<QvgCylinder> pipe;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 5.0, QvOut(pipe)));
  // On a ball the area is the radius squared times the width times the difference of the sines. On
  // a ring it is r * width * (R * height + r * the difference of the sines): the wide tube, with R
  // = 1 and r = 3, has 3 * 2 * (1.2 + 3 * (sin 0.5 + sin 0.7)).
  const struct {
    const char* what;
    const QvgSurface& surface;
    QvgVector2d start, size;
    double area;
  } cases[] = {
      {"an eighth of a ball", *ball, {1, 0}, {kQuarter, kQuarter}, 12.5 * kPi},
      {"half a ball", *ball, {1, -kQuarter}, {2.0 * kPi, kQuarter}, 50.0 * kPi},
      {"most of a ball", *ball, {6, -kQuarter}, {5, kPi}, 250.0},
      {"most of a pipe", *pipe, {3, 0}, {4.2, 4}, 84.0},
      {"an elbow", *ring, {0, kQuarter}, {kQuarter, 2.0 * kPi}, 5.0 * kPi * kPi},
      {"the outside of a ring", *ring, {5, -kQuarter}, {2.0 * kPi, kPi}, (10.0 * kPi + 4.0) * kPi},
      {"a patch over both seams", *ring, {5, 5}, {2, 2}, 20.0 + 2.0 * (std::sin(7) - std::sin(5))},
      {"most of a belt over both seams", *ring, {2.4, -0.2}, {3.5, 0.6},
       10.5 + 3.5 * (std::sin(0.4) + std::sin(0.2))},
      {"a patch over one seam, up to the other", *ring, {5, 2.0 * kPi - 2}, {2, 2},
       20.0 + 2.0 * std::sin(2)},
      {"a patch over the seam of a wide tube", *fat, {1, -0.7}, {2, 1.2},
       7.2 + 18.0 * (std::sin(0.5) + std::sin(0.7))},
      {"half a tip", *bud, {kQuarter, kPi}, {kPi, kPi / 3.0},
       2.0 * kPi * (std::sqrt(3) - kPi / 3.0)},
  };
  for (const auto& c : cases) {
    // The same part in four ways: with its seams left out or given as edges, with the sense of the
    // loop told or open, and with the first loop promised as the outer one or not.
    const struct {
      const char* what;
      bool hasSeams, hasSenses, isOuterLoopFirst;
    } ways[] = {{"", false, true, false},
                {" with seams", true, true, false},
                {" without senses", true, false, false},
                {" without senses, its outer loop first", true, false, true}};
    for (const auto& way : ways) {
      SCOPED_TRACE(std::string(c.what) + way.what);
      const QvPtr<QvBrepData> body =
          MakePatch(c.surface, {c.start, c.start + c.size}, way.hasSeams);
      body->TopoContext()->SetOuterLoopFirstLoop(way.isOuterLoopFirst);
      const QvPtr<QvLoop> loop = body->GetFace(0)->Loops()[0];
      if (!way.hasSenses) loop->SetOrientationWithSurface(QvSense::kUnknown);
      const MeshedBody mesh(*body, MeshSettings(0.01));
      EXPECT_EQ(0, mesh.failures);
      EXPECT_NEAR(c.area, mesh.Area(), 0.01 * c.area);
      // Where the sense was open the mesh has to write the one it found into the loop. It is the
      // ordinary one, since MakePatch runs its sides counterclockwise.
      EXPECT_EQ(QvSense::kSame, loop->OrientationWithSurface()) << "neighbours follow it";
    }
  }
}

// The bounds of an endless surface are numbers, too.
TEST(ClosedFaces, LongPipesReachBeyondEndlessBounds) {
  QvPtr<QvgCylinder> pipe;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 50.0, QvOut(pipe)));
  // A full turn over the whole length, and half a turn over the last thousand at one end, which
  // lies far out as a whole.
  const QvgDomain parts[] = {{{0, -15000}, {2.0 * kPi, 15000}}, {{1, 14000}, {1 + kPi, 15000}}};
  for (const QvgDomain& part : parts) {
    const QvPtr<QvBrepData> body = MakePatch(*pipe, part, /*hasSeams=*/true, /*hasUVCurves=*/true);
    // Now only edges and UV curves tell how far the face reaches, and the domain of the surface
    // must not cut it short.
    body->GetFace(0)->SetUVDomain(QvgDomain());
    const MeshedBody mesh(*body, MeshSettings(0.5));
    const double area = 50.0 * part.Diagonal().x * part.Diagonal().y;
    EXPECT_NEAR(area, mesh.Area(), 0.02 * area) << "from " << part.Min().y;
  }
}

// Where senses are open and no outer loop is named, the part that a face tells says on which side
// of its loops it lies.
TEST(ClosedFaces, ToldPartsMayBeStoredTheOtherWayRound) {
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(ball)));
  QvPtr<QvgTorus> ring;
  ASSERT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), 5.0, 1.0, QvOut(ring)));
  const auto areaOnBall = [](double width, double from, double to) {
    return 25.0 * width * (std::sin(to) - std::sin(from));
  };
  const struct {
    const char* what;
    const QvgSurface& surface;
    QvgDomain part, hole;
    double area;
  } cases[] = {
      {"a patch of a ring", *ring, {{1, 1}, {2, 2}}, {}, 5.0 + std::sin(2) - std::sin(1)},
      {"over both seams", *ring, {{5, 5}, {7, 7}}, {}, 20.0 + 2.0 * (std::sin(7) - std::sin(5))},
      {"a slice of a ball", *ball, {{1, -kPi / 2.0}, {2, kPi / 2.0}}, {}, 50.0},
      {"over a seam, with a hole", *ball, {{5, 0.2}, {7, 1}}, {{6, 0.4}, {6.6, 0.8}},
       areaOnBall(2.0, 0.2, 1) - areaOnBall(0.6, 0.4, 0.8)},
  };
  for (const auto& c : cases) {
    for (const bool hasUVCurves : {false, true}) {
      SCOPED_TRACE(std::string(c.what) + (hasUVCurves ? " with UV curves" : ""));
      const auto makePatch = [&](const QvgDomain& part) {
        return MakePatch(c.surface, part, /*hasSeams=*/true, hasUVCurves);
      };
      const QvPtr<QvBrepData> body = makePatch(c.part);
      const QvPtr<QvFace> face = body->GetFace(0);
      const QvPtr<QvLoop> outline = new QvLoop;
      const QvSArray<QvPtr<QvCoEdge>> sides = face->Loops()[0]->CoEdges();
      // Reversed order and reversed senses, those of the UV curves too, make the same outline run
      // clockwise. It goes into a loop made without a sense, so only the part told by the face
      // shows on which side it lies.
      for (int i = static_cast<int>(sides.GetSize()) - 1; i >= 0; --i) {
        sides[i]->SetOrientationWithLoop(Opposite(sides[i]->OrientationWithLoop()));
        sides[i]->SetOrientationUVWithLoop(Opposite(sides[i]->OrientationUVWithLoop()));
        outline->AddCoEdge(sides[i]);
      }
      face->SetLoopAt(0, outline);
      if (c.hole.IsValid()) {
        // Taken from a patch of its own the hole runs counterclockwise, which is the reverse of
        // what holes do in a face on the left of its loops. It is put in front, so that the first
        // loop is not the outer one.
        const QvPtr<QvLoop> hole = makePatch(c.hole)->GetFace(0)->Loops()[0];
        hole->SetOrientationWithSurface(QvSense::kUnknown);
        face->SetLoopAt(0, hole);
        face->AddLoop(outline);
      }
      body->TopoContext()->SetOuterLoopFirstLoop(false);
      const MeshedBody mesh(*body, MeshSettings(0.01));
      EXPECT_EQ(0, mesh.failures);
      // The side to the left of a clockwise outline is the rest of the surface, so the area shows
      // which side was taken.
      EXPECT_NEAR(c.area, mesh.Area(), 0.01 * c.area);
      // Hole and outline are both reversed, so each has to get kOpposite.
      for (const QvPtr<QvLoop>& loop : face->Loops()) {
        EXPECT_EQ(QvSense::kOpposite, loop->OrientationWithSurface()) << "neighbours follow it";
      }
    }
  }
}

// UV curves may lie turns away from the surface's own domain, and their seam anywhere in it.
TEST(ClosedFaces, BallsWithUVCurvesBeginAnywhere) {
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(ball)));
  // With a seam at 0 these begin on it, half way round, a turn away, and at places in between: 15
  // is about 2.4 turns beyond it and -8 about 1.3 turns before it.
  for (const double start : {0.0, 0.5 * kPi, -kPi, 2.0 * kPi, 15.0, -8.0}) {
    const struct {
      bool tellsDomain, hasSenses;
    } ways[] = {{true, true}, {false, true}, {true, false}};
    for (const auto& way : ways) {
      SCOPED_TRACE(testing::Message() << "from " << start << ", domain told: " << way.tellsDomain
                                      << ", sense told: " << way.hasSenses);
      const QvPtr<QvBrepData> body =
          MakePatch(*ball, {{start, -kPi / 2.0}, {start + 2.0 * kPi, kPi / 2.0}},
                    /*hasSeams=*/true, /*hasUVCurves=*/true);
      // Without the domain the UV curves alone tell where the ball begins.
      if (!way.tellsDomain) body->GetFace(0)->SetUVDomain(QvgDomain());
      if (!way.hasSenses) {
        // With the sense open, the context promises instead that the first loop is the outer one.
        // It is the only loop of this face.
        body->TopoContext()->SetOuterLoopFirstLoop(true);
        body->GetFace(0)->Loops()[0]->SetOrientationWithSurface(QvSense::kUnknown);
      }
      const MeshedBody mesh(*body, MeshSettings(0.02));
      EXPECT_EQ(0, mesh.failures);
      EXPECT_EQ("", MeshFault(Solid(100.0 * kPi, 500.0 / 3.0 * kPi, {0, 0, 0}), mesh.triangles,
                              0.02));
    }
  }
}

// Both sides of a seam are one, wherever the surface begins, and however far away its UV curves
// lie: in single precision they differ.
TEST(ClosedFaces, GroovesWithUVCurvesBeginAnywhere) {
  // A ring with the radii 5 and 1 has 2 pi * (5 * 2 + sin 3 - sin 1) between v = 1 and v = 3.
  const double area = 2.0 * kPi * (10.0 + std::sin(3) - std::sin(1));
  for (const double start : {1.3, 2.7, -2.5, -3.1, -5.8, -6.3}) {
    QvPtr<QvgTorus> ring;
    ASSERT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), 5.0, 1.0, QvOut(ring)));
    // The seam of the ring moves to start, and the patch begins there as well, but up to two whole
    // turns away. Its left and right sides are thus one line in space at two values of u, neither
    // of which need lie in the range of the surface.
    ring->GetParam()->SetParam(QvgAngleRadParam1d({start, start + 2.0 * kPi}),
                               QvgAngleRadParam1d());
    for (int turns = -2; turns <= 2; ++turns) {
      const double from = start + 2.0 * kPi * turns;
      for (int first = 0; first < 4; ++first) {
        SCOPED_TRACE(testing::Message() << "from " << start << ", " << turns
                                        << " turns away, first side " << first);
        const QvPtr<QvBrepData> body = MakePatch(*ring, {{from, 1}, {from + 2.0 * kPi, 3}},
                                                 /*hasSeams=*/true, /*hasUVCurves=*/true);
        body->TopoContext()->SetOuterLoopFirstLoop(true);
        const QvPtr<QvLoop> sides = body->GetFace(0)->Loops()[0], loop = new QvLoop;
        // The loop begins with another side each time, while the order round it stays.
        for (int i = 0; i < 4; ++i) loop->AddCoEdge(sides->CoEdges()[(first + i) % 4]);
        body->GetFace(0)->SetLoopAt(0, loop);
        const MeshedBody mesh(*body, MeshSettings(0.02));
        EXPECT_EQ(0, mesh.failures);
        EXPECT_NEAR(area, mesh.Area(), 0.02 * area);
      }
    }
  }
}

// An elbow is cut open by an edge that its loop runs along twice.  Each UV curve misses the ends of
// that edge in its own way, and yet the loop comes back to the same corners.
TEST(ClosedFaces, ElbowsAreCutOpenAnywhere) {
  constexpr double kTolerance = 1e-3;
  const double area = 5.0 * kPi * kPi;
  QvPtr<QvgTorus> ring;
  ASSERT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), 5.0, 1.0, QvOut(ring)));
  Random random;
  for (const double cut : {0.0, 1.0, 5.0}) {
    // Eight combinations, the four first sides forwards and then backwards, come five times each,
    // with new random shifts every time.
    for (int i = 0; i < 40; ++i) {
      const int first = i % 4;
      const bool isBackwards = i % 8 > 3;
      SCOPED_TRACE(testing::Message() << "cut at " << cut << ", first side " << first
                                      << (isBackwards ? ", backwards" : ""));
      // This part goes round in v, so the seam runs along u: it is coedge 0 and again coedge 2,
      // while 1 and 3 are the two rims.
      const QvPtr<QvBrepData> body = MakePatch(*ring, {{0, cut}, {kPi / 2.0, cut + 2.0 * kPi}},
                                               /*hasSeams=*/true, /*hasUVCurves=*/true);
      body->TopoContext()->SetOuterLoopFirstLoop(true);
      body->TopoContext()->SetTolerance(kTolerance);
      const QvPtr<QvLoop> sides = body->GetFace(0)->Loops()[0];
      const QvPtr<QvCoEdge> seam = sides->CoEdges()[0];
      // MakePatch gives each rim a vertex of its own. Here the rim at u = pi / 2 takes the end of
      // the cut and the one at u = 0 its start, so the loop comes back to the same two vertices.
      for (const int rim : {1, 3}) {
        const QvPtr<QvVertex> corner = rim == 1 ? seam->End() : seam->Start();
        sides->CoEdges()[rim]->SetStart(corner);
        sides->CoEdges()[rim]->SetEnd(corner);
      }
      const QvPtr<QvLoop> loop = new QvLoop(isBackwards ? QvSense::kOpposite : QvSense::kSame);
      for (int k = 0; k < 4; ++k) {
        // Backwards the index goes down from first: for first = 1 the sides are 1, 0, 3, 2.
        const QvPtr<QvCoEdge> side = sides->CoEdges()[(first + (isBackwards ? 4 - k : k)) % 4];
        // The shift in v is up to 0.6 of the tolerance and that in u up to 0.1, because a radian
        // of u is as much as 5 + 1 long and one of v only 1. In space neither moves a curve by
        // more than 0.6 of the tolerance.
        const QvgVector3d beside(random(-0.1, 0.1) * kTolerance, random(-0.6, 0.6) * kTolerance, 0);
        // The placement keeps the usual axes, so the curve is only shifted by its origin.
        side->CurveUV()->Transform({beside, {0, 0, 1}, {1, 0, 0}}, nullptr);
        if (isBackwards) {
          // The order alone does not turn a loop round: each side has to be run from its other
          // end, too. The loop was made with kOpposite to match.
          side->SetOrientationWithLoop(Opposite(side->OrientationWithLoop()));
          side->SetOrientationUVWithLoop(Opposite(side->OrientationUVWithLoop()));
        }
        loop->AddCoEdge(side);
      }
      body->GetFace(0)->SetLoopAt(0, loop);
      const MeshedBody mesh(*body, MeshSettings(0.02));
      EXPECT_EQ(0, mesh.failures);
      EXPECT_NEAR(area, mesh.Area(), 0.02 * area);
    }
  }
}

// Each UV curve of a loop may begin in the surface's first turn, wherever the one before it ends.
TEST(ClosedFaces, UVCurvesMayLieTurnsApart) {
  QvPtr<QvgTorus> ring;
  ASSERT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), 5.0, 1.0, QvOut(ring)));
  QvPtr<QvgCylinder> pipe;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 5.0, QvOut(pipe)));
  // On the pipe the area is 5 times width times height; on the ring it is 2 * (5 * 2 + sin 7 - sin
  // 5).
  const struct {
    const char* what;
    const QvgSurface& surface;
    QvgDomain part;
    double area;
  } cases[] = {
      {"a part of a pipe", *pipe, {{5, 0}, {7, 4}}, 40.0},
      {"most of a pipe", *pipe, {{3, 0}, {7.2, 4}}, 84.0},
      {"a patch of a ring", *ring, {{5, 5}, {7, 7}}, 20.0 + 2.0 * (std::sin(7) - std::sin(5))},
  };
  for (const auto& c : cases) {
    for (const bool isOuterLoopFirst : {false, true}) {
      for (int first = 0; first < 4; ++first) {
        SCOPED_TRACE(testing::Message() << c.what << ", first side " << first
                                        << (isOuterLoopFirst ? ", its outer loop first" : ""));
        const QvPtr<QvBrepData> body =
            MakePatch(c.surface, c.part, /*hasSeams=*/true, /*hasUVCurves=*/true);
        body->TopoContext()->SetOuterLoopFirstLoop(isOuterLoopFirst);
        const QvPtr<QvLoop> sides = body->GetFace(0)->Loops()[0], loop = new QvLoop;
        for (int i = 0; i < 4; ++i) {
          const QvPtr<QvCoEdge> side = sides->CoEdges()[(first + i) % 4];
          QvgVector3d start, back;
          const QvgInterval interval = side->CurveUV()->GetInterval();
          // The place asked for is the start of the curve itself. The sides above and on the left
          // are run backwards, so there it is where the loop leaves them.
          side->CurveUV()->EvaluatePoint(interval.Min(), 1e-9, /*onExtension=*/false, start);
          // Takes off whole turns until the curve begins in the first one. On the part from 5 to 7
          // the lower side stays and ends at u = 7, while the right side, which lies at 7, goes to
          // 7 - 2 pi, about 0.72. In UV the two no longer meet.
          for (const int axis : {0, 1}) {
            // The height of a pipe does not repeat, so it may not be shifted.
            if (!c.surface.IsClosed(/*inU=*/axis == 0)) continue;
            back[axis] = -2.0 * kPi * std::floor(start[axis] / (2.0 * kPi));
          }
          side->CurveUV()->Transform({back, {0, 0, 1}, {1, 0, 0}}, nullptr);
          loop->AddCoEdge(side);
        }
        body->GetFace(0)->SetLoopAt(0, loop);
        const MeshedBody mesh(*body, MeshSettings(0.02));
        EXPECT_EQ(0, mesh.failures);
        EXPECT_NEAR(c.area, mesh.Area(), 0.02 * c.area);
        EXPECT_EQ(QvSense::kSame, loop->OrientationWithSurface()) << "neighbours follow it";
      }
    }
  }
}

// Where senses are open the face lies between its rims, and outside its hole.
TEST(ClosedFaces, RimsMayBeStoredTheOtherWayRound) {
  QvPtr<QvgCylinder> pipe;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 5.0, QvOut(pipe)));
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(ball)));
  // The pipe has 2 pi * 5 * 8 and the belt 10 pi times its height of 6. The hole is an ellipse in
  // UV with the half axes 0.3 and 0.5, or 0.15 pi, times 5 on the pipe and about 25 on the ball,
  // where it lies on the equator.
  const struct {
    const char* what;
    const QvgSurface& surface;
    double bottom, top, radius;
    QvgVector2d hole;
    double area;
  } cases[] = {
      {"a pipe", *pipe, 0, 8, 5, {3, 4}, 80.0 * kPi - 5.0 * 0.15 * kPi},
      {"a belt of a ball", *ball, -3, 3, 4, {3, 0}, 60.0 * kPi - 25.0 * 0.15 * kPi},
      {"with a hole over the seam", *ball, -3, 3, 4, {0, 0}, 60.0 * kPi - 25.0 * 0.15 * kPi},
  };
  for (const auto& c : cases) {
    // In 5, binary 101, the hole and the top are turned round and the bottom is not.
    for (int backwards = 0; backwards < 8; ++backwards) {  // a bit for each loop
      SCOPED_TRACE(testing::Message() << c.what << ", " << backwards);
      const auto isBackwards = [&](int loop) { return (backwards >> loop & 1) != 0; };
      RingedBody rings;
      const int bottom = rings.AddCircle({0, 0, c.bottom}, c.radius, 1.0);
      const int top = rings.AddCircle({0, 0, c.top}, c.radius, 2.0);
      const int hole = rings.AddOutline(c.surface, c.hole, {0.3, 0.5});
      // Without a bit set these are the ordinary directions: the bottom along its circle, the hole
      // and the top against theirs.
      rings.AddFace(&c.surface,
                    {{hole, isBackwards(0)}, {bottom, !isBackwards(1)}, {top, isBackwards(2)}});
      const QvPtr<QvBrepData> body = rings.Make();
      const auto& loops = body->GetFace(0)->Loops();
      for (const QvPtr<QvLoop>& loop : loops) loop->SetOrientationWithSurface(QvSense::kUnknown);
      const MeshedBody mesh(*body, MeshSettings(0.02));
      EXPECT_EQ(0, mesh.failures);
      EXPECT_NEAR(c.area, mesh.Area(), 0.02 * c.area);
      // Each loop has to get its own answer, whatever the others do. The index is the bit, since
      // the loops were added as hole, bottom and top.
      for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(isBackwards(i) ? QvSense::kOpposite : QvSense::kSame,
                  loops[i]->OrientationWithSurface())
            << "neighbours follow it";
      }
    }
  }
}

// The vertices of a rounding may lie beside its UV curves, before the surface begins or behind its
// end.  There the face ends that is cut before it.
TEST(ClosedFaces, SmallRoundingsBeginAtSeams) {
  // The tolerance is a fiftieth of the radius and more than a fifth of the height, so a vertex may
  // miss its place by a visible part of the face.
  constexpr double kRadius = 0.17, kHeight = 0.016, kTolerance = 0.0034;
  const double area = 2.0 * kPi * kRadius * kHeight;
  QvPtr<QvgCylinder> pipe, same, quarter;
  for (QvPtr<QvgCylinder>* const made : {&pipe, &same, &quarter}) {
    ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), kRadius, QvOut(*made)));
  }
  // This surface covers exactly the rounding, so a vertex beside its start or its end has no
  // surface of its own below it.
  quarter->GetParam()->SetParam(QvgAngleRadParam1d({1.5 * kPi, 2.0 * kPi}), QvgParam1d());
  const struct {
    const char* what;
    const QvgSurface& surface;
    double start, end, restEnd;  // the rest of the pipe ends where the rounding starts
  } cases[] = {
      {"one surface", *pipe, 0.0, 0.2, 2.0 * kPi},
      {"a surface of its own", *same, 0.0, 0.2, 2.0 * kPi},
      {"a surface no larger than the rounding", *quarter, 1.5 * kPi, 2.0 * kPi, 1.5 * kPi},
  };
  for (const auto& c : cases) {
    for (const double beside : {-0.5 * kTolerance, 0.5 * kTolerance}) {
      SCOPED_TRACE(testing::Message() << c.what << ", " << beside);
      // A rounding that ends at 0.2 leaves the rest to begin there; one that ends at 2 pi leaves
      // it to begin at 0. Either way the two faces cover the pipe once, which is the area
      // expected.
      const double restStart = c.end < 2.0 * kPi ? c.end : 0.0;
      const QvPtr<QvBrepData> body = MakePatch(*pipe, {{restStart, 0}, {c.restEnd, kHeight}},
                                               /*hasSeams=*/true, /*hasUVCurves=*/true);
      const QvPtr<QvBrepData> rounding = MakePatch(c.surface, {{c.start, 0}, {c.end, kHeight}},
                                                   /*hasSeams=*/true, /*hasUVCurves=*/true);
      // The rounding joins the shell of the rest and becomes face 1 of the same body.
      body->Connexes()[0]->Shells()[0]->AddFace(rounding->GetFace(0), QvSense::kSame);
      const QvPtr<QvLoop> loops[] = {body->GetFace(0)->Loops()[0], body->GetFace(1)->Loops()[0]};
      // The right side of the rest and the left side of the rounding are one line in space, at 2
      // pi and 0 in the first two cases. As neighbours they share an edge, and only the vertices
      // of this edge are moved.
      const QvPtr<QvCoEdge> shared = loops[0]->CoEdges()[1];
      shared->AddNeigh(loops[1]->CoEdges()[3]);
      // Half a tolerance along the rim as an angle: 0.0017 / 0.17 is 0.01. The UV curves stay, so
      // the vertices lie that much before or behind them.
      const double angle = c.start + beside / kRadius;
      for (const QvPtr<QvVertex>& vertex : {shared->Start(), shared->End()}) {
        QvCast<QvUniqueVertex>(vertex.Value())
            ->SetPoint3d(
                {kRadius * std::cos(angle), kRadius * std::sin(angle), vertex->Point3d().z});
      }
      for (const QvPtr<QvLoop>& loop : loops) loop->SetOrientationWithSurface(QvSense::kUnknown);
      body->TopoContext()->SetOuterLoopFirstLoop(true);
      body->TopoContext()->SetTolerance(kTolerance);
      const MeshedBody mesh(*body, MeshSettings(0.002));
      EXPECT_EQ(0, mesh.failures);
      EXPECT_NEAR(area, mesh.Area(), 0.03 * area);
    }
  }
}

// Where a file has no edges at poles, a whole ball has nothing but its seam, there and back.
TEST(ClosedFaces, BallsMayHaveNothingButASeam) {
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(ball)));
  QvPtr<QvgBSplineSurface> spline;
  ASSERT_EQ(kStatusOk, ball->MakeQvNurb(nullptr, QvgApproxParameters(), QvOut(spline)));
  // The seam is put at u = 1, away from the one of the spline.
  const QvPtr<QvBrepData> body =
      MakePatch(*spline, {{1, -kPi / 2.0}, {1 + 2.0 * kPi, kPi / 2.0}}, /*hasSeams=*/true);
  const QvPtr<QvLoop> seam = new QvLoop(QvSense::kSame);
  // Poles have no curve in space, so this keeps the right and the left side: up along the seam and
  // down again.
  for (const QvPtr<QvCoEdge>& coEdge : body->GetFace(0)->Loops()[0]->CoEdges()) {
    if (coEdge->Curve3d()) seam->AddCoEdge(coEdge);
  }
  body->GetFace(0)->SetLoopAt(0, seam);
  const MeshedBody mesh(*body, MeshSettings(0.02));
  EXPECT_EQ(0, mesh.failures);
  EXPECT_EQ("", MeshFault(Solid(100.0 * kPi, 500.0 / 3.0 * kPi, {0, 0, 0}), mesh.triangles, 0.02));
}

// Threads wind several times round their surface, which tells all of these turns.  A point in space
// tells none of them.
TEST(ClosedFaces, ThreadsNeedNoUVCurves) {
  // A band 1.2 wide that climbs 2 in a turn leaves a gap of 0.8 to its next turn.
  constexpr double kTurn = 2.0 * kPi, kRadius = 5.0, kPitch = 2.0, kWidth = 1.2;
  QvPtr<QvgCylinder> pipe;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), kRadius, QvOut(pipe)));
  QvPtr<QvgCircle> circle;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(QvgAxis2Placement(), kRadius, QvOut(circle)));
  QvPtr<QvgSurfOfExtrusion> extruded;
  ASSERT_EQ(kStatusOk,
            QvgSurfOfExtrusion::Create(QvCstPtr<QvgCurve>(circle), {0, 0, 1}, QvOut(extruded)));
  // Round a place of the band, beginning with any of its points.
  const auto outline = [](double turns, const QvgVector2d& size, int first) {
    constexpr int kPieces = 120;  // of each side
    const QvgVector2d corners[] = {{-0.5, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}};
    std::vector<QvgVector3d> points;
    // One point more than there are pieces, so the last is the first again and the curve closes,
    // whichever point it begins with.
    for (int i = 0; i <= 4 * kPieces; ++i) {
      const int at = (i + first) % (4 * kPieces), side = at / kPieces;
      const double part = double(at % kPieces) / kPieces;
      const QvgVector2d unit = (1.0 - part) * corners[side] + part * corners[(side + 1) % 4];
      // This angle counts on over the turns, and the height follows from it, so the band is a
      // slanted strip in UV. For 1.9 turns round the place 0.95 the first corner has u = 0 and the
      // height -0.6. The point in space keeps only the cosine and the sine of it.
      const double u = kTurn * turns + size.x * unit.x;
      points.push_back(
          {kRadius * std::cos(u), kRadius * std::sin(u), kPitch * u / kTurn + size.y * unit.y});
    }
    return EvenSpline(points, /*degree=*/1);
  };
  const struct {
    const char* what;
    QvgInterval told;  // all of these count turns
    double start, length;
    std::vector<double> holes;
  } cases[] = {
      {"as long as its surface", {0, 1.9}, 0, 1.9, {}},
      {"from before the start of angles", {-2.3, 0.4}, -2.3, 2.7, {}},
      {"in the middle of its surface", {0, 6}, 1.2, 3.5, {}},
      {"with holes", {0, 3.2}, 0, 3.2, {0.3, 1.4, 2.9}},
      {"with holes, on a longer surface", {-1, 5}, 0.5, 2.4, {1, 2}},
  };
  for (const auto& c : cases) {
    for (QvgSurface* const surface : std::initializer_list<QvgSurface*>{pipe, extruded}) {
      // The told turns become a range of u in radians, several turns long. Both surfaces are used
      // for each case in turn, so the range has to be set anew each time.
      QvgParam2d param(QvgParam1d({kTurn * c.told.Min(), kTurn * c.told.Max()}, 1.0, 0.0),
                       QvgParam1d({-100, 100}, 1.0, 0.0));
      ASSERT_EQ(kStatusOk, param.ReconstructFromType(kTypeAngleRadParam1d, 0, kTypeParam1d, 0));
      surface->SetParam(param);
      // With 120 pieces a side, 0 is a corner, 70 lies within the first side, 200 within the
      // second and 410 within the fourth.
      for (const int first : {0, 70, 200, 410}) {
        SCOPED_TRACE(testing::Message() << c.what << (surface == pipe ? "" : ", extruded")
                                        << ", from point " << first);
        RingedBody body;
        std::vector<RingedBody::Side> sides = {
            {body.AddEdge(outline(c.start + c.length / 2, {kTurn * c.length, kWidth}, first)),
             true}};
        for (const double hole : c.holes) {
          sides.push_back({body.AddEdge(outline(hole, {0.4, 0.5}, first)), false});
        }
        body.AddFace(surface, sides);
        const MeshedBody mesh(*body.Make(), MeshSettings(0.01));
        EXPECT_EQ(0, mesh.failures);
        // Slanting changes no area: unrolled, the band has its angle times 1.2, and each hole 0.4
        // * 0.5 = 0.2. The radius makes lengths of the angles.
        const double area = kRadius * (kTurn * c.length * kWidth - 0.2 * c.holes.size());
        EXPECT_NEAR(area, mesh.Area(), 0.003 * area);
      }
    }
  }
}

// Also where their vertex lies beside the surface.
TEST(ClosedFaces, PolesAreOnePoint) {
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(ball)));
  QvPtr<QvgBSplineSurface> spline;
  ASSERT_EQ(kStatusOk, ball->MakeQvNurb(nullptr, QvgApproxParameters(), QvOut(spline)));
  // About 7e-5 long, well within the tolerance of 0.001 set below.
  const QvgVector3d beside(5e-5, 4e-5, 3e-5);
  for (const QvPtr<QvgSurface>& surface : {QvPtr<QvgSurface>(ball), QvPtr<QvgSurface>(spline)}) {
    for (const bool hasSenses : {true, false}) {
      SCOPED_TRACE(testing::Message() << (surface == spline ? "spline" : "ball")
                                      << ", senses told: " << hasSenses);
      // The part is the whole surface: its sides below and above are the poles and the other two a
      // seam between them. So each vertex of the loop belongs to a pole and is moved.
      const QvPtr<QvBrepData> body = MakePatch(*surface, surface->GetDomain(), /*hasSeams=*/true,
                                               /*hasUVCurves=*/true);
      body->TopoContext()->SetTolerance(0.001);
      body->TopoContext()->SetOuterLoopFirstLoop(true);
      const QvPtr<QvLoop> loop = body->GetFace(0)->Loops()[0];
      if (!hasSenses) loop->SetOrientationWithSurface(QvSense::kUnknown);
      for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
        for (const QvPtr<QvVertex>& vertex : {coEdge->Start(), coEdge->End()}) {
          // The sign of the old height tells which pole the vertex stands for. Vertices of one
          // pole end up at one point again.
          const double z = vertex->Point3d().z > 0.0 ? 5.0 : -5.0;
          QvCast<QvUniqueVertex>(vertex.Value())->SetPoint3d(QvgVector3d(0, 0, z) + beside);
        }
      }
      const MeshedBody mesh(*body, MeshSettings(0.05));
      EXPECT_EQ(0, mesh.failures);
      EXPECT_EQ("", MeshFault(Solid(100.0 * kPi, 500.0 / 3.0 * kPi, {0, 0, 0}), mesh.triangles,
                              0.05));
      for (const auto& triangle : mesh.triangles) {
        for (const QvgVector3d& corner : triangle) {
          // A corner this close to the axis belongs to a pole and has to be the vertex, with x =
          // 5e-5. The pole of the surface itself has x = 0 and would be a second point.
          if (std::hypot(corner.x, corner.y) < 0.001) {
            EXPECT_NEAR(beside.x, corner.x, 1e-9);
          }
        }
      }
    }
  }
}

// A vertex with a tolerance as large as the rim makes some files name a pole beside it, which goes
// round once more.  The neighbour has no points of that.
TEST(ClosedFaces, RimsAreNoPoles) {
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 5.0, QvOut(cylinder)));
  const struct {
    int poleAt;     // -1 for none
    QvSense sense;  // of the loop: faces that leave it open are cut on a road of their own
  } cases[] = {{-1, QvSense::kSame},    {0, QvSense::kSame},    {1, QvSense::kSame},
               {-1, QvSense::kUnknown}, {0, QvSense::kUnknown}, {1, QvSense::kUnknown}};
  std::size_t triangles = 0;
  // The case without a pole opens each group of three and sets the number of triangles that the
  // other two are held against, so the order of the cases matters.
  for (const auto& [poleAt, sense] : cases) {
    SCOPED_TRACE(testing::Message() << poleAt << ", sense " << static_cast<int>(sense));
    const QvPtr<QvBrepData> body = MakePatch(*cylinder, {{0, 0}, {2.0 * kPi, 8}},
                                             /*hasSeams=*/true, /*hasUVCurves=*/true);
    const QvPtr<QvLoop> sides = body->GetFace(0)->Loops()[0], loop = new QvLoop(sense);
    const QvPtr<QvVertex> vertex = sides->CoEdges()[0]->Start();
    const QvPtr<QvCoEdge> pole = new QvCoEdge;
    // An edge without a curve that begins and ends in one vertex looks like a pole, but this
    // vertex lies on the lower rim, 5 away from the axis.
    pole->SetEdge(new QvEdge(vertex, vertex, nullptr, {0, 2.0 * kPi}, 0.0));
    pole->SetOrientationWithLoop(QvSense::kSame);
    pole->SetOrientationUVWithLoop(QvSense::kSame);
    // In UV the false pole joins on to the loop. Before the lower rim it runs from -2 pi to 0,
    // where the rim starts; behind it, from 2 pi, where the rim ends, to 4 pi.
    const double from = poleAt == 0 ? -2.0 * kPi : 2.0 * kPi;
    pole->SetCurveUV(EvenSpline({{from, 0, 0}, {from + 0.05, 0, 0}, {from + 2.0 * kPi, 0, 0}},
                                /*degree=*/1, /*dimension=*/2));
    for (int i = 0; i < 4; ++i) {
      if (i == poleAt) loop->AddCoEdge(pole);
      loop->AddCoEdge(sides->CoEdges()[i]);
    }
    body->GetFace(0)->SetLoopAt(0, loop);
    body->TopoContext()->SetOuterLoopFirstLoop(true);
    const MeshedBody mesh(*body, MeshSettings(0.02));
    EXPECT_EQ(0, mesh.failures);
    EXPECT_NEAR(80.0 * kPi, mesh.Area(), 0.8 * kPi);
    if (poleAt < 0) triangles = mesh.triangles.size();
    // An equal number shows that the extra turn left no points on the rim, which the neighbour
    // would lack.
    EXPECT_EQ(triangles, mesh.triangles.size());
  }
}

// A face between two equal arcs has no width, and leaves no wall beside them.
TEST(ClosedFaces, ThereAndBackHoldsNothing) {
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 5.0, QvOut(cylinder)));
  for (const double start : {0.5, 5.5}) {  // the second one crosses the seam
    SCOPED_TRACE(start);
    std::vector<QvgVector3d> points;
    for (int i = 0; i <= 40; ++i) {
      // The way grows from 0 to 1 at point 20 and falls to 0 again, so the second half goes back
      // over the points of the first. From 5.5 it reaches 6.5, beyond 2 pi.
      const double way = 0.05 * (20 - std::abs(i - 20)), u = start + way;
      points.emplace_back(5.0 * std::cos(u), 5.0 * std::sin(u), std::sin(2.0 * way));
    }
    RingedBody body;
    body.AddFace(cylinder, {{body.AddEdge(EvenSpline(points, /*degree=*/1)), true}});
    const MeshedBody mesh(*body.Make(), MeshSettings(0.02));
    // A face without width is no failure: it is cut, and gives no triangles.
    EXPECT_EQ(0, mesh.failures);
    EXPECT_EQ(0u, mesh.triangles.size());
  }
}

// Whatever their unit of angles is: rounded, the parameter of a pole may lie beside it.
TEST(ClosedFaces, BallsHaveNoPinholes) {
  // Six units, in which half a turn counts 1, 1.17 and so on up to 1.85. The poles lie at half of
  // that, for instance at 0.585.
  for (double halfTurn = 1.0; halfTurn < 2.0; halfTurn += 0.17) {
    SCOPED_TRACE(halfTurn);
    QvPtr<QvgSphere> ball;
    ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(ball)));
    ASSERT_EQ(kStatusOk, ball->ConvAngleTo(halfTurn));
    RingedBody body;
    const int rim = body.AddCircle({0, 0, 3}, 4.0, 0.0);
    body.AddFace(ball, {{rim, false}});
    body.AddLid({0, 0, 3}, rim, /*up=*/true);
    const MeshedBody mesh(*body.Make(), MeshSettings(0.05));
    // The ball below z = 3 has 10 pi times its height of 8, and the lid 16 pi.
    EXPECT_NEAR(96.0 * kPi, mesh.Area(), 3.0 * kPi);
    for (const auto& triangle : mesh.triangles) {
      for (const QvgVector3d& corner : triangle) {
        const double fromAxis = std::hypot(corner.x, corner.y);
        // A corner is either the pole itself or clearly away from it. Corners a hair from the axis
        // would stand round a pinhole.
        EXPECT_TRUE(fromAxis < 1e-12 || fromAxis > 0.01) << fromAxis;
      }
    }
  }
}

// A loop that leads along the seam and back takes nothing away, but it is an edge like others.
TEST(ClosedFaces, SeamsOfPiercedBallsAreDrawn) {
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 5.0, QvOut(ball)));
  for (const bool hasSenses : {true, false}) {
    for (const bool isOuterLoopFirst : {false, true}) {
      SCOPED_TRACE(testing::Message() << "senses told: " << hasSenses
                                      << ", outer loop first: " << isOuterLoopFirst);
      const QvSense sense = hasSenses ? QvSense::kSame : QvSense::kUnknown;
      const QvPtr<QvBrepData> body =
          MakePatch(*ball, {{0, -kPi / 2.0}, {2.0 * kPi, kPi / 2.0}}, /*hasSeams=*/true);
      const QvPtr<QvFace> face = body->GetFace(0);
      const QvPtr<QvLoop> tip = new QvLoop(sense), seam = new QvLoop(sense);
      const QvPtr<QvLoop> hole = new QvLoop(sense);
      // In this order: the pole below, the seam upwards, the pole above and the seam downwards.
      // They are kept here because the loop that held them is replaced. The pole above is used in
      // none of the new loops.
      const QvSArray<QvPtr<QvCoEdge>> sides = face->Loops()[0]->CoEdges();
      tip->AddCoEdge(sides[0]);
      seam->AddCoEdge(sides[1]);
      seam->AddCoEdge(sides[3]);
      face->SetLoopAt(0, tip);
      face->AddLoop(seam);
      QvgAxis2Placement place;  // on the far side of the seam
      // The circle lies on the ball, as 4 * 4 + 3 * 3 = 25. It cuts off a cap of height 1, which
      // has 10 pi, and leaves 90 pi.
      ASSERT_EQ(kStatusOk, place.Init({-4, 0, 0}, {0, 1, 0}, {0, 0, 1}, /*fromZ=*/false));
      QvPtr<QvgCircle> rim;
      ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(place, 3.0, QvOut(rim)));
      const QvPtr<QvVertex> vertex = new QvUniqueVertex({-4, 3, 0}, 1e-7);
      const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
      coEdge->SetEdge(new QvEdge(vertex, vertex, rim, {0, 2.0 * kPi}, 0.0));
      coEdge->SetOrientationWithLoop(QvSense::kSame);
      hole->AddCoEdge(coEdge);
      face->AddLoop(hole);
      body->TopoContext()->SetOuterLoopFirstLoop(isOuterLoopFirst);

      const MeshedBody mesh(*body, MeshSettings(0.01));
      EXPECT_EQ(0, mesh.failures);
      EXPECT_NEAR(90.0 * kPi, mesh.Area(), 0.9 * kPi);
      // Adds up the stripes that are to be drawn, point by point. The seam stands twice in its
      // loop but may count once, and the loop at the pole has no length, so 5 pi for the half
      // circle and 6 pi for the rim make 11 pi.
      double drawn = 0.0;
      for (const QvArrayOfStripes& loop : (*mesh.records)[0]->UniquePointsLoops()) {
        for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
          if (stripe->MustBeDrawn() == QvStripe::kNotDrawn) continue;
          for (unsigned int i = 1; i < stripe->GetNumberOfPoints(); ++i) {
            const QvPoolOfPoints& pool = *mesh.records->PoolOfPoints();
            drawn += pool.Point3d(stripe->GetRealIndexInPool(i))
                         .Distance(pool.Point3d(stripe->GetRealIndexInPool(i - 1)));
          }
        }
      }
      EXPECT_NEAR(11.0 * kPi, drawn, 0.1) << "half a circle and the rim";
    }
  }
}

// Where contexts don't promise the outer loop first, bodies with seam edges look the same.
TEST(ClosedFaces, SeamEdgesDoNoHarm) {
  for (const char* const name :
       {"cylinder", "cone", "cone-apex", "sphere", "torus", "rounded-bracket", "sphere-cut",
        "extrusion-closed", "revolution", "over-the-seam", "swapped", "degrees"}) {
    SCOPED_TRACE(name);
    const BodyTruths truths(name);
    const ModelReader read(truths.File());
    const auto& item = read.Occurence(0, 0)->Part()->RepresentationItems()[0];
    QvBrepData& body = *QvCast<QvBrepModel>(item.Value())->BrepData();
    body.TopoContext()->SetOuterLoopFirstLoop(false);
    // The chord height follows the size of each body, a two-thousandth of its diagonal, so that
    // all are held to the same relative accuracy.
    const double chordHeight = truths.bodies[0].box.Diagonal().length() / 2000.0;
    // The second run finds the body as the first one left it, with whatever senses that wrote into
    // the loops, and has to give as good a mesh.
    for (int run = 0; run < 2; ++run) {
      const MeshedBody mesh(body, MeshSettings(chordHeight));
      EXPECT_EQ(0, mesh.failures);
      EXPECT_EQ("", MeshFault(truths.bodies[0], mesh.triangles, chordHeight));
    }
  }
}

// A face that can't be cut fails alone, and a loop without coedges costs nothing.
TEST(ClosedFaces, DamageStaysWhereItIs) {
  // Puts a straight line in place of the UV curve of the wall's first rim. The edge in space stays
  // as it was, so the two contradict each other.
  const auto moveCurve = [](QvFace& face, const QvgVector3d& from, const QvgVector3d& to) {
    const QvPtr<QvCoEdge> coEdge = face.Loops()[0]->CoEdges()[0];
    QvPtr<QvgBSplineCurve> line;
    EXPECT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment(from, to, 2, QvOut(line)));
    coEdge->SetCurveUV(line);
    coEdge->SetOrientationUVWithLoop(QvSense::kSame);
  };
  const struct {
    const char* what;
    std::function<void(QvFace& tube)> spoil;
    int failures;  // -1: whatever comes
  } cases[] = {
      {"a loop without coedges",
       [](QvFace& tube) {
         // The second rim is added again at the end and an empty loop takes its old place, so the
         // empty one stands between the two rims.
         tube.AddLoop(tube.Loops()[1]);
         tube.SetLoopAt(1, new QvLoop(QvSense::kSame));
       },
       0},
      {"a domain without height",
       [](QvFace& tube) { tube.SetUVDomain({{0, 1}, {2.0 * kPi, 1}}); }, 1},
      {"a loop that runs round twice",
       [](QvFace& tube) {
         // The added coedge is a neighbour on the same edge with the same sense, so the rim is run
         // twice in one direction, not there and back.
         const QvPtr<QvCoEdge> once = tube.Loops()[0]->CoEdges()[0], again = new QvCoEdge;
         once->AddNeigh(again);
         again->SetOrientationWithLoop(once->OrientationWithLoop());
         tube.Loops()[0]->AddCoEdge(again);
       },
       -1},
      {"far outside", [&](QvFace& tube) { moveCurve(tube, {1e9, 0, 0}, {2e9, 0, 0}); }, -1},
      {"endless", [&](QvFace& tube) { moveCurve(tube, {0, 0, 0}, {1e300, 1e300, 0}); }, -1},
  };
  const BodyTruth truth = Solid(130.0 * kPi, 200.0 * kPi, {0, 0, 4});
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvBrepData> body = MakeTube(0.0, 1.0).Make();
    // Face 0 is the wall. The lids, 1 and 2, are left as they are.
    c.spoil(*body->GetFace(0));
    QvArrayOfTessData records;
    const int failures = TessellateFaces(*body, MeshSettings(0.01), records);
    // For -1 the count is compared with itself, so whatever number comes will pass. What has to
    // hold in each case is the next check, that both lids have their records.
    EXPECT_EQ(c.failures < 0 ? failures : c.failures, failures);
    EXPECT_TRUE(records[1] && records[2]);
    // Only a wall that was cut can be held against the truth of the whole tube.
    if (c.failures != 0) continue;
    EXPECT_EQ("", MeshFault(truth, MeshedBody(*body, MeshSettings(0.01)).triangles, 0.01));
  }
}
