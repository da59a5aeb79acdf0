// Laws: what a formula as text costs beside the same one in C++.
#include <cmath>
#include <string>

#include "bench/InTurns.h"
#include "geometry/laws/QvgLawEvaluator.h"
#include "geometry/laws/QvgLawParser.h"

// Gives X+SIN(X)*1+SIN(X)*2 for three terms: X itself is the first, so the loop starts at 1. The
// parser turns the text into a law and a list of variables, and the evaluator is made from both.
static QvPtr<QvgLawEvaluator> SumOf(int terms) {
  std::string text = "X";
  for (int i = 1; i < terms; ++i) text += "+SIN(X)*" + std::to_string(i);
  QvgLawStringHelper helper;
  QvgLawStringHelperStatic current;
  current.SetHelper(helper);
  QvgLawParser parser(QvgLaw::CreateLaw);
  QvgLaw::InitDefinitions(parser);
  QvPtr<QvgLaw> law;
  QvgLawList variables;
  parser.BuildLaw(text.c_str(), law, variables);
  QvPtr<QvgLawEvaluator> evaluator;
  QvgLawEvaluator::Create(law, variables, QvOut(evaluator));
  return evaluator;
}

// A sum of ten times as many terms.
static void BM_ParseTenTimesTheTerms(benchmark::State& state) {
  const int terms = static_cast<int>(state.range(0));
  // With Arg(100) this sets 1000 terms against 100, so a parser whose work grows evenly with the
  // text needs about ten times as long for the first.
  InTurns(state, [&] { SumOf(10 * terms); }, [&] { SumOf(terms); });
}
BENCHMARK(BM_ParseTenTimesTheTerms)->Arg(10)->Arg(100);

static void BM_EvaluateBesideCpp(benchmark::State& state) {
  const int terms = static_cast<int>(state.range(0));
  const QvPtr<QvgLawEvaluator> evaluator = SumOf(terms);
  double sum = 0.0;
  const auto law = [&] {
    for (double x = 0.0; x < 1.0; x += 1e-3) {
      double value = 0.0;
      evaluator->Evaluate(&x, 1, 0, &value);
      sum += value;
    }
  };
  const auto plain = [&] {
    for (double x = 0.0; x < 1.0; x += 1e-3) {
      double value = x;
      for (int i = 1; i < terms; ++i) {
        // Makes the compiler take x as changed, so the sine is worked out anew for each term, as
        // the text names it in each, and not once before the loop.
        benchmark::DoNotOptimize(x);
        value += std::sin(x) * i;
      }
      sum += value;
    }
  };
  InTurns(state, law, plain);
  state.counters["sum"] = sum;
}
BENCHMARK(BM_EvaluateBesideCpp)->Arg(10)->Arg(100)->Arg(1000);
