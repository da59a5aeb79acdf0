/*
 * Checks laws from their text to their numbers. Parse turns a text into a law and its variables,
 * Text and Simplified give its other forms, and Values runs an evaluator and returns an empty list
 * on failure. The results are held against fixed tables, against complex steps and central
 * differences for derivatives, and against the same law simplified or read again. The random tests
 * use fixed seeds, so a failure comes back on the next run. The last tests cover oversized texts,
 * replacing nodes, printing, and removal from the chained list.
 */
#include "geometry/laws/QvgLaw.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <functional>
#include <random>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgHelix.h"
#include "geometry/laws/QvgLawDoubleBinaryFunction.h"
#include "geometry/laws/QvgLawEvaluator.h"
#include "geometry/laws/QvgLawParser.h"
#include "tests/support/CommaLocale.h"

// Curve 1 is a circle of radius 2, curve 2 a helix that rises by 1 a turn.
static void AddCurves(QvgLawStringHelper& helper) {
  QvPtr<QvgCircle> circle;
  EXPECT_EQ(kStatusOk, QvgCircle::CreateRad(QvgAxis2Placement(), 2, QvOut(circle)));
  QvPtr<QvgHelix> helix;
  EXPECT_EQ(kStatusOk, QvgHelix::CreateCstPitch(/*orientation=*/true, {2, 0, 0}, {0, 0, 0},
                                                {0, 0, 1}, 1, 0, QvOut(helix)));
  // The order of adding gives the numbers used in texts: CURVE(1,X) is the circle, CURVE(2,X) the
  // helix, and CURVE(3,X) does not exist.
  helper.GetCurves().Add(circle);
  helper.GetCurves().Add(helix);
}

// The helper supplies the curves that a text names by number, so it is set before the law is
// built. The parser likewise needs its definitions first. Both are made anew for each call.
static enum_QvStatus Parse(const std::string& text, const QvgLawStringHelper& helper,
                           QvPtr<QvgLaw>& law, QvgLawList& variables) {
  QvgLawStringHelperStatic current;
  QV_RETURN_IF_FAILED(current.SetHelper(helper));
  QvgLawParser parser(QvgLaw::CreateLaw);
  QV_RETURN_IF_FAILED(QvgLaw::InitDefinitions(parser));
  return parser.BuildLaw(text.c_str(), law, variables);
}

// Reads a text against the two standard curves. A text written from a law may number its curves
// differently and then needs the helper it was written with.
static enum_QvStatus Parse(const std::string& text, QvPtr<QvgLaw>& law, QvgLawList& variables) {
  QvgLawStringHelper helper;
  AddCurves(helper);
  return Parse(text, helper, law, variables);
}

// Gives "none" for a null law as well as for one that can't be written, so a failure shows up as a
// plain text difference. The wide characters are narrowed one by one, which is enough for the
// plain letters, digits and signs expected here. The helper is dropped, and with it the curves
// behind the numbers.
static std::string Text(const QvPtr<QvgLaw>& law) {
  QvgLawStringHelper helper;
  if (!law || QvFailed(law->CreateString(helper))) return "none";
  const std::wstring wide = helper.String().val();
  return std::string(wide.begin(), wide.end());
}

// Falls back to the law itself when simplifying fails or yields nothing, so the callers always
// have a law to compare.
static QvPtr<QvgLaw> Simplified(const QvPtr<QvgLaw>& law) {
  QvPtr<QvgLaw> simpler;
  return !QvFailed(law->ComputeSimplifiedLaw(simpler)) && simpler ? simpler : law;
}

TEST(QvgLaw, TextsBecomeLaws) {
  // Stays in force until the test ends, so numbers are both read and written under it; the
  // expected texts keep their decimal point.
  const CommaLocale comma;
  // Many rows pin down how loosely a text is read: an open bracket is closed at the end, a surplus
  // one ends the text, and of two operands without an operator the last remains, so 2X is X. A
  // fractional curve number is cut, 1.9 to 1. Other rows show forms that simplifying leaves alone,
  // such as TRUE||X>0.
  const struct {
    const char* text;
    const char* written;      // "none" where the text is no law
    // Compared only where the text is a law, hence empty in the other rows.
    const char* simplified;
  } cases[] = {
      {"X+1", "(X+1)", "(X+1)"},
      {"SIN(X+1)*2", "(SIN((X+1))*2)", "(2*SIN((X+1)))"},
      {"-X*Y", "(-(X)*Y)", "-(((1*X)*Y))"},
      {"X*-Y", "(X*-(Y))", "-(((1*X)*Y))"},
      {"(2*-(X))", "(2*-(X))", "-((2*X))"},
      {"X-Y-Z", "((X-Y)-Z)", "((X-Y)-Z)"},
      {"X<1&&X>0", "((X<1)&&(X>0))", "((X<1)&&(X>0))"},
      {"X<=(1)", "(X<=1)", "(X<=1)"},
      {"TRUE||X>0", "(TRUE||(X>0))", "(TRUE||(X>0))"},
      {"1.5e-3", "0.0015", "0.0015"},
      {"1/3", "(1/3)", "0.333333333333333"},
      {"1e999", "none", "none"},
      {"X*X", "(X*X)", "(1*POW(X,2))"},
      {"X/X", "(X/X)", "1"},
      {"X/(2*Y)", "(X/(2*Y))", "((0.5*X)/Y)"},
      {"0-X", "(0-X)", "-(X)"},
      {"2*-(3)", "(2*-(3))", "-(6)"},
      {"POW(X,,2)", "POW(X,2)", "POW(X,2)"},
      {"POW(X,0)", "POW(X,0)", "1"},
      {"POW(X,(X+1))", "POW(X,(X+1))", "POW(X,(X+1))"},
      {"SIN(-X)", "SIN(-(X))", "-(SIN(X))"},
      {"COS(-X)", "COS(-(X))", "COS(X)"},
      {"LN(0*X)", "LN((0*X))", "LN((0*X))"},   // folding asks for X itself
      {"SIN(X", "SIN(X)", "SIN(X)"},
      {"X)+Y", "X", "X"},
      {"2X", "X", "X"},
      {"A B", "B", "B"},
      {"X + 1", "none", ""},
      {"SIN()", "none", ""},
      {"X,Y", "none", ""},
      {"", "none", ""},
      {"FOO(X)", "none", ""},
      {"X+", "none", ""},
      {"X*-", "none", ""},
      {"_X", "none", ""},
      {"SIN(X>0)", "none", ""},
      // Vectors, transforms and conditions.
      {"VEC(1,2.5,-3)", "VEC(1,2.5,-(3))", "VEC(1,2.5,-3)"},
      {"VEC(0,0,0)-VEC(X,0,0)", "SUBST(VEC(0,0,0),VEC(X,0,0))", "MULT(VEC(X,0,0),-1)"},
      {"ADD(VEC(X,0,0),VEC(0,0,0))", "ADD(VEC(X,0,0),VEC(0,0,0))", "VEC(X,0,0)"},
      {"CROSS(VEC(1,0,0),VEC(0,1,0))", "CROSS(VEC(1,0,0),VEC(0,1,0))", "VEC(0,0,1)"},
      {"DOT(VEC(1,2,3),VEC(1,1,1))", "DOT(VEC(1,2,3),VEC(1,1,1))", "6"},
      {"2*VEC(1,0,0)", "MULT(VEC(1,0,0),2)", "MULT(VEC(1,0,0),2)"},
      {"CURVE(1.9,X)", "CURVE(1,X)", "CURVE(1,X)"},
      {"ADD(CURVE(2,X),DCURVE(1,2,X))", "ADD(CURVE(1,X),DCURVE(2,2,X))",
       "ADD(CURVE(1,X),DCURVE(2,2,X))"},   // numbered in the order met
      {"IF(X>0,VEC(X,0,0))", "IF((X>0),VEC(X,0,0))", "IF((X>0),VEC(X,0,0))"},
      {"IFELSE(TRUE,VEC(1,0,0),VEC(2,0,0))", "IFELSE(TRUE,VEC(1,0,0),VEC(2,0,0))",
       "IFELSE(TRUE,VEC(1,0,0),VEC(2,0,0))"},
      {"ROTATE(TRANSFORM(1,0,0,0,1,0,0,0,1,0,0,0,1,FALSE,TRUE,FALSE),VEC(0,0,1))",
       "ROTATE(TRANSFORM(1,0,0,0,1,0,0,0,1,0,0,0,1,FALSE,TRUE,FALSE),VEC(0,0,1))",
       "ROTATE(TRANSFORM(1,0,0,0,1,0,0,0,1,0,0,0,1,FALSE,TRUE,FALSE),VEC(0,0,1))"},
      {"CURVE(0,X)", "none", ""},
      {"CURVE(3,X)", "none", ""},
      {"CURVE(1e300,X)", "none", ""},
      {"CURVE(-1,X)", "none", ""},
      {"CURVE(1,X+1)", "none", ""},
      {"DCURVE(1,-1,X)", "none", ""},
      {"VEC(1,2)", "none", ""},
      {"VEC(1,0,0)*VEC(1,0,0)", "none", ""},
      {"VEC(1,0,0)+1", "none", ""},
      {"-VEC(1,0,0)", "none", ""},
      {"TRANSFORM(1,0,0,0,1,0,0,0,1,0,0,0,1,FALSE,TRUE)", "none", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    QvPtr<QvgLaw> law;
    QvgLawList variables;
    const bool isLaw = !QvFailed(Parse(c.text, law, variables));
    EXPECT_EQ(c.written, isLaw ? Text(law) : "none");
    if (isLaw) {
      EXPECT_EQ(c.simplified, Text(Simplified(law)));
    }
  }
}

// The values and derivatives of a law at one place; none where it can't be evaluated.
static std::vector<double> Values(const QvPtr<QvgLaw>& law, const QvgLawList& variables,
                                  const std::vector<double>& inputs, unsigned int order,
                                  int repeats = 1) {
  QvPtr<QvgLawEvaluator> evaluator;
  // Room for three coordinates of 1 + 3 + 9 + 27 = 40 entries, that is three inputs up to the
  // third order. More inputs at that order would not fit: four need 85 entries.
  std::vector<double> values(3 * 40);
  if (QvFailed(QvgLawEvaluator::Create(law, variables, QvOut(evaluator)))) return {};
  // Each round writes over the same values, so what is returned comes from the last one; state
  // left behind by an earlier round would show.
  for (int i = 0; i < repeats; ++i)
    if (QvFailed(evaluator->Evaluate(inputs.data(), inputs.size(), order, values.data())))
      return {};
  std::size_t count = 0;
  // Order i has one entry for each sequence of i inputs. Two inputs up to order 3 give 1 + 2 + 4 +
  // 8 = 15 entries, each with as many numbers as the law has coordinates.
  for (std::size_t i = 0, block = 1; i <= order; ++i, block *= inputs.size()) count += block;
  values.resize(count * evaluator->GetDimension());
  return values;
}

// A text that is no law gives the same empty list as a law that can't be evaluated.
static std::vector<double> Values(const std::string& text, const std::vector<double>& inputs,
                                  unsigned int order, int repeats = 1) {
  QvPtr<QvgLaw> law;
  QvgLawList variables;
  if (QvFailed(Parse(text, law, variables))) return {};
  return Values(law, variables, inputs, order, repeats);
}

TEST(QvgLaw, GivesDerivativesOfThreeOrders) {
  const struct {
    const char* text;
    std::vector<double> inputs;
    // The value first, then the derivatives order by order, with the coordinates of a vector side
    // by side. For MULT(X,VEC(1,X,0)) at 2 these are (2,4,0), (1,4,0), (0,2,0) and (0,0,0). In
    // X2*X the first input is X although X2 is written first: 10, then 5 by X and 2 by X2. An
    // empty list means that there is no value.
    std::vector<double> expected;
  } cases[] = {
      {"X*X", {3}, {9, 6, 2, 0}},
      {"X*X*X", {-1}, {-1, 3, -6, 6}},
      {"1/X", {-1}, {-1, -1, -2, -6}},
      {"POW(T,2)", {-1}, {1, -2, 2, 0}},
      {"2", {7}, {2, 0, 0, 0}},
      {"MULT(X,VEC(1,X,0))", {2}, {2, 4, 0, 1, 4, 0, 0, 2, 0, 0, 0, 0}},
      {"DCURVE(1,4,X)", {3}, {}},
      {"IF(X>0,VEC(1,0,0))", {-1}, {}},
      {"TRANS(TRANSFORM(1,0,0,0,1,0,0,0,1,1,2,3,2,FALSE,FALSE,FALSE),VEC(X,0,0))", {1},
       {3, 2, 3, 2, 0, 0, 0, 0, 0, 0, 0, 0}},
      {"ROTATE(TRANSFORM(1,0,0,0,1,0,0,0,1,1,2,3,2,FALSE,TRUE,FALSE),VEC(0,0,X))", {1},
       {0, 0, -1, 0, 0, -1, 0, 0, 0, 0, 0, 0}},
      {"X2*X", {2, 5}, {10, 5, 2, 0, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
      {"X*X2", {2}, {}},   // an input is missing
      {"X2", {2, 5}, {}},
      {"X+T", {2, 5}, {}},
      {"Y", {2}, {}},
      {"X>0", {2}, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    // Compared exactly, without a tolerance, and after a second evaluation by the same evaluator.
    EXPECT_EQ(c.expected, Values(c.text, c.inputs, 3, 2));
  }
}

using Complex = std::complex<double>;

namespace {

// A random text, and the same function in complex numbers: a tiny step along the imaginary axis
// gives its derivative to the last digits.
struct Formula {
  std::string text;
  // Must stay the same function as the text; the test takes both the expected value and the slope
  // from it.
  std::function<Complex(Complex)> value;
};

}  // namespace

static Formula RandomFormula(std::mt19937& random, int depth) {
  // At depth 0 only X and a number are left to draw, which ends the recursion.
  const int kind = random() % (depth > 0 ? 11 : 2);
  if (kind == 0) return {"X", [](Complex x) { return x; }};
  if (kind == 1) {
    // From 0.1 to 9.0, written from whole digits so that no locale takes part: 37 gives "3.7" and
    // 37 / 10.0, which are the same double.
    const int number = random() % 90 + 1;
    return {std::to_string(number / 10) + "." + std::to_string(number % 10),
            [=](Complex) { return number / 10.0; }};
  }
  const Formula a = RandomFormula(random, depth - 1);
  // The lambdas capture this copy by value, because they outlive the call.
  const auto f = a.value;
  switch (kind) {
    case 2: return {"SIN(" + a.text + ")", [=](Complex x) { return std::sin(f(x)); }};
    case 3: return {"COS(" + a.text + ")", [=](Complex x) { return std::cos(f(x)); }};
    case 4: return {"-(" + a.text + ")", [=](Complex x) { return -f(x); }};
    case 5: return {"POW(" + a.text + ",3)", [=](Complex x) { return f(x) * f(x) * f(x); }};
    // The inner sine keeps the argument of the tangent within 0.1 of zero for real x, far from its
    // poles.
    case 6: return {"TAN(0.1*SIN(" + a.text + "))",
                    [=](Complex x) { return std::tan(0.1 * std::sin(f(x))); }};
    default: break;
  }
  // Drawn only for the kinds with two operands, and in a statement after a, so that the sequence
  // of random numbers does not hang on the order in which a compiler evaluates operands.
  const Formula b = RandomFormula(random, depth - 1);
  const auto g = b.value;
  switch (kind) {
    case 7: return {"(" + a.text + "+" + b.text + ")", [=](Complex x) { return f(x) + g(x); }};
    case 8: return {"(" + a.text + "-" + b.text + ")", [=](Complex x) { return f(x) - g(x); }};
    case 9: return {"(" + a.text + "*" + b.text + ")", [=](Complex x) { return f(x) * g(x); }};
    default:
      // The divisor lies between 1 and 3 for real x, so there is no division by zero.
      return {"(" + a.text + "/(2+SIN(" + b.text + ")))",
              [=](Complex x) { return f(x) / (2.0 + std::sin(g(x))); }};
  }
}

TEST(QvgLaw, RandomFormulasAgreeWithComplexSteps) {
  std::mt19937 random(11);
  for (int n = 0; n < 500; ++n) {
    const Formula formula = RandomFormula(random, 4);
    SCOPED_TRACE(formula.text);
    // Runs from -2 to 1.992, so both signs occur.
    const double x = -2.0 + 0.008 * n;
    const double expected = formula.value(x).real();
    // To first order f(x + ih) = f(x) + ih f'(x), so the imaginary part over h is the slope.
    // Nothing is subtracted and no digits cancel, which allows so tiny a step: X*X at 3 gives
    // 6e-30 / 1e-30 = 6.
    const double slope = formula.value({x, 1e-30}).imag() / 1e-30;
    // Nested cubes grow fast; beyond this size the comparison is skipped.
    if (!std::isfinite(expected) || std::fabs(expected) > 1e6) continue;

    QvPtr<QvgLaw> law;
    QvgLawList variables;
    ASSERT_EQ(kStatusOk, Parse(formula.text, law, variables));
    // The text as made, as written back, and as written after simplifying; each is parsed afresh
    // by Values and must give the same function.
    for (const std::string& text : {formula.text, Text(law), Text(Simplified(law))}) {
      SCOPED_TRACE(text);
      const std::vector<double> found = Values(text, {x}, 1);
      ASSERT_EQ(2u, found.size());
      // The bound is relative for large values and absolute near zero, where a purely relative one
      // would shrink to nothing. The slope gets a wider one.
      EXPECT_NEAR(expected, found[0], 1e-12 * (1 + std::fabs(expected)));
      EXPECT_NEAR(slope, found[1], 1e-9 * (1 + std::fabs(slope)));
    }
  }
}

TEST(QvgLaw, VectorsAlongCurvesHaveTheirDerivatives) {
  // Turned by X, by a transform that is itself a law.
  const std::string turn =
      "TRANSFORM(COS(X),SIN(X),0,-SIN(X),COS(X),0,0,0,1,X,0,1,1+X,FALSE,FALSE,FALSE)";
  // The condition X<1 takes its first curve at -0.5 and 0.7 and its second at 9. None of these
  // places is within a step of 1, so no difference reaches across the jump.
  const std::string cases[] = {
      "CURVE(1,X)",
      "CROSS(DCURVE(1,1,X),CURVE(2,X))",
      "MULT(CURVE(2,X),DOT(CURVE(1,X),VEC(X,1,2)))",
      "SUBST(VEC(0,0,0),CURVE(2,X))",
      "IFELSE(X<1,CURVE(1,X),CURVE(2,X)*X)",
      "ROTATE(" + turn + ",VEC(1,0,X))",
      "TRANS(" + turn + ",CURVE(2,X))",
  };
  for (const std::string& text : cases) {
    QvPtr<QvgLaw> law;
    QvgLawList variables;
    ASSERT_EQ(kStatusOk, Parse(text, law, variables)) << text;
    for (const double x : {-0.5, 0.7, 9.0}) {   // 9 lies beyond the circle's end
      SCOPED_TRACE(text + " at " + std::to_string(x));
      const double h = 1e-5;
      // Central differences: their error shrinks with the square of h, so it stays well below the
      // bound of 1e-5 used here.
      const std::vector<double> before = Values(text, {x - h}, 0), after = Values(text, {x + h}, 0);
      // The simplified law is evaluated with the variables of the parsed one, so simplifying must
      // keep those nodes.
      for (const QvPtr<QvgLaw>& form : {law, Simplified(law)}) {
        const std::vector<double> found = Values(form, variables, {x}, 1);
        // Three coordinates, then their derivatives by X, which start at index 3.
        ASSERT_EQ(6u, found.size());
        for (int i = 0; i < 3; ++i)
          EXPECT_NEAR((after[i] - before[i]) / (2 * h), found[3 + i], 1e-5);
      }
    }
  }
  // One turn ends at about 6.28; past it the circle goes on around instead of failing.
  const std::vector<double> point = Values("CURVE(1,X)", {9}, 0);
  EXPECT_NEAR(2 * std::cos(9.0), point[0], 1e-12);
  // By a variable that the curve does not know, it stands still.
  const std::vector<double> apart = Values("MULT(CURVE(1,X),X2)", {0, 3}, 1);
  // At X = 0 the circle is at (2,0,0) and moves along (0,2,0). Times X2 = 3 the value is (6,0,0)
  // and the derivative by X (0,6,0); by X2 only the point itself is left, (2,0,0).
  EXPECT_EQ((std::vector<double>{6, 0, 0, 0, 6, 0, 2, 0, 0}), apart);
}

// Builds a vector text from two smaller ones down to depth 0, where half of the draws give
// coordinates and the others a curve or its derivative.
static std::string RandomVector(std::mt19937& random, int depth) {
  const auto number = [&] { return RandomFormula(random, 1).text; };
  if (depth == 0) {
    const int kind = random() % 4;
    if (kind == 0) return "CURVE(1,X)";
    if (kind == 1) return "DCURVE(2,1,X)";
    // Two coordinates are drawn in statements of their own, which leaves one call in the
    // expression below; several there could be evaluated in any order and change the text between
    // compilers.
    const std::string x = number(), y = number();
    return "VEC(" + x + "," + y + "," + number() + ")";
  }
  const std::string a = RandomVector(random, depth - 1), b = RandomVector(random, depth - 1);
  switch (random() % 6) {
    case 0: return "ADD(" + a + "," + b + ")";
    case 1: return "(" + a + "-" + b + ")";
    case 2: return "CROSS(" + a + "," + b + ")";
    case 3: return "MULT(" + a + ",DOT(" + b + ",VEC(1,0,X)))";
    // At the places used by the test X is above 0, so b is chosen and no difference meets the
    // jump.
    case 4: return "IFELSE(X<0," + a + "," + b + ")";
    default:
      // Matrix, translation and scale all change with X, and z is flipped, so each term of the
      // derivative of a transformed vector takes part.
      return "TRANS(TRANSFORM(1,0,X,0,COS(X),0,0,0,1,X,2,3,SIN(X),FALSE,TRUE,FALSE)," + a + ")";
  }
}

// As parsed, made simpler, and read again from their own text with its curves.
TEST(QvgLaw, RandomVectorsAgreeWithDifferences) {
  std::mt19937 random(4);
  for (int n = 0; n < 200; ++n) {
    const std::string text = RandomVector(random, 2);
    SCOPED_TRACE(text);
    QvPtr<QvgLaw> law, again;
    // The second parse makes variables of its own; a law has to be evaluated with the list that
    // belongs to it.
    QvgLawList variables, others;
    QvgLawStringHelper written;
    ASSERT_EQ(kStatusOk, Parse(text, law, variables));
    // Keeps the curves in the order in which writing numbers them. Text writes the same law with
    // the same numbers, so the next line must read it with this helper: a helix met first is now
    // curve 1, which the standard list would take for the circle.
    ASSERT_EQ(kStatusOk, law->CreateString(written));
    ASSERT_EQ(kStatusOk, Parse(Text(law), written, again, others));
    // A text made of numbers alone has no variable to differ by.
    if (variables.IsEmpty()) continue;
    const double x = 0.3 + 0.002 * n, h = 1e-5;
    const std::vector<double> before = Values(law, variables, {x - h}, 0);
    const std::vector<double> after = Values(law, variables, {x + h}, 0);
    const std::vector<double> all[] = {Values(law, variables, {x}, 1),
                                       Values(Simplified(law), variables, {x}, 1),
                                       Values(again, others, {x}, 1)};
    for (const std::vector<double>& found : all) {
      ASSERT_EQ(6u, found.size());
      for (int i = 0; i < 3; ++i) {
        // Nested products can become large, so the bounds grow with the values and slopes
        // compared.
        const double size = 1 + std::fabs(after[i]) + std::fabs(found[3 + i]);
        // The first round compares the parsed law with itself; the other two hold the simplified
        // and the reread law to nearly the last digit, far closer than differences could.
        EXPECT_NEAR(all[0][i], found[i], 1e-12 * size);
        EXPECT_NEAR((after[i] - before[i]) / (2 * h), found[3 + i], 1e-5 * size);
      }
    }
  }
}

static std::string Repeated(const std::string& part, int count) {
  std::string text;
  for (int i = 0; i < count; ++i) text += part;
  return text;
}

TEST(QvgLaw, HostileTextsEndSoon) {
  // Deep nesting, long chains and unknown names inside each other. Each has to end with a failure,
  // neither exhausting the stack nor running on.
  const std::string cases[] = {Repeated("FOO(", 40) + "X", Repeated("(", 100000),
                               Repeated("SIN(", 100000), "X" + Repeated("+X", 100000),
                               Repeated("-", 5000) + "X", Repeated("SIN(X)*", 10000) + "X"};
  for (const std::string& text : cases) EXPECT_TRUE(Values(text, {1}, 3).empty());
  // Twenty factors still have third derivatives and thirty are refused, while a sum of a thousand
  // terms passes at first order: 1 + 1000 * 1 = 1001.
  EXPECT_FALSE(Values("SIN(X)" + Repeated("*SIN(X)", 19), {1}, 3).empty());
  EXPECT_TRUE(Values("SIN(X)" + Repeated("*SIN(X)", 29), {1}, 3).empty());
  EXPECT_EQ(1001.0, Values("1" + Repeated("+X", 1000), {1}, 1)[0]);
  // This is 1e-401, below the smallest double. It is read as 0, whereas the too large 1e999 in the
  // table above is no law.
  EXPECT_EQ(0.0, Values("0." + Repeated("0", 400) + "1", {1}, 0)[0]);
}

TEST(QvgLaw, NodesAreReplacedAndListedOnce) {
  QvPtr<QvgLaw> law;
  QvgLawList variables;
  ASSERT_EQ(kStatusOk, Parse("X*X+Y", law, variables));
  QvgLawList found;
  EXPECT_EQ(kStatusOk, law->FindVariables(found));
  // X stands twice in the text but is listed once.
  EXPECT_EQ(2, found.NbData());
  QvPtr<QvgLaw> replaced;
  const QvPtr<QvgLaw> x = variables.First()->value, y = variables.Last()->value;
  // Both places of X are replaced in a new law; the old one keeps its text, as checked below.
  EXPECT_EQ(kStatusOk, law->ReplaceLaw(x, y, replaced));
  EXPECT_EQ("((Y*Y)+Y)", Text(replaced));
  EXPECT_EQ("((X*X)+Y)", Text(law));

  // An IF without else has two inputs; a node that was not filled yet has empty ones.
  QvPtr<QvgLaw> condition;
  ASSERT_EQ(kStatusOk, Parse("IF(X>0,VEC(X,0,0))", condition, variables));
  // The last variable is the X just parsed, while y still comes from the first law: a node may be
  // put into a law of another parse.
  EXPECT_EQ(kStatusOk, condition->ReplaceLaw(variables.Last()->value, y, replaced));
  EXPECT_EQ("IF((Y>0),VEC(Y,0,0))", Text(replaced));
  const QvPtr<QvgLaw> sum = new QvgLawDoubleAdd;
  QvgLawList inputs;
  // The empty inputs are listed too, so the count is that of the slots, and replacing has to pass
  // over them.
  EXPECT_EQ(kStatusOk, sum->GetInLaws(inputs));
  EXPECT_EQ(2, inputs.NbData());
  EXPECT_EQ(kStatusOk, sum->ReplaceLaw(x, y, replaced));

  // A curve is only taken along a variable.
  QvPtr<QvgLaw> curve, twice;
  ASSERT_EQ(kStatusOk, Parse("CURVE(1,X)", curve, variables));
  const QvPtr<QvgLaw> along = variables.Last()->value;
  ASSERT_EQ(kStatusOk, Parse("2*Y", twice, variables));
  // Refused for the same reason as CURVE(1,X+1) in the table above; a plain variable in its place
  // is accepted.
  EXPECT_EQ(kStatusSevere, curve->ReplaceLaw(along, twice, replaced));
  EXPECT_EQ(kStatusOk, curve->ReplaceLaw(along, y, replaced));
  EXPECT_EQ("CURVE(1,Y)", Text(replaced));

  testing::internal::CaptureStdout();
  law->Printf(nullptr);
  unsigned int column = 0;
  law->Printf(&column);
  // The two prints follow each other without a break. The first is the text on one line; the
  // second puts the operator first and the operands below each other, so the second X stands in
  // column 4 and Y in column 2.
  EXPECT_EQ("((X*X)+Y)+ * X\n    X\n  Y", testing::internal::GetCapturedStdout());
  // Y starts in column 2 and is one letter wide, so printing leaves the column at 3.
  EXPECT_EQ(3u, column);
}

TEST(QvChainedList, RemovesAnywhere) {
  const struct {
    int removed;
    int left[2];
    int after;   // where the position stands; 0 at the end
  } cases[] = {{1, {2, 3}, 2}, {2, {1, 3}, 1}, {3, {1, 2}, 2}};
  // After a removal the position steps back to the element before; only when the first is removed
  // does it move on to the new first one.
  for (const auto& c : cases) {
    QvChainedList<int> list;
    for (const int value : {1, 2, 3}) list.Add(value);
    QvChainedListPosition<int> at(list);
    // A new position stands at the first element, so removing the third takes two steps.
    for (int i = 1; i < c.removed; ++i) at.Next();
    at.Remove();
    int value = 0;
    EXPECT_TRUE(at.Get(value));
    EXPECT_EQ(c.after, value);
    EXPECT_EQ(c.left[0], list.First()->value);
    EXPECT_EQ(c.left[1], list.Last()->value);
    // Adding needs a correct end of the list, which matters most when the last element was the one
    // removed.
    list.Add(4);
    EXPECT_EQ(3, list.NbData());
  }
}
