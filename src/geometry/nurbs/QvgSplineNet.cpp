/*
 * Checks, repairs, extends and joins the pole nets of B-splines. Check comes first: the other
 * methods derive rows and columns from the knots and the number of poles, and rely on these
 * fitting together. Each change therefore has to keep poles, weights and multiplicities in step,
 * and reads the counts before it touches any of them. Work along v goes through SwapUV, as in
 * Repair.
 */
#include "geometry/nurbs/QvgSplineNet.h"

#include <Geom_BSplineCurve.hxx>
#include <Standard_ConstructionError.hxx>
#include <vector>

#include "geometry/core/QvgAxis2Placement.h"

static bool stIsFinite(const QvgVector3d& p) {
  return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
}

gp_Pnt QvgMovePole(const gp_Pnt& pole, const QvgAxis2Placement& placement,
                   const QvgVector3d* scale) {
  QvgVector3d p(pole.X(), pole.Y(), pole.Z());
  if (scale) p = p.Scale(*scale);
  placement.TransformPoint(p, p);
  // The result is tested, not the input, since finite coordinates can still overflow when scaled
  // or moved.
  if (!stIsFinite(p)) throw Standard_ConstructionError();
  return {p.x, p.y, p.z};
}

// The largest and the smallest weight may differ by this factor.
constexpr double kMaxWeightSpread = 1e6;

static bool stAllFinite(const QvTArray<double>& numbers) {
  return std::all_of(numbers.begin(), numbers.end(), [](double x) { return std::isfinite(x); });
}

static enum_QvStatus stCheckKnots(const QvgKnots& direction) {
  const unsigned int maxDegree = Geom_BSplineCurve::MaxDegree();
  if (direction.degree < 1 || direction.degree > maxDegree) return kStatusInvalidInput;
  if (!stAllFinite(direction.knots)) return kStatusInvalidInput;
  // Lists of different length are a broken structure rather than a bad number, hence the other
  // status.
  return direction.knots.GetSize() == direction.mults.GetSize() ? kStatusOk : kStatusSevere;
}

enum_QvStatus QvgSplineNet::Check(bool isSurface) const {
  enum_QvStatus status = stCheckKnots(u);
  if (!QvFailed(status) && isSurface) status = stCheckKnots(v);
  if (QvFailed(status)) return status;

  if (!std::all_of(poles.begin(), poles.end(), stIsFinite)) return kStatusInvalidInput;
  if (weights.GetSize() > 0) {
    // With a weight that is no number this range means nothing, but then stAllFinite, asked first,
    // rejects the net.
    const auto range = std::minmax_element(weights.begin(), weights.end());
    // Written so that 0 / 0 and what is no number fail too.
    if (!stAllFinite(weights) || !(*range.first > 0.0) ||
        !(*range.second / *range.first <= kMaxWeightSpread)) {
      return kStatusInvalidInput;
    }
  }

  // Asking for rows < 1 first keeps the remainder from dividing by zero. 12 poles with 4 rows need
  // 3 columns. An empty net fails, as 0 / rows is never a column count of 1 or more.
  const std::int64_t size = poles.GetSize(), rows = u.CountPoles();
  const std::int64_t columns = isSurface ? v.CountPoles() : 1;
  // Divided, since the product of two false counts may be the right one in 64 bits.
  if (rows < 1 || columns < 1 || size % rows != 0 || size / rows != columns) return kStatusSevere;
  return weights.GetSize() == 0 || weights.GetSize() == size ? kStatusOk : kStatusSevere;
}

void QvgSplineNet::ScaleWeights() {
  if (weights.GetSize() == 0) return;
  const auto range = std::minmax_element(weights.begin(), weights.end());
  const double min = *range.first, max = *range.second;
  // The logarithms below need positive weights, which Check ensures. Weights from 10 to 100000 get
  // the factor 10^-3 and then run from 0.01 to 100. Adding logarithms avoids the product max *
  // min, which could overflow.
  if (max <= 1000.0 && min >= 0.001) return;
  // Afterwards the extreme weights are each other's reciprocals.
  const double factor = std::pow(10.0, -0.5 * (std::log10(max) + std::log10(min)));
  for (double& weight : weights) weight *= factor;
}

void QvgSplineNet::Repair() {
  // A curve has to skip this: without knots in v, CountRows would have nothing to count after the
  // swap.
  if (v.knots.GetSize() > 0) {
    SwapUV();
    RepairRows();
    SwapUV();
  }
  RepairRows();
}

// Keeps at most degree + 1 copies of the end knots and degree copies of each inner one. Each knot
// left out costs one row, dropped or merged, so that the counts still fit afterwards.
void QvgSplineNet::RepairRows() {
  enum class Row : char { kKept, kMerged, kDropped };
  const QvTArray<double> flat = u.ToFlat();
  const unsigned int degree = u.degree, last = flat.GetSize() - 1, columns = CountColumns();
  // Start of the run of end knots. Surplus knots in it only drop rows, since no part follows to
  // merge with.
  unsigned int lastRun = last;
  while (lastRun > 0 && TestKnotsEqual(flat[lastRun - 1], flat[lastRun])) --lastRun;

  // The row i reaches from knot i to knot i + degree + 1.  Where all of these are one knot it
  // reaches nowhere, and goes.  What remains of an inner knot that breaks the spline are two rows,
  // the end of one part and the start of the next.
  std::vector<Row> rows(CountRows(), Row::kKept);
  QvTArray<double> kept;
  kept.Add(flat[0]);
  for (unsigned int j = 1, run = 0; j <= last; ++j) {
    if (!TestKnotsEqual(flat[j - 1], flat[j])) run = j;
    // The first degree copies of a run stay. The knots at j == degree and j == last supply the one
    // more that the two ends need.
    if (j - run < degree || j == degree || j == last) {
      kept.Add(flat[j]);
    } else if (run == 0) {
      rows[j - degree - 1] = Row::kDropped;
    } else {
      // With degree 2 and knots 0 0 0 1 1 1 2 2 2, the third 1 is j = 5. It ends its run, so row
      // 3, the start of the next part, is merged into row 2.
      const bool isStartOfNext = run != lastRun && !TestKnotsEqual(flat[j], flat[j + 1]);
      rows[j - degree] = isStartOfNext ? Row::kMerged : Row::kDropped;
    }
  }

  QvTStructArray<QvgVector3d> newPoles;
  QvTArray<double> newWeights;
  for (unsigned int i = 0; i < rows.size(); ++i) {
    if (rows[i] == Row::kDropped) continue;
    const bool isMerged = rows[i] == Row::kMerged && newPoles.GetSize() > 0;
    // Wraps around while newPoles is empty, but is read only for a merged row, which has one
    // before it.
    const unsigned int before = newPoles.GetSize() - columns;
    for (unsigned int c = 0; c < columns; ++c) {
      const unsigned int k = i * columns + c;
      if (!isMerged) {
        newPoles.Add(poles[k]);
        if (weights.GetSize() > 0) newWeights.Add(weights[k]);
      } else {
        newPoles[before + c] = (newPoles[before + c] + poles[k]) / 2.0;
        if (weights.GetSize() > 0) {
          newWeights[before + c] = (newWeights[before + c] + weights[k]) / 2.0;
        }
      }
    }
  }
  poles = std::move(newPoles);
  weights = std::move(newWeights);
  u = QvgKnots::FromFlat(kept, degree);
}

template <class List>
static void stTranspose(List& list, unsigned int rows, unsigned int columns) {
  if (list.GetSize() == 0) return;
  List transposed;
  transposed.Allocate(list.GetSize());
  for (unsigned int c = 0; c < columns; ++c) {
    for (unsigned int r = 0; r < rows; ++r) transposed.Add(list[r * columns + c]);
  }
  list = std::move(transposed);
}

void QvgSplineNet::SwapUV() {
  // Read before anything moves, since both counts depend on u and the number of poles.
  const unsigned int rows = CountRows(), columns = CountColumns();
  stTranspose(poles, rows, columns);
  stTranspose(weights, rows, columns);
  std::swap(u, v);
}

void QvgSplineNet::ExtendCurved(bool atEnd, double to) {
  struct Homogeneous {
    QvgVector3d point;
    double weight = 0.0;
  };
  const unsigned int degree = u.degree, rows = CountRows(), columns = CountColumns();
  const int last = static_cast<int>(u.knots.GetSize()) - 1;
  const double end = u.knots[atEnd ? last : 0], inner = u.knots[atEnd ? last - 1 : 1];
  // The last span is a Bezier piece.  Seen from its outer end it runs from 0 to 1, and the new
  // part from 0 to this negative number.  Cutting the piece there gives the points of the new part.
  const double s = (to - end) / (inner - end);

  QvTStructArray<QvgVector3d> newPoles(degree * columns);
  QvTArray<double> newWeights(weights.GetSize() > 0 ? degree * columns : 0);
  std::vector<Homogeneous> q(degree + 1);
  for (unsigned int c = 0; c < columns; ++c) {
    for (unsigned int i = 0; i <= degree; ++i) {
      const unsigned int k = (atEnd ? rows - 1 - i : i) * columns + c;
      // Points are multiplied by their weights, so that the cut is also right for rational
      // splines; the division follows below.
      q[i] = {poles[k] * GetWeight(k), GetWeight(k)};
    }
    for (unsigned int r = 1; r <= degree; ++r) {
      // Runs downwards, because q[i - 1] must still hold the value of the round before. After
      // round r, q[r] is final and is a point of the new part.
      for (unsigned int i = degree; i >= r; --i) {
        q[i].point = q[i - 1].point + s * (q[i].point - q[i - 1].point);
        q[i].weight = q[i - 1].weight + s * (q[i].weight - q[i - 1].weight);
      }
    }
    // q[0] is the edge point that the net already has, so only degree rows are new. They are
    // stored in the direction of u: nearest the old edge first at the end, farthest first at the
    // start.
    for (unsigned int i = 1; i <= degree; ++i) {
      const unsigned int k = (atEnd ? i - 1 : degree - i) * columns + c;
      newPoles[k] = q[i].point / q[i].weight;
      if (weights.GetSize() > 0) newWeights[k] = q[i].weight;
    }
  }
  AddSpan(atEnd, to, newPoles, newWeights);
}

void QvgSplineNet::ExtendStraight(bool atEnd, double to, const QvTStructArray<QvgVector3d>& row) {
  const unsigned int degree = u.degree, columns = CountColumns();
  const unsigned int edge = atEnd ? poles.GetSize() - columns : 0;
  QvTStructArray<QvgVector3d> newPoles;
  QvTArray<double> newWeights;
  for (unsigned int i = 0; i < degree; ++i) {
    // With degree 3 this is 1/3, 2/3, 1 at the end and 1, 2/3, 1/3 at the start, so that the
    // outermost new row is `row` itself.
    const double t = (atEnd ? i + 1.0 : degree - i) / degree;
    for (unsigned int c = 0; c < columns; ++c) {
      newPoles.Add(poles[edge + c] + t * (row[c] - poles[edge + c]));
      if (weights.GetSize() > 0) newWeights.Add(weights[edge + c]);
    }
  }
  AddSpan(atEnd, to, newPoles, newWeights);
}

// Expects degree new rows, ordered along u, and an edge knot that counts degree + 1 times.
void QvgSplineNet::AddSpan(bool atEnd, double to, const QvTStructArray<QvgVector3d>& newPoles,
                           const QvTArray<double>& newWeights) {
  const auto join = [atEnd](auto& list, const auto& added) {
    auto joined = atEnd ? list : added;
    joined.Append(atEnd ? added : list);
    list = std::move(joined);
  };
  join(poles, newPoles);
  join(weights, newWeights);
  const unsigned int size = u.knots.GetSize();
  // Has to precede the insertions, which shift the indices at the start. With degree 3,
  // multiplicities 4, 4 become 4, 3, 4, and 4 rows become 7.
  u.mults[atEnd ? size - 1 : 0] = u.degree;
  u.knots.InsertAt(atEnd ? size : 0, to);
  u.mults.InsertAt(atEnd ? size : 0, u.degree + 1);
}

enum_QvStatus QvgSplineNet::Append(const QvgSplineNet& next) {
  constexpr double kWeightTolerance = 1e-9;  // relative
  const unsigned int columns = CountColumns(), joint = poles.GetSize() - columns;
  if (next.u.degree != u.degree || next.CountColumns() != columns) {
    return QvReported(kStatusSevere);
  }
  if (weights.GetSize() > 0 || next.weights.GetSize() > 0) {
    // If the joint weighs 2 here and 4 in `next`, the factor is 0.5. The other columns must agree
    // with it before anything is changed.
    const double factor = GetWeight(joint) / next.GetWeight(0);
    for (unsigned int c = 0; c < columns; ++c) {
      const double wanted = GetWeight(joint + c);
      if (std::fabs(next.GetWeight(c) * factor - wanted) > kWeightTolerance * wanted) {
        return QvReported(kStatusException);
      }
    }
    QvTArray<double> joined;
    // Fills in 1 for a net without weights, as the joined list needs one for each pole.
    for (unsigned int i = 0; i < poles.GetSize(); ++i) joined.Add(GetWeight(i));
    for (unsigned int i = columns; i < next.poles.GetSize(); ++i) {
      joined.Add(next.GetWeight(i) * factor);
    }
    weights = std::move(joined);
  }
  // The first row of `next` is left out, since the last row here stands for both.
  for (unsigned int i = columns; i < next.poles.GetSize(); ++i) poles.Add(next.poles[i]);

  const int last = static_cast<int>(u.knots.GetSize()) - 1;
  // If u ends at 2 and `next` runs from 5 to 7, the shift is -3 and the new end is 4. The first
  // knot of `next` falls on the joint and is skipped; the joint counts degree times, which matches
  // the row left out.
  const double shift = u.knots[last] - next.u.knots[0];
  u.mults[last] = u.degree;
  for (unsigned int i = 1; i < next.u.knots.GetSize(); ++i) {
    u.knots.Add(next.u.knots[i] + shift);
    u.mults.Add(next.u.mults[i]);
  }
  return kStatusOk;
}
