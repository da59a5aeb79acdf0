/*
 * Feeds schemas as bits to QvgSchemaMap and checks, with a reader that only notes what it is asked
 * to run, which of them are run for which type.
 */
#include "prc/reading/QvgSchemaMap.h"

#include <gtest/gtest.h>

#include <vector>

#include "prc/reading/QvgDeserialization.h"
#include "tests/support/PrcBits.h"

namespace {

// Notes which schema it was asked to run, by its only version.
class SchemaReader : public QvgDeserialization {
 public:
  explicit SchemaReader(const std::vector<unsigned char>& bytes)
      : QvgDeserialization(bytes.data(), bytes.size()) {}
  int DeserializeFromSchema(const QvgSchema& schema) override {
    version = schema.Versions().front();
    // 9999 plays the schema that does not fit, which TreatNewData has to pass on as 0.
    return version != 9999;
  }
  unsigned int version = 0;
};

}  // namespace

TEST(QvgSchemaMap, RunsWhatTellsNews) {
  const unsigned int blocks[][2] = {{22, 8137}, {23, 8138}, {24, 8200}, {24, 8300}, {25, 9999}};
  PrcBits bits;
  bits.UInt(5);
  for (const auto& [type, version] : blocks) {
    bits.UInt(type);
    // In EToken 20 is kVersionBlock, with the version as its operand, and 21 is kEndBlock: an
    // empty block that names one version.
    for (const unsigned int token : {3u, 20u, version, 21u}) bits.UInt(token);  // 3 tokens
  }
  const std::vector<unsigned char> bytes = bits.Bytes();
  SchemaReader reader(bytes);
  QvgSchemaMap map;
  ASSERT_EQ(1, map.Deserialize2(&reader));

  const struct {
    const char* what;
    unsigned int type, version;
    int result;
  } cases[] = {
      {"no schema", 21, 0, 1},
      {"nothing newer than this reader", 22, 0, 1},
      {"a newer version", 23, 8138, 1},
      {"the second schema of a type", 24, 8300, 1},
      {"a schema that does not fit the data", 25, 9999, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Without this the version of the case before would hide that no schema was run.
    reader.version = 0;
    EXPECT_EQ(c.result, map.TreatNewData(c.type, &reader));
    EXPECT_EQ(c.version, reader.version);
  }
}

TEST(QvgSchemaMap, EndsAFalseCountWithTheData) {
  PrcBits bits;
  bits.UInt(0xFFFFFFFF);
  const std::vector<unsigned char> bytes = bits.Bytes();
  QvgDeserialization reader(bytes.data(), bytes.size());
  EXPECT_EQ(0, QvgSchemaMap().Deserialize2(&reader));
  EXPECT_EQ(kReadErrorCorrupt, reader.LastError());
}
