/*
 * Checks modeller attributes as they are read from a record, titled by number, merged into a list
 * and set from plain values. The first test writes a polywire record and reads it back through
 * RecordReader, so it covers the path from stored bytes to typed values. The others build their
 * attributes in memory.
 */
#include "prc/model/QvModellerAttribute.h"

#include <gtest/gtest.h>

#include <cmath>

#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPolyWire.h"
#include "tests/support/PrcItems.h"
#include "tests/support/RecordReader.h"

namespace {

// Gives the attribute a single integer, by which the tests tell entries with the same title apart.
QvModellerAttribute Attribute(const wchar_t* title, int value) {
  QvModellerAttribute attribute;
  attribute.SetAttributeTitle(title);
  attribute.SingleModellerAttributes().Add(QvSingleModellerAttribute(value));
  return attribute;
}

}  // namespace

TEST(QvModellerAttribute, HasValuesOfFourTypes) {
  PrcPolyWire record;
  PrcAttributeValue unknown, below;
  unknown.type = 7;  // without a value, like any type that doesn't exist
  below.type = -1;
  // Made from a text so that its type is text, then stripped of it: the record gets a text value
  // with a null text.
  PrcAttributeValue nothing = "";
  nothing.text = {};
  // The largest 32-bit number, which would come back as -1 if times were read as signed.
  const PrcAttributeValue late = PrcAttributeValue::Time(0xFFFFFFFF);
  record.attributes = {{"all", {-7, 0.5, late, "caf\u00E9", nothing, unknown, below}}};
  record.name = "wire";
  RecordReader reader(record.Body());
  const QvPtr<QvPolyWire> wire = new QvPolyWire;
  ASSERT_EQ(1, wire->Deserialize2(reader));
  EXPECT_STREQ(L"wire", wire->NameVal());
  const auto& attributes = wire->GetModellerAttributes()->ModellerAttributes();
  ASSERT_EQ(1u, attributes.GetSize());
  const auto& values = attributes[0].SingleModellerAttributes();
  ASSERT_EQ(7u, values.GetSize());
  EXPECT_EQ(-7, values[0].Integer());
  EXPECT_EQ(0.5, values[1].Real());
  EXPECT_EQ(0xFFFFFFFF, values[2].Time());
  EXPECT_STREQ("caf\u00E9", values[3].Text());
  EXPECT_EQ(kAttributeText, values[4].AttributeType());
  EXPECT_EQ(nullptr, values[4].Text());
  // Unknown types neither fail the read nor drop out of the list: they keep their places, without
  // a value.
  EXPECT_EQ(kAttributeNone, values[5].AttributeType());
  EXPECT_EQ(kAttributeNone, values[6].AttributeType());

  EXPECT_TRUE(QvSingleModellerAttribute(0.5) == QvSingleModellerAttribute(0.5));
  EXPECT_FALSE(QvSingleModellerAttribute(NAN) == QvSingleModellerAttribute(NAN));
  EXPECT_FALSE(values[4] == QvSingleModellerAttribute("")) << "no text is no empty text";
}

TEST(QvModellerAttribute, HasATitleInTheUsersLanguage) {
  const struct {
    unsigned int id;
    const wchar_t* title;
  } cases[] = {{2, L"Title"},          {12, L"Create Time/Date"},   {19, L"Security"},
               {1, L"Attribute Id 1"}, {20, L"Attribute Id 20"}, {0, L"Attribute Id 0"}};
  // Ids 1 and 20 are the neighbours of 2 and 19, and get a title made from the number instead.
  for (const auto& c : cases) {
    QvAttributeEntry entry;
    entry.SetAttributeId(c.id);
    EXPECT_STREQ(c.title, entry.GetAttributeTitle());
    EXPECT_TRUE(entry.InternalAttributeTitle().IsNull());
  }
  QvAttributeEntry number, text;
  number.SetAttributeId(2);
  text.SetAttributeTitle(L"2");
  EXPECT_FALSE(number == text);
}

TEST(QvArrayOfModellerAttributes, ReplacesWhatShowsTheSameTitle) {
  QvArrayOfModellerAttributes own;
  QvModellerAttribute author = Attribute(L"", 2);
  author.SetAttributeId(4);
  for (const auto& attribute : {author, Attribute(L"new", 3), Attribute(L"new", 4)}) {
    own.ModellerAttributes().Add(attribute);
  }
  for (const bool replace : {false, true}) {
    QvSArray<QvModellerAttribute> target;
    target.Add(Attribute(L"Author", 1));
    // The target starts with the value 1. Plain copying appends, which gives 1, 2, 3, 4. With
    // replacement, 2 takes the place of 1, then 3 is added and 4 takes its place, which leaves 2,
    // 4.
    own.CopyAttributes(target, replace);
    ASSERT_EQ(replace ? 2u : 4u, target.GetSize());
    EXPECT_EQ(replace ? 2 : 1, target[0].SingleModellerAttributes()[0].Integer());
    EXPECT_EQ(replace ? 4 : 2, target[1].SingleModellerAttributes()[0].Integer());
  }
}

TEST(QvModellerAttribute, IsMadeFromAValue) {
  QvModellerAttribute size(0.5);
  size.SetAttributeTitle(L"size");
  size.AddSingle("wide");
  ASSERT_EQ(2u, size.SingleModellerAttributes().GetSize());
  EXPECT_EQ(0.5, size.SingleModellerAttributes()[0].Real());
  // The argument points into a value that Set discards, so its text has to be copied before that.
  size.Set(size.SingleModellerAttributes()[1].Text());
  ASSERT_EQ(1u, size.SingleModellerAttributes().GetSize());
  EXPECT_STREQ("wide", size.SingleModellerAttributes()[0].Text());
  // Above 2147483647, so a signed 32-bit number could not hold it.
  size.Set(4102444800L);
  EXPECT_EQ(kAttributeTime, size.SingleModellerAttributes()[0].AttributeType());
  EXPECT_EQ(4102444800u, size.SingleModellerAttributes()[0].Time());

  QvSArray<QvModellerAttribute> others;
  others.Add(Attribute(L"weight", 1));
  EXPECT_EQ(-1, size.FindWithSameName(others));
  others.Add(Attribute(L"size", 2));
  EXPECT_EQ(1, size.FindWithSameName(others));
}
