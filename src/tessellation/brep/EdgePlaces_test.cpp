/*
 * Checks that known places lie on their surfaces, that they spare the search where they are right,
 * and that wrong ones still lead to the right point. The first two tests work on single curves and
 * points. The last one meshes whole bodies, pegs whose upper edge refers to altered copies of the
 * surfaces of its faces, and counts how often each side of a triangle is used, so that a gap
 * between two faces shows.
 */
#include "tessellation/brep/EdgePlaces.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>

#include "foundation/QvBudget.h"
#include "foundation/QvScopedValue.h"
#include "geometry/blends/QvgBlendXtLineairV.h"
#include "prc/model/QvSourceForQvg.h"
#include "tessellation/brep/TessellateCurve.h"
#include "tests/support/MeshedBody.h"
#include "tests/support/Tee.h"

static void Identify(const QvgSurface& surface, unsigned int identifier) {
  QvSource source;
  source.ModellerData().SetPersistentId(identifier);
  qvstep_SetSourceAsAdditionalData(const_cast<QvgSurface&>(surface), new QvSourceForQvg(source));
}

// The surface has all points where their curve says.
static void ExpectKnownPlaces(const QvgSurface& surface, int known,
                              const QvTStructArray<QvTessellatedPoint>& points) {
  // An empty array would pass the loop without a check. Four points or more also leave some
  // between the ends, which stPlaceArcAcross needs.
  EXPECT_LT(3u, points.GetSize());
  for (const QvTessellatedPoint& point : points) {
    QvgVector3d there;
    EXPECT_EQ(kStatusOk, surface.EvaluatePoint(
                             stPlaceOnSurface(surface, point.KnownPlace(known)), there));
    EXPECT_NEAR(0, there.Distance(point.Point3d()), 1e-6);
  }
}

// On both faces, whether v across the fillet is a part or an angle.
TEST(EdgePlaces, EdgesOfFilletsKnowThem) {
  const Tee tee(61);
  const QvGraphicParameters settings = MeshSettings(0.03);
  QvTStructArray<QvTessellatedPoint> points;
  for (const QvCstPtr<QvgBlendXt>& fillet :
       {tee.fillet, QvCstPtr<QvgBlendXt>(QvPtr<QvgBlendXt>(new QvgBlendXtLineairV(*tee.fillet)))}) {
    for (int side = 0; side < 2; ++side) {
      SCOPED_TRACE(testing::Message() << "side " << side << " of type " << fillet->GetType());
      const QvCstPtr<QvgCurve> edge = fillet->GetBoundaryCurve(side);
      const QvgSurface &support = *fillet->GetSurface(side), &other = *fillet->GetSurface(1 - side);
      ASSERT_EQ(kStatusOk, TessellateCurve(edge, nullptr, settings, points));
      EXPECT_EQ(0, stFindKnownSurface(edge, *fillet));
      EXPECT_EQ(1, stFindKnownSurface(edge, support));
      // The edge knows only the support on its own side; the one across the fillet has to be
      // searched.
      EXPECT_EQ(-1, stFindKnownSurface(edge, other));
      ExpectKnownPlaces(*fillet, 0, points);
      ExpectKnownPlaces(support, 1, points);
      // Without effort a search would find nothing.
      const QvScopedValue none(theSearchEffort, QvBudget{0});
      QvTStructArray<QvgVector2d> places;
      EXPECT_EQ(kStatusOk, stFindPlaces(support, points[1], 1, 1e-6, nullptr, false, places));
      // The same call with -1 must search and fails, which proves that the one before it did not
      // search. The effort has to be back before the arc below, whose two ends are sought.
      EXPECT_NE(kStatusOk, stFindPlaces(support, points[1], -1, 1e-6, nullptr, false, places));
    }
  }

  QvPtr<QvgCurve> arc;
  ASSERT_EQ(kStatusOk, tee.fillet->CreateIso(0.3, 1e-9, /*isU=*/true, QvOut(arc)));
  ASSERT_EQ(kStatusOk, TessellateCurve(arc, nullptr, settings, points));
  EXPECT_TRUE(stPlaceArcAcross(arc, *tee.fillet, 1e-6, nullptr, false, points));
  ExpectKnownPlaces(*tee.fillet, 0, points);
  EXPECT_FALSE(stPlaceArcAcross(arc, *tee.standing, 1e-6, nullptr, false, points));
}

TEST(EdgePlaces, WrongOnesCostASearch) {
  const QvCstPtr<QvgSurface> pipe = Tee::Pipe({0, 0, 1}, 5);
  // One place is finite but elsewhere, one infinite and one not a number. A distance that is NaN
  // fails the comparison with the tolerance, so it leads to the search like one that is too large.
  for (const QvgVector2d& known : {QvgVector2d(2, 3), {1, HUGE_VAL}, {std::nan(""), 3}}) {
    QvTessellatedPoint point(0, QvgVector3d(5, 0, 3));
    point.SetKnownPlace(1, known);
    QvTStructArray<QvgVector2d> places;
    EXPECT_EQ(kStatusOk, stFindPlaces(*pipe, point, 1, 1e-6, nullptr, false, places));
    ASSERT_EQ(1u, places.GetSize());
    QvgVector3d there;
    pipe->EvaluatePoint(places[0], there);
    EXPECT_NEAR(0, there.Distance(point.Point3d()), 1e-9);
  }
}

namespace {

/// A peg whose top lies on a pipe.  Its upper edge knows copies of both surfaces.
struct Peg {
  static constexpr double kPeg = 5, kPipe = 10;

  struct Known {
    QvPtr<QvgSurface> wall, roof;
    QvPtr<QvgIntersectionCurve> curve;
  };

  // `change` runs twice: first on the bare copies, while `curve` is still null, and again once the
  // curve exists. The faces keep the unchanged `wall` and `roof`, so the curve's places can
  // disagree with them.
  explicit Peg(const std::function<void(Known&)>& change, bool goesOn) {
    QvCstPtr<QvgSurface> wall = Tee::Pipe({0, 0, 1}, kPeg), roof = Tee::Pipe({1, 0, 0}, kPipe);
    Identify(*wall, 7);
    Identify(*roof, 8);
    Known known;
    EXPECT_EQ(kStatusOk, wall->Copy(QvOut(known.wall)));
    EXPECT_EQ(kStatusOk, roof->Copy(QvOut(known.roof)));
    change(known);
    std::vector<QvgVector3d> points;
    for (int i = 0; i <= 40; ++i) {
      // The remainder makes point 40 equal to point 0 to the last bit, where the sine of a full
      // turn would leave a tiny rest. The height runs from 10 at y = 0 down to 8.66 at y = 5 or
      // -5.
      const double angle = 2 * QvgMath::Pi() * (i % 40) / 40, y = kPeg * std::sin(angle);
      points.push_back({kPeg * std::cos(angle), y, std::sqrt(kPipe * kPipe - y * y)});
    }
    known.curve = IntersectionThrough(QvCstPtr<QvgSurface>(known.wall),
                                      QvCstPtr<QvgSurface>(known.roof), points);
    change(known);
    const int low = body.AddCircle({0, 0, 0}, kPeg, 0), edge = body.AddEdge(known.curve);
    body.AddLid({0, 0, 0}, low, /*up=*/false);
    body.AddFace(wall, {{low, true}, {edge, false}});
    body.AddFace(roof, {{edge, true}});
    if (!goesOn) return;
    const int top = body.AddCircle({0, 0, 15}, kPeg, 0);
    // The wall goes on above the roof, up to z = 15, so that the edge now bounds three faces.
    body.AddFace(wall, {{edge, true}, {top, false}});
    body.AddLid({0, 0, 15}, top, /*up=*/true);
  }

  RingedBody body;
};

// How often the sides of triangles are used, whichever way: side by side, how many there are.
std::map<int, int> UsesOfSides(const Triangles& triangles) {
  using Point = std::array<double, 3>;
  std::map<std::pair<Point, Point>, int> uses;
  for (const auto& t : triangles) {
    for (int i = 0; i < 3; ++i) {
      const QvgVector3d &a = t[i], &b = t[(i + 1) % 3];
      const Point from = {a.x, a.y, a.z}, to = {b.x, b.y, b.z};
      // Ordering the two ends makes both directions one key. The coordinates are compared exactly,
      // so even a tiny gap counts as two different sides. A closed tetrahedron gives {2: 6}, six
      // sides used twice each.
      ++uses[std::minmax(from, to)];
    }
  }
  std::map<int, int> counts;
  for (const auto& side : uses) ++counts[side.second];
  return counts;
}

}  // namespace

// Files may call surfaces alike that are not.
TEST(EdgePlaces, WrongOnesOpenNothing) {
  const auto reverse = [](Peg::Known& known) {
    // Acts only in the call without a curve, so that the copy is reversed once, and before the
    // curve is built on it.
    if (!known.curve) known.wall->Reverse(/*analyticU=*/true);
  };
  const struct {
    const char* what;
    std::function<void(Peg::Known&)> change;  // before there is a curve, and after
    bool goesOn = false;
  } cases[] = {
      {"sound ones", [](Peg::Known&) {}},
      {"one identifier for all", [](Peg::Known& k) { Identify(*k.wall, 8); }},
      {"identifiers exchanged",
       [](Peg::Known& k) {
         // The wall's face, number 7, now finds the copy of the roof under its number and is
         // offered that surface's parameters. They may count only where the wall has the point
         // there too.
         Identify(*k.wall, 8);
         Identify(*k.roof, 7);
       }},
      {"a copy whose u runs backwards", reverse},
      {"a copy with u and v exchanged",
       [](Peg::Known& k) {
         if (!k.curve) k.wall->SwapUV();
       }},
      {"places a turn beyond the domain",
       [](Peg::Known& k) {
         // The chart with the places exists only in the second call.
         if (!k.curve) return;
         for (QvgChartPoint& point : k.curve->ChartPoint()) {
           for (QvgVector2d& uv : point.uv) uv.x += 2 * QvgMath::Pi();
         }
       }},
      {"three faces at the edge", [](Peg::Known&) {}, true},
      {"three faces, and a copy that runs backwards", reverse, true},
  };
  for (const auto& c : cases) {
    for (unsigned int first = 0; first < 3; ++first) {
      SCOPED_TRACE(testing::Message() << c.what << ", first " << first);
      const Peg peg(c.change, c.goesOn);
      const MeshedBody mesh(*peg.body.Make(first), MeshSettings(0.03));
      EXPECT_EQ(0, mesh.failures);
      const std::map<int, int> uses = UsesOfSides(mesh.triangles);
      // The map is sorted, so its ends are the smallest and the largest number of uses. A smallest
      // of 2 means that no side is left open; a largest of 3 comes from the edge where three faces
      // meet.
      EXPECT_EQ(2, uses.begin()->first);
      EXPECT_EQ(c.goesOn ? 3 : 2, uses.rbegin()->first);
    }
  }
}
