/*
 * Walks one recorder through installation, mode filtering, naming and colouring, then lets its
 * scope end to show that the destructor uninstalls it.
 */
#include "geometry/shape/QvgDebug.h"

#include <gtest/gtest.h>

TEST(QvgDebug, RecordsOnlyWhileInstalledAndWanted) {
  EXPECT_EQ(nullptr, CurrentQvgDebug());
  {
    QvgDebug debug;
    SetCurrentQvgDebug(&debug);
    EXPECT_EQ(&debug, CurrentQvgDebug());
    // The mode is still 0 here, so only the default 255 finds the recorder.
    EXPECT_EQ(nullptr, CurrentQvgDebug(4));
    // 6 holds the bit 4.
    debug.SetCurrentDumpMode(6);
    ASSERT_EQ(&debug, CurrentQvgDebug(4));

    debug.IncCount();
    debug.AddPoint3d({1, 2, 3}, "foot");
    debug.AddPoint2d({1, 2}, nullptr, {1, 0, 0});
    ASSERT_EQ(2u, debug.Containers().size());
    EXPECT_EQ("Debug 1 - foot", debug.Containers()[0].name);
    EXPECT_EQ(QvgVector3d(1, 1, 1), debug.Containers()[0].color);
    EXPECT_EQ("Debug 1", debug.Containers()[1].name);
    EXPECT_EQ(QvgVector3d(1, 0, 0), debug.Containers()[1].color);
  }
  EXPECT_EQ(nullptr, CurrentQvgDebug());
}
