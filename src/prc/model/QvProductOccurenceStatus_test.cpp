/*
 * Takes each status number through SetFromFlagsAndStatus and back, then follows one product and
 * one container through reading, asking again and resetting. The steps of the second test depend
 * on their order, since each expectation builds on what the calls before it left.
 */
#include "prc/model/QvProductOccurenceStatus.h"

#include <gtest/gtest.h>

#include "prc/reading/QvReadParameters.h"

TEST(QvProductOccurenceStatus, ComesFromTheFlagsAndTheStatusOfAFile) {
  const struct {
    int stored;  // unknown, error, not loaded, not loadable, loaded, and a false one
    EReadingMode mode;
    bool canLoad;
  } cases[] = {{0, kReadingUnknown, true},   {1, kReadingFailed, false},
               {2, kReadingNotLoaded, true}, {3, kReadingUnknown, false},
               {4, kReadingFullyLoaded, true}, {5, kReadingUnknown, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.stored);
    QvProductOccurenceStatus status;
    // 0x10 is the view flag without the default flag, so IsView must overwrite isDefault with
    // false.
    status.SetFromFlagsAndStatus(0x10, c.stored);
    EXPECT_EQ(c.mode, status.NextLowestReadingMode());
    // A status of 5 is taken as unknown and so comes back as 0.
    EXPECT_EQ(c.stored == 5 ? 0 : c.stored, status.ProductLoadStatus());
    EXPECT_EQ(c.canLoad, status.CanLoadProduct());
    bool isDefault = true;
    EXPECT_TRUE(status.IsView(&isDefault));
    EXPECT_FALSE(isDefault);
    isDefault = true;
    EXPECT_FALSE(status.IsConfig(&isDefault));
    EXPECT_TRUE(isDefault) << "it is none, so nothing is told";
  }
}

TEST(QvProductOccurenceStatus, NotesHowFarAProductWasRead) {
  QvReadParameters options;
  options.SetReadingMode(2);
  options.GraphicParameters().SetKeepGeometryOption(kReleaseTessellatedGeometry);
  QvProductOccurenceStatus status, container;
  container.SetIsContainer(true);
  EXPECT_TRUE(status.ShouldReread(options));
  status.ApplyChange(options);
  container.ApplyChange(options);
  EXPECT_EQ(3, status.NextLowestReadingMode());
  EXPECT_EQ(kReadingFullyLoaded, container.NextLowestReadingMode());
  EXPECT_FALSE(status.ShouldReread(options));
  // The mode stays at 2 against a next mode of 3, so only the lower keep option can make the
  // answer true. The container is fully loaded, which is decided before the options are looked at.
  options.GraphicParameters().SetKeepGeometryOption(kKeepGeometry);
  EXPECT_TRUE(status.ShouldReread(options)) << "more would be kept";
  EXPECT_FALSE(container.ShouldReread(options));

  status.ResetToMode(kReadingNotLoaded);
  EXPECT_EQ(kReleaseTessellatedGeometry, status.CurrentKeepGeometryOption());
  status.ResetToMode(kReadingFailed);
  EXPECT_EQ(kNoGeometryYet, status.CurrentKeepGeometryOption());
  EXPECT_FALSE(status.ShouldReread(options));
}
