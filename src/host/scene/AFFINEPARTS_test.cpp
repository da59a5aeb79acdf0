/*
 * Takes random rotations and affine matrices apart, builds them up again and compares the matrices
 * within a tolerance. Open CASCADE's quaternions and Jacobi solver give independent references in
 * the first two tests; the last uses the host's own compose and invert. The host's matrices are
 * the transposes of the others, so Rows and MtoH convert between them. The generators have fixed
 * seeds, so a failure can be repeated from the traced number.
 */
#include "host/scene/AFFINEPARTS.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include <gp_Quaternion.hxx>
#include <math_Jacobi.hxx>
#include <math_Matrix.hxx>

static const double kPi = 3.141592653589793;

// Covers only the upper left 3x3, so a long translation does not loosen a tolerance scaled by it.
static double Largest(const double (&m)[4][4]) {
  double largest = 0.0;
  for (int i = 0; i < 9; ++i) largest = std::max(largest, std::fabs(m[i / 3][i % 3]));
  return largest;
}

static double Difference(const MATRIX3D& a, const MATRIX3D& b) {
  double largest = 0.0;
  for (int i = 0; i < 16; ++i)
    largest = std::max(largest, std::fabs(a.m[i / 4][i % 4] - b.m[i / 4][i % 4]));
  return largest;
}

// gp_Mat counts from 1 and has points as columns, so matrix.m[0][2] comes from columns(3, 1).
static MATRIX3D Rows(const gp_Quaternion& q) {
  MATRIX3D matrix;
  const gp_Mat columns = q.GetMatrix();
  for (int r = 0; r < 3; ++r)
    for (int c = 0; c < 3; ++c) matrix.m[r][c] = columns(c + 1, r + 1);
  return matrix;
}

// By the host's code; the same with 0x100 are the intrinsic ones.
static const gp_EulerSequence kExtrinsic[12] = {
    gp_Extrinsic_XYZ, gp_Extrinsic_XYX, gp_Extrinsic_XZY, gp_Extrinsic_XZX,
    gp_Extrinsic_YZX, gp_Extrinsic_YZY, gp_Extrinsic_YXZ, gp_Extrinsic_YXY,
    gp_Extrinsic_ZXY, gp_Extrinsic_ZXZ, gp_Extrinsic_ZYX, gp_Extrinsic_ZYZ};
static const gp_EulerSequence kIntrinsic[12] = {
    gp_Intrinsic_XYZ, gp_Intrinsic_XYX, gp_Intrinsic_XZY, gp_Intrinsic_XZX,
    gp_Intrinsic_YZX, gp_Intrinsic_YZY, gp_Intrinsic_YXZ, gp_Intrinsic_YXY,
    gp_Intrinsic_ZXY, gp_Intrinsic_ZXZ, gp_Intrinsic_ZYX, gp_Intrinsic_ZYZ};

TEST(AFFINEPARTS, EulerAnglesOfAllOrdersDescribeTheSameRotation) {
  std::mt19937 random(3);
  std::uniform_real_distribution<double> anyAngle(-kPi, kPi);
  // For n = 0, 10 and 20 the middle angle is 0, 90 and 180 degrees, then the cycle repeats. Orders
  // such as XYX degenerate at 0 and 180, orders such as XYZ at 90, so both sorts meet their
  // special case.
  for (int n = 0; n < 1000; ++n) {
    // Every tenth one stands where the first and the last angle turn about the same line.
    const double middle = n % 10 ? anyAngle(random) : (n / 10 % 3) * kPi / 2;
    for (int code = 0; code < 24; ++code) {
      SCOPED_TRACE(code);
      const gp_EulerSequence sequence = code < 12 ? kExtrinsic[code] : kIntrinsic[code - 12];
      // Codes from 12 up are the intrinsic half: 14 becomes host code 0x102 and uses
      // kIntrinsic[2].
      const int hostCode = code < 12 ? code : code - 12 + 0x100;
      gp_Quaternion turn;
      turn.SetEulerAngles(sequence, anyAngle(random), middle, anyAngle(random));
      const MATRIX3D matrix = Rows(turn);

      double columns[4][4];
      MtoH(&matrix, columns);
      const EulerAngles angles = Eul_FromHMatrix(columns, convEulTypes(hostCode));
      gp_Quaternion back;
      // Matrices are compared, not angles, because several triples describe one rotation. In a
      // degenerate pose only the sum or the difference of the outer two is fixed.
      back.SetEulerAngles(sequence, angles.x, angles.y, angles.z);
      ASSERT_LT(Difference(matrix, Rows(back)), 4e-6);

      double again[4][4];
      Eul_ToHMatrix(angles, again);
      for (int i = 0; i < 9; ++i) ASSERT_NEAR(columns[i / 3][i % 3], again[i / 3][i % 3], 4e-6);

      const POINT3D ofQuaternion = QUAT(matrix).GetEulerAngles(hostCode);
      back.SetEulerAngles(sequence, ofQuaternion.x, ofQuaternion.y, ofQuaternion.z);
      ASSERT_LT(Difference(matrix, Rows(back)), 1e-5);
    }
  }
}

// A random matrix: any, flat, flat to a line, nearly flat, mirrored, or with equal stretches.
static void FillRandomly(int kind, std::mt19937& random, double (&m)[4][4]) {
  std::uniform_real_distribution<double> any(-1.0, 1.0);
  // Sizes run from 1e-20 to 1e20, which is why the tolerances in the test are multiples of the
  // largest entry.
  const double size = std::pow(10.0, 20 * any(random));
  for (int i = 0; i < 16; ++i) m[i / 4][i % 4] = i < 12 ? size * any(random) : i == 15;
  const double keep = kind == 3 ? 1e-9 : 0.0;
  for (int c = 0; c < 3; ++c) {
    // Row 2 becomes twice row 1, which leaves rank 2 at most; kind 3 adds a billionth of the old
    // row to stay just off flat.
    if (kind == 1 || kind == 2 || kind == 3) m[2][c] = 2 * m[1][c] + keep * m[2][c];
    // Kind 2 ends with the rows r, -r and 0, hence rank 1.
    if (kind == 2) m[1][c] = -m[0][c], m[2][c] = 0.0;
    // The determinant is -size * size * m[2][2], so the sign of that random entry decides whether
    // this kind mirrors.
    if (kind == 4) m[0][c] = c == 0 ? -size : 0.0, m[1][c] = c == 1 ? size : 0.0;
  }
}

TEST(AFFINEPARTS, PartsOfAnyMatrixGiveItBack) {
  std::mt19937 random(5);
  for (int n = 0; n < 10000; ++n) {
    SCOPED_TRACE(n);
    double m[4][4];
    FillRandomly(n % 5, random, m);
    HAFFINEPARTS parts;
    decomp_affine(m, parts);
    const double k[3] = {parts.k.x, parts.k.y, parts.k.z};

    // Q U K U^-1, built by code that is not ours.
    const gp_Quaternion q(parts.q.x, parts.q.y, parts.q.z, parts.q.w);
    const gp_Quaternion u(parts.u.x, parts.u.y, parts.u.z, parts.u.w);
    ASSERT_NEAR(1.0, q.Norm(), 1e-12);
    ASSERT_NEAR(1.0, u.Norm(), 1e-12);
    const double size = Largest(m);
    gp_Mat stretch(k[0], 0, 0, 0, k[1], 0, 0, 0, k[2]);
    stretch = u.GetMatrix() * stretch * u.GetMatrix().Transposed();
    // f multiplies the whole matrix, so -1 reverses all three axes at once.
    const gp_Mat whole = (q.GetMatrix() * stretch).Multiplied(parts.f);
    for (int i = 0; i < 9; ++i)
      ASSERT_NEAR(m[i / 3][i % 3], whole(i / 3 + 1, i % 3 + 1), 1e-6 * size);

    math_Matrix symmetric(1, 3, 1, 3);
    for (int i = 0; i < 9; ++i) symmetric(i / 3 + 1, i % 3 + 1) = stretch(i / 3 + 1, i % 3 + 1);
    const math_Jacobi reference(symmetric);
    double expected[3] = {reference.Values()(1), reference.Values()(2), reference.Values()(3)};
    double found[3] = {k[0], k[1], k[2]};
    // The eigenvalues of U K U^-1 must be the numbers in k. Both lists are sorted because only the
    // values count here, not their axes.
    std::sort(expected, expected + 3);
    std::sort(found, found + 3);
    for (int i = 0; i < 3; ++i) ASSERT_NEAR(expected[i], found[i], 1e-12 * size);
    // The smallest stretch bounds all three: a mirror may show only in f, not as a negative
    // stretch.
    ASSERT_GE(found[0], -1e-12 * size);

    // No exchange of axes comes nearer to the identity.
    const double parts4[4] = {std::fabs(u.X()), std::fabs(u.Y()), std::fabs(u.Z()),
                              std::fabs(u.W())};
    const double largest = *std::max_element(parts4, parts4 + 3);
    // Exchanging axes turns u by a rotation of the cube, and each right side is the |w| this could
    // give: a half turn brings in x, y or z, a quarter turn sqrt(0.5) * (w + x), a third of a turn
    // half the sum of all four. The second check means that w is at least 2.414 times the largest
    // of the others.
    ASSERT_GE(parts4[3], largest - 1e-12);
    ASSERT_GE(parts4[3], std::sqrt(0.5) * (parts4[3] + largest) - 1e-12);
    ASSERT_GE(parts4[3], 0.5 * (parts4[0] + parts4[1] + parts4[2] + parts4[3]) - 1e-12);
  }
}

TEST(AFFINEPARTS, StretchTurnAndMoveComposeAgain) {
  std::mt19937 random(9);
  std::uniform_real_distribution<float> any(-1.0f, 1.0f);
  for (int n = 0; n < 1000; ++n) {
    SCOPED_TRACE(n);
    const float even = std::exp(3 * any(random));
    MATRIX3D place;
    // Every third n has equal stretches, which leave the axes in u undetermined, and odd n mirror.
    // So n = 3 has both.
    place.SetScale(n % 3 ? POINT3D(std::exp(any(random)), std::exp(any(random)), even)
                         : POINT3D(even, even, even));
    if (n % 2) place.Scale(POINT3D(-1, -1, -1));
    place.Rotate(POINT3D(3 * any(random), 3 * any(random), 3 * any(random)));
    place.Translate(POINT3D(any(random), any(random), any(random)));
    EXPECT_EQ(n % 2 ? -1.0 : 1.0, place.Sign());

    AFFINEPARTS parts;
    place.AffineDecompose(parts);
    MATRIX3D again;
    again.AffineCompose(parts);
    EXPECT_LT(Difference(place, again), 1e-5 * Largest(place.m));

    HAFFINEPARTS wide, back;
    double columns[4][4], inverse[4][4];
    MtoH(&place, columns);
    decomp_affine(columns, wide);
    // This must come before wide is filled again below with the parts of the inverted matrix, the
    // reference.
    invert_affine(wide, back);
    MATRIX3D inverted;
    inverted.Invert(place);
    MtoH(&inverted, inverse);
    decomp_affine(inverse, wide);
    const double t[3] = {back.t.x, back.t.y, back.t.z};
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(inverse[i][3], t[i], 1e-5 * (1 + Largest(inverse)));
    // The stretches may come in another order, so their products are compared: 2, 4 and 5 must
    // give 1/40 both ways.
    EXPECT_NEAR(wide.k.x * wide.k.y * wide.k.z, back.k.x * back.k.y * back.k.z,
                1e-9 * wide.k.x * wide.k.y * wide.k.z);
  }
}
