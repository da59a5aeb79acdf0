/*
 * Checks trees of annotation entities: how they are searched, collected, pruned and copied, how a
 * view set is tied to its view, and how deeply nested sets are read. The tests of finding,
 * removing and copying each build a fresh Tree, in which one markup stands in two items and one
 * item in two sets, so that unique lists and copies have repeats to cope with. The reading test
 * makes its input from records instead.
 */
#include "markup/QvAnnotationEntity.h"

#include <gtest/gtest.h>

#include "foundation/QvLimits.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/graphics/QvView.h"
#include "tests/support/PrcMarkup.h"
#include "tests/support/RecordReader.h"

namespace {

// A row that adds only Clone, which returns a new object, so that a test can tell a frame's row
// from its copy.
struct Row : QvRow {
  QvPtr<QvRow> Clone() const override { return new Row(*this); }
};

// root(item A, set(item A, inner(item B)), frame), and a set of the view.
struct Tree {
  Tree() {
    root->AddEntity(itemA);
    root->AddEntity(set);
    // A second item on markupA: the markup is met twice in the tree, but a unique list has it
    // once.
    set->AddEntity(new QvAnnotationItem(markupA));
    set->AddEntity(inner);
    inner->AddEntity(itemB);
    frame->LinkedItems().Add(new QvMarkupLinkedItem(markupB, nullptr));
    frame->Rows().Add(new Row);
    root->AddEntity(frame);
    viewSet->SetView(view);
    // itemB now stands below both inner and viewSet, so a deep copy makes one item for each place.
    viewSet->AddEntity(itemB);
    root->AddEntity(viewSet);
  }

  // Members are initialized in the order of their declaration, so the markups must stay ahead of
  // the items made from them.
  QvPtr<QvMarkup> markupA = new QvMarkup, markupB = new QvMarkup;
  QvPtr<QvView> view = new QvView;
  QvPtr<QvAnnotationItem> itemA = new QvAnnotationItem(markupA);
  QvPtr<QvAnnotationItem> itemB = new QvAnnotationItem(markupB);
  QvPtr<QvAnnotationSet> root = new QvAnnotationSet, set = new QvAnnotationSet,
                         inner = new QvAnnotationSet;
  QvPtr<QvReferenceFrame> frame = new QvReferenceFrame;
  QvPtr<QvAnnotationViewSet> viewSet = new QvAnnotationViewSet;
};

// So many sets in one another; the ends of their records are missing.
struct NestedSets : PrcStep {
  explicit NestedSets(int depth) : PrcStep(505), m_depth(depth) {}
  void WriteBody(PrcWriter& out) const override {
    // The first set's type is left out, because whoever reads the body has already made that
    // object. A depth of 2 gives step, 1, 505, step, 1: each set announces one entity, and that of
    // the last never comes.
    for (int i = 0; i < m_depth; ++i) {
      if (i > 0) out.UInt(505);
      WriteStep(out);
      out.UInt(1);
    }
  }
  int m_depth;
};

}  // namespace

TEST(QvAnnotationSet, FindsWhatItHolds) {
  Tree tree;
  EXPECT_EQ(-1, tree.root->AddEntity(tree.set)) << "it is there";
  QvTArray<int> path;
  EXPECT_TRUE(tree.root->FindEntity(tree.itemB, path));
  // Entity 1 of root is set, entity 1 of set is inner, and entity 0 of inner is itemB. Its other
  // place, {3, 0}, comes later and isn't reported.
  const int expected[] = {1, 1, 0};
  EXPECT_EQ(QvTArray<int>(3, expected), path);
  EXPECT_FALSE(tree.inner->FindEntity(tree.itemA, path));
  // The failed search has left the path as it was.
  EXPECT_EQ(QvTArray<int>(3, expected), path);

  QvUniqueList<QvMarkup> markups;
  QvUniqueList<QvAnnotationEntity> entities;
  tree.root->GetMarkups(markups, &entities);
  ASSERT_EQ(2u, markups.GetSize());
  EXPECT_EQ(tree.markupB, markups[1]);
  // These are root, itemA, set, its own item, inner, itemB and viewSet; itemB counts once although
  // it is met twice.
  ASSERT_EQ(7u, entities.GetSize()) << "the frame has no markups";
  EXPECT_EQ(tree.set.Value(), entities[2].Value());
}

TEST(QvAnnotationSet, RemovesEmptySetsWhenAsked) {
  for (const bool removeEmptySets : {false, true}) {
    Tree tree;
    EXPECT_TRUE(tree.root->RemoveEntity(tree.itemB, removeEmptySets));
    // Without itemB, inner is empty. When asked, the removal takes inner too, which leaves 1
    // entity in set instead of 2.
    EXPECT_EQ(removeEmptySets ? 1u : 2u, tree.set->Entities().GetSize());
    EXPECT_FALSE(tree.set->RemoveEntity(tree.itemB, removeEmptySets));
  }
}

TEST(QvAnnotationEntity, IsCopiedAsATree) {
  Tree tree;
  QvAnnotationCopies copies;
  // Entries made beforehand decide what the copy uses. markupB has none, so Clone copies it and
  // enters the copy here.
  copies.markups[tree.markupA] = new QvMarkup;
  copies.views[tree.view] = new QvView;
  const QvPtr<QvAnnotationEntity> clone = tree.root->Clone(copies);
  ASSERT_EQ(2u, copies.markups.size()) << "the other markup was copied";

  const auto* root = QvCast<QvAnnotationSet>(clone.Value());
  ASSERT_TRUE(root);
  QvUniqueList<QvMarkup> markups, oldMarkups;
  QvUniqueList<QvAnnotationEntity> entities, oldEntities;
  clone->GetMarkups(markups, &entities);
  tree.root->GetMarkups(oldMarkups, &oldEntities);
  ASSERT_EQ(2u, markups.GetSize());
  EXPECT_EQ(copies.markups[tree.markupA], markups[0]);
  EXPECT_EQ(copies.markups[tree.markupB], markups[1]);
  EXPECT_EQ(oldEntities.GetSize() + 1, entities.GetSize()) << "an item that stood twice is two";
  for (const QvPtr<QvAnnotationEntity>& entity : entities) {
    for (const QvPtr<QvAnnotationEntity>& old : oldEntities) EXPECT_NE(old, entity);
  }

  const auto* frame = QvCast<QvReferenceFrame>(root->Entities()[2].Value());
  ASSERT_TRUE(frame && frame->LinkedItems().GetSize() == 1);
  EXPECT_NE(tree.frame->LinkedItems()[0], frame->LinkedItems()[0]);
  EXPECT_TRUE(frame->Rows()[0] && frame->Rows()[0] != tree.frame->Rows()[0]);
  // The link itself is copied but still names the old markup, although that one has a copy by now.
  EXPECT_EQ(tree.markupB.Value(), frame->LinkedItems()[0]->Reference().Value());
  const auto* viewSet = QvCast<QvAnnotationViewSet>(root->Entities()[3].Value());
  ASSERT_TRUE(viewSet);
  EXPECT_EQ(copies.views[tree.view], viewSet->View());
  // The copied set went to the new view, so the old view has only the set it had.
  EXPECT_EQ(1u, tree.view->AnnotationChildren().GetSize());
  tree.viewSet->SetView(nullptr);  // or set and view would hold each other's markups
}

TEST(QvAnnotationEntity, CopiedAloneSharesWhatIsBelow) {
  Tree tree;
  const QvPtr<QvAnnotationEntity> set = tree.set->ShallowClone();
  const QvPtr<QvAnnotationEntity> frame = tree.frame->ShallowClone();
  auto* const copiedSet = QvCast<QvAnnotationSet>(set.Value());
  EXPECT_EQ(tree.inner.Value(), copiedSet->Entities()[1].Value());
  // Emptying the copy must leave the original's own list of 2 entities alone.
  EXPECT_EQ(2, copiedSet->RemoveAllEntities());
  EXPECT_EQ(2u, tree.set->Entities().GetSize());
  EXPECT_TRUE(frame->IsReferenceFrame() && frame->IsTreeElement() && !frame->IsSet());
  EXPECT_EQ(0u, QvCast<QvReferenceFrame>(frame.Value())->LinkedItems().GetSize());
  EXPECT_TRUE(*tree.itemA == tree.markupA && !(*tree.itemA == *tree.itemB));
  tree.viewSet->SetView(nullptr);
}

TEST(QvAnnotationViewSet, BelongsToOneView) {
  QvPtr<QvView> a = new QvView;
  const QvPtr<QvView> b = new QvView;
  QvAnnotationViewSet* const set = new QvAnnotationViewSet(a);
  // Naming the same view again must not enter the set twice.
  set->SetView(a);
  EXPECT_EQ(1u, a->AnnotationChildren().GetSize());
  set->SetView(b);  // the old view was all that held it
  EXPECT_EQ(0u, a->AnnotationChildren().GetSize());
  ASSERT_EQ(1u, b->AnnotationChildren().GetSize());
  EXPECT_EQ(b, set->View());

  const QvPtr<QvAnnotationViewSet> held = set;
  held->SetView(a);
  // Lets go of the only pointer to the view. The set outlives it and must not keep its address.
  a = nullptr;
  EXPECT_EQ(nullptr, held->View());
}

TEST(QvAnnotationSet, IsReadDownToTheDepthLimit) {
  const auto read = [](const PrcRecord& record) {
    RecordReader reader(record.Body());
    const QvPtr<QvAnnotationSet> set = new QvAnnotationSet;
    return set->Deserialize2(reader);
  };
  PrcAnnotationSet sets;
  // One set is there already and each round wraps another around it, so kMaxNesting sets are
  // nested in the end: with a limit of 3, rounds 1 and 2 make three.
  for (unsigned int depth = 1; depth < kMaxNesting; ++depth) {
    PrcAnnotationSet outer;
    outer.entities.Add(sets);
    sets = outer;
  }
  EXPECT_EQ(1, read(sets));
  EXPECT_EQ(0, read(NestedSets(100000)));
}
