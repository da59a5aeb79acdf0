#include "prc/model/QvProductInformation.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "prc/model/QvOldProductInformation.h"
#include "prc/model/QvProductInformationGeneric.h"

TEST(QvProductInformation, TellsWhatTheFileStated) {
  QvProductInformationGeneric information;
  EXPECT_EQ(0.000001, information.PrecisionUv());
  EXPECT_EQ(10000, information.Maxcoord());
  information.SetUnit(25.4);
  EXPECT_EQ(25.4, information.Unit());
  double unit = 7;
  EXPECT_FALSE(information.GetValidDisplayField(QvProductInformation::kFieldUnit, unit));
  EXPECT_EQ(7, unit);
  information.SetValidDisplayField(QvProductInformation::kFieldUnit, true);
  EXPECT_TRUE(information.GetValidDisplayField(QvProductInformation::kFieldUnit, unit));
  EXPECT_EQ(25.4, unit);
  EXPECT_TRUE(information.IsDisplayFieldValid(QvProductInformation::kFieldUnit |
                                              QvProductInformation::kFieldPrecision));

  const auto decimals = QvProductInformation::kFieldNbDecimalsAngle;
  information.SetValidDisplayField(decimals, true);
  unsigned short count = 0;
  EXPECT_FALSE(information.GetValidDisplayField(decimals, unit)) << "it is no double";
  EXPECT_TRUE(information.GetValidDisplayField(decimals, count));
  EXPECT_EQ(3, count);
}

TEST(QvProductInformation, KnowsWhetherItsFileHasChanged) {
  const std::filesystem::path path = std::filesystem::temp_directory_path() /
                                     ("product" + std::to_string(getpid()) + ".txt");
  std::ofstream(path) << "bolt";
  QvProductInformationGeneric information, other;
  EXPECT_FALSE(information.HasChanged()) << "without a path";
  information.SetFilePath(path.c_str());
  EXPECT_EQ(4u, information.FileSize());
  EXPECT_TRUE(information.IsStatValid());
  EXPECT_FALSE(information.HasChanged());

  std::ofstream(path) << "a longer bolt";
  EXPECT_TRUE(information.HasChanged());
  other.SetFilePath(path.c_str());
  bool changed = false;
  EXPECT_TRUE(information.IsSameProductInformation(other, &changed));
  EXPECT_TRUE(changed);
  EXPECT_TRUE(other.IsUpdated(information));

  std::filesystem::remove(path);
  EXPECT_TRUE(other.HasChanged()) << "it is gone";
  other.SetFilePath(path.c_str());
  EXPECT_EQ(13u, other.FileSize()) << "what was known stays";
  other.SetFilePath(L"");
  EXPECT_FALSE(other.IsStatValid());
  EXPECT_FALSE(information.IsSameProductInformation(other, &changed));
  other.SetFilePath(path.c_str());
  EXPECT_FALSE(other.HasChanged()) << "it was never there";

  EXPECT_EQ(0, information.Compare(other));
  other.SetModellerType(kModellerPrc);
  EXPECT_EQ(-1, information.Compare(other));
}

TEST(QvProductInformation, GoesToTheOlderRecordAndBack) {
  QvProductInformationGeneric information;
  information.SetUnit(25.4);
  information.SetValidDisplayField(QvProductInformation::kFieldUnit, true);
  information.SetFilePathNoStat(L"bolt.prc");
  QvOldProductInformation old;
  old.SetFieldValid(QvProductInformation::kFieldFileURL, true);
  information.PopulateOld(old);

  QvProductInformationGeneric back;
  back.PopulateFromOld(old);
  EXPECT_EQ(25.4, back.Unit());
  EXPECT_STREQ(L"bolt.prc", back.FilePath());
  EXPECT_EQ(QvProductInformation::kFieldUnit | QvProductInformation::kFieldFileURL,
            back.GetValidDisplayFields());
  old.SetParams(QvProductSettings());
  EXPECT_EQ(127 | QvProductInformation::kFieldFileURL, old.GetValidFields());
}
