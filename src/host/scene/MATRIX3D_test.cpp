/*
 * Checks the matrix in two ways: against the same transformations computed by the gp_GTrsf of Open
 * CASCADE, and against small cases worked out by hand. The first test builds random affine
 * matrices, carries them to the column-vector kernel and back, and compares products, inverses and
 * moved points. A decomposition is judged by whether its parts rebuild the matrix. The tests after
 * it pin the order of application, signs, degenerate input and operations that must cancel out,
 * with tolerances that leave room for rounding.
 */
#include "host/scene/MATRIX3D.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include <gp_GTrsf.hxx>

// As a double this is not exactly pi: the cosine of kPi / 2 is about 6e-17, not 0.
static const double kPi = 3.141592653589793;

// A bound on the result holds for each of the 16 elements, the last column included.
static double LargestDifference(const MATRIX3D& a, const MATRIX3D& b) {
  double largest = 0.0;
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 4; ++c) largest = std::max(largest, std::fabs(a.m[r][c] - b.m[r][c]));
  return largest;
}

// The same transformation of column vectors, by code that is not ours.
static gp_GTrsf Reference(const MATRIX3D& m) {
  // A row here is a column there, and the kernel counts from 1: m[3][0], the x translation, goes
  // to row 1, column 4. The last column has no place in its 3 by 4 values.
  gp_GTrsf reference;
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 3; ++c) reference.SetValue(c + 1, r + 1, m.m[r][c]);
  return reference;
}

// Undoes the swap of Reference; the identity it starts from supplies the last column.
static MATRIX3D FromReference(const gp_GTrsf& reference) {
  MATRIX3D m;
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 3; ++c) m.m[r][c] = reference.Value(c + 1, r + 1);
  return m;
}

static MATRIX3D Recomposed(const _point3d& translation, const _point3d& rotation,
                           const _point3d& scale, const _point3d& shear) {
  // Each shear is multiplied by the scale of its row: scale.y = 2 with shear.x = 0.5 puts 1 to the
  // left of the 2.
  const double shape[12] = {scale.x,           0.0,               0.0,
                            scale.y * shear.x, scale.y,           0.0,
                            scale.z * shear.y, scale.z * shear.z, scale.z,
                            0.0,               0.0,               0.0};
  MATRIX3D turn;
  turn.SetRotate(rotation);
  MATRIX3D whole = MATRIX3D(shape, 12) * turn;
  // Set after the product, so that neither the shape nor the turn acts on the translation.
  whole.m[3][0] = translation.x;
  whole.m[3][1] = translation.y;
  whole.m[3][2] = translation.z;
  return whole;
}

TEST(MATRIX3D, AgreesWithAnIndependentKernel) {
  std::mt19937 random(7);
  std::uniform_real_distribution<double> anyNumber(-1.0, 1.0);
  const auto shuffled = [&] {
    // Bounded shear and scale keep the inverse well conditioned, mirrors included.
    const auto factor = [&] { return std::exp(anyNumber(random)); };
    // Only the z scale can be negative, so about half of the matrices mirror. The factors lie
    // between 1/e and e, about 0.37 to 2.72, which keeps every matrix away from a flat one.
    return Recomposed(_point3d(anyNumber(random), anyNumber(random), anyNumber(random)),
                      _point3d(kPi * anyNumber(random), kPi / 2 * anyNumber(random),
                               kPi * anyNumber(random)),
                      _point3d(factor(), factor(), std::copysign(factor(), anyNumber(random))),
                      _point3d(anyNumber(random), anyNumber(random), anyNumber(random)));
  };
  for (int i = 0; i < 10000; ++i) {
    SCOPED_TRACE(i);
    const MATRIX3D a = shuffled();
    const MATRIX3D b = shuffled();
    const double size = 30.0;   // what the elements of products and inverses reach
    // With column vectors the right factor applies first, so a * b here is b times a there.
    ASSERT_LT(LargestDifference(a * b, FromReference(Reference(b).Multiplied(Reference(a)))),
              1e-12 * size);

    MATRIX3D inverse = a;
    inverse.Invert();
    ASSERT_LT(LargestDifference(inverse, FromReference(Reference(a).Inverted())), 1e-12 * size);

    const _point3d point(anyNumber(random), anyNumber(random), anyNumber(random));
    const _point3d moved = a.PointTransform(point);
    // Transforms works in place, so this starts as the unmoved point.
    gp_XYZ expected(point.x, point.y, point.z);
    Reference(a).Transforms(expected);
    ASSERT_LT((expected - gp_XYZ(moved.x, moved.y, moved.z)).Modulus(), 1e-12);

    _point3d translation, rotation, scale, shear;
    ASSERT_EQ(1, a.Decompose(&translation, &rotation, &scale, &shear, nullptr));
    // The parts may differ from those that went in, since a mirror comes back with all three
    // scales negative. The rebuilt matrix must still agree.
    ASSERT_LT(LargestDifference(Recomposed(translation, rotation, scale, shear), a), 1e-12 * size);
  }
}

TEST(MATRIX3D, RecomposesAQuarterTurnAboutY) {
  // x and z turn about one line here, so that only their sum is known.
  for (const double y : {kPi / 2, -kPi / 2, kPi / 2 - 1e-9}) {
    MATRIX3D turn, again;
    turn.SetRotate(_point3d(0.3, y, 0.2));
    _point3d angles;
    ASSERT_EQ(1, turn.Decompose(nullptr, &angles, nullptr, nullptr, nullptr));
    // The angles themselves are not compared: other values of x and z can give the same turn.
    again.SetRotate(angles);
    EXPECT_LT(LargestDifference(turn, again), 1e-15) << y;
  }
}

TEST(MATRIX3D, DecomposesAMirrorAndRefusesAFlatMatrix) {
  MATRIX3D mirror;
  mirror.Scale(POINT3D(-1, 1, 1));
  _point3d rotation, scale;
  _point4d perspective;
  EXPECT_EQ(1, mirror.Decompose(nullptr, &rotation, &scale, nullptr, &perspective));
  // Negating all three axes and then making a half turn about x, which negates y and z again,
  // leaves just x mirrored.
  EXPECT_EQ(-1.0, scale.x);
  EXPECT_EQ(-1.0, scale.y);
  EXPECT_EQ(-1.0, scale.z);
  EXPECT_DOUBLE_EQ(-kPi, rotation.x);
  EXPECT_EQ(0.0, rotation.y);
  EXPECT_EQ(0.0, rotation.z);
  EXPECT_EQ(0.0, perspective.w);

  // `scale` still holds the -1 values from the mirror, so a write by the refused call would show.
  MATRIX3D flat;
  flat.Scale(POINT3D(1, 0, 1));
  EXPECT_EQ(0, flat.Decompose(nullptr, nullptr, &scale, nullptr, nullptr));
  EXPECT_EQ(-1.0, scale.x);   // untouched
}

TEST(MATRIX3D, InvertsBySizeOfTheMatrix) {
  // A scale of 1e-5 has a determinant of 1e-15, so a fixed threshold on the determinant could
  // mistake it for a flat matrix.
  const struct {
    const char* what;
    POINT3D scale;
    POINT3D expected;
  } cases[] = {
      {"a tiny scale is no flat one", {1e-5f, 1e-5f, 1e-5f}, {1e5f, 1e5f, 1e5f}},
      {"a flat matrix gives the identity", {0, 1, 1}, {1, 1, 1}},
  };
  for (const auto& c : cases) {
    MATRIX3D matrix, expected;
    matrix.Scale(c.scale);
    matrix.Invert();
    expected.Scale(c.expected);
    // The float 1e-5f may be off by some 6e-8 of its value, which grows to 6e-3 in an inverse of
    // 1e5.
    EXPECT_LT(LargestDifference(matrix, expected), 1e-2) << c.what;
  }
}

TEST(MATRIX3D, AppliesEachStepAfterTheOnesBefore) {
  MATRIX3D matrix;
  matrix.Translate(POINT3D(1, 2, 3));
  matrix.Scale(POINT3D(2, 2, 2));
  // The origin moves to (1, 2, 3) and is then doubled; the other order would give (1, 2, 3).
  EXPECT_EQ(POINT3D(2, 4, 6), matrix.PointTransform(POINT3D(0, 0, 0)));

  MATRIX3D quarter;
  // The axis has length 2 on purpose: its length must not scale the result.
  quarter.SetRotate(_point3d(0, 0, 2), kPi / 2);
  const POINT3D turned = quarter.PointTransform(POINT3D(1, 0, 0));
  EXPECT_NEAR(0.0, turned.x, 1e-7);
  EXPECT_EQ(1.0f, turned.y);

  POINT3D points[2] = {{1, 1, 1}, {0, 0, 1}};
  // Source and target are one array, so each point must be read whole before it is overwritten.
  matrix.TransformPoints(points, points, 2);
  EXPECT_EQ(POINT3D(4, 6, 8), points[0]);
  EXPECT_EQ(POINT3D(2, 4, 8), points[1]);
}

TEST(MATRIX3D, PlacesAView) {
  MATRIX3D view;
  view.SetView(POINT3D(5, 0, 0), POINT3D(5, 0, -1), POINT3D(5, 1, 0));
  MATRIX3D expected;
  // Looking along -z with +y up puts the view's x on -x: a half turn about y, written as two
  // negative scales.
  expected.Scale(POINT3D(-1, 1, -1));
  expected.Translate(POINT3D(5, 0, 0));
  EXPECT_LT(LargestDifference(view, expected), 1e-7);

  // From any side: the target lies ahead on +z, the up point upwards on +y.
  const POINT3D eye(1, 2, 3), target(-4, 5, 1), up(1, 2, 9);
  view.SetView(eye, target, up);
  view.Invert();
  const POINT3D ahead = view.PointTransform(target);
  EXPECT_NEAR(0.0, ahead.x, 1e-5);
  EXPECT_NEAR(0.0, ahead.y, 1e-5);
  EXPECT_NEAR((target - eye).Length(), ahead.z, 1e-5);
  // The up point need not lie square to the line of sight, so its depth is not checked.
  const POINT3D above = view.PointTransform(up);
  EXPECT_NEAR(0.0, above.x, 1e-5);
  EXPECT_GT(above.y, 0.0f);
}

// Each case gives the matrix itself again.
TEST(MATRIX3D, UndoesWhatItDid) {
  // The last column is (0, 0, 0, 1), as the inverse products need; the rest is uneven, so that a
  // swapped row or column shows.
  const double values[16] = {1, 2, 3, 0, 0, 4, -5, 0, 6, 0, 7, 0, 8, 9, 10, 1};
  const MATRIX3D any(values, 16);
  MATRIX3D other;
  other.SetRotateYPW(0.1f, 0.2f, 0.3f);
  other.Offset(POINT3D(1, 2, 3));
  const struct {
    const char* what;
    // A plain function pointer takes only lambdas without captures, hence `other` as an argument.
    // Several cases also pass m as both input and result.
    void (*change)(MATRIX3D& m, const MATRIX3D& other);
  } cases[] = {
      {"flipped twice", [](MATRIX3D& m, const MATRIX3D&) { m.Flip(), m.Flip(); }},
      {"transposed twice", [](MATRIX3D& m, const MATRIX3D&) { m.Transpose(), m.Transpose(); }},
      {"m1 * inverse(m2) * m2",
       [](MATRIX3D& m, const MATRIX3D& o) { m.SetM1(m, o), m.Transform(o); }},
      {"m2 * inverse(m2) * m1",
       [](MATRIX3D& m, const MATRIX3D& o) { m.SetM2(m, o), m.SetMul(o, m); }},
      {"the local matrix, followed by m1",
       [](MATRIX3D& m, const MATRIX3D& o) { m.SetLocalMatrix(o, m), m *= o; }},
      {"turned there and back",
       [](MATRIX3D& m, const MATRIX3D&) {
         // Undone in reverse order, z first. The angles are powers of two, exact as floats and
         // doubles alike.
         m.Rotate(POINT3D(0.5f, 0.25f, 0.125f));
         m.RotateZ(-0.125), m.RotateY(-0.25), m.RotateX(-0.5);
       }},
  };
  for (const auto& c : cases) {
    MATRIX3D matrix = any;
    c.change(matrix, other);
    EXPECT_TRUE(matrix.Equal(any, 1e-13)) << c.what;
  }
}

TEST(MATRIX3D, TellsAboutItself) {
  // Along the first column: 1 * 80 - 1 * 21 = 59. The 1 in the last row makes the result differ
  // from the diagonal's product, 80.
  const double values[16] = {1, 2, 3, 4, 0, 5, 6, 7, 0, 0, 8, 9, 1, 0, 0, 2};
  EXPECT_DOUBLE_EQ(59.0, MATRIX3D(values, 16).Det());

  MATRIX3D matrix;
  EXPECT_TRUE(matrix.IsIdentity(0));
  // 1e-21 lies below the 1e-20 that 0 stands for in IsIdentity, but is no equal number for Equal.
  matrix.m[3][1] = 1e-21;
  EXPECT_TRUE(matrix.IsIdentity(0));
  EXPECT_FALSE(matrix.Equal(MATRIX3D(), 0));
  EXPECT_TRUE(matrix.Equal(MATRIX3D(), 1e-20));

  matrix.SetScale(POINT3D(2, -3, 4));
  matrix.RotateX(0.5);
  EXPECT_TRUE(matrix.IsFlipped());
  EXPECT_LT((matrix.GetScale() - POINT3D(-2, -3, -4)).Length(), 1e-6);   // a mirror: all negative
  matrix.NoScale();
  // The axes now have length 1 and are still square to each other, but the mirror stays, hence -1.
  EXPECT_NEAR(-1.0, matrix.Det(), 1e-6);

  matrix.SetRotate(POINT3D(0.1f, 0.2f, 0.3f));
  POINT3D angles;
  EXPECT_EQ(1, matrix.GetRotate(angles));
  EXPECT_LT((angles - POINT3D(0.1f, 0.2f, 0.3f)).Length(), 1e-6);
}

TEST(MATRIX3D, TurnsAboutALineAndAimsACamera) {
  MATRIX3D turn;
  turn.SetRotate(_point3d(1, 1, 0), _point3d(0, 0, 1), kPi / 2);
  // Seen from the center the point is (1, 0, 5); it turns to (0, 1, 5), and adding the center
  // gives (1, 2, 5).
  EXPECT_LT((turn.PointTransform(POINT3D(2, 1, 5)) - POINT3D(1, 2, 5)).Length(), 1e-6);
  EXPECT_LT((turn.VectorTransform(POINT3D(1, 0, 0)) - POINT3D(0, 1, 0)).Length(), 1e-6);
  POINT3D out;
  matrix3d(turn).p_Transform(POINT3D(2, 1, 5), out);
  EXPECT_LT((out - POINT3D(1, 2, 5)).Length(), 1e-6);

  const struct {
    POINT3D direction, right, up;
  } cases[] = {
      {{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}},
      {{0, 0, -2}, {-1, 0, 0}, {0, 1, 0}},   // straight down, +y is up
  };
  for (const auto& c : cases) {
    turn.Set3DSCamera(c.direction, 0);
    EXPECT_LT((turn.PointTransform(POINT3D(1, 0, 0)) - c.right).Length(), 1e-6);
    EXPECT_LT((turn.PointTransform(POINT3D(0, 1, 0)) - c.up).Length(), 1e-6);
  }
}

TEST(MATRIX3D, AlignsVectors) {
  const POINT3D diagonal(1, 1, 1);
  // Any axis square to a vector can reverse it, so in the half turns of x, y and z the probe is
  // the expected axis, which must stay put.
  const struct {
    const char* what;
    POINT3D from, to, probe, expected;
  } cases[] = {
      {"a quarter turn about +z", {1, 0, 0}, {0, 2, 0}, {0, 1, 0}, {-1, 0, 0}},
      {"equal vectors", {1, 2, 3}, {2, 4, 6}, {5, 6, 7}, {5, 6, 7}},
      {"the half turn of x goes about z", {1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, 1}},
      {"the half turn of y goes about x", {0, 1, 0}, {0, -1, 0}, {1, 0, 0}, {1, 0, 0}},
      {"the half turn of z goes about y", {0, 0, 1}, {0, 0, -1}, {0, 1, 0}, {0, 1, 0}},
      {"opposite vectors off the axes", diagonal, diagonal * -1.0, diagonal, diagonal * -1.0},
      {"opposite vectors in a plane", {0, 3, 4}, {0, -3, -4}, {0, 3, 4}, {0, -3, -4}},
  };
  for (const auto& c : cases) {
    MATRIX3D turn;
    turn.SetAlignVectors(c.from, c.to);
    EXPECT_LT((turn.PointTransform(c.probe) - c.expected).Length(), 1e-5) << c.what;
  }
}
