#pragma once

#include "foundation/QvgVector.h"
#include "geometry/laws/QvgLawDouble.h"

/// A law whose value is a vector.
class QvgLawVector3d : public QvKind<QvgLawVector3d, QvgLaw, kTypeLawVector3d> {
 public:
  static constexpr EQvgLawValue kYields = kLawVector;

  EQvgLawValue OutVariableType() const override { return kYields; }
  /// Fails with -1 where the law has a variable that is not among `variables`.
  virtual enum_QvStatus Eval(QvgLawList& variables, QvgVector3d& out) const = 0;
  enum_QvStatus Evaluate(QvgLawList& variables, double* out) const override;
};

class QvgLawVector3dConstant
    : public QvgLawKind<QvgLawVector3dConstant, QvgLawVector3d, kTypeLawVector3dConstant> {
 public:
  explicit QvgLawVector3dConstant(const QvgVector3d& value = {}) : m_value(value) {}
  QvgLawVector3dConstant(const double& x, const double& y, const double& z) : m_value(x, y, z) {}
  const QvgVector3d& Value() const { return m_value; }

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList&, QvgVector3d& out) const override {
    out = m_value;
    return kStatusOk;
  }
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override;
  void Printf(unsigned int* column) const override;

 private:
  QvgVector3d m_value;
};

/// A vector of three numbers.
class QvgLawVector3dCoords
    : public QvgLawKind<QvgLawVector3dCoords,
                        QvgLawOf<QvgLawVector3d, QvgLawDouble, QvgLawDouble, QvgLawDouble>,
                        kTypeLawVector3dCoords> {
 public:
  using QvgLawKind::QvgLawKind;

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList& variables, QvgVector3d& out) const override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override;
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override {
    return WriteFunction(text);
  }
  void Printf(unsigned int* column) const override;
};

/// The point of a curve at the value of a variable, or a derivative there, up to the third.  The
/// curve goes on beyond its ends.
class QvgLawVector3dCurve
    : public QvgLawKind<QvgLawVector3dCurve, QvgLawOf<QvgLawVector3d, QvgLawDoubleVariable>,
                        kTypeLawVector3dCurve> {
 public:
  QvgLawVector3dCurve();
  QvgLawVector3dCurve(const QvCstPtr<QvgCurve>& curve,
                      const QvPtr<QvgLawDoubleVariable>& variable, unsigned int derivativeOrder);
  QvgLawVector3dCurve(const QvgLawVector3dCurve&);
  ~QvgLawVector3dCurve();

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList& variables, QvgVector3d& out) const override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override;
  enum_QvStatus GetGeometry(QvTArray<const QvgGeometry*>& geometry) const override;
  void Printf(unsigned int* column) const override;

 private:
  QvCstPtr<QvgCurve> m_curve;
  unsigned int m_derivativeOrder = 0;
};

/// A vector law with two limits, which change nothing of its value.  No text makes one, and it has
/// none.
class QvgLawVector3dDomain
    : public QvgLawKind<QvgLawVector3dDomain,
                        QvgLawOf<QvgLawVector3d, QvgLawVector3d, QvgLawDouble, QvgLawDouble>,
                        kTypeLawVector3dDomain> {
 public:
  using QvgLawKind::QvgLawKind;
  enum_QvStatus EvalLimits(QvgLawList& variables, double& low, double& high) const;

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList& variables, QvgVector3d& out) const override {
    return Law1()->Eval(variables, out);
  }
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override {
    return Law1()->ComputeDerivativeLaw(variable, out);
  }
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>&) const override { return kStatusSevere; }
  void Printf(unsigned int* column) const override;
};

/// One coordinate of a vector: an index below 0.5 stands for x, one below 1.5 for y, any other for
/// z.
class QvgLawDoubleVector3dTerm
    : public QvgLawKind<QvgLawDoubleVector3dTerm,
                        QvgLawOf<QvgLawDouble, QvgLawVector3d, QvgLawDouble>,
                        kTypeLawDoubleVector3dTerm> {
 public:
  using QvgLawKind::QvgLawKind;

  // See QvgLaw.  The text is read by nobody: the language has no name for this.
  enum_QvStatus Eval(QvgLawList& variables, double& out) const override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override;
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override {
    return WriteFunction(text);
  }
  void Printf(unsigned int* column) const override;
};
