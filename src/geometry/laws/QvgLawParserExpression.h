/*
 * Gives the law parser its nodes and its vocabulary. Leaves hold a word or a value, lists group
 * what stands together, and function and operator nodes tie a definition to its operands, so that
 * one definition can serve many nodes. Definitions are looked up by name through
 * QvgFindLawDefinition; that of a constant holds the value node whose MakeLaw gives a law. As all
 * of them derive from QvgLawParserExpression, one list type can hold words, groups and finished
 * nodes side by side.
 */
#pragma once

#include <string>

#include "geometry/laws/QvgLaw.h"

// A law text while it is parsed: first as words and numbers, then in lists, and in the end as a
// tree.

using QvgLawParserExpressions = QvChainedList<QvPtr<class QvgLawParserExpression>>;

/// Any part of a text, with the law that was made of it.
class QvgLawParserExpression
    : public QvKindRoot<QvgLawParserExpression, QvgCountedObjectWithType,
                        kTypeLawParserExpression> {
 public:
  /// Empty until the law is built.  What stands in the text twice is one object, and one law.
  QvPtr<QvgLaw>& Law() { return m_law; }
  /// Prints the text on the standard output; `column` grows with it, where given.
  virtual void Printf(unsigned int* column) const = 0;

 private:
  QvPtr<QvgLaw> m_law;
};

/// A name, an operator, a bracket or a comma.
class QvgLawParserToken
    : public QvKind<QvgLawParserToken, QvgLawParserExpression, kTypeLawParserToken> {
 public:
  // A string can't be built from null, so null is kept as a flag beside an empty text, and
  // String() gives it back as null.
  explicit QvgLawParserToken(const char* text) : m_isNull(!text), m_text(text ? text : "") {}
  const char* String() const { return m_isNull ? nullptr : m_text.c_str(); }
  // A null token matches no text, not even an empty one.
  bool Is(const char* text) const { return !m_isNull && m_text == text; }
  // Null and the empty text are different tokens, although both print as nothing.
  bool operator==(const QvgLawParserToken& other) const {
    return m_isNull == other.m_isNull && m_text == other.m_text;
  }
  void Printf(unsigned int* column) const override { QvgPrintLawText(m_text.c_str(), column); }

 private:
  bool m_isNull;
  std::string m_text;
};

// A value as a leaf of the tree. Comparing casts the other constant to the own kind first, which
// fails for the other kind: the number 1 doesn't equal TRUE.
class QvgLawParserConstant
    : public QvKind<QvgLawParserConstant, QvgLawParserExpression, kTypeLawParserConstant> {
 public:
  /// Whether both are of one kind and have the same value.
  virtual bool operator==(const QvgLawParserConstant& other) const = 0;
  /// A new law of that value.
  virtual QvPtr<QvgLaw> MakeLaw() const = 0;
  // Prints nothing unless overridden, as the number and truth constants below do.
  void Printf(unsigned int*) const override {}
};

class QvgLawParserDoubleConstant
    : public QvKind<QvgLawParserDoubleConstant, QvgLawParserConstant,
                    kTypeLawParserDoubleConstant> {
 public:
  explicit QvgLawParserDoubleConstant(double value) : m_value(value) {}
  double Value() const { return m_value; }
  bool operator==(const QvgLawParserConstant& other) const override;
  QvPtr<QvgLaw> MakeLaw() const override;
  void Printf(unsigned int* column) const override;

 private:
  double m_value;
};

class QvgLawParserBoolConstant
    : public QvKind<QvgLawParserBoolConstant, QvgLawParserConstant, kTypeLawParserBoolConstant> {
 public:
  explicit QvgLawParserBoolConstant(bool value) : m_value(value) {}
  bool Value() const { return m_value; }
  bool operator==(const QvgLawParserConstant& other) const override;
  QvPtr<QvgLaw> MakeLaw() const override;
  // The same two words that QvgLawStringHelper::GetSymbol has for a truth constant.
  void Printf(unsigned int* column) const override {
    QvgPrintLawText(m_value ? "TRUE" : "FALSE", column);
  }

 private:
  bool m_value;
};

/// What stands between brackets, argument by argument; or without brackets, the parts of one
/// argument.
class QvgLawParserList
    : public QvKind<QvgLawParserList, QvgLawParserExpression, kTypeLawParserList> {
 public:
  explicit QvgLawParserList(bool brackets) : m_brackets(brackets) {}
  bool Brackets() const { return m_brackets; }
  QvgLawParserExpressions& Expressions() { return m_expressions; }
  void Add(const QvPtr<QvgLawParserExpression>& expression) { m_expressions.Add(expression); }
  void Printf(unsigned int* column) const override;

 private:
  // Decides the printing as well: without brackets the parts follow each other with no comma and
  // no new line.
  bool m_brackets;
  QvgLawParserExpressions m_expressions;
};

/// The first definition of a name, or null.
template <class Definition>
Definition* QvgFindLawDefinition(const QvChainedList<QvPtr<Definition>>& list, const char* name) {
  // Upper and lower case differ here. Neither `name` nor the symbol of a listed definition may be
  // null, which strcmp doesn't take. An empty list gives null.
  for (const QvNextNode<QvPtr<Definition>>* node = list.First(); node; node = node->next)
    if (!std::strcmp(node->value->Symbol(), name)) return node->value;
  return nullptr;
}

// What a parser knows of the language.  Names are not copied: they outlive their definitions.

class QvgLawParserFunctionDefinition
    : public QvKind<QvgLawParserFunctionDefinition, QvgLawParserExpression,
                    kTypeLawParserFunctionDefinition> {
 public:
  QvgLawParserFunctionDefinition() = default;
  /// -1 stands for any number of arguments.
  QvgLawParserFunctionDefinition(const char* symbol, int nbArguments)
      : m_symbol(symbol), m_nbArguments(nbArguments) {}
  const char* Symbol() const { return m_symbol; }
  int NbArguments() const { return m_nbArguments; }
  static QvgLawParserFunctionDefinition* Find(
      const QvChainedList<QvPtr<QvgLawParserFunctionDefinition>>& list, const char* name) {
    return QvgFindLawDefinition(list, name);
  }
  void Printf(unsigned int* column) const override { QvgPrintLawText(m_symbol, column); }

 private:
  // Null after the default constructor; a definition in that state must not be in a list that is
  // searched.
  const char* m_symbol = nullptr;
  int m_nbArguments = 0;
};

// A unary operator stands before its operand, as its node prints it. One symbol may need a
// definition of each type: "-" is both the opposite and the difference.
enum EOperatorDefinitionType { kUnaryOperator = 0, kBinaryOperator = 1 };

// An operator of the language. Associativity settles what equal priorities leave open: 8-3-2 is
// (8-3)-2 = 3 when grouped from the left, but 8-(3-2) = 7 from the right. The two flags are
// independent, so an operator can have both, one or neither.
class QvgLawParserOperatorDefinition
    : public QvKind<QvgLawParserOperatorDefinition, QvgLawParserExpression,
                    kTypeLawParserOperatorDefinition> {
 public:
  QvgLawParserOperatorDefinition() = default;
  /// A higher priority binds tighter.
  QvgLawParserOperatorDefinition(const char* symbol, EOperatorDefinitionType type,
                                 unsigned int priority, bool leftAssociative,
                                 bool rightAssociative)
      : m_symbol(symbol), m_type(type), m_priority(priority), m_leftAssociative(leftAssociative),
        m_rightAssociative(rightAssociative) {}
  const char* Symbol() const { return m_symbol; }
  EOperatorDefinitionType Type() const { return m_type; }
  unsigned int Priority() const { return m_priority; }
  bool LeftAssociative() const { return m_leftAssociative; }
  bool RigthAssociative() const { return m_rightAssociative; }
  // Gives the first in the list, whatever its type. For a symbol with a unary and a binary
  // definition, a caller that needs a certain one has to check Type() and look further itself.
  static QvgLawParserOperatorDefinition* Find(
      const QvChainedList<QvPtr<QvgLawParserOperatorDefinition>>& list, const char* name) {
    return QvgFindLawDefinition(list, name);
  }
  void Printf(unsigned int* column) const override { QvgPrintLawText(m_symbol, column); }

 private:
  const char* m_symbol = nullptr;
  EOperatorDefinitionType m_type = kUnaryOperator;
  unsigned int m_priority = 0;
  bool m_leftAssociative = false;
  bool m_rightAssociative = false;
};

/// A named constant.  It keeps its law from one text to the next.
class QvgLawParserConstantDefinition
    : public QvKind<QvgLawParserConstantDefinition, QvgLawParserExpression,
                    kTypeLawParserConstantDefinition> {
 public:
  QvgLawParserConstantDefinition() = default;
  // The type of `value` picks the kind of constant. An int converts to bool and to double equally
  // well, so it doesn't compile: write 2.0, not 2.
  QvgLawParserConstantDefinition(const char* symbol, const bool& value)
      : m_symbol(symbol), m_constant(new QvgLawParserBoolConstant(value)) {}
  QvgLawParserConstantDefinition(const char* symbol, const double& value)
      : m_symbol(symbol), m_constant(new QvgLawParserDoubleConstant(value)) {}
  const char* Symbol() const { return m_symbol; }
  // Const, which is enough to compare the constant or to make a law of it. Null if the definition
  // was made by the default constructor.
  const QvCstPtr<QvgLawParserConstant>& GetLawParserConstant() const { return m_constant; }
  static QvgLawParserConstantDefinition* Find(
      const QvChainedList<QvPtr<QvgLawParserConstantDefinition>>& list, const char* name) {
    return QvgFindLawDefinition(list, name);
  }
  void Printf(unsigned int* column) const override { QvgPrintLawText(m_symbol, column); }

 private:
  const char* m_symbol = nullptr;
  QvCstPtr<QvgLawParserConstant> m_constant;
};

// What the passes make of names and operators, with their arguments.

class QvgLawParserFunction
    : public QvKind<QvgLawParserFunction, QvgLawParserExpression, kTypeLawParserFunction> {
 public:
  // The number of arguments isn't compared with NbArguments() here. Both pointers must be set,
  // since Printf goes through them.
  QvgLawParserFunction(const QvPtr<QvgLawParserFunctionDefinition>& definition,
                       const QvPtr<QvgLawParserList>& arguments)
      : m_definition(definition), m_arguments(arguments) {}
  QvPtr<QvgLawParserFunctionDefinition> Definition() const { return m_definition; }
  QvPtr<QvgLawParserList> Arguments() const { return m_arguments; }
  void Printf(unsigned int* column) const override;

 private:
  QvPtr<QvgLawParserFunctionDefinition> m_definition;
  QvPtr<QvgLawParserList> m_arguments;
};

// An operator with the one operand behind it. The constructor doesn't check that the definition is
// a unary one; whoever makes the node has to pick it.
class QvgLawParserUnaryOperator
    : public QvKind<QvgLawParserUnaryOperator, QvgLawParserExpression,
                    kTypeLawParserUnaryOperator> {
 public:
  QvgLawParserUnaryOperator(const QvPtr<QvgLawParserOperatorDefinition>& definition,
                            const QvPtr<QvgLawParserExpression>& operand)
      : m_definition(definition), m_operand(operand) {}
  QvPtr<QvgLawParserOperatorDefinition> Definition() const { return m_definition; }
  QvPtr<QvgLawParserExpression> Expression() const { return m_operand; }
  void Printf(unsigned int* column) const override;

 private:
  QvPtr<QvgLawParserOperatorDefinition> m_definition;
  QvPtr<QvgLawParserExpression> m_operand;
};

// An operator between two operands. The nesting carries the grouping: with * of higher priority
// than +, 1+2*3 is a + node whose right side is the * node. The sides must not be swapped, as 8-3
// isn't 3-8.
class QvgLawParserBinaryOperator
    : public QvKind<QvgLawParserBinaryOperator, QvgLawParserExpression,
                    kTypeLawParserBinaryOperator> {
 public:
  QvgLawParserBinaryOperator(const QvPtr<QvgLawParserOperatorDefinition>& definition,
                             const QvPtr<QvgLawParserExpression>& left,
                             const QvPtr<QvgLawParserExpression>& right)
      : m_definition(definition), m_left(left), m_right(right) {}
  QvPtr<QvgLawParserOperatorDefinition> Definition() const { return m_definition; }
  QvPtr<QvgLawParserExpression> Expression1() const { return m_left; }
  QvPtr<QvgLawParserExpression> Expression2() const { return m_right; }
  void Printf(unsigned int* column) const override;

 private:
  QvPtr<QvgLawParserOperatorDefinition> m_definition;
  QvPtr<QvgLawParserExpression> m_left;
  QvPtr<QvgLawParserExpression> m_right;
};
