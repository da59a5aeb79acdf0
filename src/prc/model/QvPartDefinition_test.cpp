/*
 * Checks how a part takes in items, addresses annotations by path, and lets go of links at its
 * end. The tests build small parts in memory and read no file. Paths are lists of places, one for
 * each level of nested sets, counted from 0.
 */
#include "prc/model/QvPartDefinition.h"

#include <gtest/gtest.h>

#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/graphics/QvView.h"
#include "prc/model/QvPointSet.h"

TEST(QvPartDefinition, CopiesItemsThatAreInAPart) {
  QvPartDefinition part;
  const QvPtr<QvPointSet> item = new QvPointSet;
  // Null is ignored, so the four calls leave three items.
  part.AddRepresentationItem(nullptr, /*markShared=*/true);
  part.AddRepresentationItem(item, /*markShared=*/false);
  // The unmarked call before left no mark, so this one still adds the item itself and marks it.
  // The next call finds the mark and adds a copy.
  part.AddRepresentationItem(item, /*markShared=*/true);
  part.AddRepresentationItem(item, /*markShared=*/true);
  const auto& items = part.RepresentationItems();
  ASSERT_EQ(3u, items.GetSize());
  EXPECT_EQ(3u, part.ItemCount());
  EXPECT_EQ(item, items[1]);
  EXPECT_NE(item, items[2]);
  EXPECT_TRUE(items[2]->Source()->Graphics().Reserved1());
}

TEST(QvPartDefinition, FindsAnnotationsByTheirPath) {
  QvPartDefinition part;
  const QvPtr<QvAnnotationItem> note = new QvAnnotationItem;
  const QvPtr<QvAnnotationSet> outer = new QvAnnotationSet, inner = new QvAnnotationSet;
  inner->AddEntity(note);
  outer->AddEntity(new QvAnnotationItem);
  outer->AddEntity(inner);
  part.AddAnnotationEntity(new QvAnnotationItem);
  // The result is the place in the part, here 1 after the single note; an entity that is already
  // there gives -1.
  EXPECT_EQ(1, part.AddAnnotationEntity(outer));
  EXPECT_EQ(-1, part.AddAnnotationEntity(outer));

  const auto path = [](std::initializer_list<int> places) {
    return QvTArray<int>(static_cast<unsigned int>(places.size()), places.begin());
  };
  QvTArray<int> found;
  EXPECT_TRUE(part.FindAnnotationEntity(note, found));
  // Place 1 in the part is `outer`, place 1 in that is `inner`, and place 0 in that is `note`.
  EXPECT_EQ(path({1, 1, 0}), found);
  EXPECT_EQ(note, part.RetrieveAnnotationEntity(found));
  // In turn: no place at all, one past the end, a negative one, and two that try to go below an
  // item that is not a set.
  for (const auto& nowhere : {path({}), path({2}), path({-1}), path({0, 0}), path({1, 1, 0, 0})}) {
    EXPECT_FALSE(part.RetrieveAnnotationEntity(nowhere));
  }

  EXPECT_TRUE(part.RemoveAnnotationEntity(note, /*removeEmptySets=*/false));
  EXPECT_EQ(1u, outer->Entities().GetSize()) << "empty sets within sets always go";
  EXPECT_FALSE(part.RemoveAnnotationEntity(note, /*removeEmptySets=*/false));
  const QvPtr<QvAnnotationEntity> last = outer->Entities()[0];
  // This empties `outer`, which now goes too, and only the first note of the part is left.
  EXPECT_TRUE(part.RemoveAnnotationEntity(last, /*removeEmptySets=*/true));
  EXPECT_EQ(1u, part.AnnotationEntities().GetSize());
}

TEST(QvPartDefinition, LeavesItsMarkupsAndViewsWithoutLinks) {
  const QvPtr<QvPointSet> target = new QvPointSet;
  const QvPtr<QvMarkup> markup = new QvMarkup;
  const QvPtr<QvView> view = new QvView;
  const QvPtr<QvMarkupLinkedItem> link = new QvMarkupLinkedItem(target, nullptr);
  const QvPtr<QvMarkupLinkedItem> shown = new QvMarkupLinkedItem(target, nullptr);
  markup->AddLinkedItem(link);
  view->AddMarkupLinkedItem(shown);
  {
    QvPartDefinition part;
    part.AddAnnotationEntity(new QvAnnotationItem(markup));
    part.Views().Add(view);
    // One for the link of the markup and one for that of the view.
    EXPECT_EQ(2u, target->CyclicReferenceFathers().size());
  }
  // Markup and view outlive the part, as the test holds them, yet their links were cleared when
  // the part went.
  EXPECT_FALSE(link->Reference());
  EXPECT_FALSE(shown->Reference());
  EXPECT_FALSE(target->HasCyclicReferencesFathers());
}
