/*
 * Checks that the reader finds every section of a PRC file by the offsets and sizes that the
 * headers give. SectionCodes() reads the main header, the table of file structures and the bounds
 * of the model section, then goes through the sections of each structure and ends with the model
 * section. SectionCode() takes only the type code from a section and drops the rest, so a wrong
 * size or offset shows as a wrong code in the next one. The tests compare the list of codes for
 * the stored samples and for models written on the spot.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "prc/reading/QvSerializationConfig.h"
#include "prc/reading/QvSerializationHeader.h"
#include "prc/reading/QvSerializationHelperInformation.h"
#include "prc/reading/QvgDeserialization.h"
#include "prc/reading/QvgSchemaMap.h"
#include "tests/support/PrcModel.h"
#include "tests/support/Samples.h"

namespace {

// Reads a word of the headers.
unsigned int Word(QvgDeserialization& reader) {
  unsigned int word = 0;
  EXPECT_EQ(1, reader.get_unsigned_integer_32_header(&word));
  return word;
}

// Reads the schemas, where there are some, and the type code behind them.
unsigned int SectionCode(QvgDeserialization& reader, bool hasSchemas) {
  unsigned int code = 0;
  // The schemas are read only to get past them; the map is thrown away.
  EXPECT_TRUE(!hasSchemas || QvgSchemaMap().Deserialize2(&reader));
  EXPECT_EQ(1, reader.get_unsigned_integer(&code));
  // Leaves the rest of this section behind, so that the next read starts with the section after
  // it.
  reader.Flush();
  return code;
}

// Walks through a whole file as the importer does, in one forward pass, but leaves each section
// after its first number.
std::vector<unsigned int> SectionCodes(const std::vector<unsigned char>& file) {
  // The device reads from this array through a pointer, so the array must outlive it.
  const QvTArray<unsigned char> bytes(static_cast<unsigned int>(file.size()), file.data());
  QvReadStreamDeviceBuffer device(&bytes);
  QvgDeserialization reader(device);
  QvSerializationConfig config;
  QvSerializationHelperInformation model;
  EXPECT_EQ(1, QvSerializationHeader::Deserialize(&reader, config, model, nullptr));

  std::vector<QvSerializationHelperInformation> structures(Word(reader));
  for (auto& structure : structures) EXPECT_EQ(1, structure.DeserializeUncompressed(&reader));
  // The two words follow each other in the file, and the declaration reads them in that order.
  const unsigned int start = Word(reader), end = Word(reader);
  EXPECT_EQ(0u, Word(reader)) << "uncompressed files";

  std::vector<unsigned int> codes;
  for (std::size_t i = 0; i < structures.size(); ++i) {
    const bool isLast = i + 1 == structures.size();
    QvSerializationHelperInformation& structure = structures[i];
    // Sizes come from where the next thing starts: the next structure, or the model section after
    // the last one. They must be known before the block sizes are set below.
    structure.CalculateSizesForUncompress(isLast ? start : structures[i + 1].StartOffsets()[0]);
    QvgDeserialization part(reader.GenericDeserialization().Clone());
    EXPECT_EQ(1, QvSerializationHeader::Deserialize(&part, config, structure, nullptr));
    EXPECT_EQ(0u, Word(part)) << "uncompressed files";
    // Offset 0 is the structure's own header, read just before; the sections start at offset 1.
    part.SetBlockSizesAndOffset(structure.StartOffsets()[1], structure.SizesForUncompress());
    for (unsigned int section = 0; section < structure.SizesForUncompress().GetSize(); ++section) {
      codes.push_back(SectionCode(part, section == 0));
    }
  }
  const unsigned int size = end - start;
  reader.SetBlockSizesAndOffset(start, QvTArray<unsigned int>(1, &size));
  // Only files of versions above 7093 have schemas before the model section.
  codes.push_back(SectionCode(reader, config.FileVersion() > 7093));
  return codes;
}

}  // namespace

TEST(Sections, OfEverySampleAreReached) {
  const std::vector<std::string> names = PrcNames("samples");
  // Without any names the loop would check nothing and the test would pass.
  EXPECT_FALSE(names.empty());
  for (const std::string& name : names) {
    SCOPED_TRACE(name);
    EXPECT_EQ((std::vector<unsigned int>{303, 304, 305, 306, 307, 301}),
              SectionCodes(Sample(name)));
  }
}

TEST(Sections, OfSeveralFileStructuresFollowEachOther) {
  for (const int level : {0, 1, 9}) {
    // One version on either side of 7093, so that the model section is read both without schemas
    // and with them.
    for (const unsigned int version : {7044u, 8137u}) {
      SCOPED_TRACE(std::to_string(level) + ", version " + std::to_string(version));
      PrcModel model;
      model.compressionLevel = level;
      model.AddFile();
      model.AddFile();
      std::vector<unsigned int> expected;
      // The model has one file from the start and two added. That makes 3 * 4 + 1 = 13 codes for
      // version 7044, and 3 * 5 + 1 = 16 for 8137.
      for (int i = 0; i < 3; ++i) {
        model.File(i).AddOccurrence("thing");
        for (const unsigned int code : {303, 304, 305, 306}) expected.push_back(code);
        if (version > 7044) expected.push_back(307);
      }
      expected.push_back(301);
      EXPECT_EQ(expected, SectionCodes(model.Write(version)));
    }
  }
}
