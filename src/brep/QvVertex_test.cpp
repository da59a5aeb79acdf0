/*
 * Checks that a vertex with several positions keeps its mean and tolerance up to date when
 * positions are added between queries, and that one with a single position ignores additions.
 */
#include "brep/QvVertex.h"

#include <gtest/gtest.h>

TEST(QvMultipleVertex, IsTheMeanOfItsPositionsAndCoversThem) {
  const QvPtr<QvMultipleVertex> vertex = new QvMultipleVertex;
  EXPECT_EQ(QvgVector3d(), vertex->Point3d());  // a file may store none
  EXPECT_EQ(0, vertex->GetTolerance());
  vertex->Positions().Add({0, 0, 0});
  vertex->Positions().Add({2, 0, 0});
  EXPECT_EQ(2, vertex->GetTolerance());
  vertex->Positions().Add({1, 1, 0});
  // The sum (3, 1, 0) over three. The new position is only the root of 2 from the others, so the
  // largest distance stays 2.
  EXPECT_EQ(QvgVector3d(1, 1.0 / 3, 0), vertex->Point3d());
  EXPECT_EQ(4, vertex->SquareTolerance());

  QvVertex* copy = nullptr;
  ASSERT_EQ(kStatusOk, vertex->Copy(copy));
  const QvPtr<QvVertex> held = copy;
  vertex->Positions().Add({100, 0, 0});
  EXPECT_EQ(2, copy->GetTolerance());

  // So many that they can't be compared one by one.
  for (int i = 0; i < 100000; ++i) vertex->Positions().Add({double(i % 300), 0, 0});
  // The box spans 299 in x and 1 in y, so its diagonal is about 299.002.
  EXPECT_GE(vertex->GetTolerance(), 299);
  EXPECT_LE(vertex->GetTolerance(), 300);
}

TEST(QvUniqueVertex, KeepsOnePositionWhateverIsAdded) {
  const QvPtr<QvVertex> vertex = new QvUniqueVertex({1, 2, 3}, 0.001);
  vertex->Positions().Add({9, 9, 9});
  EXPECT_EQ(QvgVector3d(1, 2, 3), vertex->Point3d());
  EXPECT_EQ(0.001, vertex->GetTolerance());
  EXPECT_EQ(0u, QvPtr<QvVertex>(new QvUniqueVertex)->Positions().GetSize());
}
