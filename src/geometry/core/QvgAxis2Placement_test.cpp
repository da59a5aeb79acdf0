/*
 * Tests placements against independent references: long double arithmetic for the directions that
 * Init produces, and QvMatrix for mapping, inverting, combining, turning and mirroring. A table of
 * awkward directions fixes which ones are completed and which are refused. Skewness and
 * ExpectFrame are the shared measures; the first judges a frame by itself, the second against
 * expected axes.
 */
#include "geometry/core/QvgAxis2Placement.h"

#include <gtest/gtest.h>

#include <gp_Trsf.hxx>

#include "foundation/QvMatrix.h"
#include "geometry/core/QvgMatrix.h"
#include "tests/support/Random.h"

namespace {

using Long = long double;

struct LongVector {
  Long x, y, z;
  LongVector(Long px, Long py, Long pz) : x(px), y(py), z(pz) {}
  // Left implicit, so that the directions of a placement can be passed straight to Distance.
  LongVector(const QvgVector3d& v) : x(v.x), y(v.y), z(v.z) {}
  LongVector Cross(const LongVector& o) const {
    return {y * o.z - z * o.y, z * o.x - x * o.z, x * o.y - y * o.x};
  }
  Long Length() const { return sqrtl(x * x + y * y + z * z); }
  LongVector Unit() const { return {x / Length(), y / Length(), z / Length()}; }
  Long Distance(const LongVector& o) const {
    return LongVector(x - o.x, y - o.y, z - o.z).Length();
  }
};

// The largest error of the frame's lengths and right angles.
double Skewness(const QvgAxis2Placement& p) {
  const QvgVector3d x = p.GetXDirection(), y = p.GetYDirection(), z = p.GetZDirection();
  // Comparing Y with the product of Z and X covers its length, its right angles and the handedness
  // at once.
  return std::max({std::fabs(x.length() - 1), std::fabs(z.length() - 1), std::fabs(x.dot(z)),
                   y.Distance(z * x)});
}

void ExpectFrame(const QvgVector3d& x, const QvgVector3d& z, const QvgAxis2Placement& p) {
  EXPECT_LT(x.Distance(p.GetXDirection()), 1e-15);
  EXPECT_LT(z.Distance(p.GetZDirection()), 1e-15);
}

}  // namespace

TEST(QvgAxis2Placement, MakesExactFrames) {
  Random random;
  double skewness = 0;
  Long error = 0;
  for (int round = 0; round < 200000; ++round) {
    const QvgVector3d x = random.Vector();
    // From a right angle down to almost parallel.
    const double angle = std::pow(10.0, -(round % 12));
    // The second part alone leads away from x, so the sine between the two shrinks with `angle`,
    // down to the order of 1e-11.
    const QvgVector3d y = x * random() + random.Vector() * angle;
    QvgAxis2Placement place;
    ASSERT_EQ(kStatusOk, place.Init({}, x, y, /*fromZ=*/false));
    skewness = std::max(skewness, Skewness(place));
    // Rounding moves Z by more, the closer the two are to parallel.
    const LongVector z = LongVector(x).Unit().Cross(LongVector(y).Unit());
    const Long sine = z.Length();
    // Scaling by the sine allows for inputs that barely fix a plane: with a sine of 1e-11, the
    // limit of 1e-14 lets Z be off by 1e-3. Skewness is not scaled, since the frame must be square
    // however poor the input.
    error = std::max(error, z.Unit().Distance(place.GetZDirection()) * sine);
    error = std::max(error, LongVector(x).Unit().Distance(place.GetXDirection()) * sine);
  }
  EXPECT_LT(skewness, 1e-14);
  EXPECT_LT(error, 1e-14);
}

TEST(QvgAxis2Placement, CompletesOrRefusesDirections) {
  const QvgVector3d o(1, 2, 3), x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), slanted(0.1, 0.2, 0.3);
  QvgAxis2Placement place;
  // The last two columns are the expected X and Z, and are left empty where Init must fail. The
  // slanted pair is parallel, but rounding can leave a tiny product that only a relative limit
  // catches.
  const struct {
    const char* what;
    QvgVector3d first, third;
    bool fromZ;
    enum_QvStatus status;
    QvgVector3d x, z;
  } cases[] = {
      {"Y only fixes the plane", x * 2, {1, 1, 0}, false, kStatusOk, x, z},
      {"X parallel to Z", z, z, true, kStatusOk, y, z},
      {"X missing, Z along Y", {}, y * 2, true, kStatusOk, z, y},
      {"X bent to Z", {1, 0, 1}, z, true, kStatusOk, x, z},
      {"parallel", x, x * 2, false, kStatusException, {}, {}},
      {"parallel but for rounding", slanted, slanted * 0.7, false, kStatusException, {}, {}},
      {"no Z", x, {}, true, kStatusException, {}, {}},
      {"no number", x, {0, NAN, 0}, false, kStatusException, {}, {}},
      {"overflowing Z", x, {0, 1e200, 0}, true, kStatusException, {}, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Starts each case from the global frame, so nothing is left over from the case before.
    place = QvgAxis2Placement();
    EXPECT_EQ(c.status, place.Init(o, c.first, c.third, c.fromZ));
    // Checked after failures too: a refused direction must still leave a proper frame behind.
    EXPECT_LT(Skewness(place), 1e-15);
    if (!QvFailed(c.status)) ExpectFrame(c.x, c.z, place);
  }
  ASSERT_EQ(kStatusOk, place.InitFromZDirection(o, x));
  // The header promises just some X at a right angle; this pins the one that comes out for Z along
  // x.
  ExpectFrame(z, x, place);
  EXPECT_THROW(QvgAxis2Placement(o, z, z), Standard_Failure);
}

TEST(QvgAxis2Placement, MapsAndCombines) {
  Random random;
  for (int round = 0; round < 100; ++round) {
    const QvgAxis2Placement a(random.Vector(), random.Vector(), random.Vector());
    QvgAxis2Placement b(random.Vector(), random.Vector(), random.Vector()), inverse, same;
    QvMatrix ma, mb, expected;
    a.GetMatrix(ma);
    b.GetMatrix(mb);

    const QvgVector3d p = random.Vector();
    QvgVector3d mapped;
    a.TransformPoint(p, mapped);
    EXPECT_LT(mapped.Distance(ma * p), 1e-14);
    a.Inverted(inverse);
    // Input and output are the same vector here on purpose, which TransformPoint allows.
    inverse.TransformPoint(mapped, mapped);
    EXPECT_LT(mapped.Distance(p), 1e-14);
    b.Transform(a);
    b.TransformPoint(p, mapped);
    // The frame `a` is applied last, so its matrix stands on the left.
    EXPECT_LT(mapped.Distance(ma * mb * p), 1e-14);

    const QvgVector3d point = random.Vector(), axis = random.Vector();
    ASSERT_EQ(kStatusOk, a.Rotated(point, axis, 0.8, same));
    // The turn happens in model space, after the placement, and so is multiplied from the left
    // below.
    expected.Rotation(point, axis, 0.8, false);
    same.TransformPoint(p, mapped);
    EXPECT_LT(mapped.Distance(expected * ma * p), 1e-13);

    // Indices from 1 check that the start indices are respected; hence the + 1 when comparing.
    QvgMatrix mirror(1, 4, 1, 4);
    ASSERT_EQ(kStatusOk, a.GetMirrorMatrix(mirror));
    expected.Symmetry(a.GetLocation(), a.GetZDirection());
    for (int i = 0; i < 16; ++i) EXPECT_NEAR(expected[i], mirror(i % 4 + 1, i / 4 + 1), 1e-13);
  }
  QvgAxis2Placement still;
  // A zero axis throws before the result is assigned, so the placement keeps its value.
  EXPECT_EQ(kStatusException, still.Rotate({}, {}, 1));
  EXPECT_TRUE(still.IsIdentity());
  // Rows 0 to 2 and columns 0 to 3 make a 3 x 4 matrix, which has to be refused.
  QvgMatrix small(0, 2, 0, 3);
  EXPECT_EQ(kStatusInvalidInput, still.GetMatrix(small));
}
