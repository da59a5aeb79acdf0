/*
 * Turns the text of a formula into a tree of laws and collects its variables. Parse cuts the text
 * into elements, nests them by brackets and commas, then recognises functions, constants and
 * operators in that order, rewriting the lists in place. BuildLaw walks the resulting tree from
 * the leaves up and asks the law factory for a node per call. A law is kept on its expression, so
 * an element that stands in several places gives one shared law. The definitions have to be added
 * before a text is parsed.
 */
#include "geometry/laws/QvgLawParser.h"

#include <cstdio>
#include <cstdlib>

#include "foundation/QvLimits.h"
#include "foundation/QvPlainNumbers.h"
#include "geometry/laws/QvgLawDouble.h"

// Texts of any length come from files.  Each level of brackets or operators costs some hundred
// bytes of stack in each pass, and wherever the finished law is walked.
static const int kMaxElements = 10000;
// Bounds the recursion of BuildLaw, where lists count as levels too. Brackets have their own bound
// in BuildLists.
static const unsigned int kMaxDepth = 2000;
// A longer name is cut, not refused: 120 letters in a row become one name of 99 and another of 21.
static const std::size_t kLongestRun = 99;

using Expression = QvPtr<QvgLawParserExpression>;

enum_QvStatus QvgLawParser::AddFunctionDefinitions(QvgLawParserFunctionDefinition* definition) {
  m_functionDefinitions.Add(definition);
  return kStatusOk;
}

// The order of adding matters when a symbol is defined twice for the same type: stFindOperator
// takes the last binary definition, but the first unary one.
enum_QvStatus QvgLawParser::AddOperatorDefinitions(QvgLawParserOperatorDefinition* definition) {
  m_operatorDefinitions.Add(definition);
  return kStatusOk;
}

enum_QvStatus QvgLawParser::AddConstantDefinitions(QvgLawParserConstantDefinition* definition) {
  m_constantDefinitions.Add(definition);
  return kStatusOk;
}

// Variables are added to the list the caller passes in; what is already there stays.
enum_QvStatus QvgLawParser::BuildLaw(const char* text, QvPtr<QvgLaw>& law, QvgLawList& variables) {
  Expression parsed;
  QV_RETURN_IF_FAILED(Parse(text, parsed));
  return BuildLaw(parsed, law, variables);
}

enum_QvStatus QvgLawParser::Parse(const char* text, Expression& result) const {
  Tokens tokens;
  Numbers numbers;
  QvgLawParserExpressions elements;
  QV_RETURN_IF_FAILED(FindToken(text, tokens, numbers, elements));
  // The outermost list holds arguments, like the inside of brackets, though it is not marked as
  // brackets. A text such as X+1 is thus one argument that is itself a list of three parts.
  const QvPtr<QvgLawParserList> list = new QvgLawParserList(/*brackets=*/false);
  Position position(elements);
  QV_RETURN_IF_FAILED(BuildLists(position, list, 0));
  // Has to come before the operators are arranged: until then SIN and (X) are two neighbours with
  // nothing between them, and ArrangeOperators would keep only the last.
  QV_RETURN_IF_FAILED(IdentifyFunctions(*list, /*areArguments=*/true));
  IdentifyConstant(*list);
  QV_RETURN_IF_FAILED(IdentifyOperators(*list, /*areArguments=*/true));
  result = list;
  return kStatusOk;
}

// --- Words, numbers and operators ---------------------------------------------------------------

static bool stIsDigit(char c) { return c >= '0' && c <= '9'; }
// Plain ASCII letters only, whatever the current locale is.
static bool stIsLetter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
// Digits and underscores may continue a name but not begin one: X2 is one name, while 2X is the
// number 2 followed by the name X.
static bool stIsInName(char c) { return stIsLetter(c) || stIsDigit(c) || c == '_'; }
static bool stIsBracket(char c) { return c == '(' || c == ')'; }

// Called at a digit, so at least one character is used up and FindToken moves on. An exponent
// belongs to the number, as in 1e3, and a minus in front does not. The locale is passed in so that
// the decimal sign does not depend on the current one.
static double stReadNumber(const char*& text) {
  char* end = nullptr;
  const double value = strtod_l(text, &end, QvPlainNumbers::Locale());
  text = end;
  return value;
}

// A name; a bracket; or operators up to the next bracket or behind the next comma.
static std::string stReadRun(const char*& text) {
  std::string run;
  // The first character decides which kind of run this is, and the run ends where the kind
  // changes.
  const bool isName = stIsLetter(*text);
  while (*text && run.size() < kLongestRun && stIsInName(*text) == isName) {
    // Brackets stand alone: )*( gives three runs, because a bracket ends the run before it and
    // also its own.
    if (!run.empty() && stIsBracket(*text)) break;
    run += *text++;
    if (stIsBracket(run.back()) || run.back() == ',') break;
  }
  return run;
}

enum_QvStatus QvgLawParser::FindToken(const char* text, Tokens& tokens, Numbers& numbers,
                                      QvgLawParserExpressions& elements) const {
  // The text must not be null. Blanks are not skipped: the run " + " matches no operator at its
  // start and fails in SplitOperators.
  for (int count = 0; *text; ++count) {
    // A text of exactly 10000 runs still passes; one more is refused.
    if (count == kMaxElements) return QvReported(kStatusSevere);
    if (stIsDigit(*text)) {
      elements.Add(AddUnique<QvgLawParserConstant>(
          numbers, new QvgLawParserDoubleConstant(stReadNumber(text))));
      continue;
    }
    const std::string run = stReadRun(text);
    if (run.empty()) return QvReported(kStatusSevere);  // '_' begins nothing
    // Single signs are taken unchecked, which lets brackets and commas through although they are
    // no operators. Longer runs of signs have to consist of known operators.
    if (run.size() == 1 || stIsLetter(run[0])) {
      elements.Add(AddUnique<QvgLawParserToken>(tokens, new QvgLawParserToken(run.c_str())));
    } else {
      QV_RETURN_IF_FAILED(SplitOperators(run, tokens, elements));
    }
  }
  return kStatusOk;
}

// Takes the longest operator each time.
enum_QvStatus QvgLawParser::SplitOperators(const std::string& run, Tokens& tokens,
                                           QvgLawParserExpressions& elements) const {
  // Every round uses up at least one character or fails, so the loop ends. From <=- it takes <=
  // and then -; taking the shorter < first would leave = behind, which is no operator.
  for (std::size_t start = 0; start < run.size();) {
    std::string longest;
    for (auto* node = m_operatorDefinitions.First(); node; node = node->next) {
      const std::string symbol = node->value->Symbol();
      if (symbol.size() > longest.size() && run.compare(start, symbol.size(), symbol) == 0)
        longest = symbol;
    }
    if (longest.empty()) {
      std::printf("Operateur inconnu\n");
      return QvReported(kStatusSevere);
    }
    elements.Add(AddUnique<QvgLawParserToken>(tokens, new QvgLawParserToken(longest.c_str())));
    start += longest.size();
  }
  return kStatusOk;
}

// --- Brackets -----------------------------------------------------------------------------------

static bool stIsToken(const Expression& expression, const char* text) {
  const auto* token = QvCast<QvgLawParserToken>(expression.Value());
  return token && token->Is(text);
}

// An argument of one part is that part; one without any is left out.
static void stAddArgument(QvgLawParserList& list, QvPtr<QvgLawParserList>& argument) {
  const QvgLawParserExpressions& parts = argument->Expressions();
  if (parts.IsSingle()) {
    // In POW(X+1,2) the first argument stays a list of three parts, while the second becomes the
    // number itself.
    list.Add(parts.First()->value);
  } else if (!parts.IsEmpty()) {
    list.Add(argument);
  }
  // A new list is needed because the old one may now belong to the result; filling it further
  // would change the argument just added.
  argument = new QvgLawParserList(/*brackets=*/false);
}

// Up to the closing bracket, or to the end of the text where that is missing.
enum_QvStatus QvgLawParser::BuildLists(Position& position, const QvPtr<QvgLawParserList>& list,
                                       unsigned int depth) const {
  // Checked before anything is read, so the recursion stays bounded however many brackets the text
  // opens.
  if (depth > kMaxNesting) return QvReported(kStatusSevere);
  QvPtr<QvgLawParserList> argument = new QvgLawParserList(/*brackets=*/false);
  Expression element;
  // The position is shared by all levels. The closing bracket is used up here, so the level above
  // goes on right behind it.
  while (position.GetNext(element) && !stIsToken(element, ")")) {
    if (stIsToken(element, ",")) {
      stAddArgument(*list, argument);
    } else if (stIsToken(element, "(")) {
      // The mark records that the text had brackets here. IdentifyFunctions needs it to tell a
      // call from an argument that merely has several parts.
      const QvPtr<QvgLawParserList> inner = new QvgLawParserList(/*brackets=*/true);
      QV_RETURN_IF_FAILED(BuildLists(position, inner, depth + 1));
      argument->Add(inner);
    } else {
      argument->Add(element);
    }
  }
  stAddArgument(*list, argument);
  return kStatusOk;
}

// --- Functions and constants --------------------------------------------------------------------

// A name with a list in brackets behind it is a call, if it is no operator.  In POW(X,(X+1)) the
// two are arguments, and no call.
enum_QvStatus QvgLawParser::IdentifyFunctions(QvgLawParserList& list, bool areArguments) const {
  QvgLawParserExpressions result;
  for (auto* node = list.Expressions().First(); node; node = node->next) {
    const auto* token = QvCast<QvgLawParserToken>(node->value.Value());
    // The element behind is looked at only among the parts of one argument; neighbours in a list
    // of arguments were separated by a comma.
    const QvPtr<QvgLawParserList> behind =
        node->next && !areArguments ? QvCast<QvgLawParserList>(node->next->value.Value())
                                    : nullptr;
    const char* name = token && behind && behind->Brackets() ? token->String() : nullptr;
    // Without the operator test the minus in -(X+1) would be looked up as a function.
    if (name && !QvgLawParserOperatorDefinition::Find(m_operatorDefinitions, name)) {
      auto* definition = QvgLawParserFunctionDefinition::Find(m_functionDefinitions, name);
      if (!definition) std::printf("ERROR Unknown Function : %s\n", name);
      const int wanted = definition ? definition->NbArguments() : 0;
      // A count of -1 in the definition accepts any number of arguments. A name that is not
      // defined fails here, so X(2) is an error and not a product.
      if (!definition || (wanted != -1 && wanted != behind->Expressions().NbData()))
        return QvReported(kStatusSevere);
      result.Add(new QvgLawParserFunction(definition, behind));
      // Steps onto the argument list, which the function now holds. It is not added a second time,
      // but the recursion below still goes through it, so nested calls such as SIN(COS(X)) are
      // found.
      node = node->next;
    } else {
      result.Add(node->value);
    }
    // What is inside brackets are arguments; an unmarked list holds the parts of one argument.
    if (auto* inner = QvCast<QvgLawParserList>(node->value.Value()))
      QV_RETURN_IF_FAILED(IdentifyFunctions(*inner, inner->Brackets()));
  }
  // The list object stays the same and only its contents change, since functions and outer lists
  // already point to it.
  list.Expressions().Swap(result);
  return kStatusOk;
}

// The list below an element: brackets, the parts of an argument, or the arguments of a function.
static QvPtr<QvgLawParserList> stListBelow(const Expression& element) {
  // Null for elements with nothing below them. The passes after IdentifyFunctions use this,
  // because arguments then hang under the function and no longer beside it.
  const auto* function = QvCast<QvgLawParserFunction>(element.Value());
  return function ? function->Arguments()
                  : QvPtr<QvgLawParserList>(QvCast<QvgLawParserList>(element.Value()));
}

void QvgLawParser::IdentifyConstant(QvgLawParserList& list) const {
  for (auto* node = list.Expressions().First(); node; node = node->next) {
    if (const QvPtr<QvgLawParserList> below = stListBelow(node->value)) IdentifyConstant(*below);
    const auto* token = QvCast<QvgLawParserToken>(node->value.Value());
    QvgLawParserConstantDefinition* constant =
        token ? QvgLawParserConstantDefinition::Find(m_constantDefinitions, token->String())
              : nullptr;
    // Replaces the entry in this list and leaves the token as it is, since the same token may
    // stand in other places. BuildLaw later takes the constant out of the definition.
    if (constant) node->value = constant;
  }
}

// --- Operators ----------------------------------------------------------------------------------

// Operators stand between the parts of an argument, not between arguments.
enum_QvStatus QvgLawParser::IdentifyOperators(QvgLawParserList& list, bool areArguments) const {
  // Works from the inside out: when a list is arranged, each bracket and each function in it is
  // already a finished operand.
  for (auto* node = list.Expressions().First(); node; node = node->next)
    if (const QvPtr<QvgLawParserList> below = stListBelow(node->value))
      QV_RETURN_IF_FAILED(IdentifyOperators(*below, below->Brackets()));
  return areArguments ? kStatusOk : ArrangeOperators(list);
}

static QvPtr<QvgLawParserOperatorDefinition> stFindOperator(
    const QvChainedList<QvPtr<QvgLawParserOperatorDefinition>>& definitions,
    const Expression& element, EOperatorDefinitionType type) {
  // Stays null for anything that is no operator of this type, which ArrangeOperators takes as an
  // operand.
  QvPtr<QvgLawParserOperatorDefinition> found;
  for (auto* node = definitions.First(); node; node = node->next) {
    const bool isFirst = type == kBinaryOperator || !found;   // of binary ones the last counts
    if (node->value->Type() == type && isFirst && stIsToken(element, node->value->Symbol()))
      found = node->value;
  }
  return found;
}

// Takes the last two operands.
static bool stApply(const QvPtr<QvgLawParserOperatorDefinition>& definition,
                    QvStack<Expression>& operands) {
  Expression left;
  Expression right;
  // The right operand was pushed last and so comes off first. In X* the second Pop finds nothing,
  // and the expression is refused.
  if (!operands.Pop(right) || !operands.Pop(left)) return false;
  operands.Push(new QvgLawParserBinaryOperator(definition, left, right));
  return true;
}

// An operator waits until one comes that binds no tighter.  Of operands with nothing between them
// the last one stays.
enum_QvStatus QvgLawParser::ArrangeOperators(QvgLawParserList& list) const {
  QvStack<Expression> operands;
  QvStack<QvPtr<QvgLawParserOperatorDefinition>> waiting;
  // True at the start and behind each binary operator. This is what tells the minus in X*-2 from
  // the one in X-2.
  bool isOperandExpected = true;
  Expression element;
  for (Position at(list.Expressions()); at.GetNext(element);) {
    if (isOperandExpected) {
      if (const auto unary = stFindOperator(m_operatorDefinitions, element, kUnaryOperator)) {
        Expression operand;
        // The operand is the very next element, so -X+1 is (-X)+1. A sign at the end of the text
        // has none and fails.
        if (!at.GetNext(operand)) return QvReported(kStatusSevere);
        element = new QvgLawParserUnaryOperator(unary, operand);
      }
    }
    // An element just wrapped in a unary operator is no token any more, so it cannot match here
    // and goes to the operands.
    const auto binary = stFindOperator(m_operatorDefinitions, element, kBinaryOperator);
    isOperandExpected = binary;
    if (!binary) {
      operands.Push(element);
      continue;
    }
    // In X+2*X2-1 the + waits, and * with 6 against 5 waits above it. The - with 5 first applies *
    // and then +, and waits itself; the result is (X+(2*X2))-1.
    while (!waiting.IsEmpty()) {
      const unsigned int before = waiting.Top()->value->Priority();
      // With equal priorities a left-associative operator lets the earlier one go first, and a
      // right-associative one does not.
      const bool isFirst = (binary->LeftAssociative() && before >= binary->Priority()) ||
                           (binary->RigthAssociative() && before > binary->Priority());
      if (!isFirst) break;
      QvPtr<QvgLawParserOperatorDefinition> definition;
      waiting.Pop(definition);
      if (!stApply(definition, operands)) return QvReported(kStatusSevere);
    }
    waiting.Push(binary);
  }
  QvPtr<QvgLawParserOperatorDefinition> definition;
  // Those still waiting bind tighter towards the top, so taking them from the top keeps the
  // priorities.
  while (waiting.Pop(definition))
    if (!stApply(definition, operands)) return QvReported(kStatusSevere);

  // The parts are replaced by the one expression built from them, which is what BuildLaw expects
  // of a list.
  list.Expressions().RemoveAll();
  if (operands.Pop(element)) list.Add(element);
  return kStatusOk;
}

// --- The law ------------------------------------------------------------------------------------

namespace {

// Common form of functions and operators on the way to BuildCall. The symbol is borrowed from the
// definition, so the expression has to outlive it.
struct Call {
  const char* symbol = nullptr;
  QvgLawParserExpressions arguments;
};

}  // namespace

// The name and the arguments of a function or an operator.
static void stFillCall(const Expression& expression, Call& call) {
  if (const auto* function = QvCast<QvgLawParserFunction>(expression.Value())) {
    call.symbol = function->Definition()->Symbol();
    const QvPtr<QvgLawParserList> arguments = function->Arguments();
    for (auto* node = arguments->Expressions().First(); node; node = node->next)
      call.arguments.Add(node->value);
  } else if (const auto* unary = QvCast<QvgLawParserUnaryOperator>(expression.Value())) {
    call.symbol = unary->Definition()->Symbol();
    call.arguments.Add(unary->Expression());
  } else if (const auto* binary = QvCast<QvgLawParserBinaryOperator>(expression.Value())) {
    call.symbol = binary->Definition()->Symbol();
    // Left before right: the factory, the type check and SetInLaws all go by this order.
    call.arguments.Add(binary->Expression1());
    call.arguments.Add(binary->Expression2());
  }
}

enum_QvStatus QvgLawParser::BuildLaw(const Expression& expression, QvPtr<QvgLaw>& law,
                                     QvgLawList& variables) {
  return BuildLaw(expression, law, variables, 0);
}

enum_QvStatus QvgLawParser::BuildLaw(const Expression& expression, QvPtr<QvgLaw>& law,
                                     QvgLawList& variables, unsigned int depth) const {
  if (depth > kMaxDepth) return QvReported(kStatusSevere);
  // Made earlier, either at another place in the tree or by an earlier call. A second BuildLaw on
  // the same parsed expression returns the same law and adds no variables to the list.
  if (expression->Law()) {
    law = expression->Law();
    return kStatusOk;
  }
  if (auto* list = QvCast<QvgLawParserList>(expression.Value())) {
    // A list with one entry stands for that entry. Empty brackets, an empty text and a top level
    // such as X,X2 have no single entry and end in the error below.
    if (list->Expressions().IsSingle())
      return BuildLaw(list->Expressions().First()->value, law, variables, depth + 1);
    std::printf("Syntaxe Error");
    return QvReported(kStatusSevere);
  }

  // TRUE arrives as a definition that holds its constant, a number such as 2 as the constant
  // itself; both end in MakeLaw.
  const auto* named = QvCast<QvgLawParserConstantDefinition>(expression.Value());
  const QvgLawParserConstant* constant =
      named ? named->GetLawParserConstant().Value()
            : QvCast<QvgLawParserConstant>(static_cast<const QvgLawParserExpression*>(expression));
  if (constant) {
    law = constant->MakeLaw();
  } else if (const auto* token = QvCast<QvgLawParserToken>(expression.Value())) {
    // Any name that is neither function nor constant becomes a variable, with 0 until a value is
    // set. It is listed once per token, because later uses return the kept law above.
    law = new QvgLawDoubleVariable(0.0, token->String());
    variables.Add(law);
  } else {
    Call call;
    QvgLawList arguments;
    stFillCall(expression, call);
    // Arguments are built from left to right, so variables are listed as they first appear: X2+X
    // lists X2 first. QvgLawEvaluator puts them into its own order.
    for (auto* node = call.arguments.First(); node; node = node->next) {
      QvPtr<QvgLaw> argument;
      QV_RETURN_IF_FAILED(BuildLaw(node->value, argument, variables, depth + 1));
      arguments.Add(argument);
    }
    QV_RETURN_IF_FAILED(BuildCall(call.symbol, arguments, law));
  }
  // Kept only after success, so a failed expression is tried afresh next time.
  expression->Law() = law;
  return kStatusOk;
}

// The first argument, its variable replaced by the second one.
static enum_QvStatus stCompose(const QvgLawList& arguments, QvPtr<QvgLaw>& law) {
  // Errors are returned without QvReported, because BuildCall reports them after its message.
  if (arguments.NbData() != 2) return kStatusSevere;
  const QvPtr<QvgLaw>& outer = arguments.First()->value;
  QvgLawList variables;
  QV_RETURN_IF_FAILED(outer->FindVariables(variables));
  // With no variable there is nothing to replace, and the first argument is the result as it
  // stands. With more than one it would be unclear which is meant, so that is refused.
  law = outer;
  if (variables.IsEmpty()) return kStatusOk;
  if (!variables.IsSingle()) return kStatusSevere;
  // With sin(T) and X*X as arguments this asks for sin(X*X).
  return outer->ReplaceLaw(variables.First()->value, arguments.Last()->value, law);
}

// Whether the arguments are what the law takes; says so where they are not.
static bool stAreAccepted(const char* symbol, const QvgLaw& law, const QvgLawList& arguments,
                          bool isSymmetric) {
  const int given = arguments.NbData();
  const int wanted = static_cast<int>(law.NbInVariables());
  // Has to come before the types are compared, because the loop below reads one type for each
  // argument.
  if (given != wanted) {
    std::printf("%s function : bad number of arguments %d expected instead of %d\n", symbol, wanted,
                given);
    return false;
  }
  const EQvgLawValue* types = law.InVariablesType();
  // Either order will do here: for a node that takes a vector and a number, a number and a vector
  // pass too. One message covers both arguments, since it is not known which was meant for which
  // place.
  if (isSymmetric) {
    const EQvgLawValue first = given == 2 ? arguments.First()->value->OutVariableType() : kLawNone;
    const EQvgLawValue last = given == 2 ? arguments.Last()->value->OutVariableType() : kLawNone;
    if (given == 2 && ((first == types[0] && last == types[1]) ||
                       (first == types[1] && last == types[0])))
      return true;
    std::printf("%s function : bad type for argument \n", symbol);
    return false;
  }
  int i = 0;
  for (auto* node = arguments.First(); node; node = node->next, ++i) {
    if (node->value->OutVariableType() == types[i]) continue;
    std::printf("%s function : bad type for argument %d\n", symbol, i + 1);
    return false;
  }
  return true;
}

enum_QvStatus QvgLawParser::BuildCall(const char* symbol, QvgLawList& arguments,
                                      QvPtr<QvgLaw>& law) const {
  bool isComplete = false;
  bool isSymmetric = false;
  bool isComposed = false;
  // Cleared first, since a factory may fail before it touches the law; CreateLaw does so when
  // there is no helper.
  law = nullptr;
  // The factory is a replaceable function. Having none counts as a failure and gets the same
  // message.
  const enum_QvStatus made =
      m_lawFactory ? m_lawFactory(symbol, arguments, law, isComplete, isSymmetric, isComposed)
                   : kStatusNullPointer;
  if (QvFailed(made)) {
    std::printf("%s function : Error in law creation\n", symbol);
    return QvReported(made);
  }
  const enum_QvStatus composed = isComposed ? stCompose(arguments, law) : kStatusOk;
  // A factory may succeed and still have no node, as for the product of two vectors; that is an
  // error here.
  if (QvFailed(composed) || !law) {
    std::printf("%s function : Can not create law\n", symbol);
    return QvReported(QvFailed(composed) ? composed : kStatusSevere);
  }
  // Such laws already have their arguments, checked while they were made. Another SetInLaws is not
  // wanted for them.
  if (isComplete || isComposed) return kStatusOk;
  if (!stAreAccepted(symbol, *law, arguments, isSymmetric)) return QvReported(kStatusSevere);
  // For SIN(X) the factory gave an empty node; after the check for one number, X becomes its input
  // here.
  return arguments.IsEmpty() ? kStatusOk : law->SetInLaws(arguments);
}
