/*
 * Checks how transformations, boxes and attached records read themselves from data that the
 * support writers produce. Each test writes the fields in the order in which the record reads
 * them, runs the record's own Deserialize or the reader's DeserializeAdditionalData, and compares
 * the members. Cut or impossible data must give 0.
 */
#include <gtest/gtest.h>

#include <functional>

#include "foundation/QvPtr.h"
#include "geometry/core/QvgAdditionalData.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgTransform.h"
#include "prc/reading/QvgDeserialization.h"
#include "tests/support/PrcItems.h"
#include "tests/support/RecordReader.h"

// The behaviour is a set of bits that tells which numbers follow: 0x01 an origin, 0x02 two
// directions, 0x0C a scale and a mirror, which turns the sign of z. In "turned by nothing" the
// directions (0,1,0) and (0,2,0) are parallel and fix no frame, so the origin is kept and x stays
// (1,0,0). In the two failing cases the transformation keeps its initial values, because they fail
// before anything is set.
TEST(QvgGeometryRecords, ReadsTransformations) {
  const struct {
    const char* what;
    unsigned char behaviour;
    std::vector<double> numbers;
    bool is3d;
    int result;
    QvgVector3d origin, x, scale;
  } cases[] = {
      {"nothing stored", 0, {}, true, 1, {}, {1, 0, 0}, {1, 1, 1}},
      {"moved in the plane", 0x01, {1, 2}, false, 1, {1, 2, 0}, {1, 0, 0}, {1, 1, 1}},
      {"scaled mirror", 0x0C, {2}, true, 1, {}, {1, 0, 0}, {2, 2, -2}},
      {"moved and turned", 0x03, {1, 2, 3, 0, 1, 0, -1, 0, 0}, true, 1, {1, 2, 3}, {0, 1, 0},
       {1, 1, 1}},
      {"turned by nothing", 0x03, {1, 2, 3, 0, 1, 0, 0, 2, 0}, true, 1, {1, 2, 3}, {1, 0, 0},
       {1, 1, 1}},
      {"uneven scale", 0x10, {1, 2, 3}, true, 0, {}, {1, 0, 0}, {1, 1, 1}},
      {"cut", 0x01, {1}, true, 0, {}, {1, 0, 0}, {1, 1, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PrcBits bits;
    bits.Char(c.behaviour);
    bits.Doubles(c.numbers);
    QvgDeserialization reader(bits.Bytes().data(), bits.Bytes().size());
    QvgTransform transform;
    EXPECT_EQ(c.result, transform.Deserialize2(&reader, c.is3d));
    EXPECT_TRUE(c.origin == transform.GetLocation());
    EXPECT_TRUE(c.x == transform.GetXDirection());
    EXPECT_TRUE(c.scale == transform.GetScale());
  }
}

TEST(QvgGeometryRecords, ReadsBoxes) {
  PrcBits bits;
  bits.Doubles({1, 2, 3, 4, 5, 6});
  QvgDeserialization reader(bits.Bytes().data(), bits.Bytes().size());
  QvgBoundingBox box;
  ASSERT_EQ(1, box.Deserialize(&reader));
  EXPECT_TRUE(box.Min() == QvgVector3d(1, 2, 3) && box.Max() == QvgVector3d(4, 5, 6));
  EXPECT_EQ(0, box.Deserialize(&reader));
  EXPECT_NE(0, reader.LastError());
}

TEST(QvgGeometryRecords, ReadsAttachedRecords) {
  PrcBits bits;
  bits.UInt(110);
  bits.Int(2);  // stays behind when its owner is copied
  bits.UInt(2);
  bits.Int(-7);
  bits.Int(8);
  bits.UInt(1);
  bits.Double(0.5);
  bits.UInt(1);
  bits.Char('c');
  const std::vector<unsigned char>& bytes = bits.Bytes();
  QvgDeserialization reader(bytes.data(), bytes.size());
  QvgAdditionalDataBaseTypes record;
  ASSERT_EQ(1, record.Deserialize(&reader));
  EXPECT_EQ(110u, record.Identifier());
  EXPECT_FALSE(record.Copied());
  EXPECT_TRUE(record.Serialized());
  ASSERT_EQ(2u, record.iValues().Size());
  EXPECT_EQ(-7, record.iValues()[0]);
  EXPECT_EQ(0.5, record.dValues()[0]);
  EXPECT_EQ('c', record.cValues()[0]);

  // Without its last two bytes the closing list of characters cannot be complete, and one missing
  // value fails the whole record.
  QvgDeserialization cut(bytes.data(), bytes.size() - 2);
  EXPECT_EQ(0, QvgAdditionalDataBaseTypes().Deserialize(&cut));
}

TEST(QvgGeometryRecords, ReadsAttachedRecordsByTheirCode) {
  const struct {
    unsigned int kind;
    std::function<void(PrcWriter&)> rest;  // behind identifier and behaviour
    unsigned int type;                     // 0 for a failure
  } cases[] = {
      {12070, nullptr, 0},
      {12071, [](PrcWriter& out) { out.Int(-7); }, kTypeAdditionalDataBaseTypes},
      {12072, [](PrcWriter& out) { out.Doubles({1, 2, 3}); }, kTypeAdditionalDataBaseTypes},
      {12073, [](PrcWriter& out) { out.UInt(0), out.UInt(0), out.UInt(0); },
       kTypeAdditionalDataBaseTypes},
      {12074, nullptr, kTypeAdditionalDataBaseTypes},
      {12075, nullptr, 0},
      {kTypePointerAttribute, [](PrcWriter& out) { out.Bit(false); }, kTypePointerAttribute},
      {kTypePointerAttribute,
       [](PrcWriter& out) {
         out.Bit(true);
         PrcPointSet().Write(out);
       },
       kTypePointerAttribute},
      {kTypeArrayOfModellerAttributes, nullptr, kTypeArrayOfModellerAttributes},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.kind);
    PrcWriter out;
    out.Bit(c.kind >= 1000000);
    // This is the form that get_id reads: 12071 becomes a 0 bit and 2071, while a code from
    // 1000000 on becomes a 1 bit and its distance from there.
    out.UInt(c.kind % 1000000 - (c.kind < 1000000 ? 10000 : 0));
    out.UInt(110);
    out.Int(1);
    if (c.rest) c.rest(out);
    // A number behind the record shows where reading stopped. It comes back as 4711 only if the
    // record took exactly its own bits; after a failure it is not read, and next stays 0.
    out.UInt(4711);
    RecordReader reader(out.Bytes());
    QvgAdditionalData* read = nullptr;
    EXPECT_EQ(c.type != 0, reader->DeserializeAdditionalData(&read));
    const QvPtr<QvgAdditionalData> record = read;
    EXPECT_EQ(c.type, record ? record->GetType() : 0);
    unsigned int next = 0;
    EXPECT_TRUE(!record || (record->Identifier() == 110 && reader->get_unsigned_integer(&next)));
    EXPECT_EQ(record ? 4711u : 0u, next);
  }
}

// The count promises 4294967295 integers and none follows. Making room for them in advance would
// take about 16 GiB, so the list may grow only as values arrive.
TEST(QvgGeometryRecords, AFalseCountEndsWithTheData) {
  PrcBits bits;
  bits.UInt(110);
  bits.Int(1);
  bits.UInt(0xFFFFFFFF);
  QvgDeserialization reader(bits.Bytes().data(), bits.Bytes().size());
  EXPECT_EQ(0, QvgAdditionalDataBaseTypes().Deserialize(&reader));
}
