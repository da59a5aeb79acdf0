// The vocabulary of laws: what the parser knows, and the node behind each name.
#include <algorithm>
#include <cstring>
#include <string_view>

#include "geometry/laws/QvgLawBool.h"
#include "geometry/laws/QvgLawDoubleBinaryFunction.h"
#include "geometry/laws/QvgLawDoubleUnaryFunction.h"
#include "geometry/laws/QvgLawParser.h"
#include "geometry/laws/QvgLawVector3dBinaryFunction.h"
#include "geometry/laws/QvgLawVector3dFunctions.h"
#include "geometry/shape/QvgCurve.h"

// Fills the parser with the words and signs it may meet. A function or operator added here also
// needs its case in CreateLaw, which makes the node; otherwise the text parses but no law comes of
// it.
enum_QvStatus QvgLaw::InitDefinitions(QvgLawParser& parser) {
  parser.AddConstantDefinitions(new QvgLawParserConstantDefinition("TRUE", true));
  parser.AddConstantDefinitions(new QvgLawParserConstantDefinition("FALSE", false));

  // The parser compares these counts with the call before any node is made. ADD, SUBST and MULT
  // have vector nodes behind them, while the signs +, - and * choose between numbers and vectors
  // by their arguments.
  static const struct {
    const char* name;
    int nbArguments;
  } functions[] = {{"VEC", 3},   {"TRANSFORM", 16}, {"SIN", 1},    {"COS", 1},   {"TAN", 1},
                   {"LN", 1},    {"POW", 2},        {"CURVE", 2},  {"DCURVE", 3}, {"SUBST", 2},
                   {"ADD", 2},   {"MULT", 2},       {"CROSS", 2},  {"DOT", 2},   {"TRANS", 2},
                   {"ROTATE", 2}, {"IF", 2},        {"IFELSE", 3}};
  for (const auto& function : functions)
    parser.AddFunctionDefinitions(
        new QvgLawParserFunctionDefinition(function.name, function.nbArguments));

  // A higher priority binds tighter: X+1<2*X&&X>0 is read as ((X+1)<(2*X))&&(X>0). Equal
  // priorities group from the left, so X-2-1 is (X-2)-1.
  static const struct {
    const char* symbol;
    unsigned int priority;
  } operators[] = {{"||", 1}, {"&&", 2}, {"==", 3}, {"!=", 3}, {"<", 4}, {">", 4},
                   {"<=", 4}, {">=", 4}, {"-", 5},  {"+", 5},  {"*", 6}, {"/", 6}};
  for (const auto& operation : operators)
    parser.AddOperatorDefinitions(new QvgLawParserOperatorDefinition(
        operation.symbol, kBinaryOperator, operation.priority, /*leftAssociative=*/true,
        /*rightAssociative=*/false));
  // The minus is defined twice and told apart by its type. The parser binds the unary one to the
  // element right behind it without looking at the priority, so -X*X2 is (-X)*X2.
  parser.AddOperatorDefinitions(new QvgLawParserOperatorDefinition(
      "-", kUnaryOperator, 6, /*leftAssociative=*/false, /*rightAssociative=*/true));
  return kStatusOk;
}

using Laws = QvgLawList;
using Law = QvPtr<QvgLaw>;

// Gives each node type a plain function of the same signature, so that the table in CreateLaw can
// hold them side by side.
template <class Node>
static Law stMake() {
  return new Node;
}

// What an operator is given: the value of the first and of the second argument.
static EQvgLawValue stValueOf(const Laws& arguments, int i) {
  // A missing argument gives kLawNone, which is how stMakeOperator notices that there is no second
  // one. Any index other than 1 reads the first.
  const QvNextNode<Law>* node = arguments.First();
  if (node && i == 1) node = node->next;
  return node && node->value ? node->value->OutVariableType() : kLawNone;
}

// The operators that mean different things for numbers and vectors.  For some kinds of arguments
// there is no node, which the parser reports.
static enum_QvStatus stMakeOperator(char symbol, const Laws& arguments, Law& out,
                                    bool& symmetric) {
  // With a single argument b is kLawNone, so both pair flags are false.
  const EQvgLawValue a = stValueOf(arguments, 0);
  const EQvgLawValue b = stValueOf(arguments, 1);
  const bool areNumbers = a == kLawScalar && b == kLawScalar;
  const bool areVectors = a == kLawVector && b == kLawVector;
  switch (symbol) {
    case '-':
      if (areNumbers) out = new QvgLawDoubleSubst;
      if (areVectors) out = new QvgLawVector3dSubst;
      // Only a number can be negated. A single vector leaves out null and ends in the error below.
      if (a == kLawScalar && arguments.IsSingle()) out = new QvgLawDoubleOpp;
      break;
    case '+':
      if (b == kLawNone) return kStatusOk;
      if (areNumbers) out = new QvgLawDoubleAdd;
      if (areVectors) out = new QvgLawVector3dAdd;
      break;
    case '*':
      if (b == kLawNone) break;
      // Number times vector and vector times number lead to the same node. The flag makes
      // stAreAccepted take the two types in either order.
      symmetric = (a == kLawScalar && b == kLawVector) || (a == kLawVector && b == kLawScalar);
      if (areNumbers) out = new QvgLawDoubleMult;
      if (symmetric) out = new QvgLawVector3dDoubleMult;
      // Two vectors leave out null with kStatusOk: there is no such product, and BuildCall reports
      // the missing law.
      return kStatusOk;
    // CreateLaw passes only the four signs, so this is the division. Just number by number has a
    // node; a vector divided by a number is refused.
    default:
      if (areNumbers) out = new QvgLawDoubleDiv;
      break;
  }
  return out ? kStatusOk : QvReported(kStatusSevere);
}

// The i-th argument, when it is of that kind.
template <class Kind>
static QvPtr<Kind> stArgument(const Laws& arguments, int i) {
  // A list that is too short gives null, just as an argument of another kind does, so callers need
  // a single test for both.
  const QvNextNode<Law>* node = arguments.First();
  while (node && i--) node = node->next;
  return node ? QvCast<Kind>(node->value.Value()) : nullptr;
}

// CURVE(number,variable) and DCURVE(number,order,variable).  Numbers are compared before they are
// cut to integers, which could wrap.
static enum_QvStatus stMakeCurve(const Laws& arguments, bool isDerivative, Law& out) {
  // The variable comes last, at index 1 for CURVE and 2 for DCURVE. For CURVE the order read below
  // is the variable's place, so it is null and must not be used.
  const int count = isDerivative ? 3 : 2;
  // The number has to be a constant node and the last argument a bare variable: CURVE(1+1,X) and
  // CURVE(1,2*X) are both refused.
  const auto number = stArgument<QvgLawDoubleConstant>(arguments, 0);
  const auto order = stArgument<QvgLawDoubleConstant>(arguments, 1);
  const auto variable = stArgument<QvgLawDoubleVariable>(arguments, count - 1);
  if (arguments.NbData() != count || !number || !variable || (isDerivative && !order))
    return QvReported(kStatusSevere);

  // CreateLaw has made sure that there is a helper before it comes here.
  const QvgLawStringHelper* helper = QvgLawStringHelperStatic::GetHelper();
  // Curve numbers start at 1, and fractions are cut off: 2.7 asks for curve 2. A NaN fails both
  // comparisons and ends as a missing curve.
  const bool isNumber = number->Value() >= 1.0 && number->Value() < 1e9;
  const QvCstPtr<QvgCurve> curve =
      isNumber ? helper->GetCurve(static_cast<unsigned int>(number->Value())) : nullptr;
  if (!curve) return QvReported(kStatusNullPointer);
  const double wanted = isDerivative ? order->Value() : 0.0;
  // Written as a negation so that NaN is refused as well. Values between -1 and 0 pass and are cut
  // to order 0.
  if (!(wanted > -1.0)) return QvReported(kStatusSevere);
  // The cap keeps the conversion in range: an order of 5000 is passed on as 1000.
  out = new QvgLawVector3dCurve(curve, variable,
                                static_cast<unsigned int>(std::min(wanted, 1000.0)));
  return kStatusOk;
}

// Reads the arguments by position, first all numbers and then the flags. The numbers may be any
// scalar laws.
static enum_QvStatus stMakeTransform(const Laws& arguments, Law& out) {
  QvPtr<QvgLawDouble> numbers[QvgLawTransform::kNumbers];
  bool flags[QvgLawTransform::kFlags];
  for (unsigned int i = 0; i < QvgLawTransform::kNumbers; ++i) {
    numbers[i] = stArgument<QvgLawDouble>(arguments, i);
    if (!numbers[i]) return QvReported(kStatusSevere);
  }
  for (unsigned int i = 0; i < QvgLawTransform::kFlags; ++i) {
    // A flag is read once, while the node is made, so it has to be TRUE or FALSE itself; a
    // comparison such as X>0 is refused.
    const auto flag = stArgument<QvgLawBoolConstant>(arguments, QvgLawTransform::kNumbers + i);
    if (!flag) return QvReported(kStatusSevere);
    flags[i] = flag->GetValue();
  }
  out = new QvgLawTransformVariable(numbers, flags);
  return kStatusOk;
}

// Serves TRANS and ROTATE, which differ only in rotateOnly. The transform comes first, then the
// vector.
static enum_QvStatus stMakeTransformed(const Laws& arguments, bool rotateOnly, Law& out) {
  const auto transform = stArgument<QvgLawTransform>(arguments, 0);
  const auto vector = stArgument<QvgLawVector3d>(arguments, 1);
  if (!transform || !vector) return QvReported(kStatusSevere);
  out = new QvgLawVector3dTransfFunction(transform, vector, rotateOnly);
  return kStatusOk;
}

static enum_QvStatus stMakeIfElse(const Laws& arguments, bool hasElse, Law& out) {
  const auto condition = stArgument<QvgLawBool>(arguments, 0);
  const auto vector = stArgument<QvgLawVector3d>(arguments, 1);
  // Stays null for IF, and the node is given that null. For IFELSE a null means a missing argument
  // or one that is no vector, and is refused.
  const auto other = hasElse ? stArgument<QvgLawVector3d>(arguments, 2) : nullptr;
  if (!condition || !vector || (hasElse && !other)) return QvReported(kStatusSevere);
  out = new QvgLawVector3dIfElse(condition, vector, other);
  return kStatusOk;
}

// The flags tell BuildCall how to go on. With complete the node already has its arguments and
// skips the type check and SetInLaws; with symmetric two types may come in either order. compose
// stays false for all names here.
enum_QvStatus QvgLaw::CreateLaw(const char* name, Laws& arguments, Law& out, bool& complete,
                                bool& symmetric, bool& compose) {
  // Asked for every name, not just for curves, so no law can be made through here before a helper
  // is set.
  if (!QvgLawStringHelperStatic::GetHelper()) return QvReported(kStatusNullPointer);
  out = nullptr;
  complete = symmetric = compose = false;

  // Nodes that take any arguments of their kinds; the parser hands them over.
  static const struct {
    const char* name;
    Law (*make)();
  } nodes[] = {{"VEC", stMake<QvgLawVector3dCoords>},
               {"SIN", stMake<QvgLawDoubleSin>},
               {"COS", stMake<QvgLawDoubleCos>},
               {"TAN", stMake<QvgLawDoubleTan>},
               {"LN", stMake<QvgLawDoubleLn>},
               {"POW", stMake<QvgLawDoublePow>},
               {"ADD", stMake<QvgLawVector3dAdd>},
               {"SUBST", stMake<QvgLawVector3dSubst>},
               {"CROSS", stMake<QvgLawVector3dCross>},
               {"DOT", stMake<QvgLawVector3dDot>},
               {"MULT", stMake<QvgLawVector3dDoubleMult>},
               {"==", stMake<QvgLawBoolDoubleEqual>},
               {"!=", stMake<QvgLawBoolDoubleDiff>},
               {"<", stMake<QvgLawBoolDoubleLT>},
               {">", stMake<QvgLawBoolDoubleGT>},
               {"<=", stMake<QvgLawBoolDoubleLET>},
               {">=", stMake<QvgLawBoolDoubleGET>},
               {"&&", stMake<QvgLawBoolAnd>},
               {"||", stMake<QvgLawBoolOr>}};
  // The name must not be null, since a string_view measures its length here.
  const std::string_view wanted = name;
  for (const auto& node : nodes) {
    if (wanted != node.name) continue;
    out = node.make();
    symmetric = wanted == "MULT";
    return kStatusOk;
  }
  // The size test keeps out an empty name, which strchr would otherwise match by its closing zero.
  if (wanted.size() == 1 && std::strchr("-+*/", name[0])) {
    QV_RETURN_IF_FAILED(stMakeOperator(name[0], arguments, out, symmetric));
    // Without a node the code runs on, matches no name below and returns kStatusOk with a null
    // law. An unknown name ends the same way, and BuildCall turns both into an error.
    if (out) return kStatusOk;
  }

  // Nodes that are made with their arguments.
  complete = true;
  enum_QvStatus status = kStatusOk;
  if (wanted == "CURVE" || wanted == "DCURVE")
    status = stMakeCurve(arguments, /*isDerivative=*/wanted == "DCURVE", out);
  if (wanted == "TRANSFORM") status = stMakeTransform(arguments, out);
  if (wanted == "TRANS" || wanted == "ROTATE")
    status = stMakeTransformed(arguments, /*rotateOnly=*/wanted == "ROTATE", out);
  if (wanted == "IF" || wanted == "IFELSE")
    status = stMakeIfElse(arguments, /*hasElse=*/wanted == "IFELSE", out);
  return QvReported(status);
}
