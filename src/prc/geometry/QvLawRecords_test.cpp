/*
 * Checks which stored laws become evaluators and what these give at 3. Each case writes a record
 * with empty lists of curves and surfaces, reads it back and compares result and value.
 */
#include "prc/geometry/QvLawRecords.h"

#include <gtest/gtest.h>

#include "geometry/laws/QvgLawEvaluator.h"
#include "tests/support/PrcBits.h"
#include "tests/support/RecordReader.h"

static RecordReader Law(unsigned code, const char* text) {
  PrcBits bits;
  bits.UInt(code);
  bits.Text(text);
  bits.UInt(0);  // curves
  bits.UInt(0);  // surfaces
  return RecordReader(bits.Bytes());
}

TEST(QvLawRecords, BecomeEvaluators) {
  const struct {
    unsigned code;
    const char* text;
    int result;
    double value;   // at 3; 0 where there is no law
  } cases[] = {
      {920, "X*X", 1, 9}, {920, "FOO(X)", 0, 0}, {920, "Y", 0, 0}, {0, "", 1, 0}, {921, "X", 0, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    RecordReader reader = Law(c.code, c.text);
    QvCstPtr<QvgLawEvaluator> evaluator;
    EXPECT_EQ(c.result, DeserialLawEvaluatorPtr(reader, evaluator));
    // Stays 0 when no evaluator was made, which is what the table expects for unknown names and
    // foreign codes.
    double value = 0;
    const double at = 3;
    if (evaluator) {
      EXPECT_EQ(kStatusOk, evaluator->Evaluate(&at, 1, 0, &value));
    }
    EXPECT_EQ(c.value, value);
  }
}
