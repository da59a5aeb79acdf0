/*
 * Splits a Bezier curve or patch at parameter 1/2 by averaging neighbouring control points over
 * and over. Both overloads hand their poles to one row routine through two callbacks: one reads a
 * pole and multiplies it by its weight, the other divides the weight out again and stores the pole
 * in one of the halves. A curve is a single row, a patch a set of independent ones.
 */
#include "geometry/solvers/QvgHalveBezier.h"

namespace {

// A control point times its weight, and the weight.
struct Weighted {
  gp_XYZ point;
  double weight;

  Weighted MiddleTo(const Weighted& other) const {
    return {(point + other.point) * 0.5, (weight + other.weight) * 0.5};
  }
};

// OpenCASCADE limits Bezier degrees to 25, hence 26 poles in a row; HalveRow relies on this for
// its fixed buffer.
constexpr int kMaxPoles = 26;

// De Casteljau's algorithm: each round replaces neighbours by the point in their middle.  The first
// points of all rounds are those of the first half, the last ones those of the second.
template <class Get, class Set>
void HalveRow(int count, Get get, Set set) {
  Weighted row[kMaxPoles];
  for (int i = 0; i < count; ++i) row[i] = get(i + 1);
  // With poles a, b, c the first half gets a, ab, abc and the second, filled from its back, c, bc,
  // abc, so both share the middle point and keep the direction.
  for (int last = count - 1; last >= 0; --last) {
    set(0, count - last, row[0]);
    set(1, last + 1, row[last]);
    // Works in place because i rises: row[i + 1] still holds the value of the round before.
    for (int i = 0; i < last; ++i) row[i] = row[i].MiddleTo(row[i + 1]);
  }
}

}  // namespace

void QvgHalveBezier(const Geom_BezierCurve& curve, Handle(Geom_BezierCurve) halves[2]) {
  const int count = curve.NbPoles();
  const TColgp_Array1OfPnt& poles = curve.Poles();
  const TColStd_Array1OfReal* const weights = curve.Weights();
  TColgp_Array1OfPnt newPoles[2] = {{1, count}, {1, count}};
  TColStd_Array1OfReal newWeights[2] = {{1, count}, {1, count}};
  HalveRow(
      count,
      [&](int i) {
        // Without weights each one counts as 1, and averaging keeps it at 1.
        const double weight = weights ? (*weights)(i) : 1.0;
        return Weighted{poles(i).XYZ() * weight, weight};
      },
      [&](int half, int i, const Weighted& pole) {
        newPoles[half](i).SetXYZ(pole.point / pole.weight);
        newWeights[half](i) = pole.weight;
      });
  for (int half = 0; half < 2; ++half) {
    halves[half] = weights ? new Geom_BezierCurve(newPoles[half], newWeights[half])
                           : new Geom_BezierCurve(newPoles[half]);
  }
}

void QvgHalveBezier(const Geom_BezierSurface& patch, bool inU,
                    Handle(Geom_BezierSurface) halves[2]) {
  const int nu = patch.NbUPoles(), nv = patch.NbVPoles();
  const TColgp_Array2OfPnt& poles = patch.Poles();
  const TColStd_Array2OfReal* const weights = patch.Weights();
  TColgp_Array2OfPnt newPoles[2] = {{1, nu, 1, nv}, {1, nu, 1, nv}};
  TColStd_Array2OfReal newWeights[2] = {{1, nu, 1, nv}, {1, nu, 1, nv}};
  // Each row runs along the direction that is cut, so a cut in u takes nv rows of nu poles.
  for (int row = 1; row <= (inU ? nv : nu); ++row) {
    HalveRow(
        inU ? nu : nv,
        [&](int k) {
          const int i = inU ? k : row, j = inU ? row : k;
          const double weight = weights ? (*weights)(i, j) : 1.0;
          return Weighted{poles(i, j).XYZ() * weight, weight};
        },
        [&](int half, int k, const Weighted& pole) {
          const int i = inU ? k : row, j = inU ? row : k;
          newPoles[half](i, j).SetXYZ(pole.point / pole.weight);
          newWeights[half](i, j) = pole.weight;
        });
  }
  for (int half = 0; half < 2; ++half) {
    halves[half] = weights ? new Geom_BezierSurface(newPoles[half], newWeights[half])
                           : new Geom_BezierSurface(newPoles[half]);
  }
}
