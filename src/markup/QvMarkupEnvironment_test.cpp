#include "markup/QvMarkupEnvironment.h"

#include <gtest/gtest.h>

#include <functional>

TEST(QvMarkupEnvironment, MultipliesOnTheRight) {
  using Environment = QvMarkupEnvironment;
  const struct {
    const char* what;
    std::function<void(Environment&)> place;
    QvgVector3d point;
    QvgVector3d placed;
    QvgVector3d turned;  // the same as a direction
  } cases[] = {
      {"later operations act first",
       [](Environment& to) { to.Scale(2, 2, 2), to.Translate(1, 0, 0); }, {0, 3, 0}, {2, 6, 0},
       {0, 6, 0}},
      {"a shear", [](Environment& to) { to.BiaisX(0.5); }, {0, 2, 0}, {1, 2, 0}, {1, 2, 0}},
      {"about z", [](Environment& to) { to.RotateZ(90); }, {1, 0, 0}, {0, 1, 0}, {0, 1, 0}},
      {"about x, then y", [](Environment& to) { to.RotateY(90), to.RotateX(90); }, {0, 1, 0},
       {1, 0, 0}, {1, 0, 0}},
      {"taken back",
       [](Environment& to) { to.PushMatrix(), to.Translate(1, 2, 3), to.PopMatrix(); }, {1, 1, 1},
       {1, 1, 1}, {1, 1, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Environment environment;
    c.place(environment);
    EXPECT_LT((environment.TransformPoint(c.point) - c.placed).length(), 1e-12);
    EXPECT_LT((environment.RotatePoint(c.point) - c.turned).length(), 1e-12);
  }
}

TEST(QvMarkupEnvironment, KeepsTheLastOfEachStack) {
  QvMarkupEnvironment environment;
  environment.PushAttrib();
  environment.SetColor({1, 2, 3});
  EXPECT_EQ(3, environment.GetColor().blue);
  for (int i = 0; i < 3; ++i) {
    environment.PopAttrib();
    environment.PopMatrix();
    EXPECT_EQ(255, environment.GetColor().blue);
    EXPECT_TRUE(environment.GetMatrix().IsUnit());
  }
}
