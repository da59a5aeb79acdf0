/*
 * Checks both ways of placing a point. The first test builds points from known (u, v) on several
 * kinds of surface, some shifted off along the normal, and expects the same answer with and
 * without a guess. The second asks for the nearest place inside the domain, and for the error when
 * there is none.
 */
#include "geometry/intersections/QvgDropOnExtendedSurface.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/blends/QvgBlendXt.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "tests/support/Intersections.h"

TEST(QvgDropOnExtendedSurface, FindsPlacesOnTheSurfaceAlone) {
  const QvgAxis2Placement place({}, {0, 0, 1}, {1, 0, 0});
  const QvCstPtr<QvgSurface> plane = NewSurface<QvgPlane>(place), sheet = NewPatch(0.5, 0.7),
                             pipe = NewSurface<QvgCylinder>(place, 2.0),
                             spindle = NewSurface<QvgTorus>(place, 1.0, 2.0),
                             above = NewSurface<QvgOffsetSurface>(0.5, sheet);
  // A ball of radius 1 rolls a quarter of the way round the pipe.
  QvPtr<QvgBSplineCurve> path;
  // The ball's centre stays 1 above the plane and 2 + 1 = 3 from the pipe's axis, hence a circle
  // of radius 3 at height 1.
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateQuadraticCircleSegment(
                           {{0, 0, 1}, {0, 0, 1}, {1, 0, 0}}, 3, 0, QvgMath::Pi() / 2, 3,
                           QvOut(path)));
  QvPtr<QvgBlendXt> made;
  ASSERT_EQ(kStatusOk,
            QvgBlendXt::Create(plane, pipe, QvCstPtr<QvgCurve>(path), 1, 1, QvOut(made)));
  const QvCstPtr<QvgSurface> fillet = made;
  // The point at (u, v), moved by `off` along the normal; u and v may lie beyond the domain.
  const auto beside = [](const QvCstPtr<QvgSurface>& surface, double u, double v, double off) {
    QvgVector3d d[4], normal;
    surface->Evaluate({u, v}, 1, 1e-9, /*onExtension=*/true, d);
    surface->EvaluateNormal({u, v}, 1e-9, /*onExtension=*/true, normal);
    return d[0] + off * normal;
  };
  // The heights lie on either side of the 5e-5 limit: 3e-5 is found, 1e-4 is not. At 1e-6 the
  // first try of the guess, which allows 1e-8, is not enough, and a later search has to find the
  // point. Angles are in degrees, so (0, 2, 5) on the pipe is at u = 90, and a guess of 250 starts
  // 160 degrees away.
  const struct {
    const char* what;
    const QvCstPtr<QvgSurface>& surface;
    QvgVector3d point;
    bool found;
    QvgVector2d uv, guess;
  } cases[] = {
      {"a little above a plane", plane, {1, 2, 3e-5}, true, {1, 2}, {0, 0}},
      {"farther above", plane, {1, 2, 1e-4}, false, {}, {0, 0}},
      {"beyond the edge of a spline", sheet, beside(sheet, 11, 4, 0), true, {11, 4}, {9, 4}},
      {"a little above that", sheet, beside(sheet, 12, 4, 1e-6), true, {12, 4}, {9, 4}},
      {"farther above", sheet, beside(sheet, 11, 4, 0.01), false, {}, {9, 4}},
      {"on an offset", above, beside(above, 3, 4, 0), true, {3, 4}, {2, 4}},
      {"on its base", above, beside(sheet, 3, 4, 0), false, {}, {2, 4}},
      {"on a pipe", pipe, {0, 2, 5}, true, {90, 5}, {80, 5}},
      {"from the other side of a pipe", pipe, {0, 2, 5}, true, {90, 5}, {250, 5}},
      {"on a fillet", fillet, beside(fillet, 0.3, 0.4, 0), true, {0.3, 0.4}, {0.4, 0.5}},
      {"a little beyond its end", fillet, beside(fillet, -0.003, 0.4, 0), true, {-0.003, 0.4},
       {0, 0.5}},
      {"inside a torus that cuts itself", spindle, beside(spindle, 30, 170, 0), true, {30, 170},
       {210, 10}},
  };
  for (const auto& c : cases) {
    for (const bool isGuessed : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.what << (isGuessed ? ", guessed" : ""));
      QvgVector2d uv, other;
      // Starts out wrong, so that a call which leaves it unset is noticed.
      bool found = !c.found;
      ASSERT_EQ(kStatusOk, QvgDropOnExtendedSurface(*c.surface, c.point, nullptr, uv, other, found,
                                                    /*requireOnSurface=*/true,
                                                    /*tryExtensions=*/true,
                                                    isGuessed ? &c.guess : nullptr));
      EXPECT_EQ(c.found, found);
      if (c.found) {
        // Measured in u and v, thus partly in degrees on the pipe and the torus.
        EXPECT_LT(uv.Distance(c.uv), 1e-4);
      }
    }
  }
  // The search on offsets switches this on for a while; left on, it would change later searches.
  EXPECT_FALSE(theOffsetSurfaceLocalAdjust);
}

TEST(QvgDropOnExtendedSurface, OtherwiseTakesTheNearestPlaceWithin) {
  QvgVector2d uv, other;
  bool found = false;
  // The point has x = 12, but this search stays off the extension, so the answer stops at the
  // edge, u = 10.
  ASSERT_EQ(kStatusOk, QvgDropOnExtendedSurface(*NewPatch(0, 0), {12, 4, 3}, nullptr, uv, other,
                                                found, /*requireOnSurface=*/false,
                                                /*tryExtensions=*/false));
  EXPECT_TRUE(found);
  EXPECT_LT(uv.Distance({10, 4}), 1e-6);
  EXPECT_EQ(QvgVector2d(-QvgMath::Infinite(), -QvgMath::Infinite()), other);
  EXPECT_EQ(kStatusSevere,
            QvgDropOnExtendedSurface(*NewPatch(0, 0), {NAN, 4, 3}, nullptr, uv, other, found,
                                     /*requireOnSurface=*/false, /*tryExtensions=*/false));
  // It was true after the call before, so this shows that it is cleared even when the search
  // fails.
  EXPECT_FALSE(found);
}
