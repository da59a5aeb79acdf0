#include "tessellation/brep/SeedDelaunay.h"

#include <algorithm>

#include "foundation/QvBudget.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/blends/QvgBlendXt.h"
#include "geometry/intersections/QvgIntersectionCurve.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/brep/TessellateCurve.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/data/QvSolidFaceTessData.h"

// A cylinder with more holes than that needs points between them.
static constexpr unsigned int kLoopsOfPlainCylinder = 100;
// The count for a direction in which the surface turns, beside 1 for one in which it is straight.
static constexpr unsigned short kTurning = 1000;
// On a cylinder with many holes: how long triangles may get along it then decides alone.
static constexpr unsigned short kTurningAmongHoles = 0xFFFF;

// How many steps a grid has at most in each direction.
static constexpr int kMaxSteps = 1000;

static constexpr int U = 0, V = 1;

// Halves round up.
static int QvTessRound(double x) {
  const double up = std::ceil(x) - x, down = x - std::floor(x);
  return static_cast<int>(up > down ? std::floor(x) : std::ceil(x));
}

// As the record keeps it: 65535 has a meaning of its own.
static unsigned short stToCount(double count) {
  return static_cast<unsigned short>(QvTessRound(std::min(std::max(count, 0.0), 65534.0)));
}

static void stSetInnerPoints(int axis, unsigned short count, QvSolidFaceTessData& record) {
  axis == U ? record.SetInnerPointsAlongU(count) : record.SetInnerPointsAlongV(count);
}

static double stAngle(const QvGraphicParameters& settings) {
  return settings.AngleToleranceDeg() * QvgMath::Pi() / 180.0;
}

// The power of two, 4 or more, that is not below `wanted`.  A file may ask for any precision.
static int stStepsFor(double wanted) {
  int steps = 4;
  while (steps < 1024 && wanted > steps) steps *= 2;
  return steps;
}

// ---- Regions -----------------------------------------------------------------------------------

static void stExtendByLoop(const QvArrayOfStripes& loop, QvgDomain& box) {
  for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
    const QvTStructArray<QvPoint2dTess>& points = stripe->Points2d();
    for (unsigned int i = 0; i + 1 < points.GetSize(); ++i) box.Set(points[i], /*extend=*/true);
  }
}

QvTStructArray<QvgDomain> stComputeFaceRegions(const QvSolidFaceTessData& record,
                                               const QvgSurface& surface) {
  QvTStructArray<QvgDomain> regions;
  const QvSArray<QvArrayOfStripes>& loops = record.LoopsClosedInUV();
  if (!record.IsKindOf(kTypeSolidFaceTessDataLClosed)) {
    QvgDomain box;
    for (const QvArrayOfStripes& loop : loops) stExtendByLoop(loop, box);
    regions.Add(box);
    return regions;
  }
  const QvgDomain domain = surface.GetDomain();
  QvTArray<int> outerLoops;
  record.IndicesOuterLoopsClosedInUV(outerLoops);
  for (const int index : outerLoops) {
    QvgDomain box;
    stExtendByLoop(loops[index], box);
    // Up to a millionth beyond the domain may stay.
    QvgVector2d min = box.Min(), max = box.Max();
    for (int axis = 0; axis < 2; ++axis) {
      const QvgInterval range = domain.Range(axis);
      if (min[axis] < range.Min() - QvgMath::ZeroTolSqrt()) min[axis] = range.Min();
      if (max[axis] > range.Max() + QvgMath::ZeroTolSqrt()) max[axis] = range.Max();
    }
    regions.Add({min, max});
  }
  return regions;
}

// ---- Grids -------------------------------------------------------------------------------------

// The sides of a region have single precision, in which the surface's domain may end before itself.
// At a pole a row of points would then stand round a pinhole.
static double stOntoBorder(const QvgInterval& range, double x) {
  for (const double end : {range.Min(), range.Max()}) {
    if (static_cast<float>(x) == static_cast<float>(end)) return end;
  }
  return x;
}

static enum_QvStatus stAddSeed(const QvgSurface& surface, const QvgVector2d& uv,
                               QvPoolOfPoints& pool, QvStripe& stripe) {
  const QvgDomain domain = surface.GetDomain();
  const QvgVector2d place = stPlaceOnSurface(surface, uv);
  QvgVector3d point;
  QV_RETURN_IF_FAILED(surface.EvaluatePoint(
      {stOntoBorder(domain.Range(U), place.x), stOntoBorder(domain.Range(V), place.y)}, point));
  TessBoundingBoxAddPoint(point);
  stripe.AddPoint(point, QvPoint2dTess(uv), pool);
  return kStatusOk;
}

namespace {

// Stops a face that alone makes more points than the import may.
class PointLimit {
 public:
  explicit PointLimit(const QvPoolOfPoints& pool)
      : m_pool(pool), m_before(pool.GetNumberOfPoints()) {}
  bool IsReached() const {
    return m_pool.GetNumberOfPoints() - m_before > theTessellatedPoints.left;
  }

 private:
  const QvPoolOfPoints& m_pool;
  const unsigned int m_before;
};

}  // namespace

// Points at equal steps over a region: one stripe for each row, which runs along the axis `along`.
// `margin` leaves that many steps out on every side.
static enum_QvStatus stAddGrid(const QvgSurface& surface, const QvgDomain& region,
                               const int steps[2], int along, int margin, QvPoolOfPoints& pool,
                               QvArrayOfStripes& rows) {
  // A thousand steps each way are a million points, which no small file may have.
  const auto count = [steps](int axis) { return steps[axis] + 1ULL; };
  if (count(U) * count(V) > theTessellatedPoints.left) return QvReported(kStatusSevere);
  const int across = 1 - along;
  const QvgVector2d min = region.Min(), size = region.Diagonal();
  for (int row = margin; row <= steps[across] - margin; ++row) {
    const QvPtr<QvStripe> stripe = new QvStripe;
    for (int i = margin; i <= steps[along] - margin; ++i) {
      QvgVector2d uv;
      uv[along] = min[along] + i * (size[along] / steps[along]);
      uv[across] = min[across] + row * (size[across] / steps[across]);
      QV_RETURN_IF_FAILED(stAddSeed(surface, uv, pool, *stripe));
    }
    if (stripe->GetNumberOfPoints() != 0) rows.AddStripe(stripe);
  }
  return kStatusOk;
}

static void stAddInner(const QvArrayOfStripes& rows, QvSolidFaceTessData& record) {
  if (rows.Size() != 0) record.AddInner(rows);
}

// ---- Surfaces that turn evenly -----------------------------------------------------------------

// The parameters of one whole turn.
static enum_QvStatus stGetPeriod(const QvgSurface& surface, int axis, double& period) {
  period = surface.GetParam()->Turn(axis);
  return period > 0.0 ? kStatusOk : QvReported(kStatusSevere);
}

// Into how many pieces of at most `angle` a range of parameters turns.
static double stPiecesOfTurn(double length, double period, double angle) {
  return QvgMath::Pi() * 2.0 * length / period / angle;
}

// Its size in the model: some files store a shape in one unit, and scale it into another.
static double stRadiusInModel(double radius, const QvgSurface& surface) {
  return std::fabs(radius) / surface.GetTransform().GetCanonicalLengthFactor();
}

// The angle whose arc is as far from its chord as the settings allow, if that is less than theirs.
static double stAngleForRadius(const QvGraphicParameters& settings, double radius) {
  const double angle = stAngle(settings);
  if (QvgMath::IsZero(radius)) return angle;
  return std::min(angle, 2.0 * QvgMath::ACos(1.0 - settings.ChordHeight() / radius));
}

static enum_QvStatus stSeedCylinder(const QvgCylinder& cylinder, const QvgDomain& region,
                                    const QvGraphicParameters& settings,
                                    QvSolidFaceTessData& record) {
  const int turning = cylinder.IsSwapUV() ? V : U, straight = 1 - turning;
  const QvgVector2d size = region.Diagonal();
  double period = 0.0;
  QV_RETURN_IF_FAILED(stGetPeriod(cylinder, turning, period));
  const bool isInRadians = std::fabs(period - QvgMath::Pi2()) < QvgMath::ZeroTol();
  const double arc =
      QvgMath::Pi() * 2.0 * std::fabs(cylinder.Radius()) * size[turning] / period;
  if (!(arc > 0.0)) return kStatusOk;  // nothing to fill

  int steps[2];
  steps[turning] = stStepsFor(stPiecesOfTurn(size[turning], period, stAngle(settings)));
  const double wanted = size[straight] * steps[turning] / arc;
  if (wanted >= steps[turning] + 1.0) {
    const double unit = isInRadians ? 180.0 / QvgMath::Pi() : 1.0;
    stSetInnerPoints(straight, stToCount(unit * size[straight] / arc), record);
  } else {
    stSetInnerPoints(turning, kTurning, record);
    stSetInnerPoints(straight, 1, record);
  }
  steps[straight] = static_cast<int>(std::max(1.0, std::min<double>(wanted, kMaxSteps)));
  steps[turning] = std::min(steps[turning], kMaxSteps);

  QvArrayOfStripes rows;
  QV_RETURN_IF_FAILED(stAddGrid(cylinder, region, steps, steps[U] > steps[V] ? U : V,
                                /*margin=*/1, *record.PoolOfPoints(), rows));
  stAddInner(rows, record);
  return kStatusOk;
}

static enum_QvStatus stSeedTorus(const QvgTorus& torus, const QvgDomain& region,
                                 const QvGraphicParameters& settings, QvSolidFaceTessData& record) {
  double radii[] = {stRadiusInModel(torus.MajorRadius(), torus),
                    stRadiusInModel(torus.MinorRadius(), torus)};
  if (torus.IsSwapUV()) std::swap(radii[U], radii[V]);
  int powers[2], steps[2];
  for (int axis = 0; axis < 2; ++axis) {
    double period = 0.0;
    QV_RETURN_IF_FAILED(stGetPeriod(torus, axis, period));
    const double wanted = stPiecesOfTurn(region.Diagonal()[axis], period,
                                         stAngleForRadius(settings, radii[axis]));
    powers[axis] = stStepsFor(wanted);
    steps[axis] = std::min(powers[axis], kMaxSteps);
    const double count = std::fabs(wanted - powers[axis]) > 4.0 ? wanted : powers[axis];
    const int former = axis == U ? record.GetInnerPointsAlongU() : record.GetInnerPointsAlongV();
    stSetInnerPoints(axis, stToCount(former + count), record);
  }
  QvArrayOfStripes rows;
  QV_RETURN_IF_FAILED(stAddGrid(torus, region, steps, powers[U] > powers[V] ? U : V, /*margin=*/0,
                                *record.PoolOfPoints(), rows));
  stAddInner(rows, record);
  return kStatusOk;
}

static enum_QvStatus stSeedSphere(const QvgSphere& sphere, const QvgDomain& region,
                                  const QvGraphicParameters& settings,
                                  QvSolidFaceTessData& record) {
  const double radius = stRadiusInModel(sphere.Radius(), sphere);
  if (radius == 0.0) return QvReported(kStatusSevere);
  int powers[2], steps[2];
  for (int axis = 0; axis < 2; ++axis) {
    double period = 0.0;
    QV_RETURN_IF_FAILED(stGetPeriod(sphere, axis, period));
    powers[axis] = stStepsFor(stPiecesOfTurn(region.Diagonal()[axis], period,
                                             stAngleForRadius(settings, radius)));
    steps[axis] = std::min(powers[axis], kMaxSteps);
  }

  QvArrayOfStripes rows;
  const QvPtr<QvStripe> middle = new QvStripe;
  for (const double v : {region.Min().y, region.Max().y}) {
    QV_RETURN_IF_FAILED(
        stAddSeed(sphere, {region.Center().x, v}, *record.PoolOfPoints(), *middle));
  }
  rows.AddStripe(middle);
  QV_RETURN_IF_FAILED(stAddGrid(sphere, region, steps, powers[U] > powers[V] ? U : V, /*margin=*/0,
                                *record.PoolOfPoints(), rows));
  record.SetInnerPointsAlongU(1);
  record.SetInnerPointsAlongV(1);
  stAddInner(rows, record);
  return kStatusOk;
}

// ---- Other surfaces ----------------------------------------------------------------------------

// The parameters along one direction at which some lines in it are cut, taken together: at each
// place the steps of the line that bends most there.
static enum_QvStatus stSampleLines(const QvgSurface& surface, const QvgDomain& region, int along,
                                   const QvGraphicParameters& settings, QvTArray<double>& places) {
  const int across = 1 - along;
  QvTStructArray<QvTessellatedPoint> lines[3];
  for (int i = 0; i < 3; ++i) {
    QvgVector2d from = region.Min(), to = region.Max();
    from[across] = to[across] = region.Range(across).ParameterAt(0.05 + 0.45 * i);
    QV_RETURN_IF_FAILED(CurveTesselateIsoUVArrays(surface, &region, QvPoint2dTess(from),
                                                  QvPoint2dTess(to), settings, lines[i]));
  }
  const double end = region.Max()[along];
  unsigned int next[] = {1, 1, 1};
  for (double place = region.Min()[along]; place < end;) {
    places.Add(place);
    double step = end - place;
    for (int i = 0; i < 3; ++i) {
      const QvTStructArray<QvTessellatedPoint>& line = lines[i];
      while (next[i] + 1 < line.GetSize() && line[next[i]].Param() <= place) ++next[i];
      step = std::min(step, line[next[i]].Param() - line[next[i] - 1].Param());
    }
    place += std::max(step, 1e-6 * region.Diagonal()[along]);
  }
  places.Add(end);
  return kStatusOk;
}

// The points between the ends of a straight line in the parameter plane; none for a short one.
static enum_QvStatus TesselateCurveIsoUV(const QvgSurface& surface, const QvgVector2d& from,
                                         const QvgVector2d& to, const QvGraphicParameters& settings,
                                         QvPoolOfPoints& pool, QvArrayOfStripes& line) {
  QvTStructArray<QvTessellatedPoint> points;
  QV_RETURN_IF_FAILED(CurveTesselateIsoUVArrays(surface, nullptr, QvPoint2dTess(from),
                                                QvPoint2dTess(to), settings, points));
  // One that is a pole has its own point.
  const QvgVector3d start = points[0].Point3d();
  const bool isPole =
      std::all_of(points.begin(), points.end(), [&start](const QvTessellatedPoint& point) {
        return point.Point3d().Distance(start) <= 1e-9;
      });
  if (points.GetSize() < 3 || isPole) return kStatusOk;
  const QvPtr<QvStripe> stripe = new QvStripe;
  stripe->Allocate(points.GetSize() - 2);
  for (unsigned int i = 1; i + 1 < points.GetSize(); ++i) {
    TessBoundingBoxAddPoint(points[i].Point3d());
    points[i].AddToStripe(*stripe, pool);
  }
  line.AddStripe(stripe);
  return kStatusOk;
}

// Whether a side that goes all round the surface is a point, as precisely as chords are: files
// round the poles of their splines.
static bool stIsRoundedPole(const QvgSurface& surface, const QvgDomain& region, int axis,
                            double end, double precision) {
  const int along = 1 - axis;
  constexpr double kNearlyAll = 1 - 1e-6;  // parameters of outlines have single precision
  if (region.Diagonal()[along] < kNearlyAll * surface.GetDomain().Diagonal()[along] ||
      !surface.IsClosed(/*inU=*/along == U, &precision)) {
    return false;
  }
  QvgVector3d points[4];
  for (int i = 0; i < 4; ++i) {
    QvgVector2d uv;
    uv[axis] = end;
    uv[along] = region.Range(along).ParameterAt(i / 4.0);
    if (QvFailed(surface.EvaluatePoint(stPlaceOnSurface(surface, uv), points[i])) ||
        !(points[i].Distance(points[0]) <= precision)) {
      return false;
    }
  }
  return true;
}

// Where a region ends at a pole or a tip, one point stands for all of that side.
static enum_QvStatus stSeedPoles(const QvgSurface& surface, const QvgDomain& region,
                                 double precision, QvSolidFaceTessData& record) {
  const QvPtr<QvStripe> poles = new QvStripe;
  for (int axis = 0; axis < 2; ++axis) {
    for (const double end : {region.Min()[axis], region.Max()[axis]}) {
      QvgVector2d uv = region.Center();
      uv[axis] = end;
      bool isAlongU = false, isPole = false;
      surface.IsSingularity(stPlaceOnSurface(surface, uv), QvgMath::ZeroTolSqrt(), isAlongU,
                            isPole);
      if (!(isPole && isAlongU == (axis == V)) &&
          !stIsRoundedPole(surface, region, axis, end, precision)) {
        continue;
      }
      QV_RETURN_IF_FAILED(stAddSeed(surface, uv, *record.PoolOfPoints(), *poles));
    }
  }
  if (poles->GetNumberOfPoints() == 0) return kStatusOk;
  QvArrayOfStripes rows;
  rows.AddStripe(poles);
  record.AddInner(rows);
  return kStatusOk;
}

// Lines across the direction that bends most, each where a sampled line has a point.  Adds up
// how many points along u and v that makes.
static enum_QvStatus stSeedLines(const QvgSurface& surface, const QvgDomain& region,
                                 const QvGraphicParameters& settings, const PointLimit& limit,
                                 QvSolidFaceTessData& record, unsigned int counts[2]) {
  QvTArray<double> samples[2];
  for (int axis = 0; axis < 2; ++axis) {
    QV_RETURN_IF_FAILED(stSampleLines(surface, region, axis, settings, samples[axis]));
  }
  if (region.Diagonal().length() < QvgMath::ZeroTol()) return kStatusOk;
  int axis = samples[U].GetSize() > samples[V].GetSize() ? U : V;
  // What the ball of a fillet touches is searched for at each place of its path: once for a line
  // across it, and for each point of one along it.
  if (surface.IsKindOf(kTypeGeomBlendXt)) axis = surface.IsSwapUV() ? V : U;
  const int across = 1 - axis;
  const QvTArray<double>& places = samples[axis];
  const double first = places[0], length = places[places.GetSize() - 1] - first;
  if (length == 0.0) return kStatusOk;
  QV_RETURN_IF_FAILED(stSeedPoles(surface, region, settings.ChordHeight(), record));
  unsigned int longest = samples[across].GetSize();
  for (const double place : places) {
    if (limit.IsReached()) return QvReported(kStatusSevere);
    QvgVector2d from = region.Min(), to = region.Max();
    from[axis] = to[axis] = region.Range(axis).ParameterAt((place - first) / length);
    QvArrayOfStripes line;
    QV_RETURN_IF_FAILED(
        TesselateCurveIsoUV(surface, from, to, settings, *record.PoolOfPoints(), line));
    if (line.Size() == 0) continue;
    longest = std::max(longest, line.GetNumberOfPoints());
    record.AddInner(line);
  }
  counts[axis] += places.GetSize();
  counts[across] += longest;
  return kStatusOk;
}

// ---- Fillets -----------------------------------------------------------------------------------

namespace {

// A place on the path of a fillet's ball.
struct sIntersect {
  double u;  // of the surface, in the direction in which it follows the path
  QvgVector3d point, tangent;
};

// How far a piece of the path leads, and by how much it turns.
struct PathPiece {
  double length = 0.0, turn = 0.0;

  PathPiece operator+(const PathPiece& o) const { return {length + o.length, turn + o.turn}; }
  PathPiece operator*(double factor) const { return {length * factor, turn * factor}; }
  // An arc that turns by a rises over its chord by an eighth of its length times a.  What is
  // shorter than the height itself may even have a kink.
  bool IsStraight(const QvGraphicParameters& settings) const {
    const double height = settings.ChordHeight();
    return length <= height || (turn <= stAngle(settings) && length * turn / 8.0 <= height);
  }
};

// Finds the places of the sections that a fillet needs: each as far from the last one as the path
// counts as straight, however finely the file has sampled it.
class BlendXtWalk {
 public:
  BlendXtWalk(const QvgBlendXt& blend, const QvgIntersectionCurve& path, const QvgInterval& range,
              const QvGraphicParameters& settings)
      : m_blend(blend), m_path(path), m_range(range), m_settings(settings) {}

  // `mostHalvings` is for a piece between two places that the file gives.
  enum_QvStatus Run(int mostHalvings);
  const QvTArray<double>& Sections() const { return m_sections; }

 private:
  const QvgParam1d& Along() const { return *m_blend.GetParam()->GetUParam(/*analyticOrder=*/true); }
  sIntersect Placed(double u, const QvgVector3d& point, const QvgVector3d& tangent) const {
    sIntersect sample{u, {}, {}};
    m_blend.GetTransform().TransformAnalyticPoint(point, sample.point);
    m_blend.GetTransform().TransformAnalyticVector(tangent, sample.tangent);
    return sample;
  }
  enum_QvStatus Evaluate(double u, sIntersect& sample) const {
    QvgVector3d d[2];
    QV_RETURN_IF_FAILED(m_path.Evaluate(Along().ConvParamToAnalyticParam(u), 1, 1e-8,
                                        /*onExtension=*/false, d));
    sample = Placed(u, d[0], d[1]);
    return kStatusOk;
  }
  enum_QvStatus TakeSamples(QvTStructArray<sIntersect>& samples) const;
  void RefineBlendXtSpine(const sIntersect& a, const sIntersect& b, int halvings);

  const QvgBlendXt& m_blend;
  const QvgIntersectionCurve& m_path;
  const QvgInterval m_range;
  const QvGraphicParameters& m_settings;
  PathPiece m_sinceSection;
  QvTArray<double> m_sections;
};

// Both ends of the range, and what the file gives between them.
enum_QvStatus BlendXtWalk::TakeSamples(QvTStructArray<sIntersect>& samples) const {
  sIntersect sample;
  QV_RETURN_IF_FAILED(Evaluate(m_range.Min(), sample));
  samples.Add(sample);
  const double middle = m_range.Mid();
  for (const QvgChartPoint& known : m_path.ChartPoint()) {
    const double u = Along().ConvAnalyticParamToParam(
        m_path.ConvAnalyticParamToParam(known.parameter), &middle);
    if (!m_range.IsPointIn(u, /*strict=*/true)) continue;
    QvgVector3d point, tangent;
    m_path.GetTransform().TransformAnalyticPoint(known.point, point);
    m_path.GetTransform().TransformAnalyticVector(known.tangent, tangent);
    if (m_path.IsReversed()) tangent = -tangent;  // as derivatives are
    samples.Add(Placed(u, point, tangent));
  }
  if (samples.GetSize() == 1) {  // a wave may come back to its direction at both ends
    QV_RETURN_IF_FAILED(Evaluate(middle, sample));
    samples.Add(sample);
  }
  std::sort(samples.begin(), samples.end(),
            [](const sIntersect& a, const sIntersect& b) { return a.u < b.u; });
  QV_RETURN_IF_FAILED(Evaluate(m_range.Max(), sample));
  samples.Add(sample);
  // At a singular end the path has no direction of its own.
  if (m_path.StartLimit().IsSingular() || m_path.EndLimit().IsSingular()) {
    samples[0].tangent = samples[1].tangent;
    samples.end()[-1].tangent = samples.end()[-2].tangent;
  }
  return kStatusOk;
}

void BlendXtWalk::RefineBlendXtSpine(const sIntersect& a, const sIntersect& b, int halvings) {
  PathPiece piece;
  piece.length = a.point.Distance(b.point);
  a.tangent.Angle(b.tangent, piece.turn);
  sIntersect middle;
  // Short pieces add up to the length that is allowed, whatever the file gives.
  constexpr double kPieces = 4.0;
  if (halvings > 0 && !(piece * kPieces).IsStraight(m_settings) &&
      !QvFailed(Evaluate((a.u + b.u) / 2.0, middle))) {
    RefineBlendXtSpine(a, middle, halvings - 1);
    RefineBlendXtSpine(middle, b, halvings - 1);
    return;
  }
  const PathPiece whole = m_sinceSection + piece;
  const bool isNeeded = m_sinceSection.length > 0.0 && !whole.IsStraight(m_settings);
  if (isNeeded) m_sections.Add(a.u);
  m_sinceSection = isNeeded ? piece : whole;
}

enum_QvStatus BlendXtWalk::Run(int mostHalvings) {
  // Where the fillet goes all round, no edge stands at its seam.
  const bool alongU = !m_blend.IsSwapUV();
  const double whole = m_blend.GetDomain().Range(alongU ? U : V).Length();
  if (m_range.Length() >= (1.0 - 1e-6) * whole && m_blend.IsClosed(alongU)) {
    m_sections.Add(m_range.Min());
  }
  QvTStructArray<sIntersect> samples;
  QV_RETURN_IF_FAILED(TakeSamples(samples));
  for (unsigned int i = 1; i < samples.GetSize(); ++i) {
    RefineBlendXtSpine(samples[i - 1], samples[i], mostHalvings);
  }
  return kStatusOk;
}

}  // namespace

// Into how many pieces the arc is cut: as the angle asks for, and more where the ball is large.
static int stStepsAcross(const QvgBlendXt& blend, const QvgDomain& region,
                         const QvGraphicParameters& settings) {
  const double usual = std::max(320.0 / settings.AngleToleranceDeg(), 3.0);
  const auto at = [&](double part, QvgVector3d& point) {
    const QvgVector2d uv = blend.IsSwapUV() ? region.PointAt(part, 0.5) : region.PointAt(0.5, part);
    return !QvFailed(blend.EvaluatePoint(stPlaceOnSurface(blend, uv), point));
  };
  QvgVector3d start, middle, end;
  double rise = 0.0;  // over the chord, if it were one piece
  if (at(0.0, start) && at(0.5, middle) && at(1.0, end)) {
    const QvgVector3d first = middle - start, second = end - middle;
    double halfTurn = 0.0;
    first.Angle(second, halfTurn);
    rise = (first.length() + second.length()) * 2.0 * halfTurn / 8.0;
  }
  const double wanted = std::max(usual, std::sqrt(rise / settings.ChordHeight()));
  return static_cast<int>(std::min(wanted, double{kMaxSteps}));
}

// The points of the arc at one place of the path, between its ends.  One that can't be evaluated is
// left out, and so is a fillet that has run out to nothing: there the outline has its point.
static void stMakeBlendXtSection(const QvgBlendXt& blend, const QvgDomain& region, double u,
                                 int steps, QvSolidFaceTessData& record) {
  const int along = blend.IsSwapUV() ? V : U, across = 1 - along;
  const auto place = [&](int i) {
    QvgVector2d uv;
    uv[along] = u;
    uv[across] = region.Range(across).ParameterAt(static_cast<double>(i) / steps);
    return uv;
  };
  QvgVector3d edge, middle;
  if (QvFailed(blend.EvaluatePoint(stPlaceOnSurface(blend, place(0)), edge)) ||
      QvFailed(blend.EvaluatePoint(stPlaceOnSurface(blend, place(steps / 2)), middle)) ||
      edge.Distance(middle) < QvgMath::ZeroTolSqrt()) {
    return;
  }
  const QvPtr<QvStripe> section = new QvStripe;
  for (int i = 1; i < steps; ++i) {
    if (QvFailed(stAddSeed(blend, place(i), *record.PoolOfPoints(), *section))) break;
  }
  QvArrayOfStripes rows;
  if (section->GetNumberOfPoints() != 0) rows.AddStripe(section);
  stAddInner(rows, record);
}

static enum_QvStatus stSeedBlendXt(const QvgBlendXt& blend, const QvgDomain& region,
                                   const QvGraphicParameters& settings, int mostHalvings,
                                   const PointLimit& limit, QvSolidFaceTessData& record) {
  const int along = blend.IsSwapUV() ? V : U;
  BlendXtWalk walk(blend, *QvCast<QvgIntersectionCurve>(blend.GetSpineCurve()),
                   region.Range(along), settings);
  QV_RETURN_IF_FAILED(walk.Run(mostHalvings));
  const int steps = stStepsAcross(blend, region, settings);
  for (const double u : walk.Sections()) {
    if (limit.IsReached()) return QvReported(kStatusSevere);
    stMakeBlendXtSection(blend, region, u, steps, record);
  }
  const int former = along == U ? record.GetInnerPointsAlongU() : record.GetInnerPointsAlongV();
  stSetInnerPoints(along, stToCount(former + walk.Sections().GetSize() + 1.0), record);
  stSetInnerPoints(1 - along, stToCount(steps), record);
  return kStatusOk;
}

static enum_QvStatus stSeedBlendXtFromCharts(const QvgBlendXt& blend, const QvgDomain& region,
                                             const QvGraphicParameters& settings,
                                             const PointLimit& limit,
                                             QvSolidFaceTessData& record) {
  return stSeedBlendXt(blend, region, settings, /*mostHalvings=*/10, limit, record);
}

static enum_QvStatus stSeedBlendXtPrecise(const QvgBlendXt& blend, const QvgDomain& region,
                                          const QvGraphicParameters& settings,
                                          const PointLimit& limit, QvSolidFaceTessData& record) {
  return stSeedBlendXt(blend, region, settings, /*mostHalvings=*/9, limit, record);
}

// ------------------------------------------------------------------------------------------------

enum_QvStatus SeedDelaunay(const QvgSurface& surface, const QvGraphicParameters& settings,
                           QvSolidFaceTessData& record) {
  if (surface.IsKindOf(kTypeGeomPlane)) return kStatusOk;
  const auto* const cylinder = QvCast<QvgCylinder>(&surface);
  if (cylinder || surface.IsKindOf(kTypeGeomCone)) {
    const bool isPlain = !cylinder || record.Loops().GetSize() <= kLoopsOfPlainCylinder;
    const int turning = surface.IsSwapUV() ? V : U;
    stSetInnerPoints(turning, isPlain ? kTurning : kTurningAmongHoles, record);
    stSetInnerPoints(1 - turning, 1, record);
    if (isPlain) return kStatusOk;
  }

  const auto* const blend = QvCast<QvgBlendXt>(&surface);
  const bool followsPath = blend && QvCast<QvgIntersectionCurve>(blend->GetSpineCurve());
  unsigned int counts[] = {0, 0};
  const PointLimit limit(*record.PoolOfPoints());
  for (const QvgDomain& region : stComputeFaceRegions(record, surface)) {
    // A damaged outline may consist of dozens of regions, each of which gets a grid.
    if (limit.IsReached()) return QvReported(kStatusSevere);
    if (cylinder) {
      QV_RETURN_IF_FAILED(stSeedCylinder(*cylinder, region, settings, record));
      if (record.GetInnerPointsAlongU() + record.GetInnerPointsAlongV() == kTurning + 1) {
        return kStatusOk;
      }
    } else if (const auto* const torus = QvCast<QvgTorus>(&surface)) {
      QV_RETURN_IF_FAILED(stSeedTorus(*torus, region, settings, record));
    } else if (const auto* const sphere = QvCast<QvgSphere>(&surface)) {
      QV_RETURN_IF_FAILED(stSeedSphere(*sphere, region, settings, record));
    } else if (followsPath) {
      QV_RETURN_IF_FAILED(settings.PreciseBlendXtTessellation()
                              ? stSeedBlendXtPrecise(*blend, region, settings, limit, record)
                              : stSeedBlendXtFromCharts(*blend, region, settings, limit, record));
    } else {
      QV_RETURN_IF_FAILED(stSeedLines(surface, region, settings, limit, record, counts));
    }
  }
  for (int axis = 0; axis < 2; ++axis) {
    const int known = axis == U ? record.GetInnerPointsAlongU() : record.GetInnerPointsAlongV();
    if (known == 0) stSetInnerPoints(axis, stToCount(counts[axis] - 2.0), record);
  }
  return kStatusOk;
}
