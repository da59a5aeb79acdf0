/*
 * Cuts one circle twice, by height and then also by angle, and checks the counts.
 */
#include "tessellation/refined/QvEdgeTessBuffer.h"

#include <gtest/gtest.h>

#include "tests/support/RingedBody.h"

TEST(QvEdgeTessBuffer, CutsByHeightAloneOrByAngleToo) {
  RingedBody rings;
  const int rim = rings.AddCircle({0, 0, 0}, 10.0, 0.0);
  rings.AddLid({0, 0, 0}, rim, /*up=*/true);
  const QvPtr<QvBrepData> body = rings.Make();
  QvEdgeTessBuffer buffer;
  buffer.Reset(body, /*squaredChordalTolerance=*/1.0, std::cos(0.1));
  ASSERT_TRUE(buffer.GetEdgeUVTessellationSettings(*body->GetFace(0)->Loops()[0]->CoEdges()[0]));
  const QvgVector3d start = buffer.GetEdgeExtremaPoint(/*atStart=*/true);
  EXPECT_EQ(QvgVector3d(10, 0, 0), start);
  buffer.Init(start, buffer.GetEdgeExtremaPoint(/*atStart=*/false));
  ASSERT_EQ(kStatusOk, buffer.MatchChordalError());
  // Four pieces would sag 2.93; eight sag 10 * (1 - cos 22.5°) = 0.76, within 1.
  EXPECT_EQ(9u, buffer.Points().GetSize());
  ASSERT_EQ(kStatusOk, buffer.MatchChordalAngleMax());
  // At most 0.1 radian each takes 63 pieces; halving gives 64.
  EXPECT_EQ(65u, buffer.Points().GetSize());
}
