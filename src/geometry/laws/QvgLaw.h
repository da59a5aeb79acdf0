#pragma once

#include <algorithm>
#include <tuple>

#include "foundation/QvArrays.h"
#include "foundation/QvTypeCodes.h"
#include "geometry/laws/QvChainedList.h"
#include "geometry/laws/QvgLawStringHelper.h"

class QvgGeometry;
class QvgLaw;
class QvgLawParser;

using QvgLawList = QvChainedList<QvPtr<QvgLaw>>;

/// What a law yields, and what it takes.
enum EQvgLawValue { kLawScalar = 0, kLawBool = 1, kLawVector = 2, kLawTransform = 3, kLawNone = 4 };

/// A law is a formula as a tree: each node yields a value from those of its inputs.  Trees are made
/// from text by QvgLawParser, and asked for numbers through QvgLawEvaluator.
///
/// Nodes do not change once they are built, but for the value of a variable, and are shared: a
/// derivative or a simpler form holds the very nodes of the law that it came from.  So a variable
/// is one node, however often its name stands in the text, and is known by its address.
///
/// A new operator is a class with an Apply and a Derive, its keyword in QvgLawStringHelper.cpp and
/// its row in QvgLawFactory.cpp.
class QvgLaw : public QvKindRoot<QvgLaw, QvgCountedObjectWithType, kTypeLaw> {
 public:
  virtual EQvgLawValue OutVariableType() const = 0;
  virtual unsigned int NbInVariables() const { return 0; }
  /// What each input yields; a single kLawNone without inputs.
  virtual const EQvgLawValue* InVariablesType() const;
  /// Takes the inputs from the head of the list.  -1, and nothing changes, when one is missing or
  /// of the wrong kind, and for a law without inputs.
  virtual enum_QvStatus SetInLaws(QvgLawList& laws);
  /// Adds the inputs to the list, null for each that was not set yet.
  virtual enum_QvStatus GetInLaws(QvgLawList& laws) const;
  /// A new node with the same inputs.
  virtual QvgLaw* Clone() const = 0;

  /// The derivative by a variable, not simplified.  -1 for a result of more than a million nodes.
  virtual enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                             QvPtr<QvgLaw>& out) const = 0;
  /// A simpler law with the same values.  Nothing, or a failure, means: keep this one.
  virtual enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const;
  /// One number of a scalar law, three of a vector law.  `variables` are those that have a value.
  virtual enum_QvStatus Evaluate(QvgLawList& variables, double* out) const;

  /// Appends the text from which the parser makes the same law.
  virtual enum_QvStatus CreateString(QvgLawStringHelper& text) const;
  /// Adds the curves that the law refers to, each once.
  virtual enum_QvStatus GetGeometry(QvTArray<const QvgGeometry*>& geometry) const;
  /// Prints the law on the standard output, to look at: in a line, or with `column`, where it
  /// begins, as a tree.  `column` then tells where the last line ends.
  virtual void Printf(unsigned int* column) const = 0;

  /// The variables below this node, each once, in the order in which they are met.
  enum_QvStatus FindVariables(QvgLawList& variables) const;
  /// A copy of the tree in which one node is replaced by another.  Answers -1 where a node cannot
  /// take the other: a curve is only taken along a variable.
  enum_QvStatus ReplaceLaw(const QvPtr<QvgLaw>& target, const QvPtr<QvgLaw>& replacement,
                           QvPtr<QvgLaw>& out) const;

  /// How many nodes an evaluation visits; shared ones count each time.
  unsigned int GetNbNodes() const { return m_nbNodes; }

  // The language: QvgLawFactory.cpp.

  /// Tells the parser all names and operators.
  static enum_QvStatus InitDefinitions(QvgLawParser& parser);
  /// The node for a name or an operator.  `complete` tells that it has taken its arguments,
  /// `symmetric` that it accepts them in either order.  200 without a QvgLawStringHelperStatic.
  static enum_QvStatus CreateLaw(const char* name, QvgLawList& arguments, QvPtr<QvgLaw>& out,
                                 bool& complete, bool& symmetric, bool& compose);

 protected:
  unsigned int m_nbNodes = 1;
};

constexpr unsigned int kMaxLawNodes = 1000000;

/// Hands out a law that was just built, unless it is too large to be worked with.
inline enum_QvStatus QvgKeepLaw(const QvPtr<QvgLaw>& law, QvPtr<QvgLaw>& out) {
  if (law->GetNbNodes() > kMaxLawNodes) return QvReported(kStatusSevere);
  out = law;
  return kStatusOk;
}

/// Prints a text and moves the column, where there is one.
void QvgPrintLawText(const char* text, unsigned int* column);
/// Goes on in a new line, at the column.
void QvgPrintLawLine(unsigned int column);
/// Two laws with a symbol between them; or one below the other, behind it.
void QvgPrintLawPair(const QvgLaw& a, const QvgLaw& b, const char* symbol, unsigned int* column);

/// States the type code of a law, and makes its copies.
template <class Self, class Base, unsigned int type>
class QvgLawKind : public QvKind<Self, Base, type> {
 public:
  using QvKind<Self, Base, type>::QvKind;
  QvgLaw* Clone() const override { return new Self(static_cast<const Self&>(*this)); }
};

/// A law with inputs of these kinds, in this order.
template <class Base, class... Inputs>
class QvgLawOf : public Base {
 public:
  using Laws = std::tuple<QvPtr<Inputs>...>;

  QvgLawOf() = default;
  explicit QvgLawOf(const QvPtr<Inputs>&... laws) { SetInputs({laws...}); }

  unsigned int NbInVariables() const override { return sizeof...(Inputs); }
  const EQvgLawValue* InVariablesType() const override {
    static const EQvgLawValue types[] = {Inputs::kYields...};
    return types;
  }
  enum_QvStatus SetInLaws(QvgLawList& laws) override {
    Laws inputs;
    QvChainedListPosition<QvPtr<QvgLaw>> at(laws);
    const auto take = [&](auto& input) {
      QvPtr<QvgLaw> law;
      return at.GetNext(law) && (input = Cast(input, law));
    };
    if (!std::apply([&](auto&... each) { return (take(each) && ...); }, inputs))
      return kStatusSevere;
    SetInputs(inputs);
    return kStatusOk;
  }
  enum_QvStatus GetInLaws(QvgLawList& laws) const override {
    ForEach(m_laws, [&](const auto& law) { laws.Add(law); });
    return kStatusOk;
  }
  enum_QvStatus GetGeometry(QvTArray<const QvgGeometry*>& geometry) const override {
    enum_QvStatus status = kStatusOk;
    ForEach(m_laws, [&](const auto& law) {
      if (law && !QvFailed(status)) status = law->GetGeometry(geometry);
    });
    return QvReported(status);
  }

  const auto& Law1() const { return std::get<0>(m_laws); }
  const auto& Law2() const { return std::get<1>(m_laws); }

 protected:
  /// A copy of this node with other inputs.
  QvPtr<QvgLaw> With(const Laws& inputs) const {
    QvPtr<QvgLaw> copy = this->Clone();
    static_cast<QvgLawOf*>(copy.Value())->SetInputs(inputs);
    return copy;
  }
  /// The simpler form of each input, or the input where it has none; `found` tells whether any has.
  enum_QvStatus SimplifyInputs(Laws& inputs, bool& found) const {
    found = false;
    inputs = m_laws;
    enum_QvStatus status = kStatusOk;
    ForEach(inputs, [&](auto& input) {
      QvPtr<QvgLaw> simpler;
      if (!input || QvFailed(status)) return;
      status = input->ComputeSimplifiedLaw(simpler);
      if (QvFailed(status) || !simpler) return;
      input = Cast(input, simpler);
      found = true;
    });
    return QvReported(status);
  }
  /// The same node with simpler inputs, where any has a simpler form.
  enum_QvStatus SimplifyInputsAlone(QvPtr<QvgLaw>& out) const {
    Laws inputs;
    bool found = false;
    QV_RETURN_IF_FAILED(SimplifyInputs(inputs, found));
    out = found ? With(inputs) : QvPtr<QvgLaw>();
    return kStatusOk;
  }

  /// NAME(a,b), with the first or the second keyword of the law's type.
  enum_QvStatus WriteFunction(QvgLawStringHelper& text, bool second = false) const {
    text.AddSymbol(this->GetType(), second);
    return WriteInputs(text, ",");
  }
  /// (a+b)
  enum_QvStatus WriteOperator(QvgLawStringHelper& text) const {
    return WriteInputs(text, QvgLawStringHelper::GetSymbol(this->GetType()));
  }

  Laws m_laws;

  void SetInputs(const Laws& inputs) {
    m_laws = inputs;
    unsigned long long nodes = 1;
    ForEach(inputs, [&](const auto& input) { nodes += input ? input->GetNbNodes() : 0; });
    this->m_nbNodes = static_cast<unsigned int>(std::min<unsigned long long>(nodes, 1u << 31));
  }

 private:
  template <class Tuple, class Step>
  static void ForEach(Tuple& laws, Step step) {
    std::apply([&](auto&... law) { (step(law), ...); }, laws);
  }
  template <class Input>
  static QvPtr<Input> Cast(const QvPtr<Input>&, const QvPtr<QvgLaw>& law) {
    return QvCast<Input>(law.Value());
  }

  enum_QvStatus WriteInputs(QvgLawStringHelper& text, const char* between) const {
    enum_QvStatus status = kStatusOk;
    bool isFirst = true;
    text.AddOpen();
    ForEach(m_laws, [&](const auto& law) {
      if (QvFailed(status)) return;
      if (!isFirst) text.AddText(between);
      isFirst = false;
      status = law ? law->CreateString(text) : kStatusNullPointer;
    });
    QV_RETURN_IF_FAILED(status);
    text.AddClose();
    return kStatusOk;
  }
};
