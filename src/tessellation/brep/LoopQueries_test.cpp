/*
 * Checks both loop queries on the first face of a strip: finding anew how its loop runs, and
 * telling whether places lie inside it. Each test first gives the loop a wrong or an unknown
 * sense, so that the right one afterwards must come from the call.
 */
#include "tessellation/brep/LoopQueries.h"

#include <gtest/gtest.h>

#include "tessellation/data/QvGraphicParameters.h"
#include "tests/support/Bodies.h"

TEST(LoopQueries, TellHowLoopsRun) {
  const QvPtr<QvBrepData> sheet = MakeStrip(1);
  QvFace& face = *sheet->GetFace(0);
  QvTopoContext& context = *sheet->TopoContext();
  face.Loops()[0]->SetOrientationWithSurface(QvSense::kOpposite);
  // Values that show what the call writes: without the promise of an outer loop it must clear
  // `changed`, yet leave the area at 7.
  bool changed = true;
  double area = 7.0;
  context.SetOuterLoopFirstLoop(false);
  CalculateLoopsOrientations(face, context, changed, /*refuseCrossing=*/true, &area);
  EXPECT_FALSE(changed);
  EXPECT_EQ(7.0, area);

  context.SetOuterLoopFirstLoop(true);
  // The first round turns kOpposite into kSame; the second finds kSame again and so reports no
  // change.
  for (const bool expected : {true, false}) {
    CalculateLoopsOrientations(face, context, changed, /*refuseCrossing=*/true, &area);
    EXPECT_EQ(expected, changed);
    EXPECT_EQ(QvSense::kSame, face.Loops()[0]->OrientationWithSurface());
    EXPECT_NEAR(2.0, area, 1e-6);
  }
  // An anticlockwise hole has the face to its right, hence kOpposite.
  face.SetOuterLoopIndex(-1);  // as if it were a hole
  CalculateLoopsOrientations(face, context, changed);
  EXPECT_EQ(QvSense::kOpposite, face.Loops()[0]->OrientationWithSurface());
}

TEST(LoopQueries, TellWhatALoopHolds) {
  const QvPtr<QvBrepData> sheet = MakeStrip(1);
  const QvFace& face = *sheet->GetFace(0);
  QvPtr<QvGraphicParameters> settings;
  bool isInside = false;
  face.Loops()[0]->SetOrientationWithSurface(QvSense::kUnknown);
  // Only the first round passes null settings; the others reuse the loop that it cut.
  for (const double u : {0.5, 1.5, 0.1}) {
    ASSERT_EQ(kStatusOk, IsPointInLoopWithLoopTessellate(*sheet->TopoContext(), face.GetUVDomain(),
                                                         *face.Loops()[0], 0.01, settings,
                                                         {u, 0.5}, isInside));
    EXPECT_EQ(u < 1.0, isInside);
    EXPECT_EQ(QvSense::kSame, face.Loops()[0]->OrientationWithSurface()) << "found on the way";
  }
  settings = nullptr;
  const QvPtr<QvLoop> withoutSurface = new QvLoop;
  EXPECT_EQ(kStatusNullPointer,
            IsPointInLoopWithLoopTessellate(*sheet->TopoContext(), face.GetUVDomain(),
                                            *withoutSurface, 0.01, settings, {0, 0}, isInside));
}
