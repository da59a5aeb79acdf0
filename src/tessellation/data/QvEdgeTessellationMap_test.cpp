/*
 * Checks the sharing of edge points between faces, and the settings that carry the shared results.
 * The fixture plays both roles at an edge: Cut is the first face, which adds points to the pool
 * and stores them, and Take is a further face, which asks the map for them. Indexes in the pool
 * show whether points were shared or added again, as each new point raises the next index by 3.
 */
#include "tessellation/data/QvEdgeTessellationMap.h"

#include <gtest/gtest.h>

#include "brep/QvTopoContext.h"
#include "foundation/QvBudget.h"
#include "foundation/QvScopedValue.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tests/support/Bodies.h"

namespace {

// One pool object serves throughout. A change of pool is only announced to the map, so the indexes
// simply keep growing.
struct QvEdgeTessellationMapTest : testing::Test {
  // Puts two new points into the pool, as the first face of an edge does, and stores them.
  QvPtr<QvStripe> Cut(const QvEdge* edge) {
    QvTStructArray<QvTessellatedPoint> points;
    const QvPtr<QvStripe> stripe = new QvStripe;
    for (const double t : {0.0, 1.0}) {
      QvTessellatedPoint point(t, {t, 0, 0});
      // Has to come before the point is stored: this gives it its index, and the copy in the map
      // must carry that.
      point.AddToStripe(*stripe, *pool);
      points.Add(point);
    }
    map->AddEntry(edge, points, stripe, nullptr);
    return stripe;
  }
  // The indexes that a further face gets for the points.
  std::vector<int> Take(const QvEdge* edge) {
    QvStripe stripe;
    bool isCurrent = false;
    // A copy, so indexes given out below do not reach the entry. The edge must be known, as the
    // answer is used without a check for null.
    auto points = map->GetEntry(edge, isCurrent)->GetTessPoints();
    for (QvTessellatedPoint& point : points) point.AddToStripe(stripe, *pool);
    return {stripe.GetPoint3dIndex().begin(), stripe.GetPoint3dIndex().end()};
  }

  const QvPtr<QvPoolOfPoints> pool = new QvPoolOfPoints;
  const QvPtr<QvEdgeTessellationMap> map = new QvEdgeTessellationMap;
  QvPtr<QvEdge> edge = new QvEdge;
};

}  // namespace

TEST_F(QvEdgeTessellationMapTest, GivesBothFacesOfAnEdgeTheSamePoints) {
  // Starts as true to show that an unknown edge leaves it alone.
  bool isCurrent = true;
  EXPECT_EQ(nullptr, map->GetEntry(edge, isCurrent));
  EXPECT_TRUE(isCurrent);
  const QvPtr<QvStripe> stripe = Cut(edge);
  // The same two indexes that Cut got, and the pool has not grown.
  EXPECT_EQ((std::vector<int>{0, 3}), Take(edge));
  EXPECT_EQ(2u, pool->GetNumberOfPoints());
  EXPECT_EQ(stripe, map->GetEntry(edge, isCurrent)->stripes[0]) << "the very one that is meshed";

  // With a new pool the points are added afresh, each time.
  map->NewPoolOfPointsID();
  // Two points are in the pool, so the next ones are at 6 and 9. The entry itself stays old, which
  // is why the second call adds two more, at 12 and 15.
  EXPECT_EQ((std::vector<int>{6, 9}), Take(edge));
  EXPECT_EQ((std::vector<int>{12, 15}), Take(edge));
  const STessInfos* const old = map->GetEntry(edge, isCurrent);
  EXPECT_FALSE(isCurrent);
  EXPECT_EQ(0u, old->stripes.GetSize());
  // Cutting again replaces the entry by one for the current pool. Its points are at 18 and 21, and
  // taking them adds nothing.
  Cut(edge);
  EXPECT_EQ((std::vector<int>{18, 21}), Take(edge));
  map->GetEntry(edge, isCurrent);
  EXPECT_TRUE(isCurrent);
}

TEST_F(QvEdgeTessellationMapTest, KeepsItsEdgesUntilTheirContextIsReleased) {
  EXPECT_EQ(-1, map->GetEdgeIndex(edge));
  EXPECT_EQ(0, map->AddEdgeIndex(edge));
  Cut(edge);
  // One reference is held by the fixture, the other by the map.
  EXPECT_EQ(2, edge->CountRef()) << "no new edge can take its place";
  EXPECT_EQ(0, map->GetEdgeIndex(edge));
  map->RemoveEntry(edge);
  EXPECT_EQ(1, edge->CountRef());

  const QvPtr<QvBrepData> box = MakeBox();
  const QvPtr<QvTopoContext> context = new QvTopoContext;
  box->SetTopoContext(context);
  QvSArray<QvPtr<QvEdge>> edges;
  context->GetEdges(edges);
  ASSERT_EQ(12u, edges.GetSize());
  // This edge does not belong to the box, and its entry has to outlast the release of the context.
  Cut(edge);
  for (const QvPtr<QvEdge>& each : edges) Cut(each);
  map->RemoveEntriesOf(*context);
  bool isCurrent = false;
  for (const QvPtr<QvEdge>& each : edges) EXPECT_EQ(nullptr, map->GetEntry(each, isCurrent));
  EXPECT_NE(nullptr, map->GetEntry(edge, isCurrent));
}

TEST_F(QvEdgeTessellationMapTest, CrowdsAtOneEdgePayForItsPoints) {
  Cut(edge);
  bool isCurrent = false;
  STessInfos* const known = map->GetEntry(edge, isCurrent);
  const QvScopedValue points(theTessellatedPoints.left, 5);
  // The edge has two points. Four uses are free, the next two bring the budget from 5 to 3 and to
  // 1, and the seventh fails because 1 is less than 2.
  for (const unsigned int left : {5u, 5u, 5u, 5u, 3u, 1u}) {
    EXPECT_TRUE(known->PayForUse());
    EXPECT_EQ(left, theTessellatedPoints.left);
  }
  EXPECT_FALSE(known->PayForUse());
}

// Copies share the array of records, so what is added or reset through one shows in the other.
// Plain values are separate, and so is the choice of the map: giving the copy another one leaves
// the first settings with theirs.
TEST(QvGraphicParameters, ShareTheirResultsWithCopies) {
  const QvPtr<QvEdgeTessellationMap> map = new QvEdgeTessellationMap;
  const QvGraphicParameters settings(600, 40, QvGraphicParameters::kTessBoundary);
  settings.SetEdgeTessellationMap(map);
  EXPECT_EQ(0.5, QvGraphicParameters().MaxChordHeight());
  QvGraphicParameters copy = settings;
  copy.SetMaxChordHeight(2.0);
  EXPECT_EQ(1.0, settings.MaxChordHeight()) << "values are no results";
  copy.ArrayOfTessData()->AddTessData(new QvSolidFaceTessData);
  EXPECT_EQ(1u, settings.GetNumberOfTessData());
  EXPECT_EQ(map, copy.GetEdgeTessellationMap());
  copy.SetEdgeTessellationMap(new QvEdgeTessellationMap);
  EXPECT_EQ(map, settings.GetEdgeTessellationMap());
  copy.ResetTessData();
  EXPECT_EQ(0u, settings.GetNumberOfTessData());
}

// Angles from 5 to 45 are valid, both ends included. A height of 0 is accepted only together with
// a ratio above 0, and a negative one is refused in either case.
TEST(QvGraphicParameters, AreChecked) {
  const struct {
    double ratio, height, angle;
    bool isValid;
  } cases[] = {{600, 0, 40, true},      {600, 0, 5, true},     {600, 0, 45, true},
               {600, 0, 45.001, false}, {0, 0, 40, false},     {0, 0.01, 40, true},
               {600, -1, 40, false},    {600, 0, 4.999, false}};
  for (const auto& c : cases) {
    QvGraphicParameters settings(c.ratio, c.angle, 0);
    settings.SetChordHeight(c.height);
    EXPECT_EQ(c.isValid, settings.IsValidForTessellation()) << c.ratio << ' ' << c.height;
    // Not valid for controlled precision before that mode and its triangle angle are set.
    EXPECT_FALSE(settings.IsValidForTessellationControlledPrecision());
    settings.SetControlledPrecisionTessellation(true);
    settings.SetMinimalTriangleAngleDeg(30);
    // The other angle no longer counts here: {600, 0, 45.001} fails the first check but passes
    // this one.
    EXPECT_EQ(c.ratio > 0 ? c.height >= 0 : c.height > 0,
              settings.IsValidForTessellationControlledPrecision());
  }
}
