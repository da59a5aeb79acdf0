/*
 * Checks, for one item that stands below two occurrences, how its node names are put together and
 * that gReadNodeRef answers only while a single node is recorded.
 */
#include "plugin/QvE3Node.h"

#include <gtest/gtest.h>

#include "host/headless/Scene.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/SceneNodes.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvSet.h"
#include "prc/model/QvStepEntityReference.h"
#include "tests/support/TestSession.h"

// An item that stands in two occurrences, of which the first calls it otherwise.
TEST(QvE3Node, KnowsTheNodeOfAnEntityThatShowsOnce) {
  const TestSession session;
  headless::Scene scene;
  initScene(&scene);
  const QvPtr<QvSet> item = new QvSet;
  item->SetName(L"Face.7");
  const QvPtr<QvStepEntityReference> reference = new QvStepEntityReference(item);
  reference->SetName(L"Cap.2");
  QvSArray<QvPtr<QvStepEntityReference>> references;
  references.Add(reference);
  const QvEntityReferenceIndex index(references);
  // Handed on by address, so it is declared out here, where it outlives the lambda's locals.
  const QvEntityReferences renamed = {&index};

  const auto attributesBelow = [&](const wchar_t* occurenceName) {
    const QvPtr<QvProductOccurence> occurence = new QvProductOccurence;
    occurence->SetName(occurenceName);
    QvNuvoCascadedAttributes above, attributes;
    above.Push(*occurence, QvNuvoCascadedAttributes());
    above.ComputeUniqueNameID(*occurence);
    if (above.UniqueName() == L"Bolt.3") above.SetStepEntityReferences(&renamed);
    attributes.Push(*item, above);
    return attributes;
  };
  QvNuvoCascadedAttributes places[] = {attributesBelow(L"Bolt.3"), attributesBelow(L"Bolt.4")};
  for (int i = 0; i < 2; ++i) {
    places[i].ComputeUniqueNameID(*item);
    e3_NODE* node = gCreateChildWithUniqueID(nullptr, *item, places[i]);
    gWriteNodeRef(node, *item);
    // After the first round the item has one node, which is returned; after the second it has two,
    // so the answer is null.
    EXPECT_EQ(i == 0 ? node : nullptr, gReadNodeRef(*item));
  }
  // The reference gives "Cap" but not its 2: the item keeps its own 7, and Bolt.3 adds the 3.
  EXPECT_STREQ(L"Cap.73", places[0].UniqueName());
  EXPECT_STREQ(L"Face.74", places[1].UniqueName());
  initScene(nullptr);
}
