/*
 * Draws lines on a plane with holes and round a full cylinder, and checks where their pieces begin
 * and end in the parameter plane. Loops are given as rectangles in u and v, without points in
 * space.
 */
#include "tessellation/brep/IsoLines.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/data/QvSolidFaceTessData.h"

namespace {

// The first corner is repeated at the end, as the pieces of a loop run only from one point to the
// next.
QvArrayOfStripes Rectangle(float u0, float v0, float u1, float v1) {
  const QvPtr<QvStripe> stripe = new QvStripe;
  for (const QvPoint2dTess& uv :
       {QvPoint2dTess(u0, v0), {u1, v0}, {u1, v1}, {u0, v1}, {u0, v0}}) {
    stripe->AddPoint(0, uv);
  }
  QvArrayOfStripes loop;
  loop.AddStripe(stripe);
  return loop;
}

}  // namespace

TEST(IsoLines, AreCutToTheFace) {
  QvGraphicParameters settings;
  // Gives three lines of constant v, at 0.5, 1 and 1.5, and one of constant u, at 0.6.
  settings.SetNumberIsos(3, 1);
  const QvgPlane plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
  const QvPtr<QvPoolOfPoints> pool = new QvPoolOfPoints;
  QvSolidFaceTessData record(pool);
  record.AddLoop(Rectangle(0, 0, 1.2f, 2), true);  // 0.6 is none that floats can hold
  record.AddLoop(Rectangle(0.3f, 0.9f, 0.7f, 1.1f), false);
  record.AddLoop(Rectangle(1.0f, 0.5f, 1.1f, 0.6f), false);  // a corner on a line
  ASSERT_EQ(kStatusOk, TessellateIsos(plane, settings, record));

  // Two places for each piece, its first and its last, so a line that a hole cuts in two gives
  // four.
  const auto ends = [](const QvArrayOfStripes& line, int axis) {
    std::vector<float> places;
    for (const QvPtr<QvStripe>& piece : line.Stripes()) {
      for (const QvPoint2dTess* uv : {piece->Points2d().begin(), piece->Points2d().end() - 1}) {
        places.push_back(axis == 0 ? uv->u : uv->v);
      }
    }
    return places;
  };
  using Places = std::vector<float>;
  ASSERT_EQ(1u, record.IsoU().GetSize());
  EXPECT_EQ((Places{0, 0.9f, 1.1f, 2}), ends(record.IsoU()[0], 1));
  ASSERT_EQ(3u, record.IsoV().GetSize());
  EXPECT_EQ((Places{0, 1, 1.1f, 1.2f}), ends(record.IsoV()[0], 0)) << "along the hole's side";
  EXPECT_EQ((Places{0, 0.3f, 0.7f, 1.2f}), ends(record.IsoV()[1], 0));
  EXPECT_EQ((Places{0, 1.2f}), ends(record.IsoV()[2], 0));
}

// Round a tube the first line does not repeat the last one.
TEST(IsoLines, KeepOffTheSeam) {
  QvGraphicParameters settings;
  settings.SetNumberIsos(0, 4);
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 5.0, QvOut(cylinder)));
  // The domain must match the loop's range, or the direction would not count as closed and the
  // lines would stand at fifths.
  ASSERT_EQ(kStatusOk, cylinder->Trim({{0, 0}, {QvgMath::Pi2(), 8}}));
  QvSolidFaceTessDataLClosed record(new QvPoolOfPoints);
  record.AddLoopClosedInUV(Rectangle(0, 0, static_cast<float>(QvgMath::Pi2()), 8), true);
  ASSERT_EQ(kStatusOk, TessellateIsos(*cylinder, settings, record));
  ASSERT_EQ(4u, record.IsoU().GetSize());
  for (int i = 0; i < 4; ++i) {
    // The first line is at an eighth of the turn, 0.785. The tolerance leaves room for u being a
    // float.
    EXPECT_NEAR((i + 0.5) / 4.0 * QvgMath::Pi2(), record.IsoU()[i].Stripes()[0]->Points2d()[0].u,
                1e-6);
  }
}
