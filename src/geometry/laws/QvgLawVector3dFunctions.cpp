/*
 * Evaluates, differentiates and writes vector laws that take a condition, a transform or a number
 * beside a vector. Evaluation hands the same variable list to the inputs and combines their
 * results. A derivative is a new tree: stDerive derives an input and checks its kind, the new
 * nodes may point at inputs of the old tree, and QvgKeepLaw hands the result out.
 */
#include "geometry/laws/QvgLawVector3dFunctions.h"

#include "geometry/laws/QvgLawVector3dBinaryFunction.h"

using Scalar = QvPtr<QvgLawDouble>;
using Vector = QvPtr<QvgLawVector3d>;

// Derives one input and casts the result back to the kind of that input, so that it fits the same
// slot of a new law. A missing input is an error, so optional ones must be tested before the call.
template <class Law>
static enum_QvStatus stDerive(const QvPtr<Law>& law, const QvPtr<QvgLaw>& variable,
                              QvPtr<Law>& out) {
  if (!law) return QvReported(kStatusSevere);
  QvPtr<QvgLaw> derivative;
  QV_RETURN_IF_FAILED(law->ComputeDerivativeLaw(variable, derivative));
  out = QvCast<Law>(derivative.Value());
  return out ? kStatusOk : QvReported(kStatusNullPointer);
}

// --- Conditions ---------------------------------------------------------------------------------

enum_QvStatus QvgLawVector3dIfElse::SetInLaws(QvgLawList& laws) {
  // The base takes all three inputs, so the short form without another vector is filled here.
  if (laws.NbData() != 2) return QvgLawOf::SetInLaws(laws);
  const QvPtr<QvgLawBool> condition = QvCast<QvgLawBool>(laws.First()->value.Value());
  const Vector vector = QvCast<QvgLawVector3d>(laws.Last()->value.Value());
  // Checked before anything is set, so a refused pair leaves the inputs as they were.
  if (!condition || !vector) return kStatusSevere;
  SetInputs({condition, vector, nullptr});
  return kStatusOk;
}

enum_QvStatus QvgLawVector3dIfElse::GetInLaws(QvgLawList& laws) const {
  laws.Add(Law1());
  laws.Add(Law2());
  if (ElseLaw()) laws.Add(ElseLaw());
  return kStatusOk;
}

// Only the chosen vector is evaluated, so the other may fail at this place without harm.
// IF(X>0,VEC(1,0,0)) at X = -1 chooses the empty third input and fails.
enum_QvStatus QvgLawVector3dIfElse::Eval(QvgLawList& variables, QvgVector3d& out) const {
  bool isTrue = false;
  QV_RETURN_IF_FAILED(Law1()->Eval(variables, isTrue));
  const Vector& chosen = isTrue ? Law2() : ElseLaw();
  return chosen ? chosen->Eval(variables, out) : QvReported(kStatusSevere);
}

// The condition is kept and each vector derived by itself; a jump where the condition changes adds
// no term.
enum_QvStatus QvgLawVector3dIfElse::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                         QvPtr<QvgLaw>& out) const {
  Vector first;
  Vector second;
  QV_RETURN_IF_FAILED(stDerive(Law2(), variable, first));
  // Without another vector, second stays null, and the derivative has no value where the law has
  // none.
  if (ElseLaw()) QV_RETURN_IF_FAILED(stDerive(ElseLaw(), variable, second));
  return QvgKeepLaw(new QvgLawVector3dIfElse(Law1(), first, second), out);
}

// With all three inputs the second name is written, as in IFELSE(...); otherwise IF(...) with two,
// the count that SetInLaws takes back.
enum_QvStatus QvgLawVector3dIfElse::CreateString(QvgLawStringHelper& text) const {
  if (ElseLaw()) return WriteFunction(text, /*second=*/true);
  if (!Law1() || !Law2()) return QvReported(kStatusNullPointer);
  text.AddSymbol(GetType(), 0);
  text.AddOpen();
  QV_RETURN_IF_FAILED(Law1()->CreateString(text));
  text.AddSeparator();
  QV_RETURN_IF_FAILED(Law2()->CreateString(text));
  text.AddClose();
  return kStatusOk;
}

void QvgLawVector3dIfElse::Printf(unsigned int* column) const {
  QvgPrintLawText(column ? "IF( " : "If ( ", nullptr);
  Law1()->Printf(nullptr);
  QvgPrintLawText(column ? " )" : " ) ", nullptr);
  if (!column) {
    Law2()->Printf(nullptr);
    if (!ElseLaw()) return;
    QvgPrintLawText(" Else ", nullptr);
    return ElseLaw()->Printf(nullptr);
  }
  // Nested laws may advance the column they are given, so they get their own and *column still
  // marks where ELSE goes.
  unsigned int inside = *column + 4;
  QvgPrintLawLine(inside);
  Law2()->Printf(&inside);
  if (!ElseLaw()) return;
  QvgPrintLawLine(*column);
  QvgPrintLawText("ELSE", nullptr);
  unsigned int behind = *column + 5;
  QvgPrintLawLine(behind);
  ElseLaw()->Printf(&behind);
}

// --- Transforms ---------------------------------------------------------------------------------

enum_QvStatus QvgLawVector3dTransfFunction::Eval(QvgLawList& variables, QvgVector3d& out) const {
  double d[QvgLawTransform::kNumbers];
  bool flags[QvgLawTransform::kFlags];
  QvgVector3d v;
  QV_RETURN_IF_FAILED(Law1()->Eval(variables, d, flags));
  QV_RETURN_IF_FAILED(Law2()->Eval(variables, v));
  // The flip comes before the matrix: with the flag set and a unit matrix, (0,0,1) becomes
  // (0,0,-1).
  const double z = flags[1] ? -v.z : v.z;
  // Each three numbers are the image of one axis, not a row of the matrix.
  out = v.x * QvgVector3d(d[0], d[1], d[2]) + v.y * QvgVector3d(d[3], d[4], d[5]) +
        z * QvgVector3d(d[6], d[7], d[8]);
  // The translation is not scaled: (1,0,0) with scale 2 and translation (1,2,3) gives (3,2,3).
  if (!m_rotateOnly) out = d[12] * out + QvgVector3d(d[9], d[10], d[11]);
  return kStatusOk;
}

// Compares nodes, not names: an equal variable from another parse does not count.
static bool stHasVariable(const QvgLaw& law, const QvPtr<QvgLaw>& variable) {
  QvgLawList variables;
  law.FindVariables(variables);
  for (auto* node = variables.First(); node; node = node->next)
    if (node->value.Value() == variable.Value()) return true;
  return false;
}

// With the matrix R, the scale s and the translation t
//
//     (s R(v) + t)' = s R(v') + s R'(v) + s' R(v) + t'
//
// where the first term alone is left when the transform does not change.  Turned alone, a vector
// has R(v') + R'(v).
enum_QvStatus QvgLawVector3dTransfFunction::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                                 QvPtr<QvgLaw>& out) const {
  Vector dv;
  QV_RETURN_IF_FAILED(stDerive(Law2(), variable, dv));
  // A copy, because Law1() is still needed with its translation; s R(v') has none.
  QvPtr<QvgLawTransform> inPlace;
  QV_RETURN_IF_FAILED(Law1()->Copy(QvOut(inPlace)));
  QV_RETURN_IF_FAILED(inPlace->RemoveTranslation());
  Vector sum = new QvgLawVector3dTransfFunction(inPlace, dv, m_rotateOnly);

  const auto* transform = QvCast<QvgLawTransformVariable>(Law1().Value());
  if (transform && stHasVariable(*transform, variable)) {
    const auto add = [&](const Vector& term) { sum = new QvgLawVector3dAdd(sum, term); };
    QvPtr<QvgLawTransform> changing;
    QV_RETURN_IF_FAILED(stDerive(Law1(), variable, changing));
    // Turned alone, since the last four numbers of the derived transform are t' and s', which must
    // not act on R'(v).
    const Vector turning =
        new QvgLawVector3dTransfFunction(changing, Law2(), /*rotateOnly=*/true);
    if (m_rotateOnly) {
      add(turning);
    } else {
      const Scalar* d = QvCast<QvgLawTransformVariable>(changing.Value())->Double();
      const Vector turned = new QvgLawVector3dTransfFunction(Law1(), Law2(), /*rotateOnly=*/true);
      // The three remaining terms, in order s R'(v), s' R(v) and t'. With a fixed unit matrix, s =
      // 1+X, t = (X,0,1) and v = (1,0,0) they are 0, (1,0,0) and (1,0,0), together (2,0,0).
      add(new QvgLawVector3dDoubleMult(turning, transform->Double()[12]));
      add(new QvgLawVector3dDoubleMult(turned, d[12]));
      add(new QvgLawVector3dCoords(d[9], d[10], d[11]));
    }
  }
  return QvgKeepLaw(sum, out);
}

void QvgLawVector3dTransfFunction::Printf(unsigned int* column) const {
  QvgPrintLawText(column ? "TRANSVEC( " : "TRANSVEC(", nullptr);
  // Ten is the length of the opening text, so both inputs start in the same column.
  unsigned int inside = column ? *column + 10 : 0;
  Law1()->Printf(column ? &inside : nullptr);
  QvgPrintLawText(",", nullptr);
  if (column) {
    inside = *column + 10;
    QvgPrintLawLine(inside);
  }
  Law2()->Printf(column ? &inside : nullptr);
  QvgPrintLawText(")", nullptr);
}

// --- Multiples ----------------------------------------------------------------------------------

enum_QvStatus QvgLawVector3dDoubleMult::SetInLaws(QvgLawList& laws) {
  // The vector is expected first; if that fails, the first two are tried the other way round.
  // 2*VEC(1,0,0) thus becomes MULT(VEC(1,0,0),2), while two vectors fail both times.
  if (!QvFailed(QvgLawOf::SetInLaws(laws))) return kStatusOk;
  const QvNextNode<QvPtr<QvgLaw>>* first = laws.First();
  if (!first || !first->next) return kStatusSevere;
  QvgLawList exchanged;
  exchanged.Add(first->next->value);
  exchanged.Add(first->value);
  return QvgLawOf::SetInLaws(exchanged);
}

enum_QvStatus QvgLawVector3dDoubleMult::Eval(QvgLawList& variables, QvgVector3d& out) const {
  QvgVector3d vector;
  double factor = 0.0;
  QV_RETURN_IF_FAILED(Law1()->Eval(variables, vector));
  QV_RETURN_IF_FAILED(Law2()->Eval(variables, factor));
  out = vector * factor;
  return kStatusOk;
}

// The product rule, v' f + v f'. For v = (1,X,0) and f = X at X = 2 that is (0,2,0) + (1,2,0) =
// (1,4,0).
enum_QvStatus QvgLawVector3dDoubleMult::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                             QvPtr<QvgLaw>& out) const {
  Vector vector;
  Scalar factor;
  QV_RETURN_IF_FAILED(stDerive(Law1(), variable, vector));
  QV_RETURN_IF_FAILED(stDerive(Law2(), variable, factor));
  const Vector first = new QvgLawVector3dDoubleMult(vector, Law2());
  const Vector second = new QvgLawVector3dDoubleMult(Law1(), factor);
  return QvgKeepLaw(new QvgLawVector3dAdd(first, second), out);
}
