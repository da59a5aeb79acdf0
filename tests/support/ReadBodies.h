/// The exact bodies of a whole file.
#pragma once

#include <vector>

#include "brep/QvBrepData.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvPartDefinition.h"
#include "tests/support/ModelReader.h"

/// Reads a file and keeps the bodies of its items, part by part and in their order: null for a
/// curve and for an item without one.  One at a time, since each has a session of its own.
///
///     const ReadBodies read(BodyTruths("box").File());
///     EXPECT_TRUE(read.bodies[0]->IsSolid());
struct ReadBodies {
  explicit ReadBodies(const std::vector<unsigned char>& file) : model(file) {
    for (const auto& part : model.helper.GetHelperAtIndex(0)->PartDefinitions()) {
      for (const auto& item : part.ProductOccurence()->PartData()->RepresentationItems()) {
        auto* brepModel = QvCast<QvBrepModel>(item.Value());
        bodies.push_back(brepModel ? brepModel->BrepData() : nullptr);
      }
    }
  }

  ModelReader model;
  std::vector<QvPtr<QvBrepData>> bodies;
};
