/*
 * Checks when the record list of an object appears and goes, which records follow a copy, and how
 * a list passes from one object to another. Each record carries one integer, which tells records
 * with equal identifiers apart and shows whether a copy shares data with its source.
 */
#include "geometry/core/QvgObjectWithAdditionalData.h"

#include <gtest/gtest.h>

#include "geometry/core/QvMemoryManageableObject.h"
#include "geometry/core/QvgAdditionalData.h"

namespace {

QvgAdditionalDataBaseTypes* Record(unsigned int identifier, int value, bool copied = true) {
  auto* record = new QvgAdditionalDataBaseTypes(identifier, copied, false);
  record->iValues().Add(value);
  return record;
}

int ValueOf(const QvgObjectWithAdditionalData& object, int index) {
  return QvCast<QvgAdditionalDataBaseTypes>(object.GetAdditionalDataAtIndex(index))->iValues()[0];
}

}  // namespace

TEST(QvgObjectWithAdditionalData, FindsAndRemovesTheFirstOfAnIdentifier) {
  QvMemoryManageableObject object;
  object.AddAdditionalData(nullptr);
  EXPECT_EQ(nullptr, object.ArrayOfAdditionalData());
  EXPECT_EQ(-1, object.FindAdditionalDataIndex(7));
  EXPECT_FALSE(object.FindAdditionalData(7));
  // Without a list the removal returns before it looks at the index.
  object.RemoveAdditionalDataAtIndex(0);

  object.AddAdditionalData(Record(5, 10));
  object.AddAdditionalData(Record(7, 20));
  object.AddAdditionalData(Record(5, 30));
  object.RemoveAdditionalData(5);
  // The list is now 7, 5, so the second 5 has moved from index 2 to 1.
  EXPECT_EQ(1, object.FindAdditionalDataIndex(5));
  EXPECT_EQ(30, ValueOf(object, 1));
  object.RemoveAdditionalData(7);
  object.RemoveAdditionalData(5);
  EXPECT_EQ(nullptr, object.ArrayOfAdditionalData());
}

TEST(QvgObjectWithAdditionalData, CopiesTakeOnlyTheRecordsThatAllowIt) {
  QvMemoryManageableObject object;
  object.AddAdditionalData(Record(1, 10, /*copied=*/false));
  const QvMemoryManageableObject without(object);
  EXPECT_EQ(nullptr, without.ArrayOfAdditionalData());

  object.AddAdditionalData(Record(2, 20));
  QvMemoryManageableObject copy;
  copy.AddAdditionalData(Record(3, 30));
  copy = object;
  copy = *&copy;
  // Record 3 was replaced and record 1 stayed behind, which leaves record 2; the self-assignment
  // must not change that.
  ASSERT_EQ(1u, copy.ArrayOfAdditionalData()->AdditionalData().Size());
  // Writing through the copy must leave 20 in the source, which shows that the record was cloned.
  QvCast<QvgAdditionalDataBaseTypes>(copy.FindAdditionalData(2))->iValues()[0] = 21;
  EXPECT_EQ(20, ValueOf(object, 1));
}

TEST(QvgObjectWithAdditionalData, TakesOverAList) {
  QvMemoryManageableObject from, to;
  from.AddAdditionalData(Record(1, 10));
  to.AddAdditionalData(Record(2, 20));
  to.SetArrayOfAdditionalData(from.ArrayOfAdditionalData(), /*keepOld=*/false);
  // For a moment both objects hold the same list. `from` has to let go of it without deleting it,
  // or it would be deleted twice.
  from.SetArrayOfAdditionalData(nullptr, /*keepOld=*/true);
  to.SetArrayOfAdditionalData(to.ArrayOfAdditionalData(), /*keepOld=*/false);
  EXPECT_EQ(10, ValueOf(to, 0));
}

TEST(QvgAdditionalData, AnswersItsOwnKindsAlone) {
  const QvgAdditionalDataBaseTypes record;
  EXPECT_TRUE(record.IsKindOf(kTypeAdditionalData));
  EXPECT_FALSE(record.IsKindOf(kTypeObjectWithAdditionalData));
  EXPECT_TRUE(QvMemoryManageableObject().IsKindOf(kTypeMemoryManageableObject));
  EXPECT_FALSE(QvMemoryManageableObject().IsKindOf(kTypeObjectWithAdditionalData));
}
