/*
 * Checks the range of line numbers for a square domain, with steps that are zero, negative or
 * tiny, and how patterns treat equal and nearly equal lines.
 */
#include "prc/graphics/QvHatchingPattern.h"

#include <gtest/gtest.h>

#include "geometry/core/QvgDomain.h"

TEST(QvHatchingPattern, TellsWhichLinesCoverADomain) {
  const float upright = 1.5707964f;
  const struct {
    const char* what;
    QvgVector2d offset;
    float angle;
    int first, last;
  } cases[] = {
      {"lines on the same place", {0, 0}, 0, -1, 1},
      {"level lines, two apart", {0, 2}, 0, -1, 6},
      {"upright lines, two apart", {2, 0}, upright, -1, 6},
      {"the other way round", {-2, 0}, upright, -6, 1},
      {"steps too small to count", {1e-11, 0}, upright, -1, 500000001},
  };
  const QvgDomain domain({0, 0}, {10, 10});
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvHatchingPatternLine line({0, 0}, c.offset, c.angle, 0xFFFF);
    int first = 0, last = 0;
    // In the last case 10 / 1e-11 would be 1e12 steps; the count stops at 500000000, and the spare
    // line makes it 500000001.
    line.ComputeNeedLineOccurence(domain, first, last);
    EXPECT_EQ(c.first, first);
    EXPECT_EQ(c.last, last);
  }
}

TEST(QvHatchingPattern, KeepsEqualLinesOnceAndInTheirOrder) {
  const QvHatchingPatternLine level({0, 0}, {0, 1}, 0, 1), slanted({0, 0}, {0, 1}, 0.5f, 1);
  const QvPtr<QvHatchingPattern> first = new QvHatchingPattern, second = new QvHatchingPattern;
  for (const auto& line : {level, slanted, level}) first->AddLine(line);
  for (const auto& line : {slanted, level}) second->AddLine(line);
  EXPECT_EQ(2u, first->LinesDef().size());
  // Both hold the same two lines, but the order counts.
  EXPECT_FALSE(first->EqualData(*second));
  const QvPtr<QvHatchingPattern> close = new QvHatchingPattern;
  // Shifts of 1e-9 are within the tolerance, so neither equality nor the hash may notice them.
  for (const float angle : {0.0f, 0.5f}) close->AddLine({{1e-9, -1e-9}, {0, 1 + 1e-9}, angle, 1});
  EXPECT_TRUE(first->EqualData(*close));
  EXPECT_EQ(first->DataHash(), close->DataHash());
}
