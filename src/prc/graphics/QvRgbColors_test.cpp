#include "prc/graphics/QvRgbColors.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

namespace {

// What the table must answer: the first stored colour within the window, found one by one.
unsigned ScanOrAdd(std::vector<QvRgbColor>& stored, const QvRgbColor& color) {
  // The difference in steps of 1/255, rounded, halves upwards: at most one step.
  const auto alike = [](float a, float b) {
    return std::fabs(std::floor(255.0 * a - 255.0 * b + 0.5)) <= 1;
  };
  for (std::size_t i = 0; i < stored.size(); ++i) {
    const QvRgbColor& other = stored[i];
    if (alike(color.Red(), other.Red()) && alike(color.Green(), other.Green()) &&
        alike(color.Blue(), other.Blue())) {
      return 3 * i;
    }
  }
  stored.push_back(color);
  return 3 * (stored.size() - 1);
}

}  // namespace

TEST(QvRgbColors, AnswersAsAScanOfAllColorsDoes) {
  std::mt19937 random;
  // Half steps of 1/255 meet the edges of the window; small ranges make colours meet.
  const auto channel = [&](int halfSteps) {
    return static_cast<float>(random() % halfSteps) / 510.0f - 0.05f;
  };
  QvRgbColors table;
  std::vector<QvRgbColor> scanned;
  for (int i = 0; i < 100000; ++i) {
    const QvRgbColor color(channel(128), channel(9), channel(9));
    ASSERT_EQ(ScanOrAdd(scanned, color), table.StoreColor(color));
  }
  EXPECT_EQ(scanned.size(), table.NumberOfColors());
}

TEST(QvRgbColors, OddValuesAreStoredToo) {
  const struct {
    const char* what;
    float red;
    unsigned second;  // the index of the same colour stored again
  } cases[] = {{"no number", NAN, 3}, {"infinite", INFINITY, 3}, {"far beyond red", 3e38f, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvRgbColors table;
    EXPECT_EQ(0u, table.StoreColor({c.red, 0, 0}));
    EXPECT_EQ(c.second, table.StoreColor({c.red, 0, 0}));
    EXPECT_FALSE(table.ValidColorIndex(1));
    EXPECT_FALSE(table.ValidColorIndex(-3));
    EXPECT_EQ(0.0f, table.Color(6).Red());
  }
}

TEST(QvRgbColors, LooksForAColorWithoutStoringIt) {
  QvRgbColors table;
  const QvRgbColor white(1, 1, 1);
  table.StoreColor(white);
  table.StoreColor(white * 0.5f);
  EXPECT_EQ(3, table.Index({0.502f, 0.5f, 0.5f}));
  EXPECT_EQ(-1, table.Index(white * 0.25f));
  EXPECT_EQ(2u, table.NumberOfColors());
}
