/*
 * Checks where the current matrix places points and directions, that both stacks keep their first
 * entry, and how a plane measures and projects.
 */
#include "markup/QvMarkupEnvironment.h"

#include <gtest/gtest.h>

#include <functional>

#include "markup/QvKwPlane.h"

TEST(QvMarkupEnvironment, MultipliesOnTheRight) {
  using Environment = QvMarkupEnvironment;
  // In the first case (0, 3, 0) is moved to (1, 3, 0) and then doubled to (2, 6, 0); as a
  // direction it is only doubled. In the fourth, the turn about x takes (0, 1, 0) to (0, 0, 1),
  // and the one about y takes that to (1, 0, 0).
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
    // Compared with a tolerance, since turns by a right angle aren't exact in floating point.
    EXPECT_LT((environment.TransformPoint(c.point) - c.placed).length(), 1e-12);
    EXPECT_LT((environment.RotatePoint(c.point) - c.turned).length(), 1e-12);
  }
}

TEST(QvMarkupEnvironment, KeepsTheLastOfEachStack) {
  QvMarkupEnvironment environment;
  environment.PushAttrib();
  const double mixed[] = {0.5, 1, 0};
  environment.SetColor(mixed);
  EXPECT_EQ(127, environment.GetColor().red);
  // A color set from doubles doesn't count as the last color.
  EXPECT_EQ(nullptr, environment.GetLastColor());
  const unsigned char bytes[] = {1, 2, 3};
  environment.SetColor(bytes);
  EXPECT_EQ(3, environment.GetColor().blue);
  // More pops than pushes: there was one push of colors and none of matrices, so the others must
  // do nothing.
  for (int i = 0; i < 3; ++i) {
    environment.PopAttrib();
    environment.PopMatrix();
    EXPECT_EQ(255, environment.GetColor().blue);
    EXPECT_TRUE(environment.GetMatrix().IsUnit());
  }
  EXPECT_EQ(3, environment.GetLastColor()->blue);
}

TEST(QvKwPlane, MeasuresAndProjects) {
  const QvKwPlane plane({0, 0, 1}, {0, 0, 2});
  // The point is 2 above the plane, and the normal has length 2.
  EXPECT_EQ(4, plane * QvgVector3d(0, 0, 3));
  EXPECT_EQ(QvgVector3d(1, 1, 1), plane.Project({1, 1, 5}));
  EXPECT_EQ(QvgVector3d(1, 1, 5), QvKwPlane({0, 0, 1}, {0, 0, 0}).Project({1, 1, 5}));
}
