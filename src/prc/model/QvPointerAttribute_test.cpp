/*
 * Checks who holds an object that hangs on an owner: shared and counted in one kind of record,
 * copied in the other.
 */
#include "prc/model/QvPointerAttribute.h"

#include <gtest/gtest.h>

#include "prc/model/QvPointSet.h"

TEST(QvPointerAttribute, SharesAnObjectWithTheCopiesOfItsOwner) {
  constexpr unsigned int kIdentifier = 10403;
  QvMemoryManageableObject owner;
  const QvPtr<QvMemoryManageableObject> object = new QvMemoryManageableObject;
  qvstep_SetAsAdditionalData(owner, kIdentifier, new QvMemoryManageableObject);
  // Replaces the first object, so one record remains under the identifier.
  qvstep_SetAsAdditionalData(owner, kIdentifier, object);
  EXPECT_EQ(1u, owner.ArrayOfAdditionalData()->AdditionalData().GetSize());
  {
    const QvMemoryManageableObject copy(owner);
    EXPECT_EQ(object, qvstep_GetAsAdditionalData(copy, kIdentifier));
    // Held by `object`, by the owner's record and by that of the copy; the last one goes with the
    // scope.
    EXPECT_EQ(3, object->CountRef());
  }
  EXPECT_EQ(2, object->CountRef());
  // Sets the object that the record itself holds, which must survive the removal of that record.
  qvstep_SetAsAdditionalData(owner, kIdentifier, qvstep_GetAsAdditionalData(owner, kIdentifier));
  EXPECT_EQ(2, object->CountRef());
  qvstep_RemoveAsAdditionalData(owner, kIdentifier);
  EXPECT_FALSE(qvstep_GetAsAdditionalData(owner, kIdentifier));
  owner.AddAdditionalData(new QvgAdditionalDataBaseTypes(kIdentifier, true, false));
  EXPECT_FALSE(qvstep_GetAsAdditionalData(owner, kIdentifier)) << "another kind of record";
}

TEST(QvPHasAttribute, HasItsObjectForItself) {
  // A plain pointer on purpose: nobody holds the item yet, so the attribute takes it without
  // copying.
  auto* item = new QvPointSet;
  const QvPHasAttribute own(1, item, /*copied=*/true, /*serialized=*/false);
  EXPECT_EQ(item, own.GetGenericAttribute());
  const QvPtr<QvPHasAttribute> copy = own.Clone();
  EXPECT_NE(item, copy->GetGenericAttribute());
  EXPECT_TRUE(QvCast<QvPointSet>(copy->GetGenericAttribute().Value()));
  const QvPtr<QvMemoryManageableObject> held = new QvMemoryManageableObject;
  copy->SetValue(held);
  EXPECT_FALSE(copy->GetGenericAttribute()) << "it cannot be copied";
}
