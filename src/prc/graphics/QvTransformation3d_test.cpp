/*
 * Checks both kinds of transformation against matrices, against gp_GTrsf as an independent
 * reckoning, and against tables of small cases. Random matrices cover turns, moves, scales,
 * mirrors and shears; the tables pin down behaviour bits, tolerances and which kind a product
 * gets. Most comparisons go through MatrixOf and ExpectSame, so that frames and plain matrices are
 * judged by the same sixteen numbers. Other tests reuse one object after changing it, to show that
 * no inverse or bit of its former state survives.
 */
#include "prc/graphics/QvTransformation3d.h"

#include <gp_GTrsf.hxx>
#include <gtest/gtest.h>

#include <random>

namespace {

QvMatrix MatrixOf(const QvTransformation3d& transformation) {
  QvMatrix matrix;
  EXPECT_FALSE(QvFailed(transformation.GetMatrix(matrix)));
  return matrix;
}

void ExpectSame(const QvMatrix& expected, const QvMatrix& actual, double tolerance = 1e-12) {
  for (int i = 0; i < 16; ++i) EXPECT_NEAR(expected[i], actual[i], tolerance) << "element " << i;
}

// Takes the upper three rows, which is all that a gp_GTrsf holds, so it suits only matrices
// without perspective. Both sides count rows and columns from 1 here.
gp_GTrsf ToTrsf(const QvMatrix& m) {
  gp_GTrsf trsf;
  for (int row = 1; row <= 3; ++row) {
    for (int column = 1; column <= 4; ++column) trsf.SetValue(row, column, m.Val14(row, column));
  }
  return trsf;
}

QvMatrix FromTrsf(const gp_GTrsf& trsf) {
  QvMatrix m;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 4; ++column) {
      // QvMatrix stores columns one after the other: row 0 of column 3, the shift along X, is
      // element 12. The last row stays as the default matrix has it.
      m[4 * column + row] = trsf.Value(row + 1, column + 1);
    }
  }
  return m;
}

// A turn and a move, then scales, mirrors and shears as the dice fall.
class RandomMatrices {
 public:
  QvMatrix Next() {
    QvMatrix m;
    m.Rotation(Real(-180, 180), Real(-180, 180), Real(-180, 180), /*degrees=*/true);
    // The cast cuts this down to 0 to 7, three independent bits: 1 scales evenly, 2 scales each
    // axis by itself, 4 shears. Bits 1 and 2 together also turn Z round in the even scale, the one
    // source of mirrors.
    const int kind = static_cast<int>(Real(0, 8));
    const double scale = Real(0.5, 2);
    if (kind & 1) m.SetTransfoScale(scale, scale, kind & 2 ? -scale : scale);
    if (kind & 2) m.SetTransfoScale(Real(0.5, 2), Real(0.5, 2), Real(0.5, 2));
    if (kind & 4) {
      QvMatrix shear;
      // Row 0 of column 1: x gains a share of y, so the X and Y axes are no longer at right
      // angles.
      shear[4] = Real(-1, 1);
      m *= shear;
    }
    m.SetTranslation(Real(-10, 10), Real(-10, 10), Real(-10, 10));
    return m;
  }

 private:
  double Real(double from, double to) {
    return std::uniform_real_distribution<double>(from, to)(m_random);
  }
  // Never seeded, so each run of a build draws the same matrices. The order in which call
  // arguments draw is up to the compiler, so no test may count on particular values.
  std::mt19937 m_random;
};

}  // namespace

TEST(QvTransformation3d, GivesBackTheMatrixItWasMadeFrom) {
  RandomMatrices matrices;
  int cartesian = 0;
  for (int i = 0; i < 10000; ++i) {
    const QvMatrix matrix = matrices.Next();
    const QvPtr<QvTransformation3d> made = QvTransformation3d::CreateWithMatrix(matrix);
    ASSERT_TRUE(made);
    ExpectSame(matrix, MatrixOf(*made));
    // The two kinds find this differently: a frame from its flag, a plain matrix from its
    // determinant.
    EXPECT_EQ(matrix.Determinant() < 0, made->Mirror());
    cartesian += QvCast<QvCartesianTransformation3d>(made.Value()) != nullptr;
    if (HasFailure()) break;
  }
  // Four of the eight kinds shear, so about 5000 are expected, with a standard deviation of 50.
  // The bounds are 20 of these away.
  EXPECT_GT(cartesian, 4000);  // all but the sheared half
  EXPECT_LT(cartesian, 6000);

  QvMatrix flat;
  // The Y axis has no length here, which gives null and not a general transformation.
  flat.SetTransfoScale(1, 0, 1);
  EXPECT_FALSE(QvTransformation3d::CreateWithMatrix(flat));
}

TEST(QvTransformation3d, ProductsAndInversesAgreeWithTheExactKernel) {
  RandomMatrices matrices;
  for (int i = 0; i < 1000 && !HasFailure(); ++i) {
    const auto a = QvTransformation3d::CreateWithMatrix(matrices.Next());
    const auto b = QvTransformation3d::CreateWithMatrix(matrices.Next());
    const gp_GTrsf product = ToTrsf(MatrixOf(*a)).Multiplied(ToTrsf(MatrixOf(*b)));
    ExpectSame(FromTrsf(product), MatrixOf(*a->CreateByMultiply(*b)), 1e-10);

    const QvMatrix* inverse = nullptr;
    // There is always an inverse: the scales are at least 0.5 and a shear leaves the determinant
    // alone, so its size is at least 0.5 to the sixth power, 1/64.
    ASSERT_FALSE(QvFailed(a->GetInvMatrix(inverse)));
    ExpectSame(FromTrsf(ToTrsf(MatrixOf(*a)).Inverted()), *inverse, 1e-10);

    QvgVector3d point(1, 2, 3);
    a->LocalToGlobal(point, /*withTranslation=*/true);
    a->GlobalToLocal(point, /*withTranslation=*/true);
    EXPECT_LT(point.Distance({1, 2, 3}), 1e-10);
  }
}

TEST(QvTransformation3d, ProductIsCartesianUnlessItShears) {
  QvgAxis2Placement turned;
  // A turn by 45 degrees about Z. Squeezing Y by 4 afterwards takes the axes (1, 1, 0) and (-1, 1,
  // 0) to (1, 4, 0) and (-1, 4, 0), whose dot product is 15: a shear. Squeezing before the turn
  // only changes the length of one axis.
  turned.Init({1, 2, 3}, {1, 1, 0}, {-1, 1, 0}, /*fromZ=*/false);
  const QvCartesianTransformation3d turn(turned, {2, 2, 2}, /*mirror=*/true);
  const QvCartesianTransformation3d stretch({}, {1, 1, 3});
  const QvCartesianTransformation3d squeeze({}, {1, 4, 1});
  const struct {
    const char* what;
    const QvCartesianTransformation3d &first, &second;
    unsigned int type;
  } cases[] = {
      {"a uniform scale", turn, turn, kTypeCartesianTransformation3d},
      {"stretched before the turn", turn, squeeze, kTypeCartesianTransformation3d},
      {"stretched along the axis of the turn", stretch, turn, kTypeCartesianTransformation3d},
      {"stretched across the axis of the turn", squeeze, turn, kTypeGeneralTransformation3d},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvTransformation3d> product = c.first.CreateByMultiply(c.second);
    EXPECT_EQ(c.type, product->GetType());
    ExpectSame(MatrixOf(c.first) * MatrixOf(c.second), MatrixOf(*product));
  }
}

TEST(QvTransformation3d, AChangeDropsTheInverse) {
  QvCartesianTransformation3d transformation({}, {2, 2, 2});
  QvgVector3d point(4, 4, 4);
  transformation.GlobalToLocal(point, /*withTranslation=*/true);
  EXPECT_EQ(QvgVector3d(2, 2, 2), point);

  // The call above has left an inverse that halves. If it outlived the assignment, the point would
  // come out as 2, 2, 2 again.
  transformation = QvCartesianTransformation3d({}, {4, 4, 4});
  point.set(4, 4, 4);
  transformation.GlobalToLocal(point, /*withTranslation=*/true);
  EXPECT_EQ(QvgVector3d(1, 1, 1), point);

  const QvCartesianTransformation3d flat({}, {1, 1, 0});
  EXPECT_TRUE(QvFailed(flat.GlobalToLocal(point, /*withTranslation=*/true)));
  EXPECT_EQ(QvgVector3d(1, 1, 1), point);
}

TEST(QvCartesianTransformation3d, TellsWhatItDoes) {
  const QvgAxis2Placement none;
  QvgAxis2Placement moved, turned;
  moved.Init({0, 0, 1}, {1, 0, 0}, {0, 1, 0}, /*fromZ=*/false);
  turned.Init({}, {0, 1, 0}, {-1, 0, 0}, /*fromZ=*/false);
  const struct {
    const char* what;
    QvCartesianTransformation3d transformation;
    int behaviour;
    double maxScale;
  } cases[] = {
      {"nothing", QvCartesianTransformation3d(), 0, 1},
      {"moves", QvCartesianTransformation3d(moved), 0x01, 1},
      {"turns", QvCartesianTransformation3d(turned), 0x02, 1},
      {"mirrors", QvCartesianTransformation3d(none, {1, 1, 1}, true), 0x04, 1},
      {"scales", QvCartesianTransformation3d(none, {2, 2, 2}), 0x08, 2},
      {"scales axes apart", QvCartesianTransformation3d(none, {1, 3, 2}), 0x10, 3},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(c.behaviour, c.transformation.Behaviour());
    EXPECT_EQ(c.maxScale, c.transformation.MaxScale());
    EXPECT_EQ(c.behaviour == 0, c.transformation.IsIdentity());
    // Each case but the first is well outside these tolerances: a move by 1, a turn by 90 degrees,
    // a factor off by at least 1. The mirror fails at any tolerance.
    EXPECT_EQ(c.behaviour == 0, c.transformation.IsIdentity(0.5, 0.1, 0.5));
    EXPECT_EQ(c.behaviour == 0, c.transformation.IsEqual(QvCartesianTransformation3d(), 0.5));
    // Against a general transformation the matrices are compared, not the frames as in the line
    // before.
    EXPECT_EQ(c.behaviour == 0, c.transformation.IsEqual(QvGeneralTransformation3d(), 0.5));
  }
}

TEST(QvGeneralTransformation3d, IsTheIdentityWithinATolerance) {
  for (const double distance : {1e-9, 1e-3}) {
    QvMatrix matrix;
    matrix.SetTranslation(distance, 0, 0);
    EXPECT_EQ(distance < 1e-6, QvGeneralTransformation3d(matrix).IsIdentity(1e-6, 0.1, 1e-6));
  }
}

TEST(QvTransformation3d, ChangesItsScaleAndItsMirror) {
  QvgAxis2Placement placement;
  placement.Init({1, 2, 3}, {0, 1, 0}, {0, 0, 1}, /*fromZ=*/false);
  QvCartesianTransformation3d place(placement);
  const QvgVector3d local(1, 2, 3);
  const struct {
    QvgVector3d scale;
    bool mirror;
    enum_QvStatus status;  // of GetScale
    double largest;
  } cases[] = {{{2, 2, 2}, true, kStatusOk, 2},
               {{1, 3, 2}, true, kStatusSevere, 3},
               {{1, 3, 2}, false, kStatusSevere, 3},
               {{1, 1, 1}, true, kStatusOk, 1}};
  // `place` goes from case to case, so the bits of one scale must be gone when the next is set:
  // uniform, then not, then none.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.scale.y);
    place.SetMirror(c.mirror);
    EXPECT_EQ(kStatusOk, place.SetScale(c.scale));
    // A refused scale must leave the good one in place; the comparison with a newly made
    // transformation would show any trace of it.
    EXPECT_EQ(kStatusSevere, place.SetScale(std::nan("")));
    ExpectSame(MatrixOf(QvCartesianTransformation3d(placement, c.scale, c.mirror)),
               MatrixOf(place));
    EXPECT_EQ(c.mirror, place.Mirror());
    EXPECT_EQ(c.mirror ? -c.scale.z : c.scale.z, place.GetMirrorScale().z);
    double scale = 0;
    EXPECT_EQ(c.status, place.GetScale(scale));
    EXPECT_EQ(c.largest, scale);
    // The way back goes through the inverse, which must be that of this place.
    QvgVector3d point = local;
    place.LocalToGlobal(point, /*withTranslation=*/true);
    place.GlobalToLocal(point, /*withTranslation=*/true);
    EXPECT_NEAR(0, point.Distance(local), 1e-12);
  }
}
