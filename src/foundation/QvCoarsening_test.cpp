#include "foundation/QvCoarsening.h"

#include <gtest/gtest.h>

#include <vector>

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

// An import of file structures with so many shapes each, which nobody knows before it is their
// turn.  Answers by how much the last shape was coarser.
static double CoarsestOfFiles(unsigned long long fileSize, const std::vector<int>& files,
                              double points) {
  const QvImportBudgets budgets(fileSize);
  const File file;
  const Shape shape;
  for (std::size_t i = 0; i < files.size(); ++i) theCoarsening.Announce(&file);
  for (const int count : files) {
    const QvCutting reading(QvCoarsening::kFileStructure, &file);
    for (int k = 0; k < count; ++k) theCoarsening.Announce(&shape);
    for (int k = 0; k < count; ++k) {
      const QvCutting cutting(QvCoarsening::kInside, &shape);
      theTessellatedPoints.Spend(points / theCoarsening.Factor());
    }
  }
  EXPECT_GT(theTessellatedPoints.left, 0u);
  return theCoarsening.Factor();
}

TEST(QvCoarsening, LeavesSomethingForWhatIsNotReadYet) {
  EXPECT_LT(1, CoarsestOfFiles(0, std::vector<int>(10, 100), 1000));
  std::vector<int> files(200, 1);
  files[0] = files[1] = 100;
  EXPECT_EQ(1, CoarsestOfFiles(175000, files, 8000)) << "two chips full of balls, then pins";
}
