/*
 * Compares constants, makes their laws and prints nodes. Printing walks down the tree: a function
 * or operator node prints its definition and hands the same column to its operands, so that the
 * column goes on counting across nested parts.
 */
#include "geometry/laws/QvgLawParserExpression.h"

#include <cstdio>

#include "geometry/laws/QvgLawBool.h"

// The values must match exactly, with no tolerance: 0.1 + 0.2 and 0.3 are two constants, and a NaN
// equals nothing.
bool QvgLawParserDoubleConstant::operator==(const QvgLawParserConstant& other) const {
  const auto* constant = QvCast<QvgLawParserDoubleConstant>(&other);
  return constant && constant->Value() == m_value;
}

bool QvgLawParserBoolConstant::operator==(const QvgLawParserConstant& other) const {
  const auto* constant = QvCast<QvgLawParserBoolConstant>(&other);
  return constant && constant->Value() == m_value;
}

QvPtr<QvgLaw> QvgLawParserDoubleConstant::MakeLaw() const {
  return new QvgLawDoubleConstant(m_value);
}

QvPtr<QvgLaw> QvgLawParserBoolConstant::MakeLaw() const { return new QvgLawBoolConstant(m_value); }

void QvgLawParserDoubleConstant::Printf(unsigned int* column) const {
  char text[32];
  std::snprintf(text, sizeof text, "%g", m_value);
  QvgPrintLawText(text, column);
}

// Each argument of a list in brackets stands in a line of its own, when the column is known.
void QvgLawParserList::Printf(unsigned int* column) const {
  if (m_brackets) QvgPrintLawText("(", column);
  // Read after the bracket is printed, so that later arguments stand under the first: from column
  // 3, SIN and the bracket lead to 7.
  const unsigned int start = column ? *column : 0;
  for (const QvNextNode<QvPtr<QvgLawParserExpression>>* node = m_expressions.First(); node;
       node = node->next) {
    if (m_brackets && column && node != m_expressions.First()) {
      QvgPrintLawLine(start);
      *column = start;
    }
    node->value->Printf(column);
    if (m_brackets && node->next) QvgPrintLawText(",", nullptr);
  }
  if (m_brackets) QvgPrintLawText(")", nullptr);
}

void QvgLawParserFunction::Printf(unsigned int* column) const {
  m_definition->Printf(column);
  m_arguments->Printf(column);
}

void QvgLawParserUnaryOperator::Printf(unsigned int* column) const {
  m_definition->Printf(column);
  m_operand->Printf(column);
}

// Adds no brackets of its own; they show only where a list with brackets is printed.
void QvgLawParserBinaryOperator::Printf(unsigned int* column) const {
  m_left->Printf(column);
  m_definition->Printf(column);
  m_right->Printf(column);
}
