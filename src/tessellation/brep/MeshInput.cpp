#include <algorithm>
#include <cfloat>
#include <cmath>
#include <vector>

#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/FaceMesh.h"
#include "tessellation/brep/TessClosedSurface.h"
#include "tessellation/delaunay/DlVertexIndex.h"

// The range of one parameter over all loops.  On a closed surface a loop may cross the seam: each
// point then comes as near as it can to the middle of those before it.
namespace {
class ParameterRange {
 public:
  explicit ParameterRange(double period) : m_period(period) {}
  void Add(double value) {
    if (m_max >= m_min && m_period > 0.0) {
      if (value - m_middle > m_period / 2) {
        value -= m_period;
      } else if (value - m_middle < -m_period / 2) {
        value += m_period;
      }
    }
    m_min = std::min(m_min, value);
    m_max = std::max(m_max, value);
    m_middle = static_cast<float>((m_min + m_max) / 2);
  }
  /// Some steps of single precision are none: the two sides of a seam come that close.
  double Extent() const {
    const double extent = m_max - m_min;
    return extent > Farthest() * 0x1p-21 ? extent : 0.0;
  }
  double Farthest() const { return std::max(std::fabs(m_min), std::fabs(m_max)); }

 private:
  double m_period;
  double m_min = DBL_MAX;
  double m_max = -DBL_MAX;
  float m_middle = 0.0f;
};
}  // namespace

FaceDomain stInitFaceDomain(const QvgSurface& surface, double tolerance) {
  const QvgDomain domain = surface.GetDomain();
  return {domain, TessClosedSurface(surface, domain, /*alongU=*/true, tolerance),
          TessClosedSurface(surface, domain, /*alongU=*/false, tolerance), surface.IsInfinite()};
}

bool FaceMesh::FindOffset(const QvgVector2d& uv, const QvgVector3d& point,
                          QvgVector3d& offset) const {
  QvgVector3d onSurface;
  if (QvFailed(surface.Evaluate(ParametersAt(uv), /*order=*/0, QvgMath::TolEvalPt(),
                                domain.isEndless, &onSurface))) {
    return false;
  }
  offset = onSurface - point;
  return true;
}

// How many units of v one of u is worth, judged by the inner points that each direction asked for.
static double stParameterRatio(double du, double dv, unsigned int innerU, unsigned int innerV) {
  if (du == 0.0 || dv == 0.0) return 1.0;
  // A direction in which the surface is straight asks for none: one step leads across.
  return (dv / std::max(innerV, 1u)) / (du / std::max(innerU, 1u));
}

// The same for a ball, where only the units may differ: one may be degrees, the other radians.
static double stRatioOfPeriods(const QvgSurface& sphere) {
  const double ratio = sphere.GetParam()->Turn(1) / sphere.GetParam()->Turn(0);
  return ratio > 0.0 && std::isfinite(ratio) ? ratio : 1.0;
}

MeshScales stComputeParameterScales(const QvgSurface& surface, const FaceDomain& domain,
                                    const QvSolidFaceTessData& record) {
  if (record.LoopsClosedInUV().Size() == 0) return {};
  const QvgVector2d extent = domain.domain.Diagonal();
  ParameterRange u(domain.closedU ? extent.x : 0.0), v(domain.closedV ? extent.y : 0.0);
  for (const QvArrayOfStripes& loop : record.LoopsClosedInUV()) {
    for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
      for (const QvPoint2dTess& point : stripe->Points2d()) {
        u.Add(point.u);
        v.Add(point.v);
      }
    }
  }
  const double du = u.Extent(), dv = v.Extent();
  const unsigned int innerU = record.GetInnerPointsAlongU();
  const unsigned int innerV = record.GetInnerPointsAlongV();

  MeshScales scales;
  if (surface.IsKindOf(kTypeGeomSphere)) {
    scales.u = stRatioOfPeriods(surface);
  } else {
    scales.u = stParameterRatio(du, dv, innerU, innerV);
  }
  if (scales.u > 100.0 || scales.u < 0.01) {
    const double half = std::log10(scales.u) / 2;
    scales = {std::pow(10.0, half), std::pow(10.0, -half)};
  }
  const auto stretch = [&scales](double factor) {
    scales.u *= factor;
    scales.v *= factor;
  };
  // Vertices closer than 1e-6 become one, and edges lead through those that lie nearly on them: so
  // small faces are stretched, wherever they lie.  Powers of two round nothing.
  const double size = std::max(du * scales.u, dv * scales.v);
  if (size > 0.0 && size < 1.0) stretch(std::exp2(std::ceil(-std::log2(size))));
  if (du > 0.0 && du * scales.u < 1e-5) stretch(1e-4 / (du * scales.u));
  if (dv > 0.0 && dv * scales.v < 1e-5) stretch(1e-4 / (dv * scales.v));
  return scales;
}

// Brings a parameter into the domain of a closed direction.  Like all parameters of points it stays
// in single precision.  Both ends of a turn are one place, though rounding may keep them apart: a
// seam with points at either would cross itself.
static float stWrapped(float value, const QvgInterval& turn, double rounding) {
  const float min = turn.Min(), max = turn.Max(), period = max - min;
  // UV curves may lie turns away; what is a million away has lost its place.
  const float turns = std::floor((value < min ? min - value : value - max) / period);
  if (turns >= 1.0f && turns < 1e6f) value += (value < min ? turns : -turns) * period;
  if (value >= max) value -= period;
  if (value < min) value += period;
  if (value >= max) value -= period;
  return std::min(max - value, value - min) <= rounding ? min : value;
}

namespace {

// Turns points into vertices, one for each place.
class VertexMaker {
 public:
  VertexMaker(FaceMesh& face, unsigned int count)
      : m_face(face),
        m_outline(BoxOfOutline(face)),
        m_rounding(RoundingOf(0), RoundingOf(1)),
        m_index(face.mesh, count, {SamePlace(0), SamePlace(1)}) {
    face.mesh.ReserveVertices(count);
  }

  /// The number of the vertex at a point of a stripe.
  int Add(const QvStripe& stripe, int i) {
    float point[5];
    stripe.GetNthPoint(i, point, *m_face.record.PoolOfPoints());
    return Add(point[0], point[1], {point[2], point[3], point[4]}, stripe.GetRealIndexInPool(i));
  }
  int Add(float u, float v, const QvgVector3d& point, int pointIndex) {
    const QvgVector2d uv = PlaceOf(u, v);
    unsigned int vertex = m_index.Find(uv);
    if (vertex == 0) {
      vertex = m_face.mesh.AddVertex(uv, point, pointIndex);
      m_index.Add(vertex);
    }
    return static_cast<int>(vertex);
  }
  /// Where it lies in the mesh.
  QvgVector2d PlaceOf(float u, float v) const {
    const QvgDomain& domain = m_face.domain.domain;
    if (m_face.domain.closedU) u = stWrapped(u, domain.Range(0), m_rounding.x);
    if (m_face.domain.closedV) v = stWrapped(v, domain.Range(1), m_rounding.y);
    return {u * m_face.scales.u, v * m_face.scales.v};
  }

 private:
  static QvgDomain BoxOfOutline(const FaceMesh& face) {
    QvgDomain box;
    for (const QvArrayOfStripes& loop : face.record.Loops()) {
      for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
        for (const QvgVector2d uv : stripe->Points2d()) box.Set(uv, /*extend=*/true);
      }
    }
    return box;
  }

  // Points have their parameters in single precision.
  static double RoundingIn(const QvgInterval& range) {
    return 0x1p-22 * std::max(std::fabs(range.Min()), std::fabs(range.Max()));
  }

  // Brought back by a period in single precision, the end of an outline misses its start by as much
  // as the largest parameters are rounded; 0 in a direction that is open.
  double RoundingOf(int axis) const {
    if (!(axis == 0 ? m_face.domain.closedU : m_face.domain.closedV)) return 0.0;
    QvgDomain all = m_face.domain.domain;
    all.Union(m_outline);
    // A damaged point may lie anywhere, and says nothing about the others.
    return std::min(RoundingIn(all.Range(axis)), 0.001 * m_face.domain.domain.Range(axis).Length());
  }

  // How far apart two places may be in the mesh, and still be one.  A face may be small in it: what
  // would become one there, the neighbour keeps.
  double SamePlace(int axis) const {
    constexpr double kUsual = 1e-6;
    const double scale = axis == 0 ? m_face.scales.u : m_face.scales.v;
    const QvgInterval range = m_outline.Range(axis);
    const double ofFace = std::max(RoundingIn(range), kUsual * range.Length()) * scale;
    return std::max({std::min(kUsual, ofFace), m_rounding[axis] * scale, QvgMath::ZeroTol()});
  }

  FaceMesh& m_face;
  const QvgDomain m_outline;
  const QvgVector2d m_rounding;
  DlVertexIndex m_index;
};

// The parts of the outline that run along u or v, where the rows of inner points begin and end, and
// slanted ones that are long: a point on the outline would cut it where the neighbour does not.
class LinesOfOutline {
 public:
  explicit LinesOfOutline(const FaceMesh& face) {
    if (face.record.Inner().Size() == 0) return;  // nobody will ask
    const QvTArray<int>& numbers = face.loopVertexNumbers;
    for (unsigned int i = 1; i + 1 < numbers.Size(); ++i) {
      if (numbers[i + 1] < 0) {  // the next loop, with its orientation in front
        i += 2;
      } else {
        const QvgVector2d from = face.mesh.Point(numbers[i]), to = face.mesh.Point(numbers[i + 1]);
        const QvgVector2d end = face.mesh.NearestCopy(to, from);
        Add(from, end);
        if (!(end == to)) Add(face.mesh.NearestCopy(from, to), to);  // beyond the seam
      }
    }
    for (std::vector<Line>& lines : m_lines) {
      std::sort(lines.begin(), lines.end(),
                [](const Line& a, const Line& b) { return a.place < b.place; });
    }
  }

  bool Holds(const QvgVector2d& uv) const {
    for (int along = 0; along < 2; ++along) {
      const double place = uv[1 - along], rounding = RoundingOf(place);
      const std::vector<Line>& lines = m_lines[along];
      for (auto line = std::lower_bound(
               lines.begin(), lines.end(), place - rounding,
               [](const Line& a, double limit) { return a.place < limit; });
           line != lines.end() && line->place <= place + rounding; ++line) {
        if (uv[along] >= line->min && uv[along] <= line->max) return true;
      }
    }
    if (m_slanted.size() > kMostSlanted) return false;
    return std::any_of(m_slanted.begin(), m_slanted.end(), [&](const Slanted& line) {
      const QvgVector2d way = line.end - line.start, from = uv - line.start;
      const double off = way.x * from.y - way.y * from.x, part = from.dot(way) / way.lengthSqr();
      return part > 0.0 && part < 1.0 && std::fabs(off) < RoundingOf(0.0) * way.length();
    });
  }

 private:
  struct Line {
    double place, min, max;
  };
  struct Slanted {
    QvgVector2d start, end;
  };
  // The pieces of an outline that has more are too short to lead from one inner point to another.
  static constexpr std::size_t kMostSlanted = 16;

  // Parameters of points have single precision, and vertices closer than 1e-6 are one.
  static double RoundingOf(double value) { return std::max(std::fabs(value) * 0x1p-22, 1e-6); }

  void Add(const QvgVector2d& a, const QvgVector2d& b) {
    const bool isSlanted = std::fabs(b.x - a.x) > RoundingOf(a.x) &&
                           std::fabs(b.y - a.y) > RoundingOf(a.y);
    if (isSlanted && m_slanted.size() <= kMostSlanted) m_slanted.push_back({a, b});
    for (int along = 0; along < 2; ++along) {
      const double place = a[1 - along];
      if (a[along] == b[along] || std::fabs(b[1 - along] - place) > RoundingOf(place)) continue;
      const double min = std::min(a[along], b[along]), max = std::max(a[along], b[along]);
      std::vector<Line>& lines = m_lines[along];
      // Most go on from the piece before.
      if (!lines.empty() && std::fabs(lines.back().place - place) <= RoundingOf(place) &&
          (lines.back().max == min || lines.back().min == max)) {
        lines.back().min = std::min(lines.back().min, min);
        lines.back().max = std::max(lines.back().max, max);
      } else {
        lines.push_back({place, min, max});
      }
    }
  }

  std::vector<Line> m_lines[2];
  std::vector<Slanted> m_slanted;
};

}  // namespace

// Whether the loop is a side of the parameter plane that is one point in space.
static bool stIsCollapsed(const QvArrayOfStripes& loop) {
  if (loop.Stripes().Size() != 1) return false;
  const QvTArray<int>& points = loop.Stripes()[0]->GetPoint3dIndex();
  return points.Size() == 2 && points[0] == points[1];
}

static void stNoteHalfTurn(int from, int to, const QvgVector2d& step, FaceMesh& face) {
  const QvgVector2d period = face.domain.domain.Diagonal();
  const auto isHalf = [&](int axis) {
    return std::fabs(std::fabs(step[axis]) / period[axis] - 0.5) < 1e-6;  // of floats
  };
  if ((face.domain.closedU && isHalf(0)) || (face.domain.closedV && isHalf(1))) {
    const QvgVector2d scaled(step.x * face.scales.u, step.y * face.scales.v);
    face.halfTurns[{from, to}] = scaled;
    face.halfTurns[{to, from}] = -scaled;
  }
}

static void stAddLoop(const QvArrayOfStripes& loop, bool orientation, VertexMaker& vertices,
                      FaceMesh& face) {
  QvTArray<int>& numbers = face.loopVertexNumbers;
  if (numbers.Size() != 0) numbers.Add(-1);
  numbers.Add(orientation ? 0 : 1);
  int first = 0, last = 0;
  QvgVector2d before;
  for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
    for (unsigned int i = 0; i < stripe->GetNumberOfPoints(); ++i) {
      const int number = vertices.Add(*stripe, i);
      numbers.Add(number);
      if (first == 0) first = number;
      const QvgVector2d uv = stripe->Points2d()[i];
      if (last != 0) stNoteHalfTurn(last, number, uv - before, face);
      last = number;
      before = uv;
    }
  }
  numbers.Add(first);
}

// All their points become vertices, also those on the outline, which they would not divide
// otherwise.
static void stAddDividingStripes(const QvArrayOfStripes& lines, VertexMaker& vertices,
                                 QvTArray<int>& numbers) {
  for (const QvPtr<QvStripe>& stripe : lines.Stripes()) {
    if (numbers.Size() != 0) numbers.Add(-1);
    for (unsigned int i = 0; i < stripe->GetNumberOfPoints(); ++i) {
      numbers.Add(vertices.Add(*stripe, i));
    }
  }
}

// Ten vertices along the side, the last one a tenth short of its end.
static void stAddCollapsedLoop(const QvStripe& side, const QvPoolOfPoints& pool,
                               VertexMaker& vertices, QvTArray<int>& numbers) {
  if (numbers.Size() != 0) numbers.Add(-1);
  const QvPoint2dTess a = side.Points2d()[0], b = side.Points2d()[1];
  const int pointIndex = side.GetRealIndexInPool(0);
  const QvgVector3d point = pool.Point3d(pointIndex);
  for (int j = 0; j < 10; ++j) {
    const float u = a.u + (b.u - a.u) * j / 10, v = a.v + (b.v - a.v) * j / 10;
    numbers.Add(vertices.Add(u, v, point, pointIndex));
  }
}

void stAddVertices(FaceMesh& face) {
  // In a closed direction the mesh has the surface's period, in the other one the range of its
  // points.
  const QvgDomain& domain = face.domain.domain;
  const bool closedU = face.domain.closedU, closedV = face.domain.closedV;
  QvgVector2d min(domain.Min().x * face.scales.u, domain.Min().y * face.scales.v);
  QvgVector2d max(domain.Max().x * face.scales.u, domain.Max().y * face.scales.v);
  face.mesh.SetDomain({min, max}, closedU, closedV);

  const QvSArray<QvArrayOfStripes>& loops = face.record.Loops();
  unsigned int count = 0;
  for (const QvArrayOfStripes& loop : loops) {
    count += stIsCollapsed(loop) ? 10 : loop.GetNumberOfPoints();
  }
  face.loopVertexNumbers.Allocate(count + 3 * loops.Size());
  for (const QvArrayOfStripes& inner : face.record.Inner()) count += inner.GetNumberOfPoints();

  VertexMaker vertices(face, count);
  for (unsigned int i = 0; i < loops.Size(); ++i) {
    if (stIsCollapsed(loops[i])) continue;
    stAddLoop(loops[i], face.record.LoopsOrientations()[i], vertices, face);
  }
  face.mesh.lastOfOutline = face.mesh.VertexCount();
  if (face.divideByStripes && face.record.Inner().Size() != 0) {
    stAddDividingStripes(face.record.Inner().end()[-1], vertices, face.stripeVertexNumbers);
  }
  const LinesOfOutline outline(face);
  for (const QvArrayOfStripes& inner : face.record.Inner()) {
    for (const QvPtr<QvStripe>& stripe : inner.Stripes()) {
      for (unsigned int i = 0; i < stripe->GetNumberOfPoints(); ++i) {
        const QvPoint2dTess& uv = stripe->Points2d()[i];
        if (!outline.Holds(vertices.PlaceOf(uv.u, uv.v))) vertices.Add(*stripe, i);
      }
    }
  }
  for (const QvArrayOfStripes& loop : loops) {
    if (!stIsCollapsed(loop)) continue;
    stAddCollapsedLoop(*loop.Stripes()[0], *face.record.PoolOfPoints(), vertices,
                       face.collapsedLoopVertexNumbers);
  }

  QvgDomain points;
  for (unsigned int v = face.mesh.FirstVertex(); v != 0; v = face.mesh.NextVertex(v)) {
    points.Set(face.mesh.Point(v), /*extend=*/true);
  }
  if (!closedU) {
    min.x = points.Min().x;
    max.x = points.Max().x;
  }
  if (!closedV) {
    min.y = points.Min().y;
    max.y = points.Max().y;
  }
  face.mesh.SetDomain({min, max}, closedU, closedV);
}
