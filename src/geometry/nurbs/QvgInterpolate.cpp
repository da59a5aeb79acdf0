#include "geometry/nurbs/QvgInterpolate.h"

#include "geometry/core/QvgDomain.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/nurbs/QvgKnots.h"

// Equal ones would leave no way between two points.
static bool stDoRise(const QvTArray<double>& knots) {
  if (knots.GetSize() < 2) return false;
  for (unsigned int i = 1; i < knots.GetSize(); ++i) {
    if (!(knots[i - 1] < knots[i]) || TestKnotsEqual(knots[i - 1], knots[i])) return false;
  }
  return true;
}

// ---- Splines of degree 5 ---------------------------------------------------------------------

// With the point P and the derivatives P' and P'' at each knot no system needs to be solved.  Three
// control points belong to the knot t; the spline's blossom puts them at
//
//     P + (x + y)/5 P' + x y/20 P''   with x, y = b, b;  b, a;  a, a,
//
// where b is the (negative) way back to the knot before, a that to the next one.  A way that leads
// beyond an end of the spline is 0.
struct stQuinticKnot {
  stQuinticKnot(const QvTArray<double>& knots, unsigned int i)
      : back(i == 0 ? 0.0 : knots[i - 1] - knots[i]),
        ahead(i + 1 == knots.GetSize() ? 0.0 : knots[i + 1] - knots[i]) {}

  QvgVector3d Pole(int i, const QvgVector3d& point, const QvgVector3d& first,
                   const QvgVector3d& second) const {
    const double x = i == 2 ? ahead : back, y = i == 0 ? back : ahead;
    return point + (x + y) / 5.0 * first + x * y / 20.0 * second;
  }

  double back, ahead;
};

static void stQuinticMultiplicities(unsigned int knots, QvTArray<unsigned int>& mults) {
  for (unsigned int i = 0; i < knots; ++i) mults.Add(i == 0 || i + 1 == knots ? 6u : 3u);
}

enum_QvStatus MakeCv5QuinticSpline(unsigned int dimension, const QvTArray<double>& knots,
                                   const QvTArray<int>&, const QvTStructArray<QvgVector3d>& points,
                                   const QvTStructArray<QvgVector3d>& firstDerivatives,
                                   const QvTStructArray<QvgVector3d>& secondDerivatives,
                                   const QvgInterval& range, QvgBSplineCurve*& curve) {
  const unsigned int count = knots.GetSize();
  if (points.GetSize() != count || firstDerivatives.GetSize() != count ||
      secondDerivatives.GetSize() != count || !stDoRise(knots)) {
    return QvReported(kStatusSevere);
  }
  // A knot stays when one of its two spans reaches into the range.
  unsigned int first = 0, end = count;
  while (first < count && !(first + 1 < count && range.Min() < knots[first + 1])) ++first;
  while (end > first && !(end >= 2 && range.Max() > knots[end - 2])) --end;
  QvTArray<double> kept;
  for (unsigned int i = first; i < end; ++i) kept.Add(knots[i]);
  if (kept.GetSize() < 2) return QvReported(kStatusSevere);

  QvTStructArray<QvgVector3d> poles;
  QvTArray<unsigned int> mults;
  for (unsigned int i = 0; i < kept.GetSize(); ++i) {
    const stQuinticKnot knot(kept, i);
    const unsigned int at = first + i;
    for (int k = 0; k < 3; ++k) {
      poles.Add(knot.Pole(k, points[at], firstDerivatives[at], secondDerivatives[at]));
    }
  }
  stQuinticMultiplicities(kept.GetSize(), mults);
  return QvReported(QvgBSplineCurve::Create(poles, nullptr, kept, mults, 5,
                                            dimension == 1 ? 2 : dimension, nullptr, curve));
}

// The control points of the polynomial of degree 5 through six values at 0, 1/5, ... 1.
static QvgVector3d stPoleThroughSix(int pole, const QvgVector3d (&values)[6]) {
  // The inverse of the Bernstein polynomials' values there, times 240.  The last three rows are the
  // first ones backwards.
  static constexpr double kInverse[3][6] = {{240, 0, 0, 0, 0, 0},
                                            {-308, 1200, -1200, 800, -300, 48},
                                            {269, -1450, 2950, -2300, 925, -154}};
  QvgVector3d sum;
  for (int i = 0; i < 6; ++i) {
    sum += (pole < 3 ? kInverse[pole][i] : kInverse[5 - pole][5 - i]) / 240.0 * values[i];
  }
  return sum;
}

enum_QvStatus MakeQuinticSplineSurfaceFromFilletCatia(const QvTStructArray<QvgVector3d>& data,
                                                      const QvTArray<double>& uKnots,
                                                      const QvgDomain& domain,
                                                      QvgBSplineSurface*& surface) {
  const unsigned int count = uKnots.GetSize();
  QvTArray<double> vKnots;
  vKnots.Add(domain.Min().y);
  vKnots.Add(domain.Max().y);
  if (data.GetSize() != 18ULL * count || !stDoRise(uKnots) || !stDoRise(vKnots)) {
    return QvReported(kStatusSevere);
  }

  QvTStructArray<QvgVector3d> poles;
  for (unsigned int i = 0; i < count; ++i) {
    const stQuinticKnot knot(uKnots, i);
    const bool isLast = i + 1 == count;
    const QvgVector3d* const points = &data[18 * i + (isLast ? 12 : 0)];
    const QvgVector3d* const first = &data[18 * i + 6];
    const QvgVector3d* const second = &data[18 * i + (isLast ? 0 : 12)];
    for (int k = 0; k < 3; ++k) {
      QvgVector3d across[6];
      for (int l = 0; l < 6; ++l) across[l] = knot.Pole(k, points[l], first[l], second[l]);
      for (int l = 0; l < 6; ++l) poles.Add(stPoleThroughSix(l, across));
    }
  }
  QvTArray<unsigned int> uMults, vMults;
  stQuinticMultiplicities(count, uMults);
  stQuinticMultiplicities(2, vMults);
  QvPtr<QvgBSplineSurface> made;
  QV_RETURN_IF_FAILED(QvgBSplineSurface::Create(poles, nullptr, uKnots, vKnots, uMults, vMults, 5,
                                                5, nullptr, nullptr, QvOut(made)));
  QV_RETURN_IF_FAILED(made->Trim(domain));
  surface = made.Release();
  return kStatusOk;
}
