#include "geometry/solvers/QvgProjectPointOnBCurve.h"

#include <GeomConvert_BSplineCurveToBezierCurve.hxx>
#include <Geom_BezierCurve.hxx>
#include <algorithm>
#include <cfloat>
#include <vector>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/solvers/QvgHalveBezier.h"
#include "geometry/solvers/QvgProjectionQuery.h"

namespace {

constexpr int kMaxIterations = 50;
constexpr unsigned long kNodeSize = 92;

unsigned long stBezierCurveMemorySize(int degree) { return 16ul * degree + 192; }

// Searches the foot of the perpendicular on one piece, over [0, 1], by Newton's method from its
// middle.  A search that leaves the piece finds nothing.  Of the places where the distance is
// largest it keeps away when only the nearest ones are wanted.
//
// Where the curve gains or loses speed, such steps may go to and fro for ever.  Once they have seen
// it come nearer at one place and leave at another, the foot lies between these, and a step that
// leads out ends in the middle.
bool stSolveOnPiece(const Geom_BezierCurve& piece, const QvgVector3d& point, double tol,
                    bool onlyNearest, QvgProjPtOnCrv& result) {
  double t = 0.5, comes = HUGE_VAL, leaves = HUGE_VAL;
  for (int i = 0; i < kMaxIterations; ++i) {
    gp_Pnt p;
    gp_Vec d1, d2;
    piece.D2(t, p, d1, d2);
    const QvgVector3d tangent = QvgFromOcc(d1);
    const QvgVector3d bend = QvgFromOcc(d2);
    const QvgVector3d way = point - QvgFromOcc(p);
    QvgVector3d unit = tangent;
    unit.normalize();
    if (tol > std::fabs(way.dot(unit))) {
      result.kind = 2;
      result.parameter = t;
      result.distance = way.length();
      result.derivatives[0] = QvgFromOcc(p);
      result.derivatives[1] = tangent;
      result.derivatives[2] = bend;
      return true;
    }
    double slope = tangent.lengthSqr() - way.dot(bend);
    if (slope <= 0.0) {
      // Near a largest distance, or far behind on a way that gains speed; the speed does not count
      // in how the curve bends.
      const QvgVector3d turn = bend - bend.dot(unit) * unit;
      slope = tangent.lengthSqr() - (onlyNearest ? 0.0 : way.dot(turn));
    }
    if (slope == 0.0) return false;
    const double step = way.dot(tangent) / slope;
    (way.dot(tangent) > 0.0 ? comes : leaves) = t;
    const auto [low, high] = std::minmax(comes, leaves);
    double next = std::clamp(t + step, 0.0, 1.0);
    if (high <= 1.0 && (next <= low || next >= high)) next = (low + high) / 2.0;
    // Written so that a step that is no number ends the search too.
    if (!(next != t)) return false;
    t = next;
  }
  return false;
}

// Whether the way to the point hardly leads along the tangent, or leads against it.  A tangent
// without length leads nowhere.
bool stLeadsAway(const QvgVector3d& way, QvgVector3d tangent, double tol) {
  tangent.normalize();
  return way.dot(tangent) < tol;
}

// False for a foot outside the range that is searched; one that only rounding puts there moves in.
bool stMoveInto(const QvgInterval& range, double tol, QvgProjPtOnCrv& foot) {
  const double inside = range.ClosestPoint(foot.parameter);
  if (std::fabs(foot.parameter - inside) * foot.derivatives[1].length() > tol) return false;
  foot.parameter = inside;
  return true;
}

// Appends the result unless one stands there that is near in space and by the parameter.  The two
// ends of a closed curve both stay.
void stAddCurveSolution(QvTStructArray<QvgProjPtOnCrv>& results, unsigned int first,
                        const QvgProjPtOnCrv& result, double tol, double halfRange) {
  theSearchEffort.Spend((results.GetSize() - first) / 50);
  for (unsigned int i = first; i < results.GetSize(); ++i) {
    if (std::fabs(results[i].parameter - result.parameter) < halfRange &&
        results[i].Point().SquareDistance(result.Point()) < tol * tol) {
      return;
    }
  }
  results.Add(result);
}

}  // namespace

/// A node covers an interval of the curve.  A leaf has the curve's Bezier piece there; an inner
/// node has two children, and what it knows of its corner: no tangent stands upright on a way that
/// ends there, so that the leaves do not find it.
struct QvgProjectPointOnBCurve::Tree {
  struct Corner {
    QvgVector3d point;
    QvgVector3d before;  // the tangents on its two sides
    QvgVector3d after;
  };

  Tree(const QvgInterval& range, const Handle(Geom_BezierCurve) & curvePiece)
      : interval(range), piece(curvePiece) {
    const TColgp_Array1OfPnt& poles = piece->Poles();
    const int count = poles.Length();
    for (const gp_Pnt& pole : poles) sphere.centre += QvgFromOcc(pole);
    sphere.centre /= count;
    for (const gp_Pnt& pole : poles) {
      sphere.radius = std::max(sphere.radius, sphere.centre.Distance(QvgFromOcc(pole)));
    }
    cone.axis = QvgFromOcc(poles.Last().XYZ() - poles.First().XYZ());
    cone.axis.normalize();
    for (int i = poles.Lower() + 1; i <= poles.Upper(); ++i) {
      cone.Add(QvgFromOcc(poles(i).XYZ() - poles(i - 1).XYZ()));
    }
  }
  Tree(std::unique_ptr<Tree> first, std::unique_ptr<Tree> second) { Join(first, second); }

  void Join(std::unique_ptr<Tree>& first, std::unique_ptr<Tree>& second) {
    left = std::move(first);
    right = std::move(second);
    interval = QvgInterval(left->interval.Min(), right->interval.Max());
    sphere = stUnionDisques(left->sphere, right->sphere);
    cone = stUnionCones(left->cone, right->cone);
  }

  void Subdivide(unsigned long& memory) {
    theSearchEffort.Spend(20);
    Handle(Geom_BezierCurve) halves[2];
    QvgHalveBezier(*piece, halves);
    const double middle = interval.ParameterAt(0.5);
    left = std::make_unique<Tree>(QvgInterval(interval.Min(), middle), halves[0]);
    right = std::make_unique<Tree>(QvgInterval(middle, interval.Max()), halves[1]);
    memory += 2 * kNodeSize + stBezierCurveMemorySize(piece->Degree());
    piece.Nullify();
  }

  void Search(QvgProjectionQuery& query, const QvgInterval* range, int depth,
              unsigned long& memory, std::vector<QvgProjPtOnCrv>& results) {
    if (range && interval.IsDisjoint(*range)) return;
    if (!query.Reaches(sphere)) return;
    if (!QvgSphereView(query.point, sphere).MayBeUprightOn(cone)) return;
    if (piece) {
      const bool divides = depth <= QvgProjectionQuery::kMaxDepth &&
                           cone.angle > QvgProjectionQuery::kFlatAngle &&
                           sphere.radius > query.tol &&
                           query.newNodes < QvgProjectionQuery::kMaxNewNodes;
      if (!divides) return SolvePiece(query, range, results);
      Subdivide(memory);
      query.newNodes += 2;
    }
    if (corner && query.best) TestCorner(query, range, results);
    left->Search(query, range, depth + 1, memory, results);
    right->Search(query, range, depth + 1, memory, results);
  }

  void SolvePiece(QvgProjectionQuery& query, const QvgInterval* range,
                  std::vector<QvgProjPtOnCrv>& results) const {
    theSearchEffort.Spend(piece->NbPoles());
    QvgProjPtOnCrv result;
    if (!stSolveOnPiece(*piece, query.point, query.tol, query.best != nullptr, result)) return;
    result.parameter = interval.ParameterAt(result.parameter);
    const double length = interval.Length();
    result.derivatives[1] /= length;
    result.derivatives[2] /= length * length;
    // First of all: a foot outside must not rule out the range's own ends.
    if (range && !stMoveInto(*range, query.tol, result)) return;
    if (query.Takes(result.distance)) results.push_back(result);
  }

  // The corner is a nearest point when the distance grows on both sides.
  void TestCorner(QvgProjectionQuery& query, const QvgInterval* range,
                  std::vector<QvgProjPtOnCrv>& results) const {
    const double t = left->interval.Max();
    if (range && !range->IsPointIn(t, /*strict=*/true)) return;
    const QvgVector3d way = query.point - corner->point;
    if (!stLeadsAway(way, corner->after, query.tol)) return;
    if (!stLeadsAway(way, -corner->before, query.tol)) return;
    if (!query.Takes(way.length())) return;
    QvgProjPtOnCrv result;
    result.parameter = t;
    result.distance = way.length();
    result.derivatives[0] = corner->point;
    results.push_back(result);
  }

  QvgInterval interval;
  QvgBoundingSphere sphere;
  QvgDirectionCone cone;
  Handle(Geom_BezierCurve) piece;  // over [0, 1]; null in an inner node
  std::unique_ptr<Tree> left;
  std::unique_ptr<Tree> right;
  std::unique_ptr<Corner> corner;  // between the two children, if there is one
};

namespace {

Handle(Geom_BSplineCurve) stForConverter(const Handle(Geom_BSplineCurve) & curve) {
  TColStd_Array1OfReal knots = curve->Knots();
  if (!QvgStretchShortSpans(knots)) return curve;
  const auto stretched = Handle(Geom_BSplineCurve)::DownCast(curve->Copy());
  stretched->SetKnots(knots);
  return stretched;
}

QvgVector3d stPole(const Geom_BezierCurve& piece, int index) {
  return QvgFromOcc(piece.Pole(index));
}

// A tree over the pieces from `first` to `last`, as flat as possible.
template <class Tree>
std::unique_ptr<Tree> stBuildTree(GeomConvert_BSplineCurveToBezierCurve& arcs,
                                  const Geom_BSplineCurve& curve, int first, int last,
                                  Handle(Geom_BezierCurve) & firstPiece,
                                  Handle(Geom_BezierCurve) & lastPiece, unsigned long& memory) {
  // The arcs begin where the curve does, which for a curve with knots beyond its ends is not its
  // first knot.
  const int offset = curve.FirstUKnotIndex() - 1;
  memory += kNodeSize;
  if (first == last) {
    firstPiece = lastPiece = arcs.Arc(first);
    memory += stBezierCurveMemorySize(lastPiece->Degree());
    return std::make_unique<Tree>(
        QvgInterval(curve.Knot(offset + first), curve.Knot(offset + first + 1)), lastPiece);
  }
  const int middle = first + (last - first) / 2;
  Handle(Geom_BezierCurve) before, after;
  auto left = stBuildTree<Tree>(arcs, curve, first, middle, firstPiece, before, memory);
  auto right = stBuildTree<Tree>(arcs, curve, middle + 1, last, after, lastPiece, memory);
  auto tree = std::make_unique<Tree>(std::move(left), std::move(right));

  if (curve.Multiplicity(offset + middle + 1) >= curve.Degree()) {
    const int end = before->NbPoles();
    QvgVector3d in = stPole(*before, end) - stPole(*before, end - 1);
    QvgVector3d out = stPole(*after, 2) - stPole(*after, 1);
    in.normalize();
    out.normalize();
    constexpr double kSmooth = 1e-9;
    if (in.Distance(out) > kSmooth) {
      tree->corner = std::make_unique<typename Tree::Corner>(
          typename Tree::Corner{stPole(*after, 1), in, out});
    }
  }
  return tree;
}

}  // namespace

QvgProjectPointOnBCurve::QvgProjectPointOnBCurve(const Handle(Geom_BSplineCurve) & curve)
    : m_curve(curve) {
  GeomConvert_BSplineCurveToBezierCurve arcs(stForConverter(curve));
  Handle(Geom_BezierCurve) first, last;
  m_tree = stBuildTree<Tree>(arcs, *curve, 1, arcs.NbArcs(), first, last, m_memorySize);
}

QvgProjectPointOnBCurve::~QvgProjectPointOnBCurve() = default;

enum_QvStatus QvgProjectPointOnBCurve::Create(const Handle(Geom_BSplineCurve) & curve,
                                              QvgProjectPointOnBCurve*& projector) {
  return QvgGuarded([&] { projector = new QvgProjectPointOnBCurve(curve); });
}

// A bound on a corner takes the tangent of the piece inside.
void QvgProjectPointOnBCurve::FindEnds(const QvgInterval& interval) {
  if (m_endInterval.Min() == interval.Min() && m_endInterval.Max() == interval.Max()) return;
  const TColStd_Array1OfReal& knots = m_curve->Knots();
  const int firstSpan = m_curve->FirstUKnotIndex();
  const int lastSpan = m_curve->LastUKnotIndex() - 1;
  for (int i = 0; i < 2; ++i) {
    const double t = i == 0 ? interval.Min() : interval.Max();
    const double* begin = &knots.First();
    const double* end = begin + knots.Length();
    const auto below = (i == 0 ? std::upper_bound(begin, end, t) : std::lower_bound(begin, end, t));
    const int span = std::clamp(static_cast<int>(below - begin), firstSpan, lastSpan);
    gp_Pnt p;
    gp_Vec d1;
    m_curve->LocalD1(t, span, span + 1, p, d1);
    m_ends[i] = {QvgFromOcc(p), QvgFromOcc(d1) * (i == 0 ? 1.0 : -1.0)};
  }
  m_endInterval = interval;
}

enum_QvStatus QvgProjectPointOnBCurve::ComputeMinima(const QvgVector3d& point, double tol,
                                                     const QvgInterval* interval,
                                                     const double* target, const double* targetTol,
                                                     QvTStructArray<QvgProjPtOnCrv>& results,
                                                     double* best) {
  double ownBest = DBL_MAX;
  QvgProjectionQuery query{point, tol, target, targetTol ? *targetTol : tol,
                           best ? best : &ownBest};
  const QvgInterval whole(m_curve->FirstParameter(), m_curve->LastParameter());
  const QvgInterval part = interval ? QvgInterval(whole.ClosestPoint(interval->Min()),
                                                  whole.ClosestPoint(interval->Max()))
                                    : whole;
  return QvgGuarded([&] {
    std::vector<QvgProjPtOnCrv> found;
    const bool isTiny = tol > m_tree->sphere.radius;
    if (!isTiny) m_tree->Search(query, &part, 0, m_memorySize, found);
    FindEnds(part);
    for (int i = 0; i < 2; ++i) {
      const QvgVector3d way = point - m_ends[i].point;
      if (!isTiny && !stLeadsAway(way, m_ends[i].inwards, tol)) continue;
      if (!query.Takes(way.length())) continue;
      QvgProjPtOnCrv result;
      result.parameter = i == 0 ? part.Min() : part.Max();
      result.distance = way.length();
      result.derivatives[0] = m_ends[i].point;
      found.push_back(result);
    }

    const unsigned int first = results.GetSize();
    for (const QvgProjPtOnCrv& result : found) {
      if (std::fabs(result.distance - *query.best) > tol && !isTiny) continue;
      stAddCurveSolution(results, first, result, tol, isTiny ? 0.0 : 0.5 * whole.Length());
    }
  });
}

enum_QvStatus QvgProjectPointOnBCurve::ComputeLocalExtrema(
    const QvgVector3d& point, double tol, const QvgInterval* interval, const double* target,
    const double* targetTol, QvTStructArray<QvgProjPtOnCrv>& results) {
  QvgProjectionQuery query{point, tol, target, targetTol ? *targetTol : tol};
  return QvgGuarded([&] {
    std::vector<QvgProjPtOnCrv> found;
    m_tree->Search(query, interval, 0, m_memorySize, found);
    const double halfRange = 0.5 * m_tree->interval.Length();
    const unsigned int first = results.GetSize();
    for (const QvgProjPtOnCrv& result : found) {
      stAddCurveSolution(results, first, result, tol, halfRange);
    }
  });
}
