/*
 * Checks QvgTransform against OpenCASCADE and against results worked out by hand. Random
 * placements are composed and compared point by point with the product of two OpenCASCADE
 * mappings, and mapped boxes must hold the images of points of the box they came from. The other
 * cases pin down exact values: what an identity leaves alone, what a refused call leaves behind,
 * and how empty and axis-parallel boxes come out.
 */
#include "geometry/core/QvgTransform.h"

#include <gtest/gtest.h>

#include <gp_Ax3.hxx>
#include <gp_GTrsf.hxx>

#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgMatrix.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/core/QvgOrientedBox.h"
#include "tests/support/Random.h"

namespace {

// The same mapping by OpenCASCADE.
gp_GTrsf Mapping(const QvgAxis2Placement& placement, const QvgVector3d& scale) {
  // Leads from coordinates in the placement's frame to those of space. In the product below the
  // right factor acts first, so the scale comes before the placement.
  gp_Trsf place;
  place.SetTransformation(gp_Ax3(placement.Ax2()), gp_Ax3());
  const gp_Mat factors(scale.x, 0, 0, 0, scale.y, 0, 0, 0, scale.z);
  return gp_GTrsf(place) * gp_GTrsf(factors, gp_XYZ());
}

QvgVector3d Map(const gp_GTrsf& mapping, const QvgVector3d& p) {
  gp_XYZ xyz(p.x, p.y, p.z);
  mapping.Transforms(xyz);
  return QvgFromOcc(xyz);
}

void ExpectSameMapping(const gp_GTrsf& expected, const QvgTransform& transform) {
  // The origin and the three unit points settle an affine mapping; the last point mixes all axes.
  // The way back writes over its own input.
  for (const QvgVector3d& p : {QvgVector3d(), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {3, -2, 5}}) {
    QvgVector3d mapped;
    transform.TransformAnalyticPoint(p, mapped);
    EXPECT_LT(mapped.Distance(Map(expected, p)), 1e-12);
    transform.InvTransformAnalyticPoint(mapped, mapped);
    EXPECT_LT(mapped.Distance(p), 1e-12);
  }
}

}  // namespace

TEST(QvgTransform, ComposesLikeTheExactKernel) {
  Random random;
  for (int round = 0; round < 100; ++round) {
    // At least 0.5, so that the inverse divides by no factor near 0. Within each scale the factors
    // are equal in size, so the axes stay at right angles and no slant is dropped.
    const double s = 0.5 + std::fabs(random());
    // A mirror as files store it, then nothing, or another mirror after it.
    const QvgVector3d mirror(s, s, -s), even(2, 2, 2);
    for (const QvgVector3d& scale : {QvgVector3d(1, 1, 1), even, mirror, -even}) {
      const QvgTransform first(random.Placement(), &mirror);
      const QvgAxis2Placement place = random.Placement();
      QvgTransform moved = first;
      ASSERT_EQ(kStatusOk, moved.Transform(place, &scale));
      ExpectSameMapping(Mapping(place, scale) * Mapping(first, mirror), moved);
    }
  }
}

TEST(QvgTransform, ChangesNothingByTheIdentity) {
  Random random;
  // Worked out anew, (2, 2, -2) would come back as about (2, -2, 2), and the factor 0 along x
  // would make the call fail.
  const QvgVector3d scales[] = {{2, 2, -2}, {1, 2, 3}, {0, 1, 1}};
  for (const QvgVector3d& scale : scales) {
    const QvgTransform before(random.Placement(), &scale);
    QvgTransform after = before;
    EXPECT_EQ(kStatusOk, after.Transform(QvgAxis2Placement(), nullptr));
    EXPECT_TRUE(after.GetScale() == scale);
    EXPECT_TRUE(after.GetYDirection() == before.GetYDirection());
  }
  // A flat one can't be moved on, and stays as it was.
  QvgTransform flat(QvgAxis2Placement(), &scales[2]);
  // The X column has no length, so the call ends before the frame or the factors are touched.
  EXPECT_EQ(kStatusSevere, flat.Transform(random.Placement(), nullptr));
  EXPECT_TRUE(flat.GetScale() == scales[2] && flat.QvgAxis2Placement::IsIdentity());
}

TEST(QvgTransform, MapsBoxesThatHoldEveryMappedPoint) {
  Random random;
  for (int round = 0; round < 200; ++round) {
    const QvgVector3d scale = random.Vector();
    const QvgTransform transform(random.Placement(), &scale);
    QvgOrientedBox box, mapped;
    if (round % 2) {
      const QvgAxis2Placement askew = random.Placement();
      box.SetAxis(askew.GetXDirection(), askew.GetYDirection(), askew.GetZDirection());
    }
    box.Set(random.Vector());
    box.Set(random.Vector());
    QvgBoundingBox aabb;
    ASSERT_EQ(kStatusOk, transform.TransformAnalyticBox(box, &aabb, &mapped));
    ASSERT_TRUE(mapped.IsValid());
    QvgVector3d axes[3];
    QvgInterval ranges[3];
    mapped.Axis(axes[0], axes[1], axes[2]);
    mapped.Intervals(ranges[0], ranges[1], ranges[2]);
    // The digits of i to base 3 choose start, middle or end along each axis of the box: 14 is end,
    // middle, middle.
    for (int i = 0; i < 27; ++i) {
      // The corners and the points halfway between them.
      QvgVector3d p = (box.Corner(0, 0, 0) * (2 - i % 3) + box.Corner(1, 0, 0) * (i % 3)) / 2;
      p += (box.Corner(0, 1, 0) - box.Corner(0, 0, 0)) * (i / 3 % 3) / 2;
      p += (box.Corner(0, 0, 1) - box.Corner(0, 0, 0)) * (i / 9) / 2;
      transform.TransformAnalyticPoint(p, p);
      EXPECT_TRUE(aabb.IsPointIn(p, 1e-12, false));
      for (int n = 0; n < 3; ++n) {
        EXPECT_TRUE(ranges[n].Enlarge(1e-12).IsPointIn(p.dot(axes[n]), false));
      }
    }
  }
}

TEST(QvgTransform, KeepsBoxesOfCanonicalAxesTight) {
  const QvgVector3d scale(1, 2, -3);
  const QvgTransform transform({0, 0, 5}, {1, 0, 0}, {0, 1, 0}, &scale);
  QvgOrientedBox box;
  // Starts out filled, so that the call has to empty it.
  QvgBoundingBox aabb({0, 0, 0}, {1, 1, 1});
  ASSERT_EQ(kStatusOk, transform.TransformAnalyticBox(box, &aabb, &box));
  EXPECT_FALSE(box.IsValid() || aabb.IsValid()) << "an empty box stays empty";

  box.SetIntervals({0, 1}, {0, 1}, {0, 1});
  ASSERT_EQ(kStatusOk, transform.TransformAnalyticBox(box, &aabb, &box));
  QvgVector3d corners[8];
  ASSERT_EQ(kStatusOk, box.GetCorners(corners));
  // z runs from 5 - 3 = 2 to 5, and y from 0 to 2. The negative factor does not turn the box's
  // axis round, so corner 0 is still the lowest.
  EXPECT_TRUE(corners[0] == QvgVector3d(0, 0, 2) && corners[6] == QvgVector3d(1, 2, 5));
  EXPECT_TRUE(aabb.Min() == corners[0] && aabb.Max() == corners[6]);

  QvgMatrix m(0, 3, 0, 3);
  ASSERT_EQ(kStatusOk, transform.GetMatrix(m));
  EXPECT_EQ(2, m(1, 1));
  EXPECT_EQ(-3, m(2, 2));
  EXPECT_EQ(5, m(2, 3));
}

TEST(QvgOrientedBox, RefusesAxesWithoutLength) {
  QvgOrientedBox box;
  // The axes are taken in turn: the first is brought to length 1, the second stops the call, and
  // the third stays as given.
  EXPECT_EQ(kStatusSevere, box.SetAxis({2, 0, 0}, {0, 0, 0}, {0, 3, 0}));
  QvgVector3d a, b, c;
  box.Axis(a, b, c);
  EXPECT_TRUE(a == QvgVector3d(1, 0, 0) && b == QvgVector3d() && c == QvgVector3d(0, 3, 0));
}
