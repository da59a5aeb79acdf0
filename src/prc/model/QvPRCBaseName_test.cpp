/*
 * Checks that no name differs from an empty one, and that a name can be set from its own text.
 */
#include "prc/model/QvPRCBaseName.h"

#include <gtest/gtest.h>

#include "foundation/QvString.h"

TEST(QvPRCBaseName, TellsNoNameFromAnEmptyOne) {
  QvPRCBaseName none{QvString(L"")}, empty;
  empty.SetNameVal(L"");
  EXPECT_FALSE(none.NameVal());
  EXPECT_STREQ(L"", empty.NameVal());
  EXPECT_NE(none, empty);
  EXPECT_EQ(none, QvPRCBaseName());
  empty.SetNameVal(nullptr);
  EXPECT_EQ(none, empty);
}

TEST(QvPRCBaseName, CanTakeItsOwnText) {
  QvPRCBaseName name{QvString(L"bolt.prc")};
  name = *&name;
  EXPECT_STREQ(L"bolt.prc", name.NameVal());
  // Skips the 5 characters of "bolt." and passes a pointer into the text that is being replaced.
  name.SetNameVal(name.NameVal() + 5);
  EXPECT_STREQ(L"prc", name.NameVal());
}
