/*
 * Gathers the text of a law piece by piece and numbers the curves and surfaces in it. A writer
 * adds symbols, numbers and separators and then takes the whole from String(); GetCurve and
 * GetSurface lead from a number back to its object. While a text is read, the helper to ask is the
 * one in theLawState, which the whole process shares.
 */
#include "geometry/laws/QvgLawStringHelper.h"

#include <charconv>
#include <cmath>

#include "foundation/QvTypeCodes.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"

static struct { const QvgLawStringHelper* helper = nullptr; } theLawState;

// A helper that is already set stays, so that two texts can't mix up their numbers. Only the
// address is kept: `helper` must outlive the setting.
enum_QvStatus QvgLawStringHelperStatic::SetHelper(const QvgLawStringHelper& helper) {
  if (theLawState.helper) {
    QvReported(kStatusNullPointer);
    return kStatusSevere;
  }
  m_set.emplace(theLawState.helper, &helper);
  return kStatusOk;
}

const QvgLawStringHelper* QvgLawStringHelperStatic::GetHelper() { return theLawState.helper; }

// Moves over what AddText gathered and clears it, so that a second call adds nothing twice.
QvString& QvgLawStringHelper::String() {
  m_text += m_added.c_str();
  m_added.clear();
  return m_text;
}

void QvgLawStringHelper::Reset() {
  m_text.Empty();
  m_added.clear();
  // List and map go together, so numbering starts from 1 again.
  m_curves = {};
  m_surfaces = {};
}

template <class T>
unsigned int QvgLawStringHelper::Numbered<T>::Add(const QvCstPtr<T>& object) {
  // The map keeps the number in place of a pointer, and null means not met yet, so 0 can't be a
  // number. The first object makes the size 1 and gets 1; met again, it finds that 1 and isn't
  // added twice.
  void*& number = numbers[object.Value()];
  if (!number) {
    list.Add(object);
    number = reinterpret_cast<void*>(std::uintptr_t{list.GetSize()});
  }
  return static_cast<unsigned int>(reinterpret_cast<std::uintptr_t>(number));
}
template <class T>
const T* QvgLawStringHelper::Numbered<T>::Get(unsigned int number) const {
  return number == 0 || number > list.GetSize() ? nullptr : list[number - 1].Value();
}

unsigned int QvgLawStringHelper::AddCurve(const QvCstPtr<QvgCurve>& curve) {
  return m_curves.Add(curve);
}

unsigned int QvgLawStringHelper::AddSurface(const QvCstPtr<QvgSurface>& surface) {
  return m_surfaces.Add(surface);
}

const QvgCurve* QvgLawStringHelper::GetCurve(unsigned int number) const {
  return m_curves.Get(number);
}

const QvgSurface* QvgLawStringHelper::GetSurface(unsigned int number) const {
  return m_surfaces.Get(number);
}

enum_QvStatus QvgLawStringHelper::AddNumber(double value) {
  if (!std::isfinite(value)) return QvReported(kStatusSevere);
  // to_chars writes no closing zero; the zeros here and the byte held back provide it. With 15
  // digits, 0.1 + 0.2 becomes 0.3, and 2.0 becomes 2.
  char digits[32] = {};
  std::to_chars(digits, digits + sizeof digits - 1, value, std::chars_format::general, 15);
  AddText(digits);
  return kStatusOk;
}

const char* QvgLawStringHelper::GetSymbol(unsigned int type, unsigned int second) {
  // For a truth constant, `second` 0 gives TRUE and 1 gives FALSE, so writers pass the negated
  // value.
  static const struct {
    unsigned int type;
    const char* keyword;
    const char* second;
  } keywords[] = {
      {kTypeLawBoolConstant, "TRUE", "FALSE"},
      {kTypeLawBoolAnd, "&&", "&&"},
      {kTypeLawBoolOr, "||", "||"},
      {kTypeLawBoolDoubleEqual, "==", "=="},
      {kTypeLawBoolDoubleDiff, "!=", "!="},
      {kTypeLawBoolDoubleLT, "<", "<"},
      {kTypeLawBoolDoubleGT, ">", ">"},
      {kTypeLawBoolDoubleLET, "<=", "<="},
      {kTypeLawBoolDoubleGET, ">=", ">="},
      {kTypeLawDoubleCos, "COS", "COS"},
      {kTypeLawDoubleSin, "SIN", "SIN"},
      {kTypeLawDoubleTan, "TAN", "TAN"},
      {kTypeLawDoubleLn, "LN", "LN"},
      {kTypeLawDoubleOpp, "-", "-"},
      {kTypeLawDoubleAdd, "+", "+"},
      {kTypeLawDoubleSubst, "-", "-"},
      {kTypeLawDoubleMult, "*", "*"},
      {kTypeLawDoubleDiv, "/", "/"},
      {kTypeLawDoublePow, "POW", "POW"},
      {kTypeLawVector3dCoords, "VEC", "VEC"},
      {kTypeLawVector3dIfElse, "IF", "IFELSE"},
      {kTypeLawVector3dCurve, "CURVE", "DCURVE"},
      {kTypeLawVector3dAdd, "ADD", "ADD"},
      {kTypeLawVector3dSubst, "SUBST", "SUBST"},
      {kTypeLawVector3dCross, "CROSS", "CROSS"},
      {kTypeLawVector3dDot, "DOT", "DOT"},
      {kTypeLawVector3dDoubleMult, "MULT", "MULT"},
      {kTypeLawTransform, "TRANSFORM", "TRANSFORM"},
      {kTypeLawVector3dTransfFunction, "TRANS", "ROTATE"},
  };
  for (const auto& row : keywords)
    if (row.type == type) return second ? row.second : row.keyword;
  return nullptr;
}

enum_QvStatus QvgLawStringHelper::AddSymbol(unsigned int type, unsigned int second) {
  const char* symbol = GetSymbol(type, second);
  if (!symbol) return QvReported(kStatusSevere);
  AddText(symbol);
  return kStatusOk;
}
