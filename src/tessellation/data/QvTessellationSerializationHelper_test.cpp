/*
 * Writes a small section of records, reads it back through the helper and checks who got a
 * tessellation. It covers a shared one, a kind that the entity can't show, a record that can't be
 * understood, and the number 0.
 */
#include "tessellation/data/QvTessellationSerializationHelper.h"

#include <gtest/gtest.h>

#include "markup/QvMarkup.h"
#include "prc/model/QvPolyWire.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/QvPolyBrepModel.h"
#include "tests/support/PrcTessellation.h"
#include "tests/support/RecordReader.h"

// Three records: triangles, one of a newer kind, and wires.
TEST(QvTessellationSerializationHelper, HandsOutWhatWasAskedFor) {
  PrcWriter out;
  out.UInt(3);
  PrcTriangleList({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}}).Write(out);
  // Only the kind is written for this record, and the reader must still find the wires behind it.
  out.UInt(999);
  PrcWires().Write(out);
  const std::vector<unsigned char> bytes = out.Bytes();

  const QvPtr<QvPolyBrepModel> body = new QvPolyBrepModel, same = new QvPolyBrepModel;
  const QvPtr<QvPolyBrepModel> newer = new QvPolyBrepModel, none = new QvPolyBrepModel;
  const QvPtr<QvPolyWire> wire = new QvPolyWire;
  const QvPtr<QvMarkup> markup = new QvMarkup;
  QvTessellationSerializationHelper section;
  section.AddNeedTessPtr(0, none);
  section.AddNeedTessPtr(1, body);
  section.AddNeedTessPtr(1, same);
  section.AddNeedTessPtr(1, markup);  // which can't show triangles
  section.AddNeedTessPtr(2, newer);
  section.AddNeedTessPtr(3, wire);
  EXPECT_EQ(1, section.Deserialize2(RecordReader(bytes)));
  ASSERT_TRUE(body->BaseTessData());
  EXPECT_EQ(1u, body->BaseTessData()->GetNumberOfFacets());
  // Both asked for number 1 and share one object, not two equal ones.
  EXPECT_EQ(body->BaseTessData(), same->BaseTessData());
  EXPECT_TRUE(wire->BaseTessData());
  EXPECT_FALSE(none->BaseTessData() || newer->BaseTessData() || markup->Tessellation());

  // Number 4 is beyond the three records. The earlier requests are still there and succeed again,
  // so this one alone makes the call fail.
  section.AddNeedTessPtr(4, none);
  EXPECT_EQ(0, section.Deserialize2(RecordReader(bytes)));
}
