#include <algorithm>
#include <climits>
#include <memory>
#include <vector>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgDomain.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/nurbs/CCurveNode.h"
#include "geometry/nurbs/CSurfNode.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgApproximate.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/shape/QvgSurfaceBreaks.h"

// The domain is a grid of cells, and each cell has a bicubic patch that the surface's corners fix:
// their points, tangents and twists.  Where a patch strays, its cell is halved; where it only
// strays from a few of the surface's own pieces, it is cut beside these.  The knots belong to the
// whole grid, so that in the end the patches of all its cells make up one B-spline surface.

namespace {

// Parameters closer than this are one knot.
constexpr double kSameKnot = 1e-8;

// Places within a cell that fit no regular wave.  What is found there may be a little less than the
// worst, hence the margin.
constexpr double kSamples[] = {0.0, 0.17, 0.46, 0.79, 1.0};
constexpr double kMargin = 0.8;

class Knots {
 public:
  // Both ends come first: a break next to one must not take its place.
  Knots(const QvgInterval& range, const QvTArray<double>* breaks)
      : m_values{range.Min(), range.Max()} {
    if (!breaks) return;
    for (const double value : *breaks) {
      if (range.IsPointIn(value, /*strict=*/false)) Insert(value);
    }
  }

  bool Has(double value) const {
    const auto next = std::lower_bound(m_values.begin(), m_values.end(), value);
    return (next != m_values.end() && *next - value <= kSameKnot) ||
           (next != m_values.begin() && value - next[-1] <= kSameKnot);
  }
  void Insert(double value) {
    if (Has(value)) return;
    const auto next = std::upper_bound(m_values.begin(), m_values.end(), value);
    const auto index = m_indices.begin() + (next - m_values.begin());
    m_indices.insert(index, QvIndexBetween(index[-1], *index));
    m_values.insert(next, value);
  }
  /// The index of the last knot that is not above the value.
  int Find(double value) const {
    int i = static_cast<int>(std::upper_bound(m_values.begin(), m_values.end(), value) -
                             m_values.begin()) - 1;
    while (i + 1 < Count() && QvgMath::IsLess(m_values[i + 1], value)) ++i;
    return std::max(i, 0);
  }

  int Count() const { return static_cast<int>(m_values.size()); }
  double operator[](int i) const { return m_values[i]; }
  unsigned int IndexOf(int i) const { return m_indices[i]; }

 private:
  std::vector<double> m_values;
  std::vector<unsigned int> m_indices{0, 0};  // see CSurfNode
};

/// A bicubic Bezier patch over a cell.
struct Patch {
  QvgVector3d poles[4][4];  // u outside

  /// The point at (s, t) in [0, 1] x [0, 1].
  QvgVector3d At(double s, double t) const {
    const auto weights = [](double x, double (&b)[4]) {
      const double y = 1.0 - x;
      b[0] = y * y * y, b[1] = 3.0 * y * y * x, b[2] = 3.0 * y * x * x, b[3] = x * x * x;
    };
    double bu[4], bv[4];
    weights(s, bu);
    weights(t, bv);
    QvgVector3d point;
    for (int i = 0; i < 4; ++i) {
      for (int j = 0; j < 4; ++j) point += bu[i] * bv[j] * poles[i][j];
    }
    return point;
  }
};

class SurfaceApproximation {
 public:
  SurfaceApproximation(const QvgSurface& surface, const QvgDomain& domain, double tolerance,
                       const QvTArray<double>* uBreaks, const QvTArray<double>* vBreaks,
                       const QvgSurface* guide, std::size_t budget)
      : m_surface(surface),
        m_guide(guide),
        m_tolerance(tolerance),
        m_budget(budget),
        m_knots{{domain.Range(0), uBreaks}, {domain.Range(1), vBreaks}} {
    for (const int axis : {0, 1}) FindBreaks(axis, domain.Range(axis));
  }

  enum_QvStatus Refine() {
    std::vector<QvgDomain> cells;
    AddGridCells(0, m_knots[0].Count() - 1, 0, m_knots[1].Count() - 1, cells);
    bool isFirst = true;
    while (!cells.empty()) {
      if (!isFirst && IsOverBudget()) break;
      std::vector<QvgDomain> next;
      std::size_t done = 0;
      while (done < cells.size()) {
        QV_RETURN_IF_FAILED(RefineCell(cells[done++], next));
        if (!isFirst && IsOverBudget()) break;
      }
      next.insert(next.end(), cells.begin() + done, cells.end());
      isFirst = false;
      cells = CutAtKnots(next);
      if (cells.empty()) cells = ReopenCutCells();
    }
    QV_RETURN_IF_FAILED(MeasureRest(cells));
    return MeasureRest(ReopenCutCells());
  }

  enum_QvStatus MakeSurface(QvgBSplineSurface*& result) const {
    const int nu = m_knots[0].Count(), nv = m_knots[1].Count();
    const int columns = 3 * nv - 2;
    QvTStructArray<QvgVector3d> poles;
    poles.SetSize((3 * nu - 2) * columns);
    for (int i = 0; i + 1 < nu; ++i) {
      for (int j = 0; j + 1 < nv; ++j) {
        Patch patch;
        QV_RETURN_IF_FAILED(MakePatch(GridCell(i, j), patch));
        for (int r = 0; r < 4; ++r) {
          for (int c = 0; c < 4; ++c) poles[(3 * i + r) * columns + 3 * j + c] = patch.poles[r][c];
        }
      }
    }
    QvTArray<double> knots[2];
    QvTArray<unsigned int> mults[2];
    for (int axis = 0; axis < 2; ++axis) {
      const int last = m_knots[axis].Count() - 1;
      for (int i = 0; i <= last; ++i) {
        knots[axis].Add(m_knots[axis][i]);
        mults[axis].Add(i == 0 || i == last ? 4u : 3u);
      }
    }
    return QvgBSplineSurface::Create(poles, nullptr, knots[0], knots[1], mults[0], mults[1], 3, 3,
                                     nullptr, nullptr, result);
  }

  enum_QvStatus MakeNodes(CSurfNode*& nodes) const {
    const auto deleteAll = [](CSurfNode* node) { node->DeleteNodeList(); };
    std::unique_ptr<CSurfNode, decltype(deleteAll)> start(nullptr, deleteAll);
    CSurfNode* below = nullptr;  // the next node
    for (int j = 0; j < m_knots[1].Count(); ++j) {
      CSurfNode *row = nullptr, *last = nullptr;
      for (int i = 0; i < m_knots[0].Count(); ++i) {
        QvgVector3d der[9];
        const QvgVector2d uv(m_knots[0][i], m_knots[1][j]);
        QV_RETURN_IF_FAILED(EvaluateNode(uv, /*uSide=*/i > 0, /*vSide=*/j > 0, der));
        CSurfNode* const node =
            new CSurfNode(uv, der, m_knots[0].IndexOf(i), m_knots[1].IndexOf(j));
        if (!start) start.reset(node);
        if (last) last->Insert(node, kSurfNodeRight);
        if (below) below->Insert(node, kSurfNodeHight);
        if (below) below = below->GetRight();
        if (!row) row = node;
        last = node;
      }
      below = row;
    }
    nodes = start.release();
    return kStatusOk;
  }

  double Deviation() const { return m_deviation; }

 private:
  struct Corner {
    QvgVector3d point, su, sv, suv;
  };
  struct Cut {
    int axis = 0;
    double at = 0.0;
    bool isFound = false;
  };
  using Places = std::vector<double>;

  QvgDomain GridCell(int i, int j) const {
    return {{m_knots[0][i], m_knots[1][j]}, {m_knots[0][i + 1], m_knots[1][j + 1]}};
  }
  void AddGridCells(int uFrom, int uTo, int vFrom, int vTo, std::vector<QvgDomain>& cells) const {
    for (int i = uFrom; i < uTo; ++i) {
      for (int j = vFrom; j < vTo; ++j) cells.push_back(GridCell(i, j));
    }
  }
  bool IsOverBudget() const {
    const std::size_t nu = m_knots[0].Count(), nv = m_knots[1].Count();
    return (3 * nu - 2) * (3 * nv - 2) >= m_budget;
  }
  // Whether knots of other cells run through this one.
  bool IsCut(const QvgDomain& cell) const {
    return m_knots[0].Find(cell.Max().x) - m_knots[0].Find(cell.Min().x) > 1 ||
           m_knots[1].Find(cell.Max().y) - m_knots[1].Find(cell.Min().y) > 1;
  }
  std::vector<QvgDomain> CutAtKnots(const std::vector<QvgDomain>& cells) const {
    std::vector<QvgDomain> cut;
    for (const QvgDomain& cell : cells) {
      if (!IsCut(cell)) {
        cut.push_back(cell);
        continue;
      }
      const int u0 = m_knots[0].Find(cell.Min().x), u1 = m_knots[0].Find(cell.Max().x);
      const int v0 = m_knots[1].Find(cell.Min().y), v1 = m_knots[1].Find(cell.Max().y);
      AddGridCells(u0, std::max(u1, u0 + 1), v0, std::max(v1, v0 + 1), cut);
    }
    return cut;
  }
  // The parts of cells that were done before they were cut.  Each has a patch of its own, which may
  // stray where that of the whole did not: a short slope at its corner leads far away.
  std::vector<QvgDomain> ReopenCutCells() {
    const auto cut = std::partition(m_done.begin(), m_done.end(),
                                    [&](const QvgDomain& cell) { return !IsCut(cell); });
    const std::vector<QvgDomain> cells(cut, m_done.end());
    m_done.erase(cut, m_done.end());
    return CutAtKnots(cells);
  }

  static enum_QvStatus Evaluate(const QvgSurface& surface, const QvgVector2d& uv, int order,
                                bool uSide, bool vSide, QvgVector3d* out) {
    return surface.Evaluate(uv, order, QvgMath::TolEvalPt(), /*onExtension=*/true, out, uSide,
                            vSide);
  }
  // One at an end of the range counts too, unless the surface ends there.
  void FindBreaks(int axis, const QvgInterval& range) {
    m_hair[axis] = 1e-9 * range.Length();
    const QvgInterval whole = m_surface.GetDomain().Range(axis);
    QvgFindBreaks(m_surface, axis,
                  {std::max(range.Min() - m_hair[axis], std::min(range.Min(), whole.Min())),
                   std::min(range.Max() + m_hair[axis], std::max(range.Max(), whole.Max()))},
                  m_breaks[axis]);
  }

  // The derivatives are taken from inside the cell.  At a kink kinds differ in which they tell, so
  // that there it is a hair inside.
  enum_QvStatus FindCorner(const QvgVector2d& uv, bool uSide, bool vSide, Corner& corner) const {
    QvgVector2d inside = uv;
    for (const int axis : {0, 1}) {
      const QvTArray<double>& kinks = m_breaks[axis].kinks;
      const double hair = m_hair[axis];
      const double* const kink = std::lower_bound(kinks.begin(), kinks.end(), uv[axis] - hair);
      const bool fromBelow = axis == 0 ? uSide : vSide;
      if (kink != kinks.end() && *kink <= uv[axis] + hair) {
        inside[axis] = fromBelow ? *kink - hair : *kink + hair;
      }
    }
    QV_RETURN_IF_FAILED(EvaluateCorner(inside, uSide, vSide, corner));
    return inside == uv ? kStatusOk : m_surface.EvaluatePoint(uv, corner.point);
  }

  // What the surface lacks comes from the guide, or is zero.
  enum_QvStatus EvaluateCorner(const QvgVector2d& uv, bool uSide, bool vSide,
                               Corner& corner) const {
    QvgVector3d d[QvgDerivatives::Count(2, 2)];
    const auto at = [](QvgVector3d* list, int i, int j, int order) {
      return list[QvgDerivatives::Index(i, j, order)];
    };
    if (!QvFailed(Evaluate(m_surface, uv, 2, uSide, vSide, d))) {
      corner = {d[0], at(d, 1, 0, 2), at(d, 0, 1, 2), at(d, 1, 1, 2)};
      return kStatusOk;
    }
    QvgVector3d g[QvgDerivatives::Count(2, 2)];
    const bool isGuided = m_guide && !QvFailed(Evaluate(*m_guide, uv, 2, uSide, vSide, g));
    corner = Corner();
    if (isGuided) corner = {g[0], at(g, 1, 0, 2), at(g, 0, 1, 2), at(g, 1, 1, 2)};
    if (!QvFailed(Evaluate(m_surface, uv, 1, uSide, vSide, d))) {
      corner.point = d[0];
      corner.su = at(d, 1, 0, 1);
      corner.sv = at(d, 0, 1, 1);
      return kStatusOk;
    }
    return m_surface.EvaluatePoint(uv, corner.point);
  }

  // As many derivatives as the surface has.
  enum_QvStatus EvaluateNode(const QvgVector2d& uv, bool uSide, bool vSide,
                             QvgVector3d (&der)[9]) const {
    if (!QvFailed(Evaluate(m_surface, uv, 2, uSide, vSide, der))) return kStatusOk;
    Corner corner;
    QV_RETURN_IF_FAILED(EvaluateCorner(uv, uSide, vSide, corner));
    std::fill(der, der + 9, QvgVector3d());
    der[0] = corner.point;
    der[QvgDerivatives::Index(1, 0, 2)] = corner.su;
    der[QvgDerivatives::Index(0, 1, 2)] = corner.sv;
    der[QvgDerivatives::Index(1, 1, 2)] = corner.suv;
    return kStatusOk;
  }

  enum_QvStatus MakePatch(const QvgDomain& cell, Patch& patch) const {
    const QvgVector2d size = cell.Diagonal();
    for (int i = 0; i < 2; ++i) {
      for (int j = 0; j < 2; ++j) {
        Corner corner;
        QV_RETURN_IF_FAILED(FindCorner(cell.Corner(i, j), i != 0, j != 0, corner));
        // From the corner into the cell.
        const int row = 3 * i, column = 3 * j;
        const int nextRow = 1 + i, nextColumn = 1 + j;
        const QvgVector3d alongU = corner.su * (i ? -size.x / 3.0 : size.x / 3.0);
        const QvgVector3d alongV = corner.sv * (j ? -size.y / 3.0 : size.y / 3.0);
        const double twist = (i == j ? 1.0 : -1.0) * size.x * size.y / 9.0;
        patch.poles[row][column] = corner.point;
        patch.poles[nextRow][column] = corner.point + alongU;
        patch.poles[row][nextColumn] = corner.point + alongV;
        patch.poles[nextRow][nextColumn] = corner.point + alongU + alongV + corner.suv * twist;
      }
    }
    return kStatusOk;
  }

  // The largest distance at the sample places; the corners are exact.
  enum_QvStatus Measure(const QvgDomain& cell, double& deviation) const {
    if (!theSearchEffort.Spend(50)) return kStatusSevere;
    Patch patch;
    QV_RETURN_IF_FAILED(MakePatch(cell, patch));
    double worst = 0.0;
    for (const double s : kSamples) {
      for (const double t : kSamples) {
        if ((s == 0.0 || s == 1.0) && (t == 0.0 || t == 1.0)) continue;
        QvgVector3d exact;
        QV_RETURN_IF_FAILED(m_surface.EvaluatePoint(cell.PointAt(s, t), exact));
        worst = std::max(worst, exact.SquareDistance(patch.At(s, t)));
      }
    }
    deviation = std::sqrt(worst);
    return kStatusOk;
  }

  // The ends and middles of the surface's own pieces within a cell, by turns.
  Places PlacesOfPieces(const QvgDomain& cell, int axis) const {
    const QvgInterval range = cell.Range(axis);
    const QvTArray<double>& breaks = m_breaks[axis].all;
    Places places{range.Min()};
    const auto add = [&](double end) {
      places.push_back((places.back() + end) / 2.0);
      places.push_back(end);
    };
    const double* next = std::upper_bound(breaks.begin(), breaks.end(), range.Min());
    for (; next != breaks.end() && *next < range.Max(); ++next) add(*next);
    add(range.Max());
    return places;
  }

  // Looks at each piece of a cell that has several: a detail may lie between all sample places.
  // Where some stray, `cut` stands beside them, unless they are everywhere.
  enum_QvStatus MeasurePieces(const QvgDomain& cell, double& deviation, Cut& cut) const {
    const Places places[2] = {PlacesOfPieces(cell, 0), PlacesOfPieces(cell, 1)};
    const unsigned long long count = 1ULL * places[0].size() * places[1].size();
    // Where an import can't afford them, the sample places have to do.
    if (count == 9 || !theSearchEffort.Take(2 * count)) return kStatusOk;
    Patch patch;
    QV_RETURN_IF_FAILED(MakePatch(cell, patch));
    const QvgVector2d size = cell.Diagonal();
    int first[2] = {INT_MAX, INT_MAX}, last[2] = {-1, -1};  // of the places that stray
    for (int i = 0; i < static_cast<int>(places[0].size()); ++i) {
      for (int j = 0; j < static_cast<int>(places[1].size()); ++j) {
        const QvgVector2d uv(places[0][i], places[1][j]), way = uv - cell.Min();
        QvgVector3d exact;
        QV_RETURN_IF_FAILED(m_surface.EvaluatePoint(uv, exact));
        const double distance = exact.Distance(patch.At(way.x / size.x, way.y / size.y));
        deviation = std::max(deviation, distance);
        if (!Strays(distance)) continue;
        first[0] = std::min(first[0], i), last[0] = std::max(last[0], i);
        first[1] = std::min(first[1], j), last[1] = std::max(last[1], j);
      }
    }
    double widest = 0.0;
    for (int axis = 0; axis < 2 && last[0] >= 0; ++axis) {
      const Places& all = places[axis];
      // A piece strays with either of its ends.
      const int before = (first[axis] - 1) & ~1, after = (last[axis] + 2) & ~1;
      const auto consider = [&](int end, double left) {
        if (m_knots[axis].Has(all[end]) || left / size[axis] <= widest) return;
        widest = left / size[axis];
        cut = {axis, all[end], true};
      };
      if (before > 0) consider(before, all[before] - all.front());
      if (after + 1 < static_cast<int>(all.size())) consider(after, all.back() - all[after]);
    }
    return kStatusOk;
  }

  bool Strays(double deviation) const { return deviation > kMargin * m_tolerance; }

  // Pieces cost more than the sample places, and are looked at where these show nothing.
  enum_QvStatus FindDeviation(const QvgDomain& cell, double& deviation, Cut& cut) const {
    QV_RETURN_IF_FAILED(Measure(cell, deviation));
    return Strays(deviation) ? kStatusOk : MeasurePieces(cell, deviation, cut);
  }

  enum_QvStatus RefineCell(const QvgDomain& cell, std::vector<QvgDomain>& halves) {
    double deviation = 0.0;
    Cut cut;
    QV_RETURN_IF_FAILED(FindDeviation(cell, deviation, cut));
    const bool strays = Strays(deviation);
    if (strays && !cut.isFound) QV_RETURN_IF_FAILED(PreferAxis(cell, deviation, cut.axis));
    if (!strays || !ChooseCut(cell, cut)) {
      m_deviation = std::max(m_deviation, deviation);
      m_done.push_back(cell);
      return kStatusOk;
    }
    m_knots[cut.axis].Insert(cut.at);
    QvgVector2d end = cell.Max(), start = cell.Min();
    end[cut.axis] = start[cut.axis] = cut.at;
    halves.push_back({cell.Min(), end});
    halves.push_back({start, cell.Max()});
    return kStatusOk;
  }

  // No patch follows a kink, so that a cell is cut at the one nearest to its middle, if any.
  double PlaceOfCut(const QvgDomain& cell, int axis) const {
    const QvgInterval range = cell.Range(axis);
    const QvTArray<double>& kinks = m_breaks[axis].kinks;
    const int count = kinks.GetSize();
    const int behind = std::lower_bound(kinks.begin(), kinks.end(), range.Mid()) - kinks.begin();
    double place = range.Mid(), nearest = range.Length() / 2.0;
    for (int i = std::max(behind - 1, 0); i < std::min(behind + 1, count); ++i) {
      const double distance = std::fabs(kinks[i] - range.Mid());
      if (!(distance < nearest) || m_knots[axis].Has(kinks[i])) continue;
      nearest = distance;
      place = kinks[i];
    }
    return place;
  }

  // Cuts across the direction that leaves less.  On waves neither helps at first, and the one along
  // them would win for ever; then the one that changes most is the one across them.
  enum_QvStatus PreferAxis(const QvgDomain& cell, double deviation, int& axis) const {
    double left[2] = {0.0, 0.0};
    for (int a = 0; a < 2; ++a) {
      QvgVector2d end = cell.Max(), start = cell.Min();
      end[a] = start[a] = PlaceOfCut(cell, a);
      for (const QvgDomain& part : {QvgDomain(cell.Min(), end), QvgDomain(start, cell.Max())}) {
        double ofPart = 0.0;
        Cut next;
        QV_RETURN_IF_FAILED(FindDeviation(part, ofPart, next));
        left[a] = std::max(left[a], ofPart);
      }
    }
    const bool helps = std::min(left[0], left[1]) <= 0.5 * deviation;
    const bool isU = helps ? left[0] < left[1]
                           : std::fabs(left[0] - deviation) > std::fabs(left[1] - deviation);
    axis = isU ? 0 : 1;
    return kStatusOk;
  }

  // Knots that other cells put inside this one come first.  False when the cell is too narrow:
  // where the surface jumps, halving would never end.
  bool ChooseCut(const QvgDomain& cell, Cut& cut) const {
    for (const int a : {cut.axis, 1 - cut.axis}) {
      const int from = m_knots[a].Find(cell.Min()[a]), to = m_knots[a].Find(cell.Max()[a]);
      if (to - from <= 1) continue;
      cut = {a, m_knots[a][(from + to) / 2], true};
      return true;
    }
    if (cut.isFound) return true;
    cut.at = PlaceOfCut(cell, cut.axis);
    return !m_knots[cut.axis].Has(cut.at);
  }

  // What the budget has left undone still belongs to the result.
  enum_QvStatus MeasureRest(const std::vector<QvgDomain>& cells) {
    for (const QvgDomain& cell : cells) {
      double deviation = 0.0;
      Cut cut;
      QV_RETURN_IF_FAILED(Measure(cell, deviation));
      QV_RETURN_IF_FAILED(MeasurePieces(cell, deviation, cut));
      m_deviation = std::max(m_deviation, deviation);
    }
    return kStatusOk;
  }

  const QvgSurface& m_surface;
  const QvgSurface* m_guide;
  const double m_tolerance;
  const std::size_t m_budget;
  Knots m_knots[2];
  QvgBreaks m_breaks[2];  // of the surface
  double m_hair[2] = {0.0, 0.0};  // what is next to nothing along u and v
  std::vector<QvgDomain> m_done;
  double m_deviation = 0.0;
};

}  // namespace

// `take` gets the finished approximation, and answers a status.
template <class Take>
static enum_QvStatus stApproximate(const QvgSurface& surface, const QvgDomain& domain,
                                   double tolerance, const QvTArray<double>* uBreaks,
                                   const QvTArray<double>* vBreaks, const QvgSurface* guide,
                                   unsigned int maxCtrlPoints, Take take) {
  const QvgVector2d size = domain.Diagonal();
  if (!(size.x > kSameKnot && size.y > kSameKnot)) return QvReported(kStatusInvalidInput);
  enum_QvStatus status = kStatusOk;
  QV_RETURN_IF_FAILED(QvgGuarded([&] {
    SurfaceApproximation approximation(surface, domain, tolerance, uBreaks, vBreaks, guide,
                                       maxCtrlPoints);
    status = approximation.Refine();
    if (!QvFailed(status)) status = take(approximation);
  }));
  return QvReported(status);
}

enum_QvStatus QvApproxSurface(const QvgSurface& surface, const QvgDomain& domain,
                              const double& tolerance, const QvTArray<double>* uBreaks,
                              const QvTArray<double>* vBreaks, const QvgSurface* guide,
                              QvgBSplineSurface*& result, const unsigned int* maxCtrlPoints,
                              double* deviation) {
  return stApproximate(surface, domain, tolerance, uBreaks, vBreaks, guide,
                       maxCtrlPoints ? *maxCtrlPoints : QvgApproxParameters::kUsualCtrlPoints,
                       [&](const SurfaceApproximation& approximation) {
                         QV_RETURN_IF_FAILED(approximation.MakeSurface(result));
                         if (deviation) *deviation = approximation.Deviation();
                         return kStatusOk;
                       });
}

// Either result may be unwanted.
static enum_QvStatus stApproximateWithin(const QvgSurface& surface, const QvgDomain& domain,
                                         double tolerance, QvgBSplineSurface** result,
                                         CSurfNode** nodes) {
  if (!(tolerance > 0.0)) return QvReported(kStatusInvalidInput);
  // Between the sample places a patch can be off by a tenth more than the tolerance.
  const double aim = kMargin * tolerance;
  return stApproximate(surface, domain, aim, nullptr, nullptr, nullptr,
                       QvgApproxParameters::kUsualCtrlPoints,
                       [&](const SurfaceApproximation& approximation) {
                         if (!(approximation.Deviation() <= kMargin * aim)) return kStatusSevere;
                         QvPtr<QvgBSplineSurface> made;
                         if (result) QV_RETURN_IF_FAILED(approximation.MakeSurface(QvOut(made)));
                         if (nodes) QV_RETURN_IF_FAILED(approximation.MakeNodes(*nodes));
                         if (result) *result = made.Release();
                         return kStatusOk;
                       });
}

enum_QvStatus QvApproximateSurface(const QvgSurface& surface, const QvgDomain& domain,
                                   const double& tolerance, QvgBSplineSurface*& result) {
  return stApproximateWithin(surface, domain, tolerance, &result, nullptr);
}

enum_QvStatus QvApproximateSurface(const QvgSurface& surface, const QvgDomain& domain,
                                   const double& tolerance, bool makeSurface,
                                   QvgBSplineSurface*& result, CSurfNode*& nodes) {
  return stApproximateWithin(surface, domain, tolerance, makeSurface ? &result : nullptr, &nodes);
}
