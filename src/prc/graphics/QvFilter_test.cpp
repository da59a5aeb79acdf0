/*
 * Compares filters with a simple model: a std::set holds the same random values as the four lists,
 * and the answers must agree with it. Smaller tests settle what counts as equal, which entities a
 * list takes, what a copy shares with its original, and what becomes of references when the model
 * goes.
 */
#include "prc/graphics/QvFilter.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "prc/graphics/QvView.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvPointSet.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvStepEntityReference.h"
#include "tests/support/TestSession.h"

namespace {

QvTArray<unsigned short> Layers(std::initializer_list<unsigned short> layers) {
  return QvTArray<unsigned short>(static_cast<unsigned int>(layers.size()), layers.begin());
}

QvFilter OfLayers(std::initializer_list<unsigned short> layers, bool inclusive = true) {
  QvFilter filter;
  filter.LayerFilterItem() = QvLayerFilterItem(Layers(layers), inclusive);
  return filter;
}

}  // namespace

TEST(QvFilter, PassesWhatASetOfItsValuesWould) {
  const TestSession session;
  QvPtr<QvStep> entities[8];
  for (QvPtr<QvStep>& entity : entities) entity = new QvPointSet;
  std::mt19937 random;
  for (int i = 0; i < 1000 && !HasFailure(); ++i) {
    const bool inclusive = random() % 2 != 0;
    std::set<unsigned int> listed;
    QvTArray<unsigned int> values;
    QvTArray<unsigned short> layers;
    QvSArray<QvPtr<QvStep>> steps;
    // Up to five draws from eight values, so some rounds leave the list empty and some repeat a
    // value. The set swallows repeats while the arrays keep them, which must not change an answer.
    for (unsigned int left = random() % 6; left > 0; --left) {
      const unsigned int value = random() % 8;
      listed.insert(value);
      values.Add(value);
      layers.Add(static_cast<unsigned short>(value));
      steps.Add(entities[value]);
    }
    QvFilter filter;
    filter.ColorFilterItem() = QvColorFilterItem(values, inclusive);
    filter.LayerFilterItem() = QvLayerFilterItem(layers, inclusive);
    filter.TypeFilterItem() = QvTypeFilterItem(values, inclusive);
    filter.EntityFilterItem() = QvEntityFilterItem(steps, inclusive);
    std::bitset<0x10000> hidden;
    filter.HideLayers(hidden);

    for (const bool flag : {true, false}) {
      for (unsigned int value = 0; value < 8; ++value) {
        // With 3 listed, an exclusive list and flag true this is true == false, so 3 must not
        // pass; with flag false it is true == true.
        const bool expected = (listed.count(value) > 0) == (flag == inclusive);
        EXPECT_EQ(expected, filter.IsColorInFilter(value, flag));
        EXPECT_EQ(expected, filter.IsLayerInFilter(static_cast<unsigned short>(value), flag));
        EXPECT_EQ(expected, filter.IsTypeInFilter(value, flag));
        EXPECT_EQ(expected, filter.IsEntityInFilter(entities[value], flag));
        // A hidden layer is one that doesn't pass, so its bit is the opposite of the answer for
        // flag true.
        EXPECT_EQ(expected, hidden[value] != flag);
      }
      // One listed value makes this false, as it gets another answer than the unlisted ones.
      const bool all = listed.empty() && flag != inclusive;
      EXPECT_EQ(all, filter.IsAllColorsInFilter(flag));
      EXPECT_EQ(all, filter.IsAllLayersInFilter(flag));
      EXPECT_EQ(all, filter.IsAllTypesInFilter(flag));
      EXPECT_EQ(all, filter.IsAllEntitiesInFilter(flag));
    }
  }
}

TEST(QvFilter, IsEqualToOneThatListsTheSame) {
  const struct {
    const char* what;
    QvFilter a, b;
    bool equal;
  } cases[] = {
      {"in another order", OfLayers({3, 7}), OfLayers({7, 3}), true},
      {"other layers", OfLayers({3, 7}), OfLayers({3, 8}), false},
      {"one twice", OfLayers({3, 3}), OfLayers({3, 7}), false},
      {"one list exclusive", OfLayers({3}), OfLayers({3}, /*inclusive=*/false), false},
      {"only one active", QvFilter(L"A", true), QvFilter(L"A", false), true},
      {"other names", QvFilter(L"A", true), QvFilter(L"B", true), false},
  };
  // Compared both ways, because {3, 3} and {3, 7} have the same size: each value of the first is
  // found in the second, and only the other direction misses 7.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(c.equal, c.a == c.b);
    EXPECT_EQ(c.equal, c.b == c.a);
  }
}

TEST(QvFilter, TakesItemsAndOccurencesOnce) {
  const TestSession session;
  const QvPtr<QvStep> item = new QvPointSet;
  QvFilter filter(L"Points", /*active=*/true);
  QvEntityFilterItem& entities = filter.EntityFilterItem();
  EXPECT_EQ(kStatusOk, entities.AddEntity(item));
  EXPECT_EQ(kStatusOk, entities.AddEntity(item));
  EXPECT_EQ(kStatusSevere, entities.AddEntity(new QvView));
  EXPECT_EQ(kStatusSevere, entities.AddEntity(nullptr));
  entities.AddStepEntityReference(nullptr);
  ASSERT_EQ(1u, entities.EntityReferences().GetSize());

  QvFilter copy(filter);
  EXPECT_TRUE(copy == filter);
  EXPECT_TRUE(copy.IsActiveFilter());
  EXPECT_STREQ(L"Points", copy.NameVal());
  // Changes to the copy must not reach the original, which keeps its entity and its empty
  // exclusive layer list.
  copy.EntityFilterItem().EntityReferences()[0]->SetReference(nullptr);
  copy.LayerFilterItem().SetIsInclusive(true);
  EXPECT_EQ(item, entities.EntityReferences()[0]->Reference());
  EXPECT_TRUE(filter.IsAllLayersInFilter(true));
}

TEST(QvFilter, LetsGoOfWhatStandsAboveItWithTheModel) {
  const TestSession session;
  QvPtr<QvModelFile> model = new QvModelFile;
  const QvPtr<QvProductOccurence> occurence = new QvProductOccurence;
  occurence->SetEntityFilter(new QvFilter);
  const QvPtr<QvFilter> filter = occurence->EntityFilter();
  filter->EntityFilterItem().AddEntity(occurence);
  const QvPtr<QvFilter> copy = new QvFilter(*filter);
  // The local pointer still holds the occurence, so it is the end of the model, not of the entity,
  // that must empty the references, in the filter and in its copy alike.
  model = nullptr;
  for (const QvPtr<QvFilter>& each : {filter, copy}) {
    EXPECT_FALSE(each->EntityFilterItem().EntityReferences()[0]->Reference());
  }
}
