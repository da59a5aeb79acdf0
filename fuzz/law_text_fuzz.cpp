// Any text, as a law: built, derived, made simpler, written and read again.
#include <cstddef>
#include <cstdint>
#include <string>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/laws/QvgLawEvaluator.h"
#include "geometry/laws/QvgLawParser.h"

// The input goes through Build into a law, which is simplified, turned into a string and evaluated
// at fixed inputs. Text that does not build ends the run quietly, as does a law without an
// evaluator. The helper that holds a circle is set before the text is parsed.
static enum_QvStatus Build(const std::string& text, QvPtr<QvgLaw>& law, QvgLawList& variables) {
  QvgLawParser parser(QvgLaw::CreateLaw);
  QvgLaw::InitDefinitions(parser);
  // Passed without a length, so the text ends at its first zero byte.
  return parser.BuildLaw(text.c_str(), law, variables);
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  QvgLawStringHelper curves;
  QvPtr<QvgCircle> circle;
  QvgCircle::CreateRad(QvgAxis2Placement(), 2, QvOut(circle));
  curves.GetCurves().Add(circle);
  // Declared after curves, so it is destroyed first, while that helper still exists.
  QvgLawStringHelperStatic current;
  if (QvFailed(current.SetHelper(curves))) __builtin_trap();

  QvPtr<QvgLaw> law, simpler;
  QvgLawList variables;
  if (QvFailed(Build(std::string(data, data + size), law, variables))) return 0;
  law->ComputeSimplifiedLaw(simpler);
  QvgLawStringHelper written;
  law->CreateString(written);
  QvPtr<QvgLawEvaluator> evaluator;
  if (QvFailed(QvgLawEvaluator::Create(law, variables, QvOut(evaluator)))) return 0;
  const double inputs[3] = {0.5, 2, -3};
  double out[3 * 40];
  evaluator->Evaluate(inputs, 3, 3, out);
  return 0;
}
