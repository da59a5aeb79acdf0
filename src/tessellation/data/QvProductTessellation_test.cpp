/*
 * Checks that Populate brings every representation item of a part, in order, to the one function
 * set on the class. Item takes the place of a real model: its override sends itself back through
 * stCallProcessTessellationFn, and the function notes it in theDelivered.
 */
#include "tessellation/data/QvProductTessellation.h"

#include <gtest/gtest.h>

#include <vector>

#include "prc/model/QvPartDefinition.h"
#include "tessellation/data/QvPolyBrepModel.h"

namespace {

// At namespace scope because the lambda below captures nothing.
std::vector<const QvRepresentationItem*> theDelivered;

struct Item : QvPolyBrepModel {
  enum_QvStatus PopulateProductTessellation(bool force, QvProductTessellation& product) override {
    EXPECT_FALSE(force);
    return product.stCallProcessTessellationFn(this, product.ReadGraphicParameters());
  }
};

}  // namespace

TEST(QvProductTessellation, AsksEachItemInTurn) {
  const QvPtr<QvPartDefinition> part = new QvPartDefinition;
  const QvPtr<Item> first = new Item, last = new Item;
  for (const QvPtr<Item>& item : {first, last}) part->RepresentationItems().Add(item);
  QvReadGraphicParameters settings;
  settings.SetChordHeight(0.25);
  const QvPtr<QvProductTessellation> product = new QvProductTessellation(settings);
  EXPECT_EQ(kStatusOk, product->Populate(*part)) << "nobody wants the items";

  QvProductTessellation::stSetProcessTessellationFn(
      [](QvRepresentationItem* item, const QvGraphicParameters& parameters) {
        EXPECT_EQ(0.25, parameters.ChordHeight());
        theDelivered.push_back(item);
        // Not kStatusOk, yet Populate must go on to the second item and answer kStatusOk itself.
        return kStatusNoBox;
      });
  EXPECT_EQ(kStatusOk, product->Populate(*part));
  EXPECT_EQ((std::vector<const QvRepresentationItem*>{first, last}), theDelivered);
  // The function is static, so it would stay set for later tests.
  QvProductTessellation::stSetProcessTessellationFn(nullptr);
  EXPECT_EQ(kStatusSevere, QvProductTessellation::stCallProcessTessellationFn(first, settings));
}
