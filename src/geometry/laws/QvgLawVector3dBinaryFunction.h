/*
 * Declares the operations that combine vector laws into new laws. QvgLawVector3dBinaryFunction
 * holds the work common to sum, difference and cross product, and each of these adds only its
 * formula, its derivative, its rule for a zero input and its printed sign. The dot product stands
 * outside that base because it yields a number, and the negation has a base for single inputs.
 */
#pragma once

#include "geometry/laws/QvgLawVector3d.h"

/// An operation on two vectors.
class QvgLawVector3dBinaryFunction
    : public QvKind<QvgLawVector3dBinaryFunction,
                    QvgLawOf<QvgLawVector3d, QvgLawVector3d, QvgLawVector3d>,
                    kTypeLawVector3dBinaryFunction> {
 public:
  using QvKind::QvKind;

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList& variables, QvgVector3d& out) const override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  // Leaves `out` null if no input became simpler, the two aren't both constant and neither is
  // zero.
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override;
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override {
    return WriteFunction(text);
  }
  void Printf(unsigned int* column) const override;

 protected:
  // Works on plain vectors: both inputs have been evaluated by then, so it needs no variables and
  // can't fail.
  virtual QvgVector3d Apply(const QvgVector3d& u, const QvgVector3d& v) const = 0;
  /// The derivative, from those of both inputs.
  virtual QvPtr<QvgLaw> Derive(const QvPtr<QvgLawVector3d>& du,
                               const QvPtr<QvgLawVector3d>& dv) const = 0;
  /// What is left of the operation when u, or else v, is the zero vector.
  virtual QvPtr<QvgLaw> WithoutFirst(const QvPtr<QvgLawVector3d>& u,
                                     const QvPtr<QvgLawVector3d>& v) const = 0;
  // The default suits operations that a zero on the right leaves unchanged, such as u + 0 and u -
  // 0. An operation for which this doesn't hold must override it, or simplifying would change its
  // value.
  virtual QvPtr<QvgLaw> WithoutSecond(const QvPtr<QvgLawVector3d>& u,
                                      const QvPtr<QvgLawVector3d>&) const {
    return u;
  }
  virtual const char* PrintedSymbol() const = 0;
};

// The sum. A zero on either side leaves the other input, which is handed on as it is, without a
// new node.
class QvgLawVector3dAdd
    : public QvgLawKind<QvgLawVector3dAdd, QvgLawVector3dBinaryFunction, kTypeLawVector3dAdd> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  QvgVector3d Apply(const QvgVector3d& u, const QvgVector3d& v) const override { return u + v; }
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawVector3d>& du,
                       const QvPtr<QvgLawVector3d>& dv) const override;
  QvPtr<QvgLaw> WithoutFirst(const QvPtr<QvgLawVector3d>&,
                             const QvPtr<QvgLawVector3d>& v) const override {
    return v;
  }
  const char* PrintedSymbol() const override { return "+"; }
};

// The difference, u - v: (3, 2, 1) and (1, 1, 1) give (2, 1, 0). Only a zero on the left needs a
// rule of its own, as it leaves -v.
class QvgLawVector3dSubst
    : public QvgLawKind<QvgLawVector3dSubst, QvgLawVector3dBinaryFunction,
                        kTypeLawVector3dSubst> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  QvgVector3d Apply(const QvgVector3d& u, const QvgVector3d& v) const override { return u - v; }
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawVector3d>& du,
                       const QvPtr<QvgLawVector3d>& dv) const override;
  QvPtr<QvgLaw> WithoutFirst(const QvPtr<QvgLawVector3d>& u,
                             const QvPtr<QvgLawVector3d>& v) const override;
  const char* PrintedSymbol() const override { return "-"; }
};

// The cross product. Here a zero input doesn't drop out but decides the result, so both zero rules
// return the zero input itself and discard the other one.
class QvgLawVector3dCross
    : public QvgLawKind<QvgLawVector3dCross, QvgLawVector3dBinaryFunction,
                        kTypeLawVector3dCross> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  // Between two vectors, * is the cross product, and the order of the factors sets the sign of the
  // result.
  QvgVector3d Apply(const QvgVector3d& u, const QvgVector3d& v) const override { return u * v; }
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawVector3d>& du,
                       const QvPtr<QvgLawVector3d>& dv) const override;
  QvPtr<QvgLaw> WithoutFirst(const QvPtr<QvgLawVector3d>& u,
                             const QvPtr<QvgLawVector3d>&) const override {
    return u;
  }
  // Needed because the inherited rule would return u, while u x 0 is zero.
  QvPtr<QvgLaw> WithoutSecond(const QvPtr<QvgLawVector3d>&,
                              const QvPtr<QvgLawVector3d>& v) const override {
    return v;
  }
  const char* PrintedSymbol() const override { return "*"; }
};

/// The dot product: a number.
class QvgLawVector3dDot
    : public QvgLawKind<QvgLawVector3dDot,
                        QvgLawOf<QvgLawDouble, QvgLawVector3d, QvgLawVector3d>,
                        kTypeLawVector3dDot> {
 public:
  using QvgLawKind::QvgLawKind;

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList& variables, double& out) const override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  // Gives a number constant if both inputs simplify to constants, a node on the simpler inputs if
  // only some changed, and null if none did.
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override;
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override {
    return WriteFunction(text);
  }
  void Printf(unsigned int* column) const override;
};

// The base of operations on one vector. It adds no rules for evaluating or deriving, so each kind
// brings its own.
class QvgLawVector3dUnaryFunction
    : public QvKind<QvgLawVector3dUnaryFunction, QvgLawOf<QvgLawVector3d, QvgLawVector3d>,
                    kTypeLawVector3dUnaryFunction> {
 public:
  using QvKind::QvKind;
  const QvPtr<QvgLawVector3d>& Law() const { return Law1(); }
};

/// The negation.  Texts can't ask for one: it is written as a product with -1.
class QvgLawVector3dOpp
    : public QvgLawKind<QvgLawVector3dOpp, QvgLawVector3dUnaryFunction, kTypeLawVector3dOpp> {
 public:
  using QvgLawKind::QvgLawKind;

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList& variables, QvgVector3d& out) const override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override;
  // Can't go through WriteFunction as the other operations do, since the text is that of a product
  // and has a second argument, -1, which is no input of this node.
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override;
  void Printf(unsigned int* column) const override;
};
