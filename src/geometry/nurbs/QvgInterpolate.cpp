#include "geometry/nurbs/QvgInterpolate.h"

#include <vector>

#include "geometry/core/QvgDomain.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/nurbs/QvgKnots.h"
#include "geometry/nurbs/QvgSplineBasis.h"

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

// ---- Cubics with derivatives at each knot ----------------------------------------------------

// As for degree 5: the two control points of a knot stand at  P + x/3 P'  with x = b, then a.
struct stHermiteKnot {
  stHermiteKnot(const QvTArray<double>& knots, unsigned int i)
      : ways{i == 0 ? 0.0 : knots[i - 1] - knots[i],
             i + 1 == knots.GetSize() ? 0.0 : knots[i + 1] - knots[i]} {}

  QvgVector3d Pole(int k, const QvgVector3d& point, const QvgVector3d& first) const {
    return point + ways[k] / 3.0 * first;
  }

  double ways[2];
};

static void stCubicMultiplicities(unsigned int knots, unsigned int inner,
                                  QvTArray<unsigned int>& mults) {
  for (unsigned int i = 0; i < knots; ++i) mults.Add(i == 0 || i + 1 == knots ? 4u : inner);
}

static enum_QvStatus stCreateCubic(const QvTStructArray<QvgVector3d>& poles,
                                   const QvTArray<double>& knots, unsigned int innerMult,
                                   unsigned int dimension, QvgBSplineCurve*& curve) {
  QvTArray<unsigned int> mults;
  stCubicMultiplicities(knots.GetSize(), innerMult, mults);
  return QvReported(
      QvgBSplineCurve::Create(poles, nullptr, knots, mults, 3, dimension, nullptr, curve));
}

static enum_QvStatus stCreateBicubic(const QvTStructArray<QvgVector3d>& poles,
                                     const QvTArray<double>& uKnots,
                                     const QvTArray<double>& vKnots, unsigned int innerMult,
                                     QvgBSplineSurface*& surface) {
  QvTArray<unsigned int> uMults, vMults;
  stCubicMultiplicities(uKnots.GetSize(), innerMult, uMults);
  stCubicMultiplicities(vKnots.GetSize(), innerMult, vMults);
  return QvReported(QvgBSplineSurface::Create(poles, nullptr, uKnots, vKnots, uMults, vMults, 3, 3,
                                              nullptr, nullptr, surface));
}

// In u for points and v-derivatives, then in v.
enum_QvStatus QvgMakeCubicSplineSurfInterpolation(
    unsigned int, const QvTArray<double>& uKnots, const QvTArray<double>& vKnots,
    const QvTStructArray<QvgVector3d>& points, const QvTStructArray<QvgVector3d>& uDerivatives,
    const QvTStructArray<QvgVector3d>& vDerivatives, const QvTStructArray<QvgVector3d>& twists,
    QvgBSplineSurface*& surface) {
  const unsigned int uCount = uKnots.GetSize(), vCount = vKnots.GetSize();
  const unsigned long long count = 1ULL * uCount * vCount;
  if (!stDoRise(uKnots) || !stDoRise(vKnots) || points.GetSize() != count ||
      uDerivatives.GetSize() != count || vDerivatives.GetSize() != count ||
      (twists.GetSize() && twists.GetSize() != count)) {
    return QvReported(kStatusSevere);
  }
  QvTStructArray<QvgVector3d> poles;
  for (unsigned int i = 0; i < uCount; ++i) {
    const stHermiteKnot u(uKnots, i);
    for (int k = 0; k < 2; ++k) {
      for (unsigned int j = 0; j < vCount; ++j) {
        const unsigned int at = j * uCount + i;
        const QvgVector3d twist = twists.GetSize() ? twists[at] : QvgVector3d();
        const QvgVector3d point = u.Pole(k, points[at], uDerivatives[at]);
        const QvgVector3d along = u.Pole(k, vDerivatives[at], twist);
        const stHermiteKnot v(vKnots, j);
        poles.Add(v.Pole(0, point, along));
        poles.Add(v.Pole(1, point, along));
      }
    }
  }
  return stCreateBicubic(poles, uKnots, vKnots, /*innerMult=*/2, surface);
}

// ---- Cubics with a single condition at each knot ---------------------------------------------

// What four neighbouring control points must add up to.
struct stCubicRow {
  unsigned int first = 0;
  double values[4] = {};
};

// Solves for many splines at once: row r of `data` holds `width` right-hand sides, and becomes as
// many control points.  The diagonal lies within each row, and with rising parameters no pivot
// vanishes.
static void stSolveRows(std::vector<stCubicRow>& rows, std::vector<QvgVector3d>& data,
                        std::size_t width) {
  const auto subtract = [&](std::size_t from, double factor, std::size_t what) {
    for (std::size_t i = 0; i < width; ++i)
      data[from * width + i] -= factor * data[what * width + i];
  };
  for (std::size_t r = 0; r < rows.size(); ++r) {
    const std::size_t first = rows[r].first;
    double row[8] = {};
    std::copy_n(rows[r].values, 4, row);
    for (std::size_t c = first; c < r; ++c) {
      const double factor = row[c - first];
      if (factor == 0.0) continue;
      for (int k = 0; k < 4; ++k) row[c - first + k] -= factor * rows[c].values[k];
      subtract(r, factor, c);
    }
    // From here on a row begins at its diagonal, which is 1.
    const double pivot = row[r - first];
    for (int k = 0; k < 4; ++k) rows[r].values[k] = row[r - first + k] / pivot;
    for (std::size_t i = 0; i < width; ++i) data[r * width + i] *= 1.0 / pivot;
  }
  for (std::size_t r = rows.size(); r-- > 0;) {
    for (std::size_t k = 1; k < 4 && r + k < rows.size(); ++k)
      subtract(r, rows[r].values[k], r + k);
  }
}

enum class stEnds { kTangents, kNatural, kPeriodic };

// The knots of such a cubic, and its conditions in the order of the control points: the first
// point, a condition there, the inner points, a condition at the end, and the last point.
class stCubicSystem {
 public:
  explicit stCubicSystem(const QvTArray<double>& knots) : m_knots(knots) {
    QvTArray<unsigned int> mults;
    stCubicMultiplicities(knots.GetSize(), 1, mults);
    m_flat = QvgKnots{3, knots, mults}.ToFlat();
  }

  std::size_t CountPoles() const { return m_knots.GetSize() + 2; }

  // `data` has that many rows of `width` vectors, and becomes the control points.  Rows that no
  // condition fills are 0.
  void Solve(stEnds ends, std::vector<QvgVector3d>& data, std::size_t width) const {
    if (ends == stEnds::kPeriodic) return SolvePeriodic(data, width);
    const unsigned int last = m_knots.GetSize() - 1;
    const int order = ends == stEnds::kNatural ? 2 : 1;
    std::vector<stCubicRow> rows = {RowAt(0, 0), RowAt(0, order)};
    for (unsigned int i = 1; i < last; ++i) rows.push_back(RowAt(i, 0));
    rows.push_back(RowAt(last, order));
    rows.push_back(RowAt(last, 0));
    stSolveRows(rows, data, width);
  }

 private:
  stCubicRow RowAt(unsigned int knot, int order) const {
    const QvgSplineBasis basis(&m_flat[0], static_cast<int>(CountPoles()), 3, m_knots[knot], order);
    stCubicRow row;
    row.first = basis.first;
    std::copy_n(basis.values[order], 4, row.values);
    return row;
  }

  // How much the second derivative changes from the end back to the start.
  QvgVector3d JumpOfCurvature(const std::vector<QvgVector3d>& poles, std::size_t width,
                              std::size_t column) const {
    QvgVector3d jump;
    for (const unsigned int knot : {0u, m_knots.GetSize() - 1}) {
      const stCubicRow row = RowAt(knot, 2);
      for (int k = 0; k < 4; ++k)
        jump += (knot ? -1.0 : 1.0) * row.values[k] * poles[(row.first + k) * width + column];
    }
    return jump;
  }

  // A periodic spline is one whose tangents at both ends are the same D, not yet known.  It depends
  // on D evenly:  S = S0 + D s,  with the spline S0 for the tangents 0, and s for the points 0 and
  // the tangents 1.  The jumps of the second derivatives, J0 and j, tell  D = -J0 / j.
  void SolvePeriodic(std::vector<QvgVector3d>& data, std::size_t width) const {
    const std::size_t count = CountPoles(), wide = width + 1;
    std::vector<QvgVector3d> both(count * wide);
    for (std::size_t r = 0; r < count; ++r) {
      const bool isEnd = r == 1 || r + 2 == count;
      for (std::size_t i = 0; i < width && !isEnd; ++i) both[r * wide + i] = data[r * width + i];
      if (isEnd) both[r * wide + width] = {1, 0, 0};
    }
    Solve(stEnds::kTangents, both, wide);
    const double jump = JumpOfCurvature(both, wide, width).x;
    for (std::size_t i = 0; i < width; ++i) {
      const QvgVector3d tangent = JumpOfCurvature(both, wide, i) * (-1.0 / jump);
      for (std::size_t r = 0; r < count; ++r)
        data[r * width + i] = both[r * wide + i] + both[r * wide + width].x * tangent;
    }
  }

  const QvTArray<double>& m_knots;
  QvTArray<double> m_flat;
};

static QvTStructArray<QvgVector3d> stAsList(const std::vector<QvgVector3d>& poles) {
  QvTStructArray<QvgVector3d> list;
  for (const QvgVector3d& pole : poles) list.Add(pole);
  return list;
}

// One spline through the points.
static enum_QvStatus stMakeCubic(unsigned int dimension, const QvTArray<double>& knots,
                                 const QvTStructArray<QvgVector3d>& points, stEnds ends,
                                 const QvTStructArray<QvgVector3d>* tangents,
                                 QvgBSplineCurve*& curve) {
  if (points.GetSize() != knots.GetSize() || !stDoRise(knots)) return QvReported(kStatusSevere);
  const unsigned int last = knots.GetSize() - 1;
  const stCubicSystem system(knots);
  std::vector<QvgVector3d> data(system.CountPoles());
  data.front() = points[0];
  data.back() = points[last];
  for (unsigned int i = 1; i < last; ++i) data[i + 1] = points[i];
  if (tangents) {
    data[1] = (*tangents)[0];
    data[last + 1] = (*tangents)[1];
  }
  system.Solve(ends, data, 1);
  return stCreateCubic(stAsList(data), knots, /*innerMult=*/1, dimension, curve);
}

enum_QvStatus QvgSatCubicSplineCurveInterpolation(unsigned int dimension,
                                                  const QvTArray<double>& knots,
                                                  const QvTStructArray<QvgVector3d>& points,
                                                  QvgBSplineCurve*& curve) {
  return stMakeCubic(dimension, knots, points, stEnds::kNatural, nullptr, curve);
}

enum_QvStatus QvgProeBiCubicSplineCurveInterpolation(
    unsigned int dimension, const QvTArray<double>& knots,
    const QvTStructArray<QvgVector3d>& points, const QvTStructArray<QvgVector3d>* endTangents,
    bool periodic, QvgBSplineCurve*& curve) {
  if (endTangents ? endTangents->GetSize() != 2 : !periodic) return QvReported(kStatusSevere);
  return stMakeCubic(dimension, knots, points, endTangents ? stEnds::kTangents : stEnds::kPeriodic,
                     endTangents, curve);
}

// In u for the points and for the v-tangents at both ends, then in v.
enum_QvStatus QvgProeBiCubicSplineSurfInterpolation(
    const QvTArray<double>& uKnots, const QvTArray<double>& vKnots,
    const QvTStructArray<QvgVector3d>& points, const QvTStructArray<QvgVector3d>* uTangents,
    const QvTStructArray<QvgVector3d>* vTangents, const QvTStructArray<QvgVector3d>* twists,
    bool periodicU, bool periodicV, QvgBSplineSurface*& surface) {
  const unsigned int uCount = uKnots.GetSize(), vCount = vKnots.GetSize();
  if (!stDoRise(uKnots) || !stDoRise(vKnots) || points.GetSize() != 1ULL * uCount * vCount ||
      (uTangents ? uTangents->GetSize() != 2ULL * vCount : !periodicU) ||
      (vTangents ? vTangents->GetSize() != 2ULL * uCount : !periodicV) ||
      (twists ? twists->GetSize() != 4 : !periodicU && !periodicV)) {
    return QvReported(kStatusSevere);
  }

  // A column for each v knot, and two for the v-tangents.
  const stCubicSystem inU(uKnots), inV(vKnots);
  const std::size_t width = vCount + 2;
  std::vector<QvgVector3d> across(inU.CountPoles() * width);
  const auto fillRow = [&](std::size_t row, unsigned int i) {
    for (unsigned int j = 0; j < vCount; ++j) across[row * width + j] = points[i * vCount + j];
    for (int end = 0; vTangents && end < 2; ++end)
      across[row * width + vCount + end] = (*vTangents)[end * uCount + i];
  };
  fillRow(0, 0);
  for (unsigned int i = 1; i + 1 < uCount; ++i) fillRow(i + 1, i);
  fillRow(uCount + 1, uCount - 1);
  for (int end = 0; end < 2; ++end) {
    QvgVector3d* const row = &across[(end ? uCount : 1) * width];
    for (unsigned int j = 0; uTangents && j < vCount; ++j) row[j] = (*uTangents)[end * vCount + j];
    for (int k = 0; twists && k < 2; ++k) row[vCount + k] = (*twists)[2 * end + k];
  }
  inU.Solve(uTangents ? stEnds::kTangents : stEnds::kPeriodic, across, width);

  // Now a column for each control point in u.
  const std::size_t uPoles = inU.CountPoles(), vPoles = inV.CountPoles();
  std::vector<QvgVector3d> along(vPoles * uPoles);
  for (std::size_t i = 0; i < uPoles; ++i) {
    const QvgVector3d* const row = &across[i * width];
    along[i] = row[0];
    along[uPoles + i] = row[vCount];
    for (unsigned int j = 1; j + 1 < vCount; ++j) along[(j + 1) * uPoles + i] = row[j];
    along[vCount * uPoles + i] = row[vCount + 1];
    along[(vCount + 1) * uPoles + i] = row[vCount - 1];
  }
  inV.Solve(vTangents ? stEnds::kTangents : stEnds::kPeriodic, along, uPoles);

  QvTStructArray<QvgVector3d> poles;
  for (std::size_t i = 0; i < uPoles; ++i)
    for (std::size_t j = 0; j < vPoles; ++j) poles.Add(along[j * uPoles + i]);
  return stCreateBicubic(poles, uKnots, vKnots, /*innerMult=*/1, surface);
}

// ---- Cubics that choose their knots ----------------------------------------------------------

// A parabola: its middle control point follows from the share r of the way at which the middle
// point stands.
static enum_QvStatus stInterpolateThreePoints(unsigned int dimension,
                                              const QvTStructArray<QvgVector3d>& points,
                                              const QvTArray<double>& t, QvgBSplineCurve*& curve) {
  const double r = (t[1] - t[0]) / (t[2] - t[0]);
  QvTStructArray<QvgVector3d> poles;
  poles.Add(points[0]);
  poles.Add((points[1] - (1.0 - r) * (1.0 - r) * points[0] - r * r * points[2]) *
            (1.0 / (2.0 * r * (1.0 - r))));
  poles.Add(points[2]);
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  for (const int end : {0, 2}) {
    knots.Add(t[end]);
    mults.Add(3u);
  }
  return QvReported(
      QvgBSplineCurve::Create(poles, nullptr, knots, mults, 2, dimension, nullptr, curve));
}

// Inner knots are averages of three parameters in a row, so that there are as many control points
// as points.  `knots` receives the different ones.
static enum_QvStatus stInterpolatePoints(unsigned int dimension,
                                         const QvTStructArray<QvgVector3d>& points,
                                         const QvTArray<double>& t, QvTArray<double>& knots,
                                         QvgBSplineCurve*& curve) {
  const unsigned int count = points.GetSize();
  knots.Add(t[0]);
  for (unsigned int i = 1; i + 3 < count; ++i) knots.Add((t[i] + t[i + 1] + t[i + 2]) / 3.0);
  knots.Add(t[count - 1]);
  if (!stDoRise(knots)) return QvReported(kStatusSevere);
  QvTArray<unsigned int> mults;
  stCubicMultiplicities(knots.GetSize(), 1, mults);
  const QvTArray<double> flat = QvgKnots{3, knots, mults}.ToFlat();

  std::vector<stCubicRow> rows(count);
  std::vector<QvgVector3d> poles;
  for (unsigned int i = 0; i < count; ++i) {
    const QvgSplineBasis basis(&flat[0], static_cast<int>(count), 3, t[i], 0);
    rows[i].first = basis.first;
    std::copy_n(basis.values[0], 4, rows[i].values);
    poles.push_back(points[i]);
  }
  stSolveRows(rows, poles, 1);
  return stCreateCubic(stAsList(poles), knots, /*innerMult=*/1, dimension, curve);
}

enum_QvStatus QvgSplineCurveInterpolation(unsigned int dimension,
                                          const QvTStructArray<QvgVector3d>& points,
                                          const QvTStructArray<QvgVector3d>& tangents,
                                          QvgBSplineCurve*& curve, QvTArray<double>* parameters) {
  const unsigned int count = points.GetSize();
  const bool isShort = !tangents.GetSize() && count <= 3;
  QvTArray<double> t;
  if (parameters) t = *parameters;
  while (isShort && t.GetSize() > count) t.RemoveAt(count);
  for (unsigned int i = 0; !parameters && i < count; ++i)
    t.Add(i == 0 ? 0.0 : t[i - 1] + points[i].Distance(points[i - 1]));
  for (unsigned int i = 1; !parameters && !isShort && i < count; ++i)
    t[i] = i + 1 == count ? 1.0 : t[i] / t[count - 1];
  if (t.GetSize() != count || !stDoRise(t) ||
      (tangents.GetSize() && tangents.GetSize() != count)) {
    return QvReported(kStatusSevere);
  }

  if (tangents.GetSize()) {
    QvTStructArray<QvgVector3d> poles;
    for (unsigned int i = 0; i < count; ++i)
      for (int k = 0; k < 2; ++k)
        poles.Add(stHermiteKnot(t, i).Pole(k, points[i], tangents[i]));
    return stCreateCubic(poles, t, /*innerMult=*/2, dimension, curve);
  }
  if (count == 2) {
    QvPtr<QvgBSplineCurve> line;
    QV_RETURN_IF_FAILED(
        QvgBSplineCurve::CreateLineSegment(points[0], points[1], dimension, QvOut(line)));
    QV_RETURN_IF_FAILED(line->Reparametrize({t[0], t[1]}));
    curve = line.Release();
    return kStatusOk;
  }
  if (count == 3) return stInterpolateThreePoints(dimension, points, t, curve);
  QvTArray<double> knots;
  QV_RETURN_IF_FAILED(stInterpolatePoints(dimension, points, t, knots, curve));
  if (parameters) *parameters = knots;
  return kStatusOk;
}
