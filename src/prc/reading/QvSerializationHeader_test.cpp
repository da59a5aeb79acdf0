/*
 * Feeds hand-made headers and table entries to the readers and checks results, errors and derived
 * sizes, then the order of identifiers. The bytes come from `stBytes`, so the expected layouts can
 * be read from the word lists.
 */
#include "prc/reading/QvSerializationHeader.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "prc/reading/QvInfoLoadFile.h"
#include "prc/reading/QvReadParameters.h"
#include "prc/reading/QvSerializationConfig.h"
#include "prc/reading/QvSerializationHelperInformation.h"
#include "prc/reading/QvgDeserialization.h"

static std::vector<unsigned char> stBytes(const std::string& magic,
                                          const std::vector<unsigned int>& words) {
  std::vector<unsigned char> bytes(magic.begin(), magic.end());
  for (const unsigned int word : words) {
    // The lowest byte goes first: 7000, which is 0x1B58, becomes 58 1B 00 00.
    for (int shift = 0; shift < 32; shift += 8) {
      bytes.push_back(static_cast<unsigned char>(word >> shift));
    }
  }
  return bytes;
}

TEST(QvSerializationHeader, JudgesTheVersions) {
  // The rows lie on both sides of each limit: 6299 and 6300 for old files, 8137 and 8138 for
  // `CurrentClassesVersion`, whose change means new numbers here. A version of 9000 is accepted as
  // long as the minimal one is within the limit.
  const struct {
    const char* what;
    std::string magic;
    unsigned int minimalVersion, version;
    // `kReaderNoResult` marks the good cases, since a header that is read without error leaves
    // `info` at that value.
    EReaderError error;
  } cases[] = {
      {"another kind of file", "PRD", 7000, 8000, kReaderCorruptFile},
      {"older than all supported files", "PRC", 6299, 8000, kReaderCorruptFile},
      {"the oldest supported file", "PRC", 6300, 6300, kReaderNoResult},
      {"the newest supported file", "PRC", 8137, 9000, kReaderNoResult},
      {"needs a newer reader", "PRC", 8138, 9000, kReaderFileTooNew},
      {"a writer older than its readers", "PRC", 7000, 6999, kReaderCorruptFile},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::vector<unsigned char> bytes =
        stBytes(c.magic, {c.minimalVersion, c.version, 1, 2, 3, 4, 5, 6, 7, 8});
    QvgDeserialization reader(bytes.data(), bytes.size());
    QvSerializationConfig config;
    QvSerializationHelperInformation information;
    QvReadParameters options;
    QvInfoLoadFile info(L"", options);
    const int isGood = c.error == kReaderNoResult ? 1 : 0;
    EXPECT_EQ(isGood, QvSerializationHeader::Deserialize(&reader, config, information, &info));
    EXPECT_EQ(c.error, info.ReaderError());
    // A file that is too new counts as corrupt for the reader as well.
    EXPECT_EQ(isGood ? kReadErrorNone : kReadErrorCorrupt, reader.LastError());
    if (!isGood) continue;
    EXPECT_EQ(c.minimalVersion, config.MinimalFileVersion());
    EXPECT_EQ(c.version, config.FileVersion());
    EXPECT_EQ(QvSerializationUUID(1, 2, 3, 4), information.FileStructureUUID());
    EXPECT_EQ(QvSerializationUUID(5, 6, 7, 8), information.ApplicationUUID());
  }
}

TEST(QvSerializationHeader, RefusesEveryCutHeader) {
  const std::vector<unsigned char> whole = stBytes("PRC", {7000, 8000, 1, 2, 3, 4, 5, 6, 7, 8});
  // The header has 3 + 10 * 4 = 43 bytes, so the cuts from 0 to 42 reach every field: the magic,
  // the versions from byte 3, the identifiers from byte 11.
  for (std::size_t size = 0; size < whole.size(); ++size) {
    SCOPED_TRACE(size);
    const std::vector<unsigned char> cut(whole.begin(), whole.begin() + size);
    QvgDeserialization reader(cut.data(), cut.size());
    QvSerializationConfig config;
    QvSerializationHelperInformation information;
    EXPECT_EQ(0, QvSerializationHeader::Deserialize(&reader, config, information, nullptr));
    EXPECT_EQ(kReadErrorCorrupt, reader.LastError());
  }
}

TEST(QvSerializationHelperInformation, DerivesTheSizesOfTheSections) {
  // The first offset is the header's and gives no size: in the first row 350 - 200 = 150, and the
  // last section has 1000 - 900 = 100. In the third row 150 - 200 wraps around to 4294967246.
  const struct {
    const char* what;
    std::vector<unsigned int> offsets;
    unsigned int end;
    int result;
    std::vector<unsigned int> sizes;
  } cases[] = {
      {"five sections", {100, 200, 350, 400, 500, 900}, 1000, 1, {150, 50, 100, 400, 100}},
      {"one section", {100, 200}, 260, 1, {60}},
      {"one that ends before it starts", {100, 200, 150}, 300, 1, {0u - 50u, 150}},
      {"a header without a section", {100}, 260, 0, {}},
      {"nothing", {}, 260, 0, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Identifier, mark, number of offsets; the mark is filled in below.
    std::vector<unsigned int> words = {1, 2, 3, 4, 0, static_cast<unsigned int>(c.offsets.size())};
    words.insert(words.end(), c.offsets.begin(), c.offsets.end());
    words[4] = c.offsets.size() == 2 ? 2 : 1;  // the mark
    const std::vector<unsigned char> bytes = stBytes("", words);
    QvgDeserialization reader(bytes.data(), bytes.size());
    QvSerializationHelperInformation information;
    EXPECT_EQ(c.result, information.DeserializeUncompressed(&reader));
    // Holds for refused entries too, as identifier and mark are read before the count is judged.
    EXPECT_EQ(QvSerializationUUID(1, 2, 3, 4), information.FileStructureUUID());
    EXPECT_EQ(words[4] == 2 ? 3 : 1, information.FileUUIDStatus().status);
    information.CalculateSizesForUncompress(c.end);
    const QvTArray<unsigned int>& sizes = information.SizesForUncompress();
    EXPECT_EQ(c.sizes, std::vector<unsigned int>(sizes.begin(), sizes.end()));
  }
}

TEST(QvSerializationUUID, IsOrderedByItsFirstWords) {
  // `low` has the larger later words, so the first word must decide; 0x80000000 comes last only if
  // words compare as unsigned.
  const QvSerializationUUID none, low(1, 9, 9, 9), high(0x80000000, 0, 0, 0);
  EXPECT_FALSE(none.IsValid());
  EXPECT_TRUE(QvSerializationUUID(0, 0, 0, 1).IsValid());
  EXPECT_EQ(-1, low.Compare(high));
  EXPECT_EQ(1, high.Compare(low));
  EXPECT_EQ(0, low.Compare(low));
}
