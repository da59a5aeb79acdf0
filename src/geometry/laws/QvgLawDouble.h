#pragma once

#include <string>

#include "geometry/laws/QvgLaw.h"

/// A law whose value is a number.
class QvgLawDouble : public QvKind<QvgLawDouble, QvgLaw, kTypeLawDouble> {
 public:
  static constexpr EQvgLawValue kYields = kLawScalar;

  EQvgLawValue OutVariableType() const override { return kYields; }
  /// Fails with -1 where the law has a variable that is not among `variables`.
  virtual enum_QvStatus Eval(QvgLawList& variables, double& out) const = 0;
  enum_QvStatus Evaluate(QvgLawList& variables, double* out) const override;
};

class QvgLawDoubleConstant
    : public QvgLawKind<QvgLawDoubleConstant, QvgLawDouble, kTypeLawDoubleConstant> {
 public:
  explicit QvgLawDoubleConstant(double value = 0.0) : m_value(value) {}
  double Value() const { return m_value; }

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList& variables, double& out) const override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override;
  void Printf(unsigned int* column) const override;

 private:
  double m_value;
};

/// A name, and the value that it has while a law is evaluated.  Two variables of one name are
/// different ones.
class QvgLawDoubleVariable
    : public QvgLawKind<QvgLawDoubleVariable, QvgLawDouble, kTypeLawDoubleVariable> {
 public:
  QvgLawDoubleVariable() = default;
  QvgLawDoubleVariable(double value, const char* identifier) : m_value(value) {
    SetIdentifier(identifier);
  }

  double GetValue() const { return m_value; }
  void SetValue(double value) { m_value = value; }
  /// Null for a variable without a name.
  const char* GetIdentifier() const { return m_hasIdentifier ? m_identifier.c_str() : nullptr; }
  void SetIdentifier(const char* identifier);

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList& variables, double& out) const override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  /// The variable itself, so that repeated factors are still one node.
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override;
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override;
  void Printf(unsigned int* column) const override;

 private:
  double m_value = 0.0;
  bool m_hasIdentifier = false;
  std::string m_identifier;
};
