#pragma once

#include "geometry/laws/QvgLawParserExpression.h"

/// Turns a text into a law, and tells the variables that it names:
///
///     QvgLawParser parser(QvgLaw::CreateLaw);
///     QV_RETURN_IF_FAILED(QvgLaw::InitDefinitions(parser));
///     QvPtr<QvgLaw> law;
///     QvgLawList variables;
///     QV_RETURN_IF_FAILED(parser.BuildLaw("(SIN(X)*2)", law, variables));
///
/// The language is taught by definitions; nodes are made by the function that the parser was given.
/// Blanks belong to no text.  Some faults are forgiven: closing brackets that are missing, and of
/// parts with no operator between them the last one counts.  What it can't read fails with -1 and a
/// message on the standard output.
class QvgLawParser : public QvgCountedObject {
 public:
  /// See QvgLaw::CreateLaw.  With `compose`, the second argument replaces the variable of the
  /// first.
  using LawFactory = enum_QvStatus (*)(const char* symbol, QvgLawList& arguments,
                                       QvPtr<QvgLaw>& law, bool& complete, bool& symmetric,
                                       bool& compose);

  QvgLawParser() = default;
  explicit QvgLawParser(LawFactory factory) : m_lawFactory(factory) {}

  // Of two operators with one symbol, the order matters.
  enum_QvStatus AddFunctionDefinitions(QvgLawParserFunctionDefinition* definition);
  enum_QvStatus AddOperatorDefinitions(QvgLawParserOperatorDefinition* definition);
  enum_QvStatus AddConstantDefinitions(QvgLawParserConstantDefinition* definition);

  /// `variables` gains those of the text, in the order in which they are met.
  enum_QvStatus BuildLaw(const char* text, QvPtr<QvgLaw>& law, QvgLawList& variables);
  enum_QvStatus BuildLaw(const QvPtr<QvgLawParserExpression>& expression, QvPtr<QvgLaw>& law,
                         QvgLawList& variables);

  /// The text as a tree, in five passes.
  enum_QvStatus Parse(const char* text, QvPtr<QvgLawParserExpression>& result) const;

 private:
  using Tokens = QvChainedList<QvPtr<QvgLawParserToken>>;
  using Numbers = QvChainedList<QvPtr<QvgLawParserConstant>>;
  using Position = QvChainedListPosition<QvPtr<QvgLawParserExpression>>;

  enum_QvStatus FindToken(const char* text, Tokens& tokens, Numbers& numbers,
                          QvgLawParserExpressions& elements) const;
  enum_QvStatus SplitOperators(const std::string& run, Tokens& tokens,
                               QvgLawParserExpressions& elements) const;
  enum_QvStatus BuildLists(Position& position, const QvPtr<QvgLawParserList>& list,
                           unsigned int depth) const;
  enum_QvStatus IdentifyFunctions(QvgLawParserList& list, bool areArguments) const;
  void IdentifyConstant(QvgLawParserList& list) const;
  enum_QvStatus IdentifyOperators(QvgLawParserList& list, bool areArguments) const;
  enum_QvStatus ArrangeOperators(QvgLawParserList& list) const;

  enum_QvStatus BuildLaw(const QvPtr<QvgLawParserExpression>& expression, QvPtr<QvgLaw>& law,
                         QvgLawList& variables, unsigned int depth) const;
  enum_QvStatus BuildCall(const char* symbol, QvgLawList& arguments, QvPtr<QvgLaw>& law) const;

  QvChainedList<QvPtr<QvgLawParserFunctionDefinition>> m_functionDefinitions;
  QvChainedList<QvPtr<QvgLawParserOperatorDefinition>> m_operatorDefinitions;
  QvChainedList<QvPtr<QvgLawParserConstantDefinition>> m_constantDefinitions;
  LawFactory m_lawFactory = nullptr;
};
