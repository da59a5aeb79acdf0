/*
 * Checks that product information keeps its values apart from the marks for what a file stated,
 * that it notices when the file behind it changes, and that it survives the way to the older
 * record and back. These tests fill their objects by hand, the second with a real temporary file.
 * The last one writes records for several file versions and lets two objects read them in turn
 * from one reader.
 */
#include "prc/model/QvProductInformation.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "prc/model/QvOldProductInformation.h"
#include "prc/model/QvProductInformationGeneric.h"
#include "tests/support/PrcRecord.h"
#include "tests/support/RecordReader.h"

TEST(QvProductInformation, TellsWhatTheFileStated) {
  QvProductInformationGeneric information;
  EXPECT_EQ(0.000001, information.PrecisionUv());
  EXPECT_EQ(10000, information.Maxcoord());
  information.SetUnit(25.4);
  EXPECT_EQ(25.4, information.Unit());
  double unit = 7;
  // Without the mark the call must leave its output alone, hence the 7 that no setting holds.
  EXPECT_FALSE(information.GetValidDisplayField(QvProductInformation::kFieldUnit, unit));
  EXPECT_EQ(7, unit);
  information.SetValidDisplayField(QvProductInformation::kFieldUnit, true);
  EXPECT_TRUE(information.GetValidDisplayField(QvProductInformation::kFieldUnit, unit));
  EXPECT_EQ(25.4, unit);
  // One marked field of those asked for is enough: the precision was never marked.
  EXPECT_TRUE(information.IsDisplayFieldValid(QvProductInformation::kFieldUnit |
                                              QvProductInformation::kFieldPrecision));

  const auto decimals = QvProductInformation::kFieldNbDecimalsAngle;
  // Only the mark is set here, so the 3 read below is the default value.
  information.SetValidDisplayField(decimals, true);
  unsigned short count = 0;
  EXPECT_FALSE(information.GetValidDisplayField(decimals, unit)) << "it is no double";
  EXPECT_TRUE(information.GetValidDisplayField(decimals, count));
  EXPECT_EQ(3, count);
}

TEST(QvProductInformation, KnowsWhetherItsFileHasChanged) {
  // The process id keeps test runs at the same time from sharing a file.
  const std::filesystem::path path = std::filesystem::temp_directory_path() /
                                     ("product" + std::to_string(getpid()) + ".txt");
  // The temporary stream closes at the end of the statement, so all 4 bytes are on disk before the
  // path is set.
  std::ofstream(path) << "bolt";
  QvProductInformationGeneric information, other;
  EXPECT_FALSE(information.HasChanged()) << "without a path";
  information.SetFilePath(path.c_str());
  EXPECT_EQ(4u, information.FileSize());
  EXPECT_TRUE(information.IsStatValid());
  EXPECT_FALSE(information.HasChanged());

  // 13 bytes instead of 4: the size differs even if both writes get the same time stamp.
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
  // The path before this one dropped the known size, so a missing file now differs from nothing,
  // unlike above.
  other.SetFilePath(path.c_str());
  EXPECT_FALSE(other.HasChanged()) << "it was never there";

  // Equal although only one of them still has a valid stat; the modeller type then sets them
  // apart.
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
  // Marked beforehand to show that PopulateOld adds its marks to those already there.
  old.SetFieldValid(QvProductInformation::kFieldFileURL, true);
  information.PopulateOld(old);

  QvProductInformationGeneric back;
  back.PopulateFromOld(old);
  EXPECT_EQ(25.4, back.Unit());
  EXPECT_STREQ(L"bolt.prc", back.FilePath());
  EXPECT_EQ(QvProductInformation::kFieldUnit | QvProductInformation::kFieldFileURL,
            back.GetValidDisplayFields());
  // Marks the seven lowest bits, 127 together, and keeps the mark of the path.
  old.SetParams(QvProductSettings());
  EXPECT_EQ(127 | QvProductInformation::kFieldFileURL, old.GetValidFields());
}

TEST(QvProductInformation, IsReadFromOlderFiles) {
  // The versions lie on both sides of each change in the layout: after 3147, at 3316 and at 4071.
  for (const unsigned int version : {3147u, 3315u, 3316u, 4070u, 4071u}) {
    SCOPED_TRACE(version);
    PrcWriter out;
    out.Doubles({0.1, 0.2, 25.4, 1, 0.3, 500});
    out.UInt(5);
    out.UInt(2);
    out.Text("first");
    out.Text("second");
    if (version >= 3316) {
      out.UInt(QvProductInformation::kFieldUnit);
      out.UInt(99);
    }
    if (version >= 4071) out.Text("ISO");
    if (version > 3147) out.Int(2);
    out.Int(kModellerPrc);
    if (version > 3147) out.Int(7);
    out.Text("by hand");

    RecordReader reader(out.Bytes(), version);
    QvOldProductInformation old;
    ASSERT_EQ(1, old.Deserialize(reader));
    EXPECT_EQ(25.4, old.Settings().unit);
    EXPECT_EQ(5, old.Settings().nbDecimalsAngle);
    EXPECT_EQ(2u, old.Origin().textualInformation.GetSize());
    EXPECT_EQ(version >= 3316, old.IsFieldValid(QvProductInformation::kFieldUnit));
    EXPECT_EQ(version >= 4071, !old.Origin().tolerancingStandard.IsEmpty());
    QvModellerInformation modeller;
    // Goes on where the older record stopped, so that one must have consumed exactly its own
    // fields.
    ASSERT_EQ(1, modeller.Deserialize(reader));
    EXPECT_EQ(kModellerPrc, modeller.ModellerSourceType());
    // Version 3147 has a single type without a count; later ones write the count 2, then both
    // types.
    EXPECT_EQ(version > 3147 ? 2u : 1u, modeller.ModellerSourceTypes().GetSize());
    EXPECT_STREQ(L"by hand", modeller.Comments());
    // The missing two bytes belong to the closing comment, so the first record still reads and
    // only the second fails.
    RecordReader cut({out.Bytes().begin(), out.Bytes().end() - 2}, version);
    EXPECT_EQ(1, old.Deserialize(cut));
    EXPECT_EQ(0, modeller.Deserialize(cut));
  }
}
