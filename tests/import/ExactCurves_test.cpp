// The exact curves of a file whose points are known: wires.prc has one of each kind.
#include <gtest/gtest.h>

#include "geometry/shape/QvgCurve.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvPartDefinition.h"
#include "tests/support/BodyTruths.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcGeometry.h"

// Walks the occurrences and the items of their parts in file order and pairs each item with the
// next body of the truth. Every known point is then projected onto the curve of its item, and the
// foot must lie within 1e-6 of the point.
TEST(ExactCurves, PassThroughTheirKnownPoints) {
  const BodyTruths truths("wires");
  const ModelReader read(truths.File());
  ASSERT_TRUE(read.isRead);
  // The truth is one flat list, so this counter runs on through all parts. An item too many stops
  // at the bounds check before the list is read past its end, and one too few shows in the
  // comparison after the loops.
  unsigned int next = 0;
  const unsigned int count = read.helper.GetHelperAtIndex(0)->ProductOccurences().GetSize();
  for (unsigned int i = 0; i < count; ++i) {
    const QvPtr<QvPartDefinition> part = read.Occurence(0, i)->Part();
    // An occurrence without a part has no items of its own, so it uses up no entry of the truth.
    if (!part) continue;
    for (const auto& item : part->RepresentationItems()) {
      ASSERT_LT(next, truths.bodies.size());
      const BodyTruth& truth = truths.bodies[next++];
      SCOPED_TRACE(truth.name);
      const QvCurve* wire = QvCast<QvCurve>(item.Value());
      ASSERT_TRUE(wire);
      const QvgCurve* curve = wire->GetCurveValue();
      ASSERT_TRUE(curve);
      for (const BodyTruth::Point& point : truth.points) {
        QvTStructArray<QvgProjPtOnCrv> found;
        // The search keeps to the trimmed interval and leaves out the extension, so a point beyond
        // the ends of the wire is not excused by the curve going on there.
        ASSERT_EQ(kStatusOk, curve->ProjectPoint(wire->GetTrimInterval(), point.position,
                                                 /*closestOnly=*/true, nullptr, 1e-9,
                                                 /*onExtension=*/false, found));
        ASSERT_GT(found.GetSize(), 0u);
        EXPECT_LT(found[0].distance, 1e-6);
      }
    }
  }
  EXPECT_EQ(truths.bodies.size(), next);
}

// Two halves of a ring, and an edge across the place where the second one ends.
TEST(ExactCurves, RunOverTheEndOfAClosedChain) {
  const double half = PrcExact::kTurn / 2;
  // Both have radius 5 about the origin: the first half runs from (5, 0) over the top to (-5, 0),
  // the second from there through (0, -5) back to (5, 0).
  const PrcExact::Ptr first = PrcExact::Circle(5, {0, half}),
                      second = PrcExact::Circle(5, {half, 2 * half});
  const struct {
    const char* what;
    std::vector<std::pair<PrcExact::Ptr, bool>> pieces;
    double lowest, highest;
  } cases[] = {
      {"closed", {{first, true}, {second, true}}, -5, 5},
      {"it only says so", {{second, true}, {PrcExact::Line({5, 6}), true}}, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PrcExact::Context context;
    // Each piece takes one unit of the chain's range from 0 to 2, so 1.5 to 2.5 starts in the
    // middle of the second piece and would end in the middle of the first. With two half rings
    // that leads from (0, -5) over (5, 0) to (0, 5). In the other case the chain does not come
    // back to its start: going round would reach y = -5, so the expected 0 means that the edge
    // stays on the line.
    context.bodies = {PrcExact::SingleWire(PrcExact::WireEdge(
        PrcExact::Composite(c.pieces, /*isClosed=*/true, {0, 2}), {{1.5, 2.5}}))};
    const ImportedScene scene(PrcExact::FileOf(context));
    ASSERT_EQ(1u, scene.Meshes().size());
    headless::Mesh& mesh = *scene.Meshes()[0];
    mesh.UpdateBox();
    EXPECT_NEAR(c.lowest, mesh.box.min.y, 1e-3);
    EXPECT_NEAR(c.highest, mesh.box.max.y, 1e-3);
  }
}

// Items of one part or of several may name the same curve.
TEST(ExactCurves, AreShownByAllWhoNameThem) {
  PrcModel model;
  PrcExact::Context context;
  context.bodies = {PrcExact::SingleWire(PrcExact::WireEdge(PrcExact::Circle(5)))};
  PrcExact::Store(model.File(), {context});
  std::vector<PrcLink> occurrences;
  for (const char* const name : {"first", "second"}) {
    PrcPart& part = model.AddPart(name);
    // All four items name the same place, so the one stored circle serves two items in each of two
    // parts.
    for (int i = 0; i < 2; ++i) part.items.Add<PrcCurveItem>().place = {1, 1};
    occurrences.push_back(model.AddOccurrence(name, part));
  }
  model.AddOccurrence("both", {}, occurrences);
  const ImportedScene scene(model.Write());
  ASSERT_EQ(4u, scene.Meshes().size());
  // More than 16 lines in every mesh show that each item got the whole circle, and not just the
  // first one to ask for it.
  for (const headless::Mesh* const mesh : scene.Meshes()) EXPECT_LT(16, mesh->lineCount);
}
