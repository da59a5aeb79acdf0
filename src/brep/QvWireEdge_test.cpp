#include "brep/QvWireEdge.h"

#include <gtest/gtest.h>

#include "tests/support/FormulaShapes.h"

TEST(QvWireEdge, CoversTheWholeCurveOrAPieceOfIt) {
  const struct {
    const char* what;
    QvgInterval set;
    enum_QvStatus status;
    QvgInterval covered;
  } cases[] = {
      {"a piece", {2, 5}, kStatusOk, {2, 5}},
      {"more than the curve", {-1, 12}, kStatusOk, {0, 10}},
      {"partly beyond it", {5, 12}, kStatusSevere, {0, 10}},
      {"all but a rounding", {1e-13, 10 - 1e-13}, kStatusOk, {0, 10}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvWireEdge> edge = new QvWireEdge;
    edge->SetCurve(new FormulaCurve({0, 10}, nullptr));
    EXPECT_EQ(c.status, edge->SetInterval(c.set));
    EXPECT_EQ(c.covered.Min(), edge->GetInterval().Min());
    EXPECT_EQ(c.covered.Max(), edge->GetInterval().Max());
  }
  EXPECT_FALSE(QvPtr<QvWireEdge>(new QvWireEdge)->GetInterval().IsValid());
}
