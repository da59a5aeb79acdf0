/*
 * Checks QvMatrix against Open CASCADE on random input and against matrices and points worked out
 * by hand. FromColumns spells out an expected matrix by its axes and translation, and the two
 * ExpectNear overloads compare element by element, one with another QvMatrix, the other with the
 * rows of a gp_Trsf. Several tests carry one matrix on from step to step, so the order of their
 * statements matters.
 */
#include "foundation/QvMatrix.h"

#include <gtest/gtest.h>

#include <gp_Ax1.hxx>
#include <gp_Ax2.hxx>
#include <gp_Trsf.hxx>
#include <math_Matrix.hxx>

#include "geometry/core/QvgAxis2Placement.h"
#include "tests/support/Random.h"

namespace {

QvMatrix FromColumns(const QvgVector3d& x, const QvgVector3d& y, const QvgVector3d& z,
                     const QvgVector3d& t = {}) {
  const double m[16] = {x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, t.x, t.y, t.z, 1};
  return QvMatrix(m);
}

void ExpectNear(const QvMatrix& expected, const QvMatrix& m, double tol = 1e-12) {
  for (int i = 0; i < 16; ++i) EXPECT_NEAR(expected[i], m[i], tol) << "element " << i;
}

// gp_Trsf has rows 1 to 3 only, so the bottom row goes unchecked here.
void ExpectNear(const gp_Trsf& expected, const QvMatrix& m) {
  for (int row = 1; row <= 3; ++row) {
    for (int column = 1; column <= 4; ++column) {
      EXPECT_NEAR(expected.Value(row, column), m.Val14(row, column), 1e-12);
    }
  }
}

gp_Pnt Point(const QvgVector3d& v) { return {v.x, v.y, v.z}; }
gp_Dir Dir(const QvgVector3d& v) { return {v.x, v.y, v.z}; }

}  // namespace

TEST(QvMatrix, AgreesWithTheExactKernelOnRandomMatrices) {
  Random random;
  for (int round = 0; round < 200; ++round) {
    const QvgVector3d point = random.Vector(), axis = random.Vector();
    const double angle = random();
    gp_Trsf expected;
    QvMatrix turn, mirror;
    ASSERT_EQ(1, turn.Rotation(point, axis, angle, /*degrees=*/false));
    expected.SetRotation(gp_Ax1(Point(point), Dir(axis)), angle);
    ExpectNear(expected, turn);
    ASSERT_EQ(1, mirror.Symmetry(point, axis));
    expected.SetMirror(gp_Ax2(Point(point), Dir(axis)));
    ExpectNear(expected, mirror);

    QvMatrix any, both = turn;
    math_Matrix same(1, 4, 1, 4);
    // Fills both matrices with the same numbers: i = 6 is row 3, column 2 for the kernel, which
    // counts from 1 as Val14 does.
    for (int i = 0; i < 16; ++i) any[i] = same(i % 4 + 1, i / 4 + 1) = random();
    EXPECT_NEAR(same.Determinant(), any.Determinant(), 1e-9);

    // The determinant above was taken with a random bottom row; the products with points and
    // Invert need (0, 0, 0, 1).
    any[3] = any[7] = any[11] = 0;
    any[15] = 1;
    both *= any;
    const QvgVector3d p = random.Vector();
    EXPECT_LT((both * p).Distance(turn * (any * p)), 1e-12);
    QvMatrix inverse = any;
    ASSERT_EQ(1, inverse.Invert());
    // The wider tolerance allows for random matrices that are nearly singular, where rounding
    // errors grow.
    ExpectNear(QvMatrix(), any * inverse, 1e-8);
  }
}

TEST(QvMatrix, BuildsFrames) {
  QvMatrix m;
  m.Rotation(30, 0, 0, true);
  ExpectNear(FromColumns({1, 0, 0}, {0, std::sqrt(0.75), 0.5}, {0, -0.5, std::sqrt(0.75)}), m);
  // About x, then y, then z.
  QvMatrix x, y, z;
  x.Rotation({}, {1, 0, 0}, 0.3, false);
  y.Rotation({}, {0, 1, 0}, 0.5, false);
  z.Rotation({}, {0, 0, 1}, 0.7, false);
  ExpectNear(z * y * x, m.Rotation(0.3, 0.5, 0.7, false));

  ASSERT_EQ(1, m.Rotation({0, -2, 0}));
  ExpectNear(FromColumns({0, 0, 1}, {-1, 0, 0}, {0, -1, 0}), m);
  EXPECT_EQ(0, m.Rotation(QvgVector3d()));

  ASSERT_EQ(1, m.CalculateFromPoint({1, 1, 1}, {1, 3, 1}, {1, 2, 5}));
  ExpectNear(FromColumns({0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {1, 1, 1}), m);
  // Kept to show, with tolerance 0, that the three refused calls below leave every element as it
  // is.
  const QvMatrix before = m;
  // py is px times -10, so all three points lie on one line and span no plane, even though py is
  // on the other side of the origin.
  EXPECT_EQ(0, m.CalculateFromPoint({0, 0, 0}, {1, 2, 3}, {-10, -20, -30}));
  EXPECT_EQ(0, m.CalculateFromVector({1, 0, 0}, {0, 0, 0}, {0, 0, 1}));
  EXPECT_EQ(0, m.Rotation({}, {0, 0, 1e-7}, 1, false));
  ExpectNear(before, m, 0);

  // Across a plane that holds the direction (1, 1, 1).
  ASSERT_EQ(1, m.Symmetry({0, 0, 0}, {1, -1, 0}));
  // n is (1, -1, 0) / sqrt(2) and n.dot(p) is -1 / sqrt(2), so p gains (1, -1, 0): x and y change
  // places.
  EXPECT_LT((m * QvgVector3d(1, 2, 3)).Distance({2, 1, 3}), 1e-15);
}

TEST(QvMatrix, Scales) {
  QvMatrix m = FromColumns({2, 0, 0}, {0, 4, 0}, {0, 0, 8}, {2, 4, 8});
  EXPECT_DOUBLE_EQ(4, m.ScaleUniform());
  EXPECT_TRUE(m.HasNoUniformScale());
  double x = 1, y = 1, z = 1;
  // (1, 1, 1) goes to (4, 8, 16), translation included; dividing by the lengths 2, 4 and 8 gives 2
  // each time.
  m.Transform(x, y, z);
  EXPECT_TRUE(QvgVector3d(x, y, z) == QvgVector3d(2, 2, 2));
  m.UnscaleMatrix();
  ExpectNear(FromColumns({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 1, 1}), m);
  m *= 3;
  EXPECT_EQ(3, m[12]);
  EXPECT_EQ(1, m[15]);
  EXPECT_EQ(1, FromColumns({0, 0, 0}, {0, 4, 0}, {0, 0, 8}).ScaleUniform());

  QvMatrix singular = m;
  // A bottom row of zeros makes the matrix singular; m must then keep the 3 that the
  // multiplication gave it.
  singular[15] = 0;
  EXPECT_EQ(0, m.Invert(singular));
  EXPECT_EQ(3, m[12]);
}

TEST(QvMatrix, ClassifiesTransformations) {
  const QvgVector3d x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const struct {
    const char* what;
    QvMatrix m;
    bool planar;
    enum_QvStatus status;
    int bits;
  } cases[] = {
      {"identity", QvMatrix(), false, kStatusOk, 0},
      {"translation", FromColumns(x, y, z, {1, 2, 3}), false, kStatusOk, 0x01},
      {"quarter turn", FromColumns(y, -x, z), false, kStatusOk, 0x02},
      {"half turn", FromColumns(-x, -y, z), false, kStatusOk, 0},
      {"mirror", FromColumns(-x, y, z), false, kStatusOk, 0x04},
      {"turned mirror", FromColumns(y, x, z), false, kStatusOk, 0x06},
      {"scale", FromColumns(x * 2, y * 2, z * 2), false, kStatusOk, 0x08},
      {"one axis scaled", FromColumns(x * 2, y, z), false, kStatusOk, 0x10},
      {"slanted", FromColumns({0.6, 0.8, 0}, y, z), false, kStatusOk, 0x20},
      {"slanted and longer", FromColumns({1, 1, 0}, y, z), false, kStatusOk, 0x30},
      {"flat", FromColumns(x, {}, z), false, kStatusSevere, 0},
      {"planar, z scaled", FromColumns(x, y, z * 2), true, kStatusOk, 0},
      {"planar, mirror", FromColumns(x, -y, z), true, kStatusOk, 0x04},
      {"planar, but lifted", FromColumns(x, y, z, z), true, kStatusSevere, 0x01},
      {"planar, but tilted", FromColumns(x, z, -y), true, kStatusSevere, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Starts with all bits set, so a call that only added flags, or failed before writing any,
    // would show. Refused matrices are checked too: the lifted one keeps its translation flag.
    unsigned char bits = 0xFF;
    EXPECT_EQ(c.status, c.m.ComputeTransformBehaviour(c.planar, bits));
    EXPECT_EQ(c.bits, bits);
  }
  QvMatrix perspective;
  perspective[3] = 0.5;
  unsigned char bits = 0;
  EXPECT_EQ(kStatusOk, perspective.ComputeTransformBehaviour(false, bits));
  EXPECT_EQ(0x40, bits);
}

TEST(QvMatrix, GivesItsPlacement) {
  QvgAxis2Placement placement;
  QvgVector3d scales;
  // X x Y points along (0, 0, 1), against the matrix's own Z of (0, 0, -4): the placement comes
  // out right-handed, without the mirroring, and the scales are positive lengths.
  const QvMatrix mirror = FromColumns({0, 2, 0}, {-3, 0, 0}, {0, 0, -4}, {1, 2, 3});
  EXPECT_EQ(1, mirror.CreatePlacement(placement, &scales));
  EXPECT_TRUE(scales == QvgVector3d(2, 3, 4));
  EXPECT_TRUE(placement.GetLocation() == QvgVector3d(1, 2, 3));
  EXPECT_TRUE(placement.GetXDirection() == QvgVector3d(0, 1, 0));
  EXPECT_TRUE(placement.GetZDirection() == QvgVector3d(0, 0, 1));
  EXPECT_EQ(0, FromColumns({}, {0, 1, 0}, {0, 0, 1}).CreatePlacement(placement, nullptr));
}
