#include "foundation/QvCoarsening.h"

#include <gtest/gtest.h>

#include "foundation/QvImportBudgets.h"

namespace {
struct Shape : QvKindRoot<Shape, QvgCountedObjectWithType, 7> {};
struct First : QvKindRoot<First, QvgCountedObjectWithType, 8> {};
struct File : QvKindRoot<File, QvgCountedObjectWithType, 9> {};
}  // namespace

// An import of shapes that take so many points each, behind one of another kind.  Answers by how
// much the last one was coarser, and expects that the budget sufficed.
static double Coarsest(int count, double points, double pointsOfFirst) {
  const QvImportBudgets budgets(/*fileSize=*/0);
  const First first;
  const Shape shape;
  theCoarsening.Announce(&first);
  for (int i = 0; i < count; ++i) theCoarsening.Announce(&shape);
  {
    const QvCutting cutting(QvCoarsening::kInside, &first);
    theTessellatedPoints.Spend(pointsOfFirst);
  }
  double factor = 1;
  for (int i = 0; i < count; ++i) {
    const QvCutting cutting(QvCoarsening::kInside, &shape);
    EXPECT_LE(factor, theCoarsening.Factor());
    factor = theCoarsening.Factor();
    theTessellatedPoints.Spend(points / factor);
  }
  EXPECT_GT(theTessellatedPoints.left, 0u);
  return factor;
}

TEST(QvCoarsening, MakesTheBudgetLastForAll) {
  EXPECT_EQ(1, Coarsest(1000, 30, 0)) << "far below it";
  EXPECT_EQ(1, Coarsest(1000, 100, 100000)) << "behind a costly one";
  const double factor = Coarsest(1000, 3000, 0);
  EXPECT_GT(factor, 10);
  EXPECT_LT(factor, 15);
  EXPECT_EQ(1, theCoarsening.Factor()) << "another import begins anew";
}

// Ten file structures with a hundred shapes each, which nobody knows before it is their turn.
TEST(QvCoarsening, LeavesSomethingForWhatIsNotReadYet) {
  const QvImportBudgets budgets(/*fileSize=*/0);
  const File file;
  const Shape shape;
  for (int i = 0; i < 10; ++i) theCoarsening.Announce(&file);
  for (int i = 0; i < 10; ++i) {
    const QvCutting reading(QvCoarsening::kTriangles, &file);
    for (int k = 0; k < 100; ++k) theCoarsening.Announce(&shape);
    for (int k = 0; k < 100; ++k) {
      const QvCutting cutting(QvCoarsening::kInside, &shape);
      theTessellatedPoints.Spend(1000 / theCoarsening.Factor());
    }
  }
  EXPECT_GT(theTessellatedPoints.left, 0u);
}
