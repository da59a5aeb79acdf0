/*
 * Yields true or false from constants, from two conditions joined by and or or, and from two
 * numbers compared. A shared template evaluates both inputs, hands their values to the Apply of
 * the concrete class, and writes or prints the node with the symbol of its type. The two classes
 * between differ in the kind of input: conditions for the connectives, numbers for the
 * comparisons. Both inputs have to be set before a node is evaluated or printed.
 */
#pragma once

#include <string>

#include "geometry/laws/QvgLawDouble.h"

/// A law that is true or false.  It has no derivative.
class QvgLawBool : public QvKind<QvgLawBool, QvgLaw, kTypeLawBool> {
 public:
  static constexpr EQvgLawValue kYields = kLawBool;

  EQvgLawValue OutVariableType() const override { return kYields; }
  // The way to read a condition: Evaluate is not overridden here and so still answers
  // kStatusSevere.
  virtual enum_QvStatus Eval(QvgLawList& variables, bool& out) const = 0;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>&, QvPtr<QvgLaw>&) const override {
    return kStatusSevere;
  }
};

class QvgLawBoolConstant : public QvgLawKind<QvgLawBoolConstant, QvgLawBool, kTypeLawBoolConstant> {
 public:
  explicit QvgLawBoolConstant(bool value = false) : m_value(value) {}
  bool GetValue() const { return m_value; }
  void SetValue(bool value) { m_value = value; }

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList&, bool& out) const override {
    out = m_value;
    return kStatusOk;
  }
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override {
    // The flag picks the second keyword of the type, so true is written with the first and false
    // with the second.
    return text.AddSymbol(GetType(), !m_value);
  }
  void Printf(unsigned int* column) const override {
    QvgPrintLawText(m_value ? "<TRUE>" : "<FALSE>", column);
  }

 private:
  bool m_value;
};

/// What connectives and comparisons share.  Both inputs are always evaluated.
template <class Input, class Value>
class QvgLawBoolOf : public QvgLawOf<QvgLawBool, Input, Input> {
 public:
  using QvgLawOf<QvgLawBool, Input, Input>::QvgLawOf;

  enum_QvStatus Eval(QvgLawList& variables, bool& out) const override {
    Value a = {};
    Value b = {};
    // A failure of either input leaves `out` as it was. There is no short cut: an Or whose first
    // input is true still fails when its second cannot be evaluated.
    QV_RETURN_IF_FAILED(this->Law1()->Eval(variables, a));
    QV_RETURN_IF_FAILED(this->Law2()->Eval(variables, b));
    out = Apply(a, b);
    return kStatusOk;
  }
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override {
    // Two constant inputs are not folded into a QvgLawBoolConstant: 1 < 2 stays a comparison.
    // `out` is null when neither input has a simpler form.
    return this->SimplifyInputsAlone(out);
  }
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override {
    return this->WriteOperator(text);
  }
  void Printf(unsigned int* column) const override {
    // Infix and without brackets, unlike the text of CreateString, so this form does not show how
    // conditions are nested.
    this->Law1()->Printf(column);
    const std::string symbol = QvgLawStringHelper::GetSymbol(this->GetType());
    QvgPrintLawText((" " + symbol + " ").c_str(), column);
    this->Law2()->Printf(column);
  }

 protected:
  virtual bool Apply(Value a, Value b) const = 0;
};

class QvgLawBoolBinaryFunction
    : public QvKind<QvgLawBoolBinaryFunction, QvgLawBoolOf<QvgLawBool, bool>,
                    kTypeLawBoolBinaryFunction> {
 public:
  using QvKind::QvKind;
};

/// Compares two numbers, without a tolerance.
class QvgLawBoolBinaryDoubleFunction
    : public QvKind<QvgLawBoolBinaryDoubleFunction, QvgLawBoolOf<QvgLawDouble, double>,
                    kTypeLawBoolBinaryDoubleFunction> {
 public:
  using QvKind::QvKind;
};

class QvgLawBoolAnd : public QvgLawKind<QvgLawBoolAnd, QvgLawBoolBinaryFunction, kTypeLawBoolAnd> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  bool Apply(bool a, bool b) const override { return a && b; }
};

class QvgLawBoolOr : public QvgLawKind<QvgLawBoolOr, QvgLawBoolBinaryFunction, kTypeLawBoolOr> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  bool Apply(bool a, bool b) const override { return a || b; }
};

class QvgLawBoolDoubleEqual
    : public QvgLawKind<QvgLawBoolDoubleEqual, QvgLawBoolBinaryDoubleFunction,
                        kTypeLawBoolDoubleEqual> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  // Exact, so 0.1 + 0.2 is not equal to 0.3; a NaN equals nothing, itself included.
  bool Apply(double a, double b) const override { return a == b; }
};

class QvgLawBoolDoubleDiff
    : public QvgLawKind<QvgLawBoolDoubleDiff, QvgLawBoolBinaryDoubleFunction,
                        kTypeLawBoolDoubleDiff> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  // The opposite of QvgLawBoolDoubleEqual in each case, so it is true as soon as one side is NaN.
  bool Apply(double a, double b) const override { return a != b; }
};

class QvgLawBoolDoubleLT
    : public QvgLawKind<QvgLawBoolDoubleLT, QvgLawBoolBinaryDoubleFunction, kTypeLawBoolDoubleLT> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  bool Apply(double a, double b) const override { return a < b; }
};

class QvgLawBoolDoubleGT
    : public QvgLawKind<QvgLawBoolDoubleGT, QvgLawBoolBinaryDoubleFunction, kTypeLawBoolDoubleGT> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  bool Apply(double a, double b) const override { return a > b; }
};

class QvgLawBoolDoubleLET
    : public QvgLawKind<QvgLawBoolDoubleLET, QvgLawBoolBinaryDoubleFunction,
                        kTypeLawBoolDoubleLET> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  // False with a NaN on either side, like the other order comparisons, so it is not simply the
  // negation of a > b.
  bool Apply(double a, double b) const override { return a <= b; }
};

class QvgLawBoolDoubleGET
    : public QvgLawKind<QvgLawBoolDoubleGET, QvgLawBoolBinaryDoubleFunction,
                        kTypeLawBoolDoubleGET> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  bool Apply(double a, double b) const override { return a >= b; }
};
