/*
 * Checks how an entity keeps its attributes, and that it survives an assignment that clears the
 * last link holding it. Both tests use a polywire as the entity.
 */
#include "prc/model/QvPRCAllBase.h"

#include <gtest/gtest.h>

#include "markup/QvMarkup.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPolyWire.h"

static QvModellerAttribute Attribute(int value) {
  QvModellerAttribute attribute;
  attribute.SingleModellerAttributes().Add(QvSingleModellerAttribute(value));
  return attribute;
}

TEST(QvPRCAllBase, KeepsEqualAttributesOnceAndCopiesThem) {
  const QvPtr<QvPolyWire> wire = new QvPolyWire;
  // Without a record of attributes there is nothing to remove from, which counts as a failure.
  EXPECT_EQ(kStatusSevere, wire->RemoveModellerAttribute(Attribute(1)));
  for (const int value : {1, 1, 2}) wire->AddModellerAttribute(Attribute(value));
  const QvPtr<QvPolyWire> copy = wire->Clone();
  EXPECT_EQ(2u, wire->GetModellerAttributes()->ModellerAttributes().GetSize());
  EXPECT_EQ(kStatusOk, wire->RemoveModellerAttribute(Attribute(1)));
  EXPECT_EQ(kStatusOk, wire->RemoveModellerAttribute(Attribute(2)));
  EXPECT_FALSE(wire->HasModellerAttribute());
  // Removing the last attribute took the record away, and with it the list of additional data. The
  // copy has its own and still counts two.
  EXPECT_EQ(nullptr, wire->ArrayOfAdditionalData());
  EXPECT_EQ(2u, copy->GetModellerAttributes()->ModellerAttributes().GetSize());
}

TEST(QvPRCAllBase, OutlivesTheLinksThatAnAssignmentClears) {
  auto* wire = new QvPolyWire;
  const QvPtr<QvMarkupLinkedItem> link = new QvMarkupLinkedItem(wire, nullptr);
  const QvPtr<QvMarkup> markup = new QvMarkup;
  markup->AddLinkedItem(link);  // nothing else holds the wire
  const QvPtr<QvPolyWire> other = new QvPolyWire;
  other->AddModellerAttribute(Attribute(1));
  // Clearing the link drops the only count on the wire in the middle of its own assignment.
  // Without the protection there, the wire would be deleted before the attributes are copied.
  wire->QvStep::operator=(*other);
  EXPECT_FALSE(link->Reference());
  EXPECT_FALSE(wire->HasCyclicReferencesFathers());
  EXPECT_TRUE(wire->HasModellerAttribute());
  const QvPtr<QvPolyWire> held = wire;  // it was left free
}
