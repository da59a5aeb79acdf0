/*
 * Checks packing from the choice of a face's kind to the body that is read back. Most bodies are
 * made by hand: Drawn turns corners of the parameter plane into curves on a surface, and Sheet
 * joins such curves into a body of one face. The tests then look at the records directly, or write
 * the packed body to a file in memory and read it again, which also shows whether the reader can
 * rebuild what the records leave out. The last test damages a sound body in one way at a time and
 * expects nothing to be packed.
 */
#include "prc/compact/QvXKPackedBody.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/blends/QvgBlendXt.h"
#include "geometry/intersections/QvgSatCrvOnSurf.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "prc/compact/QvXKFaceKinds.h"
#include "prc/compact/QvXKIsoAnalysis.h"
#include "tests/support/Bodies.h"
#include "tests/support/BodyTruths.h"
#include "tests/support/Intersections.h"
#include "tests/support/PrcCompact.h"
#include "tests/support/ReadBodies.h"

static constexpr double kTolerance = 0.001;

using Curves = std::vector<QvPtr<QvgCurve>>;

// The loop that runs straight through these places of the parameter plane, and back.
static Curves Drawn(const QvCstPtr<QvgSurface>& surface, const std::vector<QvgVector2d>& places) {
  Curves curves;
  for (std::size_t i = 0; i < places.size(); ++i) {
    QvPtr<QvgBSplineCurve> trace;
    QvPtr<QvgSatCrvOnSurf> curve;
    // The remainder closes the loop: with four places, the last curve runs from place 3 back to
    // place 0.
    const QvgVector3d start(places[i]), end(places[(i + 1) % places.size()]);
    EXPECT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment(start, end, 2, QvOut(trace)));
    EXPECT_EQ(kStatusOk, QvgSatCrvOnSurf::CreateSimple(surface, trace, QvOut(curve)));
    curves.push_back(curve);
  }
  return curves;
}

// A body of one face, whose loops run along these curves.
static QvPtr<QvBrepData> Sheet(const QvCstPtr<QvgSurface>& surface,
                               const std::vector<Curves>& loops) {
  const QvPtr<QvFace> face = new QvFace;
  for (const Curves& curves : loops) {
    std::vector<QvPtr<QvVertex>> vertices;
    // Only the start of each curve makes a vertex, so the curves have to follow each other head to
    // tail. A loop of a single curve gets one vertex, which is both start and end of its edge.
    for (const QvPtr<QvgCurve>& curve : curves) {
      QvgVector3d start, end;
      curve->GetEnds(start, end);
      vertices.push_back(new QvUniqueVertex(start, 1e-6));
    }
    const QvPtr<QvLoop> loop = new QvLoop(QvSense::kSame);
    face->AddLoop(loop);
    for (std::size_t i = 0; i < curves.size(); ++i) {
      const QvPtr<QvCoEdge> coedge = new QvCoEdge;
      coedge->SetEdge(new QvEdge(vertices[i], vertices[(i + 1) % curves.size()], curves[i],
                                 QvgInterval(), 1e-6));
      coedge->SetOrientationWithLoop(QvSense::kSame);
      loop->AddCoEdge(coedge);
    }
  }
  face->SetSurface(surface);
  QvPtr<QvBrepData> body;
  EXPECT_EQ(kStatusOk,
            QvBrepData::CreateFromFace(face, QvSense::kSame, nullptr, 0, QvOut(body)));
  return body;
}

// A piece of a ring, between two arcs.
static Curves SectorOfRing() {
  // Both arcs cover 0 to 60 degrees; the inner one is reversed so that the outline keeps running
  // one way round.
  const auto arc = [](double radius, bool isBack) -> QvPtr<QvgCurve> {
    QvPtr<QvgCircle> circle;
    QvgCircle::CreateDeg(QvgAxis2Placement(), radius, QvOut(circle));
    circle->Trim({0, 60});
    if (isBack) circle->Reverse();
    return circle;
  };
  // The direction at 60 degrees, (cos 60, sin 60). The second line starts at 5 * out and goes one
  // unit inwards, to 4 * out, where the reversed inner arc begins.
  const QvgVector3d out(0.5, std::sqrt(0.75), 0);
  return {QvgLine::Create({4, 0, 0}, {1, 0, 0}, {0, 1}, 3), arc(5, false),
          QvgLine::Create(5 * out, -out, {0, 1}, 3), arc(4, true)};
}

// An iso kind needs one loop of four sides that follow the parameter lines of the surface; the
// later cases each break one of these conditions and have to fall back to the general kind of the
// same surface. For a spline the sides must also be the borders of the whole patch, which here
// goes from 0 to 10 both ways: the rectangle from 1 to 5 follows parameter lines and is still no
// iso face.
TEST(QvXKPackedBody, KnowsPatchesBetweenLinesOfTheirSurface) {
  const QvgAxis2Placement place({1, 2, 3}, {0, 1, 1}, {1, 0, 0});
  const auto plane = NewSurface<QvgPlane>(QvgAxis2Placement());
  const auto cylinder = NewSurface<QvgCylinder>(place, 2.0);
  const auto cone = NewSurface<QvgCone>(place, 2.0, 30.0, false);
  const auto sphere = NewSurface<QvgSphere>(place, 2.0);
  const auto torus = NewSurface<QvgTorus>(place, 5.0, 2.0);
  const auto patch = NewPatch(0.2, 1);
  const auto rectangle = [](const QvCstPtr<QvgSurface>& surface, double u0, double v0, double u1,
                            double v1) {
    return Sheet(surface, {Drawn(surface, {{u0, v0}, {u1, v0}, {u1, v1}, {u0, v1}})});
  };
  const Curves outline = Drawn(plane, {{0, 0}, {9, 0}, {9, 9}, {0, 9}});
  const Curves hole = Drawn(plane, {{1, 1}, {1, 2}, {2, 2}, {2, 1}});
  // In "beyond its tip", the radius 2 and the angle of 30 degrees put the tip at v = -4 along the
  // slant, or near -3.46 along the axis, so -9 to -5 lies past it either way. In "a slanted cut",
  // the upper side goes from v = 5 to v = 3 and so follows no parameter line. In "a sector of a
  // flat ring", four sides are not enough, because two of them are arcs in a plane.
  const struct {
    const char* what;
    QvPtr<QvBrepData> body;
    unsigned kind;
  } cases[] = {
      {"the side of a box", MakeBox(), kTypeXKIsoBSplineSurface},
      {"a rectangle", Sheet(plane, {outline}), kTypeXKIsoPlane},
      {"a band of a cylinder", rectangle(cylinder, 10, 0, 100, 3), kTypeXKIsoCylinder},
      {"more than half of one", rectangle(cylinder, 10, 0, 300, 3), kTypeXKIsoCylinder},
      {"a band of a cone", rectangle(cone, 10, 0, 100, 3), kTypeXKIsoCone},
      {"beyond its tip", rectangle(cone, 10, -9, 100, -5), kTypeXKIsoCone},
      {"a patch of a ball", rectangle(sphere, 10, -20, 100, 50), kTypeXKIsoSphere},
      {"a patch of a ring", rectangle(torus, 10, 20, 100, 150), kTypeXKIsoTorus},
      {"a whole patch", rectangle(patch, 0, 0, 10, 10), kTypeXKIsoBSplineSurface},
      {"five sides", Sheet(plane, {Drawn(plane, {{0, 0}, {9, 0}, {9, 5}, {5, 9}, {0, 9}})}),
       kTypeXKAnaPlane},
      {"two loops", Sheet(plane, {outline, hole}), kTypeXKAnaPlane},
      {"a sector of a flat ring", Sheet(plane, {SectorOfRing()}), kTypeXKAnaPlane},
      {"a slanted cut",
       Sheet(cylinder, {Drawn(cylinder, {{10, 0}, {100, 0}, {100, 5}, {10, 3}})}),
       kTypeXKAnaCylinder},
      {"a part of a patch", rectangle(patch, 1, 1, 5, 5), kTypeXKAnaBSplineSurface},
      {"a part of a flat one", rectangle(NewPatch(0.2, 0), 0, 0, 10, 7), kTypeXKAnaBSplineSurface},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvXKPackedBody packed(kTolerance);
    ASSERT_EQ(1, packed.Pack(*c.body));
    // Each face of the first shell has to be of the expected kind, so the box is tested on all its
    // sides.
    for (const QvXKPackedBody::Face& face : packed.Connexes().at(0).at(0)) {
      EXPECT_EQ(c.kind, face.record->GetType());
      EXPECT_EQ(face.record->IsIsoFace(), face.record->GetIsoFaceData().has_value());
    }
  }
}

// The loop runs through the seam there and back.
TEST(QvXKPackedBody, ASeamIsStoredOnce) {
  const auto cylinder = NewSurface<QvgCylinder>(QvgAxis2Placement(), 2.0);
  const QvgDomain turn({0, 0}, {360, 3});
  QvPtr<QvgBSplineSurface> spline;
  // The same full turn as a spline surface. It covers the whole spline, yet its seam makes it a
  // general face, while the cylinder stays an iso face.
  ASSERT_EQ(kStatusOk, cylinder->MakeQvNurb(&turn, QvgApproxParameters(), QvOut(spline)));
  const struct {
    QvCstPtr<QvgSurface> surface;
    unsigned kind;
  } cases[] = {{cylinder, kTypeXKIsoCylinder},
               {QvCstPtr<QvgSurface>(spline), kTypeXKAnaBSplineSurface}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.kind);
    const QvPtr<QvBrepData> body =
        Sheet(c.surface, {Drawn(c.surface, {{0, 0}, {360, 0}, {360, 3}, {0, 3}})});
    const auto& sides = body->GetFace(0)->Loops()[0]->CoEdges();
    // Side 1 goes up at u = 360 and side 3 comes down at u = 0, which is the same line in space.
    // Sharing the edge and reversing the sense of side 3 makes it a seam.
    sides[3]->SetEdge(sides[1]->Edge());
    sides[3]->SetOrientationWithLoop(QvSense::kOpposite);
    QvXKPackedBody packed(kTolerance);
    ASSERT_EQ(1, packed.Pack(*body));
    const QvXKFace& record = *packed.Connexes()[0][0][0].record;
    EXPECT_EQ(c.kind, record.GetType());
    // Reading the file back shows that the shared edge can be resolved in both kinds of record.
    EXPECT_TRUE(ReadBodies(PrcExact::FileOf({PrcCompact::Body(packed)})).bodies.at(0));
    if (!record.IsIsoFace()) continue;
    // Sides 0, 1 and 2 bring new edges with the numbers 0, 1 and 2. Side 3 uses the edge of side
    // 1, so the fourth reference is 1, while the third side refers to nothing. The fourth corner
    // is then known from the seam and not stored.
    EXPECT_EQ(-1, record.GetIsoFaceData()->edge3Ref);
    EXPECT_EQ(1, record.GetIsoFaceData()->edge4Ref);
    EXPECT_FALSE(record.GetIsoFaceData()->compactFourthPt);
  }
}

// Whoever packs may choose the kind, also for a surface that only has the shape.
TEST(QvXKIsoAnalysis, FindsOutWhatTheRecordTellsBesideTheSides) {
  const auto analyse = [](QvXKPacking& packing, const QvFace& face, auto record) {
    // Taken before the move: the record stays at its address when the packing becomes its owner,
    // so the reference holds. Returning by value hands the caller a copy.
    const auto& made = *record;
    packing.XKSetTarget(&face, std::move(record));
    // InitXKIsoFace works on the records of the face and its edges, so both are set first, as
    // PackIso does.
    for (const QvPtr<QvCoEdge>& side : face.Loops()[0]->CoEdges()) packing.AddEdge(*side);
    EXPECT_EQ(1, InitXKIsoFace(packing, face, QvSense::kSame));
    return made;
  };
  const QvPtr<QvBrepData> strip = MakeStrip(1);
  QvXKPacking ofStrip(kTolerance);
  const auto plane = analyse(ofStrip, *strip->GetFace(0), std::make_unique<QvXKIsoPlane>());
  // The direction of the normal is left open; only its axis is tested.
  EXPECT_EQ(1, std::fabs(plane.Normal().z));

  // A ball of radius 2 rolls between a floor and the wall of a round room.
  const auto floor = NewSurface<QvgPlane>(QvgAxis2Placement());
  // The centre of the ball stays 2 above the floor and 2 inside the wall, so its path is a circle
  // of radius 10 - 2 = 8 at height 2. The fillet has the shape of a torus with the radii 8 and 2,
  // though its surface is a blend.
  const auto wall = NewSurface<QvgCylinder>(QvgAxis2Placement(), 10.0);
  QvPtr<QvgCircle> path;
  QvPtr<QvgBlendXt> made;
  QvgCircle::CreateDeg({{0, 0, 2}, {0, 0, 1}, {1, 0, 0}}, 8.0, QvOut(path));
  path->Trim({0, 90});
  ASSERT_EQ(kStatusOk, QvgBlendXt::Create(floor, wall, QvCstPtr<QvgCurve>(path), 2.0, 2.0,
                                          QvOut(made)));
  const QvCstPtr<QvgSurface> fillet(made);
  // The first corner stands again at the end, so that four corners can be taken from index 0 or
  // from index 1. From 0 the loop begins with a side along the path, from (0, 0) to (90, 0); from
  // 1 it begins with a side across it, from (90, 0) to (90, 1).
  const std::vector<QvgVector2d> corners = {{0, 0}, {90, 0}, {90, 1}, {0, 1}, {0, 0}};
  for (const int first : {0, 1}) {
    const QvPtr<QvBrepData> body =
        Sheet(fillet, {Drawn(fillet, {corners.begin() + first, corners.begin() + first + 4})});
    QvXKPacking packing(kTolerance);
    const auto torus = analyse(packing, *body->GetFace(0), std::make_unique<QvXKIsoTorus>());
    // Which of the two radii comes first follows from the side the loop begins with, not from the
    // surface.
    EXPECT_EQ(first == 0, torus.MajorRadiusIsFirst());
  }
}

TEST(QvXKPackedBody, TheTipOfAConeComesBackWithoutACurve) {
  const ReadBodies before(BodyTruths("cone-apex").File());
  QvXKPackedBody packed(kTolerance);
  ASSERT_EQ(1, packed.Pack(*before.bodies.at(0)));
  const ReadBodies after(PrcExact::FileOf({PrcCompact::Body(packed)}));
  QvSArray<QvPtr<QvCoEdge>> plain, compact;
  before.bodies[0]->GetCoEdges(plain);
  after.bodies.at(0)->GetCoEdges(compact);
  // The comparison below goes by position, so it needs the same number of coedges, in the same
  // order, before and after.
  ASSERT_EQ(plain.GetSize(), compact.GetSize());
  int tips = 0;
  for (unsigned i = 0; i < plain.GetSize(); ++i) {
    EXPECT_EQ(plain[i]->Curve3d() == nullptr, compact[i]->Curve3d() == nullptr);
    tips += plain[i]->Curve3d() == nullptr;
  }
  // Without this count the loop above would also pass if neither body had a tip.
  EXPECT_EQ(1, tips);
}

// Its tube touches itself in the middle: the one point that bounds the face.
TEST(QvXKPackedBody, ARingMayBeBoundedByAPointAlone) {
  // With both radii 2, the distance from the axis at v = 180 is 2 + 2 * cos 180 = 0, so that whole
  // parameter line falls onto the origin.
  const auto ring = NewSurface<QvgTorus>(QvgAxis2Placement(), 2.0, 2.0);
  const QvPtr<QvgCurve> nowhere = QvgLine::Create({0, 0, 0}, {1, 0, 0}, {0, 0}, 3);
  QvPtr<QvgCircle> tiny;
  QvPtr<QvgBSplineCurve> trace;
  // The grid of vertices is a hundredth of the tolerance, 0.00001 here; the circle is only
  // 0.000004 across.
  QvgCircle::CreateDeg(QvgAxis2Placement(), 2e-6, QvOut(tiny));
  QvgBSplineCurve::CreateLineSegment({0, 180, 0}, {360, 180, 0}, /*dimension=*/2, QvOut(trace));
  const struct {
    const char* what;
    QvPtr<QvgCurve> curve;
    QvPtr<QvgBSplineCurve> trace;
  } cases[] = {{"without a curve", nullptr, nullptr},
               {"a curve that stays there", nowhere, nullptr},
               {"a circle smaller than the grid", tiny, nullptr},
               {"a trace that stays there", nullptr, trace}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Sheet takes the vertex from a curve, so the loop is made with the line of no length first.
    // Curve and trace of each case then replace it, and the vertex at the origin stays.
    const QvPtr<QvBrepData> body = Sheet(ring, {{nowhere}});
    QvCoEdge& tip = *body->GetFace(0)->Loops()[0]->CoEdges()[0];
    tip.Edge()->SetCurve(c.curve);
    tip.SetCurveUV(c.trace);
    QvXKPackedBody packed(kTolerance);
    ASSERT_EQ(1, packed.Pack(*body));
    const ReadBodies after(PrcExact::FileOf({PrcCompact::Body(packed)}));
    EXPECT_TRUE(after.bodies.at(0) &&
                QvCast<QvgTorus>(after.bodies[0]->GetFace(0)->Surface()));
  }
}

// Its outline has no other way to the point and back.
TEST(QvXKPackedBody, APatchThatEndsInAPointKeepsACurveThere) {
  QvTStructArray<QvgVector3d> poles;
  // The first two of the 2 x 2 poles coincide, so one side of the patch shrinks to the origin.
  // With degree 1 and double knots at both ends, the corners of the patch are the poles
  // themselves.
  for (const QvgVector2d& pole : {QvgVector2d(), QvgVector2d(), {4, 0}, {4, 4}}) {
    poles.Add(QvgVector3d(pole));
  }
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  for (const double knot : {0.0, 1.0}) {
    knots.Add(knot);
    mults.Add(2);
  }
  QvPtr<QvgBSplineSurface> patch;
  ASSERT_EQ(kStatusOk, QvgBSplineSurface::Create(poles, nullptr, knots, knots, mults, mults, 1, 1,
                                                 nullptr, nullptr, QvOut(patch)));
  const QvCstPtr<QvgSurface> surface = patch;
  const QvPtr<QvBrepData> body =
      Sheet(surface, {Drawn(surface, {{0, 0}, {1, 0}, {1, 1}, {0, 1}})});
  QvXKPackedBody packed(kTolerance);
  ASSERT_EQ(1, packed.Pack(*body));
  const ReadBodies after(PrcExact::FileOf({PrcCompact::Body(packed)}));
  QvSArray<QvPtr<QvCoEdge>> coedges;
  after.bodies.at(0)->GetCoEdges(coedges);
  // All four sides come back, the one without length included. Unlike the tip of a cone, it is
  // part of a longer loop and keeps its curve.
  ASSERT_EQ(4u, coedges.GetSize());
  for (const QvPtr<QvCoEdge>& coedge : coedges) EXPECT_TRUE(coedge->Curve3d());
}

TEST(QvXKPackedBody, PacksNothingOfABodyThatLacksSomething) {
  const double none = std::nan("");
  const struct {
    const char* what;
    std::function<void(QvFace&, QvCoEdge&)> damage;
  } cases[] = {
      {"a surface", [](QvFace& face, QvCoEdge&) { face.SetSurface(nullptr); }},
      {"a vertex", [](QvFace&, QvCoEdge& coedge) { coedge.SetEnd(nullptr); }},
      {"a sense", [](QvFace&, QvCoEdge& coedge) {
         coedge.SetOrientationWithLoop(QvSense::kUnknown);
       }},
      {"curves", [](QvFace&, QvCoEdge& coedge) {
         // The trace in the parameter plane goes too, so that nothing but the ends is left to
         // describe this side.
         coedge.SetCurveUV(nullptr);
         coedge.Edge()->SetCurve(nullptr);
       }},
      {"a number", [none](QvFace&, QvCoEdge& coedge) {
         coedge.SetStart(new QvUniqueVertex({none, 0, 0}, 0));
       }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvBrepData> body = MakeStrip(1);
    QvFace& face = *body->GetFace(0);
    c.damage(face, *face.Loops()[0]->CoEdges()[1]);
    QvXKPackedBody packed(kTolerance);
    EXPECT_EQ(0, packed.Pack(*body));
    // Pack makes the slots for the faces before it tests anything, so an empty result shows that a
    // failure clears them again.
    EXPECT_TRUE(packed.Connexes().empty());
  }
  const QvPtr<QvBrepData> twice = MakeStrip(1);
  // The other sense makes no difference: the face itself may stand in one place only.
  twice->Connexes()[0]->Shells()[0]->AddFace(twice->GetFace(0), QvSense::kOpposite);
  EXPECT_EQ(0, QvXKPackedBody(kTolerance).Pack(*twice));
  // A tolerance of zero gives no grid to round to, and a body without faces leaves nothing to
  // pack.
  EXPECT_EQ(0, QvXKPackedBody(0.0).Pack(*MakeBox()));
  EXPECT_EQ(0, QvXKPackedBody(kTolerance).Pack(QvBrepData()));
}
