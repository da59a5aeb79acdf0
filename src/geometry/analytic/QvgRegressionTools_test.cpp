/*
 * Checks least-deviation fits of lines, planes, circles and surfaces by building points from a
 * known shape and comparing what comes back with it. The position tests run through
 * ForAllPositions, which hands each frame to a lambda; PointsOn then moves local points into that
 * frame and adds noise, so the tolerances are multiples of kNoise. The tests of refusals and of
 * trimmed arcs use fixed points without noise and so can ask for near rounding accuracy.
 * Directions are compared with their sign, which makes the order of the points part of what is
 * tested.
 */
#include "geometry/analytic/QvgRegressionTools.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <functional>
#include <vector>

#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/core/QvgInterval.h"
#include "tests/support/Random.h"

namespace {

using Points = QvTStructArray<QvgVector3d>;

// Bounds the random shift of a point. The surface tolerance of 1e-5 further down is ten times
// this, so raising the noise alone would make good fits fail.
constexpr double kNoise = 1e-6;

// 400 frames: half of them anywhere, half along the axes of space.
void ForAllPositions(const std::function<void(const QvgAxis2Placement&, Random&)>& test) {
  const QvgVector3d axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  Random random;
  for (int i = 0; i < 400; ++i) {
    QvgAxis2Placement place = random.Placement();
    // Odd rounds pick two different axes, since the second index is one or two steps past the
    // first. Round 1 takes axes 0 and 1, round 7 takes 0 and 2; all six ordered pairs come up
    // within 12 rounds.
    if (i % 2) place = {place.GetLocation(), axes[i / 2 % 3], axes[(i / 2 + 1 + i / 6 % 2) % 3]};
    SCOPED_TRACE(i);
    test(place, random);
    // A failed ASSERT leaves only the lambda, not this loop, so the loop has to stop itself.
    // Otherwise one fault could be reported for hundreds of frames.
    if (testing::Test::HasFailure()) return;
  }
}

// The callback gets the index of the point and answers in local coordinates; noise is added after
// the transformation, in space.
Points PointsOn(const QvgAxis2Placement& place, unsigned int count, Random& random,
                const std::function<QvgVector3d(int)>& local) {
  Points points;
  for (unsigned int i = 0; i < count; ++i) {
    QvgVector3d point;
    place.TransformPoint(local(i), point);
    points.Add(point + random.Vector(-kNoise, kNoise));
  }
  return points;
}

}  // namespace

TEST(QvgRegressionTools, FindsPlanesLinesAndCirclesInAnyPosition) {
  ForAllPositions([](const QvgAxis2Placement& place, Random& random) {
    const QvgVector3d x = place.GetXDirection(), z = place.GetZDirection();
    const QvgVector3d location = place.GetLocation();
    QvgVector3d point, direction;
    double deviation = 1.0;

    // Each place of a square of 7 x 7; the first three run counterclockwise.
    const Points square = PointsOn(place, 49, random, [](int i) {
      // Within a column i % 7 the square of i is constant modulo 7, so i / 7 visits each row once.
      // The first three points are (0, 0), (3, 3) and (6, 12), a left turn, which is why the
      // normal is expected along +z and not -z.
      return QvgVector3d(i % 7 * 3.0, (i * i + i / 7) % 7 * 3.0, 0);
    });
    ASSERT_TRUE(QvgRegressionTools::PlanarRegression(square, point, direction, &deviation));
    EXPECT_LT(deviation, 5 * kNoise);
    EXPECT_LT(direction.Distance(z), 5 * kNoise);
    // Any point of the plane is a valid answer, so only its height above the plane is measured.
    EXPECT_LT(std::fabs((point - location).dot(z)), 5 * kNoise);

    const Points row = PointsOn(place, 20, random, [](int i) { return QvgVector3d(i, 0, 0); });
    ASSERT_EQ(kStatusOk, QvgRegressionTools::LinearRegression(row, point, direction, &deviation));
    EXPECT_LT(deviation, 5 * kNoise);
    EXPECT_LT(direction.Distance(x), 5 * kNoise);
    // The cross product with the unit vector x has the length of the distance from the line, so
    // the point may lie anywhere along it.
    EXPECT_LT(((point - location) * x).length(), 5 * kNoise);

    // At least half a turn, so that noise shifts centre and radius little. Dividing by 19 puts the
    // last of the 20 points exactly at the end of the sweep.
    const double sweep = random(QvgMath::Pi(), QvgMath::Pi2());
    const Points arc = PointsOn(place, 20, random, [&](int i) {
      return QvgVector3d(4 * std::cos(i * sweep / 19), 4 * std::sin(i * sweep / 19), 0);
    });
    double radius = 0.0;
    ASSERT_TRUE(
        QvgRegressionTools::CircularRegression(arc, point, direction, radius, &deviation));
    EXPECT_LT(deviation, 10 * kNoise);
    EXPECT_LT(direction.Distance(z), 10 * kNoise);
    EXPECT_LT(point.Distance(location), 10 * kNoise);
    EXPECT_NEAR(4, radius, 10 * kNoise);
  });
}

TEST(QvgRegressionTools, RefusesPointsThatFixNoShape) {
  const QvgVector3d a(1, 2, 3), b(0.1, -0.7, 0.3);
  // Fewer than two points are invalid input, while points that coincide or can't be measured are a
  // severe failure. Two distinct points fix a line but neither a plane nor a circle. The
  // coordinate 1e200 is finite, but its square overflows a double.
  const struct {
    const char* what;
    std::vector<QvgVector3d> points;
    enum_QvStatus line;
  } cases[] = {{"none", {}, kStatusInvalidInput},
               {"one", {a}, kStatusInvalidInput},
               {"two", {a, b}, kStatusOk},
               {"two equal ones", {a, a}, kStatusSevere},
               {"all equal", {b, b, b, b}, kStatusSevere},
               {"on one line", {a, a + b, a + b * 3, a + b * 7}, kStatusOk},
               {"no number", {a, b, {0, NAN, 0}, {1, 1, 1}}, kStatusSevere},
               {"infinite", {a, b, {0, INFINITY, 0}, {1, 1, 1}}, kStatusSevere},
               {"too far to measure", {a, b, {0, 1e200, 0}, {1, 1, 1}}, kStatusSevere}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Points points;
    for (const QvgVector3d& p : c.points) points.Add(p);
    // Recognisable start values show whether a refused fit wrote to its outputs.
    QvgVector3d point = a, direction = b;
    double size = 7.0;
    EXPECT_FALSE(QvgRegressionTools::PlanarRegression(points, point, direction, &size));
    EXPECT_FALSE(QvgRegressionTools::CircularRegression(points, point, direction, size));
    // The plane and circle fits must leave their outputs alone on refusal. This has to be checked
    // before the line fit, which overwrites them even when it fails.
    EXPECT_TRUE(point == a && direction == b && size == 7.0);
    EXPECT_EQ(c.line, QvgRegressionTools::LinearRegression(points, point, direction, &size));
    if (QvFailed(c.line)) {
      EXPECT_EQ(0, direction.length());
      EXPECT_EQ(DBL_MAX, size);
    } else {
      EXPECT_LT(size, 1e-15);
    }
  }
}

TEST(QvgRegressionTools, ArcsRunFromTheFirstPointToTheLast) {
  // The sense must come from the order of all points, not from the shorter way between neighbours:
  // from 10 to 270 degrees the arc advances by 260. In the whole turn the first and last points
  // coincide, yet 360 is expected, not 0. Repeated points at the start give no direction by
  // themselves.
  const struct {
    const char* what;
    std::vector<double> degrees;  // of each point
    double end;                   // negative for an arc that runs clockwise
  } cases[] = {{"a quarter", {0, 10, 30, 50, 80, 90}, 90},
               {"clockwise", {0, -10, -30, -50, -80, -90}, -90},
               {"most of a turn", {10, 80, 150, 220, 290, 340}, 330},
               {"half a turn, clockwise", {90, 45, 0, -45, -90}, -180},
               {"three points, unevenly", {0, 10, 270}, 270},
               {"three points, clockwise", {0, -200, -270}, -270},
               {"a whole turn", {20, 80, 140, 200, 260, 320, 380}, 360},
               {"the start twice", {0, 0, 0, -40, -80, -120}, -120}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Points points;
    for (const double degrees : c.degrees) {
      const double angle = degrees * QvgMath::Pi() / 180;
      points.Add({1 + 3 * std::cos(angle), 2 + 3 * std::sin(angle), 3});
    }
    QvgVector3d center, normal;
    double radius = 0.0;
    QvgInterval range;
    ASSERT_TRUE(QvgRegressionTools::CircularRegressionTrimmed(points, center, normal, radius,
                                                              range));
    EXPECT_LT(center.Distance({1, 2, 3}), 1e-12);
    // The normal turns over for a clockwise arc, so the range always grows from 0 at the first
    // point; -90 becomes the range 0 to 90 about -z.
    EXPECT_LT(normal.Distance({0, 0, c.end < 0 ? -1.0 : 1.0}), 1e-12);
    EXPECT_NEAR(3, radius, 1e-12);
    EXPECT_EQ(0, range.Min());
    EXPECT_NEAR(std::fabs(c.end), range.Max(), 1e-10);
  }
}

// Pieces of half a turn and more.  A dent on either side is refused, though a torus may still pass
// within the tolerance of all points of a dented sphere.
TEST(QvgRegressionTools, FindsSurfacesInAnyPosition) {
  using Place = std::function<QvgVector3d(double u, double v)>;  // both in [0, 1]
  // A shape to sample: the type expected from the fit, and a map from the unit square to local
  // coordinates.
  struct Kind {
    const char* name;
    unsigned int type;
    Place at;
  };
  ForAllPositions([](const QvgAxis2Placement& place, Random& random) {
    const double turn = random(QvgMath::Pi(), QvgMath::Pi2());
    const double slope = random(0.2, 1.0), radius = random(1, 4), size = random(2, 6);
    const auto round = [turn](double u, double r, double z) {
      return QvgVector3d(r * std::cos(turn * u), r * std::sin(turn * u), z);
    };
    const Kind kinds[] = {
        {"plane", QvgPlane::kKind,
         [&](double u, double v) { return QvgVector3d(size * u, 3 * v, 0); }},
        {"cylinder", QvgCylinder::kKind,
         [&](double u, double v) { return round(u, radius, size * v); }},
        {"cone", QvgCone::kKind,
         [&](double u, double v) { return round(u, radius + slope * size * v, size * v); }},
        {"torus", QvgTorus::kKind,
         [&](double u, double v) {
           // The tube has radius 1 and its centre circle at least 3, so the torus never meets its
           // axis.
           return round(u, radius + 2 + std::cos(turn * v), std::sin(turn * v));
         }},
        {"sphere", QvgSphere::kKind, [&](double u, double v) {
           // Runs from pole to pole, so the seven samples at either end of v coincide except for
           // noise.
           const double latitude = QvgMath::Pi() * (v - 0.5);
           return round(u, radius * std::cos(latitude), radius * std::sin(latitude));
         }}};
    for (const Kind& kind : kinds) {
      SCOPED_TRACE(kind.name);
      Points points = PointsOn(place, 49, random, [&](int i) {
        // The first division is whole and the second is not: i = 24 gives column 3 and row 3,
        // hence u = v = 0.5.
        return kind.at(i / 7 / 6.0, i % 7 / 6.0);
      });
      QvPtr<QvgSurface> surface;
      ASSERT_EQ(kStatusOk, QvgRegressionTools::SurfaceRegression(points, 1e-5, QvOut(surface)));
      ASSERT_TRUE(surface);
      EXPECT_EQ(kind.type, surface->GetType());
      EXPECT_TRUE(QvgRegressionTools::IsNearAll(points, 1e-5, *surface));

      if (random.Whole(0, 9) > 0) continue;  // to refuse takes longest
      Points inMetres = points;
      // Points and tolerance shrink by the same factor, so the same kind must be found whatever
      // the unit of length.
      for (QvgVector3d& point : inMetres) point /= 1000;
      QvgRegressionTools::SurfaceRegression(inMetres, 1e-8, QvOut(surface));
      ASSERT_TRUE(surface);
      EXPECT_EQ(kind.type, surface->GetType());
      // A central difference across the middle of the patch, which approximates a tangent there.
      const auto change = [&](double u, double v) {
        return kind.at(0.5 + u, 0.5 + v) - kind.at(0.5 - u, 0.5 - v);
      };
      // The cross product of both tangents is normal to the surface. Its sign doesn't matter, as
      // the dent is tried both ways.
      QvgVector3d dent = change(1e-3, 0) * change(0, 1e-3);
      dent.normalize();
      place.TransformVector(dent, dent);
      const QvgVector3d middle = points[24];
      for (const double depth : {-0.1, 0.1}) {
        // Starts from the saved middle so that the second dent doesn't add to the first. A depth
        // of 0.1 is twice the tolerance passed below.
        points[24] = middle + depth * dent;
        QvgRegressionTools::SurfaceRegression(points, 0.05, QvOut(surface));
        // The status is not checked, because finding no surface and finding another kind are both
        // accepted.
        EXPECT_TRUE(!surface || surface->GetType() != kind.type) << depth;
      }
    }
  });
}
