#pragma once

#include "geometry/laws/QvgLawBool.h"
#include "geometry/laws/QvgLawTransform.h"
#include "geometry/laws/QvgLawVector3d.h"

// Vectors that depend on a value of another kind.

/// One vector where the condition holds, and another one, if any, where it does not: without one
/// there is no value.
class QvgLawVector3dIfElse
    : public QvgLawKind<QvgLawVector3dIfElse,
                        QvgLawOf<QvgLawVector3d, QvgLawBool, QvgLawVector3d, QvgLawVector3d>,
                        kTypeLawVector3dIfElse> {
 public:
  using QvgLawKind::QvgLawKind;
  const QvPtr<QvgLawVector3d>& ElseLaw() const { return std::get<2>(m_laws); }

  // See QvgLaw.  Two inputs, or three with another vector.
  enum_QvStatus SetInLaws(QvgLawList& laws) override;
  enum_QvStatus GetInLaws(QvgLawList& laws) const override;
  enum_QvStatus Eval(QvgLawList& variables, QvgVector3d& out) const override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  /// Keeps both, also where the condition is always the same.
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override {
    return SimplifyInputsAlone(out);
  }
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override;
  void Printf(unsigned int* column) const override;
};

/// A vector, transformed; or turned alone, without scale and translation.
class QvgLawVector3dTransfFunction
    : public QvgLawKind<QvgLawVector3dTransfFunction,
                        QvgLawOf<QvgLawVector3d, QvgLawTransform, QvgLawVector3d>,
                        kTypeLawVector3dTransfFunction> {
 public:
  QvgLawVector3dTransfFunction() = default;
  QvgLawVector3dTransfFunction(const QvPtr<QvgLawTransform>& transform,
                               const QvPtr<QvgLawVector3d>& vector, bool rotateOnly)
      : QvgLawKind(transform, vector), m_rotateOnly(rotateOnly) {}

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList& variables, QvgVector3d& out) const override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override {
    return SimplifyInputsAlone(out);
  }
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override {
    return WriteFunction(text, m_rotateOnly);
  }
  void Printf(unsigned int* column) const override;

 private:
  bool m_rotateOnly = false;
};

/// A vector times a number.
class QvgLawVector3dDoubleMult
    : public QvgLawKind<QvgLawVector3dDoubleMult,
                        QvgLawOf<QvgLawVector3d, QvgLawVector3d, QvgLawDouble>,
                        kTypeLawVector3dDoubleMult> {
 public:
  using QvgLawKind::QvgLawKind;
  QvgLawVector3dDoubleMult(const QvPtr<QvgLawDouble>& factor, const QvPtr<QvgLawVector3d>& vector)
      : QvgLawKind(vector, factor) {}

  // See QvgLaw.
  /// In either order.
  enum_QvStatus SetInLaws(QvgLawList& laws) override;
  enum_QvStatus Eval(QvgLawList& variables, QvgVector3d& out) const override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override {
    return SimplifyInputsAlone(out);
  }
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override {
    return WriteFunction(text);
  }
  void Printf(unsigned int* column) const override {
    QvgPrintLawPair(*Law1(), *Law2(), "*", column);
  }
};
