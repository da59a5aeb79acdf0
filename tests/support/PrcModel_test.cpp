/*
 * These tests hold the PRC writer to fixed expectations. One rebuilds two sample files from a
 * model made by hand and compares the unpacked sections. Another counts the bits that a record's
 * body takes in each version and so finds where its layout changes, and the last two look at the
 * number and the stored size of sections. The helpers find sections through the table of offsets
 * at the head of a file and unpack them with zlib.
 */
#include "tests/support/PrcModel.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <algorithm>
#include <map>

#include "tests/support/PrcEveryRecord.h"
#include "tests/support/Samples.h"

namespace {

using Bytes = std::vector<unsigned char>;

// Unpacks the zlib stream in the bytes from `start` up to `end`. The buffer bounds what a section
// may hold: past 2,000,000 bytes uncompress fails, and with it the test. On success `size` comes
// back as the true length.
Bytes Inflate(const Bytes& file, std::size_t start, std::size_t end) {
  Bytes bytes(2000000);
  uLongf size = bytes.size();
  EXPECT_EQ(Z_OK, uncompress(bytes.data(), &size, file.data() + start, end - start));
  bytes.resize(size);
  return bytes;
}

// The sections of a file with one file structure and no uncompressed files.
std::vector<Bytes> InflateSections(const Bytes& file) {
  std::vector<Bytes> sections;
  const unsigned count = PrcGetWord(file, kPrcOffsetCount);
  // Section i lies between the offsets i and i + 1, so offset 0 is skipped. With a count of 5 the
  // loop reads the offsets 1 to 6.
  for (unsigned i = 1; i <= count; ++i) {  // the model's start and end follow the offsets
    sections.push_back(Inflate(file, PrcGetWord(file, kPrcFirstOffset + 4 * i),
                               PrcGetWord(file, kPrcFirstOffset + 4 * (i + 1))));
  }
  return sections;
}

template <class T>
T WithId(T record, unsigned id) {
  record.ids.prc = id;
  return record;
}

// What the samples pyramid.prc and pyramid-coloured.prc hold.
PrcModel Pyramid(bool colored) {
  // The two samples differ in the second word alone. The file structure below takes over the same
  // words but has 1 for the third, so the two identifiers stay distinct.
  const PrcUuid uuid = {861492033, colored ? 1798717025u : 1798717024u, 2, 2779077210};
  PrcModel model;
  model.uuid = uuid;
  model.section.attributes = {PrcInternalVersion(8137)};
  model.section.name = "PRC file";
  model.unitIsKnown = true;
  model.unit = 0.3527777777777778;  // 1/72 inch

  PrcFileStructure& file = model.File();
  file.uuid = {uuid[0], uuid[1], 1, uuid[3]};
  file.globals.attributes = {PrcInternalVersion(8137)};
  // Numbers are given by hand, 1 to 6 over the whole model, because they are part of the bytes
  // that get compared.
  PrcMaterial material = WithId(PrcMaterial(), 3);
  material.ambient = material.emissive = file.AddColor(0, 0, 0);
  material.diffuse = colored ? file.AddColor(1, 1, 1) : file.AddColor(1, 0, 0);
  material.specular = file.AddColor(0.75, 0.75, 0.75);
  material.shininess = 0.7;
  file.linePatterns.Add(WithId(PrcLinePattern(), 6));
  PrcStyle style = WithId(PrcStyle(), 4);
  style.pattern = 1;
  style.isMaterial = true;
  style.look = file.AddMaterial(material);

  // Lengths are in the model's unit: 113.3858 times 0.35278 mm makes a base of 40 mm, and 85.0394
  // a height of 30 mm.
  PrcTriangles triangles;
  triangles.coordinates = {-5.684341886080803e-14, -2.8421709430404014e-14, 0,
                           113.38582677165354,     -2.8421709430404014e-14, 0,
                           113.38582677165351,     113.38582677165356,      -2.8421709430404014e-14,
                           -5.684341886080803e-14, 113.38582677165356,      -2.8421709430404014e-14,
                           56.692913385826714,     56.692913385826756,      85.03937007874013};
  triangles.normals = {0,                   -0.8320502943378438,     0.5547001962252293,
                       0.8320502943378437,  -1.1102230246251565e-16, 0.5547001962252291,
                       0,                   0.8320502943378438,      0.5547001962252291,
                       -0.8320502943378438, -1.6653345369377353e-16, 0.5547001962252293,
                       0,                   5.551115123125783e-17,   -1};
  // Each corner is a pair, a normal and then a point, and both count doubles rather than triples:
  // point 12 is the fifth, the tip. So 6 triangles of 3 corners give 36 numbers.
  triangles.triangleIndices = {12, 0, 12, 3, 9,  12, 12, 3, 12, 6, 9,  12, 12, 6, 12, 9, 9,  12,
                               12, 9, 12, 0, 9,  12, 12, 0, 12, 6, 12, 3,  12, 0, 12, 9, 12, 6};
  PrcFace& face = triangles.faces.Add<PrcFace>();
  face.styles = {file.AddStyle(style)};
  face.triangleSizes = {6};
  if (colored) {
    const PrcVertexColors corners = {
        {255, 0, 0}, {0, 255, 0}, {0, 0, 255}, {255, 255, 0}, {0, 255, 255}};
    // Odd places hold the points. Dividing by 3 turns 12 into vertex 4, which has the last colour,
    // so a vertex looks the same in every triangle around it.
    for (std::size_t i = 1; i < triangles.triangleIndices.size(); i += 2) {
      face.colors.push_back(corners[triangles.triangleIndices[i] / 3]);
    }
  }

  PrcPart& part = file.AddPart();
  part.ids.prc = 2;
  part.AddMesh(triangles).ids.prc = 5;
  PrcOccurrence& root = file.AddOccurrence("root", part);
  root.ids.prc = 1;
  root.unitIsKnown = true;
  root.unit = model.unit;
  return model;
}

}  // namespace

TEST(PrcModel, WritesTheFilesOfAnotherWriterBitForBit) {
  for (const bool colored : {false, true}) {
    SCOPED_TRACE(colored ? "corner colours" : "one colour");
    const Bytes sample = Sample(colored ? "pyramid-coloured" : "pyramid");
    const Bytes written = Pyramid(colored).Write(8137);
    // Sections are compared unpacked, since equal content may well be compressed to different
    // bytes.
    EXPECT_EQ(InflateSections(sample), InflateSections(written));
    // The headers are equal up to the offsets, which depend on the compressed sizes.
    EXPECT_TRUE(std::equal(written.begin(), written.begin() + kPrcFirstOffset, sample.begin()));
  }
}

TEST(PrcModel, RecordsChangeWithTheVersionsThatChangedThem) {
  PrcMesh step;  // its own fields are the same in all versions
  step.ids.prc = 5;
  step.graphics.style = 1;
  PrcOccurrence occurrence;
  occurrence.ids.prc = 5;
  PrcMarkup markup;
  markup.ids.prc = 5;
  markup.linkedItems = {PrcReference(204, 6)};
  PrcView view;
  view.ids.prc = 5;

  const struct {
    const char* what;
    // A reference keeps each record's own class for WriteBody. The temporaries bound to it in the
    // braces live as long as `cases` does.
    const PrcRecord& record;
    std::map<unsigned, int> change;  // after this version: so many bits more
  } cases[] = {
      {"two bytes of behaviour; two more identifiers", step, {{7030, 8}, {7042, 11}}},
      {"scenes stand for lights and cameras; flags and status, and behaviour, for one bit",
       occurrence, {{7030, -1}, {7042, 11 + 8 + 8 + 10 - 1}}},
      {"loops are told apart; the crease angle moves", PrcTriangles(), {{7038, 1}, {7046, 1 - 2}}},
      {"three more bytes", WithId(PrcStyle(), 5), {{7030, 3}, {7042, 11}}},
      {"references tell their kind", markup, {{7042, 11}, {7045, 10}}},
      {"scene; kind; default, plane, linked items, filters", view,
       {{7042, 11}, {7045, 1}, {7308, 1}, {8015, 4}}},
      {"intensity", WithId(PrcLight(733), 5), {{7042, 11}, {8029, 5}}},
      {"absolute or not", WithId(PrcScene(), 5), {{7042, 11}, {8136, 1}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The size of the body in bits, from a fresh writer, so that nothing carries over from one
    // version to the next.
    const auto bitsIn = [&](unsigned version) {
      PrcWriter out(version);
      c.record.WriteBody(out);
      return static_cast<int>(out.Count());
    };
    std::map<unsigned, int> change;
    int last = bitsIn(6300);
    for (unsigned version = 6300; version < 8137; ++version) {
      const int next = bitsIn(version + 1);
      // The key is the last version with the old size: {7030, 8} means that 7031 takes 8 bits more
      // than 7030. Comparing whole maps also catches a change at a version that no case lists, but
      // changes within one step show only as their sum.
      if (next != last) change[version] = next - last;
      last = next;
    }
    EXPECT_EQ(c.change, change);
  }
}

TEST(PrcModel, SectionsComeAndGoWithTheVersion) {
  const struct {
    unsigned version;
    std::size_t sections;
    unsigned char modelStart;  // a count of schemas, or at once the type code
  } cases[] = {{7044, 5, 0x96}, {7045, 6, 0x96}, {7093, 6, 0x96}, {7094, 6, 0x4B}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.version);
    const Bytes file = PrcEveryRecord().Write(c.version);
    const std::vector<Bytes> sections = PrcEveryRecord().Sections(c.version);
    EXPECT_EQ(c.sections, sections.size());
    EXPECT_EQ(c.sections, PrcGetWord(file, kPrcOffsetCount));
    EXPECT_EQ(c.modelStart, sections.back().front());
  }
}

TEST(PrcModel, FillsASectionToAnyStoredSize) {
  for (const int level : {0, 1, 9}) {
    for (const std::size_t size : {3000, 500001, 500002, 500006, 1000003}) {
      SCOPED_TRACE(testing::Message() << size << " bytes at level " << level);
      PrcModel model;
      model.compressionLevel = level;
      // The section must take exactly this many bytes in the file, whatever the compression level
      // makes of its content.
      model.File().tree.storedSize = size;
      const Bytes file = model.Write();
      const unsigned start = PrcGetWord(file, kPrcFirstOffset + 4 * 2);
      EXPECT_EQ(size, PrcGetWord(file, kPrcFirstOffset + 4 * 3) - start);
      // The result is not needed. The call checks that a complete zlib stream starts here and does
      // not run past the stored size.
      Inflate(file, start, start + size);
    }
  }
}
