#include "geometry/nurbs/QvgKnots.h"

#include <Standard_Real.hxx>

#include "foundation/QvgMath.h"

bool TestKnotsEqual(double a, double b) { return b - a <= Epsilon(std::fabs(a)); }

QvgKnots QvgKnots::FromFlat(const QvTArray<double>& flat, unsigned int degree) {
  QvgKnots folded;
  folded.degree = degree;
  for (unsigned int i = 0; i < flat.GetSize(); ++i) {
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
  return sum - degree - 1;
}

void QvgKnots::FindMissing(const QvgKnots& other, QvgKnots& missing) const {
  unsigned int own = 0;
  for (unsigned int i = 0; i < other.knots.GetSize(); ++i) {
    const double knot = other.knots[i];
    while (own < knots.GetSize() && !QvgMath::IsEqual(knots[own], knot) && knots[own] < knot) ++own;
    const bool isHere = own < knots.GetSize() && QvgMath::IsEqual(knots[own], knot);
    const unsigned int mult = isHere ? mults[own] : 0;
    if (mult >= other.mults[i]) continue;
    // Raised at its own value: the other one, a rounding away, would become a second knot.
    missing.knots.Add(isHere ? knots[own] : knot);
    missing.mults.Add(other.mults[i] - mult);
  }
}

enum_QvStatus Knot_Array_Reparametrize(TColStd_Array1OfReal& knots, const double& a,
                                       const double& b) {
  const double first = knots.First(), last = knots.Last();
  if (QvgMath::IsEqual(a, first) && QvgMath::IsEqual(b, last)) return kStatusOk;
  const double factor = (b - a) / (last - first);
  for (int i = knots.Lower() + 1; i < knots.Upper(); ++i) {
    knots(i) = (knots(i) - first) * factor + a;
  }
  knots.ChangeFirst() = a;
  knots.ChangeLast() = b;
  return kStatusOk;
}
