/*
 * Builds fillets from two supports, a path for the centre of the ball and two radii, and compares
 * their points with the round faces of OpenCASCADE or with places worked out by hand. The helpers
 * make supports and paths, and PointOf turns shares of a domain into points, so that 0 and 1
 * across the path are the contacts of a plain fillet. Other tests lay one fillet on another,
 * project points back, replace fillets by simpler surfaces, and look at the statuses for bad
 * input. Each test makes its own fillets, so that changes to one don't reach the next test.
 */
#include "geometry/blends/QvgBlendXt.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <Geom_Surface.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <gtest/gtest.h>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/blends/QvgBBoundary.h"
#include "geometry/blends/QvgBlendXtLineairV.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/Intersections.h"

namespace {

using SurfacePtr = QvCstPtr<QvgSurface>;
using CurvePtr = QvCstPtr<QvgCurve>;
using FilletPtr = QvPtr<QvgBlendXt>;

// Serves both as the tolerance given to evaluations and as the bound on distances. Fillets along
// intersection curves are held to 1e-8 instead.
constexpr double kTol = 1e-9;

SurfacePtr Plane(const QvgVector3d& origin, const QvgVector3d& normal) {
  QvgAxis2Placement place;
  place.InitFromZDirection(origin, normal);
  QvgPlane* plane = nullptr;
  QvgPlane::Create(place, plane);
  return plane;
}
SurfacePtr Cylinder(double radius) {
  QvgCylinder* cylinder = nullptr;
  QvgCylinder::Create(QvgAxis2Placement(), radius, cylinder);
  return cylinder;
}
CurvePtr Line(const QvgVector3d& start, const QvgVector3d& end) {
  QvgLine* line = nullptr;
  QvgLine::CreateSegment(start, end, 3, line);
  return line;
}
CurvePtr Circle(double radius, double height) {
  QvgCircle* circle = nullptr;
  QvgCircle::CreateRad({{0, 0, height}, {0, 0, 1}, {1, 0, 0}}, radius, circle);
  return circle;
}
// A radius has the sign of the distance from the support to the path, counted along the support's
// normal. A path at height 9 below a plane at height 10 that looks up needs -1, and a circle of
// radius 6 about a cylinder of radius 5 needs +1. With the wrong sign the ball would be sought on
// the other side of the support.
FilletPtr Fillet(const SurfacePtr& side0, const SurfacePtr& side1, const CurvePtr& path,
                 double radius0, double radius1, const CurvePtr& edge = nullptr) {
  FilletPtr fillet;
  QvgBlendXt::Create(side0, side1, path, radius0, radius1, QvOut(fillet), edge);
  return fillet;
}

// The axis runs along x, so that hypot(y, z) is the radius for every point of it.
SurfacePtr LyingCylinder(double radius) {
  return NewSurface<QvgCylinder>(QvgAxis2Placement({}, {1, 0, 0}, {0, 1, 0}), radius);
}
// For a ball of radius 1 between pipes of radius 5 and 10.
QvPtr<QvgIntersectionCurve> PathBetweenPipes() {
  std::vector<QvgVector3d> points;
  for (int i = 0; i <= 24; ++i) {
    // The centre stays 1 outside both pipes, thus on radii 6 and 11. Half way, the angle pi / 2
    // gives (0, 6, sqrt(121 - 36)), about (0, 6, 9.22). As y doesn't exceed 6, the root stays well
    // above zero and the points keep to the upper one of two branches.
    const double angle = QvgMath::Pi() * i / 24, y = 6 * std::sin(angle);
    points.push_back({6 * std::cos(angle), y, std::sqrt(11 * 11 - y * y)});
  }
  return IntersectionThrough(Cylinder(6), LyingCylinder(11), points);
}

// At a share of the domain.
QvgVector3d PointOf(const QvgSurface& surface, double s, double t) {
  // Comparisons with NaN are false, so a point that was not set fails the caller's EXPECT_LT or
  // EXPECT_NEAR too.
  QvgVector3d point(NAN, NAN, NAN);
  EXPECT_EQ(kStatusOk, surface.EvaluatePoint(surface.GetDomain().PointAt(s, t), point));
  return point;
}

// The round face that OpenCASCADE puts in place of the edge whose middle is at `at`.
BRepAdaptor_Surface RoundFace(const TopoDS_Shape& solid, const gp_Pnt& at, double radius) {
  BRepFilletAPI_MakeFillet fillet(solid);
  TopoDS_Edge edge;
  for (TopExp_Explorer each(solid, TopAbs_EDGE); each.More(); each.Next()) {
    const BRepAdaptor_Curve curve(TopoDS::Edge(each.Current()));
    const double middle = (curve.FirstParameter() + curve.LastParameter()) / 2;
    // An edge is met once for each face that holds it, and the last match stands. The middle of a
    // full circle lies opposite its start, which is why callers name the rim of a cylinder of
    // radius 5 by x = -5.
    if (curve.Value(middle).Distance(at) < 1e-6) edge = TopoDS::Edge(each.Current());
  }
  fillet.Add(radius, edge);
  fillet.Build();
  // The adaptor holds the face itself, so the result may outlive `fillet`.
  return BRepAdaptor_Surface(TopoDS::Face(fillet.Generated(edge).First()));
}

// The edge to be rounded stands on the origin, from z = 0 to 8, with its middle at (0, 0, 4).
// Sides of 20 leave room for the sharpest case: at 20 degrees a ball of radius 1 touches them 1 /
// tan(10 degrees), about 5.67, from the edge.
TopoDS_Shape Wedge(double angle) {
  const gp_Pnt end(20 * std::cos(angle), 20 * std::sin(angle), 0);
  BRepBuilderAPI_MakePolygon outline(gp_Pnt(0, 0, 0), gp_Pnt(20, 0, 0), end, /*Close=*/true);
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()), gp_Vec(0, 0, 8));
}

}  // namespace

// Covers straight edges of sharp, right and blunt wedges, and round edges where the ball runs
// inside or outside the solid.
TEST(QvgBlendXt, RunsWhereOpenCascadeRoundsAnEdge) {
  struct Case {
    std::string what;
    FilletPtr fillet;
    BRepAdaptor_Surface expected;
  };
  std::vector<Case> cases;
  for (const int degrees : {20, 90, 160}) {
    // The centre lies on the bisector, 1 / sin(angle / 2) from the edge, which puts it 1 from both
    // sides. For 90 degrees that is 1.414, and `inside` becomes (1, 1, 0).
    const double angle = degrees * QvgMath::Pi() / 180, way = 1 / std::sin(angle / 2);
    const QvgVector3d inside(way * std::cos(angle / 2), way * std::sin(angle / 2), 0);
    // This normal points into the wedge, while that of the first plane points out of it. Hence the
    // radii -1 and 1 for one and the same ball.
    const SurfacePtr other = Plane({}, {std::sin(angle), -std::cos(angle), 0});
    const CurvePtr path = Line(inside, inside + QvgVector3d(0, 0, 8));
    cases.push_back({std::to_string(degrees) + " degrees",
                     Fillet(Plane({}, {0, -1, 0}), other, path, -1, 1),
                     RoundFace(Wedge(angle), {0, 0, 4}, 1)});
  }
  const TopoDS_Shape peg = BRepPrimAPI_MakeCylinder(5, 10);
  const TopoDS_Shape plate = BRepPrimAPI_MakeBox(gp_Pnt(-9, -9, -2), gp_Pnt(9, 9, 0));
  // The ball runs inside the peg, 1 below its top and 1 within its wall, against both normals.
  cases.push_back({"the rim of a peg",
                   Fillet(Plane({0, 0, 10}, {0, 0, 1}), Cylinder(5), Circle(4, 9), -1, -1),
                   RoundFace(peg, {-5, 0, 10}, 1)});
  // Here the ball runs outside the peg and above the plate, along both normals.
  cases.push_back({"its foot", Fillet(Plane({}, {0, 0, 1}), Cylinder(5), Circle(6, 1), 1, 1),
                   RoundFace(BRepAlgoAPI_Fuse(plate, peg), {-5, 0, 0}, 1)});

  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    ASSERT_TRUE(c.fillet);
    const BRepAdaptor_Surface& face = c.expected;
    // The adaptor hands out the surface without the place of its face in space, so the
    // transformation has to be applied before points are compared.
    const Handle(Geom_Surface) surface =
        Handle(Geom_Surface)::DownCast(face.Surface().Surface()->Transformed(face.Trsf()));
    for (int i = 0; i <= 10; ++i) {
      for (int j = 0; j <= 10; ++j) {
        const QvgVector3d p = PointOf(*c.fillet, i / 10.0, j / 10.0);
        // Within the face, so that the contacts count too.
        const GeomAPI_ProjectPointOnSurf foot(
            gp_Pnt(p.x, p.y, p.z), surface, face.FirstUParameter() - kTol,
            face.LastUParameter() + kTol, face.FirstVParameter() - kTol,
            face.LastVParameter() + kTol);
        // LowerDistance throws when there is no solution, so the test has to stop here first.
        ASSERT_GT(foot.NbPoints(), 0) << i << ", " << j;
        EXPECT_LT(foot.LowerDistance(), kTol) << i << ", " << j;
      }
    }
  }
}

// Reversing a parameter or exchanging u and v must not change which support a side belongs to. The
// same places are therefore expected of every variant.
TEST(QvgBlendXt, EdgesRunThroughTheContacts) {
  const SurfacePtr plane = Plane({}, {0, 0, 1}), peg = Cylinder(5);
  const CurvePtr path = Circle(6, 1);
  const FilletPtr plain = Fillet(plane, peg, path, 1, 1);
  // Works on a copy, because `plain` is itself one of the cases and the source of the others.
  const auto changed = [&](const QvgSurface& surface, auto change) {
    QvgSurface* copy = nullptr;
    EXPECT_EQ(kStatusOk, surface.Copy(copy));
    change(*copy);
    return QvPtr<QvgSurface>(copy);
  };
  const QvPtr<QvgSurface> tube = new QvgBlendXtLineairV(*plain);
  const auto turn = [](QvgSurface& s) { s.Reverse(/*analyticU=*/true); };
  const auto swap = [](QvgSurface& s) { s.SwapUV(); };
  const auto turnAcross = [](QvgSurface& s) { s.Reverse(/*analyticU=*/false); };
  const struct {
    const char* what;
    QvPtr<QvgSurface> fillet;
  } cases[] = {
      {"plain", plain},
      {"a tube", tube},
      {"backwards", changed(*plain, turn)},
      {"with u and v exchanged", changed(*plain, swap)},
      {"with v backwards", changed(*plain, turnAcross)},
      {"a tube backwards, with u and v exchanged",
       changed(*tube, [&](QvgSurface& s) { turn(s), swap(s); })},
  };
  for (const auto& c : cases) {
    for (const int side : {0, 1}) {
      SCOPED_TRACE(testing::Message() << c.what << ", side " << side);
      const CurvePtr edge = QvCast<QvgBlendXt>(c.fillet.Value())->GetBoundaryCurve(side);
      ASSERT_TRUE(edge);
      EXPECT_TRUE(edge->IsClosed());
      for (int i = 0; i < 8; ++i) {
        // Middles of eight equal parts keep away from the seam of the closed edge, where a
        // projection could answer with either end of the range.
        const double t = edge->GetInterval().ParameterAt((i + 0.5) / 8);
        QvgVector3d point;
        ASSERT_EQ(kStatusOk, edge->EvaluatePoint(t, kTol, /*onExtension=*/false, point));
        // The centre runs at radius 6 and height 1. The plane is touched straight below it, at
        // radius 6 and height 0, and the peg straight inward, at radius 5 and height 1.
        EXPECT_NEAR(side == 0 ? 6 : 5, std::hypot(point.x, point.y), kTol);
        EXPECT_NEAR(side == 0 ? 0 : 1, point.z, kTol);
        // The fillet has the point at the same parameter.
        QvTStructArray<QvgProjPtOnSurf> feet;
        ASSERT_EQ(kStatusOk, c.fillet->ProjectPoint(point, /*nearestOnly=*/true, nullptr, kTol,
                                                    /*onExtension=*/false, feet));
        ASSERT_EQ(1u, feet.GetSize());
        EXPECT_LT(feet[0].distance, kTol);
        // The path runs along v once u and v are exchanged, so the parameter of the edge is then
        // found in v.
        EXPECT_NEAR(t, c.fillet->IsSwapUV() ? feet[0].uv.y : feet[0].uv.x, 1e-7);
      }
    }
  }
}

// From 2 to 3 along the arc, to their mean opposite it, and back to 2.
TEST(QvgBlendXt, TheRadiusMayChangeAlongTheArc) {
  const FilletPtr fillet = Fillet(Plane({}, {0, 0, 1}), Plane({}, {0, 1, 0}),
                                  Line({0, 3, 2}, {8, 3, 2}), 2, 3);
  ASSERT_TRUE(fillet);
  // The path runs along x at y = 3 and z = 2, so its point with the same x is the centre of the
  // section.
  const auto radius = [&](double v) {
    QvgVector3d point;
    EXPECT_EQ(kStatusOk, fillet->Evaluate({1, v}, 0, kTol, /*onExtension=*/true, &point));
    return point.Distance({point.x, 3, 2});
  };
  // The contacts are a quarter turn apart, so v = 4 is a full turn and v = 2.5 lies opposite the
  // middle of the arc. There the radius is the mean, 2.5. Half way from 1 to 2.5, v = 1.75 gives
  // (3 + 2.5) / 2 = 2.75. A negative v wraps round: -0.75 is the same place as 3.25, with 2.25.
  const struct {
    double v, radius;
  } cases[] = {{0, 2},      {0.5, 2.5},   {1, 3}, {1.75, 2.75},
               {2.5, 2.5}, {3.25, 2.25}, {4, 2}, {-0.75, 2.25}};
  for (const auto& c : cases) {
    EXPECT_NEAR(c.radius, radius(c.v), kTol) << c.v;
    // The radius changes by at most 1 for each unit of v, so points 2e-7 apart may differ by no
    // more than that unless there is a step.
    EXPECT_NEAR(radius(c.v - 1e-7), radius(c.v + 1e-7), 1e-6) << c.v;
  }
}

// Each ball touches the plane and the tube that the last one left, half way between both paths.
// Each also rolls a little farther than the last one.
TEST(QvgBlendXt, BallsRollBesideOneAnother) {
  const SurfacePtr plane = Plane({}, {0, 0, 1});
  SurfacePtr last = Plane({}, {0, 1, 0});
  for (int i = 0; i < 8; ++i) {
    SCOPED_TRACE(i);
    // Ball 1 runs at y = 3 and touches the one before, centred at y = 1, at y = 2. That contact
    // lies outside the arc of the earlier fillet, which faces the wall side. The path also starts
    // 0.5 earlier and ends 0.5 later than the last one, so at both ends the support is needed
    // beyond its own range.
    const double y = 1 + 2 * i, start = -0.5 * i, length = 8 + i;
    const FilletPtr fillet =
        Fillet(plane, last, Line({start, y, 1}, {start + length, y, 1}), 1, 1);
    ASSERT_TRUE(fillet);
    for (const double s : {0.0, 0.25, 1.0}) {
      EXPECT_LT(PointOf(*fillet, s, 0).Distance({start + s * length, y, 0}), kTol);
      EXPECT_LT(PointOf(*fillet, s, 1).Distance({start + s * length, y - 1, 1}), kTol);
    }
    // The next ball meets the plain fillet and the tube by turns, and must find its contact beside
    // the arc on both.
    if (i % 2 == 0) {
      last = fillet.Value();
    } else {
      last = new QvgBlendXtLineairV(*fillet);
    }
  }
}

// As the arc itself does.
TEST(QvgBlendXt, GoesOnBeyondTheEndsOfAnArc) {
  const SurfacePtr plane = Plane({}, {0, 0, 1}), peg = Cylinder(5);
  QvPtr<QvgCurve> arc;
  ASSERT_EQ(kStatusOk, Circle(6, 1)->Copy(QvOut(arc)));
  ASSERT_EQ(kStatusOk, arc->Trim({0, 1.5}));
  const FilletPtr part = Fillet(plane, peg, arc, 1, 1);
  const FilletPtr ring = Fillet(plane, peg, Circle(6, 1), 1, 1);
  // The part ends at 1.5, so 0.7 lies within it and 1.7 lies 0.2 beyond. The full ring covers both
  // and gives the expected points.
  for (const double u : {0.7, 1.7}) {
    QvgVector3d expected, point;
    ASSERT_EQ(kStatusOk, ring->Evaluate({u, 0.5}, 0, kTol, /*onExtension=*/true, &expected));
    ASSERT_EQ(kStatusOk, part->Evaluate({u, 0.5}, 0, kTol, /*onExtension=*/true, &point));
    EXPECT_LT(point.Distance(expected), kTol) << u;
  }
}

// The path has no speed at its start, so its first derivative can't give the direction in which
// the ball sets out.
TEST(QvgBlendXt, MayStartFromRest) {
  QvTStructArray<QvgVector3d> poles;
  // The first two poles coincide, which makes the first derivative at 0 vanish: 3 * (1 - 1). The
  // second, 6 * (4 - 2 * 1 + 1) = 18, still points along x.
  for (const double x : {1, 1, 4, 8}) poles.Add({x, 1, 1});
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  // Two knots of multiplicity 4 make one cubic piece from 0 to 1, which starts and ends at its
  // outer poles.
  for (const int knot : {0, 1}) {
    knots.Add(knot);
    mults.Add(4u);
  }
  QvPtr<QvgBSplineCurve> path;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::Create(poles, nullptr, knots, mults, 3, 3, nullptr,
                                               QvOut(path)));
  const FilletPtr fillet =
      Fillet(NewPatch(0, 0), Plane({}, {0, 1, 0}), QvPtr<QvgCurve>(path), 1, 1);
  ASSERT_TRUE(fillet);
  EXPECT_LT(PointOf(*fillet, 0, 0).Distance({1, 1, 0}), 1e-8);
}

// A ball between two pipes: its path lies on larger ones, and knows both contacts by their (u, v).
TEST(QvgBlendXt, FollowsAnIntersectionCurve) {
  const CurvePtr path = PathBetweenPipes();
  for (const bool exchanged : {false, true}) {
    SCOPED_TRACE(exchanged);
    const SurfacePtr sides[] = {Cylinder(5), LyingCylinder(10)};
    // The flag serves as an index: `sides[exchanged]` takes the upright pipe first when false, and
    // the lying one when true.
    const FilletPtr fillet = Fillet(sides[exchanged], sides[!exchanged], path, 1, 1);
    ASSERT_TRUE(fillet);
    // The path was made from the upright cylinder first and the lying one second. Once the
    // supports are exchanged, side 0 belongs to the second surface of the path, index 1.
    EXPECT_EQ(exchanged, fillet->GetSpineSurfaceIndex(0));
    EXPECT_EQ(!exchanged, fillet->GetSpineSurfaceIndex(1));
    for (int i = 0; i < 100; ++i) {
      const double s = (i + 0.3) / 100;
      // Here the flag is the share across the path: the upright pipe is touched at 0, or at 1 when
      // the supports are exchanged.
      const QvgVector3d onPipe = PointOf(*fillet, s, exchanged);
      const QvgVector3d onOther = PointOf(*fillet, s, !exchanged);
      EXPECT_NEAR(5, std::hypot(onPipe.x, onPipe.y), 1e-8);
      EXPECT_NEAR(10, std::hypot(onOther.y, onOther.z), 1e-8);
      QvgVector3d d[QvgDerivatives::Count(2, 2)], spine[3];
      ASSERT_EQ(kStatusOk, fillet->Evaluate(fillet->GetDomain().PointAt(s, 0.4), 2, kTol,
                                            /*onExtension=*/false, d, spine, true, true));
      // Whatever the place on the arc, the surface is one ball radius from the spine point of the
      // same evaluation.
      EXPECT_NEAR(1, d[0].Distance(spine[0]), 1e-8);
    }
  }
}

// Evaluating beyond the end adds chart points to the path, which the fillet and `known` share. The
// edge then drops those that its own points don't need. The counts have to be taken in this order,
// as each step changes the path.
TEST(QvgBlendXt, EdgesLetTheirPathForgetWhereItGoesOn) {
  const SurfacePtr pipe = Cylinder(5), other = LyingCylinder(10);
  const QvPtr<QvgIntersectionCurve> known = PathBetweenPipes();
  const FilletPtr fillet = Fillet(pipe, other, known, 1, 1);
  QvPtr<QvgBBoundary> edge, straight;
  ASSERT_EQ(kStatusOk, QvgBBoundary::Create(fillet, 0, QvOut(edge)));
  const unsigned int initial = known->ChartPoint().GetSize();
  const double end = edge->GetInterval().Max();
  QvgVector3d middle, near, far;
  ASSERT_EQ(kStatusOk, edge->EvaluatePoint(edge->GetInterval().Mid(), kTol, false, middle));
  // Two evaluations, 1 and 8 beyond the end, make the chart grow in both a needed and an unneeded
  // part.
  ASSERT_EQ(kStatusOk, edge->EvaluatePoint(end + 1, kTol, /*onExtension=*/true, near));
  ASSERT_EQ(kStatusOk, edge->EvaluatePoint(end + 8, kTol, /*onExtension=*/true, far));
  const unsigned int extended = known->ChartPoint().GetSize();

  QvTStructArray<QvgVector3d> points;
  // The middle lies within the given range, so nothing of the extension is needed and the first
  // count must come back.
  points.Add(middle);
  edge->SetChartPoint3D(points);
  ASSERT_EQ(kStatusOk, edge->ResetSpineCurveExtendedChartPointsWithBoundaryInterval());
  EXPECT_EQ(initial, known->ChartPoint().GetSize());
  // With `near` among its points the edge needs the extension as far as 1 beyond the end, but not
  // the rest up to 8. The count therefore ends between the first and the longest.
  points.Add(near);
  edge->SetChartPoint3D(points);
  ASSERT_EQ(kStatusOk, edge->ResetSpineCurveExtendedChartPointsWithBoundaryInterval());
  EXPECT_GT(known->ChartPoint().GetSize(), initial);
  EXPECT_LT(known->ChartPoint().GetSize(), extended);

  const unsigned int count = known->ChartPoint().GetSize();
  // Without marks there is nothing to tell given points from added ones, so the chart has to stay
  // as it is.
  for (QvgChartPoint& point : known->ChartPoint()) point.SetInitialPoint(false);
  ASSERT_EQ(kStatusOk, edge->ResetSpineCurveExtendedChartPointsWithBoundaryInterval());
  EXPECT_EQ(count, known->ChartPoint().GetSize()) << "none is known to have been given";

  const FilletPtr alongLine = Fillet(Plane({}, {0, 0, 1}), Plane({}, {0, 1, 0}),
                                     Line({0, 1, 1}, {8, 1, 1}), 1, 1);
  ASSERT_EQ(kStatusOk, QvgBBoundary::Create(alongLine, 0, QvOut(straight)));
  // A straight line has no chart to shorten, and the call says so by its status.
  EXPECT_EQ(kStatusSevere, straight->ResetSpineCurveExtendedChartPointsWithBoundaryInterval());
}

// Between two equal pipes a fillet runs out to nothing, where the pipes on which its path lies
// touch each other.  Before that place the path is no more than a chord.
TEST(QvgBlendXt, RunsOutAtASingularEndOfItsPath) {
  constexpr int kPieces = 6;
  std::vector<QvgVector3d> points;
  for (int i = 0; i <= kPieces; ++i) {
    // The points satisfy both x^2 + y^2 = 36 and y^2 + z^2 = 36. The last x is set to 0 because
    // the computed cosine of pi / 2 isn't exactly zero, and the path must end at the very place
    // where the pipes touch, (0, 6, 0).
    const double angle = QvgMath::Pi_2() * i / kPieces, x = i < kPieces ? 6 * std::cos(angle) : 0;
    points.push_back({x, 6 * std::sin(angle), x});
  }
  QvgIntersectionCurve* const path = IntersectionThrough(Cylinder(6), LyingCylinder(6), points);
  path->SetLimits({points.front(), kLimitPlain}, {points.back(), kLimitSingular});
  const FilletPtr fillet = Fillet(Cylinder(5), LyingCylinder(5), CurvePtr(path), 1, 1);
  ASSERT_TRUE(fillet);
  QvgVector3d last = PointOf(*fillet, 0, 0.5);
  for (int i = 0; i <= 100; ++i) {
    SCOPED_TRACE(i);
    const double s = i / 100.0;
    const QvgVector3d onPipe = PointOf(*fillet, s, 0), onOther = PointOf(*fillet, s, 1);
    EXPECT_NEAR(5, std::hypot(onPipe.x, onPipe.y), 1e-8);
    EXPECT_NEAR(5, std::hypot(onOther.y, onOther.z), 1e-8);
    const QvgVector3d middle = PointOf(*fillet, s, 0.5);
    // The middle goes from about (5.29, 0, 5.29) to (0, 5, 0), which are 9 apart. A hundred steps
    // thus average at least 0.09, and 0.15 leaves room for the bend but not for a jump.
    EXPECT_LT(middle.Distance(last), 0.15);  // no step
    last = middle;
    QvTStructArray<QvgProjPtOnSurf> feet;
    fillet->ProjectPoint(middle, /*nearestOnly=*/true, nullptr, 1e-8, false, feet);
    ASSERT_GT(feet.GetSize(), 0u);
    EXPECT_LT(feet[0].distance, 1e-8);
  }
  // With the centre at (0, 6, 0) both contacts fall on (0, 5, 0), so the whole section shrinks to
  // that point.
  EXPECT_LT(last.Distance({0, 5, 0}), 1e-8);
}

// Between two parallel walls the contacts lie opposite each other, and the fillet is half a pipe.
TEST(QvgBlendXt, MayBeAFullRound) {
  const FilletPtr fillet = Fillet(Plane({}, {0, 0, 1}), Plane({0, 0, 4}, {0, 0, -1}),
                                  Circle(9, 2), 2, 2);
  ASSERT_TRUE(fillet);
  for (const double s : {0.1, 0.6}) {
    const QvgVector2d uv = fillet->GetDomain().PointAt(s, 0.5);
    QvgVector3d d[QvgDerivatives::Count(2, 2)];
    ASSERT_EQ(kStatusOk, fillet->Evaluate(uv, 2, kTol, /*onExtension=*/false, d));
    const double side = std::hypot(d[0].x, d[0].y);
    // Contacts opposite each other allow a half pipe on either side of the path, so the middle may
    // lie 7 or 11 from the axis.
    EXPECT_NEAR(2, std::fabs(side - 9), kTol);
    EXPECT_NEAR(2, d[0].z, kTol);
    const QvgVector3d outward = QvgVector3d(d[0].x, d[0].y, 0) / side;
    // As u is the angle about the axis, the second derivative along u points to the axis and is as
    // long as the distance from it.
    EXPECT_LT(d[QvgDerivatives::Index(2, 0, 2)].Distance(-outward * side), 1e-6);
  }
}

// OpenCASCADE builds the same two fillets on a box and a cylinder, and both the kind of surface
// and its radii have to agree.
TEST(QvgBlendXt, IsACylinderOrATorusWhereOpenCascadeMakesOne) {
  const FilletPtr straight = Fillet(Plane({}, {0, 0, 1}), Plane({}, {0, 1, 0}),
                                    Line({0, 1, 1}, {8, 1, 1}), 1, 1);
  const FilletPtr round = Fillet(Plane({0, 0, 10}, {0, 0, 1}), Cylinder(5), Circle(4, 9), -1, -1);
  // The simpler surface exists only after this call, so it comes before GetBSplineSurfFastApprox.
  ASSERT_EQ(kStatusOk, straight->FastBlendApprox(1e-3));
  ASSERT_EQ(kStatusOk, round->FastBlendApprox(1e-3));
  const auto* const cylinder = QvCast<QvgCylinder>(straight->GetBSplineSurfFastApprox());
  const auto* const torus = QvCast<QvgTorus>(round->GetBSplineSurfFastApprox());
  ASSERT_TRUE(cylinder && torus);

  const BRepAdaptor_Surface along = RoundFace(BRepPrimAPI_MakeBox(8, 9, 9), {4, 0, 0}, 1);
  const BRepAdaptor_Surface about = RoundFace(BRepPrimAPI_MakeCylinder(5, 10), {-5, 0, 10}, 1);
  ASSERT_EQ(GeomAbs_Cylinder, along.GetType());
  ASSERT_EQ(GeomAbs_Torus, about.GetType());
  EXPECT_NEAR(along.Cylinder().Radius(), cylinder->Radius(), kTol);
  EXPECT_NEAR(about.Torus().MajorRadius(), torus->MajorRadius(), kTol);
  EXPECT_NEAR(about.Torus().MinorRadius(), torus->MinorRadius(), kTol);
  for (const FilletPtr& fillet : {straight, round}) {
    for (int i = 0; i <= 10; ++i) {
      // Starts far above the bound, so that a distance left unset can't pass.
      double distance = 1;
      QvgVector2d uv;
      QvgDropPointOnSurface(*fillet->GetBSplineSurfFastApprox(), PointOf(*fillet, i / 10.0, 0.3),
                            uv, &distance);
      EXPECT_LT(distance, kTol);
    }
  }
}

// The radii or the path rule out a cylinder or torus in these cases, and so does the bend of a
// path between pipes for the tube.
TEST(QvgBlendXt, GetsASplineWhereNoPlainSurfaceFits) {
  const SurfacePtr floor = Plane({}, {0, 0, 1}), wall = Plane({}, {0, 1, 0});
  const FilletPtr betweenPipes = Fillet(Cylinder(5), LyingCylinder(10), PathBetweenPipes(), 1, 1);
  const struct {
    const char* what;
    FilletPtr fillet;
  } cases[] = {
      {"between pipes", betweenPipes},
      {"two radii along a line", Fillet(floor, wall, Line({0, 3, 2}, {8, 3, 2}), 2, 3)},
      {"two radii along a circle", Fillet(floor, Cylinder(5), Circle(6.5, 1), 1, 1.5)},
      {"a tube", FilletPtr(new QvgBlendXtLineairV(*betweenPipes))},
  };
  constexpr double kNear = 1e-4;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ASSERT_EQ(kStatusOk, c.fillet->FastBlendApprox(kNear));
    const QvgSurface* const spline = c.fillet->GetBSplineSurfFastApprox();
    ASSERT_TRUE(spline);
    double off = 0;
    for (int i = 0; i <= 100; ++i) {
      for (int j = 0; j <= 20; ++j) {
        const QvgVector3d point = PointOf(*spline, i / 100.0, j / 20.0);
        // Points are compared at equal shares of both domains, so the spline has to keep the
        // parameters and not just the shape.
        off = std::max(off, point.Distance(PointOf(*c.fillet, i / 100.0, j / 20.0)));
      }
    }
    EXPECT_LT(off, 2 * kNear);
    EXPECT_EQ(kStatusOk, c.fillet->FastBlendApprox(kNear / 10));
    // The surface made first stays, even when a later call asks for a finer one. Callers can't
    // refine it by calling again.
    EXPECT_EQ(spline, c.fillet->GetBSplineSurfFastApprox());
  }

  QvPtr<QvgBSplineCurve> path;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment({0, 1, 1}, {8, 1, 1}, 3, QvOut(path)));
  const FilletPtr alongSpline = Fillet(floor, wall, CurvePtr(path), 1, 1);
  EXPECT_EQ(kStatusOk, alongSpline->FastBlendApprox(kNear));
  // The ball leaves a cylinder here too, but the path is a spline and not a line. The call
  // succeeds and yet gives no surface, so callers have to check the pointer as well as the status.
  EXPECT_FALSE(alongSpline->GetBSplineSurfFastApprox());
}

// The exact B-spline of a circle runs with another speed.
TEST(QvgBlendXt, KeepsItsPointsWhenItsPartsBecomeSplines) {
  const FilletPtr fillet = Fillet(Plane({}, {0, 0, 1}), Cylinder(5), Circle(6, 1), 1, 1);
  QvgVector3d expected[10];
  // The conversion changes the fillet in place, so its points have to be noted before it.
  for (int i = 0; i < 10; ++i) expected[i] = PointOf(*fillet, i / 9.0, 0.3);
  QvgApproxParameters settings;
  settings.Tolerance = 1e-4;
  double deviation = 1;
  ASSERT_EQ(kStatusOk, fillet->ConvertToNurbSubGeometry(settings, deviation));
  EXPECT_TRUE(fillet->GetSpineCurve()->IsKindOf(kTypeGeomBSplineCurve));
  EXPECT_LE(deviation, settings.Tolerance);
  for (int i = 0; i < 10; ++i) {
    // The same share must still give the same point, although the new path alone may run at
    // another speed. This checks the parameters as well as the shape.
    EXPECT_LT(PointOf(*fillet, i / 9.0, 0.3).Distance(expected[i]), 2 * settings.Tolerance) << i;
  }
}

TEST(QvgBlendXt, FindsTheSameContactsOnMovedSupports) {
  const FilletPtr fillets[] = {
      Fillet(Plane({}, {0, 0, 1}), Cylinder(5), Circle(6, 1), 1, 1),
      Fillet(Cylinder(5), LyingCylinder(10), PathBetweenPipes(), 1, 1)};
  for (const FilletPtr& fillet : fillets) {
    QvgVector3d expected[10], found[10];
    // Noted while the setting is still untouched, because the next step changes this very fillet.
    for (int i = 0; i < 10; ++i) expected[i] = PointOf(*fillet, i / 9.0, 0.3);
    fillet->SetProjectOnSupport(false);
    for (int i = 0; i < 10; ++i) {
      found[i] = PointOf(*fillet, i / 9.0, 0.3);
      EXPECT_LT(found[i].Distance(expected[i]), 1e-8);
    }
  }
}

TEST(QvgBlendXt, AnswersForWhatIsNoFillet) {
  const SurfacePtr floor = Plane({}, {0, 0, 1}), wall = Plane({}, {0, 1, 0});
  const CurvePtr path = Line({0, 1, 1}, {8, 1, 1}), edge = Line({0, 0, 1}, {8, 0, 1});
  // Small misses are accepted: a path that rises by 0.0005, or an edge that ends 1.1 from the
  // centre of a ball of radius 1. A path 7 from the wall is not. Missing parts and bad radii each
  // have their own status.
  const struct {
    const char* what;
    SurfacePtr side0, side1;
    CurvePtr path, edge;
    double radius;
    enum_QvStatus status;
  } cases[] = {
      {"a fillet", floor, wall, path, nullptr, 1, kStatusOk},
      {"along an edge", floor, nullptr, path, edge, 1, kStatusOk},
      {"whose path runs a little beside", floor, wall, Line({0, 1, 1}, {8, 1, 1.0005}), nullptr, 1,
       kStatusOk},
      {"along an edge beside the ball", floor, nullptr, path, Line({0, 0, 1}, {8, -0.1, 1}), 1,
       kStatusOk},
      {"no path", floor, wall, nullptr, nullptr, 1, kStatusNullPointer},
      {"neither support nor edge", floor, nullptr, path, nullptr, 1, kStatusNullPointer},
      {"no radius", floor, wall, path, nullptr, 0, kStatusInvalidInput},
      {"no number", floor, wall, path, nullptr, NAN, kStatusInvalidInput},
      {"far from its supports", floor, wall, Line({0, 7, 1}, {8, 7, 1}), nullptr, 1, kStatusSevere},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Set up by hand and not through Create, so that bad input gets as far as the evaluations and
    // their statuses can be seen.
    QvPtr<QvgBlendXt> fillet = new QvgBlendXt;
    // Both parameters run from 0 to 1, so (0.5, 0.5) is the middle of the fillet.
    fillet->GetParam()->SetParam(QvgParam1d({0, 1}, 1, 0), QvgParam1d({0, 1}, 1, 0));
    fillet->Initialize(c.side0, c.side1, c.path, c.radius, c.radius);
    // The edge takes the place of the missing support of side 1, and is given after Initialize has
    // set the sides.
    if (c.edge) fillet->SetCliffEdgeCurve(1, c.edge);
    QvgVector3d point, normal;
    QvTStructArray<QvgProjPtOnSurf> feet;
    EXPECT_EQ(c.status, fillet->EvaluatePoint({0.5, 0.5}, point));
    EXPECT_EQ(c.status, fillet->EvaluateNormal({0.5, 0.5}, kTol, /*onExtension=*/false, normal));
    fillet->ProjectPoint({4, 1, 0}, /*nearestOnly=*/true, nullptr, kTol, false, feet);
    // A projection has to find nothing on what is no fillet. The point (4, 1, 0) is where a sound
    // one touches the floor.
    EXPECT_EQ(c.status == kStatusOk, feet.GetSize() > 0);
  }
}
