/*
 * Builds random B-spline knots and control nets, and evaluates a net's point or mixed derivative
 * in quadruple precision. ReferencePoint gets the basis functions of each direction from Basis,
 * sums the weighted poles and the weights, then solves the product rule for the point. RandomNet
 * and ReferencePoint must agree on the pole order, which is row by row with u choosing the row.
 */
#include "tests/support/SplineReference.h"

#include <array>

using Exact = __float128;

QvgKnots RandomKnots(Random& random, unsigned int degree, unsigned int spans, double from,
                     double to) {
  QvgKnots made;
  made.degree = degree;
  std::vector<double> inner;
  for (unsigned int i = 1; i < spans; ++i) {
    // The shift stays under half a span, so the knots keep rising if from < to: with 4 spans over
    // [0, 1] the first lies in 0.15 to 0.35, the second in 0.4 to 0.6.
    inner.push_back(from + (to - from) * (i + random(-0.4, 0.4)) / spans);
  }
  made.knots.Add(from);
  made.mults.Add(degree + 1);
  for (const double knot : inner) {
    made.knots.Add(knot);
    made.mults.Add(random.Whole(0, 2) == 0 ? random.Whole(1, static_cast<int>(degree)) : 1);
  }
  made.knots.Add(to);
  made.mults.Add(degree + 1);
  return made;
}

QvgSplineNet RandomNet(Random& random, const QvgKnots& u, const QvgKnots* v, bool hasWeights) {
  QvgSplineNet net;
  net.u = u;
  if (v) net.v = *v;
  const int rows = static_cast<int>(u.CountPoles());
  const int columns = v ? static_cast<int>(v->CountPoles()) : 1;
  for (int i = 0; i < rows; ++i) {
    for (int j = 0; j < columns; ++j) {
      net.poles.Add(QvgVector3d(i, 0.8 * j, 0) + random.Vector(-0.6, 0.6));
      if (hasWeights) net.weights.Add(random(0.5, 2.0));
    }
  }
  return net;
}

// The order-th derivatives of all basis functions at t.
static std::vector<Exact> Basis(const QvgKnots& along, double t, int order, bool below) {
  const QvTArray<double> flat = along.ToFlat();
  const int degree = static_cast<int>(along.degree), last = static_cast<int>(flat.GetSize()) - 1;
  int span = degree;
  // Keeps the last non-empty span that starts before t, or also at t when `below` is false. At the
  // first knot with `below` set none matches, and span stays at degree.
  for (int i = degree; i < last - degree; ++i) {
    if (flat[i] < flat[i + 1] && (below ? flat[i] < t : flat[i] <= t)) span = i;
  }
  while (flat[span] == flat[span + 1]) ++span;

  std::vector<Exact> basis(last + 1, 0);
  // Without this exit every round would differentiate, giving the derivative of order `degree`
  // instead of zero.
  if (order > degree) return basis;
  basis[span] = 1;
  // Repeated knots give zero-length intervals, whose terms count as zero.
  const auto over = [](Exact a, Exact b) { return b == 0 ? Exact(0) : a / b; };
  for (int q = 1; q <= degree; ++q) {
    // Rising i allows the update in place, since basis[i + 1] still holds the previous round.
    for (int i = 0; i + q < last; ++i) {
      const Exact left = Exact(flat[i + q]) - flat[i], right = Exact(flat[i + q + 1]) - flat[i + 1];
      // The last `order` rounds differentiate: for degree 3 and order 1, rounds 1 and 2 raise the
      // degree and round 3 takes the derivative.
      if (q <= degree - order) {
        basis[i] = over((t - Exact(flat[i])) * basis[i], left) +
                   over((Exact(flat[i + q + 1]) - t) * basis[i + 1], right);
      } else {
        basis[i] = q * (over(basis[i], left) - over(basis[i + 1], right));
      }
    }
  }
  return basis;
}

QvgVector3d ReferencePoint(const QvgSplineNet& net, const QvgVector2d& uv, int i, int j,
                           bool below) {
  const int rows = static_cast<int>(net.CountRows()),
            columns = static_cast<int>(net.CountColumns());
  using Homogeneous = std::array<Exact, 4>;
  // The derivatives of the points times their weights, and of the weights.
  std::vector<std::vector<Homogeneous>> products(i + 1, std::vector<Homogeneous>(j + 1));
  for (int a = 0; a <= i; ++a) {
    const std::vector<Exact> inU = Basis(net.u, uv.x, a, below);
    for (int b = 0; b <= j; ++b) {
      const std::vector<Exact> inV =
          columns == 1 ? std::vector<Exact>{1} : Basis(net.v, uv.y, b, below);
      Homogeneous& sum = products[a][b];
      for (int r = 0; r < rows; ++r) {
        for (int c = 0; c < columns && inU[r] != 0; ++c) {
          const unsigned int k = r * columns + c;
          const Exact factor = inU[r] * inV[c] * net.GetWeight(k);
          for (int axis = 0; axis < 3; ++axis) sum[axis] += factor * net.poles[k][axis];
          sum[3] += factor;
        }
      }
    }
  }
  // The rule for products, solved for the point.
  std::vector<std::vector<Homogeneous>> points = products;
  // Lower orders must be finished first, because each result subtracts them times derivatives of
  // the weight: order (1, 0) is (products[1][0] - products[1][0][3] * points[0][0]) /
  // products[0][0][3].
  for (int a = 0; a <= i; ++a) {
    for (int b = 0; b <= j; ++b) {
      Exact chooseA = 1;
      for (int p = 0; p <= a; ++p) {
        Exact choose = chooseA;
        for (int q = 0; q <= b; ++q) {
          for (int axis = 0; axis < 3 && p + q > 0; ++axis) {
            points[a][b][axis] -= choose * products[p][q][3] * points[a - p][b - q][axis];
          }
          // Steps to the next binomial coefficient: b = 3 gives 1, 3, 3, 1.
          choose = choose * (b - q) / (q + 1);
        }
        chooseA = chooseA * (a - p) / (p + 1);
      }
      for (int axis = 0; axis < 3; ++axis) points[a][b][axis] /= products[0][0][3];
    }
  }
  const Homogeneous& point = points[i][j];
  return {static_cast<double>(point[0]), static_cast<double>(point[1]),
          static_cast<double>(point[2])};
}
