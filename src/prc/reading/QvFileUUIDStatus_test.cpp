/*
 * Installs a lambda for each of the three program hooks, calls them through the free functions,
 * and checks that loading and saving answer 0 while no hook is set.
 */
#include "prc/reading/QvFileUUIDStatus.h"

#include <gtest/gtest.h>

TEST(QvFileUUIDStatus, GoesThroughTheHooksOfAProgram) {
  QvSArray<QvFileUUIDStatus> statuses;
  EXPECT_EQ(0, LoadFUUIDStatus(L"store", statuses));
  SetCheckFUUIDStatus([](const QvString&, const QvString& target, const QvSArray<QvString>& names,
                         QvSArray<QvFileUUIDStatus>& checked) {
    for (const QvString& name : names) checked.Add({{}, target + name, 7});
    return 1;
  });
  SetLoadFUUIDStatus([](const QvString&, QvSArray<QvFileUUIDStatus>& loaded) {
    return static_cast<int>(loaded.GetSize());
  });
  SetSaveFUUIDStatus([](const QvString&, const QvSArray<QvFileUUIDStatus>& saved) {
    return saved[0].status;
  });
  // Two empty names give two entries, each named by the target alone, so statuses[1] exists and
  // reads L"to/".
  EXPECT_EQ(1, CheckFUUIDStatus(L"", L"to/", QvSArray<QvString>(2), statuses));
  EXPECT_STREQ(L"to/", statuses[1].fileName);
  EXPECT_EQ(2, LoadFUUIDStatus(L"store", statuses));
  EXPECT_EQ(7, SaveFUUIDStatus(L"store", statuses));
  // The hooks belong to the program and not to this test, so they are taken out again.
  SetCheckFUUIDStatus(nullptr);
  SetLoadFUUIDStatus(nullptr);
  SetSaveFUUIDStatus(nullptr);
  EXPECT_EQ(0, SaveFUUIDStatus(L"store", statuses));
}
