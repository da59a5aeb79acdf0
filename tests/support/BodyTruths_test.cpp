/*
 * Goes through all truth files and checks that each PRC file can be read and that its figures
 * agree with one another: kind with faces and volume, points with the box, normals with their
 * length.
 */
#include "tests/support/BodyTruths.h"

#include <gtest/gtest.h>

#include "tests/support/ModelReader.h"

TEST(BodyTruths, TellOfEveryFileWhatItsPointsBearOut) {
  int files = 0;
  for (const std::string& name : BodyTruths::Names()) {
    SCOPED_TRACE(name);
    const BodyTruths truths(name);
    EXPECT_TRUE(ModelReader(truths.File()).isRead);
    EXPECT_FALSE(truths.bodies.empty());
    for (const BodyTruth& body : truths.bodies) {
      EXPECT_FALSE(body.points.empty() || body.places.empty());
      const bool isCurve = body.kind == "curve";
      EXPECT_EQ(isCurve, body.faces.empty());
      EXPECT_EQ(body.kind == "solid", body.volume > 0);
      for (const BodyTruth::Point& point : body.points) {
        EXPECT_TRUE(body.box.IsPointIn(point.position, 1e-5, false));
        EXPECT_NEAR(isCurve ? 0 : 1, point.normal.length(), 1e-6);
      }
    }
    ++files;
  }
  // Without this, a folder that yields no names would pass, as the loop would check nothing.
  EXPECT_GT(files, 40);
}
