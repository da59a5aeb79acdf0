/*
 * Checks which part of a curve over {0, 10} an edge covers after SetInterval, on a curve with ends
 * and on one that goes round.
 */
#include "brep/QvWireEdge.h"

#include <gtest/gtest.h>

#include "geometry/core/QvgPeriodicParam1d.h"
#include "tests/support/FormulaShapes.h"

TEST(QvWireEdge, CoversTheWholeCurveOrAPieceOfIt) {
  const struct {
    const char* what;
    QvgInterval set;
    enum_QvStatus status;
    QvgInterval covered;
    bool isRound = false;
  } cases[] = {
      {"a piece", {2, 5}, kStatusOk, {2, 5}},
      {"more than the curve", {-1, 12}, kStatusOk, {0, 10}},
      {"partly beyond it", {5, 12}, kStatusOk, {5, 10}},
      {"beside it", {10, 12}, kStatusSevere, {0, 10}},
      {"no numbers", {5, NAN}, kStatusSevere, {0, 10}},
      {"over the seam", {5, 12}, kStatusOk, {5, 12}, true},
      {"rounded to a point behind the seam", {12, 12}, kStatusOk, {12, 12}, true},
      {"a turn and a rounding", {5, 15.0001}, kStatusOk, {5, 15}, true},
      {"without end", {5, HUGE_VAL}, kStatusOk, {5, 15}, true},
      {"without start", {-HUGE_VAL, 5}, kStatusSevere, {0, 10}, true},
      {"all but a rounding", {1e-13, 10 - 1e-13}, kStatusOk, {0, 10}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvWireEdge> edge = new QvWireEdge;
    const QvPtr<QvgCurve> curve = new FormulaCurve({0, 10}, nullptr);
    if (c.isRound) curve->SetParam(QvgPeriodicParam1d({0, 10}, 0, 10));
    // The curve must come first, since without one SetInterval stores any interval uncut.
    edge->SetCurve(curve);
    EXPECT_EQ(c.status, edge->SetInterval(c.set));
    // A refused interval leaves the edge on the whole curve. So does {1e-13, 10 - 1e-13}: it is
    // stored, but GetInterval takes it for the curve's own and answers exactly {0, 10}.
    EXPECT_EQ(c.covered.Min(), edge->GetInterval().Min());
    EXPECT_EQ(c.covered.Max(), edge->GetInterval().Max());
  }
  // With neither curve nor interval, the edge answers its empty default.
  EXPECT_FALSE(QvPtr<QvWireEdge>(new QvWireEdge)->GetInterval().IsValid());
}
