#pragma once

#include <array>

#include "geometry/laws/QvgLawDouble.h"

/// A law whose value is a transform of vectors: thirteen numbers and three flags.
///
///     0 to 8     the images of the x, y and z axes, one after the other
///     9 to 11    a translation
///     12         a scale
///
/// The second flag reverses the image of the z axis.  The others mean nothing here.
class QvgLawTransform : public QvKind<QvgLawTransform, QvgLaw, kTypeLawTransform> {
 public:
  static constexpr EQvgLawValue kYields = kLawTransform;
  static constexpr unsigned int kNumbers = 13;
  static constexpr unsigned int kFlags = 3;

  EQvgLawValue OutVariableType() const override { return kYields; }
  virtual enum_QvStatus Eval(QvgLawList& variables, double* values, bool* flags) const = 0;
  /// A copy, which the caller may still change.
  virtual enum_QvStatus Copy(QvgLawTransform*& out) const = 0;
  virtual enum_QvStatus RemoveTranslation() = 0;
};

/// The identity, or any numbers.
class QvgLawTransformConstant
    : public QvgLawKind<QvgLawTransformConstant, QvgLawTransform, kTypeLawTransformConstant> {
 public:
  QvgLawTransformConstant() = default;
  QvgLawTransformConstant(const double* values, const bool* flags);
  double* Double() { return m_values.data(); }
  bool* Bool() { return m_flags.data(); }

  // See QvgLaw and QvgLawTransform.
  unsigned int NbInVariables() const override { return kNumbers; }
  const EQvgLawValue* InVariablesType() const override;
  enum_QvStatus Eval(QvgLawList& variables, double* values, bool* flags) const override;
  enum_QvStatus Copy(QvgLawTransform*& out) const override;
  enum_QvStatus RemoveTranslation() override;
  /// All 0.  The third flag alone stays.
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override;
  void Printf(unsigned int* column) const override;

 private:
  std::array<double, kNumbers> m_values = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1};
  std::array<bool, kFlags> m_flags = {};
};

/// A law for each number.
class QvgLawTransformVariable
    : public QvgLawKind<QvgLawTransformVariable, QvgLawTransform, kTypeLawTransformVariable> {
 public:
  QvgLawTransformVariable() = default;
  QvgLawTransformVariable(const QvPtr<QvgLawDouble>* laws, const bool* flags);
  QvPtr<QvgLawDouble>* Double() { return m_laws.data(); }
  const QvPtr<QvgLawDouble>* Double() const { return m_laws.data(); }
  bool* Bool() { return m_flags.data(); }

  // See QvgLaw and QvgLawTransform.
  unsigned int NbInVariables() const override { return kNumbers; }
  const EQvgLawValue* InVariablesType() const override;
  enum_QvStatus SetInLaws(QvgLawList& laws) override;
  enum_QvStatus GetInLaws(QvgLawList& laws) const override;
  enum_QvStatus GetGeometry(QvTArray<const QvgGeometry*>& geometry) const override;
  enum_QvStatus Eval(QvgLawList& variables, double* values, bool* flags) const override;
  enum_QvStatus Copy(QvgLawTransform*& out) const override;
  enum_QvStatus RemoveTranslation() override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override;
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override;
  void Printf(unsigned int* column) const override;

 private:
  void CountNodes();

  std::array<QvPtr<QvgLawDouble>, kNumbers> m_laws;
  std::array<bool, kFlags> m_flags = {};
};
