/*
 * Supplies what a law node does unless its class says otherwise, the helpers that print laws, and
 * two walks over whole trees. By default a node is a leaf: it refuses inputs, evaluation and text
 * with kStatusSevere, while geometry and simplification succeed with nothing found. The walks
 * reach the children through GetInLaws and SetInLaws alone, so a class with inputs has to override
 * both to be searched and copied in depth.
 */
#include "geometry/laws/QvgLaw.h"

#include <cstdio>
#include <cstring>

void QvgPrintLawText(const char* text, unsigned int* column) {
  std::fputs(text, stdout);
  if (column) *column += static_cast<unsigned int>(std::strlen(text));
}

void QvgPrintLawLine(unsigned int column) { std::printf("\n%*s", static_cast<int>(column), ""); }

void QvgPrintLawPair(const QvgLaw& a, const QvgLaw& b, const char* symbol, unsigned int* column) {
  if (column) {
    QvgPrintLawText(symbol, column);
    QvgPrintLawText(" ", column);
    // Taken behind the symbol and its space, so that both laws begin in one column; b starts from
    // it again, and the caller gets the end of b's last line.
    const unsigned int start = *column;
    a.Printf(column);
    *column = start;
    QvgPrintLawLine(start);
    b.Printf(column);
    return;
  }
  QvgPrintLawText("(", nullptr);
  a.Printf(nullptr);
  QvgPrintLawText(symbol, nullptr);
  b.Printf(nullptr);
  QvgPrintLawText(")", nullptr);
}

const EQvgLawValue* QvgLaw::InVariablesType() const {
  static const EQvgLawValue none = kLawNone;
  return &none;
}

enum_QvStatus QvgLaw::SetInLaws(QvgLawList&) { return kStatusSevere; }
enum_QvStatus QvgLaw::GetInLaws(QvgLawList&) const { return kStatusSevere; }
enum_QvStatus QvgLaw::Evaluate(QvgLawList&, double*) const { return kStatusSevere; }
enum_QvStatus QvgLaw::CreateString(QvgLawStringHelper&) const { return kStatusSevere; }

enum_QvStatus QvgLaw::GetGeometry(QvTArray<const QvgGeometry*>&) const { return kStatusOk; }

enum_QvStatus QvgLaw::ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const {
  out = nullptr;
  return kStatusOk;
}

enum_QvStatus QvgLaw::FindVariables(QvgLawList& variables) const {
  if (GetType() == kTypeLawDoubleVariable) {
    QvPtr<QvgLaw> known;
    for (QvChainedListPosition<QvPtr<QvgLaw>> at(variables); at.GetNext(known);)
      if (known.Value() == this) return kStatusOk;
    variables.Add(const_cast<QvgLaw*>(this));
    return kStatusOk;
  }
  QvgLawList inputs;
  // A leaf answers -1 and adds nothing, so the status is dropped and the loop below has no turns.
  GetInLaws(inputs);
  QvPtr<QvgLaw> input;
  for (QvChainedListPosition<QvPtr<QvgLaw>> at(inputs); at.GetNext(input);)
    if (input) QV_RETURN_IF_FAILED(input->FindVariables(variables));
  return kStatusOk;
}

enum_QvStatus QvgLaw::ReplaceLaw(const QvPtr<QvgLaw>& target, const QvPtr<QvgLaw>& replacement,
                                 QvPtr<QvgLaw>& out) const {
  if (target.Value() == this) {
    out = replacement;
    return kStatusOk;
  }
  // The clone shares this node's inputs until SetInLaws exchanges them, so the original tree stays
  // as it was.
  out = Clone();
  QvgLawList inputs;
  QvgLawList replaced;
  out->GetInLaws(inputs);
  bool isFilled = false;  // a new node may have nothing but empty inputs, which it would not take
  QvPtr<QvgLaw> input;
  for (QvChainedListPosition<QvPtr<QvgLaw>> at(inputs); at.GetNext(input);) {
    QvPtr<QvgLaw> copy;
    if (input) QV_RETURN_IF_FAILED(input->ReplaceLaw(target, replacement, copy));
    isFilled = isFilled || input;
    replaced.Add(copy);
  }
  return isFilled ? QvReported(out->SetInLaws(replaced)) : kStatusOk;
}
