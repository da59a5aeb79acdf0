/*
 * Folds flat knot sequences into distinct knots with multiplicities and back, and tests, compares
 * and stretches knots. FromFlat folds neighbours by TestKnotsEqual, while FindMissing and
 * Knot_Array_Reparametrize compare by QvgMath::IsEqual. ToFlat reads knots and mults by one index,
 * so both need the same length.
 */
#include "geometry/nurbs/QvgKnots.h"

#include <Standard_Real.hxx>
#include <algorithm>
#include <cmath>

#include "foundation/QvgMath.h"

bool TestKnotsEqual(double a, double b) { return b - a <= Epsilon(std::fabs(a)); }

bool IsKnotValid(const QvTArray<double>& knots) {
  for (unsigned int i = 1; i < knots.GetSize(); ++i) {
    // Negated, so that a difference that is no number fails too.
    if (!(knots[i] - knots[i - 1] >= 0.0)) return false;
  }
  return true;
}

bool IsWeightValid(const QvTArray<double>& weights) {
  return std::all_of(weights.begin(), weights.end(),
                     [](double weight) { return 0.001 <= weight && weight <= 100.0; });
}

bool IsMultValid(const QvTArray<unsigned int>& mults, unsigned int degree) {
  if (mults.GetSize() == 0) return false;
  const unsigned int last = mults.GetSize() - 1;
  if (mults[0] != degree + 1 || mults[last] != degree + 1) return false;
  for (unsigned int i = 1; i < last; ++i) {
    if (mults[i] > degree) return false;
  }
  return true;
}

QvgKnots QvgKnots::FromFlat(const QvTArray<double>& flat, unsigned int degree) {
  QvgKnots folded;
  folded.degree = degree;
  for (unsigned int i = 0; i < flat.GetSize(); ++i) {
    // Compares with the direct neighbour, not with the first knot of the run, whose value is the
    // one that stays.
    if (i > 0 && TestKnotsEqual(flat[i - 1], flat[i])) {
      ++folded.mults[folded.mults.GetSize() - 1];
    } else {
      folded.knots.Add(flat[i]);
      folded.mults.Add(1);
    }
  }
  return folded;
}

QvTArray<double> QvgKnots::ToFlat() const {
  QvTArray<double> flat;
  flat.Allocate(static_cast<unsigned int>(CountPoles() + degree + 1));
  for (unsigned int i = 0; i < knots.GetSize(); ++i) {
    for (unsigned int k = 0; k < mults[i]; ++k) flat.Add(knots[i]);
  }
  return flat;
}

std::int64_t QvgKnots::CountPoles() const {
  std::int64_t sum = 0;
  for (const unsigned int mult : mults) sum += mult;
  // Multiplicities 4, 1, 4 of degree 3 give 9 - 3 - 1 = 5 poles. Signed 64 bits let too few knots
  // come out negative instead of wrapping around.
  return sum - degree - 1;
}

bool QvgKnots::IsPiecewiseBezier() const {
  const unsigned int last = mults.GetSize() - 1;
  for (unsigned int i = 0; i <= last; ++i) {
    if (mults[i] != (i == 0 || i == last ? degree + 1 : degree)) return false;
  }
  return true;
}

void QvgKnots::FindMissing(const QvgKnots& other, QvgKnots& missing) const {
  // Both lists rise, so this index only moves forward while the loop walks through the other
  // knots.
  unsigned int own = 0;
  for (unsigned int i = 0; i < other.knots.GetSize(); ++i) {
    const double knot = other.knots[i];
    while (own < knots.GetSize() && !QvgMath::IsEqual(knots[own], knot) && knots[own] < knot) ++own;
    const bool isHere = own < knots.GetSize() && QvgMath::IsEqual(knots[own], knot);
    const unsigned int mult = isHere ? mults[own] : 0;
    if (mult >= other.mults[i]) continue;
    // Raised at its own value: the other one, a rounding away, would become a second knot.
    missing.knots.Add(isHere ? knots[own] : knot);
    // A knot that counts 3 times there and once here is missing twice.
    missing.mults.Add(other.mults[i] - mult);
  }
}

enum_QvStatus Knot_Array_Reparametrize(TColStd_Array1OfReal& knots, const double& a,
                                       const double& b) {
  const double first = knots.First(), last = knots.Last();
  if (QvgMath::IsEqual(a, first) && QvgMath::IsEqual(b, last)) return kStatusOk;
  // Stretching 0, 1, 4 to run from 10 to 12 gives the factor 0.5 and the inner knot 10.5.
  const double factor = (b - a) / (last - first);
  for (int i = knots.Lower() + 1; i < knots.Upper(); ++i) {
    knots(i) = (knots(i) - first) * factor + a;
  }
  // The ends are set directly, so that rounding cannot move them off a and b.
  knots.ChangeFirst() = a;
  knots.ChangeLast() = b;
  return kStatusOk;
}
